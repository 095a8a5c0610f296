// SHA-256 of bytes that come in pieces. For bytes at hand there is sha256() in base/hash.h.
#pragma once

#include <memory>

#include "base/hash.h"

class Sha256 {
public:
    Sha256();
    void add(std::string_view bytes);
    Hash finish();  // once

private:
    std::shared_ptr<void> state_;
};
