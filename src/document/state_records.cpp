// How settings, swatches and styles stand in files. What is published here never changes its meaning.
#include <cmath>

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

const Record& GraphicStyle::record() {
    static constexpr Member members[] = {required<&GraphicStyle::name>("name"),
                                         required<&GraphicStyle::appearance>("appearance"),
                                         sparse<&GraphicStyle::effects>("effects")};
    static constexpr Record record = keep<&GraphicStyle::extra>({"struct GraphicStyle", members});
    return record;
}

const Record& TextStyle::record() {
    static constexpr Member members[] = {required<&TextStyle::id>("id"), required<&TextStyle::name>("name"),
                                         required<&TextStyle::is_paragraph>("paragraph"),
                                         required<&TextStyle::chars>("chars"), always<&TextStyle::paragraph>("para")};
    static constexpr Record record = keep<&TextStyle::extra>({"struct TextStyle", members});
    return record;
}
