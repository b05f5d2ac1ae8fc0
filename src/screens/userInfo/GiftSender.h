#pragma once
// One player gives another a gift: from the bag first, the rest is paid. Profile and chat do it the same way; what they add
// to it stands in the functions that they give.
//
//     GiftSender gifts_;  // a member of the screen
//     gifts_.build({.screen = this, .sendType = GiftSender::profile, .page = 1600104});
//     listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) { gifts_.send(GiftChoice(event.value), friend_); });

#include <functional>

#include "src/features/chat/ChatHistory.h"
#include "src/parts/windows/BaseGame.h"

struct GiftChoice {  // what the gift picker tells
    GiftChoice() = default;
    explicit GiftChoice(const Json& chosen);
    int64_t id = 0, num = 0;
    int costType = 0;
    double price = 0;  // of one
    bool fromBag = false;
};

class GiftSender {
public:
    enum SendType { chat = 1, profile };
    struct Para {
        BaseGame* screen = nullptr;
        Node* stage = nullptr;  // where effects and windows show; without one the screen
        SendType sendType = chat;
        int page = 0;  // of the picker's shop in the analytics; its bag is the next one
        std::function<void(const GiftChoice&, bool plays)> onSent;  // and paid; an effect plays now
        std::function<void(bool played)> onEffectEnd;               // nothing plays any more, or ever did
        std::function<void()> onTooFast, onTooPoor;
    };
    void build(Para para) { para_ = std::move(para); }
    // Whatever becomes of the screen: the wallet, the bag, the notice and the chat hear of a gift that was sent.
    void send(const GiftChoice& gift, const ChatPlayer& to);

private:
    Node* stage() const { return para_.stage ? para_.stage : para_.screen; }
    void openMoneySource(const GiftChoice& gift, double need);
    void show(const GiftChoice& gift, const ChatPlayer& to);
    Para para_;
    bool openingShop_ = false;  // to where there is money
};
