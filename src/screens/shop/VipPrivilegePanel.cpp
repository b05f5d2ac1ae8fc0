// Shows the VIP levels, which depend on all the money that the player has paid: the progress to the next level, and the
// privileges and the two gifts of each level. One gift is daily, the other can be claimed once. The data are in
// PD::VIPConfigInfo.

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
#include "src/player/Given.h"
#include "src/player/User.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kPage = 1601402, kLevelsInView = 12, kFlagPictures = 7;
constexpr double kLevelWidth = 95.5, kGiftGap = 6, kTapGapSeconds = 0.5, kLevelTapGapSeconds = 0.2;
enum ClickCode { shopTapped = 1, leftTapped, rightTapped };
constexpr Vec2 kCrownPosition{164, 410};  // on the head of the snake king
constexpr double kHopOffSeconds = 0.4, kDropOnSeconds = 0.7, kDropHeight = 260;

// `statusField` names the array in PD::VIPConfigInfo with this gift's status for the levels, and
// `link` is the request that claims it. `nodeName` is the varying part of node names: "mr" leads
// to "scroll_mr", "Button_mrLingqu" and "Button_mrhave". `clickCode` plus the level is the tracked
// number, so a claim at level 3 is 103 for the first gift and 203 for the second.
struct Gift {
    // The loaded data hold these as plain numbers, from 0 for claimable to 2 for unmet, and are
    // compared with them directly. So the order must not change.
    enum Status { claimable, claimed, unmet };
    const char *statusField, *link, *nodeName;
    int clickCode;
};
constexpr Gift kGifts[] = {{"dailyRewardLvs", "vvipDailyreward", "mr", 100},
                           {"lvRewardStatus", "vvipLvreward", "lev", 200}};

struct Level {
    explicit Level(const Json& row) : lv(int(row["lv"].integer())), amount(row["amount"].number()) {
        for (const Json& text : row["desc"]) desc.push_back(text.text());
        for (const Json& item : row["dailyReward"]) gifts[0].push_back({item["id"].integer(), item["num"]});
        for (const Json& item : row["lvReward"]) gifts[1].push_back({item["id"].integer(), item["num"]});
    }
    int lv;
    double amount;
    std::vector<std::string> desc;
    std::vector<AM::RewardItem> gifts[2];  // in the order of kGifts
};

// Searches the rows by level, not by index. A level without a row counts as unmet, so its gift has
// a visible but disabled button and no red dot.
int64_t statusOf(const Gift& gift, int lv) {
    for (const Json& row : PD::VIPConfigInfo[gift.statusField]) {
        if (row["lv"].integer() == lv) return row["status"].integer();
    }
    return Gift::unmet;
}

// Also tells the hall whether another gift can be claimed.
void markClaimed(const Gift& gift, int lv) {
    Json& info = PD::VIPConfigInfo;
    bool hasClaimable = false;
    for (const Gift& each : kGifts) {
        Json& statuses = info.ensure(each.statusField);
        for (int i = 0; i < int(statuses.size()); ++i) {
            // The gift is recognised by its address, so callers must pass an element of kGifts,
            // not a copy. A copy would match nothing, and no status would change.
            if (&each == &gift && statuses[i]["lv"].integer() == lv) statuses.item(i).set("status", Gift::claimed);
            // Reads the status after the change above, so the gift just claimed no longer counts.
            hasClaimable |= statuses[i]["status"].integer() == Gift::claimable;
        }
    }
    info.set("tips", hasClaimable);
    // The empty value matters: this panel listens to the same event, but rebuilds itself only for
    // "pay".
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
        // The groups stay hidden until the first reply, so that the placeholders of the layout
        // aren't seen. `request` shows them again, even when the reply is a failure.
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
            // After a payment, the data are shown again without a new request, and the choice
            // returns to the player's own level. Before the first reply there is nothing to show.
            if (event.value.text() == "pay" && PD::VIPConfigInfo.size() > 0) showAll();
        });
        // Passes the current index, so that a reload keeps the level that the player is looking
        // at. The first request passes none and so leads to the player's own level.
        onOutdated([this] { request(chosen_); });
        request();
    }

private:
    static void trackClick(int what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(what)); }
    void showGroups(bool visible) {
        for (const char* group : {"Node_top", "Node_mid", "Node_bottom1", "Node_bottom2"}) setVisible(group, visible);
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
            const std::string nodeName = kGifts[i].nodeName;
            gifts_[i].build(
                {.host = node("scroll_" + nodeName), .isVertical = false, .gap = {kGiftGap, 0}, .muted = true},
                [this](ListCell& cell, const AM::RewardItem& item) {
                    AM::showItem(cell.node("Image_iconBase"), item.id, item.num, this);
                });
            onTap(
                "Button_" + nodeName + "Lingqu", [this, i] { claim(i); }, kTapGapSeconds);
        }
    }

    void request(std::optional<int> chosen = {}) {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("vvipInfo", {}, ifValid(this, [this, chosen](const Reply& reply) {
                                    showGroups(true);
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    // The data must be stored before the event, because listeners
                                    // may read them at once. After a failed reply, the previous
                                    // data and lists stay as they are.
                                    PD::VIPConfigInfo = PD::given::object(reply.data());
                                    Events::dispatch(TM::UPDATE_VIP_PRIVILEGE, "");
                                    showAll(chosen);
                                }));
        });
    }

    // Chooses the level at index `chosen`, by default the player's own.
    void showAll(std::optional<int> chosen = {}) {
        std::vector<Level> levels;
        for (const Json& row : PD::VIPConfigInfo["config"]) levels.emplace_back(row);
        if (levels.empty()) return;
        const auto own = std::ranges::find(levels, PD::getVIPLevel(), &Level::lv);
        // -1 means that no row has the player's level. `showProgress` then counts from 0 towards
        // the first row, and the first level is chosen.
        const int ownIndex = own == levels.end() ? -1 : int(own - levels.begin());
        showProgress(levels, ownIndex);
        // The order counts here: `showProgress` still needs `levels`, which is moved away in this
        // line, and `choose` reads the records that this line stores.
        levels_.show(std::move(levels));
        choose(chosen.value_or(std::max(ownIndex, 0)));
        // Aims one level further than the chosen one, so that the next goal is in view too. At the
        // last level there is no further one, hence the limit.
        scrollTo(std::min(chosen_ + 1, int(levels_.records().size()) - 1));
    }

    // --- The player's own level, at the top

    void showProgress(const std::vector<Level>& levels, int ownIndex) {
        const int level = PD::getVIPLevel();
        const bool highest = PD::VIPConfigInfo["isMaxLv"].flag();
        const double paidMoney = PD::VIPConfigInfo["amount"].number();
        // With `ownIndex` -1 this is the first row. At the last row it is that row itself, so
        // there is a valid reference even when no higher level exists.
        const Level& next = levels[size_t(std::min(ownIndex + 1, int(levels.size()) - 1))];
        const double from = ownIndex < 0 ? 0 : levels[size_t(ownIndex)].amount;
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
        // The bar covers only the stretch between two levels. If the own level starts at 100, the
        // next one at 300, and 150 have been paid, it shows 50 out of 200. At the last row both
        // ends would be equal and the stretch 0, so the highest level gets a full bar directly.
        node<Bar>("bar")->setPercent(highest ? 100 : AM::percent(paidMoney - from, next.amount - from));
        for (const std::string tip : {"Node_bartip1/", "Node_bartip2/"}) {
            setText(tip + "moneyCount", Json(next.amount - paidMoney).text() + LG::vipPrivilege::yuan + ",");
            setText(tip + "vipLevel", "VIP" + std::to_string(next.lv));
        }
    }

    // While the shop covers the crown, waits until the shop has closed, so that the player sees the new one.
    void wearCrown(int level) {
        Node* shop = child("ShopPanel");
        // The first crown, while `crownLevel_` is still -1, doesn't wait for the shop.
        if (shop && crownLevel_ >= 0) {
            // Reads the level again when the shop has closed, because it may have risen further
            // meanwhile. Several payments can leave several of these calls waiting. The first one
            // changes the crown, and the others find the same level and return.
            auto putOn = [this] { wearCrown(PD::getVIPLevel()); };
            return shop->whenExited(ifValid(this, [this, putOn] { after(0, putOn); }));
        }
        if (level == crownLevel_) return;
        // The new level is noted before the animation starts, so a repeated call with the same
        // level doesn't start it again.
        const int before = std::exchange(crownLevel_, level);
        auto crown = node("crown");
        auto wear = [crown, level] {
            crown->setVisible(level > 0);
            PD::setVIPIcon(crown, level);
        };
        // The animation is for a rise only. The first crown and a lower level appear directly.
        if (before < 0 || level <= before) return wear();
        auto drop = [crown, wear] {
            wear();
            // The old crown has just been faded out and moved by (-70, 90). Without resetting
            // both, the new one would stay invisible and start from the wrong place. It falls from
            // y 670 to y 410.
            crown->setOpacity(255);
            crown->setPosition({kCrownPosition.x, kCrownPosition.y + kDropHeight});
            crown->run(Act::ease(Ease::bounceOut, Act::moveTo(kDropOnSeconds, kCrownPosition)));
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
        // The seven flags repeat: index 0 has flag-1, index 6 has flag-7, and index 7 has flag-1
        // again.
        cell.setPicture("nor", "viplevels/flag-" + std::to_string(cell.idx % kFlagPictures + 1));
        for (const char* label : {"nor/level", "sel/level"}) cell.setText(label, "VIP" + std::to_string(level.lv));
        cell.setVisible("arrow", size_t(cell.idx) + 1 < levels_.records().size());
        cell.setVisible("red", std::ranges::any_of(kGifts, [&](const Gift& gift) {
                            return statusOf(gift, level.lv) == Gift::claimable;
                        }));
    }

    void browse(int step, int clickCode) {
        trackClick(clickCode);
        const int count = int(levels_.records().size());
        if (count == 0) return;
        // Goes round at both ends. Adding `count` keeps the left side of % from being negative:
        // with 10 levels, a step back from 0 gives (0 - 1 + 10) % 10 = 9, and a step on from 9
        // gives 0.
        choose((chosen_ + step + count) % count);
        scrollTo(chosen_);
    }
    // Scrolls until the level is the last one in view. The first levels are in view anyway.
    void scrollTo(int index) {
        // For index 14, 14 + 1 - 12 = 3 levels have to leave the view on the left, which is an
        // offset of -286.5. Up to index 11 it is 0.
        levels_.list()->table().setOffset({-kLevelWidth * std::max(0, index + 1 - kLevelsInView), 0});
    }

    void choose(int index) {
        if (size_t(index) >= levels_.records().size()) return;  // the reply may contain no levels
        chosen_ = index;
        // `showLevel` compares the cells with `chosen_`, so the refresh must follow the
        // assignment. It also renews the red dots, which is why `claim` calls `choose` with the
        // unchanged index afterwards.
        levels_.refresh();
        const Level& level = levels_.records()[size_t(index)];
        const std::string name = "VIP" + std::to_string(level.lv);
        setText("tq_level", name);
        setText("mr_title", name + LG::vipPrivilege::dailyGift);
        setText("lev_title", name + LG::vipPrivilege::levelGift);
        lines_.show(level.desc);
        for (int i : {0, 1}) {
            gifts_[i].show(level.gifts[i]);
            showStatus(kGifts[i], level.lv);
        }
    }

    // In "无尽模式长度加成[5%]", the text in brackets has a label of its own.
    static void showLine(ListCell& cell, const std::string& text) {
        // In "Speed[5%]", `open` is 5 and `end` is 8, so the labels get "Speed" and the 2
        // characters from position 6, "5%". Without brackets, `open` is npos, the first label gets
        // the whole text and the second is emptied, which matters if the cell showed another line
        // before.
        const size_t open = text.find('['), end = open == std::string::npos ? open : text.find(']', open);
        cell.setText("Text_mes", text.substr(0, open));
        cell.setText("Text_mes2", end == std::string::npos ? "" : text.substr(open + 1, end - open - 1));
    }

    void showStatus(const Gift& gift, int lv) {
        const int64_t status = statusOf(gift, lv);
        const std::string button = std::string("Button_") + gift.nodeName;
        setVisible(button + "Lingqu", status != Gift::claimed);
        setVisible(button + "have", status == Gift::claimed);
        // An unmet gift keeps its claim button, but disabled. Only a claimed one has it replaced
        // by the other node.
        node(button + "Lingqu")->setEnabled(status == Gift::claimable);
    }

    void claim(int index) {
        if (size_t(chosen_) >= levels_.records().size()) return;
        const Gift& gift = kGifts[index];
        // The level is copied now, because the player may choose another one before the reply
        // arrives. `markClaimed` must still change the level that was claimed.
        const int lv = levels_.records()[size_t(chosen_)].lv;
        trackClick(gift.clickCode + lv);
        AM::claimAward(node(std::string("Button_") + gift.nodeName + "Lingqu"), gift.link, {{"lv", lv}},
                       {.onGranted = [&gift, lv](const Json&) { markClaimed(gift, lv); },
                        .onSuccess = [this] { choose(chosen_); },
                        .reload = [this] { request(chosen_); }});
    }

    ListOf<Level> levels_;
    ListOf<std::string> lines_;
    ListOf<AM::RewardItem> gifts_[2];
    int chosen_ = 0;
    int crownLevel_ = -1;  // VIP level of the crown that is shown; -1 before the first one
};

Panels::Entry entry("VipPrivilegePanel", [](const Json&) { return make<VipPrivilegePanel>(); });
}  // namespace
