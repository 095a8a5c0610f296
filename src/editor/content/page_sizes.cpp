#include "editor/content/page_sizes.h"

#include "document/create.h"
#include "editor/files/documents.h"
#include "editor/labels.h"

std::span<const PageSize> page_sizes() {
    constexpr double mm = points_in(LengthUnit::millimetres), inch = points_in(LengthUnit::inches);
    static constexpr PageSize sizes[] = {
        {tr("Logo"), 1000, 1000, LengthUnit::pixels},
        {tr("App icon"), 1024, 1024, LengthUnit::pixels},
        {tr("Social post"), 1080, 1350, LengthUnit::pixels},
        {tr("Web banner"), 1920, 1080, LengthUnit::pixels},
        {tr("A4"), 210 * mm, 297 * mm, LengthUnit::millimetres},
        {tr("US Letter"), 8.5 * inch, 11 * inch, LengthUnit::inches},
        {tr("Business card"), 85 * mm, 55 * mm, LengthUnit::millimetres},
    };
    return sizes;
}

std::string size_text(const PageSize& size) { return format_size(size.width, size.height, size.unit); }

void open_page(Editor& editor, const PageSize& size) {
    add_document(editor, DocumentTab(new_named_document(std::string(size.name), size.width, size.height, size.unit)));
}
