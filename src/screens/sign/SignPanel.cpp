// The window of the daily sign-in: a week with a reward for each day, and a great one for the last. Today's reward can
// be claimed as it is, or multiplied by watching an ad, at once or afterwards. The server decides which day it is and
// what can be claimed (SignDataMg).

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/text/BitmapText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/sign/SignDataMg.h"

namespace LG::signTip {
constexpr Words di = "第", tian = "天";
constexpr Words quxiaoptlq = "取消勾选，普通领取", gouxuan = "勾选可领", beilingqu = "倍奖励";
}  // namespace LG::signTip

namespace {
using SignDataMg::signData;
constexpr int kPage = 1400002, kCheckedClick = 1002, kUncheckedClick = 1001;  // the last two: taps on the check box
constexpr int kCells = 6, kLastDay = 7;
constexpr int kMaxPrizes = 3;  // of the last day

enum Prize { coins = 1, diamonds, skin, killSkin };  // a reward's `type`
constexpr double kSkinCellScale = 1, kKillSkinCellScale = 0.75, kKillSkinStageScale = 0.6, kSnakeStageScale = 1;
constexpr double kTodayScale = 1.3;  // today's cell beside the others
// `kOpeningScale` is the width of today's flower when it begins to open.
constexpr double kOpenDelay = 0.25, kOpenSeconds = 0.5, kOpeningScale = 0.7;

// The snake winds past all flowers up to today's.
constexpr double kSnakeStartX = 28, kWaveMiddleY = 282, kWaveHeight = -85, kFirstLowX = 250, kHalfWaveLength = 145;
constexpr double kHeadAboveFlower = 182, kHeadAboveBud = 108, kLastDayX = 905;
constexpr double kGlideDelay = 0.5, kGlideSeconds = 1.1;

constexpr double kBobDistance = 20, kStampStartScale = 2.2, kStampSeconds = 0.25;

constexpr double kCountInterval = 0.05;
constexpr int kCountSteps = 10;

struct ClaimOption {
    const char* button;
    int signt;       // the server's number for it
    const char* ad;  // placement; empty without an ad
    // Analytics get this number plus the day. After the ad, they also get ten times the sum plus 1, or plus 2 for a VIP,
    // who needs no ad.
    int clickCode;
};
constexpr ClaimOption kPlain{"btn_reward", 0, "", 10};
constexpr ClaimOption kAgain{"btn_reward_again", 1, "vidqdzlyc", 90};
constexpr ClaimOption kMultiple{"btn_reward_double", 2, "vidqdfb", 100};

bool isMoney(const Json& reward) {
    const int64_t type = reward["type"].integer();
    return type == coins || type == diamonds;
}

std::string times(int64_t amount) { return "x" + std::to_string(amount); }

// Credits the reward, even if the window has been closed.
void creditReward(const Reply& reply) {
    if (!reply.ok()) return;
    AM::setAwardData(reply.data()["reward"], true);
    UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);  // only stores the gain; `onClaimed` shows the popups
    HallPanel* hall = HallPanel::current();
    if (!hall) return;
    SignDataMg::requestData();
    if (PD::day7Icon.onoff) hall->refushHall();  // the sign-in may complete a task of the first seven days
}

std::vector<RewardRow> rewardRows(const Json& reward) {
    std::vector<RewardRow> rows = AM::setAwardData(reward);
    for (const Json& gain : reward["skins"]) {
        const int64_t type = gain["type"].integer();
        if (type != 1 && type != 2) continue;
        const bool owned = gain["first"].integer() == 1;
        rows.push_back(Json::list({type == 1 ? TM::SKIN_TYPE : TM::SKILL_SKIN_TYPE, gain["skin_id"].integer(),
                                   owned ? std::max<int64_t>(0, gain["reward"]["debris"].integer()) : 0}));
    }
    return rows;
}

class SignPanel : public BaseGame {
public:
    // `isPop`: the hall opens the window by itself. Then it closes at once if today's reward has been claimed.
    explicit SignPanel(bool isPop) : isPop_(isPop), checked_(!PM.isChannel("xiaomi_new")) {}

    void onEnter() override {
        if (isPop_ && signData.exists() && !SignDataMg::isTodayUnclaimed()) return leave();
        using Lock = PD::funcLockStateEnums;
        if (PD::getFuncState(PD::funcEnums::ActSign) < Lock::End) PD::setFuncState(PD::funcEnums::ActSign, Lock::End);
        for (const ClaimOption& option : {kMultiple, kAgain}) AM::preloadAd(option.ad);
        load("sign/csb/signpanel.csb");
        wireButtons();
        listen(TM::UPDATE_SIGN, [this] { update(); });
        after(0, [this] {
            // If this fails, the window is still hidden, and would keep all others from opening.
            SignDataMg::requestData(ifValid(this, [this] {
                if (!visible()) leave();
            }));
        });
        PD::state.sign_pop = true;  // during this login, the hall doesn't open the window by itself again
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        showButton(nullptr);
        setVisible("selectLayou", false);
        setVisible(signData.exists() || !isPop_);
        if (!signData.exists()) return AM::printLog("ERROR:没有找到签到信息");
        AM::nodeAction(node("bg"));
        render();
    }

private:
    // The buttons make no sound, because the rewards do.
    void wireButtons() {
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("btn_close"), {1, 1});
        for (const char* name : {"btn_close", "btn_tomorrow"}) node(name)->onClick([this] { leave(); });
        for (const ClaimOption& option : {kPlain, kAgain, kMultiple})
            node(option.button)->onClick([this, option] { claim(option); });
        node("selectLayou")->onClick([this] { toggleCheckBox(); });
        for (const ClaimOption& option : {kMultiple, kAgain})
            AM::checkAdState(ByName(node(option.button)).node("Image_16"));
    }

    void leave() {
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    }

    void update() {
        const bool openedByItself = isPop_;
        isPop_ = false;
        if (openedByItself && !SignDataMg::isTodayUnclaimed()) return leave();
        if (!visible()) AM::nodeAction(node("bg"));
        setVisible(true);
        render();
    }

    // --- The week

    void render() {
        cancel(countTimer_);
        amounts_.clear();
        multiple_ = std::max<int64_t>(1, signData["reward_multiple"].integer(1));
        const Json& days = signData["sign"];
        int today = 0;
        for (int day = 1; day <= kLastDay; ++day) {
            if (SignDataMg::isToday(days[day - 1])) today = day;
        }
        if (today) today_ = today;
        hasAdBonus_ = today && SignDataMg::hasAdBonus(days[today - 1]);
        const int firstDay = today && today <= kCells ? today : kLastDay;  // earlier days are over
        for (int day = 1; day <= kCells; ++day) showDay(day, days[day - 1], day < firstDay);
        showLastDay(days[kLastDay - 1]);
        targetDay_ = today ? std::min(kLastDay, today + SignDataMg::isClaimed(days[today - 1])) : kLastDay;
        if (!showingReward_) placeSnake(targetDay_);
        int number = 0;  // on the leaf in front, another animal each day
        for (const Ref<Node>& animal : node("guests")->children()) animal->setVisible(++number == today_);
        showClaims();
    }

    // Puts the snake's head above today's flower, above tomorrow's when today's reward has been claimed, or beside the
    // last day. A fraction lies between two days.
    void placeSnake(double position) {
        snakeDay_ = position;
        auto wave = [](double x) {
            return kWaveMiddleY + kWaveHeight * std::cos(kPi * (x - kFirstLowX) / kHalfWaveLength);
        };
        auto headPosition = [this, &wave](int number) -> Vec2 {
            if (number >= kLastDay) return {kLastDayX, wave(kLastDayX)};
            return node("node_" + std::to_string(number))->position() +
                   Vec2{0, number == today_ ? kHeadAboveFlower : kHeadAboveBud};
        };
        const int previousDay = int(position);
        // 1 above a flower, 0 halfway between two
        const double fraction = position - previousDay, lift = (1 - 2 * fraction) * (1 - 2 * fraction);
        const Vec2 from = headPosition(previousDay), to = headPosition(previousDay + 1),
                   head = from + (to - from) * fraction;
        Node* face = AM::showProgressSnake({.parent = node("snake"), .line = wave, .from = kSnakeStartX, .to = head.x});
        setVisible("light", position < kLastDay);
        if (position >= kLastDay) return;
        face->setPosition({head.x, wave(head.x) + (head.y - wave(head.x)) * lift});
        node("light")->setPosition(head - Vec2{0, kHeadAboveFlower / 2});
    }

    void moveSnakeOn() {
        showingReward_ = false;
        if (snakeDay_ == targetDay_) return;
        node("snake")->run(
            Act::sequence({Act::wait(kGlideDelay),
                           Act::ease(Ease::inOut2, Act::change(kGlideSeconds, snakeDay_, targetDay_,
                                                               [this](double position) { placeSnake(position); }))}));
    }

    void showDay(int number, const Json& day, bool isPast) {
        auto place = node("node_" + std::to_string(number));
        place->removeChildren();
        Ref<Node> cell = day.exists() ? Layouts::load("sign/csb/sign_node.csb") : nullptr;
        if (!cell) return;
        place->addChild(cell);
        const ByName view(cell);
        const bool isClaimed = SignDataMg::isClaimed(day), isToday = SignDataMg::isToday(day);
        view.setText("txt_daynum", LG::signTip::di + std::to_string(number) + LG::signTip::tian);
        view.setVisible("img_yilingqu", isClaimed);
        view.setVisible("img_yiguoqi", isPast && !isClaimed);
        for (const char* light : {"aniNode1", "aniNode2"}) view.setVisible(light, isToday && !isClaimed);
        view.setPicture("flower", (isPast || isToday ? "sign/open-" : "sign/bud-") + std::to_string(number));
        cell->setScale(isToday ? kTodayScale : 1);
        if (isToday && !flowerOpened_) {
            flowerOpened_ = true;
            openFlower(view.node<Image>("flower"), number);
        }
        view.setPicture("bg", isToday ? "sign/yellow_bg.png" : "sign/blue_bg.png");
        view.setPicture("img_day", isToday ? "sign/yello_day.png" : "sign/blue_day.png");
        view.setPicture("tip", isToday ? "sign/killSkinTip1.png" : "sign/killSkinTip2.png");
        view.node<BitmapText>("prop_num")->setFont(isToday ? "sign/qiaodaoer.fnt" : "sign/qiandao.fnt");

        const Json& reward = day["reward"][0];
        view.setVisible("tip", reward["type"].integer() == killSkin);
        showPrize(view, reward, kKillSkinCellScale);
        if (PD::state.sign_status == SignDataMg::claimedOnce && isMoney(reward))
            view.setText("prop_num", times(reward["val"].integer() * std::max<int64_t>(1, multiple_ - 1)));
        if (isToday) addMultipliedAmount(view, reward);
    }

    // Shows how today's flower opens.
    static void openFlower(CheckedPtr<Image> flower, int number) {
        const double scale = flower->scaleX();
        flower->setPicture("sign/bud-" + std::to_string(number));
        auto open = [flower = flower.get(), number, scale] {
            flower->setPicture("sign/open-" + std::to_string(number));
            flower->setScale(scale * kOpeningScale, scale);
        };
        flower->run(Act::sequence(
            {Act::wait(kOpenDelay), Act::call(open), Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, scale))}));
    }

    void showLastDay(const Json& day) {
        const ByName stage(node("day_7"));
        const Json& rewards = day["reward"];
        const int count = std::min(int(rewards.size()), kMaxPrizes);
        int64_t skinId = 0;
        for (int i = 0; i < count; ++i) {
            if (rewards[i]["type"].integer() == skin) skinId = rewards[i]["val"].integer();
        }
        stage.setVisible("img_yilingqu", SignDataMg::isClaimed(day));
        stage.setVisible("box", !(skinId && rewards.size() == 1));
        stage.node("node_ani")->stopActions();
        stage.node("node_ani")->removeChildren();
        if (skinId) showSnakeAt(stage.node("node_ani"), skinId, kSnakeStageScale);
        for (int i = 0; i < kMaxPrizes; ++i) {
            auto place = stage.node("p_" + std::to_string(i + 1));
            place->removeChildren();
            if (i < count && !skinId) addFloating(place, rewards[i], SignDataMg::isToday(day));
        }
    }

    void addFloating(CheckedPtr<Node> place, const Json& reward, bool isToday) {
        Ref<Node> prize = Layouts::load("sign/csb/prize.csb");
        if (!prize) return;
        place->addChild(prize);
        prize->run(
            Act::forever(Act::sequence({Act::moveBy(1, {0, kBobDistance}), Act::moveBy(1, {0, -kBobDistance})})));
        const ByName view(prize);
        showPrize(view, reward, kKillSkinStageScale);
        if (isToday) addMultipliedAmount(view, reward);
    }

    static void showPrize(const ByName& view, const Json& reward, double killSkinScale) {
        const int64_t value = reward["val"].integer();
        auto picture = view.node<Image>("img_prop");
        view.setText("prop_num", isMoney(reward) ? times(value) : "");
        switch (reward["type"].integer()) {
            case coins:
                return picture->setPicture("hall/gold_more1.png");
            case diamonds:
                return picture->setPicture("hall/money_2_big.png");
            case skin:
                picture->setPicture("skin_head_" + std::to_string(value) + ".png");
                return picture->setScale(kSkinCellScale);
            case killSkin:
                picture->setPicture(AM::killSkinPicture(value));
                return picture->setScale(killSkinScale);
            default:
                return;
        }
    }

    // --- What can be claimed now

    void showClaims() {
        const bool hasBonusLeft = hasAdBonus_ && PD::state.sign_status != SignDataMg::claimedFully;
        const bool isUnclaimed = PD::state.sign_status == SignDataMg::unclaimed;
        const char* button = "btn_tomorrow";
        if (isUnclaimed) button = hasBonusLeft && checked_ ? kMultiple.button : kPlain.button;
        else if (hasBonusLeft) button = kAgain.button;
        showButton(button);
        if (signData["reward_multiple"].exists()) {
            ByName(node(kMultiple.button)).setText("numText", std::to_string(multiple_));
            ByName(node(kAgain.button)).setText("numText", std::to_string(multiple_ - 1));
        }
        setVisible("selectLayou", isUnclaimed && hasBonusLeft);
        if (!isUnclaimed || !hasBonusLeft) return;
        showCheckBox();
        for (const Amount& amount : amounts_)
            amount.label->setText(times(checked_ ? amount.single * multiple_ : amount.single));
    }

    // Shows one of the buttons. Null hides all of them.
    void showButton(const char* shown) {
        for (const char* name : {kPlain.button, kAgain.button, kMultiple.button, "btn_tomorrow"})
            setVisible(name, shown && std::string_view(shown) == name);
    }

    void claim(const ClaimOption& option) {
        const int clickCode = option.clickCode + today_;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(clickCode));
        Machine::claim(node(option.button), "sign_reward", {{"signt", option.signt}},
                       {.apply = creditReward,
                        .show = [this](const Reply& reply) { onClaimed(reply); },
                        .alsoDisabled = node("claims"),
                        .adPlacement = option.ad,
                        .onAdWatched =
                            [clickCode] {
                                const int suffix = PD::user.isVip ? 2 : 1;
                                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(clickCode * 10 + suffix));
                            }});
    }

    void onClaimed(const Reply& reply) {
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            return SignDataMg::requestData();  // the server may have granted the reward nevertheless
        }
        showingReward_ = true;
        showButton("btn_tomorrow");  // until the new data tell what can still be claimed
        setVisible("selectLayou", false);
        RewardMg::showReward(
            rewardRows(reply.data()["reward"]),
            {.frame = RewardMg::grid,
             .callback = [stamp = ifValid(this, [this] { stamp(); }),
                          celebrate = UpDressMg::storeAndShowLater(reply.data()["dressInfo"])]() mutable {
                 stamp();
                 celebrate();
             }});
    }

    // Shows how today is stamped as claimed.
    void stamp() {
        moveSnakeOn();
        const bool isLastDay = today_ == kLastDay;
        const ByName day(node(isLastDay ? "day_7" : "node_" + std::to_string(today_)));
        auto mark = day.maybe("img_yilingqu");
        if (!mark || !mark->visible()) return;
        mark->setScale(kStampStartScale);
        mark->setOpacity(0);
        mark->run(Act::together({Act::ease(Ease::in2, Act::scaleTo(kStampSeconds, 1)), Act::fadeIn(kStampSeconds)}));
        AM::playSound("sound/sign/stamp.mp3");
    }

    // --- The check box: the reward multiplied by an ad, or the plain one

    struct Amount {
        CheckedPtr<BitmapText> label;
        int64_t single;
    };

    void addMultipliedAmount(const ByName& view, const Json& reward) {
        if (isMoney(reward)) amounts_.push_back({view.node<BitmapText>("prop_num"), reward["val"].integer()});
    }

    void toggleCheckBox() {
        if (!signData.exists()) return;
        checked_ = !checked_;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(checked_ ? kCheckedClick : kUncheckedClick));
        showCheckBox();
        showButton(checked_ ? kMultiple.button : kPlain.button);
        countAmounts();
    }

    void showCheckBox() {
        setVisible("selectLayou/gou", checked_);
        setVisible("selectLayou/ungou", !checked_);
        using namespace LG::signTip;
        setText("selectLayou/wz", checked_ ? quxiaoptlq : gouxuan + std::to_string(multiple_) + beilingqu);
    }

    // Counts today's amounts up to the multiplied ones, or back.
    void countAmounts() {
        cancel(countTimer_);
        auto show = [this](int step) {
            bool isCounting = false;
            for (const Amount& amount : amounts_) {
                const int64_t extra = amount.single * (multiple_ - 1);
                const int64_t counted = std::min(extra, step * std::max<int64_t>(1, extra / kCountSteps));
                amount.label->setText(times(amount.single + (checked_ ? counted : extra - counted)));
                isCounting |= counted < extra;
            }
            return isCounting;
        };
        show(0);
        countTimer_ = every(kCountInterval, [this, show, step = 0](double) mutable {
            if (!show(++step)) cancel(countTimer_);
        });
    }

    bool isPop_, checked_;
    bool flowerOpened_ = false;            // today's
    bool showingReward_ = false;           // the popup is open; the snake moves on afterwards
    double snakeDay_ = 1, targetDay_ = 1;  // positions of the snake, in days
    int today_ = 1;                        // from 1 to 7
    int64_t multiple_ = 1;
    bool hasAdBonus_ = false;
    std::vector<Amount> amounts_;  // today's, as the cells show them
    int countTimer_ = 0;
};

Panels::Entry entry("SignPanel", [](const Json& para) { return make<SignPanel>(para["isPop"].isSet()); });
}  // namespace
