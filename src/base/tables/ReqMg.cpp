/*
 * Keeps the link table in memory and turns a row into a LinkRow the first time its name is asked
 * for. The table is read on the first lookup unless load() ran before. Finished rows hold an
 * address made from the host and the release switch, so the cache remembers those two values and
 * is emptied when either changes.
 */
#include "src/base/tables/ReqMg.h"

#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Text.h"

namespace {
constexpr const char* kFile = "tables/links.json";
Json table;
std::unordered_map<std::string, LinkRow> resolved;
bool resolvedForRelease = false;
std::string resolvedHost;

LinkRow resolve(const std::string& name, const Json& row) {
    LinkRow link;
    link.mehodName = row["method"].text(link.mehodName);
    // A row with a method is a shell action, so its url stays empty. Other rows take their own
    // link or else the table's common address: "{host}/{name}" with the host "h" and the name
    // "login" becomes "h/login".
    if (!row.has("method")) {
        std::string address = row[PM.userReleaseLink ? "releaseLink" : "debugLink"].text(table["address"].text());
        link.url = AM::replaceStr(AM::replaceStr(address, "{host}", SET::host), "{name}", name);
    }
    link.encryptRequest = row["encryptRequest"].flag(true);
    link.decryptResult = row["decryptResult"].flag(true);
    link.isRemove = row["isRemove"].flag(true);
    link.choiceKey = row["chooses"].text();
    link.extraEncryptType = int(row["extraEncryptType"].integer());
    link.loadType = int(row["loadType"].integer());
    link.loadAniType = int(row["loadAniType"].integer(1));
    link.privateFields = row["private"].text();
    const Json& reply = row["defaultDatas"];
    // A reply may be written as text or as plain JSON; both end up as text.
    if (reply.exists()) link.defaultDatas = reply.isText() ? reply.text() : reply.dump();
    return link;
}
}  // namespace

namespace ReqMg {
void load() {
    resolved.clear();
    table = Files::readJson(kFile);
    if (table["links"].isObject()) return;
    Log::warn(std::string(kFile) + ": no link table; nothing can be requested");
    table = Json::object();  // read once, not for each request
}

// The pointer lasts until load() runs or the host or release switch changes. Adding other rows
// doesn't move it, as an unordered_map keeps its elements in place. Missing names aren't cached.
const LinkRow* getPlatformCallData(const std::string& linkName) {
    if (!table.exists()) load();
    if (resolvedForRelease != PM.userReleaseLink || resolvedHost != SET::host) resolved.clear();
    resolvedForRelease = PM.userReleaseLink;
    resolvedHost = SET::host;
    auto found = resolved.find(linkName);
    if (found != resolved.end()) return &found->second;
    const Json& row = table["links"][linkName];
    return row.exists() ? &(resolved[linkName] = resolve(linkName, row)) : nullptr;
}

Json getPublicParameter() {
    const SET::TestUser& user = SET::testUserData;
    return {{"accid", user.accid},
            {"appver", user.appver},
            {"invitecode", user.invitecode},
            {"lt", user.lt},
            {"apptypeid", "100010"},
            {"type", "login"},
            {"os", "iOS"},
            {"isEncrypt", user.isEncrypt},
            {"deviceid", "desktop"},
            {"device", "desktop"},
            {"devicebrand", "desktop"},
            {"network", "wifi"},
            {"osversion", "12"},
            {"pixel", "1334*750"},
            {"country", "中国"},
            {"province", "上海"},
            {"city", "上海"},
            {"timezone", "8"},
            {"basestation", Json::object()},
            {"userinfo", Json::object()},
            {"appinfo", Json::object()}};
}
}  // namespace ReqMg
