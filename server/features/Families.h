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
    int64_t score = 0;  // of all members
};
// Returns all families by what their members did for them, the best first.
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period = Period::week);
// The same for the period that contains the moment `at`. If it has ended, players who have played since are missing.
std::vector<FamilyScore> familiesByActivity(LocalServer& server, Period period, int64_t at);
Json familyCard(LocalServer& server, const std::string& id);  // {familyIndex, familyName, styles}
std::string familyIdOf(const Json& account);                  // "" if the player has no family
// Adds the family's window to those that the hall opens by itself, if its poster is due today.
void addFamilyPopup(Call& call);
// Tells the caller's game that a family has admitted the player while the game was offline.
void sendMissedFamilyNews(Call& call);
// Permanent bonuses come from the family's level and totems, those of the season from its place in the last season.
enum class FamilyBonusKind { all, permanent, season };
// Returns the bonuses in the caller's matches as a list of {id, val}.
Json familyBonuses(Call& call, FamilyBonusKind kind = FamilyBonusKind::all);
// Returns the families by what their members did for them in the month of `at`, the best first. Families without a score are
// left out.
std::vector<FamilyScore> familiesBySeasonWork(LocalServer& server, int64_t at);
// A value by which families are ranked, such as their score in an event.
struct FamilyMetric {
    const char* name;
    // Returns the sum of the players in the family, without its residents, in the period `number`.
    int64_t (*playersValue)(LocalServer& server, const std::string& id, int64_t number);
};
// Returns the ranking by a metric in the period `number`. `residentValues` has what each resident adds to the family's
// value, by the resident's number. The rankings are cached, and only families that have changed are computed again.
std::vector<FamilyScore> familiesByMetric(LocalServer& server, const FamilyMetric& metric, int64_t number,
                                          const std::vector<int64_t>& residentValues);

// --- For the family features

// Bonuses by attribute (a number in the game's table `Attribute`), in hundredths of a percent.
using FamilyBonus = std::map<int, int64_t>;
FamilyBonus seasonBonus(LocalServer& server, const std::string& id);
FamilyBonus totemBonus(LocalServer& server, const std::string& id);
// Returns the entry for a place in a table such as {"1": ..., "3": ..., "10": ...}, whose keys are the last place of
// each entry. Absent if the place gets nothing.
const Json& ladderStep(const Json& ladder, int64_t place);

// Thrown by the `reply` of a message (`answering`). The player sees `why`.
struct Refusal {
    std::string why;
    int code = 1240;  // an error code of the game
};
inline constexpr int kSilentRefusal = 1249;  // the game doesn't show a refusal with this code
// Returns a handler that answers a message with what `reply` returns. If `reply` throws a Refusal, the caller's account
// is restored, and the game gets the error.
std::function<void(Call&)> answering(Json (*reply)(Call&));

Json& writableFamily(LocalServer& server, const std::string& id);  // for writing; creates a missing family of residents
const Json& readFamily(LocalServer& server, const std::string& id);  // for reading only
Json& ownFamily(Call& call);  // for writing; throws a Refusal if the caller has no family
bool isFamily(LocalServer& server, const std::string& id);
const std::map<std::string, std::string>& familyNames(LocalServer& server);  // of all existing families, by id
int familyLevel(const Json& family);
void addFamilyWork(Call& call, int64_t work);  // counts what the caller did for the own family
void addSeasonWork(Call& call, int64_t work);  // the same, only for the season
// Sends the caller's reward for the last season by mail, once, if the caller is still in the same family.
void payLastFamilySeason(Call& call);
// Returns the bonus for the last season as the game shows it. Absent if there is none.
Json seasonBuff(LocalServer& server, const std::string& id);
void updateFamilyShopDot(Call& call);  // shows a dot until the player has opened today's shop
// Sends a message to all other players in the family who are online.
void sendToFamily(Call& call, const Json& family, int messageId, const Json& body);

Json messageItems(const Goods& goods);  // a list of {itemId, itemNum}, the form of socket messages
// Rewards another player and updates the items in that player's game.
void grant(Call& call, const std::string& accid, const Goods& goods);
void sendDiamondBalance(Call& call);  // call this after a price that the game doesn't deduct by itself
