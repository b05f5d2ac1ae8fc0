// Before an endless, melee, domination or pipe match, offers a skin on trial and two potentials, which are bonuses.
// Each is on a reel. For gold or diamonds, the player can turn the reels for another offer.

#include <algorithm>

#include "engine/input/Touch.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Reel.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/shiyong/TrialOffer.h"

namespace {
constexpr int64_t kNoPotential = 1000;  // stands for "none" on the reels of potentials
constexpr double kPayDelay = 1;         // a tap in the first second was meant for the previous window, and would pay
constexpr double kSpinSeconds = 5, kReelInterval = 0.5, kStopSeconds = 0.1;

struct Mode {
    const std::string& model;
    const std::string& ad;
    int page;
};
const Mode kModes[] = {{PD::model_before::fight, TM::AD_VIDSYPFSY, 1200501},
                       {PD::model_before::pipeline, TM::AD_VIDGDPF, 1610005},
                       {PD::model_before::bigFight, TM::AD_VIDLDPF, 1608007}};

const Mode& modeOf(const Json& offer) {
    for (const Mode& mode : kModes)
        if (mode.model == offer["model"].text()) return mode;
    return kModes[0];
}

std::vector<int64_t> toIds(const Json& json) {
    std::vector<int64_t> ids;
    for (const Json& id : json) ids.push_back(id.integer());
    return ids;
}

class EndlessSkinSYPanel : public TrialOffer {
public:
    explicit EndlessSkinSYPanel(const Json& offer) : EndlessSkinSYPanel(offer, modeOf(offer)) {}

    void onEnter() override {
        TrialOffer::onEnter();
        std::vector<int64_t> attrs = toIds(offer_["attrs"]);
        const bool hasAllPicks = checkPicks(attrs);
        attrs.push_back(kNoPotential);
        fill(left, attrs);
        fill(middle, toIds(offer_["skinIds"]));
        fill(right, attrs);
        setVisible("btn_change", hasAllPicks);
        if (!hasAllPicks) return;
        for (Place place : {left, middle, right}) reel(place).widget->show(reel(place).find(pickedId(place)));
        showBody(pickedId(middle));
        prepareChange();
        updateBtnShow();
    }

private:
    EndlessSkinSYPanel(const Json& offer, const Mode& mode) : TrialOffer(offer, mode.ad, mode.page), mode_(mode) {}

    // --- The reels

    struct Strip {
        std::vector<int64_t> ids;
        Reel* widget = nullptr;
        // Returns the number of ids if `id` isn't among them.
        int find(int64_t id) const { return int(std::ranges::find(ids, id) - ids.begin()); }
    };
    Strip& reel(Place place) { return reels_[place - 1]; }

    int64_t pickedId(Place place) const {
        if (place == middle) return offer_["trialSkinId"].integer();
        return offer_["attrIds"][place == left ? 0 : 1].integer(kNoPotential);
    }

    // Returns whether the reels contain everything that the server has picked. If not, a toast names what is missing.
    bool checkPicks(const std::vector<int64_t>& attrs) const {
        auto missing = [](const std::vector<int64_t>& ids, int64_t id, const char* message) {
            if (std::ranges::count(ids, id)) return false;
            TipMg::showTip(message + std::to_string(id));
            return true;
        };
        if (missing(toIds(offer_["skinIds"]), pickedId(middle), LG::cannotFindSkin)) return false;
        for (Place place : {left, right}) {
            if (pickedId(place) != kNoPotential && missing(attrs, pickedId(place), LG::cannotFindAttr)) return false;
        }
        return true;
    }

    static Content potential(int64_t id) {
        const PlainRow* row = GD::potential[id];
        return {.name = row ? (*row)["name"].text() : "",
                .text = AM::getPotentialDescription(id),
                .icon = "qn_icon_" + std::to_string(id) + ".png"};
    }

    void fill(Place place, std::vector<int64_t> ids) {
        std::vector<Ref<Node>> cells;
        for (int64_t id : ids) cells.push_back(cell(place == middle ? skin(id) : potential(id)));
        reel(place) = {std::move(ids), nodeAt(place)->add<Reel>(nodeAt(place)->size(), std::move(cells))};
    }

    // Turns each reel at least once around, and on to the new pick. If the reel doesn't contain it, it stops where it
    // was.
    void spin() {
        spinning_ = true;
        setVisible("btn_close", false);
        showUsable(false);
        node("body")->removeChildren();
        for (Place place : {left, middle, right}) {
            const Strip& strip = reel(place);
            const int index = strip.find(pickedId(place)), count = strip.widget->count();
            strip.widget->turn(
                {.cells = count + (index < count ? strip.widget->stepsTo(index) : count),
                 .seconds = kSpinSeconds,
                 .delay = kReelInterval * (place - 1),
                 .stopped = [this, place] { after(kStopSeconds, [this, place] { onReelStopped(place); }); }});
        }
    }

    void onReelStopped(Place place) {
        showUsable(true);
        if (place == middle) showBody(pickedId(middle));
        if (place != right) return;
        spinning_ = false;
        showClose();
    }

    void showUsable(bool usable) {
        node("btn_use")->setGrey(!usable);
        setVisible("btn_use/shine", usable);
    }

    // While the reels turn, tells the player to wait.
    bool mustWait() const {
        if (spinning_) TipMg::showTip(LG::waitRotateOver);
        return spinning_;
    }

    // --- Another offer for gold or diamonds

    bool costsGold() const { return offer_["refreshGold"].number() > 0; }

    void updateBtnShow() {
        setPicture("btn_change/line/icon", costsGold() ? "hall/money_1.png" : "hall/money_2.png");
        setText("btn_change/line/text",
                Json(offer_[costsGold() ? "refreshGold" : "refreshDiamonds"].number()).text() + LG::changeTip);
    }

    // Pays when the finger is lifted, wherever it is then. Ignores touches in the first second. The rule of TapWindow.h
    // isn't enough for that: it only blocks clicks, and counts from the last click, not from the arrival of the
    // server's offer.
    void prepareChange() {
        after(kPayDelay, [this] { canPay_ = true; });
        pressEffect_ = AM::addSpine(node("btn_change/press"), "spine/shiyong/choujiang_anyaqi");
        AM::stopSpineFrame(pressEffect_);
        node("btn_change")->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began && canPay_ && !mustWait() && !watchingAd_) {
                pressed_ = true;
                AM::playSpine(pressEffect_, {.loop = false});
            } else if (phase == TouchPhase::ended || phase == TouchPhase::cancelled) {
                if (spinning_ || !pressed_) return;
                pressed_ = false;
                change();
            }
        });
    }

    void change() {
        AM::stopSpineFrame(pressEffect_);
        track(GPD::TYPE_CLICK, "2");
        const double price = offer_[costsGold() ? "refreshGold" : "refreshDiamonds"].number();
        if (!AM::moneyNoEnoughTip(this, costsGold() ? AM::Money::gold : AM::Money::diamonds, price)) refreshQianNeng();
    }

    // No overlay covers the screen during the request, so the player may close the window and start the match. The
    // reply charges the player in any case.
    void refreshQianNeng() {
        auto charge = [](const Reply& reply) {
            if (!reply.ok()) return;
            PD::setCoin(-std::max(0.0, reply.data()["costGold"].number()), true);
            PD::setDiamond(-std::max(0.0, reply.data()["costDiamonds"].number()), true);
        };
        auto showOffer = [this](const Reply& reply) {
            changing_ = false;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            for (const char* field : {"refreshGold", "refreshDiamonds", "attrIds", "trialAdd", "trialSkinId"})
                if (reply.data()[field].exists()) offer_.set(field, reply.data()[field]);
            updateBtnShow();
            spin();
        };
        changing_ = true;
        Machine::claim(node("btn_change"), "refreshQianNeng", {{"matchId", offer_["matchId"]}, {"model", mode_.model}},
                       {.apply = charge, .show = showOffer, .withAnimi = false});
    }

    // --- The decision

    void onCloseTapped() override {
        if (mustWait()) return;
        track(GPD::TYPE_CLOSE);
        decide();
    }

    void onUseTapped() override {
        if (changing_) return TipMg::showTip(LG::waitRotateOver);  // the offer that was paid for hasn't arrived yet
        if (watchingAd_ || mustWait()) return;
        reqUseSkin();
    }

    void reqUseSkin() {
        track(GPD::TYPE_CLICK, "1");
        std::string picked;
        for (const Json& id : offer_["attrIds"]) picked += (picked.empty() ? "" : ",") + id.text();
        track(GPD::TYPE_CLICK, picked);
        watchingAd_ = true;
        Machine::watchAd(this, ad(), [this](bool seen) {
            watchingAd_ = false;
            if (!seen) return;
            track(GPD::TYPE_CLICK, PD::user.isVip ? "12" : "11");
            decide(offer_);
        });
    }

    const Mode& mode_;
    Strip reels_[3];
    Skeleton* pressEffect_ = nullptr;
    bool spinning_ = false, pressed_ = false, canPay_ = false;
    bool changing_ = false, watchingAd_ = false;
};

Panels::Entry entry("EndlessSkinSYPanel", [](const Json& offer) { return make<EndlessSkinSYPanel>(offer); });
}  // namespace
