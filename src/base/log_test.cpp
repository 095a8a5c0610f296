/*
 * Checks the log's levels, its file and the environment variable, then the reports of fatal
 * errors. The log is global to the process, so the tests that start it turn it off again, which
 * also closes the file in their temporary folder.
 */
#include "base/log.h"

#include <gtest/gtest.h>

#include <cassert>
#include <fstream>
#include <regex>
#include <thread>

#include "base/fatal.h"
#include "base/temporary_folder.h"
#include "base/version.h"

namespace {
std::string content(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}
}  // namespace

TEST(Log, ReportsUpToItsLevelToStandardErrorAndTheFile) {
    const TemporaryFolder folder;
    // This folder does not exist yet; start_log has to create it.
    const auto logs = folder.path / "logs";
    testing::internal::CaptureStderr();
    start_log(LogLevel::info, logs);
    log_info("shell::ai", "AI Connect: {}", "off");
    log_debug("shell::ai", "nobody asked");
    start_log(LogLevel::off);
    log_error("shell::ai", "too late");
    // Standard error gets the line without the time, which only the file carries.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[INFO shell::ai] AI Connect: off\n");
    const std::regex line(R"(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d \[INFO shell::ai\] AI Connect: off\n)");
    EXPECT_TRUE(std::regex_match(content(logs / "app.log"), line)) << content(logs / "app.log");
}

TEST(Log, AFullFileMovesAside) {
    const TemporaryFolder folder;
    const auto log = folder.path / "app.log";
    // Exactly 1 MiB is not yet too much. The stream is a temporary, closed at the end of the
    // statement, so the size is complete when the log starts.
    std::ofstream(log) << std::string(1 << 20, 'x');
    start_log(LogLevel::warn, folder.path);
    EXPECT_FALSE(exists(folder.path / "app.1.log"));
    std::ofstream(log, std::ios::app) << 'x';
    start_log(LogLevel::warn, folder.path);
    start_log(LogLevel::off);
    EXPECT_EQ(file_size(folder.path / "app.1.log"), (1 << 20) + 1);
    // The first file has moved away and nothing was reported since, so the new one is empty.
    EXPECT_EQ(file_size(log), 0);
}

TEST(Log, TheEnvironmentChoosesTheLevel) {
    const struct {
        const char* word;
        LogLevel level;
    } cases[] = {
        {"TRACE", LogLevel::trace},
        {"error", LogLevel::error},
        {"off", LogLevel::warn},
        {" debug", LogLevel::warn},
        {"", LogLevel::warn}};
    for (const auto& c : cases) {
        setenv("PDF_EDITOR_LOG", c.word, 1);
        EXPECT_EQ(log_level_from_environment(), c.level) << c.word;
    }
    unsetenv("PDF_EDITOR_LOG");
    EXPECT_EQ(log_level_from_environment(), LogLevel::warn);
}

TEST(FatalDeathTest, LeavesAReport) {
    const TemporaryFolder folder;
    const auto last_lines = [&] {
        const std::string report = content(folder.path / "last-panic.txt");
        EXPECT_TRUE(report.starts_with(std::string(app_version) + " "));
        // The first line ends in a process number that differs from run to run, so it is cut off.
        return report.substr(report.find('\n') + 1);
    };
    // EXPECT_DEATH runs this in a child process, so the folder and the handler set here do not
    // stay in the test program.
    const auto break_promise = [&](bool by_assert) {
        report_fatal_errors_in(folder.path);
        assert(!by_assert);
        // An exception that leaves a thread's function calls terminate, and an int has no message
        // to show.
        std::thread([] { throw 3; }).join();
    };
    // Standard error must stay empty, because the report goes to the file.
    EXPECT_DEATH(break_promise(false), "^$");
    EXPECT_EQ(last_lines(), "\nnon-string panic payload\n");
    EXPECT_DEATH(break_promise(true), "^$");
    const std::string lines = last_lines();
    EXPECT_TRUE(lines.ends_with("\n!by_assert\n")) << lines;
    std::string place;
    // Turns each pair of digits back into a byte; scrambling again with the same seed then reveals
    // the place.
    for (std::size_t i = 0; lines[i] != '\n'; i += 2)
        place += static_cast<char>(std::stoi(lines.substr(i, 2), nullptr, 16));
    EXPECT_NE(scramble(place, fatal_place_seed).find("log_test.cpp:"), std::string::npos);
}
