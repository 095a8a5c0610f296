#include "shell/update/signed.h"

#include <fmt/format.h>
#include <sodium.h>

#include <algorithm>
#include <charconv>

#include "base/base64.h"
#include "base/hash.h"
#include "base/http.h"
#include "base/version.h"
#include "json/record.h"
#include "text/characters.h"

// From the build's settings.
asm(".section .rodata\nupdate_keys: .incbin \"update_keys.txt\"\n.byte 0\n.text");
extern "C" const char update_keys[];

namespace {

constexpr std::string_view platform_tag = "linux-x64";
constexpr std::size_t largest_answer = 65536;
constexpr std::uint64_t largest_file = 2147483648;

struct Envelope {
    std::string manifest, key, signature;

    static const json::Record& record() {
        using json::required;
        static constexpr json::Member members[] = {
            required<&Envelope::manifest>("manifest"),
            required<&Envelope::key>("key"),
            required<&Envelope::signature>("signature"),
        };
        static constexpr json::Record record{.expected = "struct Envelope", .members = members, .strict = true};
        return record;
    }
};

struct Asset {
    std::string url, sha256;
    std::uint64_t size = 0;

    bool operator==(const Asset&) const = default;
    static const json::Record& record() {
        using json::required;
        static constexpr json::Member members[] = {
            required<&Asset::url>("url"),
            required<&Asset::sha256>("sha256"),
            required<&Asset::size>("size"),
        };
        static constexpr json::Record record{.expected = "struct UpdateAsset", .members = members, .strict = true};
        return record;
    }
};

struct Manifest {
    std::uint32_t format = 0;
    std::string product, version;
    std::optional<std::string> notes;
    std::map<std::string, Asset> files;

    static const json::Record& record() {
        using json::always, json::required;
        static constexpr json::Member members[] = {
            required<&Manifest::format>("format"),   required<&Manifest::product>("product"),
            required<&Manifest::version>("version"), always<&Manifest::notes>("notes"),
            required<&Manifest::files>("files"),
        };
        static constexpr json::Record record{.expected = "struct Manifest", .members = members, .strict = true};
        return record;
    }
};

std::unexpected<Error> unreadable(std::string_view why) {
    return fail(fmt::format("the update information is not readable: {}", why));
}

Result<std::string> fetch_answer(const UpdateSource& source, std::stop_token stop) {
    const Request request{
        .url = source.address,
        .agent = fmt::format("{}/{} ({})", app_key, app_version, platform_tag),
        .headers = {"Accept: application/json", "Cache-Control: no-cache"},
        .allow_local = source.allow_local};
    std::string answer;
    const auto take = [&](std::string_view piece) -> Result<void> {
        answer += piece;
        if (answer.size() > largest_answer) return unreadable("too large");
        return {};
    };
    if (const auto fetched = fetch(request, take, stop); !fetched) return fail(fetched.error());
    return answer;
}

bool has_signed(std::string_view key, const std::string& signature, const std::string& message) {
    const auto bytes = [](std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); };
    return crypto_sign_verify_detached(bytes(signature), bytes(message), message.size(), bytes(key)) == 0;
}

Result<std::string> signed_manifest(const UpdateSource& source, std::string_view answer) {
    const auto envelope = json::read<Envelope>(answer);
    if (!envelope) return unreadable(envelope.error().text());
    const auto key = source.keys.find(envelope->key);
    if (key == source.keys.end()) return fail("the update information is signed with a key this app does not know");
    constexpr const char* forged = "the update information's signature does not match";
    const auto signature = from_base64(envelope->signature);
    if (!signature || signature->size() != crypto_sign_BYTES) return fail(forged);
    const auto manifest = from_base64(envelope->manifest);
    if (!manifest) return unreadable("manifest is not base64");
    if (!has_signed(key->second, *signature, source.context + *manifest)) return fail(forged);
    return *manifest;
}

Result<Manifest> read_manifest(std::string_view text) {
    const auto manifest = json::read<Manifest>(text);
    if (!manifest) return unreadable(manifest.error().text());
    if (manifest->format != 1) return unreadable(fmt::format("format {}", manifest->format));
    if (manifest->product != app_key) return fail("the update information is for another product");
    if (!read_version(manifest->version)) return unreadable("version " + manifest->version);
    for (const auto& [platform, file] : manifest->files) {
        if (!is_https(file.url)) return fail(not_https);
        if (!hash_from_hex(file.sha256)) return unreadable("sha256");
        if (file.size == 0 || file.size > largest_file) return unreadable("size");
    }
    return *manifest;
}

}  // namespace

std::optional<UpdateSource> update_source() {
    UpdateSource source{UPDATE_ADDRESS, UPDATE_CONTEXT, read_update_keys(update_keys)};
    if (source.address.empty() || source.keys.empty()) return {};
    return source;
}

std::map<std::string, std::string> read_update_keys(std::string_view lines) {
    std::map<std::string, std::string> keys;
    while (!lines.empty()) {
        const std::size_t end = std::min(lines.find('\n'), lines.size());
        const std::string_view line = trim_white_space(lines.substr(0, end));
        lines.remove_prefix(std::min(end + 1, lines.size()));
        if (line.empty() || line.starts_with('#')) continue;
        const std::size_t colon = line.find(':');
        if (colon == line.npos) return {};
        const auto key = from_base64(trim_white_space(line.substr(colon + 1)));
        if (!key || key->size() != crypto_sign_PUBLICKEYBYTES ||
            !crypto_core_ed25519_is_valid_point(reinterpret_cast<const unsigned char*>(key->data())))
            return {};
        keys.emplace(trim_white_space(line.substr(0, colon)), *key);
    }
    return keys;
}

std::optional<Version> read_version(std::string_view text) {
    Version version;
    for (std::uint32_t& number : version) {
        const bool is_last = &number == &version.back();
        const std::size_t end = std::min(text.find('.'), text.size());
        const std::string_view digits = text.substr(0, end);
        if (digits.empty() || digits.size() > 9 || (digits.size() > 1 && digits[0] == '0') ||
            digits.find_first_not_of("0123456789") != digits.npos || is_last != (end == text.size()))
            return {};
        std::from_chars(digits.data(), digits.data() + digits.size(), number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return version;
}

Result<std::optional<NewVersion>> ask_for_new_version(const UpdateSource& source, std::stop_token stop) {
    const auto answer = fetch_answer(source, stop);
    if (!answer) return fail(answer.error());
    const auto text = signed_manifest(source, *answer);
    if (!text) return fail(text.error());
    const auto manifest = read_manifest(*text);
    if (!manifest) return fail(manifest.error());
    const auto file = manifest->files.find(std::string(platform_tag));
    if (read_version(manifest->version) <= read_version(app_version) || file == manifest->files.end())
        return std::nullopt;
    return NewVersion{manifest->version, manifest->notes, file->second.url, file->second.sha256, file->second.size};
}
