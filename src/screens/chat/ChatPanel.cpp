// The chat: broadcasts, the whole server, the family and friends. Whatever composes a message, here or in a window over it,
// raises UPDATE_CHAT_SEND_MSG, and it goes to the conversation that is open.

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
constexpr int kTabs = 4, kNoFamily = 10037, kGiftPage = 1601900;
constexpr int kMaxTextWidth = 50;      // width; a Chinese character counts 2
constexpr int kOnlineBatchSize = 200;  // the server tells of no more
constexpr double kOnlineCheckSeconds = 5, kSlideSeconds = 0.2, kWritingCheckDelay = 0.5, kGuideDelay = 1;
constexpr int kChatPage = 1630016;
constexpr double kTabHeight = 80;
constexpr double kRules = 826, kRulesBeside = 1140;  // where the button stands; beside the one for broadcasts
constexpr const char* kGreetGuide = "familyGuide_7_";
constexpr int kGreetStep = 7, kGreetTip = 10052, kGreeting = 10057, kDim = 70;
constexpr double kCopyStaySeconds = 2, kCopyAppearSeconds = 0.3,
                 kCopyVanishSeconds = 0.2;  // a face that the snake has copied, in seconds
constexpr Vec2 kStringCurve[] = {
    {1155.6, 341}, {1215.6, 461}, {1016.2, 404.1}, {1076.2, 534.1}};  // as the picture bends it, from below
constexpr double kCarrySeconds = 1.2;
constexpr double kDuckDepth = 132;  // the snake under the friends, in points
constexpr double kHeadSize = 2.25;  // as many times as large as the face
constexpr int kBelow = -1;          // the broadcasts' night, below what the window has on top of it

struct Refusal {  // why a friend can't be reached
    LG::Words offline, black;
};

class ChatPanel : public BaseGame {
public:
    explicit ChatPanel(int tab) : tab_(std::clamp(tab, int(Group::Notice), kTabs)) {}

    void onEnter() override {
        load("chat/chat/chat.csb");
        setName("ChatPanel");
        AM::playMusicWhileOpen(this, "evening");
        AM::keepNoticesAbove(this, kTabHeight);
        const Vec2 home = node("window")->position();
        node("window")->setX(home.x - node("window")->width());
        node("window")->run(Act::ease(Ease::out2, Act::moveTo(kSlideSeconds, home)));
        messages_.build(node<TableView>("scroll"), node("newMsgTip"), this);
        friends_.build({.host = node("scroll_leftBg"), .empty = node("Image_nullList"), .onChanged = [this] {
                            showConversation();
                        }});
        heroHome_ = node("scene/hero")->position();
        copiedHome_ = node("copied")->position();
        buildBar();
        giftSender_.build({.screen = this, .page = kGiftPage});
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
        every(kOnlineCheckSeconds, [this](double) { requestOnlineStates(); });
        onTap("Image_hello", [this] { greetFamily(); });
        if (isFamilyGuideDue(kGreetGuide)) after(kGuideDelay, [this] { guide(); });
    }

private:
    static const std::string& partner() { return ChatHistory::privateCurChatId; }
    std::string conversation() const { return tab_ == Group::Private ? partner() : ChatHistory::chatDefaultId; }

    void listenToEvents() {
        listen(TM::UPDATE_CHAT_SEND_MSG, [this](const Event& event) { send(ChatEntry::of(event.value)); });
        listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) {
            if (event.value["isInChat"].flag() && !event.value.has("toData")) sendGift(GiftChoice(event.value));
        });
        listen(TM::UPDATE_CHAT_CLOSE_CHAT, [this] { close(); });
        listen(TM::GET_PLAYER_INFO_SUCCESS, [this] {
            messages_.redraw();
            friends_.refresh();
        });
        listen(TM::UPDATE_CHAT_INFO_SHOW,
               [this](const Event& event) { messages_.showSenderAgain(event.value.text()); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE, [this](const Event& event) { onNewMessage(event.value); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this](const Event& event) {
            const int64_t channel = event.value["chatGroupType"].integer();
            if (channel == tab_) markRead();
            channel == Group::Family ? showFamilyDot() : showRedDots();
            if (channel == Group::Private) friends_.refresh();
        });
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showWaitingEnvelopes(); });
        listen(TM::UPDATE_CHAT_BUGLE_COUNT, [this] { showBugles(); });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showBugles(); });
        listen(TM::UPDATE_CHAT_PRIVATE_LIST, [this](const Event& event) {
            showFriends();
            // Who has come to the top may be online only since a moment ago.
            if (!event.value.has("preIndex")) return;
            const std::string first = ChatHistory::privateChatList.front();
            if (event.value["preIndex"].integer() < 0 || !ChatHistory::checkOnline(first)) requestOnlineStates({first});
        });
        listen(FM::FAMILY_OUT, [this] {
            if (tab_ == Group::Family) choose(Group::Server);
            drafts_.erase({Group::Family, ChatHistory::chatDefaultId});  // the next family isn't this one
        });
    }

    // Not by the tap that only ends writing.
    void closeFromOutside() {
        if (writing_) return;
        AM::playSound(TM::CLICK_BUT);
        close();
    }

    // --- The channels

    void clickTop(int tab) {
        if (tab == Group::Family && !PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kNoFamily));
        choose(tab);
    }

    void choose(int tab) {
        tab_ = tab;
        tabs_.choose(tab);
        showFriendList(tab == Group::Private);
        showBroadcasts(tab == Group::Notice);
        showWaitingEnvelopes();
        setVisible("chatBoxBtn", tab == Group::Server && !meetsDressLevel());
        showConversation();
        startSendCountdown();
        if (tab != Group::Family) return;
        showFamilyDot();
        for (const std::string& dot : {GPD::TYPE_SHOW, GPD::TYPE_CLICK}) Machine::trackPage(kChatPage, dot);
    }

    // It stands in the sky, and the snake on the meadow looks up to it.
    void showFriendList(bool on) {
        setVisible("friends", on);
        for (const char* name : {"scene/friend", "scene/string", "scene/word"}) setVisible(name, !on);
        for (const auto& [name, home] : {std::pair{"scene/hero", heroHome_}, {"copied", copiedHome_}})
            node(name)->setPosition(home - Vec2{0, on ? kDuckDepth : 0});
    }

    // Their list has the whole window.
    void showBroadcasts(bool on) {
        for (const char* name : {"touch", "backdrop", "scene", "paper", "scroll", "nodeBottom"}) setVisible(name, !on);
        setVisible("night", on);
        node("btn_rule")->setX(on ? kRulesBeside : kRules);
        if (on && !(broadcasts_ && broadcasts_->isValid())) {
            auto list = make<BroadcastPanel>();
            broadcasts_ = list.get();
            addChild(list, kBelow);
        }
        if (broadcasts_ && broadcasts_->isValid()) broadcasts_->setVisible(on);
        showBugles();
    }
    void showBugles() { setText("bugleCount", "x" + std::to_string(int64_t(PD::packet.bugle))); }

    // The whole server's red envelopes that the player can still open.
    void showWaitingEnvelopes() {
        const int count = ChatHistory::getNewRedEnvelopeCount(Group::Server, ChatHistory::chatDefaultId);
        const bool waits = tab_ == Group::Server && count > 0;
        setVisible("newRedEnvelope", waits);
        messages_.keepCornerFree(waits);
        showBadge(node("newRedEnvelope/badge"), count);
    }

    void showConversation() {
        changeDraft();
        markRead();
        messages_.show(tab_, conversation());
        showFriends();
        showRedDots();
    }

    void showFriends() {
        setVisible("chooseFriend", tab_ == Group::Private && partner() == ChatHistory::chatDefaultId &&
                                       !ChatHistory::privateChatList.empty());
        friends_.show();
    }

    void onNewMessage(const Json& news) {
        if (news["chatGroupType"].integer() != tab_ || news["id"].text() != conversation()) return;
        const std::string envelope = news["updateRedEnvelopeId"].text();
        if (envelope == "-1") {
            const auto& entries = ChatHistory::chatContentData[{tab_, conversation()}].entries;
            carryWord(!entries.empty() && entries.back().id == PD::user.accid);
            return messages_.add();
        }
        messages_.redraw([&](const ChatEntry& one) { return one.redEnvelopeId == envelope; });
    }

    // --- Red points. The whole server's talk has none; the family's counts what came since the window last looked.

    void markRead() {
        if (tab_ == Group::Notice || tab_ == Group::Private)
            ChatHistory::removeAllNewMessageCountData(tab_, conversation());
    }
    void showRedDots() {
        for (int tab : {Group::Notice, Group::Private})
            tabs_[tab].setVisible("redpoint", std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& talk) {
                                      return talk.first.first == tab && talk.second.unread.count > 0;
                                  }));
    }
    void showFamilyDot() {
        ChatHistory::Unread& unread = ChatHistory::chatContentData[{Group::Family, ChatHistory::chatDefaultId}].unread;
        tabs_[Group::Family].setVisible("redpoint", tab_ != Group::Family && unread.count > unread.lastUseCount);
        unread.lastUseCount = unread.count;
    }

    // --- Friends

    void requestOnlineStates(const std::vector<std::string>& all = ChatHistory::privateChatList) {
        if (all.empty()) return;
        for (auto from = all.begin(); from != all.end();) {
            const auto to = from + std::min<ptrdiff_t>(kOnlineBatchSize, all.end() - from);
            SocketChatClient::sendData(
                {.key = Messages::OnlineStatus, .value = Json(std::vector(from, to)), .noLoad = true});
            from = to;
        }
        AM::getUserInfos(all);
    }

    // --- Hello to a family that the player has just joined

    void guide() {
        if (tab_ != Group::Family || !FM::Model::hasFirstJoinRewards() || isFamilyGuideDue("familyGuide_4_")) return;
        setVisible("Node_family_guide", true);
        GuidePara para = pointingAt(node("Image_hello"), true, {0, 40});
        para.alphaBgNum = kDim;
        showFamilyGuide(this,
                        {.key = kGreetGuide,
                         .text = AM::setLanguage(kGreetTip),
                         .voice = "family_join_guide7",
                         .ended =
                             [] {
                                 FamilyService::finishGuide(kGreetStep);
                                 endFamilyGuide("has_familyGuide_");
                             }},
                        std::move(para));
    }

    void greetFamily() {
        if (!ChatHistory::checkConnected()) return;
        setVisible("Node_family_guide", false);
        Events::dispatch(
            TM::UPDATE_CHAT_SEND_MSG,
            Json{{"msgType", Type::Emogi_Text}, {"animiId", "123"}, {"content", AM::setLanguage(kGreeting)}});
    }

    // --- Writing

    void buildBar() {
        node<TextField>("TextField_chat")->onEvent([this](TextField::Event event) {
            auto box = node<TextField>("TextField_chat");
            if (event == TextField::Event::began) beginWriting();
            if (const std::string kept = AM::fmtStrByte(box->text(), kMaxTextWidth, true); kept != box->text())
                box->setText(kept);
            // On a phone's keyboard the key only ends the writing.
            if (event == TextField::Event::returned && !box->text().empty() && !Keyboard::isOnScreen()) {
                trySendText();
                box->edit();
            }
            if (event != TextField::Event::ended) return;
            after(kWritingCheckDelay, [this] { writing_ = node<TextField>("TextField_chat")->editing(); });
        });
        onTap("chatBoxBtn", [this] { runIfAllowed({}, [] {}); });
        onTap("sendBtn", [this] { trySendText(); });
        onTap("emojiBtn", [this] {
            runIfAllowed({LG::chat::onlineLimit, LG::chat::blackLimit}, [this] {
                Panels::open("Emoji", {{"server", tab_ == Group::Server}}, this);
            });
        });
        onTap("giftBtn", [this] {
            runIfAllowed({LG::chat::onlineGiftLimit, LG::chat::blackGiftLimit}, [this] {
                if (tab_ != Group::Private) return TipMg::showTip(LG::chat::singleGift);
                Panels::open("SendGiftPanel", {{"accid", PD::user.accid}, {"isInChat", true}, {"source", 3}}, this);
            });
        });
        onTap("redbaoBtn", [this] {
            runIfReachable({LG::chat::onlineHBLimit, LG::chat::blackHBLimit}, [this] { openComposer(); });
        });
        onTap("voiceBtn", [this] { showVoiceInput(true); });
        onTap("writeBtn", [this] { showVoiceInput(false); });
        onTap("speakBtn", [] { TipMg::showTip(LG::chat::noMicrophone); });
        onTap("bubbleBtn", [this] {
            if (tab_ != Group::Server || meetsDressLevel()) Panels::open("Bubble", {}, this);
            else showDressLimit();
        });
        onTap("newRedEnvelope", [this] { autoOpenRedEnvelope(this, tab_, conversation()); });
        onTap("broadcastBtn", [this] { Panels::open("SendBroadcast", {}, this); });
        showVoiceInput(false);
    }

    // What is half written stays with those it was meant for.
    void changeDraft() {
        const ChatHistory::Key nobody{Group::Private, ChatHistory::chatDefaultId}, now{tab_, conversation()},
            before = std::exchange(draftKey_, now);
        if (before == now) return;
        auto box = node<TextField>("TextField_chat");
        box->finish();  // where the game itself leads away, the next letters aren't for the others
        if (before == nobody && tab_ == Group::Private && !box->text().empty()) return;  // goes along to the friend
        if (!box->text().empty()) drafts_[before] = box->text();  // else one that such a line has covered is left
        box->setText(std::exchange(drafts_[now], ""));
    }

    void showVoiceInput(bool on) {
        setVisible("speakBtn", on);
        setVisible("writeBtn", on);
        setVisible("voiceBtn", !on);
        setVisible("chatbg", !on);
    }

    // The whole server hears those who are dressed for it; a friend must be there, welcome and able to listen.
    static bool meetsDressLevel() { return PD::user.dressLv >= ChatHistory::massDressUpLv; }
    static void showDressLimit() {
        TipMg::showTip(LG::chat::dressLimit[0] + std::to_string(ChatHistory::massDressUpLv) + LG::chat::dressLimit[1]);
    }
    void runIfAllowed(const Refusal& why, std::function<void()> act) {
        if (tab_ == Group::Server && !meetsDressLevel()) return showDressLimit();
        runIfReachable(why, std::move(act));
    }

    void runIfReachable(const Refusal& why, std::function<void()> act) {
        if (tab_ != Group::Private) return act();
        if (partner() == ChatHistory::chatDefaultId) return TipMg::showTip(LG::chat::selectAPlayer);
        if (!ChatHistory::checkOnline(partner())) return TipMg::showTip(why.offline);
        if (ChatHistory::checkIsInBlackList(partner())) return TipMg::showTip(why.black);
        ChatHistory::checkCanChat(partner(), ifValid(this, [this, asked = partner(), act = std::move(act)](bool may) {
                                      if (tab_ != Group::Private || partner() != asked) return;
                                      may ? act() : TipMg::showTip(LG::chat::versionLimit);
                                  }));
    }

    void openComposer() {
        auto open = [this, tab = tab_] {
            if (tab == tab_) Panels::open("SendRedEnvelope", {{"chatGroupType", tab}}, this);
        };
        ChatHistory::redEnvelopeShopDataList.size() > 0 ? open() : AM::getRedEnvelopeShopList(ifValid(this, open));
    }

    // Whether a friend can read it is asked before the first line is sent: else what is written next would join that line.
    void beginWriting() {
        writing_ = true;
        if (tab_ == Group::Private && partner() != ChatHistory::chatDefaultId)
            ChatHistory::checkCanChat(partner(), [](bool) {});
    }

    void trySendText() {
        if (left_ >= 0) return TipMg::showTip(LG::chat::chatTooQuick);
        runIfAllowed({LG::chat::onlineMsgLimit, LG::chat::blackMsgLimit}, [this] { sendText(); });
    }

    void sendText() {
        auto field = node<TextField>("TextField_chat");
        const std::string text = AM::fmtStrByte(field->text(), kMaxTextWidth, true);
        if (text.empty()) return TipMg::showTip(LG::chat::inputMsg);
        if (!ChatHistory::checkConnected()) return;  // the text stays
        if (tab_ == Group::Server) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::Text}, {"content", text}});
        field->setText("");
    }

    void send(const ChatEntry& entry) {
        if (tab_ == Group::Private && partner() == ChatHistory::chatDefaultId) return;
        if (!ChatHistory::checkConnected()) return;
        ChatHistory::sendData(tab_, conversation(), entry);
        if (tab_ == Group::Server) startSendCountdown();
        if (entry.msgType == Type::Emogi) copyFace(entry.animiId);
    }

    // What is said runs along the string between the snakes, and the next word waits in its middle.
    void carryWord(bool own) {
        auto word = node("word");
        auto place = [word](double at) {
            const double left = 1 - at;
            const double by[] = {left * left * left, 3 * left * left * at, 3 * left * at * at, at * at * at};
            Vec2 point;
            for (size_t i = 0; i < std::size(kStringCurve); ++i) point = point + kStringCurve[i] * by[i];
            word->setPosition(point);
        };
        word->stopActions();
        word->setOpacity(255);
        word->run(Act::sequence({Act::ease(Ease::sineInOut, Act::change(kCarrySeconds, !own, own, place)),
                                 Act::fadeOut(kCopyVanishSeconds), Act::call([place] { place(0.5); }),
                                 Act::fadeIn(kCopyAppearSeconds)}));
    }

    // The snake on the meadow makes the same face.
    void copyFace(int64_t id) {
        const PlainRow* face = GD::emoji[id];
        if (!face) return;
        auto head = node("copied");
        head->removeChildren();
        auto copy = make<Image>("talk/" + (*face)["icon"].text() + ".png");
        copy->setResolutionScale(kHeadSize);
        copy->setScale(0);
        head->addChild(copy);
        copy->run(Act::sequence({Act::ease(Ease::backOut, Act::scaleTo(kCopyAppearSeconds, kHeadSize)),
                                 Act::wait(kCopyStaySeconds), Act::scaleTo(kCopyVanishSeconds, 0), Act::removeSelf()}));
    }

    void sendGift(const GiftChoice& gift) {
        if (tab_ != Group::Private || partner() == ChatHistory::chatDefaultId) return;
        giftSender_.send(gift, ChatHistory::getPlayerInfo(partner()));
    }

    // Before the whole server one counts down to 0, and may speak again a second later.
    void startSendCountdown() {
        if (sendTimer_) cancel(std::exchange(sendTimer_, 0));
        left_ = tab_ == Group::Server && ChatHistory::sendChatDJSTime > 0 ? ChatHistory::sendChatDJSTime : -1;
        if (left_ >= 0)
            sendTimer_ = every(1, [this](double) {
                if (--left_ < 0) cancel(std::exchange(sendTimer_, 0));
                showSendButton();
            });
        showSendButton();
    }
    void showSendButton() {
        setVisible("sendBtn", left_ < 0);
        setVisible("sendDJSBtn", left_ >= 0);
        setText("djsTime", "(" + std::to_string(left_) + ")");
    }

    int tab_;
    TabRow tabs_;
    bool writing_ = false;
    ChatHistory::Key draftKey_;                       // whose line the box holds
    std::map<ChatHistory::Key, std::string> drafts_;  // those of others
    Vec2 heroHome_, copiedHome_;
    int left_ = -1, sendTimer_ = 0;  // of the wait before the whole server
    Weak<BroadcastPanel> broadcasts_;
    MessageList messages_;
    Conversations friends_;
    GiftSender giftSender_;
};

Panels::Entry chat("ChatPanel",
                   [](const Json& para) { return make<ChatPanel>(int(para["selIndex"].integer(Group::Notice))); });
}  // namespace
