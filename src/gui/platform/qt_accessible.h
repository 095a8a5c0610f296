// The bridge from a window to assistive technology.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "gui/window/accessible.h"

class QAccessibleInterface;
class QWindow;

namespace gui {

class WindowEvents;

// One for each window. Qt asks it for the parts of the window, as they are now.
class AccessibleBridge {
public:
    AccessibleBridge(QWindow& window, WindowEvents& events);
    ~AccessibleBridge();
    AccessibleBridge(const AccessibleBridge&) = delete;

    QWindow& window;
    WindowEvents& events;

    bool has_keys() const;  // what people type goes to this window
    void frame_drawn();     // tells what has changed, and where the focus is
    void title_changed();
    const std::vector<AccessiblePart>& parts();
    const AccessiblePart* find(std::uint64_t key);
    std::vector<std::uint64_t> children(std::uint64_t of);  // 0: of the window
    QAccessibleInterface* interface(std::uint64_t key);     // 0: the window's own

private:
    using Parts = std::vector<AccessiblePart>;
    Parts read() const;
    void add_notice(Parts& now);
    void tell_gone(const Parts& now);
    void tell_new(const Parts& before);
    void tell_changes(const AccessiblePart& before, const AccessiblePart& now);
    void tell_caret();

    Parts parts_;
    bool fresh_ = false;
    std::map<std::uint64_t, unsigned> interfaces_;  // Qt's numbers for them
    std::uint64_t focused_ = 0;
    int caret_ = 0;                 // in the focused text
    std::pair<int, int> selected_;  // of it; both 0 for nothing
    std::string notice_;
};

}  // namespace gui
