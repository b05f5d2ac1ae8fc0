// The chat: broadcasts, the whole server, the family and friends. Whatever composes a message, here or in a window over it,
// raises UPDATE_CHAT_SEND_MSG, and it goes to the conversation that is open.

#include <algorithm>

#include "engine/text/RichText.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Net/SocketClient.h"
#include "src/app/Panel/chat/BroadcastPanel.h"
#include "src/app/Panel/chat/ChatProfiles.h"
#include "src/app/Panel/chat/MessageList.h"
#include "src/app/Panel/chat/RedEnvelopes.h"
#include "src/app/Panel/userInfo/GiftSender.h"
#include "src/app/PanelTools/DialogPanel.h"
#include "src/app/PanelTools/RulesPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/ChatEnvelopes.h"
#include "src/app/Player/ChatSending.h"
#include "src/app/Player/ChatTexts.h"
#include "src/app/Player/Family.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/ItemTexts.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/AM/RichText.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/ui_extends/ListOf.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr int kTabs = 4, kNoFamily = 10037, kGiftPage = 1601900;
constexpr int kMostShown = 99;
constexpr int kLongest = 50, kPreview = 20;  // widths; a Chinese character counts 2
constexpr double kAskOnline = 5, kSlide = 0.2;
constexpr int kBelow = -1;  // the broadcasts' night, below what the window has on top of it
constexpr Color kChosen{199, 97, 17}, kInk{106, 108, 165};

// One window for all channels. tab_ and, among friends, ChatHistory::privateCurChatId name the
// open conversation, and nearly everything drawn follows from these two. choose changes the
// channel, a click in the friends' list changes the partner, and both end in showConversation. The
// talks themselves stay in ChatHistory, whose events tell the window what to redraw.
class ChatPanel : public BaseGame {
public:
    // An index that is too high, such as 9, opens the last tab, 4, and one that is too low opens
    // the broadcasts.
    explicit ChatPanel(int tab) : tab_(std::clamp(tab, int(Group::Notice), kTabs)) {}

    void onEnter() override {
        load("chat/chat/chat.csb");
        setName("ChatPanel");
        AM::fitBg(node("backdrop"));
        // The layout's position is read before the window is moved one width to the left, because
        // the slide has to end there: with x 0 and a width of 600 it runs from -600 to 0.
        const Vec2 home = node("window")->position();
        node("window")->setX(home.x - node("window")->width());
        node("window")->run(Act::ease(Ease::out2, Act::moveTo(kSlide, home)));
        messages_.build(node<TableView>("scroll"), node("newMsgTip"), this);
        buildFriends();
        buildBar();
        gifts_.build({.screen = this, .page = kGiftPage});
        for (int tab = 1; tab <= kTabs; ++tab) onTap("tab_" + std::to_string(tab), [this, tab] { clickTop(tab); });
        onTap("btn_close", [this] { close(); });
        onTap("btn_rule", [this] { showRules(this, "聊天规则", LG::chat::rules); });
        // The listeners are in place before the requests below go out and before the first channel
        // is drawn. The lists must have been built by now too, since choose fills them.
        hearAll();
        ChatHistory::reqChatAppellationList();
        // Not clickTop, which would return at once because tab_ already has this value.
        choose(tab_);
        askOnline();
        every(kAskOnline, [this](double) { askOnline(); });
        // The countdown is kept in ChatHistory, not here, so the button is brought up to date from
        // it once a second.
        every(1, [this](double) { showSendButton(); });
    }

private:
    static const std::string& partner() { return ChatHistory::privateCurChatId; }
    // Channels other than the private one have a single conversation under chatDefaultId. In the
    // private channel the same id means that no friend is chosen.
    std::string conversation() const { return tab_ == Group::Private ? partner() : ChatHistory::chatDefaultId; }

    void hearAll() {
        listen(TM::UPDATE_CHAT_SEND_MSG, [this](const Event& event) { send(ChatEntry::of(event.value)); });
        listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) {
            // Only gifts marked isInChat and without toData are sent from here, to the friend
            // whose talk is open.
            if (event.value["isInChat"].flag() && !event.value.has("toData")) sendGift(GiftChoice(event.value));
        });
        listen(TM::UPDATE_CHAT_CLOSE_CHAT, [this] { close(); });
        listen(TM::GET_PLAYER_INFO_SUCCESS, [this] { showConversation(); });
        listen(TM::UPDATE_CHAT_INFO_SHOW, [this] { messages_.update(); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE, [this](const Event& event) {
            // Both must match: the channels other than the private one share the same id, and the
            // private one has many.
            if (event.value["chatGroupType"].integer() == tab_ && event.value["id"].text() == conversation()) messages_.update();
        });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this](const Event& event) {
            // What arrives in the open conversation counts as read before the points are drawn. A
            // message from another friend keeps its count, because markRead clears only the open
            // talk.
            if (event.value["chatGroupType"].integer() == tab_) markRead();
            showPoints();
            friends_.refresh();
        });
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showWaiting(); });
        listen(TM::UPDATE_CHAT_BUGLE_COUNT, [this] { showBugles(); });
        listen(TM::UPDATE_CHAT_PRIVATE_LIST, [this] { friends_.show(ChatHistory::privateChatList); });
    }

    // --- The channels

    void clickTop(int tab) {
        if (tab == tab_) return;
        // Refused before choose, so the window stays on the channel it shows.
        if (tab == Group::Family && !PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kNoFamily));
        choose(tab);
    }

    void choose(int tab) {
        // Set first, since the functions called below read tab_ and not the parameter.
        tab_ = tab;
        for (int one = 1; one <= kTabs; ++one) {
            const ByName button(node("tab_" + std::to_string(one)));
            button.setVisible("on", one == tab);
            button.setVisible("off", one != tab);
        }
        setVisible("friends", tab == Group::Private);
        showBroadcasts(tab == Group::Notice);
        showWaiting();
        showConversation();
        showSendButton();
    }

    // Their list has the whole window.
    void showBroadcasts(bool on) {
        for (const char* name : {"touch", "backdrop", "scene", "paper", "scroll", "nodeBottom"}) setVisible(name, !on);
        setVisible("night", on);
        // The broadcasts are built on the first visit to their tab and afterwards only hidden and
        // shown. The window's children keep the list alive; broadcasts_ merely points to it.
        if (on && !broadcasts_) {
            auto list = make<BroadcastPanel>();
            broadcasts_ = list.get();
            addChild(list, kBelow);
        }
        if (broadcasts_) broadcasts_->setVisible(on);
        AM::playAction(view(), "chat/chat/chat.csb", {.actionName = on ? "night" : "day", .autoRemove = false});
        showBugles();
    }
    void showBugles() { setText("bugleCount", "x" + std::to_string(int64_t(PD::packet.bugle))); }

    // The whole server's red envelopes that the player can still open.
    void showWaiting() {
        const int count = ChatHistory::getNewRedEnvelopeCount(Group::Server, ChatHistory::chatDefaultId);
        setVisible("newRedEnvelope", tab_ == Group::Server && count > 0);
        // 99 is shown as it is, 100 and more as 99+.
        setText("newRedEnvelope/count", count > kMostShown ? "99+" : std::to_string(count));
    }

    void showConversation() {
        // Comes before the drawing, so that the friends' list and the points no longer show the
        // count just cleared.
        markRead();
        messages_.show(tab_, conversation());
        friends_.show(ChatHistory::privateChatList);
        showPoints();
    }

    // The whole server's talk is never counted as read: it has no red point.
    void markRead() {
        if (tab_ != Group::Server) ChatHistory::removeAllNewMessageCountData(tab_, conversation());
    }

    // Unlike the hall's red point, this one covers the family too, with a point for each tab.
    void showPoints() {
        for (int tab = 1; tab <= kTabs; ++tab) {
            const bool news = tab != Group::Server && std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& talk) {
                return talk.first.first == tab && talk.second.unread.count > 0;
            });
            ByName(node("tab_" + std::to_string(tab))).setVisible("redpoint", news);
        }
    }

    // --- Friends

    void buildFriends() {
        friends_.build({.host = node("scroll_leftBg"), .layout = "chat/friend/friend.csb", .empty = node("Image_nullList")},
                       [this](ListCell& cell, const std::string& accid) { showFriend(cell, accid); });
        friends_.onClick([this](const std::string& accid, int) {
            if (accid == partner()) return;
            // The partner has to be set before showConversation, which finds the talk through
            // conversation().
            ChatHistory::setPrivateCurChatId(accid);
            showConversation();
        });
    }

    void showFriend(ListCell& cell, const std::string& accid) {
        const AM::PlayerCard card = AM::chatCard(accid);
        AM::showPlayer(cell, card);
        const bool chosen = accid == partner(), online = ChatHistory::checkOnline(accid);
        // For a friend without a talk, [] makes an empty one, whose count is 0.
        const ChatHistory::Unread& unread = ChatHistory::chatContentData[{Group::Private, accid}].unread;
        cell.setVisible("chosen", chosen);
        cell.setVisible("unread", unread.count > 0);
        cell.setText("count", unread.count > kMostShown ? "99+" : std::to_string(unread.count));
        // An unread message takes the place of the online state. The preview is cut to a width of
        // 20, which is ten Chinese characters.
        cell.setText("state", unread.count > 0 ? AM::fmtStrByte(unread.content, kPreview) : online ? "在线" : "离线");
        cell.node<Text>("txt_nickname")->setColor(chosen ? kChosen : kInk);
        // The id and name are copied into the handler, which runs long after this call has
        // returned.
        cell.onTap("btn_del", [this, accid, name = card.nickname] { askToClear(accid, name); });
    }

    void askToClear(const std::string& accid, const std::string& name) {
        // The dialog reads rich text, so the nickname is escaped; otherwise signs in it could be
        // taken for markup.
        DialogMg::showDialog(LG::chat::clearTalk[0] + RichText::escaped(name) + LG::chat::clearTalk[1],
                             {.node = this, .func = alive(this, [this, accid] {
                                  // Compared before the removal, because removing the talk may
                                  // change who the partner is. Only if it was the open one does
                                  // the conversation need drawing again.
                                  const bool shown = accid == partner();
                                  ChatHistory::removeChatTarget(Group::Private, accid);
                                  if (shown && tab_ == Group::Private) showConversation();
                              })});
    }

    void askOnline() {
        // The timer calls this every five seconds, and without friends there is nobody to ask
        // about.
        if (ChatHistory::privateChatList.empty()) return;
        SocketChatClient::sendData(
            {.key = Messages::OnlineStatus, .value = Json(ChatHistory::privateChatList), .noLoad = true});
    }

    // --- Writing

    void buildBar() {
        auto field = node<TextField>("TextField_chat");
        field->onEvent([this](TextField::Event event) {
            // Looked up again instead of captured, so the field's own handler holds no reference
            // to the field.
            auto box = node<TextField>("TextField_chat");
            if (event == TextField::Event::ended) box->setText(AM::fmtStrByte(box->text(), kLongest, true));
        });
        onTap("sendBtn", [this] { whenAllowed([this] { sendText(); }); });
        onTap("emojiBtn", [this] { whenAllowed([this] { Panels::open("Emoji", {{"server", tab_ == Group::Server}}, this); }); });
        onTap("giftBtn", [this] {
            // Checked before whenAllowed, which would let the other channels pass.
            if (tab_ != Group::Private) return TipMg::showTip(LG::chat::singleGift);
            whenAllowed([this] {
                Panels::open("SendGiftPanel", {{"accid", PD::user.accid}, {"isInChat", true}, {"source", 3}}, this);
            });
        });
        // Uses whenHeard directly: the dress level that talking to the whole server needs is not
        // asked for red envelopes.
        onTap("redbaoBtn", [this] { whenHeard([this] { openComposer(); }); });
        onTap("voiceBtn", [this] {
            // What is visible now decides: the speak button and the text bar change places with
            // each tap.
            const bool speaks = node("speakBtn")->visible();
            setVisible("speakBtn", !speaks);
            setVisible("chatbg", speaks);
        });
        onTap("bubbleBtn", [this] { Panels::open("ChatBubblePanel", {}, this); });
        onTap("newRedEnvelope", [this] { autoOpenRedEnvelope(this, tab_, conversation()); });
        onTap("broadcastBtn", [this] { Panels::open("SendBroadcast", {}, this); });
    }

    // The whole server hears those who are dressed for it; a friend must be there, welcome and able to listen.
    void whenAllowed(std::function<void()> act) {
        // A dress level equal to the limit is enough; only a lower one is refused.
        if (tab_ == Group::Server && PD::user.dressLv < ChatHistory::massDressUpLv)
            return TipMg::showTip(LG::chat::dressLimit[0] + std::to_string(ChatHistory::massDressUpLv) + LG::chat::dressLimit[1]);
        whenHeard(std::move(act));
    }

    // Outside the private channel act runs at once. For a friend the checks that ChatHistory can
    // answer directly come first, each with its own tip, and checkCanChat comes last because its
    // answer arrives through a callback. So act may run later than this call, or not at all.
    void whenHeard(std::function<void()> act) {
        if (tab_ != Group::Private) return act();
        if (partner() == ChatHistory::chatDefaultId) return TipMg::showTip(LG::chat::selectAPlayer);
        if (!ChatHistory::checkOnline(partner())) return TipMg::showTip(LG::chat::onlineMsgLimit);
        if (ChatHistory::checkIsInBlackList(partner())) return TipMg::showTip(LG::chat::blackTip);
        ChatHistory::checkCanChat(partner(), alive(this, [act = std::move(act)](bool may) {
                                      may ? act() : TipMg::showTip(LG::chat::versionLimit);
                                  }));
    }

    void openComposer() {
        // Remembers the channel of the tap. If the shop list has to be fetched and the player
        // changes the tab meanwhile, the composer does not open for the wrong channel.
        auto open = [this, tab = tab_] {
            if (tab == tab_) Panels::open("SendRedEnvelope", {{"chatGroupType", tab}}, this);
        };
        // The list is fetched only while it is empty; after that the composer opens at once.
        ChatHistory::redEnvelopeShopDataList.size() > 0 ? open() : AM::getRedEnvelopeShopList(alive(this, open));
    }

    void sendText() {
        auto field = node<TextField>("TextField_chat");
        // Shortened here as well, because the field does so only when its editing ends. The limit
        // of 50 allows 25 Chinese characters.
        const std::string text = AM::fmtStrByte(field->text(), kLongest, true);
        if (text.empty()) return TipMg::showTip(LG::chat::inputMsg);
        // Only the whole server has a pause between messages. It starts before showSendButton, so
        // the button gives way to the countdown now and not at the next tick.
        if (tab_ == Group::Server) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
        showSendButton();
        // Listeners are told while the text is still in the field; hearAll hands the entry to
        // send, which picks the conversation.
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::Text}, {"content", text}});
        field->setText("");
    }

    void send(const ChatEntry& entry) {
        // The event can come from any window, without the checks of whenHeard, so a message
        // without a chosen friend is dropped here.
        if (tab_ == Group::Private && partner() == ChatHistory::chatDefaultId) return;
        ChatHistory::sendData(tab_, conversation(), entry);
    }

    void sendGift(const GiftChoice& gift) {
        // The tab may have changed while the gift window was open, so the channel and the partner
        // are checked again.
        if (tab_ != Group::Private || partner() == ChatHistory::chatDefaultId) return;
        gifts_.send(gift, ChatHistory::getPlayerInfo(partner()));
    }

    void showSendButton() {
        // The pause hides the button only on the whole server's tab; friends and family can be
        // written to meanwhile.
        const bool waits = tab_ == Group::Server && ChatHistory::sendChatDJSTime > 0;
        setVisible("sendBtn", !waits);
        setVisible("sendDJSBtn", waits);
        setText("djsTime", "(" + std::to_string(ChatHistory::sendChatDJSTime) + ")");
    }

    int tab_;
    Weak<BroadcastPanel> broadcasts_;
    MessageList messages_;
    ListOf<std::string> friends_;
    GiftSender gifts_;
};

// The faces: a tap sends one.
class Emoji : public BaseGame {
public:
    // The channel is fixed when the window opens and decides only whether the pause applies.
    explicit Emoji(bool toServer) : toServer_(toServer) {}
    void onEnter() override {
        load("chat/friend/emoji.csb");
        AM::nodeAction(node("bg"));
        node("touch")->onClick([this] { close(); });
        std::vector<int> all;
        // These are 24 faces, so eight columns give three full rows.
        for (int id = 101; id <= 124; ++id) all.push_back(id);
        faces_.build({.host = node("list"), .layout = "chat/friend/face.csb", .columns = 8},
                     [](ListCell& cell, int id) { cell.setPicture("face", "chat/emoji-" + std::to_string(id)); });
        faces_.onClick([this](int id, int) { send(id); });
        faces_.show(std::move(all));
    }

private:
    void send(int id) {
        // The chat's emoji button does not look at the countdown, so a face that comes too soon is
        // refused here. The window stays open for another try.
        if (toServer_ && ChatHistory::sendChatDJSTime > 0) return TipMg::showTip(LG::chat::chatTooQuick);
        // A face starts the same pause as a text, so the two cannot be used in turn to get round
        // it.
        if (toServer_) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::Emogi}, {"animiId", id}});
        close();
    }
    bool toServer_;
    ListOf<int> faces_;
};

// Without selIndex the chat opens on the broadcasts; other values are brought into range by the
// constructor.
Panels::Entry chat("ChatPanel", [](const Json& para) { return make<ChatPanel>(int(para["selIndex"].integer(Group::Notice))); });
Panels::Entry emoji("Emoji", [](const Json& para) { return make<Emoji>(para["server"].flag()); });
}  // namespace
