#include "editor/window/home.h"

#include "base/utf8.h"
#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/files/open.h"
#include "editor/files/recent.h"
#include "editor/shown_document.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "ui/looks.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

El section(Tr title, El content) { return col().gap(8).add(text_in(type::body_bold, title), std::move(content)); }

El open_documents(Editor& editor) {
    El all = row().wrap().gap(8);
    for (std::size_t i = 0; i != editor.tabs.size(); ++i)
        all.add(
            Button{.id = {"open-tab", i}, .label = editor.tabs[i]->title, .on_click = on(editor, switch_document, i)});
    return section(tr("Open now"), all);
}

El recent_documents(Editor& editor) {
    const Theme& t = theme();
    El all = col().gap(2).margin({.left = -8});
    for (std::size_t i = 0; i != recent_files().size(); ++i) {
        const std::filesystem::path& file = recent_files()[i];
        const std::string name = mended_utf8(file.filename().string()),
                          folder = mended_utf8(file.parent_path().string());
        all.add(on_press(row().id({"recent", i}), on(editor, open_recent, i))
                    .h(32)
                    .items(Center)
                    .gap(8)
                    .pad_x(8)
                    .radius(6)
                    .cursor(Cursor::hand)
                    .hover(look().bg(t.foreground.alpha(0.05f)))
                    .focus_ring(keyboard_ring())
                    .role(Role::button, name)
                    .add(icon("file-text", 16).color(t.muted_foreground), text(name).max_w(320).ellipsis(),
                         text(folder).min_w(0).ellipsis().color(t.muted_foreground)));
    }
    return section(tr("Open Recent"), all);
}

}  // namespace

El home(Editor& editor) {
    El all = col().w(full).max_w(720).gap(28).pad(24);
    if (!editor.tabs.empty()) all.add(open_documents(editor));
    if (editor.start_screen) return col().fill().min_h(0).add(all, editor.start_screen);
    all.add(row().gap(8).add(Button{.id = "home-new",
                                    .label = tr("New Document…"),
                                    .kind = ButtonKind::primary,
                                    .action = action("vector::NewDocument")},
                             Button{.id = "home-open", .label = tr("Open…"), .action = action("vector::Open")}));
    if (!recent_files().empty()) all.add(recent_documents(editor));
    return col().fill().min_h(0).items(Center).scroll_y().add(all);
}
