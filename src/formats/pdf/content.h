// One stream of drawing operations, and the names that it gives to other objects.
#pragma once

#include <array>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "formats/pdf/objects.h"
#include "geometry/path.h"

enum class PdfResource : std::uint8_t { state, object, shading, pattern };

struct PdfContent {
    std::string ops;
    Transform to_default;  // from the drawing's coordinates to those that patterns are placed in

    // Operands, then the operator, on a line.
    void op(std::initializer_list<double> operands, std::string_view name) {
        put_numbers(ops, operands);
        ops += name;
        ops += '\n';
    }
    void place(const Transform& t) { op({t.a, t.b, t.c, t.d, t.e, t.f}, "cm"); }
    void use(PdfResource kind, char prefix, int object, std::string_view name);
    void path(std::span<const PathElement> path);
    void fill(FillRule rule) { ops += rule == FillRule::even_odd ? "f*\n" : "f\n"; }
    void clip(std::span<const PathElement> path, FillRule rule);

    std::string resources() const;  // the entries of its dictionary
    std::string name_of(PdfResource kind, char prefix, int object);

private:
    std::array<std::map<int, std::string>, 4> names_;  // of each kind's objects
};
