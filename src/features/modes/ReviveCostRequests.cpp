/*
 * Asks the server what a revival costs and stores the answer where the revival screens read it.
 * Endless, melee and the two `baping` modes share requestCost(), which fills one ReviveCost for
 * each kind and then tells the caller whether it worked. Survival goes its own way, since it keeps
 * a single diamond price in the user data. The requests read the match name and the ids of the
 * room or match when they are sent, so these must be set before.
 */
#include "src/features/modes/ReviveCostRequests.h"

#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Revive.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Given.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] { PD::endlessFuhuoData = PD::bigFightFuhuoData = PD::bapingFuhuoData = {}; });

// The reply arrives after this function has returned, and `cost` is captured by reference. It must
// therefore be an object that outlives the request, such as the globals that the callers pass.
void requestCost(const char* link, Json params, PD::ReviveCost& cost, AM::CostLoaded callback,
                 std::function<void(const Json&)> storeAdTimes = {}) {
    params.set("match", PD::matchName);
    Machine::requestMsg(link, std::move(params), [&cost, callback, storeAdTimes](Reply reply) {
        if (reply.ok()) {
            // Replaces the whole record, so `totalAddData` goes back to three zeros together with
            // the new costs.
            cost = {reply.data(), {}};
            if (storeAdTimes) storeAdTimes(reply.data());
        } else {
            TipMg::showTip(reply.message());
        }
        // Comes last, so that the callback already finds the new costs and ad times. It runs after
        // a failure too, which lets a waiting screen go on.
        if (callback) callback(reply.ok());
    });
}
}  // namespace

namespace AM {
void requestEndlessResurrCousume(CostLoaded callback) {
    requestCost("fight_resurrection_popup", {{"matchId", PD::gamemMatchId}}, PD::endlessFuhuoData, std::move(callback));
}

void requestBigFightResurrCousume(CostLoaded callback) {
    requestCost("big_fight_resurrection_popup",
                {{"roomId", PD::dldChangedData["roomId"]}, {"gear", PD::dldChangedData["difficulty"]}},
                PD::bigFightFuhuoData, std::move(callback), [](const Json& data) {
                    // The free time for ads is kept by mode, but `noAdTime` is one value for
                    // several modes, so the latest reply wins.
                    PD::user.seeAdFreeTime_big = data["seeAdFreeTime"].number();
                    PD::user.noAdTime = data["noAdTime"].number();
                });
}

// Both modes share `bapingFuhuoData`, and `PM.baping_mode` decides which one is asked for. It must
// be set before the call; any value but `domination` requests the pipeline.
void requestBapingResurrCousume(CostLoaded callback) {
    requestCost("more_model_resurrection_popup",
                {{"model", PM.baping_mode == BapingMode::domination ? "baping" : "pipeline"}}, PD::bapingFuhuoData,
                std::move(callback), [](const Json& data) {
                    PD::user.seeAdFreeTime_baping = data["seeAdFreeTime"].number();
                    PD::user.noAdTime = data["noAdTime"].number();
                });
}

void requestSurviveResurrCousume(bool isLoad, std::function<void()> callback) {
    Machine::requestMsg("survival_resurrection_popup", {{"matchId", PD::gamemMatchId}, {"match", PD::matchName}},
                        [callback](Reply reply) {
                            // After a failure the old price stays and the callback isn't called,
                            // so a caller must not depend on it to continue.
                            if (!reply.ok()) return;
                            PD::user.surviveReviveDiamond = PD::given::number(reply.data()["spend"]);
                            if (callback) callback();
                        },
                        {.withAnimi = isLoad});
}
}  // namespace AM
