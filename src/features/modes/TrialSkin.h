#pragma once
// Before a match played alone the server may offer a skin and further strengths on trial, for a watched advert. What
// the player then has goes into the next match (modes/NextMatch.h).

#include <functional>
#include <string>

#include "engine/io/Json.h"

struct TrialSkin {
    std::string model;  // PD::model_before: the mode that asks
    // Tells the server that the match begins. With a trial, `store` puts what was taken into the match.
    std::function<void(bool trial, std::function<void()> store)> start;
    std::function<void()> onStay;  // the player does for now: refused, or asked whether to take the skin

    void offer() const;
    static bool worthAsking(const Json& offered);  // whether there is something to decide

    // An advert was seen for it. It stays the player's until a match of that mode has begun with it, however many starts fail.
    static void saveTrial(const std::string& mode, const Json& trial);
    static Json savedTrial(const std::string& mode);                         // absent: nothing
    static void useInNextMatch(const std::string& mode, const Json& trial);  // along, into the next match
    static void useNone();
    static void markUsed();  // the match begins

private:
    void decline(const Json& offered) const;
    void accept(const Json& offered, const Json& trial) const;
};
