// Adverts: who sees one, what the server must know of it, and that whoever asked for one always hears how it ended.

#include "src/base/settings/Setting.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/Events.h"
#include "src/player/State.h"
#include "tests/logged_in.h"

namespace {
using What = ServerScript::Action;

// Plays through the ways a request for an advert can end, with the server's answers scripted
// beforehand. The request goes out through Machine, may need the server's word on VIP time or an
// acknowledgement, and comes back as a number that watch() hands to the test. What was sent is
// checked afterwards through shownOne() and takeSent().
class Adverts : public LoggedIn {
protected:
    // How it ended, and after how many seconds; -9: it did not.
    std::pair<int, double> watch() {
        const double before = double(Clock::millis());
        int result = -9;
        Machine::requestMsg("AD", {{"gameType", "vidfh"}},
                            [&](const Reply& reply) { result = int(reply["result"].integer()); });
        // Time passes only while the driver runs, so the limit of 20 has to cover the slowest
        // ending, in which acknowledgements are refused again and again.
        driver.waitUntil([&] { return result != -9; }, 20);
        return {result, (double(Clock::millis()) - before) / 1000};
    }
    // Asking also removes the message: after one advert a second call gives false until another is
    // shown.
    bool shownOne() { return house.takeSent("phone AD "); }
};

TEST_F(Adverts, PlayersWithoutVipWatchAndAreCounted) {
    const int before = PD::todayWatchAd.times;
    EXPECT_EQ(watch().first, 0);
    EXPECT_TRUE(shownOne());
    EXPECT_EQ(PD::todayWatchAd.times, before + 1);
    SET::delelopWithAd = false;
    EXPECT_EQ(watch().first, 0);
    SET::delelopWithAd = true;
    EXPECT_FALSE(shownOne());
    EXPECT_EQ(PD::todayWatchAd.times, before + 1);
}

TEST_F(Adverts, ComeWithNoResultsByThemselves) {
    for (const char* panel : {"FinishPanel3", "FinishPanel4"}) {
        for (const char* last : {"settleAd_interval", "settleAd_interval_sc"}) AM::saveLocalData(last, 9);
        EXPECT_EQ(play(std::string("open ") + panel + R"( {"gameTime": 61})"), "");
        driver.wait(0.5);
        EXPECT_FALSE(house.takeSent("phone settle_QPAD")) << panel;
        MainScene::root()->find(panel)->remove();
    }
}

TEST_F(Adverts, TheServerSaysWhoIsStillVip) {
    struct Case {
        ServerScript info;
        int result;
        bool shown;
    };
    const Case cases[] = {
        {{.action = What::reply, .body = ok({{"vip_surplus_time", 500}})}, 0, false},
        {{.action = What::reply, .body = ok({{"vip_surplus_time", 0}})}, 0, true},
        {{.action = What::fail}, -1, false},
        {{.action = What::drop}, -1, false},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.info.body.dump());
        // Set anew for each case, because the answer with 0 seconds left may end the VIP time that
        // the next case needs.
        PD::setVipTime(1000);
        house.script("center_vip_info", one.info);
        EXPECT_EQ(watch().first, one.result);
        EXPECT_EQ(shownOne(), one.shown);
        EXPECT_FALSE(overlay() || driver.shown("LoadPanel2"));
    }
}

TEST_F(Adverts, OneChannelCountsOnlyWhatTheServerHasAcknowledged) {
    PM.phoneType = Parameters::package("youyi");
    house.script("AD", {.action = What::fail, .times = 1});
    EXPECT_NE(watch().first, 0);  // told at once
    EXPECT_FALSE(house.takeSent("youyi_adAck"));

    // The answers are used in this order: refused, refused, acknowledged. The caller must hear
    // nothing until the third, and then 0.
    house.script("youyi_adAck", {.action = What::reply, .body = ok({{"ackResult", false}}), .times = 2});
    house.script("youyi_adAck", {.action = What::reply, .body = ok({{"ackResult", true}})});
    auto [result, seconds] = watch();
    EXPECT_EQ(result, 0);
    EXPECT_NEAR(seconds, 0.5 + 2 + 2, 0.6);
    house.sent();
    Machine::requestMsg("fight_resurrection", {});
    EXPECT_TRUE(house.takeSent(R"("cp_order_id":"100001_)"));
    Machine::requestMsg("fight_resurrection", {});
    EXPECT_TRUE(house.takeSent(R"("cp_order_id":"")"));

    // Drops the earlier answers, so that no acknowledgement is left over. With refusals alone the
    // request must still end, with 1 instead of 0.
    house.clearScripts();
    house.script("youyi_adAck", {.action = What::reply, .body = ok({{"ackResult", false}})});
    EXPECT_EQ(watch().first, 1);
}
TEST_F(Adverts, AClaimGoesOnAlthoughTheListHasMadeItsRowAnew) {
    Node* list = MainScene::root()->add<Node>();
    Node* row = list->add<Node>();
    row->setTouchEnabled(true);
    std::string heard;
    // Both handlers run after claim() has returned and write to a local string, so the test has to
    // let the driver run before it leaves. The list, in contrast, is disabled at once.
    Machine::claim(row, "length_act_video", {},
                   {.apply = [&](const Reply&) { heard += "booked "; },
                    .show = [&](const Reply&) { heard += "shown "; },
                    .others = list,
                    .ad = "vidfh"});
    EXPECT_FALSE(list->enabled());
    row->remove();
    driver.wait(10);
    EXPECT_EQ(heard, "booked shown ");
    EXPECT_TRUE(list->enabled());
}
}  // namespace
