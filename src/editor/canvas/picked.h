// What a click on an object means.
#pragma once

#include <vector>

#include "document/paint.h"

struct Document;
struct Editor;
struct Hit;
struct Pointer;

// What a click on an object selects: in a group that was entered, what lies directly in it; else the outermost group.
Id picked(const Editor& editor, const Hit& hit);

// The object with all that holds it, from the inside outwards, up to what a click selects.
std::vector<Id> objects_around(const Document& drawing, const Hit& hit);

// After a click that was meant for points: those in a group are found once it was entered.
void say_if_in_group(const Editor& editor, const Pointer& p);
