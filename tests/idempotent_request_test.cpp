// Tests requests that charge or reward the player when replies get lost: the server executes them once, the game
// repeats its own reports, and the screen shows what the server has.
#include "src/parts/requests/IdempotentRequest.h"

#include "engine/io/Storage.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/player/Events.h"
#include "tests/logged_in.h"

namespace {
// The tests script the server's behaviour with play(): "fail" refuses a request without executing
// it, "lose" executes it but drops the reply, and "clear" returns to normal. They then compare
// what the game was told, kept in results, with what the server's account holds. As the two can
// differ for a while, most checks come after a wait that leaves room for repeats.
class IdempotentRequests : public LoggedIn {
protected:
    // Every test starts with 100, from which the expected amounts follow: each executed report
    // takes 10.
    IdempotentRequests() { play("account wallet.colorful 100"); }
    // The callback can run more than once for a single report: first with the failure, adding "-",
    // and again when a repeat succeeds, adding "+".
    void report() {
        AM::sendUntilAnswered("colorful_exchange", {{"num", 10}},
                              [this](const Reply& reply) { results += reply.ok() ? "+" : "-"; });
    }
    // Reads the server's account, not the game's copy in PD, so it shows what was really charged.
    int64_t colorfulLeft() { return account()["wallet"]["colorful"].integer(); }
    std::string results;
};

TEST_F(IdempotentRequests, EqualReportsAreEachExecutedOnce) {
    play("lose colorful_exchange");
    report();
    report();
    driver.wait(1);
    EXPECT_EQ(results, "--");  // both learn of the failure, so that nobody waits
    // The game may go on trying in the background for a minute, but without a loading overlay and
    // without telling the callers about each failed attempt.
    driver.wait(60);
    EXPECT_FALSE(hasLoadingOverlay());
    EXPECT_EQ(results, "--");
    play("clear");
    driver.wait(10);
    EXPECT_EQ(results, "--++");
    // 100 - 2 * 10: the two reports have equal contents but are separate charges, and their
    // repeats add nothing.
    EXPECT_EQ(colorfulLeft(), 80);
    EXPECT_EQ(play("expect sums"), "");
    driver.wait(30);
    EXPECT_EQ(colorfulLeft(), 80);
}

TEST_F(IdempotentRequests, ReportsContinueAfterANewLoginOfTheSamePlayerOnly) {
    play("fail colorful_exchange");
    report();
    driver.wait(1);
    // The unanswered report has to survive a complete new login. It then succeeds once, which
    // gives "-+" and 90.
    AM::loginAgain();
    ASSERT_TRUE(reach("login"));
    play("clear");
    ASSERT_TRUE(reach("hall"));
    driver.wait(5);
    EXPECT_EQ(results, "-+");
    EXPECT_EQ(colorfulLeft(), 90);

    play("fail colorful_exchange");
    report();
    driver.wait(1);
    play("clear");
    // Pretends for 10 seconds that another player is logged in. The server works again, so only
    // the different accid can hold the report back.
    const std::string ownAccid = std::exchange(PD::user.accid, "somebody else");
    driver.wait(10);
    PD::user.accid = ownAccid;
    EXPECT_EQ(colorfulLeft(), 90);
}

// The device keeps a match result until the player's next login. Its file may be damaged.
TEST_F(IdempotentRequests, ResultsAreSentAfterTheLoginOfAnotherPlayer) {
    const std::string key = AM::serverKey("unsentResults_");
    const auto logInAgain = [this] {
        AM::loginAgain();
        ASSERT_TRUE(reach("login"));
        ASSERT_TRUE(reach("hall"));
        driver.wait(5);
    };
    int64_t left = colorfulLeft();
    // The empty entry leaves the stored file alone. The others are no JSON, a list instead of an
    // object, and an object whose entries have wrong types or an unknown link.
    for (const char* damage :
         {"", "nonsense", "[1,2]", R"({"1":2,"3":{"link":4},"5":{"link":"no_link","params":[6]}})"}) {
        SCOPED_TRACE(damage);
        // The damage is done before the result is stored, so the game has to cope with it and
        // still keep the new result.
        if (*damage) Storage::setText(key, damage);
        play("fail colorful_exchange");
        AM::sendResult("colorful_exchange", {{"num", 10}}, {});
        driver.wait(1);
        play("clear");
        const std::string ownAccid = std::exchange(PD::user.accid, "somebody else");
        driver.wait(10);
        PD::user.accid = ownAccid;
        EXPECT_EQ(colorfulLeft(), left);
        logInAgain();
        // Lowers the expected amount for the following rounds, too: 90, 80, 70, 60.
        EXPECT_EQ(colorfulLeft(), left -= 10);
        // A second login must not send the result again.
        logInAgain();
        EXPECT_EQ(colorfulLeft(), left);
        EXPECT_EQ(play("expect sums"), "");
    }
}

TEST_F(IdempotentRequests, LastChoiceReplacesUnansweredOnes) {
    constexpr int kThemed = 504;
    play("account skins.owned [1,8,11,504]");
    const auto wear = [this](int skin) {
        // The themed skin uses a different request than the others, so a new choice must replace
        // unanswered ones of both kinds.
        Machine::requestMsg(skin == kThemed ? "set_ni_skin" : "set_skin", {{"skinId", skin}, {"type", 1}},
                            [](const Reply&) {});
        driver.wait(1);
        return account()["skins"]["worn"].integer();
    };
    play("lose set_skin");
    EXPECT_EQ(wear(8), 8);
    play("clear");
    driver.wait(4);
    EXPECT_EQ(PD::user.skinID, 8);  // the game has reloaded the account
    EXPECT_EQ(wear(kThemed), kThemed);
    // The first request for 8 never got its reply. If this one were taken for its repeat, the
    // server wouldn't execute it and 504 would stay on.
    EXPECT_EQ(wear(8), 8);

    play("delay set_skin 20");  // this request fails only after the next choice
    EXPECT_EQ(wear(1), 1);
    play("clear");
    EXPECT_EQ(wear(kThemed), kThemed);
    driver.wait(25);
    // The late failure of the old request for 1 must neither undo the later choice nor block
    // choosing 1 again.
    EXPECT_EQ(wear(1), 1);
}

TEST_F(IdempotentRequests, ReportsAreRepeatedAfterAServerErrorButNotAfterARefusal) {
    play(R"(reply colorful_exchange {"code":500,"message":"服务器开小差了"})");
    report();
    driver.wait(1);
    play("clear");
    driver.wait(40);
    // Code 500 leaves open whether the request can still work, so it is repeated. Code 402 below
    // is a decision: only one more "-" appears, and the amount stays at 90.
    EXPECT_EQ(results, "-+");
    play(R"(reply colorful_exchange {"code":402,"message":"彩钻不足"})");
    report();
    driver.wait(1);
    play("clear");
    driver.wait(40);
    EXPECT_EQ(results, "-+-");
    EXPECT_EQ(colorfulLeft(), 90);
}

// Otherwise, the next reward would need no ad.
TEST_F(IdempotentRequests, UnansweredOnesAreForgottenAfterTenMinutes) {
    const Json params{{"num", 1}};
    play("lose colorful_exchange");
    Machine::claim(nullptr, "colorful_exchange", params, {});
    driver.wait(0.5);
    EXPECT_TRUE(IdempotentRequest::isUnanswered("colorful_exchange", params));
    // 660 seconds, safely beyond the limit of 600.
    Clock::advance(11 * 60);
    EXPECT_FALSE(IdempotentRequest::isUnanswered("colorful_exchange", params));
}

TEST_F(IdempotentRequests, RepeatedReplyIsNotAddedToTheWallet) {
    play(R"(reply colorful_exchange {"code":0,"repeated":true})");
    const double cards = PD::packet.reviveCard;
    // Would add a card if it ran. The reply says "repeated", so the reward was already given and
    // must not be added again.
    const auto apply = [&](const Reply&) { PD::setReviveCard(cards + 1); };
    Machine::claim(nullptr, "colorful_exchange", {{"num", 1}}, {.apply = apply});
    driver.wait(0.2);
    EXPECT_EQ(PD::packet.reviveCard, cards);
}

TEST_F(IdempotentRequests, AccountIsReloadedAfterALostReply) {
    play("account skins.owned [1,2,3]");
    play("lose set_skin");
    int replies = 0;
    Machine::claim(nullptr, "set_skin", {{"skinId", 3}, {"type", 1}}, {.apply = [&](const Reply&) { ++replies; }});
    driver.wait(0.5);
    // The caller hears about the lost reply at once, but the skin changes only when the reloaded
    // account shows that the server did execute the request.
    EXPECT_EQ(replies, 1);
    EXPECT_NE(PD::user.skinID, 3);
    driver.wait(3);
    EXPECT_EQ(account()["skins"]["worn"], 3);
    EXPECT_EQ(PD::user.skinID, 3);
}
}  // namespace
