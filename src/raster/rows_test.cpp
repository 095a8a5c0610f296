#include "raster/rows.h"

#include <gtest/gtest.h>

#include <random>

namespace raster {
namespace {

// Every processor draws the same.
TEST(Rows, DoTheSameWithAndWithoutAvx2) {
    if (!__builtin_cpu_supports("avx2")) GTEST_SKIP();
    std::mt19937 random(5);
    constexpr int room = 80;
    auto pixels = [&] {
        std::vector<std::uint32_t> px(room);
        for (std::uint32_t& to : px) {
            std::uint32_t a = random() % 2 ? 255 : random() % 256;
            to = random() % (a + 1) | random() % (a + 1) << 8 | random() % (a + 1) << 16 | a << 24;
        }
        return px;
    };
    auto number = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
    for (int round = 0; round < 500; ++round) {
        std::vector<std::uint32_t> before = pixels(), from = pixels();
        std::vector<std::uint8_t> coverage(room + 32);
        for (std::uint8_t& part : coverage) part = random() % 3 ? random() : 255;
        const std::uint8_t* covered = round % 3 ? coverage.data() : nullptr;
        int count = random() % 64 + 1, x = random() % 1000, y = random() % 1000;
        auto extend = static_cast<GradientExtend>(random() % 3);
        float a = static_cast<float>(number(0, 1));
        SolidSource solid(a * 0.3f, a * 0.9f, a, a);
        LinearSource linear{from.data(), room, extend, number(-9, 9), number(-1, 1), number(-999, 999)};
        RadialSource radial{
            from.data(),
            room,
            extend,
            number(-.1, .1),
            number(-.1, .1),
            number(-.1, .1),
            number(-.1, .1),
            number(-9, 9),
            number(-9, 9),
            static_cast<float>(number(0, 2)),
            0.2f};
        PictureSource picture{
            from.data(),    10, 8, extend, number(-3, 3), number(-1, 1), number(-1, 1), number(-3, 3), number(-99, 99),
            number(-99, 99)};
        std::vector<std::int32_t> areas(room);
        for (std::int32_t& area : areas) area = random() % 4 ? 0 : static_cast<int>(random() % 300000) - 150000;

        auto results = [&](const Rows& work) {
            std::vector<std::vector<std::uint32_t>> all;
            auto add = [&](auto draw) { draw(all.emplace_back(before).data()); };
            add([&](auto* to) { work.solid(to, count, covered, solid); });
            for (auto* blend : work.blend) add([&](auto* to) { blend(to, from.data(), count, covered, a); });
            auto add_source = [&](auto draw, const auto& source) {
                add([&](auto* to) { draw(to, x, y, count, source); });
                all.back().resize(count);
            };
            add_source(work.linear, linear);
            add_source(work.radial, radial);
            add_source(work.picture, picture);

            std::vector<std::int32_t> own_areas = areas;
            std::uint64_t touched = 0x2db;
            std::vector<std::uint8_t> parts(room + 32);
            std::vector<WindingBits> windings(room / 8);
            std::uint8_t met = 0;
            Band band{own_areas.data(), &touched, parts.data(), windings.data(), &met, room, room - 8, 3};
            work.cover(band, 0, 1, round % 2);
            auto& rest = all.emplace_back(parts.begin(), parts.end());
            for (WindingBits bits : windings) rest.push_back(bits.first << 8 | bits.second);
            rest.push_back(met);
            work.multiply(parts.data(), coverage.data(), count);
            all.emplace_back(parts.begin(), parts.begin() + count);

            std::vector<std::uint16_t> values(room + 64), sums(room + 64);
            for (int i = 0; i != room; ++i) values[i] = static_cast<std::uint16_t>(before[i] % 32641);
            const std::uint16_t weights[] = {20000, 15000, 7768};
            work.weigh(sums.data(), values.data() + 6, 3, weights, 2, std::min(count, room - 12));
            all.emplace_back(sums.begin(), sums.begin() + std::min(count, room - 12));
            return all;
        };
        auto plainly = results(plain::rows), quickly = results(avx2::rows);
        for (std::size_t i = 0; i < plainly.size(); ++i) ASSERT_EQ(plainly[i], quickly[i]) << "work " << i;
    }
}

}  // namespace
}  // namespace raster
