// Finds the objects of a PDF file, also of a damaged one: the whole file is searched for them, so that no table has to
// be right.
#pragma once

#include <array>
#include <set>
#include <unordered_map>

#include "base/result.h"
#include "formats/pdf/filters.h"
#include "formats/pdf/syntax.h"
#include "geometry/combine_work.h"

struct PdfPage {
    std::shared_ptr<const PdfDictionary> dictionary, resources;
    double x0 = 0, y0 = 0, x1 = 612, y1 = 792;  // of the part that shows
    std::array<double, 4> sheet{0, 0, 612, 792};
    std::optional<std::array<double, 4>> trim, bleed;  // where it will be cut, and how far its colors run past that
    int turns = 0;                                     // by a quarter, clockwise
};

class PdfFile {
    const std::string_view bytes_;  // first, as its size limits all that follows

public:
    static Result<std::unique_ptr<PdfFile>> open(std::string_view bytes);

    // What a value is in the end: references are followed. Null where they lead nowhere.
    PdfObject resolved(const PdfObject& value);
    PdfObject get(const PdfDictionary& dictionary, std::string_view key);

    // Unpacked. Pictures in JPEG form stay what they are. None when it cannot be read or is too large.
    std::optional<std::string> decode(const PdfStream& stream);
    // The first so many bytes, one after the other. Null also when so few cannot hold them.
    std::unique_ptr<PdfBytes> open(const PdfStream& stream, std::size_t size);

    std::vector<PdfPage> pages();
    bool hides(std::uint32_t layer);  // that is switched off when the file opens
    const std::vector<PdfStream>& embedded_files() const { return embedded_; }

    std::size_t size() const { return bytes_.size(); }

    bool is_cut_short = false;  // it has more pages or objects than are read
    bool has_end = false;       // else only a part of it has arrived

    // For the clip paths of all pages.
    CombineWork clip_work{(1 << 30) + static_cast<std::int64_t>(10 * size())};
    std::size_t clip_points = 0, most_clip_points = 20'000'000 + size();
    std::size_t cell_pixels = 500'000'000;    // left for the cells of heat maps
    std::size_t gradient_work = 500'000'000;  // left for gradients that are calculated

    // Work on objects, which hostile files could make endless. False once there was too much.
    bool spend(std::size_t bytes) { return (parsed_ += bytes) <= most_parsed_; }

private:
    explicit PdfFile(std::string_view bytes) : bytes_(bytes) {}

    struct Place {
        std::size_t offset;                         // behind "obj"
        std::shared_ptr<const std::string> from{};  // an unpacked stream of objects; none: the file
        std::size_t order = 0;                      // later ones replace earlier ones
    };
    struct PageWalk;

    void find_objects();
    Result<void> find_root();
    void unpack_objects();
    std::vector<PdfFilter> filters_of(const PdfStream& stream);
    std::optional<PdfObject> load(const Place& place);
    const PdfObject* object(std::uint32_t number);
    void collect_pages(const PdfObject& node, PdfPage inherited, int depth, PageWalk& walk);

    // What a file may take, by its own size.
    const std::size_t most_objects_ = 500'000 + bytes_.size() / 100;
    std::size_t parsed_ = 0, most_parsed_ = 20 * bytes_.size() + (512 << 20);
    std::size_t to_decode_ = bytes_.size() + (512 << 20);                 // into memory
    std::size_t to_read_ = 100 * bytes_.size() + (std::size_t{2} << 30);  // bit by bit, which takes time alone
    std::unordered_map<std::uint32_t, Place> places_;
    std::unordered_map<std::uint32_t, std::optional<PdfObject>> known_;
    std::vector<std::pair<std::size_t, std::uint32_t>> object_streams_;
    std::vector<std::uint32_t> catalogs_;
    std::vector<PdfStream> embedded_;
    std::optional<std::uint32_t> root_;
    std::optional<std::set<std::uint32_t>> hidden_layers_;
};
