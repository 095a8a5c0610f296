/*
 * Downloads the files of a model and of the one that it needs, and tells which are there already.
 * download lists the missing files, sums their sizes for the progress and hands each to
 * fetch_file, which hashes the bytes as it writes them and finishes the file only once size and
 * checksum agree. is_installed looks at place and size alone; the checksum is computed just while
 * fetching.
 */
#include "shell/models/files.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/http.h"
#include "base/save_file.h"
#include "base/sha256.h"
#include "base/version.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view platform_tag = "linux-x86_64";

using Wanted = std::vector<std::pair<const Model*, const ModelFile*>>;

void add_missing(Wanted& all, const Model& model, const fs::path& folder) {
    for (const ModelFile* file : files_for_this_computer(model))
        if (!is_installed(folder, model, *file)) all.emplace_back(&model, file);
}

std::unexpected<ModelError> failed(std::string reason) {
    return std::unexpected(ModelError{ModelError::Kind::failed, std::move(reason)});
}
std::unexpected<ModelError> damaged(const ModelFile& file) {
    return std::unexpected(
        ModelError{ModelError::Kind::damaged, fmt::format("the model file {} does not match its checksum", file.name)});
}

std::expected<void, ModelError> fetch_file(const ModelDownload& job, const Model& model, const ModelFile& file,
                                           const std::function<void(std::uint64_t)>& arrived, std::stop_token stop) {
    const fs::path place = job.folder / model.name / model.version;
    std::error_code error;
    fs::create_directories(place, error);
    if (error) return failed("file: " + error.message());
    auto target = FileReplacement::begin(place / file.name);
    if (!target) return failed("file: " + target.error().message);

    const Request request{
        .url = fmt::format("{}{}/{}/{}", job.manifest.base_url, model.name, model.version, file.name),
        .agent = fmt::format("{}/{} models", app_key, app_version),
        .allow_local = job.allow_local};
    Sha256 hash;
    std::uint64_t size = 0;
    const auto take = [&](std::string_view piece) -> Result<void> {
        size += piece.size();
        // Ends the fetch before the excess is hashed or written. `size` stays above file.size,
        // which tells this case from a network error afterwards.
        if (size > file.size) return fail("too large");
        hash.add(piece);
        if (auto written = target->write(piece); !written) return fail("file: " + written.error().message);
        arrived(size);
        return {};
    };
    const auto fetched = fetch(request, take, stop);
    // The order matters: a file that is too large and a stop both make the fetch fail as well, so
    // they are told apart before the general error.
    if (size > file.size) return damaged(file);
    if (!fetched && stop.stop_requested()) return std::unexpected(ModelError{ModelError::Kind::cancelled, "cancelled"});
    if (!fetched) return failed("download: " + fetched.error().message);
    // A file that ended too early arrives here with a successful fetch, and its size gives it
    // away.
    if (size != file.size || to_hex(hash.finish()) != file.sha256) return damaged(file);
    if (auto finished = target->finish(); !finished) return failed("file: " + finished.error().message);
    return {};
}

}  // namespace

ModelFiles files_for_this_computer(const Model& model) {
    ModelFiles files;
    for (const ModelFile& file : model.files)
        if (!file.platform || *file.platform == platform_tag) files.push_back(&file);
    return files;
}

bool runs_here(const Model& model, const ModelsManifest& all) {
    // A model that needs no other stands in for its own need. An id that the list lacks gives null
    // and so false; download relies on that when it dereferences the result of find.
    const Model* needed = model.needs ? all.find(*model.needs) : &model;
    return needed && !files_for_this_computer(model).empty() && !files_for_this_computer(*needed).empty();
}

bool is_installed(const fs::path& folder, const Model& model, const ModelFile& file) {
    const fs::path path = folder / model.name / model.version / file.name;
    std::error_code missing;
    return fs::is_regular_file(path, missing) && fs::file_size(path, missing) == file.size;
}
bool is_installed(const fs::path& folder, const Model& model) {
    // True for a model without files for this computer, as all_of holds for an empty list.
    // Models::is_needed therefore asks runs_here first.
    return std::ranges::all_of(
        files_for_this_computer(model), [&](const ModelFile* file) { return is_installed(folder, model, *file); });
}

std::expected<void, ModelError> download(
    const ModelDownload& job, const std::function<void(double)>& progress, std::stop_token stop) {
    if (!runs_here(job.model, job.manifest))
        return failed(fmt::format("the model {} is not made for this computer", job.model.id));
    Wanted wanted;
    if (job.model.needs) add_missing(wanted, *job.manifest.find(*job.model.needs), job.folder);
    add_missing(wanted, job.model, job.folder);

    std::uint64_t total = 0, done = 0;
    for (const auto& [model, file] : wanted) total += file->size;
    for (const auto& [model, file] : wanted) {
        // `size` is what has arrived of the current file. With files of 300 and 100 bytes, half of
        // the second gives (300 + 50) / 400 = 0.875. If nothing is missing, the loop does not run
        // and nothing is divided by the zero total.
        const auto arrived = [&](std::uint64_t size) { progress(double(done + size) / double(total)); };
        // Files finished before a failure stay, so the next attempt skips them in add_missing.
        if (auto fetched = fetch_file(job, *model, *file, arrived, stop); !fetched) return fetched;
        done += file->size;
    }
    progress(1);
    return {};
}
