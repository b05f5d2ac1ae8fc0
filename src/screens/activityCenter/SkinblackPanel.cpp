// The skin night market: packs on lanterns, the chosen one tried on in the light of the stall.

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
constexpr int kPage = 1612001, kBuys = 99;  // added to the item's number in the dot of a purchase
constexpr double kStep = 150, kSnakeScale = 1.2;

struct Pack {
    explicit Pack(const Json& from)
        : purchase(Purchase::of(from)),
          price(from["price"].text()),
          gold(from["gold"].number()),
          diamonds(from["diamonds"].number()),
          item(from["prop"][0]["id"].integer()),
          debris(from["prop"][0]["debris"].integer()),
          dress(from["prop"][0]["dressNum"].text("0")),
          owned(from["skin"].integer() != 0) {
        purchase.prop_id = std::to_string(item);
        const Item* row = GD::items[item];
        isSkin = row && row->itemTpye == BD::SKIN_FIGHT;
        for (const Json& one : from["contents"]) contents.push_back({one["id"].integer(), one["num"].integer()});
        if (row && !isSkin && contents.empty()) contents = contentsOf(*row);
    }
    Purchase purchase;
    std::string price;
    double gold, diamonds;
    int64_t item, debris;
    std::string dress;
    bool owned, isSkin = false;
    std::vector<AM::ItemCount> contents;  // of a pack of several: in place of what is owned already, its pieces
};

class SkinblackPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("actCenter/skinblack/skinblack.csb");
        AM::fitBg(node("basebg"));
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
    void request(std::function<void()> then) {
        auto took = [this, then = std::move(then)](const Reply& reply) {
            if (!checkReply(reply)) return;
            const Json& data = reply.data();
            packs_.clear();
            for (const Json& row : data["shop"]) packs_.emplace_back(row);
            setText("tip/time", data["startTime"].text() + "-" + data["endTime"].text());
            then();
        };
        Machine::requestMsg("Skin_black_getActInfo", {}, ifValid(this, took), {.withAnimi = isBlank()});
    }

    // Lanterns one below the other, centred on their string.
    void show() {
        auto string = node("skinSel");
        string->removeChildren();
        setVisible("empty", packs_.empty());
        for (const char* part : {"skin", "btn_buy"}) setVisible(part, !packs_.empty());
        if (packs_.empty()) return;
        for (size_t i = 0; i < packs_.size(); ++i) {
            Ref<Node> lantern = Layouts::load("actCenter/skinblack/item.csb");
            if (!lantern) return;
            lantern->setName(std::to_string(i + 1));
            lantern->setPosition({0, (double(packs_.size() - 1) / 2 - double(i)) * kStep});
            string->addChild(lantern);
            const ByName view(lantern);
            if (const auto icon = AM::getItemIcon(packs_[i].item)) AM::showItemIcon(view.node<Image>("icon"), *icon);
            view.onTap("no", [this, i] {
                if (i == chosen_) return;
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(packs_[i].item));
                choose(i);
            });
        }
        choose(std::min(chosen_, packs_.size() - 1));
    }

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
        stage->removeChildren();
        list->clear();
        list->setVisible(!pack.isSkin);
        setVisible("skin/dress", pack.isSkin);
        setText("skin/dress/num", pack.dress);
        const Item* row = GD::items[pack.item];
        setText("skin/name", row ? AM::plainName(row->itemName) : "");
        const bool sold = !(pack.isSkin && pack.owned);
        setText("btn_buy/name", sold ? pack.price + LG::actCenter::buyNow : LG::alreadyHave);
        node("btn_buy")->setEnabled(sold);
        if (pack.isSkin) return void(showSnakeAt(stage, pack.item, kSnakeScale));
        for (const AM::ItemCount& one : pack.contents) {
            Ref<Node> row = Layouts::load("actCenter/skinblack/content.csb");
            if (!row) return;
            const ByName view(row);
            AM::showItem(view.node("goods"), one.id, one.num, popups());
            if (one.num == 1) view.setText("num", "");
            list->push(row);
        }
    }

    void buy() {
        if (chosen_ >= packs_.size()) return;
        const Pack& pack = packs_[chosen_];
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(pack.item + kBuys));
        PMG::buy(this, pack.purchase,
                 [pack](SkinblackPanel* here) {
                     PD::setCoin(pack.gold, true);
                     PD::setDiamond(pack.diamonds, true);
                     if (here) here->showBought(pack);
                 },
                 {.onUncertain = [this] { refresh(); }});
    }

    void showBought(const Pack& pack) {
        TipMg::showTip(LG::buySuccess);
        std::vector<RewardRow> rows{Json::list({TM::HEART_DIAMOND, pack.diamonds}),
                                    Json::list({TM::HEART_COIN, pack.gold})};
        if (pack.isSkin) rows.push_back(Json::list({TM::SKIN_TYPE, pack.item, pack.owned ? pack.debris : 0}));
        for (const AM::ItemCount& one : pack.contents) {
            const Item* row = GD::items[one.id];
            const bool skin = row && row->itemTpye == BD::SKIN_FIGHT;
            rows.push_back(Json::list({skin ? TM::SKIN_TYPE : TM::COMMON_TYPE, one.id, skin ? 0 : one.num}));
        }
        const auto bought = std::ranges::find(packs_, pack.item, &Pack::item);
        if (bought != packs_.end()) bought->owned = true;
        RewardMg::showReward(std::move(rows),
                             {.frame = RewardMg::grid, .callback = ifValid(this, [this] { refresh(); })});
    }
    // What is owned now. The lanterns stay as they hang.
    void refresh() {
        request([this, before = packs_.size()] {
            if (packs_.size() != before) show();
            else if (before) preview(packs_[chosen_]);
        });
    }

    std::vector<Pack> packs_;
    size_t chosen_ = 0;
};

Panels::Entry entry("SkinblackPanel", [](const Json& para) { return make<SkinblackPanel>(para); });
}  // namespace
