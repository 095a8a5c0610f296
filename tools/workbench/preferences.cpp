#include "preferences.h"

Preferences preferences_of(const Arguments& arguments) {
    Preferences chosen;
    chosen.appearance = arguments.option("--dark", 0) != 0 ? AppearanceMode::dark : AppearanceMode::light;
    chosen.advanced = arguments.option("--advanced", 0) != 0;
    chosen.language = language();
    chosen.welcomed = arguments.option("--welcome", 0) == 0;
    return chosen;
}
