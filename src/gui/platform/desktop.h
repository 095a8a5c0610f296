#pragma once

#include "gui/window/platform.h"

namespace gui {

// The desktop, through Qt: X11 and Wayland. `app_id` is the name of the program's desktop entry.
std::unique_ptr<Platform> desktop_platform(int argc, char** argv, const std::string& app_id);

}  // namespace gui
