// The texts of an SVG file as editable ones. Style sheets and positions within a text are not looked at.
#pragma once

#include "document/node.h"
#include "formats/svg/xml.h"

// Takes the page's size and free ids from the drawing.
Nodes import_svg_texts(const XmlTree& tree, Document& document);
