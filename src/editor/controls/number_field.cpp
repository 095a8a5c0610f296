#include "editor/controls/number_field.h"

#include <algorithm>
#include <cmath>

#include "editor/controls/rows.h"

using namespace gui;

static NumField field(Object& owner, ElementId id, double& value, Limits limits, double factor) {
    return {.id = std::move(id),
            .value = value / factor,
            .on_change = [owner = Weak(owner), &value, limits, factor](double typed) {
                const auto alive = owner.lock();
                if (!alive) return;
                value = std::clamp(typed * factor, limits.least, limits.most);
                alive->notify();
            }};
}

NumField number_field(Object& owner, ElementId id, double& value, Limits limits) {
    return field(owner, std::move(id), value, limits, 1);
}

NumField count_field(Object& owner, ElementId id, std::uint32_t& value, Limits limits) {
    return {.id = std::move(id),
            .value = value,
            .decimals = 0,
            .on_change = [owner = Weak(owner), &value, limits](double typed) {
                const auto alive = owner.lock();
                if (!alive) return;
                value = static_cast<std::uint32_t>(std::clamp(std::round(typed), limits.least, limits.most));
                alive->notify();
            }};
}

NumField percent_field(Object& owner, ElementId id, double& share, Limits limits) {
    NumField percent = field(owner, std::move(id), share, limits, 0.01);
    percent.unit = "%";
    percent.decimals = 0;
    return percent;
}

NumField length_field(Object& owner, ElementId id, double& points, Limits limits, LengthUnit unit) {
    NumField length = field(owner, std::move(id), points, limits, points_in(unit));
    length.unit = sign(unit);
    return length;
}

El unit_row(ElementId id, LengthUnit unit, Fn<void(LengthUnit)> on_change, double label_width) {
    constexpr LengthUnit units[] = {
        LengthUnit::pixels, LengthUnit::points, LengthUnit::millimetres, LengthUnit::centimetres, LengthUnit::inches};
    Choices<LengthUnit> choices{.id = std::move(id), .value = unit, .on_change = std::move(on_change)};
    for (const LengthUnit each : units) choices.choices.emplace_back(sign(each), each);
    return labelled_row(tr("Units"), std::move(choices), label_width);
}
