// Finding a command by its name, or by the name that it has elsewhere; and the list of all keys.
#pragma once

#include <string_view>
#include <vector>

struct Action;
struct Editor;

std::vector<const Action*> find_commands(std::string_view typed);  // all, when nothing is typed

void open_command_search(Editor& editor);
void show_shortcuts(Editor& editor);
