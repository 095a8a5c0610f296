// The computer's memory, where a text of many megabytes or a hostile file makes it matter.
#pragma once

#include <cstddef>
#include <string>

std::size_t computer_memory();  // in bytes, used or free

// Like `text.reserve(size)`. The system hands over large pages, which it does several times faster than small ones.
void make_room(std::string& text, std::size_t size);
