// Copied objects on the clipboard, with the pictures, symbols, patterns and text styles that they use.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "document/state.h"

struct Clip {
    std::uint32_t format = 1;
    Nodes nodes;
    Assets assets;
    List<Symbol> symbols;
    List<PatternDef> patterns;
    std::vector<TextStyle> text_styles;

    bool operator==(const Clip&) const = default;
    static const json::Record& record();
};

// Other programs' texts fail. The payload may nest as deep as a drawing.
json::Result<Clip> read_clipboard_payload(std::string_view bytes);
