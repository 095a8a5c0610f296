// The settings' page of AI Connect: on and off, and the assistants that find their way here.
#include <fmt/format.h>

#include "base/log.h"
#include "base/version.h"
#include "gui/kit/theme.h"
#include "shell/ai/assistants.h"
#include "shell/ai/connect.h"
#include "shell/settings/pages.h"
#include "shell/settings/rows.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

std::string with_app(Tr text) { return fill(text, {{"app", app_name}}); }

// What the settings files of the assistants say. They are read and written in the background.
struct Setup final : Object {
    std::vector<SetupStatus> statuses;  // one for each assistant; none until they are known
    Text note;                          // what came of the last change

    void look();  // again when some time has passed
    void change(const Assistant& assistant, bool add);

private:
    double looked_at_ = -1e9;
};

void Setup::look() {
    constexpr double fresh = 3000;
    if (now() - looked_at_ < fresh) return;
    looked_at_ = now();
    const auto look = [] {
        std::vector<SetupStatus> found;
        if (const auto folders = assistant_folders())
            for (const Assistant& one : assistants()) found.push_back(setup_status(one, *folders, our_entry()));
        return found;
    };
    background(look).then(Weak<Setup>(*this), [](Setup& setup, std::vector<SetupStatus> found) {
        if (setup.statuses == found) return;
        setup.statuses = std::move(found);
        setup.notify();
    });
}

void Setup::change(const Assistant& assistant, bool add) {
    const auto work = [&assistant, add] {
        const auto folders = assistant_folders();
        const auto done =
            folders ? (add ? set_up : take_out)(assistant, *folders, our_entry()) : fail("no home folder");
        if (!done)
            log_warn("shell::ai::page", "AI Connect setup for {} failed: {}", assistant.name, done.error().message);
        return done.has_value();
    };
    background(work).then(Weak<Setup>(*this), [&assistant, add](Setup& setup, bool done) {
        const Tr outcome =
            !done ? tr("The settings of {assistant} could not be changed. They were left as they were.")
            : add ? tr("Done. Restart {assistant} to finish.")
                  : tr("Removed. Restart {assistant} to finish.");
        setup.note = fill(outcome, {{"assistant", assistant.name}});
        setup.looked_at_ = -1e9;
        setup.notify();
    });
}

const Entity<Setup>& setup() {
    if (!global<Entity<Setup>>()) set_global(make<Setup>());
    return *global<Entity<Setup>>();
}

std::string status_text(const AiConnect& connect) {
    if (!connect.is_on())
        return connect.problem() ? with_app(*connect.problem()) : std::string(tr("Off", "AI Connect"));
    const std::vector<std::string> clients = connect.clients();
    if (clients.empty()) return std::string(tr("Waiting for an assistant"));
    return fill(tr("Connected: {clients}"), {{"clients", fmt::format("{}", fmt::join(clients, ", "))}});
}

El session(AiConnect& connect) {
    const Text title = tr("On for this session");
    std::vector<El> rows{
        settings_row(
            title, with_app(tr("Stays on until you turn it off or quit {app}. Turning it off disconnects at once.")),
            row().add(Switch{.id = "ai-connect-session",
                             .on = connect.is_on(),
                             .on_change = connect.bind(&AiConnect::turn),
                             .name = title})),
        settings_row(status_text(connect), {}, row())};
    if (connect.allows_changes())
        rows.push_back(settings_row(
            tr("Changes are allowed without asking until the end of this session."), {},
            row().add(Button{.id = "ai-ask-again",
                             .label = tr("Ask Every Time"),
                             .on_click = connect.bind(&AiConnect::ask_every_time)})));
    return settings_group(rows);
}

El assistant_row(const Assistant& assistant, SetupStatus status, bool can_set_up) {
    El buttons = row().gap(8);
    const auto button = [&](Tr label, bool add) {
        buttons.add(Button{
            .id = fmt::format("ai-setup-{}-{}", assistant.key, int(add)),
            .label = label,
            .kind = add ? ButtonKind::primary : ButtonKind::normal,
            .on_click = setup()->bind(&Setup::change, std::cref(assistant), add)});
    };
    if (status == SetupStatus::set_up || status == SetupStatus::elsewhere) button(tr("Remove"), false);
    if (status == SetupStatus::elsewhere && can_set_up) button(tr("Update"), true);
    if ((status == SetupStatus::missing || status == SetupStatus::not_set_up) && can_set_up) button(tr("Set Up"), true);

    const auto words = [&]() -> std::string {
        switch (status) {
            case SetupStatus::missing: return std::string(tr("Not found on this computer"));
            case SetupStatus::not_set_up: return std::string(tr("Not set up yet"));
            case SetupStatus::set_up: return std::string(tr("Set up", "is ready"));
            case SetupStatus::elsewhere: return with_app(tr("Set up for {app} in another folder"));
            case SetupStatus::unreadable: return std::string(tr("Its settings file could not be read"));
        }
        return {};
    };
    return settings_row(assistant.name, words(), buttons);
}

El assistants_here() {
    const bool can_set_up = !runs_from_temporary_place();
    std::vector<El> rows{settings_row(
        tr("Assistants on this computer"),
        with_app(tr("Set Up adds {app} to the assistant. Restart the assistant afterwards.")), row())};
    if (!can_set_up)
        rows.push_back(settings_row(
            with_app(tr("{app} is running from a temporary place. Install it and open it from "
                        "there, then set up assistants.")),
            {}, row()));
    setup()->look();
    for (std::size_t i = 0; i != setup()->statuses.size(); ++i)
        rows.push_back(assistant_row(assistants()[i], setup()->statuses[i], can_set_up));
    if (!setup()->note.empty()) rows.push_back(settings_row(setup()->note, {}, row()));
    return settings_group(rows);
}

void copy_instructions() {
    clipboard().set_text(setup_instructions(our_entry()));
    setup()->note = tr("Copied");
    setup()->notify();
}

}  // namespace

El ai_connect_page() {
    const Entity<AiConnect> connect = ai_connect();
    if (!connect) return {};
    const std::string about = with_app(tr(
        "Let an AI assistant on this computer, such as Claude or Codex, work with {app}. It can read the documents "
        "you have open and make the changes you approve. Every change can be undone."));
    const El others = settings_row(
        tr("Other assistants"), tr("Copy the settings and paste them into any app that works with MCP servers."),
        row().add(Button{
            .id = "ai-copy-settings", .label = tr("Copy Settings"), .icon = {"copy"}, .on_click = copy_instructions}));
    return col().gap(16).add(text_in(type::body, about).color(theme().muted_foreground), session(*connect),
                             assistants_here(), settings_group({others}));
}
