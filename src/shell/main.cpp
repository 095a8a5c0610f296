#include <cstdlib>
#include <iostream>

#include "base/fatal.h"
#include "base/file_url.h"
#include "base/log.h"
#include "base/version.h"
#include "gui/platform/desktop.h"
#include "shell/ai/mcp.h"
#include "shell/hand_over.h"
#include "shell/launch.h"
#include "text/fonts.h"

using namespace std::chrono_literals;

// In the environment of a start that only an assistant wants.
static constexpr const char* for_assistant = "VORM_FOR_ASSISTANT";

// Started by an assistant, which talks to us through the standard streams.
static int serve_assistant() {
    const auto folders = platform::folders(std::string(app_id));
    if (!folders || folders->session.empty()) return EXIT_FAILURE;
    std::ios::sync_with_stdio(false);
    const auto start_app = [] {
        platform::start("env", {std::string(for_assistant) + "=1", platform::program().string()});
    };
    serve_mcp(std::cin, std::cout, {folders->session, start_app});
    return EXIT_SUCCESS;
}

static std::vector<std::filesystem::path> files_in(std::span<const std::string> arguments) {
    std::vector<std::filesystem::path> files;
    for (std::size_t i = 0; i < arguments.size(); ++i)
        if (arguments[i] == "-session")
            ++i;  // a session manager starts us again, and its name for us follows
        else
            files.push_back(file_of_url(arguments[i]).value_or(arguments[i]));
    return files;
}

int main(int argc, char** argv) {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (!arguments.empty() && arguments[0] == "--mcp") return serve_assistant();
    if (!arguments.empty() && arguments[0] == "--help") {
        std::cout << "Usage: vorm [FILE]...\n";
        return EXIT_SUCCESS;
    }
    const bool is_for_assistant = std::getenv(for_assistant);
    unsetenv(for_assistant);  // or what we start would take it over
    platform::take_memory_in_large_steps();

    Launch start{.files = files_in(arguments), .folders = platform::folders(std::string(app_id))};
    start_log(log_level_from_environment(), start.folders ? start.folders->data / "logs" : "");
    if (start.folders) {
        report_fatal_errors_in(start.folders->data);
        const std::filesystem::path inbox = start.folders->data / "inbox";
        std::error_code ignored;
        create_directories(inbox, ignored);
        start.first = platform::take_lock(inbox / "instance.lock");
        // The person may be typing elsewhere, and only they can let the assistant in.
        if (!start.first && is_for_assistant) return EXIT_SUCCESS;
        const char* token = std::getenv("XDG_ACTIVATION_TOKEN");
        if (!start.first && hand_over(inbox, {start.files, token ? token : ""}, 3s)) return EXIT_SUCCESS;
    }

    // Both are ready by the time that the window needs them.
    start.state = std::async(
        std::launch::async, [folders = start.folders] { return folders ? load_app_state(folders->data) : AppState(); });
    const auto fonts = std::async(std::launch::async, [] { installed_fonts(); });
    return gui::run(gui::desktop_platform(argc, argv, std::string(app_id)), [&start] { launch(start); });
}
