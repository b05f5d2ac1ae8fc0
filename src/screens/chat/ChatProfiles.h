#pragma once
// Loads what the chat needs from the server besides its messages, and opens the chat.

#include <string>
#include <vector>

#include "src/features/chat/ChatHistory.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/requests/Loading.h"

namespace ChatHistory {
inline Json redEnvelopeShopDataList;  // list of red envelopes for sale; absent until loaded
}

namespace AM {
// Loads the profiles of conversation partners, ten at a time and once per login. A player whom the server omits twice
// is skipped.
void getUserInfos(const std::vector<std::string>& ids);
void getRedEnvelopeShopList(Loaded callback = {});
PlayerCard chatCard(const std::string& accid);  // avatar, name and dress level from the chat's own data
void showEnvelopeSender(const ByName& panel, const std::string& accid);  // fills "head" and "name"
void chatWith(ChatPlayer player);   // opens the chat with this friend, who may be new
void openChatPanel(int groupType);  // over the current screen; `groupType`: a ChatHistory::chatGroupType
}  // namespace AM
