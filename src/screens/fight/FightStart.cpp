/*
 * Collects global player and mode state into one flat JSON object for the native arena.
 * fightStartFields() begins with the fields that all modes share, then adds the group of the mode.
 * Endless, melee and domination build on addSoloFields() and afterwards replace or add single
 * values, so the general fields must come first. Survival and the two room modes have their own
 * sets. A mode without a case gets just the shared fields.
 */
#include "src/screens/fight/FightStart.h"

#include <algorithm>

#include "src/base/tables/GameData.h"
#include "src/features/modes/FightTool.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Revive.h"
#include "src/player/Honor.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/fight/Texts.h"

namespace {
constexpr int kTurnSpeed = 9000, kFirstLength = 100, kGuideMap = 14;

// Copies those of the `fields` that exist, with `prefix` before their names.
void copy(Json& to, const Json& from, std::initializer_list<const char*> fields, const std::string& prefix = {}) {
    // A field missing from the source stays missing in the result, so it doesn't overwrite a value
    // set earlier. With the prefix "wjSpecial_", "event1_time" arrives as "wjSpecial_event1_time".
    for (const char* field : fields) {
        if (from.has(field)) to.set(prefix + field, from[field]);
    }
}

// Unlike copy(), this sets each name without checking that the table exists. The map table goes
// along with every list.
void addTuningFields(Json& start, std::initializer_list<const char*> fields) {
    start.set("fight_map", PM.fight["fight_map"]);
    for (const char* field : fields) start.set(field, PM.fight[field]);
}

// Rooms get `isRelease`, while the solo fields carry the same setting inverted, as `isDebug`.
void addRoomFields(Json& start) {
    start.set("accid", PD::user.accid).set("reConnect", PD::user.reConnect).set("isRelease", PM.userReleaseLink);
}

// With these, the arena calculates the player's new tier and stars for the results.
Json rankedTiers() {
    Json tiers = Json::list();
    for (const HonorTier& tier : PD::Honor) tiers.push({{"id", tier.id}, {"star", tier.star}});
    return tiers;
}

void addPlayerFields(Json& start) {
    start.set("nick", PD::user.nick)
        .set("fightSkin", PD::user.fightSkin)
        .set("skinLevel", PD::user.skinLevel)
        .set("newPlayer", PD::user.newPlayer)
        .set("pendantID", PD::user.pendantID)
        .set("isGameLength", PM.isGameLength);
}

// Returns how much the arena helps a player whose best length in the mode is `best`: from 1 for a beginner to 0 for an
// experienced player.
double beginnerShare(double best) {
    // A best length of 500 or less gives 1, 800 gives (1500 - 800) / 1000 = 0.7, and 1500 or more
    // gives 0. The clamp keeps very low and very high lengths in that range.
    constexpr double kFullHelpLength = 500, kNoHelpLength = 1500;
    return std::clamp((kNoHelpLength - best) / (kNoHelpLength - kFullHelpLength), 0.0, 1.0);
}

// Adds the fields that the endless mode, the melee, screen domination and the pipe have in common.
void addSoloFields(Json& start, const PD::ReviveCost& revive) {
    // `revive` supplies the numbers of revivals, which each mode keeps in its own data.
    addPlayerFields(start);
    start.set("accid", PD::user.accid)
        .set("isDebug", !PM.userReleaseLink)
        .set("newAI", PM.newAI)
        .set("lupingOpen", PM.lupingOpen)
        .set("toadyBest", PD::endlessTodayBestData)
        .set("gamePotentialAdd", PD::gamePotentialAdd)
        .set("gameThemeAdd", PD::gameThemeAdd)
        .set("gameSkinAdd", PD::gameSkinAdd)
        .set("fuhuoTimes", revive.data["times"])
        .set("vipAddFuhuoTimes", revive.data["vip_video_times"])
        .set("showSelfInfo", true)
        .set("openRecord", PM.openRecord)
        .set("wjSpecial_turnspeed", kTurnSpeed)
        .set("wjSpecial_initCount", kFirstLength);
    // The turn speed and the first length are not in this list, so the constants above stand
    // whatever PD::wjSpecial contains.
    copy(start, PD::wjSpecial,
         {"notDead", "speEvent", "event1_time", "event1_moveCount", "event1_pos", "event2_time", "event3_time",
          "event3_len", "isHide"},
         "wjSpecial_");
}

void addEndlessFields(Json& start) {
    addSoloFields(start, PD::endlessFuhuoData);
    // Only endless and survival send this share, each from the best length in its own mode.
    start.set("beginner", beginnerShare(PD::user.topScoreInDJ));
    start.set("winIsTree", PD::user.winIsTree).set("winSpeedId", PD::user.winSpeedId);
    addTuningFields(start,
                    {"fight_aiData_dj_old", "fight_deathEnergyChange", "fight_djConfig", "fight_modelChange_dj_old",
                     "fight_setting", "fight_skin_dj", "fight_deadExtra", "fight_deadLenthExtra"});
}

// Doesn't use addSoloFields(): the turn speed goes without the "wjSpecial_" prefix here, and
// `newAI` is on whatever PM says.
void addSurvivalFields(Json& start, bool openGuide) {
    addPlayerFields(start);
    start.set("beginner", beginnerShare(PD::user.topScoreInSC))
        .set("newAI", true)
        .set("lupingOpen", PM.lupingOpen)
        .set("turnspeed", kTurnSpeed)
        .set("helmetNum", PD::gameHelmetNum)
        .set("fireBallNum", PD::gameFireBallNum)
        .set("bombNum", PD::gameBombNum)
        .set("openGuide", openGuide);
}

void addMeleeFields(Json& start) {
    addSoloFields(start, PD::bigFightFuhuoData);
    const Json& chosen = PD::dldChangedData;
    // These two replace values from addSoloFields(), so they must stay after that call.
    start.set("lupingOpen", false)
        .set("wjSpecial_notDead", 0)
        .set("dld_t1", LG::dld::t1)
        .set("dld_t2", LG::dld::t2)
        .set("dld_t3", LG::dld::t3)
        .set("bestScore", chosen["bestScore"].text());
    // Optional details of the chosen match, left out if absent. `bestScore` above is sent in any
    // case, as text.
    copy(start, chosen,
         {"roomId", "difficulty", "difficultyImgUrl", "winTarget", "aiIds", "levelConfig", "aiAutoAddConf", "bestName",
          "uiCloud"});
    addTuningFields(start,
                    {"fight_aiData_dld", "fight_deathEnergyChange_dld", "fight_djConfig_dld", "fight_modelChange_dld",
                     "fight_setting_dld", "fight_skin_dld", "fight_deadExtra_dld", "fight_deadLenthExtra_dld"});
}

void addDominationFields(Json& start) {
    addSoloFields(start, PD::bapingFuhuoData);
    // Replaces the `notDead` and `isHide` values that addSoloFields() may have copied from
    // PD::wjSpecial.
    start.set("wjSpecial_notDead", PD::baping_notDead).set("wjSpecial_isHide", 1).set("baping_mode", PM.baping_mode);
    addTuningFields(start,
                    {"fight_aiData_bp", "fight_deathEnergyChange_bp", "fight_djConfig_bp", "fight_modelChange_bp",
                     "fight_setting_bp", "fight_skin_bp", "fight_deadExtra_bp", "fight_deadLenthExtra_bp"});
}

void addBlackHoleFields(Json& start) {
    addRoomFields(start);
    // Decides both the map and `needGuide`, so the two agree: with the guide due, the guide's map
    // replaces the chosen one. startArena() makes the same check for the connection widget.
    const bool guide = PD::isGuideDue_hd();
    // The player's rank may have no row in the table, in which case the name is sent empty.
    const PlainRow* rank = GD::hd_rank[PD::getDevourRankId()];
    const Json parameters = Json::parse(PD::publicParam);
    start.set("nick", PD::user.nick)
        .set("headUrl", PD::user.headUrl)
        .set("roomId", std::to_string(PD::user.roomId))
        .set("inviteCode", parameters.exists() ? parameters["invitecode"] : Json(""))
        .set("DevourConf", PM.devourConf.dump())
        .set("mapConfUrl", PM.mapConfUrl)
        .set("devMapId", guide ? Json(kGuideMap) : Json(Json(PM.devMapId).integer()))
        .set("needGuide", guide)
        .set("rankName", rank ? (*rank)["name"].text() : "")
        .set("rankStar", PD::devour_rank_data["star"].integer());
}

// Rooms use the player's own skin setting and ignore a trial skin. Endless and survival leave the
// choice to FightTool. The others take the trial skin if one is set, and otherwise the player's.
int64_t skinFor(FightMode mode) {
    if (mode == fightMode_team || mode == fightMode_devour) return PD::user.skinID;
    if (mode == fightMode_dj || mode == fightMode_survival) return FightTool::getSkinID();
    return PD::gameTryOutSkinId.value_or(PD::user.skinID);
}
}  // namespace

Json fightStartFields(FightMode mode, bool openGuide) {
    Json start = {{"fightModel", int(mode)},
                  {"skinID", skinFor(mode)},
                  {"gameLeftOrRight", PM.gameLeftOrRight},
                  {"killEffectType", PD::user.killEffectType},
                  {"rankId", PD::getRankId()},
                  {"nativeTexts", PM.nativeTexts}};
    switch (mode) {
        case fightMode_team:
            addRoomFields(start);
            // Only the ranked team match needs the tiers.
            start.set("roomId", PD::user.roomId).set("tiers", rankedTiers());
            break;
        case fightMode_dj:
            addEndlessFields(start);
            break;
        case fightMode_survival:
            addSurvivalFields(start, openGuide);
            break;
        case fightMode_melee:
            addMeleeFields(start);
            break;
        case fightMode_baping:
            addDominationFields(start);
            break;
        case fightMode_devour:
            addBlackHoleFields(start);
            break;
        default:
            break;
    }
    return start;
}
