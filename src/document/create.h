// New drawings, and what every new drawing and layer starts with.
#pragma once

#include <span>

#include "document/state.h"

// One artboard of 612 × 792 points and one empty layer.
Document new_default_document();
// For a person to draw in: the artboard has this name and size.
DocumentState new_named_document(std::string name, double width, double height, LengthUnit units);

// On top of the layer, or of the last one when there are fewer. Gives the object's id.
Id add_to_layer(Document& document, std::size_t layer, Node node);
// As many as the drawing has room for.
void add_swatch_group(DocumentState& state, const std::string& group, std::span<const Color> colors);

// A drawing of one object alone, as it looks in its own coordinates without its effects.
Document document_for_node(const Document& source, const Node& node);
