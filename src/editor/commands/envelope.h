// Objects bent into the outline of a shape, and set free again.
#pragma once

#include <optional>

#include "base/result.h"
#include "base/texts.h"

struct Document;
struct Edit;
struct Node;

// Why a part of the object would stay behind, flat, where all else bends. Looks into symbols as well.
std::optional<Tr> why_not_bent(const Document& drawing, const Node& node);

// The topmost selected object gives the outline, and is kept in the bend.
Result<void> bend_into_top_shape(Edit& e);
void release_bent_shape(Edit& e);
