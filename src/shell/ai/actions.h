// The commands of AI Connect.
#pragma once

#include "editor/actions.h"

std::span<const Action> ai_connect_actions();
