// The preferences in force, shared by all windows.
#pragma once

#include "gui/core/fn.h"
#include "state/preferences.h"

const Preferences& preferences();
enum class Patterns : bool;
Patterns pattern_preference();                    // what patterns do when their object is transformed
void use_preferences(const Preferences& loaded);  // at the start

// Puts a change into force at once: language, appearance, every window; and saves it. Equal preferences change nothing.
void change_preferences(const gui::Fn<void(Preferences&)>& change);

void update_reduced_motion();  // when the desktop may have changed its mind
