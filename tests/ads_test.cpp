// Tests ads: who sees one, what the server learns about it, and that the caller always gets a result.

#include "src/base/settings/Setting.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/Events.h"
#include "src/player/State.h"
#include "tests/logged_in.h"

namespace {
using ServerAction = ServerScript::Action;

// Sends "AD" requests against a scripted server and checks what the caller hears, whether the
// phone was told to show an ad, and whether the ad was counted. A test scripts the server first,
// then calls watch(), which runs the driver until the reply is in, and then wasAdShown(), which
// takes the phone message away so that the next check starts afresh.
class Ads : public LoggedIn {
protected:
    // Must differ from the results expected below, which are 0, 1 and -1, or watch() would take a
    // real reply for none.
    static constexpr int kNoReply = -9;
    // Returns the ad's result, or kNoReply, and its duration in seconds.
    std::pair<int, double> watch() {
        const double start = double(Clock::millis());
        int result = kNoReply;
        Machine::requestMsg("AD", {{"gameType", "vidfh"}},
                            [&](const Reply& reply) { result = int(reply["result"].integer()); });
        driver.waitUntil([&] { return result != kNoReply; }, 20);
        return {result, (double(Clock::millis()) - start) / 1000};
    }
    bool wasAdShown() { return app.takeSent("phone AD "); }
};

TEST_F(Ads, WatchedAdsAreCounted) {
    const int before = PD::todayWatchAd.times;
    EXPECT_EQ(watch().first, 0);
    EXPECT_TRUE(wasAdShown());
    EXPECT_EQ(PD::todayWatchAd.times, before + 1);
    // With this flag off the caller still gets 0, but no ad is shown and the count stays at before
    // + 1. The tests share the flag, so it has to be set back.
    SET::delelopWithAd = false;
    EXPECT_EQ(watch().first, 0);
    SET::delelopWithAd = true;
    EXPECT_FALSE(wasAdShown());
    EXPECT_EQ(PD::todayWatchAd.times, before + 1);
}

TEST_F(Ads, ResultsScreensPlayNoAdByThemselves) {
    for (const char* panel : {"FinishPanel3", "FinishPanel4"}) {
        for (const char* key : {"settleAd_interval", "settleAd_interval_sc"}) AM::saveLocalData(key, 9);
        EXPECT_EQ(play(std::string("open ") + panel + R"( {"gameTime": 61})"), "");
        driver.wait(0.5);
        EXPECT_FALSE(app.takeSent("phone settle_QPAD")) << panel;
        MainScene::root()->find(panel)->remove();
    }
}

TEST_F(Ads, ServerDecidesWhoIsStillVip) {
    struct Case {
        ServerScript vipReply;
        int result;
        bool isAdShown;
    };
    // Each case starts with VIP time set locally, so only the server's answer differs: 500 left
    // skips the ad, 0 left shows it, and a failed or dropped request ends with -1 and no ad.
    const Case cases[] = {
        {{.action = ServerAction::reply, .body = ok({{"vip_surplus_time", 500}})}, 0, false},
        {{.action = ServerAction::reply, .body = ok({{"vip_surplus_time", 0}})}, 0, true},
        {{.action = ServerAction::fail}, -1, false},
        {{.action = ServerAction::drop}, -1, false},
    };
    for (const auto& [vipReply, result, isAdShown] : cases) {
        SCOPED_TRACE(vipReply.body.dump());
        PD::setVipTime(1000);
        app.script("center_vip_info", vipReply);
        EXPECT_EQ(watch().first, result);
        EXPECT_EQ(wasAdShown(), isAdShown);
        EXPECT_FALSE(hasLoadingOverlay() || driver.shown("LoadPanel2"));
    }
}

TEST_F(Ads, AdsOfTheYouyiChannelCountAfterAcknowledgement) {
    PM.phoneType = Parameters::package("youyi");
    app.script("AD", {.action = ServerAction::fail, .times = 1});
    EXPECT_NE(watch().first, 0);  // fails without an acknowledgement
    EXPECT_FALSE(app.takeSent("youyi_adAck"));

    app.script("youyi_adAck", {.action = ServerAction::reply, .body = ok({{"ackResult", false}}), .times = 2});
    app.script("youyi_adAck", {.action = ServerAction::reply, .body = ok({{"ackResult", true}})});
    auto [result, seconds] = watch();
    EXPECT_EQ(result, 0);
    // Two refusals at about 2 seconds each bring the sum to 4.5. The tolerance allows 3.9 to 5.1,
    // so one retry more or less would fail.
    EXPECT_NEAR(seconds, 0.5 + 2 + 2, 0.6);
    app.sent();
    Machine::requestMsg("fight_resurrection", {});
    EXPECT_TRUE(app.takeSent(R"("cp_order_id":"100001_)"));
    // The order id is good for one request: the one before took it along, so this one must send it
    // empty.
    Machine::requestMsg("fight_resurrection", {});
    EXPECT_TRUE(app.takeSent(R"("cp_order_id":"")"));

    app.clearScripts();
    app.script("youyi_adAck", {.action = ServerAction::reply, .body = ok({{"ackResult", false}})});
    EXPECT_EQ(watch().first, 1);
}

TEST_F(Ads, ClaimContinuesAfterItsRowWasRebuilt) {
    Node* list = MainScene::root()->add<Node>();
    Node* row = list->add<Node>();
    row->setTouchEnabled(true);
    std::string calls;
    Machine::claim(row, "length_act_video", {},
                   {.apply = [&](const Reply&) { calls += "apply "; },
                    .show = [&](const Reply&) { calls += "show "; },
                    .alsoDisabled = list,
                    .adPlacement = "vidfh"});
    EXPECT_FALSE(list->enabled());
    // The row goes while the claim is under way. Its handlers must still run once each, apply
    // before show, and the list must be enabled again.
    row->remove();
    driver.wait(10);
    EXPECT_EQ(calls, "apply show ");
    EXPECT_TRUE(list->enabled());
}
}  // namespace
