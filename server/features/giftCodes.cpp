// Gift codes: what each one gives, how many are left, and who has claimed it. After an official code or a streamer's,
// an account must wait before the next one. Streamers are residents, who announce their codes in the chat.
//
// The codes are in economy.json. Their days and stocks count from the first time that anybody asks about a code, and
// start again with each season. A player can claim each code only once.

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
        Json& record = call.server.shared("giftCodes");
        if (now >= record["since"].integer() + kSeasonSeconds) record.set("since", now).set("taken", Json::object());
        const int64_t until = record["since"].integer() + row["days"].integer() * kDaySeconds;
        secondsLeft = row.has("days") ? std::max<int64_t>(0, until - now) : kUnlimited;
        stock = row.has("stock") ? std::max<int64_t>(0, row["stock"].integer() - record["taken"][name].integer())
                                 : kUnlimited;
        const int64_t next = cooldownEnd(call.account["giftCodes"]["next"].integer(), now, cooldown());
        cooldownLeft = hasPage() ? std::max<int64_t>(0, next - now) : 0;
    }
    bool isOfficial() const { return row["official"].flag(); }
    // official and streamers' codes have their own page in the game
    bool hasPage() const { return isOfficial() || streamer(); }
    Resident streamer() const { return {int(row["streamer"].integer())}; }

    const Json& row;
    bool isClaimed;
    int64_t secondsLeft, stock, cooldownLeft;  // -1 if unlimited (kUnlimited)
};

// Returns the code in the request. Small letters count as capital ones.
std::string requestedCode(const Call& call) {
    std::string code = call.params["exchangeCode"].text();
    for (char& c : code) c = c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    return code;
}

std::string itemList(const Json& goods) {  // "6,500|4,20"
    std::string text = goods.text();
    std::ranges::replace(text, ';', '|');
    return text;
}

Json preview(Call& call) {
    const std::string name = requestedCode(call);
    const GiftCode code(call, name);
    if (!code.row.exists()) return refused(kUnknown, "没有这个礼包码，检查一下吧");
    if (code.isClaimed && code.hasPage()) return refused(kAlreadyClaimed, "你已领取过礼包码，不能重复领取");
    std::string anchorCode = code.isOfficial() ? "official" : "";
    if (!code.isOfficial() && code.streamer()) anchorCode = code.streamer().accid();
    return ok({{"type", code.hasPage() ? "anchor" : "common"},
               {"props", itemList(code.row["goods"])},
               {"advancedprops", itemList(code.row["exclusive"])},
               {"visitAdRequired", code.row["advert"].flag()},
               {"uniqueId", call.accid + "_" + name},
               {"expireAt", code.secondsLeft},
               {"remain", code.stock},
               {"received", code.isClaimed},
               {"cd", code.cooldownLeft},
               {"allremain", code.row["stock"].integer()},
               {"platform", code.isOfficial() ? kOfficial : 0},
               {"anchorCode", anchorCode},
               {"anchorName", code.streamer() ? code.streamer().nickname() : ""}});
}

Json claim(Call& call) {
    const std::string name = requestedCode(call);
    const GiftCode code(call, name);
    if (!code.row.exists()) return refused(kUnknown, "没有这个礼包码，检查一下吧");
    if (code.isClaimed) return refused(kChanged, "你已领取过礼包码，不能重复领取");
    if (code.secondsLeft == 0) return refused(kChanged, "这个礼包码已经过期了");
    if (code.stock == 0) return refused(kChanged, "来晚一步，礼包已经领完了");
    if (code.cooldownLeft > 0) return refused(kChanged, "账号还在冷却期，晚点再来吧");

    // Accounts on their first day don't reduce the stock, because somebody could create thousands of them.
    if (!isFirstDay(call.account)) call.server.shared("giftCodes").ensure("taken").addTo(name, 1);
    Json& own = call.account.ensure("giftCodes");
    own.ensure("had").push(name);
    if (code.hasPage()) own.set("next", call.server.now() / 1000 + cooldown());
    Goods goods = goodsIn(code.row["goods"].text());
    for (const Prop& prop : goodsIn(code.row["exclusive"].text()).props) goods.props.push_back(prop);
    return ok(reward(call, goods));
}

// Announces the codes of streamers in turn, as long as they can be claimed.
void announceCode(Call& call) {
    const Json& codes = Economy::at("giftCodes.codes");
    std::vector<std::string> available;
    for (const auto& [name, row] : codes.members())
        if (const GiftCode code(call, name); code.streamer() && code.secondsLeft != 0 && code.stock != 0)
            available.push_back(name);
    if (available.empty()) return;
    const int64_t turn = call.server.shared("giftCodes").addTo("told", 1)["told"].integer();
    const std::string& name = available[size_t(turn) % available.size()];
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
