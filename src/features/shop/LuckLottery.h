#pragma once
// PD: the lucky draw: its poster, and the pools to draw from.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct LuckLotteryConfig {
    int status = 0;       // 1: open
    int popupStatus = 0;  // 1: with a poster
    struct {              // the last one that there was: it may still wait to be shown
        std::string text, title;
        int64_t id = 0;  // the pool that it shows
        std::vector<int64_t> props, centerProps;
    } popupData;
};

struct LuckLotteryPool {
    int64_t id = 0;
    int surplus = 0;  // draws until the grand prize is sure; -1: it never is
    int tag = 1;      // which pictures it uses
    std::vector<int64_t> centerProps;
    double cost = 0, costTen = 0;  // diamonds for one and for ten draws
    bool getAll = false;           // every grand prize is owned
    Json slots, reward, rewardReplace;
};

struct LuckLotteryData {
    Json round;           // named by each draw
    int64_t endTime = 0;  // a moment of the server's clock
    std::string name;
    std::vector<LuckLotteryPool> list;
};

namespace PD {
inline LuckLotteryConfig luckLotteryConfig;
inline LuckLotteryData luckLotteryData;
void setLuckLotteryConfig(const Json& config);
void setLuckLotteryData(const Json& data);  // absent: none
}  // namespace PD
