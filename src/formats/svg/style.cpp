#include "formats/svg/style.h"

#include <algorithm>

namespace {

constexpr std::string_view names[] = {
    "clip-rule",
    "color",
    "color-interpolation-filters",
    "direction",
    "dominant-baseline",
    "fill",
    "fill-opacity",
    "fill-rule",
    "font-family",
    "font-size",
    "font-style",
    "font-variant",
    "font-weight",
    "image-rendering",
    "letter-spacing",
    "marker-end",
    "marker-mid",
    "marker-start",
    "paint-order",
    "stroke",
    "stroke-dasharray",
    "stroke-dashoffset",
    "stroke-linecap",
    "stroke-linejoin",
    "stroke-miterlimit",
    "stroke-opacity",
    "stroke-width",
    "text-anchor",
    "text-decoration",
    "text-transform",
    "visibility",
    "white-space",
    "word-spacing",
    "alignment-baseline",
    "background-color",
    "baseline-shift",
    "clip-path",
    "cx",
    "cy",
    "display",
    "filter",
    "height",
    "isolation",
    "mask",
    "mask-type",
    "mix-blend-mode",
    "opacity",
    "overflow",
    "r",
    "rx",
    "ry",
    "stop-color",
    "stop-opacity",
    "transform",
    "transform-box",
    "transform-origin",
    "vector-effect",
    "width",
    "x",
    "y",
};
constexpr std::size_t first_own = static_cast<std::size_t>(SvgProperty::alignment_baseline);
static_assert(std::size(names) == static_cast<std::size_t>(SvgProperty::count));
static_assert(std::ranges::is_sorted(names, names + first_own) &&
              std::ranges::is_sorted(names + first_own, std::end(names)));

std::size_t find_name(std::string_view name) {
    for (const auto& [from, to] : {std::pair(std::size_t{0}, first_own), {first_own, std::size(names)}}) {
        const auto* found = std::lower_bound(names + from, names + to, name);
        if (found != names + to && *found == name) return found - names;
    }
    return std::size(names);
}

bool takes_paint(std::size_t property) {
    using enum SvgProperty;
    return std::ranges::count(std::array{color, fill, stroke, stop_color}, static_cast<SvgProperty>(property));
}

bool takes_size(std::size_t property) {
    using enum SvgProperty;
    return std::ranges::count(std::array{cx, cy, height, r, rx, ry, width, x, y}, static_cast<SvgProperty>(property));
}

constexpr std::string_view keywords[] = {"none", "inherit", "currentColor"};
std::string_view with_usual_capitals(std::string_view value) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c; };
    for (const std::string_view word : keywords)
        if (std::ranges::equal(value, word, {}, lower, lower)) return word;
    return value;
}

// Other values are ignored, so that the one before or the one that the element inherits counts.
bool is_paint(std::string_view value) {
    return value.empty() || value.starts_with("url(") || value.contains("var(") ||
           std::ranges::count(keywords, value) || read_css_color(value);
}

// The same for sizes, such as "min(100%, 9px)".
bool is_size(std::string_view value) {
    return value == "auto" || value == "inherit" || value.contains("var(") || read_length(value, {});
}

double size_of_font(std::string_view value, double parent) {
    constexpr std::pair<std::string_view, double> sizes[] = {
        {"xx-small", 9}, {"x-small", 10}, {"small", 13},   {"medium", 16},
        {"large", 18},   {"x-large", 24}, {"xx-large", 32}};
    for (const auto& [name, size] : sizes)
        if (value == name) return size;
    if (value == "smaller" || value == "larger") return value == "larger" ? parent * 1.2 : parent / 1.2;
    return read_length(value, {parent, parent}).value_or(parent);
}

}  // namespace

SvgStyle SvgStyle::inherited() const {
    SvgStyle style = *this;
    std::fill(style.values.begin() + first_own, style.values.end(), std::string_view());
    return style;
}

std::string_view SvgStyle::without_variables(std::string_view value, SvgBudget& budget, int depth) {
    constexpr std::string_view start = "var(";
    constexpr int deepest = 8;
    constexpr std::size_t longest = 1000;
    std::string text;
    for (std::size_t at; (at = value.find(start)) != value.npos;) {
        const std::size_t inside = at + start.size();
        std::size_t end = inside;
        for (int open = 1; end != value.size() && open > 0; ++end) open += (value[end] == '(') - (value[end] == ')');
        if (depth == deepest || !budget.take_steps(variables ? variables->number : 1)) return {};
        const std::string_view inner = value.substr(inside, end - inside - 1);
        const std::size_t comma = std::min(inner.find(','), inner.size());
        const SvgVariable* variable = variables.get();
        while (variable && variable->name != trimmed(inner.substr(0, comma))) variable = variable->before.get();
        const std::string_view found = without_variables(
            variable ? variable->value : trimmed(inner.substr(std::min(comma + 1, inner.size()))), budget, depth + 1);
        if (at == 0 && end == value.size() && text.empty()) return found;
        // Among others, such as "color-mix(in srgb, var(--a), red)".
        if (found.empty() || text.size() + value.size() + found.size() > longest) return {};
        text.append(value.substr(0, at)).append(found);
        value.remove_prefix(end);
    }
    if (text.empty()) return value;
    texts = std::make_shared<SvgText>(text.append(value), texts);
    return texts->text;
}

void SvgStyle::resolve(const SvgStyle& parent, SvgBudget& budget) {
    for (std::size_t i = 0; i != values.size(); ++i) {
        if (values[i].contains("var(")) {
            values[i] = without_variables(values[i], budget);
            if (values[i].empty() || (takes_paint(i) && !is_paint(values[i])))
                values[i] = i < first_own ? "inherit" : std::string_view();
        }
        if (values[i] == "inherit") values[i] = parent.values[i];
    }
    const auto color = static_cast<std::size_t>(SvgProperty::color),
               font_size = static_cast<std::size_t>(SvgProperty::font_size);
    if (values[color] == "currentColor") values[color] = parent.values[color];
    if (values[font_size].data() != parent.values[font_size].data()) em = size_of_font(values[font_size], parent.em);
}

// All in one, such as "italic bold 12px/14px Georgia, serif".
void SvgStyle::set_font(std::string_view value) {
    for (const SvgProperty each : {SvgProperty::font_style, SvgProperty::font_variant, SvgProperty::font_weight})
        values[static_cast<std::size_t>(each)] = "normal";
    for (ValueReader in{value}; !in.at_end();) {
        const std::string_view word = in.piece();
        const bool is_weight =
            word.starts_with("bold") || word == "lighter" || word.find_first_not_of("0123456789") == word.npos;
        if (word == "italic" || word == "oblique") {
            set("font-style", word);
        } else if (word == "small-caps") {
            set("font-variant", word);
        } else if (is_weight) {
            set("font-weight", word);
        } else if (word != "normal") {
            set("font-size", word.substr(0, word.find('/')));
            return set("font-family", trimmed(in.left));
        }
    }
}

void SvgStyle::set(std::string_view name, std::string_view value) {
    if (name == "font") return set_font(value);
    if (name.starts_with("--")) {
        constexpr int most = 1000;
        const int number = variables ? variables->number + 1 : 1;
        if (number <= most) variables = std::make_shared<SvgVariable>(name, value, variables, number);
        return;
    }
    if (name == "text-decoration-line") name = "text-decoration";
    if (name == "background") name = "background-color";
    if (name == "marker")
        for (const SvgProperty each : {SvgProperty::marker_start, SvgProperty::marker_mid, SvgProperty::marker_end})
            values[static_cast<std::size_t>(each)] = value;
    value = with_usual_capitals(value);
    if (value == "context-fill") value = context_fill;
    if (value == "context-stroke") value = context_stroke;
    const std::size_t property = find_name(name);
    if (property == values.size() || (takes_paint(property) && !is_paint(value))) return;
    if (!takes_size(property) || is_size(value)) values[property] = value;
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
