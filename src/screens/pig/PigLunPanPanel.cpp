// The farm's lucky wheel with its six prizes. The server chooses the prize.

#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigBoxes.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
constexpr int kPage = 1520008;
constexpr double kFadeSeconds = 0.5, kStopSeconds = 0.1, kRadius = 182;
// y of the button for a free turn, below the other button or alone
constexpr double kFreeButtonY = 168, kSingleButtonY = 218;
constexpr int64_t kHour = 3600, kDay = 86400;
constexpr int kBoxesPerPrize = 3;

// Goes to the server as `type` and is also the code of the tracked click.
enum Payment : int { byFoodValue = 1, freeOrByAd };
// The server's numbers of the prizes.
enum Slot : int { someFood = 1, muchFood, speed, hourOfGold, dayOfGold, boxes };
// Follows the order of `Slot`, whose numbers start at 1, so `speed` (3) has index 2. `kSlots` is
// counted from this list and sets the angle between the plates. A longer list also needs a name in
// `lunpanTip` and a node `slot_7`.
constexpr const char* kIcons[] = {"pigUI_foodIcon.png",     "pigUI_moreFoodIcon.png", "pigUI_speedUpIcon.png",
                                  "pigUI_moreGoldIcon.png", "pigUI_lessGoldIcon.png", "pigUI_icon_-1.png"};
constexpr int kSlots = int(std::size(kIcons));

struct Offer {  // price and remaining turns of today
    int64_t foodTurnNeed = 0;
    int foodSurTimes = 0, advSurTimes = 0;
    bool free = false;  // the next turn needs no ad
};

// A turn passes through `tryTurn`, `requestTurn`, `spin` and `onWheelStopped`, which then asks for
// the next offer. While the wheel turns, the prize waits in `won_`. Whichever ends first, the
// turning or the panel, credits it.
class PigLunPanPanel : public PigPopup {
public:
    void onExit() override {
        // Let go before the prize is credited, in the same order as in `onWheelStopped`. No award
        // is shown here.
        grantHolds_ = {};
        if (isSpinning()) credit(won_);
    }
    void onEnter() override {
        AM::preloadAd(TM::AD_VODZPCJ);
        build("pig/PigLunpan.csb", kPage);
        for (int slot = 0; slot < kSlots; ++slot) showSlot(slot);
        AM::addSpine(node("lights"), "spine/pig/wheel_lights");
        AM::addSpine(node("btn_free"), "spine/pig/heceng_anniu");
        updateAdMark("btn_free/ad");
        onTap("btn_close", [this] {
            if (isSpinning()) return;
            track(GPD::TYPE_CLOSE, 1);
            close();
        });
        onTap("btn_food", [this] { tryTurn(byFoodValue); });
        onTap("btn_free", [this] { tryTurn(freeOrByAd); });
        onOutdated([this] { request(); }, [this] { return isSpinning(); });
        request();
    }

private:
    // Places the plates clockwise from the top, 60 degrees apart: slot 0 lies at (0, 182) from the
    // centre of the wheel, slot 1 at about (158, 91). The nodes are numbered from 1.
    void showSlot(int slot) {
        auto plate = node("slot_" + std::to_string(slot + 1));
        const double angle = 2 * std::numbers::pi / kSlots * slot;
        auto wheel = node("wheel");
        plate->setPosition(
            {wheel->width() / 2 + kRadius * std::sin(angle), wheel->height() / 2 + kRadius * std::cos(angle)});
        const ByName view(plate);
        view.setText("name", std::string(LG::pig::lunpanTip[slot]));
        view.setPicture("icon", kIcons[slot]);
    }

    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("fine_food_lottery", {},
                                ifValid(this, [this](const Reply& reply) { applyOffer(reply); }));
        });
    }

    // A failed reply leaves `offer_` as it was. Until the first good one it is empty, and a tap on
    // a turn button is tracked but sends nothing.
    void applyOffer(const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        const Json& data = reply.data();
        offer_ = Offer{.foodTurnNeed = data["foodTurnNeed"].integer(),
                       .foodSurTimes = int(data["foodSurTimes"].integer()),
                       .advSurTimes = int(data["advSurTimes"].integer()),
                       .free = data["advTurnType"].integer() == 1};
        showOffer();
    }

    // The free button stays visible even with no turns left, since `tryTurn` then explains this
    // with a tip. It sits at 168 while the food button is shown and at 218 when it is alone.
    void showOffer() {
        setText("btn_food/price", std::to_string(offer_->foodTurnNeed));
        const bool forFood = offer_->foodSurTimes > 0;
        show("btn_food", forFood);
        show("btn_free", true);
        node("btn_free")->setY(forFood ? kFreeButtonY : kSingleButtonY);
        setVisible("btn_free/ad", !offer_->free);
    }
    // Fades in only on the change from hidden to visible, so a new offer does not make a visible
    // button flash.
    void show(const char* name, bool on) {
        auto button = node(name);
        if (on && !button->visible()) {
            button->setOpacity(0);
            button->run(Act::fadeIn(kFadeSeconds));
        }
        button->setVisible(on);
    }

    // A tap during a spin is not even tracked. Otherwise `trackClick` must come before
    // `requestTurn`, because `claim` copies the last click code for the report of a watched ad.
    void tryTurn(Payment type) {
        if (isSpinning()) return;
        trackClick(type);
        if (!offer_) return;
        const bool food = type == byFoodValue;
        if ((food ? offer_->foodSurTimes : offer_->advSurTimes) <= 0)
            return TipMg::showTip(food ? LG::pig::haveNoLunpanTimeWithfv : LG::pig::haveNoLunpanTimeWithad);
        requestTurn(type);
    }

    void requestTurn(Payment type) {
        const bool food = type == byFoodValue;
        // Copied now, since a new offer may replace `offer_` before the reply arrives.
        const int64_t price = food ? offer_->foodTurnNeed : 0;
        // `apply` can run after the panel is gone, so it holds a weak pointer: the price is still
        // deducted and the prize is credited at once, without the wheel. The ad placement is
        // passed only for a turn that is neither bought nor free.
        claim(node(food ? "btn_food" : "btn_free"), {.link = "fine_food_turn",
                                                     .params = {{"type", int(type)}},
                                                     .apply =
                                                         [price, wheel = Weak<PigLunPanPanel>(this)](const Json& data) {
                                                             pay(price);
                                                             if (wheel && wheel->isValid()) wheel->spin(data);
                                                             else credit(data);
                                                         },
                                                     .onFailed = [this] { request(); },
                                                     .ad = food || offer_->free ? "" : TM::AD_VODZPCJ,
                                                     .others = node("bg")});
    }

    // The prize is credited when the wheel stops or the pop-up closes.
    void spin(const Json& won) {
        const int slot = int(won["rewardId"].integer());
        if (slot < someFood || slot > boxes) return request();  // unknown to this version
        // From here `isSpinning` is true, which blocks further turns and the close button.
        won_ = won;
        // The prize is known but not yet credited. The holds cover this time and end in
        // `onWheelStopped` or `onExit`.
        grantHolds_ = {PigData::holdFoodMoney(won["foodValue"].integer()),
                       PigData::holdGrant(PigData::kSpeedUp, won["spendTime"].integer()),
                       PigData::holdGrant(PigData::kGold, won["golds"].integer())};
        for (const Json& gradeAndCount : won["boxs"])
            grantHolds_.push_back(PigData::holdGrant(gradeAndCount[0].text(), gradeAndCount[1].integer()));
        // The server counts the prizes from 1 and the wheel from 0, so `dayOfGold` (5) stops at
        // index 4, the plate `slot_5`.
        turnWheel(node("wheel"), {.prize = slot - 1, .prizes = kSlots, .keepsPrizesUpright = true, .stopped = [this] {
                                      after(kStopSeconds, [this] { onWheelStopped(); });
                                  }});
    }
    // `won_` is emptied before `credit` runs, which ends the spin and keeps `onExit` from
    // crediting the same prize again.
    void onWheelStopped() {
        grantHolds_ = {};
        const Json award = credit(std::exchange(won_, {}));
        if (award.exists()) PigTool::showGetAwardPanel(award);
        request();
    }
    bool isSpinning() const { return won_.exists(); }

    // Returns the award to show; it may be absent.
    static Json credit(const Json& won) {
        const auto award = [](PigPopups::Award type, const Json& count) {
            return Json{{"type", int(type)}, {"count", count}};
        };
        // If the grants of a reply were already counted, `claim` has set its `spendTime` and
        // `golds` to 0 and emptied its `boxs`. It does not touch `foodValue`.
        switch (won["rewardId"].integer()) {
            case someFood:
            case muchFood:
                if (won["foodValue"].integer() <= 0) return {};
                PigData::setFoodMoney(won["foodValue"].integer(), true);
                return award(PigPopups::Award::foodValue, won["foodValue"]);
            case speed:
                if (won["spendTime"].integer() <= 0) return {};
                PigData::setSpeedUp(true, won["spendTime"].integer(), true);
                return award(PigPopups::Award::speedUp, won["spendTime"]);
            case hourOfGold:
            case dayOfGold: {
                // The amount comes from `goldIn` for 3600 or 86400 seconds; `golds` only decides
                // whether it is added. The award is returned either way.
                const int64_t gold = PigData::goldIn(won["rewardId"].integer() == hourOfGold ? kHour : kDay);
                // 0 if it has already been credited
                if (!won.has("golds") || won["golds"].integer() > 0) PigData::setMoney(gold, true);
                return award(PigPopups::Award::gold, PigTool::getRPScoreShow(gold));
            }
            case boxes:
                // A missing list places the boxes and an empty one does not, but the award names
                // three in both cases.
                if (!won.has("boxs") || !won["boxs"].empty())  // otherwise, they are on the buy button
                    PigBoxes::placeJuniorBoxes(PigData::levelRules().juniorBoxOpenFood, kBoxesPerPrize);
                return award(PigPopups::Award::juniorBoxes, kBoxesPerPrize);
            default:
                return {};
        }
    }

    std::optional<Offer> offer_;
    Json won_;  // while the wheel turns
    std::vector<std::shared_ptr<void>> grantHolds_;
};

Panels::Entry entry("PigLunPanPanel", [](const Json&) { return make<PigLunPanPanel>(); });
}  // namespace
