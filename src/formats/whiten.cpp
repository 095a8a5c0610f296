#include "formats/whiten.h"

#include <map>

#include "document/assets.h"
#include "document/commands/appearance.h"
#include "document/commands/colors.h"
#include "document/paints.h"
#include "document/tree.h"
#include "pictures/decode.h"
#include "pictures/encode.h"

namespace {

class Whitening {
public:
    explicit Whitening(Document& document) : document_(document) {}

    void whiten(Node& mask) {
        map_colors(mask, [](const Color& color) { return Color{1, 1, 1, color.a}; });
        // What masks within it hold counts by its colors.
        edit_tree(mask, [&](Node& node) {
            visit_paints(node, [&](Paint& paint) {
                if (auto* pattern = std::get_if<PatternPaint>(&paint)) pattern->pattern = whitened(pattern->pattern);
            });
            whiten_picture(node);
        });
    }

private:
    void whiten_picture(Node& node) {
        const std::string* key = shown_asset(node);
        const auto asset = key ? document_.assets->find(*key) : document_.assets->end();
        if (asset == document_.assets->end()) return;
        auto picture = decode_image(*asset->second->data);
        if (!picture) return;
        for (std::size_t i = 0; i != picture->rgba.size(); ++i)
            if (i % 4 != 3) picture->rgba[i] = 255;
        if (auto png = encode_png(*picture))
            std::get<ImageObject>(node.kind).source =
                EmbeddedSource{add_asset(document_, "image/png", std::move(*png))};
    }

    // Each pattern once, however many objects and other patterns show it.
    Id whitened(Id pattern) {
        const auto [known, is_new] = white_.try_emplace(pattern, pattern);
        const PatternDef* found = is_new ? find_pattern(document_, pattern) : nullptr;
        if (!found) return known->second;
        PatternDef white = *found;
        white.children.edit_each([&](Node& part) { whiten(part); });
        white.id = document_.patterns.size() + 1;  // others may have joined meanwhile
        document_.patterns.push_back(std::move(white));
        return known->second = document_.patterns.back()->id;
    }

    Document& document_;
    std::map<Id, Id> white_;
};

}  // namespace

void whiten(Document& document, Node& mask) { Whitening(document).whiten(mask); }
