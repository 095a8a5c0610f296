/*
 * Cuts the SVG text built into the program into files by name, parses the few shapes it knows into
 * drawings and paints those. The text is split on first use and an icon is parsed when first asked
 * for; later calls get the drawing kept from then. Tags are read one after another, without a
 * tree. A part that takes the text's colour stays without one until it is painted, so one drawing
 * serves all colours.
 */
#include "gui/paint/icon.h"

#include <charconv>
#include <map>
#include <ranges>
#include <string>

#include "geometry/arc.h"
#include "geometry/path_data.h"
#include "geometry/shape.h"
#include "geometry/stroke_outline.h"

// All icons and the logo, each after a line with its name: "==> path/name.svg <==".
asm(".section .rodata\ngui_icons: .incbin \"icons.txt\"\n.byte 0\n.text");
extern "C" const char gui_icons[];

namespace gui {

namespace {

using Attributes = std::map<std::string_view, std::string_view>;

// Stops where the number ends, so `24 16` gives 24; empty text or text that starts otherwise gives
// 0.
double number(std::string_view text) {
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// Reads ` name="value"` up to the end of the tag.
Attributes attributes(std::string_view tag) {
    Attributes found;
    while (true) {
        const std::size_t equals = tag.find("=\"");
        if (equals == tag.npos) return found;
        const std::size_t name = tag.find_last_of(" \n\t", equals) + 1, end = tag.find('"', equals + 2);
        if (end == tag.npos) return found;
        found[tag.substr(name, equals - name)] = tag.substr(equals + 2, end - equals - 2);
        tag.remove_prefix(end + 1);
    }
}

// Empty leaves the colour to the caller of `draw`. Short forms have their digits doubled: `#1af`
// becomes `11aaff`.
std::optional<Hsla> color(std::string_view text) {
    if (text == "currentColor") return {};
    if (text.size() == 4) return hex(std::string{text[1], text[1], text[2], text[2], text[3], text[3]});
    return hex(text);
}

}  // namespace

// Only attributes of the `svg` tag pass down to shapes, not those of a group. Closing tags and
// unknown elements leave `path` empty and add nothing.
Drawing read_svg_icon(std::string_view svg) {
    Drawing drawing;
    Attributes inherited;
    for (std::size_t open = svg.find('<'); open != svg.npos; open = svg.find('<', open + 1)) {
        const std::string_view tag = svg.substr(open + 1, svg.find('>', open) - open - 1);
        const std::string_view kind = tag.substr(0, tag.find_first_of(" \n\t/>"));
        Attributes a = attributes(tag);
        const auto value = [&](std::string_view name) { return number(a[name]); };
        if (kind == "svg") {
            inherited = a;
            const std::string_view box = a["viewBox"];
            const std::size_t height = box.rfind(' ');
            if (height != box.npos) {
                drawing.size.height = number(box.substr(height + 1));
                // In `0 0 24 16`, the space before the last one leads to `24 16`, of which
                // `number` reads 24.
                drawing.size.width = number(box.substr(box.rfind(' ', height - 1) + 1));
            }
            continue;
        }
        Path path;
        if (kind == "path") (void)read_path_data(a["d"], path);
        if (kind == "circle") path = circle({value("cx"), value("cy")}, value("r"));
        if (kind == "rect") {
            const Point corner{value("x"), value("y")};
            RectShape shape{{corner.x, corner.y, corner.x + value("width"), corner.y + value("height")}, {}};
            shape.corners.fill({value("rx")});
            path = shape_path(shape);
        }
        if (path.empty()) continue;
        // `insert` keeps the element's own values. It must come before `fill` and `stroke` are
        // looked up: `[]` adds an empty entry for a missing name, which would keep the inherited
        // one out.
        a.insert(inherited.begin(), inherited.end());
        const std::string_view fill = a["fill"], stroke = a["stroke"];
        const double pen = a["stroke-width"].empty() ? 1 : value("stroke-width");
        // As in SVG, a missing fill means black and a missing stroke means no line. The line comes
        // second, to lie over the fill.
        if (fill != "none") drawing.parts.push_back({path, 0, fill.empty() ? black : color(fill)});
        if (!stroke.empty() && stroke != "none")
            drawing.parts.push_back({std::move(path), static_cast<float>(pen), color(stroke)});
    }
    return drawing;
}

static const std::map<std::string_view, std::string_view>& icon_files() {
    static const std::map<std::string_view, std::string_view> files = [] {
        std::map<std::string_view, std::string_view> files;
        std::string_view left = gui_icons;
        while (left.starts_with("==> ")) {
            const std::size_t line = left.find('\n');
            // From `==> a/add.svg <==` this takes `a/add`, and the next line leaves `add`.
            std::string_view file = left.substr(4, line - 4 - std::string_view(".svg <==").size());
            file.remove_prefix(file.rfind('/') + 1);
            // After the last file no header follows; `next` is then the final character, so that
            // nothing is left and the loop ends.
            const std::size_t next = std::min(left.find("\n==> ", line), left.size() - 1);
            files[file] = left.substr(line, next - line);
            left.remove_prefix(next + 1);
        }
        return files;
    }();
    return files;
}

const Drawing* find_icon(std::string_view name) {
    static std::map<std::string_view, Drawing> drawings;
    const auto file = icon_files().find(name);
    if (file == icon_files().end()) return nullptr;
    // The key is the table's view, so `name` may go after the call. Map entries stay in place as
    // others are added, which keeps returned pointers valid. Nothing locks the map, so calls must
    // not overlap.
    const auto [drawing, is_new] = drawings.try_emplace(file->first);
    if (is_new) drawing->second = read_svg_icon(file->second);
    return &drawing->second;
}

std::vector<std::string_view> icon_names() {
    const auto names = std::views::keys(icon_files());
    return {names.begin(), names.end()};
}

void draw(const Drawing& drawing, raster::Canvas& canvas, const Transform& to_pixels, Hsla color) {
    for (const Drawing::Part& part : drawing.parts) {
        const raster::Piece piece{part.path, to_pixels};
        const raster::Paint paint = raster::Paint::solid(rgb(part.color.value_or(color)));
        StrokeStyle style{.width = part.pen, .join = StrokeJoin::round};
        style.start_cap = style.end_cap = StrokeCap::round;
        if (part.pen > 0)
            canvas.stroke({&piece, 1}, style, paint);
        else
            canvas.fill({&piece, 1}, FillRule::non_zero, paint);
    }
}

}  // namespace gui
