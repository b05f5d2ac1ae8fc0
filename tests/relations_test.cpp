// Tests relations: what the server stores for two players who begin or end one, and what the relations window shows.
#include <set>

#include "server/Economy.h"
#include "server/Residents.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/HallState.h"
#include "src/screens/socialContact/Texts.h"
#include "tests/logged_in.h"
#include "tests/test_client.h"

namespace {
// Checks relations at two levels. The Relations tests call the links of a server directly and
// control its clock; the RelationScreens tests tap through the game's window while its server runs
// behind it. In both, two players who follow each other can have a relation: one applies and pays
// with a token or money, the other answers, and gifts then raise the points that decide levels,
// rewards and places on the boards. A kind is an index into the table relations.kinds, and tokens
// are item numbers in the bag.
constexpr int kLock = 45031, kBracelet = 45032, kBestie = 1;
constexpr int64_t kEvening = 1'766'404'800'000;  // 20:00

// A server with two players and the residents. The time changes only when a test changes it.
struct Relations : testing::Test {
    // This field and tasks are used by the server's callbacks, so both stay declared before it.
    // They are then ready when it is constructed, and still exist when it is destroyed.
    int64_t now = kEvening;
    // Sorted by the time when each task is due. Tasks due at the same moment keep the order in
    // which they were added.
    std::multimap<int64_t, std::function<void()>> tasks;
    LocalServer server{
        {.nowMillis = [this] { return now; },
         .later = [this](double seconds, auto fn) { tasks.emplace(now + int64_t(seconds * 1000), std::move(fn)); }}};

    // A relation needs two players who follow each other, so both directions are set. The money
    // comes after that, because follow logs the players in first.
    Relations() {
        follow("anna", "ben");
        follow("ben", "anna");
        for (const char* accid : {"anna", "ben"})
            server.account(accid).ensure("wallet").set("gold", 10000).set("diamonds", 500);
    }
    // Moves the clock forward and runs the tasks that fall due on the way, including those that
    // other tasks add in the meantime.
    void advance(double seconds) {
        const int64_t end = now + int64_t(seconds * 1000);
        while (!tasks.empty() && tasks.begin()->first <= end) {
            // Takes the task out before running it, because the task may add new ones to the map.
            auto next = tasks.extract(tasks.begin());
            // Some tests change now directly and leave overdue tasks behind. Such a task runs at
            // the present time: if it was due at second 5 and the clock is at 8, it sees 8, so
            // time doesn't run backwards.
            now = std::max(now, next.key());
            next.mapped()();
        }
        now = end;
    }
    Json ask(const std::string& accid, const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity(accid));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // True only for code 0. A refusal returns false, so tests can expect either.
    bool succeeds(const std::string& accid, const std::string& link, Json params) {
        return ask(accid, link, std::move(params))["code"] == 0;
    }
    void follow(const std::string& accid, const std::string& other) {
        // Both players log in before one follows the other, so that the link finds two accounts.
        ask(accid, "userInfo");
        ask(other, "userInfo");
        succeeds(accid, "attentionTarget", {{"oid", other}});
    }
    bool apply(const std::string& from, const std::string& to, int kind) {
        // Opens the popup first, because the server accepts only a price that the player has been
        // shown. RefuseAPriceThatHasRisen sends the request without this step.
        ask(from, "establish_relation_popup");
        return succeeds(from, "apply_establish_relation", {{"friendType", kind}, {"otherAccid", to}});
    }
    // Type 1 accepts and type 2 declines. The first name is the player who answers, the second is
    // the one who has asked.
    bool answer(const std::string& accid, const std::string& to, int type) {
        return succeeds(accid, "handle_establish_apply", {{"otherAccid", to}, {"type", type}});
    }
    Json listOf(const std::string& accid, const char* link, Json params = Json::object()) {
        return ask(accid, link, std::move(params))["data"]["list"];
    }
    // Returns 0 if no page has the pair. Either side of a row may be anna, so both are compared.
    int64_t boardValue(const char* type) {  // the value of anna's pair
        for (int page = 1;; ++page) {
            // The board counts kinds from 1, so a kind is sent as its index plus one: kBestie is 2
            // here.
            const Json rows = ask("anna", "social_contact_rank",
                                  {{"page_num", page}, {"type", type}, {"relationship", kBestie + 1}})["data"]["rank"];
            if (rows.size() == 0) return 0;
            for (const Json& row : rows)
                if (row["info"][0]["accid"] == "anna" || row["info"][1]["accid"] == "anna")
                    return row["value"].integer();
        }
    }
    int64_t gold(const std::string& accid) { return server.account(accid)["wallet"]["gold"].integer(); }
    int64_t diamonds(const std::string& accid) { return server.account(accid)["wallet"]["diamonds"].integer(); }
};
}  // namespace

TEST_F(Relations, BeginAndEndWithTheConsentOfBoth) {
    // Read from the table, so the test still holds if the price is changed there.
    const int64_t price = Economy::at("relations.kinds")[kBestie]["gold"].integer();
    EXPECT_TRUE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), 10000 - price);
    const auto refusal = [this](const char* from, const char* to, int kind) {
        return ask(from, "apply_establish_relation", {{"friendType", kind}, {"otherAccid", to}})["message"].text();
    };
    EXPECT_EQ(refusal("anna", "ben", kBestie), "已经申请过啦，等等对方的回答");
    EXPECT_EQ(refusal("ben", "anna", 2), "对方也向你申请了，快去看看");
    // Neither refused request may cost anything: of 20000 gold, only the price of the first
    // request is gone.
    EXPECT_EQ(gold("anna") + gold("ben"), 20000 - price);
    EXPECT_EQ(listOf("anna", "can_engage_list")[0]["isApply"], 1);
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}})[0]["accid"], "anna");
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}})[0]["text"], "想和你成为闺蜜");
    EXPECT_EQ(ask("ben", "limited_activity_tips")["data"]["friendRelationApplyTips"], true);

    EXPECT_FALSE(answer("anna", "ben", 1));  // only the other player can answer
    EXPECT_FALSE(answer("ben", "anna", 3));  // neither yes nor no
    EXPECT_TRUE(answer("ben", "anna", 1));
    // The request is used up by the first answer, so a second one must fail.
    EXPECT_FALSE(answer("ben", "anna", 1));
    EXPECT_EQ(refusal("anna", "ben", 2), "你们已经是亲密关系啦");
    const Json mail = ask("anna", "mail_index")["data"]["list"][0];  // tells the player who has sent the request
    EXPECT_EQ(mail["title"], "亲密关系");
    EXPECT_EQ(mail["mail_type"], 0);
    EXPECT_NE(mail["content"].text().find("答应啦，从今天起你们就是闺蜜！"), std::string::npos);
    // The relation must appear for both players, and each must vanish from the other's list of
    // candidates.
    for (const char* accid : {"anna", "ben"}) {
        const Json mine = listOf(accid, "my_relationship");
        ASSERT_EQ(mine.size(), 1u);
        EXPECT_EQ(mine[0]["friendType"], kBestie);
        EXPECT_EQ(listOf(accid, "can_engage_list").size(), 0u);
    }

    const Json withBen{{"otherAccid", "ben"}}, withAnna{{"otherAccid", "anna"}};
    EXPECT_FALSE(succeeds("anna", "force_relieve", withBen));  // anna hasn't asked ben yet
    EXPECT_TRUE(succeeds("anna", "relieve_establish_relation", withBen));
    // State 2 marks a relation that this player has asked to end. For ben, who has only been
    // asked, it stays 1.
    EXPECT_EQ(listOf("anna", "my_relationship")[0]["state"], 2);
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 2}})[0]["text"], "想解除这段关系");
    EXPECT_EQ(listOf("anna", "relation_request_list", {{"type", 2}}).size(), 0u);
    EXPECT_EQ(listOf("ben", "my_relationship")[0]["state"], 1);
    EXPECT_FALSE(succeeds("anna", "handle_relieve_apply", {{"otherAccid", "ben"}, {"type", 1}}));  // her own request
    // Type 2 declines, so the relation goes on and anna's state returns to 1.
    EXPECT_TRUE(succeeds("ben", "handle_relieve_apply", {{"otherAccid", "anna"}, {"type", 2}}));
    EXPECT_EQ(listOf("anna", "my_relationship")[0]["state"], 1);
    EXPECT_TRUE(succeeds("anna", "relieve_establish_relation", withBen));
    // Ben doesn't answer anna's request but sends his own. Two such requests count as consent, and
    // the relation ends at once.
    EXPECT_TRUE(succeeds("ben", "relieve_establish_relation", withAnna));  // both want it
    EXPECT_EQ(listOf("anna", "my_relationship").size(), 0u);
    const int64_t before = diamonds("anna");
    // There is nothing left to end, so this must fail without taking diamonds.
    EXPECT_FALSE(succeeds("anna", "force_relieve", withBen));
    EXPECT_EQ(diamonds("anna"), before);
}

TEST_F(Relations, ReturnTheTokenIfTheRequestIsDeclined) {
    // With a token in the bag, the request takes the token and leaves the gold alone.
    server.account("anna").ensure("bag").set(std::to_string(kBracelet), 1);
    const int64_t before = gold("anna");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), before);
    EXPECT_EQ(server.account("anna")["bag"][std::to_string(kBracelet)], 0);
    const size_t mailsBefore = listOf("anna", "mail_index").size();
    ASSERT_TRUE(answer("ben", "anna", 2));
    // A second answer must not send the token back twice; the number of mails below checks that.
    EXPECT_FALSE(answer("ben", "anna", 2));
    const Json mails = listOf("anna", "mail_index");
    ASSERT_EQ(mails.size(), mailsBefore + 1);
    // The token comes back in a mail. It reaches the bag only when the player collects it, which
    // takes the count from 0 to 1.
    EXPECT_TRUE(succeeds("anna", "mail_receive_rewards", {{"mail_Key", mails[0]["key"]}}));
    EXPECT_EQ(server.account("anna")["bag"][std::to_string(kBracelet)], 1);
}

// A request expires after two weeks, when the player who sent it next connects. The request to cleo comes from an
// earlier server, which stored no time. Its two weeks begin when the server first sees it.
TEST_F(Relations, ReturnTheTokenIfTheRequestExpires) {
    constexpr int64_t kDay = 24 * 3600'000;
    const auto returnedTokens = [this] {
        // Reading the mails also counts as connecting, so calling this for anna is what makes her
        // old requests expire.
        return std::ranges::count(listOf("anna", "mail_index"), Json("信物退回"),
                                  [](const Json& mail) { return mail["title"]; });
    };
    const auto openRequests = [this](const char* who) {
        return listOf(who, "relation_request_list", {{"type", 1}}).size();
    };
    follow("anna", "cleo");
    follow("cleo", "anna");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(apply("anna", "cleo", kBestie));
    // Removes the time from the request to cleo, as if the earlier server had stored it.
    server.account("cleo").ensure("relationRequests").item(0).erase("at");
    // Day 13: the request to ben is a day too young. The one to cleo is seen without a time here,
    // so its two weeks start now.
    now += 13 * kDay;
    EXPECT_EQ(returnedTokens(), 0);
    now += kDay;
    // Day 14: ben connects, but the request is anna's. It stays open until she connects in the
    // next check.
    ask("ben", "mail_index");
    EXPECT_EQ(openRequests("ben"), 1u);
    EXPECT_EQ(returnedTokens(), 1);
    EXPECT_EQ(openRequests("ben"), 0u);
    EXPECT_FALSE(answer("ben", "anna", 1));
    EXPECT_TRUE(apply("anna", "ben", kBestie));
    // Day 27: the request to cleo is 14 days old, counted from day 13, and expires. The new one to
    // ben dates from day 14, so it is 13 days old and can still be accepted.
    now += 13 * kDay;
    EXPECT_EQ(returnedTokens(), 2);
    EXPECT_EQ(openRequests("cleo"), 0u);
    EXPECT_EQ(openRequests("ben"), 1u);
    EXPECT_TRUE(answer("ben", "anna", 1));
}

// The player never pays more than the game has shown.
TEST_F(Relations, RefuseAPriceThatHasRisen) {
    // While the popup is shown, the price is one token. Afterwards the token is gone, and the same
    // request would cost diamonds.
    server.account("anna").ensure("bag").set(std::to_string(kLock), 1);
    ask("anna", "establish_relation_popup");
    server.account("anna").ensure("bag").set(std::to_string(kLock), 0);
    const int64_t before = diamonds("anna");
    const Json request{{"friendType", 0}, {"otherAccid", "ben"}};
    // Sent directly, because apply would open the popup again and so show the new price.
    EXPECT_FALSE(succeeds("anna", "apply_establish_relation", request));
    EXPECT_EQ(diamonds("anna"), before);
    // This time the price has been shown, but one diamond isn't enough. No request may remain with
    // ben.
    server.account("anna").ensure("wallet").set("diamonds", 1);
    EXPECT_FALSE(apply("anna", "ben", 0));
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}}).size(), 0u);
}

TEST_F(Relations, LimitTheOpenRequestsOfAPlayer) {
    Json& requests = server.account("ben").ensure("relationRequests");
    // Written straight into ben's account, since real requests would need 50 players. The next one
    // must be refused before any gold is taken.
    for (int fan = 0; fan < 50; ++fan) requests.push({{"from", "fan " + std::to_string(fan)}, {"kind", kBestie}});
    EXPECT_FALSE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), 10000);
}

TEST_F(Relations, DeclineOtherRequestsWhenAKindIsFull) {
    for (const char* accid : {"cleo", "dora"}) {
        follow("anna", accid);
        follow(accid, "anna");
        server.account(accid).ensure("wallet").set("diamonds", 500);
    }
    // Counted before dora applies, so that the mail with her returned token is the one that makes
    // the difference.
    const size_t dorasMails = listOf("dora", "mail_index").size();
    ASSERT_TRUE(apply("cleo", "anna", 0));
    ASSERT_TRUE(apply("dora", "anna", 0));
    // Kind 0 has room for one relation. Now anna has two requests to answer and one of her own,
    // all for that one place.
    ASSERT_TRUE(apply("anna", "ben", 0));
    const size_t annasMails = listOf("anna", "mail_index").size();
    // Fills the only place. The server must then clear up both directions: it withdraws anna's
    // request to ben and declines the one from dora, and each sender gets the token back.
    EXPECT_TRUE(answer("anna", "cleo", 1));
    EXPECT_EQ(listOf("anna", "mail_index").size(), annasMails + 1);  // returns the token of her own request to ben
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}}).size(), 0u);
    EXPECT_FALSE(answer("anna", "dora", 1));  // was declined when the kind became full
    EXPECT_EQ(listOf("anna", "relation_request_list", {{"type", 1}}).size(), 0u);
    EXPECT_EQ(listOf("dora", "mail_index").size(), dorasMails + 1);
}

// Half of the residents have partners from the start. Each resident answers within two minutes.
TEST_F(Relations, GetAnAnswerFromEachResident) {
    constexpr int kMaxRequests = 10;
    // The number runs on through all askers, so each gets ten new residents: 1 to 10 for anna, 11
    // to 20 for ben. The resident of the refused request is used again by the next asker.
    Resident resident{1};
    for (const char* asker : {"anna", "ben", "cleo", "dora"}) {
        SCOPED_TRACE(asker);
        server.account(asker).ensure("wallet").set("diamonds", 100'000);
        for (int i = 0; i < kMaxRequests; ++i, ++resident.number) {
            server.account(asker).ensure("follows").push(resident.accid());
            // Replaces the whole list, so this resident follows only the current asker.
            server.account(resident.accid()).set("follows", Json::list({asker}));
            EXPECT_TRUE(apply(asker, resident.accid(), 0)) << resident.number;
        }
        server.account(asker).ensure("follows").push(resident.accid());
        server.account(resident.accid()).set("follows", Json::list({asker}));
        EXPECT_FALSE(apply(asker, resident.accid(), 0)) << "one request more than allowed";
        advance(120);
        const size_t partners = listOf(asker, "my_relationship").size();
        size_t tokens = 0;
        for (const Json& mail : listOf(asker, "mail_index")) tokens += mail["title"] == "信物退回";
        // Kind 0 allows one relation, so one resident is accepted and the other nine requests must
        // come back as tokens: 1 + 9 = 10.
        EXPECT_EQ(partners, 1u);
        EXPECT_EQ(partners + tokens, size_t(kMaxRequests));
        // None of the requests may still be waiting for an answer.
        for (const Json& candidate : listOf(asker, "can_engage_list")) EXPECT_EQ(candidate["isApply"], 0);
    }
}

TEST_F(Relations, TakeTheirPlacesOnTheProfile) {
    const auto placesSeenBy = [this](const char* reader) {
        std::string places;
        // Writes each partner with the place, such as "ben2 " for ben at place 2.
        for (const Json& row : listOf(reader, "ucenter_friends", {{"other_accid", "anna"}}))
            places += row["accid"].text() + row["location"].text() + " ";
        return places;
    };
    const auto setPlace = [this](const char* who, int place) {
        return ask("anna", "ucenter_set_location", {{"location", place}, {"otherAccid", who}})["message"].text();
    };
    // There is no relation yet, so no place can be given.
    EXPECT_EQ(setPlace("ben", 2), "这段关系已经解除了");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    const Json toChoose = listOf("anna", "ucenter_friend_select");
    ASSERT_EQ(toChoose.size(), 1u);
    EXPECT_EQ(toChoose[0]["accid"], "ben");
    EXPECT_EQ(toChoose[0]["friendType"], kBestie);
    setPlace("ben", 2);
    EXPECT_EQ(placesSeenBy("ben"), "ben2 ");
    // Moves ben from place 2 to place 3. If he kept the old place as well, the text would have two
    // entries.
    setPlace("ben", 3);
    EXPECT_EQ(placesSeenBy("anna"), "ben3 ");
    // A place that doesn't exist is refused.
    EXPECT_EQ(setPlace("ben", 99), "没有这个位置");
    // An empty name clears the place.
    setPlace("", 3);
    EXPECT_EQ(placesSeenBy("ben"), "");
}

TEST_F(Relations, GainLevelsRewardsAndPointsThroughGifts) {
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    const Json claim{{"taskKey", listOf("anna", "achievement_task_list")[kBestie]["taskKey"]}, {"type", 0}};
    // Nothing has been given yet, so the level for this reward isn't reached.
    EXPECT_FALSE(succeeds("anna", "achievement_task_reward", claim));
    // Each of these gifts is worth 10 points, so six make 60.
    const Json gift{{"propId", 40003}, {"propNum", 6}, {"toAccid", "ben"}, {"send_type", 1}};
    ASSERT_TRUE(succeeds("anna", "sendGift", gift));
    const Json relation = listOf("ben", "my_relationship")[0];
    // 60 points are level 2, which begins at 50: 10 points are gained on this level, and 100 lead
    // to the next.
    EXPECT_EQ(relation["guardScore"].text() + " " + relation["guardLevel"].text() + " " + relation["intimacy"].text() +
                  "/" + relation["upgradeNeed"].text(),
              "60 2 10/100");
    std::string offers;
    for (const Json& offer : listOf("anna", "establish_relation_popup"))
        offers += offer["alreadyNum"].text() + "/" + offer["maxNum"].text() + " " + offer["pram"].text() + "," +
                  offer["costType"].text() + "; ";
    // Each offer shows the relations held, the most allowed, the price and how it is paid. Type 1
    // is diamonds and type 2 is gold, so "1/3 3000,2" means one of three, for 3000 gold.
    EXPECT_EQ(offers, "0/1 99,1; 1/3 3000,2; 0/3 3000,2; 0/4 3000,2; ");
    const Json row = listOf("anna", "achievement_task_list")[kBestie];
    EXPECT_EQ(row["status"], 2);
    const int64_t before = gold("anna");
    // Type 0 is the common reward, and it is paid once. The second claim must fail and leave the
    // gold as it is.
    EXPECT_TRUE(succeeds("anna", "achievement_task_reward", claim));
    EXPECT_FALSE(succeeds("anna", "achievement_task_reward", claim));
    EXPECT_EQ(gold("anna"), before + row["commonReward"]["gold"].integer());
    const auto bracelets = [this] { return server.account("anna")["bag"][std::to_string(kBracelet)].integer(); };
    EXPECT_EQ(bracelets(), 0);  // belongs to the reward for an ad
    const Json claimedOnce = listOf("anna", "achievement_task_list")[kBestie];
    // The common reward is taken (1) and the one for an ad isn't (0), so the status is still 2:
    // there is something to claim.
    EXPECT_EQ(claimedOnce["commonGet"].text() + claimedOnce["adGet"].text() + claimedOnce["status"].text(), "102");
    EXPECT_TRUE(succeeds("anna", "achievement_task_reward", {{"taskKey", row["taskKey"]}, {"type", 1}}));
    EXPECT_EQ(bracelets(), 1);
    EXPECT_EQ(listOf("anna", "achievement_task_list")[kBestie]["status"], 0);  // the next level isn't reached yet

    EXPECT_EQ(boardValue("week"), 60);
    // Eight days always lead into another week. The week's board starts from 0 there, while the
    // total keeps its 60 points.
    now += 8 * 24 * 3600'000LL;
    EXPECT_EQ(boardValue("week"), 0);
    EXPECT_EQ(boardValue("total"), 60);
    ASSERT_TRUE(succeeds("anna", "sendGift", gift));
    // Counts only the gift of the new week: 60, not 120.
    EXPECT_EQ(boardValue("week"), 60);
}

TEST_F(Relations, AreSortedByCloseness) {
    follow("anna", "cleo");
    follow("cleo", "anna");
    for (const auto& [accid, num] : {std::pair{"ben", 1}, {"cleo", 2}}) {
        ASSERT_TRUE(succeeds("anna", "sendGift", {{"propId", 40003}, {"propNum", num}, {"toAccid", accid}}));
        now += 60'000;
    }
    const auto playersOf = [this](const char* link) {
        std::string players;
        for (const Json& row : listOf("anna", link)) players += row["accid"].text() + row["guardScore"].text() + " ";
        return players;
    };
    EXPECT_EQ(playersOf("can_engage_list"), "cleo20 ben10 ");
    // Ben's relation begins first, yet cleo must stay on top: the order follows the points, not
    // the time.
    for (const char* accid : {"ben", "cleo"}) {
        ASSERT_TRUE(apply("anna", accid, kBestie));
        ASSERT_TRUE(answer(accid, "anna", 1));
    }
    EXPECT_EQ(playersOf("my_relationship"), "cleo20 ben10 ");
}

TEST_F(Relations, GiveAChatTitleWithThePartnersName) {
    const auto titles = [this] {
        // Joins the number, the partner, whether the title is in use and the time left, but only
        // for titles that the player owns.
        std::string owned;
        for (const Json& title : listOf("anna", "chat_appellation_list"))
            if (title["owned"] == 1)
                owned += title["id"].text() + " " + title["friendUid"].text() + " " + title["inuse"].text() + " " +
                         title["surplus_time"].text() + ";";
        return owned;
    };
    const Json title{{"propId", 48003}};
    EXPECT_EQ(titles(), "");
    // Without a relation the title isn't owned, so it can't be chosen.
    EXPECT_FALSE(succeeds("anna", "set_chat_appellation", title));
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    EXPECT_EQ(titles(), "48003 ben 0 -1;");
    EXPECT_TRUE(succeeds("anna", "set_chat_appellation", title));
    EXPECT_EQ(titles(), "48003 ben 1 -1;");
}

TEST_F(Relations, CountEarlierGiftsOnTheBoard) {
    ASSERT_TRUE(
        succeeds("anna", "sendGift", {{"propId", 40003}, {"propNum", 2}, {"toAccid", "ben"}, {"send_type", 1}}));
    // The pair has no relation yet, so it isn't on the board, although the points are stored.
    EXPECT_EQ(boardValue("total"), 0);
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    // Two gifts of 10 points from before the relation count as soon as it begins.
    EXPECT_EQ(boardValue("total"), 20);
}

// After the end of the week, the first login of any player makes the server send the gifts. A player who gives such a
// gift away gets a title.
TEST_F(Relations, BringGiftsToTheBestPairsOfAWeek) {
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    server.account("anna").ensure("wallet").set("diamonds", 100'000);
    ASSERT_TRUE(
        succeeds("anna", "sendGift", {{"propId", 40005}, {"propNum", 300}, {"toAccid", "ben"}, {"send_type", 1}}));
    const Json first = ask("anna", "social_contact_rank",
                           {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}})["data"]["rank"][0];
    // The giver comes first in the row.
    EXPECT_EQ(first["info"][0]["accid"].text() + " " + first["info"][1]["accid"].text(), "anna ben");
    // The board promises this gift for the first place, and the mail must bring the same one.
    const int gift = int(first["reward"]["prop"][0]["id"].integer());
    auto gifts = [this, gift](const char* who) {
        int count = 0;
        for (const Json& mail : listOf(who, "mail_index"))
            for (const Json& prop : mail["prop"]) count += prop["id"] == gift;
        return count;
    };
    EXPECT_EQ(gifts("anna"), 0);
    now += 8 * 24 * 3600'000LL;
    // Ben logs in twice, so a second payment for the same week would show up in the counts.
    for (const char* accid : {"ben", "anna", "ben"}) ask(accid, "userInfo");
    EXPECT_EQ(gifts("anna"), 1);
    EXPECT_EQ(gifts("ben"), 1);

    // Puts the gift into the bag directly instead of collecting the mail, as only giving it away
    // matters here.
    server.account("ben").ensure("bag").set(std::to_string(gift), 1);
    ASSERT_TRUE(succeeds("ben", "sendGift", {{"propId", gift}, {"propNum", 1}, {"toAccid", "anna"}, {"send_type", 1}}));
    const Json titles = ask("ben", "titleList")["data"]["list"];
    EXPECT_TRUE(
        std::ranges::any_of(titles, [](const Json& title) { return title["id"] == 42101 && title["owned"] == 1; }));
}

// Four pairs take the first four places, ahead of all residents.
TEST_F(Relations, RewardEachPairForItsPlace) {
    const auto name = [](const char* who, int pair) { return who + std::to_string(pair); };
    for (int pair = 1; pair <= 4; ++pair) {
        const std::string one = name("one", pair), other = name("other", pair);
        follow(one, other);
        follow(other, one);
        server.account(one).ensure("wallet").set("gold", 10'000).set("diamonds", 1'000'000);
        ASSERT_TRUE(apply(one, other, kBestie));
        ASSERT_TRUE(answer(other, one, 1));
        // Pair 1 gives 999, pair 2 gives 998 and so on, so the number of a pair is also its place.
        ASSERT_TRUE(succeeds(one, "sendGift", {{"propId", 40005}, {"propNum", 1000 - pair}, {"toAccid", other}}));
    }
    const auto prizesOf = [&](const char* who) {
        std::string prizes;
        for (int pair = 1; pair <= 4; ++pair)
            for (const Json& mail : listOf(name(who, pair), "mail_index"))
                if (mail["title"] == "亲密榜奖励") {
                    // The mail must name the kind and the place, which is the same as the pair's
                    // number.
                    EXPECT_NE(mail["content"].text().find("闺蜜周榜排在第" + std::to_string(pair) + "名"),
                              std::string::npos);
                    prizes += mail["prop"][0]["id"].text() + " ";
                }
        return prizes;
    };
    const Json board = ask("one1", "social_contact_rank",
                           {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}})["data"]["rank"];
    std::string promised;
    for (int row = 0; row < 4; ++row) promised += board[row]["reward"]["prop"][0]["id"].text() + " ";
    // Place 1 has a gift of its own, places 2 and 3 share one, and place 4 begins the next group.
    EXPECT_EQ(promised, "40101 40102 40102 40103 ");
    // The clock goes through weeks 1, 0, 1, 2, 1, 2 after the gifts. The prizes must be the same
    // at each step: the first week is paid once, and a return to an earlier time pays nothing
    // more.
    for (int week = 0; week < 2; ++week)           // in the second week, nobody gives anything
        for (const int weeksLater : {1, -1, 1}) {  // the clock is set back, and then right again
            now += weeksLater * 7 * 24 * 3600'000LL;
            EXPECT_EQ(prizesOf("one"), "40101 40102 40102 40103 ");
            EXPECT_EQ(prizesOf("other"), "40101 40102 40102 40103 ");
        }
}

TEST_F(Relations, ChangeTheGiftForLowerPlacesEachWeek) {
    auto giftAtPlace16 = [this] {
        const Json board =
            ask("anna", "social_contact_rank", {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}});
        // Index 15 is place 16, which is still on the first page.
        return int(board["data"]["rank"][15]["reward"]["prop"][0]["id"].integer());
    };
    const int before = giftAtPlace16();
    now += 7 * 24 * 3600'000LL;
    EXPECT_NE(giftAtPlace16(), before);
    // The gifts of both weeks must be items that a player can really send.
    for (int giftId : {before, giftAtPlace16()}) {
        server.account("anna").ensure("bag").set(std::to_string(giftId), 1);
        EXPECT_TRUE(
            succeeds("anna", "sendGift", {{"propId", giftId}, {"propNum", 1}, {"toAccid", "ben"}, {"send_type", 1}}))
            << giftId;
        now += 1000;
    }
}

TEST_F(Relations, AreAcceptedByOnlySomeResidents) {
    int yes = 0, no = 0;
    server.account("anna").ensure("wallet").set("gold", 1'000'000);
    for (Resident resident{1}; resident.number <= 12; ++resident.number) {
        const std::string accid = resident.accid();
        succeeds("anna", "attentionTarget", {{"oid", accid}});
        server.account(accid).ensure("follows").push("anna");
        const size_t before = listOf("anna", "my_relationship").size();
        // The kind is 1, 2 or 3 here: resident 1 gets 2, resident 2 gets 3 and resident 3 gets 1.
        // These cost gold, and kind 0, which costs diamonds, doesn't occur. Refused requests are
        // skipped.
        if (!apply("anna", accid, 1 + resident.number % 3)) continue;
        advance(60);
        // After a minute the resident must have answered, with yes or no. The number of anna's
        // relations tells which.
        EXPECT_EQ(listOf(accid, "relation_request_list").size(), 0u);
        if (listOf("anna", "my_relationship").size() > before) ++yes;
        else ++no;
    }
    EXPECT_GT(yes, 0);
    EXPECT_GT(no, 0);
    const Json shown = listOf("anna", "ucenter_friends", {{"other_accid", Resident{1}.accid()}});
    EXPECT_GT(shown.size(), 0u);
}

TEST_F(Relations, AreMutualAmongResidents) {
    // Holds a triple of one player, the other and the kind. A relation is mutual if the triple
    // with the players swapped is there too.
    std::set<std::tuple<std::string, std::string, int64_t>> relations;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        for (const Json& partner : listOf("anna", "ucenter_friends", {{"other_accid", resident.accid()}}))
            relations.emplace(resident.accid(), partner["accid"].text(), partner["friendType"].integer());
    EXPECT_GT(relations.size(), 0u);
    for (const auto& [one, other, kind] : relations)
        EXPECT_TRUE(relations.contains({other, one, kind})) << one << " " << other << " " << kind;
}

// While a player is online, residents send requests to begin relations. They also give gifts to their partners.
TEST_F(Relations, AreBegunAndEndedByResidents) {
    // This connection keeps anna online for the whole test.
    TestClient anna(server, Channel::game);
    anna.logIn("anna");
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number) {
        // Each resident and anna follow each other, so any of them may ask her.
        server.account("anna").ensure("follows").push(resident.accid());
        server.account(resident.accid()).ensure("follows").push("anna");
    }
    advance(4 * 3600);
    const Json requests = listOf("anna", "relation_request_list", {{"type", 1}});
    ASSERT_GT(requests.size(), 1u);
    const std::string partner = requests[0]["accid"].text(), declinedAccid = requests[1]["accid"].text();
    // Declines before accepting. The other way round, the acceptance could fill the kind and
    // remove this request, and the answer would fail.
    ASSERT_TRUE(answer("anna", declinedAccid, 2));
    ASSERT_TRUE(answer("anna", partner, 1));  // also declines requests for which there is no room any more
    // All other residents stop following anna. From now on only the partner and the declined
    // resident can still deal with her.
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        if (resident.accid() != partner && resident.accid() != declinedAccid)
            server.account(resident.accid()).set("follows", Json::list());
    // Waits hour by hour, for ten days at most, until the partner has given something.
    for (int hour = 0; hour < 240 && server.account("anna")["guards"][partner].integer() == 0; ++hour) advance(3600);
    EXPECT_GT(server.account("anna")["guards"][partner].integer(), 0);
    // For one more day, the resident who was declined must not ask again.
    advance(24 * 3600);
    for (const Json& request : listOf("anna", "relation_request_list", {{"type", 1}}))
        EXPECT_NE(request["accid"], declinedAccid);

    const auto requestsToEnd = [this] { return listOf("anna", "relation_request_list", {{"type", 2}}).size(); };
    EXPECT_EQ(requestsToEnd(), 0u);
    // They haven't given each other anything for long.
    for (int hour = 0; hour < 240 && !requestsToEnd(); ++hour, advance(3600))
        server.account(partner).ensure("relations").ensure("anna").set("warm", 0);
    EXPECT_EQ(requestsToEnd(), 1u);
}

namespace {
// Tests the relations window. The partner is a resident.
struct RelationScreens : LoggedIn {
    const std::string partner = Resident{7}.accid();

    RelationScreens() {
        app.runOnServer([this](LocalServer& server) {
            const std::string me = PD::user.accid;
            server.account(me).ensure("follows").push(partner);
            server.account(partner).ensure("follows").push(me);
        });
    }
    // Stores a relation directly, without request and answer. The key joins both ids in sorted
    // order, so it is the same whichever player comes first. An empty argument means that nobody
    // wants to end it.
    void beginRelation(const std::string& whoWantsToEnd = {}) {
        app.runOnServer([&](LocalServer& server) {
            const std::string me = PD::user.accid;
            server.shared("relations")
                .ensure("pairs")
                .set(std::min(me, partner) + " " + std::max(me, partner), {{"one", me},
                                                                           {"other", partner},
                                                                           {"kind", kBestie},
                                                                           {"leaving", whoWantsToEnd},
                                                                           {"warm", server.now()}});
        });
    }
    void receiveRequest() {
        app.runOnServer([this](LocalServer& server) {
            // Gives the resident a token to pay with. The request itself goes out a moment later,
            // and the wait below lets it arrive.
            server.account(partner).ensure("bag").set(std::to_string(kBracelet), 1);
            server.scheduleResident(partner, 0.1, "apply_establish_relation",
                                    {{"friendType", kBestie}, {"otherAccid", PD::user.accid}});
        });
        driver.wait(1);
    }
    double wallet(const char* what) { return account()["wallet"][what].number(); }
    void delayReply(const std::string& link, double seconds) {
        app.runOnServer([&](LocalServer& server) {
            // Delays only the next reply of this link; later ones come at the usual speed.
            server.script(link, {.action = ServerScript::Action::delay, .seconds = seconds, .times = 1});
        });
    }
    void open(int tab = 1) {
        Panels::open("SocialContactPanel", {{"selIndex", tab}});
        driver.wait(1);
        // Throws away the requests counted so far, so that a test counts only what its own taps
        // send.
        countSent();
    }
    void tap(const std::string& name, double wait = 1) {
        // A failed assertion leaves only this function, not the test. The message says why the tap
        // failed.
        ASSERT_TRUE(driver.tap(name)) << driver.why();
        driver.wait(wait);
    }
};

TEST_F(RelationScreens, SendAGiftOnceAndShowTheNewLevel) {
    beginRelation();
    // One point below level 2, so a single gift is enough to reach it.
    app.runOnServer([this](LocalServer& server) { server.account(partner).ensure("guards").set(PD::user.accid, 49); });
    open();
    tap("btn_gift");
    const double before = PD::user.coin;
    delayReply("sendGift", 1);
    // The reply comes a second later, so the gift is still under way after this tap.
    tap("Button_send", 0.1);
    driver.wait(5.5);
    EXPECT_EQ(countSent()["link sendGift"], 1);
    EXPECT_EQ(PD::user.coin, before - 500);
    // The game and the server must have taken the same 500 gold.
    EXPECT_EQ(wallet("gold"), PD::user.coin);
    EXPECT_TRUE(driver.shown("UpRelationLevel"));
    driver.wait(4);
    EXPECT_FALSE(driver.shown("UpRelationLevel"));
    EXPECT_EQ(driver.text("dearest/level"), "Lv.2");
}

TEST_F(RelationScreens, ChargeARequestOnceIfItsPopupsAreClosed) {
    change([](Json& account) { account.ensure("wallet").set("gold", 5000); });
    // The game keeps its own balance, so it is set to the same 5000 as the server's.
    PD::setCoin(5000);
    open();
    tap("bar/tab2");
    tap("btn_build");
    tap("btn_send");
    EXPECT_EQ(countSent()["link apply_establish_relation"], 0);  // the player hasn't chosen a kind
    tap("kind_2");
    tap("btn_send");
    ASSERT_TRUE(driver.shown("PropUnEnouthPanel"));
    delayReply("apply_establish_relation", 2);
    tap("PropUnEnouthPanel/sureBtn", 0.7);
    // A second tap while the reply is still on its way. The button may be gone by then, so the
    // result isn't checked.
    driver.tap("PropUnEnouthPanel/sureBtn");
    // The popup disappears before the reply. The 3000 gold must still be taken once, in the game
    // and on the server: 5000 - 3000 = 2000.
    driver.node("BuildPanel")->remove();
    driver.wait(3);
    EXPECT_EQ(countSent()["link apply_establish_relation"], 1);
    EXPECT_EQ(PD::user.coin, 2000);
    EXPECT_EQ(wallet("gold"), 2000);
}

TEST_F(RelationScreens, ListAFriendWhoWasJustAdded) {
    auto setFollows = [this](const Json& accids) { change([&](Json& account) { account.set("follows", accids); }); };
    // Without friends, the tab shows its empty state, whose button leads to the list of friends.
    setFollows(Json::list());
    open();
    tap("bar/tab2");
    tap("null_2/btn_go");
    setFollows(Json::list({partner}));
    // Closing the friends must make the window load its candidates again, since nothing else tells
    // it about the new one.
    driver.node("FriendsPanel")->remove();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("btn_build"));
    EXPECT_FALSE(driver.shown("null_2"));
}

TEST_F(RelationScreens, EndARelationIfBothWantThat) {
    beginRelation(partner);  // the partner has asked first
    open();
    tap("btn_end");
    // The other side has already asked, so this confirmation completes the consent, and no button
    // for a forced end may remain.
    tap("Button_confirm", 1);
    EXPECT_FALSE(driver.shown("btn_force"));
    EXPECT_TRUE(driver.shown("null_1"));
}

TEST_F(RelationScreens, EndARelationAtOnceForDiamonds) {
    beginRelation(PD::user.accid);
    auto setShownDiamonds = [](int diamonds) { PD::setDiamond(diamonds); };
    change([](Json& account) { account.ensure("wallet").set("diamonds", 150); });
    // The price is 100 diamonds. The server has 150, but the game shows 99, so the game must stop
    // by itself, send nothing and open the shop.
    setShownDiamonds(99);
    open();
    tap("btn_force");
    tap("forceTipPanel/sureBtn", 2);
    EXPECT_EQ(countSent()["link force_relieve"], 0);
    EXPECT_TRUE(driver.shown("ShopPanel"));
    driver.node("ShopPanel")->remove();
    setShownDiamonds(150);
    tap("btn_force");
    delayReply("force_relieve", 1);
    tap("forceTipPanel/sureBtn", 0.6);
    // Taps again while the first reply is delayed. This must neither open the question again nor
    // pay twice: 150 - 100 = 50.
    driver.tap("btn_force");
    driver.wait(2);
    EXPECT_FALSE(driver.shown("forceTipPanel"));
    EXPECT_EQ(countSent()["link force_relieve"], 1);
    EXPECT_EQ(PD::user.diamond, 50);
    EXPECT_EQ(wallet("diamonds"), 50);
    EXPECT_TRUE(driver.shown("null_1"));
}

TEST_F(RelationScreens, AcceptARequestAndHideTheDot) {
    // The request arrives before the window opens, so the dot must be there from the start.
    receiveRequest();
    open();
    EXPECT_TRUE(driver.shown("applyBtn/redpoint"));
    tap("bar/tab2");
    EXPECT_TRUE(driver.shown("btn_build"));
    tap("applyBtn");
    tap("btn_yes", 2);
    EXPECT_FALSE(driver.shown("btn_yes"));
    tap("ApplyPanel/closeBtn");
    EXPECT_FALSE(driver.shown("applyBtn/redpoint"));
    // Accepting in the popup must update the window behind it as well: the friend leaves the
    // candidates and appears as a partner on the first tab.
    EXPECT_FALSE(driver.shown("btn_build"));  // the friend has a relation now
    tap("bar/tab1");
    EXPECT_TRUE(driver.shown("btn_gift"));
}

TEST_F(RelationScreens, ShowARequestThatArrivesLater) {
    open();
    tap("applyBtn");
    EXPECT_TRUE(driver.shown("ApplyPanel/null_1"));
    receiveRequest();
    // The popup was loaded while the list was empty. Changing to the other tab and back must load
    // it again.
    tap("ApplyPanel/tab2");
    tap("ApplyPanel/tab1");
    EXPECT_TRUE(driver.shown("btn_yes"));
    EXPECT_FALSE(driver.shown("ApplyPanel/null_1"));
}

TEST_F(RelationScreens, UpdateIfThePopupClosesBeforeTheReply) {
    receiveRequest();
    open();
    tap("applyBtn");
    delayReply("handle_establish_apply", 1);
    tap("btn_yes", 0.1);
    // Removes the popup while the answer is still under way. The window must react to the reply
    // all the same.
    driver.node("ApplyPanel")->remove();
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_gift"));
    EXPECT_FALSE(driver.shown("applyBtn/redpoint"));
}

TEST_F(RelationScreens, ClaimARewardOnceIfTheWindowCloses) {
    beginRelation();
    // 60 points are level 2, whose reward hasn't been claimed yet. That is why the tab has a dot.
    app.runOnServer([this](LocalServer& server) { server.account(partner).ensure("guards").set(PD::user.accid, 60); });
    open(5);
    EXPECT_TRUE(driver.shown("tab_5/redpoint"));
    const double before = PD::user.coin;
    delayReply("achievement_task_reward", 1);
    tap("cell2/btn_get", 0.1);
    driver.tap("cell2/btn_get");
    // The window is gone when the reply arrives, but the 500 gold must still reach the balance
    // that the game shows.
    driver.node("SocialContactPanel")->remove();
    driver.wait(3);
    EXPECT_EQ(countSent()["link achievement_task_reward"], 1);
    EXPECT_EQ(PD::user.coin, before + 500);
    EXPECT_EQ(wallet("gold"), PD::user.coin);
}

TEST_F(RelationScreens, LoadTheBagAgainIfATokenIsGone) {
    // Marks the lock as already shown to the player, although the bag has none. The server then
    // refuses the request because the token is gone.
    change([](Json& account) { account.ensure("tokensTold").set(std::to_string(kLock), 1); });
    const auto bagLoadsAfter = [this](const char* link, const Json& params) {
        // Starts a new count, so that only the loads caused by this claim are returned.
        countSent();
        int64_t code = 0;
        Machine::claim(nullptr, link, params, {.apply = [&](const Reply& reply) { code = reply["code"].integer(); }});
        driver.wait(5);
        EXPECT_GT(code, 0);
        return countSent()["link backpack"];
    };
    // A missing token means that the game's bag is out of date, so it is loaded once more. The
    // refusal for a level below has nothing to do with the bag and must not load it.
    EXPECT_EQ(bagLoadsAfter("apply_establish_relation", {{"friendType", 0}, {"otherAccid", partner}}), 1);
    // The player hasn't reached this level.
    EXPECT_EQ(bagLoadsAfter("achievement_task_reward", {{"taskKey", "1_0"}, {"type", 0}}), 0);
}

TEST_F(RelationScreens, IgnoreALateBoardOfAnotherPeriod) {
    auto replyWith = [](const char* name) {
        Json rows = Json::list();
        for (int i = 0; i < 20; ++i)
            rows.push({{"rank", i + 1}, {"value", 100 - 10 * i}, {"info", Json::list({{{"nickname", name}}})}});
        return Json{{"code", 0}, {"data", {{"rank", rows}}}};
    };
    open(3);
    tap("time2");
    app.runOnServer([&](LocalServer& server) {
        // The first request gets the old rows after two seconds, and the next two get the new rows
        // at once.
        server.script("social_contact_rank",
                      {.action = ServerScript::Action::delay, .body = replyWith("旧的"), .seconds = 2, .times = 1});
        server.script("social_contact_rank",
                      {.action = ServerScript::Action::reply, .body = replyWith("新的"), .times = 2});
    });
    // Any message may remove the loading overlay before its request has ended.
    auto tapWhileLoading = [this](const char* name) {
        if (Node* overlay = driver.node("LoadPanel")) overlay->remove();
        driver.wait(0.1);
        tap(name, 0.1);
    };
    // Asks for the second kind in one period, and this reply is the slow one. The taps below
    // change the period and come back to the same kind, so the old reply arrives last and must not
    // replace the new rows.
    tap("kinds/tab2", 0.1);
    tapWhileLoading("kinds/tab1");  // this board has been loaded, so the player can change its period
    tapWhileLoading("time1");
    tapWhileLoading("kinds/tab2");
    driver.wait(3);
    EXPECT_EQ(driver.text("list_2/cell_3"), "4 新的 " + std::string(LG::weizhi) + " 70");
}

TEST_F(RelationScreens, ChangePlacesOnlyOnThePlayersOwnProfile) {
    beginRelation();
    AM::openUserInfoPanel("");
    driver.wait(1);
    tap("UserInfoPanel/tab_5");
    // The relation exists, but it has no place on the profile until the player chooses one.
    EXPECT_FALSE(driver.shown("Image_player_3/Image_di"));
    tap("Image_player_3");
    tap("showBtn");
    EXPECT_EQ(driver.text("Image_player_3/Image_di/Text_nickname"), Resident{7}.nickname());
    // Takes the partner off the place again, which leaves it empty.
    tap("Image_player_3/Button_cancel");
    EXPECT_FALSE(driver.shown("Image_player_3/Image_di"));
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    driver.wait(0.2);
    AM::openUserInfoPanel(partner);
    driver.wait(1);
    tap("UserInfoPanel/tab_5");
    // On another player's profile this tap may find nothing to press, so its result isn't checked.
    // What matters is that no choice of partners opens.
    driver.tap("Image_player_10");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("RelationShowPanel"));
    EXPECT_FALSE(driver.shown("Button_cancel"));
}
}  // namespace
