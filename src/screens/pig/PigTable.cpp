/*
 * Draws the dishes and boxes that PigData holds, and turns touches into moves, sales and merges. A
 * drag runs from onTouchBegan through onTouchMoved to onTouchEnded, which ends in putBack, sell or
 * drop. Both drop and algHC lead to merge, then playHcAnimi and finishMerge. New content goes to
 * PigData::updateItemData, while setItem only draws what is stored. The plate's status is the lock
 * that these paths share: a dragged or merging dish is `isHeld`, and gestures and automatic merges
 * take only `isFree` plates. Plates count from 1, so 0 can mean none.
 */
#include "src/screens/pig/PigTable.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ByName.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"

using PigData::boxHigh;
using PigData::boxNormal;
using PigData::boxShowNormal;

namespace {
constexpr double XOffset = 195, YOffset = 175;             // between two plates
constexpr Size kSquare{150, 150};                          // the touch area of a plate
constexpr int kDraggedOrder = 12, kMergingOrder = 13;      // above all plates
constexpr double kMergeDistance = 80, kMoveSeconds = 0.2;  // the dishes first move apart
constexpr double kPopScale = 1.4, kPulseScale = 1.2, kLitScale = 1.1, kBeatSeconds = 0.1, kHopHeight = 10;
constexpr int kLightOpacity = 153;
constexpr double kFallSeconds = 0.3, kBoxScale = 0.9, kBoxRestSeconds = 2;
constexpr double kRiseDistance = 100, kRiseSeconds = 1, kFadeSeconds = 0.5, kIncomeY = 25;
constexpr int kIncomeSeconds = 3;  // between two income texts, and the time whose gold they show

std::string pictureOf(int grade) { return "pig_" + std::to_string(grade) + ".png"; }

// Plays the box's animation again and again, with pauses.
void repeatAnimation(Skeleton* box) {
    // Alternates between "animation_stop" and one pass of the default animation. The sequence runs
    // on the box itself, which ties the raw pointer in the lambdas to the node it points to.
    box->run(Act::forever(Act::sequence(
        {Act::call([box] { AM::playSpine(box, {.playName = "animation_stop"}); }), Act::wait(kBoxRestSeconds),
         Act::call([box] { AM::playSpine(box, {.loop = false}); }), Act::wait(kBoxRestSeconds)})));
}
}  // namespace

PigTable::PigTable(Board board) : board_(std::move(board)) {
    auto sample = board_.plates->child("pigItem");
    for (int index = 1; index <= PigData::maxCount; ++index) {
        Ref<Node> view = sample->clone();
        view->setTag(index);
        board_.plates->addChild(view, index);
        // The array has one entry more than there are plates, so that a plate's number is its
        // index. Entry 0 is never filled.
        Cell& cell = cells_[size_t(index)];
        cell.view = view.get();
        cell.icon = view->find<Image>("icon");
        cell.box = view->find("animi");
        // Stays without a picture until setItemHighlight gives it the one of the dish.
        cell.light = view->add<Image>();
        cell.light->setName("iconAdd");
        cell.light->setAdditive(true);
        cell.light->setOpacity(kLightOpacity);
        cell.light->setPosition(cell.icon->position());
    }
    auto touch = board_.plates->parent()->child("touch");
    // One node receives the touches for the whole table, and plateAt finds the plate. A cancelled
    // touch passes no point, so the dish returns to its plate instead of being dropped or sold.
    touch->listenTouch({.began =
                            [this](const Touch& t) {
                                onTouchBegan(t.point);
                                return true;
                            },
                        .moved = [this](const Touch& t) { onTouchMoved(t.point); },
                        .ended = [this](const Touch& t) { onTouchEnded(t.point); },
                        .cancelled = [this](const Touch&) { onTouchEnded({}); }});
}

// Plates are numbered row by row, and y falls with each row. Dividing by 2.0 keeps the half steps
// of an even count: with four columns, the first would be at -1.5 * 195 = -292.5.
Vec2 PigTable::getPosByIndex(int index) {
    const int column = (index - 1) % PigData::XCount, row = (index - 1) / PigData::XCount;
    return {(column - (PigData::XCount - 1) / 2.0) * XOffset, ((PigData::YCount - 1) / 2.0 - row) * YOffset};
}

// The squares are 150 wide but 195 and 175 apart, so they never overlap and a point belongs to one
// plate at most. A point in the gaps gives 0.
int PigTable::plateAt(Vec2 world) const {
    const Vec2 point = board_.plates->localPoint(world);
    for (int index = 1; index <= PigData::maxCount; ++index)
        if (AM::coll_p_r(point, getPosByIndex(index), kSquare)) return index;
    return 0;
}

// --- The content of a plate

void PigTable::resetPosition(int index) const {
    // Undoes what a drag or an automatic merge did to the place and drawing order of the view.
    cell(index)->setPosition(getPosByIndex(index));
    cell(index)->setOrder(index);
}

// Redraws a plate completely from its stored grade, so it must first clear whatever an earlier
// dish, highlight or animation left on the view. Grade 0 is an empty plate, and boxes are special
// grades.
void PigTable::setItem(int index, bool init, bool withAnimi) {
    if (index < 1 || index > PigData::maxCount) return;
    Cell& cell = cells_[size_t(index)];
    const int grade = plate(index).grade;
    resetPosition(index);
    cell.light->setVisible(false);
    cell.view->setVisible(grade != 0);
    cell.box->removeChildren();
    // Must come before the scale and position are set. Otherwise a pulse still running would go on
    // changing them.
    cell.icon->stopActions();
    cell.icon->setScale(1);
    const Vec2 middle{cell.view->width() / 2, cell.view->height() / 2};
    cell.icon->setPosition(middle);
    const bool isBox = grade == boxNormal || grade == boxShowNormal || grade == boxHigh;
    cell.icon->setVisible(!isBox);
    if (isBox) {
        const char* kind = grade == boxHigh ? "spine/pig/heceng_hezi_lvhezi" : "spine/pig/heceng_hezi_fuhezi";
        if (Skeleton* box = AM::addSpine(cell.box, kind, {.playName = "animation_stop", .pos = Vec2{}})) {
            box->setScale(kBoxScale);
            repeatAnimation(box);
        }
    } else if (grade != 0) {
        cell.icon->setPicture(pictureOf(grade));
        cell.icon->find("numBg")->setVisible(grade > 0);
        cell.icon->find<Text>("num")->setText(std::to_string(grade));
    }
    cell.box->stopActions();
    cell.box->setPosition(middle);
    // Icon and box container are both animated without asking which is in use: for a box the icon
    // is hidden, and for a dish the container has no children. A box falls from one stage height
    // above its place.
    if (withAnimi && grade != 0) {
        cell.icon->run(Act::sequence({Act::scaleTo(kBeatSeconds, kPopScale), Act::scaleTo(kBeatSeconds, 1)}));
        cell.box->setPosition(middle + Vec2{0, Stage::size().height});
        cell.box->run(Act::moveTo(kFallSeconds, middle));
    }
    // A change on one plate can move the title of best dish to another, so the light is worked out
    // again on each drawing.
    showBest();
    outputMoneyShow(index, init);
    board_.onPlateDrawn(index);
}

// Puts a golden light under the best dish.
void PigTable::showBest() const {
    // The comparison starts at grade 1, so a dish of grade 1 never gets the light. Among equals
    // the lowest plate wins: grades 1, 3, 3 on plates 1 to 3 light up plate 2.
    int best = 0;
    for (int index = 1; index <= PigData::maxCount; ++index)
        if (plate(index).grade > (best ? plate(best).grade : 1)) best = index;
    auto light = board_.plates->child("best");
    light->setVisible(best != 0);
    if (best) light->setPosition(getPosByIndex(best));
}

// Cancels the old timer first, so repeated calls don't add up to several timers on one plate. For
// an empty plate or a box, that is all it does.
void PigTable::outputMoneyShow(int index, bool showDelay) {
    Cell& cell = cells_[size_t(index)];
    cell.view->cancel(cell.incomeTimer);
    if (plate(index).grade <= 0) return;
    const bool fast = PigData::speedUpData.isInSpeedUp;
    // Read once per call, so a change of the speed-up reaches a running timer only when this
    // method is called again.
    const double period = PigData::outputUnitTime * (fast ? 1 : kIncomeSeconds);
    auto start = [this, index, period] {
        cells_[size_t(index)].incomeTimer =
            cells_[size_t(index)].view->every(period, [this, index](double) { showIncome(index); });
    };
    if (!showDelay) return start();
    // The delay and the repeating timer share `incomeTimer`. `start` overwrites the number when
    // the delay is over, so cancelling always meets the timer that is still due.
    cell.incomeTimer = cell.view->after(Random::unit() * period, [this, index, start] {
        showIncome(index);
        start();
    });
}

void PigTable::showIncome(int index) {
    Cell& cell = cells_[size_t(index)];
    const int grade = plate(index).grade;
    const FoodSundry* food = GD::foodSundry[grade];
    if (!food) return;
    // The pulse would disturb two other uses of the icon: the movement of a merge, and the
    // enlarged scale that marks the equals of a dragged dish. The text appears in these cases too.
    if (!cell.hcState && !(pigSel_ && plate(pigSel_).grade == grade)) {
        cell.icon->run(Act::sequence(
            {Act::together({Act::scaleTo(kBeatSeconds, kPulseScale), Act::moveBy(kBeatSeconds, {0, kHopHeight})}),
             Act::together({Act::scaleTo(kBeatSeconds, 1), Act::moveBy(kBeatSeconds, {0, -kHopHeight})})}));
    }
    Ref<Node> text = board_.income->clone();
    text->setName("outputShow");
    text->setVisible(true);
    // With a `getCoinSpeed` of 500, this shows "+1,500".
    ByName(text).setText("Text_1", "+" + PigTool::getRPScoreShow(kIncomeSeconds * food->getCoinSpeed));
    text->setPosition({cell.view->width() / 2, cell.view->height() / 2 + kIncomeY});
    cell.view->addChild(text);
    text->run(Act::sequence({Act::moveBy(kRiseSeconds, {0, kRiseDistance}), Act::removeSelf()}));
    // Runs beside the rise and starts halfway, so the text has just faded out when the other
    // sequence removes it after one second.
    text->run(Act::sequence({Act::wait(kRiseSeconds - kFadeSeconds), Act::fadeOut(kFadeSeconds)}));
}

// --- Dragging

void PigTable::onTouchBegan(Vec2 point) {
    pigSel_ = 0;
    const int index = plateAt(point);
    // A plate that is part of a merge is held and can't be grabbed until finishMerge releases it.
    if (!index || plate(index).status != PigData::isFree) return;
    // Negative grades react to the touch at once and are never dragged.
    if (plate(index).grade < 0) return board_.onBoxTapped(index);
    if (plate(index).grade == 0) return;
    pigSel_ = index;
    // From here on algHC passes over this dish. Each way out of the drag has to release it:
    // putBack, sell, the move in drop, or finishMerge.
    plate(index).status = PigData::isHeld;
    Cell& cell = cells_[size_t(index)];
    // No income shows during the drag. putBack starts the timer again if the dish returns.
    cell.view->cancel(cell.incomeTimer);
    if (auto text = cell.view->child("outputShow")) text->remove();
    setItemHighlight(index, true);
}

void PigTable::onTouchMoved(Vec2 point) {
    if (!pigSel_) return;
    cell(pigSel_)->setPosition(board_.plates->localPoint(point));
    cell(pigSel_)->setOrder(kDraggedOrder);
    board_.onDragged(point);
}

void PigTable::onTouchEnded(std::optional<Vec2> point) {
    if (!pigSel_) return;
    const int start = pigSel_;
    // Must run while the plate still has its grade, which is how the marked dishes are found. A
    // sale or move clears it.
    setItemHighlight(start, false);
    pigSel_ = 0;
    board_.onDragged({});
    if (!point) return putBack(start);
    // checkSaleFood measures where the view is, so the view has to be at the point of release
    // first.
    cell(start)->setPosition(board_.plates->localPoint(*point));
    if (checkSaleFood(start)) sell(start);
    else drop(start, *point);
}

// The stored grade hasn't changed during the drag, so only the status, the view and the timer need
// restoring.
void PigTable::putBack(int index) {
    plate(index).status = PigData::isFree;
    resetPosition(index);
    outputMoneyShow(index, false);
}

bool PigTable::checkSaleFood(int index) const {
    auto view = cell(index);
    return board_.shop->containsPoint(view->worldPoint({view->width() / 2, view->height() / 2}));
}

void PigTable::sell(int index) {
    // Uses the grade before updateItemData clears it. A grade without an entry in the table pays
    // nothing, but the plate is emptied all the same.
    if (const FoodSundry* food = GD::foodSundry[plate(index).grade]) PigData::setMoney(food->salePrice, true);
    PigTool::playMoneyAnimi();
    plate(index).status = PigData::isFree;
    PigData::updateItemData(index, 0);
}

// For a dish of grade 3, another free 3 means a merge, an empty plate a move, and a 4 or a gap the
// way back. Dishes of `maxGrade` don't merge, so they return as well.
void PigTable::drop(int start, Vec2 point) {
    const int target = plateAt(point), grade = plate(start).grade;
    const bool free = target && target != start && plate(target).status == PigData::isFree;
    if (free && plate(target).grade == grade && grade < PigData::maxGrade) {
        // The start plate has been held since the touch began. Now the target is locked too, as
        // merge expects of both.
        plate(target).status = PigData::isHeld;
        return merge(start, target);
    }
    if (!free || plate(target).grade != 0) return putBack(start);
    plate(start).status = PigData::isFree;
    PigData::updateItemData(target, grade);
    PigData::updateItemData(start, 0);
}

// Marks the other dishes of the same grade.
void PigTable::setItemHighlight(int index, bool on) {
    const int grade = plate(index).grade;
    if (grade <= 0) return;
    for (int other = 1; other <= PigData::maxCount; ++other) {
        Cell& cell = cells_[size_t(other)];
        // A merging dish moves its icon itself, and stopping that would also stop the call that
        // completes the merge.
        if (other == index || plate(other).grade != grade || cell.hcState) continue;
        cell.icon->stopActions();
        // The pulse may have been stopped in the middle of its hop, which would leave the icon too
        // high.
        cell.icon->setPosition({cell.view->width() / 2, cell.view->height() / 2});
        cell.light->setVisible(on);
        cell.light->setPicture(pictureOf(grade));
        cell.light->setSize(kSquare);
        for (const auto& part : {cell.icon, cell.light}) part->setScale(on ? kLitScale : 1);
    }
}

// --- Merging. Both plates are `isHeld` until it is done.

void PigTable::merge(int start, int target) {
    // Both views now lie on the same spot, from which playHcAnimi moves the icons apart and
    // together again.
    cell(start)->setPosition(getPosByIndex(target));
    playHcAnimi(start, target, [this, start, target] {
        const int grade = plate(target).grade + 1;
        // Two dishes of grade 4 give a 5. Without an offer it is placed directly; otherwise the
        // pop-up's answer brings the grade to place, and both plates stay held until then.
        if (!PigData::checkHcLevel(grade)) return finishMerge(start, target, grade);
        auto finish = [this, start, target](bool watched, int placedGrade) {
            if (watched) board_.onAdWatched();
            finishMerge(start, target, placedGrade);
        };
        PigPopups::offerFreeLevelUp(grade, PigData::levelRules().TrigerLvUpFinalLV, true,
                                    ifValid(cell(target), finish));
    });
}

// Ends the lock taken by drop or algHC. Without the release, neither touches nor automatic merges
// could use these plates again.
void PigTable::finishMerge(int start, int target, int grade) {
    plate(start).status = plate(target).status = PigData::isFree;
    PigData::updateItemData(start, 0);
    PigData::updateItemData(target, grade);
    playHcFlash(target);
}

void PigTable::playHcFlash(int index) const {
    AM::addSpine(cell(index), "spine/pig/hechengandjiasu", {.playName = "hecheng", .loop = false, .autoRemove = true});
}

void PigTable::playHcAnimi(int start, int target, std::function<void()> onMerged) {
    board_.onMerge();
    auto animate = [this](int index, double distance, std::function<void()> then) {
        Cell& cell = cells_[size_t(index)];
        const Vec2 middle{cell.view->width() / 2, cell.view->height() / 2};
        cell.hcState = true;
        cell.icon->stopActions();
        cell.icon->setScale(1);
        cell.icon->setPosition(middle);
        cell.icon->run(
            Act::sequence({Act::ease(Ease::out4, Act::moveTo(kMoveSeconds, middle + Vec2{distance, 0})),
                           Act::ease(Ease::in4, Act::moveTo(kMoveSeconds, middle)), Act::call(std::move(then))}));
    };
    // Both animations last equally long, so only the second one carries the continuation, and
    // `onMerged` runs once.
    animate(start, -kMergeDistance, [] {});
    animate(target, kMergeDistance, [this, start, target, onMerged = std::move(onMerged)] {
        // Cleared before `onMerged`, so that pulses and highlights work again on the plates it
        // redraws.
        cells_[size_t(start)].hcState = cells_[size_t(target)].hcState = false;
        onMerged();
        AM::playSound("sound/hc/hcFood.mp3");
    });
}

// Takes one step per call, with the lowest grade that has a free pair. If plates 1 to 4 hold 1, 2,
// 2, 1, the dish on plate 1 glides to plate 4, which becomes a 2.
void PigTable::algHC() {
    if (!PigData::inHome || PigData::leaveHome) return;
    auto freePlatesWith = [](int grade) {
        std::vector<int> found;
        for (int index = 1; index <= PigData::maxCount; ++index)
            if (plate(index).grade == grade && plate(index).status == PigData::isFree) found.push_back(index);
        return found;
    };
    for (int grade = 1; grade < PigData::maxGrade; ++grade) {
        const std::vector<int> pair = freePlatesWith(grade);
        if (pair.size() < 2) continue;
        // Locked before the glide starts, so that no touch or further call can take either dish on
        // the way.
        plate(pair[0]).status = plate(pair[1]).status = PigData::isHeld;
        auto view = cell(pair[0]);
        view->setOrder(kMergingOrder);
        view->run(Act::sequence(
            {Act::moveTo(kMoveSeconds, getPosByIndex(pair[1])), Act::call([this, pair] { merge(pair[0], pair[1]); })}));
        return;
    }
    // Reached only without a pair. It looks for `boxNormal` alone, so other kinds of boxes are
    // left to the player.
    if (const std::vector<int> boxes = freePlatesWith(boxNormal); !boxes.empty()) board_.onBoxTapped(boxes.front());
}
