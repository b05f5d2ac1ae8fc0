#pragma once
// The common dialogs. They stack without limit, and go with the place where they were shown.
//
//     DialogMg::showDialog("确定退出家族？", {.func = [] { leaveFamily(); }});

#include <functional>
#include <optional>
#include <string>

#include "engine/base/Geometry.h"

class Node;
class BaseGame;

namespace DialogMg {
enum Kind : int {
    okAndClose = 1,  // a plain text
    okOnly,          // the same without a way round it
    network,         // the connection is lost: `func` logs in anew, `func2` connects again
    custom,          // markup, confirm and cancel. Names and server texts in it go through RichText::escaped
    photo,           // delete the picture?
    notice,          // a small text with a title
    longText,        // a long one with a title, confirm and cancel
};
}

struct DialogPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    int showType = DialogMg::okAndClose;
    std::function<void()> func, func2, func3;  // confirm, cancel, and the close button of a custom one
    std::optional<int> alpha;
    std::optional<Vec2> position;
    std::string title;
    Size size{580, 3800};
    std::string cofirmText, cancelText;
    bool showClose = false;  // custom ones
    // A plain one stays in any scene state, and its answer counts there.
    bool anyState = false;
    bool isFailure = false;  // okOnly: it tells of a failure, and the snake looks it
};

namespace DialogMg {
BaseGame* showDialog(const std::string& content, DialogPara para = {});
inline bool isDialog = false;  // the login-expired dialog is up
}  // namespace DialogMg
