// Claims the mystery reward: only once, whatever the player taps, and also after errors and lost replies.
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/snakes/SnakeLine.h"
#include "tests/logged_in.h"

namespace {
// Each test has a logged-in player whose account holds one endless match with a mystery reward,
// and the reward panel is already open. Script lines decide how the server and the phone answer,
// the driver taps buttons and lets time pass, and the tests compare the messages sent and the
// player's coins. Because reading the sent messages also removes them, the order of such checks
// matters.
class MysteryReward : public LoggedIn {
protected:
    MysteryReward() {
        playAll({R"(account alone [{"mode": "endless", "mystery": true}])"});
        open(3);
    }
    // Opens the panel with the given number of equal rewards. The messages sent meanwhile are
    // dropped at the end, so later checks see only what the taps cause.
    void open(int rewards) {
        Json offer{{"len", 9999}, {"multi", 1}, {"rewards", Json::list()}};
        for (int i = 0; i < rewards; ++i) offer.ensure("rewards").push({{"id", 6}, {"num", 1}});
        Panels::open("MysteryRewardPanel", offer);
        driver.wait(1);
        app.sent();
    }
    // Reading the sent messages empties their list, so a second call counts only claims made since
    // the first.
    int claims() {
        int count = 0;
        for (const std::string& line : app.sent()) count += line.starts_with("link snake_feed_endless_reward");
        return count;
    }
    // Set after the base class has logged the player in, but before the constructor body opens the
    // panel.
    double coinsBefore = PD::user.coin;
};
}  // namespace

TEST_F(MysteryReward, IsClaimedOnceAndThenCloses) {
    EXPECT_FALSE(driver.shown("badge"));
    PM.forceNoShowNet = true;  // as on the results screen: no loading overlay blocks the second tap
    // The late reply keeps the first claim pending while the second button is tapped.
    playAll({"delay snake_feed_endless_reward 2"});
    playAll({"key back"});  // must not close the panel, because the reward would be lost
    // Only the first tap may count. As that is btn_get, the panel for the multiplied reward must
    // not appear either.
    for (const char* button : {"btn_get", "btn_crit"}) tap(button);
    ASSERT_TRUE(driver.waitFor("sureBtn"));
    EXPECT_FALSE(driver.shown("MysteryRewardCritPanel"));
    driver.wait(1);
    EXPECT_EQ(claims(), 1);
    // A second claim that slipped through would show as 200 more coins.
    EXPECT_EQ(PD::user.coin, coinsBefore + 100);
    tap("sureBtn");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("MysteryRewardPanel"));
}

TEST_F(MysteryReward, CanBeClaimedAgainAfterAFailure) {
    // The ad itself fails here, so its message is shown and no claim may reach the server.
    playAll({R"(reply AD {"result":1,"message":"看完才有奖励"})"});
    tap("btn_crit");
    driver.wait(0.7);
    EXPECT_EQ(driver.text("TipPanel"), "看完才有奖励");
    EXPECT_EQ(claims(), 0);
    // Two failures in a row: first the server refuses with a code and a message, then the request
    // fails altogether. The button must work again after each, and no coins may be added.
    playAll({R"(reply snake_feed_endless_reward {"code": 5, "message": "奖励还没准备好"})", "wait 3", "tap btn_get",
             "expect text TipPanel 奖励还没准备好", "clear", "fail snake_feed_endless_reward"});
    tap("btn_get");
    driver.wait(3);
    EXPECT_EQ(PD::user.coin, coinsBefore);
    playAll({"clear", "lose snake_feed_endless_reward"});  // the server grants the reward, but its reply is lost
    tap("btn_get");
    // The wait is long enough for the panel to give up on the lost reply, so that the button can
    // be tapped again.
    driver.wait(40);
    playAll({"clear"});
    tap("btn_get");
    driver.wait(5);
    EXPECT_TRUE(driver.shown("sureBtn"));
    // The server had granted the reward at the lost claim, yet the player must see it credited
    // once: 100, not 0 or 200.
    EXPECT_EQ(PD::user.coin, coinsBefore + 100);
}

TEST_F(MysteryReward, AnAdCountsForItsRewardUntilTheServerAnswers) {
    // The taps share one panel, so each row depends on those before it. The ad of the first row
    // stays valid through the failed requests, and the fourth tap still uses it. The refusal there
    // is an answer from the server and uses the ad up, so the fifth tap plays a new one.
    struct {
        const char *server, *button;
        bool playsAd;
    } const taps[] = {{"fail", "btn_crit", true},
                      {"fail", "btn_get", false},
                      {"fail", "btn_crit", false},
                      {"refuse", "btn_crit", false},
                      {"answer", "btn_crit", true}};
    for (const auto& [server, button, playsAd] : taps) {
        SCOPED_TRACE(std::string(server) + " " + button);
        play("clear");
        // `server` is a C string; comparing it with a std::string compares the characters instead
        // of the pointers.
        if (server == std::string("fail")) play("fail snake_feed_endless_reward");
        if (server == std::string("refuse"))
            play(R"(reply snake_feed_endless_reward {"code": 5, "message": "再等等"})");
        driver.wait(3);
        app.sent();
        tap(button);
        driver.wait(5);
        EXPECT_EQ(app.takeSent("phone AD"), playsAd);
        // The claim tells the server which button was used: type 1 for btn_crit and 0 for btn_get,
        // even if an earlier ad is still unused.
        EXPECT_TRUE(app.takeSent(button == std::string("btn_crit") ? R"(reward *"type":1)" : R"(reward *"type":0)"));
    }
    EXPECT_GT(PD::user.coin, coinsBefore);
}

TEST_F(MysteryReward, IsPaidForEachMatchEvenIfTheLastReplyGotLost) {
    Json matches = Json::list(), settled;
    for (const char* name : {"first", "second"}) matches.push({{"mode", "endless"}, {"name", name}, {"mystery", true}});
    settled.set("snake_feed_reward", {{"len", 900}, {"rewards", Json::list({{{"id", 6}, {"num", 1}}})}});
    playAll({("account alone " + matches.dump()).c_str()});
    app.script("settleWJ", {.body = {{"code", 0}, {"data", settled}}});
    // Replies to the claims are lost in both rounds, so the game never learns that the first match
    // was paid.
    app.script("snake_feed_endless_reward", {.action = ServerScript::Action::lose});
    for (const char* name : {"first", "second"}) {
        SCOPED_TRACE(name);
        // Removes the panels of the previous round, including the one still waiting for its reply.
        Panels::layer()->removeChildren();
        PD::matchName = name;
        playAll({R"(open FinishPanel3 {"len": 900})", "wait for btn_crit 5", "wait 1"});
        app.sent();
        tap("btn_crit");
        driver.wait(3);
        // The ad watched for the first match got no answer, but it must not pay for the second
        // one, so a new ad plays.
        EXPECT_TRUE(app.takeSent("phone AD"));
        // The server marks the match by its name, which shows that the claim reached the right
        // one.
        EXPECT_TRUE(account()["alone"].find("name", name)->has("mysteryPaid"));
    }
}

TEST_F(MysteryReward, IsCreditedAfterThePanelHasClosed) {
    playAll({R"(reply snake_feed_endless_reward {"code":0,"data":{"gold":70,"multiple":3}})"});
    tap("btn_crit");
    ASSERT_TRUE(driver.waitFor("MysteryRewardCritPanel"));
    // The coins are added as soon as the reply is there, not when the animation ends. Therefore
    // closing the panel early costs the player nothing.
    EXPECT_EQ(PD::user.coin, coinsBefore + 70);
    // Removes the reward panel while the other one still runs on top of it. What follows the
    // animation must cope with that and not open the confirmation.
    Panels::layer()->child("MysteryRewardPanel")->remove();
    driver.wait(3);
    EXPECT_FALSE(driver.shown("sureBtn"));
}

TEST_F(MysteryReward, ReelsStopAtTheNumber) {
    for (auto [multiple, digits] : {std::pair{250, "250"}, {2, "002"}, {999, "999"}}) {
        Panels::open("MysteryRewardCritPanel", {{"multiple", multiple}});
        driver.wait(1.5);
        std::string shown;
        // Reads the digits that are visible on the three reels from left to right. A reel that
        // stopped between two digits would add both and make the text too long; 2 must be padded
        // to "002".
        for (const char* reel : {"reel_1", "reel_2", "reel_3"}) {
            for (const Ref<Node>& digit : Panels::layer()->find(reel)->children()[0]->children())
                if (digit->visible()) shown += digit->find<Text>("digit")->text();
        }
        EXPECT_EQ(shown, digits);
        // The panel closes by itself, at the latest 2.1 seconds after it opened.
        driver.wait(0.6);
        EXPECT_FALSE(driver.shown("MysteryRewardCritPanel"));
    }
}

TEST_F(MysteryReward, CentresAFewRewards) {
    // Returns the gap left of the first reward and the gap right of the last one. The second is
    // negative if the row is wider than the list.
    auto firstAndLast = [] {
        auto list = Panels::layer()->find<ListView>("list");
        const Rect first = list->row(0)->box(), last = list->row(list->count() - 1)->box();
        return std::pair{first.x, list->width() - last.right()};
    };
    // Three rewards fit, so both gaps are equal. Six do not fit: they start at a fixed margin of
    // 10 and run past the right edge, to be scrolled.
    EXPECT_EQ(firstAndLast().first, firstAndLast().second);
    tap("MysteryRewardPanel/btn_close");
    driver.wait(0.1);
    open(6);
    EXPECT_EQ(firstAndLast().first, 10);
    EXPECT_LT(firstAndLast().second, 0);
}

TEST_F(MysteryReward, SnakeMatchesTheRuler) {
    // `lowest` and `next` are the values of the lowest two marks of the ruler that is chosen for
    // the length.
    struct Case {
        double length, lowest, next;
        const char* written;  // beside the lowest mark
    };
    for (const auto& [length, lowest, next, written] : {Case{1, 0, 10, "0"},
                                                        {204, 75, 150, "75"},
                                                        {999, 600, 900, "600"},
                                                        {3700, 2000, 3000, "2000"},
                                                        {100'000, 60'000, 90'000, "6.0万"}}) {
        tap("MysteryRewardPanel/btn_close");
        driver.wait(0.1);
        Panels::open("MysteryRewardPanel", {{"len", length}, {"rewards", Json::list({{{"id", 6}, {"num", 1}}})}});
        driver.wait(1);
        EXPECT_EQ(driver.text("mark_1"), written);
        const double low = Panels::layer()->find("mark_1")->y(), high = Panels::layer()->find("mark_2")->y();
        const Node& snake = *Panels::layer()->find("node_snake")->children().front();
        // The head must lie on the line through the two lowest marks, extended if necessary. For
        // 204, that is (204 - 75) / (150 - 75) = 1.72 steps above the lowest mark.
        EXPECT_NEAR(static_cast<const SnakeLine&>(snake).head()->y(),
                    low + (high - low) * (length - lowest) / (next - lowest), 1)
            << length;
    }
}
