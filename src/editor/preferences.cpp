#include "editor/preferences.h"

#include "document/commands/transform.h"
#include "gui/core/entity.h"
#include "gui/window/app.h"
#include "platform/system.h"
#include "state/state_files.h"
#include "ui/appearance.h"
#include "ui/color_picker.h"

namespace {

void put_into_force(const Preferences& now) {
    set_language(now.language ? *now.language : spoken_language(platform::languages()));
    set_appearance(static_cast<ColorScheme>(now.appearance));
    update_reduced_motion();
}

}  // namespace

const Preferences& preferences() {
    static const Preferences fresh;
    const Preferences* chosen = gui::global<Preferences>();
    return chosen ? *chosen : fresh;
}

Patterns pattern_preference() { return preferences().transform_patterns ? Patterns::follow : Patterns::stay; }

void use_preferences(const Preferences& loaded) {
    gui::set_global(loaded);
    put_into_force(loaded);
    if (gui::global<RecentColors>()) return;
    const auto store = [](const RecentColors::Slots& colors) {
        change_preferences([&](Preferences& changed) { changed.recent_colors = colors; });
    };
    gui::set_global(RecentColors{[] { return preferences().recent_colors; }, store});
}

void change_preferences(const gui::Fn<void(Preferences&)>& change) {
    Preferences changed = preferences();
    change(changed);
    if (changed == preferences()) return;
    if (auto* files = gui::global<std::shared_ptr<StateWriter>>()) (*files)->save(changed);
    use_preferences(changed);
    gui::refresh_windows();
}

void update_reduced_motion() { gui::set_reduced_motion(preferences().reduce_motion || gui::system_reduces_motion()); }
