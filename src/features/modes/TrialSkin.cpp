#include "src/features/modes/TrialSkin.h"

#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/OfPlayer.h"
#include "src/player/User.h"

namespace {
OfPlayer<Json> waiting;  // what an advert was seen for, by its mode, until a match begins with it
std::string taken;       // the mode whose trial goes into the next match
PD::Topic login([] { taken.clear(); });

void clearMatch() {
    PD::gameThemeAdd = PD::gameSkinAdd = PD::gamePotentialAdd = {};
    TrialSkin::takeNone();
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
    TrialSkin::take(mode, trial);
    PD::gamePotentialAdd = potentials(trial["attrIds"]);
    PD::gameSkinAdd = trial["trialAdd"];
}
}  // namespace

void TrialSkin::keep(const std::string& mode, const Json& trial) { waiting().set(mode, trial); }
Json TrialSkin::kept(const std::string& mode) { return waiting()[mode]; }

void TrialSkin::take(const std::string& mode, const Json& trial) {
    taken = mode;
    PD::gameTryOutSkinId = trial["trialSkinId"].integer();
    PD::setSkinLevel(1);
}
void TrialSkin::takeNone() {
    taken.clear();
    PD::gameTryOutSkinId.reset();
}
void TrialSkin::used() { waiting().erase(std::exchange(taken, "")); }

void TrialSkin::offer() const {
    auto answered = [road = *this](const Reply& reply) {
        clearMatch();
        PD::gamemMatchId = {};
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            return reply.unanswered() ? road.start(false, [] {}) : road.stays();  // silence is no reason not to play
        }
        const Json offered = reply.data();
        PD::gameThemeAdd = offered["themeAdd"];
        PD::mergeGameThemeAdd(offered["familyAdd"]);
        PD::gamemMatchId = offered["matchId"];
        if (const Json trial = kept(road.model); trial.exists()) return road.accept(offered, trial);
        auto decided = [road, offered](const Json& trial) { road.accept(offered, trial); };
        if (worthAsking(offered) && Panels::ask("EndlessSkinSYPanel", offered, decided)) road.stays();
        else road.decline(offered);
    };
    Machine::requestMsg("endlessSkinShiyong", {{"model", model}},
                        alive(MainScene::panel(MainScene::hall), std::move(answered)));
}

bool TrialSkin::worthAsking(const Json& offered) { return offered["trialSkinId"].integer() > 0 && PM.advOpen; }

void TrialSkin::decline(const Json& offered) const {
    PD::setSkinLevel(int(offered["skinLv"].integer()));
    PD::gameSkinAdd = offered["skinAdd"];
    start(false, [] {});
}

void TrialSkin::accept(const Json& offered, const Json& trial) const {
    if (!trial.given()) return decline(offered);
    keep(model, trial);
    start(true, [mode = model, trial] { store(mode, trial); });
}
