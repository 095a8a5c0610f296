#include <gtest/gtest.h>

#include <QAccessible>
#include <QClipboard>
#include <QEventLoop>
#include <QGuiApplication>
#include <QMimeData>
#include <QScreen>
#include <QTimer>
#include <QUrl>
#include <QWindow>

#include "gui/platform/desktop.h"
#include "gui/test/described.h"

using namespace gui;

namespace {

void wait_for_a_frame() {
    QEventLoop loop;
    QTimer::singleShot(20, &loop, &QEventLoop::quit);
    loop.exec();
}

// Starts the program with `launch`, which says whether all was right.
void expect_on_desktop(bool (*launch)()) {
    const auto start = [launch] {
        QTimer::singleShot(0, [launch] { std::_Exit(launch() ? EXIT_SUCCESS : EXIT_FAILURE); });
    };
    char name[] = "test";
    char* arguments[] = {name, nullptr};
    EXPECT_EXIT(run(desktop_platform(1, arguments, "test"), start), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

}  // namespace

TEST(DesktopWindow, StaysMaximizedWhileMinimized) {
    expect_on_desktop([] {
        Window& window = open_window({.maximized = true}, make<Described>([](Window&) { return El(); }));
        window.minimize();
        return window.maximized();
    });
}

// As after a day at a larger screen, or with smaller letters.
TEST(DesktopWindow, OpensWhereAllOfItShows) {
    expect_on_desktop([] {
        const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
        const Size size = {2.0 * screen.width(), 2.0 * screen.height()};
        open_window({.size = size, .at = Point{20, 20}}, make<Described>([](Window&) { return El(); }));
        return screen.contains(QGuiApplication::topLevelWindows().front()->geometry());
    });
}

TEST(DesktopWindow, KnowsItsSizeWhileItFillsTheScreen) {
    expect_on_desktop([] {
        Window& window = open_window({.size = {400, 300}}, make<Described>([](Window&) { return El(); }));
        const auto knows_size = [&window] {
            wait_for_a_frame();
            const Rect at = window.frame_on_screen();
            return window.size().width > 400 && at.width() == 400 && at.height() == 300;
        };
        window.zoom();
        const bool when_maximized = knows_size();
        window.zoom();
        wait_for_a_frame();
        window.full_screen(true);
        return when_maximized && knows_size();
    });
}

TEST(DesktopWindow, TellsReadersThatItHasTheFocusOnlyWhileItHasTheKeys) {
    expect_on_desktop([] {
        open_window({}, make<Described>([](Window&) {
                        return row().id("canvas").size(9).focusable().role(Role::picture, "Drawing");
                    }));
        wait_for_a_frame();
        QWindow* const below = QGuiApplication::focusWindow();
        QAccessibleInterface* const canvas = QAccessible::queryAccessibleInterface(below)->child(0);
        canvas->actionInterface()->doAction(QAccessibleActionInterface::setFocusAction());
        const auto has_focus = [canvas] {
            wait_for_a_frame();
            return bool(canvas->state().focused);
        };
        const bool at_first = has_focus();
        QWindow chooser;
        chooser.setTransientParent(below);
        chooser.show();
        chooser.requestActivate();
        const bool meanwhile = has_focus();
        below->requestActivate();
        return at_first && !meanwhile && has_focus();
    });
}

TEST(DesktopWindow, TellsReadersTheWordAtEachPlaceOfAText) {
    expect_on_desktop([] {
        open_window({}, make<Described>([](Window&) {
                        return row().id("name").size(9).role(Role::text_field, "Name").value("(For Ann");
                    }));
        wait_for_a_frame();
        const QAccessibleInterface* const window =
            QAccessible::queryAccessibleInterface(QGuiApplication::focusWindow());
        const auto word = [&](int at) {
            int start = 0, end = 0;
            return window->child(0)->textInterface()->textAtOffset(at, QAccessible::WordBoundary, &start, &end);
        };
        return word(0) == "(" && word(2) == "For" && word(8) == "Ann";
    });
}

TEST(DesktopClipboard, AsksAProgramThatHangsOnlyOnce) {
    expect_on_desktop([] {
        struct Silent : QMimeData {
            mutable int asked = 0;
            QStringList formats() const override { return ++asked, QStringList(); }
        };
        auto* silent = new Silent;
        QGuiApplication::clipboard()->setMimeData(silent);
        silent->asked = 0;
        for (const char* form : {"text/uri-list", "text/plain", "image/png"}) clipboard().read(form);
        const bool is_quick = silent->asked == 1;
        wait_for_a_frame();
        QGuiApplication::clipboard()->setText("a");
        return is_quick && clipboard().text() == "a";
    });
}

TEST(DesktopClipboard, PicturesOfWebPagesAreNoText) {
    expect_on_desktop([] {
        auto* copied = new QMimeData;
        copied->setData("image/png", "picture");
        copied->setUrls({QUrl("http://example.com/cake.png")});
        QGuiApplication::clipboard()->setMimeData(copied);
        return clipboard().text().empty() && clipboard().read("image/png") == "picture";
    });
}
