#include "geometry/point.h"

std::optional<Transform> inverse(const Transform& t) {
    const double determinant = t.determinant();
    if (determinant == 0 || !std::isfinite(1 / determinant)) return std::nullopt;
    const double a = t.d / determinant, b = -t.b / determinant, c = -t.c / determinant, d = t.a / determinant;
    return Transform{a, b, c, d, -(a * t.e + c * t.f), -(b * t.e + d * t.f)};
}

Rect transformed(const Transform& t, Rect r) {
    return united(
        spanned(t * Point{r.x0, r.y0}, t * Point{r.x1, r.y1}), spanned(t * Point{r.x1, r.y0}, t * Point{r.x0, r.y1}));
}
