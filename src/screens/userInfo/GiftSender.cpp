/*
 * Checks whether a gift can be paid, asks the server to send it and brings the player's own data
 * in line with the reply. send() may end early with a tip, or in openMoneySource(), which opens a
 * shop after a delay. After a successful reply, applyReply() changes money and bag, announceGift()
 * tells the others, and show() plays the effect last. The first two work with copies and shared
 * player data and so don't need the screen; show() does, and is wrapped in ifValid. build() must
 * have set para_ before the first send().
 */
#include "src/screens/userInfo/GiftSender.h"

#include <algorithm>

#include "engine/scene/Stage.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/shop/Catalogues.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
// send() accepts the range from diamonds to neverSold, so another kind of cost has to lie between
// these two. A neverSold gift can be sent only as often as it is in the bag.
enum Cost { diamonds = 1, gold, neverSold };
// How a gift is shown: `playType` in the table of gifts.
enum GiftDisplay { effectAndTip = 1, noticeOnly, effectTipAndNotice, banner, bannerAndEffect };
// For this reply code, the screen's onTooFast is called and the server's message isn't shown.
constexpr int kTooFast = -1011;
// For gift 12, the tap is tracked as 12 and the successful reply as 100012. The id that the reply
// itself names is tracked as well, as 200012. The three ranges stay apart as long as ids are below
// 100000.
constexpr int kSentOffset = 100000, kConfirmedOffset = 200000;  // added to a gift's id in the analytics
constexpr double kShopDelay = 1;

// The bag may hold several entries for one gift, so their numbers are added: entries of 3 and 2
// give 5. The result is 0 if there is none.
int64_t numInBag(int64_t id) {
    int64_t num = 0;
    for (const Json& entry : PD::bagGiftData)
        if (entry["id"].integer() == id) num += entry["num"].integer();
    return num;
}

// Raises the number of the first entry with this id, or else makes a new entry. A gift that is
// neither in the bag nor in the table of gifts is skipped.
void addToBag(const Json& gift) {
    const int64_t id = gift["id"].integer();
    auto& bag = PD::bagGiftData;
    const auto existing = std::ranges::find_if(bag, [id](const Json& entry) { return entry["id"].integer() == id; });
    if (existing != bag.end()) {
        existing->addTo("num", gift["num"].integer());
        return;
    }
    const PlainRow* row = GD::giftData[id];
    if (!row) return;
    Json entry{{"id", id}, {"end_time", 0}, {"endTime", -1}, {"num", gift["num"].integer()}};
    // The bag entry carries its own copy of these table fields. costType and pram are the ones
    // from which GiftChoice reads the kind of money and the price.
    for (const char* field : {"costType", "pram", "charm", "guard"}) entry.set(field, (*row)[field]);
    bag.push_back(entry);
}

// Takes the gifts from the entries in order until num is used up. With entries of 3 and 4 and num
// 5, the first gives 3 and the second 2, so that 2 are left. If the bag holds fewer than num, it
// is just emptied of this gift.
void removeFromBag(int64_t id, int64_t num) {
    for (Json& entry : PD::bagGiftData) {
        if (entry["id"].integer() != id) continue;
        const int64_t used = std::min(num, entry["num"].integer());
        entry.addTo("num", -used);
        num -= used;
    }
    // Used-up entries are erased after the loop, since erasing within it would invalidate its
    // iterators.
    std::erase_if(PD::bagGiftData,
                  [id](const Json& entry) { return entry["id"].integer() == id && entry["num"].integer() <= 0; });
}

void applyReply(const GiftChoice& gift, const Json& data) {
    // The amounts come from the reply and not from the cost computed in send(), so the balance
    // follows what the server really charged.
    if (double spent = data["costGold"].number(); spent > 0) PD::setCoin(-spent, true);
    if (double spent = data["costDiamonds"].number(); spent > 0) PD::setDiamond(-spent, true);
    for (const Json& extra : data["prop"]) addToBag(extra);
    // The whole number is passed, including the gifts that were bought, because removeFromBag()
    // takes no more than the bag holds.
    removeFromBag(gift.id, gift.num);
}

// Sends the notice about a gift, to all players or only to the receiver, depending on the gift. The receiver also gets
// a chat message.
void announceGift(const GiftChoice& gift, const ChatPlayer& to) {
    const PlainRow* row = GD::giftData[gift.id];
    if (!row) return;
    const int64_t display = (*row)["playType"].integer();
    const bool toOneself = to.accid == PD::user.accid;
    const Json notice{{"type", 1},
                      {"data",
                       {{"senderAccid", PD::user.accid},
                        {"senderNick", PD::user.nick},
                        {"receiveAccid", to.accid},
                        {"receiveNick", to.nickname},
                        {"giftId", gift.id},
                        {"giftNum", gift.num}}}};
    // A banner is sent even for a gift to oneself; the notice below and the chat message are not.
    // A gift with effectAndTip causes no notice, only the chat message.
    if (display == banner || display == bannerAndEffect) AM::sendNoticeMsg(1, {to.accid}, notice);
    if ((display == noticeOnly || display == effectTipAndNotice) && !toOneself)
        AM::sendNoticeMsg(2, {to.accid}, notice);
    if (toOneself) return;
    ChatHistory::sendData(ChatHistory::chatGroupType::Private, to.accid,
                          ChatEntry::of({{"msgType", int(ChatHistory::chatMsgType::Text)},
                                         {"content", AM::formatText((*row)["text"].text(), {gift.num})}}));
    ChatHistory::updateChatPlayerInfo(to);
    ChatHistory::updatePrivateChatList(to.accid);
}
}  // namespace

// In send(), fromBag only selects the analytics page. Whether gifts are taken from the bag depends
// on what the bag holds, not on the tab where the gift was chosen.
GiftChoice::GiftChoice(const Json& chosen)
    : id(chosen["id"].integer()),
      num(chosen["num"].integer()),
      costType(int(chosen["costType"].integer())),
      price(chosen["pram"].number()),
      fromBag(chosen["from"].integer() == 2) {}

void GiftSender::send(const GiftChoice& gift, const ChatPlayer& to) {
    // fromBag counts as 0 or 1 here: with page 1600104, a choice on the bag tab is tracked on
    // 1600105.
    const int page = para_.page + gift.fromBag;
    Machine::trackPage(page, GPD::TYPE_CLICK, std::to_string(gift.id));
    // Also stops an empty GiftChoice, whose costType is 0.
    if (gift.costType < diamonds || gift.costType > neverSold) return;
    // Only what the bag lacks is paid: for 5 gifts with 2 in the bag, 3 are missing, and at a
    // price of 10 the cost is 30.
    const int64_t missing = std::max<int64_t>(0, gift.num - numInBag(gift.id));
    if (missing > 0 && gift.costType == neverSold) return TipMg::showTip(LG::userinfoTip::liwubuzu);
    const double cost = double(missing) * gift.price;
    // A neverSold gift is checked as diamonds here, but only with a cost of 0, since the line
    // above has returned if any were missing.
    if (AM::isTooExpensive(gift.costType == gold ? AM::Money::gold : AM::Money::diamonds, cost))
        return openMoneySource(gift, cost);

    // gift and to are captured as copies, because the references passed to send() may be gone when
    // the reply comes.
    auto showResult = [this, gift, to](const Reply& reply) {
        if (reply.ok()) return show(gift, to);
        if (reply["code"].integer() != kTooFast) return TipMg::showTip(reply.message());
        if (para_.onTooFast) para_.onTooFast();
    };
    // This callback doesn't capture the object itself; only showResult does, and that is guarded
    // by the screen. So the bookkeeping below still runs after the screen has closed.
    auto onReply = [gift, to, page, showResult = ifValid(para_.screen, showResult)](const Reply& reply) mutable {
        if (reply.ok()) {
            Machine::trackPage(page, GPD::TYPE_CLICK, std::to_string(gift.id + kSentOffset));
            Machine::trackPage(page, GPD::TYPE_CLICK,
                               std::to_string(reply.data()["propId"].integer() + kConfirmedOffset));
            applyReply(gift, reply.data());
            announceGift(gift, to);
        } else if (reply.unanswered()) {
            AM::getBagGiftList();  // the gift may have been sent nevertheless
        }
        showResult(reply);
    };
    Machine::requestMsg(
        "sendGift",
        {{"propId", gift.id}, {"propNum", gift.num}, {"toAccid", to.accid}, {"send_type", int(para_.sendType)}},
        onReply, {.withAnimi = true, .changesAccount = true});
}

// onTooPoor is called on every attempt, even while a shop is about to open. The flag then stops
// further taps during the delay, which would otherwise open one shop each.
void GiftSender::openMoneySource(const GiftChoice& gift, double cost) {
    if (para_.onTooPoor) para_.onTooPoor();
    if (openingShop_) return;
    openingShop_ = true;
    const bool forGold = gift.costType == gold;
    TipMg::showTip(forGold ? LG::userinfoTip::jinbibuzu : LG::diamondbuzu);
    para_.screen->after(kShopDelay, [this, forGold, cost] {
        openingShop_ = false;
        // The diamond shop is told the whole cost of the missing gifts, not the difference to the
        // player's balance.
        if (forGold) Panels::open("ActCenterPanel", {{"selType", -1}}, popupParent());
        else Panels::open("BuyDiamondPanel", {{"need", cost}}, popupParent());
    });
}

// onSent comes first, before any tip or effect. For a gift that isn't in the table, it is called
// with effectPlays false and nothing else happens.
void GiftSender::show(const GiftChoice& gift, const ChatPlayer& to) {
    const PlainRow* row = GD::giftData[gift.id];
    const int64_t display = row ? (*row)["playType"].integer() : 0;
    const bool effectPlays = row && display != noticeOnly;
    if (para_.onSent) para_.onSent(gift, effectPlays);
    if (!row) return;
    // Both ways through this method end here: at once for noticeOnly, otherwise when the animation
    // is over.
    auto onEffectEnded = [this, effectPlays] {
        if (para_.onEffectEnd) para_.onEffectEnd(effectPlays);
        Events::dispatch(TM::SEND_GIFT_SUCCESS);
    };
    if (display == noticeOnly) {
        TipMg::showTip(LG::userinfoTip::giftSent);
        return onEffectEnded();
    }
    // The tip names the guard points of all gifts together: 3 gifts of 10 points each give 30. The
    // two banner kinds play the effect without this tip.
    if (display == effectAndTip || display == effectTipAndNotice)
        TipMg::showTip(LG::userinfoTip::youTo + to.nickname + LG::userinfoTip::zengsongle + std::to_string(gift.num) +
                           LG::userinfoTip::ge + (*row)["name"].text() + LG::userinfoTip::shouhuzhiTS +
                           std::to_string((*row)["guard"].integer() * gift.num) + "！",
                       {.posy = 200});
    // popupParent() may be a node other than the screen, so the effect can outlast it. ifValid
    // keeps the callback from using a screen that has gone.
    AM::addSpine(
        popupParent(), (*row)["effect"].text(),
        {.pos = Stage::centre(), .loop = false, .autoRemove = true, .func = ifValid(para_.screen, onEffectEnded)});
}
