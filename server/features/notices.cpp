// What the game server points at: red dots by anchor, and windows that open by themselves in a scene.

#include "native/Messages.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
enum Visibility { shown = 1, hidden };

ordered dots(const ordered& account) {
    ordered list = ordered::array();
    for (const auto& [anchor, visibility] : account["redDots"].items())
        list.push_back({{"anchor", std::atoi(anchor.c_str())}, {"visibility", visibility}});
    return {{"dots", list}};
}

// The player has seen what the dot stands for.
void seen(Call& call) {
    const int64_t anchor = numberOf(call.params, "anchor");
    call.account["redDots"][std::to_string(anchor)] = int(hidden);
    call.answer(Messages::RED_DOT_OP, ordered::object());
    call.answer(Messages::GAME_PUSH_RED_DOT, {{"dots", {{{"anchor", anchor}, {"visibility", int(hidden)}}}}});
}

void popped(Call& call) {
    ordered rest = ordered::array();
    for (const ordered& event : call.account["popups"]) {
        if (textOf(event, "popupUniqId") != textOf(call.params, "popupUniqId")) rest.push_back(event);
    }
    call.account["popups"] = rest;
    call.answer(Messages::POPUP_ACK, ordered::object());
}

Feature notices("notices", [](Replies& on) {
    on.newAccount([](ordered& account) {
        account["redDots"] = ordered::object();
        account["popups"] = ordered::array();  // of `sceneId`, `moduleId`, `id`, `popupUniqId`
    });
    on.message(Messages::RED_DOT_LIST, [](Call& call) { call.answer(Messages::RED_DOT_LIST, dots(call.account)); });
    on.message(Messages::RED_DOT_OP, seen);
    on.message(Messages::POPUP_LIST, [](Call& call) {
        call.answer(Messages::POPUP_LIST, {{"events", call.account["popups"]}});
    });
    on.message(Messages::POPUP_ACK, popped);
    on.message(Messages::PAGE_SWITCH, [](Call& call) { call.answer(Messages::PAGE_SWITCH, ordered::object()); });
});
}  // namespace
