#include "editor/inspector/text_styles.h"

#include <fmt/format.h>

#include <map>

#include "document/text/text_edit.h"
#include "document/tree.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "gui/kit/menu.h"

using namespace gui;

namespace {

// The paragraph that the section shows. Where some of its letters are selected, styles for characters mean these.
struct Source {
    Id text = 0;
    std::size_t paragraph = 0;
    std::optional<EditedRange> letters;
    std::string style;

    std::optional<Paragraph> on_page(const Document& drawing, bool is_paragraph) const {
        const auto found = find_node(drawing, text);
        const auto* object = found ? std::get_if<TextObject>(&found->node->kind) : nullptr;
        if (!object || paragraph >= object->paragraphs.size()) return {};
        TextObject seen = text_on_page(*object, found->world, is_paragraph);
        if (is_paragraph || !letters) return seen.paragraphs[paragraph];
        replace_range(seen, letters->end, std::string::npos, "");
        replace_range(seen, 0, letters->start, "");
        return seen.paragraphs[0];
    }
};

void use_style(Editor& editor, const std::string& id) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const TextTarget target = text_target(editor);
        apply_text_style(e.state, target.texts, target.typed, id);
    });
}

void add_style(Editor& editor, const Source& source, bool is_paragraph) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const auto like = source.on_page(e.drawing(), is_paragraph);
        const auto id = like ? new_text_style(e.state, *like, is_paragraph) : std::nullopt;
        const TextTarget target = text_target(editor);
        if (id) apply_text_style(e.state, target.texts, target.typed, *id);
    });
}

// Before the person turned to what is selected now.
const Document& drawing_before(const Editor& editor) {
    const History& history = editor.document()->history;
    std::size_t step = history.current;
    while (step != 0 && history.steps[step].selection_after == editor.selection()) --step;
    return history.steps[step].state.drawing;
}

void update_style(Editor& editor, const Source& source) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const auto style = find_text_style(*e.state.text_styles, source.style);
        const auto like = style ? source.on_page(e.drawing(), style->is_paragraph) : std::nullopt;
        if (!like) return;
        const auto before = source.on_page(drawing_before(editor), style->is_paragraph);
        const bool is_known = before && !before->runs.empty();
        redefine_text_style(e.state, source.style, *like, is_known ? before->runs[0].style.fill : std::nullopt);
    });
}

// Those that came along from other drawings may have names that are there already.
std::vector<TextStyle> listed_styles(const Editor& editor) {
    std::vector<TextStyle> styles = builtin_text_styles(*editor.shown()->text_styles);
    std::map<std::pair<bool, std::string>, int> names;
    for (TextStyle& style : styles)
        if (const int number = ++names[{style.is_paragraph, style.name}]; number > 1)
            style.name += fmt::format(" ({})", number);
    return styles;
}

void fill_style_menu(Editor& editor, const Source& source, Menu& menu) {
    if (!editor.shown()) return;
    const std::vector<TextStyle> styles = listed_styles(editor);
    menu.max_height = 420;
    for (const bool is_paragraph : {true, false}) {
        menu.heading(is_paragraph ? tr("Paragraph styles") : tr("Character styles"));
        for (const TextStyle& style : styles)
            if (style.is_paragraph == is_paragraph)
                menu.item(style.name, on(editor, use_style, style.id)).checked(style.id == source.style);
    }
    menu.separator();
    menu.item(tr("New paragraph style from this text"), on(editor, add_style, source, true));
    menu.item(tr("New character style from this text"), on(editor, add_style, source, false));
    if (!source.style.empty()) menu.item(tr("Update the style to match this text"), on(editor, update_style, source));
}

}  // namespace

El text_style_row(Editor& editor, const Node& text, const ShownText& shown) {
    const std::string named = shown.characters.named.value_or(shown.lines.named.value_or(""));
    const Source source{text.id, shown.paragraph, selected_letters(editor), named};
    const std::vector<TextStyle> styles = listed_styles(editor);
    const auto style = std::ranges::find(styles, named, &TextStyle::id);
    return wide_row(
        tr("Style"),
        MenuButton{.id = "text-style",
                   .label = style != styles.end() ? Text(style->name) : Text(tr("No style")),
                   .trailing_icon = {"chevrons-up-down"},
                   .menu = on(editor, fill_style_menu, source)});
}
