#pragma once
// LG: the status texts of the first screens.

#include "src/base/texts/Languages.h"

namespace LG::loginStatus {
inline constexpr Words account = "正在确认账号…";
inline constexpr Words player = "正在读取玩家数据…";
inline constexpr Words config = "正在准备对局配置…";
inline constexpr Words gateway = "正在寻找服务器…";
inline constexpr Words servers = "正在连接服务器…";
inline constexpr Words refused = "登录失败";
inline constexpr Words logout = "正在切换账号…";
inline constexpr Words nobody = "尚未登录账号，点击屏幕登录";
inline constexpr Words noAccid = "accid为空";
}  // namespace LG::loginStatus
