// A picture of whatever elements show.
#pragma once

#include "gui/test/stage.h"
#include "ui/appearance.h"

// As high as the content needs.
void draw_sheet(const std::string& file, double width, double scale, const gui::Fn<gui::El()>& content,
                ColorScheme appearance = ColorScheme::light);
