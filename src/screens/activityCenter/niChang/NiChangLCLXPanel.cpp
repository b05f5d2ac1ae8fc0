// The themed skins' event: three ladders of rewards, for what was paid, for diamonds that were spent, and for days.

#include <algorithm>
#include <array>

#include "engine/draw/Pictures.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/niChang/FloatingPrizes.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
constexpr int kLadders = 3, kPages[] = {1602600, 1602601, 1602602};
constexpr const char *kLists[] = {"recharge_list", "consume_list", "ni_activity_sign_list"},
                     *kClaims[] = {"recharge_reward", "consume_reward", "ni_activity_sign_reward"},
                     *kFields[] = {"amount", "amount", "day"};
constexpr double kGoodsStep = 100, kGoodsRest = 4;

struct Step {
    explicit Step(const Json& row) : need(row["need"]), had(row["had"]), state(ClaimState(row["state"].integer())) {
        for (const Json& one : row["reward"]) goods.push_back({one["id"].integer(), one["num"]});
    }
    int place() const { return state == claimable ? 0 : state == unmet ? 1 : 2; }
    Json need, had;
    ClaimState state;
    std::vector<AM::RewardItem> goods;
};

class NiChangLCLXPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/niChang/ladders.csb");
        AM::setPos(node("corner"), {1, 1});
        setText("time", period("-"));
        onTap("corner/btn_rules", [this] { showActivityRules(LG::niChangLCLX::niChangLCLXTip); });
        tabs_.build({.host = *this, .count = kLadders, .tabs = "ladder_", .first = 0}, [this](int i) { choose(i); });
        for (int i = 0; i < kLadders; ++i) tabs_[i].setText("text", LG::niChangLCLX::tabs[i]);
        if (auto poster = PD::actShow_propList.find(actType()); poster != PD::actShow_propList.end())
            showFloatingPrizes(node("prizes"), poster->second.centerProps, popups());
        else if (const Activity* event = PD::getActivityData2(activityId()))
            showFloatingPrizes(node("prizes"), idsOf(event->data["popup_prop_center"].text()), popups());
        steps_.build({.host = extendToBottom("list"), .layout = "actCenter/niChang/ladderRow.csb", .gap = {0, 10}},
                     [this](ListCell& cell, const Step& step) { showStep(cell, step); });
        listen(TM::UPDATE_ACTCENTER_REDPOINT, [this] { showDots(); });
        showDots();
        choose(0);
    }
    bool isBlank() override { return !ladders_[size_t(chosen_)].exists(); }
    void reload() override {
        for (int i = 0; i < kLadders; ++i)
            if (i != chosen_) ladders_[size_t(i)] = {};
        request(chosen_);
    }
    void onReselected() override {
        ladders_ = {};
        choose(0);
    }

    void onExit() override { Pictures::unload("wheel/back"); }

private:
    static std::vector<int64_t> idsOf(const std::string& text) {
        std::vector<int64_t> ids;
        for (const auto& id : AM::splitStrI(text)) ids.push_back(int64_t(id.value_or(0)));
        return ids;
    }

    void choose(int ladder) {
        chosen_ = ladder;
        Machine::trackPage(kPages[ladder], GPD::TYPE_SHOW);
        tabs_.choose(ladder);
        steps_.show({});
        ladders_[size_t(ladder)].exists() ? show() : request(ladder);
    }

    void request(int ladder) {
        requestData(kLists[ladder], {}, [this, ladder](const Json& data) {
            ladders_[size_t(ladder)] = data["list"];
            onLadderChanged(ladder);
        });
    }

    void onLadderChanged(int ladder) {
        updateDots();
        if (ladder == chosen_) show();
    }

    // What can be claimed first, what is done last.
    void show() {
        std::vector<Step> steps;
        for (const Json& row : ladders_[size_t(chosen_)]) steps.emplace_back(row);
        std::ranges::stable_sort(steps, {}, &Step::place);
        steps_.show(std::move(steps));
    }

    void showStep(ListCell& cell, const Step& step) {
        const auto& words = LG::niChangLCLX::tipNameList[chosen_];
        cell.setText("title", std::string(words[0]) + step.need.text() + std::string(words[1]));
        cell.setText("progress", step.had.text() + "/" + step.need.text());
        cell.setVisible("paper", step.state != claimed);
        cell.setVisible("paperDone", step.state == claimed);
        cell.setVisible("btn_claim", step.state == claimable);
        cell.setVisible("later", step.state == unmet);
        cell.setVisible("done", step.state == claimed);
        auto strip = cell.node<ScrollView>("goods");
        auto sample = cell.node("sample");
        strip->removeChildren();
        strip->setInnerSize(
            {std::max(strip->width(), kGoodsStep * double(step.goods.size()) + kGoodsRest), strip->height()});
        for (size_t i = 0; i < step.goods.size(); ++i) {
            Ref<Node> item = sample->clone();
            item->setName("item_" + std::to_string(i + 1));
            item->setVisible(true);
            item->setPosition({kGoodsStep * (double(i) + 0.5), strip->height() / 2});
            strip->addChild(item);
            AM::showItem(item.get(), step.goods[i].id, step.goods[i].num, popups());
        }
        cell.onTap(
            "btn_claim", [this, need = step.need, button = cell.node("btn_claim").get()] { claimStep(button, need); },
            0.5);
    }

    void claimStep(Node* button, const Json& need) {
        const int ladder = chosen_;
        auto taken = [this, ladder, need] {
            if (Json* row = ladders_[size_t(ladder)].find("need", need)) row->set("state", int(claimed));
            onLadderChanged(ladder);
        };
        claim(button, kClaims[ladder], {{kFields[ladder], need}},
              {.onGranted = [ladder,
                             need](const Json&) { Machine::trackPage(kPages[ladder], GPD::TYPE_CLICK, need.text()); },
               .onSuccess = taken,
               .reload = [this, ladder] { request(ladder); },
               .others = node("list")});
    }

    // --- Red dots: what of the three waits is kept with those of all activities. Ladders that were not seen keep theirs.

    void updateDots() {
        Json* dots = redDotFlags();
        if (!dots) return;
        bool any = false;
        Json flags = Json::list();
        for (int i = 0; i < kLadders; ++i) {
            Json& rows = ladders_[size_t(i)];
            const bool waits = rows.exists() ? rows.find("state", int(claimable)) != nullptr : (*dots)[i].flag();
            flags.push(waits);
            any |= waits;
        }
        *dots = flags;
        showDot(any);
    }
    void showDots() {
        const Json* dots = redDotFlags();
        for (int i = 0; dots && i < kLadders; ++i) tabs_[i].setVisible("dot", (*dots)[i].flag());
    }

    int chosen_ = 0;
    TabRow tabs_;
    std::array<Json, kLadders> ladders_;
    ListOf<Step> steps_;
};

Panels::Entry entry("NiChangLCLXPanel", [](const Json& para) { return make<NiChangLCLXPanel>(para); });
}  // namespace
