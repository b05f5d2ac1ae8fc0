#pragma once
// Stores the server's settings for asking players to rate the game in the store: occasions, limits and rewards.

#include <cstdint>
#include <set>
#include <string>

#include "engine/io/Json.h"

struct EvaluateData {
    EvaluateData() = default;  // defaults before the login
    explicit EvaluateData(const Json& data);
    int show = 1;
    int prop_num = 5, trigger_num = 0;  // how often the player may still be asked, today and in all
    // Each occasion has a switch, and some have a condition.
    int recharge_switch = 1;
    std::set<int> recharge_param{1, 2, 3, 4, 5, 6, 7};
    int ni_switch = 1;
    int skin_switch = 1, skin_param = 2;
    int endless_switch = 1, endless_param = 0;
    int code_switch = 1, code_param = 0;
    int64_t comment_reward = 100, five_star_gift = 200;  // item ids
    std::string praise_link, feedback_link;
    int praise_type = 0;
};

namespace PD {
struct evaluateType {
    enum : int {
        recharge1 = 1,   // diamonds
        recharge2,       // the first recharge
        recharge3,       // the newcomer's pack
        recharge4,       // the king season pass
        recharge5,       // the month card
        recharge6,       // the week card
        nichang = 1001,  // a themed skin was activated or awakened
        skin,            // a skin was activated for good
        endless,
        code,  // a streamer's code
    };
};

inline EvaluateData evaluateData;
inline bool evaluate_from_code = false;  // the prompt follows a streamer's code
void setEvaluateData(const Json& data);
}  // namespace PD
