// The gift picker, in which the player chooses a gift and how many. It sends nothing itself: the screen that has opened
// it receives UPDATE_SEND_GIFT.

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
// The values start at 1 because they are also part of the layout's names, `tab_1` and `tab_2`.
// They are sent as `from` too, and one less is the index in `pages_`.
enum Tab { shop = 1, bag };
// Analytics numbers of the shop tab, if the profile, the relations or the chat has opened the picker. The bag tab has
// the next number.
constexpr int kPages[] = {1600104, 1601015, 1601900};
constexpr int kPreselected = 40000, kMaxCount = 999999;
constexpr int kGold = 2, kNeverSold = 3;
constexpr double kTypedDelay = 0.5, kDay = 86400;
constexpr int64_t kPlainSkin = 1;  // shown if the receiver's skin isn't known
constexpr double kReceiverScale = 1.1;
constexpr Color kChosenColor{255, 116, 2}, kOtherColor{153, 153, 153};

// Built from rows of the shop as well as entries of the bag. Without an `endTime`, the default -1
// makes a gift one that doesn't expire.
struct Gift {
    explicit Gift(const Json& row)
        : id(row["id"].integer()),
          num(row["num"].integer()),
          costType(int(row["costType"].integer())),
          charm(row["charm"].integer()),
          name(row["name"].text()),
          price(row["pram"].number()),
          expires(row["endTime"].integer(-1) > 0) {}
    // A gift that expires and a lasting one with the same id are kept apart.
    bool isSameAs(const Gift& other) const { return id == other.id && expires == other.expires; }
    int64_t id, num;
    int costType;
    int64_t charm;
    std::string name;  // empty if the table of items has it
    double price;
    bool expires;
};

// Counts adjacent gifts of the same kind together if they expire.
std::vector<Gift> giftsInBag() {
    std::vector<Gift> gifts;
    for (const Json& entry : PD::bagGiftData) {
        // Skips gifts whose time has run out.
        if (PD::secondsUntil(entry["endTime"].integer(-1)) == 0) continue;
        const Gift gift(entry);
        // Two expiring entries of the same id with 2 and 3 pieces become one gift with 5. The
        // comparison is with the last gift added, so the bag's order is kept.
        if (gift.expires && !gifts.empty() && gifts.back().isSameAs(gift)) gifts.back().num += gift.num;
        else gifts.push_back(gift);
    }
    return gifts;
}

// Returns the time until the first gifts of this kind expire.
std::string timeLeft(int64_t id) {
    // 0 stands for "nothing found yet", so the first entry with time left replaces it. The bag is
    // searched again because a merged `Gift` doesn't keep the end times.
    double shortest = 0;
    for (const Json& entry : PD::bagGiftData) {
        const auto left = double(PD::secondsUntil(entry["endTime"].integer()));
        if (entry["id"].integer() == id && left > 0 && (shortest == 0 || left < shortest)) shortest = left;
    }
    // Whole days are rounded down: 90000 seconds show as 1 day. Less than 86400 seconds is shown
    // as a time.
    return shortest >= kDay ? std::to_string(int(shortest / kDay)) + LG::day : AM::fmTime2(shortest);
}

// Each tab has a `Page` with its gifts and its choice, so switching tabs keeps both choices.
// Choosing a gift or showing a page resets the count. The stepper's `changed` callback leads to
// `showCount`, which updates the buttons and, through `showRare`, the spotlight.
class SendGiftPanel : public BaseGame {
public:
    explicit SendGiftPanel(const Json& para) : para_(para) {}

    void onEnter() override {
        load("userinfo/homePage/sendGift.csb");
        setName("SendGiftPanel");
        AM::nodeAction(node("Panel_bottom"), 2);
        for (const char* button : {"tab_1", "tab_2"}) AM::setPos(node(button), {-1, 0});
        for (const char* button : {"gold", "diamonds", "btn_close"}) AM::setPos(node(button), {1, 0});
        node("sparks")->run(Act::forever(Act::sequence({Act::fadeTo(0.9, 90), Act::fadeTo(0.9, 255)})));
        for (const char* button : {"touch", "btn_close"})
            onTap(button, [this] {
                // While a number is being typed, and for a moment after, a tap outside doesn't
                // close the panel.
                if (canBack_) close();
            });
        for (int tab : {shop, bag}) onTap("tab_" + std::to_string(tab), [this, tab] { changeTab(tab); });
        auto openGoldSource = [this] { Panels::open("ActCenterPanel", {{"selType", -1}}, this); };
        auto openDiamondShop = [this] { Panels::open("ShopPanel", {}, this); };
        for (const char* button : {"gold", "btn_gold"}) onTap(button, openGoldSource);
        for (const char* button : {"diamonds", "btn_diamonds"}) onTap(button, openDiamondShop);
        onTap("Button_send", [this] { send(); });
        listen(TM::UPDATE_DIAMOND, [this] { showMoney(); });
        listen(TM::UPDATE_COIN, [this] { showMoney(); });
        listen(TM::UPDATE_BAG_GIFT_LIST, [this] { refreshBagShow(); });
        showSnakeAt(node("receiver"), para_["skin"].integer(kPlainSkin), kReceiverScale);
        showMoney();
        buildCount();
        buildList();
        // Comes last, since it fills the list and resets the stepper that the two calls above have
        // built.
        changeTab(shop);
    }

private:
    // `chosen` is an index into `gifts`, or -1 for no choice, so it has to be found again whenever
    // `gifts` is replaced.
    struct Page {
        std::vector<Gift> gifts;
        int chosen = -1;
        // Leaves an existing choice alone. If the preselected gift isn't on the page, nothing is
        // chosen.
        void preselect() {
            const auto preselected = std::ranges::find(gifts, kPreselected, &Gift::id);
            if (chosen < 0 && preselected != gifts.end()) chosen = int(preselected - gifts.begin());
        }
    };
    Page& page() { return pages_[tab_ - 1]; }
    // The pointer leads into the page's vector and is valid until its gifts are replaced.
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
                          [this](bool isTyping) {
                              if (isTyping) canBack_ = false;
                              else after(kTypedDelay, [this] { canBack_ = true; });
                          }});
    }

    void buildList() {
        // Widened by the gap on both sides before the list is built in it.
        node("list")->setSize({node("list")->width() + 2 * AM::getGapSize().width, node("list")->height()});
        list_.build({.host = node("list"),
                     .layout = "userinfo/homePage/gift.csb",
                     .isVertical = false,
                     .startPadding = 15,
                     .endPadding = 15,
                     .emptyHint = node("Image_nullList")},
                    [this](ListCell& cell, const Gift& gift) { showGift(cell, gift); });
        list_.onClick([this](const Gift&, int index) {
            if (!canBack_ && tab_ == shop) return;
            // Set before the refresh, because `showGift` compares it with the index of the cell to
            // mark the choice. The count starts again at 1, as the limit depends on the gift.
            page().chosen = index;
            list_.refresh();
            resetCount();
        });
        for (const Json& entry : PD::giftData) pages_[0].gifts.emplace_back(entry);
        pages_[1].gifts = giftsInBag();
        for (Page& page : pages_) page.preselect();
        // Redraws the cells once a second so that the remaining time runs down, but just in the
        // bag and if it holds a gift that expires.
        every(1, [this](double) {
            if (tab_ == bag && std::ranges::any_of(page().gifts, &Gift::expires)) list_.refresh();
        });
    }

    // The same cell serves both tabs: the shop shows a price, or a hint for gifts that aren't
    // sold, and the bag shows the number of pieces. A name in the gift's own row is preferred to
    // that of the item table, in which the gift may be missing.
    void showGift(ListCell& cell, const Gift& gift) {
        const bool inShop = tab_ == shop, isSold = gift.costType != kNeverSold;
        const Item* item = GD::items[gift.id];
        if (item) cell.setPicture("icon", item->icon + ".png");
        const std::string itemName = item ? AM::plainName(item->itemName) : "";
        cell.setText("name", gift.name.empty() ? itemName : gift.name);
        cell.setText("charm", LG::userinfoTip::mlValueAdd + std::to_string(gift.charm));
        cell.setVisible("chosen", cell.idx == page().chosen);
        cell.setVisible("coin", inShop && isSold);
        cell.setPicture("coin", gift.costType == kGold ? "kit/icon-coin" : "kit/icon-diamond");
        if (!inShop) cell.setText("cost", std::to_string(gift.num) + LG::playGiftTip::pieces);
        else cell.setText("cost", isSold ? Json(gift.price).text() : std::string(LG::userinfoTip::activeGet));
        cell.setVisible("left", gift.expires);
        if (gift.expires) cell.setText("left/time", timeLeft(gift.id));
    }

    // Keeps the chosen gift, or its place if the gift is gone.
    void refreshBagShow() {
        Page& bagPage = pages_[bag - 1];
        // The old list is kept for the moment, because `chosen` is still an index into it and
        // tells which gift to look for in the new one.
        const std::vector<Gift> oldGifts = std::exchange(bagPage.gifts, giftsInBag());
        if (bagPage.chosen >= 0) {
            const Gift& old = oldGifts[size_t(bagPage.chosen)];
            const auto sameGift =
                std::ranges::find_if(bagPage.gifts, [&old](const Gift& gift) { return gift.isSameAs(old); });
            // If the third of three gifts was chosen and is gone, min(2, 1) moves the choice to
            // the new last one. An empty bag gives -1, which means no choice.
            bagPage.chosen = sameGift != bagPage.gifts.end() ? int(sameGift - bagPage.gifts.begin())
                                                             : std::min(bagPage.chosen, int(bagPage.gifts.size()) - 1);
        }
        bagPage.preselect();
        if (tab_ == bag) showPage();
        else resetCount();
    }

    void changeTab(int tab) {
        tab_ = tab;
        for (int i : {shop, bag}) {
            const std::string name = "tab_" + std::to_string(i);
            // The button of the open tab is disabled, the other one enabled.
            node<Button>(name)->setEnabled(i != tab);
            node<Text>(name + "/title")->setColor(i == tab ? kChosenColor : kOtherColor);
        }
        showPage();
        const int source = int(para_["source"].integer(1));
        // Source 2 with the bag tab gives 1601015 + 2 - 1 = 1601016. A source outside 1 to 3 isn't
        // tracked.
        if (source >= 1 && source <= int(std::size(kPages)))
            Machine::trackPage(kPages[source - 1] + tab - 1, GPD::TYPE_SHOW);
    }
    void showPage() {
        list_.show(page().gifts);
        // An empty bag has nothing to send, so the button is disabled there.
        node<Button>("Button_send")->setEnabled(tab_ == shop || !page().gifts.empty());
        resetCount();
    }

    // Returns 0 if no gift is chosen or the table has no row for it. `resetCount` takes 0 as no
    // limit of its own and allows up to `kMaxCount`.
    int maxNum() {
        const PlainRow* row = chosen() ? GD::giftData[chosen()->id] : nullptr;
        return row ? int((*row)["maxNum"].integer()) : 0;
    }
    void resetCount() {
        // The range has to be set for the newly chosen gift before the count.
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

    // Shows the chosen gift in the spotlight. A rare gift is animated, and a banner names the item that comes with it.
    void showRare() {
        const Gift* gift = chosen();
        const Item* item = gift ? GD::items[gift->id] : nullptr;
        const PlainRow* rare = gift ? GD::giftAnimi[gift->id] : nullptr;
        // Removes the animation of the gift chosen before, which would otherwise stay behind the
        // new one.
        node("Node_centerAnimi")->removeChildren();
        Skeleton* animation = nullptr;
        if (rare) {
            const Json& offset = (*rare)["offset"];
            // The offset is subtracted: an offset of 30 and -20 places the animation at -30 and
            // 20.
            animation = AM::addSpine(
                node("Node_centerAnimi"), (*rare)["animiPath"].text(),
                {.playName = (*rare)["bigName"].text(), .pos = Vec2{-offset[0].number(), -offset[1].number()}});
        }
        setVisible("hero", item && !animation);
        // Asks for a choice if the page has gifts but none is chosen. An empty page has the list's
        // own hint.
        setVisible("none", !gift && !page().gifts.empty());
        if (gift && !animation) setPicture("hero", "gift-large_" + std::to_string(gift->id));
        for (const char* part : {"banner", "rare", "tips"}) setVisible(part, animation);
        setVisible("receiver", !animation);
        // What follows fills the banner, which stays hidden without an animation.
        if (!animation) return;
        setText("rareName", item ? AM::plainName(item->itemName) : "");
        // `atoll` stops at the dash, so "42101-1" gives the item id 42101. If no item is found,
        // the extra picture and its name are hidden.
        const PlainRow* row = GD::giftData[gift->id];
        // "42101-1": item and number
        const Item* extra = row ? GD::items[std::atoll((*row)["myItem"].text().c_str())] : nullptr;
        for (const char* part : {"extra", "extraName"}) setVisible(part, extra);
        if (extra) setText("extraName", AM::plainName(extra->itemName));
    }

    // Collects the choice completely before the panel closes, because it reads the gift, the count
    // and `para_`. The event goes out after that, with a local copy that doesn't depend on the
    // panel.
    void send() {
        const Gift* gift = chosen();
        if (!gift) return TipMg::showTip(LG::userinfoTip::selectGift);
        Json choice{{"id", gift->id},
                    {"num", count_.count()},
                    {"costType", gift->costType},
                    {"pram", gift->price},
                    {"from", tab_}};
        // Hands the opener's own fields back with the choice, but leaves out those it didn't pass.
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
    bool canBack_ = true;  // false while the player types a number
};
Panels::Entry entry("SendGiftPanel", [](const Json& para) { return make<SendGiftPanel>(para); });
}  // namespace
