// What a tool answers to an assistant. It travels as JSON.
#pragma once

#include <cstdint>
#include <expected>
#include <optional>
#include <span>
#include <string>

#include "json/record.h"

enum class ErrorCode : std::uint8_t {
    denied,
    expired,
    busy,
    off,
    no_document,
    restricted,
    invalid_arguments,
    unknown_tool,
    not_found,
    rate_limited,
    too_large,
    cancelled,
    failed
};
std::span<const std::string_view> names(ErrorCode);

struct ToolError {
    ErrorCode code{};
    std::string message;  // for the assistant, which tells the person

    bool operator==(const ToolError&) const = default;
    static const json::Record& record();
};

struct ToolImage {
    std::string mime, data;  // in Base64

    bool operator==(const ToolImage&) const = default;
    static const json::Record& record();
};

struct ToolOutput {
    std::string text;
    std::optional<json::Value> data{};
    std::optional<ToolImage> image{};

    bool operator==(const ToolOutput&) const = default;
    static const json::Record& record();
};

using ToolResult = std::expected<ToolOutput, ToolError>;
bool read(json::Reader& in, ToolResult& result);
void write(json::Writer& out, const ToolResult& result);

inline std::unexpected<ToolError> refuse(ErrorCode code, std::string message) {
    return std::unexpected(ToolError{code, std::move(message)});
}
