// Tests the rank boards, the friends' list, and some simple screens.

#include <gmock/gmock.h>

#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "server/Players.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/features/friends/Friends.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/rank/Boards.h"
#include "tests/logged_in.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using ScriptAction = ServerScript::Action;

namespace {
// Shared base of the tests below. They script the server's reply with answer(), open a window, and
// then read the screen or the requests that were sent.
class PanelTest : public LoggedIn {
protected:
    // A delay above 0 makes the reply come late. With times = 1 the script serves a single
    // request, so that a following call can set what the next request gets. The default of -1 lets
    // one script serve repeated openings of a window.
    void answer(const std::string& link, Json body, double delaySeconds = 0, int times = -1) {
        app.script(link, {.action = delaySeconds > 0 ? ScriptAction::delay : ScriptAction::reply,
                          .body = std::move(body),
                          .seconds = delaySeconds,
                          .times = times});
    }
    // Half a second is enough for an undelayed reply to arrive and be shown. Tests with a delayed
    // reply have to wait longer themselves.
    void open(const char* panel, const Json& para = {}) {
        Panels::open(panel, para);
        driver.wait(0.5);
    }
    // Reading the log also empties it, so a second call returns only newer requests, and lines for
    // other links are lost. The space after the link keeps longer names with the same beginning
    // out.
    std::vector<std::string> requests(const std::string& link) {
        std::vector<std::string> lines = app.sent();
        std::erase_if(lines, [&](const std::string& line) { return !line.starts_with("link " + link + " "); });
        return lines;
    }
};

class Boards : public PanelTest {
protected:
    // Builds a reply with rows in falling order: page(3, 100) gives the lengths 100, 99 and 98. A
    // cur_rank of 0 means that the player isn't on the board.
    static Json page(int count, int length) {
        Json rows = Json::list();
        for (int i = 0; i < count; ++i)
            rows.push({{"accid", std::to_string(i)}, {"nickname", "蛇" + std::to_string(i)}, {"len", length - i}});
        return ok({{"rank", rows}, {"cur_rank", 0}, {"max_len", 5}, {"hidden_rank", 0}, {"province", "广东省"}});
    }
    TableView& table() {
        // The table is found by climbing from its first cell, so the window must be open and show
        // cell_0.
        Node* node = driver.node("RankPanel/cell_0");
        while (!dynamic_cast<TableView*>(node)) node = node->parent();
        return dynamic_cast<TableView&>(*node);
    }
};

// Opens the same board of 50 rows on two screens. The first pass only needs more than 0 cells; the
// second needs more than the first.
TEST_F(Boards, ALargerScreenShowsMoreRows) {
    answer("daily_rank", page(50, 100));
    size_t rows = 0;
    for (const Size& screen : {Stage::kDesignSize, Size{2048, 1536}}) {
        Stage::setWindowSize(int(screen.width), int(screen.height));
        open("RankPanel", {{"board", int(Ranks::Wujin)}});
        const size_t shownRows = table().cells().size();
        EXPECT_GT(shownRows, rows);
        rows = shownRows;
        MainScene::closeWindows();
    }
    // The window size is shared by the whole program and would otherwise carry over to the
    // following tests.
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(Boards, CreatesCellsOnlyForRowsInView) {
    answer("daily_rank", page(10'000, 20'000));
    open("RankPanel", {{"board", int(Ranks::Wujin)}});
    EXPECT_EQ(driver.text("cell_0/clone_node1/txt_length"), "20000");
    TableView& rows = table();
    // Jumps 545,000 units at once. The cells in use must stay below nine, however many rows lie
    // between, and the jump must not ask for another page, since all rows came with one reply.
    rows.setOffset({0, -109 * 5000});
    driver.wait(0.1);
    EXPECT_LT(rows.cells().size(), 9u);
    EXPECT_EQ(requests("daily_rank").size(), 1u);

    // The next page is empty. Pulling the list has to request page 2 once, and the empty reply
    // must not remove the rows that are already there.
    answer("daily_rank", page(0, 0));
    rows.setOffset({0, 0});
    driver.drag("RankPanel/boards", {0, 200});
    driver.wait(2);
    EXPECT_THAT(requests("daily_rank"), ElementsAre(HasSubstr("\"page_num\":2")));
    EXPECT_EQ(driver.text("cell_9999/clone_node1/txt_rank"), "10000");
}

// The three best players have avatars of their own, also if the player is one of them.
TEST_F(Boards, TheOwnAvatarIsHigherForABetterRank) {
    double previousY = 0;
    // From 101 on the ranks get better, so y must grow with each of them. Ranks 0 (not on the
    // board) and 3 (among the best three) show no avatar of their own and leave previousY alone.
    for (int rank : {0, 3, 101, 60, 30, 11, 6, 4}) {
        SCOPED_TRACE(rank);
        Json board = page(3, 100);
        board.ensure("data").set("cur_rank", rank);
        answer("daily_rank", board);
        open("RankPanel", {{"board", int(Ranks::Wujin)}});
        EXPECT_EQ(driver.shown("RankPanel/me"), rank > 3);
        driver.wait(2);
        EXPECT_EQ(driver.text("RankPanel/me"), rank > 3 ? std::to_string(rank) : "");
        if (rank > 3) {
            const double y = driver.node("RankPanel/me")->position().y;
            EXPECT_GT(y, previousY);
            previousY = y;
        }
        // The window is opened anew for each rank, so the old one has to go first.
        driver.node("RankPanel")->remove();
    }
}

TEST_F(Boards, ShowsTheRewardForTheRankOfTheOwnFamily) {
    playAll({"account wallet.diamonds 1000", "account family.joined true"});
    FamilyService::c2sCreaterFamily("星星灯塔", {}, {});
    driver.wait(1);
    // Rank 0 shows a hint instead of rewards. The text for rank 7 starts with its number, while
    // the one for rank 1 has only the rewards.
    for (const auto& [rank, reward] : {std::pair{0, "未上榜 家族在上榜后才能在结算时获得对应的排名奖励"},
                                       {1, "x120 x1000 x6 赛季 x6 族长"},
                                       {7, "7 x50 x400 x2 赛季 x2 族长"}}) {
        // The rank is written straight into the client's model, as a newly created family can't
        // have all three ranks on the server.
        FM::FamilyModel.getMyFamilyVo()->family.rankId = rank;
        open("RankFamilyRewardPanel");
        EXPECT_EQ(driver.text("Image_item_my"), reward);
        MainScene::closeWindows();
    }
}

TEST_F(Boards, LoadsTheFamilyRewardsAgainAfterALostConnection) {
    // The first reply would take 10 s, but the rows are expected about 6 s after opening. They can
    // therefore only come from a second request after the reconnection. The script is cleared
    // before that, so this request is answered normally.
    const std::string delay = "delay #" + std::to_string(Messages::FAMILY_RANK_REWARDS) + " 10";
    playAll({delay.c_str(), "open RankFamilyRewardPanel", "wait 1", "expect no RankFamilyRewardPanel/cell_0", "clear",
             "drop game", "wait 5"});
    EXPECT_TRUE(driver.shown("RankFamilyRewardPanel/cell_0"));
}

TEST_F(Boards, DropsALateReplyForOtherTabs) {
    // The first reply, with length 100, arrives after 2 s. By then the player has switched to the
    // board of a province, whose reply with 900 came at once.
    answer("daily_rank", page(3, 100), 2, 1);
    open("RankPanel", {{"board", int(Ranks::Wujin)}});
    answer("daily_rank", page(3, 900));
    Events::dispatch(TM::UPDATE_RANK_AREA, "广东");
    // Waits beyond the 2 s, so that the late reply has arrived and could have overwritten the 900.
    driver.wait(3);
    EXPECT_EQ(driver.text("cell_0/clone_node1/txt_length"), "900");
    EXPECT_THAT(requests("daily_rank"), Contains(HasSubstr("\"page_num\":1,\"is_province\":1")));
    EXPECT_EQ(driver.text("topTab2/Text_name"), "广东榜");
}

TEST(BoardRows, FormatsTheValueOfEachBoard) {
    // From 100,000,000 on, lengths are given in 亿 with two decimals, cut and not rounded:
    // 199,999,999 is 1.99 and not 2.00. 1.15 is a case of its own, because 1.15 * 100 is slightly
    // below 115 in floating point and could be cut to 1.14. Times show hours only from one hour
    // on: 3725 s are 01:02:05. Missing or unreadable values give an empty text or the board's own
    // default.
    struct {
        int board;
        const char *row, *value;
    } cases[] = {{Ranks::Wujin, R"({"len":99999999})", "99999999"},
                 {Ranks::Wujin, R"({"len":100000000})", "1.00亿"},
                 {Ranks::Wujin, R"({"len":115000000})", "1.15亿"},
                 {Ranks::Wujin, R"({"len":199999999})", "1.99亿"},
                 {Ranks::Wujin, "{}", ""},
                 {Ranks::MeiLi, R"({"val":1314,"len":7})", "1314"},
                 {Ranks::ShouHu, R"({"val":1314,"len":7})", "1314"},
                 {Ranks::Survive, R"({"val":1314,"len":7})", "1314"},
                 {Ranks::Dld, R"({"gameTime":59})", "00:59"},
                 {Ranks::Dld, R"({"gameTime":3725})", "01:02:05"},
                 {Ranks::Dld, R"({"gameTime":36000})", "10:00:00"},
                 {Ranks::Baping, "{}", "未通关"},
                 {Ranks::ZhuangBan, "{}", "1"},
                 {Ranks::Family, R"({"val":"x"})", ""}};
    for (const auto& test : cases)
        EXPECT_EQ(Ranks::Row(Ranks::boardOf(test.board), Json::parse(test.row)).value, test.value) << test.row;
}

// Only the families' board has seasons. The window can't open with one, either.
TEST_F(Boards, ResetsASeasonToTheDay) {
    // The window is asked for the season but must request the day.
    open("RankPanel", {{"board", int(Ranks::Family)}, {"period", int(Ranks::CurSeason)}});
    EXPECT_THAT(requests("familyRankList"), ElementsAre(HasSubstr("DAILY")));
    driver.tap("tab5");
    driver.wait(0.5);
    driver.tap("board_4");
    driver.wait(0.5);
    driver.tap("board_5");
    driver.wait(0.5);
    // This is the only request for families since the last check: the season, after the tap on
    // tab5. Coming back from board_4 selects the day again without asking the server, as that list
    // has been loaded before.
    EXPECT_THAT(requests("familyRankList"), ElementsAre(HasSubstr("SEASON")));
    EXPECT_TRUE(driver.shown("tab1/Image_select"));
}

// A toast says how to unlock the families' board.
TEST_F(Boards, TheLockedFamilyBoardDoesNotBlockTheOthers) {
    open("RankPanel");
    // The lock is set while the window is open, so the tap itself has to check it. The list keeps
    // its board, and no request for families is sent.
    PD::setFuncState(PD::funcEnums::FAMILY, PD::funcLockStateEnums::Locked, {.tip = "再玩几局"});
    playAll({"tap board_2", "expect text TipPanel 再玩几局", "expect text boards *魅力值*", "tap board_3",
             "expect text boards *段位*"});
    EXPECT_THAT(requests("familyRankList"), ElementsAre());
}

class FriendsPanelTest : public PanelTest {};

TEST_F(FriendsPanelTest, LoadsTheNextPageIfAllFriendsAreHidden) {
    // Makes a page of ten friends who are all mutual or all not. Those with an odd number are
    // online.
    auto friends = [](int first, int mutual) {
        Json list = Json::list();
        for (int i = first; i < first + 10; ++i)
            list.push({{"accid", std::to_string(i)},
                       {"nickname", "友" + std::to_string(i)},
                       {"is_friends", mutual},
                       {"is_online", i % 2}});
        return ok({{"list", list}, {"type", 0}, {"offset", first + 10}});
    };
    // The first page has only mutual friends, and the check box hides exactly these. The empty
    // list gives the player nothing to scroll, so the next page must load by itself, and 友10
    // becomes the first row.
    answer("friendAttentionList", friends(0, 1), 0, 1);
    open("FriendsPanel", {{"tab", 1}});
    answer("friendAttentionList", friends(10, 0), 0, 1);
    driver.tap("check");
    driver.wait(3);
    EXPECT_EQ(driver.text("cell_0/txt_nickname"), "友10");
    for (const char* index : {"0", "1"}) {  // the first friend is offline, the second one online
        // The cast to a reference throws if the part isn't a picture, so a changed layout fails
        // here and not with a misleading comparison.
        const auto picture = [&](const char* part) {
            return dynamic_cast<Image&>(*driver.node("cell_" + std::string(index) + "/" + part)).picture();
        };
        EXPECT_EQ(picture("online"), "friend_onLineState_" + std::string(index) + ".png");
        EXPECT_EQ(picture("swallow"), "friends/swallow-" + std::string(index));
    }
}

TEST_F(FriendsPanelTest, TheReturnKeyStartsTheSearch) {
    open("FriendsPanel");
    // Presses return twice on purpose: one search must send at most one request.
    const auto search = [this](const std::string& text) {
        driver.type("code", text);
        driver.key("return");
        driver.key("return");
        driver.wait(0.5);
        return requests("friendSearchTarget");
    };
    EXPECT_THAT(search(""), ElementsAre());
    // The reply takes 2 s. The next search comes 0.5 s after the first and so falls into this
    // time, when it must send nothing.
    answer("friendSearchTarget", ok({{"info", {{"accid", "7"}, {"nickname", "小七"}}}}), 2, 1);
    EXPECT_THAT(search("12"), ElementsAre(HasSubstr("\"invite_code\":\"12\"")));
    EXPECT_THAT(search("3"), ElementsAre());  // the previous search is still running
    driver.wait(2);
    EXPECT_EQ(driver.text("found/cell_0/txt_nickname"), "小七");
    // The 3 has been typed twice, yet the code is 123 and not 1233: what is typed while a search
    // is running isn't kept.
    EXPECT_THAT(search("3"), ElementsAre(HasSubstr("\"invite_code\":\"123\"")));
}

// The list also updates if another window has changed it, such as a profile above the list.
TEST_F(FriendsPanelTest, UpdatesWhenAPlayerIsFollowedOrUnfollowed) {
    // Counts the rows from cell_0 up to the first one missing. This works as long as the few rows
    // fit into the view.
    auto rowCount = [this] {
        driver.wait(1);
        int count = 0;
        while (driver.shown("Panel_1/cell_" + std::to_string(count))) ++count;
        return count;
    };
    // These three are followed before the window opens, so it gets them with its first list. The
    // later changes reach it only while it is open.
    for (int number = 1; number <= 3; ++number) AM::reqAttentionTarget(Resident{number}.accid());
    driver.wait(1);
    open("FriendsPanel", {{"tab", 1}});
    EXPECT_EQ(rowCount(), 3);
    AM::reqCancelAttentionTarget(Resident{2}.accid());
    EXPECT_EQ(rowCount(), 2);
    AM::reqAttentionTarget(Resident{4}.accid());
    EXPECT_EQ(rowCount(), 3);
}

class SimpleScreens : public PanelTest {};

// Plays five days. Sharing twice on a day brings one friend, and only after a while: after 1 s the
// count is still the old one, after another 1000 s it is one higher.
TEST_F(SimpleScreens, CountsInvitedFriendsAndRewardsThemOnce) {
    constexpr int kDay = 86'400;
    for (int day = 0; day < 5; ++day) {
        for (int time : {1, 2})
            Machine::requestMsg("share", {{"q", "yq_svip"}, {"day", time}}, {}, {.withAnimi = false});
        driver.wait(1);
        EXPECT_EQ(account()["invitations"]["friends"].size(), size_t(day));
        driver.wait(1000);
        EXPECT_EQ(account()["invitations"]["friends"].size(), size_t(day) + 1);
        // Moves the stored day back by 86,400 s, so the server takes the next request for one of a
        // new day, without the test having to wait for it.
        change([](Json& account) { account.ensure("invitations").addTo("day", -kDay); });  // the next day
    }
    open("InvitePanel");
    EXPECT_THAT(driver.text("count/name"), HasSubstr("5"));
    // Five friends reach the first reward but not the second.
    EXPECT_TRUE(driver.shown("point_1/open"));
    EXPECT_FALSE(driver.shown("point_2/open"));
    EXPECT_EQ(dynamic_cast<Bar&>(*driver.node("progress_2")).percent(), 17);  // at the first ball of the bar
    driver.tap("InvitePanel/btn_close");
    // The second opening must not bring the reward again: one mail at most may have its title.
    open("InvitePanel");
    EXPECT_THAT(account().dump(), HasSubstr("已有5位好友"));
    const Json mails = account()["mails"];
    EXPECT_LE(std::ranges::count_if(mails, [](const Json& mail) { return mail["title"] == "邀请好友奖励"; }), 1);
}

TEST_F(SimpleScreens, TheServerRefusesAnAvatarThatIsNotOwned) {
    const std::string before = PD::user.headUrl;
    // Sends a change of name together with an avatar from elsewhere. The server must take the name
    // and drop only the avatar.
    SocketClient::sendData({.key = Messages::ChangeUserParams,
                            .value = {{"headUrl", "http://elsewhere/x.png"}, {"nickname", "新名字"}},
                            .noLoad = true});
    driver.wait(0.5);
    const Json user = account()["user"];
    EXPECT_EQ(user["nickname"], "新名字");
    EXPECT_NE(user["figure_url"], "http://elsewhere/x.png");
}

TEST_F(SimpleScreens, ClosingWhileLoadingRemovesTheOverlay) {
    for (const char* panel : {"RankPanel", "FriendsPanel"}) {
        // All three links get a delay of 1 s, since the two windows load from different ones. The
        // window is removed after 0.05 s, well before any reply.
        for (const char* link : {"meili_shouhu_rank", "friendAttentionList", "friendFansList"}) answer(link, ok(), 1);
        Panels::open(panel, {{"tab", 1}});
        driver.wait(0.05);
        // Removes the node directly, without its close button, so the overlay must also disappear
        // if the window goes away by other means.
        Panels::layer()->child(panel)->remove();
        driver.wait(2);
        EXPECT_FALSE(hasLoadingOverlay()) << panel;
    }
}

TEST_F(SimpleScreens, ShowsWhyLoadingHasFailed) {
    // Each window is paired with the request that fills it. A window appears more than once if its
    // tabs load from different links, as with the three rows for SocialContactPanel.
    const struct {
        const char* panel;
        Json para;
        const char* link;
    } cases[] = {{"UserInfoPanel", {{"accid", "2000007"}}, "centIndex"},
                 {"GuardRank", {{"accid", "2000007"}}, "guardRank"},
                 {"InformPanel", {{"accid", "2000007"}}, "report_type"},
                 {"ModifyTitle", {}, "titleList"},
                 {"PhotoPanel", {}, "album_list"},
                 {"SkinPanel", {}, "userinfo_skin_list"},
                 {"RelationPanel", {}, "ucenter_friends"},
                 {"VistorRecrdPanel", {}, "visitor_record"},
                 {"GuardRecrdPanel", {}, "guard_record"},
                 {"SocialContactPanel", {}, "my_relationship"},
                 {"SocialContactPanel", {{"selIndex", 3}}, "social_contact_rank"},
                 {"SocialContactPanel", {{"selIndex", 5}}, "achievement_task_list"},
                 {"RankPanel", {}, "meili_shouhu_rank"},
                 {"RankJiangciPanel", {{"board", int(Ranks::Team)}}, "team_rank_reward"},
                 {"InvitePanel", {}, "invite_activity"},
                 {"SkinSelectedChestPanel", {{"chestId", 44101}}, "checkMailBoxSkinTheme"},
                 {"Emoji", {{"selIndex", 2}}, "special_emoji_list"},
                 {"Bubble", {}, "chat_bubble_list"}};
    for (const auto& test : cases) {
        // The refusal carries the link's own name as its message. The toast thus shows both that
        // the failure is reported and that it belongs to this request.
        answer(test.link, refused(5, test.link));
        open(test.panel, test.para);
        EXPECT_EQ(play("expect text TipPanel " + std::string(test.link)), "");
        MainScene::closeWindows();
    }
    // This reply is a success and has no error to show, but the window still must not stay open.
    answer("invite_activity", ok({{"open", 0}}));  // the event is over
    open("InvitePanel");
    EXPECT_FALSE(driver.shown("InvitePanel"));
}

TEST_F(SimpleScreens, OnlyAGameOpensTheStore) {
    // The list holds a single game, with an icon that the test server can deliver.
    PD::setMoreGameData(Json::parse(R"({"show_status":"1","games":[{"name":"a","icon":")" + SET::host +
                                    R"(/avatar/2.png","url":"http://a","show_type":2}]})"));
    open("MoreGamePanel");
    const Node& game = *driver.node("ListView_1/Image_item");
    EXPECT_TRUE(driver.waitUntil([&] {  // the picture has been loaded, and its placeholder is gone
        return std::ranges::none_of(game.children(),
                                    [](const Ref<Node>& part) { return dynamic_cast<Skeleton*>(part.get()); });
    }));
    // Forgets what was sent while loading, so that only the taps count.
    app.sent();
    // The three taps lie side by side at the same height. Only one of them hits the game; the
    // empty places beside it must not open the store.
    for (int x : {200, 500, 800}) {
        driver.tapAt({double(x), 380});
        driver.wait(0.3);
    }
    int opened = 0;
    for (const std::string& line : app.sent())
        opened += line.starts_with("phone openDownloadPage") && line.find("http://a") != line.npos;
    EXPECT_EQ(opened, 1);
}

// A late answer to the system's own question doesn't close the reminder.
TEST_F(SimpleScreens, TheTrackingReminderStaysUntilItIsAnswered) {
    // The event arrives while the reminder is open. Its button must still be there half a second
    // later.
    open("trackingHintPanel");
    Events::dispatch(TM::UPDATE_TRACK_STATUS);
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("btn_confirm"));
}
}  // namespace
