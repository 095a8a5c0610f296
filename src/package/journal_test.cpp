#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <fstream>

#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "package/sessions.h"
#include "varied_drawing.h"

namespace fs = std::filesystem;

namespace {
using testing::UnorderedElementsAre;

struct Journal : testing::Test {
    TemporaryFolder folder;
    fs::path session = folder.path / "0123456789abcdef";
    DocumentTab tab{varied_drawing(50, 1), "Poster.qvec"};
    Time now = Time() + std::chrono::hours(1);

    void SetUp() override {
        fs::create_directory(session);
        tab.number = 10;
    }
    void edit(std::string name) {
        DocumentState state = tab.history.state();
        state.drawing.artboards[0].name = std::move(name);
        tab.history.commit("Rename", std::move(state), {}, now);
    }
    void write(const fs::path& file, std::string_view text) { std::ofstream(session / file) << text; }
    std::vector<std::string> files(const fs::path& in) {
        std::vector<std::string> names;
        for (const auto& file : fs::directory_iterator(in)) names.push_back(file.path().filename().string());
        return names;
    }
};
}  // namespace

TEST_F(Journal, KeepsUnsavedWorkForTheNextStart) {
    EXPECT_EQ(autosave_document(tab, session, now), AutosaveOutcome::unchanged);
    EXPECT_THAT(files(session), UnorderedElementsAre());
    edit("Front");
    tab.package_extras.preserved["notes/a.txt"] = "\xff of a newer program";
    EXPECT_EQ(autosave_document(tab, {}, now), AutosaveOutcome::failed);
    EXPECT_EQ(autosave_document(tab, session, now), AutosaveOutcome::written);
    EXPECT_THAT(files(session), UnorderedElementsAre("10.json", "10.journal"));
    EXPECT_FALSE(tab.history.first_change_time);

    const auto entries = scan_document_journal(session);
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(entries[0].info.name, "Poster.qvec");
    const auto contents = read_journal(entries[0].copy);
    ASSERT_TRUE(contents) << contents.error().message;
    const auto recovered = document_from_package(*contents, "Poster");
    ASSERT_TRUE(recovered);
    EXPECT_EQ(recovered->history.state(), tab.history.state());
    EXPECT_EQ(recovered->package_extras.preserved, tab.package_extras.preserved);
    entries[0].discard();
    EXPECT_FALSE(fs::exists(session));
}

TEST_F(Journal, WritesPicturesOnceAndRemovesThemBehindTheState) {
    auto journal = *DocumentJournal::open(session, 10);
    auto contents = write_document_json(tab.history.state(), {});
    const JournalInfo info = journal_info(tab);
    EXPECT_EQ(journal->write(contents, 1, info)->chunks, 1u);
    journal = *DocumentJournal::open(session, 10);
    EXPECT_EQ(journal->write(contents, 3, info)->chunks, 0u);

    write("10.journal/chunks/stray.txt", "");
    contents.chunks.clear();
    contents.document.assets.clear();
    EXPECT_EQ(journal->write(contents, 2, info)->bytes, 0u) << "an older state must not replace a newer one";
    EXPECT_EQ(files(session / "10.journal/chunks").size(), 2u);
    EXPECT_GT(journal->write(contents, 4, info)->bytes, 0u);
    EXPECT_THAT(files(session / "10.journal/chunks"), UnorderedElementsAre("stray.txt"));

    fs::remove_all(session);
    EXPECT_GT(journal->write(contents, 5, info)->bytes, 0u) << "after somebody has tidied up";

    journal->discard();
    EXPECT_TRUE(journal->write(contents, 6, info)) << "a write that was under way when the drawing was closed";
    EXPECT_THAT(files(session), UnorderedElementsAre());
}

TEST_F(Journal, AFailedWriteKeepsTheLastGoodState) {
    edit("one");
    ASSERT_EQ(autosave_document(tab, session, now), AutosaveOutcome::written);
    const auto before = *read_file(session / "10.journal/state.json");
    fs::permissions(session / "10.journal/state.json", fs::perms(0444));
    edit("two");
    EXPECT_EQ(autosave_document(tab, session, now), AutosaveOutcome::failed);
    EXPECT_EQ(*read_file(session / "10.journal/state.json"), before);
}

TEST_F(Journal, DamagedJournalsAreRefusedWithTheirReason) {
    edit("one");
    ASSERT_EQ(autosave_document(tab, session, now), AutosaveOutcome::written);
    const fs::path journal = session / "10.journal";
    const std::string state = *read_file(journal / "state.json");
    const auto reason = [&](const std::string& text) {
        std::ofstream(journal / "state.json") << text;
        const auto contents = read_journal(journal);
        return contents ? "" : contents.error().message;
    };
    EXPECT_EQ(reason(state), "");
    EXPECT_THAT(reason(state + "x"), testing::StartsWith("damaged: trailing characters at line 1"));
    EXPECT_THAT(reason(R"({"document":{"drawing":null},)" + state.substr(1)), testing::StartsWith("damaged: "));
    const fs::path picture = journal / "chunks" / files(journal / "chunks")[0];
    std::ofstream(picture, std::ios::app) << "more";
    EXPECT_THAT(reason(state), testing::EndsWith("is not what the manifest says"));
    fs::remove(picture);
    EXPECT_EQ(reason(state), "there is no such file or folder");
}

TEST_F(Journal, FindsWhatEndedRunsLeft) {
    const std::string info = R"({"name":"A","saved_at":-1,"more":[]})";
    for (const char* name : {"7", "+8", "4294967295", "4294967296", "-7", "7a"}) {
        write(name + std::string(".json"), info);
        fs::create_directory(session / (name + std::string(".journal")));
    }
    write("9.json", info);  // without a copy
    write("11.json", R"(["B","/b.svg",5])");
    write("11.pdf", "");
    write("12.json", R"({"name":"A","saved_at":1.5})");
    write("12.pdf", "");
    std::vector<std::string> found;
    for (const auto& entry : scan_document_journal(session)) found.push_back(entry.copy.filename().string());
    EXPECT_THAT(found, UnorderedElementsAre("7.journal", "+8.journal", "4294967295.journal", "11.pdf"));
}

TEST_F(Journal, OffersWorkWhoseInfoFileIsMissingOrDamaged) {
    edit("one");
    ASSERT_EQ(autosave_document(tab, session, now), AutosaveOutcome::written);
    for (const char* info : {"{\"name\":", ""}) {
        write("10.json", info);
        if (!*info) fs::remove(session / "10.json");
        const auto found = scan_document_journal(session);
        ASSERT_EQ(found.size(), 1u);
        EXPECT_EQ(found[0].info.name, "Untitled");
        EXPECT_GT(found[0].info.saved_at, 1'000'000'000);
        EXPECT_TRUE(read_journal(found[0].copy));
    }
}

TEST_F(Journal, WhatIsLeftOfARemovedCopyIsNotOffered) {
    edit("one");
    ASSERT_EQ(autosave_document(tab, session, now), AutosaveOutcome::written);
    const auto found = scan_document_journal(session);
    ASSERT_EQ(found.size(), 1u);
    rlimit before{};
    getrlimit(RLIMIT_NOFILE, &before);
    rlimit none = before;
    none.rlim_cur = 0;  // no folder can be opened, and so none emptied
    setrlimit(RLIMIT_NOFILE, &none);
    found[0].discard();
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_TRUE(fs::exists(found[0].copy));
    EXPECT_TRUE(scan_document_journal(session).empty());
}

TEST_F(Journal, OnlyEndedRunsOfferTheirWork) {
    const fs::path recovery = folder.path / "recovery";
    Session running = claim_session(recovery), ended = claim_session(recovery);
    EXPECT_TRUE(claim_session(recovery).lock) << "of a run that had nothing to keep";
    for (const Session* each : {&running, &ended}) {
        edit(each->folder);
        tab.journal.reset();
        ASSERT_EQ(autosave_document(tab, each->folder, now), AutosaveOutcome::written);
    }
    ended.lock.reset();

    auto offered = find_unsaved_work(recovery);
    ASSERT_EQ(offered.size(), 1u);
    EXPECT_EQ(offered[0].session, ended.folder);
    EXPECT_EQ(find_unsaved_work(recovery).size(), 0u) << "another run offers it already";
    EXPECT_EQ(files(recovery).size(), 2u);
    offered.clear();
    EXPECT_EQ(find_unsaved_work(recovery).size(), 1u);
}
