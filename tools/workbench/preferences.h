// What the options of a window say: "[--dark] [--advanced] [--language de]".
#pragma once

#include "command.h"
#include "state/preferences.h"

Preferences preferences_of(const Arguments& arguments);
