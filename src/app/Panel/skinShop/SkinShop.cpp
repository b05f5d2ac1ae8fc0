// The skin house: one tab for each thing that a snake can wear.

#include "src/app/Panel/skinShop/SkinsPage.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Player/HallState.h"
#include "src/app/Player/OwnedSkins.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Languages.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
// Tabs count from 1, as the layout names them: tab_1 to tab_5. kSkins is the one that has a page
// here.
constexpr int kPage = 1200102, kTabs = 5, kSkins = 1;

// Settles the skin to begin with, then lays the page of skins into the house's frame, with the
// money and the close button around it.
class SkinShop : public BaseGame {
public:
    explicit SkinShop(const Json& para) : first_(para["skinId"].integer()) {}
    void onEnter() override {
        using Lock = PD::funcLockStateEnums;
        // Read before the state is set to End below, since a later look would no longer tell a
        // first visit from another.
        const bool firstVisit = PD::getFuncState(PD::funcEnums::ActSkinHouse) < Lock::WaitEnd;
        if (firstVisit) {
            // On a first visit this takes the place of the skin that the caller asked for.
            first_ = PD::lockShinId;
            PD::setFuncState(PD::funcEnums::ActSkinHouse, Lock::End);
        }
        load("skinshop/csb/skinShop.csb");
        // first_ must be settled by now, because the page takes it in its constructor.
        addChild(make<SkinsPage>(first_, firstVisit), -1);
        AM::setPos(node("awning"), {0, 1});
        AM::setPos(node("left"), {-1, 1});
        AM::setPos(node("right"), {1, 1});
        onTap("btn_close", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLOSE);
            close();
        });
        for (int tab = 1; tab <= kTabs; ++tab) {
            const std::string name = "tab_" + std::to_string(tab);
            // The mark is set once and doesn't move, as a tap on another tab only shows a tip.
            setVisible(name + "/on", tab == kSkins);
            if (tab != kSkins) onTap(name, [] { TipMg::showTip(LG::willCome); }, 0.2);
        }
        onTap("coin", [this] { Panels::open("ActCenterPanel", {{"selType", -1}}, this); }, 0.2);
        onTap("diamond", [this] { Panels::open("ShopPanel", {}, this); }, 0.2);
        auto showMoney = [this] {
            setText("coin/num", PD::user.coin_str);
            setText("diamond/num", PD::user.diamond_str);
        };
        listen(TM::UPDATE_COIN, showMoney);
        listen(TM::UPDATE_DIAMOND, showMoney);
        listen(TM::UPDATE_SKINSHOP, [this] { setVisible("tab_1/dot", PD::skinTips.theme); });
        // The listeners run only when something changes, so the first amounts are put in by hand.
        showMoney();
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
    }

private:
    int64_t first_;  // the skin to begin with; 0: the worn one
};

Panels::Entry entry("SkinShop", [](const Json& para) { return make<SkinShop>(para); });
}  // namespace
