#include "editor/inspector/note.h"

#include <fmt/format.h>

#include "base/utf8.h"
#include "document/tree.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "gui/kit/input.h"

using namespace gui;

namespace {

constexpr std::size_t longest_note = 2000;  // characters

// Belongs to one object: when the person goes on to another one, what was typed still reaches the first.
struct NoteField final : Object {
    NoteField(Editor& editor, Id object) : editor(editor), document(editor.document()->number), object(object) {}

    const Weak<Editor> editor;
    const std::uint32_t document;
    const Id object;
    Entity<TextInput> input = make<TextInput>();
    std::string stored;
    Subscription events = subscribe<InputEvent>(input, bind(&NoteField::heard));

    void heard(InputEvent event) {
        if (event == InputEvent::cancelled) input->set_text(stored);
        if (event != InputEvent::submitted && event != InputEvent::handed_over) return;
        const Entity<Editor> alive = editor.lock();
        if (!alive || input->text() == stored) return;
        edit(*alive, document, tr("Note"), [&](Edit& e) {
            if (Node* node = find_node_mut(e.drawing(), object)) node->note = first_chars(input->text(), longest_note);
        });
    }

    // Never touches what is being typed.
    void show(const std::string& note, const Window& window) {
        stored = note;
        if (window.focused() != input->focus() && input->text() != note) input->set_text_quietly(note);
    }
};

}  // namespace

El note_section(Editor& editor, const Inspected& inspected) {
    const Id id = inspected.node->id;
    const auto make_field = [&] { return make<NoteField>(editor, id); };
    const Entity<NoteField> field =
        *editor.window->state<Entity<NoteField>>({fmt::format("note-{}", editor.document()->number), id}, make_field);
    field->show(inspected.node->note, *editor.window);
    return panel_section(tr("Note")).add(TextField{.input = field->input, .id = {"note", id}, .name = tr("Note")});
}
