/*
 * Runs fetch against a small server on this computer and checks what arrives, which error is told
 * when something fails, and that a request can be stopped while it waits.
 */
#include "base/http.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>

#include "base/test_server.h"

using namespace std::chrono_literals;

static Result<std::string> get(const std::string& url, std::stop_token stop = {}) {
    std::string all;
    // Fails once more than 20 bytes have come, which stands for a caller that refuses an answer
    // midway.
    const auto take = [&](std::string_view piece) -> Result<void> {
        all += piece;
        if (all.size() > 20) return fail("too large");
        return {};
    };
    const auto done = fetch({url, "tester/1", {"Accept: application/json"}, true}, take, stop);
    if (!done) return fail(done.error());
    return all;
}

TEST(Http, AnswersArriveWholeOrSayWhyNot) {
    const TestServer server([](const std::string& request) -> std::string {
        // The space behind the path ends the match, so one path cannot pass for a longer one.
        const auto asks = [&](const char* path) { return request.starts_with("GET /" + std::string(path) + " "); };
        const auto redirect = [](const std::string& to) {
            return "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + to + "\r\n\r\n";
        };
        if (asks("moved")) return redirect("/fine");
        if (asks("file")) return redirect("file:///etc/hostname");
        if (asks("loop")) return redirect("/loop");
        if (asks("missing")) return "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nlost";
        // Without a body take_piece is never called, so here the status has to be noticed after
        // the transfer.
        if (asks("same")) return "HTTP/1.1 304 Not Modified\r\n\r\n";
        // Nine bytes are promised and four sent, so the end of the connection counts as a network
        // error.
        if (asks("cut")) return "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf";
        if (asks("long")) return TestServer::found(std::string(21, 'x'));
        // The default answer is "fine" only if both the agent and the extra header arrived.
        const bool told = request.find("User-Agent: tester/1\r\n") != std::string::npos &&
                          request.find("Accept: application/json\r\n") != std::string::npos;
        return TestServer::found(told ? "fine" : "who asks?");
    });
    EXPECT_EQ(get(server.url + "fine"), "fine");
    EXPECT_EQ(get(server.url + "moved"), "fine");

    const struct {
        std::string url;
        const char* error;
    } failures[] = {
        {server.url + "missing", "the server answered 404"},
        {server.url + "same", "the server answered 304"},
        {server.url + "long", "too large"},
        {server.url + "cut", "network: "},
        {server.url + "loop", "network: "},
        {server.url + "file", "network: "},
        {"http://example.com/", not_https},
        {"https://", not_https},
        {"HTTPS://example.com/", not_https},
    };
    for (const auto& c : failures) {
        const auto got = get(c.url);
        ASSERT_FALSE(got) << c.url;
        // Only the beginning is compared, since the words behind "network: " come from libcurl.
        EXPECT_TRUE(got.error().message.starts_with(c.error)) << c.url << ": " << got.error().message;
    }
}

TEST(Http, StopsAtOnce) {
    std::atomic<bool> asked = false, over = false;
    // The server holds back its answer until `over` is set, so the request can end only by being
    // stopped.
    const TestServer silent([&](const std::string&) {
        asked = true;
        while (!over) std::this_thread::sleep_for(1ms);
        return std::string();
    });
    Result<std::string> got;
    {
        // At the end of this block the jthread asks for a stop and joins. Waiting for `asked`
        // first makes sure that the stop meets a request under way, and after the join `got` can
        // be read without a lock.
        std::jthread thread([&](std::stop_token stop) { got = get(silent.url, stop); });
        while (!asked) std::this_thread::sleep_for(1ms);
    }
    over = true;  // the request ended first
    EXPECT_EQ(got, fail("cancelled"));
}
