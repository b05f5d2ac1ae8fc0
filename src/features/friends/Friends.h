#pragma once
// PD: whom the player follows, the fans, and the friends that can be invited. Long lists come page by page.

#include <functional>
#include <string>

#include "src/parts/requests/Loading.h"

namespace PD {
inline PagedList friendAttenListData, friendFansListData;  // followed players, fans
inline PagedList teamFriendsListData;                      // whom team rooms and the black hole may invite
inline Json friendsAttentionList;                          // all followed players at once, for the results screens
}  // namespace PD

namespace AM {
void getAttentionList(int curPage = 1, PageLoaded callback = {});
void getFansList(int curPage = 1, PageLoaded callback = {});
// Without a callback, UPDATE_TEAM_FRIEND_LIST tells of the page.
void getTeamFriendsList(int curPage = 1, PageLoaded callback = {}, bool isBlackHole = false);
void getAttentionAllList(std::function<void()> callback = {});

// With a callback the player is told how it went.
void reqAttentionTarget(const std::string& accid, std::function<void()> callback = {});
void reqCancelAttentionTarget(const std::string& accid, std::function<void()> callback = {});
}  // namespace AM
