// How plain values read and write. A type of your own joins with two overloads beside it:
//     bool read(json::Reader& in, T& value);
//     void write(json::Writer& out, const T& value);
#pragma once

#include <array>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "json/json.h"

namespace json {

// A count or a position, as wide as the computer's memory.
struct Size {
    std::size_t value = 0;

    constexpr Size(std::size_t value = 0) : value(value) {}
    constexpr operator std::size_t() const { return value; }
};

template <class T>
bool read_integer(Reader& in, T& value, std::string_view expected) {
    std::uint64_t wide = 0;
    if (!in.integer(wide, std::numeric_limits<T>::max(), expected)) return false;
    value = static_cast<T>(wide);
    return true;
}

inline bool read(Reader& in, bool& value) { return in.boolean(value); }
inline bool read(Reader& in, std::uint8_t& value) { return read_integer(in, value, "u8"); }
inline bool read(Reader& in, std::uint32_t& value) { return read_integer(in, value, "u32"); }
inline bool read(Reader& in, std::uint64_t& value) { return read_integer(in, value, "u64"); }
inline bool read(Reader& in, Size& size) { return read_integer(in, size.value, "usize"); }
inline bool read(Reader& in, std::int64_t& value) { return in.integer(value); }
inline bool read(Reader& in, double& value) { return in.number(value, "f64"); }
inline bool read(Reader& in, float& value) {
    double wide = 0;
    if (!in.number(wide, "f32")) return false;
    value = static_cast<float>(wide);
    return true;
}
inline bool read(Reader& in, std::string& value) {
    std::string_view text;
    if (!in.text(text)) return false;
    value = text;
    return true;
}
inline bool read(Reader& in, Value& value) { return in.value(value); }

inline void write(Writer& out, bool value) { out.boolean(value); }
inline void write(Writer& out, std::uint8_t value) { out.integer(std::uint64_t{value}); }
inline void write(Writer& out, std::uint32_t value) { out.integer(std::uint64_t{value}); }
inline void write(Writer& out, std::uint64_t value) { out.integer(value); }
inline void write(Writer& out, Size size) { out.integer(std::uint64_t{size.value}); }
inline void write(Writer& out, std::int64_t value) { out.integer(value); }
inline void write(Writer& out, double value) { out.number(value); }
inline void write(Writer& out, float value) { out.number(value); }
inline void write(Writer& out, const std::string& value) { out.text(value); }
inline void write(Writer& out, const Value& value) { out.value(value); }

// ---- Enumerations: `names(E)` gives a name for each value, in their order

template <class E>
concept Named = std::is_enum_v<E> && requires(E value) {
    names(value);
};

bool read_name(Reader& in, std::span<const std::string_view> names, std::size_t& index);

template <Named E>
bool read(Reader& in, E& value) {
    std::size_t index = 0;
    if (!read_name(in, names(E{}), index)) return false;
    value = static_cast<E>(index);
    return true;
}
template <Named E>
void write(Writer& out, E value) {
    out.text(names(value)[static_cast<std::size_t>(value)]);
}

// ---- Values that may be absent, or are shared

template <class T>
bool read(Reader& in, std::optional<T>& value) {
    value.reset();
    return in.peek() == 'n' ? in.null() : read(in, value.emplace());
}
template <class T>
void write(Writer& out, const std::optional<T>& value) {
    if (value)
        write(out, *value);
    else
        out.null();
}

// A handle is never null: a record that holds one always has content.
template <class T>
bool read(Reader& in, std::shared_ptr<const T>& value) {
    auto made = std::make_shared<T>();
    const bool fine = in.take(sizeof(T)) && read(in, *made);
    value = std::move(made);
    return fine;
}
template <class T>
void write(Writer& out, const std::shared_ptr<const T>& value) {
    write(out, *value);
}

// ---- Lists and maps

template <class T>
bool read(Reader& in, std::vector<T>& list) {
    list.clear();
    if (!in.open('[', "a sequence")) return false;
    for (bool first = true; in.next(']', first);)
        if (!in.take(sizeof(T)) || !read(in, list.emplace_back())) return false;
    return !in.failed();
}
template <class T>
void write_list(Writer& out, const T& list) {
    out.open('[');
    for (const auto& element : list) {
        out.next();
        write(out, element);
    }
    out.close(']');
}
template <class T>
void write(Writer& out, const std::vector<T>& list) {
    write_list(out, list);
}

// Behind the last element of an array that has room for `count`.
bool end_array(Reader& in, std::size_t count, bool first);
bool too_short(Reader& in, std::size_t length, std::string_view expected);

// An array of exactly `count` elements, at most six; `element(i)` reads each.
template <class F>
bool read_exactly(Reader& in, std::size_t count, F element) {
    constexpr std::string_view lengths[] = {
        "an array of length 1", "an array of length 2", "an array of length 3",
        "an array of length 4", "an array of length 5", "an array of length 6"};
    if (!in.open('[', lengths[count - 1])) return false;
    bool first = true;
    for (std::size_t i = 0; i != count; ++i) {
        if (!in.next(']', first)) return !in.failed() && too_short(in, i, lengths[count - 1]);
        if (!element(i)) return false;
    }
    return end_array(in, count, first);
}
template <class T, std::size_t N>
bool read(Reader& in, std::array<T, N>& list) {
    return read_exactly(in, N, [&](std::size_t i) { return read(in, list[i]); });
}
template <class T, std::size_t N>
void write(Writer& out, const std::array<T, N>& list) {
    write_list(out, list);
}

// The last of several values with one name counts.
template <class T>
bool read(Reader& in, std::map<std::string, T>& map) {
    map.clear();
    if (!in.open('{', "a map")) return false;
    std::string_view name;
    for (bool first = true; in.next('}', first);) {
        if (!in.name(name) || !in.take(sizeof(T) + sizeof(std::string) + name.size())) return false;
        T& value = map[std::string(name)];
        value = T();
        if (!read(in, value)) return false;
    }
    return !in.failed();
}
template <class T>
void write(Writer& out, const std::map<std::string, T>& map) {
    out.open('{');
    for (const auto& [key, value] : map) {
        out.name(key);
        write(out, value);
    }
    out.close('}');
}

}  // namespace json
