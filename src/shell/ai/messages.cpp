#include "shell/ai/messages.h"

#include "text/characters.h"

using json::always, json::required;
using namespace std::chrono_literals;

namespace ai {

const json::Record& Hello::record() {
    static constexpr json::Member members[] = {
        required<&Hello::version>("version"), required<&Hello::secret>("secret"), required<&Hello::client>("client")};
    static constexpr json::Record record{"struct variant ClientMessage::Hello", members, true};
    return record;
}

const json::Record& Call::record() {
    static constexpr json::Member members[] = {
        required<&Call::id>("id"), required<&Call::tool>("tool"), always<&Call::args>("args")};
    static constexpr json::Record record{"struct variant ClientMessage::Call", members, true};
    return record;
}

const json::Tagged& ClientMessage::record() {
    static constexpr auto all = json::variants<ClientMessage>({"hello", "call"});
    static constexpr auto record = json::tagged<ClientMessage>("internally tagged enum ClientMessage", "type", all);
    return record;
}

const json::Record& Welcome::record() {
    static constexpr json::Member members[] = {required<&Welcome::app>("app"), required<&Welcome::version>("version")};
    static constexpr json::Record record{"struct variant ServerMessage::Welcome", members};
    return record;
}

const json::Record& Refused::record() {
    static constexpr json::Member members[] = {required<&Refused::message>("message")};
    static constexpr json::Record record{"struct variant ServerMessage::Refused", members};
    return record;
}

const json::Record& Reply::record() {
    static constexpr json::Member members[] = {required<&Reply::id>("id"), required<&Reply::result>("result")};
    static constexpr json::Record record{"struct variant ServerMessage::Reply", members};
    return record;
}

const json::Tagged& ServerMessage::record() {
    static constexpr auto all = json::variants<ServerMessage>({"welcome", "refused", "reply"});
    static constexpr auto record = json::tagged<ServerMessage>("internally tagged enum ServerMessage", "type", all);
    return record;
}

Result<std::string> read_frame(platform::Pipe& pipe, std::uint32_t longest, std::chrono::milliseconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    std::string bytes;
    // Grows with what arrives: a length alone takes no memory.
    const auto fill_to = [&](std::size_t size) -> Result<void> {
        char part[65'536];
        while (bytes.size() < size) {
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
            const auto got = pipe.read(
                std::span(part).first(std::min(sizeof part, size - bytes.size())),
                limit > 0ms ? std::max(1ms, left) : 0ms);
            if (!got) return fail(got.error());
            if (*got == 0) return fail(std::string(bytes.empty() ? closed : "unexpected end of file"));
            bytes.append(part, *got);
        }
        return {};
    };

    if (auto head = fill_to(4); !head) return fail(head.error());
    std::uint32_t size = 0;
    for (const char byte : bytes) size = size << 8 | static_cast<std::uint8_t>(byte);
    if (size > longest) return fail("frame of " + std::to_string(size) + " bytes is over the limit");
    if (auto body = fill_to(4 + std::size_t{size}); !body) return fail(body.error());
    return bytes.substr(4);
}

Result<void> write_frame(platform::Pipe& pipe, std::string_view text) {
    std::string frame;
    for (const int shift : {24, 16, 8, 0}) frame += static_cast<char>(text.size() >> shift);
    return pipe.write(frame.append(text));
}

std::string clean_name(std::string_view name) {
    constexpr int longest = 64;
    std::string clean;
    int count = 0;
    for (std::size_t at = 0; at != name.size() && count != longest;) {
        const std::size_t start = at;
        const char32_t character = next_character(name, at);
        if (character < U' ' || (character >= 0x7f && character < 0xa0)) continue;  // control characters
        clean.append(name.substr(start, at - start));
        ++count;
    }
    const std::string_view trimmed = trim_white_space(clean);
    return trimmed.empty() ? "AI" : std::string(trimmed);
}

}  // namespace ai
