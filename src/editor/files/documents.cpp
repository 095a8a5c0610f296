#include "editor/files/documents.h"

#include <algorithm>

#include "base/version.h"
#include "document/create.h"
#include "editor/editor.h"
#include "editor/files/autosave.h"
#include "editor/preferences.h"
#include "editor/shown_document.h"
#include "platform/system.h"

namespace {
struct Numbers {
    std::uint32_t last = 0;
};
}  // namespace

std::string name_of(const OpenDocument& tab) {
    // Only what was opened from a file has an ending: "Poster 2.0" is a whole name.
    std::string name = tab.path ? std::filesystem::path(tab.title).stem().string() : tab.title;
    std::ranges::replace(name, '/', '_');
    return name.empty() ? std::string(tr("Untitled").text()) : name;
}

std::filesystem::path samples_folder() {
    const auto folders = platform::folders(std::string(app_id));
    return folders ? folders->data / "samples" : std::filesystem::path();
}

static bool is_sample(const DocumentTab& tab) { return tab.path && tab.path->parent_path() == samples_folder(); }

std::filesystem::path folder_of(const OpenDocument& tab) {
    return tab.path && !is_sample(tab) ? tab.path->parent_path() : platform::documents();
}

OpenDocument& add_tab(Editor& editor, DocumentTab tab, const gui::Fn<void()>& kept) {
    tab.number = ++editor.own<Numbers>().last;
    if (is_sample(tab)) tab.needs_save_as = true;
    OpenDocument& added = *editor.tabs.emplace_back(std::make_unique<OpenDocument>(std::move(tab)));
    if (added.is_modified()) autosave(editor, added, kept);
    return added;
}

void add_document(Editor& editor, DocumentTab tab) {
    add_tab(editor, std::move(tab));
    switch_document(editor, editor.tabs.size() - 1);
}

void add_new_document(Editor& editor) {
    DocumentState drawing(new_default_document());
    drawing.settings.edit().units = preferences().units;
    add_document(editor, DocumentTab(std::move(drawing)));
}

void close_document(Editor& editor, std::uint32_t number) {
    const auto closed = std::ranges::find(editor.tabs, number, [](const auto& tab) { return tab->number; });
    if (closed == editor.tabs.end()) return;
    const auto index = static_cast<std::size_t>(closed - editor.tabs.begin());
    const bool was_shown = index == editor.active_tab;
    if (was_shown) {
        finish_work(editor);
        editor.forget_drawing();
    }
    discard_journal(**closed);
    editor.tabs.erase(closed);

    if (editor.tabs.empty())
        editor.active_tab.reset();
    else if (was_shown)
        editor.active_tab = std::min(index, editor.tabs.size() - 1);
    else if (editor.active_tab && *editor.active_tab > index)
        --*editor.active_tab;
    if (was_shown && editor.document()) show_active_document(editor);
    editor.notify();
}
