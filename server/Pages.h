#pragma once
// Pagination of long lists. Any page number is valid.

#include <algorithm>
#include <cstdint>

struct RowsOfPage {
    int64_t first, end;  // `first` counts from 0; both are `count` beyond the last page
    RowsOfPage(int64_t page, int64_t size, int64_t count)
        : first(std::min(count, (std::clamp<int64_t>(page, 1, count / size + 2) - 1) * size)),
          end(std::min(count, first + size)) {}
};
