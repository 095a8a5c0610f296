// A list of shared values in blocks: an edit copies one block and the list of blocks, never all items.
#pragma once

#include <algorithm>
#include <cassert>
#include <iterator>
#include <optional>
#include <vector>

#include "document/shared.h"

template <class T>
class List {
public:
    using Item = Shared<T>;
    using Block = std::vector<Item>;
    using value_type = Item;
    static constexpr std::size_t full_block = 256;

    struct Place {
        std::size_t block = 0, within = 0;

        auto operator<=>(const Place&) const = default;
    };

    List() = default;
    List(std::initializer_list<T> values) {
        for (const T& value : values) push_back(value);
    }

    std::size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    const Item& operator[](std::size_t at) const { return (*this)[place(at)]; }
    const Item& operator[](Place at) const { return (*blocks_[at.block])[at.within]; }
    const Item& front() const { return blocks_.front()->front(); }
    const Item& back() const { return blocks_.back()->back(); }
    Item& edit(std::size_t at) { return edit(place(at)); }
    Item& edit(Place at) { return blocks_[at.block].edit()[at.within]; }

    template <class Edit>
    void edit_each(Edit edit) {
        for (Shared<Block>& block : blocks_)
            for (Item& item : block.edit()) edit(item.edit());
    }

    void insert(std::size_t at, Item item) {
        if (blocks_.empty()) blocks_.push_back(Block{});
        auto [number, within] = at == size_ ? Place{blocks_.size() - 1, blocks_.back()->size()} : place(at);
        Block& block = blocks_[number].edit();
        block.insert(block.begin() + within, std::move(item));
        ++size_;
        if (block.size() <= full_block) return;
        std::size_t keep = within + 1 == block.size() ? full_block : full_block / 2;  // appending fills blocks
        Block rest(block.begin() + keep, block.end());
        block.erase(block.begin() + keep, block.end());
        blocks_.insert(blocks_.begin() + number + 1, std::move(rest));
    }
    void push_back(Item item) { insert(size_, std::move(item)); }
    Item take(std::size_t at) { return take(place(at)); }
    Item take(Place at) {
        Block& block = blocks_[at.block].edit();
        Item item = std::move(block[at.within]);
        block.erase(block.begin() + at.within);
        --size_;
        if (block.empty()) blocks_.erase(blocks_.begin() + at.block);
        return item;
    }
    void clear() { *this = {}; }

    struct iterator {
        using value_type = Item;
        using difference_type = std::ptrdiff_t;
        using reference = const Item&;
        using pointer = const Item*;
        using iterator_category = std::forward_iterator_tag;

        const List* list = nullptr;
        Place place;

        const Item& operator*() const { return (*list)[place]; }
        const Item* operator->() const { return &**this; }
        iterator& operator++() {
            if (++place.within == list->blocks_[place.block]->size()) place = {place.block + 1, 0};
            return *this;
        }
        iterator operator++(int) {
            iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const iterator& other) const { return place == other.place; }
    };
    iterator begin() const { return {this, {0, 0}}; }
    iterator end() const { return {this, {blocks_.size(), 0}}; }

    bool operator==(const List& other) const {
        if (size_ != other.size_) return false;
        // The usual case: the same blocks, but for an edited one.
        bool aligned = std::equal(blocks_.begin(), blocks_.end(), other.blocks_.begin(), other.blocks_.end(),
                                  [](auto& a, auto& b) { return a.same(b) || a->size() == b->size(); });
        return aligned ? blocks_ == other.blocks_ : std::equal(begin(), end(), other.begin());
    }

    const std::vector<Shared<Block>>& blocks() const { return blocks_; }

    std::size_t index_of(Place place) const {
        std::size_t index = place.within;
        for (std::size_t block = 0; block != place.block; ++block) index += blocks_[block]->size();
        return index;
    }
    // Where this very value stands. Looks first where it was last seen, then around there.
    std::optional<Place> find(const T* value, Place last) const {
        const std::size_t count = blocks_.size(), near = std::min(last.block, count);
        const auto is_at = [&](std::size_t block, std::size_t within) { return &*(*blocks_[block])[within] == value; };
        if (near != count && last.within < blocks_[near]->size() && is_at(near, last.within)) return last;
        for (std::size_t step = 0; step <= std::max(near, count - near); ++step)
            for (std::size_t block : {near + step, near - step})
                for (std::size_t within = 0; block < count && within != blocks_[block]->size(); ++within)
                    if (is_at(block, within)) return Place{block, within};
        return {};
    }

private:
    Place place(std::size_t at) const {
        assert(at < size_);
        std::size_t block = 0;
        while (at >= blocks_[block]->size()) at -= blocks_[block++]->size();
        return {block, at};
    }

    std::vector<Shared<Block>> blocks_;
    std::size_t size_ = 0;
};

template <class T>
bool read(json::Reader& in, List<T>& list) {
    list.clear();
    if (!in.open('[', "a sequence")) return false;
    for (bool first = true; in.next(']', first);) {
        Shared<T> item;
        if (!read(in, item)) return false;
        list.push_back(std::move(item));
    }
    return !in.failed();
}
template <class T>
void write(json::Writer& out, const List<T>& list) {
    json::write_list(out, list);
}
