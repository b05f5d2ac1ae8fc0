// What the chat's red envelopes and broadcasts give and cost, when answers come late, come twice or never come.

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
#include "tests/asked_server.h"
#include "tests/ground.h"
#include "tests/logged_in.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
using Group = ChatHistory::chatGroupType;
using State = ChatHistory::EnvelopeState;

class Envelopes : public LoggedIn {
protected:
    Envelopes() {
        const std::vector<ChatEntry> before = talk();  // what a resident has sent
        for (const ChatEntry& one : before) ChatHistory::removeNewRedEnvelope(Group::Server, kAll, one.redEnvelopeId);
        removed_ = ofResidents();
    }
    static std::vector<ChatEntry>& talk(int channel = Group::Server, const std::string& id = kAll) {
        return ChatHistory::chatContentData[{channel, id}].entries;
    }
    void give(const std::string& id, const std::string& to = {}) {
        house.runOnServer([&](LocalServer& server) {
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
    static const ChatEntry& envelope(const std::string& id) {
        return *std::ranges::find(talk(), id, &ChatEntry::redEnvelopeId);
    }
    // Of those that the test gives; residents may send others at any time.
    int waiting() const {
        return ChatHistory::getNewRedEnvelopeCount(Group::Server, kAll) - int(ofResidents() - removed_);
    }
    static int64_t ofResidents() {
        return std::ranges::count_if(talk(), [](const ChatEntry& one) { return one.redEnvelopeId.starts_with("red"); });
    }
    void expectTheSameAtTheServer() {
        EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
        EXPECT_EQ(int64_t(PD::packet.bugle), propCount(account(), ItemId::bugle));
    }
    Node* openChat(int channel) {
        AM::openChatPanel(channel);
        driver.wait(0.5);
        return MainScene::root()->child("ChatPanel");
    }
    void tap(const std::string& name) {
        EXPECT_EQ(play("tap " + name), "");
        driver.wait(1);
    }
    void logInAs(const std::string accid) {
        removed_ = 0;
        PD::init();
        PD::setAccid(accid);
        PD::applyLogin(Json::object());
        ChatHistory::chatId = {"area_1", kServerChannel, "family_0", kFriendsChannel};
    }
    int64_t removed_ = 0;
    static inline const std::string kAll = ChatHistory::chatDefaultId;
};

TEST_F(Envelopes, ThoseThatWaitOpenOneAfterTheOther) {
    driver.wait(1);
    EXPECT_FALSE(driver.shown("ChatEntrance/redEnvelope"));
    for (const char* id : {"a", "b", "c"}) give(id);
    EXPECT_EQ(waiting(), 3);
    EXPECT_TRUE(driver.shown("ChatEntrance/redEnvelope"));  // the hall calls
    openChat(Group::Server);
    house.script("chat_extract", {.body = refused(-3821, "红包已过期"), .times = 1});
    tap("newRedEnvelope");
    tap("btn_open");  // it has ended while its window was open
    EXPECT_EQ(envelope("a").over, State::expired);
    EXPECT_THAT(driver.text("RedEnvOpenShow"), HasSubstr("给b"));

    const double before = PD::user.diamond;
    tap("btn_open");
    EXPECT_GT(PD::user.diamond, before);
    EXPECT_TRUE(driver.shown("RedEnvGetShow"));
    tap("RedEnvGetShow/btn_close");
    EXPECT_THAT(driver.text("RedEnvOpenShow"), HasSubstr("给c"));

    house.script("chat_extract", {.body = refused(500, "服务器开小差了"), .times = 1});
    tap("btn_open");
    EXPECT_FALSE(driver.shown("RedEnvOpenShow"));
    EXPECT_EQ(waiting(), 1);  // it can still be taken
    expectTheSameAtTheServer();

    tap("newRedEnvelope");
    while (const ChatEntry* over = ChatHistory::nextRedEnvelope(Group::Server, kAll))  // the server has told
        ChatHistory::removeNewRedEnvelope(Group::Server, kAll, over->redEnvelopeId);
    playAll({"tap btn_open", "expect text TipPanel 红包已过期", "wait 0.5"});
    EXPECT_FALSE(driver.shown("RedEnvOpenShow"));
    EXPECT_FALSE(driver.shown("newRedEnvelope"));
    EXPECT_FALSE(driver.shown("ChatEntrance/redEnvelope"));
}

// It never looks as if there were nothing in it.
TEST_F(Envelopes, AShareCountsFromItsFirstDiamond) {
    for (const auto& [diamonds, first] : {std::pair{0, "x0"}, {1, "x1"}, {1314, "x1"}}) {
        Panels::open("RedEnvGetShow", {{"fades", true}, {"data", {{"diamonds", diamonds}}}}, MainScene::root());
        EXPECT_EQ(driver.text("RedEnvGetShow/count"), first);
        driver.wait(2);
        EXPECT_EQ(driver.text("RedEnvGetShow/count"), "x" + std::to_string(diamonds));
        MainScene::root()->find("RedEnvGetShow")->remove();
    }
}

// By the server's answer: what opens, what the envelope is from then on, and whether it still waits.
TEST_F(Envelopes, EachAnswerHasItsWindow) {
    struct {
        int code, received;
        const char* window;
        int state, waits;
    } cases[] = {{0, 2, "RedEnvGetShow", State::grabbed, 0},     {0, 4, "RedEnvGetShow", State::allTaken, 0},
                 {-3821, 0, nullptr, State::expired, 0},         {-3822, 0, nullptr, State::expired, 0},
                 {-3823, 4, "RedEnvShow", State::allTaken, 0},   {-3824, 2, "RedEnvDetailShow", State::grabbed, 0},
                 {-3825, 0, "RedEnvDetailShow", State::open, 0}, {77, 0, nullptr, State::open, 1}};
    Node* chat = openChat(Group::Server);
    for (const auto& one : cases) {
        const std::string id = "e" + std::to_string(&one - cases);
        SCOPED_TRACE(one.code);
        give(id);
        house.script("chat_extract", {.body = refused(one.code, "")
                                                  .set("data", {{"received", one.received},
                                                                {"total_bag", 4},
                                                                {"diamonds", 0},
                                                                {"verify", int(one.code == 77)}}),
                                      .times = 1});
        openRedEnvelope(chat, Group::Server, kAll, envelope(id));
        driver.wait(1);
        for (const char* window : {"RedEnvGetShow", "RedEnvShow", "RedEnvDetailShow"}) {
            const bool expected = one.window && std::string(window) == one.window;
            EXPECT_EQ(driver.shown(window), expected) << window;
            if (expected) MainScene::root()->find(window)->remove();
        }
        EXPECT_EQ(envelope(id).over, one.state);
        EXPECT_EQ(waiting(), one.waits);
        EXPECT_EQ(driver.shown("ValidationRedBagPanel"), one.code == 77);  // is it a program that takes them?
    }
}

TEST_F(Envelopes, OneThatBringsNothingSaysWhy) {
    openChat(Group::Server);
    for (const auto& [code, why] : {std::pair{-3822, "红包已过期"},
                                    {-3823, "手慢了，红包已被领完"},
                                    {-3824, "这个红包你已经领过啦"},
                                    {-3825, "自己的红包，等对方来领吧"},
                                    {77, "红包打不开"}}) {
        give(std::to_string(code));
        house.script("chat_extract", {.body = refused(code, "红包打不开"), .times = 1});
        tap("newRedEnvelope");
        EXPECT_EQ(play("tap btn_open"), "");
        EXPECT_EQ(play("expect text TipPanel " + std::string(why)), "");
        driver.wait(1);
        if (driver.shown("RedEnvOpenShow")) tap("RedEnvOpenShow/btn_close");
    }
}

TEST_F(Envelopes, AShareIsBookedOnceWhateverBecomesOfItsAnswer) {
    using What = ServerScript::Action;
    struct {
        const char* what;
        ServerScript script;
        bool closes;
    } cases[] = {{"late, after the chat was closed", {What::delay, {}, 5, 1}, true},
                 {"never", {What::delay, {}, 200, 1}, false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        const std::string id = one.what;
        give(id);
        Node* chat = openChat(Group::Server);
        const double before = PD::user.diamond;
        house.script("chat_extract", one.script);
        for (int taps = 0; taps < 2; ++taps) openRedEnvelope(chat, Group::Server, kAll, envelope(id));
        if (one.closes) chat->remove();
        driver.wait(150);
        EXPECT_GT(PD::user.diamond, before);
        expectTheSameAtTheServer();
    }
}

TEST_F(Envelopes, AnAnswerForAnEarlierLoginIsNotTheNewOnes) {
    give("a");
    Node* chat = openChat(Group::Server);
    house.script("chat_extract", {ServerScript::Action::delay, {}, 3, 1});
    openRedEnvelope(chat, Group::Server, kAll, envelope("a"));
    logInAs("another");
    PD::setDiamond(7);
    driver.wait(5);
    EXPECT_EQ(PD::user.diamond, 7);
    EXPECT_EQ(ChatHistory::checkRedEnvelopeState("a"), State::open);
}

TEST_F(Envelopes, TheServerTellsEachHourWhichAreStillOpen) {
    HallPanel::current()->pops.canDoPopLogic = false;  // it asks, too, as soon as there is one
    logInAs(PD::user.accid);
    house.script(  // the hall may ask first
        "chat_red_envelopes_status",
        {.body = ok({{"list", Json::list({{{"itemId", "a"}, {"state", 0}}, {{"itemId", "b"}, {"state", 2}}})}})});
    for (const char* id : {"a", "b", "c"}) give(id);
    for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
    driver.wait(1);
    EXPECT_EQ(sent()["link chat_red_envelopes_status"], 1);
    EXPECT_THAT((std::vector{envelope("a").over, envelope("b").over, envelope("c").over}),
                ElementsAre(State::open, State::allTaken, State::expired));
    EXPECT_EQ(waiting(), 1);

    // An hour later it tells again, of so many at once; the others are neither over nor forgotten.
    for (int i = 0; i < 210; ++i)
        ChatHistory::updateChatTargetData(
            Group::Server, kAll,
            {.msgType = ChatHistory::chatMsgType::RedEnvelope, .redEnvelopeId = "old" + std::to_string(i)});
    give("late");
    for (int state : {State::open, State::expired}) {
        Clock::advance(3600);
        for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
        driver.wait(5);
        EXPECT_EQ(sent()["link chat_red_envelopes_status"], 1);
        EXPECT_EQ(envelope("old0").over, State::expired);
        EXPECT_EQ(envelope("late").over, state);
    }
    EXPECT_EQ(envelope("a").over, State::open);

    // When the lid opens after a night, the line is still down: that doesn't cost another hour.
    house.script("chat_red_envelopes_status", {ServerScript::Action::fail, {}, 0, 1});
    for (int later : {3600, 10}) {
        Clock::advance(later);
        for (int i = 0; i < 2; ++i) ChatHistory::checkServerRedEnveloperState();
        driver.wait(1);
        EXPECT_EQ(sent()["link chat_red_envelopes_status"], 1);
    }
}

// A friend's envelope waits at the server until the player's game has it.
TEST_F(Envelopes, AFriendsArrivesThoughThePlayerWasAway) {
    const std::string sender = Resident{8}.accid();
    drop(Channel::chat);
    give("mine", PD::user.accid);
    ASSERT_TRUE(driver.waitUntil([&] { return ChatHistory::getNewRedEnvelopeCount(Group::Private, sender) == 1; }, 20));
    EXPECT_EQ(talk(Group::Private, sender).back().tip, "给mine");
    while (const ChatEntry* other = ChatHistory::nextRedEnvelope(Group::Server, kAll))
        ChatHistory::removeNewRedEnvelope(Group::Server, kAll, other->redEnvelopeId);
    for (const char* name : {"chatBtn", "scroll_leftBg/cell_0"}) tap(name);  // the hall's button leads to the friends
    EXPECT_EQ(driver.text("RedEnvelopeWidget/state"), "领取红包");
    tap("ChatPanel/btn_close");
    driver.wait(1);
    house.sent();
    ChatHistory::reqNeedCheckRedEnvelopeConfirmList();
    driver.wait(1);
    EXPECT_EQ(sent()["link chat_rece"], 0);  // nothing is left to confirm
    ChatHistory::removeChatTarget(Group::Private, sender);
    EXPECT_EQ(ChatHistory::getNewRedEnvelopeCount(Group::Private), 0);

    house.runOnServer([](LocalServer& server) {  // whoever learns its number
        EXPECT_NE(link(server, "chat_extract", {{"orderId", "mine"}}, identity("100002"))["code"], 0);
    });

    for (bool blocked : {false, true}) {  // who is blocked gets through no more than by words
        SCOPED_TRACE(blocked);
        if (blocked) ChatHistory::addToBlackList(sender);
        drop(Channel::chat);
        give(blocked ? "third" : "second", PD::user.accid);
        driver.wait(20);
        EXPECT_EQ(ChatHistory::getNewRedEnvelopeCount(Group::Private), 1);
    }
}

TEST_F(Envelopes, TheQuizEndsWithTheRightAnswerOnly) {
    EXPECT_EQ(play("open ValidationRedBagPanel"), "");
    driver.wait(0.5);
    for (int tries = 0; driver.shown("ValidationRedBagPanel") && tries < 5; ++tries) {
        const int sum =
            std::stoi(driver.text("ValidationRedBagPanel/one")) + std::stoi(driver.text("ValidationRedBagPanel/other"));
        for (int i = 1; i <= 4; ++i) {
            const std::string choice = "ValidationRedBagPanel/choice_" + std::to_string(i);
            const bool right = std::stoi(driver.text(choice)) == sum;
            if (right != (tries >= 3)) continue;  // wrong at first
            tap(choice);
            EXPECT_EQ(driver.shown("ValidationRedBagPanel"), !right);
            EXPECT_EQ(play(right ? "expect text TipPanel 答对啦" : "expect text TipPanel 再算算，换一题试试"), "");
            break;
        }
    }
    EXPECT_FALSE(driver.shown("ValidationRedBagPanel"));
}

// --- A broadcast costs a bugle, and who has none buys one

class Bugles : public Envelopes {
protected:
    void begin(double diamonds) {
        change([&](Json& account) {
            account.ensure("bag").set("45011", 0);
            account.ensure("wallet").set("diamonds", int64_t(diamonds));
        });
        PD::setBugle(0);
        PD::setDiamond(diamonds);
        openChat(Group::Notice);
        tap("broadcastBtn");
        EXPECT_EQ(play("type TextField_mes 大家好"), "");
        tap("SendBroadcast/sendBtn");
    }
    static int64_t broadcasts() { return std::ranges::count(talk(Group::Notice), PD::user.accid, &ChatEntry::id); }
};

TEST_F(Bugles, ThePurchaseIsBookedOnceAndNothingIsSentUnpaid) {
    struct {
        const char* what;
        double diamonds;
        ServerScript script;
        bool closes;
        int spent, sent;  // diamonds, broadcasts
    } cases[] = {{"paid", 100, {}, false, 20, 1},
                 {"refused", 100, {.body = refused(1, "该道具暂不出售"), .times = 1}, false, 0, 0},
                 {"late, after the window was closed", 100, {ServerScript::Action::delay, {}, 3, 1}, true, 20, 0},
                 {"too little money", 19, {}, false, 0, 0}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        begin(one.diamonds);
        const int64_t before = broadcasts();
        if (one.script.times > 0) house.script("buy_prop", one.script);
        EXPECT_EQ(driver.text("BugleNoEnouth/Text_num"), "20");
        EXPECT_EQ(play("tap BugleNoEnouth/sureBtn"), "");
        driver.tap("BugleNoEnouth/sureBtn");
        if (one.closes) MainScene::root()->child("ChatPanel")->remove();
        driver.wait(5);
        EXPECT_EQ(PD::user.diamond, one.diamonds - one.spent);
        EXPECT_EQ(broadcasts() - before, one.sent);
        expectTheSameAtTheServer();
        house.clearScripts();
        Node* shop = MainScene::root()->find("ShopPanel");
        EXPECT_EQ(shop != nullptr, one.diamonds < 20);
        if (shop) shop->remove();
    }
}

// --- A gift to the friend whom the player talks with

TEST_F(Envelopes, AGiftInTheChatIsPaidOnce) {
    const std::string to = Resident{9}.accid();
    const Json gift{{"id", 40003}, {"num", 2}, {"costType", 1}, {"pram", 10}, {"isInChat", true}};
    struct {
        const char* what;
        int diamonds;
        ServerScript script;
        bool closes;
        int spent;
    } cases[] = {{"paid", 100, {}, false, 20},
                 {"refused", 100, {.body = refused(1, "现在不能送"), .times = 1}, false, 0},
                 {"late, after the chat was closed", 100, {ServerScript::Action::delay, {}, 3, 1}, true, 20},
                 {"the answer is lost", 100, {ServerScript::Action::delay, {}, 200, 1}, false, 20},
                 {"too little money", 19, {}, false, 0}};
    ChatHistory::updatePrivateChatList(to);
    ChatHistory::setPrivateCurChatId(to);
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        change([&](Json& account) { account.ensure("wallet").set("diamonds", one.diamonds); });
        PD::setDiamond(one.diamonds);
        Node* chat = openChat(Group::Private);
        if (one.script.times > 0) house.script("sendGift", one.script);
        Events::dispatch(TM::UPDATE_SEND_GIFT, gift);
        if (one.closes) chat->remove();
        driver.wait(150);
        EXPECT_EQ(PD::user.diamond, one.diamonds - one.spent);
        expectTheSameAtTheServer();
        house.clearScripts();
    }
}

// --- The broadcasts

// Who reads further down keeps what is in view, and a tip leads to the new one.
TEST_F(Envelopes, ANewBroadcastMovesNothingForWhoReadsFurtherDown) {
    auto shout = [&](const std::string& who, const std::string& text) {
        tellChat(Messages::GetChatMsg, {{"chatId", kBroadcastChannel},
                                        {"bizId", 1},
                                        {"msgId", "1001"},
                                        {"time", 1000 + int(talk(Group::Notice).size())},
                                        {"sendUser", {{"accid", who}, {"nickname", "玩家" + who}}},
                                        {"content", Json::list({text})}});
    };
    for (int i = 0; i < 12; ++i) shout("7", "第" + std::to_string(i) + "条");
    Node* chat = openChat(Group::Notice);
    TableView* list = nullptr;
    for (Node* one = chat->find("BroadcastPanel/bg"); !list && one && !one->children().empty();) {
        one = one->children()[0].get();
        list = dynamic_cast<TableView*>(one);
    }
    ASSERT_TRUE(list);
    auto told = [&] { return chat->find("newTip")->visible(); };
    shout("7", "在顶上");
    EXPECT_FALSE(told());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("在顶上"));

    list->setOffset({0, list->minOffset().y + 700});
    const std::string before = driver.text("BroadcastPanel/bg");
    shout("7", "新的");
    EXPECT_TRUE(told());
    EXPECT_EQ(driver.text("BroadcastPanel/bg"), before);
    tap("newTip");
    EXPECT_FALSE(told());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("新的"));

    list->setOffset({0, list->minOffset().y + 700});
    shout(PD::user.accid, "我的");
    EXPECT_FALSE(told());
    EXPECT_THAT(driver.text("ChatPanel"), HasSubstr("我的"));
}

// --- Company

TEST_F(Envelopes, ResidentsAnswerOnEveryChannelAndThankForAShare) {
    change([](Json& account) { account.set("familyId", "1"); });
    tellChat(Messages::JoinChatChannel, {{"chatId", "group_1"}, {"accid", PD::user.accid}});
    for (int channel : {int(Group::Server), int(Group::Family)}) {
        const size_t before = talk(channel).size();
        ChatHistory::sendData(channel, kAll, {.msgType = 1001, .content = "晚安"});
        driver.wait(10);
        const auto answered = std::ranges::count_if(
            talk(channel).begin() + std::ptrdiff_t(before), talk(channel).end(), [](const ChatEntry& one) {
                return Resident::byId(one.id) && one.content.find("晚安") != std::string::npos;
            });
        EXPECT_GE(answered, 1) << channel;
    }

    const std::string friendId = Resident{9}.accid();
    house.runOnServer([&](LocalServer& server) {
        giveEnvelope(
            server,
            {.id = "ours", .sender = PD::user.accid, .diamonds = 60, .channel = kFriendsChannel, .to = friendId});
        giveEnvelope(server, {.id = "all", .sender = PD::user.accid, .diamonds = 60, .channel = kServerChannel});
    });
    driver.wait(30);
    EXPECT_TRUE(std::ranges::any_of(talk(Group::Server),
                                    [](const ChatEntry& one) { return one.content == "你的红包被抢光啦！"; }));
    EXPECT_EQ(talk(Group::Private, friendId).back().id, friendId);
    house.runOnServer(
        [&](LocalServer& server) { EXPECT_EQ(server.sharedRecord("envelope ours")["taken"].size(), 1u); });
}

// --- What is left of a bought one

struct BoughtEnvelopes : AskedServer {
    static constexpr int64_t kMoment = 1000, kHeld = 60;  // diamonds in each
    BoughtEnvelopes() {                                   // residents never come to take a share
        server.options().later = [](double, const std::function<void()>&) {};
    }
    void buy(const std::string& id, const std::string& to = {}) {
        const Json wanted{
            {"chatId", to.empty() ? kServerChannel : kFriendsChannel}, {"bagSplitNum", 3}, {"recAccid", to}};
        EXPECT_EQ(ask("pay", {{"productId", 1501}, {"orderId", id}, {"expandData", wanted}})["code"], 0) << id;
    }
    int64_t take(const std::string& id, const std::string& who = "100002") {
        return ask("chat_extract", {{"orderId", id}}, who)["data"]["diamonds"].integer();
    }
    // Claims what came back. -1: in more than one letter.
    int64_t back() {
        int64_t diamonds = 0;
        const Json list = ask("mail_index")["data"]["list"];
        for (const Json& mail : list) {
            if (mail["title"] != "红包退回" || mail["view_status"] == 2) continue;
            if (diamonds) return -1;
            diamonds = ask("mail_receive_rewards", {{"mail_Key", mail["key"]}})["data"]["diamonds"].integer();
        }
        return diamonds;
    }
};

TEST_F(BoughtEnvelopes, BringBackOnceWhatNobodyTook) {
    ask("userInfo", {}, "100002");
    buy("shared");
    buy("for a friend", "100002");
    buy("of an older server");
    server.shared("envelope of an older server").erase("bought");
    EXPECT_EQ(ask("vvip_red_package", {{"splitNum", 5}})["code"], 0);  // has cost nothing
    const int64_t taken = take("shared");
    EXPECT_GT(taken, 0);
    now += kDay;
    EXPECT_EQ(back(), 0);
    now += kMoment;
    EXPECT_EQ(take("for a friend"), 0);
    const int64_t before = wallet("diamonds");
    EXPECT_EQ(back(), 2 * kHeld - taken);
    EXPECT_EQ(back(), 0);
    EXPECT_EQ(wallet("diamonds"), before + 2 * kHeld - taken);
    EXPECT_TRUE(account()["envelopesSent"].empty());

    now -= kDay;  // a clock that is set back opens none again
    for (const char* id : {"shared", "for a friend"}) EXPECT_EQ(take(id), 0) << id;
    now += 2 * kDay;
    EXPECT_EQ(back(), 0);
}

TEST_F(BoughtEnvelopes, OfAnOlderServerComeBackToo) {
    ask("userInfo", {}, "100002");
    buy("gift", "100002");
    const Json entry = account()["envelopesSent"][0];
    account().erase("envelopesSent");
    account("100002").erase("envelopesGot");
    server.shared("envelopes").ensure("list").push(Json(entry).set("to", "100002"));  // it kept one for all
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("chat_package_list", {}, "100002")["data"]["list"].size(), 1u);
    now += kDay + kMoment;
    EXPECT_EQ(back(), kHeld);
}

TEST_F(BoughtEnvelopes, OneForAFriendWaitsForThatFriendAlone) {
    ask("userInfo", {}, "100002");
    buy("gift", "100002");
    const auto waiting = [this](const char* who) { return ask("chat_package_list", {}, who)["data"]["list"]; };
    EXPECT_EQ(waiting("100003").size(), 0u);
    ASSERT_EQ(waiting("100002").size(), 1u);
    EXPECT_EQ(waiting("100002")[0]["content"][1], "gift");
    EXPECT_EQ(take("gift", "100003"), 0);
    ask("chat_rece", {{"orderId", "gift"}}, "100003");  // not theirs to say
    EXPECT_EQ(waiting("100002").size(), 1u);
    ask("chat_rece", {{"orderId", "gift"}}, "100002");
    EXPECT_EQ(waiting("100002").size(), 0u);
    EXPECT_EQ(take("gift"), kHeld);  // whole, however many shares were asked for
}

TEST_F(BoughtEnvelopes, AndThoseOfResidentsAreSharedOutWhole) {
    giveEnvelope(server, "2000008");
    int64_t all = 0;
    for (int player = 1; player <= 8; ++player) {
        const int64_t share = take("red1", "10000" + std::to_string(player));
        EXPECT_GT(share, 0) << player;
        all += share;
    }
    EXPECT_EQ(all, 16);
    EXPECT_EQ(take("red1", "100009"), 0);
    const Json shares = ask("chat_extract", {{"orderId", "red1"}})["data"]["userList"];
    int64_t most = 0, lucky = 0;
    for (const Json& one : shares) {
        most = std::max(most, one["diamonds"].integer());
        if (one["isMaximal"].flag()) lucky += one["diamonds"].integer();
    }
    EXPECT_EQ(lucky, most) << shares.dump();
}

TEST_F(BoughtEnvelopes, EndInTheirTurnThoughTheClockWasAhead) {
    now += 2 * kDay;
    buy("ahead");
    now -= 2 * kDay;
    buy("today");
    now += kDay + kMoment;
    buy("tomorrow");  // the next one finds that it is over
    EXPECT_EQ(back(), kHeld);
    const int64_t taken = take("ahead");
    EXPECT_GT(taken, 0);
    now += kDay + kMoment;
    EXPECT_EQ(back(), kHeld);
    now += kDay;
    EXPECT_EQ(back(), kHeld - taken);
}
}  // namespace
