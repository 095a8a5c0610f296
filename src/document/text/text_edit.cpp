#include "document/text/text_edit.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/utf8.h"
#include "text/characters.h"
#include "text/raised_signs.h"

namespace {

std::string text_of(const Paragraph& paragraph) {
    std::string text;
    for (const TextRun& run : paragraph.runs) text += run.text;
    return text;
}

CharStyle style_at(const Paragraph& paragraph, std::size_t offset) {
    CharStyle found{.family = "Inter"};
    std::optional<float> width;  // of letters: a space may be stretched, so that its line is full
    std::size_t start = 0;
    for (const TextRun& run : paragraph.runs) {
        found = run.style;
        if (!trim_white_space(run.text).empty()) width = run.style.horizontal_scale;
        start += run.text.size();
        if (offset <= start) break;
    }
    if (width) found.horizontal_scale = *width;
    return found;
}

// Text in the style of the last run joins it.
void append(std::vector<TextRun>& runs, std::string_view words, const CharStyle& style) {
    if (words.empty()) return;
    if (!runs.empty() && runs.back().style == style)
        runs.back().text += words;
    else
        runs.push_back({std::string(words), style});
}

// The share of [start, end) in a paragraph.
void append(std::vector<TextRun>& runs, const Paragraph& from, std::size_t start, std::size_t end) {
    std::size_t run_start = 0;
    for (const TextRun& run : from.runs) {
        std::size_t run_end = run_start + run.text.size();
        std::size_t a = std::max(start, run_start), b = std::min(end, run_end);
        if (a < b) append(runs, std::string_view(run.text).substr(a - run_start, b - a), run.style);
        run_start = run_end;
    }
}

// Not so the words beside a large sign that was lowered.
bool is_exponent(const CharStyle& letters, const CharStyle& line) {
    constexpr double unseen = 0.05;  // ems: some programs round where letters are
    return letters.size < line.size &&
           std::abs(letters.baseline_shift) > std::abs(line.baseline_shift) + unseen * line.size;
}

// For each run the one that it is an exponent of, else itself.
std::vector<std::size_t> lines_of(std::span<const TextRun> runs) {
    std::vector<std::size_t> lines(runs.size());
    for (std::size_t i = 1; i < runs.size(); ++i) {
        const std::size_t line = lines[i - 1];
        lines[i] = is_exponent(runs[i].style, runs[line].style) ? line : i;
        // Others stand before their line: ¹⁴C.
        for (std::size_t j = i; j-- && lines[j] == j && is_exponent(runs[j].style, runs[i].style);) lines[j] = i;
    }
    return lines;
}

}  // namespace

std::string typed_text(std::string_view words) {
    const std::string valid = valid_text(words);
    std::string kept;
    for (std::size_t at = 0; at < valid.size();) {
        char32_t character = next_character(valid, at);
        if (character == '\r' && valid.substr(at, 1) == "\n") continue;
        if (character == '\r' || character == '\v' || character == '\f') character = '\n';
        const bool controls =
            (character < 0x20 && character != '\t' && character != '\n') || (character >= 0x7f && character < 0xa0);
        if (!controls) append_utf8(kept, character);
    }
    return kept;
}

std::string plain_text(const TextObject& text) {
    std::string plain;
    for (const Paragraph& paragraph : text.paragraphs) {
        if (&paragraph != &text.paragraphs.front()) plain += '\n';
        plain += text_of(paragraph);
    }
    return plain;
}

std::string copied_text(const TextObject& text, std::size_t start, std::size_t end) {
    std::string copied, plain;
    std::set<BaselinePosition> positions;
    std::size_t at = 0;
    const auto add = [&](std::string_view words, BaselinePosition position) {
        const std::size_t from = std::clamp(start, at, at + words.size()),
                          to = std::clamp(end, from, at + words.size());
        const std::string_view part = words.substr(from - at, to - from);
        at += words.size();
        if (part.empty()) return;
        positions.insert(position);
        plain += part;
        copied += in_raised_signs(part, position);
    };
    for (const Paragraph& paragraph : text.paragraphs) {
        if (&paragraph != &text.paragraphs.front()) add("\n", BaselinePosition::normal);
        for (const TextRun& run : paragraph.runs) add(run.text, run.style.position);
    }
    // An exponent alone mostly takes the place of another one, which raises it again.
    return positions.size() == 1 ? plain : copied;
}

TextPosition position_of_offset(const TextObject& text, std::size_t offset) {
    for (std::size_t number = 0; number < text.paragraphs.size(); ++number) {
        std::string words = text_of(text.paragraphs[number]);
        bool last = number + 1 == text.paragraphs.size();
        if (offset > words.size() && !last) {
            offset -= words.size() + 1;
            continue;
        }
        offset = std::min(offset, words.size());
        while (offset > 0 && offset < words.size() && !starts_character(words[offset])) --offset;
        return {number, offset};
    }
    return {};
}

std::size_t offset_of_position(const TextObject& text, TextPosition position) {
    std::size_t offset = position.offset;
    for (std::size_t number = 0; number < std::min(position.paragraph, text.paragraphs.size()); ++number)
        offset += text_of(text.paragraphs[number]).size() + 1;
    return offset;
}

CharStyle style_at(const TextObject& text, std::size_t offset) {
    auto [paragraph, at] = position_of_offset(text, offset);
    return style_at(text.paragraphs.empty() ? Paragraph{} : text.paragraphs[paragraph], at);
}

std::size_t replace_range(TextObject& text, std::size_t a, std::size_t b, std::string_view words) {
    if (text.paragraphs.empty()) text.paragraphs.emplace_back();
    TextPosition start = position_of_offset(text, std::min(a, b)), end = position_of_offset(text, std::max(a, b));
    const Paragraph &first = text.paragraphs[start.paragraph], &last = text.paragraphs[end.paragraph];
    // Words typed over others look like them.
    CharStyle style = style_at(first, start.offset + (a == b ? 0 : 1));

    std::vector<Paragraph> changed{{first.style, {}}};
    append(changed.back().runs, first, 0, start.offset);
    std::size_t from = 0;
    for (std::size_t line_end; (line_end = words.find('\n', from)) != words.npos; from = line_end + 1) {
        append(changed.back().runs, words.substr(from, line_end - from), style);
        changed.push_back({first.style, {}});
    }
    append(changed.back().runs, words.substr(from), style);
    append(changed.back().runs, last, end.offset, std::string::npos);
    for (Paragraph& paragraph : changed)
        if (paragraph.runs.empty()) paragraph.runs.push_back({"", style});

    std::size_t behind = offset_of_position(text, start) + words.size();
    auto place = text.paragraphs.erase(
        text.paragraphs.begin() + static_cast<std::ptrdiff_t>(start.paragraph),
        text.paragraphs.begin() + static_cast<std::ptrdiff_t>(end.paragraph) + 1);
    text.paragraphs.insert(place, std::make_move_iterator(changed.begin()), std::make_move_iterator(changed.end()));
    return behind;
}

const CharStyle& line_of(std::span<const TextRun> runs, std::size_t run) { return runs[lines_of(runs)[run]].style; }

// Exponents whose line is none of these runs change like all others: they were selected on purpose.
static void restyle_runs(std::span<TextRun> runs, std::size_t first, std::size_t last,
                         const std::function<void(CharStyle&)>& change) {
    const std::vector<TextRun> before(runs.begin(), runs.end());
    std::vector<std::size_t> lines = lines_of(before);
    for (std::size_t i = first; i != last; ++i)
        if (lines[i] < first || lines[i] >= last) lines[i] = i;
    for (std::size_t i = first; i != last; ++i) {
        CharStyle& letters = runs[i].style;
        const CharStyle& line = before[lines[i]].style;
        if (letters.named == line.named) {  // they change as their line does
            letters.size = line.size;
            letters.baseline_shift = line.baseline_shift;
        }
        change(letters);
    }
    for (std::size_t i = first; i != last; ++i) {
        const CharStyle &was = before[i].style, &line_was = before[lines[i]].style, &line = runs[lines[i]].style;
        CharStyle& exponent = runs[i].style;
        if (lines[i] == i || exponent.size != line.size) continue;
        const double factor = line.size / line_was.size;
        exponent.size = was.size * factor;
        exponent.baseline_shift =
            was.baseline_shift * factor + (line.baseline_shift - line_was.baseline_shift * factor);
    }
}

void restyle_runs(std::span<TextRun> runs, const std::function<void(CharStyle&)>& change) {
    restyle_runs(runs, 0, runs.size(), change);
}

void edit_runs_in_range(TextObject& text, std::size_t a, std::size_t b, const std::function<void(CharStyle&)>& change) {
    TextPosition start = position_of_offset(text, a), end = position_of_offset(text, b);
    for (std::size_t number = start.paragraph; number <= end.paragraph && number < text.paragraphs.size(); ++number) {
        Paragraph& paragraph = text.paragraphs[number];
        if (text_of(paragraph).empty()) {  // how high it is comes from its style
            const bool is_within = number != end.paragraph || number + 1 == text.paragraphs.size();
            if (a != b && is_within) restyle_runs(paragraph.runs, change);
            continue;
        }
        std::size_t from = number == start.paragraph ? start.offset : 0;
        std::size_t to = number == end.paragraph ? end.offset : std::string::npos;
        if (from >= to) continue;
        std::vector<TextRun> runs, within, behind;
        append(runs, paragraph, 0, from);
        append(within, paragraph, from, to);
        append(behind, paragraph, to, std::string::npos);
        const std::size_t first = runs.size(), last = first + within.size();
        runs.insert(runs.end(), within.begin(), within.end());
        runs.insert(runs.end(), behind.begin(), behind.end());
        restyle_runs(runs, first, last, change);
        paragraph.runs.clear();
        for (const TextRun& run : runs) append(paragraph.runs, run.text, run.style);
    }
}

double text_scale(const Transform& world) {
    const double scale = std::abs(world.determinant()) / std::hypot(world.a, world.b);
    return scale > 0 && std::isfinite(scale) ? scale : 1;
}

void scale_lengths(CharStyle& style, double factor) {
    style.size *= factor;
    style.baseline_shift *= factor;
    if (style.leading) *style.leading *= factor;
}

void scale_lengths(Paragraph& paragraph, double factor) {
    ParagraphStyle& lines = paragraph.style;
    for (double* length :
         {&lines.indent_left, &lines.indent_right, &lines.indent_first, &lines.space_before, &lines.space_after})
        *length *= factor;
    for (TextRun& run : paragraph.runs) scale_lengths(run.style, factor);
}
