/*
 * Builds the state around a drawing, with seven global swatches that have no names.
 */
#include "document/state.h"

namespace {

std::vector<Swatch> default_swatches() {
    std::vector<Swatch> swatches;
    for (const std::uint32_t rgb : {0x1f1f24, 0xffffff, 0xf2711c, 0xf2b13a, 0x22a55a, 0x3b82f6, 0x8b5cf6}) {
        Swatch& swatch = swatches.emplace_back();
        swatch.color = rgb_color(rgb);
        swatch.global = true;
    }
    return swatches;
}

}  // namespace

// Each Shared is given a value here, because one made by default holds nothing and could not be
// read.
DocumentState::DocumentState(Document drawing)
    : drawing(std::move(drawing)),
      settings(DocumentSettings()),
      swatches(default_swatches()),
      styles(std::vector<GraphicStyle>()),
      text_styles(std::vector<TextStyle>()) {}
