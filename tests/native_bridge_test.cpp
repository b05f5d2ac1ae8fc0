// Tests the queries and notices that the native layer sends to the game, and countdowns that end while the player
// plays.

#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/features/phone/NativeBridge.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/requests/MainAssistCountdowns.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/State.h"
#include "tests/logged_in.h"

using testing::HasSubstr;

namespace {
using Key = TM::NativeEventKey;

// The start of the line under which a command to the native layer is recorded, such as "native
// 12024"; a value may follow after a space.
std::string nativeCall(int command) { return "native " + std::to_string(command); }

// Plays the part of the native layer towards a logged-in game. Each notice goes in through the
// same functions that the native layer calls, and then half a second passes, so that panels have
// opened and messages have been sent before the test looks at them.
class NativeBridge : public LoggedIn {
protected:
    void event(int key, const std::string& value = "") {
        onNativeEvent(key, value);
        driver.wait(0.5);
    }
};

TEST_F(NativeBridge, AnswersQueries) {
    PD::user.vipEndTime = PD::deadlineIn(77);
    // Level 3 has a ratio, given as text. Level 4 has a row without one, to tell a missing field
    // from a missing row.
    GD::vipRebirth.fill(Json::parse(R"({"3":{"ratio":"80"},"4":{}})"));
    struct Case {
        Json level;
        int ratio;
    };
    // The level may be a number or text. Without a ratio, without a row or without a level, the
    // answer is 100.
    for (const Case& c : {Case{3, 80}, {"3", 80}, {4, 100}, {9, 100}, {Json(), 100}}) {
        PD::VIPConfigInfo = Json{{"lv", c.level}};
        EXPECT_EQ(onNativeQueryInt(Key::vipRatio, ""), c.ratio) << c.level.dump();
    }
    EXPECT_EQ(onNativeQueryInt(Key::checkVipState, ""), 77);
    // Unknown queries get a neutral answer: 0, or "0" where text is expected.
    EXPECT_EQ(onNativeQueryInt(999, "x"), 0);
    EXPECT_EQ(onNativeQueryText(999, "x"), "0");
    EXPECT_EQ(onNativeQueryText(Key::getTimeMill, ""), std::to_string(Clock::seconds()));
    // Text longer than `byteCount` is cut and gets dots: 3 turns "abcdef" into "abc...". If the
    // count is negative or missing, 12 characters are kept. Broken JSON gives an empty text.
    for (auto [query, answer] : {std::pair{R"({"str":"","byteCount":3})", ""},
                                 {R"({"str":"abcdefghijklmnop","byteCount":-1})", "abcdefghijkl..."},
                                 {R"({"str":"abcdefghijklmnop"})", "abcdefghijkl..."},
                                 {R"({"str":"abcdef","byteCount":3})", "abc..."},
                                 {"{", ""}})
        EXPECT_EQ(onNativeQueryText(Key::fmtByteStr, query), answer) << query;
}

TEST_F(NativeBridge, ForwardsTheArenasRequests) {
    // With nobody in the list there is no contest to show, so DbpRank below is answered at once
    // with DbpRankFinish.
    PD::userList = Json::list();  // left over from the previous match
    struct Case {
        int key;
        const char* value;
        std::string sent;
    };
    for (const Case& c : {
             Case{Key::voiceOpt, R"({"optType":1,"token":"t","channelId":"c","uid":5})",
                  "phone joinVoiceCall*\"uid\":5"},
             {Key::voiceOpt, R"({"optType":2})", "phone leaveVoiceCall"},
             {Key::voiceOpt, R"({"optType":3})", nativeCall(NativeCommand::voiceEventToNative) + " {\"type\":1}"},
             {Key::voiceOpt, R"({"optType":4})", "phone setClientRole {\"client\":2}"},
             {Key::voiceOpt, R"({"optType":5,"mute":true})", "phone muteRoomAudio {\"mute\":true}"},
             {Key::uploadDot, R"({"actentryid":"1200001","entrytype":"page","ptype":"click"})", "dot 1200001 click"},
             {Key::postErrorLog, "broken", "link errorlog*broken"},
             {Key::startLuping, "", nativeCall(NativeCommand::startLupingCallback)},
             {Key::stopLuping, "", "phone stopRecordScreen"},
             {Key::upload_cpu_memory_info, "m", "link errorlog*m ->> memory:"},
             {Key::DbpRank, "", nativeCall(NativeCommand::DbpRankFinish)},
         }) {
        // DbpRank belongs to a match, and the other requests are tried in the hall. The messages
        // caused by the change of scene are dropped before the event is sent.
        MainScene::gotoScene(c.key == Key::DbpRank ? MainScene::fight : MainScene::hall);
        app.sent();
        event(c.key, c.value);
        EXPECT_TRUE(app.takeSent(c.sent)) << c.sent;
    }
    for (const bool isOn : {true, false}) {  // the player can switch vibration off
        PM.isPlayVibrate = isOn;
        event(Key::showVibrate);
        event(Key::VibratorOneShot, "0.5");
        EXPECT_EQ(app.takeSent("phone showVibrator"), isOn);
        EXPECT_EQ(app.takeSent(R"(phone VibratorOneShot {"strength":0.5})"), isOn);
    }
    // Broken or unknown voice requests must not reach the phone. The check after the loop covers
    // them together, since the calls of the cases before were already taken or dropped.
    for (const char* garbage : {"", "{", "[]", "{\"optType\":9}"}) event(Key::voiceOpt, garbage);
    EXPECT_FALSE(app.takeSent("phone "));
    event(4242);  // an unknown event
    // Shows that the bridge still works after the unknown event.
    event(Key::showTip, "你好");
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("你好"));
}

TEST_F(NativeBridge, ReportsKillsOnlyDuringAMatch) {
    // The same notice is sent in the hall and in a match; only in the match may it go on to the
    // server, with `difficulty` renamed to `gear`.
    for (const auto state : {MainScene::hall, MainScene::fight}) {
        MainScene::gotoScene(state);
        app.sent();
        event(Key::dldKillLog, R"({"difficulty":2,"roomId":"r7","aiId":4})");
        EXPECT_EQ(app.takeSent(R"(big_fight_aiKillLog*"gear":2,"roomId":"r7","aiId":4)"), state == MainScene::fight);
    }
    event(Key::gotoHall);
    EXPECT_EQ(app.state(), "hall");
}

TEST_F(NativeBridge, SkipsTheDressContestAfterAReconnect) {
    // After a reconnect the arena gets its answer immediately and no panel opens. Otherwise the
    // contest is shown, and the arena must not be told yet that it is finished.
    for (const bool isReconnect : {true, false}) {
        MainScene::gotoScene(MainScene::fight);
        PM.fightMode = fightMode_team;
        PD::user.reConnect = isReconnect;
        // Someone has to be in the list, because an empty one would end the contest at once in
        // both rounds.
        PD::userList = Json::list({{{"nickname", "小鹿慢跑"}}});
        app.sent();
        event(Key::DbpRank);
        EXPECT_EQ(driver.shown("dbpRank"), !isReconnect);
        EXPECT_EQ(app.takeSent(nativeCall(NativeCommand::DbpRankFinish)),
                  isReconnect);  // the arena continues at once
    }
}

TEST_F(NativeBridge, LeavingABlackHoleMatchAlsoLeavesTheTeam) {
    // The team belongs to someone else, so the check below can tell that the message names the
    // player who leaves and not the owner.
    PD::setTeamInfo("friend", 7);
    MainScene::gotoScene(MainScene::fight);
    app.sent();
    event(Key::devour_exitRoot, R"({"isTimeOver":0})");
    EXPECT_EQ(app.state(), "hall");
    EXPECT_TRUE(app.takeSent("game " + std::to_string(Messages::LeaveTeam) + " {\"gameModel\":\"devour\",\"accid\":\"" +
                             PD::user.accid + "\"}"));
}

TEST_F(NativeBridge, EndsTheGuideOnlyIfThePlayerSkipsIt) {
    // Both buttons answer the question that devour_skip brings up. Going on leaves the match as it
    // is, and only skipping opens GuidePanel_HD.
    for (const char* choice : {"Button_goon", "Button_jumpOver"}) {
        MainScene::gotoScene(MainScene::fight);
        event(Key::devour_skip);
        EXPECT_TRUE(driver.tap(choice)) << driver.why();
        EXPECT_EQ(driver.shown("GuidePanel_HD"), choice == std::string("Button_jumpOver"));
    }
}

TEST_F(NativeBridge, IgnoresUnknownBinaryMessages) {
    // The overlay stands for a request that is still waiting. A message that cannot be read is no
    // answer to it, so the overlay has to stay.
    LoadMg::showLoad();
    onNativeNetBuffer(424242, "\x08\x01");  // the schema has no such message
    EXPECT_TRUE(hasLoadingOverlay());
    LoadMg::removeLoad();
}

// --- Countdowns

using MainAssistCountdowns = LoggedIn;

TEST_F(MainAssistCountdowns, RemovesEachGiftWhenItExpires) {
    int changes = 0;
    Events::listen(MainScene::root(), TM::UPDATE_BAG_GIFT_LIST, [&](const Event&) { ++changes; });
    // Lists the seconds left for each remaining gift; -1 marks a gift without an end.
    auto secondsLeft = [] {
        std::string text;
        for (const Json& gift : PD::bagGiftData)
            text += std::to_string(PD::secondsUntil(gift["endTime"].integer())) + " ";
        return text;
    };
    // Replaces the gifts and restarts their check, as happens when new data arrives.
    auto setGifts = [](std::vector<int> times) {
        PD::bagGiftData.clear();
        for (int time : times) PD::bagGiftData.push_back(Json{{"endTime", PD::deadlineIn(time)}});
        MainAssist::checkBagGiftLeftTime();
    };
    // After one second the gifts with 0 and 1 are gone, the one with 2 has 1 second left, and -1
    // stays. One more second removes the third gift. The two that go together cause one event, so
    // there are 2 changes for 3 gifts.
    setGifts({2, 0, 1, -1});
    driver.wait(1.05);
    EXPECT_EQ(secondsLeft(), "1 -1 ");
    driver.wait(3);
    EXPECT_EQ(secondsLeft(), "-1 ");
    EXPECT_EQ(changes, 2);
    setGifts({0, 0});  // no countdown is running, so no gift is removed
    driver.wait(2);
    EXPECT_EQ(secondsLeft(), "0 0 ");
}

TEST_F(MainAssistCountdowns, EndsVipTimeAfterItsLastSecond) {
    std::vector<bool> eventsWithValue;
    Events::listen(MainScene::root(), TM::UPDATE_VIP_GET_AWARD,
                   [&](const Event& event) { eventsWithValue.push_back(event.hasValue()); });
    PD::setVipTime(3);
    // Checked just before the second second is over: a countdown that ends too early would already
    // have cleared the state.
    driver.wait(1.9);
    EXPECT_TRUE(PD::user.isVip);
    driver.wait(2.2);
    EXPECT_FALSE(PD::user.isVip);
    // The end is announced by exactly one event, and it carries no value.
    EXPECT_EQ(eventsWithValue, std::vector<bool>{false});
    PD::setVipTime(5);
    // The permanent time must also stop the countdown of 5 seconds started just before; otherwise
    // VIP would end during the wait, with a second event.
    PD::setVipTime(-1);  // permanent
    driver.wait(8);
    EXPECT_TRUE(PD::user.isVip);
    EXPECT_EQ(eventsWithValue.size(), 1u);
}

TEST_F(MainAssistCountdowns, ReplacesAnExpiredAvatarAndFrame) {
    // The server time is in milliseconds, but the end times of the avatar and the frame are in
    // seconds.
    const int64_t now = PD::getServerTime() / 1000;
    PD::setHeadBox(41005, now + 2);
    PD::setHeadUrl("/avatar/5.png", now + 2);
    driver.wait(1);
    EXPECT_EQ(PD::user.picFrameId, 41005);
    driver.wait(3);
    // Both fall back to the defaults of the game, and -1 as the end time keeps the default frame
    // from expiring again.
    EXPECT_EQ(PD::user.picFrameId, PM.defaultPicFrameId);
    EXPECT_THAT(PD::user.headUrl, testing::EndsWith(PM.defaultHeadId));
    EXPECT_EQ(PD::user.headBoxTime, -1);
}
}  // namespace
