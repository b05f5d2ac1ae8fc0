// The shop of the carnival. Items of the game are credited at once. Real goods are sent to an address.

#include <set>

#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/bag/ItemTools.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/snakeCarnival/DeliveryAddress.h"
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// Each row begins with a drum of another colour.
constexpr int kColumns = 4, kDrums = 4, kNextRow = 2;
constexpr double kGap = 14, kMargin = 10;
constexpr double kRedirectDelay = 1;  // gives the player time to read the toast
constexpr double kThrowSeconds = 0.35, kThrowHeight = 120;

// One offer as the server describes it. Steps that run later, such as the dialog's callback, hold
// a copy, because loadData replaces the whole list.
struct Offer {
    // These are the server's numbers for "buyType" and "propType", so they must not be renumbered.
    // An unknown way to pay has neither a currency name nor an icon, and pay sends nothing for an
    // unknown kind of goods.
    enum BuyType { diamonds = 1, gold, coins };
    enum PropType { physical = 1, item };
    explicit Offer(const Json& row)
        : id(row["propId"]),
          name(row["name"].text()),
          picture(row["picUrl"].text()),
          buyType(int(row["buyType"].integer())),
          propType(int(row["propType"].integer())),
          price(row["buyNeed"].number()) {}

    std::string currency() const {
        switch (buyType) {
            case diamonds:
                return LG::carnival::diamond;
            case gold:
                return LG::carnival::coin;
            case coins:
                return LG::carnival::happyCoin;
            default:
                return "";
        }
    }
    // Null stands for an unknown currency. showOffer then leaves the cell's icon as the layout has
    // it.
    const char* icon() const {
        switch (buyType) {
            case diamonds:
                return "hall/money_2.png";
            case gold:
                return "hall/money_1.png";
            case coins:
                return "carnival/coin";
            default:
                return nullptr;
        }
    }
    // Subtracts the price, even if the shop has closed since. Carnival coins are then left alone, because a new window
    // loads their number itself.
    void charge(double cost, bool shopExists) const {
        if (buyType == diamonds) PD::setDiamond(-cost, true);
        if (buyType == gold) PD::setCoin(-cost, true);
        if (buyType == coins && shopExists)
            Events::dispatch(TM::UPDATE_HAPPY_COIN, Json{{"value", -cost}, {"add", true}});
    }

    Json id;
    std::string name, picture;
    int buyType, propType;
    double price;
};

class Shop : public CarnivalPage {
public:
    Shop() { setName("snakeCarnivalShop"); }

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalShop.csb");
        auto list = node("ScrollView_1");
        const double gapHeight = AM::getGapSize().height;
        list->setSize({list->width(), list->height() + 2 * gapHeight});
    }

    // An offer whose exchange got no answer stays in the list. The player's next tap repeats the request, and brings
    // the goods if they were already paid for.
    void loadData(const Json& data) override {
        const std::vector<Offer> oldOffers = std::exchange(offers_, {});
        for (const Json& row : data["list"]) offers_.emplace_back(row);
        // The position for the next offer that is kept: right behind its last predecessor from the
        // old list. If the old list is A, B, C, the new one is A, C, and B is unanswered, then A
        // sets the index to 1, B is inserted there, and the result is A, B, C again.
        ptrdiff_t index = 0;
        for (const Offer& offer : oldOffers) {
            const auto found = std::ranges::find(offers_, offer.id, &Offer::id);
            if (found != offers_.end()) index = found - offers_.begin() + 1;
            else if (unanswered_.contains(offer.id.text())) offers_.insert(offers_.begin() + index++, offer);
        }
        setVisible("empty", offers_.empty());
        auto view = node<ScrollView>("ScrollView_1");
        const Size cell = node("Image_item")->size();
        // Rounds up, so that a row that is not full counts too: 9 offers give (9 + 3) / 4 = 3
        // rows.
        const int rows = (int(offers_.size()) + kColumns - 1) / kColumns;
        // Has to come before the cells are placed, because their positions are measured down from
        // the inner height.
        view->setInnerSize({view->width(), std::max(view->height(), rows * cell.height + kMargin)});
        cells_.show(view, int(offers_.size()), [this, view, cell](int i) {
            Ref<Node> copy = node("Image_item")->clone();
            copy->setName("item_" + std::to_string(i + 1));
            copy->setVisible(true);
            copy->setAnchor({0, 1});
            // The anchor is the top left corner. Offer 5 is in column 5 % 4 = 1 and row 5 / 4 = 1,
            // so it stands one cell and one gap to the right and one cell down.
            copy->setPosition({kMargin + i % kColumns * (cell.width + kGap),
                               view->innerSize().height - kMargin - i / kColumns * cell.height});
            view->addChild(copy);
            showOffer(copy, i);
        });
    }

private:
    void showOffer(Node* cellNode, int index) {
        const ByName cell(cellNode);
        const Offer& offer = offers_[size_t(index)];
        // The first row has the drums 1, 2, 3, 4 and the second 3, 4, 1, 2, then the pattern
        // repeats. So a drum differs from those directly above and below it.
        const int drum = (index + index / kColumns * kNextRow) % kDrums + 1;
        cell.setPicture("drum", "carnival/drum-" + std::to_string(drum));
        cell.setText("Text_name", offer.name);
        // Json writes the number, because std::to_string would turn a price of 5 into "5.000000".
        cell.setText("Text_price", Json(offer.price).text());
        if (offer.icon()) cell.setPicture("Image_price", offer.icon());
        if (!offer.picture.empty()) AM::loadImage(cell.node<Image>("Image_icon"), offer.picture);
        // The handler keeps the index and reads the offer when the tap comes, so the cells must
        // follow the order of offers_.
        cellNode->onClick([this, index, cellNode] {
            AM::playSound(TM::CLICK_BUT);
            throwHoop(cellNode);
            confirmPurchase(offers_[size_t(index)]);
        });
    }

    // Throws a hoop around the tapped prize, and takes it off the previous one.
    void throwHoop(Node* cell) {
        for (Node* each : {hooped_.get(), cell}) {
            if (!each) continue;
            for (const char* half : {"hoop_back", "hoop"}) {
                auto hoop = each->find(half);
                hoop->setVisible(each == cell);
                if (each != cell) continue;
                hoop->stopActions();
                // emplace stores the resting position at the first throw and returns that stored
                // one on later throws. If the position were read each time, a tap during a throw
                // would take a point in mid-air as the end. One entry for each half serves all
                // cells, since they are clones of the same node.
                const Vec2 end = hoopPositions_.emplace(half, hoop->position()).first->second;
                hoop->setPosition(end + Vec2{0, kThrowHeight});
                hoop->run(Act::ease(Ease::bounceOut, Act::moveTo(kThrowSeconds, end)));
            }
        }
        hooped_ = cell;
    }

    // Asks the player before anything is paid or sent. For a gift pack the question also lists
    // what is inside.
    void confirmPurchase(const Offer& offer) {
        std::string contents;  // of a gift pack
        // The contents start on a new line and are separated by "、", as in "Ax1、Bx2". Entries that
        // the item table does not know are left out.
        if (const Item* item = GD::items[offer.id.integer()]; item && BD::isBox(item->itemTpye))
            for (const auto& entry : ItemTools::splitPram(*item))
                if (const Item* content = GD::items[entry.id])
                    contents += (contents.empty() ? "\n" : "、") + AM::plainName(content->itemName) + "x" +
                                std::to_string(entry.num);
        const std::string question = LG::carnival::exchangeTip[0] + Json(offer.price).text() + offer.currency() +
                                     LG::carnival::exchangeTip[1] + offer.name + LG::carnival::exchangeTip[2] +
                                     contents;
        // The dialog takes rich text, so the question is escaped to keep characters in the names
        // from being read as markup.
        DialogMg::showDialog(RichText::escaped(question),
                             {.showType = DialogMg::custom,
                              .func = ifValid(this, [this, offer] { after(0, [this, offer] { pay(offer); }); }),
                              .cofirmText = LG::confirm,
                              .cancelText = LG::cancel});
    }

    // Whatever is not paid in diamonds or gold is measured against the carnival coins.
    double balance(const Offer& offer) {
        if (offer.buyType == Offer::diamonds) return PD::user.diamond;
        if (offer.buyType == Offer::gold) return PD::user.coin;
        return SnakeCarnival::of(this)->happyCoin();
    }

    void pay(const Offer& offer) {
        // An unanswered offer passes even if the balance is too low, because its price may already
        // have been taken. Otherwise a player who spent his last coins on it could not repeat the
        // request.
        if (balance(offer) < offer.price && !unanswered_.contains(offer.id.text())) {
            TipMg::showTip(AM::formatText(LG::carnival::notInEnough, {offer.currency()}));
            after(kRedirectDelay, [this, offer] { openMoneySource(offer); });
        } else if (offer.propType == Offer::item) {
            exchange(offer, {});
        } else if (offer.propType == Offer::physical) {
            // The address is saved before the exchange is sent, so the next form starts with it
            // whether or not this exchange succeeds.
            auto onConfirmed = [this, offer](const DeliveryAddress& address, BaseGame& form) {
                form.close();
                address.save();
                exchange(offer, address);
            };
            SnakeCarnival::of(this)->popPanel()->addChild(
                makeAddressForm(DeliveryAddress::saved(), ifValid(this, onConfirmed)));
        }
    }

    void openMoneySource(const Offer& offer) {
        auto window = SnakeCarnival::of(this);
        // "need" is the missing amount: a price of 100 with 30 diamonds at hand gives 70.
        if (offer.buyType == Offer::diamonds)
            Panels::open("BuyDiamondPanel", {{"need", offer.price - PD::user.diamond}}, window->popPanel());
        else if (offer.buyType == Offer::gold) Panels::open("ActCenterPanel", {{"selType", -1}}, window->popPanel());
        else window->changeTab(SnakeCarnival::task);
    }

    // Handles the reply in two parts. `apply` books the cost and the goods, and holds the shop
    // weakly because it can do without it. `show` deals with this page and its messages, and uses
    // this. The address matters for real goods only.
    void exchange(const Offer& offer, const DeliveryAddress& address) {
        const bool isShipped = offer.propType == Offer::physical;
        Json params = isShipped ? address.toJson() : Json::object();
        params.set("propId", offer.id);
        auto apply = [offer, isShipped, shop = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            // A reply marked as repeated charges nothing here. Otherwise the amount is the one
            // that the server reports, not the price shown in the list.
            if (!reply["repeated"].flag()) offer.charge(reply.data()["costCoin"].number(), ::isValid(shop));
            if (isShipped) return Events::dispatch(TM::UPDATE_HAPPY_ORDER);
            Json won = reply.data();
            // A reply that does not name the goods is shown as one piece of the offer itself.
            if (!won.has("prop")) won.set("prop", Json::list({Json{{"id", offer.id}, {"num", 1}}}));
            AM::showCommonAward(won);
        };
        const Item* item = GD::items[offer.id.integer()];
        // After an exchange of such an offer the page is loaded again, because the offer may be
        // gone from the server's list.
        const bool isSoldOnce = isShipped || (item && item->itemTpye == BD::SKIN_FIGHT);
        // Noted before the request is sent, so that the id is already there if no answer comes.
        // Both a success and a refusal count as answers and remove it.
        unanswered_.insert(offer.id.text());
        auto show = [this, offer, isShipped, isSoldOnce](const Reply& reply) {
            // Has to come before the page is loaded again, because loadData keeps a vanished offer
            // for as long as its id is noted here.
            if (!reply.unanswered()) unanswered_.erase(offer.id.text());
            if (isSoldOnce) SnakeCarnival::of(this)->loadPage(SnakeCarnival::shop);
            if (reply.ok()) {
                if (isShipped) TipMg::showTip(LG::carnival::changeItemSuccessTip);
                return;
            }
            TipMg::showTip(reply.message());
            if (!reply.unanswered()) return;
            // The goods may have been exchanged nevertheless.
            SnakeCarnival::of(this)->reloadCoins();
            if (isShipped) Events::dispatch(TM::UPDATE_HAPPY_ORDER);
        };
        // No single button belongs to this request, so the whole list is named to be disabled with
        // it.
        Machine::claim(nullptr, "carnival_orderExchange", params,
                       {.apply = apply, .show = show, .alsoDisabled = node("ScrollView_1")});
    }

    std::vector<Offer> offers_;
    std::set<std::string> unanswered_;  // ids of offers whose exchange has got no answer yet
    OneByOne cells_;
    // Held weakly, because the cell may be removed when the list is built again. throwHoop then
    // finds null and skips it.
    Weak<Node> hooped_;
    std::map<std::string, Vec2> hoopPositions_;  // of the hoop's two halves in a cell, by their names
};
}  // namespace

Ref<CarnivalPage> makeCarnivalShop() { return make<Shop>(); }
