/*
 * Settles, before a match starts, which trial skin and bonuses the player takes into it. The reply
 * to offer() clears what the last match left, stores the new theme bonuses and match id, and then
 * leads to accept() or decline(), directly or through the panel that asks. Both end in start(),
 * and a trial is written to PD only in the callback given to it.
 */
#include "src/app/Tools/TrialSkin.h"

#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/NextMatch.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/views/MainScene.h"

namespace {
void clearMatch() {
    PD::gameThemeAdd = PD::gameSkinAdd = PD::gamePotentialAdd = {};
    PD::gameTryOutSkinId.reset();
}

Json potentials(const Json& attrIds) {
    Json list = Json::list();
    for (const Json& id : attrIds) {
        if (const PlainRow* row = GD::potential[id.integer()])
            list.push({{"id", id.integer()}, {"val", (*row)["value"]}});
    }
    return list;
}

Json waiting;  // what an advert was seen for, by its mode, until a match begins with it
PD::Topic another([] { waiting = {}; });

void storeTrial(const Json& taken) {
    PD::gameTryOutSkinId = taken["trialSkinId"].integer();
    PD::gamePotentialAdd = potentials(taken["attrIds"]);
    PD::gameSkinAdd = taken["trialAdd"];
    PD::setSkinLevel(1);
}
}  // namespace

void TrialSkin::offer() const {
    // The lambda holds a copy of this object, because the reply arrives after offer() has
    // returned.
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
        // An advert already seen for this mode is used up first, without asking again.
        if (const Json taken = waiting[road.model]; taken.exists()) return road.accept(offered, taken);
        auto decided = [road, offered](const Json& taken) { road.accept(offered, taken); };
        // If the panel cannot be asked, the offer counts as declined and the match still starts.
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

void TrialSkin::accept(const Json& offered, const Json& taken) const {
    if (!taken.given()) return decline(offered);
    waiting.set(model, taken);
    // The answer leaves `waiting` only when this callback runs. If the start fails before that,
    // the next offer in this mode finds it again.
    start(true, [mode = model, taken] {
        waiting.erase(mode);
        storeTrial(taken);
    });
}
