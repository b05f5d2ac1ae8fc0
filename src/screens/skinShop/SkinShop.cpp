// The skin house, with tabs for skins, kill effects, evolving, pendants and themed skins.

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/Family.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/SkinHouse.h"
#include "src/screens/skinShop/Texts.h"

namespace {
// Tabs count from 1, as in SkinHouse::Tab, so arrays with kTabs entries are read at tab - 1. The
// skin kFirstSkin counts neither as won nor as something to evolve.
constexpr int kTabs = 5, kFirstSkin = 1;
constexpr int kPages[kTabs] = {1200102, 1200103, 1200104, 1200105, 1602300};

// A skin that is missing from the table counts as themed too. A player who wears one starts on the
// themed tab, and firstSkinWon passes over it.
bool isThemed(int64_t id) {
    const SkinClient* skin = GD::skinClient[id];
    return !skin || skin->isNi;
}

// An ordinary skin can be evolved, a themed one advanced.
int tabOfWorn() { return isThemed(PD::user.skinID) ? SkinHouse::themed : SkinHouse::evolve; }

// Returns the first skin that the player has won. PD::lockShinId is lost in a restart. Then the newest skin that the
// player doesn't wear is the best guess.
int64_t firstSkinWon() {
    if (PD::lockShinId) return PD::lockShinId;
    // Only a skin with a place above 0 can win. Of the places 3, 7 and 5, the skin at 7 is taken.
    // If none fits, the result 0 makes the skins tab begin with the worn skin.
    int64_t newest = 0;
    int newestPlace = 0;
    for (const auto& [id, skin] : PD::skinDatas)
        if (id != kFirstSkin && id != PD::user.skinID && !isThemed(id) && skin.place > newestPlace) {
            newest = id;
            newestPlace = skin.place;
        }
    return newest;
}

// Also true while no themes are loaded, as the loops then find no skin.
bool nothingToEvolve() {
    for (const Json& theme : PD::skinThemeData["list"])
        for (const Json& skin : theme["skinLab"])
            if (skin["own"].integer() == 1 && skin["id"].integer() != kFirstSkin) return false;
    return true;
}

// The frame around the five pages: money, tabs and background. A page stays once it is created, so
// a change of tab only switches which one is visible and then tells it through onTabChosen.
class SkinShop : public BaseGame {
public:
    explicit SkinShop(const Json& para) : tab_(int(para["tab"].integer())), firstSkin_(para["skinId"].integer()) {}
    void onEnter() override {
        using Lock = PD::funcLockStateEnums;
        // The state is read before it is set to End below, because `isFirstVisit` needs the old
        // value.
        const int lock = PD::getFuncState(PD::funcEnums::ActSkinHouse);
        needsGuide_ = lock < Lock::WaitEnd;
        if (needsGuide_) {
            firstSkin_ = PD::lockShinId;
            PD::setFuncState(PD::funcEnums::ActSkinHouse, Lock::End);
        }
        const bool isFirstVisit = lock == Lock::Guide || lock == Lock::FirstIn;
        // A tab that the caller asked for wins over this. firstSkinWon reads PD::lockShinId, so it
        // may be cleared only afterwards. Without clearing it, the next opening would land here
        // again.
        if (!tab_ && (isFirstVisit || PD::lockShinId)) {
            tab_ = SkinHouse::skins;
            firstSkin_ = firstSkinWon();
            PD::lockShinId = 0;
            needsGuide_ = true;
        }
        load("skinshop/csb/skinShop.csb");
        AM::playMusicWhileOpen(this, "fair");
        // This is a global that outlives the window. It is reset before the pages exist, so that
        // the evolve tab doesn't begin with a skin from the last visit.
        SkinHouse::centredSkin = 0;
        AM::setPos(node("awning"), {0, 1});
        AM::setPos(node("pond"), {0, 1});
        // The pond gets exactly the width of the screen, while the awning is only stretched. On a
        // screen of 800 with pictures of 1000, the scales are 0.8 and 1.
        node("pond")->setScale(AM::getDisplaySize().width / node("pond")->width(), 1);
        node("awning")->setScale(std::max(1.0, AM::getDisplaySize().width / node("awning")->width()), 1);
        AM::setPos(node("left"), {-1, 1});
        AM::setPos(node("right"), {1, 1});
        onTap("btn_close", [this] {
            if (tab_ != SkinHouse::pendants) Machine::trackPage(kPages[tab_ - 1], GPD::TYPE_CLOSE);
            close();
        });
        tabs_.build({.host = *this, .count = kTabs, .gap = 0.2}, [this](int tab) { choose(tab); });
        onTap(
            "coin",
            [this] {
                Panels::open("ActCenterPanel", {{"selType", -1}}, this);
            },
            0.2);
        onTap(
            "diamond", [this] { Panels::open("ShopPanel", {}, this); }, 0.2);
        auto showMoney = [this] {
            setText("coin/num", PD::user.coin_str);
            setText("diamond/num", PD::user.diamond_str);
            setText("coin_1/num", Json(PD::packet.stepstone).text());
            setText("coin_2/num", Json(PD::packet.awaken).text());
        };
        setPicture("coin_1/icon", "lotus/gem");
        setPicture("coin_2/icon", "lotus/drop");
        listen(TM::UPDATE_COIN, showMoney);
        listen(TM::UPDATE_DIAMOND, showMoney);
        listen(TM::UPDATE_SKINSHOP, [this, showMoney] {
            showDots();
            showMoney();
        });
        // Joining or leaving a family reloads the totals, and the skins page redraws them on
        // kTotalsLoaded.
        for (const std::string& event : {FM::CREATEFAMILY, FM::FAMILY_OUT})
            listen(event, [] { SkinHouse::loadTotalBonuses(); });
        // Goes through choose(), so the evolve tab can be refused here as well. An event for the
        // open tab does nothing.
        listen(SkinHouse::kShowTab, [this](const Event& event) {
            if (event.value.integer() != tab_) choose(int(event.value.integer()));
        });
        showMoney();
        showDots();
        // Calls show() rather than choose(), so the evolve tab opens at the start even if there is
        // nothing to evolve. A tab outside 1 to 5 is replaced by the one for the worn skin.
        show(tab_ >= 1 && tab_ <= kTabs ? tab_ : tabOfWorn());
        after(0, [] { AM::reqSkintipsInfo(); });
        // Spreads the work of creating pages over five ticks. page() returns a page that exists
        // already, so the chosen one isn't created twice. After tab 5, `next` is 6 and the timer
        // ends.
        createTimer_ = every(0, [this, next = 1](double) mutable {
            page(next);
            if (++next > kTabs) cancel(createTimer_);
        });
    }

    void onExit() override {
        for (const char* picture : {"lotus/moonrise", "lotus/water", "fair/night", "fair/afternoon", "fair/tree",
                                    "fair/stall", "skinhouse/stage", "skinhouse/disc"})
            Pictures::unload(picture);
        for (const PlainRow& theme : GD::skinTheme.rows()) Pictures::unload("themes/sky-" + std::to_string(theme.id));
    }

private:
    // The chosen page is created at once, the others one each tick.
    HousePage& page(int tab) {
        // Visibility comes from `tab_`, so show() has to set `tab_` before it calls this.
        Ref<HousePage>& page = pages_[tab - 1];
        if (page) return *page;
        page = createPage(tab);
        static_cast<Node&>(*page).setVisible(tab == tab_);
        addChild(page, -1);
        return *page;
    }
    Ref<HousePage> createPage(int tab) const {
        switch (tab) {
            case SkinHouse::skins:
                return makeSkinsPage(firstSkin_, needsGuide_);
            case SkinHouse::effects:
                return makeEffectsPage();
            case SkinHouse::evolve:
                return makeEvolvePage();
            case SkinHouse::pendants:
                return makePendantsPage();
            default:
                return makeThemedPage();
        }
    }
    void choose(int tab) {
        // A refusal leaves `tab_` and the visible page as they were.
        if (tab == SkinHouse::evolve && nothingToEvolve()) return TipMg::showTip(LG::jinhuapifu);
        show(tab);
    }
    // Sets `tab_` first, then hides the other pages, and calls onTabChosen last, when the page
    // exists and is visible.
    void show(int tab) {
        tab_ = tab;
        const bool hasPond = tab == SkinHouse::evolve || tab == SkinHouse::themed,
                   showsStones = tab == SkinHouse::themed;
        setVisible("awning", !hasPond);
        setVisible("pond", hasPond);
        setVisible("coin", !showsStones);
        setVisible("diamond", !showsStones);
        setVisible("coin_1", showsStones);
        setVisible("coin_2", showsStones);
        tabs_.choose(tab);
        for (int i = 1; i <= kTabs; ++i) {
            node<Button>("tab_" + std::to_string(i))->setPicture(hasPond ? "lotus/tab-off" : "skinhouse/tab-off");
            if (pages_[i - 1]) pages_[i - 1]->setVisible(i == tab);
        }
        // The pendants' page may not have been created yet, as the timer adds it later.
        const Ref<HousePage>& pendants = pages_[SkinHouse::pendants - 1];
        if (pendants && (tab == SkinHouse::skins || tab == SkinHouse::themed)) pendants->endTryOn();
        AM::addSpine(tabs_.tab(tab), "spine/skinShop/deji_icon_xuanze",
                     {.playName = "animation_xia", .loop = false, .autoRemove = true});
        AM::addSpine(tabs_[tab].node("on"), "spine/skinShop/deji_icon_xuanze",
                     {.playName = "animation_shang", .loop = false, .autoRemove = true});
        SkinHouse::loadTotalBonuses();
        page(tab).onTabChosen();
    }
    void showDots() {
        // The order must match SkinHouse::Tab: skins, effects, evolve, pendants, themed. The names
        // in PD::skinTips differ from it; `skin` belongs to the evolve tab.
        const bool dots[kTabs] = {PD::skinTips.theme, PD::skinTips.killSkin, PD::skinTips.skin, PD::skinTips.pendant,
                                  PD::skinTips.niChang};
        for (int i = 0; i < kTabs; ++i) tabs_[i + 1].setVisible("dot", dots[i]);
    }

    int tab_;            // 0: tabOfWorn chooses it
    int64_t firstSkin_;  // shown first in the skins tab; 0: the worn one
    bool needsGuide_ = false;
    int createTimer_ = 0;  // creates the other pages
    TabRow tabs_;
    // Entry tab - 1 is null until page() creates that tab.
    Ref<HousePage> pages_[kTabs];
};

Panels::Entry entry("SkinShop", [](const Json& para) { return make<SkinShop>(para); });
}  // namespace
