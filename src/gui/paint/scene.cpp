#include "gui/paint/scene.h"

#include <bit>

#include "base/overloaded.h"

namespace gui {

void Scene::clear(Size window) {
    items.clear();
    clips.clear();
    clips.push_back({{0, 0, float(window.width), float(window.height)}, {}, 0, 0});
    clip = 0;
}

std::uint32_t Scene::clip_to(Box inside, float radius) {
    const std::uint32_t before = clip;
    clips.push_back({intersected(inside, clips[clip].at), inside, radius, before});
    clip = static_cast<std::uint32_t>(clips.size() - 1);
    return before;
}

namespace {
// Field by field: padding bytes hold anything.
struct Hasher {
    std::uint64_t hash = 0;

    Hasher& add(std::uint64_t value) {
        hash = (hash ^ value) * 0x9e3779b97f4a7c15ull;
        hash ^= hash >> 29;
        return *this;
    }
    Hasher& add(float a, float b) {
        return add(std::uint64_t(std::bit_cast<std::uint32_t>(a)) << 32 | std::bit_cast<std::uint32_t>(b));
    }
    Hasher& add(Hsla c) { return add(c.h, c.s).add(c.l, c.a); }
    Hasher& add(const Box& b) { return add(b.x, b.y).add(b.w, b.h); }
    Hasher& add(const std::array<float, 4>& four) { return add(four[0], four[1]).add(four[2], four[3]); }
    Hasher& add(Point p) { return add(std::bit_cast<std::uint64_t>(p.x)).add(std::bit_cast<std::uint64_t>(p.y)); }
};
}  // namespace

std::uint64_t hash_of(const Scene& scene, const Scene::Item& item) {
    Hasher h{item.what.index() + 1};
    h.add(item.bounds).add(scene.clips[item.clip].at);
    for (std::uint32_t clip = item.clip; clip; clip = scene.clips[clip].around)
        if (scene.clips[clip].radius > 0) h.add(scene.clips[clip].round).add(scene.clips[clip].radius, 0);
    std::visit(
        overloaded{
            [&](const Scene::Panel& panel) {
                h.add(panel.fill.color).add(panel.corners).add(panel.border).add(panel.border_color);
                if (panel.fill.blends) h.add(panel.fill.end).add(panel.fill.degrees, 1);
            },
            [&](const Scene::Glow& glow) {
                h.add(glow.box).add(glow.corners).add(glow.shadow.color).add(glow.shadow.offset);
                h.add(glow.shadow.blur, glow.shadow.spread);
            },
            [&](const Scene::Glyphs& glyphs) {
                h.add(glyphs.line->hash).add(glyphs.start).add(glyphs.color);
                for (const Hsla& mark : glyphs.marks) h.add(mark);
            },
            [&](const Scene::Shape& shape) { h.add(shape.hash).add(shape.color).add(shape.pen, float(shape.rule)); },
            [&](const Scene::Symbol& symbol) {
                h.add(reinterpret_cast<std::uintptr_t>(symbol.drawing)).add(symbol.color);
            },
            [&](const Scene::Pictured& picture) {
                h.add(reinterpret_cast<std::uintptr_t>(picture.image.get())).add(picture.whole).add(picture.corners);
            },
            [&](const Scene::Many& many) {
                h.add(many.color);
                for (const Box& box : many.boxes) h.add(box);
            },
            [&](const Scene::Layer& layer) { h.add(layer.opacity, 0); },
        },
        item.what);
    return h.hash;
}

}  // namespace gui
