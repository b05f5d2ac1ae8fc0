#pragma once
// ReqMg: the link table. Every HTTP request and every shell action has a row, by link name, in res/tables/links.json.

#include <string>

#include "engine/io/Json.h"

struct LinkRow {
    std::string url;  // empty for a shell action
    bool encryptRequest = true, decryptResult = true;
    std::string mehodName = "nativeRequest_v2";
    bool isRemove = true;   // false: answers any number of times
    std::string choiceKey;  // what it sets; another choice of the same takes its place
    int extraEncryptType = 0;
    int loadType = 0, loadAniType = 1;
    std::string defaultDatas;   // the reply where nothing is sent
    std::string privateFields;  // what no log shows, with blanks between: "name account"
};

namespace ReqMg {
void load();
const LinkRow* getPlatformCallData(const std::string& linkName);  // null for a name that the table lacks
Json getPublicParameter();                                        // the desktop's test parameters, afresh
}  // namespace ReqMg
