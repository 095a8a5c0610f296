#include "gui/platform/qt_accessible.h"

#include <QAccessible>
#include <QAccessibleObject>
#include <QWindow>
#include <algorithm>

#include "gui/platform/platform.h"

namespace gui {

namespace {

std::map<const QObject*, AccessibleBridge*>& bridges() {
    static std::map<const QObject*, AccessibleBridge*> all;
    return all;
}

QAccessible::Role role_of(Role role) {
    switch (role) {
        case Role::none: return QAccessible::StaticText;
        case Role::button: return QAccessible::Button;
        case Role::check_box:
        case Role::toggle: return QAccessible::CheckBox;
        case Role::radio_group:
        case Role::group: return QAccessible::Grouping;
        case Role::radio: return QAccessible::RadioButton;
        case Role::slider: return QAccessible::Slider;
        case Role::text_field: return QAccessible::EditableText;
        case Role::drop_down: return QAccessible::ComboBox;
        case Role::link: return QAccessible::Link;
        case Role::menu: return QAccessible::PopupMenu;
        case Role::menu_item: return QAccessible::MenuItem;
        case Role::tab_list: return QAccessible::PageTabList;
        case Role::tab: return QAccessible::PageTab;
        case Role::list: return QAccessible::List;
        case Role::list_item: return QAccessible::ListItem;
        case Role::tree: return QAccessible::Tree;
        case Role::tree_item: return QAccessible::TreeItem;
        case Role::dialog: return QAccessible::Dialog;
        case Role::heading: return QAccessible::Heading;
        case Role::picture: return QAccessible::Graphic;
        case Role::status: return QAccessible::StatusBar;
    }
    return QAccessible::NoRole;
}

// Both kinds of interface: the window (key 0) and its parts.
template <class Base>
class Node : public Base {
public:
    template <class... Args>
    Node(AccessibleBridge& bridge, std::uint64_t key, Args... args) : Base(args...), bridge_(bridge), key_(key) {}

    int childCount() const override { return static_cast<int>(bridge_.children(key_).size()); }
    QAccessibleInterface* child(int index) const override {
        const auto children = bridge_.children(key_);
        return index >= 0 && index < static_cast<int>(children.size())
                   ? bridge_.interface(children[static_cast<std::size_t>(index)])
                   : nullptr;
    }
    int indexOfChild(const QAccessibleInterface* wanted) const override {
        for (int i = 0; i < childCount(); ++i)
            if (child(i) == wanted) return i;
        return -1;
    }
    QAccessibleInterface* childAt(int x, int y) const override {
        for (int i = childCount(); i-- > 0;)
            if (QAccessibleInterface* found = child(i); found && found->rect().contains(x, y)) return found;
        return nullptr;
    }

protected:
    AccessibleBridge& bridge_;
    const std::uint64_t key_;
};

class WindowNode final : public Node<QAccessibleObject> {
public:
    explicit WindowNode(AccessibleBridge& bridge) : Node(bridge, 0, static_cast<QObject*>(&bridge.window)) {}

    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(qApp); }
    QWindow* window() const override { return &bridge_.window; }
    QRect rect() const override { return bridge_.window.geometry(); }
    QAccessible::Role role() const override { return QAccessible::Window; }
    QString text(QAccessible::Text kind) const override {
        return kind == QAccessible::Name ? bridge_.window.title() : QString();
    }
    QAccessible::State state() const override {
        QAccessible::State state;
        state.active = bridge_.window.isActive();
        return state;
    }
};

class PartNode final : public Node<QAccessibleInterface>,
                       public QAccessibleActionInterface,
                       public QAccessibleValueInterface {
public:
    using Node::Node;

    bool isValid() const override { return part(); }
    QObject* object() const override { return nullptr; }
    QWindow* window() const override { return &bridge_.window; }
    QAccessibleInterface* parent() const override {
        const AccessiblePart* here = part();
        return bridge_.interface(here && here->parent >= 0 ? bridge_.parts()[static_cast<std::size_t>(here->parent)].key
                                                           : 0);
    }
    QRect rect() const override {
        const Rect at = part() ? part()->at : Rect{};
        return QRectF(at.x0, at.y0, at.width(), at.height()).toRect().translated(bridge_.window.mapToGlobal(QPoint()));
    }
    QAccessible::Role role() const override { return part() ? role_of(part()->role) : QAccessible::NoRole; }
    QAccessible::State state() const override {
        QAccessible::State state;
        if (const AccessiblePart* here = part()) {
            state.focusable = here->focusable;
            state.focused = here->focused;
            state.checkable = here->checked.has_value();
            state.checked = here->checked.value_or(false);
            state.disabled = here->disabled;
        } else {
            state.invalid = true;
        }
        return state;
    }
    QString text(QAccessible::Text kind) const override {
        const AccessiblePart* here = part();
        if (!here) return {};
        switch (kind) {
            case QAccessible::Name: return QString::fromStdString(here->name);
            case QAccessible::Description: return QString::fromStdString(here->description);
            case QAccessible::Value: return QString::fromStdString(here->value);
            default: return {};
        }
    }
    void setText(QAccessible::Text, const QString&) override {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::ActionInterface) return static_cast<QAccessibleActionInterface*>(this);
        const bool is_slider = part() && part()->role == Role::slider;
        if (type == QAccessible::ValueInterface && is_slider) return static_cast<QAccessibleValueInterface*>(this);
        return nullptr;
    }
    QStringList actionNames() const override { return {pressAction()}; }
    void doAction(const QString& action) override {
        if (action == pressAction()) bridge_.events.activate(key_);
    }
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

    QVariant currentValue() const override { return text(QAccessible::Value).toDouble(); }
    void setCurrentValue(const QVariant&) override {}  // by keys, as for everybody
    QVariant maximumValue() const override { return {}; }
    QVariant minimumValue() const override { return {}; }
    QVariant minimumStepSize() const override { return {}; }

private:
    const AccessiblePart* part() const { return bridge_.find(key_); }
};

QAccessibleInterface* interface_for(const QString&, QObject* object) {
    const auto found = bridges().find(object);
    return found == bridges().end() ? nullptr : new WindowNode(*found->second);
}

}  // namespace

AccessibleBridge::AccessibleBridge(QWindow& window, WindowEvents& events) : window(window), events(events) {
    if (bridges().empty()) QAccessible::installFactory(interface_for);
    bridges()[&window] = this;
}

AccessibleBridge::~AccessibleBridge() {
    for (const auto& [key, id] : interfaces_) QAccessible::deleteAccessibleInterface(id);
    bridges().erase(&window);
}

const std::vector<AccessiblePart>& AccessibleBridge::parts() {
    if (!std::exchange(fresh_, true)) parts_ = events.accessible();
    return parts_;
}

const AccessiblePart* AccessibleBridge::find(std::uint64_t key) {
    const auto found = std::ranges::find(parts(), key, &AccessiblePart::key);
    return found == parts_.end() ? nullptr : &*found;
}

std::vector<std::uint64_t> AccessibleBridge::children(std::uint64_t of) {
    std::vector<std::uint64_t> found;
    for (const AccessiblePart& part : parts())
        if ((part.parent < 0 ? 0 : parts_[static_cast<std::size_t>(part.parent)].key) == of) found.push_back(part.key);
    return found;
}

QAccessibleInterface* AccessibleBridge::interface(std::uint64_t key) {
    if (key == 0) return QAccessible::queryAccessibleInterface(&window);
    auto [known, is_new] = interfaces_.try_emplace(key);
    if (is_new) known->second = QAccessible::registerAccessibleInterface(new PartNode(*this, key));
    return QAccessible::accessibleInterface(known->second);
}

void AccessibleBridge::frame_drawn() {
    fresh_ = false;
    if (!QAccessible::isActive()) return;
    const auto focused = std::ranges::find(parts(), true, &AccessiblePart::focused);
    const std::uint64_t key = focused == parts_.end() ? 0 : focused->key;
    const std::string value = key ? focused->value : "";
    const bool moved = std::exchange(focused_, key) != key, changed = std::exchange(value_, value) != value;
    if (key && moved) {
        QAccessibleEvent event(interface(key), QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    } else if (key && changed) {
        QAccessibleValueChangeEvent event(interface(key), QString::fromStdString(value));
        QAccessible::updateAccessibility(&event);
    }
}

}  // namespace gui
