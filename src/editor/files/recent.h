// The documents opened or saved last, as all windows and the start screen show them.
#pragma once

#include "gui/core/entity.h"
#include "state/recent_files.h"

const RecentFiles& recent_files();  // newest first
gui::Subscription on_recent_files(gui::Fn<void()> changed);
void use_recent_files(RecentFiles loaded);  // at the start

void note_recent_file(const std::filesystem::path& path);  // without links
void forget_recent_file(const std::filesystem::path& path);
void clear_recent_files();
void shorten_recent_files(std::size_t most);
