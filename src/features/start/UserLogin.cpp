// Stores the player's data from the login's reply.

#include "src/base/settings/ParMg.h"
#include "src/parts/requests/MainAssistCountdowns.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
using PD::LoginPart;
using PD::user;
namespace given = PD::given;

// Saves which of the two VIP popups the hall opens today.
void markVipPopup(const Json& data) {
    // The expiry popup wins if the reply asks for both. Its key then gets today's day number and
    // the other key an empty text, so the two keys never both name today. If only vip_popup_type
    // is 1, it is the other way round.
    const bool expired = data["vip_expire_popup"].integer() == 1;
    // If the reply asks for neither, both keys keep what an earlier login saved.
    if (!expired && data["vip_popup_type"].integer() != 1) return;
    const std::string today = std::to_string(PD::gameTime().day);
    // Both keys end with the account id, so that players who share a device don't overwrite each
    // other's marks. The id must therefore be known before this part runs.
    AM::saveLocalData("vip_expire_popup_" + user.accid, expired ? today : "");
    AM::saveLocalData("vip_popup_type_" + user.accid, expired ? "" : today);
}

void storeCharmLevels(const Json& levels) {
    // A reply without levels leaves the stored ones alone instead of replacing them with an empty
    // list.
    if (!levels.isSet()) return;
    std::vector<double> values;
    for (const Json& level : levels) values.push_back(level.number());
    PD::setCharmLev(values);
}

// Each function gets the whole reply, not just the field that its entry is named after. So
// canAutoShowPop reads is_new, freeModifyName also reads the price of a change, and loginMarks
// reads nothing and only sets flags. Renaming an entry doesn't change which field it reads.
LoginPart parts[] = {
    {"serverId", [](const Json& data) { AM::serverId = data["serverId"].integer(); }},
    {"gold", [](const Json& data) { PD::setCoin(given::number(data["gold"])); }},
    {"diamonds", [](const Json& data) { PD::setDiamond(given::number(data["diamonds"])); }},
    {"fightSkin", [](const Json& data) { PD::setSkinID(given::id(data["fightSkin"])); }},
    {"killFightSkin", [](const Json& data) { PD::setFightSkinId(given::id(data["killFightSkin"])); }},
    {"is_new",
     [](const Json& data) {
         // Both states come from the same flag, so that a player is either new or old, never both.
         PD::setnewPlayerState(data["is_new"].flag());
         PD::setOldPlayerState(!data["is_new"].flag());
     }},
    {"guideRewardSkin", [](const Json& data) { PD::setGuideSkin(data["guideRewardSkin"].integer()); }},
    {"guideBlackHoleReward", [](const Json& data) { PD::setGuideReward_hd(data["guideBlackHoleReward"]); }},
    {"dressInfo", [](const Json& data) { PD::setDressInfo(data["dressInfo"]); }},
    {"picFrameId",
     [](const Json& data) { PD::setHeadBox(given::integer(data["picFrameId"]), data["picFrameTime"].integer()); }},
    {"canAutoShowPop", [](const Json& data) { PD::setCanAutoShowPop(!data["is_new"].flag()); }},
    {"freeModifyName",
     [](const Json& data) {
         PD::setModifyNickData(data["freeModifyName"].flag(), data["modifyNameCostDia"].number());
     }},
    {"freeModifySex",
     [](const Json& data) { PD::setModifySexData(data["freeModifySex"].flag(), data["modifySexCostDia"].number()); }},
    {"nickname", [](const Json& data) { PD::setNick(given::text(data["nickname"])); }},
    {"figure_url",
     [](const Json& data) { PD::setHeadUrl(given::text(data["figure_url"]), data["figure_url_time"].integer()); }},
    {"location",
     [](const Json& data) {
         const Json& place = data["location"];
         // Without a location, the province and city stay as they are.
         if (place.isSet()) PD::setProvinceAndCity(given::text(place["province"]), given::text(place["city"]));
     }},
    // Comes after the avatar and its frame, because the server's time decides whether they have expired.
    {"timestamp",
     [](const Json& data) {
         // The clock has to be set first, because the two checks below compare with it. Without a
         // timestamp, the day tracking and the checks still run, on the clock as it stands.
         if (data["timestamp"].isSet()) PD::setServerTime(data["timestamp"].integer());
         PD::startDayTracking(data["timezone"]);
         MainAssist::checkHeadBoxLeftTime();
         MainAssist::checkHeadTime();
     }},
    {"sex", [](const Json& data) { PD::setSex(given::integer(data["sex"])); }},
    {"age", [](const Json& data) { PD::setAge(given::integer(data["age"])); }},
    {"pendantInuseId", [](const Json& data) { PD::setPendantID(given::id(data["pendantInuseId"])); }},
    {"kill_audio",
     [](const Json& data) {
         // The type is nested one level down, so the outer field is tested first. If it isn't set,
         // the kill effect doesn't change.
         if (data["kill_audio"].isSet()) PD::setKillEffectType(int(data["kill_audio"]["type"].integer()));
     }},
    {"match_shield", [](const Json& data) { PD::updateInviteData(data["match_shield"]); }},
    {"show_vip_entrance", [](const Json& data) { PD::showVipEntrance = data["show_vip_entrance"]; }},
    {"vip_expire_popup", markVipPopup},
    {"vip_surplus_time",
     [](const Json& data) {
         // A reply that lacks the field must not overwrite the stored time.
         if (data["vip_surplus_time"].exists()) PD::setVipTime(data["vip_surplus_time"].integer());
     }},
    {"packet", [](const Json& data) { PD::setPacket(data["packet"]); }},
    {"mail_tips", [](const Json& data) { PD::setHaveNewMail(data["mail_tips"].isSet()); }},
    {"special_user", [](const Json& data) { PM.specialAdvSkip = data["special_user"].integer() == 1; }},
    {"loginMarks", [](const Json&) { user.fromLogin = PM.isFirstToHall = true; }},
    {"charmLev", [](const Json& data) { storeCharmLevels(data["charmLev"]); }},
    {"charm_value", [](const Json& data) { PD::setCharm(given::number(data["charm_value"])); }},
    {"gong", [](const Json& data) { PD::updateGongData(data["gong"]); }},
    {"familyLastSeason", [](const Json& data) { user.familyLastSeason = data["familyLastSeason"].flag(); }},
};
}  // namespace
