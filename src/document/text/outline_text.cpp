#include "document/text/outline_text.h"

#include "base/utf8.h"
#include "document/commands/appearance.h"
#include "document/selection.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "document/tree.h"

namespace {

Appearance appearance_of(const TextObject& text, std::size_t paragraph, std::size_t run) {
    const std::vector<TextRun>& runs = text.paragraphs[paragraph].runs;
    return run < runs.size() ? look_of_letters(text, runs[run].style) : text.appearance;
}

}  // namespace

Node text_as_shapes(const Node& node) {
    const TextObject& text = std::get<TextObject>(node.kind);
    Group paths;
    const auto outlines = text_outline_paths(text);
    for (std::size_t i = 0; i != outlines->paragraphs.size(); ++i)
        for (const TextOutline& run : outlines->paragraphs[i]->runs)
            paths.children.push_back(
                Node{.kind = PathObject{.path = outline_path(run), .appearance = appearance_of(text, i, run.run)}});
    Node group = node;
    if (group.name.empty()) group.name = first_chars(plain_text(text), 40);
    group.kind = std::move(paths);
    return group;
}

std::vector<Id> outline_text(Document& document, std::span<const Id> selection) {
    std::vector<Id> selected = top_level_selection(document, selection);
    for (const Id id : texts_in(document, selected)) {
        Node group = copy_with_new_ids(document, text_as_shapes(*find_node(document, id)->node));
        std::ranges::replace(selected, id, group.id);
        *find_node_mut(document, id) = std::move(group);
    }
    return selected;
}
