// Tests the bag and its screens.
#include "src/parts/bag/Bag.h"
#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/bag/ItemTools.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "tests/logged_in.h"

namespace {
enum Id { card = 45001, timedCard = 45047, ticket = 45002, chest = 44001, selfChest = 44102, gift = 40001 };
constexpr int64_t kNow = 2'000'000'000;  // by the server's clock, far from the device's
constexpr int64_t kHour = 3600, kDay = 24 * kHour;

class BagTest : public LoggedIn {
protected:
    BagTest() {
        Events::listen(MainScene::root(), BD::KEY::BAG_ITEM_REFRESH_COUNT, [this](const Event&) { ++changes; });
        Events::listen(MainScene::root(), BD::KEY::BAG_ITEM_REFRESH_TIMEOUT, [this](const Event&) { ++expiries; });
    }

    void load(const std::string& knapsack) {
        EXPECT_EQ(play(R"(reply backpack {"code":0,"data":{"nowTime":)" + std::to_string(kNow) + R"(,"knapsack":)" +
                       knapsack + "}}"),
                  "");
        BD::rquestBackPackData();
        driver.wait(0.2);
        changes = expiries = 0;
    }
    static std::string entry(int64_t id, int64_t num, int64_t limit = -1) {
        return Json{{"id", id}, {"num", num}, {"limit", limit}}.dump();
    }
    void push(int64_t id, int64_t num, int64_t limit = -1) {
        const std::string extra = limit < 0 ? "" : Json{{"expirationTime", limit}}.dump();
        sendFromServer(Messages::GAME_PUSH_INVENTORY_CHG,
                       {{"items", Json::list({{{"itemId", id}, {"itemNum", num}, {"extJson", extra}}})}});
    }
    // The entries of these kinds, in the order of the bag: "45001:2 45047:3".
    static std::string held(std::initializer_list<int> kinds) {
        std::string text;
        for (const BD::BagItem& item : BD::GetBackpackData(kinds))
            text += (text.empty() ? "" : " ") + std::to_string(item.id) + ":" + std::to_string(item.num);
        return text;
    }
    void open() {
        ASSERT_TRUE(Panels::open("backPackPanel"));
        driver.wait(0.5);
    }
    void openChest(int64_t id) {
        open();
        tap("tab_2");
        driver.wait(0.3);
        tap(AM::plainName(GD::items[id]->itemName) + "/Button_Open");
    }

    int changes = 0, expiries = 0;
};

// --- The bag's button in the hall

TEST_F(BagTest, RedDotMarksItemsThatExpireSoon) {
    const std::string dot = "btn_bag/Image_newState";
    load("[" + entry(timedCard, 1, kNow + 13 * kHour) + "]");
    EXPECT_FALSE(driver.shown(dot));
    push(timedCard, 1, kNow + kHour);
    EXPECT_TRUE(driver.shown(dot));
    tap("btn_bag");
    driver.wait(1);
    tap("btn_close");
    EXPECT_FALSE(driver.shown(dot));
    push(timedCard, 2, kNow + kHour);  // the player has seen the item
    EXPECT_FALSE(driver.shown(dot));
}

// --- The data

TEST_F(BagTest, MatchesTheAccountAfterLogin) {
    const Json bag = account()["bag"];
    EXPECT_GT(bag["45001"].integer(), 0);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), bag["45001"].integer());
    const Packet& held = PD::packet;
    for (const auto& [id, count] : {std::pair{"45001", held.reviveCard},
                                    {"45002", held.ticket},
                                    {"45011", held.bugle},
                                    {"45023", held.stepstone},
                                    {"45024", held.awaken}})
        EXPECT_EQ(count, bag[id].number()) << id;
}

TEST_F(BagTest, KeepsItemsThatWereWonDuringALoad) {
    app.script("backpack", {.action = ServerScript::Action::delay, .seconds = 1, .times = 1});
    BD::rquestBackPackData();
    driver.wait(0.3);
    change([](Json& account) { account.ensure("bag").set("45001", 77); });
    push(card, 77);
    driver.wait(3);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), 77);
}

TEST_F(BagTest, ReloadsAfterAReplyWithoutItems) {
    const int64_t cards = BD::GetBackpackCountByItemId(card);
    app.script("backpack", {.body = {{"code", 0}, {"data", Json::list()}}, .times = 1});
    BD::init();  // as after each new connection
    driver.wait(1);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), 0);
    driver.wait(8);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), cards);
}

TEST_F(BagTest, SlowLoadDoesNotUndoAPush) {
    EXPECT_EQ(play("delay backpack 3"), "");
    BD::rquestBackPackData();
    driver.wait(1);
    EXPECT_EQ(play("clear"), "");
    change([](Json& account) { account.ensure("bag").set("45002", 77); });
    push(ticket, 77);
    EXPECT_EQ(BD::GetBackpackCountByItemId(ticket), 77);
    driver.wait(5);
    EXPECT_EQ(BD::GetBackpackCountByItemId(ticket), 77);
    EXPECT_EQ(play("expect sums"), "");
}

TEST_F(BagTest, PushesReplaceTheEntryWithTheSameItemAndLimit) {
    load("[" + entry(card, 2) + "," + entry(timedCard, 3, kNow + kDay) + "," + entry(timedCard, 1, kNow + kHour) + "," +
         entry(ticket, 4) + "," + entry(chest, 1, kNow) + "," + entry(chest, 1, 0) + "," + entry(987654, 1) + "]");
    EXPECT_EQ(held({BD::OTHER, BD::TIMELY_PROPS, BD::OPTIONAL_BOX}), "45001:2 45047:3 45047:1 45002:4");
    push(timedCard, 7, kNow + kDay);
    EXPECT_EQ(held({BD::OTHER, BD::TIMELY_PROPS}), "45001:2 45047:1 45002:4 45047:7");
    push(timedCard, 0, kNow + kHour);
    push(timedCard, 5);
    EXPECT_EQ(held({BD::TIMELY_PROPS}), "45047:7 45047:5");
    EXPECT_EQ(BD::GetBackpackCountByItemId(timedCard), 12);
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(held({}), "");
}

TEST_F(BagTest, PushedMoneyUpdatesTheWallet) {
    push(TM::ID_DIAMOND, 77);
    push(TM::ID_GOLD, 88);
    EXPECT_EQ(PD::user.diamond, 77);
    EXPECT_EQ(PD::user.coin, 88);
    push(TM::ID_DIAMOND, 0);
    EXPECT_EQ(PD::user.diamond, 0);
    EXPECT_EQ(PD::user.coin, 88);
}

TEST_F(BagTest, RemovesExpiredItems) {
    load("[" + entry(timedCard, 1, kNow + 10) + "," + entry(gift, 2, kNow + 10) + "," + entry(chest, 1, kNow + 10) +
         "," + entry(chest, 1, kNow + 10) + "," + entry(chest, 5) + "," + entry(ticket, 1) + "]");
    push(timedCard, 4, kNow + 10);  // the push keeps the limit
    push(gift, 0, kNow + 10);       // the item has already left the bag when it expires
    driver.waitUntil([] { return BD::getServerTime() >= kNow + 10; }, 20);
    EXPECT_EQ(BD::GetBackpackCountByItemId(timedCard), 4);
    EXPECT_EQ(expiries, 0);
    driver.wait(2);
    EXPECT_EQ(BD::GetBackpackCountByItemId(timedCard), 0);
    EXPECT_EQ(BD::GetBackpackCountByItemId(chest), 5);  // both timed chests have expired, the permanent ones are left
    EXPECT_EQ(expiries, 3);
    EXPECT_EQ(BD::GetBackpackCountByItemId(ticket), 1);
}

TEST_F(BagTest, FailedAndOutdatedLoadsChangeNothing) {
    load("[" + entry(card, 2) + "]");
    for (const char* failure : {R"(reply backpack {"code":5,"message":"忙","data":{"knapsack":[]}})", "fail backpack",
                                R"(reply backpack {"code":0})"}) {
        EXPECT_EQ(play(failure), "");
        BD::rquestBackPackData();
        driver.wait(0.5);
        EXPECT_EQ(BD::GetBackpackCountByItemId(card), 2);
    }
    // The bag is loaded again until that succeeds.
    EXPECT_EQ(play("clear"), "");
    driver.wait(10);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), account()["bag"][std::to_string(int(card))].integer());
    // A later load has overtaken this reply.
    app.runOnServer([](LocalServer& server) {
        server.clearScripts();
        auto bag = [](int num) {
            return ok(
                {{"nowTime", kNow}, {"knapsack", Json::list({{{"id", int(card)}, {"num", num}, {"limit", -1}}})}});
        };
        server.script("backpack", {.action = ServerScript::Action::delay, .body = bag(50), .seconds = 2, .times = 1});
        server.script("backpack", {.action = ServerScript::Action::reply, .body = bag(60), .times = 1});
    });
    BD::rquestBackPackData();
    BD::rquestBackPackData();
    driver.wait(4);
    EXPECT_EQ(BD::GetBackpackCountByItemId(card), 60);
}

TEST_F(BagTest, SlowLoadCountsInAnotherScene) {
    playAll({"delay backpack 3", "push login {}"});
    driver.wait(0.5);
    ASSERT_TRUE(reach("hall"));
    driver.wait(0.2);
    EXPECT_TRUE(BD::GetBackpackData({BD::CURRENCY}).empty());
    MainScene::gotoScene(MainScene::mini);
    driver.wait(5);
    EXPECT_EQ(app.state(), "mini");
    EXPECT_FALSE(BD::GetBackpackData({BD::CURRENCY}).empty());
}

// The reply leaves the server before the purchase, and arrives after it.
TEST_F(BagTest, SlowLoadDoesNotUndoAPurchase) {
    const double before = PD::user.diamond;
    playAll({"delay backpack 3"});
    BD::rquestBackPackData();
    driver.wait(0.2);
    playAll({"clear"});
    Machine::claim(nullptr, "classic_buy_power", {}, {.apply = [](const Reply&) { PD::setDiamond(-40, true); }});
    driver.wait(6);
    EXPECT_EQ(PD::user.diamond, before - 40);
}

TEST_F(BagTest, TablesDecideWhatIsShownIfTheServerDoesNot) {
    EXPECT_EQ(play(R"(reply getPackbackShowIds {"code":5,"message":"忙"})"), "");
    BD::reqPackbackShow();
    driver.wait(0.5);
    load("[" + entry(card, 2) + "," + entry(41001, 1) + "]");
    EXPECT_EQ(BD::GetBackpackDataByType({BD::OTHER, BD::AVATAR_FRAME}).size(), 1u);
    EXPECT_EQ(BD::GetBackpackDataByType({BD::OTHER, BD::AVATAR_FRAME}, false).size(), 1u);
    EXPECT_EQ(play(R"(reply getPackbackShowIds {"code":0,"data":["41001"]})"), "");
    BD::reqPackbackShow();
    driver.wait(0.5);
    // This reply may also come after the load.
    ASSERT_EQ(BD::GetBackpackDataByType({BD::OTHER, BD::AVATAR_FRAME}).size(), 1u);
    EXPECT_EQ(BD::GetBackpackDataByType({BD::OTHER, BD::AVATAR_FRAME}).front().id, 41001);
}

TEST_F(BagTest, ReviveCardTextNamesTheFirstToExpire) {
    struct Case {
        int64_t secondsLeft;
        const char* text;
    };
    for (auto [secondsLeft, text] : {Case{29 * kHour, "1天后过期(3)"},
                                     {5 * kHour + 60, "5小时后过期(3)"},
                                     {90, "1分钟后过期(3)"},
                                     {59, "59秒后过期(3)"}}) {
        load("[" + entry(card, 2) + "," + entry(timedCard, 1, kNow + 30 * kDay) + "," + entry(timedCard, 3, kNow + 60) +
             "]");
        BD::setServerTime(kNow + 60 - secondsLeft);
        EXPECT_EQ(BD::GetReviveCardInfo().text, text);
        EXPECT_EQ(BD::GetReviveCardInfo().total, 6);
        EXPECT_EQ(BD::GetBackPackItemLimit(), secondsLeft < 12 * kHour);
    }
    load("[" + entry(card, 2) + "]");
    EXPECT_EQ(BD::GetReviveCardInfo().text, "");
    EXPECT_FALSE(BD::GetBackPackItemLimit());
}

TEST_F(BagTest, ReadsChestContentsAndSortsItems) {
    const Item box(Json::parse(R"({"pram": "1002,5,40;;1003;"})"), 1);
    const auto contents = ItemTools::splitPram(box);
    ASSERT_EQ(contents.size(), 2u);
    EXPECT_EQ(contents[0].proportion, 40);
    EXPECT_EQ(contents[1].index, 3);
    EXPECT_EQ(contents[1].num, 0);
    const BD::BagItem permanent{.id = card}, soon{.id = card, .limit = 5}, later{.id = ticket, .limit = 9};
    EXPECT_EQ(BD::getItemTypeByString("FAMILY_ITEM"), BD::FAMILY_ITEM);
    EXPECT_EQ(BD::getItemTypeByString("PEBBLE"), BD::_UNDEFINED);
    EXPECT_TRUE(ItemTools::sortByLimit(later, soon) && ItemTools::sortByLimit(soon, permanent));
}

// --- The window

TEST_F(BagTest, WindowListsItemsThatExpireFirst) {
    constexpr int64_t kTomorrow = kNow + 26 * kHour + 30;
    load("[" + entry(ticket, 1) + "," + entry(timedCard, 3, kTomorrow) + "," + entry(timedCard, 2, kNow + 4) + "," +
         entry(card, 1) + "," + entry(45012, 1) + "]");
    open();
    EXPECT_TRUE(App::matchesPattern("00:0*后道具失效", driver.text("item_1/textDec")));
    EXPECT_EQ(driver.text("item_2/textDec"), "1天2小时道具失效");
    EXPECT_EQ(driver.text("item_3/name"), "奖券");  // of better quality than the revive card
    EXPECT_EQ(driver.text("奖券/textDec"), "查看详情");
    tap("backPackPanel/奖券");
    EXPECT_EQ(play("expect text awardDetail 奖券 *"), "");
    tap("awardDetail/touch");
    EXPECT_TRUE(driver.shown("tab_1/reddot"));
    push(timedCard, 0, kTomorrow);
    driver.wait(5);
    EXPECT_EQ(driver.text("item_1/textDec"), "道具已过期");
    EXPECT_FALSE(driver.shown("tab_1/reddot"));
    push(ticket, 9);
    EXPECT_EQ(driver.text("奖券/num"), "x9");
    tap("tab_4");
    EXPECT_TRUE(driver.shown("empty"));
    EXPECT_EQ(driver.text("emptyText"), "暂无任何礼物哦~");
    tap("btn_close");
    EXPECT_FALSE(driver.shown("table_view"));
}

TEST_F(BagTest, SnakeInTheFirstFreePocketDucksWhenTapped) {
    load("[" + entry(ticket, 1) + "," + entry(card, 1) + "]");
    open();
    EXPECT_TRUE(driver.shown("free_4"));
    Node* snake = driver.node("guest/snake");
    EXPECT_EQ(driver.node("guest")->position(), driver.node("free_3")->position());
    const double peekY = snake->y();
    tap("guest");
    driver.wait(0.5);
    EXPECT_LT(snake->y(), peekY - 100);
    driver.wait(1);
    EXPECT_DOUBLE_EQ(snake->y(), peekY);
}

TEST_F(BagTest, OpensSeveralChestsAtOnce) {
    ASSERT_EQ(BD::GetBackpackCountByItemId(chest), 3);
    openChest(chest);
    EXPECT_FALSE(driver.tap("bg/Button_Open"));
    for (int i = 0; i < 5; ++i) driver.tap("addBtn");
    EXPECT_EQ(driver.text("selectNumText"), "3");
    tap("removeBtn");
    tap("bg/Button_Open");
    EXPECT_TRUE(app.takeSent(R"(openBox*"box_id":44001,"num":2)"));
    driver.wait(2);
    EXPECT_EQ(BD::GetBackpackCountByItemId(chest), 1);
    EXPECT_TRUE(driver.shown("sureBtn") || driver.shown("btn_qr"));
}

TEST_F(BagTest, ShowsTheContentsOfTheLastChestsAfterALostReply) {
    app.runOnServer(
        [](LocalServer& server) { server.script("openBox", {.action = ServerScript::Action::lose, .times = 1}); });
    openChest(chest);
    tap("maxBtn");
    tap("bg/Button_Open");
    ASSERT_TRUE(driver.waitFor("sureBtn", 30)) << driver.why();
    EXPECT_EQ(BD::GetBackpackCountByItemId(chest), 0);
    EXPECT_EQ(play("expect sums"), "");
}

TEST_F(BagTest, ChestsWithAChoiceAllowOnePickEach) {
    change([](Json& account) { account.ensure("bag").set("44102", 2); });
    openChest(selfChest);
    EXPECT_FALSE(driver.shown("input"));
    tap("bg/Button_Open");
    EXPECT_FALSE(driver.tap("btnOk"));
    tap("cell1/icon");
    EXPECT_EQ(play("expect text awardDetail 觉醒石 *"), "");
    driver.wait(0.5);
    tap("awardDetail/touch");
    driver.wait(0.5);
    tap("cell1/addBtn");
    tap("cell2/addBtn");
    tap("cell1/addBtn");
    EXPECT_EQ(driver.text("cell1/selectNumText"), "1");
    EXPECT_EQ(driver.text("Txt_chestNum"), "请在如下奖励中选择2/2个");
    const int64_t stones = BD::GetBackpackCountByItemId(45023);
    tap("btnOk");
    EXPECT_TRUE(app.takeSent("openBox*\"num\":2*45024*45023*"));
    driver.wait(1);
    EXPECT_EQ(BD::GetBackpackCountByItemId(45023), stones + 10);
    EXPECT_EQ(BD::GetBackpackCountByItemId(selfChest), 0);
}

TEST_F(BagTest, OwnedSkinFromAChestBecomesPieces) {
    constexpr int kChest = 44101, kSkin = 11, kPieces = 1011;
    change([](Json& account) {
        account.ensure("bag").set(std::to_string(kChest), 1).set(std::to_string(kPieces), 0);
        account.ensure("skins").set("owned", Json::list({1, kSkin}));
    });
    Machine::requestMsg("openBox", {{"box_id", kChest}, {"num", 1}, {"reward", R"([{"id":11,"num":1}])"}});
    driver.wait(1);
    EXPECT_GT(BD::GetBackpackCountByItemId(kPieces), 0);
}

TEST_F(BagTest, WindowListsOwnedSkins) {
    change([](Json& account) {
        Json& skins = account.ensure("skins");
        skins.set("owned", Json::list({1, 10})).set("until", {{"10", Clock::millis() + 2 * kHour * 1000}});
    });
    open();
    tap("tab_5");
    driver.wait(0.3);
    EXPECT_TRUE(driver.text("星空旅人/textDec").ends_with("道具失效")) << driver.text("星空旅人/textDec");
    EXPECT_EQ(driver.text("糖果小蛇/textDec"), "查看详情");
}
}  // namespace
