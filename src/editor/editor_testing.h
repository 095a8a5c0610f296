// An editor for tests, with one document and no window of its own.
#pragma once

#include "document/create.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/canvas/canvas.h"
#include "editor/editor.h"
#include "editor/window/window.h"
#include "gui/test/stage.h"

// A window with the canvas alone.
struct CanvasWindow : gui::View {
    explicit CanvasWindow(gui::Entity<Editor> editor) : editor(std::move(editor)) {}
    gui::Entity<Editor> editor;

    gui::El render(gui::Window& window) override {
        return gui::col()
            .size(1200, 800)
            .on<EditorAction>(on(
                *editor, [](Editor& editor, const EditorAction& action) { run(editor, *action.row, action.number); }))
            .add(canvas_element(*editor, window));
    }
};

struct TestEditor {
    gui::Stage stage{{1200, 2400}};  // room for the whole inspector
    gui::Entity<Editor> entity = gui::make<Editor>();

    // The objects stand in the only layer, whose id is 1; theirs follow from 2 on.
    explicit TestEditor(std::vector<Node> objects = {}) {
        Document drawing = new_default_document();
        for (Node& object : objects) {
            object.id = drawing.next_id++;
            add_to_layer(drawing, 0, std::move(object));
        }
        entity->tabs.push_back(std::make_unique<OpenDocument>(DocumentTab(DocumentState(std::move(drawing)))));
        entity->active_tab = 0;
    }

    // Shows the canvas, with a pixel to the point and the drawing's origin in its corner.
    void open_canvas() {
        stage.open(gui::make<CanvasWindow>(entity));
        entity->view().zoom_to(1, {});
        entity->view().pan_by(-entity->view().pan());
        entity->notify();
        stage.advance(200);
    }

    // Shows the whole window.
    void open_window() {
        stage.open(gui::make<EditorWindow>(entity));
        entity->window = &stage.window();
    }

    Editor& operator*() const { return *entity; }
    Editor* operator->() const { return entity.get(); }
    const Document& drawing() const { return entity->document()->history.state().drawing; }
    const Node& node(Id id) const { return *find_node(drawing(), id)->node; }
    std::string step() const {
        const History& history = entity->document()->history;
        return std::string(history.steps[history.current].label.shown());
    }
};
