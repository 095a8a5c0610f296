// The settings' page of the models that run on this computer.
#include "shell/models/models.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "shell/settings/pages.h"
#include "shell/settings/rows.h"

using namespace gui;

namespace {

// "1.5 GB", which stays on one line.
std::string size_text(const Model& model) {
    const auto with_unit = [](Tr unit, const std::string& number) {
        std::string text = fill(unit, {{"n", number}});
        if (const std::size_t space = text.find(' '); space != text.npos) text.replace(space, 1, "\u00a0");
        return text;
    };
    double bytes = 0;
    for (const ModelFile* file : files_for_this_computer(model)) bytes += double(file->size);
    if (bytes < 1e9) return with_unit(tr("{n} MB"), fmt::to_string(std::max(1.0, std::round(bytes / 1e6))));
    std::string number = fmt::format("{:.1f}", bytes / 1e9);
    if (language() != Language::en) std::ranges::replace(number, '.', ',');
    return with_unit(tr("{n} GB"), number);
}

El row_of(Models& all, const Model& model) {
    const auto button = [&](const char* name, Tr label, void (Models::*press)(const Model&), bool disabled = false) {
        return row().add(Button{
            .id = fmt::format("model-{}-{}", name, model.id),
            .label = label,
            .on_click = all.bind(press, std::cref(model)),
            .disabled = disabled});
    };
    std::string state;
    El control;
    if (const auto progress = all.progress(model)) {
        state = fill(tr("Downloading {n}%"), {{"n", fmt::format("{:.0f}", std::floor(*progress * 100))}});
        control = button("cancel", tr("Cancel"), &Models::cancel);
    } else if (!runs_here(model, all.manifest)) {
        state = tr("Not available on this computer");
    } else if (is_installed(all.folder, model)) {
        state = fill(tr("Downloaded, {size}"), {{"size", size_text(model)}});
        control = button("delete", tr("Delete"), &Models::remove, all.is_needed(model));
    } else {
        state = fill(tr("Not downloaded, {size}"), {{"size", size_text(model)}});
        control = button("download", tr("Download"), &Models::start);
    }
    const ModelLabel label = model_label(model.id);
    return settings_row(label.title, fmt::format("{} {}", label.detail.text(), state), control);
}

}  // namespace

El models_page() {
    const Entity<Models> all = models();
    if (!all) return {};
    std::vector<El> rows;
    for (const Model& model : all->manifest.models) rows.push_back(row_of(*all, model));
    return settings_group(rows);
}

El acknowledgements() {
    const Entity<Models> all = models();
    if (!all) return {};
    constexpr std::string_view web = "https://";  // which nobody needs to read
    std::vector<El> rows;
    const std::vector<Model>& listed = all->manifest.models;
    for (const Model& model : listed) {
        const auto same = [&](const Model& other) { return other.project == model.project; };
        if (&*std::ranges::find_if(listed, same) != &model) continue;
        std::vector<std::string_view> licences;
        for (const Model& other : listed)
            if (same(other) && !std::ranges::count(licences, other.licence)) licences.push_back(other.licence);
        const std::string detail = fill(
            tr("{project}, {licence} licence"),
            {{"project", std::string_view(model.project).substr(model.project.starts_with(web) ? web.size() : 0)},
             {"licence", fmt::format("{}", fmt::join(licences, ", "))}});
        const Text title =
            model.kind == ModelKind::translate ? Text(tr("Translation models")) : model_label(model.id).title;
        rows.push_back(settings_row(
            title, detail,
            row().add(Button{
                .id = "ack-" + model.id,
                .icon = {"external-link"},
                .kind = ButtonKind::quiet,
                .on_click = [url = model.project] { open_url(url); },
                .tooltip = tr("Open the project’s page")})));
    }
    return settings_group(rows);
}
