/*
 * Builds the tree that layout and painting read later. A maker such as `row` puts an Element into
 * the frame's arena, and chained calls on copies of its handle all write to that one element.
 * Common wishes go into the element itself, the others into a Rare that is made on demand. Texts,
 * handlers and lazy children are put into the arena too, because they are read after the calls
 * that passed them have returned. For a plain setting, the last call wins; children, looks and
 * listeners add up.
 */
#include "gui/element/element.h"

#include "gui/element/element_parts.h"
#include "gui/element/scroll.h"

namespace gui {

Focus new_focus() {
    // Odd keys, so that they never meet the hashes of id paths, which `focus_handle` makes even.
    static std::uint64_t last = 1;
    // The first call gives 3, the next 5. Zero, which Focus takes as empty, is even and so never
    // comes up.
    return {last += 2};
}

// The suffix goes behind the name, not behind the number: {"tab", 2} + "-menu" reads "tab-menu#2".
ElementId ElementId::operator+(std::string_view suffix) const {
    ElementId longer = *this;
    longer.name_ += suffix;
    return longer;
}
std::string ElementId::text() const { return numbered_ ? name_ + '#' + std::to_string(number_) : name_; }
std::uint64_t ElementId::hash() const {
    const std::uint64_t hash = hash_text(name_);
    // The number is mixed in apart from the name, so {"tab", 0} does not share the hash of "tab".
    // The plain id "tab#2" has the same text as {"tab", 2}, but is hashed another way.
    return numbered_ ? mixed(hash, static_cast<std::uint64_t>(number_) + 1) : hash;
}

namespace {

El made() { return {frame_arena().make<Element>()}; }

// Makes the Rare at the first call and returns the same one afterwards. Even a setter that stores
// a default leaves one behind, while elements without any keep a null pointer that readers such as
// `hears` must test.
Rare& rare(Element* element) {
    if (!element->rare) element->rare = frame_arena().make<Rare>();
    return *element->rare;
}

std::array<float, 4> pixels(const Edges& edges) {
    return {edges.top.value, edges.right.value, edges.bottom.value, edges.left.value};
}

// Appends, so that looks stay in the order of the calls. `last_look` saves a walk through the
// list, and the null `next` of the new entry ends it.
void add_look(Element* element, LookWhen look) {
    Rare& x = rare(element);
    LookWhen* added = frame_arena().make<LookWhen>(look);
    (x.last_look ? x.last_look->next : x.first_look) = added;
    x.last_look = added;
}

}  // namespace

El row() { return made(); }
El col() {
    El made = row();
    made.element->flow = Flow::column;
    return made;
}
El grid(int columns) {
    El made = row();
    made.element->flow = Flow::grid;
    // At least one column, so grid(0) and grid(-3) both give 1.
    made.element->columns = std::max(1, columns);
    return made;
}
El text(std::string_view text) {
    El made = row();
    made.element->text = frame_arena().copy(text);
    made.element->is_text = true;
    return made;
}
El text(std::string_view words, std::vector<TextMark> marks) {
    El made = text(words);
    // The vector moves into the arena, whose `clear` destroys it. Its byte offsets stay right,
    // because `text` copies the words unchanged.
    rare(made.element).marks = frame_arena().make<std::vector<TextMark>>(std::move(marks));
    return made;
}
El icon(std::string_view name, double size) {
    // Elements shrink by default; 0 keeps the icon at its full size in a row that is too narrow.
    El made = row().size(size).shrink(0);
    rare(made.element).icon = frame_arena().copy(name);
    return made;
}
El picture(Image image, Fit fit) {
    El made = row();
    rare(made.element).image = frame_arena().make<Image>(std::move(image));
    rare(made.element).fit = fit;
    return made;
}
El canvas(Fn<void(Rect, Window&)> measured, Fn<void(Rect, Painter&)> paint) {
    El made = row();
    // An empty function leaves the pointer null, so a set pointer always leads to something that
    // can be called.
    if (measured) rare(made.element).measured = frame_arena().make<Fn<void(Rect, Window&)>>(std::move(measured));
    if (paint) rare(made.element).paint = frame_arena().make<Fn<void(Rect, Painter&)>>(std::move(paint));
    return made;
}

El El::id(ElementId id) {
    // `text` returns a temporary string, so its characters must be copied before this statement
    // ends.
    element->id = frame_arena().copy(id.text());
    element->id_hash = id.hash();
    return *this;
}

// An element can have one parent and one place there, since `parent` and `next` lie in the child
// itself. Adding the same one twice in a row would make it its own `next`.
El El::add(El child) {
    if (!child) return *this;
    child.element->parent = element;
    (element->last ? element->last->next : element->first) = child.element;
    element->last = child.element;
    return *this;
}
El El::add(std::string_view words) { return add(text(words)); }
// Puts an empty row where the child belongs, which keeps the order among its siblings until the
// child is rendered. Returns the parent, not that row.
El El::add_lazy(detail::Lazy child) {
    El made = row();
    made.element->lazy = frame_arena().make<detail::Lazy>(child);
    return add(made);
}
El El::add_view(Entity<View> view) {
    // The function gets a bare pointer and casts it back, so the object behind it must be exactly
    // an Entity<View>, and must lie in the arena to be there when it is called.
    detail::Lazy child{[](void* view, Window& window) { return (*static_cast<Entity<View>*>(view))->render(window); },
                       frame_arena().make<Entity<View>>(view), view->entity_id()};
    return add_lazy(child);
}

El El::size(Length both) { return size(both, both); }
El El::size(Length width, Length height) { return w(width).h(height); }
El El::w(Length width) { return element->width = width, *this; }
El El::h(Length height) { return element->height = height, *this; }
El El::min_w(Length width) { return element->min_width = width, *this; }
El El::max_w(Length width) { return element->max_width = width, *this; }
El El::min_h(Length height) { return element->min_height = height, *this; }
El El::max_h(Length height) { return element->max_height = height, *this; }
El El::grow(double share) { return element->grow = float(share), *this; }
El El::shrink(double share) { return element->shrink = float(share), *this; }
El El::basis(Length size) { return element->basis = size, *this; }
// By the rules of CSS, a basis of 0 shares out all of the space instead of what the contents leave
// over, and the minimums of 0 let the element become smaller than its content. Two such children
// without padding or gaps split a row of 300 into 150 each.
El El::fill() { return grow(1).shrink(1).basis(0).min_w(0).min_h(0); }
El El::pad(double all) { return element->padding.fill(float(all)), *this; }
El El::pad(Edges edges) { return element->padding = pixels(edges), *this; }
// Changes right and left alone, so the order matters: pad(8).pad_x(12) gives 8, 12, 8, 12, while
// pad_x(12).pad(8) gives 8 all around.
El El::pad_x(double each) { return element->padding[1] = element->padding[3] = float(each), *this; }
El El::pad_y(double each) { return element->padding[0] = element->padding[2] = float(each), *this; }
El El::margin(Edges edges) { return element->margin = edges, *this; }
El El::gap(double between) { return gap(between, between); }
El El::gap(double x, double y) { return element->gap_x = float(x), element->gap_y = float(y), *this; }
El El::items(Align across) { return element->items = across, *this; }
El El::justify(Align along) { return element->justify = along, *this; }
El El::center() { return items(Center).justify(Center); }
El El::align(Align self) { return element->align = self, *this; }
El El::wrap() { return element->wraps = true, *this; }
El El::aspect(double width_to_height) { return element->aspect = float(width_to_height), *this; }
El El::at(Edges insets) { return element->absolute = true, element->insets = insets, *this; }
El El::cover() { return at({0, 0, 0, 0}); }
El El::clip() { return element->clips = Clips::yes, *this; }
El El::scroll_y() {
    // Called only so that the Rare exists: `scroll_bar` follows `rare` without a test once `clips`
    // says that the element scrolls. The offset it reads there is not set here.
    rare(element);
    return element->clips = Clips::scrolls, *this;
}
El El::scroll_y(State<double> offset) {
    rare(element).scroll = std::move(offset);
    return scroll_y();
}
El scrolls_on(El area, State<double> offset) {
    // Once stored, this offset looks like one that a view passed to `scroll_y`; the flag tells
    // them apart.
    rare(area.element).keeps_offset = true;
    return area.scroll_y(std::move(offset));
}

El El::late(int order) { return element->late = element->absolute = true, rare(element).late_order = order, *this; }
El El::anchor(Anchor side, double gap) {
    rare(element).anchor = side;
    rare(element).anchor_gap = float(gap);
    // Passes on the order that is already there, because the default of `late` would reset it to
    // 0: late(3).anchor(side) stays at 3.
    return late(rare(element).late_order);
}
El El::anchor(Point at) {
    rare(element).anchor_point = at;
    return late(rare(element).late_order);
}
El El::modal() { return rare(element).modal = true, *this; }

El El::bg(Background background) { return element->background = background, *this; }
El El::color(Hsla text) { return element->color = text, *this; }
El El::border(double width, Hsla color) { return border({width, width, width, width}, color); }
El El::border(Edges widths, Hsla color) {
    element->border = pixels(widths);
    element->border_color = color;
    return *this;
}
El El::radius(double corners) { return element->radius = float(corners), *this; }
El El::radius(double top_left, double top_right, double bottom_right, double bottom_left) {
    rare(element).corners = {float(top_left), float(top_right), float(bottom_right), float(bottom_left)};
    // The single radius becomes the largest of the four, so it is above 0 as soon as one corner is
    // round: 8, 8, 0, 0 gives 8. A later call with one radius leaves `corners` as they are.
    return radius(std::max({top_left, top_right, bottom_right, bottom_left}));
}
El El::shadow(Shadows shadows) { return rare(element).shadows = shadows, *this; }
El El::opacity(double opacity) { return element->opacity = float(opacity), *this; }
El El::invisible(bool on) { return element->invisible = on, *this; }

El El::font(double size, double line, int weight) {
    element->font.size = float(size);
    element->font.line = float(line);
    element->text_set.size = true;
    // `this->` is needed, because the parameter hides the method. The family is not marked as set,
    // so it still comes from the parent.
    return this->weight(weight);
}
El El::font(const FontStyle& font) {
    element->font = font;
    // The assignment above took over a view of the caller's characters; this replaces it with one
    // of the arena's.
    element->font.family = frame_arena().copy(font.family);
    element->text_set.size = element->text_set.weight = element->text_set.family = true;
    return *this;
}
El El::weight(int weight) {
    element->font.weight = std::uint16_t(weight);
    element->text_set.weight = true;
    return *this;
}
// Shares the mark of the family, so the element no longer takes its family from the parent either.
El El::monospaced() { return element->font.monospaced = element->text_set.family = true, *this; }
El El::even_digits() { return element->font.even_digits = true, *this; }
El El::text_align(Align align) { return element->text_align = align, element->text_set.align = true, *this; }
El El::nowrap() { return element->one_line = element->text_set.wrapping = true, *this; }
El El::ellipsis() {
    element->cut = true;
    // Clipping replaces scrolling here, if `scroll_y` was called before.
    return nowrap().clip();
}
El El::cursor(Cursor cursor) { return rare(element).cursor = cursor, *this; }

El El::hover(Look look) { return add_look(element, {LookWhen::hovered, 0, look}), *this; }
El El::pressed(Look look) { return add_look(element, {LookWhen::pressed, 0, look}), *this; }
El El::focus_ring(Look look) { return add_look(element, {LookWhen::focused, 0, look}), *this; }
// Names meet as hashes: `group_hover` hashes its name the same way, so equal names find each
// other. Zero stands for no group.
El El::group(std::string_view name) { return rare(element).group = hash_text(name), *this; }
El El::group_hover(std::string_view name, Look look) {
    return add_look(element, {LookWhen::group_hovered, hash_text(name), look}), *this;
}
El El::drag_over(TypeId type, Look look) {
    // A type is known by an address, which is stored as a number to fit the field that otherwise
    // holds a group's hash.
    return add_look(element, {LookWhen::dragged_over, reinterpret_cast<std::uint64_t>(type), look}), *this;
}

// Appends as `add_look` does, so listeners keep the order in which they were added. The handler is
// already in the arena; only the record that points to it is copied here.
El El::listen(detail::Listener listener) {
    Rare& x = rare(element);
    auto* added = frame_arena().make<detail::Listener>(listener);
    (x.last_listener ? x.last_listener->next : x.first_listener) = added;
    x.last_listener = added;
    return *this;
}
El El::on_drag(detail::Dragged dragged) {
    return rare(element).dragged = frame_arena().make<detail::Dragged>(std::move(dragged)), *this;
}
El El::occlude() { return rare(element).occludes = true, *this; }
// Passes an empty focus, which also replaces one that an earlier call has set.
El El::focusable(bool tab_stop) { return focusable({}, tab_stop); }
El El::focusable(Focus focus, bool tab_stop) {
    Rare& x = rare(element);
    x.focusable = true;
    x.tab_stop = tab_stop;
    x.focus = focus;
    return *this;
}
El El::pane() { return rare(element).pane = true, *this; }
El El::key_context(std::string_view name) { return rare(element).context = frame_arena().copy(name), *this; }
El El::area(Area area) { return rare(element).area = area, *this; }
El El::tooltip(detail::Lazy content) {
    return rare(element).tooltip = frame_arena().make<detail::Lazy>(content), *this;
}

El El::role(Role role, std::string_view name, std::string_view description, std::uint64_t occasion) {
    // The reference stays valid during the copies below: a new chunk in the arena does not move
    // the earlier ones. `checked` and `value` are left alone, so they may be called before or
    // after, but a second `role` without a name empties the first one's.
    Accessible& accessible = rare(element).accessible;
    accessible.role = role;
    accessible.name = frame_arena().copy(name);
    accessible.description = frame_arena().copy(description);
    accessible.occasion = occasion;
    return *this;
}
// False is not the same as never called: the first says that the element is unchecked, the second
// leaves the field empty.
El El::checked(bool on) { return rare(element).accessible.checked = on, *this; }
// An empty text still counts as a value, so a field without content is told apart from an element
// that has none.
El El::value(std::string_view text) { return rare(element).accessible.value = frame_arena().copy(text), *this; }

}  // namespace gui
