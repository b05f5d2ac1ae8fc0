#pragma once
// The two loading overlays: one shared panel each, counted. Each show adds one, each removal takes one
// away; at none it hides.

#include <optional>
#include <string>

class Node;

struct LoadPara {
    std::string content;
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::optional<int> type;
    std::optional<double> posy;
};

namespace LoadMg {
bool showLoad(LoadPara para = {});  // false: not shown and not counted, so there is nothing to remove
void removeLoad(bool bFin = false);
}  // namespace LoadMg

// For adverts: each show also closes itself after 10 seconds.
namespace LoadMg2 {
bool showLoad(LoadPara para = {});
void removeLoad(bool bFin = false);
}  // namespace LoadMg2
