#include "base/texts.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <mutex>
#include <unordered_map>

// The catalogues: gettext's .mo files, which the build puts into the program.
#define CATALOGUE(code)                                                                         \
    asm(".section .rodata\n.balign 8\nmo_" #code ": .incbin \"" #code ".mo\"\n.byte 0\n.text"); \
    extern "C" const char mo_##code[];
CATALOGUE(de)
CATALOGUE(fr)
CATALOGUE(es)
CATALOGUE(hu)
CATALOGUE(sk)
CATALOGUE(ro)

namespace {

using Catalogue = std::unordered_map<std::string_view, std::string_view>;

Catalogue read_catalogue(const char* mo) {
    Catalogue texts;
    if (!mo) return texts;
    const auto number = [mo](std::size_t at) {
        std::uint32_t value;
        std::memcpy(&value, mo + at, sizeof value);
        return value;
    };
    const auto text = [&](std::size_t at) { return std::string_view(mo + number(at + 4), number(at)); };
    const std::uint32_t count = number(8), originals = number(12), translations = number(16);
    texts.reserve(count);
    for (std::uint32_t i = 1; i < count; ++i)  // the first one is about the file
        texts.emplace(text(originals + 8 * i), text(translations + 8 * i));
    return texts;
}

const Catalogue& catalogue(Language language) {
    static constexpr std::array<const char*, 7> files = {nullptr, mo_de, mo_fr, mo_es, mo_hu, mo_sk, mo_ro};
    static std::array<std::once_flag, files.size()> once;
    static std::array<Catalogue, files.size()> catalogues;
    const auto i = static_cast<std::size_t>(language);
    std::call_once(once[i], [i] { catalogues[i] = read_catalogue(files[i]); });
    return catalogues[i];
}

std::atomic<Language> current{Language::en};

// Which of its forms a language uses for a number, in the order of its catalogue's header.
std::size_t plural_form(Language language, std::uint32_t n) {
    switch (language) {
        case Language::fr: return n > 1;
        case Language::sk:
            if (n == 1) return 0;
            return n >= 2 && n <= 4 ? 1 : 2;
        case Language::ro:
            if (n == 1) return 0;
            return n == 0 || (n % 100 >= 1 && n % 100 <= 19) ? 1 : 2;
        case Language::en:
        case Language::de:
        case Language::es:
        case Language::hu: return n != 1;
    }
    return 0;
}

}  // namespace

void set_language(Language language) {
    catalogue(language);  // read now rather than in the first frame
    current = language;
}
Language language() { return current; }

Language spoken_language(std::span<const std::string> preferred) {
    static constexpr std::string_view codes[] = {"en", "de", "fr", "es", "hu", "sk", "ro"};
    for (const std::string& tag : preferred) {
        std::string code = tag.substr(0, tag.find_first_of("-_.@"));
        for (char& c : code)
            if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
        const auto found = std::ranges::find(codes, code);
        if (found != std::end(codes)) return static_cast<Language>(found - codes);
    }
    return Language::en;
}

std::string_view Tr::text() const {
    const Catalogue& texts = catalogue(current);
    if (texts.empty()) return english;
    const auto found = *context ? texts.find(std::string(context) + '\4' + english) : texts.find(english);
    return found == texts.end() ? std::string_view(english) : found->second;
}

std::string tr_count(const char* one, const char* other, std::uint32_t n) {
    const Language language = current;
    const Catalogue& texts = catalogue(language);
    std::string_view text = plural_form(Language::en, n) ? other : one;
    if (const auto found = texts.find(std::string(one) + '\0' + other); found != texts.end()) {
        text = found->second;
        for (std::size_t skip = plural_form(language, n); skip; --skip) text.remove_prefix(text.find('\0') + 1);
        text = text.substr(0, text.find('\0'));
    }
    return fill(text, {{"n", std::to_string(n)}});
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
