#include "formats/pdf/content.h"

#include <fmt/format.h>

#include <algorithm>

std::string PdfContent::name_of(PdfResource kind, char prefix, int object) {
    auto& list = named_[static_cast<std::size_t>(kind)];
    const auto known = std::ranges::find(list, object, &Named::object);
    if (known != list.end()) return known->name;
    return list.emplace_back(fmt::format("{}{}", prefix, list.size()), object).name;
}

void PdfContent::use(PdfResource kind, char prefix, int object, std::string_view name) {
    ops += fmt::format("/{} {}\n", name_of(kind, prefix, object), name);
}

void PdfContent::path(std::span<const PathElement> path) {
    Point at, start;
    for (const PathElement& element : path) {
        const Point* p = element.points;
        switch (element.verb) {
            case Verb::move:
                start = p[0];
                op({p[0].x, p[0].y}, "m");
                break;
            case Verb::line: op({p[0].x, p[0].y}, "l"); break;
            case Verb::quad: {
                const Point first = at + (p[0] - at) * (2.0 / 3), second = p[1] + (p[0] - p[1]) * (2.0 / 3);
                op({first.x, first.y, second.x, second.y, p[1].x, p[1].y}, "c");
                break;
            }
            case Verb::cubic: op({p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y}, "c"); break;
            case Verb::close: ops += "h\n"; break;
        }
        at = element.verb == Verb::close ? start : end_of(element);
    }
}

void PdfContent::clip(std::span<const PathElement> outline, FillRule rule) {
    path(outline);
    ops += rule == FillRule::even_odd ? "W*\nn\n" : "W\nn\n";
}

std::string PdfContent::resources() const {
    constexpr const char* kinds[] = {"ExtGState", "XObject", "Shading", "Pattern"};
    std::string out;
    for (std::size_t i = 0; i != named_.size(); ++i) {
        if (named_[i].empty()) continue;
        out += fmt::format("/{} <<\n", kinds[i]);
        for (const Named& each : named_[i]) out += fmt::format("/{} {}\n", each.name, pdf_reference(each.object));
        out += ">>\n";
    }
    return out;
}
