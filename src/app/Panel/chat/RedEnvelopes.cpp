/*
 * Asks the server for a share of a red envelope and turns the answer into a panel or a tip.
 * openRedEnvelope() sends the request and, depending on the reply's code, books the diamonds,
 * opens one of the two panels registered here and notes the envelope's new state in the chat
 * history. Both panels live on the same Json: sender, tip and the server's data, plus isSpecial
 * for the details. The thanks written in the first panel leave as an event.
 */
#include "src/app/Panel/chat/RedEnvelopes.h"

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/ChatHistory.h"
#include "src/app/Player/ChatTexts.h"
#include "src/app/Player/Friends.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/ItemTexts.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/ui_extends/ListOf.h"

namespace {
enum Code { taken = 0, expired = -3821, expiredToo = -3822, allTaken = -3823, takenAlready = -3824, ownPrivate = -3825 };
enum State { open, grabbed, empty, over };
constexpr int kThanks = 20, kName = 12;  // widths; a Chinese character counts 2

struct Grabber {
    explicit Grabber(const Json& row)
        : card(row), time(row["addtime"].integer()), diamonds(row["diamonds"].integer()), luckiest(row["isMaximal"].flag()) {}
    AM::PlayerCard card;
    int64_t time = 0, diamonds = 0;
    bool luckiest = false;
};

void showSender(const ByName& panel, const Json& para) {
    AM::PlayerCard card;
    card.accid = para["sender"].text();
    // A sender the history doesn't know leaves the card with nothing filled in but the account id.
    if (const ChatPlayer* sender = ChatHistory::getPlayerInfo(card.accid)) {
        card.nickname = sender->nickname;
        card.headUrl = sender->headUrl;
        card.picFrameId = sender->headFrame;
    }
    AM::showHead(panel.node("head"), card);
    // At 2 for a Chinese character, a width of 12 has room for six of them.
    panel.setText("name", AM::fmtStrByte(card.nickname, kName) + "的红包");
}

// What the player got, with a word of thanks for the sender.
class RedEnvGetShow : public BaseGame {
public:
    explicit RedEnvGetShow(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvGetShow.csb");
        AM::nodeAction(node("bg"));
        setText("count", "x" + std::to_string(para_["data"]["diamonds"].integer()));
        // The envelope may be the player's own, and then there is nobody to thank.
        setVisible("thanks", para_["sender"].text() != PD::user.accid);
        node<TextField>("field")->onEvent([this](TextField::Event event) {
            auto field = node<TextField>("field");
            // Cutting at each change keeps the text within 20, or ten Chinese characters, so
            // thank() can send it as it stands.
            if (event == TextField::Event::changed) field->setText(AM::fmtStrByte(field->text(), kThanks, true));
        });
        onTap("btn_close", [this] { close(); });
        onTap("sendBtn", [this] { thank(); });
    }

private:
    void thank() {
        AM::reqAttentionTarget(para_["sender"].text());
        std::string text = node<TextField>("field")->text();
        if (text.empty()) text = LG::chat::defaultBackTip;
        // The event names no conversation, only the kind of message and its text.
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", ChatHistory::chatMsgType::Text}, {"content", text}});
        close();
    }
    Json para_;
};

// Who has taken how much.
class RedEnvDetailShow : public BaseGame {
public:
    explicit RedEnvDetailShow(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvDetailShow.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        showSender(*this, para_);
        setText("tip", para_["tip"].text());
        const Json& data = para_["data"];
        const int64_t shares = data["total_bag"].integer(), received = data["received"].integer();
        const bool all = received == shares;
        // Of 5 shares with 3 taken, 2 are said to remain. With isSpecial the line tells of waiting
        // for the other side instead, until all shares are gone.
        setText("progress", para_["isSpecial"].flag() && !all ? "等待对方领取"
                            : all ? std::to_string(shares) + "个红包，" + duration(data["total_time"].integer()) + "被抢光"
                                  : std::to_string(shares) + "个红包，还剩" + std::to_string(shares - received) + "个");
        rows_.build({.host = node("list"), .layout = "chat/redEnvelope/grabber.csb"}, [all](ListCell& cell, const Grabber& one) {
            AM::showPlayer(cell, one.card, 2 * kName);
            cell.setText("time", AM::getDate(one.time));
            cell.setText("diamonds", "x" + std::to_string(one.diamonds));
            // Until the last share is gone a bigger one may still turn up, so the luckiest is
            // marked only then.
            cell.setVisible("best", all && one.luckiest);
        });
        std::vector<Grabber> grabbers;
        for (const Json& row : data["userList"]) grabbers.emplace_back(row);
        rows_.show(std::move(grabbers));
    }

private:
    // Parts that are zero drop out, but a total of 0 still gives 0秒. 3725 becomes 1小时2分5秒, and
    // 3600 just 1小时.
    static std::string duration(int64_t seconds) {
        constexpr int64_t kHour = 3600, kMinute = 60;
        std::string text;
        if (seconds >= kHour) text += std::to_string(seconds / kHour) + "小时";
        if (seconds % kHour >= kMinute) text += std::to_string(seconds % kHour / kMinute) + "分";
        if (seconds % kMinute > 0 || text.empty()) text += std::to_string(seconds % kMinute) + "秒";
        return text;
    }
    Json para_;
    ListOf<Grabber> rows_;
};

Panels::Entry got("RedEnvGetShow", [](const Json& para) { return make<RedEnvGetShow>(para); });
Panels::Entry detail("RedEnvDetailShow", [](const Json& para) { return make<RedEnvDetailShow>(para); });
}  // namespace

void openRedEnvelope(Node* layer, int channel, const std::string& id, const ChatEntry& entry) {
    auto answered = [layer, channel, id, entry](const Reply& reply) {
        const Json& data = reply.data();
        // Without the test for total_bag, a reply that lacks both numbers could compare as equal
        // and pass for an envelope fully taken.
        const bool whole = data["total_bag"].exists() && data["received"] == data["total_bag"];
        auto keep = [&](State state) { ChatHistory::setRedEnvelopeState(channel, id, entry.redEnvelopeId, state); };
        Json para{{"sender", entry.senderId}, {"tip", entry.tip}, {"data", data}};
        // A reply without a code reads as 1 and ends in the default case. Falling back to 0 would
        // pass for taken and book diamonds.
        switch (reply["code"].integer(1)) {
            case taken:
                // The panel only displays the amount, so the booking has to happen here.
                PD::setDiamond(data["diamonds"].number(), true);
                Panels::open("RedEnvGetShow", para, layer);
                return keep(whole ? empty : grabbed);
            case expired:
            case expiredToo:
                TipMg::showTip(LG::chat::redbagOverTime);
                return keep(over);
            case allTaken:
                Panels::open("RedEnvDetailShow", para, layer);
                return keep(empty);
            case takenAlready:
                Panels::open("RedEnvDetailShow", para, layer);
                return keep(whole ? empty : grabbed);
            case ownPrivate:
                // Here the state is touched only if all shares are gone. Otherwise the envelope
                // stays as it was, and isSpecial makes the details say that it is waiting.
                Panels::open("RedEnvDetailShow", para.set("isSpecial", true), layer);
                if (whole) keep(empty);
                return;
            default:
                TipMg::showTip(reply.message());
        }
    };
    Machine::requestMsg("chat_extract", {{"orderId", entry.redEnvelopeId}, {"sender", entry.senderId}},
                        alive(layer, std::move(answered)), {.books = true});
}
