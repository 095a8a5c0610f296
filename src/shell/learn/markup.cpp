#include "shell/learn/markup.h"

#include "base/version.h"
#include "gui/core/action.h"
#include "ui/colors.h"

MarkedText read_marked(std::string_view raw) {
    constexpr std::string_view key = "{key:", app = "{app}", narrow_space = "\u202f";  // keeps a key cap in one piece
    MarkedText marked;
    const auto add = [&](std::string_view text, bool is_key) {
        const std::size_t from = marked.text.size();
        marked.text += text;
        marked.marks.push_back({from, marked.text.size(), is_key});
    };
    while (!raw.empty()) {
        const bool is_name = raw[0] == '[', is_key = raw.starts_with(key);
        const std::size_t end = is_name ? raw.find(']') : is_key ? raw.find('}') : raw.npos;
        if (end != raw.npos) {
            const std::string_view inside = raw.substr(is_name ? 1 : key.size(), end - (is_name ? 1 : key.size()));
            add(is_name ? std::string(inside)
                        : std::string(narrow_space) + gui::shortcut_label(inside) + std::string(narrow_space),
                is_key);
            raw.remove_prefix(end + 1);
        } else if (raw.starts_with(app)) {
            marked.text += app_name;
            raw.remove_prefix(app.size());
        } else {
            marked.text += raw[0];
            raw.remove_prefix(1);
        }
    }
    return marked;
}

gui::El marked_text(std::string_view raw) {
    const MarkedText marked = read_marked(raw);
    std::vector<gui::TextMark> looks;
    for (const MarkedText::Mark& mark : marked.marks) {
        gui::TextMark look{.from = mark.from, .to = mark.to, .weight = std::uint16_t(mark.is_key ? 500 : 600)};
        if (mark.is_key) look.background = colors().inset;
        looks.push_back(look);
    }
    return gui::text(marked.text, std::move(looks));
}
