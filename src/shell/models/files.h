// The files of models: folder/name/version/file, each as the manifest describes it.
#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>

#include "shell/models/manifest.h"

using ModelFiles = std::vector<const ModelFile*>;
ModelFiles files_for_this_computer(const Model& model);
bool runs_here(const Model& model, const ModelsManifest& all);  // with the one that it needs

bool is_installed(const std::filesystem::path& folder, const Model& model, const ModelFile& file);
bool is_installed(const std::filesystem::path& folder, const Model& model);  // all its files for this computer

struct ModelError {
    enum class Kind : std::uint8_t { failed, damaged, cancelled } kind = Kind::failed;
    std::string reason;
};
struct ModelDownload {
    const ModelsManifest& manifest;
    const Model& model;
    std::filesystem::path folder;
    bool allow_local = false;  // a test's own server
};
// Fetches what is missing of a model and of the one that it needs. A file gets its name once it has arrived whole and
// unchanged; what was there before a failure stays. `progress` goes from 0 to 1.
std::expected<void, ModelError> download(
    const ModelDownload& job, const std::function<void(double)>& progress, std::stop_token stop = {});
