/*
 * Runs each model download on a thread of its own and tells the views how it goes. An entry in
 * `running_`, keyed by the model's address, lasts from start to finish. The job's thread does not
 * touch that map: it hands progress and result over through gui::post, and the posted functions
 * first check that the Models object still exists.
 */
#include "shell/models/models.h"

#include <algorithm>

#include "base/log.h"
#include "base/version.h"
#include "gui/window/app.h"
#include "platform/system.h"
#include "ui/toast.h"

std::optional<double> Models::progress(const Model& model) const {
    const auto running = running_.find(&model);
    return running == running_.end() ? std::nullopt : std::optional(running->second.progress);
}

void Models::start(const Model& model) {
    if (running_.contains(&model)) return;
    const gui::Weak<Models> here = *this;
    const auto report = [here, &model, told = 0.0](double progress) mutable {
        // Drops steps below a hundredth, so a download posts about a hundred times at most,
        // however small its pieces.
        if (progress - told < 0.01) return;
        told = progress;
        gui::post([here, &model, progress] {
            const auto alive = here.lock();
            // Progress may come after the job has finished; without this test, operator[] would
            // bring its entry back.
            if (!alive || !alive->running_.contains(&model)) return;
            alive->running_[&model].progress = progress;
            alive->notify();
        });
    };
    const ModelDownload job{manifest, model, folder, allow_local_};
    try {
        running_[&model].thread = std::jthread([here, &model, job, report](std::stop_token stop) {
            // `done` is initialised on the job's thread, so the whole download runs there and only
            // its result is posted. The copied `job` still refers to the manifest and the model,
            // which must outlive the thread.
            gui::post([here, &model, done = download(job, report, stop)] {
                if (const auto alive = here.lock()) alive->finish(model, done);
            });
        });
    } catch (const std::system_error& error) {
        log_error("doc::jobs", "could not start a job thread: {}", error.what());
        finish(model, std::unexpected(ModelError{.reason = "the job ended without a result"}));
    }
    notify();
}

void Models::finish(const Model& model, const std::expected<void, ModelError>& done) {
    // Destroying the entry joins its jthread.
    running_.erase(&model);
    notify();
    // A cancelled download matches none of these branches and ends without a message.
    if (done)
        show_toast({.message = fill(tr("{name} is ready."), {{"name", model_label(model.id).title}}),
                    .symbol = {"circle-check"}});
    else if (done.error().kind == ModelError::Kind::damaged)
        show_toast({.message = tr("The file arrived damaged and was thrown away. Try again."), .sticky = true});
    else if (done.error().kind == ModelError::Kind::failed)
        show_toast({.message = fill(tr("The download did not finish: {reason}"), {{"reason", done.error().reason}}),
                    .sticky = true});
}

void Models::cancel(const Model& model) {
    // Only asks: the entry stays until the download returns and finish erases it.
    if (const auto running = running_.find(&model); running != running_.end()) running->second.thread.request_stop();
}

void Models::remove(const Model& model) {
    std::error_code failed;
    // Takes the versions below the name along. A folder that does not exist is no error to
    // remove_all.
    std::filesystem::remove_all(folder / model.name, failed);
    if (failed) log_warn("shell::ml", "a model could not be deleted: file: {}", failed.message());
    notify();
}

bool Models::is_needed(const Model& model) const {
    return std::ranges::any_of(manifest.models, [&](const Model& other) {
        return other.needs == model.id && runs_here(other, manifest) && is_installed(folder, other);
    });
}

gui::Entity<Models> models() {
    if (const auto* all = gui::global<gui::Entity<Models>>()) return *all;
    const auto folders = models_manifest().models.empty() ? std::nullopt : platform::folders(std::string(app_id));
    // Nothing is stored here, so a later call tries again. Otherwise the call below finds the
    // global just set.
    if (!folders) return {};
    gui::set_global(gui::make<Models>(models_manifest(), folders->models));
    return models();
}
