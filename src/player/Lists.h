#pragma once
// PD: lists that the server gives page by page, and data that several screens of a feature share.

#include <vector>

#include "engine/io/Json.h"

struct PagedList {
    std::vector<Json> data;
    int page = 0;                    // the last one that came
    Json fans_type = 0, offset = 0;  // where the server goes on, as it told
    bool loadOver = false, isLoading = false;
    bool hasLoaded = false;                               // some page has come, be it before a fresh start
    int next() const { return page < 1 ? 2 : page + 1; }  // only who opens the list asks for its first page
    int number = 0;  // another for each fresh start: what was asked for before it is of no use
};

namespace PD {
inline PagedList happyCoinIncomeData, happyCoinExpenditureData, happyUndoneOrderData, happyDoneOrderData;
inline Json limitedSkinLotteryMainData, soulSnakeData, soulSnakeLevelAward;
}  // namespace PD
