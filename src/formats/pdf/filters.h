// The ways in which streams are packed.
#pragma once

#include <memory>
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

// The same bytes one after the other, so that those of large pictures are never in memory as a whole.
class PdfBytes {
public:
    virtual ~PdfBytes() = default;
    // Fewer than there is room for: these were the last, or what follows is damaged.
    virtual std::size_t read(std::span<char> to) = 0;
};
std::unique_ptr<PdfBytes> pdf_bytes(std::string whole);
// `data` has to stay. Null when it cannot be read, or what cannot be had one after the other is larger than `most`.
std::unique_ptr<PdfBytes> open_pdf_filters(std::string_view data, std::span<const PdfFilter> filters, std::size_t most);
