// The rewards for dress levels. Each level has a plain reward, and a better one for watching an ad.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/fashion/Fashion.h"
#include "src/screens/fashion/Texts.h"

namespace {
constexpr int kPage = 1600402, kMaxItems = 4;
constexpr double kVipMarkScale = 0.7, kClaimBesideLuxuryX = 856, kClaimAloneX = 982;

// One row of the server's `rewardList`. A flag is true only if the server sent 1, so a missing
// field counts as not reached or not claimed.
struct Level {
    explicit Level(const Json& row)
        : level(row["lv"].integer()),
          reached(row["state"].integer() == 1),
          plainClaimed(row["commonGet"].integer() == 1),
          luxuryClaimed(row["adGet"].integer() == 1),
          plain(AM::rewardItems(row["commonReward"])),
          luxury(AM::rewardItems(row["adReward"])) {}
    bool hasUnclaimedReward() const { return reached && (!plainClaimed || !luxuryClaimed); }
    int64_t level;
    bool reached, plainClaimed, luxuryClaimed;
    std::vector<AM::RewardItem> plain, luxury;
};

// Fills the cells item_1 to item_4. With two goods, the third and fourth cells are hidden; goods
// after the fourth aren't shown.
void showStrip(const ByName& strip, const std::vector<AM::RewardItem>& goods) {
    for (size_t i = 0; i < kMaxItems; ++i) {
        auto cell = strip.node("item_" + std::to_string(i + 1));
        cell->setVisible(i < goods.size());
        if (i < goods.size()) AM::setItemDataSimple(cell, goods[i].id, goods[i].num);
    }
}

// Data take one path to the screen: a reply goes into cachedData(), UPDATE_FASHION_MAIN is sent,
// and the listener redraws the page from the cache. The cache outlives the page, so a page that is
// created again can show its data without a request.
class DressAwardPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDHDZXHHLQ);
        load("actCenter/dressAward.csb");
        AM::fitBg(node("room"));
        AM::setPos(node("corner"), {1, 1});
        setPicture("snake", "skin_head_" + std::to_string(PD::user.skinID) + ".png");
        AM::addSpine(node("glints"), "spine/actCenter/zhongxin_zhuangbanzhi",
                     {.playName = "animation1", .pos = Vec2{}});
        onTap(
            "wenhao", [this] { Fashion::showRules(popups()); }, 0.5);
        levels_.build(
            {.host = extendToBottom("list"), .layout = "actCenter/dressAwardRow.csb", .endPadding = 12, .muted = true},
            [this](ListCell& cell, const Level& level) { fill(cell, level); });
        setVisible("header", false);
        // Must come before the first request, because request() itself draws nothing and relies on
        // this event.
        listen(TM::UPDATE_FASHION_MAIN, [this] { showCachedData(); });
        if (!showCachedData()) after(0, [this] { request(); });
    }
    void onExit() override { Pictures::unload("closet/room"); }
    bool isBlank() override { return cachedData().empty(); }
    void reload() override { request(); }

private:
    // If the request fails, a page with data stays as it is. There is no toast.
    void request() {
        Machine::requestMsg("fashionMain", {{"twice", 1}},
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        // The data are stored first, because isBlank() and the
                                        // listener both read cachedData(). After a failure the
                                        // cache is untouched, so the reload button appears only if
                                        // nothing was ever loaded.
                                        if (reply.ok()) cachedData() = reply.data();
                                        showReloadButton(isBlank());
                                        if (reply.ok()) Events::dispatch(TM::UPDATE_FASHION_MAIN, "");
                                    }),
                            {.withAnimi = false});
    }

    bool showCachedData() {
        // Tells whether there was something to show; onEnter sends a request if there wasn't.
        const bool isLoaded = cachedData().isObject() && !cachedData().empty();
        if (isLoaded) show(cachedData());
        return isLoaded;
    }

    void show(const Json& data) {
        const Fashion::Level ownLevel(data);
        setVisible("header", true);
        setPicture("badge", Fashion::badge(ownLevel.level, "_2"));
        setText("level", std::to_string(ownLevel.level) + "级");
        // At the top level there is no next one to progress towards, so the bar is empty and its
        // text is hidden.
        node<Bar>("progress/bar")->setPercent(ownLevel.top ? 0 : ownLevel.percent());
        setVisible("progress/text", !ownLevel.top);
        setText("progress/text", ownLevel.progress());
        setText("hint", ownLevel.hint());
        std::vector<Level> levels;
        for (const Json& row : data["rewardList"]) levels.emplace_back(row);
        showDot(std::ranges::any_of(levels, &Level::hasUnclaimedReward));
        // The list opens at the first reward to claim, or else at the first level that isn't reached yet.
        auto firstShown = std::ranges::find_if(levels, &Level::hasUnclaimedReward);
        // If levels 1 and 2 are fully claimed and level 3 has a reward left, the index is 2. If
        // each level is reached and claimed, both searches fail and the list starts at 0.
        if (firstShown == levels.end()) firstShown = std::ranges::find(levels, false, &Level::reached);
        const int index = firstShown == levels.end() ? 0 : int(firstShown - levels.begin());
        // Only the first show passes a position. Later updates, such as the one after a claim,
        // pass none, so the player isn't sent to another row. `levels` is moved from here on, so
        // the index is worked out before.
        levels_.show(std::move(levels), isFirstShow_ ? UpdatePara{.jumpTo = index} : UpdatePara{});
        isFirstShow_ = false;
    }

    void fill(ListCell& cell, const Level& level) {
        cell.setText("title", std::to_string(level.level) + LG::gradeReward);
        showStrip(ByName(cell.node("Image_normal")), level.plain);
        showStrip(ByName(cell.node("Image_double")), level.luxury);
        cell.setVisible("lq_btn", level.reached && !level.plainClaimed);
        cell.setVisible("hh_btn", level.reached && !level.luxuryClaimed);
        // The plain button stands left of the luxury one. Once the luxury reward is claimed, that
        // button is hidden and the plain one moves from 856 to 982.
        cell.node("lq_btn")->setX(level.luxuryClaimed ? kClaimAloneX : kClaimBesideLuxuryX);
        cell.setVisible("wdc_btn", !level.reached);
        // `reached` must be tested too, because hasUnclaimedReward() is also false for a level
        // that isn't reached.
        cell.setVisible("ylq_btn", level.reached && !level.hasUnclaimedReward());
        AM::checkAdState(cell.node("hh_btn/icon"), [](Node* icon) { icon->setScale(kVipMarkScale); });
        // The handlers hold a copy of the level, because show() replaces the list's data with each
        // update.
        cell.onTap(
            "lq_btn", [this, &cell, level] { claimReward(cell.node("lq_btn"), level, false); }, 0.5);
        cell.onTap(
            "hh_btn", [this, &cell, level] { claimReward(cell.node("hh_btn"), level, true); }, 0.5);
    }

    // The click is reported as 1 or 2 for plain or luxury, followed by the level: the luxury
    // reward of level 15 gives "215". The plain claim has an empty ad placement. The reload
    // fetches the claimed flags again, and its event redraws the rows.
    void claimReward(Node* button, const Level& level, bool luxury) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, (luxury ? "2" : "1") + std::to_string(level.level));
        claim(button, "dress_up_reward", {{"lv", level.level}, {"type", int(luxury)}},
              {.reload = [this] { request(); },
               .alsoDisabled = node("list"),
               .adPlacement = luxury ? TM::AD_VIDHDZXHHLQ : ""});
    }

    ListOf<Level> levels_;
    bool isFirstShow_ = true;
};

Panels::Entry entry("DressAwardPanel", [](const Json& para) { return make<DressAwardPanel>(para); });
}  // namespace
