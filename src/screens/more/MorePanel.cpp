// The modes without a button of their own in the hall: a train, each carriage a mode.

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
enum Variant : int { domination = 1, pipe };
constexpr int kPage = 1609001, kStartPages[] = {0, 1609002, 1610001};
constexpr Color kDark{80, 80, 80}, kCondition{255, 223, 74};
constexpr double kLockUp = 10, kLockScale = 0.7, kConditionDown = 70, kConditionFont = 24;

class MorePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("more/more.csb");
        AM::playMusicWhileOpen(this, "fair");
        AM::setPos(node("btn_close"), {1, 1});
        for (const char* out : {"touch", "btn_close"}) {
            node(out)->onClick([this] {
                Machine::trackPage(kPage, GPD::TYPE_CLOSE);
                close();
            });
        }
        setBtnState("btn_domination", 0, [this] { requestFight(domination); });
        setBtnState("btn_pipe", Func::BAPING, [this] { requestFight(pipe); });
        setBtnState("btn_classic", Func::CLASSICS, [] { MainScene::switchLater(MainScene::mini); });
        setBtnState("btn_survival", Func::GameSurvive, [] { Hall::enterSurviveGame(); });
        AM::addSpine(node("btn_classic"), "spine/hall/qlv_jindianmoshi");
        if (Skeleton* rain = AM::addSpine(node("btn_survival"), "spine/hall/qlv_shengcunmoshi")) rain->setScale(0.7);
    }

private:
    // As it is when the train comes in.
    void setBtnState(const char* name, int function, std::function<void()> tapped) {
        auto button = node(name);
        if (!function || PD::getFuncState(function) != PD::funcLockStateEnums::Locked) {
            return onTap(name, std::move(tapped));
        }
        const std::string condition = PD::getFuncLockTip(function);
        button->onClick([condition] { TipMg::showTip(condition); });
        button->setTint(kDark);
        auto sign = button->parent()->add<Node>();
        sign->setPosition(button->position() + Vec2{0, kLockUp});
        if (Skeleton* lock = AM::addSpine(sign, "spine/hall/suo_zudui")) {
            lock->setScale(kLockScale);
            lock->setTimeScale(0);
        }
        Text* words = sign->add<Text>(condition, kConditionFont);
        words->setColor(kCondition);
        words->setOutline(Color::hex(0x0B1233), 3);
        words->setPosition({0, -kConditionDown});
        setVisible(std::string(name) + "_snow", true);
    }

    // --- Screen domination and the pipe: perhaps a skin on trial, then the match

    void requestFight(Variant variant) {
        if (std::exchange(starting_, true)) return;
        PM.baping_mode = variant;
        const TrialSkin road{
            .model = PD::model_before::pipeline,
            .start = ifValid(
                this, [this](bool trial, std::function<void()> store) { requestStart(trial, std::move(store)); }),
            .onStay = ifValid(this, [this] { starting_ = false; })};
        road.offer();
    }
    std::string model() const { return LG::baping::mode[PM.baping_mode]; }

    void requestStart(bool trial, std::function<void()> store) {
        starting_ = true;
        Machine::uploadDot(GPD::ID(kStartPages[PM.baping_mode]), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_CLICK);
        request("more_model_start", {{"model", model()}, {"is_trial", trial ? 1 : 0}}, [this, store](const Json& data) {
            store();
            PD::bapingData = data;
            requestActivityInfo();
        });
    }

    void requestActivityInfo() {
        request("baping_fight_activityInfo", {{"model", model()}}, [this](const Json& data) {
            PD::baping_Difficultys = data;
            PD::baping_notDead = int(data["conf"]["base"]["notDead"].number());
            AM::reqBpFight_config(model(), ifValid(this, [] {
                                      PM.fightMode = fightMode_baping;
                                      MainScene::switchLater(MainScene::skip);
                                  }));
            starting_ = false;
        });
    }

    void request(const char* link, const Json& params, std::function<void(const Json& data)> go) {
        Machine::requestMsg(link, params, ifValid(this, [this, go = std::move(go)](const Reply& reply) {
                                if (reply.ok()) return go(reply.data());
                                starting_ = false;
                                TipMg::showTip(reply.message());
                            }));
    }

    bool starting_ = false;
};

Panels::Entry entry("MorePanel", [](const Json&) { return make<MorePanel>(); });
}  // namespace
