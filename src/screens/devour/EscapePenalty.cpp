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
    auto restored = [points, changed] {
        DialogMg::showDialog(AM::formatText(LG::devour::restored, {points}),
                             {.func = [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, "101"); }});
        changed();
    };
    Machine::requestMsg("AD", {{"gameType", TM::AD_QCTPCF}}, ifValid(lobby, [lobby, restored](const Reply& reply) {
                            if (!reply.done()) return TipMg::showTip(reply.message());
                            EscapePenalty::restore(lobby, restored);
                        }));
}

void showPenalty(Node* lobby, EscapePenalty::AdCount adverts, int64_t forLeaving, int64_t lost,
                 std::function<void()> changed) {
    if (adverts.seen < adverts.limit) {
        BaseGame* offer = Panels::open("DevourDecreasePanel",
                                       {{"content", AM::formatText(LG::devour::mayRestore, {lost, forLeaving})},
                                        {"cofirmText", AM::formatText("(%s/%s)", {adverts.seen, adverts.limit})}},
                                       lobby);
        if (!offer) return;
        return offer->whenDecided(ifValid(lobby, [=](const Json& watches) {
            if (watches.flag()) watchAd(lobby, forLeaving, changed);
        }));
    }
    lobby->after(kDialogDelaySeconds, [forLeaving] {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        DialogMg::showDialog(AM::formatText(LG::devour::punished, {forLeaving}));
    });
}
}  // namespace

void EscapePenalty::settle(Node* lobby, AdCount adverts, std::function<void()> changed) {
    AM::sendUntilAnswered("blackHoleEscapeSettle", kModel, ifValid(lobby, [=](const Reply& reply) {
                              if (!reply.ok()) return TipMg::showTip(reply.message());
                              const Json& cost = reply.data()[0];
                              const int64_t forLeaving = std::abs(cost["runStar"].integer());
                              PD::devourPenalty = forLeaving;
                              if (forLeaving > 0) {
                                  showPenalty(lobby, adverts, forLeaving, std::abs(cost["addStar"].integer()), changed);
                                  AM::sendUntilAnswered("blackHoleEscapeSettle", Json(kModel).set("told", 1));
                              }
                              changed();
                          }));
}

// The advert has been seen: the points come back, wherever the player is by then.
void EscapePenalty::restore(Node* asker, std::function<void()> restored) {
    auto answered = [asker = Weak<Node>(asker), restored = std::move(restored)](const Reply& reply) {
        if (reply.ok()) PD::devourPenalty = 0;
        if (!isValid(asker)) return;
        if (!reply.ok()) TipMg::showTip(reply.message());
        else if (restored) restored();
    };
    AM::sendUntilAnswered("seeAdRunPunishment", kModel, answered);
}
