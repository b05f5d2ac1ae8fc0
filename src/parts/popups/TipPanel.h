#pragma once
// Toasts: short texts below the middle of the screen that rise and fade. A new toast appears at once and moves earlier
// ones up.

#include <optional>
#include <string>

#include "engine/scene/CheckedPtr.h"

class Node;

struct TipPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::optional<double> posx, posy;
    double delaytime = 1;  // until the toast rises
};

namespace TipMg {
void showTip(const std::string& content, TipPara para = {});
// Shows `content` in `bg`, made wide enough for it. `bg` pops in, stays for `staySeconds`, and rises. Then `panel` is
// removed.
void playToast(Node* panel, CheckedPtr<Node> bg, const std::string& content, double staySeconds, double fadeDelay);
}  // namespace TipMg
