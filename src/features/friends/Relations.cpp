#include "src/features/friends/Relations.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/HallState.h"
#include "src/player/User.h"

namespace {
int lastRequest[2]{};  // numbers of the latest requests; replies to earlier ones are ignored

PD::ResetAtLogin resetState([] {
    for (PD::RelationRequests& list : PD::relationRequests) list.reset();
});
}  // namespace

void AM::getRelationRequests(PD::RelationRequest type) {
    const size_t index = size_t(type) - 1;
    auto onReply = [type, index, requestNumber = ++lastRequest[index],
                    loginNumber = PD::loginNumber](const Reply& reply) {
        if (requestNumber != lastRequest[index] || loginNumber != PD::loginNumber) return;
        if (!reply.ok()) return TipMg::showTip(reply.message());
        std::vector<Json>& list = PD::relationRequests[index].emplace();
        for (const Json& request : reply.data()["list"]) list.push_back(request);
        Events::dispatch(TM::UPDATE_SJ_APPLYLIST, Json(int(type)));
        const auto& [beginRequests, endRequests] = PD::relationRequests;
        if (!beginRequests || !endRequests) return;
        PD::friendRelationApplyTips = !beginRequests->empty() || !endRequests->empty();
        Events::dispatch(TM::UPDATE_SJ_TIMES);
    };
    Machine::requestMsg("relation_request_list", {{"type", int(type)}}, onReply, {.withAnimi = false});
}
