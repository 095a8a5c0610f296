// How settings, swatches and styles stand in files. What is published here never changes its meaning.
#include <cmath>

#include "document/effects/effects.h"
#include "document/state.h"

using json::always;
using json::keep;
using json::Member;
using json::Record;
using json::required;
using json::sparse;

std::span<const std::string_view> names(GuideAxis) {
    static constexpr std::string_view all[] = {"vertical", "horizontal"};
    return all;
}

const Record& Guide::record() {
    static constexpr Member members[] = {required<&Guide::axis>("axis"), required<&Guide::at>("at")};
    static constexpr Record record{"struct Guide", members};
    return record;
}

namespace {

// Guides beyond all coordinates can be neither seen nor moved.
bool read_guides(json::Reader& in, std::vector<Guide>& guides) {
    if (!json::read(in, guides)) return false;
    std::erase_if(guides, [](const Guide& guide) { return !(std::abs(guide.at) < largest_coordinate); });
    return true;
}

}  // namespace

const Record& DocumentSettings::record() {
    static constexpr Member members[] = {
        always<&DocumentSettings::units>("units"),
        always<&DocumentSettings::grid>("grid"),
        always<&DocumentSettings::subdivisions>("subdivisions"),
        json::in_form<&DocumentSettings::guides, read_guides, json::write_list<std::vector<Guide>>>(
            always<&DocumentSettings::guides>("guides")),
        always<&DocumentSettings::guides_locked>("guides_locked"),
        sparse<&DocumentSettings::bleed>("bleed"),
        sparse<&DocumentSettings::safe>("safe")};
    static constexpr Record record = keep<&DocumentSettings::extra>({"struct Settings", members});
    return record;
}

const Record& Swatch::record() {
    static constexpr Member members[] = {required<&Swatch::name>("name"), required<&Swatch::color>("color"),
                                         always<&Swatch::global>("global"), sparse<&Swatch::group>("group")};
    static constexpr Record record = keep<&Swatch::extra>({"struct Swatch", members});
    return record;
}

namespace {

// Like those of an object: `extra` has them too where a file says more than the list can hold.
void keep_with_effects(void* record, json::Object&& others) {
    GraphicStyle& style = *static_cast<GraphicStyle*>(record);
    if (const json::Value* stored = others.find("effects")) {
        style.effects = read_effects(*stored, true);
        const auto written = write_effects(style.effects, nullptr, true);
        if (written && json::print(*written) == json::print(*stored))
            std::erase_if(others.members, [](const auto& member) { return member.first == "effects"; });
    }
    style.extra = std::move(others);
}

void each_with_effects(const void* record, void (*take)(void* to, const std::string& name, const json::Value&),
                       void* to) {
    const GraphicStyle& style = *static_cast<const GraphicStyle*>(record);
    if (const auto effects = write_effects(style.effects, style.extra.find("effects"), true))
        take(to, "effects", *effects);
    for (const auto& [name, value] : style.extra.members)
        if (name != "effects") take(to, name, value);
}

}  // namespace

const Record& GraphicStyle::record() {
    static constexpr Member members[] = {required<&GraphicStyle::name>("name"),
                                         required<&GraphicStyle::appearance>("appearance"),
                                         sparse<&GraphicStyle::made_for>("made_for")};
    static constexpr Record record{.expected = "struct GraphicStyle",
                                   .members = members,
                                   .keep = keep_with_effects,
                                   .each_kept = each_with_effects};
    return record;
}

const Record& TextStyle::record() {
    static constexpr Member members[] = {required<&TextStyle::id>("id"), required<&TextStyle::name>("name"),
                                         required<&TextStyle::is_paragraph>("paragraph"),
                                         required<&TextStyle::chars>("chars"), always<&TextStyle::paragraph>("para")};
    static constexpr Record record = keep<&TextStyle::extra>({"struct TextStyle", members});
    return record;
}
