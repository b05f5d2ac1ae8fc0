// The shop for classic skins, a doll's house with a room for each. The lamp is on in the room of the worn skin.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/four/FourShared.h"

namespace {
// kBought is added to a skin's id, so the analytics can tell a granted purchase from a tap: skin 7
// is reported as 7 on the tap and as 100007 once it is granted.
constexpr int kPage = 1604005, kBought = 100000;
constexpr int kColumns = 3, kMinRooms = 6;  // rooms without a skin look unfinished
constexpr double kGap = 10;
constexpr const char* kWalls[] = {"fourshop/room-blue", "fourshop/room-peach", "fourshop/room-violet"};
constexpr const char* kUnfinishedRooms[] = {"fourshop/room-paint", "fourshop/room-blocks"};

struct Skin {
    // Only the value 1 of "state" and "buy_type" counts. With any other number the skin is not
    // owned or not for sale.
    explicit Skin(const Json& row)
        : id(row["id"].integer()),
          name(row["skinName"].text()),
          worn(row["fighting"].flag()),
          owned(row["state"].integer() == 1),
          sold(row["buy_type"].integer() == 1),
          price(row["buy_need"].integer()),
          dress(row["dressNum"].integer()) {}
    std::string picture() const { return "fourshop_s" + std::to_string(id) + ".png"; }
    int64_t id;
    std::string name;
    bool worn, owned, sold;
    int64_t price, dress;
};

// request() fills skins_, and build() then makes the rooms in the same order, so an index into
// skins_ also finds the room. Tap handlers keep this index and no reference, because a reload
// replaces the vector's elements.
class FourShopPanel : public BaseGame {
public:
    void onEnter() override {
        load("four/shop/FourShop.csb");
        AM::fitBg(node("bgimg"));
        for (const char* part : {"bgimg", "bg"}) AM::nodeAction(node(part));
        trackVisit(kPage);
        listen(TM::UPDATE_DIAMOND, [this] { showDiamonds(); });
        showDiamonds();
        request();
    }

private:
    void request() {
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Cleared only after a good reply, so a failed reload leaves the old rooms with the
            // skins that their handlers index.
            skins_.clear();
            for (const Json& row : reply.data()["list"]) skins_.emplace_back(row);
            build();
        };
        loadWithRetry(
            this, [=, this] { Machine::requestMsg("classic_shop_list", {}, ifValid(this, onReply)); }, "scroll");
    }

    void showDiamonds() { setText("diamonds/count", PD::user.diamond_str); }

    void build() {
        auto scroll = node<ScrollView>("scroll");
        scroll->removeChildren();
        // With four skins, the indexes 4 and 5 become unfinished rooms. With eight skins there are
        // eight rooms, and the last row stays one short.
        const int rooms = std::max(kMinRooms, int(skins_.size()));
        for (int i = 0; i < rooms; ++i) {
            Ref<Node> room = Layouts::load("four/shop/pf_shop.csb")->find("item")->detach();
            const Size size = room->size();
            // Rounds up: seven rooms give (7 + 2) / 3 = 3 rows, six give 2.
            const int rows = (rooms + kColumns - 1) / kColumns;
            // Half a room and a gap at both ends, plus one step for each further row. Two rows of
            // rooms 200 high need 2 * (10 + 100) + 210 = 430. The view's own height is the
            // minimum, so that a few rooms still start at its top.
            const double height =
                std::max(scroll->height(), 2 * (kGap + size.height / 2) + (rows - 1) * (size.height + kGap));
            // The inner size depends on a room's size, so it is set once the first room has been
            // loaded. The others come from the same layout.
            if (i == 0) scroll->setInnerSize({scroll->width(), height});
            room->setName(std::to_string(i + 1));
            // Rooms run from left to right and from the top down, and y grows upwards. With rooms
            // of 100 by 200, index 4 is in column 1 and row 1: x = 10 + 50 + 110 = 170, y = height
            // - (10 + 100 + 210) = height - 320.
            room->setPosition({kGap + size.width / 2 + i % kColumns * (size.width + kGap),
                               height - (kGap + size.height / 2 + i / kColumns * (size.height + kGap))});
            // Must come before showSkin(), which finds the room by its name among the children of
            // the scroll view.
            scroll->addChild(room);
            if (i < int(skins_.size())) showSkin(i);
            else ByName(room).setPicture("unsel", kUnfinishedRooms[i % 2]);
            if (i >= int(skins_.size())) ByName(room).setVisible("tenant", false);
        }
        showWorn();
    }

    ByName room(int index) { return ByName(node("scroll")->child(std::to_string(index + 1))); }

    // Sets what stays the same while the room exists. The parts that change with wearing or buying
    // are left to showState(), which can then be called again alone.
    void showSkin(int index) {
        const Skin& skin = skins_[size_t(index)];
        const ByName view = room(index);
        view.setPicture("unsel", kWalls[index % 3]);
        view.setText("name", skin.name);
        view.setPicture("img", skin.picture());
        view.setVisible("dress", skin.dress > 0);
        view.setText("dress/v", std::to_string(skin.dress));
        view.setText("btn_buy/v", std::to_string(skin.price));
        view.onTap("btn_setfight", [this, index] { wearSkin(index); });
        view.node("btn_buy")->onClick([this, index] { buy(index); });
        showState(index);
    }

    // The lamp, and the button that fits the skin's state.
    void showState(int index) {
        const Skin& skin = skins_[size_t(index)];
        const ByName view = room(index);
        // At most one of the three buttons shows. Worn comes before owned, and a skin that is
        // neither worn, owned nor for sale has no button.
        view.setVisible("sel", skin.worn);
        view.setVisible("btn_fighting", skin.worn);
        view.setVisible("btn_setfight", !skin.worn && skin.owned);
        view.setVisible("btn_buy", !skin.worn && !skin.owned && skin.sold);
    }

    void showWorn() {
        // If several skins are marked as worn, the first one counts. If none is, both parts are
        // hidden and their old content doesn't matter.
        const auto worn = std::ranges::find_if(skins_, &Skin::worn);
        for (const char* part : {"own", "worn"}) setVisible(part, worn != skins_.end());
        if (worn == skins_.end()) return;
        setText("own/name", worn->name);
        const std::string large = "fourshop/own-" + std::to_string(worn->id);
        // Skin 7 uses "fourshop/own-7" if that picture is declared, otherwise the same
        // "fourshop_s7.png" as in its room.
        setPicture("worn", Pictures::isDeclared(large) ? large : worn->picture());
        // A short squash and stretch that ends at the normal scale, so it can run again after the
        // next change of skin.
        node("worn")->run(
            Act::sequence({Act::scaleTo(0.08, 1.06, 0.92), Act::scaleTo(0.1, 0.97, 1.04), Act::scaleTo(0.1, 1)}));
    }

    // The reply is handled in two parts: `apply` keeps just the id and updates the player's data
    // without the panel, while `show` needs the panel's rooms.
    void wearSkin(int index) {
        const int64_t id = skins_[size_t(index)].id;
        Machine::claim(room(index).node("btn_setfight"), "classic_set_skin", {{"skinId", id}},
                       {.apply =
                            [id](const Reply& reply) {
                                if (reply.ok()) FourPlayer::setSkin(id);
                            },
                        .show =
                            [this, index](const Reply& reply) {
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                // All rooms are updated, because the skin worn before must lose
                                // its lamp and get its button back.
                                for (int i = 0; i < int(skins_.size()); ++i) {
                                    skins_[size_t(i)].worn = i == index;
                                    showState(i);
                                }
                                showWorn();
                            },
                        .alsoDisabled = node("scroll")});
    }

    void buy(int index) {
        const Skin& skin = skins_[size_t(index)];
        // Reported before the price is checked, so taps by players who can't pay count too.
        Four::trackClick(kPage, skin.id);
        // A price equal to the player's diamonds can be paid. If they fall short, the diamond shop
        // opens and no purchase is requested.
        if (double(skin.price) > PD::user.diamond) {
            Panels::open("ShopPanel", {}, this);
            return;
        }
        // Copies the id and the price, since `skin` refers to an element of skins_, which a reload
        // may replace before the reply.
        auto onGranted = [id = skin.id, price = skin.price](const Json&) {
            Four::trackClick(kPage, kBought + id);
            PD::setDiamond(-double(price), true);
        };
        auto onSuccess = [this, index] {
            // Buying doesn't put the skin on: the room changes from the buy button to the one that
            // calls wearSkin().
            skins_[size_t(index)].owned = true;
            showState(index);
        };
        AM::claimAward(room(index).node("btn_buy"), "classic_buy", {{"skinId", skin.id}},
                       {.onGranted = onGranted,
                        .onSuccess = onSuccess,
                        .reload = [this] { request(); },
                        .alsoDisabled = node("scroll")});
    }

    std::vector<Skin> skins_;
};
Panels::Entry entry("FourShopPanel", [](const Json&) { return make<FourShopPanel>(); });
}  // namespace
