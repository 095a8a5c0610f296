// Random steps over all that the program has. They are printed as steps for `play`, so that what went wrong can be
// played again.
#include <fmt/format.h>

#include <iostream>
#include <random>
#include <sstream>

#include "editor/actions.h"
#include "gui/platform/headless.h"
#include "package/document_tab.h"
#include "player.h"

namespace {

class Wanderer {
public:
    Wanderer(Player& player, unsigned seed) : player(player), random(seed) {}

    std::string step() {
        if (player.stage().platform().chooser) return "choose";
        if (!player.editor().document() && below(3) == 0) return below(2) ? "run vector::NewDocument" : "key enter";
        const int kind = below(100);
        // Menus are out of reach then, and dialogs would pile up.
        const bool dialog_open = player.editor().window->dialog_open();
        if (dialog_open && below(10) == 0) return "key escape";
        if (kind < 30 && !dialog_open) return "run " + command();
        if (kind < 55) return one_of({"click ", "click ", "click ", "right-click ", "hover "}) + element();
        if (kind < 60) return fmt::format("drag {} {}", element(), element());
        if (kind < 75) return fmt::format("draw {}{} {} {}", held(), point(), point(), point());
        if (kind < 80) return one_of({"draw ", "double-click "}) + point();
        if (kind < 82) return fmt::format("wheel {} {}", element(), 48 * (below(21) - 10));
        if (kind < 85) return "type " + one_of({"7", "45 mm", "Vorm", "0", "-3.5", "Ünïcode ✳", "#3366cc", "99999"});
        return "key " +
               one_of({"enter", "escape", "tab", "shift-tab", "up", "down", "left", "right", "backspace", "delete",
                       "space", "ctrl-a", "ctrl-z", "ctrl-shift-z", "ctrl-c", "ctrl-x", "ctrl-v", "ctrl-d"});
    }

private:
    int below(int end) { return std::uniform_int_distribution(0, end - 1)(random); }
    std::string one_of(std::initializer_list<const char*> words) { return words.begin()[below(int(words.size()))]; }
    std::string point() { return fmt::format("{},{}", below(600), below(600)); }
    std::string held() { return one_of({"", "", "", "shift ", "alt ", "ctrl "}); }
    std::string command() {
        const auto all = all_actions();
        std::string name;
        do name = all[below(int(all.size()))]->name;
        while (name == "shell::Quit");
        return name;
    }
    std::string element() {
        std::istringstream all(player.stage().ids());
        std::vector<std::string> ids;
        for (std::string line; std::getline(all, line);) {
            line.erase(0, line.find_first_not_of(' '));
            const std::string id = line.substr(0, line.find("  \""));
            if (!id.empty() && id != "close" && id != "minimize") ids.push_back(fmt::format("\"{}\"", id));
        }
        return ids.empty() ? point() : ids[below(int(ids.size()))];
    }

    Player& player;
    std::mt19937 random;
};

// What a file gives back is what was saved.
void check_saving(const DocumentState& drawing) {
    PackageContents saved = write_document_json(drawing, {});
    auto document = json::read<DocumentJson>(json::write(saved.document, json::native), json::native);
    if (!document) throw std::runtime_error("What was saved can't be read: " + document.error().text());
    saved.document = std::move(*document);
    const auto read = document_from_package(std::move(saved), "");
    if (!read) throw std::runtime_error("What was saved can't be opened: " + read.error().message);
    if (read->history.state() != drawing) throw std::runtime_error("What was saved opens as another drawing.");
}

Result<void> wander(const Arguments& arguments) {
    Player player(arguments);
    Wanderer wanderer(player, unsigned(arguments.option("--seed", 1)));
    const int steps = std::stoi(arguments.words[0]);
    int done = 0;
    for (int i = 0; i != steps && !player.stage().platform().quitted; ++i) {
        const std::string step = wanderer.step();
        std::cout << step << std::endl;  // before it ends the program
        try {
            player.step(step);
            ++done;
        } catch (const std::exception& impossible) {
            std::cout << "# " << impossible.what() << '\n';
        }
        if (i % 100 == 99 && player.editor().document()) {
            try {
                check_saving(player.editor().document()->history.state());
            } catch (const std::exception& error) {
                return fail(error.what());
            }
        }
    }
    fmt::print(stderr, "{} of {} steps could be done.\n", done, steps);
    return {};
}

}  // namespace

const Command wander_command{
    "wander",
    "STEPS [--seed N] [--file drawing] [--welcome] [--dark] [--advanced] [--language de] [--width N] [--height N]",
    "does random steps over all that the program has, and prints them for `play`", 1, wander};
