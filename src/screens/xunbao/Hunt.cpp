/*
 * Turns the treasure hunt's JSON into plain structs and writes the effects of replies back into
 * that JSON, PD::treasureData. The structs are snapshots: after a store function has run, a
 * TreasureHunt built earlier still holds the old state and must be built again. Chests are found
 * by the number of draws that opens them.
 */
#include "src/screens/xunbao/Hunt.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/features/shop/Treasure.h"

namespace {
constexpr int kNeedsAd = 2;

// Two kinds of hunts cost diamonds. In the others, a draw uses up a try.
double drawPrice(const Json& info) {
    const int64_t type = info["type"].integer();
    return type == 3 || type == 4 ? info["num"].number() : 0;
}

void updateRedDot() {
    Events::dispatch(TM::UPDATE_XUNBAO_TIMES_STATE, TreasureHunt(PD::treasureData.data).hasRedDot());
}
}  // namespace

// The clamps keep odd records usable: a status of 7 becomes `claimed`, and a level of 0 becomes 1,
// so that level - 1 can serve as an index.
HuntChest::HuntChest(const Json& record)
    : value(record["treasureValue"].integer()),
      status(Status(std::clamp<int64_t>(record["status"].integer(), unmet, claimed))),
      needsAd(record["video"].integer() == kNeedsAd),
      level(int(std::max<int64_t>(1, record["chestLv"].integer()))),
      props(record["props"]) {}

TreasureHunt::TreasureHunt(const Json& details)
    : rules(details["title"].text()),
      price(drawPrice(details["typeInfo"])),
      triesLeft(details["treasureSurplus"].integer()),
      value(details["treasureValue"].integer()) {
    for (const Json& draw : details["videoInfo"]) adDraws.insert(draw.integer());
    for (const Json& prize : details["rewards"]) prizes.push_back({prize["id"].integer(), prize["num"]});
    for (const Json& chest : details["cumulativeRewards"]) chests.emplace_back(chest);
}

bool TreasureHunt::hasRedDot() const {
    return triesLeft > 0 ||
           std::ranges::any_of(chests, [](const HuntChest& chest) { return chest.status == HuntChest::claimable; });
}

// With chests at 5 and 10, a reply whose treasureValue is 5 makes the first claimable. No event
// goes out here; the panel updates the red dot once the wheel has stopped.
void storeHuntDraw(const Json& reply) {
    Json& details = PD::treasureData.data;
    details.set("treasureSurplus", reply["surplus"].integer(-1)).set("treasureValue", reply["treasureValue"]);
    Json& chests = details.ensure("cumulativeRewards");
    for (int i = 0; i < int(chests.size()); ++i)
        if (chests[i]["treasureValue"] == reply["treasureValue"])
            chests.item(i).set("status", int(HuntChest::claimable));
}

// A value that matches no chest changes nothing, but the red dot is still worked out again from
// the stored data.
void storeClaimedChest(int64_t value) {
    if (Json* chest = PD::treasureData.data.ensure("cumulativeRewards").find("treasureValue", value))
        chest->set("status", int(HuntChest::claimed));
    updateRedDot();
}

void endHunt() {
    PD::treasureData.baseData.set("switch", false);
    Events::dispatch(TM::UPDATE_XUNBAO_OPEN_STATE);
}
