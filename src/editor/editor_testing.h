// An editor for tests, with one document and no window of its own.
#pragma once

#include "document/create.h"
#include "document/tree.h"
#include "editor/editor.h"
#include "gui/test/stage.h"

struct TestEditor {
    gui::Stage stage{{1200, 800}};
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

    Editor& operator*() const { return *entity; }
    Editor* operator->() const { return entity.get(); }
    const Document& drawing() const { return entity->document()->history.state().drawing; }
    const Node& node(Id id) const { return *find_node(drawing(), id)->node; }
    std::string step() const {
        const History& history = entity->document()->history;
        return std::string(history.steps[history.current].label.shown());
    }
};
