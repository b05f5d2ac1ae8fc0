// Opens the game modes that are not in the hall itself. Each mode is a carriage of a train.

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/TrialSkin.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/FightConfig.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/MatchStart.h"
#include "src/screens/fight/Texts.h"

namespace {
using Func = PD::funcEnums;
// Indexed by PM.baping_mode in requestStart, so the entries must stay in the order of the mode's
// values, and the mode must be from 0 to 2.
constexpr int kPage = 1609001, kStartPages[] = {0, 1609002, 1610001};
constexpr Color kDark{80, 80, 80}, kCondition{255, 223, 74};
constexpr double kLockOffset = 10, kLockScale = 0.7, kConditionOffset = 70, kConditionFont = 24;

// Classic and survival leave the panel directly. Domination and the pipe go through a chain in
// which each step starts the next: requestFight offers a trial skin, requestStart registers the
// match, requestActivityInfo loads its rules and config, and then the scene switches. The flag
// starting_ keeps a second tap from beginning another chain meanwhile.
class MorePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("more/more.csb");
        AM::playMusicWhileOpen(this, "fair");
        AM::setPos(node("btn_close"), {1, 1});
        for (const char* button : {"touch", "btn_close"}) {
            node(button)->onClick([this] {
                Machine::trackPage(kPage, GPD::TYPE_CLOSE);
                close();
            });
        }
        // With 0 as the function, setBtnState skips the lock check, so this button works at once.
        setBtnState("btn_domination", 0, [this] { requestFight(BapingMode::domination); });
        setBtnState("btn_pipe", Func::BAPING, [this] { requestFight(BapingMode::pipe); });
        setBtnState("btn_classic", Func::CLASSICS, [] { MainScene::switchLater(MainScene::mini); });
        setBtnState("btn_survival", Func::GameSurvive, [] { Hall::enterSurviveGame(); });
        AM::addSpine(node("btn_classic"), "spine/hall/qlv_jindianmoshi");
        if (Skeleton* spine = AM::addSpine(node("btn_survival"), "spine/hall/qlv_shengcunmoshi")) spine->setScale(0.7);
    }

private:
    // Wires a mode's button. If `function` (one of funcEnums, or 0) is locked, the button is dark and only shows a
    // toast with the condition that unlocks the mode.
    void setBtnState(const char* name, int function, std::function<void()> onTapped) {
        auto button = node(name);
        // The lock is read once, while the panel opens. A mode that is unlocked later gets its
        // working button when the panel is opened again.
        if (!function || PD::getFuncState(function) != PD::funcLockStateEnums::Locked) {
            return onTap(name, std::move(onTapped));
        }
        const std::string condition = PD::getFuncLockTip(function);
        button->onClick([condition] { TipMg::showTip(condition); });
        button->setTint(kDark);
        // The sign is a sibling of the button, not its child, so it has to start from the button's
        // own position. It is raised by 10.
        auto lockSign = button->parent()->add<Node>();
        lockSign->setPosition(button->position() + Vec2{0, kLockOffset});
        if (Skeleton* lock = AM::addSpine(lockSign, "spine/hall/suo_zudui")) {
            lock->setScale(kLockScale);
            // A time scale of 0 freezes the lock's animation, so it stands as a still picture.
            lock->setTimeScale(0);
        }
        Text* text = lockSign->add<Text>(condition, kConditionFont);
        text->setColor(kCondition);
        text->setOutline(Color::hex(0x0B1233), 3);
        text->setPosition({0, -kConditionOffset});
        // The snow is a separate node named after the button, such as btn_pipe_snow. Each button
        // with a lockable function needs one in the layout.
        setVisible(std::string(name) + "_snow", true);
    }

    // --- Screen domination and the pipe: the player may get a skin on trial, then the match starts

    void requestFight(int variant) {
        if (starting_) return;
        starting_ = true;
        // Set before the offer, because model() and kStartPages read the mode again in the later
        // steps.
        PM.baping_mode = variant;
        // The offer ends in one of two ways: start goes on to the match, with or without the
        // trial, and onStay frees the buttons again.
        const TrialSkin trialOffer{
            .model = PD::model_before::pipeline,
            .start = ifValid(
                this, [this](bool trial, std::function<void()> store) { requestStart(trial, std::move(store)); }),
            .onStay = ifValid(this, [this] { starting_ = false; })};
        trialOffer.offer();
    }
    std::string model() const { return LG::baping::mode[PM.baping_mode]; }

    void requestStart(bool trial, std::function<void()> store) {
        // Holds the flag for the requests below, even if it was cleared before the start was
        // chosen.
        starting_ = true;
        Machine::uploadDot(GPD::ID(kStartPages[PM.baping_mode]), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_CLICK);
        request("more_model_start", {{"model", model()}, {"is_trial", trial ? 1 : 0}}, [this, store](const Json& data) {
            // Runs only after the server has accepted the start; a refused request leaves the
            // trial unstored.
            store();
            PD::bapingData = data;
            requestActivityInfo();
        });
    }

    void requestActivityInfo() {
        request("baping_fight_activityInfo", {{"model", model()}}, [this](const Json& data) {
            PD::baping_Difficultys = data;
            PD::baping_notDead = int(data["conf"]["base"]["notDead"].number());
            // The scene switches only in this callback, when the rules are already in PD and the
            // config has been requested for the same model.
            AM::reqBpFight_config(model(), ifValid(this, [] {
                                      PM.fightMode = fightMode_baping;
                                      MainScene::switchLater(MainScene::skip);
                                  }));
            // Cleared without waiting for the config's callback, so the buttons respond again even
            // if no switch follows.
            starting_ = false;
        });
    }

    // Both steps of the chain share this failure path: it frees the buttons and shows the server's
    // message, and onSuccess is not called.
    void request(const char* link, const Json& params, std::function<void(const Json& data)> onSuccess) {
        Machine::requestMsg(link, params, ifValid(this, [this, onSuccess = std::move(onSuccess)](const Reply& reply) {
                                if (reply.ok()) return onSuccess(reply.data());
                                starting_ = false;
                                TipMg::showTip(reply.message());
                            }));
    }

    bool starting_ = false;
};

Panels::Entry entry("MorePanel", [](const Json&) { return make<MorePanel>(); });
}  // namespace
