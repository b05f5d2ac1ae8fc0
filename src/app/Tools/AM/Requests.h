#pragma once
// Requests whose answers several screens share: the start of a match, paged lists, the skin draw, the pet snake.

#include <functional>

#include "engine/io/Json.h"
#include "src/app/Tools/AM/Loading.h"

namespace AM {
// Tell the server that a match begins, with or without the skin on trial. `callback` only when it may.
void endlessUseSYSkin(bool trial, std::function<void()> callback);
void surviveUseSYSkin(bool trial, std::function<void()> callback);

// Paged lists (Loading.h).
void getHappyCoinIncomeList(int curPage = 1, PageLoaded callback = {});
void getHappyCoinExpenditureList(int curPage = 1, PageLoaded callback = {});
void getHappyUndoneList(int curPage = 1, PageLoaded callback = {});
void getHappyDoneList(int curPage = 1, PageLoaded callback = {});

void getLimitedSkinLotteryData(std::function<void(bool loaded, const Json& dataOrCode)> callback = {});
void getSoulSnakeData(std::function<void()> callback = {});
void getSoulSnakeLevelAwardData(std::function<void()> callback = {});
void reqSkintipsInfo(std::function<void()> callback = {});  // the red dots of the skin house
void setGuideState(int type);                               // 1 team play, 2 the official account's red dot
}  // namespace AM
