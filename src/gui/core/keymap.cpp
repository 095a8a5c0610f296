#include "gui/core/keymap.h"

#include <algorithm>
#include <cassert>

#include "gui/core/application.h"

namespace gui {

Key parse_keys(std::string_view keys) {
    Key key;
    const auto take = [&](std::string_view modifier) {
        if (!keys.starts_with(modifier) || keys.size() == modifier.size()) return false;
        keys.remove_prefix(modifier.size());
        return true;
    };
    key.ctrl = take("ctrl-");
    key.alt = take("alt-");
    key.shift = take("shift-");
    key.key = keys;
    return key;
}

static bool matches(const Key& wanted, const Key& pressed) {
    if (wanted.ctrl != pressed.ctrl || wanted.alt != pressed.alt || pressed.meta) return false;
    if (wanted.key == pressed.key) return wanted.shift == pressed.shift;
    // "+" and "/" name the character, whether or not the keyboard has it behind shift.
    return !wanted.shift && wanted.key == pressed.character && wanted.key.size() == 1 && !std::isalnum(wanted.key[0]);
}

const AnyAction* bound_action(std::span<const KeyBinding> bindings, const Key& key,
                              std::span<const std::string_view> contexts) {
    const AnyAction* best = nullptr;
    std::size_t best_depth = 0;
    for (const KeyBinding& binding : bindings) {
        if (!matches(parse_keys(binding.keys), key)) continue;
        std::size_t depth = 0;
        if (!binding.context.empty()) {
            const auto found = std::ranges::find(contexts.rbegin(), contexts.rend(), binding.context);
            if (found == contexts.rend()) continue;
            depth = static_cast<std::size_t>(contexts.rend() - found);
        }
        if (!best || depth >= best_depth) best = &binding.action, best_depth = depth;
    }
    return best;
}

void bind_keys(std::vector<KeyBinding> bindings) {
    for (KeyBinding& binding : bindings) {
        assert(!binding.keys.empty() && binding.action);
        app().keys.push_back(std::move(binding));
    }
}

std::string keys_of(const AnyAction& action) {
    const auto found = std::ranges::find(app().keys, action, &KeyBinding::action);
    return found == app().keys.end() ? "" : found->keys;
}

}  // namespace gui
