// Tests further pages and windows of the profile: titles, honours, album, wardrobe, voice, visitors and guards.
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "server/features/Matches.h"
#include "server/Residents.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "tests/logged_in.h"

namespace {
// Drives the profile's pages and windows through taps and drags, then checks what they show and
// what the server has stored. A test first prepares the server, by changing the account or by
// scripting a reply, and opens the page afterwards, so that the page loads the prepared data.
// open() leads to a tab of the player's own profile or of another's, and answer() replaces the
// reply to one link. Where requests are counted, countSent() is also called just before the
// action, so that earlier requests don't count.
struct ProfilePages : LoggedIn {
    const std::string other = Resident{7}.accid();
    // An empty accid stands for the player's own profile. Tab 1 is open from the start and needs
    // no tap. A failed ASSERT leaves only this method, so the calling test goes on.
    void open(const std::string& accid, int tab) {
        AM::openUserInfoPanel(accid);
        driver.wait(1);
        if (tab > 1) {
            ASSERT_TRUE(driver.tap("UserInfoPanel/tab_" + std::to_string(tab))) << driver.why();
        }
        driver.wait(1);
    }
    void answer(const std::string& link, const Json& data) {
        app.script(link, {.body = {{"code", 0}, {"data", data}}});
    }
    // Lists the ids in the order of their slots, each followed by a space, so an expected text
    // ends with a space too.
    std::string shownTitles() {
        std::string ids;
        const Json mine = account();
        for (const Json& id : mine["titles"]["shown"]) ids += id.text() + " ";
        return ids;
    }
};

TEST_F(ProfilePages, SwapsAndRemovesShownTitles) {
    open("", 1);
    // Three titles are shown at first, so the third icon is there and a fourth isn't.
    EXPECT_TRUE(driver.shown("chIcon3"));
    EXPECT_FALSE(driver.shown("chIcon4"));
    ASSERT_TRUE(driver.tap("chIcon1")) << driver.why();
    driver.wait(1);
    ASSERT_EQ(shownTitles(), "42007 42005 42009 ");
    // The drag carries the first title onto the third: the two change places and the middle one
    // stays.
    ASSERT_TRUE(driver.drag("slot_1", {530, 0})) << driver.why();
    driver.wait(1);
    EXPECT_EQ(shownTitles(), "42009 42005 42007 ");
    ASSERT_TRUE(driver.drag("slot_1", {0, -82})) << driver.why();  // no title is there
    driver.wait(1);
    EXPECT_EQ(shownTitles(), "42009 42005 42007 ");

    ASSERT_TRUE(driver.tap("slot_1")) << driver.why();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("slot_1/effectOn"));
    countSent();
    // Neither tap may send a request: the first title's animation is already on.
    driver.tap("slot_1");
    driver.tap("slot_2");  // has no animation
    driver.wait(1);
    EXPECT_EQ(countSent()["link set_title_effect"], 0);
    EXPECT_EQ(account()["titles"]["effect"], 42009);

    ASSERT_TRUE(driver.touch("list_1/cell_3/card", TouchPhase::began)) << driver.why();
    EXPECT_EQ(driver.text("ModifyTitle/bubble"), "完成100场对局");  // how to get it
    EXPECT_TRUE(driver.shown("ModifyTitle/bubble"));
    driver.touch("list_1/cell_3/card", TouchPhase::ended);
    EXPECT_FALSE(driver.shown("ModifyTitle/bubble"));

    // Takes 42005 out of the middle. The rest close up, so once the window is closed, the third
    // icon is gone from the profile.
    ASSERT_TRUE(driver.tap("list_1/cell_3/btn_take")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(shownTitles(), "42009 42007 ");
    ASSERT_TRUE(driver.tap("ModifyTitle/btn_close")) << driver.why();
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("chIcon3"));
}

TEST_F(ProfilePages, ShowsAtMostEightDrawableTitles) {
    auto title = [](int id, int left, bool isShown) -> Json {
        return {{"id", id},   {"icon", id},           {"name", "称号"},
                {"owned", 1}, {"surplus_time", left}, {"showtime", int(isShown)}};
    };
    // 41999 stands in both lists but must not get a cell, so 42001 is the only one in list_1.
    Json shown = Json::list({title(41999, -1, true)}),
         all = Json::list({title(42001, 2, false), title(41999, -1, false)});
    for (int id : {42002, 42003, 42005, 42007, 42008, 42009, 42010, 42011}) shown.push(title(id, -1, true));
    answer("titleList", {{"showList", shown}, {"list", all}, {"effectTitleId", 0}});
    Panels::open("ModifyTitle");
    driver.wait(0.5);
    countSent();
    EXPECT_FALSE(driver.shown("list_1/cell_1"));
    // Eight shown titles are the limit, so putting up 42001 must send nothing.
    ASSERT_TRUE(driver.tap("list_1/cell_0/btn_put")) << driver.why();
    driver.wait(0.2);
    EXPECT_EQ(countSent()["link title_set_up"], 0);
    // When the title expires, the game loads the list again, once.
    app.clearScripts();
    // Six seconds outlast the 2 seconds left to 42001. The scripted list has to be gone by then,
    // as it would hand out 2 seconds again and cause more loads.
    driver.wait(6);
    EXPECT_EQ(countSent()["link titleList"], 1);
}

// A new text for the time left must not restart the animation.
TEST_F(ProfilePages, KeepsATitlesAnimationWhileItsTimeRuns) {
    change([](Json& account) {
        // 5000 seconds, given in milliseconds, are 1 hour 23 minutes, which is shown as whole
        // hours.
        account.set("titles", {{"until", {{"42008", Clock::millis() + 5000 * 1000}}}, {"shown", Json::list()}});
    });
    Panels::open("ModifyTitle");
    driver.wait(0.5);
    const std::string cell = "list_1/cell_5";
    EXPECT_EQ(driver.text(cell + "/time"), "1小时");
    Node* icon = driver.node(cell + "/moving");
    ASSERT_TRUE(icon && !icon->children().empty());
    // The weak reference doesn't keep the node alive, so it becomes null if the icon's content is
    // built anew.
    const Weak<Node> moving(icon->children().front().get());
    driver.wait(3);
    EXPECT_TRUE(moving.get());
}

TEST_F(ProfilePages, ShowsMoreGuardsAndGiftsOnWideScreens) {
    Json guards = Json::object(), gifts = Json::list();
    // Nine are more than the widest window shows, so the width alone sets the number.
    for (int i = 1; i <= 9; ++i) {
        guards.set(Resident{i}.accid(), i);
        gifts.push({{"accid", other}, {"propId", 40001}, {"propNum", 1}, {"addtime", i}});
    }
    change([&](Json& account) {
        account.set("guards", guards).set("gifts", {{"received", gifts}, {"given", Json::list()}});
    });
    struct Case {
        int width, guards, gifts;
    };
    for (const Case& c : {Case{1334, 3, 4}, {1634, 5, 5}, {2400, 6, 7}}) {
        Stage::setWindowSize(c.width, 750);
        open("", 1);
        EXPECT_TRUE(driver.shown("guardCell" + std::to_string(c.guards))) << c.width;
        EXPECT_FALSE(driver.shown("guardCell" + std::to_string(c.guards + 1))) << c.width;
        EXPECT_TRUE(driver.shown("giftIcon_" + std::to_string(c.gifts))) << c.width;
        EXPECT_FALSE(driver.shown("giftIcon_" + std::to_string(c.gifts + 1))) << c.width;
    }
    // The window size is static and would outlast this test, so it must be set back. The checks
    // above don't leave the test on failure, so this line is reached.
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
}

TEST_F(ProfilePages, ShowsHonoursWhenTheyHaveLoaded) {
    struct Case {
        int64_t grams;
        const char* text;
    };
    // The borders of the units: 1000 stays in grams, 1001 becomes 1.00 kilograms, and 999999 is
    // rounded to 1000.00 kilograms without moving on to tonnes, which start at exactly 1000000.
    for (const Case& c : {Case{1000, "1000.00克"}, {1001, "1.00千克"}, {999999, "1000.00千克"}, {1000000, "1.00吨"}}) {
        app.script("devour_pattern",
                   {.action = ServerScript::Action::delay,
                    .body = {{"code", 0},
                             {"data", {{"matchInfo", {{"icon", 10001}, {"name", "蛇蛋Ⅲ"}, {"maxWeight", c.grams}}}}}},
                    .seconds = 3});
        open("", 3);
        // open() takes about 2 seconds, so the reply, delayed by 3, isn't there yet and the page
        // shows its placeholders.
        EXPECT_EQ(driver.text("page_4/total_4"), "0");
        EXPECT_FALSE(driver.shown("page_4/now"));
        ASSERT_TRUE(driver.tap("mode_1")) << driver.why();
        driver.wait(2);
        EXPECT_FALSE(driver.shown("page_4"));  // the chosen tab stays open
        ASSERT_TRUE(driver.tap("mode_4")) << driver.why();
        // Far shorter than the reply's delay, so the total must come from the reply that arrived
        // while the page was hidden, not from a new request.
        driver.wait(0.2);
        EXPECT_EQ(driver.text("page_4/total_4"), c.text);
        EXPECT_TRUE(driver.shown("page_4/now"));
    }
}

TEST_F(ProfilePages, CountsMatchesInTheHonours) {
    const Json before = account()["honours"]["team"];
    // The room has the same id, 7, as the match settled below, so that the result belongs to a
    // match the player is in.
    change([](Json& account) { account.set("room", {{"id", 7}, {"model", "rank"}, {"battle", Json::list()}}); });
    app.runOnServer([](LocalServer& server) {
        server.schedule(PD::user.accid, kSettleMatchLink,
                        {{"roomId", 7},
                         {"status", "1"},
                         {"fightModel", 1},
                         {"place", 1},
                         {"mvp", true},
                         {"kill", 30},
                         {"len", 10},
                         {"titles", Json::list({2, 5})}});
    });
    driver.wait(1);
    const Json after = account()["honours"]["team"];
    EXPECT_EQ(after["played"].integer(), before["played"].integer() + 1);
    EXPECT_EQ(after["mvp"].integer(), before["mvp"].integer() + 1);
    // These two are records and not sums: 30 kills set a new one, while a length of 10 leaves the
    // old one standing.
    EXPECT_EQ(after["mostKills"], 30);
    EXPECT_EQ(after["longest"], before["longest"]);
    EXPECT_EQ(after["titles"]["5"].integer(), before["titles"]["5"].integer() + 1);
}

TEST_F(ProfilePages, ReviewsAddedPhotos) {
    open("", 2);
    constexpr int kPassed = 0, kRejected = -2021, kPending = -2022;  // results of a review
    // The account's review value decides how the next photo fares. The cell after the last photo
    // adds one: with 2 photos, cells 0 and 1 hold them and cell_2 is tapped.
    auto addPhoto = [this](int review) {
        change([review](Json& account) { account.set("review", review); });
        ASSERT_TRUE(driver.tap("film/cell_" + std::to_string(account()["album"].size()))) << driver.why();
        driver.wait(2);
    };
    addPhoto(kPassed);
    EXPECT_TRUE(driver.shown("picture"));
    EXPECT_FALSE(driver.shown("review"));
    addPhoto(kPending);
    EXPECT_TRUE(driver.shown("review"));
    countSent();
    ASSERT_TRUE(driver.tap("btn_delete")) << driver.why();
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("PhotoDeletePanel"));  // not during the review
    addPhoto(kRejected);
    EXPECT_TRUE(driver.shown("film/cell_2/rejected"));
    EXPECT_EQ(driver.text("reviewText"), "图片没有通过审核");
    // Kept to show that the right photo goes: once the first is deleted, the second must be at
    // index 0. The rejected photo is stored too, so 2 of 3 remain.
    const Json second = account()["album"][1];
    ASSERT_TRUE(driver.drag("film", {0, -500})) << driver.why();  // the strip has moved to the new photo
    driver.wait(1);
    ASSERT_TRUE(driver.tap("film/cell_0")) << driver.why();
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("btn_delete")) << driver.why();
    driver.wait(1);
    ASSERT_TRUE(driver.tap("PhotoDeletePanel/btn_ok")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(account()["album"].size(), 2u);
    EXPECT_EQ(account()["album"][0], second);
}

TEST_F(ProfilePages, RefusesFilesThatWereNotUploaded) {
    for (const char* file : {"http://elsewhere/a.png", "", "../a.png"}) {
        // Stays 0 if no reply comes, which fails the check too. The callback writes to this
        // variable, so the reply must come within the round's wait.
        int code = 0;
        Machine::requestMsg("resource_review", {{"scene", 2}, {"filePath", file}},
                            [&](const Reply& reply) { code = int(reply["code"].integer()); });
        driver.wait(0.5);
        EXPECT_GT(code, 0) << file;
    }
    EXPECT_EQ(account()["album"].size(), 0u);
}

// The first photo arrives after the player has chosen the second one. It is not shown, and can't be deleted.
TEST_F(ProfilePages, ShowsOnlyTheChosenPhoto) {
    Json album = Json::list();
    for (int photo : {0, 1}) album.push({{"url", "{host}/photo/" + std::to_string(photo) + ".png"}});
    change([&](Json& account) { account.set("album", album); });
    app.script("/photo/0.png", {.action = ServerScript::Action::delay, .seconds = 3});
    app.script("/photo/1.png", {.action = ServerScript::Action::delay, .seconds = 6});
    open("", 2);
    ASSERT_TRUE(driver.tap("film/cell_1")) << driver.why();
    // Long enough for photo 0 to arrive and too short for photo 1, so nothing may be shown yet.
    driver.wait(3);
    EXPECT_FALSE(driver.shown("picture"));
    EXPECT_FALSE(driver.shown("btn_delete"));
    driver.wait(4);
    EXPECT_TRUE(driver.shown("picture"));
    auto* screen = dynamic_cast<ScrollView*>(driver.node("screen"));
    ASSERT_TRUE(screen);
    EXPECT_EQ(screen->innerSize().width, 840);
    ASSERT_TRUE(driver.tap("film/cell_0")) << driver.why();
    driver.wait(1);
    // The drift is measured between two moments, so its start doesn't matter: -24 in 2 seconds is
    // 0.2 a tick.
    const double x = screen->offset().x;
    driver.wait(2);
    EXPECT_NEAR(screen->offset().x - x, -24, 0.5);  // in 120 ticks, because the photo is wider than the screen
}

TEST_F(ProfilePages, FillsTheScreenWithEachServerPhoto) {
    Json album = Json::list();
    for (int photo : {0, 1, 2}) album.push({{"url", "{host}/photo/" + std::to_string(photo) + ".png"}});
    change([&](Json& account) { account.set("album", album); });
    open("", 2);
    for (int photo : {0, 1, 2}) {
        ASSERT_TRUE(driver.tap("film/cell_" + std::to_string(photo))) << driver.why();
        driver.wait(1);
        ASSERT_TRUE(driver.shown("picture")) << photo;
        const Node* picture = driver.node("picture");
        const Size screen = driver.node("screen")->size();
        // Both sides must be covered, so the larger scale counts. A 400x200 photo on a 300x300
        // screen needs 1.5; with 0.75 it would fit in but be only 150 high.
        EXPECT_GE(picture->width() * picture->scaleX(), screen.width) << photo;
        EXPECT_GE(picture->height() * picture->scaleY(), screen.height) << photo;
    }
}

TEST_F(ProfilePages, DeletesAMissingPhoto) {
    change([](Json& account) {
        account.set("album", Json::list({{{"url", "{host}/photo/0.png"}}, {{"url", "{host}/upload/gone.png"}}}));
    });
    open("", 2);
    ASSERT_TRUE(driver.tap("film/cell_1")) << driver.why();
    driver.wait(6);
    EXPECT_TRUE(driver.shown("lost"));
    ASSERT_TRUE(driver.tap("btn_delete")) << driver.why();
    driver.wait(1);
    ASSERT_TRUE(driver.tap("PhotoDeletePanel/btn_ok")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(account()["album"].size(), 1u);
    EXPECT_TRUE(driver.shown("picture"));
    // Waits as long as the missing photo was given above, in case its failure is still reported
    // after the deletion.
    driver.wait(6);
    EXPECT_FALSE(driver.shown("lost"));
}

TEST_F(ProfilePages, CountsPlaysOfOtherPlayersVoices) {
    open("", 1);
    ASSERT_TRUE(driver.tap("voiceBtn")) << driver.why();
    driver.wait(1);
    EXPECT_FALSE(account()["voice"]["url"].text().empty());
    // Listening to one's own voice doesn't count as a play.
    ASSERT_TRUE(driver.tap("voiceBtn2")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(account()["voice"]["plays"].integer(), 0);

    app.runOnServer([this](LocalServer& server) {
        // Starts at 4 plays, so hearing it once must show 5.
        server.account(other).set("voice",
                                  {{"url", "{host}/voice/1.mp3"}, {"state", 1}, {"seconds", 12}, {"plays", 4}});
    });
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    open(other, 1);
    EXPECT_FALSE(driver.shown("voiceBtn"));
    EXPECT_EQ(driver.text("voiceTime"), "12''");
    ASSERT_TRUE(driver.tap("voiceBtn2")) << driver.why();
    driver.wait(0.5);
    EXPECT_EQ(driver.text("voiceText"), "语音播放 5");
    auto closeStopsTheVoice = [this] {
        // The result is dropped, so that only lines sent from the closing on are searched.
        app.sent();
        Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
        driver.wait(0.5);
        bool stopped = false;
        for (const std::string& line : app.sent())
            stopped |= line.find("setRecording") != line.npos && line.find("\"isPlay\":0") != line.npos;
        return stopped;
    };
    EXPECT_TRUE(closeStopsTheVoice());

    // The voice is also stopped if the phone hasn't reported yet that it plays.
    app.phone().script("setRecording", {.behavior = PhoneScript::Behavior::delay, .seconds = 3, .times = 1});
    open(other, 1);
    // The profile is closed right after this tap, with no wait, while the phone's answer is held
    // back for 3 seconds.
    ASSERT_TRUE(driver.tap("voiceBtn2")) << driver.why();
    EXPECT_TRUE(closeStopsTheVoice());
}

// On iOS. On Android, the phone pauses the music itself.
TEST_F(ProfilePages, PausesTheMusicWhileAVoicePlays) {
    app.phone().options().platform = Platform::ios;
    app.runOnServer([this](LocalServer& server) {
        server.account(other).set("voice", {{"url", "{host}/voice/1.mp3"}, {"state", 1}, {"seconds", 3}});
    });
    PM.isPlayMusic = true;
    AM::playMusic("sound/bg.mp3", true, true);
    open(other, 1);
    const std::string before = Sound::currentMusic();
    // With no music before, the last check would compare two empty texts and prove nothing.
    EXPECT_NE(before, "");
    ASSERT_TRUE(driver.tap("voiceBtn2")) << driver.why();
    driver.wait(0.5);
    EXPECT_EQ(Sound::currentMusic(), "");
    // Outlasts the voice's 3 seconds, after which the same music must be back.
    driver.wait(5);
    EXPECT_EQ(Sound::currentMusic(), before);
}

TEST_F(ProfilePages, ListsVisitorsAndGuards) {
    app.runOnServer([this](LocalServer& server) {
        // Two visits by the same player count as one visitor, so text1 shows 1.
        for (const char* link : {"centIndex", "centIndex", "spot_guard"})
            server.scheduleResident(other, 1, link, {{"_accid", PD::user.accid}});
    });
    driver.wait(3);
    Panels::open("VistorRecrdPanel");
    driver.wait(1);
    EXPECT_EQ(driver.text("text1"), "1");
    EXPECT_TRUE(driver.text("VistorRecrdPanel/cell_0").find(Resident{7}.nickname()) != std::string::npos);
    ASSERT_TRUE(driver.tap("VistorRecrdPanel/close")) << driver.why();
    Panels::open("GuardRecrdPanel");
    driver.wait(1);
    countSent();
    ASSERT_TRUE(driver.tap("GuardRecrdPanel/cell_0/heart")) << driver.why();
    driver.tap("GuardRecrdPanel/cell_0/heart");
    driver.wait(1);
    EXPECT_EQ(countSent()["link spot_guard"], 1);
    EXPECT_TRUE(driver.shown("GuardRecrdPanel/cell_0/lit"));
}

TEST_F(ProfilePages, LeavesOutUnknownItemsInTheWardrobe) {
    answer("userinfo_skin_list",
           {{"skins",
             Json::list({{{"id", 1}, {"lv", 1}}, {{"id", 2}, {"lv", 3}, {"name", "草莓(皮肤)"}}, {{"id", 987654}}})}});
    open("", 4);
    // Neither the unknown id 987654 nor skin 1 is counted, which leaves only skin 2. Its name
    // loses the suffix in brackets.
    EXPECT_EQ(driver.text("SkinPanel/tab_1/title"), "皮肤(1)");
    EXPECT_EQ(driver.text("SkinPanel/cell_0/Text_name"), "草莓");
    ASSERT_TRUE(driver.tap("SkinPanel/tab_3")) << driver.why();
    driver.wait(0.5);
    EXPECT_TRUE(driver.shown("empty_3"));
}
}  // namespace
