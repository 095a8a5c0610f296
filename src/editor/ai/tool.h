// What assistants can do with the open drawing. A tool is a record of arguments, a function and its description, all in
// one place, and a name in the list of tools.cpp.
#pragma once

#include <variant>
#include <vector>

#include "base/texts.h"
#include "document/paint.h"
#include "editor/ai/answer.h"
#include "editor/edit.h"
#include "gui/core/fn.h"
#include "json/schema.h"

struct Editor;
struct OpenDocument;

// Takes the answer of what ends later. The first one counts; when the last copy goes without one, the person has closed
// what was opened for it.
class Answer {
public:
    explicit Answer(gui::Fn<void(ToolResult)> take);
    void operator()(ToolResult result) const;

private:
    struct Open;
    std::shared_ptr<Open> open_;
};

// What a tool wants to do. Nothing has happened yet.
struct Proposal {
    std::string question;                                 // "Align 3 objects"
    gui::Fn<void(Editor&, const Answer&)> make;           // once the person allows it
    std::vector<std::string> details = {}, preview = {};  // more lines of the question
};

using ToolOutcome = std::variant<ToolError, ToolOutput, Proposal>;

enum class AiToolKind : std::uint8_t {
    reads,  // or selects
    changes,
    exports,  // the person chooses where to
};

// A function with its record of arguments, whatever their types.
struct ToolCode {
    json::Value (*schema)();
    ToolOutcome (*run)(Editor& editor, const json::Value& args);
};

struct AiTool {
    std::string_view name, title, description;
    AiToolKind kind;
    ToolCode code;
};
std::span<const AiTool* const> ai_tools();          // in the order in which assistants see them
const AiTool* find_ai_tool(std::string_view name);  // null: there is none

inline constexpr std::size_t longest_arguments = 65'536;  // as JSON

// A change is made only while its document is still the one in view.
ToolOutcome run_ai_tool(Editor& editor, const AiTool& tool, const json::Value& args);

// ---- For the tools

template <class T>
using Checked = std::expected<T, ToolError>;

inline std::unexpected<ToolError> bad_argument(std::string message) {
    return refuse(ErrorCode::invalid_arguments, std::move(message));
}

// The shown document, the objects named by id or else selected, and an artboard or else the active one.
Checked<OpenDocument*> open_document(Editor& editor);
Checked<std::vector<Id>> targets(Editor& editor, const std::optional<std::vector<Id>>& ids);
Checked<std::size_t> artboard(Editor& editor, const std::optional<json::Size>& number);
Point corner_of(const Editor& editor, std::size_t artboard);  // the upper left one

Checked<double> bounded(std::string_view name, double number);
using ColorChoice = std::optional<std::optional<Color>>;  // none: not given; none in it: no paint
Checked<ColorChoice> color(const std::optional<std::string>& text);

// The place of a word among the ones that are allowed.
template <std::size_t count>
Checked<std::size_t> one_of(const std::string_view (&words)[count], std::string_view word, const char* otherwise) {
    for (std::size_t i = 0; i != count; ++i)
        if (words[i] == word) return i;
    return bad_argument(otherwise);
}

// " Left out: 5, 7." for the objects that a change left out; without any there is nothing to say.
std::string note_on(std::span<const Id> left_out, std::string_view why);

// Whether the person's next key is meant for what they have selected.
bool is_in_the_middle(const Editor& editor);

// One step of the history, called "Align (AI)". A change that fails leaves no trace.
Proposal one_step(std::string question, Text step, gui::Fn<ToolResult(Edit&)> change);

template <class Args>
Args arguments_of(ToolOutcome (*)(Editor&, const Args&));

template <auto f>
constexpr ToolCode code{
    [] { return json::schema<decltype(arguments_of(f))>(); },
    [](Editor& editor, const json::Value& given) -> ToolOutcome {
        const auto args = json::from_value<decltype(arguments_of(f))>(given);
        if (!args) return bad_argument("Invalid arguments: " + args.error().message).error();
        return f(editor, *args);
    }};
