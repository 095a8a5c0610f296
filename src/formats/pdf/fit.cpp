#include "formats/pdf/fit.h"

#include <algorithm>
#include <cmath>

#include "document/text/text_layout.h"
#include "text/characters.h"

namespace {

// A word, or the gap before the next one.
struct Stretch {
    std::size_t end = 0;  // in the text
    double to = 0;
    bool is_gap = false;
};

std::vector<Stretch> stretches(std::string_view text, const std::vector<PdfLetter>& letters) {
    std::vector<Stretch> all;
    std::size_t start = 0;
    for (const PdfLetter& letter : letters) {
        const bool is_gap = trim_white_space(text.substr(start, letter.end - start)).empty();
        if (all.empty() || all.back().is_gap != is_gap) {
            if (!is_gap && !all.empty()) all.back().to = letter.from;
            all.push_back({.is_gap = is_gap});
        }
        all.back().end = start = letter.end;
        all.back().to = letter.to;
    }
    // Pages often write a space behind the last word of a line.
    if (all.size() > 1 && all.back().is_gap) all.pop_back();
    return all;
}

}  // namespace

void fit_line(Paragraph& line, const std::vector<PdfLetter>& letters) {
    const TextRun whole = std::move(line.runs[0]);
    line.runs.clear();
    const std::vector<Stretch> all = stretches(whole.text, letters);
    line.runs = {{whole.text.substr(0, all.back().end), whole.style}};
    const std::vector<CaretSpan> carets = line_carets(line);
    if (std::ranges::any_of(carets, &CaretSpan::right_to_left)) return;

    const double closest = 0.02 * whole.style.size;  // that anyone sees
    double reached = 0, used = 1;
    std::size_t start = 0;
    auto caret = carets.begin();
    line.runs.clear();
    for (const Stretch& stretch : all) {
        double width = 0;  // by itself
        for (; caret != carets.end() && caret->start < stretch.end; ++caret) width += caret->x1 - caret->x0;
        const auto fits = [&](double scale) { return std::abs(reached + width * scale - stretch.to) < closest; };
        const double before = used;
        if (width > 0 && !fits(used)) {
            const auto [least, most] = stretch.is_gap ? std::pair(0.1, 10.0) : std::pair(0.5, 2.0);
            used = fits(1) ? 1 : std::clamp((stretch.to - reached) / width, least, most);
        }
        if (line.runs.empty() || used != before) {
            line.runs.push_back({{}, whole.style});
            line.runs.back().style.horizontal_scale *= static_cast<float>(used);
        }
        line.runs.back().text += std::string_view(whole.text).substr(start, stretch.end - start);
        reached += width * used;
        start = stretch.end;
    }
}
