// The results of an endless match: how long the snake became, what that earned, and what an advert adds.

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/Family.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/shop/Vip.h"
#include "src/features/storeRating/Evaluate.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/finish/HeightChart.h"
#include "src/screens/finish/ResultsPanel.h"
#include "src/screens/finish/Texts.h"
#include "src/screens/hall/PopupService.h"

namespace {
const ResultsRow kEndless{.dayKey = "settleAd_today",
                          .countKey = "settleAd_count",
                          .intervalKey = "settleAd_interval",
                          .ad = PD::endlessSettle_AD,
                          .novice = PD::endlessSettle_NoviceParam,
                          .fullAd = TM::AD_VIDJSQP,
                          .feedAd = TM::AD_VIDJSXXL,
                          .doubleAd = TM::AD_VIDJSFB,
                          .settleLink = "settleWJ",
                          .claimLink = "endlessSettleCurReward",
                          .page = 1110003,
                          .lastSeeAdFreeTime = &PD::user.lastSeeAdFreeTime,
                          .recordTipKey = "WJ_luping_guide",
                          .recordButton = 1590002,
                          .recordActivity = 1590003};
constexpr const char* kLayout = "finish/finish2/finish2.csb";
constexpr int kSlots = 3, kGuidePage = 1200609, kJoinText = 10041;
constexpr double kBreathSeconds = 2;  // the claim's label breathes slowly
constexpr double kGuideDelaySeconds = 2,
                 kGuideFadeSeconds = 0.3;  // seconds: the first result, before its guide turns it dark
constexpr double kPosterSkinScale = 1.15;

// A VIP's snake counts as longer. The bonus is added, since 100 * 1.15 falls short of 115.
double withVipBonus(double length) {
    return std::floor(length + length * PD::getVIPScoreAdd(PD::VipPrivilege::endlessLength));
}

// "64:20": an item and how many.
std::pair<int64_t, double> itemAndCount(const Json& text) {
    const auto parts = AM::splitStrI(text.text(), ":");
    return {parts.empty() ? 0 : int64_t(parts[0].value_or(0)), parts.size() < 2 ? 0 : parts[1].value_or(0)};
}

class FinishPanel3 : public ResultsPanel {
public:
    explicit FinishPanel3(const Json& finish)
        : ResultsPanel(kEndless, finish), addedLen_(withVipBonus(finish["len"].number())) {
        setModuleId(ModuleId::EndlessResultPanel);
        listen(FM::CREATEFAMILY, [this] {
            setVisible("node_join", false);
            setVisible("text_joined", true);
        });
    }

    void onExit() override {
        ResultsPanel::onExit();
        AM::checkEvaluateSave(PD::evaluateType::endless, addedLen_);
        PopupService::model.isResultToMain = !PD::fightAgain;
    }

private:
    void build() override {
        AM::setSizeRefresh(load(kLayout), 0);  // it fills screens of every shape
        wireExits();
        wireRecording();
        PD::showShareByType({.inviteBtn = node("node_share"),
                             .gameType = PD::funcEnums::GameEndless,
                             .codes = Share::WJFINISH,
                             .actentryid = GPD::ID(1614001),
                             .actentryid2 = GPD::ID(1615001),
                             .addData = {{"snakeLength", addedLen_}}});
        for (const std::string at : {"card/rect3/", "card/rect4/"}) {
            wireClaimButton(at + "btn_double", doubled);
            wireClaimButton(at + "btn_lucky", lucky);
            AM::checkAdState(node(at + "btn_double/line/icon"));
            AM::checkAdState(node(at + "btn_lucky/line/icon"));
        }
        height_ = {.length = addedLen_,
                   .best = PD::user.topScoreInDJ,
                   .skinID = PD::gameTryOutSkinId.value_or(PD::user.skinID),
                   .pendantID = PD::user.pendantID,
                   .formatLength = [](double length) { return AM::formatValue(length); }};
        snake_ = climbChart(node("card"), height_);
        setText("text_kill", finish_["kill"].text("0"));
        showPoster();
        showRect(true);
        Timelines::play(view(), kLayout, "animation0", false, [this] {
            entered_ = true;
            if (data_.exists()) showSettled();
        });
        settle();
        setHideADUI(data_);
        wireMoreFun();
        requestFeedAd();
        after(0, [] { PopupService::checkPopPanel(PopScene::Result); });  // what has waited for the results
    }

    // Where no advert lies over the stage, a snake of the skin house stands on it: after each match one of another theme,
    // after a round of them the next one of each, but never the one that climbs beside it.
    void showPoster() {
        std::map<int64_t, std::vector<int64_t>> themes;
        for (const Item& one : GD::items.rows()) {
            const bool worn = one.id == height_.skinID || one.id == PD::user.skinID;
            if (GD::skinTheme[one.theme] && GD::skinClient[one.id] && !worn) themes[one.theme].push_back(one.id);
        }
        if (themes.empty()) return;
        const size_t match = size_t(std::max(0, PD::user.endlessPlayCount));  // -1: the hall has not told it yet
        const auto& [theme, skins] = *std::next(themes.begin(), int(match % themes.size()));
        setPicture("place", "themes/sky-" + std::to_string(theme));
        setText("text_theme", AM::formatText(LG::finishData::theme, {(*GD::skinTheme[theme])["name"]}));
        showSnakeAt(node("seat_1"), skins[match / themes.size() % skins.size()], kPosterSkinScale);
    }

    void wireClaimButton(const std::string& button, ClaimKind kind) {
        if (Node* found = node(button)) found->onClick([this, kind] { clickDouble(kind); });
        AM::setNodeBubbling(node(button + "/line"), kBreathSeconds);
    }

    Json settlementParams() const override {
        return {{"addedLen", addedLen_}, {"len", finish_["len"]}, {"rank", finish_["rank"]}, {"kill", finish_["kill"]}};
    }

    void creditSettlement(const Reply& reply) override {
        data_ = reply.data();
        if (noReward()) return;
        PD::setDiamond(data_["cur_reward"]["diamonds"].number(), true);
        PD::setCoin(data_["cur_reward"]["nggold"].number(), true);
    }

    void onSettled(const Reply&) override {
        luck_ = data_["luck_reward"].flag();
        showRect(data_["layout_type"].integer(1) == 1);
        showRewards();
        showFamily(data_["family_rewards"]);
        setHideADUI(data_);
        if (entered_) showSettled();
        PD::setLengthActData(data_["lengthAct"]);
        mysteryReward_ = data_["snake_feed_reward"];
        if (PD::user.endlessPlayCount != 0 && !checkLengthReward()) checkMysteryReward();
    }

    void onSettleFailed() override {
        setVisible(rect("text_status"), true);
        setText(rect("text_status"), LG::finishData::sendDataFailed);
    }

    // Once the screen has come in.
    void showSettled() {
        Timelines::play(view(), kLayout, "animation1", false, [this] {
            setVisible("btn_close", true);
            if (PD::user.endlessPlayCount == 0) guideFirstClaim();
            else checkRecordingTip();
        });
    }

    // --- What the match earned

    bool noReward() const { return data_["cur_reward"]["no_reward"].flag(); }
    std::string rect(std::string_view name) const {
        return std::string(first_ ? "card/rect3/" : "card/rect4/").append(name);
    }
    void showRect(bool first) {
        first_ = first;
        setVisible("rect3", first);
        setVisible("rect4", !first);
    }

    void showItems(const Json& reward) {
        std::vector<std::pair<int64_t, double>> items;
        if (!noReward())
            items = {{TM::ID_GOLD, reward["nggold"].number()}, {TM::ID_DIAMOND, reward["diamonds"].number()}};
        items.push_back({TM::ID_FAMILY_COIN, itemAndCount(data_["family_rewards"]["nofamily_reward"]).second});
        std::erase_if(items, [](const auto& item) { return item.second <= 0; });
        for (int i = 0; i < kSlots; ++i) {
            auto slot = node(rect("items/item_" + std::to_string(i + 1)));
            if (!slot) continue;
            const bool used = size_t(i) < items.size();
            slot->setVisible(used);
            if (used) AM::setItemDataSimple(slot, items[size_t(i)].first, items[size_t(i)].second);
        }
    }

    void showRewards() {
        const Json& reward = data_["cur_reward"];
        showItems(reward);
        const double more = data_["luck_reward_dia"].number();
        const bool nothing = noReward() || (reward["diamonds"].number() <= 0 && reward["nggold"].number() <= 0);
        setVisible(rect("btn_double"), !luck_ && !nothing);
        setVisible(rect("btn_lucky"), luck_ && !nothing);
        setVisible(rect("bubble"), more > 0 && !nothing);
        setText(rect("bubble/text"), "💎x" + Json(more * (luck_ ? data_["luck_reward_rate"].number(1) : 2)).text());
        setVisible(rect("text_status"), nothing);
        setText(rect("text_status"), noReward() ? LG::finishData::timesMaxLimit : LG::finishData::lengthNotEnough);
        if (nothing) showLargeAgainButton();
    }

    void showFamily(const Json& family) {
        const PlainRow* text = GD::Language[kJoinText];
        if (text) setText("text_family", (*text)["desc"].text());
        const auto [item, count] = itemAndCount(family["joined_reward"]);
        if (Node* cell = node("family/node_join/item")) AM::setItemDataSimple(cell, item, count);
        const bool joined = family["joined"].flag();
        setVisible("family", true);
        setVisible("node_join", !joined);
        setVisible("text_joined", joined);
        onTap("family/node_join/btn_join", [this] {
            BaseGame* screens = FM::tryOpenFamily({.fromFinishPanel = true});
            if (!screens) return;
            setHideFeedAd(true);
            screens->whenExited(ifValid(this, [this] { setHideFeedAd(false); }));
        });
    }

    // --- The claim

    bool claimsWithoutAd() const override { return PD::user.endlessPlayCount == 0; }

    // The reply holds the totals; the settlement has credited the first part.
    void creditClaim(const Reply& reply) override {
        const Json &now = reply.data(), &before = data_["cur_reward"];
        PD::setDiamond(now["diamonds"].number() - before["diamonds"].number(), true);
        PD::setCoin(now["nggold"].number() - before["nggold"].number(), true);
    }

    void onClaimed(const Reply& reply) override {
        setVisible(rect("btn_double"), false);
        setVisible(rect("btn_lucky"), false);
        setVisible(rect("bubble"), false);
        setVisible(rect("text_claimed"), true);
        showLargeAgainButton();
        const Json& now = reply.data();
        showItems(now);
        std::vector<RewardRow> rows{Json::list({int(TM::HEART_DIAMOND), now["diamonds"]}),
                                    Json::list({int(TM::HEART_COIN), now["nggold"]})};
        const double familyCoins =
            now["familyRewards"]["prop"].exists() ? now["familyProps"][0]["userNum"].number() : 0;
        if (familyCoins > 0) rows.push_back(Json::list({int(TM::FAMILY_COIN), familyCoins}));
        setHideFeedAd(true);
        RewardMg::showReward(rows, {.callback = ifValid(this,
                                                        [this] {
                                                            setHideFeedAd(false);
                                                            if (!checkLengthReward()) checkMysteryReward();
                                                        }),
                                    .settleData = data_});
    }

    // The very first result: the only way on is a tap on the claim, which then needs no advert.
    void guideFirstClaim() {
        auto target = node(rect(luck_ ? "btn_lucky" : "btn_double"));
        if (!target || !target->visibleInTree()) return checkRecordingTip();
        setHideFeedAd(true);
        const ClaimKind kind = luck_ ? lucky : doubled;
        auto copy = [this, target, kind] {
            Ref<Node> button = target->clone();
            button->onClick([this, kind] { clickDouble(kind); });
            if (Node* icon = button->find("line/icon"); icon && kind == doubled) icon->setVisible(false);  // no advert
            AM::setNodeBubbling(button->find("line"), kBreathSeconds);
            Machine::uploadDot(GPD::ID(kGuidePage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
            return button;
        };
        Node* guide = AM::createGuide({.parent = this,
                                       .forceGuide = true,
                                       .pos = target->worldPoint({target->width() / 2, target->height() / 2}),
                                       .createWidget = copy,
                                       .closeCallback = ifValid(this, [this](bool inWidget) {
                                           setHideFeedAd(false);
                                           if (inWidget)
                                               Machine::uploadDot(GPD::ID(kGuidePage), GPD::ENTRYTYPE_PAGE, {}, {}, {},
                                                                  GPD::TYPE_CLICK);
                                       })});
        guide->setOpacity(0);
        guide->run(Act::sequence({Act::wait(kGuideDelaySeconds), Act::fadeIn(kGuideFadeSeconds)}));
    }

    // --- What follows: the reward for playing on several days, then the mystery reward

    // A snake that is still on its way begins anew once nothing lies over it.
    bool openOver(const char* panel, const Json& para, std::function<void()> closed) {
        Ref<BaseGame> opened = Panels::create(panel, para);
        if (!opened) return false;
        setHideFeedAd(true);
        ++over_;
        if (snake_) snake_->stopActions();
        opened->whenExited(ifValid(this, [this, closed = std::move(closed)] {
            setHideFeedAd(false);
            --over_;
            closed();
            if (over_ == 0 && snake_ && snake_->headDistance() < snake_->length())
                snake_ = climbChart(node("card"), height_);
        }));
        addChild(opened);
        return true;
    }
    bool checkLengthReward() {
        if (PD::lengthActData["status"].integer() != 1) return false;
        return openOver("LengthRewardPanel", PD::lengthActData, [this] { checkMysteryReward(); });
    }
    void checkMysteryReward() {
        if (over_ > 0 || mysteryReward_["rewards"].size() == 0) return;
        openOver("MysteryRewardPanel", std::exchange(mysteryReward_, {}), [] {});
    }

    double addedLen_;
    Height height_;
    SnakeLine* snake_ = nullptr;  // climbs the ruler
    int over_ = 0;                // windows over the results
    Json data_, mysteryReward_;
    bool entered_ = false, first_ = true, luck_ = false;
};

Panels::Entry entry("FinishPanel3", [](const Json& finish) { return make<FinishPanel3>(finish); });
}  // namespace
