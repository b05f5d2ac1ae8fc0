/*
 * Draws the locks of the hall's modes and entrances, and plays their opening and the guides that
 * follow. `addButtonLock` has to run first, because the entrances other than modes are found
 * through the map it fills. `updateLockState` then draws one feature by its state in PD: a mode
 * gets a dimmed card with a padlock, another entrance changes its marks and icon. A mode with a
 * pop stays locked in the Guide state and is queued in the hall's `pops`. `unlock` opens the
 * padlock, `onUnlocked` waits for an idle hall, and closing the guide raises the state to FirstIn.
 */
#include "src/screens/hall/Locks.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/Modes.h"
#include "src/screens/hall/Texts.h"

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
constexpr Color kDark{80, 80, 80}, kBright{255, 255, 255}, kCondition{255, 223, 74}, kTipEdge{47, 49, 112};
// Opacities. Locked pictures are dim, but their texts stay readable.
constexpr int kDimCard = 160, kDimIcon = 170, kDimText = 205, kFull = 255;
constexpr double kPadlockScale = 0.42;
constexpr Vec2 kPadlockAt{-27, 28};  // from the card's lower right corner
// The text with the condition: its font size, and its distance from the card's lower and right edges.
constexpr double kTipFont = 20, kTipBottom = 13, kTipRight = 48;
constexpr double kPadlockDelay = 0.4, kPadlockGrowSeconds = 0.2;
constexpr double kBrightenDelay = 0.6;  // after the padlock has begun to open
constexpr double kSkinTipAbove = 40;
constexpr const char *kPadlock = "spine/hall/suo_zudui", *kUnlockEffect = "spine/passPort/qlv_tongxingzheng";
constexpr const char *kTip = "unLockTip", *kSkinGuide = "ActSkinHouseGuidePanel";

// In world coordinates, because the guides are placed in the layer of the windows and not inside
// the card.
Vec2 middle(const Node& node) { return node.worldPoint({node.width() / 2, node.height() / 2}); }

bool isFarmOpen() { return PD::pigOpenState.status == PD::PigOpenState::running && PM.advOpen; }

void markIntroduced(int feature) {
    // Only ever raises the state, so a feature that is already further isn't set back. This relies
    // on the order of the enum's values.
    if (PD::getFuncState(feature) < State::FirstIn) PD::setFuncState(feature, State::FirstIn);
}

void setTipText(Text& tip, const std::string& condition) {
    tip.setText(condition);
    tip.setVisible(!condition.empty());
}

void dim(Node& picture, bool locked, int opacity) {
    picture.setTint(locked ? kDark : kBright);
    picture.setOpacity(locked ? opacity : kFull);
}

void dimCard(const Node& card, bool locked) {
    // Goes down to the leaves. Texts change only their opacity, pictures also their tint, and a
    // node with children is left as it is while its parts are handled.
    for (const Ref<Node>& part : card.children()) {
        if (dynamic_cast<Text*>(part.get())) part->setOpacity(locked ? kDimText : kFull);
        else if (part->children().empty()) dim(*part, locked, kDimCard);
        else dimCard(*part, locked);
    }
}

void setShown(const Node& button, const char* part, bool on) {
    if (Node* found = button.find(part)) found->setVisible(on);
}
}  // namespace

void Locks::addButtonLock() {
    for (const Entrance& entrance : kEntrances) {
        // Modes aren't in this map; `updateLockState` finds them through the hall. A lock of 0
        // means that the entrance is always open.
        if (entrance.lock) lockBtnEnums_[entrance.lock] = hall_.bg.node(entrance.node);
    }
    for (const BarEntrance& entrance : kBarEntrances) {
        if (entrance.entrance.lock) lockBtnEnums_[entrance.entrance.lock] = hall_.bar.getRBBtnBytag(entrance.tag);
    }
    lockBtnEnums_[Func::FAMILY] = hall_.bar.getRBBtnBytag(ButtonBar::family);
    lockBtnEnums_[Func::ActSkinHouse] = hall_.bg.node("btn_change_skin");
}

void Locks::updateLockState(int id) {
    const int state = PD::getFuncState(id);
    // The endless mode is never shown as locked. It goes straight to Guide, and nothing is drawn
    // for the old state.
    if (id == Func::GameEndless && state == State::Locked) return PD::setFuncState(id, State::Guide);
    if (const ModeButton* mode = hall_.mode(id)) return updateMode(*mode, state);
    auto button = lockBtnEnums_.find(id);
    // The pointer can be null if the layout or the bar has no such button.
    if (button != lockBtnEnums_.end() && button->second) updateEntrance(id, *button->second, state);
}

// --- Modes
void Locks::updateMode(const ModeButton& mode, int state) {
    if (mode.feature == Func::ActFood && !isFarmOpen()) return;
    if (state == State::Locked) return lock(mode);
    // Opens the mode for each state past Guide, and also for Guide if the mode has no pop to
    // introduce it.
    if (state != State::Guide || !mode.pop) return unlockWhenIdle(mode);
    // The card keeps its padlock until its turn in the queue, so that the player sees it open.
    lock(mode);
    hall_.pops.addPopQueueLayer(mode.pop);
}

void Locks::unlockWhenIdle(const ModeButton& mode) {
    const bool locked = hall_.bg.node(mode.button)->parent()->child(mode.padlock);
    // Only a card with a padlock has to wait, since its opening should be seen. The check is
    // repeated until no window is open and no other padlock is opening. If there is no padlock,
    // `unlock` returns false and the card is brightened at once.
    if (locked && !isIdle()) hall_.after(Panels::kIdleCheckSeconds, [this, &mode] { unlockWhenIdle(mode); });
    else if (!unlock(mode.feature)) brighten(mode);
}

bool Locks::isIdle() const { return !unlocking_ && Panels::isHallIdle(); }

void Locks::lock(const ModeButton& mode) {
    auto button = hall_.bg.node(mode.button);
    dimCard(*button, true);
    AM::stopSpineFrame(hall_.modeAnimation(mode), 0, mode.clip);
    const std::string condition = PD::getFuncLockTip(mode.feature);
    // The padlock is a sibling of the card, so `dimCard` doesn't darken it. If it is already
    // there, only the condition is updated, and repeated calls don't add a second one.
    auto padlock = button->parent()->child(mode.padlock);
    if (padlock) {
        if (auto tip = padlock->find<Text>(kTip)) setTipText(*tip, condition);
        return;
    }
    // Expects the card's anchor in its middle. A card of 200 x 100 at {500, 300} has its corner at
    // {600, 250}, and the padlock goes to {573, 278}.
    const Vec2 lowerRight = button->position() + Vec2{button->width(), -button->height()} * 0.5;
    const Vec2 at = lowerRight + kPadlockAt;
    padlock = AM::addSpine(button->parent(), kPadlock, {.pos = at, .loop = false, .donotPlay = true});
    if (!padlock) return;
    padlock->setName(mode.padlock);
    padlock->setScale(kPadlockScale);
    if (button->scaleX() < 1) {  // the hall has just opened, and the card is still growing: the padlock appears later
        padlock->setScale(0);
        padlock->run(Act::sequence(
            {Act::wait(kPadlockDelay), Act::ease(Ease::backOut, Act::scaleTo(kPadlockGrowSeconds, kPadlockScale))}));
    }
    const double left = button->find("title")->x();
    auto* tip = padlock->add<Text>("", kTipFont, kCondition);
    tip->setName(kTip);
    tip->setAnchor({0, 0.5});
    // The text may reach from the title's left edge to 48 before the card's right edge, and
    // shrinks if it is longer.
    tip->setBox({button->width() - left - kTipRight, 0});
    tip->setShrink(true);
    tip->setOutline(kTipEdge, 2);
    tip->setScale(1 / kPadlockScale);
    // The text is a child of the padlock, so its scale and place must undo the padlock's 0.42.
    // With a card 200 wide and the title at 20, {-180, 13} - {-27, 28} = {-153, -15}, which
    // divided by 0.42 is about {-364, -36}.
    tip->setPosition((Vec2{left - button->width(), kTipBottom} - kPadlockAt) * (1 / kPadlockScale));
    setTipText(*tip, condition);
}

void Locks::brighten(const ModeButton& mode) {
    dimCard(*hall_.bg.node(mode.button), false);
    AM::playSpine(hall_.modeAnimation(mode), {.playName = mode.clip});
}

bool Locks::unlock(int id) {
    // `id` must belong to a mode, because the result isn't checked for null.
    const ModeButton& mode = *hall_.mode(id);
    auto button = hall_.bg.node(mode.button);
    auto padlock = button->parent()->child<Skeleton>(mode.padlock);
    if (!padlock) return false;
    padlock->setName("");  // so that it opens only once
    if (Node* tip = padlock->child(kTip)) tip->remove();
    unlocking_ = true;
    // `onUnlocked` takes back both this block and `unlocking_`, so the animation has to reach its
    // end callback.
    hall_.blockTouches(true);
    hall_.after(kBrightenDelay, [this, &mode] { brighten(mode); });
    AM::playSpine(padlock, {.loop = false, .autoRemove = true, .func = [this, &mode] { onUnlocked(mode); }});
    return true;
}

void Locks::onUnlocked(const ModeButton& mode) {
    unlocking_ = false;
    hall_.blockTouches(false);
    // Without a guide this mode is finished, so the queue goes on.
    if (!mode.pop) return AM::showNextPop();
    Panels::whenHallIdle([this, &mode] { showGuide(mode); });  // another window may have opened
}

// The guide of the endless mode is forced, because new players must begin with this mode.
void Locks::showGuide(const ModeButton& mode) {
    auto button = hall_.bg.node(mode.button);
    const bool forced = mode.feature == Func::GameEndless;
    GuidePara guide{.parent = Panels::layer(), .forceGuide = forced, .pos = middle(*button)};
    // from top to bottom, so that the hand stays below the last visible caption
    for (const char* caption : {"title", "saiji_num", "devour_saiji_num", "num"})
        if (const auto text = button->find(caption); text && text->visible()) guide.maxHandY = text->worldPoint({}).y;
    guide.createWidget = [button, forced, feature = mode.feature] {
        Ref<Node> copy = button->clone(forced);
        // Matches `pos`, which is the middle of the card. The copy also leaves the card's parent,
        // so the parent's scale is applied to it.
        copy->setAnchor({0.5, 0.5});
        copy->setScale(button->parent()->scaleX());
        // A short tap reaches the card below before the guide closes, but the card only opens a mode that was
        // introduced.
        if (!forced) copy->onTouch([feature](TouchPhase, const Touch&) { markIntroduced(feature); });
        return copy;
    };
    guide.closeCallback = [this, &mode](bool inWidget) { onGuideClosed(mode, inWidget); };
    GameGuidePanel* shown = AM::createGuide(std::move(guide));
    // If no guide was made, the card must stay visible, since only the closing of a guide shows it
    // again.
    if (!shown) return;
    shown->setName(mode.guide);
    if (forced) button->setVisible(false);
    if (mode.guidePage) Machine::trackPage(mode.guidePage, GPD::TYPE_SHOW);
}

void Locks::onGuideClosed(const ModeButton& mode, bool inWidget) {
    hall_.bg.setVisible(mode.button, true);
    markIntroduced(mode.feature);
    // Closed beside the card, the queue goes on. A tap on the card is tracked as a click instead
    // and doesn't start the next pop-up.
    if (!inWidget) return AM::showNextPop();
    if (mode.guidePage) Machine::trackPage(mode.guidePage, GPD::TYPE_CLICK);
}

// --- Other entrances
void Locks::updateEntrance(int id, Node& button, int state) {
    if (id == Func::ActSkinHouse && state <= State::Guide)
        return;  // it has no lock, and `checkSkinHouseGuide` shows its guide
    const bool locked = state == State::Locked;
    setShown(button, "Image_new", state == State::FirstIn);
    setShown(button, "lock", locked);
    setShown(button, "Panel_redp", state > State::Guide);
    if (Node* text = button.find("text")) text->setOpacity(locked ? kDimText : kFull);
    if (auto icon = button.find<Skeleton>("spineEff")) {
        dim(*icon, locked, kDimIcon);
        if (locked) AM::stopSpineFrame(icon);
        else AM::playSpine(icon);
    }
    // The entrance already looks open at this point; the effect of the opening lock is played on
    // top of it.
    if (state != State::Guide) return;
    AM::addSpine(
        &button, kUnlockEffect,
        {.playName = "suo", .pos = button.find("lock")->position(), .loop = false, .autoRemove = true, .func = [id] {
             // The state is read again, because it may have changed while the effect was playing.
             if (PD::getFuncState(id) == State::Guide) PD::setFuncState(id, State::FirstIn);
         }});
}

void Locks::checkSkinHouseGuide() {
    // The guide gives way to all queued pop-ups, open windows and opening padlocks. If one of them
    // is in the way, nothing is scheduled, so this must be called again later.
    if (hall_.pops.empty() && isIdle() && PD::getFuncState(Func::ActSkinHouse) == State::Guide) lockGuide();
}

void Locks::lockGuide() {
    // Needs the entry that `addButtonLock` made for this feature.
    Node* button = lockBtnEnums_[Func::ActSkinHouse];
    const Vec2 at = middle(*button);
    GameGuidePanel* guide = AM::createGuide({.parent = Panels::layer(),
                                             .pos = at,
                                             .createWidget = [button] { return button->clone(); },
                                             .closeCallback = [](bool) { markIntroduced(Func::ActSkinHouse); },
                                             .tipStr = LG::hallData::tip,
                                             .tipPos = at + Vec2{0, kSkinTipAbove}});
    if (guide) guide->setName(kSkinGuide);
}
