#pragma once
// Sends a gift to a player. Gifts in the bag are used first, the others are paid. The profile, the chat and the
// relations share this class; its callbacks contain what is special to each of them.
//
//     GiftSender gifts_;  // a member of the screen
//     gifts_.build({.screen = this, .sendType = GiftSender::profile, .page = 1600104});
//     listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) { gifts_.send(GiftChoice(event.value), friend_); });

#include <functional>

#include "src/features/chat/ChatHistory.h"
#include "src/parts/windows/BaseGame.h"

struct GiftChoice {  // a choice in the gift picker (SendGiftPanel)
    GiftChoice() = default;
    explicit GiftChoice(const Json& chosen);
    int64_t id = 0, num = 0;
    int costType = 0;
    double price = 0;  // of one gift
    bool fromBag = false;
};

class GiftSender {
public:
    enum SendType { chat = 1, profile };
    struct Para {
        BaseGame* screen = nullptr;
        Node* popupParent = nullptr;  // parent of effects and windows; by default, the screen
        SendType sendType = chat;
        int page = 0;  // analytics number of the picker's shop tab; its bag tab has the next number
        std::function<void(const GiftChoice&, bool effectPlays)> onSent;  // called when the gift has been sent
        // Called when the effect has ended, or at once if there is none.
        std::function<void(bool effectPlayed)> onEffectEnd;
        std::function<void()> onTooFast, onTooPoor;
    };
    void build(Para para) { para_ = std::move(para); }
    // Once the gift has been sent, the money, the bag and the chat are updated, and notices are sent, even if the
    // screen has closed.
    void send(const GiftChoice& gift, const ChatPlayer& to);

private:
    Node* popupParent() const { return para_.popupParent ? para_.popupParent : para_.screen; }
    void openMoneySource(const GiftChoice& gift, double cost);
    void show(const GiftChoice& gift, const ChatPlayer& to);
    Para para_;
    bool openingShop_ = false;  // until the shop opens
};
