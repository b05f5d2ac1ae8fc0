// The looks and items of residents. Other features add their own data to a resident's account, each in its own file.

#include "server/Economy.h"
#include "server/Players.h"
#include "server/Tables.h"
#include "server/WebFiles.h"

namespace {
constexpr int kFirstSkin = 1, kLastSkin = 999, kFirstEffect = 2001, kLastEffect = 2499, kFirstPendant = 3001,
              kLastPendant = 3499;
constexpr int kFirstFrame = 41000, kLastFrame = 41099, kYoungest = 12, kOldest = 30, kFewestMatches = 20,
              kMostFollowed = 30;
constexpr int kUnsignedOneIn = 4;  // one resident in this many has no signature

// All wearable items with the dress value that they add, the cheapest first.
const std::vector<std::pair<int64_t, int>>& wardrobe() {
    static const auto all = [] {
        std::vector<std::pair<int64_t, int>> items;
        for (const auto& [id, row] : table("items").members())
            if (const int item = std::stoi(id); dressValueOf(item) > 0) items.emplace_back(dressValueOf(item), item);
        std::ranges::stable_sort(items, {}, &std::pair<int64_t, int>::first);
        return items;
    }();
    return all;
}

// Returns the cheapest items in a range of ids, as many as a resident with this dress value can have. At least one.
std::vector<int> affordable(int first, int last, int64_t dress) {
    std::vector<int> items;
    for (const auto& [adds, item] : wardrobe()) {
        if (item < first || item > last) continue;
        dress -= adds;
        if (dress < 0 && !items.empty()) break;
        items.push_back(item);
    }
    return items;
}

// Returns one of the best items, so that not all residents wear the same.
int pickFavourite(const std::vector<int>& items, const Resident& who, const char* question) {
    constexpr int kFavourites = 4;
    return items[items.size() - 1 - size_t(who.pick(question, std::min(kFavourites, int(items.size()))))];
}

void fillResident(Json& account, const Resident& who) {
    const int64_t dress = who.allTimeScore("dress");
    std::vector<int> skins = affordable(kFirstSkin, kLastSkin, dress);
    const int skin = pickFavourite(skins, who, "skin"),
              effect = pickFavourite(affordable(kFirstEffect, kLastEffect, dress / 2), who, "effect");
    const int pendant =
        who.pick("pendant", 3) ? pickFavourite(affordable(kFirstPendant, kLastPendant, dress / 2), who, "charm") : 0;
    for (int item : {effect, pendant})
        if (item) skins.push_back(item);
    const Resident::Home home = who.home();
    const Json& signatures = table("residents")["signatures"];
    for (int i = who.pick("follows", kMostFollowed); i > 0; --i)
        if (const Resident other{1 + who.pick("follows " + std::to_string(i), kResidents)};
            !account["follows"].contains(other.accid()))
            account.ensure("follows").push(other.accid());
    account.ensure("user")
        .set("nickname", who.nickname())
        .set("figure_url", "{host}/avatar/" + std::to_string(who.pick("avatar", kAvatars)) + ".png")
        .set("picFrameId", pickFavourite(affordable(kFirstFrame, kLastFrame, dress / 10), who, "frame"))
        .set("sex", 1 + who.pick("sex", 2))
        .set("age", kYoungest + who.pick("age", kOldest - kYoungest))
        .set("location", {{"province", home.province}, {"city", home.city}})
        .set("signature",
             who.pick("signs", kUnsignedOneIn) ? signatures[who.pick("signature", int(signatures.size()))] : Json(""))
        .set("is_new", false)
        .set("dress_lv", std::max<int64_t>(1, dress / 100));
    account.ensure("skins").set("owned", skins).set("worn", skin).set("killSkin", effect).set("pendant", pendant);
    account.ensure("endless").set("played", kFewestMatches + dress / 4);
}

Feature residents("residents", [](Handlers& on) { on.newResident(fillResident); });
}  // namespace
