// The shop of revive cards: for an advert now and then, for diamonds or for money. Each card lies in a lotus, which is
// open while the card can be had.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooDear.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/FirstLoad.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/hall/Texts.h"

namespace {
constexpr int kPage = 1660001;
constexpr const char *kAdTapped = "100", *kAdWatched = "101", *kExchanges = "200", *kExchanged = "201";
constexpr const char* kOffer = "hall/revive/offer.csb";
constexpr double kGap = 14, kIconScale = 1.9, kVipMark = 0.9;
constexpr int kHeap[] = {2, 4, 8, 10};  // from so many on a further card lies behind the first
constexpr double kBehind = 1.4;
constexpr int64_t kUnlimited = -1;

struct Offer {
    enum Kind { advert = 1, diamonds, money };
    explicit Offer(const Json& record)
        : id(record["id"]),
          kind(kindOf(record["type"].integer())),
          limited(record["limit"].integer(kUnlimited) != kUnlimited),
          left(record["limit"].integer() - record["exchangeNum"].integer()),
          cost(record["cost"].number()),
          cooling(record["exchangeTime"].integer() > 1),
          again(PD::momentIn(record["exchangeTime"].integer()) - 2),
          product(record["shop"][0]) {
        const auto reward = AM::splitStrI(record["reward"].text());
        if (reward.size() > 1 && reward[0] && reward[1]) item = int64_t(*reward[0]), count = int64_t(*reward[1]);
        const Json& sold = product["prop"][0];
        if (kind == money && sold.isObject()) item = sold["id"].integer(), count = sold["num"].integer();
    }
    static Kind kindOf(int64_t type) { return type == advert || type == diamonds ? Kind(type) : money; }
    bool usedUp() const { return limited && left <= 0; }
    bool cools() const { return kind == advert && !usedUp() && cooling; }

    Json id;
    Kind kind;
    bool limited;
    int64_t left;   // today
    double cost;    // diamonds
    bool cooling;   // the next advert can't be seen yet,
    int64_t again;  // but then, by the server's clock
    Json product;
    int64_t item = 0, count = 0;
};

struct Wording {
    const char *button, *left, *usedUp;
};
Wording wordsOf(Offer::Kind kind) {
    using namespace LG::reviveShop;
    if (kind == Offer::advert) return {"btn_ad", claimsLeft, claimedAll};
    if (kind == Offer::diamonds) return {"btn_diamond", exchangesLeft, exchangedAll};
    return {"btn_money", purchasesLeft, ""};
}

class ReviveShop : public BaseGame {
public:
    ReviveShop() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
        load("hall/revive/revivePanel.csb");
        AM::placeMusic(this, "evening");
        AM::fitBg(node("sky"));
        AM::setSize(node("offers"), 1);
        AM::setPos(node("btn_cancel"), {1, 1});
        AM::setPos(node("held"), {-1, 1});
        AM::setPos(node("title"), {0, 1});
        AM::nodeAction(node("bg"));
        onTap("btn_cancel", [this] { close(); });
        listen(TM::UPDATE_DIAMOND, [this] { showHeld(); });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showHeld(); });
        onForeground([this](int64_t) { request(); });
        onNewDay([this] { request(); });
        showHeld();
        request();
    }

private:
    void showHeld() {
        setText("cards", std::to_string(BD::GetReviveCardInfo().total));
        setText("diamonds", PD::user.diamond_str);
    }

    // --- The offers

    void request() {
        auto answered = [this, number = ++asked_](const Reply& reply) {
            if (number != asked_) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Offer> offers;
            for (const Json& record : reply.data())
                if (record["isOpen"].text() == "1") offers.emplace_back(record);
            std::ranges::stable_sort(offers, {},
                                     [](const Offer& one) { return std::pair(one.usedUp(), one.id.integer()); });
            show(offers);
        };
        firstLoad(this, [=, this] { Machine::requestMsg("getConf", {}, alive(this, answered)); });
    }

    void show(const std::vector<Offer>& offers) {
        auto list = node<ListView>("offers");
        list->clear();
        double width = -kGap;
        for (const Offer& offer : offers) {
            Ref<Node> tile = Layouts::load(kOffer);
            tile->setName("offer_" + offer.id.text());
            fill(tile, offer);
            width += tile->width() + kGap;
            list->push(tile);
        }
        const double inset = std::max(kGap, (list->width() - width) / 2);
        list->setMargins(inset, inset);
    }

    void fill(Node* tile, const Offer& offer) {
        const ByName view(tile);
        const auto icon = AM::getItemIcon(offer.item);
        view.setVisible("icon", icon.has_value());
        if (icon) AM::showItemIcon(view.node<Image>("icon"), *icon, kIconScale);
        for (size_t i = 0; icon && i < std::size(kHeap); ++i)
            if (offer.count >= kHeap[i])
                AM::showItemIcon(view.node<Image>("more_" + std::to_string(i + 1)), *icon, kBehind);
        view.setText("name", icon ? AM::plainName(icon->item->itemName) : "");
        view.setText("count", offer.count > 0 ? "x" + std::to_string(offer.count) : "");

        const Wording words = wordsOf(offer.kind);
        const bool open = !offer.usedUp() && !offer.cools();
        for (const char* button : {"btn_ad", "btn_diamond", "btn_money"})
            view.setVisible(button, open && button == std::string(words.button));
        view.setVisible("left", open && offer.limited);
        view.setText("left", words.left + std::to_string(offer.left));
        view.setVisible("soldOut", offer.usedUp() && offer.kind == Offer::money);
        view.setVisible("note", !open && offer.kind != Offer::money);
        view.setText("noteText", words.usedUp);
        AM::playAction(tile, kOffer, {.actionName = open ? "opens" : "closed", .autoRemove = false});
        if (offer.cools())
            startCountDown(view.node<Text>("noteText"), offer.again,
                           {.callback = [this] { request(); },
                            .words = [](int64_t left) { return AM::fmTime2(double(left)) + LG::reviveShop::later; }});
        AM::checkAdState(view.node("btn_ad/icon"), [](Node* mark) { mark->setScale(kVipMark); });
        view.setText("cost", AM::formatValue(offer.cost));
        const bool sold = offer.product["id"].integer() != 0;
        if (sold) view.setText("price", offer.product["price"].text() + LG::reviveShop::yuan);
        view.node("btn_money")->setEnabled(sold);
        view.onTap(words.button, [this, tile, offer] { take(ByName(tile).node(wordsOf(offer.kind).button), offer); });
    }

    // --- Taking one. Nothing else can be taken until that has ended.

    void take(Node* button, const Offer& offer) {
        if (offer.kind == Offer::money) return buy(offer.product);
        const bool byAdvert = offer.kind == Offer::advert;
        if (!byAdvert && AM::moneyNoEnoughTip(this, AM::Money::diamonds, offer.cost)) return;
        dot(byAdvert ? kAdTapped : kExchanges);
        Json asked{{"id", offer.id}};
        if (!byAdvert) asked.set("num", offer.count);
        AM::claimAward(
            button, byAdvert ? "seeAdGetReward" : "exchange", asked,
            {.booked =
                 [byAdvert](const Json&) { byAdvert ? Events::dispatch(TM::UPDATE_REVIVE_CARD) : dot(kExchanged); },
             .afresh = [this] { request(); },
             .others = node("offers"),
             .ad = byAdvert ? TM::AD_KSPDHFHK : "",
             .watched = [] { dot(kAdWatched); }});
    }
    void buy(const Json& product) {
        PMG::buy(this, Purchase::of(product),
                 [product](ReviveShop* here) {
                     TipMg::showTip(LG::buySuccess);
                     AM::showCommonAward(product, {.hidden = !here});
                     if (here) here->request();
                 },
                 {.unsure = [this] { request(); }});
    }
    static void dot(const char* what) { Machine::pageDot(kPage, GPD::TYPE_CLICK, what); }

    int asked_ = 0;
};

Panels::Entry entry("revivePanel", [](const Json&) { return make<ReviveShop>(); });
}  // namespace
