#pragma once
// The random numbers of a match. The same seed always gives the same numbers. Draw only one number in a statement,
// because compilers may evaluate the parts of a statement in a different order.

#include <cstddef>
#include <cstdint>
#include <utility>

namespace arena {
class Chance {
public:
    explicit Chance(uint64_t seed) : state_(seed) {}

    double unit() { return double(next() >> 11) * 0x1p-53; }  // at least 0, less than 1
    double between(double low, double high) { return low + (high - low) * unit(); }
    int below(int count) { return int(unit() * count); }               // 0 to count - 1
    bool happens(double probability) { return unit() < probability; }  // true with this probability
    template <class List>
    void shuffle(List& list) {
        for (size_t i = list.size(); i > 1; --i) std::swap(list[i - 1], list[size_t(below(int(i)))]);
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
