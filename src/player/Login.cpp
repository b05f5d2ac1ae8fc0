#include "src/player/Login.h"

#include <map>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"

namespace {
// The parts of a login in their order. `applyReloaded` updates those that are marked, since purchases and claims can
// change them. Gold, diamonds and items come with the bag.
constexpr bool reloaded = true;
struct Step {
    const char* name;
    bool isReloaded = false;
};
constexpr Step kSteps[] = {
    {"serverId"},  // later steps read data that the device keeps for this server
    {"gold"},
    {"diamonds"},
    {"fightSkin", reloaded},
    {"expirationTime", reloaded},  // of the worn skin
    {"killFightSkin", reloaded},
    {"is_new"},
    {"guideRewardSkin"},
    {"guideBlackHoleReward"},
    {"dressInfo"},
    {"picFrameId", reloaded},
    {"canAutoShowPop"},
    {"freeModifyName", reloaded},
    {"freeModifySex", reloaded},
    {"nickname", reloaded},
    {"figure_url", reloaded},
    {"location"},
    {"timestamp"},
    {"sex", reloaded},
    {"age", reloaded},
    {"popupConfig"},
    {"pendantInuseId", reloaded},
    {"kill_audio", reloaded},
    {"fir_gift_switch", reloaded},
    {"matchStage", reloaded},
    {"match_shield"},
    {"levelConfig"},
    {"rankAward"},
    {"real_name"},
    {"dress_lv", reloaded},
    {"show_vip_entrance", reloaded},
    {"vip_expire_popup", reloaded},
    {"vip_surplus_time", reloaded},
    {"carnival"},
    {"mold"},
    {"packet"},
    {"mail_tips"},
    {"manghe_main", reloaded},
    {"friendAttentionList"},
    {"friendFansList"},
    {"teamFriendsList"},
    {"skinThemeList"},
    {"suitAddition", reloaded},
    {"divination_page", reloaded},
    {"mail_index", reloaded},
    {"watchAdTimes"},
    {"fightLog"},       // sends the logs of matches that are still unsent
    {"unsentResults"},  // and their results
    {"food"},
    {"special_user"},
    {"service_notice"},
    {"loginMarks"},
    {"evaluate"},
    {"unlock_info"},
    {"headBoxList", reloaded},
    {"head_portrait_list", reloaded},
    {"giftList"},
    {"shop", reloaded},
    {"passShop", reloaded},
    {"redEnvelopes"},  // the limits for sending chat messages, too
    {"chatHistory"},   // loads the conversations from the device
    {"chat_bubble", reloaded},
    {"redEnvelopeShop"},
    {"carnivalSeason"},
    {"temporaryActivities"},
    {"activityProps"},
    {"propPriceConfig"},
    {"charmLev", reloaded},
    {"charm_value", reloaded},
    {"passCheckConfig", reloaded},
    {"txz_levelreward_list", reloaded},
    {"snake_feed_index", reloaded},
    {"snake_feed_lv_reward_list", reloaded},
    {"autoPopPanel"},
    {"special_gift_bag", reloaded},
    {"act_show_props"},
    {"gong", reloaded},
    {"luckLottery"},
    {"new_bag_status", reloaded},
    {"requestConfig"},  // lets the login screen load the configuration
    {"blackHoleRank", reloaded},
    {"track_authorized"},
    {"fight_list", reloaded},
    {"familyId"},
    {"familyLastSeason"},
};

using PartHandlers = std::vector<void (*)(const Json&)>;
std::map<std::string_view, PartHandlers>& parts() {
    static std::map<std::string_view, PartHandlers> byName;
    return byName;
}

void checkNames() {
    for (const auto& [name, handlers] : parts()) {
        bool isKnown =
            std::any_of(std::begin(kSteps), std::end(kSteps), [name = name](const Step& s) { return s.name == name; });
        if (!isKnown) Log::warnOnce(name, "unknown part of the login: " + std::string(name));
        if (handlers.size() > 1) Log::warnOnce(name, "a part of the login is registered twice: " + std::string(name));
    }
}

void runHandlers(const Step& step, const Json& data) {
    for (auto handler : parts()[step.name]) guarded(step.name, [&] { handler(data); });
}
}  // namespace

namespace PD {
LoginPart::LoginPart(const char* name, void (*apply)(const Json& data)) { parts()[name].push_back(apply); }

void applyLogin(const Json& data) {
    checkNames();
    for (const Step& step : kSteps) runHandlers(step, data);
}

void applyReloaded(const Json& data) {
    for (const Step& step : kSteps)
        if (step.isReloaded) runHandlers(step, data);
}
}  // namespace PD
