/*
 * Reads SVG text into an XmlTree in one pass, with limits on what the input can make it spend.
 * parse_guarded_xml scans the entity declarations, adds a missing xlink declaration and hands the
 * text to an XmlBuilder, whose expat callbacks link elements through a stack of open ones. Names,
 * attributes and kept texts are copied into blocks that the tree owns, so the result outlives both
 * the input and the builder. A callback cannot return an error, so it records the limit in
 * stopped_by_ and parse reports it once XML_Parse returns.
 */
#include "formats/svg/xml.h"

#include <expat.h>

#include <algorithm>
#include <cstring>
#include <optional>
#include <unordered_set>
#include <utility>

#include "base/export_error.h"
#include "base/large_pages.h"

namespace {

constexpr std::size_t deepest = 256, most_entities = 256;
constexpr std::size_t most_expanded = 8 << 20;
constexpr char separator = '\n';  // between a namespace and a name

Error invalid(std::string_view message) { return export_error::invalid("SVG", message); }

// Looks at all entity declarations before anything is expanded: they may stand for plain text alone, and not for much.
Result<void> check_entities(std::string_view text) {
    constexpr std::string_view declaration = "<!ENTITY";
    std::size_t count = 0, longest = 0;
    for (std::size_t at = text.find(declaration); at != text.npos; at = text.find(declaration, at)) {
        if (count == most_entities) return fail(export_error::limit(ExportErrorLimit::entity_declarations));
        const std::size_t start = std::min(text.find_first_not_of(" \t\r\n", at + declaration.size()), text.size());
        if (text.substr(start).starts_with('%')) return fail(invalid("parameter entities are not supported"));
        const std::size_t quote = text.find_first_of("\"'", start), end = std::min(text.find('>', start), text.size());
        const std::string_view name = text.substr(start, std::min(quote, end) - start);
        if (quote >= end || name.contains("SYSTEM") || name.contains("PUBLIC"))
            return fail(invalid("external entities are not supported"));
        const std::size_t close = text.find(text[quote], quote + 1);
        if (close == text.npos) return fail(invalid("unterminated entity"));
        const std::string_view value = text.substr(quote + 1, close - quote - 1);
        // Without references inside values, one entity cannot expand through another, so an '&' in
        // the document yields at most one value.
        if (value.find_first_of("&%") != value.npos)
            return fail(export_error::limit(ExportErrorLimit::entity_expansion));
        longest = std::max(longest, value.size());
        ++count;
        // Resumes at the closing quote, so that what a value contains is not read as another
        // declaration.
        at = close;
    }
    // The worst case is that each '&' stands for the longest value. Dividing the limit instead of
    // multiplying the counts avoids overflow: a longest value of 1024 bytes allows 8388608 / 1024
    // = 8192 ampersands. The first test keeps the division from meeting a zero.
    if (longest && static_cast<std::size_t>(std::ranges::count(text, '&')) > most_expanded / longest)
        return fail(export_error::limit(ExportErrorLimit::entity_expansion));
    return {};
}

class XmlBuilder {
public:
    explicit XmlBuilder(std::size_t text_size)
        : tree_(std::make_unique<XmlTree>()),
          parser_(XML_ParserCreateNS("UTF-8", separator)),
          most_nodes_(2'000'000 + text_size / 50) {
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(
            parser_,
            [](void* self, const char* name, const char** attributes) {
                static_cast<XmlBuilder*>(self)->open(name, attributes);
            },
            [](void* self, const char*) { static_cast<XmlBuilder*>(self)->close(); });
        XML_SetCharacterDataHandler(parser_, [](void* self, const char* text, int size) {
            static_cast<XmlBuilder*>(self)->add_text({text, static_cast<std::size_t>(size)});
        });
    }
    ~XmlBuilder() { XML_ParserFree(parser_); }
    XmlBuilder(const XmlBuilder&) = delete;

    Result<std::unique_ptr<XmlTree>> parse(std::string_view text) {
        // In pieces, as the parser copies what it is given. A long token that is not complete doubles the next piece.
        constexpr std::size_t usual_piece = 1 << 18;
        XML_Status status = XML_STATUS_OK;
        std::size_t at = 0;
        do {
            // The byte index is negative before the first piece, hence the max. at - used is what
            // the parser still holds of an unfinished token. For a long token that begins at 0,
            // the pieces are 262144, 262144 and 524288 bytes, so the repeated scans of it stay in
            // proportion to its length.
            const auto used = static_cast<std::size_t>(std::max<XML_Index>(XML_GetCurrentByteIndex(parser_), 0));
            const std::size_t size = std::min(std::max(usual_piece, at - used), text.size() - at);
            at += size;
            status = XML_Parse(parser_, text.data() + at - size, static_cast<int>(size), at == text.size());
        } while (status == XML_STATUS_OK && at != text.size());
        // Comes first because XML_StopParser also makes XML_Parse report an error, which would
        // hide the limit behind a general message.
        if (stopped_by_) return fail(export_error::limit(*stopped_by_));
        if (status == XML_STATUS_ERROR) {
            const XML_Error error = XML_GetErrorCode(parser_);
            if (error == XML_ERROR_RECURSIVE_ENTITY_REF || error == XML_ERROR_AMPLIFICATION_LIMIT_BREACH)
                return fail(export_error::limit(ExportErrorLimit::entity_expansion));
            return fail(invalid(XML_ErrorString(error)));
        }
        return std::move(tree_);
    }

private:
    // An element whose end tag has not come yet. Texts and elements share one chain through
    // last_child, while last_element skips texts and serves previous and number.
    struct Open {
        XmlElement* element;
        XmlElement* last_child = nullptr;  // a text or an element
        const XmlElement* last_element = nullptr;
        bool keeps_text = false;
        std::string text;
    };

    void stop(ExportErrorLimit limit) {
        stopped_by_ = limit;
        XML_StopParser(parser_, XML_FALSE);
    }
    // Counts elements and runs of text alike, dropped text included, and stays false once a limit
    // has stopped the parser.
    bool count_node() {
        if (++nodes_ > most_nodes_) stop(ExportErrorLimit::elements);
        return !stopped_by_;
    }

    // expat gives a namespaced name as URI, separator and local name, without the prefix. When
    // there is no separator, space keeps the default of its owner, which is svg.
    std::string_view split(const char* name, XmlSpace& space) {
        const char* local = std::strchr(name, separator);
        if (!local) return known(name);
        const std::string_view uri(name, local - name);
        space = XmlSpace::other;
        if (uri == "http://www.w3.org/2000/svg") space = XmlSpace::svg;
        if (uri == "http://www.w3.org/1999/xlink") space = XmlSpace::xlink;
        if (uri == "urn:x-vector-suite:editing:1") space = XmlSpace::editing;
        return known(local + 1);
    }

    // Few names serve all elements.
    std::string_view known(std::string_view name) {
        // Looks up with the parser's short-lived string but inserts the tree's copy, so the views
        // in the set stay valid and a repeated name takes no more room.
        const auto found = names_.find(name);
        return found != names_.end() ? *found : *names_.insert(tree_->keep(name)).first;
    }

    XmlElement& add_child() {
        // A deque does not move its elements when it grows at the end, so pointers between them
        // hold.
        XmlElement& child = tree_->elements.emplace_back();
        if (open_.empty()) return child;
        Open& parent = open_.back();
        child.parent = parent.element;
        if (parent.last_child)
            parent.last_child->next = &child;
        else
            parent.element->first_child = &child;
        parent.last_child = &child;
        return child;
    }

    void open(const char* name, const char** attributes) {
        // Text read so far belongs before this element, so it must become a child first.
        end_text();
        if (!count_node()) return;
        if (open_.size() >= deepest) return stop(ExportErrorLimit::nesting);
        XmlElement& element = add_child();
        element.name = split(name, element.space);
        if (!open_.empty()) {
            // Gives the element before this one and notes this one for the next. For the children
            // a, text, b, the last gets a as previous and 2 as number.
            element.previous = std::exchange(open_.back().last_element, &element);
            if (element.previous) element.number = element.previous->number + 1;
        }
        attributes_.clear();
        for (; attributes[0]; attributes += 2) {
            XmlAttribute& attribute = attributes_.emplace_back();
            attribute.name = split(attributes[0], attribute.space);
            attribute.value = tree_->keep(attributes[1]);
            // emplace leaves an existing entry alone, so the first of several elements with the
            // same id wins.
            if (attribute.name == "id") tree_->ids.emplace(attribute.value, &element);
        }
        element.attributes = tree_->keep(attributes_);
        // Most text is the space between elements.
        const bool keeps =
            (!open_.empty() && open_.back().keeps_text) || element.name == "text" || element.name == "foreignObject" ||
            element.name == "style" || element.space == XmlSpace::editing;
        open_.push_back({.element = &element, .keeps_text = keeps});
    }
    void close() {
        end_text();
        open_.pop_back();
    }
    void add_text(std::string_view text) {
        // expat may give one run of text in several calls, and in_text_ makes them count as one
        // node. A comment in between has no handler here and does not end the run.
        if (!in_text_ && !count_node()) return;
        in_text_ = true;
        if (open_.back().keeps_text) open_.back().text += text;
    }
    void end_text() {
        in_text_ = false;
        if (open_.empty() || open_.back().text.empty()) return;
        add_child().text = tree_->keep(open_.back().text);
        open_.back().text.clear();
    }

    std::unique_ptr<XmlTree> tree_;
    XML_Parser parser_;
    std::vector<Open> open_;
    std::vector<XmlAttribute> attributes_;  // of the element being read
    std::unordered_set<std::string_view> names_;
    const std::size_t most_nodes_;
    std::size_t nodes_ = 0;
    bool in_text_ = false;
    std::optional<ExportErrorLimit> stopped_by_;
};

}  // namespace

const std::string_view* XmlElement::find(std::string_view attribute) const {
    for (const XmlAttribute& each : attributes)
        if (each.name == attribute && each.space == XmlSpace::svg) return &each.value;
    return nullptr;
}

std::string_view XmlElement::operator[](std::string_view attribute) const {
    const std::string_view* value = find(attribute);
    return value ? *value : std::string_view();
}

std::string_view XmlElement::href() const {
    if (const std::string_view* own = find("href")) return *own;
    for (const XmlAttribute& each : attributes)
        if (each.name == "href" && each.space == XmlSpace::xlink) return each.value;
    return {};
}

bool XmlElement::is_layer() const {
    return std::ranges::any_of(
        attributes, [](const XmlAttribute& each) { return each.name == "groupmode" && each.value == "layer"; });
}

void* XmlTree::take(std::size_t size) {
    constexpr std::size_t largest_block = 4 << 20, step = alignof(XmlAttribute);
    // Texts and attributes share the blocks, so sizes are rounded up to keep the next start
    // aligned: with a step of 8, 13 bytes take 16.
    size = (size + step - 1) / step * step;
    // The rest of the old block goes unused, but the block stays, as earlier views point into it.
    // Blocks double from 64 KiB up to 4 MiB, and a request larger than the next block gets one of
    // its own size. A size of 0 fits even before the first block.
    if (size > room_) {
        room_ = std::max(next_block_, size);
        next_block_ = std::min(2 * next_block_, largest_block);
        free_ = blocks_.emplace_back(std::make_unique_for_overwrite<char[]>(room_)).get();
        prefer_large_pages(free_, room_);
    }
    room_ -= size;
    return std::exchange(free_, free_ + size);
}

std::string_view XmlTree::keep(std::string_view text) {
    char* const kept = static_cast<char*>(take(text.size()));
    std::copy(text.begin(), text.end(), kept);
    return {kept, text.size()};
}

std::span<const XmlAttribute> XmlTree::keep(std::span<const XmlAttribute> attributes) {
    auto* const kept = static_cast<XmlAttribute*>(take(attributes.size_bytes()));
    std::uninitialized_copy(attributes.begin(), attributes.end(), kept);
    return {kept, attributes.size()};
}

Result<std::unique_ptr<XmlTree>> parse_guarded_xml(std::string_view text) {
    if (const auto fine = check_entities(text); !fine) return fail(fine.error());
    // Browsers copy drawings out of a page without the names that the page needs none of.
    const std::size_t root = text.find("<svg");
    // The joined text holds xmlns:xlink, so the second call passes this branch by. The temporary
    // string lives until that call returns, which is enough because the tree keeps copies.
    if (root != text.npos && text.contains(" xlink:") && !text.contains("xmlns:xlink"))
        return parse_guarded_xml(std::string(text.substr(0, root + 4)) +
                                 R"( xmlns:xlink="http://www.w3.org/1999/xlink")" + std::string(text.substr(root + 4)));
    return XmlBuilder(text.size()).parse(text);
}
