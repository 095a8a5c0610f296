#include "formats/whiten.h"

#include "document/assets.h"
#include "document/commands/appearance.h"
#include "document/commands/colors.h"
#include "document/paints.h"
#include "document/tree.h"
#include "pictures/decode.h"
#include "pictures/encode.h"

void whiten(Document& document, Node& mask) {
    map_colors(mask, [](const Color& color) { return Color{1, 1, 1, color.a}; });
    edit_tree(mask, [&](Node& node) {
        visit_paints(node, [&](Paint& paint) {
            auto* pattern = std::get_if<PatternPaint>(&paint);
            const PatternDef* found = pattern ? find_pattern(document, pattern->pattern) : nullptr;
            if (!found) return;
            PatternDef white = *found;
            white.id = document.patterns.size() + 1;
            white.children.edit_each([&](Node& part) { whiten(document, part); });
            pattern->pattern = white.id;
            document.patterns.push_back(std::move(white));
        });
    });
    edit_all(mask, [&](Node& node) {
        const std::string* key = shown_asset(node);
        const auto asset = key ? document.assets->find(*key) : document.assets->end();
        if (asset == document.assets->end()) return;
        auto picture = decode_image(*asset->second->data);
        if (!picture) return;
        for (std::size_t i = 0; i != picture->rgba.size(); ++i)
            if (i % 4 != 3) picture->rgba[i] = 255;
        if (auto png = encode_png(*picture))
            std::get<ImageObject>(node.kind).source = EmbeddedSource{add_asset(document, "image/png", std::move(*png))};
    });
}
