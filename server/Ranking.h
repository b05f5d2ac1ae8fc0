#pragma once
// Players ordered by a value, the highest first, such as a board, somebody's followers or a team. The server updates
// each ranking when an account changes (`LocalServer::rankedList`), so that nobody has to look through all accounts.

#include <cstdint>
#include <ext/pb_ds/assoc_container.hpp>
#include <ext/pb_ds/tree_policy.hpp>
#include <functional>
#include <string>
#include <utility>

struct Standing {
    std::string accid;
    int64_t value = 0;
    bool operator==(const Standing&) const = default;
};

class Ranking {
public:
    int64_t size() const { return int64_t(order_.size()); }
    Standing operator[](int64_t index) const {  // from 0
        const auto& [negativeValue, accid] = *order_.find_by_order(size_t(index));
        return {accid, -negativeValue};
    }
    int64_t countAhead(const Standing& standing) const {
        return int64_t(order_.order_of_key({-standing.value, standing.accid}));
    }
    int64_t countAbove(int64_t value) const { return countAhead({"", value}); }  // no accid sorts before ""
    int64_t sum() const { return int64_t(sum_); }

    void enter(const Standing& standing) {
        if (order_.insert({-standing.value, standing.accid}).second) sum_ += uint64_t(standing.value);
    }
    void leave(const Standing& standing) {
        if (order_.erase({-standing.value, standing.accid})) sum_ -= uint64_t(standing.value);
    }

private:
    using Entry = std::pair<int64_t, std::string>;
    __gnu_pbds::tree<Entry, __gnu_pbds::null_type, std::less<Entry>, __gnu_pbds::rb_tree_tag,
                     __gnu_pbds::tree_order_statistics_node_update>
        order_;
    uint64_t sum_ = 0;
};

using EnterList = std::function<void(const std::string& list, int64_t value)>;  // enters an account on a ranked list
