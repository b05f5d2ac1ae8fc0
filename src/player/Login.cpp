#include "src/player/Login.h"

#include <map>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"

namespace {
// The parts in their order, and whether purchases and claims change them. Gold, diamonds and props come with the bag.
constexpr bool reloaded = true;
struct Step {
    const char* name;
    bool isReloaded = false;
};
constexpr Step kSteps[] = {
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
    {"fightLog"},  // those of matches that could not be sent yet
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
    {"redEnvelopes"},  // with all that the chat may send
    {"chatHistory"},   // what it has kept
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
    {"requestConfig"},  // the road to the servers goes on
    {"blackHoleRank", reloaded},
    {"track_authorized"},
    {"fight_list", reloaded},
    {"familyId"},
    {"familyLastSeason"},
};

using Takers = std::vector<void (*)(const Json&)>;
std::map<std::string_view, Takers>& parts() {
    static std::map<std::string_view, Takers> all;
    return all;
}

void checkNames() {
    for (const auto& [name, takers] : parts()) {
        bool known =
            std::any_of(std::begin(kSteps), std::end(kSteps), [name = name](const Step& s) { return s.name == name; });
        if (!known) Log::warnOnce(name, "no login brings " + std::string(name));
        if (takers.size() > 1) Log::warnOnce(name, "two parts of the game take the login's " + std::string(name));
    }
}

void runHandlers(const Step& step, const Json& data) {
    for (auto part : parts()[step.name]) guarded(step.name, [&] { part(data); });
}
}  // namespace

namespace PD {
LoginPart::LoginPart(const char* name, void (*take)(const Json& data)) { parts()[name].push_back(take); }

void applyLogin(const Json& data) {
    checkNames();
    for (const Step& step : kSteps) runHandlers(step, data);
}

void applyReloaded(const Json& data) {
    for (const Step& step : kSteps)
        if (step.isReloaded) runHandlers(step, data);
}
}  // namespace PD
