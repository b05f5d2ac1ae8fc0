#pragma once
// Texts that players read during a match.

#include <algorithm>
#include <string>

namespace arena::texts {
inline const std::string kMe = "我";
inline const std::string kLeaveRing = "离开红圈", kStormComes = "火球风暴要来了！", kFeastComes = "糖果雨要来了！",
                         kHelmet = "拿到头盔，能多挡一次！";
inline const std::string kCircle = "头碰到自己的身体，圈住的地就归你！", kLandGained = "圈地+", kLandOwned = "已经占下",
                         kLandTaken = "抢地盘+", kAdvancedTo = "前进到", kWrongWay = "方向反了，跟着箭头爬！";
inline const std::string kDragon = "金龙", kDragonComes = "金龙出现了！围住它！", kOurDragon = "我们拿下了金龙！",
                         kTheirDragon = "金龙被对手拿下了";
inline const std::string kWeLead = "我们领先了！", kOvertaken = "被反超了，加油！", kSpurt = "最后冲刺！",
                         kWeNeed = "我们还差", kTheyNeed = "对手只差";
inline const std::string kHolePulls = "黑洞会吸人，加速就能逃开！", kBestSweets = "洞口边的糖最值钱！",
                         kWeightWins = "越重越厉害，最重的赢！", kLighter = "掉进去会变轻，接着吃回来！",
                         kBoostCosts = "加速会变轻，省着用！", kEatRemains = "大颗的糖最重，快吃！";
inline const std::string kTon = "体重突破1吨！", kLastFeast = "最后20秒，洞口全是糖！";

// Returns true for warnings that come too late if they wait until the player has read another message.
inline bool isWarning(const std::string& text) {
    return text == kLeaveRing || text == kStormComes || text == kHolePulls || text == kWrongWay;
}

// Returns true for news that may come every second, so that it would replace all other news that waits.
inline bool isFrequent(const std::string& text) { return text.starts_with(kLandGained); }

// Returns how long a child needs to read the text.
inline double secondsToRead(const std::string& text) {
    constexpr double kSecondsPerLetter = 0.25, kMinSeconds = 1.6;
    const auto letters = std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; });  // in UTF-8
    return std::max(kMinSeconds, double(letters) * kSecondsPerLetter);
}
}  // namespace arena::texts
