#include "gui/kit/controls.h"

#include <gtest/gtest.h>

#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "gui/test/stage.h"
#include "gui/window/window_parts.h"

using namespace gui;

namespace {

struct Send {
    static constexpr auto name = "test::Send";
    bool operator==(const Send&) const = default;
};

struct Panel : View {
    std::string heard;
    void hear(std::string what) { heard += what + ' '; }
    auto hears(std::string what) { return bind(&Panel::hear, std::move(what)); }
    auto hears_change(std::string what) {
        return [hear = bind(&Panel::hear), what](bool on) { hear(what + (on ? "+" : "-")); };
    }

    El render(Window&) override {
        const auto labelled = [](std::string_view label, El control) { return row().add(text(label), control); };
        return col()
            .on<Send>(hears("sent"))
            .add(Button{.id = "go", .label = "Go", .on_click = hears("go")},
                 Button{.id = "send", .icon = {"check"}, .action = Send{}, .tooltip = "Send"},
                 Button{.id = "off", .label = "Off", .on_click = hears("off"), .disabled = true},
                 CheckBox{.id = "box", .label = "Box", .checked = true, .on_change = hears_change("box")},
                 labelled("Sound", row().add(Switch{.id = "switch", .on_change = hears_change("switch")})),
                 labelled("Width", row().add(NumField{.id = "width", .value = 3, .unit = "mm"})),
                 labelled("Unit", row().add(DropDown<int>{.id = "unit", .choices = {{"mm", 0}, {"in", 1}}})));
    }
};

}  // namespace

TEST(Controls, WorkByPointerAndKeyboard) {
    Stage t({300, 300});
    const auto panel = t.open<Panel>();
    for (const char* id : {"go", "send", "off", "box", "switch"}) t.click(id);
    EXPECT_EQ(panel->heard, "go sent box- switch+ ");
    panel->heard.clear();
    t.window().focus({});
    for (int i = 0; i < 4; ++i) {
        t.key("tab");
        t.key("space");
    }
    EXPECT_EQ(panel->heard, "go sent box- switch+ ");
}

TEST(Controls, SayWhatTheyAre) {
    Stage t({300, 400});
    t.open<Panel>();
    const auto parts = [&] {
        std::string all;
        for (const AccessiblePart& part : t.window().parts().accessible())
            if (part.role != Role::none)
                all += (part.disabled ? "!" : "") + part.name + (part.value.empty() ? "" : "=" + part.value) +
                       part.description + ", ";
        return all;
    };
    EXPECT_EQ(parts(), "Go, Send, !Off, Box, Sound, Width=3mm, Unit=mm, ");
    t.click("unit");
    EXPECT_EQ(parts(), "!Go, !Send, !Off, !Box, !Sound, !Width=3mm, Unit=mm, Unit, mm, in, ") << "as for the pointer";
}
