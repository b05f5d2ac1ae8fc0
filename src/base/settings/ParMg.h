#pragma once
// PM: the runtime parameters. Each login resets the LoginParameters (`init`). The RunParameters keep their values until
// the game ends. Nothing here is stored on the device.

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
    fightMode_baping = 8,  // screen domination or the pipe, by `baping_mode`
    fightMode_baping_play = 9,
    fightMode_tower = 10,
    fightMode_devour = 11,  // black hole
};

struct BapingMode {  // the variants of `fightMode_baping`
    enum : int { domination = 1, pipe };
};

struct SalesChannel {
    std::string key, package;
    int adId = 0;
    bool noRealName = false;  // the channel checks the player's identity itself, so the game doesn't ask
};

struct LoginParameters {
    FightMode fightMode = fightMode_no;
    int keyboardIndex = 0;  // how often the back key was released since it was last pressed
    int reviewStatus = 0;
    int gameLeftOrRight = 1;  // 1: steers with the left hand, 0: with the right hand
    bool isPlayMusic = false, isPlayEffect = false, isPlayVibrate = true;
    bool isGameLength = true;          // the endless mode shows the score as a length
    bool userReleaseLink = false;      // uses the release servers and their links
    bool inAdState = false;            // the match server knows that the player is watching an ad
    bool autoConnect = true;           // opens lost connections again
    bool intoGroup = false;            // the player has entered the match through a room or a matching screen
    bool forceNoShowNet = false;       // shows no loading overlays, and reconnects without asking the player
    bool forceNoShowResetNet = false;  // after a lost connection, reconnects without asking the player
    bool clearFightMode = true;        // leaving the match resets `fightMode`
    // The player has left a match that was loading, so the hall starts none by itself.
    bool matchGivenUp = false;
    // lupingOpen: matches can be recorded as videos. basePackage: the build isn't for a partner's app store.
    bool advOpen = false, specialAdvSkip = false, lupingOpen = false, basePackage = false;
    bool redpacketFeedbackStatus = true;
    std::string phoneType = "com.Quendel.morvane";  // the build's package id
    bool isOpenShopPanel = false, isOpenEdenPartPanel = false, isFinishPanelToHall = false, isFirstToHall = true;
    bool newAI = false;        // whether this player's matches use the new computer players
    Json new_AI = "0";         // who meets the new computer players: "0" nobody, "2" everybody, otherwise some accounts
    double divide_ratio = 50;  // percentage of these accounts
    int defaultPicFrameId = 41000;
    std::string defaultHeadId = "/portrait/1.png";  // path on SET::host
    bool openChat = true;
};

struct ServerPort {
    std::string ip;
    int port = 0;
    bool isKnown() const { return !ip.empty() && port > 0; }
};

struct RunParameters {
    bool inviteShowYunkong = false, inviteStatusPhp = false;
    bool isOpenItemShopPanel = false;
    ServerPort serverPort, serverPortChat, serverPortFight;
    bool isColor = true;  // the sales channel has colourful diamonds
    double colorfulDiamonds = 0;
    Json nativeTexts = {{"killResorve", "击杀吸收"}};  // texts that the arena shows
    struct {
        bool audit_trackingAuthorizedStatus = false, trackingAuthorizedStatus = false, trackingStatus = false;
        bool trackingAuthorizedReward = false;
        Json trackingRequestData;
    } tracking;
    // The server's match settings, by field name ("fight_aiData_dj_old"). Empty until they have been loaded.
    std::map<std::string, std::string> fight;
    std::string findKey, configId;
    bool openRecord = false;
    int baping_mode = BapingMode::domination;
    Json devourConf = {{"Suffixs", "克,千克,吨,千吨"}};
    // Whether the configuration of each type has arrived for the current match.
    std::map<int, bool> fight_DevConf = {{23, false}};
    int resetConnectNum = 0;  // reconnects of the game socket since the player was last asked
    std::string devMapId, mapConfUrl;
    bool commonFuncOpen = false;  // the phone's notices are being received
};

struct Parameters : LoginParameters, RunParameters {
    void init() { static_cast<LoginParameters&>(*this) = {}; }

    static const std::vector<SalesChannel>& channels();
    static const SalesChannel* channel(const std::string& package);  // null for another company's package
    static const std::string& package(const std::string& key);       // empty for an unknown key
    bool isChannel(const std::string& key) const { return phoneType == package(key); }
    int adId(const std::string& appcqid) const;  // the running build's id at the ad networks
};

inline Parameters PM;
