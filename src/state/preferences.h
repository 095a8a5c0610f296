// What the person chose once for the whole program: `preferences.json`.
#pragma once

#include <array>
#include <optional>

#include "base/texts.h"
#include "base/units.h"
#include "json/record.h"

enum class AppearanceMode : std::uint8_t { system, light, dark };
enum class OnLaunch : std::uint8_t { start_screen, last_document };

using RecentColor = std::optional<std::array<std::uint8_t, 3>>;

struct Preferences {
    AppearanceMode appearance = AppearanceMode::system;
    std::optional<Language> language;  // none: the system's
    OnLaunch on_launch = OnLaunch::start_screen;
    std::uint64_t recent_limit = 10;  // documents to remember; 0: none
    bool check_updates = true;
    std::array<RecentColor, 6> recent_colors;
    bool advanced = false;  // every tool and panel
    bool rulers = false;
    bool grid = false;
    bool snap_grid = false;
    bool snap_points = true;
    bool smart_guides = true;
    bool guides = true;                     // the lines of drawings
    LengthUnit units = LengthUnit::pixels;  // of new documents
    double nudge = 1;                       // how far an arrow key moves the selection
    bool backup_on_save = false;
    bool hints = true;
    bool welcomed = false;
    bool reduce_motion = false;
    bool show_guides = true;  // the help that starts with a task, unlike `guides`
    bool scale_strokes = true;
    bool bounding_box = true;
    bool transparency_grid = false;
    bool pixel_preview = false;
    bool transform_patterns = true;
    bool snap_pixels = false;

    bool operator==(const Preferences&) const = default;
    static const json::Record& record();
};

std::span<const std::string_view> names(AppearanceMode);
std::span<const std::string_view> names(OnLaunch);
std::span<const std::string_view> names(Language);
