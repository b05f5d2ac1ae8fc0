#pragma once
// A match's own source of chance: the same seed gives the same match, whatever else in the program plays dice. Draw once a
// statement: in which order a compiler works out the parts of one is its own affair.

#include <cstddef>
#include <cstdint>
#include <utility>

namespace arena {
class Chance {
public:
    explicit Chance(uint64_t seed) : state_(seed) {}

    double unit() { return double(next() >> 11) * 0x1p-53; }  // 0 <= x < 1
    double between(double low, double high) { return low + (high - low) * unit(); }
    int below(int count) { return int(unit() * count); }
    bool happens(double share) { return unit() < share; }
    template <class List>
    void shuffle(List& all) {
        for (size_t i = all.size(); i > 1; --i) std::swap(all[i - 1], all[size_t(below(int(i)))]);
    }
    uint64_t next() {
        uint64_t z = state_ += 0x9E3779B97F4A7C15;
        z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
        z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
        return z ^ (z >> 31);
    }

private:
    uint64_t state_;
};
}  // namespace arena
