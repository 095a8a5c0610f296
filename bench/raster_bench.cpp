// Tiles of 512 × 512 pixels, against cairo.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <functional>
#include <numbers>
#include <random>
#include <thread>

#include "geometry/stroke_outline.h"
#include "raster/canvas.h"

namespace {

constexpr int side = 512;

struct Object {
    Path path;
    Color color;
};

class Random {
public:
    double operator()(double low, double high) { return std::uniform_real_distribution(low, high)(numbers_); }
    Color color(float alpha = 1) {
        auto part = [this] { return static_cast<float>((*this)(0, 1)); };
        return {part(), part(), part(), alpha};
    }

private:
    std::mt19937 numbers_{7};
};

// A closed curve around the center, with four to eight bumps.
Path blob(Random& random, Point center, double radius) {
    int corners = static_cast<int>(random(4, 8));
    std::vector<Point> points;
    for (int i = 0; i < 3 * corners; ++i) {
        double angle = i * 2 * std::numbers::pi / (3 * corners), far = radius * random(0.6, 1.1);
        points.push_back(center + Point{std::cos(angle), std::sin(angle)} * far);
    }
    Path path{move_to(points[0])};
    for (int i = 0; i < corners; ++i)
        path.push_back(cubic_to(points[3 * i + 1], points[3 * i + 2], points[(3 * i + 3) % points.size()]));
    path.push_back(close_path());
    return path;
}

std::vector<Object> small_fills() {
    Random random;
    std::vector<Object> objects;
    for (int i = 0; i < 5000; ++i) {
        Point center{random(0, side), random(0, side)};
        objects.push_back({blob(random, center, random(4, 16)), random.color(i % 4 ? 1 : 0.5f)});
    }
    return objects;
}

// Such as hair and grass are drawn with.
std::vector<Object> thin_strokes() {
    Random random;
    std::vector<Object> objects;
    for (int i = 0; i < 2000; ++i) {
        Point at{random(0, side), random(0, side)}, ahead{random(-20, 20), random(-20, 20)};
        Path path{move_to(at)};
        for (int curve = 0; curve < 3; ++curve) {
            Point turned = ahead + Point{random(-12, 12), random(-12, 12)}, end = at + ahead + turned;
            path.push_back(cubic_to(at + ahead * 0.7, end - turned * 0.7, end));
            at = end;
            ahead = turned;
        }
        objects.push_back({path, random.color()});
    }
    return objects;
}

// A map of 400 islands.
std::vector<Object> long_path() {
    Random random;
    Path path;
    for (int i = 0; i < 200'000; ++i) {
        int island = i / 500, step = i % 500;
        Point center{13.0 + island % 20 * 25.6, 13.0 + island / 20 * 25.6};
        double angle = step * 2 * std::numbers::pi / 500, far = 9 + 2 * std::sin(5 * angle + island) + random(-1, 1);
        Point p = center + Point{std::cos(angle), std::sin(angle)} * far;
        path.push_back(step ? line_to(p) : move_to(p));
    }
    return {{path, {0, 0, 0, 1}}};
}

std::vector<Object> squares() {
    Random random;
    std::vector<Object> objects;
    for (int i = 0; i < 10'000; ++i) {
        double x = std::floor(random(0, side)), y = std::floor(random(0, side)), size = std::floor(random(3, 14));
        objects.push_back({{move_to({x, y}), line_to({x + size, y}), line_to({x + size, y + size}),
                            line_to({x, y + size}), close_path()},
                           random.color()});
    }
    return objects;
}

const GradientStop stops[] = {{0, {1, 0, 0, 1}}, {0.4f, {1, 1, 0, 1}}, {1, {0, 0.2f, 1, 1}}};

std::shared_ptr<const raster::Picture> photo() {
    constexpr int size = 1024;
    std::vector<std::uint32_t> px(size * size);
    for (int i = 0; i < size * size; ++i)
        px[i] = 0xff000000u | (i * 2654435761u >> 8 & 0x3f3f3f) | (i / size & 255) << 16;
    return std::make_shared<raster::Picture>(size, size, std::move(px));
}

void trace(cairo_t* cairo, const Path& path) {
    for (const PathElement& element : path) {
        const Point* p = element.points;
        switch (element.verb) {
            case Verb::move: cairo_move_to(cairo, p[0].x, p[0].y); break;
            case Verb::line: cairo_line_to(cairo, p[0].x, p[0].y); break;
            case Verb::quad: break;
            case Verb::cubic: cairo_curve_to(cairo, p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y); break;
            case Verb::close: cairo_close_path(cairo); break;
        }
    }
}

void draw_ours(benchmark::State& state, const std::function<void(raster::Canvas&)>& draw) {
    std::vector<std::uint32_t> px(side * side, 0xffffffff);
    for (auto _ : state) {
        raster::Canvas canvas({px.data(), side, side, side});
        draw(canvas);
    }
}

void draw_cairo(benchmark::State& state, const std::function<void(cairo_t*)>& draw) {
    std::vector<std::uint32_t> px(side * side, 0xffffffff);
    auto* surface = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(px.data()), CAIRO_FORMAT_ARGB32, side, side, side * 4);
    for (auto _ : state) {
        cairo_t* cairo = cairo_create(surface);
        draw(cairo);
        cairo_destroy(cairo);
    }
    cairo_surface_destroy(surface);
}

void fill_ours(raster::Canvas& canvas, const std::vector<Object>& objects) {
    for (const Object& object : objects) {
        raster::Piece piece{object.path, {}};
        canvas.fill({&piece, 1}, FillRule::non_zero, raster::Paint::solid(object.color));
    }
}
void fill_cairo(cairo_t* cairo, const std::vector<Object>& objects) {
    for (const Object& object : objects) {
        cairo_set_source_rgba(cairo, object.color.r, object.color.g, object.color.b, object.color.a);
        trace(cairo, object.path);
        cairo_fill(cairo);
    }
}

void add(const std::string& name, std::function<void(raster::Canvas&)> ours, std::function<void(cairo_t*)> cairo) {
    benchmark::RegisterBenchmark((name + "/ours").c_str(), [=](auto& state) {
        draw_ours(state, ours);
    })->Unit(benchmark::kMillisecond);
    benchmark::RegisterBenchmark((name + "/cairo").c_str(), [=](auto& state) {
        draw_cairo(state, cairo);
    })->Unit(benchmark::kMillisecond);
}

void add_fills(const std::string& name, std::vector<Object> (*make)()) {
    add(
        name, [objects = make()](raster::Canvas& canvas) { fill_ours(canvas, objects); },
        [objects = make()](cairo_t* cairo) { fill_cairo(cairo, objects); });
}

const bool added = [] {
    add_fills("small_fills", small_fills);
    add_fills("long_path", long_path);
    add_fills("squares", squares);
    add(
        "thin_strokes",
        [objects = thin_strokes()](raster::Canvas& canvas) {
            StrokeStyle style;
            style.width = 1.2;
            for (const Object& object : objects) {
                raster::Piece piece{object.path, {}};
                canvas.stroke({&piece, 1}, style, raster::Paint::solid(object.color));
            }
        },
        [objects = thin_strokes()](cairo_t* cairo) {
            cairo_set_line_width(cairo, 1.2);
            for (const Object& object : objects) {
                cairo_set_source_rgba(cairo, object.color.r, object.color.g, object.color.b, object.color.a);
                trace(cairo, object.path);
                cairo_stroke(cairo);
            }
        });
    add(
        "gradients",
        [](raster::Canvas& canvas) {
            for (int i = 0; i < 10; ++i) {
                canvas.fill(Rect{0, 0, side, side}, raster::Paint::linear({0, 10.0 * i}, {side, side}, stops));
                canvas.fill(Rect{0, 0, side, side}, raster::Paint::radial({200, 180.0 + i}, {256, 256}, 300, stops));
            }
        },
        [](cairo_t* cairo) {
            for (int i = 0; i < 10; ++i)
                for (auto* gradient : {cairo_pattern_create_linear(0, 10.0 * i, side, side),
                                       cairo_pattern_create_radial(200, 180.0 + i, 0, 256, 256, 300)}) {
                    for (const GradientStop& stop : stops)
                        cairo_pattern_add_color_stop_rgba(
                            gradient, stop.offset, stop.color.r, stop.color.g, stop.color.b, stop.color.a);
                    cairo_set_source(cairo, gradient);
                    cairo_paint(cairo);
                    cairo_pattern_destroy(gradient);
                }
        });
    static constexpr std::pair<BlendMode, cairo_operator_t> modes[] = {
        {BlendMode::darken, CAIRO_OPERATOR_DARKEN},
        {BlendMode::multiply, CAIRO_OPERATOR_MULTIPLY},
        {BlendMode::color_burn, CAIRO_OPERATOR_COLOR_BURN},
        {BlendMode::lighten, CAIRO_OPERATOR_LIGHTEN},
        {BlendMode::screen, CAIRO_OPERATOR_SCREEN},
        {BlendMode::color_dodge, CAIRO_OPERATOR_COLOR_DODGE},
        {BlendMode::overlay, CAIRO_OPERATOR_OVERLAY},
        {BlendMode::soft_light, CAIRO_OPERATOR_SOFT_LIGHT},
        {BlendMode::hard_light, CAIRO_OPERATOR_HARD_LIGHT},
        {BlendMode::difference, CAIRO_OPERATOR_DIFFERENCE},
        {BlendMode::exclusion, CAIRO_OPERATOR_EXCLUSION},
        {BlendMode::hue, CAIRO_OPERATOR_HSL_HUE},
        {BlendMode::saturation, CAIRO_OPERATOR_HSL_SATURATION},
        {BlendMode::color, CAIRO_OPERATOR_HSL_COLOR},
        {BlendMode::luminosity, CAIRO_OPERATOR_HSL_LUMINOSITY}};
    add(
        "blend",
        [](raster::Canvas& canvas) {
            for (auto [mode, _] : modes)
                canvas.fill(Rect{0, 0, side, side}, raster::Paint::solid({0.3f, 0.7f, 0.5f, 0.8f}), mode);
        },
        [](cairo_t* cairo) {
            for (auto [_, mode] : modes) {
                cairo_set_source_rgba(cairo, 0.3, 0.7, 0.5, 0.8);
                cairo_set_operator(cairo, mode);
                cairo_paint(cairo);
            }
        });
    add(
        "pictures",
        [picture = photo()](raster::Canvas& canvas) {
            for (double scale : {0.7, 1.0, 1.7}) {
                raster::Paint paint = raster::Paint::picture(picture);
                paint.to_pixels = {scale, 0.2, -0.2, scale, 0, 0};
                canvas.fill(Rect{0, 0, side, side}, paint);
            }
        },
        [picture = photo()](cairo_t* cairo) {
            auto& px = picture->halved(0).px;
            auto* surface = cairo_image_surface_create_for_data(
                reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(px.data())), CAIRO_FORMAT_ARGB32,
                picture->width(), picture->height(), picture->width() * 4);
            for (double scale : {0.7, 1.0, 1.7}) {
                cairo_save(cairo);
                cairo_matrix_t matrix{scale, 0.2, -0.2, scale, 0, 0};
                cairo_transform(cairo, &matrix);
                cairo_set_source_surface(cairo, surface, 0, 0);
                cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_BILINEAR);
                cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
                cairo_paint(cairo);
                cairo_restore(cairo);
            }
            cairo_surface_destroy(surface);
        });
    return true;
}();

// Six tiles, shared among the threads.
void tiles(benchmark::State& state) {
    constexpr int count = 6;
    static const std::vector<Object> fills = small_fills();
    int threads = static_cast<int>(state.range(0));
    std::vector<std::vector<std::uint32_t>> px(count, std::vector<std::uint32_t>(side * side));
    for (auto _ : state) {
        std::vector<std::jthread> workers;
        for (int worker = 0; worker < threads; ++worker)
            workers.emplace_back([&, worker] {
                for (int tile = worker; tile < count; tile += threads) {
                    raster::Canvas canvas({px[tile].data(), side, side, side});
                    for (int i = 0; i < 5; ++i) fill_ours(canvas, fills);
                }
            });
    }
}
BENCHMARK(tiles)->Arg(1)->Arg(6)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
