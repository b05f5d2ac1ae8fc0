// Two windows for the leader. One sets the members' positions, the other the rights of each position.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/family/Members.h"
#include "src/screens/family/RightsForm.h"

namespace {
using namespace FamilyService;
using Pos = FM::Position;
constexpr int kPage = 1630009, kRightsPage = 1630010;
// The ids are passed to AM::setLanguage(). The texts for seats and seatsLeft are formats that take
// the deputies' number first, then the elders'.
enum TextId {
    toElder = 10026,
    toMember = 10027,
    noElderSeat = 10028,
    toDeputy = 10029,
    raisedToElder = 10030,
    seats = 10031,
    seatsLeft = 10032,
    nextLevel = 10033,
    thisLevel = 10034,
    noDeputySeat = 10038
};
constexpr double kTitleSize = 24, kLongTitleSize = 19;

// A tap on a position button only sends a request and changes no row by itself. The
// MMFAMILY_UPDATE event then runs show(), which reads the model again and redraws the list, the
// levels and the free seats together.
class FamilyPosSettting : public BaseGame {
public:
    void onEnter() override {
        load("family/familyPosSettting.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        onTap("btn_rights", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "5");
            Panels::open("FamilyAuthoritySetting", {}, this);
        });
        rows_.build({.host = node("tabViewNode"),
                     .layout = "family/familyMemberPosTemplate.csb",
                     .gap = {0, 5},
                     .muted = true,
                     .emptyHint = node("nullText"),
                     .window = node("bg")},
                    [this](ListCell& cell, const FamilyMemberVO& member) { showRow(cell, member); });
        listen(FM::MMFAMILY_UPDATE, [this] { show(); });
        show();
    }

private:
    void show() {
        const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo();
        if (!own) return;
        // Kept as a copy, because appoint() needs the seat numbers at a later tap, when the
        // pointer from the model may no longer hold. The checks there use the numbers that the
        // window showed last.
        family_ = own->family;
        rows_.show(own->others());
        // Fills one level's title and seat text. A null level empties both, so no text of an
        // earlier call remains.
        auto showLevel = [this](const char* title, const char* text, int textId, const FamilyLevelConfigVO* level) {
            setText(title, level ? AM::setLanguage(textId) + std::to_string(level->level) : "");
            setText(text, level ? AM::formatText(AM::setLanguage(seats), {level->deputyNum, level->elderNum}) : "");
        };
        showLevel("level", "levelText", thisLevel, FM::Model::getFamilyLevelConfig(family_.familyGrade));
        showLevel("nexLevel", "nexLevelText", nextLevel, FM::Model::getFamilyLevelConfig(family_.familyGrade + 1));
        // Free seats, deputies first. With 1 of 2 deputies and 3 of 6 elders appointed, the values
        // are 1 and 3.
        setText("residueText", AM::formatText(AM::setLanguage(seatsLeft), {family_.maxDeputyNum - family_.deputyNum,
                                                                           family_.maxElderNum - family_.elderNum}));
    }

    void showRow(ListCell& cell, const FamilyMemberVO& member) {
        showMember(cell, member);
        auto showButton = [&](const char* name, int textId, int position) {
            auto button = cell.node<Button>(name);
            button->setTitle(AM::setLanguage(textId));
            button->title()->setFontSize(textId == toDeputy ? kLongTitleSize : kTitleSize);
            // The handler runs long after showRow() has returned, so it holds its own copy of
            // accid instead of a reference to the member.
            button->onClick([this, accid = member.accid, position] { appoint(accid, position); });
        };
        // The two buttons offer the two positions that the member doesn't hold. ELDER has two
        // texts, because a deputy steps down to it while a plain member rises to it.
        switch (member.position) {
            case Pos::DEPUTY:
                showButton("leftBtn", toElder, Pos::ELDER);
                return showButton("rightBtn", toMember, Pos::MEMBER);
            case Pos::ELDER:
                showButton("leftBtn", toDeputy, Pos::DEPUTY);
                return showButton("rightBtn", toMember, Pos::MEMBER);
            case Pos::MEMBER:
                showButton("leftBtn", toDeputy, Pos::DEPUTY);
                return showButton("rightBtn", raisedToElder, Pos::ELDER);
        }
    }

    // A full position ends here with a tip, before anything is tracked or sent. With 4 of 4
    // elders, 4 >= 4 refuses a fifth. MEMBER has no limit, so a demotion passes both checks.
    void appoint(const std::string& accid, int position) {
        if (position == Pos::ELDER && family_.elderNum >= family_.maxElderNum)
            return TipMg::showTip(AM::setLanguage(noElderSeat));
        if (position == Pos::DEPUTY && family_.deputyNum >= family_.maxDeputyNum)
            return TipMg::showTip(AM::setLanguage(noDeputySeat));
        // The code "4" remains for ELDER, the one position offered by showRow() that the next two
        // lines don't change. The rights button above reports "5".
        const char* clickCode = "4";
        if (position == Pos::MEMBER) clickCode = "2";
        if (position == Pos::DEPUTY) clickCode = "3";
        Machine::trackPage(kPage, GPD::TYPE_CLICK, clickCode);
        c2sFamilyPositionSet(accid, position);
    }

    ListOf<FamilyMemberVO> rows_;
    FamilyInfoVO family_;
};

// The form is filled once, from the family as it is when the window opens. Later changes in the
// model don't reach it, so they can't overwrite what the leader has just chosen.
class FamilyAuthoritySetting : public BaseGame {
public:
    FamilyAuthoritySetting() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("family/familyAuthoritySetting.csb");
        AM::nodeAction(node("bg"));
        const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo();
        // Without a family the form starts from the defaults of an empty FamilyInfoVO, so the
        // getters below need no null check.
        const FamilyInfoVO family = own ? own->family : FamilyInfoVO{};
        rights_.build(*this,
                      {.isAgree = family.isAgree,
                       .deputyApproves = family.getFamilyJoinPermission(Pos::DEPUTY),
                       .elderApproves = family.getFamilyJoinPermission(Pos::ELDER),
                       .deputyDismissesElders = family.getFamilyDismissPermissionByTarget(Pos::DEPUTY, Pos::ELDER),
                       .deputyDismissesMembers = family.getFamilyDismissPermissionByTarget(Pos::DEPUTY, Pos::MEMBER),
                       .elderDismissesMembers = family.getFamilyDismissPermissionByTarget(Pos::ELDER, Pos::MEMBER),
                       .dressLv = family.dressUpRequired});
        // The rights are read at the tap, not before, so they include the last change. The window
        // stays open until the FAMILY_PERMISSION_SETTING message closes it, and without an answer
        // the choices remain on the form.
        onTap("btn_ok", [this] {
            const FamilyRights rights = rights_.rights();
            c2sFamilyPosSetting(rights);
            Machine::trackPage(kRightsPage, GPD::TYPE_CLICK, "1" + rights.analyticsCode());
        });
        onTap("btn_cancel", [this] { close(); });
        trackVisit(kRightsPage);
        listen(TM::getID(Messages::FAMILY_PERMISSION_SETTING), [this] { close(); });
    }

private:
    RightsForm rights_;
};

// Panels::open() finds a window by this name. The second entry must keep the exact string that
// btn_rights opens above.
Panels::Entry positions("FamilyPosSettting", [](const Json&) { return make<FamilyPosSettting>(); });
Panels::Entry rights("FamilyAuthoritySetting", [](const Json&) { return make<FamilyAuthoritySetting>(); });
}  // namespace
