#include <fmt/format.h>

#include "command.h"
#include "editor/content/demos.h"
#include "editor/content/lessons.h"
#include "editor/content/samples/samples.h"
#include "editor/content/tasks.h"
#include "editor/content/templates/templates.h"
#include "editor/thumbnail.h"
#include "gui/kit/theme.h"
#include "sheet.h"

using namespace gui;

namespace {

struct Exhibit {
    std::string name;
    Image image;
};
struct Room {
    std::string name;
    std::vector<Exhibit> exhibits;
};

constexpr double side = 200;

std::vector<Room> rooms(std::size_t color_scheme, double scale) {
    const double pixels = side * scale;
    std::vector<Room> all;
    for (const Template& shown : templates()) {
        const std::string room(name_of(shown.kind));
        if (all.empty() || all.back().name != room) all.push_back({room, {}});
        all.back().exhibits.push_back({std::string(shown.title), picture_of(shown, color_scheme, pixels)});
    }
    all.push_back({"Tasks", {}});
    for (const Task& task : tasks()) {
        const Document drawing = draw_task(task).drawing;
        all.back().exhibits.push_back(
            {std::string(task.title), picture_of(drawing, drawing.artboards.front().rect, pixels)});
    }
    all.push_back({"Samples", {}});
    for (const Sample& sample : samples())
        all.back().exhibits.push_back({std::string(sample.title), picture_of(sample, pixels)});
    all.push_back({"Lessons", {}});
    for (const Lesson& lesson : lessons())
        all.back().exhibits.push_back({std::string(lesson.title), picture_of(lesson, pixels)});
    for (const Demo& demo : demos()) {
        all.push_back({fmt::format("Demo “{}”", demo.topic), {}});
        for (int frame = 3; frame < demo_frames; frame += 4)
            all.back().exhibits.push_back({std::to_string(frame), picture_of(demo, frame, pixels / 320)});
    }
    return all;
}

El shown(const Room& room, double scale) {
    double height = 0;
    for (const Exhibit& exhibit : room.exhibits)
        if (exhibit.image) height = std::max(height, exhibit.image->height() / scale);
    El all = row().wrap().gap(16);
    for (const auto& [name, image] : room.exhibits) {
        El frame = row().size(side, height).center();
        if (image) frame.add(picture(image, Fit::stretch).size(image->width() / scale, image->height() / scale));
        all.add(col().w(side).gap(4).add(frame, text(name).font(11, 14).color(theme().muted_foreground).ellipsis()));
    }
    return col().gap(8).add(text(room.name).weight(600), all);
}

Result<void> draw(const Arguments& arguments) {
    const auto scheme = std::min(std::size_t(arguments.option("--scheme", 0)), color_schemes - 1);
    const double scale = std::clamp(arguments.option("--scale", 1), 0.5, 4.0);
    const std::vector<Room> all = rooms(scheme, scale);
    draw_sheet(arguments.words[0], 96 + 8 * side + 7 * 16, scale, [&] {
        return col().pad(24).gap(20).bg(hex("#d8d8d8")).each(all, [&](const Room& room) { return shown(room, scale); });
    });
    return {};
}

}  // namespace

const Command pictures_command{
    "pictures", "OUT.png [--scheme N] [--language de] [--scale N]",
    "draws all templates, tasks, samples, lessons and demos; schemes are 0 to 5", 1, draw};
