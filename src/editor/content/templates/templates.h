// Ready-made drawings to begin with. They are drawn anew for each use, in the person's language and colors.
#pragma once

#include <span>

#include "editor/content/sketch.h"
#include "gui/element/element.h"

struct Editor;

enum class TemplateKind : std::uint8_t { logos, business_cards, social_posts, icons, posters };
inline constexpr std::size_t template_kinds = 5;
Tr name_of(TemplateKind kind);
const Page& page_of(TemplateKind kind);

struct Template {
    const char* id;
    Tr title;
    TemplateKind kind;
    void (*draw)(Sketch&);
};
std::span<const Template> templates();  // those of a kind stand together

inline constexpr std::size_t color_schemes = 6;
Tr name_of_color_scheme(std::size_t scheme);  // its colors are those of `accent_palette`

// A task for the background.
gui::Image picture_of(const Template& shown, std::size_t color_scheme, double longest_side);
DocumentState draw_template(const Template& shown, std::size_t color_scheme = 0);
void open_template(Editor& editor, const Template& chosen, std::size_t color_scheme = 0);

// The rows of each kind, beside what draws them.
std::span<const Template> logo_templates(), card_templates(), post_templates(), icon_templates(), poster_templates();
