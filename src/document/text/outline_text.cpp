#include "document/text/outline_text.h"

#include "base/utf8.h"
#include "document/selection.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "document/tree.h"

namespace {

// A run's own fill comes before the look of the whole text.
Appearance appearance_of(const TextObject& text, std::size_t paragraph, std::size_t run) {
    const std::vector<TextRun>& runs = text.paragraphs[paragraph].runs;
    if (run < runs.size() && runs[run].style.fill) return {{Fill{.paint = *runs[run].style.fill}}};
    return text.appearance;
}

}  // namespace

std::vector<Id> outline_text(Document& document, std::span<const Id> selection) {
    std::vector<Id> selected;
    for (Id id : top_level_selection(document, selection)) {
        std::optional<Found> found = find_node(document, id);
        if (!found) continue;
        const auto* text = std::get_if<TextObject>(&found->node->kind);
        if (!text) {
            selected.push_back(id);
            continue;
        }
        if (!find_parent(document, id)) continue;

        Group paths;
        Id next = document.next_id;
        const auto outlines = text_outline_paths(*text);
        for (std::size_t i = 0; i != outlines->paragraphs.size(); ++i)
            for (const TextOutline& run : outlines->paragraphs[i]->runs)
                paths.children.push_back(Node{
                    .id = next++,
                    .kind = PathObject{.path = outline_path(run), .appearance = appearance_of(*text, i, run.run)}});
        Node group{
            .id = next++,
            .name = first_chars(plain_text(*text), 40),
            .transform = found->node->transform,
            .opacity = found->node->opacity,
            .kind = std::move(paths),
        };
        selected.push_back(group.id);
        document.next_id = next;
        *find_node_mut(document, id) = std::move(group);
    }
    return selected;
}
