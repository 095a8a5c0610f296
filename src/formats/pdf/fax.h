// Pages as fax machines pack them, in black and white.
#pragma once

#include <cstdint>
#include <string>

#include "base/result.h"

struct FaxForm {
    int k = 0;                     // below 0: each row is told by the one above, 0: by itself, else some rows are
    bool has_whole_bytes = false;  // in each row
};
// Eight pixels a byte, black ones set; each row begins with a byte of its own.
Result<std::string> decode_fax(std::string_view data, std::uint32_t width, std::uint32_t height, const FaxForm& form);
