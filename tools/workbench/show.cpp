#include <fmt/format.h>

#include "command.h"
#include "formats.h"

static Result<void> show(const Arguments& arguments) {
    const auto drawing = open_drawing(arguments.words[0]);
    if (!drawing) return fail(drawing.error());
    const auto contents = write_document_json(drawing->history.state(), {});
    fmt::print("{}\n", json::write(contents.document, json::native));
    return {};
}

const Command show_command{"show", "FILE", "prints a drawing as JSON", 1, show};
