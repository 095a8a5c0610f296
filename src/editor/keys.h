// How people reach a command without the menus.
#pragma once

#include "base/texts.h"

struct Keys {
    const char* keys = "";        // several stand apart by spaces
    const char* context = "";     // the key context in which they work
    const char* shown = nullptr;  // in the command search, when not the first keys
    const char* on_canvas = "";   // further ones, which mean something else elsewhere
};
// Keys that work while the focus is on the canvas, or anywhere in the window.
constexpr Keys canvas(const char* keys, const char* shown = nullptr) { return {keys, "VectorCanvas", shown}; }
constexpr Keys window(const char* keys, const char* shown = nullptr) { return {keys, "VectorEditor", shown}; }
constexpr Keys everywhere(const char* keys) { return {keys}; }  // also in other windows
// In the command search, whose list stands in window/palette.cpp.
struct Find {
    const char* words = "";  // other names people know, in English
    Tr title = {};           // when it differs from the label
};
