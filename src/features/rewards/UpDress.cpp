/*
 * Stores a raised dress value, then shows its popups as a chain. Both ways of showing call
 * storeLevel first, so the player data is new and its events are sent even while the popups still
 * wait in a returned function. show fills in missing parameters and wraps the callback; play then
 * opens one popup at a time, and the decision in each one leads to the next.
 */
#include "src/features/rewards/UpDress.h"

#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"

namespace {
bool hasRisen(const Json& dressInfo) { return dressInfo["add_dress"].number() > 0; }

void storeLevel(const Json& dressInfo) {
    if (!hasRisen(dressInfo)) return;
    // The current values serve as fallbacks for missing fields. Both are stored before the events
    // below, so that listeners read the new ones.
    PD::user.dressLv = int(dressInfo["dress_lv"].integer(PD::user.dressLv));
    PD::user.dressVal = dressInfo["dress_val"].number(PD::user.dressVal);
    AM::ELDis(TM::UPDATE_FASHION_LEVEL, "");
    AM::ELDis(TM::UPDATE_REQ_FASHION, "");
}

std::vector<std::string> popupsFor(const Json& dressInfo) {
    std::vector<std::string> popups{"UpDress"};
    const int64_t level = dressInfo["dress_lv"].integer(), rank = dressInfo["now_rank"].integer();
    // The fallback is the new level itself, so without an old level nothing counts as risen. A
    // rank improves downwards: from 12 to 9 adds "UpRank".
    if (level > dressInfo["ori_dress_lv"].integer(level)) popups.push_back("UpLevel");
    if (rank < dressInfo["ori_rank"].integer(rank)) popups.push_back("UpRank");
    return popups;
}

// Opens the popups one after the other. Skips the rest if the player changes to another scene state.
void play(const std::vector<std::string>& popups, size_t next, const Json& dressInfo, const UpDressPara& para) {
    Ref<BaseGame> popup = next < popups.size() ? Panels::create(popups[next], dressInfo) : nullptr;
    // show has wrapped the callback, so it can be called here without a test. A popup that can't
    // be created also ends the chain.
    if (!popup) return para.callback();
    popup->whenDecided([=, state = MainScene::status](const Json&) {
        // Passing the size as the next index opens nothing more but still runs the callback.
        play(popups, MainScene::status == state ? next + 1 : popups.size(), dressInfo, para);
    });
    para.node->addChild(popup, *para.order);
}

void show(const Json& dressInfo, UpDressPara para) {
    if (!para.node) para.node = MainScene::root();
    if (!para.order) para.order = TM::tier::reward;
    if (!para.node || !hasRisen(dressInfo)) {
        if (para.callback) para.callback();
        return;
    }
    // The capture takes the caller's callback before the assignment replaces it.
    para.callback = [callback = std::move(para.callback)] {
        if (callback) callback();
        AM::checkFuncLockState(true);  // a higher value unlocks features
    };
    play(popupsFor(dressInfo), 0, dressInfo, para);
}
}  // namespace

namespace UpDressMg {
void showUpDress(const Json& dressInfo, UpDressPara para) {
    storeLevel(dressInfo);
    show(dressInfo, std::move(para));
}

std::function<void()> storeAndShowLater(const Json& dressInfo, std::function<void()> callback) {
    storeLevel(dressInfo);
    // Captures copies, because the reply may be gone when the function runs.
    return [=] { show(dressInfo, {.callback = callback}); };
}

void askAfterPayment() {
    auto onReply = [](const Reply& reply) {
        if (reply.ok()) showUpDress(reply.data()["dressInfo"]);
        else TipMg::showTip(reply.message());
    };
    // `changesAccount`, because the server sends the increase only once.
    Machine::requestMsg("first_gift_callback", {}, onReply, {.changesAccount = true});
}
}  // namespace UpDressMg
