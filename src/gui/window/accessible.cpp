#include "gui/window/accessible.h"

#include <limits>

#include "gui/window/window_parts.h"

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

bool holds_parts(Role role) {
    constexpr Role all[] = {
        Role::radio_group, Role::menu, Role::tab_list, Role::list, Role::tree, Role::dialog, Role::group};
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
        case Role::tab: return !hears(element, Hears::click) && element.rare->area == Area::none;
        case Role::radio: return !hears(element, Hears::mouse_down) && !hears(element, Hears::click);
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

bool says(const AccessiblePart& part, std::string_view words) {
    return part.name.contains(words) || part.description.contains(words) || part.value.contains(words);
}

struct Collector {
    const Input& input;
    std::vector<AccessiblePart> parts{};
    std::string_view heading{}, label{};  // the latest heading, and the text directly before what comes now

    void add(const Element& element, int around);
    AccessiblePart part_of(const Element& element, int around) const;
    void name(AccessiblePart& part) const;
    void title(std::string_view text, int around);
};

AccessiblePart Collector::part_of(const Element& element, int around) const {
    const Rare* const rare = element.rare;
    AccessiblePart part{element.key, around, rare ? rare->accessible.role : Role::none};
    part.at = rect(element.shown);
    if (part.role == Role::none) {
        part.name = element.text;
        return part;
    }
    part.name = rare->accessible.name;
    part.description = rare->accessible.description;
    part.occasion = rare->accessible.occasion;
    part.checked = rare->accessible.checked;
    part.focusable = rare->focusable;
    part.focused = rare->focusable && rare->focus == input.focused;
    part.disabled = is_disabled(element) || input.is_covered(element);
    part.can_press = hears(element, detail::Hears::click) || rare->area != Area::none;
    if (rare->accessible.value)
        part.value = *rare->accessible.value;
    else if (part.role == Role::text_field || part.role == Role::drop_down)
        part.value = texts_in(element);
    else if (part.name.empty() && !holds_parts(part.role))
        part.name = texts_in(element);
    if (part.name.empty()) name(part);
    return part;
}

// What has no name is called like the text before it, as people do; choices without one belong to their heading, and
// a menu to its button.
void Collector::name(AccessiblePart& part) const {
    const bool is_group = holds_parts(part.role);
    if (!is_group || part.role == Role::radio_group) part.name = label;
    if (part.name.empty() && part.role == Role::radio_group) part.name = heading;
    if (part.role == Role::menu && part.parent >= 0) part.name = parts[std::size_t(part.parent)].name;
}

// The first heading or group in a dialog names it.
void Collector::title(std::string_view text, int around) {
    heading = text;
    while (around >= 0 && parts[std::size_t(around)].role != Role::dialog) around = parts[std::size_t(around)].parent;
    if (around >= 0 && parts[std::size_t(around)].name.empty()) parts[std::size_t(around)].name = text;
}

void Collector::add(const Element& element, int around) {
    if (element.invisible) return;
    const Role role = element.rare ? element.rare->accessible.role : Role::none;
    const bool is_text = role == Role::none && element.is_text && !element.text.empty();
    if (role != Role::none || is_text) {
        // Nothing is read twice: neither what the control around is called, nor the label beside one.
        const bool is_inside = is_text && around >= 0 && says(parts[std::size_t(around)], element.text);
        const bool is_beside = is_text && !parts.empty() && parts.back().name == element.text;
        if (!is_inside && !is_beside) {
            AccessiblePart part = part_of(element, around);
            if (!parts.empty() && parts.back().role == Role::none && parts.back().name == part.name) parts.pop_back();
            parts.push_back(std::move(part));
            around = static_cast<int>(parts.size()) - 1;
        }
        if (role == Role::heading || role == Role::group) title(element.rare->accessible.name, around);
        label = is_text && !is_inside ? std::string_view(element.text) : std::string_view();
    }
    // What a button or a field holds is its name or value already, but for the menu that it has opened.
    constexpr Role whole[] = {Role::button, Role::text_field, Role::drop_down, Role::check_box, Role::toggle};
    const bool is_whole = element.is_text || std::ranges::find(whole, role) != std::end(whole);
    for (const Element* child = element.first; child; child = child->next)
        if (!is_whole || child->late) add(*child, around);
}

// The choice that keys change, in place of the row that holds the focus for all of them.
void focus_choice(std::vector<AccessiblePart>& parts) {
    const auto row = std::ranges::find(parts, true, &AccessiblePart::focused);
    if (row == parts.end() || row->role != Role::radio_group) return;
    const auto is_chosen = [index = int(row - parts.begin())](const AccessiblePart& part) {
        return part.parent == index && part.checked == true;
    };
    const auto chosen = std::ranges::find_if(parts, is_chosen);
    if (chosen == parts.end()) return;
    row->focused = false;
    chosen->focusable = chosen->focused = true;
}

// What takes typed words without being a field, such as a canvas, holds one for as long.
void add_typed_text(TextClient& client, const Rect& area, std::vector<AccessiblePart>& parts) {
    const auto focused = std::ranges::find(parts, true, &AccessiblePart::focused);
    if (focused == parts.end() || focused->role == Role::text_field || !contains(focused->at, area.center())) return;
    TextClient::Range all;
    AccessiblePart typed{focused->key ^ 1, static_cast<int>(focused - parts.begin()), Role::text_field, focused->name};
    typed.value = client.text_for_range({0, std::numeric_limits<std::size_t>::max()}, all).value_or("");
    typed.at = focused->at;
    typed.focusable = typed.focused = true;
    focused->focused = false;
    parts.push_back(std::move(typed));
}

}  // namespace

std::vector<AccessiblePart> Window::Parts::accessible() {
    Collector all{input};
    if (frame.root) all.add(*frame.root, -1);
    focus_choice(all.parts);
    Rect area;
    if (TextClient* client = text_client(&area)) add_typed_text(*client, area, all.parts);
    return std::move(all.parts);
}

bool Window::Parts::activate(std::uint64_t key) {
    Element* element = frame.find(key);
    if (!element || input.is_covered(*element)) return false;
    end_typing();
    bool done = false;
    app().turn([&] {
        input.scroll_to(*element);
        if (element->rare && element->rare->focusable) input.focus(element->rare->focus);
        done = input.click(*element, {});
    });
    return done;
}

}  // namespace gui
