/*
 * Asks whether to spend diamonds and remembers the answer on the device, by account.
 * showUseDiamondNotice() first resets the saved settings on a new day, then either calls the
 * callback at once or opens the question above the scene. Agreeing saves the state of the box and
 * calls the callback; the other two buttons only close the question and save nothing.
 */
#include "src/screens/fight/UseDiamondNotice.h"

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/player/Events.h"
#include "src/player/User.h"

namespace {
constexpr const char *kDayKey = "Use_Diamond_Notice_today", *kSkipKey = "Skip_Use_Diamond_Notice",
                     *kTickedKey = "Use_Diamond_Notice_today_Select";

// Adds the account to the key, because each account on a device has its own settings.
std::string accountKey(const char* key) { return std::string(key) + "_" + PD::user.accid; }

class UseDiamondNotice : public BaseGame {
public:
    UseDiamondNotice(double amount, std::function<void()> callback) : amount_(amount), callback_(std::move(callback)) {
        setName("UseDiamondNotice");
    }

    void onEnter() override {
        load("fight/UseDiamondNotice.csb");
        AM::nodeAction(node("bg"));
        setText("diamondNum", Json(amount_).text());
        box_ = node<CheckBox>("CheckBox");
        if (box_) {
            box_->setTicked(AM::getLocalData(accountKey(kTickedKey), "1") == "1");
            box_->onChange([](bool) { AM::playSound(TM::CLICK_BUT); });
        }
        if (Node* confirm = node("btn_confirm")) confirm->onClick([this] { accept(); });
        for (const char* name : {"btn_cancel", "btn_close"}) {
            if (Node* button = node(name)) button->onClick([this] { close(); });
        }
    }

private:
    void accept() {
        // The callback may end the revive panel, whose onExit() removes this notice. The reference
        // keeps it alive until close() has run.
        Ref<Node> keepAlive(this);
        const char* ticked = box_ && box_->ticked() ? "1" : "0";
        AM::saveLocalData(accountKey(kSkipKey), ticked);
        AM::saveLocalData(accountKey(kTickedKey), ticked);
        if (callback_) callback_();
        close();
    }

    double amount_;
    std::function<void()> callback_;
    CheckBox* box_ = nullptr;
};
}  // namespace

Node* AM::showUseDiamondNotice(double amount, std::function<void()> callback) {
    auto [same, today] = isSameDay(getLocalData(accountKey(kDayKey), "0_0_0"));
    if (!same) {
        saveLocalData(accountKey(kSkipKey), "0");
        saveLocalData(accountKey(kDayKey), today);
        // The box starts each day ticked, so agreeing without a change switches the question off
        // until tomorrow.
        saveLocalData(accountKey(kTickedKey), "1");
    }
    if (getLocalData(accountKey(kSkipKey), "0") != "0" || amount <= 0) {
        if (callback) callback();
        return nullptr;
    }
    // Without a scene, the question can't be shown and the callback isn't called.
    if (!Stage::scene()) return nullptr;
    auto notice = make<UseDiamondNotice>(amount, std::move(callback));
    Stage::scene()->addChild(notice, TM::tier::popup);
    return notice;
}
