#include "document/text/text_styles.h"

#include <algorithm>

#include "base/texts.h"
#include "document/selection.h"
#include "document/text/text_edit.h"
#include "document/tree.h"

namespace {

TextStyle named(const char* id, Tr name, const char* face, double size, double space_after, bool is_paragraph) {
    return {
        .id = id,
        .name = std::string(name.text()),
        .is_paragraph = is_paragraph,
        .chars = {.family = "Inter", .face = face, .size = size},
        .paragraph = {.space_after = space_after},
    };
}

void follow(CharStyle& chars, const TextStyle& style) {
    chars = style.chars;
    chars.named = style.id;
}

}  // namespace

std::vector<TextStyle> builtin_text_styles(std::span<const TextStyle> own) {
    std::vector<TextStyle> styles(own.begin(), own.end());
    for (const TextStyle& style : std::initializer_list<TextStyle>{
             named("title", tr("Title", "text style"), "Bold", 40, 12, true),
             named("heading", tr("Heading", "text style"), "Bold", 22, 6, true),
             named("body", tr("Body text", "text style"), "", 12, 6, true),
             named("caption", tr("Caption", "text style"), "Italic", 9, 0, true),
             named("emphasis", tr("Emphasis", "text style"), "Bold", 12, 0, false),
         })
        if (std::ranges::find(own, style.id, &TextStyle::id) == own.end()) styles.push_back(style);
    return styles;
}

std::optional<TextStyle> find_text_style(std::span<const TextStyle> own, std::string_view id) {
    std::vector<TextStyle> styles = builtin_text_styles(own);
    auto found = std::ranges::find(styles, id, &TextStyle::id);
    return found == styles.end() ? std::nullopt : std::optional(std::move(*found));
}

void add_text_style(DocumentState& state, TextStyle style) {
    constexpr std::size_t most = 1000;
    const std::vector<TextStyle>& styles = *state.text_styles;
    if (styles.size() >= most || std::ranges::find(styles, style.id, &TextStyle::id) != styles.end()) return;
    state.text_styles.edit().push_back(std::move(style));
}

void apply_paragraph_style(std::span<Paragraph> paragraphs, const TextStyle& style,
                           std::span<const TextStyle> character_styles) {
    for (Paragraph& paragraph : paragraphs) {
        paragraph.style = style.paragraph;
        paragraph.style.named = style.id;
        for (TextRun& run : paragraph.runs) {
            auto own = std::ranges::find(character_styles, run.style.named, &TextStyle::id);
            if (own != character_styles.end()) {
                follow(run.style, *own);
            } else {
                run.style = style.chars;
                run.style.named.reset();
            }
        }
    }
}

void apply_text_style(DocumentState& state, std::span<const Id> selection, const std::optional<EditedRange>& edited,
                      std::string_view id) {
    std::optional<TextStyle> style = find_text_style(*state.text_styles, id);
    if (!style) return;
    add_text_style(state, *style);
    std::vector<TextStyle> character_styles = builtin_text_styles(*state.text_styles);
    std::erase_if(character_styles, &TextStyle::is_paragraph);

    std::vector<Id> ids = edited ? std::vector{edited->text} : top_level_selection(state.drawing, selection);
    for (Node* node : edit_nodes(state.drawing, ids)) {
        auto* text = std::get_if<TextObject>(&node->kind);
        if (!text) continue;
        std::span<Paragraph> paragraphs = text->paragraphs;
        if (style->is_paragraph && edited) {
            std::size_t first = position_of_offset(*text, std::min(edited->start, edited->end)).paragraph;
            std::size_t last = position_of_offset(*text, std::max(edited->start, edited->end)).paragraph;
            paragraphs = paragraphs.subspan(first, paragraphs.empty() ? 0 : last + 1 - first);
        }
        if (style->is_paragraph) {
            apply_paragraph_style(paragraphs, *style, character_styles);
        } else if (edited && edited->start != edited->end) {
            edit_runs_in_range(*text, edited->start, edited->end, [&](CharStyle& chars) { follow(chars, *style); });
        } else {
            for (Paragraph& paragraph : paragraphs)
                for (TextRun& run : paragraph.runs) follow(run.style, *style);
        }
    }
}
