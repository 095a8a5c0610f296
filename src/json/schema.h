// Arguments of AI tools: strict records that publish a JSON Schema.
#pragma once

#include "json/record.h"

namespace json {

template <class T>
concept Optional = requires(T value) {
    value.has_value();
    typename T::value_type;
};

template <class T>
void write_schema_type(Writer& out, bool nullable = false) {
    const auto type = [&](std::string_view name, std::string_view format = {}) {
        out.name("type");
        if (nullable) {
            out.open('[');
            out.next();
            out.text(name);
            out.next();
            out.text("null");
            out.close(']');
        } else {
            out.text(name);
        }
        if (format.empty()) return;
        out.name("format");
        out.text(format);
    };
    const auto natural = [&](std::string_view format) {
        type("integer", format);
        out.name("minimum");
        out.integer(std::uint64_t{0});
    };
    if constexpr (Optional<T>) {
        write_schema_type<typename T::value_type>(out, true);
    } else if constexpr (std::same_as<T, std::string>) {
        type("string");
    } else if constexpr (std::same_as<T, bool>) {
        type("boolean");
    } else if constexpr (std::same_as<T, double>) {
        type("number", "double");
    } else if constexpr (std::same_as<T, std::uint32_t>) {
        natural("uint32");
    } else if constexpr (std::same_as<T, std::uint64_t>) {
        natural("uint64");
    } else if constexpr (std::same_as<T, Size>) {
        natural("uint");
    } else {
        type("array");
        out.name("items");
        out.open('{');
        write_schema_type<typename T::value_type>(out);
        out.close('}');
    }
}

// Required, unless it is an optional or a flag.
template <auto M>
constexpr Member argument(std::string_view name, std::string_view hint = {},
                          std::string_view hint_name = "description") {
    using T = TypeOf<M>;
    Member made = member<M>(name, Optional<T> || std::same_as<T, bool> ? Presence::always : Presence::required);
    made.schema = [](Writer& out) { write_schema_type<T>(out); };
    made.hint = hint;
    made.hint_name = hint_name;
    return made;
}

Value schema(const Record& table, const void* fresh);

template <DescribedRecord T>
Value schema() {
    return schema(T::record(), &fresh<T>());
}

}  // namespace json
