/*
 * Requests the payout of earned money and shows the outcome. A success and a missing answer both
 * dispatch TM::UPDATE_PLAYGAME_ATTENTION, while a definite refusal shows only its message.
 */
#include "src/features/payment/Withdraw.h"

#include "engine/scene/Events.h"
#include "engine/text/Text.h"
#include "src/base/hub/TagMg.h"
#include "src/features/rewards/Award.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/PlayerTexts.h"

namespace {
// Runs with the login data, so each login replaces the notice of the previous one.
PD::LoginPart notice("service_notice", [](const Json& data) { PD::serviceNotice = data["service_notice"].text(); });
}

namespace AM {
void showServiceNotice(Text* label) {
    if (!label || PD::serviceNotice.empty()) return;
    label->setText(PD::serviceNotice);
    label->setColor({201, 58, 66});
}

// `callback` is required here, unlike in reqWithdraw; it is called only on success.
void reqWithdrawGears(const Json& actId, std::function<void(const Json&)> callback) {
    Machine::requestMsg("withdrawGears", {{"actId", actId}}, [callback](const Reply& reply) {
        if (reply.ok()) callback(reply.data());
        else TipMg::showTip(reply.message());
    });
}

void reqWithdraw(const Json& data, std::function<void(const Json&)> callback, Node* button) {
    auto onReply = [callback = std::move(callback)](const Reply& reply) {
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            if (reply.unanswered())
                // The money may still have been paid out.
                Events::dispatch(TM::UPDATE_PLAYGAME_ATTENTION, reply.text);
            return;
        }
        TipMg::showTip(LG::withdrawn);
        // Runs before the event, so that listeners already see what the callback has changed. The
        // award comes last and doesn't depend on the callback.
        if (callback) callback(reply.data());
        Events::dispatch(TM::UPDATE_PLAYGAME_ATTENTION, reply.text);
        showCommonAward(reply.data());
    };
    Machine::claim(button, "withdraw", data, {.apply = onReply});
}
}  // namespace AM
