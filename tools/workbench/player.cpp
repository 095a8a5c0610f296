#include "player.h"

#include <fmt/format.h>

#include <iomanip>
#include <map>
#include <sstream>
#include <thread>

#include "base/version.h"
#include "editor/actions.h"
#include "gui/platform/headless.h"
#include "gui/window/app_parts.h"
#include "gui/window/window_parts.h"
#include "package/package.h"
#include "preferences.h"
#include "shell/launch.h"

namespace fs = std::filesystem;

namespace {

[[noreturn]] void give_up(const std::string& reason) { throw std::runtime_error(reason); }

std::string unquoted(const std::string& word) {
    std::string plain;
    std::istringstream(word) >> std::quoted(plain);
    return plain;
}

struct Hands {
    gui::Stage& stage;
    Editor& editor;

    // "10,20" is a point of the drawing, all else an element.
    Point place(const std::string& word) {
        Point at;
        int end = 0;
        if (std::sscanf(word.c_str(), "%lf,%lf%n", &at.x, &at.y, &end) != 2 || word[end] != 0) return stage.reach(word);
        if (!editor.document()) give_up("No drawing is shown.");
        const Point screen = editor.view().to_screen(at), size = editor.view().size();
        if (screen.x < 0 || screen.y < 0 || screen.x >= size.x || screen.y >= size.y)
            give_up(word + " is not in sight.");
        return editor.canvas_at + screen;
    }

    // Goes to the places that the words name, after the keys that are held: "shift 10,10 50,50".
    struct Way {
        gui::Modifiers held;
        std::vector<Point> places;
    };
    Way way(const std::string& words, std::size_t least) {
        Way way;
        std::istringstream all(words);
        for (std::string word; all >> std::quoted(word);)
            if (word == "shift")
                way.held.shift = true;
            else if (word == "alt")
                way.held.alt = true;
            else if (word == "ctrl")
                way.held.ctrl = true;
            else
                way.places.push_back(place(word));
        if (way.places.size() < least) give_up("It doesn't say where.");
        stage.platform().time += 1000;  // no double click with what went before
        stage.move(way.places[0], way.held);
        return way;
    }
    void press(const Way& way, gui::MouseButton button = gui::MouseButton::left) {
        hold(way, button);
        stage.release(way.held);
    }
    void hold(const Way& way, gui::MouseButton button = gui::MouseButton::left) {
        stage.press(way.places[0], button, way.held);
        for (std::size_t i = 1; i < way.places.size(); ++i) {
            stage.move(lerp(way.places[i - 1], way.places[i], 0.5), way.held);
            stage.move(way.places[i], way.held);
        }
    }

    void run_command(const std::string& words) {
        std::istringstream all(words);
        std::string name;
        std::size_t number = 0;
        all >> name >> number;
        if (!find_action(name)) give_up("There is no such command.");
        stage.window().parts().end_typing();
        const EditorAction wanted = action(name, number);
        if (!gui::is_allowed(wanted)) give_up("The command is disabled.");
        stage.window().dispatch(wanted);
    }

    void check_words(const std::string& words) {
        std::istringstream all(words);
        std::string id, expected;
        std::getline(all >> std::quoted(id) >> std::ws, expected);
        const std::string text = stage.text(id);
        if (text.find(expected) == text.npos) give_up("It says \"" + text + "\".");
    }

    void turn_wheel(const std::string& words) {
        std::istringstream all(words);
        std::string at;
        double down = 0;
        all >> std::quoted(at) >> down;
        stage.wheel(place(at), {0, down});
    }

    void drop(const std::string& words) {
        std::istringstream all(words);
        std::string at;
        std::vector<fs::path> files;
        all >> std::quoted(at);
        for (std::string file; all >> std::quoted(file);) files.push_back(fs::absolute(file));
        stage.drop_files(place(at), std::move(files));
    }

    void save(const std::string& file) {
        if (!editor.shown()) give_up("No drawing is open.");
        const auto saved = write_document_package(file, write_document_json(*editor.shown(), {}), false);
        if (!saved) give_up(saved.error().message);
    }

    void step(const std::string& line) {
        using Words = const std::string&;
        static const std::map<std::string, void (*)(Hands&, Words), std::less<>> steps{
            {"run", [](Hands& p, Words name) { p.run_command(name); }},
            {"click", [](Hands& p, Words at) { p.press(p.way(at, 1)); }},
            {"double-click",
             [](Hands& p, Words at) {
                 const Way way = p.way(at, 1);
                 p.press(way);
                 p.press(way);
             }},
            {"right-click", [](Hands& p, Words at) { p.press(p.way(at, 1), gui::MouseButton::right); }},
            {"hover", [](Hands& p, Words at) { p.way(at, 1); }},
            {"drag", [](Hands& p, Words way) { p.press(p.way(way, 2)); }},
            {"draw", [](Hands& p, Words way) { p.press(p.way(way, 1)); }},
            {"hold", [](Hands& p, Words way) { p.hold(p.way(way, 1)); }},
            {"release", [](Hands& p, Words) { p.stage.release(); }},
            {"wheel", [](Hands& p, Words words) { p.turn_wheel(words); }},
            {"drop", [](Hands& p, Words words) { p.drop(words); }},
            {"key", [](Hands& p, Words keys) { p.stage.key(keys); }},
            {"type", [](Hands& p, Words text) { p.stage.type(text); }},
            {"wait", [](Hands& p, Words time) { p.stage.advance(std::stod(time)); }},
            {"sleep",
             [](Hands&, Words time) { std::this_thread::sleep_for(std::chrono::milliseconds(std::stol(time))); }},
            {"answer", [](Hands& p, Words button) { p.stage.answer(button); }},
            {"choose",
             [](Hands& p, Words path) {
                 p.stage.choose(path.empty() ? std::vector<fs::path>() : std::vector{fs::absolute(path)});
             }},
            {"shows",
             [](Hands& p, Words id) {
                 if (!p.stage.shows(unquoted(id))) give_up("It isn't shown.");
             }},
            {"hides",
             [](Hands& p, Words id) {
                 if (p.stage.shows(unquoted(id))) give_up("It is shown.");
             }},
            {"says", [](Hands& p, Words words) { p.check_words(words); }},
            {"ids", [](Hands& p, Words) { fmt::print("{}", p.stage.ids()); }},
            {"cuts",
             [](Hands& p, Words) {
                 for (const std::string& text : p.stage.cut_texts()) fmt::print("{}\n", text);
             }},
            {"picture", [](Hands& p, Words file) { p.stage.png(file); }},
            {"save", [](Hands& p, Words file) { p.save(file); }},
        };
        const std::size_t space = std::min(line.find(' '), line.size());
        const auto known = steps.find(line.substr(0, space));
        if (known == steps.end()) give_up("There is no such step.");
        known->second(*this, line.substr(std::min(line.find_first_not_of(' ', space), line.size())));
        stage.advance(50);
    }
};

}  // namespace

Player::Home::Home() {
    for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        setenv(name, path.c_str(), 1);
}

static fs::path data_folder() { return platform::folders(std::string(app_id))->data; }

Player::Player(const Arguments& arguments)
    : size_(arguments.option("--width", 1360), arguments.option("--height", 860)),
      scale_(arguments.option("--scale", 1)) {
    platform::take_memory_in_large_steps();  // as the program does
    {
        StateWriter kept(data_folder());
        kept.save(preferences_of(arguments));
        kept.save(WindowState{.width = float(size_.width), .height = float(size_.height)});
    }
    std::vector<fs::path> files;
    if (const auto drawing = arguments.texts.find("--file"); drawing != arguments.texts.end())
        files = {drawing->second};
    start(files);
    if (!files.empty() && !editor_->document()) give_up("The drawing can't be opened.");
}

void Player::start(std::vector<fs::path> files) {
    Launch launched{.files = std::move(files), .folders = platform::folders(std::string(app_id))};
    launched.state = std::async(std::launch::deferred, [] { return load_app_state(data_folder()); });
    stage_.emplace(size_, scale_);
    gui::app().turn([&] { editor_ = launch(launched); });
    stage_->advance(1000);
}

void Player::restart() {
    gui::app().turn([] { gui::quit(); });
    stage_->settle();
    editor_ = {};
    stage_.reset();
    start({});
}

void Player::step(const std::string& line) {
    if (line == "restart") return restart();
    if (stage_->platform().quitted) give_up("The program has ended.");
    Hands{*stage_, *editor_}.step(line);
}
