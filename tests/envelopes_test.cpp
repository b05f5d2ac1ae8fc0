// Tests the red envelopes, broadcasts and gifts of the chat: what they give and cost, also if replies are late or lost.

#include <gmock/gmock.h>

#include "engine/widgets/Scroll.h"
#include "server/Bag.h"
#include "server/features/Chat.h"
#include "server/Goods.h"
#include "server/Residents.h"
#include "src/base/hub/TagMg.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatSending.h"
#include "src/player/Login.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/RedEnvelopes.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"
#include "tests/server_host.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
using Group = ChatHistory::chatGroupType;
using State = ChatHistory::EnvelopeState;
using Type = ChatHistory::chatMsgType;

// Sends envelopes from a resident through the local server and compares what the game shows with
// what the server has stored. Residents may send envelopes of their own meanwhile, so the counts
// here leave those out.
class Envelopes : public LoggedIn {
protected:
    Envelopes() {
        // A copy, so that the loop doesn't depend on the list that the removal works on.
        const std::vector<ChatEntry> existing = entries();  // a resident may have sent one already
        for (const ChatEntry& entry : existing)
            ChatHistory::removeNewRedEnvelope(Group::Server, kDefaultId, entry.redEnvelopeId);
        // These envelopes stay in the list but no longer count as unopened. unopenedCount() needs
        // their number to subtract only those that came later.
        removedCount_ = residentEnvelopes();
    }
    static std::vector<ChatEntry>& entries(int channel = Group::Server, const std::string& id = kDefaultId) {
        return ChatHistory::chatContentData[{channel, id}].entries;
    }
    // Without `to`, the envelope goes to the server channel in four shares; with it, to that
    // friend as a single one. The wish contains the id, so a test can tell from the text of a
    // window which envelope it shows.
    void sendEnvelope(const std::string& id, const std::string& to = {}) {
        app.runOnServer([&](LocalServer& server) {
            giveEnvelope(server, {.id = id,
                                  .sender = Resident{8}.accid(),
                                  .diamonds = 40,
                                  .shares = to.empty() ? 4 : 1,
                                  .wish = "给" + id,
                                  .channel = to.empty() ? kServerChannel : kFriendsChannel,
                                  .to = to});
        });
        driver.wait(0.2);
    }
    // The envelope must already be in the server channel's list, because the result of the search
    // is used directly. The reference holds until the list changes.
    static const ChatEntry& envelope(const std::string& id) {
        return *std::ranges::find(entries(), id, &ChatEntry::redEnvelopeId);
    }
    // Returns how many envelopes of this test are unopened. Residents may send others at any time.
    int unopenedCount() const {
        // Example: one resident's envelope was removed at the start and a second came later. With
        // 4 unopened in all, 4 - (2 - 1) = 3 belong to the test.
        return ChatHistory::getNewRedEnvelopeCount(Group::Server, kDefaultId) -
               int(residentEnvelopes() - removedCount_);
    }
    // Residents' envelopes are recognised by ids that start with "red", so the ids of a test must
    // not start like that.
    static int64_t residentEnvelopes() {
        return std::ranges::count_if(entries(),
                                     [](const ChatEntry& one) { return one.redEnvelopeId.starts_with("red"); });
    }
    // The game keeps its own amounts of diamonds and bugles. A reward credited twice or a price
    // not deducted shows up as a difference from the server's account.
    void expectSameAmountsAtServer() {
        EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
        EXPECT_EQ(int64_t(PD::packet.bugle), propCount(account(), ItemId::bugle));
    }
    Node* openChat(int channel) {
        AM::openChatPanel(channel);
        driver.wait(0.5);
        return MainScene::root()->child("ChatPanel");
    }
    // play() returns an empty text on success. The second afterwards leaves time for the server's
    // reply and for windows to open or close.
    void tap(const std::string& name) {
        EXPECT_EQ(play("tap " + name), "");
        driver.wait(1);
    }
    // Takes the id by value: a caller passes PD::user.accid, which PD::init() may reset before
    // setAccid reads it.
    void logInAs(const std::string accid) {
        // From here on, all envelopes of residents in the list are subtracted, as none has been
        // removed for this login.
        removedCount_ = 0;
        PD::init();
        PD::setAccid(accid);
        PD::applyLogin(Json::object());
        // The login is applied with empty data, so the ids of the channels are set by hand.
        ChatHistory::chatId = {"area_1", kServerChannel, "family_0", kFriendsChannel};
    }
    int64_t removedCount_ = 0;
    static inline const std::string kDefaultId = ChatHistory::chatDefaultId;
};

// Follows the window from envelope to envelope. An expired or received one leads to the next,
// while an error of the server closes the window and leaves the envelope unopened.
TEST_F(Envelopes, UnopenedEnvelopesOpenOneAfterAnother) {
    driver.wait(1);
    EXPECT_FALSE(driver.shown("ChatEntrance/redEnvelope"));
    for (const char* id : {"a", "b", "c"}) sendEnvelope(id);
    EXPECT_EQ(unopenedCount(), 3);
    EXPECT_TRUE(driver.shown("ChatEntrance/redEnvelope"));  // the hall shows a badge
    openChat(Group::Server);
    // The script replaces the next reply alone. The tap on "b" further down gets the server's real
    // answer.
    app.script("chat_extract", {.body = refused(-3821, "红包已过期"), .times = 1});
    tap("newRedEnvelope");
    tap("btn_open");  // this envelope has expired while its window was open
    EXPECT_EQ(envelope("a").over, State::expired);
    EXPECT_THAT(driver.text("RedEnvOpenShow"), HasSubstr("给b"));

    const double diamonds = PD::user.diamond;
    tap("btn_open");
    EXPECT_GT(PD::user.diamond, diamonds);
    EXPECT_TRUE(driver.shown("RedEnvGetShow"));
    tap("RedEnvGetShow/btn_close");
    EXPECT_THAT(driver.text("RedEnvOpenShow"), HasSubstr("给c"));

    // This code says nothing about the envelope itself, unlike -3821, so "c" must keep its state.
    app.script("chat_extract", {.body = refused(500, "服务器开小差了"), .times = 1});
    tap("btn_open");
    EXPECT_FALSE(driver.shown("RedEnvOpenShow"));
    EXPECT_EQ(unopenedCount(), 1);  // the player can still open it
    expectSameAmountsAtServer();

    tap("newRedEnvelope");
    // As if the server had reported them as empty.
    while (const ChatEntry* entry = ChatHistory::nextRedEnvelope(Group::Server, kDefaultId))
        ChatHistory::removeNewRedEnvelope(Group::Server, kDefaultId, entry->redEnvelopeId);
    playAll({"tap btn_open", "expect text TipPanel 红包已过期", "wait 0.5"});
    EXPECT_FALSE(driver.shown("RedEnvOpenShow"));
    EXPECT_FALSE(driver.shown("newRedEnvelope"));
    EXPECT_FALSE(driver.shown("ChatEntrance/redEnvelope"));
}

// A share with diamonds never shows "x0".
TEST_F(Envelopes, ShareCountsUpFromOne) {
    for (const auto& [diamonds, first] : {std::pair{0, "x0"}, {1, "x1"}, {1314, "x1"}}) {
        Panels::open("RedEnvGetShow", {{"fades", true}, {"data", {{"diamonds", diamonds}}}}, MainScene::root());
        // Read before any time passes, so this is the first number shown. 1314 starts with "x1"
        // and has reached its full amount two seconds later.
        EXPECT_EQ(driver.text("RedEnvGetShow/count"), first);
        driver.wait(2);
        EXPECT_EQ(driver.text("RedEnvGetShow/count"), "x" + std::to_string(diamonds));
        // Removes the window, so that the next pass doesn't read the count of this one.
        MainScene::root()->find("RedEnvGetShow")->remove();
    }
}

// For each reply of the server: which window opens, the envelope's new state, and whether it is still unopened.
TEST_F(Envelopes, EachReplyOpensItsWindow) {
    struct {
        int code, received;
        const char* window;
        int state, unopened;
    } cases[] = {{0, 2, "RedEnvGetShow", State::grabbed, 0},     {0, 4, "RedEnvGetShow", State::allTaken, 0},
                 {-3821, 0, nullptr, State::expired, 0},         {-3822, 0, nullptr, State::expired, 0},
                 {-3823, 4, "RedEnvShow", State::allTaken, 0},   {-3824, 2, "RedEnvDetailShow", State::grabbed, 0},
                 {-3825, 0, "RedEnvDetailShow", State::open, 0}, {77, 0, nullptr, State::open, 1}};
    Node* chat = openChat(Group::Server);
    for (const auto& testCase : cases) {
        // The distance from the start of the array is the index of the case, so the ids are "e0"
        // to "e7".
        const std::string id = "e" + std::to_string(&testCase - cases);
        SCOPED_TRACE(testCase.code);
        sendEnvelope(id);
        // The code and the number of shares taken decide the result: 2 of 4 taken with code 0
        // means grabbed, 4 of 4 means allTaken. `verify` is set in the last case alone and asks
        // for the question window.
        app.script("chat_extract", {.body = refused(testCase.code, "")
                                                .set("data", {{"received", testCase.received},
                                                              {"total_bag", 4},
                                                              {"diamonds", 0},
                                                              {"verify", int(testCase.code == 77)}}),
                                    .times = 1});
        // Opens the envelope directly, without the window that has the button.
        openRedEnvelope(chat, Group::Server, kDefaultId, envelope(id));
        driver.wait(1);
        for (const char* window : {"RedEnvGetShow", "RedEnvShow", "RedEnvDetailShow"}) {
            const bool expected = testCase.window && std::string(window) == testCase.window;
            EXPECT_EQ(driver.shown(window), expected) << window;
            if (expected) MainScene::root()->find(window)->remove();
        }
        EXPECT_EQ(envelope(id).over, testCase.state);
        // The case that leaves its envelope unopened is the last one. Further up, it would raise
        // the counts of the cases after it.
        EXPECT_EQ(unopenedCount(), testCase.unopened);
        // Now and then, the player must prove to be a person.
        EXPECT_EQ(driver.shown("ValidationRedBagPanel"), testCase.code == 77);
    }
}

TEST_F(Envelopes, SaysWhyThereIsNoShare) {
    openChat(Group::Server);
    // For the known codes, the game shows its own words in place of the server's text. The unknown
    // code 77 shows what the server wrote.
    for (const auto& [code, tip] : {std::pair{-3822, "红包已过期"},
                                    {-3823, "手慢了，红包已被领完"},
                                    {-3824, "这个红包你已经领过啦"},
                                    {-3825, "自己的红包，等对方来领吧"},
                                    {77, "红包打不开"}}) {
        sendEnvelope(std::to_string(code));
        app.script("chat_extract", {.body = refused(code, "红包打不开"), .times = 1});
        tap("newRedEnvelope");
        // Doesn't use tap(), whose wait of a second comes before the tip could be checked.
        EXPECT_EQ(play("tap btn_open"), "");
        EXPECT_EQ(play("expect text TipPanel " + std::string(tip)), "");
        driver.wait(1);
        // Some refusals leave the window open. It is closed here, so that the next envelope starts
        // from the chat.
        if (driver.shown("RedEnvOpenShow")) tap("RedEnvOpenShow/btn_close");
    }
}

TEST_F(Envelopes, CreditsAShareOnceIfTheReplyIsLateOrLost) {
    using Action = ServerScript::Action;
    struct {
        const char* name;
        ServerScript script;
        // The first reply comes after 5 seconds, when the chat is gone. The second would take 200,
        // longer than the 150 that the test waits, so the game has to learn of its share in
        // another way.
        bool closesChat;
    } cases[] = {{"late, after the chat was closed", {Action::delay, {}, 5, 1}, true},
                 {"never", {Action::delay, {}, 200, 1}, false}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        const std::string id = testCase.name;
        sendEnvelope(id);
        Node* chat = openChat(Group::Server);
        const double diamonds = PD::user.diamond;
        app.script("chat_extract", testCase.script);
        // The second call comes while the first is waiting for its reply. It must not lead to a
        // second credit.
        for (int taps = 0; taps < 2; ++taps) openRedEnvelope(chat, Group::Server, kDefaultId, envelope(id));
        if (testCase.closesChat) chat->remove();
        driver.wait(150);
        EXPECT_GT(PD::user.diamond, diamonds);
        // More diamonds alone would also fit a double credit; the comparison with the server's
        // account rules that out.
        expectSameAmountsAtServer();
    }
}

TEST_F(Envelopes, IgnoresAReplyToAnEarlierLogin) {
    sendEnvelope("a");
    Node* chat = openChat(Group::Server);
    // The delay leaves time to change the player before the reply comes. If the game applied it
    // then, the new player would have more than the 7 diamonds set below.
    app.script("chat_extract", {ServerScript::Action::delay, {}, 3, 1});
    openRedEnvelope(chat, Group::Server, kDefaultId, envelope("a"));
    logInAs("another");
    PD::setDiamond(7);
    driver.wait(5);
    EXPECT_EQ(PD::user.diamond, 7);
    EXPECT_EQ(ChatHistory::checkRedEnvelopeState("a"), State::open);
}

TEST_F(Envelopes, LoadsTheStatesOfEnvelopesOnceAnHour) {
    HallPanel::current()->pops.canDoPopLogic = false;  // the hall would send the same request after its pop-ups
    // Logs in again as the same player, so that states loaded before the test don't hold back the
    // request.
    logInAs(PD::user.accid);
    app.script(  // the hall may have sent the request first
        "chat_red_envelopes_status",
        {.body = ok({{"list", Json::list({{{"itemId", "a"}, {"state", 0}}, {{"itemId", "b"}, {"state", 2}}})}})});
    // The scripted reply names "a" as open and "b" as empty. "c" is missing from it, and an
    // envelope that the server doesn't list counts as expired.
    for (const char* id : {"a", "b", "c"}) sendEnvelope(id);
    for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
    driver.wait(1);
    // Two checks in a row send one request. The count covers the requests since the last look, so
    // the checks below expect 1 again.
    EXPECT_EQ(countSent()["link chat_red_envelopes_status"], 1);
    EXPECT_THAT((std::vector{envelope("a").over, envelope("b").over, envelope("c").over}),
                ElementsAre(State::open, State::allTaken, State::expired));
    EXPECT_EQ(unopenedCount(), 1);

    // An hour later, the states are loaded again, for a limited number of envelopes.
    for (int i = 0; i < 210; ++i)
        ChatHistory::updateChatTargetData(Group::Server, kDefaultId,
                                          {.msgType = Type::RedEnvelope, .redEnvelopeId = "old" + std::to_string(i)});
    sendEnvelope("late");
    for (int state : {State::open, State::expired}) {
        Clock::advance(3600);
        for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
        driver.wait(5);
        EXPECT_EQ(countSent()["link chat_red_envelopes_status"], 1);
        EXPECT_EQ(envelope("old0").over, State::expired);
        EXPECT_EQ(envelope("late").over, state);
    }
    // The scripted reply still lists "a" as open, so repeated loading mustn't change it.
    EXPECT_EQ(envelope("a").over, State::open);

    // A request that fails, as after a night in standby, is repeated without waiting another hour.
    app.script("chat_red_envelopes_status", {ServerScript::Action::fail, {}, 0, 1});
    // The request after an hour fails. Ten seconds later the next check must send one again,
    // although an hour hasn't passed.
    for (int seconds : {3600, 10}) {
        Clock::advance(seconds);
        for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
        driver.wait(1);
        EXPECT_EQ(countSent()["link chat_red_envelopes_status"], 1);
    }
}

// The server keeps a friend's envelope until the player's game has received it.
TEST_F(Envelopes, FriendsEnvelopeArrivesAfterReconnecting) {
    const std::string sender = Resident{8}.accid();
    // The envelope is sent while the game has no connection to the chat. It can arrive only if the
    // server still has it when the game connects again.
    disconnect(Channel::chat);
    sendEnvelope("mine", PD::user.accid);
    ASSERT_TRUE(driver.waitUntil([&] { return ChatHistory::getNewRedEnvelopeCount(Group::Private, sender) == 1; }, 20));
    EXPECT_EQ(entries(Group::Private, sender).back().tip, "给mine");
    // Clears the server channel, so that the friend's envelope is the one left to open.
    while (const ChatEntry* entry = ChatHistory::nextRedEnvelope(Group::Server, kDefaultId))
        ChatHistory::removeNewRedEnvelope(Group::Server, kDefaultId, entry->redEnvelopeId);
    // The hall's button opens the private conversations.
    for (const char* name : {"chatBtn", "scroll_leftBg/cell_0"}) tap(name);
    EXPECT_EQ(driver.text("RedEnvelopeWidget/state"), "领取红包");
    tap("ChatPanel/btn_close");
    driver.wait(1);
    // Drops the record of requests so far. The count of "chat_rece" below then covers the check
    // that follows, not the confirmation on arrival.
    app.sent();
    ChatHistory::reqNeedCheckRedEnvelopeConfirmList();
    driver.wait(1);
    EXPECT_EQ(countSent()["link chat_rece"], 0);  // nothing is left to confirm
    // Removing a conversation takes its unopened envelopes out of the count as well.
    ChatHistory::removeChatTarget(Group::Private, sender);
    EXPECT_EQ(ChatHistory::getNewRedEnvelopeCount(Group::Private), 0);

    app.runOnServer([](LocalServer& server) {  // a player who has learnt the envelope's id gets nothing
        EXPECT_NE(callLink(server, "chat_extract", {{"orderId", "mine"}}, identity("100002"))["code"], 0);
    });

    for (bool isBlocked : {false, true}) {  // an envelope from a blocked player doesn't arrive
        SCOPED_TRACE(isBlocked);
        if (isBlocked) ChatHistory::addToBlackList(sender);
        disconnect(Channel::chat);
        sendEnvelope(isBlocked ? "third" : "second", PD::user.accid);
        driver.wait(20);
        // The second envelope raises the count to 1. The blocked one must leave it there, so the
        // same number is right in both passes.
        EXPECT_EQ(ChatHistory::getNewRedEnvelopeCount(Group::Private), 1);
    }
}

TEST_F(Envelopes, QuestionClosesOnlyWithTheRightAnswer) {
    EXPECT_EQ(play("open ValidationRedBagPanel"), "");
    driver.wait(0.5);
    for (int tries = 0; driver.shown("ValidationRedBagPanel") && tries < 5; ++tries) {
        const int sum =
            std::stoi(driver.text("ValidationRedBagPanel/one")) + std::stoi(driver.text("ValidationRedBagPanel/other"));
        for (int i = 1; i <= 4; ++i) {
            const std::string choice = "ValidationRedBagPanel/choice_" + std::to_string(i);
            const bool isRight = std::stoi(driver.text(choice)) == sum;
            // In tries 0 to 2, a wrong choice is wanted and the right one is skipped; in try 3 it
            // is the other way round. The limit of 5 tries ends the loop if the window doesn't
            // close.
            if (isRight != (tries >= 3)) continue;  // the first three answers are wrong
            tap(choice);
            EXPECT_EQ(driver.shown("ValidationRedBagPanel"), !isRight);
            EXPECT_EQ(play(isRight ? "expect text TipPanel 答对啦" : "expect text TipPanel 再算算，换一题试试"), "");
            // A wrong answer brings another question, so `sum` no longer fits the remaining
            // choices. The outer loop reads the new numbers.
            break;
        }
    }
    EXPECT_FALSE(driver.shown("ValidationRedBagPanel"));
}

// --- Buying a bugle for a broadcast

class Bugles : public Envelopes {
protected:
    // Gives server and game the same start, no bugle and the given diamonds, because the amounts
    // are compared later. Sending without a bugle then opens the window that offers to buy one.
    void tryToBroadcast(double diamonds) {
        change([&](Json& account) {
            account.ensure("bag").set(std::to_string(ItemId::bugle), 0);
            account.ensure("wallet").set("diamonds", int64_t(diamonds));
        });
        PD::setBugle(0);
        PD::setDiamond(diamonds);
        openChat(Group::Notice);
        tap("broadcastBtn");
        EXPECT_EQ(play("type TextField_mes 大家好"), "");
        tap("SendBroadcast/sendBtn");
    }
    static int64_t broadcasts() { return std::ranges::count(entries(Group::Notice), PD::user.accid, &ChatEntry::id); }
};

TEST_F(Bugles, PurchaseIsPaidOnceAndNothingIsSentUnpaid) {
    struct {
        const char* name;
        double diamonds;
        ServerScript script;
        bool closesChat;
        // A bugle costs 20. With 100 diamonds, 80 remain after a purchase; 19 aren't enough. In
        // the late case the server has taken the money, so the game must deduct it, but the text
        // isn't sent because its window is gone.
        int spent, sent;  // diamonds, broadcasts
    } cases[] = {{"paid", 100, {}, false, 20, 1},
                 {"refused", 100, {.body = refused(1, "该道具暂不出售"), .times = 1}, false, 0, 0},
                 {"late, after the window was closed", 100, {ServerScript::Action::delay, {}, 3, 1}, true, 20, 0},
                 {"too little money", 19, {}, false, 0, 0}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        tryToBroadcast(testCase.diamonds);
        const int64_t broadcastsBefore = broadcasts();
        // Without a script, the server answers by itself.
        if (testCase.script.times > 0) app.script("buy_prop", testCase.script);
        EXPECT_EQ(driver.text("BugleNoEnouth/Text_num"), "20");
        EXPECT_EQ(play("tap BugleNoEnouth/sureBtn"), "");
        // A second tap right after the first must not buy another bugle.
        driver.tap("BugleNoEnouth/sureBtn");
        if (testCase.closesChat) MainScene::root()->child("ChatPanel")->remove();
        driver.wait(5);
        EXPECT_EQ(PD::user.diamond, testCase.diamonds - testCase.spent);
        EXPECT_EQ(broadcasts() - broadcastsBefore, testCase.sent);
        expectSameAmountsAtServer();
        // A case may end before its script was used. Left in place, it would change the reply of
        // the next case.
        app.clearScripts();
        Node* shop = MainScene::root()->find("ShopPanel");
        // The shop opens exactly if the money isn't enough, and is removed before the next case.
        EXPECT_EQ(shop != nullptr, testCase.diamonds < 20);
        if (shop) shop->remove();
    }
}

// --- Gifts in a private conversation

TEST_F(Envelopes, GiftIsPaidOnce) {
    const std::string friendId = Resident{9}.accid();
    // Two pieces at 10 diamonds each make the 20 that the cases below expect as spent.
    const Json gift{{"id", 40003}, {"num", 2}, {"costType", 1}, {"pram", 10}, {"isInChat", true}};
    struct {
        const char* name;
        int diamonds;
        ServerScript script;
        bool closesChat;
        int spent;
    } cases[] = {{"paid", 100, {}, false, 20},
                 {"refused", 100, {.body = refused(1, "现在不能送"), .times = 1}, false, 0},
                 {"late, after the chat was closed", 100, {ServerScript::Action::delay, {}, 3, 1}, true, 20},
                 {"the answer is lost", 100, {ServerScript::Action::delay, {}, 200, 1}, false, 20},
                 {"too little money", 19, {}, false, 0}};
    // The gift goes to the friend whose conversation is the current one, so it is chosen before
    // the chat opens.
    ChatHistory::updatePrivateChatList(friendId);
    ChatHistory::setPrivateCurChatId(friendId);
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        change([&](Json& account) { account.ensure("wallet").set("diamonds", testCase.diamonds); });
        PD::setDiamond(testCase.diamonds);
        Node* chat = openChat(Group::Private);
        if (testCase.script.times > 0) app.script("sendGift", testCase.script);
        // Sends the event for a chosen gift directly, without going through the gift window.
        Events::dispatch(TM::UPDATE_SEND_GIFT, gift);
        if (testCase.closesChat) chat->remove();
        driver.wait(150);
        EXPECT_EQ(PD::user.diamond, testCase.diamonds - testCase.spent);
        expectSameAmountsAtServer();
        app.clearScripts();
    }
}

// --- Broadcasts

// The rows in view stay in place, and a tip leads to the new broadcast.
TEST_F(Envelopes, KeepsOlderBroadcastsInPlaceWhenANewOneArrives) {
    // Plays the chat server. The time grows with the number of entries, so each broadcast is newer
    // than those before it.
    auto broadcast = [&](const std::string& accid, const std::string& text) {
        sendFromChatServer(Messages::GetChatMsg, {{"chatId", kBroadcastChannel},
                                                  {"bizId", 1},
                                                  {"msgId", std::to_string(Type::Text)},
                                                  {"time", 1000 + int(entries(Group::Notice).size())},
                                                  {"sendUser", {{"accid", accid}, {"nickname", "玩家" + accid}}},
                                                  {"content", Json::list({text})}});
    };
    for (int i = 0; i < 12; ++i) broadcast("7", "第" + std::to_string(i) + "条");
    Node* chat = openChat(Group::Notice);
    TableView* list = nullptr;
    // Follows the first child from level to level until it is the table. The loop also ends at a
    // node without children, and the assertion then reports that no table was found.
    for (Node* node = chat->find("BroadcastPanel/bg"); !list && node && !node->children().empty();) {
        node = node->children()[0].get();
        list = dynamic_cast<TableView*>(node);
    }
    ASSERT_TRUE(list);
    auto isTipShown = [&] { return chat->find("newTip")->visible(); };
    broadcast("7", "在顶上");
    EXPECT_FALSE(isTipShown());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("在顶上"));

    // The minimal offset is the end with the newest broadcasts. Adding 700 scrolls to older ones,
    // where a new broadcast must not move the rows in view.
    list->setOffset({0, list->minOffset().y + 700});
    const std::string textBefore = driver.text("BroadcastPanel/bg");
    broadcast("7", "新的");
    EXPECT_TRUE(isTipShown());
    EXPECT_EQ(driver.text("BroadcastPanel/bg"), textBefore);
    tap("newTip");
    EXPECT_FALSE(isTipShown());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("新的"));

    list->setOffset({0, list->minOffset().y + 700});
    // The player's own broadcast is different: the list goes to it at once, without a tip.
    broadcast(PD::user.accid, "我的");
    EXPECT_FALSE(isTipShown());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("我的"));
}

// --- Residents

TEST_F(Envelopes, ResidentsAnswerAndThankForEnvelopes) {
    change([](Json& account) { account.set("familyId", "1"); });
    sendFromChatServer(Messages::JoinChatChannel, {{"chatId", "group_1"}, {"accid", PD::user.accid}});
    for (int channel : {int(Group::Server), int(Group::Family)}) {
        // Entries from before the message are left out, so an earlier greeting of a resident isn't
        // taken for a reply.
        const size_t countBefore = entries(channel).size();
        ChatHistory::sendData(channel, kDefaultId, {.msgType = Type::Text, .content = "晚安"});
        driver.wait(10);
        const auto replies = std::ranges::count_if(
            entries(channel).begin() + std::ptrdiff_t(countBefore), entries(channel).end(), [](const ChatEntry& entry) {
                // A reply counts if a resident wrote it and it repeats the greeting.
                return Resident::byId(entry.id) && entry.content.find("晚安") != std::string::npos;
            });
        EXPECT_GE(replies, 1) << channel;
    }

    const std::string friendId = Resident{9}.accid();
    app.runOnServer([&](LocalServer& server) {
        // One envelope goes to a resident as a friend, the other to the whole server. Afterwards,
        // the friend must have written last in the private conversation, and the shared one must
        // have been emptied.
        giveEnvelope(
            server,
            {.id = "ours", .sender = PD::user.accid, .diamonds = 60, .channel = kFriendsChannel, .to = friendId});
        giveEnvelope(server, {.id = "all", .sender = PD::user.accid, .diamonds = 60, .channel = kServerChannel});
    });
    driver.wait(30);
    EXPECT_TRUE(std::ranges::any_of(entries(Group::Server),
                                    [](const ChatEntry& entry) { return entry.content == "你的红包被抢光啦！"; }));
    EXPECT_EQ(entries(Group::Private, friendId).back().id, friendId);
    // The friend's envelope has one recipient, so exactly one share is recorded as taken.
    app.runOnServer([&](LocalServer& server) { EXPECT_EQ(server.sharedRecord("envelope ours")["taken"].size(), 1u); });
}

// --- Bought envelopes, at the server

struct BoughtEnvelopes : ServerFixture {
    static constexpr int64_t kSecondMillis = 1000, kDiamonds = 60;  // `kDiamonds`: in each envelope
    // Residents take no shares here.
    BoughtEnvelopes() {
        // The server hands over delayed work here. Dropping it keeps residents from acting, so
        // each share goes where the test sends it.
        server.options().later = [](double, const std::function<void()>&) {};
    }
    // Asks for three shares in both cases. An empty `to` means the server channel; a friend gets a
    // single share in spite of the number.
    void buy(const std::string& id, const std::string& to = {}) {
        const Json expandData{
            {"chatId", to.empty() ? kServerChannel : kFriendsChannel}, {"bagSplitNum", 3}, {"recAccid", to}};
        EXPECT_EQ(ask("pay", {{"productId", 1501}, {"orderId", id}, {"expandData", expandData}})["code"], 0) << id;
    }
    // If the server refuses, the reply has no diamonds and reads as 0. The tests use that as the
    // sign that nothing was given.
    int64_t take(const std::string& id, const std::string& accid = "100002") {
        return ask("chat_extract", {{"orderId", id}}, accid)["data"]["diamonds"].integer();
    }
    // Claims the refund in the mail and returns its diamonds. -1: there is more than one such mail.
    int64_t claimRefund() {
        int64_t diamonds = 0;
        const Json list = ask("mail_index")["data"]["list"];
        for (const Json& mail : list) {
            // Skips other mails and those with status 2, so a second call doesn't claim the same
            // refund again.
            if (mail["title"] != "红包退回" || mail["view_status"] == 2) continue;
            if (diamonds) return -1;
            diamonds = ask("mail_receive_rewards", {{"mail_Key", mail["key"]}})["data"]["diamonds"].integer();
        }
        return diamonds;
    }
};

TEST_F(BoughtEnvelopes, RefundUnclaimedSharesOnce) {
    ask("userInfo", {}, "100002");
    buy("shared");
    buy("for a friend", "100002");
    buy("of an older server");
    // Without the mark "bought", the record looks like one of an older server and isn't refunded.
    // That leaves two envelopes for the refund.
    server.shared("envelope of an older server").erase("bought");
    EXPECT_EQ(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);  // a free envelope isn't refunded
    const int64_t taken = take("shared");
    EXPECT_GT(taken, 0);
    // After exactly one day, nothing is refunded yet. One second more makes the envelopes expire.
    now += kDay;
    EXPECT_EQ(claimRefund(), 0);
    now += kSecondMillis;
    EXPECT_EQ(take("for a friend"), 0);
    const int64_t diamonds = wallet("diamonds");
    // Both refunds come in one mail: 120 diamonds less the share taken. If that share was 25, the
    // refund is 95. The wallet must grow by the same amount, and once only.
    EXPECT_EQ(claimRefund(), 2 * kDiamonds - taken);
    EXPECT_EQ(claimRefund(), 0);
    EXPECT_EQ(wallet("diamonds"), diamonds + 2 * kDiamonds - taken);
    EXPECT_TRUE(account()["envelopesSent"].empty());

    now -= kDay;  // a clock that is set back doesn't open them again
    for (const char* id : {"shared", "for a friend"}) EXPECT_EQ(take(id), 0) << id;
    // The jump forward would expire the envelopes again if they had been reopened, and would then
    // bring a second refund.
    now += 2 * kDay;
    EXPECT_EQ(claimRefund(), 0);
}

TEST_F(BoughtEnvelopes, RefundEnvelopesOfAnOlderServer) {
    ask("userInfo", {}, "100002");
    buy("gift", "100002");
    // Copied before the list is erased, since it is needed for the list in the older form.
    const Json entry = account()["envelopesSent"][0];
    account().erase("envelopesSent");
    account("100002").erase("envelopesGot");
    // Older servers have one list of all envelopes.
    server.shared("envelopes").ensure("list").push(Json(entry).set("to", "100002"));
    // Asked twice because reading the old list must not add the envelope a second time.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("chat_package_list", {}, "100002")["data"]["list"].size(), 1u);
    now += kDay + kSecondMillis;
    EXPECT_EQ(claimRefund(), kDiamonds);
}

TEST_F(BoughtEnvelopes, OnlyTheFriendGetsAPrivateEnvelope) {
    ask("userInfo", {}, "100002");
    buy("gift", "100002");
    const auto pendingFor = [this](const char* accid) { return ask("chat_package_list", {}, accid)["data"]["list"]; };
    EXPECT_EQ(pendingFor("100003").size(), 0u);
    ASSERT_EQ(pendingFor("100002").size(), 1u);
    EXPECT_EQ(pendingFor("100002")[0]["content"][1], "gift");
    // Knowing the id isn't enough: neither the diamonds nor the confirmation work for a player
    // other than the recipient.
    EXPECT_EQ(take("gift", "100003"), 0);
    ask("chat_rece", {{"orderId", "gift"}}, "100003");  // another player can't confirm it
    EXPECT_EQ(pendingFor("100002").size(), 1u);
    // Confirming takes the envelope off the list of those to deliver. Its diamonds can still be
    // taken afterwards.
    ask("chat_rece", {{"orderId", "gift"}}, "100002");
    EXPECT_EQ(pendingFor("100002").size(), 0u);
    EXPECT_EQ(take("gift"), kDiamonds);  // a single share, although three were requested
}

TEST_F(BoughtEnvelopes, GiveAwayAllDiamondsOfAResident) {
    giveEnvelope(server, "2000008");
    const std::string id = account("2000008")["envelopesSent"][0]["id"].text();
    int64_t total = 0;
    // Eight players take all shares. Each must get at least one diamond and the sum must be 16, so
    // no rounding may lose or add any. The ninth player finds nothing left.
    for (int player = 1; player <= 8; ++player) {
        const int64_t share = take(id, "10000" + std::to_string(player));
        EXPECT_GT(share, 0) << player;
        total += share;
    }
    EXPECT_EQ(total, 16);
    EXPECT_EQ(take(id, "100009"), 0);
    const Json shares = ask("chat_extract", {{"orderId", id}})["data"]["userList"];
    int64_t largest = 0, luckiest = 0;
    for (const Json& share : shares) {
        largest = std::max(largest, share["diamonds"].integer());
        // Adds up the marked shares, so the sum equals the largest one only if a single share is
        // marked. Two marked shares of 4 would give 8.
        if (share["isMaximal"].flag()) luckiest += share["diamonds"].integer();
    }
    EXPECT_EQ(luckiest, largest) << shares.dump();
}

// The game keeps the ids of opened envelopes. On another server, the same id would look as if it had been opened, too.
TEST_F(BoughtEnvelopes, HaveOtherIdsOnAnotherServer) {
    // The clocks differ by a single millisecond, so the ids must differ even between servers that
    // run at almost the same time.
    LocalServer other({.nowMillis = [this] { return now + 1; }});
    std::set<std::string> ids;
    for (LocalServer* one : {&server, &server, &other, &other}) {
        giveEnvelope(*one, "2000008");
        // The newest envelope is at the end of the list, so the second pass for a server reads
        // another id than the first.
        const Json& sent = one->account("2000008")["envelopesSent"];
        ids.insert(sent[int(sent.size()) - 1]["id"].text());
    }
    EXPECT_EQ(ids.size(), 4u);
}

// Counted from the start, "ahead" is dated day 2, "today" day 0 and "tomorrow" day 1 plus a
// second. The list is thus not in the order of time, and an envelope that is still valid must not
// hide an expired one behind it.
TEST_F(BoughtEnvelopes, ExpireEvenIfTheClockWasAhead) {
    now += 2 * kDay;
    buy("ahead");
    now -= 2 * kDay;
    buy("today");
    now += kDay + kSecondMillis;
    buy("tomorrow");  // when the player buys another one, the server refunds the expired one
    EXPECT_EQ(claimRefund(), kDiamonds);
    // By the clock, this envelope lies almost a day in the future. It can still be opened.
    const int64_t taken = take("ahead");
    EXPECT_GT(taken, 0);
    now += kDay + kSecondMillis;
    // A day and a second after "tomorrow" was bought, that one is refunded in full. "ahead" is
    // just two seconds old then and follows a day later, less the share taken.
    EXPECT_EQ(claimRefund(), kDiamonds);
    now += kDay;
    EXPECT_EQ(claimRefund(), kDiamonds - taken);
}
}  // namespace
