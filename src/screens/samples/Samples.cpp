// The common popups by name, for whoever wants to look at one: `open Dialog {"showType": 4, "content": "..."}`.
// What they would call back is written to the log.

#include "engine/base/Log.h"
#include "engine/scene/Stage.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/parts/connection/WifiNode.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/popups/UseDiamondDialog.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
// These popups are no screens that one opens: this one shows them, and is gone.
class Opener : public BaseGame {
public:
    explicit Opener(std::function<void()> show) : show_(std::move(show)) {}
    void onEnter() override {
        show_();
        close();
    }

private:
    std::function<void()> show_;
};

template <class F>
Panels::Factory opens(F show) {
    return [show](const Json& para) { return make<Opener>([show, para] { show(para); }); };
}

std::function<void()> says(const char* what) {
    return [what] { Log::info(what); };
}

template <class T>
std::optional<T> maybe(const Json& value) {
    if (!value.exists()) return {};
    return T(value.number());
}

Panels::Entry dialog("Dialog", opens([](const Json& para) {
                         DialogPara dialog{.showType = int(para["showType"].integer(1)),
                                           .func = says("dialog: func"),
                                           .func2 = says("dialog: func2"),
                                           .func3 = says("dialog: func3"),
                                           .alpha = maybe<int>(para["alpha"]),
                                           .title = para["title"].text("标题"),
                                           .cofirmText = para["cofirmText"].text(),
                                           .cancelText = para["cancelText"].text(),
                                           .showClose = para["showClose"].flag()};
                         if (para.has("size")) dialog.size = {para["size"][0].number(), para["size"][1].number()};
                         DialogMg::showDialog(para["content"].text(), dialog);
                     }));

LoadPara loadPara(const Json& para) {
    return {.content = para["content"].text(), .type = maybe<int>(para["type"]), .posy = maybe<double>(para["posy"])};
}
// {"remove": true} takes one away again.
Panels::Entry overlay("Load", opens([](const Json& para) {
                          if (para["remove"].flag()) LoadMg::removeLoad(para["all"].flag());
                          else LoadMg::showLoad(loadPara(para));
                      }));
Panels::Entry overlay2("Load2", opens([](const Json& para) {
                           if (para["remove"].flag()) LoadMg2::removeLoad(para["all"].flag());
                           else LoadMg2::showLoad(loadPara(para));
                       }));

Panels::Entry tip("Tip", opens([](const Json& para) {
                      TipMg::showTip(para["content"].text(), {.posx = maybe<double>(para["posx"]),
                                                              .posy = maybe<double>(para["posy"]),
                                                              .delaytime = para["delaytime"].number(1)});
                  }));

std::optional<Vec2> point(const Json& value) {
    if (!value.exists()) return {};
    return Vec2{value[0].number(), value[1].number()};
}

// Points at the node named by "target"; without one, shows the notice.
Panels::Entry guide("Guide", opens([](const Json& para) {
                        auto target = Stage::scene()->find(para["target"].text());
                        const bool force = para["forceGuide"].flag();
                        GuidePara guide{
                            .parent = MainScene::root(),
                            .forceGuide = force,
                            .closeCallback = [](bool in) { Log::info(in ? "guide: target" : "guide: else"); },
                            .alphaBg = para["alphaBg"].flag(),
                            .alphaBgNum = maybe<int>(para["alphaBgNum"]),
                            .showFade = para["showFade"].flag(),
                            .tipStr = para["tipStr"].text(),
                            .noTargetTipStr = para["noTargetTipStr"].text(),
                            .noTargetTipPos = point(para["noTargetTipPos"]),
                            .noTargetTipScale = maybe<double>(para["noTargetTipScale"]),
                            .donotPlayHand = para["donotPlayHand"].flag()};
                        if (target) {
                            guide.pos = target->worldPoint({target->width() / 2, target->height() / 2});
                            guide.createWidget = [target, force] { return target->clone(force); };
                        }
                        guide.tipPos = point(para["tipPos"]).value_or(guide.pos.value_or(Vec2{}) + Vec2{0, 60});
                        AM::createGuide(std::move(guide));
                    }));

Panels::Entry useDiamond("UseDiamond", opens([](const Json& para) {
                             UseDiamond::ask("UseDiamondDialog_today_Select_accept", para["text"].text(),
                                             says("diamonds are spent"), para["price"].number());
                         }));

Panels::Entry wifi("Wifi", opens([](const Json& para) {
                       PD::heart_delay_time = para["ms"].number(30);
                       WifiNode::create({.parent = MainScene::root(),
                                         .pos = point(para["pos"]).value_or(Vec2{930, 700}),
                                         .showTime = true});
                   }));

std::vector<RewardRow> rows(const Json& para) {
    std::vector<RewardRow> all;
    for (const Json& row : para["rows"]) all.push_back(row);
    return all;
}

// {"rows": [[10002, 50], [10006, 45001, 2]], "frame": 3}: reward kinds are those of TM::RewardKind.
Panels::Entry reward("Reward", opens([](const Json& para) {
                         RewardPara reward{.frame = int(para["frame"].integer(1)),
                                           .callback = says("reward: callback"),
                                           .tipStr = para["tipStr"].text(),
                                           .settleData = para["settleData"],
                                           .hasChest = para["hasChest"].flag(),
                                           .gotoFaimily = para["gotoFaimily"].flag()};
                         if (para.has("button"))
                             reward.addBtnData = {para["button"].text(), says("reward: second button")};
                         if (reward.settleData.exists()) PM.fightMode = fightMode_dj;  // where the family invites
                         RewardMg::showReward(rows(para), std::move(reward));
                     }));

// {"gold": 100, "prop": [{"id": 45001, "num": 2}]}: a reply's reward record is booked, and shown.
Panels::Entry award("Award", opens([](const Json& para) {
                        AM::showCommonAward(para, {.callback = says("award: callback"),
                                                   .allEndCallback = says("award: allEndCallback")});
                    }));

Panels::Entry newSkin("RewardSkin", opens([](const Json& para) {
                          RewardMg::showNewSkin(rows(para), [](std::optional<bool> used) {
                              Log::info(!used   ? "new skin: confirmed"
                                        : *used ? "new skin: in use"
                                                : "new skin: refused");
                          });
                      }));

Panels::Entry getSkin("GetSkin", opens([](const Json& para) {
                          AM::showSkinThemeInfo(MainScene::root(), para["skin"].integer(),
                                                {.callback = says("skin: callback"),
                                                 .changeId = para["changeId"].integer(),
                                                 .changeNum = para["changeNum"].integer()});
                      }));
}  // namespace
