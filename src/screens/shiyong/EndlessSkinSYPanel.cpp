// The offer before an endless, melee, domination or pipe match: a skin on trial between two potentials, each on a reel.
// For coins or diamonds the reels turn to others.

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
constexpr int64_t nullAttr = 1000;  // the potential that is none
constexpr double kPayDelay = 1;     // seconds in which a second tap pays for nothing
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

std::vector<int64_t> numbers(const Json& list) {
    std::vector<int64_t> all;
    for (const Json& one : list) all.push_back(one.integer());
    return all;
}

class EndlessSkinSYPanel : public TrialOffer {
public:
    explicit EndlessSkinSYPanel(const Json& offer) : EndlessSkinSYPanel(offer, modeOf(offer)) {}

    void onEnter() override {
        TrialOffer::onEnter();
        std::vector<int64_t> attrs = numbers(offer_["attrs"]);
        const bool whole = checkPicks(attrs);
        attrs.push_back(nullAttr);
        fill(left, attrs);
        fill(middle, numbers(offer_["skinIds"]));
        fill(right, attrs);
        setVisible("btn_change", whole);
        if (!whole) return;
        for (Place which : {left, middle, right}) reel(which).widget->show(reel(which).find(pickedId(which)));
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
        int find(int64_t id) const { return int(std::ranges::find(ids, id) - ids.begin()); }  // their number: none
    };
    Strip& reel(Place which) { return reels_[which - 1]; }

    int64_t pickedId(Place which) const {
        if (which == middle) return offer_["trialSkinId"].integer();
        return offer_["attrIds"][which == left ? 0 : 1].integer(nullAttr);
    }

    bool checkPicks(const std::vector<int64_t>& attrs) const {
        auto missing = [](const std::vector<int64_t>& ids, int64_t id, const char* why) {
            if (std::ranges::count(ids, id)) return false;
            TipMg::showTip(why + std::to_string(id));
            return true;
        };
        if (missing(numbers(offer_["skinIds"]), pickedId(middle), LG::cannotFindSkin)) return false;
        for (Place which : {left, right}) {
            if (pickedId(which) != nullAttr && missing(attrs, pickedId(which), LG::cannotFindAttr)) return false;
        }
        return true;
    }

    static Content potential(int64_t id) {
        const PlainRow* row = GD::potential[id];
        return {.name = row ? (*row)["name"].text() : "",
                .text = AM::getPotentialDescription(id),
                .icon = "qn_icon_" + std::to_string(id) + ".png"};
    }

    void fill(Place which, std::vector<int64_t> ids) {
        std::vector<Ref<Node>> cells;
        for (int64_t id : ids) cells.push_back(cell(which == middle ? skin(id) : potential(id)));
        reel(which) = {std::move(ids), nodeAt(which)->add<Reel>(nodeAt(which)->size(), std::move(cells))};
    }

    // At least once around, and on to what was picked. Where that is not on the reel, it stops where it was.
    void spin() {
        isInSlot_ = true;
        setVisible("btn_close", false);
        showUsable(false);
        node("body")->removeChildren();
        for (Place which : {left, middle, right}) {
            const Strip& strip = reel(which);
            const int found = strip.find(pickedId(which)), all = strip.widget->count();
            strip.widget->turn(
                {.cells = all + (found < all ? strip.widget->stepsTo(found) : all),
                 .seconds = kSpinSeconds,
                 .delay = kReelInterval * (which - 1),
                 .stopped = [this, which] { after(kStopSeconds, [this, which] { onReelStopped(which); }); }});
        }
    }

    void onReelStopped(Place which) {
        showUsable(true);
        if (which == middle) showBody(pickedId(middle));
        if (which != right) return;
        isInSlot_ = false;
        showClose();
    }

    void showUsable(bool on) {
        node("btn_use")->setGrey(!on);
        setVisible("btn_use/shine", on);
    }

    bool mustWait() const {
        if (isInSlot_) TipMg::showTip(LG::waitRotateOver);
        return isInSlot_;
    }

    // --- Others for a price

    bool costsGold() const { return offer_["refreshGold"].number() > 0; }

    void updateBtnShow() {
        setPicture("btn_change/line/icon", costsGold() ? "hall/money_1.png" : "hall/money_2.png");
        setText("btn_change/line/text",
                Json(offer_[costsGold() ? "refreshGold" : "refreshDiamonds"].number()).text() + LG::changeTip);
    }

    // The button takes hold when it is pressed, and lets go wherever the finger is then. What comes at once was meant for
    // the window before, and would pay; the rule of TapWindow.h holds back clicks only, and counts from the last one, not
    // from when the server's offer has come.
    void prepareChange() {
        after(kPayDelay, [this] { canPay_ = true; });
        pressEffect_ = AM::addSpine(node("btn_change/press"), "spine/shiyong/choujiang_anyaqi");
        AM::stopSpineFrame(pressEffect_);
        node("btn_change")->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began && canPay_ && !mustWait() && !watchingAd_) {
                pressed_ = true;
                AM::playSpine(pressEffect_, {.loop = false});
            } else if (phase == TouchPhase::ended || phase == TouchPhase::cancelled) {
                if (!isInSlot_ && std::exchange(pressed_, false)) change();
            }
        });
    }

    void change() {
        AM::stopSpineFrame(pressEffect_);
        track(GPD::TYPE_CLICK, "2");
        const double price = offer_[costsGold() ? "refreshGold" : "refreshDiamonds"].number();
        if (!AM::moneyNoEnoughTip(this, costsGold() ? AM::Money::gold : AM::Money::diamonds, price)) refreshQianNeng();
    }

    // Nothing covers the screen meanwhile: who does not want to wait for it goes into the match.
    // It is paid all the same.
    void refreshQianNeng() {
        auto book = [](const Reply& reply) {
            if (!reply.ok()) return;
            PD::setCoin(-std::max(0.0, reply.data()["costGold"].number()), true);
            PD::setDiamond(-std::max(0.0, reply.data()["costDiamonds"].number()), true);
        };
        auto show = [this](const Reply& reply) {
            changing_ = false;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            for (const char* field : {"refreshGold", "refreshDiamonds", "attrIds", "trialAdd", "trialSkinId"})
                if (reply.data()[field].exists()) offer_.set(field, reply.data()[field]);
            updateBtnShow();
            spin();
        };
        changing_ = true;
        Machine::claim(node("btn_change"), "refreshQianNeng", {{"matchId", offer_["matchId"]}, {"model", mode_.model}},
                       {.apply = book, .show = show, .withAnimi = false});
    }

    // --- The decision

    void onCloseTapped() override {
        if (mustWait()) return;
        track(GPD::TYPE_CLOSE);
        decide();
    }

    void onUseTapped() override {
        if (changing_) return TipMg::showTip(LG::waitRotateOver);  // what was paid for is on its way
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
    bool isInSlot_ = false, pressed_ = false, canPay_ = false;
    bool changing_ = false, watchingAd_ = false;  // a request for it is out
};

Panels::Entry entry("EndlessSkinSYPanel", [](const Json& offer) { return make<EndlessSkinSYPanel>(offer); });
}  // namespace
