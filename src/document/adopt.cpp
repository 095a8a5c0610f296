#include "document/adopt.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <unordered_map>

#include "base/parallel.h"
#include "document/references.h"
#include "document/text/text_styles.h"
#include "document/tree.h"

namespace {

class Adoption {
public:
    Adoption(DocumentState& state, const DocumentState& source)
        : state_(state),
          symbols_(state.drawing.symbols, source.drawing.symbols),
          patterns_(state.drawing.patterns, source.drawing.patterns),
          their_text_styles_(*source.text_styles) {}

    void adopt(Nodes& nodes) {
        relink(nodes);
        // What they refer to may refer to more.
        while (symbols_.adopt_next([&](Nodes& inside) { relink(inside); }) ||
               patterns_.adopt_next([&](Nodes& inside) { relink(inside); })) {
        }
    }

private:
    // Symbols, or patterns.
    template <class Definition>
    class Definitions {
    public:
        Definitions(List<Definition>& own, const List<Definition>& theirs) : own_(own), free_id_(free_id(own)) {
            for (const Shared<Definition>& each : theirs) theirs_.emplace(each->id, &*each);
        }
        bool none() const { return theirs_.empty(); }
        void relink(Id& id) {
            const auto found = theirs_.find(id);
            if (found == theirs_.end()) return;
            const auto [renamed, is_new] = new_ids_.emplace(id, free_id_);
            if (is_new) {
                Definition definition = *found->second;
                if (const auto same = own_id(definition)) {
                    renamed->second = *same;
                } else {
                    definition.id = free_id_++;
                    waiting_.push_back(std::move(definition));
                }
            }
            id = renamed->second;
        }
        template <class Relink>
        bool adopt_next(Relink relink) {
            if (waiting_.empty()) return false;
            Definition definition = std::move(waiting_.front());
            waiting_.pop_front();
            relink(definition.children);
            own_.push_back(std::move(definition));
            return true;
        }

    private:
        // Of one that the document has already, as when its own objects are pasted.
        std::optional<Id> own_id(Definition definition) const {
            for (const Shared<Definition>& own : own_) {
                definition.id = own->id;
                if (definition == *own) return own->id;
            }
            return {};
        }

        List<Definition>& own_;
        std::unordered_map<Id, const Definition*> theirs_;
        std::unordered_map<Id, Id> new_ids_;
        std::deque<Definition> waiting_;
        Id free_id_;
    };

    void relink(Nodes& nodes) {
        if (symbols_.none() && patterns_.none() && their_text_styles_.empty()) return;
        // Few objects have references, but all are looked at.
        std::vector<std::vector<Nodes::Place>> found(nodes.blocks().size());
        for_each_in_parallel(found.size(), [&](std::size_t number) {
            const Nodes::Block& block = *nodes.blocks()[number];
            for (std::size_t i = 0; i != block.size(); ++i)
                if (has_references(*block[i])) found[number].push_back({number, i});
        });
        for (const std::vector<Nodes::Place>& places : found)
            for (const Nodes::Place place : places)
                edit_all(nodes.edit(place).edit(), [&](Node& inner) { relink(inner); });
    }
    static bool has_references(const Node& node) {
        bool found = false;
        const auto find = [&](const auto&) { found = true; };
        visit_all(node, [&](const Node& inner) {
            visit_references(inner, find, find);
            visit_text_styles(inner, find);
        });
        return found;
    }
    void relink(Node& node) {
        visit_references(
            node, [&](Id& symbol) { symbols_.relink(symbol); }, [&](Id& pattern) { patterns_.relink(pattern); });
        visit_text_styles(node, [&](std::optional<std::string>& named) { relink(named); });
    }

    template <class SomeNode, class OnStyle>
    static void visit_text_styles(SomeNode& node, OnStyle on_style) {
        auto* text = std::get_if<TextObject>(&node.kind);
        if (!text) return;
        for (auto& paragraph : text->paragraphs) {
            if (paragraph.style.named) on_style(paragraph.style.named);
            for (auto& run : paragraph.runs)
                if (run.style.named) on_style(run.style.named);
        }
    }
    void relink(std::optional<std::string>& text_style) {
        const auto theirs = std::ranges::find(their_text_styles_, *text_style, &TextStyle::id);
        if (theirs == their_text_styles_.end()) return;
        const auto [renamed, is_new] = text_styles_.try_emplace(*text_style);
        if (is_new) renamed->second = adopt_text_style(state_, *theirs);
        text_style = renamed->second;
    }

    DocumentState& state_;
    Definitions<Symbol> symbols_;
    Definitions<PatternDef> patterns_;
    const std::vector<TextStyle>& their_text_styles_;
    std::map<std::string, std::optional<std::string>> text_styles_;
};

}  // namespace

Nodes adopt_nodes(DocumentState& state, const DocumentState& source, Nodes nodes) {
    Adoption(state, source).adopt(nodes);
    const Assets& assets = *source.drawing.assets;
    if (!assets.empty()) state.drawing.assets.edit().insert(assets.begin(), assets.end());
    return nodes;
}
