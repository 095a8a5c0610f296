#include "formats/editing_data.h"

#include "base/export_error.h"
#include "document/in_use.h"
#include "document/tree.h"
#include "json/record.h"

namespace {
constexpr std::size_t most_bytes = 64 << 20;
constexpr const char* settings_member = "settings";

json::Value to_value(const DocumentJson& settings) { return *json::read<json::Value>(json::write(settings)); }
}  // namespace

Result<std::string> write_editing_data(const Document& document) {
    std::string text = json::write(document);
    if (text.size() > most_bytes) return fail(too_large_to_edit());
    if (const auto again = read_editing_data(text); !again)
        return fail(export_error::encoding("the editing data would not open again: " + again.error().message));
    return text;
}

Error too_large_to_edit() {
    return {std::string(
        tr("the drawing is too large to stay editable in the file. Untick “Keep it editable in this app”."))};
}

Result<Document> read_editing_data(std::string_view text) {
    if (text.size() > most_bytes) return fail(export_error::limit(ExportErrorLimit::input_size));
    auto document = json::read<Document>(text);
    if (!document) return fail(export_error::invalid("editing data", document.error().text()));
    Id largest = 0;
    walk_nodes(document->layers, {}, [&](const Node& node, const Transform&) { largest = std::max(largest, node.id); });
    document->next_id = std::max({document->next_id, largest, largest + 1});  // the largest of all stays
    return std::move(*document);
}

Document with_settings(const DocumentState& state) {
    DocumentState rest = state;
    rest.drawing = {};
    Document drawing = state.drawing;
    drawing.extra[settings_member] = to_value(write_document_json(rest, {}).document);
    return drawing;
}

void drop_unused_styles(Document& part) {
    const auto settings = part.extra.find(settings_member);
    if (settings == part.extra.end()) return;
    auto rest = json::read<DocumentJson>(json::write(settings->second));
    if (!rest || (rest->styles.empty() && rest->text_styles.empty())) return;
    drop_unused_styles(part, rest->styles, rest->text_styles);
    settings->second = to_value(*rest);
}

DocumentTab tab_with_settings(Document drawing, const std::string& title) {
    if (const auto settings = drawing.extra.extract(settings_member)) {
        if (auto rest = json::read<DocumentJson>(json::write(settings.mapped()))) {
            rest->drawing = drawing;
            if (auto tab = document_from_package({.document = std::move(*rest)}, title)) return std::move(*tab);
        }
    }
    return DocumentTab(DocumentState(std::move(drawing)), title);
}
