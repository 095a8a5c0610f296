#include "editor/panels/layers.h"

#include <fmt/format.h>

#include <unordered_map>

#include "base/overloaded.h"
#include "document/bounds.h"
#include "document/commands/arrange.h"
#include "editor/actions.h"
#include "editor/commands/artboards.h"
#include "editor/commands/layers.h"
#include "editor/commands/view.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/labels.h"
#include "editor/panels/layer_rows.h"
#include "editor/panels/list_row.h"
#include "editor/panels/rename.h"
#include "gui/kit/controls.h"
#include "gui/kit/menu.h"
#include "gui/kit/theme.h"
#include "gui/window/list.h"
#include "ui/colors.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

const char* icon_of(const NodeKind& kind) {
    return std::visit(
        overloaded{
            [](const Layer&) { return "layers"; },
            [](const Group&) { return "group"; },
            [](const PathObject&) { return "pen-tool"; },
            [](const ShapeObject&) { return "square"; },
            [](const TextObject&) { return "type"; },
            [](const ImageObject&) { return "image"; },
            [](const ClipGroup&) { return "square-dashed"; },
            [](const Instance&) { return "component"; },
        },
        kind);
}

struct DraggedRow {
    Id id;
    std::string name;

    El render(Window&) const {
        const Theme& t = theme();
        return row()
            .pad({4, 10, 4, 10})
            .max_w(240)
            .radius(6)
            .bg(t.background)
            .color(t.foreground)
            .border(1, t.border)
            .add(text(name).font(13, 18).min_w(0).ellipsis());
    }
};

// A click on a button of a row is none on the row.
Press inside_row(Press press) {
    return [press = std::move(press)](Click& click, Window& window) {
        click.stop();
        press(click, window);
    };
}

void drop(Edit& e, Id onto, const DraggedRow& dragged) { drop_node(e.drawing(), dragged.id, onto); }
void move_to_layer(Edit& e, Id layer) { move_selection_to_layer(e.drawing(), e.selection, layer); }

void rename_row(Editor& editor, Id id) {
    const auto found = find_node(editor.document()->history.state().drawing, id);
    if (!found) return;
    start_rename(editor, {"layer-row", id}, found->node->name, [id](Edit& e, const std::string& name) {
        if (Node* node = find_node_mut(e.drawing(), id)) node->name = name;
    });
}

Rect seen_part(const Editor& editor) {
    const CanvasView view = editor.view().at_rest();
    return spanned(view.to_document({}), view.to_document(view.size()));
}

// Where people would click on the object: what lies on several artboards belongs to the one that they look at.
Point middle_in_sight(const Rect& seen, const Rect& box) {
    if (!overlap(box, seen)) return box.center();
    return midpoint(
        {std::max(box.x0, seen.x0), std::max(box.y0, seen.y0)}, {std::min(box.x1, seen.x1), std::min(box.y1, seen.y1)});
}

void press_row(Editor& editor, Id id, Id layer, const Click& click) {
    if (!find_node(editor.document()->history.state().drawing, id)) return;
    choose_layer(editor, layer);
    if (id == layer) return;
    std::vector<Id> ids = editor.selection();
    if (!click.shift)
        ids = {id};
    else if (std::erase(ids, id) == 0)
        ids.push_back(id);
    const bool is_selected = std::ranges::find(ids, id) != ids.end();
    editor.select(std::move(ids));
    const auto box = node_world_bounds(editor.document()->history.state().drawing, id, Extent::geometric);
    if (!box || !is_selected) return;
    if (click.keyboard && !overlap(*box, seen_part(editor))) bring_into_view(editor, *box);  // no pointer leads there
    const Point at = middle_in_sight(seen_part(editor), *box);
    turn_to_artboard_at(editor, at);
    // Out of sight, it would not be the one that an export takes.
    const Rect page = editor.document()->active_artboard();
    if (contains(page, at) && !is_artboard_seen(editor)) bring_into_view(editor, page);
}

El color_dot(Editor& editor, const Node& node, const Color& color) {
    const El dot =
        row()
            .id({"layer-colour", node.id})
            .size(18)
            .shrink(0)
            .center()
            .cursor(Cursor::hand)
            .focus_ring(keyboard_ring())
            .radius(9)
            .role(Role::button, tr("Layer colour"))
            .tooltip(Tip{tr("Layer colour"), tr("Click to change the colour this layer's selections are outlined in.")})
            .add(row().size(10).radius(5).bg(hsla(color)).border(1, theme().foreground.alpha(0.15f)));
    return on_press(dot, inside_row(on_edit(editor, tr("Layer colour"), take_next_color, node.id)));
}

// Where there are several artboards, the one that an object lies on tells it from its copies on others.
Text find_place(const Document& drawing, Id id) {
    const auto box = node_world_bounds(drawing, id, Extent::geometric);
    if (!box || drawing.artboards.empty()) return {};
    const auto holds = [&](const Artboard& page) { return contains(upright(page.rect), box->center()); };
    const auto touches = [&](const Artboard& page) { return overlap(upright(page.rect), *box); };
    if (const auto page = std::ranges::find_if(drawing.artboards, holds); page != drawing.artboards.end())
        return drawing.artboards.size() > 1 ? Text(page->name) : Text();
    return std::ranges::any_of(drawing.artboards, touches) ? Text() : tr("outside the artboards");
}

// The bounds of large groups take long, so each row asks once after a change, and not while something is dragged.
struct Places {
    std::uint64_t revision = 0;
    std::unordered_map<Id, Text> known;
};
const Text& place_of(Editor& editor, Id id) {
    const History& history = editor.document()->history;
    Places& places = editor.document()->own<Places>();
    if (std::exchange(places.revision, history.content_revision) != history.content_revision) places.known.clear();
    const auto [place, is_new] = places.known.try_emplace(id);
    if (is_new) place->second = find_place(history.state().drawing, id);
    return place->second;
}

std::string joined(std::initializer_list<Text> words) {
    std::string all;
    for (const Text& each : words)
        if (!each.empty()) all += fmt::format("{}{}", all.empty() ? "" : ", ", each.shown());
    return all;
}

El object_row(Editor& editor, const LayerRows& all, const LayerRow& at) {
    const Node& node = *at.node;
    const Id id = node.id, layer = all.layer_of(at).id;
    const bool is_top = at.depth == 0;
    const std::string name = caption(node);
    const bool is_chosen = all.is_selected(id) || (is_top && layer == editor.document()->history.active_layer);
    const Nodes* const inside = children(node);
    const std::size_t held = inside ? inside->size() : 0;
    const Document& drawing = editor.shown()->drawing;
    const Finder::Ways ways = drawing.finder.ways_to(drawing.layers, {&id, 1});
    // Itself or something around it.
    const auto is_any = [&](auto state) {
        return std::ranges::any_of(ways[0], [&](const Finder::Step& step) { return state(*step.node); });
    };
    const std::string more = joined(
        {held ? tr_count("{n} object", "{n} objects", held) : Text(), is_top ? Text() : place_of(editor, id),
         is_any([](const Node& node) { return !node.visible; }) ? tr("hidden") : Text(),
         is_any([](const Node& node) { return node.locked; }) ? tr("locked") : Text()});

    El shown =
        row()
            .id({"layer-row", id})
            .h(LayerRows::row_height)
            .pad({0, 4, 0, 8 + 16.0 * at.depth})
            .margin({.right = 8})  // room for the scroll bar
            .gap(6)
            .role(Role::tree_item, is_top ? name : spoken(node), more)
            .drag_over<DraggedRow>(look().bg(colors().accent_tint))
            .on_drag(DraggedRow{id, name})
            .on_drop<DraggedRow>(on_edit(editor, tr("Arrange"), drop, id));
    if (const auto* kind = std::get_if<Layer>(&node.kind)) shown.add(color_dot(editor, node, kind->color));
    shown.add(icon(icon_of(node.kind), 14), name_in(editor, {"layer-row", id}, name).weight(is_top ? 600 : 400));
    if (held && !is_top) shown.add(text(std::to_string(held)).font(12, 16).color(theme().muted_foreground));
    shown.add(row().shrink(0).add(
        IconButton{.id = {"eye", id},
                   .icon = {node.visible ? "eye" : "eye-off"},
                   .tip = {node.visible ? tr("Hide") : tr("Show")},
                   .on_click = inside_row(on(editor, toggle, id, &Node::visible))},
        IconButton{.id = {"lock", id},
                   .icon = {node.locked ? "lock" : "lock-open"},
                   .tip = {node.locked ? tr("Unlock") : tr("Lock")},
                   .on_click = inside_row(on(editor, toggle, id, &Node::locked))}));
    if (is_top) {
        shown.add(IconButton{
            .id = {"layer-up", id},
            .icon = {"arrow-up"},
            .tip = {tr("Move up")},
            .on_click = inside_row(on_edit(editor, tr("Arrange"), raise_layer, id)),
            .disabled = &at == &all.rows().front()});
    } else {
        shown.add(row().w(28).shrink(0));  // the eyes and locks of all rows stand below each other
    }
    return list_row(shown, is_chosen, on(editor, press_row, id, layer), on(editor, rename_row, id));
}

void fill_layer_menu(Editor& editor, Menu& menu) {
    const Nodes& layers = editor.document()->history.state().drawing.layers;
    for (std::size_t i = layers.size(); i-- > 0;)
        menu.item(caption(*layers[i]), on_edit(editor, tr("Move to layer"), move_to_layer, layers[i]->id));
}

struct Scrolled {
    State<double> offset;
};

El template_switch(Editor& editor) {
    const Id active = editor.document()->history.active_layer;
    const auto found = find_node(editor.document()->history.state().drawing, active);
    const auto* layer = found ? std::get_if<Layer>(&found->node->kind) : nullptr;
    return row()
        .id("layer-template-tip")
        .h(28)
        .pad_x(12)
        .items(Center)
        .gap(8)
        .tooltip(Tip{tr("Template layer"),
                     tr("Dims the layer, locks it and leaves it out of exports, for tracing over a sketch or photo.")})
        .add(Switch{.id = "layer-template",
                    .on = layer && layer->is_template,
                    .on_change = on_edit(editor, tr("Template layer"), set_template, active),
                    .name = tr("Template layer")},
             text(tr("Template layer")).font(13, 18));
}

El buttons(Editor& editor) {
    const auto button = [&](const char* id, Tr label, const char* icon, Press press) {
        return Button{
            .id = id, .label = label, .icon = {icon}, .kind = ButtonKind::quiet, .on_click = std::move(press)};
    };
    const History& history = editor.document()->history;
    const auto active = find_node(history.state().drawing, history.active_layer);
    return col()
        .role(Role::group, active ? caption(*active->node) : "")  // whoever doesn't see the list hears which is meant
        .shrink(0)
        .pad({10, 8, 10, 8})
        .gap(4)
        .border({.top = 1}, theme().border)
        .add(
            row().wrap().gap(4).add(
                button("layer-new", tr("New layer"), "plus", on(editor, add_layer)),
                button("layer-sublayer", tr("New sublayer"), "plus", on_edit(editor, tr("New sublayer"), add_sublayer)),
                button("layer-delete", tr("Delete layer"), "trash", on(editor, delete_layer)),
                Button{.id = "layer-merge",
                       .label = tr("Merge layers"),
                       .kind = ButtonKind::quiet,
                       .action = action("vector::MergeLayers"),
                       .tooltip = tr("Merge layers"),
                       .tooltip_detail = tr("Choose the layers whose objects move into the active layer.")},
                button("layer-collect", tr("Selection to new layer"), "", on(editor, add_layer_with_selection))),
            template_switch(editor));
}

}  // namespace

El layers_panel(Editor& editor) {
    const OpenDocument& document = *editor.document();
    // Forgotten with the tab, so that they cost nothing while another one shows.
    const auto kept = editor.window->state<std::shared_ptr<LayerRows>>(
        {"layer-rows", document.number}, [&] { return std::make_shared<LayerRows>(document.own<Scrolled>().offset); });
    const std::shared_ptr<LayerRows> all = *kept;
    all->follow(document);
    const auto row_at = [&editor, all](std::size_t i) { return object_row(editor, *all, all->rows()[i]); };
    return col().size(full).add(
        row()
            .shrink(0)
            .pad({8, 8, 4, 8})
            .add(MenuButton{.id = "move-to-layer",
                            .label = tr("Move to layer"),
                            .menu = on(editor, fill_layer_menu),
                            .disabled = editor.selection().empty()}),
        col()
            .fill()
            .min_h(0)
            .pad({0, 0, 0, 4})
            .add(canvas([height = all->height](Rect at) { height.set(at.height()); }).cover(),
                 list(all->rows().size(), LayerRows::row_height, row_at, all->offset)
                     .id("layer-tree")
                     .role(Role::tree, tr("Layers"))
                     .fill()
                     .min_h(0)),
        buttons(editor));
}
