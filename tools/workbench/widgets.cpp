#include <array>

#include "command.h"
#include "gallery.h"
#include "gui/kit/theme.h"
#include "gui/platform/headless.h"
#include "gui/test/described.h"
#include "raster/picture.h"
#include "sheet.h"
#include "ui/appearance.h"

using namespace gui;

namespace {

// The tables of each file of widgets.
constexpr auto all_rows = {kit_rows, program_rows};
constexpr auto all_scenes = {kit_scenes, program_scenes};

struct Look {
    bool dark = false;
    double scale = 1;
};

template <class Act>
Image picture_of(Size size, Look look, Fn<El(Window&)> show, Act act) {
    Stage stage(size, look.scale);
    set_appearance(look.dark ? ColorScheme::dark : ColorScheme::light);
    stage.open<Described>([&](Window& window) {
        return row().items(Center).pad_x(8).bg(theme().background).color(theme().foreground).add(show(window));
    });
    act(stage);
    stage.settle();
    const raster::Pixmap& px = stage.platform().windows[0]->pixels;
    std::vector<std::uint32_t> copy;
    for (int y = 0; y < px.height; ++y)
        copy.insert(copy.end(), px.px + y * px.stride, px.px + y * px.stride + px.width);
    return std::make_shared<raster::Picture>(px.width, px.height, std::move(copy));
}

Image picture_of(const GalleryRow& row, Shown state, Look look) {
    bool exists = false;
    const Image image = picture_of(
        row.size, look,
        [&](Window& window) {
            const El shown = row.show(state, window);
            exists = bool(shown);
            return shown;
        },
        [&](Stage& stage) {
            if (!exists) return;
            if (state == Shown::hover || state == Shown::pressed) stage.move(stage.bounds("it").center());
            if (state == Shown::pressed) stage.press(stage.bounds("it").center());
            if (state == Shown::focus) stage.key("tab");
        });
    return exists ? image : nullptr;
}

struct Exhibit {
    std::string_view name;
    Size size;
    std::vector<Image> images;
};

El shown(const Image& image, Size size) {
    return image ? picture(image, Fit::stretch).size(size.width, size.height).shrink(0) : row().size(size.width, 1);
}

El sheet(const std::vector<Exhibit>& rows, const std::vector<Exhibit>& scenes) {
    constexpr std::array states{"At rest", "Hover", "Pressed", "Focus", "Selected", "Disabled"};
    const Hsla quiet = theme().muted_foreground;
    El all = col().gap(16);
    for (const Exhibit& exhibit : rows) {
        El pictures = row().gap(12);
        for (std::size_t i = 0; i < exhibit.images.size(); ++i)
            if (exhibit.images[i])
                pictures.add(col().gap(2).add(text(states[i]).font(11, 14).color(quiet).margin({.left = 8}),
                                              shown(exhibit.images[i], exhibit.size)));
        all.add(row().gap(16).items(Center).add(text(exhibit.name).w(120).shrink(0).weight(600), pictures));
    }
    El more = row().wrap().gap(20);
    for (const Exhibit& exhibit : scenes)
        more.add(col().shrink(0).gap(6).add(
            text(exhibit.name).weight(600),
            row().border(1, theme().border).add(shown(exhibit.images[0], exhibit.size))));
    return all.add(more);
}

Result<void> draw(const Arguments& arguments) {
    const Look look{arguments.option("--dark", 0) != 0, std::clamp(arguments.option("--scale", 1), 0.5, 4.0)};
    std::vector<Exhibit> rows, scenes;
    for (const auto table : all_rows)
        for (const GalleryRow& row : table()) {
            rows.push_back({row.name, row.size, {}});
            for (int state = 0; state <= int(Shown::disabled); ++state)
                rows.back().images.push_back(picture_of(row, Shown(state), look));
        }
    for (const auto table : all_scenes)
        for (const GalleryScene& scene : table())
            scenes.push_back({scene.name, scene.size, {picture_of(scene.size, look, scene.show, scene.act)}});

    draw_sheet(
        arguments.words[0], 1240, look.scale, [&] { return sheet(rows, scenes); },
        look.dark ? ColorScheme::dark : ColorScheme::light);
    return {};
}

}  // namespace

const Command widgets_command{
    "widgets", "OUT.png [--dark] [--scale N] [--language de]", "draws every widget in all its states", 1, draw};
