#pragma once
// ReqMg: the table of links (res/tables/links.json). It has a row for each HTTP request and each action of the phone.

#include <string>

#include "engine/io/Json.h"

struct LinkRow {
    std::string url;  // empty for an action of the phone
    bool encryptRequest = true, decryptResult = true;
    std::string mehodName = "nativeRequest_v2";
    bool isRemove = true;   // false: the phone may answer any number of times
    std::string choiceKey;  // the setting that the request changes, such as "skin"; only the latest choice counts
    int extraEncryptType = 0;
    // The loading overlay's look (LoadPara), and its kind: 2 is for ads (LoadMg2).
    int loadType = 0, loadAniType = 1;
    std::string defaultDatas;   // used as the reply if the request isn't sent
    std::string privateFields;  // fields that logs must mask, separated by spaces: "name account"
};

namespace ReqMg {
void load();
const LinkRow* getPlatformCallData(const std::string& linkName);  // null if the table has no such link
Json getPublicParameter();                                        // for the desktop's test account
}  // namespace ReqMg
