#include "editor/inspector/text_styles.h"

#include "document/tree.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "gui/kit/menu.h"

using namespace gui;

namespace {

// The paragraph that the section shows.
struct Source {
    Id text = 0;
    std::size_t paragraph = 0;

    const Paragraph* in(const Document& drawing) const {
        const auto found = find_node(drawing, text);
        const auto* object = found ? std::get_if<TextObject>(&found->node->kind) : nullptr;
        return object && paragraph < object->paragraphs.size() ? &object->paragraphs[paragraph] : nullptr;
    }
    std::optional<Paragraph> on_page(const Document& drawing, bool is_paragraph) const {
        if (!in(drawing)) return {};
        const Found found = *find_node(drawing, text);
        return text_on_page(std::get<TextObject>(found.node->kind), found.world, is_paragraph).paragraphs[paragraph];
    }
};

// Its first characters may follow a style of their own.
std::string style_of(const Paragraph* paragraph) {
    if (!paragraph) return {};
    if (!paragraph->runs.empty() && paragraph->runs[0].style.named) return *paragraph->runs[0].style.named;
    return paragraph->style.named.value_or("");
}

void use_style(Editor& editor, const std::string& id) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const TextTarget target = text_target(editor);
        apply_text_style(e.state, target.texts, target.typed, id);
    });
}

void add_style(Editor& editor, Source source, bool is_paragraph) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const auto like = source.on_page(e.drawing(), is_paragraph);
        const auto id = like ? new_text_style(e.state, *like, is_paragraph) : std::nullopt;
        const TextTarget target = text_target(editor);
        if (id) apply_text_style(e.state, target.texts, target.typed, *id);
    });
}

void update_style(Editor& editor, Source source, const std::string& id) {
    edit(editor, tr("Text style", "named"), [&](Edit& e) {
        const auto style = find_text_style(*e.state.text_styles, id);
        const auto like = style ? source.on_page(e.drawing(), style->is_paragraph) : std::nullopt;
        if (like) redefine_text_style(e.state, id, *like);
    });
}

void fill_style_menu(Editor& editor, Source source, Menu& menu) {
    const DocumentState* state = editor.shown();
    if (!state) return;
    const std::string current = style_of(source.in(state->drawing));
    menu.max_height = 420;
    for (const bool is_paragraph : {true, false}) {
        menu.heading(is_paragraph ? tr("Paragraph styles") : tr("Character styles"));
        for (const TextStyle& style : builtin_text_styles(*state->text_styles))
            if (style.is_paragraph == is_paragraph)
                menu.item(style.name, on(editor, use_style, style.id)).checked(style.id == current);
    }
    menu.separator();
    menu.item(tr("New paragraph style from this text"), on(editor, add_style, source, true));
    menu.item(tr("New character style from this text"), on(editor, add_style, source, false));
    if (!current.empty())
        menu.item(tr("Update the style to match this text"), on(editor, update_style, source, current));
}

}  // namespace

El text_style_row(Editor& editor, const Node& text, const ShownText& shown) {
    const Source source{text.id, shown.paragraph};
    const DocumentState& state = *editor.shown();
    const auto style = find_text_style(*state.text_styles, style_of(source.in(state.drawing)));
    return wide_row(
        tr("Style"),
        MenuButton{.id = "text-style",
                   .label = style ? Text(style->name) : Text(tr("No style")),
                   .trailing_icon = {"chevrons-up-down"},
                   .menu = on(editor, fill_style_menu, source)});
}
