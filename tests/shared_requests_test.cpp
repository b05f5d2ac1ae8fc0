// Tests requests that several screens share, such as lists by page, catalogues, shops and profiles. Also tests effects
// and the texts of tables.
#include "engine/base/Log.h"
#include "engine/scene/Events.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/friends/Friends.h"
#include "src/features/friends/Mail.h"
#include "src/features/friends/Profile.h"
#include "src/features/payment/Withdraw.h"
#include "src/features/shop/Catalogues.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Shop.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/HallState.h"
#include "src/player/PopUps.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"

namespace {
// The tests decide beforehand how the local server answers a link, let simulated time pass with
// driver.wait, and then compare the game's data in PD with the requests in the app's log.
class SharedRequests : public LoggedIn {
protected:
    using Action = ServerScript::Action;
    // Several replies for one link are used in the order in which they were scripted. A reply with
    // .times = 1 is spent after one request, while one without it keeps answering until
    // clearScripts.
    void script(const std::string& link, ServerScript reply) {
        app.runOnServer([&](LocalServer& server) { server.script(link, std::move(reply)); });
    }
    // Builds a successful page. The offset is a token that the next request has to send back:
    // page({1, 2}, 7) gives two rows and makes the request for page 2 carry "offset":7. page({})
    // is the empty page that ends a list.
    static Json page(std::initializer_list<int> ids, int offset = 0) {
        Json list = Json::list();
        for (int id : ids) list.push({{"accid", std::to_string(id)}});
        return ok({{"list", list}, {"type", 2}, {"offset", offset}});
    }
    // Joins the ids in list order, each followed by a space, so that a single comparison finds
    // missing, repeated and misplaced rows.
    static std::string accids(const PagedList& list) {
        std::string text;
        for (const Json& entry : list.data) text += entry["accid"].text() + " ";
        return text;
    }
    // Reading app.sent() also empties the log. Lines of other links are therefore lost with the
    // call, and a second call sees only what was sent since. The space after the link keeps
    // "report" from matching the lines of "report_type".
    std::vector<std::string> sentRequests(const std::string& link) {
        std::vector<std::string> lines;
        for (const std::string& line : app.sent())
            if (line.starts_with("link " + link + " ")) lines.push_back(line);
        return lines;
    }
};

// Each answer reports its number of rows through onLoaded and appends them to the same list. The
// three pages have 2, 1 and 0 rows, which gives the text "2 1 0 " and the ids 1, 2 and 3.
TEST_F(SharedRequests, LoadsPagesUntilOneIsEmpty) {
    std::string loadedEntries;
    auto onLoaded = [&](int entries) { loadedEntries += std::to_string(entries) + " "; };
    script("friendFansList", {.action = Action::reply, .body = page({1, 2}, 7), .times = 1});
    script("friendFansList", {.action = Action::reply, .body = page({3}, 9), .times = 1});
    script("friendFansList", {.action = Action::reply, .body = page({}), .times = 1});
    AM::getFansList(1, onLoaded);
    AM::getFansList(2, onLoaded);  // ignored while page 1 is loading
    driver.wait(0.5);
    AM::getFansList(2, onLoaded);
    driver.wait(0.5);
    // The offset 7 comes from the answer to page 1, so this also shows that the token was kept
    // between the two calls.
    EXPECT_TRUE(app.takeSent(R"(friendFansList*"fans_type":2,"offset":7*"page":2*)"));
    AM::getFansList(3, onLoaded);
    driver.wait(0.5);
    // Page 3 was empty, so the list is complete and this call must not load anything. If it did,
    // onLoaded would add a fourth number to the text.
    AM::getFansList(4, onLoaded);
    driver.wait(0.5);
    EXPECT_EQ(loadedEntries, "2 1 0 ");
    EXPECT_EQ(accids(PD::friendFansListData), "1 2 3 ");
}

// The first request is answered after two seconds, the restarted one at once. The late answer
// belongs to a list that no longer exists, so its rows 1 and 2 must neither replace row 3 nor
// follow it.
TEST_F(SharedRequests, DropsALatePageOfARestartedList) {
    script("teamFriendsList", {.action = Action::delay, .body = page({1, 2}), .seconds = 2, .times = 1});
    script("teamFriendsList", {.action = Action::reply, .body = page({3}), .times = 1});
    AM::getTeamFriendsList();
    // The third argument restarts the list although its first page is still on the way.
    AM::getTeamFriendsList(1, {}, true);
    // Three seconds outlast the delay of two, so the late answer has really arrived before the
    // list is checked.
    driver.wait(3);
    EXPECT_EQ(accids(PD::teamFriendsListData), "3 ");
}

// After a failed reload there is no valid page to continue from. The rows on display belong to the
// earlier load, and adding a second page to them would mix two states of the list.
TEST_F(SharedRequests, ReloadsAFailedFirstPage) {
    script("friendFansList", {.action = Action::reply, .body = page({1, 2}, 7), .times = 1});
    script("friendFansList", {.action = Action::reply, .body = refused(5, "忙"), .times = 1});
    script("friendFansList", {.action = Action::reply, .body = page({3}), .times = 1});
    AM::getFansList();
    driver.wait(0.5);
    AM::getFansList();
    driver.wait(0.5);
    EXPECT_EQ(accids(PD::friendFansListData), "1 2 ");  // the old rows stay until new ones arrive
    // Empties the log, so that the pattern below can't match one of the two earlier requests for
    // page 1.
    app.sent();
    // The caller asks for page 2, but the request goes out for page 1 with offset 0, and its row
    // replaces the old rows 1 and 2.
    AM::getFansList(2);
    driver.wait(0.5);
    EXPECT_TRUE(app.takeSent(R"(friendFansList*"offset":0*"page":1*)"));
    EXPECT_EQ(accids(PD::friendFansListData), "3 ");
}

// Three callers want the same catalogue while the server refuses it. They share one chain of
// retries, and each callback waits until the catalogue has arrived.
TEST_F(SharedRequests, RetriesACatalogueOneRequestAtATime) {
    // This refusal has no .times, so it meets each retry until the scripts are cleared.
    script("giftList", {.action = Action::reply, .body = refused(5, "忙")});
    int callbacks = 0;
    for (int i = 0; i < 3; ++i) AM::getGiftList([&] { ++callbacks; });
    driver.wait(1);
    // Drops the requests of the first second. The next eight seconds then hold 8 / 2 = 4 retries,
    // wherever in the interval the count begins.
    app.sent();
    driver.wait(8);
    EXPECT_EQ(sentRequests("giftList").size(), 4u);  // one every two seconds, not three at a time
    app.runOnServer([](LocalServer& server) { server.clearScripts(); });
    script("giftList",
           {.action = Action::reply,
            .body =
                ok({{"list", Json::list({{{"id", 1}, {"costType", 1}}, {{"id", 2}, {"costType", 3}}, {{"id", 3}}})}})});
    // Longer than the two seconds between retries, so at least one request meets the new answer.
    driver.wait(3);
    EXPECT_EQ(callbacks, 3);
    // The gift with costType 3 is left out, so the gift with id 3 moves up to index 1. A gift
    // without a costType is kept.
    ASSERT_EQ(PD::giftData.size(), 2u);
    EXPECT_EQ(PD::giftData[1]["id"].integer(), 3);
    // A success has to end the chain of retries. Five seconds would hold at least two more
    // requests if it went on.
    app.sent();
    driver.wait(5);
    EXPECT_TRUE(sentRequests("giftList").empty());
}

// The overlay belongs to the first request, which the player is waiting for. Retries run in the
// background and must not block the screen again and again.
TEST_F(SharedRequests, ShowsNoOverlayWhenItRetriesACatalogue) {
    // The refusal comes after 3 seconds and the retry 2 seconds later. The first check, at 1
    // second, falls into the first request, and the second one, at 5.5 seconds, into the retry.
    script("giftList", {.action = Action::delay, .body = refused(5, "忙"), .seconds = 3});
    AM::getGiftList([] {});
    driver.wait(1);
    EXPECT_TRUE(hasLoadingOverlay());
    driver.wait(4.5);  // a retry is pending
    EXPECT_FALSE(hasLoadingOverlay());
}

// Nothing is scripted here, so the server's own rules answer, and the lists show what it has
// stored.
TEST_F(SharedRequests, FollowsAndUnfollowsPlayers) {
    // The other player needs an account on the server before anyone can follow them, and the
    // nickname proves later that the list carries that player's profile.
    app.runOnServer([](LocalServer& server) { server.account("100777").ensure("user").set("nickname", "小邻居"); });
    int successes = 0;
    AM::reqAttentionTarget("100777", [&] { ++successes; });
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "关注成功");
    // The two requests fill different lists in PD, and the followed player has to appear in both.
    AM::getAttentionList();
    AM::getAttentionAllList();
    driver.wait(0.5);
    ASSERT_EQ(PD::friendAttenListData.data.size(), 1u);
    EXPECT_EQ(PD::friendAttenListData.data[0]["nickname"].text(), "小邻居");
    EXPECT_EQ(PD::friendsAttentionList[0]["accid"].text(), "100777");
    // There is no account with this id, so the request fails and its callback stays silent. Of the
    // three calls, just the first and the last count, which makes two successes.
    AM::reqAttentionTarget("nobody", [&] { ++successes; });
    AM::reqCancelAttentionTarget("100777", [&] { ++successes; });
    driver.wait(0.5);
    AM::getAttentionList();
    driver.wait(0.5);
    EXPECT_TRUE(PD::friendAttenListData.data.empty());
    EXPECT_EQ(successes, 2);
}

// Requests are collected into groups of at most ten ids. Profiles that an answer leaves out are
// asked for again a limited number of times, since otherwise a deleted player would cause requests
// forever.
TEST_F(SharedRequests, RequestsTenProfilesAtATimeAndGivesUpMissingOnes) {
    // Whatever ids are requested, the answer holds player 7 alone, so the other eleven stay
    // missing.
    script("get_user_info",
           {.action = Action::reply,
            .body = ok(
                {{"userList", Json::list({Json{{"accid", "7"}, {"nickname", "小七"}, {"appellationId", 42101}}})}})});
    std::vector<std::string> partners;
    for (int i = 1; i <= 12; ++i) partners.push_back(std::to_string(i));
    AM::getUserInfos(partners);
    // The same players are already waiting for their profiles, so the repeated call must not add
    // to the three requests counted below.
    AM::getUserInfos(partners);
    driver.wait(5);
    // 10 profiles, then the other 2 with 8 of the 9 missing ones, then the last one
    EXPECT_EQ(sentRequests("get_user_info").size(), 3u);
    // The history serves the stored profile without another request. The server's appellationId
    // has become the id of the chat title.
    const ChatPlayer player = ChatHistory::getPlayerInfo("7");
    EXPECT_EQ(player.nickname, "小七");
    EXPECT_EQ(player.chatTitleData.id, 42101);
    // Player 7 is known and the other eleven have been given up, so nothing is left to ask for.
    // The count above has already emptied the log.
    AM::getUserInfos(partners);
    driver.wait(1);
    EXPECT_TRUE(sentRequests("get_user_info").empty());
}

// The shop tests read the log for both lists. The offer then goes through its two states: present
// after a success, and gone after a refusal.
TEST_F(SharedRequests, LoadsShopsAndTheSpecialOffer) {
    app.sent();
    AM::getShopList();
    // With passShop the request carries showId 5, and the answer goes into a list of its own
    // instead of the ordinary shop's.
    AM::getShopList({}, AM::passShop);
    driver.wait(0.5);
    // The log is emptied by reading it, so both checks search this one copy.
    const auto lines = app.sent();
    EXPECT_TRUE(
        std::any_of(lines.begin(), lines.end(), [](auto& line) { return line.starts_with("link colorful_list"); }));
    EXPECT_TRUE(std::ranges::any_of(
        lines, [](auto& line) { return App::matchesPattern("link shopList*\"showId\":5*", line); }));
    EXPECT_TRUE(PD::TXZshopListData.exists());

    HallPanel::current()->pops.canDoPopLogic = false;  // otherwise the offer opens by itself
    Json shown;
    // Keeps the value of the latest event. After the refusal it must have turned false, which
    // proves that a second event was sent; without one the value would still be true.
    Events::listen(MainScene::root(), TM::UPDATE_SPECIAL_GIFT_BAG_ENTRANCE,
                   [&](const Event& event) { shown = event.value; });
    script("special_gift_bag", {.action = Action::reply, .body = ok({{"endTime", 5}}), .times = 1});
    AM::getSpecialGiftBag();
    driver.wait(0.5);
    EXPECT_TRUE(shown.flag() && PD::checkAutoPopPanel("special_gift_bag"));
    // For this link a refusal means that there is no offer. It clears the stored offer and its
    // automatic window, and it shows no tip, because the player did nothing to cause it.
    script("special_gift_bag", {.action = Action::reply, .body = refused(5, "无"), .times = 1});
    AM::getSpecialGiftBag();
    driver.wait(0.5);
    EXPECT_FALSE(shown.flag() || PD::specialGiftBagData.exists() || PD::checkAutoPopPanel("special_gift_bag"));
    EXPECT_FALSE(driver.shown("TipPanel"));
}

TEST_F(SharedRequests, ProfileChangesSendOnlyChangedFields) {
    // Starts with a value different from 9, so that the 9 below can only come from the callback.
    // Unlike the callback of the mail list, this one also runs after a refusal.
    int code = 1;
    script("modifyUserInfo", {.action = Action::reply, .body = refused(9, "重名")});
    AM::modifyUserInfo({.province = "上海", .city = "上海"},
                       [&](const Reply& reply) { code = int(reply["code"].integer()); });
    driver.wait(0.5);
    EXPECT_EQ(code, 9);
    const auto lines = sentRequests("modifyUserInfo");
    ASSERT_EQ(lines.size(), 1u);
    // A place is sent as a whole, so the country goes along as an empty text although the caller
    // didn't set it. The nickname isn't part of this change and must be absent.
    EXPECT_TRUE(App::matchesPattern(R"(*"newCountry":""*)", lines[0]) && !App::matchesPattern("*nickname*", lines[0]))
        << lines[0];

    // The refusal above has no limit. Without this line it would also answer the changes below,
    // which need the server's own prices.
    app.runOnServer([](LocalServer& server) { server.clearScripts(); });
    std::string costs;
    // Two different names, one after the other. The wait inside the loop lets the first change
    // finish, so that the server charges for the second.
    for (const char* name : {"小蛇王", "大蛇王"}) {
        AM::modifyUserInfo({.nickName = name},
                           [&](const Reply& reply) { costs += reply.data()["costDiamonds"].text() + " "; });
        driver.wait(0.5);
    }
    AM::modifyUserInfo({.province = "浙江", .city = "杭州"}, {});
    driver.wait(0.5);
    // The callback was empty this time, so the server's account is the place that shows the
    // result.
    EXPECT_EQ(account()["user"]["location"], (Json{{"province", "浙江"}, {"city", "杭州"}}));
    // This callback receives the data itself, not the whole reply. The data has no costDiamonds,
    // so text("-") returns its fallback, and the collected text ends with a dash.
    AM::modifyAgeSex({.age = 30}, [&](const Json& data) { costs += data["costDiamonds"].text("-"); });
    driver.wait(0.5);
    // The first change of the name is free, and so is each change of the age.
    EXPECT_EQ(costs, "0 " + std::to_string(Economy::amount("profile.name")) + " -");
    // The caller set just the age, so the sex must not be sent. If no request was made at all,
    // at(0) throws and the test fails as well.
    EXPECT_FALSE(App::matchesPattern(R"(*"sex":*)", sentRequests("modifyAgeSex").at(0)));

    AM::Review review{};
    // The code -2022 reaches the callback as a state of its own, waiting, and not as an ordinary
    // failure.
    script("resource_review", {.action = Action::reply, .body = refused(-2022, "审核中")});
    AM::reqReviewResource({.filePath = "a.png"}, [&](AM::Review result) { review = result; });
    driver.wait(0.5);
    EXPECT_EQ(review, AM::Review::waiting);
}

// The end of a season is announced by an event, and there are two ways to it: the move to the next
// season, and a request that the server refuses because the season is over.
TEST_F(SharedRequests, ANewPassSeasonReplacesTheOldOne) {
    int ended = 0;
    Events::listen(MainScene::root(), TM::UPDATE_TXZ_TIMEEND, [&](const Event&) { ++ended; });
    script("txz_get_info", {.action = Action::reply, .body = ok({{"switch", true}, {"stage", 9}, {"isBuy", 1}})});
    AM::nextPassPort();
    driver.wait(0.5);
    EXPECT_EQ(ended, 1);
    // The answer's "switch" becomes onoff. Its isBuy arrives as the number 1 and is read as true.
    EXPECT_TRUE(PD::passCheckConfig.onoff && PD::passCheckConfig.isBuy && PD::passCheckConfig.stage == 9);
    // The code -4001 makes the game announce the end a second time. The callback must not run,
    // since no rewards were loaded.
    script("txz_levelreward_list", {.action = Action::reply, .body = refused(-4001, "赛季已结束")});
    AM::getLevelrewardList([] { ADD_FAILURE(); });
    driver.wait(0.5);
    EXPECT_EQ(ended, 2);
}

TEST_F(SharedRequests, WithdrawalsCreditRewardsAndLogNoPersonalData) {
    script("withdraw", {.action = Action::reply, .body = ok({{"gold", 30}})});
    // The reply calls the reward "gold", but the game credits it to the coins.
    const double coinsBefore = PD::user.coin;
    std::string log;
    // The sink writes into a local string. It is taken away again below, because a later log line
    // would otherwise go to a string that no longer exists.
    Log::setSink([&](std::string_view line) { log += line; });
    // This switch is global, so it is on just for the one request and off again before other tests
    // run.
    SET::SHOW_LOG = true;
    AM::reqWithdraw({{"actId", 1}, {"name", "王小蛇"}, {"account", "13800000000"}});
    driver.wait(0.5);
    SET::SHOW_LOG = false;
    Log::setSink({});
    EXPECT_EQ(PD::user.coin, coinsBefore + 30);
    // Proves that the request was logged at all. With an empty log the check for personal data
    // below would pass without testing anything.
    EXPECT_TRUE(App::matchesPattern("*<withdraw> send data:*", log));
    EXPECT_FALSE(App::matchesPattern("*王小蛇*", log) || App::matchesPattern("*13800000000*", log)) << log;
}

TEST_F(SharedRequests, CallsTheCallbackOnlyAfterASuccess) {
    int loaded = 0;
    // The refusal is used up by the first round, which expects 0. In the second round the server
    // itself answers, and the counter goes to 1.
    script("mail_index", {.action = Action::reply, .body = refused(5, "信使迷路了"), .times = 1});
    for (const int expected : {0, 1}) {
        AM::reqMailList([&] { ++loaded; });
        driver.wait(0.5);
        EXPECT_EQ(loaded, expected);
        // In the second round this is still the tip of the first refusal, because a successful
        // load doesn't put another text in its place.
        EXPECT_EQ(driver.text("TipPanel"), "信使迷路了");
    }
}

// Each row refuses one link and plays the taps that lead to it. All messages differ, so the tip of
// one row can't satisfy the check of another.
TEST_F(SharedRequests, EachWindowShowsWhyTheServerRefuses) {
    const struct {
        const char *link, *message;
        std::vector<const char*> commands;  // commands up to the refused tap
    } windows[] = {
        {"gift_bag_preview",
         "这个礼包码用过了",
         {"open ExchangeCodeInput", "type TextField_1 SNAKE", "tap Button_confirm"}},
        {"checkMailBoxSkinTheme", "宝箱卡住了", {R"(open SkinSelectedChestPanel {"chestId": 44101})"}},
        {"vvip_red_package", "今天的红包发完了", {"open SendRedEnvelope", "tap sendBtn"}},
        {"modifyUserInfo",
         "这个名字有人用了",
         {"open ModifyNickNamePanel", "type TextField_1 小蛇王", "tap ModifyNickNamePanel/Button_confirm"}},
        {"spot_guard", "今天守护过了", {R"(open UserInfoPanel {"accid": "2000007"})", "tap heartBtn"}},
        {"sendGift",
         "现在不能送礼物",
         {R"(open UserInfoPanel {"accid": "2000007"})", "tap giveGiftBtn", "tap Button_send"}},
        {"mail_delete", "这封信还要留着", {"open MailPanel", "tap cell_1", "tap btn_del"}},
        {"mail_read", "邮局停电了", {"open MailPanel", "tap cell_3"}},
        {"centIndex", "找不到这位玩家", {R"(open UserInfoPanel {"accid": "2000007"})"}},
        {"save_signature", "签名太长了", {"open UserInfoPanel", "type TextField_sig 你好", "tap 500,230"}},
        {"album_list", "相册在晾干", {"open PhotoPanel"}},
        {"userinfo_skin_list", "衣橱上锁了", {"open SkinPanel"}},
        {"titleList", "招牌在刷漆", {"open ModifyTitle"}},
        {"title_set_up", "招牌够不着", {"open ModifyTitle", "tap list_1/btn_take"}},
        {"gong_list", "铜锣在擦", {R"(open ModifyTitle {"selIndex": 2})"}},
        {"setHeadBox", "头像框在修", {R"(open ChangeHeadPanel {"tab": 2})", "tap frames/cell_1", "tap Button_use"}},
        {"modifyAgeSex", "现在不能修改", {"open ModifyGenderPanel", "tap ModifyGenderPanel/btn_ok"}},
        {"report_type", "举报信箱满了", {"open InformPanel"}},
        {"report", "今天举报过了", {"open InformPanel", "tap InformPanel/btn_ok"}},
        {"guardRank", "守护榜在重排", {R"(open GuardRank {"accid": "2000007"})"}},
        {"visitor_record", "访客簿借走了", {"open VistorRecrdPanel"}},
        {"guard_record", "守护簿借走了", {"open GuardRecrdPanel"}},
        {"my_relationship", "红线打结了", {"open SocialContactPanel"}},
        {"can_engage_list", "红线用完了", {"open SocialContactPanel", "tap bar/tab2"}},
        {"social_contact_rank", "亲密榜在重排", {R"(open SocialContactPanel {"selIndex": 3})"}},
        {"achievement_task_list", "奖励在路上", {R"(open SocialContactPanel {"selIndex": 5})"}},
        {"friendSearchTarget", "搜索太频繁", {"open FriendsPanel", "type code 123", "tap Button_search"}},
        {"daily_rank", "榜单在重排", {R"(open RankPanel {"board": 5})"}},
        {"rank_reward", "奖励还没定", {R"(open RankJiangciPanel {"board": 5, "type": "daily"})"}},
        {"change_location", "搬家太频繁", {"open RankchangeAreaPanel", "tap cell_3"}},
        {"special_emoji_list", "表情在排练", {R"(open Emoji {"selIndex": 2})"}},
        {"chat_bubble_list", "气泡破了", {"open Bubble"}},
        {"set_chat_bubble", "气泡吹不动", {"open Bubble", "tap scroll_bubble/cell_2"}},
        {"consume_prop", "喇叭没电了", {"open SendBroadcast", "type TextField_mes 你好", "tap SendBroadcast/sendBtn"}},
        {"buy_prop", "喇叭卖完了", {"open BugleNoEnouth", "tap sureBtn"}},
        {"ucenter_friends", "关系图在装裱", {"open RelationPanel"}},
        {"getPropNum", "宝箱在清点", {R"(open SkinSelectedChestPanel {"chestId": 44101, "isShow": true})"}},
        {"set_skin", "这件皮肤在洗", {R"(open SkinShop {"tab": 1, "skinId": 2})", "tap wear"}},
        {"manghe_choujiang", "盲盒在补货", {"open ManghePanel", "tap ButtonBuy1"}},
        {"luck_lottery_lottery", "灯塔在换灯", {"open LuckyXunbaoPanel", "tap btn_buy_1"}},
        {"skin_lottery_lottery", "许愿池在换水", {"open LimitedSkinLotteryPanel", "tap Button_chou1"}},
        {"treasure_lottery", "船还没靠岸", {"open XunbaoPanel", "tap Button_chou"}},
        {"divination_draw", "占卜屋在休息", {"open LuckHousePanel", "tap Button_zhanbu"}},
        {"refresh_goods", "货架在整理", {R"(open ActCenterPanel {"selType": 21})", "tap refresh"}},
        {"activation", "转盘在上油", {R"(open SkinShop {"tab": 1, "skinId": 11})", "tap activate"}},
        {"kill_obtain", "烟花受潮了", {R"(open SkinShop {"tab": 2})", "tap btn_buy"}},
        {"skinUpgrade", "小蛇睡着了", {R"(open SkinShop {"tab": 3})", "tap developBtn"}},
        {"upgradeEntry", "洗练池在换水", {R"(open SkinShop {"tab": 3})", "tap cell_1", "tap xlbtn", "tap refreshBtn"}},
        {"pendant_obtain", "挂件在配绳子", {R"(open SkinShop {"tab": 4})", "tap btn_buy"}},
        {"ni_skin_upgrade", "月亮还没出来", {R"(open SkinShop {"tab": 5})", "tap btn_act"}},
        {"dress_up_reward", "衣橱卡住了", {"open FashionPanel", "tap getJLBtn", "tap getJLBtn2"}},
        {"yi_yuan_reward", "小火车晚点了", {"open oneYuanRecharge", "tap btn_lq"}},
        {"colorful_exchange", "柜台在盘点", {"open ShopColorCashPanel", "tap btn_dh"}},
        {"vvipLvreward", "礼物在包装", {"open VipPrivilegePanel", "tap Button_levLingqu"}},
    };
    // The rows share one account. It gets events, a recharge total, items and colourful diamonds,
    // so that the windows that claim or spend something have something to work with.
    playAll({"account allEvents true", "account recharge.total 30", "account bag.1501 60", "account bag.45025 9",
             "account wallet.colorful 9"});
    // The VIP data is loaded once for all rows. The wait before the first command gives it time to
    // arrive.
    AM::reqvvipInfo();
    for (const auto& [link, message, commands] : windows) {
        SCOPED_TRACE(link);
        // The refusal is in place before the window opens, because some links are requested by the
        // opening itself. It counts once, so later rows that open the same window get normal
        // answers.
        script(link, {.action = Action::reply, .body = refused(5, message), .times = 1});
        for (const char* command : commands) {
            // Lets the requests of the previous step finish, since the next command may need a
            // list that they fill.
            driver.wait(1);
            // play returns an empty text on success and otherwise the reason for the failure,
            // which the comparison then prints.
            EXPECT_EQ(play(command), "") << command;
        }
        EXPECT_EQ(play(std::string("expect text TipPanel ") + message), "");
        // Clears the windows away. Names such as Button_confirm occur in several rows, and a tap
        // must not hit a window left from an earlier one.
        Panels::layer()->removeChildren();
    }
}

// --- Effects above all screens

using Effects = ScreenTest;

// The coins are direct children of the root. If they stayed after their flight, each reward would
// leave ten more nodes there.
TEST_F(Effects, RemovesCoinsAfterTheirFlight) {
    const size_t countBefore = root->children().size();
    AM::coinFly("kit/icon-coin", 1, {100, 700});
    EXPECT_EQ(root->children().size(), countBefore + 10);
    driver.wait(1);
    EXPECT_EQ(root->children().size(), countBefore);
}

TEST_F(Effects, ShowsTheSourceOfAnItemAndAChatTitle) {
    AM::propGetway({.name = "烟花绽放", .wayStr = "参与嘉年华获得", .dressNum = 60, .icon = "fight_food_2_6.png"});
    driver.wait(0.2);
    EXPECT_EQ(driver.text("KillSkinGet/way"), "参与嘉年华获得");
    EXPECT_TRUE(driver.shown("KillSkinGet/dress"));
    tap("KillSkinGet/btn_close");
    EXPECT_FALSE(hasNode("KillSkinGet"));
    Node* parent = root->add<Node>();
    // Three calls with different ids leave one title on the parent; one for each call would make
    // three.
    for (int id : {42101, 42102, 1}) AM::addChatTile(parent, id);
    EXPECT_EQ(parent->children().size(), 1u);
}

// --- Texts of tables

class TableTexts : public ScreenTest {
protected:
    // Writes a list as "45001x2 45002x3 ", so that ids, numbers and order are compared at once.
    static std::string items(const std::vector<AM::ItemCount>& all) {
        std::string text;
        for (const AM::ItemCount& item : all) text += std::to_string(item.id) + "x" + std::to_string(item.num) + " ";
        return text;
    }
};

TEST_F(TableTexts, ItemListsSkipInvalidEntries) {
    // The skipped entries are, in order: an empty one, one with the number 0, an unknown id, one
    // without numbers and one with three values. The semicolon at the end adds no entry. The first
    // and the last item remain.
    EXPECT_EQ(items(AM::ParseItemByStr("45001,2;;45002,0;9999999,1;a,b;45002,1,5;45002,3;")), "45001x2 45002x3 ");
    EXPECT_EQ(items(AM::ParseItemByStr2("45001,2|45002,1")), "45001x2 45002x1 ");
    // This variant splits entries at "|" alone. The text is therefore a single entry, which the
    // commas divide into three values, and that makes it invalid.
    EXPECT_EQ(items(AM::ParseItemByStr2("45001,2;45002,1")), "");
}

TEST_F(TableTexts, ReadsTheSkinAndDurationOfAnItem) {
    // In "10|1,1440" the item grants skin 10, followed by a flag and a duration. Item 10 is the
    // skin itself and has no such text.
    GD::items.fill(Json::parse(R"({"10": {"itemTpye": 2}, "1": {"itemTpye": 2, "pram": "10|1,1440"},
        "2": {"itemTpye": 2, "pram": "10|0,1440"}, "3": {"itemTpye": 2, "pram": "77|1,5"}, "4": {"itemTpye": 6}})"));
    using Skin = AM::GrantedSkin;
    EXPECT_EQ(AM::GetSkinById(1), (Skin{1, 10, 1440}));
    // The flag after the bar is 0 here, so the duration 1440 is ignored and the result has 0.
    EXPECT_EQ(AM::GetSkinById(2), (Skin{2, 10, 0}));
    EXPECT_EQ(AM::GetSkinById(10), (Skin{10, 10, 0}));
    // Item 3 names skin 77, which isn't in the table, item 4 has another type, and item 5 doesn't
    // exist.
    for (int invalidId : {3, 4, 5}) EXPECT_FALSE(AM::GetSkinById(invalidId));
}

// The parts are compared as numbers: 10 is more than 9 although "10" sorts before "9" as text. A
// missing part counts as 0, so "1.2" is enough for "1.2.0". An empty version on either side is
// never enough.
TEST_F(TableTexts, ComparesVersionsByNumber) {
    struct Case {
        const char *app, *needed;
        bool isEnough;
    };
    for (auto [app, needed, isEnough] : {Case{"2.0.10", "2.0.9", true},
                                         {"1.10.0", "1.2.0", true},
                                         {"1.2", "1.2.0", true},
                                         {"1.1.9", "1.2.0", false},
                                         {"1.3", "", false},
                                         {"", "1.0", false}}) {
        // Both columns get the same version, so the result doesn't depend on the platform that the
        // test runs as.
        GD::items.fill(Json{{"1", Json{{"ver", needed}, {"iosver", needed}}}});
        PD::publicParam = Json{{"appver", app}}.dump();
        EXPECT_EQ(AM::compareAppVer(1), isEnough) << app << " for " << needed;
    }
    // The table holds item 1 alone, and an unknown item counts as not available.
    EXPECT_FALSE(AM::compareAppVer(2));
}

TEST_F(TableTexts, SplitsTextsAtColorTagsAndInsertsNumbers) {
    using Parts = std::vector<AM::TextPart>;
    struct Case {
        const char* text;
        Parts parts;
    };
    // The flag marks the coloured parts. Text after the last pair of tags is kept even if it is
    // empty, so "<color>b</color>" gives two parts. Tags without a partner stay in the text as
    // they are and colour nothing.
    for (const auto& [text, parts] : {Case{"", {{"", false}}},
                                      {"ab", {{"ab", false}}},
                                      {"a<color>b</color>c", {{"a", false}, {"b", true}, {"c", false}}},
                                      {"<color>b</color>", {{"b", true}, {"", false}}},
                                      {"a<color>b", {{"a", false}, {"<color>b", false}}},
                                      {"a</color><color>b</color>", {{"a</color>", false}, {"b", true}, {"", false}}}})
        EXPECT_EQ(AM::getDecodeColorText(text), parts) << text;
    // %M takes the first number and %D the second. A text without these marks comes back
    // unchanged.
    EXPECT_EQ(AM::Stringsplicing("完成%M/%D局", 2, 5), "完成2/5局");
    EXPECT_EQ(AM::Stringsplicing("完成", 2, 5), "完成");
}
}  // namespace
