/*
 * Gathers the numbers and texts on which separate parts of the program must agree: messages,
 * native calls, rewards, items, draw order, storage, events and ads. Almost everything is a
 * compile-time constant. `getID` is the only function and turns a message number into the event
 * key of its listeners. `R_BUTTONSTATE` is the only value that can change, and since it is an
 * inline variable, all source files share one instance. `CmdID` merges two namespaces, so a name
 * that both declare as different things is ambiguous when used through it.
 */
#pragma once
// TM: the identifiers that modules, servers, the native layer and the storage share.

#include <string>

#include "native/Messages.h"
#include "native/NativeLayer.h"

namespace TM {
// --- Socket messages and native commands: TM::CmdID::LoginIn
namespace CmdID {
using namespace ::Messages;
using namespace ::NativeCommand;
}  // namespace CmdID

// The event key under which listeners receive a socket message.
inline constexpr const char* SOCKET = "SOCKET_";
// The number becomes a string first, because adding an int to `SOCKET` itself would move the
// pointer instead of joining text. Message 120 gives "SOCKET_120". Whoever dispatches and whoever
// listens should both take the key from here, since a difference in the text makes it another
// event.
inline std::string getID(int id) { return SOCKET + std::to_string(id); }

// --- Draw order of nodes in the root view
struct tier {
    // The scene panel is added to the root view at 0, so all these values lie above it. Within the
    // list `loadjz` is the highest and `log` the lowest: a tip at 98 goes above an update at 97
    // but below a popup at 99. The values are consecutive, so a new tier between two of them means
    // moving others.
    enum : int { loadjz = 100, popup = 99, tip = 98, update = 97, reward = 96, log = 95 };
};

// --- Numbers of the native layer's calls to the game
struct NativeEventKey {
    // The enum has no name, but its struct does: write `NativeEventKey::showTip`, which converts
    // to int without a cast. The native layer uses the same numbers, so changing one on this side
    // alone would lead a call to the wrong case. The numbers 4 and 20 to 23 have no name here, so
    // do not treat the list as a range without gaps.
    enum : int {
        showFuHuo = 1,  // the player has died; offers a revival
        showFinish = 2,
        showVibrate = 3,
        gameLog = 5,
        netResponse = 6,
        playerGuide = 7,
        guideFuhuo = 8,
        showTip = 9,
        gotoHall = 10,
        getTimeMill = 11,
        DbpRank = 12,  // the dress contest before a match
        postErrorLog = 13,
        startLuping = 14,  // screen recording
        stopLuping = 15,
        uploadDot = 16,
        checkVipState = 17,
        fmtByteStr = 18,
        vipRatio = 19,
        dldKillLog = 24,  // a kill in the melee
        VibratorOneShot = 25,
        voiceOpt = 26,
        showHdGuideFinish = 27,  // the end of the black hole's practice match
        devour_exitRoot = 28,
        devour_skip = 29,
        upload_cpu_memory_info = 30,
        leaveAsked = 31,
        silent = 32,  // milliseconds without an answer from the match server
        connectionGone = 33,
    };
};

// --- Reward kinds: the first element of a reward row
enum RewardKind : int {
    // A reward kind is not an item id, even where the names are alike: `FAMILY_COIN` is 10013
    // here, while `ID_FAMILY_COIN` is 64. Both enums convert to int without a cast, so the
    // compiler does not notice when one is passed as an int in place of the other.
    HEART_COIN = 10001,
    HEART_DIAMOND = 10002,
    SKIN_TYPE = 10003,
    SKILL_SKIN_TYPE = 10004,
    DEBRIS_TYPE = 10005,
    PROP_TYPE = 10006,
    COMMON_TYPE = 10007,
    HEART_ACTCOIN = 10008,  // the coins of the current event
    PENDANT_TYPE = 10009,
    LONG_ACTCOIN = 10010,  // dragon coins (龙币)
    TIME_ACTCOIN = 10011,
    CAIZUAN_ACTCOIN = 10012,  // colourful diamonds
    FAMILY_COIN = 10013,
};

// --- Ids of items that the code uses
enum ItemId : int {
    // The names of an unscoped enum belong to the namespace around it. So `TM::ID_GOLD` works
    // without `ItemId`, and nothing else declared directly in TM may take one of these names as
    // another constant.
    ID_DIAMOND = 4,
    ID_GOLD = 6,
    ID_VIP_WEEK = 20,
    ID_VIP_MONTH = 21,
    ID_VIP_FOREVER = 22,
    ID_LONG_COIN = 50,
    ID_TIME_COIN = 51,
    ID_COLOR_DIAMOND = 52,
    ID_COLOR_DIAMOND_GIFT = 53,
    ID_BLUE_KEY = 54,  // the keys open the space-time box
    ID_RED_KEY = 55,
    ID_MONEY_TICKET = 60,  // the tickets are for ticket draws
    ID_DIAMOND_TICKET = 61,
    ID_FILM_TICKET = 62,
    ID_FAMILY_COIN = 64,
    ID_REVIVECARD = 45001,
    // Not one of the draw tickets 60 to 62. Compare with the exact id, as the word in the name
    // does not tell them apart.
    ID_TICKET = 45002,
    ID_ZHANBUCOIN = 45005,  // for the divination house
    ID_STAR_MEDAL = 45006,  // the medals are prizes of the divination house
    ID_MOON_MEDAL = 45007,
    ID_SUN_MEDAL = 45008,
    ID_HAPPYCOIN = 45009,  // for the carnival
    ID_HAPPYSCORE = 45010,
    ID_CHATLABA = 45011,  // a bugle sends a message to all players
    // Lies far from the other VIP items, 20 to 22. A range test from `ID_VIP_WEEK` to
    // `ID_VIP_FOREVER` does not include the day item, so it has to be tested by itself.
    ID_VIP_DAY = 45012,
    ID_PASSCOIN = 45015,  // for the season pass
    ID_PASSSCORE = 45016,
    // Both ends belong to the range, which holds the four ids 45019, 45020, 45021 and 45022. A
    // loop over the foods therefore needs `<=` with the last id. No other item may get an id in
    // between, or it would count as food.
    ID_SNAKE_FOOD_FIRST = 45019,  // the first of the pet snake's foods
    ID_SNAKE_FOOD_LAST = 45022,   // the last of the pet snake's foods
    ID_STEPSTONE = 45023,         // improves themed skins
    ID_AWAKEN = 45024,            // improves themed skins
    // Has its own id beside `ID_REVIVECARD`, 45001. A check or count for one id does not cover the
    // other, so code that means both kinds of card must name both.
    ID_TIMED_REVIVECARD = 45047,  // expires
};

// --- Fonts and sounds
inline constexpr const char* FONT = "Arial";
// A different constant from `FONT`: C++ tells upper and lower case apart, so `TM::FONT` is "Arial"
// and `TM::Font` is "Helvetica". Mixing them up still compiles and only changes the typeface asked
// for.
inline constexpr const char* Font = "Helvetica";
inline constexpr const char* CLICK_BUT = "sound/click_but.mp3";
inline constexpr const char* LUCKYXUNBAO_SOUND = "sound/luckyXunbao.mp3";

// --- Character classes, combined with |
enum CharacterClass : int {
    // Each class is one bit, so a set is their sum: little and big letters with numbers give 1 | 2
    // | 8 = 11. The result of `|` is an int, and turning it back into `CharacterClass` takes a
    // cast. A new class needs the next free power of two, 512.
    STRING_FORMAT_TYPE_LITTLE_CHAR = 1,
    STRING_FORMAT_TYPE_BIG_CHAR = 2,
    // A bit of its own, not the union of the two classes above, which would be 3. A mask with only
    // this bit gives 0 when tested for `STRING_FORMAT_TYPE_LITTLE_CHAR`.
    STRING_FORMAT_TYPE_CHAR = 4,
    STRING_FORMAT_TYPE_NUMBER = 8,
    STRING_FORMAT_TYPE_CN_SIGNAL = 16,
    STRING_FORMAT_TYPE_CN_FONT = 32,
    // Also a separate bit: `STRING_FORMAT_TYPE_CN_SIGNAL` and `STRING_FORMAT_TYPE_CN_FONT`
    // together make 48, not 64. Testing a mask for one of the three says nothing about the other
    // two.
    STRING_FORMAT_TYPE_CN = 64,
    STRING_FORMAT_TYPE_EMOJI = 128,
    // The first value that does not fit into eight bits. Keep masks in an int, because a byte
    // would drop this class without a sign.
    STRING_FORMAT_TYPE_PUNCTUATION = 256,
};

// --- Rich-text styles, combined with |
enum RichTextFlag : int {
    // One bit for each style: bold and underlined is 2 | 4 = 6, and all eight together are 255.
    // Test a style with `&`, because `==` fails as soon as a second style is set. The bits mean
    // something else in `CharacterClass`, so the two kinds of mask must not be mixed.
    RICHTEXT_ITALICS_FLAG = 1,
    RICHTEXT_BOLD_FLAG = 2,
    RICHTEXT_UNDERLINE_FLAG = 4,
    RICHTEXT_STRIKETHROUGH_FLAG = 8,
    RICHTEXT_URL_FLAG = 16,
    RICHTEXT_OUTLINE_FLAG = 32,
    RICHTEXT_SHADOW_FLAG = 64,
    RICHTEXT_GLOW_FLAG = 128,
};

// --- Keys of the key-value storage
inline constexpr const char* D_MUSIC = "D_MUSIC";
// The text is the name under which the value is stored. If it is changed, values saved under the
// old text are no longer found, so treat it as part of the stored data.
inline constexpr const char* D_EFFECT = "D_EFFECT";
// These two are numbers, not keys. The ending does not tell which is which, because
// `D_GAMECONFIG_V` below is a key.
inline constexpr double D_MUSIC_V = 1, D_EFFECT_V = 1;
inline constexpr const char* D_GAMECONFIG_VER = "gameConfigVer";
// This text is the beginning of "gameConfigVer", so the two entries differ only in the last
// letters. Look them up by the whole key, never by a prefix.
inline constexpr const char* D_GAMECONFIG_V = "gameConfigV";

// --- The tap guard: while it is false, guarded buttons ignore taps (`AM::getButtonState`)
inline bool R_BUTTONSTATE = true;

// --- Event keys of the application
inline constexpr const char* ClosePanel = "ClosePanel";
// An event is known by the text, not by the name of its constant. Two constants with the same text
// would be the same event, so check the list before adding one, and use the constant rather than a
// literal on both sides.
inline constexpr const char* GET_COMMON_MSG = "GET_COMMON_MSG";
inline constexpr const char* GET_PLAYER_INFO_SUCCESS = "GET_PLAYER_INFO_SUCCESS";
inline constexpr const char* NEW_DAY = "NEW_DAY";        // a new day has begun on the server (clock/GameDay.h)
// The text differs from the name of the constant. A listener that spelled out "CLAIM_REFUSED"
// would wait for an event of another key.
inline constexpr const char* CLAIM_REFUSED = "REFUSED";  // a claim or a purchase has failed
// The account was loaded again, because a request had got no answer.
inline constexpr const char* ACCOUNT_RELOADED = "AFRESH";
inline constexpr const char* LOGIN_AGAIN = "LOGIN_AGAIN";  // the open login screen must start again
// The old state's panel has been removed. The new one doesn't exist yet.
inline constexpr const char* SCENE_LEFT = "SCENE_LEFT";
inline constexpr const char* SEND_GIFT_SUCCESS = "SEND_GIFT_SUCCESS";
inline constexpr const char* UDPATE_POPS = "UDPATE_POPS";
// The open team room must show the matching time.
inline constexpr const char* openMathingTimeCount = "openMathingTimeCount";
// The open black-hole lobby must show the view for teams of friends.
inline constexpr const char* devourEnterTeam = "devourEnterTeam";
// The two keys that follow begin with this whole text but are events of their own. Dispatching
// this one does not dispatch them, so a change that concerns several parts needs several events.
inline constexpr const char* UPDATE_ACTCENTER = "UPDATE_ACTCENTER";
inline constexpr const char* UPDATE_ACTCENTER_MSPROP = "UPDATE_ACTCENTER_MSPROP";
inline constexpr const char* UPDATE_ACTCENTER_REDPOINT = "UPDATE_ACTCENTER_REDPOINT";
inline constexpr const char* UPDATE_ACTIVECENTER_GOTO_COINCHARGE = "UPDATE_ACTIVECENTER_GOTO_COINCHARGE";
inline constexpr const char* UPDATE_ACTIVE_TIMESHOP_REFRESHLIST = "UPDATE_ACTIVE_TIMESHOP_REFRESHLIST";
inline constexpr const char* UPDATE_ADDSTAR_RED_POINT = "UPDATE_ADDSTAR_RED_POINT";
inline constexpr const char* UPDATE_AGE = "UPDATE_AGE";
inline constexpr const char* UPDATE_BAG_GIFT_LIST = "UPDATE_BAG_GIFT_LIST";
inline constexpr const char* UPDATE_BIGFIGHTBASICCONF = "UPDATE_BIGFIGHTBASICCONF";
inline constexpr const char* UPDATE_BINDACCOUNT = "UPDATE_BINDACCOUNT";
inline constexpr const char* UPDATE_BLUE_KEY = "UPDATE_BLUE_KEY";
inline constexpr const char* UPDATE_CHAT_BUGLE_COUNT = "UPDATE_CHAT_BUGLE_COUNT";
inline constexpr const char* UPDATE_CHAT_CLOSE_CHAT = "UPDATE_CHAT_CLOSE_CHAT";
inline constexpr const char* UPDATE_CHAT_INFO_SHOW = "UPDATE_CHAT_INFO_SHOW";
// A separate event from `UPDATE_CHAT_NEW_MESSAGE_COUNT`, although that key only adds an ending to
// this one.
inline constexpr const char* UPDATE_CHAT_NEW_MESSAGE = "UPDATE_CHAT_NEW_MESSAGE";
inline constexpr const char* UPDATE_CHAT_NEW_MESSAGE_COUNT = "UPDATE_CHAT_NEW_MESSAGE_COUNT";
inline constexpr const char* UPDATE_CHAT_NEW_REDENVELOPE_STATE = "UPDATE_CHAT_NEW_REDENVELOPE_STATE";
inline constexpr const char* UPDATE_CHAT_PRIVATE_LIST = "UPDATE_CHAT_PRIVATE_LIST";
inline constexpr const char* UPDATE_CHAT_SEND_MSG = "UPDATE_CHAT_SEND_MSG";
inline constexpr const char* UPDATE_CLOUD = "UPDATE_CLOUD";
inline constexpr const char* UPDATE_COIN = "UPDATE_COIN";
inline constexpr const char* UPDATE_CONCERN_WX = "UPDATE_CONCERN_WX";
inline constexpr const char* UPDATE_DAY7POINT = "UPDATE_DAY7POINT";
inline constexpr const char* UPDATE_DIAMOND = "UPDATE_DIAMOND";
inline constexpr const char* UPDATE_DIVINATION_CHANGE_SCENE = "UPDATE_DIVINATION_CHANGE_SCENE";
inline constexpr const char* UPDATE_DIVINATION_MAIN_COIN_UPDATE = "UPDATE_DIVINATION_MAIN_COIN_UPDATE";
inline constexpr const char* UPDATE_DIVINATION_MAIN_UPDATE = "UPDATE_DIVINATION_MAIN_UPDATE";
inline constexpr const char* UPDATE_DIVINATION_RED_POINT = "UPDATE_DIVINATION_RED_POINT";
inline constexpr const char* UPDATE_DIVINATION_WILL_CHANGE_SCENE = "UPDATE_DIVINATION_WILL_CHANGE_SCENE";
inline constexpr const char* UPDATE_EDENPARK_MAIN = "UPDATE_EDENPARK_MAIN";
inline constexpr const char* UPDATE_FASHION_LEVEL = "UPDATE_FASHION_LEVEL";
inline constexpr const char* UPDATE_FASHION_MAIN = "UPDATE_FASHION_MAIN";
inline constexpr const char* UPDATE_FHADV = "UPDATE_FHADV";
inline constexpr const char* UPDATE_FIGHT_SKIN = "UPDATE_FIGHT_SKIN";
inline constexpr const char* UPDATE_FINISH = "UPDATE_FINISH";
inline constexpr const char* UPDATE_FLYBOX = "UPDATE_FLYBOX";
inline constexpr const char* UPDATE_FOLLOWS = "UPDATE_FOLLOWS";  // value: {accid, on}
inline constexpr const char* UPDATE_FOURLEAFCLOVER = "UPDATE_FOURLEAFCLOVER";
inline constexpr const char* UPDATE_FUHUO = "UPDATE_FUHUO";
inline constexpr const char* UPDATE_FUNC_LOCK_STATE = "UPDATE_FUNC_LOCK_STATE";
inline constexpr const char* UPDATE_GREENGEM = "UPDATE_GREENGEM";
inline constexpr const char* UPDATE_HAS_NEW_FANS = "UPDATE_HAS_NEW_FANS";
inline constexpr const char* UPDATE_HAS_SHARE_REWARD = "UPDATE_HAS_SHARE_REWARD";
inline constexpr const char* UPDATE_HD_GUIDE_STATE = "UPDATE_HD_GUIDE_STATE";
inline constexpr const char* UPDATE_HEAD = "UPDATE_HEAD";
inline constexpr const char* UPDATE_HEAD_BOX = "UPDATE_HEAD_BOX";
inline constexpr const char* UPDATE_HEAD_NEW = "UPDATE_HEAD_NEW";
inline constexpr const char* UPDATE_HIDEFEEDAD = "UPDATE_HIDEFEEDAD";
inline constexpr const char* UPDATE_INFO_CANCELFOCUS = "UPDATE_INFO_CANCELFOCUS";
inline constexpr const char* UPDATE_JUMP_PANEL_EXIT = "UPDATE_JUMP_PANEL_EXIT";
inline constexpr const char* UPDATE_LUCKYXUNBAO_OPEN_STATE = "UPDATE_LUCKYXUNBAO_OPEN_STATE";
inline constexpr const char* UPDATE_MAIL_RED_POINT = "UPDATE_MAIL_RED_POINT";
inline constexpr const char* UPDATE_MANGHE = "UPDATE_MANGHE";
inline constexpr const char* UPDATE_MOONACTIVITY_RED_POINT = "UPDATE_MOONACTIVITY_RED_POINT";
inline constexpr const char* UPDATE_MORE_GAME_DOOR = "UPDATE_MORE_GAME_DOOR";
inline constexpr const char* UPDATE_NICHANGLIST = "UPDATE_NICHANGLIST";
inline constexpr const char* UPDATE_NICKNAME = "UPDATE_NICKNAME";
inline constexpr const char* UPDATE_PENDANT = "UPDATE_PENDANT";
// Ends in an underscore and is the beginning of the next key. Compare the whole text: a prefix
// test for this key would also accept "UPDATE_PIG_ACTIVE_CLOSE".
inline constexpr const char* UPDATE_PIG_ = "UPDATE_PIG_";
inline constexpr const char* UPDATE_PIG_ACTIVE_CLOSE = "UPDATE_PIG_ACTIVE_CLOSE";
inline constexpr const char* UPDATE_PLAYGAME_ATTENTION = "UPDATE_PLAYGAME_ATTENTION";
inline constexpr const char* UPDATE_PROVINCE_CITY = "UPDATE_PROVINCE_CITY";
inline constexpr const char* UPDATE_RANK_AREA = "UPDATE_RANK_AREA";
inline constexpr const char* UPDATE_READNAMEVIEW = "UPDATE_READNAMEVIEW";
inline constexpr const char* UPDATE_RECEIVE_BOX_REWARD_ALL = "UPDATE_RECEIVE_BOX_REWARD_ALL";
inline constexpr const char* UPDATE_RED_FIUNTION_TYPE = "UPDATE_RED_FIUNTION_TYPE";
inline constexpr const char* UPDATE_REMOVE_DIALOGWIFI = "UPDATE_REMOVE_DIALOGWIFI";
inline constexpr const char* UPDATE_REMOVE_USERINFO = "UPDATE_REMOVE_USERINFO";
inline constexpr const char* UPDATE_REQ_FASHION = "UPDATE_REQ_FASHION";
inline constexpr const char* UPDATE_REVIVE = "UPDATE_REVIVE";
inline constexpr const char* UPDATE_REVIVE_CARD = "UPDATE_REVIVE_CARD";
// Mixed case, in the name as in the text. Keys that differ only in case are different strings, so
// a literal in capitals would not match.
inline constexpr const char* UPDATE_ResetconnectGame = "UPDATE_ResetconnectGame";
inline constexpr const char* UPDATE_SANKE_CARNIVAL_ENTER = "UPDATE_SANKE_CARNIVAL_ENTER";
inline constexpr const char* UPDATE_SANKE_CARNIVAL_REDPOINT = "UPDATE_SANKE_CARNIVAL_REDPOINT";
inline constexpr const char* UPDATE_SEND_GIFT = "UPDATE_SEND_GIFT";
inline constexpr const char* UPDATE_SEX = "UPDATE_SEX";
inline constexpr const char* UPDATE_SIGN = "UPDATE_SIGN";
inline constexpr const char* UPDATE_SJ_APPLYLIST = "UPDATE_SJ_APPLYLIST";
inline constexpr const char* UPDATE_SJ_TIMES = "UPDATE_SJ_TIMES";
inline constexpr const char* UPDATE_SKIN = "UPDATE_SKIN";
inline constexpr const char* UPDATE_SKINSHOP = "UPDATE_SKINSHOP";
inline constexpr const char* UPDATE_SOULSNAKE_AWARD_TIMES = "UPDATE_SOULSNAKE_AWARD_TIMES";
inline constexpr const char* UPDATE_SOULSNAKE_FOOD_COUNT = "UPDATE_SOULSNAKE_FOOD_COUNT";
inline constexpr const char* UPDATE_SPECIAL_GIFT_BAG_ENTRANCE = "UPDATE_SPECIAL_GIFT_BAG_ENTRANCE";
inline constexpr const char* UPDATE_TEAM_FRIEND_LIST = "UPDATE_TEAM_FRIEND_LIST";
inline constexpr const char* UPDATE_TEAM_INFO = "UPDATE_TEAM_INFO";
inline constexpr const char* UPDATE_TEAM_KICKOUT = "UPDATE_TEAM_KICKOUT";
inline constexpr const char* UPDATE_THEMELIST = "UPDATE_THEMELIST";
inline constexpr const char* UPDATE_TICKET = "UPDATE_TICKET";
inline constexpr const char* UPDATE_TITLE = "UPDATE_TITLE";
inline constexpr const char* UPDATE_TITLE_EFF = "UPDATE_TITLE_EFF";
inline constexpr const char* UPDATE_TOTALLENBOX = "UPDATE_TOTALLENBOX";
inline constexpr const char* UPDATE_TOTALPAY_MAIN = "UPDATE_TOTALPAY_MAIN";
inline constexpr const char* UPDATE_TRACK_STATUS = "UPDATE_TRACK_STATUS";
inline constexpr const char* UPDATE_TXZENTER_REDPOINT = "UPDATE_TXZENTER_REDPOINT";
inline constexpr const char* UPDATE_TXZVIEW_REDPOINT = "UPDATE_TXZVIEW_REDPOINT";
inline constexpr const char* UPDATE_TXZ_COIN = "UPDATE_TXZ_COIN";
inline constexpr const char* UPDATE_TXZ_KING = "UPDATE_TXZ_KING";
inline constexpr const char* UPDATE_TXZ_LEVEL = "UPDATE_TXZ_LEVEL";
inline constexpr const char* UPDATE_TXZ_TASKLIST = "UPDATE_TXZ_TASKLIST";
inline constexpr const char* UPDATE_TXZ_TIMEEND = "UPDATE_TXZ_TIMEEND";
inline constexpr const char* UPDATE_TXZ_UNLOCK = "UPDATE_TXZ_UNLOCK";
inline constexpr const char* UPDATE_USERINFO = "UPDATE_USERINFO";
inline constexpr const char* UPDATE_USERINFO_CHARN = "UPDATE_USERINFO_CHARN";
// Only one underscore separates this from `UPDATE_USERINFO`, and both exist. They are different
// events, so check which one the listeners use before dispatching either.
inline constexpr const char* UPDATE_USER_INFO = "UPDATE_USER_INFO";
inline constexpr const char* UPDATE_VIP_ENTER = "UPDATE_VIP_ENTER";
inline constexpr const char* UPDATE_VIP_GET_AWARD = "UPDATE_VIP_GET_AWARD";
inline constexpr const char* UPDATE_VIP_PRIVILEGE = "UPDATE_VIP_PRIVILEGE";
inline constexpr const char* UPDATE_VIP_TIME_OVER = "UPDATE_VIP_TIME_OVER";
inline constexpr const char* UPDATE_WIFI = "UPDATE_WIFI";
inline constexpr const char* UPDATE_XUNBAO_OPEN_STATE = "UPDATE_XUNBAO_OPEN_STATE";
inline constexpr const char* UPDATE_XUNBAO_TIMES_STATE = "UPDATE_XUNBAO_TIMES_STATE";

// --- Ad placements, sent as `gameType`
inline constexpr const char* AD_DLYQMDH = "dlyqmdh";
// The receiver sees the text, not the name of the constant. Renaming a constant changes nothing in
// what is sent, while changing the text names another placement.
inline constexpr const char* AD_KSPDHFHK = "kspdhfhk";
inline constexpr const char* AD_QCTPCF = "qctpcf";
inline constexpr const char* AD_VIDDLDEND = "viddldend";
inline constexpr const char* AD_VIDDLDFB = "viddldfb";
inline constexpr const char* AD_VIDDLDFH = "viddldfh";
inline constexpr const char* AD_VIDFH = "vidfh";
inline constexpr const char* AD_VIDGDPF = "vidgdpf";
inline constexpr const char* AD_VIDHDZXHHLQ = "vidhdzxhhlq";
inline constexpr const char* AD_VIDHSJSBJ = "vidhsjsbj";
inline constexpr const char* AD_VIDJSFB = "vidjsfb";
inline constexpr const char* AD_VIDJSQP = "vidjsqp";
inline constexpr const char* AD_VIDJSXXL = "vidjsxxl";
inline constexpr const char* AD_VIDLDPF = "vidldpf";
inline constexpr const char* AD_VIDLJJL = "vidljjl";
inline constexpr const char* AD_VIDLJSCJL = "vidljscjl";
inline constexpr const char* AD_VIDMHMFCPF = "vidmhmfcpf";
inline constexpr const char* AD_VIDMHMFHQ = "vidmhmfhq";
inline constexpr const char* AD_VIDQRKH = "vidqrkh";
inline constexpr const char* AD_VIDQRKHBX = "vidqrkhbx";
inline constexpr const char* AD_VIDSCEND = "vidscend";
inline constexpr const char* AD_VIDSCFH = "vidscfh";
inline constexpr const char* AD_VIDSCJS = "vidscjs";
inline constexpr const char* AD_VIDSCJSXXL = "vidscjsxxl";
inline constexpr const char* AD_VIDSCPF = "vidscpf";
inline constexpr const char* AD_VIDSJJL = "vidsjjl";
inline constexpr const char* AD_VIDSYPFSY = "vidsypfsy";
inline constexpr const char* AD_VIDTZSXFL = "vidtzsxfl";
inline constexpr const char* AD_VIDXBLJJL = "vidxbljjl";
inline constexpr const char* AD_VIDXBZP = "vidxbzp";
inline constexpr const char* AD_VIDYLY = "vidyly";
inline constexpr const char* AD_VIDZBHD = "vidzbhd";
// One letter longer than the placement before it. Compare the full text, since a search for
// "vidzbhd" finds both.
inline constexpr const char* AD_VIDZBHDL = "vidzbhdl";
inline constexpr const char* AD_VIDZQJL = "vidzqjl";
// Begins with "vod", and others in the list with "ksp", "qct", "bp" or "gd". So a test for the
// prefix "vid" does not recognize all placements.
inline constexpr const char* AD_VODZPCJ = "vodzpcj";
inline constexpr const char* AD_ZBYQMDH = "zbyqmdh";
// From here on the part of the name after `AD_` has the same case as the text. The names above are
// in capitals while their texts are in lower case, so a text cannot be derived from a name by one
// rule.
inline constexpr const char* AD_bpbigend = "bpbigend";
inline constexpr const char* AD_bpend = "bpend";
inline constexpr const char* AD_gdbidend = "gdbidend";
inline constexpr const char* AD_gdend = "gdend";
inline constexpr const char* AD_vidbpfb = "vidbpfb";
inline constexpr const char* AD_vidbpfh = "vidbpfh";
inline constexpr const char* AD_vidgdfb = "vidgdfb";
inline constexpr const char* AD_vidgdfh = "vidgdfh";
}  // namespace TM
