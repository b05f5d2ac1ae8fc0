// Lets residents talk in the chat: to each other, to their families, and to players, whom they greet and answer.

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
constexpr const char* kEmoji = "1003";
constexpr const char* kFriendlyEmojis[] = {"104", "106", "113", "119", "121"};
constexpr int kReadSeconds = 2, kTypingSeconds = 4;  // before an answer; typing takes up to kTypingSeconds
constexpr int kAnsweredOneIn = 3;                    // one line in this many is answered by another resident
// one resident in this many writes to a player, after a first greeting
constexpr int kStrangerOneIn = 6, kFriendOneIn = 3;

void send(LocalServer& server, const std::string& resident, double seconds, const std::string& channel,
          const std::string& kind, const std::string& content, const std::string& to) {
    Json message{{"chatId", channel}, {"msgId", kind}, {"content", Json::list({content})}};
    if (!to.empty()) message.set("receiveUser", {{"accid", to}});
    server.scheduleResident(resident, seconds, "#" + std::to_string(Messages::SendChatMsg), message);
}

// Remembers the last answer on each shared channel, and that of each resident to each player. So nobody gets the same
// answer twice in a row.
struct Talks {
    struct Talk {
        std::string lastAnswer;
        std::optional<int> nextOtherwise;  // index in the list "otherwise"; not set before its first use
    };
    explicit Talks(LocalServer&) {}
    Talk& of(const std::string& key) {
        constexpr size_t kMaxTalks = 10'000;
        if (all.size() >= kMaxTalks) all.clear();
        return all[key];
    }
    std::map<std::string, Talk> all = {};
};

enum class Speaker { player, resident };

// Counts Chinese characters, whose first byte is E4 to E9, Latin letters and digits.
int64_t countLetters(const std::string& text) {
    return std::ranges::count_if(
        text, [](unsigned char byte) { return (byte >= 0xE4 && byte <= 0xE9) || std::isalnum(byte); });
}

// Replaces each of these words by a space.
std::string without(std::string text, const Json& words) {
    for (const Json& word : words)
        for (size_t at; (at = text.find(word.text())) != text.npos;) text.replace(at, word.text().size(), " ");
    return text;
}

// Returns the answers to a text: those of the first row in talk.json that has a word from it. Absent if there is no
// such row.
// - In a player's text, the word must make up more than a quarter of all letters. This doesn't hold for rows with
//   "anywhere", which comfort, and for rows with "asked".
// - Rows with "asked" explain the game. They only answer a player's question, and only if it mentions no people and no
//   trouble. So a child in need is never sent back to the game.
// - The texts in "chance" contain a word only by chance, as 其他 contains 他. They are ignored.
// - A 0 in a word stands for any digit.
const Json& linesTo(const std::string& text, Speaker speaker) {
    const Json& talk = table("talk");
    const int64_t letters = countLetters(text);
    auto has = [&](const Json& word) { return text.find(word.text()) != text.npos; };
    std::string searched = without(text, talk["chance"]), withZeros = searched;
    for (char& c : withZeros) c = c >= '0' && c <= '9' ? '0' : c;
    searched += "\n" + withZeros;
    const bool isQuestion = speaker == Speaker::player && std::ranges::any_of(talk["asks"], has) &&
                            std::ranges::none_of(talk["tells"], has);
    for (const Json& row : talk["answers"]) {
        const bool needsQuestion = row["asked"].flag(),
                   anywhere = speaker == Speaker::resident || needsQuestion || row["anywhere"].flag();
        if (needsQuestion && !isQuestion) continue;
        for (const Json& word : row["heard"]) {
            const bool isLongEnough = anywhere || 4 * countLetters(word.text()) > letters;
            if (isLongEnough && searched.find(word.text()) != searched.npos) return row["said"];
        }
    }
    static const Json kNothing;
    return kNothing;
}

// If there is no answer, or only the last one again, takes the next line from the list "otherwise".
std::string answerTo(LocalServer& server, const std::string& text, const Resident& who, const std::string& channel,
                     const std::string& to, Speaker speaker = Speaker::player) {
    Talks::Talk& talk = server.runtimeState<Talks>().of(to.empty() ? channel : who.accid() + " " + to);
    std::string line = talk.lastAnswer;
    if (const Json& lines = linesTo(text, speaker); !lines.empty()) {
        const int count = int(lines.size()), index = who.pick(text, count);
        line = lines[lines[index].text() == talk.lastAnswer ? (index + 1) % count : index].text();
    }
    if (line == talk.lastAnswer) {
        const Json& lines = table("talk")["otherwise"];
        const int count = int(lines.size()), index = talk.nextOtherwise ? *talk.nextOtherwise : who.pick(text, count);
        line = lines[index].text();
        talk.nextOtherwise = (index + 1) % count;
    }
    return talk.lastAnswer = line;
}

// Lets a resident answer after a moment. An emoji is answered with a friendly one.
void answer(LocalServer& server, const std::string& resident, const std::string& channel, const std::string& kind,
            const std::string& text, const std::string& to = {}, Speaker speaker = Speaker::player) {
    const Resident who = Resident::byId(resident);
    const int seconds = kReadSeconds + who.pick("types " + text, kTypingSeconds);
    const bool isEmoji = kind != kText;
    send(server, resident, seconds, channel, isEmoji ? kEmoji : kText,
         isEmoji ? kFriendlyEmojis[who.pick("smiles " + text, int(std::size(kFriendlyEmojis)))]
                 : answerTo(server, text, who, channel, to, speaker),
         to);
}

// --- What residents do by themselves

std::string lastSpeaker(LocalServer& server, const std::string& channel) {
    const Json& talk = server.sharedRecord("chat " + channel);
    return talk.empty() ? "" : talk[int(talk.size()) - 1]["sendUser"]["accid"].text();
}

// A resident says a line, unless the last one was theirs as well. Sometimes another resident answers.
void talkOnChannel(LocalServer& server, const std::string& who, const std::string& channel, const std::string& lines) {
    if (who.empty() || who == lastSpeaker(server, channel)) return;
    const std::string line = nextTalkLine(server, lines), other = pickOnlineResident(server, channel);
    sayAsResident(server, who, 0, channel, line);
    if (!other.empty() && other != who && Resident::byId(other).pick(line, kAnsweredOneIn) == 0)
        answer(server, other, channel, kText, line, {}, Speaker::resident);
}

void talkToAll(Call& call) { talkOnChannel(call.server, call.accid, kServerChannel, "world"); }
void talkOnBroadcast(Call& call) {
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

// A resident writes to a random player: a friend if one is online, otherwise a stranger. Strangers only write if no
// other player is online. The resident stays online long enough for an answer. A player who comes back after a long
// time (countLogin) is welcomed at once, or not at all.
void greet(Call& call) {
    constexpr int64_t kAnswerMillis = 10 * 60'000;
    const std::string to = pickOnlinePlayer(call);
    if (to.empty()) return;
    const int64_t now = call.server.now();
    const Json& player = call.server.readAccount(to);
    const auto followsPlayer = [&](const Resident& one) {
        return call.server.readAccount(one.accid())["follows"].contains(to);
    };
    Resident who;
    bool isFriend = false;
    for (int i = 0, first = Resident::byId(call.accid).number; i < kResidents && !isFriend; ++i) {
        const Resident one{(first + i - 1) % kResidents + 1};
        if (!one.isOnline(now) || !one.isOnline(now + kAnswerMillis)) continue;
        isFriend = player["follows"].contains(one.accid()) && followsPlayer(one);
        if (isFriend || !who) who = one;
    }
    if (!who) return;
    const bool isOnlyPlayer = !hasSeveralPlayers(call.server), wasGreeted = player["greeted"].flag(),
               isBack = !wasGreeted && player.has("greeted");
    const int oneIn = isOnlyPlayer && followsPlayer(who) ? kFriendOneIn : kStrangerOneIn;
    const bool speaks =
        (isOnlyPlayer || isFriend) && (!wasGreeted || who.pick("shy " + std::to_string(now), oneIn) == 0);
    const char* lines = followsPlayer(who) ? "friends" : "greetings";
    if (isBack) lines = "back";
    if (speaks || isBack) call.server.account(to).set("greeted", true);
    if (speaks) sayAsResident(call.server, who.accid(), 0, kFriendsChannel, nextTalkLine(call.server, lines), to);
}

// Answers a player's private message. A text that comes again within ten seconds, as from a combo of gifts, is answered
// once.
void answerPlayer(Call& call) {
    constexpr int64_t kSameTextMillis = 10'000;
    const std::string sender = call.params["sendUser"]["accid"].text(), kind = call.params["msgId"].text();
    if (call.params["chatId"].text() != kFriendsChannel || sender == call.accid || Resident::byId(sender)) return;
    const std::string text = call.params["content"][0].text();
    if ((kind == kText || kind == kEmoji) &&
        withinRateLimit(call.server, "answers of " + call.accid + " to " + sender + ": " + text, 1, kSameTextMillis))
        answer(call.server, call.accid, kFriendsChannel, kind, text, sender);
}

Feature talk("talk", [](Handlers& on) {
    on.residentMessage(Messages::GetChatMsg, answerPlayer);
    on.residentHabit(45, talkToAll);
    on.residentHabit(120, talkToFamily);
    on.residentHabit(100, greet);
    on.residentHabit(240, talkOnBroadcast);
});
}  // namespace

std::string nextTalkLine(LocalServer& server, const std::string& list) {
    const Json& lines = table("talk").at(list);
    const int64_t turn = server.shared("talk").addTo(list, 1)[list].integer();
    return lines[int(turn % int64_t(lines.size()))].text();
}

void sayAsResident(LocalServer& server, const std::string& resident, double seconds, const std::string& channel,
                   const std::string& text, const std::string& to) {
    send(server, resident, seconds, channel, kText, text, to);
}

bool hasSeveralPlayers(LocalServer& server) { return server.connectedPlayers().size() > 1; }

std::string pickOnlinePlayer(Call& call) {
    const std::vector<std::string> players = call.server.connectedPlayers();
    if (players.empty()) return {};
    return players[size_t(
        Resident::byId(call.accid).pick("writes " + std::to_string(call.server.now()), int(players.size())))];
}

std::string pickOnlineResident(LocalServer& server, const std::string& channel) {
    std::vector<std::string> online;
    for (int i = 1; i <= kResidents; ++i)
        if (Resident one{i}; one.isOnline(server.now()) && isOnChannel(server, one.accid(), channel))
            online.push_back(one.accid());
    return online.empty() ? ""
                          : online[size_t(Resident{}.pick(channel + std::to_string(server.now()), int(online.size())))];
}

void letResidentAnswer(Call& call, const std::string& channel, const std::string& kind, const std::string& text) {
    // The limit per minute on a channel. Where many players talk, not every line needs an answer.
    constexpr int kMaxAnswers = 60;
    if (!withinRateLimit(call.server, "answers on " + channel, kMaxAnswers, 60'000)) return;
    const std::string resident = pickOnlineResident(call.server, channel);
    if (!resident.empty()) answer(call.server, resident, channel, kind, text);
}
