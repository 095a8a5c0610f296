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
    const bool is_all =
        last && last->after == after.layers && last->before == before.layers && before.symbols == after.symbols;
    return is_all ? last : nullptr;
}
