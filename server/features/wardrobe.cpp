// Avatars and their frames.

#include "server/features/Wardrobe.h"

#include <algorithm>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Album.h"
#include "server/features/History.h"
#include "server/features/Ranks.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"
#include "server/WebFiles.h"

namespace {
constexpr int kNotOwned = 403, kUsualFrame = 41000;
constexpr int64_t kWeekSeconds = 7 * 24 * 3600;
constexpr const char* kLent = "lentFrames";  // until when, by id; avatars, too

// How one gets it: by reaching so much of something.
enum Milestone { always, dress, matches, days, stars, friends, charm, gifts };
constexpr const char* kWays[][2]{{"初始拥有", ""},       {"装扮等级达到", "级获得"},   {"完成", "场对局获得"},
                                 {"登录", "天获得"},     {"组队排位集满", "颗星获得"}, {"关注", "位玩家获得"},
                                 {"魅力值达到", "获得"}, {"送出", "次礼物获得"}};
struct Wearable {
    int id;
    const char* name;
    Milestone by = always;
    int at = 0;
    int lentTo = 0;  // the first so many of a week's endless board may wear it for the seven days after

    std::string from() const {
        return kWays[by][0] + (by == always ? "" : std::to_string(at) + kWays[by][1]) +
               (lentTo ? "，上周无尽榜前" + std::to_string(lentTo) + "名可用7天" : "");
    }
    int64_t adds() const { return by == always ? 0 : dressValueOf(id); }  // to the dress value
};
constexpr Wearable kFrames[]{{41000, "初心头像框"},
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
constexpr Wearable kFaces[]{{43001, "小熊猫头像"},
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
static_assert(std::size(kFaces) == kAvatars);

bool owns(Call& call, const Wearable& one) { return one.by == always || propCount(call.account, one.id) > 0; }

int64_t reached(Call& call, Milestone what) {
    switch (what) {
        case matches:
            return matchesOf(call.account);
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
            return 0;  // the dress levels bring theirs (economy.json)
    }
    return 0;
}

// The player finds them among the others; an avatar is marked as new for the day, or until it is worn.
void grantEarned(Call& call) {
    auto isDue = [&](const Wearable& one) {
        return !owns(call, one) && one.by != dress && reached(call, one.by) >= one.at;
    };
    for (const Wearable& frame : kFrames)
        if (isDue(frame)) reward(call, {.props = {{frame.id, 1}}});
    for (const Wearable& face : kFaces)
        if (isDue(face)) {
            reward(call, {.props = {{face.id, 1}}});
            call.account.set("newAvatar", face.id).set("newAvatarDay", gameDay(call.server.now()));
        }
}

// -1: for good; 0: over, or never had.
int64_t secondsLeft(Call& call, const Wearable& one) {
    if (owns(call, one)) return -1;
    return std::max<int64_t>(0, call.account[kLent][std::to_string(one.id)].integer() - call.server.now() / 1000);
}
const OnWeekEnd lend([](Call& call, std::string_view board, int64_t place) {
    auto lendTo = [&](const Wearable& one) {
        if (board == "endless" && place <= one.lentTo)
            call.account.ensure(kLent).set(std::to_string(one.id), call.server.now() / 1000 + kWeekSeconds);
    };
    std::ranges::for_each(kFrames, lendTo);
    std::ranges::for_each(kFaces, lendTo);
});

Json frames(Call& call) {
    grantEarned(call);
    Json list = Json::list();
    for (const Wearable& frame : kFrames) {
        const int64_t left = secondsLeft(call, frame);
        list.push({{"id", frame.id},
                   {"name", frame.name},
                   {"getWay", frame.from()},
                   {"dressNum", frame.adds()},
                   {"owned", int(left != 0 || call.account[kLent].has(std::to_string(frame.id)))},
                   {"surplus_time", left}});
    }
    return ok({{"list", list}});
}

Json wearFrame(Call& call) {
    const int64_t id = call.params["propId"].integer();
    for (const Wearable& frame : kFrames) {
        if (frame.id != id || secondsLeft(call, frame) == 0) continue;
        call.account.ensure("user").set("picFrameId", id);
        return ok();
    }
    return refused(kNotOwned, "还没有获得这个头像框");
}

std::string linkOf(const Wearable& face) { return "{host}/avatar/" + std::to_string(&face - kFaces) + ".png"; }

Json avatars(Call& call) {
    grantEarned(call);
    Json list = Json::list();
    for (const Wearable& face : kFaces)
        list.push({{"id", face.id},
                   {"imgPath", linkOf(face)},
                   {"describe", face.from()},
                   {"dressNum", face.adds()},
                   {"owned", int(secondsLeft(call, face) != 0)},
                   {"validity", secondsLeft(call, face)}});
    const Json& own = call.account["ownAvatar"];
    return ok({{"list", list},
               {"ori_figure_url", own["url"].text()},
               {"ori_figure_status", int(reviewOf(own, call.server.now()))}});
}

}  // namespace

bool canWearAvatar(Call& call, const std::string& avatar) {
    const Json& own = call.account["ownAvatar"];
    if (avatar == own["url"].text()) return reviewOf(own, call.server.now()) == Review::passed;
    return std::ranges::any_of(
        kFaces, [&](const Wearable& one) { return linkOf(one) == avatar && secondsLeft(call, one) != 0; });
}

void markAvatarSeen(Json& account, const std::string& avatar) {
    for (const Wearable& one : kFaces)
        if (linkOf(one) == avatar && account["newAvatar"] == one.id) account.erase("newAvatar");
}

namespace {
HallPart fresh("newAvatarTips", [](Call& call) {
    grantEarned(call);
    const bool today = call.account["newAvatarDay"] == gameDay(call.server.now());
    return Json(today ? call.account["newAvatar"].integer() : 0);
});

// What is lent comes off when its time is over; -1: it stays.
int64_t lentUntil(Call& call, int64_t id) {
    const Json& end = call.account[kLent][std::to_string(id)];
    return end.exists() && propCount(call.account, int(id)) == 0 ? end.integer() : -1;
}
int64_t frameUntil(Call& call) { return lentUntil(call, call.account["user"]["picFrameId"].integer()); }
int64_t avatarUntil(Call& call) {
    const auto worn = std::ranges::find(kFaces, call.account["user"]["figure_url"].text(), linkOf);
    return worn == std::end(kFaces) ? -1 : lentUntil(call, worn->id);
}
Json wornOrUsual(Call& call, const char* field, int64_t until, const Json& usual) {
    if (until >= 0 && until * 1000 <= call.server.now()) call.account.ensure("user").set(field, usual);
    return call.account["user"][field];
}
UserInfoPart parts[]{
    {"picFrameId", [](Call& call) { return wornOrUsual(call, "picFrameId", frameUntil(call), kUsualFrame); }},
    {"picFrameTime", [](Call& call) { return Json(frameUntil(call)); }},
    {"figure_url", [](Call& call) { return wornOrUsual(call, "figure_url", avatarUntil(call), linkOf(kFaces[1])); }},
    {"figure_url_time", [](Call& call) { return Json(avatarUntil(call)); }}};

Feature wardrobe("wardrobe", [](Handlers& on) {
    on.link("headBoxList", frames);
    on.link("setHeadBox", wearFrame);
    on.link("head_portrait_list", avatars);
});
}  // namespace
