// Tests the data of the game modes: the player's team, the locks of features, and the ads and settings of the next
// match.

#include <gmock/gmock.h>

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/player/Login.h"
#include "src/player/User.h"
#include "tests/harness.h"

using testing::ElementsAre;

namespace {
// Each test starts from freshly initialised player data with the account id "me". Two listeners
// turn the events about the team and the locks into text and collect them in `events`, so a test
// can count them or require silence. The tests then call the setters of PD and GD as a server
// reply would, and compare the stored data with short strings.
class Modes : public ScreenTest {
protected:
    Modes() {
        PD::init();
        PD::setAccid("me");
        for (const char* key : {TM::UPDATE_TEAM_INFO, TM::UPDATE_FUNC_LOCK_STATE}) {
            Events::listen(root, key, [this](const Event& event) { events.push_back(event.value.text("-")); });
        }
    }
    static TeamUser user(const std::string& accid, const std::string& nickname = {}) {
        return TeamUser(Json{{"accid", accid}, {"nickname", nickname}});
    }
    // Puts order, nicknames and readiness into one string, so a single comparison covers them.
    // "bB? c meM " means that b, with the nickname B, is not ready, while c and me are.
    static std::string members() {
        std::string result;
        for (const TeamUser& member : PD::teamInfo.users)
            result += member.accid + member.nickname + (member.ready ? " " : "? ");
        return result;
    }
    std::vector<std::string> events;
};

TEST_F(Modes, UpdatesTheTeamAsMembersJoinAndLeave) {
    PD::addTeamUser(user("me"), true);
    // This call accounts for the first of the three events: the silent add before it sends none,
    // and the adds of b and c send one each.
    PD::setTeamInfo("me", 7);
    PD::addTeamUser(user("b"));
    PD::addTeamUser(user("c"));
    EXPECT_EQ(events.size(), 3u);
    PD::addTeamUser(user("b", "B"), true);  // keeps its place, and dispatches no event
    EXPECT_EQ(members(), "me bB c ");
    EXPECT_EQ(events.size(), 3u);
    // Without the silent flag, the old entry of the same accid goes and the new one is appended,
    // so "me" moves from the first place to the last instead of appearing twice.
    PD::addTeamUser(user("me", "M"));
    EXPECT_EQ(members(), "bB c meM ");

    // "me", who is both the owner and the local player, stays ready; the others have to confirm
    // again.
    PD::clearTeamReadyState();
    EXPECT_EQ(members(), "bB? c? meM ");
    PD::updateTeamUserReadyState("c", true);
    PD::removeTeamUser("b");
    PD::removeTeamUser("nobody");
    EXPECT_EQ(members(), "c meM ");
    // Without arguments, the owner and the id from the earlier call must survive.
    PD::setTeamInfo();
    EXPECT_EQ(PD::teamInfo.teamOwner, "me");
    EXPECT_EQ(PD::teamInfo.teamId, Json(7));
    events.clear();
    // When the player is removed, the whole team goes: c disappears too, and the owner is cleared.
    // Screens still get one event, not one per member.
    PD::removeTeamUser("me");
    EXPECT_EQ(events.size(), 1u);
    EXPECT_EQ(members(), "");
    EXPECT_FALSE(PD::teamInfo.isInTeam);
    EXPECT_EQ(PD::teamInfo.teamOwner, "");
}

TEST_F(Modes, ReadsFramesAndWritesPendantsInExtraInfo) {
    // The default is read from a user without extra info, so the cases below don't depend on its
    // number.
    const int defaultFrame = TeamUser(Json{{"accid", "a"}}).picFrameId;
    struct Case {
        const char* extraInfo;
        int frame;
    };
    // The frame may arrive as a number or as text. Empty or broken extra info must not throw, but
    // fall back to the default.
    for (Case c : {Case{R"({"picFrameId":41007})", 41007},
                   {R"({"picFrameId":"41008"})", 41008},
                   {"", defaultFrame},
                   {"{", defaultFrame}})
        EXPECT_EQ(TeamUser(Json{{"extraInfo", c.extraInfo}}).picFrameId, c.frame) << c.extraInfo;
    EXPECT_GT(defaultFrame, 0);
    // 0 means that no pendant is worn, and then the key is left out instead of being sent as 0.
    PD::user.pendantID = 0;
    EXPECT_FALSE(Json::parse(PD::getSelfExtraInfo()).has("pendant_id"));
    PD::user.pendantID = 5;
    EXPECT_EQ(Json::parse(PD::getSelfExtraInfo())["pendant_id"].integer(), 5);
}

TEST_F(Modes, TellsServerAndScreensAboutUnlockedFeatures) {
    using Func = PD::funcEnums;
    using State = PD::funcLockStateEnums;
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::End);  // without any data
    PD::initLockData({});
    EXPECT_THAT(PD::getAllFuncUnlockIds(), ElementsAre());
    // The second row with id 2 adds no second id, and the tip remains that of the first row. A
    // state sent as text is accepted, while the row with id 900 does not appear in the ids.
    PD::initLockData(Json::parse(R"({"totalUnlock":false,"unlockList":[{"id":2,"state":0,"desc":"五级开启"},
                                     {"id":27,"state":"1"},{"id":2,"state":3},{"id":900,"state":0}]})"));
    EXPECT_THAT(PD::getAllFuncUnlockIds(), ElementsAre(2, 27));
    EXPECT_EQ(PD::getFuncState(Func::GameTeam), State::Locked);
    EXPECT_EQ(PD::getFuncLockTip(Func::GameTeam), "五级开启");
    EXPECT_THAT(events, ElementsAre());
    // Discards what was sent so far, so that the checks below see only the messages about the new
    // states.
    app.sent();

    struct Case {
        int notify;
        bool server, client;
    };
    using Notify = PD::funcLockNotifyEnums;
    // Each case raises the state by one, because only a real change is announced.
    int state = State::Locked;
    for (Case c : {Case{Notify::NotifyAll, true, true},
                   {Notify::NotifyClient, false, true},
                   {Notify::NotifyServer, true, false},
                   {Notify::DonotNotify, false, false}}) {
        events.clear();
        PD::setFuncState(Func::GameTeam, ++state, {.notify = c.notify});
        // Repeating the same state still stores the new tip, which the last line of the test
        // checks, but it must send neither a message nor an event.
        PD::setFuncState(Func::GameTeam, state, {.tip = "等一等", .notify = c.notify});  // no change
        EXPECT_EQ(app.takeSent("guide_set_status*\"moduleId\":2,\"status\":" + std::to_string(state)), c.server);
        EXPECT_FALSE(app.takeSent("guide_set_status"));
        EXPECT_EQ(events.size(), c.client ? 1u : 0u);
    }
    EXPECT_EQ(PD::getFuncLockTip(Func::GameTeam), "等一等");
}

TEST_F(Modes, ChoosesTheAdsAfterMatchesAtTheLogin) {
    struct Case {
        const char* rows;
        int mold;
        double time;
    };
    // `mold` is the index of the row, and the first row serves if that index does not exist: with
    // mold 1, two rows give 90, but a single row gives 60. Rows may also come as an object;
    // without any row the time stays 0.
    for (Case c : {Case{R"([{"time":"60","interval":3},{"time":90}])", 0, 60},
                   {R"([{"time":"60"},{"time":90}])", 1, 90},
                   {R"([{"time":"60"}])", 1, 60},
                   {R"({"1":{"time":"70"}})", 0, 70},
                   {"[]", 0, 0},
                   {"false", 1, 0}}) {
        PD::endlessSettle_AD = {};
        PD::init();
        PD::endlessSettle_AD.setRows(Json::parse(c.rows));
        // An empty table that arrives later must not wipe the rows already received.
        PD::endlessSettle_AD.setRows({});
        PD::applyLogin({{"mold", c.mold}});
        EXPECT_EQ(PD::endlessSettle_AD.time, c.time) << c.rows;
        EXPECT_EQ(PD::endlessSettle_AD.new_no_ad, 0);
    }
    PD::endlessSettle_AD = {};
    PD::applyLogin({{"mold", 1}});
    // arrives after the login, so the next login uses it
    PD::endlessSettle_AD.setRows(Json::parse(R"([{"time":60},{"time":90}])"));
    EXPECT_EQ(PD::endlessSettle_AD.time, 0);
    PD::init();
    PD::applyLogin({{"mold", 1}});
    EXPECT_EQ(PD::endlessSettle_AD.time, 90);
}

TEST_F(Modes, StoresTheServersSettingsForMatches) {
    PD::setGameConfig(Json::parse(R"({"data":{"settings":{
        "map":[{"id":5,"name":"湖","mapSize":"6000,4000"},{"id":5,"name":"海","mapSize":"6000,5000"}],"buff":[{"id":1}]}}})"));
    EXPECT_EQ(GD::buff.size(), 1u);
    // The empty id after 5 leaves the choice of map 5 in place. Of the two rows with id 5 the
    // later one counts, and its text "6000,5000" becomes a list of two numbers.
    PD::setMap(5);
    PD::setMap({});
    PD::setMapData();
    EXPECT_EQ(PD::map["name"].text(), "海");
    EXPECT_EQ(PD::map["mapSize"].dump(), "[6000,5000]");
    PD::setMap(77);  // the table has no such row: the old fields stay
    PD::setMapData();
    EXPECT_EQ(PD::map["name"].text(), "海");
    // An empty reply keeps the tables that are already loaded.
    PD::setGameConfig({});
    EXPECT_TRUE(GD::map[5]);

    PD::gameThemeAdd = Json::parse(R"([{"id":1,"val":5},{"id":2,"val":1}])");
    // Values are added by id, whether they are numbers or text: 5 + "2" gives 7 for id 1. Id 2 has
    // no partner and stays, and the unknown id 3 is appended.
    PD::mergeGameThemeAdd(Json::parse(R"([{"id":"1","val":"2"},{"id":3,"val":4}])"));
    EXPECT_EQ(PD::gameThemeAdd.dump(), R"([{"id":1,"val":7},{"id":2,"val":1},{"id":3,"val":4}])");

    // Gears given as text or number become integer keys. The reward limit stands in one row only,
    // but is stored once for all gears.
    PD::setBigFightConf(
        Json::parse(R"([{"gear":"1","target":30,"settleAd":"1"},{"gear":2,"rewardLimit":5,"settleAd":0}])"));
    EXPECT_EQ(PD::big_fight.at(1).target, 30);
    EXPECT_TRUE(PD::big_fight.at(1).settleAd);
    EXPECT_FALSE(PD::big_fight.at(2).settleAd);
    EXPECT_EQ(PD::big_fight_RewardLimit, 5);
    // Unlike the general settings above, an empty list here clears the gears and the limit.
    PD::setBigFightConf({});
    EXPECT_TRUE(PD::big_fight.empty());
    EXPECT_EQ(PD::big_fight_RewardLimit, 0);
}
}  // namespace
