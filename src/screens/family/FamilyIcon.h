#pragma once
// Family badges, and the steps of the families' guides.

#include <functional>
#include <optional>
#include <string>

#include "src/features/family/Family.h"
#include "src/parts/popups/GameGuidePanel.h"

// Shows the badge in the middle of `holder`, or replaces it.
void showFamilyIcon(Node* holder, const FM::Style& style);

// Shows the badge of a tier of the families' event, from 1. Default position: the middle.
void showTierBadge(Node* holder, int tier, double scale, std::optional<Vec2> position = {});

// A step of a guide. Each account sees it only once.
struct FamilyGuideStep {
    std::string key;  // in the device's storage, without the account's id
    std::string text;
    std::string voice;            // a file in sound/, without its ending; "": none
    std::function<void()> ended;  // called after the step was stored as done
    bool wholeKey = false;        // `key` already contains the account's id
};
bool isFamilyGuideDue(const std::string& key, bool wholeKey = false);
// Replaces a step that is still shown.
void showFamilyGuide(Node* screen, FamilyGuideStep step, GuidePara para = {});
void endFamilyGuide(const std::string& key, bool wholeKey = false);
// Points at a button. If `forced`, the player can only tap a copy of it, which does the same. `tip`: place of the text,
// from the middle of the button.
GuidePara pointingAt(CheckedPtr<Node> button, bool forced, Vec2 tip);
