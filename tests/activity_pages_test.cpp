// Tests the pages of the activity centre: their rules, items and texts, and what they show after each tap.

#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/harness.h"

namespace {
// Runs the game with an account made up for each test and drives it through short play scripts. A
// test calls logIn first, which starts the game, plays the account lines and ends in the hall.
// After that it opens pages, taps nodes by path and checks the texts, pictures, requests and
// balances it finds. The helpers share the one driver and game, so whatever a script changes stays
// in force for the later scripts of the same test.
class ActivityPages : public testing::Test, protected PlayedGame {
protected:
    // Plays the lines of `account` before the player logs in.
    void logIn(const std::string& account = "account allEvents true") {
        // The game must run before the account lines can be played, and they must be played before
        // the hall is reached, so that the hall and the pages open with these balances and tasks.
        start();
        playLines(account);
        // A failed ASSERT returns from logIn only, not from the test that called it. The test then
        // goes on, and its next script lines report their own failures.
        ASSERT_TRUE(reach("hall"));
        driver.wait(1);
    }
    // Plays lines of a play script, separated by semicolons, until one fails. A line may end in $ and the name of one
    // of the game's texts.
    void playLines(const std::string& text) {
        // The keys keep their $ because the lookup uses the rest of the line from the $ onwards.
        // An unknown name makes texts.at throw std::out_of_range, so each new $ name used in a
        // script needs an entry here.
        static const std::map<std::string, std::string> texts{
            {"$buySuccess", LG::buySuccess}, {"$diamondbuzu", LG::diamondbuzu}, {"$coinbuzu", LG::coinbuzu}};
        // std::ws drops spaces and line breaks before each line, so scripts can be wrapped and
        // indented freely. It also uses up the blanks after the last semicolon, so that getline
        // fails and ends the loop instead of giving an empty line. A semicolon can't be part of a
        // line, not even inside JSON or an expected text.
        std::istringstream script(text);
        for (std::string line; std::getline(script >> std::ws, line, ';');) {
            // For example, "expect text TipPanel $coinbuzu" keeps "expect text TipPanel " and gets
            // the value of LG::coinbuzu in place of the rest. Since everything from the $ to the
            // end is replaced, the name must come last in its line.
            if (const size_t at = line.find('$'); at != line.npos)
                line.replace(at, line.npos, texts.at(line.substr(at)));
            // play returns an empty string on success. A fatal check stops the script at the first
            // failure, because later lines depend on the screen that the earlier ones left. It
            // leaves playLines only, so a test that goes on to use nodes directly must ask
            // HasFatalFailure first.
            ASSERT_EQ(play(line), "") << line;
        }
    }
    // A tap that fails is reported with the driver's reason, but doesn't end the test, so the
    // loops over pages still reach their remaining rows.
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << name << ": " << driver.why(); }
    // Removes a centre that is still open before it opens another, so loops can call it for page
    // after page without closing anything. With 21 it plays: open ActCenterPanel {"selType": 21}.
    // The wait gives the page time to load before the caller taps on it.
    void open(int type) {
        if (Node* centre = MainScene::root()->find("ActCenterPanel").get()) centre->remove();
        EXPECT_EQ(play("open ActCenterPanel {\"selType\": " + std::to_string(type) + "}"), "");
        driver.wait(1.5);
    }
    // The text may contain * for parts that don't matter to the test. The node and the text are
    // joined by a space, so a node path with a space in it would be split in the wrong place.
    void expectText(const std::string& node, const std::string& text) {
        EXPECT_EQ(play("expect text " + node + " " + text), "");
    }
};

TEST_F(ActivityPages, ShowTheirRules) {
    logIn();
    // The name of the button differs between pages, so each row carries its own. The patterns
    // quote a few phrases in the order in which the rules show them, and leave the wording between
    // them free to change.
    const struct {
        int type;
        const char *button, *rules;
    } pages[] = {{ActKind::goldDraw, "btn_rules", "*每天可以免费摇1次*伊甸园"},
                 {ActKind::dressValue, "wenhao", "*60级前每级都有等级奖励*装扮值说明"},
                 {ActKind::rewardLadders, "btn_rules", "*登录奖励不补发*"},
                 {ActKind::themedSkin, "btn_rules", "*进阶、觉醒霓裳*"},
                 {ActKind::themedShop, "btn_rules", "*11月24日-1月4日*夜市里的好货每人限购*"},
                 {ActKind::timeBlackShop, "btn_rules", "*12月15日-1月4日*时光夜市只摆几天*"},
                 {ActKind::timeCabin, "btn_rules", "*小屋每天零点换一批珍藏*时光小屋"},
                 {ActKind::newYear, "btn_rules", "*用绿宝石放烟花*四叶草可以在新春集市兑换*"},
                 {ActKind::playGame, "btn_rule", "*完成无尽模式的任务*奖票可以兑换钻石*"},
                 {ActKind::follow, "btn_rule", "*关注新朋友*奖票可以提现*请不要填写真实信息*"}};
    for (const auto& page : pages) {
        // Adds the page's type to each failure message in this round, as the checks themselves
        // don't say which row they belong to.
        SCOPED_TRACE(page.type);
        open(page.type);
        tap(page.button);
        expectText("RulesPanel", page.rules);
    }
    // This page stands outside the table because its help button is tapped only after another tab
    // of the same centre has been chosen, a step the rows have no room for.
    open(ActKind::skinBlack);
    tap("scroll_left/tab_18/touch");
    driver.wait(0.5);
    tap("btn_help");
    expectText("RulesPanel", "*每充值1元获得10积分*充值排行*");
}

TEST_F(ActivityPages, ShowTheDetailsOfTheirItems) {
    logIn();
    // Each pair holds the path of an item on the page and the name that its detail card must show.
    // Places are counted by the page, so a changed order of goods or prizes has to be followed
    // here.
    const struct {
        int type;
        std::vector<std::pair<const char*, const char*>> goods;
    } pages[] = {
        {ActKind::limited,
         {{"cell_0/goods_1", "钻石"}, {"cell_0/goods_2", "春风沙燕碎片"}, {"cell_2/goods_2", "复活卡"}}},
        {ActKind::rewardLadders, {{"prizes/prize_1", "飞天小蛇碎片"}, {"cell_3/item_3", "奖券"}}},
        {ActKind::themedSkin, {{"item1/prize", "龙币"}, {"item2/prize", "进阶石"}}},
        {ActKind::themedShop, {{"cell_2/item_1", "龙币"}, {"cell_2/item_2", "进阶石"}}},
        {ActKind::timeBlackShop, {{"cell_3/item_1", "钻石"}, {"cell_3/item_2", "金币"}, {"cell_3/item_4", "复活卡"}}},
        {ActKind::newYear, {{"lantern_1", "醒狮吉吉碎片"}, {"lantern_4", "钻石"}}},
        {ActKind::playGame, {{"slot_1/touch", "奖票"}, {"slot_5/touch", "星星糖"}}},
    };
    // The page is opened once for its whole list of goods. The detail card is therefore closed
    // after each check, with a short wait, so that the next tap reaches the page again and not the
    // card.
    for (const auto& page : pages) {
        open(page.type);
        for (const auto& [place, name] : page.goods) {
            SCOPED_TRACE(place);
            tap(place);
            expectText("awardDetail/name", name);
            tap("awardDetail/touch");
            driver.wait(0.5);
        }
    }
}

TEST_F(ActivityPages, LimitedEventPaysForTasksAndExchangesItsCoins) {
    logIn("account allEvents true; account wallet.coin 20");
    // The coins are traced from 20. The sign-in reward pays 3 and the task of three matches pays
    // 2, which gives 25. The item in cell_2 costs 12, so 13 are left. The centre's red point must
    // outlast the first claim, because the match task can still be claimed, and go out after the
    // second. The tasks are set while the centre is closed, and show up when it opens again.
    playLines(R"(
        open ActCenterPanel; wait 1; expect text guidance 攒下雪花币*; tap TimeActivityPanel/tab_3; wait 0.5;
        expect text guidance 任务每天更新*; expect no TimeActivityPanel/tab_3/dot; tap closeBtn;
        account events.1.tasks {"matches": 3, "kills": 4}; open ActCenterPanel; wait 1; tap TimeActivityPanel/tab_2;
        expect text cell_1 x4 累计签到  1/3 x300 未完成; wait 0.5; tap cell_0/wcBtn; wait 1.5; expect text rewardPanel3 x200 金币 x3 雪花币*; tap sureBtn; wait 1;
        expect no TimeActivityPanel/tab_2/dot; wait for scroll_left/tab_1/redpoint; tap TimeActivityPanel/tab_3;
        expect text cell_1 x2 累计击败 4/10 条小蛇 前往; tap cell_0/wcBtn; wait 1.5; expect text rewardPanel3 x2 雪花币*;
        tap sureBtn; wait 1; expect text cell_0 x2 完成 3/3 场对局 已领取; expect no TimeActivityPanel/tab_3/dot;
        expect no scroll_left/tab_1/redpoint; tap TimeActivityPanel/tab_1; expect text cell_2 25 /12 *0/5*;
        tap cell_2/exchangeBtn; wait 1.5; tap sureBtn; wait 1; expect text cell_2 13 /12 *1/5*;
        expect text cell_0 13 /90*;
    )");
    // The item costs 90 coins and 13 are left, so the tap itself must fail. play then returns a
    // reason instead of an empty string.
    EXPECT_NE(play("tap cell_0/exchangeBtn"), "") << "it is too expensive";
}

TEST_F(ActivityPages, TimeCabinSellsItemsAndRefreshesItsOffers) {
    // The slots fix what the shop offers, so the cells below have known goods and prices. The 3007
    // among the owned skins is what makes 鲤鱼旗 appear as 已购买: with the same slots but without it,
    // the next test finds that item on sale for 320.
    logIn(R"(
        account allEvents true; account wallet.diamonds 170; account bag.51 10;
        account events.21.slots [12, 0, 8, 9, 2, 13, 14, 15, 5]; account skins.owned [1,2,3,5,3007];
    )");
    // The discount of cell_0 is 8折, so 20 becomes 16. The prepared stock reply gives the player 40
    // pieces of an item that needs 40, and the card then shows a state instead of its progress.
    // After clear, the same cell shows 0/40 again. Later the 10 coins grow by 340 to 350, and the
    // purchase for 67 leaves 283. The refreshes take 120 of the 170 diamonds in total, and once
    // the five of the day are used up, a sixth brings only a toast.
    playLines(R"(
        open ActCenterPanel {"selType": 21}; wait 1;
        expect text TimeCabinPanel *x1 鲤鱼旗 已购买 *x5 洗练石 25 x10 *剩余5次 还剩13天*;
        expect text corner/coin/count 10; expect text cell_0 x1 觉醒石 16 20 8折 珍贵; wait for cell_0/buy/diamond;
        expect no cell_0/buy/time; wait for cell_2/buy/time; expect no cell_2/buy/diamond; expect no cell_7/discount;
        expect no cell_7/tag; tap cell_0/touch; expect text TimeCabinBuyDetailPanel x1 购买 16 觉醒石; wait 0.5;
        tap TimeCabinBuyDetailPanel/btn_close; wait 0.5;
        reply time_shop_stock {"code":0,"data":{"mainStock":1,"subStock":3,"debrisNum":40}}; tap cell_8/touch;
        wait for TimeCabinBuyDetailPanel/state; expect no TimeCabinBuyDetailPanel/pieces/progress; clear; wait 0.5;
        tap TimeCabinBuyDetailPanel/btn_close; wait 0.5;
        tap cell_8/touch; expect text TimeCabinBuyDetailPanel x10 *0/40 合成预览 购买 67 樱花结碎片; wait 0.5;
    )");
    // If the player has too few coins, the shop sells more.
    playLines(R"(
        tap btn_buy; expect text TimeIconBuyPanel 65时光币 ￥6 340时光币 ￥30 800时光币 ￥68 *; wait 0.5;
        tap item2/buyBtn; tap BlueBtn; wait 2; expect text rewardPanel3 x340 时光币*; tap sureBtn; wait 1;
        tap TimeIconBuyPanel/btn_close; expect text corner/coin/count 350; wait 0.5; tap btn_buy; wait 2;
        expect text rewardPanel3 x10 樱花结碎片*; tap sureBtn; expect text corner/coin/count 283; wait for cell_8/taken;
        expect no TimeCabinBuyDetailPanel; wait 1;
    )");
    // The first refresh is free. Each further one costs more.
    playLines(R"(
        tap refresh; expect text refresh 20; expect text corner/diamond/count 170; wait 1; tap refresh; wait 1;
        tap refresh; expect text refresh 40; wait 1; tap refresh; wait 1; tap refresh; expect text remaining 剩余0次;
        expect text corner/diamond/count 50; expect text corner/coin/count 283; wait 1; tap refresh;
        expect text TipPanel 今日次数已用完; expect sums;
    )");
}

TEST_F(ActivityPages, ShopsLeadToMoreMoneyIfThePlayerHasTooLittle) {
    // Both balances lie below the prices tried here: 10 diamonds against 16 and 160, and 3000 gold
    // against 32000. Raising either of them past its price would turn the refusals into real
    // purchases.
    logIn(R"(
        account allEvents true; account wallet.diamonds 10; account wallet.gold 3000;
        account events.21.slots [12, 0, 8, 9, 2, 13, 14, 15, 5];
    )");
    // Too few diamonds open the diamond shop above the purchase card, so the script closes the
    // shop first and then the card. Too little gold takes another path: a toast appears, the
    // purchase card goes away and the gold draw page comes up with its free draw. The buy buttons
    // of cell_5 and cell_2 must each show only the currency that they take.
    playLines(R"(
        open ActCenterPanel {"selType": 21}; wait 1; tap cell_0/touch; wait 1; tap btn_buy;
        expect text ShopPanel *彩钻商店*; tap ShopPanel/close; wait 0.5; tap TimeCabinBuyDetailPanel/btn_close; wait 0.5;
        tap cell_1/touch; expect text TimeCabinBuyDetailPanel 130 购买 320 鲤鱼旗; wait 0.5;
        tap TimeCabinBuyDetailPanel/btn_close; wait 0.5;
        tap scroll_left/tab_15/touch; wait 1; wait for cell_5/buy/diamond; expect no cell_5/buy/coin;
        wait for cell_2/buy/coin; expect no cell_2/buy/diamond; tap TimeShopPanel/cell_5/touch; wait 0.5;
        expect text TimeShopBuyDetailPanel 0/40 160 1 18 星空旅人碎片; tap TimeShopBuyDetailPanel/btn_buy;
        expect text ShopPanel *彩钻商店*; tap ShopPanel/close; wait 0.5; tap TimeShopBuyDetailPanel/btn_close; wait 0.5;
        tap TimeShopPanel/cell_2/touch; wait 0.5; expect text TimeShopBuyDetailPanel 100 32000 深海泡泡;
        tap TimeShopBuyDetailPanel/btn_buy; expect text TipPanel $coinbuzu; wait 1.5;
        expect text EdenParkPanel *免费摇1次*; expect no TimeShopBuyDetailPanel; expect sums;
    )");
}

TEST_F(ActivityPages, GoldDrawOffersTheRemainingDrawsOfTheDay) {
    logIn("account allEvents true; account wallet.diamonds 10");
    // A refused advert must give a toast and no draw. Two adverts that succeed give two draws at
    // price 0, after which the advert button is gone. Adverts are then refused again, yet the free
    // draw works, so it can't depend on one. The 10 diamonds pay for two single draws of 5, the
    // second from the result panel, which leaves 0 and makes the ten draws for 45 unaffordable.
    playLines(R"(
        open ActCenterPanel {"selType": -1}; wait 1; wait for scroll_left/tab_22/redpoint;
        reply AD {"result": 1, "message": "没有广告"}; tap btn_adv; expect text TipPanel 没有广告; clear; wait 0.5; tap btn_adv;
        expect sent edenParkSeek*"isVideo":1,"price":0; wait 2; expect text AwardPanel *再摇1次 5 看视频摇1次;
        wait for EdenParkPanel/btn_adv; tap advBtn; wait 2; expect text AwardPanel *再摇10次 45 再摇1次 5; tap AwardPanel/btn_close; wait 1;
        expect no btn_adv; reply AD {"result": 1, "message": "没有广告"}; tap btn_free; wait 2; tap AwardPanel/btn_close;
        expect no scroll_left/tab_22/redpoint;
        expect text EdenParkPanel/buttons 摇1次 5 摇10次 45; wait 1; expect text EdenParkPanel/diamond/count 10;
        tap btn_one; wait 2; tap buy1Btn; expect sent edenParkSeek*"type":1,"isVideo":0,"price":5; wait 2;
        tap AwardPanel/btn_close; wait 1; expect text EdenParkPanel/diamond/count 0; tap btn_ten;
        expect text TipPanel $diamondbuzu; expect sums;
    )");
}

TEST_F(ActivityPages, DressLevelsPayBothOfTheirRewards) {
    // Each level has a plain reward and one for watching an advert. These lists leave open the
    // plain reward of level 2 and both rewards of level 12, as level 13 isn't reached yet.
    logIn(R"(
        account allEvents true; account dressTaken [3,4,5,6,7,8,9,10,11];
        account dressTakenForAdvert [2,3,4,5,6,7,8,9,10,11];
    )");
    // Row n of the list belongs to level n + 2, so cell_0 is level 2 and cell_10 is level 12. The
    // plain claim sends type 0 and goes through although adverts are refused. The red point stays
    // on, since level 12 is still open. The refusal remains in force until clear in the next
    // script, where it stops the first tap on the advert reward.
    playLines(R"(
        open ActCenterPanel {"selType": 0}; wait 1; expect no DressAwardPanel/cell_0/hh_btn;
        reply AD {"result": 1, "message": "没有广告"}; tap DressAwardPanel/cell_0/lq_btn; expect sent dress_up_reward*"lv":2,"type":0; wait 1.5;
        expect text rewardPanel3 x500 金币 x5 钻石*; tap sureBtn; wait 1; expect text cell_0 2级奖励*已领取;
        wait for scroll_left/tab_23/redpoint; tap closeBtn;
    )");
    // The list opens at the first reward to claim.
    playLines(R"(
        open ActCenterPanel {"selType": 0}; wait 1; tap DressAwardPanel/cell_10/hh_btn;
        expect text TipPanel 没有广告; clear; wait 0.5; tap DressAwardPanel/cell_10/hh_btn;
        expect sent dress_up_reward*"lv":12,"type":1; wait 1.5; expect text rewardPanel3 x800 金币 x8 钻石*; tap sureBtn;
        expect text cell_11 13级奖励*未达到; expect sums;
    )");
}

TEST_F(ActivityPages, RechargeRewardsCountPaymentsAndSpending) {
    // The tabs for single payments must use the largest payment, 18, and the tabs for sums the 30
    // of the day. Different numbers reveal a tab that reads the wrong one. The total of 48 differs
    // from both and isn't expected in any row. The key 20444 must be the day on which the test
    // plays, or the tabs of the day would find no payments.
    logIn(R"(
        account allEvents true; account recharge {"total": 48, "days": {"20444": {"all": 30, "most": 18}}};
    )");
    // The diamonds spent are set before the centre opens. With 160, the steps of 50 and 150 can be
    // claimed, while those of 200 and 300 still send the player on to spend more.
    playLines(R"(account spentDiamonds 160; open ActCenterPanel {"selType": 21}; wait 1)");
    // Tabs that can't be reached at once come with a drag of the tab list. The other rows keep the
    // default, a short wait that moves nothing. The rows run in this order down the list, so each
    // drag starts from where the one before it stopped.
    const struct {
        const char *tab, *text, *scroll = "wait 0.3";
    } ladders[] = {
        {"14", "单笔充值 * 当前已充值 18元 单笔充值 30元 x2000 x30 前往 *"},
        {"13", "每日单充 * 今日已充值 18元 今日单笔充值 6元 x1000 x5 领取 今日单笔充值 30元 x30 x2 前往 *"},
        {"12", "累计充值 * 当前已充值 30元 累计充值 30元 x2000 x30 领取 累计充值 98元 *前往*"},
        {"11", "每日累充 * 今日已充值 30元 今日充值 6元 x1000 x5 领取 今日充值 30元 x30 x2 领取 今日充值 68元 *前往*",
         "drag scroll_left 0 -350 1"},
        {"10", "累计消费 * 当前已消费 160钻石 累计消费 200 x1000 x1 前往 *"},
        {"8", "每日消费 * 今日已消费 160钻石 今日消费 50 x500 领取 今日消费 150 x1000 x1 领取 今日消费 300 *前往*",
         "drag scroll_left 0 -250 1"}};
    for (const auto& ladder : ladders) {
        SCOPED_TRACE(ladder.tab);
        play(ladder.scroll);
        tap("scroll_left/tab_" + std::string(ladder.tab) + "/touch");
        driver.wait(0.5);
        expectText("nodeMiddle", ladder.text);
    }
    // Spending rises to 300 while another screen covers the page, and the page must show the third
    // reward as claimable once the player is back, without being opened anew. The rewards are then
    // claimed in the order 150, 50, 300. The rows keep their places after a claim, and the red
    // point may go out only after the last one.
    playLines(R"(
        tap cell_2/pay_btn; expect text ManghePanel *抽1次 *; account spentDiamonds 300; wait 1; tap ManghePanel/ButtonBack;
        expect text cell_2 今日消费 300 x1000 x1 领取; wait for scroll_left/tab_8/redpoint; tap cell_1/lingqu_btn; expect sent cumulative_recharge_reward*"amount":150;
        wait 1.5; expect text rewardPanel3 *x1000 金币*; tap sureBtn; expect text cell_1 今日消费 150 x1000 x1 已领取;
        wait 1; wait for scroll_left/tab_8/redpoint; tap cell_0/lingqu_btn; wait 1.5; tap sureBtn; wait 1;
        tap cell_2/lingqu_btn; wait 1.5; tap sureBtn; wait 0.5;
        expect no scroll_left/tab_8/redpoint; expect sums;
    )");
}

TEST_F(ActivityPages, SpaceTimeBoxesOfferTheMissingKeys) {
    // The keys are chosen so that some boxes can be opened and others can't. With 1 red and 30
    // blue keys, the box in cell_0 lacks red ones because it needs 4, while the one in cell_2 is
    // covered by its price of 1 and 20.
    logIn(R"(
        account allEvents true; account recharge.total 598; account bag.55 1; account bag.54 30;
        account wallet.diamonds 100;
    )");
    // Opening the box in cell_2 leaves 1 - 1 = 0 red and 30 - 20 = 10 blue keys, which the corner
    // must show. From then on, each box names the keys that are missing. Its confirm button leads
    // to the screen that sells them: blue keys are exchanged for diamonds and red ones are bought
    // with money. The order matters, since these later amounts rest on the first purchase.
    playLines(R"(
        open ActCenterPanel {"selType": 23}; wait 1;
        expect text SpaceTimeBoxPanel 时空宝箱 活动时间：12月8日-1月4日 用钥匙打开时空宝箱*自选皮肤宝箱 4 30 兑换 *; wait for cell_0/Button_buy/short; wait for cell_3/Button_buy/ready;
        expect no cell_3/red;
        tap cell_2/Button_buy; expect text spaceTimeBoxTips 用钥匙兑换豪华礼包？ x1 x20 *; wait 0.5; tap btn_sure;
        expect text rewardPanel3 x1 豪华礼包 放入背包 立即打开; wait 1.5; tap backPackBtn;
        expect text SpaceTimeBoxPanel/corner 0 10; wait 1; tap cell_4/Button_buy;
        expect text spaceTimeBoxTips 还差这些钥匙，去买吗？ x1 *; wait 0.5; tap btn_sure;
        expect text commonCurrencyExchangePanel x1 蓝钥匙 已有 10 1 5 购买钥匙; wait 0.5;
        tap commonCurrencyExchangePanel/btn_close; wait 0.5; tap cell_0/Button_buy;
        expect text spaceTimeBoxTips 还差这些钥匙，去买吗？ x4 *; wait 0.5; tap btn_sure;
        expect text commonPay x1 红钥匙 已有 0 ￥6 购买钥匙; wait 0.5; tap commonPay/btn_close; wait 0.5;
        tap cell_1/touch; expect text commonBoxItemPanel x1 西瓜冰沙 x1 泡澡小鸭 x1 珍珠奶茶 兑换 *; wait 0.5;
        tap commonBoxItemPanel/sureBtn; expect text spaceTimeBoxTips 还差这些钥匙，去买吗？ x3 *; expect sums;
    )");
}

TEST_F(ActivityPages, LuckyWheelLeadsToCoinsIfThereAreTooFew) {
    logIn(R"(
        clock "2026-01-05 10:00:00"; account bag.50 5; account wallet.diamonds 70; account skins.owned [1,2,3,5];
    )");
    // The first draw costs the 5 coins and leaves 0, so the next tap opens the gift packs instead
    // of the wheel. The free pack pays 3 coins and the bought one 25, which makes 28. The draw
    // after that costs 10 and leaves 18, the balance with which the exchange panel opens in the
    // next script. There, ten coins cost 30 diamonds, so four lots cost 120 against the 70 in the
    // wallet. The button for less must stop at one lot.
    playLines(R"(
        open ActCenterPanel {"selType": 16}; wait 1; expect text winners * 抽到了 * 奖励！;
        expect text corner/coin/count 5;
        wait for scroll_left/tab_1/redpoint; tap btn_draw; wait 6; expect text rewardPanel3 x800 金币*; tap sureBtn;
        wait 1; wait for prize_8/won; expect no prize_9/won; expect text corner/coin/count 0; tap btn_draw;
        expect text NiChangGiftPackPanel 每日福利 x3 今日限购0/1 免费领取 飞天礼包 * 霓裳礼包 x120 x5 x1 今日限购0/1 ￥30 购买*;
        wait 0.5; tap pack_2/btn_buy; tap BlueBtn; expect text TipPanel $buySuccess; wait 2; expect text rewardPanel3 x25 龙币 x2 进阶石*; tap sureBtn;
        expect text pack_2 *今日限购1/1 已领取; wait 1; tap btn_free; wait 1.5; tap sureBtn; wait 0.5;
        tap NiChangGiftPackPanel/btn_close; expect text corner/coin/count 28; expect no btn_deal/dot;
        expect no scroll_left/tab_1/redpoint; wait 0.5; tap btn_draw; wait 6; tap sureBtn; wait 1;
    )");
    // The player can now only exchange diamonds, but has too few for four exchanges of ten coins.
    playLines(R"(
        tap btn_draw; expect text NiChangExchangePanel 18 已兑换 0/60 x10 龙币 1 30 *; tap btn_less; wait 0.3;
        expect text bg/num x10; tap btn_more; tap btn_more;
        tap btn_more; expect text NiChangExchangePanel 18 已兑换 0/60 x40 龙币 4 120 *; tap bg/btn_buy;
        expect text TipPanel $diamondbuzu; expect sums;
    )");
}

TEST_F(ActivityPages, RewardLaddersShowDotsForUnclaimedRewards) {
    logIn(R"(clock "2026-01-05 10:00:00"; account history.days 5)");
    // Only the login ladder may carry a dot, since it alone has a reward waiting. The account has
    // played on five days, but a single claim for day 1 is enough to put out both the ladder's dot
    // and the red point of the tab.
    playLines(R"(
        open ActCenterPanel {"selType": 17}; wait 1; wait for ladder_3/dot; expect no ladder_1/dot;
        expect no ladder_2/dot; expect text cell_2 累计充值68元 0/68 x50 x3 x1 未达成; tap ladder_3;
        expect text cell_0 累计登录1天 1/1 x300 x2 领取; tap btn_claim; expect sent ni_activity_sign_reward*"day":1;
        wait 1.5; expect text rewardPanel3 x2 龙币 x300 金币*; tap sureBtn; expect no ladder_3/dot;
        expect no scroll_left/tab_2/redpoint; expect sums;
    )");
}

TEST_F(ActivityPages, NewYearDrawLeadsToGemsIfThereAreTooFew) {
    // The gems are the price of one draw plus 2, taken from Economy, so the first draw leaves 2
    // whatever that price is. The second draw is meant to fall short, which needs a price above 2.
    logIn(R"(clock "2026-02-03 10:00:00"; account bag.57 4; account wallet.diamonds 70; account bag.56 )" +
          std::to_string(Economy::amount("newYear.one") + 2));
    // The gems run from the 2 left over, plus 5 free, 45 from the pack and 7 bought for 10
    // diamonds, to 59. The diamonds fall from 70 to 60. The corner must show both next to the 4
    // clovers. In the market, a swap that the clovers can't pay for must give a toast and leave
    // the 4 and the limit of 0/1 as they were.
    playLines(R"(
        open ActCenterPanel {"selType": 24}; wait 1; expect text lanterns 醒狮吉吉碎片 奖券 四叶草 钻石; wait for btn_gift/dot; wait for scroll_left/tab_1/redpoint;
        tap btn_one; expect sent newYear_lottery*"num":1; wait 2; tap sureBtn; wait 1; expect text corner/gem/count 2;
        tap btn_one;
        expect text ActNewYearGift *每日福利 x5 *红包礼盒 x45 今日限购: 0/2 ￥6购买 烟花礼盒 * 团圆礼盒 x230 *; wait 0.5;
        tap btn_free; wait 1.5; expect text rewardPanel3 x5 绿宝石*; tap sureBtn; wait 0.5; expect no btn_gift/dot;
        expect no btn_free/dot; tap cell_1/btn_buy; tap BlueBtn; expect text TipPanel $buySuccess; wait 1.5;
        expect text rewardPanel3 x45 绿宝石*; tap sureBtn; expect text ActNewYearGift *红包礼盒 x45 今日限购: 1/2 *; wait 0.5;
        expect no scroll_left/tab_1/redpoint; tap btn2; expect text ActNewYearGift *x7 1 10 购买*; tap btn_buy; wait 1.5;
        expect text rewardPanel3 x7 绿宝石*; tap sureBtn; wait 0.5; tap ActNewYearGift/btn_close;
        expect text actNewYear/corner 4 59 60 *; wait 0.5; tap btn_market;
        expect text ActNewYearExchange 4 醒狮吉吉碎片 x2 今日限购: 0/5 4 彩虹礼花 * 复活卡 x1 今日限购: 0/5 1 *;
        wait 0.5; tap cell_1/btn_swap; expect text TipPanel *不足*;
        expect text ActNewYearExchange 4 *彩虹礼花 x1 今日限购: 0/1*; expect sums;
    )");
}

TEST_F(ActivityPages, TreasureBoxCountsItsBoxesAndSweets) {
    logIn(R"(clock "2026-02-03 10:00:00"; account wallet.diamonds 70)");
    // The 70 diamonds pay for two single boxes at 5 and ten boxes at 50, and 10 are left. The
    // button in the result panel repeats the last kind of draw, so after the ten it asks for 50
    // again and leads to the shop. Single draws and draws of ten have their own limits for the
    // day: two singles turn 200 into 198 and leave the 20, and one ten turns 20 into 19.
    playLines(R"(
        open ActCenterPanel; wait 1; tap scroll_left/tab_2/touch; wait 1; wait for jar_2/dot; expect no jar_1/dot;
        expect text lists 开宝箱 糖果兑换 攒糖任务 0/8 已兑换  0/1 x50 x1 *; tap btn_box;
        expect text MengshePanel/box x0 x0 x0 再开20次必得彩虹糖 开1次 5 还剩200次 开10次 50 还剩20次 *; wait 0.5;
        tap box/btn_one; expect sent treasure_chest_lottery*"type":1; wait 2;
        expect text MengsheAward x*糖 确定 再开1次 5; expect no btn_again/badge; tap btn_again; wait 3; tap btn_ok; wait 1;
        expect text MengshePanel/box * 开1次 5 还剩198次 开10次 50 还剩19次 *; tap box/btn_ten;
        expect sent treasure_chest_lottery*"type":2; wait 4; wait for MengsheAward/sweet_10; tap btn_again;
        expect text ShopPanel *彩钻商店*; expect sums;
    )");
}

TEST_F(ActivityPages, NightMarketMovesSoldOutStallsToTheEnd) {
    logIn("account allEvents true; account wallet.diamonds 300");
    // One purchase empties the stall in cell_0, which goes to the end, so 进阶石摊 moves up from
    // cell_1 with its count of 1/3 kept. Buying 龙币小袋 for money empties that stall too and brings
    // 觉醒石摊 into cell_1. Paths name places and not goods, so the same cell_1 means three different
    // stalls here. The first purchase already takes the 300 diamonds down to 180, and the second
    // leaves too few for the last one at 180.
    playLines(R"(
        open ActCenterPanel {"selType": 19}; wait 1; tap cell_1/btn_diamonds; wait 1.5;
        expect text rewardPanel3 x40 进阶石*; tap sureBtn; expect text cell_1 进阶石摊 x40 活动限购 1/3 120; wait 1;
        tap cell_0/btn_diamonds; wait 1.5; tap sureBtn; wait 0.5;
        expect text NiChangShopPanel *夜市 进阶石摊 x40 活动限购 1/3 120 龙币小袋 x55 x5 *; wait 0.5;
        expect no cell_1/btn_diamonds; tap cell_1/btn_money; tap BlueBtn; expect text TipPanel $buySuccess; wait 2; expect text rewardPanel3 x55 龙币 x5 进阶石*;
        tap sureBtn; wait 0.5; expect text cell_1 觉醒石摊 *活动限购 0/2 180; wait 0.5; tap cell_1/btn_diamonds;
        expect text ShopPanel *彩钻商店*; expect sums;
    )");
}

TEST_F(ActivityPages, RankingShowsPlacesAndPrizes) {
    logIn();
    // The first reply fills the list and the second one empties it. Changing to another tab and
    // back makes the page ask again. The fourth place shows its number as text, while the first
    // three show none. A rank of -1 stands for a player without a place, and must read 未上榜. The
    // player's own row shows the name from the account and not the 乙 from the reply.
    playLines(R"(
        reply recharge_rank_rank {"code": 0, "data": {"rank": 2, "score": 40, "list": [
            {"rank": 1, "nickname": "甲", "score": 70}, {"rank": 2, "nickname": "乙", "score": 40},
            {"rank": 3, "nickname": "丙", "score": 30}, {"rank": 4, "nickname": "丁", "score": 20}], "rewards": [
            {"rank": "1", "props": [{"id": 2001, "num": 1}]}, {"rank": "2-3", "props": [{"id": 4, "num": 400}]}]}};
        open ActCenterPanel {"selType": 25}; wait 1; tap scroll_left/tab_18/touch; wait 0.5;
        expect text RankCloudPanel *活动时间：12月15日-1月4日 *; expect text scroll 甲 70 乙 40 丙 30 4 丁 20; expect text itemMe 小蛇0001 40;
        expect text scroll_rwd 第1名可得 x1 定制击杀 第2-3名可得 x400 钻石; expect no RankCloudPanel/empty;
        reply recharge_rank_rank {"code": 0, "data": {"rank": -1, "score": 0, "list": []}}; tap scroll_left/tab_19/touch;
        wait 0.5; tap scroll_left/tab_18/touch; wait 0.5; expect text RankCloudPanel/empty 榜单还空着*;
        expect text itemMe 未上榜 小蛇0001 0;
    )");
    // A failed script returns here as if nothing had happened, and the ranking page may then not
    // be on screen. Stopping keeps the next lines from using a node that isn't there.
    if (HasFatalFailure()) return;
    const Node& ownHead = *driver.node("itemMe/head");
    EXPECT_NE(ownHead.child<Image>("head_image_add")->picture(), "hall/head_yuan")
        << "the player's own portrait should be shown";
}

TEST_F(ActivityPages, TicketDrawsShowTheTaskAndTheExchange) {
    logIn(R"(clock "2026-12-04 10:00:00"; account bag.60 1; account bag.61 5; account bag.62 8)");
    // Both draws use the same kind of page, so each must show its own title and hide the other's,
    // and only the one for follows may show the money. Playing endless mode completes the task,
    // which can be claimed twice. Each claim pays one film ticket, so the number of draws goes
    // from 9 to 10 and 11, and the red point goes out with the second.
    playLines(R"(
        open ActCenterPanel {"selType": 27}; wait 1;
        expect text column *关注新朋友 领电影票 奖票提现 关注1位玩家 还可完成2次 x1 前往 提现 1元 规则; expect no title_play;
        wait for title_follow; wait for money; expect no column/diamond; tap btn_go; expect text FriendsPanel *我的邀请码*; wait 0.5;
        tap FriendsPanel/btn_close; wait 0.5; tap closeBtn; open ActCenterPanel {"selType": 26}; wait 1;
        expect text left_num 9; expect no cost; wait for title_play; expect no title_follow; expect no money;
        expect no scroll_left/tab_4/redpoint; tap closeBtn; account endless.played 400; open ActCenterPanel; wait 1;
        wait for scroll_left/tab_4/redpoint; tap scroll_left/tab_4/touch; wait 1;
        expect text column 恭喜 * 抽中 * 玩无尽模式 领电影票 奖票换钻石 完成1局无尽 还可完成2次 x1 领取 兑换钻石 规则; tap btn_claim;
        wait 1.5; expect text rewardPanel3 x1 电影票*; tap sureBtn; expect text left_num 10; wait 1; tap btn_claim;
        wait 1.5; tap sureBtn; expect text column *今日已全部完成 x1 已领取*; expect text left_num 11;
        expect no scroll_left/tab_4/redpoint;
    )");
}

TEST_F(ActivityPages, PostersShowThePrizes) {
    logIn(R"(clock "2026-01-05 10:00:00"; account posters "ladders")");
    // A tap on a prize opens its detail card above the poster. The back key must close only that
    // card: the poster has to be there still for the tap on its own close button that follows.
    playLines(R"(
        open ActNoticePanel; wait 1; wait for ActNoticePanel/quality;
        wait for ActNoticePanel/icon; expect text ActNoticePanel 活动中心好礼 机甲零号 珍珠公主 金币雨 *;
        tap ActNoticePanel/touch#2; expect text awardDetail/name 珍珠公主; tap awardDetail/touch; wait 0.5;
        tap ActNoticePanel/close; expect no ActNoticePanel; open NiChangLclxNoticePanel; wait 1;
        tap NiChangLclxNoticePanel/prize_2; expect text awardDetail/name 觉醒石; key back; expect no awardDetail;
        tap NiChangLclxNoticePanel/btn_close; expect no NiChangLclxNoticePanel; expect quiet;
    )");
}

TEST_F(ActivityPages, FirstVisitShowsAGuide) {
    logIn();
    // Set after the login and before the centre opens for the first time. Closing the guide must
    // use up this state, because the second opening in the script expects no guide.
    PD::setFuncState(PD::funcEnums::ActActiveCenter, PD::funcLockStateEnums::FirstIn);
    playLines(R"(
        open ActCenterPanel; wait 1; expect text FirstInGuidePanel *点一节看看吧*; tap FirstInGuidePanel; wait 0.5;
        expect no FirstInGuidePanel; tap closeBtn; open ActCenterPanel; wait 1; expect no FirstInGuidePanel;
    )");
}

TEST_F(ActivityPages, LightStaysBehindTheChosenTab) {
    logIn();
    playLines("open ActCenterPanel; wait 1");
    // Gives the height of a node's middle in world coordinates. The light and the tabs needn't
    // share a parent, so their own positions couldn't be compared directly. The node is
    // dereferenced at once, so the name must belong to something on screen.
    auto middle = [this](const std::string& name) {
        const Node& node = *driver.node(name);
        return node.worldPoint({node.width() / 2, node.height() / 2}).y;
    };
    // The two taps check that the light moves to a newly chosen tab. The drag then shifts the list
    // by 60 while the second tab stays chosen, so a light that doesn't scroll along would miss the
    // tolerance of 10 by far. The first entry names std::pair to give the list its type, and the
    // others follow it.
    for (const auto& [line, tab] : {std::pair{"tap scroll_left/tab_3/touch", "scroll_left/tab_3"},
                                    {"tap scroll_left/tab_2/touch", "scroll_left/tab_2"},
                                    {"drag scroll_left 0 60 1", "scroll_left/tab_2"}}) {
        playLines(std::string(line) + "; wait 1");
        EXPECT_NEAR(middle("light"), middle(tab), 10) << line;
    }
}

TEST_F(ActivityPages, RefusedRequestsShowAToastAndCostNothing) {
    // The balances are generous, so that a claim is refused by the prepared reply and not by the
    // game's own check for too little money, which would show another toast.
    logIn(R"(
        account allEvents true; account wallet.diamonds 500; account wallet.coin 50; account recharge.total 598;
        account bag.50 50; account bag.54 50; account bag.56 50;
    )");
    // Each row names the request to refuse and the taps that send it. Where a card or a tab comes
    // first, the steps wait for it before the tap that matters.
    const struct {
        int type;
        const char *link, *steps;
    } claims[] = {
        {ActKind::limited, "activityzx_exchange_get2", "tap cell_2/exchangeBtn"},
        {ActKind::limited, "activityzx_sign_get2", "tap TimeActivityPanel/tab_2; wait 0.3; tap cell_0/wcBtn"},
        {ActKind::goldDraw, "edenParkSeek", "tap btn_ten"},
        {ActKind::dressValue, "dress_up_reward", "tap cell_0/lq_btn"},
        {ActKind::turntable, "ni_skin_lottery_lottery", "tap btn_draw"},
        {ActKind::turntable, "ni_skin_lottery_exchange", "tap corner/coin; wait 0.5; tap bg/btn_buy"},
        {ActKind::rewardLadders, "ni_activity_sign_reward", "tap ladder_3; wait 0.3; tap btn_claim"},
        {ActKind::themedShop, "ni_activity_shop_buy", "tap cell_0/btn_diamonds"},
        {ActKind::timeBlackShop, "history_black_shop_buy", "tap cell_0/btn_diamonds"},
        {ActKind::timeCabin, "refresh_goods", "tap refresh"},
        {ActKind::timeCabin, "time_shop_buy", "tap cell_0/touch; wait 0.5; tap btn_buy"},
        {ActKind::spaceTimeBox, "space_time_box_receive_reward", "tap cell_3/Button_buy; wait 0.5; tap btn_sure"},
        {ActKind::newYear, "newYear_lottery", "tap btn_one"},
        {ActKind::playGame, "jlottery_raffle", "tap btn_draw"}};
    for (const auto& claim : claims) {
        SCOPED_TRACE(claim.link);
        open(claim.type);
        // A std::string is needed because the script is put together with +, which can't join two
        // plain character arrays.
        const std::string link = claim.link;
        // For refresh_goods this plays a reply with code 7 and the message "no refresh_goods",
        // taps refresh, and expects a toast with just that message. Putting the request's name
        // into the message proves that the toast comes from this reply and not from an earlier
        // one. The final clear takes the reply away again before the next page loads.
        playLines("reply " + link + R"( {"code": 7, "message": "no )" + link + "\"}; " + claim.steps +
                  "; expect text TipPanel no " + link + "; expect sums; clear");
        // A refused claim mustn't show the panel of rewards as if it had been paid.
        EXPECT_FALSE(driver.shown("rewardPanel3"));
    }
}

TEST_F(ActivityPages, BalancesOpenTheScreensThatFillThem) {
    logIn("account allEvents true; account recharge.total 598");
    // Some balances are listed twice, once for the balance itself and once for its small add
    // button, as both must lead to the same screen.
    const struct {
        int type;
        std::vector<std::pair<const char*, const char*>> buttons;
    } pages[] = {
        {ActKind::goldDraw, {{"EdenParkPanel/diamond", "ShopPanel"}}},
        {ActKind::turntable,
         {{"corner/diamond", "ShopPanel"},
          {"corner/coin", "NiChangExchangePanel"},
          {"corner/coin/btn_add", "NiChangExchangePanel"},
          {"btn_deal", "NiChangGiftPackPanel"}}},
        {ActKind::timeCabin, {{"corner/diamond/btn_add", "ShopPanel"}, {"corner/coin/btn_add", "TimeIconBuyPanel"}}},
        {ActKind::spaceTimeBox, {{"corner/red", "commonPay"}, {"corner/blue", "commonCurrencyExchangePanel"}}},
        {ActKind::newYear,
         {{"corner/diamond", "ShopPanel"},
          {"corner/gem/btn_add", "ActNewYearGift"},
          {"btn_market", "ActNewYearExchange"}}}};
    for (const auto& page : pages) {
        for (const auto& [button, screen] : page.buttons) {
            SCOPED_TRACE(button);
            // The page is opened again for each button, because the screen opened by the one
            // before may still lie over it.
            open(page.type);
            tap(button);
            driver.wait(0.5);
            EXPECT_TRUE(driver.shown(screen));
        }
    }
}

TEST_F(ActivityPages, TreasureBoxPaysSweetsAndExchangesThem) {
    // The player already has the avatars for these matches. After a new one, the first reward opens more popups.
    logIn(R"(clock "2026-02-03 10:00:00"; account history.matches 100; account bag {"43004": 1, "43008": 1})");
    // The player starts with 9 strawberry sweets. The login task adds 3, which makes the 12 that
    // cell_4 asks for, and the box shows the same 12. The swap in cell_1 takes both sweets of the
    // other kind, so its row goes from 2/2 to 0/2, its button disappears and the last count in the
    // box falls from 2 to 0. The match task starts at 0/5 although the account has 100 matches
    // behind it.
    playLines(R"(
        account events.11.props {"101": 9, "103": 2}; open ActCenterPanel; wait 1; tap scroll_left/tab_2/touch; wait 1;
        expect text list_1/cell_1 2/2 已兑换  0/3 x2 兑换; expect no list_1/cell_0/btn_swap; tap jar_2;
        tap list_2/cell_0/btn_claim; expect sent treasure_box_task_get*"taskId":1; wait 1;
        expect text MengsheAward x3 草莓糖 确定; tap btn_ok; expect text list_2/cell_0 累计登录 1/1 天 x3 已领取;
        expect text list_2/cell_1 完成 0/5 场对局 x4 前往; wait 1;
        expect no jar_2/dot; tap jar_1; wait 0.5;
        expect text list_1/cell_4 12/12 已兑换  0/5 x600 x12 兑换; tap btn_box;
        expect text MengshePanel/box x12 x0 x2 *; wait 0.5; tap btn_back; wait 0.5;
        expect no MengshePanel/box; tap list_1/cell_1/btn_swap; wait 1.5;
        expect text rewardPanel3 x2 奖券*; tap sureBtn; expect text list_1/cell_1 0/2 已兑换  1/3 x2 兑换; wait 1;
        expect no list_1/cell_1/btn_swap; tap btn_box; expect text MengshePanel/box x12 x0 x0 *;
    )");
}

// The card that offers to load a tab again must not cover another tab, or the box.
TEST_F(ActivityPages, HideTheRetryCardWhenThePlayerLeavesTheTab) {
    logIn();
    // Only the request of one tab is made to fail in each half, so the tab beside it loads and
    // must appear without the card. The second half brings the card up twice, since leaving for
    // the other jar and opening the box are separate ways out.
    playLines(R"(
        fail consume_list; open ActCenterPanel {"selType": 17}; wait 1; tap ladder_2; wait for again; tap ladder_1;
        wait for NiChangLCLXPanel/cell_0; expect no again; tap closeBtn; wait 1;
        fail treasure_box_task_list; open ActCenterPanel; wait 1; drag scroll_left 0 400 2; wait 1;
        tap scroll_left/tab_7/touch; wait 1; tap jar_2; wait for again; tap jar_1; wait for list_1/cell_0;
        expect no again; tap jar_2; wait for again; tap btn_box; wait for box/btn_one; expect no again;
    )");
}

TEST_F(ActivityPages, CloseOrStayWhenTheirActivityHasEnded) {
    logIn("account allEvents true; account bag.50 50; account bag.56 50");
    // The same page can appear twice, because the outcome depends on the request that reports the
    // end. The wheel keeps its tab if its first request says so, but loses it if a draw does.
    const struct {
        int type;
        const char *link, *steps, *title;
        bool stays;
    } ends[] = {
        {ActKind::turntable, "ni_skin_lottery_index", "wait 0", "霓裳转盘", true},
        {ActKind::turntable, "ni_skin_lottery_lottery", "tap btn_draw", "霓裳转盘", false},
        {ActKind::rewardLadders, "ni_activity_sign_reward", "tap ladder_3; wait 0.5; tap btn_claim", "霓裳盛典", false},
        {ActKind::themedShop, "ni_activity_shop_buy", "tap cell_0/btn_diamonds", "霓裳夜市", true},
        {ActKind::timeCabin, "refresh_goods", "tap refresh", "时光小屋", true},
        {ActKind::newYear, "newYear_lottery", "tap btn_one", "新春烟花会", true},
        {ActKind::playGame, "jlottery", "wait 0", "玩无尽抽奖", false}};
    for (const auto& end : ends) {
        SCOPED_TRACE(end.link);
        // The reply is set before the page opens, since the rows that only wait 0 test a request
        // that the page sends while it loads.
        playLines("reply " + std::string(end.link) + R"( {"code": -4001, "message": "活动已结束"})");
        open(end.type);
        playLines(std::string(end.steps) + "; wait 1");
        // The tab list is searched for the page's title, and the result must equal stays. One
        // check thus covers both outcomes: a title that should have gone, and one that should have
        // been kept.
        EXPECT_EQ(driver.text("scroll_left").find(end.title) != std::string::npos, end.stays);
        playLines("clear");
    }
}

// The page still shows yesterday's prices, because it couldn't load new ones.
TEST_F(ActivityPages, GoldDrawIsFreeOnANewDayEvenWithOldPrices) {
    logIn(R"(account allEvents true; clock "2025-12-22 23:59:50")");
    // The waits add up to 1 + 2 + 0.5 + 7 = 10.5 seconds, which takes the clock from 23:59:50 past
    // midnight. The failure is set up before that moment, so the new day can't bring new prices
    // and the button still reads 5. The draw must be sent with price 0 all the same. The clear in
    // between lets that request succeed.
    playLines(R"(
        open ActCenterPanel {"selType": -1}; wait 1; tap btn_free; wait 2; tap AwardPanel/btn_close; wait 0.5;
        fail edenParkMain; wait 7; expect text EdenParkPanel/buttons 摇1次 5 *; clear; sent;
        tap btn_one; expect sent edenParkSeek*"price":0; wait 2; expect sums;
    )");
}

TEST_F(ActivityPages, ShopsPreviewTheChosenItem) {
    logIn("account allEvents true; account skins.owned [1,2,3,5]");
    playLines(R"(
        open ActCenterPanel {"selType": 21}; wait 1; tap scroll_left/tab_15/touch; wait 0.5; tap tabItem_3; wait 0.5;
        wait for TimeShopPanel/cell_3/buy/free; expect no TimeShopPanel/cell_1/buy/free;
        tap TimeShopPanel/cell_1/touch; wait 0.5;
    )");
    // The lines below use a node of the purchase card directly, and it exists only if the script
    // got as far as opening that card.
    if (HasFatalFailure()) return;
    const auto& effect = driver.node("TimeShopBuyDetailPanel/stage/snake")->children();
    // The stage must hold the one effect that was chosen. The check is fatal because the next line
    // reads the first child, which an empty stage doesn't have.
    ASSERT_EQ(effect.size(), 1u);
    EXPECT_NE(dynamic_cast<Image&>(*effect[0]).picture(), "");
    // Buying the skin must turn its button into 已拥有. The bundle chosen next is tested by both of
    // its sides: a tap on one of its goods shows the details, and the purchase pays the gold and
    // the three items together.
    playLines(R"(
        tap TimeShopBuyDetailPanel/btn_close; wait 0.5; open ActCenterPanel {"selType": 25}; wait 1;
        expect text SkinblackPanel/skin 320 机甲零号; tap btn_buy; tap BlueBtn; expect text TipPanel $buySuccess; wait 4;
        expect text rewardPanel3 x200 钻石 x1 机甲零号*; tap sureBtn; wait 1; tap sureBtn; wait 1; try tap UpDressPanel/touch;
        wait 1; try tap UpLevel/touch; expect text btn_buy/name 已拥有; tap 3/no;
        expect text SkinblackPanel/skin/name 夜市福袋; wait 0.5; tap scrollView/goods; expect text awardDetail/name 西瓜冰沙;
        tap awardDetail/touch; wait 0.5; tap btn_buy; tap BlueBtn; wait 4;
        expect text rewardPanel3 x5000 金币 x1 西瓜冰沙 x1 泡澡小鸭 x1 珍珠奶茶*; expect sums;
    )");
}

TEST_F(ActivityPages, LuckyWheelShowsItsWinnersInTurn) {
    logIn("account allEvents true");
    // Two winners are enough to see the order. Each stays for less than the 7 seconds waited, so
    // the second wait must bring the first name back, which shows that the list starts over at its
    // end.
    playLines(R"(
        reply ni_skin_lottery_reward_list {"code": 0, "data": {"list": [{"nickname": "甲", "id": 6}, {"nickname": "乙", "id": 4}]}};
        open ActCenterPanel {"selType": 16}; wait 1; expect text winners 甲 抽到了 金币 奖励！; wait 7;
        expect text winners 乙 抽到了 钻石 奖励！; wait 7; expect text winners 甲 抽到了 金币 奖励！;
    )");
}

// In some rounds, tickets can't be exchanged.
TEST_F(ActivityPages, TicketDrawsSayIfTicketsCannotBeExchanged) {
    logIn("account allEvents true");
    // The type is held as text and put into the JSON without quotes, so the reply carries the
    // number 1 or 0. The two values must give different explanations, and neither may leave a
    // button for money or for diamonds.
    for (const auto& [type, says] : {std::pair{"1", "这一期暂不支持提现"}, {"0", "这一期的奖票不能兑换"}}) {
        playLines(R"(reply jlottery {"code": 0, "data": {"ticketInfo": {"withdrawRequired": 0, "withdrawType": )" +
                  std::string(type) + "}}}");
        open(ActKind::playGame);
        expectText("none", says);
        EXPECT_FALSE(driver.shown("btn_withdraw") || driver.shown("btn_exchange"));
    }
}

TEST_F(ActivityPages, ShowADifferentPictureForEachItem) {
    logIn();
    const struct {
        int type;
        const char *first, *second;
    } pages[] = {{ActKind::dressValue, "cell_0/item_1/Image_icon", "cell_0/item_2/Image_icon"},
                 {ActKind::limited, "cell_0/goods_1/Image_icon", "cell_0/goods_2/Image_icon"},
                 {ActKind::turntable, "prize_1/icon", "prize_6/icon"},
                 {ActKind::themedShop, "cell_2/item_1/Image_icon", "cell_2/item_2/Image_icon"},
                 {ActKind::timeCabin, "cell_0/icon", "cell_1/icon"},
                 {ActKind::spaceTimeBox, "cell_0/icon", "cell_2/icon"},
                 {ActKind::newYear, "lantern_1/icon", "lantern_4/icon"},
                 {ActKind::skinBlack, "skinSel/1/icon", "skinSel/2/icon"},
                 {ActKind::playGame, "slot_1/icon", "slot_5/icon"}};
    // Gives an empty string if the icon isn't shown or isn't an Image, so a missing icon ends in a
    // failed check and not in a crash. shown is asked first because node is dereferenced right
    // after it.
    auto picture = [this](const char* icon) {
        const auto* image = driver.shown(icon) ? dynamic_cast<const Image*>(&*driver.node(icon)) : nullptr;
        return image ? image->picture() : "";
    };
    for (const auto& page : pages) {
        SCOPED_TRACE(page.type);
        open(page.type);
        // Both pictures are checked for being there before they are compared. If only one were
        // missing, the two would differ, and the comparison alone would pass.
        EXPECT_NE(picture(page.first), "");
        EXPECT_NE(picture(page.second), "");
        EXPECT_NE(picture(page.first), picture(page.second));
    }
}
}  // namespace
