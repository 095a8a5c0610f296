// Lessons for whoever reads them: how long they take, which are read, where a word stands.
#pragma once

#include <vector>

#include "editor/content/lessons.h"
#include "state/learned.h"

int reading_minutes(const Lesson& lesson);  // at least one

void use_learned(Learned loaded);  // at the start
bool is_read(const Lesson& lesson);
void mark_read(const Lesson& lesson);

std::vector<const Lesson*> section_of(const Lesson& lesson);      // it and its neighbours
std::vector<const Lesson*> find_lessons(std::string_view query);  // the best first
