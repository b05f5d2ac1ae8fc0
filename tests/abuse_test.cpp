// Tests that the server resists players who send it messages and links without the game: no false names, no spam, no
// rewards without a reason.
#include <gmock/gmock.h>

#include "native/Messages.h"
#include "server/Names.h"
#include "server/Players.h"
#include "tests/server_fixture.h"
#include "tests/test_client.h"

namespace {
using testing::HasSubstr;
using testing::Not;

// Connections and server calls share one fixture. The tests send messages through a `Client`, call
// links with `ask`, look into records with `account`, and move the server's clock by adding
// milliseconds to `now`. The clock stands still between these additions, so messages sent in a
// loop arrive at the same time for the limits.
struct Abuse : ServerFixture {
    struct Client : TestClient {
        // Uses the accid for both of the first two login arguments and picks the login message
        // that belongs to the channel. What the login brings is thrown away, so `count` and
        // `messages.back()` see just what arrives later. A test about the messages of a login
        // itself needs a plain `TestClient`.
        Client(LocalServer& server, Channel channel, const std::string& accid) : TestClient(server, channel) {
            logIn(accid, accid, channel == Channel::chat ? Messages::LoginInChat : Messages::LoginIn);
            messages.clear();
        }
        // Joins the bodies of all messages with this id, as JSON text without separators. The
        // result is empty if none has arrived, so a check that a text is missing also passes for a
        // client that got nothing. Pair such a check with a positive one.
        std::string textOf(int message) const {
            std::string text;
            for (const auto& [id, body] : messages)
                if (id == message) text += body.dump();
            return text;
        }
        // Compares the ids alone, because an entry in `messages` is a pair of id and body.
        size_t count(int message) const {
            return size_t(std::ranges::count(messages, message, [](const auto& entry) { return entry.first; }));
        }
        // `to` matters for the channel `friend_0`, where it names the receiver. The message id is
        // the same for each message, so the tests tell messages apart by their contents.
        void say(const std::string& channel, const Json& content, const std::string& to = {}) {
            send(Messages::SendChatMsg,
                 {{"chatId", channel}, {"msgId", "1001"}, {"content", content}, {"receiveUser", {{"accid", to}}}});
        }
    };
};
}  // namespace

// Names are checked twice: first the function alone, with texts at the edges of its rules, then
// the ways by which a name reaches an account or a family. A way that skipped `sanitizeName` would
// pass the first half and fail the second.
TEST_F(Abuse, LimitsAndCleansNames) {
    struct Case {
        std::string text, name;
    };
    const std::string longText(900'000, 'x');
    // A name has room for 12 columns, and a Chinese character takes two: of seven characters (14
    // columns) six remain, and of 14 letters 12. Outer spaces go, also the wide one, but the inner
    // one stays. Zero-width and control characters disappear. Angle brackets and `&` become wide
    // forms, so no tag is left. The byte e5 would start a character of three bytes, but "(" can't
    // continue it, so e5 alone is dropped and "(" is kept.
    for (const Case& c : std::initializer_list<Case>{{"小明", "小明"},
                                                     {" 小 明　", "小 明"},
                                                     {"　　", ""},
                                                     {"\u200b\u2060", ""},
                                                     {"a\nb\x7f", "ab"},
                                                     {"<b>&", "＜b＞＆"},
                                                     {"一二三四五六七", "一二三四五六"},
                                                     {"abcdefghijklmn", "abcdefghijkl"},
                                                     {"\xe5\x28坏\xff", "(坏"},
                                                     {longText, longText.substr(0, 12)}})
        EXPECT_EQ(sanitizeName(c.text), c.name) << c.text.substr(0, 20);

    Client game(server, Channel::game, "100001");
    const std::string before = account()["user"]["nickname"].text(), longName(5000, 'x');
    // A name of wide spaces has nothing left after trimming. It must leave the old name in place
    // instead of emptying it, both through the message and through the link. Just the link has a
    // reply code to check.
    game.send(Messages::ChangeUserParams, {{"nickname", "　　"}});
    EXPECT_NE(ask("modifyUserInfo", {{"nickname", "　　"}})["code"], 0);
    EXPECT_EQ(account()["user"]["nickname"], before);
    // A name that is too long is shortened, not refused. Each x is one byte and one column, so the
    // size in bytes is 12 here. It would be larger for Chinese names.
    game.send(Messages::ChangeUserParams, {{"nickname", longName}});
    EXPECT_EQ(account()["user"]["nickname"].text().size(), 12u);
    EXPECT_EQ(
        ask("modifyUserInfo", {{"nickname", longName + "y"}, {"newProvince", longName}, {"newCity", longName}})["code"],
        0);
    // The two places have 5000 characters each, so a size below 1000 for the whole user shows that
    // they were shortened as well, although the request succeeded.
    EXPECT_LT(account()["user"].dump().size(), 1000u);
    account().ensure("wallet").set("diamonds", 10'000);
    game.send(Messages::FAMILY_CREATE, {{"familyName", "<font>"}, {"styles", Json::object()}});
    // The family's record is shared between players and is found by the id that the founder's
    // account now has. Its name follows the same rule for angle brackets as a player's name.
    EXPECT_EQ(server.sharedRecord("family " + account()["familyId"].text())["name"], "＜font＞");
}

TEST_F(Abuse, RefusesInvitationsInAnothersName) {
    Client guest(server, Channel::game, "guest"), thief(server, Channel::game, "thief"),
        first(server, Channel::game, "first");
    // Both sides of an invitation can send a description of themselves. Here both send this one,
    // with the accid of a third player and a nickname of 2000 characters.
    const Json another{{"accid", "100001"}, {"nickname", std::string(2000, 'x')}};
    // This invitation waits for a reply of its own.
    first.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    // Removes the invitation from `first`, so that the count below is 1 for the thief's invitation
    // alone and `back()` is that one.
    guest.messages.clear();
    thief.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}, {"invitationUser", another}});
    // Stops the test if nothing has come, because `back()` on an empty vector is undefined.
    ASSERT_EQ(guest.count(Messages::BeInvitation), 1u);
    const Json invitation = guest.messages.back().second;
    // The server fills in the sender from the connection, and takes the nickname from the sender's
    // account. What the message claims has no effect.
    EXPECT_EQ(invitation["invitationUser"]["accid"], "thief");
    EXPECT_EQ(invitation["invitationUser"]["nickname"], account("thief")["user"]["nickname"]);
    // The guest answers with the false description too. The thief must still see the accid of the
    // connection that has answered.
    guest.send(
        Messages::InvitedOperation,
        {{"isAgree", true}, {"teamId", invitation["teamId"]}, {"gameModel", "rank"}, {"beInvitiedUser", another}});
    EXPECT_THAT(thief.textOf(Messages::JoinTeam), HasSubstr("\"accid\":\"guest\""));
    // The guest has two open invitations but answers the one with the thief's `teamId`. The other
    // host must hear neither of a new member nor of a refusal.
    EXPECT_EQ(first.count(Messages::JoinTeam) + first.count(Messages::InvitedOperation), 0u);
}

TEST_F(Abuse, MakesTheOldestMemberTheLeader) {
    Client leader(server, Channel::game, "head"), first(server, Channel::game, "first"),
        second(server, Channel::game, "second");
    // The guests join one after the other, with 20 seconds between them. So `first` has been in
    // the team longer than `second` when the leader leaves.
    for (Client* guest : {&first, &second}) {
        now += 20'000;
        leader.send(Messages::Invitation, {{"accid", guest == &first ? "first" : "second"}, {"gameModel", "rank"}});
        ASSERT_EQ(guest->count(Messages::BeInvitation), 1u);
        const Json team = guest->messages.back().second["teamId"];
        guest->send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", "rank"}});
    }
    second.send(Messages::Kickout, {{"accid", "head"}});  // only the leader can remove somebody
    // The refusal goes to the one who asked, and the leader hears nothing of the attempt.
    EXPECT_THAT(second.textOf(Messages::Kickout), HasSubstr("false"));
    EXPECT_EQ(leader.count(Messages::Kickout), 0u);
    leader.send(Messages::LeaveTeam);
    // The message to the remaining members names the new owner. It must be `first`, who joined
    // before `second`.
    EXPECT_THAT(second.textOf(Messages::LeaveTeam), HasSubstr("\"ownerId\":\"first\""));
}

TEST_F(Abuse, RefusesToJoinAfterTheHostHasLeft) {
    // Codes of the server's refusals: the first for a host who is no longer available, the second
    // for an invitation that repeats one to the same player too soon.
    constexpr int kBusy = 25, kInvitedJustNow = 30;
    Client host(server, Channel::game, "host"), guest(server, Channel::game, "guest"),
        other(server, Channel::game, "other");
    // Reads the team from the newest message, so it must be called while an invitation is the last
    // thing that this client has received.
    const auto teamIn = [](const Client& invited) { return invited.messages.back().second["teamId"]; };
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    // The clock hasn't moved since the first invitation, so this one is refused and the guest
    // still has just one.
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    EXPECT_EQ(host.messages.back().second["code"], kInvitedJustNow);
    ASSERT_EQ(guest.count(Messages::BeInvitation), 1u);
    // The host now accepts an invitation and becomes a member of another team. The guest still
    // holds the earlier invitation, whose team the host has left by this.
    other.send(Messages::Invitation, {{"accid", "host"}, {"gameModel", "rank"}});
    host.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", teamIn(host)}, {"gameModel", "rank"}});
    guest.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", teamIn(guest)}, {"gameModel", "rank"}});
    EXPECT_EQ(guest.messages.back().second["code"], kBusy);
    // One join reached the other player: that of the host. The guest's late answer must not slip
    // into this team through the host.
    EXPECT_EQ(other.count(Messages::JoinTeam), 1u);
}

TEST_F(Abuse, RefusesToJoinAHostWhoIsPlaying) {
    Client host(server, Channel::game, "host"), guest(server, Channel::game, "guest");
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    const Json team = guest.messages.back().second["teamId"];
    // The match begins between the invitation and the answer, so the server has to check the
    // host's state when the guest accepts, not when the invitation is sent.
    host.send(Messages::BattleStartSingle);
    guest.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", "rank"}});
    EXPECT_EQ(guest.messages.back().second["info"], "对方已经开局了，等打完再一起玩吧");
    // The guest gets the reason as text, while the host must not be disturbed during the match.
    EXPECT_EQ(host.count(Messages::JoinTeam), 0u);
}

// More players are invited than there are seats. The last one is refused, and so is a further invitation.
TEST_F(Abuse, LimitsTheSizeOfATeam) {
    constexpr int kFull = 28;
    // The seats include the leader. With 5 seats, five guests are invited: four can join, and the
    // fifth gets the code 28. The other model has 8 seats, so seven of its eight guests join.
    // Leader and guests have the model in their accids, so the second round starts with fresh
    // accounts.
    for (const auto& [model, seats] : {std::pair{std::string("rank"), 5}, {std::string("devour"), 8}}) {
        SCOPED_TRACE(model);
        Client leader(server, Channel::game, "head " + model);
        // The clients stay connected until the end of the round. Through pointers they keep their
        // addresses while the vector grows.
        std::vector<std::unique_ptr<Client>> guests;
        for (int i = 1; i <= seats; ++i) {
            const std::string accid = model + std::to_string(i);
            guests.push_back(std::make_unique<Client>(server, Channel::game, accid));
            account(accid).set("locks", Json::object());
            leader.send(Messages::Invitation, {{"accid", accid}, {"gameModel", model}});
            ASSERT_EQ(guests.back()->count(Messages::BeInvitation), 1u);
        }
        for (const auto& guest : guests) {
            const Json team = guest->messages.back().second["teamId"];
            guest->messages.clear();
            guest->send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", model}});
            const bool isLast = guest == guests.back();
            // A guest who joins gets a reply with the id of the request. The refused one gets a
            // different message instead, which carries the code.
            EXPECT_EQ(guest->count(Messages::InvitedOperation), size_t(!isLast));
            if (isLast) {
                EXPECT_EQ(guest->messages.back().second["code"], kFull);
            }
        }
        EXPECT_EQ(leader.count(Messages::JoinTeam), size_t(seats - 1));
        // The last guest was invited a moment ago. Without these 20 seconds, the invitation could
        // be refused for its repetition, and the check for a full team would prove nothing.
        now += 20'000;
        leader.send(Messages::Invitation, {{"accid", model + std::to_string(seats)}, {"gameModel", model}});
        EXPECT_EQ(leader.messages.back().second["code"], kFull);
    }
}

TEST_F(Abuse, LimitsChatMessages) {
    // Two accounts have two connections each, because chat and system messages travel on different
    // channels. One account sends, and the other shows what gets through.
    Client player(server, Channel::chat, "player"), spammer(server, Channel::chat, "loud"),
        game(server, Channel::game, "loud"), otherGame(server, Channel::game, "player");
    // One text of 5000 characters is too long, and so are 500 parts of 5 characters, 2500 in
    // total: the limit can't be avoided by splitting. The third message goes to everybody, but the
    // player has no bugle for it.
    spammer.say("server_1_1", Json::list({std::string(5000, 'x')}));
    spammer.say("server_1_1", Json(std::vector<std::string>(500, "xxxxx")));
    spammer.say("area_1", Json::list({"没有喇叭"}));
    EXPECT_EQ(player.count(Messages::GetChatMsg), 0u);
    for (int i = 0; i < 100; ++i) spammer.say("server_1_1", Json::list({"刷屏"}));
    // The bound leaves the exact limit open. A burst of 100 messages may bring at most five to the
    // other player.
    EXPECT_LT(player.count(Messages::GetChatMsg), 6u);
    // A limit wears off with time. After ten seconds the same player can talk again, even after so
    // many refused messages.
    now += 10'000;
    spammer.say("server_1_1", Json::list({"好好说话"}));
    EXPECT_THAT(player.textOf(Messages::GetChatMsg), HasSubstr("好好说话"));

    // A bugle allows one message to everybody.
    account("loud").ensure("bag").set("45011", 1);
    // The bugle has to be used up first. This gives the right to one message, so of the two texts
    // below just the first arrives.
    EXPECT_EQ(ask("consume_prop", {{"propId", 45011}, {"propNum", 1}}, "loud")["code"], 0);
    for (const char* text : {"第一句", "第二句"}) spammer.say("area_1", Json::list({text}));
    EXPECT_THAT(player.textOf(Messages::GetChatMsg), HasSubstr("第一句"));
    EXPECT_THAT(player.textOf(Messages::GetChatMsg), Not(HasSubstr("第二句")));

    // The text of 60,000 characters must be dropped. Fewer than 15 messages with a total below
    // 1000 bytes prove that it isn't among them, and the lower bound proves that short ones still
    // pass.
    game.send(Messages::SendSysMsg, {{"type", 1}, {"msg", std::string(60'000, 'x')}});
    for (int i = 0; i < 100; ++i) game.send(Messages::SendSysMsg, {{"type", 1}, {"msg", "{}"}, {"more", "x"}});
    EXPECT_LT(otherGame.count(Messages::SendSysMsg), 15u);
    EXPECT_GT(otherGame.count(Messages::SendSysMsg), 0u);
    EXPECT_LT(otherGame.textOf(Messages::SendSysMsg).size(), 1000u);
}

// Each gift of a combo sends a message to the friend. These don't count for the limits.
TEST_F(Abuse, DoesNotCountGiftMessagesForTheLimits) {
    Client giver(server, Channel::chat, "giver"), other(server, Channel::chat, "other");
    // Gives the right to one message to everybody directly, without a bugle from the bag.
    account("giver").ensure("shouts").set("paid", 1);
    for (int i = 0; i < 14; ++i) giver.say("friend_0", Json::list({"送你1朵玫瑰"}), "other");
    giver.say("area_1", Json::list({"大家好"}));
    for (const char* text : {"喜欢", "吗", "明天", "见"}) giver.say("friend_0", Json::list({text}), "other");
    // The clock stands still, so the 14 gifts, the message to everybody and the 4 ordinary ones
    // fall into the same moment. Counted together they would be 19 messages. Each one must arrive.
    EXPECT_EQ(other.count(Messages::GetChatMsg), 14u + 1 + 4);
    EXPECT_THAT(other.textOf(Messages::GetChatMsg), HasSubstr("大家好"));
}

// The server returns messages above the limit, because the game has already emptied its text field.
TEST_F(Abuse, ReturnsMessagesAboveTheLimit) {
    // The group channel reaches the members of a family, so both players need the same one.
    for (const char* accid : {"fast", "other"}) account(accid).set("familyId", "7");
    // Of 70 messages sent at once, the delivered ones and the returned ones must add up: 60 and 10
    // to a friend, 10 and 60 in the group, 4 and 66 on the server's channel.
    const struct {
        const char* channel;
        int delivered;
    } cases[] = {{"friend_0", 60}, {"group_7", 10}, {"server_1_1", 4}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.channel);
        // Lets the limits recover from the previous channel.
        now += 10'000;
        Client fast(server, Channel::chat, "fast"), other(server, Channel::chat, "other");
        for (int i = 0; i < 70; ++i) fast.say(testCase.channel, Json::list({"第" + std::to_string(i) + "句"}), "other");
        const auto bySender = [](const auto& message) { return message.second["sendUser"]["accid"] == "fast"; };
        EXPECT_EQ(std::ranges::count_if(other.messages, bySender), testCase.delivered);
        // The sender also receives copies of delivered messages. Returned ones differ from these
        // by the field `bizMsg`, so what remains after this line are the texts that the game can
        // put back.
        std::erase_if(fast.messages, [](const auto& message) { return !message.second.has("bizMsg"); });
        EXPECT_EQ(fast.messages.size(), size_t(70 - testCase.delivered));
        EXPECT_THAT(fast.textOf(Messages::GetChatMsg), HasSubstr("第69句"));
    }
}

TEST_F(Abuse, RefusesAnUsedOrderNumber) {
    Client game(server, Channel::game, "100001");
    // The order number becomes part of the key of the envelope's shared record. If a second player
    // could use the same number, the first player's envelope would be overwritten.
    const auto buy = [&](const std::string& order, const std::string& accid) {
        return ask("pay",
                   {{"productId", 1501},
                    {"orderId", order},
                    {"expandData", {{"chatId", "server_1_1"}, {"bagSplitNum", 3}, {"bagCustomText", "好运"}}}},
                   accid)["code"]
            .integer();
    };
    EXPECT_EQ(buy("1766-1", "100001"), 0);
    EXPECT_EQ(buy("1766-1", "100001"), 0);  // the phone reports the same payment again
    // The thief fails with the used number and also with an empty one and two of another form. The
    // check of the sender below shows that the attempts have left the envelope alone.
    for (const char* orderId : {"1766-1", "red7", "vip100001-5", ""}) EXPECT_NE(buy(orderId, "thief"), 0) << orderId;
    EXPECT_EQ(server.sharedRecord("envelope 1766-1")["sender"], "100001");
}

TEST_F(Abuse, KeepsMessagesForAFriendWhoIsOffline) {
    Client writer(server, Channel::chat, "writer");
    // Makes the account known to the server without connecting it to the chat.
    ask("userInfo", {}, "away");
    for (const char* text : {"在吗", "等你"}) writer.say("friend_0", Json::list({text}), "away");
    EXPECT_EQ(writer.count(Messages::GetChatMsg), 2u);  // the writer gets both back
    // The first login must bring both messages in the order in which they were written, and the
    // second none, because they have been delivered.
    for (int login = 0; login < 2; ++login) {
        TestClient away(server, Channel::chat);
        away.logIn("away", "away", Messages::LoginInChat);
        std::vector<std::string> texts;
        std::set<int64_t> times;  // the game distinguishes messages by their times
        for (const auto& [id, body] : away.messages)
            if (id == Messages::GetChatMsg) {
                EXPECT_EQ(body["bizId"], 3);
                texts.push_back(body["content"][0].text());
                times.insert(body["time"].integer());
            }
        EXPECT_EQ(texts, login ? std::vector<std::string>{} : (std::vector<std::string>{"在吗", "等你"}));
        // The set drops duplicates, so equal sizes mean that no two messages have the same time.
        EXPECT_EQ(times.size(), texts.size());
    }
}

// The game identifies a message by its sender and second. After many gift messages at once, a later message must not
// get the time of one of them.
TEST_F(Abuse, GivesEachMessageItsOwnTime) {
    Client writer(server, Channel::chat, "writer");
    ask("userInfo", {}, "away");
    std::set<int64_t> times;
    // The first round has 40 gifts and one message, the second just one message.
    for (int roses : {40, 0}) {
        for (int i = 0; i < roses; ++i) writer.say("friend_0", Json::list({"送你1朵玫瑰"}), "away");
        // The 40 gifts were sent in one moment but need different seconds. Five seconds later, the
        // plain clock would point into the middle of them, so the server has to continue after the
        // last time it gave out.
        now += 5'000;
        writer.say("friend_0", Json::list({"明天见"}), "away");
        TestClient away(server, Channel::chat);
        away.logIn("away", "away", Messages::LoginInChat);
        for (const auto& [id, body] : away.messages)
            if (id == Messages::GetChatMsg) times.insert(body["time"].integer());
    }
    // 40 + 1 + 1 messages with no time in common, counted over both logins.
    EXPECT_EQ(times.size(), 42u);
    // By now the clock has moved 70 seconds, more than the 42 messages needed. The next login must
    // remove the remembered lead from the account.
    now += 60'000;
    TestClient(server, Channel::chat).logIn("away", "away", Messages::LoginInChat);
    EXPECT_FALSE(account("away").has("chatAhead"));
}

TEST_F(Abuse, PaysAOneTimeRewardOnlyOnce) {
    account().ensure("locks").set("27", 1);
    // Measures a reward by the change of the wallet, so it doesn't depend on what the reply
    // claims.
    const auto gainOf = [&](const std::string& link, const Json& params) {
        const int64_t before = wallet("diamonds");
        ask(link, params);
        return wallet("diamonds") - before;
    };
    EXPECT_GT(gainOf("guide_set_status", {{"moduleId", 27}, {"status", 4}}), 0);
    // After the reward, the status is sent back to 0 and 1, and beyond its range, each time
    // followed by 4 again. None of this may make the reward new.
    for (int state : {0, 4, -1, 1, 4, 99, 4})
        EXPECT_EQ(gainOf("guide_set_status", {{"moduleId", 27}, {"status", state}}), 0);
    EXPECT_GT(gainOf("follow_reward", Json::object()), 0);
    // An order number, empty or not, doesn't make it a different reward.
    for (const Json& params : {Json::object(), Json{{"order", ""}}, Json{{"order", "another"}}})
        EXPECT_EQ(gainOf("follow_reward", params), 0);
}

// A result counts only for a match that the server has started, and only if its length is possible in that time.
TEST_F(Abuse, RefusesImpossibleResults) {
    const auto best = [&](const char* board) { return scoreOf(server, "100001", board); };
    const Json endless{{"len", 90'000}, {"kill", 1}, {"rank", 1}}, survival{{"score", 90'000}, {"kill", 1}};
    const Json domination{{"isWin", 1}, {"len", 1}, {"kill", 1}};
    // Nothing has been started yet, so each link must refuse its result, and the number of matches
    // stays 0.
    for (const auto& [link, result] :
         {std::pair{"settleWJ", endless}, {"settleSC", survival}, {"more_model_settle", domination}})
        EXPECT_NE(ask(link, result)["code"], 0) << link;
    EXPECT_EQ(account()["history"]["matches"].integer(), 0);

    // Now the matches have been started, but the clock doesn't move before their results. Their
    // replies aren't checked. What counts is that no board has a score afterwards.
    ask("fight_start");
    ask("settleWJ", endless);
    ask("survival_start");
    ask("settleSC", survival);
    ask("more_model_start", {{"model", "baping"}});
    ask("more_model_settle", domination);
    for (int gear : {0, 2}) {  // a result after one second, and one for a difficulty that is still locked
        const Json room = ask("big_fight_roomId", {{"aiNum", 5}})["data"]["roomId"];
        // The first round moves the clock by 0 and the second by 600,000 ms. In the second, 250
        // seconds of play fit easily into ten minutes, so the locked difficulty is the one thing
        // left to refuse.
        now += gear * 300'000;
        ask("big_fight_settleInfo", {{"gear", gear}, {"score", 90}, {"gameTime", gear ? 250 : 1}, {"roomId", room}});
    }
    for (const char* board : {"endless", "survival", "baping", "melee0", "melee2"}) EXPECT_EQ(best(board), 0) << board;

    ask("fight_start");
    // The same result that was worthless without any time is accepted after 20 minutes.
    now += 20 * 60'000;
    ask("settleWJ", endless);
    EXPECT_EQ(best("endless"), 90'000);
    // One match has only one result.
    EXPECT_EQ(ask("settleWJ", {{"len", 90'001}, {"kill", 1}, {"rank", 1}})["repeated"], true);
}

TEST_F(Abuse, IgnoresGiftsOfNewAccountsOnBoards) {
    const Json gift = ask("giftList")["data"]["list"][0]["id"];
    for (const char* giver : {"new", "old"}) {
        // The givers differ in one thing: the number of matches, 0 or 5. Both are marked as no
        // veterans, so that this number decides.
        account(giver).set("veteran", false).ensure("history").set("matches", giver == std::string("old") ? 5 : 0);
        account(giver).ensure("wallet").set("diamonds", 1000).set("gold", 100'000);
        const int64_t before = scoreOf(server, "100001", "charm", Period::day),
                      allTime = scoreOf(server, "100001", "charm");
        ASSERT_EQ(ask("sendGift", {{"toAccid", "100001"}, {"propId", gift}, {"propNum", 1}}, giver)["code"], 0);
        // The gift raises the total charm in both cases. The board of the day counts it just for
        // the giver who has played.
        EXPECT_GT(scoreOf(server, "100001", "charm"), allTime);
        EXPECT_EQ(scoreOf(server, "100001", "charm", Period::day) > before, giver == std::string("old")) << giver;
    }
}

// The farm's growth depends on the time, not on how often the game reports.
TEST_F(Abuse, LimitsTheGrowthOfTheFarm) {
    const auto report = [&](int grade) {
        // The site is a text with twelve numbers. The first follows the level that the report
        // claims, and the others stay 0.
        const std::string site = "[" + std::to_string(grade) + ",0,0,0,0,0,0,0,0,0,0,0]";
        return ask("upgrade", {{"site", site}, {"level", grade}})["code"] == 0;
    };
    ask("pig_getInfo");
    const int start = int(account()["farm"]["level"].integer());
    ASSERT_GT(start, 0);
    int level = start;
    // Adds 1 for an accepted report and 0 for a refused one, so after a refusal the same level is
    // tried again. With the clock standing still, 200 attempts may bring no more than 5 levels.
    for (int i = 0; i < 200; ++i) level += report(level + 1);
    EXPECT_LE(level, start + 5);
    now += 60'000;
    for (int i = 0; i < 200; ++i) level += report(level + 1);
    // One minute allows some growth again, but 200 more attempts don't speed it up. In total the
    // farm must have gained 8 to 11 levels, at least 3 of them in this second round.
    EXPECT_GE(level, start + 8);
    EXPECT_LE(level, start + 11);
}
