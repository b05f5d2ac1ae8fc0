/*
 * Sends connection reports as `log_match` requests, without an overlay; a refusal shows a toast, a
 * missing reply shows nothing.
 */
#include "src/parts/requests/Reports.h"

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"

void AM::reportConnectSocketInfo(ConnectReport reportType, const Json& info, bool isConnect) {
    Json report = {{"info", info.dump()}, {"isConnect", isConnect}};
    static constexpr const char* names[] = {"", "hall", "chat", "fight"};
    // `game` (1) is sent as "hall". `noAddress` (4) lies beyond the table's last index, 3.
    if (reportType != ConnectReport::noAddress) report.set("reportType", names[int(reportType)]);
    auto onReply = [](const Reply& reply) {
        if (!reply.ok() && !reply.unanswered()) TipMg::showTip(reply.message());
    };
    Machine::requestMsg("log_match", report, onReply, {.withAnimi = false});
}
