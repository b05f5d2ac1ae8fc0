#pragma once
// What the family's screens draw and do alike.

#include <functional>
#include <optional>
#include <string>

#include "src/features/family/Family.h"
#include "src/parts/popups/GameGuidePanel.h"

// The badge, in the middle of `holder`. Again for another one.
void showFamilyIcon(Node* holder, const FM::Style& style);

// The badge of a tier of the event, from 1; totems wear them, too. Without a place: in the middle.
void showTierBadge(Node* holder, int tier, double scale, std::optional<Vec2> at = {});

// A step of a guide that an account sees once. A further call takes the place of what is still shown.
struct FamilyGuide {
    std::string key;  // in the device's storage, without the account
    std::string text;
    std::string voice;            // "": none
    std::function<void()> ended;  // after the step has been stored as done
    bool wholeKey = false;        // the key names the account by itself
};
bool isFamilyGuideDue(const std::string& key, bool wholeKey = false);
void showFamilyGuide(Node* screen, FamilyGuide step, GuidePara para = {});
void endFamilyGuide(const std::string& key, bool wholeKey = false);
// Points at a button: forced, only its copy can be tapped, which does what the button does.
GuidePara pointingAt(Node* button, bool forced, Vec2 tip);
