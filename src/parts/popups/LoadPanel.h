#pragma once
// The two loading overlays. All callers share one panel each. Call `removeLoad` once for each `showLoad` that returned
// true. After the last call, the overlay hides.

#include <optional>
#include <string>

class Node;

struct LoadPara {
    std::string content;
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::optional<int> type;  // when the spinner appears: 0 after 2 s, 1 or 3 at once, 2 after 0.5 s
    std::optional<double> posy;
};

namespace LoadMg {
bool showLoad(LoadPara para = {});  // returns false if nothing is shown: then there is nothing to remove
void removeLoad(bool removeAll = false);
void suspendFor(Node* dialog);  // shows no overlay while this dialog is open, because it would cover the dialog
}  // namespace LoadMg

// For ads. Each overlay also removes itself after 10 seconds.
namespace LoadMg2 {
bool showLoad(LoadPara para = {});
void removeLoad(bool removeAll = false);
}  // namespace LoadMg2
