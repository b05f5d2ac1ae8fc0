// The player's orders, in two lists: those that are reviewed or shipped, and those that are finished. The player can
// correct the address of an order while the server allows it.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/DeliveryAddress.h"
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/screens/snakeCarnival/Texts.h"
#include "src/screens/snakeCarnival/TwoLists.h"

namespace {
// Shows the player's orders in two lists and lets him correct an address, follow a parcel or
// confirm its receipt. An Order is made from the record whenever a cell is filled, and the
// handlers of the cell's buttons copy what they need from it. Changes on the server are announced
// by TM::UPDATE_HAPPY_ORDER, on which the window loads both lists again. A corrected address in
// the list of undone orders takes a shorter way: it is written into the loaded records, and the
// lists are shown again without a request.
constexpr Color kGreen{14, 163, 25}, kRed{244, 63, 21};
constexpr const char* kNoPicture = "common/bg_2.png";
constexpr double kPictureWidth = 136;  // largest width that fits into the frame
constexpr int kReceiverWidth = 16;     // maximum width of the receiver's name, where a Chinese character counts twice

struct Order {
    // The server's numbers are compared with these values, 0 to 5, so their order must stay.
    // showState also relies on `completed` being the highest.
    enum Status { inReview, shipping, refusedByRisk, refusedByAdmin, wrongInfo, completed };
    explicit Order(const Json& row)
        : id(row["id"]),
          status(int(row["status"].integer())),
          editable(row["is_edit"].integer() == 1),
          goods(row["tradeName"].text()),
          picture(row["picUrl"].text()),
          address{row["real_name"].text(), row["mobile"].text(), row["address"].text()} {}
    Json id;
    int status;
    bool editable;
    std::string goods, picture;
    // Filled by position with the name, the phone number and the address, so the constructor
    // depends on the order of these fields in DeliveryAddress.
    DeliveryAddress address;
};

// Tells the player why a request has failed, by the code of the reply. If the order has changed on the server, also
// loads the orders again.
struct FailureText {
    int64_t code;
    const char* text;
};
// `text` is the fallback, which is shown unless one of the listed failures has the code of the
// reply.
void showFailure(const Reply& reply, std::initializer_list<FailureText> failures, const char* text) {
    const int64_t code = reply["code"].integer();
    for (const FailureText& failure : failures)
        if (code == failure.code) text = failure.text;
    TipMg::showTip(text);
    // A request without an answer may have been carried out nevertheless, so the orders are loaded
    // again in that case too.
    if (reply.unanswered() || code == ReplyCode::noSuchOrder || code == ReplyCode::wrongOrderState)
        Events::dispatch(TM::UPDATE_HAPPY_ORDER);
}

class Orders : public BaseGame {
public:
    Orders() { setName("snakeCarnivalOrderHistory"); }

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalOrderHistory.csb");
        setVisible("notice", !PD::serviceNotice.empty());
        AM::showServiceNotice(node<Text>("notice/text"));
        lists_.build(
            *this, "snakeCarnival/order.csb",
            {{{&PD::happyUndoneOrderData, AM::getHappyUndoneList}, {&PD::happyDoneOrderData, AM::getHappyDoneList}}},
            [this](ListCell& cell, const Json& record, int tab) { showOrder(cell, Order(record), tab == 1); });
        // The shop sends this event too, after an exchange of real goods, so that a new order
        // appears while this window is open.
        listen(TM::UPDATE_HAPPY_ORDER, [this] { lists_.reload(); });
    }

private:
    void showOrder(ListCell& cell, const Order& order, bool done) {
        showAddress(cell, order.address);
        cell.setText("Text_name", order.goods);
        showState(cell, order, done);
        auto picture = cell.node<Image>("picture");
        // The scale follows from the width of the picture that is set at the moment, so it is
        // worked out for the placeholder and again for the loaded picture. A width of 272 gives
        // 136 / 272 = 0.5, and a width of 100 gives 1, since pictures are not enlarged.
        auto fit = [picture] { picture->setScale(std::min(1.0, kPictureWidth / picture->width())); };
        picture->setPicture(std::string(kNoPicture));
        fit();
        if (!order.picture.empty()) AM::loadImage(picture, order.picture, {}, fit);

        const bool shipping = !done && order.status == Order::shipping;
        // The server's permission alone is not enough: an undone order must also be in review, and
        // a finished one must have been refused for wrong information.
        cell.setVisible("btn_edit", order.editable && order.status == (done ? Order::wrongInfo : Order::inReview));
        cell.setVisible("btn_logistics", shipping);
        cell.setVisible("btn_confirm", shipping);
        // `order` refers to a temporary that ends when the cell has been filled, so the handlers
        // capture the order or its id by value.
        cell.onTap("btn_edit", [this, order, done] { edit(order, done); });
        cell.onTap("btn_logistics", [this, id = order.id] {
            Panels::open("snakeCarnivalLogistics", {{"order_id", id}}, SnakeCarnival::of(this)->popPanel());
        });
        cell.onTap("btn_confirm",
                   [this, id = order.id, button = cell.node("btn_confirm").get()] { confirm(button, id); });
    }

    static void showAddress(const ByName& cell, const DeliveryAddress& address) {
        cell.setText("Text_receiver", LG::ordertip::shouhuoren + AM::fmtStrByte(address.name, kReceiverWidth));
        cell.setText("Text_address", LG::ordertip::lianxidizhi + address.address);
        cell.setText("Text_phone", LG::ordertip::lianxidianhua + address.phone);
    }

    // In the undone list, status 1 reads `fahuozhong` in green, 0 reads `shenhezhong` in red, and
    // others read `jujue` in red. In the done list, 5 reads `yiwancheng` in green and 2 to 4 read
    // `jujue` in red, while 0, 1 and numbers above 5 hide the text.
    static void showState(const ByName& cell, const Order& order, bool done) {
        const bool isActive = order.status == Order::inReview || order.status == Order::shipping,
                   isPositive = order.status == (done ? Order::completed : Order::shipping);
        const char* text = LG::ordertip::jujue;
        if (isPositive) text = done ? LG::ordertip::yiwancheng : LG::ordertip::fahuozhong;
        else if (!done && isActive) text = LG::ordertip::shenhezhong;
        cell.setVisible("Text_state", !done || (!isActive && order.status <= Order::completed));
        cell.setText("Text_state", text);
        cell.node<Text>("Text_state")->setColor(isPositive ? kGreen : kRed);
    }

    // Opens a form that starts with the order's present address. The form is closed once the
    // server has accepted the new address, not when the request is sent, so after a refusal the
    // player's entries are still there.
    void edit(const Order& order, bool done) {
        auto onConfirmed = [this, order, done](const DeliveryAddress& address, BaseGame& form) {
            Json params = address.toJson();
            params.set("order_id", order.id);
            // The player may close the form before the reply arrives.
            auto onReply = [this, done, id = order.id, address, form = Weak<BaseGame>(&form)](const Reply& reply) {
                if (!reply.ok())
                    return showFailure(reply,
                                       {{ReplyCode::invalidAddress, LG::ordertip::canshuCW},
                                        {ReplyCode::noSuchOrder, LG::ordertip::jlbcx},
                                        {ReplyCode::wrongOrderState, LG::ordertip::jlbxxxg}},
                                       LG::ordertip::xiugaiSB);
                TipMg::showTip(LG::ordertip::xiugaiCG);
                // storeAddress searches the undone orders only, so a change to a finished order
                // has to be loaded from the server.
                if (done) Events::dispatch(TM::UPDATE_HAPPY_ORDER);
                else storeAddress(id, address);
                if (form && form->isValid()) form->close();
            };
            Machine::claim(form.find("btn_confirm"), "carnival_editInfo", params,
                           {.apply = ifValid(this, onReply), .withAnimi = !done});
        };
        SnakeCarnival::of(this)->popPanel()->addChild(makeAddressForm(order.address, ifValid(this, onConfirmed)));
    }

    // Shows the new address in the list at once.
    void storeAddress(const Json& id, const DeliveryAddress& address) {
        for (Json& row : PD::happyUndoneOrderData.data) {
            if (row["id"] != id) continue;
            // The list shows the change only if these fields bear the names that Order reads:
            // "real_name", "mobile" and "address".
            const Json fields = address.toJson();
            for (const auto& [field, value] : fields.members()) row.set(field, value);
        }
        lists_.show();
    }

    void confirm(Node* button, const Json& id) {
        // Captures nothing of the window, so it does not depend on the window being open. The
        // lists hear of the change through the event.
        auto show = [](const Reply& reply) {
            if (!reply.ok())
                return showFailure(reply,
                                   {{ReplyCode::noSuchOrder, LG::ordertip::jlbcx},
                                    {ReplyCode::wrongOrderState, LG::ordertip::noSureSH}},
                                   LG::ordertip::sureSB);
            TipMg::showTip(LG::ordertip::sureCG);
            Events::dispatch(TM::UPDATE_HAPPY_ORDER);
        };
        // The button is shown for undone orders alone, so page_1, which holds them, is named to be
        // disabled along with it.
        Machine::claim(button, "carnival_confirmReceipt", {{"order_id", id}},
                       {.show = show, .alsoDisabled = node("page_1")});
    }

    TwoLists lists_;
};
}  // namespace

// The class is local to this file, so the window is made through this function, not by a name
// registered with Panels.
Ref<BaseGame> makeCarnivalOrders() { return make<Orders>(); }
