// Colors as numbers to type.
#pragma once

#include <string>
#include <vector>

#include "gui/element/element.h"
#include "raster/color.h"

struct Editor;

enum class ColorModel : std::uint8_t { rgb, hsb, cmyk, grey };

// As shown in the fields: 0 to 255, degrees, percent. Colors count with eight bits a component.
std::vector<double> color_components(const Color& color, ColorModel model);
// Opaque. Numbers beyond their range become the nearest; a hue starts again after a full turn.
Color color_from(const std::vector<double>& components, ColorModel model);

std::string color_code(const Color& color);  // "#FF8000", or "#FF800080" when it is not opaque

gui::El color_mixer(Editor& editor, const Color& color);
void set_mixer_model(Editor& editor, ColorModel model);
// The selection and new shapes get the color with one component changed.
void mix_fill(Editor& editor, const Color& color, ColorModel model, std::size_t component, double value);
