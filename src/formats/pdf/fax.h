// Pages as fax machines pack them, in black and white.
#pragma once

#include "base/result.h"
#include "pictures/decode.h"

struct FaxForm {
    int k = 0;                     // below 0: each row is told by the one above, 0: by itself, else some rows are
    bool has_whole_bytes = false;  // in each row
};
Result<DecodedImage> decode_fax(std::string_view data, std::uint32_t width, std::uint32_t height, const FaxForm& form);
