#pragma once
// A themed skin as the server sends it. It has one or three forms. Within a form, the player advances it five times.
// Then it awakens to the next form.

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "src/screens/skinShop/SkinHouse.h"

struct ThemedSkin {
    using Attributes = std::vector<std::pair<int, Json>>;  // bonuses in a match: the attribute's number and the value
    struct Form {
        explicit Form(const Json& row);
        int64_t id, dress;
        int quality;
        Attributes attributes;
    };
    struct Step {
        explicit Step(const Json& row);
        int64_t id, dress;                          // id: of the form to which the step belongs
        int64_t stepStones, awakeningStones, gold;  // the price of leaving this step
        int quality, number;                        // number: from 1, counted over all forms
        bool leadsToAwakening;
        Attributes attributes;
        int petals() const { return (number - 1) % 6; }  // how often it was advanced in this form, up to 5
    };
    enum State { locked = 1, advanceNext, awakenNext, complete };

    explicit ThemedSkin(const Json& row);
    State state() const;
    bool isAffordable() const;   // whether the player can pay for unlocking, advancing or awakening it
    size_t reachedForm() const;  // index in `forms`

    int64_t id, realId, endTime;  // realId: of the form that the player has reached; endTime: of a loan, otherwise 0
    bool own;
    SkinHouse::Pieces pieces;
    std::vector<int> sources;  // where to get the pieces, as numbered by AM::jumpSkinDebrisPanel
    std::vector<Form> forms;
    Step current, next;
    std::string name;
};

namespace SkinHouse {
// Shows the attributes in rows. With `next`, each row also shows the value after the next step.
void showAttributes(ScrollView* view, const Ref<Node>& sample, const ThemedSkin::Attributes& current, int64_t dress,
                    const ThemedSkin::Attributes* next = nullptr, int64_t nextDress = 0);
}  // namespace SkinHouse
