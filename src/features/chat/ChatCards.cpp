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
constexpr int kTries = 6;  // for the list of titles
constexpr double kRetrySeconds = 0.1;

std::map<std::string, ChatPlayer> players;
std::map<std::string, ChatPlayer> strangers;

PD::ResetAtLogin resetState([] {
    players.clear();
    strangers.clear();
    ChatHistory::curTalkBoxId = ChatHistory::defaultTalkBoxId;
    ChatHistory::chatTitleData.clear();
    ChatHistory::curChatTitleData = {};
});
PD::LoginPart part("chat_bubble", [](const Json& data) {
    const Json& bubble = data["chat_bubble"];
    ChatHistory::setChatbubble(bubble.isSet() ? std::optional(int(bubble.integer())) : std::nullopt);
});

void takePlayers(const Json& message) {
    if (message["biz"].text() != SystemService::BizId::COMMON_QUERY_USER) return;
    const Json answer = Json::parse(message["body"].text());
    const Json& players = answer["userInfos"];
    if (!players.exists()) return;
    for (const Json& card : players) ChatHistory::updateChatPlayerInfo(ChatPlayer(card));
    Events::dispatch(TM::GET_PLAYER_INFO_SUCCESS);
}
MainAssist::Service service("ChatCards", [] { registerHandlers({{Messages::RAW_BIZ_REQ, takePlayers}}); });

// Once a run for each player.
void requestPlayer(const std::string& accid) {
    static std::set<std::string> asked;
    if (accid.empty() || accid == PD::user.accid || !asked.insert(accid).second) return;
    SystemService::c2sSendCommonMsg(SystemService::BizId::COMMON_QUERY_USER,
                                    Json{{"userIds", Json::list({accid})}}.dump());
}

// As far as a badge has room for it: cards come from other players.
int levelIn(const Json& told) { return int(std::clamp<int64_t>(told.integer(1), 0, 9999)); }

Json extras() {
    const ChatTitle& title = ChatHistory::curChatTitleData;
    return {
        {"chatTitleData", {{"id", title.id}, {"friendUid", title.friendUid}, {"friendNickName", title.friendNickName}}},
        {"viptqLevel", PD::getVIPLevel()}};
}

void takeTitles(const Json& list) {
    ChatHistory::chatTitleData.clear();
    for (const Json& row : list)
        if (Pictures::frameLoaded("talktitle_" + row["id"].text() + ".png"))
            ChatHistory::chatTitleData.emplace_back(row);
    const auto worn = std::ranges::find(ChatHistory::chatTitleData, true, &ChatTitle::inuse);
    const bool none = worn == ChatHistory::chatTitleData.end();  // its friend is one no more
    if (none && ChatHistory::curChatTitleData.id == ChatTitle().id) return;
    ChatHistory::curChatTitleData = none ? ChatTitle() : *worn;
    ChatHistory::updateSelfInfo();
    Events::dispatch(TM::UPDATE_CHAT_INFO_SHOW, PD::user.accid);
}

void askForTitles(std::function<void()> loaded, int tries, int login) {
    if (login != PD::loginNumber) return;
    Machine::requestMsg("chat_appellation_list", {},
                        [loaded, tries, login](const Reply& reply) {
                            if (!reply.ok()) {
                                if (tries > 1)
                                    SchedulerUtils::scheduleOnce([=] { askForTitles(loaded, tries - 1, login); },
                                                                 kRetrySeconds);
                                return;
                            }
                            takeTitles(reply.data()["list"]);
                            if (loaded) loaded();
                        },
                        {.withAnimi = bool(loaded), .forceCallBack = true});
}
}  // namespace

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

ChatPlayer::ChatPlayer(const Json& card)
    : accid(card["accid"].text()),
      nickname(card["nickname"].text()),
      headUrl(card["headUrl"].text()),
      groupName(card["groupName"].text()),
      headFrame(int(card["headFrame"].integer())),
      dressLv(levelIn(card["dressLv"])),
      talkboxId(int(card["talkboxId"].integer())),
      sex(int(card["sex"].integer(1))),
      groupRole(int(card["groupRole"].integer())),
      charmVal(card["charmVal"].number()),
      updateTime(card["updateTime"].integer()) {}

void ChatPlayer::takeProfile(const Json& profile) {
    nickname = profile["nickname"].text();
    headUrl = profile["figure_url"].text();
    headFrame = int(profile["picFrameId"].integer());
    dressLv = levelIn(profile["dress_lv"]);
    talkboxId = int(profile["chat_bubble"].integer());
    sex = int(profile["sex"].integer(1));
    charmVal = profile["charm_value"].number();
}

namespace ChatHistory {
void updateChatPlayerInfo(ChatPlayer player, bool force) {
    if (player.nickname.empty()) return requestPlayer(player.accid);
    auto known = players.find(player.accid);
    const bool stranger = known == players.end();
    if (!stranger && !force && player.updateTime <= known->second.updateTime) return;
    const Json more = Json::parse(player.groupName);
    if (more.isObject()) {
        player.chatTitleData = ChatTitle(more["chatTitleData"]);
        player.viptqLevel = int(more["viptqLevel"].integer());
    } else if (!stranger) {
        player.chatTitleData = known->second.chatTitleData;
        player.viptqLevel = known->second.viptqLevel;
    }
    players[player.accid] = std::move(player);
}

bool knowsPlayer(const std::string& accid) { return players.contains(accid); }

const ChatPlayer& getPlayerInfo(const std::string& accid) {
    if (auto known = players.find(accid); known != players.end()) return known->second;
    requestPlayer(accid);
    auto [stranger, isNew] = strangers.try_emplace(accid);
    if (isNew) {
        stranger->second.accid = accid;
        stranger->second.nickname = LG::chat::unknowPlayer;
        stranger->second.headFrame = int(PM.defaultPicFrameId);
        stranger->second.talkboxId = defaultTalkBoxId;
    }
    return stranger->second;
}

// --- The player's own

Json getSelfInfo() {
    return {{"accid", PD::user.accid},      {"nickname", PD::user.nick},
            {"headUrl", PD::user.headUrl},  {"headFrame", std::to_string(PD::user.picFrameId)},
            {"dressLv", PD::user.dressLv},  {"talkboxId", curTalkBoxId},
            {"sex", PD::user.sex},          {"charmVal", PD::user.charmVal},
            {"groupName", extras().dump()}, {"updateTime", Clock::seconds()}};
}

void updateSelfInfo() { updateChatPlayerInfo(ChatPlayer(getSelfInfo())); }

void setChatbubble(std::optional<int> id) {
    curTalkBoxId = id.value_or(defaultTalkBoxId);
    updateSelfInfo();
}

void reqChatAppellationList(std::function<void()> loaded) { askForTitles(std::move(loaded), kTries, PD::loginNumber); }

void setChatTitleId(int64_t id) {
    const ChatTitle* chosen = nullptr;
    for (ChatTitle& title : chatTitleData) {
        title.inuse = title.id == id;
        if (title.inuse) chosen = &title;
    }
    if (!chosen) return;
    curChatTitleData = *chosen;
    updateSelfInfo();
    Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", chatMsgType::UpdateUserInfo}, {"content", ""}});
}
}  // namespace ChatHistory
