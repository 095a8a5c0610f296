// Objects become others in their places: live shapes, pictures, steps between them.
#pragma once

struct Editor;

void turn_into_path(Editor& editor);  // live shapes
void turn_into_rectangle(Editor& editor);
void turn_into_ellipse(Editor& editor);
void turn_into_picture(Editor& editor, int pixels_per_inch);
void make_blend(Editor& editor);
void release_blend(Editor& editor);
