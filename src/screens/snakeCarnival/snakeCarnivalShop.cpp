// The goods of the season, for diamonds, gold or carnival coins. Some are of this game and are there at once, others are sent
// to an address.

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
constexpr int kColumns = 4, kDrums = 4, kNextRow = 2;  // each row begins with another drum
constexpr double kBetween = 14, kMargin = 10;
constexpr double kRedirectDelay = 1;  // the notice is read first
constexpr double kThrowSeconds = 0.35, kThrowHeight = 120;

struct Offer {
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
        return buyType == diamonds ? LG::carnival::diamond
               : buyType == gold   ? LG::carnival::coin
               : buyType == coins  ? LG::carnival::happyCoin
                                   : "";
    }
    const char* icon() const {
        return buyType == diamonds ? "hall/money_2.png"
               : buyType == gold   ? "hall/money_1.png"
               : buyType == coins  ? "carnival/coin"
                                   : nullptr;
    }
    // What the server has charged, also when the shop has gone by now. Carnival coins are the window's own, and another one
    // has counted them afresh.
    void charge(double cost, bool windowStays) const {
        if (buyType == diamonds) PD::setDiamond(-cost, true);
        if (buyType == gold) PD::setCoin(-cost, true);
        if (buyType == coins && windowStays)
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
        const double more = AM::getGapSize().height;
        list->setSize({list->width(), list->height() + 2 * more});
    }

    // A good whose exchange nobody has answered stays in its place: its next tap brings what may be paid already.
    void loadData(const Json& data) override {
        const std::vector<Offer> before = std::exchange(goods_, {});
        for (const Json& row : data["list"]) goods_.emplace_back(row);
        ptrdiff_t place = 0;
        for (const Offer& good : before) {
            const auto now = std::ranges::find(goods_, good.id, &Offer::id);
            if (now != goods_.end()) place = now - goods_.begin() + 1;
            else if (unanswered_.contains(good.id.text())) goods_.insert(goods_.begin() + place++, good);
        }
        setVisible("empty", goods_.empty());
        auto view = node<ScrollView>("ScrollView_1");
        const Size cell = node("Image_item")->size();
        const int rows = (int(goods_.size()) + kColumns - 1) / kColumns;
        view->setInnerSize({view->width(), std::max(view->height(), rows * cell.height + kMargin)});
        cells_.show(view, int(goods_.size()), [this, view, cell](int i) {
            Ref<Node> look = node("Image_item")->clone();
            look->setName("item_" + std::to_string(i + 1));
            look->setVisible(true);
            look->setAnchor({0, 1});
            look->setPosition({kMargin + i % kColumns * (cell.width + kBetween),
                               view->innerSize().height - kMargin - i / kColumns * cell.height});
            view->addChild(look);
            showOffer(look, i);
        });
    }

private:
    void showOffer(Node* look, int index) {
        const ByName cell(look);
        const Offer& good = goods_[size_t(index)];
        const int drum = (index + index / kColumns * kNextRow) % kDrums + 1;
        cell.setPicture("drum", "carnival/drum-" + std::to_string(drum));
        cell.setText("Text_name", good.name);
        cell.setText("Text_price", Json(good.price).text());
        if (good.icon()) cell.setPicture("Image_price", good.icon());
        if (!good.picture.empty()) AM::loadImage(cell.node<Image>("Image_icon"), good.picture);
        look->onClick([this, index, look] {
            AM::playSound(TM::CLICK_BUT);
            throwHoop(look);
            confirmPurchase(goods_[size_t(index)]);
        });
    }

    // Around the prize that was tapped; the one before is free again.
    void throwHoop(Node* cell) {
        for (Node* each : {hooped_.get(), cell}) {
            if (!each) continue;
            for (const char* half : {"hoop_back", "hoop"}) {
                auto hoop = each->find(half);
                hoop->setVisible(each == cell);
                if (each != cell) continue;
                hoop->stopActions();
                const Vec2 home = homes_.emplace(half, hoop->position()).first->second;
                hoop->setPosition(home + Vec2{0, kThrowHeight});
                hoop->run(Act::ease(Ease::bounceOut, Act::moveTo(kThrowSeconds, home)));
            }
        }
        hooped_ = cell;
    }

    void confirmPurchase(const Offer& good) {
        std::string inside;  // of a gift pack
        if (const Item* item = GD::items[good.id.integer()]; item && BD::isBox(item->itemTpye))
            for (const auto& one : ItemTools::splitPram(*item))
                if (const Item* part = GD::items[one.id])
                    inside +=
                        (inside.empty() ? "\n" : "、") + AM::plainName(part->itemName) + "x" + std::to_string(one.num);
        const std::string question = LG::carnival::exchangeTip[0] + Json(good.price).text() + good.currency() +
                                     LG::carnival::exchangeTip[1] + good.name + LG::carnival::exchangeTip[2] + inside;
        DialogMg::showDialog(RichText::escaped(question),
                             {.showType = DialogMg::custom,
                              .func = ifValid(this, [this, good] { after(0, [this, good] { pay(good); }); }),
                              .cofirmText = LG::confirm,
                              .cancelText = LG::cancel});
    }

    double balance(const Offer& good) {
        return good.buyType == Offer::diamonds ? PD::user.diamond
               : good.buyType == Offer::gold   ? PD::user.coin
                                               : SnakeCarnival::of(this)->happyCoin();
    }

    void pay(const Offer& good) {
        if (balance(good) < good.price && !unanswered_.contains(good.id.text())) {
            TipMg::showTip(AM::formatText(LG::carnival::notInEnough, {good.currency()}));
            after(kRedirectDelay, [this, good] { openMoneySource(good); });
        } else if (good.propType == Offer::item) {
            exchange(good, {});
        } else if (good.propType == Offer::physical) {
            auto confirmed = [this, good](const DeliveryAddress& address, BaseGame& form) {
                form.close();
                address.save();
                exchange(good, address);
            };
            SnakeCarnival::of(this)->popPanel()->addChild(
                makeAddressForm(DeliveryAddress::saved(), ifValid(this, confirmed)));
        }
    }

    // To where there is more of it.
    void openMoneySource(const Offer& good) {
        auto window = SnakeCarnival::of(this);
        if (good.buyType == Offer::diamonds)
            Panels::open("BuyDiamondPanel", {{"need", good.price - PD::user.diamond}}, window->popPanel());
        else if (good.buyType == Offer::gold) Panels::open("ActCenterPanel", {{"selType", -1}}, window->popPanel());
        else window->changeTab(SnakeCarnival::task);
    }

    void exchange(const Offer& good, const DeliveryAddress& address) {
        const bool sent = good.propType == Offer::physical;
        Json params = sent ? address.toJson() : Json::object();
        params.set("propId", good.id);
        auto book = [good, sent, shop = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            if (!reply["repeated"].flag()) good.charge(reply.data()["costCoin"].number(), ::isValid(shop));
            if (sent) return Events::dispatch(TM::UPDATE_HAPPY_ORDER);
            Json won = reply.data();
            if (!won.has("prop")) won.set("prop", Json::list({Json{{"id", good.id}, {"num", 1}}}));
            AM::showCommonAward(won);
        };
        const Item* item = GD::items[good.id.integer()];
        const bool once = sent || (item && item->itemTpye == BD::SKIN_FIGHT);
        unanswered_.insert(good.id.text());
        auto show = [this, good, sent, once](const Reply& reply) {
            if (!reply.unanswered()) unanswered_.erase(good.id.text());
            if (once) SnakeCarnival::of(this)->loadPage(SnakeCarnival::shop);
            if (reply.ok()) return sent ? TipMg::showTip(LG::carnival::changeItemSuccessTip) : void();
            TipMg::showTip(reply.message());
            if (!reply.unanswered()) return;  // else it may have been exchanged all the same
            SnakeCarnival::of(this)->reloadCoins();
            if (sent) Events::dispatch(TM::UPDATE_HAPPY_ORDER);
        };
        Machine::claim(nullptr, "carnival_orderExchange", params,
                       {.apply = book, .show = show, .others = node("ScrollView_1")});
    }

    std::vector<Offer> goods_;
    std::set<std::string> unanswered_;  // by their ids
    OneByOne cells_;
    Weak<Node> hooped_;
    std::map<std::string, Vec2> homes_;
};
}  // namespace

Ref<CarnivalPage> makeCarnivalShop() { return make<Shop>(); }
