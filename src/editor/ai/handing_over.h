// Tools that end later: others do the work, or the person has to choose something first.
#pragma once

#include "editor/ai/tool.h"

struct ExportArgs {
    std::string format;
    std::optional<json::Size> artboard;
    bool all_artboards = false;
    std::optional<double> scale;

    static const json::Record& record();
};
ToolOutcome export_drawing(Editor& editor, const ExportArgs& args);

struct TraceArgs {
    std::optional<Id> id;
    std::string preset;
    std::optional<std::uint32_t> colours;
    std::optional<double> detail;
    bool keep_picture = false;

    static const json::Record& record();
};
ToolOutcome trace(Editor& editor, const TraceArgs& args);
