// Avatars and their frames: how players get them, and which ones they wear.

#include "server/features/Wardrobe.h"

#include <algorithm>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Album.h"
#include "server/features/History.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"
#include "server/WebFiles.h"

namespace {
constexpr int kNotOwned = 403;  // error code
constexpr int64_t kWeekSeconds = 7 * 24 * 3600;
constexpr const char* kLent = "lentFrames";  // in the account: when lent frames and avatars end, by item, in seconds

// How a player gets an item: by reaching a number of something, or from the start.
enum Milestone { always, dress, matches, days, stars, friends, charm, gifts };
// The texts in front of the number and behind it.
constexpr const char* kWays[][2]{{"初始拥有", ""},       {"装扮等级达到", "级获得"},   {"完成", "场对局获得"},
                                 {"登录", "天获得"},     {"组队排位集满", "颗星获得"}, {"关注", "位玩家获得"},
                                 {"魅力值达到", "获得"}, {"送出", "次礼物获得"}};
// `needed` is compared with what `reached` returns. For `dress` it only appears in the text,
// because `grantEarnedWearables` leaves those items alone. A row that stops after the name is an
// item that everyone has from the start.
struct Wearable {
    int id;
    const char* name;
    Milestone milestone = always;
    int needed = 0;
    int lentToBest = 0;  // this many of the best players on a week's endless board may wear it for the next seven days

    // `kWays` is indexed by the milestone, so its rows must stay in the order of the enum. Frame
    // 41009 gives "组队排位集满30颗星获得，上周无尽榜前100名可用7天": text, 30, text, then the part about the 100 best.
    // `always` leaves out the number, since it would print a meaningless 0.
    std::string description() const {
        return kWays[milestone][0] + (milestone == always ? "" : std::to_string(needed) + kWays[milestone][1]) +
               (lentToBest ? "，上周无尽榜前" + std::to_string(lentToBest) + "名可用7天" : "");
    }
    int64_t dressValue() const { return milestone == always ? 0 : dressValueOf(id); }
};
constexpr Wearable kFrames[]{{ItemId::defaultFrame, "初心头像框"},
                             {41001, "星光头像框"},
                             {41002, "花环头像框"},
                             {41003, "海浪头像框", days, 7},
                             {41004, "猫咪头像框", dress, 15},
                             {41005, "火焰头像框", dress, 60},
                             {41006, "冰晶头像框", dress, 100},
                             {41007, "红宝石头像框", matches, 200},
                             {41008, "彩虹头像框", dress, 135},
                             {41009, "月桂头像框", stars, 30, 100},
                             {41010, "荷塘月色头像框", dress, 250},
                             {41011, "银河头像框", days, 60},
                             {41012, "王者头像框", stars, 100}};
// The order matters: `urlOf` makes an avatar's address from its position, and accounts store that
// address in `figure_url`. A row inserted in the middle would change what players already wear, so
// new rows belong at the end. The second row is also the default avatar and must stay an item that
// everyone has.
constexpr Wearable kAvatarList[]{{43001, "小熊猫头像"},
                                 {43002, "小狐狸头像"},
                                 {43003, "小兔子头像"},
                                 {43004, "小老虎头像", matches, 10},
                                 {43005, "小鲸鱼头像", friends, 5},
                                 {43006, "小青蛙头像", days, 3},
                                 {43007, "草莓头像", gifts, 5},
                                 {43008, "小灰猫头像", matches, 50},
                                 {43009, "小棕熊头像", days, 7},
                                 {43010, "小黄鸡头像", charm, 200},
                                 {43011, "小粉猪头像", matches, 150, 100},
                                 {43012, "柠檬头像", days, 30}};
static_assert(std::size(kAvatarList) == kAvatars);

// Means owned for good. Lent items don't count here, so a player can still earn an item while it
// is lent.
bool owns(Call& call, const Wearable& item) { return item.milestone == always || propCount(call.account, item.id) > 0; }

// Returns the player's count for a milestone, which `isDue` compares with `needed`.
int64_t reached(Call& call, Milestone milestone) {
    switch (milestone) {
        case matches:
            return matchCountOf(call.account);
        case days:
            return loginDaysOf(call.account);
        case stars:
            return call.account["rank"]["stars"].integer();
        case friends:
            return int64_t(call.account["follows"].size());
        case charm:
            return scoreOf(call.server, call.accid, "charm");
        case gifts:
            return int64_t(call.account["gifts"]["given"].size());
        case always:
        case dress:
            return 0;  // the rewards of the dress levels include these items (economy.json)
    }
    return 0;
}

// Returns for how long the player can still wear an item: -1 for good, 0 if the player doesn't have it now.
int64_t secondsLeft(Call& call, const Wearable& item) {
    // This comes first, so that an item earned during its loan shows no end.
    if (owns(call, item)) return -1;
    // The difference turns negative once the loan is over. Without `max`, one second past the end
    // would give -1, which means "for good". The end is in seconds and the clock in milliseconds:
    // an end of 5600 at clock 5000000 leaves 600 seconds.
    return std::max<int64_t>(0, call.account[kLent][std::to_string(item.id)].integer() - call.server.now() / 1000);
}
// Sets the end to seven days from now instead of adding to an earlier loan, so two good weeks in a
// row don't pile up. Place 80 on the endless board gets frame 41009 and avatar 43011, which both
// go to the best 100.
void lendToBest(Call& call, std::string_view board, int64_t place) {
    auto lendTo = [&](const Wearable& item) {
        // Items with `lentToBest` 0 are left out by this comparison, provided that places count
        // from 1.
        if (board == "endless" && place <= item.lentToBest)
            call.account.ensure(kLent).set(std::to_string(item.id), call.server.now() / 1000 + kWeekSeconds);
    };
    std::ranges::for_each(kFrames, lendTo);
    std::ranges::for_each(kAvatarList, lendTo);
}

Json frames(Call& call) {
    // Must run before the list is built, so that an item earned just now already appears as owned.
    grantEarnedWearables(call);
    Json list = Json::list();
    for (const Wearable& frame : kFrames) {
        const int64_t left = secondsLeft(call, frame);
        // A frame whose loan is over still counts as owned while its entry under `kLent` exists,
        // but with `surplus_time` 0. In `avatars`, such an item counts as not owned.
        list.push({{"id", frame.id},
                   {"name", frame.name},
                   {"getWay", frame.description()},
                   {"dressNum", frame.dressValue()},
                   {"owned", int(left != 0 || call.account[kLent].has(std::to_string(frame.id)))},
                   {"surplus_time", left}});
    }
    return ok({{"list", list}});
}

Json wearFrame(Call& call) {
    const int64_t id = call.params["propId"].integer();
    for (const Wearable& frame : kFrames) {
        // An unknown id and a frame whose loan is over end in the same refusal. A lent frame can
        // be put on while it has time left; `wornOrDefault` takes it off later.
        if (frame.id != id || secondsLeft(call, frame) == 0) continue;
        call.account.ensure("user").set("picFrameId", id);
        return ok();
    }
    return refused(kNotOwned, "还没有获得这个头像框");
}

// Finds the position by subtracting addresses, so the argument must be an element of `kAvatarList`
// itself, never a copy. 43004 is the fourth row and gives "{host}/avatar/3.png".
std::string urlOf(const Wearable& avatar) { return "{host}/avatar/" + std::to_string(&avatar - kAvatarList) + ".png"; }

Json avatars(Call& call) {
    grantEarnedWearables(call);
    Json list = Json::list();
    for (const Wearable& avatar : kAvatarList)
        list.push({{"id", avatar.id},
                   {"imgPath", urlOf(avatar)},
                   {"describe", avatar.description()},
                   {"dressNum", avatar.dressValue()},
                   {"owned", int(secondsLeft(call, avatar) != 0)},
                   {"validity", secondsLeft(call, avatar)}});
    // The player's own picture is sent apart from the list, with the state of its review at this
    // moment.
    const Json& own = call.account["ownAvatar"];
    return ok({{"list", list},
               {"ori_figure_url", own["url"].text()},
               {"ori_figure_status", int(reviewOf(own, call.server.now()))}});
}

}  // namespace

// The player's own picture is tested first and counts only once its review is passed. Other
// addresses must equal one that `urlOf` makes, with "{host}" still in it, and the avatar must have
// time left.
bool canWearAvatar(Call& call, const std::string& avatar) {
    const Json& own = call.account["ownAvatar"];
    if (avatar == own["url"].text()) return reviewOf(own, call.server.now()) == Review::passed;
    return std::ranges::any_of(
        kAvatarList, [&](const Wearable& item) { return urlOf(item) == avatar && secondsLeft(call, item) != 0; });
}

// Can be called as often as needed: a granted item is in the bag, `owns` then returns true, and it
// isn't granted again.
void grantEarnedWearables(Call& call) {
    auto isDue = [&](const Wearable& item) {
        // `owns` also rules out the `always` items, for which `reached` returns 0 and `needed` is
        // 0, so they would otherwise be due.
        return !owns(call, item) && item.milestone != dress && reached(call, item.milestone) >= item.needed;
    };
    for (const Wearable& frame : kFrames)
        if (isDue(frame)) reward(call.account, call.server.now(), {.props = {{frame.id, 1}}});
    for (const Wearable& avatar : kAvatarList)
        if (isDue(avatar)) {
            reward(call.account, call.server.now(), {.props = {{avatar.id, 1}}});
            // Holds just one avatar. If several become due in the same call, the last in the list
            // remains: a player first checked after 7 login days gets 43006 and 43009, and 43009
            // is announced.
            call.account.set("newAvatar", avatar.id).set("newAvatarDay", gameDay(call.server.now()));
        }
}

// Clears the notice only if this is the avatar being announced. Other avatars leave it in place.
void markAvatarSeen(Json& account, const std::string& avatar) {
    for (const Wearable& item : kAvatarList)
        if (urlOf(item) == avatar && account["newAvatar"] == item.id) account.erase("newAvatar");
}

namespace {
// Returns when a lent item ends, in seconds. -1: the player has it for good, or it was never lent.
int64_t lentUntil(Call& call, int64_t id) {
    const Json& end = call.account[kLent][std::to_string(id)];
    // The entry can outlast the moment when the player earns the item, so the bag decides first.
    return end.exists() && propCount(call.account, int(id)) == 0 ? end.integer() : -1;
}
int64_t frameUntil(Call& call) { return lentUntil(call, call.account["user"]["picFrameId"].integer()); }
int64_t avatarUntil(Call& call) {
    // The player's own picture isn't in the list, so it gets -1 and is never replaced for lack of
    // time.
    const auto worn = std::ranges::find(kAvatarList, call.account["user"]["figure_url"].text(), urlOf);
    return worn == std::end(kAvatarList) ? -1 : lentUntil(call, worn->id);
}
// Returns what the player wears. Replaces it by the default first if it was lent and its time is over.
Json wornOrDefault(Call& call, const char* field, int64_t until, const Json& standard) {
    // The end itself already counts as over, as in `secondsLeft`, where 0 means that the item is
    // gone. -1 must be ruled out first, or items owned for good would be taken off.
    if (until >= 0 && until * 1000 <= call.server.now()) call.account.ensure("user").set(field, standard);
    return call.account["user"][field];
}

Feature wardrobe("wardrobe", [](Handlers& on) {
    on.link("headBoxList", frames);
    on.link("setHeadBox", wearFrame);
    on.link("head_portrait_list", avatars);
    on.weeklyPlace(lendToBest);
    on.hall("newAvatarTips", [](Call& call) {
        grantEarnedWearables(call);
        // The notice lasts until the game day of the grant is over, even if the player never puts
        // the avatar on.
        const bool today = call.account["newAvatarDay"] == gameDay(call.server.now());
        return Json(today ? call.account["newAvatar"].integer() : 0);
    });
    on.userInfo("picFrameId",
                [](Call& call) { return wornOrDefault(call, "picFrameId", frameUntil(call), ItemId::defaultFrame); });
    on.userInfo("picFrameTime", [](Call& call) { return Json(frameUntil(call)); });
    // The default is avatar 43002, which everyone has, so it can't run out in turn.
    on.userInfo("figure_url",
                [](Call& call) { return wornOrDefault(call, "figure_url", avatarUntil(call), urlOf(kAvatarList[1])); });
    on.userInfo("figure_url_time", [](Call& call) { return Json(avatarUntil(call)); });
});
}  // namespace
