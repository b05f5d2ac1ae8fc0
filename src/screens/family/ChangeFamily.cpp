// The leader's windows to change the family's name, badge and notice, and to hand over the leadership.

#include "engine/text/RichText.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/BadgeChooser.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/family/Members.h"

namespace {
using namespace FamilyService;
constexpr int kPage = 1630006, kNamePage = 1630007, kBadgePage = 1630008;
enum TextId { handOver = 10002, noName = 10005, sameName = 10006 };
constexpr Color kTooExpensiveColor{191, 47, 59};

// Null when the model has no family of the player, so callers check it. They ask anew each time
// instead of keeping a pointer to data that may be replaced.
MySelfFamilyVo* own() { return FM::FamilyModel.getMyFamilyVo(); }

// The menu that leads to the windows for the name and the badge. It stays open beneath them and
// redraws on `MMFAMILY_UPDATE`, so that it shows a change made there.
class ChangeFamilySetting : public BaseGame {
public:
    ChangeFamilySetting() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/changeFamilySetting.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        onTap("nameBg", [this] { open("1", "ChangeFamilyName"); });
        onTap("Panel_changeIcon", [this] { open("2", "ChangeFamilyIcon"); });
        listen(FM::MMFAMILY_UPDATE, [this] { show(); });
        show();
    }

private:
    void open(const char* clickCode, const char* panel) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, clickCode);
        Panels::open(panel, {}, this);
    }
    void show() {
        // Without a family, the texts and the badge stay as they were.
        if (!own()) return;
        setText("nameText", own()->family.familyName);
        showFamilyIcon(node("familyIcon"), FM::getFamilyStyle(own()->family.styles));
    }
};

// Sends the name twice: for a check when editing ends, and for the change itself when the player
// confirms. The window closes only on `MYFAMILY_RESET_INFO` or by the cancel button, so a refused
// change leaves it open for another try.
class ChangeFamilyName : public BaseGame {
public:
    ChangeFamilyName() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/createFamilyName.csb");
        AM::nodeAction(node("bg"));
        // Without family data, the text for a first change is shown, and the cost below is 0.
        const bool isFirstChange = !own() || own()->renameTimes == 0;
        setVisible("firstText", isFirstChange);
        setVisible("repeatText", !isFirstChange);
        // Only the first entry of `renameCost` counts, and an empty list means that the change is
        // free.
        const int64_t cost = own() && !own()->renameCost.empty() ? own()->renameCost.front().itemNum : 0;
        // Decided once on opening, for both the color of the cost and the check in rename().
        canAfford_ = double(cost) <= PD::user.diamond;
        setText("cost", std::to_string(cost));
        if (!canAfford_) node<Text>("cost")->setColor(kTooExpensiveColor);
        auto name = node<TextField>("nameText");
        name->setMaxLength(SystemService::model.getFamilyNameLength());
        // Also fills `currentName_`, with which rename() compares the typed name.
        restoreName();
        name->onEvent([this](TextField::Event event) {
            if (event != TextField::Event::ended) return;
            if (typedName().empty()) FM::showTips(AM::setLanguage(noName));
            else c2sFamilyNamePrecheck(typedName());
        });
        listen(TM::getID(Messages::FAMILY_NAME_PRECHECK), [this](const Event& event) {
            const Json reply = Json::parse(event.value.text());
            // An accepted name needs no action, since only the confirm button changes it. A
            // refused one is replaced by the current name, so confirming right afterwards ends at
            // the check for an unchanged name.
            if (reply["validated"].flag()) return;
            FM::showTips(reply["reason"].text());
            restoreName();
        });
        listen(FM::MYFAMILY_RESET_INFO, [this] { close(); });
        onTap("btn_ok", [this] { rename(); });
        onTap("btn_cancel", [this] {
            Machine::trackPage(kNamePage, GPD::TYPE_CLICK, "3");
            close();
        });
        trackVisit(kNamePage);
    }

private:
    std::string typedName() { return node<TextField>("nameText")->text(); }
    // If the family data is gone, the last known name is put back.
    void restoreName() {
        if (own()) currentName_ = own()->family.familyName;
        node<TextField>("nameText")->setText(currentName_);
    }
    // Each check ends with its own tip before a request goes out; the cost comes first, so a
    // player with too few diamonds sees that tip whatever the field contains.
    void rename() {
        Machine::trackPage(kNamePage, GPD::TYPE_CLICK, "1");
        if (!canAfford_) return TipMg::showTip("钻石数量不足，无法修改家族名称");
        if (typedName().empty()) return FM::showTips(AM::setLanguage(noName));
        if (typedName() == currentName_) return FM::showTips(AM::setLanguage(sameName));
        c2sFamilyRename(typedName());
    }
    std::string currentName_;
    bool canAfford_ = true;
};

// Choices change only the chooser's copy of the badge. Nothing is sent until the player confirms,
// so cancelling needs no undo.
class ChangeFamilyIcon : public BaseGame {
public:
    ChangeFamilyIcon() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/changeFamilyIcon.csb");
        trackVisit(kBadgePage);
        AM::nodeAction(node("bg"));
        // Must follow load(), because the chooser looks up its nodes in the layout. Taps on tabs
        // are reported as 1 to 3 and choices with a leading 4, which keeps them apart from the 5
        // of the cancel button.
        badge_.build(*this, own() ? own()->family.styles : FM::StyleIds{}, kBadgePage, true);
        onTap("btn_ok", [this] { c2sFamilyStyle(badge_.chosen()); });
        onTap("btn_cancel", [this] {
            Machine::trackPage(kBadgePage, GPD::TYPE_CLICK, "5");
            close();
        });
        listen(FM::MYFAMILY_RESET_INFO, [this] { close(); });
    }

private:
    BadgeChooser badge_;
};

// Edits the notice in the field alone until the player confirms. The answer to the request closes
// the window, not the tap.
class ChangeFamilyNotice : public BaseGame {
public:
    ChangeFamilyNotice() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/changeFamilyNotice1.csb");
        AM::nodeAction(node("bg"));
        auto text = node<TextField>("inputText");
        text->setMaxLength(SystemService::model.getFamilyNoticeLength());
        if (own()) text->setText(own()->family.notice);
        // Empties only the field; the family's notice stays until the player confirms, and an
        // empty text can be sent too.
        onTap("btn_clear", [this] { node<TextField>("inputText")->setText(""); });
        onTap("btn_ok", [this] { c2sFamilyNotice(node<TextField>("inputText")->text()); });
        for (const char* button : {"btn_cancel", "btn_close"}) onTap(button, [this] { close(); });
        listen(TM::getID(Messages::FAMILY_NOTICE), [this] { close(); });
    }
};

// Lists members who can take over the leadership, each with a button that asks for confirmation
// first. The list is filled once, on opening, and the answer to the request closes the window.
class ChangeFamilyPos : public BaseGame {
public:
    void onEnter() override {
        load("family/changeFamilyPos.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        successors_.build(
            {.host = node("tabViewNode"), .layout = "family/familyMemberTemplate1.csb", .gap = {0, 8}, .muted = true},
            [](ListCell& cell, const FamilyMemberVO& member) {
                showMember(cell, member);
                // Keeps a copy of the member, because the reference is only good for the time in
                // which the row is filled.
                cell.node("quitBtn")->onClick([member] {
                    // The nickname is escaped because it becomes part of a rich text, where its
                    // characters could otherwise act as markup. The confirmed action needs only
                    // the `accid`.
                    confirmFamilyAction(AM::formatText(AM::setLanguage(handOver), {RichText::escaped(member.nickname)}),
                                        [accid = member.accid] { c2sFamilyAbdicate(accid); });
                });
            });
        if (own()) successors_.show(own()->others());
        listen(TM::getID(Messages::FAMILY_LEADER_ABDICATE), [this] { close(); });
    }

private:
    ListOf<FamilyMemberVO> successors_;
};

// These objects register the windows when the program starts. The names must match those given to
// Panels::open(), such as "ChangeFamilyName" in the menu above.
Panels::Entry setting("ChangeFamilySetting", [](const Json&) { return make<ChangeFamilySetting>(); });
Panels::Entry name("ChangeFamilyName", [](const Json&) { return make<ChangeFamilyName>(); });
Panels::Entry icon("ChangeFamilyIcon", [](const Json&) { return make<ChangeFamilyIcon>(); });
Panels::Entry notice("ChangeFamilyNotice", [](const Json&) { return make<ChangeFamilyNotice>(); });
Panels::Entry successor("ChangeFamilyPos", [](const Json&) { return make<ChangeFamilyPos>(); });
}  // namespace
