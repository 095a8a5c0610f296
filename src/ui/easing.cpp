#include "ui/easing.h"

// A cubic Bézier curve over time, with the control points (0.2, 0) and (0, 1).
double ease_decelerate(double time) {
    if (time <= 0 || time >= 1) return time > 0;
    double low = 0, high = 1;
    for (int i = 0; i < 24; ++i) {
        const double t = (low + high) / 2;
        (0.6 * (1 - t) * (1 - t) * t + t * t * t < time ? low : high) = t;
    }
    const double t = (low + high) / 2;
    return 3 * (1 - t) * t * t + t * t * t;
}
