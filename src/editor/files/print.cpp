#include "editor/files/print.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "base/system_failure.h"
#include "base/utf8.h"
#include "base/version.h"
#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/files/documents.h"
#include "editor/files/export.h"
#include "editor/files/links.h"
#include "editor/tool.h"
#include "formats/check.h"
#include "formats/export.h"
#include "gui/core/job.h"
#include "platform/system.h"
#include "text/characters.h"
#include "ui/toast.h"

namespace fs = std::filesystem;

namespace {

// The printing program reads a copy after we have handed it over, so that only a later print can remove it.
void remove_old_copies(const fs::path& copies) {
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code error;
    for (fs::directory_iterator copy(copies, error), end; !error && copy != end; copy.increment(error)) {
        std::error_code ignored;
        const auto written = copy->last_write_time(ignored);
        if (!ignored && written < yesterday) fs::remove_all(copy->path(), ignored);
    }
}

std::string file_name(const std::string& title, std::size_t job) {
    constexpr std::size_t longest = 80;
    const std::string kept = first_chars(title, longest);
    std::string name;
    for (std::size_t at = 0; at < kept.size();) {
        const std::size_t start = at;
        const char32_t c = next_character(kept, at);
        name += is_letter_or_digit(c) || c == ' ' || c == '-' ? kept.substr(start, at - start) : "_";
    }
    if (trim_white_space(name).empty()) name = "print";
    return name + (job == 0 ? "" : " " + std::to_string(job + 1)) + ".pdf";
}

Result<fs::path> new_folder(const fs::path& copies) {
    static std::atomic<int> number = 0;
    const std::string now = std::to_string(std::chrono::system_clock::now().time_since_epoch().count());
    std::error_code error;
    for (int attempt = 0; attempt < 100 && !error; ++attempt)
        if (const fs::path folder = copies / (now + "-" + std::to_string(number++));
            fs::create_directory(folder, error))
            return folder;
    if (error) return system_failure(error.value());
    return fail(tr("no place for the print copy"));
}

// The printing system fits all pages of a job to the paper when one is too large for it: small ones would be blown up.
// So only neighbours of one size go together, such as both sides of a card, which come onto one sheet.
std::vector<Document> print_jobs(const Document& drawing) {
    const auto differ = [](const Artboard& a, const Artboard& b) {
        const Rect first = upright(a.rect), second = upright(b.rect);
        return std::abs(first.width() - second.width()) > 0.5 || std::abs(first.height() - second.height()) > 0.5;
    };
    if (drawing.artboards.empty()) return {drawing};
    std::vector<Document> jobs;
    for (auto first = drawing.artboards.begin(); first != drawing.artboards.end();) {
        const auto last = std::adjacent_find(first, drawing.artboards.end(), differ);
        const auto next = last == drawing.artboards.end() ? last : last + 1;
        jobs.push_back(drawing);
        jobs.back().artboards.assign(first, next);
        first = next;
    }
    return jobs;
}

Result<void> print_copy(const Document& drawing, const std::string& title) {
    const auto folders = platform::folders(std::string(app_id));
    if (!folders || folders->temp.empty()) return fail(tr("no place for the print copy"));
    const fs::path copies = folders->temp / "print-copies";
    std::error_code ignored;
    fs::create_directory(copies, ignored);
    remove_old_copies(copies);
    const auto folder = new_folder(copies);
    if (!folder) return fail(folder.error());

    std::vector<fs::path> written;
    for (const Document& job : print_jobs(drawing)) {
        const fs::path copy = *folder / file_name(title, written.size());
        const auto exported =
            export_document(job, nullptr, {.scope = ExportScope::all_artboards, .kind = ExportKind::pdf}, copy);
        if (!exported) {
            fs::remove_all(*folder, ignored);
            return fail(exported.error());
        }
        written.push_back(copy);
    }
    for (const fs::path& copy : written)
        if (const Result<void> printed = platform::print(copy); !printed) {
            if (copy == written.front()) fs::remove_all(*folder, ignored);  // the printing program reads no other yet
            return printed;
        }
    return {};
}

}  // namespace

// With all pages, as they would have been printed.
static void export_pdf(Editor& editor) {
    prompt_export(
        editor,
        {.scope = ExportScope::all_artboards,
         .editable = Editable::where_it_fits,
         .kind = ExportKind::pdf,
         .warns = true});
}

void print(Editor& editor) {
    keep_begun(editor);
    const OpenDocument* tab = editor.document();
    if (!tab) return;
    struct Printed {
        Result<void> result;
        std::vector<Text> missing;
    };
    const auto finish = [title = name_of(*tab), number = tab->number](Editor& editor, const Printed& printed) {
        if (!printed.result)
            return show_toast(
                {.message = fill(tr("Printing did not start: {reason}"), {{"reason", printed.result.error().message}}),
                 .action = Toast::Action{tr("Export PDF…"), on(editor, export_pdf)},
                 .sticky = true});
        const std::string sent =
            with_notices(fill(tr("Sent “{name}” to the printer."), {{"name", title}}), printed.missing);
        Toast notice{.message = sent, .sticky = !printed.missing.empty()};
        if (!notice.sticky) notice.symbol = {"circle-check"};
        report_stale_links(editor, editor.document(number), notice);
    };
    const auto work = [drawing = tab->history.state().drawing, title = name_of(*tab)]() -> Printed {
        const ExportWarnings found = count_on_pages(drawing, {.scope = ExportScope::all_artboards});
        const ExportWarnings missing{.cut_texts = found.cut_texts, .on_templates = found.on_templates};
        return {print_copy(drawing, title), warnings_for(missing, 0)};
    };
    gui::long_job(fill(tr("Printing “{name}”…"), {{"name", name_of(*tab)}}), work,
                  gui::write_in_background)  // printers hang as drives do
        .then(gui::Weak<Editor>(editor), finish);
}

std::span<const Action> print_actions() {
    static constexpr Action rows[] = {
        {"vector::Print", tr("Print…"), window("ctrl-p"), {"Print"}, runs<print>, has_document},
    };
    return rows;
}
