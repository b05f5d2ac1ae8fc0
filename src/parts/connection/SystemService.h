#pragma once
// SystemService: settings that the game server makes for all players. Also sends and receives features' own messages.

#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/bag/ItemVO.h"

struct ItemShopTab {
    std::string tagName;
    Json shopType;                   // of the shop that the tab shows
    std::vector<int64_t> coinTypes;  // the currencies of the tab; the screen's header shows the first one
};

class SystemModel {
public:
    void decodeFamilySystemConfig(const Json& message);

    // Returns a setting that has no function of its own.
    std::optional<std::string> getValue(const std::string& key) const;
    const std::vector<ItemShopTab>& getTabList() const { return itemShopTabs_; }
    const std::vector<ItemVO>& getFamilyCreateCostItemVo() const { return createCostItemVo_; }
    int getFamilyNameLength() const { return nameLimit_; }
    int getFamilyNoticeLength() const { return noticeLimit_; }
    int getFamilyMaxLevel() const { return maxFamilyLevel_; }
    int getFamilyQuitTime() const { return quiteTime_; }  // hours until a player who has left a family may join another

private:
    std::vector<ItemVO> createCostItemVo_;
    int nameLimit_ = 1, noticeLimit_ = 1;
    int maxFamilyLevel_ = 1, quiteTime_ = 1;
    Json keyValueMap_;  // rows of `key` and `value`
    std::vector<ItemShopTab> itemShopTabs_;
};

namespace SystemService {
inline SystemModel model;
void c2sSystemConfig();

// Sends a feature's own message. `biz` is its kind, `body` is JSON text. Replies and pushes arrive as the event
// GET_COMMON_MSG, with `biz` and `body`.
void c2sSendCommonMsg(const std::string& biz, const std::string& body);
struct BizId {
    static inline const std::string FAMILY_INVITE_LIST = "family_invite_list";
    static inline const std::string FAMILY_INVITE = "family_invite";
    static inline const std::string COMMON_QUERY_USER = "common_query_user";
};
}  // namespace SystemService
