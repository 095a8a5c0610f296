// Which models the program offers for download: a TOML file that the build puts into it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "base/texts.h"
#include "json/record.h"

enum class ModelKind : std::uint8_t { speech, subject, people, language, translate, runtime };
std::span<const std::string_view> names(ModelKind);

struct ModelFile {
    std::string name;
    std::optional<std::string> platform;  // none: for every computer
    std::uint64_t size = 0;
    std::string sha256;
    std::optional<std::string> upstream, archive, archive_sha256, member;  // where whoever publishes it has it from

    bool operator==(const ModelFile&) const = default;
    static const json::Record& record();
};

struct Model {
    std::string id, name, version;  // files are stored, and fetched, under name/version/
    ModelKind kind{};
    std::uint8_t quality = 0;
    std::optional<std::string> needs;  // another model, by its id
    std::string licence, weights_licence, project, source;
    std::vector<ModelFile> files;

    bool operator==(const Model&) const = default;
    static const json::Record& record();
};

struct ModelsManifest {
    std::uint32_t format = 1;
    std::string base_url;
    std::vector<Model> models;

    const Model* find(std::string_view id) const;
    static const json::Record& record();
};

Result<ModelsManifest> read_models_manifest(std::string_view text);
const ModelsManifest& models_manifest();  // without models where the build has none

// What people call it, and what it does.
struct ModelLabel {
    std::string title;
    Tr detail;
};
ModelLabel model_label(std::string_view id);
