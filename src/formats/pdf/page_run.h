// One stream of a page's operations while it is read. For the page reader's own files.
#pragma once

#include "formats/pdf/page.h"

struct PdfPageReader::Run {
    PdfLexer lexer;
    std::shared_ptr<const PdfDictionary> resources;
    State state;
    int depth = 0;     // of forms within one another
    Transform home{};  // the matrix at its start, where patterns lie

    std::vector<PdfObject> operands{};
    std::vector<State> saved{};
    std::size_t not_saved = 0;  // as there were too many
    std::vector<bool> marks{};  // of marked content: whether it is hidden
    Path path{};
    bool path_open = false;
    Point at{};
    std::optional<FillRule> pending_clip{};
    Transform text{}, text_line{};
    std::optional<Path> text_clip{};  // the letters that clip what comes behind them
};

// Whether a clip path can't hide anything of what lies there.
bool covers_all(const Path& clip, const Rect& reach);
