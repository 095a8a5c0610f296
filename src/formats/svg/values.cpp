#include "formats/svg/values.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <string>

#include "base/numbers.h"
#include "formats/svg/color_names.h"

namespace {

bool is_word(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || is_digit(c) || c == '-' || c == '_' || c == '%';
}

std::string lower(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return result;
}

std::optional<Color> hex_color(std::string_view digits) {
    if (digits.size() != 3 && digits.size() != 4 && digits.size() != 6 && digits.size() != 8) return {};
    const std::size_t each = digits.size() > 4 ? 2 : 1;
    std::array<float, 4> channels{0, 0, 0, 1};
    for (std::size_t i = 0; i * each < digits.size(); ++i) {
        int value = 0;
        for (const char c : digits.substr(i * each, each)) {
            if (hex_digit(c) < 0) return {};
            value = value * 16 + hex_digit(c);
        }
        channels[i] = static_cast<float>(value) / (each == 2 ? 255 : 15);
    }
    return Color{channels[0], channels[1], channels[2], channels[3]};
}

// Hue in degrees, the others from 0 to 1.
Color hsl_color(double hue, double saturation, double lightness, double alpha) {
    const double turns = std::fmod(std::fmod(hue, 360) + 360, 360) / 30;
    const double strength = saturation * std::min(lightness, 1 - lightness);
    const auto channel = [&](double offset) {
        const double k = std::fmod(offset + turns, 12);
        return static_cast<float>(lightness - strength * std::max(-1.0, std::min({k - 3, 9 - k, 1.0})));
    };
    return {channel(0), channel(8), channel(4), static_cast<float>(alpha)};
}

// What stands before the next mark that isn't inside of parentheses, and goes.
std::string_view take_part(std::string_view& text, char mark) {
    int depth = 0;
    std::size_t end = 0;
    for (; end != text.size() && (depth > 0 || text[end] != mark); ++end)
        depth += (text[end] == '(') - (text[end] == ')');
    const std::string_view part = trimmed(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    return part;
}

struct Channels {
    std::array<double, 4> values{0, 0, 0, 1};  // the last one is the opacity, which may be missing
    std::array<bool, 4> were_percents{};
};
std::optional<Channels> read_channels(ValueReader in) {
    Channels read;
    for (std::size_t i = 0; i != 4; ++i) {
        double& value = read.values[i];
        if (!in.read(value)) return i < 3 ? std::nullopt : std::optional(read);
        if (in.left.starts_with("deg")) in.left.remove_prefix(3);
        read.were_percents[i] = in.read('%');
        if (read.were_percents[i]) value /= 100;
        in.read('/');
    }
    return read;
}

// Such as "oklch(62% 0.2 260 / 50%)": lightness, how colorful, and the hue in degrees; "oklab" has two axes instead.
std::optional<Color> perceived_color(bool by_hue, ValueReader in) {
    auto read = read_channels(in);
    if (!read) return {};
    for (const std::size_t i : {1, 2})
        if (read->were_percents[i]) read->values[i] *= 0.4;
    auto [lightness, a, b, alpha] = read->values;
    if (by_hue) {
        const double angle = b * std::numbers::pi / 180;
        b = a * std::sin(angle);
        a *= std::cos(angle);
    }
    const auto cubed = [&](double of_a, double of_b) { return std::pow(lightness + of_a * a + of_b * b, 3); };
    const double l = cubed(0.3963377774, 0.2158037573), m = cubed(-0.1055613458, -0.0638541728),
                 s = cubed(-0.0894841775, -1.2914855480);
    const auto channel = [&](double of_l, double of_m, double of_s) {
        const double linear = std::clamp(of_l * l + of_m * m + of_s * s, 0.0, 1.0);
        return static_cast<float>(linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055);
    };
    return Color{
        channel(4.0767416621, -3.3077115913, 0.2309699292), channel(-1.2684380046, 2.6097574011, -0.3413193965),
        channel(-0.0041960863, -0.7034186147, 1.7076147010), static_cast<float>(std::clamp(alpha, 0.0, 1.0))};
}

std::optional<Color> function_color(std::string_view function, ValueReader in) {
    if (function == "oklch" || function == "oklab") return perceived_color(function == "oklch", in);
    if (ValueReader from = in; function != "color" && from.word() == "from") {  // slightly changed, as a rule
        from.skip_gap();
        std::optional<Color> color = read_css_color(take_part(from.left, ' '));
        take_part(from.left, '/');
        if (double alpha; color && from.read(alpha))
            color->a = static_cast<float>(std::clamp(from.read('%') ? alpha / 100 : alpha, 0.0, 1.0));
        return color;
    }
    const bool is_of_screen = function == "color" && in.word() != "from";  // such as "display-p3 1 0.5 0"
    const bool is_rgb = function == "rgb" || function == "rgba" || is_of_screen;
    if (!is_rgb && function != "hsl" && function != "hsla") return {};
    auto read = read_channels(in);
    if (!read) return {};
    for (std::size_t i = 0; i != 4; ++i) {
        double& value = read->values[i];
        if (!read->were_percents[i] && is_rgb && !is_of_screen && i < 3) value /= 255;
        if (is_rgb || i > 0) value = std::clamp(value, 0.0, 1.0);
    }
    const auto [a, b, c, alpha] = read->values;
    if (!is_rgb) return hsl_color(a, b, c, alpha);
    return Color{static_cast<float>(a), static_cast<float>(b), static_cast<float>(c), static_cast<float>(alpha)};
}

// Such as "in srgb, red 30%, blue". Other color spaces give nearly the same.
std::optional<Color> mixed_color(std::string_view arguments) {
    take_part(arguments, ',');
    std::array<Color, 2> colors;
    std::array<double, 2> parts{-1, -1};
    for (std::size_t i = 0; i != 2; ++i) {
        std::string_view color = take_part(arguments, ',');
        if (const std::size_t gap = color.rfind(' '); color.ends_with('%') && gap != color.npos) {
            if (!ValueReader{color.substr(gap)}.read(parts[i])) return {};
            parts[i] = std::clamp(parts[i] / 100, 0.0, 1.0);
            color = color.substr(0, gap);
        }
        const std::optional<Color> read = read_css_color(color);
        if (!read) return {};
        colors[i] = *read;
    }
    for (std::size_t i = 0; i != 2; ++i)
        if (parts[i] < 0) parts[i] = parts[1 - i] < 0 ? 0.5 : 1 - parts[1 - i];
    const double sum = parts[0] + parts[1];
    if (!(sum > 0)) return {};
    const auto [a, b] = colors;
    const auto of_a = static_cast<float>(parts[0] / sum * a.a), of_b = static_cast<float>(parts[1] / sum * b.a);
    const float alpha = of_a + of_b;
    if (!(alpha > 0)) return Color{0, 0, 0, 0};
    const auto channel = [&](float in_a, float in_b) { return (in_a * of_a + in_b * of_b) / alpha; };
    return Color{
        channel(a.r, b.r), channel(a.g, b.g), channel(a.b, b.b), alpha * static_cast<float>(std::min(sum, 1.0))};
}

}  // namespace

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && is_css_space(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_css_space(text.back())) text.remove_suffix(1);
    return text;
}

void ValueReader::skip_gap() {
    while (!left.empty() && (is_css_space(left[0]) || left[0] == ',')) left.remove_prefix(1);
}
bool ValueReader::at_end() {
    skip_gap();
    return left.empty();
}
bool ValueReader::read(double& number) {
    skip_gap();
    const char* at = left.data();
    const char* const end = at + left.size();
    double value = 0;
    if (at == end || !scan_number(at, end, value) || !std::isfinite(value)) return false;
    number = value;
    left.remove_prefix(at - left.data());
    return true;
}
bool ValueReader::read(char mark) {
    skip_gap();
    if (!left.starts_with(mark)) return false;
    left.remove_prefix(1);
    return true;
}
std::string_view ValueReader::word() {
    skip_gap();
    const auto size = std::ranges::find_if_not(left, is_word) - left.begin();
    const std::string_view word = left.substr(0, size);
    left.remove_prefix(size);
    return word;
}
std::string_view ValueReader::piece() {
    skip_gap();
    int open = 0;  // brackets
    const auto is_gap = [&](char c) {
        open += (c == '(') - (c == ')');
        return open <= 0 && (is_css_space(c) || c == ',');
    };
    const auto size = std::ranges::find_if(left, is_gap) - left.begin();
    const std::string_view piece = left.substr(0, size);
    left.remove_prefix(size);
    return piece;
}

std::vector<double> read_numbers(std::string_view text) {
    ValueReader in{text};
    std::vector<double> numbers;
    for (double number; in.read(number);) numbers.push_back(number);
    return numbers;
}

static std::optional<double> in_user_units(double value, std::string_view name, const LengthContext& context) {
    const std::string unit = lower(name);
    constexpr std::pair<std::string_view, double> units[] = {
        {"", 1},     {"px", 1},         {"pt", 4.0 / 3},   {"pc", 16},
        {"rem", 16}, {"mm", 96 / 25.4}, {"cm", 96 / 2.54}, {"in", 96},
        {"deg", 1},  {"turn", 360},     {"grad", 0.9},     {"rad", 180 / std::numbers::pi}};  // angles are in degrees
    for (const auto& [name, size] : units)
        if (unit == name) return value * size;
    if (unit == "%") return value * context.whole / 100;
    if (unit == "em") return value * context.em;
    if (unit == "ex") return value * context.em / 2;
    return {};
}

namespace {

// Lengths of style sheets may be calculated: calc(100% - 2 * 4px).
struct Calculation {
    ValueReader in;
    const LengthContext& context;
    int depth = 0;

    std::optional<double> sum() {
        std::optional<double> all = product();
        while (all)
            if (in.read('+'))
                all = both(*all, product(), std::plus());
            else if (in.read('-'))
                all = both(*all, product(), std::minus());
            else
                break;
        return all;
    }

    std::optional<double> value() {
        constexpr int deepest = 32;
        if (double number = 0; in.read(number)) {
            const char next = in.left.empty() ? ' ' : in.left[0];
            return in_user_units(
                number, std::isalpha(static_cast<unsigned char>(next)) || next == '%' ? in.word() : "", context);
        }
        if (const std::string_view name = in.word(); !name.empty() && name != "calc") return {};
        if (depth == deepest || !in.read('(')) return {};
        ++depth;
        const auto inside = sum();
        --depth;
        return in.read(')') ? inside : std::nullopt;
    }

private:
    static std::optional<double> both(double a, std::optional<double> b, const auto& operation) {
        return b ? std::optional(operation(a, *b)) : std::nullopt;
    }
    std::optional<double> product() {
        std::optional<double> all = value();
        while (all)
            if (in.read('*'))
                all = both(*all, value(), std::multiplies());
            else if (in.read('/'))
                all = both(*all, value(), std::divides());
            else
                break;
        return all;
    }
};

}  // namespace

std::optional<double> read_length(std::string_view text, const LengthContext& context) {
    if (text.contains('(')) {
        constexpr std::size_t longest = 1000;  // each element that inherits it calculates anew
        if (text.size() > longest) return {};
        Calculation calculation{{text}, context};
        const auto length = calculation.sum();
        return length && std::isfinite(*length) && calculation.in.at_end() ? length : std::nullopt;
    }
    ValueReader in{text};
    double value = 0;
    return in.read(value) ? in_user_units(value, trimmed(in.left), context) : std::nullopt;
}

std::optional<Color> read_css_color(std::string_view text) {
    constexpr std::size_t longest = 1000;  // colors that are made of others may be so again
    text = trimmed(text);
    if (text.size() > longest) return {};
    if (text.starts_with('#')) return hex_color(text.substr(1));
    ValueReader in{text};
    const std::string word = lower(in.word());
    if (in.read('(')) {
        if (word == "light-dark") return read_css_color(take_part(in.left, ','));
        if (word != "color-mix") return function_color(word, in);
        return mixed_color(in.left.substr(0, in.left.rfind(')')));
    }
    if (word == "transparent") return Color{0, 0, 0, 0};
    const auto named = std::ranges::lower_bound(color_names(), word, {}, &ColorName::name);
    if (named == color_names().end() || named->name != word) return {};
    return rgb_color(named->rgb);
}

std::optional<Color> color_of_fade(std::string_view style) {
    constexpr std::string_view begin = "gradient(";
    const std::size_t at = style.find(begin);
    if (at == style.npos) return {};
    style.remove_prefix(at + begin.size());
    for (std::string_view stops = take_part(style, ')'); !stops.empty();) {
        std::string_view stop = take_part(stops, ',');
        if (const auto color = read_css_color(take_part(stop, ' ')); color && color->a > 0) return color;
    }
    return {};
}

Transform read_svg_transform(std::string_view text, const LengthContext& across, const LengthContext& down) {
    constexpr std::size_t longest = 10'000;  // each element that a style is for reads it anew
    if (text.size() > longest) return {};
    constexpr LengthContext once{.whole = 1};  // 100% is as large as before
    Transform all;
    for (ValueReader in{text}; !in.at_end();) {
        const std::string_view function = in.word();
        if (function.empty() || !in.read('(')) return {};
        std::array<double, 6> n{};
        std::size_t count = 0;
        for (; count != n.size(); ++count) {
            Calculation argument{in, function.starts_with("scale") ? once : count == 0 ? across : down};
            const auto value = argument.value();
            if (!value) break;
            n[count] = *value;
            in = argument.in;
        }
        if (!in.read(')') || count == 0) return {};
        const double radians = n[0] * std::numbers::pi / 180;
        if (function == "matrix" && count == 6)
            all = all * Transform{n[0], n[1], n[2], n[3], n[4], n[5]};
        else if (function == "translate" || function == "translate3d")
            all = all * translation({n[0], n[1]});
        else if (function == "translateX")
            all = all * translation({n[0], 0});
        else if (function == "translateY")
            all = all * translation({0, n[0]});
        else if (function == "scaleX")
            all = all * scaling(n[0], 1);
        else if (function == "scaleY")
            all = all * scaling(1, n[0]);
        else if (function == "scale")
            all = all * scaling(n[0], count > 1 ? n[1] : n[0]);
        else if (function == "rotate")
            all = all * translation({n[1], n[2]}) * rotation(radians) * translation({-n[1], -n[2]});
        else if (function == "skewX")
            all = all * Transform{1, 0, std::tan(radians), 1, 0, 0};
        else if (function == "skewY")
            all = all * Transform{1, std::tan(radians), 0, 1, 0, 0};
        else if (function != "translateZ")  // pages add it to draw faster
            return {};
    }
    return all;
}

bool is_finite(const Transform& t) { return std::isfinite(t.a + t.b + t.c + t.d + t.e + t.f); }

std::optional<Transform> fit_view_box(
    std::string_view view_box, std::string_view preserve_aspect_ratio, double width, double height) {
    const std::vector<double> box = read_numbers(view_box);
    if (box.size() != 4) return Transform();
    if (!(box[2] > 0) || !(box[3] > 0)) return {};
    const double across = width / box[2], down = height / box[3];
    const std::string_view keep = trimmed(preserve_aspect_ratio);
    if (keep.starts_with("none")) return scaling(across, down) * translation({-box[0], -box[1]});
    const double scale = keep.ends_with("slice") ? std::max(across, down) : std::min(across, down);
    const auto place = [&](std::string_view low, std::string_view high, double room) {
        if (keep.contains(low)) return 0.0;
        return keep.contains(high) ? room : room / 2;
    };
    const Point corner{place("xMin", "xMax", width - box[2] * scale), place("YMin", "YMax", height - box[3] * scale)};
    return translation(corner) * scaling(scale, scale) * translation({-box[0], -box[1]});
}
