/*
 * Keeps a table of finished drawings and makes one from its drawing function when it is asked for.
 * The resulting document state is either turned into a picture of its artboards or written as a
 * package. Opening a sample does the latter: a background job claims a free file name, draws,
 * writes and hands back the path, and then the editor opens that file or a toast tells why there
 * is none.
 */
#include "editor/content/samples/samples.h"

#include <algorithm>
#include <cstdio>

#include "base/system_failure.h"
#include "editor/editor.h"
#include "editor/files/documents.h"
#include "editor/files/open.h"
#include "editor/thumbnail.h"
#include "gui/core/job.h"
#include "package/package.h"
#include "ui/toast.h"

namespace fs = std::filesystem;

namespace {

// Page sizes are in points whatever the unit says, hence the factor mm. The poster's last two
// numbers are 3 mm of bleed and a safe distance of 10 mm.
constexpr Sample rows[] = {
    {"logo",
     tr("Tea house logo set"),
     tr("A mark, a wordmark and a lockup to recolour or rearrange."),
     tr("3 artboards, 1200 × 800 px"),
     tr("Tea house logo"),
     tr("Mark"),
     {1200, 800},
     draw_logo_sample},
    {"poster",
     tr("Concert poster"),
     tr("A flat illustration with a clear type hierarchy."),
     tr("A3, 297 × 420 mm"),
     tr("Concert poster"),
     tr("Poster"),
     {297 * mm, 420 * mm, LengthUnit::millimetres, 3 * mm, 10 * mm},
     draw_poster_sample},
    {"icons",
     tr("Line icon set"),
     tr("Eight icons on a 24 px grid, to edit point by point."),
     tr("1200 × 640 px"),
     tr("Line icons"),
     tr("Icons"),
     {1200, 640},
     draw_icons_sample},
    {"card",
     tr("Business card"),
     tr("Front and back with bleed, ready for a print shop."),
     tr("2 artboards, 85 × 55 mm"),
     tr("Business card"),
     tr("Front"),
     {85 * mm, 55 * mm, LengthUnit::millimetres, 3 * mm, 3 * mm},
     draw_card_sample},
    {"chart",
     tr("Survey infographic"),
     tr("A donut chart and bars in a portrait social post."),
     tr("1080 × 1350 px"),
     tr("Survey infographic"),
     tr("Social post"),
     {1080, 1350},
     draw_chart_sample},
    {"badge",
     tr("Hiking club badge"),
     tr("Lettering on a circle around mountains, with a star ring."),
     tr("1000 × 1000 px"),
     tr("Hiking club badge"),
     tr("Badge"),
     {1000, 1000},
     draw_badge_sample},
};

// "Logo.qvec", "Logo 2.qvec", …: the first that is not there yet. It is made, so that nobody else takes it.
Result<fs::path> free_name(const fs::path& folder, const std::string& name) {
    for (int number = 1; number < 1000; ++number) {
        fs::path path = folder / (name + (number > 1 ? " " + std::to_string(number) : "") + ".qvec");
        // With "x" the call fails if the file exists, so looking and making are one step and two
        // jobs cannot claim the same name.
        if (std::FILE* made = std::fopen(path.c_str(), "wx")) {
            std::fclose(made);
            return path;
        }
        // Just a name that is taken leads to the next number. Any other error, such as a folder
        // that may not be written to, ends the search at once.
        if (errno != EEXIST) return system_failure();
    }
    return fail("no free name for the sample");
}

Result<fs::path> copy_sample(const Sample& sample, const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return system_failure(error.value());
    const auto path = free_name(folder, std::string(sample.file));
    if (!path) return path;
    const DocumentState drawn = draw_sample(sample);
    PackageContents contents = write_document_json(drawn, {});
    contents.thumbnail = render_thumbnail(drawn.drawing);
    const auto written = write_document_package(*path, contents, false);
    if (written) return path;
    // The empty file that free_name made must not stay behind. The error of this removal is
    // ignored, so that the caller hears why the writing failed.
    fs::remove(*path, error);
    return fail(written.error());
}

}  // namespace

std::span<const Sample> samples() { return rows; }

// Compares the text of the ids, not their pointers, and gives null for an unknown one. The result
// points into the static table, so it stays valid.
const Sample* sample_named(std::string_view id) {
    const auto found =
        std::ranges::find(samples(), id, [](const Sample& sample) { return std::string_view(sample.id); });
    return found == samples().end() ? nullptr : &*found;
}

DocumentState draw_sample(const Sample& sample) {
    Sketch sketch(std::string(sample.page_name), sample.page);
    sample.draw(sketch);
    // A plain return would copy a member, so the state is moved out of the sketch, which ends here
    // anyway.
    return std::move(sketch.state);
}

gui::Image picture_of(const Sample& sample, double longest_side) {
    const Document drawing = draw_sample(sample).drawing;
    // The union starts from a real artboard, so the drawing must have at least one.
    Rect all = drawing.artboards.front().rect;
    for (const Artboard& artboard : drawing.artboards) all = united(all, artboard.rect);
    return picture_of(drawing, all, longest_side, {.artboards = true});
}

void open_sample(Editor& editor, const Sample& sample) {
    // The folder is looked up before the job starts. The sample is held by reference and must
    // outlive the job, as the rows of the table do.
    const auto copy = [&sample, folder = samples_folder()] { return copy_sample(sample, folder); };
    const auto open = [](Editor& editor, const Result<fs::path>& copy) {
        if (copy) return open_file(editor, *copy);
        show_toast({.message = fill(tr("The sample could not be copied: {error}"), {{"error", copy.error().message}})});
    };
    gui::long_job(fill(tr("Opening “{name}”…"), {{"name", sample.title}}), copy, gui::write_in_background)
        .then(gui::Weak<Editor>(editor), open);
}
