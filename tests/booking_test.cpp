// What changes the account, when answers get lost: it is done once, the game's own reports go on until they are heard, and
// the screen shows what the server has.
#include "src/parts/requests/IdempotentRequest.h"

#include "src/features/phone/PhoneNotices.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "tests/logged_in.h"

namespace {
// Every test here starts with 100 on the account, and each report() takes 10 of it. The callback
// adds a "+" or a "-" to heard on each run, so the string shows both how often and in what order
// the game was told about its reports.
class Reports : public LoggedIn {
protected:
    Reports() { play("account wallet.colorful 100"); }
    void report() {
        AM::sendUntilAnswered("colorful_exchange", {{"num", 10}},
                              [this](const Reply& reply) { heard += reply.ok() ? "+" : "-"; });
    }
    int64_t left() { return account()["wallet"]["colorful"].integer(); }
    std::string heard;
};

// A report's callback can run twice: first with a failure, so that the game can go on, and later
// with the real answer. Two equal reports must stay two, while the repeats of each count once: 100
// - 2 * 10 = 80.
TEST_F(Reports, TwoThatAreEqualAreEachDoneOnceHoweverLongTheLineIsAway) {
    play("lose colorful_exchange");
    report();
    report();
    driver.wait(1);
    EXPECT_EQ(heard, "--");  // so that nobody waits
    // A whole minute of silence brings neither an overlay nor another call of the callback.
    driver.wait(60);
    EXPECT_FALSE(overlay());
    EXPECT_EQ(heard, "--");
    play("clear");
    driver.wait(10);
    EXPECT_EQ(heard, "--++");
    EXPECT_EQ(left(), 80);
    EXPECT_EQ(play("expect sums"), "");
    // After both answers have arrived, more time must not cost anything more.
    driver.wait(30);
    EXPECT_EQ(left(), 80);
}

// A waiting report belongs to the player who made it. The first half logs the same player in
// again, and the report still gets through: 100 - 10 = 90. The second half changes the player
// while a report waits, and the account stays at 90.
TEST_F(Reports, GoOnAfterANewLoginOfTheSamePlayerAndEndWithAnothers) {
    play("fail colorful_exchange");
    report();
    driver.wait(1);
    AM::loginAgain();
    ASSERT_TRUE(reach("login"));
    play("clear");
    ASSERT_TRUE(reach("hall"));
    driver.wait(5);
    EXPECT_EQ(heard, "-+");
    EXPECT_EQ(left(), 90);

    play("fail colorful_exchange");
    report();
    driver.wait(1);
    play("clear");
    // No game time passes between "clear" and this exchange, so a repeat that could succeed finds
    // the other player already there.
    const std::string own = std::exchange(PD::user.accid, "somebody else");
    driver.wait(10);
    PD::user.accid = own;
    EXPECT_EQ(left(), 90);
}

TEST_F(Reports, TheLastChoiceCountsWhateverNobodyAnsweredBefore) {
    constexpr int kThemed = 504;
    play("account skins.owned [1,8,11,504]");
    // Sends a choice and returns what the server has as worn one second later. The themed skin
    // goes by another request than the plain ones, so the order of choices has to hold across
    // both.
    const auto wear = [this](int skin) {
        Machine::requestMsg(skin == kThemed ? "set_ni_skin" : "set_skin", {{"skinId", skin}, {"type", 1}},
                            [](const Reply&) {});
        driver.wait(1);
        return account()["skins"]["worn"].integer();
    };
    play("lose set_skin");
    // Only the answer is lost: the server has already put on skin 8.
    EXPECT_EQ(wear(8), 8);
    play("clear");
    driver.wait(4);
    EXPECT_EQ(PD::user.skinID, 8);  // as the silence has made the game ask
    EXPECT_EQ(wear(kThemed), kThemed);
    // Skin 8 was requested before and went unanswered. This is a new choice all the same, and must
    // not pass for a repeat of the old one, or 504 would stay on.
    EXPECT_EQ(wear(8), 8);

    play("delay set_skin 20");  // the silence comes after the next choice
    EXPECT_EQ(wear(1), 1);
    play("clear");
    EXPECT_EQ(wear(kThemed), kThemed);
    // Outlasts the 20 seconds of delay, so the late end of the first request for skin 1 is over
    // before skin 1 is chosen again.
    driver.wait(25);
    EXPECT_EQ(wear(1), 1);
}

// Code 500 leaves the report waiting, and it succeeds later: "-+". Code 402 is a final answer: one
// more "-" and no repeat in 40 seconds, though the server would accept it by then. Only the first
// report is paid, so 90 is left.
TEST_F(Reports, TheServersTroubleIsNoRefusal) {
    play(R"(reply colorful_exchange {"code":500,"message":"服务器开小差了"})");
    report();
    driver.wait(1);
    play("clear");
    driver.wait(40);
    EXPECT_EQ(heard, "-+");
    play(R"(reply colorful_exchange {"code":402,"message":"彩钻不足"})");
    report();
    driver.wait(1);
    play("clear");
    driver.wait(40);
    EXPECT_EQ(heard, "-+-");
    EXPECT_EQ(left(), 90);
}

// The reply says that the request was carried out before. The booking of one more card must
// therefore leave no trace in the number of cards.
TEST_F(Reports, WhatARepeatedAnswerBringsIsNotAddedAgain) {
    play(R"(reply colorful_exchange {"code":0,"repeated":true})");
    const double cards = PD::packet.reviveCard;
    const auto book = [&](const Reply&) { PD::setReviveCard(cards + 1); };
    Machine::claim(nullptr, "colorful_exchange", {{"num", 1}}, {.apply = book});
    driver.wait(0.2);
    EXPECT_EQ(PD::packet.reviveCard, cards);
}

// apply runs once even though the answer is lost, but the game doesn't take skin 3 as worn on the
// strength of its own request. It shows the skin only after the server's state has reached it.
TEST_F(Reports, WhatNobodyAnsweredIsShownAsTheServerHasIt) {
    play("account skins.owned [1,2,3]");
    play("lose set_skin");
    int answers = 0;
    Machine::claim(nullptr, "set_skin", {{"skinId", 3}, {"type", 1}}, {.apply = [&](const Reply&) { ++answers; }});
    driver.wait(0.5);
    EXPECT_EQ(answers, 1);
    EXPECT_NE(PD::user.skinID, 3);
    driver.wait(3);
    EXPECT_EQ(account()["skins"]["worn"], 3);
    EXPECT_EQ(PD::user.skinID, 3);
}
}  // namespace
