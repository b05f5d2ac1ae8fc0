#include "src/features/modes/TrialSkin.h"

#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/PerPlayer.h"
#include "src/player/User.h"

namespace {
PerPlayer<Json> savedTrials;  // what an advert was seen for, by its mode, until a match begins with it
std::string activeMode;       // the mode whose trial goes into the next match
PD::ResetAtLogin login([] { activeMode.clear(); });

void clearMatch() {
    PD::gameThemeAdd = PD::gameSkinAdd = PD::gamePotentialAdd = {};
    TrialSkin::useNone();
}

Json potentials(const Json& attrIds) {
    Json list = Json::list();
    for (const Json& id : attrIds) {
        if (const PlainRow* row = GD::potential[id.integer()])
            list.push({{"id", id.integer()}, {"val", (*row)["value"]}});
    }
    return list;
}

void store(const std::string& mode, const Json& trial) {
    TrialSkin::useInNextMatch(mode, trial);
    PD::gamePotentialAdd = potentials(trial["attrIds"]);
    PD::gameSkinAdd = trial["trialAdd"];
}
}  // namespace

void TrialSkin::saveTrial(const std::string& mode, const Json& trial) { savedTrials().set(mode, trial); }
Json TrialSkin::savedTrial(const std::string& mode) { return savedTrials()[mode]; }

void TrialSkin::useInNextMatch(const std::string& mode, const Json& trial) {
    activeMode = mode;
    PD::gameTryOutSkinId = trial["trialSkinId"].integer();
    PD::setSkinLevel(1);
}
void TrialSkin::useNone() {
    activeMode.clear();
    PD::gameTryOutSkinId.reset();
}
void TrialSkin::markUsed() { savedTrials().erase(std::exchange(activeMode, "")); }

void TrialSkin::offer() const {
    auto answered = [road = *this](const Reply& reply) {
        clearMatch();
        PD::gamemMatchId = {};
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            return reply.unanswered() ? road.start(false, [] {}) : road.onStay();  // silence is no reason not to play
        }
        const Json offered = reply.data();
        PD::gameThemeAdd = offered["themeAdd"];
        PD::mergeGameThemeAdd(offered["familyAdd"]);
        PD::gamemMatchId = offered["matchId"];
        if (const Json trial = savedTrial(road.model); trial.exists()) return road.accept(offered, trial);
        auto decided = [road, offered](const Json& trial) { road.accept(offered, trial); };
        if (worthAsking(offered) && Panels::openForDecision("EndlessSkinSYPanel", offered, decided)) road.onStay();
        else road.decline(offered);
    };
    Machine::requestMsg("endlessSkinShiyong", {{"model", model}},
                        ifValid(MainScene::panel(MainScene::hall), std::move(answered)));
}

bool TrialSkin::worthAsking(const Json& offered) { return offered["trialSkinId"].integer() > 0 && PM.advOpen; }

void TrialSkin::decline(const Json& offered) const {
    PD::setSkinLevel(int(offered["skinLv"].integer()));
    PD::gameSkinAdd = offered["skinAdd"];
    start(false, [] {});
}

void TrialSkin::accept(const Json& offered, const Json& trial) const {
    if (!trial.isSet()) return decline(offered);
    saveTrial(model, trial);
    start(true, [mode = model, trial] { store(mode, trial); });
}
