// The ways in which streams are packed.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

struct PdfFilter {
    std::string name;
    int predictor = 1, colors = 1, bits = 8, columns = 1;
    int early = 1;  // by how many codes LZW takes wider ones too soon
};
// None when the data cannot be read or would become larger than `most` bytes.
std::optional<std::string> apply_pdf_filters(
    std::string_view data, std::span<const PdfFilter> filters, std::size_t most);
