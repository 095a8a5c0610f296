/*
 * Compares the hyphenated form of sample words with the expected one, for languages with pattern
 * files and for Romanian, whose rules are in code. The pattern files are read from the system's
 * hyphenation folder, so they must be installed there.
 */
#include "text/hyphen.h"

#include <gtest/gtest.h>

#include "base/utf8.h"

namespace {

TEST(Hyphen, breaks_words_by_their_language) {
    // "eng" and the empty tag match no pattern file, so their words come back whole.
    const struct {
        const char* language;
        std::u32string_view word;
        const char* broken;
    } cases[] = {
        {"en", U"hyphenation", "hy-phen-ation"},
        {"EN_us", U"university", "uni-ver-sity"},
        {"de", U"donaudampfschiff", "do-nau-dampf-schiff"},
        {"fr-CA", U"typographie", "ty-po-gra-phie"},
        {"es", U"tipografía", "ti-po-gra-fía"},
        {"it", U"tralignare", "tra-li-gna-re"},
        {"pl", U"książka", "książ-ka"},
        {"cs", U"typografie", "ty-po-gra-fie"},
        {"sk", U"typografia", "ty-po-gra-fia"},
        {"nl", U"letterkunde", "let-ter-kun-de"},
        {"hu", U"tipográfia", "ti-pog-rá-fia"},
        {"eng", U"hyphenation", "hyphenation"},
        {"", U"hyphenation", "hyphenation"},
        {"ro", U"carte", "car-te"},
        {"ro-RO", U"copil", "co-pil"},
        {"ro", U"aplica", "a-pli-ca"},
        {"ro", U"chema", "che-ma"},
        {"ro", U"obiecte", "o-biec-te"},
        {"ro", U"sculptor", "sculp-tor"},
        {"ro", U"obstacol", "ob-sta-col"},
        {"ro", U"aer", "aer"},
    };
    for (const auto& c : cases) {
        std::string broken;
        std::size_t start = 0;
        std::vector<std::size_t> places = hyphen_break_positions(c.word, c.language);
        // The end of the word closes the last part. For "carte" the places 3 and 5 give "car" and
        // "te".
        places.push_back(c.word.size());
        for (std::size_t end : places) {
            // No hyphen before the first part, which starts at 0.
            if (start) broken += '-';
            for (char32_t letter : c.word.substr(start, end - start)) append_utf8(broken, letter);
            start = end;
        }
        EXPECT_EQ(broken, c.broken) << c.language;
    }
}

}  // namespace
