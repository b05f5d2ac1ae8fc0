#pragma once
// A themed skin. It has one or three forms. The player advances a form five times, then it awakens to the next.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "src/screens/skinShop/SkinHouse.h"

struct ThemedSkin {
    using Attributes = std::vector<std::pair<int, Json>>;  // number and value of each attribute
    struct Form {
        explicit Form(const Json& row);
        int64_t id, dress;
        int quality;
        Attributes attributes;
    };
    struct Step {
        explicit Step(const Json& row);
        int64_t id, dress;                          // id: the form's id
        int64_t stepStones, awakeningStones, gold;  // the price of the next step
        int quality, number;                        // number: from 1, over all forms
        bool leadsToAwakening;
        Attributes attributes;
        int petals() const { return (number - 1) % 6; }  // how often it was advanced in this form
    };
    enum State { locked = 1, advanceNext, awakenNext, complete };

    explicit ThemedSkin(const Json& row);
    State state() const;
    bool isAffordable() const;   // whether the player can pay for the next step, or for unlocking it
    size_t reachedForm() const;  // index in `forms`

    int64_t id, realId, endTime;  // realId: the reached form; endTime: of a loan, otherwise 0
    bool own;
    SkinHouse::Pieces pieces;
    std::vector<int> sources;  // as numbered by AM::jumpSkinDebrisPanel
    std::vector<Form> forms;
    Step current, next;
    std::string name;
};

namespace SkinHouse {
// With `next`, each row also shows the value after the next step.
void showAttributes(ScrollView* view, const Ref<Node>& sample, const ThemedSkin::Attributes& current, int64_t dress,
                    const ThemedSkin::Attributes* next = nullptr, int64_t nextDress = 0);
}  // namespace SkinHouse
