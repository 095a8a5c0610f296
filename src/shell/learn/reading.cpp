/*
 * Works out how long a lesson takes to read, remembers which ones were read, and searches them.
 * The set of read lessons is a global of the app that use_learned puts in place and mark_read
 * extends, saves and shows by refreshing the windows. Reading time and search both draw on
 * texts_of, so a text added there counts for both.
 */
#include "shell/learn/reading.h"

#include <algorithm>

#include "gui/window/app.h"
#include "shell/learn/markup.h"
#include "shell/search.h"
#include "state/state_files.h"
#include "text/characters.h"

namespace {

std::vector<std::string_view> texts_of(const Lesson& lesson) {
    std::vector<std::string_view> all{lesson.summary, lesson.note};
    all.insert(all.end(), lesson.paragraphs.begin(), lesson.paragraphs.end());
    all.insert(all.end(), lesson.steps.begin(), lesson.steps.end());
    return all;
}

int count_words(std::string_view text) {
    int count = 0;
    bool inside = false;
    for (std::size_t at = 0; at != text.size();) {
        // next_character moves `at` on, which is why the loop has no step of its own. A word
        // counts where it begins, so repeated spaces add nothing.
        const bool belongs = !is_white_space(next_character(text, at));
        count += belongs && !inside;
        inside = belongs;
    }
    return count;
}

}  // namespace

int reading_minutes(const Lesson& lesson) {
    constexpr int words_a_minute = 160;
    int words = 0;
    for (const std::string_view text : texts_of(lesson)) words += count_words(text);
    // Rounds up: 161 words give 320 / 160 = 2 minutes. No words give 0, which max raises to 1.
    return std::max(1, (words + words_a_minute - 1) / words_a_minute);
}

void use_learned(Learned loaded) { gui::set_global(std::move(loaded)); }

bool is_read(const Lesson& lesson) {
    const Learned* learned = gui::global<Learned>();
    return learned && learned->contains(lesson.id);
}

void mark_read(const Lesson& lesson) {
    if (!gui::global<Learned>()) use_learned({});
    Learned& learned = *gui::global<Learned>();
    // Already read: nothing to save or redraw.
    if (!learned.insert(lesson.id).second) return;
    if (auto* files = gui::global<std::shared_ptr<StateWriter>>()) (*files)->save(learned);
    gui::refresh_windows();
}

std::vector<const Lesson*> section_of(const Lesson& lesson) {
    std::vector<const Lesson*> section;
    for (const Lesson& other : lessons())
        if (other.section.text() == lesson.section.text()) section.push_back(&other);
    return section;
}

std::vector<const Lesson*> find_lessons(std::string_view query) {
    std::vector<std::pair<int, const Lesson*>> found;
    for (const Lesson& lesson : lessons()) {
        std::string rest = lesson.keywords;
        for (const std::string_view text : texts_of(lesson)) rest += " " + read_marked(text).text;
        if (const auto score = match_score(query, lesson.title, rest)) found.emplace_back(*score, &lesson);
    }
    // Stable, so lessons with equal scores keep the order of lessons().
    std::ranges::stable_sort(found, std::greater(), &std::pair<int, const Lesson*>::first);
    std::vector<const Lesson*> sorted;
    for (const auto& [score, lesson] : found) sorted.push_back(lesson);
    return sorted;
}
