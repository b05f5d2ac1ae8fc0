// The hall: its entrances and their locks, the ways into the modes, what it asks the server for, and where a player is
// led who comes back.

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
#include "tests/logged_in.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
constexpr double kGuard = 0.6;  // a little more than guarded taps must lie apart

// Windows of features that come later are opened by name; here each is just a place.
class Window : public BaseGame {
public:
    explicit Window(Json para) : para(std::move(para)) {}
    const Json para;
};

void furnish(const char* panel) {
    if (!Panels::has(panel)) Panels::Entry(panel, [](const Json& para) { return make<Window>(para); });
}

struct Furnished {  // before the hall is built, which leaves out the marks that would lead nowhere
    Furnished() {
        for (const char* panel :
             {"GroupPanel", "DevourPanel", "TowerPanel", "ScuffleDifficultyPanel", "PigSkipPanel", "SignPanel",
              "LengthRewardPanel", "ConcernWXPanel", "ActCenterPanel", "SkinShop", "PassPortPanel"})
            furnish(panel);
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows)
                if (row.panel) furnish(row.panel);
        for (const BarEntrance& row : kBarEntrances)
            if (row.way.panel) furnish(row.way.panel);
    }
};

class HallTest : private Furnished, public LoggedIn {
protected:
    HallTest() {
        PD::specialGiftBagData = {{"id", 1}};
        reply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":0}})");
        opened();  // the day's sign-in
        driver.wait(0.1);
    }

    HallPanel& hall() { return *HallPanel::current(); }
    Node* layer() { return Panels::layer(); }
    std::string opened() {  // the names of the windows over the hall, which are closed then
        std::string names;
        std::vector<Ref<Node>> windows = layer()->children();
        for (const Ref<Node>& window : windows) names += (names.empty() ? "" : " ") + window->name(), window->remove();
        return names;
    }
    void tap(const std::string& button) { EXPECT_TRUE(driver.tap(button)) << driver.why(); }
    std::string tapped(const std::string& button) {
        tap(button);
        driver.wait(kGuard);
        return opened();
    }
    void showAll() {
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().bg.setVisible(row.node, true);
        hall().sortBtns();
    }
    Json paraOf(const char* window) {
        auto found = layer()->child<Window>(window);
        return found ? found->para : Json();
    }
    void reply(const std::string& link, const std::string& body) { EXPECT_EQ(play("reply " + link + " " + body), ""); }
};

TEST_F(HallTest, EachEntranceLeadsToItsWindow) {
    showAll();
    auto check = [&](const Entrance& row, const std::string& button, int lock) {
        house.sent();
        if (lock) {
            PD::setFuncState(lock, State::Locked, {.tip = "再玩几局", .notify = PD::funcLockNotifyEnums::DonotNotify});
            EXPECT_EQ(tapped(button), "") << button;
            EXPECT_EQ(driver.text("TipPanel"), "再玩几局") << button;
            PD::setFuncState(lock, State::End, {.notify = PD::funcLockNotifyEnums::DonotNotify});
            driver.wait(2);
        }
        const std::string windows = tapped(button);
        if (row.panel && !row.open) {
            EXPECT_NE(windows, "") << button;
        }
        if (row.trackedPage) {
            EXPECT_TRUE(house.takeSent(std::to_string(row.trackedPage))) << button;
        }
    };
    for (const auto* rows : {&kEntrances, &kCornerEntrances})
        for (const Entrance& row : *rows) check(row, row.node, row.lock);
    for (const BarEntrance& row : kBarEntrances) check(row.way, row.name, row.way.lock);
}

TEST_F(HallTest, SomeEntrancesGoTheirOwnWay) {
    showAll();
    EXPECT_EQ(tapped("btn_sign"), "SignPanel");
    EXPECT_EQ(tapped("funcUp/coin"), "ActCenterPanel");
    EXPECT_TRUE(house.takeSent("1200401"));
    tap("btn_set");
    EXPECT_TRUE(house.takeSent("goToSetting*killEffectType"));
    driver.wait(kGuard);
    opened();
    PD::concernWXData.isGuide = false;
    for (const bool first : {true, false}) {
        EXPECT_EQ(tapped("btn_gzyl"), "ConcernWXPanel");
        EXPECT_EQ(house.takeSent(R"(link setGuide {"type":2)"), first);
    }

    // The family's tap counts while it is locked, too, as another one.
    for (auto [state, counted] : {std::pair{State::Locked, "1630001 click 2"}, {State::End, "1630001 click 1"}}) {
        PD::setFuncState(Func::FAMILY, state);
        house.sent();
        tap("btn_family");
        EXPECT_TRUE(house.takeSent(counted)) << counted;
        driver.wait(kGuard);
    }
    EXPECT_EQ(opened(), "ApplyFamilyPanel");

    // An offer that has run out takes its entrance along.
    PD::specialGiftBagData = {};
    EXPECT_EQ(tapped("btn_exclusiveOffer"), "");
    EXPECT_FALSE(driver.shown("btn_exclusiveOffer"));

    tap("btn_bindAccount");
    EXPECT_TRUE(house.takeSent("bind_Account"));
}

TEST_F(HallTest, EntrancesStandInColumnsBesideTheModes) {
    Node* column = hall().bg.node("Panel_right");
    for (const Ref<Node>& button : column->children()) button->setVisible(false);
    std::vector<Vec2> places;
    for (size_t i = 0; i < 11; ++i) column->children()[i]->setVisible(true);
    hall().sortBtns();
    EXPECT_EQ(hall().bg.node("modes")->box().right(), 1084);  // the eleventh stands above them
    column->children()[11]->setVisible(true);
    hall().sortBtns();
    for (const Ref<Node>& button : column->children())
        if (button->visible()) places.push_back(button->position());
    EXPECT_EQ(places[0], (Vec2{1257, 580}));
    EXPECT_EQ(places[4], (Vec2{1257, 180}));
    EXPECT_EQ(places[5], (Vec2{1147, 580}));
    EXPECT_EQ(places[11], (Vec2{1037, 480}));
    EXPECT_LT(hall().bg.node("modes")->box().right(), 1037 - 45);

    ButtonBar& bar = hall().bar;
    EXPECT_EQ(hall().bg.node("rightBottom/Image_bg")->width(), 760);
    EXPECT_EQ(bar.getRBBtnBytag(ButtonBar::manghe)->x(), 660);
    for (int tag = ButtonBar::family; tag < ButtonBar::manghe; ++tag) bar.setRBBtnVisible(tag, false);
    EXPECT_EQ(bar.getRBBtnBytag(ButtonBar::manghe)->x(), 110);
    bar.setRBBtnVisible(ButtonBar::manghe, false);
    EXPECT_FALSE(driver.shown("rightBottom/Image_bg"));
    bar.setRBBtnVisible(ButtonBar::day7Btn, true);  // has no button
}

TEST_F(HallTest, TheModesNeverMeetTheGoldenButton) {
    for (const Size frame : {Size{1334, 750}, {1080, 1080}, {2048, 1536}, {2400, 1080}, {2520, 1080}}) {
        Stage::setFrame(int(frame.width), int(frame.height));
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        const auto& entrances = hall().bg.node("Panel_right")->children();
        for (const Ref<Node>& one : entrances) one->setVisible(false);
        for (const Ref<Node>& one : entrances) {  // one more each time
            one->setVisible(true);
            hall().sortBtns();
            EXPECT_LT(hall().bg.node("play")->box().right(), hall().bg.node("modes")->box().x)
                << one->name() << frame.width;
        }
    }
    Stage::setFrame(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(HallTest, SwitchesThatComeLateOpenTheirEntrances) {
    EXPECT_EQ(play("delay cloudControlSwitch 6"), "");
    EXPECT_EQ(play("push login {}"), "");
    driver.wait(4);
    ASSERT_EQ(house.state(), "hall");
    for (const char* entrance : {"btn_oneYuan", "btn_reviveCard"}) EXPECT_FALSE(driver.shown(entrance)) << entrance;
    driver.wait(5);
    for (const char* entrance : {"btn_oneYuan", "btn_reviveCard"}) EXPECT_TRUE(driver.shown(entrance)) << entrance;
}

TEST_F(HallTest, APlaceHasItsOwnMusic) {
    EXPECT_EQ(Sound::currentMusic(), "sound/bg.mp3");
    auto fair = make<Node>(), boat = make<Node>(), shop = make<Node>();
    for (const auto& [place, piece] : {std::pair{fair, "fair"}, {boat, "boat"}, {shop, "shop"}}) {
        layer()->addChild(place);
        AM::playMusicWhileOpen(place, piece);
        EXPECT_EQ(Sound::currentMusic(), std::string("sound/music/") + piece + ".mp3");
    }
    boat->remove();  // the one before closes after the next has opened
    EXPECT_EQ(Sound::currentMusic(), "sound/music/shop.mp3");
    shop->remove();
    EXPECT_EQ(Sound::currentMusic(), "sound/music/fair.mp3");
    AM::playMusic("sound/bgfight.mp3");  // for whoever leaves the place
    EXPECT_EQ(Sound::currentMusic(), "sound/music/fair.mp3");
    fair->remove();
    EXPECT_EQ(Sound::currentMusic(), "sound/bgfight.mp3");
}

// --- Into the modes
TEST_F(HallTest, TheEndlessModeBeginsOnce) {
    reply("endlessSkinShiyong", R"({"code":0,"data":{"matchId":"m7","trialSkinId":0,"skinLv":3,"skinAdd":{"a":1},
        "themeAdd":[{"id":1,"val":5}],"familyAdd":[{"id":1,"val":2},{"id":3,"val":4}]}})");
    reply("fight_start", R"({"code":0,"data":{"daily_rank":[{"score":900}],"special_config":{"notDead":7,"speEvent":1,
        "event1_time":2,"event1_moveCount":3,"event1_pos":"4","event2_time":5,"event3_time":6,"event3_len":8,"isHide":9},
        "noAdTime":30,"seeAdFreeTime":60,"isNew":1,"totalPlay":2}})");
    PD::setFuncState(Func::GameEndless, State::FirstIn);
    tap("modeWj");
    Hall::enterEndlessGame();  // nothing more comes of it
    ASSERT_TRUE(reach("skip"));
    EXPECT_EQ(PM.fightMode, fightMode_dj);
    EXPECT_EQ(PD::getFuncState(Func::GameEndless), State::End);
    EXPECT_TRUE(house.takeSent("fight_start*\"is_trial\":0"));
    EXPECT_FALSE(house.takeSent("fight_start"));
    EXPECT_EQ(PD::gameThemeAdd.dump(), R"([{"id":1,"val":7},{"id":3,"val":4}])");
    EXPECT_EQ(PD::gamemMatchId, Json("m7"));
    EXPECT_EQ(PD::user.skinLevel, 3);
    EXPECT_EQ(PD::user.noAdTime, 30);  // whoever dies so early revives for nothing
    EXPECT_EQ(PD::user.seeAdFreeTime, 60);
    EXPECT_EQ(PD::endlessTodayBestData["score"], Json(900));
    EXPECT_EQ(PD::wjSpecial.dump(),
              R"({"notDead":7,"speEvent":1,"event1_time":2,"event1_moveCount":3,"event1_pos":"4",)"
              R"("event2_time":5,"event3_time":6,"event3_len":8,"isHide":9})");
}

TEST_F(HallTest, ASkinOnTrialGoesIntoTheMatch) {
    reply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":5,"skinLv":3}})");
    tap("modeWj");
    ASSERT_TRUE(driver.waitFor("EndlessSkinSYPanel"));
    auto offer = layer()->child<BaseGame>("EndlessSkinSYPanel");
    ASSERT_TRUE(offer);
    offer->decide(Json::parse(R"({"trialSkinId":8,"attrIds":[1,99999],"trialAdd":{"b":2}})"));
    ASSERT_TRUE(reach("skip"));
    EXPECT_TRUE(house.takeSent("fight_start*\"is_trial\":1"));
    EXPECT_EQ(PD::gameTryOutSkinId, 8);
    EXPECT_EQ(PD::gamePotentialAdd.size(), 1u);  // one of the two is in no table
    EXPECT_EQ(PD::user.skinLevel, 1);
}

TEST_F(HallTest, WhereTheModeRefusesThePlayerStays) {
    for (const char* link : {"fight_ai_config", "fight_start"}) {
        for (const char* answer : {"reply %s {\"code\":7,\"message\":\"请稍后\"}", "reply %s []", "fail %s"}) {
            EXPECT_EQ(play(AM::replaceStr(answer, "%s", link)), "");
            tap("modeWj");
            EXPECT_TRUE(driver.waitFor("TipPanel")) << link << answer;
            driver.wait(2.5);
            EXPECT_EQ(house.state(), "hall") << link << answer;
            house.runOnServer([](LocalServer& server) { server.clearScripts(); });
            reply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":0}})");
        }
    }
    tap("modeWj");
    EXPECT_TRUE(reach("skip"));
}

TEST_F(HallTest, SurvivalBeginsWithItsGuideAndThenWithAnOffer) {
    Hall::enterSurviveGame();
    ASSERT_TRUE(reach("skip"));
    EXPECT_EQ(PM.fightMode, fightMode_survival);
    EXPECT_FALSE(house.takeSent("surviveSkinShiyong"));

    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    play("account history.matches 6");  // one that has an offer
    for (int packs : {0, 4, 5}) {
        MainScene::gotoScene(MainScene::hall);
        PM.fightMode = fightMode_no;
        driver.wait(1);
        Hall::enterSurviveGame();
        ASSERT_TRUE(driver.waitFor("SurviveSkinSYPanel"));
        auto offer = layer()->child<BaseGame>("SurviveSkinSYPanel");
        EXPECT_NE(driver.text("place_2/name"), "");  // the other field's skin, where there is none
        offer->decide({{"trialSkinId", 5}, {"helmetNum", 2}, {"skillPackNum", packs}});
        ASSERT_TRUE(reach("skip"));
        EXPECT_EQ(PD::gameFireBallNum + PD::gameBombNum, packs);
        EXPECT_LE(std::abs(PD::gameFireBallNum - PD::gameBombNum), packs % 2);
        EXPECT_EQ(PD::gameHelmetNum, 2);
    }
}

TEST_F(HallTest, TheTeamRoomOpensOnceWhileASeasonRuns) {
    int there = 0;
    Hall::openGroupPanel({.callback = [&] { ++there; }});
    Hall::openGroupPanel({.callback = [&] { ++there; }});
    driver.wait(1);
    EXPECT_EQ(there, 2);
    house.sent();
    Hall::openGroupPanel({.ispopmatch = true, .callback = [&] { ++there; }});
    EXPECT_EQ(there, 3);
    EXPECT_FALSE(house.takeSent("match_get"));
    EXPECT_EQ(opened(), "GroupPanel");

    // What the season's end brings is loaded where it isn't known.
    PD::HonorReward.clear();
    reply("get_match_reward", R"({"code":0,"data":{"matchStage":7,"rankAward":[{"rankId":30101,"gold":5}]}})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(opened(), "GroupPanel");
    EXPECT_EQ(PD::matchStage, 7);
    EXPECT_EQ(PD::getHonorRewardInfoById(30101)["gold"], Json(5));
    PD::HonorReward.clear();
    reply("get_match_reward", R"({"code":5,"message":"忙"})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "获取赛季奖励信息失败");
    EXPECT_EQ(opened(), "");
    driver.wait(2.5);

    PD::HonorReward = {Json::object()};
    reply("match_get", R"({"code":0,"data":{"switch":false}})");
    Hall::openGroupPanel();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "等待下赛季开启，请稍后再来");
    EXPECT_TRUE(PD::HonorReward.empty());
    EXPECT_EQ(opened(), "");
}

TEST_F(HallTest, TheFoodFarmOpensWhileItsEventRuns) {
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
        EXPECT_EQ(driver.shown("TipPanel") ? driver.text("TipPanel") : "", c.tip);
        EXPECT_EQ(opened(), c.window);
        driver.wait(2.5);
    }
}

// --- Where a player is led
TEST_F(HallTest, ThePlayerIsLedBack) {
    struct Case {
        const char* what;
        bool newPlayer = false;
        int room = 0, mode = 1, match = 1, played = 0, guide = 0;
        int waits = 0;  // a function whose guide has not been shown
        const char *state = "hall", *window = "";
        int then = 0;  // the mode
    };
    const std::vector<Case> cases{
        {.what = "a new player", .newPlayer = true, .room = 5, .state = "skip", .then = fightMode_dj},
        {.what = "a team's room", .room = 5, .state = "skip", .then = fightMode_team},
        {.what = "a room of another kind", .room = 5, .mode = 2, .played = fightMode_dj, .then = fightMode_dj},
        {.what = "the tower",
         .room = 5,
         .mode = 4,
         .played = fightMode_baping,
         .window = "TowerPanel",
         .then = fightMode_devour},
        {.what = "the black hole", .room = 5, .mode = 5, .state = "skip", .then = fightMode_devour},
        {.what = "matching", .match = 2, .played = fightMode_dj, .window = "GroupPanel", .then = fightMode_dj},
        {.what = "a team match again", .played = fightMode_team, .guide = 1, .window = "GroupPanel"},
        {.what = "endless again", .played = fightMode_dj, .state = "skip", .then = fightMode_dj},
        {.what = "a guide waits", .played = fightMode_dj, .waits = Func::GameTeam},
        {.what = "survival's second match", .guide = 1, .state = "skip", .then = fightMode_survival},
        {.what = "the melee mode again", .played = fightMode_melee, .window = "ScuffleDifficultyPanel"},
        {.what = "screen domination again", .played = fightMode_baping, .state = "skip", .then = fightMode_baping},
        {.what = "the black hole is over", .played = fightMode_devour, .then = fightMode_devour},
    };
    Rooms::ignoreAwaitedMatch();  // whoever was matched before
    for (const Case& c : cases) {
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        opened();
        PD::user.newPlayer = c.newPlayer;
        PD::user.roomId = c.room;
        PD::user.mode = c.mode;
        PD::user.matchstate = c.match;
        PM.fightMode = FightMode(c.played);
        PD::enterSurverGuideState = c.guide;
        if (c.waits) PD::setFuncState(c.waits, State::Guide, {.notify = 0});
        AM::realNameCallBack();
        EXPECT_EQ(house.state(), "hall") << c.what;  // never at once: the hall may be building itself
        driver.waitUntil([&] { return house.state() == c.state && std::string(c.state) != "hall"; }, 1);
        EXPECT_EQ(house.state(), c.state) << c.what;
        if (house.state() == "hall") {
            EXPECT_EQ(opened(), c.window) << c.what;
        }
        EXPECT_EQ(PM.fightMode, c.then) << c.what;
        if (c.waits) PD::setFuncState(c.waits, State::End, {.notify = 0});
        PD::user.newPlayer = false;
        PD::user.roomId = PD::enterSurverGuideState = 0;
        PD::user.matchstate = 1;
        PM.fightMode = fightMode_no;
    }
}

// After the first match with the guide comes a real one, but a reconnection later on leads nowhere.
TEST_F(HallTest, SurvivalFollowsItsGuideOnce) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    PD::enterSurverGuideState = 1;
    house.runOnServer(
        [](LocalServer& server) { server.script("survival_start", {.action = ServerScript::Action::fail}); });
    for (bool follows : {true, false}) {
        AM::realNameCallBack();
        driver.wait(1);
        EXPECT_EQ(house.takeSent("surviveSkinShiyong"), follows);
    }
}

TEST_F(HallTest, AMeleeChallengeIsPlayedAgainInANewRoom) {
    PD::dldChangedData = {{"aiNum", 9}, {"winTarget", 30}, {"roomId", "a"}};
    auto again = [&] {
        PM.fightMode = fightMode_melee;
        AM::realNameCallBack();
        driver.wait(0.5);
        EXPECT_TRUE(house.takeSent(R"(link big_fight_roomId {"aiNum":9,"target":30})"));
    };
    reply("big_fight_roomId", R"({"code":3,"message":"房间已满"})");
    again();
    EXPECT_EQ(driver.text("TipPanel"), "房间已满");
    EXPECT_EQ(PM.fightMode, fightMode_no);
    reply("big_fight_roomId", R"({"code":0,"data":{"aiIds":[4,5],"roomId":"b"}})");
    again();
    EXPECT_NE(house.state(), "hall");
    EXPECT_EQ(PM.fightMode, fightMode_melee);
    const Json& room = PD::dldChangedData;
    EXPECT_EQ(Json::list({room["aiNum"], room["winTarget"], room["roomId"], room["aiIds"]}).dump(),
              R"([9,30,"b",[4,5]])");
}

TEST_F(HallTest, ARunningMatchIsFoundAgainFromAnOpenLobby) {
    Panels::open("DevourPanel");
    PD::user.matchstate = 2;
    AM::realNameCallBack();  // the lobby goes on with its matching
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupPanel"));
    PD::user.roomId = 5;
    PD::user.mode = 5;
    AM::realNameCallBack();
    driver.waitUntil([&] { return house.state() != "hall"; }, 1);
    EXPECT_EQ(PM.fightMode, fightMode_devour);
    EXPECT_NE(house.state(), "hall");
}

TEST_F(HallTest, TasksAndSkinsLeadToWhereTheyAreDone) {
    struct Case {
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
        EXPECT_EQ(opened(), c.window) << c.task.dump();
    }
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
    EXPECT_EQ(opened(), "PassPortPanel");
    Json skins = Files::readJson("tables/skinClient.json");
    for (const auto& [code, board, scope, period] : {std::tuple{21, "board_7", "diffTab2", "tab1"},
                                                     {32, "board_7", "diffTab3", "tab2"},
                                                     {42, "board_8", "bapingTab2", "tab2"}}) {
        skins.ensure(std::to_string(kBoardSkin)).set("getWay", 11).set("getwayPram", code);
        GD::skinClient.fill(skins);
        AM::jumpSkinDebrisPanel(kBoardSkin);
        driver.wait(0.5);
        for (const char* chosen : {board, scope, period})
            EXPECT_TRUE(driver.shown(std::string(chosen) + "/Image_select")) << code << chosen;
        EXPECT_EQ(opened(), "RankPanel") << code;
    }
    const Json prizes = PD::limitedSkinLotteryMainData["special_reward_setting"];
    for (const Json& prize : prizes) {  // of this season: they are in no blind box now
        if (skins[prize["id"].text()]["getWay"].integer(-1) != 0) continue;
        AM::jumpSkinDebrisPanel(prize["id"].integer());
        EXPECT_EQ(opened(), "LimitedSkinLotteryPanel") << prize["id"].text();
    }
    PD::passCheckConfig.onoff = PD::oneRecharge = false;
    PD::limitedSkinLotteryOpenState = 0;
    PD::lengthActData = {};
    PD::moonActIcon = {};
    PD::activityData2.clear();
    for (const auto& [way, says] : {std::pair{2, "活动暂未开放"},
                                    {3, "活动暂未开放"},
                                    {4, "活动暂未开放"},
                                    {6, "活动暂未开放"},
                                    {10, "活动已结束"},
                                    {16, "活动暂未开放"},
                                    {17, "运营活动产出"}}) {
        AM::jumpSkinDebrisPanel(0, way);
        EXPECT_EQ(driver.text("TipPanel"), says) << way;
        driver.wait(2.5);
    }
    for (int way : {7, 11, 12, 13, 18}) AM::jumpSkinDebrisPanel(0, way);
    EXPECT_EQ(opened(), "");
}

TEST_F(HallTest, EachWayToASkinLeadsThereWhileItIsOpen) {
    PD::passCheckConfig.onoff = PD::oneRecharge = PD::moonActIcon.onoff = PD::showExchangeCodeBtn = true;
    PD::limitedSkinLotteryOpenState = 1;
    PD::pigOpenState.status = 0;
    PD::lengthActData = Json::parse(R"({"status":1,"rewards":[{"id":1}]})");
    const Json pages = Json::parse(R"([{"activity_id":1,"actType":16,"switch":true,"title":"霓裳"},
        {"activity_id":2,"actType":17,"switch":true,"title":"累充"},{"activity_id":3,"actType":24,"switch":true,"title":"新年"},
        {"activity_id":4,"actType":25,"switch":true,"title":"黑市"}])");
    reply("activity_activity_list", Json{{"code", 0}, {"data", {{"temporaryActivities", pages}}}}.dump());
    PD::setActivityData2(pages);
    for (const auto& [way, window, tab] : {std::tuple{1, "LenRewardPanel", ""},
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
        AM::jumpSkinDebrisPanel(0, way);
        driver.wait(0.5);
        if (*tab) {
            EXPECT_EQ(driver.text("scroll_left/sel"), tab);
        }
        EXPECT_EQ(opened(), window) << way;
    }
}

TEST_F(HallTest, TasksOfAModeBeginItsMatch) {
    using Way = TaskKeys::commonJumpType;
    for (const auto& [task, mode] : {std::pair{Way::endlessDouble, fightMode_dj},
                                     {Way::surviveDouble, fightMode_survival},
                                     {Way::endlessRevive, fightMode_dj}}) {
        AM::jumpPanel(int(task));
        EXPECT_TRUE(reach("skip")) << task;
        EXPECT_EQ(PM.fightMode, mode) << task;
        MainScene::gotoScene(MainScene::hall);
        PM.fightMode = fightMode_no;
        driver.wait(1);
        opened();
    }
    AM::jumpPanel(int(Way::recharge), layer());
    EXPECT_EQ(opened(), "ShopPanel");
}

TEST_F(HallTest, FriendsAreAskedForInTens) {
    std::vector<std::string> ids;
    for (int i = 1; i <= 25; ++i) ids.push_back(std::to_string(i));
    int answers = 0, refreshed = 0;
    auto ask = [&](bool changes) {
        AM::checkUserOnlineState({.ids = ids,
                                  .update = [&, changes](const Json&) { return ++answers, changes; },
                                  .refresh = [&] { ++refreshed; },
                                  .isBlackHole = true});
        driver.wait(4);
    };
    ask(true);
    for (const char* batch : {"1,2,3,4,5,6,7,8,9,10", "11,12*20", "21,22,23,24,25"})
        EXPECT_TRUE(house.takeSent("get_online_status*\"" + std::string(batch) + "\"*\"isBlackHole\":1")) << batch;
    EXPECT_EQ(answers, 3);
    EXPECT_EQ(refreshed, 1);
    ask(false);
    EXPECT_EQ(refreshed, 1);
    house.runOnServer([](LocalServer& server) {
        server.script("get_online_status", {.action = ServerScript::Action::fail, .times = 1});
    });
    ask(true);  // without the first ten
    EXPECT_EQ(answers, 8);
    EXPECT_EQ(refreshed, 2);
}

// --- What the hall asks for
TEST_F(HallTest, ANewDayBringsNews) {
    change([](Json& account) { account.ensure("locks").set(std::to_string(int(PD::funcEnums::ActRank)), 0); });
    PD::setFuncState(PD::funcEnums::ActRank, PD::funcLockStateEnums::Locked);
    ASSERT_EQ(play("clock \"2026-12-22 23:59:57\""), "");
    driver.wait(1.5);
    house.sent();
    driver.wait(1);
    EXPECT_FALSE(house.takeSent("refresh_hall"));
    driver.wait(30);
    EXPECT_TRUE(house.takeSent("refresh_hall"));
    for (const char* news : {"sign_index", "guide_unlock_status", "mail_tips", "getConf", "txz_task_list"})
        EXPECT_TRUE(house.takeSent(news)) << news;
    EXPECT_FALSE(house.takeSent("refresh_hall"));
}

TEST_F(HallTest, BrokenNewsIsAskedForAgain) {
    for (const char* broken : {"fail refresh_hall", "reply refresh_hall []", "reply refresh_hall {\"code\":3}"}) {
        EXPECT_EQ(play(broken), "");
        hall().refushHall();
        driver.wait(1);
        EXPECT_FALSE(driver.shown("swallowTouch")) << broken;  // the player goes on meanwhile
        house.sent();
        house.runOnServer([](LocalServer& server) { server.clearScripts(); });
        driver.wait(3);
        EXPECT_TRUE(house.takeSent("refresh_hall")) << broken;
    }
    // Whatever stands in it, the hall stays whole.
    for (const char* odd :
         {R"({"code":0,"data":{}})", R"({"code":0,"data":false})",
          R"({"code":0,"data":{"match":7,"hall_rank_info":"x","yi_yuan":[],"skin_lottery":false,"noviceRemain":null,
              "endless_rank_rewad":{"daily":3},"treasure":"a","vvip":[1],"lengthAct":"","luckLottery":0}})"}) {
        reply("refresh_hall", odd);
        hall().refushHall();
        driver.wait(1);
        EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 0");
    }
}

TEST_F(HallTest, SilenceLocksTheHallOnce) {
    EXPECT_EQ(play("delay refresh_hall 600"), "");
    hall().refushHall();
    int locked = 0;
    for (int i = 0; i < 90; ++i) {
        driver.wait(1);
        locked += driver.shown("swallowTouch") || overlay();
    }
    EXPECT_LE(locked, 20);
    house.sent();
    house.runOnServer([](LocalServer& server) { server.clearScripts(); });
    reply("refresh_hall", R"({"code":0,"data":{"hall_rank_info":{"endless":500}}})");
    EXPECT_TRUE(driver.waitUntil([&] { return driver.text("modeWj/num") == "最高纪录 500"; }, 40));
}

TEST_F(HallTest, TheRecordIsThereAtOnceButNobodyElses) {
    for (const char* record : {"3600", "0"}) {
        reply("refresh_hall", R"({"code":0,"data":{"hall_rank_info":{"endless":)" + std::string(record) +
                                  R"(},"endlessMaxLen":)" + record + "}}");
        hall().refushHall();
        driver.wait(1);
        house.runOnServer([](LocalServer& server) { server.clearScripts(); });
        EXPECT_EQ(play("delay refresh_hall 9"), "");
        MainScene::gotoScene(MainScene::skip);
        driver.wait(0.1);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 " + std::string(record));
    }
    Machine::requestMsg("logout");
    ASSERT_TRUE(reach("login") && reach("hall"));
    driver.wait(1);
    EXPECT_EQ(driver.text("modeWj/num"), "最高纪录");
}

// What was bought or claimed without an answer is known once the record has come afresh.
TEST_F(HallTest, ALostAnswerLeavesNothingOldInTheHall) {
    ASSERT_TRUE(driver.shown("btn_shouchong"));
    change([](Json& account) {
        account.ensure("rank").set("stars", 20);
        account.ensure("recharge").ensure("bought").set("201", 1);
    });
    PD::reloadAccount();
    driver.wait(3);
    EXPECT_FALSE(driver.shown("btn_shouchong"));
    EXPECT_TRUE(driver.shown("btn_newPeopleReward"));
    EXPECT_EQ(driver.text("HallPanel/head/rank/tier"), "黄金Ⅲ");
    PD::newBagStatusOpen = false;  // all of it is claimed
    Events::dispatch(TM::ACCOUNT_RELOADED);
    EXPECT_FALSE(driver.shown("btn_newPeopleReward"));
}

TEST_F(HallTest, WhatTheServerTellsIsShown) {
    reply("refresh_hall", R"({"code":0,"data":{"match":{"rank":{"id":30101,"star":2}},"blackHole":{},
        "hall_rank_info":{"endless":123456789,"survival":"99999999"},"liveMaxScore":4321,"lotteryTips":true,
        "yi_yuan":{"status":1,"tips":0,"surplus":3},"noviceRemain":{"switch":1,"tips":false},"zqAct":{}}})");
    hall().refushHall();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("modeWj/num"), "最高纪录 1.23亿");
    EXPECT_EQ(PD::user.topScoreInSC, 4321);
    EXPECT_TRUE(driver.shown("btn_manghe/Panel_redp/redpoint"));
    EXPECT_TRUE(driver.shown("btn_oneYuan"));
    EXPECT_TRUE(driver.shown("timeBg"));
    EXPECT_FALSE(driver.shown("btn_oneYuan/redpoint"));
    EXPECT_EQ(driver.text("timeText"), "00:00:03");
    EXPECT_TRUE(driver.shown("btn_7day"));
    EXPECT_FALSE(driver.shown("btn_zhanbu"));
    std::string stars;
    for (const char* star : {"rank/star_3/star_1", "rank/star_3/star_2", "rank/star_3/star_3"})
        stars += dynamic_cast<Image&>(*driver.node(star)).picture() + " ";
    EXPECT_EQ(stars, "group/star_53.png group/star_53.png group/star_53h.png ");
    PD::setRank(PD::Honor.back().id, 17);  // which no number of stars fills
    hall().showTier();
    EXPECT_EQ(driver.text("HallPanel/head/rank"), PD::Honor.back().name + " x17");
    driver.wait(3);
    EXPECT_FALSE(driver.shown("timeBg"));

    // A task of the family's event is asked for again when its time is over.
    for (const auto& [task, seen] :
         {std::pair{R"({"recTask":{"taskIcon":"zdy_rw_1","current":3,"target":8}})", "3/8"}, {"{}", ""}}) {
        reply("#1441", task);
        tell(Messages::GAME_PUSH_FAMILY_TASK_FAIL, {{"uniqueId", "t1"}});
        driver.wait(1);
        EXPECT_EQ(driver.shown("Image_zdy_task") ? driver.text("Image_zdy_task") : "", seen);
    }
}

TEST_F(HallTest, EachThatWaitsIsMarkedAndEachEventHasItsEntrance) {
    PM.inviteShowYunkong = PD::zhanbuActiveOpen = true;
    const std::pair<const char*, const char*> news[] = {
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
        std::string parts;
        for (const auto& [part, mark] : news) parts += (parts.empty() ? "" : ",") + AM::replaceStr(part, "@", on);
        reply("refresh_hall", R"({"code":0,"data":{)" + parts + "}}");
        hall().refushHall();
        driver.wait(1);
        for (const auto& [part, mark] : news) EXPECT_EQ(driver.shown(mark), *on == '1') << mark;
    }

    PD::activityTips = Json::parse(R"({"1":{},"5":{"9":{"a":0},"12":{"b":1}}})");  // one of several of a kind calls
    EXPECT_TRUE(PD::activityRedpoint());

    // What it hears of while it stands open.
    const std::pair<std::string, const char*> heard[] = {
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
    showAll();
    for (bool on : {true, false})
        for (const auto& [event, mark] : heard) {
            AM::ELDis(event, on);
            EXPECT_EQ(driver.shown(mark), on) << mark;
        }
}

// Where the hall opens, and while it stands open.
TEST_F(HallTest, AnEntranceIsThereAsLongAsItsOffer) {
    PM.phoneType = Parameters::package("androidbase");  // where guests can bind an account
    struct Offer {
        const char *button, *told;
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
        for (const Offer& one : offers) {
            one.set(on);
            if (!one.told) continue;
            Events::dispatch(one.told);
            EXPECT_EQ(hall().bg.node(one.button)->visible(), on) << one.button;
        }
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        for (const Offer& one : offers) EXPECT_EQ(hall().bg.node(one.button)->visible(), on) << one.button << on;
    }
}

TEST_F(HallTest, AnAdvertLightsADotAndOpensNoWindow) {
    auto lit = [this] {
        hall().refushHall();
        driver.wait(1);
        return std::vector{driver.shown("btn_manghe/Panel_redp/redpoint"), driver.shown("btn_zhanbu/redpoint"),
                           hall().button("btn_lenBox").node<Skeleton>("lenBoxEff")->currentClip() == "animation1"};
    };
    PD::zhanbuActiveOpen = true;
    for (const char* chest :
         {R"("liveDailyReward":1,"liveForAdvert":true)", R"("endlessDailyReward":1,"endlessForAdvert":true)"}) {
        reply("refresh_hall", R"({"code":0,"data":{"lotteryTips":true,"lotteryForAdvert":true,
            "divinationAct":{"tips":true,"forAdvert":true,"popup":1},)" +
                                  std::string(chest) + "}}");
        EXPECT_EQ(lit(), (std::vector{true, true, true})) << chest;
        EXPECT_EQ(opened(), "");
    }
    PM.advOpen = false;
    EXPECT_EQ(lit(), (std::vector{false, false, false}));
}

TEST_F(HallTest, AnOfferIsMarkedUntilItWasOpenedThatDay) {
    hall().bg.setVisible("btn_vipFreeAd", true);
    hall().bg.setVisible("btn_newPeopleReward", true);
    PD::showVipEntrance = true;
    hall().refushHall();
    driver.wait(1);
    opened();
    EXPECT_TRUE(driver.shown("btn_vipFreeAd/redpoint"));
    EXPECT_TRUE(driver.shown("btn_newPeopleReward/redpoint"));
    for (const char* offer : {"VipFreeAdPanel", "NewPeopleRewardPanel"}) Panels::open(offer);
    opened();
    MainScene::gotoScene(MainScene::skip);
    MainScene::gotoScene(MainScene::hall);
    driver.wait(3);
    opened();
    hall().bg.setVisible("btn_vipFreeAd", true);
    hall().bg.setVisible("btn_newPeopleReward", true);
    EXPECT_FALSE(driver.shown("btn_vipFreeAd/redpoint"));
    EXPECT_FALSE(driver.shown("btn_newPeopleReward/redpoint"));
}

TEST_F(HallTest, ALentSkinIsTakenOffInTime) {
    constexpr int kEvolved = 3, kLent = 5;
    auto wear = [&](int skin, const std::string& owned) {
        PD::clearSkinDatas();
        reply("fight_list", R"({"code":0,"data":{"list":[)" + owned + "]}}");
        house.sent();
        PD::setSkinID(skin);
        driver.wait(1);
    };
    wear(kEvolved, R"({"id":2,"showId":3})");  // one's own, in its newer form
    EXPECT_FALSE(house.takeSent("set_skin"));
    wear(kLent, R"({"id":5,"expirationTime":30})");
    driver.wait(28);
    EXPECT_EQ(PD::user.skinID, kLent);
    driver.wait(2);
    EXPECT_EQ(PD::user.skinID, 1);
    EXPECT_TRUE(house.takeSent("set_skin*\"skinId\":1,\"type\":1"));
    wear(kLent, "");
    EXPECT_EQ(PD::user.skinID, 1);

    // One that has just been won, while the list does not come.
    EXPECT_EQ(play("fail fight_list"), "");
    PD::setSkinID(kLent);
    driver.wait(2);
    EXPECT_EQ(PD::user.skinID, kLent);
    PD::setSkinDatas(kLent, {{"expirationTime", 5}});
    PD::setSkinID(kLent);
    driver.wait(7);
    EXPECT_EQ(PD::user.skinID, 1);  // its time is known, and over
}

TEST_F(HallTest, FreeReviveCardsAreTold) {
    auto offers = [](int exchanged, int seconds) {
        return R"({"code":0,"data":{"a":{"isOpen":"1","type":1,"limit":"3","exchangeNum":)" +
               std::to_string(exchanged) + R"(,"exchangeTime":)" + std::to_string(seconds) +
               R"(},"b":{"isOpen":"0","type":1,"limit":"-1"}}})";
    };
    auto told = [&](const std::string& body) {
        reply("getConf", body);
        Events::dispatch(TM::UPDATE_REVIVE_CARD);
        driver.wait(0.3);
        return driver.shown("btn_reviveCard/Panel_redp/redpoint");
    };
    PM.advOpen = false;
    EXPECT_FALSE(told(offers(0, 0)));
    PM.advOpen = true;
    EXPECT_TRUE(told(offers(0, 0)));
    EXPECT_FALSE(told(offers(3, 0)));
    EXPECT_FALSE(told(offers(1, 20)));
    reply("getConf", offers(1, 0));
    driver.wait(18);
    EXPECT_FALSE(driver.shown("btn_reviveCard/Panel_redp/redpoint"));
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_reviveCard/Panel_redp/redpoint"));
    told(R"({"code":0,"data":{}})");
    EXPECT_FALSE(driver.shown("btn_reviveCard"));
}

TEST_F(HallTest, WaysThatWereRefusedOnceAreAskedForAgain) {
    for (const char* link : {"sign_index", "getConf"})
        play(std::string("reply ") + link + R"( {"code":7,"message":"忙"})");
    MainScene::gotoScene(MainScene::skip);
    MainScene::gotoScene(MainScene::hall);
    driver.wait(5);
    EXPECT_FALSE(driver.shown("btn_reviveCard"));
    play("clear");
    driver.wait(4);
    EXPECT_TRUE(driver.shown("btn_sign"));
    EXPECT_TRUE(driver.shown("btn_reviveCard"));
}

TEST_F(HallTest, TheBackKeyIsThePhonesBusiness) {
    int left = 0;
    house.phone().quit = [&] { ++left; };
    auto press = [this] {
        driver.key("back");
        driver.wait(0.5);
        EXPECT_TRUE(house.takeSent("onBack"));
    };
    auto question = [] { return MainScene::root()->child("DialogPanel") != nullptr; };
    // It taps the X that lay on top, however many windows there are.
    Panels::open("MailPanel"), Panels::open("MailPanel");
    driver.wait(1);
    press();
    EXPECT_EQ(layer()->children().size(), 1u);
    press();
    EXPECT_EQ(opened(), "");
    // Some windows ask whether to leave the game: not whoever has closed one of them by the same press.
    Panels::open("ChangeFamilySetting"), Panels::open("ChangeFamilySetting");
    driver.wait(1);
    for (const size_t left : {1u, 0u}) {
        press();
        EXPECT_EQ(layer()->children().size(), left);
        EXPECT_FALSE(question());
    }
    // Where the phone has left it open, the question is answered with no, and what lies below it stays.
    AM::showCommonAward(Json{{"gold", 10}});
    driver.wait(2);
    play("reply onBack {}");
    press();
    EXPECT_TRUE(question());
    play("clear");
    press();
    EXPECT_FALSE(question());
    EXPECT_TRUE(driver.shown("sureBtn"));
    press();
    Panels::open("Gallery");  // closes by itself
    driver.wait(0.5);
    press();
    EXPECT_EQ(left, 0);
    press();
    EXPECT_EQ(left, 1);
}

// By the button that only confirms, never by one beside it; and no frame shows the question that rewards raise.
TEST_F(HallTest, TheBackKeyConfirmsWhatHasNoX) {
    using Rows = std::vector<RewardRow>;
    std::string heard;
    auto says = [&](const char* what) { return [&heard, what] { heard += what; }; };
    const RewardRow chest = Json::list({TM::PROP_TYPE, 44001, 1}), skin = Json::list({TM::SKIN_TYPE, 3}),
                    coins = Json::list({TM::HEART_COIN, 10});
    auto show = [&](Rows rows, RewardPara para) {
        para.callback = says("seen ");
        RewardMg::showReward(std::move(rows), std::move(para));
    };
    const struct {
        std::function<void()> open;
        int presses;
        const char* heard;
    } cases[] = {
        {[&] { show({chest}, {.frame = RewardMg::grid}); }, 1, "seen "},
        {[&] {
             show({coins}, {.frame = RewardMg::grid, .addBtnData = {{"再抽一次", says("again ")}}});
         },
         1, "seen "},
        {[&] {
             show({skin, coins}, {});
         },
         2, "seen "},
        {[&] { RewardMg::showNewSkin({skin}, [&](std::optional<bool> used) { heard += used ? "worn " : "left "; }); },
         1, "left "},
        {[&] { AM::showSkinThemeInfo(MainScene::root(), 3, {.callback = says("looked "), .isEvaluate = false}); }, 1,
         "looked "},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        heard.clear();
        one.open();
        driver.wait(3);
        house.sent();
        for (int press = 0; press < one.presses; ++press) {
            EXPECT_EQ(heard, "");
            driver.key("back");
            EXPECT_FALSE(MainScene::root()->child("DialogPanel"));
            driver.wait(1);
        }
        EXPECT_EQ(heard, one.heard);
        EXPECT_FALSE(hall().isCovered());
        for (const std::string& line : house.sent()) EXPECT_THAT(line, testing::Not(testing::HasSubstr("link ")));
    }
    // Before its button is there, a reward stays.
    show({coins}, {.frame = RewardMg::grid});
    driver.wait(0.3);
    driver.key("back", 1);
    EXPECT_FALSE(MainScene::root()->child("DialogPanel"));
    driver.wait(1);
    EXPECT_TRUE(driver.shown("sureBtn"));
}

TEST_F(HallTest, OnADesktopTheBackKeyEndsTheGame) {
    house.phone().options().platform = Platform::ios;
    driver.key("back");
    EXPECT_FALSE(house.engine().quitting());
    house.phone().options().platform = Platform::windows;
    driver.key("back");
    EXPECT_TRUE(house.engine().quitting());
    EXPECT_FALSE(house.takeSent("onBack"));
}

// It names only what it knows; and who follows the game there is paid for it.
TEST_F(HallTest, TheSettingsPageTellsWhatHoldsAndWhatItBrought) {
    PM.gameLeftOrRight = 0, PM.isGameLength = false, PM.redpacketFeedbackStatus = true;
    const double coins = PD::user.coin, diamonds = PD::user.diamond, cards = PD::packet.reviveCard;
    reply("goToSetting", R"({"gameLeftOrRight":1,"isGameLength":true,"red_packet_feedback_status":false,
        "killEffectType":2,"concernWX":{"gold":"300","diamonds":4,"prop":[{"id":45001,"num":2}]}})");
    tap("btn_set");
    driver.wait(0.2);
    EXPECT_EQ(PD::user.coin, coins + 300);
    EXPECT_EQ(PD::user.diamond, diamonds + 4);
    EXPECT_EQ(PD::packet.reviveCard, cards + 2);
    driver.wait(2);
    EXPECT_EQ(driver.text("rewardPanel3"), "x4 钻石 x300 金币 x2 复活卡 确定");
    EXPECT_TRUE(PD::concernWXData.isReceive);
    tap("rewardPanel3/sureBtn");
    for (const char* told : {"{}", R"({"concernWX":{}})"}) {
        reply("goToSetting", told);
        tap("btn_set");
        driver.wait(1);
        EXPECT_FALSE(driver.shown("rewardPanel3"));
        EXPECT_EQ(PM.gameLeftOrRight, 1);
        EXPECT_TRUE(PM.isGameLength && PM.isPlayMusic && PM.isPlayEffect && PM.isPlayVibrate);
        EXPECT_FALSE(PM.redpacketFeedbackStatus);
        EXPECT_EQ(PD::user.killEffectType, 2);
    }
}

// --- Windows that open by themselves
TEST_F(HallTest, WindowsOpenInTheirOrder) {
    PopQueue& pops = hall().pops;
    auto kinds = [&] {
        std::vector<int> all;
        for (const Pop& pop : pops.pending()) all.push_back(pop.kind);
        return all;
    };
    pops.addPopQueueLayer(Pop::MoonNotice, 1);
    pops.addPopQueueLayer(Pop::Sign);
    pops.addPopQueueLayer(Pop::MoonNotice, 2);
    pops.addPopQueueLayer(Pop::RealName);
    pops.addPopQueueLayer(Pop::MoneyPoster);
    EXPECT_THAT(kinds(), ElementsAre(Pop::MoneyPoster, Pop::RealName, Pop::Sign, Pop::MoonNotice));
    EXPECT_EQ(pops.pending().back().data, Json(2));
    PD::user.canAutoShowPop = false;
    pops.addPopQueueLayer(Pop::FirstRechange);
    pops.addPopQueueLayer(Pop::OneRechange);
    EXPECT_EQ(kinds().back(), Pop::OneRechange);
    EXPECT_EQ(kinds().size(), 5u);

    pops.removePopQueueLayer(Pop::MoneyPoster);
    pops.removePopQueueLayer(Pop::RealName);
    Panels::open("GroupPanel");
    AM::showNextPop();
    driver.wait(2);
    EXPECT_EQ(opened(), "GroupPanel");  // which opened() closes
    driver.wait(1);
    EXPECT_EQ(opened(), "SignPanel");
    EXPECT_TRUE(PD::state.sign_pop);
}

TEST_F(HallTest, WhoHasNotVerifiedTheirNameIsAskedToDoSo) {
    for (const auto& [status, asks] : {std::pair{0, true}, {1, false}, {2, false}, {3, true}, {4, true}}) {
        reply("getIdentifyInfo", Json{{"code", 0}, {"data", {{"status", status}}}}.dump());
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        EXPECT_EQ(driver.shown("ReadNamePanel"), asks) << status;
        opened();
    }
}

// Wherever it stands, and whatever closes it.
TEST_F(HallTest, NothingOpensByItselfOverAWindow) {
    for (const auto& open : std::vector<std::function<Node*()>>{
             [] { return DialogMg::showDialog("?"); }, [] { return Panels::open("ChatPanel", {}, MainScene::root()); },
             [this] { return Panels::open("VistorRecrdPanel", {}, hall().child("PushUserMesPanel")); },
             [] { return Panels::open("FamilyZdyMainPanel", {}, MainScene::panel()); },
             [] { return AM::propGetway({}), MainScene::root()->child("KillSkinGet").get(); }}) {
        Node* window = open();
        ASSERT_TRUE(window);
        SCOPED_TRACE(window->name());
        driver.wait(1);
        PD::state.sign_pop = false;
        hall().pops.addPopQueueLayer(Pop::Sign);
        AM::showNextPop();
        house.push(std::to_string(Messages::GAME_PUSH_POPUP),
                   Json{{"sceneId", 1}, {"moduleId", 2602}, {"id", 5}, {"popupUniqId", "a"}});
        driver.wait(2);
        EXPECT_EQ(opened(), "");
        window->remove();
        driver.wait(1);
        const std::string first = opened();
        driver.wait(1);
        EXPECT_THAT((std::vector{first, opened()}), UnorderedElementsAre("SignPanel", "FamilyZdyEnterPanel"));
    }
}

TEST_F(HallTest, ABusyDayBringsOneWindowAfterTheOther) {
    for (const char* panel : {"moneyPoster", "LenRewardPanel", "FirstRechange", "Day7NoticePanel", "PigNoticePanel",
                              "MoonNoticePanel", "NiChangNoticePanel", "NewYearNoticePanel", "luckyXunbaoNoticePanel",
                              "LHPopPanel", "MatchSettle", "VipFreeAdOverPanel", "VipFreeAdPanel"})
        furnish(panel);
    PD::activityData2 = {Activity(Json{{"activity_id", 9}, {"actType", 26}, {"switch", true}})};
    PD::luckLotteryConfig.popupStatus = 1;
    PD::todayWatchAd.times = 4;
    PD::addAutoPopPanel("special_gift_bag");
    AM::saveLocalData("vip_expire_popup_" + PD::user.accid, Clock::local().day);
    reply("refresh_hall", R"({"code":0,"data":{"liveDailyReward":1,"firGiftPopup":0,"fineFoodPopup":0,
        "food":{"status":0},"noviceRemain":{"switch":1,"dailyPopup":0},"zqAct":{"switch":true,"dailyPopup":0},
        "divinationAct":{"popup":0},"matchSettle":{"id":1},"blackHoleMatchSettle":{"newSeason":{"seasonId":4}},
        "act_popup_show":1,"skin_lottery":{"status":1,"show":1},"yi_yuan":{"status":1,"popup":0,"unlock":true},
        "endless_rank_rewad":{"month":{"gold":7},"daily":{"diamonds":5}}}})");
    reply("special_gift_bag", R"({"code":0,"data":{"endTime":"23:59"}})");
    hall().pops.checkMoneyPoster();
    hall().refushHall();
    driver.wait(1);
    std::vector<std::string> windows;
    for (std::string next = opened(); !next.empty(); next = opened()) {
        windows.push_back(next);
        driver.wait(1);
    }
    EXPECT_THAT(windows, ElementsAre("moneyPoster", "LenRewardPanel", "FirstRechangePanel", "day7NoticePanel",
                                     "PigNoticePanel", "MoonNoticePanel", "luckyXunbaoNoticePanel", "LHPopPanel",
                                     "MatchSettlePanel", "rewardPanel3", "rewardPanel3", "VipFreeAdOverPanel",
                                     "VipFreeAdPanel", "ExclusiveOfferPanel", "oneYuanRecharge", "MatchSettlePanel"));
}

// The server tells of it until it has heard that it was seen.
TEST_F(HallTest, WhatABoardHasPaidIsShownOnce) {
    const Json before = Json::list({PD::user.coin, PD::user.diamond, PD::packet.reviveCard});
    const std::pair<std::string, const char*> boards[] = {
        {R"("month":{"of":601,"gold":3000,"prop":[{"id":45001,"num":2}]})", "x3000 金币 x2 复活卡 无尽月榜奖励"},
        {R"("week":{"of":2922,"diamonds":40})", "x40 钻石 无尽周榜奖励"},
        {R"("daily":{"of":20444,"gold":500})", "x500 金币 无尽日榜奖励"}};
    for (const auto& [paid, shown] : boards) {
        reply("refresh_hall", R"({"code":0,"data":{"endlessDailyReward":1,"endless_rank_rewad":{)" + paid + "}}}");
        hall().refushHall();
        driver.wait(1);
        if (&paid == &boards->first) {
            EXPECT_EQ(opened(), "LenRewardPanel");
            driver.wait(1);
        }
        EXPECT_EQ(driver.text("rewardPanel3"), shown);
        EXPECT_EQ(opened(), "rewardPanel3");
        hall().refushHall();
        driver.wait(1);
        EXPECT_EQ(opened(), "");
    }
    EXPECT_EQ(Json::list({PD::user.coin, PD::user.diamond, PD::packet.reviveCard}), before);  // the login counted it

    PD::carnival.reward = {{"gold", 70}};  // of another board
    for (const bool due : {true, false}) {
        hall().refushHall();
        driver.wait(3);
        EXPECT_EQ(driver.tap("sureBtn"), due);
    }
}

// After the first, the third and the fifth advert of a day, and not again until the next of them.
TEST_F(HallTest, WhoSeesManyAdvertsIsOfferedToSeeNone) {
    PD::showVipEntrance = true;
    AM::saveLocalData("pop_vip_" + PD::user.accid, 0);
    reply("refresh_hall", R"({"code":0,"data":{}})");
    for (int adverts = 0; adverts <= 6; ++adverts) {
        PD::todayWatchAd.times = adverts;
        hall().refushHall();
        driver.wait(1);
        EXPECT_EQ(opened(), adverts % 2 ? "VipFreeAdPanel" : "") << adverts;
    }
}

// Adverts and payments lie over the game, too, but nobody was elsewhere meanwhile.
TEST_F(HallTest, TheCashPosterComesAgainAfterARealReturnAlone) {
    PD::activityData2 = {Activity(Json{{"activity_id", 9}, {"actType", 26}, {"switch", true}})};
    auto back = [&] {
        AM::showNextPop();
        driver.wait(0.5);
        return opened();
    };
    hall().pops.checkMoneyPoster();
    EXPECT_EQ(back(), "moneyPoster");
    for (const char* end : {"clear", "fail AD", "fail pay", "fail settle_QPAD"}) {
        SCOPED_TRACE(end);
        EXPECT_EQ(play(end), "");
        for (const char* page : {"AD", "settle_QPAD", "pay"}) {
            Machine::requestMsg(page, {{"productId", 1}}, [](const Reply&) {});
            driver.wait(1);
            EXPECT_EQ(back(), "") << page;
        }
    }
    driver.background(60);
    EXPECT_EQ(back(), "moneyPoster");

    PD::activityData2 = {
        Activity(Json{{"activity_id", 8}, {"actType", 27}, {"switch", true}})};  // another one that pays
    driver.background(60);
    EXPECT_EQ(back(), "moneyPoster");

    // One that hasn't told of its end explains no second return.
    EXPECT_EQ(play("clear"), "");
    house.runOnServer([](LocalServer& server) { server.script("pay", {.action = ServerScript::Action::drop}); });
    Machine::requestMsg("pay", {{"productId", 1}}, [](const Reply&) {}, {.withAnimi = false});
    driver.wait(1);
    EXPECT_EQ(back(), "");
    driver.background(60);
    EXPECT_EQ(back(), "moneyPoster");
}

// --- Locks
TEST_F(HallTest, AModeIsUnlockedAndIntroduced) {
    PD::setFuncState(Func::GameTeam, State::Locked, {.tip = "玩三局无尽模式"});
    EXPECT_EQ(driver.text("lockAnimi_team"), "玩三局无尽模式");
    PD::setFuncState(Func::GameTeam, State::Locked, {.tip = "玩一局无尽模式"});
    PD::notifyFuncState();
    EXPECT_EQ(driver.text("lockAnimi_team"), "玩一局无尽模式");  // on the same padlock
    EXPECT_EQ(tapped("modeZd"), "");
    EXPECT_EQ(driver.text("TipPanel"), "玩一局无尽模式");
    const std::string shut = driver.text("modes");
    PD::setFuncState(Func::GameTeam, State::Guide);
    AM::showNextPop();
    driver.wait(0.5);
    EXPECT_NE(shut.find("玩一局无尽模式"), std::string::npos);
    EXPECT_EQ(driver.text("modes").find("玩一局无尽模式"), std::string::npos);  // while it springs
    EXPECT_TRUE(driver.shown("swallowTouch"));
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    EXPECT_FALSE(driver.shown("swallowTouch"));
    driver.tapAt({450, 700});  // elsewhere
    driver.wait(0.5);
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::FirstIn);
    EXPECT_EQ(tapped("modeZd"), "GroupPanel");
}

TEST_F(HallTest, AModeThatIsAboutToBeIntroducedShowsNoEmptyToast) {
    PD::setFuncState(Func::GameTeam, State::Guide, {.tip = ""});
    EXPECT_EQ(tapped("modeZd"), "");
    EXPECT_FALSE(driver.shown("TipPanel"));
}

TEST_F(HallTest, TheHandThatPointsAtAModeLeavesItsNameFree) {
    PD::pigOpenState.status = PD::PigOpenState::running;
    for (const auto& [mode, card, guide] :
         {std::tuple{Func::GameTeam, "modeZd", "TeamGuidePanel"}, {Func::ActFood, "modeFood", "FoodGuidePanel"}}) {
        PD::setFuncState(mode, State::Locked);
        PD::setFuncState(mode, State::Guide);
        AM::showNextPop();
        ASSERT_TRUE(driver.waitFor(guide)) << driver.why();
        const Node *name = driver.node(card)->find("title"), *tip = driver.node(guide)->find("arm");
        EXPECT_LT(tip->worldPoint({}).y, name->worldPoint({0, name->height() / 4}).y) << card;
        driver.tapAt({450, 700});
        driver.wait(0.5);
    }
}

// A touchpad's tap may begin and end between two pictures.
TEST_F(HallTest, TheShortestTapOpensTheModeThatIsBeingIntroduced) {
    PD::setFuncState(Func::GameTeam, State::Locked);
    PD::setFuncState(Func::GameTeam, State::Guide);
    AM::showNextPop();
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    const Vec2 card = driver.node("modeZd")->worldPoint({60, 60});
    Input::touch(0, TouchPhase::began, card);
    Input::touch(0, TouchPhase::ended, card);
    driver.wait(0.5);
    EXPECT_EQ(opened(), "GroupPanel");
}

TEST_F(HallTest, AModeWithoutIntroductionLosesItsPadlockAtOnce) {
    PD::setFuncState(Func::GameDld, State::Locked, {.tip = "再玩3局解锁"});
    EXPECT_TRUE(driver.shown("lockAnimi_dld"));
    PD::setFuncState(Func::GameDld, State::Guide);
    driver.wait(3);
    EXPECT_FALSE(driver.shown("lockAnimi_dld"));
}

// The server may open a mode for good while its guide is still to come: it does not fall back then.
TEST_F(HallTest, AGuideNeverClosesWhatIsOpen) {
    PD::setFuncState(Func::GameTeam, State::Locked);
    PD::setFuncState(Func::GameTeam, State::End);
    ASSERT_TRUE(driver.waitFor("TeamGuidePanel"));
    driver.tapAt({450, 700});
    driver.wait(0.5);
    EXPECT_EQ(opened(), "");
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::End);
}

// A finger that points through a window would make the player tap the window.
TEST_F(HallTest, AModeIsIntroducedOnceNothingLiesOverTheHall) {
    for (int unlocked : {State::Guide, State::FirstIn}) {
        for (int mode : {Func::GameTeam, Func::DEVOUR}) PD::setFuncState(mode, State::Locked);
        tap("btn_bag");
        for (int mode : {Func::GameTeam, Func::DEVOUR}) PD::setFuncState(mode, unlocked);
        AM::showNextPop();
        driver.wait(3);
        EXPECT_EQ(opened(), "backPackPanel");
        for (const char* guide : {"TeamGuidePanel", "SurviveGuidePanel"}) {  // one after the other
            ASSERT_TRUE(driver.waitFor(guide)) << driver.why();
            driver.wait(2);
            EXPECT_EQ(layer()->children().size(), 1u);
            driver.tapAt({450, 700});
            driver.wait(0.5);
        }
    }
}

TEST_F(HallTest, AModeIsIntroducedOnceAWindowThatCameMeanwhileIsClosed) {
    PD::setFuncState(Func::DEVOUR, State::Locked);
    PD::setFuncState(Func::DEVOUR, State::Guide);
    AM::showNextPop();
    driver.wait(0.3);  // the padlock springs
    Panels::open("MailPanel");
    driver.wait(4);
    EXPECT_EQ(layer()->children().size(), 1u);
    tap("btn_close");
    EXPECT_TRUE(driver.waitFor("SurviveGuidePanel")) << driver.why();
}

TEST_F(HallTest, AModeIsIntroducedOnceARewardHasBeenSeen) {
    PD::setFuncState(Func::DEVOUR, State::Locked);
    AM::showCommonAward(Json{{"gold", 10}});
    PD::setFuncState(Func::DEVOUR, State::Guide);
    AM::showNextPop();
    driver.wait(3);
    EXPECT_EQ(opened(), "");
    tap("sureBtn");
    EXPECT_TRUE(driver.waitFor("SurviveGuidePanel")) << driver.why();
}

TEST_F(HallTest, WindowsWaitForWhoPlaysOn) {
    furnish("LenRewardPanel");
    reply("refresh_hall", R"({"code":0,"data":{"endlessDailyReward":1}})");
    reply("endlessSkinShiyong", R"({"code":0,"data":{"trialSkinId":5}})");
    EXPECT_EQ(play("delay getIdentifyInfo 1"), "");
    auto playOn = [&] {
        PM.fightMode = fightMode_dj;
        MainScene::gotoScene(MainScene::fight);
        PM.clearFightMode = false;
        MainScene::gotoScene(MainScene::hall);
        driver.wait(3);
        ASSERT_EQ(layer()->children().size(), 1u);
        EXPECT_TRUE(layer()->child("EndlessSkinSYPanel"));
    };
    playOn();
    layer()->child<BaseGame>("EndlessSkinSYPanel")->decide();
    ASSERT_TRUE(reach("skip"));

    EXPECT_EQ(play("fail fight_start"), "");  // the player stays, and the chest opens after all
    playOn();
    layer()->child<BaseGame>("EndlessSkinSYPanel")->decide();
    driver.wait(1);
    EXPECT_EQ(opened(), "LenRewardPanel");
}

TEST_F(HallTest, AmongTheOtherModesALockedOneSaysWhatItWaitsFor) {
    for (const auto& [mode, button] : {std::pair(int(Func::BAPING), "btn_pipe"),
                                       {int(Func::CLASSICS), "btn_classic"},
                                       {int(Func::GameSurvive), "btn_survival"}}) {
        PD::setFuncState(mode, State::Locked, {.tip = std::string(button) + "再玩几局", .notify = 0});
        Panels::open("MorePanel");
        driver.wait(0.5);
        tap(button);
        driver.wait(0.3);
        EXPECT_EQ(driver.text("TipPanel"), std::string(button) + "再玩几局");
        EXPECT_EQ(opened(), "MorePanel");
        driver.wait(2.5);
        EXPECT_EQ(house.state(), "hall") << button;
    }
}

TEST_F(HallTest, TheWayToTheFirstSkinIsPointedAtOnce) {
    PD::setFuncState(Func::ActSkinHouse, State::Guide);
    ASSERT_TRUE(driver.waitFor("ActSkinHouseGuidePanel"));
    EXPECT_NE(driver.text("ActSkinHouseGuidePanel"), "");
    driver.tapAt({450, 700});  // elsewhere
    driver.wait(3);
    EXPECT_EQ(opened(), "");
    EXPECT_EQ(PD::getFuncState(Func::ActSkinHouse), State::FirstIn);
}

TEST_F(HallTest, EachLockedEntranceHasItsPadlock) {
    showAll();
    const Node& bar = *hall().bg.node("rightBottom/Image_bg");
    int locks = 0;
    auto check = [&](const Entrance& row, Node* button) {
        Node* padlock = button->find("lock").get();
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
            if (Node* calls = button->find("Panel_redp").get()) {
                EXPECT_EQ(calls->visible(), dots);
            }
            if (auto* icon = dynamic_cast<Skeleton*>(button->find("spineEff").get())) {
                EXPECT_EQ(icon->tint() == Color(80, 80, 80), locked) << row.node << button->name();
            }
        }
    };
    for (const Entrance& row : kEntrances) check(row, hall().bg.node(row.node));
    for (const BarEntrance& row : kBarEntrances) {
        check(row.way, bar.find(row.name));
        EXPECT_EQ(driver.text(row.name + std::string("/text")), row.text);
    }
    EXPECT_GT(locks, 10);
}

// Whatever the phone: a window lies over all of the screen, and what stands in a corner stands there.
TEST_F(HallTest, WindowsFitEachShapeOfScreen) {
    std::map<std::string, Vec2> corners;
    for (const Size frame : {Size{1334, 750}, {2340, 1080}, {2048, 1536}}) {
        Stage::setFrame(int(frame.width), int(frame.height));
        for (const auto& [panel, out, shade] : {std::tuple{"MorePanel", "btn_close", "touch"},
                                                {"revivePanel", "btn_cancel", ""},
                                                {"SignPanel", "btn_close", ""},
                                                {"VipFreeAdPanel", "Button_close", ""}}) {
            Node* window = Panels::open(panel);
            ASSERT_TRUE(window);
            driver.wait(1);
            const Vec2 corner = Vec2{Stage::size().width, Stage::size().height} - window->find(out)->worldPoint({0, 0});
            const Vec2 before = corners.try_emplace(panel, corner).first->second;
            EXPECT_NEAR(corner.x, before.x, 0.1) << panel << frame.width;
            EXPECT_NEAR(corner.y, before.y, 0.1) << panel << frame.width;
            if (*shade) {
                EXPECT_EQ(window->find(shade)->size(), Stage::size());
                EXPECT_EQ(window->find(shade)->worldPoint({0, 0}), Vec2());
            }
            opened();
        }
    }
    Stage::setFrame(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(HallTest, AnEntranceIsMarkedUntilItsFirstVisit) {
    PD::setFuncState(Func::ActRank, State::Locked);
    EXPECT_TRUE(driver.shown("btn_rank/lock"));
    PD::setFuncState(Func::ActRank, State::Guide);
    driver.wait(2);
    EXPECT_EQ(PD::getFuncState(Func::ActRank), State::FirstIn);
    EXPECT_FALSE(driver.shown("btn_rank/lock"));
    EXPECT_TRUE(driver.shown("btn_rank/Image_new"));
    PD::setFuncState(Func::ActRank, State::End);
    EXPECT_FALSE(driver.shown("btn_rank/Image_new"));
}
}  // namespace
