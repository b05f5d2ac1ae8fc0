// The lucky draw. The beam of a lighthouse swings over six life buoys and stops at the prize. For a great prize, it
// then moves on to the ship's sail. The sixth buoy always leads to the sail, the others sometimes.

#include <cmath>
#include <numbers>

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Draws.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/parts/widgets/TextWithNumber.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/luckyXunbao/Showcase.h"
#include "src/screens/luckyXunbao/Texts.h"

namespace {
constexpr const char* kSkip = "LUCKY_XUNBAO_SKIP";
// Up to three great prizes are in a row, more of them in a ring.
constexpr int kBuoys = 6, kMaxInRow = 3, kMaxGreatPrizes = 6;
constexpr double kPauseSeconds = 1, kFadeSeconds = 0.2, kFlickSeconds = 0.02, kShakeSeconds = 0.62, kTurnSeconds = 0.3;
constexpr Color kOrange{210, 108, 1}, kRed{228, 25, 21};
constexpr Vec2 kLamp{112, 600};     // position of the lighthouse's lamp, where the beam begins
constexpr Size kSnakeBox{120, 86};  // size of an icon that shows a snake
constexpr double kSnakeScale = 0.88;
// A sweep ends at step 61 to 66, so the last entry, 99, is not passed.
const std::vector<LightRun::Pace> kBuoyPaces{{5, 0.1}, {10, 0.07}, {30, 0.02}, {40, 0.05}, {58, 0.075}, {99, 0.4}};
// Shorter than over the buoys: a sweep of the sail ends at step 36 at the latest.
const std::vector<LightRun::Pace> kSailPaces{{5, 0.1}, {8, 0.07}, {15, 0.02}, {20, 0.05}, {22, 0.075}, {99, 0.4}};
const ShowcaseLook kShowcase{
    .places = {{{{260, 468}}, {{207, 476}, {361, 435}}, {{204, 416}, {293, 511}, {381, 403}}}}};
// Positions of four, five and six great prizes.
const std::vector<Vec2> kGreatPlaces[] = {{{205, 275}, {415, 275}, {415, 80}, {205, 80}},
                                          {{105, 275}, {315, 275}, {525, 275}, {415, 80}, {205, 80}},
                                          {{105, 275}, {315, 275}, {525, 275}, {525, 80}, {315, 80}, {105, 80}}};

// The result of one draw.
struct Result {
    // The buoy is limited to 1 to 6, because it becomes part of a node's name and must lead to an
    // existing one. Without a surplus in the record, -1 hides the counter.
    explicit Result(const Json& record)
        : buoy(std::clamp(int(record["slotIdx"].integer()), 1, kBuoys)),
          greatPrize(int(record["rewardIdx"].integer())),
          hasWonAll(record["isReplace"].flag()),
          surplus(int(record["surplus"].integer(-1))) {}

    // Updates the pool's great prizes and its counter.
    void applyTo(LuckLotteryPool& pool) const {
        // The prize is marked before getAll is updated, so the last missing prize still gets its
        // mark. Once getAll is set, the index no longer refers to `reward` and marks nothing
        // there. Applying the same result twice changes nothing more, which stopOnGreat and
        // showNextResult rely on.
        if (!pool.getAll && greatPrize > 0 && greatPrize <= int(pool.reward.size()))
            pool.reward.item(greatPrize - 1).set("get", true);
        pool.getAll |= hasWonAll;
        pool.surplus = surplus;
    }

    int buoy, greatPrize;  // `greatPrize` counts from 1; 0: none
    bool hasWonAll;        // with this draw, the player has won all great prizes
    int surplus;           // draws until a great prize is certain; -1: never
};

std::string numbered(const char* name, int number) { return name + std::to_string(number); }

void shake(CheckedPtr<Node> node) {
    const double x = node->x();
    std::vector<Ref<Action>> steps;
    for (double offset : {6, 6, -6, -6, 5, 5}) steps.push_back(Act::moveTo(kFlickSeconds, {x + offset, node->y()}));
    node->run(Act::sequence({Act::repeat(5, Act::sequence(steps)), Act::moveTo(0, {x, node->y()})}));
}

// There are two states of a pool. The shared one in pools() gets all results as soon as the server
// replies; pool_ gets them one by one, as the animation reaches them. The animation takes the
// front of results_ and goes through sweepBuoys, stopOnBuoy and, for a great prize, sweepSail and
// stopOnGreat. showNextResult removes the entry and starts again, until results_ is empty and
// showWon opens the reward popup. Skipping jumps to showWon from any step of the light.
class LuckyXunbaoPanel : public BaseGame {
public:
    explicit LuckyXunbaoPanel(const Json& para)
        : requestedPool_(para["xunbaoId"].integer(-1)), skipsAnimation_(AM::getLocalData(kSkip) == "1") {}

    void onEnter() override {
        load("luckyXunbao/luckyXunbaoPanel.csb");
        AM::playMusicWhileOpen(this, "evening");
        build();
        // Shows pools that are already loaded without waiting for the request below.
        showPools();
        onOutdated([this] { requestPools(); }, [this] { return drawing_; });
        requestPools();
    }
    void onExit() override {
        // If the panel closes during the animation, the reward popup is still waiting here. It is
        // handed over to be shown above the hall, so the player still sees what was won.
        AM::showOverHall(std::exchange(showReward_, {}));
        AM::showNextPop();
    }

private:
    void requestPools() {
        auto onReply = [this](bool loaded, const Json& dataOrCode) {
            // During a draw, showPools would replace pool_ by the shared pool, which already
            // contains the results still to be shown.
            if (drawing_) return;
            if (loaded) {
                showPools();
            } else if (dataOrCode.integer() == ReplyCode::roundOver) {
                // The round has ended on the server, so the hall's entrance goes too, and the
                // panel closes a second later.
                HallPanel::setEntrance("btn_luckyXunbao", false, false);
                after(1, [this] { close(); });
            }
        };
        loadWithRetry(
            this, [this, onReply] { AM::getLuckLotteryData(ifValid(this, onReply)); }, {},
            [this] { return pool_.id != 0; });
    }

    void build() {
        AM::setPos(node("leftTop"), {-1, 1});
        AM::setPos(node("rightTop"), {1, 1});
        onTap("Button_close", [this] { close(); });
        onTap("Button_tip", [this] { showRules(this, LG::luckyXunbaoTip); });
        onTap("btnRewardPreview", [this] { showPreview(); });
        onTap("btn_skip", [this] { toggleSkip(); });
        onTap("diamond", [this] { Panels::open("ShopPanel", {}, this); });
        onTap("btn_buy_1", [this] { drawLots(1); });
        onTap("btn_buy_10", [this] { drawLots(10); });
        for (int tab : {0, 1}) onTap(numbered("tab", tab + 1), [this, tab] { onTabTapped(tab); });
        setVisible("skip_state", skipsAnimation_);
        listen(TM::UPDATE_DIAMOND, [this] { showDiamonds(); });
        showDiamonds();
        // Saves the places of rest before any buoy is raised; resetBuoys returns to them.
        for (int i = 1; i <= kBuoys; ++i) buoyPositions_[i - 1] = node(numbered("small_item_", i))->position();
        // Leaves out the sixth buoy, which stands for the sail and holds no item of its own.
        for (int i = 1; i < kBuoys; ++i)
            AM::addSpine(node(numbered("small_item_", i) + "/small_spine"), "spine/luckyXunbao/tankuang_qiu_saoguang");
    }

    void showDiamonds() {
        // While the number is hidden, updates are ignored. showWon calls this again when the
        // prizes may be seen.
        if (!hidesMoney_) setText("diamond/num", PD::user.diamond_str);
    }

    // --- The pools

    static std::vector<LuckLotteryPool>& pools() { return PD::luckLotteryData.list; }

    void showPools() {
        if (pools().empty()) return;
        startCountDown(node<Text>("Text_leftTime"), PD::luckLotteryData.endTime,
                       {.callback = [this] { endEvent(); }, .formatTime = AM::eventTimeLeft});
        const bool hasTwoPools = pools().size() == 2;
        // After a reload, the pool on display stays chosen. Only at first does the caller's wish
        // count, and if it isn't the second pool, the first one opens.
        const int64_t wantedPool = pool_.id ? pool_.id : requestedPool_;
        choose(hasTwoPools && pools()[1].id == wantedPool ? 1 : 0);
        setVisible("tabNode", true);
        setVisible("tab2", hasTwoPools);
        node("tab1")->setX(pools().size() == 1 ? 300 : 130);
        showPool(false);
    }

    void endEvent() {
        PD::luckLotteryConfig.status = 0;
        Events::dispatch(TM::UPDATE_LUCKYXUNBAO_OPEN_STATE);
        close();
    }

    void onTabTapped(int tab) {
        // Ignores the tab that is already open and one without a pool. During a draw, the tabs are
        // locked, because the results still to come belong to pool_.
        if (tab == tab_ || size_t(tab) >= pools().size()) return;
        if (drawing_) return TipMg::showTip(LG::luckyXunbao::tipStr);
        choose(tab);
        showPool(true);
    }
    // Takes over the shared pool, with all results so far. During a draw, this would run ahead of
    // the animation.
    void choose(int tab) {
        tab_ = tab;
        pool_ = pools()[size_t(tab)];
    }

    // Rebuilds the display from pool_. The order matters: allWon_ decides which great prizes are
    // shown, their number decides inRow_, and inRow_ decides which cells showGreatPrizes fills.
    void showPool(bool fadesIn) {
        lightStart_ = kBuoys;
        for (int i : {0, 1}) {
            const std::string tab = numbered("tab", i + 1);
            if (size_t(i) >= pools().size()) continue;
            const std::string text = "tab_text_" + std::to_string(pools()[size_t(i)].tag);
            setPicture(tab + "/text", text + "_1.png");
            setPicture(tab + "/on/text", text + "_2.png");
            setVisible(tab + "/on", i == tab_);
        }
        showSurplus(pool_.surplus);
        showShowcase(view(), pool_.centerProps, kShowcase);
        setText("btn_buy_1/line/Text_cost", Json(pool_.cost).text());
        setText("btn_buy_10/line/Text_cost", Json(pool_.costTen).text());
        for (int i = 1; i < kBuoys; ++i)
            showItem(numbered("small_item_", i), pool_.slots[i - 1]["id"].integer(), false);

        allWon_ = pool_.getAll;
        // When all great prizes have been won, their replacements are offered.
        greatPrizes_ = allWon_ ? pool_.rewardReplace : pool_.reward;
        inRow_ = int(greatPrizes_.size()) <= kMaxInRow;
        setVisible("smallPanel", !inRow_);
        setVisible("bigPanel", inRow_);
        setVisible("Node_allTipBg", !allWon_);
        setText("Node_allTipBg/text", AM::formatText(LG::luckyXunbao::reChouWillGet, {int(greatPrizes_.size())}));
        if (fadesIn) {
            auto sail = node(inRow_ ? "bigPanel" : "smallPanel");
            // Stops a fade that still runs after quick changes of the tab, so that two of them
            // don't compete.
            sail->stopActions();
            sail->run(Act::sequence({Act::fadeOut(kFadeSeconds), Act::fadeIn(kFadeSeconds)}));
        }
        showGreatPrizes();
        resetBuoys();
    }

    // The sail has six cells, so further prizes are left out.
    int greatCount() const { return std::min(int(greatPrizes_.size()), kMaxGreatPrizes); }
    std::string greatCell(int place) const {
        return numbered(inRow_ ? "bigPanel/big_big_item_" : "smallPanel/big_small_item_", place);
    }

    void showGreatPrizes() {
        const int count = greatCount();
        for (int place = 1; place <= (inRow_ ? kMaxInRow : kMaxGreatPrizes); ++place) {
            auto cell = node(greatCell(place));
            cell->setVisible(place <= count);
            if (place > count) continue;
            // Used only for four to six prizes, so the index is 0 to 2: five prizes take
            // kGreatPlaces[1].
            if (!inRow_) cell->setPosition(kGreatPlaces[count - kMaxInRow - 1][size_t(place - 1)]);
            showItem(greatCell(place), greatPrizes_[place - 1]["id"].integer(), true);
        }
        if (inRow_) AM::sortChildren(node("bigPanel"), {.gap = 10});
        clearGreatMarks();
    }

    void showItem(const std::string& cell, int64_t id, bool isGreat) {
        const Item* item = GD::items[id];
        const auto icon = AM::getItemIcon(id);
        auto image = node<Image>(cell + "/Image_icon");
        // An earlier pool may have put a snake into this icon, so its children are removed first.
        image->removeChildren();
        image->setVisible(id != 0);
        setText(cell + "/Text_name", icon ? AM::plainName(item->itemName) : LG::limitedSkinLotteryData::unknowItem);
        setVisible(cell + "/Text_name", isGreat && id != 0);
        // Only the large cells of the row have room for a snake. There the icon's own picture is
        // emptied and the snake is added to it. In the ring and on the buoys, a skin appears as a
        // plain icon.
        if (icon && isGreat && inRow_ && item->itemTpye == BD::SKIN_FIGHT) {
            image->setPicture(FrameRef());
            image->setSize(kSnakeBox);
            image->setScale(kSnakeScale);
            showSkinIn(image, id, 0.8);
        } else if (icon) {
            const double greatScale = inRow_ ? 1.6 : 1.25;
            AM::showItemIcon(image, *icon, isGreat ? greatScale : 0.55);
        }
        onTap(cell, [this, id] {
            // An empty cell has id 0 and no details to show.
            if (id) AM::awardDetails(this, id);
        });
    }

    void showSurplus(int surplus) {
        // -1 means that no great prize is guaranteed, so there is no number to show.
        setVisible("Node_small_tipBg", surplus != -1);
        if (surplus != -1)
            showTextWithNumber(node("Node_small_tipBg"), LG::reChouWillGet, surplus,
                               {.size = 25, .numberSize = 25, .numberColor = {}, .outlineColor = kOrange});
    }

    // --- Drawing. The cost and the prizes are credited at once. Then the animation shows one result after another.

    void drawLots(int draws) {
        if (drawing_ || pools().empty()) return;
        // Set before the check of the money, so that a second tap can't start another draw. If the
        // money is short, it is released after half a second.
        drawing_ = true;
        const double cost = draws == 1 ? pool_.cost : pool_.costTen;
        if (AM::moneyNoEnoughTip(this, AM::Money::diamonds, cost)) {
            after(kPauseSeconds / 2, [this] { drawing_ = false; });
            return;
        }
        // showResults is created before the reply, but needs the function that the reply yields.
        // Both share this holder: the reply fills it, and showResults reads it afterwards.
        auto showReward = std::make_shared<std::function<bool()>>();
        auto onPopupsClosed = ifValid(this, [this] { announceNewPrizes(); });
        auto showResults = ifValid(this, [this, showReward](const Json& won) {
            // Without a result, nothing is animated. The tab's pool is shown afresh, unless it has
            // gone meanwhile.
            if (!won.exists()) {
                drawing_ = false;
                if (size_t(tab_) >= pools().size()) return;
                choose(tab_);
                return showPool(false);
            }
            showReward_ = *showReward;
            for (const Json& record : won["rewards"]) results_.emplace_back(record);
            sweepBuoys();
        });
        // This callback is not bound to the panel, so that the cost and the prizes are credited
        // even if the panel was closed before the reply. Parts that need the panel check it on
        // their own.
        AM::getLuckLotteryDrawInfo(
            pool_.id, draws == 1 ? 1 : 2, [=, this, panel = Weak<Node>(this), id = pool_.id](const Json& won) mutable {
                if (won.exists()) {
                    // The cost is taken before the number is frozen, so it can still be displayed.
                    // The prizes are credited after that, and stay hidden.
                    PD::setDiamond(-cost, true);
                    // The pool is found by its id, because the list may have been reloaded or the
                    // panel closed since the tap.
                    const auto pool = std::ranges::find(pools(), id, &LuckLotteryPool::id);
                    if (pool != pools().end())
                        for (const Json& record : won["rewards"]) Result(record).applyTo(*pool);
                    if (::isValid(panel)) hidesMoney_ = true;  // until the animation has shown the prizes
                    *showReward =
                        AM::creditCommonAward(won, {.allEndCallback = onPopupsClosed, .hidden = !::isValid(panel)});
                }
                showResults(won);
            });
    }

    // Turns the beam more slowly than the light moves, because the wide beam would flicker otherwise.
    void pointBeamAt(const std::string& cell) {
        auto prize = node(cell);
        // Measures from the lamp to the middle of the prize. atan2 counts anticlockwise, and the
        // sign is turned for the rotation: a direction of {100, -100} gives -45 degrees and turns
        // the beam to 45.
        const Vec2 direction = view()->localPoint(prize->worldPoint({prize->width() / 2, prize->height() / 2})) - kLamp;
        auto beam = node("beam");
        // The light moves on before a turn of 0.3 seconds is finished, so the old turn is dropped
        // and the new one starts from wherever the beam is.
        beam->stopActions();
        beam->run(Act::rotateTo(kTurnSeconds, -std::atan2(direction.y, direction.x) * 180 / std::numbers::pi));
    }

    // Puts all buoys back to rest. This is needed before each raise, because raiseBuoy moves by 10
    // from the present position, and the buoys would climb higher with every pass.
    void resetBuoys() {
        for (int i = 1; i <= kBuoys; ++i) {
            auto buoy = node(numbered("small_item_", i));
            buoy->stopActions();
            buoy->setScale(1);
            buoy->setPosition(buoyPositions_[i - 1]);
            setVisible(numbered("small_item_", i) + "/state", false);
            setVisible(numbered("small_item_", i) + "/endState", false);
        }
    }
    void raiseBuoy(CheckedPtr<Node> buoy) {
        buoy->run(Act::scaleTo(kFlickSeconds, 1.08));
        buoy->run(Act::moveBy(kFlickSeconds, {0, 10}));
    }

    void sweepBuoys() {
        // No results are left: this ends the series, and opens the popup.
        if (results_.empty()) return showWon();
        // The light goes back and forth over six buoys, so a round takes ten steps, and step 60
        // completes six rounds. For buoy 3, it stops at step 63, which is the third place again.
        const int last = 60 + results_.front().buoy;
        auto onStopped = [this, last] {
            // The next sweep begins one step after the stop, so the light seems to go on: after
            // step 63 it starts at the fourth buoy.
            lightStart_ = bouncePlace(last + 1, kBuoys);
            stopOnBuoy();
        };
        runLight(this, {.first = lightStart_,
                        .last = last,
                        .paces = kBuoyPaces,
                        .light = [this](int count) { return lightBuoy(count); },
                        .stopped = onStopped});
    }
    // Returns false if the player has skipped the animation.
    bool lightBuoy(int count) {
        resetBuoys();
        // Checked at each step, so that switching the animation off also takes effect in the
        // middle of a sweep.
        if (skipsAnimation_) {
            showWon();
            return false;
        }
        const std::string buoy = numbered("small_item_", bouncePlace(count, kBuoys));
        AM::playSound(TM::LUCKYXUNBAO_SOUND);
        setVisible(buoy + "/state", true);
        raiseBuoy(node(buoy));
        pointBeamAt(buoy);
        return true;
    }

    void stopOnBuoy() {
        const Result& result = results_.front();
        const std::string buoy = numbered("small_item_", result.buoy);
        shake(node(buoy + "/Image_icon"));
        // Waits until the icon has stopped shaking. The sail follows only if there is a great
        // prize and a cell to show it; otherwise the next result is due.
        after(kShakeSeconds, [this, buoy, isGreat = result.greatPrize > 0 && greatCount() > 0] {
            setVisible(buoy + "/endState", true);
            if (isGreat) sweepSail();
            else showNextAfterPause();
        });
    }

    void clearGreatMarks() {
        for (int place = 1; place <= greatCount(); ++place) {
            const std::string cell = greatCell(place);
            // Until all are won, the marks come from pool_.reward, because applyTo records new
            // wins there and not in greatPrizes_. The replacements have their own marks.
            const bool won = (allWon_ ? greatPrizes_ : pool_.reward)[place - 1]["get"].flag();
            setVisible(cell + "/big_small_select", false);
            setVisible(cell + "/big_small_select_mask", false);
            setVisible(cell + "/big_small_mask", won);
            node<Text>(cell + "/Text_name")->setOutline(kOrange, 2.5);
        }
    }

    void sweepSail() {
        // Among three prizes, the light goes back and forth, so it is back at the first one after four steps.
        const int count = greatCount(), stepsPerRound = count == 3 ? 4 : count;
        // Limited to the cells that exist, as the server's list may be longer than the sail.
        const int won = std::min(results_.front().greatPrize, count);
        auto onStopped = [this, won] {
            shake(node(greatCell(won) + "/Image_icon"));
            after(kShakeSeconds, [this, cell = greatCell(won)] {
                setVisible(cell + "/big_small_select_mask", true);
                stopOnGreat();
            });
        };
        // Goes to the first full round after step 25 and then on to the prize. With three prizes,
        // a round has 4 steps: 25 + (4 - 1) = 28, and prize 2 is reached at step 30. With five, 25
        // + 5 = 30, and prize 2 is at step 32.
        runLight(this, {.last = 25 + (stepsPerRound - 25 % stepsPerRound) + won,
                        .paces = kSailPaces,
                        .light = [this, count](int step) { return lightGreatPrize(step, count); },
                        .stopped = onStopped});
    }
    // Returns false if the player has skipped the animation.
    bool lightGreatPrize(int step, int count) {
        clearGreatMarks();
        if (skipsAnimation_) {
            showWon();
            return false;
        }
        // The light returns at the ends of a row, but runs round a ring in one direction.
        const std::string cell = greatCell(inRow_ ? bouncePlace(step, count) : loopPlace(step, count));
        AM::playSound(TM::LUCKYXUNBAO_SOUND);
        setVisible(cell + "/big_small_select", true);
        node<Text>(cell + "/Text_name")->setOutline(kRed, 2.5);
        pointBeamAt(cell);
        return true;
    }

    void stopOnGreat() {
        // Applied already here, because showPool in the dialog's callback needs getAll to show the
        // replacements. The next result waits until the dialog is confirmed.
        results_.front().applyTo(pool_);
        if (!results_.front().hasWonAll) return showNextAfterPause();
        DialogMg::showDialog(LG::luckyXunbao::switchXunbao,
                             {.showType = DialogMg::okOnly, .func = ifValid(this, [this] {
                                                                showPool(true);
                                                                showNextAfterPause();
                                                            })});
    }

    void showNextAfterPause() {
        after(kPauseSeconds, [this] { showNextResult(); });
    }
    void showNextResult() {
        // Copied, because the entry is erased before its counter is shown.
        const Result shown = results_.front();
        // Needed for results without a great prize, which didn't pass stopOnGreat.
        shown.applyTo(pool_);
        results_.erase(results_.begin());
        clearGreatMarks();
        showSurplus(shown.surplus);
        sweepBuoys();
    }

    // Shows the popup with everything that was won. First applies the results that the animation has skipped.
    void showWon() {
        // After a complete animation, results_ is empty and the loop does nothing. After a skip,
        // it catches up, so that pool_ matches the shared pool again.
        for (const Result& result : results_) {
            result.applyTo(pool_);
            prizesReplaced_ |= result.hasWonAll;
            showSurplus(result.surplus);
        }
        results_.clear();
        // Must come before showDiamonds, which ignores calls while the money is hidden.
        drawing_ = hidesMoney_ = false;
        showDiamonds();
        resetBuoys();
        clearGreatMarks();
        // Emptied before the call, so that onExit doesn't show the same popup again.
        const std::function<bool()> showReward = std::exchange(showReward_, {});
        if (showReward) showReward();
    }
    void announceNewPrizes() {
        // Only a skipped animation sets this flag, because otherwise stopOnGreat has already told
        // the player. It runs after the reward popups, so the dialogs don't overlap.
        if (!prizesReplaced_) return;
        prizesReplaced_ = false;
        DialogMg::showDialog(LG::luckyXunbao::switchXunbao,
                             {.showType = DialogMg::okOnly, .func = ifValid(this, [this] { showPool(true); })});
    }

    void toggleSkip() {
        auto setSkip = [this](bool on) {
            skipsAnimation_ = on;
            setVisible("skip_state", on);
            AM::saveLocalData(kSkip, int(on));
        };
        // Switching the animation on again needs no question; skipping it has to be confirmed. The
        // choice is saved as 1 or 0, and the constructor compares it with "1".
        if (skipsAnimation_) return setSkip(false);
        DialogMg::showDialog(LG::luckyXunbao::skipAction, {.func = ifValid(this, [setSkip] { setSkip(true); })});
    }

    // --- The preview lists the pool's first great prizes, even after others have replaced them

    void showPreview() {
        if (pools().empty()) return;
        Panels::open("LuckyXunbaoPreview", {{"reward", pool_.reward}}, this);
    }

    int64_t requestedPool_;  // the pool that the caller wants to open; -1: any
    // `drawing_` is true from the tap until the reward popup opens, `hidesMoney_` from the reply until then: the number
    // of diamonds would reveal the prizes.
    bool skipsAnimation_, drawing_ = false, hidesMoney_ = false, prizesReplaced_ = false;
    // Index of the open tab in pools(), which may have become shorter after a reload, so it is
    // checked before use.
    int tab_ = 0;
    LuckLotteryPool pool_;  // as shown, without the results that the animation hasn't reached yet
    Json greatPrizes_;      // those in the sail
    bool allWon_ = false, inRow_ = false;
    int lightStart_ = kBuoys;  // the buoy at which the light starts next
    Vec2 buoyPositions_[kBuoys];
    // The results still to be shown, in the order of the reply. The front one is being animated,
    // and stays until showNextResult or showWon has applied it.
    std::vector<Result> results_;
    std::function<bool()> showReward_;  // opens the popup for the last draw; empty once it has been shown
};

Panels::Entry entry("LuckyXunbaoPanel", [](const Json& para) { return make<LuckyXunbaoPanel>(para); });
}  // namespace
