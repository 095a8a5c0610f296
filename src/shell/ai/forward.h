// The assistant's end of AI Connect: passes calls on to the running application, one at a time over one connection.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>

#include "shell/ai/messages.h"

namespace ai {

class Forwarder {
public:
    using Time = std::chrono::steady_clock::time_point;

    // `start_app` is called when nobody listens in the folder.
    Forwarder(std::filesystem::path folder, std::function<void()> start_app)
        : folder_(std::move(folder)), start_app_(std::move(start_app)) {}

    // Waits for the answer, which is often the person's, but no longer than until `end`.
    ToolResult call(const std::string& client, const std::string& tool, const json::Value& args, Time end,
                    const std::stop_token& stop);

private:
    using Connected = std::expected<std::optional<platform::Pipe>, ToolError>;  // none: nobody listens
    Connected connect(const std::string& client, const std::stop_token& stop) const;
    Connected connect_or_start_app(const std::string& client, const std::stop_token& stop) const;

    std::filesystem::path folder_;
    std::function<void()> start_app_;
    std::optional<platform::Pipe> pipe_;  // kept between calls
    std::uint64_t next_id_ = 1;           // on this connection
    bool was_connected_ = false;
    bool must_look_ = false;  // nothing is known of what the application shows since it was reached anew
};

}  // namespace ai
