/*
 * Holds the wordings of the skin house as inline constants, so that several sources can include
 * them; those with %d are patterns whose numbers the caller fills in.
 */
#pragma once
// LG: the texts of the skin house.

#include "src/app/Tools/Languages.h"

namespace LG {
inline constexpr Words conHcSuccess = "合成成功", yijihuo = " 已激活";
inline constexpr Words conJsSuccess = "解锁成功", xiugaiTXK = "修改展示信息";
namespace userinfoTime {
inline constexpr Words tian = "天", xiaoshi = "小时", fenzhong = "分钟";
}
inline constexpr Words jinhuapifu = "还没有可以进化的皮肤";
namespace skinHouse {
// collected takes two numbers, the held ones first: 3 and 8 give 已收集 3/8.
inline constexpr Words collected = "已收集 %d/%d", tryIt = "点这里，穿上你的新皮肤！";
inline constexpr Words outTimeDay = "剩余%d天", outTimeHour = "剩余%d小时", outTimeMinute = "剩余%d分钟";
inline constexpr Words buffOn = "buff加成中", buffOff = "未获得buff的加成", buffWaits = "等待下赛季开启";
}  // namespace skinHouse
}  // namespace LG
