#include "formats/pdf/content.h"

#include <fmt/format.h>

#include "formats/path_operators.h"

std::string PdfContent::name_of(PdfResource kind, char prefix, int object) {
    auto& names = names_[static_cast<std::size_t>(kind)];
    const auto [known, is_new] = names.try_emplace(object);
    if (is_new) known->second = fmt::format("{}{}", prefix, names.size());
    return known->second;
}

void PdfContent::use(PdfResource kind, char prefix, int object, std::string_view name) {
    ops += fmt::format("/{} {}\n", name_of(kind, prefix, object), name);
}

void PdfContent::path(std::span<const PathElement> path) {
    put_path_operators(path, [&](const char* name, std::initializer_list<Point> points) {
        for (const Point p : points) put_numbers(ops, {p.x, p.y});
        ops += name;
        ops += '\n';
    });
}

void PdfContent::clip(std::span<const PathElement> outline, FillRule rule) {
    path(outline);
    ops += rule == FillRule::even_odd ? "W*\nn\n" : "W\nn\n";
}

std::string PdfContent::resources() const {
    constexpr const char* kinds[] = {"ExtGState", "XObject", "Shading", "Pattern"};
    std::string out;
    for (std::size_t i = 0; i != names_.size(); ++i) {
        if (names_[i].empty()) continue;
        out += fmt::format("/{} <<\n", kinds[i]);
        for (const auto& [object, name] : names_[i]) out += fmt::format("/{} {}\n", name, pdf_reference(object));
        out += ">>\n";
    }
    return out;
}
