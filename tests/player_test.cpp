// Tests the player's data: its setters, how a login fills it, and what is counted for each day and account.

#include <gmock/gmock.h>

#include "engine/scene/Events.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "server/Requests.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/family/Family.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Treasure.h"
#include "src/features/shop/Vip.h"
#include "src/features/start/Switches.h"
#include "src/features/storeRating/Evaluate.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Fashion.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/Lists.h"
#include "src/player/PopUps.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
using testing::ElementsAre;
using testing::IsEmpty;

// Base of the tests below that need a screen but no login. It records chosen events as texts,
// counts requests sent to the server and sets the clock.
struct Player : ScreenTest {
    std::vector<std::string> events;  // "UPDATE_COIN=5"

    // The data of PD lives outside the fixture, so it is initialised for each test before the
    // account id is set. Account 7 is the one the counters below are kept for, until a test
    // switches to another.
    Player() {
        PD::init();
        PD::setAccid("7");
    }
    void listen(std::initializer_list<std::string> keys) {
        for (const std::string& key : keys) {
            // The key is copied into the listener, because the strings of the initializer list are
            // gone once listen returns. An event without a value is stored as its bare key, so a
            // test can tell it from one that carries a value.
            Events::listen(root, key, [this, key](const Event& event) {
                events.push_back(event.value.exists() ? key + "=" + event.value.text() : key);
            });
        }
    }
    // Empties the list while returning it, so the next call covers just what happened in between.
    std::vector<std::string> takeEvents() { return std::exchange(events, {}); }
    // Returns how many requests of a link have been sent since the last call.
    int countSent(const std::string& link) {
        // takeSent removes the request it finds, which ends the loop and also uses the requests
        // up. In VipExpiresOnce one changeVipState is taken by hand first, so the count afterwards
        // is 1 and not 2.
        int count = 0;
        while (app.takeSent(link)) ++count;
        return count;
    }
    // The time contains a space and so has to be quoted within the command. ASSERT_EQ needs a
    // function returning void; a failure leaves this helper but lets the calling test run on.
    void setClock(const char* time) { ASSERT_EQ(play(std::string("clock \"") + time + "\""), ""); }
};

// --- Setters

// Some setters dispatch an event only if they get a value, others always. Without a value, none changes anything.
TEST_F(Player, SettersIgnoreMissingValues) {
    // One row per setter: the event it dispatches, a call with a value, a call without, and how to
    // read the stored value as text. The calls are plain function pointers, so the lambdas can't
    // capture anything.
    struct Case {
        std::string event;
        void (*set)();
        void (*setNothing)();
        std::string (*value)();
        const char* expected;
        bool firesAlways;
    };
    // The lambdas below can use this name without capturing it, since it is a reference bound to
    // an object with static storage. A copy of the user would not compile there, and would also
    // miss the changes.
    const auto& user = PD::user;
    // Zero counts as a value: setCoin(0) and setPendantID(0) must dispatch. The empty calls with a
    // second argument check that it has no effect alone, and a province without a city must be
    // dropped as a whole, so 上海 stays.
    const Case cases[] = {
        {TM::UPDATE_COIN, [] { PD::setCoin(0); }, [] { PD::setCoin({}); }, [] { return user.coin_str; }, "0", false},
        {TM::UPDATE_DIAMOND, [] { PD::setDiamond(12345); }, [] { PD::setDiamond({}, true); },
         [] { return user.diamond_str; }, "1.2万", false},
        {TM::UPDATE_REVIVE, [] { PD::setReviveCard(3); }, [] { PD::setReviveCard({}); },
         [] { return std::to_string(int(PD::packet.reviveCard)); }, "3", false},
        {TM::UPDATE_TICKET, [] { PD::setTicket(4); }, [] { PD::setTicket({}); },
         [] { return std::to_string(int(PD::packet.ticket)); }, "4", false},
        {TM::UPDATE_PENDANT, [] { PD::setPendantID(0); }, [] { PD::setPendantID({}); },
         [] { return std::to_string(user.pendantID); }, "0", false},
        {TM::UPDATE_NICKNAME, [] { PD::setNick("阿蛇"); }, [] { PD::setNick({}); }, [] { return user.nick; }, "阿蛇",
         true},
        {TM::UPDATE_SEX, [] { PD::setSex(2); }, [] { PD::setSex({}); }, [] { return std::to_string(user.sex); }, "2",
         true},
        {TM::UPDATE_AGE, [] { PD::setAge(9); }, [] { PD::setAge({}); }, [] { return std::to_string(user.age); }, "9",
         true},
        {TM::UPDATE_PROVINCE_CITY, [] { PD::setProvinceAndCity("上海", "上海"); },
         [] { PD::setProvinceAndCity("北京", {}); }, [] { return user.province; }, "上海", true},
        {TM::UPDATE_HEAD, [] { PD::setHeadUrl("a.png"); }, [] { PD::setHeadUrl({}, 9); }, [] { return user.headUrl; },
         "a.png", true},
        {TM::UPDATE_HEAD_BOX, [] { PD::setHeadBox(41002); }, [] { PD::setHeadBox({}, 9); },
         [] { return std::to_string(user.picFrameId); }, "41002", true},
        {TM::UPDATE_HEAD_NEW, [] { PD::setNewHeadId(8); }, [] { PD::setNewHeadId({}); },
         [] { return std::to_string(user.newHeadId); }, "8", true},
        {TM::UPDATE_FIGHT_SKIN, [] { PD::setFightSkinId(2002); }, [] { PD::setFightSkinId({}); },
         [] { return std::to_string(user.fightSkin); }, "2002", true},
    };
    for (const Case& c : cases) {
        // Names the event in failure messages, as the checks in the loop are the same for all
        // rows.
        SCOPED_TRACE(c.event);
        // Listeners of earlier rows stay on the root. A setter that also dispatched the event of
        // an earlier row would therefore raise the count above 1.
        listen({c.event});
        c.set();
        EXPECT_EQ(takeEvents().size(), 1u);
        EXPECT_EQ(c.value(), c.expected);
        c.setNothing();
        // takeEvents emptied the list after the first call, so this counts the empty call alone:
        // one event for the setters marked firesAlways, none for the rest. The value must be
        // unchanged in both cases.
        EXPECT_EQ(takeEvents().size(), c.firesAlways ? 1u : 0u);
        EXPECT_EQ(c.value(), c.expected);
    }
}

TEST_F(Player, StoresAndShortensCounts) {
    // Counts from 10000 on are cut to one decimal, not rounded: 12999 becomes 1.2万 and 99999
    // becomes 9.9万, where rounding would give 1.3 and 10.0. Smaller and negative numbers keep
    // their digits.
    const std::pair<double, const char*> shown[] = {{9999, "9999"},   {10000, "1.0万"},     {12999, "1.2万"},
                                                    {99999, "9.9万"}, {123456789, "1.2亿"}, {-5, "-5"}};
    for (auto [coins, text] : shown) {
        PD::setCoin(coins);
        EXPECT_EQ(PD::user.coin_str, text);
    }
    listen({TM::UPDATE_COIN, TM::UPDATE_REVIVE});
    PD::setCoin(9980);
    // With true the number is added: 9980 + 50 gives 10030. The event carries the full number, not
    // the shortened text.
    PD::setCoin(50, true);
    PD::setReviveCard(2);
    // Adding stops at zero: 2 - 3 would be -1, but the stored count and its event are 0.
    PD::setReviveCard(-3, true);
    EXPECT_THAT(takeEvents(),
                ElementsAre("UPDATE_COIN=9980", "UPDATE_COIN=10030", "UPDATE_REVIVE=2", "UPDATE_REVIVE=0"));
    // Ids and counts may be numbers or texts, and an entry without a count, like id 9, must do no
    // harm. Gold goes to the coins instead of the packet.
    PD::setPacket(Json::list({{{"id", int(TM::ID_REVIVECARD)}, {"num", 6}},
                              {{"id", std::to_string(TM::ID_CHATLABA)}, {"num", "2"}},
                              {{"id", int(TM::ID_GOLD)}, {"num", 40}},
                              {{"id", 9}},
                              {{"id", int(TM::ID_STEPSTONE)}, {"num", 3}},
                              {{"id", int(TM::ID_AWAKEN)}, {"num", 4}}}));
    EXPECT_EQ(PD::packet.reviveCard, 6);
    EXPECT_EQ(PD::packet.bugle, 2);
    EXPECT_EQ(PD::packet.stepstone, 3);
    EXPECT_EQ(PD::packet.awaken, 4);
    // UPDATE_REVIVE is listened to as well, yet it is absent: setPacket changes the revive cards
    // from 0 to 6 without that event, while gold dispatches its own.
    EXPECT_THAT(takeEvents(), ElementsAre("UPDATE_COIN=40"));
}

TEST_F(Player, UnknownSkinBecomesTheDefault) {
    // Makes 1 and 12 the known skins. Any other id, such as 999, has to fall back to skinDefault.
    GD::skinClient.fill(Json::parse(R"({"1": {}, "12": {}})"));
    GD::setting = {{"skinDefault", 1}, {"winSkin", 12}};  // winSkin is for developers on the desktop
    listen({TM::UPDATE_SKIN});
    PD::setSkinID(12);
    EXPECT_EQ(PD::user.skinID, 12);
    PD::setSkinID(999);
    EXPECT_EQ(PD::user.skinID, 1);
    PD::setSkinID({});
    // True doesn't mean adding here, as it does for coins: the current skin is 1, and 1 + 12 would
    // be the unknown 13, which would end as skin 1 again.
    PD::setSkinID(12, true);
    EXPECT_EQ(PD::user.skinID, 12);
    EXPECT_EQ(takeEvents().size(), 3u);
}

TEST_F(Player, VipExpiresOnce) {
    listen({TM::UPDATE_VIP_TIME_OVER, TM::UPDATE_VIP_GET_AWARD});
    // Set before the VIP time, because setVipTime sends both values in one changeVipState request.
    PD::showVipEntrance = 1;
    PD::setVipTime(2);
    EXPECT_TRUE(PD::user.isVip);
    EXPECT_TRUE(app.takeSent("changeVipState*\"isVip\":true,\"vipTime\":2,\"showVipEntrance\":1"));
    // Drops what the start of the VIP time dispatched, so the next two checks see the expiry
    // alone.
    takeEvents();
    driver.wait(0.9);
    EXPECT_TRUE(PD::user.isVip);
    EXPECT_THAT(takeEvents(), IsEmpty());
    // Runs well past the end of the 2 seconds. An expiry repeated on later ticks would add more
    // events or requests than the single pair and the single request expected here.
    driver.wait(5);
    EXPECT_FALSE(PD::user.isVip);
    EXPECT_THAT(takeEvents(), ElementsAre(TM::UPDATE_VIP_TIME_OVER, TM::UPDATE_VIP_GET_AWARD));
    EXPECT_EQ(countSent("changeVipState"), 1);

    PD::setVipTime(3600);
    // -1 stands for VIP without an end. Added to 3600 it doesn't give 3599; the remaining time
    // reads -1 and still does after another 86400 is added and two seconds pass.
    PD::setVipTime(-1, true);
    PD::setVipTime(86400, true);
    driver.wait(2);
    EXPECT_EQ(PD::secondsUntil(PD::user.vipEndTime), -1);
    EXPECT_TRUE(PD::user.isVip);
    // Each of the three calls reports the state, including the one that can't prolong an endless
    // VIP.
    EXPECT_EQ(countSent("changeVipState"), 3);
}

TEST_F(Player, ServerClockFollowsTheDeviceClock) {
    setClock("2026-03-05 12:00:00");
    // The time is in milliseconds. The next check is exact, so nothing may let the clock run
    // between the two calls.
    PD::setServerTime(5'000'000'123);
    EXPECT_EQ(PD::getServerTime(), 5'000'000'123);
    driver.wait(10);
    // Ten seconds make it 5000010123 ms, and whole seconds drop the 123. The server sent its time
    // once; the rest comes from the device clock.
    EXPECT_EQ(PD::getServerTime_Sec(), 5'000'010);
}

TEST_F(Player, SlowRepliesDoNotMoveDeadlines) {
    // Asks for the lottery data, gives the reply ten seconds to arrive and returns the end as a
    // moment on the server's clock, not as a remaining time. That is why two results can be
    // compared although the second request starts later.
    const auto requestDeadline = [this] {
        AM::getLimitedSkinLotteryData();
        driver.wait(10);
        return PD::limitedSkinLotteryMainData["ends"].integer();
    };
    const int64_t fastDeadline = requestDeadline();
    EXPECT_GT(fastDeadline, PD::getServerTime_Sec());
    // Eight seconds still fit into the ten that the lambda waits, so the second deadline comes
    // from the late reply and not from the first one left in place.
    app.script("skin_lottery_index", {.action = ServerScript::Action::delay, .seconds = 8});
    // An end counted from the arrival of the reply would be about 8 seconds off, far outside the
    // tolerance of 1.
    EXPECT_NEAR(double(requestDeadline()), double(fastDeadline), 1);
}

// --- The login

TEST(PlayerLogin, AppliesEveryFieldAndForgetsThePreviousAccount) {
    // Plays a real login twice, so it starts its own PlayedGame instead of using the fixture. The
    // first record fills as many fields as possible with unusual values; the second has just gold,
    // so whatever still shows a value of the first account was not reset.
    PlayedGame game;
    game.start();
    // The replies are scripted between the login screen and the hall, as the way to the hall
    // requests them.
    ASSERT_TRUE(game.reach("login"));
    const char* record = R"({
        "gold": 0, "diamonds": "123456", "fightSkin": 1, "is_new": false, "nickname": "小白", "guideRewardSkin": false,
        "modifyNameCostDia": 100, "sex": 2, "timestamp": 1800000000000, "pendantInuseId": 35001, "kill_audio": {"type": 0},
        "popupConfig": [{"actId": 5, "popupId": 77}], "match_shield": {"all": 0, "no_friend": "1"}, "matchStage": 9,
        "levelConfig": [{"id": 30101, "name": "青铜Ⅲ", "icon": 101, "star": 3}], "newIconLv": [2, 4],
        "dress_lv": 3, "show_vip_entrance": 4, "vip_popup_type": 1, "vip_surplus_time": 600, "mail_tips": 0,
        "packet": [{"id": 45002, "num": 8}], "food": {"status": 0, "start": "1", "end": "2"}, "special_user": 1,
        "evaluate": {"prop_num": "2", "recharge_param": ["3", 4]}, "charmLev": [0, 10], "act_show_props": "12",
        "unlock_info": {"totalUnlock": false, "unlockList": [{"id": 2, "state": 0, "desc": "三局"}]},
        "carnivalSeason": {"switch": true, "title": "狂欢", "coinName": "糖果"}, "carnival": {"state": 1},
        "passCheckConfig": {"switch": true, "level": 7, "oneClickFinish": 3, "upgradeLevel": 11, "kExperienceAdd": 12,
            "integral": 13, "upgradeCost": 14, "maxLv": 15, "coin": 16, "isBuy": 1, "suitRewardText": "a",
            "suitRewardProp": [1], "rareRewardText": "b", "rareRewardProp": [2], "purchaseLevelOpen": 1, "beginTime": 17,
            "endTime": 18, "isTrial": 1, "leftRewardPropId": 19, "stage": 20, "buyKingSwitch": 1, "rewardShowType": 2},
        "luckLottery": {"status": 1, "popupStatus": 0},
        "gong": {"id": 3, "surplusTime": 90}, "blackHoleRank": {"id": 60001}, "propPriceConfig": [{"id": 45011, "type": 1, "val": 20}],
        "new_bag_status": 1, "familyId": "f1", "familyLastSeason": true, "age": 18, "killFightSkin": 2003,
        "location": {"province": "广东", "city": "深圳"}, "picFrameId": 41002, "freeModifyName": true,
        "freeModifySex": true, "modifySexCostDia": 50, "charm_value": 66, "dress_val": 99,
        "redEnvelopes": {"massDressUpLv": 9}})";
    game.app.script("userInfo", {.body = {{"code", 0}, {"data", Json::parse(record)}}});
    game.app.script("txz_levelreward_list", {.body = {{"code", 5}}});  // the real reply would change the pass level
    // The backpack's tickets must end up in the packet. Gold listed here would be taken as the
    // coins, as setPacket does, and hide whether the 0 of the record was applied.
    const Json knapsack = Json::list({{{"id", int(TM::ID_TICKET)}, {"num", 8}}});
    // Without gold and diamonds.
    game.app.script("backpack", {.body = {{"code", 0}, {"data", {{"knapsack", knapsack}}}}});
    // A leftover that the record must replace with 66.
    PD::user.charmVal = 77;
    // The listener has to be in place before the login. The record has mail_tips 0, and the event
    // is still expected.
    bool mail = false;
    Events::listen(MainScene::root(), TM::UPDATE_MAIL_RED_POINT, [&](const Event&) { mail = true; });
    ASSERT_TRUE(game.reach("hall"));

    const User& user = PD::user;
    // Zero is a valid amount and must not be taken for a missing field. The diamonds come as text,
    // and 123456 is shortened to 12.3万.
    EXPECT_EQ(user.coin, 0);
    EXPECT_EQ(user.diamond_str, "12.3万");
    EXPECT_EQ(user.nick, "小白");
    EXPECT_EQ(user.sex, 2);
    EXPECT_EQ(user.age, 18);
    EXPECT_EQ(user.province + user.city, "广东深圳");
    EXPECT_EQ(user.picFrameId, 41002);
    // The record has both fightSkin 1 and killFightSkin 2003; the latter wins.
    EXPECT_EQ(user.fightSkin, 2003);
    EXPECT_EQ(user.dressLv, 3);
    EXPECT_EQ(user.dressVal, 99);
    EXPECT_EQ(user.charmVal, 66);
    EXPECT_TRUE(user.modifyNickData.isFree && user.modifySexData.isFree);
    EXPECT_EQ(user.modifyNickData.costDiamond, 100);
    EXPECT_EQ(user.modifySexData.costDiamond, 50);
    EXPECT_EQ(ChatHistory::massDressUpLv, 9);
    EXPECT_EQ(user.pendantID, 35001);
    EXPECT_EQ(user.killEffectType, 1);
    EXPECT_FALSE(user.unReceiveInvited);
    // The two switches of match_shield are separate, and no_friend arrives as the text "1", which
    // must count as true.
    EXPECT_TRUE(user.unReceiveUnFriendInvited);
    EXPECT_TRUE(user.oldPlayer && user.isVip && mail && user.familyLastSeason);
    EXPECT_EQ(user.gongData.id, 3);
    EXPECT_EQ(user.headUrl, "");
    EXPECT_EQ(PD::packet.ticket, 8);
    EXPECT_EQ(PD::matchStage, 9);
    EXPECT_EQ(PD::actShow_props, "12");
    EXPECT_TRUE(PM.specialAdvSkip);
    EXPECT_EQ(PD::getHonorInfoById().name, "青铜Ⅲ");
    EXPECT_EQ(PD::checkHavePopWithActive(5), 77);
    EXPECT_EQ(PD::pigOpenState.status, PD::PigOpenState::running);
    EXPECT_EQ(PD::evaluateData.prop_num, 2);
    EXPECT_THAT(PD::evaluateData.recharge_param, ElementsAre(3, 4));
    // The record lists function 2, GameTeam, with state 0. Below, for the second account without
    // such a list, the same function is End.
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::GameTeam), PD::funcLockStateEnums::Locked);
    EXPECT_EQ(PD::actCoinName, "糖果");
    EXPECT_EQ(PD::carnival.state, Carnival::running);
    const PassCheckConfig& pass = PD::passCheckConfig;
    // The fields have different number types, so they are converted to double to fit one vector.
    // The values in the record differ from each other, so two fields that were mixed up would
    // fail.
    EXPECT_THAT((std::vector{double(pass.level), double(pass.oneClickFinish), double(pass.upgradeLevel),
                             double(pass.kExperienceAdd), pass.integral, pass.upgradeCost, double(pass.maxLv),
                             pass.coin, double(pass.beginTime), double(pass.endTime), double(pass.leftRewardPropId),
                             double(pass.stage), double(pass.rewardShowType)}),
                ElementsAre(7, 3, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 2));
    EXPECT_EQ(pass.suitRewardText + pass.suitRewardProp.dump() + pass.rareRewardText + pass.rareRewardProp.dump(),
              "a[1]b[2]");
    EXPECT_TRUE(pass.isBuy && pass.purchaseLevelOpen && pass.isTrial && pass.buyKingSwitch);
    EXPECT_EQ(PD::luckLotteryConfig.status, 1);
    EXPECT_EQ(PD::getDevourRankId(), 60001);
    EXPECT_EQ(PD::getPropPriceConfig(TM::ID_CHATLABA)->val, 20);
    EXPECT_TRUE(PD::newBagStatusOpen && PD::ownFamily());
    EXPECT_EQ(PD::getSkinIsLimit(1), PD::skinType::permanent);
    // `showVipEntrance` is set before the phone gets the VIP time.
    EXPECT_TRUE(game.app.takeSent("changeVipState*\"vipTime\":600,\"showVipEntrance\":4"));

    // Another account, with hardly any data.
    PD::gameTryOutSkinId = 8;
    // Together with the try-out skin this is state of a running session rather than of the record.
    // Both must be zero after the second login, as the last check demands.
    PD::enterSurverGuideState = 1;  // would lead into a survival match
    game.app.script("userInfo", {.body = {{"code", 0}, {"data", {{"gold", 5}}}}});
    MainScene::gotoScene(MainScene::login);
    ASSERT_TRUE(game.reach("hall"));
    EXPECT_EQ(user.coin, 5);
    EXPECT_EQ(user.diamond, 0);
    // Compared with a fresh User, so the test follows the default name if it changes.
    EXPECT_EQ(user.nick, User().nick);
    // The first login made each of these true or nonzero, so a false here shows a reset and not a
    // value that was never set.
    EXPECT_FALSE(user.isVip || user.charmVal || PD::ownFamily() || PD::newBagStatusOpen);
    // 1 and the 5 of prop_num below are the defaults; the first account had 7 and 2.
    EXPECT_EQ(PD::passCheckConfig.level, 1);
    EXPECT_EQ(PD::evaluateData.prop_num, 5);
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::GameTeam), PD::funcLockStateEnums::End);
    // The first account's levelConfig held just 30101. Finding 30402 shows that its table is gone
    // and a default one is back.
    EXPECT_EQ(PD::getHonorInfoById(30402).name, "青铜");
    EXPECT_FALSE(PD::gameTryOutSkinId || PD::enterSurverGuideState);
}

// --- Counters by day and by account

TEST_F(Player, CountsWatchedAdsByDayAndAccount) {
    setClock("2026-03-05 23:00:00");
    PD::loadWatchAdTimes();
    for (int i = 0; i < 3; ++i) PD::addWatchAdTime();
    EXPECT_EQ(PD::todayWatchAd.times, 3);
    // Midnight passes without another load. The next ad has to notice the new day by itself and
    // start at 1, not go on to 4.
    setClock("2026-03-06 00:10:00");
    PD::addWatchAdTime();
    EXPECT_EQ(PD::todayWatchAd.times, 1);
    PD::addWatchAdTime();
    PD::setAccid("8");
    // Account 8 starts at zero on the same day. Going back to account 7 must bring its 2 back, so
    // the count is stored under the account id.
    PD::loadWatchAdTimes();
    EXPECT_EQ(PD::todayWatchAd.times, 0);
    PD::setAccid("7");
    PD::loadWatchAdTimes();
    EXPECT_EQ(PD::todayWatchAd.times, 2);
    setClock("2026-04-06 09:00:00");  // only the day of the month is compared
    PD::loadWatchAdTimes();
    EXPECT_EQ(PD::todayWatchAd.times, 2);
}

TEST_F(Player, CountsPostersByDay) {
    // Activity 3 is switched off and drops out, leaving three. Activities 1 and 2 share type 16,
    // and the lookup by type finds the first. Posters are kept by type too: type 16 gets one, with
    // its props and names split at the commas, and activity 4 with popup_num 0 gets none.
    const Json list = Json::parse(R"([
        {"activity_id": 1, "actType": 16, "switch": 1, "popup_num": "1", "popup_prop": "45001,45002", "popup_prop_name": "卡,券"},
        {"activity_id": 2, "actType": 16, "switch": 1, "popup_num": 9},
        {"activity_id": 3, "actType": 17, "switch": 0, "popup_num": 2},
        {"activity_id": 4, "actType": 1, "switch": 1, "popup_num": "0", "coinName": "糖"}])");
    setClock("2026-03-05 12:00:00");
    PD::setActivityData2(list);
    EXPECT_EQ(PD::activityData2.size(), 3u);
    EXPECT_EQ(PD::getActivityByTypeData2(16)->activity_id, 1);
    EXPECT_EQ(PD::actCoinName, "糖");
    ASSERT_EQ(PD::actShow_propList.size(), 1u);
    EXPECT_THAT(PD::actShow_propList[16].props, ElementsAre(45001, 45002));
    EXPECT_THAT(PD::actShow_propList[16].propsName, ElementsAre("卡", "券"));
    PD::setPopupTimesByType(16, 1);
    PD::setPopupTimesByType(16, 1);
    // The server sends the list again during the day; the two posters already shown must stay
    // counted.
    PD::setActivityData2(list);
    EXPECT_EQ(PD::actShow_propList[16].popupCur, 2);
    setClock("2026-03-06 12:00:00");
    // An empty list doesn't start the new day: the count stays at 2 until a real list arrives and
    // resets it to 0.
    PD::setActivityData2({});
    EXPECT_EQ(PD::actShow_propList[16].popupCur, 2);
    PD::setActivityData2(list);
    EXPECT_EQ(PD::actShow_propList[16].popupCur, 0);
    // Takes the id of an activity, while the poster is found under its type 16. Ending activity 1
    // removes the poster and switches the activity off, but its data can still be looked up.
    PD::setActivityData2End(1);
    EXPECT_TRUE(PD::actShow_propList.empty());
    EXPECT_FALSE(PD::getActivityData2(1)->onoff);
}

TEST_F(Player, ShowsPopUpsOnceOnTheDayOfTheLogin) {
    // Stands for a fresh start of the game. The clock is set first, since loadAutoPopPanel ties
    // the pop-ups to the day on which it runs.
    auto logIn = [this](const char* time) {
        setClock(time);
        PD::init();
        PD::setAccid("7");
        PD::loadAutoPopPanel();
    };
    logIn("2026-03-05 23:50:00");
    // Midnight passes without a new login, so what follows still belongs to the 5th.
    setClock("2026-03-06 00:10:00");
    PD::addAutoPopPanel("special_gift_bag");
    EXPECT_TRUE(PD::checkAutoPopPanel("special_gift_bag"));
    PD::removeAutoPopPanel("special_gift_bag");
    // Removing a pop-up marks it as shown, so adding it again has no effect for this login.
    PD::addAutoPopPanel("special_gift_bag");
    EXPECT_FALSE(PD::checkAutoPopPanel("special_gift_bag"));
    // Another login on the 5th still refuses the pop-up. It was removed at 00:10 on the 6th, so
    // filing it under the clock's day instead of the login's would let it through here.
    logIn("2026-03-05 23:59:00");
    PD::addAutoPopPanel("special_gift_bag");
    EXPECT_FALSE(PD::checkAutoPopPanel("special_gift_bag"));
    // The first login on the 6th may show it again, although the removal happened on that date.
    logIn("2026-03-06 00:20:00");
    PD::addAutoPopPanel("special_gift_bag");
    EXPECT_TRUE(PD::checkAutoPopPanel("special_gift_bag"));
    PD::recordNeedShowPop("Day7Happy", true);
    EXPECT_TRUE(PD::needShowPop("Day7Happy"));
    PD::setAccid("8");
    // The mark set for account 7 must not reach account 8.
    EXPECT_FALSE(PD::needShowPop("Day7Happy"));
}

TEST_F(Player, StoresSettingsAsTexts) {
    // Numbers go in, texts come out; a default given for a missing key is turned into text as
    // well.
    AM::saveLocalData("player_test", 3);
    EXPECT_EQ(AM::getLocalData("player_test"), "3");
    EXPECT_EQ(AM::getLocalData("player_test_missing", 5), "5");
}

TEST_F(Player, RecognisesTodaysStamp) {
    // The result is a pair: whether the stamp is of today, and the stamp of today itself. Feeding
    // that second part back must give true, so a caller can store it and compare it later.
    const auto [isToday, today] = AM::isSameDay("0_0_0");
    EXPECT_FALSE(isToday);
    EXPECT_TRUE(AM::isSameDay(today).first);
}

// --- Locks of features

TEST_F(Player, FeatureLocksOnlyMoveForward) {
    using Func = PD::funcEnums;
    using State = PD::funcLockStateEnums;
    listen({TM::UPDATE_FUNC_LOCK_STATE});
    // An empty reply locks nothing. The check after it therefore has no ids to ask about and must
    // send no request.
    PD::initLockData({});
    EXPECT_THAT(PD::getAllFuncUnlockIds(), IsEmpty());
    AM::checkFuncLockState(true);
    EXPECT_EQ(countSent("guide_unlock_status"), 0);
    // Function 2 is listed twice. It must appear once among the ids, and the first entry counts:
    // its tip 三局 stays, and state 4 of the second is not taken, or the step to Guide further down
    // could not happen.
    PD::initLockData(Json::parse(
        R"({"totalUnlock": false, "unlockList": [{"id": 2, "state": 0, "desc": "三局"}, {"id": 7, "state": 2}, {"id": 2, "state": 4}]})"));
    EXPECT_THAT(takeEvents(), IsEmpty());
    EXPECT_THAT(PD::getAllFuncUnlockIds(), ElementsAre(2, 7));
    EXPECT_EQ(PD::getFuncLockTip(2), "三局");
    // A function the server doesn't list counts as fully unlocked and has an empty tip.
    EXPECT_EQ(PD::getFuncState(Func::GameEndless), State::End);
    EXPECT_EQ(PD::getFuncLockTip(99), "");

    PD::setFuncState(Func::ActPassport, State::End);
    // The state is End already, so the tip changes but no second event follows. The first call
    // took it there from state 2, with one event and one report of status 4.
    PD::setFuncState(Func::ActPassport, State::End, {.tip = "换了"});
    EXPECT_THAT(takeEvents(), ElementsAre("UPDATE_FUNC_LOCK_STATE=7"));
    EXPECT_EQ(PD::getFuncLockTip(7), "换了");
    EXPECT_TRUE(app.takeSent("guide_set_status*\"moduleId\":7,\"status\":4"));

    // The game doesn't report the unlocks that come from the server.
    app.script(
        "guide_unlock_status",
        {.body = Json::parse(R"({"code": 0, "data": {"unlockList": [{"id": 2, "state": 1, "desc": "去看看"}]}})")});
    listen({TM::UDPATE_POPS});
    // The request names just function 2, as 7 has reached End. The reply raises it from state 0 to
    // 1, which is Guide, and dispatches the pop-up event after the lock event.
    AM::checkFuncLockState(true);
    EXPECT_TRUE(app.takeSent("guide_unlock_status*\"moduleIds\":\"2\""));
    driver.wait(0.5);
    EXPECT_THAT(takeEvents(), ElementsAre("UPDATE_FUNC_LOCK_STATE=2", TM::UDPATE_POPS));
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::Guide);
    EXPECT_EQ(countSent("guide_set_status"), 0);
}

// --- Tiers, VIP, skins

TEST_F(Player, UnknownTiersAndLevelsUseExistingPictures) {
    // The id comes as text but is looked up as a number, and icon 103 becomes dw_103.png. An
    // unknown id must still name an existing picture, dw_101.png.
    PD::setHonor(Json::parse(R"([{"id": "30301", "name": "黄金Ⅲ", "icon": 103, "star": 5}])"));
    EXPECT_EQ(PD::getHonorInfoById(30301).icon_name, "dw_103.png");
    EXPECT_EQ(PD::getHonorInfoById(0).icon_name, "dw_101.png");
    EXPECT_EQ(PD::getRankId(), 30101);
    // Id 0 leads to the reward of 30101, the tier the player has here. 30301 is a real tier
    // without a reward and gets an empty result, not that of another tier.
    PD::setHonorReward(Json::parse(R"([{"rankId": 30101, "gold": 5}])"));
    EXPECT_EQ(PD::getHonorRewardInfoById(0)["gold"].integer(), 5);
    EXPECT_EQ(PD::getHonorRewardInfoById(30301).size(), 0u);

    Text* label = root->add<Text>();
    // The colour depends on the tier names contained in the text. The second one joins two of
    // them, which pins down the one that decides.
    const std::pair<const char*, Color> names[] = {
        {"王者", {247, 216, 7}}, {"钻石白银", {124, 124, 124}}, {"新手", {203, 162, 137}}};
    for (auto [name, color] : names) {
        PD::setColorDWName(label, name);
        EXPECT_EQ(label->style().color, color) << name;
    }

    // The login loads them otherwise.
    for (const char* sheet : {"common/dressIcon", "common/vipIcon"}) Pictures::loadSheet(sheet);
    // The levels lie on both sides of a limit: 14 still gives picture 1 and 15 gives 2, while 249
    // gives 5 and 250 gives 6. Nothing goes beyond 6.
    const std::pair<int, int> icons[] = {{14, 1}, {15, 2}, {99, 3}, {249, 5}, {250, 6}, {9999, 6}};
    for (auto [level, icon] : icons) EXPECT_EQ(PD::getFashionIcon(level), icon) << level;
    // Level 50 passes all eight of these limits, so without a cap the result would exceed 6.
    PD::setFashionData({}, {}, std::vector{1, 2, 3, 4, 5, 6, 7, 8});
    EXPECT_EQ(PD::getFashionIcon(50), 6);  // there are six pictures

    Image* medal = root->add<Image>();
    PD::setVIPIcon(medal, 12);
    // Levels are limited to the pictures 1 to 10, so this huge one gets lev10 and 0 below gets
    // lev1. Setting the icon twice must reuse its child, hence the count of 1.
    PD::setVIPIcon(medal, 2'000'000'000);
    EXPECT_EQ(medal->picture(), "vipicon_lev10.png");
    EXPECT_EQ(medal->children().size(), 1u);
    PD::setVIPIcon(medal, 0);
    EXPECT_EQ(medal->picture(), "vipicon_lev1.png");
}

TEST_F(Player, VipPrivilegesDependOnTheLevel) {
    EXPECT_EQ(PD::getVIPScoreAdd(1), 0);
    // Privilege values are ten-thousandths: 500 gives 0.05 and 100 gives 0.01. A type missing from
    // the level's list, such as survivalScore, adds 0.
    PD::VIPConfigInfo = Json::parse(R"({"lv": 2, "redPackageNum": 1, "config": [
        {"lv": 1, "privilege": [{"type": 1, "value": 100}]},
        {"lv": 2, "privilege": [{"type": 1, "value": 500}, {"type": 4, "value": {"diamonds": 9, "num": 3, "minSplitNum": 2}}]}]})");
    EXPECT_DOUBLE_EQ(PD::getVIPScoreAdd(PD::VipPrivilege::endlessLength), 0.05);
    EXPECT_EQ(PD::getVIPScoreAdd(PD::VipPrivilege::survivalScore), 0);
    // Raises the used packets from 1 to 2, so one of the three that level 2 offers is left.
    PD::setVIPRedPacketConfig(2);
    const PD::FreeRedPackets free = PD::getVIPRedPacketConfig();
    EXPECT_EQ(free.num - free.redPackageNum, 1);
    EXPECT_EQ(free.diamonds, 9);
    // The privileges follow the level at the time of the call. Level 1 has no entry of type 4, so
    // its number of packets is 0 and nothing of level 2 may remain.
    PD::VIPConfigInfo.set("lv", 1);
    EXPECT_DOUBLE_EQ(PD::getVIPScoreAdd(PD::VipPrivilege::endlessLength), 0.01);
    EXPECT_EQ(PD::getVIPRedPacketConfig().num, 0);
}

TEST_F(Player, SkinsAreOwnedPermanentlyOrForATime) {
    using Kind = PD::skinType;
    // An expirationTime of 0 means for good, 3600 means for a limited time. A showId counts as
    // owned too, so 23 is permanent through entry 20, while its neighbour 24 doesn't exist. Skin 1
    // is owned without being listed.
    PD::addSkinList(
        Json::parse(
            R"([{"id": 20, "expirationTime": 0, "showId": 23}, {"id": 30, "expirationTime": 3600, "showId": 33}])"),
        "");
    const std::pair<int, int> kinds[] = {{1, Kind::permanent},  {20, Kind::permanent}, {23, Kind::permanent},
                                         {24, Kind::not_exist}, {30, Kind::limit},     {31, Kind::not_exist}};
    for (auto [skin, kind] : kinds) EXPECT_EQ(PD::getSkinIsLimit(skin), kind) << skin;
    // Data about another skin doesn't change this one's end. A permanent skin has no end.
    const int64_t end = PD::skinDatas[30].overTimestamp;
    driver.wait(100);
    // The hundred seconds before it matter: if the stored ends were worked out again from the
    // remaining time, that of skin 30 would move by 100.
    PD::setSkinDatas(40, {{"expirationTime", 60}});
    EXPECT_EQ(PD::skinDatas[30].overTimestamp, end);
    // Data without an expirationTime makes the limited skin permanent.
    PD::setSkinDatas(30, Json::object());
    EXPECT_EQ(PD::getSkinIsLimit(30), Kind::permanent);
    app.script("fight_list", {.action = ServerScript::Action::fail});
    PD::requestSkinDatas();
    driver.wait(1);
    // The failed request must not clear the list. The three entries are 20, 30 and 40; the showIds
    // have none of their own.
    EXPECT_EQ(PD::skinDatas.size(), 3u);
}

// --- Sharing, treasure, the family's season

TEST_F(Player, ShareButtonSendsTheModesPicture) {
    auto box = root->add<Node>();
    // Box and button get sizes and places so that the tap further down can hit the button.
    box->setSize({200, 100});
    box->setPosition({600, 300});
    auto button = box->add<Node>();
    button->setName("Button_share");
    button->setSize({200, 100});
    button->setPosition({100, 50});
    // The modes come with numbers or texts. Type 1 has status "0" and hides the box; type 22 has
    // status 1 and shows it.
    PD::mode_share = Json::parse(R"([{"type": 22, "status": 1, "background": "b.png"}, {"type": "1", "status": "0"}])");
    const PD::ShareButton endless{.inviteBtn = box, .gameType = 1, .codes = Share::WJFINISH, .actentryid = "5"};
    PD::showShareByType(endless);
    EXPECT_FALSE(box->visible());
    // A copy that differs in mode and added data but shares the box, which the first call has
    // hidden. It must become visible again, and the request must carry the background of type 22
    // together with snakeLength.
    PD::ShareButton melee = endless;
    melee.gameType = 22;
    melee.addData = {{"snakeLength", 777}};
    PD::showShareByType(melee);
    EXPECT_TRUE(box->visible());
    tap("Button_share");
    EXPECT_TRUE(
        app.takeSent("share*\"f\":\"1002\"*\"nickName\":\"小熊貓\"*\"bgImageUrl\":\"b.png\"*\"snakeLength\":777"));
}

// Some servers send lists as objects.
TEST_F(Player, ListOfMoreGamesCanBeAnObject) {
    // The key "a" is dropped and its value becomes element 0 of a list, with show_type turned from
    // text into the number 2.
    PD::setMoreGameData(Json::parse(R"({"show_status": "1", "games": {"a": {"show_type": "2", "name": "b"}}})"));
    EXPECT_EQ(PD::moreGameData["games"][0]["show_type"], Json(2));
}

TEST_F(Player, LoadsTheDetailsOfATreasureHuntOnce) {
    listen({TM::UPDATE_XUNBAO_TIMES_STATE});
    const Json hunt = Json::parse(R"([{"activity_id": 9, "treasureSurplus": "0", "reward": 1}])");
    // An empty list asks for nothing. Of the two calls with the hunt, the first loads its details
    // and the second must not do so again, while the events still number two.
    PD::setTreasureBaseData(Json::list());
    PD::setTreasureBaseData(hunt);
    PD::setTreasureBaseData(hunt);
    EXPECT_EQ(countSent("treasure_index*\"actId\":9"), 1);
    EXPECT_EQ(takeEvents().size(), 2u);
}

TEST_F(Player, LoadsTheFamilySeasonOnce) {
    // Scripted before the family is set, since setting it is what leads to the request.
    app.script("familySession", {.body = Json::parse(R"({"code": 0, "data": {"switch": true, "endTime": 99}})")});
    PD::setOwnFamilyId("a");
    driver.wait(60);
    // Switches the family within the same session. The waits add up to 190 seconds, and one
    // request in all may be sent for both ids.
    PD::setOwnFamilyId("b");
    driver.wait(130);
    EXPECT_EQ(countSent("familySession"), 1);
    EXPECT_TRUE(PD::user.seasonSwitch);
    EXPECT_EQ(PD::user.season_endTime, 99);
    // Without a family there is nothing to load, however long the game runs; countSent has already
    // used up the earlier request, so 0 is expected.
    PD::setOwnFamilyId("");
    driver.wait(200);
    EXPECT_EQ(countSent("familySession"), 0);
}
}  // namespace
