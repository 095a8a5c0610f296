#include "editor/ai/changing.h"
#include "editor/ai/creating.h"
#include "editor/ai/handing_over.h"
#include "editor/ai/reading.h"

std::span<const AiTool> ai_tools() {
    using enum AiToolKind;
    static constexpr AiTool tools[] = {
        {"app_status", "App status",
         "The open documents, the one the user is looking at, its artboards, layers, object count and selection.",
         reads, code<app_status>},
        {"list_artboards", "List artboards",
         "Every artboard of the current document: number, name, position and size in points.", reads,
         code<list_artboards>},
        {"list_layers", "List layers",
         "Every layer of the current document, bottom first: number, name, visible, locked, object count.", reads,
         code<list_layers>},
        {"list_objects", "List objects",
         "The objects on the layers (top level), bottom first: id, kind, name, bounds in points, fill, stroke and "
         "text.",
         reads, code<list_objects>},
        {"select_objects", "Select objects",
         "Selects objects by id, as clicking them would. Changes nothing in the document.", reads,
         code<select_objects>},
        {"create_shape", "Create shape",
         "Adds a rectangle, rounded rectangle, ellipse, polygon, star or line. One undo step.", changes,
         code<create_shape>},
        {"create_text", "Create text", "Adds text on a line or in a box. One undo step.", changes, code<create_text>},
        {"set_style", "Set fill and stroke", "Changes fill, stroke, stroke width or opacity of objects. One undo step.",
         changes, code<set_style>},
        {"align_objects", "Align objects",
         "Lines objects up along an edge or centre, to each other or to the artboard. One undo step.", changes,
         code<align_objects>},
        {"combine_shapes", "Combine shapes",
         "Joins, cuts out, overlaps or splits shapes (unite, minus_front, minus_back, intersect, exclude, divide). One "
         "undo step.",
         changes, code<combine_shapes>},
        {"list_symbols", "List symbols", "The document's symbols: number, name and how many linked copies it has.",
         reads, code<list_symbols>},
        {"make_symbol", "Make symbol",
         "Turns objects into a symbol; they are replaced by a linked copy. One undo step.", changes, code<make_symbol>},
        {"place_symbol", "Place symbol", "Places a linked copy of a symbol, centred at x, y. One undo step.", changes,
         code<place_symbol>},
        {"trace_image", "Trace picture",
         "Turns a placed picture into editable filled shapes (Image Trace) with a preset. One undo step.", changes,
         code<trace>},
        {"add_effect", "Add effect",
         "Adds a live effect (shadow, blur, glow, soft edges, pixels, round corners, rough edges, zigzag, pinch and "
         "puff, grow or shrink, repeat copies, bend) that stays editable. One undo step.",
         changes, code<add_effect>},
        {"remove_effects", "Remove effects", "Removes every live effect from objects. One undo step.", changes,
         code<remove_effects>},
        {"export", "Export",
         "Exports an artboard (or all) as SVG, PNG, JPEG, TIFF, WebP, PDF, AI or DXF. The user chooses where to save "
         "it.",
         exports, code<export_drawing>},
    };
    return tools;
}
