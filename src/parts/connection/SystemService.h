#pragma once
// SystemService: what the game server configures for everybody, and the business channel, on which features talk to it
// in messages of their own.

#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/bag/ItemVO.h"

struct ItemShopTab {
    std::string tagName;             // its title
    Json shopType;                   // which shop it asks for
    std::vector<int64_t> coinTypes;  // the currencies that it shows; the first one in the header
};

class SystemModel {
public:
    void decodeFamilySystemConfig(const Json& message);

    std::optional<std::string> getValue(const std::string& key) const;  // of the other settings
    const std::vector<ItemShopTab>& getTabList() const { return itemShopTabs_; }
    const std::vector<ItemVO>& getFamilyCreateCostItemVo() const { return createCostItemVo_; }
    int getFamilyNameLength() const { return nameLimit_; }
    int getFamilyNoticeLength() const { return noticeLimit_; }
    int getFamilyMaxLevel() const { return maxFamilyLevel_; }
    int getFamilyQuitTime() const { return quiteTime_; }  // hours between two families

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

// A message of a feature's own, both ways: `body` is JSON text. Answers and pushes come as the event GET_COMMON_MSG,
// with `biz` and `body`.
void c2sSendCommonMsg(const std::string& biz, const std::string& body);
struct BizId {
    static inline const std::string FAMILY_INVITE_LIST = "family_invite_list";
    static inline const std::string FAMILY_INVITE = "family_invite";
    static inline const std::string COMMON_QUERY_USER = "common_query_user";
};
}  // namespace SystemService
