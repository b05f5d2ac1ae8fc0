// Plays with the mail window: reads, claims and deletes mails, also when replies are late or missing.
#include "src/features/friends/Mail.h"

#include "src/base/hub/TagMg.h"
#include "src/base/settings/Version.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/parts/bag/Bag.h"
#include "tests/logged_in.h"

namespace {
using PD::Mail;
constexpr int kPlain = 0, kWithGoods = 1;  // types of mails
// The tests expect the dot while a mail is unread or still holds goods to claim.
const std::string kDot = "btn_mail/Image_newState", kDetail = "MailPanel/bg/detail";

// The key is also the title, so a test can tell by the title which mail is open. The start time is
// the same for all, so a mail counts as newer by its place in the list: the first is the newest.
Json newMail(const std::string& key, int type, int state, int gold = 0, Json prop = Json::list()) {
    return {{"key", key},        {"title", key}, {"content", "你好"}, {"mail_type", type}, {"view_status", state},
            {"start_time", 100}, {"gold", gold}, {"diamonds", 0},     {"prop", prop}};
}

// Puts mails into the server's account, opens the window and then compares what the screen shows,
// which requests the game sent and what the server has stored.
class MailTest : public LoggedIn {
protected:
    void fill(const std::vector<Json>& mails) {
        change([&](Json& account) { account.set("mails", mails); });
        // Empties the game's own copy as well, so that open() doesn't start from an older list.
        PD::mailList.clear();
    }
    void open() {
        tap("btn_mail");
        driver.wait(1);
        // Forgets the requests sent so far, so sentParams() sees those of the following steps.
        app.sent();
    }
    Node* panel() { return MainScene::root()->find("MailPanel"); }
    // The command writes to out, which is emptied first. Just the first line that it wrote is
    // returned.
    std::string text(const std::string& name) {
        out.str("");
        EXPECT_EQ(play("text " + name), "");
        std::string found = out.str();
        return found.substr(0, found.find('\n'));
    }
    // Returns the parameters of the first request to `link` since the last call, or "".
    std::string sentParams(const std::string& link) {
        // A search uses up the lines of other links too, so a second call finds nothing from
        // before the first.
        for (const std::string& line : app.sent()) {
            // The space after the link keeps "mail_read" from matching a longer link with the same
            // beginning.
            if (!line.starts_with("link " + link + " ")) continue;
            // "link " has 5 characters and the space after the link is 1 more, so 15 are cut off
            // for mail_read.
            Json params = Json::parse(line.substr(6 + link.size()));
            params.erase("requestId");
            return params.dump();
        }
        return "";
    }
    int64_t gold() { return account()["wallet"]["gold"].integer(); }
};

// A refused mail_read must not keep the player from reading: the mail opens when the refusal
// comes, and no dot is left. A second tap on the open mail sends nothing.
TEST_F(MailTest, ChoosingAMailMarksItAsReadEvenIfTheServerFails) {
    fill({newMail("a", kPlain, Mail::read), newMail("b", kPlain, Mail::unread)});
    open();
    EXPECT_TRUE(driver.shown(kDot));
    app.script("mail_read", {.action = ServerScript::Action::delay, .body = refused(5, "忙"), .seconds = 1});
    tap("cell_1");
    EXPECT_EQ(text(kDetail + "/title"), "a");  // until the reply comes
    driver.wait(2);
    EXPECT_EQ(text("TipPanel"), "忙");
    EXPECT_EQ(text(kDetail + "/title"), "b");
    EXPECT_FALSE(driver.shown(kDot));
    EXPECT_EQ(sentParams("mail_read"), R"({"mail_Key":"b"})");
    tap("cell_1");
    EXPECT_EQ(sentParams("mail_read"), "");
}

TEST_F(MailTest, OpensTheNewestMailAndKeepsTheOpenOne) {
    fill({newMail("old", kPlain, Mail::read)});
    open();
    tap("MailPanel/btn_close");
    // Unlike fill(), this leaves the game's list as it is, so the game meets the new mails with an
    // old list.
    auto receive = [&](std::vector<Json> mails) { change([&](Json& account) { account.set("mails", mails); }); };
    receive({newMail("new", kPlain, Mail::read), newMail("old", kPlain, Mail::read)});
    open();
    EXPECT_EQ(text(kDetail + "/title"), "new");
    receive(
        {newMail("newer", kPlain, Mail::read), newMail("new", kPlain, Mail::read), newMail("old", kPlain, Mail::read)});
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    EXPECT_EQ(text(kDetail + "/title"), "new");
}

TEST_F(MailTest, CreditsAClaimOnceAfterTheWindowHasClosed) {
    fill({newMail("a", kWithGoods, Mail::read, 300), newMail("b", kWithGoods, Mail::read, 500)});
    open();
    const int64_t before = gold();
    EXPECT_EQ(play("delay mail_receive_rewards 2"), "");
    for (const char* button : {"btn_get", "btn_get"}) driver.tap(button);
    // Both taps and the removal happen before the delayed reply. The claim must still count once:
    // 300 more, not 600, and the mail with 500 stays unclaimed.
    panel()->remove();
    driver.wait(4);
    EXPECT_EQ(gold(), before + 300);
    EXPECT_EQ(PD::user.coin, before + 300);
    EXPECT_EQ(PD::mailList[0].state, Mail::claimed);
    EXPECT_EQ(PD::mailList[1].state, Mail::read);
    EXPECT_TRUE(driver.shown(kDot));
}

TEST_F(MailTest, CanBeClaimedAgainAfterARefusal) {
    fill({newMail("a", kWithGoods, Mail::read, 300)});
    open();
    tap("goods_0");
    EXPECT_TRUE(driver.shown("awardDetail"));
    tap("awardDetail/touch");
    EXPECT_EQ(play("fail mail_receive_rewards"), "");
    tap("btn_get");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("TipPanel"));
    EXPECT_TRUE(driver.shown("btn_get"));
    tap("btn_close");
    driver.wait(0.2);
    EXPECT_EQ(sentParams("git_packet"), "");

    app.clearScripts();
    open();
    tap("btn_get");
    driver.wait(2);
    EXPECT_EQ(play("key back"), "");  // closes the reward popup
    driver.wait(1);
    app.sent();
    tap("MailPanel/btn_close");
    EXPECT_NE(sentParams("git_packet"), "");  // loads the bag again, because the mail may have contained gifts
}

// The server grants the reward, but its reply comes after the phone's timeout.
TEST_F(MailTest, ShowsAClaimAsDoneAfterALateReply) {
    fill({newMail("a", kWithGoods, Mail::read, 300)});
    open();
    EXPECT_EQ(play("delay mail_receive_rewards 20"), "");
    tap("btn_get");
    // The wait is longer than the delay of 20 seconds, and the claimed state has to arrive without
    // another tap.
    EXPECT_TRUE(driver.waitUntil([] { return PD::mailList[0].state == Mail::claimed; }, 30));
    EXPECT_FALSE(driver.shown(kDetail + "/btn_get"));
    EXPECT_TRUE(driver.waitUntil([&] { return app.game.check() == ""; }, 5)) << app.game.check();
}

TEST_F(MailTest, DeletesOnlyMailsWithoutUnclaimedGoods) {
    fill({newMail("a", kWithGoods, Mail::read, 300), newMail("b", kPlain, Mail::read)});
    open();
    tap("btn_del");
    EXPECT_EQ(sentParams("mail_delete"), "");
    tap("cell_1");
    tap("btn_del");
    driver.wait(0.5);
    EXPECT_EQ(sentParams("mail_delete"), R"({"mail_Key":"b"})");
    EXPECT_EQ(text(kDetail + "/title"), "a");
    // Marks the mail in the game's list only. The tap below doesn't draw the open mail again, so
    // its btn_get remains on the screen.
    PD::setMailState("a", Mail::claimed);
    EXPECT_EQ(play(R"(reply mail_delete {"code":0})"), "");
    tap("cell_0");  // does nothing, because this mail is already open
    EXPECT_TRUE(driver.shown("btn_get"));
}

// --- Chests with a choice

// The player chooses one of two items from each chest. The empty choice between them counts as index 1.
Json chests(int num) { return {{"id", 44102}, {"num", num}, {"parm", "45023,10;;45024,2;"}}; }

TEST_F(MailTest, SendsChoicesFromChestsToAnOlderServer) {
    // Two entries with two chests each make four chests. The player chooses for one entry after
    // the other.
    fill({newMail("a", kWithGoods, Mail::read, 50, Json::list({chests(2), chests(2)}))});
    open();
    // The setting is global, so the old value has to be put back at the end for later tests.
    const int version = std::exchange(MainConfig::gameVersionServer, 192);
    const int64_t before = gold();
    auto choose = [&](std::initializer_list<const char*> cells) {
        driver.wait(0.5);
        for (const char* cell : cells) tap(std::string(cell) + "/addBtn");
        tap("btnOk");
    };
    tap("btn_get");
    driver.wait(0.5);
    tap("SelectedChestPanel/close");  // the player changes their mind
    tap("btn_get");
    choose({"cell2", "cell1"});
    choose({"cell2"});
    driver.wait(0.5);
    // Three choices from four chests: cell2 has index 2 because the empty choice takes index 1.
    // The claim that was cancelled sent nothing, or its request would be found first.
    EXPECT_EQ(sentParams("receive_box_rewards"), R"({"mail_Key":"a","parm":"44102,0;44102,2;44102,2"})");
    EXPECT_EQ(gold(), before + 50);
    MainScene::closeWindows();
    EXPECT_TRUE(PD::mailList[0].isClaimable());  // one chest is left
    tap("btn_get");
    choose({"cell1"});
    driver.wait(0.5);
    // The semicolon would follow if the request held another choice after this one. The last chest
    // has to go alone.
    EXPECT_EQ(sentParams("receive_box_rewards").find("44102,0;"), std::string::npos);
    EXPECT_FALSE(PD::mailList[0].isClaimable());
    EXPECT_EQ(gold(), before + 50);
    MainConfig::gameVersionServer = version;
}

TEST_F(MailTest, OpensChestsFromTheBagIfTheirMailWasClaimed) {
    fill({});
    change([](Json& account) { account.ensure("bag").set("44102", 4); });
    BD::reloadData();
    driver.wait(0.5);
    // No mail holds these chests, so the window for chests in the bag must open in place of the
    // requested one.
    EXPECT_EQ(play(R"(open SkinSelectedChestPanel {"chestId":44102})"), "");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("SkinSelectedChestPanel"));
    EXPECT_TRUE(driver.shown("CommonChestPanel"));
}

TEST_F(MailTest, OpensChestsFromSeveralMailsTogether) {
    int claimEvents = 0;
    Events::listen(MainScene::root(), TM::UPDATE_RECEIVE_BOX_REWARD_ALL, [&](const Event&) { ++claimEvents; });
    fill({newMail("a", kWithGoods, Mail::read, 0, Json::list({chests(1)})),
          newMail("b", kWithGoods, Mail::read, 0, Json::list({chests(2)}))});
    EXPECT_EQ(play(R"(open SkinSelectedChestPanel {"chestId":44102})"), "");
    driver.wait(0.5);
    EXPECT_FALSE(driver.tap("btnOk"));
    for (const char* cell : {"cell1", "cell1", "cell2"}) tap(std::string(cell) + "/addBtn");
    EXPECT_FALSE(driver.tap("cell2/addBtn"));  // no more chests
    // The failure happens once. The first tap on btnOk must raise no event and keep the choices,
    // so that the second tap can send them.
    app.runOnServer([](LocalServer& server) {
        server.script("receive_box_rewards_all", {.action = ServerScript::Action::fail, .times = 1});
    });
    tap("btnOk");
    driver.wait(3);
    EXPECT_EQ(claimEvents, 0);
    app.sent();
    tap("btnOk");
    driver.wait(0.5);
    EXPECT_EQ(claimEvents, 1);
    EXPECT_FALSE(driver.shown("SkinSelectedChestPanel"));
    // There is one entry for each of the two mails. Which choice goes to which mail is left open,
    // so the texts are joined before the search.
    const Json sent = Json::parse(sentParams("receive_box_rewards_all"))["mailAll"];
    ASSERT_EQ(sent.size(), 2u);
    for (const char* parm : {"44102,0", "44102,2"})
        EXPECT_NE((sent[0]["parm"].text() + " " + sent[1]["parm"].text()).find(parm), std::string::npos);
}

// The contents of a chest don't change after its mail has come.
TEST_F(MailTest, OpensOnlyChestsWithTheSameContentsTogether) {
    auto chest = [](const char* contents) { return Json::list({{{"id", 44101}, {"num", 1}, {"parm", contents}}}); };
    // cell1 is skin 16 in the new mail and skin 10 in the old one, so the skin that is granted
    // shows which mail was used. The newer mail comes first.
    fill({newMail("new", kWithGoods, Mail::read, 0, chest("16,1;11,1;219,1;229,1")),
          newMail("old", kWithGoods, Mail::read, 0, chest("10,1;13,1;16,1;11,1"))});
    for (const auto& [key, skin] : {std::pair{"new", 16}, {"old", 10}}) {
        SCOPED_TRACE(key);
        EXPECT_EQ(play(R"(open SkinSelectedChestPanel {"chestId":44101})"), "");
        driver.wait(0.5);
        tap("cell1/addBtn");
        EXPECT_FALSE(driver.tap("cell1/addBtn"));  // the chest in the other mail has other contents
        app.sent();
        tap("btnOk");
        driver.wait(0.5);
        EXPECT_EQ(Json::parse(sentParams("receive_box_rewards_all"))["mailAll"].dump(),
                  R"([{"mail_Key":")" + std::string(key) + R"(","parm":"44101,0"}])");
        EXPECT_TRUE(account()["skins"]["owned"].contains(skin));
        MainScene::closeWindows();
    }
}
}  // namespace
