// What the entities of a DXF file draw, in its own units with y upwards.
#pragma once

#include <span>
#include <variant>

#include "base/result.h"
#include "formats/dxf/records.h"
#include "geometry/path.h"
#include "raster/color.h"
#include "text/sign_fonts.h"

struct DxfPath {
    Path path;
};
// The height of capital letters, by which these files measure texts, in font sizes.
constexpr double dxf_letter_height = 0.73;

struct DxfWords {
    std::string text;
    Point at;
    double height = 2.5, rotation = 0;  // radians, counter-clockwise
    double width = 0;                   // of its lines, which break there. 0: they don't
    // How much of the text lies left of that place, and above it. None: its first line stands there.
    double before = 0;
    std::optional<double> above = std::nullopt;
};
struct DxfInsert {
    std::string block;
    std::vector<Transform> placements;
};
struct DxfMissing {};  // what would draw something in other programs
struct DxfItem {
    std::variant<DxfPath, DxfWords, DxfInsert, DxfMissing> kind;
    std::string layer;
    std::optional<Color> color;  // none: that of its layer
    bool has_color_of_block = false;
    bool is_plain = true;  // else its line has dashes or a width elsewhere
};

// Points that entities and blocks may still make, so that a small file cannot ask for endless ones.
class DxfBudget {
public:
    explicit DxfBudget(std::size_t bytes) : left_(5'000'000 + bytes / 16) {}  // of the file

    std::size_t fitted = 300'000;  // points that curves may still be fitted to; later ones stay lines

    bool take(std::size_t points) {
        if (points > left_) {
            left_ = 0;
            return false;
        }
        left_ -= points;
        return true;
    }

private:
    std::size_t left_;
};

// Nothing for entities that draw nothing anywhere. `vertices` belong to a POLYLINE, the signs to the font of a text.
Result<std::optional<DxfItem>> convert_dxf_entity(
    const DxfRecord& record, std::span<const DxfRecord> vertices, const Signs* signs, DxfBudget& budget);
std::size_t work_of_text(const DxfWords& words);  // in points
std::string clean_mtext(std::string_view text, const Signs* signs);
const Signs* signs_of_dxf_font(std::string_view name);     // such as "Symbol|b0|i0" or "gdt.shx"
std::string without_percent_codes(std::string_view text);  // such as %%d for degrees
