// What draws into a PDF file. Objects that many pages use are written once.
#pragma once

#include <map>
#include <tuple>

#include "formats/pdf/content.h"
#include "pictures/decode.h"
#include "render/drawing.h"

class PdfDrawing final : public DrawTarget {
public:
    PdfDrawing(const Document& document, PdfObjects& objects, const Rect& everything)
        : document_(document), objects_(objects), everything_(everything) {}

    // True when something on it is blended with the paper, so that the page has to bring it.
    bool draw_page(PdfContent& page, const Rect& paper);
    // Of the groups, masks and patterns on all pages. Not of pictures, which others often make smaller.
    const std::string& checksums() const { return checksums_; }

    bool open(const Shared<Node>& node, const Transform& world) override;
    void close(const Node& node, const Transform& world) override;
    void object(const Shared<Node>& node, std::span<const Ink> inks, const Transform& world) override;
    void picture(const Node& node, const ImageObject& image, const Transform& world) override;

private:
    PdfContent& content() { return *contents_.back(); }
    int level() const { return static_cast<int>(depth_); }

    // A part of the drawing that is made on its own, then laid over the rest as one.
    int put_group(PdfContent content);
    PdfContent drawn_apart(const Shared<Node>& node, const Transform& parent);
    void put_part(int number, std::string_view entries, const PdfContent& content);  // that pages refer to
    void use_state(float fill_alpha, float stroke_alpha, BlendMode blend);

    void fill(const Path& path, FillRule rule, const Paint& paint, float opacity, BlendMode blend,
              const Transform& world);
    void stroke(const Path& path, const Stroke& stroke, const Color& color, const Transform& world);
    void fill_gradient(const Path& path, FillRule rule, const Gradient& gradient, float opacity, BlendMode blend,
                       const Transform& world);
    void fill_freeform(const Path& path, FillRule rule, const FreeformGradient& gradient, float opacity,
                       BlendMode blend, const Transform& world);
    void fill_pattern(const Path& path, FillRule rule, const PatternPaint& paint, float opacity, BlendMode blend,
                      const Transform& world);
    bool fill_with_copies(const Path& path, FillRule rule, const PatternDef& pattern, const Transform& place,
                          const Transform& world);
    void fill_with_tiles(const Path& path, FillRule rule, const PatternDef& pattern, const Transform& place,
                         const Transform& world);
    void put_path(const Path& path, const Transform& world);
    template <class Draw>
    void draw_each_copy(const Transform& world, Draw draw);  // what can't be part of one path
    int tile_object(const PatternDef& pattern);              // 0: it can't be drawn any more
    int put_shading(const Gradient& gradient, bool alpha);
    int put_pixels(DecodedImage image);
    int picture_object(const std::string& key);

    const Document& document_;
    PdfObjects& objects_;
    Rect everything_;  // the drawing and its artboards, or for a while the tile of a pattern
    RepeatBudget budget_{RepeatBudget::in_files};
    std::vector<PdfContent*> contents_;
    std::vector<std::unique_ptr<PdfContent>> groups_;  // of the open objects; null: not drawn apart
    std::size_t depth_ = 0;
    bool needs_paper_ = false;
    std::string checksums_;
    std::map<std::tuple<int, int, BlendMode>, int> states_;
    std::map<std::string, int> pictures_;                     // 0: it cannot be shown
    std::map<Id, int> tiles_;                                 // of patterns
    std::map<Id, bool> blending_;                             // whether a pattern has any
    std::map<Id, std::optional<std::size_t>> tile_elements_;  // of patterns that end at the edges of their tile
    std::vector<Id> open_patterns_;
    std::vector<Point> copies_;  // how far each copy of the pattern that is drawn lies from the first, on the page
};
