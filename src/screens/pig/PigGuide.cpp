// The steps of the farm's guide, and those of them that the board shows.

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
constexpr int kStepPage = 1520050;
constexpr int kExchange = 12, kReward = 15;
constexpr double kHandSeconds = 0.5, kHandPauseSeconds = 0.5;                 // the hand, from one dish to the other
constexpr Vec2 kTipBeside{130, 60}, kTipAbove{60, 90}, kTipBelow{150, -400};  // with the head over it

Vec2 middleOf(const Node* node) { return node->worldPoint({node->width() / 2, node->height() / 2}); }
void next(bool) { PigGuideManager::checkGuide(); }
}  // namespace

void PigGuideManager::setGuideStep(int step) {
    PigData::curGuideStep = step;
    AM::sendUntilAnswered("hc_set_guide", {{"step", step}});
    if (PigData::homePanel) PigData::homePanel->syncDataToServer(true);
}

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
        case kExchange:
        case kReward:
            return Events::dispatch(TM::UPDATE_PIG_GUIDE_NEXT_STEP);
        default:
            return;  // a window shows it
    }
}

void PigGuideManager::trackStep() {
    Machine::trackPage(kStepPage, GPD::TYPE_SHOW, std::to_string(PigData::curGuideStep));
}

// One step back, which shows the reported one again; those that belong to a window are passed.
int PigGuideManager::resumeStepFor(int reported) {
    constexpr std::array<int, 15> kFrom{0, 0, 1, 2, 5, 5, 5, 6, 7, 8, 11, 11, 11, 14, 14};
    return reported < 0 ? 0 : size_t(reported) < kFrom.size() ? kFrom[size_t(reported)] : reported;
}

void PigGuideManager::placeDishes(int step) {
    struct Needs {
        int until, ones, twos, threes;
    };
    constexpr Needs kNeeds[] = {{0, 0, 0, 0}, {1, 1, 0, 0}, {2, 2, 0, 0}, {5, 0, 1, 0},
                                {6, 1, 1, 0}, {7, 2, 1, 0}, {8, 0, 2, 0}, {14, 0, 0, 1}};
    const Needs* needs = kNeeds;
    while (needs->until < step && needs != std::end(kNeeds) - 1) ++needs;
    const int counts[] = {needs->ones, needs->twos, needs->threes};
    for (int grade = 1; grade <= 3; ++grade) {
        int missing = counts[grade - 1];
        for (const PigData::Cell& cell : PigData::pigDatas) missing -= cell.grade == grade;
        for (int index = 1; index <= PigData::maxCount && missing > 0; ++index) {
            PigData::Cell& cell = PigData::pigDatas[size_t(index)];
            if (cell.grade == 0) cell.grade = grade, --missing;
        }
    }
}

// --- On the board

void PigPanel::showGuideWithStep1() {
    PigGuideManager::trackStep();
    const int left = PigData::curGuideStep == 1 || PigData::curGuideStep == 6 ? 2 : 1;
    auto button = node("btn_buy");
    Ref<Node> copy = button->clone(true);
    button->setVisible(false);
    AM::createGuide({.parent = popPanel_,
                     .forceGuide = true,
                     .pos = middleOf(button),
                     .createWidget = [copy] { return copy; },
                     .closeCallback =
                         [button = button.get()](bool inWidget) {
                             button->setVisible(true);
                             next(inWidget);
                         },
                     .tipStr = AM::formatText(LG::pig::pleaseBuyFood, {left}),
                     .tipPos = middleOf(button) + kTipBeside});
}

// Copies of the two dishes; one is dragged onto the other, while the hand shows the way.
void PigPanel::showMergeGuide(int grade, bool isFirst) {
    std::vector<int> pair;
    for (int index = 1; index <= PigData::maxCount && pair.size() < 2; ++index)
        if (PigData::pigDatas[size_t(index)].grade == grade) pair.push_back(index);
    if (pair.size() < 2) return PigGuideManager::checkGuide();  // the table was too full for the guide's dishes
    PigGuideManager::trackStep();
    struct Drag {
        std::array<Ref<Node>, 2> copies;
        std::array<Vec2, 2> homes;
        int held = -1;
        bool over = false;
        GameGuidePanel* guide = nullptr;
    };
    auto drag = std::make_shared<Drag>();
    auto container = make<Node>();
    for (size_t i = 0; i < 2; ++i) {
        Node* cell = table_->cell(pair[i]);
        table_->setItem(pair[i]);  // at rest: it may just be popping up
        drag->copies[i] = cell->clone();
        if (auto income = drag->copies[i]->child("outputShow")) income->remove();
        drag->homes[i] = PigTable::getPosByIndex(pair[i]) - PigTable::getPosByIndex(pair[0]);
        drag->copies[i]->setPosition(drag->homes[i]);
        container->addChild(drag->copies[i]);
        cell->setVisible(false);
    }
    auto home = [drag] {
        for (size_t i = 0; i < 2; ++i) drag->copies[i]->setPosition(drag->homes[i]);
    };
    auto merged = [this, drag, pair, grade] {
        const int from = pair[size_t(drag->held)], onto = pair[size_t(1 - drag->held)];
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
         .closeCallback = next,
         .showFade = isFirst,
         .tipStr = LG::pig::dragFoodLevelUp,
         .tipPos = middleOf(table_->cell(pair[1])) + (pair[1] > PigData::XCount ? kTipAbove : kTipBelow),
         .dragOnTouchBegan =
             [this, drag, pair](Vec2 at) {
                 const int index = drag->over ? 0 : table_->plateAt(at);
                 drag->held = index == pair[0] ? 0 : index == pair[1] ? 1 : -1;
                 for (int i : {0, 1}) drag->copies[size_t(i)]->setOrder(i == drag->held);
             },
         .dragOnTouchMoved =
             [drag, container](Vec2 at) {
                 if (drag->held >= 0) drag->copies[size_t(drag->held)]->setPosition(container->localPoint(at));
             },
         .dragOnTouchEnded =
             [this, drag, pair, home, merged](Vec2 at) {
                 if (drag->held < 0) return;
                 drag->over = table_->plateAt(at) == pair[size_t(1 - drag->held)];
                 drag->over ? merged() : home();
             }});
    auto hand = drag->guide->find("guideNode");
    const Vec2 from = hand->position(), to = from + drag->homes[1];
    hand->run(Act::forever(
        Act::sequence({Act::moveTo(kHandSeconds, to), Act::wait(kHandPauseSeconds), Act::moveTo(0, from)})));
}

void PigPanel::guideNextStep() {
    if (PigData::curGuideStep == kReward) return requestGuideReward();
    if (PigData::curGuideStep != kExchange) return;
    PigGuideManager::trackStep();
    auto button = node("Button_exchange");
    Ref<Node> copy = button->clone(true);
    copy->find("icon")->setVisible(false);
    AM::addSpine(copy, "spine/pig/hc_duihuanjiangli", {.pos = button->find("icon")->position()});
    AM::createGuide({.parent = popPanel_,
                     .forceGuide = true,
                     .pos = middleOf(button),
                     .createWidget = [copy] { return copy; },
                     .closeCallback = next,
                     .tipStr = LG::pig::clickGotoExchange,
                     .tipPos = middleOf(button) - kTipBeside});
}

void PigPanel::requestGuideReward() {
    PigGuideManager::trackStep();
    auto answered = [this](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        Panels::open("PigGuidePanel", {{"foodValue", reply.data()["foodValue"]}}, popPanel_);
        PigData::guideIsOver = true;
    };
    AM::sendUntilAnswered("guide_reward", {{"step", kReward}}, ifValid(this, answered));
}
