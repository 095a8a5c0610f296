// One stream of a page's operations while it is read. For the page reader's own files.
#pragma once

#include "formats/pdf/page.h"

// What the codes of a few letters say together. In some scripts, they stand in another order than they are read, and
// some have no text of their own.
struct PdfPageReader::Spelling {
    std::string text;       // taken by the first of them
    std::size_t marks = 0;  // that are open within it, its own too
    bool misses_text = false;
    bool is_accent = false;  // alone, without its letter
};

// A piece of a text that waits for letters which are drawn behind it, but stand anywhere in it.
struct PdfPageReader::Held {
    PdfWords words;
    const PdfFont* font = nullptr;
    State state{};
    Transform text{};
};

struct PdfPageReader::Run {
    PdfLexer lexer;
    std::shared_ptr<const PdfDictionary> resources;
    State state;
    int depth = 0;     // of forms within one another
    Transform home{};  // the matrix at its start, where patterns lie

    std::vector<PdfObject> operands{};
    std::vector<State> saved{};
    std::size_t not_saved = 0;  // as there were too many
    bool keeps_ink = false;     // of the text, for letters that have no colors of their own
    std::vector<bool> marks{};  // of marked content: whether it is hidden
    std::optional<Spelling> spelling{};
    Path path{};
    bool path_open = false;
    Point at{};
    std::optional<FillRule> pending_clip{};
    Transform text{}, text_line{};
    bool is_text = false;              // between BT and ET
    std::vector<std::size_t> texts{};  // since the last BT
    bool has_hebrew = false;           // or Arabic in them
    std::optional<Path> text_clip{};   // the letters that clip what comes behind them
    std::optional<bool> draws_letters{};
    std::vector<Held> held{};
};

// Whether a clip path can't hide anything of what lies there.
bool covers_all(const Path& clip, const Rect& reach);
