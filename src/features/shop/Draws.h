#pragma once
// Loads and stores the data of the blind boxes, the lucky draw and the divination house.

#include <functional>

#include "src/parts/requests/Loading.h"

namespace PD {
inline Json mangheData;                          // the blind boxes; absent until loaded
inline Json divinationData, divinationTaskList;  // the divination house and its tasks; absent until loaded
inline Json divinationRun = 0;                   // id of the running draw in the divination house; 0 without one
}  // namespace PD

namespace AM {
void requstMangheData(Loaded callback = {});
void getDivinationMainData(Loaded callback = {});
void getDivinationTaskData(Loaded callback = {});

// Loads PD::luckLotteryData. `callback` gets the data, or the error code.
void getLuckLotteryData(std::function<void(bool loaded, const Json& dataOrCode)> callback = {});
// Draws once (`type` 1) or ten times (2) from the pool `id`. If the draw has failed, `callback` gets an absent value.
void getLuckLotteryDrawInfo(int64_t id, int type, std::function<void(const Json& won)> callback);
}  // namespace AM
