/*
 * Builds the farm's board and keeps it in step with PigData. `onEnter` creates the table and the
 * boxes, wires the buttons, subscribes to the events and starts two timers, one for each second
 * and one for each frame. Taps open pop-ups or start purchases; changes to the farm come back as
 * events, whose handlers redraw the part concerned. The table and the boxes reach each other
 * through callbacks of this panel. `onEnter` also sets global flags that `onExit` has to turn
 * back, because pop-ups and the hall depend on them.
 */
#include "src/screens/pig/PigPanel.h"

#include "engine/scene/Stage.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/AdPlacements.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
constexpr int kPage = 1520001;
// Pop-ups lie above the effects of `animiPanel_`.
constexpr int kEffectsOrder = 99, kPopupsOrder = 100;
constexpr const char* kMusic = "sound/bg_hc.mp3";
}  // namespace

PigPanel::PigPanel() : syncDataMaxTime_(PigData::dataSyncMaxTime) {
    if (!PM.advOpen) return;
    AM::preloadAd(TM::AD_VIDGMGJMS);
    AM::preloadAd(TM::AD_VIDVIDMSDB);
}

void PigPanel::onEnter() {
    // `PigPopups::layer` reads this pointer to put pop-ups under `popPanel_`, so it may be set
    // only while the board is open.
    PigData::homePanel = this;
    PigData::inHome = true;
    PigData::leaveHome = false;
    PM.forceNoShowResetNet = true;  // reconnects without asking the player
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    load("pig/pig.csb");
    AM::playMusicWhileOpen(this, kMusic);
    fitScreen();
    animiPanel_ = add();
    animiPanel_->setOrder(kEffectsOrder);
    popPanel_ = add();
    popPanel_->setOrder(kPopupsOrder);

    // The table and the boxes need each other, so their callbacks look up `boxes_` and `table_`
    // when they run. No cell may be drawn before both exist, which is why the first `setItem`
    // comes further down.
    table_ =
        std::make_unique<PigTable>(PigTable::Board{.plates = node("pigs"),
                                                   .shop = node("btn_shop"),
                                                   .income = node("moneyPerSecond"),
                                                   .onDragged = [this](std::optional<Vec2> at) { onDishDragged(at); },
                                                   .onPlateDrawn = [this](int index) { boxes_->onPlateDrawn(index); },
                                                   .onBoxTapped = [this](int index) { boxes_->tap(index); },
                                                   .onMerge = checkHcFoodTask,
                                                   .onAdWatched = watchAdNotifyServer});
    boxes_ = std::make_unique<PigBoxes>(PigBoxes::Board{.node = this,
                                                        .cell = [this](int index) { return table_->cell(index); },
                                                        .sync = [this] { syncDataToServer(true); },
                                                        .onAdWatched = watchAdNotifyServer});
    wireButtons();
    showDots();
    updateBuyBtnShow();
    showMoney();
    updateSpeedUp();
    setHC();
    for (int index = 1; index <= PigData::maxCount; ++index) table_->setItem(index, true);
    showProgress();
    onDishDragged({});
    updateFreeFoodValue();
    updateBtnList();
    // Forgets boxes still queued from before, and must do so before `everySecond` starts to queue
    // and land new ones.
    PigData::boxData.waitDropList.clear();
    listenForChanges();
    every(1, [this](double) { everySecond(); });
    every(0, [this](double) { everyFrame(); });
    PigLog::init();
}

void PigPanel::onExit() {
    if (MainScene::status > MainScene::hall) syncDataToServer(true);  // a match starts while the board is open
    PigData::homePanel = nullptr;
    PigData::inHome = false;
    PigData::leaveHome = true;
    PigData::stopTick();
    PM.forceNoShowResetNet = false;
    // Now the hall may open its own windows, which have waited.
    AM::checkFuncLockState(true);
    // Runs on the timer of the root, since this panel is closing. Nothing is shown while there are
    // still features to unlock.
    if (MainScene::root() && PD::getAllFuncUnlockIds().empty()) MainScene::root()->after(0, AM::showNextPop);
}

// Aligns each group with its edges of the screen. The table stays in the middle.
void PigPanel::fitScreen() {
    AM::fitBg(node("terraces"));
    auto touch = node("touch");
    touch->setSize(Stage::size());
    // The pairs name edges: x is -1 for left and 1 for right, y is -1 for bottom and 1 for top,
    // and 0 is the middle. So "shop" with {1, -1} goes to the bottom right corner.
    const std::pair<const char*, Vec2> groups[] = {{"top", {-1, 1}},     {"corner", {1, 1}},  {"left", {-1, 0}},
                                                   {"right", {1, 0}},    {"bottom", {0, -1}}, {"shop", {1, -1}},
                                                   {"buffalo", {-1, -1}}};
    for (const auto& [name, edges] : groups) AM::setPos(node(name), edges);
}

void PigPanel::wireButtons() {
    onTap("btn_close", [this] { leave(); });
    // These panels open under `popPanel_`, and while one is there `everyFrame` keeps `leaveHome`
    // true.
    for (auto [button, panel] : {std::pair{"Button_rule", "PigRulePanel"},
                                 {"Button_zhuanpan", "PigLunPanPanel"},
                                 {"Button_exchange", "PigExchangePanel"},
                                 {"Button_task", "PigTaskPanel"},
                                 {"Button_map", "PigHandbookPanel"}})
        onTap(button, [this, panel = panel] { Panels::open(panel, {}, popPanel_); });
    onTap("Button_help", [this] { PigPopups::showHelp(ifValid(this, [this] { updateFreeFoodValue(); })); });
    // There are two refusals: a tip when no gifts are left, and silence while the gift is just not
    // enabled.
    onTap("Button_freeFoodValue", [this] {
        if (PigData::allBuyData.freeGetFoodMoneyLeftTimes <= 0)
            return TipMg::showTip(LG::pig::getFreeFoodValueMaxTimes);
        if (!PigData::allBuyData.freeGetFoodMoneyEnable) return;
        PigPopups::showFreeFoodValue(ifValid(this, [this] { updateFreeFoodValue(); }));
    });
    onTap("Button_superBox", [this] { openSuperBox(); });
    // The callback touches only PigData, so unlike those guarded with `ifValid` it does not need
    // the board to exist. A result of 0 seconds starts nothing.
    onTap("btn_autoHc", [] {
        if (PigData::autoHcData.leftTimes <= 0) return TipMg::showTip(LG::pig::autoHcMaxTimes);
        PigPopups::showAutoMerge([](int64_t seconds) {
            if (seconds > 0) PigData::setAutoHc(true, seconds, true);
        });
    });
    onTap("btn_speedUp", [this] { openSpeedUp(); });
    onTap("btn_buy", [this] { clickBuy(); });
    onTap("btn_shop", [this] { openShop(); });
}

void PigPanel::listenForChanges() {
    // The balance is redrawn on each of these events, but the gain is shown only if `addSatate` is
    // set.
    listen(TM::UPDATE_PIG_MONEY, [this](const Event& event) {
        showMoney();
        if (event.value["addSatate"].flag()) showGain(event.value["count"].integer());
    });
    for (const char* event : {TM::UPDATE_PIG_TICK_PER_SECOND, TM::UPDATE_PIG_FOOD_MONEY})
        listen(event, [this] { showMoney(); });
    listen(TM::UPDATE_PIG_UPDATE_FOOD, [this](const Event& event) {
        table_->setItem(int(event.value["index"].integer()), false, event.value["withAnimi"].flag());
        showProgress();
    });
    // With 60 added seconds the effect reads "+60s". With 0 there is no effect, but the farm is
    // still reported at once.
    listen(TM::UPDATE_PIG_AUTO_HC, [this](const Event& event) {
        const int64_t addedSeconds = event.value["addTime"].integer();
        if (addedSeconds > 0)
            showBoostEffect(LG::pig::autoHc, "+" + std::to_string(addedSeconds) + "s", event.value["newGet"].flag());
        syncDataToServer(true);
        setHC();
    });
    listen(TM::UPDATE_PIG_SPEED_UP, [this](const Event& event) {
        if (event.value["addTime"].integer() > 0)
            showBoostEffect(LG::pig::speedUp, std::string(LG::pig::goldIncome) + "3", event.value["newGet"].flag());
        syncDataToServer(true);
        updateSpeedUp();
        for (int index = 1; index <= PigData::maxCount; ++index) table_->outputMoneyShow(index, true);
    });
    listen(TM::UPDATE_PIG_LEVEL_UP, [this] { levelUp(); });
    listen(TM::UPDATE_PIG_BUY_BTN_STATE, [this] { updateBuyBtnShow(); });
    listen(TM::UPDATE_PIG_GUIDE_NEXT_STEP, [this] { guideNextStep(); });
    listen(TM::UPDATE_PIG_OFFLINE_GET, [](const Event& event) { PigPopups::showOfflineGold(event.value.integer()); });
    listen(TM::UPDATE_PIG_TASK_REDPOINT, [this] { showDots(); });
    listen(TM::UPDATE_PIG_TJ_REDPOINT, [this] { showDots(); });
    // The flag allows one dialog per board, even if the event repeats. `after(0)` puts off the
    // closing, so the board does not go away inside the dialog's own callback.
    listen(TM::UPDATE_PIG_ACTIVE_CLOSE, [this] {
        if (isActiveCloseShow_) return;
        isActiveCloseShow_ = true;
        DialogMg::showDialog(LG::pig::activeEnd, {.showType = DialogMg::okOnly,
                                                  .func = ifValid(this, [this] { after(0, [this] { close(); }); })});
    });
    for (const char* event : {TM::NEW_DAY, TM::ACCOUNT_RELOADED}) listen(event, [] { PigData::reloadFarm(); });
    listen(TM::UPDATE_PIG_FREE_GET_FOODMONEY, [this] { updateFreeFoodValue(); });
    // Called when the app goes to the background, and again if it is closed there. Only the first call reports the
    // farm.
    onBackground([this] {
        if (!PigData::inHome) return;
        PigData::inHome = false;
        syncDataToServer(true);
    });
    onForeground([this](int64_t) {
        // `handleReturn` runs while `inHome` is still false. Setting it to true afterwards also
        // lets the next move to the background report the farm again.
        PigData::handleReturn();
        PigData::inHome = true;
    });
}

// The effect is a child of `popPanel_`, so `leaveHome` is true while it plays, just as with a
// pop-up.
void PigPanel::showBoostEffect(const char* name, const std::string& gain, bool newGet) {
    Node* effect = AM::addAction(popPanel_, view()->position(), "pig/eff_kill_speed/eff_kill_speed_1.csb");
    ByName(effect).setText("Text_1", name);
    ByName(effect).setText("Text_2", gain);
    if (newGet) AM::playSound("sound/hc/getBuff.mp3");
}

// During the guide the box timers start again each second, so no box comes due until it is over.
// Boxes that are already queued can still land.
void PigPanel::everySecond() {
    if (PigData::guideIsOver) boxes_->queueDueBoxes();
    else boxes_->restartTimers();
    boxes_->landNextBox();
    if (PigData::offlineData.haveAward) {
        // Cleared before the event goes out, so one award is announced once.
        PigData::offlineData.haveAward = false;
        Events::dispatch(TM::UPDATE_PIG_OFFLINE_GET, PigData::offlineData.totalAward);
    }
    syncDataToServer();
}

// The guide is checked once, on the first frame and not in `onEnter`, when the board is fully
// built.
void PigPanel::everyFrame() {
    PigData::leaveHome = !popPanel_->children().empty();
    if (guideCheckOver_) return;
    guideCheckOver_ = true;
    PigGuideManager::checkGuide(true);
}

// Reports before closing, because `onExit` does so only when a match is starting.
void PigPanel::leave() {
    Machine::trackPage(kPage, GPD::TYPE_CLOSE);
    syncDataToServer(true);
    close();
}

namespace {
Panels::Entry entry("PigPanel", [](const Json&) { return make<PigPanel>(); });
}
