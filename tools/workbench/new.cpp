#include "command.h"
#include "package/package.h"
#include "varied_drawing.h"

static Result<void> make(const Arguments& arguments) {
    const auto objects = static_cast<std::uint32_t>(arguments.option("--objects", 100));
    const auto seed = static_cast<std::uint32_t>(arguments.option("--seed", 1));
    return write_document_package(arguments.words[0], write_document_json(varied_drawing(objects, seed), {}), false);
}

const Command new_command{"new", "OUT.qvec [--objects N] [--seed S]",
                          "makes a varied drawing with every kind of object, paint, stroke and text", 1, make};
