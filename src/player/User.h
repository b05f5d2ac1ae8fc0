#pragma once
// PD: the player's data. Each topic has its own header. This one has the player's main record: name, currencies, worn
// skins, VIP time, room. Most setters also dispatch an event. They ignore an optional argument without a value.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct User {
    std::string accid = "1";
    std::string familyId;
    bool familyLastSeason = false;
    bool seasonSwitch = false;  // a season of the families is running
    int64_t season_startTime = 0, season_endTime = 0;

    double coin = 0, diamond = 0, actCoin = 0;
    std::string coin_str = "0", diamond_str = "0";  // shortened for the headers of screens

    std::string nick = "小熊貓", headUrl;
    int64_t headUrl_time = 0;  // when a temporary avatar expires; 0 or -1: never
    int sex = 1;               // 1: male, 2: female
    int age = 0;
    std::string province, city;
    int picFrameId = 41000;
    int64_t headBoxTime = -1;
    int newHeadId = 0;

    int64_t skinID = 1, fightSkin = 2001, pendantID = 0, guideSkin = 0;
    int skinLevel = 0, killEffectType = 0, dressLv = 1;
    double dressVal = 0;
    std::vector<int> newIconLv{15, 60, 100, 135, 250};
    Json dressInfo = Json::object(), guideReward_hd = Json::object();
    int winSpeedId = 0, winIsTree = 0;  // set by developers on the desktop

    int64_t roomId = 1;
    int ver = 0, mode = 1, matchstate = 0;  // matchstate: one of PD::MatchState; 0: not logged in yet
    bool reConnect = false;
    int rankId = 0, star = 0;
    std::optional<double> surviveReviveDiamond;

    bool newPlayer = false, oldPlayer = false, fromLogin = false;
    bool guideHd_open = false, hasNewFans = false, hasShareReward = false, canAutoShowPop = true, mailTip = false;
    std::optional<int> realName_popup;          // no value until the server's switches have been loaded
    double topScoreInDJ = 0, topScoreInSC = 0;  // the best scores in the endless and the survival mode
    int endlessPlayCount = 0, teamTotalMatchTimes = 0;

    int64_t vipEndTime = 0;  // when the ad-free VIP ends, by the server's clock (GameDay.h); -1: never, 0: no VIP
    bool isVip = false;
    int vipPanelShowState = 0, vipPanelBuyWeekType = 0, vipPanelBuyMonthType = 0;
    double charmVal = 0, guardVal = 0;
    std::vector<double> charmLev;
    struct Gong {
        int id = 0;
        bool show = false;
    } gongData;
    bool unReceiveInvited = false, unReceiveUnFriendInvited = false;
    struct Modify {
        bool isFree = false;
        double costDiamond = 0;
    } modifyNickData, modifySexData;

    // Revivals need no ad in a match's first `noAdTime` seconds, and for `seeAdFreeTime` seconds after an ad.
    double noAdTime = 0;
    double seeAdFreeTime = 0, seeAdFreeTime_big = 0, seeAdFreeTime_baping = 0;
    std::optional<int64_t> lastSeeAdFreeTime, lastSeeAdFreeTime_big, lastSeeAdFreeTime_baping;
};

// How many items of these kinds the player has.
struct Packet {
    double reviveCard = 0, ticket = 0, bugle = 0, stepstone = 0, awaken = 0;
};

namespace PD {
struct MatchState {  // the server sends these numbers at the login
    enum : int { idle = 1, matching, playing };
};

inline User user;
inline Packet packet;
inline Json VIPConfigInfo;       // the VIP level and its privileges
inline std::string publicParam;  // the phone's parameters for requests; secret, so never log them
inline std::string appcqid;
inline bool isVisitor = false;
inline Json showVipEntrance;
inline double heart_delay_time = 0;  // of the last heartbeat, in milliseconds

void init();                 // resets all topics at the start of each login
inline int loginNumber = 0;  // counts the logins, to recognise replies for an earlier one

// During a login, the game doesn't know yet who plays. It may be the same player as before.
inline bool isLoggingIn() {
    static const std::string noAccount = User().accid;
    return user.accid == noAccount;
}
inline std::string previousPlayer;  // account id of the player before the current login
// Returns the player's account id. During a login, returns that of the previous player, to whom the closing screens
// belong.
inline const std::string& lastKnownPlayer() { return isLoggingIn() ? previousPlayer : user.accid; }

using Count = std::optional<double>;
void setCoin(Count count, bool add = false);
void setDiamond(Count count, bool add = false);
void setActCoin(Count count, bool add = false);
void setCharm(Count count, bool add = false);
void setGuard(Count count, bool add = false);
void setCharmLev(std::optional<std::vector<double>> charmLev);
void setBugle(Count count, bool add = false);
void setReviveCard(Count count, bool add = false);
void setTicket(Count count, bool add = false);
void setPacket(const Json& rows);
void setPacket(const Packet& counts);

void setAccid(std::optional<std::string> accid);
void setNick(std::optional<std::string> nick);
void setSex(std::optional<int> sex);
void setAge(std::optional<int> age);
void setProvinceAndCity(std::optional<std::string> province, std::optional<std::string> city);
void setHeadUrl(std::optional<std::string> headUrl, int64_t time = 0);
void setHeadBox(std::optional<int> picFrameId, int64_t time = 0);
void setNewHeadId(std::optional<int> id);
void setModifyNickData(bool free, double costDiamond);
void setModifySexData(bool free, double costDiamond);
void setHasNewFans(bool hasNewFans);
void setHasShareReward(bool hasShareReward, const Json& data);  // only dispatches the event
void setHaveNewMail(bool hasNew);

void setSkinID(std::optional<int64_t> skinID, bool notdispatch = false);
void setFightSkinId(std::optional<int64_t> skinID);
void setSkinLevel(std::optional<int> skinLevel);
void setGuideSkin(int64_t skin);
void setGuideReward_hd(const Json& data);
void setDressInfo(const Json& dressInfo);
void setPendantID(std::optional<int64_t> id);  // 0: none
void setKillEffectType(int kind);              // the kind of kill sounds; 0 means 1

void setRoomID(std::optional<int64_t> roomId);
void setMode(std::optional<int> mode);
void setVer(std::optional<int> ver);
void setMatchState(int state);
void setnewPlayerState(bool isNew);
void setOldPlayerState(bool isOld);
void setCanAutoShowPop(bool canShow);
void setPublicParam(const std::string& param);
void setAppcqid(const std::string& appcqid);
void setTeamTotalMatchTimes(int times);
void updateInviteData(const Json& shield);  // the team invitations that the player refuses; absent: none
void updateGongData(const Json& gong);      // the gong that announces the player; absent: none

// Server time.
void setServerTime(int64_t millis);
int64_t getServerTime();  // milliseconds
int64_t getServerTime_Sec();

// Registers a function that resets a topic of PD at each login.
struct ResetAtLogin {
    explicit ResetAtLogin(void (*reset)());
};
}  // namespace PD
