#pragma once
// Stores followed players, fans, and friends who can be invited. Long lists are loaded page by page.

#include <functional>
#include <string>

#include "src/parts/requests/Loading.h"

namespace PD {
inline PagedList friendAttenListData, friendFansListData;  // followed players, fans
inline PagedList teamFriendsListData;                      // for invitations to team rooms and the black hole
inline Json friendsAttentionList;                          // all followed players at once, for the results screens
}  // namespace PD

namespace AM {
void getAttentionList(int curPage = 1, PageLoaded callback = {});
void getFansList(int curPage = 1, PageLoaded callback = {});
// Without a callback, UPDATE_TEAM_FRIEND_LIST is dispatched when the page has arrived.
void getTeamFriendsList(int curPage = 1, PageLoaded callback = {}, bool isBlackHole = false);
void getAttentionAllList(std::function<void()> callback = {});

// With a callback, a toast shows the result. `callback` is called only on success.
void reqAttentionTarget(const std::string& accid, std::function<void()> callback = {});
void reqCancelAttentionTarget(const std::string& accid, std::function<void()> callback = {});
}  // namespace AM
