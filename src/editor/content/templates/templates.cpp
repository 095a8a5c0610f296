#include "editor/content/templates/templates.h"

#include "editor/files/documents.h"
#include "editor/thumbnail.h"

namespace {

struct KindRow {
    Tr name;
    Page page;
};
constexpr KindRow kinds[template_kinds] = {
    {tr("Logos"), {1000, 1000}},
    {tr("Business cards"), {85 * mm, 55 * mm, LengthUnit::millimetres, 3 * mm, 3 * mm}},
    {tr("Social posts"), {1080, 1350, LengthUnit::pixels, 0, 60}},
    {tr("Icons"), {1024, 1024, LengthUnit::pixels, 0, 100}},
    {tr("Posters"), {297 * mm, 420 * mm, LengthUnit::millimetres, 3 * mm, 10 * mm}},
};

}  // namespace

Tr name_of(TemplateKind kind) { return kinds[std::size_t(kind)].name; }
const Page& page_of(TemplateKind kind) { return kinds[std::size_t(kind)].page; }

std::span<const Template> templates() {
    static const std::vector<Template> all = [] {
        std::vector<Template> all;
        for (const auto rows : {logo_templates, card_templates, post_templates, icon_templates, poster_templates})
            all.insert(all.end(), rows().begin(), rows().end());
        return all;
    }();
    return all;
}

Tr name_of_color_scheme(std::size_t scheme) {
    constexpr Tr names[color_schemes] = {
        tr("Default"), tr("Warm"), tr("Ocean"), tr("Forest"), tr("Berry"), tr("Black and white")};
    return names[scheme];
}

DocumentState draw_template(const Template& shown, std::size_t color_scheme) {
    Sketch sketch(std::string(shown.title), page_of(shown.kind), accent_palette(color_scheme));
    shown.draw(sketch);
    return std::move(sketch.state);
}

gui::Image picture_of(const Template& shown, std::size_t color_scheme, double longest_side) {
    const Document drawing = draw_template(shown, color_scheme).drawing;
    return picture_of(drawing, drawing.artboards.front().rect, longest_side);
}

void open_template(Editor& editor, const Template& chosen, std::size_t color_scheme) {
    add_document(editor, DocumentTab(draw_template(chosen, color_scheme)));
}
