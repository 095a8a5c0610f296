// Where polynomials vanish between 0 and 1.
#pragma once

#include <cmath>
#include <utility>

// At most `Degree` numbers, in ascending order.
template <int Degree>
struct Roots {
    double values[Degree];
    int count = 0;

    void add(double value) { values[count++] = value; }
    const double* begin() const { return values; }
    const double* end() const { return values + count; }
};

// The roots inside (0, 1) of a·t² + b·t + c.
inline Roots<2> quadratic_roots(double a, double b, double c) {
    Roots<2> roots;
    const auto add = [&](double t) {
        if (t > 0 && t < 1) roots.add(t);
    };
    const double discriminant = b * b - 4 * a * c;
    if (discriminant < 0) return roots;
    // Adding numbers of one sign loses no digits, and a vanishing `a` only sends one root to infinity.
    const double sum = -0.5 * (b + std::copysign(std::sqrt(discriminant), b));
    double first = sum / a, second = c / sum;
    if (first > second) std::swap(first, second);
    add(first);
    if (second != first) add(second);
    return roots;
}

// The roots inside (0, 1) of a polynomial in Bernstein form, found by cutting it until each part holds one.
// Roots where it touches zero without crossing it may be missed.
template <int Degree>
class BernsteinRoots {
public:
    BernsteinRoots(const double (&coefficients)[Degree + 1], double accuracy) : accuracy_(accuracy) {
        search(coefficients, 0, 1);
    }
    const double* begin() const { return roots_.begin(); }
    const double* end() const { return roots_.end(); }

private:
    using Coefficients = double[Degree + 1];

    void search(const Coefficients& c, double from, double to) {
        int changes = 0;
        for (int i = 0; i != Degree; ++i) changes += (c[i] < 0) != (c[i + 1] < 0);
        if (changes == 0 || roots_.count == Degree) return;
        if (changes == 1) {
            roots_.add(from + (to - from) * crossing(c, accuracy_ / (to - from)));
            return;
        }
        if (to - from < accuracy_) {
            if ((c[0] < 0) != (c[Degree] < 0)) roots_.add((from + to) / 2);
            return;
        }
        Coefficients left, right;
        for (int i = 0; i <= Degree; ++i) right[i] = c[i];
        for (int i = 0; i <= Degree; ++i) {
            left[i] = right[0];
            for (int k = 0; k != Degree - i; ++k) right[k] = (right[k] + right[k + 1]) / 2;
        }
        const double middle = (from + to) / 2;
        search(left, from, middle);
        search(right, middle, to);
    }

    static double value(const Coefficients& c, double t) {
        Coefficients p;
        for (int i = 0; i <= Degree; ++i) p[i] = c[i];
        for (int i = Degree; i != 0; --i)
            for (int k = 0; k != i; ++k) p[k] += (p[k + 1] - p[k]) * t;
        return p[0];
    }

    // False position. It halves the weight of an end that stays, and at last the whole part, so that both ends close
    // in.
    static double crossing(const Coefficients& c, double accuracy) {
        double low = 0, high = 1, at_low = c[0], at_high = c[Degree];
        // An end that is zero itself counts as positive, and would draw every step to it.
        if (at_low == 0) at_low = -at_high;
        if (at_high == 0) at_high = -at_low;
        int low_stayed = 0, high_stayed = 0;
        for (int i = 0; i != 200 && high - low > accuracy; ++i) {
            const bool stuck = low_stayed > 2 || high_stayed > 2;
            const double t = stuck ? (low + high) / 2 : low + (high - low) * (at_low / (at_low - at_high));
            const double at = value(c, t);
            if (at == 0 && t > low && t < high) return t;
            if ((at < 0) == (at_low < 0)) {
                low = t;
                at_low = at;
                low_stayed = 0;
                if (++high_stayed > 1) at_high /= 2;
            } else {
                high = t;
                at_high = at;
                high_stayed = 0;
                if (++low_stayed > 1) at_low /= 2;
            }
        }
        return (low + high) / 2;
    }

    double accuracy_;
    Roots<Degree> roots_;
};
