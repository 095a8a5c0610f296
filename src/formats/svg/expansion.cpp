#include "formats/svg/expansion.h"

#include <algorithm>
#include <optional>

#include "base/export_error.h"
#include "formats/svg/values.h"

namespace {

constexpr std::size_t most_nested_markers = 64;
constexpr int deepest = 512;

// How many markers each shape gets.
enum MarkerLevel : std::uint8_t { none, at_ends, at_vertices };

bool shows_none(std::string_view value) { return trimmed(value).starts_with("none"); }

// Whether a property's name ends here, and not that of a class or an element in a selector.
bool ends_property(std::string_view rest) {
    for (const std::string_view part : {"-start", "-mid", "-end"})
        if (rest.starts_with(part)) rest.remove_prefix(part.size());
    rest = trimmed(rest);
    return rest.starts_with(':') || rest.starts_with("/*");
}

MarkerLevel level_in_style(std::string_view text) {
    MarkerLevel most = none;
    for (std::size_t at = text.find("marker"); at != text.npos; at = text.find("marker", at + 1)) {
        const std::string_view rest = text.substr(at + 6);
        if (!ends_property(rest)) continue;
        const std::size_t colon = rest.find(':');
        if (colon < rest.find(';') && shows_none(rest.substr(colon + 1))) continue;
        most = std::max(most, rest.starts_with("-start") || rest.starts_with("-end") ? at_ends : at_vertices);
    }
    return most;
}

MarkerLevel marker_usage(const XmlElement& element) {
    MarkerLevel most = level_in_style(element["style"]);
    for (const XmlAttribute& attribute : element.attributes) {
        if (shows_none(attribute.value)) continue;
        if (attribute.name == "marker" || attribute.name == "marker-mid") most = at_vertices;
        if (attribute.name == "marker-start" || attribute.name == "marker-end") most = std::max(most, at_ends);
    }
    return most;
}

bool has_vertices(const XmlElement& element) {
    return element.name == "path" || element.name == "line" || element.name == "polyline" || element.name == "polygon";
}

// Written so that the compiler looks at many characters at once.
[[gnu::optimize("O3")]] std::uint64_t count_vertices(std::string_view numbers) {
    const auto is_part = [](char c) { return (c >= '0' && c <= '9') | (c == '.'); };
    if (numbers.empty()) return 0;
    std::uint32_t count = is_part(numbers[0]);
    for (std::size_t i = 1; i != numbers.size(); ++i) count += is_part(numbers[i]) & !is_part(numbers[i - 1]);
    return (std::uint64_t{count} + 1) / 2;
}

class Expansion {
public:
    Expansion(const XmlTree& tree, std::uint64_t most) : tree_(tree), most_(most) {
        for (const XmlElement& element : tree.elements) {
            if (element.name == "marker") markers_.push_back(&element);
            if (element.name == "style")
                for (const XmlElement& text : element) sheet_level_ = std::max(sheet_level_, level_in_style(text.text));
        }
    }

    Result<std::uint64_t> measure() {
        if (markers_.size() > most_nested_markers)
            for (const XmlElement* marker : markers_)
                if (holds_markers(*marker)) return fail(export_error::limit(ExportErrorLimit::references));
        const std::uint64_t size = size_of(tree_.root(), none, 0);
        if (failure_) return fail(export_error::limit(*failure_));
        return size;
    }

private:
    bool holds_markers(const XmlElement& element) const {
        return std::any_of(element.begin(), element.end(), [&](const XmlElement& child) {
            return marker_usage(child) || (sheet_level_ && has_vertices(child)) || holds_markers(child);
        });
    }

    // Elements and vertices, each time that they are drawn. 0 once the search has failed.
    std::uint64_t size_of(const XmlElement& element, MarkerLevel above, int depth) {
        if (failure_) return 0;
        if (depth > deepest) return fail_with(ExportErrorLimit::nesting);
        const MarkerLevel level = std::max({above, sheet_level_, marker_usage(element)});
        const bool is_marker = element.name == "marker";
        // Others are only reached from the element that holds them.
        const bool has_references = is_marker || element.find("id");
        if (has_references) {
            const auto [entry, is_new] = sizes_.try_emplace({&element, level}, 0);
            if (!is_new) return entry->second;  // 0 while it is being measured: a circle
        }
        open_markers_ += is_marker;

        const std::uint64_t vertices = count_vertices(element["d"]) + count_vertices(element["points"]);
        std::uint64_t size = vertices + 1;
        if (level && !markers_.empty() && has_vertices(element))
            size += (level == at_ends ? 2 : vertices + 2) * marker_size(depth);
        if (element.name == "image" && trimmed(element.href()).starts_with("data:")) size += element.href().size() / 16;
        if (element.name == "use" && element.href().starts_with('#'))
            if (const auto target = tree_.ids.find(element.href().substr(1)); target != tree_.ids.end())
                size += size_of(*target->second, level, depth + 1);
        for (const XmlAttribute& attribute : element.attributes)
            if (attribute.name == "mask" || attribute.name == "clip-path" || attribute.name == "style")
                size += size_of_masks(attribute.value, level, depth);
        for (const XmlElement& child : element) {
            if (size > most_ || failure_) break;
            if (!child.name.empty()) size += size_of(child, level, depth + 1);
        }
        if (size > most_) return fail_with(ExportErrorLimit::points);
        open_markers_ -= is_marker;
        if (has_references) sizes_[{&element, level}] = size;
        return size;
    }

    // Masks and clip paths are drawn anew for each object.
    std::uint64_t size_of_masks(std::string_view value, MarkerLevel level, int depth) {
        std::uint64_t size = 0;
        for (std::size_t at = value.find('#'); at != value.npos; at = value.find('#', at)) {
            ++at;
            const auto target = tree_.ids.find(value.substr(at, value.find_first_of(")'\"", at) - at));
            if (target != tree_.ids.end() && (target->second->name == "mask" || target->second->name == "clipPath"))
                size += size_of(*target->second, level, depth + 1);
        }
        return size;
    }

    std::uint64_t marker_size(int depth) {
        if (marker_size_) return *marker_size_;
        std::uint64_t most = 0;
        for (const XmlElement* marker : markers_) {
            MarkerLevel inherited = none;
            for (const XmlElement* above = marker->parent; above; above = above->parent)
                inherited = std::max(inherited, marker_usage(*above));
            most = std::max(most, size_of(*marker, inherited, depth + 1));
        }
        if (open_markers_ == 0) marker_size_ = most;
        return most;
    }

    std::uint64_t fail_with(ExportErrorLimit limit) {
        if (!failure_) failure_ = limit;
        return 0;
    }

    struct Key {
        const XmlElement* element;
        MarkerLevel level;
        bool operator==(const Key&) const = default;
    };
    struct Hash {
        std::size_t operator()(const Key& key) const { return std::hash<const void*>()(key.element) * 4 + key.level; }
    };

    const XmlTree& tree_;
    std::uint64_t most_;
    std::vector<const XmlElement*> markers_;
    MarkerLevel sheet_level_ = none;
    std::unordered_map<Key, std::uint64_t, Hash> sizes_;
    std::optional<std::uint64_t> marker_size_;
    int open_markers_ = 0;
    std::optional<ExportErrorLimit> failure_;
};

}  // namespace

Result<std::uint64_t> measure_svg_expansion(const XmlTree& tree, std::uint64_t most) {
    return Expansion(tree, most).measure();
}
