/*
 * Sends a connection report to the log, with the details packed as text in `info`.
 */
#include "src/app/Tools/AM/Reports.h"

#include "src/app/Tools/Machine.h"

void AM::reportConnectSocketInfo(ConnectReport reportType, const Json& info, bool isConnect) {
    Json report = {{"info", info.dump()}, {"isConnect", isConnect}};
    static constexpr const char* names[] = {"", "hall", "chat", "fight"};
    // The enum's value is the index, so the names must keep its order: value 2 sends "chat".
    // `noAddress` sends no type.
    if (reportType != ConnectReport::noAddress) report.set("reportType", names[int(reportType)]);
    Machine::requestMsg("log_match", report, {}, {.withAnimi = false});
}
