// Colors and patterns.
#include <cmath>

#include "formats/pdf/page_run.h"
#include "raster/color_code.h"

constexpr int deepest_pattern = 12;

Paint PdfPageReader::Ink::paint(const Transform& place) const {
    if (!pattern) return Solid{color};
    return PatternPaint{pattern->pattern, inverse(place).value_or(Transform()) * pattern->transform};
}

bool PdfPageReader::choose_ink(std::string_view op, const std::vector<double>& n, Run& run) {
    const auto is = [&](const char* fill, const char* stroke) { return op == fill || op == stroke; };
    const bool by_space = is("sc", "SC") || is("scn", "SCN");
    if (!is("g", "G") && !is("rg", "RG") && !is("k", "K") && !is("cs", "CS") && !by_space) return false;
    Ink& ink = op[0] >= 'a' ? run.state.fill : run.state.stroke;
    const std::string* name = run.operands.empty() ? nullptr : run.operands.back().name();
    if (is("cs", "CS")) {
        ink = {};
        if (name) ink.spots = spots(*name, run);
        if (ink.spots) ink.color = ink.spots->full();
    } else if (!by_space) {
        if (n.size() == (is("g", "G") ? 1 : is("rg", "RG") ? 3 : 4)) ink = {pdf_color(n)};
    } else if (name) {
        const Color color = n.empty() ? ink.color : pdf_color(n);
        ink.pattern = pattern(*name, color, run);
    } else if (!n.empty()) {
        ink.color = ink.spots ? ink.spots->color(n) : pdf_color(n);
        ink.pattern.reset();
    }
    return true;
}

PdfPageReader::Named PdfPageReader::named(const PdfObject& found, const std::string& name, const Run& run,
                                          const Color& color) {
    if (const auto* reference = std::get_if<PdfReference>(&found))
        return {reference->object, nullptr, {}, color_to_packed_rgba(color)};
    return {0, run.resources.get(), name, color_to_packed_rgba(color)};
}

std::shared_ptr<const PdfSpotInks> PdfPageReader::spots(const std::string& name, Run& run) {
    const PdfObject found = resource(*run.resources, "ColorSpace", name);
    const auto [known, is_new] = spots_.try_emplace(named(found, name, run));
    if (is_new) known->second = PdfSpotInks::load(file_, found);
    return known->second;
}

std::optional<PatternPaint> PdfPageReader::pattern(const std::string& name, const Color& color, Run& run) {
    const PdfObject found = resource(*run.resources, "Pattern", name), pattern = file_.resolved(found);
    const auto* tile = std::get_if<PdfStream>(&pattern);
    if (!tile) return {};
    // A pattern that uses itself has none there.
    const auto [known, is_new] = patterns_.try_emplace(named(found, name, run, color));
    if (is_new) known->second = load_tile(*tile, color, run);
    if (!known->second) return {};
    const std::vector<double> n = pdf_numbers(file_, *tile->dictionary, "Matrix");
    const Transform matrix = n.size() == 6 ? Transform{n[0], n[1], n[2], n[3], n[4], n[5]} : Transform();
    return PatternPaint{*known->second, to_page_ * run.home * matrix};
}

std::optional<Id> PdfPageReader::load_tile(const PdfStream& pattern, const Color& color, Run& run) {
    const PdfDictionary& about = *pattern.dictionary;
    const std::vector<double> box = pdf_numbers(file_, about, "BBox");
    const auto content = file_.decode(pattern);
    if (box.size() != 4 || !content || run.depth >= deepest_pattern) return {};
    const auto step = [&](const char* key, double otherwise) {
        const double given = std::abs(file_.get(about, key).number().value_or(0));
        return given > 0 ? given : otherwise;
    };
    const Rect shown = spanned({box[0], box[1]}, {box[2], box[3]});
    const Rect tile{shown.x0, shown.y0, shown.x0 + step("XStep", shown.width()),
                    shown.y0 + step("YStep", shown.height())};
    if (!(tile.width() > 0) || !(tile.height() > 0)) return {};

    State state;
    state.fill.color = state.stroke.color = color;
    const PdfObject resources = file_.get(about, "Resources");
    const auto* own = std::get_if<std::shared_ptr<const PdfDictionary>>(&resources);
    const Rect page = std::exchange(artboard_, tile);
    const Transform to_page = std::exchange(to_page_, {});
    std::vector<Node> page_nodes = std::exchange(nodes_, {});
    std::optional<LastText> page_text = std::exchange(last_text_, {});
    interpret(*content, own ? *own : run.resources, std::move(state), run.depth + 1);
    PatternDef made{document_.patterns.size() + 1, {}, tile, {}};
    for (Node& node : nodes_) made.children.push_back(std::move(node));
    artboard_ = page;
    to_page_ = to_page;
    nodes_ = std::move(page_nodes);
    last_text_ = std::move(page_text);
    document_.patterns.push_back(std::move(made));
    return document_.patterns.back()->id;
}
