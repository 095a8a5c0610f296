// When the program last heard whether there is a newer version: `update-check.json`.
#pragma once

#include "json/record.h"

struct UpdateCheck {
    std::uint64_t last_check = 0;  // seconds since 1970

    static const json::Record& record();
};
