/*
 * Checks that drawings survive a save and an opening, that broken packages are refused with a
 * fitting message, and that a refused or interrupted save spares the file on disk. The fixture
 * reaches one path in two ways: write puts together an archive entry by entry, including ones a
 * save would not make, while save takes the road of the program, through write_document_json and
 * write_document_package. Results are then looked at through open_package or read_package, or as
 * bare ZIP entries. Several tests hand the output of one step to the next, so their order of calls
 * matters.
 */
#include "package/package.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <random>

#include "base/read_file.h"
#include "base/save_file.h"
#include "base/temporary_folder.h"
#include "package/document_tab.h"
#include "package/zip.h"
#include "varied_drawing.h"

namespace {
using testing::HasSubstr;

constexpr const char* picture_id =
    "d74981efa70a0c880b8d8c1985d075dbcbf679b99a5f9914e5aaf96b831a9e24";  // of "hello world"
constexpr const char* mimetype = "application/x-suite-vector+zip";
constexpr const char* manifest =
    R"({"format":"vector","version":2,"min_reader":2,"app_version":"1","created":5,"modified":6})";
constexpr const char* document =
    R"({"drawing":{"version":1,"artboards":[],"layers":[{"id":1,"kind":{"type":"layer","children":[],)"
    R"("color":[0,0,0,1]}}],"next_id":2}})";

struct Entry {
    std::string name, bytes;
    ZipMethod method = ZipMethod::stored;
};

// A new fixture, and so a new folder, is made for each test. The path is built from the folder,
// which must therefore stay declared before it.
struct Package : testing::Test {
    TemporaryFolder folder;
    std::filesystem::path path = folder.path / "drawing.qvec";

    // The assertions leave this function only, so after a failure here the calling test still runs
    // on. The stream closes on return, so callers can read the path at once.
    void write(const std::vector<Entry>& entries) {
        std::filesystem::remove(path);  // writing over a file waits for the disk
        std::ofstream file(path, std::ios::binary);
        ZipWriter zip([&](std::string_view bytes) -> Result<void> {
            file << bytes;
            return {};
        });
        for (const Entry& entry : entries) ASSERT_TRUE(zip.add(entry.name, entry.bytes, entry.method));
        ASSERT_TRUE(zip.finish());
    }
    // Gives the entries in the order of the archive's directory, unpacked. The path must hold an
    // archive that opens, as the results are used without a check.
    std::vector<Entry> entries() {
        const auto zip = ZipReader::open(*InputFile::open(path));
        std::vector<Entry> found;
        for (const ZipEntry& entry : zip->entries()) found.push_back({entry.name, *zip->read(entry), entry.method});
        return found;
    }
    // Gives the error message, or an empty string on success, so that comparing with "" prints the
    // reason when a save fails.
    std::string save(const DocumentTab& tab) {
        const auto contents = write_document_json(tab.history.state(), tab.package_extras);
        const auto saved = write_document_package(path, contents, false);
        return saved ? "" : saved.error().message;
    }
};

// Changes the first occurrence only. The old text must be there: otherwise find gives npos and
// replace throws, so a template that no longer fits stops the test instead of passing unchanged.
std::string replaced(std::string text, std::string_view old, std::string_view with) {
    return text.replace(text.find(old), old.size(), with);
}

Document drawing_with_picture() {
    Document drawing;
    drawing.artboards = {{.name = "1", .rect = {0, 0, 100, 100}, .background = {}}};
    // The drawing knows its picture by the first 32 hex digits of a SHA-256, whereas a package
    // names the chunk by all 64 digits of a BLAKE3 hash, as in picture_id.
    const std::string key = to_hex(sha256("hello world")).substr(0, 32);
    drawing.assets.edit()[key] = Asset{"image/png", std::string("hello world")};
    Node picture{.id = 1};
    picture.kind = ImageObject{EmbeddedSource{key}, {0, 0, 10, 10}, 1, 1};
    Node layer{.id = 2};
    layer.kind = Layer{.children = {picture}, .color = {}};
    drawing.layers.push_back(layer);
    // One more than the highest id used above, which is 2.
    drawing.next_id = 3;
    return drawing;
}
}  // namespace

TEST_F(Package, ADrawingComesBackAsItWas) {
    DocumentTab tab(varied_drawing(500, 1));
    ASSERT_EQ(save(tab), "");
    std::vector<std::string> names;
    for (const Entry& entry : entries()) names.push_back(entry.name);
    // The order is that of write_document_package. There is no thumbnail, because
    // write_document_json leaves it empty.
    EXPECT_THAT(
        names, testing::ElementsAre(
                   "mimetype", "manifest.json", "document.json", testing::MatchesRegex("chunks/[0-9a-f]{64}.png")));
    const auto opened = open_package(path);
    ASSERT_TRUE(opened) << opened.error().message;
    // The pictures left the drawing for chunks on the way out, so equality also shows that they
    // were put back.
    EXPECT_EQ(opened->history.state(), tab.history.state());
    EXPECT_EQ(opened->title, "drawing.qvec");
    EXPECT_TRUE(opened->is_clean());
}

TEST_F(Package, WhatNewerProgramsWroteSurvives) {
    const std::string chunk = "chunks/" + std::string(picture_id) + ".bin";
    // Version 5 is newer than what this program writes, but min_reader 2 still lets it read the
    // file.
    const std::string newer = replaced(manifest, R"("version":2)", R"("version":5)");
    // Begins with a comma and ends with two braces, because the closing brace of the manifest is
    // cut off below before this is added.
    const std::string members =
        R"(,"parts":{"notes":{"size":2,"by":"me"}},"chunks":{")" + std::string(picture_id) +
        R"(":{"kind":"bin","size":11,"dpi":300}},"origin":{"b":1,"a":2}})";
    write({{"mimetype", mimetype},
           {"manifest.json", newer.substr(0, newer.size() - 1) + members},
           {"document.json", replaced(document, R"({"drawing")", R"({"future":[1],"drawing")")},
           {"parts/notes.json", "{}"},
           {chunk, "hello world"},
           {"plan/readme.txt", "read me"}});
    const auto opened = open_package(path);
    ASSERT_TRUE(opened) << opened.error().message;
    ASSERT_EQ(save(*opened), "");
    const auto again = entries();
    ASSERT_EQ(again.size(), 6u);
    // The version stays 5, since build_manifest takes the greater of the file's version and its
    // own.
    EXPECT_THAT(again[1].bytes, HasSubstr("\"version\": 5,\n  \"min_reader\": 2,"));
    EXPECT_THAT(again[1].bytes, HasSubstr("\"created\": 5,"));
    // The size is counted anew from the part's text "{}", and the unknown member follows it.
    EXPECT_THAT(again[1].bytes, HasSubstr("\"size\": 2,\n      \"by\": \"me\""));
    EXPECT_THAT(again[1].bytes, HasSubstr("\"dpi\": 300"));
    // The members keep their order, b before a, and unknown ones come last in the manifest.
    EXPECT_THAT(again[1].bytes, HasSubstr("\"origin\": {\n    \"b\": 1,\n    \"a\": 2\n  }\n}"));
    EXPECT_THAT(again[2].bytes, HasSubstr("\"future\":[1]"));
    // Entries that belong to no known kind are written after the parts and chunks, hence the last
    // of six.
    EXPECT_EQ(again[5].name, "plan/readme.txt");
    EXPECT_EQ(again[5].bytes, "read me");
}

TEST_F(Package, TheFirstFormatKeptPicturesInTheDrawing) {
    // Writes the drawing itself, with its assets inside, and no wrapper with settings or chunks
    // around it.
    const std::string bare = json::write(drawing_with_picture(), json::native);
    write({{"mimetype", mimetype},
           {"manifest.json", replaced(manifest, R"("version":2,"min_reader":2)", R"("version":1,"min_reader":1)")},
           {"document.json", bare}});
    const auto opened = open_package(path);
    ASSERT_TRUE(opened) << opened.error().message;
    EXPECT_EQ(opened->history.state(), DocumentState(drawing_with_picture()));
}

TEST_F(Package, BadPackagesAreRefusedWithTheirReason) {
    const std::string id = picture_id;
    // Slips a chunk list with one entry in front of "created", so that a case can promise a chunk
    // that is absent, of another kind or of other content.
    const auto with_chunk = [&](const char* info) {
        return replaced(manifest, R"("created")", R"("chunks":{")" + id + R"(":)" + info + R"(},"created")");
    };
    const auto format = [](const char* versions) {
        return replaced(manifest, R"("version":2,"min_reader":2)", versions);
    };
    const Entry type{"mimetype", mimetype}, list{"manifest.json", manifest}, drawing{"document.json", document};
    // The first two cases hold sound entries but break the rule that the type comes first and
    // unpacked. The last is stored, so it fails for its size and not for its packing: 64 MiB are
    // 67108864 bytes, and one more is too many.
    const struct {
        std::vector<Entry> entries;
        std::string reason;
    } cases[] = {
        {{list, type, drawing}, "not a project file"},
        {{{"mimetype", mimetype, ZipMethod::deflate}, list, drawing}, "not a project file"},
        {{{"mimetype", "application/x-suite-other+zip"}}, R"(a project file of "other", not "vector")"},
        {{type, drawing}, "damaged: no manifest"},
        {{type, list}, "damaged: no document"},
        {{type, {"manifest.json", "{"}}, "damaged: manifest: EOF while parsing an object at line 1 column 1"},
        {{type, {"manifest.json", format(R"("version":3,"min_reader":3)")}}, "needs a newer version (format 3)"},
        {{type, {"manifest.json", format(R"("version":2,"min_reader":4)")}}, "damaged: version 2 readable from 4"},
        {{type, list, drawing, drawing}, "damaged: document.json twice"},
        {{type, list, drawing, {"../evil", ""}}, R"(damaged: entry name "../evil")"},
        {{type, list, drawing, {"parts/A.json", ""}}, R"(damaged: part name "parts/A.json")"},
        {{type, list, drawing, {"chunks/1.png", ""}}, R"(damaged: chunk name "chunks/1.png")"},
        {{type, {"manifest.json", with_chunk(R"({"kind":"bin","size":11})")}, drawing},
         "damaged: chunk " + id + " is missing"},
        {{type,
          {"manifest.json", with_chunk(R"({"kind":"png","size":11})")},
          drawing,
          {"chunks/" + id + ".bin", "hello world"}},
         "damaged: chunk " + id + " is not what the manifest says"},
        {{type,
          {"manifest.json", with_chunk(R"({"kind":"bin","size":11})")},
          drawing,
          {"chunks/" + id + ".bin", "hello_world"}},
         "damaged: chunk " + id + " does not match its content"},
        {{type, list, drawing, {"big", std::string((64 << 20) + 1, 'x')}},
         "over a limit: big unpacks to 67108865 bytes"},
    };
    for (const auto& c : cases) {
        write(c.entries);
        const auto contents = read_package(path);
        // A package that opens against expectation gives "", which then differs from the reason
        // and shows up as a failure without ending the loop.
        EXPECT_EQ(contents ? "" : contents.error().message, c.reason);
    }
    std::filesystem::remove(path);
    EXPECT_THAT(open_package(path).error().message, HasSubstr("can’t be found"));
}

TEST_F(Package, AnArchiveThatUnpacksToFarMoreIsRefused) {
    // ZipEntry::packing counts anything up to 1 MiB as 1, so the writer keeps these 2000 bytes
    // deflated.
    write({{"mimetype", mimetype}, {"bomb", std::string(2000, 'x'), ZipMethod::deflate}});
    std::string bytes = *read_file(path);
    // Sizes stand lowest byte first: 2000 is 0x7d0, hence d0 07 00 00. The explicit length 4 is
    // needed because the strings contain zeros.
    const std::string claimed("\xd0\x07\0\0", 4), huge("\0\0\0\x02", 4);  // 2000 bytes; 32 MiB
    // The size stands in the entry's header and again in the directory. The last occurrence is the
    // one in the directory, which is where ZipReader takes it from.
    bytes.replace(bytes.rfind(claimed), 4, huge);
    ASSERT_TRUE(write_file_replacing(path, bytes));
    EXPECT_THAT(read_package(path).error().message, HasSubstr("over a limit: bomb is packed "));
}

// Whatever opens can be saved, and what is saved opens.
TEST_F(Package, MutatedDrawingsAreRefusedOrMended) {
    auto drawing = write_document_json(varied_drawing(25, 1), {}).document;
    // The archives below hold no chunks, so the document must not list any.
    drawing.assets.clear();
    const std::string whole = json::write(drawing);
    // The fixed seed gives the same 600 texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    int opened = 0;
    for (int i = 0; i != 600; ++i) {
        std::string text = whole;
        const std::size_t at = random() % text.size(), length = random() % 20;
        // The three kinds of damage take turns, 200 times each. A length of 0 leaves the text
        // whole, and one that reaches past the end is cut short by erase and substr.
        switch (i % 3) {
            case 0: text[at] = "0123456789-{}[]\",:eE."[random() % 21]; break;
            case 1: text.erase(at, length); break;
            case 2: text.insert(at, text.substr(random() % text.size(), length)); break;
        }
        write({{"mimetype", mimetype}, {"manifest.json", manifest}, {"document.json", text}});
        const auto tab = open_package(path);
        if (!tab) continue;
        // Saves the 1st, 9th, 17th and so on of those that opened.
        if (++opened % 8 != 1) continue;  // a save waits for the disk
        ASSERT_EQ(save(*tab), "") << text;
        ASSERT_TRUE(open_package(path)) << text;
    }
    // Without this the test would pass even if every text were refused.
    EXPECT_GT(opened, 0);
}

TEST_F(Package, ASaveRefusesWhatWouldNotOpenAgain) {
    DocumentTab tab{DocumentState(drawing_with_picture())};
    ASSERT_EQ(save(tab), "");
    const std::string before = *read_file(path);
    DocumentState state = tab.history.state();
    state.swatches.edit().resize(10'001);
    EXPECT_EQ(save(DocumentTab(state)), "too many colours");
    Node nest;
    // Each round wraps the nest so far in another group, which makes the JSON deeper until the
    // save refuses it.
    for (int i = 0; i != 333; ++i) nest = {.id = 9, .kind = Group{{nest}}};
    EXPECT_EQ(save(DocumentTab(DocumentState(Document{.layers = {nest}}))), "too many groups within one another");
    // An entry kept from an opened package counts towards the limits too. This one is a byte over
    // the size that reading refuses.
    tab.package_extras.preserved["big"] = std::string((64 << 20) + 1, 'x');
    EXPECT_EQ(save(tab), "the drawing is too large");
    // None of the three refused saves may have touched the file.
    EXPECT_EQ(*read_file(path), before);
}

TEST_F(Package, ALongSaveLeavesWhatOthersSavedMeanwhile) {
    for (const bool keep_backup : {false, true}) {
        ASSERT_TRUE(write_file_replacing(path, "old"));
        int questions = keep_backup ? 2 : 1;  // the backup takes long, too
        // Says yes until the last question, then saves over the file as another program would and
        // says no. With a backup that is the second question, asked after the copy was made.
        const auto others_save = [&] { return --questions != 0 || !write_file_replacing(path, "theirs"); };
        EXPECT_FALSE(write_document_package(path, write_document_json(DocumentState(), {}), keep_backup, others_save));
        EXPECT_EQ(*read_file(path, 100), "theirs") << keep_backup;
    }
}

TEST_F(Package, AFileThatMustBeWrittenIntoIsKeptElsewhereFirst) {
    ASSERT_TRUE(write_file_replacing(path, "old"));
    namespace fs = std::filesystem;
    for (const bool takes_files : {true, false}) {
        std::string kept;
        const auto keep_copy = [&] { kept = *read_file(path); };
        fs::permissions(path, fs::perms(0666));
        // With 0555 no new file can be made beside the old one, so the save has to write into the
        // file itself. That is when keep_copy must be called.
        fs::permissions(path.parent_path(), fs::perms(takes_files ? 0777 : 0555));
        const uid_t us = geteuid();
        // The permissions are set before this, while the rights to do so are still there. Without
        // root the call changes nothing.
        ASSERT_EQ(seteuid(us == 0 ? 65534 : us), 0);  // root may write everywhere
        const auto written =
            write_document_package(path, write_document_json(DocumentState(), {}), false, {}, keep_copy);
        // The rights come back before the folder is opened up again, and before any check, so that
        // the folder can be cleared away.
        ASSERT_EQ(seteuid(us), 0);
        fs::permissions(path.parent_path(), fs::perms(0700));
        EXPECT_TRUE(written);
        // The copy is taken only in the round where the folder takes no files, and while the old
        // content is still there to read.
        EXPECT_EQ(kept.empty(), takes_files);
    }
}

TEST_F(Package, SettingsAreBroughtIntoTheirRange) {
    // Replaces the opening of the document up to "drawing", so it begins with a brace and ends
    // with that name.
    const std::string settings =
        R"({"settings":{"grid":0,"subdivisions":500,"bleed":-1},"swatches":[{"name":"","color":[2,0,0,1]}],)"
        R"("textStyles":[{"id":"a","name":"A","paragraph":true,"chars":{"family":"Inter","face":"","size":0}}],"drawing")";
    write({{"mimetype", mimetype},
           {"manifest.json", manifest},
           {"document.json", replaced(document, R"({"drawing")", settings)}});
    const auto tab = open_package(path);
    ASSERT_TRUE(tab) << tab.error().message;
    const DocumentState& state = tab->history.state();
    // Out of range values do not keep the drawing from opening: 0 becomes 72 here, 500 becomes
    // 100, -1 becomes 0 and a text size of 0 becomes 0.5.
    EXPECT_EQ(state.settings->grid, 72);
    EXPECT_EQ(state.settings->subdivisions, 100u);
    EXPECT_EQ(state.settings->bleed, 0);
    EXPECT_EQ(state.text_styles->at(0).chars.size, 0.5);
}
