// Styles of SVG elements: attributes, style sheets and what is inherited.
#pragma once

#include <array>
#include <span>

#include "formats/svg/budget.h"
#include "formats/svg/values.h"
#include "formats/svg/xml.h"

enum class SvgProperty : std::uint8_t {
    clip_rule,
    color,
    fill,
    fill_opacity,
    fill_rule,
    font_size,
    marker_end,
    marker_mid,
    marker_start,
    paint_order,
    stroke,
    stroke_dasharray,
    stroke_dashoffset,
    stroke_linecap,
    stroke_linejoin,
    stroke_miterlimit,
    stroke_opacity,
    stroke_width,
    visibility,
    // Those from here on are not inherited.
    clip_path,
    display,
    isolation,
    mask,
    mix_blend_mode,
    opacity,
    overflow,
    stop_color,
    stop_opacity,
    transform,
    transform_origin,
    count,
};

struct SvgStyle {
    std::array<std::string_view, static_cast<std::size_t>(SvgProperty::count)> values;
    double em = 12;
    std::string_view context_fill = "none", context_stroke = "none";  // in markers: of the line that they mark

    std::string_view operator[](SvgProperty property) const { return values[static_cast<std::size_t>(property)]; }
    void set(std::string_view name, std::string_view value);

    double length(std::string_view text, double whole, double otherwise = 0) const {
        return read_length(text, {whole, em}).value_or(otherwise);
    }
    double length(SvgProperty property, double whole, double otherwise = 0) const {
        return length((*this)[property], whole, otherwise);
    }
    float fraction(SvgProperty property) const;  // such as an opacity; 1 when it is not set
    bool is_visible() const, shows_overflow() const;
};

class SvgStyleSheet {
public:
    void add(std::string_view css);
    SvgStyle style(const XmlElement& element, const SvgStyle& parent, SvgBudget& budget) const;

private:
    struct Declaration {
        std::string_view name, value;
    };
    using Declarations = std::vector<Declaration>;
    // One element of a selector such as "g > .sky path[d]".
    struct Compound {
        bool child_of_last = false;
        std::string_view type, id;
        std::vector<std::string_view> classes;
        Declarations attributes;  // an empty value: it only has to be there
        bool first_child = false;
    };
    struct Rule {
        std::vector<Compound> selector;
        int weight = 0;
        std::size_t declarations = 0;
    };
    using RuleNumbers = std::vector<std::uint32_t>;

    static Declarations read_declarations(std::string_view css);
    static bool read_selector(std::string_view text, Rule& rule);
    void add_rule(Rule rule);
    bool matches(const Compound& compound, const XmlElement& element) const;
    bool matches(const Rule& rule, const XmlElement& element, std::size_t part, SvgBudget& budget) const;
    std::deque<std::string> texts_;
    std::vector<Declarations> declarations_;
    std::vector<Rule> rules_;
    // By what the last part of the selector asks for.
    std::unordered_map<std::string_view, RuleNumbers> by_id_, by_class_, by_type_;
    RuleNumbers others_;
};
