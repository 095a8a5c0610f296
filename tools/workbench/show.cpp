#include <cstdio>

#include "command.h"
#include "formats/formats.h"

static Result<void> show(const Arguments& arguments) {
    const auto drawing = open_document_file(arguments.words[0]);
    if (!drawing) return fail(drawing.error());
    const auto contents = write_document_json(drawing->history.state(), {});
    std::puts(json::write(contents.document, json::native).c_str());
    return {};
}

const Command show_command{"show", "FILE", "prints a drawing as JSON", 1, show};
