#include "preferences.h"

#include <algorithm>

Result<Preferences> preferences_of(const Arguments& arguments) {
    Preferences chosen;
    chosen.appearance = arguments.option("--dark", 0) != 0 ? AppearanceMode::dark : AppearanceMode::light;
    chosen.advanced = arguments.option("--advanced", 0) != 0;
    if (const auto language = arguments.texts.find("--language"); language != arguments.texts.end()) {
        const auto known = std::ranges::find(names(Language()), language->second);
        if (known == names(Language()).end()) return fail("The program does not speak this language.");
        chosen.language = static_cast<Language>(known - names(Language()).begin());
    }
    return chosen;
}
