// Posters for 总动员, the families' event: one for everybody, and one that invites players without a family to join one.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using FM::FamilyModel;
constexpr int kPage = 1630027, kJoinPage = 1630028;
enum TextId { rules = 10040, firstReward = 10045 };

// The poster first draws what the model already holds, then asks for the event's data.
// ZDY_GET_ACTIVITY_BASE_INFO runs show() again, so show() must cope with repeated calls and with
// data that hasn't come yet.
class FamilyZdyEnterPanel : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyEnterPanel.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        onTap("ruleBtn", [this] { showRules(this, "规则说明", AM::setLanguage(rules)); });
        onTap("btnJoin", [this] { join(); });
        listen(FM::ZDY_GET_ACTIVITY_BASE_INFO, [this] { show(); });
        show();
        FamilyService::c2sFamilyActivityInfo();
    }

private:
    void show() {
        const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
        const bool isMember = PD::ownFamily();
        node<Button>("btnJoin")->setTitle(isMember ? "加入活动" : "加入家族");
        setText("Text_join", isMember ? "家族总动员期间退出家族将失去参与资格" : "加入一个家族，报名本期家族总动员");
        // Without a start time nothing can be said about the schedule. The button's title and the
        // text above depend only on the membership and are already set.
        if (!event.startTime) return;
        const bool notStarted = PD::getServerTime_Sec() < event.startTime;
        setPicture("Image_status", notStarted ? "img_jzzdy_hdjjks.png" : "img_jzzdy_hdyks.png");
        // Before the start a member has nothing to enter, so the button is hidden. A player
        // without a family keeps it, since joining one is possible at any time. After the start
        // both see it.
        setVisible("btnJoin", !notStarted || !isMember);
        auto time = node<Text>("Text_zdy_cd");
        // An earlier call may have left a countdown on this text, and it would write over the
        // dates set below.
        stopCountDown(time);
        if (notStarted)
            return startCountDown(time, event.startTime,
                                  {.callback = [this] { setVisible("btnJoin", true); }, .formatType = 2});
        time->setText(AM::fmSystemTime3(event.startTime) + "-" + AM::fmSystemTime3(event.endTime));
    }

    // The membership is read again, as it may have changed since show(). A member without the
    // qualification gets the reason from the model, and the poster stays open with no click
    // tracked.
    void join() {
        const bool isMember = PD::ownFamily();
        if (isMember && !FamilyModel.zdyActivityInfo.hasQualification)
            return TipMg::showTip(FamilyModel.zdyActivityInfo.denyMessage);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, isMember ? "2" : "1");
        // From here on only the local isMember and free functions are used, nothing of the closed
        // poster.
        close();
        if (isMember) FM::enterZdy();
        else FM::tryOpenFamily();
    }
};

class FamilyZdyJoinPanel : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyJoinPanel.csb");
        AM::nodeAction(node("bg"));
        showPrize();
        onTap("btnJoin", [this] {
            Machine::trackPage(kJoinPage, GPD::TYPE_CLICK);
            close();
            FM::tryOpenFamily();
        });
        trackVisit(kJoinPage);
    }

private:
    void showPrize() {
        // The setting has the form id:count, so "1001:50" gives item 1001 and a count of 50. A
        // missing setting or a part that is no number becomes 0 instead of failing.
        const auto idAndCount =
            AM::splitStrI(SystemService::model.getValue("family_first_join_reward").value_or(""), ":");
        const int64_t id = !idAndCount.empty() && idAndCount[0] ? int64_t(*idAndCount[0]) : 0,
                      count = idAndCount.size() > 1 && idAndCount[1] ? int64_t(*idAndCount[1]) : 0;
        const auto icon = AM::getItemIcon(id);
        setVisible("prize", icon.has_value());
        // An item without an icon hides the prize, and the sentence about it is left out too,
        // because it needs the item's name.
        if (!icon) return;
        setText("prizeNum", "+" + std::to_string(count));
        AM::showItemIcon(node<Image>("prizeIcon"), *icon);
        // The format takes the count first, then the item's name.
        AM::addRichTextWithXml(
            node("Text_join"),
            AM::formatText(AM::setLanguage(firstReward), {count, AM::plainName(icon->item->itemName)}),
            {.size = 22, .color = {255, 255, 255}}, {},
            {.width = 700, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    }
};

Panels::Entry enter("FamilyZdyEnterPanel", [](const Json&) { return make<FamilyZdyEnterPanel>(); });
// Registers the invitation under its own name, so each poster can be opened separately.
Panels::Entry join("FamilyZdyJoinPanel", [](const Json&) { return make<FamilyZdyJoinPanel>(); });
}  // namespace
