/*
 * Finds the action that a key press is bound to, and writes a binding's keys the way people read
 * them. bound_action goes through the bindings up to twice, first by the character typed and then
 * by the key pressed, and parses their text anew with parse_keys each time. shortcut_label takes
 * such a text apart by itself, with modifiers in any order and with prefixes that parse_keys
 * leaves in the key.
 */
#include "gui/core/keymap.h"

#include <algorithm>

#include "base/texts.h"
#include "text/characters.h"

namespace gui {

Key parse_keys(std::string_view keys) {
    Key key;
    // A modifier that is all that is left stays as the key, so the key is empty only for an empty
    // text.
    const auto take = [&](std::string_view modifier) {
        if (!keys.starts_with(modifier) || keys.size() == modifier.size()) return false;
        keys.remove_prefix(modifier.size());
        return true;
    };
    // Order matters: "shift-ctrl-z" would give shift and a key called "ctrl-z".
    key.ctrl = take("ctrl-");
    key.alt = take("alt-");
    key.shift = take("shift-");
    key.key = keys;
    return key;
}

// "+", "/" and "1" name the character, whether or not the keyboard has it behind shift.
static bool names_character(const Key& wanted, const Key& pressed) {
    // Letters are left to names_key, which compares shift. Here the shift of the press is ignored.
    return !wanted.shift && wanted.key == pressed.character && wanted.key.size() == 1 && !std::isalpha(wanted.key[0]);
}
static bool names_key(const Key& wanted, const Key& pressed) {
    return wanted.key == pressed.key && wanted.shift == pressed.shift;
}

static const AnyAction* find_bound(std::span<const KeyBinding> bindings, const Key& key,
                                   std::span<const std::string_view> contexts, bool (*names)(const Key&, const Key&)) {
    const AnyAction* best = nullptr;
    std::size_t best_depth = 0;
    for (const KeyBinding& binding : bindings) {
        const Key wanted = parse_keys(binding.keys);
        if (wanted.ctrl != key.ctrl || wanted.alt != key.alt || key.meta || !names(wanted, key)) continue;
        std::size_t depth = 0;
        if (!binding.context.empty()) {
            const auto found = std::ranges::find(contexts.rbegin(), contexts.rend(), binding.context);
            if (found == contexts.rend()) continue;
            // Counted from the root: in {"Editor", "Canvas"}, Editor is 1 and Canvas 2. A binding
            // without a context stays at 0 and gives way to both.
            depth = static_cast<std::size_t>(contexts.rend() - found);
        }
        // Equal depth goes on, so the later binding wins.
        if (best && depth < best_depth) continue;
        best = &binding.action;
        best_depth = depth;
    }
    return best;
}

const AnyAction* bound_action(std::span<const KeyBinding> bindings, const Key& key,
                              std::span<const std::string_view> contexts) {
    // The Czech 1 gives a plus, which zooms.
    const AnyAction* found = find_bound(bindings, key, contexts, names_character);
    // A match by character wins even over one by key in a deeper context.
    return found ? found : find_bound(bindings, key, contexts, names_key);
}

std::string shortcut_label(std::string_view keys) {
    using Named = std::pair<std::string_view, Tr>;
    static constexpr Named modifiers[] = {
        {"ctrl-", tr("Ctrl", "key")},
        {"secondary-", tr("Ctrl", "key")},
        {"alt-", {"Alt"}},
        {"shift-", tr("Shift", "key")},
        {"cmd-", {"Win"}}};
    static constexpr Named named[] = {
        {"up", {"↑"}},
        {"down", {"↓"}},
        {"left", {"←"}},
        {"right", {"→"}},
        {"tab", {"Tab"}},
        {"backspace", tr("Backspace", "key")},
        {"enter", tr("Enter", "key")},
        {"space", tr("Space", "key")},
        {"escape", tr("Esc", "key")},
        {"delete", tr("Del", "key")}};
    // The last dash parts the key, unless the key is the dash: "ctrl--".
    const bool is_dash = keys == "-" || keys.ends_with("--");
    // Without a dash, rfind gives npos, and adding 1 wraps to 0: all of it is the key.
    const std::size_t start = is_dash ? keys.size() - 1 : keys.rfind('-') + 1;
    // The dash in front lets each modifier be found as a whole word, wherever it stands.
    const std::string held = '-' + std::string(keys.substr(0, start));
    const std::string_view key = keys.substr(start);

    std::string label;
    for (const auto& [name, shown] : modifiers) {
        const std::string part = std::string(shown) + '+';
        // "ctrl-" and "secondary-" look the same, so a text with both shows one Ctrl.
        if (held.find('-' + std::string(name)) != held.npos && !label.ends_with(part)) label += part;
    }
    const auto known = std::ranges::find(named, key, &Named::first);
    return label + (known == std::end(named) ? upper_case(key) : std::string(known->second));
}

}  // namespace gui
