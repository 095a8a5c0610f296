// Where the selection is, how large, and how it is turned.
#pragma once

#include "document/commands/transform.h"
#include "editor/inspector/inspector.h"

struct GeometryOptions {
    bool keep_proportions = true;
    int reference_point = 4;  // of the selection's box, row by row; it stays in place
};

gui::El geometry_section(Editor& editor, const Inspected& inspected);
Point measured_point(Editor& editor, const Rect& box);  // of the selection's box: X and Y tell where it lies

// The editor's reference point of the selection's box keeps its place, or goes where it is sent. Lengths are in the
// drawing's unit, angles in degrees.
void set_position(Editor& editor, Axis axis, double position);
void set_size(Editor& editor, Axis axis, double size);
void turn(Editor& editor, double clockwise);
void slant(Editor& editor, double degrees);

void set_reference_point(Editor& editor, int point);
void toggle_proportions(Editor& editor);
