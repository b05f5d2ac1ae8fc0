/*
 * Holds the event's rules and labels as inline constants. Labels with %s are filled by
 * AM::formatText, so the number and order of their placeholders must match the arguments in the
 * pop-ups.
 */
#pragma once
// Texts of the new-year event.

#include "src/base/texts/Languages.h"
#include "src/parts/popups/RulesPanel.h"

namespace LG::newYear {
inline const std::vector<RulesPart> helpTip{{"1. 用绿宝石放烟花，每支烟花都会带来一份奖励。"},
                                            {"2. 一次放10支更划算。"},
                                            {"3. 烟花里的四叶草可以在新春集市兑换好礼，兑换次数每天0点更新。"},
                                            {"4. 每天可以免费领取绿宝石，也可以用钻石兑换。"},
                                            {"5. 活动结束后，剩余的绿宝石和四叶草会换成金币。"}};
inline constexpr Words dailyName = "每日福利", buys = "￥%s购买", limit = "今日限购: %s/%s";
inline constexpr Words noneLeft = "今日次数已用完", discount = "%s折";
}  // namespace LG::newYear
