// Lines of text as pages write them: often in many pieces.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "formats/pdf/fit.h"
#include "formats/pdf/font.h"

// What one operation writes.
struct PdfWords {
    std::string text;
    std::vector<PdfLetter> letters;
    double length = 0;
    // Signs of formulas have a size and a place of their own, in sizes of the font.
    double size = 1;
    Point offset{};
    bool has_codes = false;
    std::uint32_t first_code = 0;

    void add(std::string_view more, double width, double room_behind = 0);
    std::string_view last_letter() const;
    // Whether it is nothing but accents, which take no room and combine with a letter.
    bool is_accent() const;
};

// What an accent that combines with letters looks like beside them; empty for other texts.
std::string_view accent_alone(std::string_view mark);

struct PdfTextLine {
    // Between its pieces, in sizes of its letters.
    static constexpr double most_overlap = 0.3, widest_kerning = 0.15, widest_space = 0.7, widest_spaces = 2.5;
    static constexpr std::size_t most_letters = 500;  // where each new one moves all others

    FontName font;
    long size = 0;  // in hundredths of a point
    std::uint32_t color = 0, line_color = 0;
    std::shared_ptr<const Paint> pattern{};
    int mode = 0;
    std::shared_ptr<const Path> clip{};
    Transform place{};
    std::size_t node = 0;  // its object's place on the page
    struct Grounds {
        std::vector<Rect> boxes;
        std::size_t known = 0;  // objects of the page that were looked at for them
    };
    Grounds grounds{};  // painted since, where other words may stand
    std::vector<PdfLetter> letters{};
    double end = 0;
    bool space_pending = false;
    bool has_spaces = false;    // that the file writes
    bool is_in_pieces = false;  // of several letters
    bool runs_left = false;     // from letter to letter
    bool is_accented = false;   // by the last piece, for which the pen left the end of the line

    double em() const { return double(size) / 100; }
    bool looks_like(const PdfTextLine& other) const;
    // Whether another piece stands on the same line and right behind it.
    bool is_followed_by(Point start) const;
    // Adds a piece that follows, and its words to those written so far.
    void append(const PdfTextLine& piece, std::string_view words, std::string& written);
    // Arabic and Hebrew accents may stand above or below the line, but belong to the letter written last.
    bool take_accent(const PdfTextLine& accent, std::string_view words, std::string& written);
    // Others are written behind their letter as well, and placed anywhere above or below it.
    bool take_european_accent(const PdfTextLine& accent, std::string_view words, std::string& written);
    // Scientific programs write an accent first, and then its letter below it.
    bool take_accented_letter(PdfTextLine piece, std::string words, std::string& written);
    // Puts spaces where a file only leaves more room than between the letters of a word.
    void part_words(std::string& written);
    // Takes the spaces out of words whose letters are set apart.
    void close_words(std::string& written);
};
