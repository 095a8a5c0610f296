// A number to type, also as a sum: "2*(3+4)", "12,5 mm".
#pragma once

#include <optional>
#include <string_view>

#include "base/texts.h"
#include "gui/element/element.h"

namespace gui {

// Hands over what is typed on Enter, and each new value when the focus leaves. Owners clamp it; what cannot be read
// gives way to the current value.
struct NumField {
    ElementId id;
    std::optional<double> value{};  // none: an empty field
    Text label{};                   // or an icon, before the number
    Icon icon{};
    Text unit{};
    int decimals = 2;
    Fn<void(double, Window&)> on_change{};
    Text tooltip{}, tooltip_detail{};
    Text name{};  // for assistive technology, where neither label nor tooltip says it

    El render(Window& window) const;
    double least_width() const;  // with its words and some digits
};

// The value of a typed sum. Letters and signs behind it are a unit, which changes nothing.
std::optional<double> typed_number(std::string_view text);
// The same for a value at hand: "50%" is a part of it, "*2" doubles it. Only the field's own unit may follow.
std::optional<double> typed_number(std::string_view text, double current, std::string_view unit);

}  // namespace gui
