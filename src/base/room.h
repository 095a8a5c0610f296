// Room for texts of many megabytes.
#pragma once

#include <string>

// Like `text.reserve(size)`. The system hands over large pages, which it does several times faster than small ones.
void make_room(std::string& text, std::size_t size);
