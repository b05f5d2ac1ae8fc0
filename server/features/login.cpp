// Answers the requests of a starting game: the account, the switches and the settings of matches. Also checks
// identities.

#include "match/Mode.h"
#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/History.h"
#include "server/features/RateLimits.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/features/Wardrobe.h"
#include "server/Money.h"
#include "server/Names.h"
#include "server/Requests.h"

namespace {
constexpr int kSkin = 1, kKillSkin = 2001, kAvatars = 3;  // kAvatars: avatars that everybody has
const Goods kIdentityReward = Economy::goods("identity");

void fillNewPlayer(Json& account) {
    std::string accid = account["accid"].text();
    int hash = 0;
    for (char c : accid) hash = (hash * 31 + c) & 0xffff;
    account.set("user",
                {{"nickname", sanitizeName("小蛇" + accid.substr(accid.size() - std::min<size_t>(4, accid.size())))},
                 {"figure_url", "{host}/avatar/" + std::to_string(hash % kAvatars) + ".png"},
                 {"figure_url_time", -1},
                 {"picFrameId", ItemId::defaultFrame},
                 {"picFrameTime", -1},
                 {"sex", 0},  // not known yet, like the location
                 {"age", 18},
                 {"location", {{"province", ""}, {"city", ""}}},
                 {"is_new", true},
                 {"freeModifyName", true},
                 {"freeModifySex", true},
                 {"dress_lv", 1},
                 {"dress_val", dressValueOf(kSkin) + dressValueOf(kKillSkin)},
                 {"charm_value", 0}});
    account.set("wallet", {{"gold", 0}, {"diamonds", 0}, {"coin", 0}});
    Goods start = Economy::goods("start.props");
    start.gold = Economy::amount("start.gold");
    start.diamonds = Economy::amount("start.diamonds");
    reward(account, 0, start);
    account.set("skins", {{"worn", kSkin},
                          {"killSkin", kKillSkin},
                          {"pendant", 0},
                          {"owned", Json::list({kSkin})},
                          {"until", Json::object()}});
}

// Returns how many the player has of some items.
Json itemCountsOf(const Json& account) {
    Json packet = Json::list();
    for (int id : {int(ItemId::reviveCard), int(ItemId::ticket), int(ItemId::bugle), int(ItemId::stepStone),
                   int(ItemId::awakeningStone)})
        packet.push({{"id", id}, {"num", propCount(account, id)}});
    return packet;
}

// Gives a new player the skin that the guide of the first match presents at its end. The player already wears it when
// the hall opens.
void giveGuideSkin(Call& call, Json& data) {
    const int skin = int(Economy::amount("start.guideSkin"));
    giveSkin(call.account, skin);
    call.account.ensure("skins").set("worn", skin);
    data = call.account["user"];
    data.set("guideRewardSkin", skin);
    data.set("dressInfo", dressInfo(call, dressValueOf(skin)));
}

// Returns the id of the file with the accounts. An account can have the same id on several servers, so the game needs it
// to tell their data apart.
int64_t serverId(LocalServer& server) {
    const int64_t known = server.sharedRecord("server")["id"].integer();
    if (known != 0) return known;
    return server.shared("server").set("id", server.now())["id"].integer();
}

Json userInfo(Call& call) {
    countLogin(call);
    const bool isFirstLogin = isLogin(call) && call.account["user"]["is_new"].flag();
    if (isFirstLogin && !sanitizeName(call.nickname).empty())
        call.account.ensure("user").set("nickname", sanitizeName(call.nickname));
    Json data = call.account["user"];
    if (isFirstLogin) giveGuideSkin(call, data);
    const Json &wallet = call.account["wallet"], &skins = call.account["skins"];
    if (isLogin(call)) {
        addFamilyPopup(call);
        cancelBlackHoleSearch(call);
    }
    takeDressGain(call);  // the reply has the whole dress value
    // Some of these handlers pay rewards that were won since the last login.
    for (const auto& [field, value] : call.server.handlers().userInfo) data.set(field, value(call));
    data.set("gold", wallet["gold"].integer());
    data.set("diamonds", wallet["diamonds"].integer());
    data.set("fightSkin", skins["worn"].integer(1));
    data.set("killFightSkin", skins["killSkin"].integer(kKillSkin));
    data.set("pendantInuseId", skins["pendant"].integer());
    data.set("timestamp", call.server.now());
    data.set("serverId", serverId(call.server));
    data.set("newIconLv", Json::list({15, 60, 100, 135, 250}));
    data.set("levelConfig", tiers());
    data.set("rankAward", tierRewards());
    data.set("packet", itemCountsOf(call.account));
    data.set("show_vip_entrance", int(!isFirstWeek(call.account)));
    data.set("real_name", {{"gold", kIdentityReward.gold}, {"diamonds", kIdentityReward.diamonds}});
    data.set("familyId", call.account["familyId"].text());
    return ok(std::move(data));
}

// The results of matches show no ad by themselves. Players see one only when they ask for a reward.
Json settleAds() {
    return Json::list(
        {{{"time", "60"}, {"interval", "3"}, {"daily_limit", "0"}, {"close_wallpaper", "0"}, {"new_no_ad", "3"}}});
}

// Other games. Their pictures and their page are in the resource packs. New players don't see them on the first day.
Json moreGames(const Json& account) {
    constexpr const char* kPortrait = "1";
    constexpr const char* kLandscape = "2";
    constexpr struct {
        const char *file, *name, *showType;
    } kGames[] = {{"boat", "纸船漂漂", kLandscape},
                  {"frog", "弹弹蛙", kPortrait},
                  {"orchard", "泡泡果园", kPortrait},
                  {"clouds", "云朵快递", kLandscape}};
    Json games = Json::list();
    for (const auto& [file, name, showType] : kGames)
        games.push({{"name", name},
                    {"icon", std::string("{host}/packs/games/") + file + ".png"},
                    {"url", std::string("{host}/packs/games/index.html#") + file},
                    {"show_type", showType}});
    return {{"show_status", isFirstDay(account) ? "0" : "1"}, {"games", games}};
}

// This reply has its fields at the top, without `code` and `data`.
Json switches(const Call& call) {
    return {{"ab_endless_settle", settleAds()},
            {"ab_survival_settle", settleAds()},
            {"big_fight_settle", settleAds()},
            {"real_name_popup", {{"popup_type", 2}}},
            {"wx_gift_bag", {{"onoff", 0}}},
            {"seven_day_carnival", {{"advInterval", 5}}},
            {"divine_activity", {{"status", 1}}},
            {"share_info", {{"close_status", 0}}},
            {"invite_activity", {{"show", "1"}}},
            {"more_games", moreGames(call.account)},
            {"auth_tracker_activity", 1},
            {"hall_entrance", {{"star_task_status", 0}}},
            {"gift_bag", {{"button_show_new", 1}}},
            {"new_user_bag_switch", {{"button_show", 1}}},
            {"yi_yuan", {{"show_status", 1}}},
            {"resurrection", {{"status", 1}}},
            {"new_AI", {{"new_AI", "0"}, {"divide_ratio", 50}}},
            {"purchase_privileges", {{"type", 1}, {"week_type", 4}, {"month_type", 3}}}};
}

// Sets the number of computer snakes in each mode. The other settings are empty, so the arena uses its own.
Json aiConfig(Call& call) {
    Json maps = Json::list();
    for (auto [mode, snakes] :
         {std::pair{arena::endless, 29}, {arena::survival, 19}, {arena::melee, 24}, {arena::domination, 24}})
        maps.push({{"id", int(mode)}, {"aiNum", snakes}});
    return ok({{"aiData_dj_old", Json::list({{{"id", 1}, {"level", 1}}})},
               {"deathEnergyChange", Json::list()},
               {"djConfig", Json::list()},
               {"modelChange_dj_old", Json::list()},
               {"setting", Json::list()},
               {"skin_dj", Json::list()},
               {"map", maps},
               {"findKey", call.accid + "_" + std::to_string(call.server.now())},
               {"configId", "1"}});
}

Json playersById(Call& call, const Json& request) {
    Json users = Json::list();
    const Json& ids = request["userIds"];
    for (size_t i = 0; i < std::min(ids.size(), kMaxIds); ++i) {
        const std::string accid = ids[int(i)].text();
        if (!call.server.hasPlayer(accid)) continue;
        const Json &user = call.server.readAccount(accid)["user"],
                   &chatCard = call.server.readAccount(accid)["chatCard"];
        users.push({{"accid", accid},
                    {"nickname", user["nickname"].text()},
                    {"headUrl", user["figure_url"].text()},
                    {"headFrame", user["picFrameId"].integer()},
                    {"sex", user["sex"].integer()},
                    {"dressLv", user["dress_lv"].integer()},
                    {"charmVal", user["charm_value"].integer()},
                    {"talkboxId", chatCard["talkboxId"].integer()},
                    {"groupName", chatCard["groupName"].text()},
                    {"updateTime", call.server.now() / 1000}});
    }
    return {{"userInfos", users}};
}

Json business(Call& call) {
    const std::string kind = call.params["biz"].text();
    const auto* answer = call.server.handlers().business.find(kind);
    const Json reply = answer ? (*answer)(call, Json::parse(call.params["body"].text())) : Json::object();
    return {{"biz", kind}, {"body", reply.dump()}};
}

// Checks an identity number by its check digit, and the age by the birthday in it. The server stores neither name nor
// number.
enum Identity { minor = 3, adult = 4, failed = 5 };
constexpr int kNeverAnswered = 0, kKnown = 2;  // values of `identity.status` in an account; 1 is a minor

Identity identityOf(const std::string& number, int64_t now) {
    constexpr int kWeights[] = {7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2};
    if (number.size() != 18 || !std::all_of(number.begin(), number.end() - 1, ::isdigit)) return failed;
    int sum = 0;
    for (size_t i = 0; i < 17; ++i) sum += (number[i] - '0') * kWeights[i];
    if ("10X98765432"[sum % 11] != ::toupper(number[17])) return failed;
    time_t today = time_t(now / 1000) + 8 * 3600;
    tm date{};
    gmtime_r(&today, &date);
    int birthday = std::stoi(number.substr(6, 8));
    int latestAdultBirthday = (date.tm_year + 1900 - 18) * 10000 + (date.tm_mon + 1) * 100 + date.tm_mday;
    return birthday <= latestAdultBirthday ? adult : minor;
}

Json verifyIdentity(Call& call) {
    Identity identity =
        call.params["name"].text().empty() ? failed : identityOf(call.params["IdCard"].text(), call.server.now());
    if (identity != failed && call.account["identity"]["status"] == kNeverAnswered)
        call.account.ensure("identity").set("reward", true);
    if (identity != failed) call.account.ensure("identity").set("status", identity == adult ? kKnown : 1);
    return ok({{"status", int(identity)}});
}

Feature login("login", [](Handlers& on) {
    on.newAccount(fillNewPlayer);
    on.newAccount([](Json& account) { account.set("identity", {{"status", kKnown}}); });
    on.link("userInfo", userInfo);
    on.link("cloudControlSwitch", [](Call& call) { return switches(call); });
    on.link("fight_ai_config", aiConfig);
    on.link("errorlog", [](Call& call) {
        constexpr size_t kLongest = 500;
        if (auto& log = call.server.options().log; log && withinRateLimit(call, "errorlog", 10, 60'000))
            log(std::string(kGameLogPrefix) + call.accid +
                " reports: " + call.params["message"].text().substr(0, kLongest));
        return ok();
    });
    for (const char* report : {"log_match", "save_ad_value", "big_fight_aiKillLog"})
        on.link(report, [](Call&) { return ok(); });
    on.link("toIdentification", verifyIdentity);
    on.link("readNameReward", [](Call& call) {
        if (!call.account["identity"]["reward"].flag()) return refused(1, "奖励已领取");
        call.account.ensure("identity").set("reward", false);
        // the game doesn't read `dressInfo` here
        return ok(reward(call.account, call.server.now(), kIdentityReward));
    });
    // The game never sends a player to the identity form, because the form has no way out. That also holds for players
    // who were asked once and never answered.
    on.link("getIdentifyInfo", [](Call& call) {
        const int64_t status = call.account["identity"]["status"].integer();
        return ok({{"status", status == kNeverAnswered ? kKnown : status}});
    });

    on.message(Messages::RAW_BIZ_REQ, replyWith(business));
    on.message(Messages::ChangeUserParams, [](Call& call) {
        Json& user = call.account.ensure("user");
        if (std::string name = sanitizeName(call.params["nickname"].text()); !name.empty()) user.set("nickname", name);
        if (std::string url = call.params["headUrl"].text(); !url.empty() && canWearAvatar(call, url))
            user.set("figure_url", url);
    });
    on.business("common_query_user", playersById);
});
}  // namespace
