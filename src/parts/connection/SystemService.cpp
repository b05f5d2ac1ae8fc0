/*
 * Requests the server's settings once the game is connected, keeps them in SystemService::model,
 * and carries features' own messages. The request and its reply share the id CONF_SETTING; the
 * reply is decoded into the model, which screens read through its getters. Features' messages
 * aren't decoded here: replies and pushes both go out as the event GET_COMMON_MSG, and the
 * listeners tell them apart by `biz`.
 */
#include "src/parts/connection/SystemService.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/parts/connection/SocketClient.h"

namespace {
constexpr int kConnectOrder = 40;  // once connected, after the bag, the family and the red dots

ItemShopTab tabOf(const Json& row) {
    ItemShopTab tab{row["tagName"].text(), row["shopType"], {}};
    for (const Json& coin : row["coinTypes"]) tab.coinTypes.push_back(coin.integer());
    return tab;
}

void tellFeatures(const Json& message) { Events::dispatch(TM::GET_COMMON_MSG, message); }

MainAssist::Service service("SystemService", [] {
    // Puts the defaults back, with limits of 1 and no tabs, so that nothing stays from an earlier
    // start of the service.
    SystemService::model = {};
    registerHandlers({{Messages::CONF_SETTING,
                       [](const Json& message) { SystemService::model.decodeFamilySystemConfig(message); }, "系统配置"},
                      {Messages::RAW_BIZ_REQ, tellFeatures, "通用业务响应"},
                      {Messages::RAW_BIZ_PUSH, tellFeatures, "通用业务推送"}});
});
MainAssist::OnGameConnected connected(kConnectOrder, SystemService::c2sSystemConfig);
}  // namespace

void SystemModel::decodeFamilySystemConfig(const Json& message) {
    const Json& family = message["familyConfig"];
    // Without `familyConfig` the whole message is dropped, including `others` and the shop tabs,
    // and the model keeps its former values.
    if (!family.isSet()) return AM::printLog("云控配置错误");
    createCostItemVo_ = ItemVO::decodeList(family["createCost"]);
    nameLimit_ = int(family["nameLimit"].integer());
    noticeLimit_ = int(family["noticeLimit"].integer());
    quiteTime_ = int(family["quiteTime"].integer());
    maxFamilyLevel_ = int(family["maxFamilyLevel"].integer());
    keyValueMap_ = message["others"];
    // The rows below are appended, so a second reply would double the tabs without this.
    itemShopTabs_.clear();
    for (const Json& row : message["itemShopTabs"]) itemShopTabs_.push_back(tabOf(row));
}

// Searches from the front, so the first of two rows with the same key wins. An unknown key gives
// an empty optional, which differs from a known key with an empty text.
std::optional<std::string> SystemModel::getValue(const std::string& key) const {
    for (const Json& row : keyValueMap_) {
        if (row["key"].text() == key) return row["value"].text();
    }
    return {};
}

namespace SystemService {
void c2sSystemConfig() { SocketClient::sendData({.key = Messages::CONF_SETTING, .tip = "请求系统配置"}); }

void c2sSendCommonMsg(const std::string& biz, const std::string& body) {
    SocketClient::sendData(
        {.key = Messages::RAW_BIZ_REQ, .value = {{"biz", biz}, {"body", body}}, .tip = "通用业务请求"});
}
}  // namespace SystemService
