// The night market for skins: packs on lanterns, and a preview of the chosen one.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/common/BoxPopups.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// Sells packs for real money and previews the chosen one. A request fills packs_ from the server's
// shop list, show() hangs one lantern per pack, choose() moves the highlight, and preview() draws
// the skin or the contents and sets the buy button. These methods share packs_ and the index
// chosen_, which must lie within packs_ before a preview. A finished payment books coins and
// diamonds, shows the reward and then loads the packs again.
constexpr int kPage = 1612001, kBuyOffset = 99;  // added to the item's id when a tap on the buy button is reported
constexpr double kLanternStep = 150, kSnakeScale = 1.2;

// One row of the shop list. Only the first entry of "prop" is read, and it stands for the pack in
// the preview, in the tracking and when a bought pack is looked up again.
struct Pack {
    explicit Pack(const Json& from)
        : purchase(Purchase::of(from)),
          price(from["price"].text()),
          gold(from["gold"].number()),
          diamonds(from["diamonds"].number()),
          item(from["prop"][0]["id"].integer()),
          pieces(from["prop"][0]["debris"].integer()),
          dressValue(from["prop"][0]["dressNum"].text("0")),
          owned(from["skin"].integer() != 0) {
        // The payment carries the id of the same first item that the panel shows.
        purchase.prop_id = std::to_string(item);
        // An id that the item table lacks gives null; the pack then counts as no skin and gets no
        // contents from the table.
        const Item* row = GD::items[item];
        isSkin = row && row->itemTpye == BD::SKIN_FIGHT;
        for (const Json& content : from["contents"])
            contents.push_back({content["id"].integer(), content["num"].integer()});
        // The server's own list of contents wins. The table fills in only for an item that it
        // knows, that is not a skin, and for which the server sent nothing.
        if (row && !isSkin && contents.empty()) contents = contentsOf(*row);
    }
    Purchase purchase;
    std::string price;
    double gold, diamonds;
    // Pieces that the reward popup shows in place of a skin the player already had.
    int64_t item, pieces;
    std::string dressValue;
    // Comes from the server and is also set by hand after a purchase. It stops the sale of skins
    // only; other packs can be bought again.
    bool owned, isSkin = false;
    std::vector<AM::ItemCount> contents;  // of a pack with several items; pieces replace the skins that the player has
};

class SkinblackPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("actCenter/skinblack/skinblack.csb");
        AM::fitBg(node("basebg"));
        // Both parts stay hidden until show() has packs, since before that there is nothing to
        // preview or to buy.
        setVisible("skin", false);
        setVisible("btn_buy", false);
        onTap("btn_buy", [this] { buy(); });
        reload();
    }
    void onExit() override { Pictures::unload("fair/night"); }
    bool isBlank() override { return packs_.empty(); }
    void reload() override {
        request([this] { show(); });
    }

private:
    // What happens after the load is up to the caller: reload() draws everything anew, while
    // refresh() tries to get by with the preview.
    void request(std::function<void()> onLoaded) {
        auto onReply = [this, onLoaded = std::move(onLoaded)](const Reply& reply) {
            // A reply that fails the check leaves the old packs and their lanterns as they are.
            if (!checkReply(reply)) return;
            const Json& data = reply.data();
            // The rows below are appended, so without this each reload would add the packs a
            // second time.
            packs_.clear();
            for (const Json& row : data["shop"]) packs_.emplace_back(row);
            setText("tip/time", data["startTime"].text() + "-" + data["endTime"].text());
            onLoaded();
        };
        Machine::requestMsg("Skin_black_getActInfo", {}, ifValid(this, onReply), {.withAnimi = isBlank()});
    }

    // Hangs the lanterns below each other. Their middle is at the node's origin.
    void show() {
        auto lanterns = node("skinSel");
        // The lanterns are found by name, so the old ones have to go before new ones with the same
        // names are added.
        lanterns->removeChildren();
        setVisible("empty", packs_.empty());
        for (const char* part : {"skin", "btn_buy"}) setVisible(part, !packs_.empty());
        // Besides having nothing to draw, an empty list must not reach choose() below, where
        // size() - 1 would wrap around to a huge index.
        if (packs_.empty()) return;
        for (size_t i = 0; i < packs_.size(); ++i) {
            Ref<Node> lantern = Layouts::load("actCenter/skinblack/item.csb");
            if (!lantern) return;
            // Names count from 1 and the index from 0. choose() relies on this when it looks up
            // "skinSel/1" for pack 0.
            lantern->setName(std::to_string(i + 1));
            // With three packs the heights are 150, 0 and -150; with four they are 225, 75, -75
            // and -225.
            lantern->setPosition({0, (double(packs_.size() - 1) / 2 - double(i)) * kLanternStep});
            lanterns->addChild(lantern);
            const ByName view(lantern);
            if (const auto icon = AM::getItemIcon(packs_[i].item)) AM::showItemIcon(view.node<Image>("icon"), *icon);
            view.onTap("no", [this, i] {
                // A tap on the pack that is already chosen neither counts as a click nor restarts
                // its preview.
                if (i == chosen_) return;
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(packs_[i].item));
                choose(i);
            });
        }
        // Keeps the choice across a reload, but pulls it back if the list became shorter: index 4
        // with three packs left becomes 2.
        choose(std::min(chosen_, packs_.size() - 1));
    }

    // Expects an index within packs_ and a lantern for each pack, so it runs only once show() has
    // built them.
    void choose(size_t index) {
        chosen_ = index;
        for (size_t i = 0; i < packs_.size(); ++i) {
            const ByName view(node("skinSel/" + std::to_string(i + 1)));
            view.setVisible("have", i == index);
            view.setVisible("no", i != index);
        }
        preview(packs_[index]);
    }

    void preview(const Pack& pack) {
        auto stage = node("skin/spineNode");
        auto list = node<ListView>("skin/scrollView");
        // Both views are emptied first, because the next pack may use the other one.
        stage->removeChildren();
        list->clear();
        list->setVisible(!pack.isSkin);
        setVisible("skin/dress", pack.isSkin);
        setText("skin/dress/num", pack.dressValue);
        const Item* row = GD::items[pack.item];
        setText("skin/name", row ? AM::plainName(row->itemName) : "");
        // A skin is sold once. A pack of items stays for sale whatever its owned flag says.
        const bool isForSale = !(pack.isSkin && pack.owned);
        setText("btn_buy/name", isForSale ? pack.price + LG::actCenter::buyNow : LG::alreadyHave);
        node("btn_buy")->setEnabled(isForSale);
        // A skin is drawn as a snake on the stage and needs no list, which is hidden above.
        if (pack.isSkin) {
            showSnakeAt(stage, pack.item, kSnakeScale);
            return;
        }
        for (const AM::ItemCount& content : pack.contents) {
            Ref<Node> row = Layouts::load("actCenter/skinblack/content.csb");
            if (!row) return;
            const ByName view(row);
            AM::showItem(view.node("goods"), content.id, content.num, popups());
            // A single piece goes without a number.
            if (content.num == 1) view.setText("num", "");
            list->push(row);
        }
    }

    void buy() {
        // Covers an empty list, where chosen_ is 0 and points at nothing.
        if (chosen_ >= packs_.size()) return;
        const Pack& pack = packs_[chosen_];
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(pack.item + kBuyOffset));
        // The callback holds its own copy of the pack, so a reload during the payment can't change
        // what is booked. Coins and diamonds are booked even if the panel is gone by then; only
        // the popup needs the screen. If the outcome is uncertain, the server is asked for the
        // packs again.
        PMG::buy(this, pack.purchase,
                 [pack](SkinblackPanel* screen) {
                     PD::setCoin(pack.gold, true);
                     PD::setDiamond(pack.diamonds, true);
                     if (screen) screen->showBought(pack);
                 },
                 {.onUncertain = [this] { refresh(); }});
    }

    void showBought(const Pack& pack) {
        TipMg::showTip(LG::buySuccess);
        std::vector<RewardRow> rows{Json::list({TM::HEART_DIAMOND, pack.diamonds}),
                                    Json::list({TM::HEART_COIN, pack.gold})};
        // The pack is the copy from the moment of the tap, so its owned flag tells the state
        // before this payment.
        if (pack.isSkin) rows.push_back(Json::list({TM::SKIN_TYPE, pack.item, pack.owned ? pack.pieces : 0}));
        for (const AM::ItemCount& content : pack.contents) {
            const Item* row = GD::items[content.id];
            const bool isSkin = row && row->itemTpye == BD::SKIN_FIGHT;
            // A skin among the contents is listed with 0 pieces, other items with their number.
            rows.push_back(
                Json::list({isSkin ? TM::SKIN_TYPE : TM::COMMON_TYPE, content.id, isSkin ? 0 : content.num}));
        }
        // Marks the pack in the current list, which may have been reloaded since the tap, so it is
        // looked up by item and may be missing.
        const auto bought = std::ranges::find(packs_, pack.item, &Pack::item);
        if (bought != packs_.end()) bought->owned = true;
        RewardMg::showReward(std::move(rows),
                             {.frame = RewardMg::grid, .callback = ifValid(this, [this] { refresh(); })});
    }
    // Reloads the packs, and keeps the chosen one.
    void refresh() {
        // The old count is taken now, before the reply replaces packs_. With an equal count
        // chosen_ is still in range and the lanterns can stay, so only the preview is drawn anew.
        // A different count needs new lanterns, and no packs before and after needs nothing.
        request([this, oldCount = packs_.size()] {
            if (packs_.size() != oldCount) show();
            else if (oldCount) preview(packs_[chosen_]);
        });
    }

    std::vector<Pack> packs_;
    size_t chosen_ = 0;
};

Panels::Entry entry("SkinblackPanel", [](const Json& para) { return make<SkinblackPanel>(para); });
}  // namespace
