// The effects of one object. Each kind is one function that changes what the object has become so far.
#pragma once

#include <optional>

#include "document/effects/effects.h"
#include "effects/expand.h"

// Shared by everything that is expanded in one pass.
struct ExpandContext {
    const Document& source;  // has the symbols, patterns and pictures that objects show
    ExpandOptions options;
    Id last_id;                         // new objects take the following ones
    std::uint64_t copies_left = 50000;  // so that a small drawing cannot ask for endless ones
    Assets new_assets;
    std::vector<Id> cut;
};

struct EffectWork {
    Node object;
    Nodes below, above;  // drawn under and over it
};

// The object without its effects, as they make it look. None when no effect is on.
std::optional<Node> apply_effects(const Node& node, ExpandContext& context);

// Kinds of effects that have files of their own.
void apply(const BlendEffect& effect, EffectWork& work, ExpandContext& context);

// The outlines of an object and of all that it holds, where its parent sees them.
Path collect_outlines(const Node& node);
// Of the object, or of the topmost one in it that has any.
std::optional<Appearance> first_appearance(const Node& node);
