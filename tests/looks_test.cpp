// Which picture stands where: no text tells when all cards look like the first.
#include "tests/looks.h"

namespace {
using Looks = LookingTest;

TEST_F(Looks, EachThingLooksLikeItself) {
    playAll({"account skins.owned [1,2,3,5,8,212,504,2003,3001]", "account skins.worn 212", "account skins.forms.504 5",
             "account bag.45020 3", "account soulSnake.metres 1",
             R"(account skins.holes.8 {"1": {"id": 101, "picture": 6, "upgradeId": 402, "upgradePicture": 500}})"});
    see({
        {R"(open SkinShop {"tab": 2})"},
        {"tap cell_2/btn_use"},
        {"EffectsPage/cell_0", "fair/card-worn fight_food_2_3.png skinhouse/worn "},
        {"EffectsPage/cell_1", "fair/card fight_food_2_2.png kit/icon-diamond "},
        {"EffectsPage/cell_2", "fair/card fight_food_2_1.png "},
        {"EffectsPage/cell_4", "fair/card fight_food_2_5.png skinhouse/pieces-key anomaly4.png fight_food_2_5.png "},
        {"EffectsPage/petals", "effect_sign_3 *"},

        {"tap tab_4"},
        {"tap cell_0/btn_use"},
        {"PendantsPage/cell_0", "fair/charm-chosen pendant_3001.png kit/done "},
        {"PendantsPage/cell_1", "fair/charm pendant_3002.png kit/icon-diamond "},
        {"PendantsPage/cell_2", "fair/charm pendant_3003.png kit/icon-coin "},
        {"PendantsPage/skins",
         "fang1.png skin_head_209.png fang3.png skin_head_210.png fang4.png skin_head_211.png "
         "fang5.png skinhouse/chosen skin_head_212.png fang3.png skin_head_232.png "},
        {"tap skins/tou#2"},
        {"PendantsPage/skin",
         "fight_skin_210_* fight_pendant_1_2.png fight_pendant_1_1.png fight_pendant_1_1.png "
         "fight_skin_210_1.png "},
        {"PendantsPage/xbg", "skinhouse/pieces-key anomaly3.png skin_head_210.png "},
        {"tap btn_view"},
        {"PendantPreview/content",
         "* fight_skin_210_2.png fight_skin_210_1.png fight_pendant_1_2.png "
         "fight_pendant_1_1.png fight_pendant_1_1.png "},
        {"tap PendantPreview/btn_close"},

        {"tap tab_1"},
        {"SkinsPage/heads",
         "dayuan1.png skin_head_1.png dayuan2.png skin_head_2.png dayuan2.png skin_head_5.png "
         "dayuan1.png grey skin_head_13.png dayuan1.png grey skin_head_14.png "},
        {"SkinsPage/skin_1", "skinhouse/pole skinhouse/stand fight_skin_2_* fight_skin_2_1.png "},
        {"SkinsPage/theme_0", "skinhouse/booth-1 sk_themeIcon1.png *"},
        {"SkinsPage/theme_1", "skinhouse/booth-chosen sk_themeIcon2.png *"},

        {"tap tab_3"},
        {"tap EvolvePage/cell_4"},
        {"EvolvePage/cell_1", "fang2.png skin_head_2.png de_titlebg2.png skinhouse/pool "},
        {"EvolvePage/cell_4", "fang3.png skinhouse/chosen skin_head_8.png de_titlebg3.png skinhouse/pool "},
        {"EvolvePage/skin", "fight_skin_8_* fight_skin_8_1.png "},
        {"EvolvePage/JHNode", "skinhouse/pieces-key anomaly3.png skin_head_8.png hall/money_1.png "},
        {"tap xlbtn"},
        {"EvolvePage/slots", "lotus/slot-chosen img_xl_quality_1.png recast_1.png lotus/slot-closed lotus/padlock "},
        {"EvolvePage/bubbles", "lotus/bubble recast_1 lotus/bubble lotus/padlock "},
        {"EvolvePage/casting", "lotus/now recast_1.png lotus/to lotus/then recast_2.png lotus/better *"},

        {"tap tab_5"},
        {"ThemedPage/cell_0", "* grey skin_head_501.png de_titlebg6.png lotus/lock "},
        {"ThemedPage/cell_1",
         "* skin_head_504.png de_titlebg6.png lotus/pip lotus/pip lotus/pip lotus/pip lotus/pipo *"},
        {"tap ThemedPage/cell_1"},
        {"ThemedPage/skin", "fight_skin_504_*"},
        {"ThemedPage/shadow", "fight_skin_505_*"},  // what it becomes
        {"ThemedPage/costs", "prop_45023.png hall/money_1.png "},
        {"tap SkinShop/btn_close"},

        {"open SoulSnakePanel"},
        {"tap SoulSnakePanel/btn_close"},
        {"open SoulSnakePanel"},
        {"SoulSnakePanel/foods",
         "itembg_2.png prop_45019.png itembg_3.png prop_45020.png soul/chosen "
         "itembg_4.png prop_45021.png itembg_5.png prop_45022.png "},
        {"SoulSnakePanel/land", "soul/halo soul/sprout soul/level-1 soul/globe "},
        {"SoulSnakePanel/wish", "soul/wish prop_45020.png "},
        {"tap btn_award"},
        {"SoulSnakeLevelAwardPanel/cell_1",
         "ss_row soul/level-3 soul/globe ss_strip-sky prop_45020.png "
         "ss_strip-gold hall/money_2.png prop_45020.png "},
        {"tap SoulSnakeLevelAwardPanel/btn_close"},
        {"tap SoulSnakePanel/btn_close"},

        {"tap btn_bag"},
        {"backPackPanel/item_1", "* prop_45047.png bag/pocket-3 time_limit.png bag/plate "},
        {"backPackPanel/item_3", "* prop_45024.png bag/pocket-6 bag/plate "},
        {"tap backPackPanel/btn_close"},
        {R"(open CommonChestPanel {"chest": 44101})"},
        {"CommonChestPanel/cell2", "* fight_skin_229_1.png basebg4.png basewz4.png *"},
        {"tap CommonChestPanel/close"},

        {"open FashionPanel"},
        {"tap getJLBtn"},
        {"FashionAward/cell_1", "* hall/money_1.png itembg_5.png hall/money_2.png itembg_1.png skin_head_213.png *"},
        {"tap FashionAward/btn_close"},
        {"tap FashionPanel/btn_close"},
        {"open oneYuanRecharge"},
        {"oneYuanRecharge/xbg2",
         "oneyuan/wagon-today * hall/money_1.png * skin_head_5.png * hall/money_2.png * hall/money_2.png *"},
        {"tap oneYuanRecharge/btn_close"},
        {"open FirstRechange"},
        {"FirstRechangePanel/skin_1", "fight_skin_10_*"},
        {"FirstRechangePanel/skin_2", "fight_skin_211_*"},
        {"tap FirstRechangePanel/btn_close"},
        {"open NewPeopleRewardPanel"},
        {"NewPeopleRewardPanel/right_bag",
         "* skin_head_2.png * prop_45001.png * prop_45002.png * prop_45025.png "
         "itembg_5.png hall/money_2.png itembg_4.png hall/money_1.png "},
        {"tap NewPeopleRewardPanel/closeBtn"},
        {"open ItemShopPanel"},
        {"ItemShopPanel/cell_0", "familyshop/niche-off skin_head_3.png *"},
        {"ItemShopPanel/cell_1", "familyshop/niche prop_45002.png prop_64.png "},
    });
}
}  // namespace
