// A run of the classic mode: the board (FourBoard.h) on a television, the pad that steers the snake, and the score. At
// the end, opens one of the screens in FourEnds.cpp, which reports the result.

#include <algorithm>

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/MiniPanel.h"
#include "src/screens/four/Texts.h"

namespace {
using Dir = FourMap::Dir;
constexpr int kPage = 1604002;
constexpr double kMapFrame = 100;  // how much larger than the board the map's node is
constexpr double kRewardGap = 120, kConditionGap = 5;
constexpr double kFoodSize = 1.2, kBeatSeconds = 0.2;
// A slide that outlasted a step would still be running when the next one starts, and the head
// would lag behind the board.
constexpr double kSlideSeconds = 0.08;  // shorter than the shortest step
constexpr double kSwitchOnSeconds = 0.3, kHopHeight = 16, kHopSeconds = 0.12;
// the bulge of an eaten apple, on its way through the body
constexpr double kGulpScale = 1.25, kGulpSeconds = 0.09, kGulpInterval = 0.03;
// With 16 segments the last bulge starts after 15 * 0.03 = 0.45 seconds and ends at 0.45 + 2 *
// 0.09 = 0.63 seconds, so a long snake doesn't stretch the animation.
constexpr int kMaxGulps = 16;  // segments that bulge
// Children of "map" that `setMap` empties and refills. Each picture on the board belongs to one of
// them.
constexpr const char* kLayers[] = {"road", "obstacle", "snake", "food"};
constexpr const char* kFriends[] = {"friend_1", "friend_2"};

struct PadDirection {
    const char* node;  // its light on the pad
    double angle;      // of the snake's head, clockwise
};
// Indexed by `Dir`, so the order must stay none, left, right, up, down. The entry for none is
// empty and has a null `node`, which must not be used as a name.
constexpr PadDirection kPadDirections[] = {{}, {"left", 180}, {"right", 0}, {"up", 270}, {"down", 90}};

// Runs one stage after another on the same screen. `resetData` builds a board and shows the
// overlay, the start button sets the status to normal, and `update` then passes time to the board
// and draws what it reports. Score, death, pause and closing the app lead to `end`, which is the
// only place that sets a final status. The windows opened here answer through `whenDecided`, and
// their answers restart, continue or finish the run. The progress of the run is in
// `FourPlayer::run`, which the other screens read too.
class FourFightPanel : public BaseGame {
public:
    void onEnter() override {
        load("four/fight/FourFight.csb");
        AM::fitBg(node("bgImg"));
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("scoreNode"), {-1, 1});
        AM::setPos(node("btn_set"), {1, 1});
        // The cable is widened by the gap at the side of the screen, since the pad has moved there
        // with "left".
        auto cable = node("cable");  // must reach the pad on any screen
        cable->setSize({cable->width() + AM::getGapSize().width, cable->height()});
        // Recorded after the pieces were moved to the screen's edges and before `setLeftPos`
        // mirrors them. Recorded later, the values could already be mirrored ones.
        for (const char* name : kMirroredNodes) leftHandX_.push_back(node(name)->x());
        onTap("btn_set", [this] { clickPause(); });
        listen(TM::UPDATE_FOURHAND, [this] { setLeftPos(); });
        listen("APP_CLOSE_EVENT", [this] {  // reports the run so far
            if (board_) gameFinish();
        });
        setLeftPos();
        // Moves are passed on as well as beginnings, so a finger put down before the run starts
        // can still steer once the status is normal.
        listenTouch({.began =
                         [this](const Touch& touch) {
                             clickPos(touch, false);
                             return true;
                         },
                     .moved = [this](const Touch& touch) { clickPos(touch, false); },
                     .ended = [this](const Touch& touch) { clickPos(touch, true); },
                     .cancelled = [this](const Touch&) { releasePad(); }});
        // A key's position in the list is its `Dir` value, so the list must keep the order of that
        // enum.
        add<Node>()->onKey([this](int key, bool down) {
            constexpr int kKeys[] = {0, keyLeft, keyRight, keyUp, keyDown};
            const auto pressed = std::ranges::find(kKeys, key);
            if (down && pressed != std::end(kKeys)) clickDir(Dir(pressed - std::begin(kKeys)));
        });
        // Comes after the first `setLeftPos`, so the pieces are already in place when the board is
        // built. `layOutPrepare` had no overlay to arrange then, and `showPrepare` calls it again.
        resetData();
        onTick([this](double seconds) { update(seconds); });
    }

private:
    enum Status { prepare = 1, normal, pause, fail, success, reviving, limitEnded, topReached };
    // `reviving` and `pause` are not final, because a refused revival or a run given up in the
    // pause window must still get through `end`.
    bool hasEnded() const {
        return status_ == fail || status_ == success || status_ == limitEnded || status_ == topReached;
    }

    // --- A run begins

    void resetData() {
        status_ = prepare;
        // Resets the score, the time and the used revivals. If the stage has `firstPass`, the run
        // starts with `isJXTZ` set, and reaching `passCondition` no longer interrupts it.
        FourPlayer::run = {.isJXTZ = FourPlayer::stage.firstPass};
        Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(FourPlayer::layer));
        const ClassicStage* row = FourData::classicStage[FourPlayer::layer];
        FourMap map = FourData::map(FourPlayer::layer);
        if (!row || !map) {  // shouldn't happen, because `requestStart` checks both
            TipMg::showTip(LG::four::noStage);
            // The change of scene waits until the current call is over, as `resetData` may still
            // be running inside `onEnter`.
            after(0, [] { MiniPanel::gotoScene(MiniPanel::hall); });
            return;
        }
        // The table's row is shared and constant, so the rules are copied before the stage's own
        // step time and length replace two of them.
        FourBoard::Rules rules = row->rules;
        rules.step = FourPlayer::stage.stepTime;
        rules.length = FourPlayer::stage.length;
        passPoint_ = row->passPoint;
        // Replaces the board of the previous run. The local `map` is moved from here, so later
        // code has to read `board_->map()`.
        board_.emplace(std::move(map), rules);
        // The clock of the previous run would otherwise go on, and each second would count twice.
        cancel(clock_);
        // The comparison adds 1 or 0, so the time before the start, in a pause and during the
        // offer of a revival isn't counted.
        clock_ = every(1, [this](double) { FourPlayer::run.gameTimeIndex += status_ == normal; });
        updateUI();
        setMap();
        showPrepare();
    }

    // --- The board

    void setMap() {
        const FourMap& map = board_->map();
        auto host = node("map");
        host->setSize({map.size.width + kMapFrame, map.size.height + kMapFrame});
        Layouts::refresh(*host);
        for (const char* layer : kLayers) {
            node(layer)->removeChildren();
            node(layer)->setScale(1, 0.01);  // the picture opens from a line
            node(layer)->run(Act::ease(Ease::out4, Act::scaleTo(kSwitchOnSeconds, 1, 1)));
        }
        // These are bare pointers to pictures that were removed with their layers just above.
        // `showSnake` and `showFood` reuse what they find here, so both must be empty before they
        // run.
        segments_.clear();
        food_ = nullptr;
        for (int cell = 1; cell <= map.cells(); ++cell) {
            // Cells are numbered from 1, row by row. Column plus row alternates between neighbours
            // and gives a chequered road. With 10 columns, cell 2 gives 1 + 0 = 1 and cell 12
            // gives 1 + 1 = 2, so they get different pictures.
            const int diagonal = (cell - 1) % map.columns + (cell - 1) / map.columns;
            if (map.road[size_t(cell) - 1])
                addPicture("road", cell, diagonal % 2 ? "fourmap_map2.png" : "fourmap_map1.png");
            if (map.isStone(cell)) addPicture("obstacle", cell, "fourmap_obstacle.png");
        }
        skin_ = "fourmap_snake" + std::to_string(FourPlayer::skin) + "_";
        // The head's picture stands for the whole set: if it is missing, all pictures come from
        // the default skin.
        if (!Pictures::find(skin_ + "1.png")) skin_ = "fourmap_snake" + std::to_string(FourPlayer::defaultSkin) + "_";
        showSnake();
        showFood();
    }

    // The layer keeps the picture alive. The returned pointer is good until the picture is removed
    // or the layer is emptied, and callers that store it must drop it then.
    Image* addPicture(const char* layer, int cell, const std::string& picture) {
        auto image = make<Image>(picture);
        image->setSize(board_->map().cell);
        image->setPosition(board_->map().centre(cell));
        node(layer)->addChild(image);
        return image.get();
    }

    // Brings the pictures in line with the board's cells. It keeps existing images and adds or
    // removes only the difference at the tail, so it serves for a step, a new run and a revival
    // alike.
    void showSnake() {
        const auto& cells = board_->snake();
        while (segments_.size() > cells.size()) {
            segments_.back()->remove();
            segments_.pop_back();
        }
        while (segments_.size() < cells.size())
            segments_.push_back(addPicture("snake", cells[segments_.size()], skin_ + "2.png"));
        // Each segment gets its picture anew, because a step can turn a straight piece into a
        // corner. The picture given to a new segment above is only a start.
        for (size_t i = 0; i < cells.size(); ++i) {
            segments_[i]->setPosition(board_->map().centre(cells[i]));
            const auto [frame, angle] = segmentPicture(i);
            segments_[i]->setPicture(skin_ + std::to_string(frame) + ".png");
            segments_[i]->setRotation(angle);
        }
        segments_.front()->setOrder(1);                                   // the head covers the next segment
        segments_.front()->setFlip(board_->heading() == Dir::up, false);  // keeps the face upright
    }

    // Returns a segment's picture number and rotation.
    std::pair<int, double> segmentPicture(size_t index) const {
        // The values are the numbers in the names of the skin's pictures, from 1.png to 4.png.
        enum { head = 1, straight, corner, tail };
        const auto& cells = board_->snake();
        if (index == 0) return {head, kPadDirections[board_->heading()].angle};
        // The tail points away from the body. In a snake that crawls to the right, the tail lies
        // left of its neighbour and is turned by 180 degrees.
        if (index + 1 == cells.size()) return {tail, kPadDirections[directionTo(cells[index - 1], cells[index])].angle};
        // From here on the segment has a neighbour on both sides, since the head and the tail have
        // returned above.
        const Dir ahead = directionTo(cells[index], cells[index - 1]);
        const Dir behind = directionTo(cells[index], cells[index + 1]);
        auto connects = [&](Dir a, Dir b) { return (ahead == a && behind == b) || (ahead == b && behind == a); };
        if (connects(Dir::left, Dir::right)) return {straight, 0};
        if (connects(Dir::up, Dir::down)) return {straight, 90};
        // The unrotated corner joins right and down. Each quarter turn clockwise moves both
        // openings on: 90 degrees joins down and left, 180 joins left and up.
        if (connects(Dir::right, Dir::down)) return {corner, 0};
        if (connects(Dir::left, Dir::down)) return {corner, 90};
        if (connects(Dir::left, Dir::up)) return {corner, 180};
        // Only up and right are left, which is the corner after three quarter turns.
        return {corner, 270};
    }
    // Asks the map for the neighbours instead of comparing cell numbers, so it agrees with `next`
    // at the edges of the board too. The cells must be neighbours: whatever isn't left, right or
    // up counts as down.
    Dir directionTo(int from, int to) const {
        for (Dir dir : {Dir::left, Dir::right, Dir::up})
            if (board_->map().next(from, dir) == to) return dir;
        return Dir::down;
    }

    void showFood() {
        // Cells start at 1, so 0 means that there is no food on the board.
        if (board_->food() == 0) return;
        // The same apple moves to its new cell, and its pulse goes on without a break.
        if (food_) return food_->setPosition(board_->map().centre(board_->food()));
        food_ = addPicture("food", board_->food(), "fourmap_food.png");
        food_->setScale(kFoodSize);
        std::vector<Ref<Action>> pulses;
        // `scaleTo` sets an absolute size, so each beat includes the base size: 1.32, 1.2, 1.08
        // and 1.2, in 0.8 seconds altogether.
        for (double size : {1.1, 1.0, 0.9, 1.0}) pulses.push_back(Act::scaleTo(kBeatSeconds, kFoodSize * size));
        food_->run(Act::forever(Act::sequence(pulses)));
        auto glow = make<Image>("four/glow");
        glow->setSize({food_->width() * 2.6, food_->height() * 2.6});
        glow->setPosition({food_->width() / 2, food_->height() / 2});
        food_->addChild(glow, -1);
    }

    void update(double seconds) {
        if (!board_) return;
        using Tick = FourBoard::TickResult;
        // Must be read before `tick`, which moves the snake. `glideHead` needs the cell that the
        // head has left.
        const int oldHead = board_->snake().front();
        // The board is called in every status, and the flag tells it whether the run is going on.
        // Returning early in a pause would stop the death delay, which has to continue.
        const Tick event = board_->tick(seconds, status_ == normal);
        if (event == Tick::died) return die();
        if (event == Tick::blocked)
            segments_.front()->run(Act::sequence({Act::scaleTo(0.05, 0.8, 1.1), Act::scaleTo(0.1, 1, 1)}));
        if (event != Tick::moved && event != Tick::ate) return;
        // `glideHead` takes its goal from the head's position, so `showSnake` has to place the
        // head first.
        showSnake();
        glideHead(oldHead);
        if (event == Tick::moved) return;
        showFood();
        // Can end the run and open another screen. The new apple is already in place by then.
        addScore();
        AM::playSound("four/sound/eat.mp3");
        swallow();
    }

    // Animates the head's step, which is already done.
    void glideHead(int from) {
        // Puts the head back on its old cell and lets it slide to the new one. The other segments
        // jump, and the board itself doesn't wait for the animation.
        Image* head = segments_.front();
        const Vec2 to = head->position();
        head->setPosition(board_->map().centre(from));
        head->run(Act::ease(Ease::out2, Act::moveTo(kSlideSeconds, to)));
    }

    void swallow() {
        // Each segment starts 0.03 seconds after the one before it, so the bulge seems to travel
        // from the head towards the tail.
        for (int i = 0; i < std::min(kMaxGulps, int(segments_.size())); ++i) {
            segments_[size_t(i)]->run(Act::sequence(
                {Act::wait(i * kGulpInterval), Act::scaleTo(kGulpSeconds, kGulpScale), Act::scaleTo(kGulpSeconds, 1)}));
        }
        for (const char* name : kFriends) {
            // The hop is relative to the current position. A friend in the air finishes first, so
            // that its way up and its way down stay paired.
            if (node(name)->hasActions()) continue;
            node(name)->run(Act::sequence({Act::ease(Ease::out2, Act::moveBy(kHopSeconds, {0, kHopHeight})),
                                           Act::ease(Ease::in2, Act::moveBy(kHopSeconds, {0, -kHopHeight}))}));
        }
    }

    // --- The score, and the end of the run

    void addScore() {
        FourPlayer::Run& run = FourPlayer::run;
        ++run.score;
        showScore();
        // The top is tested first, so an apple that reaches both goals ends the run for good.
        // `passCondition` counts only while `isJXTZ` is off, or each later apple would open the
        // success screen again.
        if (run.score >= passPoint_) end(topReached, "FourGxtgPanel", "four/sound/success.mp3");
        else if (run.score >= FourPlayer::stage.passCondition && !run.isJXTZ) gameSuccess();
    }

    // Ends the run, once. `onDecided` gets the player's decision on the screen `panel`.
    void end(Status result, const char* panel, const char* sound = nullptr,
             std::function<void(const Json&)> onDecided = {}) {
        // Several events can ask for the end, for example closing the app while a result is shown.
        // Only the first one counts and opens a screen.
        if (hasEnded()) return;
        // Set before the screen opens, so a nested call finds the run ended and `update` no longer
        // lets the snake move.
        status_ = result;
        // `update` goes on ticking behind the result, and a death still pending would otherwise
        // call `die` there.
        board_->cancelDeath();
        if (sound) AM::playSound(sound);
        BaseGame* screen = Panels::open(panel, {}, this);
        if (screen && onDecided) screen->whenDecided(std::move(onDecided));
    }

    void gameSuccess() {
        end(success, "FourSuccessPanel", "four/sound/success.mp3", [this](const Json& decision) {
            // With "next" a new run begins with whatever stage `FourPlayer` holds by then. With
            // any other decision the same board and score go on with `isJXTZ` set, and
            // `showPrepare` replaces the final status, so the run can end a second time.
            if (decision.text() == "next") return resetData();
            TipMg::showTip(LG::four::limitBegins);
            FourPlayer::run.isJXTZ = true;
            showPrepare();
            updateUI();
        });
    }

    void gameFinish() {
        // A run that has passed its goal gets no callback here. After a failure, any decision of
        // the screen starts a new run.
        if (FourPlayer::run.isJXTZ) end(limitEnded, "FourJxtzPanel");
        else end(fail, "FourFailPanel", nullptr, [this](const Json&) { resetData(); });
    }

    // The death delay also runs during a pause. If the snake dies then, the pause window closes.
    void die() {
        // Closes what the pause may have left open, then offers a revival, or finishes the run if
        // none is left or the window can't be opened.
        AM::playSound("four/sound/dead.mp3");
        if (::isValid(pausePanel_)) pausePanel_->remove();
        removePrepare();
        // If this stayed set, `showPrepare` would take the removed overlay for an open one after a
        // revival, and there would be no start button.
        pausedInPrepare_ = false;
        // With a total of 3, the first three deaths lead to an offer and the fourth ends the run,
        // provided that each offer was taken.
        if (FourPlayer::run.fuhuoCount >= FourPlayer::reviveInfo.total) return gameFinish();
        status_ = reviving;
        BaseGame* revivePanel = Panels::open("FourFuhuoPanel", {}, this);
        if (!revivePanel) return gameFinish();
        revivePanel->whenDecided([this](const Json& revived) {
            if (!revived.flag()) return gameFinish();
            // A revival counts only once the window has confirmed it. `resetData` sets the count
            // back to zero.
            ++FourPlayer::run.fuhuoCount;
            board_->revive();
            showSnake();
            // The snake waits for the start button again, so the player has time to look at the
            // board.
            showPrepare();
        });
    }

    // --- Around the board

    void updateUI() {
        const FourPlayer::Stage& stage = FourPlayer::stage;
        // Before the goal is reached the panel shows the condition and the reward, afterwards the
        // first player and the player's own rank.
        const bool limit = FourPlayer::run.isJXTZ;
        showScore();
        setText("layer", Four::stageName(FourPlayer::layer));
        for (const char* name : {"conditionNode", "rewardNode"}) setVisible(name, !limit);
        for (const char* name : {"headNode", "rankNode"}) setVisible(name, limit);
        setText("condition/value", std::to_string(stage.passCondition));
        AM::sortChildren(node("condition"), {.gap = kConditionGap});
        Four::showRewards(node("rewardNode"), stage.reward, {.gap = kRewardGap, .showsDetails = false});
        setVisible("headNode/have", stage.first.has_value());
        setVisible("headNode/no", !stage.first);
        if (stage.first) {
            // A copy, so that clearing the id doesn't touch the stage's data, which other screens
            // use.
            AM::PlayerCard first = stage.first->card;
            first.accid.clear();  // no profile opens, because a touch here steers
            AM::showPlayer(ByName(node("headNode/have")), first);
            setText("have/score", Four::rankText(1, stage.first->score));
        }
        setText("rankNode/v", Four::rankText(stage.rank, stage.score));
    }

    void showScore() {
        // At least 1, so that a condition of zero doesn't divide by zero. A score of 7 out of 20
        // fills 35 percent of the ring, and it stays full once the goal is passed.
        const int score = FourPlayer::run.score, pass = std::max(1, FourPlayer::stage.passCondition);
        setText("scoreNode/score", "p" + std::to_string(score));
        node<Bar>("ring")->setPercent(std::min(100.0, score * 100.0 / pass));
    }

    // The layout is made for the left hand, and mirrored for the right one.
    void setLeftPos() {
        // Each position is computed from the recorded one, so repeated calls don't add up. In a
        // parent 700 wide, a piece recorded at 120 goes to 580 for the right hand.
        const bool isLeft = FourUtils::isLeftHand();
        for (size_t i = 0; i < leftHandX_.size(); ++i) {
            auto piece = node(kMirroredNodes[i]);
            piece->setX(isLeft ? leftHandX_[i] : piece->parent()->width() - leftHandX_[i]);
        }
        // Only the sign of the horizontal scale depends on the hand. Its size is taken from the
        // vertical scale, so an earlier flip isn't undone by accident.
        for (const char* art : {"bgImg", "frame", "scenery", "cord"})
            node(art)->setScale(std::abs(node(art)->scaleY()) * (isLeft ? -1 : 1), node(art)->scaleY());
        layOutPrepare();
    }

    // --- The overlay with the start button

    void showPrepare() {
        status_ = prepare;
        if (pausedInPrepare_) {  // the overlay is still there, below the pause window
            pausedInPrepare_ = false;
            return;
        }
        // There is at most one overlay, even if the old one was still open.
        removePrepare();
        Ref<Node> overlay = Layouts::load("four/fight/prepare.csb");
        if (!overlay) return;
        AM::setScreen(overlay);
        addChild(overlay);
        prepare_ = overlay;
        const ByName view(overlay);
        AM::setPos(view.node("btn_click"), {-1, 0});      // moves with the pad
        AM::setPos(view.node("btn_setprepare"), {1, 1});  // moves with btn_set
        prepareLeftHandX_.clear();
        // As in `onEnter`, the positions are recorded after the alignment to the edges and before
        // the mirroring.
        for (const char* name : kPrepareNodes) prepareLeftHandX_.push_back(view.node(name)->x());
        layOutPrepare();
        // The only place where the status becomes normal, so every start, pause and revival passes
        // through this button.
        view.onTap("btn_click", [this] {
            removePrepare();
            status_ = normal;
        });
        view.onTap("btn_setprepare", [this] { clickPause(); });
    }

    void removePrepare() {
        // The pointer is weak, as the overlay may already be gone.
        if (::isValid(prepare_)) prepare_->remove();
        prepare_ = nullptr;
    }

    void layOutPrepare() {
        if (!::isValid(prepare_)) return;
        const bool isLeft = FourUtils::isLeftHand();
        const ByName view(prepare_.get());
        for (size_t i = 0; i < prepareLeftHandX_.size(); ++i)
            view.node(kPrepareNodes[i])->setX(isLeft ? prepareLeftHandX_[i] : prepare_->width() - prepareLeftHandX_[i]);
    }

    void clickPause() {
        // Both pause buttons lead here. A run that has ended or waits for a revival can't be
        // paused, and a second tap doesn't open a second window.
        if (::isValid(pausePanel_) || (status_ != prepare && status_ != normal)) return;
        // Has to be stored before the window opens, because `showPrepare` reads it in order to
        // keep the overlay instead of loading another.
        pausedInPrepare_ = ::isValid(prepare_);
        status_ = pause;
        BaseGame* panel = Panels::open("FourPausePanel", {}, this);
        pausePanel_ = panel;
        // Without a window nobody could end the pause, so the run returns to the overlay at once.
        if (!panel) return showPrepare();
        panel->whenDecided([this](const Json& ends) {
            if (!ends.flag()) return showPrepare();
            pausedInPrepare_ = false;
            removePrepare();
            // `pause` isn't a final status, so `end` accepts this.
            gameFinish();
        });
    }

    // --- Steering

    // Each touch steers once, anywhere, by its angle from the middle of the pad.
    void clickPos(const Touch& touch, bool ends) {
        if (status_ == normal && !steered_) {
            steered_ = true;
            auto pad = node("rocker");
            const Vec2 middle = pad->worldPoint({pad->width() / 2, pad->height() / 2});
            // the first sector begins at 45 degrees
            constexpr Dir kSectors[] = {Dir::down, Dir::left, Dir::up, Dir::right};
            constexpr double kTolerance = 1e-6;  // a sector includes its first angle
            // Taking off 45 degrees puts the sector limits at multiples of 90. A raw angle of 100
            // gives 55 and the first sector, down; 140 gives 95 and the second, left. The
            // tolerance keeps rounding from pushing an exact limit into the sector before it.
            const double angle = AM::getRAngle(AM::getPointAngle(middle, touch.point) - 45 + kTolerance);
            // An angle that comes out as 360 would give index 4, past the end of the list.
            const Dir dir = kSectors[std::min(3, int(angle / 90))];
            clickDir(dir);
            lightPad(dir);
        }
        if (ends) releasePad();
    }

    // Lets the next touch steer. It is needed for cancelled touches too, or the pad would stay
    // blocked after one.
    void releasePad() {
        steered_ = false;
        lightPad(Dir::none);
    }

    void lightPad(Dir dir) {
        // `Dir::none` matches no light, so passing it turns all of them off.
        for (int direction = Dir::left; direction <= Dir::down; ++direction)
            setVisible(std::string("rocker/") + kPadDirections[direction].node, direction == dir);
    }

    void clickDir(Dir dir) {
        // Presses that the board ignores make no sound. The sound files are numbered by `Dir`, so
        // changing the enum would mix them up.
        if (!board_ || board_->press(dir) == FourBoard::PressResult::ignored) return;
        AM::playSound("four/sound/dir_" + std::to_string(dir) + ".mp3");
    }

    // Entry i belongs to entry i of `leftHandX_`, just as `kPrepareNodes` belongs to
    // `prepareLeftHandX_`.
    static constexpr const char* kMirroredNodes[] = {"btn_set", "left", "scoreNode", "map", "rocker"};
    static constexpr const char* kPrepareNodes[] = {"bg", "btn_click", "btn_setprepare"};

    // Empty until the stage's data has been found. `update`, `clickDir` and the close event check
    // this.
    std::optional<FourBoard> board_;
    Status status_ = prepare;
    int passPoint_ = 0, clock_ = 0;
    std::string skin_;              // prefix of the names of its pictures
    std::vector<Image*> segments_;  // head first
    Image* food_ = nullptr;
    std::vector<double> leftHandX_, prepareLeftHandX_;
    // Weak, because these windows can disappear without this class removing them.
    Weak<Node> prepare_, pausePanel_;
    bool pausedInPrepare_ = false;  // the overlay is still open below the pause window
    bool steered_ = false;          // by the current touch
};

Panels::Entry entry("FourFightPanel", [](const Json&) { return make<FourFightPanel>(); });
}  // namespace
