#pragma once
// Stores lists that the server sends page by page, and data that several screens of a feature share.

#include <vector>

#include "engine/io/Json.h"

struct PagedList {
    std::vector<Json> data;
    int page = 0;                    // the last page that was loaded
    Json fans_type = 0, offset = 0;  // the server's cursor for the next page
    bool loadOver = false, isLoading = false;
    bool hasLoaded = false;  // a page has been loaded at some time, also before the list was reloaded
    int nextPage() const { return page < 1 ? 2 : page + 1; }  // page 1 is loaded by the screen with the list
    int loadNumber = 0;  // changes when the list is reloaded, so that late replies can be ignored
};

namespace PD {
inline PagedList happyCoinIncomeData, happyCoinExpenditureData, happyUndoneOrderData, happyDoneOrderData;
inline Json limitedSkinLotteryMainData, soulSnakeData, soulSnakeLevelAward;
}  // namespace PD
