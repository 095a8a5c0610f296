/*
 * Holds the texts of the lessons and turns the data beside them into a picture and a guided start.
 * A lesson is a row of constants; it names a sample, the part of it to show and, in most rows,
 * what "show me" opens. picture_of draws the sample afresh and renders that part, with its left
 * half made coarse where the row asks for it. show_me opens a document, picks the tool if there is
 * one, and after a short wait points at the control the lesson is about. Both only read the row,
 * so a new lesson usually needs no new code.
 */
#include "editor/content/lessons.h"

#include "editor/content/page_sizes.h"
#include "editor/content/samples/samples.h"
#include "editor/editor.h"
#include "editor/thumbnail.h"
#include "ui/tour.h"

// Declared ahead of the unnamed namespace on purpose: inside it these would be other objects,
// private to this file, and not the tools defined elsewhere. A const at this level is also private
// unless it says extern. The table takes nothing but their addresses, which are constants even
// though their contents aren't known here, so it can still be constexpr.
extern const ToolKind rect_tool, shape_builder_tool;

namespace {

// The headings that lessons are filed under. Rows of one section share the constant, so their
// headings can't drift apart in wording or translation. In the table they also stand next to each
// other: two rows for shapes, three for colours, two for texts and two for order. The first four
// lessons name no section and keep the default.
constexpr Tr shapes = tr("Shapes and paths"), colors = tr("Colour and effects"), texts = tr("Text and lettering"),
             order = tr("Organise and reuse");
// Shared by the three lessons whose tour points at the Design tab as a whole: workspace, colour
// and effects. The symbols lesson points at the same tab but brings its own words, because it is
// about one part of it. A change here shows in all three.
constexpr Tr design = tr("Design"),
             design_help = tr("The colours, size, text and effects of what you select are set here.");

// Fields must be named in the order in which Lesson declares them; what a row leaves out keeps its
// default. An id that is also a topic in demos(), such as "trace" or "export", ties the lesson to
// its animation, so both must be renamed together. A picture's part is given by two corners in the
// coordinates of the sample and may reach beyond its artboards, hence the negative numbers. It is
// about 8 to 5 in all rows but workspace: lettering shows 640 by 400. Marks such as [Design],
// {key:tab} and {app} are passed on as they stand.
constexpr Lesson rows[] = {
    {.id = "start",
     .title = tr("Start a new drawing"),
     .summary = tr("Begin from a task, a ready size or a sample, then save it."),
     .keywords = "new document artboard size template sample open",
     .paragraphs = {tr("Every drawing in {app} sits on one or more artboards, the pages you export. The start screen "
                       "gives you three ways in: a task with a short checklist, a blank size with a real name, or a "
                       "sample to practise on.")},
     .steps = {tr("On the start screen, click a task card such as [Design a logo], or one of the blank sizes below the "
                  "tasks."),
               tr("For a size of your own, press {key:secondary-n} and type the width and height."),
               tr("Draw on the white artboard. Anything outside it stays in the file but is left out of exports."),
               tr("Press {key:secondary-s} to save. Layers, artboards and effects all stay editable in the file.")},
     .note = tr("Samples open as a copy, so you can change them freely. Press {key:secondary-shift-h} to come back to "
                "the start screen at any time."),
     .picture = {"card", {-30, -101.5, 544, 257.25}, rgb_color(0xe4e1dc)},
     .show_me = ShowMe{.sample = "card", .tool = &select_tool}},
    {.id = "workspace",
     .title = tr("Find your way around"),
     .summary = tr("Tools on the left, settings on the right, every command one search away."),
     .keywords = "interface panels toolbar tool rail inspector command palette simple advanced",
     .paragraphs = {tr("The window has three parts: the tool rail on the left, the canvas in the middle and the panel "
                       "on the right. The bar above the canvas shows the settings of the tool in your hand.")},
     .steps = {tr("Hover a tool on the left to see its name, what it does and its key."),
               tr("Select something and open the [Design] tab on the right: its colours, size, text and effects are "
                  "there."),
               tr("Use [Layers] to see everything in the drawing and [Artboards] to manage its pages."),
               tr("Press {key:secondary-k} and type what you want to do, such as round corners, to find any command."),
               tr("Switch between [Simple] and [Advanced] in the title bar. Advanced shows every tool and panel; your "
                  "drawing stays the same.")},
     .note = tr("Press {key:tab} to hide the panels and see more of your drawing, and {key:secondary-0} to fit the "
                "artboard in the window."),
     .picture = {"poster", {-567, -60, 1409, 1250}, rgb_color(0xdcd6e0)},
     .show_me = ShowMe{.sample = "poster", .target = "tab: design", .title = design, .body = design_help}},
    {.id = "shapes",
     .title = tr("Draw shapes and lines"),
     .summary = tr("Rectangles, circles, stars and free lines in a few clicks."),
     .keywords = "rectangle ellipse circle polygon star line pen pencil bezier",
     .paragraphs = {tr("Shapes stay live: a rectangle keeps its corner radius and a star its points, so you can change "
                       "them later in the [Design] tab.")},
     .steps = {tr("Pick [Shapes] on the tool rail, or press {key:m}."),
               tr("Choose rectangle, ellipse, polygon, star or line in the bar above the canvas; [More shapes] adds "
                  "arcs, spirals and grids."),
               tr("Drag on the artboard. Hold Shift for a perfect square or circle, or Alt to draw from the middle."),
               tr("Click instead of dragging to type an exact width and height."),
               tr("For free lines, use the [Pen]: click for corners, drag for curves and click the first point to "
                  "close. The [Pencil] follows your hand.")},
     .note = tr("Press {key:l} for an ellipse straight away. With the Pen, {key:enter} finishes an open line."),
     .picture = {"icons", {48, 50, 888, 575}, rgb_color(0xf4f5f9)},
     .show_me = ShowMe{.tool = &rect_tool}},
    {.id = "export",
     .title = tr("Save and export your work"),
     .summary = tr("Keep an editable file and send out the format each job needs."),
     .keywords = "save svg png pdf dxf eps jpeg webp print cutter plotter",
     .paragraphs = {tr("Saving keeps your drawing as a {app} file you can change later. Exporting makes a copy for "
                       "others: SVG and PNG for screens, PDF for print, DXF for cutters."),
                    tr("Export never changes the drawing, so you can export again at any time after an edit.")},
     .steps = {tr("Press {key:secondary-s} to save the editable file."),
               tr("Click [Export] at the top right, or press {key:secondary-shift-e}."),
               tr("Choose the format and what goes in: [This artboard], [All artboards] or only the selection."),
               tr("Read the checks in the window: art outside the artboards, lines too thin to print and text a cutter "
                  "cannot follow."),
               tr("Confirm, then pick a folder and a file name.")},
     .note = tr("Turn on [Transparent background] for a PNG logo that sits on any colour."),
     .picture = {"logo", {640, 905, 1840, 1655}, rgb_color(0x1f4a3d)},
     .show_me = ShowMe{.sample = "logo",
                       .target = "export",
                       .title = tr("Export"),
                       .body = tr("Save a copy for sharing, printing or the web. Your drawing stays as it is.")}},
    {.id = "points",
     .title = tr("Reshape with points and curves"),
     .summary = tr("Move single points and handles to change any outline."),
     .section = shapes,
     .keywords = "direct selection anchor point handle bezier add delete convert",
     .paragraphs = {tr("Every outline is made of points joined by straight or curved segments. The handles of a point "
                       "set how the line bends on its way to the next one.")},
     .steps = {tr("Pick [Points] on the tool rail, or press {key:a}, and click an outline to see its points."),
               tr("Drag a point to move it, or drag a handle to bend the curve next to it."),
               tr("Drag a box around several points to move them together."),
               tr("With the [Pen] picked, press {key:+} and click a segment to add a point, or press {key:-} and click "
                  "a point to remove it."),
               tr("Press {key:shift-c} and click a smooth point to make it a corner, or drag from a corner to pull out "
                  "handles.")},
     .note = tr("Live shapes such as stars keep their settings until you move one of their points. Then they become "
                "ordinary paths."),
     .picture = {.sample = "badge", .part = {-270, 18.75, 1270, 981.25}, .outline = true},
     .show_me = ShowMe{.sample = "badge", .tool = &direct_tool}},
    {.id = "combine",
     .title = tr("Combine and cut shapes"),
     .summary = tr("Build new shapes out of overlapping ones."),
     .section = shapes,
     .keywords = "shape builder pathfinder unite minus front intersect exclude knife boolean",
     .paragraphs =
         {tr("Complex outlines are often easier to build from simple ones: a cloud from circles, a key from a "
             "ring and a few bars."),
          tr("The result is a normal shape: you can colour it, give it a stroke or reshape its points like "
             "any other.")},
     .steps = {tr("Draw two or more shapes that overlap and select them all."),
               tr("Pick [Combine] on the tool rail, or press {key:shift-m}."),
               tr("Drag across the pieces you want to merge into one shape."),
               tr("Hold Alt and click or drag across a piece to remove it."),
               tr("For one-click results, open the [Object] menu and use [Combine shapes]: [Join Shapes], [Cut Out] or "
                  "[Keep Overlap].")},
     .note = tr("In [Advanced] mode, the [Knife] cuts shapes along any line you drag, and {key:secondary-z} brings the "
                "pieces back if a cut goes wrong."),
     .picture = {"logo", {120, 100, 1080, 700}, rgb_color(0xf7f1e3)},
     .show_me = ShowMe{.sample = "logo", .tool = &shape_builder_tool}},
    {.id = "colour",
     .title = tr("Colour fills and outlines"),
     .summary = tr("Paint shapes, set outline widths and keep a palette for the file."),
     .section = colors,
     .keywords = "color fill stroke swatch global swatch eyedropper palette",
     .paragraphs = {tr("Each shape has a fill, the colour inside, and a stroke, its outline. Colours kept in the file "
                       "stay linked: change one, and every shape that uses it follows."),
                    tr("A small, named palette keeps a brand consistent: the sample logo uses only four colours, all "
                       "saved in the file.")},
     .steps = {tr("Select a shape and open the [Design] tab."),
               tr("Click the [Fill] colour and pick one, then do the same for [Stroke]."),
               tr("Set the [Stroke width] in points."),
               tr("Under [Colours in this file], click [Add colour] to keep the current fill for later."),
               tr("Alt-click a file colour to change it: every shape painted with it follows.")},
     .note = tr("The [Picker] copies the colours of one shape onto the selected ones, and {key:shift-x} swaps fill and "
                "stroke."),
     .picture = {"chart", {60, 374, 1020, 974}},
     .show_me = ShowMe{.sample = "chart", .target = "tab: design", .title = design, .body = design_help}},
    {.id = "effects",
     .title = tr("Add shadows and effects"),
     .summary = tr("Soft shadows, glows, bends and repeats that stay editable."),
     .section = colors,
     .keywords = "drop shadow glow blur warp envelope repeat expand appearance",
     .paragraphs = {tr("Effects change how an object looks without changing its shape. They are listed in the [Design] "
                       "tab, where you can change, hide or remove each one."),
                    tr("Effects are kept in the file and exported as they look on screen.")},
     .steps = {tr("Select an object and open the [Design] tab."),
               tr("Click [Add effect] and choose one, for example [Shadow] or [Bend]."),
               tr("Change its settings; the canvas updates as you go."),
               tr("Click the eye next to an effect to hide it for a moment, or remove it from the list."),
               tr("When a cutter or another app needs plain shapes, choose [Turn Effects into Objects] in the [Object] "
                  "menu.")},
     .note = tr("[Repeat] makes live copies around a circle, in a grid or mirrored, which suits flowers, badges and "
                "patterns."),
     .picture = {"poster", {20, 216, 822, 717}},
     .show_me = ShowMe{.sample = "poster", .target = "tab: design", .title = design, .body = design_help}},
    {.id = "trace",
     .title = tr("Turn a picture into shapes"),
     .summary = tr("Make a sharp, resizable drawing from a scan or a photo."),
     .section = colors,
     .keywords = "image trace live trace vectorize bitmap scan photo",
     .paragraphs = {tr("A photo or a scanned sketch is made of pixels and blurs when you enlarge it. Tracing draws "
                       "shapes around its areas of colour, and these stay sharp at every size."),
                    tr("Clean, high-contrast pictures trace best, such as a logo on white or ink lines on paper.")},
     .steps = {tr("Press {key:secondary-shift-p} and choose the picture to place it."),
               tr("Select it and choose [Trace Picture] in the [Object] menu."),
               tr("Pick a starting point: [Logo] for black shapes, [Poster] for a few flat colours, [Photo] for many."),
               tr("Adjust the settings and compare the picture with the shapes in the preview."),
               tr("Click [Trace]. The shapes arrive grouped, ready to recolour or edit.")},
     .note = tr("Turn on [Leave out white] for a drawing on paper, so only the lines stay."),
     .picture =
         {.sample = "logo", .part = {120, 100, 1080, 700}, .background = rgb_color(0xf7f1e3), .coarse_half = true},
     .show_me = {}},
    {.id = "text",
     .title = tr("Add and style text"),
     .summary = tr("Headlines, labels and text boxes with a consistent look."),
     .section = texts,
     .keywords = "type font character paragraph style leading tracking",
     .paragraphs = {tr("A click with the text tool starts a line that grows as you type; a drag makes a box in which "
                       "the words wrap. Font, size and spacing are in the [Design] tab."),
                    tr("Text stays editable until you turn it into shapes, and it is kept sharp at every size.")},
     .steps = {tr("Pick [Text] on the tool rail, or press {key:t}."),
               tr("Click on the artboard and type. Press {key:escape} when you are done."),
               tr("Select the text and choose a font and a [Size] in the [Text] section."),
               tr("Set the space between lines with [Lines] and between letters with [Gaps], so headings breathe."),
               tr("Pick a ready look under [Style], or save your own from any text so every heading matches.")},
     .note = tr("Double-click a text with the [Select] tool to change its words."),
     .picture = {"chart", {0, 0, 1080, 675}},
     .show_me = ShowMe{.sample = "chart", .tool = &text_tool}},
    {.id = "lettering",
     .title = tr("Write along a curve"),
     .summary = tr("Set text on a path, then turn it into shapes for print or cutting."),
     .section = texts,
     .keywords = "type on a path circle badge create outlines lettering",
     .paragraphs = {tr("Text can follow any line or circle, as on a badge or a stamp. Turned into shapes, it looks the "
                       "same on every computer and machine."),
                    tr("The hiking club badge sample shows both: its words run around a circle and stay editable.")},
     .steps = {tr("Draw a curve with the [Pen] or a filled circle with [Shapes]."),
               tr("Pick [Text], click on the line and type."),
               tr("In the [Text] section, set where it begins with [Start at] and which [Side] of the line it sits "
                  "on."),
               tr("When the words are final, select the text and press {key:secondary-shift-o} for [Turn Text into "
                  "Shapes].")},
     .note = tr("Keep a copy of the live text on a hidden layer in case the words change later."),
     .picture = {"badge", {100, 60, 740, 460}},
     .show_me = ShowMe{.sample = "badge", .tool = &text_tool}},
    {.id = "artboards",
     .title = tr("Work with several artboards"),
     .summary = tr("A logo, its icon and a card side by side in one file."),
     .section = order,
     .keywords = "artboard page layers lock hide rename export all",
     .paragraphs = {tr("Artboards are the pages of a drawing. They share its colours and symbols, so everything that "
                       "belongs together stays in one file."),
                    tr("Artboards may have different sizes: a square mark, a wide wordmark and an 85 by 55 mm card can "
                       "share one file.")},
     .steps = {tr("Open the [Artboards] tab on the right and click [Add artboard]."),
               tr("Press {key:shift-o} for the artboard tool, then drag on empty space for a new one or drag a corner "
                  "to resize."),
               tr("Double-click an artboard’s name in the list to rename it."),
               tr("Press {key:secondary-alt-0} to see every artboard at once."),
               tr("In [Export], choose [All artboards] to get one file for each.")},
     .note = tr("Use [Layers] to keep sketches, guides and final art apart, and lock a layer so nothing on it moves by "
                "accident."),
     .picture = {"logo", {-264, -100, 2744, 1780}, rgb_color(0xdfe4df)},
     .show_me = ShowMe{.sample = "logo",
                       .target = "tab: artboards",
                       .title = tr("Artboards"),
                       .body = tr("Add, move and resize artboards. Each one exports as its own file.")}},
    {.id = "symbols",
     .title = tr("Reuse art with symbols"),
     .summary = tr("Change one symbol and every copy follows."),
     .section = order,
     .keywords = "symbol instance place redefine break link repeat",
     .paragraphs = {tr("A symbol is art you use many times, such as an icon or a button. Its copies stay linked to it, "
                       "wherever you place them."),
                    tr("Copies take almost no space in the file, so even hundreds of them keep it small and quick.")},
     .steps = {tr("Select the art and press {key:f8} for [Turn into Symbol]."),
               tr("Find it under [Symbols] in the [Design] tab and click [Place] for another copy."),
               tr("Move, scale and turn each copy as you like."),
               tr("To change every copy, select the new art and click [Replace with selection] on the symbol."),
               tr("Choose [Unlink from Symbol] in the [Object] menu to make one copy an ordinary group again.")},
     .note =
         tr("An icon set kept as symbols stays consistent: fix a stroke once and every screen that uses it is fixed "
            "too."),
     .picture = {"badge", {290, 535, 738, 815}},
     .show_me =
         ShowMe{.sample = "badge",
                .target = "tab: design",
                .title = tr("Symbols"),
                .body = tr("Turn something you use often into a symbol: place it many times and change every copy "
                           "at once.")}},
};

// The left half as a small picture looks when it is enlarged.
gui::Image with_coarse_half(const raster::Picture& picture) {
    // Sets how coarse the left half looks, whatever the size of the picture: more cells make
    // smaller squares. They are counted across the whole width, so about 22 of them lie in the
    // half that is changed.
    constexpr int cells = 44;  // across the picture
    // The division drops the rest: a picture 900 wide gets cells of 20 and so 45 of them across.
    // Below 44 pixels it would give 0, and the loop divides by the cell; with 1 instead, each
    // pixel is its own cell and the picture stays as it is.
    const int width = picture.width(), height = picture.height(), cell = std::max(width / cells, 1);
    // A copy of all pixels at full size, in rows of exactly `width`. The right half is finished
    // with this, since the loop writes to the left one only. The given picture stays untouched,
    // which matters as it is held by a shared image.
    std::vector<std::uint32_t> pixels = picture.halved(0).px;
    // Every row is visited, but only the columns left of the middle. With an odd width the middle
    // column stays sharp: of 881 columns, 440 are coarse and 441 are not.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width / 2; ++x) {
            // Rounds down to the corner of the cell and goes on to its middle, so all pixels of a
            // cell read the same place. With cells of 20, the pixel (27, 5) takes the colour at
            // (30, 10). A cell cut off by the lower edge may have its middle outside: at a height
            // of 50, row 45 would read row 50 and is held at 49 instead.
            const int from_x = std::min(x / cell * cell + cell / 2, width - 1),
                      from_y = std::min(y / cell * cell + cell / 2, height - 1);
            // One pixel stands for the whole cell and nothing is averaged, which gives squares
            // with hard edges and only colours that the picture already has.
            pixels[y * width + x] = picture.halved(0).px[from_y * width + from_x];
        }
    // The pixels are moved, not copied again, and must number width times height. The result is a
    // new picture, independent of the one passed in.
    return std::make_shared<raster::Picture>(width, height, std::move(pixels));
}

}  // namespace

// The view needs no owner: the rows are constants that last as long as the program, so references
// to a lesson stay valid too. Their order is that of the table, which begins with "start".
std::span<const Lesson> lessons() { return rows; }

gui::Image picture_of(const Lesson& lesson, double width) {
    const LessonPicture& picture = lesson.picture;
    // Samples are found by name, so the name in the row has to match one of them exactly. A sample
    // renamed elsewhere still compiles here and shows up only as a lesson without a picture.
    const Sample* sample = sample_named(picture.sample);
    if (!sample) return {};
    // The drawing is taken out of the temporary that draw_sample returns, so it lives on for the
    // rendering below. Nothing is kept between calls: each one draws the sample again, and a
    // caller who needs the picture often should hold on to it.
    const Document drawing = draw_sample(*sample).drawing;
    // Only the width is passed, together with the part to show. The background and outline come
    // from the row; the points lesson asks for outlines, and rows without a background use the
    // default. This is the overload for drawings, not the one for lessons, so it doesn't call
    // itself.
    const gui::Image whole =
        picture_of(drawing, picture.part, width, {.background = picture.background, .outline = picture.outline});
    // Rendering may give no image, so this is tested before the picture is read. Only the trace
    // lesson asks for the coarse half: there one picture shows the pixels on the left and the
    // shapes on the right.
    return picture.coarse_half && whole ? with_coarse_half(*whole) : whole;
}

void show_me(Editor& editor, const Lesson& lesson) {
    // The trace lesson has nothing to show in this way, and for it the call does nothing: no
    // document is opened and the tool stays as it was.
    if (!lesson.show_me) return;
    const ShowMe& shown = *lesson.show_me;
    // A row without a sample, as for shapes, starts on an empty page of the first size in the
    // list, which therefore must not be empty. A misspelt sample name ends up there as well,
    // without a message.
    if (const Sample* sample = sample_named(shown.sample))
        open_sample(editor, *sample);
    else
        open_page(editor, page_sizes().front());
    // Begins with the row's own words. Six lessons, such as export and artboards, name a target
    // and no tool, and for them this note is used as it is.
    TourStep note{shown.target, shown.title, shown.body};
    if (shown.tool) {
        // Follows the opening of the document, so the tool is chosen in the editor as the lesson
        // leaves it for the reader.
        set_tool(editor, shown.tool);
        // The other six name a tool and no target, so the note points at that tool and borrows its
        // name and description. The whole note is replaced: a title or body in such a row would be
        // lost unless it also has a target. With both, the tool is picked and the row's own note
        // is kept.
        if (note.target.empty())
            note = {"tool: " + std::string(shown.tool->id), shown.tool->name, shown.tool->description};
    }
    // The document and its controls come first.
    gui::after(350, on(editor,
                       [note](Editor& editor) {
                           if (editor.window) start_tour({note}, *editor.window);
                       }))
        .detach();
}
