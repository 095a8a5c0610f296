#include "document/clip.h"

const json::Record& Clip::record() {
    static constexpr json::Member members[] = {
        json::required<&Clip::format>("vector-suite-clipboard"),
        json::required<&Clip::nodes>("nodes"),
        json::required<&Clip::assets>("assets"),
        json::sparse<&Clip::symbols>("symbols"),
        json::sparse<&Clip::patterns>("patterns"),
        json::sparse<&Clip::text_styles>("textStyles")};
    static constexpr json::Record record{"struct Clip", members};
    return record;
}

json::Result<Clip> read_clipboard_payload(std::string_view bytes) { return json::read<Clip>(bytes, json::drawing); }
