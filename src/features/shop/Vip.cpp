/*
 * Reads the privileges of the player's VIP level from `VIPConfigInfo` and shows the level's medal.
 * `privilege` finds the raw value for the current level, and the getters turn it into a bonus or
 * an envelope allowance. Nothing is cached, so a new record takes effect at the next call.
 */
#include "src/features/shop/Vip.h"

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/Fashion.h"
#include "src/player/User.h"

namespace {
// A value of 500 becomes 0.05, which is 5%.
constexpr double kRatioUnit = 10000;  // bonuses are told in ten-thousandths
constexpr const char* kEffect = "vipeff";

// Of the player's level; absent without one.
const Json& privilege(int type) {
    // Static, because the function returns a reference that must outlive the call. Other results
    // point into `VIPConfigInfo` and shouldn't be kept beyond a change of it.
    static const Json none{};
    const int level = PD::getVIPLevel();
    if (level <= 0) return none;
    for (const Json& row : PD::VIPConfigInfo["config"]) {
        if (row["lv"].integer() != level) continue;
        for (const Json& one : row["privilege"]) {
            if (one["type"].integer() == type) return one["value"];
        }
        break;
    }
    return none;
}
}  // namespace

namespace PD {
int getVIPLevel() { return int(VIPConfigInfo["lv"].integer()); }
double getVIPScoreAdd(int type) { return privilege(type).number() / kRatioUnit; }

FreeRedPackets getVIPRedPacketConfig() {
    const Json& given = privilege(VipPrivilege::redPackets);
    if (!given.exists()) return {};
    return {.redPackageNum = int(VIPConfigInfo["redPackageNum"].integer()),
            .num = int(given["num"].integer()),
            .diamonds = given["diamonds"].number(),
            .minSplitNum = int(given["minSplitNum"].integer())};
}

void setVIPRedPacketConfig(int redPackageNum) {
    // Without a record, nothing is stored: an entry with only this count would look like a loaded
    // record.
    if (VIPConfigInfo.size() > 0) VIPConfigInfo.set("redPackageNum", redPackageNum);
}

void setVIPIcon(Node* node, std::optional<int> lev) {
    if (!node) return;
    const int medal = highestPicture("vipicon_lev", lev.value_or(1));
    const std::string picture = "vipicon_lev" + std::to_string(medal) + ".png";
    if (auto* button = dynamic_cast<Button*>(node)) button->setPicture(picture);
    else if (auto* image = dynamic_cast<Image*>(node)) image->setPicture(picture);
    // The effect of an earlier call goes first, or repeated calls would pile up effects on the
    // same node. The name set below is what finds it here.
    if (Node* old = node->child(kEffect)) old->remove();
    const std::string sparkle = "animation" + std::to_string(medal);
    Skeleton* effect = AM::addSpine(node, "spine/vipPrivilege/xunzhang_vip", {.playName = sparkle});
    if (effect) effect->setName(kEffect);
}
}  // namespace PD
