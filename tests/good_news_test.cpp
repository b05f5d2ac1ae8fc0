// What a sales channel's ads are asked for with, and what follows something good: a rating, the VIP level after a
// payment, the reward for a consent.

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/Permission.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
using What = ServerScript::Action;
using PD::evaluateData, PD::evaluateType;

// Each test starts a whole game on a chosen platform, scripts how the server or the phone answers,
// and counts the requests that the game sends in return. Calling start comes first, as everything
// else works on the game it makes. It ends by emptying the log of requests, so counts begin at
// zero once the hall is reached. Reading the log empties it, which makes each count cover only the
// time since the last one.
class GoodNews : public testing::Test {
protected:
    void start(Platform platform, const std::string& package = "", const std::string& channel = "") {
        game.reset();  // there can be but one
        game = std::make_unique<PlayedGame>(AppOptions{.platform = platform});
        // The package and the channel are set between making the game and starting it, so that
        // they hold from its first request on. An empty argument keeps the default.
        PhoneOptions& phone = game->house.phone().options();
        if (!package.empty()) phone.package = package;
        if (!channel.empty()) phone.channel = channel;
        game->start();
        // A failure here leaves only this method, and the test that called it goes on.
        ASSERT_TRUE(game->reach("hall"));
        game->driver.wait(1);
        game->house.sent();
    }
    // The added space makes the name match as a whole, so a longer name with the same beginning
    // isn't counted. The call also discards all other lines, so two different requests can't be
    // counted over the same stretch of play.
    int asked(const std::string& what) {
        int times = 0;
        for (const std::string& line : game->house.sent()) times += line.starts_with(what + " ");
        return times;
    }
    std::unique_ptr<PlayedGame> game;
};

TEST_F(GoodNews, AdsAreAskedForByChannel) {
    // The field order says whether the request has to carry an order number. Among these cases
    // only the one that shows an ad on the second package does; preloading there does not.
    struct Case {
        const char *package, *channel, *link, *sent;
        bool order;
    };
    const char *base = "com.Quendel.morvane", *youyi = "com.Quendel.morvaneyy", *desktop = "desktop";
    for (const Case& c :
         {Case{base, desktop, "AD", R"(phone AD *"ad_unit_id":"reward-2","scenario":"endless_revive")", false},
          {base, "qlvcpps1", "preloadFeedAD", R"(phone preloadFeedAD *"ad_unit_id":"feed-11")", false},
          {youyi, "qlvcpps1", "AD", R"("ad_unit_id":"reward-2"*"goods_id":"vidfh"*"role_id":"100001")", true},
          {youyi, desktop, "preloadFeedAD", R"("ad_unit_id":"feed-2")", false},
          {youyi, desktop, "preloadAD", R"(phone preloadAD {"gameType":"vidfh"})", false}}) {
        SCOPED_TRACE(std::string(c.package) + " " + c.link);
        start(Platform::android, c.package, c.channel);
        Machine::requestMsg(c.link, {{"gameType", TM::AD_VIDFH}});
        game->driver.wait(0.1);
        // The lines are kept because two patterns are checked against them and the log can be read
        // only once.
        const auto sent = game->house.sent();
        auto found = [&](const char* pattern) {
            return std::ranges::any_of(sent, [&](const std::string& l) { return App::matchesPattern(pattern, l); });
        };
        // The stars on both sides let the pattern match anywhere in a line.
        EXPECT_TRUE(found(("*" + std::string(c.sent) + "*").c_str())) << testing::PrintToString(sent);
        EXPECT_EQ(found("*cp_order_id*"), c.order);
    }
}

// On one channel an ad counts once the server has acknowledged its order, which the reward then names.
TEST_F(GoodNews, AnAdsOrderIsAcknowledgedAndGoesWithItsReward) {
    start(Platform::android, "com.Quendel.morvaneyy");
    std::string heard;
    // Adds one word for each ad to what was heard, so the order of the outcomes can be checked at
    // the end. The 6 seconds leave time for an acknowledgement to be asked for repeatedly.
    auto watch = [&] {
        Machine::requestMsg("AD", {{"gameType", TM::AD_VIDJSFB}},
                            [&](const Reply& reply) { heard += reply.done() ? "watched " : "refused "; });
        game->driver.wait(6);
    };
    // The server says no twice and then gives its normal answer, so the game asks 2 + 1 = 3 times
    // before the ad counts.
    game->house.script("youyi_adAck", {.action = What::reply, .body = ok({{"ackResult", false}}), .times = 2});
    watch();
    EXPECT_EQ(asked("link youyi_adAck"), 3);
    // An order pays for one reward. The first request names it, and the second, with no new ad
    // watched, goes out with an empty order number.
    Machine::requestMsg("endlessSettleCurReward", {{"type", 1}});
    Machine::requestMsg("endlessSettleCurReward", {{"type", 1}});
    EXPECT_TRUE(game->house.takeSent(R"(endlessSettleCurReward*"cp_order_id":"100001_*)"));
    EXPECT_TRUE(game->house.takeSent(R"(endlessSettleCurReward*"cp_order_id":"")"));
    // This time the server refuses the request itself, and without a limit on how often, so the ad
    // ends as refused.
    game->house.script("youyi_adAck", {.action = What::reply, .body = refused(5, "忙")});
    watch();
    EXPECT_EQ(heard, "watched refused ");
}

TEST_F(GoodNews, ARatingIsAskedForAsOftenAsTheServerAllows) {
    start(Platform::ios);
    // Returns how many prompts the phone has been asked for since the last reading, which is 0 or
    // 1 for a single occasion.
    auto prompts = [&](int type, Json param = {}) {
        AM::checkEvaluateSave(type, param);
        game->driver.wait(0.5);
        return asked("phone showEvaluate");
    };
    // With this answer the player doesn't count as having rated, so the later occasions can still
    // bring a prompt.
    game->house.phone().script("showEvaluate", {.body = {{"status", 3}}});
    evaluateData = {};
    // The list names which payment brings a prompt: with 2 in it the first payment doesn't and the
    // second does.
    evaluateData.recharge_param = {2};
    // The score that is needed is included: 99 brings no prompt, 100 does.
    evaluateData.endless_param = 100;
    EXPECT_EQ(prompts(evaluateType::recharge1), 0);
    EXPECT_EQ(prompts(evaluateType::recharge2), 1);
    EXPECT_EQ(prompts(evaluateType::endless, 99), 0);
    EXPECT_EQ(prompts(evaluateType::endless, 100), 1);
    game->house.script("userinfo_skin_list", {.action = What::reply, .body = ok({{"skins", Json::list({1})}})});
    EXPECT_EQ(prompts(evaluateType::skin), 0);
    EXPECT_EQ(evaluateData.prop_num, 3);

    // One more skin than when the last was shown.
    AM::tryEvaluateSaveSurprisesGift(false);
    game->driver.wait(0.5);
    EXPECT_EQ(asked("phone showEvaluate"), 0);
    // The same single skin brought no prompt above. With two skins the number has grown, so the
    // prompt comes.
    game->house.script("userinfo_skin_list", {.action = What::reply, .body = ok({{"skins", Json::list({1, 2})}})});
    AM::tryEvaluateSaveSurprisesGift(false);
    game->driver.wait(0.5);
    EXPECT_EQ(asked("phone showEvaluate"), 1);

    // After a streamer's gift it is told first what a rating brings.
    evaluateData.code_param = 1;
    for (const bool wants : {false, true}) {
        AM::checkEvaluateSave(evaluateType::code, 45001, MainScene::root());
        game->driver.wait(0.5);
        EXPECT_TRUE(game->driver.tap(wants ? "Button_confirm" : "Button_cancel")) << game->driver.why();
        game->driver.wait(0.5);
        // The player decides first: cancelling asks the phone for nothing, confirming asks once.
        EXPECT_EQ(asked("phone showEvaluate"), wants);
    }
    evaluateData.code_param = 0;
    evaluateData.prop_num = 1;

    // Without the script the phone gives its normal answer, which counts as a rating. It is saved
    // with the gift's number, and no later occasion brings a prompt.
    game->house.phone().clearScripts();
    AM::checkEvaluateSave(evaluateType::code, 45001);
    game->driver.wait(0.5);
    EXPECT_TRUE(game->house.takeSent(R"(evaluate_save {"propId":45001,)"));
    // Drops the prompt of the step above, which would otherwise be counted in the next line.
    game->house.sent();
    EXPECT_EQ(prompts(evaluateType::nichang), 0);  // has rated
}

TEST_F(GoodNews, TheVipLevelIsAskedForUntilThePaymentCounts) {
    start(Platform::android);
    int raised = 0;
    Events::listen(MainScene::root(), TM::UPDATE_VIP_PRIVILEGE,
                   [&](const Event& event) { raised += event.value.text() == "pay"; });
    // Sets what the server answers from now on, so a payment can arrive between two requests. The
    // amount is sent as text, while the known one below is a number.
    auto paid = [&](int amount) {
        game->house.script("vvipInfo", {.action = What::reply, .body = ok({{"amount", std::to_string(amount)}})});
    };
    // The game already knows of 9, so an answer of 9 means that the payment hasn't been counted
    // yet.
    PD::VIPConfigInfo = Json{{"amount", 9}};
    PD::reqVIPConfigCount = 5;
    paid(9);
    AM::reqvvipInfo();
    game->driver.wait(30);
    // One request and five repeats, after which the game gives up without raising the event.
    EXPECT_EQ(asked("link vvipInfo"), 6);
    EXPECT_EQ(raised, 0);
    // The repeats have been used up, so the number is set again for the second run.
    PD::reqVIPConfigCount = 5;
    AM::reqvvipInfo();
    game->driver.wait(3);
    paid(10);
    game->driver.wait(10);
    // Once the answer is 10 instead of 9 the game stops at three requests of the six it could
    // make, and raises the event once.
    EXPECT_EQ(asked("link vvipInfo"), 3);
    EXPECT_EQ(raised, 1);
}

TEST_F(GoodNews, AConsentIsRewardedWherePlayersAreAsked) {
    for (Platform platform : {Platform::ios, Platform::android}) {
        start(platform);
        const bool asks = platform == Platform::ios;
        game->house.script("track_authorized",
                           {.action = What::reply, .body = ok({{"show", true}, {"receiveRewarded", false}})});
        game->house.script("track_authorized_rewards", {.action = What::reply, .body = ok({{"gold", 30}})});
        // Assigning the whole structure also resets its other fields, so nothing from the previous
        // platform's round is carried over.
        PM.tracking = {.trackingAuthorizedStatus = true};
        AM::reqTrackAuthorizedData();
        AM::reqAuditTrackAuthorizedData();
        AM::getTrackAuthorizedStatus();
        game->driver.wait(0.5);
        // The server offers the reward in both rounds, but only on iOS does the game take note of
        // it.
        EXPECT_EQ(PM.tracking.trackingRequestData["show"].flag(), asks);
        EXPECT_EQ(asked("phone advertisingTrackingCloudControl"), 0);
        // On Android there is no reward to fetch, so the round ends here.
        if (!asks) continue;
        const double before = PD::user.coin;
        AM::getTrackAuthorizedRewards();
        game->driver.wait(0.5);
        EXPECT_TRUE(PM.tracking.trackingAuthorizedReward);
        EXPECT_EQ(PD::user.coin, before + 30);
    }
}

TEST_F(GoodNews, AConsentInTheWindowThatOffersItIsRewarded) {
    start(Platform::ios);
    game->driver.wait(5);
    PM.tracking = {.trackingAuthorizedStatus = true};
    const double before = PD::user.coin;
    Panels::open("trackingPanel");
    game->driver.wait(1);
    EXPECT_TRUE(game->driver.tap("trackingPanel/btn_confirm")) << game->driver.why();
    game->driver.wait(2);
    EXPECT_EQ(asked("link track_authorized_rewards"), 1);
    // The reward isn't scripted in this test, so only a rise is checked and not an amount.
    EXPECT_GT(PD::user.coin, before);
}

TEST_F(GoodNews, ARefusedPermissionIsExplained) {
    static const char* const kExplains = "limitsConfirmPanel";
    // If no window has this name yet, an empty one is registered, so that there is something to
    // open and decide on.
    if (!Panels::has(kExplains)) Panels::Entry(kExplains, [](const Json&) { return make<BaseGame>(); });
    start(Platform::android);
    int allowed = 0;
    // Returns the window with the explanation, or null if none has opened.
    auto ask = [&](Json answer) {
        game->house.phone().script("hasPermission", {.body = std::move(answer)});
        AM::hasPermission(AM::Permission::microphone, "RECORD_AUDIO", [&] { ++allowed; });
        game->driver.wait(0.5);
        return MainScene::root()->child<BaseGame>(kExplains);
    };
    EXPECT_FALSE(ask({{"grant", true}}));
    // An answer that doesn't mention the grant neither allows the action nor opens the
    // explanation, so the count stays at 1.
    EXPECT_FALSE(ask({{"code", 0}}));
    EXPECT_EQ(allowed, 1);
    // The explanation is closed once with true and once with an empty answer. Only one of the two
    // adds to the count, which goes from 1 to 2.
    for (const Json& answer : {Json(true), Json()}) {
        BaseGame* explains = ask({{"grant", false}});
        ASSERT_TRUE(explains);
        explains->decide(answer);
        game->driver.wait(0.1);
    }
    EXPECT_EQ(allowed, 2);
}
}  // namespace
