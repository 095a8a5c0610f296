// The desktop, through Qt. Only the files beside this one that are named after it include its headers.
#include <xcb/xcb.h>

#include <QApplication>
#include <QBackingStore>
#include <QClipboard>
#include <QDesktopServices>
#include <QDropEvent>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QIcon>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QNativeGestureEvent>
#include <QPainter>
#include <QPalette>
#include <QScreen>
#include <QStyleHints>
#include <QTabletEvent>
#include <QThread>
#include <QTimer>
#include <QUrl>
#include <QWindow>
#include <cmath>

#include "gui/core/application.h"
#include "gui/element/window.h"
#include "gui/kit/theme.h"
#include "gui/paint/icon.h"
#include "gui/platform/keyboard.h"
#include "gui/platform/platform.h"
#include "gui/platform/qt_accessible.h"
#include "platform/system.h"

namespace gui {

namespace {

Point point(QPointF p) { return {p.x(), p.y()}; }
QString qt(std::string_view text) { return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())); }
QColor color(Hsla color) { return QColor::fromHslF(color.h, color.s, color.l); }
std::filesystem::path path(const QString& file) { return QFile::encodeName(file).toStdString(); }

Modifiers modifiers(Qt::KeyboardModifiers held) {
    return {held.testFlag(Qt::ControlModifier), held.testFlag(Qt::AltModifier), held.testFlag(Qt::ShiftModifier),
            held.testFlag(Qt::MetaModifier)};
}

MouseButton button(Qt::MouseButton pressed) {
    switch (pressed) {
        case Qt::LeftButton: return MouseButton::left;
        case Qt::MiddleButton: return MouseButton::middle;
        case Qt::RightButton: return MouseButton::right;
        case Qt::BackButton: return MouseButton::back;
        case Qt::ForwardButton: return MouseButton::forward;
        default: return MouseButton::none;
    }
}

Qt::CursorShape shape(Cursor cursor) {
    switch (cursor) {
        case Cursor::arrow: return Qt::ArrowCursor;
        case Cursor::hand: return Qt::PointingHandCursor;
        case Cursor::text: return Qt::IBeamCursor;
        case Cursor::crosshair: return Qt::CrossCursor;
        case Cursor::open_hand: return Qt::OpenHandCursor;
        case Cursor::closed_hand: return Qt::ClosedHandCursor;
        case Cursor::resize_x: return Qt::SizeHorCursor;
        case Cursor::resize_y: return Qt::SizeVerCursor;
        case Cursor::resize_down: return Qt::SizeFDiagCursor;
        case Cursor::resize_up: return Qt::SizeBDiagCursor;
        case Cursor::forbidden: return Qt::ForbiddenCursor;
        case Cursor::hidden: return Qt::BlankCursor;
        case Cursor::turn: return Qt::BitmapCursor;
    }
    return Qt::ArrowCursor;
}

// Desktops have no pointer for turning.
QCursor turning_pointer(double scale) {
    constexpr double size = 20;  // with a light edge, for dark drawings
    const int pixels = static_cast<int>(std::ceil(size * scale));
    QImage image(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    if (const Drawing* drawing = find_icon("rotate-cw")) {
        raster::Canvas canvas({reinterpret_cast<std::uint32_t*>(image.bits()), pixels, pixels, pixels});
        const double each = (size - 4) * scale / drawing->size.width;
        const auto lay = [&](Point by, Hsla color) {
            draw(*drawing, canvas, translation((Point{2, 2} + by) * scale) * scaling(each, each), color);
        };
        for (const Point by : {Point{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) lay(by, white);
        lay({}, black);
    }
    image.setDevicePixelRatio(scale);
    return QCursor(QPixmap::fromImage(std::move(image)));
}

QIcon logo() {
    constexpr int size = 128;
    QImage image(size, size, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    if (const Drawing* drawing = find_icon("logo")) {
        raster::Canvas canvas({reinterpret_cast<std::uint32_t*>(image.bits()), size, size, size});
        draw(*drawing, canvas, scaling(size / drawing->size.width, size / drawing->size.height), black);
    }
    return QPixmap::fromImage(std::move(image));
}

// The layouts that the X server was given; it keeps their names at its root window.
std::vector<Keyboard::Names> keyboard_names() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11) return {{}};  // the system's own
    xcb_connection_t* const server = x11->connection();
    const std::string_view name = "_XKB_RULES_NAMES";
    const auto atom = xcb_intern_atom_reply(
        server, xcb_intern_atom(server, true, static_cast<std::uint16_t>(name.size()), name.data()), nullptr);
    if (!atom) return {{}};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    const auto reply = xcb_get_property_reply(
        server, xcb_get_property(server, false, root, atom->atom, XCB_ATOM_STRING, 0, 1024), nullptr);
    std::free(atom);
    if (!reply) return {{}};
    std::string_view left(static_cast<const char*>(xcb_get_property_value(reply)),
                          static_cast<std::size_t>(xcb_get_property_value_length(reply)));
    Keyboard::Names names;
    for (std::string* part : {&names.rules, &names.model, &names.layout, &names.variant, &names.options}) {
        const std::size_t end = std::min(left.find('\0'), left.size());
        *part = left.substr(0, end);
        left.remove_prefix(std::min(end + 1, left.size()));
    }
    std::free(reply);
    return {names, {}};
}

class DesktopWindow final : public QWindow, public PlatformWindow {
public:
    DesktopWindow(const WindowOptions& options, WindowEvents& events);

    Size content_size() const override { return {double(width()), double(height())}; }
    double scale() const override { return devicePixelRatio(); }
    bool active() const override { return isActive(); }
    bool maximized() const override { return windowStates().testFlag(Qt::WindowMaximized); }
    bool full_screen() const override { return windowStates().testFlag(Qt::WindowFullScreen); }
    Rect frame_on_screen() const override {
        const QRect at = geometry();
        return {double(at.x()), double(at.y()), double(at.x() + at.width()), double(at.y() + at.height())};
    }
    void set_title(const std::string& title) override { setTitle(qt(title)); }
    void set_cursor(Cursor cursor) override;
    void minimize() override { showMinimized(); }
    void zoom() override { maximized() ? showNormal() : showMaximized(); }
    void activate(const std::string& token) override {
        if (!token.empty()) qputenv("XDG_ACTIVATION_TOKEN", QByteArray::fromStdString(token));  // Qt looks there
        show(), raise(), requestActivate();
    }
    void set_full_screen(bool on) override { setWindowStates(windowStates().setFlag(Qt::WindowFullScreen, on)); }
    void start_move() override { startSystemMove(); }
    void ask_for_frame() override { requestUpdate(); }
    void show(const raster::Pixmap& pixels, std::span<const PixelRect> changed) override;
    using QWindow::show;
    void text_client_changed() override;
    void appearance_changed() { events_.state_changed(); }

private:
    QAccessibleInterface* accessibleRoot() const override {
        return const_cast<AccessibleBridge&>(accessible_).interface(0);
    }
    bool event(QEvent* event) override;
    void exposeEvent(QExposeEvent*) override;
    void resizeEvent(QResizeEvent*) override { events_.resized(); }
    void mousePressEvent(QMouseEvent* event) override { mouse(*event, Mouse::down); }
    void mouseReleaseEvent(QMouseEvent* event) override { mouse(*event, Mouse::up); }
    void mouseMoveEvent(QMouseEvent* event) override { mouse(*event, Mouse::move); }
    void wheelEvent(QWheelEvent* event) override;
    void tabletEvent(QTabletEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

    void draw();
    void mouse(const QMouseEvent& event, Mouse::Kind kind);
    Qt::Edges edges_at(QPointF at) const;
    Key key(const QKeyEvent& event) const;
    void drag(QDropEvent& event);
    void answer(QInputMethodQueryEvent& query);
    void compose(const QInputMethodEvent& event);

    WindowEvents& events_;
    QBackingStore store_{this};
    AccessibleBridge accessible_{*this, events_};
    raster::Pixmap pixels_;
    bool own_edges_;  // without the desktop's frame, we resize the window ourselves
    Cursor cursor_ = Cursor::arrow;
    Mouse last_;  // as the window heard of it
    Rect caret_{};
    bool takes_text_ = false;
    TextClient* composing_ = nullptr;  // whose text an input method has not finished
};

DesktopWindow::DesktopWindow(const WindowOptions& options, WindowEvents& events)
    : events_(events), own_edges_(options.own_title_bar) {
    setSurfaceType(RasterSurface);
    if (options.own_title_bar) setFlag(Qt::FramelessWindowHint);
    setTitle(qt(options.title));
    // On a small screen, or a large scale, even the least size may not fit.
    const QRect room = screen() ? screen()->availableGeometry() : QRect(0, 0, 1920, 1080);
    const auto fitting = [&](Size size) {
        return QSize(static_cast<int>(size.width), static_cast<int>(size.height)).boundedTo(room.size());
    };
    setMinimumSize(fitting(options.min_size));
    resize(fitting(options.size));
    // A place from another day may lie on a screen that is gone.
    if (options.at &&
        QGuiApplication::screenAt({static_cast<int>(options.at->x) + 40, static_cast<int>(options.at->y) + 20}))
        setPosition(static_cast<int>(options.at->x), static_cast<int>(options.at->y));
    else
        setPosition(room.center() - QPoint(width() / 2, height() / 2));
    options.maximized ? showMaximized() : show();
}

void DesktopWindow::draw() {
    if (!isExposed()) return;
    events_.draw();
}

// What another window had covered comes back from the last frame.
void DesktopWindow::exposeEvent(QExposeEvent*) {
    draw();
    if (isExposed() && store_.size() == size()) store_.flush(QRect(QPoint(), size()));
}

void DesktopWindow::show(const raster::Pixmap& pixels, std::span<const PixelRect> changed) {
    const double ratio = devicePixelRatio();
    const QSize whole(width(), height());
    QRegion region;
    if (store_.size() != whole) {
        store_.resize(whole);
        region = QRect(QPoint(), whole);
    }
    for (const PixelRect& at : changed) {
        // Regions count logical pixels; with fractional scales they must reach a little further.
        const QPoint from(static_cast<int>(std::floor(at.x0 / ratio)), static_cast<int>(std::floor(at.y0 / ratio)));
        region +=
            QRect(from, QPoint(static_cast<int>(std::ceil(at.x1 / ratio)), static_cast<int>(std::ceil(at.y1 / ratio))));
    }
    accessible_.frame_drawn();
    if (region.isEmpty()) return;
    QImage image(reinterpret_cast<const uchar*>(pixels.px), pixels.width, pixels.height, pixels.stride * 4,
                 QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    store_.beginPaint(region);
    {
        QPainter painter(store_.paintDevice());
        painter.setClipRegion(region);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(0, 0, image);
    }
    store_.endPaint();
    store_.flush(region);
}

void DesktopWindow::set_cursor(Cursor cursor) {
    if (std::exchange(cursor_, cursor) != cursor)
        setCursor(cursor == Cursor::turn ? turning_pointer(devicePixelRatio()) : QCursor(shape(cursor)));
}

bool DesktopWindow::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::UpdateRequest: draw(); return true;
        case QEvent::Leave: events_.mouse_left(); break;
        case QEvent::WindowStateChange:
        case QEvent::FocusIn:
        case QEvent::FocusOut: events_.state_changed(); break;
        case QEvent::Close:
            if (!events_.may_close()) event->ignore();
            return true;
        case QEvent::NativeGesture: {
            const auto& gesture = static_cast<const QNativeGestureEvent&>(*event);
            if (gesture.gestureType() != Qt::ZoomNativeGesture) break;
            Pinch pinch;
            static_cast<Modifiers&>(pinch) = modifiers(gesture.modifiers());
            pinch.at = point(gesture.position());
            pinch.by = gesture.value();
            events_.pinch(pinch);
            return true;
        }
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop: drag(static_cast<QDropEvent&>(*event)); return true;
        case QEvent::DragLeave: events_.files_left(); return true;
        case QEvent::InputMethodQuery: answer(static_cast<QInputMethodQueryEvent&>(*event)); return true;
        case QEvent::InputMethod: compose(static_cast<const QInputMethodEvent&>(*event)); return true;
        default: break;
    }
    return QWindow::event(event);
}

Qt::Edges DesktopWindow::edges_at(QPointF at) const {
    constexpr double reach = 5;
    Qt::Edges edges;
    if (!own_edges_ || maximized() || full_screen()) return edges;
    edges.setFlag(Qt::LeftEdge, at.x() < reach);
    edges.setFlag(Qt::RightEdge, at.x() >= width() - reach);
    edges.setFlag(Qt::TopEdge, at.y() < reach);
    edges.setFlag(Qt::BottomEdge, at.y() >= height() - reach);
    return edges;
}

void DesktopWindow::mouse(const QMouseEvent& event, Mouse::Kind kind) {
    if (kind == Mouse::down && composing_) QGuiApplication::inputMethod()->commit();
    const Qt::Edges edges = edges_at(event.position());
    if (edges && kind == Mouse::down && event.button() == Qt::LeftButton && startSystemResize(edges)) return;
    Mouse mouse;
    static_cast<Modifiers&>(mouse) = modifiers(event.modifiers());
    mouse.kind = kind;
    mouse.at = point(event.position());
    mouse.button = button(event.button());
    // A dialog that opens during a drag keeps the release to itself.
    if (kind == Mouse::move && !event.buttons() && last_.kind != Mouse::up && last_.held != MouseButton::none) {
        Mouse release = last_;
        release.kind = Mouse::up;
        release.button = last_.held;
        release.stopped = false;
        events_.mouse(release);
    }
    events_.mouse(mouse);
    last_ = mouse;
    if (!edges || event.buttons()) return;
    const bool x = edges & (Qt::LeftEdge | Qt::RightEdge), y = edges & (Qt::TopEdge | Qt::BottomEdge);
    const bool down = edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge);
    set_cursor(x && y ? (down ? Cursor::resize_down : Cursor::resize_up) : x ? Cursor::resize_x : Cursor::resize_y);
}

void DesktopWindow::wheelEvent(QWheelEvent* event) {
    constexpr double line = 48;
    Wheel wheel;
    static_cast<Modifiers&>(wheel) = modifiers(event->modifiers());
    wheel.at = point(event->position());
    wheel.by = event->pixelDelta().isNull() ? point(event->angleDelta()) * (-line / 120) : -point(event->pixelDelta());
    events_.wheel(wheel);
}

// Qt makes mouse events from what the pen does; these are for drawing alone.
void DesktopWindow::tabletEvent(QTabletEvent* event) {
    event->ignore();
    PenSample sample;
    sample.x = static_cast<float>(event->position().x());
    sample.y = static_cast<float>(event->position().y());
    sample.tilt_x = static_cast<float>(std::clamp(event->xTilt() / 90.0, -1.0, 1.0));
    sample.tilt_y = static_cast<float>(std::clamp(event->yTilt() / 90.0, -1.0, 1.0));
    sample.time = static_cast<double>(event->timestamp()) / 1000;
    sample.pressure = static_cast<float>(std::min(event->pressure(), 1.0));
    const double turned = std::fmod(event->rotation(), 360);
    sample.rotation = static_cast<float>(turned < 0 ? turned + 360 : turned);
    sample.phase = event->type() == QEvent::TabletPress     ? PenSample::down
                   : event->type() == QEvent::TabletRelease ? PenSample::up
                                                            : PenSample::move;
    sample.inverted = event->pointerType() == QPointingDevice::PointerType::Eraser;
    events_.pen_moved(sample);
}

Key DesktopWindow::key(const QKeyEvent& event) const {
    Key key;
    static_cast<Modifiers&>(key) = modifiers(event.modifiers());
    static const Keyboard keyboard(keyboard_names());  // made for the first key, so that windows open sooner
    key.key = keyboard.name(event.nativeScanCode(), event.nativeVirtualKey());
    key.character = Keyboard::character(event.nativeVirtualKey());
    key.repeat = event.isAutoRepeat();
    const QString text = event.text();
    if (!text.isEmpty() && text[0].isPrint()) key.typed = text.toStdString();
    return key;
}

void DesktopWindow::keyPressEvent(QKeyEvent* event) {
    Key pressed = key(*event);
    if (!pressed.key.empty() || !pressed.typed.empty()) event->setAccepted(events_.key(pressed));
}
void DesktopWindow::keyReleaseEvent(QKeyEvent* event) {
    Key released = key(*event);
    if (!event->isAutoRepeat()) events_.key_up(released);
}

void DesktopWindow::drag(QDropEvent& event) {
    DroppedFiles files;
    for (const QUrl& url : event.mimeData()->urls())
        if (url.isLocalFile()) files.paths.push_back(path(url.toLocalFile()));
    event.setAccepted(false);
    if (files.paths.empty()) return;
    const Point at = point(event.position());
    if (event.type() == QEvent::Drop)
        events_.files_dropped(files, at);
    else if (!events_.files_over(files, at))
        return;
    event.setDropAction(Qt::CopyAction);
    event.accept();
}

void DesktopWindow::text_client_changed() {
    Rect area;
    TextClient* client = events_.text_client(&area);
    // A press elsewhere ends what was being composed; the input method must hear of it.
    if (composing_ && (composing_ != client || !client->marked_range())) {
        composing_ = nullptr;
        QGuiApplication::inputMethod()->reset();
    }
    Rect caret = area;
    if (client)
        if (const auto selection = client->selected_range())
            caret = client->bounds_for_range(*selection, area).value_or(area);
    if (std::exchange(takes_text_, client != nullptr) == (client != nullptr) && caret == caret_) return;
    caret_ = caret;
    QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImCursorRectangle | Qt::ImSurroundingText |
                                           Qt::ImCursorPosition);
}

void DesktopWindow::answer(QInputMethodQueryEvent& query) {
    TextClient* client = events_.text_client(nullptr);
    query.setValue(Qt::ImEnabled, client != nullptr);
    if (!client) return query.accept();
    const auto selected = client->selected_range().value_or(TextClient::Selection{});
    // Input methods look at the words around the caret. A long text is cut there.
    constexpr std::size_t around = 256;
    const std::size_t from = selected.start > around ? selected.start - around : 0;
    TextClient::Range adjusted{from, selected.end + around};
    const std::string text = client->text_for_range(adjusted, adjusted).value_or("");
    const auto offset = [&](std::size_t at) { return static_cast<int>(at - std::min(at, adjusted.start)); };
    query.setValue(Qt::ImCursorRectangle, QRectF(caret_.x0, caret_.y0, caret_.width(), caret_.height()));
    query.setValue(Qt::ImSurroundingText, qt(text));
    query.setValue(Qt::ImCursorPosition, offset(selected.reversed ? selected.start : selected.end));
    query.setValue(Qt::ImAnchorPosition, offset(selected.reversed ? selected.end : selected.start));
    query.accept();
}

void DesktopWindow::compose(const QInputMethodEvent& event) {
    TextClient* client = events_.text_client(nullptr);
    if (!client) return;
    app().turn([&] {
        std::optional<TextClient::Range> replaced;  // text before or behind the caret that becomes another
        if (const auto selected = client->selected_range(); selected && event.replacementLength() > 0) {
            const auto start = static_cast<std::ptrdiff_t>(selected->start) + event.replacementStart();
            const auto from = static_cast<std::size_t>(std::max<std::ptrdiff_t>(start, 0));
            replaced = {from, from + static_cast<std::size_t>(event.replacementLength())};
        }
        if (replaced || !event.commitString().isEmpty())
            client->replace_text(replaced, event.commitString().toStdString());
        const QString composed = event.preeditString();
        composing_ = composed.isEmpty() ? nullptr : client;
        if (composed.isEmpty() && !client->marked_range()) return;
        std::size_t caret = static_cast<std::size_t>(composed.size());
        for (const QInputMethodEvent::Attribute& attribute : event.attributes())
            if (attribute.type == QInputMethodEvent::Cursor)
                caret = static_cast<std::size_t>(std::max(0, attribute.start));
        client->replace_and_mark_text({}, composed.toStdString(), TextClient::Range{caret, caret});
    });
}

// What this program copied. Other programs ask for its forms one by one.
struct CopiedContent final : QMimeData {
    std::any own;
    std::map<QString, std::function<std::string()>> to_make;

    QStringList formats() const override {
        QStringList all = QMimeData::formats();
        for (const auto& [mime, make] : to_make)
            if (!all.contains(mime)) all.push_back(mime);
        return all;
    }
    QVariant retrieveData(const QString& mime, QMetaType type) const override {
        const auto waiting = to_make.find(mime);
        if (waiting == to_make.end()) return QMimeData::retrieveData(mime, type);
        const auto [made, is_new] = made_.try_emplace(mime);
        if (is_new) made->second = QByteArray::fromStdString(waiting->second());
        return made->second;
    }

private:
    mutable std::map<QString, QByteArray> made_;
};

struct DesktopClipboard final : Clipboard {
    bool write(std::vector<Form> forms, std::any own) override {
        auto* content = new CopiedContent;
        content->own = std::move(own);
        for (Form& form : forms) {
            if (form.make)
                content->to_make[qt(form.mime)] = std::move(form.make);
            else if (form.mime.starts_with("text/plain"))
                content->setText(qt(form.bytes));
            else
                content->setData(qt(form.mime), QByteArray::fromStdString(form.bytes));
        }
        QGuiApplication::clipboard()->setMimeData(content);
        return true;
    }
    std::any own() override {
        const auto* ours = dynamic_cast<const CopiedContent*>(QGuiApplication::clipboard()->mimeData());
        return ours ? ours->own : std::any();
    }
    std::optional<std::string> read(std::string_view mime) override {
        const QMimeData* content = QGuiApplication::clipboard()->mimeData();
        if (!content) return {};
        if (mime.starts_with("text/plain"))
            return content->hasText() ? std::optional(content->text().toStdString()) : std::nullopt;
        if (content->hasFormat(qt(mime))) return content->data(qt(mime)).toStdString();
        return {};
    }
};

class Application final : public QApplication {
public:
    using QApplication::QApplication;

private:
    bool event(QEvent* event) override {
        if (event->type() == QEvent::ApplicationPaletteChange)
            for (QWindow* window : allWindows())
                if (auto* ours = dynamic_cast<DesktopWindow*>(window)) ours->appearance_changed();
        return QApplication::event(event);
    }
};

QtMessageHandler other_messages = nullptr;

// When the display goes, as at some log-outs, Qt ends the process. Its last message is the only moment to keep the
// work.
void hear_message(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    const bool display_is_gone =
        message.contains("connection broke") || message.contains("connection experienced a fatal");
    if (display_is_gone && qApp && QThread::currentThread() == qApp->thread()) {
        app().end_typing();
        app().tell_quitting();
        app().end_jobs();
    }
    other_messages(type, context, message);
}

class DesktopPlatform final : public Platform {
public:
    DesktopPlatform(int argc, char** argv, const std::string& app_id) : argc_(argc), qt_(argc_, argv) {
        other_messages = qInstallMessageHandler(hear_message);
        QGuiApplication::setDesktopFileName(qt(app_id));
        QGuiApplication::setWindowIcon(logo());
        clock_.start();
        QGuiApplication::setQuitOnLastWindowClosed(false);
        timer_.setSingleShot(true);
        QObject::connect(&timer_, &QTimer::timeout, &timer_, [this] { run_due(); });
    }

    int run(Fn<void()> launch) override {
        launch();
        return QApplication::exec();
    }
    void quit() override { QCoreApplication::quit(); }
    void wake() override {
        if (woken_.exchange(true)) return;
        QMetaObject::invokeMethod(
            &timer_,
            [this] {
                woken_ = false;
                run_due();
            },
            Qt::QueuedConnection);
    }
    double now() const override { return static_cast<double>(clock_.nsecsElapsed()) / 1e6; }

    std::unique_ptr<PlatformWindow> open(const WindowOptions& options, WindowEvents& events) override {
        return std::make_unique<DesktopWindow>(options, events);
    }
    Clipboard& clipboard() override { return clipboard_; }
    void choose_files(ChooseFiles options, Fn<void(std::vector<std::filesystem::path>)> f) override;
    void choose_save_path(std::filesystem::path folder, std::string name,
                          Fn<void(std::optional<std::filesystem::path>)> f) override;
    void open_url(const std::string& url) override { QDesktopServices::openUrl(QUrl(qt(url))); }
    void reveal(const std::filesystem::path& file) override;
    bool is_dark() const override { return QGuiApplication::palette().color(QPalette::Window).lightness() < 128; }
    bool reduces_motion() const override { return platform::animations_off(); }

private:
    void run_due() {
        app().run_due();
        if (const auto next = app().next_timer())
            timer_.start(static_cast<int>(std::max(0.0, std::ceil(*next - now()))));
    }
    void when_it_answers(std::filesystem::path folder, Fn<void(const QString& folder)> show);
    void open_dialog(std::unique_ptr<QFileDialog> dialog, Fn<void(std::vector<std::filesystem::path>)> f);

    int argc_;
    Application qt_;
    QElapsedTimer clock_;
    QTimer timer_;
    std::atomic<bool> woken_ = false;
    DesktopClipboard clipboard_;
    std::filesystem::path last_folder_;  // where people chose a file
};

// Qt's choosers look into their folder before they show, and would hold up all windows when its drive is gone.
void DesktopPlatform::when_it_answers(std::filesystem::path folder, Fn<void(const QString& folder)> show) {
    constexpr double patience = 1000;
    struct Chooser : Object {
        Fn<void(const QString&)> show;
        void open(const std::filesystem::path& folder) {
            if (const auto now = std::exchange(show, {})) now(qt(folder.native()));
        }
    };
    const auto chooser = make<Chooser>();
    chooser->show = std::move(show);
    after(patience, [chooser] { chooser->open(platform::home()); }).detach();
    if (folder.empty()) folder = last_folder_.empty() ? "." : last_folder_;
    reading([folder] {
        std::error_code error;
        return std::filesystem::exists(folder, error);
    }).then(chooser, [folder](Chooser& chooser, bool exists) { chooser.open(exists ? folder : platform::home()); });
}

void DesktopPlatform::open_dialog(std::unique_ptr<QFileDialog> dialog, Fn<void(std::vector<std::filesystem::path>)> f) {
    QFileDialog* const shown = dialog.release();
    // Qt's own dialogs look like the desktop; people may have chosen otherwise for the program.
    if (const Theme& t = theme(); t.dark != is_dark())
        shown->setPalette(QPalette(color(t.secondary), color(t.popover)));
    shown->setAttribute(Qt::WA_DeleteOnClose);
    shown->winId();
    shown->windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    QObject::connect(shown, &QDialog::finished, shown, [this, shown, f](int result) {
        std::vector<std::filesystem::path> chosen;
        if (result == QDialog::Accepted)
            for (const QString& file : shown->selectedFiles()) chosen.push_back(path(file));
        const bool is_folder = shown->fileMode() == QFileDialog::Directory;
        if (!chosen.empty()) last_folder_ = is_folder ? chosen[0] : chosen[0].parent_path();
        shown->setDirectory(QDir::homePath());  // or the next one would look into this one's folder too
        app().turn([&] { f(std::move(chosen)); });
    });
    shown->open();
}

void DesktopPlatform::choose_files(ChooseFiles options, Fn<void(std::vector<std::filesystem::path>)> f) {
    when_it_answers(options.folder, [this, options, f](const QString& folder) {
        auto dialog = std::make_unique<QFileDialog>(nullptr, qt(options.title), folder);
        dialog->setFileMode(options.folders   ? QFileDialog::Directory
                            : options.several ? QFileDialog::ExistingFiles
                                              : QFileDialog::ExistingFile);
        QStringList filters;
        for (const FileFilter& filter : options.filters) {
            QStringList patterns;
            for (const std::string& extension : filter.extensions)
                patterns << "*." + qt(extension) << "*." + qt(extension).toUpper();
            filters << qt(filter.name) + " (" + (patterns.empty() ? "*" : patterns.join(' ')) + ")";
        }
        if (!filters.empty()) dialog->setNameFilters(filters);
        open_dialog(std::move(dialog), f);
    });
}

void DesktopPlatform::choose_save_path(std::filesystem::path folder, std::string name,
                                       Fn<void(std::optional<std::filesystem::path>)> f) {
    const auto answer = [f = std::move(f)](std::vector<std::filesystem::path> chosen) {
        if (chosen.empty())
            f({});
        else
            f(std::move(chosen[0]));
    };
    when_it_answers(std::move(folder), [this, name, answer](const QString& folder) {
        auto dialog = std::make_unique<QFileDialog>(nullptr, QString(), folder);
        dialog->setAcceptMode(QFileDialog::AcceptSave);
        dialog->selectFile(qt(name));
        open_dialog(std::move(dialog), answer);
    });
}

// File managers agree on a call that shows a file. Without one, its folder opens.
void DesktopPlatform::reveal(const std::filesystem::path& file) {
    const QUrl url = QUrl::fromLocalFile(qt(file.native()));
    const std::string address = url.toEncoded().replace(",", "%2C").toStdString();
    if (!platform::start("dbus-send",
                         {"--session", "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                          "org.freedesktop.FileManager1.ShowItems", "array:string:" + address, "string:"}))
        QDesktopServices::openUrl(QUrl::fromLocalFile(qt(file.parent_path().native())));
}

}  // namespace

std::unique_ptr<Platform> desktop_platform(int argc, char** argv, const std::string& app_id) {
    return std::make_unique<DesktopPlatform>(argc, argv, app_id);
}

}  // namespace gui
