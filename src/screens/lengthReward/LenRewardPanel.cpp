// The rewards for the day's total length, behind the chest at the left of the hall. One tab is for the endless mode,
// the other for the survival mode. Each total has two rewards: one at once, and one after an ad.

#include <algorithm>

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/lengthReward/Texts.h"

namespace {
constexpr int kMaxItems = 4;
constexpr double kListEnd = 10, kClaimBesideAdX = 520, kClaimAloneX = 660, kVipMarkScale = 0.7;

// Analytics adds this to a tier's total, to tell which button was tapped.
enum ClickCode { go = 1, claimed, adTapped, adWatched, adSkipped };

struct Mode {
    std::string page;  // in the layout
    LG::Words total, hint, reach;
    std::string ad;
    int trackedPage;
    const char *listLink, *rewardLink;
    void (*play)();
};
// The order must match kEndless and kSurvival, which index this table as well as tabs_, tiers_ and
// the other arrays of the panel. The page names count from 1, the modes from 0.
const Mode kModes[] = {
    {.page = "page_1/",
     .total = LG::todayEndlessTotalLen,
     .hint = LG::lenRewardTips[0],
     .reach = LG::totalLenLenthReach,
     .ad = TM::AD_VIDLJJL,
     .trackedPage = 1201101,
     .listLink = "endless_daily_list139",
     .rewardLink = "endless_daily_reward139",
     .play = Hall::enterEndlessGame},
    {.page = "page_2/",
     .total = LG::todaySurviveTotalScore,
     .hint = LG::lenRewardTips[1],
     .reach = LG::totalLenScoreReach,
     .ad = TM::AD_VIDLJSCJL,
     .trackedPage = 1201102,
     .listLink = "survive_daily_list",
     .rewardLink = "survive_daily_reward",
     .play = Hall::enterSurviveGame},
};
constexpr int kEndless = 0, kSurvival = 1;

struct Goods {
    int64_t id;
    Json num;
};

// One total with its two rewards. The flags come from the server, but show() and markClaimed() may
// set the claimed ones later.
struct Tier {
    explicit Tier(const Json& record)
        : num(record["num"].integer()),
          reached(record["status"].integer() == 1),
          plainClaimed(record["commonGet"].integer() == 1),
          adClaimed(record["adGet"].integer() == 1) {
        auto add = [](std::vector<Goods>& goods, int64_t id, const Json& count) {
            // An amount of 0 adds nothing, so it takes no cell in the strip.
            if (count.number() > 0) goods.push_back({id, count});
        };
        for (const char* gold : {"nggold", "gold"}) add(plain, TM::ID_GOLD, record[gold]);
        // Copied after the gold and before the diamonds: both rewards have the same gold, while
        // diamonds and props belong to the ad reward alone.
        forAd = plain;
        add(forAd, TM::ID_DIAMOND, record["diamonds"]);
        for (const Json& prop : record["prop"]) forAd.push_back({prop["id"].integer(), prop["num"]});
    }

    bool canClaimPlain() const { return reached && !plainClaimed; }
    bool canClaimForAd() const { return reached && !adClaimed; }
    bool isClaimable() const { return canClaimPlain() || canClaimForAd(); }
    // Rewards that can be claimed are listed first, and those that were claimed last.
    int sortGroup() const {
        if (plainClaimed && adClaimed) return 2;
        return reached ? 0 : 1;
    }

    int64_t num;
    bool reached, plainClaimed, adClaimed;
    std::vector<Goods> plain, forAd;
};

void showItems(const ByName& strip, const std::vector<Goods>& goods) {
    for (int i = 0; i < kMaxItems; ++i) {
        auto cell = strip.node("item_" + std::to_string(i + 1));
        cell->setVisible(size_t(i) < goods.size());
        if (size_t(i) < goods.size()) AM::setItemDataSimple(cell, goods[size_t(i)].id, goods[size_t(i)].num);
    }
}

class LenRewardPanel : public BaseGame {
public:
    explicit LenRewardPanel(const Json& para)
        : initialDots_{para["endlessState"].integer() == 1, para["surviveState"].integer() == 1} {
        // Survival comes first only if it has a red dot and endless has none.
        const int first = !initialDots_[kEndless] && initialDots_[kSurvival] ? kSurvival : kEndless;
        // The parameter counts from 1: 2 opens survival, and a value out of range goes to the
        // nearest tab, such as 7 to survival. Without it `first` decides.
        mode_ = std::clamp(int(para["defaultTagIndex"].integer(first + 1)) - 1, kEndless, kSurvival);
    }

    void onEnter() override {
        for (const Mode& mode : kModes) AM::preloadAd(mode.ad);
        load("totalLenWJ/lenRewardWJ.csb");
        AM::nodeAction(node("bg"));
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("btn_close"), {1, 1});
        onTap("btn_close", [this] { leave(); });
        // The tabs come first, because buildPage() sets their dots.
        tabs_.build({.host = *this, .pagePrefix = "page_", .firstTab = kEndless}, [this](int mode) { choose(mode); });
        for (int mode : {kEndless, kSurvival}) {
            buildPage(mode);
            // Both lists are asked for at once, since the dot of the hidden tab depends on its
            // list too.
            request(mode);
        }
        onOutdated([this] {
            for (int mode : {kEndless, kSurvival}) request(mode);
        });
        // Comes after buildPage(), since showScale() reads the lists. While they are empty the tag
        // stays hidden.
        choose(mode_);
    }

private:
    void buildPage(int mode) {
        const Mode& row = kModes[mode];
        setText(row.page + "total", row.total + std::string("0"));
        setText(row.page + "hint", row.hint);
        tabs_[mode].setVisible("dot", initialDots_[mode]);
        auto list = node(row.page + "list");  // down to the lower edge of any screen
        // The list moves down by the margin and grows by the same amount: a margin of 50 gives y =
        // -50 and 50 more height.
        list->setY(-Stage::marginBeyondDesign().height);
        list->setSize({list->width(), list->height() + Stage::marginBeyondDesign().height});
        tiers_[mode].build({.host = list, .endPadding = kListEnd},
                           [this, mode](ListCell& cell, const Tier& tier) { showTier(cell, mode, tier); });
    }

    void track(int mode, const std::string& action, const std::string& detail = {}) const {
        Machine::trackPage(kModes[mode].trackedPage, action, detail);
    }
    void trackClick(int mode, const Tier& tier, ClickCode code) const {
        // A tier of 500 is tracked as 501 for go, 503 for adTapped and 505 for adSkipped. The sums
        // are distinct only if the totals are at least 5 apart.
        track(mode, GPD::TYPE_CLICK, std::to_string(tier.num + code));
    }

    void choose(int mode) {
        mode_ = mode;
        tabs_.choose(mode);
        showScale();
        track(mode, GPD::TYPE_SHOW);
    }

    // The highest total of the tab is at the top of the scale beside the chest.
    void showScale() {
        // Heights on the scale. The tag hides marks that are closer than `kUnderTag`.
        constexpr double kZero = 16, kTop = 368, kUnderTag = 34;
        const Json& today = today_[mode_];
        double highest = 0;
        for (const Tier& tier : tiers_[mode_].records()) highest = std::max(highest, double(tier.num));
        setVisible("chest/scale/tag", highest > 0);
        // There are no tiers yet, or only tiers of 0. Without this, heightOf() would divide by 0.
        if (highest == 0) return;
        // Linear from kZero to kTop: with highest 1000, a total of 500 lies at 16 + 352 * 0.5 =
        // 192. Totals above the highest stay at 368.
        auto heightOf = [highest](double total) { return kZero + (kTop - kZero) * std::min(1.0, total / highest); };
        for (int i = 1; i <= 3; ++i) {
            const std::string mark = "chest/scale/at_" + std::to_string(i);
            // The marks are at one, two and three quarters: 250, 500 and 750 for highest 1000.
            const int64_t total = int64_t(highest) * i / 4;
            setText(mark, std::to_string(total));
            node(mark)->setY(heightOf(double(total)));
            // With 480 of 1000 today the tag is at about 185, only 7 from the mark at 192, so that
            // mark is hidden.
            setVisible(mark, std::abs(heightOf(double(total)) - heightOf(today.number())) > kUnderTag);
        }
        setText("chest/scale/tag/total", today.text("0"));
        node("chest/scale/tag")->setY(heightOf(today.number()));
    }

    void leave() {
        track(mode_, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    }

    // --- The day's totals

    void request(int mode) {
        // The number is taken once per call, so repeated tries of the same call share it. If
        // request 4 starts while 3 is running, the reply to 3 is dropped. Each mode has its own
        // count, so the tabs don't disturb each other.
        auto onReply = [this, mode, number = ++requestNumber_[mode]](const Reply& reply) {
            if (number != requestNumber_[mode]) return;  // a newer request is running
            if (!reply.ok()) return TipMg::showTip(reply.message());
            show(mode, reply.data());
        };
        loadWithRetry(
            this, [this, mode, onReply] { Machine::requestMsg(kModes[mode].listLink, {}, ifValid(this, onReply)); },
            "page_" + std::to_string(mode + 1));
    }

    void show(int mode, const Json& data) {
        std::vector<Tier> tiers;
        for (const Json& tier : data["list"]) tiers.emplace_back(tier);
        // Sorts by group, then by total: 100 with both claimed, 200 reached and 300 not reached
        // come out as 200, 300, 100.
        std::ranges::sort(tiers, {}, [](const Tier& tier) { return std::pair(tier.sortGroup(), tier.num); });
        if (!PM.advOpen) {
            // With the ads off, the ad rewards count as claimed, so that they give neither a
            // button nor a red dot. showTier() leaves out their taken mark, since the player
            // didn't take them.
            for (Tier& tier : tiers) tier.adClaimed = true;
        }
        // Must come after the ad rewards are settled and before `tiers` is moved into the list.
        claimable_[mode] = std::ranges::any_of(tiers, &Tier::isClaimable);
        // Set before the list is shown: showTier() needs it for the tape.
        today_[mode] = data["today_total"];
        setText(kModes[mode].page + "total", kModes[mode].total + data["today_total"].text("0"));
        tabs_[mode].setVisible("dot", claimable_[mode]);
        tiers_[mode].show(std::move(tiers), {.jumpTo = 0});
        // Both tabs share one scale, so a reply for the hidden tab leaves it alone.
        if (mode == mode_) showScale();
        Events::dispatch(TM::UPDATE_TOTALLENBOX, Json{{"endlessDailyReward", int(claimable_[kEndless])},
                                                      {"liveDailyReward", int(claimable_[kSurvival])}});
    }

    void showTier(ListCell& cell, int mode, const Tier& tier) {
        cell.setText("title", kModes[mode].reach + std::to_string(tier.num));
        cell.setPicture("back", tier.isClaimable() ? "totalLenWJ/cellng2.png" : "totalLenWJ/cellng1.png");
        cell.setVisible("glow", tier.isClaimable());
        auto tape = cell.node<Bar>("tape");
        // With 150 today and a tier of 600 the tape is at 25%, and on a width of 400 its end is
        // drawn at x = 100. The max() keeps a tier of 0 from dividing by 0.
        tape->setPercent(tier.reached ? 100 : today_[mode].number() / double(std::max<int64_t>(1, tier.num)) * 100);
        cell.node("tape/end")->setX(tape->width() * tape->percent() / 100);
        cell.setVisible("tape/end", !tier.reached && tape->percent() > 0);
        showItems(ByName(cell.node("plain")), tier.plain);
        showItems(ByName(cell.node("forAd")), tier.forAd);
        cell.setPicture("plain", tier.isClaimable() ? "totalLenWJ/strip_gold.png" : "totalLenWJ/strip_violet.png");
        cell.setPicture("forAd", tier.isClaimable() ? "totalLenWJ/strip_green.png" : "totalLenWJ/strip_violet.png");
        cell.setVisible("plain/taken", tier.plainClaimed);
        cell.setVisible("forAd/taken", tier.adClaimed && PM.advOpen);

        cell.setVisible("btn_claim", tier.canClaimPlain());
        cell.node("btn_claim")->setX(tier.canClaimForAd() ? kClaimBesideAdX : kClaimAloneX);
        cell.setVisible("btn_ad", tier.canClaimForAd());
        cell.setVisible("btn_go", !tier.reached);
        // Of btn_go, the claim buttons and `done`, one kind is visible: total not reached,
        // something to claim, or nothing left.
        cell.setVisible("done", tier.reached && !tier.isClaimable());
        AM::checkAdState(cell.node("btn_ad/line/icon"), [](Node* icon) { icon->setScale(kVipMarkScale); });
        cell.onTap("btn_go", [this, mode, tier] {
            trackClick(mode, tier, go);
            kModes[mode].play();
        });
        // The tier is copied, because a new list replaces the records; the cell is taken by
        // reference for its button nodes.
        cell.onTap("btn_claim", [this, &cell, mode, tier] { claim(cell, mode, tier, false); });
        cell.onTap("btn_ad", [this, &cell, mode, tier] { claim(cell, mode, tier, true); });
    }

    // --- Claims. Until one has ended, all rows of its tab are disabled.

    void claim(const ListCell& cell, int mode, const Tier& tier, bool withAd) {
        // Tracked at the tap, before the server has answered.
        trackClick(mode, tier, withAd ? adTapped : claimed);
        // For the endless mode the gold of the reply is under nggold; it is copied to gold for the
        // award.
        auto award = [mode](Json reward) { return mode == kEndless ? reward.set("gold", reward["nggold"]) : reward; };
        auto onSuccess = [this, mode, num = tier.num, withAd] {
            markClaimed(mode, num, withAd);
            request(mode);
        };
        AM::claimAward(
            cell.node(withAd ? "btn_ad" : "btn_claim"), kModes[mode].rewardLink,
            {{"type", int(withAd)}, {"num", tier.num}},
            {.onSuccess = onSuccess,
             .reload = [this, mode] { request(mode); },
             .onPopupClosed = [this] { springUp(); },
             .award = award,
             .alsoDisabled = node(kModes[mode].page + "list"),
             .adPlacement = withAd ? kModes[mode].ad : "",
             .onAdWatched = [this, mode, tier] { trackClick(mode, tier, PD::user.isVip ? adSkipped : adWatched); }});
    }

    void springUp() {
        const std::string chest = "totalLenWJ/chest.csb";
        auto sway = [this, chest] { AM::playAction(node("chest"), chest, {.loop = true, .actionName = "sway"}); };
        // The chest springs once; `sway` is handed over as the follow-up and then loops.
        AM::playAction(node("chest"), chest, {.actionName = "spring", .autoRemove = false, .func = sway});
    }

    // Marks the reward at once, so that the player can't claim it again before the new list arrives.
    void markClaimed(int mode, int64_t num, bool withAd) {
        // Looks the tier up by its total, not by its place, which a list that arrived meanwhile
        // could have changed. The total must therefore be unique within a mode.
        for (Tier& tier : tiers_[mode].records()) {
            if (tier.num != num) continue;
            if (withAd) tier.adClaimed = true;
            else tier.plainClaimed = true;
        }
        tiers_[mode].refresh();
    }

    bool initialDots_[2];  // red dots until the lists are loaded
    bool claimable_[2]{};  // whether the last list has something to claim
    Json today_[2];        // the day's totals
    // requestNumber_ holds the newest request of each mode; mode_ is the open tab, kEndless or
    // kSurvival.
    int requestNumber_[2]{}, mode_ = 0;
    TabRow tabs_;
    ListOf<Tier> tiers_[2];
};

Panels::Entry entry("LenRewardPanel", [](const Json& para) { return make<LenRewardPanel>(para); });
}  // namespace
