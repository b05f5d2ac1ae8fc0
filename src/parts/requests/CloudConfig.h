#pragma once
// Settings that the server makes for everybody: feature switches, the difficulty of the melee mode, and the kind of
// computer players.

namespace AM {
void getCloudControlSwitchData();  // the reply is dispatched as UPDATE_CLOUD
void getBigFightBasicConfData();   // the reply is dispatched as UPDATE_BIGFIGHTBASICCONF
void setNewAI();                   // decides whether this account meets the new computer players
}  // namespace AM
