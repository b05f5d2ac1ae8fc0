#pragma once
// Before a solo match, the server may offer a skin and bonuses on trial, which the player gets for watching an ad. The
// accepted trial goes into the next match (modes/NextMatch.h).

#include <functional>
#include <string>

#include "engine/io/Json.h"

struct TrialSkin {
    std::string model;  // the mode, one of PD::model_before
    // Begins the match, with or without the trial. Calls `store` when the match may begin; it takes the trial into the
    // match.
    std::function<void(bool trial, std::function<void()> store)> start;
    std::function<void()> onStay;  // no match begins for now: the request has failed, or the player is being asked

    void offer() const;  // requests an offer and begins the match, after asking the player if needed
    static bool hasOffer(const Json& offerData);  // whether there is a skin on trial, and an ad to pay for it

    // Remembers a trial for which the player has watched an ad, until a match of this mode has begun with it. It also
    // survives failed starts.
    static void saveTrial(const std::string& mode, const Json& trial);
    static Json savedTrial(const std::string& mode);  // absent if there is none
    static void useInNextMatch(const std::string& mode, const Json& trial);
    static void useNone();
    static void markUsed();  // call it when the match begins: forgets the saved trial

private:
    void decline(const Json& offerData) const;
    void accept(const Json& offerData, const Json& trial) const;
};
