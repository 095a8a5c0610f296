// Exporting the shown document: where to, what to replace, and what came of it.
#pragma once

#include "formats/check.h"
#include "formats/export.h"
#include "gui/core/fn.h"

struct Editor;

// Gets what was written, or why nothing was. Dropped when people choose no file.
using ExportDone = gui::Fn<void(const Result<std::vector<std::filesystem::path>>&)>;

// Asks for a file, or for a folder of icons.
void prompt_export(Editor& editor, ExportOptions options, ExportDone done = {});
// Asks for a folder, for files in several formats or with names of their own.
void prompt_folder_export(Editor& editor, const ExportOptions& options, const std::vector<ExportKind>& kinds,
                          const std::string& name_template);

// Without what lies beside a single page.
ExportWarnings count_on_pages(const Document& drawing, const ExportOptions& options);
// What was done, and what is missing in it, each in a sentence.
std::string with_notices(std::string done, const std::vector<Text>& notices);

// The commands of the menu, with the usual choices.
void export_as(Editor& editor, ExportKind kind);
