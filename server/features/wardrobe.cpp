// Avatars and their frames.

#include "server/features/Wardrobe.h"

#include <algorithm>

#include "server/features/Album.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kNotOwned = 403;

struct Wearable {
    int id;
    const char *name, *from;  // what it is called, and how one gets it
    int dress;                // what it adds to the dress value
};
constexpr Wearable kFrames[]{{41000, "初心头像框", "初始拥有", 0},      {41001, "星光头像框", "初始拥有", 5},
                             {41002, "花环头像框", "初始拥有", 10},     {41003, "海浪头像框", "签到获得", 10},
                             {41004, "糖果头像框", "活动获得", 20},     {41005, "火焰头像框", "活动获得", 20},
                             {41006, "冰晶头像框", "活动获得", 40},     {41007, "金羽头像框", "通行证获得", 40},
                             {41008, "彩虹头像框", "通行证获得", 60},   {41009, "月桂头像框", "排位赛获得", 60},
                             {41010, "樱花头像框", "限时活动获得", 80}, {41011, "银河头像框", "限时活动获得", 80},
                             {41012, "王者头像框", "赛季王者获得", 100}};
constexpr Wearable kAvatars[]{{43001, "小熊猫头像", "初始拥有", 5},  {43002, "小狐狸头像", "初始拥有", 5},
                              {43003, "小兔子头像", "初始拥有", 5},  {43004, "小老虎头像", "活动获得", 10},
                              {43005, "小鲸鱼头像", "活动获得", 10}, {43006, "小青蛙头像", "活动获得", 10}};
constexpr size_t kFirstOwned = 3;

// Those that everybody has, and those that lie in the bag.
bool owns(Call& call, const Wearable* first, const Wearable& one) {
    return size_t(&one - first) < kFirstOwned || propCount(call.account, one.id) > 0;
}

Json frames(Call& call) {
    Json list = Json::list();
    for (const Wearable& frame : kFrames) {
        const bool owned = owns(call, kFrames, frame);
        list.push({{"id", frame.id},
                        {"name", frame.name},
                        {"getWay", frame.from},
                        {"dressNum", frame.dress},
                        {"owned", int(owned)},
                        {"surplus_time", owned ? -1 : 0}});
    }
    return ok({{"list", list}});
}

Json wearFrame(Call& call) {
    const int64_t id = call.params["propId"].integer();
    for (const Wearable& frame : kFrames) {
        if (frame.id != id || !owns(call, kFrames, frame)) continue;
        call.account.put("user").set("picFrameId", id).set("picFrameTime", -1);
        return ok();
    }
    return refused(kNotOwned, "还没有获得这个头像框");
}

std::string linkOf(const Wearable& avatar) { return "{host}/avatar/" + std::to_string(&avatar - kAvatars) + ".png"; }

Json avatars(Call& call) {
    Json list = Json::list();
    for (const Wearable& avatar : kAvatars)
        list.push({{"id", avatar.id},
                        {"imgPath", linkOf(avatar)},
                        {"describe", avatar.from},
                        {"dressNum", avatar.dress},
                        {"owned", int(owns(call, kAvatars, avatar))},
                        {"validity", -1}});
    const Json& own = call.account["ownAvatar"];
    return ok({{"list", list}, {"ori_figure_url", own["url"].text()}, {"ori_figure_status", int(reviewOf(own, call.server.now()))}});
}

}  // namespace

bool mayWear(Call& call, const std::string& avatar) {
    const Json& own = call.account["ownAvatar"];
    if (avatar == own["url"].text()) return reviewOf(own, call.server.now()) == Review::passed;
    return std::ranges::any_of(kAvatars, [&](const Wearable& one) { return linkOf(one) == avatar && owns(call, kAvatars, one); });
}

namespace {
Feature wardrobe("wardrobe", [](Replies& on) {
    on.link("headBoxList", frames);
    on.link("setHeadBox", wearFrame);
    on.link("head_portrait_list", avatars);
});
}  // namespace
