#include "base/texts.h"

#include <atomic>

namespace {
std::atomic<Language> current{Language::en};
}

void set_language(Language language) { current = language; }
Language language() { return current; }

std::string_view Tr::text() const { return english; }

std::string tr_count(const char* one, const char* other, std::uint32_t n) {
    return fill(n == 1 ? one : other, {{"n", std::to_string(n)}});
}

std::string fill(std::string_view text, std::initializer_list<std::pair<std::string_view, std::string_view>> values) {
    std::string filled;
    while (!text.empty()) {
        const std::size_t open = text.find('{');
        const std::size_t close = text.find('}', open);
        filled += text.substr(0, open);
        if (close == text.npos) return open == text.npos ? filled : filled.append(text.substr(open));
        const std::string_view name = text.substr(open + 1, close - open - 1);
        std::string_view value = text.substr(open, close - open + 1);
        for (const auto& [key, with] : values)
            if (key == name) value = with;
        filled += value;
        text.remove_prefix(close + 1);
    }
    return filled;
}
