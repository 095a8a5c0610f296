// Finds the objects of a PDF file, also of a damaged one: the whole file is searched for them, so that no table has to
// be right.
#pragma once

#include <array>
#include <set>
#include <unordered_map>

#include "base/result.h"
#include "formats/pdf/syntax.h"
#include "geometry/combine_work.h"

struct PdfPage {
    std::shared_ptr<const PdfDictionary> dictionary, resources;
    double x0 = 0, y0 = 0, x1 = 612, y1 = 792;  // of the part that shows
    std::array<double, 4> sheet{0, 0, 612, 792};
    int turns = 0;  // by a quarter, clockwise
};

class PdfFile {
public:
    static constexpr std::size_t most_bytes = 512 << 20;

    static Result<std::unique_ptr<PdfFile>> open(std::string_view bytes);

    // What a value is in the end: references are followed. Null where they lead nowhere.
    PdfObject resolved(const PdfObject& value);
    PdfObject get(const PdfDictionary& dictionary, std::string_view key);

    // Unpacked. Pictures in JPEG form stay what they are. None when it cannot be read or is too large.
    std::optional<std::string> decode(const PdfStream& stream);

    std::vector<PdfPage> pages();
    bool hides(std::uint32_t layer);  // that is switched off when the file opens
    const std::vector<PdfStream>& embedded_files() const { return embedded_; }

    bool is_cut_short = false;  // it has more pages or objects than are read

    // For the clip paths of all pages.
    CombineWork clip_work{1 << 30};
    std::size_t clip_points = 0;

    // Work on objects, which hostile files could make endless. False once there was too much.
    bool spend(std::size_t bytes) { return (parsed_ += bytes) <= most_parsed_; }

private:
    explicit PdfFile(std::string_view bytes) : bytes_(bytes), most_parsed_(4 * bytes.size() + (512 << 20)) {}

    struct Place {
        std::size_t offset;                         // behind "obj"
        std::shared_ptr<const std::string> from{};  // an unpacked stream of objects; none: the file
        std::size_t order = 0;                      // later ones replace earlier ones
    };
    struct PageWalk;

    void find_objects();
    Result<void> find_root();
    void unpack_objects();
    std::optional<PdfObject> load(const Place& place);
    const PdfObject* object(std::uint32_t number);
    void collect_pages(const PdfObject& node, PdfPage inherited, int depth, PageWalk& walk);

    std::string_view bytes_;
    std::size_t parsed_ = 0, most_parsed_, decoded_ = 0;
    std::unordered_map<std::uint32_t, Place> places_;
    std::unordered_map<std::uint32_t, std::optional<PdfObject>> known_;
    std::vector<std::pair<std::size_t, std::uint32_t>> object_streams_;
    std::vector<std::uint32_t> catalogs_;
    std::vector<PdfStream> embedded_;
    std::optional<std::uint32_t> root_;
    std::optional<std::set<std::uint32_t>> hidden_layers_;
};
