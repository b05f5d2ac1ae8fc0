// Tests the hall: its entrances and their locks, the ways into the modes, the data that it loads, the windows that it
// opens by itself, and where it sends a returning player.

#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Treasure.h"
#include "src/features/start/Switches.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/MatchStart.h"
#include "src/player/PopUps.h"
#include "src/player/State.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/Modes.h"
#include "src/screens/hall/PopupService.h"
#include "tests/logged_in.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
constexpr double kGuardSeconds = 0.6;  // a little longer than a tap disables the guarded buttons

// Stands in for a screen that an entrance opens by its name.
class FakeWindow : public BaseGame {
public:
    explicit FakeWindow(Json para) : para(std::move(para)) {}
    const Json para;
};

void addFakeWindow(const char* panel) {
    if (!Panels::has(panel)) Panels::Entry(panel, [](const Json& para) { return make<FakeWindow>(para); });
}

struct FakeWindows {  // created before the hall, which removes the marks of entrances that lead nowhere
    FakeWindows() {
        for (const char* panel :
             {"GroupPanel", "DevourPanel", "TowerPanel", "ScuffleDifficultyPanel", "PigSkipPanel", "SignPanel",
              "LengthRewardPanel", "ConcernWXPanel", "ActCenterPanel", "SkinShop", "PassPortPanel"})
            addFakeWindow(panel);
        // Rows without a panel run an action of their own, so there is no name to register for
        // them.
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows)
                if (row.panel) addFakeWindow(row.panel);
        for (const BarEntrance& row : kBarEntrances)
            if (row.entrance.panel) addFakeWindow(row.entrance.panel);
    }
};

class HallTest : private FakeWindows, public LoggedIn {
protected:
    HallTest() {
        // As long as there is an offer, btn_exclusiveOffer has something to open.
        // SpecialEntrancesRunTheirOwnAction empties it to see the button disappear.
        PD::specialGiftBagData = {{"id", 1}};
        // With trial skin 0, a tap on the endless mode leads directly to the match. Any other id
        // would first open EndlessSkinSYPanel, which waits for a decision. Tests that need the
        // offer script another reply.
        scriptReply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":0}})");
        closeWindows();  // the daily sign-in
        driver.wait(0.1);
    }

    // Looks the hall up on each call, because a change of scene creates a new one. Don't keep the
    // reference across gotoScene, and don't call this while another scene is open: the pointer is
    // dereferenced without a check.
    HallPanel& hall() { return *HallPanel::current(); }
    Node* layer() { return Panels::layer(); }
    // Closes all windows over the hall, and returns their names.
    std::string closeWindows() {
        std::string names;
        // A copy of the list, because remove() takes the window out of the layer's own list while
        // the loop runs. The references also keep the windows alive until the end.
        std::vector<Ref<Node>> windows = layer()->children();
        for (const Ref<Node>& window : windows) {
            // The names are joined with spaces: two open windows give "SignPanel MailPanel", none
            // gives "". A comparison with a single name therefore also checks that no second
            // window was open.
            names += (names.empty() ? "" : " ") + window->name();
            window->remove();
        }
        return names;
    }
    void tap(const std::string& button) { EXPECT_TRUE(driver.tap(button)) << driver.why(); }
    // Returns the names of the windows that the tap has opened, and closes them. The wait outlasts
    // the time for which a tap disables guarded buttons, so a test may tap again immediately
    // afterwards.
    std::string windowsAfterTap(const std::string& button) {
        tap(button);
        driver.wait(kGuardSeconds);
        return closeWindows();
    }
    // Shows the buttons regardless of whether their offers run, so that they can be tapped. The
    // columns have to be arranged again afterwards, because their layout depends on which buttons
    // are visible.
    void showAllEntrances() {
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().bg.setVisible(row.node, true);
        hall().sortBtns();
    }
    Json paraOf(const char* window) {
        auto found = layer()->child<FakeWindow>(window);
        return found ? found->para : Json();
    }
    // Scripts the server's answer to one kind of request. The script stays in force for repeated
    // requests until another one replaces it or clearScripts() removes it. An empty result of
    // play() means that the command was accepted.
    void scriptReply(const std::string& link, const std::string& body) {
        EXPECT_EQ(play("reply " + link + " " + body), "");
    }
};

// Goes through the same tables from which the hall takes its entrances, so a new row is tested
// without a change here. Rows with a lock are tapped twice: locked, when they may only show the
// condition, and then open.
TEST_F(HallTest, EachEntranceOpensItsWindow) {
    showAllEntrances();
    auto check = [&](const Entrance& row, const std::string& button, int lock) {
        // Reading the sent lines also empties the record. The page number that is looked for below
        // can then only come from this entrance.
        app.sent();
        if (lock) {
            // DonotNotify changes the state without the animation or guide that would otherwise
            // follow and cover the next button.
            PD::setFuncState(lock, State::Locked, {.tip = "再玩几局", .notify = PD::funcLockNotifyEnums::DonotNotify});
            EXPECT_EQ(windowsAfterTap(button), "") << button;
            EXPECT_EQ(driver.text("TipPanel"), "再玩几局") << button;
            PD::setFuncState(lock, State::End, {.notify = PD::funcLockNotifyEnums::DonotNotify});
            driver.wait(2);
        }
        const std::string windows = windowsAfterTap(button);
        // A row with its own `open` may do something other than open a window, for example ask the
        // phone for its settings page. Such rows are checked in the next test.
        if (row.panel && !row.open) {
            EXPECT_NE(windows, "") << button;
        }
        if (row.trackedPage) {
            EXPECT_TRUE(app.takeSent(std::to_string(row.trackedPage))) << button;
        }
    };
    for (const auto* rows : {&kEntrances, &kCornerEntrances})
        for (const Entrance& row : *rows) check(row, row.node, row.lock);
    for (const BarEntrance& row : kBarEntrances) check(row.entrance, row.name, row.entrance.lock);
}

TEST_F(HallTest, SpecialEntrancesRunTheirOwnAction) {
    showAllEntrances();
    EXPECT_EQ(windowsAfterTap("btn_sign"), "SignPanel");
    EXPECT_EQ(windowsAfterTap("funcUp/coin"), "ActCenterPanel");
    EXPECT_TRUE(app.takeSent("1200401"));
    tap("btn_set");
    // In the patterns of takeSent, an asterisk stands for any text. This one checks that the
    // settings sent to the phone's page include the kill effect.
    EXPECT_TRUE(app.takeSent("goToSetting*killEffectType"));
    driver.wait(kGuardSeconds);
    closeWindows();
    PD::concernWXData.isGuide = false;
    for (const bool isFirstVisit : {true, false}) {
        EXPECT_EQ(windowsAfterTap("btn_gzyl"), "ConcernWXPanel");
        // The first visit reports the guide as seen, and the second must not report it again.
        // isGuide was reset above, so the result doesn't depend on what the account had seen
        // before.
        EXPECT_EQ(app.takeSent(R"(link setGuide {"type":2)"), isFirstVisit);
    }

    // Analytics counts the tap on the family's entrance also while it is locked, with another value.
    for (auto [state, counted] : {std::pair{State::Locked, "1630001 click 2"}, {State::End, "1630001 click 1"}}) {
        PD::setFuncState(Func::FAMILY, state);
        app.sent();
        tap("btn_family");
        EXPECT_TRUE(app.takeSent(counted)) << counted;
        driver.wait(kGuardSeconds);
    }
    // Covers both rounds of the loop: a single name shows that the tap on the locked entrance
    // opened nothing.
    EXPECT_EQ(closeWindows(), "ApplyFamilyPanel");

    // The entrance disappears with the expired offer.
    PD::specialGiftBagData = {};
    // The data are emptied while the button is still visible. It is the tap that finds no offer,
    // opens nothing and hides the button.
    EXPECT_EQ(windowsAfterTap("btn_exclusiveOffer"), "");
    EXPECT_FALSE(driver.shown("btn_exclusiveOffer"));

    tap("btn_bindAccount");
    EXPECT_TRUE(app.takeSent("bind_Account"));
}

TEST_F(HallTest, ArrangesEntrancesInColumnsBesideTheModes) {
    Node* column = hall().bg.node("Panel_right");
    // Starts with an empty column, so that the places below depend on the number of visible
    // entrances and not on the offers of the test account.
    for (const Ref<Node>& button : column->children()) button->setVisible(false);
    std::vector<Vec2> places;
    for (size_t i = 0; i < 11; ++i) column->children()[i]->setVisible(true);
    hall().sortBtns();
    // Five entrances fit into a column, so the eleventh is the first of the third column. There it
    // still clears the modes, which keep their full width.
    EXPECT_EQ(hall().bg.node("modes")->box().right(), 1084);  // the eleventh entrance is above the modes
    column->children()[11]->setVisible(true);
    hall().sortBtns();
    // The places are collected in the order of the children, without the hidden ones. The index is
    // therefore the rank among the visible entrances.
    for (const Ref<Node>& button : column->children())
        if (button->visible()) places.push_back(button->position());
    EXPECT_EQ(places[0], (Vec2{1257, 580}));
    EXPECT_EQ(places[4], (Vec2{1257, 180}));
    EXPECT_EQ(places[5], (Vec2{1147, 580}));
    // Rows are 100 apart and columns 110. Index 11 is row 1 of column 2, both counted from 0: x =
    // 1257 - 2 * 110 = 1037 and y = 580 - 100 = 480.
    EXPECT_EQ(places[11], (Vec2{1037, 480}));
    // The twelfth entrance reaches down beside the modes, so they have to give way. Their right
    // edge must now be left of 1037 - 45 = 992, where it was 1084 before.
    EXPECT_LT(hall().bg.node("modes")->box().right(), 1037 - 45);

    ButtonBar& bar = hall().bar;
    EXPECT_EQ(hall().bg.node("rightBottom/Image_bg")->width(), 760);
    EXPECT_EQ(bar.getRBBtnBytag(ButtonBar::manghe)->x(), 660);
    // Hides the buttons from `family` up to the one before `manghe`. The rest must close the gap,
    // so the last button moves from x = 660 to x = 110.
    for (int tag = ButtonBar::family; tag < ButtonBar::manghe; ++tag) bar.setRBBtnVisible(tag, false);
    EXPECT_EQ(bar.getRBBtnBytag(ButtonBar::manghe)->x(), 110);
    bar.setRBBtnVisible(ButtonBar::manghe, false);
    // The background belongs to the buttons, so it disappears together with the last visible one.
    EXPECT_FALSE(driver.shown("rightBottom/Image_bg"));
    bar.setRBBtnVisible(ButtonBar::day7Btn, true);  // there is no such button
}

TEST_F(HallTest, ModesNeverOverlapTheEndlessModesButton) {
    // The shapes range from square to very wide. The modes have the least room on the narrow ones,
    // where the columns of entrances push them towards the endless mode's button.
    for (const Size frame : {Size{1334, 750}, {1080, 1080}, {2048, 1536}, {2400, 1080}, {2520, 1080}}) {
        Stage::setWindowSize(int(frame.width), int(frame.height));
        // The detour through another scene builds a new hall, which is laid out for the new window
        // size.
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        const auto& entrances = hall().bg.node("Panel_right")->children();
        for (const Ref<Node>& entrance : entrances) entrance->setVisible(false);
        for (const Ref<Node>& entrance : entrances) {
            // The entrances appear one by one, so that the distance is checked for every number of
            // them, from one to all. The layout changes whenever another column begins.
            entrance->setVisible(true);
            hall().sortBtns();
            EXPECT_LT(hall().bg.node("play")->box().right(), hall().bg.node("modes")->box().x)
                << entrance->name() << frame.width;
        }
    }
    // The window size belongs to the process and not to the fixture. Later tests rely on
    // coordinates of the design size.
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(HallTest, ShowsEntrancesWhenLateSwitchesArrive) {
    // The delay must be in force before the login begins. The hall is then checked after 4
    // seconds, without the switches, and after 9 seconds, when they have arrived.
    EXPECT_EQ(play("delay cloudControlSwitch 6"), "");
    EXPECT_EQ(play("push login {}"), "");
    driver.wait(4);
    ASSERT_EQ(app.state(), "hall");
    for (const char* entrance : {"btn_oneYuan", "btn_reviveCard"}) EXPECT_FALSE(driver.shown(entrance)) << entrance;
    driver.wait(5);
    for (const char* entrance : {"btn_oneYuan", "btn_reviveCard"}) EXPECT_TRUE(driver.shown(entrance)) << entrance;
}

TEST_F(HallTest, ScreensPlayTheirOwnMusicWhileOpen) {
    EXPECT_EQ(Sound::currentMusic(), "sound/bg.mp3");
    auto fair = make<Node>(), boat = make<Node>(), shop = make<Node>();
    // Opens three screens on top of each other. The music of the latest one plays, while the
    // earlier ones stay remembered below it.
    for (const auto& [screen, music] : {std::pair{fair, "fair"}, {boat, "boat"}, {shop, "shop"}}) {
        layer()->addChild(screen);
        AM::playMusicWhileOpen(screen, music);
        EXPECT_EQ(Sound::currentMusic(), std::string("sound/music/") + music + ".mp3");
    }
    boat->remove();  // a screen may close after the next one has opened
    EXPECT_EQ(Sound::currentMusic(), "sound/music/shop.mp3");
    // The boat has already left the stack, so the music falls back past it to the fair.
    shop->remove();
    EXPECT_EQ(Sound::currentMusic(), "sound/music/fair.mp3");
    AM::playMusic("sound/bgfight.mp3");  // starts when the last of the screens has closed
    EXPECT_EQ(Sound::currentMusic(), "sound/music/fair.mp3");
    fair->remove();
    EXPECT_EQ(Sound::currentMusic(), "sound/bgfight.mp3");
}

// --- Into the modes
TEST_F(HallTest, EndlessModeStartsOnlyOnce) {
    // The bonuses of the theme and the family share id 1, while id 3 occurs only in the family's
    // list. The check of gameThemeAdd below depends on this overlap.
    scriptReply("endlessSkinShiyong", R"({"code":0,"data":{"matchId":"m7","trialSkinId":0,"skinLv":3,"skinAdd":{"a":1},
        "themeAdd":[{"id":1,"val":5}],"familyAdd":[{"id":1,"val":2},{"id":3,"val":4}]}})");
    scriptReply("fight_start",
                R"({"code":0,"data":{"daily_rank":[{"score":900}],"special_config":{"notDead":7,"speEvent":1,
        "event1_time":2,"event1_moveCount":3,"event1_pos":"4","event2_time":5,"event3_time":6,"event3_len":8,"isHide":9},
        "noAdTime":30,"seeAdFreeTime":60,"isNew":1,"totalPlay":2}})");
    // FirstIn marks a mode that is unlocked but hasn't been visited. The start of the match has to
    // move it on to End.
    PD::setFuncState(Func::GameEndless, State::FirstIn);
    tap("modeWj");
    Hall::enterEndlessGame();  // is ignored, because the match is already being prepared
    ASSERT_TRUE(reach("skip"));
    EXPECT_EQ(PM.fightMode, fightMode_dj);
    EXPECT_EQ(PD::getFuncState(Func::GameEndless), State::End);
    EXPECT_TRUE(app.takeSent("fight_start*\"is_trial\":0"));
    // takeSent removes the line that it finds. A second search that fails therefore proves that
    // the two starts led to one request.
    EXPECT_FALSE(app.takeSent("fight_start"));
    // Bonuses with the same id are added up: 5 from the theme and 2 from the family give 7 for id
    // 1. Id 3 has no partner and is appended unchanged.
    EXPECT_EQ(PD::gameThemeAdd.dump(), R"([{"id":1,"val":7},{"id":3,"val":4}])");
    EXPECT_EQ(PD::gamemMatchId, Json("m7"));
    EXPECT_EQ(PD::user.skinLevel, 3);
    EXPECT_EQ(PD::user.noAdTime, 30);  // until then, revivals need no ad
    EXPECT_EQ(PD::user.seeAdFreeTime, 60);
    EXPECT_EQ(PD::endlessTodayBestData["score"], Json(900));
    // The comparison of the text also covers the types: event1_pos arrives as the string "4" and
    // has to stay one.
    EXPECT_EQ(PD::wjSpecial.dump(),
              R"({"notDead":7,"speEvent":1,"event1_time":2,"event1_moveCount":3,"event1_pos":"4",)"
              R"("event2_time":5,"event3_time":6,"event3_len":8,"isHide":9})");
}

TEST_F(HallTest, TrialSkinIsUsedInTheMatch) {
    scriptReply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":5,"skinLv":3}})");
    tap("modeWj");
    ASSERT_TRUE(driver.waitFor("EndlessSkinSYPanel"));
    auto offer = layer()->child<BaseGame>("EndlessSkinSYPanel");
    ASSERT_TRUE(offer);
    // Answers for the player, as the buttons of the offer would. The skin chosen here is 8 and not
    // the 5 of the server's offer, so the check below shows that the decision counts.
    offer->decide(Json::parse(R"({"trialSkinId":8,"attrIds":[1,99999],"trialAdd":{"b":2}})"));
    ASSERT_TRUE(reach("skip"));
    EXPECT_TRUE(app.takeSent("fight_start*\"is_trial\":1"));
    EXPECT_EQ(PD::gameTryOutSkinId, 8);
    EXPECT_EQ(PD::gamePotentialAdd.size(), 1u);  // the other id is in no table
    // The server's skinLv of 3 belongs to the player's own skin. In a match with a trial skin,
    // level 1 applies.
    EXPECT_EQ(PD::user.skinLevel, 1);
}

TEST_F(HallTest, StaysInTheHallIfTheMatchCannotStart) {
    // Both requests on the way to the match are tried with three kinds of failure: a refusal with
    // a code, a reply that isn't an object, and a request that fails altogether. That makes six
    // rounds.
    for (const char* link : {"fight_ai_config", "fight_start"}) {
        for (const char* answer : {"reply %s {\"code\":7,\"message\":\"请稍后\"}", "reply %s []", "fail %s"}) {
            EXPECT_EQ(play(AM::replaceStr(answer, "%s", link)), "");
            tap("modeWj");
            EXPECT_TRUE(driver.waitFor("TipPanel")) << link << answer;
            driver.wait(2.5);
            EXPECT_EQ(app.state(), "hall") << link << answer;
            // This removes all scripts, including the fixture's reply without a trial skin. It has
            // to be set again, or an offer could stop the next round before it reaches the request
            // under test.
            app.runOnServer([](LocalServer& server) { server.clearScripts(); });
            scriptReply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":0}})");
        }
    }
    // After six failures, the mode must still start. This would fail if a failed attempt left the
    // mark behind with which the game ignores a second tap.
    tap("modeWj");
    EXPECT_TRUE(reach("skip"));
}

TEST_F(HallTest, SurvivalBeginsWithAGuideAndLaterWithATrialOffer) {
    Hall::enterSurviveGame();
    ASSERT_TRUE(reach("skip"));
    EXPECT_EQ(PM.fightMode, fightMode_survival);
    // The first survival match begins with the guide, so the server isn't asked for a trial skin.
    EXPECT_FALSE(app.takeSent("surviveSkinShiyong"));

    // With this flag off, the guide counts as done, and the next entry takes the usual way through
    // the offer.
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    play("account history.matches 6");  // enough matches for an offer
    for (int packs : {0, 4, 5}) {
        MainScene::gotoScene(MainScene::hall);
        // The hall would otherwise see the survival match that was just played and could act on it
        // by itself. There is time to reset the mode here, because the hall doesn't decide in the
        // moment in which it opens.
        PM.fightMode = fightMode_no;
        driver.wait(1);
        Hall::enterSurviveGame();
        ASSERT_TRUE(driver.waitFor("SurviveSkinSYPanel"));
        auto offer = layer()->child<BaseGame>("SurviveSkinSYPanel");
        EXPECT_NE(driver.text("place_2/name"), "");  // without `trialSkinId`, the offer shows `skinId`
        offer->decide({{"trialSkinId", 5}, {"helmetNum", 2}, {"skillPackNum", packs}});
        ASSERT_TRUE(reach("skip"));
        EXPECT_EQ(PD::gameFireBallNum + PD::gameBombNum, packs);
        // The packs are split as evenly as possible between fireballs and bombs. Four packs give 2
        // and 2. Five give 3 and 2 in either order, so the difference may be 5 % 2 = 1.
        EXPECT_LE(std::abs(PD::gameFireBallNum - PD::gameBombNum), packs % 2);
        EXPECT_EQ(PD::gameHelmetNum, 2);
    }
}

TEST_F(HallTest, TeamRoomOpensOnceAndOnlyDuringASeason) {
    int callbackCount = 0;
    Hall::openGroupPanel({.callback = [&] { ++callbackCount; }});
    // The second call comes before the first has its answer. Both callbacks must run, although
    // only one window opens.
    Hall::openGroupPanel({.callback = [&] { ++callbackCount; }});
    driver.wait(1);
    EXPECT_EQ(callbackCount, 2);
    app.sent();
    Hall::openGroupPanel({.ispopmatch = true, .callback = [&] { ++callbackCount; }});
    // Checked without any wait: with `ispopmatch`, the callback runs within the call, and the open
    // room is used without another request.
    EXPECT_EQ(callbackCount, 3);
    EXPECT_FALSE(app.takeSent("match_get"));
    EXPECT_EQ(closeWindows(), "GroupPanel");

    // If the season's rewards are unknown, they are loaded first.
    PD::HonorReward.clear();
    scriptReply("get_match_reward", R"({"code":0,"data":{"matchStage":7,"rankAward":[{"rankId":30101,"gold":5}]}})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(closeWindows(), "GroupPanel");
    EXPECT_EQ(PD::matchStage, 7);
    EXPECT_EQ(PD::getHonorRewardInfoById(30101)["gold"], Json(5));
    PD::HonorReward.clear();
    // A refusal must end in a message and not in a room without rewards. The list was cleared
    // again, because the successful load above has filled it.
    scriptReply("get_match_reward", R"({"code":5,"message":"忙"})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "获取赛季奖励信息失败");
    EXPECT_EQ(closeWindows(), "");
    // Lets the message disappear, so that the next check can't read the old text.
    driver.wait(2.5);

    // One empty entry is enough for the rewards to count as loaded. The call then goes straight to
    // match_get, which reports that there is no season.
    PD::HonorReward = {Json::object()};
    scriptReply("match_get", R"({"code":0,"data":{"switch":false}})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "等待下赛季开启，请稍后再来");
    // The rewards of the season that has ended are dropped, so the next season loads its own.
    EXPECT_TRUE(PD::HonorReward.empty());
    EXPECT_EQ(closeWindows(), "");
}

TEST_F(HallTest, FoodFarmOpensOnlyDuringItsEvent) {
    // The event's status is examined before the lock. With status -1, the tip says that the event
    // hasn't begun, although the mode is locked as well. The lock's own tip appears only with
    // status 0.
    struct Case {
        int status, lock;
        const char *window, *tip;
    };
    for (Case c : {Case{-1, State::Locked, "", "活动尚未开始，敬请期待"},
                   {1, State::End, "", "活动已结束"},
                   {0, State::Locked, "", "先玩两局"},
                   {0, State::Guide, "PigSkipPanel", ""}}) {
        PD::pigOpenState.status = c.status;
        PD::setFuncState(Func::ActFood, c.lock, {.tip = "先玩两局", .notify = 0});
        Hall::enterFoodActivity();
        driver.wait(0.2);
        // Text is read only from a visible toast. An empty string stands for no toast, as the last
        // case expects.
        EXPECT_EQ(driver.shown("TipPanel") ? driver.text("TipPanel") : "", c.tip);
        EXPECT_EQ(closeWindows(), c.window);
        // The toast has to be gone before the next round, which would otherwise read its text.
        driver.wait(2.5);
    }
}

// --- Where the hall sends a returning player
TEST_F(HallTest, SendsAReturningPlayerToTheRightPlace) {
    // One situation in which a player returns to the hall, and what should come of it. The
    // defaults describe a player without a room, a search or an earlier match, who stays in the
    // hall with no window. Each case names only what differs.
    struct Case {
        const char* description;
        bool newPlayer = false;
        // `mode` counts only together with a room: it tells which kind of match the room belongs
        // to. `played` is the mode of the match that has just ended, and `guide` becomes
        // enterSurverGuideState.
        int room = 0, mode = 1, match = PD::MatchState::idle, played = 0, guide = 0;
        int pendingGuide = 0;  // the feature whose guide hasn't been shown yet
        const char *state = "hall", *window = "";
        int modeAfterwards = 0;
    };
    // Several cases set more than one reason to move, to fix which one wins. The new player also
    // has a room but goes to the endless mode. After a team match, the team's window comes before
    // survival's second match. A pending guide prevents the next endless match.
    const std::vector<Case> cases{
        {.description = "a new player", .newPlayer = true, .room = 5, .state = "skip", .modeAfterwards = fightMode_dj},
        {.description = "a team's room", .room = 5, .state = "skip", .modeAfterwards = fightMode_team},
        {.description = "a room of another kind",
         .room = 5,
         .mode = 2,
         .played = fightMode_dj,
         .modeAfterwards = fightMode_dj},
        {.description = "the tower",
         .room = 5,
         .mode = 4,
         .played = fightMode_baping,
         .window = "TowerPanel",
         .modeAfterwards = fightMode_devour},
        {.description = "the black hole", .room = 5, .mode = 5, .state = "skip", .modeAfterwards = fightMode_devour},
        {.description = "matching",
         .match = PD::MatchState::matching,
         .played = fightMode_dj,
         .window = "GroupPanel",
         .modeAfterwards = fightMode_dj},
        {.description = "a team match again", .played = fightMode_team, .guide = 1, .window = "GroupPanel"},
        {.description = "endless again", .played = fightMode_dj, .state = "skip", .modeAfterwards = fightMode_dj},
        {.description = "a pending guide", .played = fightMode_dj, .pendingGuide = Func::GameTeam},
        {.description = "survival's second match", .guide = 1, .state = "skip", .modeAfterwards = fightMode_survival},
        {.description = "the melee mode again", .played = fightMode_melee, .window = "ScuffleDifficultyPanel"},
        {.description = "screen domination again",
         .played = fightMode_baping,
         .state = "skip",
         .modeAfterwards = fightMode_baping},
        {.description = "the black hole is over", .played = fightMode_devour, .modeAfterwards = fightMode_devour},
    };
    Rooms::ignoreAwaitedMatch();  // from an earlier test
    for (const Case& c : cases) {
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        closeWindows();
        PD::user.newPlayer = c.newPlayer;
        PD::user.roomId = c.room;
        PD::user.mode = c.mode;
        PD::user.matchstate = c.match;
        PM.fightMode = FightMode(c.played);
        PD::enterSurverGuideState = c.guide;
        if (c.pendingGuide) PD::setFuncState(c.pendingGuide, State::Guide, {.notify = 0});
        // Stands for the end of the identity check, after which the hall decides where the player
        // belongs. All the state above has to be set before this call.
        AM::realNameCallBack();
        EXPECT_EQ(app.state(), "hall") << c.description;  // not at once, because the hall may not be complete yet
        // If the player should stay, the condition can't become true, and the full second passes.
        // A departure that comes too late is then still noticed by the next line.
        driver.waitUntil([&] { return app.state() == c.state && std::string(c.state) != "hall"; }, 1);
        EXPECT_EQ(app.state(), c.state) << c.description;
        if (app.state() == "hall") {
            EXPECT_EQ(closeWindows(), c.window) << c.description;
        }
        EXPECT_EQ(PM.fightMode, c.modeAfterwards) << c.description;
        // This state is global and outlives the hall. Without the reset, a room or a guide from
        // one case would decide the next one.
        if (c.pendingGuide) PD::setFuncState(c.pendingGuide, State::End, {.notify = 0});
        PD::user.newPlayer = false;
        PD::user.roomId = PD::enterSurverGuideState = 0;
        PD::user.matchstate = PD::MatchState::idle;
        PM.fightMode = fightMode_no;
    }
}

// The first match with the guide is followed by a real one. A later reconnection must not start another one.
TEST_F(HallTest, SurvivalStartsOnceAfterItsGuide) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    PD::enterSurverGuideState = 1;
    // The start fails on purpose, so the player remains in the hall, and the second callback meets
    // the same situation as a reconnection does.
    app.runOnServer(
        [](LocalServer& server) { server.script("survival_start", {.action = ServerScript::Action::fail}); });
    for (bool starts : {true, false}) {
        AM::realNameCallBack();
        driver.wait(1);
        // The first callback uses up enterSurverGuideState. The second finds nothing left to
        // start, so no further offer is requested.
        EXPECT_EQ(app.takeSent("surviveSkinShiyong"), starts);
    }
}

TEST_F(HallTest, RepeatsAMeleeMatchInANewRoom) {
    // The settings of the last match. The request must repeat the number of opponents and the
    // target, but not the old room "a".
    PD::dldChangedData = {{"aiNum", 9}, {"winTarget", 30}, {"roomId", "a"}};
    auto playAgain = [&] {
        PM.fightMode = fightMode_melee;
        AM::realNameCallBack();
        driver.wait(0.5);
        EXPECT_TRUE(app.takeSent(R"(link big_fight_roomId {"aiNum":9,"target":30})"));
    };
    scriptReply("big_fight_roomId", R"({"code":3,"message":"房间已满"})");
    playAgain();
    EXPECT_EQ(driver.text("TipPanel"), "房间已满");
    // After the refusal, the mode is cleared. Otherwise the hall would still consider the player
    // to be on the way into a melee match.
    EXPECT_EQ(PM.fightMode, fightMode_no);
    scriptReply("big_fight_roomId", R"({"code":0,"data":{"aiIds":[4,5],"roomId":"b"}})");
    playAgain();
    EXPECT_NE(app.state(), "hall");
    EXPECT_EQ(PM.fightMode, fightMode_melee);
    const Json& room = PD::dldChangedData;
    // The new room and its opponents are merged into the old settings: 9 and 30 stay, "a" becomes
    // "b", and aiIds is added.
    EXPECT_EQ(Json::list({room["aiNum"], room["winTarget"], room["roomId"], room["aiIds"]}).dump(),
              R"([9,30,"b",[4,5]])");
}

TEST_F(HallTest, ReturnsToARunningMatchFromAnOpenLobby) {
    Panels::open("DevourPanel");
    PD::user.matchstate = PD::MatchState::matching;
    AM::realNameCallBack();  // the lobby continues the search by itself
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupPanel"));
    // Now the search has led to a room. It takes precedence over the state `matching`, which is
    // still set, and the open lobby doesn't hold the player back.
    PD::user.roomId = 5;
    PD::user.mode = 5;
    AM::realNameCallBack();
    driver.waitUntil([&] { return app.state() != "hall"; }, 1);
    EXPECT_EQ(PM.fightMode, fightMode_devour);
    EXPECT_NE(app.state(), "hall");
}

TEST_F(HallTest, TasksAndSkinsOpenTheirScreens) {
    struct Case {
        // The number of a task may arrive as a number or as text, so both forms occur in the list.
        // Unknown numbers and null must open nothing.
        Json task;
        const char* window;
    };
    for (const Case& c : {Case{1, ""},
                          {"12", "GroupPanel"},
                          {13, "ManghePanel"},
                          {14, "ActCenterPanel"},
                          {16, "ScuffleDifficultyPanel"},
                          {18, "FriendsPanel"},
                          {"19", "DevourPanel"},
                          {20, ""},
                          {21, "SkinShop"},
                          {22, ""},
                          {TaskKeys::commonJumpType::anyManghe, "ManghePanel"},
                          {TaskKeys::commonJumpType::signIn, "SignPanel"},
                          {{}, ""}}) {
        AM::jumpPanel(c.task);
        driver.wait(0.5);
        EXPECT_EQ(closeWindows(), c.window) << c.task.dump();
    }
    // A mode whose guide is still pending isn't open to jumps from a task. The player sees the tip
    // instead of the window.
    PD::setFuncState(Func::DEVOUR, State::Guide, {.tip = "先完成教学", .notify = 0});
    AM::jumpPanel(19);
    driver.wait(0.3);
    EXPECT_EQ(driver.text("TipPanel"), "先完成教学");
    driver.wait(2.5);

    constexpr int kPassSkin = 501, kBoardSkin = 15;
    PD::passCheckConfig.onoff = true;
    AM::jumpSkinDebrisPanel(kPassSkin);
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("tab_3/on"));
    EXPECT_EQ(closeWindows(), "PassPortPanel");
    Json skins = Files::readJson("tables/skinClient.json");
    // In these cases, the tens digit of the code chooses the board and its scope, and the units
    // digit the period. Code 32 opens board_7 with its third scope and the second period.
    for (const auto& [code, board, scope, period] : {std::tuple{21, "board_7", "diffTab2", "tab1"},
                                                     {32, "board_7", "diffTab3", "tab2"},
                                                     {42, "board_8", "bapingTab2", "tab2"}}) {
        // Changes the table's row for one skin, so that the same id can lead to each of the
        // boards. The table must be filled again before the jump, because `skins` is a separate
        // copy.
        skins.ensure(std::to_string(kBoardSkin)).set("getWay", 11).set("getwayPram", code);
        GD::skinClient.fill(skins);
        AM::jumpSkinDebrisPanel(kBoardSkin);
        driver.wait(0.5);
        for (const char* chosen : {board, scope, period})
            EXPECT_TRUE(driver.shown(std::string(chosen) + "/Image_select")) << code << chosen;
        EXPECT_EQ(closeWindows(), "RankPanel") << code;
    }
    const Json prizes = PD::limitedSkinLotteryMainData["special_reward_setting"];
    for (const Json& prize : prizes) {  // the skins of this season are in the wish pool, not in a blind box
        // A skin without this field yields -1 and is skipped, like the skins that come from
        // elsewhere. Only rows with the value 0 are expected to lead to the wish pool.
        if (skins[prize["id"].text()]["getWay"].integer(-1) != 0) continue;
        AM::jumpSkinDebrisPanel(prize["id"].integer());
        EXPECT_EQ(closeWindows(), "LimitedSkinLotteryPanel") << prize["id"].text();
    }
    // Closes the sources one after the other, so that each jump below has to explain itself with a
    // message. The next test opens them again.
    PD::passCheckConfig.onoff = PD::oneRecharge = false;
    PD::limitedSkinLotteryOpenState = 0;
    PD::lengthActData = {};
    PD::moonActIcon = {};
    PD::activityData2.clear();
    for (const auto& [source, tip] : {std::pair{2, "活动暂未开放"},
                                      {3, "活动暂未开放"},
                                      {4, "活动暂未开放"},
                                      {6, "活动暂未开放"},
                                      {10, "活动已结束"},
                                      {16, "活动暂未开放"},
                                      {17, "运营活动产出"}}) {
        // With skin 0, there is no row in the table to look up, and the second argument names the
        // source directly.
        AM::jumpSkinDebrisPanel(0, source);
        EXPECT_EQ(driver.text("TipPanel"), tip) << source;
        driver.wait(2.5);
    }
    // These sources have no window to offer now either. Their messages aren't compared, only that
    // nothing opens.
    for (int source : {7, 11, 12, 13, 18}) AM::jumpSkinDebrisPanel(0, source);
    EXPECT_EQ(closeWindows(), "");
}

TEST_F(HallTest, OpensEachSourceOfSkinsWhileItIsAvailable) {
    PD::passCheckConfig.onoff = PD::oneRecharge = PD::moonActIcon.onoff = PD::showExchangeCodeBtn = true;
    PD::limitedSkinLotteryOpenState = 1;
    PD::pigOpenState.status = 0;
    PD::lengthActData = Json::parse(R"({"status":1,"rewards":[{"id":1}]})");
    // Sources 6, 7, 12 and 13 lead to the pages with actType 16, 17, 24 and 25 of the same window.
    // Each page has its own title, by which the check below recognizes the chosen one.
    const Json pages = Json::parse(R"([{"activity_id":1,"actType":16,"switch":true,"title":"霓裳"},
        {"activity_id":2,"actType":17,"switch":true,"title":"累充"},{"activity_id":3,"actType":24,"switch":true,"title":"新年"},
        {"activity_id":4,"actType":25,"switch":true,"title":"黑市"}])");
    // The window requests this list itself. It has to agree with the data that the game already
    // holds, or the pages would change after the jump.
    scriptReply("activity_activity_list", Json{{"code", 0}, {"data", {{"temporaryActivities", pages}}}}.dump());
    PD::setActivityData2(pages);
    for (const auto& [source, window, tab] : {std::tuple{1, "LenRewardPanel", ""},
                                              {2, "MoonActivityPanel", ""},
                                              {3, "PassPortPanel", ""},
                                              {4, "LimitedSkinLotteryPanel", ""},
                                              {5, "PigSkipPanel", ""},
                                              {6, "ActCenterPanel", "霓裳"},
                                              {7, "ActCenterPanel", "累充"},
                                              {8, "VipFreeAdPanel", ""},
                                              {10, "oneYuanRecharge", ""},
                                              {12, "ActCenterPanel", "新年"},
                                              {13, "ActCenterPanel", "黑市"},
                                              {14, "ExchangeCodeInput", ""},
                                              {15, "SignPanel", ""},
                                              {16, "LengthRewardPanel", ""}}) {
        AM::jumpSkinDebrisPanel(0, source);
        driver.wait(0.5);
        // An empty string means that the window has no pages to tell apart.
        if (*tab) {
            EXPECT_EQ(driver.text("scroll_left/sel"), tab);
        }
        EXPECT_EQ(closeWindows(), window) << source;
    }
}

TEST_F(HallTest, TasksOfAModeStartAMatch) {
    using Task = TaskKeys::commonJumpType;
    for (const auto& [task, mode] : {std::pair{Task::endlessDouble, fightMode_dj},
                                     {Task::surviveDouble, fightMode_survival},
                                     {Task::endlessRevive, fightMode_dj}}) {
        AM::jumpPanel(int(task));
        EXPECT_TRUE(reach("skip")) << task;
        EXPECT_EQ(PM.fightMode, mode) << task;
        MainScene::gotoScene(MainScene::hall);
        // Keeps the hall from starting another match of the mode that was just entered, which
        // would interfere with the next task.
        PM.fightMode = fightMode_no;
        driver.wait(1);
        closeWindows();
    }
    AM::jumpPanel(int(Task::recharge), layer());
    EXPECT_EQ(closeWindows(), "ShopPanel");
}

TEST_F(HallTest, RequestsOnlineStatesInBatchesOfTen) {
    std::vector<std::string> ids;
    for (int i = 1; i <= 25; ++i) ids.push_back(std::to_string(i));
    int answers = 0, refreshed = 0;
    auto request = [&](bool changes) {
        // `update` is called for each batch that was answered, and returns whether it changed
        // anything. `refresh` follows once after all batches, if at least one of them did. A list
        // on the screen is thus rebuilt once and not three times.
        AM::checkUserOnlineState({.ids = ids,
                                  .update =
                                      [&, changes](const Json&) {
                                          ++answers;
                                          return changes;
                                      },
                                  .refresh = [&] { ++refreshed; },
                                  .isBlackHole = true});
        driver.wait(4);
    };
    request(true);
    // 25 ids make batches of 10, 10 and 5. The asterisk stands for the ids from 13 to 19.
    for (const char* batch : {"1,2,3,4,5,6,7,8,9,10", "11,12*20", "21,22,23,24,25"})
        EXPECT_TRUE(app.takeSent("get_online_status*\"" + std::string(batch) + "\"*\"isBlackHole\":1")) << batch;
    EXPECT_EQ(answers, 3);
    EXPECT_EQ(refreshed, 1);
    request(false);
    EXPECT_EQ(refreshed, 1);
    app.runOnServer([](LocalServer& server) {
        server.script("get_online_status", {.action = ServerScript::Action::fail, .times = 1});
    });
    request(true);  // the first batch fails
    // Three answers came from each of the first two requests. The third lost its first batch and
    // adds two: 3 + 3 + 2 = 8. The lost batch doesn't prevent the refresh.
    EXPECT_EQ(answers, 8);
    EXPECT_EQ(refreshed, 2);
}

// --- The data that the hall loads
TEST_F(HallTest, ReloadsOnANewDay) {
    change([](Json& account) { account.ensure("locks").set(std::to_string(int(PD::funcEnums::ActRank)), 0); });
    PD::setFuncState(PD::funcEnums::ActRank, PD::funcLockStateEnums::Locked);
    // Three seconds before midnight. The check for a premature reload ends 2.5 seconds later, at
    // 23:59:59.5.
    ASSERT_EQ(play("clock \"2026-12-22 23:59:57\""), "");
    driver.wait(1.5);
    app.sent();
    driver.wait(1);
    EXPECT_FALSE(app.takeSent("refresh_hall"));
    driver.wait(30);
    EXPECT_TRUE(app.takeSent("refresh_hall"));
    for (const char* link : {"sign_index", "guide_unlock_status", "mail_tips", "getConf", "txz_task_list"})
        EXPECT_TRUE(app.takeSent(link)) << link;
    // The new day causes one reload, although 30 seconds have passed in which the date could have
    // been compared many times.
    EXPECT_FALSE(app.takeSent("refresh_hall"));
}

TEST_F(HallTest, ReloadsAfterAFailedReply) {
    for (const char* failure : {"fail refresh_hall", "reply refresh_hall []", "reply refresh_hall {\"code\":3}"}) {
        EXPECT_EQ(play(failure), "");
        hall().refushHall();
        driver.wait(1);
        EXPECT_FALSE(driver.shown("swallowTouch")) << failure;  // the player can use the hall meanwhile
        // Forgets the attempt that failed. The request found below must be the hall's own
        // repetition, since nothing here calls refushHall again.
        app.sent();
        app.runOnServer([](LocalServer& server) { server.clearScripts(); });
        driver.wait(3);
        EXPECT_TRUE(app.takeSent("refresh_hall")) << failure;
    }
    // Odd data don't break the hall.
    for (const char* body :
         {R"({"code":0,"data":{}})", R"({"code":0,"data":false})",
          R"({"code":0,"data":{"match":7,"hall_rank_info":"x","yi_yuan":[],"skin_lottery":false,"noviceRemain":null,
              "endless_rank_rewad":{"daily":3},"treasure":"a","vvip":[1],"lengthAct":"","luckLottery":0}})"}) {
        scriptReply("refresh_hall", body);
        hall().refushHall();
        driver.wait(1);
        // A record that is missing or of the wrong type counts as 0. The text also shows that the
        // reply was still applied as a reply.
        EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 0");
    }
}

TEST_F(HallTest, BlocksTheHallOnlyDuringTheFirstAttempt) {
    // Much longer than the test runs, so that no attempt gets its answer while the seconds are
    // counted.
    EXPECT_EQ(play("delay refresh_hall 600"), "");
    hall().refushHall();
    int blockedSeconds = 0;
    for (int i = 0; i < 90; ++i) {
        driver.wait(1);
        // Counts a second as blocked if either kind of cover is visible. Later attempts must run
        // unseen, so at most 20 of the 90 seconds may count.
        blockedSeconds += driver.shown("swallowTouch") || hasLoadingOverlay();
    }
    EXPECT_LE(blockedSeconds, 20);
    app.sent();
    app.runOnServer([](LocalServer& server) { server.clearScripts(); });
    scriptReply("refresh_hall", R"({"code":0,"data":{"hall_rank_info":{"endless":500}}})");
    // The hall must not have given up after 90 seconds without an answer. One of its later
    // attempts fetches the record without any action by the player.
    EXPECT_TRUE(driver.waitUntil([&] { return driver.text("modeWj/num") == "最高纪录 500"; }, 40));
}

TEST_F(HallTest, ShowsThePlayersRecordAtOnceButNotAnotherPlayers) {
    // The record 0 is tried as well, because it must be distinguished from a record that isn't
    // known yet, for which no number is shown.
    for (const char* record : {"3600", "0"}) {
        scriptReply("refresh_hall", R"({"code":0,"data":{"hall_rank_info":{"endless":)" + std::string(record) +
                                        R"(},"endlessMaxLen":)" + record + "}}");
        hall().refushHall();
        driver.wait(1);
        app.runOnServer([](LocalServer& server) { server.clearScripts(); });
        // The new hall's request remains unanswered during the check. What it shows after a second
        // can therefore only come from what the game has remembered.
        EXPECT_EQ(play("delay refresh_hall 9"), "");
        MainScene::gotoScene(MainScene::skip);
        driver.wait(0.1);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 " + std::string(record));
    }
    // The delay is still in force after the new login. The label without a number shows that the
    // record of the previous login was dropped.
    Machine::requestMsg("logout");
    ASSERT_TRUE(reach("login") && reach("hall"));
    driver.wait(1);
    EXPECT_EQ(driver.text("modeWj/num"), "最高纪录");
}

// The account is loaded again after a purchase or claim without a reply.
TEST_F(HallTest, ShowsNewOffersAndRankAfterTheAccountWasReloaded) {
    ASSERT_TRUE(driver.shown("btn_shouchong"));
    // Changes the account on the server without the game's knowledge. Until reloadAccount(), the
    // hall still shows the old offers and the old rank.
    change([](Json& account) {
        account.ensure("rank").set("stars", 20);
        account.ensure("recharge").ensure("bought").set("201", 1);
    });
    PD::reloadAccount();
    driver.wait(3);
    EXPECT_FALSE(driver.shown("btn_shouchong"));
    EXPECT_TRUE(driver.shown("btn_newPeopleReward"));
    EXPECT_EQ(driver.text("HallPanel/head/rank/tier"), "黄金Ⅲ");
    PD::newBagStatusOpen = false;  // the player has bought all of them
    // The hall reads the offers again on this event, so a change of the global state takes effect
    // without a request.
    Events::dispatch(TM::ACCOUNT_RELOADED);
    EXPECT_FALSE(driver.shown("btn_newPeopleReward"));
}

TEST_F(HallTest, ShowsTheServersData) {
    scriptReply("refresh_hall", R"({"code":0,"data":{"match":{"rank":{"id":30101,"star":2}},"blackHole":{},
        "hall_rank_info":{"endless":123456789,"survival":"99999999"},"liveMaxScore":4321,"lotteryTips":true,
        "yi_yuan":{"status":1,"tips":0,"surplus":3},"noviceRemain":{"switch":1,"tips":false},"zqAct":{}}})");
    hall().refushHall();
    driver.wait(0.5);
    // Large numbers are shortened to units of 100 million with two decimals, and the rest is cut
    // off: 123456789 becomes 1.23亿.
    EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 1.23亿");
    EXPECT_EQ(PD::user.topScoreInSC, 4321);
    EXPECT_TRUE(driver.shown("btn_manghe/Panel_redp/redpoint"));
    EXPECT_TRUE(driver.shown("btn_oneYuan"));
    EXPECT_TRUE(driver.shown("timeBg"));
    EXPECT_FALSE(driver.shown("btn_oneYuan/redpoint"));
    // `surplus` is the remaining time in seconds. Half a second after the reply, the countdown
    // still shows all three. The check after the longer wait finds it gone.
    EXPECT_EQ(driver.text("timeText"), "00:00:03");
    EXPECT_TRUE(driver.shown("btn_7day"));
    EXPECT_FALSE(driver.shown("btn_zhanbu"));
    std::string stars;
    for (const char* star : {"rank/star_3/star_1", "rank/star_3/star_2", "rank/star_3/star_3"})
        stars += dynamic_cast<Image&>(*driver.node(star)).picture() + " ";
    // Two of three stars are reached, so the first two pictures are full and the third is the
    // empty one, with an h in its name.
    EXPECT_EQ(stars, "group/star_53.png group/star_53.png group/star_53h.png ");
    PD::setRank(PD::Honor.back().id, 17);  // this tier has no fixed number of stars
    hall().showTier();
    EXPECT_EQ(driver.text("HallPanel/head/rank"), PD::Honor.back().name + " x17");
    driver.wait(3);
    EXPECT_FALSE(driver.shown("timeBg"));

    // When a task of the family's event has failed, the hall requests the event's data again.
    for (const auto& [task, progress] :
         {std::pair{R"({"recTask":{"taskIcon":"zdy_rw_1","current":3,"target":8}})", "3/8"}, {"{}", ""}}) {
        // A name that begins with # scripts the answer to a message with that number instead of a
        // link.
        scriptReply("#" + std::to_string(Messages::FAMILY_ACTIVITY_INFO), task);
        // The push itself carries no progress. The hall has to ask for it, and the second round,
        // with an empty answer, must remove the display again.
        sendFromServer(Messages::GAME_PUSH_FAMILY_TASK_FAIL, {{"uniqueId", "t1"}});
        driver.wait(1);
        EXPECT_EQ(driver.shown("Image_zdy_task") ? driver.text("Image_zdy_task") : "", progress);
    }
}

TEST_F(HallTest, ShowsRedDotsAndEntrancesOfEvents) {
    PM.inviteShowYunkong = PD::zhanbuActiveOpen = true;
    // Each row pairs a field of the reply with the node that it switches. The @ is replaced by 1
    // or 0. Some rows name the dot on a button, others the entrance itself.
    const std::pair<const char*, const char*> fields[] = {
        {R"("new_fans":@)", "btn_friend/Image_newState"},
        {R"("newAvatarTips":@)", "Image_newHead"},
        {R"("star_status":@)", "btn_addstar/redpoint"},
        {R"("yi_yuan":{"status":@,"tips":1})", "btn_oneYuan/redpoint"},
        {R"("noviceRemain":{"switch":1,"tips":@})", "btn_7day/redpoint"},
        {R"("carnivalTips":@)", "btn_exchangeItem/redpoint"},
        {R"("carnivalSeasonTips":{"2":{"a":0,"b":@}})", "btn_actCenter/redpoint"},
        {R"("vvip":{"lv":2,"tips":@})", "btn_vipPrivilege/redpoint"},
        {R"("snake_feed":{"tips":@})", "btn_soulSnake/redpoint"},
        {R"("socialAchievementTips":@)", "btn_social/redpoint"},
        {R"("skinTips":{"skin":@})", "btn_change_skin/redpoint"},
        {R"("divinationAct":{"popup":1,"tips":@})", "btn_zhanbu/redpoint"},
        {R"("skin_lottery":{"status":@})", "btn_limitSkinLottery"},
        {R"("lengthAct":{"status":@})", "btn_lenghtAct"},
        {R"("luckLottery":{"status":@})", "btn_luckyXunbao"},
        {R"("zqAct":{"switch":@})", "btn_moonActivity"},
        {R"("inviteActivity":{"status":@})", "btn_invite"},
    };
    for (const char* on : {"1", "0"}) {
        std::string body;
        // All fields go into one reply, so the test also shows that they don't disturb each other.
        for (const auto& [field, node] : fields) body += (body.empty() ? "" : ",") + AM::replaceStr(field, "@", on);
        scriptReply("refresh_hall", R"({"code":0,"data":{)" + body + "}}");
        hall().refushHall();
        driver.wait(1);
        for (const auto& [field, node] : fields) EXPECT_EQ(driver.shown(node), *on == '1') << node;
    }

    // The news may be nested at any of these depths: event 1 is empty, and in event 5 only the
    // entry 12 has a value other than 0. That is enough for the dot.
    PD::activityTips = Json::parse(R"({"1":{},"5":{"9":{"a":0},"12":{"b":1}}})");  // one event of several has news
    EXPECT_TRUE(PD::activityRedpoint());

    // While the hall is open, events switch the red dots.
    const std::pair<std::string, const char*> dots[] = {
        {TM::UPDATE_MAIL_RED_POINT, "btn_mail/Image_newState"},
        {TM::UPDATE_DIVINATION_RED_POINT, "btn_zhanbu/redpoint"},
        {TM::UPDATE_ADDSTAR_RED_POINT, "btn_addstar/redpoint"},
        {TM::UPDATE_VIP_GET_AWARD, "btn_vipFreeAd/redpoint"},
        {TM::UPDATE_SANKE_CARNIVAL_REDPOINT, "btn_exchangeItem/redpoint"},
        {TM::UPDATE_XUNBAO_TIMES_STATE, "btn_xunbao/redpoint"},
        {TM::UPDATE_MANGHE, "btn_manghe/redpoint"},
        {TM::UPDATE_ACTCENTER, "btn_actCenter/redpoint"},
        {TM::UPDATE_SOULSNAKE_AWARD_TIMES, "btn_soulSnake/redpoint"},
    };
    // A dot can only be seen on a visible button, and the replies above have just hidden several
    // entrances.
    showAllEntrances();
    for (bool on : {true, false})
        for (const auto& [event, dot] : dots) {
            AM::ELDis(event, on);
            EXPECT_EQ(driver.shown(dot), on) << dot;
        }
}

// This holds when the hall opens, and while it is open.
TEST_F(HallTest, ShowsEntrancesOnlyDuringTheirOffers) {
    // Selects a kind of phone for which the entrance for binding an account exists. It has to be
    // set before the loop, as the buttons depend on it.
    PM.phoneType = Parameters::package("androidbase");  // where guests can bind an account
    // An entrance and the state it depends on. Without an event, a change only shows in the next
    // hall, so such rows are checked after the change of scene alone.
    struct Offer {
        const char *button, *event;
        void (*set)(bool on);
    };
    const Offer offers[] = {
        {"btn_exchangeItem", TM::UPDATE_SANKE_CARNIVAL_ENTER, [](bool on) { PD::carnival.state = on; }},
        {"btn_xunbao", TM::UPDATE_XUNBAO_OPEN_STATE,
         [](bool on) {
             PD::treasureData.baseData = {{"switch", on}};
         }},
        {"btn_luckyXunbao", TM::UPDATE_LUCKYXUNBAO_OPEN_STATE, [](bool on) { PD::luckLotteryConfig.status = on; }},
        {"btn_bindAccount", TM::UPDATE_BINDACCOUNT, [](bool on) { PD::isVisitor = on; }},
        {"btn_addstar", nullptr, [](bool on) { PD::addStarOpen = on; }},
        {"btn_vipFreeAd", nullptr, [](bool on) { PD::showVipEntrance = on; }},
        {"btn_shouchong", nullptr, [](bool on) { PD::switches.first_rechange = on; }},
        {"btn_newPeopleReward", nullptr, [](bool on) { PD::newUserBagOpen = PD::newBagStatusOpen = on; }},
    };
    for (const bool on : {true, false}) {
        for (const Offer& offer : offers) {
            offer.set(on);
            if (!offer.event) continue;
            Events::dispatch(offer.event);
            EXPECT_EQ(hall().bg.node(offer.button)->visible(), on) << offer.button;
        }
        // The new hall has to read the same state while it is being built, without having received
        // any of the events.
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        for (const Offer& offer : offers) EXPECT_EQ(hall().bg.node(offer.button)->visible(), on) << offer.button << on;
    }
}

TEST_F(HallTest, RewardsForAdsShowADotButOpenNoWindow) {
    // Reports whether the three rewards are announced: by the dots of the blind box and the
    // divination, and by the chest, whose clip animation1 stands for a reward that waits.
    auto visibleDots = [this] {
        hall().refushHall();
        driver.wait(1);
        return std::vector{driver.shown("btn_manghe/Panel_redp/redpoint"), driver.shown("btn_zhanbu/redpoint"),
                           hall().button("btn_lenBox").node<Skeleton>("lenBoxEff")->currentClip() == "animation1"};
    };
    PD::zhanbuActiveOpen = true;
    for (const char* chest :
         {R"("liveDailyReward":1,"liveForAdvert":true)", R"("endlessDailyReward":1,"endlessForAdvert":true)"}) {
        scriptReply("refresh_hall", R"({"code":0,"data":{"lotteryTips":true,"lotteryForAdvert":true,
            "divinationAct":{"tips":true,"forAdvert":true,"popup":1},)" +
                                        std::string(chest) + "}}");
        EXPECT_EQ(visibleDots(), (std::vector{true, true, true})) << chest;
        // The same rewards would open windows by themselves if they were free. Because they cost
        // an ad, they must be left to the player.
        EXPECT_EQ(closeWindows(), "");
    }
    // Without ads, these rewards can't be had, so the same reply must no longer produce any mark.
    PM.advOpen = false;
    EXPECT_EQ(visibleDots(), (std::vector{false, false, false}));
}

TEST_F(HallTest, OffersHaveADotUntilOpenedThatDay) {
    hall().bg.setVisible("btn_vipFreeAd", true);
    hall().bg.setVisible("btn_newPeopleReward", true);
    PD::showVipEntrance = true;
    hall().refushHall();
    driver.wait(1);
    closeWindows();
    EXPECT_TRUE(driver.shown("btn_vipFreeAd/redpoint"));
    EXPECT_TRUE(driver.shown("btn_newPeopleReward/redpoint"));
    // It is enough that the windows were open once. They are closed immediately, and nothing is
    // bought in them.
    for (const char* offer : {"VipFreeAdPanel", "NewPeopleRewardPanel"}) Panels::open(offer);
    closeWindows();
    MainScene::gotoScene(MainScene::skip);
    MainScene::gotoScene(MainScene::hall);
    driver.wait(3);
    closeWindows();
    // The new hall decides by itself which offers to show. They are made visible again, so that a
    // missing dot can't be explained by a hidden button.
    hall().bg.setVisible("btn_vipFreeAd", true);
    hall().bg.setVisible("btn_newPeopleReward", true);
    EXPECT_FALSE(driver.shown("btn_vipFreeAd/redpoint"));
    EXPECT_FALSE(driver.shown("btn_newPeopleReward/redpoint"));
}

TEST_F(HallTest, ReplacesASkinOnLoanWhenItExpires) {
    constexpr int kEvolved = 3, kOnLoan = 5;
    // Puts on a skin while the server's list contains just `owned`. The known skins are cleared
    // first, so that the game has to judge by the scripted list.
    auto wear = [&](int skin, const std::string& owned) {
        PD::clearSkinDatas();
        scriptReply("fight_list", R"({"code":0,"data":{"list":[)" + owned + "]}}");
        app.sent();
        PD::setSkinID(skin);
        driver.wait(1);
    };
    // The list names the skin by its base id 2 and shows it as 3. The game must compare showId as
    // well, or it would take the evolved form for a skin that isn't owned.
    wear(kEvolved, R"({"id":2,"showId":3})");  // an evolved form of a permanent skin
    EXPECT_FALSE(app.takeSent("set_skin"));
    wear(kOnLoan, R"({"id":5,"expirationTime":30})");
    // One second has passed in wear(), so this makes 29 of the 30 seconds. The next wait leads
    // past the end of the loan.
    driver.wait(28);
    EXPECT_EQ(PD::user.skinID, kOnLoan);
    driver.wait(2);
    EXPECT_EQ(PD::user.skinID, 1);
    EXPECT_TRUE(app.takeSent("set_skin*\"skinId\":1,\"type\":1"));
    // A skin that is missing from the loaded list is replaced at once, without waiting for an
    // expiry.
    wear(kOnLoan, "");
    EXPECT_EQ(PD::user.skinID, 1);

    // A skin that has just been won stays while the list can't be loaded.
    EXPECT_EQ(play("fail fight_list"), "");
    PD::setSkinID(kOnLoan);
    driver.wait(2);
    EXPECT_EQ(PD::user.skinID, kOnLoan);
    // Supplies the expiry that the failed list couldn't. Five seconds later, the ordinary
    // replacement has to happen after all.
    PD::setSkinDatas(kOnLoan, {{"expirationTime", 5}});
    PD::setSkinID(kOnLoan);
    driver.wait(7);
    EXPECT_EQ(PD::user.skinID, 1);  // its expiry is known now
}

TEST_F(HallTest, ShowsADotWhileAReviveCardIsFree) {
    // Offer "a" is free up to three times, with `exchanged` of them used and `seconds` left until
    // the next. Offer "b" is closed and must not cause a dot.
    auto offers = [](int exchanged, int seconds) {
        return R"({"code":0,"data":{"a":{"isOpen":"1","type":1,"limit":"3","exchangeNum":)" +
               std::to_string(exchanged) + R"(,"exchangeTime":)" + std::to_string(seconds) +
               R"(},"b":{"isOpen":"0","type":1,"limit":"-1"}}})";
    };
    auto showsDotFor = [&](const std::string& body) {
        scriptReply("getConf", body);
        Events::dispatch(TM::UPDATE_REVIVE_CARD);
        driver.wait(0.3);
        return driver.shown("btn_reviveCard/Panel_redp/redpoint");
    };
    PM.advOpen = false;
    // The card costs an ad, so there is no dot while ads are switched off, even with all three
    // exchanges left.
    EXPECT_FALSE(showsDotFor(offers(0, 0)));
    PM.advOpen = true;
    EXPECT_TRUE(showsDotFor(offers(0, 0)));
    EXPECT_FALSE(showsDotFor(offers(3, 0)));
    EXPECT_FALSE(showsDotFor(offers(1, 20)));
    // The answer for the time after the countdown. It is scripted now, because the hall requests
    // the offers again by itself when the 20 seconds are over.
    scriptReply("getConf", offers(1, 0));
    // Together with the 0.3 seconds above, this makes 18.3 of the 20 seconds. The following 3
    // seconds lead past the end.
    driver.wait(18);
    EXPECT_FALSE(driver.shown("btn_reviveCard/Panel_redp/redpoint"));
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_reviveCard/Panel_redp/redpoint"));
    showsDotFor(R"({"code":0,"data":{}})");
    EXPECT_FALSE(driver.shown("btn_reviveCard"));
}

TEST_F(HallTest, ShowsEntrancesWhenARefusedRequestWasRepeated) {
    for (const char* link : {"sign_index", "getConf"})
        play(std::string("reply ") + link + R"( {"code":7,"message":"忙"})");
    // Builds a hall whose first requests are refused. The entrances depend on these answers, so
    // they are missing until a repeated request succeeds.
    MainScene::gotoScene(MainScene::skip);
    MainScene::gotoScene(MainScene::hall);
    driver.wait(5);
    EXPECT_FALSE(driver.shown("btn_reviveCard"));
    play("clear");
    // Nothing here asks for the data again. The hall must have kept repeating the refused requests
    // on its own.
    driver.wait(4);
    EXPECT_TRUE(driver.shown("btn_sign"));
    EXPECT_TRUE(driver.shown("btn_reviveCard"));
}

TEST_F(HallTest, BackKeyClosesWindowsAndThenAsksToExit) {
    int quitCount = 0;
    // Counts instead of ending the game, so that the test can go on after the last press.
    app.phone().quit = [&] { ++quitCount; };
    // Each press must be reported to the phone, no matter whether it closes a window, answers a
    // question or leaves the game.
    auto press = [this] {
        driver.key("back");
        driver.wait(0.5);
        EXPECT_TRUE(app.takeSent("onBack"));
    };
    auto asksToExit = [] { return MainScene::root()->child("DialogPanel") != nullptr; };
    // Each press taps the X of one window, the topmost first.
    for (int i = 0; i < 2; ++i) Panels::open("MailPanel");
    driver.wait(1);
    press();
    EXPECT_EQ(layer()->children().size(), 1u);
    press();
    EXPECT_EQ(closeWindows(), "");
    // Some windows ask whether to leave the game. A press that has closed one of them doesn't ask.
    for (int i = 0; i < 2; ++i) Panels::open("ChangeFamilySetting");
    driver.wait(1);
    for (const size_t remaining : {1u, 0u}) {
        press();
        // The window below must survive the press that closes the upper one. Otherwise both would
        // disappear at the first press, or the question would appear too early.
        EXPECT_EQ(layer()->children().size(), remaining);
        EXPECT_FALSE(asksToExit());
    }
    // If the phone doesn't handle the key, the game asks. The next press answers no, and closes nothing below the
    // question.
    AM::showCommonAward(Json{{"gold", 10}});
    driver.wait(2);
    play("reply onBack {}");
    press();
    EXPECT_TRUE(asksToExit());
    play("clear");
    press();
    EXPECT_FALSE(asksToExit());
    // The reward is still open: the press that answered the question didn't also confirm the
    // window below it.
    EXPECT_TRUE(driver.shown("sureBtn"));
    press();
    Panels::open("Gallery");  // this window handles the key itself
    driver.wait(0.5);
    press();
    EXPECT_EQ(quitCount, 0);
    // The press before was used up by the gallery. Now nothing is left to close, so the key
    // reaches the end of the game.
    press();
    EXPECT_EQ(quitCount, 1);
}

// The key taps the button that only confirms, never one beside it. The question whether to leave the game never
// appears, not even for one frame.
TEST_F(HallTest, BackKeyConfirmsRewardsWithoutAnX) {
    using Rows = std::vector<RewardRow>;
    std::string calls;
    // Creates a callback that notes its name. Comparing the collected text shows which callbacks
    // ran, how often and in which order.
    auto record = [&](const char* call) { return [&calls, call] { calls += call; }; };
    const RewardRow chest = Json::list({TM::PROP_TYPE, 44001, 1}), skin = Json::list({TM::SKIN_TYPE, 3}),
                    coins = Json::list({TM::HEART_COIN, 10});
    auto show = [&](Rows rows, RewardPara para) {
        para.callback = record("seen ");
        RewardMg::showReward(std::move(rows), std::move(para));
    };
    // `presses` is the number of back keys until everything is closed, and `calls` what the
    // callbacks must have noted by then.
    const struct {
        std::function<void()> open;
        int presses;
        const char* calls;
    } cases[] = {
        {[&] { show({chest}, {.frame = RewardMg::grid}); }, 1, "seen "},
        {[&] {
             // Beside the button that confirms, this window has one that draws again. If the key
             // hit that one, "again " would be noted.
             show({coins}, {.frame = RewardMg::grid, .addBtnData = {{"再抽一次", record("again ")}}});
         },
         1, "seen "},
        {[&] {
             // The new skin and the coins appear in two windows, one after the other. The callback
             // belongs to the whole reward, so it runs after the second one.
             show({skin, coins}, {});
         },
         2, "seen "},
        {[&] { RewardMg::showNewSkin({skin}, [&](std::optional<bool> used) { calls += used ? "worn " : "left "; }); },
         1, "left "},
        {[&] { AM::showSkinThemeInfo(MainScene::root(), 3, {.callback = record("looked "), .isEvaluate = false}); }, 1,
         "looked "},
    };
    for (const auto& testCase : cases) {
        SCOPED_TRACE(&testCase - cases);
        calls.clear();
        testCase.open();
        driver.wait(3);
        app.sent();
        for (int press = 0; press < testCase.presses; ++press) {
            // Checked before each press, so a reward that needs two of them must not report its
            // end after the first.
            EXPECT_EQ(calls, "");
            driver.key("back");
            // There is deliberately no wait before this line: the question must be absent in the
            // very frame of the key.
            EXPECT_FALSE(MainScene::root()->child("DialogPanel"));
            driver.wait(1);
        }
        EXPECT_EQ(calls, testCase.calls);
        EXPECT_FALSE(hall().isCovered());
        // Closing a reward must not request anything from the server, such as another draw or a
        // change of skin.
        for (const std::string& line : app.sent()) EXPECT_THAT(line, testing::Not(testing::HasSubstr("link ")));
    }
    // A reward can't be closed before its button has appeared.
    show({coins}, {.frame = RewardMg::grid});
    driver.wait(0.3);
    driver.key("back", 1);
    EXPECT_FALSE(MainScene::root()->child("DialogPanel"));
    driver.wait(1);
    EXPECT_TRUE(driver.shown("sureBtn"));
}

TEST_F(HallTest, BackKeyQuitsTheGameOnTheDesktop) {
    app.phone().options().platform = Platform::ios;
    driver.key("back");
    EXPECT_FALSE(app.engine().isQuitting());
    app.phone().options().platform = Platform::windows;
    driver.key("back");
    EXPECT_TRUE(app.engine().isQuitting());
    // Covers both presses. On these platforms, the game doesn't pass the key on to a phone.
    EXPECT_FALSE(app.takeSent("onBack"));
}

// The page only returns what it knows. The reward is for following the game's account there.
TEST_F(HallTest, AppliesSettingsAndRewardFromThePhonesSettingsPage) {
    // These values are the opposite of those in the reply, so that each check below proves a
    // change.
    PM.gameLeftOrRight = 0;
    PM.isGameLength = false;
    PM.redpacketFeedbackStatus = true;
    const double coins = PD::user.coin, diamonds = PD::user.diamond, cards = PD::packet.reviveCard;
    scriptReply("goToSetting", R"({"gameLeftOrRight":1,"isGameLength":true,"red_packet_feedback_status":false,
        "killEffectType":2,"concernWX":{"gold":"300","diamonds":4,"prop":[{"id":45001,"num":2}]}})");
    tap("btn_set");
    driver.wait(0.2);
    // The reward is credited as soon as the page returns, before the window that shows it. The
    // gold arrives as text and is added as a number all the same.
    EXPECT_EQ(PD::user.coin, coins + 300);
    EXPECT_EQ(PD::user.diamond, diamonds + 4);
    EXPECT_EQ(PD::packet.reviveCard, cards + 2);
    driver.wait(2);
    EXPECT_EQ(driver.text("rewardPanel3"), "x4 钻石 x300 金币 x2 复活卡 确定");
    EXPECT_TRUE(PD::concernWXData.isReceive);
    tap("rewardPanel3/sureBtn");
    // The page may return nothing, or an empty reward. Neither may open a window or reset a
    // setting from the first visit.
    for (const char* settings : {"{}", R"({"concernWX":{}})"}) {
        scriptReply("goToSetting", settings);
        tap("btn_set");
        driver.wait(1);
        EXPECT_FALSE(driver.shown("rewardPanel3"));
        EXPECT_EQ(PM.gameLeftOrRight, 1);
        // The sound and vibration settings were in none of the replies. A missing field must leave
        // them on and not count as false.
        EXPECT_TRUE(PM.isGameLength && PM.isPlayMusic && PM.isPlayEffect && PM.isPlayVibrate);
        EXPECT_FALSE(PM.redpacketFeedbackStatus);
        EXPECT_EQ(PD::user.killEffectType, 2);
    }
}

// --- The windows that open by themselves
TEST_F(HallTest, WindowsOpenInTheOrderOfTheirKinds) {
    PopQueue& pops = hall().pops;
    auto kinds = [&] {
        std::vector<int> result;
        for (const Pop& pop : pops.pending()) result.push_back(pop.kind);
        return result;
    };
    // The windows are added in a mixed order, because the queue has to sort them by kind.
    // MoonNotice occurs twice, to show what happens to duplicates.
    pops.addPopQueueLayer(Pop::MoonNotice, 1);
    pops.addPopQueueLayer(Pop::Sign);
    pops.addPopQueueLayer(Pop::MoonNotice, 2);
    pops.addPopQueueLayer(Pop::RealName);
    pops.addPopQueueLayer(Pop::MoneyPoster);
    EXPECT_THAT(kinds(), ElementsAre(Pop::MoneyPoster, Pop::RealName, Pop::Sign, Pop::MoonNotice));
    // A kind is queued once. The second MoonNotice replaced the data of the first, which is why
    // there are four entries and not five.
    EXPECT_EQ(pops.pending().back().data, Json(2));
    // With this off, the queue refuses FirstRechange but still accepts OneRechange. The size grows
    // from 4 to 5.
    PD::user.canAutoShowPop = false;
    pops.addPopQueueLayer(Pop::FirstRechange);
    pops.addPopQueueLayer(Pop::OneRechange);
    EXPECT_EQ(kinds().back(), Pop::OneRechange);
    EXPECT_EQ(kinds().size(), 5u);

    // Takes the two foremost entries away, so that the sign-in is next when the window has closed.
    pops.removePopQueueLayer(Pop::MoneyPoster);
    pops.removePopQueueLayer(Pop::RealName);
    Panels::open("GroupPanel");
    AM::showNextPop();
    driver.wait(2);
    EXPECT_EQ(closeWindows(), "GroupPanel");
    // There is no further call of showNextPop(). The closing of the last window makes the queue
    // continue.
    driver.wait(1);
    EXPECT_EQ(closeWindows(), "SignPanel");
    EXPECT_TRUE(PD::state.sign_pop);
}

TEST_F(HallTest, AsksForTheIdentityUntilItIsVerified) {
    // Only 1 and 2 count as settled. With 0, 3 and 4 the window must come again in every new hall.
    for (const auto& [status, asks] : {std::pair{0, true}, {1, false}, {2, false}, {3, true}, {4, true}}) {
        scriptReply("getIdentifyInfo", Json{{"code", 0}, {"data", {{"status", status}}}}.dump());
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        EXPECT_EQ(driver.shown("ReadNamePanel"), asks) << status;
        closeWindows();
    }
}

// It doesn't matter which node the window is in, or what closes it.
TEST_F(HallTest, NothingOpensByItselfOverAWindow) {
    // The windows are opened under different parents. They are functions and not nodes, because
    // each may only be created in its own round.
    for (const auto& open : std::vector<std::function<Node*()>>{
             [] { return DialogMg::showDialog("?"); }, [] { return Panels::open("ChatPanel", {}, MainScene::root()); },
             [this] { return Panels::open("VistorRecrdPanel", {}, hall().child("PushUserMesPanel")); },
             [] { return Panels::open("FamilyZdyMainPanel", {}, MainScene::panel()); },
             [] {
                 AM::propGetway({});
                 return MainScene::root()->child("KillSkinGet").get();
             }}) {
        Node* window = open();
        ASSERT_TRUE(window);
        SCOPED_TRACE(window->name());
        driver.wait(1);
        // The sign-in has already been shown in an earlier round. Without the reset, it wouldn't
        // open again.
        PD::state.sign_pop = false;
        hall().pops.addPopQueueLayer(Pop::Sign);
        AM::showNextPop();
        // The second window comes from the server and not from the hall's queue. It has to wait
        // for the same condition.
        app.push(std::to_string(Messages::GAME_PUSH_POPUP), Json{{"sceneId", int(PopScene::Main)},
                                                                 {"moduleId", int(ModuleId::FamilyEnterPanel)},
                                                                 {"id", 5},
                                                                 {"popupUniqId", "a"}});
        driver.wait(2);
        // None of the windows under test is in the layer that closeWindows() looks at. An empty
        // result means that nothing has joined them, and they are still open.
        EXPECT_EQ(closeWindows(), "");
        window->remove();
        driver.wait(1);
        const std::string first = closeWindows();
        driver.wait(1);
        // The order of the two sources isn't fixed, but they must not open together: then the
        // first entry would contain both names.
        EXPECT_THAT((std::vector{first, closeWindows()}), UnorderedElementsAre("SignPanel", "FamilyZdyEnterPanel"));
    }
}

TEST_F(HallTest, AllWindowsOfABusyDayOpenOneAfterTheOther) {
    // Supplies the screens that aren't linked into the test. Names that are already registered
    // keep their real window.
    for (const char* panel : {"moneyPoster", "LenRewardPanel", "FirstRechange", "Day7NoticePanel", "PigNoticePanel",
                              "MoonNoticePanel", "NiChangNoticePanel", "NewYearNoticePanel", "luckyXunbaoNoticePanel",
                              "LHPopPanel", "MatchSettle", "VipFreeAdOverPanel", "VipFreeAdPanel"})
        addFakeWindow(panel);
    PD::activityData2 = {Activity(Json{{"activity_id", 9}, {"actType", 26}, {"switch", true}})};
    PD::luckLotteryConfig.popupStatus = 1;
    PD::todayWatchAd.times = 4;
    PD::addAutoPopPanel("special_gift_bag");
    AM::saveLocalData("vip_expire_popup_" + PD::user.accid, Clock::local().day);
    // Makes almost every window due at once. Fields such as firGiftPopup and dailyPopup are 0 as
    // long as their window hasn't been shown that day.
    scriptReply("refresh_hall", R"({"code":0,"data":{"liveDailyReward":1,"firGiftPopup":0,"fineFoodPopup":0,
        "food":{"status":0},"noviceRemain":{"switch":1,"dailyPopup":0},"zqAct":{"switch":true,"dailyPopup":0},
        "divinationAct":{"popup":0},"matchSettle":{"id":1},"blackHoleMatchSettle":{"newSeason":{"seasonId":4}},
        "act_popup_show":1,"skin_lottery":{"status":1,"show":1},"yi_yuan":{"status":1,"popup":0,"unlock":true},
        "endless_rank_rewad":{"month":{"gold":7},"daily":{"diamonds":5}}}})");
    scriptReply("special_gift_bag", R"({"code":0,"data":{"endTime":"23:59"}})");
    // The poster isn't part of the hall's reply and has its own check. It is queued first here,
    // but its place in front comes from its kind.
    hall().pops.checkMoneyPoster();
    hall().refushHall();
    driver.wait(1);
    std::vector<std::string> windows;
    // Closing one window lets the next one open within a second. The loop ends after the first
    // second without a window. If two were open together, their names would form one entry, and
    // the comparison would fail.
    for (std::string next = closeWindows(); !next.empty(); next = closeWindows()) {
        windows.push_back(next);
        driver.wait(1);
    }
    // Two names occur twice. MatchSettlePanel belongs to the team season and to the black hole's,
    // and rewardPanel3 to the ranking of the month and of the day.
    EXPECT_THAT(windows, ElementsAre("moneyPoster", "LenRewardPanel", "FirstRechangePanel", "day7NoticePanel",
                                     "PigNoticePanel", "MoonNoticePanel", "luckyXunbaoNoticePanel", "LHPopPanel",
                                     "MatchSettlePanel", "rewardPanel3", "rewardPanel3", "VipFreeAdOverPanel",
                                     "VipFreeAdPanel", "ExclusiveOfferPanel", "oneYuanRecharge", "MatchSettlePanel"));
}

// The server sends the reward until the game has reported that it was seen.
TEST_F(HallTest, ShowsARankingRewardOnce) {
    // The balance is compared at the end with this copy, because showing a reward must not credit
    // it again.
    const Json before = Json::list({PD::user.coin, PD::user.diamond, PD::packet.reviveCard});
    const std::pair<std::string, const char*> rankings[] = {
        {R"("month":{"of":601,"gold":3000,"prop":[{"id":45001,"num":2}]})", "x3000 金币 x2 复活卡 无尽月榜奖励"},
        {R"("week":{"of":2922,"diamonds":40})", "x40 钻石 无尽周榜奖励"},
        {R"("daily":{"of":20444,"gold":500})", "x500 金币 无尽日榜奖励"}};
    for (const auto& [reward, shown] : rankings) {
        scriptReply("refresh_hall",
                    R"({"code":0,"data":{"endlessDailyReward":1,"endless_rank_rewad":{)" + reward + "}}}");
        hall().refushHall();
        driver.wait(1);
        // True for the first row alone, since `reward` refers to the member inside the array. The
        // chest's window opens once, although all three replies announce it.
        if (&reward == &rankings->first) {
            EXPECT_EQ(closeWindows(), "LenRewardPanel");
            driver.wait(1);
        }
        EXPECT_EQ(driver.text("rewardPanel3"), shown);
        EXPECT_EQ(closeWindows(), "rewardPanel3");
        // The server still sends the same reward. The game has to recognize it by its kind and its
        // number `of`.
        hall().refushHall();
        driver.wait(1);
        EXPECT_EQ(closeWindows(), "");
    }
    // the balance from the login already included it
    EXPECT_EQ(Json::list({PD::user.coin, PD::user.diamond, PD::packet.reviveCard}), before);

    PD::carnival.reward = {{"gold", 70}};  // from the carnival's ranking
    for (const bool isFirst : {true, false}) {
        hall().refushHall();
        driver.wait(3);
        // tap() returns whether the button was there. The carnival's reward must be gone after the
        // first round, although nothing here clears it.
        EXPECT_EQ(driver.tap("sureBtn"), isFirst);
    }
}

TEST_F(HallTest, ShowsARankingRewardInSpiteOfADamagedSave) {
    const std::string seenRewards = AM::serverKey("rankSeen_");
    // This can be parsed, but it is a list where the game expects an object. It must count as if
    // nothing had been seen.
    AM::saveLocalData(seenRewards, "[1,2]");
    scriptReply("refresh_hall", R"({"code":0,"data":{"endless_rank_rewad":{"daily":{"of":20444,"gold":500}}}})");
    hall().refushHall();
    driver.wait(1);
    EXPECT_EQ(closeWindows(), "rewardPanel3");
    // The damaged value isn't kept: it is replaced by an object with the number of the reward that
    // was just shown.
    EXPECT_EQ(AM::getLocalData(seenRewards), R"({"daily":20444})");
}

// The same account can win the reward of the same day on several servers.
TEST_F(HallTest, ShowsARankingRewardOnceOnEachServer) {
    const int64_t ownServer = AM::serverId;
    scriptReply("refresh_hall", R"({"code":0,"data":{"endless_rank_rewad":{"daily":{"of":20444,"gold":500}}}})");
    for (const auto& [server, window] : {std::pair(ownServer, "rewardPanel3"),
                                         {ownServer + 1, "rewardPanel3"},
                                         {ownServer, ""},
                                         {ownServer + 1, ""}}) {
        // The server's id is part of the key under which seen rewards are stored. The third and
        // fourth rounds return to servers whose reward has been seen.
        AM::serverId = server;
        hall().refushHall();
        driver.wait(1);
        EXPECT_EQ(closeWindows(), window) << server - ownServer;
    }
}

// After the first, the third and the fifth ad of a day. Each offer appears only once.
TEST_F(HallTest, OffersVipAfterSomeAds) {
    PD::showVipEntrance = true;
    // Forgets which offers this player has already seen. The number is stored under the account's
    // id and could come from an earlier test.
    AM::saveLocalData("pop_vip_" + PD::user.accid, 0);
    scriptReply("refresh_hall", R"({"code":0,"data":{}})");
    for (int adCount = 0; adCount <= 6; ++adCount) {
        PD::todayWatchAd.times = adCount;
        hall().refushHall();
        driver.wait(1);
        // Odd numbers are 1, 3 and 5, the steps with an offer. At 2, 4 and 6, the offer of the
        // step before has already been shown.
        EXPECT_EQ(closeWindows(), adCount % 2 ? "VipFreeAdPanel" : "") << adCount;
    }
}

// The app also goes to the background for ads and payments. The poster ignores these returns.
TEST_F(HallTest, CashPosterOpensAgainOnlyAfterTheAppWasAway) {
    PD::activityData2 = {Activity(Json{{"activity_id", 9}, {"actType", 26}, {"switch", true}})};
    // Asks the queue for its next window and closes it, so every call begins without a window. An
    // empty result means that the poster wasn't queued again.
    auto nextWindow = [&] {
        AM::showNextPop();
        driver.wait(0.5);
        return closeWindows();
    };
    hall().pops.checkMoneyPoster();
    EXPECT_EQ(nextWindow(), "moneyPoster");
    // First all three pages succeed, then each of them fails once. A failed ad or payment also
    // brings the app back and must be ignored like a successful one.
    for (const char* script : {"clear", "fail AD", "fail pay", "fail settle_QPAD"}) {
        SCOPED_TRACE(script);
        EXPECT_EQ(play(script), "");
        for (const char* page : {"AD", "settle_QPAD", "pay"}) {
            Machine::requestMsg(page, {{"productId", 1}}, [](const Reply&) {});
            driver.wait(1);
            EXPECT_EQ(nextWindow(), "") << page;
        }
    }
    // No page was requested this time, so the return after a minute counts as a real absence.
    driver.background(60);
    EXPECT_EQ(nextWindow(), "moneyPoster");

    PD::activityData2 = {
        Activity(Json{{"activity_id", 8}, {"actType", 27}, {"switch", true}})};  // another cash activity
    driver.background(60);
    EXPECT_EQ(nextWindow(), "moneyPoster");

    // A payment that never reports its end only accounts for one return.
    EXPECT_EQ(play("clear"), "");
    // The server drops the request, so its end is never reported, and the game can't tell when the
    // payment is over.
    app.runOnServer([](LocalServer& server) { server.script("pay", {.action = ServerScript::Action::drop}); });
    Machine::requestMsg("pay", {{"productId", 1}}, [](const Reply&) {}, {.withAnimi = false});
    driver.wait(1);
    // This first return is still attributed to the payment. If the mark stayed set, the return
    // below would be ignored too.
    EXPECT_EQ(nextWindow(), "");
    driver.background(60);
    EXPECT_EQ(nextWindow(), "moneyPoster");
}

// --- Locks
TEST_F(HallTest, UnlocksAModeAndShowsItsGuide) {
    PD::setFuncState(Func::GameTeam, State::Locked, {.tip = "玩三局无尽模式"});
    EXPECT_EQ(driver.text("lockAnimi_team"), "玩三局无尽模式");
    PD::setFuncState(Func::GameTeam, State::Locked, {.tip = "玩一局无尽模式"});
    PD::notifyFuncState();
    EXPECT_EQ(driver.text("lockAnimi_team"), "玩一局无尽模式");  // on the same padlock
    EXPECT_EQ(windowsAfterTap("modeZd"), "");
    EXPECT_EQ(driver.text("TipPanel"), "玩一局无尽模式");
    // Keeps the text from before the unlocking. The comparison below shows that the tip was part
    // of it, since its absence would otherwise prove nothing.
    const std::string lockedText = driver.text("modes");
    PD::setFuncState(Func::GameTeam, State::Guide);
    AM::showNextPop();
    driver.wait(0.5);
    EXPECT_NE(lockedText.find("玩一局无尽模式"), std::string::npos);
    EXPECT_EQ(driver.text("modes").find("玩一局无尽模式"), std::string::npos);  // the padlock is opening
    // Touches are blocked while the padlock opens, so that the player can't enter the mode ahead
    // of its guide. The guide's window must release them again.
    EXPECT_TRUE(driver.shown("swallowTouch"));
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    EXPECT_FALSE(driver.shown("swallowTouch"));
    driver.tapAt({450, 700});  // outside of the mode's card
    driver.wait(0.5);
    // Closing the guide only marks it as seen. The state reaches FirstIn and not End, because the
    // mode hasn't been visited yet.
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::FirstIn);
    EXPECT_EQ(windowsAfterTap("modeZd"), "GroupPanel");
}

// The result of an earlier match may reach the server after the login.
TEST_F(HallTest, UnlocksAModeAfterALateReply) {
    PD::setFuncState(Func::GameTeam, State::Locked, {.tip = "玩一局无尽模式"});
    PD::reloadAccount();
    driver.wait(3);
    // The reload replaces the stale lock by what the server works out from the account. Which of
    // the open states follows doesn't matter here.
    EXPECT_NE(PD::getFuncState(Func::GameTeam), State::Locked);
}

TEST_F(HallTest, ShowsNoEmptyToastBeforeTheGuide) {
    PD::setFuncState(Func::GameTeam, State::Guide, {.tip = ""});
    EXPECT_EQ(windowsAfterTap("modeZd"), "");
    EXPECT_FALSE(driver.shown("TipPanel"));
}

TEST_F(HallTest, GuidesHandDoesNotCoverTheModesName) {
    PD::pigOpenState.status = PD::PigOpenState::running;
    for (const auto& [mode, card, guide] :
         {std::tuple{Func::GameTeam, "modeZd", "TeamGuidePanel"}, {Func::ActFood, "modeFood", "FoodGuidePanel"}}) {
        // The guide belongs to the change from locked to unlocked, so the lock has to be set
        // first.
        PD::setFuncState(mode, State::Locked);
        PD::setFuncState(mode, State::Guide);
        AM::showNextPop();
        ASSERT_TRUE(driver.waitFor(guide)) << driver.why();
        const Node *name = driver.node(card)->find("title"), *hand = driver.node(guide)->find("arm");
        // The hand and the name have different parents, so both are compared in world coordinates.
        // The hand's origin must be below the lowest quarter of the name, because y grows upwards.
        EXPECT_LT(hand->worldPoint({}).y, name->worldPoint({0, name->height() / 4}).y) << card;
        driver.tapAt({450, 700});
        driver.wait(0.5);
    }
}

// A tap on a touchpad may begin and end within one frame.
TEST_F(HallTest, AVeryShortTapOnTheGuideOpensTheMode) {
    PD::setFuncState(Func::GameTeam, State::Locked);
    PD::setFuncState(Func::GameTeam, State::Guide);
    AM::showNextPop();
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    const Vec2 card = driver.node("modeZd")->worldPoint({60, 60});
    // The two events are fed in directly, with no frame between them. Both are waiting when the
    // next wait processes the input.
    Input::touch(0, TouchPhase::began, card);
    Input::touch(0, TouchPhase::ended, card);
    driver.wait(0.5);
    EXPECT_EQ(closeWindows(), "GroupPanel");
}

TEST_F(HallTest, ModesWithoutAGuideUnlockAtOnce) {
    PD::setFuncState(Func::GameDld, State::Locked, {.tip = "再玩3局解锁"});
    EXPECT_TRUE(driver.shown("lockAnimi_dld"));
    PD::setFuncState(Func::GameDld, State::Guide);
    // No call of showNextPop() is needed: without a guide, there is no window to queue, and the
    // padlock opens by itself.
    driver.wait(3);
    EXPECT_FALSE(driver.shown("lockAnimi_dld"));
}

// The server may unlock a mode completely before its guide was shown. The guide must not reset the mode's state.
TEST_F(HallTest, GuideDoesNotSetBackAnOpenMode) {
    PD::setFuncState(Func::GameTeam, State::Locked);
    PD::setFuncState(Func::GameTeam, State::End);
    // The guide is still shown, although the state is already End. Its closing would normally set
    // FirstIn, which would be a step backwards here.
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    driver.tapAt({450, 700});
    driver.wait(0.5);
    EXPECT_EQ(closeWindows(), "");
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::End);
}

// Otherwise, the finger would make the player tap the window that covers the mode.
TEST_F(HallTest, GuidesWaitUntilNothingCoversTheHall) {
    // Both states are tried, because the server may report a mode as unlocked with its guide
    // pending or already as ready for the first visit.
    for (int unlocked : {State::Guide, State::FirstIn}) {
        for (int mode : {Func::GameTeam, Func::DEVOUR}) PD::setFuncState(mode, State::Locked);
        tap("btn_bag");
        for (int mode : {Func::GameTeam, Func::DEVOUR}) PD::setFuncState(mode, unlocked);
        AM::showNextPop();
        driver.wait(3);
        EXPECT_EQ(closeWindows(), "backPackPanel");
        for (const char* guide : {"TeamGuidePanel", "SurviveGuidePanel"}) {  // one after the other
            ASSERT_TRUE(driver.waitFor(guide)) << driver.why();
            driver.wait(2);
            // Two guides are due. The second must wait for the first to close, or two hands would
            // point at different modes.
            EXPECT_EQ(layer()->children().size(), 1u);
            driver.tapAt({450, 700});
            driver.wait(0.5);
        }
    }
}

TEST_F(HallTest, GuideWaitsForAWindowThatOpenedDuringTheUnlocking) {
    PD::setFuncState(Func::DEVOUR, State::Locked);
    PD::setFuncState(Func::DEVOUR, State::Guide);
    AM::showNextPop();
    driver.wait(0.3);  // while the padlock opens
    Panels::open("MailPanel");
    driver.wait(4);
    // Only the mail is open. The guide was already on its way when the mail appeared, so it has to
    // check again after the padlock's animation.
    EXPECT_EQ(layer()->children().size(), 1u);
    tap("btn_close");
    EXPECT_TRUE(driver.waitFor("SurviveGuidePanel")) << driver.why();
}

TEST_F(HallTest, GuideWaitsUntilARewardIsClosed) {
    PD::setFuncState(Func::DEVOUR, State::Locked);
    AM::showCommonAward(Json{{"gold", 10}});
    PD::setFuncState(Func::DEVOUR, State::Guide);
    AM::showNextPop();
    driver.wait(3);
    // The reward isn't in the layer of windows, so the result is empty although it is still open.
    // The guide must take windows outside of that layer into account, too.
    EXPECT_EQ(closeWindows(), "");
    tap("sureBtn");
    EXPECT_TRUE(driver.waitFor("SurviveGuidePanel")) << driver.why();
}

TEST_F(HallTest, NoWindowOpensBeforeTheNextMatch) {
    addFakeWindow("LenRewardPanel");
    scriptReply("refresh_hall", R"({"code":0,"data":{"endlessDailyReward":1}})");
    scriptReply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":5}})");
    // The answer about the identity arrives when the offer is already there. It must not bring up
    // a second window.
    EXPECT_EQ(play("delay getIdentifyInfo 1"), "");
    auto playOn = [&] {
        PM.fightMode = fightMode_dj;
        MainScene::gotoScene(MainScene::fight);
        // Keeps the mode across the change of scene. The hall then finds that an endless match was
        // played and prepares the next one.
        PM.clearFightMode = false;
        MainScene::gotoScene(MainScene::hall);
        driver.wait(3);
        // The offer must be alone, although the chest's reward is due as well. ASSERT only leaves
        // this lambda, not the test.
        ASSERT_EQ(layer()->children().size(), 1u);
        EXPECT_TRUE(layer()->child("EndlessSkinSYPanel"));
    };
    playOn();
    layer()->child<BaseGame>("EndlessSkinSYPanel")->decide();
    ASSERT_TRUE(reach("skip"));

    EXPECT_EQ(play("fail fight_start"), "");  // the player stays, so the window opens now
    playOn();
    layer()->child<BaseGame>("EndlessSkinSYPanel")->decide();
    driver.wait(1);
    // The chest's window was held back and not discarded. It opens as soon as it is clear that no
    // match follows.
    EXPECT_EQ(closeWindows(), "LenRewardPanel");
}

TEST_F(HallTest, LockedModesOfTheMoreWindowShowTheirCondition) {
    for (const auto& [mode, button] : {std::pair(int(Func::BAPING), "btn_pipe"),
                                       {int(Func::CLASSICS), "btn_classic"},
                                       {int(Func::GameSurvive), "btn_survival"}}) {
        // Each tip contains the name of its button, so a toast left over from the previous round
        // couldn't pass for the right one.
        PD::setFuncState(mode, State::Locked, {.tip = std::string(button) + "再玩几局", .notify = 0});
        Panels::open("MorePanel");
        driver.wait(0.5);
        tap(button);
        driver.wait(0.3);
        EXPECT_EQ(driver.text("TipPanel"), std::string(button) + "再玩几局");
        EXPECT_EQ(closeWindows(), "MorePanel");
        driver.wait(2.5);
        EXPECT_EQ(app.state(), "hall") << button;
    }
}

TEST_F(HallTest, ShowsTheSkinHousesGuideOnce) {
    PD::setFuncState(Func::ActSkinHouse, State::Guide);
    ASSERT_TRUE(driver.waitFor("ActSkinHouseGuidePanel"));
    EXPECT_NE(driver.text("ActSkinHouseGuidePanel"), "");
    driver.tapAt({450, 700});  // outside of the skin house's button
    driver.wait(3);
    // The guide is gone, and the three seconds show that it doesn't come back, although the
    // entrance hasn't been visited yet.
    EXPECT_EQ(closeWindows(), "");
    EXPECT_EQ(PD::getFuncState(Func::ActSkinHouse), State::FirstIn);
}

TEST_F(HallTest, LockedEntrancesShowAPadlock) {
    showAllEntrances();
    const Node& bar = *hall().bg.node("rightBottom/Image_bg");
    int locks = 0;
    auto check = [&](const Entrance& row, Node* button) {
        Node* padlock = button->find("lock").get();
        // Entrances that can't be locked, or that have no picture of a padlock, are skipped. The
        // count at the end keeps the test from passing when this applies to nearly all of them.
        if (!row.lock || !padlock) return;
        ++locks;
        for (const auto& [state, locked, dots] : {std::tuple{int(State::Locked), true, false},
                                                  {int(State::FirstIn), false, true},
                                                  {int(State::End), false, true}}) {
            PD::setFuncState(row.lock, state, {.notify = PD::funcLockNotifyEnums::NotifyClient});
            EXPECT_EQ(padlock->visible(), locked) << row.node << button->name();
            if (Node* mark = button->find("Image_new").get()) {
                EXPECT_EQ(mark->visible(), state == State::FirstIn);
            }
            if (Node* dotHolder = button->find("Panel_redp").get()) {
                // Checks the holder and not the dot. A locked entrance may have news, but must not
                // advertise them before it can be opened.
                EXPECT_EQ(dotHolder->visible(), dots);
            }
            if (auto* icon = dynamic_cast<Skeleton*>(button->find("spineEff").get())) {
                // The icon is darkened in exactly the states in which the padlock is visible.
                EXPECT_EQ(icon->tint() == Color(80, 80, 80), locked) << row.node << button->name();
            }
        }
    };
    for (const Entrance& row : kEntrances) check(row, hall().bg.node(row.node));
    for (const BarEntrance& row : kBarEntrances) {
        check(row.entrance, bar.find(row.name));
        EXPECT_EQ(driver.text(row.name + std::string("/text")), row.text);
    }
    EXPECT_GT(locks, 10);
}

// A window covers the whole screen, and its buttons stay in the corners.
TEST_F(HallTest, WindowsFitEachShapeOfScreen) {
    std::map<std::string, Vec2> corners;
    for (const Size frame : {Size{1334, 750}, {2340, 1080}, {2048, 1536}}) {
        Stage::setWindowSize(int(frame.width), int(frame.height));
        for (const auto& [panel, closeButton, cover] : {std::tuple{"MorePanel", "btn_close", "touch"},
                                                        {"revivePanel", "btn_cancel", ""},
                                                        {"SignPanel", "btn_close", ""},
                                                        {"VipFreeAdPanel", "Button_close", ""}}) {
            Node* window = Panels::open(panel);
            ASSERT_TRUE(window);
            driver.wait(1);
            // The distance of the button from the upper right corner of the screen. Unlike its
            // position, it can be compared between screens of different sizes.
            const Vec2 corner =
                Vec2{Stage::size().width, Stage::size().height} - window->find(closeButton)->worldPoint({0, 0});
            // The first shape, which is the design size, stores its distance. For the other
            // shapes, try_emplace leaves the stored value alone and returns it as the expected
            // one.
            const Vec2 expected = corners.try_emplace(panel, corner).first->second;
            EXPECT_NEAR(corner.x, expected.x, 0.1) << panel << frame.width;
            EXPECT_NEAR(corner.y, expected.y, 0.1) << panel << frame.width;
            if (*cover) {
                // Only a window with such a node is checked here. It must fill the stage from its
                // origin, or touches beside the window would reach the hall.
                EXPECT_EQ(window->find(cover)->size(), Stage::size());
                EXPECT_EQ(window->find(cover)->worldPoint({0, 0}), Vec2());
            }
            closeWindows();
        }
    }
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(HallTest, MarksAnUnlockedEntranceUntilItsFirstVisit) {
    PD::setFuncState(Func::ActRank, State::Locked);
    EXPECT_TRUE(driver.shown("btn_rank/lock"));
    // This entrance has no guide window to wait for. After the padlock has opened, the state moves
    // on to FirstIn by itself, and the mark for something new takes the padlock's place.
    PD::setFuncState(Func::ActRank, State::Guide);
    driver.wait(2);
    EXPECT_EQ(PD::getFuncState(Func::ActRank), State::FirstIn);
    EXPECT_FALSE(driver.shown("btn_rank/lock"));
    EXPECT_TRUE(driver.shown("btn_rank/Image_new"));
    PD::setFuncState(Func::ActRank, State::End);
    EXPECT_FALSE(driver.shown("btn_rank/Image_new"));
}
}  // namespace
