#include <cstdlib>
#include <iostream>

#include "base/fatal.h"
#include "base/file_url.h"
#include "base/log.h"
#include "base/version.h"
#include "gui/platform/platform.h"
#include "shell/ai/mcp.h"
#include "shell/hand_over.h"
#include "shell/launch.h"
#include "text/fonts.h"

using namespace std::chrono_literals;

// Started by an assistant, which talks to us through the standard streams.
static int serve_assistant() {
    const auto folders = platform::folders(std::string(app_id));
    if (!folders) return EXIT_FAILURE;
    std::ios::sync_with_stdio(false);
    const auto start_app = [] { platform::start(platform::program(), {}); };
    serve_mcp(std::cin, std::cout, {folders->session, start_app});
    return EXIT_SUCCESS;
}

int main(int argc, char** argv) {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (!arguments.empty() && arguments[0] == "--mcp") return serve_assistant();
    platform::take_memory_in_large_steps();

    Launch start{.folders = platform::folders(std::string(app_id))};
    for (const std::string& file : arguments) start.files.push_back(file_of_url(file).value_or(file));
    start_log(log_level_from_environment(), start.folders ? start.folders->data / "logs" : "");
    if (start.folders) {
        report_fatal_errors_in(start.folders->data);
        const std::filesystem::path inbox = start.folders->data / "inbox";
        std::error_code ignored;
        create_directories(inbox, ignored);
        start.first = platform::take_lock(inbox / "instance.lock");
        const char* token = std::getenv("XDG_ACTIVATION_TOKEN");
        if (!start.first && hand_over(inbox, {start.files, token ? token : ""}, 3s)) return EXIT_SUCCESS;
    }

    // Both are ready by the time that the window needs them.
    start.state = std::async(
        std::launch::async, [folders = start.folders] { return folders ? load_app_state(folders->data) : AppState(); });
    const auto fonts = std::async(std::launch::async, [] { installed_fonts(); });
    return gui::run(gui::desktop_platform(argc, argv, std::string(app_id)), [&start] { launch(start); });
}
