/*
 * Turns a text into the dark areas of a QR code or barcode, and these into a group that can be put
 * into a drawing. encode trims the text, checks its length and hands it to the maker of its kind.
 * Barcodes pass through a string of '1' and '0' modules, which add_bars makes into rectangles; QR
 * codes come as a matrix from libqrencode, and their rows are joined into outlines. draw_code
 * calls encode first, so a refused text leaves the document unchanged, then centres the bars and
 * sets the readable words below them.
 */
#include "editor/content/codes.h"

#include <qrencode.h>

#include <algorithm>
#include <memory>

#include "base/texts.h"
#include "base/utf8.h"
#include "document/paints.h"
#include "geometry/combine.h"
#include "geometry/path_bounds.h"
#include "text/characters.h"

namespace {

using Modules = std::string;  // from left to right: '1' is dark

// Bytes of the trimmed text, not characters: "é" counts as two in UTF-8. A text of exactly 1000
// bytes still goes on to its own kind, which may have a lower limit.
constexpr std::size_t most_bytes = 1000;

std::unexpected<Error> refuse(Tr why) { return fail(std::string(why.text())); }
std::unexpected<Error> too_long() { return refuse(tr("The text is too long for this kind of code.")); }
std::unexpected<Error> wrong_digits() {
    return refuse(tr("This kind takes digits only, and the right number of them."));
}

// Every run of dark modules becomes one rectangle.
void add_bars(Path& path, std::string_view modules, Point from, double module, double height) {
    for (std::size_t start = modules.find('1'); start != modules.npos;) {
        // A run that reaches the end has no '0' after it, so find gives npos and the size takes
        // its place. In "0110" the run starts at 1 and ends at 3, which with a module of 1 makes a
        // bar 2 wide.
        const std::size_t end = std::min(modules.find('0', start), modules.size());
        const double x0 = from.x + start * module, x1 = from.x + end * module, y1 = from.y + height;
        path.insert(path.end(),
                    {move_to({x0, from.y}), line_to({x1, from.y}), line_to({x1, y1}), line_to({x0, y1}), close_path()});
        start = modules.find('1', end);
    }
}

Path barcode(const Modules& modules) {
    // One module is one unit wide. The quiet zone only shifts the bars to start at x = 10; it adds
    // nothing to the path, so the bounds are those of the bars alone.
    constexpr double quiet_zone = 10, height = 60;
    Path path;
    add_bars(path, modules, {quiet_zone, 0}, 1, height);
    return path;
}

// ---- EAN-13, which UPC-A is a part of

bool is_number(std::string_view text) {
    // True for an empty text too, which the length tests in ean_number then turn away.
    return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

char check_digit(std::string_view twelve) {
    int sum = 0;
    // Reads the first twelve characters only, so a number of 13 can be passed as it is, but they
    // must be digits. For 400638133393 the weighted sum is 89, and 10 - 9 gives 1. The outer % 10
    // turns the 10 of a sum that ends in 0 into 0.
    for (std::size_t i = 0; i < 12; ++i) sum += (twelve[i] - '0') * (i % 2 == 0 ? 1 : 3);
    return static_cast<char>('0' + (10 - sum % 10) % 10);
}

// With its check digit.
Result<std::string> ean_number(std::string text) {
    if (!is_number(text)) return wrong_digits();
    // Twelve digits become thirteen here, so both lengths meet the same test below. A digit just
    // added matches by itself; one that was typed is compared.
    if (text.size() == 12) text += check_digit(text);
    if (text.size() != 13) return wrong_digits();
    if (text[12] != check_digit(text))
        return refuse(tr("The last digit does not match the others. Leave it off and it is worked out for you."));
    return text;
}

Modules ean_modules(std::string_view number) {
    static constexpr std::string_view odd[] = {
        "0001101", "0011001", "0010011", "0111101", "0100011", "0110001", "0101111", "0111011", "0110111", "0001011"};
    // Which of the digits on the left are even tells the first digit, which has no bars.
    static constexpr std::string_view even_places[] = {
        "000000", "001011", "001101", "001110", "010011", "011001", "011100", "010101", "010110", "011010"};
    const auto inverted = [](std::string_view modules) {
        Modules other(modules);
        for (char& module : other) module = module == '0' ? '1' : '0';
        return other;
    };
    // The marks at both ends have 3 modules, the middle has 5 and each of the twelve digits has 7:
    // 3 + 42 + 5 + 42 + 3 = 95.
    Modules all = "101";
    for (std::size_t i = 1; i <= 6; ++i) {
        Modules digit(odd[number[i] - '0']);
        // A first digit of 4 has "010011", so the second, fifth and sixth digits after it take the
        // even form. That form is the odd one inverted and then reversed: 0 goes from 0001101 over
        // 1110010 to 0100111. UPC-A has a first digit of 0 and so odd forms only.
        if (even_places[number[0] - '0'][i - 1] == '1') {
            digit = inverted(digit);
            std::ranges::reverse(digit);
        }
        all += digit;
    }
    all += "01010";
    for (std::size_t i = 7; i <= 12; ++i) all += inverted(odd[number[i] - '0']);
    return all + "101";
}

Result<Path> ean_path(const std::string& text) {
    const auto number = ean_number(text);
    if (!number) return fail(number.error());
    return barcode(ean_modules(*number));
}

// ---- Code 128

Result<Path> code128_path(std::string_view text) {
    // The widths of bars and gaps in turn, by value.
    static constexpr std::string_view widths[] = {
        "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212", "221213", "221312",
        "231212", "112232", "122132", "122231", "113222", "123122", "123221", "223211", "221132", "221231", "213212",
        "223112", "312131", "311222", "321122", "321221", "312212", "322112", "322211", "212123", "212321", "232121",
        "111323", "131123", "131321", "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331",
        "132131", "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131", "311123",
        "311321", "331121", "312113", "312311", "332111", "314111", "221411", "431111", "111224", "111422", "121124",
        "121421", "141122", "141221", "112214", "112412", "122114", "122411", "142112", "142211", "241211", "221114",
        "413111", "241112", "134111", "111242", "121142", "121241", "114212", "124112", "124211", "411212", "421112",
        "421211", "212141", "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311",
        "113141", "114131", "311141", "411131", "211412", "211214", "211232", "2331112"};
    constexpr std::size_t start_b = 104, stop = 106, most_characters = 80;

    // Counts characters rather than bytes, so 50 accented letters, which are 100 bytes, get past
    // this and are refused below for their accents, not for their length.
    if (static_cast<std::size_t>(std::ranges::count_if(text, starts_character)) > most_characters) return too_long();
    Modules all;
    const auto add = [&](std::size_t value) {
        char module = '1';
        // Each symbol starts with a bar and bars alternate with gaps. The stop symbol has seven
        // widths instead of six, so it ends with a bar and is 13 modules wide, where the others
        // have 11.
        for (const char width : widths[value]) {
            all.append(width - '0', module);
            module = module == '1' ? '0' : '1';
        }
    };
    add(start_b);
    std::size_t sum = start_b;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] < 32 || text[i] > 126)
            return refuse(tr("Code 128 takes letters, digits and signs without accents only."));
        add(text[i] - 32);
        // Places count from 1, while the start symbol goes in with its plain value. For "A" that
        // is 104 + 1 * 33 = 137, and 137 % 103 = 34 is the check symbol. The remainder is at most
        // 102, so it can't be a start or stop symbol.
        sum += (i + 1) * (text[i] - 32);
    }
    add(sum % 103);
    add(stop);
    return barcode(all);
}

// ---- QR

using Matrix = std::unique_ptr<QRcode, decltype(&QRcode_free)>;

Matrix qr_matrix(const std::string& text) {
    // QRcode_encodeString stops at a zero byte, so a text that has one goes the other way, where
    // its size is passed along. The 0 for the version lets the library take the smallest code that
    // fits.
    if (std::ranges::all_of(text, [](char c) { return c > 0; }))
        return {QRcode_encodeString(text.c_str(), 0, QR_ECLEVEL_M, QR_MODE_8, true), QRcode_free};
    // Readers guess the encoding of other letters, and often wrong, unless the code says that it is UTF-8.
    constexpr unsigned utf8 = 26;
    const std::unique_ptr<QRinput, decltype(&QRinput_free)> input(QRinput_new2(0, QR_ECLEVEL_M), QRinput_free);
    // The header must be appended before the text, since it tells how the bytes that follow are to
    // be read.
    if (!input || QRinput_appendECIheader(input.get(), utf8) != 0 ||
        QRinput_append(input.get(), QR_MODE_8, static_cast<int>(text.size()),
                       reinterpret_cast<const unsigned char*>(text.data())) != 0)
        return {nullptr, QRcode_free};
    return {QRcode_encodeInput(input.get()), QRcode_free};
}

Result<Path> qr_path(const std::string& text) {
    constexpr double module = 3, quiet_zone = 4 * module;
    const Matrix matrix = qr_matrix(text);
    // A null matrix stands for every failure of the library and is reported as too long a text.
    if (!matrix) return too_long();
    Path path;
    const auto width = static_cast<std::size_t>(matrix->width);
    for (std::size_t row = 0; row < width; ++row) {
        Modules modules;
        for (std::size_t column = 0; column < width; ++column)
            modules += matrix->data[row * width + column] & 1 ? '1' : '0';
        // The lowest bit of each byte in the matrix says whether the module is dark. Each row is
        // as high as a module, so rows touch and can be united below.
        add_bars(path, modules, {quiet_zone, quiet_zone + row * module}, module, module);
    }
    // Cutters go around dark areas, not around each row.
    const FilledPath rows{std::move(path)};
    return boolean_paths(CombineOp::unite, {&rows, 1});
}

// What stands below the bars.
std::string readable(const Code& code) {
    const std::string text(trim_white_space(code.text));
    switch (code.kind) {
        case CodeKind::qr: return {};
        case CodeKind::ean13: return ean_number(text).value_or("");
        // The 0 put in front makes a UPC-A number an EAN-13 one and is cut off again: 03600029145
        // becomes 0036000291452 and reads 036000291452. The fallback is "0" so that substr leaves
        // an empty text.
        case CodeKind::upc_a: return ean_number("0" + text).value_or("0").substr(1);
        case CodeKind::code128: return text;
    }
    return {};
}

}  // namespace

std::string_view label_of(CodeKind kind) {
    // Indexed by the value of the kind, so the order here must be that of CodeKind.
    static constexpr std::string_view labels[] = {"QR", "EAN-13", "UPC-A", "Code 128"};
    return labels[static_cast<std::size_t>(kind)];
}

Result<Path> encode(const Code& code) {
    const std::string text(trim_white_space(code.text));
    if (text.empty()) return refuse(tr("Type the text for the code first."));
    if (text.size() > most_bytes) return too_long();
    switch (code.kind) {
        case CodeKind::qr: return qr_path(text);
        case CodeKind::ean13: return ean_path(text);
        case CodeKind::upc_a:
            if (text.size() != 11 && text.size() != 12) return wrong_digits();
            // The added 0 brings 11 digits to 12, which get a check digit, and 12 to 13, whose
            // last digit is compared.
            return ean_path("0" + text);
        case CodeKind::code128: return code128_path(text);
    }
    return too_long();
}

Result<Node> draw_code(Document& document, const Code& code, Point middle) {
    auto bars = encode(code);
    if (!bars) return fail(bars.error());
    // Measured before the move, so whatever is placed by it later has to add the same shift.
    const Rect drawn = bounds(*bars);
    // Between two points, a screen would show each bar as two grey ones.
    const Point by{std::round(middle.x - drawn.center().x), std::round(middle.y - drawn.center().y)};
    transform(*bars, translation(by));

    const Appearance black = plain_fill({0, 0, 0, 1});
    Group parts;
    const auto add = [&](NodeKind kind) {
        Node node;
        // Ids are taken from the document, but the nodes are not put into it; that is left to the
        // caller.
        node.id = document.next_id++;
        node.kind = std::move(kind);
        parts.children.push_back(std::move(node));
    };
    add(PathObject{std::move(*bars), FillRule::non_zero, black});
    if (std::string words = readable(code); !words.empty()) {
        CharStyle style;
        style.family = "Liberation Sans";
        style.size = 10;
        add(TextObject{
            PointFrame{{drawn.center().x + by.x, drawn.y1 + by.y + 12}},
            {{{.align = ParagraphAlign::center}, {{std::move(words), std::move(style)}}}},
            false,
            black});
    }
    constexpr std::size_t longest_name = 40;
    Node group;
    group.id = document.next_id++;
    // The name and the code keep the text as typed, with any white space around it, while the
    // words below the bars are trimmed. Line breaks would split the name, so they become spaces.
    group.name = std::string(label_of(code.kind)) + ": " + first_chars(code.text, longest_name);
    std::ranges::replace(group.name, '\n', ' ');
    group.kind = std::move(parts);
    group.code = code;
    return group;
}
