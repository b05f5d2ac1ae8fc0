#pragma once
// PD: lists that the server gives page by page, and data that several screens of a feature share.

#include <vector>

#include "engine/io/Json.h"

struct PagedList {
    std::vector<Json> data;
    int page = 1;
    bool loadOver = false, isLoading = false;
};

namespace PD {
inline PagedList happyCoinIncomeData, happyCoinExpenditureData, happyUndoneOrderData, happyDoneOrderData;
inline Json limitedSkinLotteryMainData, soulSnakeData, soulSnakeLevelAward;
}  // namespace PD
