#include "gui/test/stage.h"

#include <png.h>

#include <stdexcept>

#include "gui/core/keymap.h"
#include "gui/platform/headless.h"
#include "gui/window/app_parts.h"
#include "gui/window/window_parts.h"

namespace gui {

namespace {

// A test that cannot go on ends here, with the reason.
[[noreturn]] void give_up(std::string_view id, std::string_view reason) {
    throw std::runtime_error("Element \"" + std::string(id) + "\" " + std::string(reason) + ".");
}

// "unit/mm": each part names an element inside the one before.
bool has_path(const Element& element, std::string_view path) {
    const std::size_t cut = path.rfind('/');
    if (element.id != path.substr(cut == path.npos ? 0 : cut + 1)) return false;
    if (cut == path.npos) return true;
    for (const Element* around = element.parent; around; around = around->parent)
        if (!around->id.empty() && has_path(*around, path.substr(0, cut))) return true;
    return false;
}

void collect(const Element& element, std::string_view path, std::vector<const Element*>& found) {
    if (element.invisible) return;
    if (!element.id.empty() && has_path(element, path)) found.push_back(&element);
    for (const Element* child = element.first; child; child = child->next) collect(*child, path, found);
}

void add_texts(const Element& element, std::string& all) {
    if (element.invisible) return;
    const std::string_view text = element.rare ? element.rare->accessible.value.value_or(element.text) : element.text;
    if (!text.empty()) (all.empty() ? all : all += ' ') += text;
    for (const Element* child = element.first; child; child = child->next)
        if (!child->late) add_texts(*child, all);
}

void add_cut_texts(const Element& element, std::vector<std::string>& all) {
    if (element.invisible) return;
    const Box &whole = element.window_at, &shown = element.shown;
    const bool lacks_room =
        element.one_line && element.label && element.label->width > whole.w - element.frame_x() + 0.5f;
    const bool is_clipped = element.label && !shown.empty() && shown.w < whole.w - 0.5f;
    if (lacks_room || is_clipped) all.emplace_back(element.text);
    for (const Element* child = element.first; child; child = child->next) add_cut_texts(*child, all);
}

void add_ids(const Element& element, std::size_t depth, std::string& all) {
    if (element.invisible) return;
    const bool named = !element.id.empty() && !element.shown.empty();
    if (named) all.append(2 * depth, ' ') += std::string(element.id) + '\n';
    const std::size_t end = all.size();
    for (const Element* child = element.first; child; child = child->next) add_ids(*child, depth + named, all);
    std::string text;
    if (named && all.size() == end) add_texts(element, text);
    if (!text.empty()) all.insert(end - 1, "  \"" + text + '"');
}

}  // namespace

struct Stage::Running {
    HeadlessPlatform platform;
    App app{platform};
};

Stage::Stage(Size size, double scale) : size_(size), running_(std::make_unique<Running>()) {
    running_->platform.scale = scale;
}
Stage::~Stage() = default;

void Stage::open(Entity<View> view) {
    open_window({.size = size_}, std::move(view));
    settle();
}

Window& Stage::window() {
    for (const auto& window : running_->app.windows)
        if (window->parts().platform.get() == running_->platform.active) return *window;
    throw std::runtime_error("No window is open.");
}
HeadlessPlatform& Stage::platform() { return running_->platform; }
void Stage::settle() { running_->platform.settle(); }

void Stage::advance(double milliseconds) {
    // In steps, so that timers and animations see time pass.
    settle();
    for (double step; milliseconds > 0; milliseconds -= step) {
        step = std::min(milliseconds, 50.0);
        running_->platform.time += step;
        settle();
    }
}

const Element& Stage::find(std::string_view id) {
    settle();
    std::vector<const Element*> found;
    collect(*window().parts().frame.root, id, found);
    if (found.empty()) give_up(id, "is not there");
    if (found.size() > 1) give_up(id, "is there " + std::to_string(found.size()) + " times");
    return *found[0];
}

bool Stage::shows(std::string_view id) {
    settle();
    std::vector<const Element*> found;
    collect(*window().parts().frame.root, id, found);
    return std::ranges::any_of(found, [](const Element* element) { return !element->shown.empty(); });
}

Rect Stage::bounds(std::string_view id) { return rect(find(id).window_at); }

std::string Stage::text(std::string_view id) {
    std::string all;
    add_texts(find(id), all);
    return all;
}

std::vector<std::string> Stage::cut_texts() {
    settle();
    std::vector<std::string> all;
    add_cut_texts(*window().parts().frame.root, all);
    return all;
}

std::string Stage::ids() {
    settle();
    std::string all;
    add_ids(*window().parts().frame.root, 0, all);
    return all;
}

// The middle of what shows, unless something else lies there.
Point Stage::reach(std::string_view id) {
    const Element& element = find(id);
    if (element.shown.empty()) give_up(id, "is clipped away");
    const Point middle = rect(element.shown).center();
    const auto& hits = window().parts().frame.hits;
    for (auto hit = hits.rbegin(); hit != hits.rend(); ++hit) {
        if (!hit->at.holds(middle)) continue;
        for (const Element* around = hit->element; around; around = around->parent)
            if (around == &element) return middle;
        for (const Element* around = &element; around; around = around->parent)
            if (around == hit->element) return middle;
        if (hit->element->rare->occludes || hit->element->rare->modal) {
            const std::string cover =
                hit->element->id.empty() ? "another element" : '"' + std::string(hit->element->id) + '"';
            give_up(id, "is covered by " + cover);
        }
    }
    return middle;
}

void Stage::send(Mouse mouse, Modifiers modifiers) {
    settle();
    static_cast<Modifiers&>(mouse) = modifiers;
    window().parts().mouse(mouse);
    settle();
}

void Stage::press(Point at, MouseButton button, Modifiers modifiers) {
    held_.push_back(button);
    pointer_ = at;
    send({.kind = Mouse::down, .at = at, .button = button}, modifiers);
}
void Stage::move(Point to, Modifiers modifiers) {
    pointer_ = to;
    send({.kind = Mouse::move, .at = to}, modifiers);
}
void Stage::release(Modifiers modifiers) {
    const MouseButton button = held_.empty() ? MouseButton::none : held_.back();
    if (!held_.empty()) held_.pop_back();
    send({.kind = Mouse::up, .at = pointer_, .button = button}, modifiers);
}

void Stage::click(std::string_view id, Modifiers modifiers) {
    running_->platform.time += 1000;  // no double click
    press_and_release(id, modifiers);
}
void Stage::double_click(std::string_view id, Modifiers modifiers) {
    click(id, modifiers);
    press_and_release(id, modifiers);
}
void Stage::press_and_release(std::string_view id, Modifiers modifiers) {
    const Point at = reach(id);
    move(at, modifiers);
    press(at, MouseButton::left, modifiers);
    release(modifiers);
}
void Stage::right_click(std::string_view id) {
    const Point at = reach(id);
    move(at);
    press(at, MouseButton::right);
    release();
}
void Stage::hover(std::string_view id) { move(reach(id)); }

void Stage::wheel(std::string_view id, Point by, Modifiers modifiers) { wheel(reach(id), by, modifiers); }
void Stage::wheel(Point at, Point by, Modifiers modifiers) {
    Wheel wheel;
    static_cast<Modifiers&>(wheel) = modifiers;
    wheel.at = at;
    wheel.by = by;
    window().parts().wheel(wheel);
    settle();
}

void Stage::drag(std::string_view from, std::string_view to) {
    const Point start = reach(from);
    drag(start, reach(to));
}
void Stage::drag(Point from, Point to) {
    running_->platform.time += 1000;
    move(from);
    press(from);
    move(lerp(from, to, 0.5));
    move(to);
    release();
}

void Stage::drop_files(Point at, std::vector<std::filesystem::path> paths) {
    const DroppedFiles files{std::move(paths)};
    settle();
    if (!window().parts().files_over(files, at)) throw std::runtime_error("Nothing there takes files.");
    window().parts().files_dropped(files, at);
    settle();
}

void Stage::send(Key key) {
    settle();
    window().parts().key(key);
    settle();
    window().parts().key_up(key);
    settle();
}

void Stage::key(std::string_view keys) {
    Key key = parse_keys(keys);
    key.character = key.key;
    if (key.key == "space") key.character = " ";
    if (key.ctrl && key.shift) key.character.clear();  // that of another sign
    if (key.character.size() == 1 && !key.ctrl && !key.alt) key.typed = key.character;
    send(key);
}

void Stage::type(std::string_view text) {
    while (!text.empty()) {
        std::size_t length = 1;
        while (length < text.size() && (text[length] & 0xc0) == 0x80) ++length;
        Key key;
        key.typed = key.character = key.key = text.substr(0, length);
        if (key.key == " ") key.key = "space";
        send(key);
        text.remove_prefix(length);
    }
}

void Stage::choose(std::vector<std::filesystem::path> paths) {
    settle();
    if (!running_->platform.chooser) throw std::runtime_error("No file chooser is open.");
    running_->app.turn([&] { std::exchange(running_->platform.chooser, {})(std::move(paths)); });
    settle();
}

void Stage::answer(std::string_view button) {
    advance(500);  // people read it first
    const Frame& frame = window().parts().frame;
    const Element* dialog = nullptr;
    for (const Element* layer : frame.late)
        if (layer->rare->modal) dialog = layer;
    if (!dialog) throw std::runtime_error("No prompt is open.");
    const auto search = [&](const auto& self, const Element& element) -> const Element* {
        std::string text;
        add_texts(element, text);
        if (element.rare && element.rare->first_listener && text == button) return &element;
        for (const Element* child = element.first; child; child = child->next)
            if (const Element* found = self(self, *child)) return found;
        return nullptr;
    };
    const Element* answer = search(search, *dialog);
    if (!answer) give_up(button, "is no answer of the prompt");
    const Point at = rect(answer->shown).center();
    move(at);
    press(at);
    release();
}

raster::Pixmap Stage::pixels() {
    settle();
    return window().parts().surface.pixels();
}

void Stage::png(const std::filesystem::path& file) {
    const raster::Pixmap pixels = this->pixels();
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(pixels.width);
    image.height = static_cast<png_uint_32>(pixels.height);
    image.format = PNG_FORMAT_BGRA;
    if (!png_image_write_to_file(&image, file.c_str(), 0, pixels.px, pixels.stride * 4, nullptr))
        throw std::runtime_error("The picture could not be written: " + std::string(image.message));
}

}  // namespace gui
