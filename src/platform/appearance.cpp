#include "platform/appearance.h"

#include <gio/gio.h>

#include <string_view>
#include <thread>

namespace platform {
namespace {
// Asks the desktop's portal, which tells of switches by itself.
struct AppearanceWatcher {
    explicit AppearanceWatcher(std::function<void(std::optional<bool>)> f) : tell(std::move(f)) {
        thread = std::thread([this] { run(); });
    }
    ~AppearanceWatcher() {
        GSource* const end = g_idle_source_new();  // runs inside the loop, also when that is yet to start
        const auto quit = [](gpointer running) -> gboolean {
            g_main_loop_quit(static_cast<GMainLoop*>(running));
            return G_SOURCE_REMOVE;
        };
        g_source_set_callback(end, quit, loop, nullptr);
        g_source_attach(end, context);
        g_source_unref(end);
        thread.join();
        g_main_loop_unref(loop);
        g_main_context_unref(context);
    }

    void run();
    void hear(GVariant* told) const;

    std::function<void(std::optional<bool>)> tell;
    GMainContext* context = g_main_context_new();
    GMainLoop* loop = g_main_loop_new(context, FALSE);
    std::thread thread;
};

// The last part of what was told is the value, in one variant or in two.
void AppearanceWatcher::hear(GVariant* told) const {
    GVariant* value = told != nullptr ? g_variant_get_child_value(told, g_variant_n_children(told) - 1) : nullptr;
    while (value != nullptr && g_variant_is_of_type(value, G_VARIANT_TYPE_VARIANT) != FALSE) {
        GVariant* const inner = g_variant_get_variant(value);
        g_variant_unref(value);
        value = inner;
    }
    constexpr guint32 dark = 1, light = 2;
    const bool is_number = value != nullptr && g_variant_is_of_type(value, G_VARIANT_TYPE_UINT32) != FALSE;
    const guint32 scheme = is_number ? g_variant_get_uint32(value) : 0;
    if (value != nullptr) g_variant_unref(value);
    tell(scheme == dark || scheme == light ? std::optional(scheme == dark) : std::nullopt);
}

void AppearanceWatcher::run() {
    constexpr const char *portal = "org.freedesktop.portal.Desktop", *path = "/org/freedesktop/portal/desktop",
                         *settings = "org.freedesktop.portal.Settings", *group = "org.freedesktop.appearance",
                         *key = "color-scheme";
    g_main_context_push_thread_default(context);
    GDBusConnection* const bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (bus == nullptr) {
        hear(nullptr);
    } else {
        g_dbus_connection_set_exit_on_close(bus, FALSE);  // at a log-out there is work to keep
        const auto on_switch =
            [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* told, gpointer self) {
                const char* changed = nullptr;
                g_variant_get_child(told, 1, "&s", &changed);
                if (std::string_view(changed) == key) static_cast<AppearanceWatcher*>(self)->hear(told);
            };
        const auto on_answer = [](GObject* asked, GAsyncResult* result, gpointer self) {
            GVariant* const told = g_dbus_connection_call_finish(G_DBUS_CONNECTION(asked), result, nullptr);
            static_cast<AppearanceWatcher*>(self)->hear(told);
            if (told != nullptr) g_variant_unref(told);
        };
        const guint switches = g_dbus_connection_signal_subscribe(
            bus, portal, settings, "SettingChanged", path, group, G_DBUS_SIGNAL_FLAGS_NONE, on_switch, this, nullptr);
        g_dbus_connection_call(bus, portal, path, settings, "Read", g_variant_new("(ss)", group, key),
                               G_VARIANT_TYPE("(v)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, on_answer, this);
        g_main_loop_run(loop);
        g_dbus_connection_signal_unsubscribe(bus, switches);
        g_object_unref(bus);
    }
    g_main_context_pop_thread_default(context);
}
}  // namespace

Watch watch_appearance(std::function<void(std::optional<bool> is_dark)> f) {
    return std::make_shared<AppearanceWatcher>(std::move(f));
}

}  // namespace platform
