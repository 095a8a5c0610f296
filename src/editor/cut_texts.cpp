#include "editor/cut_texts.h"

#include <unordered_map>

#include "document/bounds.h"
#include "document/changes.h"
#include "document/selection.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/entered_group.h"
#include "editor/labels.h"
#include "text/characters.h"
#include "ui/toast.h"

namespace {

bool lacks_words(const TextObject& text) {
    // Most texts stand at a point, where there is always room.
    return !std::holds_alternative<PointFrame>(text.frame) && text_outline_paths(text)->overflowed &&
           !trim_white_space(plain_text(text)).empty();  // a low box lacks room for a line also without words
}

struct CutTexts {
    std::vector<Id> ids;
    Text notice;
};
CutTexts newly_cut(const Document& before, const Document& now) {
    if (movement_between(before, now)) return {};
    const Differences differing = differences(before, now);
    std::unordered_map<Id, const TextObject*> old;
    for (const Node* node : differing.before)
        if (const auto* text = std::get_if<TextObject>(&node->kind)) old.emplace(node->id, text);
    CutTexts found;
    for (const Node* node : differing.after) {
        const auto* text = std::get_if<TextObject>(&node->kind);
        const auto was = text ? old.find(node->id) : old.end();
        if (was == old.end()) continue;
        const bool is_laid_out_anew =
            text->frame != was->second->frame || text->vertical != was->second->vertical ||
            text->paragraphs != was->second->paragraphs;
        if (!is_laid_out_anew || !lacks_words(*text) || lacks_words(*was->second)) continue;
        if (found.ids.empty()) found.notice = missing_room(*text);
        found.ids.push_back(node->id);
    }
    return found;
}

void show_texts(Editor& editor, const std::vector<Id>& texts) {
    const Document& drawing = editor.document()->history.state().drawing;
    const std::vector<Id> left = existing(drawing, texts);  // some may be deleted meanwhile
    if (left.empty()) return;
    editor.select(left);
    leave_group_unless_inside(*editor.document());
    if (const auto first = node_world_bounds(drawing, left.front(), Extent::geometric))
        turn_to_artboard_at(editor, first->center());
    run(editor, "vector::FitArtboard");
}

}  // namespace

void tell_of_cut_texts(Editor& editor, const Document& before) {
    const OpenDocument& tab = *editor.document();
    const Document& now = tab.history.state().drawing;
    const auto tell = [number = tab.number, now](Editor& editor, const CutTexts& cut) {
        if (cut.ids.empty()) return;
        const std::vector<Id> texts = existing(now, cut.ids);  // without those in symbols
        const auto still_lack_words = [editor = gui::Weak(editor), number, texts, symbols = now.symbols] {
            const auto alive = editor.lock();
            const OpenDocument* shown = alive ? alive->document() : nullptr;
            if (!shown || shown->number != number) return false;
            const Document& drawing = shown->history.state().drawing;
            if (texts.empty()) return drawing.symbols == symbols;
            return std::ranges::any_of(texts, [&](Id id) {
                const auto node = find_node(drawing, id);
                const auto* text = node ? std::get_if<TextObject>(&node->node->kind) : nullptr;
                return text && lacks_words(*text);
            });
        };
        if (!still_lack_words()) return;
        Toast notice{.message = cut.notice, .holds = still_lack_words};
        if (!texts.empty() && texts != editor.selection())
            notice.action = Toast::Action{tr("Select", "button"), on(editor, show_texts, texts)};
        show_toast(std::move(notice));
    };
    // Laying out many texts takes long.
    gui::background([before, now] { return newly_cut(before, now); }).then(gui::Weak(editor), tell);
}
