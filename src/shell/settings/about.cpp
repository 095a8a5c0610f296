// The settings' page about the program itself.
#include "base/file_url.h"
#include "base/version.h"
#include "editor/actions.h"
#include "gui/kit/theme.h"
#include "platform/system.h"
#include "shell/settings/pages.h"
#include "shell/settings/rows.h"
#include "shell/update/updates.h"
#include "ui/brand_logo.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

El heading() {
    const std::string version = fill(tr("Version {version}"), {{"version", app_version}});
    return row().items(Center).gap(16).add(
        BrandLogo{56},
        col().gap(2).add(
            text(app_name).font(16, 22, 600), text_in(type::small, version).color(theme().muted_foreground)));
}

El support() {
    constexpr const char* address = SUPPORT_ADDRESS;  // a setting of the build
    if (!*address) return {};
    return settings_row(
        tr("Support"), address,
        row().add(Button{.id = "write-support",
                         .label = tr("Write to us"),
                         .icon = {"mail"},
                         .action = action("shell::ContactSupport")}));
}

El update_checks() {
    const Entity<Updates> all = updates();
    if (!all) return {};
    const Text title = tr("Check for updates automatically");
    const auto change = [](bool on) { change_preferences([on](Preferences& p) { p.check_updates = on; }); };
    return settings_row(
        title, tr("Once a day. A note appears when a new version is out; nothing installs without you."),
        row().items(Center).gap(12).add(
            Button{.id = "check-updates",
                   .label = all->checking() ? tr("Checking…") : tr("Check Now"),
                   .action = action("shell::CheckForUpdates"),
                   .disabled = all->checking()},
            Switch{.id = "check-updates-auto", .on = preferences().check_updates, .on_change = change, .name = title}));
}

void open_logs() {
    const auto folders = platform::folders(std::string(app_id));
    if (!folders) return;
    const std::filesystem::path logs = folders->data / "logs";
    std::error_code ignored;
    create_directories(logs, ignored);
    open_url(file_url(logs));
}

}  // namespace

El about_page() {
    const El facts = settings_group({
        support(),
        update_checks(),
        settings_row(tr("Log files"), tr("Support may ask for these. They hold no document content."),
                     row().add(Button{.id = "open-logs", .label = tr("Open folder"), .on_click = open_logs})),
    });
    El page = col().gap(20).add(heading(), facts);
    if (const El models = acknowledgements())
        page.add(col().gap(10).add(text_in(type::section, tr("Acknowledgements")), models));
    return page;
}
