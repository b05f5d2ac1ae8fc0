/*
 * Downloads the profiles of chat partners in batches, copies stored profiles into player cards,
 * and opens the chat on a chosen friend. The login part below hands the private chat list to
 * getUserInfos, which fills the shared `loading` state; from there requestNext and
 * handleBatchReply call each other, with one batch under way at a time, until the queue is empty.
 * What arrives goes into ChatHistory, where chatCard reads it back.
 */
#include "src/screens/chat/ChatProfiles.h"

#include <algorithm>
#include <deque>
#include <map>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/shop/Shop.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr size_t kBatchSize = 10;
constexpr double kRetrySeconds = 2;
constexpr int kMaxOmissions = 2;

// The state of `getUserInfos`, which loads the profiles once per login.
struct ProfileLoading {
    std::deque<std::string> queue;
    std::map<std::string, int> omissions;
    // `running` stays true between batches and during the pause after a failed reply, so that a
    // second call can't start a parallel chain.
    bool running = false, finished = false;
    int login = 0;
} loading;

PD::ResetAtLogin resetState([] {
    loading = {};
    ChatHistory::redEnvelopeShopDataList = {};
});
PD::LoginPart part("redEnvelopeShop", [](const Json&) {
    AM::getRedEnvelopeShopList();
    // An empty list would go straight to `finished` in requestNext and block later calls during
    // this login.
    if (!ChatHistory::privateChatList.empty()) AM::getUserInfos(ChatHistory::privateChatList);
});

void storeProfile(const Json& profile) {
    ChatPlayer player;
    player.applyProfile(profile);
    player.accid = profile["accid"].text();
    const Json title{{"id", profile["appellationId"]},
                     {"friendUid", profile["friendUid"]},
                     {"friendNickName", profile["friendNickName"]}};
    player.groupName = Json{{"chatTitleData", title}}.dump();
    player.updateTime = Clock::seconds();
    ChatHistory::updateChatPlayerInfo(std::move(player), true);
}

void requestNext();

void handleBatchReply(const Reply& reply, std::vector<std::string> batch) {
    if (!reply.ok()) {
        // If the login number has changed by the time the timer fires, this chain ends here
        // instead of taking ids from the new login's queue.
        SchedulerUtils::scheduleOnce(
            [login = loading.login] {
                if (login == PD::loginNumber) requestNext();
            },
            kRetrySeconds);
        return;
    }
    for (const Json& profile : reply.data()["userList"]) {
        storeProfile(profile);
        // What is left in `batch` afterwards are the ids that the server omitted. The parameter is
        // a copy, so it can be used up.
        std::erase(batch, profile["accid"].text());
    }
    // The first omission counts 1 < 2 and puts the id at the end of the queue again; the second
    // counts 2 and drops it, so ids that the server never returns can't keep the requests going.
    for (const std::string& id : batch)
        if (++loading.omissions[id] < kMaxOmissions) loading.queue.push_back(id);
    requestNext();
}

void requestNext() {
    if (loading.queue.empty()) {
        loading.running = false;
        loading.finished = true;
        return;
    }
    // With 23 ids the batches hold 10, 10 and 3. The ids are copied before the erase, which makes
    // `end` invalid.
    const auto end = loading.queue.begin() + std::ptrdiff_t(std::min(kBatchSize, loading.queue.size()));
    std::vector<std::string> batch(loading.queue.begin(), end);
    loading.queue.erase(loading.queue.begin(), end);
    std::string ids;
    for (const std::string& id : batch) ids += (ids.empty() ? "" : ",") + id;
    Machine::requestMsg("get_user_info", {{"userIds", ids}},
                        [batch](const Reply& reply) { handleBatchReply(reply, batch); },
                        {.withAnimi = false, .forceCallBack = true});
}
}  // namespace

namespace AM {
void getUserInfos(const std::vector<std::string>& ids) {
    const bool isDesktop = shell().platform() == Platform::windows;  // the desktop app loads no profiles
    if (loading.finished || loading.running || isDesktop) return;
    // The assignment also clears `omissions`. `running` is set before requestNext, which resets it
    // if the queue is empty.
    loading = {.queue = {ids.begin(), ids.end()}, .running = true, .login = PD::loginNumber};
    requestNext();
}

void getRedEnvelopeShopList(Loaded callback) {
    loadData(
        "shopList", {{"showId", int(redEnvelopeShop)}},
        [](const Json& data) { ChatHistory::redEnvelopeShopDataList = data["list"]; }, std::move(callback));
}

PlayerCard chatCard(const std::string& accid) {
    const ChatPlayer& known = ChatHistory::getPlayerInfo(accid);
    PlayerCard card;
    card.accid = accid;
    card.nickname = known.nickname;
    card.headUrl = known.headUrl;
    card.picFrameId = known.headFrame;
    card.dressLv = known.dressLv;
    card.sex = known.sex;
    return card;
}

void showEnvelopeSender(const ByName& panel, const std::string& accid) {
    const PlayerCard card = chatCard(accid);
    showHead(panel.node("head"), card);
    panel.setText("name", fmtStrByte(card.nickname) + LG::chat::someBodySendhB);
}

void chatWith(ChatPlayer player) {
    // Copied first, because `player` is moved from below while the id is still needed.
    const std::string accid = player.accid;
    if (!ChatHistory::isPartner(accid) || accid == PD::user.accid) return;
    if (!ChatHistory::knowsPlayer(accid)) {
        ChatHistory::getPlayerInfo(accid);  // requests the player's full card
        player.updateTime = Clock::seconds();
        ChatHistory::updateChatPlayerInfo(std::move(player));
    }
    // The list entry and the current id are set before the panel opens, since its arguments name
    // only the group and not the friend.
    ChatHistory::updatePrivateChatList(accid);
    ChatHistory::setPrivateCurChatId(accid);
    Events::dispatch(TM::UPDATE_CHAT_CLOSE_CHAT);
    openChatPanel(ChatHistory::chatGroupType::Private);
}

void openChatPanel(int groupType) {
    // Two open chats would send each message twice.
    if (Node* open = MainScene::root()->child("ChatPanel")) open->remove();
    Panels::open("ChatPanel", {{"selIndex", groupType}}, MainScene::root());
}
}  // namespace AM
