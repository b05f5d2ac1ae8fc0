#pragma once
// The player's data in the classic mode. They are reset each time the player enters the mode.

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "engine/scene/CheckedPtr.h"
#include "src/parts/players/PlayerRow.h"

class Node;

namespace TM {
inline constexpr const char* UPDATE_POWER = "UPDATE_POWER";  // stamina
inline constexpr const char* UPDATE_FOURSKIN = "UPDATE_FOURSKIN";
inline constexpr const char* UPDATE_CHAPTERREWARD = "UPDATE_CHAPTERREWARD";
inline constexpr const char* UPDATE_FOURHAND = "UPDATE_FOURHAND";
// the server got a run's result after its screen had closed
inline constexpr const char* UPDATE_STAGES = "UPDATE_STAGES";
inline constexpr const char* AD_VIDDJFH = "viddjfh";  // ad placement: revival
inline constexpr const char* AD_VIDZJJL = "vidzjjl";  // ad placement: a chapter's reward
}  // namespace TM

namespace FourPlayer {
constexpr double timeRatio = 1000;  // the server sends times in milliseconds
constexpr int64_t defaultSkin = 50001;

struct Rival {  // the best player of a stage, or a row of a board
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
    int64_t costs[2]{};  // stamina for a run, before and after the first pass
    std::string reward;  // such as "44023,1;6,10000"
    int passCondition, length;
    double stepTime;  // seconds between two steps
    int64_t rank, score;
    Status status;
    bool firstPass;
    std::optional<Rival> first;
};

struct ReviveInfo {
    ReviveInfo() = default;
    explicit ReviveInfo(const Json& record);
    int priceOf(int revive) const;  // in diamonds; `revive` is 0 for the first one of a run

    int total = 6;
    std::vector<int> diaPram{20, 40, 60, 80, 100};
    bool adPram = true;
    int vip = 0, vvip = 1;  // extra revivals: for the ad-free time, and for the VIP level
    bool isVip = true;      // whether the player has the ad-free time
};

// How the player can get stamina.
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
    std::optional<Free> nextFree;  // no value if there is none left today
    int64_t buyPower = 0, price = 0;
    int times = 0, buyTimes = 0;  // purchases allowed a day, and made today
};

struct ChapterReward {
    enum Status { unmet, claimable, claimed };
    Status status = unmet;
    bool video = false;  // an ad must be watched first
    std::string reward;
};

// The chapter that was loaded last.
struct Chapter {
    int id = 0;  // 0: none has been loaded
    ChapterReward reward;
    std::vector<Stage> stages;
};

struct Run {
    int score = 0, fuhuoCount = 0, gameTimeIndex = 0;  // gameTimeIndex: seconds played
    bool isJXTZ = false;  // whether the run is for a high score, because the stage is already passed
};

inline int64_t skin = defaultSkin, layer = 1, power = 0;  // layer: the stage played; power: stamina
inline int chapter = 1;
inline std::string gameId;
inline ReviveInfo reviveInfo;
inline Stage stage;
inline PowerInfo powerDes;
inline Chapter chapterInfo;
inline Run run;
inline std::optional<double> layerProgress;  // scroll position of the path of stages, in percent
inline int64_t newestSeen = 0;               // the newest open stage when the path was last shown

void init();
void setSkin(int64_t id);
void setPower(int64_t count);
Json result();  // the fields with which a request to the server reports the run

// Loads a chapter. If another request follows before the reply, `callback` gets the result of the later one.
void requestChapter(int chapter, std::function<void(bool loaded)> callback = {});
}  // namespace FourPlayer

namespace FourUtils {
enum Hand { unchanged, left, right };  // unchanged: the right one, if none was chosen before
void saveHand(Hand hand);
bool isLeftHand();

// Starts a run on the server. Meanwhile, `button` and all beside it are disabled: a player who left would have paid for
// nothing.
void requestStart(CheckedPtr<Node> button, int64_t layer, std::function<void()> onStarted);
}  // namespace FourUtils
