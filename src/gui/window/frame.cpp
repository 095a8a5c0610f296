/*
 * Turns a view into a tree of elements with places in the window, anew for each frame. build()
 * renders the view into the arena, and expand() walks the tree, replacing components by what they
 * describe, passing on text styles and giving keys. lay_out() then needs that finished tree: it
 * arranges the boxes, places them in window coordinates and leaves popovers and tooltips until the
 * rest is done. Since elements die with each build, whatever must outlast them, such as scroll
 * offsets and animation starts, is stored under keys and dropped once a build no longer asks for
 * it.
 */
#include "gui/window/frame.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "gui/window/input.h"

namespace gui {

namespace {

// Set by Frame::build for its own duration and null outside of it; the arena and El::progress
// reach their frame through this.
Frame* being_built = nullptr;

template <class F>
Element* search(Element* element, const F& wanted) {
    // Parents are tested before their children and siblings in order, so where several elements
    // match, the first in tree order wins.
    if (wanted(*element)) return element;
    for (Element* child = element->first; child; child = child->next)
        if (Element* found = search(child, wanted)) return found;
    return nullptr;
}

// Two numbers that are the same in every frame, for the state of a scroll area.
constexpr std::uint64_t scroll_offset = hash_text("scroll offset");
// Also tells anchored() that it deals with one of the elements from add_layers.
constexpr int on_top = 1'000'000;  // of all that lies above the window

}  // namespace

Frame& Frame::building() {
    assert(being_built && "elements are made while a window renders");
    return *being_built;
}
// What elements ask of the frame that they are made for.
Arena& frame_arena() { return Frame::building().arena; }
double El::progress(ElementId id, double milliseconds) { return Frame::building().window.progress(id, milliseconds); }
El El::tooltip(std::string_view text) { return text.empty() ? *this : tooltip(PlainTooltip{std::string(text)}); }

void Frame::build(View& view, const Input& input) {
    // The previous value is put back at the end, so a build that starts inside another leaves the
    // outer one its frame.
    Frame* const outer = std::exchange(being_built, this);
    // Must come before the arena is cleared: it reads the tree and the window positions of the
    // previous frame.
    note_places(input);
    root = nullptr;
    hits.clear();
    late.clear();
    listeners.clear();
    text_client.reset();
    arena.clear();
    labels.next_frame();
    // Advanced before anything renders, so that whatever kept() and progress() are asked for from
    // here on carries the new number and survives the sweep below.
    ++number_;
    plays_ = false;
    size = window.size();

    root = row().size(size.width, size.height).element;
    scope = view.entity_id();
    El content = view.render(window);
    if (content) El{root}.add(content.element->absolute ? content : content.cover());
    expand(*root, scope, 0);
    scope = 0;
    add_layers(input);

    // What this build didn't ask for is forgotten: an element that is gone for one frame comes
    // back with fresh state.
    std::erase_if(kept_, [&](const auto& entry) { return entry.second.seen != number_; });
    std::erase_if(animations_, [&](const auto& entry) { return entry.second.seen != number_; });
    being_built = outer;
}

// The parent has been expanded already and won't be walked again, so the newcomer gets its styles
// and keys here. Its key mixes the scope with the parent's key, so the same tooltip at another
// element counts as another one.
void Frame::attach(Element& parent, El late, std::uint64_t scope) {
    if (!late) return;
    if (!late.element->late) late.late();
    El{&parent}.add(late);
    inherit(parent, *late.element);
    expand(*late.element, scope, mixed(scope, parent.key));
}

void Frame::add_layers(const Input& input) {
    for (std::size_t i = 0; i < layers.size(); ++i) {
        // Counts from 1, so each layer has a scope of its own: equal ids in two layers don't share
        // state.
        scope = i + 1;
        attach(*root, layers[i](window), scope);
    }
    // Above everything else: a tooltip at its element, and what is being dragged at the pointer.
    if (Element* element = input.tooltip())
        attach(*element, row().late(on_top).anchor(Anchor::bottom, 6).add_lazy(*element->rare->tooltip),
               hash_text("tooltip"));
    if (const detail::Dragged* dragged = input.dragged(); dragged && dragged->preview)
        attach(
            *root,
            row().late(on_top).anchor(input.pointer + Point{12, 4}).add_lazy({dragged->preview, dragged->value.get()}),
            hash_text("drag preview"));
    scope = 0;
}

// Components may describe themselves by other components.
Element* Frame::render(const detail::Lazy& lazy, std::uint64_t& scope) {
    // The scope is changed for the caller too, which expands the result with it. A component of
    // entity A that describes itself by one of entity B ends with mixed(mixed(scope, A), B).
    if (lazy.entity) scope = mixed(scope, lazy.entity);
    this->scope = scope;
    const El described = lazy.render(lazy.object, window);
    if (!described || !described.element->lazy) return described.element;
    return render(*described.element->lazy, scope);
}

// Has to run before the child is expanded, since expand() makes the label from the final font and
// hands the styles on to the grandchildren.
void Frame::inherit(const Element& parent, Element& child) {
    const bool fresh = child.late;  // popovers don't look like the button that opens them
    const FontStyle& font = fresh ? root->font : parent.font;
    if (!child.text_set.size) {
        child.font.size = font.size;
        child.font.line = font.line;
    }
    if (!child.text_set.weight) child.font.weight = font.weight;
    if (!child.text_set.family) {
        child.font.family = font.family;
        child.font.monospaced = font.monospaced;
    }
    // Can be switched on further down but not off again: a child of an element with even digits
    // has them too.
    child.font.even_digits |= font.even_digits;
    if (fresh) return;
    if (!child.text_set.wrapping) {
        child.one_line = parent.one_line;
        child.cut = parent.cut;
    }
    if (!child.text_set.align) child.text_align = parent.text_align;
}

void Frame::expand(Element& element, std::uint64_t scope, std::uint64_t key) {
    // An id starts a new scope for everything below it; an element without one passes its parent's
    // on. With an id the key is that scope, so state follows the element when it moves among its
    // siblings. Without one the key comes from the position: the third child gets mixed(parent's
    // key, 3), and a sibling inserted before it changes that.
    element.scope = element.id_hash ? mixed(scope, element.id_hash) : scope;
    element.key = element.id_hash ? element.scope : key;
    if (element.is_text)
        element.label = &labels.get(element.text, element.font, element.rare ? element.rare->marks : nullptr);
    if (Rare* rare = element.rare) {
        // Taken from the scope and not from the key, so focusable elements need ids of their own
        // to be told apart.
        if (rare->focusable && !rare->focus) rare->focus = {element.scope & ~1ull};
        if (element.clips == Clips::scrolls && !rare->scroll) {
            // Marks an offset that the frame owns, as opposed to one that the view passed in;
            // note_places() leaves the latter alone.
            rare->keeps_offset = true;
            const auto make = [] { return std::make_shared<double>(0); };
            rare->scroll = State<double>(
                std::static_pointer_cast<double>(kept(mixed(element.key, scroll_offset), type_id<double>(), make)));
        }
    }

    std::uint64_t index = 0;
    Element* before = nullptr;
    // The index also advances past a component that described nothing, so the keys of the siblings
    // after it stay the same when it appears or vanishes.
    for (Element* child = element.first; child; ++index) {
        Element* const next = child->next;
        std::uint64_t child_scope = element.scope;
        if (child->lazy) {
            Element* const described = render(*child->lazy, child_scope);
            // Puts the described element into the list in place of the component, or closes the
            // gap if there is none. The parent's last child must follow, or later additions would
            // hang on an element outside the list.
            Element*& place = before ? before->next : element.first;
            place = described ? described : next;
            if (element.last == child) element.last = described ? described : before;
            if (!described) {
                child = next;
                continue;
            }
            described->next = next;
            described->parent = &element;
            child = described;
        }
        inherit(element, *child);
        expand(*child, child_scope, mixed(element.key, index + 1));
        // Read after the child is expanded, so it covers everything below the child as well.
        element.follows_width |= child->follows_width || child->aspect > 0;
        before = child;
        child = next;
    }
}

void Frame::lay_out() {
    root->at = {0, 0, float(size.width), float(size.height)};
    layout_.passes = 0;
    layout_.arrange(*root);
    place(*root, 0, 0, root->at, 0);
    // The lowest first; among equals, the one that was placed first.
    while (!waiting_.empty()) {
        // Chosen afresh each time, because placing one late element can queue others inside it.
        // Their order adds up: one of order 2 within a popover of order 5 waits with 7.
        const auto next = std::ranges::min_element(waiting_, {}, &Late::order);
        const Late chosen = *next;
        waiting_.erase(next);
        late.push_back(chosen.element);
        // Gives the element its position, which place() then reads. The clip is the whole window,
        // so a popover isn't cut off by the scroll area that its button is in.
        place_late(*chosen.element);
        place(*chosen.element, 0, 0, root->at, chosen.order);
    }
    // Listeners beyond this count were added after the layout.
    listeners_of_layout = listeners.size();
}

// Below the pointer nothing jumps: an area that keeps its offset by itself scrolls by what its content grows or shrinks
// above. Only elements with ids are the same ones in the next frame. Keys, such as those that undo or paste, aren't
// about what the pointer rests on: they leave an area at its top.
void Frame::note_places(const Input& input) {
    places_.clear();
    pointed_area_ = 0;
    if (!root) return;
    const std::vector<Element*> under = input.under(input.pointer);
    const Element* found = under.empty() ? nullptr : under.front();
    float y = float(input.pointer.y);
    for (; found && found->clips != Clips::scrolls; found = found->parent)
        if (found->late && found->parent) y = found->parent->window_at.y;  // a popover goes where its button does
    if (!found || !found->rare->keeps_offset) return;
    const Element& area = *found;
    if (input.by_keyboard && *area.rare->scroll.value() <= 0) return;
    pointed_area_ = area.key;
    const auto note = [&](const auto& self, const Element& element, float top) -> void {
        for (const Element* child = element.first; child; child = child->next) {
            if (child->late || child->invisible) continue;
            const Box& at = child->window_at;
            // Zero if the pointer's height is within the element. With y at 100, a row from 120 to
            // 140 gets 10 * 20 + 20 = 220 and so comes before a section 300 high around the
            // pointer, while a row 20 high at the pointer gets 20 and beats both.
            const float beyond = std::max({0.f, at.y - y, y - at.bottom()});
            // Rather the small one that the pointer is on than the section around it.
            if (child->id_hash) places_.push_back({child->key, top + child->at.y, 10 * beyond + at.h});
            self(self, *child, top + child->at.y);
        }
    };
    note(note, area, 0);
    std::ranges::stable_sort(places_, {}, &Place::away);
}

// Goes by the nearest noted element that still exists. If it lay at 200 in the content and a row
// 40 high was added above, it now lies at 240, and the offset has to grow by 40. Zero if none is
// left.
float Frame::shift_below_pointer(Element& area) const {
    for (const Place& place : places_) {
        const Element* element = search(&area, [&](const Element& e) { return e.key == place.key; });
        if (!element) continue;
        float top = 0;
        for (; element != &area; element = element->parent) top += element->at.y;
        return top - place.top;
    }
    return 0;
}

void Frame::place(Element& element, float x, float y, Box clip, int late_order) {
    element.window_at = {x + element.at.x, y + element.at.y, element.at.w, element.at.h};
    element.shown = intersected(element.window_at, clip);
    // Children are still placed, but with an empty clip.
    if (element.invisible) clip.w = 0;
    Rare* const rare = element.rare;
    // Recorded before the children, which thus lie in front. A modal element takes the whole
    // window, so that nothing behind it is met.
    if (rare && rare->feels_pointer() && !element.invisible)
        hits.push_back({rare->modal ? root->at : element.shown, &element});
    if (element.clips != Clips::no) {
        const Box& at = element.window_at;
        // Children are cut at the inner edge of the border, whose widths run top, right, bottom,
        // left. The element's own hit area above still includes it.
        clip = intersected(
            clip, {at.x + element.border[3], at.y + element.border[0], at.w - element.border[1] - element.border[3],
                   at.h - element.border[0] - element.border[2]});
    }
    float scrolled = 0;
    if (element.clips == Clips::scrolls) {
        const double most = std::max(0.f, element.content_height - element.at.h);
        double& offset = rare->scroll->quietly();
        // Before the clamp, so the shifted offset stays in range too: content 500 high in an area
        // of 300 scrolls by 200 at most.
        if (element.key == pointed_area_) offset += shift_below_pointer(element);
        offset = std::clamp(offset, 0.0, most);
        scrolled = float(offset);
    }
    if (rare && rare->measured) {
        current = &element;
        (*rare->measured)(rect(element.window_at), window);
        current = nullptr;
    }
    for (Element* child = element.first; child; child = child->next) {
        if (child->late)
            waiting_.push_back({child, late_order + child->rare->late_order});
        else
            place(*child, element.window_at.x, element.window_at.y - scrolled, clip, late_order);
    }
}

// Expects rare to be set. An anchored element is measured first, as its position depends on its
// size, and its children are arranged once its box is known.
void Frame::place_late(Element& element) {
    const Rare& rare = *element.rare;
    if (!rare.anchor && !rare.anchor_point) {
        layout_.place_absolute(*root, element);
        return;
    }
    element.at = anchored(element, layout_.absolute_size(*root, element));
    layout_.arrange(element);
}

// Where buttons stand below each other, a tooltip below one would hide the next.
static bool in_narrow_column(const Element& element) {
    const Element* area = element.parent;
    while (area && area->clips != Clips::scrolls) area = area->parent;
    return area && area->window_at.w < 100;
}

// Beside its anchor, moved or flipped to stay inside the window.
Box Frame::anchored(const Element& element, Extent s) const {
    constexpr float edge = 4;
    const Rare& rare = *element.rare;
    const float gap = rare.anchor_gap, w = float(size.width), h = float(size.height);
    // Already up to date, since a late element is queued only while its parent is being placed.
    Box to = element.parent->window_at;
    Anchor anchor = rare.anchor.value_or(Anchor::bottom_left);
    if (rare.late_order == on_top && in_narrow_column(*element.parent)) anchor = Anchor::right;
    // A point is an anchor without extent, and it takes the place of the parent's box.
    if (rare.anchor_point) to = {float(rare.anchor_point->x), float(rare.anchor_point->y), 0, 0};

    const float above = to.y - gap - s.h, below = to.bottom() + gap;
    const float before = to.x - gap - s.w, behind = to.right() + gap;
    const float middle = to.x + (to.w - s.w) / 2, last = to.right() - s.w;
    const auto place = [&]() -> std::pair<float, float> {
        switch (anchor) {
            case Anchor::top_left: return {to.x, above};
            case Anchor::top: return {middle, above};
            case Anchor::top_right: return {last, above};
            case Anchor::right: return {behind, to.y};
            case Anchor::bottom_right: return {last, below};
            case Anchor::bottom: return {middle, below};
            case Anchor::bottom_left: return {to.x, below};
            case Anchor::left: return {before, to.y};
        }
        std::unreachable();
    };
    const auto [x, y] = place();
    Box at{x, y, s.w, s.h};
    // Flips only if the other side has room. In a window 600 high, a tooltip 30 high with a gap of
    // 6 below a button from 550 to 580 would end at 616, so it goes above, to 514. Comparing
    // floats for equality works because y was copied from one of these values.
    if (at.y == below && at.bottom() > h - edge && above >= edge)
        at.y = above;
    else if (at.y == above && at.y < edge && below + s.h <= h - edge)
        at.y = below;
    if (anchor == Anchor::right && at.right() > w - edge && before >= edge) at.x = before;
    if (anchor == Anchor::left && at.x < edge && behind + s.w <= w - edge) at.x = behind;
    // The near edge wins: something 400 wide in a window of 300 starts at 4 and runs out on the
    // right.
    at.x = std::max(edge, std::min(at.x, w - edge - s.w));
    at.y = std::max(edge, std::min(at.y, h - edge - s.h));
    return at;
}

Element* Frame::find(std::uint64_t key) const {
    // Key 0 stands for no element and finds nothing.
    return root && key ? search(root, [&](const Element& element) { return element.key == key; }) : nullptr;
}
Element* Frame::find_focus(Focus focus) const {
    if (!root || !focus) return nullptr;
    return search(root, [&](const Element& element) {
        return element.rare && element.rare->focusable && element.rare->focus == focus;
    });
}

std::shared_ptr<void> Frame::kept(std::uint64_t id, TypeId type, const std::function<std::shared_ptr<void>()>& make) {
    // The type is part of the key, so one id can keep values of several types, and a caller gets
    // back the type it asked for. The reference holds even if make() adds entries, as an
    // unordered_map doesn't move its elements.
    Kept& kept = kept_[mixed(id, reinterpret_cast<std::uintptr_t>(type))];
    if (!kept.value) kept.value = make();
    kept.seen = number_;
    return kept.value;
}

double Frame::progress(std::uint64_t id, double milliseconds) {
    // The start is stored at the first call and left alone after that. For 200 milliseconds, the
    // first call gives about 0 and one 50 milliseconds later about 0.25. A duration of zero or
    // less is finished at once and asks for no further frame.
    const auto [found, is_new] = animations_.try_emplace(id, now(), number_);
    found->second.seen = number_;
    const double progress = milliseconds > 0 ? std::clamp((now() - found->second.start) / milliseconds, 0.0, 1.0) : 1;
    if (progress < 1) plays_ = true;
    return progress;
}

}  // namespace gui
