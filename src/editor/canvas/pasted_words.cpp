#include "editor/canvas/pasted_words.h"

#include <charconv>
#include <map>
#include <optional>
#include <vector>

#include "gui/window/app.h"
#include "text/characters.h"
#include "text/raised_signs.h"

namespace {

struct Piece {
    std::size_t start = 0, end = 0;  // in the words
    BaselinePosition position = BaselinePosition::normal;
};

// None for characters with names that are rare.
std::optional<char32_t> shown_character(std::string_view html, std::size_t& at) {
    if (html[at] != '&') return next_character(html, at);
    static const std::map<std::string_view, char32_t> names{
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"nbsp", ' '}};
    const std::size_t end = std::min(html.find(';', at), html.size());
    const std::string_view name = html.substr(at + 1, end - at - 1);
    at = std::min(end + 1, html.size());
    if (const auto known = names.find(name); known != names.end()) return known->second;
    std::uint32_t number = 0;
    const bool is_number =
        name.starts_with('#') && std::from_chars(name.data() + 1, name.data() + name.size(), number).ec == std::errc();
    return is_number ? std::optional<char32_t>(number) : std::nullopt;
}

std::size_t end_of_tag(std::string_view html, std::size_t at) {
    for (const std::string_view unseen : {"<style", "<title"})  // with what they hold
        if (html.substr(at).starts_with(unseen)) at = std::min(html.find("</", at), html.size());
    const std::string_view end = html.substr(at).starts_with("<!--") ? "-->" : ">";
    const std::size_t found = html.find(end, at);
    return found == html.npos ? html.size() : found + end.size();
}

// None where the HTML says anything else than the words. These may hold the marks of lists as well.
std::vector<Piece> raised_pieces(std::string_view words, std::string_view html, bool has_marks) {
    constexpr std::string_view white = " \t\r\n";
    std::vector<Piece> pieces;
    BaselinePosition position = BaselinePosition::normal;
    std::size_t place = 0;
    for (std::size_t at = 0; at < html.size();) {
        if (html[at] == '<') {
            const std::string_view tag = html.substr(at, 5);
            if (tag.starts_with("<sup")) position = BaselinePosition::superscript;
            if (tag.starts_with("<sub")) position = BaselinePosition::subscript;
            if (tag == "</sup" || tag == "</sub") position = BaselinePosition::normal;
            if (has_marks && tag.starts_with("<li"))
                place = std::min(words.find_first_of(white, words.find_first_not_of(white, place)), words.size());
            at = end_of_tag(html, at);
            continue;
        }
        const auto shown = shown_character(html, at);
        if (!shown) return {};
        if (is_white_space(*shown)) continue;
        std::size_t start = place;
        char32_t typed = ' ';
        while (place != words.size() && is_white_space(typed)) {
            start = place;
            typed = next_character(words, place);
        }
        if (typed != *shown) return {};
        if (position == BaselinePosition::normal) continue;
        if (pieces.empty() || pieces.back().end != start || pieces.back().position != position)
            pieces.push_back({start, start, position});
        pieces.back().end = place;
    }
    return pieces;
}

}  // namespace

std::string pasted_words() {
    const std::string words = gui::clipboard().text();
    std::string html = gui::clipboard().read("text/html").value_or("");
    while (html.ends_with('\0')) html.pop_back();  // as word processors end it
    if (!html.contains("<su")) return words;
    std::vector<Piece> pieces = raised_pieces(words, html, false);
    if (pieces.empty()) pieces = raised_pieces(words, html, true);  // from word processors
    std::string pasted;
    std::size_t at = 0;
    for (const Piece& piece : pieces) {
        pasted.append(words, at, piece.start - at);
        pasted += in_raised_signs(std::string_view(words).substr(piece.start, piece.end - piece.start), piece.position);
        at = piece.end;
    }
    return pasted.append(words, at);
}
