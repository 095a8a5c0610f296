// The commands of the application around the editor.
#pragma once

#include "editor/actions.h"

std::span<const ActionRows> shell_actions();
