/*
 * Defines the wording of the chat as inline constants, so that the sources that include it share
 * one copy and name a text instead of repeating it. An array holds either one text per state or
 * the pieces of a sentence. The values that belong between such pieces come from the caller, so
 * the order of the pieces is fixed.
 */
#pragma once
// Texts of the chat.

#include "src/base/texts/Languages.h"

namespace LG::chat {
inline constexpr Words image = "[图片]", expression = "[表情]", redenvelope = "[红包]";
inline constexpr Words defaultTip = "恭喜发财，大吉大利！";
inline constexpr Words defaultBackTip = "谢谢老板！";
// Indexed by the red envelope's state.
inline constexpr Words redbagTip[] = {"领取红包", "已领取", "已被领完", "已过期"};

inline constexpr Words unknowPlayer = "神秘小蛇";
inline constexpr Words newMsgCount = "新消息 ";
inline constexpr Words inputMsg = "先写点什么吧";
inline constexpr Words selectAPlayer = "请先选择一位好友";
inline constexpr Words onlineLimit = "对方不在线，发不了表情", blackLimit = "对方在你的黑名单中，发不了表情";
inline constexpr Words onlineGiftLimit = "对方不在线，晚点再送吧", blackGiftLimit = "对方在你的黑名单中，送不了礼物";
inline constexpr Words onlineHBLimit = "对方不在线，晚点再发红包吧", blackHBLimit = "对方在你的黑名单中，发不了红包";
inline constexpr Words blackMsgLimit = "对方在你的黑名单中，发不了消息";
inline constexpr Words haveNoEmogi = "还没有这个表情", bubbleNotOpen = "还没有这个气泡",
                       titleNotOpen = "还没有这个称号";
inline constexpr Words versionLimit = "对方的游戏版本太旧，还不能聊天";
inline constexpr Words blackTip = "对方在你的黑名单中";
inline constexpr Words onlineMsgLimit = "对方不在线，等TA上线再聊吧";
inline constexpr Words chatTooQuick = "说得太快啦，歇一会儿";
inline constexpr Words singleGift = "礼物只能送给好友";
// The needed level belongs between the pieces: 5 gives "装扮等级达到5级才能在全服发言".
inline constexpr Words dressLimit[] = {"装扮等级达到", "级才能在全服发言"};
// The partner's name goes between the pieces. The first one opens the font tag and the second one
// closes it, so change them together.
inline constexpr Words clearTalk[] = {"你即将清空与<font color='#89C32F' size='36'>【",
                                      "】</font>的聊天记录，你确定这样做吗？"};
inline constexpr Words notConnected = "聊天还没有连上，请稍后再试";
inline constexpr Words beJinyan = "你已被禁言，暂时不能发广播";
inline constexpr Words configFail = "配置出错，请稍后再试";
inline constexpr Words redbagOverTime = "红包已过期", redbagGetOver = "手慢了，红包已被领完";
inline constexpr Words redbagGetAlready = "这个红包你已经领过啦", cannotSendSelf = "自己的红包，等对方来领吧";
inline constexpr Words someBodySendhB = "的红包", waitOtherLingqu = "等待对方领取";
// Both begin with a counter word, so a number has to come first. With 5 and 2, `hbDetail` reads
// "5个红包，还剩2个".
inline constexpr Words qiangHbTip[] = {"个红包，", "被抢光"}, hbDetail[] = {"个红包，还剩", "个"};
inline constexpr Words answerSuccess = "答对啦", answerFailed = "再算算，换一题试试";
inline constexpr Words maxSplitNum = "最多", inputRbCount = "请填写红包个数";
inline constexpr Words sendRBCost[] = {"需支付", "元"};
inline constexpr Words rbSendFailed = "红包没有发出去";
inline constexpr Words vipFreeRedBagTip = "VIP免费红包，今日剩余";

// Rules 1 and 2 describe what the code does: the wait counted by sendChatDJSTime and the pages
// that ChatPages keeps on disk. Change them together.
inline constexpr Words rules =
    "1. 全服频道里人人都能看到你说的话，两次发言之间需要稍等片刻。\n"
    "2. 私聊的聊天记录保存在本机。在名字上向左滑动可以清空，清空后无法找回。\n"
    "3. 请文明聊天，不要透露自己的个人信息。\n"
    "4. 这里有300个电脑玩家，他们也会聊天。";
inline constexpr Words noMicrophone = "这台设备没有麦克风，先打字聊吧";
}  // namespace LG::chat
