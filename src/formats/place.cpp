#include "formats/place.h"

#include "base/overloaded.h"
#include "base/read_file.h"
#include "base/utf8.h"
#include "document/adopt.h"
#include "document/assets.h"
#include "document/bounds.h"
#include "formats/editing_data.h"
#include "formats/formats.h"
#include "pictures/decode.h"
#include "pictures/exif.h"

namespace {

// Turns stored pixels upright around the origin.
constexpr Transform upright[] = {
    {},
    {},
    {-1, 0, 0, 1, 0, 0},
    {-1, 0, 0, -1, 0, 0},
    {1, 0, 0, -1, 0, 0},
    {0, 1, 1, 0, 0, 0},
    {0, 1, -1, 0, 0, 0},
    {0, -1, -1, 0, 0, 0},
    {0, -1, 1, 0, 0, 0},
};

Transform upright_around(Point center, Orientation orientation) {
    return translation(center) * upright[orientation] * translation(-center);
}

Error picture_refused(const Error& why) {
    const Error refused = import_refused(why);
    if (why == picture_error::too_large()) return {std::string(document_error::too_large.text())};
    if (why == picture_error::no_memory())
        return {std::string(tr("There isn’t enough memory for this picture.").text())};
    return refused;
}

Result<PlaceableContent> load_picture(const Format& format, const InputFile& file) {
    auto bytes = file.read(0, file.size());
    if (!bytes) return fail(document_error::unreadable(bytes.error()));
    return placeable_picture(std::move(*bytes), std::string("image/") + format.name);
}

Node place(Document& document, const PlaceablePicture& picture, Point at) {
    const std::string key = add_asset(document, picture.mime, picture.bytes);
    const double x = picture.width / 2.0, y = picture.height / 2.0;
    Node node;
    node.id = document.next_id++;
    node.kind =
        ImageObject{EmbeddedSource{key}, {at.x - x, at.y - y, at.x + x, at.y + y}, picture.width, picture.height};
    const Orientation orientation = picture_orientation(*picture.bytes);
    if (orientation != 1) node.transform = upright_around(at, orientation);
    return node;
}

Node place(DocumentState& state, const DocumentState& placed, const std::filesystem::path& path, Point at) {
    const auto box = visible_bounds(placed.drawing, Extent::geometric);
    const Point offset = box ? at - box->center() : at;
    Nodes contents;
    for (const Shared<Node>& layer : placed.drawing.layers) {
        const Nodes* objects = children(*layer);
        if (!objects) continue;
        for (const Shared<Node>& object : *objects) {
            Node moved = *object;
            change_space(moved, translation(offset) * layer->transform);
            moved.visible &= layer->visible;
            contents.push_back(std::move(moved));
        }
    }
    Group group;
    for (const Shared<Node>& object : adopt_nodes(state, placed, std::move(contents)))
        group.children.push_back(copy_with_new_ids(state.drawing, *object));
    Node node;
    node.id = state.drawing.next_id++;
    node.name = mended_utf8(path.stem().string());
    node.kind = std::move(group);
    return node;
}

// They were there to be drawn after, and don't show in the file.
void clear_templates(Document& drawing) {
    drawing.layers.edit_each([](Node& layer) {
        if (is_template(layer)) *children(layer) = {};
    });
}

// Alone, small parts have lines as thin as they are. Beside others, nobody would find those.
void show_thin_lines(Document& drawing) {
    constexpr double thinnest = 0.25;
    const auto thicken = [=](Node& node) {
        if (Appearance* look = appearance(node))
            for (PaintItem& item : look->items)
                if (Stroke* line = std::get_if<Stroke>(&item)) line->width = std::max(line->width, thinnest);
    };
    drawing.layers.edit_each([&](Node& layer) { edit_all(layer, thicken); });
}

// How much larger another picture must be to fill a window as closely as the one before did. All lie around the origin,
// and the pictures reach this far from it.
double factor_to_fill(const Rect& window, Point before, Point now) {
    constexpr double nearly = 0.01;
    const Point edge{std::max(-window.x0, window.x1), std::max(-window.y0, window.y1)};
    const auto filled = [&](Point half) { return std::max(edge.x / half.x, edge.y / half.y); };
    return filled(before) > 0 && filled(before) < 1 + nearly ? filled(now) / filled(before) : 1;
}

}  // namespace

Result<PlaceableContent> placeable_picture(std::string bytes, std::string mime) {
    const auto size = picture_size(bytes);
    if (!size) return fail(picture_refused(size.error()));
    constexpr int tiny = 8;  // it is read only to know that all of it is there
    const auto image = decode_image(bytes, tiny);
    if (!image) return fail(picture_refused(image.error()));
    if (image->is_cut) return fail(import_refused({"the file ends too early"}));
    return PlaceablePicture{std::move(bytes), std::move(mime), size->width, size->height};
}

Result<PlaceableContent> load_placeable_file(const std::filesystem::path& path, std::vector<Text>* notices) {
    const Format* format = format_of(path);
    if (!format || !(format->flags & can_place)) return fail(document_error::unsupported);
    const auto file = InputFile::open(path);
    if (!file) return fail(document_error::unreadable(file.error()));
    if (file->size() > format->most_bytes) return fail(document_error::too_large);
    if (format->flags & has_size) return load_picture(*format, *file);
    auto document = import_file(path, {.first_page_only = true, .notices = notices});
    if (!document) return fail(document.error());
    clear_templates(*document);
    if (format->kind == ExportKind::dxf) show_thin_lines(*document);
    return tab_with_settings(std::move(*document), {}).history.state();
}

Node place_content_at(DocumentState& state, const PlaceableContent& content, const std::filesystem::path& path,
                      Point at) {
    return std::visit(
        overloaded{
            [&](const PlaceablePicture& picture) { return place(state.drawing, picture, at); },
            [&](const DocumentState& placed) { return place(state, placed, path, at); },
        },
        content);
}

void replace_picture(Document& document, Node& picture, const PlaceablePicture& by, std::optional<Rect> window) {
    ImageObject& image = std::get<ImageObject>(picture.kind);
    const std::string* shown = shown_asset(picture);
    const auto asset = shown ? document.assets->find(*shown) : document.assets->end();
    const Orientation before = asset == document.assets->end() ? 1 : picture_orientation(*asset->second->data);
    const Orientation after = picture_orientation(*by.bytes);
    const Point center = image.rect.center();
    if (before != after) {
        const Transform turn = *inverse(upright_around(center, before)) * upright_around(center, after);
        picture.transform = picture.transform * turn;
        if (window) window = transformed(*inverse(turn), *window);
        if (picture.mask) {  // it stays where it is
            Node& mask = picture.mask->node.edit();
            mask.transform = *inverse(turn) * mask.transform;
        }
    }
    // As people see it.
    const auto upright_size = [](Orientation orientation, double width, double height) {
        const bool lies_on_its_side = orientation > 4;
        return lies_on_its_side ? Point{height, width} : Point{width, height};
    };
    const Point room = upright_size(before, image.rect.width(), image.rect.height());
    const Point pixels = upright_size(before, image.pixel_width, image.pixel_height);
    const Point new_pixels = upright_size(after, by.width, by.height);
    const double taller = pixels.x * pixels.y > 0 ? new_pixels.y / new_pixels.x * pixels.x / pixels.y : 1;
    const Point old_half = upright_size(after, room.x / 2, room.y / 2);
    Point half = upright_size(after, room.x / 2, room.y / 2 * taller);
    if (window) half = half * factor_to_fill(transformed(translation(-center), *window), old_half, half);
    image.rect = {center.x - half.x, center.y - half.y, center.x + half.x, center.y + half.y};
    image.source = EmbeddedSource{add_asset(document, by.mime, by.bytes)};
    image.pixel_width = by.width;
    image.pixel_height = by.height;
}
