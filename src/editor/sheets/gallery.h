// All templates, in the colors that the person likes.
#pragma once

struct Editor;

void open_template_gallery(Editor& editor);
