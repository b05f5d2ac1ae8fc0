#pragma once
// What the server decides for everybody: its switches, the melee mode's difficulties, and which computer players meet
// whom. The app-wide hub takes the replies.

namespace AM {
void getCloudControlSwitchData();  // answered as UPDATE_CLOUD
void getBigFightBasicConfData();   // answered as UPDATE_BIGFIGHTBASICCONF
void setNewAI();                   // whether this account meets the new computer players
}  // namespace AM
