// Tests the chat window: conversations on all channels, drafts, paid broadcasts, red envelopes, and the looks of
// messages.

#include <gmock/gmock.h>

#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "server/Calendar.h"
#include "server/Goods.h"
#include "src/features/chat/ChatPages.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/features/shop/Vip.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/screens/chat/ChatLooks.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/MessageRows.h"
#include "src/screens/chat/RedEnvelopes.h"
#include "tests/logged_in.h"
#include "tests/test_client.h"

using testing::HasSubstr;

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;

const std::string kSentMessage = "chat " + std::to_string(Messages::SendChatMsg);  // its key in the result of `sent`
// The bag of an account is keyed by item ids written as text, so this serves as a key for `set`
// and as the end of a path such as "bag." + kBugle.
const std::string kBugle = std::to_string(ItemId::bugle);

// The game under test plays one player, and `friend` is a bare client on the same local server.
// Tests act on the window through lines for the driver and then look at what the friend received,
// or they let the friend send and look at the text of the window. Both directions pass through the
// server, so its rules on payment and message rate apply here too.
class ChatWindow : public LoggedIn {
protected:
    ChatWindow() {
        // The clients attach to the server object, which is reached through `runOnServer`.
        app.runOnServer([this](LocalServer& server) {
            friendsGame = std::make_unique<TestClient>(server, Channel::game);
            friendsChat = std::make_unique<TestClient>(server, Channel::chat);
        });
        friendsGame->logIn("friend");
        // The chat connection has a login message of its own, so the default of `logIn` doesn't
        // fit here.
        friendsChat->logIn("friend", {}, Messages::LoginInChat);
        // Gives both logins time to be handled before a test sends or checks something.
        driver.wait(0.2);
    }
    // The channel id decides who gets the text: "server_1_1" is the shared channel, "friend_0" a
    // private conversation, "area_1" the broadcasts and "group_" plus an id a family. The receiver
    // is filled in for each of them. The short wait at the end lets the message reach the game, so
    // callers can check the window at once.
    void sendFromFriend(const std::string& channel, const std::string& text) {
        // The server accepts a broadcast only if it was paid for.
        app.runOnServer([&](LocalServer& server) { server.account("friend").ensure("shouts").set("paid", 1); });
        friendsChat->send(Messages::SendChatMsg, {{"chatId", channel},
                                                  {"msgId", std::to_string(Type::Text)},
                                                  {"receiveUser", {{"accid", PD::user.accid}}},
                                                  {"content", Json::list({text})}});
        driver.wait(0.2);
    }
    // Joins the player's messages in order of arrival, each followed by "|". Nothing is removed
    // from the client's list, so the result grows through a test: "我在|" becomes "我在|收到|". The type
    // isn't checked, so an expression appears as its id. Replacing `friendsChat` by a new client
    // starts again from an empty text.
    std::string receivedByFriend() const {
        std::string texts;
        for (const auto& [id, body] : friendsChat->messages)
            if (id == Messages::GetChatMsg && body["sendUser"]["accid"].text() == PD::user.accid)
                texts += body["content"][0].text() + "|";
        return texts;
    }
    // A text that can't be sent stays in the field, and the next call types behind it: "欢迎" and
    // then "回来" go out as "欢迎回来".
    void writeMessage(const std::string& text) {
        EXPECT_EQ(play("type TextField_chat " + text), "");
        EXPECT_EQ(play("tap sendBtn"), "");
        driver.wait(0.3);
    }
    // The result is empty if the line worked and otherwise says what went wrong. Comparing it with
    // "" therefore shows the reason when a test fails.
    std::string play(const std::string& line) { return driver.play(line, out); }
    std::string chatText() { return driver.text("ChatPanel"); }
    std::unique_ptr<TestClient> friendsGame, friendsChat;  // the connections of another player, "friend"
};

TEST_F(ChatWindow, PlayersChatOnSharedChannels) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    // The markup characters belong to the text. They must appear as they were typed, neither read
    // as a tag nor dropped.
    sendFromFriend("server_1_1", "有人吗 <b>&");
    EXPECT_THAT(chatText(), HasSubstr("有人吗 <b>&"));
    // Envelopes aren't made by a chat message of this type. When a client sends one by itself, its
    // text must not turn up in the window.
    friendsChat->send(Messages::SendChatMsg, {{"chatId", "server_1_1"},
                                              {"msgId", std::to_string(Type::RedEnvelope)},
                                              {"content", Json::list({"假红包", "e9", "{}"})}});
    driver.wait(0.2);
    EXPECT_THAT(chatText(), testing::Not(HasSubstr("假红包")));
    // An invitation carries a list of the family's name, a text with markup and extra data. Here
    // it comes straight from the chat server, with a sender who isn't connected.
    sendFromChatServer(Messages::GetChatMsg,
                       {{"bizId", 1},
                        {"chatId", "server_1_1"},
                        {"msgId", std::to_string(Type::Family_Invite)},
                        {"time", Clock::seconds()},
                        {"content", Json::list({"西瓜之家", "快来<font color='#ff0000'>一起玩</font>", "{}"})},
                        {"sendUser", {{"accid", "stranger"}, {"nickname", "族长"}}}});
    // The two halves of the invitation are looked for separately, because the font tag stands
    // between them.
    EXPECT_THAT(chatText(), testing::AllOf(HasSubstr("西瓜之家"), HasSubstr("快来"), HasSubstr("一起玩")));
    EXPECT_EQ(play("tap FamilyInviteWidget/card"), "");
    driver.wait(0.5);
    ASSERT_TRUE(driver.shown("ApplyFamilyPanel"));
    // The panel is taken away by hand so that the following steps work on the chat window again.
    driver.node("ApplyFamilyPanel")->remove();
    // A notice of the server has bizId 0, its text in `bizMsg`, and neither a content list nor a
    // sender. The window has to show it without them.
    sendFromChatServer(
        Messages::GetChatMsg,
        {{"bizId", 0}, {"chatId", "server_1_1"}, {"bizMsg", "服务器即将维护"}, {"time", Clock::seconds()}});
    EXPECT_THAT(chatText(), HasSubstr("服务器即将维护"));
    writeMessage("我在");
    EXPECT_EQ(receivedByFriend(), "我在|");
    EXPECT_THAT(chatText(), HasSubstr("我在"));
    EXPECT_NE(play("tap sendBtn"), "");  // the player must wait before the next message to everybody

    sendFromFriend("friend_0", "悄悄话");
    AM::chatWith(ChatHistory::getPlayerInfo("friend"));
    driver.wait(6);
    EXPECT_THAT(chatText(), HasSubstr("悄悄话"));
    writeMessage("收到");
    EXPECT_EQ(receivedByFriend(), "我在|收到|");
    // The expected text below stays the same as before: a message to somebody on the black list
    // must not reach them.
    ChatHistory::addToBlackList("friend");
    writeMessage("听不到");
    EXPECT_EQ(receivedByFriend(), "我在|收到|");

    // The number of a tab is the value of its `Group`.
    EXPECT_EQ(play("tap tab_2"), "");
    // These calls bypass the window and its waiting time, so the limit of the server is what stops
    // the fifth line. The player sees that line marked as not sent, and the last one the friend
    // gets is the fourth.
    for (const char* line : {"一", "二", "三", "四", "五"})  // the server limits the rate, too
        ChatHistory::sendData(Group::Server, "", {.msgType = Type::Text, .content = line});
    driver.wait(0.3);
    EXPECT_THAT(chatText(), HasSubstr("这句没发出去：五"));
    EXPECT_THAT(receivedByFriend(), testing::EndsWith("|四|"));
}

// The return key sends line after line, also before the server has said whether the friend can chat. A line that can't
// be sent stays in the field. If the field is empty, the key ends the typing.
TEST_F(ChatWindow, ReturnKeySendsALineAndKeepsTheField) {
    // Delays one reply by a second, so the first line is written while the game is still waiting
    // to learn what the friend's version can do.
    app.runOnServer([](LocalServer& server) {
        server.script("get_user_version", {ServerScript::Action::delay, {}, 1, 1});
    });
    AM::chatWith(ChatHistory::getPlayerInfo("friend"));
    driver.wait(6);
    EXPECT_EQ(play("tap TextField_chat"), "");
    for (const char* line : {"第一句", "第二句"}) {
        // This types into whatever field has the focus. The field isn't tapped again for the
        // second line, so the test fails if the return key takes the focus away.
        Input::text(line);
        driver.wait(2);
        EXPECT_EQ(play("key return"), "");
    }
    driver.wait(0.5);
    EXPECT_EQ(receivedByFriend(), "第一句|第二句|");
    EXPECT_EQ(play("key return"), "");
    EXPECT_FALSE(TextField::focused());

    // From here on the friend can't be written to, which gives the return key a line that it has
    // to leave in the field.
    ChatHistory::addToBlackList("friend");
    EXPECT_EQ(play("type TextField_chat 听不到"), "");
    EXPECT_EQ(play("key return"), "");
    // The next line dereferences the field, so the test must stop here if there is none.
    ASSERT_TRUE(TextField::focused());
    EXPECT_EQ(TextField::focused()->text(), "听不到");

    EXPECT_EQ(play("tap tab_2"), "");
    EXPECT_EQ(play("type TextField_chat 大家好"), "");
    EXPECT_EQ(play("key return"), "");
    // The message before it went to everybody, so this one comes within the waiting time. It has
    // to stay in the field, and the friend's list must end with "大家好|".
    Input::text("太快");
    EXPECT_EQ(play("key return"), "");
    EXPECT_EQ(TextField::focused()->text(), "太快");
    EXPECT_EQ(receivedByFriend(), "第一句|第二句|大家好|");
}

// A text that was written before a friend was chosen is for that friend.
TEST_F(ChatWindow, KeepsADraftForEachConversation) {
    // Each call puts its player at the top of the list, so "friend" ends up above "stranger".
    for (const char* accid : {"stranger", "friend"}) ChatHistory::updatePrivateChatList(accid);
    AM::openChatPanel(Group::Private);
    driver.wait(6);
    // The row is looked up anew for each use, because the order changes during the test. For a
    // player who isn't in the list, the index is one past the last row, and the tap then finds no
    // cell.
    const auto rowOf = [](const std::string& accid) {
        const auto& partners = ChatHistory::privateChatList;
        return "cell_" + std::to_string(std::ranges::find(partners, accid) - partners.begin());
    };
    const auto choose = [&](const std::string& accid) {
        playAll({("tap " + rowOf(accid)).c_str(), "wait 0.3"});
        EXPECT_EQ(ChatHistory::privateCurChatId, accid);
    };
    const auto draft = [this] { return driver.text("ChatPanel/TextField_chat"); };
    // No partner has been chosen yet. The text has to move to the first one who is, and
    // "stranger", chosen after that, must find an empty field.
    playAll({"type TextField_chat 悄悄话"});
    choose("friend");
    EXPECT_EQ(draft(), "悄悄话");
    choose("stranger");
    EXPECT_EQ(draft(), "");
    // Leaving the private tab has to store the text for "stranger". The shared channel has its own
    // draft, which is empty here.
    playAll({"type TextField_chat 你是谁", "tap tab_2"});
    EXPECT_EQ(draft(), "");
    writeMessage("大家好");
    // A detour over another tab, with a message sent in between, must not lose the stored draft.
    playAll({"tap tab_1", "tap tab_4"});
    EXPECT_EQ(draft(), "你是谁");
    ChatHistory::updatePrivateChatList("stranger");  // changes the order of the rows
    choose("friend");
    // Nothing is typed here: what goes out is the draft that came back when the friend was chosen.
    // Sending it has to clear the friend's draft and leave the stranger's as it was.
    playAll({"tap sendBtn", "wait 0.3"});
    EXPECT_EQ(receivedByFriend(), "大家好|悄悄话|");
    EXPECT_EQ(draft(), "");
    choose("stranger");
    EXPECT_EQ(draft(), "你是谁");
    choose("friend");
    EXPECT_EQ(draft(), "");
    playAll({"type TextField_chat 改天再说"});
    choose("stranger");
    // Deleting the open conversation leaves no partner chosen, as at the start of the test.
    playAll({("drag " + rowOf("stranger") + " -120 0").c_str(), "tap DialogPanel/Button_confirm", "wait 0.5"});
    // This time the partner chosen next already has a draft. Sending the new text must not use up
    // the older one, which has to be back after a change of tabs.
    playAll({"type TextField_chat 先说这个"});
    choose("friend");
    writeMessage("先说这个");
    playAll({"tap tab_2", "tap tab_4"});
    EXPECT_EQ(draft(), "改天再说");
}

TEST_F(ChatWindow, KeepsPositionWhenMessagesArrive) {
    // Seventy messages are far more than fit in the window, so there is room to scroll away from
    // the end.
    for (int i = 0; i < 70; ++i)
        ChatHistory::updateChatTargetData(
            Group::Private, "friend",
            {.msgType = Type::Text, .id = "friend", .time = 1000 + i, .content = "第" + std::to_string(i) + "句"});
    ChatHistory::updatePrivateChatList("friend");
    ChatHistory::setPrivateCurChatId("friend");
    AM::openChatPanel(Group::Private);
    driver.wait(0.5);
    // The window opens at the latest message, which is number 69 as counting starts at 0.
    EXPECT_THAT(chatText(), HasSubstr("第69句"));
    auto* list = dynamic_cast<TableView*>(MainScene::root()->find("scroll").get());
    ASSERT_TRUE(list);
    // The player now reads older messages. From here on a new message must raise the number in the
    // hint and not move the list to the end.
    list->setOffset({0, -2000});
    const std::string before = chatText();
    sendFromFriend("friend_0", "新的");
    EXPECT_THAT(chatText(), HasSubstr("新消息 1"));
    for (const char* text : {"还有", "再来"}) sendFromFriend("friend_0", text);
    EXPECT_THAT(chatText(), HasSubstr("新消息 3"));
    // Rows that come into view count as read while scrolling, so the number falls from 3 to 1
    // without a tap.
    list->setOffset(list->maxOffset() - Vec2{0, 98 + 20});  // all messages but the last are in view
    EXPECT_THAT(chatText(), HasSubstr("新消息 1"));
    // Tapping the hint jumps to the end, where nothing is left unread, and so the hint has to go.
    EXPECT_EQ(play("tap newMsgTip"), "");
    driver.wait(0.3);
    EXPECT_THAT(chatText(), HasSubstr("新的"));
    EXPECT_FALSE(driver.shown("newMsgTip"));
}

// Names and texts come from other players. They may be malformed, or missing.
TEST_F(ChatWindow, ShowsMalformedMessagesSafely) {
    // Ten thousand characters of three bytes each, for texts and names that no row has room for.
    std::string longText;
    for (int i = 0; i < 10000; ++i) longText += "长";
    // Ten thousand opening brackets that are never closed. A parser that calls itself for each
    // level could run out of stack here.
    const std::string nestedJson(10000, '[');
    // Each case breaks one assumption about a message: control characters, excessive length,
    // markup in texts and names, invalid UTF-8, missing list elements, elements of the wrong kind,
    // half-finished tags, a type number beyond 32 bits, and content that isn't a list. `extras` is
    // sent as the sender's groupName, which otherwise holds JSON such as the chat title.
    const struct {
        int64_t type;
        Json content;
        std::string name, extras;
    } cases[] = {{Type::Text, Json::list({"一行\n两行\t\x01"}), "换\n行", ""},
                 {Type::Text, Json::list({longText}), longText,
                  Json{{"chatTitleData", {{"id", 48001}, {"friendNickName", longText}}}}.dump()},
                 {Type::Text, Json::list({"<img src='x'/><font size='99'>&amp;"}), "<b>&", nestedJson},
                 {Type::Text, Json::list({"👨‍👩‍👧‍👦\xFF\xE4"}), "🐍\xC3", "{}"},
                 {Type::Text, Json::list(), "", "[]"},
                 {Type::Emogi, Json::list({"-1"}), "脸", ""},
                 {Type::Expression, Json::list({Json{{"a", 1}}}), "表情", ""},
                 {Type::RedEnvelope, Json::list({longText, "e1", nestedJson}), "红包", ""},
                 {Type::RedEnvelope, Json::list({"没有号"}), "红包", ""},
                 {Type::JoinFamilySuccess, Json::list({"<font color='#'>来了<br"}), "新人", ""},
                 {Type::Family_Invite, Json::list({longText, "<a href='x'>" + longText, nestedJson}), "族长", ""},
                 {99999999999999, Json::list({"x"}), "未知", ""},
                 {Type::Text, "不是列表", "文字", ""}};
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    // Counted up for each message, so that later ones have a later time and the order in the
    // conversation is well defined.
    int64_t time = Clock::seconds();
    // Every case goes through the shared, the private and the broadcast channel, which makes 39
    // messages.
    for (const char* channel : {"server_1_1", "friend_0", "area_1"})
        for (const auto& testCase : cases) {
            // Cutting the name keeps a failure readable, as one of the names has ten thousand
            // characters.
            SCOPED_TRACE(std::to_string(testCase.type) + testCase.name.substr(0, 30));
            sendFromChatServer(
                Messages::GetChatMsg,
                {{"bizId", 1},
                 {"chatId", channel},
                 {"msgId", std::to_string(testCase.type)},
                 {"time", ++time},
                 {"content", testCase.content},
                 {"sendUser", {{"accid", "stranger"}, {"nickname", testCase.name}, {"groupName", testCase.extras}}}});
        }
    // The id of a partner becomes a folder name when the conversation is stored. Ids with path
    // characters, and an empty one, must therefore not start a conversation. The check of the
    // partner list below expects "stranger" alone.
    for (const char* accid : {"../..", "a/b", "c:d", "..", ""})
        sendFromChatServer(Messages::GetChatMsg, {{"bizId", 1},
                                                  {"chatId", "friend_0"},
                                                  {"content", Json::list({"x"})},
                                                  {"sendUser", {{"accid", accid}, {"nickname", "x"}}}});
    // Opening each tab makes the window build rows from the messages above, which is where
    // malformed content would do harm.
    for (int tab : {Group::Server, Group::Notice, Group::Private}) {
        EXPECT_EQ(play("tap tab_" + std::to_string(tab)), "");
        driver.wait(0.3);
    }
    EXPECT_EQ(ChatHistory::privateChatList, std::vector<std::string>{"stranger"});
    EXPECT_EQ(play("tap cell_0"), "");
    std::string texts;
    // This looks at the stored entries and not at the window: markup has to be kept as plain text,
    // while line breaks have to be gone.
    for (const ChatEntry& entry : ChatHistory::chatContentData[{Group::Private, "stranger"}].entries)
        texts += entry.content;
    EXPECT_THAT(texts, HasSubstr("<img src='x'/>"));
    EXPECT_THAT(texts, testing::Not(HasSubstr("\n")));
    // After all this, an ordinary message must still arrive and be shown.
    sendFromFriend("server_1_1", "还在吗");
    EXPECT_EQ(play("tap tab_2"), "");
    EXPECT_THAT(chatText(), HasSubstr("还在吗"));
}

// A text that can't be sent stays in the field, and a toast says why.
TEST_F(ChatWindow, KeepsATextThatCannotBeSent) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    std::string typed;
    for (int i = 0; i < 40; ++i) typed += "蛇";
    EXPECT_EQ(play("type TextField_chat " + typed), "");
    // The field takes 25 characters. Each of these has 3 bytes in UTF-8, so 75 of the 120 typed
    // bytes remain.
    const std::string shortened = typed.substr(0, 25 * 3);
    EXPECT_EQ(driver.text("TextField_chat"), shortened);
    // Writing to everybody needs this dress level.
    const int requiredLevel = std::exchange(ChatHistory::massDressUpLv, 99);
    EXPECT_EQ(play("tap sendBtn"), "");
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("装扮等级达到99级"));
    // The level is shared by all tests in the process, so it has to be put back.
    ChatHistory::massDressUpLv = requiredLevel;
    // The first toast must be gone, or the check of the next one could read the old text.
    EXPECT_EQ(play("expect no TipPanel"), "");
    // Cutting the connections isn't enough, as the game would connect again. Losing its next login
    // message keeps it out of the chat while the button is tapped.
    app.runOnServer([](LocalServer& server) {
        server.disconnectAll(Channel::chat);
        server.script("#" + std::to_string(Messages::LoginInChat), {ServerScript::Action::drop, {}, 0, 1});
    });
    driver.wait(0.1);
    EXPECT_EQ(play("tap sendBtn"), "");
    driver.wait(0.2);
    EXPECT_EQ(driver.text("TextField_chat"), shortened);
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("聊天"));
    EXPECT_EQ(receivedByFriend(), "");
}

TEST_F(ChatWindow, UnsentFaceStartsNoCountdown) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    // The faces have to be open before the connection breaks. The tap on a face then tries to send
    // it at once, without the send button.
    EXPECT_EQ(play("tap emojiBtn"), "");
    disconnect(Channel::chat);
    driver.wait(0.1);
    EXPECT_EQ(play("tap commonScroll/cell_0"), "");
    // A face that did go out would start the waiting time for messages to everybody. This one
    // didn't, so the player must not have to wait.
    EXPECT_EQ(ChatHistory::sendChatDJSTime, 0);
}

// The button for red envelopes is in the corner where the avatar of the player's latest message would be.
TEST_F(ChatWindow, EnvelopeButtonDoesNotCoverTheOwnMessage) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    ASSERT_TRUE(driver.shown("newRedEnvelope"));
    writeMessage("我在这里");
    // The tap has to reach the avatar in the player's own row, so it fails if the button lies on
    // top.
    EXPECT_EQ(play("tap OwnTextWidget/head"), "");
    driver.wait(1);
    // The tap may have opened the profile, which would cover the chat in the rest of the test.
    if (Node* profile = MainScene::root()->find("UserInfoPanel")) profile->remove();
    // The own message moves up with each new row, and the window has to keep following the latest
    // one.
    for (int i = 0; i < 12; ++i) {
        sendFromFriend("server_1_1", "第" + std::to_string(i) + "句");
        driver.wait(3);  // the server drops messages to everybody that follow too quickly
    }
    EXPECT_THAT(chatText(), HasSubstr("第11句"));
}

// Of ten thousand messages on disk, only the latest page is loaded at first. Scrolling up loads the others, without
// moving the rows in view.
TEST_F(ChatWindow, LoadsEarlierPagesWhileScrollingUp) {
    // A page has 50 entries, so 200 pages make the ten thousand messages. Page 1 is the oldest and
    // page 200 the latest.
    constexpr int kPages = 200, kEntriesPerPage = int(ChatPages::kEntries);
    // The path is made of the player's id, the value of the group (4 is private) and the partner's
    // id. It has to match the place where the game looks for stored pages.
    const std::string folder = Files::writablePath() + "chat/" + PD::user.accid + "/4/friend/";
    Files::makeFolder(folder);
    for (int page = 1; page <= kPages; ++page) {
        Json entries = Json::list();
        for (int i = 0; i < kEntriesPerPage; ++i)
            entries.push({{"msgType", Type::Text},
                          {"id", "friend"},
                          {"time", page * kEntriesPerPage + i},
                          {"content", "第" + std::to_string((page - 1) * kEntriesPerPage + i) + "句"}});
        // Texts are numbered through all pages: page 200 ends with 199 * 50 + 49 = 9999. Page 100
        // can't be parsed, and loading has to pass over it to the pages before it.
        Files::write(folder + "content_" + std::to_string(page) + ".json", page == 100 ? "broken" : entries.dump());
    }
    ChatHistory::updatePrivateChatList("friend");
    ChatHistory::setPrivateCurChatId("friend");
    AM::openChatPanel(Group::Private);
    driver.wait(0.5);
    // A reference, so the checks below see the entries as they are loaded.
    const auto& entries = ChatHistory::chatContentData[{Group::Private, "friend"}].entries;
    EXPECT_EQ(entries.size(), size_t(kEntriesPerPage));
    EXPECT_THAT(chatText(), HasSubstr("第9999句"));
    auto* list = dynamic_cast<TableView*>(MainScene::root()->find("scroll").get());
    ASSERT_TRUE(list);
    // The list makes cells for the rows near the view and not for all 50 entries.
    EXPECT_LT(list->cells().size(), 12u);
    // 198 rounds: of the 200 pages, one is loaded on opening and one is broken. Each round must
    // bring entries, so the round that meets the broken page has to go on to the one before it.
    for (int page = 1; page < kPages - 1; ++page) {
        const size_t countBefore = entries.size();
        // At 150 from the upper end nothing may be loaded yet. The step of 60 further down leaves
        // 90, which has to be near enough.
        list->setOffset({0, list->minOffset().y + 150});  // not near enough to the top
        ASSERT_EQ(entries.size(), countBefore);
        const std::string top = driver.text("ChatPanel/scroll");
        const Vec2 offset = list->offset();
        list->setOffset(offset + Vec2{0, -60});
        ASSERT_GT(entries.size(), countBefore);
        // Going back to the same offset has to show the same rows. New entries must therefore
        // extend the range at `minOffset` and not shift the offsets of the rows that were there.
        list->setOffset(offset);
        ASSERT_EQ(driver.text("ChatPanel/scroll"), top);  // the rows haven't moved
    }
    // 199 pages of 50 entries are 9950.
    EXPECT_EQ(entries.size(), size_t((kPages - 1) * kEntriesPerPage));  // all but the broken page
    EXPECT_EQ(entries.front().content, "第0句");
    // The list is still near its upper end, so the new message has to be counted in the hint.
    sendFromFriend("friend_0", "新的");
    EXPECT_THAT(chatText(), HasSubstr("新消息 1"));
}

// The server answers for at most two hundred players at a time.
TEST_F(ChatWindow, LoadsTheOnlineStatesOfAllPartners) {
    // With the friend at the end there are 451 partners, which takes at least three requests of
    // 200. The friend's state comes with the last of them. The list is filled directly, because
    // `updatePrivateChatList` would move each one to the top.
    for (int i = 0; i < 450; ++i) ChatHistory::privateChatList.push_back("partner" + std::to_string(i));
    ChatHistory::privateChatList.push_back("friend");
    AM::openChatPanel(Group::Private);
    driver.wait(1);
    EXPECT_TRUE(ChatHistory::checkOnline("friend"));
    // Partners who are online move to the front, here from the very last place.
    EXPECT_EQ(ChatHistory::privateChatList.front(), "friend");
}

// Profiles are requested ten at a time.
TEST_F(ChatWindow, LoadsTheOtherProfilesAfterAFailure) {
    // Ten partners fill the first request, so the friend is left for the second one.
    for (int i = 0; i < 10; ++i) ChatHistory::privateChatList.push_back("partner" + std::to_string(i));
    ChatHistory::privateChatList.push_back("friend");
    app.runOnServer([](LocalServer& server) {
        // Fails one request. The loading must go on with the second one all the same, which is
        // recognised by the friend's id in it.
        server.script("get_user_info", {ServerScript::Action::fail, {}, 0, 1});
    });
    AM::openChatPanel(Group::Private);
    driver.wait(5);
    EXPECT_TRUE(app.takeSent("link get_user_info*friend"));
}

TEST_F(ChatWindow, NewPartnerCanBeAnsweredAtOnce) {
    AM::openChatPanel(Group::Private);
    driver.wait(0.5);
    const std::string onlineRequest = "chat " + std::to_string(Messages::OnlineStatus);
    // Reading the record of sent messages also empties it. The counts below therefore cover what
    // was sent since the previous reading.
    app.sent();
    sendFromFriend("friend_0", "我是新来的");
    // The game doesn't know yet whether the new partner is online. It has to ask without the
    // player opening the conversation, so that an answer is possible at once.
    EXPECT_EQ(countSent()[onlineRequest], 1);
    EXPECT_EQ(play("tap cell_0"), "");
    writeMessage("你好呀");
    EXPECT_EQ(receivedByFriend(), "你好呀|");
    sendFromFriend("friend_0", "一起玩吗");
    // The friend is known to be online by now, so another message is no reason to ask again.
    EXPECT_EQ(countSent()[onlineRequest], 0);
    ChatHistory::updateOnlineState("friend", false);  // as if the friend had gone offline
    writeMessage("欢迎");
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("对方不在线"));
    // A message from somebody who is marked as offline contradicts that state, so the game has to
    // ask again.
    sendFromFriend("friend_0", "我又来了");
    EXPECT_EQ(countSent()[onlineRequest], 1);
    // The refused "欢迎" is still in the field, and both parts go out as one message.
    writeMessage("回来");
    EXPECT_EQ(receivedByFriend(), "你好呀|欢迎回来|");
}

TEST_F(ChatWindow, EachButtonSaysWhyTheFriendCannotBeReached) {
    sendFromFriend("friend_0", "在吗");
    ChatHistory::setPrivateCurChatId("friend");
    AM::openChatPanel(Group::Private);
    driver.wait(1);
    const struct {
        const char *button, *offlineTip, *blockedTip;
    } cases[] = {{"sendBtn", "对方不在线，等TA上线再聊吧", "对方在你的黑名单中，发不了消息"},
                 {"emojiBtn", "对方不在线，发不了表情", "对方在你的黑名单中，发不了表情"},
                 {"giftBtn", "对方不在线，晚点再送吧", "对方在你的黑名单中，送不了礼物"},
                 {"redbaoBtn", "对方不在线，晚点再发红包吧", "对方在你的黑名单中，发不了红包"}};
    // Each button is tapped twice, first with the friend offline and then with the friend online
    // but on the black list. One reason holds at a time, so the tip must name that one.
    for (const auto& [button, offlineTip, blockedTip] : cases)
        for (const char* tip : {offlineTip, blockedTip}) {
            // Both sides point to the same literal when it is the turn of the blocked tip, so
            // comparing the pointers is enough.
            ChatHistory::updateOnlineState("friend", tip == blockedTip);
            if (tip == blockedTip) ChatHistory::addToBlackList("friend");
            EXPECT_EQ(play("tap " + std::string(button)), "");
            EXPECT_EQ(play("expect text TipPanel " + std::string(tip)), "");
            // Clears the way for the next button, which is first tried with the friend offline and
            // not blocked.
            ChatHistory::removeFromBlackList("friend");
        }
}

TEST_F(ChatWindow, SwipeDeletesOnlyThatConversation) {
    for (const char* accid : {"friend", "another"}) {
        // Both conversations get a message, so there is stored content whose deletion can be
        // checked.
        ChatHistory::updateChatTargetData(Group::Private, accid,
                                          {.msgType = Type::Text, .id = accid, .time = 1000, .content = "在吗"});
        ChatHistory::updatePrivateChatList(accid);
        ChatHistory::removeAllNewMessageCountData(Group::Private, accid);  // marks it as read
    }
    AM::openChatPanel(Group::Private);
    driver.wait(0.5);
    // A copy of the order at this moment. The list itself changes below, and the checks need to
    // know who was in the first row.
    const std::vector<std::string> friends = ChatHistory::privateChatList;
    // The friend has a connection to the server and the other player has none, so the rows differ
    // in their state.
    for (size_t i : {0, 1})
        EXPECT_THAT(driver.text("scroll_leftBg/cell_" + std::to_string(i) + "/state"),
                    friends[i] == "friend" ? "在线" : "离线");
    // The name contains a tag, which the row and the question have to show as plain text.
    ChatHistory::updateChatPlayerInfo(ChatPlayer(Json{{"accid", friends[0]}, {"nickname", "<b>小明"}, {"dressLv", 17}}),
                                      true);
    EXPECT_EQ(play("drag cell_0 -40 0"), "");  // too short
    EXPECT_FALSE(driver.shown("DialogPanel"));
    EXPECT_EQ(play("drag cell_0 -120 0"), "");
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("cell_0/delete"));
    // The other player moves to the top while the question is open. Confirming has to delete the
    // player who was swiped, now in row 1, and not whoever is in row 0.
    ChatHistory::updatePrivateChatList(friends[1]);  // changes the order of the rows in the meantime
    EXPECT_THAT(driver.text("DialogPanel"), HasSubstr("<b>小明"));
    EXPECT_THAT(driver.text("scroll_leftBg/cell_1"), HasSubstr("<b>小明 17 "));
    EXPECT_EQ(play("tap DialogPanel/Button_confirm"), "");
    driver.wait(0.5);
    EXPECT_EQ(ChatHistory::privateChatList, std::vector{friends[1]});
    // Removing the row isn't enough: the messages have to go as well. `count` is used because the
    // index operator would create the conversation.
    EXPECT_EQ(ChatHistory::chatContentData.count({Group::Private, friends[0]}), 0u);
}

// The list moves with the finger, so the finger stays on the row where it began.
TEST_F(ChatWindow, ScrollingThroughFriendsDeletesNothing) {
    // Sixty rows are more than fit, so the list can really scroll under the finger.
    for (int i = 0; i < 60; ++i) ChatHistory::privateChatList.push_back("partner" + std::to_string(i));
    AM::openChatPanel(Group::Private);
    driver.wait(0.5);
    // The drag goes 90 to the side but 150 along the list, so it has to count as scrolling and not
    // as a swipe.
    EXPECT_EQ(play("drag cell_3 -90 150"), "");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("DialogPanel"));
}

TEST_F(ChatWindow, TapOutsideClosesTheChatUnlessThePlayerIsTyping) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    EXPECT_EQ(play("tap 300,400"), "");  // inside the chat
    EXPECT_EQ(play("type TextField_chat 写到一半"), "");
    EXPECT_EQ(play("tap TextField_chat"), "");
    // The first tap outside ends the typing and leaves the window open. The second one closes it.
    EXPECT_EQ(play("tap 1200,600"), "");
    EXPECT_TRUE(driver.shown("ChatPanel"));
    driver.wait(1);
    EXPECT_EQ(play("tap 1200,600"), "");
    EXPECT_FALSE(driver.shown("ChatPanel"));
}

// Expressions and bubbles that the player doesn't own are refused. The other players see the chosen bubble.
TEST_F(ChatWindow, OnlyOwnedExpressionsAndBubblesCanBeUsed) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    app.sent();
    EXPECT_EQ(play("tap emojiBtn"), "");
    driver.wait(0.5);
    EXPECT_EQ(play("tap btn_ts"), "");
    driver.wait(0.5);
    // This expression isn't owned. The tap has to open the window that tells how to get it, and
    // nothing may be sent.
    EXPECT_EQ(play("tap specialScroll/cell_5"), "");
    EXPECT_EQ(countSent()[kSentMessage], 0);
    EXPECT_EQ(play("tap KillSkinGet/btn_close"), "");
    // An owned expression goes out on the tap. The friend receives its id as the content.
    EXPECT_EQ(play("tap specialScroll/cell_0"), "");
    driver.wait(0.5);
    EXPECT_EQ(receivedByFriend(), "46001|");
    // A clip with a length shows that the animation was really loaded, and not just an empty node
    // put in the row.
    const auto* face = dynamic_cast<Skeleton*>(driver.node("OwnExpressionWidget/expression/Skeleton"));
    ASSERT_TRUE(face);
    EXPECT_GT(face->clipSeconds(face->currentClip()), 0);
    EXPECT_EQ(play("tap bubbleBtn"), "");
    driver.wait(0.5);
    EXPECT_EQ(play("tap scroll_bubble/cell_5"), "");
    EXPECT_EQ(play("tap KillSkinGet/btn_close"), "");
    EXPECT_EQ(play("tap scroll_bubble/cell_1"), "");
    driver.wait(0.5);
    EXPECT_EQ(ChatHistory::curTalkBoxId, 47001);
    // The expression was a message to everybody, so the player has to wait before writing the next
    // one.
    driver.wait(6);
    EXPECT_EQ(play("tap Bubble/btn_close"), "");
    writeMessage("看我的气泡");
    // The bubble travels with the sender's data in each message, which is how the other players
    // learn of the choice.
    int64_t receivedBubble = 0;
    for (const auto& [id, body] : friendsChat->messages)
        if (body["content"][0].text() == "看我的气泡") receivedBubble = body["sendUser"]["talkboxId"].integer();
    EXPECT_EQ(receivedBubble, 47001);
    // Asks the server directly, past the checks of the window. `code` starts at 0, so the test
    // also fails if no reply comes.
    int64_t code = 0;
    Machine::requestMsg("set_chat_bubble", {{"propId", 47005}},
                        [&](const Reply& reply) { code = reply["code"].integer(); });
    driver.wait(0.5);
    EXPECT_NE(code, 0);
}

TEST_F(ChatWindow, NewFamilyMemberIsGreetedOnce) {
    // The time, 5000, also identifies this entry when the game remembers that the greeting was
    // sent.
    const ChatEntry newMember{
        .msgType = Type::JoinFamilySuccess,
        .id = "friend",
        .time = 5000,
        .content = "<font color='#A8480A'>新人</font>来了<img src='x'/><font color='#111111' size='900'>！</font>"};
    ChatHistory::updateChatTargetData(Group::Family, ChatHistory::chatDefaultId, newMember);
    // A font tag keeps its color and loses its size. Of a tag that isn't allowed, the "<" is
    // replaced, so the rest is shown as text.
    EXPECT_EQ(MessageRows::sanitizeMarkup(newMember.content),
              "<font color='#A8480A'>新人</font>来了&lt;img src='x'/><font color='#111111'>！</font>");
    AM::openChatPanel(Group::Family);
    driver.wait(0.5);
    const double heightBefore = MessageRows::heightOf(newMember);
    EXPECT_EQ(play("tap heart"), "");
    driver.wait(0.5);
    EXPECT_TRUE(app.takeSent("dot 1630035 click 2"));
    EXPECT_TRUE(app.takeSent(kSentMessage + "*\"107\"*"));
    EXPECT_FALSE(driver.shown("greetings"));
    // The same entry now gives a smaller height: it depends on the remembered greeting, because
    // the row no longer needs room for the button.
    EXPECT_LT(MessageRows::heightOf(newMember), heightBefore);
    EXPECT_TRUE(ChatHistory::checkFamilySayHello(5000));
}

TEST_F(ChatWindow, FamilyChatContinuesAfterReconnecting) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    const std::string familyId = PD::getOwnFamilyId();
    // Joining goes through the friend's game connection, while the messages of the family use the
    // chat connection.
    friendsGame->send(Messages::FAMILY_JOIN, {{"familyIndex", familyId}});
    disconnect(Channel::chat);
    driver.wait(0.1);
    // The game connects again by itself. It then has to be in the family's channel again, which
    // the messages in both directions show.
    ASSERT_TRUE(driver.waitUntil([this] { return isConnected(); }));
    app.runOnServer([this](LocalServer& server) { friendsChat = std::make_unique<TestClient>(server, Channel::chat); });
    friendsChat->logIn("friend", {}, Messages::LoginInChat);  // the friend was disconnected, too
    AM::openChatPanel(Group::Family);
    driver.wait(0.5);
    sendFromFriend("group_" + familyId, "你回来啦");
    EXPECT_THAT(chatText(), HasSubstr("你回来啦"));
    writeMessage("刚才断线了");
    EXPECT_EQ(receivedByFriend(), "刚才断线了|");

    // The player looks at another tab, so a message in the family has to mark its tab. Opening the
    // tab has to remove the mark.
    playAll({"tap tab_2", "expect no tab_3/redpoint"});
    sendFromFriend("group_" + familyId, "人呢");
    playAll({"wait for tab_3/redpoint", "tap tab_3", "expect no tab_3/redpoint", "expect text ChatPanel *人呢*"});
    playAll({"type TextField_chat 只给家里"});
    Events::dispatch(FM::FAMILY_OUT);  // the player has left the family, and the draft isn't for anybody else
    playAll({"wait for tab_2/on", "expect no tab_3/on"});
    EXPECT_FALSE(TextField::focused());
    EXPECT_EQ(driver.text("ChatPanel/TextField_chat"), "");
}

TEST_F(ChatWindow, NewMemberIsGuidedToGreetTheFamily) {
    const std::string accid = PD::user.accid;
    Storage::setFlag("has_familyGuide_" + accid, true);
    Storage::setFlag("familyGuide_4_" + accid, false);  // the previous step of the guide is done
    AM::openChatPanel(Group::Family);
    driver.wait(2);
    // Forgets what was sent on opening the window, so the count below covers the greeting alone.
    app.sent();
    EXPECT_THAT(driver.text("GameGuidePanel"), HasSubstr("打个招呼"));
    EXPECT_EQ(play("tap GameGuidePanel/Image_hello"), "");
    driver.wait(1);
    EXPECT_EQ(countSent()[kSentMessage], 1);
    EXPECT_FALSE(FM::Model::hasFirstJoinRewards());
    EXPECT_FALSE(driver.shown("Node_family_guide"));
}

// The hall's chat corner shows the latest broadcast. A long one pauses for three seconds and then scrolls up. A new one
// replaces it at once.
TEST_F(ChatWindow, LongBroadcastScrollsUpInTheHall) {
    // Returns where the text begins, measured right after the broadcast has arrived.
    auto broadcast = [this](const std::string& text) {
        sendFromFriend("area_1", text);
        return MainScene::root()->find("bugleScroll/news")->position().y;
    };
    std::string longText;
    for (int i = 0; i < 60; ++i) longText += "长";
    const double startY = broadcast(longText);
    // Two seconds are within the pause, and three more are beyond it.
    driver.wait(2);
    EXPECT_EQ(MainScene::root()->find("bugleScroll/news")->position().y, startY);
    driver.wait(3);
    EXPECT_GT(MainScene::root()->find("bugleScroll/news")->position().y, startY);
    // A short text fits in the corner. It has to stay in place even after the time in which the
    // long one began to move.
    const double shortY = broadcast("短");
    driver.wait(6);
    EXPECT_EQ(MainScene::root()->find("bugleScroll/news")->position().y, shortY);
    broadcast("我的礼包码：MANMAN，在个人主页兑换！");
    // This one has to fit in the corner as well, so that it can be read without scrolling.
    EXPECT_LE(MainScene::root()->find("bugleScroll/news")->height(), MainScene::root()->find("bugleScroll")->height());
}

// A title needs a friend with the right relation, and shows the friend's name.
TEST_F(ChatWindow, TitleShowsTheFriendsName) {
    constexpr int kCloseFriends = 48001, kPartners = 48002;
    // Makes the two players a pair with the relation that the first title needs. The second title
    // needs another one and has to stay refused.
    app.runOnServer([](LocalServer& server) {
        server.shared("relations")
            .ensure("pairs")
            .set("pair", {{"one", PD::user.accid}, {"other", "friend"}, {"kind", 3}});
    });
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    EXPECT_EQ(play("tap bubbleBtn"), "");
    driver.wait(0.5);
    EXPECT_EQ(play("tap btn_title"), "");
    driver.wait(0.5);
    EXPECT_EQ(play("tap scroll_title/cell_1"), "");
    EXPECT_EQ(play("tap KillSkinGet/btn_close"), "");
    EXPECT_NE(ChatHistory::curChatTitleData.id, kPartners);
    EXPECT_EQ(play("tap scroll_title/cell_0"), "");
    driver.wait(0.5);
    EXPECT_EQ(ChatHistory::curChatTitleData.id, kCloseFriends);
    EXPECT_EQ(play("tap Bubble/btn_close"), "");
    writeMessage("看我的称号");
    const ChatTitle& shownTitle = ChatHistory::getPlayerInfo(PD::user.accid).chatTitleData;
    // An empty name would be found in any text, so the next check would prove nothing without this
    // one.
    EXPECT_FALSE(shownTitle.friendNickName.empty());
    EXPECT_THAT(chatText(), HasSubstr(shownTitle.friendNickName));
}

// --- Payments and red envelopes

class ChatMoney : public ChatWindow {
protected:
    int64_t serverValue(const std::string& path) { return account().at(path).integer(); }
    // Returns how many red envelopes of the player are in the channel of the whole server.
    static int64_t ownEnvelopes() {
        // Counts the entries that the game itself holds, which can differ from what the server has
        // recorded.
        return std::ranges::count_if(
            ChatHistory::chatContentData[{Group::Server, ChatHistory::chatDefaultId}].entries,
            [](const ChatEntry& one) { return one.msgType == Type::RedEnvelope && one.senderId == PD::user.accid; });
    }
};

TEST_F(ChatMoney, BroadcastCostsOneBugleButNothingWhileDisconnected) {
    AM::openChatPanel(Group::Notice);
    driver.wait(0.5);
    const double diamonds = PD::user.diamond;
    // The game and the server each keep a count, so a test has to set both.
    PD::setBugle(0);
    change([](Json& account) { account.ensure("bag").set(kBugle, 0); });
    EXPECT_EQ(play("tap broadcastBtn"), "");
    EXPECT_EQ(play("type TextField_mes 大家好"), "");
    EXPECT_EQ(play("tap SendBroadcast/sendBtn"), "");
    driver.wait(1);
    EXPECT_EQ(play("tap BugleNoEnouth/sureBtn"), "");  // buys the missing bugle
    driver.wait(1);
    // One tap on the purchase buys the bugle, spends it and sends the text. The count is back at
    // 0, and 20 diamonds are gone on both sides.
    EXPECT_EQ(receivedByFriend(), "大家好|");
    EXPECT_EQ(PD::user.diamond, diamonds - 20);
    EXPECT_EQ(serverValue("wallet.diamonds"), diamonds - 20);
    EXPECT_EQ(PD::packet.bugle, 0);
    EXPECT_EQ(serverValue("bag." + kBugle), 0);

    PD::setBugle(1);
    // Without a chat id the game counts as disconnected from the chat. It must find that out
    // before it asks for the payment, so the bugle stays and so does the text.
    ChatHistory::chatId.clear();
    app.sent();
    EXPECT_EQ(play("tap broadcastBtn"), "");
    EXPECT_EQ(play("type TextField_mes 还在吗"), "");
    EXPECT_EQ(play("tap SendBroadcast/sendBtn"), "");
    driver.wait(0.5);
    EXPECT_EQ(countSent()["link consume_prop"], 0);
    EXPECT_EQ(PD::packet.bugle, 1);
    EXPECT_THAT(driver.text("SendBroadcast"), HasSubstr("还在吗"));
}

TEST_F(ChatMoney, LastBugleIsEnoughAfterALostReply) {
    change([](Json& account) { account.ensure("bag").set(kBugle, 1); });
    PD::setBugle(1);
    // The server takes the last bugle, but its reply is lost, and the window shows that none is
    // left. The second tap has to complete that payment and not ask the player to buy another
    // bugle.
    playAll({"open SendBroadcast", "type TextField_mes 大家好", "lose consume_prop", "tap SendBroadcast/sendBtn",
             "wait 3", "expect text SendBroadcast/bugleCount x0", "clear", "tap SendBroadcast/sendBtn", "wait 1",
             "expect no BugleNoEnouth", "expect sums"});
    EXPECT_EQ(receivedByFriend(), "大家好|");
}

TEST_F(ChatMoney, BugleCountIsRightAfterALostReply) {
    change([](Json& account) { account.ensure("bag").set(kBugle, 3); });
    PD::setBugle(3);
    AM::openChatPanel(Group::Notice);
    // Both taps belong to one payment. The count must end at 2, not at 1 as if each tap had cost a
    // bugle.
    playAll({"wait 0.5", "tap broadcastBtn", "type TextField_mes 大家好", "lose consume_prop",
             "tap SendBroadcast/sendBtn", "wait 3", "clear", "tap SendBroadcast/sendBtn", "wait 3",
             "expect no SendBroadcast", "expect text ChatPanel/bugleCount x2"});
}

// Follows a broadcast from the payment to the server's record of the channel. Between the two the
// connection may break, the window may close or the player may change, and the text must still
// arrive exactly once.
class PaidBroadcast : public ChatMoney {
protected:
    PaidBroadcast() {
        change([](Json& account) { account.ensure("bag").set(kBugle, 9); });
        PD::setBugle(9);
    }
    void broadcast(const std::string& text) {
        playAll({"open SendBroadcast", ("type TextField_mes " + text).c_str(), "tap SendBroadcast/sendBtn"});
    }
    // Reads the record at the server and not the friend's messages, so the result doesn't depend
    // on the friend being connected.
    std::string broadcastsBy(const std::string& accid) {
        std::string texts;
        app.runOnServer([&](LocalServer& server) {
            for (const Json& message : server.sharedRecord("chat area_1"))
                if (message["sendUser"]["accid"] == accid) texts += message["content"][0].text() + "|";
        });
        return texts;
    }
    // Returns nothing because the fatal checks inside need a void function. After a fatal failure
    // the caller goes on, which is why it checks the player's id itself.
    void logIn() {
        AM::loginAgain();
        ASSERT_TRUE(reach("login"));
        ASSERT_TRUE(reach("hall"));
        driver.wait(3);
    }
};

TEST_F(PaidBroadcast, IsSentOnceWhenTheConnectionBreaks) {
    // A text that arrived must not be sent again after the connection returns, while one that was
    // lost on its way has to be. The last case repeats a text that is already in the channel, and
    // that older broadcast must not be mistaken for the new one.
    struct {
        const char* text;
        double replySeconds;  // delay of the server's reply to the payment
        bool closesWindow, isLost;
        std::vector<double> breaks;  // seconds before each loss of the connection
        int sent;                    // how often the game sends the text
    } cases[] = {{"断在回答之前", 1, false, false, {0.5}, 1},
                 {"窗口也关了", 1, true, false, {0.5}, 1},
                 {"断了又断", 1, false, false, {0.5, 2, 3}, 1},
                 {"送到以后才断", 0, false, false, {0.5, 3}, 1},
                 {"半路丢了", 0, false, true, {0.5}, 2},
                 // The same text again.
                 {"半路丢了", 0, false, true, {0.5}, 2}};
    std::string expected;
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.text);
        app.runOnServer([&](LocalServer& server) {
            server.script("consume_prop", {ServerScript::Action::delay, {}, testCase.replySeconds, 1});
            if (testCase.isLost)
                server.script("#" + std::to_string(Messages::SendChatMsg), {ServerScript::Action::drop, {}, 0, 1});
        });
        app.sent();
        broadcast(testCase.text);
        if (testCase.closesWindow) MainScene::root()->find("SendBroadcast")->remove();
        for (double seconds : testCase.breaks) {
            driver.wait(seconds);
            disconnect(Channel::chat);
        }
        // Leaves time to connect again, to look for the broadcast in the channel and to send it if
        // it is missing.
        driver.wait(40);
        // The record keeps the broadcasts of the earlier cases, so the expected text grows with
        // each one.
        EXPECT_EQ(broadcastsBy(PD::user.accid), expected += testCase.text + std::string("|"));
        EXPECT_EQ(countSent()[kSentMessage], testCase.sent);
        EXPECT_FALSE(driver.shown("SendBroadcast"));
        EXPECT_EQ(PD::packet.bugle, serverValue("bag." + kBugle));
    }
}

// The reply may come after another player has logged in. That player must not send the broadcast.
TEST_F(PaidBroadcast, WaitsForThePlayersNextLogin) {
    const std::string accid = PD::user.accid, phoneParameters = PD::publicParam;
    std::string expected;
    // With 1 second, the reply comes before the other player logs in. With 12 seconds, it comes
    // after that. The number also serves as the text of the broadcast.
    for (const char* replySeconds : {"1", "12"}) {
        SCOPED_TRACE(replySeconds);
        EXPECT_EQ(play("delay consume_prop " + std::string(replySeconds)), "");
        broadcast(replySeconds);
        // The chat is cut off, so the paid text has to wait.
        disconnect(Channel::chat);
        driver.wait(1.5);
        const Json otherPlayer{{"ttaccid", "200003"}, {"accid", "200003"}, {"login_token", "token-200003"}};
        Json phone = Json::parse(phoneParameters);
        // Puts the other player's identity over the phone's own parameters, so the rest of them
        // stays as it was.
        for (const auto& [name, value] : otherPlayer.members()) phone.set(name, value);
        app.script("checkIsRelease", {.action = ServerScript::Action::reply, .body = phone});
        logIn();
        ASSERT_EQ(PD::user.accid, "200003");
        const double bugles = PD::packet.bugle;
        // Long enough for the late reply to arrive while the other player is logged in. It must
        // change neither the bugles nor the broadcasts of that player, and the paid text must
        // still be waiting.
        driver.wait(20);
        EXPECT_EQ(PD::packet.bugle, bugles);
        EXPECT_EQ(broadcastsBy("200003"), "");
        EXPECT_EQ(broadcastsBy(accid), expected);
        // The phone gives its original parameters again, so the next login is that of the player
        // who paid.
        app.clearScripts();
        logIn();
        ASSERT_EQ(PD::user.accid, accid);
        EXPECT_EQ(broadcastsBy(accid), expected += replySeconds + std::string("|"));
        EXPECT_EQ(PD::packet.bugle, serverValue("bag." + kBugle));
        // The text went out during the login. It must not go out a second time later.
        driver.wait(30);
        EXPECT_EQ(broadcastsBy(accid), expected);
    }
}

TEST_F(PaidBroadcast, IsNotRepeatedIfTheServerHasIt) {
    // The game's server time is put a second ahead of the clock, so recognising its own broadcast
    // must not depend on equal times.
    PD::setServerTime((Clock::seconds() + 1) * 1000);
    app.sent();
    broadcast("大家好");
    driver.wait(1);
    disconnect(Channel::chat);
    driver.wait(30);
    EXPECT_EQ(countSent()[kSentMessage], 1);

    broadcast("大家晚安");
    driver.wait(7);
    app.runOnServer([](LocalServer& server) {
        // The answer that puts the game in its channel comes late. The game must wait for it, and
        // not take the missing messages as a sign that the broadcast was lost.
        server.script("#" + std::to_string(Messages::JoinChatChannel), {ServerScript::Action::delay, {}, 4, 1});
    });
    logIn();
    driver.wait(30);
    EXPECT_EQ(countSent()[kSentMessage], 1);
}

TEST_F(ChatMoney, EnvelopeShareIsCreditedOnce) {
    const auto& entries = ChatHistory::chatContentData[{Group::Server, ChatHistory::chatDefaultId}].entries;
    auto isEnvelope = [](const ChatEntry& one) { return one.msgType == Type::RedEnvelope; };
    ASSERT_TRUE(std::ranges::any_of(entries, isEnvelope));  // a resident has sent one
    // A copy, which keeps the state from before the opening. The second opening gets this old
    // state and still must not bring diamonds.
    const ChatEntry envelope = *std::ranges::find_if(entries, isEnvelope);
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    Node* chat = MainScene::root()->child("ChatPanel");
    const double diamondsBefore = PD::user.diamond;
    openRedEnvelope(chat, Group::Server, ChatHistory::chatDefaultId, envelope);
    driver.wait(1);
    EXPECT_TRUE(driver.shown("RedEnvGetShow"));
    const double diamondsAfter = PD::user.diamond;
    EXPECT_GT(diamondsAfter, diamondsBefore);
    // The stored entry has to be marked as finished, so the second opening leads to the details
    // and not to another share.
    EXPECT_EQ(std::ranges::find_if(entries, isEnvelope)->over, 1);
    openRedEnvelope(chat, Group::Server, ChatHistory::chatDefaultId, envelope);
    driver.wait(1);
    EXPECT_TRUE(driver.shown("RedEnvDetailShow"));
    EXPECT_EQ(PD::user.diamond, diamondsAfter);
    EXPECT_EQ(serverValue("wallet.diamonds"), diamondsAfter);
}

// Each payment sends exactly one red envelope. A failed payment sends none.
TEST_F(ChatMoney, PaidEnvelopeIsSentOnce) {
    const std::string accid = PD::user.accid;
    // Counts what the server has recorded for the player. Comparing it with the game's own count
    // finds envelopes that exist on one side alone.
    auto envelopesAtServer = [&] {
        int count = 0;
        app.runOnServer([&](LocalServer& server) { count = int(server.readAccount(accid)["envelopesSent"].size()); });
        return count;
    };
    struct {
        const char* name;
        bool refused, replyIsLost, closesWindow;
        int sent;
    } cases[] = {{"two taps", false, false, false, 1},
                 {"refused", true, false, false, 0},
                 {"the first answer is lost", false, true, false, 1},
                 {"closed before the answer", false, false, true, 1}};
    int sent = 0;
    // The first payment brings a VIP level with a free envelope. This marks it as used.
    app.runOnServer([&](LocalServer& server) {
        server.account(accid).set("vipEnvelopes", {{"day", gameDay(server.now())}, {"num", 1}});
    });
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        AM::openChatPanel(Group::Server);
        driver.wait(0.5);
        EXPECT_EQ(play("tap redbaoBtn"), "");
        driver.wait(0.5);
        EXPECT_EQ(play("type SendRedEnvelope/shares 5"), "");
        const double diamonds = PD::user.diamond, paid = serverValue("recharge.total");
        // The phone turns down one payment. No envelope may be sent, and the window has to stay
        // open for another try.
        if (testCase.refused) app.phone().script("pay", {.behavior = PhoneScript::Behavior::refuse, .times = 1});
        if (testCase.replyIsLost)
            app.runOnServer([](LocalServer& server) {
                // A reply after 60 seconds is too late for the first request, so the game has to
                // find out by other means that the payment went through. The wait below is 100
                // seconds, so the late reply also falls within the test and must not send a second
                // envelope.
                server.script("pay", {ServerScript::Action::delay, {}, 60, 1});
            });
        EXPECT_EQ(play("tap SendRedEnvelope/sendBtn"), "");
        driver.wait(0.5);
        EXPECT_EQ(play("tap GreenBtn"), "");
        // A second tap right after the confirmation. Its result isn't checked, because the window
        // may well refuse it.
        driver.tap("SendRedEnvelope/sendBtn");
        if (testCase.closesWindow) MainScene::root()->find("SendRedEnvelope")->remove();
        driver.wait(testCase.replyIsLost ? 100 : 4);
        sent += testCase.sent;
        EXPECT_EQ(envelopesAtServer(), sent);
        EXPECT_EQ(ownEnvelopes(), sent);
        // Each envelope costs 6 in money. The diamonds stay the same on both sides, so the
        // purchase must not be credited to the wallet as well.
        EXPECT_EQ(serverValue("recharge.total"), paid + 6 * testCase.sent);
        EXPECT_EQ(PD::user.diamond, diamonds);
        EXPECT_EQ(serverValue("wallet.diamonds"), diamonds);
        EXPECT_EQ(driver.shown("SendRedEnvelope"), testCase.refused);
    }
}

// The player may tap the field while the window is still moving in.
TEST_F(ChatMoney, AmountsOpenBelowTheirField) {
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    for (const char* button : {"redbaoBtn", "tierBtn"}) EXPECT_EQ(play("tap " + std::string(button)), "");
    // The positions are compared when the window has come to rest. The list must have moved along
    // with its field.
    driver.wait(1);
    const Node *field = driver.node("tierBtn"), *amounts = driver.node("RedEnvDiaSelect/list");
    ASSERT_TRUE(field && amounts);
    // The y axis points up, so the upper edge of the list has to be lower than the bottom edge of
    // the field.
    EXPECT_LT(amounts->worldPoint({0, amounts->height()}).y, field->worldPoint({0, 0}).y);
}

// The free envelope above it in the list may disappear while the player is typing.
TEST_F(ChatMoney, ChosenEnvelopeStaysChosen) {
    // This total brings the VIP level with a free envelope, which takes row 0. The paid one is
    // therefore in row 1.
    change([](Json& account) { account.ensure("recharge").set("total", 30); });
    AM::reqvvipInfo();
    driver.wait(1);
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    for (const char* button : {"redbaoBtn", "tierBtn", "RedEnvDiaSelect/cell_1"}) {
        EXPECT_EQ(play("tap " + std::string(button)), "");
        driver.wait(0.5);
    }
    EXPECT_THAT(driver.text("SendRedEnvelope/paid"), HasSubstr("6"));
    EXPECT_EQ(play("type SendRedEnvelope/shares 5"), "");
    // Marks the free envelope as used, which takes its row away. If the choice were kept as a row
    // number, it would now mean another envelope.
    PD::setVIPRedPacketConfig(1);
    const int64_t paidBefore = serverValue("recharge.total");
    EXPECT_EQ(play("tap SendRedEnvelope/sendBtn"), "");
    driver.wait(0.5);
    EXPECT_EQ(play("tap GreenBtn"), "");
    driver.wait(3);
    EXPECT_EQ(serverValue("recharge.total"), paidBefore + 6);
}

// VIP players have one free envelope a day. The server refuses a second one.
TEST_F(ChatMoney, OneEnvelopeADayIsFree) {
    change([](Json& account) { account.ensure("recharge").set("total", 30); });
    AM::reqvvipInfo();
    driver.wait(1);
    AM::openChatPanel(Group::Server);
    driver.wait(0.5);
    EXPECT_EQ(play("tap redbaoBtn"), "");
    driver.wait(0.5);
    EXPECT_THAT(driver.text("SendRedEnvelope"), HasSubstr("今日剩余"));
    EXPECT_EQ(driver.text("SendRedEnvelope/free/left"), "1");
    app.sent();
    EXPECT_EQ(play("tap SendRedEnvelope/sendBtn"), "");  // the field initially has the minimum number of shares
    // The second tap must not lead to a second request, even if the first one hasn't been answered
    // yet.
    driver.tap("SendRedEnvelope/sendBtn");
    driver.wait(1);
    EXPECT_EQ(countSent()["link vvip_red_package"], 1);
    EXPECT_FALSE(driver.shown("SendRedEnvelope"));
    EXPECT_EQ(PD::getVIPRedPacketConfig().redPackageNum, 1);
    EXPECT_EQ(ownEnvelopes(), 1);
    // Asks the server directly, past the window. Any code but 0 is a refusal, and a missing reply
    // leaves the 0 and fails the test.
    int64_t code = 0;
    Machine::requestMsg("vvip_red_package", {{"splitNum", 5}},
                        [&](const Reply& reply) { code = reply["code"].integer(); });
    driver.wait(1);
    EXPECT_NE(code, 0);
}

TEST(ChatRows, BubbleFitsItsContent) {
    // The text offsets are the margins at the two sides, 41 and 28, which makes 69 in total. For
    // the player's own messages the box is mirrored, so the text begins at 28.
    TalkBox box(Json{{"icon", "box"}, {"color", "1,2,3"}, {"bgClip", "48,23,128,4"}, {"textOffset", "41,28"}}, 1);
    // A text of 200 gives a width of 200 + 69 = 269, and one of 20 is raised to the minimum of
    // 120. A face of 55 adds its width, moves the text to 41 + 55 = 96 and has its middle at 41 +
    // 27.5 = 68.5. With a limit, the text gets at most 624, so the width is 624 + 55 + 69 = 748
    // and the text scrolls.
    const struct {
        const char* name;
        double textWidth, faceWidth;
        bool own, limited;
        double width, textX, textRoom, faceX;
        bool scrolls;
    } cases[] = {{"short", 20, 0, false, true, 120, 41, 20, 41, false},
                 {"of another player", 200, 0, false, true, 269, 41, 200, 41, false},
                 {"own: mirrored", 200, 0, true, true, 269, 28, 200, 28, false},
                 {"face before the text", 200, 55, false, true, 324, 96, 200, 68.5, false},
                 {"own: face behind the text", 200, 55, true, true, 324, 83, 200, 55.5, false},
                 {"too long, limited", 2000, 55, false, true, 748, 96, 624, 68.5, true},
                 {"too long, not limited", 2000, 0, false, false, 2069, 41, 2000, 41, false}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        const BubblePlan plan = planBubble(box, testCase.textWidth, testCase.faceWidth, testCase.own, testCase.limited);
        EXPECT_EQ(plan.width, testCase.width);
        EXPECT_EQ(plan.textX, testCase.textX);
        EXPECT_EQ(plan.textRoom, testCase.textRoom);
        EXPECT_EQ(plan.faceX, testCase.faceX);
        EXPECT_EQ(plan.scrolls, testCase.scrolls);
    }
}

TEST(ChatRows, TimeMarkSaysHowLongAgo) {
    // Rounding down to a whole day gives midnight in UTC, and four hours later it is 12:00 at
    // UTC+8. From noon, an hour back is still the same day, and 24 hours back is the day before.
    const int64_t noon = 1'766'548'800 - 1'766'548'800 % 86400 + 4 * 3600;  // midday in China
    // The message is 30 seconds in the future, as happens when clocks differ. It has to count as
    // new and not give a negative time.
    EXPECT_EQ(MessageRows::timeText(noon + 30, noon), "刚刚");
    EXPECT_EQ(MessageRows::timeText(noon - 59 * 60, noon), "59分钟前");
    // From an hour on, the text gives the time of day, and for the day before it gives the date.
    EXPECT_THAT(MessageRows::timeText(noon - 61 * 60, noon), HasSubstr(":"));
    EXPECT_THAT(MessageRows::timeText(noon - 86400, noon), HasSubstr("月"));
}
}  // namespace
