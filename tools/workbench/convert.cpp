#include "command.h"
#include "formats.h"

static Result<void> convert(const Arguments& arguments) {
    const auto drawing = open_drawing(arguments.words[0]);
    if (!drawing) return fail(drawing.error());
    return write_drawing(*drawing, arguments.words[1], arguments.option("--scale", 1));
}

const Command convert_command{"convert", "IN OUT [--scale S]",
                              "opens any file that the program opens and writes it in the format of OUT's ending", 2,
                              convert};
