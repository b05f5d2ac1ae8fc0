// The player's mail: news, and gifts that are claimed once.

#include <algorithm>

#include "server/Accounts.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/features/UserInfo.h"
#include "server/Owned.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
constexpr int kGone = 404, kClaimed = 1, kUnclaimed = 2, kWrongChoice = 3;
constexpr int kChosen = 27;                              // a kind of chests
constexpr int kSkinChest = 44101, kFormerChest = 44103;  // the latter holds what the other did in earlier days
constexpr int kFirstSent = 100;                          // their numbers go on from there
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds, kLifetimeSeconds = 30 * kDaySeconds;
enum Type { plain, withGoods };
enum State { unread, read, claimed };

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
// What may be taken out of a self-selected chest; "" for all else.
std::string choicesOf(int chest) {
    const Json& row = table("items")[std::to_string(chest)];
    return row["itemTpye"].integer() == kChosen ? row["pram"].text() : "";
}

Json attachGoods(Json mail, const Goods& goods) {
    if (goods.gold <= 0 && goods.diamonds <= 0 && goods.props.empty()) return mail;  // only to be read
    mail.set("mail_type", int(withGoods));
    mail.set("gold", goods.gold);
    mail.set("diamonds", goods.diamonds);
    for (const Prop& prop : goods.props) {
        Json entry{{"id", prop.id}, {"num", prop.num}};
        if (std::string choices = choicesOf(prop.id); !choices.empty()) entry.set("parm", choices);
        mail.ensure("prop").push(entry);
    }
    return mail;
}

Goods goodsOf(const Json& mail) {
    Goods goods{.gold = mail["gold"].integer(), .diamonds = mail["diamonds"].integer()};
    for (const Json& prop : mail["prop"]) {
        const bool former = prop["parm"].text() == choicesOf(kFormerChest);
        goods.props.push_back({former ? kFormerChest : int(prop["id"].integer()), prop["num"].integer()});
    }
    return goods;
}

// Who won a chest for what was in it then still finds that there. A record of today counts both, be it none.
Migration formerChests([](Json& account) {
    Json& bag = account.ensure("bag");
    const std::string today = std::to_string(kSkinChest), former = std::to_string(kFormerChest);
    if (!bag.has(former)) bag.set(former, bag[today].integer()).set(today, 0);
});

bool hasUnclaimedGoods(const Json& mail) {
    return mail["mail_type"].integer() == withGoods && mail["view_status"].integer() != claimed;
}

// The oldest letter that owes nothing goes. When all do, the oldest one's goods are in the next one.
void dropOldMails(Json& letters) {
    constexpr size_t kMost = 200;
    while (letters.size() > kMost) {
        int last = int(letters.size()) - 1, old = last;
        while (old > 0 && hasUnclaimedGoods(letters[old])) --old;
        if (old == 0) {
            old = last;
            Goods goods = goodsOf(letters[last]);
            goods += goodsOf(letters[last - 1]);
            Json& next = letters.item(last - 1).set("prop", Json::list());
            next = attachGoods(next, goods);
        }
        letters.erase(old);
    }
}

// The first letters come when somebody looks for them: they bear that day's date.
Json& mails(Call& call) {
    Json& list = call.account.ensure("mails");
    if (list.isList()) return list;
    const int64_t now = call.server.now() / 1000;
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
    if (!call.account["veteran"].flag()) list = Json::list({list[0]});  // the others tell of days before the first
    return list;
}

// After the day until which it is there, a letter goes once its goods are claimed.
const OnPeriodEnd expired([](Call& call) {
    const int64_t now = call.server.now() / 1000;
    Json& list = mails(call);
    for (int i = int(list.size()) - 1; i >= 0; --i) {
        if (!hasUnclaimedGoods(list[i]) && list[i]["end_time"].integer(now) < now) list.erase(i);
    }
});

bool isPending(const Json& mail) {
    return mail["mail_type"].integer() == withGoods ? hasUnclaimedGoods(mail) : mail["view_status"].integer() == unread;
}
Json hasPendingMail(Call& call) {
    const Json& list = mails(call);
    return std::ranges::any_of(list, isPending);
}
UserInfoPart tips("mail_tips", hasPendingMail);
HallPart hallTips("mail_tips", hasPendingMail);  // what came while the hall stood open

// `act` gets the mail that the request names.
std::function<Json(Call&)> withMail(Json (*act)(Call&, Json& mail)) {
    return [act](Call& call) {
        Json* mail = mails(call).find("key", call.params["mail_Key"].text());
        return mail ? act(call, *mail) : refused(kGone, "邮件已不存在");
    };
}

Json markRead(Call&, Json& mail) {
    mail.set("view_status", std::max<int64_t>(read, mail["view_status"].integer()));
    return ok();
}

Json claimAttachments(Call& call, Json& mail) {
    if (mail["mail_type"].integer() != withGoods || mail["view_status"].integer() == claimed)
        return refused(kClaimed, "附件已领取");
    const Goods goods = goodsOf(mail);
    mail.set("view_status", int(claimed));
    return ok(reward(call, goods));
}

// --- Self-selected chests, opened where they lie

std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> parts{""};
    for (char c : text) c == at ? parts.emplace_back() : parts.back() += c;
    return parts;
}
int64_t number(const std::string& text) { return Json(text).integer(); }

// "44101,0;44101,2": each pick takes one chest out of the mail. False when there is none, or no such choice.
bool takeChoices(Json& mail, const std::string& picks, Goods& won) {
    for (const std::string& pick : split(picks, ';')) {
        const std::vector<std::string> parts = split(pick, ',');
        Json* chest = mail.ensure("prop").find("id", number(parts[0]));
        if (parts.size() != 2 || !chest || (*chest)["num"].integer() <= 0) return false;
        const std::vector<std::string> choices = split((*chest)["parm"].text(), ';');
        const int64_t place = number(parts[1]);
        if (place < 0 || size_t(place) >= choices.size()) return false;
        const std::vector<std::string> choice = split(choices[size_t(place)], ',');
        if (choice.size() != 2) return false;
        won.props.push_back({int(number(choice[0])), number(choice[1])});
        if (chest->addTo("num", -1)["num"].integer() <= 0) mail.ensure("prop").erase(chest);
    }
    return true;
}

// Money and all that is no chest to choose from.
Goods takeRest(Json& mail) {
    Goods rest{.gold = mail["gold"].integer(), .diamonds = mail["diamonds"].integer()};
    Json chests = Json::list();
    for (const Json& prop : mail["prop"]) {
        if (prop.has("parm")) chests.push(prop);
        else rest.props.push_back({int(prop["id"].integer()), prop["num"].integer()});
    }
    mail.set("gold", 0).set("diamonds", 0).set("prop", chests);
    return rest;
}

// All mails that are named, or none. `whole`: with what else came in them.
Json claimMails(Call& call, const Json& wishes, bool whole) {
    Json left = mails(call);
    Goods won;
    for (const Json& wish : wishes) {
        Json* mail = left.find("key", wish["mail_Key"].text());
        if (!mail || (*mail)["view_status"].integer() == claimed || !takeChoices(*mail, wish["parm"].text(), won))
            return refused(kWrongChoice, "请重新选择奖励");
        if (whole) won += takeRest(*mail);
        const bool empty = (*mail)["prop"].empty() && !(*mail)["gold"].integer() && !(*mail)["diamonds"].integer();
        if (empty) mail->set("view_status", int(claimed));
    }
    mails(call) = std::move(left);
    return ok(reward(call, won));
}

// One window picks for all of them by place, so only those that hold the same are told at a time, from the newest on.
Json mailsWithChest(Call& call) {
    Json found = Json::list();
    for (const Json& mail : mails(call)) {
        Json props = Json::list();
        for (const Json& prop : mail["prop"])
            if (prop["id"].integer() == call.params["boxId"].integer()) props.push(prop);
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
        counts.set(id, isWearable(item) ? int64_t(hasAlready(call.account, item)) : propCount(call.account, item));
        dress.set(id, dressValueOf(item));
    }
    return ok({{"stock", counts}, {"dress", dress}});
}

Json erase(Call& call, Json& mail) {
    if (mail["mail_type"].integer() == withGoods && isPending(mail)) return refused(kUnclaimed, "请先领取附件");
    mails(call).erase(&mail);
    return ok();
}

Feature mail("mail", [](Handlers& on) {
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
        const Json& wishes = call.params["mailAll"];
        return claimMails(call, wishes.isText() ? Json::parse(wishes.text()) : wishes, false);
    });
    on.link("receive_box_rewards", [](Call& call) { return claimMails(call, Json::list({call.params}), true); });
});
}  // namespace

void sendMail(Call& call, const std::string& title, const std::string& content, const Goods& goods) {
    const int number = int(call.account.ensure("letters").addTo("sent", 1)["sent"].integer()) + kFirstSent;
    Json& all = mails(call);
    Json list =
        Json::list({attachGoods(newMail(number, call.server.now() / 1000, title.c_str(), content.c_str()), goods)});
    for (const Json& old : all) list.push(old);
    dropOldMails(list);
    all = std::move(list);
}

void addToMail(Call& call, const std::string& title, const std::string& content, const Goods& goods) {
    Goods all = goods;
    Json key;  // stays: the letter may be open
    if (Json* mail = mails(call).find("title", title); mail && (*mail)["view_status"].integer() != claimed) {
        all += goodsOf(*mail);
        key = (*mail)["key"];
        mails(call).erase(mail);
    }
    sendMail(call, title, content, all);
    if (key.exists()) mails(call).item(0).set("key", key);
}
