#include "text/style.h"

#include "text/characters.h"

void StyledText::push(std::string_view words, RunStyle style) {
    text += words;
    if (!runs.empty() && runs.back().style == style)
        runs.back().end = text.size();
    else
        runs.push_back({std::move(style), text.size()});
}

FaceStyle face_weight_and_style(std::string_view face) {
    std::string name = lower_case(face);
    auto says = [&](std::string_view word) { return name.find(word) != std::string::npos; };

    constexpr std::pair<std::string_view, std::uint16_t> weights[] = {
        // Compound words come before the words that they hold.
        {"extrabold", 800},  {"ultrabold", 800},  {"semibold", 600}, {"demibold", 600},
        {"bold", 700},       {"black", 900},      {"heavy", 900},    {"medium", 500},
        {"extralight", 200}, {"ultralight", 200}, {"light", 300},    {"thin", 100},
    };
    FaceStyle style{.italic = says("italic") || says("oblique")};
    for (auto [word, weight] : weights)
        if (says(word)) {
            style.weight = weight;
            break;
        }
    return style;
}
