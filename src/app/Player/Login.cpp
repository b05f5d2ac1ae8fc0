/*
 * Hands the data of a login to the parts of the game that registered for it, and fetches some of
 * it afresh later. LoginPart objects enter their functions under a name; takeLogin walks the steps
 * in order and calls them, or sends a step's request when nobody took it. loadAfresh waits for a
 * calm second, then loadHeld asks for the user's data again and passes it to the parts named in
 * kHeld. A running number and the handle of the one pending timer keep replies and retries of
 * older loads from interfering.
 */
#include "src/app/Player/Login.h"

#include <map>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/scene/Events.h"
#include "src/app/Bag/Bag.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/Booking.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/SchedulerUtils.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr const char* kFirstPage = R"({"page":1,"fans_type":0,"offset":0})";

// The parts in their order. Those with a link are requests: as long as no feature takes them,
// they are sent all the same.
struct Step {
    // Both the name that a part registers under and the key for its step. The link may differ from
    // it: "passShop" and "redEnvelopeShop" both ask "shopList", with different parameters.
    const char* name;
    const char* link = nullptr;
    const char* params = "{}";
};
// The order counts: takeLogin runs the parts from top to bottom, so a part that reads what another
// has set must stand below it.
constexpr Step kSteps[] = {
    {"gold"},
    {"diamonds"},
    {"fightSkin"},
    {"expirationTime"},  // of the worn skin
    {"killFightSkin"},
    {"is_new"},
    {"guideRewardSkin"},
    {"guideBlackHoleReward"},
    {"dressInfo"},
    {"picFrameId"},
    {"canAutoShowPop"},
    {"freeModifyName"},
    {"freeModifySex"},
    {"nickname"},
    {"figure_url"},
    {"location"},
    {"timestamp"},
    {"sex"},
    {"age"},
    {"popupConfig"},
    {"pendantInuseId"},
    {"kill_audio"},
    {"fir_gift_switch"},
    {"matchStage"},
    {"match_shield"},
    {"levelConfig"},
    {"rankAward"},
    {"real_name"},
    {"dress_lv"},
    {"show_vip_entrance"},
    {"vip_expire_popup"},
    {"vip_surplus_time"},
    {"carnival"},
    {"mold"},
    {"packet"},
    {"mail_tips"},
    {"manghe_main", "manghe_main"},
    {"friendAttentionList", "friendAttentionList", kFirstPage},
    {"friendFansList", "friendFansList", kFirstPage},
    {"teamFriendsList", "teamFriendsList", R"({"page":1,"fans_type":0,"offset":0,"isBlackHole":0})"},
    {"skinThemeList", "skinThemeList"},
    {"suitAddition", "suitAddition"},
    {"divination_page", "divination_page"},
    {"mail_index", "mail_index"},
    {"watchAdTimes"},
    {"fightLog"},  // those of matches that could not be sent yet
    {"food"},
    {"special_user"},
    {"service_notice"},
    {"loginMarks"},
    {"evaluate"},
    {"unlock_info"},
    {"headBoxList", "headBoxList"},
    {"head_portrait_list", "head_portrait_list"},
    {"giftList", "giftList"},
    {"shop", "colorful_list"},
    {"passShop", "shopList", R"({"showId":5})"},
    {"redEnvelopes"},  // with all that the chat may send
    {"chatHistory"},   // what it has kept
    {"chat_bubble"},
    {"redEnvelopeShop", "shopList", R"({"showId":4})"},
    {"carnivalSeason"},
    {"temporaryActivities"},
    {"activityProps"},
    {"propPriceConfig"},
    {"charmLev"},
    {"charm_value"},
    {"passCheckConfig"},
    {"txz_levelreward_list", "txz_levelreward_list"},
    {"snake_feed_index", "snake_feed_index"},
    {"snake_feed_lv_reward_list", "snake_feed_lv_reward_list"},
    {"autoPopPanel"},
    {"special_gift_bag", "special_gift_bag"},
    {"act_show_props"},
    {"gong"},
    {"luckLottery"},
    {"new_bag_status"},
    {"requestConfig"},  // the road to the servers goes on
    {"blackHoleRank"},
    {"track_authorized"},
    {"fight_list", "fight_list"},
    {"familyId"},
    {"familyLastSeason"},
};

// Of these, what purchases and claims change. Gold, diamonds and props come with the bag.
constexpr std::string_view kHeld[] = {"fightSkin",
                                      "expirationTime",
                                      "killFightSkin",
                                      "picFrameId",
                                      "freeModifyName",
                                      "freeModifySex",
                                      "nickname",
                                      "figure_url",
                                      "sex",
                                      "age",
                                      "pendantInuseId",
                                      "kill_audio",
                                      "fir_gift_switch",
                                      "matchStage",
                                      "dress_lv",
                                      "show_vip_entrance",
                                      "vip_expire_popup",
                                      "vip_surplus_time",
                                      "manghe_main",
                                      "suitAddition",
                                      "divination_page",
                                      "mail_index",
                                      "headBoxList",
                                      "head_portrait_list",
                                      "shop",
                                      "passShop",
                                      "chat_bubble",
                                      "charmLev",
                                      "charm_value",
                                      "passCheckConfig",
                                      "txz_levelreward_list",
                                      "snake_feed_index",
                                      "snake_feed_lv_reward_list",
                                      "special_gift_bag",
                                      "gong",
                                      "new_bag_status",
                                      "blackHoleRank",
                                      "fight_list"};

using Takers = std::vector<void (*)(const Json&)>;
// The map is made on first use because LoginPart objects at namespace scope register during static
// initialization, whose order across source files is not fixed. Its keys are views, so the names
// given must live as long as the program, as literals do.
std::map<std::string_view, Takers>& parts() {
    static std::map<std::string_view, Takers> all;
    return all;
}

void checkNames() {
    for (const auto& [name, takers] : parts()) {
        // A part under a name that no step has would never be called by takeLogin, and nothing
        // else would show it; hence the warning.
        bool known =
            std::any_of(std::begin(kSteps), std::end(kSteps), [name = name](const Step& s) { return s.name == name; });
        if (!known) Log::warnOnce(name, "no login brings " + std::string(name));
        if (takers.size() > 1) Log::warnOnce(name, "two parts of the game take the login's " + std::string(name));
    }
}

constexpr double kCalm = 1, kNextTry = 5;
int lateLoad = 0, loadsAsked = 0;
PD::Topic another([] {
    // Raising the number makes a reply that is still on its way count as outdated; the next line
    // stops a load that has not been sent yet.
    ++loadsAsked;
    SchedulerUtils::unschedule(std::exchange(lateLoad, 0));
});

void loadHeld() {
    // Both values are fixed when the request is sent and compared when the reply comes. If load 1
    // is still out when load 2 starts, `loadsAsked` is 2 and the reply to load 1 is dropped.
    auto answered = [number = ++loadsAsked, booked = Booking::answers()](const Reply& reply) {
        if (number != loadsAsked) return;                     // another one is on its way
        // Something was booked while the request was out, so the reply may be older than what the
        // game already holds. It is thrown away and asked for again, not written over the newer
        // state.
        if (booked != Booking::answers()) return loadHeld();  // it may not know yet
        // A failed or empty reply changes nothing and is tried again after 5 seconds. The handle
        // goes into `lateLoad`, so that a new loadAfresh replaces this retry and does not run
        // beside it.
        if (!reply.ok() || reply.data().size() == 0)
            return void(lateLoad = SchedulerUtils::scheduleOnce(loadHeld, kNextTry));
        // Each part gets the whole data, as at login, and picks out its own fields. A name that
        // nobody registered for just yields an empty list.
        for (std::string_view name : kHeld)
            for (auto take : parts()[name]) guarded(name.data(), [&] { take(reply.data()); });
        // Sent after the last part has taken its data, so that listeners do not read a
        // half-updated state.
        Events::dispatch(TM::AFRESH);
    };
    const Json noLogin{{"afresh", true}};  // whoever waits for a match goes on waiting
    Machine::requestMsg("userInfo", noLogin, answered, {.withAnimi = false, .forceCallBack = true});
}
}  // namespace

namespace PD {
LoginPart::LoginPart(const char* name, void (*take)(const Json& data)) { parts()[name].push_back(take); }

void takeLogin(const Json& data) {
    // Checked here and not on registration, as by the first login the parts set up during static
    // initialization are all entered.
    checkNames();
    for (const Step& step : kSteps) {
        // The reference stays good while the parts run, even if one of them adds a name: a
        // std::map does not move its elements.
        const Takers& takers = parts()[step.name];
        for (auto take : takers) guarded(step.name, [&] { take(data); });
        // A request goes out only if the step has a link and no part took it; "gold" without a
        // taker sends nothing. The callback is empty, so the reply is not used here.
        if (takers.empty() && step.link)
            Machine::requestMsg(step.link, Json::parse(step.params), {}, {.withAnimi = false});
    }
}

void loadAfresh() {
    BD::loadWhenCalm();
    // Each call puts the load off anew: calls at 0 and 0.6 seconds end in one request at about
    // 1.6. A request already sent is not stopped by this; its reply is outdated only once loadHeld
    // has run again.
    SchedulerUtils::unschedule(lateLoad);
    lateLoad = SchedulerUtils::scheduleOnce(loadHeld, kCalm);
}
}  // namespace PD
