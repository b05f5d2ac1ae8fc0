/*
 * Asks the player to confirm a purchase, in two boxes that don't send the purchase themselves. The
 * box for skins reports the answer as its decision. The box for missing items runs one callback
 * for buying and another for closing, and checks first that the player can pay. Both can be opened
 * by name with Json, but the Json sets no callbacks, so code that needs them has to create the
 * second box with its own MissingItems.
 */
#include "src/screens/shop/ConfirmBoxes.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/shop/Texts.h"

namespace {
// The gap is given to onTap for the buy button, so that a quick double tap doesn't buy twice.
constexpr double kTapGapSeconds = 0.5, kGap = 8;

// Any kind of money other than diamonds gets the picture for gold.
const char* iconOf(AM::Money money) { return money == AM::Money::diamonds ? "hall/money_2.png" : "hall/money_1.png"; }

// Asks before a skin is bought. No screen opens it yet. The decision is `true` if the player buys.
class SkinShopTipBox : public BaseGame {
public:
    explicit SkinShopTipBox(const Json& data) : data_(data) {}
    void onEnter() override {
        load("skinshop/csb/TipBox.csb");
        AM::nodeAction(node("bg"));
        setPicture("img_gold_icon", iconOf(AM::Money(data_["pay_type"].integer())));
        setText("txt_gold_num", data_["gold_num"].text());
        setText("txt_name", data_["buy_name"].text());
        onTap("btn_sure", [this] { decide(true); });
        // Decides without a value, which is how a caller tells refusal from the `true` above.
        for (const char* button : {"btn_cancel", "btn_close"}) onTap(button, [this] { decide(); });
    }

private:
    const Json data_;
};

Panels::Entry entries[] = {{"SkinShopTipBox", [](const Json& data) { return make<SkinShopTipBox>(data); }},
                           {"PropUnEnouthPanel", [](const Json& para) {
                                // Without a payType the price counts as gold.
                                return make<PropUnEnouthPanel>(
                                    MissingItems{.propId = para["propId"].integer(),
                                                 .payType = AM::Money(para["payType"].integer(int(AM::Money::gold))),
                                                 .payNum = para["payNum"].number(),
                                                 .propNum = para["propNum"].number()});
                            }}};
}  // namespace

void PropUnEnouthPanel::onEnter() {
    load("common/propNoEnough.csb");
    AM::nodeAction(node("bg"));
    const Item* item = GD::items[missing_.propId];
    AM::setItemIcon({.imageView = node<Image>("item"), .itemId = missing_.propId, .showBg = true});
    // An unknown propId leaves the name out, but the rest of the question still appears.
    setText("Text_1", (item ? item->itemName : "") + LG::propnotEnough + "，" + LG::isbuy +
                          Json(missing_.propNum).text() + LG::buyThem);
    setPicture("diamond", iconOf(missing_.payType));
    setText("Text_num", Json(missing_.payNum).text());
    // Comes after the number is set, because its width depends on the digits. The pair is placed
    // relative to half the button's width, 100 for a button of 200.
    AM::adaptiveLabel({node("diamond"), node("Text_num")}, {.relValue = node("sureBtn")->width() / 2, .offset = kGap});
    onTap("closeBtn", [this] { closeAfter(missing_.callBack2); });
    onTap(
        "sureBtn",
        [this] {
            // If the money is short, the tip takes over and callBack doesn't run. An unset
            // callBack is skipped, as happens when the box was opened from Json.
            if (!AM::moneyNoEnoughTip(parent(), missing_.payType, missing_.payNum, this) && missing_.callBack)
                missing_.callBack();
        },
        kTapGapSeconds);
}
