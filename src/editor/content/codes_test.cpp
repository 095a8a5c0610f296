/*
 * Checks codes from the bare outlines up to the sheet in which people change them. The first tests
 * call encode and draw_code directly and compare widths, messages and positions. The last one is a
 * single long session in a test window: it makes a code, then changes its text, kind, place,
 * colour and height in turn, and each part starts from what the part before it left selected and
 * drawn. Its parts can't be reordered or taken out alone.
 */
#include "editor/content/codes.h"

#include <gtest/gtest.h>

#include "document/commands/appearance.h"
#include "document/commands/transform.h"
#include "document/paints.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/new_object.h"
#include "editor/sheets/code.h"
#include "geometry/combine.h"
#include "geometry/path_bounds.h"

namespace {

// Readers of codes say whether the bars are right; this says which texts can be codes, and how wide they are.
TEST(Codes, TakeWhatTheirKindCanSay) {
    using enum CodeKind;
    // The weighted sum of these twelve digits is 89, so their check digit is 1: the cases below
    // add 1 for a right number and 2 for a wrong one. The long text is one byte over the limit.
    const std::string digits = "400638133393", long_text(1001, 'x');
    const struct {
        const char* name;
        CodeKind kind;
        std::string text;
        double width;  // of all bars; 0: there is no such code
        const char* says = "";
    } cases[] = {
        {"a short address is the smallest code", qr, "example.com", 21 * 3},
        {"letters with accents say that they are UTF-8", qr, "Grüße aus Köln", 25 * 3},
        {"white space alone is nothing", qr, " \t ", 0, "Type the text for the code first."},
        {"1,000 bytes are enough", qr, long_text, 0, "The text is too long for this kind of code."},
        {"the check digit is worked out", ean13, digits, 95},
        {"or compared, with white space around", ean13, " " + digits + "1 ", 95},
        {"and may be wrong", ean13, digits + "2", 0,
         "The last digit does not match the others. Leave it off and it is worked out for you."},
        {"eleven digits are one too few", ean13, "40063813339", 0,
         "This kind takes digits only, and the right number of them."},
        {"a letter is no digit", ean13, "40063813339x", 0,
         "This kind takes digits only, and the right number of them."},
        {"UPC-A is shorter by one", upc_a, "03600029145", 95},
        {"and takes no more", upc_a, "0036000291452", 0, "This kind takes digits only, and the right number of them."},
        {"a character takes eleven bars", code128, "Vorm 1", 11 * 6 + 35},
        {"80 of them are enough", code128, std::string(81, 'x'), 0, "The text is too long for this kind of code."},
        {"none has an accent", code128, "é", 0, "Code 128 takes letters, digits and signs without accents only."},
        {"or is a tab", code128, "a\tb", 0, "Code 128 takes letters, digits and signs without accents only."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto bars = encode({c.kind, c.text});
        // A width of 0 marks a text that must be refused. A mismatch ends the whole test here, so
        // the cases after it don't run; the trace tells which one it was.
        ASSERT_EQ(bars.has_value(), c.width > 0);
        if (bars)
            EXPECT_EQ(bounds(*bars).width(), c.width);
        else
            EXPECT_EQ(bars.error().message, c.says);
    }
}

TEST(Codes, AreOutlinesOfTheirDarkAreas) {
    // Uniting the code once more must find nothing to join. If the rows were still separate
    // rectangles, their shared edges would go and the number of path elements would change.
    const FilledPath code{*encode({CodeKind::qr, "example.com"})};
    EXPECT_EQ(boolean_paths(CombineOp::unite, {&code, 1}).size(), code.path.size()) << "nothing is cut twice";
}

TEST(Codes, RememberWhatTheySay) {
    Document drawing = new_default_document();
    // The space at the end is there to show that the name and the code keep it, while the words
    // below the bars don't.
    const Code code{CodeKind::upc_a, "03600029145 "};
    const auto node = draw_code(drawing, code, {100, 200});
    ASSERT_TRUE(node);
    EXPECT_EQ(node->name, "UPC-A: 03600029145 ");
    EXPECT_EQ(node->code, code);
    const Nodes& parts = *children(*node);
    ASSERT_EQ(parts.size(), 2U);
    // The bars reach from 10 to 105 and so have their middle at 57.5. Moving that to 100 takes
    // 42.5, which is rounded to 43: the bars begin at 53 and end at 148.
    EXPECT_EQ(bounds(std::get<PathObject>(parts[0]->kind).path), (Rect{53, 170, 148, 230})) << "on whole points";
    EXPECT_EQ(std::get<TextObject>(parts[1]->kind).paragraphs[0].runs[0].text, "036000291452");
}

TEST(Codes, CanBeChangedInTheirPlace) {
    TestEditor editor;
    gui::Stage& stage = editor.stage;
    editor.open_window();

    open_code_sheet(*editor);
    stage.click("code-ok");
    // With nothing typed the sheet must stay open and say why, so that the typing below still goes
    // into it.
    EXPECT_NE(stage.text("dialog#0").find("Type the text"), std::string::npos);
    stage.type("example.com");
    stage.key("enter");
    stage.settle();
    ASSERT_EQ(editor->selection().size(), 1U);
    const Id code = editor->selection()[0];
    EXPECT_EQ(editor.node(code).code, (Code{CodeKind::qr, "example.com"}));

    const double width = editor->selection_bounds()->width();
    open_code_sheet(*editor);
    // A text of 112 characters needs more modules than the 21 across of the first code. At 3 units
    // each it would come out wider, so the sheet has to fit it to the old width.
    stage.type("example.com/" + std::string(100, 'a'));
    stage.key("enter");
    stage.settle();
    EXPECT_NEAR(editor->selection_bounds()->width(), width, 1e-6) << "a longer text takes no more room";
    // Brings back "example.com", which the change of kind below expects to find.
    run(*editor, "vector::Undo");

    // Also when it was moved meanwhile.
    const Color red{1, 0, 0, 1};
    edit(*editor, tr("Move"), [&](Edit& e) {
        // Set on the group itself, so it shows whether the new bars take over the place of the
        // group and not only its parts.
        find_node_mut(e.drawing(), code)->transform.e = 70;
        set_selection_fill(e.drawing(), {&code, 1}, red);
    });
    open_code_sheet(*editor);
    // The fourth kind, Code 128, by the order of CodeKind.
    stage.click("code-kind/#3");
    stage.click("code-ok");
    stage.settle();
    EXPECT_EQ(editor->selection(), std::vector{code});
    EXPECT_EQ(editor.node(code).code, (Code{CodeKind::code128, "example.com"}));
    EXPECT_EQ(editor.node(code).transform.e, 70);
    // Goes through the bars and the words, as both are drawn anew in black and must get the red
    // back.
    for (const auto& part : *children(editor.node(code))) EXPECT_EQ(*appearance(*part), plain_fill(red));
    EXPECT_EQ(editor.step(), "Barcode");

    // By the words below the bars, which would else go on saying the old ones.
    const Rect box = *editor->selection_bounds();
    run(*editor, "vector::ToolText");
    // The words are the lowest part of the group, so a point 3 above its lower edge lies on them
    // and not on the bars.
    stage.press(editor->canvas_at + editor->view().to_screen({box.center().x, box.y1 - 3}));
    stage.release();
    stage.settle();
    stage.type("example.net");
    stage.key("enter");
    stage.settle();
    EXPECT_EQ(editor.node(code).code, (Code{CodeKind::code128, "example.net"}));

    // Made lower, for a series of labels.
    edit(*editor, tr("Scale"),
         [&](Edit& e) { transform_node(*find_node_mut(e.drawing(), code), {}, scaling(1, 0.5), Patterns::follow, 1); });
    const Rect lower = *editor->selection_bounds();
    open_code_sheet(*editor);
    // As long as the text before it, so the bars need the same 11 * 11 + 35 = 156 modules and only
    // the halved height is put to the test.
    stage.type("example.org");
    stage.key("enter");
    stage.settle();
    const Rect now = *editor->selection_bounds();
    EXPECT_NEAR(now.width(), lower.width(), 1e-6);
    // The bounds take in the words too, so the height is compared less strictly than the width.
    EXPECT_NEAR(now.height(), lower.height(), 0.5);

    // Phones tell the parts of a contact by its lines.
    open_code_sheet(*editor);
    stage.click("code-kind/#0");
    stage.click("code-text");
    gui::clipboard().set_text("BEGIN:VCARD\r\nFN:Ada\r\nEND:VCARD");
    // Selects the old text first, so that the paste replaces it.
    stage.key("ctrl-a");
    stage.key("ctrl-v");
    stage.key("enter");
    stage.settle();
    // The line breaks of the clipboard arrive as plain "\n". The code keeps them, while the name
    // shows spaces.
    EXPECT_EQ(editor.node(code).code, (Code{CodeKind::qr, "BEGIN:VCARD\nFN:Ada\nEND:VCARD"}));
    EXPECT_EQ(editor.node(code).name, "QR: BEGIN:VCARD FN:Ada END:VCARD");

    // A new one needs a layer to lie on.
    edit(*editor, tr("Lock"), [](Edit& e) {
        e.drawing().layers.edit_each([](Node& layer) { layer.locked = true; });
        // Without a selection the sheet makes a new code instead of changing the old one.
        e.selection.clear();
    });
    open_code_sheet(*editor);
    stage.type("example.com");
    stage.key("enter");
    // The last step is still the lock, so nothing was added to the drawing.
    EXPECT_EQ(editor.step(), "Lock");
    EXPECT_TRUE(stage.text("toast").starts_with("The layer is locked or hidden.")) << stage.text("toast");
    edit(*editor, "Template", [](Edit& e) {
        e.drawing().layers.edit_each([](Node& layer) {
            // Unlocked again, or the message could still be about the lock.
            layer.locked = false;
            std::get<Layer>(layer.kind).is_template = true;
        });
    });
    // The call shows the message that the next line reads, so the two must stay in this order.
    EXPECT_FALSE(has_editable_layer(*editor));
    EXPECT_TRUE(stage.text("toast").starts_with("This layer is a template.")) << stage.text("toast");
}

}  // namespace
