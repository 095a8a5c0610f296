#include "editor/canvas/pasted_words.h"

#include <charconv>
#include <map>
#include <vector>

#include "base/utf8.h"
#include "gui/window/app.h"
#include "text/characters.h"
#include "text/raised_signs.h"
#include "text/sign_fonts.h"

namespace {

struct Look {
    BaselinePosition position = BaselinePosition::normal;
    const Signs* signs = nullptr;  // that the font shows for its letters
    bool operator==(const Look&) const = default;
};
// A part of the HTML, without its white space: words break their lines elsewhere.
struct Paragraph {
    std::string letters;
    std::vector<Look> looks;  // of each byte
};
struct Piece {
    std::size_t start = 0, end = 0;  // in the words
    Look look;
};

// The first family that a tag names, as in <font face="Symbol, serif"> or <span style="font-family: Symbol">.
std::string_view family_of(std::string_view tag) {
    for (const std::string_view name : {"face=", "font-family:"})
        if (const std::size_t at = tag.find(name); at != tag.npos) {
            std::size_t start = std::min(tag.find_first_not_of(" \"'", at + name.size()), tag.size());
            constexpr std::string_view quote = "&quot;";  // as browsers write it within others
            if (tag.substr(start).starts_with(quote)) start += quote.size();
            return tag.substr(start, tag.find_first_of(",;\"'>&", start) - start);
        }
    return {};
}

// 0 for characters with names that are rare.
char32_t shown_character(std::string_view html, std::size_t& at) {
    if (html[at] != '&') return next_character(html, at);
    static const std::map<std::string_view, char32_t> names{
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"nbsp", ' '}, {"shy", 0xad}};
    const std::size_t end = std::min(html.find(';', at), html.size());
    const std::string_view name = html.substr(at + 1, end - at - 1);
    at = std::min(end + 1, html.size());
    if (const auto known = names.find(name); known != names.end()) return known->second;
    std::uint32_t number = 0;
    const bool is_number =
        name.starts_with('#') && std::from_chars(name.data() + 1, name.data() + name.size(), number).ec == std::errc();
    return is_number ? number : 0;
}

std::size_t end_of_tag(std::string_view html, std::size_t at) {
    for (const std::string_view unseen : {"<style", "<title"})  // with what they hold
        if (html.substr(at).starts_with(unseen)) at = std::min(html.find("</", at), html.size());
    const std::string_view end = html.substr(at).starts_with("<!--") ? "-->" : ">";
    const std::size_t found = html.find(end, at);
    return found == html.npos ? html.size() : found + end.size();
}

std::vector<Paragraph> paragraphs_of(std::string_view html) {
    std::vector<Paragraph> paragraphs(1);
    Look look;
    std::vector<const Signs*> outer;  // of the tags around
    for (std::size_t at = 0; at < html.size();) {
        if (html[at] == '<') {
            const std::string_view tag = html.substr(at, 5);
            if (tag.starts_with("<sup")) look.position = BaselinePosition::superscript;
            if (tag.starts_with("<sub")) look.position = BaselinePosition::subscript;
            if (tag == "</sup" || tag == "</sub") look.position = BaselinePosition::normal;
            for (const std::string_view start : {"<p", "<h", "<li", "<td", "<div", "<br"})
                if (tag.starts_with(start)) paragraphs.emplace_back();
            const std::size_t end = end_of_tag(html, at);
            if (tag == "<font" || tag == "<span") {
                outer.push_back(look.signs);
                const std::string_view family = family_of(html.substr(at, end - at));
                if (!family.empty()) look.signs = signs_of_font(family);
            } else if ((tag == "</fon" || tag == "</spa") && !outer.empty()) {
                look.signs = outer.back();
                outer.pop_back();
            }
            at = end;
            continue;
        }
        const char32_t shown = shown_character(html, at);
        if (is_white_space(shown)) continue;
        auto& [letters, looks] = paragraphs.back();
        append_utf8(letters, shown);
        looks.resize(letters.size(), look);
    }
    return paragraphs;
}

// Words also hold the marks of lists and the values of fields, and HTML has footnotes. What differs stays as it is.
std::vector<Piece> special_pieces(std::string_view words, std::string_view html) {
    constexpr std::size_t longest_gap = 10'000;  // before a paragraph is found again
    std::string letters;
    std::vector<std::size_t> places;  // of each byte in the words
    for (std::size_t at = 0; at != words.size();) {
        const std::size_t start = at;
        if (is_white_space(next_character(words, at))) continue;
        letters += words.substr(start, at - start);
        for (std::size_t i = start; i != at; ++i) places.push_back(i);
    }
    const auto parts_words = [&](std::size_t i) {
        return i == 0 || i == places.size() || places[i] != places[i - 1] + 1;
    };
    std::vector<Piece> pieces;
    std::size_t done = 0;
    for (const Paragraph& paragraph : paragraphs_of(html)) {
        const std::size_t size = paragraph.letters.size();
        const std::string_view near = std::string_view(letters).substr(0, done + size + longest_gap);
        std::size_t start = near.find(paragraph.letters, done);
        while (start != near.npos && !(parts_words(start) && parts_words(start + size)))
            start = near.find(paragraph.letters, start + 1);
        if (start == near.npos) continue;
        done = start + size;
        for (std::size_t i = 0; i != size; ++i) {
            const Look& look = paragraph.looks[i];
            const std::size_t place = places[start + i];
            if (look == Look()) continue;
            if (pieces.empty() || pieces.back().end != place || pieces.back().look != look)
                pieces.push_back({place, place, look});
            pieces.back().end = place + 1;
        }
    }
    return pieces;
}

std::string as_seen(std::string_view words, const Look& look) {
    std::string seen;
    for (std::size_t at = 0; look.signs && at != words.size();)
        seen += shown_sign(next_character(words, at), *look.signs);
    return in_raised_signs(look.signs ? seen : words, look.position);
}

}  // namespace

std::string pasted_words() {
    const std::string words = gui::clipboard().text();
    std::string html = gui::clipboard().read("text/html").value_or("");
    while (html.ends_with('\0')) html.pop_back();  // as word processors end it
    if (!html.contains("<su") && !html.contains("Symbol") && !html.contains("Wingdings")) return words;
    std::vector<Piece> pieces = special_pieces(words, html);
    // An exponent alone takes the place of another one, which may be raised.
    if (pieces.size() == 1 && pieces[0].end - pieces[0].start == trim_white_space(words).size())
        pieces[0].look.position = BaselinePosition::normal;
    std::string pasted;
    std::size_t at = 0;
    for (const Piece& piece : pieces) {
        pasted.append(words, at, piece.start - at);
        pasted += as_seen(std::string_view(words).substr(piece.start, piece.end - piece.start), piece.look);
        at = piece.end;
    }
    return pasted.append(words, at);
}
