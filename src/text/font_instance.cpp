// Opens font files and reads what a font knows of itself.
#include <hb-ot.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <numbers>

#include "base/read_file.h"
#include "geometry/path_bounds.h"
#include "text/bold.h"
#include "text/fonts.h"
#include "text/overlaps.h"

namespace {

// A big-endian number of a font's table, or none where the table is too short.
std::optional<int> read_int16(hb_face_t* face, hb_tag_t table, unsigned at) {
    hb_blob_t* blob = hb_face_reference_table(face, table);
    unsigned size = 0;
    const char* bytes = hb_blob_get_data(blob, &size);
    // Has to be filled before the blob is given back, since the bytes belong to it. The cast to 16
    // bits restores the sign: 0xff 0x38 gives -200.
    std::optional<int> value;
    if (at + 2 <= size)
        value = static_cast<std::int16_t>(
            static_cast<unsigned char>(bytes[at]) << 8 | static_cast<unsigned char>(bytes[at + 1]));
    hb_blob_destroy(blob);
    return value;
}

// All lengths are in font units with y upwards, because a new HarfBuzz font has the em as its
// scale and nobody here changes that.
FontMetrics read_metrics(hb_font_t* font) {
    auto metric = [&](hb_ot_metrics_tag_t tag) -> std::optional<float> {
        hb_position_t value = 0;
        return hb_ot_metrics_get_position(font, tag, &value) ? std::optional<float>(value) : std::nullopt;
    };
    hb_face_t* face = hb_font_get_face(font);
    float em = hb_face_get_upem(face);
    FontMetrics m{.units_per_em = em};

    auto use = [&](std::optional<float> ascent, std::optional<float> descent, std::optional<float> gap) {
        // False sends the chain below on to its next source. One number that isn't zero is enough
        // to accept a source.
        if (!ascent.value_or(0) && !descent.value_or(0)) return false;
        // Descents are usually negative in the file, such as -200; here both are distances from
        // the baseline.
        m.ascent = std::abs(ascent.value_or(0));
        m.descent = std::abs(descent.value_or(0));
        m.line_gap = std::max(gap.value_or(0), 0.0f);
        return true;
    };
    constexpr hb_tag_t os2 = HB_TAG('O', 'S', '/', '2');
    // The first source with usable numbers wins: the font's main metrics, the typographic ones of
    // OS/2, the clipping ones, and at last a guess that can't fail, 800 and 200 for an em of 1000.
    use(metric(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER), metric(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER),
        metric(HB_OT_METRICS_TAG_HORIZONTAL_LINE_GAP)) ||
        use(read_int16(face, os2, 68), read_int16(face, os2, 70), read_int16(face, os2, 72)) ||
        use(metric(HB_OT_METRICS_TAG_HORIZONTAL_CLIPPING_ASCENT), metric(HB_OT_METRICS_TAG_HORIZONTAL_CLIPPING_DESCENT),
            0) ||
        use(0.8f * em, 0.2f * em, 0);

    // Fonts leave out what they don't know, or write zero.
    auto positive = [&](hb_ot_metrics_tag_t tag, float otherwise) {
        float value = metric(tag).value_or(0);
        return value > 0 ? value : otherwise;
    };
    // Must come after the chain above, since the fallbacks are shares of the ascent that it found.
    m.cap_height = positive(HB_OT_METRICS_TAG_CAP_HEIGHT, 0.9f * m.ascent);
    m.x_height = positive(HB_OT_METRICS_TAG_X_HEIGHT, 0.6f * m.ascent);

    auto stroke = [&](hb_ot_metrics_tag_t position, hb_ot_metrics_tag_t thickness, float usual) -> FontMetrics::Stroke {
        // With an em of 1000 and no numbers of its own, a font gets an underline 100 units below
        // the baseline and 50 thick. No stroke is thinner than one unit.
        return {metric(position).value_or(usual * em), std::max(metric(thickness).value_or(0.05f * em), 1.0f)};
    };
    m.underline = stroke(HB_OT_METRICS_TAG_UNDERLINE_OFFSET, HB_OT_METRICS_TAG_UNDERLINE_SIZE, -0.1f);
    m.strikeout = stroke(HB_OT_METRICS_TAG_STRIKEOUT_OFFSET, HB_OT_METRICS_TAG_STRIKEOUT_SIZE, 0.3f);

    auto small = [&](hb_ot_metrics_tag_t size, hb_ot_metrics_tag_t offset, float usual) -> FontMetrics::Small {
        // Without a size the offset isn't trusted either, and both usual values apply. The results
        // are shares of the em, not font units: a size of 650 in an em of 1000 gives 0.65.
        float own = metric(size).value_or(0);
        if (own <= 0) return {0.65f, usual};
        return {own / em, std::abs(metric(offset).value_or(0)) / em};
    };
    m.superscript = small(HB_OT_METRICS_TAG_SUPERSCRIPT_EM_Y_SIZE, HB_OT_METRICS_TAG_SUPERSCRIPT_EM_Y_OFFSET, 0.35f);
    m.subscript = small(HB_OT_METRICS_TAG_SUBSCRIPT_EM_Y_SIZE, HB_OT_METRICS_TAG_SUBSCRIPT_EM_Y_OFFSET, 0.14f);
    return m;
}

// HarfBuzz hands its draw data through as a bare pointer, so callers of outline_writer() must pass
// a Path.
void add(void* path, PathElement element) { static_cast<Path*>(path)->push_back(element); }

// Writes a glyph's outline to a Path.
hb_draw_funcs_t* outline_writer() {
    // Made by the first call and immutable from then on, so all threads share one.
    static hb_draw_funcs_t* const writer = [] {
        hb_draw_funcs_t* f = hb_draw_funcs_create();
        hb_draw_funcs_set_move_to_func(
            f,
            [](auto, void* path, auto, float x, float y, void*) {
                // Fonts count y upwards and a Path downwards, so each callback negates it: a point
                // at 700 lands at -700.
                add(path, move_to({x, -y}));
            },
            nullptr, nullptr);
        hb_draw_funcs_set_line_to_func(
            f,
            [](auto, void* path, auto, float x, float y, void*) {
                add(path, line_to({x, -y}));
            },
            nullptr, nullptr);
        hb_draw_funcs_set_quadratic_to_func(
            f,
            [](auto, void* path, auto, float x1, float y1, float x, float y, void*) {
                add(path, quad_to({x1, -y1}, {x, -y}));
            },
            nullptr, nullptr);
        hb_draw_funcs_set_cubic_to_func(
            f,
            [](auto, void* path, auto, float x1, float y1, float x2, float y2, float x, float y, void*) {
                add(path, cubic_to({x1, -y1}, {x2, -y2}, {x, -y}));
            },
            nullptr, nullptr);
        hb_draw_funcs_set_close_path_func(
            f, [](auto, void* path, auto, void*) { add(path, close_path()); }, nullptr, nullptr);
        hb_draw_funcs_make_immutable(f);
        return f;
    }();
    return writer;
}

// Every file and instance once in the process: opening them is what takes time.
struct OpenFonts {
    // Guards both maps. open_font holds it while it reads a file, so two threads never open the
    // same one twice.
    std::mutex mutex;
    // By file and number in the file. Null marks a face that couldn't be opened, so that it isn't
    // tried again.
    std::map<std::pair<std::string, int>, hb_face_t*> faces;
    // Holds a reference to each font, which therefore lives until the process ends.
    std::map<FontSource, Font> instances;
};
OpenFonts& open_fonts() {
    static auto* const fonts = new OpenFonts;  // threads may still shape while the program ends
    return *fonts;
}

hb_blob_t* blob_of(std::string taken) {
    // On the heap, since HarfBuzz keeps the pointer to the bytes until the last reference to the
    // blob goes and then calls drop.
    auto* bytes = new std::string(std::move(taken));
    const auto drop = [](void* bytes) { delete static_cast<std::string*>(bytes); };
    return hb_blob_create(bytes->data(), bytes->size(), HB_MEMORY_MODE_READONLY, bytes, drop);
}

// Read whole: a mapped file that somebody cuts short would end the program. The faces of a collection share it.
hb_blob_t* bytes_of(const OpenFonts& fonts, const std::string& file) {
    // The faces of a file are neighbours in the map, and {file, 0} finds the first. The one being
    // opened is already among them, still null, hence the check. The caller owns the reference it
    // gets.
    for (auto face = fonts.faces.lower_bound({file, 0}); face != fonts.faces.end() && face->first.first == file; ++face)
        if (face->second) return hb_face_reference_blob(face->second);
    auto read = read_file(file, 1 << 30);
    return read ? blob_of(std::move(*read)) : nullptr;
}

// Takes the bytes over.
hb_face_t* open_face(hb_blob_t* blob, int number) {
    if (!blob) return nullptr;
    hb_face_t* face = hb_face_create(blob, number);
    // The face has its own reference by now, so this one goes whether or not the face turns out
    // usable.
    hb_blob_destroy(blob);
    // HarfBuzz answers unreadable data with an empty face instead of null; having no glyphs gives
    // it away.
    if (hb_face_get_glyph_count(face) == 0) {
        hb_face_destroy(face);
        return nullptr;
    }
    hb_face_make_immutable(face);
    return face;
}

// Variable fonts may have an axis for it, which gives better letters than slanting them.
bool lean_by_axis(hb_font_t* font, float slant) {
    hb_face_t* face = hb_font_get_face(font);
    hb_variation_t lean{HB_OT_TAG_VAR_AXIS_ITALIC, 1};
    hb_ot_var_axis_info_t axis;
    if (!hb_ot_var_find_axis_info(face, lean.tag, &axis)) {
        // The slant axis counts degrees and is negative for letters that lean right: a slant of
        // 0.2 becomes about -11.3.
        lean = {HB_OT_TAG_VAR_AXIS_SLANT, -std::atan(slant) * 180 / std::numbers::pi_v<float>};
        if (!hb_ot_var_find_axis_info(face, lean.tag, &axis)) return false;
    }
    std::vector<int> leaning(hb_ot_var_get_axis_count(face));
    hb_ot_var_normalize_variations(face, &lean, 1, leaning.data(), leaning.size());
    // Zero is the axis's usual value, so the font can't lean this way and the caller has to slant
    // it.
    if (!leaning[axis.axis_index]) return false;

    unsigned count = 0;  // none are set where the font has its usual values
    const int* own = hb_font_get_var_coords_normalized(font, &count);
    // Only the leaning axis may change. Starting from the font's own coordinates keeps a weight or
    // width set before, and resize gives the usual value, zero, to axes without one.
    std::vector<int> values(own, own + count);
    values.resize(leaning.size());
    values[axis.axis_index] = leaning[axis.axis_index];
    hb_font_set_var_coords_normalized(font, values.data(), values.size());
    return true;
}

}  // namespace

// Takes the font over; the destructor gives it back. The metrics are read at once, so axes must be
// set before. The drawings start as null pointers, one for each glyph.
FontInstance::FontInstance(hb_font_t* font, FontSource from, std::string name)
    : source(std::move(from)),
      family(std::move(name)),
      metrics(read_metrics(font)),
      shaper(font),
      glyph_count_(hb_face_get_glyph_count(hb_font_get_face(font))),
      drawings_(new std::atomic<const Drawing*>[glyph_count_]()) {}

FontInstance::~FontInstance() {
    for (std::uint32_t i = 0; i < glyph_count_; ++i) delete drawings_[i].load();
    hb_font_destroy(shaper);
}

std::uint32_t FontInstance::glyph(char32_t character) const {
    hb_codepoint_t glyph = 0;
    // Glyph 0 is the font's sign for a missing character, so it also means that there is none.
    return hb_font_get_nominal_glyph(shaper, character, &glyph) ? glyph : 0;
}

std::vector<char32_t> FontInstance::characters() const {
    hb_set_t* all = hb_set_create();
    hb_face_collect_unicodes(hb_font_get_face(shaper), all);
    std::vector<char32_t> characters;
    // The invalid value makes hb_set_next start at the smallest character; they come in ascending
    // order.
    for (hb_codepoint_t each = HB_SET_VALUE_INVALID; hb_set_next(all, &each);) characters.push_back(each);
    hb_set_destroy(all);
    return characters;
}

// Made at the first request and kept, without a lock. The reference holds as long as the instance
// does.
const FontInstance::Drawing& FontInstance::drawing(std::uint32_t glyph) const {
    static const Drawing nothing;
    if (glyph >= glyph_count_) return nothing;
    if (const Drawing* known = drawings_[glyph].load(std::memory_order_acquire)) return *known;

    auto* made = new Drawing;
    hb_font_get_glyph_shape(shaper, glyph, outline_writer(), &made->outline);
    unite_overlaps(made->outline);
    if (source.bold) {
        // By about 42 units for an em of 1000.
        thicken(made->outline, metrics.units_per_em / 24);
        unite_overlaps(made->outline);  // the sides of narrow notches pass each other
    }
    // Where letters overlap, one that runs the other way round would cut a hole. Not all fonts go the same way.
    if (signed_area(made->outline) < 0) made->outline = reversed(made->outline);
    made->bounds = bounds(made->outline);
    const Drawing* first = nullptr;
    // Publishes the finished drawing: a thread that loads the pointer also sees its contents. If
    // another one came first, its pointer is now in first.
    if (drawings_[glyph].compare_exchange_strong(first, made, std::memory_order_acq_rel)) return *made;
    delete made;  // another thread was faster
    return *first;
}

Font open_font(const FontSource& source, std::string_view family) {
    OpenFonts& fonts = open_fonts();
    std::lock_guard lock(fonts.mutex);
    // A known source keeps the family name under which it was first opened.
    if (auto known = fonts.instances.find(source); known != fonts.instances.end()) return known->second;

    auto [face, is_new] = fonts.faces.try_emplace({source.file, source.face});
    if (is_new) face->second = open_face(bytes_of(fonts, source.file), source.face);
    if (!face->second) return nullptr;

    hb_font_t* font = hb_font_create(face->second);
    // Ours count from 1, with 0 for none; HarfBuzz counts from 0.
    if (source.named_instance) hb_font_set_var_named_instance(font, source.named_instance - 1);
    if (!source.axes.empty()) {
        std::vector<hb_variation_t> axes;
        for (const FontAxis& axis : source.axes) axes.push_back({axis.tag, axis.value});
        hb_font_set_variations(font, axes.data(), axes.size());
    }
    // After the instance and the axes, because leaning by an axis builds on the coordinates that
    // they set.
    if (source.slant && !lean_by_axis(font, source.slant)) hb_font_set_synthetic_slant(font, source.slant);
    hb_font_make_immutable(font);
    return fonts.instances[source] = std::make_shared<FontInstance>(font, source, std::string(family));
}

// Isn't remembered: each call makes a font of its own, with an empty source.
Font open_font(std::string bytes) {
    hb_face_t* face = open_face(blob_of(std::move(bytes)), 0);
    if (!face) return nullptr;
    hb_font_t* font = hb_font_create(face);
    hb_face_destroy(face);
    hb_font_make_immutable(font);
    return std::make_shared<FontInstance>(font, FontSource(), "");
}

Font with_axes(const Font& font, const std::vector<FontAxis>& axes) {
    FontSource source = font->source;
    // The new axes replace the named instance and the old axes altogether; file, face and boldness
    // stay.
    source.named_instance = 0;
    source.axes.clear();
    source.slant = hb_font_get_synthetic_slant(font->shaper);  // unless an axis made it lean
    // The source becomes a key in a map, whose order has no place for NaN.
    for (const FontAxis& axis : axes)
        if (std::isfinite(axis.value)) source.axes.push_back(axis);
    Font changed = open_font(source, font->family);
    return changed ? changed : font;
}
