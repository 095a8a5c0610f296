#include "formats/dxf/signs.h"

#include "formats/pdf/encoding.h"
#include "text/characters.h"

DxfFont dxf_font(std::string_view name) {
    name = name.substr(name.find_last_of("/\\") + 1);
    const std::string font = lower_case(name.substr(0, name.find_first_of("|.")));
    if (font == "symbol") return DxfFont::greek;
    for (const std::string_view signs : {"gdt", "aigdt", "amgdt", "swgdt"})
        if (font == signs) return DxfFont::tolerances;
    return DxfFont::letters;
}

void add_letter(std::string& text, char letter, DxfFont font) {
    static const auto greek = texts_of_codes(PdfEncoding::greek);
    constexpr std::u32string_view tolerances = U"∠⟂⏥⌓○⫽⌭↗⌯⌖⌒ⓁⓂ⌀□Ⓟq◎Ⓢ⌰⏤⌴⌵↧";  // from "a" on
    if (font == DxfFont::greek && letter >= ' ' && letter < 127)
        text += greek.at(letter);
    else if (font == DxfFont::tolerances && letter >= 'a' && letter < char('a' + tolerances.size()))
        append_utf8(text, tolerances[letter - 'a']);
    else
        text += letter;
}
