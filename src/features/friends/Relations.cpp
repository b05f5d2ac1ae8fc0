/*
 * Loads the requests to begin or to end a relation into PD::relationRequests and derives the
 * red-dot flag from both lists. A reply replaces one list and announces it; the flag is worked out
 * once both lists are there.
 */
#include "src/features/friends/Relations.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/HallState.h"
#include "src/player/User.h"

namespace {
int lastRequest[2]{};  // only the latest answer counts

PD::ResetAtLogin resetState([] {
    for (PD::RelationRequests& list : PD::relationRequests) list.reset();
});
}  // namespace

void AM::getRelationRequests(PD::RelationRequest type) {
    const size_t at = size_t(type) - 1;
    // Each call takes a new number for its list. If call 5 is answered after call 6 was sent, 5 no
    // longer matches and the answer is dropped, as is one from an earlier login.
    auto answered = [type, at, number = ++lastRequest[at], login = PD::loginNumber](const Reply& reply) {
        if (number != lastRequest[at] || login != PD::loginNumber) return;
        if (!reply.ok()) return TipMg::showTip(reply.message());
        std::vector<Json>& list = PD::relationRequests[at].emplace();
        for (const Json& request : reply.data()["list"]) list.push_back(request);
        Events::dispatch(TM::UPDATE_SJ_APPLYLIST, Json(int(type)));
        const auto& [begin, end] = PD::relationRequests;
        if (!begin || !end) return;
        PD::friendRelationApplyTips = !begin->empty() || !end->empty();
        Events::dispatch(TM::UPDATE_SJ_TIMES);
    };
    Machine::requestMsg("relation_request_list", {{"type", int(type)}}, answered, {.withAnimi = false});
}
