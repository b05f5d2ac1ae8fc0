// The chat window: broadcasts, the whole server, the family and friends. To send a message to the open conversation,
// other windows dispatch UPDATE_CHAT_SEND_MSG.

#include <algorithm>
#include <map>

#include "engine/text/Keyboard.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/family/Family.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/BroadcastPanel.h"
#include "src/screens/chat/ChatLooks.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/Conversations.h"
#include "src/screens/chat/MessageList.h"
#include "src/screens/chat/PlayerLine.h"
#include "src/screens/chat/RedEnvelopes.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/userInfo/GiftSender.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr int kTabs = 4, kNoFamilyTextId = 10037, kGiftPage = 1601900;
constexpr int kMaxTextWidth = 50;      // a Chinese character counts 2
constexpr int kOnlineBatchSize = 200;  // the server's limit for one request
constexpr double kOnlineCheckSeconds = 5, kSlideSeconds = 0.2, kTypingCheckDelaySeconds = 0.5, kGuideDelaySeconds = 1;
constexpr int kChatPage = 1630016;
constexpr double kTabHeight = 80;
// The x of the rules button.
constexpr double kRulesX = 826, kRulesBesideBroadcastX = 1140;
constexpr const char* kGreetGuide = "familyGuide_7_";
constexpr int kGreetGuideStep = 7, kGreetTipTextId = 10052, kGreetingTextId = 10057, kGuideDimming = 70;
// For the face on the player's snake.
constexpr double kCopyStaySeconds = 2, kCopyAppearSeconds = 0.3, kCopyVanishSeconds = 0.2;
// The Bézier curve of the string in the picture, from the player's snake to the other one.
constexpr Vec2 kStringCurve[] = {{1155.6, 341}, {1215.6, 461}, {1016.2, 404.1}, {1076.2, 534.1}};
constexpr double kWordSeconds = 1.2;
constexpr double kDuckDepth = 132;  // of the player's snake below the list of friends
constexpr double kCopiedFaceScale = 2.25;
constexpr int kBroadcastsOrder = -1;  // below the other nodes of the window

struct UnreachableTips {  // toasts for a friend who can't be reached
    LG::Words offline, blacklisted;
};

// The open conversation is tab_ together with partner(). Whatever changes one of them must go
// through choose() or showConversation(), which bring the draft, the messages and the dots in
// line. Messages typed here take the same way as those from other windows: an UPDATE_CHAT_SEND_MSG
// event that ends in send(). Some checks are answered later, when the player may have moved on, so
// their callbacks compare the conversation again before they act.
class ChatPanel : public BaseGame {
public:
    explicit ChatPanel(int tab) : tab_(std::clamp(tab, int(Group::Notice), kTabs)) {}

    void onEnter() override {
        load("chat/chat/chat.csb");
        setName("ChatPanel");
        AM::playMusicWhileOpen(this, "evening");
        AM::keepNoticesAbove(this, kTabHeight);
        const Vec2 home = node("window")->position();
        // Starts one window width to the left of its place and slides in.
        node("window")->setX(home.x - node("window")->width());
        node("window")->run(Act::ease(Ease::out2, Act::moveTo(kSlideSeconds, home)));
        messages_.build(node<TableView>("scroll"), node("newMsgTip"), this);
        // Choosing another friend changes partner() but not tab_, so the conversation is shown
        // again without choose().
        friends_.build({.host = node("scroll_leftBg"), .empty = node("Image_nullList"), .onChanged = [this] {
                            showConversation();
                        }});
        // Both positions must be read before choose(), which may lower these nodes; a lowered
        // position would otherwise be taken for home.
        heroHome_ = node("scene/hero")->position();
        copiedHome_ = node("copied")->position();
        buildBar();
        giftSender_.build({.screen = this, .page = kGiftPage});
        // Taps go through clickTop(), which turns away players without a family. choose() has no
        // such check.
        tabs_.build({.host = *this, .count = kTabs}, [this](int tab) { clickTop(tab); });
        onTap("btn_close", [this] {
            Machine::trackPage(kChatPage, GPD::TYPE_SHOW);
            close();
        });
        node("touch")->onClick([this] { closeFromOutside(); });
        onTap("btn_rule", [this] { Panels::open("RulePanel", {}, this); });
        listenToEvents();
        if (PD::ownFamily()) showFamilyDot();
        choose(tab_);
        after(0, [] { ChatHistory::reqChatAppellationList(); });
        requestOnlineStates();
        // runIfReachable() relies on these states, so they are renewed for as long as the window
        // is open.
        every(kOnlineCheckSeconds, [this](double) { requestOnlineStates(); });
        onTap("Image_hello", [this] { greetFamily(); });
        if (isFamilyGuideDue(kGreetGuide)) after(kGuideDelaySeconds, [this] { showGreetGuide(); });
    }

private:
    // The id is shared through ChatHistory. While it equals chatDefaultId, no friend is chosen.
    static const std::string& partner() { return ChatHistory::privateCurChatId; }
    // The other channels have a single conversation each, stored under the default id.
    std::string conversation() const { return tab_ == Group::Private ? partner() : ChatHistory::chatDefaultId; }

    void listenToEvents() {
        listen(TM::UPDATE_CHAT_SEND_MSG, [this](const Event& event) { send(ChatEntry::of(event.value)); });
        listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) {
            // openGifts() passes isInChat to the gift window. An event without this flag, or with
            // a receiver of its own in toData, isn't for this conversation.
            if (event.value["isInChat"].flag() && !event.value.has("toData")) sendGift(GiftChoice(event.value));
        });
        listen(TM::UPDATE_CHAT_CLOSE_CHAT, [this] { close(); });
        listen(TM::GET_PLAYER_INFO_SUCCESS, [this] {
            messages_.redraw();
            friends_.refresh();
        });
        listen(TM::UPDATE_CHAT_INFO_SHOW, [this](const Event& event) { messages_.refreshSender(event.value.text()); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE, [this](const Event& event) { onNewMessage(event.value); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this](const Event& event) {
            const int64_t channel = event.value["chatGroupType"].integer();
            // Clears the open conversation before the dots are worked out below, so that a message
            // the player is looking at doesn't light one.
            if (channel == tab_) markRead();
            if (channel == Group::Family) showFamilyDot();
            else showRedDots();
            if (channel == Group::Private) friends_.refresh();
        });
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showUnopenedEnvelopes(); });
        listen(TM::UPDATE_CHAT_BUGLE_COUNT, [this] { showBugles(); });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showBugles(); });
        listen(TM::UPDATE_CHAT_PRIVATE_LIST, [this](const Event& event) {
            showFriends();
            // The partner at the top may just have come online.
            if (!event.value.has("preIndex")) return;
            // Asks about this one friend, as a request for the whole list isn't needed when a
            // single chat has moved. The id is copied, and the name hides partner() in this block.
            const std::string partner = ChatHistory::privateChatList.front();
            if (event.value["preIndex"].integer() < 0 || !ChatHistory::checkOnline(partner))
                requestOnlineStates({partner});
        });
        listen(FM::FAMILY_OUT, [this] {
            // Must come before the erase: leaving the tab stores the text of the field as the
            // family's draft, which is then deleted. The other way round, the draft would survive.
            if (tab_ == Group::Family) choose(Group::Server);
            drafts_.erase({Group::Family, ChatHistory::chatDefaultId});  // the draft isn't for the next family
        });
    }

    // Ignores the tap that only ends typing.
    void closeFromOutside() {
        // writing_ stays true for half a second after the field reports the end of typing, so the
        // tap that caused the end still finds it set.
        if (writing_) return;
        AM::playSound(TM::CLICK_BUT);
        close();
    }

    // --- The channels

    void clickTop(int tab) {
        if (tab == Group::Family && !PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kNoFamilyTextId));
        choose(tab);
    }

    void choose(int tab) {
        // Set first, because the helpers below read it. The conversation that is being left is
        // still known from draftKey_.
        tab_ = tab;
        tabs_.choose(tab);
        showFriendList(tab == Group::Private);
        showBroadcasts(tab == Group::Notice);
        showUnopenedEnvelopes();
        // Stands in for writing while the player's dress level is too low; a tap on it explains
        // the limit.
        setVisible("chatBoxBtn", tab == Group::Server && !meetsDressLevel());
        showConversation();
        // Also needed when leaving the server's channel: it stops the timer there and brings the
        // send button back.
        startSendCountdown();
        if (tab != Group::Family) return;
        // On the open tab this hides the dot and takes the current count as seen.
        showFamilyDot();
        for (const std::string& dot : {GPD::TYPE_SHOW, GPD::TYPE_CLICK}) Machine::trackPage(kChatPage, dot);
    }

    // The player's snake makes room for the list.
    void showFriendList(bool shown) {
        setVisible("friends", shown);
        for (const char* name : {"scene/friend", "scene/string", "scene/word"}) setVisible(name, !shown);
        // Calculated from the saved home positions, so calling this twice in a row doesn't lower
        // the snake twice. The copied face moves along to stay on it.
        for (const auto& [name, position] : {std::pair{"scene/hero", heroHome_}, {"copied", copiedHome_}})
            node(name)->setPosition(position - Vec2{0, shown ? kDuckDepth : 0});
    }

    // The broadcasts fill the whole window.
    void showBroadcasts(bool shown) {
        for (const char* name : {"touch", "backdrop", "scene", "paper", "scroll", "nodeBottom"})
            setVisible(name, !shown);
        setVisible("night", shown);
        node("btn_rule")->setX(shown ? kRulesBesideBroadcastX : kRulesX);
        // The list is made when it is first needed and afterwards just hidden, so it keeps its
        // scroll position while the player visits other tabs.
        if (shown && !(broadcasts_ && broadcasts_->isValid())) {
            auto list = make<BroadcastPanel>();
            broadcasts_ = list.get();
            addChild(list, kBroadcastsOrder);
        }
        if (broadcasts_ && broadcasts_->isValid()) broadcasts_->setVisible(shown);
        showBugles();
    }
    void showBugles() { setText("bugleCount", "x" + std::to_string(int64_t(PD::packet.bugle))); }

    void showUnopenedEnvelopes() {
        const int count = ChatHistory::getNewRedEnvelopeCount(Group::Server, ChatHistory::chatDefaultId);
        const bool isVisible = tab_ == Group::Server && count > 0;
        setVisible("newRedEnvelope", isVisible);
        // Tells the message list whether the envelope button is in its corner, so both have to
        // change together.
        messages_.keepCornerFree(isVisible);
        showBadge(node("newRedEnvelope/badge"), count);
    }

    void showConversation() {
        // Runs before anything else, while the field still holds the text of the previous
        // conversation.
        changeDraft();
        // Must precede showRedDots(), or the conversation that has just been opened would still
        // count as unread.
        markRead();
        messages_.show(tab_, conversation());
        showFriends();
        showRedDots();
    }

    void showFriends() {
        // The hint asks to pick a friend, which makes sense only if the list has one and none is
        // picked yet.
        setVisible("chooseFriend", tab_ == Group::Private && partner() == ChatHistory::chatDefaultId &&
                                       !ChatHistory::privateChatList.empty());
        friends_.show();
    }

    void onNewMessage(const Json& news) {
        // Messages of other conversations need no drawing here. Their dots follow from
        // UPDATE_CHAT_NEW_MESSAGE_COUNT.
        if (news["chatGroupType"].integer() != tab_ || news["id"].text() != conversation()) return;
        const std::string envelope = news["updateRedEnvelopeId"].text();
        if (envelope == "-1") {  // a new message, not a changed envelope
            // The newest entry is the last one, so its sender decides which way the word travels.
            const auto& entries = ChatHistory::chatContentData[{tab_, conversation()}].entries;
            moveWord(!entries.empty() && entries.back().id == PD::user.accid);
            return messages_.showAdded();
        }
        // Redraws the entries that show this envelope and leaves the others alone.
        messages_.redraw([&](const ChatEntry& entry) { return entry.redEnvelopeId == envelope; });
    }

    // --- Red dots. The whole server's channel has none. The family's dot shows whether messages have arrived since it
    // was last updated.

    void markRead() {
        // The family's count isn't cleared here, because showFamilyDot() compares it with
        // lastUseCount.
        if (tab_ == Group::Notice || tab_ == Group::Private)
            ChatHistory::removeAllNewMessageCountData(tab_, conversation());
    }
    void showRedDots() {
        // On the private tab, one unread friend is enough. The dot can therefore stay on while the
        // player reads another friend's messages.
        for (int tab : {Group::Notice, Group::Private})
            tabs_[tab].setVisible("redpoint",
                                  std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& conversation) {
                                      return conversation.first.first == tab && conversation.second.unread.count > 0;
                                  }));
    }
    void showFamilyDot() {
        ChatHistory::Unread& unread = ChatHistory::chatContentData[{Group::Family, ChatHistory::chatDefaultId}].unread;
        // With 5 unread messages and a lastUseCount of 3, the dot appears on a closed tab. The
        // next line then stores 5, so a second call without a new message would hide it again.
        // Call this just when a family message arrives or the tab is opened.
        tabs_[Group::Family].setVisible("redpoint", tab_ != Group::Family && unread.count > unread.lastUseCount);
        unread.lastUseCount = unread.count;
    }

    // --- Friends

    void requestOnlineStates(const std::vector<std::string>& accids = ChatHistory::privateChatList) {
        // The default argument is evaluated at each call, so the timer asks about the friends of
        // that moment.
        if (accids.empty()) return;
        // Splits the list to stay within the limit: 450 friends become requests of 200, 200 and
        // 50. The last batch ends exactly at end(), which stops the loop.
        for (auto begin = accids.begin(); begin != accids.end();) {
            const auto end = begin + std::min<ptrdiff_t>(kOnlineBatchSize, accids.end() - begin);
            SocketChatClient::sendData(
                {.key = Messages::OnlineStatus, .value = Json(std::vector(begin, end)), .noLoad = true});
            begin = end;
        }
        AM::getUserInfos(accids);
    }

    // --- Greeting a new family

    void showGreetGuide() {
        // Checked after the delay, since the player may have changed the tab meanwhile. While
        // guide 4 is still due, this one waits for a later opening of the window.
        if (tab_ != Group::Family || !FM::Model::hasFirstJoinRewards() || isFamilyGuideDue("familyGuide_4_")) return;
        setVisible("Node_family_guide", true);
        GuidePara para = pointingAt(node("Image_hello"), true, {0, 40});
        para.alphaBgNum = kGuideDimming;
        showFamilyGuide(this,
                        {.key = kGreetGuide,
                         .text = AM::setLanguage(kGreetTipTextId),
                         .voice = "family_join_guide7",
                         .ended =
                             [] {
                                 // Uses nothing of the window, so it may also run after the window
                                 // has closed.
                                 FamilyService::finishGuide(kGreetGuideStep);
                                 endFamilyGuide("has_familyGuide_");
                             }},
                        std::move(para));
    }

    void greetFamily() {
        // Comes before hiding the guide, which therefore stays for another try when there is no
        // connection.
        if (!ChatHistory::checkConnected()) return;
        setVisible("Node_family_guide", false);
        // Caught by this window's own listener and sent to the open conversation.
        Events::dispatch(
            TM::UPDATE_CHAT_SEND_MSG,
            Json{{"msgType", Type::Emogi_Text}, {"animiId", "123"}, {"content", AM::setLanguage(kGreetingTextId)}});
    }

    // --- Writing

    void buildBar() {
        node<TextField>("TextField_chat")->onEvent([this](TextField::Event event) { onFieldEvent(event); });
        // The action is empty on purpose: the button shows while the dress level is too low, and
        // then runIfAllowed() brings up the tip instead of the action.
        onTap("chatBoxBtn", [this] { runIfAllowed({}, [] {}); });
        onTap("sendBtn", [this] { trySendText(); });
        onTap("emojiBtn", [this] { openFaces(); });
        onTap("giftBtn", [this] { openGifts(); });
        onTap("redbaoBtn", [this] { openEnvelopes(); });
        onTap("voiceBtn", [this] { showVoiceInput(true); });
        onTap("writeBtn", [this] { showVoiceInput(false); });
        onTap("speakBtn", [] { TipMg::showTip(LG::chat::noMicrophone); });
        // The dress level matters on the server's channel alone; elsewhere the bubbles can be
        // opened without it.
        onTap("bubbleBtn", [this] {
            if (tab_ != Group::Server || meetsDressLevel()) Panels::open("Bubble", {}, this);
            else showDressLimit();
        });
        onTap("newRedEnvelope", [this] { autoOpenRedEnvelope(this, tab_, conversation()); });
        onTap("broadcastBtn", [this] { Panels::open("SendBroadcast", {}, this); });
        showVoiceInput(false);
    }

    void onFieldEvent(TextField::Event event) {
        auto field = node<TextField>("TextField_chat");
        if (event == TextField::Event::began) beginWriting();
        // Applied at every event of the field, so the limit also holds for pasted text. 50 units
        // are 25 Chinese characters.
        const std::string shortened = AM::fmtStrByte(field->text(), kMaxTextWidth, true);
        if (shortened != field->text()) field->setText(shortened);
        // With a phone's on-screen keyboard, the return key only ends the typing.
        if (event == TextField::Event::returned && !field->text().empty() && !Keyboard::isOnScreen()) {
            trySendText();
            // The return key has ended the input. Starting it again lets the player type several
            // messages in a row.
            field->startEditing();
        }
        if (event != TextField::Event::ended) return;
        // Asks the field itself after the delay, because typing may have started again by then, as
        // it does after a message sent with the return key.
        after(kTypingCheckDelaySeconds, [this] { writing_ = node<TextField>("TextField_chat")->isEditing(); });
    }

    void openFaces() {
        runIfAllowed({LG::chat::onlineLimit, LG::chat::blackLimit}, [this] {
            Panels::open("Emoji", {{"server", tab_ == Group::Server}}, this);
        });
    }

    void openGifts() {
        runIfAllowed({LG::chat::onlineGiftLimit, LG::chat::blackGiftLimit}, [this] {
            // Tested inside the action, so a player below the dress level sees that tip first on
            // the server's channel.
            if (tab_ != Group::Private) return TipMg::showTip(LG::chat::singleGift);
            Panels::open("SendGiftPanel", {{"accid", PD::user.accid}, {"isInChat", true}, {"source", 3}}, this);
        });
    }

    void openEnvelopes() {
        // Doesn't ask for the dress level, unlike texts, faces and gifts: envelopes may be sent to
        // the whole server without it.
        runIfReachable({LG::chat::onlineHBLimit, LG::chat::blackHBLimit}, [this] { openComposer(); });
    }

    // Each conversation has its own draft.
    void changeDraft() {
        const ChatHistory::ConversationKey noPartner{Group::Private, ChatHistory::chatDefaultId};
        const ChatHistory::ConversationKey current{tab_, conversation()};
        // From here on, the field belongs to the new conversation, so the old key has to be kept
        // in `previous` to store the text.
        const ChatHistory::ConversationKey previous = std::exchange(draftKey_, current);
        // showConversation() may run again for the same conversation. The text being typed must
        // then stay as it is.
        if (previous == current) return;
        auto field = node<TextField>("TextField_chat");
        // Ends the input, so that the next letters typed don't end up in the new conversation.
        field->stopEditing();
        // A text that was written before a friend was chosen is for this friend.
        if (previous == noPartner && tab_ == Group::Private && !field->text().empty()) return;
        // An empty field may have covered an older draft, which is kept.
        if (!field->text().empty()) drafts_[previous] = field->text();
        // Takes the draft out of the map, so that a sent text doesn't come back. Example: a friend
        // has the draft A, and the player writes B before choosing this friend. B stays in the
        // field and A in the map. If B is sent, the field is empty on leaving, and A returns the
        // next time.
        field->setText(std::exchange(drafts_[current], ""));
    }

    void showVoiceInput(bool shown) {
        // Two states that exclude each other: either the speak button with the way back to
        // writing, or the text field with the way to the voice input.
        setVisible("speakBtn", shown);
        setVisible("writeBtn", shown);
        setVisible("voiceBtn", !shown);
        setVisible("chatbg", !shown);
    }

    // To write to the whole server, a player needs a dress level. A friend must be online, not blacklisted, and have a
    // version of the game that can chat.
    static bool meetsDressLevel() { return PD::user.dressLv >= ChatHistory::massDressUpLv; }
    static void showDressLimit() {
        TipMg::showTip(LG::chat::dressLimit[0] + std::to_string(ChatHistory::massDressUpLv) + LG::chat::dressLimit[1]);
    }
    // The level is tested first and concerns the server's channel alone. What remains is whether a
    // friend can be reached.
    void runIfAllowed(const UnreachableTips& tips, std::function<void()> action) {
        if (tab_ == Group::Server && !meetsDressLevel()) return showDressLimit();
        runIfReachable(tips, std::move(action));
    }

    void runIfReachable(const UnreachableTips& tips, std::function<void()> action) {
        // Outside the private channel there is nobody to check, and the action runs at once. For a
        // friend it may run later, so it has to read the current state itself and not rely on
        // values from the time of the tap.
        if (tab_ != Group::Private) return action();
        // Must come before the checks below, which need the id of a real friend.
        if (partner() == ChatHistory::chatDefaultId) return TipMg::showTip(LG::chat::selectAPlayer);
        if (!ChatHistory::checkOnline(partner())) return TipMg::showTip(tips.offline);
        if (ChatHistory::checkIsInBlackList(partner())) return TipMg::showTip(tips.blacklisted);
        ChatHistory::checkCanChat(partner(),
                                  ifValid(this, [this, accid = partner(), action = std::move(action)](bool canChat) {
                                      // The actions use whichever conversation is open. Without
                                      // this test, a text meant for one friend could go to another
                                      // who was chosen during the request.
                                      if (tab_ != Group::Private || partner() != accid) return;
                                      if (canChat) action();
                                      else TipMg::showTip(LG::chat::versionLimit);
                                  }));
    }

    void openComposer() {
        // Remembers the tab, as the goods may have to be loaded first. If the player has changed
        // the channel by then, nothing opens.
        auto open = [this, tab = tab_] {
            if (tab == tab_) Panels::open("SendRedEnvelope", {{"chatGroupType", tab}}, this);
        };
        // The goods are requested when there are none yet; later openings use the list at once.
        if (ChatHistory::redEnvelopeShopDataList.size() > 0) open();
        else AM::getRedEnvelopeShopList(ifValid(this, open));
    }

    // Asks early whether the friend's game can chat. Otherwise, text that is typed during the request would join the
    // first message.
    void beginWriting() {
        writing_ = true;
        if (tab_ == Group::Private && partner() != ChatHistory::chatDefaultId)
            ChatHistory::checkCanChat(partner(), [](bool) {});
    }

    void trySendText() {
        // The return key gets here even while the send button is hidden. 0 still counts as
        // waiting; -1 means free, which is the value on all other channels.
        if (secondsToWait_ >= 0) return TipMg::showTip(LG::chat::chatTooQuick);
        runIfAllowed({LG::chat::onlineMsgLimit, LG::chat::blackMsgLimit}, [this] { sendText(); });
    }

    void sendText() {
        auto field = node<TextField>("TextField_chat");
        // Reads the field when the checks have passed and not at the tap, so letters added during
        // the request are sent too and not lost when the field is cleared.
        const std::string text = AM::fmtStrByte(field->text(), kMaxTextWidth, true);
        if (text.empty()) return TipMg::showTip(LG::chat::inputMsg);
        if (!ChatHistory::checkConnected()) return;  // the text stays
        // Must be set before the dispatch, because send() starts the countdown from this time.
        if (tab_ == Group::Server) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::Text}, {"content", text}});
        field->setText("");
    }

    void send(const ChatEntry& entry) {
        // Checked again although sendText() has passed its own checks: other windows dispatch
        // messages as well, possibly with no friend chosen.
        if (tab_ == Group::Private && partner() == ChatHistory::chatDefaultId) return;
        if (!ChatHistory::checkConnected()) return;
        ChatHistory::sendData(tab_, conversation(), entry);
        if (tab_ == Group::Server) startSendCountdown();
        // Plain faces are copied to the snake. A greeting, which has the type Emogi_Text, isn't.
        if (entry.msgType == Type::Emogi) showFaceOnSnake(entry.animiId);
    }

    // Moves the word along the string, from the sender to the receiver. Then shows it in the middle again.
    void moveWord(bool own) {
        auto word = node("word");
        // Progress 0 is the player's snake and 1 the other one. The weights are those of a cubic
        // curve and add up to 1; at 0.5 they are 1/8, 3/8, 3/8 and 1/8, which puts the word at
        // about (1115.9, 433.8).
        auto placeAt = [word](double progress) {
            const double rest = 1 - progress;
            const double weights[] = {rest * rest * rest, 3 * rest * rest * progress, 3 * rest * progress * progress,
                                      progress * progress * progress};
            Vec2 point;
            for (size_t i = 0; i < std::size(kStringCurve); ++i) point = point + kStringCurve[i] * weights[i];
            word->setPosition(point);
        };
        // A message may arrive while the word is still moving or fading. Without the reset of the
        // opacity, it could travel half transparent.
        word->stopActions();
        word->setOpacity(255);
        // The flags serve as numbers: an own message runs from 0 to 1, a received one from 1 to 0.
        word->run(Act::sequence({Act::ease(Ease::sineInOut, Act::change(kWordSeconds, !own, own, placeAt)),
                                 Act::fadeOut(kCopyVanishSeconds), Act::call([placeAt] { placeAt(0.5); }),
                                 Act::fadeIn(kCopyAppearSeconds)}));
    }

    // Shows a sent face on the player's snake, too.
    void showFaceOnSnake(int64_t id) {
        const PlainRow* face = GD::emoji[id];
        // An id that isn't in the table leaves the snake as it is.
        if (!face) return;
        auto holder = node("copied");
        // A face sent within the 2.5 seconds of the previous one replaces it, so two don't
        // overlap.
        holder->removeChildren();
        auto copy = make<Image>("talk/" + (*face)["icon"].text() + ".png");
        copy->setResolutionScale(kCopiedFaceScale);
        copy->setScale(0);
        holder->addChild(copy);
        copy->run(Act::sequence({Act::ease(Ease::backOut, Act::scaleTo(kCopyAppearSeconds, kCopiedFaceScale)),
                                 Act::wait(kCopyStaySeconds), Act::scaleTo(kCopyVanishSeconds, 0), Act::removeSelf()}));
    }

    void sendGift(const GiftChoice& gift) {
        // The choice comes from another window as an event, and by then the friend may no longer
        // be chosen.
        if (tab_ != Group::Private || partner() == ChatHistory::chatDefaultId) return;
        giftSender_.send(gift, ChatHistory::getPlayerInfo(partner()));
    }

    // Counts down to 0. The player can write again one second later.
    void startSendCountdown() {
        // Two running timers would both lower secondsToWait_ and halve the wait.
        if (sendTimer_) cancel(std::exchange(sendTimer_, 0));
        // On the server's channel the wait is taken from ChatHistory, so changing tabs or
        // reopening the window doesn't by itself reset it to -1.
        secondsToWait_ = tab_ == Group::Server && ChatHistory::sendChatDJSTime > 0 ? ChatHistory::sendChatDJSTime : -1;
        if (secondsToWait_ >= 0)
            sendTimer_ = every(1, [this](double) {
                // From 3, the button shows 3 at once, then 2, 1 and 0, and is replaced by the send
                // button after four seconds. At -1 the timer cancels itself.
                if (--secondsToWait_ < 0) cancel(std::exchange(sendTimer_, 0));
                showSendButton();
            });
        showSendButton();
    }
    void showSendButton() {
        setVisible("sendBtn", secondsToWait_ < 0);
        setVisible("sendDJSBtn", secondsToWait_ >= 0);
        setText("djsTime", "(" + std::to_string(secondsToWait_) + ")");
    }

    // Serves both as the index of the tab and as the channel in ChatHistory, so the two numberings
    // must stay the same.
    int tab_;
    TabRow tabs_;
    bool writing_ = false;                                        // the player is typing, or was a moment ago
    ChatHistory::ConversationKey draftKey_;                       // conversation of the text in the field
    std::map<ChatHistory::ConversationKey, std::string> drafts_;  // of the other conversations
    Vec2 heroHome_, copiedHome_;                                  // positions without the list of friends
    int secondsToWait_ = -1;  // until the next message to the whole server; -1: none
    int sendTimer_ = 0;
    // Weak, because the list is a child of the window and can go before this member does; hence
    // the isValid() checks.
    Weak<BroadcastPanel> broadcasts_;
    MessageList messages_;
    Conversations friends_;
    GiftSender giftSender_;
};

// Without selIndex, the window opens on the broadcasts. A number out of range is clamped by the
// constructor: 9 opens tab 4.
Panels::Entry chat("ChatPanel",
                   [](const Json& para) { return make<ChatPanel>(int(para["selIndex"].integer(Group::Notice))); });
}  // namespace
