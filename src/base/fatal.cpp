/*
 * Turns a failed assert or an uncaught exception into one short report and then aborts. Both
 * __assert_fail and the terminate handler lead to end_program, which looks at report_folder: while
 * it is empty the report goes to standard error, afterwards to a file. Asserts take this path from
 * the start, exceptions only once report_fatal_errors_in has installed the handler.
 */
#include "base/fatal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <exception>

#include "base/hash.h"
#include "base/version.h"

namespace {
std::filesystem::path report_folder;

[[noreturn]] void end_program(const std::string& place, const char* message) {
    if (report_folder.empty()) {
        std::fprintf(stderr, "%s: %s\n", place.c_str(), message);
        std::abort();
    }
    // With an error code a failure here does not throw a second time while the program is already
    // ending.
    std::error_code ignored;
    std::filesystem::create_directories(report_folder, ignored);
    const std::string report =
        std::string(app_version) + " " + std::to_string(getpid()) + "\n" + to_hex(scramble(place, fatal_place_seed)) +
        "\n" + message + "\n";
    const std::filesystem::path path = report_folder / "last-panic.txt";
    // Truncating keeps only the latest report. If the file cannot be opened, the write fails on -1
    // and the program still aborts.
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    [[maybe_unused]] const ssize_t written = write(file, report.data(), report.size());
    std::abort();
}

[[noreturn]] void end_on_exception() {
    try {
        // Terminate can also be called with no exception in flight; the pointer is then null and
        // the last line of this function reports.
        if (const auto thrown = std::current_exception()) std::rethrow_exception(thrown);
    } catch (const std::exception& exception) {
        end_program("", exception.what());
    } catch (...) {
    }
    end_program("", "non-string panic payload");
}
}  // namespace

// The C library's assert ends in this function, which a program may bring itself.
extern "C" [[noreturn]] void __assert_fail(const char* promise, const char* file, unsigned line, const char*) noexcept {
    end_program(std::string(file) + ":" + std::to_string(line), promise);
}

void report_fatal_errors_in(const std::filesystem::path& folder) {
    report_folder = folder;
    std::set_terminate(end_on_exception);
}

// The key bytes depend on the seed alone, so a second pass cancels the first. A seed of zero would
// stay zero and change nothing.
std::string scramble(std::string_view bytes, std::uint64_t seed) {
    std::string scrambled(bytes);
    for (char& byte : scrambled) {  // Marsaglia's xorshift, with its product's highest byte as the key
        seed ^= seed >> 12;
        seed ^= seed << 25;
        seed ^= seed >> 27;
        byte = static_cast<char>(byte ^ static_cast<char>(seed * 0x2545f4914f6cdd1d >> 56));
    }
    return scrambled;
}
