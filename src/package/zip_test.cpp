#include "package/zip.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "base/temporary_folder.h"

namespace {
struct Zip : testing::Test {
    TemporaryFolder folder;
    std::filesystem::path path = folder.path / "test.zip";

    struct Entry {
        const char* name;
        std::string bytes;
        ZipMethod method;
    };
    void write(const std::vector<Entry>& entries) {
        std::ofstream file(path, std::ios::binary);
        ZipWriter zip([&](std::string_view bytes) -> Result<void> {
            file << bytes;
            return {};
        });
        for (const Entry& entry : entries) ASSERT_TRUE(zip.add(entry.name, entry.bytes, entry.method));
        ASSERT_TRUE(zip.finish());
    }
    Result<ZipReader> open() {
        auto file = InputFile::open(path);
        if (!file) return fail(file.error());
        return ZipReader::open(std::move(*file));
    }
};
}  // namespace

TEST_F(Zip, EntriesComeBackAsTheyWere) {
    std::string text;
    for (int i = 0; i != 1000; ++i) text += "line " + std::to_string(i) + "\n";
    const std::vector<Entry> entries = {
        {"stored", text, ZipMethod::stored},
        {"packed/\xC3\xA4", text, ZipMethod::deflate},
        {"empty", "", ZipMethod::deflate},
        {"new", text, ZipMethod::zstandard}};
    write(entries);
    const auto zip = open();
    ASSERT_TRUE(zip) << zip.error().message;
    ASSERT_EQ(zip->entries().size(), entries.size());
    for (std::size_t i = 0; i != entries.size(); ++i) {
        const ZipEntry& entry = zip->entries()[i];
        EXPECT_EQ(entry.name, entries[i].name);
        EXPECT_EQ(entry.method, entries[i].method);
        EXPECT_EQ(zip->read(entry), entries[i].bytes);
    }
    EXPECT_LT(zip->entries()[1].packed_size, text.size() / 2);
}

TEST_F(Zip, NothingIsPackedTighterThanReadersAccept) {
    write({{"zeros", std::string(3 << 20, '\0'), ZipMethod::zstandard}});
    EXPECT_EQ(open()->entries()[0].method, ZipMethod::stored);
}

TEST_F(Zip, DamagedArchivesGiveFailures) {
    write({{"a", std::string(300, 'a'), ZipMethod::deflate}, {"b", std::string(300, 'b'), ZipMethod::zstandard}});
    const std::string whole = *read_file(path);
    std::mt19937 random(1);
    int refused = 0;
    for (std::size_t i = 0; i != 4 * whole.size(); ++i) {
        std::string damaged = whole;
        if (i < whole.size())
            damaged.resize(i);
        else
            damaged[i % whole.size()] ^= static_cast<char>(1 + random() % 255);
        std::filesystem::remove(path);  // writing over a file waits for the disk
        std::ofstream(path, std::ios::binary) << damaged;
        const auto zip = open();
        if (!zip) ++refused;
        if (zip)
            for (const ZipEntry& entry : zip->entries()) refused += entry.size > 10'000 || !zip->read(entry);
        ASSERT_FALSE(zip && i < whole.size()) << "cut short at " << i;
    }
    EXPECT_GT(refused, static_cast<int>(2 * whole.size()));
}
