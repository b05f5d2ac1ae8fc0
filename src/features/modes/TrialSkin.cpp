/*
 * Settles which skin and bonuses the player takes into the next match. offer() asks the server,
 * then either uses a trial that was saved earlier, lets the player decide in a panel, or goes on
 * without one. accept() and decline() both end in start(), with or without a trial. An accepted
 * trial is saved by mode until markUsed() removes it, so it isn't lost if the match doesn't come
 * about.
 */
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
PerPlayer<Json> savedTrials;  // by mode; see TrialSkin::saveTrial
std::string activeMode;       // mode of the trial that goes into the next match
PD::ResetAtLogin login([] { activeMode.clear(); });

// Drops what goes into the next match, but not the saved trials, which offer() still needs.
void clearBonuses() {
    PD::gameThemeAdd = PD::gameSkinAdd = PD::gamePotentialAdd = {};
    TrialSkin::useNone();
}

// Turns ids into bonuses with the value from the table; ids without a row are left out. If only id
// 3 has a row, with value 5, the ids 3 and 9 give one entry: id 3 with 5.
Json potentials(const Json& attrIds) {
    Json list = Json::list();
    for (const Json& id : attrIds) {
        if (const PlainRow* row = GD::potential[id.integer()])
            list.push({{"id", id.integer()}, {"val", (*row)["value"]}});
    }
    return list;
}

void storeTrial(const std::string& mode, const Json& trial) {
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
    // A trial is played at level 1. decline() sets the level from the server's answer instead.
    PD::setSkinLevel(1);
}
void TrialSkin::useNone() {
    activeMode.clear();
    PD::gameTryOutSkinId.reset();
}
// Reads the mode and clears it in one step, so that a second call can't remove a trial saved for
// that mode in the meantime.
void TrialSkin::markUsed() { savedTrials().erase(std::exchange(activeMode, "")); }

void TrialSkin::offer() const {
    // Works on a copy, since the reply may come when the original object no longer exists.
    auto onReply = [trialSkin = *this](const Reply& reply) {
        // Comes before the check for failure, so that a match that starts without an answer
        // carries no bonuses from an earlier one.
        clearBonuses();
        PD::gamemMatchId = {};
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            if (reply.unanswered()) trialSkin.start(false, [] {});  // the match begins even without an answer
            else trialSkin.onStay();
            return;
        }
        const Json offerData = reply.data();
        PD::gameThemeAdd = offerData["themeAdd"];
        // Needs `gameThemeAdd` from the step above, as it adds the family bonuses to it.
        PD::mergeGameThemeAdd(offerData["familyAdd"]);
        PD::gamemMatchId = offerData["matchId"];
        if (const Json trial = savedTrial(trialSkin.model); trial.exists()) return trialSkin.accept(offerData, trial);
        auto onDecided = [trialSkin, offerData](const Json& trial) { trialSkin.accept(offerData, trial); };
        // If the panel opens, the match waits for onDecided. If there is no offer or the panel
        // can't be opened, nobody would decide, so the match goes on at once.
        if (hasOffer(offerData) && Panels::openForDecision("EndlessSkinSYPanel", offerData, onDecided))
            trialSkin.onStay();
        else trialSkin.decline(offerData);
    };
    Machine::requestMsg("endlessSkinShiyong", {{"model", model}},
                        ifValid(MainScene::panel(MainScene::hall), std::move(onReply)));
}

bool TrialSkin::hasOffer(const Json& offerData) { return offerData["trialSkinId"].integer() > 0 && PM.advOpen; }

void TrialSkin::decline(const Json& offerData) const {
    PD::setSkinLevel(int(offerData["skinLv"].integer()));
    PD::gameSkinAdd = offerData["skinAdd"];
    start(false, [] {});
}

void TrialSkin::accept(const Json& offerData, const Json& trial) const {
    // The panel reports a refusal as a trial that isn't set.
    if (!trial.isSet()) return decline(offerData);
    saveTrial(model, trial);
    // The skin and bonuses are stored in the function handed to start(), not here; the trial
    // itself is already saved by then.
    start(true, [mode = model, trial] { storeTrial(mode, trial); });
}
