#include "shell/home/recent.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "base/utf8.h"
#include "editor/files/open.h"
#include "editor/files/recent.h"
#include "gui/kit/menu.h"
#include "package/package.h"
#include "pictures/decode.h"
#include "raster/picture.h"
#include "shell/home/cards.h"
#include "text/characters.h"
#include "ui/colors.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

namespace fs = std::filesystem;
using namespace gui;

namespace {

Image stored_picture(const fs::path& file) {
    const std::string png = read_package_thumbnail(file);
    if (png.empty()) return nullptr;
    const auto decoded = decode_image(png);
    if (!decoded) return nullptr;
    return raster::Picture::from_rgba(int(decoded->width), int(decoded->height), decoded->rgba);
}

SeenFile seen_now(const fs::path& file, SeenFile before) {
    std::error_code error;
    const fs::file_status status = fs::status(file, error);
    if (status.type() == fs::file_type::not_found) return {.state = SeenFile::missing};
    SeenFile now{.state = SeenFile::present};
    if (const auto changed = fs::last_write_time(file, error); !error) now.changed = changed;
    if (before.state == SeenFile::present && before.changed == now.changed)
        now.picture = std::move(before.picture);
    else if (fs::is_regular_file(status))  // a pipe would never end
        now.picture = stored_picture(file);
    return now;
}

std::time_t seconds_of(fs::file_time_type time) {
    const auto there = std::chrono::file_clock::to_sys(time);
    return std::chrono::floor<std::chrono::seconds>(there).time_since_epoch().count();
}

}  // namespace

void SeenFiles::look(const RecentFiles& files) {
    std::erase_if(seen_, [&](const auto& one) { return std::ranges::find(files, one.first) == files.end(); });
    const bool again = now() - last_look_ >= 2000;
    if (again) last_look_ = now();
    for (const fs::path& file : files)
        if (seen_.try_emplace(file).second || again) look_at(file);
}

void SeenFiles::look_at(const fs::path& file) {
    if (std::exchange(seen_[file].looking, true)) return;
    const auto finish = [file](SeenFiles& self, SeenFile now) {
        const auto known = self.seen_.find(file);
        if (known == self.seen_.end()) return;
        const bool is_news = known->second.state != now.state || known->second.changed != now.changed;
        known->second = std::move(now);
        if (is_news) self.notify();
    };
    reading([file, before = seen_[file]] { return seen_now(file, before); }).then(Weak<SeenFiles>(*this), finish);
}

std::string time_label(std::time_t changed, std::time_t now) {
    std::tm then{}, today{};
    localtime_r(&changed, &then);
    localtime_r(&now, &today);
    const auto day = [](const std::tm& time) {
        const std::chrono::year_month_day date{
            std::chrono::year(time.tm_year + 1900), std::chrono::month(unsigned(time.tm_mon + 1)),
            std::chrono::day(unsigned(time.tm_mday))};
        return std::chrono::sys_days(date).time_since_epoch().count();
    };
    const auto days_ago = day(today) - day(then);
    if (days_ago == 0 || days_ago == 1) {
        const std::string time = fmt::format("{:02}:{:02}", then.tm_hour, then.tm_min);
        return fill(days_ago == 0 ? tr("Today, {time}") : tr("Yesterday, {time}"), {{"time", time}});
    }
    std::string_view months = tr("Jan,Feb,Mar,Apr,May,Jun,Jul,Aug,Sep,Oct,Nov,Dec").text();
    for (int i = 0; i != then.tm_mon; ++i) months.remove_prefix(std::min(months.find(','), months.size() - 1) + 1);
    const std::string_view month = months.substr(0, months.find(','));
    return fill(
        then.tm_year == today.tm_year ? tr("{day} {month}") : tr("{day} {month} {year}"),
        {{"day", std::to_string(then.tm_mday)}, {"month", month}, {"year", std::to_string(then.tm_year + 1900)}});
}

El recent_card(Editor& editor, std::size_t number, const fs::path& file, const SeenFile& seen, double width) {
    const UiColors& c = colors();
    const std::string name = mended_utf8(file.filename().string()),
                      folder = mended_utf8(file.parent_path().filename().string()),
                      ending = mended_utf8(file.extension().string());
    const std::string time = seen.changed ? time_label(seconds_of(*seen.changed), std::time(nullptr)) : "";
    const std::string about = folder + (folder.empty() || time.empty() ? "" : ", ") + time;

    El preview =
        col()
            .w(full)
            .h(std::max(width * 10 / 16, 60.0))
            .center()
            .gap(4)
            .margin({.bottom = 8})
            .radius(8)
            .clip()
            .bg(c.inset)
            .shadow(raised_shadows())
            .color(c.text_muted);
    if (seen.picture)
        preview.pad(10).add(picture(seen.picture).size(full));
    else
        preview.add(icon("file-text", 28), text_in(type::small, ending.empty() ? "" : upper_case(ending.substr(1))));

    const Press open = on(editor, [file](Editor& editor) { open_file(editor, file); });
    const std::string keys = fmt::format("{} ({})", tr("Open").text(), shortcut_label("enter"));
    const El card =
        pressable(col().id({"recent", number}), open, name, about)
            .min_w(0)
            .radius(8)
            .tooltip(Tip{.title = mended_utf8(file.string()), .description = keys})
            .add(preview, text_in(type::body_medium, name).min_w(0).ellipsis(),
                 text_in(type::small, about).min_w(0).ellipsis().color(c.text_muted));
    return with_context_menu(card, [file, open](Menu& menu) {
        menu.item(tr("Open"), [open](Window& window) {
            Click click;
            open(click, window);
        });
        menu.item(tr("Show in Folder"), [file] { reveal(file); });
        menu.item(tr("Remove from list"), [file] { forget_recent_file(file); });
    });
}
