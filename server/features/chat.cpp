// The chat: what is said on a channel goes to all who are on it, and whoever comes later reads the latest of it. The
// residents talk as well, among themselves and with players who talk to them.

#include <algorithm>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/LocalServer.h"
#include "server/World.h"

namespace {
constexpr const char* kBroadcast = "area_1";
constexpr const char* kServer = kServerChannel;
constexpr const char* kFriends = kFriendsChannel;
constexpr const char* kText = "1001";
constexpr const char* kNewCard = "1007";
// What players may send themselves: a text, a face, an expression, a new card, a face with a text. All else is the servers' to tell.
constexpr const char* kSayable[] = {kText, "1003", "1004", kNewCard, "1009"};
constexpr int kSentAgain = 3;
constexpr size_t kKept = 50, kLongest = 200;  // messages of a channel; characters of one, in bytes
constexpr int64_t kSecond = 1000, kApart = 400;  // the talk that a new world begins with, in seconds

constexpr const char* kSmallTalk[] = {"有人一起打团战吗？",       "刚刚长到三千，被自己绕晕了", "新皮肤的尾巴会发光！",
                                      "谁看到我的无尽第一名了",   "黑洞今天好挤",               "晚上八点家族集合哦",
                                      "吃豆五分钟，绕路两小时",   "求一个不抢我豆子的队友",     "签到别忘了，今天有钻石",
                                      "大家都用什么挂件呀？",     "刚才那条蛇是谁，太会绕了",   "我宣布我是全服最圆的蛇"};
constexpr const char* kShouts[] = {"糖果小窝招人啦，进门先吃糖！", "恭喜我自己长度破万，撒花！", "找固定队友，每晚八点在线～",
                                   "谢谢刚才救我的那条小青蛇！"};
constexpr const char* kGreetings[] = {"嗨，刚才那局打得真漂亮！", "要不要一起打一局团战？", "你的皮肤好好看，叫什么呀？",
                                      "我们家族还有空房间，来坐坐吗？"};
struct Answer {
    const char* heard;
    const char* said;
};
constexpr Answer kAnswers[] = {{"你好", "你好呀！今天长了多少？"},   {"在吗", "在的在的，刚吃完一局"},
                               {"一起", "好呀，等我吃完这颗豆子！"}, {"组队", "来，你开房间我就到"},
                               {"谢谢", "不客气，下次一起玩～"},     {"晚安", "晚安，梦里也要吃饱哦"},
                               {"再见", "拜拜，记得回来！"},         {"？", "这个嘛……让我边吃边想"},
                               {"吗", "我觉得可以！"}};
constexpr const char* kOtherwise[] = {"哈哈，说得对！", "真的呀？再多说一点", "我也这么想～", "收到！先去吃个豆子"};

Json cardFor(LocalServer& server, const std::string& accid, const Json& told = {}) {
    const Json card = cardOf(server, accid);
    return {{"accid", accid},
            {"nickname", card["nickname"]},
            {"headUrl", card["figure_url"]},
            {"headFrame", card["picFrameId"]},
            {"dressLv", card["dress_lv"]},
            {"sex", card["sex"]},
            {"talkboxId", told["talkboxId"].integer()},
            {"charmVal", told["charmVal"].number()},
            {"groupName", told["groupName"].text()},
            {"groupRole", told["groupRole"].integer()}};
}

Json& talkOf(LocalServer& server, const std::string& channel) { return server.shared("chat").put(channel); }

void keep(LocalServer& server, const std::string& channel, const Json& message) {
    Json& talk = talkOf(server, channel);
    talk.push(message);
    while (talk.size() > kKept) talk.erase(0);
}

Json messageOf(LocalServer& server, const std::string& channel, const std::string& sender, const std::string& kind,
               const Json& content, int64_t time) {
    return {{"bizId", std::stoi(kind)}, {"chatId", channel}, {"msgId", kind}, {"time", time}, {"sendUser", cardFor(server, sender)},
            {"content", content}};
}

void spread(LocalServer& server, const std::string& channel, const Json& message) {
    keep(server, channel, message);
    for (const std::string& one : server.players())
        if (onChannel(server, one, channel)) server.tell(Channel::chat, one, Messages::GetChatMsg, message);
}

Resident somebody(Call& call, int64_t chance) {
    std::vector<Resident> there;
    for (int i = 1; i <= kResidents; ++i)
        if (Resident one{i}; one.online(call.server.now())) there.push_back(one);
    return there.empty() ? Resident{} : there[size_t(chance) % there.size()];
}

std::string answerTo(const std::string& text) {
    for (const Answer& one : kAnswers)
        if (text.find(one.heard) != text.npos) return one.said;
    return kOtherwise[text.size() % std::size(kOtherwise)];
}

void say(Call& call, const std::string& resident, double after, const std::string& channel, const std::string& text,
         const std::string& to = {}) {
    Json message{{"chatId", channel}, {"msgId", kText}, {"content", Json::list({text})}};
    if (!to.empty()) message.set("receiveUser", {{"accid", to}});
    call.server.act(resident, after, "#" + std::to_string(Messages::SendChatMsg), message);
}

// --- What players and residents say

void tellBoth(LocalServer& server, const std::string& sender, const std::string& to, Json message) {
    if (to == sender || !server.knows(to)) return;
    message.set("receiveUser", cardFor(server, to));
    for (const std::string& one : {sender, to}) server.tell(Channel::chat, one, Messages::GetChatMsg, message);
}

void said(Call& call) {
    const std::string channel = call.params["chatId"].text();
    if (std::ranges::find(kSayable, call.params["msgId"].text()) == std::end(kSayable)) return;
    Json content = Json::list();
    for (const Json& part : call.params["content"]) {
        if (part.text().size() > kLongest) return;
        content.push(part.text());
    }
    const Json message{{"bizId", call.params["bizId"].integer(1001)},
                       {"chatId", channel},
                       {"msgId", call.params["msgId"].text()},
                       {"time", call.server.now() / kSecond},
                       {"sendUser", cardFor(call.server, call.accid, call.params["sendUser"])},
                       {"content", content}};
    if (channel == kFriends) return tellBoth(call.server, call.accid, call.params["receiveUser"]["accid"].text(), message);
    if (!onChannel(call.server, call.accid, channel)) return;
    spread(call.server, channel, message);
    if (channel != kServer || Resident::byId(call.accid) || call.params["msgId"].text() == kNewCard) return;
    if (Resident who = somebody(call, call.server.now() / kSecond))
        say(call, who.accid(), 3, channel, answerTo(content[0].text()));
}

// A resident who is spoken to answers.
void heard(Call& call) {
    const std::string sender = call.params["sendUser"]["accid"].text();
    if (call.params["chatId"].text() != kFriends || sender == call.accid || Resident::byId(sender)) return;
    if (call.params["msgId"].text() != kText) return;
    say(call, call.accid, 2 + Resident::byId(call.accid).pick("types", 4), kFriends,
        answerTo(call.params["content"][0].text()), sender);
}

// --- Who comes to a channel

void beginTalk(Call& call, const std::string& channel) {
    const int64_t now = call.server.now() / kSecond;
    auto begin = [&](const auto& lines, int count) {
        for (int i = 0; i < count; ++i)
            keep(call.server, channel,
                 messageOf(call.server, channel, Resident{7 + 31 * i}.accid(), kText, Json::list({lines[i]}),
                           now - kApart * (count - i)));
    };
    if (channel == kServer) begin(kSmallTalk, 6);
    if (channel == kBroadcast) begin(kShouts, 3);
}

void joined(Call& call) {
    const std::string channel = call.params["chatId"].text();
    call.answer(Messages::JoinChatChannel, {{"chatId", channel}, {"accid", call.accid}});
    if (!onChannel(call.server, call.accid, channel)) return;
    const bool first = talkOf(call.server, channel).empty();
    if (first) beginTalk(call, channel);
    const Json talk = talkOf(call.server, channel);
    for (Json message : talk) call.answer(Messages::GetChatMsg, message.set("bizId", kSentAgain));
    if (first && channel == kServer) giveEnvelope(call.server, Resident{8}.accid());
}

void onlineStates(Call& call) {
    Json states = Json::list();
    for (const Json& id : call.params)
        states.push({{"accid", id.text()}, {"online", call.server.online(id.text()) ? "1" : "0"}});
    call.answer(Messages::OnlineStatus, states);
}

template <size_t n>
std::function<void(Call&)> talking(const char* channel, const char* const (&lines)[n]) {
    return [channel, &lines](Call& call) {
        const int line = Resident::byId(call.accid).pick("says " + std::to_string(call.server.now()), int(n));
        say(call, call.accid, 0, channel, lines[line]);
    };
}

// One who is online writes to a player who is, too.
void greet(Call& call) {
    std::vector<std::string> there = call.server.players();
    std::erase_if(there, [&](const std::string& id) { return !call.server.online(id); });
    if (there.empty()) return;
    const Resident who = Resident::byId(call.accid);
    const std::string question = "writes " + std::to_string(call.server.now());
    say(call, call.accid, 0, kFriends, kGreetings[who.pick(question, int(std::size(kGreetings)))],
        there[size_t(who.pick(question, int(there.size())))]);
}

Feature chat("chat", [](Replies& on) {
    on.message(Messages::JoinChatChannel, joined);
    on.message(Messages::SendChatMsg, said);
    on.message(Messages::OnlineStatus, onlineStates);
    on.hears(Messages::GetChatMsg, heard);
    on.habit(45, talking(kServer, kSmallTalk));
    on.habit(150, greet);
    on.habit(240, talking(kBroadcast, kShouts));
});
}  // namespace

bool onChannel(LocalServer& server, const std::string& accid, const std::string& channel) {
    if (channel == kBroadcast || channel == kServer) return true;
    const std::string family = familyOf(server.account(accid));
    return !family.empty() && channel == "group_" + family;
}

void announce(LocalServer& server, const std::string& channel, const std::string& sender, const std::string& kind,
              const Json& content, const std::string& to) {
    const Json message = messageOf(server, channel, sender, kind, content, server.now() / kSecond);
    to.empty() ? spread(server, channel, message) : tellBoth(server, sender, to, message);
}
