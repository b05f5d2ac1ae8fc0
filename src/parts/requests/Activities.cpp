/*
 * Keeps the activity data of the player: the season, the temporary activities with their posters,
 * the props and the carnival. The login data is split among the setters by key. A section that
 * isn't set leaves the earlier values alone, except for the carnival, which then closes. How often
 * a poster was shown today lives in the device's storage and is copied into actShow_propList, so
 * both must change together.
 */
#include "src/parts/requests/Activities.h"

#include <algorithm>

#include "engine/io/Storage.h"
#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/players/Avatar.h"
#include "src/player/Events.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int kCoinActivity = 1, kPlayGame = 26, kFollow = 27;  // kinds of pages

// The poster counts in storage stay: their keys contain the account, so accounts don't mix.
PD::ResetAtLogin resetState([] {
    PD::activityData = {};
    PD::activityData2.clear();
    PD::actShow_propList.clear();
    PD::actShow_propRegister = false;
    PD::actShow_props.clear();
    PD::actCoinPicture.clear();
    PD::actCoinName.clear();
    PD::activityProps.clear();
    PD::activityTips = {};
    PD::carnival = {};
});

PD::LoginPart parts[] = {
    {"carnival", [](const Json& data) { PD::setSnakeCarnivalState(data["carnival"]); }},
    {"carnivalSeason", [](const Json& data) { PD::setActivityData(data["carnivalSeason"]); }},
    {"temporaryActivities", [](const Json& data) { PD::setActivityData2(data["temporaryActivities"]); }},
    {"activityProps", [](const Json& data) { PD::setActivityProps(data["activityProps"]); }},
    {"act_show_props",
     [](const Json& data) {
         if (data["act_show_props"].isSet()) PD::actShow_props = data["act_show_props"].text();
     }},
};

std::string timesKey(int actType) { return "actPopupTimes_" + PD::user.accid + "_" + std::to_string(actType); }
std::string stampKey(int actType) { return "actPopupTimeStamp_" + PD::user.accid + "_" + std::to_string(actType); }

// The count starts again each day, and this must happen before popupCur is read. If the stamp is
// from yesterday and the count is 3, the stamp becomes today's and popupCur is 0.
ActivityPoster posterOf(const Activity& activity, int perDay) {
    if (!AM::isToday(PD::getPopupTimeStampByType(activity.actType))) {
        PD::setPopupTimeStampByType(activity.actType);
        Storage::setInteger(timesKey(activity.actType), 0);
    }
    return {.popupCur = PD::getPopupTimesByType(activity.actType),
            .popupMax = perDay,
            .centerProps = PD::given::itemIds(activity.data["popup_prop_center"]),
            .props = PD::given::itemIds(activity.data["popup_prop"]),
            .propsName = AM::splitStr(activity.data["popup_prop_name"].text())};
}

void takeCoin(const Json& data) {
    PD::actCoinPicture = data["coinPicture"].text();
    PD::actCoinName = data["coinName"].text();
}

bool anyFlag(const Json& flags) {
    for (const Json& one : flags) {
        if (one.flag()) return true;
    }
    return false;
}
}  // namespace

// `data` keeps the whole row, because posterOf reads the popup fields from it. The switch is thus
// held twice.
Activity::Activity(const Json& row)
    : activity_id(row["activity_id"].integer()),
      actType(int(row["actType"].integer())),
      onoff(row["switch"].flag()),
      title(row["title"].text()),
      startTime(row["startTime"].text()),
      endTime(row["endTime"].text()),
      data(row) {}

namespace PD {
void setActivityData(const Json& data) {
    if (!data.isSet()) return;
    activityData.onoff = data["switch"].flag();
    // An activity that is off changes just the flag; title, times and coin keep their former
    // values.
    if (!activityData.onoff) return;
    activityData = {.onoff = true,
                    .title = data["title"].text(),
                    .actId = data["actId"].integer(),
                    .cycleId = data["cycleId"].integer(),
                    .startTime = data["startTime"].text(),
                    .endTime = data["endTime"].text(),
                    .coinName = data["coinName"].text(),
                    .coinPicture = data["coinPicture"].text()};
    takeCoin(data);
}

void setActivityData2(const Json& list) {
    if (!list.isSet()) return;
    actShow_propList.clear();
    activityData2.clear();
    for (const Json& row : list) {
        Activity activity(row);
        // The first row of a kind wins, so a lookup by actType has one possible result.
        if (getActivityByTypeData2(activity.actType)) continue;
        if (activity.actType == kCoinActivity) takeCoin(row);
        const int perDay = int(row["popup_num"].integer());
        // Reads `activity`, so it must come before the move below. An activity that is off or has
        // a popup_num of 0 gets no poster.
        if (activity.onoff && perDay > 0) actShow_propList[activity.actType] = posterOf(activity, perDay);
        activityData2.push_back(std::move(activity));
    }
}

// The pointer leads into activityData2, which setActivityData2 and the reset clear: look it up
// again instead of keeping it.
const Activity* getActivityData2(int64_t id) {
    auto found = std::ranges::find(activityData2, id, &Activity::activity_id);
    return found == activityData2.end() ? nullptr : &*found;
}

const Activity* getActivityByTypeData2(int actType) {
    auto found = std::ranges::find(activityData2, actType, &Activity::actType);
    return found == activityData2.end() ? nullptr : &*found;
}

// The row stays in the list, so the getters still find it, now switched off in both places. An
// unknown id changes nothing.
void setActivityData2End(int64_t id) {
    auto found = std::ranges::find(activityData2, id, &Activity::activity_id);
    if (found == activityData2.end()) return;
    found->onoff = false;
    found->data.set("switch", false);
    actShow_propList.erase(found->actType);
}

MoneyPoster getMoneyPoster() {
    return {.playGame = getActivityByTypeData2(kPlayGame) != nullptr,
            .follow = getActivityByTypeData2(kFollow) != nullptr};
}

int getPopupTimesByType(int actType) { return int(Storage::integer(timesKey(actType))); }

// `add` is a difference: 2 stored and 1 added give 3, in storage and, if there is a poster, in its
// popupCur.
void setPopupTimesByType(int actType, int add) {
    const int times = getPopupTimesByType(actType) + add;
    Storage::setInteger(timesKey(actType), times);
    auto poster = actShow_propList.find(actType);
    if (poster != actShow_propList.end()) poster->second.popupCur = times;
}

std::string getPopupTimeStampByType(int actType) { return Storage::text(stampKey(actType)); }
void setPopupTimeStampByType(int actType) { Storage::setText(stampKey(actType), AM::today()); }

bool activityRedpoint() {
    for (const char* kind : {"1", "2", "3", "4"}) {
        if (anyFlag(activityTips[kind])) return true;
    }
    // Kind "5" is nested one level deeper: each entry is itself searched for flags.
    for (const Json& activity : activityTips["5"]) {
        if (anyFlag(activity)) return true;
    }
    return false;
}

// A new list replaces the props without filling in `num`, so counts from setActivityPropNum have
// to be set again afterwards.
void setActivityProps(const Json& list) {
    if (!list.isSet()) return;
    activityProps.clear();
    for (const Json& row : list) {
        activityProps.push_back({.id = row["id"].integer(),
                                 .name = row["name"].text(),
                                 .icon = row["icon"].text(),
                                 .quality = int(row["quality"].integer(1))});
    }
}

// With `add`, `count` is a difference, otherwise the new total. The result stops at 0: 5 and -8
// give 0. Unknown ids are ignored.
void setActivityPropNum(int64_t id, int64_t count, bool add) {
    auto prop = std::ranges::find(activityProps, id, &ActivityProp::id);
    if (prop != activityProps.end()) prop->num = std::max<int64_t>(0, add ? prop->num + count : count);
}

const ActivityProp* getActivityPropsData(int64_t id) {
    auto prop = std::ranges::find(activityProps, id, &ActivityProp::id);
    return prop == activityProps.end() ? nullptr : &*prop;
}

// Absent fields keep their values, so data with just a state leaves reward and cover alone. Unset
// data closes the carnival, empties the reward and still sends the event.
void setSnakeCarnivalState(const Json& data) {
    if (!data.isSet()) {
        carnival.state = Carnival::closed;
        carnival.reward = Json::object();
    }
    if (data["state"].isSet()) carnival.state = int(data["state"].integer());
    if (data["reward"].isSet()) carnival.reward = data["reward"];
    if (data["frontCover"].isSet()) {
        carnival.frontCover = data["frontCover"].text();
        if (!carnival.frontCover.empty()) AM::loadImage(nullptr, carnival.frontCover);  // into the cache
    }
    Events::dispatch(TM::UPDATE_SANKE_CARNIVAL_ENTER);
}
}  // namespace PD
