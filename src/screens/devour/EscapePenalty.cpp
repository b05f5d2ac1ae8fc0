/*
 * Turns an early exit into a penalty that the player is told about and may partly win back.
 * `settle` gets the loss from the server and stores it in `PD::devourPenalty`; then either an
 * offer to watch an ad or a plain notice follows. An accepted offer leads through the ad request
 * to `restore`, which clears the stored penalty once the server agrees. The lobby's `changed`
 * callback runs after the settlement and again after a restoration.
 */
#include "src/screens/devour/EscapePenalty.h"

#include <cstdlib>

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/screens/devour/Texts.h"

namespace {
constexpr int kPage = 1650009;
constexpr double kDialogDelaySeconds = 0.5;
const Json kModel{{"model", "black_hole"}};

void watchAd(Node* lobby, int64_t points, const std::function<void()>& changed) {
    Machine::trackPage(kPage, GPD::TYPE_CLICK, "100");
    // Captures by value, because it runs long after this function has returned.
    auto onRestored = [points, changed] {
        DialogMg::showDialog(AM::formatText(LG::devour::restored, {points}),
                             {.func = [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, "101"); }});
        changed();
    };
    Machine::requestMsg("AD", {{"gameType", TM::AD_QCTPCF}}, ifValid(lobby, [lobby, onRestored](const Reply& reply) {
                            // Without a completed ad, nothing is restored and the penalty stays.
                            if (!reply.done()) return TipMg::showTip(reply.message());
                            EscapePenalty::restore(lobby, onRestored);
                        }));
}

void showPenalty(Node* lobby, EscapePenalty::AdCount ads, int64_t penalty, int64_t totalLoss,
                 std::function<void()> changed) {
    // With 1 of 3 ads seen, the offer appears with "(1/3)". With 3 of 3, only the delayed notice
    // is left.
    if (ads.seen < ads.limit) {
        BaseGame* offer = Panels::open("DevourDecreasePanel",
                                       {{"content", AM::formatText(LG::devour::mayRestore, {totalLoss, penalty})},
                                        {"cofirmText", AM::formatText("(%s/%s)", {ads.seen, ads.limit})}},
                                       lobby);
        if (!offer) return;
        return offer->whenDecided(ifValid(lobby, [=](const Json& accepted) {
            if (accepted.flag()) watchAd(lobby, penalty, changed);
        }));
    }
    lobby->after(kDialogDelaySeconds, [penalty] {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        DialogMg::showDialog(AM::formatText(LG::devour::punished, {penalty}));
    });
}
}  // namespace

void EscapePenalty::settle(Node* lobby, AdCount ads, std::function<void()> changed) {
    AM::sendUntilAnswered("blackHoleEscapeSettle", kModel, ifValid(lobby, [=](const Reply& reply) {
                              if (!reply.ok()) return TipMg::showTip(reply.message());
                              const Json& cost = reply.data()[0];
                              // The sign is dropped, so -3 and 3 both mean a loss of 3.
                              const int64_t penalty = std::abs(cost["runStar"].integer());
                              PD::devourPenalty = penalty;
                              if (penalty > 0) {
                                  showPenalty(lobby, ads, penalty, std::abs(cost["addStar"].integer()), changed);
                                  // Tells the server that the player has been informed. It's sent
                                  // only for a real loss, and its answer isn't used.
                                  AM::sendUntilAnswered("blackHoleEscapeSettle", Json(kModel).set("told", 1));
                              }
                              // Also runs when there was no loss, so the lobby is refreshed in
                              // both cases.
                              changed();
                          }));
}

// Repeats the request until the server answers, even if the screen has closed.
void EscapePenalty::restore(Node* screen, std::function<void()> restored) {
    auto onReply = [screen = Weak<Node>(screen), restored = std::move(restored)](const Reply& reply) {
        // Comes before the check of the screen: the stored penalty has to be cleared even if the
        // player has left. Everything after the check needs the screen.
        if (reply.ok()) PD::devourPenalty = 0;
        if (!isValid(screen)) return;
        if (!reply.ok()) TipMg::showTip(reply.message());
        else if (restored) restored();
    };
    AM::sendUntilAnswered("seeAdRunPunishment", kModel, onReply);
}
