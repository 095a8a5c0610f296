/*
 * Paints a scene into a buffer of pixels on the CPU, but only where it differs from the one
 * before. find_changes() hashes what touches each cell and joins the cells that differ into
 * rectangles, prepare() makes or finds masks for the items in them, and rasterize() paints each
 * rectangle through a Target. The order is fixed: masks are made on one thread, because large
 * changes are then painted by several, which share the prepared items and only read them. Masks
 * outlive a frame and are dropped when they have long been unused or when size or scale changes.
 */
#include "gui/paint/cpu.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <thread>

#include "base/overloaded.h"
#include "base/parallel.h"
#include "geometry/stroke_outline.h"
#include "gui/paint/round_rect.h"

namespace gui {

namespace {

constexpr int cell = 32;                  // pixels
constexpr int worth_threads = 1'000'000;  // pixels; below it, starting them costs more
constexpr float most_masked = 1 << 16;    // pixels of a mask that is kept
// Counted in calls of prepare(), so frames without changes do not age the masks. It is both how
// often old ones are looked for and how long one may go unused.
constexpr std::uint32_t generations_kept = 120;

// Rectangles that do not meet give one whose end lies before its start, so callers ask empty()
// before they use it.
PixelRect common(PixelRect a, PixelRect b) {
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}

raster::Paint solid(Hsla color) { return raster::Paint::solid(rgb(color)); }

// A blend runs across the whole box, as far as its corners reach along the line.
raster::Paint paint(const Background& background, const Box& box, const Transform& to_pixels) {
    if (!background.blends) return solid(background.color);
    // 0 degrees points up and 90 to the right: y grows downwards, so the sine and the negative
    // cosine of 0 give (0, -1).
    const double angle = background.degrees * std::numbers::pi / 180;
    const Point along{std::sin(angle), -std::cos(angle)};
    // Half of the box's reach along that line. At 90 degrees a box of 200 by 100 gives 100, so the
    // blend runs from its left edge to its right.
    const double half = (std::abs(along.x) * box.w + std::abs(along.y) * box.h) / 2;
    const Point centre = rect(box).center();
    const GradientStop stops[] = {{0, rgb(background.color)}, {1, rgb(background.end)}};
    raster::Paint paint = raster::Paint::linear(centre - along * half, centre + along * half, stops);
    paint.to_pixels = to_pixels;
    return paint;
}

// Fits the drawing in without distorting it and centres it. One of 24 by 24 in a box of 48 by 30
// is scaled by min(2, 1.25) = 1.25 to 30 by 30 and starts 9 from the left.
Transform symbol_transform(const Scene::Symbol& symbol, const Box& box) {
    const Size& size = symbol.drawing->size;
    const double scale = std::min(box.w / size.width, box.h / size.height);
    return translation({box.x + (box.w - size.width * scale) / 2, box.y + (box.h - size.height * scale) / 2}) *
           scaling(scale, scale);
}

}  // namespace

// The pixels that a box touches, cut to the surface. The 0.01 forgives rounding: an edge at
// 10.0001 ends at pixel 10 and does not take in another. The clamp keeps huge boxes within what an
// int can hold.
PixelRect Surface::covered(const Box& box) const {
    const auto low = [&](float v) { return static_cast<int>(std::floor(std::clamp(v * scale_, -1e6, 1e6) + 0.01)); };
    const auto high = [&](float v) { return static_cast<int>(std::ceil(std::clamp(v * scale_, -1e6, 1e6) - 0.01)); };
    return common({low(box.x), low(box.y), high(box.right()), high(box.bottom())}, {0, 0, width_, height_});
}

// Returns the rectangles that were painted anew, in pixels. The span points into changed_ and
// holds until the next call.
std::span<const PixelRect> Surface::draw(const Scene& scene, Size window, double scale) {
    const int width = static_cast<int>(std::ceil(window.width * scale - 0.01));
    const int height = static_cast<int>(std::ceil(window.height * scale - 0.01));
    // With cells_ emptied, find_changes() sees another number of cells than before and takes all
    // of them as changed, which the fresh buffer needs.
    if (width != width_ || height != height_ || scale != scale_) {
        width_ = width;
        height_ = height;
        scale_ = scale;
        pixels_.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 0xffffffff);
        cells_.clear();
        masks_.clear();
    }
    find_changes(scene);
    if (changed_.empty()) return changed_;
    prepare(scene);

    int pixels = 0;
    for (const PixelRect& area : changed_) pixels += area.width() * area.height();
    if (pixels <= worth_threads) {
        for (const PixelRect& area : changed_) rasterize(scene, area);
        return changed_;
    }
    // Large areas are cut into bands, for all cores to share.
    const int cores = std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, 8);
    std::vector<PixelRect> bands;
    for (const PixelRect& area : changed_) {
        // Each area gets bands by its share of the pixels, about two for each core in all, and
        // never more than it has rows. With 8 cores, a single area 2000 high becomes 16 bands of
        // 125. A band ends by the same formula by which the next begins, so none overlap and no
        // two threads write the same pixel.
        const int pieces = std::clamp(2 * cores * area.height() * area.width() / pixels, 1, area.height());
        for (int i = 0; i < pieces; ++i)
            bands.push_back(
                {area.x0, area.y0 + area.height() * i / pieces, area.x1, area.y0 + area.height() * (i + 1) / pieces});
    }
    for_each_in_parallel(bands.size(), [&](std::size_t band) { rasterize(scene, bands[band]); });
    return changed_;
}

// Each cell hashes what touches it, in order.
void Surface::find_changes(const Scene& scene) {
    // Rounded up, so that a cell cut off by the edge counts: a width of 100 makes 4 columns.
    const int columns = (width_ + cell - 1) / cell, rows = (height_ + cell - 1) / cell;
    // The last scene's hashes become the ones to compare with. Every cell then starts from 1,
    // which stands for nothing drawn there.
    cells_.swap(cells_before_);
    cells_.assign(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows), 1);
    for (const Scene::Item& item : scene.items) {
        const PixelRect at = covered(intersected(item.bounds, scene.clips[item.clip].at));
        if (at.empty()) continue;
        const std::uint64_t hash = hash_of(scene, item);
        // The ends of at lie outside it, hence the - 1: pixels 0 to 32 touch cell 0 alone.
        for (int y = at.y0 / cell; y <= (at.y1 - 1) / cell; ++y)
            for (int x = at.x0 / cell; x <= (at.x1 - 1) / cell; ++x) {
                std::uint64_t& seen = cells_[static_cast<std::size_t>(y * columns + x)];
                // Each step builds on the hash so far, so a cell also changes when two items in it
                // trade places. The shift brings the high bits down, since a multiplication
                // carries only upwards.
                seen = (seen ^ hash) * 0xff51afd7ed558ccdull;
                seen ^= seen >> 32;
            }
    }
    changed_.clear();
    const bool all = cells_before_.size() != cells_.size();
    const auto differs = [&](int x, int y) {
        const auto at = static_cast<std::size_t>(y * columns + x);
        return all || cells_[at] != cells_before_[at];
    };
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            if (!differs(x, y)) continue;
            // Changed neighbours make one run, cut to the surface because the last cells may reach
            // beyond it. x stops at a cell that is the same or past the row, so the loop's own
            // step skips nothing that changed.
            const int start = x;
            while (x < columns && differs(x, y)) ++x;
            const PixelRect run{start * cell, y * cell, std::min(x * cell, width_), std::min((y + 1) * cell, height_)};
            // Grows the rectangle above where it is as wide.
            const auto above = std::ranges::find_if(
                changed_, [&](const PixelRect& r) { return r.x0 == run.x0 && r.x1 == run.x1 && r.y1 == run.y0; });
            // Runs that match no rectangle right above start their own, so the rectangles never
            // overlap.
            if (above != changed_.end())
                above->y1 = run.y1;
            else
                changed_.push_back(run);
        }
}

// Calls make only if the key has no mask yet, and notes the use, which keeps the mask from being
// dropped. make may come back here with other keys, as a line does for its letters, so masks_ must
// not move its entries when it grows. The font is held because the key contains its address, which
// no other font can take while it lives.
template <class Make>
Surface::SharedMask Surface::cached(std::uint64_t key, Make make, Font font) {
    Cached& found = masks_[key];
    if (!found.mask) {
        found.mask = std::make_shared<const raster::Mask>(make());
        found.font = std::move(font);
    }
    found.used = generation_;
    return found.mask;
}

// Gives ready_ the masks of each item that touches a changed area. The others are left with none,
// and rasterize() does not reach them.
void Surface::prepare(const Scene& scene) {
    ++generation_;
    if (generation_ % generations_kept == 0)
        std::erase_if(masks_, [&](const auto& entry) { return generation_ - entry.second.used > generations_kept; });
    // Never shrinks, so that the lists inside keep their memory for later scenes.
    ready_.resize(std::max(ready_.size(), scene.items.size()));
    for (std::size_t i = 0; i < scene.items.size(); ++i) {
        const Scene::Item& item = scene.items[i];
        Ready& ready = ready_[i];
        ready.masks.clear();
        const PixelRect at = covered(intersected(item.bounds, scene.clips[item.clip].at));
        if (std::ranges::all_of(changed_, [&](const PixelRect& area) { return common(area, at).empty(); })) continue;
        if (const auto* glyphs = std::get_if<Scene::Glyphs>(&item.what)) prepare_glyphs(*glyphs, ready);
        if (const auto* glow = std::get_if<Scene::Glow>(&item.what)) prepare_glow(*glow, ready);
        if (const auto* panel = std::get_if<Scene::Panel>(&item.what)) prepare_panel(*panel, item.bounds, ready);
        if (const auto* symbol = std::get_if<Scene::Symbol>(&item.what)) prepare_symbol(*symbol, item.bounds, ready);
    }
}

// The mask of one letter, moved right by 0 to 3 quarters of a pixel. Four masks for each size are
// thus enough to place letters more finely than by whole pixels.
Surface::SharedMask Surface::glyph_mask(const LabelGlyph& glyph, int quarter) {
    const double size = glyph.size * scale_;
    std::uint64_t key = mixed(reinterpret_cast<std::uintptr_t>(glyph.font.get()), glyph.glyph);
    key = mixed(key, std::bit_cast<std::uint64_t>(size) ^ static_cast<std::uint64_t>(quarter));
    return cached(
        key,
        [&] {
            const raster::Piece piece{
                glyph.font->outline(glyph.glyph), glyph_transform(*glyph.font, size, 1, {quarter / 4.0, 0})};
            return raster::Canvas({}).coverage({&piece, 1}, FillRule::non_zero);
        },
        glyph.font);
}

// One mask for each color of a line, where its letters are laid together.
void Surface::prepare_glyphs(const Scene::Glyphs& glyphs, Ready& ready) {
    const LabelLine& line = *glyphs.line;
    const double x = glyphs.start.x * scale_;
    // Rounds the start to a quarter: 10.4 gives 2, thus 10.5. The result may be 4, as for 10.9,
    // and then means the next whole pixel, which the sum for each letter carries over.
    const int quarter = static_cast<int>(std::floor((x - std::floor(x)) * 4 + 0.5));
    const Point at{std::floor(x), std::round(glyphs.start.y * scale_)};
    const std::size_t colors = glyphs.marks.size() + 1;
    // Mark 0 is the line's own color, mark n the color marks[n - 1].
    for (std::size_t mark = 0; mark < colors; ++mark) {
        // The quarter goes up to 4, so steps of 8 keep the keys of one mark apart from those of
        // the next.
        const std::uint64_t key =
            mixed(mixed(line.hash, std::bit_cast<std::uint64_t>(scale_)), mark * 8 + static_cast<std::size_t>(quarter));
        const SharedMask mask = cached(key, [&] {
            struct Placed {
                SharedMask mask;
                int x, y;
            };
            std::vector<Placed> placed;
            // Inside out to begin with, so that the first letter sets all four edges.
            PixelRect all{1 << 20, 1 << 20, -(1 << 20), -(1 << 20)};
            for (const LabelGlyph& glyph : line.glyphs) {
                if (glyph.mark != mark) continue;
                const double start = glyph.x * scale_ + quarter / 4.0;
                // Adding half a quarter first sends what is nearest to the next pixel there: 7.9
                // becomes 8 with quarter 0, while 7.6 stays at 7 with quarter 2.
                const double whole = std::floor(start + 0.125);
                SharedMask letter =
                    glyph_mask(glyph, std::clamp(static_cast<int>(std::lround((start - whole) * 4)), 0, 3));
                if (letter->a.empty()) continue;
                const int px = static_cast<int>(whole) + letter->x,
                          py = static_cast<int>(std::lround(glyph.y * scale_)) + letter->y;
                all = {std::min(all.x0, px), std::min(all.y0, py), std::max(all.x1, px + letter->width),
                       std::max(all.y1, py + letter->height)};
                placed.push_back({std::move(letter), px, py});
            }
            raster::Mask mask;
            // The empty mask is kept as well, so a line without letters of this mark is not gone
            // through again. It is left out of ready below.
            if (placed.empty()) return mask;
            mask = {all.x0, all.y0, all.width(), all.height(), {}};
            mask.a.resize(static_cast<std::size_t>(mask.width) * static_cast<std::size_t>(mask.height));
            for (const Placed& letter : placed)
                for (int row = 0; row < letter.mask->height; ++row) {
                    const std::uint8_t* from = letter.mask->a.data() + row * letter.mask->width;
                    std::uint8_t* to = mask.a.data() + (letter.y - all.y0 + row) * mask.width + letter.x - all.x0;
                    // Where letters overlap their values add up, held at 255, as 200 + 100 would
                    // otherwise wrap round to 44.
                    for (int i = 0; i < letter.mask->width; ++i)
                        to[i] = static_cast<std::uint8_t>(std::min(255, to[i] + from[i]));
                }
            return mask;
        });
        if (!mask->a.empty()) ready.masks.push_back({mask, at, mark ? glyphs.marks[mark - 1] : glyphs.color});
    }
}

// The key holds the scale, the size, the corners and the shadow's shape, but neither place nor
// color. One mask therefore serves equal boxes anywhere, which is why it is laid down at whole
// pixels.
void Surface::prepare_glow(const Scene::Glow& glow, Ready& ready) {
    const Box& box = glow.box;
    std::uint64_t key = mixed(hash_text("glow"), std::bit_cast<std::uint64_t>(scale_));
    for (const float v :
         {box.w, box.h, glow.corners[0], glow.corners[1], glow.corners[2], glow.corners[3], glow.shadow.blur,
          glow.shadow.spread, float(glow.shadow.offset.x), float(glow.shadow.offset.y)})
        key = mixed(key, std::bit_cast<std::uint32_t>(v));
    const SharedMask mask = cached(key, [&] { return glow_mask(glow, scale_); });
    ready.masks.push_back({mask, {std::round(box.x * scale_), std::round(box.y * scale_)}, glow.shadow.color});
}

// Controls come in few sizes, so that one mask serves many of them.
void Surface::prepare_panel(const Scene::Panel& panel, const Box& box, Ready& ready) {
    const bool bordered = panel.border != std::array<float, 4>{};
    // Blends have more than one color and plain rectangles need no mask. They leave ready empty,
    // as large panels do, and Target::draw() then paints them directly.
    if (panel.fill.blends || (!bordered && panel.corners == Scene::Corners{})) return;
    const auto s = static_cast<float>(scale_);
    if (box.w * s * box.h * s > most_masked) return;
    // The whole pixels go into at and only the fraction into the mask, so panels that lie alike
    // within a pixel share one. The 0.01 takes 19.9999 as 20, and the max below then makes the
    // fraction 0 instead of a little less.
    const Point at{std::floor(box.x * scale_ + 0.01), std::floor(box.y * scale_ + 0.01)};
    const Box in_pixels{
        std::max(0.f, box.x * s - float(at.x)), std::max(0.f, box.y * s - float(at.y)), box.w * s, box.h * s};
    Scene::Corners corners = panel.corners;
    std::array<float, 4> border = panel.border;
    std::uint64_t key = mixed(hash_text("panel"), std::bit_cast<std::uint32_t>(in_pixels.x));
    // Besides mixing the key, this loop scales corners and borders to pixels in place, as the
    // paths below need them.
    for (float* v :
         {&corners[0], &corners[1], &corners[2], &corners[3], &border[0], &border[1], &border[2], &border[3]})
        key = mixed(key, std::bit_cast<std::uint32_t>(*v *= s));
    for (const float v : {in_pixels.y, in_pixels.w, in_pixels.h}) key = mixed(key, std::bit_cast<std::uint32_t>(v));

    // part tells the masks of fill and border apart, which share the rest of the key. The fill is
    // added first, so the border lies on top.
    const auto add = [&](const Path& path, FillRule rule, Hsla color, std::uint64_t part) {
        const SharedMask mask = cached(mixed(key, part), [&] {
            const raster::Piece piece{path, {}};
            return raster::Canvas({}).coverage({&piece, 1}, rule);
        });
        ready.masks.push_back({mask, at, color});
    };
    if (panel.fill.color.a > 0) add(round_rect(in_pixels, corners), FillRule::non_zero, panel.fill.color, 1);
    if (bordered) add(border_ring(in_pixels, corners, border), FillRule::even_odd, panel.border_color, 2);
}

// Icons come again and again. Those of one color need to be drawn only once.
void Surface::prepare_symbol(const Scene::Symbol& symbol, const Box& box, Ready& ready) {
    const Drawing& drawing = *symbol.drawing;
    // A mask holds coverage alone and is tinted as a whole, so a part with its own color would
    // lose it. Such drawings are painted directly.
    if (std::ranges::any_of(drawing.parts, [](const Drawing::Part& part) { return part.color.has_value(); })) return;
    const int width = static_cast<int>(std::ceil(box.w * scale_)), height = static_cast<int>(std::ceil(box.h * scale_));
    if (static_cast<float>(width * height) > most_masked) return;
    const std::uint64_t key =
        mixed(reinterpret_cast<std::uintptr_t>(&drawing),
              static_cast<std::uint64_t>(width) << 32 | static_cast<std::uint64_t>(height));
    const SharedMask mask = cached(key, [&] {
        // The symbol is drawn in white on transparent pixels, and the alpha in the top 8 bits then
        // is the mask. The inner block ends the canvas before the pixels are read.
        std::vector<std::uint32_t> px(static_cast<std::size_t>(width * height));
        {
            raster::Canvas canvas({px.data(), width, height, width});
            gui::draw(drawing, canvas, symbol_transform(symbol, {0, 0, float(width), float(height)}), white);
        }
        raster::Mask mask{0, 0, width, height, {}};
        for (const std::uint32_t pixel : px) mask.a.push_back(static_cast<std::uint8_t>(pixel >> 24));
        return mask;
    });
    ready.masks.push_back({mask, {std::round(box.x * scale_), std::round(box.y * scale_)}, symbol.color});
}

// An area while a scene is drawn into it.
struct Surface::Target {
    const Surface& surface;
    const Scene& scene;
    raster::Canvas& canvas;
    const PixelRect area;
    const Point corner{double(area.x0), double(area.y0)};
    // Scales first and then moves the area's corner to 0. At scale 2, with an area that starts at
    // (64, 32), the point (40, 20) becomes (80, 40) and then (16, 8) on the canvas.
    const Transform to_pixels = translation(-corner) * scaling(surface.scale_, surface.scale_);

    // Draws the items from one index up to another, in order. A layer stands before the items that
    // belong to it: they are drawn by a call within, onto a canvas layer with its opacity, and
    // next leads past them.
    void draw_items(std::size_t from, std::size_t to) {
        for (std::size_t i = from, next = from; i < to; i = next) {
            const Scene::Item& item = scene.items[i];
            const auto* layer = std::get_if<Scene::Layer>(&item.what);
            next = layer ? layer->end : i + 1;
            const PixelRect at = common(surface.covered(intersected(item.bounds, scene.clips[item.clip].at)), area);
            // If nothing of a layer is in the area, next has already skipped its items as well.
            if (at.empty()) continue;
            std::vector<raster::Canvas::Scope> scopes = clips_of(item);
            if (layer) {
                scopes.push_back(canvas.layer(
                    {double(at.x0) - corner.x, double(at.y0) - corner.y, double(at.x1) - corner.x,
                     double(at.y1) - corner.y},
                    BlendMode::normal, layer->opacity));
                draw_items(i + 1, layer->end);
            } else {
                draw(item, surface.ready_[i]);
            }
            while (!scopes.empty()) scopes.pop_back();  // the last one first
        }
    }

    // Only those that cut something off.
    std::vector<raster::Canvas::Scope> clips_of(const Scene::Item& item) {
        std::vector<raster::Canvas::Scope> scopes;
        const auto clip_to = [&](const Path& path) {
            const raster::Piece piece{path, to_pixels};
            scopes.push_back(canvas.clip({&piece, 1}, FillRule::non_zero));
        };
        const Box& b = item.bounds;
        const Box& c = scene.clips[item.clip].at;
        // The item is compared with the clip's rectangle first, so that one that lies within it
        // costs no clip.
        if (b.x < c.x || b.y < c.y || b.right() > c.right() || b.bottom() > c.bottom()) clip_to(round_rect(c, {}));
        // Round clips nest: around leads to the next one outwards, and 0 ends the chain.
        for (std::uint32_t round = item.clip; round; round = scene.clips[round].around)
            if (reaches_corners(b, scene.clips[round]))
                clip_to(round_rect(scene.clips[round].round, corners_of(scene.clips[round])));
        return scopes;
    }

    // Masks from prepare() make up the whole item, so it is painted from its description only
    // where there are none. Glyphs and glows exist as masks alone and layers are handled by
    // draw_items(), hence the empty cases.
    void draw(const Scene::Item& item, const Ready& ready) {
        for (const Ready::Tinted& tinted : ready.masks)
            canvas.fill(*tinted.mask, tinted.at - corner, solid(tinted.color));
        if (!ready.masks.empty()) return;
        const Box& box = item.bounds;
        std::visit(
            overloaded{
                [&](const Scene::Panel& panel) {
                    if (panel.fill.color.a > 0 || panel.fill.blends)
                        fill(box, panel.corners, paint(panel.fill, box, to_pixels));
                    if (panel.border != std::array<float, 4>{})
                        fill(border_ring(box, panel.corners, panel.border), FillRule::even_odd,
                             solid(panel.border_color));
                },
                [&](const Scene::Shape& shape) {
                    // A pen of 0 means a filled shape, any other an outline of that width.
                    if (shape.pen == 0) return fill(*shape.path, shape.rule, solid(shape.color));
                    const raster::Piece piece{*shape.path, to_pixels};
                    canvas.stroke({&piece, 1}, {.width = shape.pen}, solid(shape.color));
                },
                [&](const Scene::Symbol& symbol) {
                    gui::draw(*symbol.drawing, canvas, to_pixels * symbol_transform(symbol, box), symbol.color);
                },
                [&](const Scene::Pictured& picture) {
                    // whole is where the entire image would lie, and box the part that gets
                    // filled, so a picture can be larger than what shows of it.
                    raster::Paint paint = raster::Paint::picture(picture.image);
                    const Box& whole = picture.whole;
                    paint.to_pixels = to_pixels * translation({whole.x, whole.y}) *
                                      scaling(whole.w / picture.image->width(), whole.h / picture.image->height());
                    fill(box, picture.corners, paint);
                },
                [&](const Scene::Many& many) {
                    const raster::Paint paint = solid(many.color);
                    for (const Box& each : many.boxes) fill(each, {}, paint);
                },
                [](const Scene::Glyphs&) {},
                [](const Scene::Glow&) {},
                [](const Scene::Layer&) {},
            },
            item.what);
    }

    // Square corners need no path, only the rectangle in pixels.
    void fill(const Box& box, const Scene::Corners& corners, const raster::Paint& paint) {
        if (corners == Scene::Corners{})
            canvas.fill(transformed(to_pixels, rect(box)), paint);
        else
            fill(round_rect(box, corners), FillRule::non_zero, paint);
    }
    void fill(const Path& path, FillRule rule, const raster::Paint& paint) {
        const raster::Piece piece{path, to_pixels};
        canvas.fill({&piece, 1}, rule, paint);
    }
};

// The canvas starts at the area's first pixel but keeps width_ as its row length, so each row
// steps over the rest of the surface. White goes down first, because the pixels still hold the
// last scene. Several calls may run at once, each on its own area.
void Surface::rasterize(const Scene& scene, PixelRect area) {
    raster::Canvas canvas({pixels_.data() + static_cast<std::ptrdiff_t>(area.y0) * width_ + area.x0, area.width(),
                           area.height(), width_});
    canvas.fill(Rect{0, 0, double(area.width()), double(area.height())}, solid(white));
    Target{*this, scene, canvas, area}.draw_items(0, scene.items.size());
}

}  // namespace gui
