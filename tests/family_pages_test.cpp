// Tests the family's screens, with scripted replies of the server.
#include "driver/Finder.h"
#include "engine/io/Storage.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Skeleton.h"
#include "server/Economy.h"
#include "server/Goods.h"
#include "src/base/hub/TagMg.h"
#include "src/features/family/FamilyService.h"
#include "src/screens/hall/RedMgr.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/toast.h"

using namespace Messages;

namespace {
// Milliseconds, like the times in the event's messages. Task times and PD::getServerTime_Sec() are
// in seconds.
constexpr int64_t kMinute = 60'000, kHour = 60 * kMinute;
constexpr int kExclusive = FM::Zdy_Task_Type::EXCLUSIVE, kPublic = FM::Zdy_Task_Type::PUBLIC;

// Takes the record by value, so that a shared base such as `info` can serve several cases. Fields
// of the same name are replaced as a whole: a nested object in `changes` isn't merged with the old
// one but takes its place.
Json merged(Json record, const Json& changes) {
    for (const auto& [name, value] : changes.members()) record.set(name, value);
    return record;
}
// The form in which the messages carry rewards as well as costs: a list, here with a single entry.
Json items(int id, int count) { return Json::list({{{"itemId", id}, {"itemNum", count}}}); }
// The numbers are ids and not those of the pictures: 13 shows as family_frame_4 and 23 as
// family_color_5.
Json badge() {
    return Json::list({{{"type", "ICON"}, {"val", "3"}},
                       {{"type", "ICON_FRAME"}, {"val", "13"}},
                       {{"type", "BOTTOM_COLOR"}, {"val", "23"}}});
}
// A task that nobody has accepted, at 3 of 12, unless `changes` says otherwise. A `scoreRatio` of
// 10000 is the plain score, and 15000 shows as 150%. `taskTime` and `refreshCd` are seconds: two
// hours to finish it and ten minutes until the next one.
Json eventTask(const char* id, int type, const Json& changes) {
    return merged({{"uniqueId", id},
                   {"taskId", 5},
                   {"type", type},
                   {"status", 0},
                   {"score", 150},
                   {"taskQuality", 3},
                   {"taskIcon", "familyevent_apple"},
                   {"desc", "吃苹果"},
                   {"current", 3},
                   {"target", 12},
                   {"clothingGrade", 7},
                   {"scoreRatio", 10000},
                   {"taskTime", 7200},
                   {"refreshCd", 600}},
                  changes);
}
// Returns a command that waits until the game has sent this message.
std::string expectSent(int message, const std::string& body = "") {
    // The body is joined on directly, so an exact one has to begin with a space and a pattern with
    // an asterisk.
    return "expect sent " + std::to_string(message) + body;
}
// Returns a message as `sent` lists it.
std::string gameMessage(int message) { return "game " + std::to_string(message); }
// What badge() looks like on the screen, in the order in which picturesIn lists it. Each name ends
// with a space, the last one too, so that further pictures or an asterisk can follow directly.
constexpr const char* kBadge = "family_color_5.png family_frame_4.png family_icon_3.png ";

// Each test first scripts the replies with setReply, then opens a screen and checks it with
// runSteps. What the server sends unasked comes through sendFromServer. As a reply is read when
// the screen asks for it, it has to be set before the screen opens, and closeAll separates the
// cases of a loop so that the next one asks again.
class FamilyPages : public LoggedIn {
protected:
    // The player belongs to family 7 and has seen the guides 2 to 6, so none of them opens over
    // the screens. Guide 1 is left alone, as the test of the hall sets it itself.
    FamilyPages() {
        PD::setOwnFamilyId("7");
        for (const char* step : {"2", "3", "4", "5", "6"}) setGuideDone(step, true);
    }
    // The stored flag has the opposite sense: it is true while the guide is still to come. The
    // account's id is part of its name.
    static void setGuideDone(const std::string& step, bool done) {
        Storage::setFlag("familyDzyGuide_" + PD::user.accid + step, !done);
    }
    // The body is moved into the script. Setting the same message again changes what the next
    // request for it gets.
    void setReply(int message, Json body) { app.script("#" + std::to_string(message), {.body = std::move(body)}); }

    // A command of a play script, or a node and the texts and pictures that it must show.
    struct Step {
        // A step with an empty `expected` is a command. Otherwise the node's texts, " | " and its
        // pictures are compared as one line, so a node without pictures needs the bar and the
        // space at the end too.
        std::string commandOrNode, expected;
    };
    void runSteps(std::initializer_list<Step> steps) {
        for (const auto& [commandOrNode, expected] : steps) {
            if (expected.empty()) {
                EXPECT_EQ(play(commandOrNode), "") << commandOrNode;
                // A tap or an opening screen gets half a second before the next step reads the
                // result. Commands such as "expect" and "try tap" get none, so a test that needs
                // more time has its own "wait".
                if (commandOrNode.starts_with("tap") || commandOrNode.starts_with("open")) driver.wait(0.5);
                continue;
            }
            expectMatch(commandOrNode, expected,
                        driver.text(commandOrNode) + " | " + picturesIn(driver.node(commandOrNode)));
        }
    }
    // Keeps the order of `names` and puts a space after each, so an expected text ends with a
    // space, and is empty when none of them is shown.
    std::string shownButtons(const std::string& place, std::initializer_list<const char*> names) {
        std::string shown;
        for (const char* name : names)
            if (driver.shown(place + "/" + name)) shown += std::string(name) + " ";
        return shown;
    }
    void closeAll() {
        // These dialogs are looked for below the root and removed on their own, before the panels'
        // layer is emptied. One left open would cover the next case's screen and answer its
        // checks.
        for (const char* dialog : {"DialogPanel", "UseDiamondDialog"})
            if (auto open = MainScene::root()->find(dialog)) open->remove();
        Panels::layer()->removeChildren();
        driver.wait(0.1);
    }
    // Returns the event with these times, in milliseconds from now. Its entrances disappear at `closes`.
    static Json event(int64_t begins, int64_t ends, int64_t closes = 9 * kHour) {
        // The server's time is in whole seconds, the event's in milliseconds. As all times count
        // from this call, an event made earlier in a test is further on than its numbers say.
        const int64_t now = PD::getServerTime_Sec() * 1000;
        return {{"hasQualification", true},
                {"familyInfo", {{"familyIndex", "7"}}},
                {"activateTotems", Json::list({"甲", "乙"})},
                {"activityInfo",
                 {{"showTime", now - 3 * kHour},
                  {"startTime", now + begins},
                  {"endTime", now + ends},
                  {"closeTime", now + closes}}}};
    }
};

TEST_F(FamilyPages, ShowsWhichFamiliesThePlayerCanJoin) {
    PD::setOwnFamilyId("");
    // A family with free rooms and no conditions. Each of the four rows below changes what decides
    // its button and its marks.
    const auto family = [](const char* id, const Json& changes) {
        return merged({{"familyIndex", id},
                       {"familyName", "灯塔"},
                       {"leaderNickname", "阿橙"},
                       {"familyGrade", 3},
                       {"memberNum", 4},
                       {"maxMemberNum", 10},
                       {"activationWeekly", 5},
                       {"rankId", 7}},
                      changes);
    };
    // The first can be joined at once, the second wants an application, the third has had one, and
    // the fourth is full and asks for a level of 90 as well. Its tap must name the level, so that
    // check comes before the one for free rooms.
    const Json families = Json::list(
        {family("1", {{"rankId", 1}, {"seasonGroupId", 2}}), family("2", {{"isAgree", 1}, {"styles", badge()}}),
         family("3", {{"status", 1}, {"memberNum", 10}}), family("4", {{"memberNum", 10}, {"dressUpRequired", 90}})});
    const Json list{{"pageResp", {{"pageNum", 1}, {"pages", 1}}}, {"families", families}};
    const int64_t now = PD::getServerTime_Sec() * 1000;
    // `nextTime` is in milliseconds. With status 2 the button is there but finds no family to
    // apply to; with status 1 and a time to come it is replaced by the one that cools down.
    const auto fastApply = [&](int status, int64_t nextTime) {
        return Json{{"fastApplyStatus", status},
                    {"nextAvailableTs", nextTime},
                    {"firstTimeRewards", items(ItemId::familyCoin, 100)},
                    {"fastJoinText", "第一次有礼"}};
    };
    setReply(FAMILY_LIST, merged(list, {{"fastApply", fastApply(2, 0)}}));
    runSteps({{"open ApplyFamilyPanel"},
              {"wait 1.5"},
              {"cell_0",
               "灯塔 Lv.3 总动员 族长 阿橙 本周活跃 5 成员 4/10 无需审批 加入 | "
               "findfamily/house-1 hall/rank_1.png * findfamily/lit findfamily/lit "},
              {"cell_1", "7 灯塔 Lv.3 族长 * 成员 4/10 申请 | findfamily/house-5 " + std::string(kBadge) + "*"},
              {"cell_2", "7 灯塔 Lv.3 族长 * 成员 10/10 已申请 | *"},
              {"cell_3", "7 灯塔 Lv.3 已满员 族长 * 成员 10/10 装扮等级>=90 加入 | *"},
              {"tap cell_3/btn_join"},
              {"expect text TipPanel 装扮等级不足"},
              {"wait 3"},
              {"tap btn_fast"},
              {"expect text TipPanel 当前无可申请家族"},
              {"Node_first", "x100 第一次有礼 | prop_64.png *"},
              {"wait 3"},
              {"drag ApplyFamilyPanel/list 0 200 0.1"},
              {"expect text TipPanel 没有数据了"}});
    // Takes what has been sent so far, so that the check below sees only the message of the next
    // tap.
    app.sent();
    setReply(FAMILY_JOIN, {{"familyIndex", "2"}, {"status", int(FM::JoinReplyStatus::IN_REVIEW)}});
    runSteps(
        {{"tap cell_1/btn_apply"}, {expectSent(FAMILY_JOIN, "*\"familyIndex\":\"2\"")}, {"cell_1", "* 已申请 | *"}});

    // Two waits at once: an hour for applying to all and half an hour for joining any. Some
    // seconds have passed since `now` was read and the minutes are rounded down, so they show as
    // 59 and 29.
    sendFromServer(FAMILY_LIST, merged(list, {{"fastApply", fastApply(1, now + kHour)},
                                              {"nextFamilyJoinEnableTime", now + kHour / 2}}));
    runSteps({{"wait 0.5"},
              {"expect no btn_fast"},
              {"expect text Text_cd (59分*)"},
              {"tap btn_cooling"},
              {"expect text TipPanel 一键申请冷却中"},
              {"tap cell_0/btn_join"},
              {"expect text FamilyTipsPanel 29分后可加入新家族"}});
    // The client knows the waiting time and must not ask the server.
    EXPECT_FALSE(app.takeSent(gameMessage(FAMILY_JOIN)));
    // Reads the time again, as `now` is already some seconds old. The button has to come back when
    // the two seconds are over, without another message.
    sendFromServer(FAMILY_LIST, merged(list, {{"fastApply", fastApply(1, PD::getServerTime_Sec() * 1000 + 2000)}}));
    runSteps({{"wait for btn_cooling"}, {"wait for btn_fast 4"}, {"expect no btn_cooling"}});
}

TEST_F(FamilyPages, ShowsButtonsByPosition) {
    // The nickname ends with the first character of the account's id. The player's begins with 1,
    // hence 甲1 in the rows below.
    const auto member = [](const std::string& accid, int position, bool online) {
        return Json{{"accid", accid},         {"nickname", "甲" + accid.substr(0, 1)},
                    {"position", position},   {"activationDaily", 11},
                    {"activationWeekly", 22}, {"isOnline", online},
                    {"dressLv", 9},           {"rankId", 5}};
    };
    // The permission lets position 2 dismiss position 3 and nobody else. The leader isn't listed,
    // but may dismiss both. The notice has five lines on purpose, one more than the screen takes.
    const Json familyInfo{
        {"familyIndex", "7"},
        {"familyName", "灯塔"},
        {"familyGrade", 2},
        {"currExp", 30},
        {"maxExp", 120},
        {"notice", "甲\n乙\n丙\n丁\n戊"},
        {"isAgree", 1},
        {"styles", badge()},
        {"dismissPermission", Json::list({{{"pos", 2}, {"permission", Json::list({{{"pos", 3}, {"status", 1}}})}}})}};
    // One row for each position from leader to member. The buttons have to be in the order in
    // which the test asks for them below, as the texts are compared whole.
    const struct {
        int position;
        const char *buttons, *ownRoom;
        bool canDismissElders, canDismissMembers;
    } cases[] = {
        {1, "settingBtn changeBtn descBtn joinBtn abdicateBtn ", "5 9 甲1 族长 * 转让 | *post-brown *", true, true},
        {2, "joinBtn quitBtn ", "5 9 甲1 副族长 * 退出 | *post-purple *", true, false},
        {3, "joinBtn quitBtn ", "5 9 甲1 长老 * 退出 | *post-green *", false, false},
        {4, "quitBtn ", "5 9 甲1 成员 * 退出 | *post-blue *", false, false}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.position);
        // The player comes first and so is cell_0, the elder is cell_1 and the plain member
        // cell_2. Only the elder is online.
        setReply(FAMILY_MY_FAMILY_INFO, {{"familyInfo", familyInfo},
                                         {"members", Json::list({member(PD::user.accid, testCase.position, false),
                                                                 member("b", 3, true), member("c", 4, false)})}});
        runSteps({{"open FamilyMainPanel"}, {"wait 1"}, {"cell_0", testCase.ownRoom}});
        EXPECT_EQ(shownButtons("FamilyMainPanel",
                               {"settingBtn", "changeBtn", "descBtn", "joinBtn", "abdicateBtn", "quitBtn", "outBtn"}),
                  testCase.buttons);
        for (const auto& [cell, canDismiss] :
             {std::pair{"cell_1", testCase.canDismissElders}, {"cell_2", testCase.canDismissMembers}}) {
            // The button for dismissing is in the window that opens from the picture of the
            // member, so it is looked at there for each of the two. The window is removed by hand,
            // as closeAll comes only after both.
            runSteps({{std::string("tap FamilyMainPanel/") + cell + "/head_click_image"}, {"wait for UserInfoPanel"}});
            EXPECT_EQ(driver.shown("familyQuit"), canDismiss) << cell;
            MainScene::root()->find("UserInfoPanel")->remove();
        }
        // How the rows, the notice and the badge look doesn't depend on the position, so it is
        // enough to check it once.
        if (testCase.position == 1)
            runSteps({{"cell_1", "5 9 甲b 长老 今日活跃 11 本周活跃 22 在线 | family/room-mint *"},
                      {"cell_2", "5 9 甲c 成员 今日活跃 11 本周活跃 22 离线 | family/room-dusk *"},
                      {"FamilyMainPanel/notice", "甲 乙 丙 丁 戊 | "},  // joined, because five lines don't fit
                      {"FamilyMainPanel/exp", "30/120 | "},
                      {"FamilyMainPanel/familyIcon", "* | " + std::string(kBadge)},
                      {"tap abdicateBtn"},
                      {"ChangeFamilyPos/cell_0", "5 9 甲b *"}});  // without the player
        closeAll();
    }
}

TEST_F(FamilyPages, ShowsTheStateOfRewardBoxes) {
    Json boxes = Json::list();
    // One box for each state: 0 is out of reach, 1 is locked, 2 can be opened and 3 has been. The
    // targets are 100, 200, 300 and 400.
    for (int status = 0; status < 4; ++status)
        boxes.push({{"target", 100 * (status + 1)}, {"status", status}, {"items", items(ItemId::gold, 70 + status)}});
    // With 300 points the second box would be reached, yet it must show its lock: the state comes
    // from the server and isn't worked out from the points.
    setReply(FAMILY_MY_FAMILY_INFO, {{"familyInfo", {{"familyIndex", "7"}, {"activationWeekly", 300}}},
                                     {"members", Json::list()},
                                     {"activations", boxes}});
    runSteps({{"open FamilyMainPanel"},
              {"taskRBtn1", "100 | family/box-full "},
              {"taskRBtn2", "200 | *box-full *"},
              {"taskRBtn3", "300 | *box-full *"},
              {"taskRBtn4", "400 | family/box-open "},
              {"tap taskRBtn4"},
              {"expect text TipPanel 您已领取该奖励"}});
    // Only the box that can be opened has a dot. The first has no mark at all, and the fourth
    // shows by its picture that it is empty.
    const char* marks[] = {"", "taskLock ", "dot ", ""};
    for (int i = 1; i <= 4; ++i) {
        const std::string box = "taskRBtn" + std::to_string(i);
        EXPECT_EQ(shownButtons(box, {"taskLock", "dot"}), marks[i - 1]) << box;
    }
}

TEST_F(FamilyPages, ShowsTheRewardsThatATaskStillHas) {
    // The first four count the states of a task, from 1 to 4. The numbering then begins again at 0
    // for the reward of the ad, which is still to be had at 0.
    enum { open = 1, done, rewarded, ended, adReward = 0, noAdReward };
    // The id follows from the state, so the claim for the finished task must name 102. Without a
    // reward for the ad its list is empty too. The ended task is of type 3, which has the golden
    // paper.
    const auto task = [](int status, int adState) {
        return Json{{"taskId", 100 + status},
                    {"taskType", status == ended ? 3 : 1},
                    {"status", status},
                    {"advancedRecvStatus", adState},
                    {"desc", "玩几局"},
                    {"current", 1},
                    {"target", 3},
                    {"rewards", items(ItemId::gold, 200)},
                    {"advertisementRewards", adState == noAdReward ? Json::list() : items(ItemId::familyCoin, 10)}};
    };
    // A finished task has two claims, its own and the one for the ad. Once the first is taken the
    // other stays; only when neither is left does the row say that it is done with.
    setReply(TASK_LIST, {{"tasks", Json::list({task(open, adReward), task(done, adReward), task(rewarded, adReward),
                                               task(rewarded, noAdReward), task(ended, noAdReward)})}});
    runSteps({{"open FamilyTaskPanel"},
              {"wait 0.5"},
              {"cell_0", "玩几局（1/3） x200 再得 x10 前往 | family/paper-plain *money_1.png prop_64.png "},
              {"cell_1", "玩几局 x200 再得 x10 领取 领取 | *"},
              {"cell_2", "玩几局 x200 再得 x10 领取 | *"},
              {"cell_3", "玩几局 x200 已领取 | *"},
              {"cell_4", "玩几局 x200 已结束 | family/paper-gold *"}});
    // The text of the row can't tell which of the two claims is left, as both buttons bear the
    // same word.
    EXPECT_EQ(shownButtons("FamilyTaskPanel/cell_2", {"btn_go", "btn_get", "btn_ad"}), "btn_ad ");
    // Switched off before the tab is tapped, so that the page shows the pause between seasons in
    // place of the season's time.
    PD::user.seasonSwitch = false;
    runSteps({{"tap FamilyTaskPanel/tab_3"},
              {"expect text FamilyTaskPanel/tip 家族成就*"},
              {"tap FamilyTaskPanel/tab_1"},
              {"expect text FamilyTaskPanel/tip 每天0点换新任务"},
              {"expect text noSeason 赛季休息中"},
              {"expect no seasonTime"}});
    // Forgets the requests of opening the page, among them one for the list, so that the one
    // expected after the claim is really a new one.
    app.sent();
    // A claim of type 0 is the task's own reward, and type 1 is the one for the ad. The second
    // leaves only after the ad has played, hence the three seconds.
    runSteps({{"tap cell_1/btn_get"},
              {expectSent(TASK_RECEIVE_REWARDS, " {\"taskId\":102,\"recvType\":0}")},
              {expectSent(TASK_LIST)},
              {"tap cell_1/btn_ad"},
              {"wait 3"},
              {expectSent(TASK_RECEIVE_REWARDS, " {\"taskId\":102,\"recvType\":1}")}});
}

TEST_F(FamilyPages, AnAdCountsForItsTaskUntilTheRewardArrives) {
    // Both tasks have had their own reward and wait for the one of the ad. The list is asked for
    // directly, so this works with the page open or closed, and the page shows what came.
    const auto showTasks = [&](int firstAdState) {
        const auto task = [](int id, int adState) {
            return Json{{"taskId", id}, {"taskType", 1}, {"status", 3}, {"advancedRecvStatus", adState}};
        };
        setReply(TASK_LIST, {{"tasks", Json::list({task(101, firstAdState), task(102, 0)})}});
        FamilyService::c2sFamilyTaskList(1);
        driver.wait(1);
    };
    // Taps the ad button of a row. Returns whether this played an ad, and claimed the reward.
    const auto tapAd = [&](const char* row) {
        // Empties the list of what was sent, so that the counts below belong to this tap alone.
        // Five seconds are enough for the ad and the claim after it.
        app.sent();
        tap(std::string(row) + "/btn_ad");
        driver.wait(5);
        const auto sent = countSent();
        return std::pair{sent.contains("phone AD"), sent.contains(gameMessage(TASK_RECEIVE_REWARDS))};
    };
    showTasks(0);
    playAll({"open FamilyTaskPanel", "wait 1"});
    // Without a connection the claim can't leave, but the ad has been seen. That is why the next
    // tap on this row claims at once and plays none.
    SocketClient::disConnect();
    playAll({"tap cell_0/btn_ad", toast(LG::loginTip::fwqycLJFM).c_str()});
    SocketClient::connect();
    driver.wait(1);
    // From here on the server gives no answer to a claim, so the client can't know whether the
    // reward was booked.
    app.script("#" + std::to_string(TASK_RECEIVE_REWARDS), {.action = ServerScript::Action::drop});
    EXPECT_EQ(tapAd("cell_0"), std::pair(false, true));
    driver.wait(15);
    // What was seen for the first task doesn't count for the second, which needs an ad of its own.
    EXPECT_EQ(tapAd("cell_1"), std::pair(true, true));
    driver.wait(15);
    // The claim for the first task is still unanswered, so it is sent again without another ad,
    // and also after the second task has had its turn.
    EXPECT_EQ(tapAd("cell_0"), std::pair(false, true));
    driver.wait(15);
    // State 1 tells the client that the reward has arrived, which uses up the ad. When the state
    // returns to 0, a new ad is due.
    showTasks(1);
    showTasks(0);  // the next day
    EXPECT_EQ(tapAd("cell_0"), std::pair(true, true));
}

TEST_F(FamilyPages, PointsAtTheRunningEventInTheHall) {
    // The constructor leaves this guide as it finds it. It has to be due here, or it would not
    // open for the running event.
    setGuideDone("1", false);
    // The entrance is there until `closes`, before the beginning and after the end as well, but
    // the guide points at it only while the event runs. The running event comes last, because the
    // checks after the loop need its guide open.
    const struct {
        int64_t begins, ends, closes;
        bool open, runs;
    } cases[] = {{kHour, 2 * kHour, 3 * kHour, true, false},
                 {-2 * kHour, -kHour, kHour, true, false},
                 {-3 * kHour, -2 * kHour, -kHour, false, false},
                 {-kHour, kHour, 2 * kHour, true, true}};
    for (const auto& [begins, ends, closes, open, runs] : cases) {
        SCOPED_TRACE(begins);
        sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(begins, ends, closes));
        driver.wait(1);
        EXPECT_EQ(driver.shown("btn_family_zdy"), open);
        EXPECT_EQ(driver.shown("FirstInGuidePanel"), runs);
    }
    runSteps({{"expect text FirstInGuidePanel 家族总动员开始啦*"}});
    // The caption is a direct child of the button; the arm may lie deeper in the guide.
    const Node *caption = driver.node("btn_family_zdy")->child("text"),
               *arm = driver.node("FirstInGuidePanel")->find("arm");
    // The guide doesn't cover the caption.
    EXPECT_LT(arm->worldPoint({}).y, caption->worldPoint({0, caption->height() / 4}).y);
}

TEST_F(FamilyPages, ShowsEventTasksMilestonesAndTiers) {
    const int64_t now = PD::getServerTime_Sec() * 1000;
    // The time of acceptance is now, so nearly the full two hours remain; with the seconds that
    // have passed they show as 1时59分.
    const auto acceptedBy = [&](const std::string& accid) {
        return Json{{"status", 1}, {"acceptor", {{"accid", accid}, {"acceptTime", now}}}};
    };
    const Json exclusiveTask = eventTask("a", kExclusive, {{"scoreRatio", 15000}}),
               commonTask = eventTask("d", kPublic, {{"taskQuality", 1}});
    // One of three tasks has been accepted, so two are left. The family is in the second tier,
    // which isn't open to a look. The bonus of the first tier is 250 and shows as 2.50%, in
    // hundredths of a percent.
    const Json info{{"acceptTimes", 1},
                    {"acceptTotalTimes", 3},
                    {"familyJf", 700},
                    {"familyJfRank", 4},
                    {"myJf", 90},
                    {"familyInfo", {{"rank", 2}}},
                    {"gears", Json::list({{{"rank", 1},
                                           {"rankName", "青铜"},
                                           {"riseCondition", 8},
                                           {"totem", {{"attributes", Json::list({{{"id", 3}, {"value", 250}}})}}}},
                                          {{"rank", 2}, {"rankName", "白银"}, {"isOpen", 0}}})}};
    // A person needs a tenth of the family's points: 50, 60 and 100. For both sides a state of 0
    // is not reached, 1 can be taken and 2 has been. The level is a whole division, so 500 and 600
    // are both level 1, and 1000 is level 2.
    const auto milestone = [](int score, int familyStatus, int personalStatus) {
        return Json{{"level", score / 500},
                    {"familyScore", score},
                    {"personalScore", score / 10},
                    {"familyStatus", familyStatus},
                    {"personalStatus", personalStatus},
                    {"familyRewards", items(ItemId::gold, score)},
                    {"personalRewards", items(ItemId::familyCoin, 10)}};
    };
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    // Five tasks for five looks: the player's exclusive one, one accepted by the player, one
    // accepted by another, a free one of low quality, and one that comes only in five minutes.
    setReply(
        FAMILY_ACTIVITY_INFO,
        merged(info, {{"tasks", Json::list({exclusiveTask, eventTask("b", kPublic, acceptedBy(PD::user.accid)),
                                            eventTask("c", kPublic, acceptedBy("other")), commonTask,
                                            eventTask("e", kExclusive, {{"refreshCdTime", now + 5 * kMinute}})})}}));
    // The family's states are 2, 1 and 0, one for each picture of a prize. Only the first
    // milestone has a personal reward waiting.
    setReply(FAMILY_MILESTONE,
             {{"milestones", Json::list({milestone(500, 2, 1), milestone(600, 1, 0), milestone(1000, 0, 0)})},
              {"familyScore", 700},
              {"personalScore", 90}});
    // Tasks and prizes are numbered from 1 in the order of the replies. The task that is still to
    // come has no details, so a tap on it must open nothing.
    runSteps({{"open FamilyZdyMainPanel"},
              {"wait 0.5"},
              {"FamilyZdyMainPanel",
               "500 600 1000 * 剩余2时0分 家族积分 700 排名 4 700/1000 我的积分 90 我的排名 未上榜 "
               "可接次数：2/3 * | *awake-1 *awake-2 *asleep-3 *"},
              {"task_1", "+150 专属 150% | familyevent/lantern-3 familyevent_apple.png *"},
              {"task_2", "+150 | * in animation0 *"},
              {"task_4", "+150 | familyevent/lantern-1 familyevent_apple.png family/score "},
              {"task_5", "刷新中 * 专属 | familyevent/lantern-off *"},
              {"prize_1", "500 | familyevent/prize-done hall/money_1.png "},
              {"prize_2", "600 | familyevent/prize-ready hall/money_1.png "},
              {"prize_3", "1000 | familyevent/prize hall/money_1.png "},
              {"tap task_5"},
              {"expect no FamilyZdyTaskDetail"}});
    // The buttons depend on who has accepted the task. A free one can be accepted, and refreshed
    // too if it is exclusive; the player's own can be given up or played; another's can only be
    // looked at.
    const struct {
        const char *task, *expected, *buttons;
    } details[] = {
        {"task_1", "+150 专属任务 吃苹果*02:00:00*装扮等级要求：7 更新 接取 | *lantern-3 familyevent_apple.png *",
         "Btn_refresh Btn_accept "},
        {"task_2", "+150 公共任务 吃苹果*3/12 剩余时间 1时59分 放弃 前往 | *", "Btn_abandon Btn_goto "},
        {"task_3", "+150 公共任务 吃苹果*3/12 剩余时间 1时59分 | *", ""},
        {"task_4", "+150 公共任务 吃苹果*装扮等级要求：7 接取 | *lantern-1 *", "Btn_accept "}};
    for (const auto& testCase : details) {
        SCOPED_TRACE(testCase.task);
        // The details are closed again after each case, since the next task lies beneath them.
        runSteps({{std::string("tap ") + testCase.task}, {"FamilyZdyTaskDetail", testCase.expected}});
        EXPECT_EQ(shownButtons("FamilyZdyTaskDetail", {"Btn_refresh", "Btn_abandon", "Btn_accept", "Btn_goto"}),
                  testCase.buttons);
        runSteps({{"tap FamilyZdyTaskDetail/btn_close"}});
    }
    // The family has 700 of the 1000 points of the last milestone, and the task is at 3 of 12.
    for (const auto& [bar, percent] : {std::pair{"milestoneBar", 70}, {"task_2/progBar", 25}})
        EXPECT_NEAR(dynamic_cast<Bar&>(*driver.node(bar)).percent(), percent, 0.1) << bar;
    // The animation is the first child of the node. The cast to a reference throws if something
    // else lies there, so a wrong node can't pass unnoticed.
    const auto clipOf = [this](const std::string& place) {
        return dynamic_cast<Skeleton&>(*driver.node(place)->children().front()).currentClip();
    };
    EXPECT_EQ(clipOf("FamilyZdyMainPanel/badge"), "animation2");  // of the second tier
    EXPECT_EQ(clipOf("chest"), "animation_gaoji_chuxian");        // has a reward
    // An empty reply is enough here, as only the requests are checked: type 2 with a level claims
    // one personal reward, and level -1 with type 0 claims everything at once.
    setReply(FAMILY_MILESTONE_RECV, Json::object());
    runSteps({{"tap baoxiangNode"},
              {"FamilyZdyMilestone",
               "家族积分 700 个人积分 90 500 x500 需要50点个人积分 x10 600 x600 需要60点个人积分 x10 "
               "1000 x1000 需要100点个人积分 x10 *"},
              {"tap list_personal/item1"},
              {expectSent(FAMILY_MILESTONE_RECV, " {\"level\":1,\"type\":2}")},
              {"tap BtnOneKey"},
              {expectSent(FAMILY_MILESTONE_RECV, " {\"level\":-1,\"type\":0}")},
              {"tap FamilyZdyMilestone/btn_close"},
              {"tap Panel_bei"}});
    // The flag marks the family's tier.
    EXPECT_EQ(driver.node("FamilyZdyRankDetail/flag")->x(), driver.node("Node_item2")->x());
    // A tap on the closed tier gives only a hint. The open one shows its condition, the first
    // eight of the group, and the bonus of its totem.
    runSteps({{"tap Node_item2"},
              {"expect text TipPanel 暂未开放"},
              {"tap Node_item1"},
              {"FamilyZdyRankDetail/popup", "青铜 在小组排名前8 ·金币加成 +2.50% | *"},
              {"tap popup/touch"},
              {"tap FamilyZdyRankDetail/btn_close"}});

    // A new task and the end of the event need no request.
    const int64_t soon = PD::getServerTime_Sec() * 1000 + 2000;
    // The client learns of the near end first. The new task is due after two seconds and the end
    // comes half a second later, so one wait covers both.
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2500));
    setReply(FAMILY_ACTIVITY_INFO,
             merged(info, {{"tasks", Json::list({eventTask("e", kExclusive, {{"refreshCdTime", soon}})})}}));
    closeAll();
    // Made anew after the page has closed, because the times count from the call of event() and
    // the first one has been running since.
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2500));
    runSteps({{"open FamilyZdyMainPanel"},
              {"task_1", "刷新中 * | *"},
              {"wait 2.5"},
              {"task_1", "+150 专属 | *lantern-3 *"},
              {"expect text zdyCD 活动已结束"}});
}

TEST_F(FamilyPages, ShowsThePricesOfTasksAndRefreshes) {
    // The third task belongs to another, so the list holds one task of each kind that the page
    // tells apart: exclusive, free and taken.
    const Json exclusiveTask = eventTask("a", kExclusive, {{"scoreRatio", 15000}}),
               commonTask = eventTask("d", kPublic, Json::object()),
               takenTask = eventTask("c", kPublic, {{"status", 1}, {"acceptor", {{"accid", "other"}}}});
    // Two of three tasks are accepted, so one is left. The free refreshes count what has been
    // used: those for common tasks are gone, while one is left for the exclusive ones.
    const Json info{
        {"acceptTimes", 2},           {"acceptTotalTimes", 3},         {"freeRefreshTimes", 3},
        {"freeRefreshTotalTimes", 3}, {"personalFreeRefreshTimes", 2}, {"personalFreeRefreshTotalTimes", 3}};
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    setReply(FAMILY_MILESTONE, Json::object());
    // `info` holds only what a case changes, and `expected` is a command that checks the result of
    // the tap. Where the free times are used up and the server names no price, nothing can be
    // bought. Where it does, 9 diamonds are too few for a price of 10, while 10 are enough to be
    // asked.
    const struct {
        Json info;
        int diamonds;
        const char *task, *button;
        std::string expected;
    } cases[] = {
        {{}, 0, "task_1", "Btn_refresh", "expect text DialogPanel *专属任务10分钟*150%*剩余免费刷新次数：1/3*"},
        {{{"personalFreeRefreshTimes", 3}}, 9, "task_1", "Btn_refresh", "expect text TipPanel 刷新次数已用尽"},
        {{{"personalFreeRefreshTimes", 3}, {"personalRefreshCosts", items(ItemId::diamonds, 10)}},
         9,
         "task_1",
         "Btn_refresh",
         toast(LG::diamondbuzu)},
        {{{"pubRefreshEnabled", 1}, {"refreshCosts", items(ItemId::diamonds, 5)}},
         9,
         "task_2",
         "Btn_refresh",
         "expect text UseDiamondDialog *5*购买一次刷新机会*"},
        {{{"acceptTimes", 3}}, 9, "task_1", "Btn_accept", "expect text TipPanel 次数已用尽"},
        {{{"acceptTimes", 3}, {"buyAcceptTimesCosts", items(ItemId::diamonds, 10)}},
         9,
         "task_1",
         "Btn_accept",
         toast(LG::diamondbuzu)},
        {{{"acceptTimes", 3}, {"buyAcceptTimesCosts", items(ItemId::diamonds, 10)}},
         10,
         "task_2",
         "Btn_accept",
         "expect text UseDiamondDialog *10*购买一次接取任务的机会*"},
        {{}, 0, "task_2", "Btn_accept", expectSent(FAMILY_TASK_ACCEPTED, " {\"uniqueId\":\"d\"}")}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.expected);
        // The case is laid over the common record, and the tasks are added last. Both have to be
        // in place, like the diamonds, before the page is opened.
        setReply(FAMILY_ACTIVITY_INFO,
                 merged(merged(info, testCase.info), {{"tasks", Json::list({exclusiveTask, commonTask, takenTask})}}));
        PD::setDiamond(testCase.diamonds);
        closeAll();
        runSteps({{"open FamilyZdyMainPanel"},
                  {std::string("tap ") + testCase.task},
                  {std::string("tap ") + testCase.button},
                  {testCase.expected}});
    }
    closeAll();

    // Each purchase brings the next price and number of tasks.
    setReply(FAMILY_ACTIVITY_INFO,
             merged(info, {{"tasks", Json::list()}, {"buyAcceptTimesCosts", items(ItemId::diamonds, 10)}}));
    // The reply stands for the state after the purchase: one accepted of four, so 3/4, and 25 for
    // the next. The page must take both from it and not go on with the 10 of the first list.
    setReply(FAMILY_TASK_INCR_ACCEPT_TIMES,
             {{"acceptTimes", 1}, {"acceptTotalTimes", 4}, {"buyAcceptTimesCosts", items(ItemId::diamonds, 25)}});
    // Enough for both prices, so that the second tap shows the question and not a lack of
    // diamonds.
    PD::setDiamond(100);
    runSteps({{"open FamilyZdyMainPanel"},
              {"tap addBtn"},
              {"expect text UseDiamondDialog *消耗10购买*"},
              {"tap UseDiamondDialog/Button_confirm"},
              {"expect text Text_remain 可接次数：3/4"},
              {"tap addBtn"},
              {"expect text UseDiamondDialog *消耗25购买*"}});
    // The only milestone lies at 500 and the family has 700. The text shows the points as they
    // are, but the bar stops at 100 percent.
    setReply(FAMILY_MILESTONE, {{"milestones", Json::list({{{"level", 1}, {"familyScore", 500}, {"familyStatus", 2}}})},
                                {"familyScore", 700}});
    setReply(FAMILY_ACTIVITY_INFO, merged(info, {{"familyJf", 700}, {"tasks", Json::list({exclusiveTask})}}));
    closeAll();
    runSteps({{"open FamilyZdyMainPanel"}, {"wait 0.5"}, {"expect text progText 700/500"}});
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("milestoneBar")).percent(), 100);
    closeAll();
    // The event ended an hour ago, but its entrances are still open. The client is told so before
    // the page opens; the page then shows its tasks, and a tap on one brings only a hint.
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    FamilyService::c2sFamilyActivityInfo();
    driver.wait(0.5);
    runSteps({{"open FamilyZdyMainPanel"},
              {"wait 0.5"},
              {"expect text zdyCD 活动已结束"},
              {"tap task_1"},
              {"expect text TipPanel 活动已结束"},
              {"expect no FamilyZdyTaskDetail"}});
}

TEST_F(FamilyPages, ShowsThePlayersRankAndItsReward) {
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    // `id` is both the number and the end of the name. Family 7 is the player's, and by this
    // number the page finds its own row.
    const auto family = [](int rank, const char* id, int score) {
        return Json{{"rank", rank},
                    {"val", score},
                    {"family", {{"familyIndex", id}, {"familyName", std::string("家") + id}, {"styles", badge()}}}};
    };
    // The score falls by 100 with each rank: 400 for the first and 100 for the fourth, who is the
    // player.
    const auto player = [](int rank, const std::string& accid) {
        return Json{{"rank", rank},
                    {"score", 500 - 100 * rank},
                    {"finishedCnt", 2},
                    {"totalCnt", 5},
                    {"baseInfo", {{"roleId", accid}, {"nickname", "甲" + accid.substr(0, 1)}}}};
    };
    setReply(FAMILY_ACTIVITY_PUBLIC_RANK, {{"list", Json::list({family(1, "3", 1300), family(2, "7", 700)})}});
    setReply(FAMILY_ACTIVITY_PERSONAL_RANK,
             {{"list", Json::list({player(1, "x"), player(2, "y"), player(3, "z"), player(4, PD::user.accid)})}});
    // The names are the other way round than one would read them: `to` is the better rank and
    // `from` the last one of the tier. The call with 2 and 4 shows as 2-4.
    const auto rewardTier = [](int to, int from, const Json& rewards) {
        return Json{{"to", to}, {"from", from}, {"score", 100}, {"rewards", rewards}};
    };
    setReply(FAMILY_RANK_REWARD_CONF, {{"list", Json::list({rewardTier(1, 1, items(ItemId::gold, 200)),
                                                            rewardTier(2, 4, items(ItemId::familyCoin, 10))})}});
    // The first tab is about families and asks for rewards of type 2, the second about players
    // with type 1. The family at rank 2 and the player at rank 4 both fall into the tier 2-4, so
    // each row of their own shows the ten coins. The first three ranks show a picture, and the
    // fourth the number.
    runSteps({{"open FamilyZdyRankPanel"},
              {"wait 0.5"},
              {"FamilyZdyRankPanel/cell_0", "家3 1300 | kit/row hall/rank_1.png " + std::string(kBadge)},
              {"FamilyZdyRankPanel/own", "家7 700 | kit/row-own hall/rank_2.png " + std::string(kBadge)},
              {"tap btnReward"},
              {expectSent(FAMILY_RANK_REWARD_CONF, " {\"type\":2}")},
              {"RankFamilyZdyRewardPanel", "(最低领取积分标准：100) 1 x200 2-4 x10 * 家族排名奖励 | *"},
              {"RankFamilyZdyRewardPanel/own", "x10 | kit/row-own hall/rank_2.png itembg_4.png prop_64.png "},
              {"tap RankFamilyZdyRewardPanel/btn_close"},
              {"tap top_2"},
              {"FamilyZdyRankPanel/cell_2", "甲z 2/5 200 | kit/row hall/rank_3.png kit/avatar-back *"},
              {"FamilyZdyRankPanel/own", "4 甲1 2/5 100 | kit/row-own kit/avatar-back *"},
              {"expect no sub_2"},
              {"tap btnReward"},
              {expectSent(FAMILY_RANK_REWARD_CONF, " {\"type\":1}")},
              {"RankFamilyZdyRewardPanel/own", "4 x10 | *"}});
    closeAll();
    // The list comes without the player's family, so its row has neither rank nor badge, and the
    // rewards say what has to happen first.
    setReply(FAMILY_ACTIVITY_PUBLIC_RANK, {{"list", Json::list({family(1, "3", 1300)})}});
    runSteps({{"open FamilyZdyRankPanel"},
              {"wait 0.5"},
              {"FamilyZdyRankPanel/own", "未上榜 | kit/row-own "},
              {"tap btnReward"},
              {"RankFamilyZdyRewardPanel/own", "未上榜 家族在上榜后*| kit/row-own "}});
    closeAll();
    // Without a family the reward must not show, even though the call says rank 1.
    PD::setOwnFamilyId("");
    runSteps({{R"(open RankFamilyZdyRewardPanel {"type": 2, "myRank": 1})"},
              {"RankFamilyZdyRewardPanel/own", "无家族 请先加入一个家族 | kit/row-own "}});
}

TEST_F(FamilyPages, ShowsTotemsAndTheirBonuses) {
    // Status 1 is an owned totem. The kinds 1, 2 and 3 are valid while owned, for good and for a
    // limited time. The bonus is in hundredths of a percent, so 250 is 2.50%.
    const auto totem = [](const char* name, int status, int validType) {
        return Json{{"name", name},           {"title", "守夜"},
                    {"desc", "晚上醒着"},     {"status", status},
                    {"validType", validType}, {"attributes", Json::list({{{"id", 3}, {"value", 250}}})}};
    };
    // Three groups, with one, two and no totem. The count goes over all of them: two of the three
    // are owned. The last group has to say that it is empty, and there must be no fourth one.
    setReply(FAMILY_TOTEM_LIST,
             {{"totemGroups", Json::list({{{"type", 1}, {"totems", Json::list({totem("甲", 1, 2)})}},
                                          {{"type", 2}, {"totems", Json::list({totem("乙", 0, 1), totem("丙", 1, 3)})}},
                                          {{"type", 3}, {"totems", Json::list()}}})}});
    const char* arrows[] = {"left", "right"};
    runSteps({{"open FamilyZdyTotemPanel"},
              {"wait 0.5"},
              {"FamilyZdyTotemPanel/count", "(已拥有2/3) | "},
              {"Image_group1", "甲 守夜 晚上醒着 拥有 有效期(永久有效) ·金币加成 +2.50% | * familyevent/awake-1 "},
              {"Image_group2", "乙 守夜 晚上醒着 未拥有 有效期(拥有期有效) * | * familyevent/asleep-2 "},
              {"Image_group3", "暂无加成 | *"},
              {"expect no Image_group4"}});
    // An arrow shows only where there is another totem. The group starts at the first of its two,
    // and after a tap on the right it is at the last.
    EXPECT_EQ(shownButtons("Image_group2", {arrows[0], arrows[1]}), "right ");
    runSteps({{"tap Image_group2/right"}, {"Image_group2", "丙 * 拥有 有效期(限时有效) * | * familyevent/awake-2 "}});
    EXPECT_EQ(shownButtons("Image_group2", {arrows[0], arrows[1]}), "left ");
}

TEST_F(FamilyPages, ShowsOnThePosterWhenTheEventBegins) {
    // `begins` decides which of the two pictures is shown. A member can go in only while the event
    // runs, and only if qualified; otherwise the server's own words appear. Before the beginning a
    // member has no button, but somebody without a family is led to the list of families.
    const struct {
        const char* family;
        bool isQualified;
        int64_t begins;
        const char *expected, *afterTap;
    } cases[] = {{"7", true, -kHour, "* 家族总动员期间退出家族将失去参与资格 加入活动 * | *hdyks.png *",
                  "wait for FamilyZdyMainPanel"},
                 {"7", false, -kHour, "* 加入活动 * | *hdyks.png *", "expect text TipPanel 下周再来"},
                 {"7", true, kHour, "* 1时0分 家族总动员期间* | *hdjjks.png *", ""},
                 {"", false, kHour, "* 加入一个家族，报名本期家族总动员 加入家族 * | *hdjjks.png *",
                  "wait for ApplyFamilyPanel"}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.expected);
        PD::setOwnFamilyId(testCase.family);
        setReply(FAMILY_ACTIVITY_BASE_INFO,
                 merged(event(testCase.begins, 2 * kHour),
                        {{"hasQualification", testCase.isQualified}, {"denyMessage", "下周再来"}}));
        runSteps({{"open FamilyZdyEnterPanel"}, {"wait 0.3"}, {"FamilyZdyEnterPanel", testCase.expected}});
        // An empty `afterTap` stands for a poster without a button, so its absence is checked in
        // place of a tap.
        if (*testCase.afterTap) runSteps({{"tap FamilyZdyEnterPanel/btnJoin"}, {testCase.afterTap}});
        else EXPECT_FALSE(driver.shown("btnJoin"));
        closeAll();
        // Gives the hint of this case time to go before the next one looks for its own.
        driver.wait(3);
    }
    PD::setOwnFamilyId("7");
    // The event begins while the poster is open. The button must appear then, with no further
    // message from the server.
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(1500, kHour));
    runSteps({{"open FamilyZdyEnterPanel"}, {"expect no btnJoin"}, {"wait 2"}, {"wait for btnJoin"}});
}

TEST_F(FamilyPages, ComparesTheLevelWithTheNext) {
    // Bonus 1 is the length at the start and bonus 3 the gold. Unlike the totems', these are whole
    // percent: 2 shows as 2%.
    const auto level = [](int number, int length, int gold) {
        return Json{{"level", number},
                    {"buffAdd", Json::list({{{"id", 1}, {"value", length}}, {{"id", 3}, {"value", gold}}})}};
    };
    // From level 2 to 3 the length stays 15 and only the gold rises, so just the gold has an
    // arrow. At level 20 the next level is 0, meaning none: one column is left, and the experience
    // gives way to a note.
    for (const bool isTopLevel : {false, true}) {
        setReply(FAMILY_MY_FAMILY_INFO,
                 {{"familyInfo", {{"familyIndex", "7"}, {"familyGrade", isTopLevel ? 20 : 2}, {"maxExp", 10}}},
                  {"members", Json::list()}});
        setReply(FAMILY_LEVEL_CONFIG,
                 {{"current", level(isTopLevel ? 20 : 2, 15, 2)}, {"next", level(isTopLevel ? 0 : 3, 15, 3)}});
        runSteps(
            {{"open FamilyMainPanel"},
             {"wait 0.5"},
             {"FamilyMainPanel/exp", isTopLevel ? "已满级 | " : "0/10 | "},
             {"tap attBtn"},
             {"FamilyAttributeBonus", isTopLevel ? "Lv.20 初始长度 + 15 金币加成 + 2% 家族加成 | *"
                                                 : "当前 Lv.2 初始长度 + 15 金币加成 + 2% 下一级 Lv.3 初始长度 + 15 "
                                                   "金币加成 + 3% ↑ 家族加成 | *"}});
        closeAll();
    }
}

TEST_F(FamilyPages, ChecksThePriceOfInvitations) {
    // The states come as texts, not as numbers. One guest can be invited, one has been already and
    // one is offline.
    const auto guest = [](const char* accid, int invited, int online) {
        return Json{{"accid", accid},
                    {"nickname", std::string("甲") + accid},
                    {"dressUpLv", 5},
                    {"inviteStatus", std::to_string(invited)},
                    {"onlineStatus", std::to_string(online)}};
    };
    runSteps({{"open FamilyInvitePanel"}, {"wait 0.5"}});
    const Json guests = Json::list({guest("a", 0, 1), guest("b", 1, 1), guest("c", 0, 0)});
    // This message carries its body as a text that holds JSON, hence the dump. A nested object
    // would not be the same.
    const auto sendInviteList = [&](int item) {
        const Json body{{"users", guests}, {"serverInviteCosts", items(item, 20)}};
        sendFromServer(RAW_BIZ_REQ, {{"biz", "family_invite_list"}, {"body", body.dump()}});
    };
    // The price is 20 of one currency. In the first two cases one is missing while there is plenty
    // of the other, which must not help. The last two have exactly enough, and none of the other.
    const struct {
        int item, diamonds, gold;
        const char* expected;
    } cases[] = {{ItemId::diamonds, 19, 100, "expect text TipPanel 钻石不足"},
                 {ItemId::gold, 100, 19, "expect text TipPanel *"},
                 {ItemId::gold, 0, 20, "expect text DialogPanel 是否发送到全服频道?*"},
                 {ItemId::diamonds, 20, 0, "expect text DialogPanel 是否发送到全服频道?*"}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.diamonds);
        sendInviteList(testCase.item);
        PD::setDiamond(testCase.diamonds);
        PD::setCoin(testCase.gold);
        // The question opens only when the player can pay, so the tap on its button is merely
        // tried. The three seconds let the hint go.
        runSteps({{"tap btnInviteAll"}, {testCase.expected}, {"try tap DialogPanel/Button_cancel"}, {"wait 3"}});
    }
    // the list was sent several times, but each player has one row
    EXPECT_FALSE(driver.shown("FamilyInvitePanel/cell_3"));
    // The diamonds of the last case decide the picture of the price. Of the three rows only the
    // first could still be invited; a tap on the others says why not.
    runSteps({{"FamilyInvitePanel/cell_0", "甲a 5 邀请 | *"},
              {"FamilyInvitePanel/cell_1", "甲b 5 已邀请 | *"},
              {"need_icon", " | hall/money_2.png "},
              {"tap cell_1/btnInvite"},
              {"expect text TipPanel 已经邀请"},
              {"wait 3"},
              {"tap cell_2/btnInvite"},
              {"expect text TipPanel 对方不在线，晚点再邀请吧"}});
}

TEST_F(FamilyPages, ShowsEachDotAtItsButton) {
    // The button for the settings is there only for the leader, and its dot could not be seen
    // without it.
    setReply(FAMILY_MY_FAMILY_INFO,
             {{"familyInfo", {{"familyIndex", "7"}}},
              {"members", Json::list({{{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}}})}});
    // Each pair joins the number of a dot with the button that must show it. The dots of one
    // screen are tested together.
    const struct {
        const char* screen;
        std::vector<std::pair<int, const char*>> dots;
    } screens[] = {{"FamilyMainPanel",
                    {{RedMgr::ID_100302, "settingBtn"},
                     {RedMgr::ID_100303, "joinBtn"},
                     {RedMgr::ID_100304, "shopBtn"},
                     {RedMgr::ID_100305, "taskBtn"},
                     {RedMgr::ID_100306, "taskRewardBtn"}}},
                   {"FamilyTaskPanel",
                    {{RedMgr::ID_100308, "tab_1"}, {RedMgr::ID_100309, "tab_2"}, {RedMgr::ID_100310, "tab_3"}}}};
    for (const auto& [screen, dots] : screens) {
        runSteps({{std::string("open ") + screen}});
        // Each message names all dots of the screen and shows exactly one. So each button is seen
        // with its dot and without, and a dot that went to a neighbour is found, as is one left
        // from the round before.
        for (const auto& [shownAnchor, button] : dots) {
            Json dotStates = Json::list();
            for (const auto& [anchor, otherButton] : dots)
                dotStates.push(
                    {{"anchor", anchor}, {"visibility", int(anchor == shownAnchor ? RedMgr::show : RedMgr::hidden)}});
            sendFromServer(GAME_PUSH_RED_DOT, {{"dots", dotStates}});
            for (const auto& [anchor, otherButton] : dots)
                EXPECT_EQ(driver.shown(std::string(otherButton) + "/dot"), anchor == shownAnchor) << otherButton;
        }
        closeAll();
    }
    runSteps({{"open FamilyMainPanel"},
              {"tap ruleBtn"},
              {"expect text RulesPanel *家族规则*"},
              {"expect text RulesPanel *一家人，一起长*"}});
}

// A second tap would hit the next application, or a button that appears with an accepted task.
TEST_F(FamilyPages, IgnoresTheSecondOfTwoFastTaps) {
    // The two applications share an id and differ only in the account, so a request can only be
    // told by the latter.
    const auto application = [](const char* accid) { return Json{{"joinRequestId", 1}, {"accid", accid}}; };
    const auto task = [](int type, const Json& changes) {
        return eventTask("a", type, merged({{"linkAddress", "1"}}, changes));
    };
    // Accepted by the player just now, so that the reply brings up the buttons of an own task in
    // place of the one just tapped.
    const Json acceptor{{"accid", PD::user.accid}, {"acceptTime", PD::getServerTime_Sec() * 1000}};
    // There are two, so that the second moves up to where the first was tapped.
    setReply(FAMILY_JOIN_LIST, {{"joinRequestInfos", Json::list({application("x"), application("y")})}});
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    // Type 0 stands for the list of applications, the others for a kind of task. The offset is
    // where a second finger would meet a neighbouring button, to the right or the left. Tasks are
    // tried with longer delays too, because their new buttons appear only with the reply.
    const struct {
        int type;
        const char *openScreen, *button, *expectedRequest, *furtherRequest;
        double offset;  // of a second finger's tap
        std::vector<double> delays;
    } cases[] = {{0, "open FamilyApplyForList", "cell_0/okBtn", "targetAccid", "targetAccid", 75, {0.3}},
                 {0, "open FamilyApplyForList", "cell_0/ignoreBtn", "targetAccid", "targetAccid", 75, {0.3}},
                 {1, "open FamilyZdyMainPanel", "Btn_accept", "1000_5", "000_5", 75, {0.3, 0.6, 0.9}},
                 {2, "open FamilyZdyMainPanel", "Btn_accept", "1000_5", "000_5", -75, {0.3, 0.6, 0.9}}};
    for (const auto& [type, openScreen, button, expectedRequest, furtherRequest, offset, delays] : cases) {
        for (double delay : delays) {
            SCOPED_TRACE(button + std::to_string(type) + ", after " + std::to_string(delay));
            // The list starts each time with the task unaccepted; otherwise the second delay would
            // find no button for accepting it.
            setReply(FAMILY_ACTIVITY_INFO,
                     {{"acceptTotalTimes", 3}, {"tasks", Json::list({task(type, Json::object())})}});
            setReply(FAMILY_TASK_ACCEPTED, {{"task", task(type, {{"status", 1}, {"acceptor", acceptor}})}});
            closeAll();
            runSteps({{openScreen}, {"wait 1"}});
            if (type) runSteps({{"tap task_1"}, {"wait 1"}});
            // Measured before the first tap, because the button may be gone by the second. The
            // finger stays where it was.
            const Vec2 middle = Finder::middle(*driver.node(button));
            app.sent();
            driver.tapAt(middle);
            driver.wait(delay);
            driver.tapAt(middle);
            // Only with the shortest delay is there a second finger as well.
            if (delay < 0.5) driver.tapAt(middle + Vec2{offset, 0});
            driver.wait(0.5);
            // takeSent removes what it finds, so the next line sees only further requests. That is
            // why both may look for the same text.
            EXPECT_TRUE(app.takeSent(expectedRequest));
            EXPECT_FALSE(app.takeSent(furtherRequest));
        }
    }
}

TEST_F(FamilyPages, ShowsTheRanksOfApplicants) {
    setReply(FAMILY_MY_FAMILY_INFO,
             {{"familyInfo", {{"familyIndex", "7"}, {"isAgree", 1}}},
              {"members", Json::list({{{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}}})}});
    // Both ladders get the same number, 30105, but each has its own names and pictures for it: 白银Ⅱ
    // in the one and 幼蛇Ⅱ in the other.
    setReply(FAMILY_JOIN_LIST, {{"joinRequestInfos", Json::list({{{"joinRequestId", 1},
                                                                  {"accid", "x"},
                                                                  {"nickName", "甲"},
                                                                  {"dressUpLv", 8},
                                                                  {"endLessNum", 45},
                                                                  {"matchRank", 30105},
                                                                  {"blackHoleRank", 30105}}})}});
    runSteps({{"open FamilyMainPanel"},
              {"tap joinBtn"},
              {"FamilyApplyForList/cell_0", "甲 8 无尽局数 45 白银Ⅱ 幼蛇Ⅱ 忽略 同意 | * dw_102.png dw_10002.png "}});
    // An empty account stands for all applications at once. If the family became full over it,
    // this is said instead of the success.
    const struct {
        Json reply;
        const char* toast;
    } cases[] = {{{{"targetAccid", "x"}, {"allow", true}}, "已处理"},
                 {{{"targetAccid", ""}, {"allow", true}}, "已全部同意"},
                 {{{"targetAccid", ""}, {"allow", false}}, "已全部忽略"},
                 {{{"targetAccid", ""}, {"allow", true}, {"isFull", true}}, "住满啦，其他人还在等"}};
    for (const auto& testCase : cases) {
        sendFromServer(FAMILY_JOIN_REPLY, testCase.reply);
        runSteps({{std::string("expect text TipPanel ") + testCase.toast}, {"wait 3"}});
    }
    // Lists the buttons that can be tapped. With no application left, only the one for a new look
    // stays, since there is nothing to agree to or ignore.
    const auto enabled = [this] {
        std::string enabledButtons;
        for (const char* name : {"btn_ignore", "btn_agree", "btn_refresh"})
            if (driver.node(std::string("FamilyApplyForList/") + name)->enabled())
                enabledButtons += std::string(name) + " ";
        return enabledButtons;
    };
    EXPECT_EQ(enabled(), "btn_ignore btn_agree btn_refresh ");
    setReply(FAMILY_JOIN_LIST, Json::object());
    runSteps({{"tap btn_refresh"}, {"expect text FamilyApplyForList/nullText 暂无加入家族的申请"}});
    EXPECT_EQ(enabled(), "btn_refresh ");
    runSteps({{"tap FamilyApplyForList/btn_close"},
              {"tap joinBtn"},
              {"expect text FamilyApplyForList/nullText *需要审批*"}});
}

TEST_F(FamilyPages, UpdatesTheProgressOfAnAcceptedTask) {
    const int64_t now = PD::getServerTime_Sec() * 1000;
    const Json task =
        eventTask("b", kPublic, {{"status", 1}, {"acceptor", {{"accid", PD::user.accid}, {"acceptTime", now}}}});
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    setReply(FAMILY_MILESTONE, Json::object());
    setReply(FAMILY_ACTIVITY_INFO, {{"tasks", Json::list({task})}});
    runSteps({{"open FamilyZdyMainPanel"}, {"tap task_1"}, {"expect text progValue 3/12"}});
    // The message carries the whole task, with 9 in place of 3. The open details must follow it
    // without a new request.
    sendFromServer(GAME_PUSH_FAMILY_TASK_CHANGED, merged(task, {{"current", 9}}));
    runSteps({{"expect text progValue 9/12"}});
    // The new list lacks the finished task and takes a second to come. In between the old entry
    // can still be tapped, and it has to show 12 of 12 and not the last progress.
    app.script("#" + std::to_string(FAMILY_ACTIVITY_INFO), {.body = {{"tasks", Json::list()}}, .seconds = 1});
    sendFromServer(GAME_PUSH_FAMILY_TASK_FINISHED, merged(task, {{"current", 12}}));
    runSteps({{"expect no FamilyZdyTaskDetail"},
              {"tap task_1"},  // before the new list arrives
              {"expect text progValue 12/12"},
              {"tap FamilyZdyTaskDetail/btn_close"},
              {"expect text FamilyZdyTaskFinishedTips 吃苹果*"},
              {"tap FamilyZdyMainPanel/ruleBtn"},
              {"expect text RulesPanel *规则说明*"}});
    // Being sent away closes the event's page, which only members may use.
    sendFromServer(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_KICK_OUT)}});
    runSteps({{"expect text TipPanel 被踢出家族"}, {"expect no FamilyZdyMainPanel"}});
}

TEST_F(FamilyPages, WelcomesNewMembersWithoutAGift) {
    // The message below has only the number of the family, so its name and badge must come from
    // this reply. Nothing in it mentions a gift, and the window has to open all the same.
    setReply(FAMILY_MY_FAMILY_INFO,
             {{"familyInfo", {{"familyIndex", "9"}, {"familyName", "灯塔"}, {"styles", badge()}}}});
    sendFromServer(GAME_FAMILY_EVENT_PUSH,
                   {{"event", int(FM::FamilyEvent::FAMILY_APPLY_AGREE)}, {"familyInfo", {{"familyIndex", "9"}}}});
    runSteps({{"wait for ApplyFamilySuccess"},
              {"ApplyFamilySuccess", "欢迎回家！ 灯塔 太好了 | *" + std::string(kBadge) + "*"},
              {"tap ApplyFamilySuccess/btn_ok"},
              {"expect no ApplyFamilySuccess"}});
    // The player was in family 7 until now; the approval has to change this on the client too.
    EXPECT_EQ(PD::getOwnFamilyId(), "9");
}

TEST_F(FamilyPages, CreatesNoFamilyWithTooFewDiamonds) {
    PD::setOwnFamilyId("");
    // One diamond short, at whatever price the rules set. The client must notice by itself and
    // send nothing.
    PD::setDiamond(double(Economy::amount("family.found")) - 1);
    runSteps({{"open ChangeFamilyAuthorityPanel"},
              {"expect text FamilyTipsPanel 当前家族加入无需审批"},
              {"tap btn_create"},
              {"expect text TipPanel 钻石数量不足"}});
    EXPECT_FALSE(app.takeSent(gameMessage(FAMILY_CREATE)));
}

TEST_F(FamilyPages, ReturnsToThePreviousScreenAfterJoining) {
    PD::setOwnFamilyId("");
    const auto family = [](const char* id) {
        return Json{{"familyIndex", id}, {"familyName", std::string("家") + id}, {"memberNum", 1}, {"maxMemberNum", 9}};
    };
    // The one from the chat comes second, so the glow on cell_1 shows that it was picked by its
    // number and not by its place.
    setReply(FAMILY_SEARCH, {{"families", Json::list({family("2"), family("3")})}});
    setReply(FAMILY_JOIN, {{"familyIndex", "3"}, {"status", int(FM::JoinReplyStatus::ACCESS)}});
    // From the chat the page looks for one family by name and number. After joining it closes and
    // the family's own page opens.
    runSteps({{R"(open ApplyFamilyPanel {"fromChat":true,"chatData":{"familyIdx":"3","familyName":"家3"}})"},
              {expectSent(FAMILY_SEARCH, " {\"keywords\":\"家3\",\"familyIndex\":\"3\"}")},
              {"wait 0.5"},
              {"cell_0", "* | findfamily/house-1 findfamily/lit "},
              {"cell_1", "* | findfamily/house-1 findfamily/glow *"},
              {"tap cell_1/btn_join"},
              {"expect text TipPanel 加入成功，欢迎回家！"},
              {"expect no ApplyFamilyPanel"},
              {"wait for FamilyMainPanel"}});
    closeAll();
    driver.wait(3);
    // Joining has made the player a member, which has to be undone before the second way in.
    PD::setOwnFamilyId("");
    setReply(FAMILY_LIST, {{"families", Json::list({family("3")})}});
    // From the end of a match the page closes after joining as well, but must not open the
    // family's page.
    runSteps({{R"(open ApplyFamilyPanel {"fromFinishPanel":true})"},
              {"wait 1"},
              {"tap cell_0/btn_join"},
              {"expect text TipPanel 成功"},
              {"expect no ApplyFamilyPanel"}});
    EXPECT_FALSE(driver.shown("FamilyMainPanel"));
}

TEST_F(FamilyPages, ShowsTheLeadersSettingsAndPrices) {
    Json members = Json::list();
    // Six members come before the player, who is thus cell_6 and not in view at first. The tap
    // below works only if the page has moved to the player's own row.
    for (const char* accid : {"b", "c", "d", "e", "f", "g"})
        members.push({{"accid", accid}, {"nickname", std::string("甲") + accid}, {"position", 4}});
    members.push({{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}});
    const int64_t now = PD::getServerTime_Sec() * 1000;
    // The season's bonus ran out a second ago, so the page must call it expired. The tips open a
    // window of their own, and the price for a new name is used further down.
    setReply(FAMILY_MY_FAMILY_INFO, {{"familyInfo",
                                      {{"familyIndex", "7"},
                                       {"familyName", "灯塔"},
                                       {"notice", "灯亮着"},
                                       {"seasonBuff", {{"seasonId", 1}, {"expireTime", now - 1000}}}}},
                                     {"members", members},
                                     {"firstAccessTips", "家族升级啦"},
                                     {"renameCost", items(ItemId::diamonds, 100)}});
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    runSteps({{"open FamilyMainPanel"},
              {"expect text FamilyTipsPanel 家族升级啦"},
              {"expect text fRankTxt1 buff加成已失效"},
              {"tap FamilyMainPanel/cell_6/abdicateBtn"},  // the player's own room is in view
              {"ChangeFamilyPos/cell_0", "* 甲b 成员 * 交给TA | *"},
              {"tap ChangeFamilyPos/cell_0/quitBtn"},
              {"expect text DialogPanel 把家族交给甲b吗？*"}});
    // One figure for each of the two totems that event() lists as active.
    EXPECT_EQ(driver.node("Image_totem/eff")->children().size(), 2u);
    EXPECT_TRUE(driver.shown("Node_zdy_cd"));
    // Both the reply and the message say that the event is over, so a later request can't bring
    // the old state back. The button stays, as the entrances close later, but the countdown goes.
    setReply(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    driver.wait(0.3);
    EXPECT_TRUE(driver.shown("zdyBtn") && !driver.shown("Node_zdy_cd"));
    closeAll();
    runSteps({{"open ChangeFamilyNotice"}});
    EXPECT_EQ(dynamic_cast<TextField&>(*driver.node("inputText")).text(), "灯亮着");
    closeAll();
    const auto priceColor = [this](const char* node) { return dynamic_cast<Text&>(*driver.node(node)).style().color; };
    const int64_t founding = Economy::amount("family.found");
    // Each screen is opened with exactly the price and with one diamond less. The text stays the
    // same, and only the colour has to tell that it can't be paid; which colours these are is left
    // open.
    for (const auto& [screen, priceNode, cost] : {std::tuple{"ChangeFamilyName", "ChangeFamilyName/cost", int64_t{100}},
                                                  {"ChangeFamilyAuthorityPanel", "costCount", founding},
                                                  {"ApplyFamilyPanel", "ApplyFamilyPanel/cost", founding}}) {
        Color colors[2];
        for (const int missing : {0, 1}) {
            PD::setDiamond(double(cost - missing));
            runSteps({{std::string("open ") + screen}, {priceNode, std::to_string(cost) + " | "}});
            colors[missing] = priceColor(priceNode);
            closeAll();
        }
        EXPECT_FALSE(colors[0] == colors[1]) << screen;
    }
    // The name is valid here, so the missing diamond is the only reason to refuse it.
    PD::setDiamond(99);
    runSteps({{"open ChangeFamilyName"},
              {"type ChangeFamilyName/nameText 海"},
              {"tap ChangeFamilyName/btn_ok"},
              {"expect text TipPanel 钻石数量不足，无法修改家族名称"}});
    EXPECT_FALSE(app.takeSent(gameMessage(FAMILY_RENAME)));
    closeAll();
    // One change of name has been made, so the screen shows the note for a repeated change and no
    // longer the one for the first.
    sendFromServer(
        FAMILY_MY_FAMILY_INFO,
        {{"familyInfo", {{"familyIndex", "7"}, {"familyName", "灯塔"}}}, {"members", members}, {"renameTimes", 1}});
    PD::setDiamond(100);
    runSteps({{"open ChangeFamilyName"}, {"expect no firstText"}, {"wait for repeatText"}});
    // Emptied through the field itself, since the screen starts with the present name in it.
    dynamic_cast<TextField&>(*driver.node("ChangeFamilyName/nameText")).setText("");
    runSteps({{"tap ChangeFamilyName/btn_ok"}, {"expect text FamilyTipsPanel 先给家族起个名字吧"}});
    // The server's reason is shown, and the field goes back to the name that the family has.
    sendFromServer(FAMILY_NAME_PRECHECK, {{"validated", false}, {"reason", "换个名字吧"}});
    runSteps({{"expect text FamilyTipsPanel *换个名字吧*"}, {"expect text ChangeFamilyName/nameText 灯塔"}});
    closeAll();
    runSteps({{"open CreateFamilyPanel"}});
    // The button is off without a name, comes on with the first character and goes off again when
    // the server refuses the name.
    EXPECT_FALSE(driver.node("CreateFamilyPanel/btn_next")->enabled());
    runSteps({{"type CreateFamilyPanel/name 海"}});
    EXPECT_TRUE(driver.node("CreateFamilyPanel/btn_next")->enabled());
    sendFromServer(FAMILY_NAME_PRECHECK, {{"validated", false}, {"reason", "换个名字吧"}});
    EXPECT_FALSE(driver.node("CreateFamilyPanel/btn_next")->enabled());
}

TEST_F(FamilyPages, ReloadsOpenScreensOnANewDay) {
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    // Each screen is paired with the request that it makes for its main contents, as `sent` lists
    // it. Screens outside the family share the rule.
    for (const auto& [screen, request] : {std::pair{"FamilyMainPanel", gameMessage(FAMILY_MY_FAMILY_INFO)},
                                          {"FamilyTaskPanel", gameMessage(TASK_LIST)},
                                          {"FamilyZdyMainPanel", gameMessage(FAMILY_MILESTONE)},
                                          {"FamilyZdyRankPanel", gameMessage(FAMILY_ACTIVITY_PUBLIC_RANK)},
                                          {"ApplyFamilyPanel", gameMessage(FAMILY_LIST)},
                                          {"PigTaskPanel", "link pig_task"},
                                          {"PigLunPanPanel", "link fine_food_lottery"},
                                          {"PigExchangePanel", "link pig_exchange_page"}}) {
        runSteps({{std::string("open ") + screen}, {"wait 1"}});
        // Forgets the requests made on opening, which come within the second before, so that the
        // count is only of what the new day caused.
        app.sent();
        Events::dispatch(TM::NEW_DAY, "");
        driver.wait(0.5);
        // Exactly one: none would leave yesterday's contents on the screen, and two would mean
        // that the screen listens twice. A request that wasn't sent counts as 0.
        EXPECT_EQ(countSent()[request], 1) << screen;
        closeAll();
    }
}

TEST_F(FamilyPages, ReloadsChangesOfOtherMembers) {
    sendFromServer(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    // The family's page asks again within a minute and the event's within ten seconds. As exactly
    // one request is expected in this time, a shorter interval would fail as well as a longer one.
    for (const auto& [screen, request, seconds] :
         {std::tuple{"FamilyMainPanel", gameMessage(FAMILY_MY_FAMILY_INFO), 60},
          {"FamilyZdyMainPanel", gameMessage(FAMILY_MILESTONE), 10}}) {
        runSteps({{std::string("open ") + screen}, {"wait 1"}});
        app.sent();
        driver.wait(seconds);
        EXPECT_EQ(countSent()[request], 1) << screen;
        closeAll();
    }
    // A change of position doesn't wait for the interval. The request goes out while the message
    // is handled, even with no screen of the family open.
    sendFromServer(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_POSITION_CHANGE)}});
    EXPECT_EQ(countSent()[gameMessage(FAMILY_MY_FAMILY_INFO)], 1);
}
}  // namespace
