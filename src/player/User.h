#pragma once
// PD: the player's data, one header a topic. Here the player record: who the player is, currencies, worn skins, VIP
// time, room state. Setters store and then tell the event bus; an optional argument that is absent changes nothing.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct User {
    std::string accid = "1";
    std::string familyId;
    bool familyLastSeason = false;
    bool seasonSwitch = false;  // a season is running
    int64_t season_startTime = 0, season_endTime = 0;

    double coin = 0, diamond = 0, actCoin = 0;
    std::string coin_str = "0", diamond_str = "0";  // as headers show them

    std::string nick = "小熊貓", headUrl;
    int64_t headUrl_time = 0;  // end of a time-limited avatar; 0 or -1: it does not expire
    int sex = 1;               // 1 male, 2 female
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
    int winSpeedId = 0, winIsTree = 0;  // the desktop's developer overrides

    int64_t roomId = 1;
    int ver = 0, mode = 1, matchstate = 0;  // matchstate: 1 idle, 2 matching, 3 in a match
    bool reConnect = false;
    int rankId = 0, star = 0;
    std::optional<double> surviveReviveDiamond;

    bool newPlayer = false, oldPlayer = false, fromLogin = false;
    bool guideHd_open = false, hasNewFans = false, hasShareReward = false, canAutoShowPop = true, mailTip = false;
    std::optional<int> realName_popup;  // absent until the server's switches have come
    double topScoreInDJ = 0, topScoreInSC = 0;
    int endlessPlayCount = 0, teamTotalMatchTimes = 0;

    int64_t vipEndTime = 0;  // the ad-free VIP, by the server's clock (GameDay.h); -1: permanent, 0: none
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

    // Revives without an ad: seconds into the match, and seconds after a watched one.
    double noAdTime = 0;
    double seeAdFreeTime = 0, seeAdFreeTime_big = 0, seeAdFreeTime_baping = 0;
    std::optional<int64_t> lastSeeAdFreeTime, lastSeeAdFreeTime_big, lastSeeAdFreeTime_baping;
};

struct Packet {  // stackable props by count
    double reviveCard = 0, ticket = 0, bugle = 0, stepstone = 0, awaken = 0;
};

namespace PD {
inline User user;
inline Packet packet;
inline Json VIPConfigInfo;       // the VIP level and its privileges, from the server
inline std::string publicParam;  // the release check's reply, as it came. A secret: never logged
inline std::string appcqid;
inline bool isVisitor = false;
inline Json showVipEntrance;
inline double heart_delay_time = 0;  // of the last heartbeat, in milliseconds

void init();                 // every topic afresh, at each login
inline int loginNumber = 0;  // counts them: what was asked for in another login is not this one's

// Who plays isn't known yet. It may be the one before.
inline bool isLoggingIn() {
    static const std::string nobody = User().accid;
    return user.accid == nobody;
}
inline std::string previousPlayer;  // until the login that is going on
// Whose the screens are. They close while the next login has begun already.
inline const std::string& player() { return isLoggingIn() ? previousPlayer : user.accid; }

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
void setHasShareReward(bool hasShareReward, const Json& data);
void setHaveNewMail(bool hasNew);

void setSkinID(std::optional<int64_t> skinID, bool notdispatch = false);
void setFightSkinId(std::optional<int64_t> skinID);
void setSkinLevel(std::optional<int> skinLevel);
void setGuideSkin(int64_t skin);
void setGuideReward_hd(const Json& data);
void setDressInfo(const Json& dressInfo);
void setPendantID(std::optional<int64_t> id);  // 0: takes it off
void setKillEffectType(int kind);              // of the kill sounds; 0 means the first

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
void updateInviteData(const Json& shield);  // which team invitations are refused; absent: none
void updateGongData(const Json& gong);      // the gong that announces the player; absent: none

// Server time.
void setServerTime(int64_t millis);
int64_t getServerTime();  // milliseconds
int64_t getServerTime_Sec();

// Each topic of PD names what it sets back at a login.
struct ResetAtLogin {
    explicit ResetAtLogin(void (*reset)());
};
}  // namespace PD
