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
    ordered card;
};

Rival rivalOf(const std::string& accid, const ordered& user) {
    const int64_t value = numberOf(user, "dress_val");
    return {value,
            {{"accid", accid},
             {"dress_lv", value / kPerLevel},
             {"nickname", textOf(user, "nickname")},
             {"figure_url", textOf(user, "figure_url")},
             {"picFrameId", numberOf(user, "picFrameId")}}};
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

void raiseDress(ordered& account, int64_t by) {
    ordered& user = account["user"];
    const int64_t value = numberOf(user, "dress_val") + by;
    user["dress_val"] = value;
    user["dress_lv"] = std::max<int64_t>(1, value / kPerLevel);
    account["dressUntold"] = numberOf(account, "dressUntold") + by;
}

ordered dressInfo(Call& call, int64_t gained) {
    const ordered& user = call.account["user"];
    const int64_t value = numberOf(user, "dress_val"), before = value - gained;
    const std::vector<Rival> others = rivals(call);
    auto ahead = [&](int64_t of) {
        return std::ranges::count_if(others, [of](const Rival& r) { return r.value > of; });
    };

    const int64_t rank = ahead(value) + 1;
    ordered near = ordered::array({rivalOf(call.accid, user).card});
    for (size_t i = size_t(rank) - 1; i < others.size() && near.size() <= kNear; ++i) near.push_back(others[i].card);
    for (size_t i = 0; i < near.size(); ++i) near[i]["rank"] = rank + int64_t(i);
    return {{"add_dress", gained},
            {"dress_val", value},
            {"upgradeNeed", (value / kPerLevel + 1) * kPerLevel},
            {"dress_lv", value / kPerLevel},
            {"ori_dress_lv", before / kPerLevel},
            {"now_rank", rank},
            {"ori_rank", ahead(before) + 1},
            {"near_rank", near}};
}

ordered dressGain(Call& call) {
    const int64_t gained = numberOf(call.account, "dressUntold");
    call.account["dressUntold"] = 0;
    return gained > 0 ? dressInfo(call, gained) : ordered();
}
