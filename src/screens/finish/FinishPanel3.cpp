// The results of an endless match: the snake's length, the reward, and an ad that increases it.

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
// Settings that tell the shared ResultsPanel which ads, links, counters and page ids belong to
// this mode. `lastSeeAdFreeTime` is a pointer, so the base class works with the user's current
// value and not with a copy from startup.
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
// `kSlots` is the number of nodes "item_1" to "item_3" in a reward layout. showItems() can produce
// three kinds of items, so a fourth kind would need another slot.
constexpr int kSlots = 3, kGuidePage = 1200609, kJoinText = 10041;
constexpr double kBreathSeconds = 2;  // the text of the claim buttons grows and shrinks
// When the claim guide opens, the player first sees the result, and then the guide darkens the screen.
constexpr double kGuideDelaySeconds = 2, kGuideFadeSeconds = 0.3;
constexpr double kPosterSkinScale = 1.15;

// Returns the length with the bonus of the player's VIP level. The bonus is added, because `100 * 1.15` is a little
// less than 115.
double withVipBonus(double length) {
    // The fraction is dropped after the addition: a length of 33 with a bonus of 0.15 gives 33 +
    // 4.95 = 37.95, so 37.
    return std::floor(length + length * PD::getVIPScoreAdd(PD::VipPrivilege::endlessLength));
}

// Parses the id of an item and its number, such as "64:20".
std::pair<int64_t, double> itemAndCount(const Json& text) {
    // A part that is missing or isn't a number counts as 0, so "64" gives {64, 0}.
    const auto parts = AM::splitStrI(text.text(), ":");
    return {parts.empty() ? 0 : int64_t(parts[0].value_or(0)), parts.size() < 2 ? 0 : parts[1].value_or(0)};
}

// Shows the result at once from `finish_` and adds the rewards when the reply to the settlement
// arrives. creditSettlement() stores that reply in `settlement_`, and onSettled() reads it, so the
// credit has to come first. The opening animation and the reply can end in either order, and
// showSettled() runs after the later of the two.
class FinishPanel3 : public ResultsPanel {
public:
    explicit FinishPanel3(const Json& finish)
        : ResultsPanel(kEndless, finish), addedLen_(withVipBonus(finish["len"].number())) {
        setModuleId(ModuleId::EndlessResultPanel);
        // If the player creates a family while the results are open, the family card changes to
        // "joined" without a new settlement.
        listen(FM::CREATEFAMILY, [this] {
            setVisible("node_join", false);
            setVisible("text_joined", true);
        });
    }

    void onExit() override {
        ResultsPanel::onExit();
        AM::checkEvaluateSave(PD::evaluateType::endless, addedLen_);
        // If the player doesn't start another match, the way leads from the results to the main
        // screen, and the popup service has to know that.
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
        // Both reward layouts are wired now, because the settlement decides later which one is
        // visible and whether the reward is lucky.
        for (const std::string path : {"card/rect3/", "card/rect4/"}) {
            wireClaimButton(path + "btn_double", doubled);
            wireClaimButton(path + "btn_lucky", lucky);
            AM::checkAdState(node(path + "btn_double/line/icon"));
            AM::checkAdState(node(path + "btn_lucky/line/icon"));
        }
        // Kept as a member, because openWindow() starts the climb again with the same values. A
        // skin that was on trial in this match takes precedence over the player's own.
        climb_ = {.length = addedLen_,
                  .best = PD::user.topScoreInDJ,
                  .skinID = PD::gameTryOutSkinId.value_or(PD::user.skinID),
                  .pendantID = PD::user.pendantID,
                  .formatLength = [](double length) { return AM::formatValue(length); }};
        snake_ = startClimb(node("card"), climb_);
        setText("text_kill", finish_["kill"].text("0"));
        showPoster();
        // The first layout stands in until the settlement names one.
        showRect(true);
        Timelines::play(view(), kLayout, "animation0", false, [this] {
            entered_ = true;
            // If the reply came during the animation, onSettled() has skipped this step because
            // `entered_` was still false. If the reply is still on its way, onSettled() does it
            // later.
            if (settlement_.exists()) showSettled();
        });
        settle();
        setHideADUI(settlement_);
        wireMoreFun();
        requestFeedAd();
        after(0, [] { PopupService::checkPopPanel(PopScene::Result); });  // opens windows that wait for the results
    }

    // Shows a snake with a skin from the skin house, which the player sees if no ad covers it. Each match shows another
    // theme, and after all themes, the next skin of each. The player's own skin is left out.
    void showPoster() {
        // Skins by theme. The map is sorted by the theme's id, so the same match count leads to
        // the same theme as long as the tables and the worn skins don't change.
        std::map<int64_t, std::vector<int64_t>> themes;
        for (const Item& item : GD::items.rows()) {
            // During a trial, the skin of the match and the player's own skin differ, and both are
            // left out.
            const bool worn = item.id == climb_.skinID || item.id == PD::user.skinID;
            // A theme gets an entry here only if it has a row in GD::skinTheme, which the text
            // below relies on.
            if (GD::skinTheme[item.theme] && GD::skinClient[item.id] && !worn) themes[item.theme].push_back(item.id);
        }
        // With no theme, the remainder below would divide by zero.
        if (themes.empty()) return;
        // Without `max`, -1 would turn into a huge unsigned number.
        const size_t matchCount = size_t(std::max(0, PD::user.endlessPlayCount));  // -1 until the hall has loaded it
        // With 3 themes and a match count of 7, 7 % 3 = 1 picks the second theme, and 7 / 3 = 2 is
        // the round. If that theme has 2 skins, 2 % 2 = 0 picks its first one.
        const auto& [theme, skins] = *std::next(themes.begin(), int(matchCount % themes.size()));
        setPicture("place", "themes/sky-" + std::to_string(theme));
        setText("text_theme", AM::formatText(LG::finishData::theme, {(*GD::skinTheme[theme])["name"]}));
        showSnakeAt(node("seat_1"), skins[matchCount / themes.size() % skins.size()], kPosterSkinScale);
    }

    void wireClaimButton(const std::string& button, ClaimKind kind) {
        if (Node* found = node(button)) found->onClick([this, kind] { clickDouble(kind); });
        AM::setNodeBubbling(node(button + "/line"), kBreathSeconds);
    }

    // Sends both lengths: "addedLen" with the VIP bonus and "len" as the match reported it.
    Json settlementParams() const override {
        return {{"addedLen", addedLen_}, {"len", finish_["len"]}, {"rank", finish_["rank"]}, {"kill", finish_["kill"]}};
    }

    void creditSettlement(const Reply& reply) override {
        // Has to come before noReward(), which reads the stored reply.
        settlement_ = reply.data();
        if (noReward()) return;
        PD::setDiamond(settlement_["cur_reward"]["diamonds"].number(), true);
        PD::setCoin(settlement_["cur_reward"]["nggold"].number(), true);
    }

    // The order matters: showRewards() needs `isLucky_` for the choice of the button, and the
    // layout from showRect() for the paths of its nodes. A reply without "layout_type" selects the
    // first layout.
    void onSettled(const Reply&) override {
        isLucky_ = settlement_["luck_reward"].flag();
        showRect(settlement_["layout_type"].integer(1) == 1);
        showRewards();
        showFamily(settlement_["family_rewards"]);
        setHideADUI(settlement_);
        if (entered_) showSettled();
        // checkLengthReward() below reads this data, so it has to be stored first.
        PD::setLengthActData(settlement_["lengthAct"]);
        mysteryReward_ = settlement_["snake_feed_reward"];
        // After the very first match no window opens here, because it would get in the way of the
        // claim guide. The windows then follow in onClaimed(). If the length reward opens, the
        // mystery reward waits until it closes.
        if (PD::user.endlessPlayCount != 0 && !checkLengthReward()) checkMysteryReward();
    }

    void onSettleFailed() override {
        setVisible(rect("text_status"), true);
        setText(rect("text_status"), LG::finishData::sendDataFailed);
    }

    // Called when the opening animation has ended and the match is settled.
    void showSettled() {
        // The close button appears when this second animation ends. After the first match the
        // guide follows, otherwise the tip about recording.
        Timelines::play(view(), kLayout, "animation1", false, [this] {
            setVisible("btn_close", true);
            if (PD::user.endlessPlayCount == 0) guideFirstClaim();
            else checkRecordingTip();
        });
    }

    // --- The reward of the match

    bool noReward() const { return settlement_["cur_reward"]["no_reward"].flag(); }
    // There are two layouts for the rewards. Returns the path of a node in the visible one.
    std::string rect(std::string_view name) const {
        // For "btn_double" this gives "card/rect3/btn_double" in the first layout. A path made
        // before showRect() may point into the hidden layout, so ask for it anew each time.
        return std::string(isFirstLayout_ ? "card/rect3/" : "card/rect4/").append(name);
    }
    void showRect(bool isFirst) {
        isFirstLayout_ = isFirst;
        setVisible("rect3", isFirst);
        setVisible("rect4", !isFirst);
    }

    // Called with the settled reward and, after the claim, with the whole one. The family coins
    // come from the settlement both times, not from `reward`.
    void showItems(const Json& reward) {
        std::vector<std::pair<int64_t, double>> items;
        if (!noReward())
            items = {{TM::ID_GOLD, reward["nggold"].number()}, {TM::ID_DIAMOND, reward["diamonds"].number()}};
        items.push_back({TM::ID_FAMILY_COIN, itemAndCount(settlement_["family_rewards"]["nofamily_reward"]).second});
        // Items without an amount are removed, so the others move up: 0 gold, 5 diamonds and 20
        // family coins fill slots 1 and 2, and slot 3 is hidden.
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
        const Json& reward = settlement_["cur_reward"];
        showItems(reward);
        const double extraDiamonds = settlement_["luck_reward_dia"].number();
        // Empty for one of two reasons, and the status text below tells which: the server gives no
        // more rewards, or the match brought neither diamonds nor gold. An empty reward can't be
        // claimed, so both buttons and the bubble are hidden.
        const bool isEmpty = noReward() || (reward["diamonds"].number() <= 0 && reward["nggold"].number() <= 0);
        setVisible(rect("btn_double"), !isLucky_ && !isEmpty);
        setVisible(rect("btn_lucky"), isLucky_ && !isEmpty);
        setVisible(rect("bubble"), extraDiamonds > 0 && !isEmpty);
        // With 5 extra diamonds the bubble shows 10 for a normal claim, and 15 for a lucky one
        // with a rate of 3. A missing rate counts as 1.
        setText(rect("bubble/text"),
                "💎x" + Json(extraDiamonds * (isLucky_ ? settlement_["luck_reward_rate"].number(1) : 2)).text());
        setVisible(rect("text_status"), isEmpty);
        setText(rect("text_status"), noReward() ? LG::finishData::timesMaxLimit : LG::finishData::lengthNotEnough);
        if (isEmpty) showLargeAgainButton();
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
            // Null if no family screen has opened, and then the feed ad stays as it is. Otherwise
            // the ad is hidden until that screen closes.
            BaseGame* screens = FM::tryOpenFamily({.fromFinishPanel = true});
            if (!screens) return;
            setHideFeedAd(true);
            screens->whenExited(ifValid(this, [this] { setHideFeedAd(false); }));
        });
    }

    // --- The claim

    bool claimsWithoutAd() const override { return PD::user.endlessPlayCount == 0; }

    // The reply contains the whole reward of the match. The settlement has already credited a part of it.
    void creditClaim(const Reply& reply) override {
        // Credits the difference, or the settled part would count twice: with 5 diamonds credited
        // and 15 in the reply, 10 are added.
        const Json &total = reply.data(), &credited = settlement_["cur_reward"];
        PD::setDiamond(total["diamonds"].number() - credited["diamonds"].number(), true);
        PD::setCoin(total["nggold"].number() - credited["nggold"].number(), true);
    }

    void onClaimed(const Reply& reply) override {
        setVisible(rect("btn_double"), false);
        setVisible(rect("btn_lucky"), false);
        setVisible(rect("bubble"), false);
        setVisible(rect("text_claimed"), true);
        showLargeAgainButton();
        const Json& total = reply.data();
        // The slots and the reward window show the whole reward, although creditClaim() adds just
        // the rest of it.
        showItems(total);
        std::vector<RewardRow> rows{Json::list({int(TM::HEART_DIAMOND), total["diamonds"]}),
                                    Json::list({int(TM::HEART_COIN), total["nggold"]})};
        // The number of family coins is read from "familyProps" only if the reply says that there
        // is such a prop. The row is left out if the number is 0.
        const double familyCoins =
            total["familyRewards"]["prop"].exists() ? total["familyProps"][0]["userNum"].number() : 0;
        if (familyCoins > 0) rows.push_back(Json::list({int(TM::FAMILY_COIN), familyCoins}));
        setHideFeedAd(true);
        RewardMg::showReward(rows, {.callback = ifValid(this,
                                                        [this] {
                                                            setHideFeedAd(false);
                                                            // After the first match, this is where these windows
                                                            // get their first chance. In later matches a mystery
                                                            // reward that was already shown doesn't open again,
                                                            // because showing it empties `mysteryReward_`.
                                                            if (!checkLengthReward()) checkMysteryReward();
                                                        }),
                                    .settleData = settlement_});
    }

    // After the very first match, a guide lets the player tap only the claim button, which then needs no ad.
    void guideFirstClaim() {
        auto target = node(rect(isLucky_ ? "btn_lucky" : "btn_double"));
        // With an empty reward the claim button is hidden, and there is nothing to guide to. The
        // flow then goes on as after a later match.
        if (!target || !target->visibleInTree()) return checkRecordingTip();
        setHideFeedAd(true);
        const ClaimKind kind = isLucky_ ? lucky : doubled;
        Node* guide = AM::createGuide({.parent = this,
                                       .forceGuide = true,
                                       .pos = target->worldPoint({target->width() / 2, target->height() / 2}),
                                       .createWidget = [this, target, kind] { return copyClaimButton(*target, kind); },
                                       .closeCallback = ifValid(this, [this](bool inWidget) {
                                           setHideFeedAd(false);
                                           // A tap outside the button isn't reported as a click.
                                           if (inWidget)
                                               Machine::uploadDot(GPD::ID(kGuidePage), GPD::ENTRYTYPE_PAGE, {}, {}, {},
                                                                  GPD::TYPE_CLICK);
                                       })});
        // Invisible first: the guide waits 2 s and then fades in for 0.3 s.
        guide->setOpacity(0);
        guide->run(Act::sequence({Act::wait(kGuideDelaySeconds), Act::fadeIn(kGuideFadeSeconds)}));
    }

    Ref<Node> copyClaimButton(const Node& original, ClaimKind kind) {
        Ref<Node> button = original.clone();
        button->onClick([this, kind] { clickDouble(kind); });
        // this claim needs no ad
        if (Node* icon = button->find("line/icon"); icon && kind == doubled) icon->setVisible(false);
        AM::setNodeBubbling(button->find("line"), kBreathSeconds);
        Machine::uploadDot(GPD::ID(kGuidePage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
        return button;
    }

    // --- Windows over the results: the length reward, then the mystery reward

    // If the snake is still climbing, it stops, and starts again when the last window has closed.
    bool openWindow(const char* panel, const Json& para, std::function<void()> onClosed) {
        // If the panel can't be created, nothing has changed yet and the caller can go on with the
        // next window.
        Ref<BaseGame> window = Panels::create(panel, para);
        if (!window) return false;
        setHideFeedAd(true);
        ++openWindows_;
        if (snake_) snake_->stopActions();
        window->whenExited(ifValid(this, [this, onClosed = std::move(onClosed)] {
            setHideFeedAd(false);
            // Lowered before `onClosed`, because checkMysteryReward() does nothing while a window
            // is open. When the length reward closes, the count goes from 1 to 0, and `onClosed`
            // may open the mystery reward and raise it to 1 again. The climb then waits until that
            // one closes too.
            --openWindows_;
            onClosed();
            // A snake that had already reached its full length stays where it is.
            if (openWindows_ == 0 && snake_ && snake_->headDistance() < snake_->length())
                snake_ = startClimb(node("card"), climb_);
        }));
        addChild(window);
        return true;
    }
    bool checkLengthReward() {
        // Returns false also if the window can't be created, so that the callers try the mystery
        // reward instead.
        if (PD::lengthActData["status"].integer() != 1) return false;
        return openWindow("LengthRewardPanel", PD::lengthActData, [this] { checkMysteryReward(); });
    }
    void checkMysteryReward() {
        if (openWindows_ > 0 || mysteryReward_["rewards"].size() == 0) return;
        // The exchange empties the member, so the same reward can't open a second window.
        openWindow("MysteryRewardPanel", withMatchId(std::exchange(mysteryReward_, {})), [] {});
    }

    // The length with the VIP bonus. The climb, the settlement, the shared result and the rating
    // check use this one.
    double addedLen_;
    ClimbPara climb_;
    SnakeLine* snake_ = nullptr;  // climbs the ruler
    int openWindows_ = 0;         // over the results
    // `settlement_` has no value until the reply arrives, and build() uses that to see whether the
    // match is settled.
    Json settlement_, mysteryReward_;
    // `entered_` becomes true when the opening animation ends. The other two follow the
    // settlement.
    bool entered_ = false, isFirstLayout_ = true, isLucky_ = false;
};

Panels::Entry entry("FinishPanel3", [](const Json& finish) { return make<FinishPanel3>(finish); });
}  // namespace
