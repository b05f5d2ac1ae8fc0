// What the residents say in the chat: among themselves, at home in their families, and to players, whom they greet and answer.

#include <algorithm>
#include <cctype>
#include <optional>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/Families.h"
#include "server/features/RateLimits.h"
#include "server/Residents.h"
#include "server/Tables.h"

namespace {
constexpr const char* kText = "1001";
constexpr const char* kFace = "1003";
constexpr const char* kFriendlyFaces[] = {"104", "106", "113", "119", "121"};
constexpr int kReadSeconds = 2, kTypingSeconds = 4;  // seconds until an answer: at least, and up to so many more
constexpr int kAnsweredOneIn = 3;                    // one line of so many is answered by others
constexpr int kStrangerOneIn = 6, kFriendOneIn = 3;  // one stranger of so many speaks to a player, and one friend

void send(LocalServer& server, const std::string& resident, double after, const std::string& channel,
          const std::string& kind, const std::string& content, const std::string& to) {
    Json message{{"chatId", channel}, {"msgId", kind}, {"content", Json::list({content})}};
    if (!to.empty()) message.set("receiveUser", {{"accid", to}});
    server.scheduleResident(resident, after, "#" + std::to_string(Messages::SendChatMsg), message);
}

// On each shared channel, and of each resident with each player: nobody hears the same answer twice in a row.
struct Talks {
    struct Talk {
        std::string last;         // the answer
        std::optional<int> next;  // of the lines for everything else; the resident picks the first
    };
    explicit Talks(LocalServer&) {}
    Talk& of(const std::string& talk) {
        constexpr size_t kMany = 10'000;
        if (all.size() >= kMany) all.clear();
        return all[talk];
    }
    std::map<std::string, Talk> all = {};
};

enum class Speaker { player, resident };

// Without punctuation and spaces: Chinese characters, which begin with one of these bytes, Latin letters and digits.
int64_t countLetters(const std::string& text) {
    return std::ranges::count_if(
        text, [](unsigned char byte) { return (byte >= 0xE4 && byte <= 0xE9) || std::isalnum(byte); });
}

// With a blank in place of each of these words.
std::string without(std::string text, const Json& words) {
    for (const Json& word : words)
        for (size_t at; (at = text.find(word.text())) != text.npos;) text.replace(at, word.text().size(), " ");
    return text;
}

// What can be said to a text: the lines of the first row that finds one of its words. Absent when none does, and of a row
// without lines of its own. What a player says is about a word that makes up more than a quarter of it. Rows with "anywhere",
// which comfort, hear theirs in any line, and so do all rows when a resident speaks; but those with "asked", which explain
// the game, only where a player asks something and tells of nobody: a child in need is never sent back to the game. What
// such a word stands in only by chance, as 他 in 其他, counts as a blank. A 0 in a word stands for any digit.
const Json& linesTo(const std::string& text, Speaker speaker) {
    const Json& talk = table("talk");
    const int64_t all = countLetters(text);
    auto has = [&](const Json& word) { return text.find(word.text()) != text.npos; };
    std::string meant = without(text, talk["chance"]), counted = meant;
    for (char& c : counted) c = c >= '0' && c <= '9' ? '0' : c;
    meant += "\n" + counted;
    const bool asks = speaker == Speaker::player && std::ranges::any_of(talk["asks"], has) &&
                      std::ranges::none_of(talk["tells"], has);
    auto hears = [&](const Json& row) {
        const bool asked = row["asked"].flag(),
                   anywhere = speaker == Speaker::resident || asked || row["anywhere"].flag();
        return (asks || !asked) && std::ranges::any_of(row["heard"], [&](const Json& word) {
                   return meant.find(word.text()) != meant.npos && (anywhere || 4 * countLetters(word.text()) > all);
               });
    };
    const auto row = std::ranges::find_if(talk["answers"], hears);
    static const Json kNothing;
    return row == talk["answers"].end() ? kNothing : (*row)["said"];
}

// When there is nothing to say to it, or nothing else than before, the lines for everything else come in turn: each once
// before one comes again.
std::string answerTo(LocalServer& server, const std::string& text, const Resident& who, const std::string& channel,
                     const std::string& to, Speaker speaker = Speaker::player) {
    Talks::Talk& here = server.runtimeState<Talks>().of(to.empty() ? channel : who.accid() + " " + to);
    std::string line = here.last;
    if (const Json& lines = linesTo(text, speaker); !lines.empty()) {
        const int many = int(lines.size()), at = who.pick(text, many);
        line = lines[lines[at].text() == here.last ? (at + 1) % many : at].text();
    }
    if (line == here.last) {
        const Json& lines = table("talk")["otherwise"];
        const int many = int(lines.size()), at = here.next ? *here.next : who.pick(text, many);
        line = lines[at].text();
        here.next = (at + 1) % many;
    }
    return here.last = line;
}

// A face is answered with a friendly one.
void answer(LocalServer& server, const std::string& resident, const std::string& channel, const std::string& kind,
            const std::string& text, const std::string& to = {}, Speaker speaker = Speaker::player) {
    const Resident who = Resident::byId(resident);
    const int after = kReadSeconds + who.pick("types " + text, kTypingSeconds);
    const bool face = kind != kText;
    send(server, resident, after, channel, face ? kFace : kText,
         face ? kFriendlyFaces[who.pick("smiles " + text, int(std::size(kFriendlyFaces)))]
              : answerTo(server, text, who, channel, to, speaker),
         to);
}

// --- What they do by themselves

std::string lastSpeaker(LocalServer& server, const std::string& channel) {
    const Json& talk = server.sharedRecord("chat " + channel);
    return talk.empty() ? "" : talk[int(talk.size()) - 1]["sendUser"]["accid"].text();
}

// Nobody talks to themselves; now and then another one takes it up.
void talkOnChannel(LocalServer& server, const std::string& who, const std::string& channel, const std::string& lines) {
    if (who.empty() || who == lastSpeaker(server, channel)) return;
    const std::string line = nextTalkLine(server, lines), other = pickOnlineResident(server, channel);
    sayAsResident(server, who, 0, channel, line);
    if (!other.empty() && other != who && Resident::byId(other).pick(line, kAnsweredOneIn) == 0)
        answer(server, other, channel, kText, line, {}, Speaker::resident);
}

void talkToAll(Call& call) { talkOnChannel(call.server, call.accid, kServerChannel, "world"); }
void shout(Call& call) {
    if (!hasSeveralPlayers(call.server))
        sayAsResident(call.server, call.accid, 0, kBroadcastChannel, nextTalkLine(call.server, "broadcast"));
}

void talkToFamily(Call& call) {
    const std::string player = pickOnlinePlayer(call),
                      family = player.empty() ? "" : familyIdOf(call.server.readAccount(player));
    if (!family.empty())
        talkOnChannel(call.server, pickOnlineResident(call.server, familyChannel(family)), familyChannel(family),
                      "family");
}

// A friend who is there writes before a stranger. Nobody who is new here stays alone, and nobody who has other players here
// hears strangers. Who speaks stays long enough for an answer. Who is back after long (countLogin) is welcomed at once, or never.
void greet(Call& call) {
    constexpr int64_t kStays = 10 * 60'000;
    const std::string to = pickOnlinePlayer(call);
    if (to.empty()) return;
    const int64_t now = call.server.now();
    const Json& player = call.server.readAccount(to);
    const auto knows = [&](const Resident& one) {
        return call.server.readAccount(one.accid())["follows"].contains(to);
    };
    Resident who;
    bool friends = false;
    for (int i = 0, first = Resident::byId(call.accid).number; i < kResidents && !friends; ++i) {
        const Resident one{(first + i - 1) % kResidents + 1};
        if (!one.isOnline(now) || !one.isOnline(now + kStays)) continue;
        friends = player["follows"].contains(one.accid()) && knows(one);
        if (friends || !who) who = one;
    }
    if (!who) return;
    const bool alone = !hasSeveralPlayers(call.server), greeted = player["greeted"].flag(),
               isBack = !greeted && player.has("greeted");
    const int shy = alone && knows(who) ? kFriendOneIn : kStrangerOneIn;
    const bool speaks = (alone || friends) && (!greeted || who.pick("shy " + std::to_string(now), shy) == 0);
    const char* lines = isBack ? "back" : knows(who) ? "friends" : "greetings";
    if (speaks || isBack) call.server.account(to).set("greeted", true);
    if (speaks) sayAsResident(call.server, who.accid(), 0, kFriendsChannel, nextTalkLine(call.server, lines), to);
}

// Somebody wrote to them alone. The same line at once again, as a combo of gifts brings it, has its answer.
void answerPlayer(Call& call) {
    constexpr int64_t kSame = 10'000;
    const std::string sender = call.params["sendUser"]["accid"].text(), kind = call.params["msgId"].text();
    if (call.params["chatId"].text() != kFriendsChannel || sender == call.accid || Resident::byId(sender)) return;
    const std::string text = call.params["content"][0].text();
    if ((kind == kText || kind == kFace) &&
        withinRateLimit(call.server, "answers of " + call.accid + " to " + sender + ": " + text, 1, kSame))
        answer(call.server, call.accid, kFriendsChannel, kind, text, sender);
}

Feature talk("talk", [](Handlers& on) {
    on.residentMessage(Messages::GetChatMsg, answerPlayer);
    on.residentHabit(45, talkToAll);
    on.residentHabit(120, talkToFamily);
    on.residentHabit(100, greet);
    on.residentHabit(240, shout);
});
}  // namespace

std::string nextTalkLine(LocalServer& server, const std::string& lines) {
    const Json& all = table("talk").at(lines);
    const int64_t turn = server.shared("talk").addTo(lines, 1)[lines].integer();
    return all[int(turn % int64_t(all.size()))].text();
}

void sayAsResident(LocalServer& server, const std::string& resident, double after, const std::string& channel,
                   const std::string& text, const std::string& to) {
    send(server, resident, after, channel, kText, text, to);
}

bool hasSeveralPlayers(LocalServer& server) { return server.connectedPlayers().size() > 1; }

std::string pickOnlinePlayer(Call& call) {
    const std::vector<std::string> there = call.server.connectedPlayers();
    if (there.empty()) return {};
    return there[size_t(
        Resident::byId(call.accid).pick("writes " + std::to_string(call.server.now()), int(there.size())))];
}

std::string pickOnlineResident(LocalServer& server, const std::string& channel) {
    std::vector<std::string> there;
    for (int i = 1; i <= kResidents; ++i)
        if (Resident one{i}; one.isOnline(server.now()) && isOnChannel(server, one.accid(), channel))
            there.push_back(one.accid());
    return there.empty() ? ""
                         : there[size_t(Resident{}.pick(channel + std::to_string(server.now()), int(there.size())))];
}

void letResidentAnswer(Call& call, const std::string& channel, const std::string& kind, const std::string& text) {
    constexpr int kOften = 60;  // in a minute; where many talk, they need not answer each line
    if (!withinRateLimit(call.server, "answers on " + channel, kOften, 60'000)) return;
    const std::string who = pickOnlineResident(call.server, channel);
    if (!who.empty()) answer(call.server, who, channel, kind, text);
}
