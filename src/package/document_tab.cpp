#include "package/document_tab.h"

#include <cmath>

#include "base/log.h"
#include "base/utf8.h"
#include "base/without_links.h"
#include "document/normalize.h"
#include "package/limits.h"

namespace {
// A number that is not finite becomes the other one.
template <class T>
void bring_into(T& number, T least, T most, T otherwise = 0) {
    number = std::isfinite(number) ? std::clamp(number, least, most) : otherwise;
}

void repair(DocumentSettings& settings) {
    if (!std::isfinite(settings.grid) || settings.grid <= 0) settings.grid = DocumentSettings().grid;
    bring_into(settings.grid, 0.1, 100'000.0);
    settings.subdivisions = std::clamp(settings.subdivisions, 1u, 100u);
    bring_into(settings.bleed, 0.0, 1'000.0);
    bring_into(settings.safe, 0.0, 1'000.0);
}

void repair(Swatch& swatch) {
    for (float* component : {&swatch.color.r, &swatch.color.g, &swatch.color.b, &swatch.color.a})
        bring_into(*component, 0.0f, 1.0f);
    if (swatch.name.size() > 200) swatch.name = first_chars(swatch.name, 100);
}

void repair(TextStyle& style) {
    style.name = first_chars(style.name, 200);
    CharStyle& chars = style.chars;
    chars.family = first_chars(chars.family, 200);
    bring_into(chars.size, 0.5, 5'000.0, 12.0);
    bring_into(chars.tracking, -1'000.0, 10'000.0);
    bring_into(chars.baseline_shift, -5'000.0, 5'000.0);
    if (chars.leading) bring_into(*chars.leading, 0.0, 10'000.0);
    bring_into(chars.horizontal_scale, 0.01f, 100.0f, 1.0f);
    bring_into(chars.vertical_scale, 0.01f, 100.0f, 1.0f);
    ParagraphStyle& paragraph = style.paragraph;
    for (double* length : {&paragraph.indent_left, &paragraph.indent_right, &paragraph.indent_first,
                           &paragraph.space_before, &paragraph.space_after})
        bring_into(*length, -10'000.0, 10'000.0);
}

// Leaves the chunks that are no pictures of the drawing.
Result<DocumentState> read_state(DocumentJson document, std::map<Hash, Chunk>& chunks) {
    // First, as normalizing would drop artboards that are too many.
    if (auto fits = check_limits(document); !fits) return fail(fits.error());
    DocumentState state(std::move(document.drawing));
    state.extra = std::move(document.extra);
    state.settings = std::move(document.settings);
    state.swatches = std::move(document.swatches);
    state.styles = std::move(document.styles);
    state.text_styles = std::move(document.text_styles);
    for (const auto& [key, asset] : document.assets) {
        const auto chunk = chunks.find(asset.chunk);
        if (chunk == chunks.end()) return fail("an image's data is missing");
        state.drawing.assets.edit()[key] = Asset{asset.mime, chunk->second.bytes};
    }
    for (const auto& [key, asset] : document.assets) chunks.erase(asset.chunk);
    normalize(state.drawing);
    if (state.drawing.next_id >= Id{1} << 63) return fail("object numbers do not hold together");
    repair(state.settings.edit());
    for (Swatch& swatch : state.swatches.edit()) repair(swatch);
    for (TextStyle& style : state.text_styles.edit()) repair(style);
    return state;
}
}  // namespace

std::string document_title_from_path(const std::filesystem::path& path) {
    const std::string name = path.filename().string();
    return name.empty() || name == ".." ? std::string(tr("Untitled").text()) : mended_utf8(name);
}

Result<DocumentTab> document_from_package(PackageContents contents, std::string title) {
    auto state = read_state(std::move(contents.document), contents.chunks);
    if (!state) {
        log_info("vector_app::document", "a vector document does not hold together: {}", state.error().message);
        return fail(document_error::damaged);
    }
    DocumentTab tab(std::move(*state), std::move(title));
    tab.package_extras = std::move(contents.extras);
    tab.package_extras.chunks = std::move(contents.chunks);
    return tab;
}

std::optional<std::filesystem::file_time_type> time_of_file(const std::filesystem::path& path) {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    return error ? std::nullopt : std::optional(time);
}

Result<DocumentTab> open_package(const std::filesystem::path& path) {
    const auto time = time_of_file(path);  // before it is read, so that no later change counts as known
    auto contents = read_package(path);
    if (!contents) return fail(document_read_error(contents.error()));
    auto tab = document_from_package(std::move(*contents), document_title_from_path(path));
    if (!tab) return tab;
    tab->path = path;
    tab->real_path = without_links(path);
    tab->file_time = time;
    return tab;
}
