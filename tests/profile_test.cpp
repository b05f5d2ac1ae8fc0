// Tests the profile, the player's own and another player's, with the real server.
#include "src/features/friends/Profile.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "server/features/PeriodEnds.h"
#include "server/Players.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "tests/logged_in.h"

namespace {
// Plays the profile and the windows opened from it by tapping and typing like a player, then
// compares what the screen shows, what the game keeps in PD and what the server has stored. The
// base fixture provides a logged-in game with a real server. Scripts replace, delay or lose single
// replies by request name, and `change` edits the stored account directly, so a test can set up a
// state that play alone would reach slowly. The game works while the driver waits, so each check
// relies on the wait before it being longer than the replies or timers involved.
struct Profile : LoggedIn {
    const std::string other = Resident{7}.accid();
    // An empty accid opens the player's own profile, which has editBtn where another player's has
    // the follow, gift and block buttons. The wait gives the profile's data time to arrive.
    void open(const std::string& accid) {
        AM::openUserInfoPanel(accid);
        driver.wait(1);
    }
};

TEST_F(Profile, StoresAndCountsFollowedPlayers) {
    open(other);
    EXPECT_EQ(driver.text("name"), Resident{7}.nickname());
    EXPECT_FALSE(driver.shown("editBtn"));
    ASSERT_TRUE(driver.tap("focusBtn")) << driver.why();
    driver.wait(1);
    EXPECT_FALSE(driver.shown("focusBtn"));
    // Opening the profile again shows that the follow was stored: haveFocusBtn has to come from
    // newly loaded data, not just from the tap.
    open(other);
    EXPECT_TRUE(driver.shown("haveFocusBtn"));
    open("");
    EXPECT_TRUE(driver.shown("editBtn"));
    EXPECT_EQ(driver.text("fockCount"), "1");
    // This event closes the profile from outside, without a tap on a close button.
    // ChargesEachGiftOnce uses it to close the profile while a gift is still on its way.
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    driver.wait(0.1);
    EXPECT_FALSE(driver.shown("HomePage"));
    EXPECT_FALSE(driver.shown("basePanel"));
}

TEST_F(Profile, ClosesAtTheLoginScreen) {
    open("");
    MainScene::gotoScene(MainScene::login);
    driver.wait(0.2);
    EXPECT_FALSE(driver.shown("UserInfoPanel"));
}

// Second taps, a closed profile and a lost reply don't change what a gift costs.
TEST_F(Profile, ChargesEachGiftOnce) {
    // The price in gold of the gift that is sent when the player picks no other. It also raises
    // the receiver's charm by 1.
    constexpr double kPrice = 500;
    auto gold = [this] { return account()["wallet"]["gold"].number(); };
    // Reads the other player's charm from the server's own account. The local variable is returned
    // straight after the call, so this depends on runOnServer finishing its work before it
    // returns.
    auto charm = [this] {
        int64_t charm = 0;
        app.runOnServer([&](LocalServer& server) { charm = server.account(other)["user"]["charm_value"].integer(); });
        return charm;
    };
    const double before = gold();
    open(other);
    const int64_t oldCharm = charm();
    // Only the first reply is held back, for 2 seconds. The second taps and the closing below
    // therefore happen while the gift is still unanswered, and the wait of 3 seconds outlasts the
    // delay.
    app.runOnServer([](LocalServer& server) {
        server.script("sendGift", {.action = ServerScript::Action::delay, .seconds = 2, .times = 1});
    });
    ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
    driver.wait(1);
    // The result is dropped on purpose. The call starts a new count, so the one below covers only
    // what the taps on the gift send.
    countSent();
    ASSERT_TRUE(driver.tap("Button_send")) << driver.why();
    // These two taps aren't asserted, because the buttons may already be blocked or gone. What
    // matters is that only one sendGift goes out.
    driver.tap("Button_send");
    driver.tap("giveGiftBtn");
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    driver.wait(3);
    EXPECT_FALSE(driver.shown("HomePage"));
    EXPECT_EQ(countSent()["link sendGift"], 1);
    EXPECT_EQ(gold(), before - kPrice);
    EXPECT_EQ(PD::user.coin, before - kPrice);
    EXPECT_EQ(charm(), oldCharm + 1);

    // The server has charged the gift, but its reply is lost. So the game asks what is left.
    open(other);
    // The scripted failure doesn't charge anything, so the test takes the 500 gold itself. The
    // server then has 1000 less than at the start while the game still counts 500 less, and only
    // asking the server can bring them together. If the failed request charged too, the account
    // would end at 1500 less.
    change([](Json& account) { account.ensure("wallet").addTo("gold", -500); });
    app.script("sendGift", {.action = ServerScript::Action::fail, .times = 1});
    ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
    driver.wait(1);
    ASSERT_TRUE(driver.tap("Button_send")) << driver.why();
    driver.wait(10);
    EXPECT_EQ(gold(), before - 2 * kPrice);
    EXPECT_EQ(PD::user.coin, before - 2 * kPrice);
}

TEST_F(Profile, AsksBeforeBlockingButNotBeforeUnblocking) {
    open(other);
    ASSERT_TRUE(driver.tap("blackBtn")) << driver.why();
    driver.wait(0.2);
    ASSERT_TRUE(driver.tap("btn_pb")) << driver.why();
    driver.wait(1);
    // The tap on btn_pb has only opened the question. The player must not be blocked before
    // Button_confirm is tapped.
    EXPECT_FALSE(ChatHistory::checkIsInBlackList(other));
    ASSERT_TRUE(driver.tap("Button_confirm")) << driver.why();
    driver.wait(1);
    EXPECT_TRUE(ChatHistory::checkIsInBlackList(other));
    EXPECT_EQ(driver.text("btn_pb"), "取消屏蔽");
    // Unblocking takes effect with this one tap. A question here would leave the player blocked
    // and fail the check below.
    ASSERT_TRUE(driver.tap("btn_pb")) << driver.why();
    driver.wait(0.2);
    EXPECT_FALSE(ChatHistory::checkIsInBlackList(other));
}

TEST_F(Profile, ReportsOnlyTheTickedReasons) {
    Panels::open("InformPanel", {{"accid", other}, {"nickname", "某人"}});
    driver.wait(1);
    // Fills in a text of the given length and tries to send the report. The character takes three
    // bytes in UTF-8, so the limit must count characters: 50 of them are 150 bytes and still pass,
    // while 51 are refused and leave the window open.
    auto submit = [this](int characters) {
        std::string text;
        while (characters-- > 0) text += "字";
        dynamic_cast<TextField*>(driver.node("content"))->setText(text);
        ASSERT_TRUE(driver.tap("btn_ok")) << driver.why();
        driver.wait(1);
    };
    // Each tap switches the tick, so three taps on the first box leave it ticked: on, off, on.
    for (int tap = 0; tap < 3; ++tap) {
        ASSERT_TRUE(driver.tap("check")) << driver.why();
        driver.wait(0.2);
    }
    // cell_1 is tapped twice and ends unticked, cell_2 once and ends ticked. Together with the
    // first box this gives the types 1 and 3, each one more than the index of its cell.
    for (const char* type : {"cell_1", "cell_2", "cell_1"}) {
        ASSERT_TRUE(driver.tap(std::string("types/") + type + "/check")) << driver.why();
        driver.wait(0.2);
    }
    submit(51);
    EXPECT_TRUE(driver.shown("InformPanel"));
    submit(50);
    EXPECT_FALSE(driver.shown("InformPanel"));
    const Json reports = account()["reports"];
    // Exactly one report shows that the text of 51 characters was stopped before anything was
    // stored.
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_EQ(reports[0]["accid"].text(), other);
    EXPECT_EQ(reports[0]["type"].text(), "1,3");
}

TEST_F(Profile, ChargesOnlyTheSecondChangeOfGender) {
    open("");
    ASSERT_TRUE(driver.tap("editBtn")) << driver.why();
    driver.wait(1);
    // The diamonds are set both in the game and on the server. If they differed, the game could
    // decide by one balance and the server charge another.
    PD::setDiamond(80);
    change([](Json& account) { account.ensure("wallet").set("diamonds", 80); });
    // The first change is free and leaves 80 diamonds. The second costs 50 and leaves 30.
    for (const auto& [wanted, left] : {std::pair{1, 80}, {2, 30}}) {
        ASSERT_TRUE(driver.tap("sex_" + std::to_string(wanted))) << driver.why();
        driver.wait(1);
        ASSERT_TRUE(driver.tap("ModifyGenderPanel/btn_ok")) << driver.why();
        driver.wait(1);
        EXPECT_EQ(PD::user.sex, wanted);
        EXPECT_EQ(PD::user.diamond, left);
        EXPECT_EQ(account()["wallet"]["diamonds"], left);
    }
    // The third change would cost 50 again, but only 30 diamonds are left. The shop opens instead,
    // and the gender stays at 2.
    for (const char* button : {"sex_1", "ModifyGenderPanel/btn_ok"}) {
        ASSERT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(1);
    }
    EXPECT_TRUE(driver.shown("ShopPanel"));
    EXPECT_EQ(PD::user.sex, 2);
    // The gender window is still open after the refusal, so it is removed before the age below it
    // is edited.
    driver.node("ModifyGenderPanel")->remove();
    dynamic_cast<TextField*>(driver.node("age"))->setText("");
    ASSERT_TRUE(driver.type("age", "007")) << driver.why();
    // A tap elsewhere ends the input, and only then is the age taken over. It is read as a number,
    // so 007 becomes 7.
    driver.tapAt({667, 600});
    driver.wait(1);
    EXPECT_EQ(PD::user.age, 7);
}

// The lost reply would have said that the free change is used up. Now a change costs diamonds, and the game must not
// charge the player before it has shown the price.
TEST_F(Profile, ShowsANewNameAfterALostReply) {
    constexpr const char *kFirst = "小青蛇", *kSecond = "小白蛇";
    const double before = PD::user.diamond, price = double(Economy::amount("profile.name"));
    // With `lose` the server carries out the request and only its reply goes missing, so the new
    // name is already stored. The first centIndex reply, which carries the nickname, is lost as
    // well, so a single failed look at the profile must not leave the old name in place.
    app.runOnServer([](LocalServer& server) {
        server.script("modifyUserInfo", {.action = ServerScript::Action::lose, .times = 1});
        server.script("centIndex", {.action = ServerScript::Action::lose, .times = 1});
    });
    Panels::open("ModifyNickNamePanel");
    driver.wait(1);
    // The long wait leaves time for a lost reply to be given up and for the requests that follow
    // it.
    auto choose = [this](const char* name) {
        dynamic_cast<TextField*>(driver.node("TextField_1"))->setText(name);
        driver.tap("Button_confirm");
        driver.wait(30);
    };
    choose(kFirst);
    EXPECT_EQ(PD::user.nick, kFirst);
    // This first try only brings up the price: name and diamonds stay as they were. Choosing the
    // same name again accepts the price, and only then is it charged.
    choose(kSecond);
    EXPECT_EQ(PD::user.nick, kFirst);
    EXPECT_TRUE(driver.shown("Node_tipCharge"));
    EXPECT_EQ(PD::user.diamond, before);
    choose(kSecond);
    EXPECT_EQ(PD::user.nick, kSecond);
    EXPECT_EQ(PD::user.diamond, before - price);

    Panels::open("ModifyNickNamePanel");
    driver.wait(1);
    // The server turns < into the full-width ＜ and drops the space at the end. The game has to
    // take over that result instead of the typed text.
    choose("小<蛇 ");
    EXPECT_EQ(PD::user.nick, "小＜蛇");  // as the server changes it

    // One diamond less than the price is the closest case that must fail. The shop opens and the
    // name stays.
    change([price](Json& account) { account.ensure("wallet").set("diamonds", price - 1); });
    PD::setDiamond(price - 1);
    Panels::open("ModifyNickNamePanel");
    driver.wait(1);
    choose(kFirst);
    EXPECT_TRUE(driver.shown("ShopPanel"));
    EXPECT_EQ(PD::user.nick, "小＜蛇");
}

TEST_F(Profile, StoresTheCityChosenOnThePhone) {
    Panels::open("ModifyUserInfoPanel");
    driver.wait(1);
    // Stands in for the phone's own city picker, which answers with province and city. The panel
    // joins them with a space, while the account keeps the city in a field of its own.
    app.phone().script("selectCity", {.body = {{"province", "四川"}, {"city", "成都"}}});
    ASSERT_TRUE(driver.tap("btn_city")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(driver.text("ModifyUserInfoPanel/city"), "四川 成都");
    EXPECT_EQ(account()["user"]["location"]["city"], "成都");
}

TEST_F(Profile, OpensTheChatOnlyForEnoughDressLevels) {
    // The needed level arrives with the userInfo reply, so the test goes back to the login screen
    // and enters the hall again to have it loaded.
    app.script("userInfo", {.body = {{"code", 0}, {"data", {{"redEnvelopes", {{"massDressUpLv", 5}}}}}}});
    MainScene::gotoScene(MainScene::login);
    ASSERT_TRUE(reach("hall"));
    open(other);
    // Level 1 is too low, so the tap leaves the profile open. Level 12 is enough and the chat
    // takes its place. The exact limit between them isn't tested.
    PD::user.dressLv = 1;
    ASSERT_TRUE(driver.tap("chatBtn")) << driver.why();
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("chatBtn"));
    PD::user.dressLv = 12;
    ASSERT_TRUE(driver.tap("chatBtn")) << driver.why();
    driver.wait(1);
    EXPECT_FALSE(driver.shown("blackBtn"));
    EXPECT_EQ(ChatHistory::privateCurChatId, other);
}

// Long lines must not cover the buttons at the right.
TEST_F(Profile, ShrinksLongLines) {
    // With 7 and 8 the line fits and keeps its scale of 1. With 123456789 and 123456790, next to a
    // long place name, it has to shrink.
    for (const auto& [count, fits] : {std::pair{7, true}, {123'456'789, false}}) {
        app.script("centIndex", {.body = {{"code", 0},
                                          {"data",
                                           {{"nickname", "小蛇"},
                                            {"location", {{"province", "内蒙古"}, {"city", "呼伦贝尔"}}},
                                            {"fockOnCount", count},
                                            {"fansCount", count + 1}}}}});
        open(other);
        EXPECT_TRUE(App::matchesPattern("*关注 " + std::to_string(count) + " 粉丝 " + std::to_string(count + 1) + "*",
                                        driver.text("UserInfoPanel")));
        const Node* facts = driver.node("facts");
        EXPECT_EQ(facts->scaleX() == 1, fits);
        // width() doesn't include the scale, so the width on the screen is the product of the two.
        // 607 is the room left of the buttons.
        EXPECT_LE(facts->width() * facts->scaleX(), 607);
    }
}

TEST_F(Profile, ShowsTheHeartOfTheCharmLevel) {
    open("");
    struct Case {
        int charm;
        const char* heart;  // "": none
    };
    // The cases lie on both sides of the limits: no heart at 0, the first from 1 to 100, the
    // second from 101, and the change from the fifth to the sixth between 50000 and 50001.
    for (const Case& c : {Case{0, ""},
                          {1, "hp_charmIcon1.png"},
                          {100, "hp_charmIcon1.png"},
                          {101, "hp_charmIcon2.png"},
                          {50000, "hp_charmIcon5.png"},
                          {50001, "hp_charmIcon6.png"}}) {
        Events::dispatch(TM::UPDATE_USERINFO_CHARN, Json{{"accid", other}, {"charmVal", 7}});  // another player's
        Events::dispatch(TM::UPDATE_USERINFO_CHARN, Json{{"accid", PD::user.accid}, {"charmVal", c.charm}});
        EXPECT_EQ(driver.text("charmText"), std::to_string(c.charm));
        auto* heart = dynamic_cast<Image*>(driver.node("charmIcon"));
        ASSERT_TRUE(heart);
        // A hidden image may still hold the picture of an earlier case, so it counts as no heart
        // whatever its picture is.
        EXPECT_EQ(heart->visible() ? heart->picture() : "", c.heart) << c.charm;
    }
}

TEST_F(Profile, RestoresTheSignatureAfterARefusal) {
    open("");
    ASSERT_TRUE(driver.type("TextField_sig", "第一句")) << driver.why();
    driver.tapAt({500, 230});  // beside the field
    driver.wait(1);
    EXPECT_EQ(account()["user"]["signature"].text(), "第一句");
    // A code other than 0 is a refusal. The field must then go back to the last signature the
    // server accepted, and still show it when the profile is opened again.
    app.script("save_signature", {.body = {{"code", 5}, {"message", "不行"}}});
    ASSERT_TRUE(driver.type("TextField_sig", "第二句")) << driver.why();
    driver.tapAt({500, 230});  // beside the field
    driver.wait(1);
    EXPECT_EQ(dynamic_cast<TextField*>(driver.node("TextField_sig"))->text(), "第一句");
    open("");
    EXPECT_EQ(dynamic_cast<TextField*>(driver.node("TextField_sig"))->text(), "第一句");
}

// Builds one entry of the server's frame list. `left` is in seconds: -1 means without end, and 0
// on an owned frame means expired. `owned` is sent as 0 or 1, not as true or false.
Json frame(int id, int left, bool owned = true) { return {{"id", id}, {"surplus_time", left}, {"owned", int(owned)}}; }

TEST_F(Profile, KeepsTheAvatarAfterARefusal) {
    const std::string before = PD::user.headUrl;
    Panels::open("ChangeHeadPanel");
    driver.wait(1);
    // Picks an avatar that isn't worn yet. If the player already wears 0.png, which is cell_0,
    // tapping that cell would change nothing and prove nothing.
    const std::string cell = before.ends_with("/0.png") ? "avatars/cell_1" : "avatars/cell_0";
    app.script("modifyUserInfo", {.body = {{"code", 5}, {"message", "不行"}}});
    ASSERT_TRUE(driver.tap(cell)) << driver.why();
    driver.wait(1);
    EXPECT_EQ(PD::user.headUrl, before);
    EXPECT_FALSE(driver.shown(cell + "/State_inUse"));
    // Without the scripted refusal the same tap must now work, so the refusal may not leave the
    // cell or the request blocked.
    app.clearScripts();
    ASSERT_TRUE(driver.tap(cell)) << driver.why();
    driver.wait(1);
    EXPECT_NE(PD::user.headUrl, before);
    EXPECT_TRUE(driver.shown(cell + "/State_inUse"));

    // Players can't wear a picture that they haven't uploaded.
    bool worn = true;
    // `worn` starts as true, so the check below also fails if no reply comes at all.
    AM::modifyUserInfo({.avatar = "http://elsewhere/a.png", .avatarType = 2},
                       [&](const Reply& reply) { worn = reply.ok(); });
    driver.wait(1);
    EXPECT_FALSE(worn);
}

TEST_F(Profile, MarksAnEarnedAvatarAsNewUntilItIsWorn) {
    int64_t newAvatar = 0;
    // Asks for the hall's data and keeps the id of the newly earned avatar, which is 0 when there
    // is none.
    auto refresh = [&] {
        Machine::requestMsg("refresh_hall", Json::object(),
                            [&](const Reply& reply) { newAvatar = reply.data()["newAvatarTips"].integer(); });
        driver.wait(0.5);
    };
    // Following five players earns avatar 43005. The follows are written straight into the
    // account.
    change([](Json& account) {
        for (Resident who{1}; who.number <= 5; ++who.number) account.ensure("follows").push(who.accid());
    });
    refresh();
    EXPECT_EQ(newAvatar, 43005);
    // The test sent the request itself, so it also has to pass the id on to the player's data,
    // from which the red marks are shown.
    PD::setNewHeadId(int(newAvatar));
    open("");
    EXPECT_TRUE(driver.shown("HomePage/headNew"));
    ASSERT_TRUE(driver.tap("HomePage/head")) << driver.why();
    driver.wait(1);
    // cell_4 holds the new avatar. Its neighbour has no mark, so the mark belongs to one avatar
    // and not to the whole list.
    EXPECT_TRUE(driver.shown("avatars/cell_4/headNew"));
    EXPECT_FALSE(driver.shown("avatars/cell_3/headNew"));
    ASSERT_TRUE(driver.tap("avatars/cell_4")) << driver.why();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("avatars/cell_4/State_inUse"));
    EXPECT_FALSE(driver.shown("avatars/cell_4/headNew"));
    // Wearing the avatar must also clear the mark on the server, or the next refresh would bring
    // it back.
    refresh();
    EXPECT_EQ(newAvatar, 0);
}

TEST_F(Profile, WearsAFrameAfterALostReply) {
    Panels::open("ChangeHeadPanel", {{"tab", 2}});
    driver.wait(1);
    ASSERT_TRUE(driver.tap("frames/cell_1")) << driver.why();
    // No number of times is given, so repeated requests are dropped too, until the scripts are
    // cleared. After 60 seconds the game must have given up, kept frame 41000 and made the button
    // usable again.
    app.script("setHeadBox", {.action = ServerScript::Action::drop});
    ASSERT_TRUE(driver.tap("Button_use")) << driver.why();
    driver.wait(60);
    EXPECT_EQ(PD::user.picFrameId, 41000);
    app.clearScripts();
    ASSERT_TRUE(driver.tap("Button_use")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(PD::user.picFrameId, 41001);
    EXPECT_EQ(account()["user"]["picFrameId"], 41001);
}

TEST_F(Profile, KeepsAWornFrameThatWasRenewed) {
    auto serve = [this](int left) {
        app.script("headBoxList",
                   {.body = {{"code", 0}, {"data", {{"list", Json::list({frame(41001, left), frame(41000, -1)})}}}}});
    };
    struct Case {
        int left, worn;
    };
    // `left` is what the second list says about frame 41001. With 100 seconds or no end it must
    // stay on, although the first list gave it only 3. With 3 again it runs out during the wait of
    // 6 seconds, and the game goes back to 41000.
    for (const Case& c : {Case{100, 41001}, {-1, 41001}, {3, 41000}}) {
        serve(3);
        AM::getHeadBoxList();
        driver.wait(0.5);
        // Puts the frame on in the game alone, without asking the server.
        PD::setHeadBox(41001, -1);
        serve(c.left);
        Panels::open("ChangeHeadPanel", {{"tab", 2}});
        driver.wait(6);
        EXPECT_EQ(PD::user.picFrameId, c.worn) << c.left;
        ASSERT_TRUE(driver.tap("ChangeHeadPanel/btn_close")) << driver.why();
        driver.wait(1);
    }
}

// Enters a score dated seven days back, in milliseconds, and then closes the periods that have
// ended. This hands out last week's prizes, among them the lent frame and the lent avatar that the
// two tests below take off.
void winLastWeeksBoard(LocalServer& server) {
    addScore(server.account(PD::user.accid), "endless", 9'000, server.now() - 7 * 24 * 3600'000LL);
    Call call = callOnBehalfOf(server, PD::user.accid);
    closeEndedPeriods(call);
}

TEST_F(Profile, TakesOffALentFrameWhenItExpires) {
    constexpr int kLaurel = 41009;
    app.runOnServer(winLastWeeksBoard);
    AM::getHeadBoxList();
    driver.wait(1);
    auto frame = [&] {
        return *std::ranges::find(PD::headBoxData, kLaurel, [](const Json& record) { return record["id"].integer(); });
    };
    // The prize is lent for a week, 604800 seconds. The 5 seconds allow for the time that has
    // passed since it was given.
    EXPECT_NEAR(frame()["surplus_time"].number(), 7 * 24 * 3600, 5);
    Machine::requestMsg("setHeadBox", {{"propId", kLaurel}}, [](const Reply& reply) { EXPECT_TRUE(reply.ok()); });
    driver.wait(1);
    EXPECT_EQ(account()["user"]["picFrameId"], kLaurel);
    // The end is stored in seconds since 1970, so 1 is long past. The next userInfo must both
    // report frame 41000 and store it in the account.
    change([](Json& account) { account.ensure("lentFrames").set(std::to_string(kLaurel), 1); });
    Machine::requestMsg("userInfo", {}, [](const Reply& reply) { EXPECT_EQ(reply.data()["picFrameId"], 41000); });
    driver.wait(1);
    EXPECT_EQ(account()["user"]["picFrameId"], 41000);
}

TEST_F(Profile, TakesOffALentAvatarWhenItExpires) {
    constexpr int kPig = 43011;
    app.runOnServer(winLastWeeksBoard);
    AM::getHeadList();
    driver.wait(1);
    const Json& avatars = PD::headListData["list"];
    const Json pig = *std::ranges::find(avatars, kPig, [](const Json& avatar) { return avatar["id"].integer(); });
    EXPECT_EQ(pig["owned"], 1);
    // An avatar is worn by sending the path of its picture, not its id as with a frame.
    SocketClient::sendData({.key = Messages::ChangeUserParams, .value = {{"headUrl", pig["imgPath"]}}});
    driver.wait(1);
    // Lent avatars are kept in lentFrames too, under their id. The clock gives milliseconds, so it
    // is divided by 1000 before the 8 seconds are added.
    change([](Json& account) { account.ensure("lentFrames").set(std::to_string(kPig), Clock::millis() / 1000 + 8); });
    EXPECT_EQ(driver.play("push login {}", std::cout), "");
    // The avatar must still be worn once the game is back in the hall. Otherwise the check after
    // the wait could pass without the avatar ever running out there.
    ASSERT_TRUE(driver.waitUntil([&] { return app.state() == "hall" && PD::user.headUrl == pig["imgPath"].text(); }));
    // Outlasts the 8 seconds. Nothing is tapped or requested here, so the game has to notice the
    // end by itself.
    driver.wait(10);
    EXPECT_EQ(PD::user.headUrl, SET::host + PM.defaultHeadId);
}

TEST_F(Profile, ListsOwnedFramesFirst) {
    const Json list = Json::list({frame(41012, 0, false), frame(41003, 0, false), frame(41030, 100), frame(41010, 90),
                                  frame(41005, -1), frame(41000, 0)});
    app.script("headBoxList", {.body = {{"code", 0}, {"data", {{"list", list}}}}});
    AM::getHeadBoxList();
    driver.wait(0.5);
    Panels::open("ChangeHeadPanel", {{"tab", 2}});
    driver.wait(1);
    std::vector<int64_t> order;
    for (const Json& record : PD::headBoxData) order.push_back(record["id"].integer());
    // Owned frames come first and the others after them, each group by rising id. The expired
    // 41000 still counts as owned and so stays in front.
    EXPECT_EQ(order, (std::vector<int64_t>{41000, 41005, 41010, 41030, 41003, 41012}));
    // cell_0 is owned with 0 seconds left, so it is expired. cell_1 has no end and cell_2 has 90
    // seconds, so neither is marked. cell_4 also has 0 seconds but isn't owned, so it shows the
    // lock and not the expiry.
    for (const auto& [cell, expected] : {std::pair{0, "expired"}, {1, ""}, {2, ""}, {4, "lock"}})
        for (const char* state : {"expired", "lock"})
            EXPECT_EQ(driver.shown("frames/cell_" + std::to_string(cell) + "/State_" + state),
                      std::string(state) == expected)
                << cell << state;
    ASSERT_TRUE(driver.tap("frames/cell_2")) << driver.why();
    EXPECT_TRUE(driver.shown("Button_use"));
    EXPECT_TRUE(driver.text("ChangeHeadPanel/time").starts_with("使用时间：")) << driver.text("ChangeHeadPanel/time");
}
}  // namespace
