#pragma once
// What the chat asks the server for besides its messages.

#include <string>
#include <vector>

#include "src/features/chat/ChatHistory.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/requests/Loading.h"

namespace ChatHistory {
inline Json redEnvelopeShopDataList;  // absent until loaded
}

namespace AM {
// The profiles of conversation partners, ten at a time, once a login. What the server twice leaves out is given up.
void getUserInfos(const std::vector<std::string>& ids);
void getRedEnvelopeShopList(Loaded callback = {});
PlayerCard chatCard(const std::string& accid);  // avatar, name and dress level, as the chat knows them
void showEnvelopeSender(const ByName& panel, const std::string& accid);  // "head" and "name"
void chatWith(ChatPlayer player);   // opens the chat at this friend, who may be a new one
void openChatPanel(int groupType);  // over the screen that is open, at one of ChatHistory::chatGroupType
}  // namespace AM
