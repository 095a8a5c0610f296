// How the drawing tools were last set, from one run to the next.
#pragma once

#include "state/tool_memory.h"

struct Editor;

void use_tool_memory(Editor& editor, const ToolMemory& memory);
void remember_tools(const Editor& editor);  // after each change of what is remembered
