// One program runs for all launches: a later one leaves its files in a folder, where the first takes them.
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

struct HandOver {
    std::vector<std::filesystem::path> files;
    std::string activation;  // the desktop's leave to come to the front, where it gave one
};

// Waits until the files were taken. False when they can't be handed over, or nobody takes them.
bool hand_over(const std::filesystem::path& inbox, HandOver launch, std::chrono::milliseconds patience);

std::vector<HandOver> take_hand_overs(const std::filesystem::path& inbox);  // oldest first
