/*
 * Keeps an open menu and its submenus as a stack of levels, and turns keys, pointer moves and
 * presses into a choice. The constructor fills the first level and takes the focus; losing that
 * focus, or the window no longer being active, closes the menu. Keys act on the last level, while
 * the pointer may reach into earlier ones; a choice from either goes through choose(), which
 * closes the menu before it runs the item. Drawing goes from render() to panel() to item(), which
 * puts the next panel inside the chosen item, so a level with another behind it must have one
 * chosen.
 */
#include "gui/kit/open_menu.h"

#include <algorithm>
#include <cmath>

#include "gui/kit/faded_edges.h"
#include "gui/kit/popover.h"
#include "gui/kit/theme.h"
#include "text/characters.h"
#include "text/fonts.h"
#include "text/latin.h"

namespace gui {

namespace {

using Kind = Menu::Item::Kind;

// Heights depend on the kind alone, so open() can add up the tops before anything is drawn and
// panel() can tell which rows are out of sight.
constexpr double pad = 4, item_height = 28, heading_height = 26, separator_height = 9;
constexpr double mark_width = 24, arrow_width = 22, keys_gap = 28;
constexpr double widest = 400, narrowest = 112;
constexpr FontStyle label_font, sample_font{.size = 15, .line = 20}, keys_font{.size = 12, .line = 16},
    heading_font{.size = 12, .line = 16, .weight = 600};

// The same test serves keys, typed letters and presses, so headings, separators and disabled items
// are passed over by all three.
bool can_be_chosen(const Menu::Item& item) { return item.kind == Kind::item && !item.is_disabled; }

std::string keys_text(const Menu::Item& item) { return item.action ? shortcut_label(keys_of(item.action)) : ""; }

// The room that one item asks for. The column for marks is not in it, as open() adds that once for
// the whole menu.
double width_of(const Menu::Item& item) {
    if (item.kind == Kind::separator) return 0;
    // Hundreds of fonts need not be opened for it; some take a little more room than ours.
    if (!item.family.empty()) return 1.15 * text_width(item.label, sample_font);
    double width = text_width(item.label, item.kind == Kind::heading ? heading_font : label_font);
    if (item.draw_sample) width += keys_gap + item.sample_width;
    if (const std::string keys = keys_text(item); !keys.empty()) width += keys_gap + text_width(keys, keys_font);
    return width + (item.submenu ? arrow_width : 0);
}

// An item with a family shows its label in that font, but only if the font can be had and has
// Latin letters, as the name could not be read otherwise. The larger sample size stays either way.
El label_of(const Menu::Item& item) {
    El label = text(item.label).fill().ellipsis();
    if (item.family.empty()) return label;
    FontStyle style = sample_font;
    const Font font = text_layout_context().font_for({item.family});
    if (font && has_latin_letters(*font)) style.family = item.family;
    return label.font(style);
}

// A menu that loses the focus closes.
void keep_focus(Mouse& press) { press.prevent_default(); }

double height_of(const Menu::Item& item) {
    switch (item.kind) {
        case Kind::item: return item_height;
        case Kind::heading: return heading_height;
        case Kind::separator: return separator_height;
    }
    return 0;
}

}  // namespace

// The order matters: before_ notes the focused element before focus_ takes over, so that close()
// can give it back, and the watch on focus_ starts only after the menu has asked for the focus.
OpenMenu::OpenMenu(Window& window, const Menu::Fill& fill, Place place)
    : window_(window), place_(place), before_(window.focused()), pointer_(window.pointer()) {
    open(fill, window);
    window.focus(focus_);
    focus_watch_ = window.on_focus(focus_, [close = bind(&OpenMenu::close)](bool has_it) {
        if (!has_it) close();
    });
    active_watch_ = window.on_active([this] {
        if (!window_.active()) close();  // the press that opens it may also bring the window to the front
    });

    // A checked item starts out chosen and in sight. Without one, a menu opened by key starts at
    // its first item that can be chosen, and one opened by the pointer starts with none.
    const auto& items = levels_[0].menu.items;
    const auto checked = std::ranges::find(items, true, &Menu::Item::is_checked);
    if (checked != items.end())
        reveal(levels_[0].chosen = int(checked - items.begin()));
    else if (!place_.by_pointer)
        step(1, -1);
}

// Fills and measures a new level and puts it last. levels_ may grow and move for it, so references
// to a level must not be used after the call.
void OpenMenu::open(const Menu::Fill& fill, Window& window) {
    Level level;
    if (fill) fill(level.menu, window);
    double top = 0, width = 0;
    // An item, a separator and an item give tops of 0, 28, 37 and 65. The last is the end, so item
    // i lies between tops[i] and tops[i + 1] without a special case.
    for (const Menu::Item& item : level.menu.items) {
        level.tops.push_back(top);
        top += height_of(item);
        width = std::max(width, width_of(item));
        // One mark is enough to give every row the column for it.
        level.marks |= item.is_checked || item.symbol;
    }
    level.tops.push_back(top);
    // min_width counts the padding on both sides, so 200 leaves at least 192 here. Submenus do not
    // heed it.
    const double least = std::max(narrowest, levels_.empty() ? place_.min_width - 2 * pad : 0);
    // The upper bound rises with the lower one, as std::clamp needs them in order: a min_width of
    // 500 gives exactly 492, though widest is 400.
    level.width = std::clamp(std::ceil(width) + 17 + (level.marks ? mark_width : 0), least, std::max(least, widest));
    // A little of the window stays in sight, so that the menu can be left.
    const double room = std::max(item_height, window.size().height - 56);
    // The height in view, without padding; what is taller scrolls. In a window 600 high, items of
    // 700 get min(708, 544) - 8 = 536. A max_height of 0 sets no limit.
    level.height = std::min({top + 2 * pad, room, level.menu.max_height > 0 ? level.menu.max_height : room}) - 2 * pad;
    levels_.push_back(std::move(level));
}

// Opens the submenu of the item chosen in the last level. It may be called by the wait from
// point_at(), when the choice has been dropped again; chosen is then -1 and nothing opens.
void OpenMenu::open_submenu() {
    const Level& level = levels_.back();
    if (level.chosen < 0) return;
    // Kept, because a new level moves the old ones.
    const Menu::Fill fill = level.menu.items[std::size_t(level.chosen)].submenu;
    if (!fill) return;
    open(fill, window_);
    notify();
}

// closed_ is set first and the watch dropped next, because handing back the focus would otherwise
// lead here again. The focus goes back only if the menu still has it, so that an element that has
// just taken it keeps it.
void OpenMenu::close() {
    if (std::exchange(closed_, true)) return;
    focus_watch_ = {};
    if (window_.focused() == focus_) window_.focus(before_);
    notify();
}

// Chooses an item by pointer, or none with -1. The levels behind belong to the item chosen before,
// so they go first. A submenu opens only after a short wait, which a key or the next item entered
// ends.
void OpenMenu::point_at(std::size_t level, int index) {
    levels_.erase(levels_.begin() + std::ptrdiff_t(level) + 1, levels_.end());
    levels_[level].chosen = index;
    if (index >= 0 && levels_[level].menu.items[std::size_t(index)].submenu)
        waiting_ = after(150, bind(&OpenMenu::open_submenu));
    notify();
}

void OpenMenu::hover(std::size_t level, int index, bool inside, Window& window) {
    // The level may have been erased since its item was drawn.
    if (level >= levels_.size()) return;
    const Point at = window.pointer();
    if (at == pointer_ && !pointed_) return;  // the items moved, as when keys scroll them
    const bool is_last = level + 1 == levels_.size();
    // Leaving takes back the choice only in the last level, as in the others it holds up an open
    // submenu. The index is compared because another item may have been chosen by now.
    if (!inside) {
        if (is_last && levels_[level].chosen == index) point_at(level, -1);
        return;
    }
    // Entering an item ends the wait that another one began, be it to open a submenu or to take
    // over the choice.
    waiting_ = {};
    pointed_ = true;
    // Back on the item whose submenu is open, the submenu stays. On other items of an earlier
    // level, a move to the right by more than 1 only starts a longer wait, which reaching the
    // submenu's items ends in time.
    if (levels_[level].chosen == index && !is_last) return;
    // On its way into an open submenu, the pointer may cross other items.
    if (!is_last && at.x > pointer_.x + 1)
        waiting_ = after(300, bind(&OpenMenu::point_at, level, index));
    else
        point_at(level, index);
}

// Reached by clicks, by keys and by letting go of the opening press. The index may be -1 for no
// choice. An item with a submenu never closes the menu: it opens its submenu, unless a level is
// already open behind it.
void OpenMenu::choose(std::size_t level, int index) {
    if (closed_ || index < 0) return;
    // Copied, because open_submenu() may move the levels and the item is still needed after
    // close().
    const Menu::Item item = levels_[level].menu.items[std::size_t(index)];
    if (!can_be_chosen(item)) return;
    if (item.submenu) {
        if (level + 1 == levels_.size()) open_submenu();
        return;
    }
    // Closing comes first, so that the focus is back in place before the action is dispatched to
    // before_, and so that an item that moves the focus elsewhere does not have it taken back.
    close();
    if (item.action)
        window_.dispatch(item.action, before_);
    else if (item.run)
        item.run(window_);
}

// Scrolls the last level no further than needed, with room for the faded edge on both sides. Were
// that edge 10, a view of 100 at scroll 0 would go to 50 for an item from 112 to 140. If both ends
// do not fit, the top wins, and the clamp keeps the scroll within the list.
void OpenMenu::reveal(int index) {
    const Level& level = levels_.back();
    const double top = level.tops[std::size_t(index)] - faded_edge;
    const double bottom = level.tops[std::size_t(index) + 1] + faded_edge;
    const double wanted = std::min(std::max(*level.scrolled, bottom - level.height), top);
    level.scrolled.set(std::clamp(wanted, 0.0, std::max(0.0, level.tops.back() - level.height)));
}

// Chooses the next item in the direction of by, 1 or -1, that can be chosen, and goes round at the
// ends. from may lie just outside: -1 with 1 tries item 0 first, count with -1 the last item. A
// from inside the list is tried last. If no item can be chosen, nothing changes.
void OpenMenu::step(int by, int from) {
    Level& level = levels_.back();
    const int count = int(level.menu.items.size());
    for (int tried = 0, at = from; tried < count; ++tried) {
        at = (at + by + count) % count;
        if (!can_be_chosen(level.menu.items[std::size_t(at)])) continue;
        level.chosen = at;
        // The keys have chosen now, so hover() ignores items that scroll beneath a resting
        // pointer, and follow() does not choose when the button is let go.
        pointed_ = false;
        reveal(at);
        return notify();
    }
}

// Letters that follow each other quickly make a word. A single one leads on to the next item that starts with it, as
// often as it is typed.
void OpenMenu::find(std::string_view typed) {
    if (now() - typed_time_ > 1000) typed_.clear();
    typed_time_ = now();
    const std::string letter = lower_case(typed);
    typed_ += letter;
    Level& level = levels_.back();
    const auto begins = [&](const Menu::Item& item) { return lower_case(item.label).starts_with(typed_); };
    // "ss" is first taken as a word. Only if no item begins with it does it count as a single "s"
    // again, which moves on to the next one.
    const bool is_repeated = typed_ == letter + letter;
    if (is_repeated && std::ranges::none_of(level.menu.items, begins)) typed_ = letter;
    const int count = int(level.menu.items.size());
    // A single letter searches from behind the chosen item, while a longer word may stay on it.
    // from may equal count, which the remainder below turns into 0.
    const int from = std::max(0, level.chosen + (typed_ == letter ? 1 : 0));
    for (const bool whole : {true, false})  // "Inter" comes before "Inter Black", whatever was chosen
        for (int i = 0; i < count; ++i) {
            const int at = (from + i) % count;
            const Menu::Item& item = level.menu.items[std::size_t(at)];
            // step() begins one before the item found and so lands on it, since it can be chosen;
            // it also scrolls to it and notifies.
            if (can_be_chosen(item) && (whole ? lower_case(item.label) == typed_ : begins(item)))
                return step(1, at - 1);
        }
}

void OpenMenu::key(Key& key) {
    key.stop();  // nothing else happens while a menu is open
    // A submenu that the resting pointer was about to open must not come in between the keys.
    waiting_ = {};
    Level& level = levels_.back();
    const int count = int(level.menu.items.size());
    // Within a word a space is a letter, as in "new file"; otherwise it chooses. The time is the
    // one after which find() starts a new word.
    const bool finding = !typed_.empty() && now() - typed_time_ <= 1000;
    // Escape goes back one level at a time and closes the menu from the first. Left does nothing
    // there.
    if (key.key == "escape" || (key.key == "left" && levels_.size() > 1)) {
        if (levels_.size() == 1) return close();
        levels_.pop_back();
        notify();
    } else if (key.key == "down") {
        step(1, level.chosen);
    } else if (key.key == "up") {
        // With nothing chosen, up starts from count, so that the last item is tried first.
        step(-1, level.chosen < 0 ? count : level.chosen);
    } else if (key.key == "home" || key.key == "pageup") {
        step(1, -1);
    } else if (key.key == "end" || key.key == "pagedown") {
        step(-1, count);
    } else if (key.key == "enter" || key.key == "right" || (key.key == "space" && !finding)) {
        // Asked before choose(), which may move the levels and leave the reference behind. Right
        // only opens submenus and never runs a plain item.
        const bool opens = level.chosen >= 0 && level.menu.items[std::size_t(level.chosen)].submenu;
        if (key.key != "right" || opens) choose(levels_.size() - 1, level.chosen);
        if (opens) step(1, -1);
    } else {
        if (!key.typed.empty() && !key.ctrl && !key.alt) find(key.typed);
        return;
    }
    typed_.clear();  // the next letter begins a word, perhaps in another menu
}

// Hears the mouse through the window. The first letting go of a menu opened by a press chooses
// what the pointer has reached, and by_pointer is cleared then in any case, so later presses are
// left to on_click. Without pointed_ a quick click merely opens the menu, even if a checked item
// is chosen.
void OpenMenu::follow(Mouse& mouse) {
    pointer_ = mouse.at;
    if (mouse.kind != Mouse::up || !std::exchange(place_.by_pointer, false) || !pointed_) return;
    choose(levels_.size() - 1, levels_.back().chosen);
}

// Builds one row. In a chosen item with a level behind it, the row also holds that level's panel,
// so this and panel() call each other down to the last level.
El OpenMenu::item(std::size_t level, int index) {
    const Theme& t = theme();
    const Level& in = levels_[level];
    const Menu::Item& item = in.menu.items[std::size_t(index)];
    El line = row().items(Center).pad_x(8).nowrap();
    if (item.kind == Kind::separator) return line.add(row().fill().h(1).bg(t.border));
    if (item.kind == Kind::heading)
        return line.pad({.top = 4, .right = 8, .left = 8})
            .font(heading_font)
            .color(t.muted_foreground)
            .role(Role::heading, item.label)
            .add(text(item.label).fill().ellipsis());

    // Items may share a label.
    const auto same = std::count_if(in.menu.items.begin(), in.menu.items.begin() + index, [&](const Menu::Item& other) {
        return other.kind == Kind::item && other.label.english() == item.label.english();
    });
    // Of two items called "Copy", the first has the id "Copy" and the second ("Copy", 1).
    line.id(same ? ElementId(item.label.english(), same) : ElementId(item.label.english()))
        .radius(5)
        .role(Role::menu_item, item.label, keys_text(item));
    if (item.is_checked) line.checked(true);
    // Rows without a mark get the empty column too, so that the labels stay in line. A check takes
    // the place of a symbol.
    if (in.marks) {
        El mark = row().w(mark_width).shrink(0);
        if (item.is_checked)
            mark.add(icon("check"));
        else if (item.symbol)
            mark.color(t.muted_foreground).add(icon(item.symbol.name));
        line.add(mark);
    }
    line.add(label_of(item));
    if (item.draw_sample)
        line.add(row().w(item.sample_width).shrink(0).margin({.left = keys_gap}).add(item.draw_sample()));
    if (const std::string keys = keys_text(item); !keys.empty())
        line.add(text(keys).font(keys_font).shrink(0).color(t.muted_foreground));
    if (item.submenu) line.add(icon("chevron-right", 14).margin({.right = -3}).color(t.muted_foreground));
    // Returns before the handlers are added, so a disabled item answers neither to the pointer nor
    // to clicks.
    if (item.is_disabled) return line.opacity(0.45);

    line.on_hover([hover = bind(&OpenMenu::hover, level, index)](bool inside, Window& window) {
            hover(inside, window);
        })
        .on_click(bind(&OpenMenu::choose, level, index));
    if (index != in.chosen) return line;
    line.bg(t.foreground.alpha(0.08f));
    // In the last level the chosen row takes focus_; panel() takes it while nothing is chosen.
    if (level + 1 == levels_.size()) return line.focusable(focus_, false);
    // Its first item stands beside this one.
    return line.add(
        row()
            .at({.top = -pad, .right = 0, .left = 0})
            .h(0)
            .add(floating_panel()
                     .pad(pad)
                     .anchor(Anchor::right, 3)
                     .occlude()
                     .role(Role::menu, item.label)
                     .on_mouse_down(keep_focus)
                     .add(panel(level + 1))));
}

// Builds the rows in sight, each placed by its top. Their column keeps the full height, so leaving
// rows out changes neither the scroll range nor where the others stand.
El OpenMenu::panel(std::size_t level) {
    const Level& in = levels_[level];
    El rows = col().h(in.tops.back()).shrink(0);
    for (int i = 0; i < int(in.menu.items.size()); ++i) {
        const double top = in.tops[std::size_t(i)], bottom = in.tops[std::size_t(i) + 1];
        // The chosen one holds the focus, or an open submenu.
        if (i != in.chosen && (bottom < *in.scrolled || top > *in.scrolled + in.height)) continue;
        rows.add(item(level, i).at({.top = top, .right = 0, .left = 0}).h(bottom - top));
    }
    // What is left to scroll further down: items of 700 with 536 in view and a scroll of 100 leave
    // 64.
    const double below = in.tops.back() - in.height - *in.scrolled;
    El all = with_faded_edges(
        col().size(in.width, in.height).scroll_y(in.scrolled).add(rows), theme().popover, *in.scrolled, below);
    return level + 1 == levels_.size() && in.chosen < 0 ? all.focusable(focus_, false) : all;
}

// Gives an empty element once closed. The canvas is there only for its callback, which has
// follow() listen to the window's mouse.
El OpenMenu::render(Window& window) {
    if (closed_) return {};
    return Popover{
        .content =
            [this](Window&) {
                return panel(0)
                    .role(Role::menu)
                    .on_key(bind(&OpenMenu::key))
                    .on_mouse_down(keep_focus)
                    .add(canvas([follow = bind(&OpenMenu::follow)](Rect, Window& window) {
                             window.listen(Phase::capture, follow);
                         }).cover());
            },
        .on_close = bind(&OpenMenu::close),
        .pad = pad,
        .at = place_.at}
        .render(window);
}

}  // namespace gui
