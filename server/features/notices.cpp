// What the game server points at: red dots by anchor, and windows that open by themselves in a scene.

#include "native/Messages.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
enum Visibility { shown = 1, hidden };

Json dots(const Json& account) {
    Json list = Json::list();
    for (const auto& [anchor, visibility] : account["redDots"].members())
        list.push({{"anchor", std::atoi(anchor.c_str())}, {"visibility", visibility}});
    return {{"dots", list}};
}

// The player has seen what the dot stands for.
void seen(Call& call) {
    const int64_t anchor = call.params["anchor"].integer();
    call.account.put("redDots").set(std::to_string(anchor), int(hidden));
    call.answer(Messages::RED_DOT_OP, Json::object());
    call.answer(Messages::GAME_PUSH_RED_DOT, {{"dots", Json::list({{{"anchor", anchor}, {"visibility", int(hidden)}}})}});
}

void popped(Call& call) {
    Json rest = Json::list();
    for (const Json& event : call.account["popups"]) {
        if (event["popupUniqId"].text() != call.params["popupUniqId"].text()) rest.push(event);
    }
    call.account.set("popups", rest);
    call.answer(Messages::POPUP_ACK, Json::object());
}

Feature notices("notices", [](Replies& on) {
    on.newAccount([](Json& account) {
        account.set("redDots", Json::object());
        account.set("popups", Json::list());  // of `sceneId`, `moduleId`, `id`, `popupUniqId`
    });
    on.message(Messages::RED_DOT_LIST, [](Call& call) { call.answer(Messages::RED_DOT_LIST, dots(call.account)); });
    on.message(Messages::RED_DOT_OP, seen);
    on.message(Messages::POPUP_LIST, [](Call& call) {
        call.answer(Messages::POPUP_LIST, {{"events", call.account["popups"]}});
    });
    on.message(Messages::POPUP_ACK, popped);
    on.message(Messages::PAGE_SWITCH, [](Call& call) { call.answer(Messages::PAGE_SWITCH, Json::object()); });
});
}  // namespace
