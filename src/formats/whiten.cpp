/*
 * Makes a mask count by opacity alone: its colors turn white and keep their alpha. Patterns and
 * pictures are not changed in place, so other users of them keep their colors; whiten adds white
 * copies to the document and points the mask at those. Whitened remembers which copy replaces
 * which original, and whiten and white_pattern call each other for patterns inside patterns.
 */
#include "formats/whiten.h"

#include "document/assets.h"
#include "document/commands/appearance.h"
#include "document/commands/colors.h"
#include "document/paints.h"
#include "document/tree.h"
#include "pictures/decode.h"
#include "pictures/encode.h"

static std::string white_picture(Document& document, const std::string& key) {
    const auto asset = document.assets->find(key);
    if (asset == document.assets->end()) return key;
    auto picture = decode_image(*asset->second->data);
    if (!picture) return key;
    for (std::size_t i = 0; i != picture->rgba.size(); ++i)
        if (i % 4 != 3) picture->rgba[i] = 255;
    auto png = encode_png(*picture);
    return png ? add_asset(document, "image/png", std::move(*png)) : key;
}

static Id white_pattern(Document& document, Id id, Whitened& known) {
    const PatternDef* found = find_pattern(document, id);
    if (!found) return id;
    PatternDef white = *found;
    white.children.edit_each([&](Node& part) { whiten(document, part, known); });
    // With 3 patterns at first and one added by the parts, size() is 4 and this one gets 5.
    white.id = document.patterns.size() + 1;  // others may have joined meanwhile
    document.patterns.push_back(std::move(white));
    return document.patterns.back()->id;
}

void whiten(Document& document, Node& mask, Whitened& known) {
    map_colors(mask, [](const Color& color) { return Color{1, 1, 1, color.a}; });
    // Masks within it count by their colors.
    edit_tree(mask, [&](Node& node) {
        visit_paints(node, [&](Paint& paint) {
            auto* pattern = std::get_if<PatternPaint>(&paint);
            if (!pattern) return;
            // The entry maps the pattern to itself until its copy exists, so a pattern that
            // contains itself finds it and the recursion ends. References into a map survive the
            // inserts made meanwhile.
            const auto [white, is_new] = known.patterns.try_emplace(pattern->pattern, pattern->pattern);
            if (is_new) white->second = white_pattern(document, pattern->pattern, known);
            pattern->pattern = white->second;
        });
        if (const std::string* key = shown_asset(node)) {
            const auto [white, is_new] = known.pictures.try_emplace(*key);
            if (is_new) white->second = white_picture(document, *key);
            std::get<ImageObject>(node.kind).source = EmbeddedSource{white->second};
        }
    });
}
