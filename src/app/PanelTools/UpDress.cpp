/*
 * Books a raised dress value into the user's data and shows the popup for it. Whether or not a
 * popup can be made, the caller's callback is run through the same closing step, `end`.
 */
#include "src/app/PanelTools/UpDress.h"

#include "engine/scene/Stage.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

namespace UpDressMg {
void book(const Json& dressInfo) {
    if (dressInfo["add_dress"].number() <= 0) return;
    // A field that the reply leaves out falls back to the present value, so it changes nothing.
    const int level = int(dressInfo["dress_lv"].integer(PD::user.dressLv));
    const double value = dressInfo["dress_val"].number(PD::user.dressVal);
    // The same level and value again send no events, so a caller may have booked the reply before
    // showUpDress does.
    if (level == PD::user.dressLv && value == PD::user.dressVal) return;
    PD::user.dressLv = level;
    PD::user.dressVal = value;
    AM::ELDis(TM::UPDATE_FASHION_LEVEL, "");
    AM::ELDis(TM::UPDATE_REQ_FASHION, "");
}

void showUpDress(const Json& dressInfo, UpDressPara para) {
    book(dressInfo);
    const bool gained = dressInfo["add_dress"].number() > 0;
    auto end = [gained, callback = std::move(para.callback)] {
        if (callback) callback();
        if (gained) AM::checkFuncLockState(true);  // a higher value unlocks features
    };
    Node* node = para.node ? para.node : MainScene::root();
    Ref<BaseGame> popup;
    if (node && gained) popup = Panels::create("UpDress", dressInfo);
    // No gain, no parent node or no popup: the caller still goes on, at once.
    if (!popup) return end();
    popup->setName("UpDressPanel");
    // A new login clears it away: then nobody waits any more.
    popup->whenExited([end, state = MainScene::status] {
        if (MainScene::status == state) end();
    });
    node->addChild(popup, para.order.value_or(TM::tier::reward));
}
}  // namespace UpDressMg
