// Tests the phone of the desktop game together with a server, but without the game.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <SDL.h>

#include "engine/base/Clock.h"
#include "engine/Engine.h"
#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "engine/scene/Events.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Schedule.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "server/LocalServer.h"
#include "shell/DesktopShell.h"
#include "tests/server_host.h"

namespace {
using testing::ElementsAre;
using testing::HasSubstr;
using Behavior = PhoneScript::Behavior;

// Runs the desktop phone and a server in one process and checks replies, notices and pages. send()
// wraps an action in the envelope that the shell expects, and link() does so for a link of the
// server; `received` collects what comes back. Web requests don't reach the network, because the
// fixture routes them to `reachedServer`. Replies arrive only while the engine ticks, 60 times a
// second, so a test sends, ticks and then reads. start() replaces the shell like a restart of the
// program, and with showPages the test answers its pages by tap().
struct Phone : testing::Test {
    Engine engine{{.headless = true, .silent = true}};
    // The server takes its time and its delays from the engine, so ticks and changes of the clock
    // move it too.
    LocalServer server{{.nowMillis = Clock::millis, .later = Loop::postAfter, .httpPort = 7000}};
    LocalServer* reachedServer = &server;  // the one that answers at the phone's address
    Ref<Node> scene = make<Node>();
    std::vector<std::string> received;  // notices and replies, in order
    std::string lastRequestBody;
    // Declared last and therefore destroyed first, while the scene, the server and the engine
    // still exist.
    std::unique_ptr<DesktopShell> shell;

    Phone() {
        // Takes every request, also those to foreign addresses, which get an empty reply. No test
        // depends on a real connection.
        Http::setRoute([this](const HttpRequest& request, std::function<void(HttpReply)> done) {
            const std::string serverAddress = "http://127.0.0.1:7000";
            lastRequestBody = request.body;
            if (request.url.rfind(serverAddress, 0) != 0) {
                Loop::postAfter(0, [done] { done({}); });
                return true;
            }
            const auto reply = [done](const WebReply& answer) {
                // Posted to the loop instead of called directly, so that a reply can't arrive
                // before the phone's own call has returned; after() relies on this. The answer is
                // copied into the lambda, because the reference may not outlive the call.
                Loop::postAfter(0, [=] { done({.status = answer.status, .body = answer.bytes()}); });
            };
            // The server gets only the path, without the address in front.
            reachedServer->handleHttp(request.method, request.url.substr(serverAddress.size()), request.body, reply);
            return true;
        });
        start({});
        Stage::run(scene);
        // Records them as "BACK" and "FORE".
        for (const char* notice : {"APP_ENTER_BACKGROUND_EVENT", "APP_ENTER_FOREGROUND_EVENT"})
            Events::listen(scene, notice,
                           [=, this](const Event&) { received.push_back(std::string(notice).substr(10, 4)); });
        engine.tick();
    }
    void start(PhoneOptions options) {
        // The old shell must go first. Without this line, the new one would be built while the old
        // one still exists, because the assignment comes last.
        shell.reset();
        shell = std::make_unique<DesktopShell>(options);
    }

    // Returns whether the shell accepts the action. The reply comes later through the callback,
    // and notices may come before it.
    bool send(const std::string& method, Json params = Json::object(), const std::string& url = "") {
        params.set("needEncryptRequest", true).set("needDecryptResult", true).set("extraEncryptType", 0);
        Json envelope{{"method", method}, {"url", url}, {"params", params}, {"isRemove", true}};
        return shell->postMessage(envelope.dump(), [this](const std::string& reply) { received.push_back(reply); });
    }
    bool link(const std::string& name, Json params = Json::object()) {
        // The phone puts the server's address in place of {host}.
        return send("nativeRequest_v2", std::move(params), "{host}/link/" + name);
    }
    // Returns what the phone sends within some ticks. It must not send anything during the call itself.
    std::vector<std::string> after(int ticks = 6) {
        // Something left over from an earlier step fails here, so a test has to read or clear
        // `received` before it calls after(). The exchange leaves the list empty for the next
        // call.
        EXPECT_THAT(received, ElementsAre());
        engine.tick(ticks);
        return std::exchange(received, {});
    }
    // The center in world coordinates, so it can be touched wherever the node hangs in the scene.
    // A missing node fails the test, but the test goes on with a zero point.
    Vec2 middle(const std::string& name) {
        Node* node = scene->find(name);
        EXPECT_TRUE(node) << name;
        return node ? node->worldPoint({node->size().width / 2, node->size().height / 2}) : Vec2{};
    }
    // Touches at once, even if a page doesn't accept clicks yet, and gives it three ticks to
    // react. The tests for accidental taps need this variant.
    void tap(Vec2 point) {
        Input::touch(0, TouchPhase::began, point);
        Input::touch(0, TouchPhase::ended, point);
        engine.tick(3);
    }
    void tap(const std::string& name) {  // waits until the page accepts the tap
        const Vec2 point = middle(name);
        while (Input::isClickBlocked(point)) engine.tick();
        tap(point);
    }
};
}  // namespace

TEST_F(Phone, AllActionsAnswerOnce) {
    // Some action may want to quit. With an empty handler there is nothing to call, and the loop
    // can go on.
    shell->quit = {};
    int actions = 0;
    const Json links = Files::readJson("tables/links.json")["links"];
    for (const auto& [name, row] : links.members()) {
        // Rows without a method aren't actions of the phone. commonFunc has no single reply,
        // because the game uses it to listen for notices.
        if (!row.has("method") || name == "commonFunc") continue;
        ++actions;
        ASSERT_TRUE(shell->hasAction(name)) << name;
        for (Behavior behavior : {Behavior::reply, Behavior::refuse}) {
            // Refuses a single call, so the script is used up before the next action.
            if (behavior == Behavior::refuse) shell->script(name, {behavior, {}, 0, 1});
            EXPECT_TRUE(send(row["method"].text()));
            std::vector<std::string> answers = after(20);
            // Actions that cover the game also send these notices. They aren't replies, and only
            // replies are counted.
            std::erase(answers, "BACK");
            std::erase(answers, "FORE");
            ASSERT_EQ(answers.size(), 1u) << name;
            EXPECT_TRUE(Json::parse(answers[0]).exists()) << name;
        }
    }
    // Guards against a table that is empty or read wrongly, with which the loop would check
    // nothing.
    EXPECT_GT(actions, 40);
    // An unknown action and a broken envelope are rejected by the return value, not by a reply.
    EXPECT_FALSE(send("noSuchAction"));
    EXPECT_FALSE(shell->postMessage("{", {}));
}

TEST_F(Phone, SendsLinksToTheServer) {
    // The server answers even a link that it doesn't know with code 0 and empty data. The first
    // request also creates the player's account.
    EXPECT_TRUE(link("no_such_link", {{"a", 1}}));
    EXPECT_THAT(after(), ElementsAre(R"({"code":0,"message":"","data":{}})"));
    EXPECT_TRUE(server.hasPlayer(shell->accid()));

    server.script("no_such_link", {ServerScript::Action::fail, {}, 0, 1});
    link("no_such_link");
    EXPECT_THAT(after(), ElementsAre(R"({"code":-1,"message":"网络异常，请稍后再试"})"));
    // An unknown host, a file and an empty address all end in an ordinary error reply, so the game
    // never waits in vain.
    for (const char* address : {"http://nobody.invalid/x", "file:///etc/passwd", ""}) {
        send("nativeRequest_v2", {}, address);
        EXPECT_THAT(after(), ElementsAre(HasSubstr(R"("code":-1)"))) << address;
    }
}

// The server drops the request, so only the phone's own time limit can end it. The limit counts
// time in the foreground: 10 seconds pass before the pause and 4 after it without a reply, and
// within the next 2 seconds the error comes, between 14 and 16 seconds in total.
TEST_F(Phone, RequestTimeoutsPauseInTheBackground) {
    server.script("lost", {ServerScript::Action::drop});
    link("lost");
    engine.tick(10 * 60);
    Loop::enterBackground();
    // Lets the clock jump by a minute and also ticks for a minute, so that neither way of passing
    // time may count in the background.
    Clock::advance(60);
    engine.tick(60 * 60);
    Loop::enterForeground();
    EXPECT_THAT(std::exchange(received, {}), ElementsAre("BACK", "FORE"));
    EXPECT_THAT(after(4 * 60), ElementsAre());
    EXPECT_THAT(after(2 * 60), ElementsAre(HasSubstr(R"("code":-1)")));
    // The error is reported once, and nothing follows it.
    EXPECT_THAT(after(20 * 60), ElementsAre());
}

TEST_F(Phone, AdsPlayInTheBackground) {
    send("AD", {{"gameType", "vidfh"}});
    // The order matters: the game returns to the foreground before it learns the result of the ad.
    EXPECT_THAT(after(), ElementsAre("BACK", "FORE", R"({"result":0,"message":""})"));

    double before = Clock::now();
    // Four scripts wait in line, and each answers one ad: a late success, a refusal, silence and a
    // reply of its own.
    shell->script("AD", {Behavior::delay, {}, 30, 1});
    shell->script("AD", {Behavior::refuse, nullptr, 0, 1});
    shell->script("AD", {Behavior::never, {}, 0, 1});
    shell->script("AD", {Behavior::reply, {{"result", 7}}, 0, 1});
    for (const char* expected : {R"({"result":0,"message":""})", R"({"result":1,"message":"广告未看完，无法获得奖励"})",
                                 "", R"({"result":7})"}) {
        send("AD");
        // In the silent case not even BACK or FORE arrives, so the list is empty and stands for
        // "".
        std::vector<std::string> replies = after();
        EXPECT_EQ(replies.empty() ? "" : replies.back(), expected);
    }
    // The delay of 30 seconds passes on the clock, although each ad gets only 6 ticks.
    EXPECT_NEAR(Clock::now() - before, 30, 1);

    shell->options().ads = false;
    // Without ads the refusal comes at once, and the game doesn't leave the foreground.
    send("AD");
    EXPECT_THAT(after(), ElementsAre(R"({"result":1,"message":"暂时没有广告，请稍后再试"})"));
}

TEST_F(Phone, PushesReachTheGame) {
    // Registers the listener that receives the notices pushed below.
    send("commonFunc");
    // Without data, the notice has no "data" entry at all instead of an empty one.
    shell->push("networkChange", nullptr);
    shell->push("vad", 3);
    EXPECT_THAT(after(), ElementsAre(R"({"type":"networkChange"})", R"({"type":"vad","data":3})"));
    // The reply to the logout comes first, and then a notice sends the game to the login.
    send("logout");
    EXPECT_THAT(after(), ElementsAre("{}", R"({"type":"login"})"));
}

TEST_F(Phone, SendsTheAccountAndThePlatform) {
    start({.platform = Platform::ios, .package = "com.Quendel.morvaneyy", .release = false, .accid = "77"});
    send("getLogParameter");
    Json params = Json::parse(after().at(0));
    EXPECT_EQ(params["ttaccid"].text(), "77");
    EXPECT_EQ(params["pkgname"].text(), "com.Quendel.morvaneyy");
    // The opposite of the `release` option that was set to false above.
    EXPECT_TRUE(params["isDebug"].flag());
    EXPECT_TRUE(params["isPlayMusic"].flag());
    EXPECT_NE(params["login_token"].text(), "");
    // On Windows the shell offers no ads, so it rejects the action itself.
    start({.platform = Platform::windows});
    EXPECT_FALSE(send("AD"));
}

TEST_F(Phone, RemembersItsAccount) {
    start({.showPages = true});
    // The first start makes up an id, the second finds it again, and an id in the options takes
    // precedence over the remembered one.
    std::string first = shell->accid();
    EXPECT_GT(first.size(), 8u);
    start({.showPages = true});
    EXPECT_EQ(shell->accid(), first);
    start({.showPages = true, .accid = "5"});
    EXPECT_EQ(shell->accid(), "5");
}

TEST_F(Phone, ListsAllAccounts) {
    start({.showPages = true});
    const std::string first = shell->accid();
    // Eleven accounts are added to the first, so the list holds twelve and doesn't fit on one
    // page.
    for (int id = 1; id <= 11; ++id) start({.showPages = true, .accid = std::to_string(id)});
    for (const char* expected : {"10", "11"}) {  // the current account is the first choice, the previous one the second
        send("logout");
        engine.tick(3);
        tap("choice_2");
        EXPECT_EQ(shell->accid(), expected);
    }
    send("logout");
    engine.tick(3);
    // A page shows four accounts and then "more" as the fifth choice. With the latest first, the
    // pages hold 11 to 8, 7 to 4, and 3, 2, 1 and the first account, which is thus the fourth
    // choice on the third page.
    for (const char* next : {"choice_5", "choice_5", "choice_4"}) tap(next);
    EXPECT_EQ(shell->accid(), first);
}

TEST_F(Phone, NewAccountsNeedAConfirmation) {
    start({.showPages = true});
    const std::string first = shell->accid();
    send("logout");
    engine.tick(3);
    // With a single account, the second choice creates a new one, and the next page asks for
    // confirmation. Declining there or closing the list must keep the account.
    for (const char* next : {"choice_2", "choice_1", "choice_2", "close"}) {  // twice "new account" and back
        tap(next);
        EXPECT_EQ(shell->accid(), first);
    }
    tap("choice_2");
    tap("choice_2");
    EXPECT_NE(shell->accid(), first);
    EXPECT_FALSE(scene->find("choice_1"));
    EXPECT_EQ(received.back(), "{}");  // the game returns to the login
    send("logout");
    engine.tick(3);
    // Now another account exists, so the second choice leads back to it without a confirmation.
    tap("choice_2");
    EXPECT_EQ(shell->accid(), first);
}

// A page that has just appeared ignores taps for a while, so that the second half of a double tap
// doesn't answer it.
TEST_F(Phone, PagesIgnoreAccidentalSecondTaps) {
    start({.showPages = true});
    // Two pages wait in line. The first tap closes one, and the immediate second tap falls on the
    // other, which must stay open.
    for (int page = 0; page < 2; ++page) send("openAgeBox");
    engine.tick(3);
    const Vec2 point = middle("choice_1");
    tap(point);
    tap(point);
    EXPECT_TRUE(scene->find("choice_1"));
    tap("choice_1");
    EXPECT_FALSE(scene->find("choice_1"));

    auto buy = [this] { send("pay", {{"productId", 4}, {"price", "68"}}); };
    buy();
    engine.tick(3);
    // Remembers where the button for paying lies, so that the test can put a button of the game at
    // the same place.
    const Vec2 pay = middle("pay");
    tap("cancel");
    Node* buyButton = scene->add<Node>();  // a button without a price
    buyButton->setPosition(pay);
    buyButton->setSize({100, 100});
    buyButton->onClick(buy);
    // This tap opens the payment page right under the finger. 3 + 40 = 43 ticks later a tap is
    // still ignored, and after 3 + 20 more it is accepted.
    tap(pay);
    engine.tick(40);
    tap(pay);
    EXPECT_TRUE(scene->find("pay"));
    engine.tick(20);
    tap(pay);
    EXPECT_FALSE(scene->find("pay"));
}

TEST_F(Phone, AccountsShowTheirNicknames) {
    start({.showPages = true});
    const std::string first = shell->accid();
    // Returns a choice's title, and then switches to the previous account, or to a new one if there is no other.
    auto titleOf = [&](const char* choice) {
        send("logout");
        engine.tick(3);
        const std::string title = scene->find<Button>(choice)->title()->text();
        tap("choice_2");
        // The second choice is still there only if the page for confirming a new account has
        // opened.
        if (scene->find("choice_2")) tap("choice_2");  // a new account must be confirmed
        return title;
    };
    link("userInfo");
    after();
    // Delays the reply by a second, so that the account is switched while the request is still
    // under way.
    server.script("modifyUserInfo", {ServerScript::Action::delay, {}, 1, 1});
    link("modifyUserInfo", {{"nickname", "小青蛇"}});
    // The title still shows the default nickname, because the reply with the new one hasn't come
    // yet.
    EXPECT_THAT(titleOf("choice_1"), HasSubstr("小蛇"));
    engine.tick(90);  // the reply belongs to the account that has sent the request
    EXPECT_EQ(titleOf("choice_2"), "小青蛇（" + first + "）");
    server.account(first).ensure("user").set("nickname", "大青蛇").set("is_new", false);
    link("userInfo");
    engine.tick(6);
    // The nickname learned from userInfo must survive the restart.
    start({.showPages = true});
    EXPECT_EQ(titleOf("choice_1"), "大青蛇（" + first + "）");
}

TEST_F(Phone, PlaysVoiceClips) {
    send("recording");
    Json clip = Json::parse(after().at(0));
    EXPECT_EQ(clip["audioTime"].integer(), 3000);
    Json play{{"isPlay", 1}, {"audioUrl", clip["audioUrl"]}};
    send("setRecording", play);
    // The clip lasts 3 seconds. After 150 ticks, or 2.5 seconds, only the start (1) has been
    // reported, and the end (2) comes within the next 60 ticks.
    EXPECT_THAT(after(150), ElementsAre(R"({"code":1})"));
    EXPECT_THAT(after(60), ElementsAre(R"({"code":2})"));
    send("setRecording", play);
    after();
    send("setRecording", {{"isPlay", 0}});
    // Stopping reports 3 once. The long wait shows that the end isn't reported as well.
    EXPECT_THAT(after(600), ElementsAre(R"({"code":3})"));
}

TEST_F(Phone, UploadsPictures) {
    // a payment makes the account permanent, so that it may upload pictures
    link("pay", {{"productId", 1}, {"orderId", "1"}});
    after();
    send("selectPicture", {{"type", 1}});
    std::string address = Json::parse(after(10).at(0))["pictureUrl"].text();
    ASSERT_THAT(address, HasSubstr("/picture/"));
    HttpReply picture;
    Http::send({.url = address}, [&](HttpReply reply) { picture = reply; });
    engine.tick(5);
    // PNG files start with these bytes, so the address leads to a real picture and not to an error
    // text.
    EXPECT_EQ(picture.body.substr(0, 4), "\x89PNG");
}

TEST_F(Phone, UploadsTheChosenPicture) {
    start({.showPages = true});
    link("pay", {{"productId", 1}, {"orderId", "1"}});
    after();
    // Returns the content behind an address, so that pictures can be compared byte by byte.
    auto load = [this](const std::string& address) {
        std::string picture;
        Http::send({.url = address}, [&](HttpReply reply) { picture = reply.body; });
        engine.tick(5);
        return picture;
    };
    send("selectPicture", {{"type", 1}});
    engine.tick(3);
    for (const char* next : {"choice_1", "choice_3"}) tap(next);  // allows access to the photos, and chooses the third
    engine.tick(10);
    const std::string address = Json::parse(received.back())["pictureUrl"].text();
    // The uploaded picture must equal the third drawing and differ from the other two.
    for (int drawing = 0; drawing < 3; ++drawing)
        EXPECT_EQ(load(address) == load("http://127.0.0.1:7000/avatar/" + std::to_string(drawing) + ".png"),
                  drawing == 2)
            << address;
}

TEST_F(Phone, TellsThatAnUploadHasFailed) {
    start({.showPages = true});
    send("selectPicture", {{"type", 1}});
    engine.tick(3);
    // The server refuses pictures of new accounts that aren't connected.
    for (const char* next : {"choice_1", "choice_1"}) tap(next);
    engine.tick(10);
    // The failure is shown to the player, and the game still gets its reply, with an empty
    // address.
    ASSERT_TRUE(scene->find<Text>("text"));
    EXPECT_THAT(scene->find<Text>("text")->text(), HasSubstr("上传失败"));
    EXPECT_THAT(received, testing::Contains(R"({"pictureUrl":""})"));
    tap("choice_1");
    EXPECT_FALSE(scene->find("choice_1"));
}

TEST_F(Phone, OpensOnlyWebAddresses) {
    // Accepts http and https with the complete "://", which "httpx" doesn't fulfil, and rejects
    // addresses with spaces or line breaks.
    EXPECT_TRUE(shell->openURL("https://example.com/a?b=1"));
    for (const char* address :
         {"", "javascript:alert(1)", "file:///etc/passwd", "ftp://a", "httpx://a", "http://a b", "http://a\n"})
        EXPECT_FALSE(shell->openURL(address)) << address;
}

TEST_F(Phone, ObserverGetsAllCallsWithoutSecrets) {
    std::vector<std::string> lines;
    shell->observer = [&](std::string line) { lines.push_back(std::move(line)); };
    link("toIdentification", {{"name", "王小明"}, {"IdCard", "11010519491231002X"}});
    send("AD", {{"gameType", "vidfh"}});
    shell->uploadDot("1300000", "page", "x", "", "6", "click");
    // The keys stay readable while the values of the identity check are masked. The flags that
    // send() adds for encryption don't appear either.
    EXPECT_THAT(lines, ElementsAre(R"(link toIdentification {"name":"***","IdCard":"***"})",
                                   R"(phone AD {"gameType":"vidfh"})", "dot 1300000 click 6"));
}

TEST_F(Phone, PagesPauseTheGame) {
    start({.showPages = true});
    int gameTicks = 0;
    // Counts only while the game runs, unlike engine.tick(), which also keeps an open page alive.
    Schedule::every(0, [&](double) { ++gameTicks; });
    for (bool watchesToTheEnd : {false, true}) {
        send("AD");
        engine.tick(3);
        EXPECT_THAT(std::exchange(received, {}), ElementsAre("BACK"));
        int ticksBefore = gameTicks;
        // One second isn't enough for the reward, and four seconds are. In both cases the game
        // must not have advanced.
        engine.tick(watchesToTheEnd ? 4 * 60 : 60);
        EXPECT_EQ(gameTicks, ticksBefore);
        tap("ad/close");
        // Closing the ad first wakes the game and then delivers the result.
        EXPECT_THAT(std::exchange(received, {}),
                    ElementsAre("FORE", HasSubstr(watchesToTheEnd ? "\"result\":0" : "\"result\":1")));
        EXPECT_GT(gameTicks, ticksBefore);
        EXPECT_FALSE(scene->find("ad"));
    }
}

// The caller may hold something until the reply has come.
TEST_F(Phone, ClosedPagesForgetTheirCaller) {
    start({.showPages = true});
    auto held = std::make_shared<int>();
    const std::weak_ptr<int> watched = held;
    // The callback becomes the only owner of the object, so `watched` expires exactly when the
    // phone lets go of the callback.
    shell->postMessage(Json{{"method", "AD"}}.dump(), [held = std::move(held)](const std::string&) {});
    engine.tick(3);
    EXPECT_FALSE(watched.expired());
    tap("ad/close");
    EXPECT_TRUE(watched.expired());
}

TEST_F(Phone, AdsOfferTheAdFreeVip) {
    start({.showPages = true});
    // Without this listener, the notice "vip" would have no receiver.
    send("commonFunc");
    for (bool isVip : {true, false}) {
        send("changeVipState", {{"isVip", isVip}, {"showVipEntrance", true}});
        send("AD");
        engine.tick(3);
        EXPECT_EQ(scene->find("ad/noMore")->visible(), !isVip);
        received.clear();
        // A VIP can only close the ad. Other players are offered the VIP instead, and a tap on the
        // offer sends the notice.
        tap(isVip ? "ad/close" : "ad/noMore");
        EXPECT_EQ(received.back() == R"({"type":"vip"})", !isVip);
    }
}

TEST_F(Phone, BackKeyClosesPages) {
    start({.showPages = true});
    int released = 0;
    // Counts released keys that get through to the game.
    scene->onKey([&](int, bool down) { released += !down; });
    send("goToSetting");
    engine.tick(3);
    ASSERT_TRUE(scene->find("settings"));
    tap("row_1/switch");
    // Drops the notice about the background and the report of the switch, so that only what the
    // key causes remains.
    received.clear();
    for (bool down : {true, false}) {
        Input::key(keyBack, down);
        engine.tick();
    }
    engine.tick(3);
    EXPECT_FALSE(scene->find("settings"));
    // The key works like the button for closing: the game returns and gets the settings as a
    // reply.
    EXPECT_THAT(received, ElementsAre("FORE", HasSubstr("isPlayMusic")));
    EXPECT_EQ(released, 0);  // the game doesn't see the key
}

TEST_F(Phone, SettingsReportEachChange) {
    start({.showPages = true});
    send("goToSetting");
    engine.tick(3);
    // Goes through the rows until there is no next one, so new settings are switched too.
    for (int i = 1; scene->find("row_" + std::to_string(i)); ++i) tap("row_" + std::to_string(i) + "/switch");
    tap("settings/close");
    engine.tick(3);
    EXPECT_EQ(received.back(), R"({"isPlayMusic":false,"isPlayEffect":false,"gameLeftOrRight":0})");
    start({.showPages = true});  // restarts
    received.clear();
    send("checkIsRelease");
    const Json params = Json::parse(after().at(0));
    // The settings are read again after a restart, so this checks what was saved and not what the
    // page still knew.
    for (const char* off : {"isPlayMusic", "isPlayEffect", "gameLeftOrRight"}) EXPECT_FALSE(params[off].flag()) << off;
}

TEST_F(Phone, PagesReportThePlayersChoice) {
    start({.showPages = true});
    // Closing a page without a choice also gets a reply, such as an empty city or status 3. The
    // voice clips are numbered from 0, so the third choice is clip 2.
    for (const auto& [page, choice, answer] :
         {std::tuple{"selectCity", "choice_1", R"({"province":"上海","city":"上海"})"},
          {"selectCity", "choice_2", R"({"province":"广东","city":"深圳"})"},
          {"selectCity", "close", R"({"province":"","city":""})"},
          {"showEvaluate", "choice_1", R"({"status":1})"},
          {"showEvaluate", "choice_2", R"({"status":2})"},
          {"showEvaluate", "close", R"({"status":3})"},
          {"setClientRole", "choice_2", R"({"code":1})"},
          {"setClientRole", "choice_1", R"({"code":0})"},
          {"pay", "cancel", R"({"result":1,"message":"支付已取消"})"},
          {"recording", "choice_1", "/voice/0.mp3"},
          {"recording", "choice_3", "/voice/2.mp3"},
          {"recording", "close", R"({"audioUrl":"","audioTime":0})"}}) {
        send(page);
        engine.tick(3);
        tap(choice);
        ASSERT_FALSE(received.empty()) << page;
        EXPECT_THAT(received.back(), HasSubstr(answer)) << page;
        received.clear();
    }
}

TEST_F(Phone, SharesOnlyAfterConfirmation) {
    start({.showPages = true});
    for (const bool confirms : {false, true}) {
        send("share", {{"nickName", "小绿"}, {"tier", "黄金Ⅲ"}, {"snakeLength", "1234"}});
        engine.tick(3);
        EXPECT_THAT(scene->find<Text>("text")->text(), testing::StartsWith("小绿（黄金Ⅲ）这局的成绩：1234\n"));
        // Cleared while the page is open, so that a request found later can only come from the
        // choice.
        lastRequestBody.clear();
        tap(confirms ? "choice_1" : "choice_2");
        // The result may be sent only after the player has agreed.
        EXPECT_EQ(lastRequestBody.find("1234") != lastRequestBody.npos, confirms);
    }
}

TEST_F(Phone, PaysOnceForFollowingTheOfficialAccount) {
    start({.showPages = true});
    // The gold is reported with the reply to the settings that follow. The third round must report
    // none, so the reward isn't paid a second time.
    for (const auto& [choice, paid] : {std::pair{"choice_2", false}, {"choice_1", true}, {"choice_2", false}}) {
        send("toWX");
        engine.tick(3);
        tap(choice);
        send("goToSetting");
        engine.tick(3);
        tap("settings/close");
        engine.tick(6);
        EXPECT_EQ(Json::parse(received.back())["concernWX"]["gold"].number() > 0, paid) << choice;
    }
}

TEST_F(Phone, QuitsOnlyAfterConfirmation) {
    start({.showPages = true});
    int quits = 0;
    shell->quit = [&] { ++quits; };
    for (const bool confirms : {false, true}) {
        send("onBack");
        engine.tick(3);
        tap(confirms ? "choice_1" : "choice_2");
        // `confirms` serves as the expected count: 0 after declining and 1 after agreeing.
        EXPECT_EQ(quits, confirms);
    }
}

TEST_F(Phone, CopiesToTheClipboard) {
    // SDL's clipboard needs a running video system, which the dummy driver provides without a
    // screen.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    ASSERT_EQ(SDL_VideoInit(nullptr), 0);
    start({.showPages = true});
    send("copyToClipBoard", {{"content", "100001"}});
    char* pasted = SDL_GetClipboardText();
    EXPECT_STREQ(pasted, "100001");
    // SDL allocates the text, so SDL_free must release it.
    SDL_free(pasted);
    SDL_VideoQuit();
}

// A resource pack may contain a page without the nodes that the phone fills.
TEST_F(Phone, SkipsPagesWithBrokenLayouts) {
    TempFolder pack;
    pack.write("layouts/phone/settings.xml", R"(<layout><node name="row_1"><check name="switch"/></node></layout>)");
    // With true, the folder of the pack is meant to go before the game's own layouts.
    Files::addSearchPath(pack.path.string(), true);
    start({.showPages = true});
    send("goToSetting");
    // A single entry means that the game got its reply and never went to the background. The page
    // for ads isn't part of the pack and opens as usual.
    EXPECT_EQ(after().size(), 1u);
    EXPECT_FALSE(scene->find("settings"));
    send("AD");
    engine.tick(3);
    EXPECT_TRUE(scene->find("ad"));
}

TEST_F(Phone, SettingsCancelSubscriptions) {
    start({.showPages = true});
    // Computed as an int before it is widened: 20 days are 1,728,000,000 milliseconds, but from 25
    // days on the product would overflow.
    const int64_t until = server.now() + 20 * 24 * 3600'000;
    server.account(shell->accid()).ensure("vip").set("subscribed", Json::list({242})).set("until", until);
    send("goToSetting");
    engine.tick(3);
    for (const char* next : {"settings/subscriptions", "choice_2"}) {  // goes back without cancelling
        tap(next);
        engine.tick(10);
    }
    EXPECT_EQ(server.account(shell->accid())["vip"]["subscribed"].size(), 1u);
    send("goToSetting");
    engine.tick(3);
    // cancels the subscription and closes the confirmation
    for (const char* next : {"settings/subscriptions", "choice_1", "choice_1"}) {
        tap(next);
        engine.tick(10);
    }
    EXPECT_FALSE(scene->find("choice_1"));
    EXPECT_TRUE(server.account(shell->accid())["vip"]["subscribed"].empty());
    // Cancelling ends only the renewal. The time that was already paid for stays unchanged.
    EXPECT_EQ(server.account(shell->accid())["vip"]["until"], until);
}

TEST_F(Phone, GoodsAreGrantedBeforeTheReply) {
    auto diamonds = [&] { return server.account(shell->accid())["wallet"]["diamonds"].integer(); };
    int before = diamonds();
    const Json pack{{"productId", 1}, {"name", "60钻石"}, {"price", "6"}, {"payType", 7}};
    send("pay", pack);
    std::vector<std::string> replies = after(10);
    // The first two entries are BACK and FORE, so the reply to the payment is the third.
    EXPECT_EQ(Json::parse(replies.at(2))["result"].integer(-1), 0);
    EXPECT_NE(Json::parse(replies.at(2))["orderId"].text(), "");
    EXPECT_EQ(diamonds(), before + 60);

    // The reply gets lost, but the order is executed.
    server.script("pay", {ServerScript::Action::delay, {}, 20, 1});
    // The reply takes 20 seconds, longer than a request may last, so the phone asks again. The
    // total of 60 + 60 = 120 shows that the order was executed once.
    send("pay", pack);
    engine.tick(40 * 60);
    EXPECT_EQ(Json::parse(received.back())["result"].integer(-1), 0);
    EXPECT_EQ(diamonds(), before + 120);
    received.clear();

    shell->script("pay", {Behavior::refuse, {}, 0, 1});
    send("pay", pack);
    EXPECT_EQ(Json::parse(after(10).back())["result"].integer(), 1);
    // The server's reason for refusing an unknown product is passed on to the game.
    send("pay", {{"productId", 99999}});
    EXPECT_EQ(Json::parse(after(10).back())["message"].text(), "商品不存在");
    EXPECT_EQ(diamonds(), before + 120);
}

// The connection breaks while the server executes the payment. The phone asks again, also after a restart, and the
// player pays only once.
TEST_F(Phone, RepeatsUnansweredPaymentsUntilConfirmed) {
    start({.showPages = true});
    auto diamonds = [&] { return server.account(shell->accid())["wallet"]["diamonds"].integer(); };
    const int64_t before = diamonds();
    const Json pack{{"productId", 1}, {"name", "60钻石"}, {"price", "6"}, {"payType", 7}};
    // Returns the result that the game gets. A missing result would count as 1, which none of the
    // callers expects.
    auto pay = [&](bool isRepeat) {
        send("pay", pack);
        engine.tick(3);
        EXPECT_EQ(scene->find("pay") == nullptr, isRepeat);  // a repeated payment needs no confirmation
        if (!isRepeat) tap("pay");
        engine.tick(5 * 60);
        return Json::parse(received.back())["result"].integer(1);
    };
    // The server executes the order, but enough replies get lost for both attempts to end with -1,
    // which leaves the payment open. The diamonds rise only once.
    server.script("pay", {ServerScript::Action::lose, {}, 0, 7});
    EXPECT_EQ(pay(false), -1);
    EXPECT_EQ(pay(true), -1);
    EXPECT_EQ(diamonds(), before + 60);
    // The open payment must be saved, because the restarted phone settles it without the player
    // and tells the game with "paid".
    start({.showPages = true});
    received.clear();
    send("commonFunc");
    engine.tick(30 * 60);
    EXPECT_THAT(received, ElementsAre(HasSubstr(R"("type":"paid")")));
    EXPECT_EQ(diamonds(), before + 60);
    // The earlier payment is settled, so buying the same goods is a new payment that needs a
    // confirmation again.
    EXPECT_EQ(pay(false), 0);
    EXPECT_EQ(diamonds(), before + 120);
}

// A player may use several servers. Each payment belongs to the server on which it was made.
TEST_F(Phone, ConfirmsPaymentsOnlyOnTheirServer) {
    auto diamonds = [&] { return server.account(shell->accid())["wallet"]["diamonds"].integer(); };
    for (const bool isRemote : {true, false}) {
        // Both modes reach the same server object in this test, so the phone has to tell them
        // apart by the option alone.
        start({.usesRemoteServer = isRemote, .showPages = true});
        const int64_t before = diamonds();
        // The server refuses to execute the order at first, so the goods can come only from a
        // later repetition.
        server.script("pay", {ServerScript::Action::fail, {}, 0, 3});
        send("pay", {{"productId", 1}, {"price", "6"}});
        engine.tick(3);
        tap("pay");
        engine.tick(5 * 60);
        start({.usesRemoteServer = !isRemote, .showPages = true});
        // A whole minute on the other server must not trigger the payment.
        engine.tick(60 * 60);
        EXPECT_EQ(diamonds(), before);
        start({.usesRemoteServer = isRemote, .showPages = true});
        engine.tick(30 * 60);
        EXPECT_EQ(diamonds(), before + 60);
    }
}

// Friends' servers are told apart by the ids that they send at the login. A payment that waits for another server
// doesn't block the next ones.
TEST_F(Phone, AnOpenPaymentWaitsForItsServer) {
    // Three more servers with the same options but accounts of their own. They are reached by
    // changing `reachedServer`, not by another address.
    LocalServer friends(server.options()), others(server.options()), copy(server.options());
    struct Place {
        LocalServer& server;
        bool isRemote;
    };
    const auto visit = [&](const Place& place) {
        reachedServer = &place.server;
        start({.usesRemoteServer = place.isRemote, .showPages = true});
        // Before the login the phone doesn't know yet whose server it has reached. In these ten
        // seconds it must not settle a payment at the wrong one.
        engine.tick(10 * 60);
        link("userInfo");
        engine.tick(6);
    };
    const auto payWithoutAnswer = [&](const Place& place) {
        place.server.script("pay", {ServerScript::Action::fail, {}, 0, 3});
        send("pay", {{"productId", 1}, {"price", "6"}});
        engine.tick(3);
        ASSERT_TRUE(scene->find("pay"));  // this isn't the payment that was made on the other server
        tap("pay");
        engine.tick(5 * 60);
    };
    const auto diamonds = [&](const Place& place) {
        return place.server.account(shell->accid())["wallet"]["diamonds"].integer();
    };
    const Place own{server, false}, first{friends, true}, second{others, true}, withOwnId{copy, true};
    visit(own);
    // The copy sends the same id as the own server. The last pair below shows that a friend's
    // server is still kept apart from the own one. The own server is visited first, so that its id
    // exists.
    copy.shared("server").set("id", server.sharedRecord("server")["id"]);
    for (const auto& [bought, visited] :
         {std::pair{own, first}, {first, own}, {first, second}, {second, first}, {own, withOwnId}}) {
        visit(bought);
        // Both balances are read before anything is bought, because the visits below may settle
        // payments.
        const int64_t before = diamonds(bought), beforeVisit = diamonds(visited);
        payWithoutAnswer(bought);
        visit(visited);
        payWithoutAnswer(visited);
        // Only the payment made here is settled, although the older one from the other server is
        // still open.
        engine.tick(60 * 60);
        EXPECT_EQ(diamonds(visited), beforeVisit + 60);
        EXPECT_EQ(diamonds(bought), before);
        // Back on its own server, the waiting payment is settled as well.
        visit(bought);
        engine.tick(30 * 60);
        EXPECT_EQ(diamonds(bought), before + 60);
    }
}

// Older servers send no id. Payments that were made there are confirmed by the next friend's server.
TEST_F(Phone, PaymentsWithoutAServerIdAreConfirmedByAnyFriendsServer) {
    LocalServer newer(server.options());
    const auto visit = [this](LocalServer& visited) {
        reachedServer = &visited;
        start({.usesRemoteServer = true, .showPages = true});
        link("userInfo");
        engine.tick(6);
    };
    // A missing id and the text "?" have to be treated alike, namely as no id.
    for (const Json& id : {Json(), Json("?")}) {
        server.script("userInfo",
                      {.body = {{"code", 0}, {"data", {{"nickname", "小蛇"}, {"serverId", id}}}}, .times = 1});
        // All direct attempts fail, so the payment is still open when the phone moves to the other
        // server.
        server.script("pay", {ServerScript::Action::fail, {}, 0, 3});
        visit(server);
        send("pay", {{"productId", 1}, {"price", "6"}});
        engine.tick(3);
        tap("pay");
        engine.tick(5 * 60);
        const auto diamonds = [&] { return newer.account(shell->accid())["wallet"]["diamonds"].integer(); };
        const int64_t before = diamonds();
        visit(newer);
        engine.tick(30 * 60);
        EXPECT_EQ(diamonds(), before + 60);
    }
}

TEST_F(Phone, ConfirmsPaymentsOnlyForTheirBuyer) {
    // The brother starts first and the buyer second, so each is the other's second choice in the
    // list of accounts.
    start({.showPages = true, .accid = "brother"});
    start({.showPages = true, .accid = "buyer"});
    auto diamonds = [&](const char* accid) { return server.account(accid)["wallet"]["diamonds"].integer(); };
    const int64_t buyers = diamonds("buyer"), brothers = diamonds("brother");
    auto switchTo = [&](const char* accid) {
        send("logout");
        engine.tick(3);
        tap("choice_2");
        ASSERT_EQ(shell->accid(), accid);
        received.clear();
        // Registers the listener for the account that is now active, and then gives the phone a
        // minute to settle open payments.
        send("commonFunc");
        engine.tick(60 * 60);
    };
    server.script("pay", {ServerScript::Action::fail, {}, 0, 1});
    send("pay", {{"productId", 1}, {"price", "6"}});
    engine.tick(3);
    tap("pay");
    // Switches right after the tap, while the payment is still open. The brother must neither get
    // the goods nor pay for them.
    switchTo("brother");
    EXPECT_EQ(diamonds("brother"), brothers);
    EXPECT_EQ(diamonds("buyer"), buyers);
    switchTo("buyer");
    EXPECT_THAT(received, ElementsAre(HasSubstr(R"("type":"paid")")));
    EXPECT_EQ(diamonds("buyer"), buyers + 60);
    EXPECT_EQ(diamonds("brother"), brothers);
}

// Two players use the same computer, each in a window of their own.
TEST_F(Phone, TwoWindowsKeepEachOthersChanges) {
    const PhoneOptions options{.showPages = true, .limitedMoney = true};
    start(options);
    const std::string first = shell->accid();
    // A second shell with the same saved data. send() always uses `shell`, so swapping the two
    // pointers changes the active window.
    auto otherShell = std::make_unique<DesktopShell>(options);
    const auto act = [&](const char* action, std::initializer_list<const char*> taps, Json params = Json::object()) {
        send(action, std::move(params));
        engine.tick(3);
        for (const char* next : taps) tap(next);
        engine.tick(5 * 60);
    };
    const auto changeASetting = [&] { act("goToSetting", {"row_1/switch", "settings/close"}); };
    const auto token = [&] {
        // after() requires an empty list, and the previous steps may have left notices.
        received.clear();
        send("getLogParameter");
        return Json::parse(after().at(0))["login_token"].text();
    };
    std::swap(shell, otherShell);
    // The second window creates an account that the first one hasn't seen when it started.
    act("logout", {"choice_2", "choice_2"});
    const std::string brother = shell->accid(), brothersToken = token();
    EXPECT_NE(brother, first);
    std::swap(shell, otherShell);
    // Saving a setting in the first window must not overwrite the account from the second. The
    // loop then finds it in the list, with the same token.
    changeASetting();
    for (const std::string& next : {brother, first}) {  // the other account is the second choice
        act("logout", {"choice_2"});
        EXPECT_EQ(shell->accid(), next);
        EXPECT_EQ(token() == brothersToken, next == brother);
    }

    // Both windows know a payment that is not confirmed yet, but the player gets the goods once.
    const auto diamonds = [&] { return server.account(first)["wallet"]["diamonds"].integer(); };
    const int64_t before = diamonds();
    server.script("pay", {ServerScript::Action::fail, {}, 0, 3});
    act("pay", {"pay"}, {{"productId", 1}, {"price", "6"}});
    std::swap(shell, otherShell);
    // Here too, the second window saves its own change without losing the payment that the first
    // one left open.
    changeASetting();
    act("logout", {"choice_2"});
    EXPECT_EQ(shell->accid(), first);
    received.clear();
    // Makes both windows listen with the same account, so both could settle the payment. Two swaps
    // restore the original order.
    for (int window = 0; window < 2; ++window) {
        send("commonFunc");
        std::swap(shell, otherShell);
    }
    engine.tick(60 * 60);
    EXPECT_THAT(received, ElementsAre(HasSubstr(R"("type":"paid")")));
    EXPECT_EQ(diamonds(), before + 60);
    for (int window = 0; window < 2; ++window) {
        changeASetting();
        send("pay", {{"productId", 4}, {"price", "68"}});
        engine.tick(3);
        // Both windows show the same balance: 100 - 6 = 94, so the money was taken once.
        EXPECT_THAT(scene->find<Text>("purse")->text(), HasSubstr("有￥94，"));
        tap("cancel");
        std::swap(shell, otherShell);
    }
}

TEST_F(Phone, TrackingConsentIsKnownWhenTheGameReturns) {
    std::string status;
    Events::listen(scene, "APP_ENTER_FOREGROUND_EVENT", [&](const Event&) {
        // Asks during the notice itself, so the choice has to be stored before the game is woken.
        Json request{{"method", "get_track_authorized_status"}};
        shell->postMessage(request.dump(), [&](const std::string& reply) { status = reply; });
    });
    for (const bool allows : {false, true}) {
        start({.platform = Platform::ios, .showPages = true});
        send("open_tracking");
        engine.tick(3);
        tap(allows ? "choice_2" : "choice_1");
        EXPECT_EQ(Json::parse(status)["status"], allows ? 200 : -1);
    }
    // The consent outlasts a restart, and the phone reports it without opening the page.
    start({.platform = Platform::ios, .showPages = true});
    received.clear();
    send("get_track_authorized_status");
    EXPECT_THAT(after(), ElementsAre(R"({"status":200})"));
}

// Payments use up play money, which the player gets every month. If the server refuses a purchase, the money is
// returned.
TEST_F(Phone, PaymentsUseUpPlayMoney) {
    start({.showPages = true, .limitedMoney = true});
    // `balance` is the money shown before the purchase. It therefore checks the previous purchase,
    // including whether its money was returned.
    auto buy = [&](int product, const char* price, const char* balance, bool enough = true) {
        SCOPED_TRACE(balance);
        send("pay", {{"productId", product}, {"price", price}});
        engine.tick(3);
        EXPECT_THAT(scene->find<Text>("purse")->text(), HasSubstr(balance));
        tap(enough ? "pay" : "cancel");
        engine.tick(5 * 60);
        received.clear();
    };
    ASSERT_TRUE(Clock::setLocalTime("2026-11-30 12:00:00"));
    // 100 - 68 leaves 32. The refused 30 are returned, and 1 more is spent, which leaves 31. The
    // second purchase of product 231 is refused, so 31 remain, too little for 68.
    buy(4, "68", "有￥100，");
    buy(99999, "30", "有￥32，");  // the server refuses this unknown product
    buy(231, "1", "有￥32，");
    buy(231, "1", "有￥31，");  // the server refuses this, because each player can buy the product once
    buy(4, "68", "只有￥31，", false);
    EXPECT_FALSE(scene->find("purse"));
    // Two months have begun since the last purchase, and each brings 100: 31 + 2 * 100 = 231.
    ASSERT_TRUE(Clock::setLocalTime("2027-01-01 12:00:00"));
    buy(4, "68", "有￥231，");
    buy(4, "68", "有￥163，");
    // Both replies are delayed by two seconds, so the second purchase meets the first while it is
    // still open and needs no confirmation.
    server.script("pay", {ServerScript::Action::delay, {}, 2, 2});
    for (const bool isRepeat : {false, true}) {  // refused twice, but the money is returned once
        send("pay", {{"productId", 231}, {"price", "1"}});
        engine.tick(3);
        if (!isRepeat) tap("pay");
    }
    engine.tick(5 * 60);
    // 163 - 68 = 95. A second refund would show 96.
    buy(4, "68", "有￥95，");
    send("commonFunc");
    // The attempts fail until the player has stopped waiting. The later repetition reaches the
    // server, which refuses product 231 because it was already bought.
    server.script("pay", {ServerScript::Action::fail, {}, 0, 3});
    buy(231, "1", "有￥27，");
    engine.tick(25 * 60);  // the game is told that the pending payment was refused
    EXPECT_THAT(received, ElementsAre(R"({"type":"notPaid"})"));
}

TEST_F(Phone, GuestsBindAnAccountBeforePaying) {
    send("commonFunc");
    shell->setVisitor(true);
    send("pay", {{"productId", 1}});
    // The payment ends with -2, the guest becomes a full account, and "rePay" asks the game to
    // start the payment again. The phone doesn't repeat it by itself.
    EXPECT_THAT(after(10),
                ElementsAre(R"({"result":-2,"message":""})", HasSubstr("\"isVisitor\":false"), R"({"type":"rePay"})"));
    send("pay", {{"productId", 1}});
    EXPECT_EQ(Json::parse(after(10).back())["result"].integer(-1), 0);
}

// In a window, the player can type anything, and it is not sent.
TEST_F(Phone, IdentityCheckResultIsANotice) {
    for (const auto& [showPages, number] : {std::pair{false, "11010519491231002X"}, {true, "123"}}) {
        start({.showPages = showPages});
        send("commonFunc");
        link("toIdentification", {{"name", "王小明"}, {"IdCard", number}});
        std::vector<std::string> notices = after(10);
        ASSERT_EQ(notices.size(), 2u);
        // The result follows the ordinary reply as a separate notice.
        EXPECT_EQ(notices[1], R"({"type":"identificationChange","data":{"status":4}})");
        EXPECT_EQ(lastRequestBody.find("王小明") == lastRequestBody.npos, showPages);
        // The quotation marks prevent "123" from being found inside a longer number.
        EXPECT_EQ(lastRequestBody.find('"' + std::string(number) + '"') == lastRequestBody.npos, showPages);
    }
}

// The game explains first what it needs the permission for.
TEST_F(Phone, AsksForAPermissionOnceWhenNeeded) {
    start({.showPages = true});
    for (bool granted : {false, true}) {
        send("hasPermission", {{"permissions", "android.permission.WRITE_EXTERNAL_STORAGE"}});
        engine.tick(3);
        // The question alone opens no page: the reply is the only entry, and it is false until the
        // player has agreed.
        EXPECT_THAT(std::exchange(received, {}), ElementsAre(Json{{"grant", granted}}.dump()));
        send("selectPicture", {{"type", 1}});
        engine.tick(3);
        // Only the first round shows the page for the permission. In the second, the pictures
        // appear at once.
        if (!granted) tap("choice_1");
        tap("choice_4");  // cancels the choice of a picture
        EXPECT_EQ(received.back(), R"({"pictureUrl":""})");
        received.clear();
    }
    // this permission has not been requested yet
    send("hasPermission", {{"permissions", "android.permission.RECORD_AUDIO"}});
    // Agreeing to one permission doesn't grant another.
    engine.tick(3);
    EXPECT_THAT(received, ElementsAre(R"({"grant":false})"));
}

TEST_F(Phone, NewAccountsNeedNoIdentityCheck) {
    start({.showPages = true});
    const auto status = [this] {
        link("getIdentifyInfo");
        engine.tick(6);
        return Json::parse(received.back())["data"]["status"].integer();
    };
    EXPECT_EQ(status(), 2);
    send("goToSetting");
    engine.tick(3);
    // Creates and confirms a new account from the settings, so the second check concerns an
    // account that has just been created.
    for (const char* next : {"account", "choice_2", "choice_2"}) tap(next);
    EXPECT_EQ(status(), 2);
}
