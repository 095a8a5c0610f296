#include "document/movement.h"

#include <mutex>

#include "document/node.h"

struct LastMovement::Known {
    std::mutex mutex;
    std::shared_ptr<const Movement> last;
};

LastMovement::LastMovement() : known_(std::make_shared<Known>()) {}

void LastMovement::set(Movement movement) const {
    auto last = std::make_shared<const Movement>(std::move(movement));
    const std::lock_guard lock(known_->mutex);
    known_->last.swap(last);
}

std::shared_ptr<const Movement> LastMovement::get() const {
    const std::lock_guard lock(known_->mutex);
    return known_->last;
}

std::shared_ptr<const Movement> movement_between(const Document& before, const Document& after) {
    auto last = after.last_movement.get();
    if (!last || before.symbols != after.symbols) return nullptr;
    if (last->before == before.layers && last->after == after.layers) return last;
    const bool is_undone = last->after == before.layers && last->before == after.layers;
    return is_undone ? std::make_shared<Movement>(last->after, last->before, last->objects, -last->by) : nullptr;
}
