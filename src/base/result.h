// What may fail gives a Result: its value, or an error that the person drawing can read.
#pragma once

#include <expected>
#include <string>
#include <utility>

#include "base/texts.h"

struct Error {
    std::string message;

    bool operator==(const Error&) const = default;
};

template <class T>
using Result = std::expected<T, Error>;

inline std::unexpected<Error> fail(std::string message) { return std::unexpected(Error{std::move(message)}); }
inline std::unexpected<Error> fail(Tr reason) { return fail(std::string(reason.text())); }
inline std::unexpected<Error> fail(Error error) { return std::unexpected(std::move(error)); }
