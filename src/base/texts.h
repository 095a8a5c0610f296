// What the program says, in the language of the person drawing.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

enum class Language : std::uint8_t { en, de, fr, es, hu, sk, ro };

void set_language(Language language);  // shows at the next frame
Language language();

// The first language that the program speaks among those preferred, such as "de-AT" or "sk_SK"; else English.
Language spoken_language(std::span<const std::string> preferred);

// An English text that stands for its translation. A constant, so tables can hold it.
struct Tr {
    const char* english = "";
    const char* context = "";

    std::string_view text() const;  // in the current language; lives forever
    operator std::string_view() const { return text(); }
};
constexpr Tr tr(const char* english, const char* context = "") { return {english, context}; }

// "{n} step", "{n} steps": up to three forms, as the language wants them.
std::string tr_count(const char* one, const char* other, std::uint32_t n);

// Puts values in the place of their names in braces.
std::string fill(std::string_view text, std::initializer_list<std::pair<std::string_view, std::string_view>> values);

// A text to show: one of the program's own, translated whenever it is shown, or somebody's words.
class Text {
public:
    Text() = default;
    Text(Tr own) : words_(own) {}
    Text(std::string words) : words_(std::move(words)) {}
    Text(std::string_view words) : words_(std::string(words)) {}
    Text(const char* words) : words_(std::string(words)) {}

    std::string_view shown() const {
        if (const Tr* own = std::get_if<Tr>(&words_)) return own->text();
        return std::get<std::string>(words_);
    }
    operator std::string_view() const { return shown(); }
    std::string_view english() const {  // the same in every language, as ids are
        if (const Tr* own = std::get_if<Tr>(&words_)) return own->english;
        return std::get<std::string>(words_);
    }
    bool empty() const { return shown().empty(); }

private:
    std::variant<std::string, Tr> words_;
};
