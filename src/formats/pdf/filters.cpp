#include "formats/pdf/filters.h"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace {

constexpr std::size_t most_in_a_stream = 64 << 20;

// Damaged data gives what came before the damage.
std::optional<std::string> inflated(std::string_view data, std::size_t most) {
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK) return {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    std::string out;
    int state = Z_OK;
    while (state == Z_OK && out.size() <= most) {
        const std::size_t before = out.size();
        out.resize(std::min(most + 1, std::max<std::size_t>(2 * before, 16384)));
        stream.next_out = reinterpret_cast<Bytef*>(out.data() + before);
        stream.avail_out = static_cast<uInt>(out.size() - before);
        state = inflate(&stream, Z_NO_FLUSH);
        out.resize(out.size() - stream.avail_out);
        if (out.size() == before) break;
    }
    inflateEnd(&stream);
    if (out.empty() || out.size() > most) return {};
    return out;
}

// Each byte was stored as its difference from the one before, of the same color.
void undo_tiff_predictor(std::string& data, const PdfFilter& filter, std::size_t row) {
    if (filter.bits != 8) return;
    for (std::size_t start = 0; start + row <= data.size(); start += row)
        for (std::size_t i = filter.colors; i < row; ++i)
            data[start + i] = static_cast<char>(data[start + i] + data[start + i - filter.colors]);
}

int paeth(int left, int above, int corner) {
    const int guess = left + above - corner;
    const int a = std::abs(guess - left), b = std::abs(guess - above), c = std::abs(guess - corner);
    return a <= b && a <= c ? left : b <= c ? above : corner;
}

// Every row begins with the way in which it was stored.
std::string without_png_predictor(std::string_view data, std::size_t pixel, std::size_t row) {
    std::string out;
    std::vector<std::uint8_t> above(row), now(row);
    for (std::size_t at = 0; at + 1 < data.size(); at += row + 1) {
        const int kind = data[at];
        const std::string_view stored = data.substr(at + 1, row);
        std::ranges::fill(now, 0);
        for (std::size_t i = 0; i != stored.size(); ++i) {
            const int left = i >= pixel ? now[i - pixel] : 0, corner = i >= pixel ? above[i - pixel] : 0;
            const int guess = kind == 1   ? left
                              : kind == 2 ? above[i]
                              : kind == 3 ? (left + above[i]) / 2
                              : kind == 4 ? paeth(left, above[i], corner)
                                          : 0;
            now[i] = static_cast<std::uint8_t>(stored[i] + guess);
        }
        out.append(reinterpret_cast<const char*>(now.data()), stored.size());
        std::swap(above, now);
    }
    return out;
}

std::string without_predictor(std::string data, const PdfFilter& filter) {
    const std::size_t bits = std::size_t(std::clamp(filter.colors, 1, 32)) * std::clamp(filter.bits, 1, 16);
    const std::size_t row = (bits * std::max(filter.columns, 1) + 7) / 8;
    if (filter.predictor >= 10) return without_png_predictor(data, std::max<std::size_t>(bits / 8, 1), row);
    if (filter.predictor == 2) undo_tiff_predictor(data, filter, row);
    return data;
}

std::string from_hex(std::string_view data) {
    std::string out;
    int high = -1;
    for (const char c : data) {
        const char lower = static_cast<char>(c | 0x20);
        const int digit = c >= '0' && c <= '9' ? c - '0' : lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
        if (digit < 0) continue;
        if (high >= 0) out += static_cast<char>(high << 4 | digit);
        high = high < 0 ? digit : -1;
    }
    if (high >= 0) out += static_cast<char>(high << 4);
    return out;
}

}  // namespace

std::optional<std::string> apply_pdf_filters(std::string_view data, std::span<const PdfFilter> filters,
                                             std::size_t most) {
    most = std::min(most, most_in_a_stream);
    std::string now(data);
    for (const PdfFilter& filter : filters) {
        if (filter.name == "FlateDecode" || filter.name == "Fl") {
            auto unpacked = inflated(now, most);
            if (!unpacked) return {};
            now = without_predictor(std::move(*unpacked), filter);
        } else if (filter.name == "ASCIIHexDecode" || filter.name == "AHx") {
            now = from_hex(now);
        } else if (filter.name == "DCTDecode" || filter.name == "DCT") {
            return now;  // a picture, for its own decoder
        } else {
            return {};
        }
    }
    return now;
}
