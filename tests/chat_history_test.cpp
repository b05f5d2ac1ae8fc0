// Tests the chat history: how messages are sorted into conversations, stored and read again.

#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "src/base/hub/TagMg.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatPages.h"
#include "src/features/chat/ChatSending.h"
#include "src/player/Login.h"
#include "tests/disk.h"
#include "tests/logged_in.h"

using testing::ElementsAre;

namespace {
// Fixture for the chat tests. A test hands a message to the game as if the chat server had sent
// it, then reads the result from ChatHistory. That state is static and outlives a test, so the
// conversations are cleared after the login of the base class and before the test body runs.
class Chat : public LoggedIn {
protected:
    Chat() { ChatHistory::chatContentData.clear(); }  // removes messages that other players have already sent

    using Group = ChatHistory::chatGroupType;
    // Base time of the messages. Tests add offsets to it, because the distance between two
    // messages decides whether a time mark goes between them.
    static constexpr int64_t kNow = 1'766'400'000;

    // A nickname passed by the caller is kept even if it is empty, since only its presence is
    // checked. Tests pass "" to get a sender without a name.
    static Json playerRecord(const std::string& accid, Json fields = Json::object()) {
        fields.set("accid", accid);
        if (!fields.has("nickname")) fields.set("nickname", "玩家" + accid);
        return fields;
    }
    // Builds a complete message with a single text as the default kind. The meaning of each
    // element of content depends on msgId, so callers that change msgId must also pass the
    // matching list.
    void receive(const std::string& channel, const Json& sender, const std::vector<Json>& content,
                 const Json& fields = {}) {
        Json message{{"chatId", channel}, {"bizId", 1},         {"msgId", "1001"},
                     {"time", kNow},      {"sendUser", sender}, {"content", content}};
        // Set after the defaults, so a field given by the caller wins: {"time", kNow + 299}
        // replaces kNow.
        for (const auto& [key, value] : fields.members()) message.set(key, value);
        sendFromChatServer(Messages::GetChatMsg, message);
    }
    // A conversation that has received nothing reads as one without entries, so tests can also ask
    // for those that must stay empty.
    static ChatHistory::Conversation& conversation(int channel, const std::string& id = ChatHistory::chatDefaultId) {
        return ChatHistory::chatContentData[{channel, id}];
    }
    // The entries of a conversation, such as "text|mark|text". A mark shows the time.
    static std::string conversationText(int channel, const std::string& id = ChatHistory::chatDefaultId) {
        std::string text;
        for (const ChatEntry& entry : conversation(channel, id).entries) {
            // The separator depends on the text so far, not on the position. Entries without any
            // text at the start, such as a lone emoji, therefore leave no trace in the result.
            if (!text.empty()) text += "|";
            // The kinds of entry keep their text in different fields: an envelope has only a tip,
            // an invitation has both content and title. Joining all three covers each kind without
            // a case for it.
            text += entry.msgType == ChatHistory::chatMsgType::Time ? "mark" : entry.content + entry.tip + entry.title;
        }
        return text;
    }
};

// The list from the server and ChatHistory::chatId differ in order: the third id received goes to
// the last place and the fourth to place 2, which is the family. So A, B, C, D becomes A, B, D, C,
// and with only three ids the family gets its default. Missing ids are replaced place by place.
TEST_F(Chat, SortsTheChannelsOfALogin) {
    struct Case {
        const char* ids;
        std::vector<std::string> expected;
    };
    const Case cases[] = {{R"({"chatId":["A","B","C","D"]})", {"A", "B", "D", "C"}},
                          {R"({"chatId":["A","B","C"]})", {"A", "B", "family_0", "C"}},
                          {R"({"chatId":["A","B"]})", {"A", "B", "family_0", "friend_0"}},
                          {"{}", {"area_1", "server_1_1", "family_0", "friend_0"}},
                          {"{}", {"area_1", "server_1_1", "family_0", "friend_0"}}};
    for (const Case& c : cases) {
        // Taking the list of sent messages empties it. Otherwise a join from the case before could
        // satisfy the check, above all in the last case, which repeats the ids of the one before.
        app.sent();
        sendFromChatServer(Messages::LoginInChat, Json::parse(c.ids));
        EXPECT_EQ(ChatHistory::chatId, c.expected);
        // The first three channels are joined, while the one for private messages must not be: for
        // i = 3 the expected result is false.
        for (size_t i = 0; i < 4; ++i)
            EXPECT_EQ(app.takeSent("chat " + std::to_string(Messages::JoinChatChannel) + " *\"" + c.expected[i] + "\""),
                      i < 3)
                << c.ids << i;
    }
    // Somebody else joining a family channel must leave the player's own family channel as it is.
    // Only a message with the own accid changes it.
    sendFromChatServer(Messages::JoinChatChannel, {{"chatId", "group_7"}, {"accid", "somebody"}});
    EXPECT_EQ(ChatHistory::chatId[2], "family_0");
    for (const char* family : {"group_7", "group_8"}) {  // a family's messages aren't shown to the next one
        sendFromChatServer(Messages::JoinChatChannel, {{"chatId", family}, {"accid", PD::user.accid}});
        EXPECT_EQ(ChatHistory::chatId[2], family);
        // In the second round this shows that the message received at the end of the first round
        // is gone, although both families use the same conversation key.
        EXPECT_EQ(conversationText(Group::Family), "");
        receive(family, playerRecord("7"), {"家人们"});
    }
}

// Covers the choice of the conversation from the channel id and the sender, and what a message
// does to the marks, the unread count and the lists of partners.
TEST_F(Chat, SortsMessagesIntoConversations) {
    receive("area_1", playerRecord("7"), {"喇叭"});
    receive("server_1_1", playerRecord("7"), {"大家好"});
    receive("server_1_1", playerRecord("7"), {"还在吗"}, {{"time", kNow + 299}});
    // This comes 300 after the message before it, which is enough for a mark; the 299 between the
    // first two is not. The empty msgId is read as plain text.
    receive("server_1_1", playerRecord("7"), {"再见"}, {{"time", kNow + 599}, {"msgId", ""}});
    receive("friend_0", playerRecord("7"), {"悄悄话"});
    // For the player's own message the partner is the receiver, so it belongs to the conversation
    // with 8 and not to one with the player.
    receive("friend_0", playerRecord(PD::user.accid), {"收到"}, {{"receiveUser", {{"accid", "8"}}}});
    // The sender's groupRole ends up in the pos of the entry.
    receive("family_0", playerRecord("7", {{"groupRole", 2}}), {"家人们"});
    // The channel is none of the four known ones, so the message is dropped.
    receive("elsewhere", playerRecord("7"), {"丢失"});
    EXPECT_EQ(conversationText(Group::Notice), "喇叭");
    EXPECT_EQ(conversationText(Group::Server), "大家好|还在吗|mark|再见");
    // A private conversation starts with a mark, unlike those of the other channels.
    EXPECT_EQ(conversationText(Group::Private, "7"), "mark|悄悄话");
    EXPECT_EQ(conversationText(Group::Private, "8"), "mark|收到");
    EXPECT_EQ(conversation(Group::Family).entries.at(0).pos, 2);
    // Three messages were received. The mark between them is an entry too, but doesn't count as
    // unread.
    EXPECT_EQ(conversation(Group::Server).unread.count, 3);
    // Writing to 8 doesn't put 8 into the list of private chats, but it does add 8 to canChat.
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7"));
    EXPECT_THAT(ChatHistory::canChat, ElementsAre("7", "8"));
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "玩家7");
}

TEST_F(Chat, DropsRepeatedAndBlockedMessages) {
    // A bizId of 3 makes this a message from the history, which can arrive again and is then
    // stored only once.
    for (int i = 0; i < 2; ++i) receive("server_1_1", playerRecord("7"), {"历史"}, {{"bizId", 3}});
    EXPECT_EQ(conversationText(Group::Server), "历史");
    receive("server_1_1", playerRecord("7"), {"新的"});  // only messages from the history are compared
    // With a bizId of 0 the text comes from bizMsg, and there is neither a sender nor content.
    // Such tips are stored each time, even when they are equal.
    for (int i = 0; i < 2; ++i)
        sendFromChatServer(Messages::GetChatMsg,
                           {{"chatId", "server_1_1"}, {"bizId", 0}, {"bizMsg", "提示"}, {"time", kNow}});
    EXPECT_EQ(conversationText(Group::Server), "历史|新的|提示|提示");

    ChatHistory::addToBlackList("9");
    for (const char* channel : {"area_1", "friend_0", "family_0"}) receive(channel, playerRecord("9"), {"讨厌"});
    // One string for three conversations: just one of the three messages may get through the black
    // list. The private list must stay empty as well, so the blocked sender doesn't show up as a
    // partner.
    EXPECT_EQ(conversationText(Group::Notice) + conversationText(Group::Private, "9") + conversationText(Group::Family),
              "讨厌");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre());
}

TEST_F(Chat, ReadsEachKindOfMessage) {
    // Here the only element is the number of the animation, sent as text. The next message has the
    // same number first and a text after it.
    receive("server_1_1", playerRecord("7"), {"12"}, {{"msgId", "1003"}});
    receive("server_1_1", playerRecord("7"), {"13", "笑"}, {{"msgId", "1009"}});
    // This kind adds no entry, which is why four messages give three entries.
    receive("server_1_1", playerRecord("7"), {"图"}, {{"msgId", "1002"}});
    // The third element is JSON inside a string and has to be parsed a second time to get the
    // styles. The family's id and name follow it.
    receive("server_1_1", playerRecord("7"), {"来吧", "加入我们", "{\"color\":3}", "55", "龙族"}, {{"msgId", "1010"}});
    // Held by reference, so that the last check of this test also sees what later messages do to
    // the same conversation.
    const auto& entries = conversation(Group::Server).entries;
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(entries[0].animiId, 12);
    EXPECT_EQ(entries[1].animiId, 13);
    EXPECT_EQ(entries[1].content, "笑");
    EXPECT_EQ(entries[2].styles["color"].integer(), 3);
    EXPECT_EQ(entries[2].familyIdx + entries[2].familyName, "55龙族");

    std::string shown;
    // The event has to be sent while the message is being handled, because no time passes in the
    // game before shown is checked.
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_INFO_SHOW,
                   [&](const Event& event) { shown = event.value.text(); });
    // This kind only updates the sender's card. The later time makes the card newer than the one
    // from the messages above, and no entry may be added.
    receive("server_1_1", playerRecord("7", {{"nickname", "新名字"}}), {""}, {{"msgId", "1007"}, {"time", kNow + 1}});
    EXPECT_EQ(shown, "7");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "新名字");
    EXPECT_EQ(entries.size(), 3u);
}

TEST_F(Chat, AnUpdatedEnvelopeReplacesItsEntry) {
    // The elements are the tip, the id of the envelope and the sender's data as JSON text. The
    // record has no nickname, so the name must come from that text, where dress_lv is a string and
    // is turned into a number.
    const std::vector<Json> content{"恭喜", "e1", R"({"nickname":"土豪","figure_url":"","dress_lv":"9"})"};
    receive("friend_0", playerRecord("7", {{"nickname", ""}}), content, {{"msgId", "1005"}});
    // The same id "e1" replaces the entry in its place. Although 900 have passed, there is no
    // second mark. The broken JSON must not wipe out the name learned from the first message.
    receive("friend_0", playerRecord("7", {{"nickname", ""}}), {"更新", "e1", "{"},
            {{"msgId", "1005"}, {"time", kNow + 900}});
    EXPECT_EQ(conversationText(Group::Private, "7"), "mark|更新");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "土豪");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").dressLv, 9);
    EXPECT_EQ(countSent()["link chat_rece"], 1);  // confirms that it has arrived

    // In this list the partner is known only from the accid in the third element. Of the three
    // envelopes, the one from 5 is dropped by the black list and the one with broken JSON has no
    // usable sender, so only the one from 6 is stored.
    app.script("chat_package_list", {.body = Json::parse(R"({"code":0,"data":{"list":[
        {"bizId":1005,"content":["早","e2","{\"accid\":\"6\",\"nickname\":\"友\"}"]},
        {"bizId":1005,"content":["嘿","e4","{\"accid\":\"5\"}"]},{"bizId":1005,"content":["坏","e3","{"]}]}})")});
    ChatHistory::addToBlackList("5");
    ChatHistory::reqNeedCheckRedEnvelopeConfirmList();
    driver.wait(0.5);
    EXPECT_EQ(conversationText(Group::Private, "6"), "mark|早");
    // The latest partner goes to the front of the list.
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("6", "7"));
}

TEST_F(Chat, KeepsTheNewestCardOfAPlayer) {
    // The groupName field carries further card data as JSON text. An empty string means that there
    // is none, which differs from "{}".
    auto card = [](int64_t time, const std::string& name, const std::string& extras = "") {
        return ChatPlayer(Json{{"accid", "7"}, {"nickname", name}, {"updateTime", time}, {"groupName", extras}});
    };
    ChatHistory::updateChatPlayerInfo(card(100, "a", R"({"chatTitleData":{"id":48003},"viptqLevel":4})"));
    // A card of the same age doesn't replace the stored one; it has to be strictly newer.
    ChatHistory::updateChatPlayerInfo(card(100, "b"));
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "a");
    ChatHistory::updateChatPlayerInfo(card(101, "c"));  // title and level are kept
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "c");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").viptqLevel, 4);
    // With true as the second argument even an older card is taken, here 5 after 101. Its "{}"
    // counts as data without a level, so the level drops from 4 to 0, whereas the empty string
    // above kept it.
    ChatHistory::updateChatPlayerInfo(card(5, "d", "{}"), true);
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "d");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").viptqLevel, 0);
    // A card without a name is ignored, even though it is both newer and forced.
    ChatHistory::updateChatPlayerInfo(card(500, ""), true);
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "d");

    std::string accid;  // without a name in the message, the game requests the player's card, once
    app.runOnServer([&](LocalServer& server) { accid = server.account("100777")["accid"].text(); });
    app.sent();  // the card without a name may have been requested, too
    for (int i = 0; i < 2; ++i) receive("server_1_1", playerRecord(accid, {{"nickname", ""}}), {"嗨"});
    EXPECT_EQ(countSent()["game " + std::to_string(Messages::RAW_BIZ_REQ)], 1);
    driver.wait(0.2);
    ASSERT_TRUE(ChatHistory::knowsPlayer(accid));
    EXPECT_FALSE(ChatHistory::getPlayerInfo(accid).nickname.empty());
}

// Loading is tried again some times, but not after a new login.
TEST_F(Chat, RetriesToLoadTheTitles) {
    int loaded = 0;
    // The server refuses the given number of requests and then answers normally. The callback
    // counts only loads that succeed.
    auto load = [&](int failures) {
        app.script("chat_appellation_list", {.body = refused(500, "忙"), .times = failures});
        ChatHistory::reqChatAppellationList([&] { ++loaded; });
    };
    // Five refusals are followed by a sixth request that succeeds. With six refusals the game
    // gives up after the sixth, so the callback isn't called.
    load(5);
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    load(6);
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    load(1);
    // The change of loginNumber happens between the refusal and the next try, which makes the
    // pending try end. That leaves one request for this load.
    ++PD::loginNumber;
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    EXPECT_EQ(countSent()["link chat_appellation_list"], 6 + 6 + 1);
}

// A title without a picture can't be chosen. The chosen title is sent with each message.
TEST_F(Chat, TheChosenTitleIsPartOfTheOwnCard) {
    // The picture of 48999 is missing, so two of the three titles remain. The one marked as in
    // use, 48002, goes to the player's own card together with its friendNickName.
    app.script(
        "chat_appellation_list",
        {.body = ok({{"list", Json::list({{{"id", 48001}, {"owned", 1}, {"inuse", 0}},
                                          {{"id", 48002}, {"owned", 1}, {"inuse", 1}, {"friendNickName", "小七"}},
                                          {{"id", 48999}, {"owned", 1}, {"inuse", 0}}})}})});
    ChatHistory::reqChatAppellationList();
    driver.wait(1);
    EXPECT_EQ(ChatHistory::chatTitleData.size(), 2u);
    EXPECT_EQ(ChatHistory::getPlayerInfo(PD::user.accid).chatTitleData.friendNickName, "小七");
    int updates = 0;
    // The comparison adds 0 or 1, so other kinds of this event are ignored.
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_SEND_MSG, [&](const Event& event) {
        updates += event.value["msgType"].integer() == ChatHistory::chatMsgType::UpdateUserInfo;
    });
    // This title isn't in the list, so nothing changes. The refused call also doesn't use up the
    // one change allowed per second, or the next call would fail.
    ChatHistory::setChatTitleId(48999);
    ChatHistory::setChatTitleId(48001);
    EXPECT_EQ(updates, 1);
    ChatHistory::sendData(Group::Server, ChatHistory::chatDefaultId,
                          {.msgType = ChatHistory::chatMsgType::Text, .content = "看"});
    EXPECT_TRUE(app.takeSent("chat " + std::to_string(Messages::SendChatMsg) + "*48001*"));

    driver.wait(1);  // only the first of two changes within a second counts
    app.script("chat_appellation_list", {.body = ok({{"list", Json::list({{{"id", 48001}, {"inuse", 0}}})}})});
    ChatHistory::reqChatAppellationList();  // no title is in use any more
    driver.wait(1);
    // A card without a title has the id of a newly created ChatTitle.
    EXPECT_EQ(ChatHistory::getPlayerInfo(PD::user.accid).chatTitleData.id, ChatTitle().id);
}

// The player has a name at once, and the real card is requested once.
TEST_F(Chat, LoadsTheCardOfAnUnknownPlayer) {
    app.runOnServer([](LocalServer& server) { server.account("100778"); });
    app.sent();
    // The first call creates a temporary name and requests the card; the second must notice that
    // the request is already under way. The temporary card doesn't make the player known.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(ChatHistory::getPlayerInfo("100778").nickname.empty());
    EXPECT_FALSE(ChatHistory::knowsPlayer("100778"));
    driver.wait(0.5);
    EXPECT_TRUE(ChatHistory::knowsPlayer("100778"));
    EXPECT_EQ(countSent()["game " + std::to_string(Messages::RAW_BIZ_REQ)], 1);
}

TEST_F(Chat, OnlineFriendsComeFirst) {
    int updates = 0;
    // Done before listening, so these changes aren't counted. Each partner goes to the front,
    // which gives 13, 12, 11.
    for (const char* accid : {"11", "12", "13"}) ChatHistory::updatePrivateChatList(accid);
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_PRIVATE_LIST,
                   [&](const Event& event) { updates += event.value["skipPos"].flag(); });
    // The state is a string, "1" or "0". Nothing is sent for 13, who therefore stays behind the
    // online 11 but keeps the place before 12.
    const Json states = Json::list({{{"accid", "11"}, {"online", "1"}}, {{"accid", "12"}, {"online", "0"}}});
    // The second, equal message doesn't change the order and must not send the event again.
    for (int i = 0; i < 2; ++i) sendFromChatServer(Messages::OnlineStatus, states);
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("11", "13", "12"));
    EXPECT_EQ(updates, 1);
}

// --- Stored conversations

class ChatStorage : public Chat {
protected:
    void receivePrivate(const std::string& accid, const std::string& text, int64_t time, const Json& extraFields = {}) {
        Json fields{{"time", time}};
        for (const auto& [key, value] : extraFields.members()) fields.set(key, value);
        receive("friend_0", playerRecord(accid), {text}, fields);
    }
    // Replaces the account in memory without a connection. The data of the old account is reset
    // first, and the new accid is set before the login is applied, as the stored files are found
    // by it.
    static void logInAs(const std::string& accid) {  // as the login does
        PD::init();
        PD::setAccid(accid);
        PD::applyLogin(Json::object());
        // No chat server answers this login, so the channel ids are set by hand. Without them a
        // later message on friend_0 wouldn't be recognised as private.
        ChatHistory::chatId = {"area_1", "server_1_1", "family_0", "friend_0"};
    }
    static std::string folder(const std::string& accid) { return Files::writablePath() + "chat/" + accid + "/"; }
    // After a login the stored entries of a partner aren't in memory until they are loaded, so
    // tests have to read them through this.
    static std::string reload(const std::string& partner) {
        ChatHistory::loadChatTargetBaseData(Group::Private, partner);
        return conversationText(Group::Private, partner);
    }
    // Copied when the test starts, since logInAs changes PD::user.accid and tests return to this
    // account later.
    const std::string me = PD::user.accid;
};

TEST_F(ChatStorage, EachAccountHasItsOwnConversationsAndLists) {
    receivePrivate("7", "早", kNow);
    receivePrivate("8", "好", kNow);
    receivePrivate("7", "晚", kNow + 300);
    receive("server_1_1", playerRecord("7"), {"大家"});
    ChatHistory::addToBlackList("9");
    // The other account must see none of the conversations, partners or blocked players, and the
    // way back must bring them all again.
    logInAs("another");
    EXPECT_EQ(reload("7"), "");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre());
    EXPECT_FALSE(ChatHistory::checkIsInBlackList("9"));
    logInAs(me);
    EXPECT_EQ(reload("7"), "mark|早|mark|晚");
    // Only private conversations are stored; the messages of the server channel are gone after a
    // login.
    EXPECT_EQ(conversationText(Group::Server), "");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7", "8"));
    EXPECT_TRUE(ChatHistory::checkIsInBlackList("9"));

    ChatHistory::removeChatTarget(Group::Private, "7");
    logInAs(me);
    // The removed conversation must not come back from the disk, and the one with 8 must be
    // untouched. As the first result is empty, the joined text is that of 8 alone.
    EXPECT_EQ(reload("7") + reload("8"), "mark|好");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("8"));
    ChatHistory::removeChatTarget(Group::Private, "8");
    receivePrivate("8", "又来了", kNow + 600);  // without the removed messages
    logInAs(me);
    EXPECT_EQ(reload("8"), "mark|又来了");
}

TEST_F(ChatStorage, AnAccountIdCannotLeadOutOfItsFolder) {
    receivePrivate("7", "早", kNow);
    // A partner's id becomes the name of a folder below the folder for private chats. Ids that are
    // empty or contain path parts must be refused both when storing and when removing: ".." would
    // make removal work on the whole folder of the account.
    for (const char* id : {"", "1", ".", "..", "../..", "a/b", "a\\b", "c:"}) {
        receivePrivate(id, "坏", kNow);
        ChatHistory::removeChatTarget(Group::Private, id);
    }
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7"));
    // The folder 4 holds the private chats. Apart from the list of partners, only the folder of 7
    // may exist.
    EXPECT_THAT(Files::list(folder(me) + "4/"), ElementsAre("7/", "privateChatList.json"));
    EXPECT_TRUE(Files::isFile(folder(me) + "4/7/content_1.json"));
}

TEST_F(ChatStorage, AnOpenedEnvelopeStaysOpened) {
    for (const char* id : {"e0", "e1"}) receive("friend_0", playerRecord("7"), {"恭喜", id, "{}"}, {{"msgId", "1005"}});
    // The state is written to the stored entry, so it has to survive the login that follows. e0
    // checks that other envelopes of the conversation aren't changed.
    ChatHistory::updateRedEnvelopeStateListToFile("e1", 1);
    logInAs(me);
    reload("7");
    for (const ChatEntry& entry : conversation(Group::Private, "7").entries)
        EXPECT_EQ(entry.over, entry.redEnvelopeId == "e1");
    EXPECT_EQ(conversation(Group::Private, "7").entries.back().redEnvelopeId, "e1");

    // The entry to replace now comes from the disk. It must be found by its id and changed in
    // place, not added a second time.
    receive("friend_0", playerRecord("7"), {"发财", "e1", "{}"}, {{"msgId", "1005"}});  // received again
    logInAs(me);
    EXPECT_EQ(reload("7"), "mark|恭喜|发财");
}

TEST(ChatPages, AreFilledAndReadBackwards) {
    WritableTempFolder disk;
    const std::string folder = disk.path + "7/";
    auto add = [&](ChatPages& pages, int first, int count) {
        // The characters <, & and " have to survive storing. The number serves as time and as
        // text, so each entry can be recognised by its position.
        for (int i = first; i < first + count; ++i)
            pages.add({{.msgType = ChatHistory::chatMsgType::Text,
                        .id = "7",
                        .time = i,
                        .content = "<&\"" + std::to_string(i)}});
    };
    {
        ChatPages pages(folder);
        EXPECT_TRUE(pages.empty());
        // A page holds 50 entries, so 103 of them fill pages 1 and 2 and leave 3 on page 3.
        add(pages, 0, 103);
    }
    ChatPages again(folder);
    // Reading starts with the last page and goes back one page per call.
    EXPECT_EQ(again.loadPrevious().size(), 3u);
    // Adding while reading must not move the reading position: the next call still returns page 2,
    // which begins with entry 50.
    add(again, 103, 1);  // continues the last page
    EXPECT_EQ(again.loadPrevious().front().content, "<&\"50");
    EXPECT_EQ(again.loadPrevious().size(), 50u);
    EXPECT_TRUE(again.atTop());

    // Without the page count, and with an unreadable last page, no existing page is overwritten.
    Files::removeFile(folder + "base.json");
    // Page 3 exists but can't be parsed. With the count gone too, the number of pages has to be
    // found from the files themselves.
    Files::write(folder + "content_3.json", "[{\"id");
    ChatPages damaged(folder);
    // The unreadable page counts as an empty one and doesn't stop the reading, so the next call
    // returns the full page 2.
    EXPECT_TRUE(damaged.loadPrevious().empty());
    EXPECT_EQ(damaged.loadPrevious().size(), 50u);
    // The new entry must start page 4. Continuing page 3 would replace its contents, which the
    // next check compares with the broken text.
    add(damaged, 200, 1);
    EXPECT_EQ(Files::read(folder + "content_3.json"), "[{\"id");
    EXPECT_EQ(ChatPages(folder).loadPrevious().front().time, 200);
    // Adding an entry also writes the missing page count again.
    EXPECT_EQ(Files::readJson(folder + "base.json")["fileCount"].integer(), 4);
}

TEST(ChatPages, EachKindOfEntryIsRestored) {
    using Type = ChatHistory::chatMsgType;
    WritableTempFolder disk;
    const std::string folder = disk.path + "7/";
    // Each entry sets only the fields that its kind uses. A new kind, or a new field of a kind,
    // needs an entry here, or its loss when storing goes unnoticed.
    const std::vector<ChatEntry> entries{
        {.msgType = Type::Time, .time = 1},
        {.msgType = Type::Text, .id = "7", .time = 2, .pos = 1, .content = "你好"},
        {.msgType = Type::SysTip, .id = "7", .time = 3, .content = "提示"},
        {.msgType = Type::Emogi, .id = "8", .time = 4, .pos = 2, .animiId = 5},
        {.msgType = Type::Emogi_Text, .id = "8", .time = 5, .pos = 2, .content = "哈", .animiId = 6},
        {.msgType = Type::Expression, .id = "8", .time = 6, .pos = 2, .animiId = 7},
        {.msgType = Type::Image, .id = "8", .time = 7, .pos = 1, .imagePath = "a.png"},
        {.msgType = Type::RedEnvelope,
         .id = "8",
         .time = 8,
         .pos = 1,
         .tip = "恭喜",
         .redEnvelopeId = "r1",
         .senderId = "9",
         .over = 1,
         .sendUser = {{"nickname", "阿呆"}}},
        {.msgType = Type::Family_Invite,
         .id = "8",
         .time = 9,
         .pos = 1,
         .content = "来吧",
         .title = "邀请",
         .familyIdx = "f1",
         .familyName = "小蛇家",
         .styles = Json::list({1, 2})}};
    ChatPages(folder).add(entries);
    // Compares all listed fields, including those that a kind doesn't use, which must come back
    // with their default values. A field added to ChatEntry has to be added here as well.
    auto asText = [](const ChatEntry& entry) {
        return Json::list({entry.msgType, entry.id, entry.time, entry.pos, entry.content, entry.animiId, entry.tip,
                           entry.redEnvelopeId, entry.senderId, entry.over, entry.sendUser, entry.imagePath,
                           entry.title, entry.familyIdx, entry.familyName, entry.styles})
            .dump();
    };
    // A new object reads the entries, so they come from the disk and not from memory. They fit on
    // one page, so one call returns them all.
    const std::vector<ChatEntry> read = ChatPages(folder).loadPrevious();
    ASSERT_EQ(read.size(), entries.size());
    for (size_t i = 0; i < entries.size(); ++i) EXPECT_EQ(asText(read[i]), asText(entries[i]));
}
}  // namespace
