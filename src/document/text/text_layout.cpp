#include "document/text/text_layout.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <unordered_map>

#include "base/overloaded.h"
#include "geometry/measured_path.h"
#include "geometry/path_bounds.h"
#include "text/characters.h"

namespace {

RunStyle run_style(const CharStyle& style, std::size_t number) {
    auto [weight, italic] = face_weight_and_style(style.face);
    return {
        .font = {style.family, weight, 100, italic},
        .size = static_cast<float>(style.size),
        .tracking = static_cast<float>(style.tracking),
        .baseline_shift = static_cast<float>(style.baseline_shift),
        .horizontal_scale = style.horizontal_scale,
        .vertical_scale = style.vertical_scale,
        .source_run = static_cast<std::uint32_t>(number),
        .ligatures = style.ligatures,
        .underline = style.underline,
        .strikethrough = style.strikethrough,
        .position = style.position,
        .caps = style.caps,
    };
}

LayoutParagraph as_layout_paragraph(const Paragraph& paragraph) {
    constexpr LayoutAlign aligns[] = {LayoutAlign::left, LayoutAlign::center, LayoutAlign::right,
                                      LayoutAlign::justify_left};
    const ParagraphStyle& style = paragraph.style;
    LayoutParagraph result;
    result.align = aligns[static_cast<int>(style.align)];
    result.indent_left = static_cast<float>(style.indent_left);
    result.indent_right = static_cast<float>(style.indent_right);
    result.indent_first = static_cast<float>(style.indent_first);
    result.space_before = static_cast<float>(style.space_before);
    result.space_after = static_cast<float>(style.space_after);
    result.hyphenate = style.hyphenate;
    if (!paragraph.runs.empty() && paragraph.runs[0].style.leading)
        result.leading = {static_cast<float>(*paragraph.runs[0].style.leading), true};
    for (std::size_t i = 0; i < paragraph.runs.size(); ++i)
        result.push(paragraph.runs[i].text, run_style(paragraph.runs[i].style, i));
    if (paragraph.runs.empty()) result.push("", {.font = {"Inter"}});
    return result;
}

// Collects what each run draws, in the order in which the runs first draw something.
class OutlineCollector {
public:
    void add_glyph(std::size_t paragraph, std::size_t run, const FontInstance& font, std::uint32_t glyph,
                   const Transform& place) {
        const Path& outline = font.outline(glyph);
        if (outline.empty()) return;
        pieces_of(paragraph, run).push_back({outline, place});
        bool upright = place.b == 0 && place.c == 0;
        include(upright ? transformed(place, font.outline_bounds(glyph)) : ::bounds(outline, place));
    }

    void add_line(std::size_t paragraph, const LayoutLine& line) {
        for (const LayoutGlyphRun& run : line.runs)
            for (const PlacedGlyph& glyph : run.glyphs)
                add_glyph(paragraph, run.source_run, *run.font, glyph.glyph, glyph_transform(run, glyph));
    }

    void add_decoration(std::size_t paragraph, const LineDecoration& line) {
        static const Path square{move_to({0, 0}), line_to({1, 0}), line_to({1, 1}), line_to({0, 1}), close_path()};
        double half = std::max<double>(line.thickness, 0.5) / 2, height = 2 * half;
        Transform place{line.x1 - line.x0, 0, 0, height, line.x0, line.y - half};
        std::vector<TextOutline::Piece>& pieces = pieces_of(paragraph, line.source_run);
        // It runs like the letters that it crosses: the other way round, it would cut holes into them.
        if (!pieces.empty() && signed_area(pieces[0].outline) < 0) place.d = -height, place.f = line.y + half;
        pieces.push_back({square, place});
        include({line.x0, line.y - half, line.x1, line.y + half});
    }

    std::vector<TextOutline> outlines;
    Rect bounds;

private:
    std::vector<TextOutline::Piece>& pieces_of(std::size_t paragraph, std::size_t run) {
        auto [at, is_new] = places_.try_emplace({paragraph, run}, outlines.size());
        if (is_new) {
            outlines.push_back({paragraph, run, {}});
            outlines.back().pieces.reserve(32);  // most texts are short
        }
        return outlines[at->second].pieces;
    }
    void include(const Rect& rect) { bounds = std::exchange(any_, true) ? united(bounds, rect) : rect; }

    std::map<std::pair<std::size_t, std::size_t>, std::size_t> places_;
    bool any_ = false;
};

// ---- Text from top to bottom

void lay_out_vertically(const TextObject& text, Point anchor, TextOutlines& result, OutlineCollector& outlines) {
    double largest = 1;
    for (const Paragraph& paragraph : text.paragraphs)
        for (const TextRun& run : paragraph.runs) largest = std::max(largest, run.style.size);

    double center = anchor.x;
    for (std::size_t number = 0; number < text.paragraphs.size(); ++number, center -= 1.25 * largest) {
        const Paragraph& paragraph = text.paragraphs[number];
        double y = anchor.y;
        std::size_t run_start = 0, cells_before = result.cells.size();
        for (std::size_t r = 0; r < paragraph.runs.size(); ++r) {
            const auto& [words, style] = paragraph.runs[r];
            double advance = std::max(style.leading.value_or(style.size * 1.1), 1.0);
            std::vector<std::size_t> characters = grapheme_boundaries(words);
            for (std::size_t i = 1; i < characters.size(); ++i, y += advance) {
                std::size_t start = characters[i - 1], end = characters[i];
                result.cells.push_back({number, run_start + start, run_start + end,
                                        Rect{center - style.size / 2, y, center + style.size / 2, y + advance}});
                RunStyle upright = run_style(style, r);
                upright.features = {{font_tag("vert")}};  // brackets and dashes that lie, marks in the other corner
                LayoutParagraph character;
                character.push(std::string_view(words).substr(start, end - start), upright);
                character.align = LayoutAlign::center;
                TextLayout layout = layout_at_anchor(text_layout_context(), {&character, 1}, {center, y});
                for (LayoutLine& line : layout.lines) {
                    for (LayoutGlyphRun& glyphs : line.runs)
                        for (PlacedGlyph& glyph : glyphs.glyphs) glyph.y += layout.lines[0].ascent;
                    outlines.add_line(number, line);
                }
            }
            run_start += words.size();
        }
        if (result.cells.size() == cells_before) {
            double half = paragraph.runs.empty() ? 6 : paragraph.runs[0].style.size / 2;
            result.cells.push_back({number, 0, 0, Rect{center - half, y, center + half, y}});
        }
    }
}

// ---- Text on a path

// All paragraphs as one line, whose runs are numbered through.
LayoutParagraph joined(std::span<const Paragraph> paragraphs, std::vector<TextPosition>& runs) {
    LayoutParagraph line;
    for (std::size_t number = 0; number < paragraphs.size(); ++number) {
        LayoutParagraph paragraph = as_layout_paragraph(paragraphs[number]);
        if (number == 0) line.align = paragraph.align;
        if (number > 0) line.push(" ", line.runs.back().style);
        std::size_t start = 0;
        for (StyleRun& run : paragraph.runs) {
            std::string words;
            for (std::size_t at = start; at < run.end;) {
                std::size_t before = at;
                char32_t c = next_character(paragraph.text, at);
                bool line_end = c == '\n' || c == '\r' || c == 0x2028;
                words +=
                    line_end ? std::string_view(" ") : std::string_view(paragraph.text).substr(before, at - before);
            }
            start = run.end;
            TextPosition source{number, run.style.source_run};
            run.style.source_run = static_cast<std::uint32_t>(runs.size());
            runs.push_back(source);
            line.push(words, std::move(run.style));
        }
    }
    return line;
}

void lay_out_on_path(const TextObject& text, const OnPathFrame& frame, TextOutlines& result,
                     OutlineCollector& outlines) {
    std::vector<TextPosition> runs;
    LayoutParagraph words = joined(text.paragraphs, runs);
    LayoutAlign align = std::exchange(words.align, LayoutAlign::left);
    TextLayout layout = layout_at_anchor(text_layout_context(), {&words, 1}, {});
    if (layout.lines.empty()) return;
    const LayoutLine& line = layout.lines[0];

    MeasuredPath path = measure_path_segments(frame.flip ? reversed(frame.path) : frame.path);
    double left = line.carets.front().x0, width = line.carets.back().x1 - left;
    double start = path.length * std::clamp(frame.start_offset, 0.0, 1.0);
    double slack = std::max(path.length - start - width, 0.0);
    start += align == LayoutAlign::center ? slack / 2 : align == LayoutAlign::right ? slack : 0;

    for (const LayoutGlyphRun& run : line.runs)
        for (const PlacedGlyph& glyph : run.glyphs) {
            // The middle of each glyph stands on the path.
            double half = glyph.advance / 2, along = start + glyph.x - left + half;
            if (path.segments.empty() || !(along >= 0 && along <= path.length)) {
                result.overflowed = true;
                continue;
            }
            PathPlace place = place_at(path, along);
            auto [x, y] = place.tangent;
            Transform turned{x, y, -y, x, place.point.x, place.point.y};
            auto [paragraph, source] = runs[run.source_run];
            outlines.add_glyph(paragraph, source, *run.font, glyph.glyph,
                               turned * glyph_transform(*run.font, run.size, run.horizontal_scale, {-half, glyph.y}));
        }

    if (path.segments.empty()) return;
    const auto add_caret = [&](std::size_t offset, double x) {
        PathPlace place = place_at(path, std::clamp(start + x - left, 0.0, path.length));
        Point down{-place.tangent.y, place.tangent.x};
        result.carets.push_back({offset, {place.point - down * line.ascent, place.point + down * line.descent}});
    };
    for (const CaretSpan& span : line.carets) {
        add_caret(span.start, span.right_to_left ? span.x1 : span.x0);
        add_caret(span.end, span.right_to_left ? span.x0 : span.x1);
    }
}

// ---- Text in a frame

void lay_out_in_frame(const TextObject& text, TextOutlines& result, OutlineCollector& outlines) {
    TextLayoutContext& context = text_layout_context();
    std::vector<LayoutParagraph> paragraphs = paragraphs_to_layout_text(text.paragraphs);
    std::visit(
        overloaded{
            [&](const PointFrame& frame) { result.layout = layout_at_anchor(context, paragraphs, frame.origin); },
            [&](const AreaFrame& frame) {
                result.layout = layout_text_frame(context, paragraphs,
                                                  {
                                                      .area = frame.rect,
                                                      .columns = std::clamp<int>(std::min(frame.columns, 32u), 1, 32),
                                                      .gutter = std::max(frame.gutter, 0.0),
                                                  });
            },
            [&](const ShapeFrame& frame) {
                result.layout = layout_text_frame(context, paragraphs, {.area = frame.path});
            },
            [](const OnPathFrame&) {},
        },
        text.frame);
    for (LayoutLine& line : result.layout.lines) {
        outlines.add_line(line.paragraph, line);
        line.runs = {};  // the outlines say it all
    }
    for (const LayoutLine& line : result.layout.lines)
        for (const LineDecoration& decoration : line.decorations) outlines.add_decoration(line.paragraph, decoration);
    result.overflowed = result.layout.overflow.has_value();
}

TextOutlines make_outlines(const TextObject& text) {
    TextOutlines result;
    OutlineCollector outlines;
    const auto* on_path = std::get_if<OnPathFrame>(&text.frame);
    const auto* point = std::get_if<PointFrame>(&text.frame);
    const auto* area = std::get_if<AreaFrame>(&text.frame);
    if (on_path)
        lay_out_on_path(text, *on_path, result, outlines);
    else if (text.vertical && point)
        lay_out_vertically(text, point->origin, result, outlines);
    else if (text.vertical && area)
        lay_out_vertically(text, {std::max(area->rect.x0, area->rect.x1), std::min(area->rect.y0, area->rect.y1)},
                           result, outlines);
    else
        lay_out_in_frame(text, result, outlines);
    result.outlines = std::move(outlines.outlines);
    result.bounds = outlines.bounds;
    return result;
}

// Texts that were asked for lately, by all that decides how they look.
class TextOutlineCache {
public:
    std::shared_ptr<const TextOutlines> get(const TextObject& text) {
        std::string key;
        json::Writer out(key, json::compact);
        write(out, text.frame);
        write(out, text.paragraphs);
        write(out, text.vertical);
        {
            std::lock_guard lock(mutex_);
            if (auto known = entries_.find(key); known != entries_.end()) return known->second;
        }
        auto made = std::make_shared<const TextOutlines>(make_outlines(text));  // two threads may do so at once

        std::lock_guard lock(mutex_);
        auto [entry, is_new] = entries_.try_emplace(std::move(key), made);
        if (!is_new) return entry->second;
        oldest_first_.push_back(&entry->first);
        size_ += size_of(*entry);
        constexpr std::size_t most = 256 << 20;
        while (size_ > most && oldest_first_.size() > 1) {
            auto oldest = entries_.find(*oldest_first_.front());
            oldest_first_.pop_front();
            size_ -= size_of(*oldest);
            entries_.erase(oldest);
        }
        return made;
    }

private:
    using Entries = std::unordered_map<std::string, std::shared_ptr<const TextOutlines>>;

    static std::size_t size_of(const Entries::value_type& entry) {
        std::size_t glyphs = 0;
        for (const TextOutline& outline : entry.second->outlines) glyphs += outline.pieces.size();
        constexpr std::size_t a_glyph = sizeof(TextOutline::Piece) + sizeof(PlacedGlyph) + sizeof(CaretSpan);
        return 1000 + entry.first.size() + glyphs * a_glyph;
    }

    std::mutex mutex_;
    Entries entries_;
    std::deque<const std::string*> oldest_first_;
    std::size_t size_ = 0;  // in bytes, about
};

}  // namespace

std::vector<LayoutParagraph> paragraphs_to_layout_text(std::span<const Paragraph> paragraphs) {
    std::vector<LayoutParagraph> result;
    for (const Paragraph& paragraph : paragraphs) result.push_back(as_layout_paragraph(paragraph));
    return result;
}

double line_width(const Paragraph& paragraph) {
    const LayoutParagraph line = as_layout_paragraph(paragraph);
    const TextLayout layout = layout_at_anchor(text_layout_context(), {&line, 1}, {});
    const std::vector<CaretSpan>& carets = layout.lines.front().carets;
    return carets.back().x1 - carets.front().x0;
}

Path outline_path(const TextOutline& outline) {
    Path path;
    for (const auto& [piece, place] : outline.pieces) {
        Path placed = transformed(place, Path(piece.begin(), piece.end()));
        path.insert(path.end(), placed.begin(), placed.end());
    }
    return path;
}

std::shared_ptr<const TextOutlines> text_outline_paths(const TextObject& text) {
    static auto* const cache = new TextOutlineCache;  // render threads may still ask while the program ends
    return cache->get(text);
}
