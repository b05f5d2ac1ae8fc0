// The divination house. The player starts a run on the home page, for coins or an ad. The run climbs a ladder. On each
// level, the player turns one of four cards. Meanwhile, the moon wakes up, and on every fifth level it is full. The
// server decides what the card brings, and when the imp comes. The contents of the other three cards are made up here.

#include <algorithm>
#include <memory>
#include <utility>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/Draws.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/luckHouse/Ladder.h"
#include "src/screens/luckHouse/LHTaskPanel.h"
#include "src/screens/luckHouse/Prizes.h"
#include "src/screens/luckHouse/Texts.h"

namespace {
constexpr int kPage = 1530002;
// A band covers ten levels: 1 to 10, 11 to 20 and 21 to 30. It selects the row of kOthers.
constexpr int kMaxLevels = 30, kCostCoin = 5, kFullMoonInterval = 5, kLevelsPerBand = 10;
constexpr int kImp = 0, kCards = 4;
// openCard subtracts the first entry from a medal's id to get a column of kOthers, so the three
// medal ids must follow one another in this order.
constexpr int kCardContents[kCards] = {TM::ID_STAR_MEDAL, TM::ID_MOON_MEDAL, TM::ID_SUN_MEDAL, kImp};
// The number of medals on the cards that were not turned, by band of levels and kind of medal.
constexpr int kOthers[3][3] = {{1, 1, 1}, {3, 2, 2}, {5, 3, 3}};

constexpr double kOthersDelay = 0.5, kOutcomeDelay = 0.5, kFlySeconds = 0.2, kIcon = 150, kIconInList = 86;
constexpr double kFirstPrize = 150, kPrizeStep = 170, kMinPlateWidth = 119, kPlateMargin = 40;
// The flying prize passes below the popups. The reward popup is a child of the hall instead, so
// its order counts among the hall's children.
constexpr int kFlyingOrder = 99, kPopupOrder = 100, kRewardOrder = 101;
constexpr double kFrame = 1. / 60, kShakeDistance = 10, kShakePause = 1.5, kTasksDelay = 1;
constexpr double kGlideSeconds = 0.5;
constexpr Vec2 kMoonInGame{119, 22}, kHouseInGame{172, 0};  // beside the ladder
constexpr double kRings[] = {15, -30, 45, -60};             // seconds for a turn of each orbit; negative: anticlockwise

// A run goes from startRun through drawLot to enterRun, which shows the ladder at level 1. Then
// each level repeats the same circle: initCard deals, touchCard gets a reply, openCard fills the
// faces, reveal and revealOthers turn them, and meetImp or takePrize leads to the next level. The
// steps are chained by animations and timers, so page_ guards them against firing after the run
// has ended. awardData_ holds the latest reply, and the steps read the drawn card from it.
class LuckHousePanel : public BaseGame {
public:
    LuckHousePanel() {
        using Lock = PD::funcLockStateEnums;
        // Only raises the state: one that has already reached End is left as it is.
        if (PD::getFuncState(PD::funcEnums::ActLockHouse) < Lock::End)
            PD::setFuncState(PD::funcEnums::ActLockHouse, Lock::End);
    }

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDZBHD);
        load("luckyHouse/luckyHouse.csb");
        // Popups get a layer of their own, so that changePage can remove them all at once.
        popups_ = add<Node>();
        popups_->setOrder(kPopupOrder);
        AM::playMusicWhileOpen(this, "evening");
        // The event carries a difference, not a new total, so it is added to the coins. The button
        // may then switch between coins and ad.
        listen(TM::UPDATE_DIVINATION_MAIN_COIN_UPDATE, [this](const Event& event) {
            setMoney(event.value.integer(), true);
            updateZhanbuBtnState();
        });
        listen(TM::UPDATE_DIVINATION_WILL_CHANGE_SCENE, [this](const Event& event) { leaveForMatch(event.value); });
        decorate();
        wire();
        // Puts the panel into the state without a run before any data is shown. This also resets
        // the run's id, which the first draw sends.
        changePage(false);
        loadProps();
        updateZhanbuBtnState();
        after(2 * kFrame, [this] { shakeButton(); });
        onOutdated([this] { updateMainData(); });
        updateMainData();
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
    }

private:
    // --- The scene

    void decorate() {
        const Size gap = AM::getGapSize();
        for (const char* name : {"Button_close", "heading"}) AM::setPos(node(name), {-1, 1});
        for (const char* name : {"Image_coinBg", "Button_exchange"}) AM::setPos(node(name), {1, 1});
        AM::setPos(node("Button_help"), {1, -1});
        const double half = node("sky")->width() / 2;
        for (int side : {-1, 1}) {
            // Mirrors the two skeletons about the middle of the sky. Without a gap, each is 550
            // from its edge; a gap of 100 moves both outwards, to 450 from the edge.
            Skeleton* stars = AM::addSpine(node("sky"), "spine/luckyHouse/zhanbuwu_bj",
                                           {.pos = Vec2{half + side * (half + gap.width - 550), 640}});
            if (stars && side < 0) stars->setScale(-1, 1);
        }
        AM::addSpine(node("sky"), "spine/luckyHouse/zhanbuwu_bjg");
        // The size of the number is the duration and its sign the direction: -30 turns by -360
        // degrees in 30 seconds.
        for (int i = 0; i < int(std::size(kRings)); ++i)
            node("Image_circle_" + std::to_string(i + 1))
                ->run(Act::forever(Act::rotateBy(std::abs(kRings[i]), kRings[i] > 0 ? 360 : -360)));
        if (Skeleton* lamp = AM::addSpine(node("Button_help"), "spine/luckyHouse/zhanbuwu_taideng")) lamp->setOrder(-1);
        if (Skeleton* light = AM::addSpine(node("Button_zhanbu"), "spine/luckyHouse/zhanbuwu_anniu")) {
            light->setName("light");
            light->setOrder(-1);
        }
        const char* balls[] = {"da_liang", "da_liang", "xiao_an"};
        const char* names[] = {LG::wzrySkin, LG::legendSkin, LG::jdCard};
        constexpr double kDelays[] = {0, 1, 0.5};
        for (int i = 0; i < 3; ++i) {
            auto ball = node("FileNode_" + std::to_string(i + 1));
            ByName(ball).setText("name", names[i]);
            after(kDelays[i], [ball = ball.get(), clip = balls[i]] {
                AM::playAction(ball, std::string("luckyHouse/qlvqiu/") + clip + ".csb", {.loop = true});
            });
        }
    }

    void wire() {
        // The start page closes at once. During a run, the player is asked first, because prizes
        // may be at stake.
        onTap("Button_close", [this] {
            if (!canClickBtn()) return;
            if (node("Panel_1")->visible()) close();
            else confirmLeave();
        });
        // Unlike the close button, this one also reacts while cards are dealt or turned. Only a
        // drawn imp blocks it. Without a reply, there is nothing to ask about.
        onTap("Button_exit", [this] {
            if (impDrawn_) return;
            if (awardData_.exists()) confirmLeave();
            else changePage(false);
        });
        onTap("Image_coinBg", [this] {
            if (canClickBtn()) openTasks();
        });
        onTap("Button_exchange", [this] {
            if (!canClickBtn()) return;
            updateMainData();
            Panels::open("LHExchangePanel", {}, popups_);
        });
        onTap("Button_help", [this] {
            if (canClickBtn()) Panels::open("LHHelpPanel", {}, popups_);
        });
        onTap("Button_zhanbu", [this] { startRun(); });
        for (int card = 1; card <= kCards; ++card)
            onTap("touch_" + std::to_string(card), [this, card] { touchCard(card); });
    }

    // During a run, the buttons react only while a card may be chosen, so they don't interrupt the
    // dealing or turning. On the start page they react at any time.
    bool canClickBtn() const { return canTouchCard_ || node("Panel_1")->visible(); }

    void openTasks() {
        // A second tap must not stack another task panel on the first.
        if (popups_->child("LHTaskPanel")) return;
        popups_->addChild(make<LHTaskPanel>(ifValid(this, [this] { checkRedPoint(); })));
    }

    void shakeButton() {
        auto button = node("Button_zhanbu");
        // The steps of -10, 20, -20 and 10 add up to 0, so the button doesn't drift although the
        // loop runs forever. One shake takes 14 frames, about 0.23 seconds, before the pause.
        auto by = [](double x, int frames) { return Act::moveBy(frames * kFrame, {x, 0}); };
        button->run(
            Act::forever(Act::sequence({by(-kShakeDistance, 4), by(2 * kShakeDistance, 4), by(-2 * kShakeDistance, 4),
                                        by(kShakeDistance, 2), Act::wait(kShakePause)})));
    }

    // --- Coins, runs left, and the period

    void updateMainData() {
        // Uses the known number of runs until the server answers. The tasks are requested only
        // after the main data has arrived, and the red point is checked last, because it depends
        // on both.
        if (PD::divinationData.exists()) surTimes_ = PD::divinationData["surTimes"].integer();
        auto onLoaded = [this] {
            loadProps();
            updateZhanbuBtnState();
            Events::dispatch(TM::UPDATE_DIVINATION_MAIN_UPDATE);
            AM::getDivinationTaskData(ifValid(this, [this] {
                surTimes_ = PD::divinationData["surTimes"].integer();
                checkRedPoint();
            }));
        };
        auto load = [this, onLoaded] { AM::getDivinationMainData(ifValid(this, onLoaded)); };
        // Whether data existed is recorded before the request is sent, so the function tells about
        // earlier data, not about the outcome of this request.
        loadWithRetry(this, load, {}, [isLoaded = PD::divinationData.exists()] { return isLoaded; });
    }

    void loadProps() {
        // The period's number doesn't come from divinationData, so it is shown even if the check
        // below returns early.
        setText("Text_qi", PD::divinationStage.text("1") + LG::lhData::qi);
        const Json& data = PD::divinationData;
        if (!data.exists()) return;
        for (const Json& prop : data["prop"])
            if (prop["id"].integer() == TM::ID_ZHANBUCOIN) setMoney(prop["num"].integer(), false);
        setText("Text_time", data["start_date"].text() + "-" + data["end_date"].text());
    }

    // With `isChange`, the value is added, otherwise it replaces the total: from 12 coins, -5
    // leads to 7, while an absolute 20 leads to 20.
    void setMoney(int64_t value, bool isChange) {
        divinationCoin_ = isChange ? divinationCoin_ + value : value;
        setText("Text_coin", std::to_string(divinationCoin_));
    }

    // Read from the shared data at each call, so the change that charge makes there shows up at
    // once.
    static int64_t adRunsLeft() { return PD::divinationData["advSurTimes"].integer(); }

    void updateZhanbuBtnState() {
        // Coins come first: the ad is offered only if they don't suffice. With 4 coins and 2 ads
        // left, the button shows the ad; with 5 coins, or with no ads left, it shows the cost.
        const bool ad = divinationCoin_ < kCostCoin && adRunsLeft() > 0;
        const ByName button(node("Button_zhanbu"));
        for (const char* name : {"Image_ad", "Image_free", "Image_timesBg"}) button.setVisible(name, ad);
        for (const char* name : {"Image_cost", "Image_coin", "Image_start"}) button.setVisible(name, !ad);
        button.setText("Text_times", std::to_string(adRunsLeft()));
        if (ad) AM::checkAdState(button.node("Image_ad"));
        // Has to follow the changes of visibility, because other children are shown now.
        AM::sortChildren(node("Button_zhanbu"), {.exceptNodes = {"Image_timesBg", "light"}});
    }

    void checkRedPoint() const {
        if (!PD::divinationData.exists()) return;
        // State 2 marks a finished task whose reward is still to be fetched.
        const bool hasReward =
            std::ranges::any_of(PD::divinationTaskList, [](const Json& task) { return task["state"].integer() == 2; });
        setVisible("Image_coinBg/dot", hasReward);
        // The dot inside the house tells only about tasks. The event also counts a run that the
        // player could start now, with coins or with an ad.
        Events::dispatch(TM::UPDATE_DIVINATION_RED_POINT,
                         divinationCoin_ >= kCostCoin || (PM.advOpen && adRunsLeft() > 0) || hasReward);
    }

    // --- The start of a run

    void startRun() {
        // The order of the checks decides who pays: the daily limit stops everything, then comes
        // an ad already watched, then coins, then a new ad. A player who has none of them is told
        // so and led to the tasks.
        if (surTimes_ <= 0) return TipMg::showTip(LG::toadyZbTimesOver);
        // The ad pays for this run, even if the player has enough coins again.
        if (adWatched_ && adRunsLeft() > 0) return drawLot(1, [this] { enterRun(); });
        if (divinationCoin_ >= kCostCoin) {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "2");
            drawLot(0, [this] { enterRun(); });
        } else if (adRunsLeft() > 0) {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "1");
            Machine::watchAd(this, TM::AD_VIDZBHD, [this](bool seen) {
                if (!seen) return;
                Machine::trackPage(kPage, GPD::TYPE_CLICK, PD::user.isVip ? "12" : "11");
                // Set before the draw is requested. If that request fails, the next tap on the
                // button draws again without another ad.
                adWatched_ = true;
                drawLot(1, [this] { enterRun(); });
            });
        } else {
            TipMg::showTip(LG::divinationNotEnough);
            after(kTasksDelay, [this] { openTasks(); });
        }
    }

    // Runs only after a successful draw, so a refused one neither uses up the ad nor costs coins
    // here. changePage comes first and charge then updates the numbers shown.
    void enterRun() {
        adWatched_ = false;
        changePage(true);
        charge(1);
    }
    // A negative number gives runs back: charge(-1) adds a run, and 5 coins or an ad. The branch
    // depends on useVideo_, which must therefore still belong to the run in question.
    void charge(int runs) {
        PD::divinationData.set("surTimes", surTimes_ -= runs);
        if (useVideo_) PD::divinationData.set("advSurTimes", adRunsLeft() - runs);
        else setMoney(-runs * kCostCoin, true);
        updateZhanbuBtnState();
        checkRedPoint();
    }

    // Requests one card. `then` is called only after a successful reply, when awardData_, the
    // run's id and level_ are already up to date, so it may read them. `video` is remembered in
    // useVideo_ for the later draws of the run and for charge.
    void drawLot(int video, std::function<void()> then) {
        // One request at a time: a second tap before the reply would draw another card.
        if (drawing_) return;
        drawing_ = true;
        useVideo_ = video;
        auto onReply = [this, then = std::move(then)](const Reply& reply) {
            drawing_ = false;
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                if (reply.unanswered()) updateMainData();  // the server may have taken the coins all the same
                return;
            }
            awardData_ = reply.data();
            PD::divinationRun = awardData_["divinationId"];
            level_ = int(awardData_["divinationTimes"].integer());
            then();
        };
        // On the start page the id is 0, so the first draw sends 0. The later ones send the id
        // that the first reply brought.
        Machine::requestMsg("divination_draw", {{"isVideo", video}, {"divinationId", PD::divinationRun}},
                            ifValid(this, std::move(onReply)), {.changesAccount = true});
    }

    void changePage(bool game) {
        // Makes callbacks from before the change stale. It must come first, because
        // changeLeftLevel below creates callbacks that belong to the new page.
        ++page_;
        impDrawn_ = false;
        canTouchCard_ = false;
        setVisible("Panel_1", !game);
        setVisible("Panel_2", game);
        node("moon")->run(Act::ease(Ease::inOut2, Act::moveTo(kGlideSeconds, game ? kMoonInGame : Vec2{})));
        node("house")->run(Act::ease(Ease::inOut2, Act::moveTo(kGlideSeconds, game ? kHouseInGame : Vec2{})));
        if (game) {
            ladder_.build(view(), kMaxLevels, kFullMoonInterval);
            changeLeftLevel(1, false);
        } else {
            popups_->removeChildren();  // they are about the run that has ended
            // The data must be cleared before updateAwardList, which rebuilds the row of prizes
            // from it and so leaves it empty.
            PD::divinationRun = 0;
            awardData_ = {};
            updateAwardList();
            showMoon(0);
        }
    }
    // The server knows how many runs are left today.
    void endRun() {
        changePage(false);
        updateMainData();
    }
    // Returns a function that calls `fn`, unless the page has changed meanwhile.
    template <class F>
    auto onlyOnThisPage(F fn) {
        // The number of the page is copied when the wrapper is made. A callback made at page 3
        // does nothing once page_ is 4, and a new run at page 5 doesn't revive it, although the
        // same panel is visible again.
        return ifValid(this, [this, page = page_, fn = std::move(fn)](auto&&... values) {
            if (page == page_) fn(std::forward<decltype(values)>(values)...);
        });
    }

    // --- The ladder

    void changeLeftLevel(int level, bool animate) {
        // Passing level 30 completes the run. The prizes are handed over before changePage, which
        // clears awardData_.
        if (level > kMaxLevels) {
            showRewards(awardData_["totalReward"], ifValid(this, [this] { updateMainData(); }));
            return changePage(false);
        }
        // Must be set before initCard, which chooses the backs of the cards by level_. Clearing
        // impDrawn_ allows the player to leave again after the imp was answered.
        level_ = level;
        impDrawn_ = false;
        showMoon(level);
        ladder_.climbTo(level, animate);
        initCard();
    }

    // Without a run, at level 0, the moon is full, but asleep.
    void showMoon(int level) {
        // The moon's phase is the level's place in a cycle of five. Level 7 gives step 2: asleep,
        // with shade_2, and 3 levels to go. Steps 3 and 4 blink, and level 10 gives step 0, the
        // full moon.
        const int step = level % kFullMoonInterval;
        setVisible("Node_tip/Image_normal", step > 0);
        setVisible("Node_tip/Image_special", step == 0);
        setText("Text_xyLevel", std::to_string(kFullMoonInterval - step));
        for (int i = 1; i < kFullMoonInterval; ++i) setVisible("shade_" + std::to_string(i), step == i);
        const bool sleeps = level == 0 || step == 1 || step == 2;
        for (const char* part : {"asleep", "z_1", "z_2"}) setVisible(part, sleeps);
        setVisible("blinks", step == 3 || step == 4);
        setVisible("awake", step == 0 && level > 0);
    }

    // --- The cards

    static std::string numbered(const char* name, int card) { return name + std::to_string(card); }
    bool isFullMoon() const { return level_ % kFullMoonInterval == 0; }

    // Deals four closed cards for level_. The same nodes serve each level, so order, scale and
    // visibility left over from the last turn are reset. Cards can be touched only when the
    // dealing animation has ended.
    void initCard() {
        canTouchCard_ = false;
        const std::string back = isFullMoon() ? "luckyHouse/lh_card_bg2.png" : "luckyHouse/lh_card_bg1.png";
        for (int card = 1; card <= kCards; ++card) {
            auto face = node(numbered("CardItem", card));
            face->setVisible(false);
            face->setOrder(0);
            face->setScale(1);
            ByName(face).setPicture("cardBg", back);
            setVisible(numbered("card_bg_", card), true);
            setPicture(numbered("card_bg_", card), back);
        }
        AM::playAction(node("CardInit"), "luckyHouse/qlvfanpai/ruchangpai.csb",
                       {.autoRemove = false, .func = onlyOnThisPage([this] { canTouchCard_ = true; })});
    }

    void touchCard(int card) {
        if (!canTouchCard_) return;
        // The reply that started the run already contains the first card. From level 2 on, each
        // touch requests its own.
        if (level_ == 1) return openCard(card);
        // canTouchCard_ stays true until the reply comes, so it is drawLot that ignores further
        // touches meanwhile. If the request fails, the player can simply touch a card again.
        drawLot(useVideo_, onlyOnThisPage([this, card] { openCard(card); }));
    }

    void openCard(int chosen) {
        canTouchCard_ = false;
        if (level_ == 25) Machine::trackPage(kPage, GPD::TYPE_CLICK, "3");
        if (level_ == 30) Machine::trackPage(kPage, GPD::TYPE_CLICK, "4");
        // Set before the card is turned, so the exit button is already blocked while the animation
        // runs.
        const bool imp = impDrawn_ = awardData_["isDevilCard"].flag();
        const int drawn = imp ? kImp : int(awardData_["rewardId"].integer());
        std::vector<int> pool(std::begin(kCardContents), std::end(kCardContents)), others;
        // Shuffles the four possible contents by moving randomly picked ones out of the pool until
        // it is empty.
        while (!pool.empty()) {
            const auto picked = pool.begin() + Random::between(0, int(pool.size()) - 1);
            others.push_back(*picked);
            pool.erase(picked);
        }
        // Takes out what the chosen card shows, so that the other three show the remaining
        // contents. If it isn't in the list, four are left and the last is not used.
        if (const auto drawnCard = std::ranges::find(others, drawn); drawnCard != others.end()) others.erase(drawnCard);
        for (int card = 1, next = 0; card <= kCards; ++card) {
            if (card == chosen) {
                fillCard(card, drawn, awardData_["rewardNum"].integer());
                continue;
            }
            int prize = others[size_t(next++)];
            // A full moon has no imp on the other cards. The first medal takes its place, and the
            // number is doubled below.
            if (prize == kImp && isFullMoon()) prize = kCardContents[0];
            // Level 12 gives (12 - 1) / 10 = 1, so the first medal shows 3. Level 15 is in the
            // same band, but under a full moon, and shows 6. Level 30 gives 2, the last row.
            const int band = std::clamp((level_ - 1) / kLevelsPerBand, 0, 2);
            fillCard(card, prize, prize == kImp ? 0 : kOthers[band][prize - kCardContents[0]] * (isFullMoon() ? 2 : 1));
        }
        reveal(chosen);
    }

    // The imp is no item, so its name and picture are set directly. Its count must be emptied,
    // because the card may still show the number of an earlier level.
    void fillCard(int card, int prize, int64_t num) {
        const ByName face(node(numbered("CardItem", card)));
        if (prize == kImp) {
            face.setVisible("Image_icon", true);
            face.setText("name", LG::demonName);
            face.setPicture("Image_icon", "luckyHouse/lh_demon_icon.png");
            return face.setText("count", "");
        }
        showPrize(face, {{"id", prize}, {"num", num}}, "name", "count", "×");
    }

    // Turns the chosen card first and alone. It is raised above its neighbours while it turns, and
    // lowered again before the others follow half a second later.
    void reveal(int chosen) {
        auto face = node(numbered("CardItem", chosen));
        setVisible(numbered("card_bg_", chosen), false);
        face->setVisible(true);
        face->setOrder(1);
        AM::addSpine(face.get(), "spine/luckyHouse/zhanbuwu_fanpai_texiao", {.loop = false, .autoRemove = true});
        flip(face.get(), "animation0", [this, face = face.get(), chosen] {
            face->setOrder(0);
            after(kOthersDelay, onlyOnThisPage([this, chosen] { revealOthers(chosen); }));
        });
    }

    // `then` runs at the end of the animation, but not if the run has been left meanwhile.
    void flip(Node* face, const char* clip, std::function<void()> then) {
        AM::playAction(face, "luckyHouse/qlvfanpai/fanpai.csb",
                       {.actionName = clip, .autoRemove = false, .func = onlyOnThisPage(std::move(then))});
    }

    void revealOthers(int chosen) {
        for (int card = 1; card <= kCards; ++card) {
            if (card == chosen) continue;
            setVisible(numbered("card_bg_", card), false);
            auto face = node(numbered("CardItem", card));
            face->setVisible(true);
            flip(face.get(), "animation1", [] {});
        }
        // The outcome waits for a fixed delay, not for the end of the three animations, so their
        // callbacks are empty.
        after(kOutcomeDelay, onlyOnThisPage([this, chosen] {
                  if (!awardData_.exists()) return;
                  if (awardData_["isDevilCard"].flag()) meetImp();
                  else takePrize(chosen);
              }));
    }

    void meetImp() {
        BaseGame* imp = Panels::open("LHDemonPanel", {{"list", awardData_["totalReward"]}}, popups_);
        // Without the popup nobody could answer the imp, and the exit button would stay blocked,
        // so the run ends.
        if (!imp) return endRun();
        // An answer that is set continues the run at the next level; otherwise the run ends
        // without a call to collect.
        imp->whenDecided(onlyOnThisPage([this](const Json& continues) {
            if (continues.isSet()) changeLeftLevel(level_ + 1, true);
            else endRun();
        }));
    }

    // --- The prizes of the run

    void takePrize(int card) {
        // Lets an icon fly from the card to its place in the row. The place is the index of the
        // drawn id in the reply's list, or the first one if the id isn't there.
        const Json& prizes = awardData_["totalReward"];
        int slot = 0;
        for (int i = 0; i < int(prizes.size()); ++i)
            if (prizes[i]["id"] == awardData_["rewardId"]) slot = i;
        auto from = ByName(node(numbered("CardItem", card))).node("Image_icon");
        auto* flying = add<Image>("prop_" + awardData_["rewardId"].text() + ".png");
        flying->setOrder(kFlyingOrder);
        flying->setSize({kIcon, kIcon});
        // The card and the row have different parents, so both ends of the flight are converted
        // through world coordinates into the panel's own.
        flying->setPosition(localPoint(from->worldPoint({from->width() / 2, from->height() / 2})));
        const Vec2 to = localPoint(node("Image_award")->worldPoint(prizeAt(slot)));
        // Shrinks the icon from 150 to 86, a scale of about 0.57, so that it arrives at the size
        // it has in the row.
        flying->run(Act::sequence(
            {Act::together({Act::moveTo(kFlySeconds, to), Act::scaleTo(kFlySeconds, kIconInList / kIcon)}),
             Act::call(onlyOnThisPage([this, slot] { onPrizeArrived(slot); })), Act::removeSelf()}));
    }

    void onPrizeArrived(int slot) {
        // The row is refreshed only now, so the new number doesn't show up before the icon does.
        updateAwardList();
        AM::addSpine(node("Image_award"), "spine/luckyHouse/zhanbuwu_suipian",
                     {.pos = prizeAt(slot), .loop = false, .autoRemove = true});
        after(kFlySeconds, onlyOnThisPage([this] { changeLeftLevel(level_ + 1, true); }));
    }

    // Slot 0 is at x 150, slot 2 at 150 + 2 * 170 = 490. The flight, the effect and the row share
    // this, so they meet at the same point.
    Vec2 prizeAt(int slot) const { return {kFirstPrize + kPrizeStep * slot, node("Image_award")->height() / 2}; }

    // Rebuilds the row from the latest reply. The size of prizes_ is the slot of the next cell, so
    // a cell is added to it only at the end of the loop.
    void updateAwardList() {
        for (Node* prize : prizes_) prize->remove();
        prizes_.clear();
        for (const Json& won : awardData_["totalReward"]) {
            Ref<Node> cell = node("Image_awardItem")->clone();
            cell->setVisible(true);
            cell->setTag(int(prizes_.size()) + 1);
            cell->setPosition(prizeAt(int(prizes_.size())));
            node("Image_award")->addChild(cell);
            const ByName view(cell);
            showPrize(view, won, "text", nullptr, "×");
            auto plate = view.node("Image_nameBg"), text = view.node("text");
            // Must follow showPrize, which sets the text that is measured here. A text 60 wide
            // keeps the minimum of 119, one 100 wide makes the plate 140.
            plate->setSize({std::max(kMinPlateWidth, text->width() + kPlateMargin), plate->height()});
            text->setPosition({plate->width() / 2, plate->height() / 2});
            prizes_.push_back(cell.get());
        }
    }

    // The popup belongs to the hall, so that it stays when the house closes. `closed` is called after the popup,
    // because the loading overlay would keep the player from closing it.
    static void showRewards(const Json& list, std::function<void()> closed) {
        HallPanel* hall = HallPanel::current();
        BaseGame* popup = hall ? Panels::open("LHAwardPanel", {{"list", list}}, hall) : nullptr;
        // Without a hall or a popup, `closed` is called directly, so the caller's next step isn't
        // lost.
        if (!popup) return closed();
        popup->setOrder(kRewardOrder);
        popup->whenDecided([closed = std::move(closed)](const Json&) { closed(); });
    }

    // --- Leaving

    void confirmLeave(std::function<void()> then = {}) {
        // At level 1, the reply about the first card is already there, but the player may not have
        // turned it yet. The list stays empty, so that it doesn't give the card away.
        const Json prizes = level_ > 1 ? awardData_["totalReward"] : Json::list();
        BaseGame* question = Panels::open("LHExitAlertPanel", {{"list", prizes}}, popups_);
        if (!question) return;
        question->whenDecided(onlyOnThisPage([this, then = std::move(then)](const Json& leaves) {
            // The imp is checked again, because it may have been drawn while the question was
            // open.
            if (!leaves.isSet() || impDrawn_) return;
            const bool hasTurnedCards = level_ > 1;
            // Must come before changePage, which resets the run's id that the request needs.
            if (hasTurnedCards) collect();
            // `then` replaces the return to the start page, for a caller that closes the whole
            // panel.
            if (then) return then();
            changePage(false);
            if (hasTurnedCards) return;
            charge(-1);  // a run in which no card was turned costs nothing
            // If an ad paid for the run, it counts for the next one, so the player needn't watch
            // another.
            adWatched_ = useVideo_;
            updateMainData();
        }));
    }

    // Claims the prizes, even if the house closes meanwhile. If the first attempt fails, a later success is only shown
    // if the hall is idle.
    void collect() {
        auto closed = ifValid(this, [this] { updateMainData(); });
        // isRetry becomes true after the first reply, so it separates a direct success from a
        // later one.
        auto onReply = [closed, isRetry = false](const Reply& reply) mutable {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                closed();
            } else if (!isRetry || Panels::isHallIdle()) {
                showRewards(reply.data()["totalReward"], closed);
            }
            isRetry = true;
        };
        AM::sendUntilAnswered("divination_reward", {{"divinationId", PD::divinationRun}}, std::move(onReply));
    }

    void leaveForMatch(const Json& mode) {
        auto go = [this, mode] {
            Events::dispatch(TM::UPDATE_DIVINATION_CHANGE_SCENE, mode);
            close();
        };
        // Beyond level 1 there are prizes to claim, so the player has to agree first; `go` then
        // runs after collect. Otherwise the event is sent at once, before the panel closes.
        if (awardData_.exists() && level_ > 1) confirmLeave(go);
        else go();
    }

    int level_ = 1;
    // canTouchCard_ is true from the end of the dealing until a card opens; drawing_ is true from
    // a request until its reply.
    bool canTouchCard_ = false, drawing_ = false;
    // the imp's card was turned: the player must answer it first, and can't leave with the prizes
    bool impDrawn_ = false;
    bool adWatched_ = false;  // an ad was watched for a run that hasn't begun yet
    // Both are changed here as soon as a run starts, and replaced when the server's data is loaded
    // again.
    int64_t divinationCoin_ = 0, surTimes_ = 0;
    int useVideo_ = 0;  // 1: the run was started with an ad
    Json awardData_;    // the reply about the last card; absent without a run
    int page_ = 0;      // counts the changes of the page
    // The cells of the row, in the order of the reply's list.
    std::vector<Node*> prizes_;
    Ladder ladder_;
    Node* popups_ = nullptr;
};

Panels::Entry entry("LuckHousePanel", [](const Json&) { return make<LuckHousePanel>(); });
}  // namespace
