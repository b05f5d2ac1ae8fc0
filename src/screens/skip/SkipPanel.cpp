// The state `skip`, in which a match is prepared. The solo modes share one loading screen, with a row of settings for
// each mode. Modes with rooms have loading screens of their own.

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/ReviveCostRequests.h"
#include "src/features/modes/SceneTransition.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/RetryDialog.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/skip/Preload.h"

namespace GD {
Table<PlainRow> aiData_dj("aiData_dj"), survivalAIData("survivalAIData");  // the computer snakes and their skins
}

namespace {
constexpr double kRetrySeconds = 2;      // after a failure
constexpr double kRetryOfferDelay = 15;  // then the player can try again or leave
constexpr double kReadSeconds = 1.2;     // the picture explains the mode's rule; a tap ends the time
constexpr const char* kSlow = "网络不太给力，对局还没有准备好";

const std::vector<std::string> kSurvivalEffects = [] {
    std::vector<std::string> names{"danger_carnival", "guang_wudixing",    "jineng_shui", "tx_baohuzhao", "tx_dianquan",
                                   "tx_gunmu",        "tx_huanleshiguang", "tx_huoqiu",   "tx_siwang",    "tx_tianlei",
                                   "tx_wudixing",     "tx_xiangziposui",   "tx_yunshi",   "tx_zadan"};
    for (std::string& name : names) name = "spine/fight/survival/" + name;
    return names;
}();

struct Mode {
    FightMode mode;
    const char *layout, *background;
    void (*loadCosts)(AM::CostLoaded);  // null if the mode loads no costs of revivals
    const Table<PlainRow>* computerSnakes;
    const char* speedField;
    bool hasLoginAnimation = false;  // shows the animation of the login screen
};
const Mode kModes[] = {
    {fightMode_dj, "skip/skip3/skip3.csb", "imgbg", AM::requestEndlessResurrCousume, &GD::aiData_dj,
     "speedAnimiPathWhite"},
    {fightMode_survival, "skip/skip4/skip4.csb", "imgbg", nullptr, &GD::survivalAIData, "speedAnimiPathSurvival", true},
    {fightMode_melee, "skip/skip3/skip3.csb", "imgbg_6", AM::requestBigFightResurrCousume, &GD::aiData_dj,
     "speedAnimiPathWhite"},
    {fightMode_baping, "skip/skip3/skip3.csb", "imgbg_8", AM::requestBapingResurrCousume, &GD::aiData_dj,
     "speedAnimiPathWhite"},
};

// After a lost connection to the game server, reports the running solo match again.
MainAssist::OnGameConnected reportAfterReconnect(100, [] {
    const bool isSolo = std::ranges::count(kModes, PM.fightMode, &Mode::mode) > 0 ||
                        (PM.fightMode == fightMode_devour && PD::isGuideDue_hd());
    if (MainScene::status == MainScene::fight && isSolo) PD::reportMatchStart();
});

// Returns the record of a melee difficulty. In a list without numbers, the difficulty is the index.
Json difficultyRecord(const Json& gears, int64_t difficulty) {
    bool hasNumbers = false;
    for (const Json& gear : gears) {
        hasNumbers |= gear.has("gear");
        if (gear.has("gear") && gear["gear"].integer(-1) == difficulty) return gear;
    }
    return hasNumbers ? Json() : gears[int(difficulty)];
}

// The loading screen of the solo modes.
class SoloLoadingPanel : public BaseGame {
public:
    explicit SoloLoadingPanel(const Mode& mode) : mode_(mode) { setName("SkipPanel_" + std::to_string(mode.mode)); }

    void onEnter() override {
        load(mode_.layout);
        const bool isPipe = mode_.mode == fightMode_baping && PM.baping_mode == BapingMode::pipe;
        if (Node* background = node(isPipe ? "imgbg_pipe" : mode_.background)) {
            background->setVisible(true);
            background->setScale(Stage::size().height / background->height());  // the picture is wider than all screens
        }
        if (mode_.hasLoginAnimation) {
            auto place = node("node_ani");
            AM::setPos(place, {0, -1});
            AM::addSpine(place, "spine/login/login", {.pos = Vec2{}});
        }
        SceneTransition::onEachTap(this, [this] { onHintRead(); });
        if (SceneTransition::wasTapped()) onHintRead();
        else after(kReadSeconds, [this] { onHintRead(); });
        PD::renewMatchName();
        PD::reportMatchStart();
        if (mode_.loadCosts) requestCosts();
        else gotoFight();
    }

private:
    void requestCosts() {
        startTimeout();
        mode_.loadCosts(ifValid(this, [this](bool loaded) {
            if (!loaded) {
                cancel(retryTimer_);
                retryTimer_ = after(kRetrySeconds, [this] { requestCosts(); });
                return;
            }
            if (mode_.mode == fightMode_melee) requestBestResult();
            else gotoFight();
        }));
    }

    // Loads the best result of the chosen difficulty, which the player can try to beat.
    void requestBestResult() {
        startTimeout();
        auto onReply = [this](Reply reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                return offerRetry(reply.message(), [this] { requestBestResult(); });
            }
            const Json best =
                difficultyRecord(reply.data()["activityInfo"], PD::dldChangedData["difficulty"].integer());
            PD::dldChangedData.set("bestScore", best["bestScore"]).set("bestName", best["nickname"]);
            gotoFight();
        };
        Machine::requestMsg("big_fight_activityInfo", {}, ifValid(this, onReply),
                            {.withAnimi = false, .withLog = false});
    }

    void gotoFight() {
        cancel(std::exchange(timeoutTimer_, 0));
        if (ready_) return;  // after a retry, two replies may come
        ready_ = true;
        PreloadPara para{.speedField = mode_.speedField};
        if (!mode_.computerSnakes->rows().empty()) {
            for (auto skin : AM::splitStrI(mode_.computerSnakes->rows().front()["snakeSkin"].text())) {
                if (skin) para.skins.push_back(int64_t(*skin));
            }
        }
        if (mode_.mode == fightMode_survival) para.animations = kSurvivalEffects;
        preloadFight(this, para, [this] {
            loaded_ = true;
            startWhenReady();
        });
    }

    void onHintRead() {
        hintRead_ = true;
        startWhenReady();
    }
    void startWhenReady() {
        if (!loaded_ || !hintRead_ || started_) return;
        started_ = true;
        MainScene::switchLater(MainScene::fight);
    }

    // After a while without success, lets the player try again or leave, even if the game is still retrying.
    void startTimeout() {
        if (timeoutTimer_) return;
        timeoutTimer_ = after(kRetryOfferDelay, [this] { offerRetry(kSlow, [this] { requestCosts(); }); });
    }
    void offerRetry(const std::string& reason, std::function<void()> retry) {
        cancel(std::exchange(timeoutTimer_, 0));
        if (::isValid(retryDialog_)) return;
        retryDialog_ = Weak<Node>(showRetryDialog(reason, ifValid(this, std::move(retry))));
    }

    const Mode& mode_;
    int timeoutTimer_ = 0, retryTimer_ = 0;
    bool ready_ = false, loaded_ = false, hintRead_ = false, started_ = false;
    Weak<Node> retryDialog_;
};

// Shows the loading screen of the chosen mode.
class SkipPanel : public BaseGame {
public:
    SkipPanel() { setName("SkipPanel"); }

    void onEnter() override {
        Events::dispatch(TM::UPDATE_CHAT_CLOSE_CHAT);
        AM::clearShowMsg();
        for (const Mode& mode : kModes) {
            if (mode.mode == PM.fightMode) return addChild(make<SoloLoadingPanel>(mode));
        }
        Ref<BaseGame> room = Panels::create("SkipPanel_" + std::to_string(PM.fightMode));
        if (room) return addChild(room);
        load("skip/skip3/skip3.csb");
        setVisible("imgbg", true);
        waitForRoom();
    }

    // If the player goes back to the hall, the hall mustn't start the match again.
    void onExit() override {
        if (MainScene::status != MainScene::hall) return;
        PM.fightMode = fightMode_no;
        PM.matchGivenUp = true;
    }

private:
    // For a mode without a loading screen. The server may still start the match; after a while, the player can leave.
    void waitForRoom() {
        after(kRetryOfferDelay, [this] { showRetryDialog(kSlow, ifValid(this, [this] { waitForRoom(); })); });
    }
};

MainScene::StatePanel skip(MainScene::skip, [] { return Ref<Node>(make<SkipPanel>()); });
}  // namespace
