// Checks the pictures on many screens. Tests that compare texts would not notice a wrong picture, for example if all
// cards show the same one.
#include "tests/looks.h"

namespace {
using Looks = AppearanceTest;

// The whole test is one session, so the order of its steps matters: a tap needs the window that an
// earlier step opened, and windows are closed again before others open. A step with one string is
// a command, which must return an empty string and is followed by a wait of 0.7 seconds. Two
// strings compare the pictures in a node, and a nullptr between them leaves only the bars to
// compare. A failed step does not end the test, so after a missed tap the later steps can fail
// too; the first failure is the one to look at.
TEST_F(Looks, ScreensShowTheRightPictures) {
    // This state has to stand before the screens open, as the expectations below follow from it.
    // Skins 1, 2 and 5 are owned, so their heads show plainly in SkinsPage/heads, while 13 and 14
    // are not and have "grey" before them. In the same way 504 is plain and 501 grey on
    // ThemedPage. Skin 212 is worn, which is why it appears in PendantsPage/skin and
    // FashionPanel/snake without being chosen there. Whoever changes an id here must go through
    // the steps that name it.
    playAll({"account skins.owned [1,2,3,5,8,212,504,2003,3001]", "account skins.worn 212", "account skins.forms.504 5",
             "account bag.45020 3", "account soulSnake.metres 1", "account recharge.total 70",
             R"(account skins.holes.8 {"1": {"id": 101, "picture": 6, "upgradeId": 402, "upgradePicture": 500}})"});
    // Each picture and each bar adds a space behind itself, so an expectation that does not end in
    // * needs its last space. "grey" belongs to the name after it and "tinted" to the name before
    // it: "lotus/bubble tinted recast_1" is a tinted bubble and a plain recast_1. A node that does
    // not exist yields "nothing", a hidden one an empty string. Bars are rounded to whole
    // percents: in the fashionMain reply 1270 of 1380 is 92.03, hence "92 ", and 30 of 100, 31 of
    // 100 and 182 of 200 give "30 31 91 ". That reply must be set before FashionPanel opens.
    look({
        {R"(open SkinShop {"tab": 2})"},
        {"tap cell_2/btn_use"},
        {"EffectsPage/cell_0", "fair/card-worn fight_food_2_3.png skinhouse/worn "},
        {"EffectsPage/cell_1", "fair/card fight_food_2_2.png kit/icon-diamond "},
        {"EffectsPage/cell_2", "fair/card fight_food_2_1.png "},
        {"EffectsPage/cell_4", "fair/card fight_food_2_5.png anomaly4.png fight_food_2_5.png "},
        {"EffectsPage/petals", "effect_sign_3 *"},
        {"EffectsPage/cell_4", nullptr, "30 "},

        {"tap tab_4"},
        {"tap cell_0/btn_use"},
        {"PendantsPage/cell_0", "fair/charm-chosen pendant_3001.png kit/done "},
        {"PendantsPage/cell_1", "fair/charm pendant_3002.png kit/icon-diamond "},
        {"PendantsPage/cell_2", "fair/charm pendant_3003.png kit/icon-coin "},
        {"PendantsPage/skins",
         "fang1.png skin_head_209.png fang3.png skin_head_210.png fang4.png skin_head_211.png "
         "fang5.png skinhouse/chosen skin_head_212.png fang3.png skin_head_232.png "},
        {"tap PendantsPage/cell_1"},
        {"PendantsPage/skin", "fight_skin_212_* fight_pendant_2_1.png fight_skin_212_1.png "},
        {"tap PendantsPage/cell_0"},
        {"tap skins/tou#2"},
        {"PendantsPage/skin",
         "fight_skin_210_* fight_pendant_1_2.png fight_pendant_1_1.png fight_pendant_1_1.png "
         "fight_skin_210_1.png "},
        {"PendantsPage/xbg", "anomaly3.png skin_head_210.png "},
        {"tap btn_view"},
        {"PendantPreview/content",
         "* fight_skin_210_2.png fight_skin_210_1.png fair/rope fair/rope fight_pendant_1_2.png "
         "fight_pendant_1_1.png fight_pendant_1_1.png "},
        {"tap PendantPreview/btn_close"},

        {"tap tab_1"},
        {"SkinsPage/heads",
         "dayuan1.png skin_head_1.png dayuan2.png skin_head_2.png dayuan2.png skin_head_5.png "
         "dayuan1.png grey skin_head_13.png dayuan1.png grey skin_head_14.png "},
        {"SkinsPage/skin_1", "fight_skin_2_* fight_skin_2_1.png "},
        {"SkinsPage/theme_0", "skinhouse/booth-1 sk_themeIcon1.png *"},
        {"SkinsPage/theme_1", "skinhouse/booth-chosen sk_themeIcon2.png *"},
        {"SkinsPage/sky", "themes/sky-2 "},
        {"SkinsPage/steps", "skinhouse/step-off skinhouse/step-off skinhouse/step-off "},

        {"tap tab_3"},
        {"tap EvolvePage/cell_4"},
        {"EvolvePage/cell_1", "fang2.png skin_head_2.png de_titlebg2.png skinhouse/pool "},
        {"EvolvePage/cell_4", "fang3.png skinhouse/chosen skin_head_8.png de_titlebg3.png skinhouse/pool "},
        {"EvolvePage/skin", "fight_skin_8_* fight_skin_8_1.png "},
        {"EvolvePage/JHNode", "anomaly3.png skin_head_8.png hall/money_1.png "},
        {"EvolvePage/attributes", "lotus/line de_tag1 lotus/arrow de_tag3 lotus/arrow lotus/line de_tag7 lotus/arrow "},
        {"EvolvePage/cell_4", nullptr, "13 "},
        {"tap xlbtn"},
        {"EvolvePage/slots", "lotus/slot-chosen img_xl_quality_1.png recast_1.png lotus/slot-closed lotus/padlock "},
        {"EvolvePage/bubbles", "lotus/bubble tinted recast_1 lotus/bubble tinted lotus/padlock "},
        {"EvolvePage/casting", "recast_1.png lotus/then recast_2.png lotus/better *"},

        {"tap tab_5"},
        {"ThemedPage/cell_0", "* grey skin_head_501.png de_titlebg6.png lotus/lock "},
        {"ThemedPage/cell_1",
         "* skin_head_504.png de_titlebg6.png lotus/pip lotus/pip lotus/pip lotus/pip lotus/pipo *"},
        {"tap ThemedPage/cell_1"},
        {"ThemedPage/skin", "fight_skin_504_*"},
        {"ThemedPage/shadow", "fight_skin_505_*"},  // the form that the skin evolves into
        {"ThemedPage/costs", "prop_45023.png hall/money_1.png "},
        {"ThemedPage/petals", "lotus/petal lotus/bud lotus/petal lotus/petal lotus/petal "},
        {"ThemedPage/right", "basewz6.png lotus/pip lotus/pip lotus/pip lotus/pip lotus/pipo *"},
        {"tap btn_forms"},
        {"qualityPreview",
         "* fight_skin_504_* basewz6.png fight_skin_505_* basewz7.png fight_skin_506_* basewz8.png *"},
        {"tap qualityPreview/btn_close"},
        {"SkinShop/coin_2", "* lotus/drop "},
        {"tap SkinShop/btn_close"},

        {R"(open SkinShop {"tab": 1, "skinId": 212})"},
        {"SkinsPage/heads",
         "dayuan5.png skin_head_212.png dayuan1.png grey skin_head_209.png *"},  // the player's own skins come first
        {"tap SkinShop/btn_close"},

        {"open SoulSnakePanel"},
        {"tap SoulSnakePanel/btn_close"},
        {"open SoulSnakePanel"},
        {"SoulSnakePanel/foods",
         "itembg_2.png prop_45019.png itembg_3.png prop_45020.png soul/chosen "
         "itembg_4.png prop_45021.png itembg_5.png prop_45022.png "},
        {"SoulSnakePanel/land", "soul/sprout soul/level-1 "},
        {"SoulSnakePanel/wish", "prop_45020.png "},
        {"SoulSnakePanel/exp", nullptr, "88 "},
        {"SoulSnakePanel/stage", "ss_levelName_1.png "},
        {"tap btn_award"},
        {"SoulSnakeLevelAwardPanel/cell_1",
         "ss_row soul/level-3 soul/globe ss_strip-sky prop_45020.png "
         "ss_strip-gold hall/money_2.png prop_45020.png "},
        {"tap SoulSnakeLevelAwardPanel/btn_close"},
        {"open SoulSnakeGetFoodPanel"},
        {"SoulSnakeGetFoodPanel/list", "* soul/meal-1 kit/icon-video * soul/meal-2 * soul/meal-3 "},
        {"tap SoulSnakeGetFoodPanel/btn_close"},
        {"tap SoulSnakePanel/btn_close"},

        {"open ShopPanel"},
        {"ShopPanel/pack_2", "cz_2.png shop/gift "},
        {"tap ShopPanel/close"},
        {"tap btn_bag"},
        {"backPackPanel/scrollLeft", "bag/patch-on bag/tab-1 * bag/tab-2 bag/tab-3 bag/tab-4 bag/tab-5 "},
        {"backPackPanel/限时复活卡", "prop_45047.png bag/pocket-3 time_limit.png bag/plate "},
        {"backPackPanel/觉醒石", "prop_45024.png bag/pocket-6 bag/plate "},
        {"tap backPackPanel/btn_close"},
        {R"(open CommonChestPanel {"chest": 44101})"},
        {"CommonChestPanel/cell2", "* fight_skin_229_1.png basebg4.png basewz4.png "},
        {"tap CommonChestPanel/close"},

        {R"(reply fashionMain {"code": 0, "data": {"dress_lv": 12, "dress_val": 1270, "upgradeNeed": 1380,
              "skinOwnDre": 30, "skinTotalDre": 100, "killOwnDre": 31, "killSkinTotalDre": 100, "pendantOwnDre": 182,
              "pendantTotalDre": 200, "rewardList": [
              {"lv": 2, "state": 3, "gold": 5}, {"lv": 3, "state": 2, "gold": 500, "diamonds": 5, "prop": [{"id": 213, "num": 1}]}]}})"},
        {"open FashionPanel"},
        {"FashionPanel/leftNode", "fashionIcon1.png *", "92 "},
        {"FashionPanel/snake", "*fight_skin_212_*"},
        {"FashionPanel/rightNode", "fashion/tip2 fashion/tip3 fashion/tip5 ", "30 31 91 "},
        {"tap getJLBtn"},
        {"FashionAward/bg", nullptr, "92 "},
        {"FashionAward/badge", "fashionIcon1_2.png "},
        {"FashionAward/cell_1", "* hall/money_1.png itembg_5.png hall/money_2.png itembg_1.png skin_head_213.png "},
        {"tap FashionAward/btn_close"},
        {"tap FashionPanel/btn_close"},
        {R"(open UpDress {"add_dress": 100, "dress_val": 30100, "upgradeNeed": 0, "dress_lv": 300})"},
        {"UpDressPanel/progress", nullptr, "100 "},  // the highest level
        {"tap UpDressPanel/touch"},
        {"open oneYuanRecharge"},
        {"oneYuanRecharge/xbg2",
         "oneyuan/wagon-today * hall/money_1.png * skin_head_5.png * hall/money_2.png * hall/money_2.png *"},
        {"tap oneYuanRecharge/btn_close"},
        {"open FirstRechange"},
        {"FirstRechangePanel/skin_1", "fight_skin_10_*"},
        {"FirstRechangePanel/skin_2", "fight_skin_211_*"},
        {"tap FirstRechangePanel/btn_close"},
        {"open VipPrivilegePanel"},
        {"VipPrivilegePanel/Node_top", "vipicon_lev3.png vipicon_lev4.png ", "6 "},
        {"VipPrivilegePanel/scroll_vipLev",
         "viplevels/flag-1 viplevels/next kit/dot viplevels/flag-2 viplevels/next kit/dot viplevels/flag-chosen "
         "viplevels/next kit/dot viplevels/flag-4 * viplevels/flag-7 viplevels/next viplevels/flag-1 * viplevels/next "
         "viplevels/flag-3 "},
        {"VipPrivilegePanel/crown", "vipicon_lev3.png "},
        {"VipPrivilegePanel/Node_bottom2", "* hall/money_1.png * hall/money_2.png "},
        {"tap VipPrivilegePanel/close"},
        {"open VipFreeAdPanel"},
        {"VipFreeAdPanel/gifts", "itembg_4.png hall/money_1.png itembg_5.png hall/money_2.png "},
        {"VipFreeAdPanel/day7GiftBg", "itembg_5.png hall/money_2.png "},
        {"VipFreeAdPanel/day30GiftBg", "itembg_5.png hall/money_2.png itembg_4.png prop_45002.png "},
        {"VipFreeAdPanel/ChestScrollView",
         "* skin_head_16.png * skin_head_11.png * skin_head_219.png * skin_head_229.png "},
        {"tap VipFreeAdPanel/Button_close"},
        {R"(open BuyDiamondPanel {"need": 61})"},
        {"BuyDiamondPanel", "* cz_2.png *"},
        {"open NewPeopleRewardPanel"},
        {"NewPeopleRewardPanel/right_bag",
         "* skin_head_2.png * prop_45001.png * prop_45002.png * prop_45025.png "
         "itembg_5.png hall/money_2.png itembg_4.png hall/money_1.png "},
        {"tap NewPeopleRewardPanel/closeBtn"},
        {"open ItemShopPanel"},
        {"ItemShopPanel/团团熊猫", "familyshop/niche-off skin_head_3.png *"},
        {"ItemShopPanel/奖券", "familyshop/niche prop_45002.png prop_64.png "},
    });
}
}  // namespace
