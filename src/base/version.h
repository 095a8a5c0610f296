// The program's version, as the build names it.
#pragma once

#include <string_view>

extern const std::string_view app_version;
