#include "editor/window/title_bar.h"

#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/hooks.h"
#include "editor/long_edit.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "gui/kit/controls.h"
#include "ui/colors.h"
#include "ui/doc_title.h"
#include "ui/icon_button.h"
#include "ui/looks.h"
#include "ui/segmented_control.h"
#include "ui/tour.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

Tr save_state(const OpenDocument& document) {
    if (document.is_clean()) return document.path ? tr("Saved") : tr("Not saved yet");
    const bool is_kept =
        document.journaled && !document.autosaving && document.last_autosave >= document.history.last_change_time;
    return is_kept ? tr("Edited, a copy is kept") : tr("Edited");
}

El icon_command(const char* id, const char* icon, Text title, const char* name) {
    return row().add(IconButton{.id = id, .icon = {icon}, .tip = {std::move(title)}, .action = action(name)});
}

void add_document(TitleBar& bar, const Editor& editor) {
    const OpenDocument& document = *editor.document();
    const History& history = document.history;
    const auto with_step = [&](Tr text, std::size_t step) { return fill(text, {{"step", history.steps[step].label}}); };
    const bool draws = editor.canvas_tool().has_begun();  // then the points of the path are undone first
    const bool undoes_step = history.current > 0 && !draws && !awaits_change(document);
    const bool can_redo = history.current + 1 < history.steps.size() && !draws;
    bar.leading.push_back(icon_command(
        "undo", "undo-2", undoes_step ? Text(with_step(tr("Undo {step}"), history.current)) : tr("Undo"),
        "vector::Undo"));
    bar.leading.push_back(icon_command(
        "redo", "redo-2", can_redo ? Text(with_step(tr("Redo {step}"), history.current + 1)) : tr("Redo"),
        "vector::Redo"));
    // Last: its words change while people undo, and the buttons must stay below the pointer.
    bar.leading.push_back(
        row().min_w(0).add(DocTitle{document.title, save_state(document), hex("#f2711c"), {"pen-tool"}}));
}

void set_mode(bool advanced) {
    change_preferences([advanced](Preferences& p) { p.advanced = advanced; });
}

El mode_switch() {
    const Tip tip{tr("Simple or Advanced"),
                  tr("Simple shows the essentials with labels. Advanced shows every tool and panel. Your work is the "
                     "same in both.")};
    return row().add(SegmentedControl{
        .id = "mode-switch",
        .segments = {{tr("Simple"), {}, tip}, {tr("Advanced"), {}, tip}},
        .selected = preferences().advanced,
        .on_change = [](std::size_t mode) { set_mode(mode == 1); },
        .compact = true,
        .name = tip.title});
}

// While assistants can work in the drawing.
std::optional<OverflowChild> ai_connect_chip() {
    const AiStatus* status = gui::global<AiStatus>();
    if (!status || !status->on || !find_action("shell::AiConnectSettings")) return {};
    const bool is_connected = !status->assistant.empty();
    const Text words =
        !is_connected
            ? Text(tr("AI Connect on"))
            : fill(status->working ? tr("{client} is working") : tr("{client} connected"),
                   {{"client", status->assistant}});
    const EditorAction settings = action("shell::AiConnectSettings");
    const UiColors& c = colors();
    const Tooltip tip{words, tr("AI Connect is on for this session. Click to see who is connected or to turn it off.")};
    const El dot = row().size(6).radius(3).shrink(0).bg(is_connected ? c.success : c.text_faint);
    const El chip =
        on_press(row().id("ai-connect-chip"), dispatch(settings))
            .h(24)
            .shrink(0)
            .items(Center)
            .gap(6)
            .pad_x(10)
            .radius(12)
            .bg(is_connected ? c.success_tint : c.inset)
            .cursor(Cursor::hand)
            .focus_ring(keyboard_ring())
            .role(Role::button, words)
            .tooltip(tip)
            .add(dot, text_in(type::small, words).color(c.text));
    return OverflowChild{chip, MenuEntry{.label = words, .action = settings}};
}

void toggle_help(Editor& editor) {
    editor.help_open = !editor.help_open;
    editor.notify();
}

}  // namespace

TitleBar title_bar(Editor& editor) {
    const bool advanced = preferences().advanced;
    const OpenDocument* document = editor.document();

    TitleBar bar{.menu = MenuStrip{.compact = true}};
    bar.leading.push_back(row().add(IconButton{
        .id = "home",
        .icon = {"house"},
        .tip = {tr("Start screen")},
        .action = action("vector::ShowStart"),
        .selected = !document}));
    if (document) add_document(bar, editor);

    bar.trailing = {
        {mode_switch(),
         MenuEntry{
             .label = tr("Advanced"), .run = [advanced] { set_mode(!advanced); }, .symbol = {advanced ? "check" : ""}}},
        {icon_command("search", "search", tr("Find a command"), "vector::CommandPalette"),
         MenuEntry{.label = tr("Find a command"), .action = action("vector::CommandPalette"), .symbol = {"search"}}},
        {row().add(IconButton{
             .id = "help",
             .icon = {"circle-question-mark"},
             .tip = {tr("Help")},
             .on_click = on(editor, toggle_help),
             .selected = editor.help_open,
             .disabled = !editor.help_panel}),
         MenuEntry{.label = tr("Help"), .run = on(editor, toggle_help), .symbol = {"circle-question-mark"}}},
    };
    if (auto chip = ai_connect_chip()) bar.trailing.insert(bar.trailing.begin(), std::move(*chip));
    if (document)
        bar.trailing.push_back({tour_target(
            row().add(Button{
                .id = "export",
                .label = tr("Export"),
                .kind = ButtonKind::primary,
                .action = action("vector::Export"),
                .tooltip_detail = tr("Save a copy for sharing, printing or the web. Your drawing stays as it is.")}),
            "export")});
    return bar;
}
