// A view for tests that describes itself by a lambda:
//
//     t.open<Described>([] { return row().add(Button{.id = "go", .label = "Go"}); });
#pragma once

#include "gui/test/stage.h"

namespace gui {

struct Described final : View {
    Fn<El(Window&)> describe;

    explicit Described(Fn<El(Window&)> describe) : describe(std::move(describe)) {}
    El render(Window& window) override { return describe(window); }
};

}  // namespace gui
