// Groups, locks, hiding and the order of objects.
#pragma once

#include <cstdint>

struct Editor;

enum class ArrangeOrder : std::uint8_t { front, forward, backward, back };

void group(Editor& editor);
void ungroup(Editor& editor);
void lock(Editor& editor);
void hide(Editor& editor);
void unlock_all(Editor& editor);
void show_all(Editor& editor);
void arrange(Editor& editor, ArrangeOrder order);  // among the objects beside it
