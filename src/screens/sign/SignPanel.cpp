// The daily sign-in: a week of rewards, one a day, and a great one at its end. Today's is claimed as it is, or several
// times over for an advert: at once, or the rest of it afterwards. Which day it is, what it brings and what is left to
// claim is the server's to say (SignDataMg).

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
constexpr int kPage = 1400002, kCheckedClick = 1002, kUncheckedClick = 1001;  // the page, and the taps on its tick
constexpr int kCells = 6, kLastDay = 7;
constexpr int kMaxPrizes = 3;  // of the last day

enum Prize { coins = 1, diamonds, skin, killSkin };  // a reward's `type`
constexpr double kSkinInCell = 1, kKillSkinInCell = 0.75, kKillSkinOnStage = 0.6, kSnakeOnStage = 1;
constexpr double kTodaysFlower = 1.3;                                         // as large as the others
constexpr double kOpenDelay = 0.25, kOpenSeconds = 0.5, kOpeningScale = 0.7;  // the last: how large it is by then

// The snake has come by all flowers so far, in waves.
constexpr double kSnakeStarts = 28, kWaveMiddle = 282, kWaveHeight = -85, kFirstLow = 250, kHalfWave = 145;
constexpr double kHeadUp = 182, kHeadUpABud = 108, kBesideLastDay = 905;
constexpr double kGlideDelay = 0.5, kGlideSeconds = 1.1;

constexpr double kBobDistance = 20, kStampStartScale = 2.2, kStampSeconds = 0.25;

constexpr double kCountInterval = 0.05;
constexpr int kCountSteps = 10;

struct ClaimOption {
    const char* button;
    int signt;       // as the server knows it
    const char* ad;  // its placement; "": none
    int clickCode;  // with the day: what is counted. Tenfold and 1 more: the advert was watched; 2 more: a VIP needs none
};
constexpr ClaimOption kPlain{"btn_reward", 0, "", 10};
constexpr ClaimOption kAgain{"btn_reward_again", 1, "vidqdzlyc", 90};
constexpr ClaimOption kMultiple{"btn_reward_double", 2, "vidqdfb", 100};

bool isMoney(const Json& reward) {
    const int64_t type = reward["type"].integer();
    return type == coins || type == diamonds;
}

std::string times(int64_t amount) { return "x" + std::to_string(amount); }

// What a claim has brought is the player's, wherever they are by then.
void creditReward(const Reply& reply) {
    if (!reply.ok()) return;
    AM::setAwardData(reply.data()["reward"], true);
    UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);  // books; shown with the rewards
    HallPanel* hall = HallPanel::current();
    if (!hall) return;
    SignDataMg::requestData();
    if (PD::day7Icon.onoff) hall->refushHall();  // one of its tasks may be done
}

std::vector<RewardRow> rewardRows(const Json& reward) {
    std::vector<RewardRow> rows = AM::setAwardData(reward);
    for (const Json& won : reward["skins"]) {
        const int64_t type = won["type"].integer();
        if (type != 1 && type != 2) continue;
        const bool owned = won["first"].integer() == 1;
        rows.push_back(Json::list({type == 1 ? TM::SKIN_TYPE : TM::SKILL_SKIN_TYPE, won["skin_id"].integer(),
                                   owned ? std::max<int64_t>(0, won["reward"]["debris"].integer()) : 0}));
    }
    return rows;
}

class SignPanel : public BaseGame {
public:
    // `isPop`: it opens by itself, and only to show that something can be claimed.
    explicit SignPanel(bool isPop) : isPop_(isPop), checked_(!PM.isChannel("xiaomi_new")) {}

    void onEnter() override {
        if (isPop_ && signData.exists() && !SignDataMg::open()) return leave();
        using Lock = PD::funcLockStateEnums;
        if (PD::getFuncState(PD::funcEnums::ActSign) < Lock::End) PD::setFuncState(PD::funcEnums::ActSign, Lock::End);
        for (const ClaimOption& way : {kMultiple, kAgain}) AM::preloadAd(way.ad);
        load("sign/csb/signpanel.csb");
        wireButtons();
        listen(TM::UPDATE_SIGN, [this] { update(); });
        after(0, [this] {
            // It would wait unseen for ever, and keep all other windows from opening.
            SignDataMg::requestData(ifValid(this, [this] {
                if (!visible()) leave();
            }));
        });
        PD::state.sign_pop = true;  // once left, it does not come back by itself
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        showButton(nullptr);
        setVisible("selectLayou", false);
        setVisible(signData.exists() || !isPop_);
        if (!signData.exists()) return AM::printLog("ERROR:没有找到签到信息");
        AM::nodeAction(node("bg"));
        render();
    }

private:
    // Its buttons are silent: what they bring has a sound of its own.
    void wireButtons() {
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("btn_close"), {1, 1});
        for (const char* name : {"btn_close", "btn_tomorrow"}) node(name)->onClick([this] { leave(); });
        for (const ClaimOption& way : {kPlain, kAgain, kMultiple})
            node(way.button)->onClick([this, way] { claim(way); });
        node("selectLayou")->onClick([this] { toggleCheckBox(); });
        for (const ClaimOption& way : {kMultiple, kAgain}) AM::checkAdState(ByName(node(way.button)).node("Image_16"));
    }

    void leave() {
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    }

    void update() {
        if (std::exchange(isPop_, false) && !SignDataMg::open()) return leave();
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
        const int firstOpen = today && today <= kCells ? today : kLastDay;  // what lies before it is over
        for (int day = 1; day <= kCells; ++day) showDay(day, days[day - 1], day < firstOpen);
        showLastDay(days[kLastDay - 1]);
        targetDay_ = today ? std::min(kLastDay, today + SignDataMg::isClaimed(days[today - 1])) : kLastDay;
        if (!showingReward_) placeSnake(targetDay_);
        int guest = 0;  // on the near leaf, another one each day
        for (const Ref<Node>& one : node("guests")->children()) one->setVisible(++guest == today_);
        showClaims();
    }

    // It looks over today's flower, and over tomorrow's once this one is claimed; at the end it is at the last day's
    // side. `at` may lie between two days.
    void placeSnake(double at) {
        snakeDay_ = at;
        auto wave = [](double x) { return kWaveMiddle + kWaveHeight * std::cos(kPi * (x - kFirstLow) / kHalfWave); };
        auto lookout = [this, &wave](int day) -> Vec2 {
            if (day >= kLastDay) return {kBesideLastDay, wave(kBesideLastDay)};
            return node("node_" + std::to_string(day))->position() + Vec2{0, day == today_ ? kHeadUp : kHeadUpABud};
        };
        const int day = int(at);
        const double way = at - day, up = (1 - 2 * way) * (1 - 2 * way);  // between two flowers it swims
        const Vec2 from = lookout(day), to = lookout(day + 1), head = from + (to - from) * way;
        Node* face = AM::showCrawl({.parent = node("snake"), .line = wave, .from = kSnakeStarts, .to = head.x});
        setVisible("light", at < kLastDay);
        if (at >= kLastDay) return;
        face->setPosition({head.x, wave(head.x) + (head.y - wave(head.x)) * up});
        node("light")->setPosition(head - Vec2{0, kHeadUp / 2});
    }

    void glideOn() {
        showingReward_ = false;
        if (snakeDay_ == targetDay_) return;
        node("snake")->run(Act::sequence(
            {Act::wait(kGlideDelay), Act::ease(Ease::inOut2, Act::change(kGlideSeconds, snakeDay_, targetDay_,
                                                                         [this](double at) { placeSnake(at); }))}));
    }

    void showDay(int number, const Json& day, bool past) {
        auto place = node("node_" + std::to_string(number));
        place->removeChildren();
        Ref<Node> cell = day.exists() ? Layouts::load("sign/csb/sign_node.csb") : nullptr;
        if (!cell) return;
        place->addChild(cell);
        const ByName view(cell);
        const bool done = SignDataMg::isClaimed(day), today = SignDataMg::isToday(day);
        view.setText("txt_daynum", LG::signTip::di + std::to_string(number) + LG::signTip::tian);
        view.setVisible("img_yilingqu", done);
        view.setVisible("img_yiguoqi", past && !done);
        for (const char* light : {"aniNode1", "aniNode2"}) view.setVisible(light, today && !done);
        view.setPicture("flower", (past || today ? "sign/open-" : "sign/bud-") + std::to_string(number));
        cell->setScale(today ? kTodaysFlower : 1);
        if (today && !std::exchange(flowerOpened_, true)) {  // before the player's eyes
            auto flower = view.node<Image>("flower");
            const double size = flower->scaleX();
            flower->setPicture("sign/bud-" + std::to_string(number));
            flower->run(Act::sequence({Act::wait(kOpenDelay), Act::call([flower = flower.get(), number, size] {
                                           flower->setPicture("sign/open-" + std::to_string(number));
                                           flower->setScale(size * kOpeningScale, size);
                                       }),
                                       Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, size))}));
        }
        view.setPicture("bg", today ? "sign/yellow_bg.png" : "sign/blue_bg.png");
        view.setPicture("img_day", today ? "sign/yello_day.png" : "sign/blue_day.png");
        view.setPicture("tip", today ? "sign/killSkinTip1.png" : "sign/killSkinTip2.png");
        view.node<BitmapText>("prop_num")->setFont(today ? "sign/qiaodaoer.fnt" : "sign/qiandao.fnt");

        const Json& reward = day["reward"][0];
        view.setVisible("tip", reward["type"].integer() == killSkin);
        showPrize(view, reward, kKillSkinInCell);
        if (PD::state.sign_status == SignDataMg::once && isMoney(reward))
            view.setText("prop_num", times(reward["val"].integer() * std::max<int64_t>(1, multiple_ - 1)));
        if (today) addMultipliedAmount(view, reward);
    }

    void showLastDay(const Json& day) {
        const ByName stage(node("day_7"));
        const Json& rewards = day["reward"];
        const int count = std::min(int(rewards.size()), kMaxPrizes);
        int64_t snake = 0;
        for (int i = 0; i < count; ++i) {
            if (rewards[i]["type"].integer() == skin) snake = rewards[i]["val"].integer();
        }
        stage.setVisible("img_yilingqu", SignDataMg::isClaimed(day));
        stage.setVisible("box", !(snake && rewards.size() == 1));
        stage.node("node_ani")->stopActions();
        stage.node("node_ani")->removeChildren();
        if (snake) showSnakeAt(stage.node("node_ani"), snake, kSnakeOnStage);
        for (int i = 0; i < kMaxPrizes; ++i) {
            auto place = stage.node("p_" + std::to_string(i + 1));
            place->removeChildren();
            if (i < count && !snake) addFloating(place, rewards[i], SignDataMg::isToday(day));
        }
    }

    void addFloating(Node* place, const Json& reward, bool today) {
        Ref<Node> prize = Layouts::load("sign/csb/prize.csb");
        if (!prize) return;
        place->addChild(prize);
        prize->run(
            Act::forever(Act::sequence({Act::moveBy(1, {0, kBobDistance}), Act::moveBy(1, {0, -kBobDistance})})));
        const ByName view(prize);
        showPrize(view, reward, kKillSkinOnStage);
        if (today) addMultipliedAmount(view, reward);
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
                return picture->setScale(kSkinInCell);
            case killSkin:
                picture->setPicture(AM::killSkinPicture(value));
                return picture->setScale(killSkinScale);
            default:
                return;
        }
    }

    // --- What can be claimed now

    void showClaims() {
        const bool more = hasAdBonus_ && PD::state.sign_status != SignDataMg::all;
        const bool first = PD::state.sign_status == SignDataMg::nothing;
        showButton(first  ? (more && checked_ ? kMultiple.button : kPlain.button)
                   : more ? kAgain.button
                          : "btn_tomorrow");
        if (signData["reward_multiple"].exists()) {
            ByName(node(kMultiple.button)).setText("numText", std::to_string(multiple_));
            ByName(node(kAgain.button)).setText("numText", std::to_string(multiple_ - 1));
        }
        setVisible("selectLayou", first && more);
        if (!first || !more) return;
        showCheckBox();
        for (const Amount& amount : amounts_)
            amount.label->setText(times(checked_ ? amount.single * multiple_ : amount.single));
    }

    // None of them: null.
    void showButton(const char* shown) {
        for (const char* name : {kPlain.button, kAgain.button, kMultiple.button, "btn_tomorrow"})
            setVisible(name, shown && std::string_view(shown) == name);
    }

    void claim(const ClaimOption& way) {
        const int tapped = way.clickCode + today_;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(tapped));
        Machine::claim(node(way.button), "sign_reward", {{"signt", way.signt}},
                       {.apply = creditReward,
                        .show = [this](const Reply& reply) { onClaimed(reply); },
                        .others = node("claims"),
                        .ad = way.ad,
                        .onAdWatched =
                            [tapped] {
                                const int how = PD::user.isVip ? 2 : 1;
                                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(tapped * 10 + how));
                            }});
    }

    void onClaimed(const Reply& reply) {
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            return SignDataMg::requestData();  // it may have been granted all the same
        }
        showingReward_ = true;
        showButton("btn_tomorrow");  // until the server has said what is left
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

    // The player sees today being ticked off.
    void stamp() {
        glideOn();
        const bool last = today_ == kLastDay;
        const ByName day(node(last ? "day_7" : "node_" + std::to_string(today_)));
        auto mark = day.maybe("img_yilingqu");
        if (!mark || !mark->visible()) return;
        mark->setScale(kStampStartScale);
        mark->setOpacity(0);
        mark->run(Act::together({Act::ease(Ease::in2, Act::scaleTo(kStampSeconds, 1)), Act::fadeIn(kStampSeconds)}));
        AM::playSound("sound/sign/stamp.mp3");
    }

    // --- The tick: several times the reward for an advert, or the plain one

    struct Amount {
        BitmapText* label;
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
        count();
    }

    void showCheckBox() {
        setVisible("selectLayou/gou", checked_);
        setVisible("selectLayou/ungou", !checked_);
        using namespace LG::signTip;
        setText("selectLayou/wz", checked_ ? quxiaoptlq : gouxuan + std::to_string(multiple_) + beilingqu);
    }

    // Today's amounts run up to the multiple, or back.
    void count() {
        cancel(countTimer_);
        auto show = [this](int step) {
            bool moving = false;
            for (const Amount& amount : amounts_) {
                const int64_t more = amount.single * (multiple_ - 1);
                const int64_t gone = std::min(more, step * std::max<int64_t>(1, more / kCountSteps));
                amount.label->setText(times(amount.single + (checked_ ? gone : more - gone)));
                moving |= gone < more;
            }
            return moving;
        };
        show(0);
        countTimer_ = every(kCountInterval, [this, show, step = 0](double) mutable {
            if (!show(++step)) cancel(countTimer_);
        });
    }

    bool isPop_, checked_;
    bool flowerOpened_ = false;            // today's flower
    bool showingReward_ = false;           // what was claimed; the snake goes on afterwards
    double snakeDay_ = 1, targetDay_ = 1;  // of the snake, in days
    int today_ = 1;                        // its place in the week
    int64_t multiple_ = 1;
    bool hasAdBonus_ = false;
    std::vector<Amount> amounts_;  // today's, as the cells show them now
    int countTimer_ = 0;
};

Panels::Entry entry("SignPanel", [](const Json& para) { return make<SignPanel>(para["isPop"].isSet()); });
}  // namespace
