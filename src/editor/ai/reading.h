// Tools that look at the open documents, or select.
#pragma once

#include "editor/ai/tool.h"

struct NoArgs {
    static const json::Record& record();
};
ToolOutcome app_status(Editor& editor, const NoArgs&);
ToolOutcome list_artboards(Editor& editor, const NoArgs&);
ToolOutcome list_layers(Editor& editor, const NoArgs&);
ToolOutcome list_symbols(Editor& editor, const NoArgs&);

struct ListObjectsArgs {
    std::optional<json::Size> layer;

    static const json::Record& record();
};
ToolOutcome list_objects(Editor& editor, const ListObjectsArgs& args);

struct SelectArgs {
    std::vector<Id> ids;

    static const json::Record& record();
};
ToolOutcome select_objects(Editor& editor, const SelectArgs& args);
