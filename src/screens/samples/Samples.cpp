// Opens the common popups by name, for developers who want to look at them. The callbacks of the popups only write to
// the log.
//
//     open Dialog {"showType": 4, "content": "..."}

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
// Popups can't be opened by name. This panel shows one, and closes at once.
class PopupOpener : public BaseGame {
public:
    explicit PopupOpener(std::function<void()> show) : show_(std::move(show)) {}
    void onEnter() override {
        // The popup is shown first, because show_ belongs to the panel that the next line closes.
        show_();
        close();
    }

private:
    std::function<void()> show_;
};

// Turns a function that shows a popup into a factory for the panel list. The outer function is
// kept by the entry and runs at each opening. The inner one holds its own copies of show and para,
// because it runs only later, in onEnter, when the caller's parameters may be gone.
template <class F>
Panels::Factory popupFactory(F show) {
    return [show](const Json& para) { return make<PopupOpener>([show, para] { show(para); }); };
}

// The closure keeps only the pointer, so the text must live as long as the popup does. The callers
// here all pass string literals.
std::function<void()> logCallback(const char* what) {
    return [what] { Log::info(what); };
}

// Keeps a missing parameter apart from a zero. Without the key the result is empty, and the popup
// can use its own default, while "alpha": 0 gives a real 0. With T = int a fraction is cut off, so
// 1.9 becomes 1.
template <class T>
std::optional<T> optionalNumber(const Json& value) {
    if (!value.exists()) return {};
    return T(value.number());
}

Panels::Entry dialog("Dialog", popupFactory([](const Json& para) {
                         // Without "showType" the dialog is of type 1. The three callbacks log
                         // different texts, so the log tells which of them the dialog has called.
                         DialogPara dialog{.showType = int(para["showType"].integer(1)),
                                           .func = logCallback("dialog: func"),
                                           .func2 = logCallback("dialog: func2"),
                                           .func3 = logCallback("dialog: func3"),
                                           .alpha = optionalNumber<int>(para["alpha"]),
                                           .title = para["title"].text("标题"),
                                           .cofirmText = para["cofirmText"].text(),
                                           .cancelText = para["cancelText"].text(),
                                           .showClose = para["showClose"].flag()};
                         // The size is an array of width and height, such as [600, 400]. Without
                         // it, the dialog's own default size stays in place.
                         if (para.has("size")) dialog.size = {para["size"][0].number(), para["size"][1].number()};
                         DialogMg::showDialog(para["content"].text(), dialog);
                     }));

// Shared by "Load" and "Load2", which take the same parameters but pass them to different
// managers. A missing type or position stays empty and is not turned into 0.
LoadPara loadPara(const Json& para) {
    return {.content = para["content"].text(),
            .type = optionalNumber<int>(para["type"]),
            .posy = optionalNumber<double>(para["posy"])};
}
// {"remove": true} removes one overlay again, {"remove": true, "all": true} all of them.
Panels::Entry overlay("Load", popupFactory([](const Json& para) {
                          // "remove" wins over everything else: with it, the content, type and
                          // position are not read.
                          if (para["remove"].flag()) LoadMg::removeLoad(para["all"].flag());
                          else LoadMg::showLoad(loadPara(para));
                      }));
Panels::Entry overlay2("Load2", popupFactory([](const Json& para) {
                           if (para["remove"].flag()) LoadMg2::removeLoad(para["all"].flag());
                           else LoadMg2::showLoad(loadPara(para));
                       }));

Panels::Entry tip("Tip", popupFactory([](const Json& para) {
                      // A missing position stays empty, so the tip can choose its own place,
                      // whereas a missing "delaytime" becomes 1 here.
                      TipMg::showTip(para["content"].text(), {.posx = optionalNumber<double>(para["posx"]),
                                                              .posy = optionalNumber<double>(para["posy"]),
                                                              .delaytime = para["delaytime"].number(1)});
                  }));

// Reads an array [x, y]. A missing value gives an empty result, so that each caller can choose its
// own fallback with value_or.
std::optional<Vec2> point(const Json& value) {
    if (!value.exists()) return {};
    return Vec2{value[0].number(), value[1].number()};
}

// Points at the node "target". Without a target, shows the text "noTargetTipStr".
Panels::Entry guide("Guide", popupFactory([](const Json& para) {
                        auto target = Stage::scene()->find(para["target"].text());
                        const bool force = para["forceGuide"].flag();
                        GuidePara guide{
                            .parent = MainScene::root(),
                            .forceGuide = force,
                            .closeCallback =
                                [](bool inTarget) { Log::info(inTarget ? "guide: target" : "guide: else"); },
                            .alphaBg = para["alphaBg"].flag(),
                            .alphaBgNum = optionalNumber<int>(para["alphaBgNum"]),
                            .showFade = para["showFade"].flag(),
                            .tipStr = para["tipStr"].text(),
                            .noTargetTipStr = para["noTargetTipStr"].text(),
                            .noTargetTipPos = point(para["noTargetTipPos"]),
                            .noTargetTipScale = optionalNumber<double>(para["noTargetTipScale"]),
                            .donotPlayHand = para["donotPlayHand"].flag()};
                        if (target) {
                            // The guide needs the target's centre in world coordinates, because
                            // the target may lie deep in the scene under parents that are moved or
                            // scaled.
                            guide.pos = target->worldPoint({target->width() / 2, target->height() / 2});
                            // The copy is made when the guide asks for it, not here. The function
                            // keeps the target and the flag by value, because both are locals of
                            // this call.
                            guide.createWidget = [target, force] { return target->clone(force); };
                        }
                        // Must come after the target is handled, because the default depends on
                        // guide.pos. A target centred at (300, 200) puts the tip at (300, 260).
                        // With neither a target nor "tipPos", the tip goes to (0, 60).
                        guide.tipPos = point(para["tipPos"]).value_or(guide.pos.value_or(Vec2{}) + Vec2{0, 60});
                        // The guide is moved away here, so nothing may read it afterwards.
                        AM::createGuide(std::move(guide));
                    }));

Panels::Entry useDiamond("UseDiamond", popupFactory([](const Json& para) {
                             UseDiamond::ask("UseDiamondDialog_today_Select_accept", para["text"].text(),
                                             logCallback("diamonds are spent"), para["price"].number());
                         }));

Panels::Entry wifi("Wifi", popupFactory([](const Json& para) {
                       // The delay is a shared value, so it is set before the node is created, and
                       // the node can find it from the start. It stays set after this panel has
                       // closed.
                       PD::heart_delay_time = para["ms"].number(30);
                       WifiNode::create({.parent = MainScene::root(),
                                         .pos = point(para["pos"]).value_or(Vec2{930, 700}),
                                         .showTime = true});
                   }));

// Hands over each row whole, in the given order and with duplicates. Rows may differ in length, as
// [10002, 50] and [10006, 45001, 2] do, and nothing is checked here.
std::vector<RewardRow> rows(const Json& para) {
    std::vector<RewardRow> rewards;
    for (const Json& row : para["rows"]) rewards.push_back(row);
    return rewards;
}

// {"rows": [[10002, 50], [10006, 45001, 2]], "frame": 3}. The first number of a row is a TM::RewardKind.
Panels::Entry reward("Reward", popupFactory([](const Json& para) {
                         // "frame" falls back to 1. The settle data is passed on as it is, and
                         // whether it exists also decides about the fight mode below.
                         RewardPara reward{.frame = int(para["frame"].integer(1)),
                                           .callback = logCallback("reward: callback"),
                                           .tipStr = para["tipStr"].text(),
                                           .settleData = para["settleData"],
                                           .hasChest = para["hasChest"].flag(),
                                           .gotoFaimily = para["gotoFaimily"].flag()};
                         // Without "button" addBtnData keeps its default, so the second button is
                         // described only when it has a text.
                         if (para.has("button"))
                             reward.addBtnData = {para["button"].text(), logCallback("reward: second button")};
                         // Only after an endless match, the popup invites to a family.
                         if (reward.settleData.exists()) PM.fightMode = fightMode_dj;
                         // Comes after the fight mode is set, so that the popup finds the right
                         // mode when it is built. The mode is shared state and stays changed
                         // afterwards.
                         RewardMg::showReward(rows(para), std::move(reward));
                     }));

// Credits and shows a reward. The parameter is like a server's reply: {"gold": 100, "prop": [{"id": 45001, "num": 2}]}
Panels::Entry award("Award", popupFactory([](const Json& para) {
                        // The whole parameter object takes the place of the reply. The two log
                        // texts differ, so the log shows in which order the callbacks arrive.
                        AM::showCommonAward(para, {.callback = logCallback("award: callback"),
                                                   .allEndCallback = logCallback("award: allEndCallback")});
                    }));

Panels::Entry newSkin("RewardSkin", popupFactory([](const Json& para) {
                          RewardMg::showNewSkin(rows(para), [](std::optional<bool> isUsed) {
                              // The answer has three states. An empty value means that the popup
                              // was only confirmed, true that the skin is put to use, false that
                              // it was refused. The test asks whether there is a value, not
                              // whether it is true, and it must come first because an empty
                              // optional may not be dereferenced.
                              if (!isUsed) Log::info("new skin: confirmed");
                              else Log::info(*isUsed ? "new skin: in use" : "new skin: refused");
                          });
                      }));

Panels::Entry getSkin("GetSkin", popupFactory([](const Json& para) {
                          AM::showSkinThemeInfo(MainScene::root(), para["skin"].integer(),
                                                {.callback = logCallback("skin: callback"),
                                                 .changeId = para["changeId"].integer(),
                                                 .changeNum = para["changeNum"].integer()});
                      }));
}  // namespace
