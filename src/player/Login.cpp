#include "src/player/Login.h"

#include <map>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"

namespace {
// The parts in their order, and whether purchases and claims change them. Gold, diamonds and props come with the bag.
constexpr bool held = true;
struct Step {
    const char* name;
    bool isHeld = false;
};
constexpr Step kSteps[] = {
    {"gold"},
    {"diamonds"},
    {"fightSkin", held},
    {"expirationTime", held},  // of the worn skin
    {"killFightSkin", held},
    {"is_new"},
    {"guideRewardSkin"},
    {"guideBlackHoleReward"},
    {"dressInfo"},
    {"picFrameId", held},
    {"canAutoShowPop"},
    {"freeModifyName", held},
    {"freeModifySex", held},
    {"nickname", held},
    {"figure_url", held},
    {"location"},
    {"timestamp"},
    {"sex", held},
    {"age", held},
    {"popupConfig"},
    {"pendantInuseId", held},
    {"kill_audio", held},
    {"fir_gift_switch", held},
    {"matchStage", held},
    {"match_shield"},
    {"levelConfig"},
    {"rankAward"},
    {"real_name"},
    {"dress_lv", held},
    {"show_vip_entrance", held},
    {"vip_expire_popup", held},
    {"vip_surplus_time", held},
    {"carnival"},
    {"mold"},
    {"packet"},
    {"mail_tips"},
    {"manghe_main", held},
    {"friendAttentionList"},
    {"friendFansList"},
    {"teamFriendsList"},
    {"skinThemeList"},
    {"suitAddition", held},
    {"divination_page", held},
    {"mail_index", held},
    {"watchAdTimes"},
    {"fightLog"},  // those of matches that could not be sent yet
    {"food"},
    {"special_user"},
    {"service_notice"},
    {"loginMarks"},
    {"evaluate"},
    {"unlock_info"},
    {"headBoxList", held},
    {"head_portrait_list", held},
    {"giftList"},
    {"shop", held},
    {"passShop", held},
    {"redEnvelopes"},  // with all that the chat may send
    {"chatHistory"},   // what it has kept
    {"chat_bubble", held},
    {"redEnvelopeShop"},
    {"carnivalSeason"},
    {"temporaryActivities"},
    {"activityProps"},
    {"propPriceConfig"},
    {"charmLev", held},
    {"charm_value", held},
    {"passCheckConfig", held},
    {"txz_levelreward_list", held},
    {"snake_feed_index", held},
    {"snake_feed_lv_reward_list", held},
    {"autoPopPanel"},
    {"special_gift_bag", held},
    {"act_show_props"},
    {"gong", held},
    {"luckLottery"},
    {"new_bag_status", held},
    {"requestConfig"},  // the road to the servers goes on
    {"blackHoleRank", held},
    {"track_authorized"},
    {"fight_list", held},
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

void take(const Step& step, const Json& data) {
    for (auto part : parts()[step.name]) guarded(step.name, [&] { part(data); });
}
}  // namespace

namespace PD {
LoginPart::LoginPart(const char* name, void (*take)(const Json& data)) { parts()[name].push_back(take); }

void takeLogin(const Json& data) {
    checkNames();
    for (const Step& step : kSteps) take(step, data);
}

void takeHeld(const Json& data) {
    for (const Step& step : kSteps)
        if (step.isHeld) take(step, data);
}
}  // namespace PD
