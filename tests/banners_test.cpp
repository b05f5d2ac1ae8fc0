// Tests the banners about gifts and about players who come online. Only one of each kind plays at a time, and none
// covers a control.
#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Notices.h"
#include "tests/logged_in.h"

namespace {
constexpr int kGiftTag = 10001, kOnlineTag = 10002;  // of the banners, as in Notice.cpp
// gifts with an effect, with a banner, and with both
constexpr int kEffectGift = 40001, kBannerGift = 40014, kBannerAndEffectGift = 40101;

class Banners : public LoggedIn {
protected:
    static Json gift(int id) {
        return {{"giftId", id},       {"giftNum", 3},        {"senderAccid", "1"},
                {"senderNick", "甲"}, {"receiveAccid", "2"}, {"receiveNick", "乙"}};
    }
    static Json online() { return {{"type", 2}, {"data", {{"noticeId", 49001}, {"name", "甲"}, {"accid", "1"}}}}; }
    static size_t bannerCount() {
        const auto& nodes = MainScene::root()->children();
        return size_t(
            std::count_if(nodes.begin(), nodes.end(), [](const Ref<Node>& node) { return node->tag() == kGiftTag; }));
    }
    static size_t queuedCount() { return PD::giftTipMsgQueue.data.size(); }
};
}  // namespace

TEST_F(Banners, PlayOneAfterTheOtherAndSkipBrokenRecords) {
    for (const Json& record :
         {gift(kBannerGift), Json{{"type", 1}, {"data", gift(404)}}, Json("?"),
          gift(kBannerGift).set("senderNick", std::string(9000, 'x')), gift(kBannerGift).set("giftNum", 1e300),
          gift(kBannerGift).set("giftNum", std::string(1700, '0') + "3")})
        AM::addNoticeMsg(record);
    driver.wait(2.5);
    EXPECT_EQ(bannerCount(), 1u);
    EXPECT_EQ(queuedCount(), 4u);
    driver.wait(10);
    EXPECT_EQ(bannerCount(), 0u);
    EXPECT_EQ(queuedCount(), 0u);
}

TEST_F(Banners, PreciousGiftsPlayAnEffectExceptForTheSender) {
    for (const std::string& sender : {PD::user.accid, std::string("1")}) {
        AM::addNoticeMsg(gift(kBannerAndEffectGift).set("senderAccid", sender));
        driver.wait(0.5);
        EXPECT_EQ(bannerCount(), 1u);
        const auto& nodes = MainScene::root()->children();
        EXPECT_EQ(std::ranges::count(nodes, int(TM::tier::reward), [](const Ref<Node>& node) { return node->order(); }),
                  sender == "1");
        driver.wait(12);
    }
}

TEST_F(Banners, SeparateTheCountFromANameThatEndsInDigits) {
    AM::addNoticeMsg(gift(kBannerGift).set("receiveNick", "小蛇0002"));
    driver.wait(1);
    const Node* banner = MainScene::root()->child(kGiftTag);
    ASSERT_TRUE(banner);
    const auto& line = banner->children().front()->children().front()->children();
    ASSERT_GT(line.size(), 3u);
    EXPECT_GT(line[3]->x(), line[2]->x() + line[2]->width() + 5);
}

// Banners usually appear where these windows have a text field or their only button. A banner that is already playing
// moves when the window opens.
TEST_F(Banners, DoNotCoverTheControlsOfAWindow) {
    for (const char* panel : {"ChatPanel", "MoonNoticePanel", "FirstRechange"}) {
        for (const bool windowOpensLater : {false, true}) {
            BaseGame* window = windowOpensLater ? nullptr : Panels::open(panel);
            AM::addNoticeMsg(gift(kBannerGift));
            driver.wait(0.5);
            if (windowOpensLater) window = Panels::open(panel);
            const Node* banner = MainScene::root()->child(kGiftTag);
            ASSERT_TRUE(banner && window);
            EXPECT_GT(banner->y(), Stage::size().height / 2) << panel << windowOpensLater;
            driver.wait(8);
            window->remove();
        }
    }
}

// In the hall, a tap on a name opens the player's profile. Over a window, the tap goes to the window, even if it has
// opened after the banner.
TEST_F(Banners, LetTapsThroughToAWindow) {
    enum { never, before, after };
    for (const int open : {never, before, after}) {
        BaseGame* window = open == before ? Panels::open("ChatPanel") : nullptr;
        AM::addNoticeMsg(gift(kBannerGift));
        AM::addNoticeMsg(online());
        driver.wait(1);
        if (open == after) window = Panels::open("ChatPanel");
        driver.wait(0.5);
        const Node *giftBanner = MainScene::root()->child(kGiftTag),
                   *onlineBanner = MainScene::root()->child(kOnlineTag);
        ASSERT_TRUE(giftBanner && onlineBanner);
        const Node* name = giftBanner->children().front()->children().front()->children().front();
        for (const Node* target : {name, static_cast<const Node*>(onlineBanner->find("Image_bg").get())}) {
            const Node* hit = Input::nodeAt(target->worldPoint({target->width() / 2, target->height() / 2}));
            EXPECT_EQ(hit == target, open == never) << open << " " << target->name();
        }
        driver.wait(8);
        if (window) window->remove();
    }
}

// The residents come online and give each other castles.
TEST_F(Banners, BothKindsAppearInTheHall) {
    for (int kind : {kGiftTag, kOnlineTag})
        EXPECT_TRUE(driver.waitUntil([&] { return MainScene::root()->child(kind); }, 3600)) << kind;
}

TEST_F(Banners, StayOneAtATimeAfterTheyWereCleared) {
    AM::addNoticeMsg(gift(kEffectGift));
    AM::clearShowMsg();  // its effect continues
    AM::addNoticeMsg(gift(kBannerGift));
    AM::addNoticeMsg(gift(kBannerGift));
    driver.wait(2.5);
    EXPECT_EQ(bannerCount(), 1u);
    EXPECT_EQ(queuedCount(), 1u);
}

// A match begins by clearing the banners.
TEST_F(Banners, OnlineBannersContinueAfterTheyWereCleared) {
    AM::addNoticeMsg(online());
    driver.wait(1);
    AM::clearShowMsg();
    AM::addNoticeMsg(online());
    driver.wait(1);
    EXPECT_TRUE(MainScene::root()->child(kOnlineTag));
}

// New players first see the guide of the endless mode.
TEST_F(Banners, GiftsWaitForTheGuideInTheHall) {
    PD::setFuncState(PD::funcEnums::GameEndless, PD::funcLockStateEnums::Guide);
    MainScene::gotoScene(MainScene::login);
    AM::addNoticeMsg(gift(kBannerAndEffectGift));
    MainScene::gotoScene(MainScene::hall);
    EXPECT_TRUE(driver.waitUntil([] { return !Panels::layer()->children().empty(); }));
    EXPECT_EQ(queuedCount(), 1u);
}
