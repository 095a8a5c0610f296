// What input brings to listeners.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "geometry/point.h"

namespace gui {

enum class Phase : std::uint8_t { capture, bubble };  // capture comes first, from the root inwards
enum class MouseButton : std::uint8_t { none, left, middle, right, back, forward };

struct Event {
    bool stopped = false, prevented = false;

    void stop() { stopped = true; }               // nobody else hears of it
    void prevent_default() { prevented = true; }  // a press then moves no focus
};

struct Modifiers {
    bool ctrl = false, alt = false, shift = false, meta = false;  // meta: the Windows key

    bool plain() const { return !ctrl && !alt && !shift && !meta; }
    bool operator==(const Modifiers&) const = default;
};

// A press, a release or a move. Points are those of the window.
struct Mouse : Event, Modifiers {
    enum Kind : std::uint8_t { down, up, move } kind = move;
    Point at{};
    MouseButton button = MouseButton::none;  // that went down or up
    MouseButton held = MouseButton::none;    // while the pointer moves
    int clicks = 1;
};

struct Click : Event, Modifiers {
    Point at{};
    int clicks = 1;
    bool keyboard = false;
};

struct Wheel : Event, Modifiers {
    Point at{}, by{};      // pixels to scroll; positive leads to the right and down
    bool notched = false;  // a wheel that turns by notches; touchpads follow the fingers
};

struct Pinch : Event, Modifiers {
    Point at{};
    double by = 0;  // the factor is 1 + by
};

// Named as in key bindings: "a", "5", "]", "enter", "escape", "space", "left", "f8".
struct Key : Event, Modifiers {
    std::string key;        // "]", also while shift is held
    std::string character;  // what the key gives then: "}"
    std::string typed;      // the text to insert, if any
    bool repeat = false;
};

// Files dragged in from the desktop: on_drop<DroppedFiles>.
struct DroppedFiles {
    std::vector<std::filesystem::path> paths;
};

struct PenSample {
    enum Phase : std::uint8_t { down = 2, move = 3, up = 4 };
    float x = 0, y = 0;            // in the window
    float tilt_x = 0, tilt_y = 0;  // -1 to 1
    double time = 0;               // seconds
    float pressure = 0;            // 0 to 1
    float rotation = 0;            // degrees
    Phase phase = move;
    bool inverted = false;  // the eraser end
};

}  // namespace gui
