// The effects of one object. Each kind is one function that changes what the object has become so far.
#pragma once

#include <limits>
#include <optional>

#include "effects/expand.h"
#include "effects/outlines.h"
#include "geometry/combine_work.h"

inline constexpr std::int64_t point_work = 1000;

// Shared by everything that is expanded in one pass.
struct ExpandContext {
    const Document& source;  // has the symbols, patterns and pictures that objects show
    ExpandOptions options;
    Id last_id;                         // new objects take the following ones
    std::uint64_t copies_left = 50000;  // so that a small drawing cannot ask for endless ones
    // For outlines that effects change or combine, so that one effect after the other cannot ask for endless ones
    // either. Each point costs `point_work`.
    CombineWork outlines{2'000'000 * point_work};
    CombineWork joined_sides = {};  // of their own: sides that stay apart are better than none for later objects
    double pixels_left = most_effect_pixels;
    std::int64_t drawing_time_left = 10'000'000'000;  // in nanoseconds: for what effects draw, and for copies
    std::vector<Id> cut;

    double scale = 1;  // pixels to the point, in the coordinates of the object that is at work

    // Up to this scale and size, working the effects out again would look no better.
    struct Limits {
        double scale = std::numeric_limits<double>::infinity();
        double most_pixels = std::numeric_limits<double>::infinity();
    } good_to;
    std::vector<std::shared_ptr<const raster::Picture>> pictures;  // that were made
};

struct EffectWork {
    Node object;
    Nodes below, above;  // drawn under and over it
};

// The object without its effects, as they make it look. None when no effect is on.
std::optional<Node> apply_effects(const Node& node, ExpandContext& context);

// pixels.cpp
void apply(const ShadowEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const BlurEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const OuterGlowEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const InnerGlowEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const FeatherEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const PixelateEffect& effect, EffectWork& work, ExpandContext& context);
// outlines.cpp
void apply(const RoundCornersEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const RoughenEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const ZigZagEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const PuckerBloatEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const OffsetEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const CompoundEffect& effect, EffectWork& work, ExpandContext& context);
// bend.cpp
void apply(const WarpEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const EnvelopeEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const Turn3dEffect& effect, EffectWork& work, ExpandContext& context);
// copies.cpp
void apply(const TransformEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const RepeatEffect& effect, EffectWork& work, ExpandContext& context);
void apply(const ExtrudeEffect& effect, EffectWork& work, ExpandContext& context);
// blend.cpp
void apply(const BlendEffect& effect, EffectWork& work, ExpandContext& context);
// brush.cpp
void apply(const BrushEffect& effect, EffectWork& work, ExpandContext& context);

// As many copies as there is room and time for; an object that holds others counts for all of them. The owner is told
// when some are left out.
std::uint64_t take_copies(std::uint64_t wanted, const Node& object, Id owner, ExpandContext& context);
std::uint64_t copies_in_time(std::uint64_t wanted, Node object, ExpandContext& context);

// Like the function in outlines.h, as far as there is room: each outline costs the points that it has afterwards, some
// times over where they take long.
void change_outlines(EffectWork& work, ExpandContext& context, const OutlineChange& change, std::int64_t cost = 1,
                     const OutlineChange& windows = {}, const PaintChange& paints = {});

// The outlines of an object and of all that shows in it, where its parent sees them.
Path collect_outlines(const Node& node);
