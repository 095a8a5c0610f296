// Looks whether files are there without holding up the window, as their drive may be slow or gone.
#pragma once

#include <filesystem>
#include <vector>

#include "editor/editor.h"

template <class F>
void find_existing(Editor& editor, std::vector<std::filesystem::path> files, F then) {  // then(editor, existing)
    const auto look = [files = std::move(files)]() mutable {
        std::erase_if(files, [](const std::filesystem::path& file) {
            std::error_code error;
            return !exists(file, error);
        });
        return std::move(files);
    };
    gui::reading(look).then(gui::Weak<Editor>(editor), std::move(then));
}
