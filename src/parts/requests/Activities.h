#pragma once
// Stores data of the activity centre: the running activities and their posters in the hall, the activity coin, the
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
    bool onoff;   // whether it is running
    std::string title, startTime, endTime;
    Json data;  // the server's whole entry, for the activity's page
};

struct ActivityPoster {
    int popupCur = 0, popupMax = 0;  // how often it was shown today, and may be shown in a day
    std::vector<int64_t> centerProps, props;
    std::vector<std::string> propsName;
};

struct LimitedActivity {  // the carnival season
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
    Json reward = Json::object();  // for the ranking, until the hall has shown it
    std::string frontCover;
};

namespace PD {
inline LimitedActivity activityData;
inline std::vector<Activity> activityData2;             // at most one of each kind
inline std::map<int, ActivityPoster> actShow_propList;  // by kind of activity
inline bool actShow_propRegister = false;               // whether the hall has queued the posters since the login
inline std::string actShow_props;                       // item ids on the activity centre's own poster: "45001,45002"
inline std::string actCoinPicture, actCoinName;         // the activity coin
inline std::vector<ActivityProp> activityProps;
inline Carnival carnival;

void setActivityData(const Json& data);
void setActivityData2(const Json& list);
const Activity* getActivityData2(int64_t id);  // null if there is none
const Activity* getActivityByTypeData2(int actType);
void setActivityData2End(int64_t id);

// Which activities that pay in cash are running, for their common poster.
struct MoneyPoster {
    bool playGame = false, follow = false;
};
MoneyPoster getMoneyPoster();

// How often the poster of an activity was shown, and on which day. Saved on the device for each account.
int getPopupTimesByType(int actType);
void setPopupTimesByType(int actType, int add);
std::string getPopupTimeStampByType(int actType);  // {"year":"2026","month":"01","day":"09"}
void setPopupTimeStampByType(int actType);

// Red dots. The keys "1" to "4" hold lists of flags, "5" holds such a list for each activity.
inline Json activityTips;
// Keys of `activityTips` that the activity centre replaces when it stores the dots.
inline const std::vector<std::string> activityConfigTips{"2", "3", "4", "5", "26", "27"};
bool activityRedpoint();

void setActivityProps(const Json& list);
void setActivityPropNum(int64_t id, int64_t count, bool add = false);
const ActivityProp* getActivityPropsData(int64_t id);  // null if there is none

void setSnakeCarnivalState(const Json& data);  // without data, the carnival is closed
}  // namespace PD
