// The documents opened or saved last, as all windows and the start screen show them.
#pragma once

#include "state/recent_files.h"

const RecentFiles& recent_files();          // newest first
void use_recent_files(RecentFiles loaded);  // at the start

void note_recent_file(const std::filesystem::path& path);  // without links
void forget_recent_file(const std::filesystem::path& path);
void clear_recent_files();
void shorten_recent_files(std::size_t most);
