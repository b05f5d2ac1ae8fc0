#pragma once
// One entry of a reward popup, as a list. The first place holds the kind (TM::RewardKind). The others depend on it:
//
//     HEART_COIN, HEART_DIAMOND, HEART_ACTCOIN, FAMILY_COIN   amount
//     SKIN_TYPE         skin, pieces that the player got instead of it (0: none), item if it has another id
//     SKILL_SKIN_TYPE   kill effect, pieces that the player got instead of it (0: none)
//     DEBRIS_TYPE       item, amount, then `ownSkin`, `afterNum` and `comDebrisNeed` as in AM::ItemPara (Items.h)
//     COMMON_TYPE       item, amount, then the item that it replaces if the player had that one already
//     others            item, amount

#include "engine/io/Json.h"

using RewardRow = Json;
