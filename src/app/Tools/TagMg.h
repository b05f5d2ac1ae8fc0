/*
 * Holds the fixed names and numbers by which separate parts of the program address one another:
 * event keys, layer depths, reward kinds, item ids, storage keys and ad codes. Both sides must use
 * the same constant, as only equal values join a sender to its listener or a saved value to its
 * reader. CmdID merges two namespaces by using-directives, so a name that means different things
 * in them becomes ambiguous once it is used. Everything is constant except the flag R_BUTTONSTATE.
 * Each inline variable is one object program-wide, and the strings are constructed before
 * namespace-scope objects defined after the include.
 */
#pragma once
// TM: the tags. Identifiers that cross the borders between modules, servers, the native layer and storage.

#include <map>
#include <string>
#include <vector>

#include "native/Messages.h"
#include "native/NativeLayer.h"

namespace TM {
// --- Socket messages and native commands: TM::CmdID::LoginIn
namespace CmdID {
using namespace ::Messages;
using namespace ::NativeCommand;
}  // namespace CmdID

// The event key under which a socket message reaches its listeners.
inline const std::string SOCKET = "SOCKET_";
// Appends the decimal id to the prefix, so 1203 gives "SOCKET_1203". Sender and listener both need
// this form, since a bare "1203" is a different key. The prefix also keeps message ids apart from
// the named events further down, none of which begins with SOCKET_.
inline std::string getID(int id) { return SOCKET + std::to_string(id); }

// --- Depths of what is added to the root view
struct tier {
    // The enum is unscoped inside a struct: the names stay behind tier::, yet the values convert
    // to int and can be passed as a depth without a cast. They run from 95 to 100 without a gap,
    // so a new layer between two of them means renumbering. Popups stand one step above tips, and
    // MainScene adds its state panels at 0, well under this range.
    enum : int { loadjz = 100, popup = 99, tip = 98, update = 97, reward = 96, log = 95 };
};

// --- Keys of the native layer's calls into the game
struct NativeEventKey {
    // The numbers are shared with the native layer, so an entry keeps its value even when others
    // come or go. The sequence leaves out 4 and 20 to 23. Give a new entry its own initializer:
    // without one it takes the previous value plus one, so a name inserted after gameLog = 5 would
    // become 6, the same as netResponse, and C++ accepts such duplicates without an error.
    enum : int {
        showFuHuo = 1,
        showFinish = 2,
        showVibrate = 3,
        gameLog = 5,
        netResponse = 6,
        playerGuide = 7,
        guideFuhuo = 8,
        showTip = 9,
        gotoHall = 10,
        getTimeMill = 11,
        DbpRank = 12,
        postErrorLog = 13,
        startLuping = 14,
        stopLuping = 15,
        uploadDot = 16,
        checkVipState = 17,
        fmtByteStr = 18,
        vipRatio = 19,
        dldKillLog = 24,
        VibratorOneShot = 25,
        voiceOpt = 26,
        showHdGuideFinish = 27,
        devour_exitRoot = 28,
        devour_skip = 29,
        upload_cpu_memory_info = 30,
        leaveAsked = 31,
    };
};

// --- Reward kinds: the first element of a reward row
enum RewardKind : int {
    // Kinds and the item ids below are separate numberings that share no value, but both convert
    // to int, so the compiler does not notice one passed as a plain number in place of the other.
    // Since the underlying type is fixed as int, a number that is not listed can still be cast to
    // RewardKind; a switch over it therefore needs a branch for unknown kinds.
    HEART_COIN = 10001,
    HEART_DIAMOND = 10002,
    SKIN_TYPE = 10003,
    SKILL_SKIN_TYPE = 10004,
    DEBRIS_TYPE = 10005,
    PROP_TYPE = 10006,
    COMMON_TYPE = 10007,
    HEART_ACTCOIN = 10008,
    PENDANT_TYPE = 10009,
    LONG_ACTCOIN = 10010,
    TIME_ACTCOIN = 10011,
    CAIZUAN_ACTCOIN = 10012,
    FAMILY_COIN = 10013,
};

// --- Items that code names
enum ItemId : int {
    // The ids are sparse, from 4 up to 45024, so they serve for comparison and lookup, not as
    // array indexes or for counting through. An id that is absent here is not thereby invalid: the
    // list names just the items that code refers to.
    ID_DIAMOND = 4,
    ID_GOLD = 6,
    ID_VIP_WEEK = 20,
    ID_VIP_MONTH = 21,
    ID_VIP_FOREVER = 22,
    ID_LONG_COIN = 50,
    ID_TIME_COIN = 51,
    ID_COLOR_DIAMOND = 52,
    ID_COLOR_DIAMOND_GIFT = 53,
    ID_FAMILY_COIN = 64,
    ID_REVIVECARD = 45001,
    ID_TICKET = 45002,
    ID_ZHANBUCOIN = 45005,
    ID_HAPPYCOIN = 45009,
    ID_HAPPYSCORE = 45010,
    ID_CHATLABA = 45011,
    ID_VIP_DAY = 45012,
    ID_PASSCOIN = 45015,
    ID_PASSSCORE = 45016,
    // Both ends belong to the range: 45019, 45020, 45021 and 45022. The middle two have no name,
    // so a test has to be id >= ID_SNAKE_FOOD_FIRST && id <= ID_SNAKE_FOOD_LAST. The next number,
    // 45023, is already another item, so the range cannot grow upwards.
    ID_SNAKE_FOOD_FIRST = 45019,  // the four foods of the pet snake
    ID_SNAKE_FOOD_LAST = 45022,
    ID_STEPSTONE = 45023,
    ID_AWAKEN = 45024,
};

// --- Fonts and sounds
inline const std::string FONT = "Arial";
// Differs from FONT only in letter case but names another typeface, so mixing up the two still
// compiles and shows only in the drawn text.
inline const std::string Font = "Helvetica";
inline const std::string CLICK_BUT = "sound/click_but.mp3";
inline const std::string LUCKYXUNBAO_SOUND = "sound/luckyXunbao.mp3";

// --- Character classes, combined by "or"
enum CharacterClass : int {
    // Each class is one bit, so a set is built with | and tested with &. Small letters and digits
    // are 1 | 8 = 9; 9 & 8 is non-zero, so digits are in, while 9 & 2 is 0, so capitals are not.
    // The result of | is an int and needs a cast to become a CharacterClass again. A new class
    // must take the next free bit, 512.
    STRING_FORMAT_TYPE_LITTLE_CHAR = 1,
    STRING_FORMAT_TYPE_BIG_CHAR = 2,
    // A bit of its own, not the union of the two above, which would be 1 | 2 = 3. Testing a set of
    // 4 against either letter-case bit gives 0, so code that reads the set has to look for this
    // bit separately.
    STRING_FORMAT_TYPE_CHAR = 4,
    STRING_FORMAT_TYPE_NUMBER = 8,
    STRING_FORMAT_TYPE_CN_SIGNAL = 16,
    STRING_FORMAT_TYPE_CN_FONT = 32,
    // Likewise a separate bit: the two classes above combine to 16 | 32 = 48, and 64 contains
    // neither of them.
    STRING_FORMAT_TYPE_CN = 64,
    STRING_FORMAT_TYPE_EMOJI = 128,
    STRING_FORMAT_TYPE_PUNCTUATION = 256,
};

// --- Rich-text styles, combined by "or"
enum RichTextFlag : int {
    // Bold and underlined text is 2 | 4 = 6, and 6 & 4 tells that the underline is on. The values
    // overlap with those of CharacterClass, where 6 would mean something else entirely, so the two
    // sets must not be mixed once they are plain ints.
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
inline const std::string D_MUSIC = "D_MUSIC";
// The text is the address of a value in storage. Changing it does not move what is already saved:
// the old entry stays under the old key and a read under the new one does not find it.
inline const std::string D_EFFECT = "D_EFFECT";
// These are numbers, not keys, although D_GAMECONFIG_V below has the same ending and is a key.
// Being constexpr, they are usable even while other static objects are still being constructed.
inline constexpr double D_MUSIC_V = 1, D_EFFECT_V = 1;
inline const std::string D_GAMECONFIG_VER = "gameConfigVer";
// One key is the beginning of the other, "gameConfigV" and "gameConfigVer", but they address two
// separate entries. A cut-off or mistyped key would read the wrong one without any error.
inline const std::string D_GAMECONFIG_V = "gameConfigV";

// --- The click guard: false while taps are dropped
inline bool R_BUTTONSTATE = true;

// --- Event keys of the application
inline const std::string ClosePanel = "ClosePanel";
// Event keys matter only by being equal on both sides and different from one another. Use the
// constant and not a literal: a misspelled constant stops the build, whereas a misspelled literal
// is just a key nobody listens to. Two constants with the same text would merge their listeners.
inline const std::string GET_COMMON_MSG = "GET_COMMON_MSG";
inline const std::string GET_PLAYER_INFO_SUCCESS = "GET_PLAYER_INFO_SUCCESS";
inline const std::string LOGIN_AGAIN = "LOGIN_AGAIN";  // the login screen that is open starts over
// MainScene::gotoScene sends it after removing the old panel and closing the windows. It checks
// the state again right afterwards, so a listener may itself move to another state, and the outer
// switch then stops.
inline const std::string SCENE_LEFT = "SCENE_LEFT";    // the old state's panel is gone, the new one is not there yet
inline const std::string SEND_GIFT_SUCCESS = "SEND_GIFT_SUCCESS";
// The spelling is part of the key. A literal "UPDATE_POPS" is a different event, so any change to
// the text has to reach the sender and the listeners together.
inline const std::string UDPATE_POPS = "UDPATE_POPS";
inline const std::string openMathingTimeCount = "openMathingTimeCount";  // the open team room counts the matching time
inline const std::string devourEnterTeam = "devourEnterTeam";  // ... the black-hole lobby shows the friends' view
inline const std::string UPDATE_ACTCENTER = "UPDATE_ACTCENTER";
inline const std::string UPDATE_ACTCENTER_MSPROP = "UPDATE_ACTCENTER_MSPROP";
inline const std::string UPDATE_ACTCENTER_REDPOINT = "UPDATE_ACTCENTER_REDPOINT";
// Spelled ACTIVECENTER, unlike the ACTCENTER keys above it, so a search for one spelling does not
// find the other group.
inline const std::string UPDATE_ACTIVECENTER_GOTO_COINCHARGE = "UPDATE_ACTIVECENTER_GOTO_COINCHARGE";
inline const std::string UPDATE_ACTIVE_TIMESHOP_REFRESHLIST = "UPDATE_ACTIVE_TIMESHOP_REFRESHLIST";
inline const std::string UPDATE_ADDSTAR_RED_POINT = "UPDATE_ADDSTAR_RED_POINT";
inline const std::string UPDATE_AGE = "UPDATE_AGE";
inline const std::string UPDATE_BAG_GIFT_LIST = "UPDATE_BAG_GIFT_LIST";
inline const std::string UPDATE_BIGFIGHTBASICCONF = "UPDATE_BIGFIGHTBASICCONF";
inline const std::string UPDATE_BINDACCOUNT = "UPDATE_BINDACCOUNT";
inline const std::string UPDATE_BLUE_KEY = "UPDATE_BLUE_KEY";
inline const std::string UPDATE_CHAT_BUGLE_COUNT = "UPDATE_CHAT_BUGLE_COUNT";
inline const std::string UPDATE_CHAT_CLOSE_CHAT = "UPDATE_CHAT_CLOSE_CHAT";
inline const std::string UPDATE_CHAT_INFO_SHOW = "UPDATE_CHAT_INFO_SHOW";
inline const std::string UPDATE_CHAT_NEW_MESSAGE = "UPDATE_CHAT_NEW_MESSAGE";
inline const std::string UPDATE_CHAT_NEW_MESSAGE_COUNT = "UPDATE_CHAT_NEW_MESSAGE_COUNT";
inline const std::string UPDATE_CHAT_NEW_REDENVELOPE_STATE = "UPDATE_CHAT_NEW_REDENVELOPE_STATE";
inline const std::string UPDATE_CHAT_PRIVATE_LIST = "UPDATE_CHAT_PRIVATE_LIST";
inline const std::string UPDATE_CHAT_SEND_MSG = "UPDATE_CHAT_SEND_MSG";
inline const std::string UPDATE_CLOUD = "UPDATE_CLOUD";
inline const std::string UPDATE_COIN = "UPDATE_COIN";
inline const std::string UPDATE_CONCERN_WX = "UPDATE_CONCERN_WX";
inline const std::string UPDATE_DAY7POINT = "UPDATE_DAY7POINT";
inline const std::string UPDATE_DIAMOND = "UPDATE_DIAMOND";
inline const std::string UPDATE_DIVINATION_CHANGE_SCENE = "UPDATE_DIVINATION_CHANGE_SCENE";
inline const std::string UPDATE_DIVINATION_MAIN_COIN_UPDATE = "UPDATE_DIVINATION_MAIN_COIN_UPDATE";
inline const std::string UPDATE_DIVINATION_MAIN_UPDATE = "UPDATE_DIVINATION_MAIN_UPDATE";
inline const std::string UPDATE_DIVINATION_RED_POINT = "UPDATE_DIVINATION_RED_POINT";
inline const std::string UPDATE_DIVINATION_WILL_CHANGE_SCENE = "UPDATE_DIVINATION_WILL_CHANGE_SCENE";
inline const std::string UPDATE_EDENPARK_MAIN = "UPDATE_EDENPARK_MAIN";
inline const std::string UPDATE_FASHION_LEVEL = "UPDATE_FASHION_LEVEL";
inline const std::string UPDATE_FASHION_MAIN = "UPDATE_FASHION_MAIN";
inline const std::string UPDATE_FHADV = "UPDATE_FHADV";
inline const std::string UPDATE_FIGHT_SKIN = "UPDATE_FIGHT_SKIN";
inline const std::string UPDATE_FINISH = "UPDATE_FINISH";
inline const std::string UPDATE_FLYBOX = "UPDATE_FLYBOX";
inline const std::string UPDATE_FOURLEAFCLOVER = "UPDATE_FOURLEAFCLOVER";
inline const std::string UPDATE_FUHUO = "UPDATE_FUHUO";
inline const std::string UPDATE_FUNC_LOCK_STATE = "UPDATE_FUNC_LOCK_STATE";
inline const std::string UPDATE_GREENGEM = "UPDATE_GREENGEM";
inline const std::string UPDATE_HAS_NEW_FANS = "UPDATE_HAS_NEW_FANS";
inline const std::string UPDATE_HAS_SHARE_REWARD = "UPDATE_HAS_SHARE_REWARD";
inline const std::string UPDATE_HD_GUIDE_STATE = "UPDATE_HD_GUIDE_STATE";
inline const std::string UPDATE_HEAD = "UPDATE_HEAD";
inline const std::string UPDATE_HEAD_BOX = "UPDATE_HEAD_BOX";
inline const std::string UPDATE_HEAD_NEW = "UPDATE_HEAD_NEW";
inline const std::string UPDATE_HIDEFEEDAD = "UPDATE_HIDEFEEDAD";
inline const std::string UPDATE_INFO_CANCELFOCUS = "UPDATE_INFO_CANCELFOCUS";
inline const std::string UPDATE_JUMP_PANEL_EXIT = "UPDATE_JUMP_PANEL_EXIT";
inline const std::string UPDATE_LUCKYXUNBAO_OPEN_STATE = "UPDATE_LUCKYXUNBAO_OPEN_STATE";
inline const std::string UPDATE_MAIL_RED_POINT = "UPDATE_MAIL_RED_POINT";
inline const std::string UPDATE_MANGHE = "UPDATE_MANGHE";
inline const std::string UPDATE_MOONACTIVITY_RED_POINT = "UPDATE_MOONACTIVITY_RED_POINT";
inline const std::string UPDATE_MORE_GAME_DOOR = "UPDATE_MORE_GAME_DOOR";
inline const std::string UPDATE_NICHANGLIST = "UPDATE_NICHANGLIST";
inline const std::string UPDATE_NICKNAME = "UPDATE_NICKNAME";
inline const std::string UPDATE_PENDANT = "UPDATE_PENDANT";
// The trailing underscore belongs to the key. Text appended to it makes a different key, and
// appending "ACTIVE_CLOSE" yields exactly the next constant, so such a suffix would collide with
// it.
inline const std::string UPDATE_PIG_ = "UPDATE_PIG_";
inline const std::string UPDATE_PIG_ACTIVE_CLOSE = "UPDATE_PIG_ACTIVE_CLOSE";
inline const std::string UPDATE_PLAYGAME_ATTENTION = "UPDATE_PLAYGAME_ATTENTION";
inline const std::string UPDATE_PROVINCE_CITY = "UPDATE_PROVINCE_CITY";
inline const std::string UPDATE_RANK_AREA = "UPDATE_RANK_AREA";
inline const std::string UPDATE_READNAMEVIEW = "UPDATE_READNAMEVIEW";
inline const std::string UPDATE_RECEIVE_BOX_REWARD_ALL = "UPDATE_RECEIVE_BOX_REWARD_ALL";
inline const std::string UPDATE_RED_FIUNTION_TYPE = "UPDATE_RED_FIUNTION_TYPE";
inline const std::string UPDATE_REMOVE_DIALOGWIFI = "UPDATE_REMOVE_DIALOGWIFI";
inline const std::string UPDATE_REMOVE_USERINFO = "UPDATE_REMOVE_USERINFO";
inline const std::string UPDATE_REQ_FASHION = "UPDATE_REQ_FASHION";
inline const std::string UPDATE_REVIVE = "UPDATE_REVIVE";
inline const std::string UPDATE_REVIVE_CARD = "UPDATE_REVIVE_CARD";
inline const std::string UPDATE_ResetconnectGame = "UPDATE_ResetconnectGame";
inline const std::string UPDATE_SANKE_CARNIVAL_ENTER = "UPDATE_SANKE_CARNIVAL_ENTER";
inline const std::string UPDATE_SANKE_CARNIVAL_REDPOINT = "UPDATE_SANKE_CARNIVAL_REDPOINT";
inline const std::string UPDATE_SEND_GIFT = "UPDATE_SEND_GIFT";
inline const std::string UPDATE_SEX = "UPDATE_SEX";
inline const std::string UPDATE_SIGN = "UPDATE_SIGN";
inline const std::string UPDATE_SJ_APPLYLIST = "UPDATE_SJ_APPLYLIST";
inline const std::string UPDATE_SJ_TIMES = "UPDATE_SJ_TIMES";
inline const std::string UPDATE_SKIN = "UPDATE_SKIN";
inline const std::string UPDATE_SKINSHOP = "UPDATE_SKINSHOP";
inline const std::string UPDATE_SOULSNAKE_AWARD_TIMES = "UPDATE_SOULSNAKE_AWARD_TIMES";
inline const std::string UPDATE_SOULSNAKE_FOOD_COUNT = "UPDATE_SOULSNAKE_FOOD_COUNT";
inline const std::string UPDATE_SPECIAL_GIFT_BAG_ENTRANCE = "UPDATE_SPECIAL_GIFT_BAG_ENTRANCE";
inline const std::string UPDATE_TEAM_FRIEND_LIST = "UPDATE_TEAM_FRIEND_LIST";
inline const std::string UPDATE_TEAM_INFO = "UPDATE_TEAM_INFO";
inline const std::string UPDATE_TEAM_KICKOUT = "UPDATE_TEAM_KICKOUT";
inline const std::string UPDATE_THEMELIST = "UPDATE_THEMELIST";
inline const std::string UPDATE_TICKET = "UPDATE_TICKET";
inline const std::string UPDATE_TITLE = "UPDATE_TITLE";
inline const std::string UPDATE_TITLE_EFF = "UPDATE_TITLE_EFF";
inline const std::string UPDATE_TOTALLENBOX = "UPDATE_TOTALLENBOX";
inline const std::string UPDATE_TOTALPAY_MAIN = "UPDATE_TOTALPAY_MAIN";
inline const std::string UPDATE_TRACK_STATUS = "UPDATE_TRACK_STATUS";
inline const std::string UPDATE_TXZENTER_REDPOINT = "UPDATE_TXZENTER_REDPOINT";
inline const std::string UPDATE_TXZVIEW_REDPOINT = "UPDATE_TXZVIEW_REDPOINT";
inline const std::string UPDATE_TXZ_COIN = "UPDATE_TXZ_COIN";
inline const std::string UPDATE_TXZ_KING = "UPDATE_TXZ_KING";
inline const std::string UPDATE_TXZ_LEVEL = "UPDATE_TXZ_LEVEL";
inline const std::string UPDATE_TXZ_TASKLIST = "UPDATE_TXZ_TASKLIST";
inline const std::string UPDATE_TXZ_TIMEEND = "UPDATE_TXZ_TIMEEND";
inline const std::string UPDATE_TXZ_UNLOCK = "UPDATE_TXZ_UNLOCK";
inline const std::string UPDATE_USERINFO = "UPDATE_USERINFO";
inline const std::string UPDATE_USERINFO_CHARN = "UPDATE_USERINFO_CHARN";
// Not the same event as UPDATE_USERINFO two lines up: the extra underscore makes it a key of its
// own, and a listener on one does not hear the other. Check which of the two the sender uses
// before adding a listener.
inline const std::string UPDATE_USER_INFO = "UPDATE_USER_INFO";
inline const std::string UPDATE_VIP_ENTER = "UPDATE_VIP_ENTER";
inline const std::string UPDATE_VIP_GET_AWARD = "UPDATE_VIP_GET_AWARD";
inline const std::string UPDATE_VIP_PRIVILEGE = "UPDATE_VIP_PRIVILEGE";
inline const std::string UPDATE_VIP_TIME_OVER = "UPDATE_VIP_TIME_OVER";
inline const std::string UPDATE_WIFI = "UPDATE_WIFI";
inline const std::string UPDATE_XUNBAO_OPEN_STATE = "UPDATE_XUNBAO_OPEN_STATE";
inline const std::string UPDATE_XUNBAO_TIMES_STATE = "UPDATE_XUNBAO_TIMES_STATE";

// On the youyi channel: reward links, and the ad placements whose order id they must carry.
inline const std::map<std::string, std::vector<std::string>> YouYi_AD = {{"endlessSettleCurReward", {"vidjsfb"}},
                                                                         {"fight_resurrection", {"vidfh"}},
                                                                         {"snake_feed_endless_reward", {"vidhsjsbj"}},
                                                                         {"sign_reward", {"vidqdfb", "vidqdzlyc"}}};

// --- Ad placements: the spot's code, sent as `gameType`
inline const std::string AD_DLYQMDH = "dlyqmdh";
// The constants' names are partly in capitals, but the codes themselves are all lower case. Pass
// the constant's value on, never text made from its name.
inline const std::string AD_KSPDHFHK = "kspdhfhk";
inline const std::string AD_QCTPCF = "qctpcf";
inline const std::string AD_VIDDLDEND = "viddldend";
inline const std::string AD_VIDDLDFB = "viddldfb";
inline const std::string AD_VIDDLDFH = "viddldfh";
// YouYi_AD above repeats this code as a literal under "fight_resurrection". The compiler does not
// tie the two together, so a change here has to be made there as well. That map is const: look
// links up with find, since operator[] does not compile on it, and expect links that have no row.
inline const std::string AD_VIDFH = "vidfh";
inline const std::string AD_VIDGDPF = "vidgdpf";
inline const std::string AD_VIDHDZXHHLQ = "vidhdzxhhlq";
// Also stands as a literal in YouYi_AD, under "snake_feed_endless_reward"; keep both equal.
inline const std::string AD_VIDHSJSBJ = "vidhsjsbj";
// Also stands as a literal in YouYi_AD, under "endlessSettleCurReward". The two codes listed there
// for "sign_reward" have no constant in this list, so searching for AD_ names does not find them.
inline const std::string AD_VIDJSFB = "vidjsfb";
inline const std::string AD_VIDJSQP = "vidjsqp";
inline const std::string AD_VIDJSXXL = "vidjsxxl";
inline const std::string AD_VIDLDPF = "vidldpf";
inline const std::string AD_VIDLJJL = "vidljjl";
inline const std::string AD_VIDLJSCJL = "vidljscjl";
inline const std::string AD_VIDMHMFCPF = "vidmhmfcpf";
inline const std::string AD_VIDMHMFHQ = "vidmhmfhq";
inline const std::string AD_VIDQRKH = "vidqrkh";
inline const std::string AD_VIDQRKHBX = "vidqrkhbx";
inline const std::string AD_VIDSCEND = "vidscend";
inline const std::string AD_VIDSCFH = "vidscfh";
inline const std::string AD_VIDSCJS = "vidscjs";
inline const std::string AD_VIDSCJSXXL = "vidscjsxxl";
inline const std::string AD_VIDSCPF = "vidscpf";
inline const std::string AD_VIDSYPFSY = "vidsypfsy";
inline const std::string AD_VIDTZSXFL = "vidtzsxfl";
inline const std::string AD_VIDXBLJJL = "vidxbljjl";
inline const std::string AD_VIDXBZP = "vidxbzp";
inline const std::string AD_VIDYLY = "vidyly";
inline const std::string AD_VIDZBHD = "vidzbhd";
inline const std::string AD_VIDZBHDL = "vidzbhdl";
inline const std::string AD_VIDZQJL = "vidzqjl";
// Starts with "vod", where many of its neighbours start with "vid", so picking out video
// placements by that prefix would miss it.
inline const std::string AD_VODZPCJ = "vodzpcj";
inline const std::string AD_ZBYQMDH = "zbyqmdh";
inline const std::string AD_bpbigend = "bpbigend";
inline const std::string AD_bpend = "bpend";
inline const std::string AD_gdbidend = "gdbidend";
inline const std::string AD_gdend = "gdend";
inline const std::string AD_vidbpfb = "vidbpfb";
inline const std::string AD_vidbpfh = "vidbpfh";
inline const std::string AD_vidgdfb = "vidgdfb";
inline const std::string AD_vidgdfh = "vidgdfh";
}  // namespace TM
