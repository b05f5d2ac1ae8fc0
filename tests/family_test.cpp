// Families between their members: who may do what, what is paid, and what each game is told. Then what a player's game
// makes of it.
#include "src/features/family/Family.h"

#include <algorithm>
#include <set>

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Tables.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/bag/Bag.h"
#include "src/screens/hall/RedMgr.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/visitor.h"

using namespace Messages;

namespace {
constexpr int64_t kHour = 3600'000;

struct Families : testing::Test {
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};
    Visitor head{server, Channel::game}, guest{server, Channel::game};

    Families() {
        head.logIn("100001");
        guest.logIn("100002");
        server.account("100001").ensure("wallet").set("diamonds", 1000);
    }
    // What the server answers; null when it refuses.
    static Json ask(Visitor& who, int message, const Json& body = Json::object()) {
        who.heard.clear();
        who.send(message, body);
        Json found;
        for (const auto& [id, body] : who.heard)
            if (id == message) found = body;
        return found;
    }
    // What the player reads when it refuses; "" when it doesn't.
    static std::string refusal(Visitor& who, int message, const Json& body = Json::object()) {
        ask(who, message, body);
        for (const auto& [id, answer] : who.heard)
            if (id == SYSTEM_ERROR && answer["cmdIndex"] == message) return answer["info"].text();
        return "";
    }
    // One field of each row: "1 3 3".
    static std::string column(const Json& rows, const char* field) {
        std::string all;
        for (const Json& row : rows) all += (all.empty() ? "" : " ") + row.at(field).text();
        return all;
    }
    void play(const std::string& accid, int length, int kills) {
        link(accid, "fight_start");
        now += 10 * 60'000;
        link(accid, "settleWJ", {{"len", length}, {"addedLen", length}, {"kill", kills}, {"rank", 1}});
    }
    int64_t has(int item) { return propCount(server.account("100001"), item); }
    int64_t gold() { return server.account("100001")["wallet"]["gold"].integer(); }
    static bool wasTold(const Visitor& who, int event) {
        return std::ranges::any_of(who.heard, [event](const auto& one) {
            return one.first == GAME_FAMILY_EVENT_PUSH && one.second["event"] == event;
        });
    }
    std::string familyOf(const std::string& accid) { return server.account(accid)["familyId"].text(); }
    std::string found(bool asks) {
        return ask(head, FAMILY_CREATE, {{"familyName", "星星灯塔"}, {"isAgree", int(asks)}})["familyIndex"].text();
    }
    Json link(const std::string& accid, const std::string& name, Json params = Json::object()) {
        params.set("publicParams", identity(accid));
        Json reply;
        server.handleHttp("POST", "/link/" + name, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    bool dot(const std::string& accid, int anchor) {
        return server.account(accid)["redDots"][std::to_string(anchor)] == 1;
    }
    int64_t diamonds() { return server.account("100001")["wallet"]["diamonds"].integer(); }
};

TEST_F(Families, FoundingOneIsPaidOnceAndOnlyWhenItWorks) {
    const int64_t before = diamonds();
    EXPECT_FALSE(ask(head, FAMILY_CREATE, {{"familyName", ""}}).exists());
    EXPECT_EQ(diamonds(), before);
    EXPECT_NE(found(false), "");
    const int64_t left = before - Economy::amount("family.found");
    EXPECT_EQ(diamonds(), left);
    EXPECT_EQ(found(false), "");
    EXPECT_EQ(diamonds(), left);
    EXPECT_FALSE(ask(guest, FAMILY_NAME_PRECHECK, {{"familyName", "星星灯塔"}})["validated"].flag());
    ask(head, FAMILY_LIST);  // as a game does that has not heard of it
    EXPECT_TRUE(wasTold(head, 1));

    auto onTheLists = [this] { return ask(guest, FAMILY_SEARCH, {{"keywords", "星星灯塔"}})["families"].size(); };
    EXPECT_EQ(onTheLists(), 1u);
    EXPECT_TRUE(ask(head, FAMILY_DISSOLVE).exists());
    EXPECT_EQ(onTheLists(), 0u);
}

TEST_F(Families, OnlyWhoMayLetsOthersInAndSendsThemAway) {
    const std::string id = found(true);
    EXPECT_EQ(ask(guest, FAMILY_JOIN, {{"familyIndex", id}})["status"], int(FM::JoinReplyStatus::IN_REVIEW));
    EXPECT_EQ(familyOf("100002"), "");
    const Json letIn{{"allow", true}, {"targetAccid", "100002"}};
    EXPECT_FALSE(ask(guest, FAMILY_JOIN_REPLY, letIn).exists());
    EXPECT_EQ(familyOf("100002"), "");
    const auto waiting = [this] { return column(ask(head, FAMILY_JOIN_LIST)["joinRequestInfos"], "accid"); };
    ask(head, FAMILY_JOIN_REPLY, Json(letIn).set("allow", false));
    EXPECT_EQ(familyOf("100002") + waiting(), "");
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});  // and knocks again
    EXPECT_EQ(waiting(), "100002");

    ask(head, FAMILY_JOIN_REPLY, letIn);
    EXPECT_EQ(familyOf("100002"), id);
    EXPECT_TRUE(wasTold(guest, FM::FamilyEvent::FAMILY_APPLY_AGREE));

    server.shared("family " + id).ensure("members").set("100003", 4);
    for (const char* other : {"100001", "100003"})
        EXPECT_FALSE(ask(guest, FAMILY_KICK_OUT, {{"targetAccid", other}}).exists()) << other;
    server.shared("family " + id).ensure("members").erase("100003");
    EXPECT_FALSE(ask(guest, FAMILY_RENAME, {{"familyName", "我的家"}}).exists());
    EXPECT_FALSE(ask(head, FAMILY_DISSOLVE).exists());  // while somebody else is there
    EXPECT_EQ(familyOf("100001"), id);

    ask(head, FAMILY_KICK_OUT, {{"targetAccid", "100002"}});
    EXPECT_EQ(familyOf("100002"), "");
    EXPECT_TRUE(wasTold(guest, FM::FamilyEvent::FAMILY_KICK_OUT));

    for (int one = 1; one <= 10; ++one) server.shared("family " + id).ensure("members").set(std::to_string(one), 4);
    Visitor third{server, Channel::game};
    third.logIn("100003");
    for (Visitor* one : {&third, &guest}) ask(*one, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_TRUE(ask(head, FAMILY_JOIN_REPLY, {{"allow", true}, {"targetAccid", ""}})["isFull"].flag());
    EXPECT_EQ(familyOf("100003"), id);
    EXPECT_EQ(waiting(), "100002");  // goes on

    server.handleDisconnect(third.number);
    ask(head, FAMILY_KICK_OUT, {{"targetAccid", "100003"}});
    EXPECT_EQ(link("100003", "mail_index")["data"]["list"][0]["title"], "家族来信");  // who was away reads of it
}

// The dot over those who want to come in follows who may decide, and whether anybody still waits.
TEST_F(Families, WhoWaitsIsShownToThoseWhoDecide) {
    const std::string id = found(true);
    Visitor third{server, Channel::game}, fourth{server, Channel::game};
    third.logIn("100003");
    fourth.logIn("100004");
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    ask(head, FAMILY_JOIN_REPLY, {{"allow", true}, {"targetAccid", "100002"}});
    ask(third, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_TRUE(dot("100001", RedMgr::ID_100303));
    EXPECT_FALSE(dot("100002", RedMgr::ID_100303));
    ask(head, FAMILY_POSITION_SETTING, {{"targetAccid", "100002"}, {"targetPos", 2}});
    EXPECT_TRUE(dot("100002", RedMgr::ID_100303));
    ask(head, FAMILY_POSITION_SETTING, {{"targetAccid", "100002"}, {"targetPos", 4}});
    EXPECT_FALSE(dot("100002", RedMgr::ID_100303));
    ask(head, FAMILY_LEADER_ABDICATE, {{"targetAccid", "100002"}});
    EXPECT_FALSE(dot("100001", RedMgr::ID_100303));
    EXPECT_TRUE(dot("100002", RedMgr::ID_100303));

    ask(fourth, FAMILY_JOIN, {{"familyIndex", id}});
    server.handleDisconnect(fourth.number);
    ask(guest, FAMILY_PERMISSION_SETTING, {{"isAgree", 0}});  // nobody asks any more: all may come
    EXPECT_FALSE(dot("100002", RedMgr::ID_100303));
    EXPECT_TRUE(wasTold(third, FM::FamilyEvent::FAMILY_APPLY_AGREE));
    EXPECT_EQ(familyOf("100004"), id);

    Visitor back{server, Channel::game};
    back.logIn("100004");  // who was away hears of it now, once
    EXPECT_TRUE(wasTold(back, FM::FamilyEvent::FAMILY_APPLY_AGREE));
    back.heard.clear();
    back.logIn("100004");
    EXPECT_FALSE(wasTold(back, FM::FamilyEvent::FAMILY_APPLY_AGREE));
}

TEST_F(Families, WhoGainsOrLosesARightIsToldSo) {
    const std::string id = found(true);
    server.shared("family " + id).ensure("members").set("100002", 3).set("100003", 4).set("100004", 4);
    server.shared("family " + id).ensure("approves").set("3", false);
    server.account("100002").set("familyId", id);
    const Json member{{"targetAccid", "100003"}};
    EXPECT_EQ(refusal(guest, FAMILY_KICK_OUT, member), "没有请离的权限");
    for (const int may : {1, 0}) {
        SCOPED_TRACE(may);
        const Json elder{{"pos", 3}, {"status", may}}, members = Json::list({{{"pos", 4}, {"status", may}}});
        guest.heard.clear();
        ask(head, FAMILY_PERMISSION_SETTING,
            {{"isAgree", 1},
             {"joinPermission", Json::list({elder})},
             {"dismissPermission", Json::list({{{"pos", 3}, {"dismissTargets", members}}})}});
        using Event = FM::FamilyEvent;
        EXPECT_TRUE(wasTold(guest, may ? Event::FAMILY_JOIN_PERMISSION_GRANT : Event::FAMILY_JOIN_PERMISSION_REMOVE));
        EXPECT_TRUE(wasTold(guest, may ? Event::FAMILY_KICK_PERMISSION_GRANT : Event::FAMILY_KICK_PERMISSION_REMOVE));
        EXPECT_EQ(refusal(guest, FAMILY_KICK_OUT, {{"targetAccid", may ? "100003" : "100004"}}),
                  may ? "" : "没有请离的权限");
    }
}

TEST_F(Families, WhateverItsHeadChangesTheOthersHearOf) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json other{{"targetAccid", "100002"}};
    for (const auto& [message, body] : {std::pair{FAMILY_RENAME, Json{{"familyName", "月亮灯塔"}}},
                                        {FAMILY_STYLE_SETTING, {{"styles", Json::list({{{"type", 0}, {"value", 3}}})}}},
                                        {FAMILY_NOTICE, {{"content", "早点睡"}}},
                                        {FAMILY_PERMISSION_SETTING, {{"isAgree", 1}}},
                                        {FAMILY_POSITION_SETTING, Json(other).set("targetPos", 3)},
                                        {FAMILY_LEADER_ABDICATE, other}}) {
        guest.heard.clear();
        EXPECT_EQ(refusal(head, message, body), "") << message;
        EXPECT_TRUE(wasTold(guest, FM::FamilyEvent::FAMILY_POSITION_CHANGE)) << message;
    }
    const Json& family = server.sharedRecord("family " + id);
    EXPECT_EQ(family["name"].text() + " " + family["notice"].text() + " " + family["styles"][0].text(),
              "月亮灯塔 早点睡 3");
    EXPECT_TRUE(family["isAgree"].flag());
}

TEST_F(Families, HasOneLeader) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_FALSE(ask(guest, FAMILY_LEADER_ABDICATE, {{"targetAccid", "100002"}}).exists());
    ask(head, FAMILY_LEADER_ABDICATE, {{"targetAccid", "100002"}});
    EXPECT_FALSE(ask(head, FAMILY_RENAME, {{"familyName", "月亮灯塔"}}).exists());
    EXPECT_TRUE(ask(guest, FAMILY_RENAME, {{"familyName", "月亮灯塔"}}).exists());
    EXPECT_TRUE(ask(head, FAMILY_QUIT).exists());
}

TEST_F(Families, WhoLeavesWaitsBeforeTheNextOne) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    EXPECT_EQ(familyOf("100002"), id);
    ask(guest, FAMILY_QUIT);
    EXPECT_FALSE(ask(guest, FAMILY_JOIN, {{"familyIndex", id}}).exists());
    now += 48 * kHour;
    EXPECT_TRUE(ask(guest, FAMILY_JOIN, {{"familyIndex", id}}).exists());
    EXPECT_EQ(familyOf("100002"), id);
    EXPECT_TRUE(ask(head, FAMILY_ACTIVITY_BASE_INFO)["hasQualification"].flag());
    const Json kept = ask(guest, FAMILY_ACTIVITY_BASE_INFO);
    EXPECT_FALSE(kept["hasQualification"].flag());  // not before next week
    EXPECT_EQ(kept["denyMessage"], "本期中途离开过家族，下期再来吧");
    EXPECT_FALSE(ask(guest, FAMILY_MILESTONE_RECV, {{"level", -1}}).exists());
}

TEST_F(Families, AnInvitationComesThroughTheChat) {
    Visitor chat{server, Channel::chat};
    chat.logIn("100002", {}, LoginInChat);
    auto invite = [&](Visitor& who, const char* accid) {
        chat.heard.clear();
        const Json body{{"type", 2}, {"userIds", Json::list({accid})}};
        return ask(who, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", body.dump()}}).exists();
    };
    const std::string id = found(false);
    const auto card = [&] {
        const Json content = chat.heard.empty() ? Json() : chat.heard.back().second["content"];
        return content[0].text() + " " + content[3].text() + " " + content[4].text();
    };
    EXPECT_EQ(card(), "新家开张 " + id + " 星星灯塔");
    Json& members = server.shared("family " + id).ensure("members");
    for (int one = 1; one <= 50; ++one) members.set(std::to_string(one), 4);
    const Json all{{"type", 1}};
    const int64_t before = diamonds();
    EXPECT_FALSE(ask(head, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", all.dump()}}).exists());  // no room
    EXPECT_EQ(diamonds(), before);
    for (int one = 1; one <= 50; ++one) members.erase(std::to_string(one));
    const auto guests = [&] {
        const Json told = ask(head, RAW_BIZ_REQ, {{"biz", "family_invite_list"}, {"body", "{}"}})["body"];
        Json users = Json::parse(told.text())["users"];
        while (users.size() > 2) users.erase(int(users.size()) - 1);
        EXPECT_EQ(users[0]["dressUpLv"], 31);
        return column(users, "accid") + " " + column(users, "inviteStatus");
    };
    server.account("100002").ensure("user").set("dress_lv", 31);
    const std::string next = guests().substr(7, 7);  // a resident, behind who is there
    EXPECT_EQ(guests(), "100002 " + next + " 0 0");
    EXPECT_TRUE(invite(head, "100002"));
    ASSERT_EQ(chat.heard.size(), 1);
    EXPECT_EQ(card(), "家族邀请 " + id + " 星星灯塔");
    EXPECT_EQ(guests(), "100002 " + next + " 1 0");
    EXPECT_TRUE(invite(head, "100002"));
    EXPECT_TRUE(chat.heard.empty());  // once a day
    EXPECT_FALSE(invite(head, "nobody"));
    EXPECT_FALSE(invite(guest, "100001"));  // into which family?

    std::vector<std::function<void()>> later;
    server.options().later = [&](double, std::function<void()> fn) { later.push_back(std::move(fn)); };
    EXPECT_TRUE(ask(head, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", all.dump()}}).exists());
    EXPECT_EQ(diamonds(), before - 20);
    EXPECT_EQ(refusal(head, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", all.dump()}}), "功能冷却中");
    const auto residents = [&] {
        for (const auto& fn : std::exchange(later, {})) fn();
        return server.sharedRecord("family " + id)["members"].size() - 1;
    };
    for (int calls = 1; calls < 20 && residents() == 0; ++calls, now += kHour)
        ask(head, RAW_BIZ_REQ, {{"biz", "family_invite"}, {"body", all.dump()}});
    EXPECT_GT(residents(), 0u) << "they follow the call";
}

TEST_F(Families, AtHomeOneIsKnownByTheOwnPosition) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    for (const auto& [accid, position] : {std::pair{"100001", 1}, {"100002", 4}}) {
        Visitor chat{server, Channel::chat};
        chat.logIn(accid, {}, LoginInChat);
        for (const auto& [channel, shown] : {std::pair{"group_" + id, position}, {std::string("server_1_1"), 0}}) {
            chat.heard.clear();
            chat.send(SendChatMsg, {{"chatId", channel}, {"msgId", "1001"}, {"content", Json::list({"大家好"})}});
            ASSERT_FALSE(chat.heard.empty()) << channel;
            EXPECT_EQ(chat.heard.back().second["sendUser"]["groupRole"], shown) << accid << channel;
        }
    }
}

TEST_F(Families, AnEventTaskBelongsToOneMemberAndATimeOfTheWeek) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json phases = ask(head, FAMILY_ACTIVITY_BASE_INFO)["activityInfo"];
    auto common = [&] {
        const Json info = ask(head, FAMILY_ACTIVITY_INFO);
        for (const Json& task : info["tasks"])
            if (task["type"] == int(FM::Zdy_Task_Type::PUBLIC)) return Json{{"uniqueId", task["uniqueId"]}};
        return Json::object();
    };
    now = phases["endTime"].integer() + 1000;
    EXPECT_EQ(refusal(head, FAMILY_TASK_ACCEPTED, common()), "活动已结束");
    EXPECT_EQ(refusal(head, FAMILY_TASK_INCR_ACCEPT_TIMES), "活动已结束");
    now = phases["nextTime"].integer() + phases["startTime"].integer() - phases["showTime"].integer() + kHour;

    const Json task = common();
    ASSERT_TRUE(task.has("uniqueId"));
    EXPECT_EQ(refusal(guest, FAMILY_TASK_REFRESH, task), "族长、副族长和长老才能更新公共任务");
    server.account("100001").ensure("user").set("dress_lv", 0);
    EXPECT_EQ(refusal(head, FAMILY_TASK_ACCEPTED, task), "装扮等级不足");
    for (const char* accid : {"100001", "100002"}) server.account(accid).ensure("user").set("dress_lv", 500);
    EXPECT_TRUE(ask(head, FAMILY_TASK_ACCEPTED, task).exists());
    EXPECT_FALSE(ask(guest, FAMILY_ACTIVITY_INFO).has("recTask"));
    EXPECT_EQ(refusal(guest, FAMILY_TASK_ACCEPTED, task), "这个任务已经有人在做了");
    EXPECT_EQ(refusal(guest, FAMILY_TASK_ABANDON, task), "这不是你的任务");
    EXPECT_EQ(refusal(head, FAMILY_TASK_REFRESH, task), "这个任务现在不能更新");
    EXPECT_EQ(refusal(head, FAMILY_TASK_ABANDON, {{"uniqueId", "gone"}}), "这个任务已经不在了");
    // The others see who has it, and that it is free again.
    const auto toldTheGuest = [&] {
        if (guest.heard.empty() || guest.heard.back().first != GAME_PUSH_FAMILY_TASK_FAIL)
            return std::string("nothing");
        const std::string who = guest.heard.back().second["acceptor"]["accid"].text();
        return who.empty() ? "free" : who;
    };
    for (const int message : {FAMILY_TASK_ABANDON, FAMILY_TASK_ACCEPTED, FAMILY_TASK_ABANDON}) {
        guest.heard.clear();
        EXPECT_TRUE(ask(head, message, task).exists());
        EXPECT_EQ(toldTheGuest(), message == FAMILY_TASK_ACCEPTED ? "100001" : "free");
    }

    std::vector<std::function<void()>> later;
    server.options().later = [&](double, std::function<void()> fn) { later.push_back(std::move(fn)); };
    EXPECT_TRUE(ask(head, FAMILY_TASK_ACCEPTED, task).exists());
    head.heard.clear();
    now += 4 * kHour + 1000;
    for (const auto& fn : std::exchange(later, {})) fn();
    const auto told = std::ranges::find(head.heard, int(GAME_PUSH_FAMILY_TASK_FAIL), &std::pair<int, Json>::first);
    ASSERT_NE(told, head.heard.end());  // without a question
    EXPECT_EQ(told->second["uniqueId"], task["uniqueId"]);
    EXPECT_FALSE(told->second.has("acceptor"));

    const int64_t before = diamonds();
    for (int i = 0; i < 4; ++i, now += kHour / 10) EXPECT_TRUE(ask(head, FAMILY_TASK_REFRESH, common()).exists());
    EXPECT_EQ(diamonds(), before - 5);  // three are free
    const Json prices = ask(head, FAMILY_ACTIVITY_INFO);
    EXPECT_EQ(column(prices["refreshCosts"], "itemNum"), "10");
    EXPECT_EQ(column(prices["personalRefreshCosts"], "itemNum"), "5");  // the player's own tasks are counted apart
    EXPECT_EQ(prices["freeRefreshTimes"], 3);
    EXPECT_EQ(prices["personalFreeRefreshTimes"], 0);
    EXPECT_EQ(ask(head, FAMILY_TASK_INCR_ACCEPT_TIMES)["acceptTotalTimes"], 4);
    EXPECT_EQ(diamonds(), before - 5 - 10);
    server.account("100001").ensure("familyEvent").set("accepted", 4);
    EXPECT_EQ(refusal(head, FAMILY_TASK_ACCEPTED, common()), "次数已用尽");
    server.account("100001").ensure("familyEvent").set("accepted", 0);
    Json& renewed = server.account("100001").ensure("familyEvent").ensure("renewed");
    const std::string kind = std::to_string(int(FM::Zdy_Task_Type::PUBLIC));
    const Json times = renewed[kind];
    renewed.set(kind, 7);
    EXPECT_EQ(refusal(head, FAMILY_TASK_REFRESH, common()), "刷新次数已用尽");
    server.account("100001").ensure("familyEvent").ensure("renewed").set(kind, times);

    now += 24 * kHour;  // by mistake, while a new task is ordered
    const Json next = ask(head, FAMILY_TASK_REFRESH, common())["task"];
    now -= 24 * kHour;
    EXPECT_TRUE(ask(head, FAMILY_TASK_ACCEPTED, {{"uniqueId", next["uniqueId"]}}).exists());
}

TEST_F(Families, ThePagesOfTheListShowEachFamilyOnceTheBusiestFirst) {
    const std::string id = found(true);
    std::set<std::string> seen;
    int64_t last = INT64_MAX, pages = 1;
    for (int64_t page = 1; page <= pages; ++page) {
        const Json reply = ask(guest, FAMILY_LIST, {{"pageNum", page}, {"pageSize", 7}});
        pages = reply["pageResp"]["pages"].integer();
        EXPECT_GT(reply["families"].size(), 0u);
        for (const Json& family : reply["families"]) {
            EXPECT_TRUE(seen.insert(family["familyIndex"].text()).second);
            EXPECT_EQ(family["rankId"].integer(), int64_t(seen.size()));
            EXPECT_LE(family["activationWeekly"].integer(), last);
            last = family["activationWeekly"].integer();
        }
    }
    EXPECT_EQ(seen.size(), familyNames(server).size());
    EXPECT_TRUE(seen.contains(id));
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json own = ask(guest, FAMILY_SEARCH, {{"familyIndex", id}})["families"][0];
    EXPECT_EQ(own["status"], 1);  // it was asked
    EXPECT_EQ(own["memberNum"], 1);
    EXPECT_EQ(own["leaderAccid"], "100001");

    server.options().later = [](double, const std::function<void()>&) {};  // the residents take their time
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
    EXPECT_GT(server.readAccount("100002")["family"]["applied"].size(), 1u);
    EXPECT_EQ(familyOf("100002"), "");  // all of them are asked, and one can still choose
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "一键申请冷却中");
    now += kHour / 6;
    EXPECT_EQ(refusal(guest, FAMILY_FAST_APPLY), "");
}

TEST_F(Families, WhatWasRefusedSaysWhy) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    server.shared("family " + id).ensure("members").set("100003", 4);
    const Json self{{"targetAccid", "100001"}}, other{{"targetAccid", "100003"}}, nobody{{"targetAccid", "nobody"}};
    const auto with = [](Json who, int position) { return who.set("targetPos", position); };
    EXPECT_EQ(refusal(head, FAMILY_POSITION_SETTING, with(other, 2)), "");
    server.shared("family " + id).ensure("members").set("100004", 3);
    const struct {
        Visitor& who;
        int message;
        Json body;
        const char* why;
    } cases[] = {
        {head, FAMILY_POSITION_SETTING, with({{"targetAccid", "100002"}}, 2), "副族长已经满员"},
        {head, FAMILY_POSITION_SETTING, with({{"targetAccid", "100002"}}, 3), "长老已经满员"},
        {head, FAMILY_POSITION_SETTING, with(nobody, 3), "该玩家不在家族里"},
        {head, FAMILY_POSITION_SETTING, with(other, 1), "没有这个职位"},
        {guest, FAMILY_POSITION_SETTING, with(other, 3), "只有族长可以这样做"},
        {head, FAMILY_LEADER_ABDICATE, self, "该玩家不在家族里"},
        {head, FAMILY_KICK_OUT, nobody, "该玩家不在家族里"},
        {guest, FAMILY_KICK_OUT, other, "没有请离的权限"},
        {guest, FAMILY_JOIN_REPLY, {{"allow", true}}, "无权限审批"},
        {head, FAMILY_QUIT, Json::object(), "族长要先转让家族才能离开"},
        {head, FAMILY_DISSOLVE, Json::object(), "家族里还有成员，不能解散"},
        {head, FAMILY_CREATE, {{"familyName", "月亮"}}, "你已经有家族了"},
        {guest, FAMILY_JOIN, {{"familyIndex", "1"}}, "你已经有家族了"},
        {head, FAMILY_RENAME, {{"familyName", "一二三四五六七八"}}, "名字太长了"},
        {head, FAMILY_NOTICE, {{"content", std::string(61, 'a')}}, "公告太长了"},
        {head, FAMILY_ACT_BOX_RECV, {{"boxIdx", 1}}, "宝箱还不能领取"},
        {head, TASK_RECEIVE_REWARDS, {{"taskId", 101}}, "任务还没完成"},
        {head, TASK_RECEIVE_REWARDS, {{"taskId", 999}}, "没有这个任务"},
        {head, FAMILY_RENAME, {{"familyName", " "}}, "先给家族起个名字吧"},
        {head, ITEM_SHOP_LIST, {{"shopType", 9}}, "没有这个商店"},
        {head, ITEM_SHOP_BUY, {{"shopType", 1}, {"index", 1}, {"uniqueId", "1_1x1"}}, "商品已经换了，再看看吧"}};
    for (const auto& one : cases) EXPECT_EQ(refusal(one.who, one.message, one.body), one.why) << one.message;
    const std::string unwanted = table("unwantedWords")[0].text();
    for (const auto& [message, text] : {std::pair{FAMILY_RENAME, "familyName"}, {FAMILY_NOTICE, "content"}})
        EXPECT_EQ(refusal(head, message, {{text, unwanted}}), "内容里有不合适的词，换一个吧");
    EXPECT_EQ(refusal(guest, FAMILY_QUIT), "");
    EXPECT_EQ(refusal(guest, TASK_LIST), "你还没有家族");
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "刚离开家族，歇一会儿再加入吧");
    EXPECT_EQ(refusal(guest, FAMILY_CREATE, {{"familyName", "月亮"}}), "刚离开家族，歇一会儿再创建吧");
    now += 2 * kHour;
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", "999"}}), "这个家族已经解散了");
    server.shared("family " + id).set("dressLv", 60);
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "装扮等级不足");
    for (int one = 1; one <= 12; ++one) server.shared("family " + id).ensure("members").set(std::to_string(one), 4);
    EXPECT_EQ(refusal(guest, FAMILY_JOIN, {{"familyIndex", id}}), "家族已经满员");
}

TEST_F(Families, TheWeeksBoxesOpenByWhatAllHaveDoneToThoseWhoHelped) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const auto boxes = [](Visitor& who) { return column(ask(who, FAMILY_ACT_BOX_STATUS)["activations"], "status"); };
    EXPECT_EQ(boxes(head), "0 0 0 0 0");
    addScore(server.account("100001"), "activity", 1180, now);
    now += 24 * kHour;
    play("100001", 500, 1);
    EXPECT_EQ(ask(head, FAMILY_ACT_BOX_STATUS)["activationWeekly"], 1200);
    EXPECT_EQ(boxes(head), "2 2 0 0 0");
    EXPECT_EQ(boxes(guest), "1 1 0 0 0");
    const int64_t before = gold(), had = diamonds();
    const Goods box = Economy::goods("family.boxes.1");
    EXPECT_EQ(ask(head, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}})["items"].size(), 2u);
    EXPECT_EQ(refusal(head, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "宝箱还不能领取");
    EXPECT_EQ(refusal(guest, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "宝箱还不能领取");
    EXPECT_EQ(gold(), before + box.gold);
    EXPECT_EQ(diamonds(), had + box.diamonds);
    EXPECT_EQ(boxes(head), "2 3 0 0 0");

    const Json mine = ask(head, FAMILY_MY_FAMILY_INFO);
    EXPECT_EQ(column(mine["members"], "accid") + " " + column(mine["members"], "position"), "100001 100002 1 4");
    EXPECT_EQ(column(mine["members"], "activationWeekly"), "1200 0");
    EXPECT_EQ(column(mine["members"], "activationDaily"), Economy::at("family.work.match").text() + " 0");
    EXPECT_EQ(mine["familyInfo"]["memberNum"], 2);
    EXPECT_EQ(column(mine["renameCost"], "itemNum"), "");
    ask(head, FAMILY_RENAME, {{"familyName", "月亮灯塔"}});
    EXPECT_EQ(column(ask(head, FAMILY_MY_FAMILY_INFO)["renameCost"], "itemNum"), "100");
    const int64_t rich = diamonds();
    ask(head, FAMILY_RENAME, {{"familyName", "太阳灯塔"}});
    EXPECT_EQ(diamonds(), rich - 100);

    now += 7 * 24 * kHour;
    EXPECT_EQ(boxes(head), "0 0 0 0 0");
    EXPECT_EQ(column(link("100001", "mail_index")["data"]["list"], "title").substr(0, 12), "家族宝箱");  // the first
}

// What stood open for them comes by letter, once, and they go on with another family: in the event, and with the boxes that
// they have not had this week.
TEST_F(Families, WhoIsSentAwayLosesNothing) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    addScore(server.account("100002"), "activity", 1180, now);
    play("100002", 500, 1);
    const auto boxes = [this](Visitor& who) { return ask(who, FAMILY_ACT_BOX_STATUS)["activations"]; };
    const Json open = boxes(guest)[0]["items"];
    EXPECT_EQ(refusal(guest, FAMILY_ACT_BOX_RECV, {{"boxIdx", 2}}), "");
    EXPECT_EQ(column(boxes(guest), "status"), "2 3 0 0 0");
    server.handleDisconnect(guest.number);
    ask(head, FAMILY_KICK_OUT, {{"targetAccid", "100002"}});
    const auto letters = [this](const std::string& accid, const char* title) {
        std::string found;
        const Json all = link(accid, "mail_index")["data"]["list"];
        for (const Json& letter : all)
            if (letter["title"] == title) found += letter["gold"].text() + " " + column(letter["prop"], "num") + ", ";
        return found;
    };
    const std::string first = column(open, "itemNum") + ", ";
    EXPECT_EQ(letters("100002", "家族宝箱奖励"), first);

    Visitor back{server, Channel::game};
    back.logIn("100002");
    server.account("100002").ensure("wallet").set("diamonds", 1000);
    const std::string next = ask(back, FAMILY_CREATE, {{"familyName", "月亮"}})["familyIndex"].text();
    EXPECT_TRUE(ask(back, FAMILY_ACTIVITY_BASE_INFO)["hasQualification"].flag());
    play("100002", 500, 1);
    EXPECT_EQ(column(boxes(back), "status"), "3 3 0 0 0");
    EXPECT_EQ(refusal(head, FAMILY_DISSOLVE), "");
    server.account("100002").ensure("user").set("dress_lv", 500);
    const Json task = ask(back, FAMILY_ACTIVITY_INFO)["tasks"][0];
    ask(back, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}});
    for (int match = 0; match < 3; ++match) play("100002", 7000, 15);
    EXPECT_GE(ask(back, FAMILY_ACTIVITY_INFO)["myJf"].integer(), 100);
    writableFamily(server, next).ensure("event").set("score", 5000);

    // Who comes from elsewhere with their score, and does nothing here, has no share in this family's place.
    Visitor idle{server, Channel::game};
    idle.logIn("100003");
    ask(idle, FAMILY_ACTIVITY_BASE_INFO);
    server.account("100003").ensure("familyEvent").set("family", id).set("score", 500);
    ask(idle, FAMILY_JOIN, {{"familyIndex", next}});
    EXPECT_EQ(familyOf("100003"), next);
    now += 7 * 24 * kHour;
    EXPECT_EQ(letters("100002", "家族宝箱奖励"), first);
    EXPECT_NE(letters("100002", "总动员里程碑奖励"), "");
    EXPECT_NE(letters("100002", "总动员家族奖励"), "");
    EXPECT_NE(letters("100003", "总动员个人奖励"), "");
    EXPECT_EQ(letters("100003", "总动员家族奖励"), "");
}

TEST_F(Families, MatchesFulfilTheTasksOfTheDayTheWeekAndForGood) {
    found(false);
    play("100001", 2500, 3);
    const auto tasks = [this](int type) {
        const Json list = ask(head, TASK_LIST, {{"taskType", type}})["tasks"];
        EXPECT_EQ(list[0]["taskType"], type);
        return column(list, "current") + ", " + column(list, "status");
    };
    EXPECT_EQ(tasks(1), "1 2000 3, 1 2 1");
    EXPECT_EQ(tasks(2), "1 2500 3, 1 1 1");
    EXPECT_EQ(tasks(3), "1 1 2500 3, 1 1 1 1");
    EXPECT_TRUE(dot("100001", RedMgr::ID_100305));
    const int64_t before = gold(), coins = has(64);
    EXPECT_EQ(refusal(head, TASK_RECEIVE_REWARDS, {{"taskId", 102}}), "");
    EXPECT_EQ(refusal(head, TASK_RECEIVE_REWARDS, {{"taskId", 102}}), "奖励已领取");
    const Goods day = Economy::goods("family.task.day");
    EXPECT_EQ(gold(), before + day.gold);
    EXPECT_EQ(has(64), coins + day.props[0].num);
    EXPECT_FALSE(dot("100001", RedMgr::ID_100305));
    now += 24 * kHour;
    EXPECT_EQ(tasks(1), "0 0 0, 1 1 1");
    EXPECT_EQ(tasks(2), "1 2500 3, 1 1 1");
}

TEST_F(Families, AFinishedEventTaskCountsForItsPlayerAndTheFamily) {
    const std::string id = found(false);
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});
    const Json phases = ask(head, FAMILY_ACTIVITY_BASE_INFO)["activityInfo"];
    now = phases["nextTime"].integer() + phases["startTime"].integer() - phases["showTime"].integer() + kHour;
    server.account("100001").ensure("user").set("dress_lv", 500);
    const auto info = [this] { return ask(head, FAMILY_ACTIVITY_INFO); };
    int64_t score = 0;
    for (int finished = 0; finished < 2; ++finished) {
        Json task;
        const Json all = info()["tasks"];
        for (const Json& one : all)
            if (one["refreshCdTime"].integer() <= now && one["scoreRatio"].integer() > task["scoreRatio"].integer())
                task = one;
        EXPECT_EQ(refusal(head, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}}), "");
        EXPECT_EQ(info()["recTask"]["uniqueId"], task["uniqueId"]);
        EXPECT_EQ(refusal(head, FAMILY_TASK_ACCEPTED, {{"uniqueId", task["uniqueId"]}}), "已有进行中的任务");
        for (int match = 0; match < 3 && info().has("recTask"); ++match) play("100001", 7000 + match, 15);
        EXPECT_FALSE(info().has("recTask"));
        score += task["score"].integer() * task["scoreRatio"].integer() / 10000;
    }
    const Json now = info();
    EXPECT_EQ(now["myJf"].integer(), score);
    EXPECT_EQ(now["familyJf"].integer(), score);
    EXPECT_EQ(now["acceptTimes"], 2);
    EXPECT_NE(now["gears"][0]["totem"], now["gears"][1]["totem"]);
    const Json rows = ask(head, FAMILY_ACTIVITY_PERSONAL_RANK)["list"];
    const auto own = std::ranges::find_if(rows, [](const Json& row) { return row["baseInfo"]["roleId"] == "100001"; });
    ASSERT_NE(own, rows.end());
    EXPECT_EQ((*own)["score"].integer(), score);
    EXPECT_EQ((*own)["finishedCnt"], 2);
    EXPECT_EQ((*own)["rank"], now["personalJfRank"]);
    const Json families = ask(head, FAMILY_ACTIVITY_PUBLIC_RANK, {{"season", 1}})["list"];
    EXPECT_EQ(families[int(now["familyJfRank"].integer()) - 1]["family"]["familyIndex"], id);

    writableFamily(server, id).ensure("event").set("score", 1300);
    EXPECT_EQ(info()["familyJf"], 1300);
    const auto steps = [this] {
        const Json list = ask(head, FAMILY_MILESTONE)["milestones"];
        return column(list, "familyStatus") + ", " + column(list, "personalStatus");
    };
    server.account("100001").ensure("familyEvent").set("score", 119);
    EXPECT_EQ(steps(), "1 1 0 0 0, 1 0 0 0 0");
    const int64_t before = gold(), coins = has(64);
    EXPECT_EQ(refusal(head, FAMILY_MILESTONE_RECV, {{"level", 2}, {"type", 1}}), "");
    EXPECT_EQ(steps(), "1 2 0 0 0, 1 0 0 0 0");
    EXPECT_EQ(refusal(head, FAMILY_MILESTONE_RECV, {{"level", -1}}), "");
    EXPECT_EQ(steps(), "2 2 0 0 0, 2 0 0 0 0");
    EXPECT_EQ(refusal(head, FAMILY_MILESTONE_RECV, {{"level", -1}}), "无可领取的奖励");
    EXPECT_EQ(gold(), before + 300 + 500 + 200);
    EXPECT_EQ(has(64), coins + 20 + 30);

    const Json places = ask(head, FAMILY_RANK_REWARD_CONF, {{"type", 1}})["list"];
    EXPECT_EQ(column(places, "to") + ", " + column(places, "from"), "1 2 3 4 11 51, 1 2 3 10 50 100");
    const Json seasons = ask(head, FAMILY_RANK_REWARDS)["families"];
    EXPECT_EQ(column(seasons, "rankMax") + ", " + column(seasons, "rankMin"), "1 2 3 4 11 21, 1 2 3 10 20 45");
    EXPECT_EQ(column(seasons[1]["rewards"], "itemNum"), "100 800 5 5");

    // After a week at the top the family climbs, and the totem after the next is its guest; after an idle one it stays.
    writableFamily(server, id).ensure("event").set("score", 5000);
    const auto totems = [&] {
        std::string owned;
        const Json list = ask(head, FAMILY_TOTEM_LIST);
        for (const Json& group : list["totemGroups"]) owned += column(group["totems"], "status") + ", ";
        return owned + info()["familyInfo"]["rank"].text();
    };
    EXPECT_EQ(totems(), "1, 0 0, 0 0, 0 0, 0 0, 1");
    this->now += 7 * 24 * kHour;
    EXPECT_EQ(totems(), "1, 1 0, 0 1, 0 0, 0 0, 2");
    const Json adds = link("100001", "endlessSkinShiyong")["data"]["familyAdd"];  // all three count
    EXPECT_EQ(column(adds, "id") + ", " + column(adds, "val"), "1 3 6, 5 250 2");
    const Json best = ask(head, FAMILY_ACTIVITY_PUBLIC_RANK, {{"season", 2}})["list"][0];
    EXPECT_EQ(best["family"]["familyIndex"].text() + " " + best["val"].text(), id + " 5000");
    this->now += 7 * 24 * kHour;
    EXPECT_EQ(totems(), "1, 1 0, 0 0, 0 0, 0 0, 2");
}

TEST_F(Families, TheShopSellsAsMuchAsItSaysAndTakesWhatItShows) {
    constexpr int kCoin = 64;
    Json& account = server.account("100001");
    reward(account, now, {.props = {{kCoin, 100'000}}});
    const int64_t coins = propCount(account, kCoin);
    const Json shop = ask(head, ITEM_SHOP_LIST, {{"shopType", 1}});
    const Json goods = *std::ranges::min_element(shop["commodities"], {}, [](const Json& one) {  // the most reduced
        return one["discount"].integer();
    });
    const Json order{{"shopType", 1}, {"index", goods["index"]}, {"uniqueId", goods["uniqueId"]}};
    const int item = int(goods["items"][0]["itemId"].integer());
    const int64_t before = has(item);
    int64_t had = 0;
    for (int i = 0; i <= goods["total"].integer(); ++i) had += ask(head, ITEM_SHOP_BUY, order).exists();
    EXPECT_EQ(has(item), before + had * goods["items"][0]["itemNum"].integer());
    EXPECT_EQ(had, goods["total"].integer());
    EXPECT_EQ(propCount(server.account("100001"), kCoin), coins - had * goods["discountCost"][0]["itemNum"].integer());
    EXPECT_FALSE(ask(head, ITEM_SHOP_BUY, {{"shopType", 1}, {"index", 99}, {"uniqueId", "x"}}).exists());
}

TEST_F(Families, AnAdvertBeforeTheClaimOrAfterItCostsNoReward) {
    const std::string id = found(false);
    const auto grown = [&] { return server.sharedRecord("family " + id)["exp"].integer(); };
    server.account("100001").ensure("familyTasks") = Json::object();
    ask(head, TASK_LIST, {{"taskType", 1}});
    server.account("100001").ensure("familyTasks").ensure("day").set("matches", 3);
    auto task = [this] { return ask(head, TASK_LIST, {{"taskType", 1}})["tasks"][0]; };
    ASSERT_EQ(task()["status"], 2);
    const auto coins = [](const char* prize) { return Economy::goods(prize).props[0].num; };
    const int64_t both = coins("family.task.day") + coins("family.advert.day"),
                  work = Economy::amount("family.work.task"), before = has(64), family = grown();
    const Json won = ask(head, TASK_RECEIVE_REWARDS, {{"taskId", 101}, {"recvType", 1}})["tasks"];
    EXPECT_EQ(has(64), before + both);
    EXPECT_EQ(grown(), family + work);
    EXPECT_EQ(won["advertisementRewards"].size(), 3u);
    EXPECT_EQ(task()["status"], 3);
    EXPECT_FALSE(ask(head, TASK_RECEIVE_REWARDS, {{"taskId", 101}, {"recvType", 0}}).exists());

    server.account("100001")
        .ensure("familyTasks")
        .ensure("day")
        .set("length", 2000);  // of another task, the advert after it
    for (const int kind : {0, 1}) {
        EXPECT_TRUE(ask(head, TASK_RECEIVE_REWARDS, {{"taskId", 102}, {"recvType", kind}}).exists());
        EXPECT_FALSE(ask(head, TASK_RECEIVE_REWARDS, {{"taskId", 102}, {"recvType", kind}}).exists());
    }
    EXPECT_EQ(has(64), before + 2 * both);
    EXPECT_EQ(grown(), family + 2 * work);  // each task once
    play("100001", 500, 1);
    EXPECT_EQ(grown(), family + 2 * work + Economy::amount("family.work.match"));
}

TEST_F(Families, TheBestOfASeasonArePaidOnceAndEarnMoreInTheNext) {
    const std::string id = found(false);
    auto seasonLetters = [&](const std::string& accid) {
        link(accid, "userInfo");
        return std::ranges::count_if(server.account(accid)["mails"], [](const Json& mail) {
            return mail.dump().find("家族赛季奖励") != std::string::npos;
        });
    };
    int match = 0;
    auto gold = [&] {
        link("100001", "fight_start");
        now += 60'000;
        const Json result = link("100001", "settleWJ", {{"len", 1000}, {"kill", ++match}});
        return result["data"]["cur_reward"]["nggold"].integer();
    };
    const int64_t before = gold();  // with it the family has done something
    EXPECT_EQ(server.account("100001")["family"]["season"]["work"], 20);
    server.account("100001").ensure("family").ensure("season").set("work", 300);
    server.shared("family " + id).ensure("season").set("work", 10'000'000);
    EXPECT_EQ(ask(head, FAMILY_MY_FAMILY_INFO)["familyInfo"]["rankId"], 1);
    EXPECT_EQ(seasonLetters("100001"), 0);

    server.shared("family " + id).ensure("members").set("100003", 4);
    server.account("100003")
        .set("familyId", id)
        .ensure("family")
        .set("season", server.account("100001")["family"]["season"]);
    const Json elsewhere = Json(server.account("100001")["family"]["season"]).set("family", "1");
    now = link("100001", "familySession")["data"]["endTime"].integer() * 1000 + kHour;
    ask(guest, FAMILY_JOIN, {{"familyIndex", id}});  // too late for the last season
    server.account("100002").ensure("family").set("season", elsewhere);
    EXPECT_EQ(seasonLetters("100001"), 1);
    EXPECT_EQ(seasonLetters("100001"), 1);
    EXPECT_EQ(seasonLetters("100002"), 0);
    ask(head, FAMILY_KICK_OUT, {{"targetAccid", "100003"}});  // who has not been here since
    EXPECT_EQ(seasonLetters("100003"), 1);
    const Json letter = link("100001", "mail_index")["data"]["list"][0];
    EXPECT_EQ(column(letter["prop"], "id") + ", " + column(letter["prop"], "num"), "64 45023 45011, 1000 6 6");
    EXPECT_EQ(ask(head, FAMILY_MY_FAMILY_INFO)["familyInfo"]["seasonBuff"]["expireTime"],
              link("100001", "familySession")["data"]["endTime"].integer() * 1000);
    EXPECT_GT(gold(), before);
    Json offer = link("100001", "endlessSkinShiyong");
    const Json* reach = offer.ensure("data").ensure("familyAdd").find("id", 6);
    EXPECT_TRUE(reach && (*reach)["val"] == 6) << "5 and a totem's 1, in percent: " << offer.dump();
}

TEST_F(Families, ADotLeadsToTheShopWhileItsGoodsAreNew) {
    enum { entry = 100301, shop = 100304 };
    found(false);
    for (int day = 0; day < 2; ++day, now += 24 * kHour) {
        ask(head, FAMILY_MY_FAMILY_INFO);
        EXPECT_TRUE(dot("100001", shop) && dot("100001", entry));
        ask(head, ITEM_SHOP_LIST, {{"shopType", 1}});
        EXPECT_FALSE(dot("100001", shop));
    }
}

TEST(FamilyRecordsTest, ABadgeIsReadHoweverItIsWritten) {
    const FM::StyleIds badge{11, 22, 33};
    EXPECT_EQ(FM::getFamilyStyleById(Json::parse(R"({"0":"11","1":"22","2":"33"})")), badge);
    EXPECT_EQ(
        FM::getFamilyStyleById(Json::parse(R"([{"type":2,"val":33},{"type":"1","val":"22"},{"type":0,"val":11}])")),
        badge);
    EXPECT_EQ(FM::getFamilyStyleById(Json::parse(R"([{"type":7,"val":33},{"type":-1,"val":1}])")), FM::StyleIds{});
    EXPECT_EQ(FM::getFamilyStyleById(Json()), FM::StyleIds{});
}

TEST(FamilyRecordsTest, TheNextMilestoneIsTheFirstThatIsNotReached) {
    const Json milestones =
        Json::parse(R"([{"level":1,"familyScore":100},{"level":2,"familyScore":200,"personalStatus":1},
                                            {"level":3,"familyScore":300}])");
    const std::pair<int, int> cases[] = {{0, 100}, {99, 100}, {100, 200}, {250, 300}, {300, 0}};
    for (const auto& [score, next] : cases) {
        FamilyZdyMilestoneInfoVO info;
        info.decode({{"milestones", milestones}, {"familyScore", score}});
        EXPECT_EQ(info.nextNeedScore, next) << score;
        EXPECT_TRUE(info.hasReward);
    }
}

class FamilyHouse : public LoggedIn {};

TEST_F(FamilyHouse, AnEmptiedSearchShowsAllFamiliesAgain) {
    playAll({"open ApplyFamilyPanel", "wait 2", "tap 110,240", "wait 1"});
    const size_t all = FM::FamilyModel.getCheckFamilyDic().size();
    playAll({"type input 糖果小窝", "key return", "wait 1"});
    EXPECT_EQ(FM::FamilyModel.getCheckFamilyDic().size(), 1u);
    dynamic_cast<TextField&>(*driver.node("input")).setText("");
    playAll({"tap input", "key return", "wait 1"});
    EXPECT_EQ(FM::FamilyModel.getCheckFamilyDic().size(), all);
    EXPECT_FALSE(driver.node("btn_search")->enabled());
}

TEST_F(FamilyHouse, ARefusedPageCanBePulledAgain) {
    const auto pages = [this](const std::string& list, int message, const std::function<size_t()>& known) {
        SCOPED_TRACE(list);
        const std::string pull = "drag " + list + " 0 400 0.1";
        const size_t first = known();
        for (const std::string& line : {"fail #" + std::to_string(message), std::string("clear")}) {
            EXPECT_EQ(known(), first);
            play(line);
            for (int i = 0; i < 8; ++i) play(pull), driver.wait(1);
        }
        EXPECT_GT(known(), first);
    };
    playAll({"open ApplyFamilyPanel", "wait 2", "tap 110,240", "wait 1"});
    pages("ApplyFamilyPanel/list", FAMILY_LIST, [] { return FM::FamilyModel.getCheckFamilyDic().size(); });
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    playAll({"wait 2", "open FamilyInvitePanel", "wait 1"});
    pages("FamilyInvitePanel/Panel_list", RAW_BIZ_REQ, [] { return FM::FamilyModel.friendList.size(); });
}

TEST_F(FamilyHouse, ARefusedEventIsAskedForAgain) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    play("fail #" + std::to_string(FAMILY_ACTIVITY_INFO));
    FamilyService::c2sFamilyActivityInfo();
    playAll({"wait 4", "clear", "tap btn_family_zdy", "expect text TipPanel 服务器繁忙*", "wait 3",
             "tap btn_family_zdy", "wait for FamilyZdyMainPanel"});
}

TEST_F(FamilyHouse, ClosesForThoseWhomTheirFamilySendsAway) {
    change([](Json& account) {
        account.ensure("wallet").set("diamonds", 1000);
        account.ensure("family").set("joined", true);
    });
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    ASSERT_TRUE(PD::ownFamily());
    FM::tryOpenFamily();
    driver.wait(1);
    ASSERT_TRUE(driver.shown("FamilyMainPanel"));
    tell(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_KICK_OUT)}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FamilyMainPanel"));
    EXPECT_FALSE(PD::ownFamily());
    EXPECT_EQ(FM::FamilyModel.getMyFamilyVo(), nullptr);
}

TEST_F(FamilyHouse, ShowsTheEmblemOfItsHeadToWhomTheHeadLetsIn) {
    std::vector<std::unique_ptr<Visitor>> guests;
    house.runOnServer([&](LocalServer& server) {
        for (const char* accid : {"first", "second", "third"}) {
            guests.push_back(std::make_unique<Visitor>(server, Channel::game));
            guests.back()->logIn(accid);
        }
    });
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    const std::string id = PD::getOwnFamilyId();
    auto knocks = [&](int guest) {
        const Json answer = Families::ask(*guests[size_t(guest)], FAMILY_JOIN, {{"familyIndex", id}});
        return answer["status"] == int(FM::JoinReplyStatus::IN_REVIEW);
    };
    auto isIn = [&](const char* accid) {
        bool is = false;
        house.runOnServer([&](LocalServer& server) { is = server.readAccount(accid)["familyId"].text() == id; });
        return is;
    };
    house.runOnServer([&](LocalServer& server) {
        server.shared("family " + id).set("exp", 500).ensure("season").set("lastPlace", 1);
    });
    change([](Json& account) { addScore(account, "activity", 3500, Clock::millis()); });
    FM::tryOpenFamily();
    playAll({"expect text FamilyMainPanel *buff加成中 *后失效*", "wait 1"});
    for (const char* half : {"expBar", "taskExpProgress"})
        EXPECT_NEAR(dynamic_cast<Bar&>(*driver.node(half)).percent(), 50, 0.1) << half;
    // As long as a finger lies on a box, it tells what is in it.
    EXPECT_TRUE(driver.touch("taskRBtn5", TouchPhase::began));
    EXPECT_EQ(play("expect text FamilyRewardShow 7000活跃 x900 x30 活跃达到7000*"), "");
    driver.touch("taskRBtn5", TouchPhase::ended);
    EXPECT_FALSE(driver.shown("FamilyRewardShow"));
    playAll({"tap changeBtn", "tap Panel_changeIcon", "tap tabViewNode/cell_2", "tap pageIcon2",
             "tap tabViewNode/cell_3", "tap pageIcon3", "tap tabViewNode/cell_4", "tap ChangeFamilyIcon/btn_ok",
             "expect text TipPanel 家族图标修改成功", "tap ChangeFamilySetting/btn_close", "wait 1"});
    EXPECT_EQ(looks(driver.node("FamilyMainPanel/familyIcon")),
              "family_color_5.png family_frame_4.png family_icon_3.png ");
    playAll({"open ChangeFamilyIcon", "wait 0.5"});
    EXPECT_EQ(looks(driver.node("ChangeFamilyIcon/familyIcon")),
              "family_color_5.png family_frame_4.png family_icon_3.png ");
    EXPECT_TRUE(driver.shown("ChangeFamilyIcon/cell_2/chosen"));
    playAll({"tap ChangeFamilyIcon/btn_cancel", "wait 0.5"});
    const auto ticked = [this] {
        std::string all;
        for (const char* box : {"limit", "unLimit", "authority1", "authority2", "clanLeader", "member", "elder"})
            if (dynamic_cast<CheckBox&>(*driver.node(box)).ticked()) all += std::string(box) + " ";
        return all;
    };
    playAll({"tap settingBtn", "tap btn_rights"});
    EXPECT_EQ(ticked(), "unLimit ");
    playAll({"tap limit", "expect no FamilyTipsPanel"});
    EXPECT_EQ(ticked(), "limit authority1 authority2 ");
    playAll({"tap unLimit"});
    EXPECT_EQ(ticked(), "unLimit ");
    playAll({"expect text FamilyTipsPanel 当前*", "tap authority1"});
    EXPECT_EQ(ticked(), "unLimit ");  // of whom there is nobody to decide
    playAll({"tap Arrow_right", "tap Arrow_right", "tap Arrow_right", "tap Arrow_left", "tap limit", "tap limit",
             "tap authority2", "tap rightsTab2", "tap member"});
    EXPECT_EQ(ticked(), "limit authority1 member ");
    playAll({"tap FamilyAuthoritySetting/btn_ok", "expect text TipPanel 设置成功", "wait 1", "tap btn_rights"});
    EXPECT_EQ(ticked(), "limit authority1 member ");
    playAll({"expect text Text_dress_lv 10", "tap FamilyAuthoritySetting/btn_cancel", "wait 0.5",
             "tap FamilyPosSettting/btn_close"});

    EXPECT_TRUE(knocks(0) && knocks(1));
    playAll({"tap joinBtn", "tap ignoreBtn", "wait 1", "expect text FamilyApplyForList *忽略 同意 刷新*",
             "tap btn_ignore", "wait 1"});
    EXPECT_TRUE(knocks(2));
    playAll({"tap btn_refresh", "tap btn_agree", "wait 1"});
    EXPECT_FALSE(isIn("first") || isIn("second"));
    EXPECT_TRUE(isIn("third"));
    EXPECT_TRUE(knocks(0));
    playAll({"tap btn_refresh", "tap btn_agree", "wait 1", "tap FamilyApplyForList/btn_close"});
    // There is one seat of each.
    playAll({"tap settingBtn", "tap FamilyPosSettting/cell_0/rightBtn", "wait 3",
             "tap FamilyPosSettting/cell_1/rightBtn", "expect text TipPanel 长老已满员", "wait 3",
             "tap FamilyPosSettting/cell_1/leftBtn", "expect text TipPanel 职位修改成功",
             "expect text FamilyPosSettting *还可任命副族长0位，长老0位* 副族长 *降为长老 降为成员*", "wait 3"});
    playAll({"tap FamilyPosSettting/cell_0/leftBtn", "expect text TipPanel 副族长已满员", "wait 3",
             "tap FamilyPosSettting/cell_1/rightBtn", "expect text TipPanel *",
             "expect text FamilyPosSettting *还可任命副族长1位，长老0位*", "tap FamilyPosSettting/btn_close"});

    const auto read = FamilyInfoVO::decode(Families::ask(*guests[2], FAMILY_MY_FAMILY_INFO)["familyInfo"]);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->styles, (FM::StyleIds{3, 13, 23}));
    using Pos = FM::Position;
    EXPECT_TRUE(read->getFamilyJoinPermission(Pos::DEPUTY));
    EXPECT_FALSE(read->getFamilyJoinPermission(Pos::ELDER));
    EXPECT_TRUE(read->getFamilyDismissPermissionByTarget(Pos::DEPUTY, Pos::MEMBER));

    playAll({"tap abdicateBtn", "tap ChangeFamilyPos/quitBtn", "tap Button_confirm", "expect text TipPanel 家族已转让",
             "expect no ChangeFamilyPos", "wait 1", "tap FamilyMainPanel/quitBtn", "tap Button_confirm",
             "expect text TipPanel 已离开家族", "expect no FamilyMainPanel"});
    EXPECT_FALSE(PD::ownFamily());
}

TEST_F(FamilyHouse, ARightThatIsGivenOrTakenCountsAtOnce) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    for (const bool may : {false, true}) {
        house.runOnServer([&](LocalServer& server) {
            server.shared("family " + PD::getOwnFamilyId()).ensure("approves").set("3", may);
        });
        using Event = FM::FamilyEvent;
        tell(GAME_FAMILY_EVENT_PUSH,
             {{"event", int(may ? Event::FAMILY_JOIN_PERMISSION_GRANT : Event::FAMILY_JOIN_PERMISSION_REMOVE)}});
        driver.wait(0.5);
        EXPECT_EQ(play("expect text TipPanel 权限发生变更"), "");
        EXPECT_EQ(FM::FamilyModel.getMyFamilyVo()->family.getFamilyJoinPermission(FM::Position::ELDER), may);
    }
}

TEST_F(FamilyHouse, AnElderDecidesOnlyWhereThatIsAllowedAndAsked) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    const struct {
        bool asks, may;
        const char* seen;
    } cases[] = {{false, true, "expect text TipPanel 无需审批"},
                 {true, false, "expect text TipPanel 无权限审批"},
                 {true, true, "wait for FamilyApplyForList"}};
    for (const auto& [asks, may, seen] : cases) {
        house.runOnServer([&, asks = asks, may = may](LocalServer& server) {
            Json& family = server.shared("family " + PD::getOwnFamilyId());
            family.set("isAgree", asks).ensure("approves").set("3", may);
            family.ensure("members").set(PD::user.accid, int(FM::Position::ELDER));
        });
        playAll({"open FamilyMainPanel", "wait 3", "tap joinBtn", seen, "expect no changeBtn"});
        if (asks && may) continue;
        playAll({"expect no FamilyApplyForList", "tap FamilyMainPanel/btn_close", "wait 3"});
    }
    house.runOnServer([](LocalServer& server) {
        server.shared("family " + PD::getOwnFamilyId()).ensure("approves").set("3", false);
    });
    tell(GAME_FAMILY_EVENT_PUSH, {{"event", int(FM::FamilyEvent::FAMILY_JOIN_PERMISSION_REMOVE)}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FamilyApplyForList"));
}

TEST_F(FamilyHouse, AMilestoneOfTheFamilyIsOpenAlsoToWhoLacksPoints) {
    tell(FAMILY_MILESTONE,
         {{"milestones",
           Json::list({{{"level", 1}, {"familyScore", 500}, {"familyStatus", 1}, {"personalStatus", 0}}})}});
    Panels::open("FamilyZdyMilestone");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("ImageLock1"));
    EXPECT_TRUE(driver.shown("ImageLock2"));
}

TEST_F(FamilyHouse, IsPaidForOnceAlsoWhenTheBagIsLoadedMeanwhile) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    play("delay #" + std::to_string(FAMILY_CREATE) + " 3");
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    BD::rquestBackPackData();
    driver.wait(6);
    EXPECT_TRUE(PD::ownFamily());
    EXPECT_EQ(play("expect sums"), "");
}

TEST_F(FamilyHouse, WelcomesAlsoWhenTheLineBreaksWhileTheWelcomeWaits) {
    playAll({"open ApplyFamilyPanel", "wait 1", "type input 慢吞吞", "key return", "wait 1"});
    const std::string open = FM::FamilyModel.getCheckFamilyDic().at(0).familyIndex;
    playAll({"tap ApplyFamilyPanel/btn_close", "open MailPanel", "wait 1"});
    FamilyService::c2sJoinFamily(open);
    driver.wait(1);
    ASSERT_TRUE(PD::ownFamily());
    drop(Channel::game);
    driver.wait(5);
    EXPECT_FALSE(driver.shown("ApplyFamilySuccess"));
    tap("MailPanel/btn_close");
    driver.wait(3);
    EXPECT_TRUE(driver.shown("ApplyFamilySuccess"));
}

TEST_F(FamilyHouse, IsForgottenByThoseWhoWereAwayWhenItEnded) {
    change([](Json& account) { account.ensure("family").set("joined", true); });
    PD::setOwnFamilyId("1");  // the server knows better
    FM::init();
    driver.wait(1);
    EXPECT_FALSE(PD::ownFamily());
}

TEST_F(FamilyHouse, ATaskThatIsDoneFloatsAwayWithItsPoints) {
    const auto hangs = [this](const char* id, int score, const char* by) {
        tell(FAMILY_ACTIVITY_INFO, {{"tasks", Json::list({{{"uniqueId", id},
                                                           {"score", score},
                                                           {"taskIcon", "familyevent_apple"},
                                                           {"acceptor", {{"accid", by}}}}})}});
        return driver.text("FamilyZdyMainPanel");
    };
    Panels::open("FamilyZdyMainPanel", {}, MainScene::root());
    driver.wait(0.5);
    hangs("t1", 160, "friend");
    EXPECT_THAT(hangs("t2", 70, ""), testing::AllOf(testing::HasSubstr("+160"), testing::HasSubstr("+70")));
    driver.wait(3);
    EXPECT_THAT(driver.text("FamilyZdyMainPanel"), testing::Not(testing::HasSubstr("+160")));
}

TEST_F(FamilyHouse, WhoComesToTheEventTooEarlyReadsWhy) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    playAll({"open FamilyMainPanel", "wait 1"});
    const int64_t now = PD::getServerTime_Sec() * 1000, hour = 3600'000;
    const struct {
        bool may;
        int64_t starts;
        const char* seen;
    } cases[] = {{false, now - hour, "expect text TipPanel 下周再来"},
                 {true, now + hour, "expect text TipPanel 活动倒计时:*"},
                 {true, now - hour, "wait for FamilyZdyMainPanel"}};
    for (const auto& [may, starts, seen] : cases) {
        tell(FAMILY_ACTIVITY_BASE_INFO, {{"hasQualification", may},
                                         {"denyMessage", "下周再来"},
                                         {"activityInfo",
                                          {{"showTime", now - 2 * hour},
                                           {"startTime", starts},
                                           {"endTime", now + 2 * hour},
                                           {"closeTime", now + 3 * hour}}}});
        driver.wait(3);
        EXPECT_FALSE(driver.shown("FamilyZdyMainPanel"));
        EXPECT_EQ(driver.text("Text_title"), starts > now ? "开启倒计时：" : "活动时间：");
        playAll({"tap zdyBtn", seen});
    }
}

TEST_F(FamilyHouse, APhaseOfTheEventIsAskedForWhenItBegins) {
    FamilyZdyActivityInfoVO event;
    event.startTime = PD::getServerTime_Sec() + 5;
    event.endTime = event.startTime + 5;
    planZdyRequest(event);
    planZdyRequest(event);  // takes the place of the first
    sent();
    driver.wait(3);
    const std::string request = "game " + std::to_string(FAMILY_ACTIVITY_BASE_INFO);
    EXPECT_EQ(sent()[request], 0);
    driver.wait(4.5);
    EXPECT_EQ(sent()[request], 1);

    event.startTime = PD::getServerTime_Sec() + 20;
    event.endTime = event.startTime + 3600;
    planZdyRequest(event);
    driver.background(30);
    driver.wait(0.5);
    EXPECT_EQ(sent()[request], 1);  // its time has passed meanwhile
}
}  // namespace
