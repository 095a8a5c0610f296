// Where points and objects come to rest while they are dragged.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/units.h"
#include "document/paint.h"
#include "geometry/point.h"

struct Document;
struct Editor;
struct Node;

// The nearest point of another object, an artboard, the grid, the pixels or a guide, as the person prefers. The objects
// named are left out with all that they hold: those that are dragged. `between`: see between_pixels. None: the point is
// only measured and doesn't go to the pixels.
Point snap_point(const Editor& editor, Point point, std::span<const Id> without = {},
                 std::optional<Point> between = Point());

// The same without other objects and guides.
Point on_raster(const Editor& editor, Point point, Point between = {});
// From a point level, upright or in between, as far as the pixels and the grid let it.
Point straight_on(const Editor& editor, Point from, Point to, Point between = {});

// What is placed or pasted rests on whole pixels too, where people want that. Gives the nearest ones.
Point on_pixels(Point point, Point between = {});
void rest_on_pixels(const Document& drawing, Node& object);
// For a picture of these objects alone, which take that box. In drawings in pixels it begins so that boxes, lines and
// pictures in it are as sharp as on their artboard, also where a text or a shadow reaches beyond them.
Rect picture_frame(const Document& drawing, std::span<const Id> objects, Rect box, LengthUnit units);
// Lines are sharp where their edges lie on the pixels: those of a pixel's width between them. Gives how far between the
// pixels such a place stays, where people want them, when a line reaches so far to its sides. 0 for others.
Point between_pixels(Point at, Point reach);
double reach_of_line(const Node& object, const Transform& world);  // to both sides of its outline
Point reach_of_lines(const Editor& editor);                        // beyond the bounds of what is selected

// A measured line on the canvas.
struct MeasuredLine {
    std::string label;  // may be empty
    Point from, to;
};

// Lines objects up with others and with artboards while they are moved. Everything is measured once, when the drag
// begins.
class SmartGuides {
public:
    // For the selected objects, or for copies of them, which line up with them as well.
    explicit SmartGuides(const Editor& editor, bool copies = false);

    struct Rest {
        Point offset;  // by which to move the objects
        std::vector<MeasuredLine> lines;
    };
    struct Free {  // the ways in which the objects may still be moved
        bool across = true, down = true;
    };
    Rest rest(const Editor& editor, Point offset, Free free = {true, true}) const;

private:
    bool copies_;
    std::optional<Rect> moved_;
    Point between_;  // the pixels
    std::vector<Rect> others_;
};
