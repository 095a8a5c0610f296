#include "base/numbers.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

TEST(Numbers, ScanTheNumberAtTheFront) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const struct {
        std::string text;
        double value;
        std::string rest;
    } cases[] = {
        {"12.5,3", 12.5, ",3"},
        {"-.5.5", -0.5, ".5"},
        {"+3.", 3, ""},
        {"1e3-2", 1000, "-2"},
        {"2em", 2, "em"},
        {"0.1", 0.1, ""},
        {"123456789012345678901234567890", 123456789012345678901234567890.0, ""},
        {"1e999", infinity, ""},
        {"-1e99999999999999999999", -infinity, ""},
        {"1e-999", 0, ""},
        {"0." + std::string(400, '0') + "1e400", 0.1, ""},
        {std::string(400, '1') + "e-999", 0, ""},
    };
    for (const auto& c : cases) {
        const char* at = c.text.data();
        const char* end = at + c.text.size();
        double value = -1;
        EXPECT_TRUE(scan_number(at, end, value)) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_EQ(std::string(at, end), c.rest);
    }
    const std::string none = "-x";
    const char* at = none.data();
    double value = 0;
    EXPECT_FALSE(scan_number(at, at + none.size(), value));
}

TEST(Numbers, PrintWithoutExponents) {
    const auto plain = [](double value) {
        char text[longest_plain_number];
        return std::string(text, print_plain(text, value));
    };
    EXPECT_EQ(plain(100), "100");
    EXPECT_EQ(plain(-0.0), "-0");
    EXPECT_EQ(plain(-12.050001), "-12.050001");
    EXPECT_EQ(plain(0.1), "0.1");
    EXPECT_EQ(plain(1e-7), "0.0000001");
    EXPECT_EQ(plain(1.0 / 3), "0.3333333333333333");
    EXPECT_EQ(plain(1e20), "100000000000000000000");
    EXPECT_EQ(plain(-std::numeric_limits<double>::denorm_min()).size(), 327u);
}

TEST(Numbers, AreShownWithoutZerosThatSayNothing) {
    const struct {
        double value;
        int decimals;
        const char* text;
    } cases[] = {
        {2.5, 2, "2.5"}, {3, 2, "3"}, {120, 0, "120"}, {-0.001, 2, "0"}, {3.14159, 2, "3.14"}, {-1e300, 0, nullptr}};
    for (const auto& c : cases) {
        if (c.text)
            EXPECT_EQ(format_decimal(c.value, c.decimals), c.text);
        else
            EXPECT_EQ(format_decimal(c.value, c.decimals).size(), 302);
    }
}
