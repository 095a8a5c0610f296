// A number that moves smoothly from one value to another while t goes from 0 to 1.
#pragma once

struct Hermite {
    double from, to;
    double leaving, arriving;  // slopes at both ends

    double at(double t) const {
        const double s = 1 - t;
        return from + (to - from) * t * t * (3 - 2 * t) + t * s * (leaving * s - arriving * t);
    }
    double slope(double t) const {
        const double s = 1 - t;
        return (to - from) * 6 * t * s + leaving * s * (1 - 3 * t) + arriving * t * (1 - 3 * s);
    }
};
