// Checks pictures that no text identifies: avatars and their frames, medals, badges and chat bubbles.
#include "server/Players.h"
#include "tests/looks.h"

namespace {
using PlayerLooks = AppearanceTest;

// Residents 7, 8 and 12 get falling scores, so the boards have known leaders. The podium counts
// from 1 and the cells from 0: climber_2 and RankPanel/cell_1 are the same second place, so both
// expect avatar 4 in animation9, and the cell adds hall/rank_2.png.
TEST_F(PlayerLooks, BoardsShowPlayersAndRewards) {
    app.runOnServer([](LocalServer& server) {  // these lead the boards, whatever other residents do
        // place goes up once per resident, and the integer division gives 7 a score of 1000000, 8
        // gets 500000 and 12 gets 333333. The order of the numbers is therefore the order on the
        // podium, and swapping two of them swaps the pictures expected below.
        for (int64_t place = 1; const int number : {7, 8, 12})
            addScore(server.account(Resident{number}.accid()), "charm", 1'000'000 / place++, server.now());
        // Resident 16 is none of the three charm leaders, so the two kinds of score have different
        // players in front.
        addScore(server.account(Resident{16}.accid()), "activity", 1'000'000, server.now());
    });
    // The steps run in order on one screen, so a check depends on the taps before it. A lone
    // string is an action. A second string lists the pictures expected in the named node, with *
    // where they may vary. The last two rows pass nullptr there and compare a third string
    // instead.
    look({{"tap btn_rank"},
          {"climber_1", "avatar 8 in animation9 "},
          {"climber_2", "avatar 4 in animation9 *"},
          {"climber_3", "avatar 10 in animation10 *"},
          {"RankPanel/cell_1",
           "rank/cell rank/glow-2 hall/rank_2.png avatar 4 in animation9 common/bg_2.png fashionIcon3_2.png "
           "itembg_4.png hall/money_1.png itembg_3.png prop_45011.png "},
          {"tap whBtn"},
          {"RankJiangciPanel/cell_0", "kit/row itembg_4.png hall/money_1.png itembg_3.png prop_45011.png "},
          {"tap RankJiangciPanel/Button_close"},
          {"tap board_2"},
          {"RankPanel/cell_0", "* family_color_2.png family_frame_5.png family_icon_1.png "},
          {"tap board_4"},
          {"RankPanel/me", "avatar 2 in animation0 *"},
          {"selfInfo2", "rank/cell_me.png avatar 2 in animation0 common/bg_2.png fashionIcon1_2.png dw_101.png *"},
          {"RankPanel/cell_0", "* avatar * in animation* common/bg_2.png fashionIcon*_2.png dw_108.png *"},
          {"tap board_9"},
          {"RankPanel/cell_0", nullptr, "0 100 "},
          {"RankPanel/cell_1", nullptr, "0 59 "}});
}

// Avatar 2 in animation0 is the player's own look here, as on the boards. It tells the player's
// message from the others in the chat, and the player's share in the details of the red envelope
// from its sender, avatar 4 in animation9.
TEST_F(PlayerLooks, ChatShowsAvatarsAndBubbles) {
    // The message has to be sent before OwnTextWidget can be found. The envelope also needs its
    // order: opening it, with two seconds for the result, puts the player into
    // RedEnvDetailShow/cell_0, which the later tap on the card brings up.
    look({{"tap chatBtn"},
          {"TextWidget", "avatar 10 in animation4 common/bg_2.png fashionIcon2_2.png talk/box-47531.png "},
          {"TextWidget#3", "avatar 11 in animation4 common/bg_2.png fashionIcon2_2.png talk/box-47000.png "},
          {"type TextField_chat 你好"},
          {"tap sendBtn"},
          {"OwnTextWidget", "avatar 2 in animation0 common/bg_2.png fashionIcon1_2.png talk/box-47000.png tinted "},
          {"tap bubbleBtn"},
          {"scroll_bubble/cell_2", "talk/cell bubble_47002.png "},
          {"tap btn_title"},
          {"scroll_title/cell_1", "talk/cell talktitle_48002.png talk/cell-locked "},
          {"tap Bubble/btn_close"},
          {"tap newRedEnvelope"},
          {"RedEnvOpenShow/head", "avatar 4 in animation9 *"},
          {"tap btn_open"},
          {"wait 2"},
          {"tap RedEnvGetShow/btn_close"},
          {"tap card"},
          {"RedEnvDetailShow/head", "avatar 4 in animation9 *"},
          {"RedEnvDetailShow/cell_0", "avatar 2 in animation0 *"},
          {"tap RedEnvDetailShow/btn_close"},
          {"tap ChatPanel/btn_close"},
          {"tap buglebg"},
          {"BroadcastPanel/cell_1",
           "broadcasts/card-3 * avatar 1 in animation4 common/bg_2.png fashionIcon2_2.png kit/sex-1 hp_charmIcon2 "}});
}

TEST_F(PlayerLooks, ListsAndProfilesShowPlayers) {
    // Gives account 2000005 a known guard on the server before its profile is opened, so that
    // guardCell1 has a fixed avatar to compare.
    app.runOnServer([](LocalServer& server) { server.account("2000005").set("guards", {{"2000269", 1'000'000}}); });
    // The first five steps prepare data and open nothing; they must precede the panels that show
    // it. Account 2000005 is followed here and later opened as a profile, so the friends' cell and
    // HomePage/head both expect avatar 3 in animation11. The visit by 2000007 gives the visitors'
    // cell avatar 8, and gift 40000 comes back as gift_40000.png. Patterns such as dw_1*.png leave
    // the tier open.
    look({{R"(account follows ["200002","2000005"])"},
          {R"(account visits {"list": [{"accid": "2000007", "time": 1766390000000}]})"},
          {R"(neighbour attentionTarget {"oid": "ME"})"},
          {R"(neighbour spot_guard {"_accid": "ME"})"},
          {R"(neighbour sendGift {"propId": 40000, "propNum": 1, "toAccid": "ME", "send_type": 2})"},
          {R"(open FriendsPanel {"tab": 1})"},
          {"Panel_1/cell_0",
           "friends/wire friends/swallow-* avatar 3 in animation11 common/bg_2.png fashionIcon3_2.png dw_1*.png "
           "kit/icon-star friend_onLineState_*"},
          {"tap FriendsPanel/btn_close"},
          {"open VistorRecrdPanel"},
          {"VistorRecrdPanel/cell_0",
           "kit/row avatar 8 in animation9 common/bg_2.png fashionIcon3_2.png kit/sex-1 dw_1*.png "},
          {"tap VistorRecrdPanel/close"},
          {"open GiftHistoryPanel"},
          {"GiftHistoryPanel/cell_0", "avatar 2 in animation0 common/bg_2.png gift_40000.png "},
          {"tap GiftHistoryPanel/btn_close"},
          {R"(open UserInfoPanel {"accid": "2000005"})"},
          {"wait 1"},
          {"HomePage/head", "avatar 3 in animation11 "},
          {"who", "vipicon_lev5.png fashionIcon3_2.png "},
          {"HomePage/sex", "kit/sex-1 "},
          {"HomePage/charmIcon", "hp_charmIcon3.png "},
          {"guardCell1", "avatar 6 in animation1 common/bg_2.png kit/sex-1 "},
          {"giftIcon_3", "gift_40004.png "},
          {"chIcon1", "ch_title42002.png "},
          {"HomePage/tiers", "profile/tiers dw_1*.png kit/star-* dw_100*.png kit/bar ", "* "},
          {"tap giveGiftBtn"},
          {"SendGiftPanel/cell_1", "gift_40001.png kit/icon-coin "},
          {"tap SendGiftPanel/cell_1"},
          {"SendGiftPanel/hero", "gift-large_40001 "},
          {"tap SendGiftPanel/btn_close"},
          {"tap UserInfoPanel/tab_5"},
          {"Image_player_1", "relationmap/box avatar 2 in animation4 common/bg_2.png relation_namebg_2.png "},
          {"Image_player_2", "relationmap/box avatar 0 in animation3 common/bg_2.png relation_namebg_4.png "}});
}

TEST_F(PlayerLooks, ProfileShowsMedalsSkinsAndTitles) {
    // The owned ids are spread over the four tabs of SkinPanel: 8 turns up in list_1, 501 in
    // list_2 and 3001 in list_4. The checks name cells by position, so another id here can shift
    // them. For titles, slot_1 and slot_2 follow the order of shown, 42005 before 42002; slots
    // sorted by id would fail.
    look({{"account skins.owned [1,2,3,5,8,10,501,506,2001,2003,3001]"},
          {"open UserInfoPanel"},
          {"tap UserInfoPanel/tab_3"},
          {"page_4/now", "dw_10001.png "},
          {"page_4/medals/cell_1", "rych2_4007.png "},
          {"tap mode_1"},
          {"page_1/medals/cell_1", "rych2_4002.png "},
          {"page_1/seasons/cell_0", "honours/tile tinted dw_101.png kit/star-on "},
          {"tap UserInfoPanel/tab_4"},
          {"list_1/cell_1", "fight_skin_8_4.png *"},
          {"tap SkinPanel/tab_2"},
          {"list_2/cell_1", "fight_skin_501_4.png *"},
          {"tap SkinPanel/tab_3"},
          {"list_3/cell_1", "fight_food_2_1.png "},
          {"tap SkinPanel/tab_4"},
          {"list_4/cell_0", "pendant_3001.png "},
          {R"(account titles {"until": {"42002": 0, "42005": 0}, "shown": [42005, 42002]})"},
          {"open ModifyTitle"},
          {"slot_1", "ch_title42005.png "},
          {"slot_2", "ch_title42002.png "},
          {"list_1/cell_1", "titles/card ch_title42002.png "},
          {"tap ModifyTitle/tab_2"},
          {"list_2/cell_1", "titles/card-gong prop_49002.png "}});
}

TEST_F(PlayerLooks, MarksTheWornAvatarAndFrame) {
    // Tapping a frame is a preview. Before it, cell_0 carries the worn mark; after the tap on
    // cell_5 the large frame changes to animation5, although that cell still shows its lock, and
    // the portrait keeps avatar 2.
    look({{"open ChangeHeadPanel"},
          {"avatars/cell_1", "ch_head_bg.png avatar 1 "},
          {"avatars/cell_2", "ch_head_select_bg.png avatar 2 *"},
          {"avatars/cell_5", "ch_head_bg.png grey avatar 5 frames/dress "},
          {"tap tab_2"},
          {"frames/cell_0", "frames/niche frames/niche-on in animation0 frames/worn "},
          {"tap frames/cell_5"},
          {"frames/cell_5", "frames/niche-off frames/niche-on in animation5 frames/dress frames/lock "},
          {"ChangeHeadPanel/portrait", "avatar 2 "},
          {"ChangeHeadPanel/frame", "in animation5 "}});
}

TEST_F(PlayerLooks, RelationsShowTheirKind) {
    // The player asks for a relation of kind 2, whose cost is prop_45032, and confirms the panel
    // about missing props on the way. The panel is closed and opened again before list_1 is
    // checked, now with the pictures of kind 2. For the ranking, tab4 is checked with wildcards
    // for the avatars, while the scripted reply fixes avatars 3 and 5 for tab3, so it has to be
    // set before that tap.
    look({{R"(account follows ["200002"])"},
          {R"(neighbour attentionTarget {"oid": "ME"})"},
          {"open SocialContactPanel"},
          {"tap bar/tab2"},
          {"tap btn_build"},
          {"kind_1", "socialContact_gxIcon1.png socialContact_gxName1.png "},
          {"owned_2", "prop_45032.png "},
          {"tap kind_2"},
          {"costPlace", "prop_45032.png "},
          {"tap btn_send"},
          {"tap PropUnEnouthPanel/sureBtn"},
          {R"(neighbour handle_establish_apply {"otherAccid": "ME", "type": 1})"},
          {"tap SocialContactPanel/closeBtn"},
          {"open SocialContactPanel"},
          {"list_1/cell_0",
           "avatar 2 in animation0 common/bg_2.png fashionIcon1_2.png socialContact_gxLev2.png "
           "socialContact_gxName2.png socialContact_gxIcon2_2.png "},
          {"dearest", "socialContact_gxName2.png socialContact_gxIcon2_2.png socialContact_gxLev2.png *"},
          {"tap tab_3"},
          {"tap kinds/tab4"},
          {"list_4/cell_0",
           "hall/rank_1.png avatar * socialContact_gxIcon4_2.png socialContact_gxName4.png socialContact_gxIcon4_2.png "
           "avatar *"},
          {R"(reply social_contact_rank {"code": 0, "data": {"rank": [{"rank": 1, "value": 5, "info": [
              {"figure_url": "{host}/avatar/3.png"}, {"figure_url": "{host}/avatar/5.png"}],
              "reward": {"gold": 100, "diamonds": 5}}]}})"},
          {"tap kinds/tab3"},
          {"list_3/cell_0", "* avatar 3 * avatar 5 * hall/money_1.png * hall/money_2.png "},
          {"clear"},
          {"tap tab_5"},
          {"cell4", "socialContact_gxIcon4.png socialContact_gxName4.png * hall/money_1.png * hall/money_2.png *"}});
}

TEST_F(PlayerLooks, MailShowsItsStateAndRewards) {
    // Three states of a mail are told apart by background and icon: selected and unread in cell_0,
    // unread in cell_1, and read. Reaching the last takes two taps: the one on cell_1 opens it,
    // the one on cell_2 takes the selection away, leaving mail_listItemBg2.png. Rewards gain the
    // tint and postmark after btn_get, so goods_3 is checked on both sides of it.
    look({{"tap btn_mail"},
          {"MailPanel/cell_0", "mail_listItemBg.png mail_icon_unread1.png kit/icon-gift "},
          {"MailPanel/cell_1", "mail_listItemBg1.png mail_icon_unread.png "},
          {"goods_0", "mail/stamp mail/tile-4 hall/money_1.png "},
          {"goods_3", "mail/stamp mail/tile-4 prop_45002.png "},
          {"tap btn_get"},
          {"wait 1"},
          {"tap backPackBtn"},
          {"wait 1"},
          {"goods_3", "mail/stamp mail/tile-4 prop_45002.png tinted mail/postmark "},
          {"tap MailPanel/cell_1"},
          {"tap MailPanel/cell_2"},
          {"MailPanel/cell_1", "mail_listItemBg2.png mail_icon_read.png *"},
          {"tap MailPanel/btn_close"},
          {"open InvitePanel"},
          {"qiu_3", "invite/ball-3 * hall/money_1.png * hall/money_2.png * prop_45002.png * prop_45001.png "}});
}
}  // namespace
