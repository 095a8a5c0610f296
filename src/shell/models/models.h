// Downloads of models that are going on, each on a thread of its own.
#pragma once

#include <map>
#include <thread>

#include "gui/core/entity.h"
#include "shell/models/files.h"

class Models : public gui::Object {
public:
    Models(const ModelsManifest& manifest, std::filesystem::path folder, bool allow_local = false)
        : manifest(manifest), folder(std::move(folder)), allow_local_(allow_local) {}

    const ModelsManifest& manifest;
    const std::filesystem::path folder;

    std::optional<double> progress(const Model& model) const;  // while it is being downloaded
    void start(const Model& model);
    void cancel(const Model& model);
    void remove(const Model& model);
    bool is_needed(const Model& model) const;  // by another one that is installed

private:
    struct Running {
        double progress = 0;
        std::jthread thread;
    };
    void finish(const Model& model, const std::expected<void, ModelError>& done);

    std::map<const Model*, Running> running_;
    const bool allow_local_;
};

// The program's own; null where the build lists none, or there is no folder for them.
gui::Entity<Models> models();
