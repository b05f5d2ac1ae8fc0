// Tests the pictures and bars of the event screens: prizes, progress, and what the player can get now.

#include "tests/looks.h"
#include "tests/toast.h"

namespace {
using EventLooks = AppearanceTest;

// The whole pass is walked in one run, so each check sees what the steps above it left behind. In
// a look table one string is a step to play, two strings are a node and its expected pictures, and
// a null in the middle means the third string holds the bars. Names and numbers are each followed
// by a space, so the space at the end of an expected string belongs to it. A star stands for
// pictures or parts of names that the test leaves open.
TEST_F(EventLooks, PassShowsRewardsAndProgress) {
    // These values go in before the panel opens, because the first checks already depend on them:
    // cell_0 must be ready to claim while cell_1 is still open with its bar at 60. A change here
    // means checking the pictures and bars below again.
    playAll({"account survival.played 2", "account endless.kills 3", "account bag.45015 900"});
    // After the claim the finished task is looked for in cell_4, not in cell_0 where it was
    // tapped, so the order of the list is checked too. The left side then shows four petals, one
    // next and five buds, ten signs in all, which agrees with its bar of 40 and with the first bar
    // of PassEntrance. On tab_1 the base prize must go from lit with a ribbon to done. No step
    // opens BuyPassPort: it has to come up by itself within the second after TXZBuyLevel is
    // closed, and it must be closed before tab_1 is tapped again.
    look({
        {R"(open PassPortPanel {"selIndex": 2})"},
        {"TXZTask/cell_0", "passtasks/claim itembg_2.png "},
        {"TXZTask/cell_1", "passtasks/open itembg_2.png pass/change pass/finish "},
        {"TXZTask/cell_1", nullptr, "60 "},
        {"tap TXZTask/cell_0/getBtn"},
        {"tap sureBtn"},
        {"wait 1"},
        {"TXZTask/cell_4", "passtasks/done * kit/done "},
        {"TXZTask/left",
         "passtasks/petal passtasks/petal passtasks/petal passtasks/petal passtasks/next passtasks/bud passtasks/bud "
         "passtasks/bud passtasks/bud passtasks/bud *"},
        {"TXZTask/left", nullptr, "40 "},
        {"PassEntrance", nullptr, "40 0 0 0 "},
        {"tap tab_1"},
        {"TXZAward/cell_0",
         "pass/base-lit itembg_4.png hall/money_1.png kit/ribbon-green "
         "pass/king itembg_4.png hall/money_1.png kit/lock itembg_5.png prop_45015.png kit/lock *"},
        {"TXZAward/cell_1",
         "pass/base-locked itembg_5.png prop_45015.png kit/lock "
         "pass/king-locked itembg_4.png hall/money_1.png kit/lock itembg_5.png hall/money_2.png kit/lock *"},
        {"TXZAward/right",
         "* itembg_5.png hall/money_2.png itembg_5.png skin_head_225.png anomaly5.png itembg_4.png skin_head_215.png "
         "anomaly4.png fight_skin_225_* basebg5.png basewz5.png "},
        {"tap getawardBtn"},
        {"tap sureBtn"},
        {"TXZAward/cell_0", "pass/base itembg_4.png hall/money_1.png kit/done pass/king *"},
        {"tap tab_3"},
        {"TXZExchange/cell_0", "itembg_5.png skin_head_15.png kit/ribbon-red kit/lock "},
        {"TXZExchange/cell_3", "itembg_4.png prop_45002.png kit/ribbon-red prop_45015 "},
        {"TXZExchange/cell_7", "itembg_4.png hall/money_1.png prop_45015 "},
        {"tap TXZExchange/buyLvBtn"},
        {"TXZBuyLevel/preview",
         "passlevels/base itembg_5.png prop_45015.png itembg_5.png hall/money_2.png itembg_3.png prop_45001.png "
         "itembg_4.png hall/money_1.png itembg_4.png prop_45002.png "
         "passlevels/king itembg_4.png hall/money_1.png itembg_5.png hall/money_2.png *"},
        {"tap TXZBuyLevel/btn_close"},
        {"wait 1"},
        {"BuyPassPort/suit", "itembg_5.png skin_head_225.png "},
        {"BuyPassPort/skinNode", "fight_skin_225_*"},
        {"BuyPassPort/rare",
         "itembg_4.png hall/money_1.png itembg_5.png hall/money_2.png * itembg_5.png prop_45015.png "},
        {"tap BuyPassPort/btn_close"},
        {"tap tab_1"},
        {"tap bigAwardBtn"},
        {"TXZbigAward/preview", "passlevels/base fight_skin_15_* fight_skin_225_* passlevels/king fight_skin_215_*"},
    });
}

// Four prize panels are visited one after another, and each is closed before the next is opened.
// Several node names, such as Image_item_2, Image_item_6 and Button_back, occur in more than one
// panel, so a panel left open could make a short name ambiguous; some entries put the panel's name
// in front for that reason.
TEST_F(EventLooks, DrawsShowPrizesAndWinnings) {
    // The hunt value of 7 lies between the prizes at 4 and 8, so awardItem4 must carry the dot
    // while awardItem8 is still closed. The answer for the ad is set up in advance because the
    // second free draw asks for it in the middle of the table.
    playAll({"account hunt.value 7", R"(reply AD {"result": 0, "message": ""})"});
    // The free draw button passes through three states: free with only its tag, then with the
    // video icon, then grey, when a further tap brings only the message that the free draws are
    // used up. Buying ten for coins without enough of them must show the toast and then
    // EdenParkPanel, which has to be closed before ButtonBack can be tapped. In the hunt, the
    // first tap on awardItem4 claims it and the second opens its tip. The lucky.2 record is set
    // before that panel opens; its great entries 0 and 1 mark the first two prizes of the preview
    // as won, and the third stays unmarked.
    look({
        {"open ManghePanel"},
        {"ImageFreeChou", "manghe/tag "},
        {"ButtonBuy1", "prop_45002.png "},
        {"ButtonBuy10", "hall/money_2.png manghe/off prop_45002 "},
        {"cell_0/Image_new", "kit/dot "},
        {"cell_1/Image_new", ""},
        {"tap ImageFreeChou"},
        {"wait for Button_confirm 10"},
        {"MangheAwardPanel/buttons", "prop_45002.png "},
        {"tap Button_confirm"},
        {"ImageFreeChou", "kit/icon-video manghe/tag "},  // the next draw costs an ad
        {"tap ImageFreeChou"},
        {"wait for Button_confirm 10"},
        {"tap Button_confirm"},
        {"ImageFreeChou", "grey kit/icon-video "},
        {"tap ImageFreeChou"},
        {"expect text TipPanel *免费抽取次数已经用完*"},
        {"tap ButtonJiangci"},
        {"MangheJiangchiPanel/ImageTitle", "manghe/title_5 "},
        {"MangheJiangchiPanel/ScrollView_1",
         "manghe/manghe_jiangli_1.png itembg_3.png skin_head_206.png * manghe/manghe_jiangli_2.png * itembg_5.png "
         "hall/money_2.png itembg_4.png prop_45002.png manghe/manghe_jiangli_3.png *"},
        {"MangheJiangchiPanel/best", "fight_skin_208_*"},
        {"tap MangheJiangchiPanel/ButtonClose"},
        {"tap ManghePanel/cell_3/ButtonBase"},
        {"ManghePanel/title", "manghe/title_8 "},
        {"ManghePanel/rightTop", "kit/icon-video hall/money_1.png "},
        {"ButtonBuy10", "hall/money_1.png "},
        {"tap ButtonBuy10"},
        {toast(LG::coinbuzu).c_str()},
        {"wait 1"},
        {"expect text EdenParkPanel 伊甸园*"},
        {"tap closeBtn"},
        {"tap ButtonBack"},

        {"open XunbaoPanel"},
        {"XunbaoPanel/Image_item_2", "xunbao/cell hall/money_2.png "},
        {"XunbaoPanel/Image_item_6", "xunbao/cell hall/money_1.png "},
        {"XunbaoPanel/LoadingBar_1", nullptr, "43 "},
        {"awardItem4", "kit/dot "},
        {"awardItem8", "xunbao/xb_item_close_2.png kit/icon-video-dark "},
        {"awardItem12", "xunbao/xb_item_close_3.png "},
        {"awardItem16", "xunbao/xb_item_close_4.png kit/icon-video-dark "},
        {"tap awardItem4/touch"},
        {"tap sureBtn"},
        {"awardItem4", "xunbao/xb_item_open_1.png kit/done "},
        {"tap awardItem4/touch"},
        {"XunbaoItemTipPanel", "* itembg_4.png tinted hall/money_1.png kit/done "},
        {"tap awardItem8/touch"},
        {"XunbaoItemTipPanel", "kit/panel-white itembg_4.png hall/money_1.png itembg_5.png hall/money_2.png "},
        {"tap XunbaoPanel/Button_back"},

        {"open LuckyXunbaoPanel"},
        {"tabNode", "tab_text_1_1.png luckyXunbao/tab-on tab_text_1_2.png tab_text_2_1.png "},
        {"small_item_1", "luckyXunbao/buoy hall/money_1.png "},
        {"small_item_2", "luckyXunbao/buoy skin_head_2.png anomaly2.png "},
        {"big_small_item_1", "skin_head_229.png "},
        {"Image_box", "skin_head_229.png pendant_3007.png pendant_3004.png "},
        {"tap LuckyXunbaoPanel/Button_close"},
        {R"(account lucky.2 {"great": [0, 1], "since": 39})"},
        {R"(open LuckyXunbaoPanel {"xunbaoId": 2})"},
        {"tab2", "* luckyXunbao/tab-on tab_text_2_2.png "},
        {"big_big_item_1", "fight_skin_224_* luckyXunbao/shade "},
        {"big_big_item_3", "fight_food_2_14.png "},
        {"box_Image_icon", "fight_skin_224_*"},
        {"tap btnRewardPreview"},
        {"LuckyXunbaoPreview/scroll",
         "itembg_5.png skin_head_224.png luckyXunbao/won itembg_5.png pendant_3012.png luckyXunbao/won "
         "itembg_5.png fight_food_2_14.png "},
        {"tap LuckyXunbaoPreview/sureBtn"},
        {"tap LuckyXunbaoPanel/Button_close"},

        {"open LimitedSkinLotteryPanel"},
        {"Image_item_1", "limitedSkinLottery/halo limitedSkinLottery/bubble-gold skin_head_2* "},
        {"Image_item_2", "limitedSkinLottery/bubble hall/money_2.png "},
        {"Image_item_3", "limitedSkinLottery/bubble skin_head_11.png anomaly4.png "},
        {"Image_item_5", "limitedSkinLottery/halo limitedSkinLottery/bubble-gold * "},
        {"Image_item_6", "limitedSkinLottery/bubble hall/money_1.png "},
        {"Image_item_8", "limitedSkinLottery/bubble prop_45001.png "},
        {"tap LimitedSkinLotteryPanel/Button_back"},
        {R"(open LimitedSkinLotteryPopPanel {"ids": [225, 8, 3005, 231, 2007]})"},
        {"LimitedSkinLotteryPopPanel/Image_item_1", "fight_skin_225_*"},
        {"LimitedSkinLotteryPopPanel/Image_item_3", "limitedSkinLottery/bubble pendant_3005.png "},
    });
}

// The first two panels take their progress from the account, while LengthRewardPanel and
// MysteryRewardPanel are given their data in the open step itself. Changing the account values
// therefore touches only the first half of the test. It is split into several look calls because
// widths are read directly from nodes in between.
TEST_F(EventLooks, FirstDaysAndLengthRewardsShowProgress) {
    // Three days of history leave days 1 to 3 open and days 4 to 7 locked in Day7HappyPanel. The
    // length total feeds LenRewardPanel, where one cell must be full at 100 and another partly
    // filled at 70.
    playAll({"account endless.played 2", "account endless.best 900", "account history.days 3",
             "account dayTotals.endless.total 4200"});
    // The selected title comes last in the expected string, after the titles of days 2 to 7, so
    // the names follow the order of the pictures and not that of the days. This table leaves the
    // panel open on purpose, after a wait of one second, since the width check that follows needs
    // its nodes.
    look({
        {"open Day7HappyPanel"},
        {"Day7HappyPanel/friends", "day7Happy/day7_bg_1.jpg "},
        {"Day7HappyPanel/left",
         "title_normal_2.png title_normal_3.png title_locked_4.png title_locked_5.png title_locked_6.png "
         "title_locked_7.png title_select_1.png kit/dot "},
        {"card_2", "sevendays/cloud itembg_5.png hall/money_2.png "},
        {"card_3", "sevendays/cloud itembg_3.png prop_45001.png "},
        {"tap card_2/btn_claim"},
        {"tap sureBtn"},
        {"card_2", "sevendays/sun sevendays/cloud itembg_5.png hall/money_2.png "},
        {"wait 1"},
    });
    // A third of the first band is filled.
    EXPECT_GT(driver.node("way_1")->width(), driver.node("way_2")->width() + 300);
    // The panel is still open from the table before, so this one starts with a tap. Day 4 is
    // beyond the three days of history, so it can be selected but must show the lock. Opening the
    // panel again with popupId 2 has to change the background to the second picture.
    look({
        {"tap tab_4"},
        {"Day7HappyPanel/left", "* title_select_4.png kit/lock "},
        {"tap Day7HappyPanel/btn_close"},
        {R"(open Day7HappyPanel {"popupId": 2})"},
        {"Day7HappyPanel/friends", "day7Happy/day7_bg_2.jpg "},
    });
    // The nodes are looked up again because the panel measured earlier has been closed and a new
    // one opened. EXPECT_GT does not stop the test when it fails, so the tables below still run.
    EXPECT_GT(driver.node("way_1")->width(), driver.node("way_2")->width() + 300);  // a returning player sees the same
    // Closing the panel comes first, as the width check needed it open. In LengthRewardPanel the
    // reward nodes follow the place in the list and not the id: id 3 is reward_2. Status 1 shows
    // the plain tower, 2 adds the claimed mark and 0 the dark tower; id 5 has no status and must
    // look like 0. With loginDays at 1, day 2 stays shut and locked. In MysteryRewardPanel id 1003
    // must be drawn as skin 3, while 45019 keeps its own number. The line breaks inside the raw
    // strings are harmless, being only white space between JSON tokens.
    look({
        {"tap Day7HappyPanel/btn_close"},

        {"open LenRewardPanel"},
        {"page_1/cell_0",
         "totalLenWJ/cellng2.png totalLenWJ/strip_gold.png hall/money_1.png totalLenWJ/strip_green.png "
         "hall/money_1.png hall/money_2.png kit/icon-video "},
        {"page_1/cell_2",
         "totalLenWJ/cellng1.png chest/end totalLenWJ/strip_violet.png hall/money_1.png totalLenWJ/strip_violet.png "
         "hall/money_1.png hall/money_2.png prop_45002.png "},
        {"page_1/cell_0", nullptr, "100 "},
        {"page_1/cell_2", nullptr, "70 "},
        {"tap cell_0/btn_claim"},
        {"tap sureBtn"},
        {"page_1/cell_0",
         "totalLenWJ/cellng2.png totalLenWJ/strip_gold.png hall/money_1.png totalLenWJ/taken "
         "totalLenWJ/strip_green.png hall/money_1.png hall/money_2.png kit/icon-video "},
        {"tap LenRewardPanel/btn_close"},

        {R"(open LengthRewardPanel {"status": 1, "loginDays": 1, "rewards": [{"day": 1, "list": [
            {"id": 1, "propId": 6, "num": 200, "length": 2000, "status": 1, "dressNum": 40},
            {"id": 3, "propId": 4, "num": 5, "length": 6000, "status": 2},
            {"id": 4, "propId": 45001, "num": 1, "length": 8000, "status": 0}, {"id": 5, "propId": 8, "num": 1}]},
            {"day": 2, "list": [{"id": 7, "propId": 45002, "num": 1, "length": 14000}]}]})"},
        {"LengthRewardPanel/stages", "wall/flag wall/flag-on kit/dot wall/flag-shut kit/lock "},
        {"reward_1", "wall/tower hall/money_1.png "},
        {"reward_2", "wall/tower hall/money_2.png sign/claimed "},
        {"reward_3", "wall/tower wall/tower-dark prop_45001.png "},
        {"reward_4", "wall/tower wall/tower-dark fight_skin_8_*"},
        {"tap reward_1/btn_get"},
        {"GetLengthRewardPanel", "* hall/money_1.png *"},
        {"tap GetLengthRewardPanel/btn_close"},
        {"tap LengthRewardPanel/btn_close"},

        {R"(open MysteryRewardPanel {"len": 12390, "multi": 3, "rewards": [
            {"id": 6, "num": 100}, {"id": 1003, "num": 2}, {"id": 45019, "num": 2}]})"},
        {"MysteryRewardPanel/list",
         "itembg_4.png hall/money_1.png itembg_3.png skin_head_3.png anomaly3.png itembg_2.png prop_45019.png "},
    });
}

// Where the outcome of the divination is not fixed by the test, the patterns accept any prop whose
// number begins with 4500. The panels that list winnings are therefore opened a second time with a
// fixed list, so that exact pictures can be checked as well.
TEST_F(EventLooks, CarnivalAndDivinationHouseShowPricesAndPrizes) {
    // The clock is set first, with a second to pass, so that the events do not depend on the day
    // the test is run. The bag and the divination count must be there before the panels open.
    playAll({R"(clock "2026-12-10 10:00:00")", "wait 1", "account bag.45005 15", "account bag.45006 60",
             "account bag.45007 40", "account divination.today.endless 1"});
    // The rank page is shown twice. The new reply is set while tab_2 is already open, so the test
    // goes to tab_4 and back to have the page filled again. The player's rank 2 falls in the
    // reward range 2 to 2, so the row must end with the score 65 and 30 coins, and the picture of
    // rank 2 replaces the earlier head. In the shop, items 1, 8 and 9 cover three different
    // currencies. Tapping a wish must change item_2 alone and leave item_3 as it was. LHAwardPanel
    // draws its prizes from goods pictures, whereas LHDemonPanel uses prop pictures for the same
    // ids.
    look({
        {"open snakeCarnival"},
        {"tap Button_tab_2"},
        {"Node_rank_2", "* carnival/coin "},
        {"ListView_rank/cell_1", "elephant/disc-1 * carnival/coin "},
        {"Image_myRankBg", "elephant/head * fashionIcon1_2.png carnival/coin "},
        {R"(reply carnival_reakPage {"code": 0, "data": {"curRank": 2, "selfScore": 65,
            "rewardList": [{"rank": [2, 2], "carnivalCoin": 30}]}})"},
        {"tap Button_tab_4"},
        {"tap Button_tab_2"},
        {"Image_myRankBg", "hall/rank_2.png *"},
        {"expect text Image_myRankBg 小蛇0001 12 65 30"},
        {"clear"},
        {"tap Button_tab_3"},
        {"snakeCarnivalShop/item_1", "carnival/drum-1 */photo/* carnival/coin "},
        {"snakeCarnivalShop/item_8", "carnival/drum-2 */photo/* hall/money_2.png "},
        {"snakeCarnivalShop/item_9", "carnival/drum-1 */photo/* hall/money_1.png "},
        {"tap Button_tab_4"},
        {"snakeCarnivalTask/item_1", "carnival/task-rank *"},
        {"snakeCarnivalTask/item_3", "carnival/task "},
        {"tap Button_tab_5"},
        {"snakeCarnivalWish/item_2", "whale/bubble */photo/* whale/count "},
        {"tap snakeCarnivalWish/item_2"},
        {"snakeCarnivalWish/item_2", "whale/wished */photo/* whale/count "},
        {"snakeCarnivalWish/item_3", "whale/bubble */photo/* whale/count "},
        {"tap snakeCarnival/Button_close"},

        {"open LuckHousePanel"},
        {"moon", "* divination/asleep "},
        {"tap Image_coinBg"},
        {"LHTaskPanel/task_1", "luckyHouse/lh_task_item_bg2.png luckyHouse/lh_btn_getAward "},
        {"LHTaskPanel/task_2", "luckyHouse/lh_task_item_bg1.png luckyHouse/lh_btn_go "},
        {"tap LHTaskPanel/Button_close"},
        {"tap Button_exchange"},
        {"LHExchangePanel/prize_1", "luckyHouse/lh_exc_icon_1.png prop_45006.png "},
        {"LHExchangePanel/prize_3", "luckyHouse/lh_exc_icon_3.png prop_45008.png "},
        {"LHExchangePanel/prize_6", "luckyHouse/lh_exc_icon_6.png prop_45007.png "},
        {"tap LHExchangePanel/Button_close"},
        {"tap Button_zhanbu"},
        {"wait 2"},
        {"level_5", "* divination/level-star "},
        {"tap touch_2"},
        {"wait 4"},
        {"level_1", "divination/link divination/level-body "},
        {"Image_award", "divination/winnings prop_4500*.png divination/name-plate "},
        {"tap Button_exit"},
        {"LHExitAlertPanel/prize_1", "prop_4500*.png "},
        {"tap LHExitAlertPanel/Button_close"},
        {"wait for Button_confirm"},
        {"LHAwardPanel/prize_1", "goods_4500*.png "},
        {"tap Button_confirm"},
        {R"(open LHDemonPanel {"list": [{"id": 45006, "num": 2}, {"id": 45008, "num": 1}]})"},
        {"LHDemonPanel/prize_1", "prop_45006.png "},
        {"LHDemonPanel/prize_2", "prop_45008.png "},
        {"tap LHDemonPanel/Button_close"},
        {R"(open LHAwardPanel {"list": [{"id": 45006, "num": 2}, {"id": 45008, "num": 1}]})"},
        {"wait for Button_confirm"},
        {"LHAwardPanel/prize_2", "goods_45008.png "},
    });
}

// The same panel is opened twice with different numbers of pieces in the bag, to show how the dots
// on the nights follow what can be claimed or made.
TEST_F(EventLooks, FestivalShowsItsNightsAndPieces) {
    // The owned skins are set explicitly and leave out 5 and 232, the two skins whose pieces are
    // collected below. The 26 pieces are just short of the 30 set later: 26 of 30 is 86.7, which
    // agrees with the first bar of 87.
    playAll({R"(clock "2026-09-14 10:00:00")", "wait 1", "account bag.1232 26", "account festival.ahead 7",
             "account skins.owned [1,2,3]", "account endless.played 30"});
    // The panel opens on skin 232, and a tap on night_1 must switch the skin, the piece and the
    // cells to those of skin 5. The count of pieces is raised to 30 only after the panel is
    // closed, so the second opening has to build its dots from the new number. Night 4 then gets
    // its dot, while nights 5 and 6 stay locked whatever the bag holds.
    look({
        {"open MoonActivityPanel"},
        {"nights/night_1", "festival/night-1 kit/dot "},
        {"nights/night_3", "festival/night-3 "},
        {"nights/night_6", "festival/locked "},
        {"cell_0", "festival/cloud kit/bar itembg_3.png skin_head_232.png anomaly3.png "},
        {"MoonActivityPanel", nullptr, "87 50 0 0 0 "},
        {"MoonActivityPanel/skin", "fight_skin_232_*"},
        {"MoonActivityPanel/piece", "festival/piece skin_head_232.png anomaly3.png "},
        {"tap nights/night_1"},
        {"MoonActivityPanel/skin", "fight_skin_5_*"},
        {"MoonActivityPanel/piece", "festival/piece skin_head_5.png anomaly2.png "},
        {"cell_2", "festival/cloud kit/bar itembg_4.png hall/money_1.png "},
        {"tap cell_0/btn_claim"},
        {"tap sureBtn"},
        {"cell_0", "festival/cloud-* itembg_2.png skin_head_5.png anomaly2.png *"},
        {"tap MoonActivityPanel/btn_close"},
        {"account bag.1232 30"},
        {"open MoonActivityPanel"},  // the dot: a skin can be made on each night that is open
        {"nights/night_4", "festival/night-4 kit/dot "},
        {"nights/night_5", "festival/locked "},
        {"nights/night_6", "festival/locked "},
    });
}
}  // namespace
