/*
 * Defines the lists of texture sheets and the two functions that change settings at run time.
 * loadLocal replaces the fields that a file contains, while useServer overwrites the host and all
 * server and gateway addresses. Both set `host`, so the later call wins; loadLocal doesn't touch
 * the gateways.
 */
#include "src/base/settings/Setting.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Json.h"
#include "src/base/settings/Version.h"

namespace SET {
// A const at namespace level is private to its file by default. The extern declaration in the
// header is what makes these lists visible to others.
const std::vector<std::string> loadForeverImage{
    "common/skin_head",       "common/skin_head_dl", "common/skin_head_dl_2", "common/skinLevel",
    "common/skinLevel_dl",    "common/prop",         "common/prop_dl",        "common/giftIcon",
    "common/giftIcon_dl",     "common/headBoxIcon",  "common/headBoxIcon_dl", "common/chIcon",
    "common/chIcon_dl",       "common/headIcon",     "common/headIcon_dl",    "common/pendantIcon",
    "common/pendantIcon_dl",  "common/dressIcon",    "common/dressIcon_dl",   "common/dwIcon",
    "common/vipIcon",         "fight/fight_food",    "fight/fight_food_dl",   "fight/fight_pendant",
    "fight/fight_pendant_dl", "fight/fight_skin",    "fight/fight_skin_dl",   "fight/fight_skin_dl2",
    "fight/fight_skin_test"};

const std::vector<std::string> loadHallImage{"skinshop/skin/skin_dl", "manghe/manghe_dl", "getSkin/getSkin_dl",
                                             "chat/chatTitle/chatTitle", "chat/chatTitle/chatTitle_dl"};

// The numbers are FightMode values: kill_tip is for team, endless and dj (1, 2, 3), fight_notice
// for team (1), and survival_prop for survival (4).
const std::vector<FightSheet> loadFightImage{{"getSkin/getSkin_dl", {}},  {"fight/fight_eff", {}},
                                             {"fight/fight_ui", {}},      {"fight/kill_tip", {1, 2, 3}},
                                             {"fight/fight_notice", {1}}, {"fight/survival_prop", {4}}};

std::vector<std::string> loadhd_element(int mapId) {
    switch (mapId) {
        case 11:
            return {"fight/hd_element"};
        case 12:
            return {"fight/hd_element_dl2"};
        case 13:
            return {"fight/hd_element_dl3"};
        // A new map gets all three sheets until it has a case of its own.
        default:
            return {"fight/hd_element", "fight/hd_element_dl2", "fight/hd_element_dl3"};
    }
}

void loadLocal(const std::string& file) {
    auto text = Files::read(file);
    if (!text) return;
    int line = 1;
    Json local = Json::parse(*text, &line);
    // No setting has been changed up to here, so a broken file leaves them all as they were.
    if (!local.isObject()) {
        return Log::warn(file + ":" + std::to_string(line) + ": not a JSON object, so the file is ignored");
    }
    const Json& user = local["testUserData"];
    // Each read passes the current value as its default, which is how missing fields stay
    // unchanged.
    testUserData.isTest = user["isTest"].flag(testUserData.isTest);
    testUserData.appver = user["appver"].text(testUserData.appver);
    testUserData.accid = user["accid"].text(testUserData.accid);
    testUserData.lt = user["lt"].text(testUserData.lt);
    testUserData.invitecode = user["invitecode"].text(testUserData.invitecode);
    testUserData.isEncrypt = user["isEncrypt"].text(testUserData.isEncrypt);
    host = local["host"].text(host);
    MainConfig::gameVersionServer = int(local["serverVersion"].integer(MainConfig::gameVersionServer));
}

void useServer(const std::string& webUrl, const std::string& ip, int gamePort, int chatPort) {
    host = webUrl;
    // The test and the release entry become equal, so `serverSel` and `serverChatSel` make no
    // difference afterwards.
    for (Server& entry : server) entry = {ip, gamePort};
    for (Server& entry : serverChat) entry = {ip, chatPort};
    // Puts the new host before the old path, which starts at "/ferrule/", so `webUrl` should not
    // end in a slash. Repeated calls work because the path survives. An address without
    // "/ferrule/" would make substr throw.
    for (std::string& address : gateway) address = host + address.substr(address.find("/ferrule/"));
}
}  // namespace SET
