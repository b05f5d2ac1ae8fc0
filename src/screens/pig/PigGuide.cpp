// The farm's guide: the order of its steps, and the steps that the board shows.

#include <array>
#include <vector>

#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
// Leads the player through numbered steps. checkGuide raises the step, saves it through
// setGuideStep, then has the board show it or leaves it to a pop-up. Closing a guide opened here
// calls continueGuide, which starts the next step, until the reward reply sets guideIsOver. For a
// guide left half way, resumeStepFor picks the step to go back to and placeDishes fills the table
// to match, before checkGuide adds one. The progress lives in PigData, which manager and board
// share.
constexpr int kStepPage = 1520050;
constexpr int kExchangeStep = 12, kRewardStep = 15;
constexpr double kHandSeconds = 0.5, kHandPauseSeconds = 0.5;  // the hand moves from one dish to the other
constexpr Vec2 kTipBeside{130, 60}, kTipAbove{60, 90}, kTipBelow{150, -400};

Vec2 middleOf(CheckedPtr<const Node> node) { return node->worldPoint({node->width() / 2, node->height() / 2}); }
void continueGuide(bool) { PigGuideManager::checkGuide(); }
}  // namespace

// The step is stored before anything is sent, so trackStep and the guides opened afterwards read
// the new number.
void PigGuideManager::setGuideStep(int step) {
    PigData::curGuideStep = step;
    AM::sendUntilAnswered("hc_set_guide", {{"step", step}});
    if (PigData::homePanel) PigData::homePanel->syncDataToServer(true);
}

// The step is raised before it is shown, so the server holds the step on display, not the last one
// finished. Without a board nothing is counted.
void PigGuideManager::checkGuide(bool isFirst) {
    if (PigData::guideIsOver || !PigData::homePanel || PigData::curGuideStep >= PigData::maxGuideStep) return;
    setGuideStep(PigData::curGuideStep + 1);
    switch (PigData::curGuideStep) {
        case 1:
        case 2:
        case 6:
        case 7:
            return PigData::homePanel->showGuideWithStep1();
        case 3:
        case 8:
            return PigData::homePanel->showGuideWithStep3(isFirst);
        case 9:
            return PigData::homePanel->showGuideWithStep9(isFirst);
        case kExchangeStep:
        case kRewardStep:
            return Events::dispatch(TM::UPDATE_PIG_GUIDE_NEXT_STEP);
        default:
            return;  // a pop-up shows this step
    }
}

void PigGuideManager::trackStep() {
    Machine::trackPage(kStepPage, GPD::TYPE_SHOW, std::to_string(PigData::curGuideStep));
}

// Returns the step before the next one, as `checkGuide` expects. Steps in pop-ups can't be repeated and are skipped.
int PigGuideManager::resumeStepFor(int reported) {
    // Indexed by the reported step. For example, 7 gives 6, so checkGuide shows 7 again, while 4
    // gives 5, so the guide goes on at 6. Numbers past the table come back unchanged.
    constexpr std::array<int, 15> kFrom{0, 0, 1, 2, 5, 5, 5, 6, 7, 8, 11, 11, 11, 14, 14};
    if (reported < 0) return 0;
    return size_t(reported) < kFrom.size() ? kFrom[size_t(reported)] : reported;
}

void PigGuideManager::placeDishes(int step) {
    struct Needs {  // dishes of grades 1, 2 and 3 for steps up to `lastStep`
        int lastStep, ones, twos, threes;
    };
    // A row lists what the table holds once its step is done. After step 7 that is two dishes of
    // grade 1 and one of grade 2; merging the ones in step 8 gives the two of grade 2 for step 9.
    // Steps past 14 use the last row.
    constexpr Needs kNeeds[] = {{0, 0, 0, 0}, {1, 1, 0, 0}, {2, 2, 0, 0}, {5, 0, 1, 0},
                                {6, 1, 1, 0}, {7, 2, 1, 0}, {8, 0, 2, 0}, {14, 0, 0, 1}};
    const Needs* needs = kNeeds;
    while (needs->lastStep < step && needs != std::end(kNeeds) - 1) ++needs;
    const int counts[] = {needs->ones, needs->twos, needs->threes};
    for (int grade = 1; grade <= 3; ++grade) {
        // Dishes already on the table count, and a surplus makes this negative, so nothing is
        // added. Only empty cells are filled; on a full table the rest stays missing, which
        // showMergeGuide allows for.
        int missing = counts[grade - 1];
        for (const PigData::Cell& cell : PigData::pigDatas) missing -= cell.grade == grade;
        for (int index = 1; index <= PigData::maxCount && missing > 0; ++index) {
            PigData::Cell& cell = PigData::pigDatas[size_t(index)];
            if (cell.grade != 0) continue;
            cell.grade = grade;
            --missing;
        }
    }
}

// --- The steps on the board

void PigPanel::showGuideWithStep1() {
    PigGuideManager::trackStep();
    // A merge takes two purchases: steps 1 and 6 ask for both, steps 2 and 7 for the one left.
    const int missing = PigData::curGuideStep == 1 || PigData::curGuideStep == 6 ? 2 : 1;
    auto button = node("btn_buy");
    Ref<Node> copy = button->clone(true);
    button->setVisible(false);
    AM::createGuide({.parent = popPanel_,
                     .forceGuide = true,
                     .pos = middleOf(button),
                     .createWidget = [copy] { return copy; },
                     .closeCallback =
                         [button = button.get()](bool inWidget) {
                             // Shown again before going on, because the next step may clone this
                             // same button.
                             button->setVisible(true);
                             continueGuide(inWidget);
                         },
                     .tipStr = AM::formatText(LG::pig::pleaseBuyFood, {missing}),
                     .tipPos = middleOf(button) + kTipBeside});
}

// Lets the player drag one of two equal dishes onto the other. Both are copies above the dimmed board.
void PigPanel::showMergeGuide(int grade, bool isFirst) {
    std::vector<int> pair;
    for (int index = 1; index <= PigData::maxCount && pair.size() < 2; ++index)
        if (PigData::pigDatas[size_t(index)].grade == grade) pair.push_back(index);
    if (pair.size() < 2) return PigGuideManager::checkGuide();  // the table was too full for the guide's dishes
    PigGuideManager::trackStep();
    // Shared by the touch callbacks, which run after this method has returned. `held` indexes both
    // `copies` and `pair`, with -1 for none; `guide` is set only after `merge` is built, so it
    // must be read through here.
    struct Drag {
        std::array<Ref<Node>, 2> copies;
        std::array<Vec2, 2> origins;
        int held = -1;
        bool isMerged = false;
        GameGuidePanel* guide = nullptr;
    };
    auto drag = std::make_shared<Drag>();
    auto container = make<Node>();
    for (size_t i = 0; i < 2; ++i) {
        auto cell = table_->cell(pair[i]);
        table_->setItem(pair[i]);  // ends its animations
        drag->copies[i] = cell->clone();
        if (auto income = drag->copies[i]->child("outputShow")) income->remove();
        // Relative to the first dish, where the container sits. The first origin is thus 0, 0, and
        // the second is also the way the hand travels.
        drag->origins[i] = PigTable::getPosByIndex(pair[i]) - PigTable::getPosByIndex(pair[0]);
        drag->copies[i]->setPosition(drag->origins[i]);
        container->addChild(drag->copies[i]);
        cell->setVisible(false);
    }
    auto putBack = [drag] {
        for (size_t i = 0; i < 2; ++i) drag->copies[i]->setPosition(drag->origins[i]);
    };
    auto merge = [this, drag, pair, grade] {
        // 1 - held is the other dish. With grade 1 in cells 2 and 5 and the second one dragged,
        // held is 1: cell 5 is emptied and cell 2 becomes grade 2.
        const int from = pair[size_t(drag->held)], onto = pair[size_t(1 - drag->held)];
        // The guide only turns transparent here. It is removed after the cells have their new
        // grades, so that a step that follows finds the merged dish.
        for (const Ref<Node>& part : std::vector<Ref<Node>>(drag->guide->children())) part->setOpacity(0);
        for (int index : pair) table_->cell(index)->setVisible(true);
        table_->cell(from)->setPosition(PigTable::getPosByIndex(onto));
        table_->playHcAnimi(from, onto, [this, drag, from, onto, grade] {
            PigData::updateItemData(from, 0);
            PigData::updateItemData(onto, grade + 1);
            table_->playHcFlash(onto);
            drag->guide->removeSelf(true);
        });
    };
    drag->guide = AM::createGuide(
        {.parent = popPanel_,
         .forceGuide = true,
         .pos = table_->cell(pair[0])->parent()->worldPoint(PigTable::getPosByIndex(pair[0])),
         .createWidget = [container] { return container; },
         .closeCallback = continueGuide,
         .showFade = isFirst,
         .tipStr = LG::pig::dragFoodLevelUp,
         .tipPos = middleOf(table_->cell(pair[1])) + (pair[1] > PigData::XCount ? kTipAbove : kTipBelow),
         .dragOnTouchBegan =
             [this, drag, pair](Vec2 at) {
                 // After a merge, 0 stands for no plate, as cells count from 1, so neither dish
                 // can be picked up again during the animation.
                 const int index = drag->isMerged ? 0 : table_->plateAt(at);
                 drag->held = -1;
                 for (int i : {0, 1})
                     if (index == pair[size_t(i)]) drag->held = i;
                 for (int i : {0, 1}) drag->copies[size_t(i)]->setOrder(i == drag->held);
             },
         .dragOnTouchMoved =
             [drag, container](Vec2 at) {
                 if (drag->held >= 0) drag->copies[size_t(drag->held)]->setPosition(container->localPoint(at));
             },
         .dragOnTouchEnded =
             [this, drag, pair, putBack, merge](Vec2 at) {
                 if (drag->held < 0) return;
                 drag->isMerged = table_->plateAt(at) == pair[size_t(1 - drag->held)];
                 if (drag->isMerged) merge();
                 else putBack();
             }});
    auto hand = drag->guide->find("guideNode");
    // A round lasts one second: half of it moving, half resting on the second dish, then a jump
    // back. The player may drag either dish onto the other.
    const Vec2 from = hand->position(), to = from + drag->origins[1];
    hand->run(Act::forever(
        Act::sequence({Act::moveTo(kHandSeconds, to), Act::wait(kHandPauseSeconds), Act::moveTo(0, from)})));
}

void PigPanel::guideNextStep() {
    if (PigData::curGuideStep == kRewardStep) return requestGuideReward();
    if (PigData::curGuideStep != kExchangeStep) return;
    PigGuideManager::trackStep();
    auto button = node("Button_exchange");
    Ref<Node> copy = button->clone(true);
    copy->find("icon")->setVisible(false);
    AM::addSpine(copy, "spine/pig/hc_duihuanjiangli", {.pos = button->find("icon")->position()});
    AM::createGuide({.parent = popPanel_,
                     .forceGuide = true,
                     .pos = middleOf(button),
                     .createWidget = [copy] { return copy; },
                     .closeCallback = continueGuide,
                     .tipStr = LG::pig::clickGotoExchange,
                     .tipPos = middleOf(button) - kTipBeside});
}

void PigPanel::requestGuideReward() {
    PigGuideManager::trackStep();
    // Only a good reply marks the guide as over, after which checkGuide returns at once. The
    // handler needs this panel's popPanel_, hence ifValid around it.
    auto onReply = [this](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        Panels::open("PigGuidePanel", {{"foodValue", reply.data()["foodValue"]}}, popPanel_);
        PigData::guideIsOver = true;
    };
    AM::sendUntilAnswered("guide_reward", {{"step", kRewardStep}}, ifValid(this, onReply));
}
