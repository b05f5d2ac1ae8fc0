#pragma once
// The families of players and residents: their scores, their bonuses in matches, and helpers for the family features.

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
    int64_t score = 0;
};
// Returns all families by what their members did for them, the best first.
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period = Period::week);
// The same for the period that contains the moment `at`. If it has ended, players who have played since are missing.
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period, int64_t at);
Json familyCard(LocalServer& server, const std::string& id);  // {familyIndex, familyName, styles}
std::string familyIdOf(const Json& account);                  // "" if the player has no family
// Adds a window to the hall's popups if the family's poster is due today.
void addFamilyPopup(Call& call);
// Tells a player who was offline that a family has admitted them.
void sendMissedFamilyNews(Call& call);
// Permanent bonuses come from the family's level and totems, the season's bonuses from its place in the last season.
enum class FamilyBonusKind { all, permanent, season };
// Returns a list of {id, val}.
Json familyBonuses(Call& call, FamilyBonusKind kind = FamilyBonusKind::all);
// Returns the families by what their members did in the month of `at`, the best first, without families that did
// nothing.
std::vector<FamilyScore> familiesBySeasonWork(LocalServer& server, int64_t at);
struct FamilyMetric {
    const char* name;
    // Returns the value of the family's players, without residents, in the period `number`.
    int64_t (*playersValue)(LocalServer& server, const std::string& id, int64_t number);
};
// Returns all families by a metric in the period `number`, the best first. `residentValues`: the value that each
// resident adds, by the resident's number.
std::vector<FamilyScore> familiesByMetric(LocalServer& server, const FamilyMetric& metric, int64_t number,
                                          const std::vector<int64_t>& residentValues);

// --- For the family features

// Bonuses by attribute (a number in the game's table `Attribute`), in hundredths of a percent.
using FamilyBonus = std::map<int, int64_t>;
FamilyBonus seasonBonus(LocalServer& server, const std::string& id);
FamilyBonus totemBonus(LocalServer& server, const std::string& id);
// Returns the entry for a place in a table like {"1": ..., "3": ..., "10": ...}, whose keys are last places. The result
// doesn't exist if the place is behind all of them.
const Json& ladderStep(const Json& ladder, int64_t place);

// Returns a handler that answers a message with `reply`. A Refusal undoes all that `reply` has done, and sends an error.
// A message with a number (`requestId`) is executed only once.
std::function<void(Call&)> replyWith(Json (*reply)(Call&));

Json& writableFamily(LocalServer& server, const std::string& id);
const Json& readFamily(LocalServer& server, const std::string& id);
Json& ownFamily(Call& call);  // throws a Refusal if the caller has no family
bool isFamily(LocalServer& server, const std::string& id);
const std::map<std::string, std::string>& familyNames(LocalServer& server);  // by id
int familyLevel(const Json& family);
// Counts what the caller did for the family: for its experience, for the ranking of families, and for the season.
void addFamilyWork(Call& call, int64_t work);
void addSeasonWork(Call& call, int64_t work);  // only for the season; `addFamilyWork` calls it
// Mails the caller's reward for the last season, if they are still in the same family.
void payLastFamilySeason(Call& call);
// Returns the bonus for the last season, as the game shows it. Absent if there is none.
Json seasonBuff(LocalServer& server, const std::string& id);
void updateFamilyShopDot(Call& call);
// Sends a message to the other players in the family.
void sendToFamily(Call& call, const Json& family, int messageId, const Json& body);

Json messageItems(const Goods& goods);  // a list of {itemId, itemNum}
// Rewards any player and updates their game.
void grant(Call& call, const std::string& accid, const Goods& goods);
void sendDiamondBalance(Call& call);  // call this after a price that the game doesn't deduct by itself
