// The wish pool. Each wish drops a diamond into the water and lifts the moon. At a milestone, the moon is full and
// gives its prize, and then it sinks again.

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/Lists.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/limitedSkinLottery/Texts.h"
#include "src/screens/limitedSkinLottery/WishPool.h"

namespace {
constexpr int kPage = 1600301;
// The bubbles are the nodes Image_item_1 to Image_item_8. The places WishPool::skins and
// WishPool::special show great prizes, the others show pool.props.
constexpr int kBubbles = 8;
constexpr double kLow = 10, kMoonRise = 260;  // the moon's lowest place in its window, and how far it rises
// At a milestone the moon rises until 0.8, shines until 1.0 and then starts to sink; the request
// follows at 1.6.
constexpr double kRiseSeconds = 0.8, kShineSeconds = 0.2, kMilestoneSeconds = 1.6;
// Fade in, hold and fade out take 0.5 + 2 + 0.5 = 3 seconds, exactly one turn of kRotateSeconds.
// Change them together, or a prize is replaced while still visible or leaves its bubble empty for
// a while.
constexpr double kRotateSeconds = 3, kHoldSeconds = 2, kFadeSeconds = 0.5, kNoMoneyDelay = 0.5, kEndDelay = 1;
constexpr double kGreatIconScale = 1.3, kSmallIconScale = 0.9;
constexpr Color kYellow{255, 244, 61}, kCount{255, 137, 137}, kName{255, 233, 86}, kReached{100, 100, 100};
constexpr const char* kEffects = "spine/limitedSkinLottery/slc_tx";
// Each entry is the splash for the place with the same index in kDropAt. dropDiamonds() counts by
// this array and indexes both, so they must have the same length.
constexpr const char* kDrops[] = {"dianji1", "dianji2", "dianji3", "dianji4", "dianji5"};
// where the diamonds fall into the water
constexpr Vec2 kDropAt[] = {{-210, 0}, {210, 10}, {-130, -40}, {150, -44}, {0, -58}};
constexpr double kFallSeconds = 0.35, kFallHeight = 260;

struct NextPrize {  // the next prize, and the wishes until then; no id: no prize is left
    int64_t id = 0;
    int wishes = 0;
};

// A bubble that shows several great prizes in turn.
struct GreatBubble {
    // `ahead` holds those of `all` whose milestone hasn't been reached yet, in the same order.
    std::vector<int64_t> all, ahead;
    bool reached = false;    // whether all of them were won
    size_t shownNumber = 0;  // the position of the visible prize, from 1; it stays when new data arrive

    const std::vector<int64_t>& shown() const { return reached ? all : ahead; }
    // Takes one entry with this id out of `ahead` and ignores other ids, so the caller can offer
    // each won prize to both bubbles. When the last one goes, the bubble shows `all` again, as
    // reached. shownNumber can stay as it is, because rotatePrize() wraps it to the new length.
    void markWon(int64_t id) {
        if (auto won = std::ranges::find(ahead, id); !reached && won != ahead.end()) ahead.erase(won);
        reached |= ahead.empty();
    }
};

// Shows the cached pool first and then the fresh one, both through show(). A wish raises wishes_
// at once, plays its animation and only then asks the server. The reply either brings the next
// prize or makes requestWish() take the wishes back. wishing_ spans all of this: it blocks a
// second wish and keeps loaded data from overwriting the raised count.
class LimitedSkinLotteryPanel : public BaseGame {
public:
    void onEnter() override {
        using namespace PD;
        Skeleton::preload(kEffects);
        // Moves the state only forward; one at or past End isn't written again.
        if (getFuncState(funcEnums::ActLimitSkinLottery) < funcLockStateEnums::End)
            setFuncState(funcEnums::ActLimitSkinLottery, funcLockStateEnums::End);
        load("limitedSkinLottery/limitedSkinLottery.csb");
        AM::playMusicWhileOpen(this, "evening");
        trackVisit(kPage, "Button_back");
        AM::setPos(node("leftTop"), {-1, 1});
        AM::setPos(node("diamond"), {1, 1});
        AM::setPos(node("leftBottom"), {-1, -1});
        AM::setPos(node("tipBtn"), {1, -1});
        onTap("tipBtn", [this] { showRules(this, LG::limitedSkinLotteryTip); });
        onTap("diamond", [this] { Panels::open("ShopPanel", {}, this); });
        onTap("Button_chou1", [this] { wish(1); });
        onTap("Button_chou10", [this] { wish(10); });
        listen(TM::UPDATE_DIAMOND, [this] { setText("diamond/num", PD::user.diamond_str); });
        setText("diamond/num", PD::user.diamond_str);
        // Starts at its lowest place and at rest. riseTo() plays it once there is progress.
        moon_ = AM::addSpine(node("Panel_clipProgress"), "spine/limitedSkinLottery/slc_shuijing",
                             {.pos = Vec2{node("Panel_clipProgress")->width() / 2, kLow}, .donotPlay = true});
        AM::playAction(node("FileNode_1"), "limitedSkinLottery/limitedSkinLottery.csb",
                       {.loop = true, .actionName = "float"});

        onOutdated([this] { requestPool(); }, [this] { return wishing_; });
        // The cached data fill the screen until the reply comes. If they are incomplete, show()
        // returns early and cost_ stays 0.
        show(PD::limitedSkinLotteryMainData);
        requestPool();
    }

private:
    void requestPool() {
        auto onLoaded = [this](bool loaded, const Json& data) {
            // After a failure, `data` holds the reply code instead of a pool.
            if (!loaded && data.integer() == ReplyCode::roundOver) return leave();
            // During a wish the screen is ahead of the server, so show() would put back an older
            // count and break off the moon's rise.
            if (!loaded || (wishing_ && cost_ > 0)) return;
            show(data);
            // Later loads come here too. A second timer would turn the prizes twice as often and
            // cut their fades short.
            if (rotating_) return;
            rotating_ = true;
            every(kRotateSeconds, [this](double) {
                for (int site : {WishPool::skins, WishPool::special}) rotatePrize(site, false);
            });
        };
        auto load = [this, onLoaded] { AM::getLimitedSkinLotteryData(ifValid(this, onLoaded)); };
        loadWithRetry(this, load, {}, [this] { return cost_ > 0; });
    }

    // The server has answered that the pool is over.
    void leave() {
        PD::limitedSkinLotteryOpenState = 0;
        HallPanel::setEntrance("btn_limitSkinLottery", false, false);
        after(kEndDelay, [this] { close(); });
    }

    void show(const Json& data) {
        const WishPool pool(data);
        // showLine() reads three texts. Returning before any change keeps the last complete pool
        // on the screen.
        if (pool.texts.size() < 3) return;
        showLine(pool.texts);
        startCountDown(node<Text>("Text_leftTime"), pool.endTime, {.formatTime = AM::eventTimeLeft});
        cost_ = pool.cost;
        setText("Button_chou1/line/Text_cost", Json(cost_).text());
        setText("Button_chou10/line/Text_cost", Json(cost_ * 10).text());

        round_ = data["round"];
        milestones_ = pool.milestones;
        wishes_ = pool.wishes;
        NextPrize next;
        for (int site : {WishPool::skins, WishPool::special}) {
            GreatBubble& bubble = great(site);
            // Clears both lists and `reached`, but carries over the position in the turn.
            bubble = {.shownNumber = bubble.shownNumber};
            for (const WishPool::Milestone& prize : milestones_) {
                if (prize.site != site) continue;
                bubble.all.push_back(prize.id);
                // With 12 wishes made, a prize at 10 counts as won and one at 30 is still ahead.
                if (prize.times > wishes_) bubble.ahead.push_back(prize.id);
            }
            bubble.reached = bubble.ahead.empty();
            rotatePrize(site, true);
        }
        // Takes the first milestone above the count, so milestones_ has to be in ascending order.
        // For 10, 30 and 60 with 12 wishes it is the one at 30, with 18 to go.
        for (const WishPool::Milestone& prize : milestones_)
            if (!next.id && prize.times > wishes_) next = {prize.id, prize.times - wishes_};
        showNext(next, false);

        size_t propIndex = 0;
        for (int place = 1; place <= kBubbles; ++place) {
            if (place == WishPool::skins || place == WishPool::special) continue;
            // Props fill the remaining places in order, since propIndex doesn't advance at the
            // great ones. Places beyond the end of the list get id 0.
            const int64_t id = propIndex < pool.props.size() ? pool.props[propIndex] : 0;
            ++propIndex;
            const std::string bubble = "Image_item_" + std::to_string(place);
            showWishPrize(node(bubble), id, kSmallIconScale);
            onTap(bubble, [this, id] { AM::awardDetails(this, id); });
        }
    }

    void showLine(const std::vector<std::string>& texts) {
        auto host = node("Image_tipBg");
        host->removeChildren();
        RichText* line = AM::addRichText(host, {.anchor = {0.5, 0.5}});
        using LG::limitedSkinLotteryData::tips;
        auto add = [&](const std::string& text, bool marked) {
            line->push({.color = marked ? kYellow : Color{},
                        .text = text,
                        .size = 22,
                        .flags = marked ? RichText::outline : 0,
                        .outlineColor = kYellow,
                        .outlineWidth = 0.5});
        };
        add(texts[0] + tips[0], false);
        add(texts[1], true);
        add(tips[1], false);
        add(texts[2], true);
        add(tips[2], false);
        // The line's width is known only after all parts are pushed. The host grows to it plus 20
        // on each side, and never gets narrower.
        host->setSize({std::max(host->width(), line->width() + 40), host->height()});
        line->setPosition({host->width() / 2, host->height() / 2});
    }

    // --- The great prizes, which are shown in turn

    GreatBubble& great(int site) { return site == WishPool::skins ? skins_ : special_; }

    // Brings up the next prize of one great bubble. With `first`, after new data, the prize is
    // visible at once and waits 2.5 seconds before it fades, which is as long as fade-in and hold
    // take in a normal turn.
    void rotatePrize(int site, bool first) {
        GreatBubble& bubble = great(site);
        auto cell = node("Image_item_" + std::to_string(site));
        const std::vector<int64_t>& ids = bubble.shown();
        // Counts 1, 2, 3, 1 for three prizes. If the list has shrunk from three to two, 3 % 2 + 1
        // = 2 is still a valid position.
        bubble.shownNumber = ids.empty() ? 0 : bubble.shownNumber % ids.size() + 1;
        const int64_t id = ids.empty() ? 0 : ids[bubble.shownNumber - 1];
        showWishPrize(cell, id, kGreatIconScale);
        const ByName look(cell);
        // A bubble without prizes counts as reached too, as nothing is ahead; the check of the id
        // keeps the mark off it.
        look.setVisible("Image_alreadyGet", bubble.reached && id);
        look.setVisible("lizi1", !bubble.reached);
        // Bound again at each turn, so that a tap opens the prize now on show.
        onTap("Image_item_" + std::to_string(site), [this, id] {
            if (id) AM::awardDetails(this, id);
        });
        for (const char* part : {"Image_bg", "Image_icon", "Text_name"})
            look.node(part)->setTint(bubble.reached ? kReached : Color{});
        for (const char* part : {"Image_icon", "Text_name"}) {
            auto shown = look.node(part);
            // A fade left over from the last turn would work against the opacity set below.
            shown->stopActions();
            const bool isOnlyOne = ids.size() <= 1;
            shown->setOpacity(first || isOnlyOne ? 255 : 0);
            if (isOnlyOne) continue;
            shown->run(first ? Act::sequence({Act::wait(kHoldSeconds + kFadeSeconds), Act::fadeOut(kFadeSeconds)})
                             : Act::sequence(
                                   {Act::fadeIn(kFadeSeconds), Act::wait(kHoldSeconds), Act::fadeOut(kFadeSeconds)}));
        }
    }

    // --- The moon and its next prize

    // `keepsReached`: whether a milestone that the current wish reaches still counts as the next one
    void showNext(const NextPrize& next, bool keepsReached) {
        // wish() passes next_ itself. Assigning it to itself changes nothing, so `next` can still
        // be read below.
        next_ = next;
        auto line = node("Node_roundTipBg");
        line->removeChildren();
        // Stays 0 when no prize is left. The raised count in wish() can't equal that, so no
        // milestone is played.
        milestoneWishes_ = 0;
        int bottom = 0;
        if (next.id)
            for (const WishPool::Milestone& prize : milestones_) {
                if (prize.times > wishes_ || (keepsReached && prize.times == wishes_)) {
                    milestoneWishes_ = prize.times;
                    break;
                }
                bottom = prize.times;
            }
        // The share runs from the last passed milestone to the next. For 10, 30 and 60 with 12
        // wishes it is 2 / 20 = 0.1. At 30 wishes, keepsReached gives 20 / 20 and a full moon;
        // without it the stretch is 30 to 60, the share is 0 and the moon sinks.
        riseTo(milestoneWishes_ > 0 && wishes_ > bottom ? double(wishes_ - bottom) / (milestoneWishes_ - bottom) : 0);
        setVisible("next", next.id != 0);
        if (!next.id) return;

        RichText* text = AM::addRichText(line, {.anchor = {0.5, 0.5}});
        auto add = [&](const std::string& part, Color color) {
            text->push({.color = color,
                        .text = part,
                        .size = 24,
                        .flags = RichText::outline,
                        .outlineColor = color,
                        .outlineWidth = 0.5});
        };
        const Item* item = GD::items[next.id];
        add(LG::limitedSkinLotteryData::addTips[0], {});
        // This number comes from the last data or reply, not from wishes_, so it stays the same
        // while a wish is running.
        add(" " + std::to_string(next.wishes) + " ", kCount);
        add(LG::limitedSkinLotteryData::addTips[1], {});
        add(" " + (item ? AM::plainName(item->itemName) : ""), kName);
        text->setPosition({line->width() / 2, line->height() / 2});
    }

    void riseTo(double share) {
        if (!moon_) return;
        // Ends an earlier move, whose last step could otherwise stop the animation in the middle
        // of this one.
        moon_->stopActions();
        auto rise = Act::moveTo(kRiseSeconds, {moon_->x(), kLow + kMoonRise * share});
        if (share > 0) {
            AM::playSpine(moon_);
            moon_->run(rise);
        } else {
            moon_->run(Act::sequence({rise, Act::call([moon = moon_] { AM::stopSpineFrame(moon); })}));
        }
    }

    // --- A wish. The screen counts it from the tap on, and takes it back if the request fails.

    void wish(int wishes) {
        if (wishing_) return;
        if (cost_ <= 0) return requestPool();  // the price hasn't been loaded yet
        wishing_ = true;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, wishes == 1 ? "1" : "2");
        const double price = cost_ * wishes;
        if (AM::moneyNoEnoughTip(this, AM::Money::diamonds, price)) {
            // The lock is held for another half second, so that quick taps don't pile up tips.
            after(kNoMoneyDelay, [this] { wishing_ = false; });
            return;
        }
        wishes_ += wishes;
        // At an exact milestone, `true` lets the moon rise to the full; otherwise the milestone
        // would count as passed and the moon would sink.
        showNext(next_, true);
        dropDiamonds(wishes);
        const bool isMilestone = wishes_ == milestoneWishes_;
        if (isMilestone)
            after(kRiseSeconds, [this] {
                AM::addSpine(node("Image_progressBg"), kEffects,
                             {.playName = "jieshuguang", .loop = false, .autoRemove = true});
                after(kShineSeconds, [this] { showNext(next_, false); });
            });
        // The request waits for the moon, so the award can't appear in the middle of its rise.
        after(isMilestone ? kMilestoneSeconds : kRiseSeconds, [this, wishes, price] { requestWish(wishes, price); });
    }

    void dropDiamonds(int wishes) {
        auto pool = node("Image_progressBg");
        // The splash plays after this method has returned, so the lambdas take what they need by
        // value.
        auto splash = [pool](const char* clip) {
            AM::addSpine(pool, kEffects, {.playName = clip, .loop = false, .autoRemove = true});
        };
        auto drop = [pool](size_t place) {
            auto* diamond = pool->add<Image>("hall/money_2.png");
            const Vec2 to = Vec2{pool->width() / 2, pool->height() / 2} + kDropAt[place];
            diamond->setPosition(to + Vec2{0, kFallHeight});
            diamond->run(Act::sequence({Act::ease(Ease::in2, Act::moveTo(kFallSeconds, to)), Act::removeSelf()}));
        };
        // One wish drops a diamond at a random place with that place's own splash. Ten wishes drop
        // five diamonds, one at each place, with a single shared splash.
        if (wishes == 1) {
            const size_t place = size_t(Random::between(0, int(std::size(kDrops)) - 1));
            drop(place);
            after(kFallSeconds, [=] { splash(kDrops[place]); });
        } else {
            for (size_t place = 0; place < std::size(kDrops); ++place) drop(place);
            after(kFallSeconds, [=] { splash("dianjishilian"); });
        }
    }

    void requestWish(int wishes, double price) {
        // Touches the window and so is bound to its life, unlike onReply below.
        auto showResult = ifValid(this, [this, wishes](const Reply& reply) {
            if (reply.ok()) {
                for (const Json& prize : reply.data()["prop"])
                    for (int site : {WishPool::skins, WishPool::special}) great(site).markWon(prize["id"].integer());
                const Json& next = reply.data()["nextInfo"];
                // The server's own count of wishes to the next prize replaces the old one. wishes_
                // has included this wish since the tap.
                showNext({next["id"].integer(), int(next["surplus_times"].integer())}, false);
                after(kEndDelay, [this] { wishing_ = false; });
                return;
            }
            TipMg::showTip(reply.message());
            // Nothing is taken back here and wishing_ stays set, so no further wish can start
            // before the window closes.
            if (reply["code"].integer() == ReplyCode::roundOver) return leave();
            wishes_ -= wishes;
            showNext(next_, false);
            wishing_ = false;
            // wishing_ has to be clear by the time the answer arrives, or requestPool() would drop
            // it as data from the middle of a wish.
            if (reply.unanswered()) requestPool();  // the wish may have been granted all the same
        });
        // Does its work even after the window has closed, because the diamonds are spent and the
        // prizes won either way. The award is then only marked as hidden.
        auto onReply = [=, screen = Weak<Node>(this)](const Reply& reply) mutable {
            if (reply.ok()) {
                PD::setDiamond(-price, true);
                // Keeps the cached pool in step, since onEnter() shows it first when the window is
                // opened again.
                PD::limitedSkinLotteryMainData.addTo("num", wishes);
                AM::showCommonAward(reply.data(), {.hidden = !::isValid(screen)});
            }
            showResult(reply);
        };
        // Type 1 is a single wish and type 2 is ten.
        Machine::requestMsg("skin_lottery_lottery", {{"type", wishes == 1 ? 1 : 2}, {"round", round_}}, onReply,
                            {.changesAccount = true});
    }

    // The price of one wish. It is 0 until a pool has been shown, and wish() then loads the pool
    // instead of wishing.
    double cost_ = 0;
    int wishes_ = 0, milestoneWishes_ = 0;  // `milestoneWishes_`: the number of wishes at which the moon is full
    // whether a wish is running, and whether the great prizes already take turns
    bool wishing_ = false, rotating_ = false;
    NextPrize next_;
    Json round_;  // of the visible pool; the hall may have loaded the next one since
    std::vector<WishPool::Milestone> milestones_;
    GreatBubble skins_, special_;
    Skeleton* moon_ = nullptr;
};

// The argument is ignored, since the pool comes from PD and from the server.
Panels::Entry entry("LimitedSkinLotteryPanel", [](const Json&) { return make<LimitedSkinLotteryPanel>(); });
}  // namespace
