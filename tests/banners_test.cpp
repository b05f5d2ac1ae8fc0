// Banners that players send each other: one at a time, and none over another.
#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Notices.h"
#include "tests/logged_in.h"

namespace {
constexpr int kPlain = 40001, kCastle = 40014, kDear = 40101;  // gifts: an effect alone, a banner, both

class Banners : public LoggedIn {
protected:
    static Json gift(int id) {
        return {{"giftId", id},       {"giftNum", 3},        {"senderAccid", "1"},
                {"senderNick", "甲"}, {"receiveAccid", "2"}, {"receiveNick", "乙"}};
    }
    static Json online() { return {{"type", 2}, {"data", {{"noticeId", 49001}, {"name", "甲"}, {"accid", "1"}}}}; }
    static size_t shown() {
        const auto& all = MainScene::root()->children();
        return size_t(
            std::count_if(all.begin(), all.end(), [](const Ref<Node>& node) { return node->tag() == 10001; }));
    }
    static size_t waiting() { return PD::giftTipMsgQueue.data.size(); }
};
}  // namespace

TEST_F(Banners, OfOneKindPlayOneAfterTheOther) {
    for (const Json& record :
         {gift(kCastle), Json{{"type", 1}, {"data", gift(404)}}, Json("?"),
          gift(kCastle).set("senderNick", std::string(9000, 'x')), gift(kCastle).set("giftNum", 1e300),
          gift(kCastle).set("giftNum", std::string(1700, '0') + "3")})
        AM::addNoticeMsg(record);
    driver.wait(2.5);
    EXPECT_EQ(shown(), 1u);
    EXPECT_EQ(waiting(), 4u);
    driver.wait(10);
    EXPECT_EQ(shown(), 0u);
    EXPECT_EQ(waiting(), 0u);
}

TEST_F(Banners, ADearGiftBurstsForEverybodyButWhoGaveIt) {
    for (const std::string& giver : {PD::user.accid, std::string("1")}) {
        AM::addNoticeMsg(gift(kDear).set("senderAccid", giver));
        driver.wait(0.5);
        EXPECT_EQ(shown(), 1u);
        const auto& all = MainScene::root()->children();
        EXPECT_EQ(std::ranges::count(all, int(TM::tier::reward), [](const Ref<Node>& node) { return node->order(); }),
                  giver == "1");
        driver.wait(12);
    }
}

TEST_F(Banners, CountTheGiftsApartFromANameThatEndsInDigits) {
    AM::addNoticeMsg(gift(kCastle).set("receiveNick", "小蛇0002"));
    driver.wait(1);
    const Node* banner = MainScene::root()->child(10001);
    ASSERT_TRUE(banner);
    const auto& line = banner->children().front()->children().front()->children();
    ASSERT_GT(line.size(), 3u);
    EXPECT_GT(line[3]->x(), line[2]->x() + line[2]->width() + 5);
}

// The field where one types, and a poster's only button; one that plays already makes way for a window that comes later.
TEST_F(Banners, LeaveWhatIsTappedBelowThemFree) {
    for (const char* panel : {"ChatPanel", "MoonNoticePanel", "FirstRechange"}) {
        for (const bool later : {false, true}) {
            BaseGame* window = later ? nullptr : Panels::open(panel);
            AM::addNoticeMsg(gift(kCastle));
            driver.wait(0.5);
            if (later) window = Panels::open(panel);
            const Node* banner = MainScene::root()->child(10001);
            ASSERT_TRUE(banner && window);
            EXPECT_GT(banner->y(), Stage::size().height / 2) << panel << later;
            driver.wait(8);
            window->remove();
        }
    }
}

// In the hall a name leads to its profile; over a window, also one that opens later, the finger means what lies below.
TEST_F(Banners, LetTheFingerThroughWhereAWindowIsOpen) {
    enum { no, before, after };
    for (const int open : {no, before, after}) {
        BaseGame* window = open == before ? Panels::open("ChatPanel") : nullptr;
        AM::addNoticeMsg(gift(kCastle));
        AM::addNoticeMsg(online());
        driver.wait(1);
        if (open == after) window = Panels::open("ChatPanel");
        driver.wait(0.5);
        const Node *given = MainScene::root()->child(10001), *online = MainScene::root()->child(10002);
        ASSERT_TRUE(given && online);
        const Node* name = given->children().front()->children().front()->children().front();
        for (const Node* one : {name, static_cast<const Node*>(online->find("Image_bg").get())}) {
            const Node* hit = Input::nodeAt(one->worldPoint({one->width() / 2, one->height() / 2}));
            EXPECT_EQ(hit == one, open == no) << open << " " << one->name();
        }
        driver.wait(8);
        if (window) window->remove();
    }
}

// The residents come online and give each other castles, and so it is never quiet for long.
TEST_F(Banners, BothKindsAreSeenInTheHall) {
    for (int kind : {10001, 10002})
        EXPECT_TRUE(driver.waitUntil([&] { return MainScene::root()->child(kind); }, 3600)) << kind;
}

TEST_F(Banners, TheEndOfOneThatWasCalledOffDoesNotStartAnother) {
    AM::addNoticeMsg(gift(kPlain));
    AM::clearShowMsg();  // its effect plays on
    AM::addNoticeMsg(gift(kCastle));
    AM::addNoticeMsg(gift(kCastle));
    driver.wait(2.5);
    EXPECT_EQ(shown(), 1u);
    EXPECT_EQ(waiting(), 1u);
}

// As a match begins.
TEST_F(Banners, WhoComesOnlineIsToldAlsoAfterOneWasCutOff) {
    AM::addNoticeMsg(online());
    driver.wait(1);
    AM::clearShowMsg();
    AM::addNoticeMsg(online());
    driver.wait(1);
    EXPECT_TRUE(MainScene::root()->child(10002));
}

// A new player's first sight of the hall is the hand on the endless mode.
TEST_F(Banners, WhatWasGivenMeanwhileWaitsForTheGuideInTheHall) {
    PD::setFuncState(PD::funcEnums::GameEndless, PD::funcLockStateEnums::Guide);
    MainScene::gotoScene(MainScene::login);
    AM::addNoticeMsg(gift(kDear));
    MainScene::gotoScene(MainScene::hall);
    EXPECT_TRUE(driver.waitUntil([] { return !Panels::layer()->children().empty(); }));
    EXPECT_EQ(waiting(), 1u);
}
