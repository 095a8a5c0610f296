// Light or dark, as the desktop tells all programs.
#pragma once

#include <optional>

#include "platform/system.h"

namespace platform {

// Calls f at first, and after each switch. Empty where the desktop does not say.
Watch watch_appearance(std::function<void(std::optional<bool> is_dark)> f);

}  // namespace platform
