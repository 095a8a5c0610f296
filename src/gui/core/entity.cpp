#include "gui/core/entity.h"

#include "gui/core/event_loop.h"

namespace gui {

namespace {
// Where living objects are. A slot is used again under a new generation, so that old handles find nothing.
struct Slot {
    Object* object = nullptr;
    std::uint32_t generation = 1;
};
std::vector<Slot>& slots() {
    static std::vector<Slot> all;
    return all;
}
std::vector<std::uint32_t>& free_slots() {
    static std::vector<std::uint32_t> all;
    return all;
}
}  // namespace

Object::Object() {
    if (free_slots().empty()) {
        slot_ = static_cast<std::uint32_t>(slots().size());
        slots().emplace_back();
    } else {
        slot_ = free_slots().back();
        free_slots().pop_back();
    }
    slots()[slot_].object = this;
    generation_ = slots()[slot_].generation;
}

Object::~Object() {
    slots()[slot_].object = nullptr;
    ++slots()[slot_].generation;
    free_slots().push_back(slot_);
    for (const Watcher& watcher : watchers_)
        if (const auto callback = watcher.callback.lock()) callback->itself.reset();
}

Object* object_at(std::uint32_t slot, std::uint32_t generation) {
    if (slot >= slots().size() || slots()[slot].generation != generation) return nullptr;
    return slots()[slot].object;
}

Subscription watch(Object& object, TypeId event, Fn<void(const void*)> f) {
    std::erase_if(object.watchers_, [](const Object::Watcher& watcher) { return watcher.callback.expired(); });
    auto callback = std::make_shared<Subscription::Callback>(std::move(f));
    object.watchers_.push_back({event, callback});
    return Subscription(std::move(callback));
}

std::vector<std::weak_ptr<Subscription::Callback>> Object::watchers_of(TypeId event) const {
    std::vector<std::weak_ptr<Subscription::Callback>> found;
    for (const Watcher& watcher : watchers_)
        if (watcher.event == event) found.push_back(watcher.callback);
    return found;
}

void Object::notify() {
    if (!notified_) event_loop().notified({slot_, generation_});
    notified_ = true;
}

void Object::emit(TypeId event, std::shared_ptr<const void> value) {
    // Found now, so that an entity may say its last word and go.
    for (auto& watcher : watchers_of(event))
        defer([watcher = std::move(watcher), value] {
            if (const auto callback = watcher.lock()) callback->run(value.get());
        });
}

void* detail::global(TypeId type) { return event_loop().global(type).value.get(); }

void detail::set_global(TypeId type, std::shared_ptr<void> value) {
    EventLoop::Global& global = event_loop().global(type);
    global.value = std::move(value);
    if (!global.changed) global.changed = make<Object>();
    global.changed->notify();
}

Subscription detail::observe_global(TypeId type, Fn<void(const void*)> f) {
    EventLoop::Global& global = event_loop().global(type);
    if (!global.changed) global.changed = make<Object>();
    return watch(*global.changed, nullptr, std::move(f));
}

}  // namespace gui
