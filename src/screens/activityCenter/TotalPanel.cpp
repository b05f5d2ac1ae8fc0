// Rewards for the money that the player has paid, or the diamonds that he has spent.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
constexpr int kBlindBoxTheme = 1005;
constexpr double kSpaceBelow = 12;

// What differs in appearance between the activities that share this page. The type also decides,
// through isForSpending(), whether amounts are in yuan or diamonds.
struct Variant {
    int type;
    LG::Words title, amountCaption;
    const char* picture;
};
constexpr Variant kVariants[] = {
    {ActKind::payDaily, "每日累充", LG::actCenter::paidToday, "shop/pack-7"},
    {ActKind::payAll, "累计充值", LG::actCenter::paidInAll, "shop/pack-7"},
    {ActKind::payOnceDaily, "每日单充", LG::actCenter::paidToday, "shop/pack-3"},
    {ActKind::payOnce, "单笔充值", LG::actCenter::paidInAll, "shop/pack-3"},
    {ActKind::costDaily, "每日消费", LG::actCenter::spentToday, "shop/pack-6"},
    {ActKind::costAll, "累计消费", LG::actCenter::spentInAll, "shop/pack-6"},
};

// One threshold with its reward. `need` stays text, so it is shown and reported exactly as
// received, and becomes a number only in the claim request.
struct Step {
    explicit Step(const Json& from)
        : need(from["need"].text()), state(int(from["state"].integer(-1))), goods(AM::rewardItems(from["reward"])) {}
    std::string need;
    int state;
    std::vector<AM::RewardItem> goods;
};

class TotalPanel : public ActPage {
public:
    // A type that is not in the table leaves `variant_` at its default, the first entry, so the
    // page still has a title and a picture.
    explicit TotalPanel(const Json& para) : ActPage(para) {
        const auto* found = std::ranges::find(kVariants, actType(), &Variant::type);
        if (found != std::end(kVariants)) variant_ = found;
    }

    void onEnter() override {
        load("actCenter/total.csb");
        AM::fitBg(node("back"));
        setText("title", variant_->title);
        setText("caption", variant_->amountCaption);
        setText("time", LG::actCenter::time + period());
        setPicture("hero/gems", variant_->picture);
        AM::addSpine(node("glints"), "spine/actCenter/zhongxin_leijichongzhi", {.pos = Vec2{}});
        // The list must exist before the cached data is shown at the end of this method, since
        // show() fills it.
        steps_.build({.host = extendToBottom("list"),
                      .layout = "actCenter/totalRow.csb",
                      .gap = {0, 10},
                      .endPadding = kSpaceBelow,
                      .muted = true},
                     [this](ListCell& cell, const Step& step) { fill(cell, step); });
        // The event carries the id of an activity and reaches every open page that listens, so a
        // page ignores the events of others.
        listen(TM::UPDATE_TOTALPAY_MAIN, [this](const Event& event) {
            if (event.value.integer() == activityId()) show(cachedData());
        });
        // Cached data is shown at once and without a request. Only an empty cache makes the page
        // ask the server.
        if (cachedData().isObject() && !cachedData().empty()) show(cachedData());
        else after(0, [this] { request(); });
    }
    void onExit() override { Pictures::unload("shop/backdrop"); }
    bool isBlank() override { return cachedData().empty(); }
    void reload() override { request(); }

private:
    bool isForSpending() const { return actType() == ActKind::costDaily || actType() == ActKind::costAll; }
    // The last digit tells the buttons apart: for a step that needs 648, "6482" is a claim and
    // "6481" a tap on the button that leads to paying or spending.
    void trackClick(const Step& step, const char* what) {
        if (const ActKind* kind = actKind(actType()))
            Machine::trackPage(kind->analyticsPage, GPD::TYPE_CLICK, step.need + what);
    }

    // The reply is not shown directly. It goes into the cache first, and then the event makes the
    // listener in onEnter() read it from there; the other order would show the old data.
    void request() {
        requestData("cumulative_recharge_page", {}, [this](const Json& data) {
            cachedData() = data;
            Events::dispatch(TM::UPDATE_TOTALPAY_MAIN, activityId());
        });
    }

    // `title_` must be set before the list is shown, because fill() writes it into each row.
    void show(const Json& data) {
        title_ = data["title"].text();
        setText("amount",
                data["recharged"].text("0") + (isForSpending() ? LG::actCenter::diamonds : LG::actCenter::yuan));
        std::vector<Step> steps;
        for (const Json& row : data["list"]) steps.emplace_back(row);
        // The dot stands for a reward that waits to be claimed, so it goes out when the data that
        // follows the last claim arrives.
        showDot(std::ranges::any_of(steps, [](const Step& step) { return step.state == claimable; }));
        // An empty list leaves the rows that are already shown.
        if (!steps.empty()) steps_.show(std::move(steps));
    }

    void fill(ListCell& cell, const Step& step) {
        cell.setText("title", title_);
        cell.setText("need", step.need + (isForSpending() ? "" : LG::actCenter::yuan));
        cell.setVisible("gem", isForSpending());
        auto strip = cell.node<ListView>("goods");
        // Cells are filled again for other steps, so the goods of the previous one have to go
        // first.
        strip->clear();
        for (const AM::RewardItem& goods : step.goods) {
            Ref<Node> view = Layouts::load("common/goods.csb");
            if (!view) break;
            AM::showItem(view, goods.id, goods.num, popups());
            strip->push(view);
        }
        // The state picks one of three buttons: claim, go and pay or spend, or already claimed. A
        // state outside these three, such as the -1 of a row without one, should show none.
        cell.setVisible("lingqu_btn", step.state == claimable);
        cell.setVisible("pay_btn", step.state == unmet);
        cell.setVisible("ylq_btn", step.state == claimed);
        cell.onTap(
            "lingqu_btn",
            [this, &cell, step] {
                trackClick(step, "2");
                // The server identifies the step by its threshold, so "648" is sent as the number
                // 648. The rest of the list is disabled too, which keeps a second claim from
                // starting meanwhile.
                claim(cell.node("lingqu_btn"), "cumulative_recharge_reward", {{"amount", Json(step.need).integer()}},
                      {.reload = [this] { request(); }, .alsoDisabled = node("list")});
            },
            0.5);
        cell.onTap(
            "pay_btn",
            [this, step] {
                trackClick(step, "1");
                if (isForSpending()) openBlindBoxes();
                else openShop();
            },
            0.5);
    }

    void openShop() {
        Panels::open("ShopPanel", {}, MainScene::root());  // not in the centre, which closes
        leaveCentre();
    }
    // Works only while the hall exists. The boxes open above this page, and when they report their
    // outcome the page loads again, since the player may have spent diamonds there.
    void openBlindBoxes() {
        if (!MainScene::panel(MainScene::hall)) return;
        BaseGame* boxes = Panels::open("ManghePanel", {{"themeID", kBlindBoxTheme}}, popups());
        if (boxes) boxes->whenDecided(ifValid(this, [this](const Json&) { request(); }));
    }

    // Never null: it points into the static table, at the first entry unless the constructor finds
    // a better one.
    const Variant* variant_ = kVariants;
    std::string title_;
    ListOf<Step> steps_;
};

// Both names make the same class. The activity type in the parameters, not the name, decides
// whether it shows payments or spending.
Panels::Entry payEntry("TotalPayPanel", [](const Json& para) { return make<TotalPanel>(para); });
Panels::Entry costEntry("TotalCostPanel", [](const Json& para) { return make<TotalPanel>(para); });
}  // namespace
