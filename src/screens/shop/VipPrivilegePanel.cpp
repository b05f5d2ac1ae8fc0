// The VIP levels, which follow all that was ever recharged: how far the next one is, what each brings, and its two
// gifts, one a day and one for good. PD::VIPConfigInfo holds them.

#include <algorithm>
#include <optional>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Vip.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kPage = 1601402, kInView = 12, kFlags = 7;
constexpr double kLevel = 95.5, kGoodsGap = 6, kTapGapSeconds = 0.5, kLevelTapGapSeconds = 0.2;
enum ClickCode { shopTapped = 1, leftTapped, rightTapped };
constexpr Vec2 kCrown{164, 410};  // on the snake king's head
constexpr double kHopOffSeconds = 0.4, kDropOnSeconds = 0.7, kAbove = 260;

struct Gift {
    enum Status { claimable, claimed, unmet };
    const char *statuses, *link, *node;
    int clickCode;
};
constexpr Gift kGifts[] = {{"dailyRewardLvs", "vvipDailyreward", "mr", 100},
                           {"lvRewardStatus", "vvipLvreward", "lev", 200}};

struct Level {
    explicit Level(const Json& row) : lv(int(row["lv"].integer())), amount(row["amount"].number()) {
        for (const Json& text : row["desc"]) desc.push_back(text.text());
        for (const Json& item : row["dailyReward"]) goods[0].push_back({item["id"].integer(), item["num"]});
        for (const Json& item : row["lvReward"]) goods[1].push_back({item["id"].integer(), item["num"]});
    }
    int lv;
    double amount;
    std::vector<std::string> desc;
    std::vector<AM::RewardItem> goods[2];  // as kGifts
};

int64_t statusOf(const Gift& gift, int lv) {
    for (const Json& one : PD::VIPConfigInfo[gift.statuses]) {
        if (one["lv"].integer() == lv) return one["status"].integer();
    }
    return Gift::unmet;
}

// The hall's button tells whether another gift waits.
void markClaimed(const Gift& gift, int lv) {
    Json& info = PD::VIPConfigInfo;
    bool more = false;
    for (const Gift& each : kGifts) {
        Json& statuses = info.ensure(each.statuses);
        for (int i = 0; i < int(statuses.size()); ++i) {
            if (&each == &gift && statuses[i]["lv"].integer() == lv) statuses.item(i).set("status", Gift::claimed);
            more |= statuses[i]["status"].integer() == Gift::claimable;
        }
    }
    info.set("tips", more);
    Events::dispatch(TM::UPDATE_VIP_PRIVILEGE, "");
}

class VipPrivilegePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("vipPrivilege/vipPrivilege.csb");
        AM::nodeAction(node("bg"));
        AM::addSpine(node("title"), "spine/vipPrivilege/vip_tequan");
        buildLists();
        showGroups(false);
        onTap("close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        onTap(
            "Button_gotoGet",
            [this] {
                trackClick(shopTapped);
                if (Ref<BaseGame> shop = Panels::create("ShopPanel")) addChild(shop);
            },
            kTapGapSeconds);
        onTap(
            "Button_left", [this] { browse(-1, leftTapped); }, kLevelTapGapSeconds);
        onTap(
            "Button_right", [this] { browse(1, rightTapped); }, kLevelTapGapSeconds);
        listen(TM::UPDATE_VIP_PRIVILEGE, [this](const Event& event) {
            if (event.value.text() == "pay" && PD::VIPConfigInfo.size() > 0) showAll();
        });
        onOutdated([this] { request(chosen_); });
        request();
    }

private:
    static void trackClick(int what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(what)); }
    void showGroups(bool on) {
        for (const char* group : {"Node_top", "Node_mid", "Node_bottom1", "Node_bottom2"}) setVisible(group, on);
    }

    void buildLists() {
        levels_.build({.host = node("scroll_vipLev"), .isVertical = false},
                      [this](ListCell& cell, const Level& level) { showLevel(cell, level); });
        levels_.onClick([this](const Level&, int index) {
            if (AM::getButtonState(kLevelTapGapSeconds) && index != chosen_) choose(index);
        });
        lines_.build({.host = node("scroll_tq"), .muted = true},
                     [](ListCell& cell, const std::string& text) { showLine(cell, text); });
        for (int i : {0, 1}) {
            const std::string name = kGifts[i].node;
            goods_[i].build({.host = node("scroll_" + name), .isVertical = false, .gap = {kGoodsGap, 0}, .muted = true},
                            [this](ListCell& cell, const AM::RewardItem& goods) {
                                AM::showItem(cell.node("Image_iconBase"), goods.id, goods.num, this);
                            });
            onTap(
                "Button_" + name + "Lingqu", [this, i] { claim(i); }, kTapGapSeconds);
        }
    }

    void request(std::optional<int> chosen = {}) {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("vvipInfo", {}, ifValid(this, [this, chosen](const Reply& reply) {
                                    showGroups(true);
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    PD::VIPConfigInfo = reply.data();
                                    Events::dispatch(TM::UPDATE_VIP_PRIVILEGE, "");
                                    showAll(chosen);
                                }));
        });
    }

    // Of the levels the player's own is chosen, unless another one is looked at.
    void showAll(std::optional<int> chosen = {}) {
        std::vector<Level> levels;
        for (const Json& row : PD::VIPConfigInfo["config"]) levels.emplace_back(row);
        if (levels.empty()) return;
        const auto own = std::ranges::find(levels, PD::getVIPLevel(), &Level::lv);
        const int at = own == levels.end() ? -1 : int(own - levels.begin());
        showProgress(levels, at);
        levels_.show(std::move(levels));
        choose(chosen.value_or(std::max(at, 0)));
        scrollTo(std::min(chosen_ + 1, int(levels_.records().size()) - 1));
    }

    // --- At the top: the player's own level

    void showProgress(const std::vector<Level>& levels, int at) {
        const int level = PD::getVIPLevel();
        const bool highest = PD::VIPConfigInfo["isMaxLv"].flag();
        const double paid = PD::VIPConfigInfo["amount"].number();
        const Level& next = levels[size_t(std::min(at + 1, int(levels.size()) - 1))];
        const double from = at < 0 ? 0 : levels[size_t(at)].amount;
        setVisible("Image_noVip", level <= 0);
        setVisible("icon_cur", level > 0);
        setVisible("Image_maxVip", highest);
        setVisible("icon_next", !highest);
        PD::setVIPIcon(node("icon_cur"), level);
        PD::setVIPIcon(node("icon_next"), next.lv);
        wearCrown(level);
        setVisible("Node_bartip1", level > 0 && !highest);
        setVisible("Node_bartip2", level <= 0);
        setVisible("Node_bartip3", highest);
        node<Bar>("bar")->setPercent(highest ? 100 : AM::percent(paid - from, next.amount - from));
        for (const std::string tip : {"Node_bartip1/", "Node_bartip2/"}) {
            setText(tip + "moneyCount", Json(next.amount - paid).text() + LG::vipPrivilege::yuan + ",");
            setText(tip + "vipLevel", "VIP" + std::to_string(next.lv));
        }
    }

    // A new one is put on where the player sees it: when the shop has closed.
    void wearCrown(int level) {
        Node* shop = child("ShopPanel");
        if (shop && crownLevel_ >= 0) {
            auto putOn = [this] { wearCrown(PD::getVIPLevel()); };
            return shop->whenExited(ifValid(this, [this, putOn] { after(0, putOn); }));
        }
        if (level == crownLevel_) return;
        const int before = std::exchange(crownLevel_, level);
        auto crown = node("crown");
        auto wear = [crown, level] {
            crown->setVisible(level > 0);
            PD::setVIPIcon(crown, level);
        };
        if (before < 0 || level <= before) return wear();
        auto drop = [crown, wear] {
            wear();
            crown->setOpacity(255);
            crown->setPosition({kCrown.x, kCrown.y + kAbove});
            crown->run(Act::ease(Ease::bounceOut, Act::moveTo(kDropOnSeconds, kCrown)));
        };
        crown->stopActions();
        crown->run(Act::sequence(
            {Act::together({Act::moveBy(kHopOffSeconds, {-70, 90}), Act::fadeOut(kHopOffSeconds)}), Act::call(drop)}));
    }

    // --- The levels

    void showLevel(ListCell& cell, const Level& level) {
        const bool chosen = cell.idx == chosen_;
        cell.setVisible("nor", !chosen);
        cell.setVisible("sel", chosen);
        cell.setPicture("nor", "viplevels/flag-" + std::to_string(cell.idx % kFlags + 1));
        for (const char* look : {"nor/level", "sel/level"}) cell.setText(look, "VIP" + std::to_string(level.lv));
        cell.setVisible("arrow", size_t(cell.idx) + 1 < levels_.records().size());
        cell.setVisible("red", std::ranges::any_of(kGifts, [&](const Gift& gift) {
                            return statusOf(gift, level.lv) == Gift::claimable;
                        }));
    }

    void browse(int by, int what) {
        trackClick(what);
        const int count = int(levels_.records().size());
        if (count == 0) return;
        choose((chosen_ + by + count) % count);
        scrollTo(chosen_);
    }
    // The last one in view, once it is beyond the first that fit.
    void scrollTo(int index) { levels_.list()->table().setOffset({-kLevel * std::max(0, index + 1 - kInView), 0}); }

    void choose(int index) {
        if (size_t(index) >= levels_.records().size()) return;  // a reply may bring none
        chosen_ = index;
        levels_.refresh();
        const Level& level = levels_.records()[size_t(index)];
        const std::string name = "VIP" + std::to_string(level.lv);
        setText("tq_level", name);
        setText("mr_title", name + LG::vipPrivilege::dailyGift);
        setText("lev_title", name + LG::vipPrivilege::levelGift);
        lines_.show(level.desc);
        for (int i : {0, 1}) {
            goods_[i].show(level.goods[i]);
            showStatus(kGifts[i], level.lv);
        }
    }

    // "无尽模式长度加成[5%]": what stands in brackets is set off.
    static void showLine(ListCell& cell, const std::string& text) {
        const size_t open = text.find('['), end = open == std::string::npos ? open : text.find(']', open);
        cell.setText("Text_mes", text.substr(0, open));
        cell.setText("Text_mes2", end == std::string::npos ? "" : text.substr(open + 1, end - open - 1));
    }

    void showStatus(const Gift& gift, int lv) {
        const int64_t status = statusOf(gift, lv);
        const std::string button = std::string("Button_") + gift.node;
        setVisible(button + "Lingqu", status != Gift::claimed);
        setVisible(button + "have", status == Gift::claimed);
        node(button + "Lingqu")->setEnabled(status == Gift::claimable);
    }

    void claim(int which) {
        if (size_t(chosen_) >= levels_.records().size()) return;
        const Gift& gift = kGifts[which];
        const int lv = levels_.records()[size_t(chosen_)].lv;
        trackClick(gift.clickCode + lv);
        AM::claimAward(node(std::string("Button_") + gift.node + "Lingqu"), gift.link, {{"lv", lv}},
                       {.onGranted = [&gift, lv](const Json&) { markClaimed(gift, lv); },
                        .onSuccess = [this] { choose(chosen_); },
                        .reload = [this] { request(chosen_); }});
    }

    ListOf<Level> levels_;
    ListOf<std::string> lines_;
    ListOf<AM::RewardItem> goods_[2];
    int chosen_ = 0;
    int crownLevel_ = -1;  // whose crown is on; none yet
};

Panels::Entry entry("VipPrivilegePanel", [](const Json&) { return make<VipPrivilegePanel>(); });
}  // namespace
