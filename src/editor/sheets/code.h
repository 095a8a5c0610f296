// A QR code or barcode: a new one, or other words for the selected one.
#pragma once

struct Editor;

void open_code_sheet(Editor& editor);
