/*
 * Changes the player's main record and tells the screens through events. A login starts with init,
 * which empties the record and runs the reset functions that other topics registered; the setters
 * then fill it again. They store the value before they dispatch, so that listeners read the new
 * state. Counts are either replaced or, with `add`, changed by a difference.
 */
#include "src/player/User.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"

namespace {
// A static inside a function, because ResetAtLogin objects in other source files register before
// main, in an order that isn't fixed between files. The vector is created at the first call,
// whichever file comes first. For the same reason, a reset function can't rely on one from another
// file having run.
std::vector<void (*)()>& resetHandlers() {
    static std::vector<void (*)()> handlers;
    return handlers;
}

// Returns false if there is no count.
bool change(double& value, PD::Count count, bool add) {
    if (count) value = add ? value + *count : *count;
    return count.has_value();
}

std::string shortened(double value) { return AM::formatValue(value, {.type = AM::Rounding::down}); }
std::string plain(double value) { return Json(value).text(); }

// Item counts stop at zero: with 2 cards, adding -3 gives -1, which is stored as 0. Currencies,
// charm and guard use `change` directly and have no such floor.
bool changeProp(double& value, PD::Count count, bool add) {
    bool changed = change(value, count, add);
    value = std::max(0.0, value);
    return changed;
}

// Without a value, the field stays as it is. The caller isn't told, so setters that use this and
// have an event dispatch it in both cases.
template <class T, class V>
void store(T& field, const std::optional<V>& value) {
    if (value) field = *value;
}
}  // namespace

namespace PD {
ResetAtLogin::ResetAtLogin(void (*reset)()) { resetHandlers().push_back(reset); }

void init() {
    ++loginNumber;
    // Has to come before the record is emptied, since it reads the account id. After player "42",
    // it stores "42"; if init runs again before a new id is set, lastKnownPlayer returns the
    // stored "42", so it isn't lost.
    previousPlayer = lastKnownPlayer();
    user = {};
    packet = {};
    appcqid.clear();
    // The account id is already back to its default here, so a reset function can't use it to
    // build keys for the player's saved data.
    for (auto reset : resetHandlers()) reset();
}

// --- Currencies and counts

void setCoin(Count count, bool add) {
    if (!change(user.coin, count, add)) return;
    // Updated before the event, so that listeners find both forms current. The event itself
    // carries the full number.
    user.coin_str = shortened(user.coin);
    Events::dispatch(TM::UPDATE_COIN, plain(user.coin));
}

void setDiamond(Count count, bool add) {
    if (!change(user.diamond, count, add)) return;
    user.diamond_str = shortened(user.diamond);
    Events::dispatch(TM::UPDATE_DIAMOND, plain(user.diamond));
}

void setActCoin(Count count, bool add) { change(user.actCoin, count, add); }
void setCharm(Count count, bool add) { change(user.charmVal, count, add); }
void setGuard(Count count, bool add) { change(user.guardVal, count, add); }
void setCharmLev(std::optional<std::vector<double>> charmLev) { store(user.charmLev, charmLev); }
void setBugle(Count count, bool add) { changeProp(packet.bugle, count, add); }

void setReviveCard(Count count, bool add) {
    if (changeProp(packet.reviveCard, count, add)) Events::dispatch(TM::UPDATE_REVIVE, plain(packet.reviveCard));
}

void setTicket(Count count, bool add) {
    if (changeProp(packet.ticket, count, add)) Events::dispatch(TM::UPDATE_TICKET, plain(packet.ticket));
}

// Sets totals, not differences, and leaves the kinds that have no row unchanged. If an id occurs
// twice, the last row counts.
void setPacket(const Json& rows) {
    for (const Json& row : rows) {
        double num = row["num"].number();
        switch (row["id"].integer()) {
            case TM::ID_REVIVECARD:
                // Written directly, without the event that setReviveCard would dispatch; of these
                // kinds, only gold notifies the screens here.
                packet.reviveCard = num;
                break;
            case TM::ID_TICKET:
                packet.ticket = num;
                break;
            case TM::ID_CHATLABA:
                packet.bugle = num;
                break;
            case TM::ID_STEPSTONE:
                packet.stepstone = num;
                break;
            case TM::ID_AWAKEN:
                packet.awaken = num;
                break;
            case TM::ID_GOLD:
                setCoin(num);
                break;
            default:
                break;
        }
    }
}

// The plain copy covers all five kinds. The two setters then repeat their counts to apply the
// floor at zero and to dispatch the events, which happens even if nothing changed.
void setPacket(const Packet& counts) {
    packet = counts;
    setReviveCard(counts.reviveCard);
    setTicket(counts.ticket);
}

// --- Profile, avatar and frame

void setAccid(std::optional<std::string> accid) { store(user.accid, accid); }

void setNick(std::optional<std::string> nick) {
    store(user.nick, nick);
    Events::dispatch(TM::UPDATE_NICKNAME);
}
void setSex(std::optional<int> sex) {
    store(user.sex, sex);
    Events::dispatch(TM::UPDATE_SEX);
}
void setAge(std::optional<int> age) {
    store(user.age, age);
    Events::dispatch(TM::UPDATE_AGE);
}
void setProvinceAndCity(std::optional<std::string> province, std::optional<std::string> city) {
    // Stored only as a pair, so that a city never stands beside the province of an earlier place.
    if (province && city) {
        user.province = *province;
        user.city = *city;
    }
    Events::dispatch(TM::UPDATE_PROVINCE_CITY);
}

// The expiry time belongs to the URL and is replaced with it: a new URL without a time sets it to
// 0. Without a URL, both stay, and only the event is sent.
void setHeadUrl(std::optional<std::string> headUrl, int64_t time) {
    if (headUrl) {
        user.headUrl = *headUrl;
        user.headUrl_time = time;
    }
    Events::dispatch(TM::UPDATE_HEAD);
}

void setHeadBox(std::optional<int> picFrameId, int64_t time) {
    if (picFrameId) {
        user.picFrameId = *picFrameId;
        user.headBoxTime = time;
    }
    Events::dispatch(TM::UPDATE_HEAD_BOX);
}

void setNewHeadId(std::optional<int> id) {
    store(user.newHeadId, id);
    Events::dispatch(TM::UPDATE_HEAD_NEW);
}

void setModifyNickData(bool free, double costDiamond) { user.modifyNickData = {free, costDiamond}; }
void setModifySexData(bool free, double costDiamond) { user.modifySexData = {free, costDiamond}; }
void setHasNewFans(bool hasNewFans) {
    user.hasNewFans = hasNewFans;
    Events::dispatch(TM::UPDATE_HAS_NEW_FANS);
}
void setHasShareReward(bool, const Json& data) { Events::dispatch(TM::UPDATE_HAS_SHARE_REWARD, data); }
void setHaveNewMail(bool hasNew) { user.mailTip = hasNew; }

// --- Skins

void setSkinID(std::optional<int64_t> skinID, bool notdispatch) {
    if (shell().platform() == Platform::windows) {
        // On the desktop, a positive setting replaces the requested skin, even an absent one, and
        // suppresses the event.
        if (int64_t forced = GD::setting["winSkin"].integer(); forced > 0) {
            skinID = forced;
            notdispatch = true;
        }
        if (int tree = int(GD::setting["winIsTree"].integer()); tree > 0) user.winIsTree = tree;
        if (int speed = int(GD::setting["winSpeedId"].integer()); speed > 0) user.winSpeedId = speed;
    }
    // A skin that the client's table lacks is replaced by the default from the settings, or by the
    // current skin if there is no default. A forced skin is checked in the same way.
    if (skinID) user.skinID = GD::skinClient[*skinID] ? *skinID : GD::setting["skinDefault"].integer(user.skinID);
    if (!notdispatch) Events::dispatch(TM::UPDATE_SKIN);
}

void setFightSkinId(std::optional<int64_t> skinID) {
    store(user.fightSkin, skinID);
    Events::dispatch(TM::UPDATE_FIGHT_SKIN);
}
// Shares its event with setFightSkinId. When both are set in turn, listeners run twice, and the
// first time they still see the other old value.
void setSkinLevel(std::optional<int> skinLevel) {
    store(user.skinLevel, skinLevel);
    Events::dispatch(TM::UPDATE_FIGHT_SKIN);
}
void setGuideSkin(int64_t skin) { user.guideSkin = skin; }
void setGuideReward_hd(const Json& data) { user.guideReward_hd = data; }
void setDressInfo(const Json& dressInfo) { user.dressInfo = dressInfo; }

// Unlike the setters above, sends no event without a value. 0 is a value, so taking the pendant
// off does notify the screens.
void setPendantID(std::optional<int64_t> id) {
    if (!id) return;
    user.pendantID = *id;
    Events::dispatch(TM::UPDATE_PENDANT);
}
void setKillEffectType(int kind) { user.killEffectType = kind == 0 ? 1 : kind; }

// --- Room, match and routing state

void setRoomID(std::optional<int64_t> roomId) { user.roomId = roomId.value_or(0); }
void setMode(std::optional<int> mode) { store(user.mode, mode); }
// An absent version becomes 0, as an absent room does above, while setMode keeps the old mode.
void setVer(std::optional<int> ver) { user.ver = ver.value_or(0); }
void setMatchState(int state) { user.matchstate = state; }
void setnewPlayerState(bool isNew) { user.newPlayer = isNew; }
void setOldPlayerState(bool isOld) { user.oldPlayer = isOld; }
void setCanAutoShowPop(bool canShow) { user.canAutoShowPop = canShow; }
void setPublicParam(const std::string& param) { publicParam = param; }
void setAppcqid(const std::string& id) { appcqid = id; }
void setTeamTotalMatchTimes(int times) { user.teamTotalMatchTimes = times; }

void updateInviteData(const Json& shield) {
    user.unReceiveInvited = shield["all"].number() == 1;
    user.unReceiveUnFriendInvited = shield["no_friend"].number() == 1;
}

void updateGongData(const Json& gong) {
    if (!gong.isSet()) user.gongData = {};
    user.gongData.id = int(gong["id"].integer());
    // `show` changes only if the server sends it: with {7, true} stored, a gong that has only id 9
    // gives {9, true}.
    if (gong["show"].exists()) user.gongData.show = gong["show"].flag();
}
}  // namespace PD
