#include "formats/svg/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/utf8.h"
#include "document/commands/appearance.h"
#include "formats/svg/values.h"
#include "text/characters.h"

namespace {

constexpr std::size_t longest_family = 200;
constexpr double usual_size = 16, largest_size = 100'000;

// From the element's style or attributes.
std::optional<std::string_view> own_property(const XmlElement& element, std::string_view name) {
    for (std::string_view style = element["style"]; !style.empty();) {
        const std::size_t end = std::min(style.find(';'), style.size()), colon = style.find(':');
        if (colon < end && trimmed(style.substr(0, colon)) == name)
            return trimmed(style.substr(colon + 1, end - colon - 1));
        style.remove_prefix(std::min(end + 1, style.size()));
    }
    if (const std::string_view* value = element.find(name)) return trimmed(*value);
    return {};
}

// The closest value above, in the element's own style or attributes.
std::optional<std::string_view> inherited_property(const XmlElement& element, std::string_view name) {
    for (const XmlElement* each = &element; each; each = each->parent)
        if (const auto value = own_property(*each, name)) return value;
    return {};
}

float opacity_of(std::optional<std::string_view> value) {
    const auto number = read_length(value.value_or("1"), {.whole = 1});
    return number && std::isfinite(*number) ? static_cast<float>(std::clamp(*number, 0.0, 1.0)) : 1;
}

std::optional<double> length_px(std::string_view text) {
    const auto value = trimmed(text).ends_with('%') ? std::nullopt : read_length(text, {.em = usual_size});
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::string single_spaced(std::string_view text) {
    std::string result;
    bool space = false;
    for (std::size_t at = 0; at != text.size();) {
        const char32_t character = next_character(text, at);
        if (is_white_space(character)) {
            space = true;
            continue;
        }
        if (std::exchange(space, false)) result += ' ';
        append_utf8(result, character);
    }
    if (result.empty()) return result;
    return space ? result + ' ' : result;
}

bool is_bold(std::string_view weight) {
    if (weight.starts_with('+')) weight.remove_prefix(1);
    unsigned number = 0;
    const auto read = std::from_chars(weight.data(), weight.data() + weight.size(), number);
    return weight == "bold" || (read.ec == std::errc() && read.ptr == weight.data() + weight.size() && number >= 600);
}

CharStyle char_style(const XmlElement& element) {
    const auto value = [&](std::string_view name) { return inherited_property(element, name).value_or(""); };
    CharStyle style;
    std::string_view family = inherited_property(element, "font-family").value_or("Inter");
    family = trimmed(family.substr(0, family.find(',')));
    while (!family.empty() && (family.front() == '"' || family.front() == '\'')) family.remove_prefix(1);
    while (!family.empty() && (family.back() == '"' || family.back() == '\'')) family.remove_suffix(1);
    style.family = first_chars(family, longest_family);
    style.size = length_px(value("font-size")).value_or(usual_size);
    if (!(style.size > 0) || !(style.size < largest_size)) style.size = usual_size;
    if (auto color = read_css_color(value("fill"))) {
        color->a *= opacity_of(inherited_property(element, "fill-opacity"));
        style.fill = Solid{*color};
    }
    const bool bold = is_bold(value("font-weight"));
    const bool italic = value("font-style") == "italic" || value("font-style") == "oblique";
    style.face = bold && italic ? "Bold Italic" : bold ? "Bold" : italic ? "Italic" : "";
    return style;
}

void collect_runs(const XmlElement& element, std::vector<TextRun>& runs) {
    for (const XmlElement& child : element) {
        if (!child.name.empty()) {
            const bool hidden =
                child["display"] == "none" || inherited_property(child, "visibility").value_or("visible") != "visible";
            // What stands elsewhere, such as on the next line, is a word of its own.
            const bool stands_elsewhere = child.find("x") || child.find("y") || child.find("dy");
            if (!hidden && stands_elsewhere && !runs.empty() && !runs.back().text.ends_with(' '))
                runs.back().text += ' ';
            if (!hidden) collect_runs(child, runs);
            continue;
        }
        if (std::string text = single_spaced(child.text); !text.empty())
            runs.push_back({std::move(text), char_style(element)});
    }
}

// What elements do to all that they hold. Texts mostly lie beside each other, so the last one is kept.
struct Surroundings {
    const XmlElement* element = nullptr;
    bool hides = false;
    float opacity = 1;
    Transform transform;

    static Surroundings of(const XmlElement* element, const Transform& root) {
        Surroundings all{element, false, 1, root};
        std::vector<const XmlElement*> above;
        for (; element; element = element->parent) above.push_back(element);
        for (; !above.empty(); above.pop_back()) all.add(*above.back());
        return all;
    }
    void add(const XmlElement& each) {
        constexpr std::string_view unseen[] = {"defs", "mask", "symbol", "marker", "pattern", "clipPath", "metadata"};
        hides |= std::ranges::find(unseen, each.name) != std::end(unseen) || own_property(each, "display") == "none";
        opacity *= opacity_of(own_property(each, "opacity"));
        if (!each.parent) return;
        const Transform own = read_svg_transform(each["transform"]);
        if (std::isfinite(own.a + own.b + own.c + own.d + own.e + own.f)) transform = transform * own;
    }
};

double first_position(std::string_view list) { return length_px(ValueReader{list}.piece()).value_or(0); }

std::optional<TextObject> text_object(const XmlElement& element) {
    Paragraph paragraph;
    collect_runs(element, paragraph.runs);
    std::vector<TextRun>& runs = paragraph.runs;
    if (runs.empty()) return {};
    if (runs.front().text.starts_with(' ')) runs.front().text.erase(0, 1);
    if (runs.back().text.ends_with(' ')) runs.back().text.pop_back();
    std::erase_if(runs, [](const TextRun& run) { return run.text.empty(); });
    if (runs.empty()) return {};
    const std::string_view anchor = inherited_property(element, "text-anchor").value_or("");
    paragraph.style.align = anchor == "middle" ? ParagraphAlign::center
                            : anchor == "end"  ? ParagraphAlign::right
                                               : ParagraphAlign::left;
    TextObject text;
    text.frame = PointFrame{{first_position(element["x"]), first_position(element["y"])}};
    text.paragraphs.push_back(std::move(paragraph));
    text.appearance = plain_fill({});
    return text;
}

}  // namespace

Nodes import_svg_texts(const XmlTree& tree, Document& document) {
    const Rect page = document.artboards.empty() ? Rect{0, 0, 100, 100} : document.artboards.front().rect;
    const Transform root =
        fit_view_box(tree.root()["viewBox"], tree.root()["preserveAspectRatio"], page.width(), page.height())
            .value_or(Transform());
    Nodes nodes;
    Surroundings above{.transform = root};
    for (const XmlElement& element : tree.elements) {
        if (element.name != "text" || element.space != XmlSpace::svg) continue;
        if (inherited_property(element, "visibility").value_or("visible") != "visible") continue;
        if (element.parent != above.element) above = Surroundings::of(element.parent, root);
        Surroundings here = above;
        here.add(element);
        auto text = here.hides ? std::nullopt : text_object(element);
        if (!text) continue;
        Node node;
        node.id = document.next_id++;
        node.name = first_chars(element["id"], longest_family);
        node.transform = here.transform;
        node.opacity = here.opacity;
        node.kind = std::move(*text);
        nodes.push_back(std::move(node));
    }
    return nodes;
}
