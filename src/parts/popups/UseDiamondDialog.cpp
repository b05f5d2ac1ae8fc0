/*
 * Asks before diamonds are spent, unless a stored answer for today makes the question unnecessary.
 * `ask` checks that answer and the balance, then either pays at once or adds the dialog with
 * callbacks that store the tick, report and pay. The dialog itself doesn't store the choice: it
 * hands the state of its box to `func`.
 */
#include "src/parts/popups/UseDiamondDialog.h"

#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"

namespace {
constexpr double kWidth = 600, kFont = 30;
constexpr Color kInk{0, 0, 0};

// The day and the account for which a choice holds. Choices of earlier versions have none: they hold for today.
std::string stampKey(const std::string& key) { return key + "_for"; }
std::string today() { return AM::isSameDay({}).second + "_" + PD::user.accid; }

// A "1" without a stamp gets today's and counts as confirmed; tomorrow the stamp no longer
// matches, and the question comes back.
bool isConfirmedForToday(const std::string& key) {
    if (AM::getLocalData(key, "0") != "1") return false;
    std::string stamp = AM::getLocalData(stampKey(key));
    if (stamp.empty()) AM::saveLocalData(stampKey(key), today());
    return stamp.empty() || stamp == today();
}
// An answer without a tick is stored as "0", which overwrites an earlier "1".
void remember(const std::string& key, bool silent) {
    AM::saveLocalData(key, silent ? "1" : "0");
    AM::saveLocalData(stampKey(key), today());
}
}  // namespace

void UseDiamondDialog::onEnter() {
    load("common/UseDiamondDialog.csb");
    setVisible("Node_demo", false);
    auto box = node<CheckBox>("CheckBox_1");
    box->setTicked(para_.isSelect);
    box->onChange([](bool) { AM::playSound(TM::CLICK_BUT); });
    onTap("closeBtn", [this] { closeAfter(para_.funcClose); });
    onTap("Button_confirm", [this, box] {
        closeAfter([this, box] {
            if (para_.func) para_.func(box->ticked());
        });
    });
    setText("have", PD::user.diamond_str);
    // With a price of 50 and 30 diamonds, confirming is disabled and btn_more replaces btn_shop.
    // The default price 0 passes even with an empty balance.
    const bool enough = para_.price <= PD::user.diamond;
    node("Button_confirm")->setEnabled(enough);
    setVisible("btn_shop", enough);
    setVisible("btn_more", !enough);
    for (const char* shop : {"btn_shop", "btn_more"})
        onTap(shop, [this] { closeAfter([] { Panels::open("ShopPanel"); }); });
    auto place = node("Node_richtext");
    place->removeChildren();
    auto* text = place->add<RichText>();
    text->setAnchor({0, 1});
    text->setBox({kWidth, 0});
    text->setAlign(Align::centre);
    text->setDefaults(kFont, kInk, "font/TTDaYuanJ.ttf");
    text->setMarkup(markup_);
    constexpr double kRoom = 120;
    // Needs the final height of the text, so font, box and markup come first.
    AM::growCard(node("bg"), text->height(), kRoom);
    AM::nodeAction(node("bg"));
}

namespace UseDiamond {
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price) {
    // A lambda that does nothing, because calling an empty std::function would throw.
    ask(key, markup, std::move(pay), price, [](const std::string&) {});
}
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price,
         std::function<void(const std::string&)> counts) {
    // A confirmed player who can't afford the price still gets the dialog, which leads to the
    // shop. Paying at once reports nothing to `counts`.
    if (isConfirmedForToday(key) && price <= PD::user.diamond) return pay();
    Node* root = MainScene::root();
    if (!root) return;
    auto agreed = [key, pay, counts](bool ticked) {
        remember(key, ticked);
        counts(GPD::TYPE_CLICK);
        pay();
    };
    counts(GPD::TYPE_SHOW);
    root->addChild(
        make<UseDiamondDialog>(
            markup, UseDiamondPara{.price = price, .func = agreed, .funcClose = [counts] { counts(GPD::TYPE_CLOSE); }}),
        TM::tier::popup);
}
}  // namespace UseDiamond
