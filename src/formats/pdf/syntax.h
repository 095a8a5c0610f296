// The objects that PDF files are made of, read from their bytes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

struct PdfObject;

struct PdfName {
    std::string text;  // without the slash

    bool operator==(const PdfName&) const = default;
};
struct PdfReference {
    std::uint32_t object = 0;
};
// An operator of a page's content, or a stray bracket.
struct PdfKeyword {
    std::string text;
};
using PdfArray = std::vector<PdfObject>;

class PdfDictionary {
public:
    const PdfObject* find(std::string_view key) const;  // null when there is none
    bool names(std::string_view key, std::string_view name) const;
    void set(std::string key, PdfObject value);
    auto begin() const { return values_.begin(); }
    auto end() const { return values_.end(); }

private:
    std::map<std::string, PdfObject, std::less<>> values_;
};

struct PdfStream {
    std::shared_ptr<const PdfDictionary> dictionary;
    std::string_view data;  // as it stands in the file
};

struct PdfObject : std::variant<std::monostate, bool, double, PdfName, std::string, std::shared_ptr<const PdfArray>,
                                std::shared_ptr<const PdfDictionary>, PdfReference, PdfStream, PdfKeyword> {
    using variant::variant;

    const PdfDictionary* dictionary() const;  // also of a stream
    const PdfArray* array() const;
    const std::string* name() const;
    std::optional<double> number() const;  // a finite one
    bool is_keyword(std::string_view word) const;
};

class PdfLexer {
public:
    explicit PdfLexer(std::string_view data, std::size_t at = 0) : data_(data), at_(at) {}

    std::optional<PdfObject> object(int depth = 0);  // none: unreadable, or the end
    // The same, where two numbers and an R are a reference.
    std::optional<PdfObject> object_or_reference(int depth = 0);

    std::size_t at() const { return at_; }
    void go_to(std::size_t at) { at_ = at; }
    std::size_t skipped() const { return skipped_; }  // bytes of streams, which cost no work
    std::string_view data() const { return data_; }
    void skip_white();

private:
    std::string_view token();
    std::optional<PdfObject> literal_string();
    std::optional<PdfObject> hex_string();
    std::optional<PdfObject> name();
    std::optional<PdfObject> array(int depth);
    std::optional<PdfObject> dictionary(int depth);
    std::optional<PdfObject> stream(std::shared_ptr<const PdfDictionary> dictionary);

    std::string_view data_;
    std::size_t at_, skipped_ = 0;
};

bool is_pdf_white(char c);
bool is_pdf_delimiter(char c);
// What a reference leads to: numbers beyond the largest one stand for it.
PdfReference pdf_reference_to(double object);
