#include "formats/svg/style.h"

#include <algorithm>

namespace {

constexpr std::string_view names[] = {
    "clip-rule",         "color",          "fill",
    "fill-opacity",      "fill-rule",      "font-size",
    "marker-end",        "marker-mid",     "marker-start",
    "paint-order",       "stroke",         "stroke-dasharray",
    "stroke-dashoffset", "stroke-linecap", "stroke-linejoin",
    "stroke-miterlimit", "stroke-opacity", "stroke-width",
    "visibility",        "clip-path",      "display",
    "isolation",         "mask",           "mix-blend-mode",
    "opacity",           "overflow",       "stop-color",
    "stop-opacity",      "transform",      "transform-origin",
};
constexpr std::size_t inherited = static_cast<std::size_t>(SvgProperty::clip_path);
static_assert(std::size(names) == static_cast<std::size_t>(SvgProperty::count));
static_assert(std::ranges::is_sorted(names, names + inherited) &&
              std::ranges::is_sorted(names + inherited, std::end(names)));

std::size_t find_name(std::string_view name) {
    for (const auto& [from, to] : {std::pair(std::size_t{0}, inherited), {inherited, std::size(names)}}) {
        const auto* found = std::lower_bound(names + from, names + to, name);
        if (found != names + to && *found == name) return found - names;
    }
    return std::size(names);
}

bool is_name(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c < 0;
}
std::string_view take_name(std::string_view& text) {
    const auto size = std::ranges::find_if_not(text, is_name) - text.begin();
    const std::string_view name = text.substr(0, size);
    text.remove_prefix(size);
    return name;
}

std::string without_comments(std::string_view css) {
    std::string text;
    while (true) {
        const std::size_t start = css.find("/*");
        text += css.substr(0, start);
        const std::size_t end = start == css.npos ? css.npos : css.find("*/", start + 2);
        if (end == css.npos) return text;
        css.remove_prefix(end + 2);
    }
}

// "@media print { … }" and the like, whole.
void skip_at_rule(std::string_view& css) {
    const std::size_t end = css.find(';'), block = css.find('{');
    if (end < block) return css.remove_prefix(end + 1);
    int depth = 0;
    std::size_t at = std::min(block, css.size());
    for (; at != css.size(); ++at) {
        if (css[at] == '{') ++depth;
        if (css[at] == '}' && --depth == 0) break;
    }
    css.remove_prefix(std::min(at + 1, css.size()));
}

// What is none gets ignored, so that the value above counts.
bool is_paint(std::string_view value) {
    constexpr std::string_view words[] = {"none", "inherit", "currentColor"};
    return value.empty() || value.starts_with("url(") || std::ranges::count(words, value) || read_css_color(value);
}

}  // namespace

void SvgStyle::set(std::string_view name, std::string_view value) {
    if (name == "marker")
        for (const SvgProperty each : {SvgProperty::marker_start, SvgProperty::marker_mid, SvgProperty::marker_end})
            values[static_cast<std::size_t>(each)] = value;
    if (value == "context-fill") value = context_fill;
    if (value == "context-stroke") value = context_stroke;
    const std::size_t property = find_name(name);
    const bool paints = property == static_cast<std::size_t>(SvgProperty::fill) ||
                        property == static_cast<std::size_t>(SvgProperty::stroke);
    if (property != values.size() && (!paints || is_paint(value))) values[property] = value;
}

float SvgStyle::fraction(SvgProperty property) const {
    return static_cast<float>(std::clamp(length(property, 1, 1), 0.0, 1.0));
}

bool SvgStyle::is_visible() const {
    const std::string_view value = (*this)[SvgProperty::visibility];
    return value.empty() || value == "visible";
}

bool SvgStyle::shows_overflow() const {
    const std::string_view value = (*this)[SvgProperty::overflow];
    return value == "visible" || value == "auto";
}

SvgStyleSheet::Declarations SvgStyleSheet::read_declarations(std::string_view css) {
    Declarations declarations;
    while (!css.empty()) {
        const std::size_t end = std::min(css.find(';'), css.size()), colon = css.find(':');
        if (colon < end)
            declarations.push_back({trimmed(css.substr(0, colon)), trimmed(css.substr(colon + 1, end - colon - 1))});
        css.remove_prefix(std::min(end + 1, css.size()));
    }
    return declarations;
}

bool SvgStyleSheet::read_selector(std::string_view text, Rule& rule) {
    constexpr int id_weight = 1'000'000, class_weight = 1000;
    constexpr std::string_view first_child = ":first-child";
    rule.selector.emplace_back();
    while (!text.empty()) {
        Compound& part = rule.selector.back();
        const char mark = text[0];
        if (is_css_space(mark) || mark == '>') {
            text = trimmed(text);
            const bool child = text.starts_with('>');
            if (child) text = trimmed(text.substr(1));
            rule.selector.push_back({.child_of_last = child});
        } else if (mark == '*') {
            text.remove_prefix(1);
        } else if (mark == '#') {
            text.remove_prefix(1);
            part.id = take_name(text);
            rule.weight += id_weight;
        } else if (mark == '.') {
            text.remove_prefix(1);
            part.classes.push_back(take_name(text));
            rule.weight += class_weight;
        } else if (mark == '[') {
            const std::size_t end = text.find(']');
            if (end == text.npos) return false;
            const std::string_view test = text.substr(1, end - 1);
            const std::size_t equals = std::min(test.find('='), test.size());
            std::string_view value = trimmed(test.substr(std::min(equals + 1, test.size())));
            if (value.size() > 1 && (value[0] == '"' || value[0] == '\'')) value = value.substr(1, value.size() - 2);
            part.attributes.push_back({trimmed(test.substr(0, equals)), value});
            text.remove_prefix(end + 1);
            rule.weight += class_weight;
        } else if (text.starts_with(first_child)) {
            part.first_child = true;
            text.remove_prefix(first_child.size());
            rule.weight += class_weight;
        } else {
            part.type = take_name(text);
            if (part.type.empty()) return false;
            ++rule.weight;
        }
    }
    return true;
}

void SvgStyleSheet::add(std::string_view css) {
    std::string_view left = texts_.emplace_back(without_comments(css));
    while (!(left = trimmed(left)).empty()) {
        if (left[0] == '@') {
            skip_at_rule(left);
            continue;
        }
        const std::size_t open = left.find('{'), close = left.find('}');
        if (close == left.npos || open > close) return;
        declarations_.push_back(read_declarations(left.substr(open + 1, close - open - 1)));
        for (std::string_view selectors = left.substr(0, open); !selectors.empty();) {
            const std::size_t comma = std::min(selectors.find(','), selectors.size());
            Rule rule{.declarations = declarations_.size() - 1};
            const std::string_view selector = trimmed(selectors.substr(0, comma));
            if (!selector.empty() && read_selector(selector, rule)) add_rule(std::move(rule));
            selectors.remove_prefix(std::min(comma + 1, selectors.size()));
        }
        left.remove_prefix(close + 1);
    }
}

void SvgStyleSheet::add_rule(Rule rule) {
    const Compound& last = rule.selector.back();
    RuleNumbers& place = !last.id.empty()        ? by_id_[last.id]
                         : !last.classes.empty() ? by_class_[last.classes[0]]
                         : !last.type.empty()    ? by_type_[last.type]
                                                 : others_;
    place.push_back(static_cast<std::uint32_t>(rules_.size()));
    rules_.push_back(std::move(rule));
}

bool SvgStyleSheet::matches(const Compound& compound, const XmlElement& element) const {
    if (!compound.type.empty() && compound.type != element.name) return false;
    if (!compound.id.empty() && compound.id != element["id"]) return false;
    for (const Declaration& wanted : compound.attributes) {
        const std::string_view* value = element.find(wanted.name);
        if (!value || (!wanted.value.empty() && *value != wanted.value)) return false;
    }
    if (compound.first_child && element.parent)
        for (const XmlElement& sibling : *element.parent) {
            if (sibling.name.empty()) continue;
            if (&sibling != &element) return false;
            break;
        }
    for (const std::string_view wanted : compound.classes) {
        bool found = false;
        for (ValueReader in{element["class"]}; !found && !in.at_end();) found = in.piece() == wanted;
        if (!found) return false;
    }
    return true;
}

bool SvgStyleSheet::matches(const Rule& rule, const XmlElement& element, std::size_t part, SvgBudget& budget) const {
    if (!budget.take_steps(1) || !matches(rule.selector[part], element)) return false;
    if (part == 0) return true;
    for (const XmlElement* above = element.parent; above; above = above->parent) {
        if (matches(rule, *above, part - 1, budget)) return true;
        if (rule.selector[part].child_of_last) return false;
    }
    return false;
}

SvgStyle SvgStyleSheet::style(const XmlElement& element, const SvgStyle& parent, SvgBudget& budget) const {
    SvgStyle style = parent;
    std::fill(style.values.begin() + inherited, style.values.end(), std::string_view());
    for (const XmlAttribute& attribute : element.attributes)
        if (attribute.space == XmlSpace::svg) style.set(attribute.name, trimmed(attribute.value));

    Declarations important;
    const auto apply = [&](const Declarations& declarations) {
        for (const auto& [name, value] : declarations) {
            const std::size_t mark = value.find('!');
            if (mark == value.npos)
                style.set(name, value);
            else
                important.push_back({name, trimmed(value.substr(0, mark))});
        }
    };
    if (!rules_.empty()) {
        RuleNumbers found;
        const auto collect = [&](const RuleNumbers& numbers) {
            for (const std::uint32_t number : numbers)
                if (matches(rules_[number], element, rules_[number].selector.size() - 1, budget))
                    found.push_back(number);
        };
        const auto collect_from = [&](const auto& map, std::string_view key) {
            if (const auto rules = map.find(key); rules != map.end()) collect(rules->second);
        };
        collect_from(by_id_, element["id"]);
        for (ValueReader in{element["class"]}; !in.at_end();) collect_from(by_class_, in.piece());
        collect_from(by_type_, element.name);
        collect(others_);
        std::ranges::sort(found, {}, [&](std::uint32_t number) { return std::pair(rules_[number].weight, number); });
        for (const std::uint32_t number : found) apply(declarations_[rules_[number].declarations]);
    }
    if (const std::string_view own = element["style"]; !own.empty()) apply(read_declarations(own));
    for (const auto& [name, value] : important) style.set(name, value);

    for (std::size_t i = 0; i != style.values.size(); ++i)
        if (style.values[i] == "inherit") style.values[i] = parent.values[i];
    const auto color = static_cast<std::size_t>(SvgProperty::color),
               font_size = static_cast<std::size_t>(SvgProperty::font_size);
    if (style.values[color] == "currentColor") style.values[color] = parent.values[color];
    if (style.values[font_size].data() != parent.values[font_size].data())
        style.em = read_length(style.values[font_size], {parent.em, parent.em}).value_or(parent.em);
    return style;
}
