#include "shell/ai/approval.h"

#include <algorithm>

#include "gui/gui.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

constexpr double indent = 48;

struct Approval final : View {
    Question question;
    Fn<void(Consent)> answer;
    double shown_at = now();

    El render(Window&) override;

private:
    void choose(Consent consent, Window& window) {
        // A click that was meant for the drawing must not allow what has just come up under the pointer.
        constexpr double time_to_see = 500;
        if (consent != Consent::no && now() - shown_at < time_to_see) return;
        window.close_dialog(this);
        answer(consent);
    }

    El details() const;
    El preview() const;
};

El Approval::details() const {
    El all = col().gap(6).pad(Edges{.left = indent});
    for (const std::string& detail : question.details)
        all.add(row().gap(8).add(
            col().pad(Edges{.top = 7}).add(row().size(4).radius(2).bg(theme().muted_foreground).shrink(0)),
            text_in(type::body, detail)));
    return all;
}

El Approval::preview() const {
    constexpr std::size_t most = 12;
    El lines = col().gap(4).pad(10);
    for (std::size_t i = 0; i != std::min(most, question.preview.size()); ++i)
        lines.add(text_in(type::small, question.preview[i]));
    if (question.preview.size() > most)
        lines.add(text_in(type::small,
                          fill(tr("and {count} more"), {{"count", std::to_string(question.preview.size() - most)}}))
                      .color(theme().muted_foreground));
    return col()
        .pad(Edges{.left = indent})
        .add(col()
                 .id("ai-approval-preview")
                 .max_h(180)
                 .scroll_y()
                 .border(1, theme().border)
                 .radius(8)
                 .bg(theme().foreground.alpha(0.05f))
                 .add(lines));
}

El Approval::render(Window&) {
    const std::string title = fill(tr("{client} wants to do this"), {{"client", question.client}});
    El header =
        col().gap(4).add(text_in(type::title, title).role(Role::heading, title), text_in(type::body, question.summary));
    if (question.document)
        header.add(text_in(type::small, fill(tr("Document: {name}"), {{"name", *question.document}}))
                       .color(theme().muted_foreground));
    El all = col().gap(14).add(header);
    if (!question.details.empty()) all.add(details());
    if (!question.preview.empty()) all.add(preview());
    if (question.can_undo)
        all.add(text_in(type::small, tr("You can undo this afterwards with Undo.")).color(theme().muted_foreground));
    // The first one has the focus: keys that were meant for the drawing deny.
    return all.add(
        row()
            .wrap()
            .gap(8)
            .pad(Edges{.top = 4})
            .justify(End)
            .add(Button{.id = "ai-deny", .label = tr("Don’t Allow"), .on_click = bind(&Approval::choose, Consent::no)},
                 Button{.id = "ai-allow-session",
                        .label = tr("Allow for This Session"),
                        .kind = ButtonKind::quiet,
                        .on_click = bind(&Approval::choose, Consent::session)},
                 Button{.id = "ai-allow-once",
                        .label = tr("Allow Once"),
                        .kind = ButtonKind::primary,
                        .on_click = bind(&Approval::choose, Consent::once)}));
}

}  // namespace

Entity<View> ask(Window& window, Question question, Fn<void(Consent)> answer) {
    const auto view = make<Approval>();
    view->question = std::move(question);
    view->answer = answer;
    window.open_dialog(view, 480, [answer] { answer(Consent::no); });
    return view;
}
