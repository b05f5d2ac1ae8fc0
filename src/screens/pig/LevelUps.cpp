// The farm's pop-ups for a new level, for a better dish that an ad brings, and for the feature that a level unlocks.

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
// Shows three pop-ups that report back to the caller when the player leaves them. The one for a
// new level is a timed chain: the dishes fade in, drift apart and rush together, the last move
// swaps in the new dish, and only then do its name and the button to go on appear. The offer
// compares two grades and returns the chosen one. The last one picks its pictures by the unlocked
// feature.
constexpr int kLevelPage = 1520016, kOfferPage = 1520014;
constexpr double kDishesDelay = 0.4, kMergeDelay = 1, kFadeSeconds = 0.5, kTipDelay = 0.5,
                 kGrowSeconds = 0.3;  // seconds
constexpr double kMergedScale = 1.9;
constexpr double kAwayDistance = 90, kAwaySeconds = 1.13, kBackSeconds = 0.17;
constexpr const char* kLightning = "spine/pig/heceng_putong_shandian";
constexpr const char* kButtonEffect = "spine/pig/heceng_anniu";

// The opacity must be 0 before the action starts. Otherwise a node that was merely hidden would
// appear at full strength at once.
void fadeIn(CheckedPtr<Node> node) {
    node->setVisible(true);
    node->setOpacity(0);
    node->run(Act::fadeIn(kFadeSeconds));
}

// Celebrates a new level: two dishes of the previous grade merge into the new one.
class PigLevelUpPanel : public PigPopup {
public:
    PigLevelUpPanel(int before, std::function<void()> onClosed) : before_(before), onClosed_(std::move(onClosed)) {}

    void onEnter() override {
        build("pig/pigLevelUp.csb", kLevelPage, {.trackedCode = before_ + 1});
        // These appear only in showDishName(), so the buttons cannot end the pop-up in the middle
        // of the animation.
        for (const char* hidden : {"btn_close", "btn_get", "tip"}) setVisible(hidden, false);
        for (const char* food : {"food_1", "food_2"}) {
            showDish(food, before_);
            node(food)->setOpacity(0);
        }
        onCloseClick([this] { closeAfter(onClosed_); });
        onTrackedClick("btn_get", 0, [this] { closeAfter(onClosed_); });
        // The delays depend on each other. The dishes start to fade in at 0.4 seconds and need
        // 0.5, so they are fully visible at 0.9, just before the merge starts at 1. With a longer
        // fade or a shorter merge delay they would move while still fading.
        after(kDishesDelay, [this] { showDishes(); });
        after(kMergeDelay, [this] { startMerge(); });
    }

private:
    static void putBehindDishes(Skeleton* light) {
        // Accepts null, since light_ has no value before startMerge() and a caller passes on
        // whatever addSpine returns.
        if (light) light->setOrder(-1);
    }

    void showDishes() {
        for (const char* food : {"food_1", "food_2"}) {
            fadeIn(node(food));
            putBehindDishes(AM::addSpine(
                node("foods"), kLightning,
                {.playName = "animation_chuxian", .pos = node(food)->position(), .loop = false, .autoRemove = true}));
        }
    }

    void startMerge() {
        const double middle = node("foods")->width() / 2;
        // Kept in light_ because it goes on looping after the merge, and showDishName() has to
        // move it behind the new dish.
        light_ = AM::addSpine(node("foods"), kLightning,
                              {.playName = "animation_chuxian_sahndian", .thenLoop = "animation_xunhuan"});
        for (const double side : {-1.0, 1.0}) {
            auto food = node(side < 0 ? "food_1" : "food_2");
            AM::addSpine(food, "spine/pig/heceng_shandian_pangbian",
                         {.playName = "animation_chuxian", .thenLoop = "animation_xunhuan"});
            // Each dish drifts 90 outwards in 1.13 seconds, food_1 to the left and food_2 to the
            // right, and then rushes to the middle in 0.17. They meet 1.3 seconds after the start.
            std::vector<Ref<Action>> moves{Act::ease(Ease::out4, Act::moveBy(kAwaySeconds, {side * kAwayDistance, 0})),
                                           Act::ease(Ease::in4, Act::moveTo(kBackSeconds, {middle, food->y()}))};
            // Both sequences last equally long, so one callback is enough; a second would run the
            // merge twice. It belongs to food_2, the dish that stays.
            if (side > 0) moves.push_back(Act::call([this] { mergeDishes(); }));
            food->run(Act::sequence(std::move(moves)));
        }
    }

    // Both dishes now lie at the same x position. Hiding one and giving the other the next picture
    // therefore looks like a merge.
    void mergeDishes() {
        setVisible("food_1", false);
        showDish("food_2", before_ + 1);
        node("food_2")->run(Act::ease(Ease::backOut, Act::scaleTo(kGrowSeconds, kMergedScale)));
        AM::playSound("sound/hc/levelUp.mp3");
        after(kTipDelay, [this] { showDishName(); });
    }

    void showDishName() {
        putBehindDishes(light_);
        const FoodSundry* dish = GD::foodSundry[before_ + 1];
        // A grade without a row in the table gets an empty name instead of reading through a null
        // pointer.
        setText("tip", dish ? dish->name : "");
        fadeIn(node("tip"));
        // At steps 4 and 10 the guide takes over and the method ends here, so btn_close stays
        // hidden and the player is led to btn_get.
        if (!PigData::guideIsOver && (PigData::curGuideStep == 4 || PigData::curGuideStep == 10))
            return showGuideAt("btn_get");
        fadeIn(node("btn_get"));
        fadeIn(node("btn_close"));
    }

    // The level that the player leaves. With 4, two dishes of grade 4 become one of grade 5, and
    // the page is tracked with code 5.
    int before_;
    std::function<void()> onClosed_;
    Skeleton* light_ = nullptr;
};

// Offers a better dish for an ad. With grade 3 and an offer of 5, closing the panel reports
// (false, 3) and the ad reports (true, 5), so the caller gets a usable grade either way.
class PigFreeLevelUpPanel : public PigPopup {
public:
    using Then = std::function<void(bool watched, int grade)>;
    PigFreeLevelUpPanel(int grade, int offered, bool byMerge, Then onChosen)
        : grade_(grade), offered_(offered), byMerge_(byMerge), onChosen_(std::move(onChosen)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDGGJMS);
        build("pig/pigFreeLevelUp.csb", kOfferPage);
        showDish("ordinary/dish", grade_);
        showDish("offered/dish", offered_);
        for (const char* dish : {"ordinary/dish", "offered/dish"}) PigTool::addCommonShowAnimi(node(dish));
        AM::addSpine(node("btn_get"), kButtonEffect);
        updateAdMark("btn_get/icon");
        // Offers that do not come from a merge are left out of the server's count.
        if (byMerge_) reportOffer();
        onCloseClick([this] { choose(false, grade_); });
        onTrackedClick("btn_get", 1,
                       [this] { watchAd(node("btn_get"), TM::AD_VIDGGJMS, [this] { choose(true, offered_); }); });
    }

private:
    // The server counts how many better dishes are offered after merges each day, even if the player declines.
    static void reportOffer() {
        auto onReply = [](const Reply& reply) {
            if (!reply.ok()) return PigTool::checkActiveOver(reply);
            // Takes over the server's count instead of adding to a local one, so a repeated
            // request cannot make the two drift apart here.
            PigData::hcData.curFreeLevelUpTimes = int(reply.data()["free_num"].integer());
        };
        // The handler captures nothing of the panel, so the reply may arrive after the player has
        // closed it.
        AM::sendUntilAnswered("foodMergeFreeUpgrade", {}, onReply, false);
    }

    void choose(bool watched, int grade) {
        closeAfter([this, watched, grade] { onChosen_(watched, grade); });
    }

    int grade_, offered_;
    bool byMerge_;
    Then onChosen_;
};

class PigFeatureUnlockPanel : public PigPopup {
public:
    PigFeatureUnlockPanel(int feature, std::function<void()> onClosed)
        : feature_(feature), onClosed_(std::move(onClosed)) {}

    void onEnter() override {
        build("pig/pigFeatureUnlock.csb", 0);
        // This name serves for each feature other than the two below. The name selects both
        // pictures: lunpan leads to pigUI_lunpan_icon.png and pigUI_lunpan_text.png, so a new
        // feature needs a pair of files named in this way.
        std::string name = "tujian";
        if (feature_ == PigData::GetFoodMoney) name = "getmeishi";
        if (feature_ == PigData::LunPan) name = "lunpan";
        setPicture("icon", "pigUI_" + name + "_icon.png");
        setPicture("name", "pigUI_" + name + "_text.png");
        PigTool::addCommonShowAnimi(node("icon"));
        AM::playAction(view(), "pig/pigFeatureUnlock.csb", {.autoRemove = false});
        onCloseClick([this] { closeAfter(onClosed_); });
        // A tap on this node does the same as the close button.
        node("touch")->onClick([this] { closeAfter(onClosed_); });
    }

private:
    int feature_;
    std::function<void()> onClosed_;
};

Panels::Entry levelUp("PigLevelUpPanel",
                      [](const Json& para) { return make<PigLevelUpPanel>(int(para["level"].integer(1)), nullptr); });
// Without parameters, the panel compares grade 1 with grade 2. byMerge is false, so opening it by
// name does not report an offer to the server.
Panels::Entry freeLevelUp("PigFreeLevelUpPanel", [](const Json& para) {
    return make<PigFreeLevelUpPanel>(int(para["grade"].integer(1)), int(para["offered"].integer(2)), false,
                                     [](bool, int) {});
});
Panels::Entry unlock("PigFeatureUnlockPanel", [](const Json& para) {
    return make<PigFeatureUnlockPanel>(int(para["feature"].integer(PigData::LunPan)), nullptr);
});
}  // namespace

void PigPopups::showLevelUp(int before, Callback onClosed) {
    layer()->addChild(make<PigLevelUpPanel>(before, std::move(onClosed)));
}
void PigPopups::offerFreeLevelUp(int grade, int offered, bool byMerge, std::function<void(bool, int)> onChosen) {
    layer()->addChild(make<PigFreeLevelUpPanel>(grade, offered, byMerge, std::move(onChosen)));
}
void PigPopups::showFeatureUnlock(int feature, Callback onClosed) {
    layer()->addChild(make<PigFeatureUnlockPanel>(feature, std::move(onClosed)));
}
