#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/utf8.h"
#include "json/bytes.h"
#include "json/json.h"

namespace json {

Reader::Reader(std::string_view text, const Form& form)
    : form(form),
      place(form.place),
      begin_(text.data()),
      at_(begin_),
      end_(begin_ + text.size()),
      memory_(computer_memory() / 3),
      passed_to_(begin_) {}

// ---- Failures

// Messages reach programs that send us JSON, and people who search for them: their words stay as they are, "expected
// ident" too.
bool Reader::syntax(std::string_view message) {
    if (failed()) return false;
    syntax_ = true;
    message_ = message;
    failed_at_ = at_ == end_ ? end_ : at_ + 1;
    return false;
}

bool Reader::fail(std::string message) {
    if (failed()) return false;
    message_ = std::move(message);
    failed_at_ = at_;
    return false;
}

bool Reader::wrong_type(std::string_view expected) {
    const std::string found = describe_next();
    return fail("invalid type: " + found + ", expected " + std::string(expected));
}

bool Reader::missing_value() { return syntax(at_ == end_ ? "EOF while parsing a value" : "expected value"); }

void Reader::fail_behind(Mark start) {
    std::string message = std::exchange(message_, {});
    back(start);
    if (!skip()) return;
    message_ = std::move(message);
    failed_at_ = at_;
}

Error Reader::error() const {
    if (form.place == Place::value && !syntax_) return {message_};
    const std::string_view before(begin_, failed_at_);
    const auto lines = static_cast<std::size_t>(std::ranges::count(before, '\n'));
    return {message_, lines + 1, before.size() - (before.rfind('\n') + 1)};
}

// Reads over the next value and says what it was.
std::string Reader::describe_next() {
    const char c = peek();
    if (c == '[') {
        ++at_;
        return "sequence";
    }
    if (c == '{') {
        ++at_;
        return "map";
    }
    if (c == 'n') return word("null") ? "null" : "";
    if (c == 't') return word("true") ? "boolean `true`" : "";
    if (c == 'f') return word("false") ? "boolean `false`" : "";
    if (c == '"') {
        std::string_view text;
        return string(text) ? "string " + print(std::string(text)) : "";
    }
    if (c != '-' && !is_digit(c)) {
        missing_value();
        return "";
    }
    Number number;
    if (!parse(number)) return "";
    std::string text;
    Writer out(text, compact);
    if (number.kind == Number::real) {
        out.number(number.value);
        return "floating point `" + text + "`";
    }
    if (number.kind == Number::natural)
        out.integer(number.whole);
    else
        out.integer(static_cast<std::int64_t>(number.whole));
    return "integer `" + text + "`";
}

// ---- Structure

bool Reader::enter() {
    if (depth_ == form.depth) return syntax("recursion limit exceeded");
    ++depth_;
    ++at_;
    return true;
}

bool Reader::bad_separator(char found, char closing) {
    const bool list = closing == ']';
    if (!found && at_ == end_) return syntax(list ? "EOF while parsing a list" : "EOF while parsing an object");
    return syntax(list ? "expected `,` or `]`" : "expected `,` or `}`");
}

bool Reader::name(std::string_view& name) {
    if (peek() != '"') return syntax(at_ == end_ ? "EOF while parsing a value" : "key must be a string");
    if (!string(name)) return false;
    if (peek() != ':') return syntax(at_ == end_ ? "EOF while parsing an object" : "expected `:`");
    ++at_;
    return true;
}

bool Reader::word(std::string_view word) {
    for (char c : word) {
        if (at_ == end_) return syntax("EOF while parsing a value");
        if (*at_ != c) return syntax("expected ident");
        ++at_;
    }
    return true;
}

bool Reader::end() {
    peek();
    return at_ == end_ || syntax("trailing characters");
}

bool Reader::skip_members(char closing) {
    if (at_ < passed_to_) {
        const auto known = std::ranges::lower_bound(passed_, at_, {}, &Passed::begin);
        if (known != passed_.end() && known->begin == at_) {
            at_ = known->end;
            return true;
        }
    }
    // Every eighth level is enough to keep looking ahead quick, and takes less room than the text.
    const bool remember = passing_ && depth_ % 8 == 0;
    const std::size_t place = passed_.size();
    if (remember) passed_.push_back({at_, end_});
    if (!enter()) return false;
    std::string_view name;
    for (bool first = true; next(closing, first);)
        if ((closing == '}' && !this->name(name)) || !skip()) return false;
    if (remember) passed_[place].end = at_;
    return !failed();
}

bool Reader::skip() {
    const char c = peek();
    std::string_view text;
    if (c == '"') return string(text);
    if (c == '{') return skip_members('}');
    if (c == '[') return skip_members(']');
    if (c == 'n') return word("null");
    if (c == 't') return word("true");
    if (c == 'f') return word("false");
    Number number;
    return c == '-' || is_digit(c) ? parse(number) : missing_value();
}

Reader::Found Reader::find(std::string_view wanted, bool& first) {
    if (at_ >= passed_to_) passed_.clear();
    std::string_view name;
    for (Found found = Found::next; next('}', first); found = Found::later) {
        if (!this->name(name)) return Found::no;
        if (name == wanted) return found;
        passing_ = at_ >= passed_to_;
        const bool fine = skip();
        if (passing_) passed_to_ = at_;
        passing_ = false;
        if (!fine) return Found::no;
    }
    return Found::no;
}

// ---- Strings

bool Reader::string(std::string_view& text) {
    const char* from = ++at_;
    std::uint64_t seen = 0;  // all bytes together: is there one that is not ASCII?
    for (;;) {
        while (end_ - at_ >= 8) {
            const std::uint64_t bytes = eight_bytes(at_);
            seen |= bytes;
            if (const std::uint64_t marks = mark_special(bytes)) {
                at_ = first_marked(at_, marks);
                break;
            }
            at_ += 8;
        }
        for (; at_ != end_ && !is_special(*at_); ++at_) seen |= static_cast<unsigned char>(*at_);
        if (at_ == end_) return syntax("EOF while parsing a string");
        if (*at_ != '"') return escaped_string(from, text);
        text = {from, at_++};
        return !(seen & high_bits) || is_utf8(text) || syntax("invalid unicode code point");
    }
}

bool Reader::escaped_string(const char* from, std::string_view& text) {
    unescaped_.assign(from, at_);
    for (;;) {
        const char* plain = at_;
        while (at_ != end_ && !is_special(*at_)) ++at_;
        unescaped_.append(plain, at_);
        if (at_ == end_) return syntax("EOF while parsing a string");
        if (*at_ == '"') break;
        if (*at_ != '\\') return syntax("control character (\\u0000-\\u001F) found while parsing a string");
        char32_t character = 0;
        if (!escaped_character(character)) return false;
        append_utf8(unescaped_, character);
    }
    ++at_;
    text = unescaped_;
    return is_utf8(text) || syntax("invalid unicode code point");
}

bool Reader::escaped_character(char32_t& character) {
    if (++at_ == end_) return syntax("EOF while parsing a string");
    constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
    if (const std::size_t i = letters.find(*at_); i != letters.npos) {
        ++at_;
        character = static_cast<char32_t>(meanings[i]);
        return true;
    }
    if (*at_ != 'u') return syntax("invalid escape");
    ++at_;
    if (!hex_digits(character)) return false;
    if (character < 0xD800 || character > 0xDFFF) return true;
    // Characters beyond U+FFFF come as two halves.
    if (character >= 0xDC00) return syntax("lone leading surrogate in hex escape");
    if (end_ - at_ < 2 || at_[0] != '\\' || at_[1] != 'u') return syntax("unexpected end of hex escape");
    at_ += 2;
    char32_t low = 0;
    if (!hex_digits(low)) return false;
    if (low < 0xDC00 || low > 0xDFFF) return syntax("lone leading surrogate in hex escape");
    character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
    return true;
}

bool Reader::hex_digits(char32_t& value) {
    if (end_ - at_ < 4) {
        at_ = end_;
        return syntax("EOF while parsing a string");
    }
    unsigned digits = 0;
    const char* stop = std::from_chars(at_, at_ + 4, digits, 16).ptr;
    if (stop != at_ + 4) {
        at_ = stop;
        return syntax("invalid escape");
    }
    at_ = stop;
    value = digits;
    return true;
}

bool Reader::text(std::string_view& text, std::string_view expected) {
    return peek() == '"' ? string(text) : wrong_type(expected);
}

// ---- Numbers and words

bool Reader::parse(Number& number) {
    const auto bad = [&] { return syntax(at_ == end_ ? "EOF while parsing a value" : "invalid number"); };
    const char* from = at_;
    const bool minus = *at_ == '-';
    if (minus) ++at_;
    const char* first = at_;
    Decimal decimal;
    decimal.scan(at_, end_);
    if (!decimal.count) return bad();
    if (*first == '0' && decimal.count > 1) {
        at_ = first + 1;
        return bad();
    }
    bool whole = true, exponent = false;
    if (at_ != end_ && *at_ == '.') {
        whole = false;
        decimal.scan_decimals(++at_, end_);
        if (!decimal.decimals) return bad();
    }
    if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
        exponent = true;
        ++at_;
        if (at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
        if (at_ == end_ || !is_digit(*at_)) return bad();
        while (at_ != end_ && is_digit(*at_)) ++at_;
    }
    if (whole && !exponent && decimal.count <= 20) {
        std::uint64_t digits = decimal.digits;
        const bool fits = decimal.count < 20 || std::from_chars(first, at_, digits).ec == std::errc{};
        if (fits && !minus) {
            number = {Number::natural, digits, 0};
            return true;
        }
        // "-0" stays a float: only that keeps its sign.
        if (fits && digits && digits <= std::uint64_t{1} << 63) {
            number = {Number::negative, 0 - digits, 0};
            return true;
        }
    }
    number.kind = Number::real;
    if (const auto quick = exponent ? std::nullopt : decimal.quick_value()) {
        number.value = minus ? -*quick : *quick;
        return true;
    }
    number.value = parse_number({from, at_});
    return !std::isinf(number.value) || syntax("number out of range");
}

bool Reader::null() { return peek() == 'n' ? word("null") : wrong_type("unit"); }

bool Reader::boolean(bool& value) {
    const char c = peek();
    if (c != 't' && c != 'f') return wrong_type("a boolean");
    value = c == 't';
    return word(value ? "true" : "false");
}

bool Reader::number(double& value, std::string_view expected) {
    const char c = peek();
    if (c != '-' && !is_digit(c)) return wrong_type(expected);
    Number number;
    if (!parse(number)) return false;
    if (number.kind == Number::real)
        value = number.value;
    else if (number.kind == Number::natural)
        value = static_cast<double>(number.whole);
    else
        value = static_cast<double>(static_cast<std::int64_t>(number.whole));
    return true;
}

bool Reader::integer(std::uint64_t& value, std::uint64_t max, std::string_view expected) {
    const char c = peek();
    if (c != '-' && !is_digit(c)) return wrong_type(expected);
    const char* from = at_;
    Number number;
    if (!parse(number)) return false;
    value = number.whole;
    if (number.kind == Number::natural && value <= max) return true;
    at_ = from;
    if (number.kind == Number::real) return wrong_type(expected);
    const std::string found = describe_next();
    return fail("invalid value: " + found + ", expected " + std::string(expected));
}

bool Reader::integer(std::int64_t& value) {
    if (peek() != '-') {
        std::uint64_t natural = 0;
        if (!integer(natural, std::numeric_limits<std::int64_t>::max(), "i64")) return false;
        value = static_cast<std::int64_t>(natural);
        return true;
    }
    const char* from = at_;
    Number number;
    if (!parse(number)) return false;
    value = static_cast<std::int64_t>(number.whole);
    if (number.kind != Number::real) return true;
    at_ = from;
    return wrong_type("i64");
}

bool Reader::value(Value& value) {
    if (!take(sizeof(Value))) return false;
    const char c = peek();
    if (c == '{') {
        auto& object = value.emplace<Object>();
        if (!enter()) return false;
        std::string_view name;
        for (bool first = true; next('}', first);) {
            if (!this->name(name) || !take(sizeof(std::string) + name.size())) return false;
            object.members.emplace_back(name, nullptr);
            if (!this->value(object.members.back().second)) return false;
        }
        object.drop_repeats();
        return !failed();
    }
    if (c == '[') {
        auto& array = value.emplace<Array>();
        if (!enter()) return false;
        for (bool first = true; next(']', first);)
            if (!this->value(array.emplace_back())) return false;
        return !failed();
    }
    if (c == '"') {
        std::string_view text;
        if (!string(text)) return false;
        value.emplace<std::string>(text);
        return true;
    }
    if (c == 'n') {
        value.emplace<std::nullptr_t>();
        return word("null");
    }
    if (c == 't' || c == 'f') return boolean(value.emplace<bool>());
    if (c != '-' && !is_digit(c)) return missing_value();
    Number number;
    if (!parse(number)) return false;
    if (number.kind == Number::real)
        value.emplace<double>(number.value);
    else if (number.kind == Number::natural)
        value.emplace<std::uint64_t>(number.whole);
    else
        value.emplace<std::int64_t>(static_cast<std::int64_t>(number.whole));
    return true;
}

}  // namespace json
