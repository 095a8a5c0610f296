// The drawing itself as a text, for files of other formats that carry it along, so that they open as they were made.
#pragma once

#include "package/document_tab.h"

// Fails when the text would not open again, mostly as it is too large.
Result<std::string> write_editing_data(const Document& document);
Error too_large_to_edit();
Result<Document> read_editing_data(std::string_view text);

// Guides, swatches and styles are no part of the drawing itself. They travel as one more member of it, which programs
// that don't know it keep.
Document with_settings(const DocumentState& state);
// Of a part of the drawing: removes the styles that nothing in it uses. Guides and swatches stay, to work on with.
void drop_unused_styles(Document& part);
DocumentTab tab_with_settings(Document drawing, const std::string& title);
