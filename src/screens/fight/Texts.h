#pragma once
// LG: the texts of matches, revives and guides.

#include "src/base/texts/Languages.h"

namespace LG::fuhuoData {
inline constexpr Words resorveRange = "吸收范围";
inline constexpr Words killResorve = "击杀吸收";
inline constexpr Words acceleration = "加速";
inline constexpr Words alreadyAttrAdd = "已获得加成";
inline constexpr Words freeRevival = "免费复活", vipRevival = "特权复活";  // on the same button
inline constexpr Words freeFuhuoMaxTimes = "本局免费复活次数已用完";
inline constexpr Words useFreeFuhuo = "请使用免费复活";
inline constexpr Words alreadyOverMax = "太厉害了，超过最高纪录啦！";
inline constexpr Words tip = "头撞到别的蛇就会倒下，下次记得躲开哦";
inline constexpr Words willOverMax[] = {"再长 ", " 就能超过最高纪录"};
inline constexpr Words willAdd[] = {"复活后", "秒内不怕火球"}, willKeep = "，长度保留%d%";
inline constexpr Words weight = "本次体重:", keeps = "保留当前质量的%s";  // in the black hole mode
}  // namespace LG::fuhuoData

namespace LG::baping {                                       // screen domination and the pipe, by `baping_mode`
inline constexpr Words mode[] = {"", "baping", "pipeline"};  // names in requests
inline constexpr Words revive_1[] = {"", "复活后，接着圈地", "复活后，接着往中心钻"};
inline constexpr Words revive_2 = "只差 %d% 就赢了！";
inline constexpr Words time = "用时 ";
}  // namespace LG::baping

namespace LG::fightData {
inline constexpr Words tip = "你撞到了边界";  // the cause of a death without a killer
inline constexpr Words leaveQuestion = "离开这局吗？成绩照常结算。",
                       fleeQuestion = "现在离开，会被扣除赛季积分。真的要离开吗？";  // in the black hole mode
inline constexpr Words leaveButton = "离开", stayButton = "继续";
}  // namespace LG::fightData

namespace LG::dld {  // for the arena in the melee mode
inline constexpr Words t1 = "击杀", t2 = "目标", t3 = "最佳";
}

namespace LG {  // the new player's guide: shown after each step
inline constexpr Words newGuideTip1 = "转得真灵活！";
inline constexpr Words newGuideTip2 = "好快！加速会消耗一点长度，关键时刻再用";
inline constexpr Words newGuideTip3 = "吃得越多，身体越长，越不好惹！";
inline constexpr Words newGuideTip4 = "被击败的蛇会变成一地美食，快去吃掉！";
// On the last screen of the guide. The player's name follows the first text.
inline constexpr Words wujinGuideTips[] = {"恭喜你，", "新手教学到这里结束，更大的舞台等着你！", "送你一款", "新皮肤",
                                           "，穿上它去大显身手吧！"};
}  // namespace LG
