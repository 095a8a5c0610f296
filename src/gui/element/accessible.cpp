#include "gui/platform/accessible.h"

#include "gui/element/window_parts.h"

namespace gui {

namespace {

std::string texts_in(const Element& element) {
    std::string all(element.text);
    for (const Element* child = element.first; child; child = child->next) {
        if (child->late || child->invisible) continue;
        const std::string inside = texts_in(*child);
        if (!all.empty() && !inside.empty()) all += ' ';
        all += inside;
    }
    return all;
}

void collect(const Element& element, int parent, Focus focused, std::vector<AccessiblePart>& parts) {
    if (element.invisible) return;
    const Rare* const rare = element.rare;
    const Role role = rare ? rare->accessible.role : Role::none;
    if (role != Role::none || (element.is_text && !element.text.empty())) {
        AccessiblePart part{element.key, parent, role};
        part.at = rect(element.shown);
        if (role == Role::none) {
            part.name = element.text;
        } else {
            part.name = rare->accessible.name;
            part.description = rare->accessible.description;
            part.checked = rare->accessible.checked;
            part.focusable = rare->focusable;
            part.focused = rare->focusable && rare->focus == focused;
            if (rare->accessible.value)
                part.value = *rare->accessible.value;
            else if (role == Role::text_field)
                part.value = texts_in(element);
            else if (part.name.empty())
                part.name = texts_in(element);
        }
        parts.push_back(std::move(part));
        parent = static_cast<int>(parts.size()) - 1;
        // What a button or a field holds is its name or value already.
        if (role == Role::button || role == Role::text_field || role == Role::none) return;
    }
    for (const Element* child = element.first; child; child = child->next) collect(*child, parent, focused, parts);
}

}  // namespace

std::vector<AccessiblePart> Window::Parts::accessible() {
    std::vector<AccessiblePart> parts;
    if (frame.root) collect(*frame.root, -1, input.focused, parts);
    return parts;
}

bool Window::Parts::activate(std::uint64_t key) {
    Element* element = frame.find(key);
    if (!element || element->shown.empty()) return false;
    bool done = false;
    app().turn([&] {
        if (element->rare && element->rare->focusable) input.focus(element->rare->focus);
        done = input.click(*element, {});
    });
    return done;
}

}  // namespace gui
