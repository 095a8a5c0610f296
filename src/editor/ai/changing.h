// Tools that change objects.
#pragma once

#include "editor/ai/tool.h"

struct StyleArgs {
    std::optional<std::vector<Id>> ids;
    std::optional<std::string> fill, stroke;
    std::optional<double> stroke_width, opacity;

    static const json::Record& record();
};
ToolOutcome set_style(Editor& editor, const StyleArgs& args);

struct AlignArgs {
    std::optional<std::vector<Id>> ids;
    std::string edge;
    std::optional<std::string> to;

    static const json::Record& record();
};
ToolOutcome align_objects(Editor& editor, const AlignArgs& args);

struct CombineArgs {
    std::optional<std::vector<Id>> ids;
    std::string operation;

    static const json::Record& record();
};
ToolOutcome combine_shapes(Editor& editor, const CombineArgs& args);

struct EffectArgs {
    std::optional<std::vector<Id>> ids;
    std::string effect;
    std::optional<double> amount;
    std::optional<std::string> color, style;

    static const json::Record& record();
};
ToolOutcome add_effect(Editor& editor, const EffectArgs& args);

struct IdsArgs {
    std::optional<std::vector<Id>> ids;

    static const json::Record& record();
};
ToolOutcome remove_effects(Editor& editor, const IdsArgs& args);
