/*
 * Holds the wording of the relation screens as constants that each including file can share.
 */
#pragma once
// LG: the texts of the relations.

#include "src/base/texts/Languages.h"

namespace LG::socialContact {
// Has the same order as friendLevel, so that one index gives both the name and its sentence.
inline constexpr Words friendName[] = {"拍档", "闺蜜", "死党", "挚友"};
// The sentences break off where the level number belongs; `ji` is the word after it.
inline constexpr Words friendLevel[] = {"和拍档的亲密度达到", "和闺蜜的亲密度达到", "和死党的亲密度达到",
                                        "和挚友的亲密度达到"},
                       ji = "级";
inline constexpr Words applyWait = "申请中", handleSucceed = "已经回复啦";
inline constexpr Words relievegx = "要申请解除这段关系吗？";
inline constexpr Words forceRelieveBuzu = "钻石不足", forceRelieveSucceed = "关系已解除";
inline constexpr Words yu = "和", buildtitle = "建立关系", buildtitle2 = "成为好伙伴", shuliang = "数量";
inline constexpr Words selectgx = "先选一种关系吧", personLimit = "已达上限";
inline constexpr Words nobodyYet = "榜上还没有人，送份礼物就能上榜", notLoaded = "没有加载出来，拉一下再试试";
inline constexpr Words helpTip = "榜单结算后，奖励会用邮件寄给两个人。";
}  // namespace LG::socialContact
