#pragma once
// Stores the data of the lucky draw: its poster and its pools of prizes.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct LuckLotteryConfig {
    int status = 0;       // 1: running
    int popupStatus = 0;  // 1: there is a poster
    struct {              // the poster; kept after its end, because it may not have been shown yet
        std::string text, title;
        int64_t id = 0;  // the pool on the poster
        std::vector<int64_t> props, centerProps;
    } popupData;
};

struct LuckLotteryPool {
    int64_t id = 0;
    int surplus = 0;  // draws until the grand prize is certain; -1 if it never is
    int tag = 1;      // number of its set of pictures
    std::vector<int64_t> centerProps;
    double cost = 0, costTen = 0;  // diamonds for one and for ten draws
    bool getAll = false;           // the player owns every grand prize
    Json slots, reward, rewardReplace;
};

struct LuckLotteryData {
    Json round;           // id of the current round; draws must name it
    int64_t endTime = 0;  // in seconds of the server's clock
    std::string name;
    std::vector<LuckLotteryPool> list;
};

namespace PD {
inline LuckLotteryConfig luckLotteryConfig;
inline LuckLotteryData luckLotteryData;
void setLuckLotteryConfig(const Json& config);
void setLuckLotteryData(const Json& data);  // absent data: there is no lucky draw
}  // namespace PD
