// How paints, fills and strokes stand in files. What is published here never changes its meaning.
#include "document/paint.h"

using json::always;
using json::Member;
using json::Record;
using json::required;
using json::sparse;
using json::Tagged;

const Record& Solid::record() {
    static constexpr Member members[] = {required<&Solid::color>("color")};
    static constexpr Record record{"struct variant Paint::Solid", members};
    return record;
}

std::span<const std::string_view> names(GradientKind) {
    static constexpr std::string_view all[] = {"linear", "radial"};
    return all;
}

const Record& Gradient::record() {
    static constexpr Member members[] = {
        required<&Gradient::kind>("kind"),        required<&Gradient::start>("start"),
        required<&Gradient::end>("end"),          sparse<&Gradient::focus>("focus"),
        required<&Gradient::stops>("stops"),      always<&Gradient::extend>("extend"),
        sparse<&Gradient::transform>("transform")};
    static constexpr Record record{"struct Gradient", members};
    return record;
}

const Record& FreeformPoint::record() {
    static constexpr Member members[] = {
        required<&FreeformPoint::position>("position"), required<&FreeformPoint::color>("color"),
        always<&FreeformPoint::spread>("spread")};
    static constexpr Record record{"struct FreeformPoint", members};
    return record;
}

const Record& FreeformGradient::record() {
    static constexpr Member members[] = {required<&FreeformGradient::points>("points")};
    static constexpr Record record{"struct FreeformGradient", members};
    return record;
}

const Record& PatternPaint::record() {
    static constexpr Member members[] = {
        required<&PatternPaint::pattern>("pattern"), sparse<&PatternPaint::transform>("transform")};
    static constexpr Record record{"struct PatternPaint", members};
    return record;
}

const Tagged& Paint::record() {
    static constexpr auto all = json::variants<Paint>({"solid", "gradient", "freeform", "pattern"});
    static constexpr Tagged record = json::tagged<Paint>("internally tagged enum Paint", "type", all);
    return record;
}

const Record& Fill::record() {
    static constexpr Member members[] = {
        required<&Fill::paint>("paint"), sparse<&Fill::opacity>("opacity"), sparse<&Fill::blend>("blend"),
        sparse<&Fill::visible>("visible")};
    static constexpr Record record{"struct Fill", members};
    return record;
}

const Record& Stroke::record() {
    using S = Stroke;
    static constexpr Member members[] = {
        required<&S::paint>("paint"),
        required<&S::width, S>("width"),
        sparse<&S::opacity>("opacity"),
        sparse<&S::blend>("blend"),
        sparse<&S::visible>("visible"),
        always<&S::cap, S>("cap"),
        always<&S::join, S>("join"),
        always<&S::miter_limit, S>("miter_limit"),
        sparse<&S::dashes, S>("dashes"),
        sparse<&S::dash_offset, S>("dash_offset"),
        always<&S::align, S>("align"),
        sparse<&S::profile, S>("profile"),
        sparse<&S::start_arrow, S>("start_arrow"),
        sparse<&S::end_arrow, S>("end_arrow")};
    static constexpr Record record{"struct Stroke", members};
    return record;
}

const Tagged& PaintItem::record() {
    static constexpr auto all = json::variants<PaintItem>({"fill", "stroke"});
    static constexpr Tagged record = json::tagged<PaintItem>("internally tagged enum PaintItem", "item", all);
    return record;
}

const Record& Appearance::record() {
    static constexpr Member members[] = {always<&Appearance::items>("items")};
    static constexpr Record record{"struct Appearance", members};
    return record;
}
