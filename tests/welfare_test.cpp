// Tests the gifts for new and other players: the first seven days, rewards for stars, signing in, gift codes, and
// rating the game.

#include <set>

#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/start/Switches.h"
#include "src/features/storeRating/Evaluate.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/HallState.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"

namespace {
// --- The server

struct WelfareServer : ServerFixture {
    // The clock moves between the start and the settlement, so the match has a length in time. The
    // rank is the number of the match, which makes the settle requests of one test differ.
    void play(int length, int kills = 0) {
        ask("fight_start");
        now += 20'000;
        ask("settleWJ", {{"len", length}, {"addedLen", length}, {"kill", kills}, {"rank", ++matches_}});
    }
    // Days count from 1 here, but the stages in claim and in the box requests count from 0: day(1)
    // shows stage 0.
    Json day(int number) { return ask("novice_task")["data"]["list"][number - 1]; }
    // Returns the reply's code, where 0 means paid and another value means refused.
    int64_t claim(int stage, const char* key) {
        return ask("novice_task_reward", {{"stage", stage}, {"key", key}})["code"].integer();
    }

private:
    int matches_ = 0;
};

TEST_F(WelfareServer, TasksOfTheFirstDayPayOnceAfterTheyAreDone) {
    ask("userInfo");
    // The name is_lock reads the wrong way round: 1 marks a day that is open and 0 one that is
    // still closed.
    EXPECT_EQ(day(1)["is_lock"], 1);
    EXPECT_EQ(day(2)["is_lock"], 0);
    EXPECT_NE(claim(0, "endless_play"), 0);
    EXPECT_EQ(ask("refresh_hall")["data"]["noviceRemain"]["tips"], false);
    // The lengths are 300, 600 and 900. Together with the sign-in these three matches finish the
    // three tasks claimed below.
    for (int i = 0; i < 3; ++i) play(300 * (i + 1));
    ask("sign_reward", {{"signt", 0}});
    EXPECT_EQ(ask("refresh_hall")["data"]["noviceRemain"]["tips"], true);

    const int64_t gold = wallet("gold");
    // Finished tasks are not enough for the box; their rewards must be claimed first.
    EXPECT_NE(ask("novice_task_box", {{"stage", 0}})["code"], 0);
    for (const char* key : {"endless_play", "endless_score", "sign_reward"}) EXPECT_EQ(claim(0, key), 0) << key;
    EXPECT_NE(claim(0, "endless_play"), 0);
    // The three tasks add up to 1000 gold, and the box brings another 1000, hence 2000 further
    // down.
    EXPECT_EQ(wallet("gold"), gold + 1000);
    EXPECT_EQ(day(1)["box"]["state"], 2);
    EXPECT_EQ(ask("novice_task_box", {{"stage", 0}})["data"]["gold"], 1000);
    EXPECT_NE(ask("novice_task_box", {{"stage", 0}})["code"], 0);
    EXPECT_EQ(wallet("gold"), gold + 2000);

    // Stages -1, 7 and 99 lie outside the seven days, and stage 1 has not opened yet.
    for (int stage : {-1, 1, 7, 99}) EXPECT_NE(claim(stage, "kill_snake"), 0) << stage;
    now += kDay;
    ask("refresh_hall");  // without a new login
    EXPECT_EQ(day(2)["is_lock"], 1);
}

// A player can finish each day's tasks on that day by playing five matches, signing in with an ad and opening the free
// box.
TEST_F(WelfareServer, EachOfTheSevenDaysCanBeFinishedOnItsDay) {
    // An empty wallet shows that the tasks need no savings.
    account().ensure("wallet").set("diamonds", 0).set("gold", 0);
    for (int stage = 0; stage < 7; ++stage, now += kDay) {
        ask("userInfo");
        // Signing in is tried both with an ad and without. Neither reply is checked, so a refusal
        // of one does not fail the test here.
        ask("sign_reward", {{"signt", 2}});
        ask("sign_reward", {{"signt", 0}});  // the day of the skin
        // The first match grows with the stage, from 900 on the first day to 2400 on the seventh;
        // the other four have 700. Three kills each give 15 a day.
        for (int match = 0; match < 5; ++match) play(match ? 700 : 900 + 250 * stage, 3);
        ask("endlessSettleCurReward");
        // Team matches are written into the account instead of being played.
        account().ensure("progress").addTo("teamMatches", 2);
        const int64_t box = ask("manghe_main")["data"]["list"][0]["id"].integer();
        EXPECT_EQ(ask("manghe_choujiang", {{"themeId", box}, {"type", 1}, {"lotType", 2}})["code"], 0);
        // The copy is taken before the claims, so its amounts are the promised ones against which
        // the wallet is compared.
        const Json stageInfo = day(stage + 1);
        const int64_t before = wallet("gold"), diamonds = wallet("diamonds");
        int64_t gold = stageInfo["box"]["gold"].integer(), gems = stageInfo["box"]["diamonds"].integer();
        for (const Json& task : stageInfo["task"]) {
            // The first pass expects a payment and the second a refusal, so each reward is paid
            // exactly once.
            for (int64_t refused : {0, 1})
                EXPECT_EQ(claim(stage, task["key"].text().c_str()) != 0, refused) << stage << task["name"].text();
            gold += task["gold"].integer();
            gems += task["diamonds"].integer();
        }
        for (int64_t refused : {0, 1})
            EXPECT_EQ(ask("novice_task_box", {{"stage", stage}})["code"] != 0, refused) << stage;
        EXPECT_EQ(wallet("gold"), before + gold);
        EXPECT_EQ(wallet("diamonds"), diamonds + gems);
    }
    // The loop has moved the clock past the seventh day and everything is claimed, so the event
    // switches off.
    EXPECT_EQ(ask("refresh_hall")["data"]["noviceRemain"]["switch"], false);
}

TEST_F(WelfareServer, ASkinBoxGivesANewSkinOrPieces) {
    // Seven days in the history open the late stages without playing up to them.
    account().ensure("history").set("days", 7);
    const Json skins = ask("novice_task")["data"]["skinIds"];
    ASSERT_EQ(skins.size(), 6u);
    for (int stage : {2, 6}) {
        // The owned skins decide the draw. For stage 2 the player has all offered skins but 221
        // and must win that one. For stage 6 that skin is owned too, so any result has to turn
        // into pieces.
        Json& owned = account().ensure("skins").ensure("owned");
        for (const Json& skin : skins)
            if (!owned.contains(skin["id"]) && (stage == 6 || skin["id"] != 221)) owned.push(skin["id"]);
        const Json tasks = day(stage + 1)["task"];
        // The box opens only after its tasks are claimed, so they are entered as claimed directly.
        Json& claims = account().ensure("sevenDays").ensure("stages").ensure(std::to_string(stage));
        for (const Json& task : tasks) claims.ensure("tasks").push(task["key"]);
        const Json won = ask("novice_task_box", {{"stage", stage}})["data"]["lotterySkin"][0];
        if (stage == 2) {
            EXPECT_EQ(won["id"], 221);
            EXPECT_EQ(won["changeId"], 0);
            EXPECT_TRUE(account()["skins"]["owned"].contains(221));
        } else {
            // The pieces of a skin have its id plus 1000: skin 205 would give item 1205. A
            // changeId of 0, as in stage 2, means that the skin itself was won.
            EXPECT_EQ(won["changeId"].integer(), 1000 + won["id"].integer());
            EXPECT_EQ(itemCount(int(won["changeId"].integer())), won["changeNum"].integer());
        }
        // An opened box goes on showing the skin that was drawn.
        EXPECT_EQ(day(stage + 1)["box"]["boxReward"]["prop"][0]["id"], won["id"]);
    }
    // On day 15 the event is over, although the tasks of other stages were never claimed.
    account().ensure("history").set("days", 15);
    EXPECT_EQ(ask("refresh_hall")["data"]["noviceRemain"]["switch"], false);
}

// The last day is over, and the player opens the mail before the next login.
TEST_F(WelfareServer, ARewardThatCameByMailCantBeClaimedAgain) {
    ask("userInfo");
    account().ensure("history").set("days", 14);
    for (int i = 0; i < 3; ++i) play(300);
    EXPECT_EQ(day(1)["task"][0]["state"], 2);
    // This leaves the fourteenth day with a finished task unclaimed. Asking for the mail pays it,
    // and that must also mark the task as paid, or the claim below would pay it twice.
    now += kDay;
    EXPECT_EQ(ask("mail_index")["data"]["list"][0]["gold"], 1000);
    EXPECT_NE(claim(0, "endless_play"), 0);
    EXPECT_EQ(ask("refresh_hall")["data"]["noviceRemain"]["switch"], false);
}

TEST_F(WelfareServer, BothRewardsForStarsArePaidOnce) {
    account().ensure("starWelfare");
    ask("star_index");
    // Three stars reach the first daily step but not the one at 5, so the request for 5 is
    // refused.
    account().ensure("starWelfare").ensure("day").set("stars", 3);
    const int64_t gold = wallet("gold");
    // With type 0, special chooses between the plain and the luxury reward of a daily step. Each
    // is claimed separately, so taking one must not use up the other.
    auto take = [&](int num, int type, int special) {
        return ask("star_reward", {{"num", num}, {"type", type}, {"special", special}})["code"].integer();
    };
    EXPECT_EQ(take(3, 0, 0), 0);
    EXPECT_NE(take(3, 0, 0), 0);
    EXPECT_EQ(take(3, 0, 1), 0);
    EXPECT_NE(take(5, 0, 0), 0);
    EXPECT_NE(take(10, 1, 0), 0);
    EXPECT_EQ(wallet("gold"),
              gold + Economy::goods("stars.day.1.plain").gold + Economy::goods("stars.day.1.luxury").gold);
    EXPECT_EQ(ask("refresh_hall")["data"]["star_status"], 1);  // the first step
    account().ensure("starWelfare").ensure("season").set("stars", 8);
    EXPECT_EQ(ask("star_index")["data"]["seasonStar"], 8);
    // The daily steps start afresh the next day, with status 0 for the first one.
    now += kDay;
    EXPECT_EQ(ask("star_index")["data"]["dailyTask"][0]["status"], 0);
}

TEST_F(WelfareServer, ASignInDayShowsHowItWasClaimed) {
    // Claims one day for each way given and then returns the list as it looks on the day after the
    // last claim.
    auto sign = [&](std::initializer_list<int> ways) {
        for (int way : ways) {
            EXPECT_EQ(ask("sign_reward", {{"signt", way}})["code"], 0);
            now += kDay;
        }
        return ask("sign_index")["data"]["sign"];
    };
    // Way 0 is the plain sign-in and leaves status 1; way 2, with an ad, leaves status 2. Five
    // claims leave the sixth day open, and its reward is still the effect.
    const Json week = sign({0, 2, 0, 2, 2});
    EXPECT_EQ(week[0]["status"], 1);
    EXPECT_EQ(week[1]["status"], 2);
    EXPECT_EQ(week[5]["reward"][0]["type"], 4);  // a kill effect
    // Two more claims complete the seven days, so this list belongs to the next week. Its sixth
    // reward has type 1 instead of 4, now that the account owns 2002.
    const Json next = sign({0, 0});
    EXPECT_TRUE(account()["skins"]["owned"].contains(2002));
    EXPECT_EQ(next[5]["reward"][0]["type"], 1);
}

TEST_F(WelfareServer, EachWeekOfTheSignInEndsWithAnotherSkin) {
    const auto lastDay = [this] { return ask("sign_index")["data"]["sign"][6]["reward"][0]["val"]; };
    std::set<int64_t> won;
    for (int week = 0; week < 5; ++week) {
        // The skin is read on the first day of the week. It must be the one paid on the seventh,
        // whatever happens in between.
        const Json promised = lastDay();
        for (int day = 0; day < 6; ++day, now += kDay) ask("sign_reward", {{"signt", 0}});
        EXPECT_EQ(lastDay(), promised);
        now += kDay;  // the skin stays the same if the player misses a day
        EXPECT_EQ(ask("sign_reward", {{"signt", 0}})["data"]["reward"]["skins"][0]["skin_id"], promised);
        // The list still shows the paid skin for the rest of that day. Another one may appear only
        // after the clock moves on, at the end of the loop.
        EXPECT_EQ(lastDay(), promised);
        EXPECT_TRUE(account()["skins"]["owned"].contains(promised));
        won.insert(promised.integer());
        now += kDay;
    }
    // Five weeks must give five different skins; a set would swallow a repeated one.
    EXPECT_EQ(won.size(), 5u);
}

TEST_F(WelfareServer, GiftCodesWorkOnceAndStreamersCodesHaveACooldown) {
    auto claimCode = [&](const char* code, const char* accid = "100001") {
        return ask("wx_gift_bag", {{"exchangeCode", code}}, accid)["code"].integer();
    };
    EXPECT_NE(ask("gift_bag_preview", {{"exchangeCode", "nothing"}})["code"], 0);
    // The stock falls from 80 to 79 with the one successful claim; the refused second claim must
    // not reduce it.
    EXPECT_EQ(ask("gift_bag_preview", {{"exchangeCode", "早睡早起"}})["data"]["remain"], 80);
    EXPECT_EQ(claimCode("早睡早起"), 0);
    EXPECT_EQ(claimCode("早睡早起"), -3004);
    const Json preview = ask("gift_bag_preview", {{"exchangeCode", "早睡早起"}})["data"];
    EXPECT_EQ(preview["remain"], 79);
    // This is the remaining time in seconds, 30 days, and not a point in time. Once it has run out
    // it reads 0, as the second player sees below.
    EXPECT_EQ(preview["expireAt"], 30 * 24 * 3600);
    EXPECT_EQ(preview["received"], true);

    EXPECT_EQ(ask("gift_bag_preview", {{"exchangeCode", "xiaoju"}})["code"], 0);  // in small letters
    EXPECT_EQ(claimCode("XiaoJu"), 0);
    EXPECT_EQ(claimCode("xiaoju"), -3004);
    // Case does not matter in a code, so this is the code claimed above. After a claim, the
    // preview of a streamer's code fails with its own number, while the ordinary code above still
    // shows its data with a received mark.
    EXPECT_EQ(ask("gift_bag_preview", {{"exchangeCode", "XIAOJU"}})["code"], -4001);
    // This code was never claimed. The claim of the other streamer's code blocks it for 86400
    // seconds, one day, after which it works.
    EXPECT_EQ(claimCode("MANMAN"), -3004);
    EXPECT_EQ(ask("gift_bag_preview", {{"exchangeCode", "MANMAN"}})["data"]["cd"], 86400);
    now += kDay;
    EXPECT_EQ(claimCode("MANMAN"), 0);
    now += 30 * kDay;
    EXPECT_EQ(ask("gift_bag_preview", {{"exchangeCode", "早睡早起"}}, "100002")["data"]["expireAt"], 0);
    EXPECT_EQ(claimCode("早睡早起", "100002"), -3004);
    now += 30 * kDay;  // another season
    // The second player was refused for the expiry alone and can claim in the new season. The
    // first has already received this code and stays refused, even though it runs again.
    EXPECT_EQ(claimCode("早睡早起", "100002"), 0);
    EXPECT_EQ(claimCode("早睡早起"), -3004);
}

TEST_F(WelfareServer, ARatingIsRewardedOnceAndEndsTheQuestions) {
    // The product is zero unless the question is shown and also offers a reward, so 1 stands for
    // both at once.
    auto questions = [&] {
        const Json rating = ask("userInfo")["data"]["evaluate"];
        return rating["show"].integer() * rating["prop_num"].integer();
    };
    // The question comes on the first three days. propSave notes that it was asked, which silences
    // it for the rest of the day, and the fourth day brings none.
    for (int day = 1; day <= 4; ++day, now += kDay) {
        EXPECT_EQ(questions(), day < 4) << day;
        if (day < 4) ask("propSave");
        EXPECT_EQ(questions(), 0);
    }
    // Resetting the count brings the question back on the same day, so the silence after
    // evaluate_save below comes from the rating and not from the limit.
    account().ensure("rating").set("asked", 0);
    EXPECT_EQ(questions(), 1);
    const size_t mails = ask("mail_index")["data"]["list"].size();
    // Two saved ratings may add only one mail.
    for (int i = 0; i < 2; ++i) ask("evaluate_save");
    EXPECT_EQ(ask("mail_index")["data"]["list"].size(), mails + 1);
    EXPECT_EQ(questions(), 0);
}

TEST_F(WelfareServer, TheWelcomeMailHasAValidGiftCode) {
    // The welcome mail goes to new players, so the account must not count as a veteran. The code
    // named in its text has to be one that the server accepts.
    account().set("veteran", false);
    const std::string text = ask("mail_index")["data"]["list"][0]["content"].text();
    ASSERT_NE(text.find("NIHAO2027"), text.npos);
    EXPECT_EQ(ask("wx_gift_bag", {{"exchangeCode", "NIHAO2027"}})["code"], 0);
}

TEST_F(WelfareServer, AtMostOneEventPosterOpensEachDay) {
    account().set("veteran", false).set("history", Json::object());
    now += 14 * kDay;  // the themed skins' weeks
    std::set<std::string> seen;
    // Each login adds one digit. The three posters take turns, so seven days read 1231231.
    std::string posterIds;  // numbers of the posters of the seven days
    for (int day = 1; day <= 14; ++day, now += kDay) {
        SCOPED_TRACE(day);
        std::vector<std::string> posters;
        auto add = [&](bool due, const std::string& name) {
            if (due) posters.push_back(name);
        };
        const Json login = ask("userInfo")["data"], hall = ask("refresh_hall")["data"];
        posterIds += login["popupConfig"][0]["popupId"].text();
        // The replies mark a due poster in different ways. A popup_num above 0 or a popupStatus of
        // 1 means due, while dailyPopup, popup in the divination data and firGiftPopup mean due
        // when they are 0.
        for (const Json& event : login["temporaryActivities"])
            add(event["popup_num"].integer() > 0, event["title"].text());
        add(login["luckLottery"]["popupStatus"] == 1, "lucky");
        add(hall["zqAct"]["dailyPopup"] == 0, "moon");
        // The seven days' own window is due, with 0, up to day 7; from day 8 on the field is 1.
        EXPECT_EQ(hall["noviceRemain"]["dailyPopup"], int(day > 7));
        add(hall["divinationAct"]["popup"] == 0, "divination");
        add(!account()["popups"].empty(), "family");
        // Emptying the list makes the next day count only what is added on that day.
        account().set("popups", Json::list());
        add(hall["yi_yuan"]["popup"].flag(), "one yuan");
        add(hall["firGiftPopup"] == 0, "first recharge");
        EXPECT_LE(posters.size(), day <= 7 ? 0u : 1u);  // no event opens a window in a player's first week
        seen.insert(posters.begin(), posters.end());
        // A second refresh on the same day must report these windows as shown, or they would open
        // again whenever the hall is entered.
        const Json again = ask("refresh_hall")["data"];
        EXPECT_EQ(again["noviceRemain"]["dailyPopup"], 1);
        EXPECT_EQ(again["zqAct"]["dailyPopup"], 1);
        EXPECT_EQ(again["divinationAct"]["popup"], 1);
    }
    // Without this lower bound, a server that shows no poster at all would pass the limit above.
    EXPECT_GE(seen.size(), 4u);
    EXPECT_EQ(posterIds.substr(0, 7), "1231231");
}

// --- The screens

class WelfareTest : public LoggedIn {
protected:
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << name << ": " << driver.why(); }
    void open(const std::string& panel, const Json& para = {}) {
        Panels::open(panel, para);
        driver.wait(1);
    }
    bool isOpen(const std::string& name) { return MainScene::root()->find(name) != nullptr; }
    // Wraps the data as a successful reply. A failed ASSERT leaves only this helper, and the test
    // itself goes on.
    void scriptReply(const std::string& link, const Json& data) {
        ASSERT_EQ(play("reply " + link + " " + Json{{"code", 0}, {"data", data}}.dump()), "");
    }
    void confirm() {
        EXPECT_TRUE(driver.waitFor("sureBtn"));
        driver.wait(1);
        tap("sureBtn");
        driver.wait(0.5);
    }
    static Json task(int state, const char* key = "kill_snake") {
        return {{"name", "击败"}, {"complete", 1}, {"need", 3}, {"gold", 5}, {"state", state}, {"key", key}};
    }
    // As on the server, is_lock is 1 for an open stage.
    static Json stage(bool open, std::initializer_list<Json> tasks, Json box) {
        return {{"is_lock", int(open)}, {"task", Json::list(tasks)}, {"box", std::move(box)}};
    }
};

TEST_F(WelfareTest, SevenDaysOpenAtAClaimableStageAndUpdateTheHall) {
    const Json shut{{"state", 0}}, done{{"state", 1}};
    // The text of the first card tells which stage the panel chose. In the second case the locked
    // third stage has a claimable task, which must neither be chosen nor light the hint. In the
    // third everything is claimed and the icon goes off; in the fourth a claimable box keeps it
    // on.
    struct {
        Json list;
        const char* firstCard;  // the text of the first card
        bool onoff, tips;
    } cases[] = {
        {Json::list({stage(true, {task(0)}, shut), stage(true, {task(2)}, shut)}), "2/2", true, true},
        {Json::list({stage(true, {task(1)}, done), stage(true, {task(0)}, shut), stage(false, {task(2)}, shut)}), "2/2",
         true, false},
        {Json::list({stage(true, {task(1)}, done)}), "1/1", false, false},
        {Json::list({stage(true, {task(1)}, {{"state", 2}})}), "1/1", true, true},
    };
    for (auto& testCase : cases) {
        // The tasks of stage i get i + 1 for both progress numbers, so a card reading 2/2 belongs
        // to the second stage.
        for (int i = 0; i < int(testCase.list.size()); ++i)
            testCase.list.item(i).ensure("task").item(0).set("complete", i + 1).set("need", i + 1);
        scriptReply("novice_task", {{"list", testCase.list}});
        open("Day7HappyPanel");
        EXPECT_EQ(PD::day7Icon.onoff, testCase.onoff);
        EXPECT_EQ(PD::day7Icon.tips, testCase.tips);
        EXPECT_EQ(driver.text("card_1/progress"), testCase.firstCard);
        tap("Day7HappyPanel/btn_close");
    }
    // A task that is ready to claim still shows as locked when its stage has not opened.
    scriptReply("novice_task", {{"list", Json::list({stage(true, {task(0)}, shut), stage(false, {task(2)}, shut)})}});
    playAll({"open Day7HappyPanel", "wait 1", "tap tab_2", "expect text card_1 击败 * 未解锁",
             "tap Day7HappyPanel/btn_close"});
    // Data of the wrong shape must leave a panel that opens and can be closed: text for an object,
    // no list, a number for a stage, a stage without tasks, a number for the skins.
    for (const char* broken : {R"("no")", "{}", R"({"list":[7,{}]})", R"({"list":[{"is_lock":1}],"skinIds":3})"}) {
        ASSERT_EQ(play(std::string(R"(reply novice_task {"code":0,"data":)") + broken + "}"), "");
        open("Day7HappyPanel");
        tap("Day7HappyPanel/btn_close");
    }
}

TEST_F(WelfareTest, EveryThirdTaskRewardNeedsAnAd) {
    PD::day7AdvInterval = 3;
    scriptReply("novice_task_reward", {{"gold", 7}, {"prop", Json::list({{{"id", TM::ID_TICKET}, {"num", 2}}})}});
    for (int claimed : {0, 1, 2}) {
        // One task is ready and the rest are claimed. With an interval of 3, claims one and two
        // are free, and the third, with two already made, needs the ad.
        Json tasks = Json::list({task(2)});
        for (int i = 0; i < claimed; ++i) tasks.push(task(1));
        scriptReply("novice_task",
                    {{"list", Json::list({{{"is_lock", 1}, {"task", tasks}, {"box", {{"state", 0}}}}})}});
        // The phone reports that the ad failed. The third claim must then send no request and add
        // no coins, while the first two don't depend on the ad.
        ASSERT_EQ(play(R"(reply AD {"result":1,"message":"没有广告"})"), "");
        open("Day7HappyPanel");
        app.sent();
        const double coins = PD::user.coin;
        tap("card_1/btn_claim");
        driver.wait(1);
        const bool needsAd = claimed == 2;
        EXPECT_EQ(app.takeSent("novice_task_reward"), !needsAd) << claimed;
        EXPECT_EQ(PD::user.coin, coins + (needsAd ? 0 : 7));
        if (!needsAd) confirm();
        while (Node* boxes = Panels::layer()->child("ManghePanel")) boxes->remove();
        tap("Day7HappyPanel/btn_close");
    }
}

TEST_F(WelfareTest, TheSkinDrawStopsAtTheWonSkinBeforeItCloses) {
    const Json skins =
        Json::list({{{"id", 2}}, {{"id", 205}}, {{"id", 14}}, {{"id", 213}}, {{"id", 230}}, {{"id", 221}}});
    ASSERT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    struct {
        int won;
        double seconds;
    } cases[] = {{205, 190 / 60.}, {221, 270 / 60.}, {2, 290 / 60.}};
    // One entry further in the list of skins takes 20/60 seconds more. Skin 205 is second and
    // takes 190/60; 221, four places on, takes 270/60. Skin 2 stands first but is reached after
    // 221, in 290/60.
    for (const auto& testCase : cases) {
        scriptReply(
            "novice_task_box",
            {{"diamonds", 4},
             {"lotterySkin",
              Json::list({{{"id", testCase.won}, {"num", 1}, {"changeId", 1000 + testCase.won}, {"changeNum", 30}}})}});
        open("SkinLotteryPanel", {{"stage", 2}, {"skinIds", skins}});
        const double diamonds = PD::user.diamond;
        tap("btn_roll");
        ASSERT_TRUE(driver.waitUntil([&] { return PD::user.diamond == diamonds + 4; }, 3));  // credited at once
        // Stops 0.2 seconds before the draw ends. Until then the close button gives only a
        // message; afterwards the panel must close by itself within 1.2 seconds.
        driver.wait(testCase.seconds - 0.2);
        playAll({"tap SkinLotteryPanel/btn_close", "expect text TipPanel 马上就揭晓啦"});
        EXPECT_TRUE(isOpen("SkinLotteryPanel"));
        EXPECT_TRUE(driver.waitUntil([&] { return !isOpen("SkinLotteryPanel"); }, 1.2)) << testCase.won;
        confirm();
    }
}

TEST_F(WelfareTest, TheFirstVisitShowsAGuideOnce) {
    for (auto [panel, lock, text] :
         {std::tuple{"Day7HappyPanel", PD::funcEnums::ActDay7Happy, "*七天七道彩虹*"},
          {"MoonActivityPanel", PD::funcEnums::ActMidAutumnFestival, "*月亮一晚比一晚圆*"}}) {
        SCOPED_TRACE(panel);
        // The state is set once for both openings, so the first opening has to end it, or the
        // guide would show again.
        PD::setFuncState(lock, PD::funcLockStateEnums::FirstIn);
        for (bool first : {true, false}) {
            open(panel);
            EXPECT_EQ(driver.shown("FirstInGuidePanel"), first);
            if (first) {
                EXPECT_TRUE(App::matchesPattern(text, driver.text("FirstInGuidePanel")));
            }
            Panels::layer()->find(panel)->remove();
        }
    }
}

TEST_F(WelfareTest, ABoxShowsTheWonItemsAndWhatReplacedThem) {
    // The three kinds of result are pieces with the new total and the number needed, a new skin,
    // and a skin already owned that was exchanged for 20 pieces.
    const Json pieces{{"id", 1232}, {"num", 3}, {"ownSkin", 0}, {"afterNum", 7}, {"comDebrisNeed", 30}},
        skin{{"id", 205}, {"num", 1}}, owned{{"id", 221}, {"num", 1}, {"changeId", 1221}, {"changeNum", 20}};
    // The list of days comes from the server here, so the three tasks must count as claimed before
    // the box can be tapped. Only the reply for the box is scripted.
    playAll({R"(account sevenDays.stages.0.tasks ["endless_play", "endless_score", "sign_reward"])"});
    scriptReply("novice_task_box", {{"gold", 7},
                                    {"diamonds", 4},
                                    {"prop", Json::list({{{"id", 45001}, {"num", 2}}})},
                                    {"lotterySkin", Json::list({pieces, skin, owned})}});
    // The pieces show their progress as 7/30, the new skin shows x1, and the owned skin appears
    // only as the x20 pieces that replaced it.
    playAll(
        {"open Day7HappyPanel", "tap Day7HappyPanel/box", "wait 3",
         "expect text rewardPanel3 x4 钻石 x7 金币 x2 复活卡 x3 月兔团团碎片 7/30 x1 气鼓鼓河豚 x20 招财金蟾碎片*"});
}

TEST_F(WelfareTest, TheCodePreviewShowsTimeAndStock) {
    // A value of -1 means no limit. Times are rounded down: 90000 seconds are 1 day and 1800 are 0
    // hours; the time may also come as text. A stock of 99 is shown as a number, but 100 just as
    // plentiful. A received code shows its own message, even if it has expired, and is the one
    // case without a confirm button.
    struct {
        Json record;
        const char *text, *tip;
        bool canClaim;
    } cases[] = {{{{"expireAt", -1}, {"remain", -1}}, "当前库存：充足", "", true},
                 {{{"expireAt", -1}, {"remain", -1}, {"visitAdRequired", true}}, "当前库存：充足", "", true},
                 {{{"expireAt", "90000"}, {"remain", 99}}, "该礼包码在1天后过期，当前库存：99", "", true},
                 {{{"expireAt", 1800}, {"remain", 100}}, "该礼包码在0小时后过期，当前库存：充足", "", true},
                 {{{"expireAt", 0}, {"remain", 5}}, "", "tip_timeout", true},
                 {{{"expireAt", 60}, {"remain", 0}}, "", "tip_out_of_stock", true},
                 {{{"expireAt", 0}, {"received", true}}, "你已领取过礼包码，不能重复领取", "", false}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.record.dump());
        open("ExchangeCodePreview", {{"exchangeCode", "x"}, {"data", testCase.record}});
        // The text counts only while its node is visible, so a hidden node matches the empty text
        // in the table.
        EXPECT_EQ(driver.shown("Node_enough") ? driver.text("Node_enough") : "", testCase.text);
        for (const char* tip : {"tip_timeout", "tip_out_of_stock"})
            EXPECT_EQ(driver.shown(tip), tip == std::string(testCase.tip));
        EXPECT_EQ(driver.shown("Button_confirm"), testCase.canClaim);
        EXPECT_EQ(driver.shown("Image_ad"), testCase.record["visitAdRequired"].flag());
        tap("Button_cancel");
    }
    PD::setVipTime(90);
    // This record asks for an ad, but a VIP must not see the mark for it.
    open("ExchangeCodePreview", {{"exchangeCode", "x"}, {"data", cases[1].record}});
    EXPECT_FALSE(driver.shown("Image_ad"));
}

TEST_F(WelfareTest, ACodeClaimedWithoutAReplyIsNotOfferedAgain) {
    open("ExchangeCodeInput");
    // The unknown code leaves the input open for another try. The claim of the valid code reaches
    // the server, but its reply is lost, so only a new look at the code can tell the game that it
    // was received.
    playAll({"type TextField_1 SNAKE", "tap Button_confirm", "expect text TipPanel 没有这个礼包码*",
             "type TextField_1 早睡早起", "expect text TextField_1 早睡早起", "tap Button_confirm", "wait 1",
             "lose wx_gift_bag", "tap Button_confirm"});
    EXPECT_TRUE(driver.waitUntil([&] { return !driver.shown("Button_confirm"); }, 30));
    EXPECT_EQ(driver.text("Node_enough"), "你已领取过礼包码，不能重复领取");
    EXPECT_FALSE(app.takeSent("phone AD"));
}

TEST_F(WelfareTest, AStreamersPageShowsTheStateOfTheCode) {
    // The cooldown is rounded up: 90000 seconds give 2 days, 3601 give 2 hours and 61 give 2
    // minutes, while 59 stay seconds. An empty stock or an expired code takes precedence over the
    // cooldown.
    struct {
        int64_t expireAt, remain, cd;
        const char* text;  // "" if it can be claimed
    } cases[] = {{90, 5, 0, ""},
                 {-1, -1, 0, ""},  // never expires
                 {90, 5, 90000, "因您之前已兑换的礼包码使得账号处在冷却期，2天后才可兑换本页礼包码"},
                 {90, 5, 3601, "2小时后"},
                 {90, 5, 61, "2分钟后"},
                 {90, 5, 59, "59秒后"},
                 {90, 0, 59, "当前9个礼包码已全部领完，\n请联系主播以获得更多的奖励！"},
                 {0, 0, 59, "该礼包码已失效！\n请联系主播以获得更多奖励！"}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.text);
        // The gifts are pairs of id and number, divided by a bar: "6,5|1110,1" makes two entries,
        // the first with x5 and the second with x1.
        Panels::open("NewLiveGiftPanel", {{"exchangeCode", "x"},
                                          {"data",
                                           {{"expireAt", testCase.expireAt},
                                            {"remain", testCase.remain},
                                            {"cd", testCase.cd},
                                            {"allremain", 9},
                                            {"anchorCode", "77"},
                                            {"anchorName", "慢慢"},
                                            {"props", "6,5|1110,1"}}}});
        // The wait is short because the cooldown runs on, and 59 seconds would soon read 58.
        driver.wait(0.1);
        EXPECT_EQ(driver.text("ListView_1"), "x5 1天 x1");
        EXPECT_EQ(driver.text("liveNode"), "[主播]慢慢 [ID]77 复制");
        EXPECT_EQ(driver.text("giftId"), "礼包码  x");
        EXPECT_FALSE(driver.shown("claimed"));
        EXPECT_EQ(driver.shown("giftTimeTitle5"), testCase.expireAt == 0);
        EXPECT_EQ(driver.shown("Button_double"), !*testCase.text);
        // Looks for a part of the text, so a row may give just the time. An empty text matches
        // anything; the button check above covers those rows.
        EXPECT_NE(driver.text("giftState").find(testCase.text), std::string::npos) << driver.text("giftState");
        driver.wait(1);
        tap("NewLiveGiftPanel/Button_close");
    }
    // Platform 4 shows the official label instead of a streamer's name and ID. After opening, 2.2
    // seconds have passed at the first check of the button, beyond the cooldown of 2; at the
    // second it is 3.7, beyond the expiry at 3.
    open("NewLiveGiftPanel",
         {{"exchangeCode", "x"},
          {"data", {{"expireAt", 3}, {"remain", 5}, {"cd", 2}, {"platform", 4}, {"anchorCode", "77"}}}});
    EXPECT_EQ(driver.text("liveNode"), "【Morvane官方】");
    driver.wait(1.2);
    EXPECT_TRUE(driver.shown("Button_double"));  // without a new request
    driver.wait(1.5);
    EXPECT_FALSE(driver.shown("Button_double"));
}

TEST_F(WelfareTest, AStreamersGiftCanBeClaimedAgainAfterALostConnection) {
    open("NewLiveGiftPanel", {{"exchangeCode", "x"}, {"data", {{"expireAt", 900}, {"remain", 5}, {"props", "6,5"}}}});
    // At first both the claim and the preview after it fail, so the button must come back without
    // a claimed mark. Then the claim succeeds and the preview fails again; the claim's own reply
    // must be enough to show the gift as claimed.
    playAll({"fail wx_gift_bag", "fail gift_bag_preview", "tap Button_double", "wait 5",
             "expect text Button_double 领取*", "expect no img_State", "clear", "fail gift_bag_preview",
             R"(reply wx_gift_bag {"code":0,"data":{"gold":5}})", "tap Button_double", "wait 5",
             "expect text NewLiveGiftPanel/claimed *已领取*", "expect no Button_double"});
}

TEST_F(WelfareTest, AStreamersGiftNeedsNoAdForVips) {
    const Json gift{{"expireAt", 90}, {"remain", 5}, {"anchorCode", "77"}, {"props", "6,5"}};
    // A gift without an ad shows the plain button. One that needs an ad shows the ad mark, or the
    // VIP mark in its place.
    for (auto [advert, vip, marks] :
         {std::tuple{false, false, "plain "}, {true, false, "forAd ad "}, {true, true, "forAd vip "}}) {
        PD::setVipTime(vip ? 90 : 0);
        open("NewLiveGiftPanel", {{"exchangeCode", "x"}, {"data", Json(gift).set("visitAdRequired", advert)}});
        std::string shown;
        for (const char* mark : {"plain", "forAd", "ad", "vip"})
            if (driver.shown(std::string("Button_double/") + mark)) shown += std::string(mark) + " ";
        EXPECT_EQ(shown, marks);
        app.sent();
        tap("liveNode/btn_copy");
        // The streamer's code, 77, is what goes to the clipboard, not the gift code x.
        EXPECT_TRUE(app.takeSent("phone copyToClipBoard*77*"));
        tap("Button_double");
        driver.wait(0.5);
        EXPECT_EQ(app.takeSent("phone AD"), advert);  // a VIP's phone answers at once, without an ad
        tap("NewLiveGiftPanel/Button_close");
    }
}

TEST_F(WelfareTest, ARatingIsThankedForOnce) {
    open("NewLiveGiftPanel", {{"exchangeCode", "x"}, {"data", {{"expireAt", 90}, {"remain", 5}}}});
    open("EvaluateSaveSurprisesGift");
    app.sent();
    tap("EvaluateSaveSurprisesGift/Button_cancel");
    EXPECT_FALSE(app.takeSent("click_but"));  // this button is not counted
    EXPECT_TRUE(PD::evaluate_from_code);
    for (bool thanks : {true, false}) {
        // Going to the background and back stands for the visit to the rating page. The first
        // return opens the thanks, and the second must not repeat them.
        driver.background(5);
        driver.wait(1);
        EXPECT_EQ(isOpen("EvaluateSaveSurprisesGiftTips"), thanks);
        if (thanks) tap("EvaluateSaveSurprisesGiftTips/Button_confirm");
    }
}

TEST_F(WelfareTest, StarWelfareClosesIfItHasEnded) {
    // The error reply must close the panel again without a tap.
    ASSERT_EQ(play(R"(reply star_index {"code":-40004,"message":"活动已结束"})"), "");
    open("AddstarAward");
    EXPECT_FALSE(isOpen("AddstarAward"));
    // A successful reply without any fields must still open the panel on its default page.
    scriptReply("star_index", Json::object());
    open("AddstarAward");
    EXPECT_TRUE(driver.shown("AddstarAward/default"));
    tap("AddstarAward/closeBtn");
}
}  // namespace
