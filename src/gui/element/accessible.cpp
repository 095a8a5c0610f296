/*
 * Describes a window's elements as a flat list of parts for accessibility, and carries out a click
 * asked for by key. collect walks the tree from the root of the frame and fills in names, values
 * and states, with texts_in gathering the text inside a control. activate finds an element by its
 * key in the frame and clicks it within a turn.
 */
#include "gui/platform/accessible.h"

#include "gui/element/window_parts.h"

namespace gui {

namespace {

// Joins the element's own text and that of its children with single spaces, in tree order. Late
// children are left out, so an opened menu doesn't become part of its button's name.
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

// Roles that are not named after their content, since their parts are listed one by one.
bool holds_parts(Role role) {
    constexpr Role all[] = {Role::radio_group, Role::menu,   Role::tab_list, Role::list,
                            Role::tree,        Role::dialog, Role::group};
    return std::ranges::find(all, role) != std::end(all);
}

// A control that listens to nobody.
bool is_disabled(const Element& element) {
    using detail::Hears;
    switch (element.rare->accessible.role) {
        case Role::button:
        case Role::check_box:
        case Role::toggle:
        case Role::drop_down:
        case Role::link:
        case Role::menu_item:
        // Either a click handler or an area other than none is enough to count as enabled.
        case Role::tab: return !hears(element, Hears::click) && element.rare->area == Area::none;
        case Role::radio:
        case Role::slider:
        case Role::text_field: return !hears(element, Hears::mouse_down);
        case Role::none:
        case Role::radio_group:
        case Role::menu:
        case Role::tab_list:
        case Role::list:
        case Role::list_item:
        case Role::tree:
        case Role::tree_item:
        case Role::dialog:
        case Role::heading:
        case Role::picture:
        case Role::status:
        case Role::group: return false;
    }
    return false;
}

// Adds a parent before its children, so that `parent` points to an earlier place in the list, or
// is -1 at the top. An element without a role or text adds nothing and hands its own parent on.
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
            part.disabled = is_disabled(element);
            // An explicit value goes first. Fields and drop-downs take their text as value, not as
            // name, so an unnamed field right after the text "Width" is called "Width". Other
            // controls try their own text as name before that.
            if (rare->accessible.value)
                part.value = *rare->accessible.value;
            else if (role == Role::text_field || role == Role::drop_down)
                part.value = texts_in(element);
            else if (part.name.empty() && !holds_parts(role))
                part.name = texts_in(element);
            // What has no name is called like the text before it, as people do.
            if (part.name.empty() && !holds_parts(role) && !parts.empty() && parts.back().role == Role::none)
                part.name = parts.back().name;
        }
        parts.push_back(std::move(part));
        parent = static_cast<int>(parts.size()) - 1;
    }
    // What a button or a field holds is its name or value already, but for the menu that it has opened.
    const bool is_told = role == Role::button || role == Role::text_field || role == Role::drop_down || element.is_text;
    // Late children are visited even here, since texts_in has left them out.
    for (const Element* child = element.first; child; child = child->next)
        if (!is_told || child->late) collect(*child, parent, focused, parts);
}

}  // namespace

std::vector<AccessiblePart> Window::Parts::accessible() {
    std::vector<AccessiblePart> parts;
    if (frame.root) collect(*frame.root, -1, input.focused, parts);
    return parts;
}

bool Window::Parts::activate(std::uint64_t key) {
    Element* element = frame.find(key);
    // An element that shows nothing can't be activated.
    if (!element || element->shown.empty()) return false;
    end_typing();
    bool done = false;
    // The turn calls this at once, so `done` is set before the return. Focus moves first, as the
    // click may change what has it.
    app().turn([&] {
        if (element->rare && element->rare->focusable) input.focus(element->rare->focus);
        done = input.click(*element, {});
    });
    return done;
}

}  // namespace gui
