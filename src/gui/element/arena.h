// The memory of one frame: elements, their texts and their listeners, all released at once.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>
#include <type_traits>
#include <vector>

namespace gui {

class Arena {
public:
    Arena() = default;
    Arena(const Arena&) = delete;
    ~Arena() { clear(); }

    void* allocate(std::size_t size, std::size_t alignment);
    std::string_view copy(std::string_view text);
    template <class T, class... Args>
    T* make(Args&&... args) {
        T* made = new (allocate(sizeof(T), alignof(T))) T{std::forward<Args>(args)...};
        if constexpr (!std::is_trivially_destructible_v<T>)
            last_ = new (allocate(sizeof(Owned), alignof(Owned)))
                Owned{[](void* object) { static_cast<T*>(object)->~T(); }, made, last_};
        return made;
    }
    void clear();

private:
    struct Chunk {
        std::unique_ptr<std::byte[]> bytes;
        std::size_t size;
    };
    struct Owned {
        void (*destroy)(void*);
        void* object;
        Owned* before;
    };
    std::vector<Chunk> chunks_;
    std::size_t chunk_ = 0, used_ = 0;
    Owned* last_ = nullptr;
};

// Of the frame that is being built. Elements can be made only then.
Arena& frame_arena();

}  // namespace gui
