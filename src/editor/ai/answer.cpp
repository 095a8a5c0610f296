#include "editor/ai/answer.h"

using json::required, json::sparse;

std::span<const std::string_view> names(ErrorCode) {
    static constexpr std::string_view all[] = {
        "denied",       "expired",   "busy",         "off",       "no_document", "restricted", "invalid_arguments",
        "unknown_tool", "not_found", "rate_limited", "too_large", "cancelled",   "failed"};
    return all;
}

const json::Record& ToolError::record() {
    static constexpr json::Member members[] = {
        required<&ToolError::code>("code"), required<&ToolError::message>("message")};
    static constexpr json::Record record{"struct ToolError", members};
    return record;
}

const json::Record& ToolImage::record() {
    static constexpr json::Member members[] = {required<&ToolImage::mime>("mime"), required<&ToolImage::data>("data")};
    static constexpr json::Record record{"struct Image", members};
    return record;
}

const json::Record& ToolOutput::record() {
    static constexpr json::Member members[] = {
        required<&ToolOutput::text>("text"), sparse<&ToolOutput::data>("data"), sparse<&ToolOutput::image>("image")};
    static constexpr json::Record record{"struct ToolOutput", members};
    return record;
}

// {"Ok": …} or {"Err": …}
bool read(json::Reader& in, ToolResult& result) {
    bool first = true;
    std::string_view name;
    if (!in.open('{', "a result")) return false;
    if (!in.next('}', first)) return in.fail("expected `Ok` or `Err`");
    if (!in.name(name)) return false;
    if (name == "Ok") {
        if (!json::read(in, result.emplace())) return false;
    } else if (name == "Err") {
        ToolError error;
        if (!json::read(in, error)) return false;
        result = std::unexpected(std::move(error));
    } else {
        return in.fail("unknown variant `" + std::string(name) + "`, expected `Ok` or `Err`");
    }
    return in.next('}', first) ? in.fail("expected one of `Ok` and `Err`") : !in.failed();
}

void write(json::Writer& out, const ToolResult& result) {
    out.open('{');
    out.name(result ? "Ok" : "Err");
    if (result)
        json::write(out, *result);
    else
        json::write(out, result.error());
    out.close('}');
}
