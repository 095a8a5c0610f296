// What the window shows without a drawing: what to begin with, the files opened last, and how to learn.
#pragma once

#include "shell/home/cards.h"
#include "shell/home/recent.h"
#include "shell/learn/panel.h"

class StartScreen final : public gui::View {
public:
    explicit StartScreen(const gui::Entity<Editor>& editor);
    gui::El render(gui::Window& window) override;

private:
    struct Page;
    static std::span<const Page> pages();

    gui::El sidebar(Editor& editor);
    gui::El page_button(std::size_t page);
    gui::El header(gui::Window& window);
    gui::El search_field(gui::Window& window);
    gui::El section(Tr title, gui::El trailing = {}) const;
    gui::El presets(int most, const std::vector<Card>& cards) const;
    gui::El see_all(const char* id, bool StartScreen::*all);

    gui::El home(Editor& editor);
    gui::El recent(Editor& editor);
    gui::El templates(Editor& editor);
    gui::El samples(Editor& editor);
    gui::El lessons(Editor& editor);
    gui::El results(Editor& editor);

    int columns(int most) const;  // of a grid, as many as there is room for
    bool is_searching() const;
    void show_page(std::size_t page);
    void key(gui::Key& key, gui::Window& window);
    void drop(const gui::DroppedFiles& files);
    void choose_mode(bool advanced);
    void finish_welcome(bool start, gui::Window& window);

    gui::Weak<Editor> editor_;
    std::size_t page_ = 0;
    double room_ = 0;  // the width of the page's content
    bool all_tasks_ = false, all_recent_ = false, advanced_ = false;
    std::vector<std::filesystem::path> recent_;  // without those that are gone

    const gui::Entity<gui::TextInput> search_ = gui::make<gui::TextInput>(tr("Search tasks, templates and files"));
    Text found_;  // the first that the search finds, for assistive technology
    const gui::Entity<SeenFiles> seen_ = gui::make<SeenFiles>();
    const gui::Entity<LearnPanel> lessons_;
    const Lesson* lesson_ = nullptr;  // that was shown last
    gui::Focus focus_ = gui::new_focus();
    gui::State<double> scrolled_;
    gui::LazyPictures pictures_;
};
