// What somebody can do who writes to the server without the game.
#include <gmock/gmock.h>

#include "native/Messages.h"
#include "server/Names.h"
#include "server/Players.h"
#include "tests/asked_server.h"
#include "tests/visitor.h"

namespace {
using testing::HasSubstr;
using testing::Not;

// Sends hand-made messages and requests to one server and checks that its own records decide about
// names, teams, chat, payments and results, whatever the sender claims. A Line logs in on the game
// or chat channel and gathers in heard what the server sends it; ask makes requests, and account
// shows or prepares what is stored. Tests add to now to get past limits that depend on time, so
// the order of sending and waiting matters.
struct Strangers : AskedServer {
    struct Line : Visitor {
        Line(LocalServer& server, Channel channel, const std::string& accid) : Visitor(server, channel) {
            logIn(accid, accid, channel == Channel::chat ? Messages::LoginInChat : Messages::LoginIn);
            // What the login itself brings is dropped, so that counts and heard.back() concern
            // what the test does. Whoever wants to see what waited for a login needs a plain
            // Visitor.
            heard.clear();
        }
        // Joins the bodies of one kind of message, so a test can look for a text without knowing
        // which of them carries it.
        std::string all(int message) const {
            std::string text;
            for (const auto& [id, body] : heard)
                if (id == message) text += body.dump();
            return text;
        }
        size_t count(int message) const {
            return size_t(std::ranges::count(heard, message, [](const auto& one) { return one.first; }));
        }
        void say(const std::string& channel, const Json& content, const std::string& to = {}) {
            send(Messages::SendChatMsg,
                 {{"chatId", channel}, {"msgId", "1001"}, {"content", content}, {"receiveUser", {{"accid", to}}}});
        }
    };
};
}  // namespace

TEST_F(Strangers, ANameIsShortAndCanBeSeenWhereverItComesFrom) {
    struct Case {
        std::string given, name;
    };
    const std::string far(900'000, 'x');
    // The limit is one of width: six Chinese characters or twelve Latin letters. Wide spaces at
    // the ends go like plain ones, and a name of nothing visible becomes empty. Of a broken
    // sequence only the bad bytes go: \xe5 is dropped, but the bracket after it stays.
    for (const Case& c : std::initializer_list<Case>{{"小明", "小明"},
                                                     {" 小 明　", "小 明"},
                                                     {"　　", ""},
                                                     {"\u200b\u2060", ""},
                                                     {"a\nb\x7f", "ab"},
                                                     {"<b>&", "＜b＞＆"},
                                                     {"一二三四五六七", "一二三四五六"},
                                                     {"abcdefghijklmn", "abcdefghijkl"},
                                                     {"\xe5\x28坏\xff", "(坏"},
                                                     {far, far.substr(0, 12)}})
        EXPECT_EQ(sanitizeName(c.given), c.name) << c.given.substr(0, 20);

    Line game(server, Channel::game, "100001");
    const std::string before = account()["user"]["nickname"].text(), longName(5000, 'x');
    // An empty name must change nothing by either way, the message or the request; the request
    // also has to answer with an error.
    game.send(Messages::ChangeUserParams, {{"nickname", "　　"}});
    EXPECT_NE(ask("modifyUserInfo", {{"nickname", "　　"}})["code"], 0);
    EXPECT_EQ(account()["user"]["nickname"], before);
    game.send(Messages::ChangeUserParams, {{"nickname", longName}});
    EXPECT_EQ(account()["user"]["nickname"].text().size(), 12u);
    EXPECT_EQ(
        ask("modifyUserInfo", {{"nickname", longName + "y"}, {"newProvince", longName}, {"newCity", longName}})["code"],
        0);
    // Name, province and city came with 5000 letters or more, so this bound holds only if the
    // other two are cut as well.
    EXPECT_LT(account()["user"].dump().size(), 1000u);
    account()["wallet"];
    account().ensure("wallet").set("diamonds", 10'000);
    // A family's name goes through the same replacement of angle brackets as a player's.
    game.send(Messages::FAMILY_CREATE, {{"familyName", "<font>"}, {"styles", Json::object()}});
    EXPECT_EQ(server.sharedRecord("family " + account()["familyId"].text())["name"], "＜font＞");
}

TEST_F(Strangers, NobodyInvitesInAnothersName) {
    Line guest(server, Channel::game, "guest"), thief(server, Channel::game, "thief"),
        first(server, Channel::game, "first");
    const Json another{{"accid", "100001"}, {"nickname", std::string(2000, 'x')}};
    first.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});  // waits for an answer of its own
    guest.heard.clear();
    // The sender puts somebody else into invitationUser; what the guest reads must come from the
    // account that is logged in on this line.
    thief.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}, {"invitationUser", another}});
    ASSERT_EQ(guest.count(Messages::BeInvitation), 1u);
    const Json invitation = guest.heard.back().second;
    EXPECT_EQ(invitation["invitationUser"]["accid"], "thief");
    EXPECT_EQ(invitation["invitationUser"]["nickname"], account("thief")["user"]["nickname"]);
    // The answer lies about its sender too. Two invitations are open by now, and teamId decides
    // which is meant: the thief's team hears of the guest, and first hears nothing.
    guest.send(
        Messages::InvitedOperation,
        {{"isAgree", true}, {"teamId", invitation["teamId"]}, {"gameModel", "rank"}, {"beInvitiedUser", another}});
    EXPECT_THAT(thief.all(Messages::JoinTeam), HasSubstr("\"accid\":\"guest\""));
    EXPECT_EQ(first.count(Messages::JoinTeam) + first.count(Messages::InvitedOperation), 0u);
}

TEST_F(Strangers, WhoHasBeenInATeamTheLongestLeadsIt) {
    Line head(server, Channel::game, "head"), first(server, Channel::game, "first"),
        second(server, Channel::game, "second");
    for (Line* guest : {&first, &second}) {
        // The pause sets the times of joining apart: first comes at 20 seconds and second at 40,
        // so first is next in line when head leaves.
        now += 20'000;
        head.send(Messages::Invitation, {{"accid", guest == &first ? "first" : "second"}, {"gameModel", "rank"}});
        ASSERT_EQ(guest->count(Messages::BeInvitation), 1u);
        const Json team = guest->heard.back().second["teamId"];
        guest->send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", "rank"}});
    }
    second.send(Messages::Kickout, {{"accid", "head"}});  // who doesn't lead sends nobody away
    EXPECT_THAT(second.all(Messages::Kickout), HasSubstr("false"));
    EXPECT_EQ(head.count(Messages::Kickout), 0u);
    head.send(Messages::LeaveTeam);
    EXPECT_THAT(second.all(Messages::LeaveTeam), HasSubstr("\"ownerId\":\"first\""));
}

TEST_F(Strangers, WhoHasGoneElsewhereWaitsForNobody) {
    constexpr int kBusy = 25, kAskedJustNow = 30;
    Line host(server, Channel::game, "host"), guest(server, Channel::game, "guest"),
        other(server, Channel::game, "other");
    // Reads the last message heard, so it must be called before anything else reaches that line
    // after the invitation.
    const auto teamIn = [](const Line& asked) { return asked.heard.back().second["teamId"]; };
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    // Asking the same guest again at once is refused to the host, and the guest hears of one
    // invitation, not two.
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    EXPECT_EQ(host.heard.back().second["code"], kAskedJustNow);
    ASSERT_EQ(guest.count(Messages::BeInvitation), 1u);
    other.send(Messages::Invitation, {{"accid", "host"}, {"gameModel", "rank"}});
    // The host accepts other's invitation while its own to the guest is still open. The guest's
    // yes then finds the host taken and gets kBusy, and other sees one player join, the host.
    host.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", teamIn(host)}, {"gameModel", "rank"}});
    guest.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", teamIn(guest)}, {"gameModel", "rank"}});
    EXPECT_EQ(guest.heard.back().second["code"], kBusy);
    EXPECT_EQ(other.count(Messages::JoinTeam), 1u);
}

TEST_F(Strangers, NobodyJoinsAHostWhoHasBegunToPlay) {
    Line host(server, Channel::game, "host"), guest(server, Channel::game, "guest");
    host.send(Messages::Invitation, {{"accid", "guest"}, {"gameModel", "rank"}});
    const Json team = guest.heard.back().second["teamId"];
    // The match begins between invitation and answer, so the team that was open when the guest was
    // asked has to be checked again at the yes.
    host.send(Messages::BattleStartSingle);
    guest.send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", "rank"}});
    EXPECT_EQ(guest.heard.back().second["info"], "对方已经开局了，等打完再一起玩吧");
    EXPECT_EQ(host.count(Messages::JoinTeam), 0u);
}

// More are asked than there are seats: who says yes too late reads so, and so does who asks when all are taken.
TEST_F(Strangers, ATeamTakesNoMoreThanItSeats) {
    constexpr int kFull = 28;
    // The head takes a seat too, so as many guests as seats is one too many: of five asked for
    // "rank", four join and the fifth is late.
    for (const auto& [model, seats] : {std::pair{std::string("rank"), 5}, {std::string("devour"), 8}}) {
        SCOPED_TRACE(model);
        Line head(server, Channel::game, "head " + model);
        std::vector<std::unique_ptr<Line>> guests;
        for (int i = 1; i <= seats; ++i) {
            const std::string accid = model + std::to_string(i);
            guests.push_back(std::make_unique<Line>(server, Channel::game, accid));
            account(accid).set("locks", Json::object());
            head.send(Messages::Invitation, {{"accid", accid}, {"gameModel", model}});
            ASSERT_EQ(guests.back()->count(Messages::BeInvitation), 1u);
        }
        for (const auto& guest : guests) {
            const Json team = guest->heard.back().second["teamId"];
            // Forgets the invitation, so that what is counted below is the reply to this yes.
            guest->heard.clear();
            guest->send(Messages::InvitedOperation, {{"isAgree", true}, {"teamId", team}, {"gameModel", model}});
            const bool late = guest == guests.back();
            EXPECT_EQ(guest->count(Messages::InvitedOperation), size_t(!late));
            if (late) {
                EXPECT_EQ(guest->heard.back().second["code"], kFull);
            }
        }
        EXPECT_EQ(head.count(Messages::JoinTeam), size_t(seats - 1));
        // Without the wait, the last guest, who was asked a moment ago, could bring the code for
        // asking too soon instead of kFull.
        now += 20'000;
        head.send(Messages::Invitation, {{"accid", model + std::to_string(seats)}, {"gameModel", model}});
        EXPECT_EQ(head.heard.back().second["code"], kFull);
    }
}

TEST_F(Strangers, WhoTalksWithoutEndIsNotHeard) {
    Line player(server, Channel::chat, "player"), loud(server, Channel::chat, "loud"),
        game(server, Channel::game, "loud"), there(server, Channel::game, "player");
    // One text that is too long, one list with too many parts, and one to the whole area without a
    // bugle: the player must hear none of the three.
    loud.say("server_1_1", Json::list({std::string(5000, 'x')}));
    loud.say("server_1_1", Json(std::vector<std::string>(500, "xxxxx")));
    loud.say("area_1", Json::list({"没有喇叭"}));
    EXPECT_EQ(player.count(Messages::GetChatMsg), 0u);
    // The clock stands still here, so the hundred texts fall into one moment and fewer than six
    // may get through. Ten seconds later the same sender is heard again.
    for (int i = 0; i < 100; ++i) loud.say("server_1_1", Json::list({"刷屏"}));
    EXPECT_LT(player.count(Messages::GetChatMsg), 6u);
    now += 10'000;
    loud.say("server_1_1", Json::list({"好好说话"}));
    EXPECT_THAT(player.all(Messages::GetChatMsg), HasSubstr("好好说话"));

    // A used bugle is good for one text to everybody.
    account("loud").ensure("bag").set("45011", 1);
    EXPECT_EQ(ask("consume_prop", {{"propId", 45011}, {"propNum", 1}}, "loud")["code"], 0);
    for (const char* text : {"第一句", "第二句"}) loud.say("area_1", Json::list({text}));
    EXPECT_THAT(player.all(Messages::GetChatMsg), HasSubstr("第一句"));
    EXPECT_THAT(player.all(Messages::GetChatMsg), Not(HasSubstr("第二句")));

    // The size of a message and the number of them are limited apart. Letting this one through
    // would break the bound of 1000 bytes below, even if it were the only one.
    game.send(Messages::SendSysMsg, {{"type", 1}, {"msg", std::string(60'000, 'x')}});
    for (int i = 0; i < 100; ++i) game.send(Messages::SendSysMsg, {{"type", 1}, {"msg", "{}"}, {"more", "x"}});
    EXPECT_LT(there.count(Messages::SendSysMsg), 15u);
    EXPECT_GT(there.count(Messages::SendSysMsg), 0u);
    EXPECT_LT(there.all(Messages::SendSysMsg).size(), 1000u);
}

// Each gift of a combo writes its line to the friend.
TEST_F(Strangers, AComboOfGiftsTakesNoWordAndNoBugle) {
    Line giver(server, Channel::chat, "giver"), other(server, Channel::chat, "other");
    // Stands for one text to everybody that is already paid. Had the roses' lines used it up, the
    // greeting to area_1 would not arrive.
    account("giver").ensure("shouts").set("paid", 1);
    for (int i = 0; i < 14; ++i) giver.say("friend_0", Json::list({"送你1朵玫瑰"}), "other");
    giver.say("area_1", Json::list({"大家好"}));
    for (const char* word : {"喜欢", "吗", "明天", "见"}) giver.say("friend_0", Json::list({word}), "other");
    // 14 roses, 1 greeting and 4 words: the lines of gifts must not use up what a friend may write
    // in one go.
    EXPECT_EQ(other.count(Messages::GetChatMsg), 14u + 1 + 4);
    EXPECT_THAT(other.all(Messages::GetChatMsg), HasSubstr("大家好"));
}

// Whoever writes faster than that reads what did not go out: the game's field is empty by then.
TEST_F(Strangers, WhatIsNotHeardComesBack) {
    // Both belong to family 7, so what one writes to group_7 reaches the other.
    for (const char* accid : {"fast", "other"}) account(accid).set("familyId", "7");
    const struct {
        const char* channel;
        int heard;
    } cases[] = {{"friend_0", 60}, {"group_7", 10}, {"server_1_1", 4}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.channel);
        // Lets the limit of the round before run out, as the same two accounts write again.
        now += 10'000;
        Line fast(server, Channel::chat, "fast"), other(server, Channel::chat, "other");
        for (int i = 0; i < 70; ++i) fast.say(one.channel, Json::list({"第" + std::to_string(i) + "句"}), "other");
        const auto bySender = [](const auto& said) { return said.second["sendUser"]["accid"] == "fast"; };
        EXPECT_EQ(std::ranges::count_if(other.heard, bySender), one.heard);
        // A text that comes back carries bizMsg; the sender's copies of those that went out don't,
        // and are dropped here. For server_1_1 that leaves 70 - 4 = 66.
        std::erase_if(fast.heard, [](const auto& said) { return !said.second.has("bizMsg"); });
        EXPECT_EQ(fast.heard.size(), size_t(70 - one.heard));
        EXPECT_THAT(fast.all(Messages::GetChatMsg), HasSubstr("第69句"));
    }
}

TEST_F(Strangers, ABoughtEnvelopeHidesNoOther) {
    Line game(server, Channel::game, "100001");
    const auto buy = [&](const std::string& order, const std::string& accid) {
        return ask("pay",
                   {{"productId", 1501},
                    {"orderId", order},
                    {"expandData", {{"chatId", "server_1_1"}, {"bagSplitNum", 3}, {"bagCustomText", "好运"}}}},
                   accid)["code"]
            .integer();
    };
    EXPECT_EQ(buy("1766-1", "100001"), 0);
    EXPECT_EQ(buy("1766-1", "100001"), 0);  // the phone tells it again
    // An order that belongs to another account, numbers of another form and an empty one are
    // refused, and the envelope keeps its first sender.
    for (const char* taken : {"1766-1", "red7", "vip100001-5", ""}) EXPECT_NE(buy(taken, "thief"), 0) << taken;
    EXPECT_EQ(server.sharedRecord("envelope 1766-1")["sender"], "100001");
}

TEST_F(Strangers, WhatFriendsWriteWaitsForWhoIsAway) {
    Line writer(server, Channel::chat, "writer");
    ask("userInfo", {}, "away");
    for (const char* text : {"在吗", "等你"}) writer.say("friend_0", Json::list({text}), "away");
    EXPECT_EQ(writer.count(Messages::GetChatMsg), 2u);  // the own ones
    // The first visit brings both texts in the order they were written, the second none: what was
    // handed over doesn't wait any longer.
    for (int visit = 0; visit < 2; ++visit) {
        Visitor away(server, Channel::chat);
        away.logIn("away", "away", Messages::LoginInChat);
        std::vector<std::string> texts;
        std::set<int64_t> times;  // by which the game tells one from the other
        for (const auto& [id, body] : away.heard)
            if (id == Messages::GetChatMsg) {
                EXPECT_EQ(body["bizId"], 3);
                texts.push_back(body["content"][0].text());
                times.insert(body["time"].integer());
            }
        EXPECT_EQ(texts, visit ? std::vector<std::string>{} : (std::vector<std::string>{"在吗", "等你"}));
        // Both texts were written without the clock moving, and still need different times.
        EXPECT_EQ(times.size(), texts.size());
    }
}

// By its sender and second the game would take it for one of the roses' lines.
TEST_F(Strangers, AWordSoonAfterAComboIsNewToWhoHasReadThat) {
    Line writer(server, Channel::chat, "writer");
    ask("userInfo", {}, "away");
    std::set<int64_t> times;
    // The first round leaves 40 roses and a word, the second one word: 42 lines, each with a time
    // of its own. Their times must run ahead of the clock, which moves only five seconds a round,
    // and the second word has to come after them.
    for (int roses : {40, 0}) {
        for (int i = 0; i < roses; ++i) writer.say("friend_0", Json::list({"送你1朵玫瑰"}), "away");
        now += 5'000;
        writer.say("friend_0", Json::list({"明天见"}), "away");
        Visitor away(server, Channel::chat);
        away.logIn("away", "away", Messages::LoginInChat);
        for (const auto& [id, body] : away.heard)
            if (id == Messages::GetChatMsg) times.insert(body["time"].integer());
    }
    EXPECT_EQ(times.size(), 42u);
    // After a minute the clock has overtaken those times, and the next login clears chatAhead from
    // the account.
    now += 60'000;
    Visitor(server, Channel::chat).logIn("away", "away", Messages::LoginInChat);
    EXPECT_FALSE(account("away").has("chatAhead"));
}

TEST_F(Strangers, WhatIsPaidOnceIsPaidOnceHoweverItIsAskedFor) {
    account().ensure("locks").set("27", 1);
    const auto gains = [&](const std::string& link, const Json& params) {
        const int64_t before = wallet("diamonds");
        ask(link, params);
        return wallet("diamonds") - before;
    };
    EXPECT_GT(gains("guide_set_status", {{"moduleId", 27}, {"status", 4}}), 0);
    // Going back to 0 or through unknown states before 4 must not make the reward due again.
    for (int state : {0, 4, -1, 1, 4, 99, 4})
        EXPECT_EQ(gains("guide_set_status", {{"moduleId", 27}, {"status", state}}), 0);
    EXPECT_GT(gains("follow_reward", Json::object()), 0);
    // An order number, empty or new, doesn't turn the same reward into another one.
    for (const Json& more : {Json::object(), Json{{"order", ""}}, Json{{"order", "another"}}})
        EXPECT_EQ(gains("follow_reward", more), 0);
}

// A result needs a match that the server saw begin, and no more than its time allows.
TEST_F(Strangers, AResultCountsWhenItWasPlayed) {
    const auto best = [&](const char* board) { return scoreOf(server, "100001", board); };
    const Json endless{{"len", 90'000}, {"kill", 1}, {"rank", 1}}, survival{{"score", 90'000}, {"kill", 1}};
    const Json domination{{"isWin", 1}, {"len", 1}, {"kill", 1}};
    for (const auto& [link, result] :
         {std::pair{"settleWJ", endless}, {"settleSC", survival}, {"more_model_settle", domination}})
        EXPECT_NE(ask(link, result)["code"], 0) << link;
    EXPECT_EQ(account()["history"]["matches"].integer(), 0);

    // These matches did begin, but the clock doesn't move before the results, so 90,000 is more
    // than the time allows and the boards stay at 0.
    ask("fight_start");
    ask("settleWJ", endless);
    ask("survival_start");
    ask("settleSC", survival);
    ask("more_model_start", {{"model", "baping"}});
    ask("more_model_settle", domination);
    for (int gear : {0, 2}) {  // in a second; and a difficulty that isn't open yet
        const Json room = ask("big_fight_roomId", {{"aiNum", 5}})["data"]["roomId"];
        // Gear 0 is settled at once. Gear 2 gets 2 * 300'000 ms, ten minutes, so that it isn't
        // lack of time that keeps it off the board.
        now += gear * 300'000;
        ask("big_fight_settleInfo", {{"gear", gear}, {"score", 90}, {"gameTime", gear ? 250 : 1}, {"roomId", room}});
    }
    for (const char* board : {"endless", "survival", "baping", "melee0", "melee2"}) EXPECT_EQ(best(board), 0) << board;

    ask("fight_start");
    now += 20 * 60'000;
    ask("settleWJ", endless);
    EXPECT_EQ(best("endless"), 90'000);
    // A better result for the same match is answered as a repeat; another one would need another
    // fight_start.
    EXPECT_EQ(ask("settleWJ", {{"len", 90'001}, {"kill", 1}, {"rank", 1}})["repeated"], true);  // one match, one result
}

TEST_F(Strangers, GiftsOfNewAccountsMakeNobodyFirst) {
    const Json gift = ask("giftList")["data"]["list"][0]["id"];
    for (const char* giver : {"new", "old"}) {
        // The two givers differ only in matches played, 0 against 5, so that alone decides whether
        // the gift counts for the day.
        account(giver).set("veteran", false).ensure("history").set("matches", giver == std::string("old") ? 5 : 0);
        account(giver).ensure("wallet").set("diamonds", 1000).set("gold", 100'000);
        const int64_t before = scoreOf(server, "100001", "charm", Period::day),
                      all = scoreOf(server, "100001", "charm");
        ASSERT_EQ(ask("sendGift", {{"toAccid", "100001"}, {"propId", gift}, {"propNum", 1}}, giver)["code"], 0);
        // The charm of all time grows with either gift; the day's board takes the old account's
        // alone.
        EXPECT_GT(scoreOf(server, "100001", "charm"), all);
        EXPECT_EQ(scoreOf(server, "100001", "charm", Period::day) > before, giver == std::string("old")) << giver;
    }
}

// The farm's clock counts, not how often the game reports.
TEST_F(Strangers, TheFarmGrowsNoFasterForMoreReports) {
    const auto report = [&](int grade) {
        const std::string site = "[" + std::to_string(grade) + ",0,0,0,0,0,0,0,0,0,0,0]";
        return ask("upgrade", {{"site", site}, {"level", grade}})["code"] == 0;
    };
    ask("pig_getInfo");
    const int start = int(account()["farm"]["level"].integer());
    ASSERT_GT(start, 0);
    int level = start;
    // A report that is accepted adds one; after a refusal the same level is asked for again. So
    // 200 calls can't pass the limit by skipping levels.
    for (int call = 0; call < 200; ++call) level += report(level + 1);
    EXPECT_LE(level, start + 5);
    now += 60'000;
    for (int call = 0; call < 200; ++call) level += report(level + 1);
    // One minute allows a few levels more, not 200: from level 1 the farm would stand between 9
    // and 12 by now.
    EXPECT_GE(level, start + 8);
    EXPECT_LE(level, start + 11);
}
