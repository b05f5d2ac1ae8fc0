#pragma once
// PM: the runtime parameters. Login fields start afresh at each login (`init`); run fields keep their values until the
// program ends. Nothing here is stored on the device.

#include <map>
#include <string>

#include "engine/io/Json.h"

enum FightMode : int {
    fightMode_no = 0,
    fightMode_team = 1,     // ranked team match
    fightMode_endless = 2,  // endless, online
    fightMode_dj = 3,       // endless, single player; also the new player's guided first match
    fightMode_survival = 4,
    fightMode_play = 5,  // replay
    fightMode_melee = 6,
    fightMode_melee_play = 7,
    fightMode_baping = 8,  // screen domination; its pipeline variant when `baping_mode` is 2
    fightMode_baping_play = 9,
    fightMode_tower = 10,
    fightMode_devour = 11,  // black hole
};

struct SalesChannel {
    std::string key, package;
    int adId = 0;
    bool noRealName = false;  // its shell verifies the player's identity itself
};

struct LoginParameters {
    FightMode fightMode = fightMode_no;
    int keyboardIndex = 0;  // back-key releases since the last press
    int reviewStatus = 0;
    int gameLeftOrRight = 1;  // steering wheel: 1 left hand, 0 right hand
    bool isPlayMusic = false, isPlayEffect = false, isPlayVibrate = true;
    bool isGameLength = true;      // the endless score as a length
    bool userReleaseLink = false;  // release servers and links
    bool inAdState = false;        // an ad is being watched inside a match
    bool autoConnect = true;       // a lost socket comes back by itself
    bool intoGroup = false;        // the match was entered through a room or matching screen
    bool forceNoShowNet = false;   // no loading overlay, and silent reconnects
    bool forceNoShowResetNet = false;
    bool clearFightMode = true;  // leaving the fight state resets `fightMode`
    bool matchGivenUp = false;   // its loading was left for the hall, which sends the player into none by itself
    bool advOpen = false, specialAdvSkip = false, lupingOpen = false, basePackage = false;
    bool redpacketFeedbackStatus = true;
    std::string phoneType = "com.Quendel.morvane";  // the package id of the running build
    bool isOpenShopPanel = false, isOpenEdenPartPanel = false, isFinishPanelToHall = false, isFirstToHall = true;
    bool newAI = false;
    Json new_AI = "0";         // "0" none, "2" all, anything else splits the accounts
    double divide_ratio = 50;  // ... so many in a hundred
    int defaultPicFrameId = 41000;
    std::string defaultHeadId = "/portrait/1.png";  // on the resource host
    bool openChat = true;
};

struct ServerPort {
    std::string ip;
    int port = 0;
    bool known() const { return !ip.empty() && port > 0; }
};

struct RunParameters {
    bool inviteShowYunkong = false, inviteStatusPhp = false;
    bool isOpenItemShopPanel = false;
    ServerPort serverPort, serverPortChat, serverPortFight;
    bool isColor = true;  // the channel shows colourful diamonds
    double colorfulDiamonds = 0;
    Json nativeTexts = {{"killResorve", "击杀吸收"}};  // what the arena writes
    struct {
        bool audit_trackingAuthorizedStatus = false, trackingAuthorizedStatus = false, trackingStatus = false;
        bool trackingAuthorizedReward = false;
        Json trackingRequestData;
    } tracking;
    // Match tuning from the servers, by field name ("fight_aiData_dj_old" ...); "" until its request has answered.
    std::map<std::string, std::string> fight;
    std::string findKey, configId;
    bool openRecord = false;
    int baping_mode = 1;  // 1 screen domination, 2 pipeline
    Json devourConf = {{"Suffixs", "克,千克,吨,千吨"}};
    std::map<int, bool> fight_DevConf = {{23, false}};  // fetched for the current match?
    int resetConnectNum = 0;                            // counted losses of the game socket
    std::string devMapId, mapConfUrl;
    bool commonFuncOpen = false;  // the phone's notices are heard
};

struct Parameters : LoginParameters, RunParameters {
    void init() { static_cast<LoginParameters&>(*this) = {}; }

    static const std::vector<SalesChannel>& channels();
    static const SalesChannel* channel(const std::string& package);  // null for one that is not ours
    static const std::string& package(const std::string& key);       // "youyi"
    bool isChannel(const std::string& key) const { return phoneType == package(key); }
    int adId(const std::string& appcqid) const;  // of the running build
};

inline Parameters PM;
