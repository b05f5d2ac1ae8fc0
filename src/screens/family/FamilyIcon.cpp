/*
 * Draws family and tier badges into nodes of other screens and runs single steps of the guides.
 * The family badge and the guide panel get fixed names, by which a later call finds the earlier
 * one, so nothing is remembered here. Whether a step is due is a stored flag: a caller asks
 * isFamilyGuideDue(), describes the target with pointingAt() and passes both to showFamilyGuide(),
 * which does not check the flag itself. Closing the panel clears it.
 */
#include "src/screens/family/FamilyIcon.h"

#include "engine/io/Storage.h"
#include "engine/layout/Layouts.h"
#include "engine/sound/Sound.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/User.h"

namespace {
constexpr const char* kBadgeName = "familyIconTemplate";
constexpr const char* kGuideName = "FirstInGuidePanel";

// For an account "77", "familyGuide_2_" becomes "familyGuide_2_77", so accounts on one device have
// separate flags.
std::string storageKey(const std::string& key, bool wholeKey) { return wholeKey ? key : key + PD::user.accid; }
}  // namespace

void showFamilyIcon(Node* holder, const FM::Style& style) {
    if (!holder) return;
    Node* badge = holder->child(kBadgeName);
    if (!badge) {
        Ref<Node> newBadge = Layouts::load("family/familyIcon1.csb");
        if (!newBadge) return;
        newBadge->setName(kBadgeName);
        newBadge->setAnchor({0.5, 0.5});
        newBadge->setPosition({holder->width() / 2, holder->height() / 2});
        holder->addChild(newBadge);
        badge = newBadge.get();
    }
    const ByName layers(badge);
    for (const auto& [layer, picture] :
         {std::pair{"icon", style.icon}, {"frame", style.frame}, {"color", style.color}}) {
        // A badge that is used again must lose the layers that the new style lacks.
        layers.setVisible(layer, !picture.empty());
        if (!picture.empty()) layers.setPicture(layer, picture + ".png");
    }
}

void showTierBadge(Node* holder, int tier, double scale, std::optional<Vec2> position) {
    constexpr const char* kClips[] = {"animation1", "animation2", "animation3", "animation4", "animation5"};
    // Tiers outside the range take the nearest clip: 0 gives animation1, 9 gives animation5.
    const char* clip = kClips[std::clamp(tier, 1, int(std::size(kClips))) - 1];
    if (Skeleton* badge =
            AM::addSpine(holder, "spine/family/icon_jiazuxunzhang1_5", {.playName = clip, .pos = position}))
        badge->setScale(scale);
}

// The default is true, so a step that was never stored is due.
bool isFamilyGuideDue(const std::string& key, bool wholeKey) { return Storage::flag(storageKey(key, wholeKey), true); }
void endFamilyGuide(const std::string& key, bool wholeKey) { Storage::setFlag(storageKey(key, wholeKey), false); }

void showFamilyGuide(Node* screen, FamilyGuideStep step, GuidePara para) {
    if (Node* earlier = screen->child(kGuideName)) earlier->remove();
    if (!step.voice.empty()) {
        Sound::stopEffects();
        AM::playSound("sound/" + step.voice + ".mp3");
    }
    para.parent = screen;
    if (para.createWidget) para.tipStr = step.text;
    else para.noTargetTipStr = step.text;
    para.closeCallback =
        ifValid(screen, [key = step.key, wholeKey = step.wholeKey, ended = std::move(step.ended)](bool) {
            // Stored before `ended` runs, so that a check made from there already skips this step.
            endFamilyGuide(key, wholeKey);
            if (ended) ended();
        });
    if (GameGuidePanel* guide = AM::createGuide(std::move(para))) guide->setName(kGuideName);
}

GuidePara pointingAt(CheckedPtr<Node> button, bool forced, Vec2 tip) {
    const Vec2 middle = button->worldPoint({button->width() / 2, button->height() / 2});
    GuidePara para{.forceGuide = forced, .pos = middle, .tipPos = {middle.x + tip.x, middle.y + tip.y}};
    if (const auto caption = button->child("text")) para.maxHandY = caption->worldPoint({}).y;  // may be absent
    // The button can be gone when the panel asks for its copy, hence the weak reference and the
    // empty node.
    para.createWidget = [button = Weak<Node>(button), forced] {
        return isValid(button) ? button->clone(forced) : make<Node>();
    };
    return para;
}
