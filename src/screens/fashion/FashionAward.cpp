// Lists the rewards for the dress levels and claims them.

#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/fashion/Fashion.h"
#include "src/screens/fashion/Texts.h"

namespace {
// Draws the dress levels' rewards from the reply that the opener hands over; it never requests
// that reply itself. A successful claim has UPDATE_REQ_FASHION sent as its reload, the main dress
// page answers that by asking the server again, and its UPDATE_FASHION_MAIN brings the new reply
// here, where it replaces data_ and the list is drawn anew. So the claimed state comes from the
// server and is not set locally after a tap.
constexpr int kPage = 1200906;
constexpr double kItemScale = 0.86, kFirstItemX = 220, kItemStep = 180, kItemY = 54;

struct LevelReward {
    explicit LevelReward(const Json& row)
        : level(row["lv"].integer()), state(int(row["state"].integer())), goods(AM::rewardItems(row)) {}
    // Sent back as "lv" to say which reward is claimed.
    int64_t level;
    int state;
    std::vector<AM::RewardItem> goods;
};

class FashionAward : public BaseGame {
public:
    explicit FashionAward(Json data) : data_(std::move(data)) {}
    void onEnter() override {
        load("fashion/csd/zbAward.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        onTap(
            "wenhao",
            [this] {
                Machine::trackPage(kPage, GPD::TYPE_CLICK, "999");
                Fashion::showRules(this);
            },
            0.5);
        rewards_.build({.host = node("list"), .layout = "fashion/csd/zbAwardCell.csb", .muted = true},
                       [this](ListCell& cell, const LevelReward& reward) { fill(cell, reward); });
        listen(TM::UPDATE_FASHION_MAIN, [this](const Event& event) {
            if (!event.value.isObject()) return;  // sent by the activity centre, without data
            data_ = event.value;
            show(false);
        });
        show(true);
    }

private:
    // Rebuilds the texts and the list from data_. Only the call from onEnter() asks for a jump; an
    // update after a claim passes no target.
    void show(bool jumpToNext) {
        const Fashion::Level level(data_);
        setPicture("badge", Fashion::badge(level.level, "_2"));
        setText("level", std::to_string(level.level) + "级");
        setText("progress/text", level.progress());
        node<Bar>("progress/bar")->setPercent(level.percent());
        setText("hint", level.hint());
        std::vector<LevelReward> levelRewards;
        for (const Json& row : data_["rewardList"]) levelRewards.emplace_back(row);
        // Opens at the first reward to claim, or else at the next one.
        auto firstOpen = std::ranges::find(levelRewards, Fashion::ready, &LevelReward::state);
        if (firstOpen == levelRewards.end())
            firstOpen = std::ranges::find(levelRewards, Fashion::unmet, &LevelReward::state);
        // The index has to be worked out before the next line moves the vector away. States 3, 3,
        // 2, 1 give 2, the reward to claim; 3, 3, 1 also give 2, the next one to reach; with
        // nothing but claimed rewards it is 0.
        const int index = firstOpen == levelRewards.end() ? 0 : int(firstOpen - levelRewards.begin());
        rewards_.show(std::move(levelRewards), jumpToNext ? UpdatePara{.jumpTo = index} : UpdatePara{});
    }

    void fill(ListCell& cell, const LevelReward& reward) {
        cell.setText("title", std::to_string(reward.level) + LG::gradeReward);
        auto items = cell.node("goods");
        // A cell that was filled before still holds its old items, and the new ones would be added
        // on top of them.
        items->removeChildren();
        for (size_t i = 0; i < reward.goods.size(); ++i) {
            Ref<Node> item = Layouts::load("common/goods.csb");
            // The other items use the same layout, so the loop ends here; the buttons below are
            // still set up.
            if (!item) break;
            item->setScale(kItemScale);
            // Items stand in one row from left to right: x is 220, 400, 580 and so on.
            item->setPosition({kFirstItemX + kItemStep * double(i), kItemY});
            AM::showItem(item, reward.goods[i].id, reward.goods[i].num, this);
            items->addChild(item);
        }
        // The button names end in the numbers of Fashion::State, so renumbering that enum would
        // show the wrong button. A state outside 1 to 3 hides the three of them.
        for (int state : {int(Fashion::unmet), int(Fashion::ready), int(Fashion::claimed)})
            cell.setVisible("getJLBtn" + std::to_string(state), reward.state == state);
        cell.onTap(
            "getJLBtn2",
            [this, level = reward.level, button = cell.node("getJLBtn2")] {
                // The level is captured by value, so the handler does not depend on the reward
                // reference.
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(level));
                auto reload = [] { Events::dispatch(TM::UPDATE_REQ_FASHION); };
                AM::claimAward(button, "dress_up_reward", {{"lv", level}}, {.reload = reload});
            },
            0.5);
    }

    Json data_;
    ListOf<LevelReward> rewards_;
};

Panels::Entry entry("FashionAward", [](const Json& data) { return make<FashionAward>(data); });
}  // namespace
