#pragma once
// A themed skin as the server tells it: a ladder of one or three forms, and the step that it has reached.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "src/screens/skinShop/SkinHouse.h"

struct ThemedSkin {
    using Attributes = std::vector<std::pair<int, Json>>;  // what it adds in a match, by the attribute's number
    struct Form {
        explicit Form(const Json& row);
        int64_t id, dress;
        int quality;
        Attributes attributes;
    };
    struct Step {
        explicit Step(const Json& row);
        int64_t id, dress, stones, drops, gold;  // the last three: what the next operation costs
        int quality, number;
        bool leadsToAwakening;  // the next operation
        Attributes attributes;
        int petals() const { return (number - 1) % 6; }  // advances done in this form, up to five
    };
    enum State { locked = 1, advanceNext, awakenNext, complete };

    explicit ThemedSkin(const Json& row);
    State state() const;
    bool ready() const;          // what comes next can be paid
    size_t reachedForm() const;  // its place on the ladder

    int64_t id, realId, endTime;
    bool own;
    SkinHouse::Pieces pieces;
    std::vector<int> sources;
    std::vector<Form> forms;
    Step current, next;
    std::string name;  // of the whole
};

namespace SkinHouse {
// The attributes in rows: what is added now, and, where given, then.
void showAttributes(ScrollView* view, const Ref<Node>& sample, const ThemedSkin::Attributes& now, int64_t dress,
                    const ThemedSkin::Attributes* then = nullptr, int64_t thenDress = 0);
}  // namespace SkinHouse
