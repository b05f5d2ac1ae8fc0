/*
 * Runs the hall from its creation until the player leaves it. The constructor loads pictures and
 * registers the listeners, and onEnter builds the hall and then asks for fresh data. From then on,
 * timers open pop-ups and gift notices, while events update single buttons, texts and dots. Most
 * listeners read the shared state in PD and PM instead of the event, so that state must be changed
 * before an event is dispatched. Whoever shows or hides a button of the columns must call sortBtns
 * afterwards.
 */
#include "src/screens/hall/HallPanel.h"

#include "engine/draw/Pictures.h"
#include "engine/Engine.h"
#include "engine/io/Storage.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/Shop.h"
#include "src/features/shop/Treasure.h"
#include "src/features/start/Switches.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/PopUps.h"
#include "src/player/User.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/PopupService.h"
#include "src/screens/hall/RedMgr.h"
#include "src/screens/hall/Texts.h"
#include "src/screens/sign/SignDataMg.h"

namespace {
constexpr int kPage = 1000010;
constexpr const char *kMusic = "sound/bg.mp3", *kWelcome = "sound/dtyx.mp3";
constexpr double kBoxFlySeconds = 0.6, kBoxEndScale = 0.4;

// Ties the state MainScene::hall to a function that makes the panel, so a HallPanel is created
// only when it is called.
MainScene::StatePanel hall(MainScene::hall, [] { return Ref<Node>(make<HallPanel>()); });

void loadSheets() {
    // Unloading comes first: sheets loaded below aren't used by a node yet and could otherwise be
    // dropped again.
    Pictures::unloadUnused();
    for (const auto* list : {&SET::loadForeverImage, &SET::loadHallImage}) {
        for (const std::string& sheet : *list) {
            // Some sheets only come with resource packs.
            if (Pictures::exists(sheet + ".plist")) Pictures::loadSheet(sheet);
        }
    }
    for (const char* skeleton :
         {"spine/userinfo/touxiangkuang", "spine/userinfo/touxiangkuang_2", "spine/userinfo/touxiangkuang_3",
          "spine/chat/chengwei_guanxi"}) {  // some may be absent
        if (Skeleton::exists(skeleton)) Skeleton::preload(skeleton);
    }
}

void playHallMusic() {
    AM::playMusic(kMusic, true, true);
    AM::playSound(kWelcome);
    // The volumes are the ones stored on the device, with the constants ending in `_V` as
    // defaults.
    Sound::setMusicVolume(Storage::number(TM::D_MUSIC, TM::D_MUSIC_V));
    Sound::setEffectVolume(Storage::number(TM::D_EFFECT, TM::D_EFFECT_V));
}

const char* asSwitch(bool on) { return on ? "1" : "0"; }
}  // namespace

// The pictures must be there before onEnter builds the nodes, and the listeners before any request
// of the hall can be answered.
HallPanel::HallPanel() {
    loadSheets();
    listenMsg();
}

// Null if there is no hall panel or if it has another type, so callers have to check the result.
HallPanel* HallPanel::current() { return dynamic_cast<HallPanel*>(MainScene::panel(MainScene::hall)); }

// The hall is built before the requests go out, so that their results find its nodes.
void HallPanel::onEnter() {
    setModuleId(ModuleId::MainHall);
    initHall();
    showHall();
    Machine::requestMsg("blackHoleGuideInfo", {},
                        [](const Reply& reply) {
                            // A failed request leaves the flag unchanged. The switch is compared
                            // as text, and only "1" turns it on. The function captures nothing, so
                            // a reply that arrives after the hall has closed does no harm to it.
                            if (reply.ok()) PD::user.guideHd_open = reply.data()["noviceSwitch"].text() == "1";
                        },
                        {.withAnimi = false, .withLog = false});
    PopupService::c2sPopupList();
    PD::fightAgain = false;
    PopupService::model.checkResultToMain();
    BD::reloadData();
}

void HallPanel::onExit() {
    RedMgr::UnRegister(RedMgr::ID_100301, familyDotNumber_);
    // These flags apply to one stay in the hall; without the reset, the next entry would still see
    // them.
    PM.isFinishPanelToHall = PM.isFirstToHall = PM.matchGivenUp = false;
}

void HallPanel::initHall() {
    Machine::multipleTouchEnabled(false);
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    after(0, playHallMusic);
    every(1, [this](double) { locks.checkSkinHouseGuide(); });
    // Polls because a pop-up may become due, or the hall may become free, without an event.
    // Checking comes before showing, so that a pop-up found now needn't wait for the next round.
    every(Panels::kIdleCheckSeconds, [this](double) {
        PopupService::checkPopPanel(PopScene::Main);
        pops.showNextIfReady();
    });
    // The first check is delayed too; an immediate one could find the queue empty merely because
    // nothing has been added yet.
    after(Panels::kIdleCheckSeconds, [this] { showGifts(); });
}

// Gift notices may play an effect over the whole screen, so they wait until the hall has opened all its pop-ups.
void HallPanel::showGifts() {
    // Both conditions are needed: the queue may be empty while a guide or an unlock is still
    // running. Once they hold, no further check is scheduled, so this happens once per entry.
    if (pops.empty() && locks.isIdle()) return AM::showNextGiftNotice();
    after(Panels::kIdleCheckSeconds, [this] { showGifts(); });
}

// On Android, the phone decides what the back key does. On the desktop, it quits the game.
bool HallPanel::keyReleased(bool) {
    if (Machine::IsAndroid()) Machine::requestMsg("onBack");
    else if (Engine* engine = Engine::instance()) engine->quit();
    return false;
}

// The hall can stay open past midnight, so what depends on the day is requested again here and not
// just on entering.
void HallPanel::beginDay() {
    PM.isFirstToHall = false;  // the balance from the login doesn't include the new day's rewards
    refresh.requestInBackground();
    SignDataMg::requestData();
    AM::getSpecialGiftBag();
    Events::dispatch(TM::UPDATE_REVIVE_CARD);
    checkUnlocksAndMail();
}

// Both can change while the player does nothing.
void HallPanel::checkUnlocksAndMail() {
    AM::checkFuncLockState();
    AM::checkHaveNewMail();
}

void HallPanel::listenMsg() {
    // The listeners outlive this function, so they copy `button`. Only the pointer is copied,
    // which is why the names must be string literals.
    auto dot = [this](const std::string& key, const char* button) {
        listen(key, [this, button](const Event& event) { showDot(button, event.value.flag()); });
    };
    auto barDot = [this](const std::string& key, int tag) {
        listen(key, [this, tag](const Event& event) { bar.setRBBtnRedPoingVisible(tag, event.value.flag()); });
    };
    // `open` is asked again at each event, and the event's own value is ignored. It must therefore
    // read the current state and can't capture anything.
    auto entrance = [this](const std::string& key, const char* button, bool (*open)()) {
        listen(key, [this, button, open] {
            bg.setVisible(button, open());
            sortBtns();
        });
    };

    // `|=` evaluates its right side even if the flag is already true, so consumePhonePage runs on
    // every return. Coming back from a phone page leaves the flag as it was; any other return sets
    // it.
    onForeground([this](int64_t) {
        // The poster for the cash activities may open again, unless the player returns from an ad or a payment.
        PD::isMoneyPoster |= !Machine::consumePhonePage();
        pops.checkMoneyPoster();
        checkUnlocksAndMail();
    });
    listen(TM::NEW_DAY, [this] { beginDay(); });
    // Players who have bought the first-recharge offer get the packs for new players instead.
    listen(TM::ACCOUNT_RELOADED, [this] {
        bg.setVisible("btn_shouchong", PD::switches.first_rechange);
        bg.setVisible("btn_newPeopleReward", PD::newUserBagOpen && PD::newBagStatusOpen);
        sortBtns();
        refresh.requestInBackground();
        AM::checkFuncLockState();  // a late result may have unlocked a mode
    });
    listen(TM::UDPATE_POPS, [this] { pops.showNext(); });
    listen(TM::UPDATE_FUNC_LOCK_STATE,
           [this](const Event& event) { locks.updateLockState(int(event.value.integer())); });
    listen(TM::UPDATE_SIGN, [this] { refresh.updateSignState(); });
    listen(TM::UPDATE_USER_INFO, [this](const Event& event) { applySettings(Reply(event.value.text()).json); });

    // The server's switches for all players have arrived late or have changed. Some entrances depend on them.
    listen(TM::UPDATE_CLOUD, [this](const Event& event) {
        // Without an answer no switch has changed, so there is nothing to refresh.
        if (Reply(event.value.text()).unanswered()) return;
        // Deferred, so that other listeners of this event can take in the new switches first,
        // whatever their order.
        after(0, [this] {
            refresh.requestInBackground();
            Events::dispatch(TM::UPDATE_REVIVE_CARD);
        });
    });

    // The player's money and looks
    listen(TM::UPDATE_DIAMOND, [this] { bg.setText("funcUp/diamond/num", PD::user.diamond_str); });
    listen(TM::UPDATE_COIN, [this] { bg.setText("funcUp/coin/num", PD::user.coin_str); });
    listen(TM::UPDATE_NICKNAME, [this] { bg.setText("head/name", AM::fmtStrByte(PD::user.nick)); });
    listen(TM::UPDATE_HEAD, [this] { showHead(); });
    listen(TM::UPDATE_HEAD_BOX, [this] { showHeadBox(); });
    // The mark needs both a new head and a window in which the player can look at it.
    listen(TM::UPDATE_HEAD_NEW,
           [this] { bg.setVisible("head/Image_newHead", PD::user.newHeadId > 0 && Panels::has("UserInfoPanel")); });
    listen(TM::UPDATE_SKIN, [this] { skin.updateSkin(); });
    listen(TM::UPDATE_PENDANT, [this] { skin.updatePendant(); });
    listen(TM::UPDATE_VIP_PRIVILEGE, [this] { showVipPrivilege(); });
    listen(TM::UPDATE_FLYBOX, [this] { flyBox(); });

    // Red dots
    for (const char* key : {TM::UPDATE_HAS_NEW_FANS, TM::UPDATE_HAS_SHARE_REWARD})
        listen(key, [this] { showFriendDot(); });
    for (const std::string& key : {BD::KEY::BAG_ITEM_REFRESH_COUNT, BD::KEY::BAG_ITEM_REFRESH_TIMEOUT})
        listen(key, [this] { showBagDot(); });
    // Four tips share this dot, so it is worked out from all of them. Using the value of a single
    // event could hide the dot while another tip still needs it.
    listen(TM::UPDATE_SKINSHOP, [this] {
        const PD::SkinTips& tips = PD::skinTips;
        showDot("btn_change_skin", tips.theme || tips.skin || tips.killSkin || tips.pendant);
    });
    listen(TM::UPDATE_TOTALLENBOX, [this](const Event& event) {
        setDailyRewards(int(event.value["endlessDailyReward"].integer()),
                        int(event.value["liveDailyReward"].integer()));
    });
    dot(TM::UPDATE_MAIL_RED_POINT, "btn_mail");
    dot(TM::UPDATE_DIVINATION_RED_POINT, "btn_zhanbu");
    dot(TM::UPDATE_ADDSTAR_RED_POINT, "btn_addstar");
    // This key and the next drive the same dot, so the latest event of either decides.
    dot(TM::UPDATE_VIP_GET_AWARD, "btn_vipFreeAd");
    dot(TM::UPDATE_VIP_ENTER, "btn_vipFreeAd");
    dot(TM::UPDATE_SANKE_CARNIVAL_REDPOINT, "btn_exchangeItem");
    dot(TM::UPDATE_XUNBAO_TIMES_STATE, "btn_xunbao");
    barDot(TM::UPDATE_MANGHE, ButtonBar::manghe);
    barDot(TM::UPDATE_ACTCENTER, ButtonBar::activeCenter);
    barDot(TM::UPDATE_SOULSNAKE_AWARD_TIMES, ButtonBar::soulSnake);
    // Two causes share this dot as well, so it goes out only when both are gone.
    listen(TM::UPDATE_SJ_TIMES, [this] {
        bar.setRBBtnRedPoingVisible(ButtonBar::socialContact, PD::socialAchievementTips || PD::friendRelationApplyTips);
    });

    // Entrances that open and close
    entrance(TM::UPDATE_MOONACTIVITY_RED_POINT, "btn_moonActivity", [] { return PD::moonActIcon.onoff; });
    entrance(TM::UPDATE_SANKE_CARNIVAL_ENTER, "btn_exchangeItem", [] { return PD::carnival.state > Carnival::closed; });
    entrance(TM::UPDATE_XUNBAO_OPEN_STATE, "btn_xunbao", [] { return PD::treasureData.baseData["switch"].flag(); });
    entrance(TM::UPDATE_LUCKYXUNBAO_OPEN_STATE, "btn_luckyXunbao", [] { return PD::luckLotteryConfig.status == 1; });
    entrance(TM::UPDATE_BINDACCOUNT, "btn_bindAccount", canBindAccount);
    listen(TM::UPDATE_MORE_GAME_DOOR, [this] { updateMoreBtnShow(); });
    listen(TM::UPDATE_DAY7POINT, [this] {
        showDay7();
        bar.resortRBBtns();
    });
    listen(TM::UPDATE_SPECIAL_GIFT_BAG_ENTRANCE, [this](const Event& event) {
        bg.setVisible("btn_exclusiveOffer", event.value.flag());
        sortBtns();
        // The offer is only queued, so it waits its turn behind pop-ups that are already there.
        if (PD::checkAutoPopPanel("special_gift_bag")) pops.addPopQueueLayer(Pop::ExclusiveOffer);
    });

    // A task of the divination house sends the player to a match.
    listen(TM::UPDATE_DIVINATION_CHANGE_SCENE, [](const Event& event) {
        // Only the team mode is checked with mayEnter here. Other values do nothing.
        if (event.value.integer() == fightMode_dj) Hall::enterEndlessGame();
        if (event.value.integer() == fightMode_team && Hall::mayEnter(PD::funcEnums::GameTeam)) Hall::openGroupPanel();
    });
}

// Applies what the phone's settings page returns. Absent fields keep their values.
void HallPanel::applySettings(const Json& settings) {
    // An answer that isn't a JSON object, such as a failed one, changes nothing.
    if (!settings.isObject()) return;
    // Has to be worked out before `apply` overwrites PM.isPlayMusic, or no change would ever be
    // seen.
    const bool musicChanged = settings["isPlayMusic"].exists() && settings["isPlayMusic"].flag() != PM.isPlayMusic;
    if (settings["gameLeftOrRight"].exists()) PM.gameLeftOrRight = int(settings["gameLeftOrRight"].integer());
    // Stores a switch and, if `command` isn't 0, passes it on to the phone as "1" or "0". The
    // phone is told even if the value is the same as before.
    auto apply = [&settings](const char* name, bool& setting, int command) {
        if (!settings[name].exists()) return;
        setting = settings[name].flag();
        if (command) native().call(command, asSwitch(setting));
    };
    apply("isPlayVibrate", PM.isPlayVibrate, NativeCommand::setVibrator);
    apply("isGameLength", PM.isGameLength, 0);
    apply("isPlayEffect", PM.isPlayEffect, NativeCommand::setEffect);
    apply("isPlayMusic", PM.isPlayMusic, NativeCommand::setMusic);
    apply("red_packet_feedback_status", PM.redpacketFeedbackStatus, 0);
    // Turning the music on starts it on every platform. Turning it off reaches playMusic only on
    // iOS; elsewhere the command sent above is all that happens here.
    if (musicChanged && (PM.isPlayMusic || shell().platform() == Platform::ios)) AM::playMusic(kMusic, true, true);
    if (settings["killEffectType"].exists()) PD::setKillEffectType(int(settings["killEffectType"].integer()));

    Json reward = settings["concernWX"];
    // The settings page may also bring a reward. Most of what follows concerns only that, so an
    // absent or empty one ends the work here.
    if (!reward.isObject() || reward.size() == 0) return;
    // Writes both amounts back as numbers, so that setAwardData finds the two fields in one form,
    // whatever type the page used.
    reward.set("gold", reward["gold"].number()).set("diamonds", reward["diamonds"].number());
    RewardMg::showReward(AM::setAwardData(reward, true),
                         {.frame = RewardMg::grid, .callback = UpDressMg::storeAndShowLater(reward["dressInfo"])});
    BD::scheduleReload();  // a load that is already running may or may not include the reward
    // Set before the dispatch, so that listeners see the reward as received.
    PD::concernWXData.isReceive = true;
    Events::dispatch(TM::UPDATE_CONCERN_WX);
}

// Shows that a bought chest goes into the mail.
void HallPanel::flyBox() {
    auto mail = bg.node("btn_mail");
    if (!mail) return;
    auto* box = add<Image>("vipFreeAd/img_zxbx_baoxiang.png");
    box->setPosition(Stage::centre());
    // The box belongs to this panel but the button to the background, so the button's centre is
    // converted to world coordinates and from there to the panel's own.
    const Vec2 to = localPoint(mail->worldPoint({mail->width() / 2, mail->height() / 2}));
    // The box moves and shrinks to 0.4 of its size during the same 0.6 seconds, then removes
    // itself, so nobody has to keep the pointer.
    box->run(
        Act::sequence({Act::together({Act::moveTo(kBoxFlySeconds, to), Act::scaleTo(kBoxFlySeconds, kBoxEndScale)}),
                       Act::removeSelf()}));
}

// Counts the blocks, so that several callers can overlap and each `true` needs its own `false`.
// After on, on, off the count is 1 and touches stay blocked; the next off makes it 0 and frees
// them. A surplus off stays at 0 and can't cancel a later block.
void HallPanel::blockTouches(bool on) {
    touchBlocks_ = std::max(0, touchBlocks_ + (on ? 1 : -1));
    if (Node* cover = view()->child("swallowTouch")) cover->setVisible(touchBlocks_ > 0);
}
