/*
 * Opens one document and writes it in another format. The format decides the way: one without an
 * export kind is written as a package of the whole state, --live-text writes SVG directly, and the
 * others go through export_document. Options that a way does not read are ignored without a
 * message.
 */
#include <cstdlib>

#include "base/save_file.h"
#include "command.h"
#include "effects/expand.h"
#include "formats/editing_data.h"
#include "formats/export.h"
#include "formats/svg/write.h"

static Result<void> convert(const Arguments& arguments) {
    const auto drawing = open_document_file(arguments.words[0]);
    if (!drawing) return fail(drawing.error());
    const std::filesystem::path target = arguments.words[1];
    const auto kind = arguments.texts.find("--as");
    // A name given with --as wins over the ending of the target.
    const Format* format = kind == arguments.texts.end() ? format_of(target) : format_named(kind->second);
    if (!format) return fail("This is no format that the program writes.");
    const DocumentState& state = drawing->history.state();
    if (!format->kind)
        return write_document_package(target, write_document_json(state, drawing->package_extras), false);

    // Returns before the export options are read, so --scale and --all change nothing here, and
    // SVG is written whatever the format.
    if (arguments.options.contains("--live-text")) {
        const auto text = write_svg(expand_effects(state.drawing, {.scale = 4}), {.outlines_text = false});
        if (!text) return fail(text.error());
        return write_file_replacing(target, *text);
    }

    ExportOptions options{
        .scale = arguments.option("--scale", 1),
        .bleed = arguments.option("--bleed", 0),
        .transparent = arguments.options.contains("--transparent"),
        .editable = arguments.options.contains("--editable") ? Editable::yes : Editable::no,
        .marks = arguments.options.contains("--marks"),
        .kind = *format->kind,
    };
    // Replaces --scale, measured by the first artboard: 1200 pixels for a width of 600 give 2.
    // Sides may run backwards, hence abs.
    if (const double width = arguments.option("--width", 0); width > 0 && !state.drawing.artboards.empty())
        options.scale = width / std::abs(state.drawing.artboards.front().rect.width());
    if (arguments.options.contains("--all")) options.scope = ExportScope::all_artboards;
    const auto written = export_document(with_settings(state), nullptr, options, target);
    if (!written) return fail(written.error());
    // No destructors run from here on, so the target must be complete by now.
    std::_Exit(0);  // spares the time that it takes to free a large drawing
}

const Command convert_command{
    "convert",
    "IN OUT [--as format] [--scale S] [--width PIXELS] [--bleed B] [--all] [--transparent] [--editable] [--marks] "
    "[--live-text]",
    "opens any file that the program opens and writes it in the format of OUT's ending, or another one of the table; "
    "--live-text writes SVG whose texts are no outlines",
    2, convert};
