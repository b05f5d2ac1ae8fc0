// Creates a family in two steps. The player chooses its name and badge, and then sets the members' rights and pays.

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/BadgeChooser.h"
#include "src/screens/family/RightsForm.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
constexpr int kPage = 1630003, kRightsPage = 1630004, kNoNameText = 10005;
// One id for each of the chooser's three layers, in the order of the tabs.
constexpr FM::StyleIds kDefaultBadge{4, 13, 22};
constexpr Color kTooExpensiveColor{191, 47, 59};

// The first step. It sends only the name, for a check, and hands name and badge to the second step
// through `FM::Model::newFamily`.
class CreateFamilyPanel : public BaseGame {
public:
    CreateFamilyPanel() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/createFamily.csb");
        trackVisit(kPage);
        AM::setPos(node("btn_close"), {1, 1});
        // Needs the loaded layout, in which the chooser finds its nodes.
        badge_.build(*this, kDefaultBadge, kPage, false);
        auto name = node<TextField>("name");
        name->setMaxLength(SystemService::model.getFamilyNameLength());
        name->onEvent([this](TextField::Event event) {
            const std::string text = node<TextField>("name")->text();
            // Follows each edit, so the button is enabled as soon as there is a letter. The check
            // on the server waits for the end of editing.
            if (event == TextField::Event::changed) node("btn_next")->setEnabled(!text.empty());
            if (event != TextField::Event::ended) return;
            if (text.empty()) FM::showTips(AM::setLanguage(kNoNameText));
            else c2sFamilyNamePrecheck(text);
        });
        node("btn_next")->setEnabled(false);
        onTap("btn_next", [this] { openRightsStep(); });
        listen(TM::getID(Messages::FAMILY_NAME_PRECHECK), [this](const Event& event) {
            const Json reply = Json::parse(event.value.text());
            if (reply["validated"].flag()) return;
            FM::showTips(reply["reason"].text());
            // The refused name stays in the field so that the player can correct it; the next edit
            // enables the button again.
            node("btn_next")->setEnabled(false);
        });
        listen(FM::CREATEFAMILY, [this] { close(); });
    }

private:
    void openRightsStep() {
        const std::string name = node<TextField>("name")->text();
        // The code is a 4 followed by the ids of all layers: the default badge gives "441322".
        std::string clickCode = "4";
        for (int id : badge_.chosen()) clickCode += std::to_string(id);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, clickCode);
        if (name.empty()) return FM::showTips("请输入家族名");
        // Must be stored before the panel opens, because the second step takes no parameters and
        // reads the name and badge from here when it creates the family.
        FM::Model::newFamily = {name, badge_.chosen()};
        Panels::open("ChangeFamilyAuthorityPanel", {}, this);
    }

    BadgeChooser badge_;
};

// The second step. The first one stays open, so that the player can go back to it.
class ChangeFamilyAuthorityPanel : public BaseGame {
public:
    ChangeFamilyAuthorityPanel() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/changeFamilyAuthority.csb");
        trackVisit(kRightsPage);
        AM::setPos(node("btn_close"), {1, 1});
        const int64_t cost = FM::Model::createCost();
        // Decided once on opening. It colors the cost and later stops the creation before a
        // request is sent.
        canAfford_ = double(cost) <= PD::user.diamond;
        setText("costCount", std::to_string(cost));
        if (!canAfford_) node<Text>("costCount")->setColor(kTooExpensiveColor);
        // Starts with deputies and elders both allowed to dismiss members; the callback reports
        // the form's tabs under this step's page.
        rights_.build(*this, {.deputyDismissesMembers = true, .elderDismissesMembers = true},
                      [](int tab) { Machine::trackPage(kRightsPage, GPD::TYPE_CLICK, std::to_string(tab)); });
        FM::showTips("当前家族加入无需审批");
        // Closing is enough to go back, as the first step still lies below with its name and
        // badge.
        onTap("btn_back", [this] {
            Machine::trackPage(kRightsPage, GPD::TYPE_CLICK, "3");
            close();
        });
        onTap("btn_create", [this] {
            if (FM::familyCD()) return;
            if (!canAfford_) return TipMg::showTip("钻石数量不足");
            // Read once, so that the request and the analytics code describe the same rights.
            const FamilyRights rights = rights_.rights();
            c2sCreaterFamily(FM::Model::newFamily.name, FM::Model::newFamily.styles, rights);
            Machine::trackPage(kRightsPage, GPD::TYPE_CLICK, "5" + rights.analyticsCode());
        });
        // The first step listens for the same event, so a created family closes both panels.
        listen(FM::CREATEFAMILY, [this] { close(); });
    }

private:
    RightsForm rights_;
    bool canAfford_ = true;
};

Panels::Entry nameAndBadgeStep("CreateFamilyPanel", [](const Json&) { return make<CreateFamilyPanel>(); });
Panels::Entry rightsStep("ChangeFamilyAuthorityPanel", [](const Json&) { return make<ChangeFamilyAuthorityPanel>(); });
}  // namespace
