#include "editor/content/checklist.h"

#include <algorithm>
#include <set>

#include "document/text/text_edit.h"
#include "document/tree.h"
#include "editor/content/tasks.h"
#include "editor/editor.h"
#include "editor/preferences.h"
#include "raster/color_code.h"
#include "ui/checklist.h"

using namespace gui;

namespace {

constexpr double small_zoom = 0.35;

struct StartedTask {  // of a document
    const Task* task = nullptr;
};
struct Card {  // of an editor
    bool closed = false;
};

// Letters that were turned into shapes are a group of paths with the name of their text.
bool is_shaped_text(const Node& node, const Group& group) {
    return !node.name.empty() && !group.children.empty() && std::ranges::all_of(group.children, [](const auto& child) {
        return std::holds_alternative<PathObject>(child->kind);
    });
}

bool is_own(std::string_view words) {
    return !words.empty() && words != tr("Your name").text() && words != tr("Hand made with care").text();
}

TaskProgress progress_of(const DocumentState& state, const std::vector<Id>&) {
    TaskProgress progress;
    std::set<std::uint32_t> colors;  // as screens show them
    walk_nodes(state.drawing.layers, {}, [&](const Node& node, const Transform&) {
        if (const auto* group = std::get_if<Group>(&node.kind); group && is_shaped_text(node, *group)) {
            progress.has_shaped_text = true;
            progress.has_own_words |= is_own(node.name);
        }
        const Appearance* look = appearance(node);
        if (!look) return;
        if (const auto* text = std::get_if<TextObject>(&node.kind)) {
            ++progress.texts;
            progress.has_own_words |= is_own(plain_text(*text));
        } else {
            ++progress.shapes;
        }
        for (const PaintItem& item : look->items)
            if (const auto* fill = std::get_if<Fill>(&item); fill && fill->visible)
                colors.insert(color_to_packed_rgba(fill->paint.sample_color()));
    });
    progress.colors = colors.size();
    return progress;
}

}  // namespace

void start_checklist(Editor& editor, const Task& task) {
    editor.document()->own<StartedTask>().task = &task;
    editor.own<Card>().closed = !preferences().show_guides;
}

const Task* started_task(const OpenDocument& document) { return document.own<StartedTask>().task; }

El task_checklist(Editor& editor) {
    const OpenDocument* document = editor.document();
    const Task* task = document ? started_task(*document) : nullptr;
    if (!task || editor.own<Card>().closed) return {};

    TaskProgress progress = editor.found<progress_of>();
    progress.seen_small = editor.view().zoom() <= small_zoom;
    progress.exported = document->exported;
    // Steps count in their order: one that is done too early waits for those before it.
    const auto current =
        std::ranges::find_if_not(task->steps, [&](const TaskStep& step) { return step.is_done(progress); });
    Checklist card{.id = "vector-checklist", .title = task->title, .on_close = on(editor, [](Editor& editor) {
                                                                       editor.own<Card>().closed = true;
                                                                       editor.notify();
                                                                   })};
    for (auto step = task->steps.begin(); step != task->steps.end(); ++step)
        card.steps.push_back({step->title, step < current});
    if (current == task->steps.end())
        card.title = tr("All done.");
    else
        card.hint = current->hint;
    return row().at({.right = 16, .bottom = 16, .left = 16}).justify(End).add(std::move(card));
}
