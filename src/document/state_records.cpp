// How settings, swatches and styles stand in files. What is published here never changes its meaning.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "document/effects/effects.h"
#include "document/state.h"

using json::always;
using json::keep;
using json::Member;
using json::Record;
using json::required;
using json::sparse;

// Listed in the order of the enumerators, so that a position here matches the value of the axis.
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
    // The negated comparison also drops NaN, for which every comparison is false. Turning it into
    // `>=` would let NaN through.
    std::erase_if(guides, [](const Guide& guide) { return !(std::abs(guide.at) < largest_coordinate); });
    return true;
}

}  // namespace

// Guides have a reader of their own, which filters them, but are written back as a plain list.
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
    static constexpr Member members[] = {
        required<&Swatch::name>("name"), required<&Swatch::color>("color"), always<&Swatch::global>("global"),
        sparse<&Swatch::group>("group")};
    static constexpr Record record = keep<&Swatch::extra>({"struct Swatch", members});
    return record;
}

namespace {

// Like those of an object: `extra` has them too where a file says more than the list can hold. Groups have no styles.
bool read_style_effects(json::Reader& in, void* record) {
    GraphicStyle& style = *static_cast<GraphicStyle*>(record);
    json::Array list;
    if (!json::read(in, list)) return false;
    json::Value stored = std::move(list);
    style.effects = read_effects(stored, false);
    // Writing the effects back shows how much of the file's list they could hold. If the two print
    // differently, the file's list is kept whole in `extra`, where write_style_effects finds it
    // again.
    const json::Value held = write_effects(style.effects, nullptr, false).value_or(json::Array());
    // A list left in `extra` from before must go first, or it would stand beside effects that it
    // does not belong to.
    std::erase_if(style.extra.members, [](const auto& member) { return member.first == "effects"; });
    if (json::print(held) != json::print(stored)) style.extra.set("effects", std::move(stored));
    return true;
}

// Hands over the list kept in `extra` along with the effects, so that what they cannot hold is
// available for writing. Where write_effects gives nothing, an empty list is written.
void write_style_effects(json::Writer& out, const void* record) {
    const GraphicStyle& style = *static_cast<const GraphicStyle*>(record);
    out.value(write_effects(style.effects, style.extra.find("effects"), false).value_or(json::Array()));
}

// Appends instead of assigning: read_style_effects may already have put the file's list into
// `extra`, and replacing the members would lose it.
void keep_beside_effects(void* record, json::Object&& others) {
    std::ranges::move(others.members, std::back_inserter(static_cast<GraphicStyle*>(record)->extra.members));
}

constexpr Member style_effects{
    .name = "effects",
    .presence = json::Presence::sparse,
    .read = read_style_effects,
    .write = write_style_effects,
    .at_default = [](const void* record) {
        // Effects that could not be held may leave the list empty while `extra` still has them.
        // Looking at the list alone would take such a style for one without effects.
        const GraphicStyle& style = *static_cast<const GraphicStyle*>(record);
        return style.effects.empty() && !style.extra.find("effects");
    }};

}  // namespace

const Record& GraphicStyle::record() {
    static constexpr Member members[] = {
        required<&GraphicStyle::name>("name"), required<&GraphicStyle::appearance>("appearance"), style_effects,
        sparse<&GraphicStyle::made_for>("made_for")};
    static constexpr Record record = [] {
        Record made = keep<&GraphicStyle::extra>({"struct GraphicStyle", members});
        // Has to come after keep<>, so that the function that appends is the one in use.
        made.keep = keep_beside_effects;
        return made;
    }();
    return record;
}

// Two names cross over here: "paragraph" in a file is the flag is_paragraph, while the member
// paragraph is stored as "para". Matching them up by name would misread existing files.
const Record& TextStyle::record() {
    static constexpr Member members[] = {
        required<&TextStyle::id>("id"), required<&TextStyle::name>("name"),
        required<&TextStyle::is_paragraph>("paragraph"), required<&TextStyle::chars>("chars"),
        always<&TextStyle::paragraph>("para")};
    static constexpr Record record = keep<&TextStyle::extra>({"struct TextStyle", members});
    return record;
}
