// What the program is: its logo, name and version.
#pragma once

struct Editor;

void show_about(Editor& editor);
