// The lessons: a list to search, and the one that is open.
#pragma once

#include "editor/editor.h"
#include "gui/kit/input.h"
#include "gui/kit/lazy_pictures.h"
#include "shell/learn/reading.h"

class LearnPanel final : public gui::View {
public:
    // The start screen shows a wide one, with the search field in its own header and scrolled by it. Else it stands
    // beside the canvas.
    explicit LearnPanel(const gui::Entity<Editor>& editor, bool wide = false);
    gui::El render(gui::Window& window) override;

    void open(const Lesson* lesson);  // null: back to the list

    const gui::Entity<gui::TextInput> search = gui::make<gui::TextInput>(tr("Search the guides"));
    const Lesson* shown = nullptr;
    double width = 340;  // of its content

private:
    gui::El list();
    gui::El browse();
    gui::El cards(const std::vector<const Lesson*>& lessons);
    gui::El card(const Lesson& lesson, bool narrow);
    gui::El start_card(const Lesson& lesson, std::size_t number);

    gui::El article(const Lesson& lesson);
    gui::El header(const Lesson& lesson);
    gui::El heading(const Lesson& lesson);
    gui::El practice(const Lesson& lesson);
    gui::El section_list(const Lesson& lesson);
    gui::El neighbours(const Lesson& lesson);

    gui::El link(gui::El element, const Lesson& lesson);  // opens it
    gui::El picture(const Lesson& lesson, double width, double height);
    void show_me();

    gui::Weak<Editor> editor_;
    const bool wide_;
    gui::Entity<gui::View> demo_;  // of the shown lesson
    gui::State<double> scrolled_;
    gui::LazyPictures pictures_;
};

// "3 min read", "5 steps", and whether it is read.
gui::El facts_row(const Lesson& lesson, bool with_mark);
