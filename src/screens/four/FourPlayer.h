#pragma once
// What the classic mode knows of the player: skin, stamina, the chapter on show, the running run. Everything begins
// afresh each time that the mode is entered.

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/players/PlayerRow.h"

class Node;

namespace TM {
inline constexpr const char* UPDATE_POWER = "UPDATE_POWER";  // stamina
inline constexpr const char* UPDATE_FOURSKIN = "UPDATE_FOURSKIN";
inline constexpr const char* UPDATE_CHAPTERREWARD = "UPDATE_CHAPTERREWARD";
inline constexpr const char* UPDATE_FOURHAND = "UPDATE_FOURHAND";
inline constexpr const char* UPDATE_STAGES = "UPDATE_STAGES";  // how a run ended was heard after its screen had gone
inline constexpr const char* AD_VIDDJFH = "viddjfh";           // adverts: a revival
inline constexpr const char* AD_VIDZJJL = "vidzjjl";           // a chapter's reward
}  // namespace TM

namespace FourPlayer {
constexpr double timeRatio = 1000;  // the server's times are milliseconds
constexpr int64_t defaultSkin = 50001;

struct Rival {  // who leads a stage, or stands on a board
    explicit Rival(const Json& record)
        : card(record), score(record["score"].integer()), stage(record["stage"].integer()) {}
    AM::PlayerCard card;
    int64_t score, stage;
};

struct Stage {
    explicit Stage(const Json& record = {});
    enum Status { locked, open, passed };
    int64_t startCost() const { return costs[firstPass ? 1 : 0]; }

    int64_t id;
    int64_t costs[2]{};  // stamina, before the first pass and after it
    std::string reward;  // "44023,1;6,10000"
    int passCondition, length;
    double stepTime;  // seconds
    int64_t rank, score;
    Status status;
    bool firstPass;
    std::optional<Rival> first;
};

struct ReviveInfo {
    ReviveInfo() = default;
    explicit ReviveInfo(const Json& record);
    int priceOf(int revive) const;  // the first is 0

    int total = 6;
    std::vector<int> diaPram{20, 40, 60, 80, 100};
    bool adPram = true;
    int vip = 0, vvip = 1;  // extra ones by the ad-free time and by the VIP level
    bool isVip = true;
};

// Where stamina comes from. One record for all who show it.
struct PowerInfo {
    PowerInfo() = default;
    explicit PowerInfo(const Json& record);
    struct Free {
        Free() = default;
        explicit Free(const Json& record);
        int hour = 0;
        int64_t power = 0;
        bool claimable = false;
    };
    std::optional<Free> nextFree;  // none left today without one
    int64_t buyPower = 0, price = 0;
    int times = 0, buyTimes = 0;  // purchases a day, and today's
};

struct ChapterReward {
    enum Status { unmet, claimable, claimed };
    Status status = unmet;
    bool video = false;
    std::string reward;
};

// As the server last told it.
struct Chapter {
    int id = 0;  // 0: nothing is known yet
    ChapterReward reward;
    std::vector<Stage> stages;
};

struct Run {
    int score = 0, fuhuoCount = 0, gameTimeIndex = 0;  // gameTimeIndex: seconds of play
    bool isJXTZ = false;                               // played for the highest score, after a first pass
};

inline int64_t skin = defaultSkin, layer = 1, power = 0;
inline int chapter = 1;
inline std::string gameId;
inline ReviveInfo reviveInfo;
inline Stage stage;
inline PowerInfo powerDes;
inline Chapter chapterInfo;
inline Run run;
inline std::optional<double> layerProgress;  // where the path of stages was left, in percent
inline int64_t newestSeen = 0;               // the newest open stage when the path was last on show

void init();
void setSkin(int64_t id);
void setPower(int64_t count);
Json result();  // of the run, as every end reports it

// Asks for a chapter. `then` hears whether it came; when another one was asked for meanwhile, whether that one did.
void requestChapter(int chapter, std::function<void(bool came)> then = {});
}  // namespace FourPlayer

namespace FourUtils {
enum Hand { unchanged, left, right };
void saveHand(Hand hand);
bool isLeftHand();

// Starts a run at the server. `button` and all beside it are dead meanwhile: who left now would have paid for nothing.
void requestStart(Node* button, int64_t layer, std::function<void()> started);
}  // namespace FourUtils
