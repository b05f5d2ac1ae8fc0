#pragma once
// What a screen shows comes from the server. When it doesn't come, a card stands there, says so and offers to ask again,
// until it has come once; and beneath it nothing says that there is none. Later loads leave what is known.
//
//     void TaskPanel::ask() {
//         firstLoad(this, [this] {
//             Machine::requestMsg("task_list", {}, alive(this, [this](const Reply& reply) { ... }));
//         });
//     }

#include <functional>
#include <string>

class Node;

// `ask` makes the requests, all of which must go well. `place`: the part of the layout that shows what comes, such as a
// tab's page; else the card stands in the middle. Each place has a first load of its own. Where several tabs share one
// list, "list#2" tells of which it is: what stood there for another is hidden while the card stands.
// `known`: does the place show something already, from an earlier opening, say, or that there is nothing? Then it stays, too,
// when this load fails, and whatever else fills it takes the card away.
void loadWithRetry(Node* screen, std::function<void()> ask, const std::string& place = {},
                   std::function<bool()> known = {});

// A screen that would be an empty page until then stays unseen: it comes with what it shows, or after half a second. `view`
// is what `load` gave.
void hideUntilFilled(Node* view);
void showFilled(Node* view);
