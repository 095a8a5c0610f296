#include "editor/ai/handing_over.h"

#include <algorithm>

#include "editor/editor.h"
#include "editor/files/export.h"
#include "text/characters.h"

using json::argument;

const json::Record& ExportArgs::record() {
    static constexpr json::Member members[] = {
        argument<&ExportArgs::format>(
            "format",
            "svg, png, jpeg, tiff, webp, pdf, ai (an Illustrator-compatible PDF), eps, dxf, ico, icns or\n"
            "favicons (a folder of website icons) or separations (a PDF page per printing ink)."),
        argument<&ExportArgs::artboard>(
            "artboard",
            "The artboard, numbered from 0. Leave out for the one the user is on; \"all\" is not a number,\n"
            "so use all_artboards for every artboard."),
        argument<&ExportArgs::all_artboards>("all_artboards"),
        argument<&ExportArgs::scale>("scale", "For png and jpeg: 1 to 4 times the artboard's size. Default 1."),
    };
    static constexpr json::Record record{"struct ExportArgs", members, true};
    return record;
}

ToolOutcome export_drawing(Editor& editor, const ExportArgs& args) {
    const Format* format = format_named(args.format);
    if (!format || !format->kind)
        return bad_argument(
                   "format is svg, png, jpeg, tiff, webp, pdf, ai, eps, dxf, ico, icns, favicons or "
                   "separations.")
            .error();
    const auto board = artboard(editor, args.artboard);
    if (!board) return board.error();
    const auto scale = bounded("scale", args.scale.value_or(1));
    if (!scale) return scale.error();
    const ExportOptions options{
        .scope = args.all_artboards ? ExportScope::all_artboards : ExportScope::artboard,
        .artboard = *board,
        .scale = std::clamp(*scale, 1.0, 4.0),
        .transparent = true,
        .editable = (format->flags & has_editable) != 0,
        .kind = *format->kind,
    };
    return Proposal{fill(tr("Export as {format}"), {{"format", upper_case(args.format)}}),
                    [options](Editor& editor, const Answer& answer) {
                        prompt_export(editor, options, [answer](const auto& written) {
                            if (!written) return answer(refuse(ErrorCode::failed, written.error().message));
                            const std::string first = written->empty() ? "" : written->front().filename().string();
                            answer(ToolOutput{fill("Exported {n} file(s), the first named {name}.",
                                                   {{"n", std::to_string(written->size())}, {"name", first}})});
                        });
                    }};
}
