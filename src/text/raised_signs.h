// Where a text can have no style, raised and lowered digits are signs of their own: "10⁵" in place of "105".
#pragma once

#include <string>
#include <string_view>

#include "text/style.h"

// Words of which a letter has no such sign stay as they are.
std::string in_raised_signs(std::string_view words, BaselinePosition position);
