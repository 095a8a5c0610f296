// For known_texts.cpp, which remembers what texts draw.
#pragma once

#include "document/text/text_layout.h"

struct LaidOutText {
    TextObject text;  // without its look
    std::shared_ptr<const TextOutlines> outlines;
};
// Takes over what looks the same in an earlier version, if there is one.
std::shared_ptr<const TextOutlines> lay_out_text(const TextObject& text, const LaidOutText* before);
// The same text at another place.
std::shared_ptr<const TextOutlines> moved(const TextOutlines& text, Point by);
