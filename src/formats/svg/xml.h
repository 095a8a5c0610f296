// XML as a tree, with limits: hostile files end with an error before they take time or memory.
#pragma once

#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/result.h"

enum class XmlSpace : std::uint8_t { svg, xlink, editing, other };  // a name without a namespace counts as SVG

struct XmlAttribute {
    XmlSpace space = XmlSpace::svg;
    std::string_view name, value;
};

// Texts are elements without a name.
struct XmlElement {
    XmlSpace space = XmlSpace::svg;
    std::uint32_t number = 1;  // among its siblings, texts left out
    std::string_view name, text;
    std::span<const XmlAttribute> attributes;
    const XmlElement *parent = nullptr, *first_child = nullptr, *next = nullptr;
    const XmlElement* previous = nullptr;  // texts left out

    const std::string_view* find(std::string_view attribute) const;
    std::string_view operator[](std::string_view attribute) const;  // empty when it has none
    std::string_view href() const;
    bool is_layer() const;  // a group that drawing programs show as one

    struct Iterator {
        using value_type = XmlElement;
        using difference_type = std::ptrdiff_t;
        using reference = const XmlElement&;
        using pointer = const XmlElement*;
        using iterator_category = std::forward_iterator_tag;

        const XmlElement* at;
        const XmlElement& operator*() const { return *at; }
        Iterator& operator++() {
            at = at->next;
            return *this;
        }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {first_child}; }
    Iterator end() const { return {nullptr}; }
};

struct XmlTree {
    std::deque<XmlElement> elements;  // in the order of the file; the first is the root
    std::unordered_map<std::string_view, const XmlElement*> ids;

    const XmlElement& root() const { return elements.front(); }
    // Room that lives as long as the tree.
    std::string_view keep(std::string_view text);
    std::span<const XmlAttribute> keep(std::span<const XmlAttribute> attributes);

private:
    void* take(std::size_t size);

    std::vector<std::unique_ptr<char[]>> blocks_;
    std::size_t room_ = 0, next_block_ = 1 << 16;
    char* free_ = nullptr;
};

Result<std::unique_ptr<XmlTree>> parse_guarded_xml(std::string_view text);
