#pragma once
// PD: the skins that the player owns, for good or for a time.

#include <cstdint>
#include <map>
#include <string>

#include "engine/io/Json.h"

namespace PD {
struct OwnedSkin {
    int64_t expirationTime = 0;  // seconds that were left when it was told; 0: for good
    int64_t overTimestamp = 0;   // when it runs out, by the local clock
    int place = 0;               // in the skin list, from 1: what was won last stands last
    Json limitId;                // of the limited offer, for the match log
    Json data;                   // its whole row of the skin list; `showId`: the last of a range of evolved skins
};
inline std::map<int64_t, OwnedSkin> skinDatas;
inline int64_t lockShinId = 0;  // the first skin, just won: the skin house begins with it, once

// `record`: `expirationTime`, `limitId`, `data` and `log`, a label under which the store is printed.
void setSkinDatas(int64_t id, const Json& record);
void addSkinList(const Json& list, const std::string& log);  // rows of the skin list; the others stay
void requestSkinDatas(const std::string& log = "init");      // the whole list afresh

inline void clearSkinDatas() { skinDatas.clear(); }

struct skinType {
    enum : int { permanent = 1, limit, not_exist };
};
int getSkinIsLimit(int64_t id);

inline Json defaultSKinData;  // the own skins as the profile lists them: `skins`, `ni_skins`; absent until loaded
}  // namespace PD
