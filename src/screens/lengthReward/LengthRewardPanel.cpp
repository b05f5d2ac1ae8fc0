// The length event: a row of buttons for its waves, and below it a strip of all rewards. A bar on the strip shows how
// many rewards the player has reached. GetLengthRewardPanel claims them.

#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/lengthReward/LengthAct.h"
#include "src/screens/lengthReward/Texts.h"

namespace {
constexpr int kPage = 1602800;
constexpr Color kLocked{191, 191, 191}, kAhead{44, 56, 88};

// The layout of the two strips
constexpr double kBesideStrips = 204, kNotch = 40, kNarrow = 1280;
// The first cell stands at 278.5 - 143.5 = 135 and the second at 413.5. Their marks stand at 113
// and 391.5.
constexpr double kStageWidth = 162, kCellWidth = 278.5, kCellMiddle = 143.5;
constexpr double kMark = 165.5, kBarShorter = 44, kFillShorter = 54;
constexpr double kSnakeScale = 0.7;

// The snake on the bar
constexpr double kSnakeStarts = 22, kSnakeSize = 0.88, kSnakeHead = 0.65;
// The snake's line swings between 17 - 7 = 10 and 17 + 7 = 24, and one full swing is about 188
// long (2 pi times 30).
constexpr double kWaveMiddle = 17, kWaveHeight = 7, kWaveLength = 30;

// Scrolling. Each wave is expected to have five rewards.
constexpr int kRewardsAWave = 5;
// kArrowDelay is a little longer than kScrollSeconds, so the arrows are judged by the place where
// the scroll ends.
constexpr double kScrollSeconds = 0.2, kArrowDelay = 0.21, kMinDrag = 200, kMinHidden = 100;

// Works on its own copy of the event's record. build() reads allRewards_ from act_ and makes both
// strips anew from the sample nodes, so a change is written to act_ first and then shown by a
// rebuild. build() keeps the selected wave and the scroll offset; selectDay_ is set in moveTo()
// alone.
class LengthRewardPanel : public BaseGame {
public:
    // Reads loginDays from act_ because the parameter has been moved from by then. act_ must stay
    // declared before loginDays_, since members are initialised in the order of their declaration.
    explicit LengthRewardPanel(Json act) : act_(std::move(act)), loginDays_(int(act_["loginDays"].integer())) {}

    void onEnter() override {
        load("lengthReward/lengthReward.csb");
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        rewards_ = node<ScrollView>("rewards").get();
        stages_ = node<ScrollView>("stages").get();
        // Everything below uses both strips. btn_close is already bound here, so the window can be
        // closed even without them.
        if (!rewards_ || !stages_) return;
        // Has to come before build(), which takes the inner sizes from the widths of the strips.
        fitScreen();
        onTap("tipBtn", [this] { showRules(this, LG::LengthReward::tip[0], LG::LengthReward::tip[1]); });
        onTap("btn_left", [this] { moveTo(selectDay_ - 1); });
        onTap("btn_right", [this] { moveTo(selectDay_ + 1); });
        rewards_->onScroll([this](ScrollView::Event event) { onScrolled(event); });
        listen(TM::UPDATE_LENGTH_ACT, [this] {  // the hall has loaded new data, for example on a new day
            act_ = PD::lengthActData;
            loginDays_ = int(act_["loginDays"].integer());
            // A rebuild keeps the wave that the player is looking at. Any status other than 1
            // closes the window.
            if (act_["status"].integer() == 1) build();
            else close();
        });
        listen(TM::CLAIM_REFUSED, [] {  // the event has no link of its own
            if (HallPanel* hall = HallPanel::current()) hall->refreshInBackground();
        });
        build();
        // Needs build() first: firstWave() searches allRewards_, and moveTo() takes its range from
        // the inner size.
        moveTo(firstWave());
    }

private:
    void fitScreen() {
        // An inset of up to 40 is ignored; one of 60 moves the strips and the left arrow by 20.
        const double inset = Stage::safeArea().x, offset = inset > 0 ? std::max(0.0, inset - kNotch) : 0;
        const Size screen = Stage::size();
        for (Node* strip : {static_cast<Node*>(rewards_), static_cast<Node*>(stages_)}) {
            AM::setPos(strip, {-1, 0}, {offset, 0});
            strip->setSize({screen.width - kBesideStrips - offset, strip->height()});
        }
        AM::setPos(node("btn_left"), {-1, 0}, {offset, 0});
        AM::setPos(node("btn_right"), {1, 0});
        AM::setPos(node("btn_close"), {1, 1});
        AM::setPos(node("heading"), {-1, 1});
        AM::setPos(node("pine_left"), {-1, 0});
        AM::setPos(node("pine_right"), {1, 0});
        // A screen 1024 wide shrinks the rewards to 0.8, while one wider than 1280 leaves them at
        // 1.
        rewards_->setScale(std::min(1.0, screen.width / kNarrow));
    }

    int waveCount() const { return int(act_["rewards"].size()); }
    bool isUnlocked(int wave) const { return loginDays_ >= wave; }
    // The status alone isn't enough: the wave must be unlocked too. The claim button, the dots and
    // firstWave() all go by this.
    bool isClaimable(const LengthReward& reward) const {
        return isUnlocked(reward.wave) && reward.status == LengthReward::claimable;
    }

    // In the hall, begins with the latest unlocked wave. After a match, begins with the last reward that can be
    // claimed, because the player has just reached it.
    int firstWave() const {
        if (!HallPanel::current())
            for (auto reward = allRewards_.rbegin(); reward != allRewards_.rend(); ++reward)
                if (isClaimable(*reward)) return reward->wave;
        // Without a login day or a wave this is 0, which moveTo() raises to 1.
        return std::min(loginDays_, waveCount());
    }

    // The list comes first, because buildStages() works out its dots from allRewards_.
    void build() {
        allRewards_ = LengthAct::rewards(act_);
        buildStages();
        buildRewards();
    }

    void buildStages() {
        stages_->content()->removeChildren();
        const int count = waveCount();
        stages_->setInnerSize({std::max(stages_->width(), count * kStageWidth), stages_->height()});
        for (int wave = 1; wave <= count; ++wave) {
            // stage_1 is the sample for the first button, stage_3 for the last and stage_2 for
            // those between. A single wave counts as the first.
            Ref<Node> button = node(wave == 1 ? "stage_1" : wave == count ? "stage_3" : "stage_2")->clone();
            button->setName("wave_" + std::to_string(wave));
            button->setVisible(true);
            button->setPosition({wave * kStageWidth - kStageWidth / 2, stages_->height() / 2});
            stages_->addChild(button);
            const ByName view(button);
            view.setText("text", AM::formatText(LG::LengthReward::wave, {wave}));
            view.setVisible("lock", !isUnlocked(wave));
            view.setVisible("shut", !isUnlocked(wave));
            view.setVisible("open", isUnlocked(wave));
            if (!isUnlocked(wave)) view.node<Text>("text")->setColor(kLocked);
            view.setVisible("dot", std::ranges::any_of(allRewards_, [this, wave](const LengthReward& reward) {
                                return reward.wave == wave && isClaimable(reward);
                            }));
            button->onClick([this, wave] { moveTo(wave); });
        }
        markWave();
    }
    void markWave() {
        for (const Ref<Node>& button : stages_->content()->children())
            ByName(button).setVisible("on", button->name() == "wave_" + std::to_string(selectDay_));
    }

    void buildRewards() {
        // Saved before the children go, so that the strip stays where the player left it.
        const double offset = rewards_->offset().x;
        rewards_->content()->removeChildren();
        const double length = double(allRewards_.size()) * kCellWidth;
        rewards_->setInnerSize({std::max(rewards_->width(), length), rewards_->height()});
        rewards_->setOffset({offset, 0});
        // Ends as the position of the last unlocked reward that is claimable or claimed. Gaps
        // before it don't matter: with 1, 2 and 4 reached, the bar runs to 4.
        int reached = 0;
        for (size_t i = 0; i < allRewards_.size(); ++i) {
            if (allRewards_[i].status > LengthReward::unmet && isUnlocked(allRewards_[i].wave)) reached = int(i) + 1;
        }
        addBar("bar", length - kBarShorter);
        // Three reached rewards give 3 * 278.5 - 54 = 781.5. With none the width is negative, so
        // addBar() returns null and there is no snake either.
        if (Node* bar = addBar("fill", reached * kCellWidth - kFillShorter)) {
            AM::showProgressSnake(
                {.parent = bar,
                 .line = [](double x) { return kWaveMiddle + kWaveHeight * std::sin(x / kWaveLength); },
                 .from = kSnakeStarts,
                 .to = bar->width(),
                 .bodyScale = kSnakeSize,
                 .headScale = kSnakeHead});
        }
        for (size_t i = 0; i < allRewards_.size(); ++i) addReward(int(i) + 1, allRewards_[i]);
    }

    Node* addBar(const char* sample, double width) {
        if (width <= 0) return nullptr;
        Ref<Node> bar = node(sample)->clone();
        bar->setVisible(true);
        bar->setSize({width, bar->height()});
        rewards_->addChild(bar);
        return bar;
    }

    void addReward(int place, const LengthReward& reward) {
        Ref<Node> cell = node("reward")->clone();
        cell->setName("reward_" + std::to_string(place));
        cell->setVisible(true);
        cell->setX(place * kCellWidth - kCellMiddle);
        rewards_->addChild(cell);
        const ByName view(cell);
        view.setText("name", reward.title());
        view.setVisible("dark", reward.status <= LengthReward::unmet);
        reward.show(view.node("icon"), view.node("skin"), kSnakeScale, reward.status > LengthReward::unmet);
        view.setVisible("claimed", reward.status == LengthReward::claimed);
        view.setVisible("btn_get", isClaimable(reward));
        // The handler keeps its own copy of the reward, because build() replaces allRewards_.
        // ifValid covers a window that is gone when the claim is reported.
        view.onTap("btn_get", [this, reward] {
            addChild(LengthAct::claimPanel(reward,
                                           ifValid(this, [this](const LengthReward& now) { updateRewardState(now); })));
        });
        cell->onClick([this, id = reward.propId] {
            // False while the strip moves, so a swipe that ends on a cell doesn't open its
            // details.
            if (isCanClick_) AM::awardDetails(this, id);
        });

        Ref<Node> mark = node("mark")->clone();
        mark->setVisible(true);
        mark->setX(place * kCellWidth - kMark);
        ByName(mark).setText("length", Json(reward.length).text());
        if (reward.status <= LengthReward::unmet) {
            ByName(mark).setPicture("stone", "wall/stone-grey");
            ByName(mark).node<Text>("length")->setColor(kAhead);
        }
        rewards_->addChild(mark);
    }

    void updateRewardState(const LengthReward& reward) {
        // build() reads act_, so the reward has to be stored there first.
        LengthAct::storeReward(act_, reward);
        build();
        if (reward.status != LengthReward::claimed) return;  // only an ad was counted
        // Covers all waves, locked ones included, so the hall keeps its button as long as one
        // reward is left.
        const bool done =
            std::ranges::all_of(allRewards_, [](const auto& reward) { return reward.status == LengthReward::claimed; });
        if (HallPanel* hall = HallPanel::current(); hall && done) {
            if (Node* button = hall->bg.maybe("btn_lenghtAct")) button->setVisible(false);
        }
        // Selects the same wave again, since its remaining claimable rewards may need another
        // offset.
        moveTo(selectDay_);
    }

    // --- The selected wave

    void moveTo(int wave) {
        // Without waves the limits are 1 and 1, so selectDay_ is never below 1.
        selectDay_ = std::clamp(wave, 1, std::max(1, waveCount()));
        const double range = rewards_->innerSize().width - rewards_->width();
        // With 15 rewards and a view of 1000, the range is 4177.5 - 1000 = 3177.5. Wave 2 begins
        // at 1392.5, which is 43.8 percent. A late wave can begin beyond the range, hence the
        // limit of 100 below. A strip that fits the view has no range, and the check avoids a
        // division by zero.
        const double percent = range > 0 ? scrollOffsetOf(selectDay_) / range * 100 : 0;
        rewards_->scrollToPercent({std::min(100.0, percent), 0}, kScrollSeconds);
        // A locked wave is still selected and scrolled to; the tip only tells when it opens.
        if (selectDay_ > loginDays_) TipMg::showTip(AM::formatText(LG::LengthReward::mtjs, {selectDay_}));
        markWave();
        for (const LengthReward& reward : allRewards_) {
            if (reward.wave == selectDay_ && reward.status == LengthReward::claimable)
                Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(reward.propId));
        }
        after(kArrowDelay, [this] { showArrows(); });
    }

    // Returns the beginning of the wave. If its last claimable reward would be hidden on a narrow screen, scrolls
    // further, but not past its first claimable one.
    double scrollOffsetOf(int wave) const {
        const double start = kRewardsAWave * (wave - 1) * kCellWidth;
        double first = double(allRewards_.size()) * kCellWidth, last = 0;
        for (size_t i = 0; i < allRewards_.size(); ++i) {
            if (allRewards_[i].wave != wave || !isClaimable(allRewards_[i])) continue;
            first = std::min(first, double(i) * kCellWidth);
            last = double(i + 1) * kCellWidth;
        }
        // Example for wave 2 in a view of 1000, with only the 9th and 10th reward claimable: first
        // is 2228 and last 2785, so the result is max(1392.5, min(2228, 1785)) = 1785. With
        // nothing claimable, last stays 0, the inner term is negative and the start wins.
        return std::max(start, std::min(first, last - rewards_->width()));
    }

    void showArrows() {
        // The offset falls below zero as the strip moves left, so its negative is the width hidden
        // there.
        const double hiddenAtLeft = -rewards_->offset().x;
        setVisible("btn_left", selectDay_ > 1 && hiddenAtLeft > kMinHidden);
        setVisible("btn_right", rewards_->innerSize().width - rewards_->width() - hiddenAtLeft > kMinHidden);
    }

    void onScrolled(ScrollView::Event event) {
        const double now = rewards_->offset().x;
        switch (event) {
            case ScrollView::Event::moved:
                isCanClick_ = false;
                break;
            case ScrollView::Event::dragBegan:
                dragFrom_ = now;
                break;
            // A drag changes the wave by one at most. An offset change of -250 selects the next
            // wave; -150 is too short, and moveTo() brings the strip back to the selected one.
            case ScrollView::Event::dragEnded: {
                const double moved = now - dragFrom_;
                int wave = selectDay_;
                if (moved < -kMinDrag) ++wave;
                if (moved > kMinDrag) --wave;
                moveTo(wave);
                break;
            }
            case ScrollView::Event::atRest:
                isCanClick_ = true;
                showArrows();
        }
    }

    Json act_;
    int loginDays_;
    ScrollView *rewards_ = nullptr, *stages_ = nullptr;
    std::vector<LengthReward> allRewards_;
    int selectDay_ = 1;  // the selected wave, from 1
    bool isCanClick_ = true;
    double dragFrom_ = 0;
};

// The JSON that the opener passes becomes act_.
Panels::Entry entry("LengthRewardPanel", [](const Json& act) { return make<LengthRewardPanel>(act); });
}  // namespace
