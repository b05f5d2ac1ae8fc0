/*
 * Claims shares of red envelopes and shows the outcome. openRedEnvelope claims a given envelope at
 * once, while autoOpenRedEnvelope opens a window for the next unopened one, and the window claims
 * it at a tap. Both go through claimShare, which pairs the bookkeeping in creditShare with the
 * caller's own display callback. After a share or a final refusal the window calls
 * autoOpenRedEnvelope again, and this chain ends once ChatHistory::nextRedEnvelope returns null.
 */
#include "src/screens/chat/RedEnvelopes.h"

#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"

namespace {
using State = ChatHistory::EnvelopeState;
// Codes of the reply to a claim.
enum Code {
    taken = 0,
    // RedEnvOpenShow::show tests these five codes as one range, so they must stay contiguous, with
    // `expired` highest and `ownPrivate` lowest.
    expired = -3821,
    expiredToo = -3822,
    allTaken = -3823,
    takenAlready = -3824,
    ownPrivate = -3825
};
// The dot makes the division a floating-point one, giving 0.35 s. In integers 21 / 60 would be 0.
constexpr double kNextDelaySeconds = 0.1, kFadeSeconds = 21 / 60.;

struct EnvelopePlace {  // the conversation with the envelope
    int channel;
    std::string id;
};

// True at 5 received of 5. The exists() test keeps a reply without the counters from passing as
// all taken by comparing two absent values.
bool isAllTaken(const Json& data) { return data["total_bag"].exists() && data["received"] == data["total_bag"]; }
// A reply without a code yields 1, which matches no Code and so ends in the default branches.
int codeOf(const Reply& reply) { return int(reply["code"].integer(1)); }

// Credits the player's share and stores the envelope's new state, even if the windows have closed.
void creditShare(const EnvelopePlace& place, const std::string& envelope, const Reply& reply) {
    auto setState = [&](int state) { ChatHistory::setRedEnvelopeState(place.channel, place.id, envelope, state); };
    const bool isEmpty = isAllTaken(reply.data());
    switch (codeOf(reply)) {
        case taken:
            // A repeated claim enters at `takenAlready` below this line, so it sets the state
            // without crediting diamonds again.
            PD::setDiamond(reply.data()["diamonds"].number(), true);
            [[fallthrough]];
        case takenAlready:
            // With 3 shares received of 10 the envelope becomes grabbed, with 10 of 10 allTaken.
            setState(isEmpty ? State::allTaken : State::grabbed);
            break;
        case expired:
        case expiredToo:
            setState(State::expired);
            break;
        case allTaken:
            setState(State::allTaken);
            break;
        case ownPrivate:
            if (isEmpty) setState(State::allTaken);
            break;
        // Returning here also skips the removal below, so the envelope stays in the list of new
        // ones.
        default:
            return;  // the player may still get a share
    }
    ChatHistory::removeNewRedEnvelope(place.channel, place.id, envelope);
}

Json resultOf(const ChatEntry& entry, const Reply& reply) {
    return {{"sender", entry.senderId},
            {"tip", entry.tip},
            {"data", reply.data()},
            {"isSpecial", codeOf(reply) == ownPrivate}};
}
void openQuizIfDue(Node* layer, const Reply& reply) {
    if (reply.data()["verify"].integer() == 1) Panels::open("ValidationRedBagPanel", {}, layer);
}

// The reply arrives later, so `apply` holds copies of the place and the envelope's id instead of
// references to the caller's objects. `button` is null when the claim starts outside the window,
// and `alsoDisabled` is then the layer.
void claimShare(Node* button, Node* alsoDisabled, const EnvelopePlace& place, const ChatEntry& entry,
                std::function<void(const Reply&)> onReply) {
    auto apply = [place, envelope = entry.redEnvelopeId](const Reply& reply) { creditShare(place, envelope, reply); };
    Machine::claim(button, "chat_extract", {{"orderId", entry.redEnvelopeId}, {"sender", entry.senderId}},
                   {.apply = apply, .show = std::move(onReply), .alsoDisabled = alsoDisabled});
}

// An unopened envelope. A tap on its seal takes a share.
class RedEnvOpenShow : public BaseGame {
public:
    explicit RedEnvOpenShow(EnvelopePlace place) : place_(std::move(place)) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvOpenShow.csb");
        AM::nodeAction(node("bg"));
        // Without an unopened envelope the window still opens, but with no sender or wish filled
        // in. grab() then shows the tip and closes it.
        if (const ChatEntry* entry = ChatHistory::nextRedEnvelope(place_.channel, place_.id)) {
            AM::showEnvelopeSender(*this, entry->id);
            setText("tip", entry->tip);
        }
        onTap("btn_close", [this] { close(); });
        onTap("btn_open", [this] { grab(); });
    }

private:
    void grab() {
        const ChatEntry* unopened = ChatHistory::nextRedEnvelope(place_.channel, place_.id);
        if (!unopened) {  // the last envelope has been opened or has expired
            TipMg::showTip(LG::chat::redbagOverTime);
            return close();
        }
        // The entry is copied into the callback, because the pointer into the history need not
        // last until the reply.
        claimShare(node("btn_open"), nullptr, place_, *unopened,
                   [this, entry = *unopened](const Reply& reply) { show(entry, reply); });
    }

    void show(const ChatEntry& entry, const Reply& reply) {
        // The layer and the place are taken now, since this window closes before the next one
        // opens. `openNext` therefore holds no `this`, and ifValid ties it to the layer.
        Node* layer = parent();
        const std::function<void()> openNext =
            ifValid(layer, [layer, place = place_] { autoOpenRedEnvelope(layer, place.channel, place.id); });
        if (codeOf(reply) == taken) {
            setOrder(order() + 1);  // the opening animation plays above the result
            openSuccess();
            if (BaseGame* result = Panels::open("RedEnvGetShow", resultOf(entry, reply).set("fades", true), layer))
                result->whenDecided([openNext](const Json&) { openNext(); });
        } else {
            TipMg::showTip(failureText(reply));
            // For -3824 the test holds and the next envelope follows. A missing code, read as 1,
            // fails it, so the chain stops there and the envelope can be tried again.
            const bool isEnvelopeDone = codeOf(reply) <= expired && codeOf(reply) >= ownPrivate;
            // The timer runs on the layer, because this window closes on the next line.
            if (isEnvelopeDone) layer->after(kNextDelaySeconds, openNext);
            close();
        }
        openQuizIfDue(layer, reply);
    }

    static std::string failureText(const Reply& reply) {
        switch (codeOf(reply)) {
            case expired:
            case expiredToo:
                return LG::chat::redbagOverTime;
            case allTaken:
                return LG::chat::redbagGetOver;
            case takenAlready:
                return LG::chat::redbagGetAlready;
            case ownPrivate:
                return LG::chat::cannotSendSelf;
            default:
                return reply.message();
        }
    }

    // The window outlives the reply until the animation ends and its callback closes it. The
    // buttons are hidden first, so no second claim can start meanwhile.
    void openSuccess() {
        for (const char* name : {"btn_close", "btn_open", "touch", "night"}) setVisible(name, false);
        node("letter")->run(Act::fadeTo(kFadeSeconds, 0));
        AM::playAction(node("hongbao"), "chat/redEnvelope/open/hongbao.csb",
                       {.autoRemove = false, .func = [this] { close(); }});
    }

    EnvelopePlace place_;
};

Panels::Entry opening("RedEnvOpenShow", [](const Json& para) {
    return make<RedEnvOpenShow>(EnvelopePlace{int(para["chatGroupType"].integer(ChatHistory::chatGroupType::Server)),
                                              para["id"].text(ChatHistory::chatDefaultId)});
});
}  // namespace

// No window is involved here, so the layer takes the place of the button that claimShare would
// disable.
void openRedEnvelope(Node* layer, int channel, const std::string& id, const ChatEntry& entry) {
    claimShare(nullptr, layer, {channel, id}, entry, [layer, entry](const Reply& reply) {
        switch (codeOf(reply)) {
            case taken:
                Panels::open("RedEnvGetShow", resultOf(entry, reply), layer);
                break;
            case expired:
            case expiredToo:
                TipMg::showTip(LG::chat::redbagOverTime);
                break;
            case allTaken:
                Panels::open("RedEnvShow", resultOf(entry, reply), layer);
                break;
            case takenAlready:
            // resultOf marks this code as special, which lets the detail window tell it from
            // `takenAlready`.
            case ownPrivate:
                Panels::open("RedEnvDetailShow", resultOf(entry, reply), layer);
                break;
            default:
                TipMg::showTip(reply.message());
        }
        openQuizIfDue(layer, reply);
    });
}

void autoOpenRedEnvelope(Node* layer, int channel, const std::string& id) {
    // This check ends the chain of windows when nothing is left to open.
    if (ChatHistory::nextRedEnvelope(channel, id))
        Panels::open("RedEnvOpenShow", {{"chatGroupType", channel}, {"id", id}}, layer);
}
