/*
 * Puts a QR code or barcode into the drawing, or changes the selected one, through a sheet with a
 * kind and a text. open_code_sheet settles which of the two it is and gives the sheet an id or
 * none. The sheet's apply first tries the text with encode, and only a text that passes reaches
 * the edit in which place_code draws it. A changed code takes over the centre and looks of the old
 * one, and its size too if both are QR codes or both are barcodes.
 */
#include "editor/sheets/code.h"

#include <algorithm>

#include "base/utf8.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/commands/artboards.h"
#include "editor/content/codes.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "editor/edit.h"
#include "editor/new_object.h"
#include "geometry/path_bounds.h"
#include "gui/kit/input.h"
#include "gui/kit/theme.h"
#include "ui/colors.h"
#include "ui/toast.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

constexpr std::size_t longest_text = 1001;  // characters; one more than a code can hold, to say so

// The kind's number is the index, so the order of the hints has to follow that of CodeKind, and a
// new kind needs a hint here as well.
Tr hint(CodeKind kind) {
    static constexpr Tr hints[] = {
        tr("A web address, a phone number or any text. Phones read it with the camera."),
        tr("12 digits; the 13th, the check digit, is added for you."),
        tr("11 digits; the 12th, the check digit, is added for you."),
        tr("Letters, digits and signs without accents, up to 80."),
    };
    return hints[static_cast<std::size_t>(kind)];
}

// The room of a code's bars, in its own coordinates.
std::optional<Rect> room_of(const Node& code) {
    // The bars are the first part of the code. A node without parts, or with something other than
    // a path in front, has no room, and place_code then draws as if there were no size to keep.
    const Nodes* parts = children(code);
    const auto* bars = parts && !parts->empty() ? std::get_if<PathObject>(&parts->front()->kind) : nullptr;
    if (!bars) return {};
    return bounds(bars->path, parts->front()->transform);
}

// A longer text needs more squares, but the code's place on the page stays as large.
void keep_size(const Rect& before, Node& code) {
    // The path itself is scaled about its own centre, by one factor for both directions as the
    // squares fill a square: 60 wide before and 30 now gives 2. The code isn't moved here, since
    // place_code has already asked for the old centre. It needs a code whose first part is a path,
    // because room_of is read without a test.
    Node& squares = children(code)->edit(0).edit();
    const Rect now = *room_of(code);
    const double by = before.width() / now.width();
    transform(std::get<PathObject>(squares.kind).path,
              translation(now.center()) * scaling(by, by) * translation(Point() - now.center()));
}

// Bars stay as wide and as high as people have made them, also where there are more or fewer.
void keep_stretch(const Rect& before, const Code& old, Node& code) {
    // The old text is encoded again to learn how large its bars are when nobody has stretched
    // them. Bars drawn 100 by 50 that now measure 200 by 50 were stretched by 2 and 1, so new bars
    // of 120 become 240 wide. If the old text can't be encoded, the new code keeps the size it was
    // drawn with.
    const auto unchanged = encode(old);
    if (!unchanged) return;
    const Rect drawn = bounds(*unchanged);
    const Transform stretch =
        translation(before.center()) * scaling(before.width() / drawn.width(), before.height() / drawn.height()) *
        translation(Point() - room_of(code)->center());
    // Bars and words get the same transform, put in front of their own, so they keep their places
    // relative to each other.
    children(code)->edit_each([&](Node& part) { part.transform = stretch * part.transform; });
}

// The new bars and words look like those before them; words that come to bars look like these.
void keep_looks(const Nodes& before, Nodes& after) {
    // Parts are matched by position, and those past the end of the old list take its last look:
    // with one old part and three new ones, all three look like that one. Without old parts, the
    // new ones stay as drawn.
    for (std::size_t i = 0; i != after.size() && !before.empty(); ++i)
        if (const Appearance* look = appearance(*before[std::min(i, before.size() - 1)]))
            *appearance(after.edit(i).edit()) = *look;
}

// Puts the code into the place of another one, or into the middle of the artboard.
Result<void> place_code(Edit& e, const Code& code, std::optional<Id> replaced, Point middle) {
    // If the object with that id is no longer there, the code goes in as a new one.
    const auto old = replaced ? find_node(e.drawing(), *replaced) : std::nullopt;
    const auto room = old ? room_of(*old->node) : std::nullopt;
    if (room) middle = room->center();
    auto made = draw_code(e.drawing(), code, middle);
    if (!made) return fail(made.error());
    if (room && old->node->code) {
        // Between a QR code and a barcode neither size is kept, as their proportions have nothing
        // in common; only the centre stays.
        const bool were_squares = old->node->code->kind == CodeKind::qr, are_squares = code.kind == CodeKind::qr;
        if (were_squares && are_squares) keep_size(*room, *made);
        if (!were_squares && !are_squares) keep_stretch(*room, *old->node->code, *made);
    }
    if (old) {
        // Only name, kind and code are exchanged. The node keeps its id, its transform and its
        // place in the tree, so the selection still holds. The looks have to be copied before the
        // kind is moved, as that replaces the old parts they are read from.
        Node& node = *find_node_mut(e.drawing(), *replaced);
        if (const Nodes* parts = children(node)) keep_looks(*parts, *children(*made));
        node.name = std::move(made->name);
        node.kind = std::move(made->kind);
        node.code = std::move(made->code);
        e.selection = {*replaced};
    } else {
        const auto added = add_object(e, std::move(*made));
        if (!added) return fail(added.error());
        e.selection = {*added};
    }
    return {};
}

// The members' order matters: typing subscribes to text while the sheet is being made, so text has
// to be declared before it.
struct CodeSheet final : Sheet {
    CodeSheet(std::optional<Id> changed, const Code& code)
        : Sheet(tr("Barcode or QR code"), changed ? tr("Change") : tr("Insert")), changed(changed), kind(code.kind) {
        id = "code";
        text->keeps_breaks = true;  // contacts and payments have a line for each of their parts
        text->set_text(code.text);
    }

    El body(Window&) override {
        El all = col().gap(12).add(
            labelled_row(
                tr("Kind"),
                Choices<CodeKind>{
                    .id = "code-kind",
                    .choices = {{label_of(CodeKind::qr), CodeKind::qr},
                                {label_of(CodeKind::ean13), CodeKind::ean13},
                                {label_of(CodeKind::upc_a), CodeKind::upc_a},
                                {label_of(CodeKind::code128), CodeKind::code128}},
                    .value = kind,
                    .on_change = bind(&CodeSheet::choose)}),
            labelled_row(tr("Text"), TextField{.input = text, .id = "code-text", .name = tr("Text")}),
            text_in(type::body, hint(kind)).color(theme().muted_foreground));
        if (!problem.empty()) all.add(text_in(type::body, problem).color(colors().warning).role(Role::status, problem));
        return all;
    }

    // False goes with a problem that people can mend in the sheet; once the text can be encoded,
    // the answer is true whatever the edit brings.
    bool apply(Editor& editor) override {
        // A text of 5000 characters is cut to 1001, which is still too long, so encode refuses it
        // instead of a shortened text going in unnoticed.
        Code code{kind, first_chars(text->text(), longest_text)};
        // The field takes line breaks for each kind, but only QR codes keep them: "AB", a break
        // and "12" becomes "AB 12" in a barcode.
        if (kind != CodeKind::qr) std::ranges::replace(code.text, '\n', ' ');
        if (const auto bars = encode(code); !bars) {
            problem = bars.error().message;
            editor.window->focus(text->focus());
            notify();
            return false;
        }
        const OpenDocument* document = editor.document();
        if (!document) return true;
        constexpr double size = 20;
        const Point middle = document->active_artboard().center();
        // This is asked before the edit, as the new bars would lie on that very spot afterwards. A
        // changed code brings no such message.
        const bool is_dark = !changed && is_dark_at(editor, middle, size);
        const bool done = edit(editor, tr("Barcode"), [&](Edit& e) { return place_code(e, code, changed, middle); });
        if (done && is_dark)
            show_toast(
                {.message = tr("The page is dark here. Scanners need a light ground: draw a white shape behind the "
                               "code.")});
        return true;
    }

    Entity<TextInput> text = make<TextInput>();

private:
    // A problem belongs to the kind it was found with, so another kind starts without one.
    void choose(CodeKind chosen) {
        kind = chosen;
        problem.clear();
        notify();
    }
    // The message goes at the first change of the text. Later changes find it empty and cause no
    // further notify.
    void typed(InputEvent event) {
        if (event == InputEvent::changed && !problem.empty()) {
            problem.clear();
            notify();
        }
    }

    // An id rather than a node, so place_code looks the object up again when the sheet is applied.
    std::optional<Id> changed;
    CodeKind kind;
    Subscription typing = subscribe<InputEvent>(text, bind(&CodeSheet::typed));
    std::string problem;
};

}  // namespace

void open_code_sheet(Editor& editor) {
    if (!editor.document()) return;
    // This comes first because apply centres a new code on the active artboard, which should be
    // the one in view.
    turn_to_seen_artboard(editor);
    std::optional<Id> changed;
    std::optional<Code> code;
    // Only a single selected object that holds a code is changed. The id and the code are set
    // together; with neither, the sheet starts from a default Code and inserts.
    if (editor.selection().size() == 1)
        if (const auto found = find_node(editor.document()->history.state().drawing, editor.selection().front()))
            if ((code = found->node->code)) changed = found->node->id;
    const auto sheet = make<CodeSheet>(changed, code.value_or(Code()));
    open_sheet(editor, sheet, 480);
    editor.window->focus(sheet->text->focus());
}

std::span<const Action> code_actions() {
    // Static, because the span that is returned only points to these rows.
    static constexpr Action rows[] = {
        {"vector::InsertCode",
         tr("Barcode or QR Code…"),
         {},
         {"Barcode, QR Code, EAN, UPC, Code 128"},
         runs<open_code_sheet>,
         has_document},
    };
    return rows;
}
