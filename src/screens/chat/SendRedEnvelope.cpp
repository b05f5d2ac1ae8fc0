// Sends a red envelope to a conversation: diamonds in a number of shares, with a wish. It costs money. VIP players have
// some free ones a day for the whole server.

#include <algorithm>
#include <cctype>

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/payment/PayManage.h"
#include "src/features/shop/Vip.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/LimitedField.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr int kWishWidth = 24, kNameWidth = 12;  // a Chinese character counts 2
constexpr int kShownShares = 8;
constexpr double kPaidDelaySeconds = 0.5;
constexpr int kLayoutTiers = 4, kVisibleTiers = 6;  // rows in the layout; rows in view at most
constexpr double kTierHeight = 50;

// One amount on offer. `free` decides between the two ways of sending, and a paid tier needs its
// shop row in `product` for the price and the purchase.
struct Tier {
    int64_t diamonds = 0;
    bool free = false;
    Json product;  // empty for a free envelope
};

// The composer. `chosen_` drives it: showCost() draws it, pickTier() replaces it, and send() takes
// sendFree() or pay() by its `free` flag. The number of shares lives in the text field alone and
// is read through getSplitNum().
class SendRedEnvelope : public BaseGame {
public:
    explicit SendRedEnvelope(int channel) : channel_(channel) {}

    void onEnter() override {
        load("chat/redEnvelope/sendRedEnvelope.csb");
        const std::vector<Tier> available = tiers();
        if (available.empty()) {
            TipMg::showTip(LG::chat::configFail);
            return close();
        }
        // tiers() puts a free envelope first, so it is preselected while the player has one left.
        chosen_ = available.front();
        const CheckedPtr<Node> field = node("tierBtn");
        // The bottom centre of the button in world coordinates. RedEnvDiaSelect converts it to the
        // coordinates of its own parent.
        belowField_ = field->worldPoint({field->width() / 2, 0});  // before the window moves in
        AM::nodeAction(node("bg"));
        AM::PlayerCard self;
        self.accid = PD::user.accid;
        self.headUrl = PD::user.headUrl;
        self.picFrameId = PD::user.picFrameId;
        AM::showHead(node("head"), self);
        setText("sender", AM::fmtStrByte(PD::user.nick, kNameWidth) + "的红包");
        onTap("btn_close", [this] { close(); });
        onTap("tierBtn", [this] { pickTier(); });
        onTap("sendBtn", [this] { send(); });
        buildFields();
        // Runs after buildFields(), so that the share icons match the 1 that a private envelope
        // starts with.
        showCost();
    }

private:
    // --- The amount

    bool hasFree() const {
        const PD::FreeRedPackets free = PD::getVIPRedPacketConfig();
        // `redPackageNum` is the number already used: with 3 a day and 1 used the test holds, with
        // 3 used it fails.
        return channel_ == Group::Server && free.num > free.redPackageNum;
    }
    std::vector<Tier> tiers() const {
        std::vector<Tier> available;
        if (hasFree()) available.push_back({.diamonds = int64_t(PD::getVIPRedPacketConfig().diamonds), .free = true});
        for (const Json& row : ChatHistory::redEnvelopeShopDataList)
            available.push_back({.diamonds = row["diamonds"].integer(), .product = row});
        return available;
    }

    // The decision is an index into the rows built here. The callback keeps its own copy of
    // `available`, because a new call of tiers() could lack the free envelope and shift the
    // indices by one.
    void pickTier() {
        const std::vector<Tier> available = tiers();
        // Rows are matched to the choice by product id. The free tier has no product, so for it
        // the id is absent on both sides.
        Json rows = Json::list();
        for (const Tier& tier : available)
            rows.push({{"diamonds", tier.diamonds},
                       {"isFree", tier.free},
                       {"chosen", tier.product["id"] == chosen_.product["id"]}});
        Panels::open("RedEnvDiaSelect", {{"data", rows}, {"x", belowField_.x}, {"y", belowField_.y}}, this)
            ->whenDecided(ifValid(this, [this, available](const Json& index) {
                // Closing the list without a choice gives no index, and the earlier amount stays.
                if (!index.exists() || index.isNull()) return;
                chosen_ = available[size_t(index.integer())];
                showCost();
            }));
    }

    void showCost() {
        setText("diamonds", std::to_string(chosen_.diamonds));
        setVisible("paid", !chosen_.free);
        setVisible("free", chosen_.free);
        if (chosen_.free) {
            const PD::FreeRedPackets free = PD::getVIPRedPacketConfig();
            setText("free/tip", LG::chat::vipFreeRedBagTip);
            // The number left today: 3 a day with 1 used shows 2.
            setText("free/left", std::to_string(free.num - free.redPackageNum));
            // Raises the number of shares to the minimum of a free envelope and redraws the icons,
            // so showShares() isn't needed on this path.
            return clampShares();
        }
        setText("before", LG::chat::sendRBCost[0]);
        setText("price", chosen_.product["price"].text());
        setText("after", LG::chat::sendRBCost[1]);
        // A count that was raised for a free envelope doesn't carry over to a paid one. The player
        // has to enter it anew, as send() refuses 0. Elsewhere the field keeps its text, which the
        // fixed 1 of a private envelope depends on.
        if (channel_ == Group::Server) node<TextField>("shares")->setText("");
        showShares();
    }

    // --- Shares and wish

    void buildFields() {
        auto wish = node<TextField>("wish");
        wish->setPlaceholder(LG::chat::defaultTip);
        limitField(wish, kWishWidth);
        auto shares = node<TextField>("shares");
        shares->setPlaceholder(LG::chat::maxSplitNum + std::to_string(ChatHistory::redEnvelopeMaxSplitNum));
        // A private envelope has one share and its field is locked. This must precede the loop
        // below, which gives a row its click handler only if the field accepts touches.
        if (channel_ == Group::Private) {
            shares->setText("1");
            shares->setTouchEnabled(false);
        }
        shares->onEvent([this](TextField::Event event) {
            // The text is rewritten only when editing ends. Clamping at each key would turn a
            // first digit 1 into a minimum of, say, 5 before the player could type 12.
            if (event == TextField::Event::returned) clampShares();
            else showShares();
        });
        for (const auto& [row, field] : {std::pair{"wishRow", wish}, {"sharesRow", shares}})
            if (field->touchEnabled()) node(row)->onClick([field = field.get()] { field->startEditing(); });
    }

    // Reads the digits and skips other characters. The cap applies after each digit, so long input
    // can't overflow. With a maximum of 100, "12a5" goes 1, 12, then 125 cut to 100. Empty text
    // gives 0.
    int getSplitNum() {
        int count = 0;
        for (const char digit : node<TextField>("shares")->text())
            if (std::isdigit(static_cast<unsigned char>(digit)))
                count = std::min(count * 10 + (digit - '0'), ChatHistory::redEnvelopeMaxSplitNum);
        return count;
    }
    // The upper limit is already applied by getSplitNum(), so just the minimum is added here. With
    // a minimum of 5, a typed 3 becomes 5 for a free envelope and stays 3 for a paid one. An empty
    // field turns into 0 if paid.
    void clampShares() {
        const int minShares = chosen_.free ? PD::getVIPRedPacketConfig().minSplitNum : 0;
        node<TextField>("shares")->setText(std::to_string(std::max(getSplitNum(), minShares)));
        showShares();
    }
    void showShares() {
        const int count = getSplitNum();
        // There are eight icons, so 12 shares look the same as 8.
        for (int i = 1; i <= kShownShares; ++i) setVisible("share_" + std::to_string(i), i <= count);
    }

    // --- Sending

    void send() {
        // One purchase at a time: `order_` has room for a single envelope's id.
        if (PMG::isBuying(this)) return;
        const int shares = getSplitNum();
        // Covers an empty field and text without digits alike.
        if (shares == 0) return TipMg::showTip(LG::chat::inputRbCount);
        std::string wish = node<TextField>("wish")->text();
        if (wish.empty()) wish = LG::chat::defaultTip;
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::UpdateUserInfo}, {"content", ""}});
        if (chosen_.free) sendFree(shares, wish);
        else pay(shares, wish);
    }

    void sendFree(int shares, const std::string& wish) {
        // `apply` captures nothing, so storing the new count doesn't depend on this window, while
        // `show` works on the window itself.
        auto apply = [](const Reply& reply) {
            if (reply.ok()) PD::setVIPRedPacketConfig(int(reply.data()["num"].integer()));
        };
        auto show = [this](const Reply& reply) {
            if (reply.ok()) close();
            else TipMg::showTip(reply.message());
        };
        Machine::claim(node("sendBtn"), "vvip_red_package", {{"splitNum", shares}, {"customText", wish}},
                       {.apply = apply, .show = show});
    }

    void pay(int shares, const std::string& wish) {
        Purchase envelope = Purchase::of(chosen_.product);
        // Channels count from 1 and chatId from 0, so channel 2 reads chatId[1]. Channel 0 would
        // wrap around to a huge index, which the size check below turns into an empty id.
        const size_t channelIndex = size_t(channel_) - 1;
        envelope.expandData = {
            {"bagSplitNum", shares},
            {"bagCustomText", wish},
            {"chatId", channelIndex < ChatHistory::chatId.size() ? ChatHistory::chatId[channelIndex] : ""},
            {"recAccid", channel_ == Group::Private ? ChatHistory::privateCurChatId : ""}};
        // The payment may finish after the window has closed. `panel` is then null and nothing is
        // shown from here.
        auto onPaid = [wish](SendRedEnvelope* panel) {
            if (panel) panel->showSent(wish);
        };
        // onOrdered has to store the order's id before onPaid runs, because showSent() uses it as
        // the id of the envelope.
        PMG::buy(this, envelope, onPaid,
                 {.creditDelay = kPaidDelaySeconds,
                  .onOrdered = [this](const std::string& id) { order_ = id; },
                  .failure = LG::chat::rbSendFailed});
    }

    // Shows the envelope at once. The server sends the same one to the channel.
    void showSent(const std::string& wish) {
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::RedEnvelope},
                                                        {"redEnvelopeId", order_},
                                                        {"tip", wish},
                                                        {"id", PD::user.accid},
                                                        {"senderId", PD::user.accid},
                                                        {"over", 0},
                                                        {"time", Clock::seconds()}});
        close();
    }

    int channel_;
    Vec2 belowField_;    // where the list of amounts opens
    Tier chosen_;        // a copy, because the free one may disappear
    std::string order_;  // also the envelope's id
};

// Lets the player choose an amount. The decision is its index.
class RedEnvDiaSelect : public BaseGame {
public:
    explicit RedEnvDiaSelect(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvDiaSelect.csb");
        node("bg")->setPosition(node("bg")->parent()->localPoint({para_["x"].number(), para_["y"].number()}));
        // Closes without a decision, which pickTier() takes as no change.
        node("touch")->onClick([this] { close(); });
        const Json& rows = para_["data"];
        // The layout fits four rows of 50. Two rows shrink it by 100, while nine count as six and
        // enlarge it by 100, with the rest reached by scrolling.
        const double extraHeight = kTierHeight * (std::min(int(rows.size()), kVisibleTiers) - kLayoutTiers);
        for (const char* part : {"paper", "list"})
            node(part)->setSize({node(part)->width(), node(part)->height() + extraHeight});
        // Cells are filled after onEnter() has returned, so the callback reads the member para_
        // and not the local `rows`.
        tiers_.build({.host = node("list"), .layout = "chat/redEnvelope/tier.csb"}, [this](ListCell& cell, int index) {
            const Json& tier = para_["data"][index];
            cell.setText("diamonds", tier["diamonds"].text());
            cell.setVisible("free", tier["isFree"].flag());
            cell.setVisible("chosen", tier["chosen"].flag());
            // The last row has no line below it.
            cell.setVisible("line", index + 1 < int(para_["data"].size()));
        });
        tiers_.onClick([this](int index, int) { decide(index); });
        std::vector<int> indices;
        // The list holds plain indices, and each stands for the row at the same place in para_.
        // The index decided on is thus valid for the caller's list too.
        for (int i = 0; i < int(rows.size()); ++i) indices.push_back(i);
        tiers_.show(std::move(indices));
    }

private:
    Json para_;
    ListOf<int> tiers_;
};

Panels::Entry composer("SendRedEnvelope", [](const Json& para) {
    // Without a channel in the parameters the envelope goes to the whole server.
    return make<SendRedEnvelope>(int(para["chatGroupType"].integer(Group::Server)));
});
Panels::Entry picker("RedEnvDiaSelect", [](const Json& para) { return make<RedEnvDiaSelect>(para); });
}  // namespace
