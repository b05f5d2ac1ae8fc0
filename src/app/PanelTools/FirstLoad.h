#pragma once
// What a screen shows comes from the server. As long as it hasn't come, a failure leaves a card there that says so and
// offers to ask again, and nothing else is said in its place. What is known stays, however a later load ends.
//
//     void TaskPanel::ask() {
//         firstLoad(this, [this] {
//             Machine::requestMsg("task_list", {}, alive(this, [this](const Reply& reply) { ... }));
//         });
//     }

#include <functional>
#include <string>

class Node;

// `ask` makes the requests; all of them must go well. `place`: the part of the screen's layout that shows what comes, and
// is hidden meanwhile; else all that its window holds. Each place has a first load of its own.
void firstLoad(Node* screen, std::function<void()> ask, const std::string& place = {});
