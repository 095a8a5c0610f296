// Names of keys, whatever shift does to them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct xkb_context;
struct xkb_keymap;

namespace gui {

class Keyboard {
public:
    struct Names {  // as the X server and the system's settings write them
        std::string rules{}, model{}, layout{}, variant{}, options{};
    };
    // The layouts to look keys up in, the likeliest first. An American one stands at the end.
    explicit Keyboard(const std::vector<Names>& likely);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;

    // "]" for the key that gave "}", "1" for the French one that gives "&". `code` is the key's number under X,
    // `symbol` what it gave.
    std::string name(std::uint32_t code, std::uint32_t symbol) const;
    static std::string character(std::uint32_t symbol);  // empty where it gives none

private:
    xkb_context* context_;
    std::vector<xkb_keymap*> layouts_;
};

}  // namespace gui
