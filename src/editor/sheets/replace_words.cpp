// Puts other words in the place of some, in all texts of the drawing.
#include "document/text/text_edit.h"
#include "editor/actions.h"
#include "editor/commands/needs.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "editor/edit.h"
#include "gui/kit/input.h"
#include "gui/kit/theme.h"

using namespace gui;

namespace {

std::size_t count(const TextObject& text, std::string_view words) {
    const std::string all = plain_text(text);
    std::size_t found = 0;
    for (std::size_t at = 0; (at = all.find(words, at)) != all.npos; at += words.size()) ++found;
    return found;
}

void replace(TextObject& text, std::string_view words, std::string_view by) {
    const std::string all = plain_text(text);
    // From the end, so that the places before it stay where they are.
    for (std::size_t at = all.rfind(words); at != all.npos;
         at = at < words.size() ? all.npos : all.rfind(words, at - words.size()))
        replace_range(text, at, at + words.size(), by);
}

struct ReplaceWords final : Sheet {
    Entity<TextInput> words = make<TextInput>(), by = make<TextInput>();
    Subscription typing = subscribe<InputEvent>(words, bind(&ReplaceWords::notify));

    ReplaceWords() : Sheet(tr("Replace Words…"), tr("Replace")) {}

    // With how often the words stand there. Locked and hidden texts keep theirs.
    std::pair<std::vector<Id>, std::size_t> found(const Document& drawing) const {
        std::vector<Id> texts;
        std::size_t times = 0;
        if (words->text().empty()) return {};
        walk_nodes(drawing.layers, {}, [&](const Node& node, const Transform&) {
            const auto* text = std::get_if<TextObject>(&node.kind);
            const std::size_t here = text ? count(*text, words->text()) : 0;
            if (here == 0 || is_locked_or_hidden(drawing, node.id)) return;
            texts.push_back(node.id);
            times += here;
        });
        return {texts, times};
    }

    El body(Window&) override {
        const Entity<Editor> owner = editor.lock();
        const std::size_t times = owner ? found(owner->document()->history.state().drawing).second : 0;
        return col().gap(8).add(
            labelled_row(tr("Words"), TextField{.input = words, .id = "replace-words", .name = tr("Words")}),
            labelled_row(tr("Replace with"), TextField{.input = by, .id = "replace-by", .name = tr("Replace with")}),
            text(words->text().empty() ? Text() : Text(tr_count("Found {n} time.", "Found {n} times.", times)))
                .h(18)
                .color(theme().muted_foreground));
    }

    bool apply(Editor& editor) override {
        return edit(editor, tr("Replace Words"), [this](Edit& e) -> Result<void> {
            const std::vector<Id> texts = found(e.drawing()).first;
            if (texts.empty()) return fail(tr("These words stand in no text that can be changed."));
            edit_nodes(e.drawing(), texts, [this](Node& node, const Transform&) {
                replace(std::get<TextObject>(node.kind), words->text(), by->text());
            });
            e.selection = texts;
            return {};
        });
    }
};

void open_replace_words(Editor& editor) {
    const auto sheet = make<ReplaceWords>();
    open_sheet(editor, sheet, 420);
    editor.window->focus(sheet->words->focus());
}

}  // namespace

std::span<const Action> replace_sheet_actions() {
    static constexpr Action rows[] = {
        {"vector::ReplaceWords",
         tr("Replace Words…"),
         {},
         {"Find and Replace"},
         runs<open_replace_words>,
         has_document},
    };
    return rows;
}
