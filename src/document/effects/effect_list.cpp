// What is done with effects, by the rows of their table.
#include <algorithm>
#include <cmath>
#include <limits>

#include "document/effects/effects.h"

namespace {

constexpr std::size_t most_effects = 16;
constexpr std::size_t longest_envelope = 100'000;

const void* record_of(const Effect& effect) { return Effect::record().content(&effect); }
void* record_of(Effect& effect) { return const_cast<void*>(record_of(std::as_const(effect))); }

// Brings a stored number into its range. Gives false when the effect is of no use with it.
bool normalize(void* record, const EffectParameter& parameter) {
    if (!parameter.get) return true;
    const double stored = parameter.get(record);
    if (!parameter.mended && !(std::abs(stored) <= largest_effect_number)) return false;
    const double most = parameter.limits_typing_only ? std::numeric_limits<double>::max() : parameter.most;
    double value = std::isfinite(stored) ? std::clamp(stored, parameter.least, most) : 0;
    if (parameter.whole) value = std::round(value);
    if (value != stored) parameter.set(record, value);
    return true;
}

bool normalize(Effect& effect, const Node& node) {
    const EffectKind& kind = kind_of(effect);
    if (kind.groups_only && !std::holds_alternative<Group>(node.kind)) return false;
    const auto* envelope = std::get_if<EnvelopeEffect>(&effect);
    if (envelope && envelope->shape.size() > longest_envelope) return false;
    return std::ranges::all_of(kind.parameters, [record = record_of(effect)](const EffectParameter& parameter) {
        return normalize(record, parameter);
    });
}

// The next reading would drop the effect for a number that is too large.
void limit_numbers(Effect& effect) {
    void* record = record_of(effect);
    for (const EffectParameter& parameter : kind_of(effect).parameters) {
        if (!parameter.get || parameter.mended) continue;
        const double value = parameter.get(record);
        const double limited =
            std::isfinite(value) ? std::clamp(value, -largest_effect_number, largest_effect_number) : 0;
        if (limited != value) parameter.set(record, limited);
    }
}

const json::Array* stored_effects(const Node& node) {
    const auto found = node.extra.find("effects");
    return found == node.extra.end() ? nullptr : std::get_if<json::Array>(&found->second);
}

bool is_from_newer_program(const json::Value& effect) {
    const auto* object = std::get_if<json::Object>(&effect);
    const json::Value* kind = object ? object->find("kind") : nullptr;
    const auto* name = kind ? std::get_if<std::string>(kind) : nullptr;
    return name && std::ranges::find(effect_kinds(), *name, &EffectKind::name) == effect_kinds().end();
}

template <std::size_t... kind>
Effect make(std::size_t wanted, std::index_sequence<kind...>) {
    Effect effect;
    ((kind == wanted ? void(effect.emplace<kind>()) : void()), ...);
    return effect;
}

template <class Kind>
constexpr bool is_raster = std::is_same_v<Kind, ShadowEffect> || std::is_same_v<Kind, BlurEffect> ||
                           std::is_same_v<Kind, OuterGlowEffect> || std::is_same_v<Kind, InnerGlowEffect> ||
                           std::is_same_v<Kind, FeatherEffect> || std::is_same_v<Kind, PixelateEffect>;

}  // namespace

bool Effect::on() const {
    return std::visit([](const auto& effect) { return effect.on; }, static_cast<const variant&>(*this));
}

void Effect::set_on(bool on) {
    std::visit([on](auto& effect) { effect.on = on; }, static_cast<variant&>(*this));
}

Color* Effect::color() {
    return std::visit(
        [](auto& effect) -> Color* {
            if constexpr (requires { effect.color; })
                return &effect.color;
            else
                return nullptr;
        },
        static_cast<variant&>(*this));
}

const EffectKind& kind_of(const Effect& effect) { return effect_kinds()[effect.index()]; }

Effect new_effect(std::size_t kind) {
    return make(kind, std::make_index_sequence<std::variant_size_v<Effect::variant>>());
}

std::span<const std::size_t> offered_effects() {
    static constexpr std::size_t offered[] = {0, 2, 3, 4, 5, 6, 1, 7, 8, 9, 10, 11, 12, 14, 15, 17, 19};
    return offered;
}

double get(const Effect& effect, const EffectParameter& parameter) { return parameter.get(record_of(effect)); }

bool is_shown(const Effect& effect, const EffectParameter& parameter) {
    return parameter.control != EffectControl::hidden && (!parameter.is_shown || parameter.is_shown(record_of(effect)));
}

void change(Effect& effect, EffectControl control, int position, double value) {
    const EffectParameter* changed = nullptr;
    for (const EffectParameter& parameter : kind_of(effect).parameters) {
        if (parameter.control != control) continue;
        changed = &parameter;
        if (parameter.position >= position) break;
    }
    if (!changed || !changed->set || !std::isfinite(value)) return;
    if (control == EffectControl::number) {
        value = std::clamp(value / changed->shown_times, changed->least, changed->most);
        if (changed->whole) value = std::round(value);
    } else if (value < 0 || value > changed->most) {
        value = 0;
    }
    changed->set(record_of(effect), value);
}

void scale_lengths(Effect& effect, double factor) {
    void* record = record_of(effect);
    for (const EffectParameter& parameter : kind_of(effect).parameters)
        if (parameter.unit == EffectUnit::points) parameter.set(record, parameter.get(record) * factor);
}

std::vector<Effect> node_effects(const Node& node) {
    std::vector<Effect> effects;
    const json::Array* stored = stored_effects(node);
    if (!stored) return effects;
    for (const json::Value& value : std::span(*stored).first(std::min(stored->size(), most_effects))) {
        auto effect = json::from_value<Effect>(value);
        if (effect && normalize(*effect, node)) effects.push_back(std::move(*effect));
    }
    return effects;
}

void set_node_effects(Node& node, const std::vector<Effect>& effects) {
    json::Array values;
    for (Effect effect : std::span(effects).first(std::min(effects.size(), most_effects))) {
        limit_numbers(effect);
        values.push_back(json::to_value(effect));
    }
    if (const json::Array* stored = stored_effects(node))
        std::ranges::copy_if(*stored, std::back_inserter(values), is_from_newer_program);
    if (values.empty())
        node.extra.erase("effects");
    else
        node.extra.insert_or_assign("effects", std::move(values));
}

bool has_raster_effect(const Node& node) {
    if (!node.visible) return false;
    const auto is_drawn_in_pixels = [](const Effect& effect) {
        return effect.on() && std::visit([]<class Kind>(const Kind&) { return is_raster<Kind>; }, effect);
    };
    if (std::ranges::any_of(node_effects(node), is_drawn_in_pixels)) return true;
    const Nodes* inside = children(node);
    return inside && std::any_of(inside->begin(), inside->end(),
                                 [](const Shared<Node>& child) { return has_raster_effect(*child); });
}
