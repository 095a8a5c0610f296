#include "editor/tools/hand.h"

namespace {

// Space does the same with any tool, so the canvas itself moves the view.
struct Hand final : CanvasTool {};

}  // namespace

std::unique_ptr<CanvasTool> make_hand() { return std::make_unique<Hand>(); }
