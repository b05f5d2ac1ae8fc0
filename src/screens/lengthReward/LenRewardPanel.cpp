// The chest at the hall's left: what all matches of the day have earned together. One tab counts the lengths of the
// endless mode, the other those of the survival mode. Each total that was reached pays twice: as it is, and once more for
// an advert.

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
#include "src/parts/windows/FirstLoad.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/lengthReward/Texts.h"

namespace {
constexpr int kMostGoods = 4;
constexpr double kListEnd = 10, kBesideAdvert = 520, kAlone = 660, kVipMark = 0.7;

// What is added to a tier's total to tell which of its buttons was tapped.
enum Tapped { go = 1, claimed, advertAsked, advertWatched, advertSpared };

struct Mode {
    std::string page;  // in the layout
    LG::Words total, hint, reach;
    std::string ad;
    int dots;
    const char *listLink, *rewardLink;
    void (*play)();
};
const Mode kModes[] = {
    {.page = "page_1/",
     .total = LG::todayEndlessTotalLen,
     .hint = LG::lenRewardTips[0],
     .reach = LG::totalLenLenthReach,
     .ad = TM::AD_VIDLJJL,
     .dots = 1201101,
     .listLink = "endless_daily_list139",
     .rewardLink = "endless_daily_reward139",
     .play = Hall::enterEndlessGame},
    {.page = "page_2/",
     .total = LG::todaySurviveTotalScore,
     .hint = LG::lenRewardTips[1],
     .reach = LG::totalLenScoreReach,
     .ad = TM::AD_VIDLJSCJL,
     .dots = 1201102,
     .listLink = "survive_daily_list",
     .rewardLink = "survive_daily_reward",
     .play = Hall::enterSurviveGame},
};
constexpr int kEndless = 0, kSurvival = 1;

struct Goods {
    int64_t id;
    Json num;
};

struct Tier {
    explicit Tier(const Json& from)
        : num(from["num"].integer()),
          reached(from["status"].integer() == 1),
          plainTaken(from["commonGet"].integer() == 1),
          adTaken(from["adGet"].integer() == 1) {
        auto add = [](std::vector<Goods>& goods, int64_t id, const Json& count) {
            if (count.number() > 0) goods.push_back({id, count});
        };
        for (const char* gold : {"nggold", "gold"}) add(plain, TM::ID_GOLD, from[gold]);
        forAd = plain;
        add(forAd, TM::ID_DIAMOND, from["diamonds"]);
        for (const Json& prop : from["prop"]) forAd.push_back({prop["id"].integer(), prop["num"]});
    }

    bool paysPlain() const { return reached && !plainTaken; }
    bool paysForAd() const { return reached && !adTaken; }
    bool pays() const { return paysPlain() || paysForAd(); }
    // What can be claimed first, then what is still to be reached, then what is done with.
    int place() const { return plainTaken && adTaken ? 2 : reached ? 0 : 1; }

    int64_t num;
    bool reached, plainTaken, adTaken;
    std::vector<Goods> plain, forAd;
};

void showGoods(const ByName& strip, const std::vector<Goods>& goods) {
    for (int i = 0; i < kMostGoods; ++i) {
        auto cell = strip.node("item_" + std::to_string(i + 1));
        cell->setVisible(size_t(i) < goods.size());
        if (size_t(i) < goods.size()) AM::setItemDataSimple(cell, goods[size_t(i)].id, goods[size_t(i)].num);
    }
}

class LenRewardPanel : public BaseGame {
public:
    explicit LenRewardPanel(const Json& para)
        : hints_{para["endlessState"].integer() == 1, para["surviveState"].integer() == 1} {
        const int first = !hints_[kEndless] && hints_[kSurvival] ? kSurvival : kEndless;
        mode_ = std::clamp(int(para["defaultTagIndex"].integer(first + 1)) - 1, kEndless, kSurvival);
    }

    void onEnter() override {
        for (const Mode& mode : kModes) AM::preloadAd(mode.ad);
        load("totalLenWJ/lenRewardWJ.csb");
        AM::nodeAction(node("bg"));
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("btn_close"), {1, 1});
        onTap("btn_close", [this] { leave(); });
        tabs_.build({.host = *this, .pages = "page_", .first = kEndless}, [this](int mode) { choose(mode); });
        for (int mode : {kEndless, kSurvival}) {
            buildPage(mode);
            request(mode);
        }
        onNewDay([this] {
            for (int mode : {kEndless, kSurvival}) request(mode);
        });
        choose(mode_);
    }

private:
    void buildPage(int mode) {
        const Mode& row = kModes[mode];
        setText(row.page + "total", row.total + std::string("0"));
        setText(row.page + "hint", row.hint);
        tabs_[mode].setVisible("dot", hints_[mode]);
        auto list = node(row.page + "list");  // down to the lower edge of any screen
        list->setY(-Stage::gap().height);
        list->setSize({list->width(), list->height() + Stage::gap().height});
        tiers_[mode].build({.host = list, .last = kListEnd},
                           [this, mode](ListCell& cell, const Tier& tier) { showTier(cell, mode, tier); });
    }

    void dot(int mode, const std::string& action, const std::string& what = {}) const {
        Machine::pageDot(kModes[mode].dots, action, what);
    }
    void tapped(int mode, const Tier& tier, Tapped what) const {
        dot(mode, GPD::TYPE_CLICK, std::to_string(tier.num + what));
    }

    void choose(int mode) {
        mode_ = mode;
        tabs_.choose(mode);
        showScale();
        dot(mode, GPD::TYPE_SHOW);
    }

    // The ruler beside the chest reaches to the highest total of the tab.
    void showScale() {
        constexpr double kZero = 16, kTop = 368, kUnderTag = 34;
        const Json& today = today_[mode_];
        double highest = 0;
        for (const Tier& tier : tiers_[mode_].records()) highest = std::max(highest, double(tier.num));
        setVisible("chest/scale/tag", highest > 0);
        if (highest == 0) return;
        auto up = [highest](double total) { return kZero + (kTop - kZero) * std::min(1.0, total / highest); };
        for (int i = 1; i <= 3; ++i) {
            const std::string mark = "chest/scale/at_" + std::to_string(i);
            const int64_t total = int64_t(highest) * i / 4;
            setText(mark, std::to_string(total));
            node(mark)->setY(up(double(total)));
            setVisible(mark, std::abs(up(double(total)) - up(today.number())) > kUnderTag);
        }
        setText("chest/scale/tag/total", today.text("0"));
        node("chest/scale/tag")->setY(up(today.number()));
    }

    void leave() {
        dot(mode_, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    }

    // --- The day's totals

    void request(int mode) {
        auto answered = [this, mode, asked = ++asked_[mode]](const Reply& reply) {
            if (asked != asked_[mode]) return;  // a newer one is on its way
            if (!reply.ok()) return TipMg::showTip(reply.message());
            show(mode, reply.data());
        };
        firstLoad(
            this, [this, mode, answered] { Machine::requestMsg(kModes[mode].listLink, {}, alive(this, answered)); },
            "page_" + std::to_string(mode + 1));
    }

    void show(int mode, const Json& data) {
        std::vector<Tier> tiers;
        for (const Json& tier : data["list"]) tiers.emplace_back(tier);
        std::ranges::sort(tiers, {}, [](const Tier& tier) { return std::pair(tier.place(), tier.num); });
        if (!PM.advOpen) {
            for (Tier& tier : tiers) tier.adTaken = true;
        }
        pays_[mode] = std::ranges::any_of(tiers, &Tier::pays);
        today_[mode] = data["today_total"];
        setText(kModes[mode].page + "total", kModes[mode].total + data["today_total"].text("0"));
        tabs_[mode].setVisible("dot", pays_[mode]);
        tiers_[mode].show(std::move(tiers), {.jumpTo = 0});
        if (mode == mode_) showScale();
        Events::dispatch(TM::UPDATE_TOTALLENBOX, Json{{"endlessDailyReward", int(pays_[kEndless])},
                                                      {"liveDailyReward", int(pays_[kSurvival])}});
    }

    void showTier(ListCell& cell, int mode, const Tier& tier) {
        cell.setText("title", kModes[mode].reach + std::to_string(tier.num));
        cell.setPicture("back", tier.pays() ? "totalLenWJ/cellng2.png" : "totalLenWJ/cellng1.png");
        cell.setVisible("glow", tier.pays());
        auto tape = cell.node<Bar>("tape");
        tape->setPercent(tier.reached ? 100 : today_[mode].number() / double(std::max<int64_t>(1, tier.num)) * 100);
        cell.node("tape/end")->setX(tape->width() * tape->percent() / 100);
        cell.setVisible("tape/end", !tier.reached && tape->percent() > 0);
        showGoods(ByName(cell.node("plain")), tier.plain);
        showGoods(ByName(cell.node("forAd")), tier.forAd);
        cell.setPicture("plain", tier.pays() ? "totalLenWJ/strip_gold.png" : "totalLenWJ/strip_violet.png");
        cell.setPicture("forAd", tier.pays() ? "totalLenWJ/strip_green.png" : "totalLenWJ/strip_violet.png");
        cell.setVisible("plain/taken", tier.plainTaken);
        cell.setVisible("forAd/taken", tier.adTaken && PM.advOpen);

        cell.setVisible("btn_claim", tier.paysPlain());
        cell.node("btn_claim")->setX(tier.paysForAd() ? kBesideAdvert : kAlone);
        cell.setVisible("btn_ad", tier.paysForAd());
        cell.setVisible("btn_go", !tier.reached);
        cell.setVisible("done", tier.reached && !tier.pays());
        AM::checkAdState(cell.node("btn_ad/line/icon"), [](Node* icon) { icon->setScale(kVipMark); });
        cell.onTap("btn_go", [this, mode, tier] {
            tapped(mode, tier, go);
            kModes[mode].play();
        });
        cell.onTap("btn_claim", [this, &cell, mode, tier] { claim(cell, mode, tier, false); });
        cell.onTap("btn_ad", [this, &cell, mode, tier] { claim(cell, mode, tier, true); });
    }

    // --- The claims. None of the tab's rows can be tapped until one has ended.

    void claim(const ListCell& cell, int mode, const Tier& tier, bool withAd) {
        tapped(mode, tier, withAd ? advertAsked : claimed);
        auto award = [mode](Json won) { return mode == kEndless ? won.set("gold", won["nggold"]) : won; };
        auto shown = [this, mode, num = tier.num, withAd] {
            markTaken(mode, num, withAd);
            request(mode);
        };
        AM::claimAward(
            cell.node(withAd ? "btn_ad" : "btn_claim"), kModes[mode].rewardLink,
            {{"type", int(withAd)}, {"num", tier.num}},
            {.shown = shown,
             .afresh = [this, mode] { request(mode); },
             .lookedAt = [this] { springUp(); },
             .award = award,
             .others = node(kModes[mode].page + "list"),
             .ad = withAd ? kModes[mode].ad : "",
             .watched = [this, mode, tier] { tapped(mode, tier, PD::user.isVip ? advertSpared : advertWatched); }});
    }

    void springUp() {
        const std::string chest = "totalLenWJ/chest.csb";
        auto sway = [this, chest] { AM::playAction(node("chest"), chest, {.loop = true, .actionName = "sway"}); };
        AM::playAction(node("chest"), chest, {.actionName = "spring", .autoRemove = false, .func = sway});
    }

    // Until the new list is there, nobody claims it again.
    void markTaken(int mode, int64_t num, bool withAd) {
        for (Tier& tier : tiers_[mode].records()) {
            if (tier.num == num) (withAd ? tier.adTaken : tier.plainTaken) = true;
        }
        tiers_[mode].refresh();
    }

    bool hints_[2];   // the hall knows of something to claim
    bool pays_[2]{};  // as last listed
    Json today_[2];   // the totals
    int asked_[2]{}, mode_ = 0;
    TabRow tabs_;
    ListOf<Tier> tiers_[2];
};

Panels::Entry entry("LenRewardPanel", [](const Json& para) { return make<LenRewardPanel>(para); });
}  // namespace
