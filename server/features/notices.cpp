// Red dots, and the windows that the hall opens by itself.

#include "server/features/Notices.h"

#include "native/Messages.h"
#include "server/Requests.h"
#include "server/Residents.h"

namespace {
// Keeps two things in each account: the visibility of red dots by anchor, and the list of windows
// waiting to open. The game asks for both and reports what the player has seen. setDot stores a
// dot and pushes it to the game, then updates the hall's family button, which shows while any
// button in the family does. showDot is the way in for other features, and setDot uses it too.
enum Visibility { shown = 1, hidden };
// Anchors: the hall's family button, then the buttons in the family, then the lists of its tasks.
constexpr int kHallFamilyButton = 100301, kFirstInFamily = 100302, kLastInFamily = 100306, kLastTasks = 100310;

// An anchor without an entry counts as hidden, so new accounts can start with an empty object.
bool isDotShown(const Json& account, int anchor) {
    return account["redDots"][std::to_string(anchor)].integer(hidden) == shown;
}

void setDot(Call& call, const std::string& accid, int anchor, bool on) {
    const Json dot{{"anchor", anchor}, {"visibility", int(on ? shown : hidden)}};
    Json& account = call.server.account(accid);
    account.ensure("redDots").set(std::to_string(anchor), dot["visibility"]);
    call.push(accid, Messages::GAME_PUSH_RED_DOT, {{"dots", Json::list({dot})}});
    // Only 100302 to 100306 affect the hall's button. This also ends the recursion, since 100301
    // itself is outside the range.
    if (anchor < kFirstInFamily || anchor > kLastInFamily) return;
    bool anyShown = false;
    // Looks at all the buttons again: if 100303 goes off while 100305 is still on, the hall's
    // button stays on.
    for (int button = kFirstInFamily; button <= kLastInFamily; ++button) anyShown |= isDotShown(account, button);
    showDot(call, accid, kHallFamilyButton, anyShown);
}

// Also lists hidden dots, because the game may still show those of another account.
Json dots(const Json& account) {
    Json list = Json::list();
    for (int anchor = kHallFamilyButton; anchor <= kLastTasks; ++anchor)
        list.push({{"anchor", anchor}, {"visibility", int(isDotShown(account, anchor) ? shown : hidden)}});
    return {{"dots", list}};
}

void markDotSeen(Call& call) {
    call.answer(Messages::RED_DOT_OP, Json::object());
    const int anchor = call.number("anchor");
    // Other anchors get an answer but aren't stored.
    if (anchor >= kHallFamilyButton && anchor <= kLastTasks) setDot(call, call.accid, anchor, false);
}

void markPopupShown(Call& call) {
    // Keeps all windows but the reported one. An unknown id leaves the list as it was.
    Json rest = Json::list();
    for (const Json& event : call.account["popups"]) {
        if (event["popupUniqId"].text() != call.params["popupUniqId"].text()) rest.push(event);
    }
    call.account.set("popups", rest);
    call.answer(Messages::POPUP_ACK, Json::object());
}

Feature notices("notices", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("redDots", Json::object());
        account.set("popups", Json::list());  // a list of {sceneId, moduleId, id, popupUniqId}
    });
    on.message(Messages::RED_DOT_LIST, [](Call& call) { call.answer(Messages::RED_DOT_LIST, dots(call.account)); });
    on.message(Messages::RED_DOT_OP, markDotSeen);
    on.message(Messages::POPUP_LIST, [](Call& call) {
        call.answer(Messages::POPUP_LIST, {{"events", call.account["popups"]}});
    });
    on.message(Messages::POPUP_ACK, markPopupShown);
    on.message(Messages::PAGE_SWITCH, [](Call& call) { call.answer(Messages::PAGE_SWITCH, Json::object()); });
});
}  // namespace

// Does nothing for residents or if the dot is already as wanted, so callers can repeat a call
// without another push.
void showDot(Call& call, const std::string& accid, int anchor, bool on) {
    if (!Resident::byId(accid) && isDotShown(call.server.readAccount(accid), anchor) != on)
        setDot(call, accid, anchor, on);
}
