// Text elements: their letters, the look of them, and texts along paths.
#include <algorithm>
#include <cmath>

#include "document/text/text_layout.h"
#include "formats/svg/convert.h"
#include "formats/svg/text_lines.h"
#include "geometry/measured_path.h"

namespace {

// The room of the letters, not only what they cover. Gradients and patterns may refer to it.
std::optional<Rect> room_of(const SvgTextBlock& block) {
    const bool matters = std::ranges::any_of(block.looks, [](const auto& runs) {
        return std::ranges::any_of(runs, [](const SvgStyle* look) {
            return (*look)[SvgProperty::fill].starts_with("url(") || (*look)[SvgProperty::stroke].starts_with("url(");
        });
    });
    if (!matters) return {};
    std::optional<Rect> room = room_of_lines(block.text);
    if (!room) room = text_outline_paths(block.text)->bounds;  // along a path
    return room ? std::optional(transformed(block.place, *room)) : std::nullopt;
}

// Headings may be fitted to their page. Charts and diagrams only say what they measured: their letters stay as they
// are.
void fit_line(Paragraph& line, std::size_t letters, double length, const XmlElement& element) {
    constexpr double measured = 0.1;
    const bool stretches = element["lengthAdjust"] == "spacingAndGlyphs";
    if (!(length > 0) || (!stretches && letters < 2)) return;
    double width = line_width(line);
    if (!(width > 0) || std::abs(length - width) <= measured * width) return;
    for (int pass = 0; pass != 2; ++pass) {  // letters with room between them are no longer kerned
        for (TextRun& run : line.runs) {
            if (stretches)
                run.style.horizontal_scale *= static_cast<float>(length / width);
            else
                run.style.tracking +=
                    std::round(1000 * (length - width) / static_cast<double>(letters - 1) / run.style.size);
            run.style.ligatures &= stretches;
        }
        width = line_width(line);
    }
}

}  // namespace

void SvgConversion::read_letters(const XmlElement& element, const SvgTextStyle& style, const SvgViewport& viewport,
                                 const SvgLetters::Places* outer, SvgLetters& letters) {
    const auto list = [&](std::string_view name, double whole) {
        std::vector<double> lengths;
        if (element.name == "textPath") return lengths;  // it has no places of its own
        for (ValueReader in{element[name]}; !in.at_end() && budget_.take_points(1);)
            lengths.push_back(style.look.length(in.piece(), whole));
        return lengths;
    };
    const SvgLetters::Places places{
        outer,
        letters.all.size(),
        list("x", viewport.width),
        list("y", viewport.height),
        list("dx", viewport.width),
        list("dy", viewport.height),
        list("rotate", 1)};
    for (const XmlElement& child : element) {
        if (child.name.empty()) {
            if (budget_.take_size(child.text.size())) letters.add(child.text, style, places);
        } else if (child.name == "tspan" || child.name == "a") {
            const SvgStyle own = style_of(child, style.look);
            if (own[SvgProperty::display] == "none") continue;
            letters.styles.push_back(svg_text_style(own, style.lowered));
            read_letters(child, letters.styles.back(), viewport, &places, letters);
        }
    }
}

void SvgConversion::paint_text(SvgTextBlock& block, const Path& room, const SvgViewport& viewport) {
    const SvgStyle& style = *block.looks.front().front();
    block.text.appearance = appearance(style, room, viewport);
    for (std::size_t i = 0; i != block.looks.size(); ++i)
        for (std::size_t run = 0; run != block.looks[i].size(); ++run) {
            const SvgStyle& own = *block.looks[i][run];
            if (has_same_look(own, style)) continue;
            float opacity = own.fraction(SvgProperty::fill_opacity);
            const std::string_view fill = own[SvgProperty::fill];
            auto color = paint(fill.empty() ? "#000" : fill, {own, room, viewport, opacity});
            if (Solid* solid = color ? std::get_if<Solid>(&*color) : nullptr) solid->color.a = opacity;
            block.text.paragraphs[i].runs[run].style.fill = std::move(color);
        }
}

std::optional<SvgTextBlock> SvgConversion::text_on_path(
    const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport, SvgLetters& letters) {
    const XmlElement* shape = find(element.href(), "");
    if (!shape) return {};
    const SvgStyle shape_style = style_of(*shape, style_around(*shape));
    const auto path =
        sanitize_path(transformed(svg_transform(shape_style, viewport), svg_shape(*shape, shape_style, viewport)));
    const double length = path ? measure_path_segments(*path).length : 0;
    if (!(length > 0) || !budget_.take_points(path->size())) return {};

    letters.styles.push_back(svg_text_style(style_of(element, style), 0));
    SvgTextStyle& own = letters.styles.back();
    own.lowered += below_svg_line(own);
    const double dy = style.length(ValueReader{(*element.parent)["dy"]}.piece(), viewport.height);
    const SvgLetters::Places around{.dy = {dy}};
    read_letters(element, own, viewport, &around, letters);
    letters.trim_end();
    if (letters.all.empty()) return {};
    SvgTextBlock block;
    Paragraph words = svg_paragraph_along_path(letters, &block.looks.emplace_back());
    for (const XmlElement* fitted : {element.parent, &element})
        fit_line(words, letters.all.size(), own.look.length((*fitted)["textLength"], length), *fitted);
    double start = own.look.length(element["startOffset"], length) / length;
    const double anchor = svg_text_anchor(own.look);
    if (anchor == 0.5 && start >= 0.5) {  // as far from the place as the path's end
        start = 2 * start - 1;
        words.style.align = ParagraphAlign::center;
    } else if (anchor != 0) {
        start -= anchor * line_width(words) / length;
    }
    block.text.frame = OnPathFrame{*path, std::clamp(start, 0.0, 1.0)};
    block.text.paragraphs.push_back(std::move(words));
    return block;
}

SvgConversion::MaybeNode SvgConversion::convert_text(
    const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport) {
    std::deque<SvgLetters> all(1);
    SvgLetters& letters = all.front();
    letters.styles.push_back(svg_text_style(style, 0));
    letters.styles.front().lowered += below_svg_line(letters.styles.front());
    read_letters(element, letters.styles.front(), viewport, nullptr, letters);
    letters.trim_end();
    std::vector<SvgTextBlock> blocks = set_svg_letters(letters);
    const double length = style.length(element["textLength"], viewport.width);
    if (blocks.size() == 1 && blocks[0].text.paragraphs.size() == 1)
        fit_line(blocks[0].text.paragraphs[0], letters.all.size(), length, element);
    for (const XmlElement& child : element)
        if (child.name == "textPath")
            if (auto along = text_on_path(child, style, viewport, all.emplace_back()))
                blocks.push_back(std::move(*along));

    std::optional<Rect> room;
    for (const SvgTextBlock& block : blocks)
        if (const auto own = room_of(block)) room = room ? united(*room, *own) : own;
    Nodes nodes;
    for (SvgTextBlock& block : blocks) {
        paint_text(block, room ? rect_path(*room) : Path(), viewport);
        Node node = make_node(std::move(block.text));
        node.transform = block.place;
        node.visible = block.looks.front().front()->is_visible();
        nodes.push_back(std::move(node));
    }
    if (nodes.empty()) return {};
    return nodes.size() == 1 ? *nodes.front() : make_node(Group{std::move(nodes)});
}
