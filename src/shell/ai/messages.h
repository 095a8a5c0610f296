// What the program that an assistant starts and the running application tell each other: JSON, in frames that begin
// with their length.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <variant>

#include "editor/ai/answer.h"
#include "json/record.h"
#include "platform/system.h"

namespace ai {

// ---- From the assistant's side

struct Hello {
    std::uint32_t version = 1;
    std::string secret, client;

    static const json::Record& record();
};
struct Call {
    std::uint64_t id = 0;
    std::string tool;
    json::Value args;

    static const json::Record& record();
};
struct ClientMessage : std::variant<Hello, Call> {
    using variant::variant;
    static constexpr std::uint32_t longest = 262'144;
    static const json::Tagged& record();
};

// ---- From the application

struct Welcome {
    std::string app, version;

    static const json::Record& record();
};
struct Refused {
    std::string message;

    static const json::Record& record();
};
struct Reply {  // to the call of this id
    std::uint64_t id = 0;
    ToolResult result;

    static const json::Record& record();
};
struct ServerMessage : std::variant<Welcome, Refused, Reply> {
    using variant::variant;
    static constexpr std::uint32_t longest = 8'388'608;
    static const json::Tagged& record();
};

// The end between two frames fails with this.
inline constexpr std::string_view closed = "connection closed";

// The limit is for the whole frame, however slowly its bytes come; 0: for ever.
Result<std::string> read_frame(platform::Pipe& pipe, std::uint32_t longest, std::chrono::milliseconds limit);
Result<void> write_frame(platform::Pipe& pipe, std::string_view text);

template <class Message>
Result<Message> receive(platform::Pipe& pipe, std::chrono::milliseconds limit = {}) {
    const auto text = read_frame(pipe, Message::longest, limit);
    if (!text) return fail(text.error());
    auto message = json::read<Message>(*text);
    if (!message) return fail("malformed frame: " + message.error().text());
    return std::move(*message);
}

// What is too long to be read is not sent.
template <class Message>
Result<void> send(platform::Pipe& pipe, const Message& message) {
    const std::string text = json::write(message);
    if (text.size() > Message::longest)
        return fail("frame of " + std::to_string(text.size()) + " bytes is over the limit");
    return write_frame(pipe, text);
}

// A client's name as it is shown: one short line.
std::string clean_name(std::string_view name);

}  // namespace ai
