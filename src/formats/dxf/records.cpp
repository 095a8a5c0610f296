#include "formats/dxf/records.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace {

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view white = " \t\r\n\v\f";
    const std::size_t start = text.find_first_not_of(white);
    return start == text.npos ? std::string_view() : text.substr(start, text.find_last_not_of(white) - start + 1);
}

template <class T>
std::optional<T> whole_number(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    T value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

}  // namespace

std::optional<long long> dxf_integer(std::string_view text) { return whole_number<long long>(text); }

std::optional<double> dxf_number(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (text.empty() || error != std::errc() || end != text.data() + text.size() || !std::isfinite(value)) return {};
    return value;
}

std::optional<std::string_view> DxfRecord::text(int code) const {
    const auto found = std::ranges::find(groups, code, &Group::code);
    return found == groups.end() ? std::nullopt : std::optional(found->value);
}
std::optional<long long> DxfRecord::integer(int code) const {
    const auto value = text(code);
    return value ? dxf_integer(*value) : std::nullopt;
}
double DxfRecord::number(int code, double otherwise) const {
    const auto value = text(code);
    return value ? dxf_number(*value).value_or(otherwise) : otherwise;
}
std::vector<double> DxfRecord::numbers(int code) const {
    std::vector<double> all;
    for (const Group& group : groups)
        if (group.code == code)
            if (const auto value = dxf_number(group.value)) all.push_back(*value);
    return all;
}
std::vector<Point> DxfRecord::points(int x_code, int y_code) const {
    std::vector<Point> all;
    std::optional<double> x;
    for (const Group& group : groups) {
        if (group.code != x_code && group.code != y_code) continue;
        const auto value = dxf_number(group.value);
        if (!value) continue;
        if (group.code == x_code)
            x = value;
        else if (x)
            all.push_back({*std::exchange(x, std::nullopt), *value});
    }
    return all;
}

DxfRecords::DxfRecords(std::string_view text) : text_(text) {
    DxfRecord before_all;
    read_groups(before_all);
}

bool DxfRecords::read(DxfRecord& record) {
    if (!next_) return false;
    record.type = *std::exchange(next_, std::nullopt);
    record.groups.clear();
    if (record.type != "EOF") read_groups(record);
    return true;
}

// Up to the one that begins the next record.
void DxfRecords::read_groups(DxfRecord& record) {
    constexpr int embedded = 101;  // a text follows that says the same again, with other meanings of its codes
    bool is_repeated = false;
    while (!next_ && at_ < text_.size()) {
        const std::size_t code_end = text_.find('\n', at_);
        if (code_end == text_.npos) return;
        const auto code = whole_number<int>(trimmed(text_.substr(at_, code_end - at_)));
        if (!code) {
            is_damaged_ = true;
            return;
        }
        const std::size_t value_end = std::min(text_.find('\n', code_end + 1), text_.size());
        const std::string_view value = trimmed(text_.substr(code_end + 1, value_end - code_end - 1));
        at_ = value_end + 1;
        is_repeated |= *code == embedded;
        if (*code == 0)
            next_ = value;
        else if (!is_repeated)
            record.groups.push_back({*code, value});
    }
}
