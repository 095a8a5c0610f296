#include "text/sign_fonts.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/utf8.h"
#include "text/characters.h"

namespace {

// From 32 and from 160 on. A space stands where a code shows nothing.
constexpr std::u32string_view
    symbol = U" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_ αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼",
    more_symbols = U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈… ─↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭";
constexpr std::u32string_view
    dingbats = U" ✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞",
    more_dingbats = U" ❡❢❣❤❥❦❧♣♦♥♠①②③④⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯ ➱➲➳➴➵➶➷➸➹➺➻➼➽➾";

// What people put in front of lines and into boxes.
constexpr std::pair<std::uint32_t, char32_t> wingdings[] = {
    {0x22, U'✂'}, {0x28, U'☎'}, {0x2a, U'✉'}, {0x3f, U'✍'}, {0x46, U'☞'}, {0x4a, U'☺'}, {0x4b, U'😐'},
    {0x4c, U'☹'}, {0x51, U'✈'}, {0x54, U'❄'}, {0x6c, U'●'}, {0x6d, U'❍'}, {0x6e, U'■'}, {0x6f, U'□'},
    {0x70, U'□'}, {0x71, U'❑'}, {0x72, U'❒'}, {0x73, U'◆'}, {0x74, U'◆'}, {0x75, U'◆'}, {0x76, U'❖'},
    {0x77, U'◆'}, {0x78, U'☒'}, {0x9f, U'•'}, {0xa1, U'○'}, {0xa4, U'◉'}, {0xa6, U'○'}, {0xa7, U'▪'},
    {0xa8, U'◻'}, {0xaa, U'✦'}, {0xab, U'★'}, {0xd8, U'➢'}, {0xdf, U'←'}, {0xe0, U'→'}, {0xe1, U'↑'},
    {0xe2, U'↓'}, {0xe7, U'⬅'}, {0xe8, U'➔'}, {0xe9, U'⬆'}, {0xea, U'⬇'}, {0xef, U'⇦'}, {0xf0, U'⇨'},
    {0xf1, U'⇧'}, {0xf2, U'⇩'}, {0xf3, U'⬄'}, {0xfb, U'✗'}, {0xfc, U'✓'}, {0xfd, U'☒'}, {0xfe, U'☑'}};

constexpr std::pair<std::uint32_t, char32_t> wingdings_2[] = {
    {0x4f, U'✗'}, {0x50, U'✓'}, {0x51, U'☒'}, {0x52, U'☑'}, {0x53, U'☒'}, {0x54, U'☒'},
    {0x97, U'●'}, {0xa0, U'▪'}, {0xa1, U'■'}, {0xa2, U'■'}, {0xa3, U'□'}};

// From "a" on.
constexpr std::u32string_view tolerances = U"∠⟂⏥⌓○⫽⌭↗⌯⌖⌒ⓁⓂ⌀□Ⓟq◎Ⓢ⌰⏤⌴⌵↧";

Signs signs_from(std::u32string_view first, std::u32string_view more) {
    Signs signs{{U' ', " "}};
    for (const auto& [code, characters] : {std::pair(32u, first), {160u, more}})
        for (std::uint32_t i = 0; i != characters.size(); ++i)
            if (characters[i] != U' ') append_utf8(signs[code + i], characters[i]);
    return signs;
}

Signs signs_from(std::span<const std::pair<std::uint32_t, char32_t>> known) {
    Signs signs;
    for (const auto& [code, sign] : known) append_utf8(signs[code], sign);
    return signs;
}

}  // namespace

const Signs& signs_of_symbol() {
    static const Signs signs = signs_from(symbol, more_symbols);
    return signs;
}

const Signs& signs_of_wingdings() {
    static const Signs signs = signs_from(wingdings);
    return signs;
}

const Signs& signs_of_wingdings_2() {
    static const Signs signs = signs_from(wingdings_2);
    return signs;
}

const Signs& signs_of_dingbats() {
    static const Signs signs = signs_from(dingbats, more_dingbats);
    return signs;
}

const Signs& signs_of_tolerances() {
    static const Signs signs = [] {
        Signs all;
        for (std::uint32_t i = 0; i != tolerances.size(); ++i) append_utf8(all['a' + i], tolerances[i]);
        return all;
    }();
    return signs;
}

const Signs* signs_of_font(std::string_view family) {
    const std::string name = lower_case(family);
    if (name == "symbol" || name == "symbolmt") return &signs_of_symbol();
    if (name == "wingdings") return &signs_of_wingdings();
    if (name == "wingdings 2") return &signs_of_wingdings_2();
    const bool has_tolerances = name == "gdt" || name == "aigdt" || name == "amgdt" || name == "swgdt";
    return has_tolerances ? &signs_of_tolerances() : nullptr;
}

std::string shown_sign(char32_t letter, const Signs& signs) {
    std::string text;
    append_utf8(text, letter);
    const bool is_code = letter >= 0xf020 && letter <= 0xf0ff;
    const bool is_real =
        letter <= ' ' || letter == 0xa0 || letter > 0xff || letter == U'µ' || letter == U'·' ||
        std::ranges::any_of(signs, [&](const auto& sign) { return sign.second == text; });
    const auto sign = is_code ? signs.find(letter - 0xf000) : is_real ? signs.end() : signs.find(letter);
    return sign == signs.end() ? text : sign->second;
}
