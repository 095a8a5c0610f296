// The fonts that text is set in: which one answers a request, and what it knows of itself.
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "geometry/path.h"

struct hb_font_t;

// What a style asks for.
struct FontKey {
    std::string family;
    std::uint16_t weight = 400;  // 400 regular, 700 bold
    std::uint16_t width = 100;   // percent of normal
    bool italic = false;

    bool operator==(const FontKey&) const = default;
};

// Four letters that name an axis, a feature or a script in font files.
using FontTag = std::uint32_t;
constexpr FontTag font_tag(const char (&letters)[5]) {
    FontTag tag = 0;
    for (int i = 0; i < 4; ++i) tag = tag << 8 | static_cast<unsigned char>(letters[i]);
    return tag;
}

struct FontAxis {
    FontTag tag = 0;
    float value = 0;

    auto operator<=>(const FontAxis&) const = default;
};

// Where a font comes from. Equal sources share one instance, whoever asks.
struct FontSource {
    std::string file;
    int face = 0;                // its number in the file
    int named_instance = 0;      // of a variable font, from 1
    std::vector<FontAxis> axes;  // in place of the font's own values
    bool bold = false;           // thickened by us, for want of a bold face
    float slant = 0;             // x per y, for want of an italic face

    auto operator<=>(const FontSource&) const = default;
};

// Lengths in font units, up is positive.
struct FontMetrics {
    struct Stroke {
        float top = 0, thickness = 1;
    };
    // In ems. The offset counts away from the baseline.
    struct Small {
        float size = 0.65f, offset = 0;
    };

    float units_per_em = 1000;
    float ascent = 800, descent = 200, line_gap = 0;  // none is negative
    float cap_height = 720, x_height = 480;
    Stroke underline, strikeout;
    Small superscript, subscript;
};

// Glyph number that draws nothing, for text that only takes room.
constexpr std::uint32_t no_glyph = 0xffffffff;

// One font at its axis values, ready to shape with. Never changes, any thread may use it.
class FontInstance {
public:
    // Takes the font over.
    FontInstance(hb_font_t* font, FontSource source, std::string family);
    ~FontInstance();
    FontInstance(const FontInstance&) = delete;

    const FontSource source;
    const std::string family;
    const FontMetrics metrics;
    hb_font_t* const shaper;  // counts in font units

    std::uint32_t glyph(char32_t character) const;  // 0 when the font lacks it
    bool has_glyph(char32_t character) const { return glyph(character) != 0; }
    std::vector<char32_t> characters() const;  // that it has, sorted

    // In font units, y downwards, synthetic bold and slant included. Stays as long as the instance.
    const Path& outline(std::uint32_t glyph) const { return drawing(glyph).outline; }
    Rect outline_bounds(std::uint32_t glyph) const { return drawing(glyph).bounds; }

private:
    struct Drawing {
        Path outline;
        Rect bounds;
    };
    const Drawing& drawing(std::uint32_t glyph) const;

    const std::uint32_t glyph_count_;
    const std::unique_ptr<std::atomic<const Drawing*>[]> drawings_;  // made when first asked for
};
using Font = std::shared_ptr<const FontInstance>;

// None when the file holds no usable font.
Font open_font(const FontSource& source, std::string_view family);
// Of one that another file carries.
Font open_font(std::string bytes);
// The same font with these axis values in place of its own.
Font with_axes(const Font& font, const std::vector<FontAxis>& axes);

// Takes the outline of a glyph to where the glyph stands.
inline Transform glyph_transform(const FontInstance& font, double size, double horizontal_scale, Point at) {
    double scale = size / font.metrics.units_per_em;
    return {scale * horizontal_scale, 0, 0, scale, at.x, at.y};
}

// Fonts to choose from.
class FontCollection;
std::shared_ptr<const FontCollection> installed_fonts();
std::shared_ptr<const FontCollection> fonts_in_folder(const std::filesystem::path& folder);

// What a text style calls a font.
struct FontName {
    std::string family, face;

    bool operator==(const FontName&) const = default;
};
// The font that PostScript and PDF files know by this name, such as "Inter-SemiBold".
std::optional<FontName> font_of_postscript_name(const std::string& name);
// Whether a family is installed, or another whose letters take the same room.
bool has_font_family(const std::string& family);

// Sorted, each once.
std::vector<std::string> font_family_names(const FontCollection& fonts = *installed_fonts());

// What one thread remembers of its searches for fonts. Answers stay the same as long as it lives.
class TextLayoutContext {
public:
    explicit TextLayoutContext(std::shared_ptr<const FontCollection> fonts = installed_fonts());
    ~TextLayoutContext();

    // A sans-serif font stands in for a missing family. None only where no font can be used at all.
    Font font_for(const FontKey& key);
    // A font that has the character, whatever its family. The language may be empty.
    Font font_covering(const FontKey& key, std::string_view language, char32_t character, bool emoji);

private:
    struct Memory;
    std::unique_ptr<Memory> memory_;
};

// The context of this thread, made on first use.
TextLayoutContext& text_layout_context();
