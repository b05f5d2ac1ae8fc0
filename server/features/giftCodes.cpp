// Gift codes: what each gives, how many are left, and who has had one. After a streamer's code an account waits a while for the
// next, and streamers are residents, who tell of their codes in the broadcasts. The codes stand in economy.json; their days
// count from the first that anybody asks about, and begin anew each season, for who hasn't had them.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/History.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
constexpr int kUnknown = 1, kChanged = -3004, kAlreadyClaimed = -4001, kOfficial = 4;
constexpr int64_t kUnlimited = -1, kDaySeconds = 24 * 3600, kSeasonSeconds = 60 * kDaySeconds;

int64_t cooldown() { return Economy::amount("giftCodes.cooldownDays") * kDaySeconds; }

struct GiftCode {
    GiftCode(Call& call, const std::string& name)
        : row(Economy::at("giftCodes.codes")[name]), isClaimed(call.account["giftCodes"]["had"].contains(name)) {
        const int64_t now = call.server.now() / 1000;
        Json& all = call.server.shared("giftCodes");
        if (now >= all["since"].integer() + kSeasonSeconds) all.set("since", now).set("taken", Json::object());
        const int64_t until = all["since"].integer() + row["days"].integer() * kDaySeconds;
        left = row.has("days") ? std::max<int64_t>(0, until - now) : kUnlimited;
        stock =
            row.has("stock") ? std::max<int64_t>(0, row["stock"].integer() - all["taken"][name].integer()) : kUnlimited;
        const int64_t next = cooldownEnd(call.account["giftCodes"]["next"].integer(), now, cooldown());
        cooldownLeft = hasPage() ? std::max<int64_t>(0, next - now) : 0;
    }
    bool isOfficial() const { return row["official"].flag(); }
    bool hasPage() const { return isOfficial() || streamer(); }
    Resident streamer() const { return {int(row["streamer"].integer())}; }

    const Json& row;
    bool isClaimed;
    int64_t left, stock, cooldownLeft;  // seconds, codes, seconds
};

// Small letters are as good as capital ones.
std::string codeIn(const Call& call) {
    std::string code = call.params["exchangeCode"].text();
    for (char& c : code) c = c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    return code;
}

std::string listed(const Json& goods) {  // "6,500|4,20"
    std::string text = goods.text();
    std::ranges::replace(text, ';', '|');
    return text;
}

Json preview(Call& call) {
    const std::string name = codeIn(call);
    const GiftCode code(call, name);
    if (!code.row.exists()) return refused(kUnknown, "没有这个礼包码，检查一下吧");
    if (code.isClaimed && code.hasPage()) return refused(kAlreadyClaimed, "你已领取过礼包码，不能重复领取");
    return ok({{"type", code.hasPage() ? "anchor" : "common"},
               {"props", listed(code.row["goods"])},
               {"advancedprops", listed(code.row["exclusive"])},
               {"visitAdRequired", code.row["advert"].flag()},
               {"uniqueId", call.accid + "_" + name},
               {"expireAt", code.left},
               {"remain", code.stock},
               {"received", code.isClaimed},
               {"cd", code.cooldownLeft},
               {"allremain", code.row["stock"].integer()},
               {"platform", code.isOfficial() ? kOfficial : 0},
               {"anchorCode", code.isOfficial() ? "official"
                              : code.streamer() ? code.streamer().accid()
                                                : ""},
               {"anchorName", code.streamer() ? code.streamer().nickname() : ""}});
}

Json claim(Call& call) {
    const std::string name = codeIn(call);
    const GiftCode code(call, name);
    if (!code.row.exists()) return refused(kUnknown, "没有这个礼包码，检查一下吧");
    if (code.isClaimed) return refused(kChanged, "你已领取过礼包码，不能重复领取");
    if (code.left == 0) return refused(kChanged, "这个礼包码已经过期了");
    if (code.stock == 0) return refused(kChanged, "来晚一步，礼包已经领完了");
    if (code.cooldownLeft > 0) return refused(kChanged, "账号还在冷却期，晚点再来吧");

    // Names that have only just come take nothing from the others: there may be thousands of them.
    if (!isFirstDay(call.account)) call.server.shared("giftCodes").ensure("taken").addTo(name, 1);
    Json& own = call.account.ensure("giftCodes");
    own.ensure("had").push(name);
    if (code.hasPage()) own.set("next", call.server.now() / 1000 + cooldown());
    Goods goods = goodsIn(code.row["goods"].text());
    for (const Prop& prop : goodsIn(code.row["exclusive"].text()).props) goods.props.push_back(prop);
    return ok(reward(call, goods));
}

// One of them after the other, as long as there is something left.
void announceCode(Call& call) {
    const Json& all = Economy::at("giftCodes.codes");
    std::vector<std::string> open;
    for (const auto& [name, row] : all.members())
        if (const GiftCode code(call, name); code.streamer() && code.left != 0 && code.stock != 0) open.push_back(name);
    if (open.empty()) return;
    const int64_t turn = call.server.shared("giftCodes").addTo("told", 1)["told"].integer();
    const std::string& name = open[size_t(turn) % open.size()];
    sayAsResident(call.server, GiftCode(call, name).streamer().accid(), 0,
                  hasSeveralPlayers(call.server) ? kServerChannel : kBroadcastChannel,
                  "我的礼包码：" + name + "，在个人主页兑换！");
}

Feature codes("giftCodes", [](Handlers& on) {
    on.residentHabit(600, announceCode);
    on.link("gift_bag_preview", preview);
    on.link("wx_gift_bag", claim);
});
}  // namespace
