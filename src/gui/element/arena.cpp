/*
 * Hands out memory by moving an offset through a list of chunks; `clear` runs the pending
 * destructors, newest first, and rewinds to the first chunk, so that the next round reuses the
 * same memory.
 */
#include "gui/element/arena.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace gui {

void* Arena::allocate(std::size_t size, std::size_t alignment) {
    // Rounds up with a mask, so the alignment must be a power of two: 13 at alignment 8 becomes
    // 16.
    used_ = (used_ + alignment - 1) & ~(alignment - 1);
    while (chunk_ < chunks_.size() && used_ + size > chunks_[chunk_].size) {
        ++chunk_;
        used_ = 0;
    }
    if (chunk_ == chunks_.size()) {
        const std::size_t room = std::max<std::size_t>(size, 1 << 18);
        chunks_.push_back({std::make_unique_for_overwrite<std::byte[]>(room), room});
        used_ = 0;
    }
    void* found = chunks_[chunk_].bytes.get() + used_;
    used_ += size;
    return found;
}

std::string_view Arena::copy(std::string_view text) {
    if (text.empty()) return {};
    char* copied = static_cast<char*>(allocate(text.size(), 1));
    std::memcpy(copied, text.data(), text.size());
    return {copied, text.size()};
}

void Arena::clear() {
    // An object's destructor may not add to the arena, so that this ends.
    while (last_) {
        const Owned* owned = std::exchange(last_, last_->before);
        owned->destroy(owned->object);
    }
    chunk_ = used_ = 0;
}

}  // namespace gui
