#include "base/version.h"

constinit const std::string_view app_version = APP_VERSION;
