// Masks that hide by their opacity alone, whatever their colors are.
#pragma once

#include <map>
#include <string>

#include "document/node.h"

// What masks showed before, and what is white in its place.
struct Whitened {
    std::map<Id, Id> patterns;
    std::map<std::string, std::string> pictures;
};

// The document has the patterns and pictures of the mask, and takes white ones.
void whiten(Document& document, Node& mask, Whitened& known);
