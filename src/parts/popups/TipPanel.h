#pragma once
// Toasts: short lines that rise and fade, below the middle of the screen. None waits for another; earlier ones move up.

#include <optional>
#include <string>

class Node;

struct TipPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::optional<double> posx, posy;
    double delaytime = 1;  // seconds until it rises
};

namespace TipMg {
void showTip(const std::string& content, TipPara para = {});
// How every toast moves: `bg`, as wide as its text `content` needs, pops in, stays, and rises; then `panel` is gone.
void floatAway(Node* panel, Node* bg, const std::string& content, double stays, double fadesAfter);
}  // namespace TipMg
