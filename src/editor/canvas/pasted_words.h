// The words that others have copied, as they are typed.
#pragma once

#include <string>

// Raised and lowered digits stay so: "10⁵", which is no 105. So do the signs of fonts that show them for letters, as
// the "μ" for an "m" in Symbol. Programs tell of both in HTML only.
std::string pasted_words();
