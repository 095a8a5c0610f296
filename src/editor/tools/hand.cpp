#include "editor/tools/hand.h"

namespace {

// Space does the same with any tool, so the canvas itself moves the view.
struct Hand final : CanvasTool {
    gui::Cursor cursor(const Editor&, const Pointer&) const override { return gui::Cursor::open_hand; }
};

}  // namespace

std::unique_ptr<CanvasTool> make_hand() { return std::make_unique<Hand>(); }
