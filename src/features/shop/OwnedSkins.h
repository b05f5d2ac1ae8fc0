#pragma once
// Stores the skins that the player owns, permanently or on loan.

#include <cstdint>
#include <map>
#include <string>

#include "engine/io/Json.h"

namespace PD {
struct OwnedSkin {
    int64_t expirationTime = 0;  // seconds that were left when the server sent it; 0: permanent
    int64_t overTimestamp = 0;   // when it expires, in seconds of the local clock; 0: permanent
    int place = 0;               // in the skin list, counted from 1; the newest skin is last
    Json limitId;                // id of the limited offer from which it comes, for the match log
    Json data;                   // its row of the skin list; `showId`: the last of its evolved forms
};
inline std::map<int64_t, OwnedSkin> skinDatas;
inline int64_t lockShinId = 0;  // the player's very first skin, until the skin house has shown it

// `record`: `expirationTime`, `limitId`, `data`, and `log`. With `log`, logs all skins under this label.
void setSkinDatas(int64_t id, const Json& record);
void addSkinList(const Json& list, const std::string& log);  // adds or updates these rows
void requestSkinDatas(const std::string& log = "init");      // loads the whole list again

inline void clearSkinDatas() { skinDatas.clear(); }

struct skinType {
    enum : int { permanent = 1, limit, not_exist };
};
int getSkinIsLimit(int64_t id);  // returns a `skinType`

inline Json defaultSKinData;  // the player's skins as the profile shows them: `skins`, `ni_skins`; absent until loaded
}  // namespace PD
