// AI Connect in the running application: takes the calls of assistants one at a time, and asks before each change.
#pragma once

#include <deque>
#include <map>

#include "editor/editor.h"
#include "shell/ai/approval.h"
#include "shell/ai/server.h"

class AiConnect : public gui::Object {
public:
    // Off at first. Assistants look for it in the folder; without one it stays off.
    AiConnect(gui::Weak<Editor> editor, std::filesystem::path folder) : editor_(editor), folder_(std::move(folder)) {}

    void turn(bool on);
    bool is_on() const { return server_ != nullptr; }
    std::optional<Tr> problem() const { return problem_; }  // why it is off when somebody has turned it on
    std::vector<std::string> clients() const;               // each name once

    // Changes without a question, until it is turned off. Those that take away what could be redone have one of their
    // own.
    bool allows_changes() const { return allows_changes_; }
    void ask_every_time();

private:
    void turn_on();
    void turn_off();
    void take(ai::ToolCall call);
    void start_next();
    void drop_given_up();
    void handle(const ai::ToolCall& call);
    void ask_in_pause();
    void close_question();
    void decide(Consent consent);
    void expire();
    void make_change();
    void finish(ToolResult result);
    std::optional<ToolError> busy() const;
    std::optional<ToolError> elsewhere();
    void publish();

    // What an assistant knows to be shown.
    struct Known {
        std::uint32_t document;
        std::vector<std::string> artboards;  // their names, as it calls them by their numbers
    };
    // What an assistant waits for, from its tool to the answer.
    struct Running;

    gui::Weak<Editor> editor_;
    std::filesystem::path folder_;
    std::unique_ptr<ai::Server> server_;
    std::optional<Tr> problem_;
    bool allows_changes_ = false;  // but for those that Redo would not survive
    std::deque<ai::ToolCall> waiting_;
    std::map<std::string, Known> known_;  // by connection
    std::shared_ptr<Running> running_;
};

// The one of the application; null where it has no folder for it.
gui::Entity<AiConnect> ai_connect();
void use_ai_connect(const gui::Entity<AiConnect>& connect);  // it is turned off when the application quits
