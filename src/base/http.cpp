/*
 * Downloads one address per call through libcurl. fetch checks the address, sets up a transfer and
 * hands it to run, which drives it on the calling thread; meanwhile take_piece passes the body on
 * to the caller's function. Answer carries that function's own error around libcurl, which knows
 * only that writing failed. Afterwards fetch reports the first that applies: a stop, the caller's
 * error, the server's status, a network error.
 */
#include "base/http.h"

#include <curl/curl.h>
#include <fmt/format.h>

#include <memory>
#include <optional>

namespace {

// There is no limit on the whole duration: a transfer ends when less than one byte a second
// arrives for silent_seconds.
constexpr long ok = 200, connect_seconds = 15, silent_seconds = 60, most_redirects = 5;

struct Answer {
    CURL* from;
    const std::function<Result<void>(std::string_view)>& take;
    Result<void> taken = {};
};

long status(CURL* transfer) {
    long code = 0;
    curl_easy_getinfo(transfer, CURLINFO_RESPONSE_CODE, &code);
    return code;
}

std::size_t take_piece(const char* bytes, std::size_t, std::size_t count, void* to) {
    Answer& answer = *static_cast<Answer*>(to);
    // The body of an error page never reaches the caller; refusing it ends the transfer with
    // CURLE_WRITE_ERROR.
    if (status(answer.from) != ok) return CURL_WRITEFUNC_ERROR;
    answer.taken = answer.take({bytes, count});
    return answer.taken ? count : CURL_WRITEFUNC_ERROR;
}

template <class T, auto end>
using Owned = std::unique_ptr<T, decltype([](T* handle) { end(handle); })>;

// None: it was told to stop.
std::optional<CURLcode> run(CURL* transfer, std::stop_token stop) {
    const Owned<CURLM, curl_multi_cleanup> runner(curl_multi_init());
    curl_multi_add_handle(runner.get(), transfer);
    std::optional<CURLcode> result;
    {
        // The wake-up cuts short the wait in curl_multi_poll and may come from another thread. The
        // callback is gone before the runner is cleaned up, since its destructor waits for a call
        // that is still going on.
        const std::stop_callback wake(stop, [&] { curl_multi_wakeup(runner.get()); });
        int running = 1;
        while (running && !stop.stop_requested()) {
            curl_multi_perform(runner.get(), &running);
            if (running) curl_multi_poll(runner.get(), nullptr, 0, 1000, nullptr);
        }
    }
    int left = 0;
    // Only a finished transfer leaves a message, so a stopped one gives no result. One that
    // finished just before the stop keeps its result. It is copied here because removing the
    // transfer invalidates the message.
    if (const CURLMsg* message = curl_multi_info_read(runner.get(), &left)) result = message->data.result;
    curl_multi_remove_handle(runner.get(), transfer);
    return result;
}

}  // namespace

bool is_https(std::string_view url) { return url.starts_with("https://") && url.size() > 8; }

Result<void> fetch(const Request& request, const std::function<Result<void>(std::string_view)>& take,
                   std::stop_token stop) {
    const bool local = request.allow_local && request.url.starts_with("http://127.0.0.1:");
    if (!local && !is_https(request.url)) return fail(not_https);

    curl_slist* lines = nullptr;
    for (const std::string& header : request.headers) lines = curl_slist_append(lines, header.c_str());
    // libcurl keeps only a pointer to this list, so it is declared before the transfer and thus
    // freed after it.
    const Owned<curl_slist, curl_slist_free_all> headers(lines);
    const Owned<CURL, curl_easy_cleanup> transfer(curl_easy_init());
    Answer answer{transfer.get(), take};
    char reason[CURL_ERROR_SIZE] = "";
    // curl_easy_setopt takes its value as a variadic argument and reads numbers as long, hence 1L
    // and the long constants; a plain int would not do.
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(transfer.get(), option, value); };
    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_USERAGENT, request.agent.c_str());
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_PROTOCOLS_STR, local ? "http" : "https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, local ? "http" : "https");
    if (local) set(CURLOPT_NOPROXY, "*");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, most_redirects);
    set(CURLOPT_CONNECTTIMEOUT, connect_seconds);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, silent_seconds);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // does not wait for a name that is being looked up
    set(CURLOPT_ERRORBUFFER, reason);
    set(CURLOPT_WRITEFUNCTION, take_piece);
    set(CURLOPT_WRITEDATA, &answer);

    const std::optional<CURLcode> result = run(transfer.get(), stop);
    if (!result) return fail("cancelled");
    if (!answer.taken) return answer.taken;
    // A 404 with a body ends in a write error from take_piece, one without a body in CURLE_OK;
    // both are told by their status. After too many redirects the code is still 302, but the
    // network message says more.
    if (const long code = status(transfer.get()); code != ok && (*result == CURLE_OK || *result == CURLE_WRITE_ERROR))
        return fail(fmt::format("the server answered {}", code));
    if (*result != CURLE_OK) return fail(fmt::format("network: {}", *reason ? reason : curl_easy_strerror(*result)));
    return {};
}
