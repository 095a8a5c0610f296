// Which action a key press means.
#pragma once

#include <span>
#include <string_view>

#include "gui/core/action.h"
#include "gui/core/event.h"

namespace gui {

// "ctrl-shift-]" as a key press.
Key parse_keys(std::string_view keys);
// `contexts`: the key contexts around the focus, from the root inwards. Null where no binding matches.
const AnyAction* bound_action(std::span<const KeyBinding> bindings, const Key& key,
                              std::span<const std::string_view> contexts);

}  // namespace gui
