// The drawing itself as a text, for files of other formats that carry it along, so that they open as they were made.
#pragma once

#include "base/result.h"
#include "document/node.h"

// Fails when the text would not open again.
Result<std::string> write_editing_data(const Document& document);
Error would_not_open(const Error& why);
Result<Document> read_editing_data(std::string_view text);
