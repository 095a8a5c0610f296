// The words that others have copied, as they are typed.
#pragma once

#include <string>

// Raised and lowered digits stay so: "10⁵", which is no 105. Programs tell of them in HTML only.
std::string pasted_words();
