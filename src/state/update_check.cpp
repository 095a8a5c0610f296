/*
 * Describes the time of the last check for JSON; a text without it is refused.
 */
#include "state/update_check.h"

const json::Record& UpdateCheck::record() {
    static constexpr json::Member members[] = {json::required<&UpdateCheck::last_check>("last_check")};
    static constexpr json::Record record{"struct Stamp", members};
    return record;
}
