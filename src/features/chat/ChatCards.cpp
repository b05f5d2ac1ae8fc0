/*
 * Keeps one card per player and the player's own titles. Cards enter through updateChatPlayerInfo,
 * which drops those that aren't newer, and getPlayerInfo reads them, or hands out a placeholder
 * and asks the server. The answer comes back through storePlayers, which stores the cards and then
 * tells listeners. The player's own card takes the same way: a change sets curTalkBoxId or
 * curChatTitleData first, then updateSelfInfo builds a card from them and from PD::user.
 */
#include "src/features/chat/ChatCards.h"

#include <algorithm>
#include <map>
#include <set>

#include "engine/base/Clock.h"
#include "engine/draw/Pictures.h"
#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/shop/Vip.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/requests/Machine.h"
#include "src/player/ChatEntry.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int kMaxTitleRequests = 6;
constexpr double kRetrySeconds = 0.1;

std::map<std::string, ChatPlayer> players;
// Kept apart from `players`, so that knowsPlayer stays false for them and the first real card
// counts as new.
std::map<std::string, ChatPlayer> placeholders;

PD::ResetAtLogin resetState([] {
    players.clear();
    placeholders.clear();
    ChatHistory::curTalkBoxId = ChatHistory::defaultTalkBoxId;
    ChatHistory::chatTitleData.clear();
    ChatHistory::curChatTitleData = {};
});
PD::LoginPart part("chat_bubble", [](const Json& data) {
    const Json& bubble = data["chat_bubble"];
    ChatHistory::setChatbubble(bubble.isSet() ? std::optional(int(bubble.integer())) : std::nullopt);
});

void storePlayers(const Json& message) {
    if (message["biz"].text() != SystemService::BizId::COMMON_QUERY_USER) return;
    // The body is itself JSON inside a text, so it needs a parse of its own.
    const Json reply = Json::parse(message["body"].text());
    const Json& cards = reply["userInfos"];
    if (!cards.exists()) return;
    for (const Json& card : cards) ChatHistory::updateChatPlayerInfo(ChatPlayer(card));
    // Dispatched once, after the loop, so that listeners find all cards of the reply stored.
    Events::dispatch(TM::GET_PLAYER_INFO_SUCCESS);
}
MainAssist::Service service("ChatCards", [] { registerHandlers({{Messages::RAW_BIZ_REQ, storePlayers}}); });

// Requests a card from the server, but each one only once per run.
void requestPlayer(const std::string& accid) {
    static std::set<std::string> requested;
    // The insertion comes last, so an empty id or the player's own isn't recorded. The set also
    // ends a possible loop: a reply whose card has no name leads back here through
    // updateChatPlayerInfo, and isn't requested again.
    if (accid.empty() || accid == PD::user.accid || !requested.insert(accid).second) return;
    SystemService::c2sSendCommonMsg(SystemService::BizId::COMMON_QUERY_USER,
                                    Json{{"userIds", Json::list({accid})}}.dump());
}

// Limited to what a badge has room for, because cards come from other players.
int dressLevelFrom(const Json& value) { return int(std::clamp<int64_t>(value.integer(1), 0, 9999)); }

// The field `groupName` of a card, as JSON.
Json titleAndVipLevel() {
    const ChatTitle& title = ChatHistory::curChatTitleData;
    return {
        {"chatTitleData", {{"id", title.id}, {"friendUid", title.friendUid}, {"friendNickName", title.friendNickName}}},
        {"viptqLevel", PD::getVIPLevel()}};
}

void storeTitles(const Json& list) {
    ChatHistory::chatTitleData.clear();
    // Titles whose picture isn't loaded are skipped, and then can't be found as the worn one below
    // either.
    for (const Json& row : list)
        if (Pictures::isFrameLoaded("talktitle_" + row["id"].text() + ".png"))
            ChatHistory::chatTitleData.emplace_back(row);
    const auto worn = std::ranges::find(ChatHistory::chatTitleData, true, &ChatTitle::inuse);
    const bool noTitle = worn == ChatHistory::chatTitleData.end();  // none was chosen, or its friendship has ended
    // No title before and none now: the card is unchanged, and neither a store nor an event is
    // needed.
    if (noTitle && ChatHistory::curChatTitleData.id == ChatTitle().id) return;
    ChatHistory::curChatTitleData = noTitle ? ChatTitle() : *worn;
    ChatHistory::updateSelfInfo();
    Events::dispatch(TM::UPDATE_CHAT_INFO_SHOW, PD::user.accid);
}

void requestTitles(std::function<void()> onLoaded, int attempts, int loginNumber) {
    if (loginNumber != PD::loginNumber) return;
    auto retry = [=] { requestTitles(onLoaded, attempts - 1, loginNumber); };
    Machine::requestMsg("chat_appellation_list", {},
                        [retry, onLoaded, attempts](const Reply& reply) {
                            if (reply.ok()) {
                                storeTitles(reply.data()["list"]);
                                if (onLoaded) onLoaded();
                            } else if (attempts > 1) {
                                SchedulerUtils::scheduleOnce(retry, kRetrySeconds);
                            }
                        },
                        {.withAnimi = bool(onLoaded), .forceCallBack = true});
}
}  // namespace

// The server sends the time left, which is turned into a fixed end time here. Rows from
// `groupName` hold just the id and the friend, so the other fields get their fallback values.
ChatTitle::ChatTitle(const Json& row)
    : id(row["id"].integer()),
      friendUid(row["friendUid"].text()),
      friendNickName(row["friendNickName"].text()),
      name(row["name"].text()),
      getWay(row["getWay"].text()),
      owned(row["owned"].flag()),
      inuse(row["inuse"].flag()),
      endTime(PD::deadlineIn(row["surplus_time"].integer(-1))),
      dressNum(row["dressNum"].integer()) {}

// Leaves chatTitleData and viptqLevel at their defaults; updateChatPlayerInfo fills them from
// `groupName`.
ChatPlayer::ChatPlayer(const Json& card)
    : accid(card["accid"].text()),
      nickname(card["nickname"].text()),
      headUrl(card["headUrl"].text()),
      groupName(card["groupName"].text()),
      headFrame(int(card["headFrame"].integer())),
      dressLv(dressLevelFrom(card["dressLv"])),
      talkboxId(int(card["talkboxId"].integer())),
      sex(int(card["sex"].integer(1))),
      groupRole(int(card["groupRole"].integer())),
      charmVal(card["charmVal"].number()),
      updateTime(card["updateTime"].integer()) {}

// Leaves accid, groupName, the title and updateTime alone. A copy of a known card changed this way
// is thus no newer than the stored one, and needs `force` to be stored.
void ChatPlayer::applyProfile(const Json& profile) {
    nickname = profile["nickname"].text();
    headUrl = profile["figure_url"].text();
    headFrame = int(profile["picFrameId"].integer());
    dressLv = dressLevelFrom(profile["dress_lv"]);
    talkboxId = int(profile["chat_bubble"].integer());
    sex = int(profile["sex"].integer(1));
    charmVal = profile["charm_value"].number();
}

namespace ChatHistory {
void updateChatPlayerInfo(ChatPlayer player, bool force) {
    // Comes before the other checks, so even `force` can't store a card without a name.
    if (player.nickname.empty()) return requestPlayer(player.accid);
    auto known = players.find(player.accid);
    const bool isNew = known == players.end();
    // An equal time isn't newer: with 100 known, a card of 100 is dropped and one of 101 is
    // stored.
    if (!isNew && !force && player.updateTime <= known->second.updateTime) return;
    const Json extras = Json::parse(player.groupName);
    if (extras.isObject()) {
        player.chatTitleData = ChatTitle(extras["chatTitleData"]);
        player.viptqLevel = int(extras["viptqLevel"].integer());
    } else if (!isNew) {
        player.chatTitleData = known->second.chatTitleData;
        player.viptqLevel = known->second.viptqLevel;
    }
    // The key is still intact here, as the move happens only in the assignment itself, after the
    // lookup.
    players[player.accid] = std::move(player);
}

bool knowsPlayer(const std::string& accid) { return players.contains(accid); }

// The reference points into a map, so adding other players doesn't invalidate it, but the reset at
// login does. One to a placeholder keeps showing the placeholder after the real card arrives; call
// again to get the card.
const ChatPlayer& getPlayerInfo(const std::string& accid) {
    if (auto known = players.find(accid); known != players.end()) return known->second;
    requestPlayer(accid);
    auto [placeholder, isNew] = placeholders.try_emplace(accid);
    if (isNew) {
        placeholder->second.accid = accid;
        placeholder->second.nickname = LG::chat::unknowPlayer;
        placeholder->second.headFrame = int(PM.defaultPicFrameId);
        placeholder->second.talkboxId = defaultTalkBoxId;
    }
    return placeholder->second;
}

// --- The player's own card

Json getSelfInfo() {
    // Uses the field names that the constructor of ChatPlayer reads, because updateSelfInfo passes
    // the result straight to it.
    return {{"accid", PD::user.accid},
            {"nickname", PD::user.nick},
            {"headUrl", PD::user.headUrl},
            {"headFrame", std::to_string(PD::user.picFrameId)},
            {"dressLv", PD::user.dressLv},
            {"talkboxId", curTalkBoxId},
            {"sex", PD::user.sex},
            {"charmVal", PD::user.charmVal},
            {"groupName", titleAndVipLevel().dump()},
            {"updateTime", Clock::seconds()}};
}

void updateSelfInfo() { updateChatPlayerInfo(ChatPlayer(getSelfInfo())); }

void setChatbubble(std::optional<int> id) {
    curTalkBoxId = id.value_or(defaultTalkBoxId);
    updateSelfInfo();
}

void reqChatAppellationList(std::function<void()> onLoaded) {
    // The login number is taken now, so that later retries can be compared with it.
    requestTitles(std::move(onLoaded), kMaxTitleRequests, PD::loginNumber);
}

void setChatTitleId(int64_t id) {
    const ChatTitle* chosen = nullptr;
    for (ChatTitle& title : chatTitleData) {
        title.inuse = title.id == id;
        if (title.inuse) chosen = &title;
    }
    if (!chosen) return;
    // A copy, so the worn title outlasts a reload, which clears chatTitleData. It must be set
    // before updateSelfInfo, which reads it for the new card.
    curChatTitleData = *chosen;
    updateSelfInfo();
    Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", chatMsgType::UpdateUserInfo}, {"content", ""}});
}
}  // namespace ChatHistory
