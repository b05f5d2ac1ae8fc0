#pragma once
// Families, as far as other features must know of them. Residents have theirs, too.

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "server/features/Notices.h"
#include "server/LocalServer.h"
#include "server/Money.h"
#include "server/Residents.h"

struct FamilyScore {
    std::string id;
    int64_t score = 0;  // of all its members
};
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period = Period::week);  // the best first
// ... at a moment of a period that has only just ended: who has played since then doesn't count any more.
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period, int64_t at);
Json familyCard(LocalServer& server, const std::string& id);  // familyIndex, familyName, styles
std::string familyIdOf(const Json& account);                  // "": none
void addFamilyPopup(Call& call);                              // by a window in the hall, where it is the day for it
void sendMissedFamilyNews(Call& call);                  // when the game comes back: a family has let the player in
enum class FamilyBonusKind { all, permanent, season };  // lasting: of the level and the totems
Json familyBonuses(Call& call,
                   FamilyBonusKind part = FamilyBonusKind::all);  // what it adds in the caller's matches: {id, val}
std::vector<FamilyScore> familiesBySeasonWork(LocalServer& server, int64_t at);  // by what their members did that month
// By any such deed in the period of this number. The order is kept: only what has changed since the last question is looked
// at, and what residents did, which grows with the time, so each question brings it along by their numbers.
struct FamilyMetric {
    const char* name;
    int64_t (*playersValue)(LocalServer& server, const std::string& id, int64_t number);
};
std::vector<FamilyScore> familiesByMetric(LocalServer& server, const FamilyMetric& deed, int64_t number,
                                          const std::vector<int64_t>& residents);

// --- For the features of families themselves

// What a family's season and its totems add, by attribute, in hundredths of a percent.
using FamilyBonus = std::map<int, int64_t>;
FamilyBonus seasonBonus(LocalServer& server, const std::string& id);
FamilyBonus totemBonus(LocalServer& server, const std::string& id);
// What a place earns on a ladder like {"1": ..., "3": ..., "10": ...}, each step down to that place; null: nothing.
const Json& ladderStep(const Json& ladder, int64_t place);

struct Refusal {  // thrown by what `answering` runs: the player reads why
    std::string why;
    int code = 1240;
};
inline constexpr int kSilently = 1249;  // a refusal that nobody need read
// A message that is answered with what `reply` returns.
std::function<void(Call&)> answering(Json (*reply)(Call&));

Json& writableFamily(LocalServer& server, const std::string& id);
const Json& readFamily(LocalServer& server, const std::string& id);  // the same, only to be read
Json& ownFamily(Call& call);                                         // refuses those who have none
bool isFamily(LocalServer& server, const std::string& id);
const std::map<std::string, std::string>& familyNames(LocalServer& server);  // of all that there are, by id
int familyLevel(const Json& family);
void addFamilyWork(Call& call, int64_t work);  // the caller has done something for the family
void addSeasonWork(Call& call, int64_t work);
void payLastFamilySeason(Call& call);                         // once, for the family that the caller is still in
Json seasonBuff(LocalServer& server, const std::string& id);  // null: none
void updateFamilyShopDot(Call& call);                         // whether the family's shop has some
void sendToFamily(Call& call, const Json& family, int messageId, const Json& body);  // the players who are there

Json messageItems(const Goods& goods);  // as these messages write them: {itemId, itemNum}
void grant(Call& call, const std::string& accid, const Goods& goods);  // to somebody else, whose game is told
void sendDiamondBalance(Call& call);  // after a price that the game doesn't book by itself
