/*
 * Loads the lists of followed players, fans and invitable friends, and follows or unfollows a
 * player. The three paged lists share one path: a getter picks its PagedList, turns the stored
 * cursor into parameters and hands both to loadPage. Resetting at login empties these lists, and
 * the login parts run the getters for page 1. A successful follow or unfollow doesn't edit the
 * stored lists; it dispatches UPDATE_FOLLOWS with the accid and the new state.
 */
#include "src/features/friends/Friends.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/PlayerTexts.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] {
    PD::friendAttenListData = PD::friendFansListData = PD::teamFriendsListData = {};
    PD::friendsAttentionList = {};
});
PD::LoginPart parts[] = {{"friendAttentionList", [](const Json&) { AM::getAttentionList(); }},
                         {"friendFansList", [](const Json&) { AM::getFansList(); }},
                         {"teamFriendsList", [](const Json&) { AM::getTeamFriendsList(); }}};

// The next page starts where the server's last page ended.
Json cursorFor(const PagedList& list, int page) {
    // Page 1 ignores the stored cursor, so a reload starts from the top. Pages 2 and 5 would get
    // the same cursor, so pages have to be requested in order.
    if (page <= 1) return {{"fans_type", 0}, {"offset", 0}};
    return {{"fans_type", list.fans_type}, {"offset", list.offset}};
}
}  // namespace

namespace AM {
void getAttentionList(int page, PageLoaded callback) {
    PagedList& list = PD::friendAttenListData;
    loadPage(list, "friendAttentionList", cursorFor(list, page), page, std::move(callback));
}
void getFansList(int page, PageLoaded callback) {
    PagedList& list = PD::friendFansListData;
    loadPage(list, "friendFansList", cursorFor(list, page), page, std::move(callback));
}
void getTeamFriendsList(int page, PageLoaded callback, bool isBlackHole) {
    PagedList& list = PD::teamFriendsListData;
    // One list and one cursor serve both values of isBlackHole, so later pages have to pass the
    // same value as page 1 did.
    Json params = cursorFor(list, page).set("isBlackHole", int(isBlackHole));
    loadPage(list, "teamFriendsList", std::move(params), page, std::move(callback),
             [] { Events::dispatch(TM::UPDATE_TEAM_FRIEND_LIST); });
}

void getAttentionAllList(std::function<void()> callback) {
    Machine::requestMsg("friendAttentionAllList", Json::object(), [callback](const Reply& reply) {
        // After a failure the previous list stays and the callback isn't called.
        if (!reply.ok()) return;
        PD::friendsAttentionList = reply.data()["list"];
        if (callback) callback();
    });
}

void reqAttentionTarget(const std::string& accid, std::function<void()> callback) {
    // Read before the move below, which leaves `callback` unspecified; the request options still
    // need the answer.
    const bool hasCallback = bool(callback);
    auto onReply = [accid, callback = std::move(callback)](const Reply& reply) {
        if (reply.ok()) Events::dispatch(TM::UPDATE_FOLLOWS, Json{{"accid", accid}, {"on", true}});
        if (!callback) return;
        TipMg::showTip(reply.ok() ? LG::attenSuccess : reply.message());
        if (reply.ok()) callback();
    };
    Machine::requestMsg("attentionTarget", {{"oid", accid}}, onReply, {.withAnimi = hasCallback});
}
void reqCancelAttentionTarget(const std::string& accid, std::function<void()> callback) {
    Machine::requestMsg("cancelAttentionTarget", {{"oid", accid}}, [accid, callback](const Reply& reply) {
        // A refusal shows its message even without a callback, unlike in reqAttentionTarget.
        if (!reply.ok()) return TipMg::showTip(reply.message());
        Events::dispatch(TM::UPDATE_FOLLOWS, Json{{"accid", accid}, {"on", false}});
        if (callback) callback();
    });
}
}  // namespace AM
