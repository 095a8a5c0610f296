#include "editor/window/unseen_changes.h"

#include <fmt/ranges.h>

#include <utility>

#include "editor/editor.h"
#include "editor/window/selection_summary.h"

using namespace gui;

namespace {

struct Heard {
    std::uint32_t document = 0;
    std::uint64_t selection = 0;
    std::string words;

    bool operator==(const Heard&) const = default;
};

struct Changes {
    Heard heard;  // last, with the drawing as it was then
    std::size_t step = 0;
    std::uint64_t revision = 0;
    std::vector<std::string> names;  // each once, however often its key was pressed in a row
    bool may_be_slips = false;       // made by keys of the canvas, and not by a button
    bool are_told = true;
    double told_at = 0;
    std::uint64_t times_told = 0;
    Subscription pause;

    std::string words() const { return fmt::format("{}", fmt::join(names, ". ")); }
};

std::string name_of_change(const History& history, std::size_t step_before) {
    const bool is_back = history.current < step_before && history.current + 1 < history.steps.size();
    if (!is_back) return std::string(history.steps[history.current].label);
    return fill(tr("Undo {step}"), {{"step", history.steps[history.current + 1].label}});
}

}  // namespace

El unseen_changes(const Editor& editor, const Window& window, std::string_view words) {
    const OpenDocument* const tab = editor.document();
    if (!tab) return {};
    const History& history = tab->history;
    Changes& changes = editor.own<Changes>();
    Heard heard{tab->number, selection_summary(editor).occasion, std::string(words)};
    const bool is_other = heard.document != changes.heard.document, sounds_alike = heard == changes.heard;
    changes.heard = std::move(heard);
    // What is typed into a field is heard there, and the words of the canvas only on it.
    const bool is_silent =
        !editor.text_edit && !editor.drag && !window.focus_in_field() && !is_other &&
        (sounds_alike || window.focused() != editor.canvas_focus);
    const std::size_t step_before = std::exchange(changes.step, history.current);
    const bool is_change = std::exchange(changes.revision, history.content_revision) != history.content_revision;
    if (changes.may_be_slips && !changes.names.empty() && window.has_cut_off(changes.words(), changes.told_at))
        changes.are_told = false;
    if (changes.are_told && (is_change || !sounds_alike)) changes.names.clear();
    if (is_change && is_silent) {
        std::string name = name_of_change(history, step_before);
        if (changes.names.empty() || changes.names.back() != name) changes.names.push_back(std::move(name));
        changes.may_be_slips = window.focused() == editor.canvas_focus;
        changes.are_told = false;
    }
    if (changes.names.empty()) return {};

    const double left = window.until_pause();
    changes.pause = left > 0 && !changes.are_told ? after(left, refresh_windows) : Subscription();
    if (left == 0 && !std::exchange(changes.are_told, true)) {
        changes.told_at = now();
        ++changes.times_told;
    }
    if (!changes.are_told) return {};
    return row().id("unseen-changes").role(Role::status, changes.words(), {}, changes.times_told);
}
