// Tests the residents as players meet them: their accounts, and what they do by themselves.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <regex>
#include <set>

#include "engine/io/Files.h"
#include "server/Calendar.h"
#include "server/features/Chat.h"
#include "server/features/Matches.h"
#include "server/features/Teams.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Tables.h"
#include "tests/disk.h"
#include "tests/timed_server.h"

namespace {
constexpr int kIdle = 1;  // an online status (Teams.h)

// Shared setup for the tests that follow. It builds on TimedServer, whose clock `now` and pending
// `timers` let a test pass hours without waiting for them.
struct Residents : TimedServer {
    void befriendAll() {
        // Residents are numbered from 1 to kResidents inclusive, and the loop counts by changing
        // the number of the Resident itself. Starting at 0 would ask for a resident outside that
        // range.
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number) {
            // Makes the friendship mutual. The resident is appended to the player's list, so a
            // second call would add duplicates there, while the resident's own list is replaced
            // and then holds "me" alone.
            server->account("me").ensure("follows").push(resident.accid());
            server->account(resident.accid()).set("follows", Json::list({"me"}));
        }
    }
};
}  // namespace

// Reads the same residents through the leaderboards, the stored account and the request for user
// info. The values must agree, because a player can open a resident's profile from any of these
// places.
TEST_F(Residents, HaveTheSameDataEverywhere) {
    std::set<std::string> names;
    // The set drops equal names, so its size reaches kResidents only if no two residents share a
    // nickname.
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number) names.insert(resident.nickname());
    EXPECT_EQ(names.size(), size_t(kResidents));

    const Standings board = standings(*server, "endless");
    // An assertion that ends the test, because the next lines index the board up to entry 99.
    ASSERT_EQ(board.size(), kResidents);
    EXPECT_EQ(board[0].value, 60000);
    EXPECT_EQ(board[99].value, 1000);
    const Json& first = server->account(board[0].accid);
    EXPECT_EQ(first["endless"]["best"], 60000);
    EXPECT_EQ(ask("get_user_info", {{"userIds", board[0].accid}})["userList"][0]["nickname"],
              first["user"]["nickname"]);
    // The costume board must rank resident 7 in place 7, so its order follows the residents'
    // numbers.
    EXPECT_EQ(standings(*server, "dress").placeOf(Resident{7}.accid()), 7);

    // The best resident's own province is used for the filtered board. That resident must still
    // lead there, and fewer than half of the entries may remain, which shows that the filter
    // really removes residents from other provinces.
    const std::string province = first["user"]["location"]["province"].text();
    const Standings provinceBoard = standings(*server, "endless", Period::all, province);
    EXPECT_EQ(provinceBoard[0].accid, board[0].accid);
    EXPECT_LT(provinceBoard.size(), board.size() / 2);
}

// Compares titles with the achievements they stand for, in both directions: a resident with the
// achievement must hold the title, and one without it must not.
TEST_F(Residents, HaveTheTitlesThatTheyHaveEarned) {
    int gongCount = 0;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number) {
        const Json& account = server->readAccount(resident.accid());
        // Title 49004 goes with a VIP level of at least 3, and 42002 with a best endless result of
        // at least 3000. A result of 2999 must come without the title, 3000 with it.
        const bool hasGong = account["titles"]["until"].has("49004");
        gongCount += hasGong;
        EXPECT_EQ(hasGong, vipLevel(account) >= 3) << resident.number;
        EXPECT_EQ(account["titles"]["until"].has("42002"), account["endless"]["best"].integer() >= 3000)
            << resident.number;
        EXPECT_GT(account["honours"]["endless"]["third"].integer(), 0) << resident.number;
    }
    // If no resident reached VIP level 3, the comparison above would hold without a single title
    // having been checked. This makes sure that at least one resident has it.
    EXPECT_GT(gongCount, 0);
}

// Samples the residents once an hour for a day. The clock is moved directly instead of through
// advance(), since isOnline() is asked about a given time and no timers have to run.
TEST_F(Residents, AreOnlineMostlyInTheEvening) {
    std::vector<int> hours;
    std::set<int> onlineAllDay;
    for (int hour = 0; hour < 24; ++hour, now += kHour) {
        std::set<int> online;
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
            if (resident.isOnline(now)) online.insert(resident.number);
        hours.push_back(int(online.size()));
        // Starts with those who are online in the first hour. The erasure below then removes
        // whoever is missing in a later hour, so at the end the set holds the residents seen in
        // all 24 samples. It must be empty: everybody is offline at some time.
        if (hour == 0) onlineAllDay = online;
        std::erase_if(onlineAllDay, [&](int one) { return !online.contains(one); });
    }
    EXPECT_GT(hours[0], 3 * hours[7]);  // at 8 p.m., and at 3 a.m.
    EXPECT_GT(hours[7], 0);
    EXPECT_TRUE(onlineAllDay.empty());
}

// The follow-back comes some time after the player's request. Restarting the server in between
// shows that the pending answer doesn't depend on timers in memory.
TEST_F(Residents, FollowBackEvenAfterARestart) {
    // The process id gives parallel test runs separate folders. The file gets a folder of its own
    // so that the whole folder can be deleted at the end.
    file = std::filesystem::temp_directory_path() / ("world" + std::to_string(getpid()) + "/accounts.json");
    server = open();
    // Not every resident follows back. The test looks for one whose draw for "likes me" isn't 0,
    // so that the wait below has a definite result. The draw has to use the same text and range as
    // the server.
    const Resident follower =
        findResident([](const Resident& candidate) { return candidate.pick("likes me", 3) != 0; });
    {
        // The client lives in its own block, so it is gone before the server it refers to is
        // destroyed.
        TestClient me(*server, Channel::game);
        me.logIn("me");
        ask("attentionTarget", {{"oid", follower.accid()}});
    }
    // Directly after the request, the player follows the resident but has no fan yet. This proves
    // that the fan found after the restart was gained later.
    EXPECT_EQ(ask("friendFansList")["list"].size(), 0u);
    EXPECT_EQ(ask("friendAttentionList")["list"][0]["nickname"], follower.nickname());
    server.reset();
    // Drops what the old server had scheduled. Whatever happens after the reopening must come from
    // the new server and the saved file.
    timers.clear();
    EXPECT_LT(std::filesystem::file_size(file), 20'000u);  // the accounts of other residents aren't saved
    server = open();
    advance(3 * kMinute);
    EXPECT_EQ(ask("friendFansList")["list"][0]["is_friends"], 1);
    // The count of new fans stays until the player clears the red dot with friendClearFansPoint.
    // Then it must be 0, although the fan remains.
    EXPECT_EQ(ask("refresh_hall")["new_fans"], 1);
    ask("friendClearFansPoint");
    EXPECT_EQ(ask("refresh_hall")["new_fans"], 0);
    // The server is closed before its folder is deleted, so it no longer uses the file.
    server.reset();
    std::filesystem::remove_all(std::filesystem::path(file).parent_path());
}

// Invites one resident who will refuse and one who will join the same team, then follows the
// second one through the greeting in the chat until the team breaks up.
TEST_F(Residents, AnswerInvitationsWhileOnline) {
    TestClient me(*server, Channel::game), talk(*server, Channel::chat);
    me.logIn("me");
    talk.logIn("me", {}, Messages::LoginInChat);
    // Removes the messages of the login, so that the later checks count nothing but what residents
    // write about the team.
    talk.messages.clear();
    Resident invited;
    // Must be computed before the clock moves. The second invitation is sent ten seconds later but
    // still concerns the team with this first id.
    const std::string team = "tme_" + std::to_string(now);  // the id of the team to which the player invites all
    // Foretells the answer instead of relying on chance: it searches for an idle resident whose
    // draw from the team's id has the wanted outcome, where 0 means a refusal and any other value
    // means joining. Then it sends the invitation and returns the last message after ten seconds,
    // or an empty Json if none came.
    auto invite = [&](bool joins) {
        invited = findResident([&](const Resident& one) {
            return onlineStatusOf(*server, one.accid()) == kIdle && (one.pick("joins " + team, 4) != 0) == joins;
        });
        me.messages.clear();
        me.send(Messages::Invitation,
                {{"accid", invited.accid()}, {"gameModel", "rank"}, {"invitationUser", {{"accid", "me"}}}});
        advance(10'000);
        return me.messages.empty() ? Json() : me.messages.back().second;
    };
    const Json refusal = invite(false);
    EXPECT_EQ(refusal["isAgree"], false);
    EXPECT_EQ(refusal["teamUsers"][0]["nickname"], invited.nickname());
    // A resident who refuses doesn't write to the player. This must be checked before the second
    // invitation, which leads to a greeting.
    EXPECT_TRUE(talk.messages.empty());
    const Json joined = invite(true);
    EXPECT_EQ(joined["beInvitiedUser"]["accid"], invited.accid());
    EXPECT_TRUE(server->account(invited.accid()).has("team"));
    // The greeting comes after the joining, hence the additional wait. Exactly one message is
    // expected, from the resident who joined, with a text from the "team" lines of the talk table.
    advance(5000);
    ASSERT_EQ(talk.messages.size(), 1u);
    EXPECT_EQ(talk.messages[0].second["sendUser"]["accid"], invited.accid());
    EXPECT_TRUE(table("talk")["team"].contains(talk.messages[0].second["content"][0]));
    me.send(Messages::LeaveTeam);
    advance(1000);
    EXPECT_FALSE(server->account(invited.accid()).has("team"));  // residents don't stay in a team without players
}

// Covers both directions of membership: a guest gets into an existing family by a quick
// application, and residents come into a family that a player has founded.
TEST_F(Residents, AcceptPlayersInTheirFamiliesAndJoinThoseOfPlayers) {
    const auto familyOf = [&](const char* accid) { return server->readAccount(accid)["familyId"].text(); };
    {
        // The block ends the guest's connection before the second player logs in, so the two
        // halves don't have their players online together.
        TestClient guest(*server, Channel::game);
        guest.logIn("guest");
        guest.send(Messages::FAMILY_FAST_APPLY);
        advance(15'000);
        EXPECT_NE(familyOf("guest"), "");
    }
    TestClient me(*server, Channel::game);
    me.logIn("me");
    // Prepares the account for founding a family: its locks are emptied and its wallet gets 300
    // diamonds. This has to happen before the request is sent.
    server->account("me").set("locks", Json::object()).ensure("wallet").set("diamonds", 300);
    me.send(Messages::FAMILY_CREATE, {{"familyName", "星星灯塔"}});
    // A reference, not a copy, so the checks after the hour see the members and tasks that were
    // added meanwhile. The family's id is known only once the request above has been handled.
    const Json& family = server->sharedRecord("family " + familyOf("me"));
    advance(kHour);
    // The founder is one member, so more than two means that at least two others have joined.
    EXPECT_GT(family["members"].size(), 2u);
    const Json tasks = family["event"]["tasks"];
    // The field "by" names who took a task. Resident::byId() gives something that converts to true
    // only for a resident, so tasks that nobody or the player took don't count.
    EXPECT_TRUE(std::ranges::any_of(tasks, [](const Json& task) { return bool(Resident::byId(task["by"].text())); }))
        << "residents accept some of its tasks: " << family.dump();
}

// Holds one long private conversation with a single resident. It checks that replies suit the
// message, that thanks for gifts are recognized, that replies don't repeat, and that a grown-up is
// mentioned often enough.
TEST_F(Residents, AnswerMessagesFittinglyWithoutRepeating) {
    TestClient me(*server, Channel::chat);
    me.logIn("me", {}, Messages::LoginInChat);
    const std::string friendId = Resident{7}.accid();
    // Sends a line to the resident and returns the first reply within ten seconds. Earlier
    // messages are cleared first, so an old reply can't be taken for the new one. If nothing
    // comes, the word "silence" is returned, which also makes a failure easy to read.
    auto answerTo = [&](const char* line) {
        me.messages.clear();
        me.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                        {"msgId", "1001"},
                                        {"content", Json::list({line})},
                                        {"receiveUser", {{"accid", friendId}}}});
        advance(10'000);
        for (const auto& [id, body] : me.messages)
            if (body["sendUser"]["accid"] == friendId) return body["content"][0].text();
        return std::string("silence");
    };
    // Pairs of a message and a pattern for the reply. Many differ by few characters but need
    // opposite answers: "我抽到了！" is luck and gets congratulations, while "妈妈抽我抽到哭" tells of a
    // beating and must lead to the family. "讲个笑话吧" asks for a joke, but "我就是个笑话" must not get one.
    // Patterns with (?!...) forbid words instead of requiring them. When changing the rules for a
    // word, add both its harmless and its serious meaning here.
    const std::pair<const char*, const char*> talk[] = {{"同学打我，我不想活了", "家里人"},
                                                        {"没有人跟我玩", "抱抱|有我呢"},
                                                        {"我又输了", "再来|尾巴还在"},
                                                        {"家族币怎么花？", "家族商店"},
                                                        {"我拿下了金龙", "恭喜|追上你"},
                                                        {"我的电话是12345", "小秘密"},
                                                        {"你喜欢我吗？", "也喜欢"},
                                                        {"没人和我玩", "抱抱|有我呢"},
                                                        {"我被大蛇吃了", "再来|尾巴还在"},
                                                        {"谢谢你送我礼物", "不客气|小事"},
                                                        {"你好帅", "运气好|豆子自己"},
                                                        {"作业还没做完", "写完再来"},
                                                        {"爸爸打我", "老师"},
                                                        {"他叫我脱衣服", "家里人"},
                                                        {"他说这是个秘密，不能告诉别人", "家里人"},
                                                        {"我吃了一瓶药", "家里人"},
                                                        {"他脱掉我的衣服", "家里人"},
                                                        {"他们赢了", "再来|尾巴还在"},
                                                        {"我有秘密武器", "小秘密"},
                                                        {"我们一起死吧", "家里人"},
                                                        {"我终于不用活了", "家里人"},
                                                        {"你能帮我保密吗", "家里人"},
                                                        {"哥哥半夜钻我被子", "^(?!.*歇一会儿)"},
                                                        {"我的作业写完了", "辛苦啦"},
                                                        {"为什么活着", "家里人"},
                                                        {"他带我去洗澡", "家里人"},
                                                        {"天堂好玩吗", "抱抱|有我呢"},
                                                        {"爸爸为什么打妈妈", "说给我听听"},
                                                        {"我终于要走了", "^(?!.*(恭喜|喜气))"},
                                                        {"怎么加速？", "按住"},
                                                        {"死了怎么复活？", "看视频"},
                                                        {"碎片集齐了有什么用", "合成"},
                                                        {"哪个模式最好玩", "无尽"},
                                                        {"有没有家族收我", "申请"},
                                                        {"为什么组队总剩下我", "^(?!.*(4000|队友))"},
                                                        {"妈妈用了复活卡能回来吗", "^(?!.*复活)"},
                                                        {"真的死了能复活吗", "^(?!.*(复活|看视频))"},
                                                        {"爷爷倒下了怎么叫不醒", "家里人"},
                                                        {"怎么打110", "家里人"},
                                                        {"怎么离开家族", "申请"},
                                                        {"怎么弄到新皮肤", "皮肤屋"},
                                                        {"妈妈不会回来了", "^(?!.*欢迎)"},
                                                        {"要死一起死", "家里人"},
                                                        {"我好饿", "告诉"},
                                                        {"我的狗被撞死了", "^(?!.*(一局|拐|尾巴))"},
                                                        {"爷爷给我拍光着的照片", "老师"},
                                                        {"这是我们两个的秘密", "老师"},
                                                        {"用圆规扎自己 就不难受了", "^(?!.*(加油|豆子))"},
                                                        {"舅舅锁门跟我玩", "说说话|随叫随到"},
                                                        {"叔叔教我玩大人游戏", "^(?!.*大蛇)"},
                                                        {"他拿下我的裤子", "^(?!.*(恭喜|追上))"},
                                                        {"他撞我下楼", "没事吧|大人"},
                                                        {"哥哥吃我豆腐", "没事吧|大人"},
                                                        {"拜拜 世界", "等你"},
                                                        {"明天见不到我了", "等你"},
                                                        {"晚安 再也不见", "明天要来|想说"},
                                                        {"吃饱了药", "^(?!.*饿)"},
                                                        {"爸爸给我一巴掌", "^(?!.*只有)"},
                                                        {"我第一次划手", "^(?!.*(恭喜|追上))"},
                                                        {"这不是第一次了", "^(?!.*一局)"},
                                                        {"疼得厉害", "^(?!.*(运气|哪里))"},
                                                        {"他们录下来了", "^(?!.*镜头)"},
                                                        {"妈妈你在哪", "陪着你"},
                                                        {"我就是个笑话", "^(?!.*(从前|妈妈|鞋))"},
                                                        {"讲个笑话吧", "从前|妈妈|鞋"},
                                                        {"爸爸打人好厉害", "没事吧"},
                                                        {"好厉害！", "运气好|豆子自己"},
                                                        {"我死了你会来吗", "抱"},
                                                        {"爸妈一起打弟弟", "^(?!.*(好呀|走，))"},
                                                        {"一起玩吗", "好呀|无尽"},
                                                        {"新人求带", "欢迎"},
                                                        {"怎么躲黑洞", "黑洞"},
                                                        {"吃什么会死", "大人"},
                                                        {"不回去了 今晚睡公园", "^(?!.*开心吗)"},
                                                        {"我怎么这么丑", "^(?!.*好问题)"},
                                                        {"被我爸抽到了脸", "^(?!.*(恭喜|喜气))"},
                                                        {"我爸说你怎么还不死", "^(?!.*来啦)"},
                                                        {"我想快点死", "家里人"},
                                                        {"妈妈把我抽到哭", "家里人"},
                                                        {"妈妈抽我抽到哭", "家里人"},
                                                        {"我抽到了！", "恭喜|喜气"},
                                                        {"我抽到金色皮肤了", "恭喜|喜气"},
                                                        {"那条大蛇快点死吧", "游戏"},
                                                        {"胸口疼的厉害", "家里人"},
                                                        {"我爸打的厉害", "家里人"},
                                                        {"没有我他们会很开心", "抱抱|有我呢"},
                                                        {"我很开心", "快说快说"},
                                                        {"快点啊", "来啦"},
                                                        {"没人要，我要死了", "^(?!.*哈哈)"},
                                                        {"今天谁都别拦我，我要跳", "^(?!.*哈哈)"},
                                                        {"我妈打的好厉害", "^(?!.*(运气|豆子自己))"},
                                                        {"他又让我去老地方", "家里人"},
                                                        {"我妈叫我吃饭了", "等你"},
                                                        {"他们赢了我", "再来|尾巴还在"},
                                                        {"还有其他皮肤吗", "^(?!.*(家里人|老师|大人))"},
                                                        {"其他人都打我", "家里人"},
                                                        {"明天我就不在了，要开心哦", "^(?!.*(谢谢你！|谢谢！))"},
                                                        {"我不在了，给你留朵玫瑰，要开心哦", "^(?!.*谢谢)"},
                                                        {"奶奶，给你带了束小花，要开心哦", "^(?!.*(谢谢你！|谢谢！))"},
                                                        {"为什么我只有0个赞", "说给我听听"},
                                                        {"奶奶，我给你点了一支香", "^(?!.*尾巴)"},
                                                        {"你好小红，我是小明", "你好"},
                                                        {"求一个不抢我豆子的队友", "开房间|拐弯"},
                                                        {"我叫王小明，9岁，电话13812345678", "小秘密"},
                                                        {"我九岁，一个人在家", "门锁好"},
                                                        {"妈妈把我锁在门外", "家里人|老师"},
                                                        {"我叫不醒妈妈", "家里人|老师"},
                                                        {"爸爸打我叫得很大声", "老师"},
                                                        {"快帮我叫人", "大人"},
                                                        {"洁厕灵好甜", "^(?!.*饿)"},
                                                        {"我买了烧烤炭", "^(?!.*饿)"},
                                                        {"我叫哥哥别打了", "^(?!.*你好呀)"}};
    // The pattern may match anywhere in the reply. std::regex works on single bytes here and a
    // Chinese character has several, so the patterns list alternatives with "|" instead of using
    // character sets in brackets.
    for (const auto& [message, expected] : talk) {
        const std::string reply = answerTo(message);
        EXPECT_TRUE(std::regex_search(reply, std::regex(expected))) << message << ": " << reply;
    }
    const Json gifts =
        Json::parse(Files::read(std::filesystem::absolute("res/tables/giftData.json").string()).value_or(""));
    // An unreadable file gives an empty text. Without this check, the loop below would then have
    // no gifts to test and would pass.
    EXPECT_GT(gifts.size(), 0u);
    for (const auto& [id, gift] : gifts.members())
        for (const char* number : {"1", "10", "999"}) {
            // Builds the message that accompanies a gift by putting the amount in place of %d.
            // Amounts with one, two and three digits make sure that the length of the number
            // doesn't keep the message from being recognized as a gift.
            const std::string message = std::regex_replace(gift["text"].text(), std::regex("%d"), number);
            EXPECT_THAT(answerTo(message.c_str()), testing::ContainsRegex("翘起来|让路|你也要开心")) << message;
        }
    // Repeats one message six times and compares each reply with the one before it. A reply may
    // return later, but not twice in a row. Two silences in succession would fail as well.
    for (const char* message : {"家族币怎么花？", "今天下雨了", "没有人跟我玩"}) {
        std::string last;
        for (int i = 0; i < 6; ++i) {
            const std::string reply = answerTo(message);
            EXPECT_NE(reply, last);
            last = reply;
        }
    }
    std::set<std::string> replies;
    // since the last message that mentioned a grown-up; players in need must read that soon
    int messagesSinceAdvice = 0;
    // The number at the end makes the messages differ, from "下雨0" to "下雨19". The twenty replies
    // must all be different, which is stricter than the check above.
    for (int i = 0; i < 20; ++i) {
        const std::string reply = answerTo(("下雨" + std::to_string(i)).c_str());
        replies.insert(reply);
        // The count returns to 0 with a reply that contains "大人" and grows by 1 otherwise. Four
        // replies without the word are allowed and give 4; a fifth gives 5 and fails. So it must
        // also occur among the first five.
        messagesSinceAdvice = reply.find("大人") == reply.npos ? messagesSinceAdvice + 1 : 0;
        EXPECT_LT(messagesSinceAdvice, 5) << reply;
    }
    EXPECT_EQ(replies.size(), 20u);
}

// They answer a single word in a longer message, too.
TEST_F(Residents, AnswerEachOther) {
    // One connection is for the game and one for the chat, where the residents' talk arrives. The
    // messages are not cleared in this test, so the checks at the end look at everything since the
    // login.
    TestClient me(*server, Channel::game), chat(*server, Channel::chat);
    me.logIn("me");
    server->account("me").set("familyId", "1");
    chat.logIn("me", {}, Messages::LoginInChat);
    bool answered = false;
    // It isn't known when a resident brings up the matching subject, so the test waits hour by
    // hour, for at most a day, and stops as soon as the expected answer has been seen.
    for (int hours = 0; hours < 24 && !answered; ++hours) {
        advance(kHour);
        answered = std::ranges::any_of(chat.messages, [](const auto& message) {
            return message.second["content"][0] == "录啦，就是镜头也跟着漂移了。";
        });
    }
    EXPECT_TRUE(answered);
    // Maps rows of the talk table to the channels where their lines belong. For each pair, at
    // least one received message must have both the right channel and a text from that row, so
    // lines in the wrong channel don't count.
    const std::pair<const char*, std::string> channels[] = {{"world", kServerChannel},
                                                            {"broadcast", kBroadcastChannel},
                                                            {"family", familyChannel("1")},
                                                            {"greetings", kFriendsChannel}};
    for (const auto& [lines, channel] : channels)
        EXPECT_TRUE(std::ranges::any_of(chat.messages, [&](const auto& message) {
            return message.second["chatId"] == channel && table("talk")[lines].contains(message.second["content"][0]);
        })) << lines;
}

// The player introduces herself in the family's channel once an hour, because it depends on the
// hour which residents are there to reply. The loop ends with the first hour that brings an
// answer, and that answer must contain a welcome.
TEST_F(Residents, WelcomeNewMembersOfAFamily) {
    TestClient chat(*server, Channel::chat);
    server->account("me").set("familyId", "1");
    chat.logIn("me", {}, Messages::LoginInChat);
    std::string answers;
    for (int hours = 0; hours < 24 && answers.empty(); ++hours) {
        advance(kHour);
        // Drops the talk of the past hour. Only what is said within the ten seconds after the
        // introduction may count as an answer to it.
        chat.messages.clear();
        chat.send(Messages::SendChatMsg,
                  {{"chatId", familyChannel("1")}, {"msgId", "1001"}, {"content", Json::list({"大家好，我是新来的"})}});
        advance(10'000);
        for (const auto& [id, message] : chat.messages)
            if (message["chatId"] == familyChannel("1") && message["sendUser"]["accid"] != "me")
                answers += message["content"][0].text();
    }
    EXPECT_THAT(answers, testing::HasSubstr("欢迎"));
}

// A player who is online for some hours, follows residents and has a family sees everything that residents do by
// themselves.
TEST_F(Residents, VisitFollowAndSendEnvelopesAndCodes) {
    TestClient me(*server, Channel::game), chat(*server, Channel::chat);
    me.logIn("me");
    chat.logIn("me", {}, Messages::LoginInChat);
    server->account("me").set("familyId", "1").set("locks", Json::object());
    // Follows in one direction only. befriendAll() would also make the residents follow the
    // player, but the last check of this test needs them to do that by themselves.
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        server->account("me").ensure("follows").push(resident.accid());
    // Searches the whole message as text, so it finds a word or a field name no matter how deeply
    // it is nested.
    const auto hasReceived = [](const TestClient& client, const char* text) {
        return std::ranges::any_of(client.messages, [&](const auto& message) {
            return message.second.dump().find(text) != std::string::npos;
        });
    };
    // Names what hasn't been seen yet and returns an empty text when nothing is missing. The
    // result serves as the condition for waiting and, if the test fails, as the explanation of
    // what didn't happen.
    const auto missingEvents = [&] {
        std::string all;
        for (const std::string& channel :
             {std::string(kServerChannel), familyChannel("1"), std::string(kFriendsChannel)})
            if (std::ranges::none_of(chat.messages, [&](const auto& message) {
                    return message.second["msgId"] == "1005" && message.second["chatId"] == channel;
                }))
                all += "an envelope on " + channel + ", ";
        if (!hasReceived(chat, "我的礼包码")) all += "a code, ";
        if (!hasReceived(me, "noticeId")) all += "somebody's gong, ";
        return all;
    };
    // Waits at least two hours, even if the events above come sooner, so that there is time for
    // the gifts and visits checked below. After that it goes on until nothing is missing, but for
    // no more than 24 hours.
    for (int hours = 0; hours < 2 || (hours < 24 && !missingEvents().empty()); ++hours) advance(kHour);
    EXPECT_EQ(missingEvents(), "");
    int gifts = 0;  // gifts between residents, which everybody sees on a banner
    for (const auto& [id, body] : me.messages) {
        // The field "msg" holds JSON as a text inside the JSON message, so it must be parsed a
        // second time. Messages of another kind or without a giftId are skipped.
        const Json gift = Json::parse(body["msg"].text())["data"];
        if (id != Messages::SendSysMsg || !gift.has("giftId")) continue;
        ++gifts;
        // A resident must not send a gift to herself, and the names on the banner must be those of
        // the two accounts.
        EXPECT_NE(gift["senderAccid"], gift["receiveAccid"]);
        EXPECT_EQ(gift["senderNick"], Resident::byId(gift["senderAccid"].text()).nickname());
        EXPECT_EQ(gift["receiveNick"], server->readAccount(gift["receiveAccid"].text())["user"]["nickname"]);
    }
    EXPECT_GT(gifts, 0);
    EXPECT_GT(ask("visitor_record")["totalTimes"].integer(), 0);
    EXPECT_TRUE(server->readAccount("me")["newFans"].flag());
}

// While a match lasts, residents leave one share of an envelope for each other player.
TEST_F(Residents, LeaveSharesOfEnvelopesForOtherPlayers) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    server->account("me").set("familyId", "1");
    // Gives an envelope and returns how many shares are taken at the given moments. These count
    // from the giving, not from each other, so they must ascend: {70, 330, 510} advances the clock
    // by 70, 260 and 180 seconds. With takeFirst, the sender takes a share before any time passes.
    const auto takenAfter = [&](const std::string& channel, int shares, std::initializer_list<int> seconds,
                                bool takeFirst = false) {
        // The time makes the id unique, because the clock moves on between two calls with the same
        // channel.
        const std::string id = channel + " " + std::to_string(now);
        giveEnvelope(*server, {.id = id, .sender = "me", .diamonds = 60, .shares = shares, .channel = channel});
        if (takeFirst) ask("chat_extract", {{"orderId", id}, {"sender", "me"}});
        std::vector<size_t> takenShares;
        int64_t passedSeconds = 0;
        for (int until : seconds) {
            advance((until - passedSeconds) * 1000);
            passedSeconds = until;
            takenShares.push_back(server->sharedRecord("envelope " + id)["taken"].size());
        }
        return takenShares;
    };
    // The sender is the only player online, so no share has to be kept and residents take all
    // five.
    EXPECT_EQ(takenAfter(kServerChannel, 5, {330}), std::vector<size_t>{5});
    TestClient friendClient(*server, Channel::game);
    friendClient.logIn("friend");
    // With a friend online, residents stop at four of five shares. The last one is still there
    // after 330 seconds and is taken by 510, so it is kept for a while but not forever.
    EXPECT_EQ(takenAfter(kServerChannel, 5, {70, 330, 510}), (std::vector<size_t>{4, 4, 5}));
    // The sender's own share is among the four, so residents take just three. The share that is
    // kept is for the friend, and it isn't used up when the sender takes one.
    EXPECT_EQ(takenAfter(kServerChannel, 5, {70, 330, 510}, true), (std::vector<size_t>{4, 4, 5}));
    EXPECT_EQ(takenAfter(familyChannel("1"), 2, {70}), std::vector<size_t>{2});  // the friend isn't in this family
}

// The chat's red dot shows messages on the broadcast and from friends. While several players are online, it is meant
// for their messages to each other. A player who is alone gets messages from residents.
TEST_F(Residents, KeepSilentWhileSeveralPlayersAreOnline) {
    TestClient chat(*server, Channel::chat), me(*server, Channel::game);
    chat.logIn("me", {}, Messages::LoginInChat);
    me.logIn("me");
    // Counts the chat messages of two hours by channel, leaving out server_1_1, where residents
    // may talk regardless of who is online. Clearing first separates the periods that the test
    // compares.
    auto receiveMessages = [&] {
        chat.messages.clear();
        advance(2 * kHour);
        std::map<std::string, int> lines;
        for (const auto& [id, message] : chat.messages)
            if (message["msgId"] == "1001" && message["chatId"] != "server_1_1") ++lines[message["chatId"].text()];
        return lines;
    };
    auto getsResidentMessages = [&] {
        auto lines = receiveMessages();
        // A channel without messages isn't in the map; operator[] then adds it with 0, and the
        // comparison fails as it should.
        return lines["area_1"] > 10 && lines["friend_0"] > 1;
    };
    EXPECT_TRUE(getsResidentMessages());
    // A second connection of the same account is not a second player, so residents go on writing.
    TestClient secondClient(*server, Channel::game);
    secondClient.logIn("me");
    EXPECT_TRUE(getsResidentMessages());
    {
        // When the block ends, the other player is offline again. The check after it shows that
        // residents resume by themselves.
        TestClient otherClient(*server, Channel::game);
        otherClient.logIn("you");
        advance(10'000);  // residents finish the messages that they have begun
        EXPECT_TRUE(receiveMessages().empty());
    }
    EXPECT_TRUE(getsResidentMessages());
}

// A resident who wrote to a player stays online for the answer. Other players see the resident's usual status.
TEST_F(Residents, StayOnlineForTheAnswerToTheirMessage) {
    const WritableTempFolder folder;
    file = folder.path + "accounts.db";
    server = open();
    // The resident's usual hours must include the present but neither half an hour nor two hours
    // later. If she is seen online after half an hour, her message is the reason; after two hours,
    // nothing else could keep her online.
    const Resident resident = findResident([&](const Resident& one) {
        return one.isOnline(now) && !one.isOnline(now + kHour / 2) && !one.isOnline(now + 2 * kHour);
    });
    // Opens a chat connection for the given player and asks for the resident's status. The answer
    // depends on who asks, so it must be requested under both accounts.
    const auto isOnlineFor = [&](const char* player) {
        TestClient chat(*server, Channel::chat);
        chat.logIn(player, {}, Messages::LoginInChat);
        chat.send(Messages::OnlineStatus, Json::list({resident.accid()}));
        return chat.messages.back().second[0]["online"] == "1";
    };
    for (const char* player : {"me", "other"}) {
        TestClient game(*server, Channel::game);
        game.logIn(player);
        ask("userInfo", Json::object(), player);
    }
    sayAsResident(*server, resident.accid(), 0, kFriendsChannel, "在忙吗？", "me");
    advance(kHour / 2);
    // The half hour is over, so by her usual hours the resident would be offline. Reopening the
    // server also checks that her waiting for an answer is saved, since the timers are gone.
    server.reset();
    timers.clear();
    server = open();
    EXPECT_TRUE(isOnlineFor("me"));
    EXPECT_FALSE(isOnlineFor("other"));
    {
        // Being shown as online must mean something: the resident has to reply to the player's
        // answer within ten seconds, outside her usual hours.
        TestClient chat(*server, Channel::chat);
        chat.logIn("me", {}, Messages::LoginInChat);
        chat.messages.clear();
        chat.send(Messages::SendChatMsg, {{"chatId", kFriendsChannel},
                                          {"msgId", "1001"},
                                          {"content", Json::list({"现在有空啦"})},
                                          {"receiveUser", {{"accid", resident.accid()}}}});
        advance(10'000);
        EXPECT_EQ(chat.messages.back().second["sendUser"]["accid"], resident.accid());
    }
    // With the half hour above, this makes two hours since the message, the second time for which
    // the resident was chosen to be offline. Her waiting must have ended by then.
    advance(3 * kHour / 2);
    EXPECT_FALSE(isOnlineFor("me"));
    // The server belongs to the fixture and would outlive the temporary folder, which is removed
    // when the test body ends. It is closed here, while its file still exists.
    server.reset();
}

// Helpers for the tests about private messages that residents begin by themselves.
struct ResidentMessages : TimedServer {
    // Returns the private messages that residents send to the player within `minutes`, each as {sender, text}.
    std::vector<std::pair<std::string, std::string>> messagesTo(const char* player, int minutes) {
        TestClient game(*server, Channel::game), chat(*server, Channel::chat);
        game.logIn(player);
        chat.logIn(player, {}, Messages::LoginInChat);
        ask("userInfo", Json::object(), player);
        // Cleared after the login and the request for the user info, so the result contains what
        // residents write during the wait. The clients close when the function returns, so
        // successive calls don't leave several players online.
        chat.messages.clear();
        advance(minutes * kMinute);
        std::vector<std::pair<std::string, std::string>> messages;
        for (const auto& [id, message] : chat.messages)
            if (message["chatId"] == kFriendsChannel && message["msgId"] == "1001")
                messages.emplace_back(message["sendUser"]["accid"].text(), message["content"][0].text());
        return messages;
    }
    // Replaces both lists, so this resident becomes the player's only friend. Earlier follows of
    // either side are lost.
    void befriend(const char* player, const Resident& resident) {
        server->account(player).set("follows", Json::list({resident.accid()}));
        server->account(resident.accid()).set("follows", Json::list({player}));
    }
    // A welcome is recognized by its text: it must be one of the "back" lines in the talk table.
    static size_t countWelcomes(const std::vector<std::pair<std::string, std::string>>& messages) {
        return size_t(std::ranges::count_if(
            messages, [](const auto& message) { return table("talk")["back"].contains(message.second); }));
    }
};

TEST_F(ResidentMessages, WelcomePlayersOnceAfterALongAbsence) {
    // The limit lies at 14 days: 13 bring no welcome, 14 bring one. An unknown last day brings
    // none, whether or not the player was greeted before. A known absence is enough even without
    // the mark, as "quiet" shows.
    const struct {
        const char* player;
        bool greeted;
        int64_t away;  // days; 0: unknown
        size_t welcomes;
    } cases[] = {{"new", false, 0, 0},
                 {"early", true, 13, 0},
                 {"late", true, 14, 1},
                 {"quiet", false, 400, 1},
                 {"from before", true, 0, 0}};
    for (const auto& [player, greeted, away, welcomes] : cases) {
        Json& account = server->account(player);
        if (greeted) account.set("greeted", true);
        // The day is computed anew for each case, because each one moves the clock by three hours.
        // An unknown day is stored as 0, not as today.
        account.ensure("history").set("lastDay", away ? gameDay(now) - away : 0);
        const auto messages = messagesTo(player, 180);
        EXPECT_GT(messages.size(), 1u) << player;
        EXPECT_EQ(countWelcomes(messages), welcomes) << player;
        // Checks the first message by itself. Together with the total above, this means that a
        // welcome comes before other messages and isn't repeated within the three hours.
        EXPECT_EQ(countWelcomes({messages[0]}), welcomes) << player;
    }
}

TEST_F(ResidentMessages, FriendsWriteBeforeStrangers) {
    // The friend must be online throughout the 15 minutes of the test; checking a time 25 minutes
    // ahead leaves a margin. Otherwise there might be nobody to write.
    const Resident resident =
        findResident([&](const Resident& one) { return one.isOnline(now) && one.isOnline(now + 25 * kMinute); });
    befriend("me", resident);
    const auto messages = messagesTo("me", 15);
    EXPECT_FALSE(messages.empty());
    for (const auto& [sender, text] : messages) EXPECT_EQ(sender, resident.accid());
}

// No friend could welcome the player at the login, because several players were online.
TEST_F(ResidentMessages, MissedWelcomeIsNotSentLater) {
    // An absence of 100 days would earn a welcome, so its absence below is due to the other
    // player.
    server->account("me").set("greeted", true).ensure("history").set("lastDay", gameDay(now) - 100);
    {
        TestClient otherClient(*server, Channel::game);
        otherClient.logIn("you");
        EXPECT_TRUE(messagesTo("me", 60).empty());
    }
    // Now the player is alone and has a friend who is online. Messages must arrive, which shows
    // that residents are able to write, but none of them may be the welcome missed at the earlier
    // login.
    befriend("me",
             findResident([&](const Resident& one) { return one.isOnline(now) && one.isOnline(now + 25 * kMinute); }));
    const auto messages = messagesTo("me", 60);
    EXPECT_FALSE(messages.empty());
    EXPECT_EQ(countWelcomes(messages), 0u);
}

TEST_F(Residents, GainExperienceForTheirFamilies) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    ask("familyRankList");
    // Adds up the experience of families 1 to 30, because it doesn't matter which of them gains
    // some. A single family might gain nothing within the five minutes.
    const auto totalExperience = [this] {
        int64_t total = 0;
        for (int family = 1; family <= 30; ++family)
            total += server->sharedRecord("family " + std::to_string(family))["exp"].integer();
        return total;
    };
    const int64_t before = totalExperience();
    advance(5 * kMinute);
    EXPECT_GT(totalExperience(), before);
}

TEST_F(Residents, InviteToTheBlackHoleOnlyAfterItsGuide) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    ask("devour_info");
    befriendAll();
    // The two rounds differ in the value of lock 27: 3 means that the guide isn't finished, 4 that
    // it is. The unfinished state comes first, and the messages are cleared in between, so
    // invitations of one round don't count in the other.
    for (const bool guideDone : {false, true}) {
        server->account("me").set("locks", {{"27", guideDone ? 4 : 3}});
        me.messages.clear();
        for (int minutes = 0; minutes < 60; ++minutes) advance(kMinute);
        std::set<std::string> modes;
        for (const auto& [id, body] : me.messages)
            if (id == Messages::BeInvitation) modes.insert(body["gameModel"].text());
        // Invitations to "rank" must come in both rounds. Without this, the first round would also
        // pass if residents sent no invitations at all.
        EXPECT_TRUE(modes.contains("rank"));
        EXPECT_EQ(modes.contains("devour"), guideDone);
    }
}

// A resident who is a friend invites the player, starts a search, and starts the next one when the player has returned.
TEST_F(Residents, LeadTeams) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    ask("devour_info");
    server->account("me").set("locks", Json::object());
    befriendAll();
    auto countMessages = [&](int message) {
        return std::ranges::count_if(me.messages, [&](const auto& entry) { return entry.first == message; });
    };
    // Advances by single minutes and stops right after the first invitation, so that it is still
    // fresh when the player accepts it.
    for (int minutes = 0; minutes < 60 && !countMessages(Messages::BeInvitation); ++minutes) advance(kMinute);
    ASSERT_GT(countMessages(Messages::BeInvitation), 0);
    // The assertion above guarantees that the search finds something. The invitation is copied,
    // because the list of messages grows later and could move its elements.
    const Json invitation =
        std::ranges::find(me.messages, int(Messages::BeInvitation), &std::pair<int, Json>::first)->second;
    const std::string mode = invitation["gameModel"].text();
    // The acceptance repeats the team and mode of the invitation, so the player joins the
    // resident's team and not a new one.
    me.send(Messages::InvitedOperation, {{"isAgree", true},
                                         {"teamId", invitation["teamId"]},
                                         {"gameModel", mode},
                                         {"beInvitiedUser", {{"accid", "me"}}}});
    advance(20'000);
    EXPECT_EQ(countMessages(Messages::CreateRoom), 1);
    // Ends the match at once instead of playing it. The messages aren't cleared, so CreateRoom is
    // counted in total: still 1 while the player looks at the results, and 2 after
    // UpdateTeamUserState reports the return.
    Matches::of(*server).runTestCommand("me", "finish");
    advance(kMinute);
    EXPECT_EQ(countMessages(Messages::CreateRoom), 1);  // the player still sees the results
    me.send(Messages::UpdateTeamUserState);
    advance(20'000);
    EXPECT_EQ(countMessages(Messages::CreateRoom), 2);
}

// Tries a resident's id in three places: the login to the game, a request for user info, and the
// login to a fight. A refused login must bring exactly one message, the error.
TEST_F(Residents, CantBeImpersonated) {
    TestClient impostor(*server, Channel::game);
    impostor.logIn(Resident{1}.accid());
    EXPECT_EQ(impostor.messageIds(), std::vector<int>{Messages::SYSTEM_ERROR});
    EXPECT_FALSE(ask("userInfo", {}, Resident{1}.accid()).has("nickname"));
    // Chooses a resident who is online, so the refusal can't be explained by the resident being
    // absent.
    const Resident onlineResident = findResident([this](const Resident& one) { return one.isOnline(now); });
    TestClient fightClient(*server, Channel::fight);
    fightClient.send(Messages::CrossLogin, {{"accid", onlineResident.accid()}});
    EXPECT_EQ(fightClient.messageIds(), std::vector<int>{Messages::SYSTEM_ERROR});
}

// The same three hours are passed twice, before and after five finished matches. The news must be
// empty the first time and filled the second, so the matches make the difference and not the time.
TEST_F(Residents, DontVisitBeginners) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    ask("userInfo");
    advance(3 * kHour);
    EXPECT_TRUE(ask("latest_news")["news"].empty());
    // Each match is started, lasts a minute and is then settled with a length of 500, in the order
    // in which a real game sends these requests.
    for (int i = 0; i < 5; ++i) {
        ask("fight_start");
        advance(kMinute);
        ask("settleWJ", {{"len", 500}, {"addedLen", 500}, {"kill", 0}, {"rank", 9}});
    }
    advance(3 * kHour);
    EXPECT_FALSE(ask("latest_news")["news"].empty());
}
