// A player's profile: tabs at the left, the chosen one's page beside them. Pages are made when they are first chosen, and
// stay. It stands above the screens, and a change of the scene leaves it open.

#include <array>

#include "engine/text/RichText.h"
#include "src/app/Panel/userInfo/Texts.h"
#include "src/app/PanelTools/DialogPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/FamilyService.h"
#include "src/app/Player/Switches.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/ItemTexts.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kExchangePage = 1616001, kRelationPage = 1601013;
constexpr int kAsksToDismiss = 10035;  // a text of the table Language
// A page's place here is its tab's number less one, and kHome and kRelations are such numbers, so
// a change of order must be carried over to them. Each entry also needs its tab_ node with a child
// "sel" in the layout.
constexpr std::array kPages{"HomePage", "PhotoPanel", "HonorPage", "SkinPanel", "RelationPanel"};
constexpr int kHome = 1, kRelations = 5;

// choose opens pages and switches between them; the panel itself keeps only whose profile it is,
// the tab and the name for the question.
class UserInfoPanel : public BaseGame {
public:
    // Without an accid the profile is the player's own.
    explicit UserInfoPanel(const Json& para)
        : accid_(para["accid"].text(PD::user.accid)), fromFamily_(para["showFamilyBtn"].flag()) {}

    void onEnter() override {
        load("userinfo/userinfo/UserInfo.csb");
        AM::setPos(node("btn_close"), {1, 1});
        for (int tab = kHome; tab <= int(kPages.size()); ++tab) onTap(nameOf(tab), [this, tab] { choose(tab); });
        // chosen_ is still 0 here, which is no tab, so this call isn't taken for a repeated
        // choice.
        choose(kHome);

        // Only on the player's own profile, and only if the switch allows it.
        const bool exchange = accid_ == PD::user.accid && PD::showExchangeCodeBtn;
        setVisible("exchangeCode", exchange);
        if (exchange) Machine::pageDot(kExchangePage, GPD::TYPE_SHOW);
        onTap("exchangeCode", [this] {
            Machine::pageDot(kExchangePage, GPD::TYPE_CLICK);
            Panels::open("ExchangeCodeInput", {}, this);
        });
        setVisible("familyQuit", fromFamily_);
        onTap("familyQuit", [this] { askToDismiss(); });
        onTap("btn_close", [this] {
            if (chosen_ == kRelations) Machine::pageDot(kRelationPage, GPD::TYPE_CLOSE);
            close();
        });
        listen(TM::UPDATE_REMOVE_USERINFO, [this] { remove(); });
        auto named = [this](const Reply& reply) {
            // Needed for the question in askToDismiss alone. Until the answer comes, or if it
            // fails, the name there is empty.
            if (reply.ok()) nickname_ = reply.data()["nickname"].text();
        };
        Machine::requestMsg("centIndex", {{"_accid", accid_}}, alive(this, named));
    }

private:
    static std::string nameOf(int tab) { return "tab_" + std::to_string(tab); }

    void choose(int tab) {
        if (tab == chosen_) return;
        // A reference to the slot, so that the page opened below is kept for the next time.
        BaseGame*& page = pages_[size_t(tab) - 1];
        if (!page) page = Panels::open(kPages[size_t(tab) - 1], {{"accid", accid_}}, this);
        // The old tab and its page stay as they are, and the slot stays null, so another tap tries
        // again.
        if (!page) return;  // the player has read that it will come
        chosen_ = tab;
        for (int other = kHome; other <= int(kPages.size()); ++other) {
            node(nameOf(other))->child("sel")->setVisible(other == tab);
            // Pages are hidden and not removed, so each one keeps its state when the player
            // returns to it.
            if (BaseGame* there = pages_[size_t(other) - 1]) there->setVisible(other == tab);
        }
    }

    void askToDismiss() {
        std::string question = AM::setLanguage(kAsksToDismiss);
        // Replaced by hand, so a percent sign in a nickname does no harm, and escaped, so that
        // marks in it are read as plain letters. A text without %s is shown as it stands.
        if (const size_t name = question.find("%s"); name != std::string::npos)
            question.replace(name, 2, RichText::escaped(nickname_));
        // The accid is copied into the answer's function, which therefore doesn't need this panel
        // to be still open.
        DialogMg::showDialog(question, {.showType = DialogMg::custom,
                                        .func = [accid = accid_] { FamilyService::c2sFamilyKickOut(accid); },
                                        .cancelText = LG::userinfoTip::thinkAgain,
                                        .showClose = true});
    }

    const std::string accid_;
    const bool fromFamily_;  // opened by somebody who may dismiss this player
    std::string nickname_;
    int chosen_ = 0;
    std::array<BaseGame*, kPages.size()> pages_{};  // null: not chosen yet
};

Panels::Entry entry("UserInfoPanel", [](const Json& para) { return make<UserInfoPanel>(para); });
}  // namespace
