// A view with a number field and a menu, over the smallest controls that can carry it.
#include <gtest/gtest.h>

#include <charconv>

#include "gui/test/stage.h"

using namespace gui;

namespace {

struct Theme {
    Hsla muted_foreground{0, 0, .4f, 1}, border{0, 0, .85f, 1};
};
const Theme& theme() {
    static const Theme theme;
    return theme;
}

// Sums, products and brackets.
struct Sum {
    std::string_view left;

    double value() {
        double sum = product();
        while (!left.empty() && (left[0] == '+' || left[0] == '-')) sum += take() == '+' ? product() : -product();
        return sum;
    }

private:
    char take() {
        const char first = left[0];
        left.remove_prefix(1);
        return first;
    }
    double product() {
        double product = number();
        while (left.starts_with('*')) take(), product *= number();
        return product;
    }
    double number() {
        double number = 0;
        if (left.starts_with('(')) {
            take();
            number = value();
            if (left.starts_with(')')) take();
            return number;
        }
        const auto [end, error] = std::from_chars(left.data(), left.data() + left.size(), number);
        left.remove_prefix(static_cast<std::size_t>(end - left.data()));
        return number;
    }
};

struct Typing : Object, TextClient {
    std::string text;

    std::optional<Selection> selected_range() override { return {}; }
    std::optional<Range> marked_range() override { return {}; }
    std::optional<std::string> text_for_range(Range, Range&) override { return text; }
    void replace_text(std::optional<Range>, std::string_view added) override { text += added, notify(); }
    void replace_and_mark_text(std::optional<Range>, std::string_view, std::optional<Range>) override {}
    void unmark_text() override {}
    std::optional<Rect> bounds_for_range(Range, Rect area) override { return area; }
    std::optional<std::size_t> character_index_for_point(Point) override { return {}; }
};

struct NumField {
    ElementId id;
    double value = 0;
    std::string unit{};
    Fn<void(double)> on_change{};

    El render(Window& w) {
        const auto typing = *w.state<Entity<Typing>>(id, [] { return make<Typing>(); });
        const Focus focus = w.focus_handle(id);
        const auto commit = [typing, change = on_change](Key& key) {
            if (key.key != "enter") return;
            key.stop();
            change(Sum{typing->text}.value());
            typing->text.clear();
        };
        const auto listen = [typing, focus](Rect at, Window& w) {
            if (w.focused() == focus) w.accept_text(at, *typing);
        };
        return row()
            .id(id)
            .fill()
            .h(28)
            .pad_x(8)
            .items(Center)
            .border(1, theme().border)
            .focusable()
            .on_key_capture(commit)
            .add(text(typing->text.empty() ? std::to_string(int(value)) : typing->text).fill(), unit,
                 canvas(listen).cover());
    }
};

struct Menu {
    struct Item {
        std::string label;
        Fn<void(Window&)> run;
        bool is_checked = false;
        Item& checked(bool on) { return is_checked = on, *this; }
    };
    std::vector<Item> items;
    Item& item(std::string label, Fn<void(Window&)> run) {
        return items.emplace_back(std::move(label), std::move(run));
    }
};

struct MenuButton {
    ElementId id;
    std::string label;
    Fn<void(Menu&)> menu;

    El render(Window& w) {
        const auto open = w.state<bool>(id);
        El button = row().id(id).h(28).pad_x(10).center().on_click([open] { open.set(!*open); }).add(label);
        if (!open) return button;
        Menu shown;
        menu(shown);
        return button.add(col()
                              .anchor(Anchor::bottom_left)
                              .occlude()
                              .bg(white)
                              .border(1, theme().border)
                              .each(shown.items, [&](const Menu::Item& item) {
                                  return row()
                                      .id(item.label)
                                      .h(28)
                                      .w(80)
                                      .pad_x(8)
                                      .items(Center)
                                      .add(item.label)
                                      .on_click([open, run = item.run](Click& click, Window& w) {
                                          click.stop();
                                          open.set(false);
                                          run(w);
                                      });
                              }));
    }
};

struct Margins : View {
    double all = 10;
    int unit = 0;
    static constexpr const char* units[] = {"pt", "mm", "in"};

    void set_all(double v) {
        all = std::clamp(v, 0.0, 500.0);
        notify();
    }
    void set_unit(int u) {
        unit = u;
        notify();
    }
    void unit_menu(Menu& m) {  // runs when the menu opens
        for (int i = 0; i < 3; ++i) m.item(units[i], bind(&Margins::set_unit, i)).checked(i == unit);
    }

    El render(Window&) override {
        return row().items(Center).gap(8).add(
            text("All sides").w(88).shrink(0).color(theme().muted_foreground),
            NumField{.id = "margin", .value = all, .unit = units[unit], .on_change = bind(&Margins::set_all)},
            MenuButton{.id = "unit", .label = units[unit], .menu = bind(&Margins::unit_menu)});
    }
};

}  // namespace

TEST(Margins, TakesASumAndSwitchesUnits) {
    Stage t({420, 200});  // no display, own clock, fixed fonts
    auto m = t.open<Margins>();
    t.click("margin");
    t.type("2*(3+4)");
    t.key("enter");
    EXPECT_EQ(m->all, 14);
    t.click("unit");
    t.click("unit/mm");  // an id path
    EXPECT_EQ(t.text("unit"), "mm");
}
