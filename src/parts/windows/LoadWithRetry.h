#pragma once
// Loads what a screen shows from the server. If a request fails, a card says so and offers to try again. Meanwhile,
// hints that there is nothing, such as "0", are hidden. Once the data have been loaded, later failures change nothing.
//
//     void TaskPanel::requestTasks() {
//         loadWithRetry(this, [this] {
//             Machine::requestMsg("task_list", {}, ifValid(this, [this](const Reply& reply) { ... }));
//         });
//     }

#include <functional>
#include <string>

class Node;

// `request` sends the requests, which must all succeed.
// `place` is the node of the layout that shows the data, such as the page of a tab. The card appears there, or else in
// the middle of the screen. Each place is loaded on its own. If several tabs share a list, call it "list#2" for the
// second tab, and so on. Then the card also hides the list, which still shows the data of another tab.
// `hasData` returns whether the place shows data already, or the hint that there are none. Then a failure changes
// nothing, and a card disappears as soon as `hasData` returns true.
void loadWithRetry(Node* screen, std::function<void()> request, const std::string& place = {},
                   std::function<bool()> hasData = {});

// Hides `view`, the result of `load`, while it would be an empty page. It appears when `showFilled` is called, or after
// half a second.
void hideUntilFilled(Node* view);
void showFilled(Node* view);
