// The workbench's commands: a file each, and a row of the table in main.cpp.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// What stands behind a command's name: "drawing.svg --scale 2 --dark".
struct Arguments {
    std::vector<std::string> words;
    std::map<std::string, double, std::less<>> options;     // 1 for those without a value
    std::map<std::string, std::string, std::less<>> texts;  // options with words for values

    double option(std::string_view name, double otherwise) const {
        const auto found = options.find(name);
        return found == options.end() ? otherwise : found->second;
    }
};

struct Command {
    std::string_view name;
    std::string_view usage;  // names the options that it takes: "[--dark] [--scale N] [--language de]"
    std::string_view help;
    std::size_t words;
    Result<void> (*run)(const Arguments&);
};
extern const Command new_command, convert_command, show_command, icons_command, widgets_command, pictures_command,
    window_command, play_command, wander_command, damage_command;
