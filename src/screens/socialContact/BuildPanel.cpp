// Offers the player to begin a relation with another one.
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/player/User.h"
#include "src/screens/shop/ConfirmBoxes.h"
#include "src/screens/socialContact/RelationPopups.h"
#include "src/screens/socialContact/Texts.h"

namespace {
constexpr int kPage = 1601004, kShortPage = 1601005;
// choose() reports the card's index on the same page, so both codes must stay above
// RelationKinds::kCount.
enum ClickCode { sendTapped = 5, sendAccepted };  // for analytics, after the numbers of the kinds
constexpr double kTokenScale = 0.5;               // makes a token about 41 points high

std::string numbered(const char* name, int number) { return name + std::to_string(number); }
// An item without an icon leaves the image unchanged.
void showToken(Image* image, int64_t id) {
    if (auto icon = AM::getItemIcon(id)) AM::showItemIcon(image, *icon, kTokenScale);
}
}  // namespace

// `price` is for a single token: send multiplies it by the number of missing ones.
BuildPanel::Offer::Offer(const Json& row)
    : kind(RelationKinds::of(row)),
      item(row["propId"].integer()),
      num(row["propNum"].integer()),
      owned(row["hadNum"].integer()),
      price(row["pram"].number()),
      costType(int(row["costType"].integer())),
      count(row["alreadyNum"].integer()),
      maxCount(row["maxNum"].integer()) {}

void BuildPanel::onEnter() {
    load("socialContact/intimacy/buildgxPanel.csb");
    setName("BuildPanel");
    AM::nodeAction(node("bg"));
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    setText("bg/title", LG::socialContact::yu + nickname_ + LG::socialContact::buildtitle);
    // With no offers yet, this hides all cards and tokens until the reply comes.
    show();
    onTap("closeBtn", [this] {
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
    });
    onTap("btn_send", [this] { send(); });
    // Replaces the offers as a whole and draws the panel again. An error leaves it as it was.
    auto onReply = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        offers_.clear();
        for (const Json& row : reply.data()["list"]) offers_.emplace_back(row);
        show();
    };
    // The request is put off until onEnter is done. ifValid ties the reply to the life of the
    // panel, and the inner lambda keeps its own copy of onReply, so it can be called again for a
    // retry.
    after(0, [this, onReply = ifValid(this, onReply)] {
        loadWithRetry(this, [onReply] { Machine::requestMsg("establish_relation_popup", Json::object(), onReply); });
    });
}

// Draws one card for each offer and one balance for each different token. Offers that cost items
// 7, 7 and 9 give three cards but two balances. The pointers in `tokens` lead into offers_ and are
// good only within this call.
void BuildPanel::show() {
    std::vector<const Offer*> tokens;  // one offer for each token
    for (const Offer& offer : offers_)
        if (std::ranges::none_of(tokens, [&](const Offer* token) { return token->item == offer.item; }))
            tokens.push_back(&offer);
    // Card numbers count from 1 and the vectors from 0. Offers beyond kCount have no card and are
    // not shown.
    for (int i = 1; i <= RelationKinds::kCount; ++i) {
        const bool hasToken = i <= int(tokens.size()), hasOffer = i <= int(offers_.size());
        setVisible(numbered("owned_", i), hasToken);
        setVisible(numbered("kind_", i), hasOffer);
        if (hasToken) {
            const ByName view(node(numbered("owned_", i)));
            showToken(view.node<Image>("icon"), tokens[size_t(i) - 1]->item);
            view.setText("count", std::to_string(tokens[size_t(i) - 1]->owned));
        }
        if (!hasOffer) continue;
        const Offer& offer = offers_[size_t(i) - 1];
        const ByName card(node(numbered("kind_", i)));
        card.setPicture("icon", RelationKinds::iconOf(offer.kind));
        card.setPicture("name", "socialContact_gxName" + std::to_string(offer.kind) + ".png");
        card.setText("count", LG::socialContact::shuliang + std::string("：") + std::to_string(offer.count) + "/" +
                                  std::to_string(offer.maxCount));
        // The handler keeps only the number, and choose looks the offer up in the current list.
        // Another tap on the chosen card does nothing and is not counted.
        onTap(numbered("kind_", i), [this, i] {
            if (i != chosen_) choose(i);
        });
    }
}

// `index` counts from 1 and must belong to a visible card. The value 0 of chosen_ is left for
// "nothing chosen", which send tests.
void BuildPanel::choose(int index) {
    chosen_ = index;
    const Offer& offer = offers_[size_t(index) - 1];
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(index));
    for (int i = 1; i <= RelationKinds::kCount; ++i)
        for (const char* mark : {"/chosen", "/tick"}) setVisible(numbered("kind_", i) + mark, i == index);
    setText("bg/title", LG::socialContact::yu + nickname_ + LG::socialContact::buildtitle2);
    for (const char* part : {"hint", "costPlace", "cost"}) setVisible(part, true);
    showToken(node<Image>("costIcon"), offer.item);
    setText("cost", "x" + std::to_string(offer.num));
}

// Checks the choice, then the limit, then the tokens. Only if tokens are missing does a dialog
// offer to pay for them, and its callback goes on to apply.
void BuildPanel::send() {
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(sendTapped));
    if (chosen_ == 0) return TipMg::showTip(LG::socialContact::selectgx);
    // A copy, because the callback of the dialog uses the offer after this method has returned.
    const Offer offer = offers_[size_t(chosen_) - 1];
    // Tested before the tokens, so that nobody is asked to pay for a relation that he has no room
    // for.
    if (offer.count >= offer.maxCount)
        return TipMg::showTip(std::string(LG::socialContact::friendName[offer.kind - 1]) +
                              LG::socialContact::personLimit);
    // For an offer of 10 tokens at 2.5 each, a player who owns 4 lacks 6 and is asked for 15.
    const int64_t missing = offer.num - offer.owned;
    if (missing <= 0) return apply(offer, nullptr);
    Machine::trackPage(kShortPage, GPD::TYPE_SHOW);
    MissingItems missingItems{.propId = offer.item,
                              .payType = AM::Money(offer.costType),
                              .payNum = double(missing) * offer.price,
                              .propNum = double(missing)};
    // The dialog does not exist yet when this is built, so it is looked up by name when the player
    // agrees.
    missingItems.callBack = [this, offer] {
        Machine::trackPage(kShortPage, GPD::TYPE_CLICK, "1");
        apply(offer, find("PropUnEnouthPanel"));
    };
    missingItems.callBack2 = [] { Machine::trackPage(kShortPage, GPD::TYPE_CLOSE); };
    add<PropUnEnouthPanel>(std::move(missingItems));
}

// `paymentBox` is the dialog in which the player has agreed to pay for missing tokens, or null if none are missing.
void BuildPanel::apply(const Offer& offer, Node* paymentBox) {
    // The same sum that send put into the dialog, or 0 if no token was missing.
    const double agreedPrice = paymentBox ? double(offer.num - offer.owned) * offer.price : 0;
    const bool isGold = offer.costType == int(AM::Money::gold);
    // Holds copies only, so it does not need the panel.
    auto applyReply = [agreedPrice, isGold, kind = offer.kind, onApplied = onApplied_](const Reply& reply) {
        if (!reply.ok()) return;
        onApplied(kind);
        const Json& cost = reply.data();
        // An amount in the reply goes before the agreed one. If the reply names none, the agreed
        // price is taken off in the currency of the offer and 0 in the other. With 15 gold agreed
        // and no amounts sent, the coins fall by 15 and the diamonds stay.
        if (double paid = cost["costGold"].number(isGold ? agreedPrice : 0); paid > 0) PD::setCoin(-paid, true);
        if (double paid = cost["costDiamonds"].number(isGold ? 0 : agreedPrice); paid > 0) PD::setDiamond(-paid, true);
    };
    // After an error the panel stays open, so the player can try again. `hasPaid` is noted
    // beforehand, so the dialog is not needed when the reply comes.
    auto showResult = [this, hasPaid = paymentBox != nullptr](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(sendAccepted));
        if (hasPaid) Machine::trackPage(kShortPage, GPD::TYPE_CLOSE, "2");
        close();
    };
    // The server counts kinds from 0, this code from 1. `paymentBox` is null if the player had
    // enough tokens.
    Machine::claim(node("btn_send"), "apply_establish_relation",
                   {{"friendType", offer.kind - 1}, {"otherAccid", accid_}},
                   {.apply = applyReply, .show = showResult, .alsoDisabled = paymentBox});
}
