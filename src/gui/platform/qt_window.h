// The windows of the desktop, through Qt.
#pragma once

#include "gui/window/platform.h"

namespace gui {

std::unique_ptr<PlatformWindow> open_desktop_window(const WindowOptions& options, WindowEvents& events);
void tell_windows_of_appearance();  // the desktop has turned light or dark

}  // namespace gui
