// Live effects become plain objects, for whoever draws or writes a drawing.
#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <unordered_map>
#include <vector>

#include "base/progress.h"
#include "document/node.h"

inline constexpr double most_effect_pixels = 64e6;  // of all pictures that one drawing's effects make: 256 MB

struct ExpandOptions {
    double scale = 1;           // pixels to the point, of effects made of pixels
    double most_pixels = 24e6;  // in one of them
    bool shows_lines = false;   // people cut or change the outlines, so that none may overlap itself
    // When it is time to stop: objects whose turn has not come stay as they are, for the next pass. Each pass works out
    // one at least, so that the passes come to an end.
    std::optional<std::chrono::steady_clock::time_point> until = {};
    std::stop_token stop = {};  // nobody wants the result any more
};

// Remembers what each object became, for as long as the drawing has that very version of it. So an edit costs what it
// changed, and whoever compares two results finds all else shared.
class Expansion {
public:
    struct Result {
        Document drawing;      // shares with the source all that has no effects
        std::vector<Id> cut;   // objects that were to have more copies than there is room for
        bool complete = true;  // else some objects look as they did before, until another pass gets to them
    };
    Result of(const Document& drawing, const ExpandOptions& options);

private:
    class Pass;
    struct Made {
        Shared<Node> from, to;
        double scale, most_pixels;            // up to these, nothing would look better
        std::uint64_t copies, copies_left;    // that were made, and could have been
        std::int64_t outlines, drawing_time;  // that were spent
        std::vector<Id> cut;
        double pixels;       // of its pictures
        std::uint64_t pass;  // that used it last
    };
    std::unordered_map<const Node*, Made> made_;

    // What objects may show. With other ones, all effects begin anew.
    struct Definitions {
        List<Symbol> symbols;
        List<PatternDef> patterns;

        bool operator==(const Definitions&) const = default;
    };
    Definitions definitions_, expanded_definitions_;
    double definitions_scale_ = 0;
    std::unordered_map<Id, double> copy_scales_;  // by symbol, those that it is sharp at
    std::uint64_t pass_ = 0;
    Id last_id_ = 0;
};

// For one use.
Document expand_effects(const Document& document, const ExpandOptions& options);

// The room on the page that objects take with their strokes and all that their effects show.
std::optional<Rect> shown_bounds(const Document& document, std::span<const Id> ids, std::stop_token stop = {});

// For good: these objects become what their effects show, with pictures that are sharp in print.
void expand_objects(Document& document, std::span<const Id> ids, Progress& progress);
// Only the first effects of one object, as they show in the source. What it holds keeps its shadows and the like. New
// ids and pictures are the document's.
Node keep_first_effects(const Document& source, const Node& object, std::size_t count, Document& document);
