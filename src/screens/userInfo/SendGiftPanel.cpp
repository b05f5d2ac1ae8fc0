// The gift picker: which gift, and how many? It sends nothing itself: the screen that opened it hears UPDATE_SEND_GIFT.

#include <algorithm>
#include <vector>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
enum Tab { shop = 1, bag };
constexpr int kPages[] = {1600104, 1601015, 1601900};  // opened by: profile, relations, chat. The bag's is the next one
constexpr int kPreselected = 40000, kMaxCount = 999999;
constexpr int kGold = 2, kNeverSold = 3;
constexpr double kTypedDelay = 0.5, kDay = 86400;
constexpr int64_t kPlainSkin = 1;  // of whom only a name is known
constexpr double kReceiver = 1.1;
constexpr Color kChosen{255, 116, 2}, kOther{153, 153, 153};

struct Gift {
    explicit Gift(const Json& row)
        : id(row["id"].integer()),
          num(row["num"].integer()),
          costType(int(row["costType"].integer())),
          charm(row["charm"].integer()),
          name(row["name"].text()),
          price(row["pram"].number()),
          expires(row["endTime"].integer(-1) > 0) {}
    bool isSameAs(const Gift& other) const { return id == other.id && expires == other.expires; }
    int64_t id, num;
    int costType;
    int64_t charm;
    std::string name;  // of what is sold
    double price;
    bool expires;
};

// Those that run out lie together, one after the other in the bag; those that stay have each a place of their own.
std::vector<Gift> giftsInBag() {
    std::vector<Gift> rows;
    for (const Json& entry : PD::bagGiftData) {
        if (PD::secondsUntil(entry["endTime"].integer(-1)) == 0) continue;
        const Gift gift(entry);
        if (gift.expires && !rows.empty() && rows.back().isSameAs(gift)) rows.back().num += gift.num;
        else rows.push_back(gift);
    }
    return rows;
}

std::string timeLeft(int64_t id) {
    double least = 0;
    for (const Json& entry : PD::bagGiftData) {
        const auto left = double(PD::secondsUntil(entry["endTime"].integer()));
        if (entry["id"].integer() == id && left > 0 && (least == 0 || left < least)) least = left;
    }
    return least >= kDay ? std::to_string(int(least / kDay)) + LG::day : AM::fmTime2(least);
}

class SendGiftPanel : public BaseGame {
public:
    explicit SendGiftPanel(const Json& para) : para_(para) {}

    void onEnter() override {
        load("userinfo/homePage/sendGift.csb");
        setName("SendGiftPanel");
        AM::nodeAction(node("Panel_bottom"), 2);
        for (const char* left : {"tab_1", "tab_2"}) AM::setPos(node(left), {-1, 0});
        for (const char* right : {"gold", "diamonds", "btn_close"}) AM::setPos(node(right), {1, 0});
        node("sparks")->run(Act::forever(Act::sequence({Act::fadeTo(0.9, 90), Act::fadeTo(0.9, 255)})));
        for (const char* way : {"touch", "btn_close"})
            onTap(way, [this] {
                if (canBack_) close();
            });
        for (int tab : {shop, bag}) onTap("tab_" + std::to_string(tab), [this, tab] { changeTab(tab); });
        auto toGold = [this] { Panels::open("ActCenterPanel", {{"selType", -1}}, this); };
        auto toDiamonds = [this] { Panels::open("ShopPanel", {}, this); };
        for (const char* way : {"gold", "btn_gold"}) onTap(way, toGold);
        for (const char* way : {"diamonds", "btn_diamonds"}) onTap(way, toDiamonds);
        onTap("Button_send", [this] { send(); });
        listen(TM::UPDATE_DIAMOND, [this] { showMoney(); });
        listen(TM::UPDATE_COIN, [this] { showMoney(); });
        listen(TM::UPDATE_BAG_GIFT_LIST, [this] { refreshBagShow(); });
        showSnakeAt(node("receiver"), para_["skin"].integer(kPlainSkin), kReceiver);
        showMoney();
        buildCount();
        buildList();
        changeTab(shop);
    }

private:
    struct Page {
        std::vector<Gift> gifts;
        int chosen = -1;
        void preselect() {
            const auto first = std::ranges::find(gifts, kPreselected, &Gift::id);
            if (chosen < 0 && first != gifts.end()) chosen = int(first - gifts.begin());
        }
    };
    Page& page() { return pages_[tab_ - 1]; }
    const Gift* chosen() { return page().chosen < 0 ? nullptr : &page().gifts[size_t(page().chosen)]; }

    void showMoney() {
        setText("gold/count", PD::user.coin_str);
        setText("diamonds/count", PD::user.diamond_str);
    }

    void buildCount() {
        count_.build({.minusButton = node("btn_less"),
                      .plusButton = node("btn_more"),
                      .number = node("number"),
                      .changed = [this](int count) { showCount(count); },
                      .typing =
                          [this](bool on) {
                              if (on) canBack_ = false;
                              else after(kTypedDelay, [this] { canBack_ = true; });
                          }});
    }

    void buildList() {
        node("list")->setSize({node("list")->width() + 2 * AM::getGapSize().width, node("list")->height()});
        list_.build({.host = node("list"),
                     .layout = "userinfo/homePage/gift.csb",
                     .isVertical = false,
                     .first = 15,
                     .last = 15,
                     .empty = node("Image_nullList")},
                    [this](ListCell& cell, const Gift& gift) { showGift(cell, gift); });
        list_.onClick([this](const Gift&, int index) {
            if (!canBack_ && tab_ == shop) return;
            page().chosen = index;
            list_.refresh();
            resetCount();
        });
        for (const Json& entry : PD::giftData) pages_[0].gifts.emplace_back(entry);
        pages_[1].gifts = giftsInBag();
        for (Page& page : pages_) page.preselect();
        every(1, [this](double) {
            if (tab_ == bag && std::ranges::any_of(page().gifts, &Gift::expires)) list_.refresh();
        });
    }

    void showGift(ListCell& cell, const Gift& gift) {
        const bool toBuy = tab_ == shop, sold = gift.costType != kNeverSold;
        const Item* item = GD::items[gift.id];
        if (item) cell.setPicture("icon", item->icon + ".png");
        cell.setText("name", !gift.name.empty() ? gift.name : item ? AM::plainName(item->itemName) : "");
        cell.setText("charm", LG::userinfoTip::mlValueAdd + std::to_string(gift.charm));
        cell.setVisible("chosen", cell.idx == page().chosen);
        cell.setVisible("coin", toBuy && sold);
        cell.setPicture("coin", gift.costType == kGold ? "kit/icon-coin" : "kit/icon-diamond");
        cell.setText("cost", !toBuy ? std::to_string(gift.num) + LG::playGiftTip::pieces
                             : sold ? Json(gift.price).text()
                                    : std::string(LG::userinfoTip::activeGet));
        cell.setVisible("left", gift.expires);
        if (gift.expires) cell.setText("left/time", timeLeft(gift.id));
    }

    // The choice stays with its gift; when that is gone, with its place.
    void refreshBagShow() {
        Page& mine = pages_[bag - 1];
        const std::vector<Gift> before = std::exchange(mine.gifts, giftsInBag());
        if (mine.chosen >= 0) {
            const Gift& old = before[size_t(mine.chosen)];
            const auto again =
                std::ranges::find_if(mine.gifts, [&old](const Gift& gift) { return gift.isSameAs(old); });
            mine.chosen = again != mine.gifts.end() ? int(again - mine.gifts.begin())
                                                    : std::min(mine.chosen, int(mine.gifts.size()) - 1);
        }
        mine.preselect();
        tab_ == bag ? showPage() : resetCount();
    }

    void changeTab(int tab) {
        tab_ = tab;
        for (int each : {shop, bag}) {
            const std::string name = "tab_" + std::to_string(each);
            node<Button>(name)->setEnabled(each != tab);
            node<Text>(name + "/title")->setColor(each == tab ? kChosen : kOther);
        }
        showPage();
        const int source = int(para_["source"].integer(1));
        if (source >= 1 && source <= int(std::size(kPages)))
            Machine::trackPage(kPages[source - 1] + tab - 1, GPD::TYPE_SHOW);
    }
    void showPage() {
        list_.show(page().gifts);
        node<Button>("Button_send")->setEnabled(tab_ == shop || !page().gifts.empty());
        resetCount();
    }

    int maxNum() {
        const PlainRow* row = chosen() ? GD::giftData[chosen()->id] : nullptr;
        return row ? int((*row)["maxNum"].integer()) : 0;
    }
    void resetCount() {
        count_.limit(1, maxNum() > 0 ? maxNum() : kMaxCount);
        count_.set(1);
    }
    void showCount(int count) {
        auto allow = [this](const char* name, bool possible) {
            node(name)->setTouchEnabled(possible);
            node(name)->setGrey(!possible);
        };
        allow("btn_less", count > 1);
        allow("btn_more", count < maxNum());
        showRare();
    }

    // What is chosen stands in the spotlight; a rare gift plays there, and a banner says what it brings.
    void showRare() {
        const Gift* gift = chosen();
        const Item* item = gift ? GD::items[gift->id] : nullptr;
        const PlainRow* rare = gift ? GD::giftAnimi[gift->id] : nullptr;
        node("Node_centerAnimi")->removeChildren();
        Skeleton* show = nullptr;
        if (rare) {
            const Json& offset = (*rare)["offset"];
            show = AM::addSpine(
                node("Node_centerAnimi"), (*rare)["animiPath"].text(),
                {.playName = (*rare)["bigName"].text(), .pos = Vec2{-offset[0].number(), -offset[1].number()}});
        }
        setVisible("hero", item && !show);
        setVisible("none", !gift && !page().gifts.empty());
        if (gift && !show) setPicture("hero", "gift-large_" + std::to_string(gift->id));
        for (const char* part : {"banner", "rare", "tips"}) setVisible(part, show);
        setVisible("receiver", !show);
        if (!show) return;
        setText("rareName", item ? AM::plainName(item->itemName) : "");
        const PlainRow* row = GD::giftData[gift->id];
        const Item* extra = row ? GD::items[std::atoll((*row)["myItem"].text().c_str())] : nullptr;  // "42101-1"
        for (const char* part : {"extra", "extraName"}) setVisible(part, extra);
        if (extra) setText("extraName", AM::plainName(extra->itemName));
    }

    void send() {
        const Gift* gift = chosen();
        if (!gift) return TipMg::showTip(LG::userinfoTip::selectGift);
        Json choice{{"id", gift->id},
                    {"num", count_.count()},
                    {"costType", gift->costType},
                    {"pram", gift->price},
                    {"from", tab_}};
        for (const char* field : {"accid", "isInChat", "toData"})
            if (para_.has(field)) choice.set(field, para_[field]);
        close();
        Events::dispatch(TM::UPDATE_SEND_GIFT, choice);
    }

    const Json para_;
    int tab_ = shop;
    Page pages_[2];
    ListOf<Gift> list_;
    CountStepper count_;
    bool canBack_ = true;
};
Panels::Entry entry("SendGiftPanel", [](const Json& para) { return make<SendGiftPanel>(para); });
}  // namespace
