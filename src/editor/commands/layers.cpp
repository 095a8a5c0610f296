#include "editor/commands/layers.h"

#include <algorithm>

#include "document/commands/arrange.h"
#include "document/selection.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "raster/color_code.h"

namespace {

constexpr Color new_layer_colors[] = {
    {0.31f, 0.5f, 1, 1},     {1, 0.31f, 0.31f, 1}, {0.31f, 0.78f, 0.39f, 1},
    {0.6f, 0.39f, 0.95f, 1}, {1, 0.6f, 0.2f, 1},   {0.2f, 0.75f, 0.85f, 1}};

constexpr Color rgb(int red, int green, int blue) { return {red / 255.f, green / 255.f, blue / 255.f, 1}; }
constexpr Color color_cycle[] = {
    rgb(79, 143, 247), rgb(229, 72, 77), rgb(48, 164, 108),  rgb(62, 99, 221), rgb(245, 217, 10),
    rgb(214, 64, 159), rgb(5, 162, 194), rgb(142, 140, 153), rgb(247, 104, 8)};

Node new_layer(Document& drawing, Tr name, std::size_t number) {
    const Color& color = new_layer_colors[drawing.layers.size() % std::size(new_layer_colors)];
    return {.id = drawing.next_id++,
            .name = fill(name, {{"n", std::to_string(number)}}),
            .kind = Layer{.children = {}, .color = color}};
}
Id put_on_top(Document& drawing) {
    drawing.layers.push_back(new_layer(drawing, tr("Layer {n}"), drawing.layers.size() + 1));
    return drawing.layers.back()->id;
}

}  // namespace

void choose_layer(Editor& editor, Id layer) {
    editor.document()->history.active_layer = layer;
    editor.notify();
}

void add_layer(Editor& editor) {
    Id added = 0;
    if (edit(editor, tr("New layer"), [&](Edit& e) { added = put_on_top(e.drawing()); })) choose_layer(editor, added);
}

void add_layer_with_selection(Editor& editor) {
    Id added = 0;
    const bool moved = edit(editor, tr("Selection to new layer"), [&](Edit& e) {
        e.selection = without_clips(e.drawing(), top_level_selection(e.drawing(), e.selection));
        if (e.selection.empty()) return;
        added = put_on_top(e.drawing());
        move_selection_to_layer(e.drawing(), e.selection, added);
    });
    if (moved) choose_layer(editor, added);
}

void delete_layer(Editor& editor) {
    Id next = 0;
    const bool deleted = edit(editor, tr("Delete layer"), [&](Edit& e) -> Result<void> {
        Nodes& layers = e.drawing().layers;
        if (layers.size() < 2) return fail(tr("The last layer can’t be deleted."));
        const auto at = find_layer(e.drawing(), e.active_layer);
        if (!at) return {};
        layers.take(*at);
        next = layers[std::min(*at, layers.size() - 1)]->id;
        e.selection.clear();
        return {};
    });
    if (deleted) choose_layer(editor, next);
}

static void merge(Edit& e, std::span<const Id> merged, Id into) {
    Nodes& layers = e.drawing().layers;
    const auto target = find_layer(e.drawing(), into);
    const auto from_page = target ? inverse(layers[*target]->transform) : std::nullopt;
    if (!from_page || !children(*layers[*target])) return;

    Nodes all, kept;
    for (const Shared<Node>& layer : layers) {
        const bool goes = layer->id != into && std::ranges::find(merged, layer->id) != merged.end();
        if (!goes) kept.push_back(layer);
        if (!goes && layer->id != into) continue;
        if (!children(*layer)) continue;
        const Transform moved = goes ? *from_page * layer->transform : Transform();
        for (Shared<Node> object : *children(*layer)) {
            if (moved != Transform()) change_space(object.edit(), moved);
            all.push_back(std::move(object));
        }
    }
    if (kept.size() == layers.size()) return;
    layers = std::move(kept);
    *children(*find_node_mut(e.drawing(), into)) = std::move(all);
}

void merge_layers(Editor& editor, std::span<const Id> merged, Id into) {
    if (edit(editor, tr("Merge layers"), [&](Edit& e) { merge(e, merged, into); })) choose_layer(editor, into);
}

void put_in_one_layer(Editor& editor) {
    Id into = 0;
    const bool changed = edit(editor, tr("Put everything in one layer"), [&](Edit& e) {
        const auto target = editable_layer(e.drawing(), e.active_layer);
        if (!target) return;
        into = e.drawing().layers[*target]->id;
        std::vector<Id> merged;
        for (const Shared<Node>& layer : e.drawing().layers)
            if (const Layer* own = std::get_if<Layer>(&layer->kind); own && !own->is_template)
                merged.push_back(layer->id);
        for (const Id id : merged) {
            // What was hidden or locked with its layer stays so.
            Node& layer = *find_node_mut(e.drawing(), id);
            if (layer.visible && !layer.locked) continue;
            children(layer)->edit_each([&](Node& object) {
                object.visible &= layer.visible;
                object.locked |= layer.locked;
            });
        }
        merge(e, merged, into);
    });
    if (changed) choose_layer(editor, into);
}

void add_sublayer(Edit& e) {
    Node* layer = find_node_mut(e.drawing(), e.active_layer);
    Nodes* inside = layer ? children(*layer) : nullptr;
    if (!inside) return;
    const auto is_layer = [](const Shared<Node>& node) { return std::holds_alternative<Layer>(node->kind); };
    const auto count = static_cast<std::size_t>(std::ranges::count_if(*inside, is_layer));
    inside->push_back(new_layer(e.drawing(), tr("Sublayer {n}"), count + 1));
}

void set_template(Edit& e, Id id, bool on) {
    Node* node = find_node_mut(e.drawing(), id);
    Layer* layer = node ? std::get_if<Layer>(&node->kind) : nullptr;
    if (!layer) return;
    layer->is_template = on;
    if (on)  // nobody works on it
        std::erase_if(e.selection, [&](Id selected) {
            const auto way = e.drawing().finder.way_to(e.drawing().layers, selected);
            return std::ranges::any_of(way, [&](const Finder::Step& step) { return step.node->id == id; });
        });
}

void take_next_color(Edit& e, Id id) {
    Node* node = find_node_mut(e.drawing(), id);
    Layer* layer = node ? std::get_if<Layer>(&node->kind) : nullptr;
    if (!layer) return;
    const auto now =
        std::ranges::find_if(color_cycle, [&](const Color& each) { return same_color(layer->color, each); });
    const bool goes_on = now != std::end(color_cycle) && std::next(now) != std::end(color_cycle);
    layer->color = goes_on ? *std::next(now) : color_cycle[0];
}

void raise_layer(Edit& e, Id id) {
    Nodes& layers = e.drawing().layers;
    const auto at = find_layer(e.drawing(), id);
    if (at && *at + 1 < layers.size()) layers.insert(*at + 1, layers.take(*at));
}

void toggle(Editor& editor, Id object, bool Node::*flag) {
    const auto found = editor.document() ? find_node(editor.document()->history.state().drawing, object) : std::nullopt;
    if (!found) return;
    const bool was_on = found->node->*flag;
    const Tr hiding = was_on ? tr("Hide") : tr("Show"), locking = was_on ? tr("Unlock") : tr("Lock");
    const Tr step = flag == &Node::locked ? locking : hiding;
    edit(editor, step, [&](Edit& e) { find_node_mut(e.drawing(), object)->*flag = !was_on; });
}
