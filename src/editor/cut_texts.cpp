#include "editor/cut_texts.h"

#include <unordered_set>

#include "document/bounds.h"
#include "document/changes.h"
#include "document/selection.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/labels.h"
#include "text/characters.h"
#include "ui/toast.h"

namespace {

bool lacks_words(const Node& node) {
    const auto* text = std::get_if<TextObject>(&node.kind);
    // Most texts stand at a point, where there is always room.
    return text && !std::holds_alternative<PointFrame>(text->frame) && text_outline_paths(*text)->overflowed &&
           !trim_white_space(plain_text(*text)).empty();  // a low box lacks room for a line also without words
}

struct CutTexts {
    std::vector<Id> ids;
    Text notice;
};
CutTexts newly_cut(const Document& before, const Document& now) {
    if (movement_between(before, now)) return {};
    const Differences differing = differences(before, now);
    std::vector<const Node*> cut = differing.after;
    std::erase_if(cut, [](const Node* node) { return !lacks_words(*node); });
    if (cut.empty()) return {};
    std::unordered_set<Id> whole;
    for (const Node* node : differing.before)
        if (!lacks_words(*node)) whole.insert(node->id);
    CutTexts found;
    for (const Node* node : cut) {
        if (!whole.contains(node->id)) continue;
        if (found.ids.empty()) found.notice = missing_room(std::get<TextObject>(node->kind));
        found.ids.push_back(node->id);
    }
    return found;
}

void show_texts(Editor& editor, const std::vector<Id>& texts) {
    editor.select(texts);
    if (const auto first = node_world_bounds(editor.shown()->drawing, texts.front(), Extent::geometric))
        turn_to_artboard_at(editor, first->center());
    run(editor, "vector::FitArtboard");
}

}  // namespace

void tell_of_cut_texts(Editor& editor, const Document& before) {
    const OpenDocument& tab = *editor.document();
    const auto tell = [number = tab.number](Editor& editor, const CutTexts& cut) {
        if (cut.ids.empty()) return;
        const auto still_lack_words = [editor = gui::Weak(editor), number, ids = cut.ids] {
            const auto alive = editor.lock();
            const OpenDocument* shown = alive ? alive->document() : nullptr;
            return shown && shown->number == number && std::ranges::any_of(ids, [&](Id id) {
                       const auto text = find_node(shown->history.state().drawing, id);
                       return !text || lacks_words(*text->node);  // those in symbols aren't found
                   });
        };
        if (!still_lack_words()) return;
        Toast notice{.message = cut.notice, .holds = still_lack_words};
        const std::vector<Id> texts = existing(editor.document()->history.state().drawing, cut.ids);
        if (!texts.empty() && texts != editor.selection())
            notice.action = Toast::Action{tr("Select", "button"), on(editor, show_texts, texts)};
        show_toast(std::move(notice));
    };
    // Laying out many texts takes long.
    gui::background([before, now = tab.history.state().drawing] {
        return newly_cut(before, now);
    }).then(gui::Weak(editor), tell);
}
