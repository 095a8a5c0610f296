// HTML inside of a drawing, as diagrams have it around their words: those come as a text, and drawings in it as they
// are.
#include <algorithm>

#include "document/paints.h"
#include "document/text/text_layout.h"
#include "formats/svg/convert.h"

namespace {

bool begins_line(std::string_view name) {
    constexpr std::string_view names[] = {
        "br", "dd", "div", "dt", "h1", "h2", "h3", "h4", "h5", "h6", "hr", "li", "p", "pre", "tr"};
    return std::ranges::binary_search(names, name);
}

// Of a property with this value, as in "text-align: left".
bool says(std::string_view style, std::string_view name, std::string_view value) {
    const std::size_t at = style.find(name);
    return at != style.npos && style.substr(at, style.find(';', at) - at).contains(value);
}
std::optional<double> pixels(std::string_view style, std::string_view name) {
    const std::size_t at = style.find(name);
    double value = 0;
    ValueReader in{at == style.npos ? "" : style.substr(at + name.size())};
    return in.read(':') && in.read(value) ? std::optional(value) : std::nullopt;
}

}  // namespace

void SvgConversion::read_html(const XmlElement& element, const SvgStyle& around, const SvgViewport& viewport,
                              Html& read) {
    SvgStyle style = around;  // letters take the color that SVG gives to none but them
    const std::string_view color = style[SvgProperty::color];
    style.values[static_cast<std::size_t>(SvgProperty::fill)] = color.empty() ? "#000" : color;
    style.values[static_cast<std::size_t>(SvgProperty::stroke)] = {};
    read.styles.push_back(svg_text_style(style, 0));
    SvgTextStyle& letters = read.styles.back();
    if (style[SvgProperty::baseline_shift] == "super") letters.letters.position = BaselinePosition::superscript;
    if (style[SvgProperty::baseline_shift] == "sub") letters.letters.position = BaselinePosition::subscript;
    const auto next_line = [&] {
        if (!read.lines.back().all.empty()) read.lines.emplace_back();
    };
    for (const XmlElement& child : element) {
        if (child.name.empty()) {
            if (budget_.take_size(child.text.size()))
                read.lines.back().add(child.text, letters, {nullptr, read.lines.back().all.size(), {}, {}, {}, {}, {}});
            continue;
        }
        if (child.name == "style" || child.name == "script" || !budget_.take_size(1)) continue;
        if (child.name == "svg") {
            if (auto drawing = convert(child, around, viewport)) read.drawings.push_back(std::move(*drawing));
            continue;
        }
        SvgStyle own = style_of(child, around);
        if (own[SvgProperty::display] == "none") continue;
        const auto set = [&](SvgProperty property, std::string_view value) {
            own.values[static_cast<std::size_t>(property)] = value;
        };
        if (child.name == "b" || child.name == "strong") set(SvgProperty::font_weight, "bold");
        if (child.name == "i" || child.name == "em") set(SvgProperty::font_style, "italic");
        set(SvgProperty::baseline_shift, around[SvgProperty::baseline_shift]);  // letters in exponents are raised, too
        if (child.name == "sup") set(SvgProperty::baseline_shift, "super");
        if (child.name == "sub") set(SvgProperty::baseline_shift, "sub");
        const std::string_view css = child["style"];
        if (says(css, "text-align", "center")) read.align = ParagraphAlign::center;
        if (says(css, "text-align", "left")) read.align = ParagraphAlign::left;
        if (says(css, "text-align", "right")) read.align = ParagraphAlign::right;
        if (const auto ground = read_css_color(own[SvgProperty::background_color]); ground && ground->a > 0)
            read.ground = ground;
        if (const auto fade = color_of_fade(child["style"])) read.fade = fade;
        read.has_effects |= read.fade || child["style"].contains("filter:");
        if (begins_line(child.name)) next_line();
        read_html(child, own, viewport, read);
        if (begins_line(child.name)) next_line();
    }
}

SvgConversion::MaybeNode SvgConversion::convert_foreign(
    const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport) {
    const auto length = [&](std::string_view name, double whole) { return style.length(element[name], whole); };
    Point corner{length("x", viewport.width), length("y", viewport.height)};
    Point size{length("width", viewport.width), length("height", viewport.height)};
    Html read;
    read_html(element, style, viewport, read);

    // Some diagrams give each label the whole drawing as its room, and a box in it.
    std::string_view box;
    for (const XmlElement& child : element)
        if (!child.name.empty()) box = child["style"];
    const auto left = pixels(box, "margin-left"), top = pixels(box, "padding-top");
    const bool has_box = says(box, "display", "flex") && left && top;
    if (has_box) {
        corner = corner + Point{*left, *top};
        size = {pixels(box, "width").value_or(0), pixels(box, "height").value_or(0)};
    }

    SvgTextBlock block;
    double width = 0;
    for (SvgLetters& line : read.lines) {
        line.trim_end();
        if (line.all.empty()) continue;
        Paragraph words = svg_paragraph(line, &block.looks.emplace_back());
        words.style.align = read.align;
        width = std::max(width, line_width(words));
        block.text.paragraphs.push_back(std::move(words));
    }
    Nodes nodes;
    if (block.looks.empty() && read.drawings.empty()) {
        (read.has_effects ? budget_.misses_effects : budget_.misses_text) = true;
        if (read.fade)
            nodes.push_back(make_node(ShapeObject{
                RectShape{{corner.x, corner.y, corner.x + size.x, corner.y + size.y}, {}}, plain_fill(*read.fade)}));
    }
    for (Node& drawing : read.drawings) {
        drawing.transform = translation(corner) * drawing.transform;
        nodes.push_back(std::move(drawing));
    }
    if (!block.looks.empty()) {
        // In the middle. Lines that are far too long for the room were broken there.
        constexpr double usual_difference = 1.2;  // between two fonts
        constexpr double no_room = 1;
        const bool is_broken = size.x > no_room && width > size.x * usual_difference;
        // Where the lines hang, from the left of the room to its right.
        double hang = 0.5;
        if (read.align == ParagraphAlign::left) hang = 0;
        if (read.align == ParagraphAlign::right) hang = 1;
        const bool is_in_middle = has_box && says(box, "justify-content", "center");
        const double start = is_in_middle ? (size.x - width) / 2 : 0;
        if (is_broken)
            block.text.frame = AreaFrame{{corner.x, corner.y, corner.x + size.x, corner.y + 1e5}};
        else
            block.text.frame = PointFrame{{corner.x + std::lerp(start, size.x - start, hang), corner.y}};
        const Rect lines = room_of_lines(block.text).value_or(Rect());
        const bool is_everywhere = size.x >= viewport.width && size.y >= viewport.height;
        const bool is_legend = is_everywhere && !read.drawings.empty();  // which stands below its chart
        double down = corner.y + (is_legend ? size.y - lines.y1 : size.y / 2 - lines.center().y);
        if (has_box && says(box, "align-items", "start")) down = corner.y - lines.y0;
        if (has_box && says(box, "align-items", "end")) down = corner.y + size.y - lines.y1;
        if (auto* area = std::get_if<AreaFrame>(&block.text.frame)) {
            area->rect.y0 += down;
            area->rect.y1 = area->rect.y0 + lines.height() * usual_difference;
        } else {
            std::get<PointFrame>(block.text.frame).origin.y += down;
        }
        paint_text(block, {}, viewport);
        Node node = make_node(std::move(block.text));
        node.visible = block.looks.front().front()->is_visible();
        nodes.push_back(std::move(node));
        if (read.ground) {
            // Some words have the whole drawing as their room, but not as their ground.
            const Rect ground =
                is_everywhere || has_box
                    ? Rect{lines.x0, lines.y0 + down, lines.x1, lines.y1 + down}
                    : Rect{corner.x, corner.y, corner.x + size.x, corner.y + size.y};
            nodes.insert(0, make_node(ShapeObject{RectShape{ground, {}}, plain_fill(*read.ground)}));
        }
    }
    if (nodes.empty()) return {};
    return nodes.size() == 1 ? *nodes.front() : make_node(Group{std::move(nodes)});
}
