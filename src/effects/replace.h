// Objects of a drawing become others in their places, however long that takes.
#pragma once

#include <functional>

#include "base/progress.h"
#include "document/tree.h"

// What an object becomes; none: it stays. The data of new pictures go into the other drawing.
using Remake = std::function<std::optional<Node>(const Found& object, Document& data)>;
void replace_objects(Document& document, std::span<const Id> ids, Progress& progress, const Remake& remake);
