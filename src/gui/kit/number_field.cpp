#include "gui/kit/number_field.h"

#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/utf8.h"
#include "gui/kit/controls.h"
#include "gui/kit/input.h"
#include "gui/kit/theme.h"
#include "text/characters.h"

namespace gui {

namespace {

// Sums, products, signs and brackets, and shares of a value where there is one. Nothing where the text is no such
// thing.
class Reader {
public:
    explicit Reader(std::string_view text, std::optional<double> whole = {}) : left_(text), whole_(whole) {}

    std::optional<double> value() {
        const auto value = sum();
        return value && left_.empty() && std::isfinite(*value) ? value : std::nullopt;
    }

private:
    bool take(std::string_view sign) {
        if (!left_.starts_with(sign)) return false;
        left_.remove_prefix(sign.size());
        return true;
    }

    std::optional<double> sum() {
        auto value = product();
        while (value) {
            const bool adds = take("+");
            if (!adds && !take("-")) break;
            const auto next = product();
            value = next ? std::optional(adds ? *value + *next : *value - *next) : std::nullopt;
        }
        return value;
    }
    std::optional<double> product() {
        auto value = factor();
        while (value) {
            const bool divides = take("/");
            if (!divides && !take("*") && !take("x") && !take("×")) break;
            const auto next = factor();
            if (!next || (divides && *next == 0)) return {};
            value = divides ? *value / *next : *value * *next;
        }
        return value;
    }
    std::optional<double> factor() {
        auto value = whole_factor();
        if (value && whole_ && take("%")) *value *= *whole_ / 100;
        return value;
    }
    std::optional<double> whole_factor() {
        const int deepest = whole_ ? 15 : 32;
        const bool minus = left_.starts_with('-');
        if (!minus && !left_.starts_with('+') && !left_.starts_with('(')) return number();
        if (depth_ == deepest) return {};
        ++depth_;
        std::optional<double> value;
        if (take("(")) {
            value = sum();
            if (!take(")")) value.reset();
        } else {
            left_.remove_prefix(1);
            value = factor();
            if (value && minus) value = -*value;
        }
        --depth_;
        return value;
    }
    std::optional<double> number() {
        const std::size_t length = std::min(left_.find_first_not_of("0123456789. "), left_.size());
        std::string digits(left_.substr(0, length));
        left_.remove_prefix(length);
        const std::size_t blank = digits.rfind(' ');
        const auto part = blank == digits.npos ? std::nullopt : fraction(std::string_view(digits).substr(blank + 1));
        if (part) digits.resize(blank);
        std::erase(digits, ' ');
        if (digits.find_first_not_of('.') == digits.npos || digits.find('.') != digits.rfind('.')) return {};
        return parse_number(digits) + part.value_or(0);
    }
    // What tape measures show behind whole inches, such as 1/8. None where there is something else, as in 1 000/4.
    std::optional<double> fraction(std::string_view above) {
        if (above.size() > 2 || above.contains('.') || !left_.starts_with('/')) return {};
        const std::string_view below = left_.substr(1, left_.find_first_not_of("0123456789", 1) - 1);
        if (below.empty() || parse_number(above) >= parse_number(below)) return {};
        left_.remove_prefix(1 + below.size());
        return parse_number(above) / parse_number(below);
    }

    std::string_view left_;
    const std::optional<double> whole_;
    int depth_ = 0;
};

// Japanese and Chinese input methods type signs as wide as their letters, and these for a point and a minus.
char32_t narrow(char32_t c) {
    if (c == U'。' || c == U'、') return '.';
    if (c == U'ー') return '-';
    return c >= U'！' && c <= U'～' ? c - U'！' + '!' : c;
}

// With points for commas, and without blanks but those between digits.
std::string plain(std::string_view text) {
    constexpr std::string_view digits = "0123456789";
    std::string plain;
    bool follows_blank = false;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t c = narrow(next_character(text, at));
        if (!is_white_space(c)) {
            const std::size_t end = plain.size();
            append_utf8(plain, c == ',' ? '.' : c);
            if (follows_blank && end != 0 && digits.contains(plain[end - 1]) && digits.contains(plain[end]))
                plain.insert(end, 1, ' ');
        }
        follows_blank = is_white_space(c);
    }
    return plain;
}

// What a field keeps: its input, the value that its text stands for, and the one that was handed over or shows,
// rounded.
struct NumState final : Object {
    explicit NumState(Window& window) : window(window) { input->select_on_press = true; }

    Window& window;
    Entity<TextInput> input = make<TextInput>();
    std::optional<double> value;  // none when the text is to be written anew
    std::optional<double> told;
    bool was_typed = false;    // since then
    bool is_untouched = true;  // the text is still the one that the field wrote
    Fn<void(double, Window&)> on_change;
    Subscription events = subscribe<InputEvent>(input, bind(&NumState::heard));

    void heard(InputEvent event) {
        if (event == InputEvent::changed) {
            told = value;  // even the same digits count once somebody types them
            was_typed = true;
            is_untouched = false;
        }
        if (event != InputEvent::submitted && event != InputEvent::handed_over) return;
        const auto typed = typed_number(input->text());
        // The same value, typed and entered, is meant for others that the field stands for as well.
        const bool is_entered = std::exchange(was_typed, false) && event == InputEvent::submitted;
        const bool is_new = typed && (is_entered || !told || std::abs(*told - *typed) > 1e-9);
        if (is_new) {
            value = told = typed;
            if (const auto change = on_change) change(*typed, window);
        }
        if (is_new && event == InputEvent::submitted) return;  // stays as typed while the focus does
        value.reset();
        notify();
    }

    // Never touches what is being typed. Where Tab has just come from a field that changes this one, too, nothing is.
    void show(std::optional<double> now, int decimals) {
        if (window.focused() == input->focus() && !is_untouched) return;
        const bool differs = value && now ? std::abs(*value - *now) > 1e-9 : value.has_value() != now.has_value();
        if (!differs && now.has_value() != input->text().empty()) return;
        const bool is_selected = input->selected_text() == input->text();
        input->set_text_quietly(now ? format_decimal(*now, decimals) : "");
        if (is_selected && window.focused() == input->focus()) input->select_all();
        is_untouched = true;
        value = now;
        told = typed_number(input->text());
    }
};

}  // namespace

std::optional<double> typed_number(std::string_view text) {
    const std::string typed = plain(text);
    std::size_t end = 0;  // of what is no unit
    for (std::size_t at = 0; at < typed.size();) {
        const char32_t c = next_character(typed, at);
        if (!is_letter(c) && c != '%' && c != U'°') end = at;
    }
    return Reader(std::string_view(typed).substr(0, end)).value();
}

std::optional<double> typed_number(std::string_view text, double current, std::string_view unit) {
    constexpr std::size_t longest = 64;
    if (trim_white_space(text).size() > longest) return {};
    std::string typed = plain(lower_case(text));
    const std::string own = plain(lower_case(unit));
    if (own != "%" && typed.ends_with(own)) typed.resize(typed.size() - own.size());
    char number[longest_plain_number];
    if (typed.starts_with('*') || typed.starts_with('/'))
        typed.insert(typed.begin(), number, print_plain(number, current));
    return Reader(typed, current).value();
}

constexpr FontStyle small{.size = 12, .line = 16};

double NumField::least_width() const { return 76 + text_width(label, small) + text_width(unit, small); }

El NumField::render(Window& window) const {
    const Entity<NumState> state = *window.state<Entity<NumState>>(id, [&] { return make<NumState>(window); });
    state->on_change = on_change;
    state->show(value, decimals);

    constexpr FontStyle medium{.size = 12, .line = 16, .weight = 500};
    const Hsla quiet = theme().muted_foreground;
    El before, after;
    if (!label.empty() || icon) {
        before = row().items(Center).min_w(14).shrink(0).gap(4).font(medium).color(quiet);
        if (!label.empty()) before.add(text(label));
        if (icon) before.add(gui::icon(icon.name, 14));
    }
    if (!unit.empty()) after = text(unit).shrink(0).font(small).color(quiet);

    El field = col().id(id + "-field").grow().basis(0).min_w(least_width()).min_h(28).max_h(28);
    if (!tooltip.empty()) field.tooltip(Tooltip{.title = tooltip, .detail = tooltip_detail});
    return field.add(TextField{
        .input = state->input,
        .id = id,
        .leading = before,
        .trailing = after,
        .name = !name.empty()      ? name
                : !tooltip.empty() ? tooltip
                                   : label,
        .description = unit});
}

}  // namespace gui
