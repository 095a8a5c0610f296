#include "editor/content/lessons.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>
#include <sstream>

#include "editor/actions.h"
#include "editor/content/samples/samples.h"

namespace {

// Keys of controls rather than of commands.
std::set<std::string> known_keys() {
    std::set<std::string> known{"enter", "escape"};
    for (const Action* action : all_actions()) {
        std::istringstream keys(action->keys.keys);
        for (std::string key; keys >> key;) known.insert(key);
    }
    return known;
}

TEST(Lessons, NameKeysThatDoSomething) {
    const std::set<std::string> known = known_keys();
    const std::regex named(R"(\{key:([^}]+)\})");
    for (const Lesson& lesson : lessons()) {
        std::string words;
        for (const auto texts : {lesson.paragraphs, lesson.steps})
            for (const Tr& text : texts) words += text.english;
        words += lesson.note.english;
        for (std::sregex_iterator at(words.begin(), words.end(), named), end; at != end; ++at) {
            const std::string key = std::regex_replace((*at)[1].str(), std::regex("secondary"), "ctrl");
            EXPECT_TRUE(known.contains(key)) << lesson.id << ": " << key;
        }
        EXPECT_TRUE(sample_named(lesson.picture.sample)) << lesson.id;
        EXPECT_TRUE(!lesson.show_me || !*lesson.show_me->sample || sample_named(lesson.show_me->sample)) << lesson.id;
    }
}

}  // namespace
