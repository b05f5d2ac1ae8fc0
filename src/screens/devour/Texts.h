#pragma once
// LG: the texts of the black hole's lobby.

#include "src/base/texts/Languages.h"

namespace LG::devour {
inline constexpr Words mayRestore = "本局提前离开游戏扣除积分：%s！你可以通过看广告的方式恢复%s积分",
                       punished = "你本局提前离开了游戏，将在结算时额外扣除%s积分！",
                       restored = "本局逃离惩罚，额外扣除%s积分已恢复！", loading = "正在进入%s，请稍后......";
}
