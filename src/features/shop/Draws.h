#pragma once
// PD: the state of the draws: blind boxes, the lucky draw, the divination house.

#include <functional>

#include "src/parts/requests/Loading.h"

namespace PD {
inline Json mangheData;                          // blind boxes; absent until loaded
inline Json divinationData, divinationTaskList;  // the divination house, and its tasks
inline Json divinationRun = 0;                   // the run that is played there, by the server's number; 0: none
}  // namespace PD

namespace AM {
void requstMangheData(Loaded callback = {});
void getDivinationMainData(Loaded callback = {});
void getDivinationTaskData(Loaded callback = {});

// PD::luckLotteryData. `callback` gets the data, or the code of the failure.
void getLuckLotteryData(std::function<void(bool loaded, const Json& dataOrCode)> callback = {});
// `type`: 1 one draw, 2 ten of them. The callback hears of a failure, too: then it gets an absent value.
void getLuckLotteryDrawInfo(int64_t id, int type, std::function<void(const Json& won)> callback);
}  // namespace AM
