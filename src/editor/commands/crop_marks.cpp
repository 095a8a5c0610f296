#include "editor/commands/crop_marks.h"

#include "document/bounds.h"
#include "document/paints.h"
#include "editor/edit.h"
#include "editor/new_object.h"

Result<void> add_crop_marks(Edit& e) {
    constexpr double gap = 9, length = 18, width = 0.3;
    const Rect area = selection_bounds(e.drawing(), e.selection, Extent::visual)
                          .value_or(active_artboard(e.drawing(), e.active_artboard));
    Appearance look = plain_stroke({0, 0, 0, 1});
    std::get<Stroke>(look.items[0]).width = width;
    Group marks;
    const auto add_mark = [&](Point corner, Point away) {
        Node mark{.id = e.drawing().next_id++};
        mark.kind = PathObject{{move_to(corner + away * gap), line_to(corner + away * (gap + length))}, {}, look};
        marks.children.push_back(std::move(mark));
    };
    for (const double y : {area.y0, area.y1})
        for (const double x : {area.x0, area.x1}) {
            add_mark({x, y}, {x == area.x0 ? -1.0 : 1.0, 0});
            add_mark({x, y}, {0, y == area.y0 ? -1.0 : 1.0});
        }
    const auto added = add_object(e, Node{.id = e.drawing().next_id++, .kind = std::move(marks)});
    if (!added) return std::unexpected(added.error());
    e.selection = {*added};
    return {};
}
