// What the dress levels bring, and claiming it.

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
constexpr int kPage = 1200906;
constexpr double kItemScale = 0.86, kFirstItemX = 220, kItemStep = 180, kItemY = 54;

struct LevelReward {
    explicit LevelReward(const Json& row)
        : level(row["lv"].integer()), state(int(row["state"].integer())), goods(AM::rewardItems(row)) {}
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
                       [this](ListCell& cell, const LevelReward& one) { fill(cell, one); });
        listen(TM::UPDATE_FASHION_MAIN, [this](const Event& event) {
            if (!event.value.isObject()) return;  // the activity centre's
            data_ = event.value;
            show({});
        });
        show(true);
    }

private:
    void show(std::optional<bool> first) {
        const Fashion::Level level(data_);
        setPicture("badge", Fashion::badge(level.level, "_2"));
        setText("level", std::to_string(level.level) + "级");
        setText("progress/text", level.progress());
        node<Bar>("progress/bar")->setPercent(level.percent());
        setText("hint", level.hint());
        std::vector<LevelReward> all;
        for (const Json& row : data_["rewardList"]) all.emplace_back(row);
        // It opens at what can be claimed, else at what comes next.
        auto next = std::ranges::find(all, Fashion::ready, &LevelReward::state);
        if (next == all.end()) next = std::ranges::find(all, Fashion::unmet, &LevelReward::state);
        const int place = next == all.end() ? 0 : int(next - all.begin());
        rewards_.show(std::move(all), first ? UpdatePara{.jumpTo = place} : UpdatePara{});
    }

    void fill(ListCell& cell, const LevelReward& one) {
        cell.setText("title", std::to_string(one.level) + LG::gradeReward);
        auto goods = cell.node("goods");
        goods->removeChildren();
        for (size_t i = 0; i < one.goods.size(); ++i) {
            Ref<Node> view = Layouts::load("common/goods.csb");
            if (!view) break;
            view->setScale(kItemScale);
            view->setPosition({kFirstItemX + kItemStep * double(i), kItemY});
            AM::showItem(view, one.goods[i].id, one.goods[i].num, this);
            goods->addChild(view);
        }
        for (int state : {int(Fashion::unmet), int(Fashion::ready), int(Fashion::claimed)})
            cell.setVisible("getJLBtn" + std::to_string(state), one.state == state);
        cell.onTap(
            "getJLBtn2",
            [this, level = one.level, button = cell.node("getJLBtn2")] {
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
