/*
 * Requests the data of the blind boxes, the divination house and the lucky draw, and keeps it in
 * PD. The simple lists go through loadData with a function that stores them. The lucky draw
 * handles its replies itself, because its callbacks also hear of failures and a draw without a
 * reply needs a reload.
 */
#include "src/features/shop/Draws.h"

#include "src/features/shop/LuckLottery.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] { PD::mangheData = PD::divinationData = PD::divinationTaskList = {}; });
PD::LoginPart parts[] = {{"manghe_main", [](const Json&) { AM::requstMangheData(); }},
                         {"divination_page", [](const Json&) { AM::getDivinationMainData(); }}};
}  // namespace

namespace AM {
void requstMangheData(Loaded callback) {
    loadData(
        "manghe_main", {}, [](const Json& data) { PD::mangheData = data; }, std::move(callback));
}
void getDivinationMainData(Loaded callback) {
    loadData(
        "divination_page", {{"run", PD::divinationRun}}, [](const Json& data) { PD::divinationData = data; },
        std::move(callback));
}
void getDivinationTaskData(Loaded callback) {
    loadData(
        "divination_task", {}, [](const Json& data) { PD::divinationTaskList = data["list"]; }, std::move(callback));
}

void getLuckLotteryData(std::function<void(bool, const Json&)> callback) {
    // Read before the move below empties `callback`. Only an awaited load shows the overlay, and a
    // failure of any other load stays silent.
    const bool awaited = bool(callback);
    auto answered = [callback = std::move(callback)](const Reply& reply) {
        // Stored before the callback runs, so that it can read PD::luckLotteryData as well as its
        // argument.
        if (reply.ok()) PD::setLuckLotteryData(reply.data());
        if (!callback) return;
        callback(reply.ok(), reply.ok() ? reply.data() : reply["code"]);
        if (!reply.ok()) TipMg::showTip(reply.message());
    };
    Machine::requestMsg("luck_lottery_index", {}, answered, {.withAnimi = awaited, .forceCallBack = true});
}

void getLuckLotteryDrawInfo(int64_t id, int type, std::function<void(const Json&)> callback) {
    auto answered = [callback = std::move(callback)](const Reply& reply) {
        if (reply.ok()) return callback(reply.data());
        TipMg::showTip(reply.message());
        // The server has refused the draw, so the stored data still holds and the callback can run
        // at once.
        if (!reply.unanswered()) return callback({});
        // Reloads first, so that the callback finds the state after a possible draw. It runs even
        // if the reload fails.
        getLuckLotteryData([callback](bool, const Json&) { callback({}); });  // it may have been drawn all the same
    };
    Machine::requestMsg("luck_lottery_lottery", {{"id", id}, {"type", type}, {"round", PD::luckLotteryData.round}},
                        answered, {.changesAccount = true});
}
}  // namespace AM
