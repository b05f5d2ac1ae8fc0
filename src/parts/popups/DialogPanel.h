#pragma once
// The common dialogs. They stack without limit. A dialog closes when its parent node is removed or the scene state
// changes.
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
    okAndClose = 1,  // a plain text with a confirm and a close button
    okOnly,          // a plain text with a confirm button only
    network,         // the connection is lost: `func` logs in again, `func2` reconnects
    custom,          // markup, with a confirm and a cancel button. Escape names and server texts with RichText::escaped
    photo,           // asks whether to delete a photo
    notice,          // a small text with a title
    longText,        // a long text with a title, a confirm and a cancel button
};
}

struct DialogPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    int showType = DialogMg::okAndClose;
    std::function<void()> func, func2, func3;  // confirm, cancel, and the close button of `custom`
    std::optional<int> alpha;                  // how dim the screen behind the dialog is, 0 to 255
    std::optional<Vec2> position;
    std::string title;
    Size size{580, 3800};  // of the text, for `longText`
    std::string cofirmText, cancelText;
    bool showClose = false;  // for `custom`
    // Keeps the dialog open when the scene state changes, and runs `func` in any state.
    bool anyState = false;
    bool isFailure = false;  // for `okOnly`: the snake on the dialog looks dizzy, not pleased
};

namespace DialogMg {
BaseGame* showDialog(const std::string& content, DialogPara para = {});
inline bool isDialog = false;  // whether the dialog about an expired login is open
}  // namespace DialogMg
