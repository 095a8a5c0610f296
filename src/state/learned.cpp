/*
 * Turns the set of ids into a JSON list and back; an id listed twice counts once, and a list
 * followed by more text is refused.
 */
#include "state/learned.h"

#include "json/values.h"

Learned read_learned(std::string_view text) {
    json::Reader in(text);
    std::vector<std::string> ids;
    if (!read(in, ids) || !in.end()) return {};
    return {ids.begin(), ids.end()};
}

std::string write_learned(const Learned& ids) {
    std::string text;
    json::Writer out(text, json::pretty);
    json::write_list(out, ids);
    return text;
}
