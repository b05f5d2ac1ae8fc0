// What the families' screens make of whatever the server tells, and what a tap there does.
#include "driver/Finder.h"
#include "engine/io/Storage.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Skeleton.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/features/family/FamilyService.h"
#include "src/screens/hall/RedMgr.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/toast.h"

using namespace Messages;

namespace {
constexpr int64_t kMinute = 60'000, kHour = 60 * kMinute;
constexpr int kDiamonds = 4, kGold = 6, kCoins = 64;

Json with(Json record, const Json& more) {
    for (const auto& [name, value] : more.members()) record.set(name, value);
    return record;
}
Json items(int id, int count) { return Json::list({{{"itemId", id}, {"itemNum", count}}}); }
Json badge() {
    return Json::list({{{"type", "ICON"}, {"val", "3"}},
                       {{"type", "ICON_FRAME"}, {"val", "13"}},
                       {{"type", "BOTTOM_COLOR"}, {"val", "23"}}});
}
Json eventTask(const char* id, int type, const Json& more) {
    return with({{"uniqueId", id},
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
                more);
}
constexpr const char* kBadge = "family_color_5.png family_frame_4.png family_icon_3.png ";

class FamilyPages : public LoggedIn {
protected:
    FamilyPages() {
        PD::setOwnFamilyId("7");
        for (const char* step : {"2", "3", "4", "5", "6"}) guided(step, true);
    }
    static void guided(const std::string& step, bool done) {
        Storage::setFlag("familyDzyGuide_" + PD::user.accid + step, !done);
    }
    void answers(int message, Json body) { house.script("#" + std::to_string(message), {.body = std::move(body)}); }

    // A line of play, or a place, and what is to be read and seen there.
    struct Row {
        std::string place, seen;
    };
    void go(std::initializer_list<Row> rows) {
        for (const auto& [place, expected] : rows) {
            if (expected.empty()) {
                EXPECT_EQ(play(place), "") << place;
                if (place.starts_with("tap") || place.starts_with("open")) driver.wait(0.5);
                continue;
            }
            expectSeen(place, expected, driver.text(place) + " | " + looks(driver.node(place)));
        }
    }
    std::string buttons(const std::string& place, std::initializer_list<const char*> names) {
        std::string all;
        for (const char* name : names)
            if (driver.shown(place + "/" + name)) all += std::string(name) + " ";
        return all;
    }
    void leave() {
        for (const char* dialog : {"DialogPanel", "UseDiamondDialog"})
            if (auto open = MainScene::root()->find(dialog)) open->remove();
        Panels::layer()->removeChildren();
        driver.wait(0.1);
    }
    // The event, which begins, ends and goes so far from now.
    static Json event(int64_t begins, int64_t ends, int64_t closes = 9 * kHour) {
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

TEST_F(FamilyPages, AHouseInTheLaneSaysWhetherOneMayMoveIn) {
    PD::setOwnFamilyId("");
    const auto family = [](const char* id, const Json& more) {
        return with({{"familyIndex", id},
                     {"familyName", "灯塔"},
                     {"leaderNickname", "阿橙"},
                     {"familyGrade", 3},
                     {"memberNum", 4},
                     {"maxMemberNum", 10},
                     {"activationWeekly", 5},
                     {"rankId", 7}},
                    more);
    };
    const Json families = Json::list(
        {family("1", {{"rankId", 1}, {"seasonGroupId", 2}}), family("2", {{"isAgree", 1}, {"styles", badge()}}),
         family("3", {{"status", 1}, {"memberNum", 10}}), family("4", {{"memberNum", 10}, {"dressUpRequired", 90}})});
    const Json list{{"pageResp", {{"pageNum", 1}, {"pages", 1}}}, {"families", families}};
    const int64_t now = PD::getServerTime_Sec() * 1000;
    const auto fast = [&](int status, int64_t next) {
        return Json{{"fastApplyStatus", status},
                    {"nextAvailableTs", next},
                    {"firstTimeRewards", items(kCoins, 100)},
                    {"fastJoinText", "第一次有礼"}};
    };
    answers(FAMILY_LIST, with(list, {{"fastApply", fast(2, 0)}}));
    go({{"open ApplyFamilyPanel"},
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
    house.sent();
    answers(FAMILY_JOIN, {{"familyIndex", "2"}, {"status", int(FM::JoinReplyStatus::IN_REVIEW)}});
    go({{"tap cell_1/btn_apply"}, {"expect sent 1405*\"familyIndex\":\"2\""}, {"cell_1", "* 已申请 | *"}});

    tell(FAMILY_LIST, with(list, {{"fastApply", fast(1, now + kHour)}, {"nextFamilyJoinEnableTime", now + kHour / 2}}));
    go({{"wait 0.5"},
        {"expect no btn_fast"},
        {"expect text Text_cd (59分*)"},
        {"tap btn_cooling"},
        {"expect text TipPanel 一键申请冷却中"},
        {"tap cell_0/btn_join"},
        {"expect text FamilyTipsPanel 29分后可加入新家族"}});
    EXPECT_FALSE(house.takeSent("game 1405"));
    tell(FAMILY_LIST, with(list, {{"fastApply", fast(1, PD::getServerTime_Sec() * 1000 + 2000)}}));
    go({{"wait for btn_cooling"}, {"wait for btn_fast 4"}, {"expect no btn_cooling"}});
}

TEST_F(FamilyPages, WhoOneIsInTheHouseDecidesWhatOneCanDo) {
    const auto member = [](const std::string& accid, int position, bool online) {
        return Json{{"accid", accid},         {"nickname", "甲" + accid.substr(0, 1)},
                    {"position", position},   {"activationDaily", 11},
                    {"activationWeekly", 22}, {"isOnline", online},
                    {"dressLv", 9},           {"rankId", 5}};
    };
    const Json house{
        {"familyIndex", "7"},
        {"familyName", "灯塔"},
        {"familyGrade", 2},
        {"currExp", 30},
        {"maxExp", 120},
        {"notice", "甲\n乙\n丙\n丁\n戊"},
        {"isAgree", 1},
        {"styles", badge()},
        {"dismissPermission", Json::list({{{"pos", 2}, {"permission", Json::list({{{"pos", 3}, {"status", 1}}})}}})}};
    const struct {
        int position;
        const char *buttons, *self;
        bool sendsElders, sendsMembers;
    } cases[] = {
        {1, "settingBtn changeBtn descBtn joinBtn abdicateBtn ", "5 9 甲1 族长 * 转让 | *post-brown *", true, true},
        {2, "joinBtn quitBtn ", "5 9 甲1 副族长 * 退出 | *post-purple *", true, false},
        {3, "joinBtn quitBtn ", "5 9 甲1 长老 * 退出 | *post-green *", false, false},
        {4, "quitBtn ", "5 9 甲1 成员 * 退出 | *post-blue *", false, false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.position);
        answers(FAMILY_MY_FAMILY_INFO, {{"familyInfo", house},
                                        {"members", Json::list({member(PD::user.accid, one.position, false),
                                                                member("b", 3, true), member("c", 4, false)})}});
        go({{"open FamilyMainPanel"}, {"wait 1"}, {"cell_0", one.self}});
        EXPECT_EQ(buttons("FamilyMainPanel",
                          {"settingBtn", "changeBtn", "descBtn", "joinBtn", "abdicateBtn", "quitBtn", "outBtn"}),
                  one.buttons);
        for (const auto& [cell, may] : {std::pair{"cell_1", one.sendsElders}, {"cell_2", one.sendsMembers}}) {
            go({{std::string("tap FamilyMainPanel/") + cell + "/head_click_image"}, {"wait for UserInfoPanel"}});
            EXPECT_EQ(driver.shown("familyQuit"), may) << cell;
            MainScene::root()->find("UserInfoPanel")->remove();
        }
        if (one.position == 1)
            go({{"cell_1", "5 9 甲b 长老 今日活跃 11 本周活跃 22 在线 | family/room-mint *"},
                {"cell_2", "5 9 甲c 成员 今日活跃 11 本周活跃 22 离线 | family/room-dusk *"},
                {"FamilyMainPanel/notice", "甲 乙 丙 丁 戊 | "},  // five lines have no room
                {"FamilyMainPanel/exp", "30/120 | "},
                {"FamilyMainPanel/familyIcon", "* | " + std::string(kBadge)},
                {"tap abdicateBtn"},
                {"ChangeFamilyPos/cell_0", "5 9 甲b *"}});  // not to oneself
        leave();
    }
}

TEST_F(FamilyPages, AWeeksBoxTellsWhetherItIsOpen) {
    Json boxes = Json::list();
    for (int status = 0; status < 4; ++status)
        boxes.push({{"target", 100 * (status + 1)}, {"status", status}, {"items", items(kGold, 70 + status)}});
    answers(FAMILY_MY_FAMILY_INFO, {{"familyInfo", {{"familyIndex", "7"}, {"activationWeekly", 300}}},
                                    {"members", Json::list()},
                                    {"activations", boxes}});
    go({{"open FamilyMainPanel"},
        {"taskRBtn1", "100 | family/box-full "},
        {"taskRBtn2", "200 | *box-full *"},
        {"taskRBtn3", "300 | *box-full *"},
        {"taskRBtn4", "400 | family/box-open "},
        {"tap taskRBtn4"},
        {"expect text TipPanel 您已领取该奖励"}});
    for (int i = 1; i <= 4; ++i) {
        const std::string box = "taskRBtn" + std::to_string(i);
        EXPECT_EQ(buttons(box, {"taskLock", "dot"}), i == 2 ? "taskLock " : i == 3 ? "dot " : "") << box;
    }
}

TEST_F(FamilyPages, TheNoticeBoardSaysWhatATaskStillBrings) {
    enum { open = 1, done, rewarded, over, advert = 0, none };
    const auto task = [](int status, int more) {
        return Json{{"taskId", 100 + status},
                    {"taskType", status == over ? 3 : 1},
                    {"status", status},
                    {"advancedRecvStatus", more},
                    {"desc", "玩几局"},
                    {"current", 1},
                    {"target", 3},
                    {"rewards", items(kGold, 200)},
                    {"advertisementRewards", more == none ? Json::list() : items(kCoins, 10)}};
    };
    answers(TASK_LIST, {{"tasks", Json::list({task(open, advert), task(done, advert), task(rewarded, advert),
                                              task(rewarded, none), task(over, none)})}});
    go({{"open FamilyTaskPanel"},
        {"wait 0.5"},
        {"cell_0", "玩几局（1/3） x200 再得 x10 前往 | family/paper-plain *money_1.png prop_64.png "},
        {"cell_1", "玩几局 x200 再得 x10 领取 领取 | *"},
        {"cell_2", "玩几局 x200 再得 x10 领取 | *"},
        {"cell_3", "玩几局 x200 已领取 | *"},
        {"cell_4", "玩几局 x200 已结束 | family/paper-gold *"}});
    EXPECT_EQ(buttons("FamilyTaskPanel/cell_2", {"btn_go", "btn_get", "btn_ad"}), "btn_ad ");
    PD::user.seasonSwitch = false;
    go({{"tap FamilyTaskPanel/tab_3"},
        {"expect text FamilyTaskPanel/tip 家族成就*"},
        {"tap FamilyTaskPanel/tab_1"},
        {"expect text FamilyTaskPanel/tip 每天0点换新任务"},
        {"expect text noSeason 赛季休息中"},
        {"expect no seasonTime"}});
    house.sent();
    go({{"tap cell_1/btn_get"},
        {"expect sent 1471 {\"taskId\":102,\"recvType\":0}"},
        {"expect sent 1470"},
        {"tap cell_1/btn_ad"},
        {"wait 3"},
        {"expect sent 1471 {\"taskId\":102,\"recvType\":1}"}});
}

TEST_F(FamilyPages, TheHallPointsAtTheEventOnceItRuns) {
    guided("1", false);
    const struct {
        int64_t begins, ends, closes;
        bool open, runs;
    } cases[] = {{kHour, 2 * kHour, 3 * kHour, true, false},
                 {-2 * kHour, -kHour, kHour, true, false},
                 {-3 * kHour, -2 * kHour, -kHour, false, false},
                 {-kHour, kHour, 2 * kHour, true, true}};
    for (const auto& [begins, ends, closes, open, runs] : cases) {
        SCOPED_TRACE(begins);
        tell(FAMILY_ACTIVITY_BASE_INFO, event(begins, ends, closes));
        driver.wait(1);
        EXPECT_EQ(driver.shown("btn_family_zdy"), open);
        EXPECT_EQ(driver.shown("FirstInGuidePanel"), runs);
    }
    go({{"expect text FirstInGuidePanel 家族总动员开始啦*"}});
    const Node *name = driver.node("btn_family_zdy")->child("text"),
               *tip = driver.node("FirstInGuidePanel")->find("arm");
    EXPECT_LT(tip->worldPoint({}).y, name->worldPoint({0, name->height() / 4}).y);  // no word is covered
}

TEST_F(FamilyPages, ALanternShowsItsTaskAndWhoIsBusyWithIt) {
    const int64_t now = PD::getServerTime_Sec() * 1000;
    const auto by = [&](const std::string& accid) {
        return Json{{"status", 1}, {"acceptor", {{"accid", accid}, {"acceptTime", now}}}};
    };
    const Json own = eventTask("a", 1, {{"scoreRatio", 15000}}), common = eventTask("d", 2, {{"taskQuality", 1}});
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
    const auto step = [](int score, int family, int player) {
        return Json{{"level", score / 500},
                    {"familyScore", score},
                    {"personalScore", score / 10},
                    {"familyStatus", family},
                    {"personalStatus", player},
                    {"familyRewards", items(kGold, score)},
                    {"personalRewards", items(kCoins, 10)}};
    };
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    answers(
        FAMILY_ACTIVITY_INFO,
        with(info, {{"tasks", Json::list({own, eventTask("b", 2, by(PD::user.accid)), eventTask("c", 2, by("other")),
                                          common, eventTask("e", 1, {{"refreshCdTime", now + 5 * kMinute}})})}}));
    answers(FAMILY_MILESTONE, {{"milestones", Json::list({step(500, 2, 1), step(600, 1, 0), step(1000, 0, 0)})},
                               {"familyScore", 700},
                               {"personalScore", 90}});
    go({{"open FamilyZdyMainPanel"},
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
    const struct {
        const char *task, *seen, *buttons;
    } details[] = {
        {"task_1", "+150 专属任务 吃苹果*02:00:00*装扮等级要求：7 更新 接取 | *lantern-3 familyevent_apple.png *",
         "Btn_refresh Btn_accept "},
        {"task_2", "+150 公共任务 吃苹果*3/12 剩余时间 1时59分 放弃 前往 | *", "Btn_abandon Btn_goto "},
        {"task_3", "+150 公共任务 吃苹果*3/12 剩余时间 1时59分 | *", ""},
        {"task_4", "+150 公共任务 吃苹果*装扮等级要求：7 接取 | *lantern-1 *", "Btn_accept "}};
    for (const auto& one : details) {
        SCOPED_TRACE(one.task);
        go({{std::string("tap ") + one.task}, {"FamilyZdyTaskDetail", one.seen}});
        EXPECT_EQ(buttons("FamilyZdyTaskDetail", {"Btn_refresh", "Btn_abandon", "Btn_accept", "Btn_goto"}),
                  one.buttons);
        go({{"tap FamilyZdyTaskDetail/btn_close"}});
    }
    for (const auto& [bar, percent] : {std::pair{"milestoneBar", 70}, {"task_2/progBar", 25}})
        EXPECT_NEAR(dynamic_cast<Bar&>(*driver.node(bar)).percent(), percent, 0.1) << bar;
    const auto moves = [this](const std::string& place) {
        return dynamic_cast<Skeleton&>(*driver.node(place)->children().front()).currentClip();
    };
    EXPECT_EQ(moves("FamilyZdyMainPanel/badge"), "animation2");  // the second tier's
    EXPECT_EQ(moves("chest"), "animation_gaoji_chuxian");        // there is something in it
    answers(FAMILY_MILESTONE_RECV, Json::object());
    go({{"tap baoxiangNode"},
        {"FamilyZdyMilestone",
         "家族积分 700 个人积分 90 500 x500 需要50点个人积分 x10 600 x600 需要60点个人积分 x10 "
         "1000 x1000 需要100点个人积分 x10 *"},
        {"tap list_personal/item1"},
        {"expect sent 1447 {\"level\":1,\"type\":2}"},
        {"tap BtnOneKey"},
        {"expect sent 1447 {\"level\":-1,\"type\":0}"},
        {"tap FamilyZdyMilestone/btn_close"},
        {"tap Panel_bei"}});
    EXPECT_EQ(driver.node("FamilyZdyRankDetail/flag")->x(), driver.node("Node_item2")->x());  // "here we are"
    go({{"tap Node_item2"},
        {"expect text TipPanel 暂未开放"},
        {"tap Node_item1"},
        {"FamilyZdyRankDetail/popup", "青铜 在小组排名前8 ·金币加成 +2.50% | *"},
        {"tap popup/touch"},
        {"tap FamilyZdyRankDetail/btn_close"}});

    // What is awaited comes without a question.
    const int64_t soon = PD::getServerTime_Sec() * 1000 + 2000;
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2500));
    answers(FAMILY_ACTIVITY_INFO, with(info, {{"tasks", Json::list({eventTask("e", 1, {{"refreshCdTime", soon}})})}}));
    leave();
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2500));
    go({{"open FamilyZdyMainPanel"},
        {"task_1", "刷新中 * | *"},
        {"wait 2.5"},
        {"task_1", "+150 专属 | *lantern-3 *"},
        {"expect text zdyCD 活动已结束"}});
}

TEST_F(FamilyPages, ATaskIsTakenOrRenewedForWhatItSays) {
    const Json own = eventTask("a", 1, {{"scoreRatio", 15000}}), common = eventTask("d", 2, Json::object()),
               theirs = eventTask("c", 2, {{"status", 1}, {"acceptor", {{"accid", "other"}}}});
    const Json info{
        {"acceptTimes", 2},           {"acceptTotalTimes", 3},         {"freeRefreshTimes", 3},
        {"freeRefreshTotalTimes", 3}, {"personalFreeRefreshTimes", 2}, {"personalFreeRefreshTotalTimes", 3}};
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    answers(FAMILY_MILESTONE, Json::object());
    const struct {
        Json info;
        int diamonds;
        const char *task, *button;
        std::string seen;
    } cases[] = {
        {{}, 0, "task_1", "Btn_refresh", "expect text DialogPanel *专属任务10分钟*150%*剩余免费刷新次数：1/3*"},
        {{{"personalFreeRefreshTimes", 3}}, 9, "task_1", "Btn_refresh", "expect text TipPanel 刷新次数已用尽"},
        {{{"personalFreeRefreshTimes", 3}, {"personalRefreshCosts", items(kDiamonds, 10)}},
         9,
         "task_1",
         "Btn_refresh",
         toast(LG::diamondbuzu)},
        {{{"pubRefreshEnabled", 1}, {"refreshCosts", items(kDiamonds, 5)}},
         9,
         "task_2",
         "Btn_refresh",
         "expect text UseDiamondDialog *5*购买一次刷新机会*"},
        {{{"acceptTimes", 3}}, 9, "task_1", "Btn_accept", "expect text TipPanel 次数已用尽"},
        {{{"acceptTimes", 3}, {"buyAcceptTimesCosts", items(kDiamonds, 10)}},
         9,
         "task_1",
         "Btn_accept",
         toast(LG::diamondbuzu)},
        {{{"acceptTimes", 3}, {"buyAcceptTimesCosts", items(kDiamonds, 10)}},
         10,
         "task_2",
         "Btn_accept",
         "expect text UseDiamondDialog *10*购买一次接取任务的机会*"},
        {{}, 0, "task_2", "Btn_accept", "expect sent 1451 {\"uniqueId\":\"d\"}"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.seen);
        answers(FAMILY_ACTIVITY_INFO, with(with(info, one.info), {{"tasks", Json::list({own, common, theirs})}}));
        PD::setDiamond(one.diamonds);
        leave();
        go({{"open FamilyZdyMainPanel"},
            {std::string("tap ") + one.task},
            {std::string("tap ") + one.button},
            {one.seen}});
    }
    leave();

    // The next one costs what the server says then, and so many may be taken more.
    answers(FAMILY_ACTIVITY_INFO, with(info, {{"tasks", Json::list()}, {"buyAcceptTimesCosts", items(kDiamonds, 10)}}));
    answers(FAMILY_TASK_INCR_ACCEPT_TIMES,
            {{"acceptTimes", 1}, {"acceptTotalTimes", 4}, {"buyAcceptTimesCosts", items(kDiamonds, 25)}});
    PD::setDiamond(100);
    go({{"open FamilyZdyMainPanel"},
        {"tap addBtn"},
        {"expect text UseDiamondDialog *消耗10购买*"},
        {"tap UseDiamondDialog/Button_confirm"},
        {"expect text Text_remain 可接次数：3/4"},
        {"tap addBtn"},
        {"expect text UseDiamondDialog *消耗25购买*"}});
    answers(FAMILY_MILESTONE, {{"milestones", Json::list({{{"level", 1}, {"familyScore", 500}, {"familyStatus", 2}}})},
                               {"familyScore", 700}});
    answers(FAMILY_ACTIVITY_INFO, with(info, {{"familyJf", 700}, {"tasks", Json::list({own})}}));
    leave();
    go({{"open FamilyZdyMainPanel"}, {"wait 0.5"}, {"expect text progText 700/500"}});
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("milestoneBar")).percent(), 100);
    leave();
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    FamilyService::c2sFamilyActivityInfo();
    driver.wait(0.5);
    go({{"open FamilyZdyMainPanel"},
        {"wait 0.5"},
        {"expect text zdyCD 活动已结束"},
        {"tap task_1"},
        {"expect text TipPanel 活动已结束"},
        {"expect no FamilyZdyTaskDetail"}});
}

TEST_F(FamilyPages, TheEventsBoardsFindTheOwnPlaceAndItsReward) {
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    const auto family = [](int rank, const char* id, int score) {
        return Json{{"rank", rank},
                    {"val", score},
                    {"family", {{"familyIndex", id}, {"familyName", std::string("家") + id}, {"styles", badge()}}}};
    };
    const auto player = [](int rank, const std::string& accid) {
        return Json{{"rank", rank},
                    {"score", 500 - 100 * rank},
                    {"finishedCnt", 2},
                    {"totalCnt", 5},
                    {"baseInfo", {{"roleId", accid}, {"nickname", "甲" + accid.substr(0, 1)}}}};
    };
    answers(FAMILY_ACTIVITY_PUBLIC_RANK, {{"list", Json::list({family(1, "3", 1300), family(2, "7", 700)})}});
    answers(FAMILY_ACTIVITY_PERSONAL_RANK,
            {{"list", Json::list({player(1, "x"), player(2, "y"), player(3, "z"), player(4, PD::user.accid)})}});
    const auto places = [](int to, int from, const Json& rewards) {
        return Json{{"to", to}, {"from", from}, {"score", 100}, {"rewards", rewards}};
    };
    answers(FAMILY_RANK_REWARD_CONF,
            {{"list", Json::list({places(1, 1, items(kGold, 200)), places(2, 4, items(kCoins, 10))})}});
    go({{"open FamilyZdyRankPanel"},
        {"wait 0.5"},
        {"FamilyZdyRankPanel/cell_0", "家3 1300 | kit/row hall/rank_1.png " + std::string(kBadge)},
        {"FamilyZdyRankPanel/own", "家7 700 | kit/row-own hall/rank_2.png " + std::string(kBadge)},
        {"tap btnReward"},
        {"expect sent 1449 {\"type\":2}"},
        {"RankFamilyZdyRewardPanel", "(最低领取积分标准：100) 1 x200 2-4 x10 * 家族排名奖励 | *"},
        {"RankFamilyZdyRewardPanel/own", "x10 | kit/row-own hall/rank_2.png itembg_4.png prop_64.png "},
        {"tap RankFamilyZdyRewardPanel/btn_close"},
        {"tap top_2"},
        {"FamilyZdyRankPanel/cell_2", "甲z 2/5 200 | kit/row hall/rank_3.png kit/avatar-back *"},
        {"FamilyZdyRankPanel/own", "4 甲1 2/5 100 | kit/row-own kit/avatar-back *"},
        {"expect no sub_2"},
        {"tap btnReward"},
        {"expect sent 1449 {\"type\":1}"},
        {"RankFamilyZdyRewardPanel/own", "4 x10 | *"}});
    leave();
    answers(FAMILY_ACTIVITY_PUBLIC_RANK, {{"list", Json::list({family(1, "3", 1300)})}});
    go({{"open FamilyZdyRankPanel"},
        {"wait 0.5"},
        {"FamilyZdyRankPanel/own", "未上榜 | kit/row-own "},
        {"tap btnReward"},
        {"RankFamilyZdyRewardPanel/own", "未上榜 家族在上榜后*| kit/row-own "}});
    leave();
    PD::setOwnFamilyId("");
    go({{R"(open RankFamilyZdyRewardPanel {"type": 2, "myRank": 1})"},
        {"RankFamilyZdyRewardPanel/own", "无家族 请先加入一个家族 | kit/row-own "}});
}

TEST_F(FamilyPages, ATotemSaysWhetherItIsAwakeAndWhatItAdds) {
    const auto totem = [](const char* name, int status, int valid) {
        return Json{{"name", name},       {"title", "守夜"},
                    {"desc", "晚上醒着"}, {"status", status},
                    {"validType", valid}, {"attributes", Json::list({{{"id", 3}, {"value", 250}}})}};
    };
    answers(FAMILY_TOTEM_LIST,
            {{"totemGroups", Json::list({{{"type", 1}, {"totems", Json::list({totem("甲", 1, 2)})}},
                                         {{"type", 2}, {"totems", Json::list({totem("乙", 0, 1), totem("丙", 1, 3)})}},
                                         {{"type", 3}, {"totems", Json::list()}}})}});
    const char* arrows[] = {"left", "right"};
    go({{"open FamilyZdyTotemPanel"},
        {"wait 0.5"},
        {"FamilyZdyTotemPanel/count", "(已拥有2/3) | "},
        {"Image_group1", "甲 守夜 晚上醒着 拥有 有效期(永久有效) ·金币加成 +2.50% | * familyevent/awake-1 "},
        {"Image_group2", "乙 守夜 晚上醒着 未拥有 有效期(拥有期有效) * | * familyevent/asleep-2 "},
        {"Image_group3", "暂无加成 | *"},
        {"expect no Image_group4"}});
    EXPECT_EQ(buttons("Image_group2", {arrows[0], arrows[1]}), "right ");
    go({{"tap Image_group2/right"}, {"Image_group2", "丙 * 拥有 有效期(限时有效) * | * familyevent/awake-2 "}});
    EXPECT_EQ(buttons("Image_group2", {arrows[0], arrows[1]}), "left ");
}

TEST_F(FamilyPages, ThePosterSaysWhenTheEventBeginsAndForWhom) {
    const struct {
        const char* family;
        bool may;
        int64_t begins;
        const char *seen, *tap;
    } cases[] = {{"7", true, -kHour, "* 家族总动员期间退出家族将失去参与资格 加入活动 * | *hdyks.png *",
                  "wait for FamilyZdyMainPanel"},
                 {"7", false, -kHour, "* 加入活动 * | *hdyks.png *", "expect text TipPanel 下周再来"},
                 {"7", true, kHour, "* 1时0分 家族总动员期间* | *hdjjks.png *", ""},
                 {"", false, kHour, "* 加入一个家族，报名本期家族总动员 加入家族 * | *hdjjks.png *",
                  "wait for ApplyFamilyPanel"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.seen);
        PD::setOwnFamilyId(one.family);
        answers(FAMILY_ACTIVITY_BASE_INFO,
                with(event(one.begins, 2 * kHour), {{"hasQualification", one.may}, {"denyMessage", "下周再来"}}));
        go({{"open FamilyZdyEnterPanel"}, {"wait 0.3"}, {"FamilyZdyEnterPanel", one.seen}});
        if (*one.tap) go({{"tap FamilyZdyEnterPanel/btnJoin"}, {one.tap}});
        else EXPECT_FALSE(driver.shown("btnJoin"));
        leave();
        driver.wait(3);
    }
    PD::setOwnFamilyId("7");
    answers(FAMILY_ACTIVITY_BASE_INFO, event(1500, kHour));
    go({{"open FamilyZdyEnterPanel"}, {"expect no btnJoin"}, {"wait 2"}, {"wait for btnJoin"}});
}

TEST_F(FamilyPages, ALevelIsShownBesideTheNextUntilTheLast) {
    const auto level = [](int number, int length, int gold) {
        return Json{{"level", number},
                    {"buffAdd", Json::list({{{"id", 1}, {"value", length}}, {{"id", 3}, {"value", gold}}})}};
    };
    for (const bool last : {false, true}) {
        answers(FAMILY_MY_FAMILY_INFO,
                {{"familyInfo", {{"familyIndex", "7"}, {"familyGrade", last ? 20 : 2}, {"maxExp", 10}}},
                 {"members", Json::list()}});
        answers(FAMILY_LEVEL_CONFIG, {{"current", level(last ? 20 : 2, 15, 2)}, {"next", level(last ? 0 : 3, 15, 3)}});
        go({{"open FamilyMainPanel"},
            {"wait 0.5"},
            {"FamilyMainPanel/exp", last ? "已满级 | " : "0/10 | "},
            {"tap attBtn"},
            {"FamilyAttributeBonus", last ? "Lv.20 初始长度 + 15 金币加成 + 2% 家族加成 | *"
                                          : "当前 Lv.2 初始长度 + 15 金币加成 + 2% 下一级 Lv.3 初始长度 + 15 "
                                            "金币加成 + 3% ↑ 家族加成 | *"}});
        leave();
    }
}

TEST_F(FamilyPages, AnInvitationIsPaidInWhatItSays) {
    const auto guest = [](const char* accid, int invited, int online) {
        return Json{{"accid", accid},
                    {"nickname", std::string("甲") + accid},
                    {"dressUpLv", 5},
                    {"inviteStatus", std::to_string(invited)},
                    {"onlineStatus", std::to_string(online)}};
    };
    go({{"open FamilyInvitePanel"}, {"wait 0.5"}});
    const Json guests = Json::list({guest("a", 0, 1), guest("b", 1, 1), guest("c", 0, 0)});
    const auto list = [&](int item) {
        const Json body{{"users", guests}, {"serverInviteCosts", items(item, 20)}};
        tell(RAW_BIZ_REQ, {{"biz", "family_invite_list"}, {"body", body.dump()}});
    };
    const struct {
        int item, diamonds, gold;
        const char* seen;
    } cases[] = {{kDiamonds, 19, 100, "expect text TipPanel 钻石不足"},
                 {kGold, 100, 19, "expect text TipPanel *"},
                 {kGold, 0, 20, "expect text DialogPanel 是否发送到全服频道?*"},
                 {kDiamonds, 20, 0, "expect text DialogPanel 是否发送到全服频道?*"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.diamonds);
        list(one.item);
        PD::setDiamond(one.diamonds);
        PD::setCoin(one.gold);
        go({{"tap btnInviteAll"}, {one.seen}, {"try tap DialogPanel/Button_cancel"}, {"wait 3"}});
    }
    EXPECT_FALSE(driver.shown("FamilyInvitePanel/cell_3"));  // whoever is told of again
    go({{"FamilyInvitePanel/cell_0", "甲a 5 邀请 | *"},
        {"FamilyInvitePanel/cell_1", "甲b 5 已邀请 | *"},
        {"need_icon", " | hall/money_2.png "},
        {"tap cell_1/btnInvite"},
        {"expect text TipPanel 已经邀请"},
        {"wait 3"},
        {"tap cell_2/btnInvite"},
        {"expect text TipPanel 对方不在线，晚点再邀请吧"}});
}

TEST_F(FamilyPages, EachDoorCarriesItsOwnDot) {
    answers(FAMILY_MY_FAMILY_INFO,
            {{"familyInfo", {{"familyIndex", "7"}}},
             {"members", Json::list({{{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}}})}});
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
        go({{std::string("open ") + screen}});
        for (const auto& [lit, door] : dots) {
            Json told = Json::list();
            for (const auto& [anchor, other] : dots)
                told.push({{"anchor", anchor}, {"visibility", int(anchor == lit ? RedMgr::show : RedMgr::hidden)}});
            tell(GAME_PUSH_RED_DOT, {{"dots", told}});
            for (const auto& [anchor, other] : dots)
                EXPECT_EQ(driver.shown(std::string(other) + "/dot"), anchor == lit) << other;
        }
        leave();
    }
    go({{"open FamilyMainPanel"},
        {"tap ruleBtn"},
        {"expect text RulesPanel *家族规则*"},
        {"expect text RulesPanel *一家人，一起长*"}});
}

// The next one moves up to the door; a task that was taken can be given back there, or begins a match.
TEST_F(FamilyPages, ADoubleTapAnswersOneKnockOrTakesATask) {
    const auto knock = [](const char* accid) { return Json{{"joinRequestId", 1}, {"accid", accid}}; };
    const auto task = [](int type, const Json& more) {
        return eventTask("a", type, with({{"linkAddress", "1"}}, more));
    };
    const Json acceptor{{"accid", PD::user.accid}, {"acceptTime", PD::getServerTime_Sec() * 1000}};
    answers(FAMILY_JOIN_LIST, {{"joinRequestInfos", Json::list({knock("x"), knock("y")})}});
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    const struct {
        int type;
        const char *way, *button, *once, *another;
        double beside;  // a second finger, on the button's other end
        std::vector<double> soon;
    } cases[] = {{0, "open FamilyApplyForList", "cell_0/okBtn", "targetAccid", "targetAccid", 75, {0.3}},
                 {0, "open FamilyApplyForList", "cell_0/ignoreBtn", "targetAccid", "targetAccid", 75, {0.3}},
                 {1, "open FamilyZdyMainPanel", "Btn_accept", "1000_5", "000_5", 75, {0.3, 0.6, 0.9}},
                 {2, "open FamilyZdyMainPanel", "Btn_accept", "1000_5", "000_5", -75, {0.3, 0.6, 0.9}}};
    for (const auto& [type, way, button, once, another, beside, soon] : cases) {
        for (double later : soon) {
            SCOPED_TRACE(button + std::to_string(type) + ", after " + std::to_string(later));
            answers(FAMILY_ACTIVITY_INFO,
                    {{"acceptTotalTimes", 3}, {"tasks", Json::list({task(type, Json::object())})}});
            answers(FAMILY_TASK_ACCEPTED, {{"task", task(type, {{"status", 1}, {"acceptor", acceptor}})}});
            leave();
            go({{way}, {"wait 1"}});
            if (type) go({{"tap task_1"}, {"wait 1"}});
            const Vec2 there = Finder::middle(*driver.node(button));
            house.sent();
            driver.tapAt(there);
            driver.wait(later);
            driver.tapAt(there);
            if (later < 0.5) driver.tapAt(there + Vec2{beside, 0});
            driver.wait(0.5);
            EXPECT_TRUE(house.takeSent(once));
            EXPECT_FALSE(house.takeSent(another));
        }
    }
}

TEST_F(FamilyPages, WhoKnocksIsShownWithWhatTheyCan) {
    answers(FAMILY_MY_FAMILY_INFO,
            {{"familyInfo", {{"familyIndex", "7"}, {"isAgree", 1}}},
             {"members", Json::list({{{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}}})}});
    answers(FAMILY_JOIN_LIST, {{"joinRequestInfos", Json::list({{{"joinRequestId", 1},
                                                                 {"accid", "x"},
                                                                 {"nickName", "甲"},
                                                                 {"dressUpLv", 8},
                                                                 {"endLessNum", 45},
                                                                 {"matchRank", 30105},
                                                                 {"blackHoleRank", 30105}}})}});
    go({{"open FamilyMainPanel"},
        {"tap joinBtn"},
        {"FamilyApplyForList/cell_0", "甲 8 无尽局数 45 白银Ⅱ 幼蛇Ⅱ 忽略 同意 | * dw_102.png dw_10002.png "}});
    const struct {
        Json reply;
        const char* told;
    } cases[] = {{{{"targetAccid", "x"}, {"allow", true}}, "已处理"},
                 {{{"targetAccid", ""}, {"allow", true}}, "已全部同意"},
                 {{{"targetAccid", ""}, {"allow", false}}, "已全部忽略"},
                 {{{"targetAccid", ""}, {"allow", true}, {"isFull", true}}, "住满啦，其他人还在等"}};
    for (const auto& one : cases) {
        tell(FAMILY_JOIN_REPLY, one.reply);
        go({{std::string("expect text TipPanel ") + one.told}, {"wait 3"}});
    }
    const auto enabled = [this] {
        std::string all;
        for (const char* name : {"btn_ignore", "btn_agree", "btn_refresh"})
            if (driver.node(std::string("FamilyApplyForList/") + name)->enabled()) all += std::string(name) + " ";
        return all;
    };
    EXPECT_EQ(enabled(), "btn_ignore btn_agree btn_refresh ");
    answers(FAMILY_JOIN_LIST, Json::object());
    go({{"tap btn_refresh"}, {"expect text FamilyApplyForList/nullText 暂无加入家族的申请"}});
    EXPECT_EQ(enabled(), "btn_refresh ");
    go({{"tap FamilyApplyForList/btn_close"}, {"tap joinBtn"}, {"expect text FamilyApplyForList/nullText *需要审批*"}});
}

TEST_F(FamilyPages, ATaskInHandFollowsWhatIsDone) {
    const int64_t now = PD::getServerTime_Sec() * 1000;
    const Json task =
        eventTask("b", 2, {{"status", 1}, {"acceptor", {{"accid", PD::user.accid}, {"acceptTime", now}}}});
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    answers(FAMILY_MILESTONE, Json::object());
    answers(FAMILY_ACTIVITY_INFO, {{"tasks", Json::list({task})}});
    go({{"open FamilyZdyMainPanel"}, {"tap task_1"}, {"expect text progValue 3/12"}});
    tell(GAME_PUSH_FAMILY_TASK_CHANGED, with(task, {{"current", 9}}));
    go({{"expect text progValue 9/12"}});
    house.script("#" + std::to_string(FAMILY_ACTIVITY_INFO), {.body = {{"tasks", Json::list()}}, .seconds = 1});
    tell(GAME_PUSH_FAMILY_TASK_FINISHED, with(task, {{"current", 12}}));
    go({{"expect no FamilyZdyTaskDetail"},
        {"tap task_1"},  // before the list comes anew
        {"expect text progValue 12/12"},
        {"tap FamilyZdyTaskDetail/btn_close"},
        {"expect text FamilyZdyTaskFinishedTips 吃苹果*"},
        {"tap FamilyZdyMainPanel/ruleBtn"},
        {"expect text RulesPanel *规则说明*"}});
    tell(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_KICK_OUT)}});
    go({{"expect text TipPanel 被踢出家族"}, {"expect no FamilyZdyMainPanel"}});
}

TEST_F(FamilyPages, WhoIsLetInWithoutAGiftIsWelcome) {
    answers(FAMILY_MY_FAMILY_INFO,
            {{"familyInfo", {{"familyIndex", "9"}, {"familyName", "灯塔"}, {"styles", badge()}}}});
    tell(GAME_FAMILY_EVENT_PUSH,
         {{"event", int(FM::FamilyEvent::FAMILY_APPLY_AGREE)}, {"familyInfo", {{"familyIndex", "9"}}}});
    go({{"wait for ApplyFamilySuccess"},
        {"ApplyFamilySuccess", "欢迎回家！ 灯塔 太好了 | *" + std::string(kBadge) + "*"},
        {"tap ApplyFamilySuccess/btn_ok"},
        {"expect no ApplyFamilySuccess"}});
    EXPECT_EQ(PD::getOwnFamilyId(), "9");
}

TEST_F(FamilyPages, WhoHasTooFewDiamondsFoundsNothing) {
    PD::setOwnFamilyId("");
    PD::setDiamond(double(Economy::amount("family.found")) - 1);
    go({{"open ChangeFamilyAuthorityPanel"},
        {"expect text FamilyTipsPanel 当前家族加入无需审批"},
        {"tap btn_create"},
        {"expect text TipPanel 钻石数量不足"}});
    EXPECT_FALSE(house.takeSent("game 1403"));
}

TEST_F(FamilyPages, WhoeverJoinsGoesOnWhereTheyWere) {
    PD::setOwnFamilyId("");
    const auto family = [](const char* id) {
        return Json{{"familyIndex", id}, {"familyName", std::string("家") + id}, {"memberNum", 1}, {"maxMemberNum", 9}};
    };
    answers(FAMILY_SEARCH, {{"families", Json::list({family("2"), family("3")})}});
    answers(FAMILY_JOIN, {{"familyIndex", "3"}, {"status", int(FM::JoinReplyStatus::ACCESS)}});
    go({{R"(open ApplyFamilyPanel {"fromChat":true,"chatData":{"familyIdx":"3","familyName":"家3"}})"},
        {"expect sent 1402 {\"keywords\":\"家3\",\"familyIndex\":\"3\"}"},
        {"wait 0.5"},
        {"cell_0", "* | findfamily/house-1 findfamily/lit "},
        {"cell_1", "* | findfamily/house-1 findfamily/glow *"},
        {"tap cell_1/btn_join"},
        {"expect text TipPanel 加入成功，欢迎回家！"},
        {"expect no ApplyFamilyPanel"},
        {"wait for FamilyMainPanel"}});
    leave();
    driver.wait(3);
    PD::setOwnFamilyId("");
    answers(FAMILY_LIST, {{"families", Json::list({family("3")})}});
    go({{R"(open ApplyFamilyPanel {"fromFinishPanel":true})"},
        {"wait 1"},
        {"tap cell_0/btn_join"},
        {"expect text TipPanel 成功"},
        {"expect no ApplyFamilyPanel"}});
    EXPECT_FALSE(driver.shown("FamilyMainPanel"));
}

TEST_F(FamilyPages, TheHeadOfAFullHouseFindsEverythingInIt) {
    Json members = Json::list();
    for (const char* one : {"b", "c", "d", "e", "f", "g"})
        members.push({{"accid", one}, {"nickname", std::string("甲") + one}, {"position", 4}});
    members.push({{"accid", PD::user.accid}, {"position", int(FM::Position::LEADER)}});
    const int64_t now = PD::getServerTime_Sec() * 1000;
    answers(FAMILY_MY_FAMILY_INFO, {{"familyInfo",
                                     {{"familyIndex", "7"},
                                      {"familyName", "灯塔"},
                                      {"notice", "灯亮着"},
                                      {"seasonBuff", {{"seasonId", 1}, {"expireTime", now - 1000}}}}},
                                    {"members", members},
                                    {"firstAccessTips", "家族升级啦"},
                                    {"renameCost", items(kDiamonds, 100)}});
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    go({{"open FamilyMainPanel"},
        {"expect text FamilyTipsPanel 家族升级啦"},
        {"expect text fRankTxt1 buff加成已失效"},
        {"tap FamilyMainPanel/cell_6/abdicateBtn"},  // one's own room is in view
        {"ChangeFamilyPos/cell_0", "* 甲b 成员 * 交给TA | *"},
        {"tap ChangeFamilyPos/cell_0/quitBtn"},
        {"expect text DialogPanel 把家族交给甲b吗？*"}});
    EXPECT_EQ(driver.node("Image_totem/eff")->children().size(), 2u);
    EXPECT_TRUE(driver.shown("Node_zdy_cd"));
    answers(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-2 * kHour, -kHour));
    driver.wait(0.3);
    EXPECT_TRUE(driver.shown("zdyBtn") && !driver.shown("Node_zdy_cd"));
    leave();
    go({{"open ChangeFamilyNotice"}});
    EXPECT_EQ(dynamic_cast<TextField&>(*driver.node("inputText")).text(), "灯亮着");
    leave();
    const auto ink = [this](const char* price) { return dynamic_cast<Text&>(*driver.node(price)).style().color; };
    const int64_t founding = Economy::amount("family.found");
    for (const auto& [screen, price, cost] : {std::tuple{"ChangeFamilyName", "ChangeFamilyName/cost", int64_t{100}},
                                              {"ChangeFamilyAuthorityPanel", "costCount", founding},
                                              {"ApplyFamilyPanel", "ApplyFamilyPanel/cost", founding}}) {
        Color inks[2];
        for (const int lacks : {0, 1}) {
            PD::setDiamond(double(cost - lacks));
            go({{std::string("open ") + screen}, {price, std::to_string(cost) + " | "}});
            inks[lacks] = ink(price);
            leave();
        }
        EXPECT_FALSE(inks[0] == inks[1]) << screen;
    }
    PD::setDiamond(99);
    go({{"open ChangeFamilyName"},
        {"type ChangeFamilyName/nameText 海"},
        {"tap ChangeFamilyName/btn_ok"},
        {"expect text TipPanel 钻石数量不足，无法修改家族名称"}});
    EXPECT_FALSE(house.takeSent("game " + std::to_string(FAMILY_RENAME)));
    leave();
    tell(FAMILY_MY_FAMILY_INFO,
         {{"familyInfo", {{"familyIndex", "7"}, {"familyName", "灯塔"}}}, {"members", members}, {"renameTimes", 1}});
    PD::setDiamond(100);
    go({{"open ChangeFamilyName"}, {"expect no firstText"}, {"wait for repeatText"}});
    dynamic_cast<TextField&>(*driver.node("ChangeFamilyName/nameText")).setText("");
    go({{"tap ChangeFamilyName/btn_ok"}, {"expect text FamilyTipsPanel 先给家族起个名字吧"}});
    tell(FAMILY_NAME_PRECHECK, {{"validated", false}, {"reason", "换个名字吧"}});
    go({{"expect text FamilyTipsPanel *换个名字吧*"}, {"expect text ChangeFamilyName/nameText 灯塔"}});
    leave();
    go({{"open CreateFamilyPanel"}});
    EXPECT_FALSE(driver.node("CreateFamilyPanel/btn_next")->enabled());
    go({{"type CreateFamilyPanel/name 海"}});
    EXPECT_TRUE(driver.node("CreateFamilyPanel/btn_next")->enabled());
    tell(FAMILY_NAME_PRECHECK, {{"validated", false}, {"reason", "换个名字吧"}});
    EXPECT_FALSE(driver.node("CreateFamilyPanel/btn_next")->enabled());
}

TEST_F(FamilyPages, WhatBeginsAnewEachDayIsAskedForAgainWhereItIsOpen) {
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    for (const auto& [screen, asks] : {std::pair{"FamilyMainPanel", "game 1400"},
                                       {"FamilyTaskPanel", "game 1470"},
                                       {"FamilyZdyMainPanel", "game 1446"},
                                       {"FamilyZdyRankPanel", "game 1443"},
                                       {"ApplyFamilyPanel", "game 1401"},
                                       {"PigTaskPanel", "link pig_task"},
                                       {"PigLunPanPanel", "link fine_food_lottery"},
                                       {"PigExchangePanel", "link pig_exchange_page"}}) {
        go({{std::string("open ") + screen}, {"wait 1"}});
        house.sent();
        Events::dispatch(TM::NEW_DAY, "");
        driver.wait(0.5);
        EXPECT_EQ(sent()[asks], 1) << screen;
        leave();
    }
}

TEST_F(FamilyPages, WhatTheOthersDoShowsByItself) {
    tell(FAMILY_ACTIVITY_BASE_INFO, event(-kHour, 2 * kHour));
    for (const auto& [screen, asks, seconds] :
         {std::tuple{"FamilyMainPanel", "game 1400", 60}, {"FamilyZdyMainPanel", "game 1446", 10}}) {
        go({{std::string("open ") + screen}, {"wait 1"}});
        house.sent();
        driver.wait(seconds);
        EXPECT_EQ(sent()[asks], 1) << screen;
        leave();
    }
    tell(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_POSITION_CHANGE)}});
    EXPECT_EQ(sent()["game 1400"], 1);
}
}  // namespace
