// A new drawing of the size that the person chooses.
#pragma once

#include <string>

#include "document/state.h"

struct Editor;

void open_new_document_sheet(Editor& editor);

// The artboards stand in a row.
struct NewDocument {
    double width = 1000, height = 1000;
    LengthUnit unit = LengthUnit::pixels;
    std::uint32_t artboards = 1;
};
DocumentState make_document(const NewDocument& wanted);
