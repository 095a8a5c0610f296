#include <algorithm>
#include <numeric>

#include "json/json.h"

namespace json {
namespace {

// The members in the order of their names; those of one name stay in their order.
std::vector<std::size_t> sorted(const Object& object) {
    std::vector<std::size_t> order(object.members.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](std::size_t i) -> std::string_view { return object.members[i].first; });
    return order;
}

bool has_repeats(const Object& object) {
    const auto& members = object.members;
    for (std::size_t i = 1; i < members.size(); ++i)
        for (std::size_t j = 0; j != i; ++j)
            if (members[i].first == members[j].first) return true;
    return false;
}

}  // namespace

const Value* Object::find(std::string_view name) const {
    for (const auto& [key, value] : members)
        if (key == name) return &value;
    return nullptr;
}

void Object::set(std::string name, Value value) {
    for (auto& [key, old] : members)
        if (key == name) {
            old = std::move(value);
            return;
        }
    members.emplace_back(std::move(name), std::move(value));
}

void Object::drop_repeats() {
    if (members.size() <= 16 && !has_repeats(*this)) return;
    // Comparing each with each would take hours on a hostile file.
    const std::vector<std::size_t> order = sorted(*this);
    std::vector<bool> dropped(members.size());
    for (std::size_t i = order.size(); i-- > 1;) {
        auto& earlier = members[order[i - 1]];
        auto& later = members[order[i]];
        if (earlier.first != later.first) continue;
        earlier.second = std::move(later.second);
        dropped[order[i]] = true;
    }
    std::size_t at = 0;
    std::erase_if(members, [&](const auto&) { return dropped[at++]; });
}

bool Object::operator==(const Object& other) const {
    if (members.size() != other.members.size()) return false;
    const auto same_name = [](const auto& a, const auto& b) { return a.first == b.first; };
    if (std::ranges::equal(members, other.members, same_name)) return members == other.members;
    return std::ranges::equal(
        sorted(*this), sorted(other), [&](std::size_t a, std::size_t b) { return members[a] == other.members[b]; });
}

bool Value::operator==(const Value& other) const {
    return static_cast<const variant&>(*this) == static_cast<const variant&>(other);
}

std::string Error::text() const {
    return line ? message + " at line " + std::to_string(line) + " column " + std::to_string(column) : message;
}

Result<Value> parse(std::string_view text, const Form& form) {
    Reader in(text, form);
    Value value;
    if (in.value(value) && in.end()) return value;
    return std::unexpected(in.error());
}

std::string print(const Value& value, const Form& form) {
    std::string out;
    Writer(out, form).value(value);
    return out;
}

}  // namespace json
