// Tests how the server settles matches against the computer: each match once, for the time that it took, and only with
// results that are possible.
#include "server/Economy.h"
#include "server/features/Locks.h"
#include "server/Goods.h"
#include "server/Players.h"
#include "tests/server_fixture.h"

namespace {
// Plays matches by sending the game's requests to the server and moving the clock by hand, so that
// a test decides how long each match lasted. begin() opens a match, pass() lets it run, and a
// settle link then reports its result. The tests judge the server by the gold, history and records
// that this leaves.
struct SoloMatches : ServerFixture {
    void pass(int64_t seconds) { now += seconds * 1000; }
    // Begins a match like the game does: first with the mode's own link, then with the link that the arena requests.
    void begin(const char* startLink, const char* arenaLink, const std::string& name, Json params = Json::object()) {
        // With an empty start link, room keeps the value of the previous match. The name is added
        // only afterwards, so the first request goes without it.
        if (*startLink) room = ask(startLink, params)["data"]["roomId"];
        ask(arenaLink, params.set("match", name));
    }
    int64_t played() { return account()["history"]["matches"].integer(); }
    int64_t best(const char* board) { return scoreOf(server, "100001", board); }

    Json room;
};
}  // namespace

TEST_F(SoloMatches, SettlesEachMatchOnceForItsOwnTime) {
    const Json pipe{{"model", "pipeline"}};
    // Returns the gold gained, or -1 if the report was refused, and whether the server knew the
    // report already.
    const auto goldForLosing = [&](const char* match) {
        const int64_t gold = wallet("gold");
        const Json reply = ask("more_model_settle", Json(pipe).set("match", match).set("isWin", 0));
        return std::pair(reply["code"] == 0 ? wallet("gold") - gold : -1, reply["repeated"].flag());
    };
    begin("more_model_start", "more_model_resurrection_popup", "first", pipe);
    pass(60);
    begin("", "more_model_resurrection_popup", "second", pipe);  // the player plays again
    pass(30);
    ask("more_model_resurrection_popup", Json(pipe).set("match", "second"));  // continues the second match
    pass(30);
    begin("fight_start", "fight_resurrection_popup", "third");
    pass(600);
    // The matches ran from 0 to 60 and from 60 to 120 seconds, so both pay the same, although they
    // are reported at 720 seconds. Continuing the second one at 90 seconds doesn't start it anew.
    EXPECT_EQ(goldForLosing("first"), std::pair(int64_t(100), false));
    EXPECT_EQ(goldForLosing("second"), std::pair(int64_t(100), false));
    // A repeated report succeeds but pays nothing. The third match belongs to another mode and the
    // last one never began, so both are refused and only two count as played.
    EXPECT_EQ(goldForLosing("first"), std::pair(int64_t(0), true));
    EXPECT_EQ(goldForLosing("third"), std::pair(int64_t(-1), false));
    EXPECT_EQ(goldForLosing("never"), std::pair(int64_t(-1), false));
    EXPECT_EQ(played(), 2);
    EXPECT_EQ(best("pipeline"), 0) << "a lost match counts as a record";
    ask("more_model_adSettle", {{"match", "first"}});
    EXPECT_EQ(account()["alone"][1]["claimed"], false);  // the ad for the second match can still be watched
}

TEST_F(SoloMatches, AllModesAcceptLateReports) {
    struct {
        const char *startLink, *arenaLink, *settleLink, *adLink;
        Json result;
    } modes[] = {
        {"fight_start",
         "fight_resurrection_popup",
         "settleWJ",
         "endlessSettleCurReward",
         {{"len", 900}, {"kill", 2}, {"rank", 3}}},
        {"",
         "survival_resurrection_popup",
         "settleSC",
         "surviveSettleCurReward",
         {{"score", 900}, {"kill", 2}, {"time", 90}}},
        {"big_fight_roomId",
         "big_fight_resurrection_popup",
         "big_fight_settle",
         "big_fight_adSettle",
         {{"gear", 0}, {"score", 10}, {"gameTime", 80}}},
        {"more_model_start",
         "more_model_resurrection_popup",
         "more_model_settle",
         "more_model_adSettle",
         {{"model", "baping"}, {"isWin", 1}}},
    };
    // Opens all matches before the first report, so the endless one is settled 1200 seconds after
    // its start. The settle link serves as the match's name, which makes it unique among the
    // modes.
    for (auto& mode : modes) {
        begin(mode.startLink, mode.arenaLink, mode.settleLink);
        mode.result.set("match", mode.settleLink).set("roomId", room);
        pass(300);
    }
    for (const auto& mode : modes) {
        const int64_t gold = wallet("gold"), matches = played();
        EXPECT_EQ(ask(mode.settleLink, mode.result)["code"], 0) << mode.settleLink;
        EXPECT_GT(wallet("gold"), gold) << mode.settleLink;
        EXPECT_EQ(ask(mode.settleLink, mode.result)["repeated"], true) << mode.settleLink;
        EXPECT_EQ(played(), matches + 1) << mode.settleLink;
        const int64_t paid = wallet("gold");
        // If the settlement paid 50, the wallet must stand 50 above paid after both requests: the
        // first one adds the reward again and the second one nothing.
        for (const bool again : {false, true}) {  // the ad doubles the reward, once
            EXPECT_EQ(ask(mode.adLink, {{"match", mode.settleLink}})["repeated"].flag(), again) << mode.adLink;
            EXPECT_EQ(wallet("gold") - paid, paid - gold) << mode.adLink;
        }
    }
    EXPECT_EQ(best("survival"), 900);
}

TEST_F(SoloMatches, ProtectsBeginnersAtTheStartOfAMatch) {
    std::string protectedSeconds;
    for (int match = 0; match < 7; ++match) {
        protectedSeconds += ask("fight_start")["data"]["special_config"]["notDead"].text();
        pass(100);
        ask("settleWJ", {{"len", 100 + match}});
    }
    // One digit per match: no protection in the first match, 6 seconds in the second to fifth, and
    // none from the sixth on.
    EXPECT_EQ(protectedSeconds, "0666600");
}

// The game sends two reports of a melee. Each of them unlocks the next difficulty, and both together count as one
// match.
TEST_F(SoloMatches, EitherReportWinsAMelee) {
    for (int gear : {0, 1}) {
        const Json result{
            {"gear", gear}, {"score", gear ? 25 : 10}, {"gameTime", 150}, {"match", std::to_string(gear)}};
        begin("big_fight_roomId", "big_fight_resurrection_popup", std::to_string(gear));
        pass(200);
        // Gear 0 is reported three times, beginning with the info, and gear 1 only by the
        // settlement. The std::string makes the comparison look at the text instead of the
        // pointers.
        for (const char* report : {"big_fight_settleInfo", "big_fight_settle", "big_fight_settleInfo"})
            if (gear == 0 || report != std::string("big_fight_settleInfo"))
                ask(report, Json(result).set("roomId", room));
        EXPECT_EQ(account()["melee"]["won"], gear + 1);
        EXPECT_EQ(played(), gear + 1);
    }
    // 10 + 25: the kills of gear 0 count once despite its three reports.
    EXPECT_NE(account().dump().find(R"("kills":35)"), std::string::npos) << "for the tasks";
}

TEST_F(SoloMatches, PaysTenMeleesADay) {
    int paid = 0;
    for (int i = 0; i < 12; ++i) {
        const std::string match = std::to_string(i);
        begin("big_fight_roomId", "big_fight_resurrection_popup", match);
        pass(200);
        const Json won{{"gear", 0}, {"score", 10}, {"gameTime", 150}, {"match", match}, {"roomId", room}};
        paid += ask("big_fight_settle", won)["code"] == 0;
    }
    EXPECT_EQ(paid, 10);
}

TEST_F(SoloMatches, UsesExpiringReviveCardsFirst) {
    account().ensure("bag").set(std::to_string(ItemId::reviveCard), 3);
    account().set("timedItems",
                  Json::list({Json{{"id", ItemId::timedReviveCard}, {"num", 3}, {"limit", now / 1000 + 60}}}));
    for (const char* number : {"first", "second", "third"})  // the third revival costs two cards
        EXPECT_EQ(ask("survive_resurrection", {{"type", 0}, {"number", number}})["code"], 0);
    // The revivals cost 1 + 1 + 2 = 4 cards. The three that expire are used up first, so only one
    // of the three others is spent.
    EXPECT_EQ(itemCount(ItemId::reviveCard), 2);
}

TEST_F(SoloMatches, RejectsImpossibleResults) {
    // Sends the result with the start request too, as it names the model or gear. Gold is read
    // after the wait, so only the settlement counts.
    const auto goldFor = [&](const char* startLink, const char* settleLink, Json result, int64_t seconds) {
        const Json started = ask(startLink, result);
        pass(seconds);
        const int64_t gold = wallet("gold");
        ask(settleLink, result.set("roomId", started["data"]["roomId"]));
        return wallet("gold") - gold;
    };
    const Json endless{{"len", 1'000'000}, {"kill", 1'000'000}, {"rank", 1}, {"fightModel", 1}, {"stars", 3}};
    const Json survival{{"score", 1'000'000}, {"kill", 1'000'000}, {"time", 9999}};
    const Json melee{{"gear", 0}, {"score", 10}, {"gameTime", 70}};
    const Json pipe{{"model", "pipeline"}, {"isWin", 1}, {"kill", 1'000'000}, {"len", 1'000'000}};
    // Exaggerated reports may still earn what one second of play is worth, so these are upper
    // limits, while the melee that claims 70 seconds after one pays nothing.
    EXPECT_LE(goldFor("fight_start", "settleWJ", endless, 1), 60);
    EXPECT_LE(goldFor("survival_start", "settleSC", survival, 1), 60);
    EXPECT_EQ(goldFor("big_fight_roomId", "big_fight_settle", melee, 1), 0);
    // this difficulty is still locked
    EXPECT_EQ(goldFor("big_fight_roomId", "big_fight_settle", Json(melee).set("gear", 2), 600), 0);
    EXPECT_LE(goldFor("more_model_start", "more_model_settle", pipe, 3), 5);
    account().ensure("locks").set("3", 0).set("23", 0);
    account().ensure("history").set("matches", 1);
    // A score of 900 in 300 seconds is credible, as the late reports above show, so it is the lock
    // that prevents the reward.
    EXPECT_EQ(goldFor("survival_start", "settleSC", {{"score", 900}, {"kill", 1}, {"time", 300}}, 300), 0);
    EXPECT_EQ(goldFor("more_model_start", "more_model_settle", pipe, 300), 0);
    ask("guide_set_status", {{"moduleId", 23}, {"status", 4}});  // the game can't unlock a mode too early
    EXPECT_FALSE(isUnlocked(account(), 23));

    // Not even the reports that were paid may leave a record.
    for (const char* board : {"endless", "endlessKills", "survival", "survivalKills", "melee0", "melee2", "pipeline"})
        EXPECT_EQ(best(board), 0) << board;
    EXPECT_EQ(ask("star_index")["data"]["seasonStar"], 0);
    EXPECT_LT(account()["endless"]["kills"].integer(), 50);
}

// The best results that players have reached are accepted, even with all advantages that money can buy. So is the first
// length of a snake that dies at once. However long a match stays open, at most twice the possible length is accepted.
TEST_F(SoloMatches, AcceptsStrongResultsButNotImplausibleOnes) {
    struct {
        // The last two cases fail on one value each: the length of 400,000,000, and 40,000 kills
        // in a time for which 25,000 pass.
        int64_t seconds, length, kills;
        bool credible;
    } cases[] = {{1, 178, 0, true},
                 {60, 5500, 7, true},
                 {300, 27'800, 24, true},
                 {1200, 280'600, 426, true},
                 {1800, 870'100, 1426, true},
                 {3600, 2'592'500, 4979, true},
                 {14'400, 3'776'400, 10'000, true},
                 {36'000, 3'900'000, 25'000, true},
                 {600, 500'000, 90, false},
                 {36'000, 400'000'000, 1, false},
                 {36'000, 50'000, 40'000, false}};
    for (const auto& result : cases) {
        const int64_t before = account()["endless"]["length"].integer();
        ask("fight_start");
        pass(result.seconds);
        // Without this reset, an earlier, longer record would hide whether this result was
        // accepted: 500,000 comes after 3,900,000.
        account().erase("scores");
        account().ensure("endless").set("best", 0);
        ask("settleWJ", {{"len", result.length}, {"kill", result.kills}, {"rank", 1}});
        // Results that aren't credible may still be recorded in a reduced form, so only the exact
        // length counts as accepted.
        EXPECT_EQ(best("endless") == result.length, result.credible) << result.seconds << " " << result.length;
        EXPECT_LE(account()["endless"]["length"].integer() - before, 7'500'000);
    }
}

TEST_F(SoloMatches, PaysNothingForInstantMatches) {
    ask("userInfo");
    const int64_t gold = wallet("gold"), matches = played();
    const Json bag = account()["bag"];
    // Also asks for the feed reward after each match, so that items can't be gained this way
    // either.
    const auto play = [&](int times, int64_t seconds) {
        for (int i = 0; i < times; ++i) {
            ask("fight_start");
            pass(seconds);
            ask("settleWJ", {{"len", 100}, {"kill", 0}, {"rank", 9}});
            ask("snake_feed_endless_reward", {{"type", 1}});
        }
    };
    play(40, 0);
    EXPECT_EQ(played(), matches);
    EXPECT_EQ(wallet("gold"), gold);
    EXPECT_EQ(account()["bag"], bag);
    // The 40 instant matches must not have used up the day's paid ones, or the gold wouldn't rise
    // here.
    play(10, 60);
    EXPECT_EQ(played(), matches + 10);
    const int64_t paid = wallet("gold");
    EXPECT_GT(paid, gold);
    play(10, 60);  // more than are paid per day
    EXPECT_EQ(wallet("gold"), paid);
}
