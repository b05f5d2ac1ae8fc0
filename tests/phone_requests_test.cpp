// Tests what the game requests from the phone: ads, ratings, permissions, and consent to tracking with its reward. Also
// tests that the VIP level follows a payment.

#include "engine/scene/Events.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/Permission.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
using Action = ServerScript::Action;
using PD::evaluateData, PD::evaluateType;

// Runs a complete game against scripted answers of the phone and the server, and checks which
// requests leave it and how it reacts. A test first calls start(), which builds a new game, brings
// it to the hall and throws away what was sent on the way. It then scripts answers, triggers a
// request, lets game time pass and looks at the recorded lines. Reading that record empties it, so
// a count covers only the time since the previous reading. Rating limits and consent data live
// outside `game`, so tests that depend on them set them after start().
class PhoneRequests : public testing::Test {
protected:
    void start(Platform platform, const std::string& package = "", const std::string& channel = "") {
        game.reset();  // only one game can exist at a time
        game = std::make_unique<PlayedGame>(AppOptions{.platform = platform});
        // The options are changed before game->start(), so that even the first requests use the
        // package and the channel. An empty argument keeps the default.
        PhoneOptions& phone = game->app.phone().options();
        if (!package.empty()) phone.package = package;
        if (!channel.empty()) phone.channel = channel;
        game->start();
        ASSERT_TRUE(game->reach("hall"));
        game->driver.wait(1);
        // Drops the lines sent on the way to the hall, so that a test counts only its own.
        game->app.sent();
    }
    // The added space ends the name, so "phone AD" doesn't count a longer action such as "phone
    // ADx". The record is empty afterwards: a second call in a row returns 0.
    int countSent(const std::string& prefix) {
        int count = 0;
        for (const std::string& line : game->app.sent()) count += line.starts_with(prefix + " ");
        return count;
    }
    std::unique_ptr<PlayedGame> game;
};

// The same link is sent differently per package and channel. Preloading a feed ad takes feed-11 in
// one row and feed-2 in another. Only the AD request of the second package also names goods, role
// and order.
TEST_F(PhoneRequests, UsesTheAdUnitsOfEachChannel) {
    // `sent` is a part of the expected line in which * stands for any text. `hasOrder` tells
    // whether an order id must occur.
    struct Case {
        const char *package, *channel, *link, *sent;
        bool hasOrder;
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
        // Kept in a variable because both checks below search the same lines, and a second call of
        // sent() would find none.
        const auto sent = game->app.sent();
        auto wasSent = [&](const char* pattern) {
            return std::ranges::any_of(sent,
                                       [&](const std::string& line) { return App::matchesPattern(pattern, line); });
        };
        // The stars at both ends let the expected part stand anywhere in the line.
        EXPECT_TRUE(wasSent(("*" + std::string(c.sent) + "*").c_str())) << testing::PrintToString(sent);
        // Also checks the absence: a preload that created an order would fail here.
        EXPECT_EQ(wasSent("*cp_order_id*"), c.hasOrder);
    }
}

// On this channel, an ad only counts when the server has acknowledged its order. The request for the reward then names
// the order.
TEST_F(PhoneRequests, SendsTheOrderOfAnAdWithItsReward) {
    start(Platform::android, "com.Quendel.morvaneyy");
    std::string results;
    // Requests one ad and waits long enough for the ad and for repeated acknowledgements.
    // `results` collects the outcomes of all calls, and the last line of the test compares them in
    // order.
    auto watch = [&] {
        Machine::requestMsg("AD", {{"gameType", TM::AD_VIDJSFB}},
                            [&](const Reply& reply) { results += reply.done() ? "watched " : "refused "; });
        game->driver.wait(6);
    };
    // Two negative acknowledgements are scripted, after which the server answers as usual. The
    // game therefore asks 2 + 1 = 3 times, and the ad still counts as watched.
    game->app.script("youyi_adAck", {.action = Action::reply, .body = ok({{"ackResult", false}}), .times = 2});
    watch();
    EXPECT_EQ(countSent("link youyi_adAck"), 3);
    // No time passes between the two requests. The order is used up when the first one leaves, not
    // when its reply arrives, so the second one carries an empty order.
    Machine::requestMsg("endlessSettleCurReward", {{"type", 1}});
    Machine::requestMsg("endlessSettleCurReward", {{"type", 1}});
    EXPECT_TRUE(game->app.takeSent(R"(endlessSettleCurReward*"cp_order_id":"100001_*)"));
    EXPECT_TRUE(game->app.takeSent(R"(endlessSettleCurReward*"cp_order_id":"")"));

    watch();
    // The first attempt fails, and the second must still name an order. A failed request gives the
    // order back, so the player doesn't have to watch another ad.
    game->app.script("endlessSettleCurReward", {.action = Action::fail, .times = 1});
    for (int attempt = 1; attempt <= 2; ++attempt) {
        Machine::requestMsg("endlessSettleCurReward", {{"type", 1}}, [](const Reply&) {}, {.changesAccount = true});
        game->driver.wait(1);
        EXPECT_TRUE(game->app.takeSent(R"(endlessSettleCurReward*"cp_order_id":"100001_*)")) << attempt;
    }
    // A refusal with an error code differs from a false ackResult: here the ad itself ends as
    // refused.
    game->app.script("youyi_adAck", {.action = Action::reply, .body = refused(5, "忙")});
    watch();
    EXPECT_EQ(results, "watched watched refused ");
}

// Each case opens a window whose button pays with an ad, and taps that button three times under
// different failures. The watched ad must stay usable until the reward has arrived, and the
// account may change only once.
TEST_F(PhoneRequests, PlaysOneAdForARewardEvenIfRepliesGetLost) {
    struct Case {
        std::vector<std::string> opening;
        const char *adButton, *link, *counter;  // `counter`: path of a number in the account that the reward changes
    };
    // One draw short of the draw that needs an ad. If an ad were due at every 5th draw, the count
    // would start at 4, and the next tap would ask for one.
    const std::string drawBeforeAd = std::to_string(Economy::amount("treasureHunt.advertEach") - 1);
    const Case cases[] = {
        {{R"(account alone [{"mode": "endless", "mystery": true}])",
          R"(open MysteryRewardPanel {"len": 9, "multi": 9, "rewards": [{"id": 6, "num": 1}]})"},
         "btn_crit",
         "snake_feed_endless_reward",
         "wallet.gold"},
        {{"open Classic", "wait for stage_1/touch", "wait 1", "tap stage_1/touch", "wait 1", "tap btn_start",
          "wait for btn_click", "tap btn_click", "wait for FourFuhuoPanel 30"},
         "FourFuhuoPanel/btn_ad",
         "classic_revive",
         "classic.open.0.revived"},
        {{"open PigSkipPanel", "wait for btn_speedUp", "wait 1", "tap btn_speedUp"},
         "PigSpeedUpPanel/btn_ad",
         "speedTime",
         "farm.today.adSpeedUps"},
        {{"open PigSkipPanel", "wait for Button_superBox", "wait 1", "tap Button_superBox"},
         "PigOpenSuperLevelPanel/btn_ad",
         "superBox",
         "farm.today.adSuperBoxes"},
        {{"account farm.site [1]", "open PigSkipPanel", "wait for btn_shop", "wait 1", "tap btn_shop"},
         "item_4/btn_buy",
         "storeVideoBuy",
         "farm.today.adDishes"},
        {{"account hunt.tries 5", "account hunt.value " + drawBeforeAd, "open XunbaoPanel"},
         "Button_chou",
         "treasure_lottery",
         "hunt.value"},
        {{"account boxes.free 99", "open ManghePanel"}, "ImageFreeChou", "manghe_choujiang", "boxes.adverts"},
    };
    for (const auto& [opening, adButton, link, counter] : cases) {
        SCOPED_TRACE(link);
        start(Platform::android);
        AM::saveLocalData("openJdGuide", "false");
        for (const std::string& line : opening) ASSERT_EQ(game->play(line), "") << line;
        // The account command prints the number to game->out, so the buffer is emptied first. The
        // numbers are compared as text.
        const auto count = [&, path = counter] {
            game->out.str("");
            game->play(std::string("account ") + path);
            return game->out.str();
        };
        // Taps the button once under the given failure and returns how many ads have started. The
        // scripts of the previous tap are removed first, and the record is emptied right before
        // the tap, so that nothing older is counted.
        const auto adsAfterTap = [&, button = adButton](const std::string& failure) {
            game->driver.wait(4);
            game->app.clearScripts();
            game->play(failure);
            game->app.sent();
            EXPECT_EQ(game->play(std::string("tap ") + button), "");
            game->driver.wait(5);
            return countSent("phone AD");
        };
        const std::string before = count();
        // The ad plays, but the server doesn't execute the request, so the number in the account
        // stays the same.
        EXPECT_EQ(adsAfterTap(std::string("fail ") + link), 1);
        EXPECT_EQ(count(), before);
        // The second tap uses the ad that was already watched. The server executes the request and
        // only the reply is lost, so the account changes without the game knowing.
        EXPECT_EQ(adsAfterTap(std::string("lose ") + link), 0);
        const std::string after = count();
        EXPECT_NE(after, before);
        // The third request gets its reply. The reward was already given at the second tap, so the
        // number must not change again.
        EXPECT_EQ(adsAfterTap("clear"), 0);
        EXPECT_EQ(count(), after);
        EXPECT_EQ(game->play("expect sums"), "");
    }
}

TEST_F(PhoneRequests, AsksForARatingAsOftenAsTheServerAllows) {
    start(Platform::ios);
    // Returns how often the phone is asked for a rating within half a second after the check.
    auto prompts = [&](int type, Json param = {}) {
        AM::checkEvaluateSave(type, param);
        game->driver.wait(0.5);
        return countSent("phone showEvaluate");
    };
    // Status 3 is the phone's answer when its rating page is closed without a choice. The player
    // hasn't rated yet, so the following checks may ask again.
    game->app.phone().script("showEvaluate", {.body = {{"status", 3}}});
    // Replaces all values, so that nothing from an earlier test remains. Only the second recharge
    // is listed, so the first asks for nothing. The limit for endless includes its own value: 99
    // is too low, and 100 is enough.
    evaluateData = {};
    evaluateData.recharge_param = {2};
    evaluateData.endless_param = 100;
    EXPECT_EQ(prompts(evaluateType::recharge1), 0);
    EXPECT_EQ(prompts(evaluateType::recharge2), 1);
    EXPECT_EQ(prompts(evaluateType::endless, 99), 0);
    EXPECT_EQ(prompts(evaluateType::endless, 100), 1);
    game->app.script("userinfo_skin_list", {.action = Action::reply, .body = ok({{"skins", Json::list({1})}})});
    EXPECT_EQ(prompts(evaluateType::skin), 0);
    EXPECT_EQ(evaluateData.prop_num, 3);

    // Asks again only when the player has more skins than at the last request.
    AM::tryEvaluateSaveSurprisesGift(false);
    game->driver.wait(0.5);
    EXPECT_EQ(countSent("phone showEvaluate"), 0);
    // Only the list differs from the previous call: with skin 1 alone there was no request, and
    // with skins 1 and 2 there is one.
    game->app.script("userinfo_skin_list", {.action = Action::reply, .body = ok({{"skins", Json::list({1, 2})}})});
    AM::tryEvaluateSaveSurprisesGift(false);
    game->driver.wait(0.5);
    EXPECT_EQ(countSent("phone showEvaluate"), 1);

    // After a streamer's gift, a window first tells what a rating earns.
    evaluateData.code_param = 1;
    for (const bool accepts : {false, true}) {
        AM::checkEvaluateSave(evaluateType::code, 45001, MainScene::root());
        game->driver.wait(0.5);
        EXPECT_TRUE(game->driver.tap(accepts ? "Button_confirm" : "Button_cancel")) << game->driver.why();
        game->driver.wait(0.5);
        // `accepts` is also the expected count: 0 after cancelling and 1 after confirming.
        EXPECT_EQ(countSent("phone showEvaluate"), accepts);
    }
    evaluateData.code_param = 0;
    evaluateData.prop_num = 1;

    // From here the phone gives its usual answer instead of status 3. The game takes it as a
    // rating and reports it to the server together with the item's id.
    game->app.phone().clearScripts();
    AM::checkEvaluateSave(evaluateType::code, 45001);
    game->driver.wait(0.5);
    EXPECT_TRUE(game->app.takeSent(R"(evaluate_save {"propId":45001,)"));
    game->app.sent();
    EXPECT_EQ(prompts(evaluateType::nichang), 0);  // the player has already rated the game
}

TEST_F(PhoneRequests, LoadsTheVipLevelUntilItIncludesThePayment) {
    start(Platform::android);
    int updates = 0;
    // Other causes of this event are ignored, because only the value "pay" announces a payment.
    Events::listen(MainScene::root(), TM::UPDATE_VIP_PRIVILEGE,
                   [&](const Event& event) { updates += event.value.text() == "pay"; });
    auto setTotalPaid = [&](int amount) {
        game->app.script("vvipInfo", {.action = Action::reply, .body = ok({{"amount", std::to_string(amount)}})});
    };
    // The game knows the amount 9, and the server keeps answering 9. All repeats are used up,
    // which makes 1 + 5 = 6 requests, and no update is announced.
    PD::VIPConfigInfo = Json{{"amount", 9}};
    PD::reqVIPConfigCount = 5;
    setTotalPaid(9);
    AM::reqvvipInfo();
    game->driver.wait(30);
    EXPECT_EQ(countSent("link vvipInfo"), 6);
    EXPECT_EQ(updates, 0);
    PD::reqVIPConfigCount = 5;
    AM::reqvvipInfo();
    game->driver.wait(3);
    // The amount rises while the requests are still being repeated. Three requests instead of six
    // show that the new amount ends the repetition, and it is announced once.
    setTotalPaid(10);
    game->driver.wait(10);
    EXPECT_EQ(countSent("link vvipInfo"), 3);
    EXPECT_EQ(updates, 1);
}

TEST_F(PhoneRequests, RewardsConsentWherePlayersAreAsked) {
    for (Platform platform : {Platform::ios, Platform::android}) {
        start(platform);
        const bool isAsked = platform == Platform::ios;
        game->app.script("track_authorized",
                         {.action = Action::reply, .body = ok({{"show", true}, {"receiveRewarded", false}})});
        game->app.script("track_authorized_rewards", {.action = Action::reply, .body = ok({{"gold", 30}})});
        // Consent has been given, but its reward hasn't been received yet.
        PM.tracking = {.trackingAuthorizedStatus = true};
        AM::reqTrackAuthorizedData();
        AM::reqAuditTrackAuthorizedData();
        AM::getTrackAuthorizedStatus();
        game->driver.wait(0.5);
        // The scripted answer says "show" on both platforms, so the flag can stay false on Android
        // only if the game doesn't adopt the answer there.
        EXPECT_EQ(PM.tracking.trackingRequestData["show"].flag(), isAsked);
        EXPECT_EQ(countSent("phone advertisingTrackingCloudControl"), 0);
        if (!isAsked) continue;
        const double before = PD::user.coin;
        AM::getTrackAuthorizedRewards();
        game->driver.wait(0.5);
        EXPECT_TRUE(PM.tracking.trackingAuthorizedReward);
        // The scripted 30 gold must arrive in the player's coins.
        EXPECT_EQ(PD::user.coin, before + 30);
    }
}

// No answer is scripted here, so the server decides the amount, and the test only requires that
// the coins grow after exactly one request.
TEST_F(PhoneRequests, RewardsConsentFromItsWindow) {
    start(Platform::ios);
    game->driver.wait(5);
    PM.tracking = {.trackingAuthorizedStatus = true};
    const double before = PD::user.coin;
    Panels::open("trackingPanel");
    game->driver.wait(1);
    EXPECT_TRUE(game->driver.tap("trackingPanel/btn_confirm")) << game->driver.why();
    game->driver.wait(2);
    EXPECT_EQ(countSent("link track_authorized_rewards"), 1);
    EXPECT_GT(PD::user.coin, before);
}

TEST_F(PhoneRequests, ExplainsARefusedPermission) {
    static const char* const kExplanation = "limitsConfirmPanel";
    // Registers a bare window if the name has no entry yet, because the test only needs something
    // on which it can call decide().
    if (!Panels::has(kExplanation)) Panels::Entry(kExplanation, [](const Json&) { return make<BaseGame>(); });
    start(Platform::android);
    int allowed = 0;
    // Returns the window with the explanation, or null if none has opened. `allowed` counts how
    // often the game was permitted to go on.
    auto requestPermission = [&](Json answer) {
        game->app.phone().script("hasPermission", {.body = std::move(answer)});
        AM::hasPermission(AM::Permission::microphone, "RECORD_AUDIO", [&] { ++allowed; });
        game->driver.wait(0.5);
        return MainScene::root()->child<BaseGame>(kExplanation);
    };
    EXPECT_FALSE(requestPermission({{"grant", true}}));
    // An answer without "grant" opens no window and doesn't let the game go on either, so the
    // count stays at 1.
    EXPECT_FALSE(requestPermission({{"code", 0}}));
    EXPECT_EQ(allowed, 1);
    for (const Json& answer : {Json(true), Json()}) {
        BaseGame* explanation = requestPermission({{"grant", false}});
        ASSERT_TRUE(explanation);
        // Agreeing in the window runs the callback, and an empty answer doesn't: 1 + 1 + 0 = 2.
        explanation->decide(answer);
        game->driver.wait(0.1);
    }
    EXPECT_EQ(allowed, 2);
}
}  // namespace
