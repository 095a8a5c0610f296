/*
 * Describes the settings for JSON: which words stand for the values of an enumeration, and which
 * key belongs to which field. json::read and json::write work from these tables, so a new setting
 * needs its line here as well as its field.
 */
#include "state/preferences.h"

// The words stand in the order of the enumerators: "dark" has index 2, as AppearanceMode::dark
// does. Keep both in step.
std::span<const std::string_view> names(AppearanceMode) {
    static constexpr std::string_view all[] = {"system", "light", "dark"};
    return all;
}
std::span<const std::string_view> names(OnLaunch) {
    static constexpr std::string_view all[] = {"start_screen", "last_document"};
    return all;
}
std::span<const std::string_view> names(Language) {
    static constexpr std::string_view all[] = {"en", "de", "fr", "es", "hu", "sk", "ro"};
    return all;
}

const json::Record& Preferences::record() {
    using P = Preferences;
    using json::always;
    // The order is part of the format, as a list without keys fills the fields by position:
    // ["dark","de"] sets appearance and language. Put new members at the end. A key that the text
    // leaves out keeps the field's default.
    static constexpr json::Member members[] = {
        always<&P::appearance>("appearance"),
        always<&P::language>("language"),
        always<&P::on_launch>("on_launch"),
        always<&P::recent_limit>("recent_limit"),
        always<&P::check_updates>("check_updates"),
        always<&P::recent_colors>("recent_colors"),
        always<&P::advanced>("advanced"),
        always<&P::rulers>("rulers"),
        always<&P::grid>("grid"),
        always<&P::snap_grid>("snap_grid"),
        always<&P::snap_points>("snap_points"),
        always<&P::smart_guides>("smart_guides"),
        always<&P::guides>("guides"),
        always<&P::units>("units"),
        always<&P::nudge>("nudge"),
        always<&P::backup_on_save>("backup_on_save"),
        always<&P::hints>("hints"),
        always<&P::welcomed>("welcomed"),
        always<&P::reduce_motion>("reduce_motion"),
        always<&P::show_guides>("show_guides"),
        always<&P::scale_strokes>("scale_strokes"),
        always<&P::bounding_box>("bounding_box"),
        always<&P::transparency_grid>("transparency_grid"),
        always<&P::pixel_preview>("pixel_preview"),
        always<&P::transform_patterns>("transform_patterns"),
        always<&P::snap_pixels>("snap_pixels"),
    };
    static constexpr json::Record record{"struct Preferences", members};
    return record;
}
