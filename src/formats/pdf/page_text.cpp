#include <algorithm>
#include <cmath>

#include "base/utf8.h"
#include "document/text/text_layout.h"
#include "formats/pdf/page_run.h"
#include "raster/color_code.h"
#include "text/characters.h"

namespace {

constexpr int unseen = 3;
// Between the pieces of one text, in sizes of its letters.
constexpr double most_overlap = 0.3, widest_kerning = 0.16, widest_space = 0.7;

// Whether a piece stands on the same line as the one before, and right behind it.
bool follows(Point start, Point end, double size) {
    const double gap = start.x - end.x;
    return std::abs(start.y - end.y) < 0.2 * size && gap >= -most_overlap * size && gap < widest_space * size;
}

std::string without_controls(std::string_view text) {
    std::string out;
    for (std::size_t at = 0; at != text.size();) {
        const std::size_t start = at;
        const char32_t c = next_character(text, at);
        if (c >= 32 && (c < 127 || c > 159)) out += text.substr(start, at - start);
    }
    return out;
}
bool is_blank(std::string_view text) {
    for (std::size_t at = 0; at != text.size();)
        if (!is_white_space(next_character(text, at))) return false;
    return true;
}

}  // namespace

bool PdfPageReader::draw_text_state(std::string_view op, const std::vector<double>& n, Run& run) {
    State& state = run.state;
    const auto next_line = [&](double x, double y) { run.text = run.text_line = run.text_line * translation({x, y}); };
    const auto one = [&](double& value) {
        if (n.size() == 1) value = n[0];
    };
    const auto show_last = [&] {
        if (run.operands.empty()) return;
        const auto* codes = std::get_if<std::string>(&run.operands.back());
        if (!codes || codes->empty()) return;
        const PdfFont* used = font(state.font, *run.resources);
        if (!used) return miss_text(state);
        Words words;
        add_words(*codes, *used, state, words);
        show(words, *used, run);
    };
    if (op == "BT") {
        run.text = run.text_line = {};
    } else if (op == "Tc") {
        one(state.letter_space);
    } else if (op == "Tw") {
        one(state.word_space);
    } else if (op == "Tz") {
        one(state.width_percent);
    } else if (op == "TL") {
        one(state.leading);
    } else if (op == "Ts") {
        one(state.rise);
    } else if (op == "Tr") {
        if (n.size() == 1) state.text_mode = static_cast<int>(std::clamp(n[0], -1.0, 100.0));
    } else if (op == "Tf") {
        if (run.operands.size() < 2 || !run.operands[0].name() || !run.operands[1].number()) return true;
        state.font = *run.operands[0].name();
        state.font_size = *run.operands[1].number();
    } else if (op == "Td" || op == "TD") {
        if (n.size() != 2) return true;
        if (op == "TD") state.leading = -n[1];
        next_line(n[0], n[1]);
    } else if (op == "Tm") {
        if (n.size() == 6) run.text = run.text_line = {n[0], n[1], n[2], n[3], n[4], n[5]};
    } else if (op == "T*") {
        next_line(0, -state.leading);
    } else if (op == "Tj") {
        show_last();
    } else if (op == "'" || op == "\"") {
        next_line(0, -state.leading);
        show_last();
    } else if (op == "TJ") {
        if (!run.operands.empty() && run.operands.front().array()) show_spaced(*run.operands.front().array(), run);
    } else {
        return false;
    }
    return true;
}

// Gaps between the parts are spaces. Behind wide ones, as between columns, another text begins.
void PdfPageReader::show_spaced(const PdfArray& parts, Run& run) {
    const PdfFont* used = font(run.state.font, *run.resources);
    if (!used) return miss_text(run.state);
    if (run.state.text_mode == unseen) return;
    Words words;
    for (const PdfObject& part : parts) {
        if (const auto* codes = std::get_if<std::string>(&part)) add_words(*codes, *used, run.state, words);
        const double length = -part.number().value_or(0) / 1000 * run.state.font_size;
        const double gap = -part.number().value_or(0) / 1000 / used->letter_size;
        const bool is_space = gap > widest_kerning;
        if (words.has_codes && gap >= -most_overlap && gap < widest_space) {
            words.length += length;
            if (is_space && !words.text.ends_with(' ')) words.text += ' ';
            continue;
        }
        if (words.has_codes) show(std::exchange(words, {}), *used, run);
        run.text = run.text * translation({length * run.state.width_percent / 100, 0});
        if (last_text_) last_text_->space_pending |= is_space;
    }
    if (words.has_codes) show(words, *used, run);
}

void PdfPageReader::add_words(std::string_view codes, const PdfFont& font, const State& state, Words& words) {
    const std::size_t step = font.two_byte_codes ? 2 : 1;
    words.has_codes |= !codes.empty();
    for (std::size_t at = 0; at < codes.size(); at += step) {
        std::uint32_t code = static_cast<std::uint8_t>(codes[at]);
        if (step == 2 && at + 1 < codes.size()) code = code << 8 | static_cast<std::uint8_t>(codes[at + 1]);
        const auto found = font.texts.find(code);
        if (found != font.texts.end())
            words.text += found->second;
        else if (font.codes_are_text)
            append_utf8(words.text, code);
        else if (const auto width = font.widths.find(code); width != font.widths.end() && width->second > 0)
            miss_text(state);  // what has room is seen
        words.length += font.width(code) / 1000 * state.font_size + state.letter_space;
        if (step == 1 && code == 32) words.length += state.word_space;
    }
}

void PdfPageReader::miss_text(const State& state) { misses_text_ |= state.text_mode != unseen && !hidden_; }

void PdfPageReader::show(const Words& words, const PdfFont& font, Run& run) {
    const State& state = run.state;
    if (state.text_mode == unseen) return;
    const std::string text = without_controls(words.text);

    const Transform device = to_page_ * state.matrix;
    const Point start = device * run.text * Point{0, state.rise};
    const double turn = state.font_size < 0 ? -1 : 1;  // letters of a negative size stand on their heads
    const Transform placed = device * run.text * scaling(turn, font.stands_on_head ? -turn : turn);
    run.text = run.text * translation({words.length * state.width_percent / 100, 0});
    const Point end = device * run.text * Point{0, 0};
    const double scale = std::sqrt(std::abs(placed.determinant())),
                 size = std::abs(state.font_size) * font.letter_size * std::max(scale, 1e-6);
    if (is_blank(text) || !(size >= 0.5) || size >= 5000) {
        if (last_text_ && follows(start, last_text_->end, size)) {
            last_text_->end = end;
            last_text_->space_pending = true;
        }
        return;
    }

    LastText now{font.family,
                 std::lround(100 * size),
                 font.bold,
                 font.italic,
                 color_to_packed_rgba(state.fill.color),
                 state.fill.pattern,
                 0,
                 end};
    if (continue_text(text, now, start, size)) return;
    fit_last_text();

    CharStyle style;
    style.family = font.family;
    style.face = font.bold ? font.italic ? "Bold Italic" : "Bold" : font.italic ? "Italic" : "Regular";
    style.size = size;
    style.horizontal_scale = static_cast<float>(std::clamp(state.width_percent / 100, 0.1, 10.0));
    TextObject object{.frame = PointFrame{}, .paragraphs = {{.runs = {{text, style}}}}};
    const double k = std::max(scale, 1e-9);
    const Transform place{placed.a / k, placed.b / k, -placed.c / k, -placed.d / k, start.x, start.y};
    object.appearance.items.push_back(Fill{.paint = state.fill.paint(place), .opacity = state.fill_opacity});
    add({.transform = place, .kind = std::move(object)}, state);
    now.node = nodes_.size() - 1;
    now.length = distance(start, now.last_letter = end);
    if (state.mask || hidden_)
        last_text_.reset();
    else
        last_text_ = std::move(now);
}

TextObject* PdfPageReader::last_text() {
    if (!last_text_ || last_text_->node >= nodes_.size()) return nullptr;
    Node* node = &nodes_[last_text_->node];
    if (auto* group = std::get_if<ClipGroup>(&node->kind)) node = &group->children.edit(0).edit();
    auto* text = std::get_if<TextObject>(&node->kind);
    return text && !text->paragraphs.empty() && !text->paragraphs.back().runs.empty() ? text : nullptr;
}

// The file's own font is seldom at hand. Another one gets the room that the file gives to its letters.
void PdfPageReader::fit_last_text() {
    TextObject* text = last_text();
    const double width = text && last_text_->length > 0 ? line_width(text->paragraphs.back()) : 0;
    if (!(width > 0)) return;
    const double scale = std::clamp(last_text_->length / width, 0.5, 2.0);
    if (std::abs(scale - 1) < 0.01) return;
    for (TextRun& run : text->paragraphs.back().runs)
        run.style.horizontal_scale = static_cast<float>(run.style.horizontal_scale * scale);
}

// A line of text is often written in many pieces.
bool PdfPageReader::continue_text(const std::string& text, const LastText& now, Point start, double size) {
    if (!last_text_) return false;
    LastText& last = *last_text_;
    const double gap = start.x - last.end.x;
    const bool same_look = last.family == now.family && last.size == now.size && last.bold == now.bold &&
                           last.italic == now.italic && last.color == now.color && last.pattern == now.pattern;
    if (!same_look || last.node >= nodes_.size() || !follows(start, last.end, size)) return false;

    TextObject* object = last_text();
    if (!object) return true;
    std::string& written = object->paragraphs.back().runs.back().text;
    const bool space = gap > widest_kerning * size || last.space_pending;
    if (space && !written.ends_with(' ') && !text.starts_with(' ')) written += ' ';
    written += text;
    last.length += distance(last.last_letter, start) + distance(start, now.end);
    last.end = last.last_letter = now.end;
    last.space_pending = false;
    return true;
}

const PdfFont* PdfPageReader::font(std::string_view name, const PdfDictionary& resources) {
    const PdfObject found = resource(resources, "Font", name);
    if (std::holds_alternative<std::monostate>(found)) return nullptr;
    const auto* reference = std::get_if<PdfReference>(&found);
    const std::string key = reference ? std::to_string(reference->object) : "/" + std::string(name);
    const auto known = fonts_.find(key);
    if (known != fonts_.end()) return known->second.get();
    return (fonts_[key] = load_pdf_font(file_, file_.resolved(found))).get();
}
