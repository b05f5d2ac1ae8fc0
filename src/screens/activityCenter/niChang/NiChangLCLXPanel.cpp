// The reward ladders of the themed skins' event: one for money that the player has paid, one for diamonds that he has
// spent, and one for days with a login.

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
// These arrays, kPages and the texts of the tabs and captions all use the same ladder number: 0
// for money paid, 1 for diamonds spent, 2 for days with a login. A new ladder needs an entry at
// the same position in each.
constexpr const char *kListLinks[] = {"recharge_list", "consume_list", "ni_activity_sign_list"},
                     *kClaimLinks[] = {"recharge_reward", "consume_reward", "ni_activity_sign_reward"},
                     *kKeyFields[] = {"amount", "amount", "day"};
constexpr double kGoodsStep = 100, kGoodsMargin = 4;

// One row of a ladder, ready to be drawn. `need` stays Json because it is also the key of the row:
// a claim sends it back to the server and finds the row by it.
struct Step {
    explicit Step(const Json& row) : need(row["need"]), done(row["had"]), state(ClaimState(row["state"].integer())) {
        for (const Json& prop : row["reward"]) goods.push_back({prop["id"].integer(), prop["num"]});
    }
    // Lower numbers come first in the list: claimable is 0, unmet is 1, and everything else is 2.
    int sortOrder() const {
        if (state == claimable) return 0;
        return state == unmet ? 1 : 2;
    }
    Json need, done;
    ClaimState state;
    std::vector<AM::RewardItem> goods;
};

// Each ladder is loaded when it is first chosen and then kept in ladders_, so going back to its
// tab needs no request. Replies and claims change the rows in ladders_ and then call
// onLadderChanged(), which updates the red dots and draws the list only if that ladder is still
// the chosen one.
class NiChangLCLXPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/niChang/ladders.csb");
        AM::setPos(node("corner"), {1, 1});
        setText("time", period("-"));
        onTap("corner/btn_rules", [this] { showActivityRules(LG::niChangLCLX::niChangLCLXTip); });
        tabs_.build({.host = *this, .count = kLadders, .tabPrefix = "ladder_", .firstTab = 0},
                    [this](int i) { choose(i); });
        for (int i = 0; i < kLadders; ++i) tabs_[i].setText("text", LG::niChangLCLX::tabs[i]);
        // The prizes of a poster for this type of activity win over the list in the activity's own
        // data. With neither, no prizes are shown.
        if (auto poster = PD::actShow_propList.find(actType()); poster != PD::actShow_propList.end())
            showFloatingPrizes(node("prizes"), poster->second.centerProps, popups());
        else if (const Activity* activity = PD::getActivityData2(activityId()))
            showFloatingPrizes(node("prizes"), idsOf(activity->data["popup_prop_center"].text()), popups());
        steps_.build({.host = extendToBottom("list"), .layout = "actCenter/niChang/ladderRow.csb", .gap = {0, 10}},
                     [this](ListCell& cell, const Step& step) { showStep(cell, step); });
        // This event redraws the dots on the tabs; updateDots() only stores the flags and passes
        // on the total.
        listen(TM::UPDATE_ACTCENTER_REDPOINT, [this] { showDots(); });
        showDots();
        choose(0);
    }
    // Asks only about the chosen ladder; others may be loaded already.
    bool isBlank() override { return !ladders_[size_t(chosen_)].exists(); }
    void reload() override {
        // The other ladders are dropped and load again when chosen. The chosen one keeps its rows
        // until the reply replaces them, so its list doesn't go blank meanwhile.
        for (int i = 0; i < kLadders; ++i)
            if (i != chosen_) ladders_[size_t(i)] = {};
        request(chosen_);
    }
    void onReselected() override {
        // Drops the chosen ladder too, so that choose(0) has to request it instead of showing old
        // rows.
        ladders_ = {};
        choose(0);
    }

    void onExit() override { Pictures::unload("wheel/back"); }

private:
    static std::vector<int64_t> idsOf(const std::string& text) {
        std::vector<int64_t> ids;
        // A part without a number becomes 0 and isn't left out.
        for (const auto& id : AM::splitStrI(text)) ids.push_back(int64_t(id.value_or(0)));
        return ids;
    }

    void choose(int ladder) {
        chosen_ = ladder;
        Machine::trackPage(kPages[ladder], GPD::TYPE_SHOW);
        tabs_.choose(ladder);
        // Clears the rows of the former ladder at once. They would otherwise stay during a
        // request, and a tap on one would claim its step from the new ladder, because claimStep()
        // goes by chosen_.
        steps_.show({});
        showReloadButton(false);
        if (ladders_[size_t(ladder)].exists()) show();
        else request(ladder);
    }

    void request(int ladder) {
        // The ladder is captured because the player may have changed tabs before the reply; the
        // rows must go to the ladder they were requested for.
        requestData(kListLinks[ladder], {}, [this, ladder](const Json& data) {
            ladders_[size_t(ladder)] = data["list"];
            onLadderChanged(ladder);
        });
    }

    void onLadderChanged(int ladder) {
        updateDots();
        if (ladder == chosen_) show();
    }

    // Shows the steps of the chosen ladder. Those to claim come first, the claimed ones last.
    void show() {
        std::vector<Step> steps;
        for (const Json& row : ladders_[size_t(chosen_)]) steps.emplace_back(row);
        // Stable, so steps of the same state stay in the server's order. Needs 10 unmet, 20
        // claimed, 30 claimable and 40 unmet come out as 30, 10, 40, 20.
        std::ranges::stable_sort(steps, {}, &Step::sortOrder);
        steps_.show(std::move(steps));
    }

    void showStep(ListCell& cell, const Step& step) {
        const auto& caption = LG::niChangLCLX::tipNameList[chosen_];
        cell.setText("title", std::string(caption[0]) + step.need.text() + std::string(caption[1]));
        cell.setText("progress", step.done.text() + "/" + step.need.text());
        cell.setVisible("paper", step.state != claimed);
        cell.setVisible("paperDone", step.state == claimed);
        cell.setVisible("btn_claim", step.state == claimable);
        cell.setVisible("later", step.state == unmet);
        cell.setVisible("done", step.state == claimed);
        auto strip = cell.node<ScrollView>("goods");
        auto sample = cell.node("sample");
        // The goods are added anew below, so those from an earlier call have to go first.
        strip->removeChildren();
        // At least as wide as the strip itself, wider only if the goods need it: 6 goods take 604,
        // so a strip of 500 can scroll, while 3 goods take 304 and leave it at 500.
        strip->setInnerSize(
            {std::max(strip->width(), kGoodsStep * double(step.goods.size()) + kGoodsMargin), strip->height()});
        for (size_t i = 0; i < step.goods.size(); ++i) {
            Ref<Node> item = sample->clone();
            item->setName("item_" + std::to_string(i + 1));
            item->setVisible(true);
            // The middle of each slot: 50 for the first item, 150 for the second.
            item->setPosition({kGoodsStep * (double(i) + 0.5), strip->height() / 2});
            strip->addChild(item);
            AM::showItem(item.get(), step.goods[i].id, step.goods[i].num, popups());
        }
        cell.onTap(
            "btn_claim", [this, need = step.need, button = cell.node("btn_claim").get()] { claimStep(button, need); },
            0.5);
    }

    void claimStep(Node* button, const Json& need) {
        // Fixed at the tap, since chosen_ may be another ladder when the reply comes.
        const int ladder = chosen_;
        auto onSuccess = [this, ladder, need] {
            // Marks the row here instead of loading the ladder again; the next drawing then moves
            // it to the end. If the row isn't found, nothing is marked, but the dots are still
            // updated.
            if (Json* row = ladders_[size_t(ladder)].find("need", need)) row->set("state", int(claimed));
            onLadderChanged(ladder);
        };
        // The name of the sent field depends on the ladder: "day" for logins, "amount" for the
        // other two.
        claim(button, kClaimLinks[ladder], {{kKeyFields[ladder], need}},
              {.onGranted = [ladder,
                             need](const Json&) { Machine::trackPage(kPages[ladder], GPD::TYPE_CLICK, need.text()); },
               .onSuccess = onSuccess,
               .reload = [this, ladder] { request(ladder); },
               .alsoDisabled = node("list")});
    }

    // --- Red dots: PD::activityTips has those of all activities. A ladder that isn't loaded keeps its old one.

    void updateDots() {
        Json* dots = redDotFlags();
        if (!dots) return;
        bool anyReward = false;
        // Collected in a new list because the loop still reads the old flags. If ladder 0 is
        // loaded with nothing to claim and ladder 1 isn't loaded but had a dot, the first flag
        // becomes false, the second stays true, and the page keeps its dot.
        Json flags = Json::list();
        for (int i = 0; i < kLadders; ++i) {
            Json& rows = ladders_[size_t(i)];
            const bool hasReward = rows.exists() ? rows.find("state", int(claimable)) != nullptr : (*dots)[i].flag();
            flags.push(hasReward);
            anyReward |= hasReward;
        }
        *dots = flags;
        showDot(anyReward);
    }
    void showDots() {
        const Json* dots = redDotFlags();
        for (int i = 0; dots && i < kLadders; ++i) tabs_[i].setVisible("dot", (*dots)[i].flag());
    }

    int chosen_ = 0;
    TabRow tabs_;
    // Rows as the server sent them, by ladder number. A slot without a value means that the ladder
    // has to be requested.
    std::array<Json, kLadders> ladders_;
    ListOf<Step> steps_;
};

Panels::Entry entry("NiChangLCLXPanel", [](const Json& para) { return make<NiChangLCLXPanel>(para); });
}  // namespace
