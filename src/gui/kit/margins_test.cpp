// A view with a number field and a menu.
#include <gtest/gtest.h>

#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "gui/kit/theme.h"
#include "gui/test/stage.h"

using namespace gui;

namespace {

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
