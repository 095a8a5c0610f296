// The bodies of `Rows`. The file that includes this names their namespace in `ROWS` and says whether there is AVX2.
// Here nothing may be called that other files compile too: the linker could pick the copy that this processor lacks.

namespace raster::ROWS {
namespace {

#define INLINE inline __attribute__((always_inline))

// ---- As many pixels as one register takes

#if ROWS_HAVE_AVX2
using Bits = __m256i;
INLINE Bits load(const void* from) { return _mm256_loadu_si256(static_cast<const Bits*>(from)); }
INLINE void store(void* to, Bits v) { _mm256_storeu_si256(static_cast<Bits*>(to), v); }
// The first pixels of a register, where there are no more.
INLINE Bits some(int count) {
    return _mm256_cmpgt_epi32(_mm256_set1_epi32(count), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
}
INLINE Bits load_some(const std::uint32_t* from, int count) {
    return _mm256_maskload_epi32(reinterpret_cast<const int*>(from), some(count));
}
INLINE void store_some(std::uint32_t* to, int count, Bits v) {
    _mm256_maskstore_epi32(reinterpret_cast<int*>(to), some(count), v);
}
INLINE Bits all16(int v) { return _mm256_set1_epi16(static_cast<short>(v)); }
INLINE Bits all32(int v) { return _mm256_set1_epi32(v); }
INLINE Bits low_bytes(Bits a, Bits b) { return _mm256_unpacklo_epi8(a, b); }
INLINE Bits high_bytes(Bits a, Bits b) { return _mm256_unpackhi_epi8(a, b); }
INLINE Bits low_twice32(Bits v) { return _mm256_unpacklo_epi32(v, v); }
INLINE Bits high_twice32(Bits v) { return _mm256_unpackhi_epi32(v, v); }
INLINE Bits pack(Bits low, Bits high) { return _mm256_packus_epi16(low, high); }
INLINE Bits add16(Bits a, Bits b) { return _mm256_adds_epu16(a, b); }
INLINE Bits mul16(Bits a, Bits b) { return _mm256_mulhi_epu16(a, b); }
INLINE Bits top_byte16(Bits v) { return _mm256_srli_epi16(v, 8); }
INLINE Bits inverse(Bits v) { return _mm256_xor_si256(v, _mm256_set1_epi8(-1)); }
INLINE Bits alpha16(Bits v) { return _mm256_shufflehi_epi16(_mm256_shufflelo_epi16(v, 0xff), 0xff); }
// Each pixel's coverage in all four of its bytes.
INLINE Bits spread(const std::uint8_t* coverage) {
    long long eight;
    __builtin_memcpy(&eight, coverage, 8);
    const Bits order = _mm256_setr_epi8(0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3,  //
                                        4, 4, 4, 4, 5, 5, 5, 5, 6, 6, 6, 6, 7, 7, 7, 7);
    return _mm256_shuffle_epi8(_mm256_set1_epi64x(eight), order);
}
// The bytes 0 to 255 that the 32-bit lanes hold.
INLINE void store_bytes(std::uint8_t* to, Bits v) {
    Bits words = _mm256_packs_epi32(v, v), bytes = _mm256_packus_epi16(words, words);
    int low = _mm256_extract_epi32(bytes, 0), high = _mm256_extract_epi32(bytes, 4);
    __builtin_memcpy(to, &low, 4);
    __builtin_memcpy(to + 4, &high, 4);
}
INLINE Bits running_sum(Bits v) {
    v = _mm256_add_epi32(v, _mm256_slli_si256(v, 4));
    v = _mm256_add_epi32(v, _mm256_slli_si256(v, 8));
    return _mm256_add_epi32(v, _mm256_shuffle_epi32(_mm256_permute2x128_si256(v, v, 0x08), 0xff));
}
INLINE Bits last32(Bits v) { return _mm256_permutevar8x32_epi32(v, all32(7)); }
INLINE int signs(Bits v) { return _mm256_movemask_ps(reinterpret_cast<__m256>(v)); }
INLINE bool any(Bits v) { return !_mm256_testz_si256(v, v); }
#else
using Bits = __m128i;
INLINE Bits load(const void* from) { return _mm_loadu_si128(static_cast<const Bits*>(from)); }
INLINE void store(void* to, Bits v) { _mm_storeu_si128(static_cast<Bits*>(to), v); }
INLINE Bits load_some(const std::uint32_t* from, int count) {
    auto one = [&](int i) { return i < count ? static_cast<int>(from[i]) : 0; };
    return _mm_setr_epi32(one(0), one(1), one(2), 0);
}
INLINE void store_some(std::uint32_t* to, int count, Bits v) {
    to[0] = _mm_cvtsi128_si32(v);
    if (count > 1) to[1] = _mm_cvtsi128_si32(_mm_srli_si128(v, 4));
    if (count > 2) to[2] = _mm_cvtsi128_si32(_mm_srli_si128(v, 8));
}
INLINE Bits all16(int v) { return _mm_set1_epi16(static_cast<short>(v)); }
INLINE Bits all32(int v) { return _mm_set1_epi32(v); }
INLINE Bits low_bytes(Bits a, Bits b) { return _mm_unpacklo_epi8(a, b); }
INLINE Bits high_bytes(Bits a, Bits b) { return _mm_unpackhi_epi8(a, b); }
INLINE Bits low_twice32(Bits v) { return _mm_unpacklo_epi32(v, v); }
INLINE Bits high_twice32(Bits v) { return _mm_unpackhi_epi32(v, v); }
INLINE Bits pack(Bits low, Bits high) { return _mm_packus_epi16(low, high); }
INLINE Bits add16(Bits a, Bits b) { return _mm_adds_epu16(a, b); }
INLINE Bits mul16(Bits a, Bits b) { return _mm_mulhi_epu16(a, b); }
INLINE Bits top_byte16(Bits v) { return _mm_srli_epi16(v, 8); }
INLINE Bits inverse(Bits v) { return _mm_xor_si128(v, _mm_set1_epi8(-1)); }
INLINE Bits alpha16(Bits v) { return _mm_shufflehi_epi16(_mm_shufflelo_epi16(v, 0xff), 0xff); }
INLINE Bits spread(const std::uint8_t* coverage) {
    int four;
    __builtin_memcpy(&four, coverage, 4);
    Bits v = _mm_cvtsi32_si128(four);
    v = _mm_unpacklo_epi8(v, v);
    return _mm_unpacklo_epi16(v, v);
}
INLINE void store_bytes(std::uint8_t* to, Bits v) {
    Bits words = _mm_packs_epi32(v, v);
    int bytes = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
    __builtin_memcpy(to, &bytes, 4);
}
INLINE Bits running_sum(Bits v) {
    v = _mm_add_epi32(v, _mm_slli_si128(v, 4));
    return _mm_add_epi32(v, _mm_slli_si128(v, 8));
}
INLINE Bits last32(Bits v) { return _mm_shuffle_epi32(v, 0xff); }
INLINE int signs(Bits v) { return _mm_movemask_ps(reinterpret_cast<__m128>(v)); }
INLINE bool any(Bits v) { return _mm_movemask_epi8(v) != 0; }
#endif

constexpr int lanes = sizeof(Bits) / 4;
using Ints = std::int32_t __attribute__((vector_size(sizeof(Bits))));
using Shorts = std::uint16_t __attribute__((vector_size(sizeof(Bits))));
using Pixels = std::uint32_t __attribute__((vector_size(sizeof(Bits))));  // each of four bytes, without a sign
using Floats = float __attribute__((vector_size(sizeof(Bits))));

INLINE Ints ints(Bits v) { return reinterpret_cast<Ints>(v); }
INLINE Bits bits(Ints v) { return reinterpret_cast<Bits>(v); }
INLINE Floats floats(Ints v) { return __builtin_convertvector(v, Floats); }
INLINE Ints whole(Floats v) { return __builtin_convertvector(v, Ints); }
INLINE Floats all(float v) { return Floats{} + v; }
INLINE Floats smaller(Floats a, Floats b) { return a < b ? a : b; }
INLINE Floats larger(Floats a, Floats b) { return a > b ? a : b; }
// Gives `low` for what is not a number.
INLINE Floats between(Floats low, Floats v, Floats high) { return smaller(larger(v, low), high); }
INLINE Floats root(Floats v) {
#if ROWS_HAVE_AVX2
    return reinterpret_cast<Floats>(_mm256_sqrt_ps(reinterpret_cast<__m256>(v)));
#else
    return reinterpret_cast<Floats>(_mm_sqrt_ps(reinterpret_cast<__m128>(v)));
#endif
}
INLINE Floats count_up(float from) {
    Floats v;
    for (int i = 0; i < lanes; ++i) v[i] = static_cast<float>(i);
    return v + from;
}
INLINE Ints pick(const std::uint32_t* from, Ints at) {
#if ROWS_HAVE_AVX2
    return ints(_mm256_i32gather_epi32(reinterpret_cast<const int*>(from), bits(at), 4));
#else
    return Ints{static_cast<int>(from[at[0]]), static_cast<int>(from[at[1]]), static_cast<int>(from[at[2]]),
                static_cast<int>(from[at[3]])};
#endif
}

// Replaces pixels by `next(pixels, their index)`.
template <class Next>
INLINE void each(std::uint32_t* to, int count, Next next) {
    int i = 0;
    for (; i + lanes <= count; i += lanes) store(to + i, next(load(to + i), i));
    if (i < count) store_some(to + i, count - i, next(load_some(to + i, count - i), i));
}

// ---- Coverage

template <bool even_odd>
INLINE Ints covered(Ints area) {
    area = area < 0 ? -area : area;
    if (even_odd) {
        area &= 2 * full_area - 1;
        area = area > full_area ? 2 * full_area - area : area;
    } else {
        area = area > full_area ? Ints{} + full_area : area;
    }
    return (area - (area >> 8) + 256) >> 9;
}

template <bool even_odd>
INLINE int cover_row(const Band& band, int row) {
    constexpr int little = full_area / 32, much = full_area / 8;
    std::int32_t* areas = band.areas + row * band.stride;
    std::uint8_t* coverage = band.coverage + row * band.stride;
    WindingBits* windings = band.windings + row * band.stride / 8;
    Bits sum{};
    Ints up{}, down{}, more{};
    int block = 1 << band.block_bits;
    for (std::uint64_t touched = band.touched[row]; touched; touched &= touched - 1) {
        int from = __builtin_ctzll(touched) * block, end = from + block < band.width ? from + block : band.width;
        for (int x = from; x < end; x += 8) {
            int first = 0, second = 0;
            for (int i = 0; i < 8; i += lanes) {
                Bits area = running_sum(load(areas + x + i));
                store(areas + x + i, Bits{});
                Ints winding = ints(area) + ints(sum);
                sum = last32(bits(winding));
                Ints below = winding + little, above = (winding < 0 ? winding : -winding) + (full_area + much);
                up |= winding > little;
                down |= below;
                more |= above;
                first |= signs(bits(even_odd ? winding << 14 : below)) << i;
                second |= signs(bits(even_odd ? winding << 13 : above)) << i;
                store_bytes(coverage + x + i, bits(covered<even_odd>(winding)));
            }
            windings[x / 8] = {static_cast<std::uint8_t>(first), static_cast<std::uint8_t>(second)};
        }
    }
    areas[band.width] = 0;  // edges at the right end reach one pixel further
    return (any(bits(up)) ? positive : 0) | (signs(bits(down)) ? negative : 0) | (signs(bits(more)) ? above_one : 0);
}
int cover(const Band& band, int first, int end, bool even_odd) {
    int all = 0;
    for (int row = first; row < end; ++row) {
        int met = even_odd ? cover_row<true>(band, row) : cover_row<false>(band, row);
        band.met[row] = static_cast<std::uint8_t>(met);
        all |= met;
    }
    return all;
}

void multiply(std::uint8_t* coverage, const std::uint8_t* by, int count) {
    for (int i = 0; i < count; i += 4 * lanes) {
        Bits a = load(coverage + i), b = load(by + i), half = all16(128), third = all16(257);
        auto product = [&](Bits x, Bits y) {  // x * y / 255, rounded
            Bits both = reinterpret_cast<Bits>(reinterpret_cast<Shorts>(x) * reinterpret_cast<Shorts>(y));
            return mul16(add16(both, half), third);
        };
        store(coverage + i, pack(product(low_bytes(a, Bits{}), low_bytes(b, Bits{})),
                                 product(high_bytes(a, Bits{}), high_bytes(b, Bits{}))));
    }
}

void weigh(std::uint16_t* to, const std::uint16_t* from, std::ptrdiff_t step, const std::uint16_t* weights, int reach,
           int count) {
    constexpr int each = 2 * lanes, registers = 4;
    for (int i = 0; i < count; i += registers * each) {
        Bits sums[registers], weight = all16(weights[0]);
        for (int r = 0; r != registers; ++r) sums[r] = mul16(load(from + i + r * each), weight);
        for (int j = 1; j <= reach; ++j) {
            const std::uint16_t *before = from + i - j * step, *behind = from + i + j * step;
            weight = all16(weights[j]);
            for (int r = 0; r != registers; ++r)
                sums[r] = add16(sums[r], mul16(add16(load(before + r * each), load(behind + r * each)), weight));
        }
        for (int r = 0; r != registers; ++r) store(to + i + r * each, sums[r]);
    }
}

// ---- Laying colors over pixels

// In 16 bits: a color over another, of which the inverse of its alpha remains. Rounds once.
INLINE Bits over16(Bits below, Bits color, Bits alpha) {
    return top_byte16(add16(add16(color, all16(128)), mul16(below, inverse(alpha))));
}

void solid(std::uint32_t* to, int count, const std::uint8_t* coverage, const SolidSource& source) {
    Bits color = load(source.channels), alpha = all16(source.alpha), zero{};
    if (!coverage) {
        Bits plain = top_byte16(add16(color, all16(128)));
        if (source.alpha == 65535) {
            Bits opaque = pack(plain, plain);
            return each(to, count, [&](Bits, int) { return opaque; });
        }
        return each(to, count, [&](Bits below, int) {
            return pack(over16(low_bytes(zero, below), color, alpha), over16(high_bytes(zero, below), color, alpha));
        });
    }
    each(to, count, [&](Bits below, int i) {
        Bits part = spread(coverage + i), low = low_bytes(part, part), high = high_bytes(part, part);
        return pack(over16(low_bytes(zero, below), mul16(color, low), mul16(alpha, low)),
                    over16(high_bytes(zero, below), mul16(color, high), mul16(alpha, high)));
    });
}

void normal(std::uint32_t* to, const std::uint32_t* from, int count, const std::uint8_t* coverage, float opacity) {
    Bits zero{}, factor = all16(static_cast<int>(opacity * 65535 + 0.5f));
    bool whole_color = !coverage && opacity == 1;
    std::uint8_t everywhere[8] = {255, 255, 255, 255, 255, 255, 255, 255};
    each(to, count, [&](Bits below, int i) {
        Bits color = load(from + i), low = low_bytes(zero, color), high = high_bytes(zero, color);
        Bits low_alpha = alpha16(low_bytes(color, color)), high_alpha = alpha16(high_bytes(color, color));
        if (!whole_color) {
            Bits part = spread(coverage ? coverage + i : everywhere);
            Bits low_part = mul16(low_bytes(part, part), factor), high_part = mul16(high_bytes(part, part), factor);
            low = mul16(low, low_part);
            high = mul16(high, high_part);
            low_alpha = mul16(low_alpha, low_part);
            high_alpha = mul16(high_alpha, high_part);
        }
        return pack(over16(low_bytes(zero, below), low, low_alpha), over16(high_bytes(zero, below), high, high_alpha));
    });
}

// ---- Blend modes other than normal. Colors here are not premultiplied.

struct Colors {
    Floats r, g, b;
};
constexpr float tiny = 1e-6f;

INLINE Floats luminosity(Colors c) { return c.r * 0.3f + c.g * 0.59f + c.b * 0.11f; }
INLINE Floats least(Colors c) { return smaller(smaller(c.r, c.g), c.b); }
INLINE Floats most(Colors c) { return larger(larger(c.r, c.g), c.b); }
INLINE Colors with_luminosity(Colors c, Floats wanted) {
    Floats by = wanted - luminosity(c);
    c = {c.r + by, c.g + by, c.b + by};
    // Towards the grey of the same luminosity, until all fits between 0 and 1.
    Floats low = least(c), high = most(c);
    Floats keep = low < 0 ? wanted / larger(wanted - low, all(tiny)) : all(1);
    keep = high > 1 ? smaller(keep, (1 - wanted) / larger(high - wanted, all(tiny))) : keep;
    return {wanted + (c.r - wanted) * keep, wanted + (c.g - wanted) * keep, wanted + (c.b - wanted) * keep};
}
INLINE Colors with_saturation(Colors c, Floats wanted) {
    Floats low = least(c), range = most(c) - low;
    Floats by = range > tiny ? wanted / larger(range, all(tiny)) : all(0);
    return {(c.r - low) * by, (c.g - low) * by, (c.b - low) * by};
}
INLINE Floats saturation(Colors c) { return most(c) - least(c); }

template <BlendMode mode>
INLINE Floats mixed(Floats below, Floats above) {
    switch (mode) {
        case BlendMode::darken: return smaller(below, above);
        case BlendMode::multiply: return below * above;
        case BlendMode::color_burn: {
            Floats burnt = 1 - smaller(all(1), (1 - below) / larger(above, all(tiny)));
            return below >= 1 ? all(1) : above <= 0 ? all(0) : burnt;
        }
        case BlendMode::lighten: return larger(below, above);
        case BlendMode::screen: return below + above - below * above;
        case BlendMode::color_dodge: {
            Floats dodged = smaller(all(1), below / larger(1 - above, all(tiny)));
            return below <= 0 ? all(0) : above >= 1 ? all(1) : dodged;
        }
        case BlendMode::overlay: return mixed<BlendMode::hard_light>(above, below);
        case BlendMode::soft_light: {
            Floats dark = ((16 * below - 12) * below + 4) * below, lit = below <= 0.25f ? dark : root(below);
            return above <= 0.5f ? below - (1 - 2 * above) * below * (1 - below)
                                 : below + (2 * above - 1) * (lit - below);
        }
        case BlendMode::hard_light: {
            return above <= 0.5f ? 2 * below * above : 1 - 2 * (1 - below) * (1 - above);
        }
        case BlendMode::difference: return larger(below, above) - smaller(below, above);
        case BlendMode::exclusion: return below + above - 2 * below * above;
        default: return above;
    }
}
template <BlendMode mode>
INLINE Colors mixed(Colors below, Colors above) {
    switch (mode) {
        case BlendMode::hue: return with_luminosity(with_saturation(above, saturation(below)), luminosity(below));
        case BlendMode::saturation:
            return with_luminosity(with_saturation(below, saturation(above)), luminosity(below));
        case BlendMode::color: return with_luminosity(above, luminosity(below));
        case BlendMode::luminosity: return with_luminosity(below, luminosity(above));
        default: return {mixed<mode>(below.r, above.r), mixed<mode>(below.g, above.g), mixed<mode>(below.b, above.b)};
    }
}

INLINE Floats channel(Bits pixels, int shift) { return floats((ints(pixels) >> shift) & 255); }
INLINE Colors colors(Bits pixels, Floats by) {
    return {channel(pixels, 16) * by, channel(pixels, 8) * by, channel(pixels, 0) * by};
}
INLINE Ints byte(Floats v, Floats most, int shift) { return whole(between(all(0), v, most) * 255 + 0.5f) << shift; }

template <BlendMode mode>
void blend(std::uint32_t* to, const std::uint32_t* from, int count, const std::uint8_t* coverage, float opacity) {
    constexpr float unit = 1 / 255.0f;
    each(
        to, count, [&](Bits to_pixels, int i) __attribute__((always_inline)) {
            Bits from_pixels = load(from + i);
            Floats from_alpha = channel(from_pixels, 24), part = from_alpha * (opacity * unit);
            if (coverage) part *= channel(spread(coverage + i), 0) * unit;
            Colors above = colors(from_pixels, 1 / larger(from_alpha, all(1)));

            if (!any(bits((ints(to_pixels) >> 24) != -1))) {  // opaque, as most are
                Colors below = colors(to_pixels, all(unit)), both = mixed<mode>(below, above);
                auto result = [&](Floats b, Floats m, int shift) { return byte(b + (m - b) * part, all(1), shift); };
                return bits(result(below.b, both.b, 0) | result(below.g, both.g, 8) | result(below.r, both.r, 16) |
                            ints(all32(-1 << 24)));
            }
            Floats to_alpha = channel(to_pixels, 24), rest = to_alpha * unit, alpha = part + rest - part * rest;
            Colors below = colors(to_pixels, 1 / larger(to_alpha, all(1))), both = mixed<mode>(below, above);
            auto result = [&](Floats b, Floats a, Floats m, int shift) {
                return byte(a * part * (1 - rest) + (b * (1 - part) + m * part) * rest, alpha, shift);
            };
            return bits(result(below.b, above.b, both.b, 0) | result(below.g, above.g, both.g, 8) |
                        result(below.r, above.r, both.r, 16) | byte(alpha, all(1), 24));
        });
}

// ---- Gradients and pictures

// Leads a position that starts each period anew, or runs back through every second one, to one between 0 and `length`.
INLINE Floats extended(GradientExtend extend, Floats at, float length) {
    if (extend == GradientExtend::pad) return at;
    float period = extend == GradientExtend::repeat ? length : 2 * length;
    Floats turns = at * (1 / period), part = turns - floats(whole(turns));
    at = (part < 0 ? part + 1 : part) * period;
    return extend == GradientExtend::reflect ? (at > length ? period - at : at) : at;
}
// The same for a row's start, so that narrow numbers do for the row.
double near_start(GradientExtend extend, double at, double length) {
    if (extend == GradientExtend::pad) return at;
    double period = 2 * length, turns = at / period;
    return turns > -1e15 && turns < 1e15 ? at - period * static_cast<double>(static_cast<long long>(turns)) : 0;
}

INLINE Ints ramp_color(const std::uint32_t* ramp, int steps, GradientExtend extend, Floats at) {
    at = extended(extend, at, static_cast<float>(steps));
    return pick(ramp, whole(between(all(0), at, all(static_cast<float>(steps - 1)))));
}

template <class Color>
INLINE void write(std::uint32_t* to, int count, Color color) {
    for (int i = 0; i < count; i += lanes) store(to + i, bits(color(count_up(static_cast<float>(i)))));
}

void linear(std::uint32_t* to, int x, int y, int count, const LinearSource& source) {
    double start = source.start + (x + 0.5) * source.ax + (y + 0.5) * source.ay;
    float from = static_cast<float>(near_start(source.extend, start, source.steps)), by = static_cast<float>(source.ax);
    write(to, count, [&](Floats i) { return ramp_color(source.ramp, source.steps, source.extend, from + i * by); });
}

void radial(std::uint32_t* to, int x, int y, int count, const RadialSource& source) {
    double cx = x + 0.5, cy = y + 0.5;
    float u0 = static_cast<float>(source.a * cx + source.c * cy + source.e), du = static_cast<float>(source.a);
    float v0 = static_cast<float>(source.b * cx + source.d * cy + source.f), dv = static_cast<float>(source.b);
    // The circle with the offset t has the radius t and its center at t times the outer one's. Of the two that pass
    // through a point, the larger counts.
    float space = 1 - source.center_x * source.center_x - source.center_y * source.center_y;
    float steps = static_cast<float>(source.steps);
    write(to, count, [&](Floats i) {
        Floats u = u0 + i * du, v = v0 + i * dv;
        Floats along = u * source.center_x + v * source.center_y, square = u * u + v * v;
        Floats under_root = along * along + space * square, side = root(larger(under_root, all(0)));
        if (space > 0) {
            Floats at = along > 0 ? square / (along + side) : (side - along) / space;
            return ramp_color(source.ramp, source.steps, source.extend, at * steps);
        }
        // With the focus outside, the circles fill a cone only.
        Ints inside = (along > 0) & (under_root >= 0);
        return ramp_color(source.ramp, source.steps, source.extend, square / (along - side) * steps) & inside;
    });
}

// Between two colors, of which the second has so many 65536ths. Keeps 8 bits below the color's.
INLINE Bits between16(Bits a, Bits b, Bits part) { return add16(mul16(a, inverse(part)), mul16(b, part)); }

// Four neighbours, and how far to go to the right and down.
INLINE Bits among16(Bits a, Bits b, Bits c, Bits d, Bits right, Bits down) {
    return top_byte16(add16(between16(between16(a, b, right), between16(c, d, right), down), all16(128)));
}

void picture(std::uint32_t* to, int x, int y, int count, const PictureSource& source) {
    // Positions count from the centers of the picture's pixels.
    double cx = x + 0.5, cy = y + 0.5;
    double u_start = source.a * cx + source.c * cy + source.e, v_start = source.b * cx + source.d * cy + source.f;
    float u0 = static_cast<float>(near_start(source.extend, u_start, source.width)), du = static_cast<float>(source.a);
    float v0 = static_cast<float>(near_start(source.extend, v_start, source.height)), dv = static_cast<float>(source.b);
    float width = static_cast<float>(source.width), height = static_cast<float>(source.height);
    bool repeat = source.extend == GradientExtend::repeat;

    // The two neighbours on an axis, and how much of the second shows in 65536ths, in a part that is so wide.
    struct Place {
        Ints first, second, part;
    };
    auto place = [&](Floats at, float length, int count, float wide) {
        at = extended(source.extend, at, length) - 0.5f;
        Ints last = Ints{} + (count - 1);
        if (repeat)
            at = at < 0 ? at + length : at;
        else
            at = between(all(0), at, all(length - 1));
        Ints first = whole(between(all(0), at, all(length - 1)));
        Ints second = first < last ? first + 1 : repeat ? Ints{} : last;
        Floats part = (at - floats(first) - 0.5f) / wide + 0.5f;
        return Place{first, second, whole(between(all(0), part, all(0.99999f)) * 65536)};
    };
    auto color = [&](const Place& h, const Place& v) {
        Ints top = v.first * source.width, bottom = v.second * source.width;
        Bits a = bits(pick(source.px, top + h.first)), b = bits(pick(source.px, top + h.second));
        Bits c = bits(pick(source.px, bottom + h.first)), d = bits(pick(source.px, bottom + h.second));
        Bits zero{}, h16 = bits(h.part | h.part << 16), v16 = bits(v.part | v.part << 16);
        return ints(pack(among16(low_bytes(zero, a), low_bytes(zero, b), low_bytes(zero, c), low_bytes(zero, d),
                                 low_twice32(h16), low_twice32(v16)),
                         among16(high_bytes(zero, a), high_bytes(zero, b), high_bytes(zero, c), high_bytes(zero, d),
                                 high_twice32(h16), high_twice32(v16))));
    };
    // Where the picture shrinks, a pixel shows the mean of a box: else thin lines would break up, and fine patterns
    // flicker. A quarter of the box is no wider than a pixel of the picture, and so lies on four of them at most.
    auto half_side = [](double x, double y) {
        double side = __builtin_sqrt(x * x + y * y);
        return static_cast<float>(side > 1 ? (side < 2 ? side / 2 : 1) : 0.5);
    };
    float across = half_side(source.a, source.c), down = half_side(source.b, source.d);
    if (across < 0.51f && down < 0.51f)
        return write(to, count, [&](Floats i) {
            return color(place(u0 + i * du, width, source.width, 1), place(v0 + i * dv, height, source.height, 1));
        });
    write(to, count, [&](Floats i) {
        Floats u = u0 + i * du, v = v0 + i * dv;
        Place left = place(u - across / 2, width, source.width, across);
        Place right = place(u + across / 2, width, source.width, across);
        Place upper = place(v - down / 2, height, source.height, down);
        Place lower = place(v + down / 2, height, source.height, down);
        Pixels a = Pixels(color(left, upper)), b = Pixels(color(right, upper));
        Pixels c = Pixels(color(left, lower)), d = Pixels(color(right, lower));
        // The means of their bytes, rounded down and then up.
        Pixels first = (a & b) + ((a ^ b) >> 1 & 0x7f7f7f7f), second = (c & d) + ((c ^ d) >> 1 & 0x7f7f7f7f);
        return Ints((first | second) - ((first ^ second) >> 1 & 0x7f7f7f7f));
    });
}

}  // namespace

extern const Rows rows{cover,
                       multiply,
                       weigh,
                       solid,
                       {
                           normal,
                           blend<BlendMode::darken>,
                           blend<BlendMode::multiply>,
                           blend<BlendMode::color_burn>,
                           blend<BlendMode::lighten>,
                           blend<BlendMode::screen>,
                           blend<BlendMode::color_dodge>,
                           blend<BlendMode::overlay>,
                           blend<BlendMode::soft_light>,
                           blend<BlendMode::hard_light>,
                           blend<BlendMode::difference>,
                           blend<BlendMode::exclusion>,
                           blend<BlendMode::hue>,
                           blend<BlendMode::saturation>,
                           blend<BlendMode::color>,
                           blend<BlendMode::luminosity>,
                       },
                       linear,
                       radial,
                       picture};

#undef INLINE

}  // namespace raster::ROWS
