// The player's mail: news, and goods that the player claims.

#include <algorithm>

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/Owned.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
// Keeps an account's mail in one list, newest first, which `mails` creates on first use and the
// handlers then change in place. New mail enters at the front through `sendMail`, or through
// `addToMail`, which merges it with an unclaimed mail of the same title. A mail goes from unread
// to read to claimed, and unclaimed goods protect it from deletion and expiry. There are two ways
// to claim: `claimAttachments` hands over all goods with the chests unopened, while `claimMails`
// opens chests with the player's choices and works on a copy of the list, so that a wrong choice
// changes nothing.
constexpr int kGone = 404, kClaimed = 1, kUnclaimed = 2, kWrongChoice = 3;
constexpr int kChestWithChoice = 27;                     // an item kind
constexpr int kSkinChest = 44101, kFormerChest = 44103;  // the former one has the content of earlier versions
constexpr int kLastInitialNumber = 100;                  // later mails have higher numbers
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds, kLifetimeSeconds = 30 * kDaySeconds;
enum Type { plain, withGoods };
enum State { unread, read, claimed };

// Times are in seconds, while the server clock counts milliseconds, so callers divide by 1000
// first. The mail starts as plain and unread; `attachGoods` turns it into one with goods.
Json newMail(int key, int64_t sent, const char* title, const char* content) {
    return {{"key", "mail_" + std::to_string(key)},
            {"title", title},
            {"content", content},
            {"start_time", sent},
            {"end_time", sent + kLifetimeSeconds},
            {"mail_type", int(plain)},
            {"view_status", int(unread)},
            {"gold", 0},
            {"diamonds", 0},
            {"prop", Json::list()}};
}
// Returns "" if the item is no chest with a choice.
std::string choicesOf(int chest) {
    const Json& row = table("items")[std::to_string(chest)];
    return row["itemTpye"].integer() == kChestWithChoice ? row["pram"].text() : "";
}

// Without goods the mail stays plain, so that reading it is enough to settle it. Gold and diamonds
// are overwritten, but props are appended, so a mail that already has props must be emptied first.
Json attachGoods(Json mail, const Goods& goods) {
    if (goods.gold <= 0 && goods.diamonds <= 0 && goods.props.empty()) return mail;
    mail.set("mail_type", int(withGoods));
    mail.set("gold", goods.gold);
    mail.set("diamonds", goods.diamonds);
    for (const Prop& prop : goods.props) {
        Json entry{{"id", prop.id}, {"num", prop.num}};
        // The choices are stored in the mail itself, so a later change of the items table does not
        // alter what this chest offers.
        if (std::string choices = choicesOf(prop.id); !choices.empty()) entry.set("parm", choices);
        mail.ensure("prop").push(entry);
    }
    return mail;
}

Goods goodsOf(const Json& mail) {
    Goods goods{.gold = mail["gold"].integer(), .diamonds = mail["diamonds"].integer()};
    for (const Json& prop : mail["prop"]) {
        // A chest in a mail has the choices of the day it was sent. If these equal the former
        // chest's, the player gets 44103 instead of the stored id, and so keeps the old content.
        const bool former = prop["parm"].text() == choicesOf(kFormerChest);
        goods.props.push_back({former ? kFormerChest : int(prop["id"].integer()), prop["num"].integer()});
    }
    return goods;
}

// Chests that were won before the content changed keep the old content. Current accounts have an entry for both, even
// if it is 0.
void migrateFormerChests(Json& account) {
    Json& bag = account.ensure("bag");
    const std::string current = std::to_string(kSkinChest), former = std::to_string(kFormerChest);
    // The mere presence of the former entry, even with 0, marks the account as migrated, so a
    // second run moves nothing. For example, 3 chests 44101 become 3 chests 44103 and 0 chests
    // 44101.
    if (!bag.has(former)) bag.set(former, bag[current].integer()).set(current, 0);
}

// Reading does not count as claiming: a mail with goods stays unclaimed in the states unread and
// read.
bool hasUnclaimedGoods(const Json& mail) {
    return mail["mail_type"].integer() == withGoods && mail["view_status"].integer() != claimed;
}

// Drops the oldest mail without unclaimed goods. If there is none, the oldest one's goods move to the next.
void dropOldMails(Json& list) {
    constexpr size_t kMaxMails = 200;
    while (list.size() > kMaxMails) {
        // The search runs from the oldest mail towards the newest. With 201 mails, it starts at
        // index 200; if that one has unclaimed goods and 199 has none, 199 goes. Index 0, the
        // newest, is never dropped.
        int last = int(list.size()) - 1, dropped = last;
        while (dropped > 0 && hasUnclaimedGoods(list[dropped])) --dropped;
        if (dropped == 0) {
            dropped = last;
            Goods goods = goodsOf(list[last]);
            goods += goodsOf(list[last - 1]);
            // The goods of both mails are already in `goods`, so the props must be emptied before
            // `attachGoods` appends them, or the next mail's own props would count twice. The next
            // mail keeps its key, title and dates.
            Json& next = list.item(last - 1).set("prop", Json::list());
            next = attachGoods(next, goods);
        }
        list.erase(dropped);
    }
}

// Returns the mails, the newest first. The first ones are created when the player needs them, so that they have that
// day's date.
Json& mails(Call& call) {
    Json& list = call.account.ensure("mails");
    // An empty list counts as created, too. So a player who has deleted all mails does not get the
    // first ones again.
    if (list.isList()) return list;
    const int64_t now = call.server.now() / 1000;
    // The keys 1 to 7 stay below the numbers that `sendMail` gives out. The entries must be in
    // order of date, because nothing sorts the list later.
    list = Json::list({
        attachGoods(newMail(1, now - kHourSeconds, "欢迎来到 Morvane！",
                            "亲爱的玩家：<br/>欢迎来到小蛇的世界！送你一份<font color='#C93A42'>新手礼物</font>，"
                            "请在附件中领取。<br/>再到个人主页点“兑换码”，输入<font "
                            "color='#C93A42'>NIHAO2027</font>，还有一份见面礼。"
                            "<br/><br/>祝你玩得开心，越吃越长！"),
                    Economy::goods("mail.welcome")),
        newMail(
            2, now - 5 * kHourSeconds, "更新公告",
            "新的一周，新的内容：<br/><b>一、</b>无尽模式的食物更多了；<br/><b>二、</b>背包里的宝箱可以一次打开多个；"
            "<br/><b>三、</b>修复了一些小问题。<br/><br/>感谢你一直以来的支持！"),
        attachGoods(newMail(3, now - kDaySeconds, "停机维护补偿", "昨天的维护让你久等了，一点心意，请收下。"),
                    Economy::goods("mail.pause")),
        newMail(4, now - 2 * kDaySeconds, "文明游戏，从你我做起",
                "聊天时请友善待人，不要透露自己的密码和个人信息。<br/>遇到不友好的行为，可以在对方的主页举报。"),
        attachGoods(newMail(5, now - 3 * kDaySeconds, "好友助力活动奖励", "你在活动中表现出色，奖励已经送到。"),
                    Economy::goods("mail.event")),
        newMail(6, now - 4 * kDaySeconds, "抵制不良游戏，拒绝盗版游戏",
                "抵制不良游戏，拒绝盗版游戏。<br/>注意自我保护，谨防受骗上当。<br/>适度游戏益脑，沉迷游戏伤身。<br/>"
                "合理安排时间，享受健康生活。"),
        newMail(
            7, now - 6 * kDaySeconds, "写给小蛇们的一封信",
            "你好呀！<br/>从第一条小蛇出发的那天起，我们就盼着和你见面。<br/><br/>这里有糖果味的草地，有会发光的夜空，"
            "还有许多等着和你比试的伙伴。长一点、再长一点，但也别忘了停下来看看风景。<br/><br/>"
            "累了就休息一会儿，草地会一直在这里等你。<br/><br/>你的朋友们"),
    });
    // New players get only the first, because the others are about earlier days.
    if (!call.account["veteran"].flag()) list = Json::list({list[0]});
    return list;
}

// Deletes expired mails, except those with unclaimed goods.
void deleteExpired(Call& call) {
    const int64_t now = call.server.now() / 1000;
    Json& list = mails(call);
    // Runs backwards, so that erasing a mail does not shift those that are still to be checked. A
    // mail without an end time counts as ending now, and is kept.
    for (int i = int(list.size()) - 1; i >= 0; --i) {
        if (!hasUnclaimedGoods(list[i]) && list[i]["end_time"].integer(now) < now) list.erase(i);
    }
}

// Decides about the hint for new mail: a mail with goods is pending until it is claimed, even if
// it was read; a plain one only until it is read.
bool isPending(const Json& mail) {
    return mail["mail_type"].integer() == withGoods ? hasUnclaimedGoods(mail) : mail["view_status"].integer() == unread;
}
Json hasPendingMail(Call& call) {
    const Json& list = mails(call);
    return std::ranges::any_of(list, isPending);
}

// Returns a handler. `act` gets the mail that the request names.
std::function<Json(Call&)> withMail(Json (*act)(Call&, Json& mail)) {
    return [act](Call& call) {
        // The pointer leads into the account's own list, so what `act` changes in the mail is kept
        // without writing it back.
        Json* mail = mails(call).find("key", call.params["mail_Key"].text());
        return mail ? act(call, *mail) : refused(kGone, "邮件已不存在");
    };
}

Json markRead(Call&, Json& mail) {
    // Takes the larger state, which relies on the order of `State`: an unread mail goes from 0 to
    // 1, but a claimed one stays at 2 and cannot be claimed again by opening it.
    mail.set("view_status", std::max<int64_t>(read, mail["view_status"].integer()));
    return ok();
}

Json claimAttachments(Call& call, Json& mail) {
    if (mail["mail_type"].integer() != withGoods || mail["view_status"].integer() == claimed)
        return refused(kClaimed, "附件已领取");
    // The props stay in the mail after the claim; only the state tells that they are gone. Code
    // that looks at props must check the state as well.
    const Goods goods = goodsOf(mail);
    mail.set("view_status", int(claimed));
    return ok(reward(call, goods));
}

// --- Chests with a choice

std::vector<std::string> split(const std::string& text, char separator) {
    // Starts with one empty part, so the result is never empty and its first part can be read even
    // for an empty text. A separator at the end adds an empty part.
    std::vector<std::string> parts{""};
    for (char c : text) {
        if (c == separator) parts.emplace_back();
        else parts.back() += c;
    }
    return parts;
}
int64_t number(const std::string& text) { return Json(text).integer(); }

// "44101,0;44101,2" takes the first and the third choice from two chests 44101. Returns false if there is no such chest
// or choice.
bool takeChoices(Json& mail, const std::string& picks, Goods& won) {
    for (const std::string& pick : split(picks, ';')) {
        const std::vector<std::string> parts = split(pick, ',');
        // The stored choices have the form "id,number;id,number". With "101,1;102,5;103,2", the
        // pick "44101,2" wins two of item 103.
        Json* chest = mail.ensure("prop").find("id", number(parts[0]));
        if (parts.size() != 2 || !chest || (*chest)["num"].integer() <= 0) return false;
        const std::vector<std::string> choices = split((*chest)["parm"].text(), ';');
        const int64_t index = number(parts[1]);
        if (index < 0 || size_t(index) >= choices.size()) return false;
        const std::vector<std::string> choice = split(choices[size_t(index)], ',');
        if (choice.size() != 2) return false;
        won.props.push_back({int(number(choice[0])), number(choice[1])});
        // Each pick uses up one chest. The entry goes with the last one, so one pick too many
        // finds no chest and fails. On failure, `mail` and `won` may already be changed in part,
        // and the caller must discard both.
        if (chest->addTo("num", -1)["num"].integer() <= 0) mail.ensure("prop").erase(chest);
    }
    return true;
}

// Takes everything except chests with a choice.
Goods takeRest(Json& mail) {
    Goods rest{.gold = mail["gold"].integer(), .diamonds = mail["diamonds"].integer()};
    Json chests = Json::list();
    for (const Json& prop : mail["prop"]) {
        // Chests with a choice are recognized by their stored choices, not by the items table.
        // They stay in the mail until the player picks.
        if (prop.has("parm")) chests.push(prop);
        else rest.props.push_back({int(prop["id"].integer()), prop["num"].integer()});
    }
    mail.set("gold", 0).set("diamonds", 0).set("prop", chests);
    return rest;
}

// Claims all requested mails or none. `wholeMail`: also claims everything else in these mails.
Json claimMails(Call& call, const Json& requests, bool wholeMail) {
    // All changes go to this copy, which replaces the real list only after the last request
    // succeeded. A mail that is named twice is seen the second time with what the first request
    // left in it.
    Json updatedMails = mails(call);
    Goods won;
    for (const Json& request : requests) {
        Json* mail = updatedMails.find("key", request["mail_Key"].text());
        if (!mail || (*mail)["view_status"].integer() == claimed || !takeChoices(*mail, request["parm"].text(), won))
            return refused(kWrongChoice, "请重新选择奖励");
        if (wholeMail) won += takeRest(*mail);
        // A mail counts as claimed only when nothing is left. If it holds 100 gold and one chest,
        // and only the chest is opened, it stays open for the gold.
        const bool empty = (*mail)["prop"].empty() && !(*mail)["gold"].integer() && !(*mail)["diamonds"].integer();
        if (empty) mail->set("view_status", int(claimed));
    }
    mails(call) = std::move(updatedMails);
    return ok(reward(call, won));
}

// The game uses one choice for all these mails, so it gets only those with the same content as the newest.
Json mailsWithChest(Call& call) {
    Json found = Json::list();
    for (const Json& mail : mails(call)) {
        Json props = Json::list();
        for (const Json& prop : mail["prop"])
            if (prop["id"].integer() == call.params["boxId"].integer()) props.push(prop);
        // Claimed mails may still list their props, so the state must be checked, too.
        if (props.empty() || mail["view_status"].integer() == claimed) continue;
        if (found.empty() || found[0]["prop"][0]["parm"] == props[0]["parm"])
            found.push({{"key", mail["key"]}, {"prop", props}});
    }
    return ok({{"mail", found}});
}

Json stock(Call& call) {
    Json counts = Json::object(), dress = Json::object();
    for (const std::string& id : splitIds(call.params["props"])) {
        const int item = int(number(id));
        // A wearable item is owned or not, so its count is 0 or 1; other items report how many are
        // in the bag.
        counts.set(id, isWearable(item) ? int64_t(hasAlready(call.account, item)) : propCount(call.account, item));
        dress.set(id, dressValueOf(item));
    }
    return ok({{"stock", counts}, {"dress", dress}});
}

Json erase(Call& call, Json& mail) {
    if (mail["mail_type"].integer() == withGoods && isPending(mail)) return refused(kUnclaimed, "请先领取附件");
    // Erases by address, which works because `withMail` found this mail in the same list. `mail`
    // must not be used afterwards.
    mails(call).erase(&mail);
    return ok();
}

Feature mail("mail", [](Handlers& on) {
    // The entry with 0 marks a new account as current, so that `migrateFormerChests` leaves its
    // chests 44101 alone.
    on.newAccount([](Json& account) { account.ensure("bag").set(std::to_string(kFormerChest), 0); });
    on.link("mail_index", [](Call& call) {
        closeEndedPeriods(call);
        return ok({{"list", mails(call)}});
    });
    on.link("mail_tips", [](Call& call) {
        closeEndedPeriods(call);
        return ok({{"mail_tips", hasPendingMail(call)}});
    });
    on.link("mail_read", withMail(markRead));
    on.link("mail_receive_rewards", withMail(claimAttachments));
    on.link("mail_delete", withMail(erase));
    on.link("getPropNum", stock);
    on.link("checkMailBoxSkinTheme", mailsWithChest);
    on.link("receive_box_rewards_all", [](Call& call) {
        const Json& requests = call.params["mailAll"];
        // The list of requests may arrive as JSON text or already parsed.
        return claimMails(call, requests.isText() ? Json::parse(requests.text()) : requests, false);
    });
    // The parameters themselves are the only request, since they have the same fields as an entry
    // of `mailAll`.
    on.link("receive_box_rewards", [](Call& call) { return claimMails(call, Json::list({call.params}), true); });
    on.migrate(migrateFormerChests);
    on.periodEnd(deleteExpired);
    on.userInfo("mail_tips", hasPendingMail);
    // Mail may come while the player is in the hall.
    on.hall("mail_tips", hasPendingMail);
});
}  // namespace

void sendMail(Call& call, const std::string& title, const std::string& content, const Goods& goods) {
    // The counter only grows, even if mails are deleted, so keys are not given out twice. The
    // first mail gets 101.
    const int number = int(call.account.ensure("letters").addTo("sent", 1)["sent"].integer()) + kLastInitialNumber;
    Json& mailList = mails(call);
    Json list =
        Json::list({attachGoods(newMail(number, call.server.now() / 1000, title.c_str(), content.c_str()), goods)});
    for (const Json& old : mailList) list.push(old);
    // Runs on the new list before it replaces the old one. The new mail is at index 0 and
    // therefore stays.
    dropOldMails(list);
    mailList = std::move(list);
}

void addToMail(Call& call, const std::string& title, const std::string& content, const Goods& goods) {
    Goods all = goods;
    Json key;  // stays the same, because the mail may be open
    if (Json* mail = mails(call).find("title", title); mail && (*mail)["view_status"].integer() != claimed) {
        all += goodsOf(*mail);
        // The key must be read before the erase, because `mail` points into the list. The merged
        // mail is sent as a new one: it is unread, at the front, and its lifetime starts again.
        key = (*mail)["key"];
        mails(call).erase(mail);
    }
    sendMail(call, title, content, all);
    // `sendMail` has put the mail at index 0, so this gives the old key back to the merged mail.
    if (key.exists()) mails(call).item(0).set("key", key);
}
