// Relations: what two players agree on at the server, and what the player's screens make of it.
#include <set>

#include "server/Economy.h"
#include "server/Residents.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/player/HallState.h"
#include "src/screens/socialContact/Texts.h"
#include "tests/logged_in.h"
#include "tests/visitor.h"

namespace {
constexpr int kLock = 45031, kBracelet = 45032, kBestie = 1;
constexpr int64_t kEvening = 1'766'404'800'000;  // 20:00

// Two players and the residents on a server whose time a test moves on.
struct Relations : testing::Test {
    int64_t now = kEvening;
    std::multimap<int64_t, std::function<void()>> waiting;
    LocalServer server{
        {.nowMillis = [this] { return now; },
         .later = [this](double seconds, auto fn) { waiting.emplace(now + int64_t(seconds * 1000), std::move(fn)); }}};

    Relations() {
        follow("anna", "ben");
        follow("ben", "anna");
        for (const char* who : {"anna", "ben"})
            server.account(who).ensure("wallet").set("gold", 10000).set("diamonds", 500);
    }
    void pass(double seconds) {
        const int64_t end = now + int64_t(seconds * 1000);
        while (!waiting.empty() && waiting.begin()->first <= end) {
            auto next = waiting.extract(waiting.begin());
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
    bool did(const std::string& accid, const std::string& link, Json params) {
        return ask(accid, link, std::move(params))["code"] == 0;
    }
    void follow(const std::string& accid, const std::string& other) {
        ask(accid, "userInfo");
        ask(other, "userInfo");
        did(accid, "attentionTarget", {{"oid", other}});
    }
    bool apply(const std::string& from, const std::string& to, int kind) {
        ask(from, "establish_relation_popup");
        return did(from, "apply_establish_relation", {{"friendType", kind}, {"otherAccid", to}});
    }
    bool answer(const std::string& accid, const std::string& to, int type) {
        return did(accid, "handle_establish_apply", {{"otherAccid", to}, {"type", type}});
    }
    Json listOf(const std::string& accid, const char* link, Json params = Json::object()) {
        return ask(accid, link, std::move(params))["data"]["list"];
    }
    int64_t onBoard(const char* type) {  // what anna and her bestie have there
        for (int page = 1;; ++page) {
            const Json rows = ask("anna", "social_contact_rank",
                                  {{"page_num", page}, {"type", type}, {"relationship", kBestie + 1}})["data"]["rank"];
            if (rows.size() == 0) return 0;
            for (const Json& one : rows)
                if (one["info"][0]["accid"] == "anna" || one["info"][1]["accid"] == "anna")
                    return one["value"].integer();
        }
    }
    int64_t gold(const std::string& accid) { return server.account(accid)["wallet"]["gold"].integer(); }
    int64_t diamonds(const std::string& accid) { return server.account(accid)["wallet"]["diamonds"].integer(); }
};
}  // namespace

TEST_F(Relations, AreAskedForPaidAcceptedAndEnded) {
    const int64_t price = Economy::at("relations.kinds")[kBestie]["gold"].integer();
    EXPECT_TRUE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), 10000 - price);
    const auto why = [this](const char* from, const char* to, int kind) {
        return ask(from, "apply_establish_relation", {{"friendType", kind}, {"otherAccid", to}})["message"].text();
    };
    EXPECT_EQ(why("anna", "ben", kBestie), "已经申请过啦，等等对方的回答");
    EXPECT_EQ(why("ben", "anna", 2), "对方也向你申请了，快去看看");
    EXPECT_EQ(gold("anna") + gold("ben"), 20000 - price);
    EXPECT_EQ(listOf("anna", "can_engage_list")[0]["isApply"], 1);
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}})[0]["accid"], "anna");
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}})[0]["text"], "想和你成为闺蜜");
    EXPECT_EQ(ask("ben", "limited_activity_tips")["data"]["friendRelationApplyTips"], true);

    EXPECT_FALSE(answer("anna", "ben", 1));  // it is for the other to say
    EXPECT_FALSE(answer("ben", "anna", 3));  // neither yes nor no
    EXPECT_TRUE(answer("ben", "anna", 1));
    EXPECT_FALSE(answer("ben", "anna", 1));
    EXPECT_EQ(why("anna", "ben", 2), "你们已经是亲密关系啦");
    const Json letter = ask("anna", "mail_index")["data"]["list"][0];  // who asked reads of it
    EXPECT_EQ(letter["title"], "亲密关系");
    EXPECT_EQ(letter["mail_type"], 0);
    EXPECT_NE(letter["content"].text().find("答应啦，从今天起你们就是闺蜜！"), std::string::npos);
    for (const char* who : {"anna", "ben"}) {
        const Json mine = listOf(who, "my_relationship");
        ASSERT_EQ(mine.size(), 1u);
        EXPECT_EQ(mine[0]["friendType"], kBestie);
        EXPECT_EQ(listOf(who, "can_engage_list").size(), 0u);
    }

    const Json withBen{{"otherAccid", "ben"}}, withAnna{{"otherAccid", "anna"}};
    EXPECT_FALSE(did("anna", "force_relieve", withBen));  // the other was not asked yet
    EXPECT_TRUE(did("anna", "relieve_establish_relation", withBen));
    EXPECT_EQ(listOf("anna", "my_relationship")[0]["state"], 2);
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 2}})[0]["text"], "想解除这段关系");
    EXPECT_EQ(listOf("anna", "relation_request_list", {{"type", 2}}).size(), 0u);
    EXPECT_EQ(listOf("ben", "my_relationship")[0]["state"], 1);
    EXPECT_FALSE(did("anna", "handle_relieve_apply", {{"otherAccid", "ben"}, {"type", 1}}));  // the own wish
    EXPECT_TRUE(did("ben", "handle_relieve_apply", {{"otherAccid", "anna"}, {"type", 2}}));
    EXPECT_EQ(listOf("anna", "my_relationship")[0]["state"], 1);
    EXPECT_TRUE(did("anna", "relieve_establish_relation", withBen));
    EXPECT_TRUE(did("ben", "relieve_establish_relation", withAnna));  // both want it
    EXPECT_EQ(listOf("anna", "my_relationship").size(), 0u);
    const int64_t before = diamonds("anna");
    EXPECT_FALSE(did("anna", "force_relieve", withBen));
    EXPECT_EQ(diamonds("anna"), before);
}

TEST_F(Relations, ATokenComesBackWhenTheAnswerIsNo) {
    server.account("anna").ensure("bag").set(std::to_string(kBracelet), 1);
    const int64_t before = gold("anna");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), before);
    EXPECT_EQ(server.account("anna")["bag"][std::to_string(kBracelet)], 0);
    const size_t letters = listOf("anna", "mail_index").size();
    ASSERT_TRUE(answer("ben", "anna", 2));
    EXPECT_FALSE(answer("ben", "anna", 2));
    const Json mails = listOf("anna", "mail_index");
    ASSERT_EQ(mails.size(), letters + 1);
    EXPECT_TRUE(did("anna", "mail_receive_rewards", {{"mail_Key", mails[0]["key"]}}));
    EXPECT_EQ(server.account("anna")["bag"][std::to_string(kBracelet)], 1);
}

// Who asked takes it back, not the friend who comes back after all. The other question is an earlier server's.
TEST_F(Relations, ATokenComesBackWhenThereIsNoAnswerForLong) {
    constexpr int64_t kDay = 24 * 3600'000;
    const auto tokens = [this] {
        return std::ranges::count(listOf("anna", "mail_index"), Json("信物退回"),
                                  [](const Json& mail) { return mail["title"]; });
    };
    const auto open = [this](const char* who) { return listOf(who, "relation_request_list", {{"type", 1}}).size(); };
    follow("anna", "cleo");
    follow("cleo", "anna");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(apply("anna", "cleo", kBestie));
    server.account("cleo").ensure("relationRequests").item(0).erase("at");
    now += 13 * kDay;
    EXPECT_EQ(tokens(), 0);
    now += kDay;
    ask("ben", "mail_index");
    EXPECT_EQ(open("ben"), 1u);
    EXPECT_EQ(tokens(), 1);
    EXPECT_EQ(open("ben"), 0u);
    EXPECT_FALSE(answer("ben", "anna", 1));
    EXPECT_TRUE(apply("anna", "ben", kBestie));
    now += 13 * kDay;
    EXPECT_EQ(tokens(), 2);
    EXPECT_EQ(open("cleo"), 0u);
    EXPECT_EQ(open("ben"), 1u);
    EXPECT_TRUE(answer("ben", "anna", 1));
}

// Nobody pays more than they were told.
TEST_F(Relations, APriceThatHasRisenMeanwhileIsNotTaken) {
    server.account("anna").ensure("bag").set(std::to_string(kLock), 1);
    ask("anna", "establish_relation_popup");
    server.account("anna").ensure("bag").set(std::to_string(kLock), 0);
    const int64_t before = diamonds("anna");
    const Json asked{{"friendType", 0}, {"otherAccid", "ben"}};
    EXPECT_FALSE(did("anna", "apply_establish_relation", asked));
    EXPECT_EQ(diamonds("anna"), before);
    server.account("anna").ensure("wallet").set("diamonds", 1);
    EXPECT_FALSE(apply("anna", "ben", 0));
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}}).size(), 0u);
}

TEST_F(Relations, WhoHasManyQuestionsToAnswerIsAskedNoMore) {
    Json& questions = server.account("ben").ensure("relationRequests");
    for (int fan = 0; fan < 50; ++fan) questions.push({{"from", "fan " + std::to_string(fan)}, {"kind", kBestie}});
    EXPECT_FALSE(apply("anna", "ben", kBestie));
    EXPECT_EQ(gold("anna"), 10000);
}

TEST_F(Relations, AKindThatIsFullTakesNobodyMore) {
    for (const char* who : {"cleo", "dora"}) {
        follow("anna", who);
        follow(who, "anna");
        server.account(who).ensure("wallet").set("diamonds", 500);
    }
    const size_t letters = listOf("dora", "mail_index").size();
    ASSERT_TRUE(apply("cleo", "anna", 0));
    ASSERT_TRUE(apply("dora", "anna", 0));
    ASSERT_TRUE(apply("anna", "ben", 0));
    const size_t own = listOf("anna", "mail_index").size();
    EXPECT_TRUE(answer("anna", "cleo", 1));
    EXPECT_EQ(listOf("anna", "mail_index").size(), own + 1);  // and she what she gave for another
    EXPECT_EQ(listOf("ben", "relation_request_list", {{"type", 1}}).size(), 0u);
    EXPECT_FALSE(answer("anna", "dora", 1));  // she has her token back already
    EXPECT_EQ(listOf("anna", "relation_request_list", {{"type", 1}}).size(), 0u);
    EXPECT_EQ(listOf("dora", "mail_index").size(), letters + 1);
}

// Half of the residents have somebody from the start. None leaves a player waiting for ever.
TEST_F(Relations, EachResidentAnswers) {
    constexpr int kAtOnce = 10;
    Resident who{1};
    for (const char* asker : {"anna", "ben", "cleo", "dora"}) {
        SCOPED_TRACE(asker);
        server.account(asker).ensure("wallet").set("diamonds", 100'000);
        for (int i = 0; i < kAtOnce; ++i, ++who.number) {
            server.account(asker).ensure("follows").push(who.accid());
            server.account(who.accid()).set("follows", Json::list({asker}));
            EXPECT_TRUE(apply(asker, who.accid(), 0)) << who.number;
        }
        server.account(asker).ensure("follows").push(who.accid());
        server.account(who.accid()).set("follows", Json::list({asker}));
        EXPECT_FALSE(apply(asker, who.accid(), 0)) << "one more at once";
        pass(120);
        const size_t partners = listOf(asker, "my_relationship").size();
        size_t tokens = 0;
        for (const Json& mail : listOf(asker, "mail_index")) tokens += mail["title"] == "信物退回";
        EXPECT_EQ(partners, 1u);
        EXPECT_EQ(partners + tokens, size_t(kAtOnce));
        for (const Json& one : listOf(asker, "can_engage_list")) EXPECT_EQ(one["isApply"], 0);
    }
}

TEST_F(Relations, APlayerChoosesWhoStandsWhereOnTheProfile) {
    const auto shown = [this](const char* reader) {
        std::string all;
        for (const Json& one : listOf(reader, "ucenter_friends", {{"other_accid", "anna"}}))
            all += one["accid"].text() + one["location"].text() + " ";
        return all;
    };
    const auto put = [this](const char* who, int place) {
        return ask("anna", "ucenter_set_location", {{"location", place}, {"otherAccid", who}})["message"].text();
    };
    EXPECT_EQ(put("ben", 2), "这段关系已经解除了");
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    const Json toChoose = listOf("anna", "ucenter_friend_select");
    ASSERT_EQ(toChoose.size(), 1u);
    EXPECT_EQ(toChoose[0]["accid"], "ben");
    EXPECT_EQ(toChoose[0]["friendType"], kBestie);
    put("ben", 2);
    EXPECT_EQ(shown("ben"), "ben2 ");
    put("ben", 3);
    EXPECT_EQ(shown("anna"), "ben3 ");
    EXPECT_EQ(put("ben", 99), "没有这个位置");
    put("", 3);
    EXPECT_EQ(shown("ben"), "");
}

TEST_F(Relations, GiftsRaiseTheLevelWhichPaysOnceAndCountsOnTheBoard) {
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    const Json claim{{"taskKey", listOf("anna", "achievement_task_list")[kBestie]["taskKey"]}, {"type", 0}};
    EXPECT_FALSE(did("anna", "achievement_task_reward", claim));
    const Json gift{{"propId", 40003}, {"propNum", 6}, {"toAccid", "ben"}, {"send_type", 1}};
    ASSERT_TRUE(did("anna", "sendGift", gift));
    const Json close = listOf("ben", "my_relationship")[0];
    EXPECT_EQ(close["guardScore"].text() + " " + close["guardLevel"].text() + " " + close["intimacy"].text() + "/" +
                  close["upgradeNeed"].text(),
              "60 2 10/100");
    std::string offers;
    for (const Json& one : listOf("anna", "establish_relation_popup"))
        offers += one["alreadyNum"].text() + "/" + one["maxNum"].text() + " " + one["pram"].text() + "," +
                  one["costType"].text() + "; ";
    EXPECT_EQ(offers, "0/1 99,1; 1/3 3000,2; 0/3 3000,2; 0/4 3000,2; ");
    const Json row = listOf("anna", "achievement_task_list")[kBestie];
    EXPECT_EQ(row["status"], 2);
    const int64_t before = gold("anna");
    EXPECT_TRUE(did("anna", "achievement_task_reward", claim));
    EXPECT_FALSE(did("anna", "achievement_task_reward", claim));
    EXPECT_EQ(gold("anna"), before + row["commonReward"]["gold"].integer());
    const auto bracelets = [this] { return server.account("anna")["bag"][std::to_string(kBracelet)].integer(); };
    EXPECT_EQ(bracelets(), 0);  // comes with the advert only
    const Json half = listOf("anna", "achievement_task_list")[kBestie];
    EXPECT_EQ(half["commonGet"].text() + half["adGet"].text() + half["status"].text(), "102");
    EXPECT_TRUE(did("anna", "achievement_task_reward", {{"taskKey", row["taskKey"]}, {"type", 1}}));
    EXPECT_EQ(bracelets(), 1);
    EXPECT_EQ(listOf("anna", "achievement_task_list")[kBestie]["status"], 0);  // the next level is ahead

    EXPECT_EQ(onBoard("week"), 60);
    now += 8 * 24 * 3600'000LL;
    EXPECT_EQ(onBoard("week"), 0);
    EXPECT_EQ(onBoard("total"), 60);
    ASSERT_TRUE(did("anna", "sendGift", gift));
    EXPECT_EQ(onBoard("week"), 60);
}

TEST_F(Relations, TheClosestStandFirst) {
    follow("anna", "cleo");
    follow("cleo", "anna");
    for (const auto& [who, num] : {std::pair{"ben", 1}, {"cleo", 2}}) {
        ASSERT_TRUE(did("anna", "sendGift", {{"propId", 40003}, {"propNum", num}, {"toAccid", who}}));
        now += 60'000;
    }
    const auto shown = [this](const char* link) {
        std::string all;
        for (const Json& one : listOf("anna", link)) all += one["accid"].text() + one["guardScore"].text() + " ";
        return all;
    };
    EXPECT_EQ(shown("can_engage_list"), "cleo20 ben10 ");
    for (const char* who : {"ben", "cleo"}) {
        ASSERT_TRUE(apply("anna", who, kBestie));
        ASSERT_TRUE(answer(who, "anna", 1));
    }
    EXPECT_EQ(shown("my_relationship"), "cleo20 ben10 ");
}

TEST_F(Relations, AFriendLendsTheNameToATitleInTheChat) {
    const auto titles = [this] {
        std::string all;
        for (const Json& one : listOf("anna", "chat_appellation_list"))
            if (one["owned"] == 1)
                all += one["id"].text() + " " + one["friendUid"].text() + " " + one["inuse"].text() + " " +
                       one["surplus_time"].text() + ";";
        return all;
    };
    const Json title{{"propId", 48003}};
    EXPECT_EQ(titles(), "");
    EXPECT_FALSE(did("anna", "set_chat_appellation", title));
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    EXPECT_EQ(titles(), "48003 ben 0 -1;");
    EXPECT_TRUE(did("anna", "set_chat_appellation", title));
    EXPECT_EQ(titles(), "48003 ben 1 -1;");
}

TEST_F(Relations, GiftsFromBeforeCountOnTheBoardAtOnce) {
    ASSERT_TRUE(did("anna", "sendGift", {{"propId", 40003}, {"propNum", 2}, {"toAccid", "ben"}, {"send_type", 1}}));
    EXPECT_EQ(onBoard("total"), 0);
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    EXPECT_EQ(onBoard("total"), 20);
}

// With the first login after it, whoever that is. The gift itself brings a title to who gives it away.
TEST_F(Relations, TheBestPairsOfAWeekGetAGiftEach) {
    ASSERT_TRUE(apply("anna", "ben", kBestie));
    ASSERT_TRUE(answer("ben", "anna", 1));
    server.account("anna").ensure("wallet").set("diamonds", 100'000);
    ASSERT_TRUE(did("anna", "sendGift", {{"propId", 40005}, {"propNum", 300}, {"toAccid", "ben"}, {"send_type", 1}}));
    const Json first = ask("anna", "social_contact_rank",
                           {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}})["data"]["rank"][0];
    EXPECT_EQ(first["info"][0]["accid"].text() + " " + first["info"][1]["accid"].text(), "anna ben");
    const int gift = int(first["reward"]["prop"][0]["id"].integer());
    auto letters = [this, gift](const char* who) {
        int count = 0;
        for (const Json& mail : listOf(who, "mail_index"))
            for (const Json& prop : mail["prop"]) count += prop["id"] == gift;
        return count;
    };
    EXPECT_EQ(letters("anna"), 0);
    now += 8 * 24 * 3600'000LL;
    for (const char* who : {"ben", "anna", "ben"}) ask(who, "userInfo");
    EXPECT_EQ(letters("anna"), 1);
    EXPECT_EQ(letters("ben"), 1);

    server.account("ben").ensure("bag").set(std::to_string(gift), 1);
    ASSERT_TRUE(did("ben", "sendGift", {{"propId", gift}, {"propNum", 1}, {"toAccid", "anna"}, {"send_type", 1}}));
    const Json titles = ask("ben", "titleList")["data"]["list"];
    EXPECT_TRUE(std::ranges::any_of(titles, [](const Json& one) { return one["id"] == 42101 && one["owned"] == 1; }));
}

// Four pairs ahead of all residents, one behind the other.
TEST_F(Relations, EachPairIsPaidForItsOwnPlace) {
    const auto name = [](const char* who, int pair) { return who + std::to_string(pair); };
    for (int pair = 1; pair <= 4; ++pair) {
        const std::string one = name("one", pair), other = name("other", pair);
        follow(one, other);
        follow(other, one);
        server.account(one).ensure("wallet").set("gold", 10'000).set("diamonds", 1'000'000);
        ASSERT_TRUE(apply(one, other, kBestie));
        ASSERT_TRUE(answer(other, one, 1));
        ASSERT_TRUE(did(one, "sendGift", {{"propId", 40005}, {"propNum", 1000 - pair}, {"toAccid", other}}));
    }
    const auto prizes = [&](const char* who) {
        std::string all;
        for (int pair = 1; pair <= 4; ++pair)
            for (const Json& mail : listOf(name(who, pair), "mail_index"))
                if (mail["title"] == "亲密榜奖励") {
                    EXPECT_NE(mail["content"].text().find("闺蜜周榜排在第" + std::to_string(pair) + "名"),
                              std::string::npos);
                    all += mail["prop"][0]["id"].text() + " ";
                }
        return all;
    };
    const Json board = ask("one1", "social_contact_rank",
                           {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}})["data"]["rank"];
    std::string promised;
    for (int row = 0; row < 4; ++row) promised += board[row]["reward"]["prop"][0]["id"].text() + " ";
    EXPECT_EQ(promised, "40101 40102 40102 40103 ");
    for (int week = 0; week < 2; ++week) {  // the second one was idle
        now += 7 * 24 * 3600'000LL;
        EXPECT_EQ(prizes("one"), "40101 40102 40102 40103 ");
        EXPECT_EQ(prizes("other"), "40101 40102 40102 40103 ");
    }
}

TEST_F(Relations, FurtherPairsGetAnotherGiftEachWeek) {
    auto gift = [this] {
        const Json board =
            ask("anna", "social_contact_rank", {{"page_num", 1}, {"type", "week"}, {"relationship", kBestie + 1}});
        return int(board["data"]["rank"][15]["reward"]["prop"][0]["id"].integer());
    };
    const int before = gift();
    now += 7 * 24 * 3600'000LL;
    EXPECT_NE(gift(), before);
    for (int one : {before, gift()}) {
        server.account("anna").ensure("bag").set(std::to_string(one), 1);
        EXPECT_TRUE(did("anna", "sendGift", {{"propId", one}, {"propNum", 1}, {"toAccid", "ben"}, {"send_type", 1}}))
            << one;
        now += 1000;
    }
}

TEST_F(Relations, ResidentsAnswerAndShowWhomTheyHave) {
    int yes = 0, no = 0;
    server.account("anna").ensure("wallet").set("gold", 1'000'000);
    for (Resident who{1}; who.number <= 12; ++who.number) {
        const std::string accid = who.accid();
        did("anna", "attentionTarget", {{"oid", accid}});
        server.account(accid).ensure("follows").push("anna");
        const size_t before = listOf("anna", "my_relationship").size();
        if (!apply("anna", accid, 1 + who.number % 3)) continue;
        pass(60);
        EXPECT_EQ(listOf(accid, "relation_request_list").size(), 0u);
        ++(listOf("anna", "my_relationship").size() > before ? yes : no);
    }
    EXPECT_GT(yes, 0);
    EXPECT_GT(no, 0);
    const Json shown = listOf("anna", "ucenter_friends", {{"other_accid", Resident{1}.accid()}});
    EXPECT_GT(shown.size(), 0u);
}

TEST_F(Relations, WhomAResidentHasHasTheResident) {
    std::set<std::tuple<std::string, std::string, int64_t>> together;
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        for (const Json& one : listOf("anna", "ucenter_friends", {{"other_accid", who.accid()}}))
            together.emplace(who.accid(), one["accid"].text(), one["friendType"].integer());
    EXPECT_GT(together.size(), 0u);
    for (const auto& [one, other, kind] : together)
        EXPECT_TRUE(together.contains({other, one, kind})) << one << " " << other << " " << kind;
}

// While a player is there, those who live here ask for relations, and give to whom they are close to.
TEST_F(Relations, ResidentsMakeAMoveByThemselves) {
    Visitor anna(server, Channel::game);
    anna.logIn("anna");
    for (Resident who{1}; who.number <= kResidents; ++who.number) {
        server.account("anna").ensure("follows").push(who.accid());
        server.account(who.accid()).ensure("follows").push("anna");
    }
    pass(4 * 3600);
    const Json asked = listOf("anna", "relation_request_list", {{"type", 1}});
    ASSERT_GT(asked.size(), 1u);
    const std::string first = asked[0]["accid"].text(), declined = asked[1]["accid"].text();
    ASSERT_TRUE(answer("anna", declined, 2));
    ASSERT_TRUE(answer("anna", first, 1));  // which gives back what there is no room for any more
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        if (who.accid() != first && who.accid() != declined) server.account(who.accid()).set("follows", Json::list());
    for (int hour = 0; hour < 240 && server.account("anna")["guards"][first].integer() == 0; ++hour) pass(3600);
    EXPECT_GT(server.account("anna")["guards"][first].integer(), 0);
    pass(24 * 3600);
    for (const Json& request : listOf("anna", "relation_request_list", {{"type", 1}}))
        EXPECT_NE(request["accid"], declined);

    const auto leaving = [this] { return listOf("anna", "relation_request_list", {{"type", 2}}).size(); };
    EXPECT_EQ(leaving(), 0u);
    for (int hour = 0; hour < 240 && !leaving(); ++hour, pass(3600))  // neither has given for long
        server.account(first).ensure("relations").ensure("anna").set("warm", 0);
    EXPECT_EQ(leaving(), 1u);
}

namespace {
// The player's screens; the partner is a resident.
struct RelationScreens : LoggedIn {
    const std::string partner = Resident{7}.accid();

    RelationScreens() {
        house.runOnServer([this](LocalServer& server) {
            const std::string me = PD::user.accid;
            server.account(me).ensure("follows").push(partner);
            server.account(partner).ensure("follows").push(me);
        });
    }
    void bond(const std::string& leaving = {}) {
        house.runOnServer([&](LocalServer& server) {
            const std::string me = PD::user.accid;
            server.shared("relations")
                .ensure("pairs")
                .set(
                    std::min(me, partner) + " " + std::max(me, partner),
                    {{"one", me}, {"other", partner}, {"kind", kBestie}, {"leaving", leaving}, {"warm", server.now()}});
        });
    }
    void beAsked() {
        house.runOnServer([this](LocalServer& server) {
            server.account(partner).ensure("bag").set(std::to_string(kBracelet), 1);
            server.scheduleResident(partner, 0.1, "apply_establish_relation",
                                    {{"friendType", kBestie}, {"otherAccid", PD::user.accid}});
        });
        driver.wait(1);
    }
    double wallet(const char* what) { return account()["wallet"][what].number(); }
    void late(const std::string& link, double seconds) {
        house.runOnServer([&](LocalServer& server) {
            server.script(link, {.action = ServerScript::Action::delay, .seconds = seconds, .times = 1});
        });
    }
    void open(int tab = 1) {
        Panels::open("SocialContactPanel", {{"selIndex", tab}});
        driver.wait(1);
        sent();
    }
    void tap(const std::string& name, double wait = 1) {
        ASSERT_TRUE(driver.tap(name)) << driver.why();
        driver.wait(wait);
    }
};

TEST_F(RelationScreens, AGiftReachesThePartnerOnceAndRaisesTheLevel) {
    bond();
    house.runOnServer(
        [this](LocalServer& server) { server.account(partner).ensure("guards").set(PD::user.accid, 49); });
    open();
    tap("btn_gift");
    const double before = PD::user.coin;
    late("sendGift", 1);
    tap("Button_send", 0.1);
    driver.wait(5.5);
    EXPECT_EQ(sent()["link sendGift"], 1);
    EXPECT_EQ(PD::user.coin, before - 500);
    EXPECT_EQ(wallet("gold"), PD::user.coin);
    EXPECT_TRUE(driver.shown("UpRelationLevel"));
    driver.wait(4);
    EXPECT_FALSE(driver.shown("UpRelationLevel"));
    EXPECT_EQ(driver.text("dearest/level"), "Lv.2");
}

TEST_F(RelationScreens, AnApplicationIsPaidOnceAlsoWhenItsScreensHaveGone) {
    change([](Json& account) { account.ensure("wallet").set("gold", 5000); });
    PD::setCoin(5000);
    open();
    tap("bar/tab2");
    tap("btn_build");
    tap("btn_send");
    EXPECT_EQ(sent()["link apply_establish_relation"], 0);  // no kind was chosen
    tap("kind_2");
    tap("btn_send");
    ASSERT_TRUE(driver.shown("PropUnEnouthPanel"));
    late("apply_establish_relation", 2);
    tap("PropUnEnouthPanel/sureBtn", 0.7);
    driver.tap("PropUnEnouthPanel/sureBtn");
    driver.node("BuildPanel")->remove();
    driver.wait(3);
    EXPECT_EQ(sent()["link apply_establish_relation"], 1);
    EXPECT_EQ(PD::user.coin, 2000);
    EXPECT_EQ(wallet("gold"), 2000);
}

TEST_F(RelationScreens, AFriendWhoWasJustMadeIsACandidate) {
    auto follow = [this](const Json& whom) { change([&](Json& account) { account.set("follows", whom); }); };
    follow(Json::list());
    open();
    tap("bar/tab2");
    tap("null_2/btn_go");
    follow(Json::list({partner}));
    driver.node("FriendsPanel")->remove();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("btn_build"));
    EXPECT_FALSE(driver.shown("null_2"));
}

TEST_F(RelationScreens, WhatBothWantToEndIsOver) {
    bond(partner);  // the other has asked first
    open();
    tap("btn_end");
    tap("Button_confirm", 1);
    EXPECT_FALSE(driver.shown("btn_force"));
    EXPECT_TRUE(driver.shown("null_1"));
}

TEST_F(RelationScreens, EndingAtOnceCostsDiamondsThatOneHas) {
    bond(PD::user.accid);
    auto rich = [](int diamonds) { PD::setDiamond(diamonds); };
    change([](Json& account) { account.ensure("wallet").set("diamonds", 150); });
    rich(99);
    open();
    tap("btn_force");
    tap("forceTipPanel/sureBtn", 2);
    EXPECT_EQ(sent()["link force_relieve"], 0);
    EXPECT_TRUE(driver.shown("ShopPanel"));
    driver.node("ShopPanel")->remove();
    rich(150);
    tap("btn_force");
    late("force_relieve", 1);
    tap("forceTipPanel/sureBtn", 0.6);
    driver.tap("btn_force");
    driver.wait(2);
    EXPECT_FALSE(driver.shown("forceTipPanel"));
    EXPECT_EQ(sent()["link force_relieve"], 1);
    EXPECT_EQ(PD::user.diamond, 50);
    EXPECT_EQ(wallet("diamonds"), 50);
    EXPECT_TRUE(driver.shown("null_1"));
}

TEST_F(RelationScreens, RequestsAreAnsweredAndTheDotGoes) {
    beAsked();
    open();
    EXPECT_TRUE(driver.shown("applyBtn/redpoint"));
    tap("bar/tab2");
    EXPECT_TRUE(driver.shown("btn_build"));
    tap("applyBtn");
    tap("btn_yes", 2);
    EXPECT_FALSE(driver.shown("btn_yes"));
    tap("ApplyPanel/closeBtn");
    EXPECT_FALSE(driver.shown("applyBtn/redpoint"));
    EXPECT_FALSE(driver.shown("btn_build"));  // no longer a friend to begin with
    tap("bar/tab1");
    EXPECT_TRUE(driver.shown("btn_gift"));
}

TEST_F(RelationScreens, ARequestIsFoundAlsoWhenItComesWhileTheWindowIsOpen) {
    open();
    tap("applyBtn");
    EXPECT_TRUE(driver.shown("ApplyPanel/null_1"));
    beAsked();
    tap("ApplyPanel/tab2");
    tap("ApplyPanel/tab1");
    EXPECT_TRUE(driver.shown("btn_yes"));
    EXPECT_FALSE(driver.shown("ApplyPanel/null_1"));
}

TEST_F(RelationScreens, AnAnswerCountsAlsoWhenItsBoxHasClosed) {
    beAsked();
    open();
    tap("applyBtn");
    late("handle_establish_apply", 1);
    tap("btn_yes", 0.1);
    driver.node("ApplyPanel")->remove();
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_gift"));
    EXPECT_FALSE(driver.shown("applyBtn/redpoint"));
}

TEST_F(RelationScreens, ALevelIsClaimedOnceAlsoWhenTheWindowCloses) {
    bond();
    house.runOnServer(
        [this](LocalServer& server) { server.account(partner).ensure("guards").set(PD::user.accid, 60); });
    open(5);
    EXPECT_TRUE(driver.shown("tab_5/redpoint"));
    const double before = PD::user.coin;
    late("achievement_task_reward", 1);
    tap("cell2/btn_get", 0.1);
    driver.tap("cell2/btn_get");
    driver.node("SocialContactPanel")->remove();
    driver.wait(3);
    EXPECT_EQ(sent()["link achievement_task_reward"], 1);
    EXPECT_EQ(PD::user.coin, before + 500);
    EXPECT_EQ(wallet("gold"), PD::user.coin);
}

TEST_F(RelationScreens, ABoardKeepsToThePeriodItWasAskedFor) {
    auto rows = [](const char* name) {
        Json all = Json::list();
        for (int i = 0; i < 20; ++i)
            all.push({{"rank", i + 1}, {"value", 100 - 10 * i}, {"info", Json::list({{{"nickname", name}}})}});
        return Json{{"code", 0}, {"data", {{"rank", all}}}};
    };
    open(3);
    tap("time2");
    house.runOnServer([&](LocalServer& server) {
        server.script("social_contact_rank",
                      {.action = ServerScript::Action::delay, .body = rows("旧的"), .seconds = 2, .times = 1});
        server.script("social_contact_rank", {.action = ServerScript::Action::reply, .body = rows("新的"), .times = 2});
    });
    // Any message may end the overlay before its request has ended.
    auto impatient = [this](const char* name) {
        if (Node* overlay = driver.node("LoadPanel")) overlay->remove();
        driver.wait(0.1);
        tap(name, 0.1);
    };
    tap("kinds/tab2", 0.1);
    impatient("kinds/tab1");  // which stands already, so that the period can change
    impatient("time1");
    impatient("kinds/tab2");
    driver.wait(3);
    EXPECT_EQ(driver.text("list_2/cell_3"), "4 新的 " + std::string(LG::weizhi) + " 70");
}

TEST_F(RelationScreens, FriendsTakePlacesOnOnesOwnProfileOnly) {
    bond();
    AM::openUserInfoPanel("");
    driver.wait(1);
    tap("UserInfoPanel/tab_5");
    EXPECT_FALSE(driver.shown("Image_player_3/Image_di"));
    tap("Image_player_3");
    tap("showBtn");
    EXPECT_EQ(driver.text("Image_player_3/Image_di/Text_nickname"), Resident{7}.nickname());
    tap("Image_player_3/Button_cancel");
    EXPECT_FALSE(driver.shown("Image_player_3/Image_di"));
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    driver.wait(0.2);
    AM::openUserInfoPanel(partner);
    driver.wait(1);
    tap("UserInfoPanel/tab_5");
    driver.tap("Image_player_10");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("RelationShowPanel"));
    EXPECT_FALSE(driver.shown("Button_cancel"));
}
}  // namespace
