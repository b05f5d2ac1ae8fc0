#pragma once
// Players in an order, who has the most first: a board, those who follow somebody, a team. The server keeps each of them
// as the records change (LocalServer::list), so that nobody looks through all records, however many there are.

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
        const auto& [less, accid] = *order_.find_by_order(size_t(index));
        return {accid, -less};
    }
    int64_t countAhead(const Standing& of) const { return int64_t(order_.order_of_key({-of.value, of.accid})); }
    int64_t countAbove(int64_t value) const { return countAhead({"", value}); }  // nobody is called ""
    int64_t sum() const { return int64_t(sum_); }

    void enter(const Standing& one) {
        if (order_.insert({-one.value, one.accid}).second) sum_ += uint64_t(one.value);
    }
    void leave(const Standing& one) {
        if (order_.erase({-one.value, one.accid})) sum_ -= uint64_t(one.value);
    }

private:
    using Entry = std::pair<int64_t, std::string>;
    __gnu_pbds::tree<Entry, __gnu_pbds::null_type, std::less<Entry>, __gnu_pbds::rb_tree_tag,
                     __gnu_pbds::tree_order_statistics_node_update>
        order_;
    uint64_t sum_ = 0;
};

using EnterList = std::function<void(const std::string& list, int64_t value)>;  // where a record tells its lists
