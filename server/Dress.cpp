#include "server/Dress.h"

#include <algorithm>
#include <utility>

#include "server/Money.h"
#include "server/Requests.h"
#include "server/WebFiles.h"

namespace {
constexpr int64_t kPerLevel = 100;
constexpr size_t kNear = 4;  // players that are shown behind the caller

struct Rival {
    int64_t value;
    Json card;
};

Rival rivalOf(const std::string& accid, const Json& user) {
    const int64_t value = user["dress_val"].integer();
    return {value,
            {{"accid", accid},
             {"dress_lv", value / kPerLevel},
             {"nickname", user["nickname"].text()},
             {"figure_url", user["figure_url"].text()},
             {"picFrameId", user["picFrameId"].integer()}}};
}

// The players of this server, and a crowd that is always there.
std::vector<Rival> rivals(Call& call) {
    constexpr int kCrowd = 300, kApart = 23, kFrame = 41000, kFrames = 13;
    constexpr const char* kWho[] = {"爱笑的", "贪吃的", "早起的", "打盹的", "闪亮的", "勇敢的", "害羞的"};
    constexpr const char* kWhat[] = {"小熊", "饭团", "月亮", "柠檬", "海豚", "松鼠",
                                     "星星", "布丁", "云朵", "橘猫", "汽水"};
    std::vector<Rival> all;
    for (int i = 1; i <= kCrowd; ++i) {
        const std::string name = std::string(kWho[i % std::size(kWho)]) + kWhat[i % std::size(kWhat)];
        all.push_back(rivalOf("crowd" + std::to_string(i),
                              {{"dress_val", i * kApart},
                               {"nickname", name},
                               {"figure_url", "{host}/avatar/" + std::to_string(i % kAvatars) + ".png"},
                               {"picFrameId", kFrame + i % kFrames}}));
    }
    for (const std::string& accid : call.server.players())
        if (accid != call.accid) all.push_back(rivalOf(accid, call.server.account(accid)["user"]));
    std::ranges::stable_sort(all, std::ranges::greater{}, &Rival::value);
    return all;
}
}  // namespace

void raiseDress(Json& account, int64_t by) {
    Json& user = account.put("user");
    const int64_t value = user["dress_val"].integer() + by;
    user.set("dress_val", value);
    user.set("dress_lv", std::max<int64_t>(1, value / kPerLevel));
    account.add("dressUntold", by);
}

Json dressInfo(Call& call, int64_t gained) {
    const Json& user = call.account["user"];
    const int64_t value = user["dress_val"].integer(), before = value - gained;
    const std::vector<Rival> others = rivals(call);
    auto ahead = [&](int64_t of) {
        return std::ranges::count_if(others, [of](const Rival& r) { return r.value > of; });
    };

    const int64_t rank = ahead(value) + 1;
    Json near = Json::list({rivalOf(call.accid, user).card});
    for (size_t i = size_t(rank) - 1; i < others.size() && near.size() <= kNear; ++i) near.push(others[i].card);
    for (size_t i = 0; i < near.size(); ++i) near.item(i).set("rank", rank + int64_t(i));
    return {{"add_dress", gained},
            {"dress_val", value},
            {"upgradeNeed", (value / kPerLevel + 1) * kPerLevel},
            {"dress_lv", value / kPerLevel},
            {"ori_dress_lv", before / kPerLevel},
            {"now_rank", rank},
            {"ori_rank", ahead(before) + 1},
            {"near_rank", near}};
}

Json dressGain(Call& call) {
    const int64_t gained = call.account["dressUntold"].integer();
    call.account.set("dressUntold", 0);
    return gained > 0 ? dressInfo(call, gained) : Json();
}
