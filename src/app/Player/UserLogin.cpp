// How a login fills the player's record.

#include "engine/base/Clock.h"
#include "src/app/Player/Login.h"
#include "src/app/Player/State.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/MainAssist.h"
#include "src/app/Tools/ParMg.h"

namespace {
using PD::LoginPart;
using PD::user;

// The setters leave alone what is not given.
PD::Count count(const Json& value) { return value.given() ? PD::Count(value.number()) : std::nullopt; }
// An absent value becomes an empty optional and not 0, so a setter can tell "not sent" from a real
// 0.
std::optional<int64_t> id(const Json& value) { return value.given() ? std::optional(value.integer()) : std::nullopt; }
// Narrows to int, which suits small values such as the age; ids that need 64 bits go through `id`.
std::optional<int> number(const Json& value) {
    return value.given() ? std::optional(int(value.integer())) : std::nullopt;
}
std::optional<std::string> text(const Json& value) {
    return value.given() ? std::optional(value.text()) : std::nullopt;
}

// Which of the two VIP popups the hall opens today.
void markVipPopup(const Json& data) {
    // The expiry comes first: if both fields are 1, only the expiry popup is marked. If neither is
    // 1, the function returns and the marks saved earlier stay as they are.
    const bool expired = data["vip_expire_popup"].integer() == 1;
    if (!expired && data["vip_popup_type"].integer() != 1) return;
    const std::string today = std::to_string(Clock::local().day);
    // One mark is written and the other emptied, so the two never name the same day. On day 12 an
    // expiry saves "12" and "", the other popup "" and "12". The keys carry the account, so
    // `user.accid` must already be that of the player who logs in.
    AM::saveLocalData("vip_expire_popup_" + user.accid, expired ? today : "");
    AM::saveLocalData("vip_popup_type_" + user.accid, expired ? "" : today);
}

// Gathers the levels in the order of the reply and hands them to the setter in a single call. An
// absent field returns before that, so the setter is not called with an empty list by mistake.
void takeCharmLevels(const Json& levels) {
    if (!levels.given()) return;
    std::vector<double> all;
    for (const Json& level : levels) all.push_back(level.number());
    PD::setCharmLev(all);
}

// Each entry pairs a name with the function that takes its share of the login data. The name need
// not be the field that is read: `canAutoShowPop` is worked out from `is_new`, while
// `watchAdTimes` and `loginMarks` ignore the data and act on local storage and on flags. When
// adding an entry, go by what its function reads.
LoginPart parts[] = {
    {"gold", [](const Json& data) { PD::setCoin(count(data["gold"])); }},
    {"diamonds", [](const Json& data) { PD::setDiamond(count(data["diamonds"])); }},
    {"fightSkin", [](const Json& data) { PD::setSkinID(id(data["fightSkin"])); }},
    {"killFightSkin", [](const Json& data) { PD::setFightSkinId(id(data["killFightSkin"])); }},
    {"is_new",
     [](const Json& data) {
         // Both states come from the one flag and so stay opposite: `is_new` true makes the new
         // player state true and the old player state false.
         PD::setnewPlayerState(data["is_new"].flag());
         PD::setOldPlayerState(!data["is_new"].flag());
     }},
    {"guideRewardSkin", [](const Json& data) { PD::setGuideSkin(data["guideRewardSkin"].integer()); }},
    {"guideBlackHoleReward", [](const Json& data) { PD::setGuideReward_hd(data["guideBlackHoleReward"]); }},
    {"dressInfo", [](const Json& data) { PD::setDressInfo(data["dressInfo"]); }},
    {"picFrameId",
     [](const Json& data) { PD::setHeadBox(number(data["picFrameId"]), data["picFrameTime"].integer()); }},
    {"canAutoShowPop", [](const Json& data) { PD::setCanAutoShowPop(!data["is_new"].flag()); }},
    {"freeModifyName",
     [](const Json& data) {
         PD::setModifyNickData(data["freeModifyName"].flag(), data["modifyNameCostDia"].number());
     }},
    {"freeModifySex",
     [](const Json& data) { PD::setModifySexData(data["freeModifySex"].flag(), data["modifySexCostDia"].number()); }},
    {"nickname", [](const Json& data) { PD::setNick(text(data["nickname"])); }},
    {"figure_url",
     [](const Json& data) { PD::setHeadUrl(text(data["figure_url"]), data["figure_url_time"].integer()); }},
    {"location",
     [](const Json& data) {
         const Json& place = data["location"];
         // Without a `location` neither setter argument is built. With only a `province`, the city
         // goes in as an empty optional, which leaves the known one alone.
         if (place.given()) PD::setProvinceAndCity(text(place["province"]), text(place["city"]));
     }},
    // What ran out while the player was away ends by the server's clock.
    {"timestamp",
     [](const Json& data) {
         // Must come before the two checks, which would otherwise judge by the former offset, or
         // by the device's own time while that is 0. For example, a stamp of 1005000 taken at
         // device second 1002, with `sinceAsked()` at 2, gives 1005000 - 1000 * 1000, so the
         // server is 5000 milliseconds ahead.
         PD::setServerTime(data["timestamp"].integer());
         MainAssist::checkHeadBoxLeftTime();
         MainAssist::checkHeadTime();
     }},
    {"sex", [](const Json& data) { PD::setSex(number(data["sex"])); }},
    {"age", [](const Json& data) { PD::setAge(number(data["age"])); }},
    {"show_vip_entrance", [](const Json& data) { PD::showVipEntrance = data["show_vip_entrance"]; }},
    {"vip_expire_popup", markVipPopup},
    {"vip_surplus_time", [](const Json& data) { PD::setVipTime(data["vip_surplus_time"].integer()); }},
    {"packet", [](const Json& data) { PD::setPacket(data["packet"]); }},
    {"mail_tips", [](const Json& data) { PD::setHaveNewMail(data["mail_tips"].flag()); }},
    {"watchAdTimes", [](const Json&) { PD::loadWatchAdTimes(); }},
    {"special_user", [](const Json& data) { PM.specialAdvSkip = data["special_user"].integer() == 1; }},
    {"loginMarks", [](const Json&) { user.fromLogin = PM.isFirstToHall = true; }},
    {"charmLev", [](const Json& data) { takeCharmLevels(data["charmLev"]); }},
    {"charm_value", [](const Json& data) { PD::setCharm(count(data["charm_value"])); }},
    {"familyLastSeason", [](const Json& data) { user.familyLastSeason = data["familyLastSeason"].flag(); }},
};
}  // namespace
