#pragma once
// The common dialogs. They stack without limit; the back key never closes one.

#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"

class Node;
class BaseGame;

struct DialogPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    int showType = 1;  // the kind, 1 to 7
    std::function<void()> func, func2, func3;
    std::optional<int> alpha;
    std::optional<Vec2> position;
    std::string title;
    Size size{580, 3800};
    std::string cofirmText, cancelText;
    bool showClose = false;
    bool anyState =
        false;  // kinds 1 and 2: the answer counts in any scene state, not only where the question was asked
};

namespace DialogMg {
BaseGame* showDialog(const std::string& content, DialogPara para = {});
inline bool isDialog = false;  // the login-expired dialog is up
}  // namespace DialogMg
