#pragma once
// PD: the activity centre: the running activities with the posters that the hall shows for them, the activity coin, the
// props of the snake boxes, and the carnival.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct Activity {
    explicit Activity(const Json& row);
    int64_t activity_id;
    int actType;  // the kind of its page
    bool onoff;   // it runs
    std::string title, startTime, endTime;
    Json data;  // the whole entry, for the page
};

struct ActivityPoster {
    int popupCur = 0, popupMax = 0;  // shown today, and so often a day
    std::vector<int64_t> centerProps, props;
    std::vector<std::string> propsName;
};

struct LimitedActivity {  // of the carnival season
    bool onoff = false;
    std::string title;
    int64_t actId = 2, cycleId = 1;
    std::string startTime, endTime, coinName, coinPicture;
};

struct ActivityProp {
    int64_t id = 0;
    std::string name, icon;
    int quality = 1;
    int64_t num = 0;
};

struct Carnival {
    enum State { closed, running, exchanging };
    int state = closed;
    Json reward = Json::object();  // still to be shown
    std::string frontCover;
};

namespace PD {
inline LimitedActivity activityData;
inline std::vector<Activity> activityData2;             // one of each kind
inline std::map<int, ActivityPoster> actShow_propList;  // by kind
inline bool actShow_propRegister = false;               // the hall has queued the posters since the login
inline std::string actShow_props;                       // a poster of the login's own
inline std::string actCoinPicture, actCoinName;         // the activity coin
inline std::vector<ActivityProp> activityProps;
inline Carnival carnival;

void setActivityData(const Json& data);
void setActivityData2(const Json& list);
const Activity* getActivityData2(int64_t id);  // null: none
const Activity* getActivityByTypeData2(int actType);
void setActivityData2End(int64_t id);

struct MoneyPoster {  // the activities that pay in cash
    bool playGame = false, follow = false;
};
MoneyPoster getMoneyPoster();

// How often the poster of a kind was shown, and on which day: kept for each account.
int getPopupTimesByType(int actType);
void setPopupTimesByType(int actType, int add);
std::string getPopupTimeStampByType(int actType);  // {"year":"2026","month":"01","day":"09"}
void setPopupTimeStampByType(int actType);

// Red dots: "1" to "4" hold lists of flags, "5" such a list for each activity.
inline Json activityTips;
inline const std::vector<std::string> activityConfigTips{"2", "3", "4", "5", "26", "27"};  // kinds that may have one
bool activityRedpoint();

void setActivityProps(const Json& list);
void setActivityPropNum(int64_t id, int64_t count, bool add = false);
const ActivityProp* getActivityPropsData(int64_t id);  // null: none

void setSnakeCarnivalState(const Json& data);  // absent: closed
}  // namespace PD
