#include "formats/pdf/objects.h"

#include <fmt/format.h>
#include <libdeflate.h>

#include <charconv>
#include <cmath>
#include <memory>

namespace {

std::string packed(std::string_view data) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
        libdeflate_alloc_compressor(6), libdeflate_free_compressor);
    std::string bytes;
    // Most of the room is never touched, which counts for large pictures.
    bytes.resize_and_overwrite(
        libdeflate_zlib_compress_bound(packer.get(), data.size()), [&](char* to, std::size_t room) {
            return libdeflate_zlib_compress(packer.get(), data.data(), data.size(), to, room);
        });
    return bytes;
}

}  // namespace

void put_number(std::string& out, double value) {
    const float narrow = static_cast<float>(value);
    if (!std::isfinite(narrow)) {
        out += '0';
        return;
    }
    // The fewest digits that give the same 32-bit float again.
    char digits[64];
    const auto end =
        std::to_chars(digits, digits + sizeof digits, narrow == 0 ? 0.f : narrow, std::chars_format::fixed);
    out.append(digits, end.ptr);
}
void put_numbers(std::string& out, std::initializer_list<double> values) {
    for (const double value : values) {
        put_number(out, value);
        out += ' ';
    }
}
std::string pdf_array(std::initializer_list<double> values) {
    std::string out = "[";
    put_numbers(out, values);
    if (values.size()) out.pop_back();
    return out + "]";
}
std::string pdf_reference(int object) { return fmt::format("{} 0 R", object); }

PdfObjects::PdfObjects() : out_("%PDF-1.7\n%\x80\x80\x80\x80\n\n") {}

void PdfObjects::begin(int number) {
    if (places_.size() <= static_cast<std::size_t>(number)) places_.resize(number + 1);
    places_[number] = out_.size();
    out_ += fmt::format("{} 0 obj\n", number);
}

void PdfObjects::put(int number, std::string_view dictionary) {
    begin(number);
    out_ += fmt::format("<<\n{}>>\nendobj\n\n", dictionary);
}
int PdfObjects::put(std::string_view dictionary) {
    const int number = take();
    put(number, dictionary);
    return number;
}

void PdfObjects::put_stream(int number, std::string_view entries, std::string_view data, bool packed_already) {
    const std::string fresh = packed_already ? std::string() : packed(data);
    const std::string_view bytes = packed_already ? data : std::string_view(fresh);
    begin(number);
    out_ += fmt::format(
        "<<\n/Length {}\n{}{}>>\nstream\n", bytes.size(), packed_already ? "" : "/Filter /FlateDecode\n", entries);
    out_ += bytes;
    out_ += "\nendstream\nendobj\n\n";
}

std::string PdfObjects::finish() && {
    const std::size_t table = out_.size(), count = places_.size();
    // Numbers that were never used are free, and each names the next one.
    const auto next_free = [&](std::size_t from) {
        for (std::size_t i = from; i < count; ++i)
            if (i != 0 && places_[i] == 0) return i;
        return std::size_t{0};
    };
    out_ += fmt::format("xref\n0 {}\n", count);
    for (std::size_t i = 0; i != count; ++i) {
        if (i == 0 || places_[i] == 0)
            out_ += fmt::format("{:010} {:05} f \n", next_free(i + 1), i == 0 ? 65535 : 0);
        else
            out_ += fmt::format("{:010} 00000 n \n", places_[i]);
    }
    out_ +=
        fmt::format("trailer\n<<\n/Size {}\n/Root {}\n>>\nstartxref\n{}\n%%EOF", count, pdf_reference(catalog), table);
    return std::move(out_);
}
