// Which skins a player has and wears, and how skins are made and evolve.

#include <algorithm>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
// Keeps a player's skins, kill effects and pendants in the account under `skins`: `owned` lists
// the ids, `until` has the end times of lent items, `levels` the levels, and `worn`, `killSkin`
// and `pendant` what is in use. Requests list these items, put them on or raise a skin, where
// `upgrade` hands over to `evolve` or `makeFromPieces`. `secondsLeft` and `canWear` decide what is
// usable, because being in `owned` is not enough once a lent item's time is over. When a period
// ends, `takeOffExpired` puts the standard items back.
constexpr int kNotOwned = 403, kNotFound = 404, kOwned = 1, kTooFew = 2, kFullyEvolved = 4;  // error codes
enum Worn { wornSkin = 1, wornEffect };                                                      // `type` in requests

const Json& row(int item) { return table("items")[std::to_string(item)]; }

Json attributeList(const std::vector<Skins::Attribute>& attributes) {
    Json list = Json::list();
    for (auto [id, value] : attributes) list.push({{"id", id}, {"addition", value}});
    return list;
}

int maxLevel() { return int(Economy::amount("evolve.levels")); }

// The next level is capped, so a fully evolved skin shows the same values in `curAttr` and
// `nextAttr`. The standard skin has no pieces in its cost, which is why `props` is tested before
// its first entry is read.
Json rowOf(Call& call, int skin) {
    const int level = Skins::levelOf(call.account, skin), pieces = Skins::pieceItemOf(skin);
    const bool themed = Skins::kindOf(skin) == Skins::themed, isMaxLevel = level >= maxLevel();
    const Goods cost = Skins::evolveCost(skin, level);
    Json entry{{"id", skin},
               {"lv", level},
               {"maxLv", maxLevel()},
               {"curAttr", attributeList(Skins::attributes(skin, level))},
               {"nextAttr", attributeList(Skins::attributes(skin, std::min(level + 1, maxLevel())))},
               {"upgradeNeed",
                {{"gold", isMaxLevel ? 0 : cost.gold},
                 {"diamonds", 0},
                 {"debris", cost.props.empty() ? 0 : cost.props[0].num},
                 {"debrisId", pieces}}},
               {"debris", propCount(call.account, pieces)},
               {"expirationTime", std::max<int64_t>(0, Skins::secondsLeft(call.account, call.server.now(), skin))},
               {"limitId", 0},
               {"isNi", int(themed)},
               {"showId", themed ? Skins::shownForm(call.account, skin) : skin}};
    Skins::addSlots(call, skin, entry);
    return entry;
}

// A themed skin is listed once, by its first form, and `showId` in its row names the form to
// display. `canWear` leaves out lent skins whose time is over.
Json ownedSkins(Call& call) {
    Json list = Json::list();
    for (const Json& id : call.account["skins"]["owned"]) {
        const int skin = int(id.integer());
        const int kind = Skins::kindOf(skin);
        if ((kind == Skins::snake || (kind == Skins::themed && Skins::firstFormOf(skin) == skin)) &&
            Skins::canWear(call, skin))
            list.push(rowOf(call, skin));
    }
    return ok({{"list", list}});
}

// Returns all items of one kind that a player has, the latest first.
Json collection(const Json& account, int64_t now, Skins::Kind kind) {
    Json list = Json::list();
    const Json& owned = account["skins"]["owned"];
    // The index is signed, since an unsigned one would never fall below zero and end the loop.
    for (int i = int(owned.size()) - 1; i >= 0; --i) {
        const int item = int(owned[i].integer());
        // Zero seconds left means that there is no end, so only a negative result drops the item.
        if (Skins::kindOf(item) != kind || Skins::secondsLeft(account, now, item) < 0) continue;
        list.push({{"id", item},
                   {"name", row(item)["itemName"]},
                   {"dressNum", dressValueOf(item)},
                   {"lv", Skins::levelOf(account, item)}});
    }
    return list;
}
Json wardrobe(Call& call) {
    // Without `oaccid` players see their own wardrobe, which comes from the account of the call
    // and not from another read.
    const std::string accid = call.params["oaccid"].text(call.accid);
    if (!call.server.hasPlayer(accid)) return refused(kNotFound, "该玩家不存在");
    const Json& account = accid == call.accid ? call.account : call.server.readAccount(accid);
    auto itemsOf = [&](Skins::Kind kind) { return collection(account, call.server.now(), kind); };
    return ok({{"skins", itemsOf(Skins::snake)},
               {"ni_skins", itemsOf(Skins::themed)},
               {"kill_skins", itemsOf(Skins::killEffect)},
               {"pandants", itemsOf(Skins::pendant)}});
}

Json wear(Call& call) {
    const int item = call.number("skinId");
    const bool isEffect = call.params["type"].integer(wornSkin) == wornEffect;
    // The kind must fit the field written below: a kill effect sent with `type` 1 is refused, and
    // so is a skin sent with `type` 2. Pendants are refused with either type.
    if (!Skins::canWear(call, item) || (Skins::kindOf(item) == Skins::killEffect) != isEffect ||
        Skins::kindOf(item) == Skins::pendant)
        return refused(kNotOwned, isEffect ? "尚未拥有该特效" : "尚未拥有该皮肤");
    call.account.ensure("skins").set(isEffect ? "killSkin" : "worn", item);
    return ok();
}

// A skin that the player has for good evolves. Any other skin is made of its pieces.
Json upgrade(Call& call) {
    const int skin = call.number("skinId");
    // Lets through the same rows that `all` returns for snake skins, so other kinds can't be
    // raised by this request.
    if (Skins::kindOf(skin) != Skins::snake || row(skin).has("pram")) return refused(kNotFound, "没有找到皮肤");
    return hasAlready(call.account, skin) ? Skins::evolve(call, skin) : Skins::makeFromPieces(call, skin);
}

// Takes off lent items when their time is over.
void takeOffExpired(Call& call) {
    // Pairs each field with what replaces an expired item. There is no standard pendant, so that
    // field goes back to 0.
    for (auto [field, standard] :
         {std::pair{"worn", int(Skins::kBase)}, {"killSkin", int(Skins::kBaseEffect)}, {"pendant", 0}})
        if (Skins::secondsLeft(call.account, call.server.now(), int(call.account["skins"][field].integer())) < 0)
            call.account.ensure("skins").set(field, standard);
}

Feature skins("skins", [](Handlers& on) {
    on.link("fight_list", ownedSkins);
    on.link("set_skin", wear);
    on.link("userinfo_skin_list", wardrobe);
    on.link("skinUpgrade", upgrade);
    on.periodEnd(takeOffExpired);
    on.userInfo("expirationTime", [](Call& call) {
        return Json(Skins::secondsLeft(call.account, call.server.now(),
                                       int(call.account["skins"]["worn"].integer(Skins::kBase))));
    });
});
}  // namespace

namespace Skins {
// `won` is the function's own copy. The first snake skin with a `changeId` of 0 is enough to set
// the style, and without one the result comes back unchanged.
Json presentNewSkin(Json won) {
    for (const Json& prop : won["prop"])
        if (kindOf(int(prop["id"].integer())) == snake && prop["changeId"].integer() == 0)
            return won.set("style", kPresentSkinStyle);
    return won;
}

// Goes through the whole table on each call, and `std::stoi` needs its keys to be numbers.
std::vector<int> all(Kind kind) {
    std::vector<int> found;
    for (const auto& [id, item] : table("items").members())
        if (item["itemTpye"].integer() == kind && !item.has("pram")) found.push_back(std::stoi(id));
    return found;
}

// Returns 0 for an item without an end, -1 once its time is over, and otherwise at least 1. The
// minimum matters: with 400 ms left the division gives 0, which would read as no end at all. With
// 2500 ms left the result is 2.
int64_t secondsLeft(const Json& account, int64_t now, int item) {
    const int64_t end = account["skins"]["until"][std::to_string(item)].integer();
    if (end == 0) return 0;
    return end > now ? std::max<int64_t>(1, (end - now) / 1000) : -1;
}

// The standard items need no entry in `owned`. A later form of a themed skin is usable while its
// first form is, and up to the form shown now, so the ids of the forms must ascend in the order in
// which players reach them.
bool canWear(Call& call, int item) {
    if (item == kBase || item == kBaseEffect) return true;
    if (kindOf(item) == themed && firstFormOf(item) != item)
        return canWear(call, firstFormOf(item)) && item <= shownForm(call.account, firstFormOf(item));
    return call.account["skins"]["owned"].contains(item) && secondsLeft(call.account, call.server.now(), item) >= 0;
}

// Rarer skins have higher bonuses, and more kinds of them.
std::vector<Attribute> attributes(int skin, int level) {
    // A skin of quality 3 at level 2 gets length 2 * 3 + 3 * 2 = 12, gold 50 * 3 + 30 * 2 = 210
    // and safe time 100 * 2 = 200. The bonus for kills joins from quality 5 on.
    constexpr int kLength = 1, kGold = 3, kKills = 4, kSafeTime = 7;
    const int quality = qualityOf(skin);
    std::vector<Attribute> bonuses{{kLength, 2 * quality + 3 * level}, {kGold, 50 * quality + 30 * level}};
    if (quality >= 3) bonuses.push_back({kSafeTime, 100 * level});
    if (quality >= 5) bonuses.push_back({kKills, 40 * level});
    return bonuses;
}

// A skin without `nitheme`, or with 0 there, is its own first form. `canWear` calls itself with
// the result, so a first form must lead back to itself.
int firstFormOf(int skin) {
    const int64_t firstForm = row(skin)["nitheme"].integer();
    return firstForm ? int(firstForm) : skin;
}

// `level` is the current one, so going from 3 to 4 costs three times what going from 1 to 2 does.
// The standard skin costs gold alone.
Goods evolveCost(int skin, int level) {
    Goods cost{.gold = Economy::amount("evolve.gold") * qualityOf(skin) * level};
    if (skin != kBase) cost.props = {{pieceItemOf(skin), Economy::amount("evolve.pieces") * level}};
    return cost;
}

// The request and the highest level are checked before `charge`, so these refusals cost nothing,
// and the level rises only after the charge has succeeded. `is_new` marks the step that reaches
// the highest level.
Json evolve(Call& call, int skin) {
    const int level = levelOf(call.account, skin);
    if (!call.isUpToDate("lv", level)) return outOfDate();
    if (level >= maxLevel()) return refused(kFullyEvolved, "已进化到最高级");
    if (std::string why = charge(call.account, evolveCost(skin, level)); !why.empty()) return refused(kTooFew, why);
    call.account.ensure("skins").ensure("levels").set(std::to_string(skin), level + 1);
    addDressValue(call.account, Economy::amount("evolve.dress"));
    const Json dressGain = takeDressGain(call);  // reported here, or the next reward would report it
    return ok({{"is_new", level + 1 == maxLevel()}, {"dressInfo", dressGain.exists() ? dressGain : Json::object()}});
}

// An item that is not owned yet counts as level 0, which is what the request is compared with. The
// kind of the item is up to the caller; `upgrade` checks it before it calls.
Json makeFromPieces(Call& call, int item) {
    if (hasAlready(call.account, item)) return refused(kOwned, "已经拥有啦");
    if (!call.isUpToDate("lv", 0)) return outOfDate();
    const Goods price{.props = {{pieceItemOf(item), piecesNeeded(item)}}};
    if (!charge(call.account, price).empty()) return refused(kTooFew, "碎片不足");
    giveSkin(call.account, item);
    const Json dressGain = takeDressGain(call);
    return ok({{"costGold", 0}, {"costDiamonds", 0}, {"dressInfo", dressGain.exists() ? dressGain : Json::object()}});
}
}  // namespace Skins
