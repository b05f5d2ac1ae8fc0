// The main screen of the player's family, drawn as a house in which each member has a room. Also shows the reward boxes
// for the week's activity.

#include <algorithm>
#include <set>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/family/Members.h"
#include "src/screens/hall/RedMgr.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
using Pos = FM::Position;
constexpr int kPage = 1630005, kSidePage = 1630031, kBuffPage = 1630015, kSeasonPage = 1630013;
constexpr double kReloadSeconds = 60, kGuideDelay = 0.5;
constexpr int kVisibleRooms = 4;
// The experience bar is filled to 98 percent at most, even at the top level.
constexpr int kBoxes = 5, kMaxBarPercent = 98, kEventShownCode = 6;
constexpr double kNoticeWidth = 252, kNarrowNoticeWidth = 166;  // narrow: beside the button that changes it
constexpr int kNoticeLines = 4;                                 // a longer notice is shown without line breaks
// heights of the first line about the season's bonus: above a second line, or alone
constexpr double kUpperBuffY = 713, kSingleBuffY = 697;
constexpr double kLampInterval = 0.12;
constexpr double kTotemStep = 30, kTotemScale = 0.32, kTotemWidth = 130;
// The values go into the analytics as numbers, and most follow from the order: applicationsTapped
// is 2, tasksTapped 7, totemsTapped 14. A new entry in the middle would shift those after it, up
// to the next explicit value.
enum ClickCode {  // in the analytics
    settingsTapped = 1,
    applicationsTapped,
    bonusesTapped,
    seasonTapped,
    ranksTapped,
    shopTapped,
    tasksTapped,
    salaryTapped = 9,
    boxClaimed,
    eventTapped = 13,
    totemsTapped
};
enum TextId {
    rules = 10001,
    topLevel = 10025,
    handedOver = 10019,
    quitDone = 10020,
    dissolved = 10021,
    dismissed = 10022,
    noticeDone = 10023,
    rightsDone = 10024
};
constexpr Color kRoomTextColor{107, 58, 34}, kRoomLabelColor{122, 69, 38}, kDarkRoomTextColor{255, 255, 255},
    kDarkRoomLabelColor{227, 220, 255};
constexpr size_t kFurniture = 6;  // pictures of furniture; the next one is a bed, for dark rooms

struct ScreenButton {
    const char* button;
    ClickCode clickCode;
    const char* panel;
    int redDot = 0;  // anchor in RedMgr; 0: none
};
// Buttons that only open a panel, apart from the extras in open(). A row with a red dot needs a
// child "dot" in its button, which buildButtons() registers.
constexpr ScreenButton kScreenButtons[] = {{"settingBtn", settingsTapped, "FamilyPosSettting", RedMgr::ID_100302},
                                           {"attBtn", bonusesTapped, "FamilyAttributeBonus"},
                                           {"seasonBtn", seasonTapped, "RankFamilyRewardPanel"},
                                           {"rankBtn", ranksTapped, "RankPanel"},
                                           {"shopBtn", shopTapped, "ItemShopPanel", RedMgr::ID_100304},
                                           {"taskBtn", tasksTapped, "FamilyTaskPanel", RedMgr::ID_100305}};

// Requests fill FamilyModel, its events call showAll() or showEvent(), and these draw from the
// model. The screen is thus redrawn many times while open, so each part has to clean up its
// earlier effects and countdowns. The hasShown and hasLit flags separate the first drawing from
// the later ones.
class FamilyMainPanel : public BaseGame {
public:
    explicit FamilyMainPanel(bool fromHall) : fromHall_(fromHall) {}

    void onEnter() override {
        load("family/familyMain.csb");
        AM::playMusicWhileOpen(this, "evening");
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        AM::setPos(node("leftTop"), {-1, 1});
        for (const char* corner : {"rightTop", "btn_close"}) AM::setPos(node(corner), {1, 1});
        buildButtons();
        members_.build(
            {.host = node("tabViewNode"), .layout = "family/familyMemberTemplate.csb", .gap = {0, 6}, .muted = true},
            [this](ListCell& cell, const FamilyMemberVO& member) { showRoom(cell, member); });
        if (auto* list = members_.list().get()) list->table().setBounce(false);
        listenToEvents();
        // Fetches changes that other members make, such as coming online, for which the screen has
        // no listener of its own.
        every(kReloadSeconds, [](double) { c2sFamilyMyFamily(); });
        onOutdated([] {
            c2sFamilyMyFamily();
            c2sFamilyActivityInfo();
        });
        c2sFamilyMyFamily();
        c2sFamilyActivityInfo();
        showEvent();
        // Draws what the model already has, without waiting for the replies to the requests above.
        showAll();
        // Opened from elsewhere, the screen starts the guide only on CHECK_FAMILY_GUIDE.
        if (fromHall_) after(kGuideDelay, [this] { guide(); });
    }

private:
    static void trackClick(ClickCode clickCode) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(int(clickCode)));
    }
    // Null without family data. showAll() checks this once, and the methods it calls to draw the
    // members and the boxes rely on it; handlers that run later have to check for themselves.
    static const MySelfFamilyVo* own() { return FamilyModel.getMyFamilyVo(); }

    void buildButtons() {
        for (const ScreenButton& screenButton : kScreenButtons) {
            if (screenButton.redDot) RedMgr::Register(screenButton.redDot, node(screenButton.button)->find("dot"));
            onTap(screenButton.button, [this, screenButton] { open(screenButton); });
        }
        RedMgr::Register(RedMgr::ID_100303, node("joinBtn")->find("dot"));
        RedMgr::Register(RedMgr::ID_100306, node("taskRewardBtn")->find("dot"));
        onTap("joinBtn", [this] {
            trackClick(applicationsTapped);
            // On a refusal, canReview() has already shown the reason.
            if (canReview()) Panels::open("FamilyApplyForList", {}, this);
        });
        onTap("taskRewardBtn", [] {
            trackClick(salaryTapped);
            TipMg::showTip(LG::willCome);
        });
        onTap("btn_invite", [this] {
            Machine::trackPage(kSidePage, GPD::TYPE_CLICK, "7");
            Panels::open("FamilyInvitePanel", {}, this);
        });
        onTap("btn_chat", [] {
            Machine::trackPage(kSidePage, GPD::TYPE_CLICK, "8");
            AM::openChatPanel(ChatHistory::chatGroupType::Family);
        });
        onTap("changeBtn", [this] {
            // Counted under the same code as "settingBtn".
            trackClick(settingsTapped);
            Panels::open("ChangeFamilySetting", {}, this);
        });
        onTap("descBtn", [this] { Panels::open("ChangeFamilyNotice", {}, this); });
        onTap("ruleBtn", [this] { showRules(this, "家族规则", AM::setLanguage(rules)); });
        onTap("zdyBtn", [this] {
            trackClick(eventTapped);
            FM::enterZdy(this);
        });
        onTap("Image_totem", [this] {
            trackClick(totemsTapped);
            Panels::open("FamilyZdyTotemPanel", {}, this);
        });
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
    }

    // The tap is tracked for every row of the table; the switch adds what single buttons need.
    // Only the ranks pass parameters, the other panels get an empty para.
    void open(const ScreenButton& screenButton) {
        trackClick(screenButton.clickCode);
        Json para;
        switch (screenButton.clickCode) {
            case settingsTapped:
                RedService::c2sRedOperate(RedMgr::ID_100302);
                break;
            case bonusesTapped:
                Machine::trackPage(kBuffPage, GPD::TYPE_SHOW);
                break;
            case seasonTapped:
                Machine::trackPage(kSeasonPage, GPD::TYPE_SHOW, "1");
                break;
            case ranksTapped:  // families, this season
                para = {{"board", 2}, {"scope", 1}, {"period", 5}};
                break;
            default:
                break;
        }
        Panels::open(screenButton.panel, para, this);
    }

    void listenToEvents() {
        listen(FM::MMFAMILY_UPDATE, [this] { showAll(); });
        listen(FM::MYFAMILACTBOXUPDATE, [this] { showAll(); });
        listen(FM::ZDY_GET_ACTIVITY_INFO, [this] { showEvent(); });
        listen(FM::CHECK_FAMILY_GUIDE, [this] { guide(); });
        listen(FM::FAMILY_OUT, [this] { close(); });
        showTipAfter(Messages::FAMILY_LEADER_ABDICATE, AM::setLanguage(handedOver));
        showTipAfter(Messages::FAMILY_NOTICE, AM::setLanguage(noticeDone));
        showTipAfter(Messages::FAMILY_POSITION_SETTING, "职位修改成功");
        showTipAfter(Messages::FAMILY_PERMISSION_SETTING, AM::setLanguage(rightsDone));
        showTipAfter(Messages::FAMILY_QUIT, AM::setLanguage(quitDone), true);
        showTipAfter(Messages::FAMILY_DISSOLVE, AM::setLanguage(dissolved), true);
        showTipAfter(Messages::FAMILY_KICK_OUT, AM::setLanguage(dismissed));
        listen(TM::getID(Messages::FAMILY_KICK_OUT), [] { Events::dispatch(TM::UPDATE_REMOVE_USERINFO); });
    }

    // Has two outcomes after the tip. Normally the family is loaded again and the screen stays. If
    // the player has left, the cached family is cleared before closing, and nothing is reloaded.
    void showTipAfter(int message, const std::string& tip, bool leavesFamily = false) {
        listen(TM::getID(message), [this, tip, leavesFamily] {
            TipMg::showTip(tip);
            if (!leavesFamily) return c2sFamilyMyFamily();
            FM::clearFamilyCacheData();
            close();
        });
    }

    // The leader can always see the applications. Others can if new members need an approval that their position may
    // give. If not, a toast tells the reason.
    static bool canReview() {
        // Missing family data or a missing entry for the player count as permission too. Past this
        // line `self` is set, so own() is not null either.
        const FamilyMemberVO* self = own() ? own()->self() : nullptr;
        if (!self || self->position == Pos::LEADER) return true;
        if (own()->family.isAgree && own()->family.getFamilyJoinPermission(self->position)) return true;
        TipMg::showTip(own()->family.isAgree ? "无权限审批" : "无需审批");
        return false;
    }

    // --- The family's data. If they are missing, as after a lost connection, the old ones stay on the screen

    void showAll() {
        if (!own()) return;
        const FamilyInfoVO& family = own()->family;
        if (!own()->firstAccessTips.empty()) FM::showTips(own()->firstAccessTips);
        // If the player's own entry is missing, the buttons keep the visibility they had.
        if (const FamilyMemberVO* self = own()->self()) {
            for (const char* button : {"settingBtn", "changeBtn", "descBtn"})
                setVisible(button, self->position == Pos::LEADER);
            setVisible("joinBtn", self->position != Pos::MEMBER);
        }
        showMembers();
        c2sFamilyLevelConfig(family.familyGrade);
        setText("bg/name", family.familyName);
        setVisible("bg/level", true);
        setText("bg/level/text", "Lv." + std::to_string(family.familyGrade));
        auto notice = node<Text>("notice");
        // Depends on the visibility of "descBtn" set above: the leader's notice must leave room
        // for it. The width in turn has to be set before the text, because it decides how many
        // lines are counted below.
        notice->setSize({node("descBtn")->visible() ? kNarrowNoticeWidth : kNoticeWidth, notice->height()});
        notice->setText(family.notice);
        // A notice of exactly four lines keeps its breaks. One with six short lines is joined with
        // spaces and then wraps only at the width of the field.
        if (notice->lineCount() > kNoticeLines) {
            std::string singleLine = family.notice;
            std::ranges::replace(singleLine, '\n', ' ');
            notice->setText(singleLine);
        }
        showFamilyIcon(node("familyIcon"), FM::getFamilyStyle(family.styles));
        showExperience(family);
        showBuff(family);
        showBoxes();
        showTotems();
    }

    // 300 of 400 gives a text of "300/400" and a bar at 75 percent. 450 of 400 is cut to
    // "400/400", and the bar stops at 98. A maximum of 0 gives an empty bar instead of a division
    // by zero. At the top level the text is replaced and the bar is as full as it gets.
    void showExperience(const FamilyInfoVO& family) {
        const int64_t currentExp = std::min(family.currExp, family.maxExp);
        const bool isTopLevel = family.familyGrade >= SystemService::model.getFamilyMaxLevel();
        double percent = 100;
        if (!isTopLevel) percent = family.maxExp > 0 ? AM::percent(double(currentExp), double(family.maxExp)) : 0;
        setText("exp", isTopLevel ? AM::setLanguage(topLevel)
                                  : std::to_string(currentExp) + "/" + std::to_string(family.maxExp));
        auto bar = node<Bar>("expBar");
        const double shownPercent = std::min<double>(percent, kMaxBarPercent);
        // Only a rise after the first drawing is animated. An unchanged value, as in most of the
        // regular reloads, lays no tile, and a drop, as when a new level starts with less
        // experience, is set at once.
        if (shownPercent > bar->percent() && hasShownExp_) {
            bar->animateTo(shownPercent, 0.6);
            layTile(*bar, shownPercent);
        } else {
            bar->setPercent(shownPercent);
        }
        hasShownExp_ = true;
    }

    // Shows new experience as a tile that falls onto the roof.
    static void layTile(Node& bar, double percent) {
        constexpr double kFallHeight = 90, kFallSeconds = 0.45, kRestSeconds = 0.5, kFadeSeconds = 0.3;
        // The tile lands where the filled part will end: at 50 percent of a bar 300 wide, x is
        // 150. It starts 90 above and removes itself after fading, so nobody has to keep track of
        // it.
        const Vec2 end{bar.width() * percent / 100, bar.height() / 2};
        auto tile = make<Image>("family/tile");
        tile->setPosition({end.x, end.y + kFallHeight});
        tile->run(Act::sequence({Act::ease(Ease::bounceOut, Act::moveTo(kFallSeconds, end)), Act::wait(kRestSeconds),
                                 Act::fadeOut(kFadeSeconds), Act::removeSelf()}));
        bar.addChild(tile);
    }

    void showBuff(const FamilyInfoVO& family) {
        auto timeLeft = node<Text>("fRankTxt2");
        // Must come first. A countdown left from the previous drawing would go on writing into
        // both texts, even after the bonus is gone.
        stopCountDown(timeLeft);
        timeLeft->setText("");
        node("fRankTxt1")->setY(family.seasonBuff ? kUpperBuffY : kSingleBuffY);
        if (!family.seasonBuff) return setText("fRankTxt1", "未获得buff的加成");
        startCountDown(
            timeLeft, family.seasonBuff->expireTime / 1000,
            {.formatTime = [](int64_t seconds) { return seconds > 0 ? AM::seasonTimeLeft(seconds) + "后失效" : ""; },
             .updatefunc =
                 [this](int64_t seconds) { setText("fRankTxt1", seconds > 0 ? "buff加成中" : "buff加成已失效"); }});
    }

    // --- The reward boxes of the week

    void showBoxes() {
        using Box = FanilyActivationInfoVo;
        const std::vector<Box>& boxes = own()->boxes;
        // The highest target is the full length of the bar. With targets of 50, 100 and 200, an
        // activity of 150 fills it to 75 percent, and 250 is cut to 200. Without boxes it stays 0,
        // which is checked before dividing.
        int64_t maxTarget = 0;
        for (const Box& box : boxes) maxTarget = std::max(maxTarget, box.target);
        // The layout has slots for kBoxes boxes. With fewer boxes, the remaining slots are left as
        // they are.
        for (int i = 0; i < std::min(kBoxes, int(boxes.size())); ++i) {
            const Box& box = boxes[size_t(i)];
            const std::string name = "taskRBtn" + std::to_string(i + 1);
            const ByName slot(node(name));
            // `locked` glows like `open`: as the tip in releaseBox() says, such a box only waits
            // for a contribution of the player. A `closed` box looks full but has no glow, lock or
            // dot.
            const bool glows = box.status == Box::locked || box.status == Box::open;
            slot.setText("target", std::to_string(box.target));
            slot.setPicture("box", box.status == Box::claimed ? "family/box-open" : "family/box-full");
            slot.setVisible("taskLock", box.status == Box::locked);
            slot.setVisible("dot", box.status == Box::open);
            auto eff = slot.node("eff");
            // Without this, each redraw would put another glow on top of the last.
            eff->removeChildren();
            if (glows) AM::addSpine(eff, "spine/family/baoxiangkaiqi");
            // The box is copied, because the model may replace its list before the touch. A
            // cancelled touch has to end the preview like a lifted finger, or it would stay open.
            node(name)->onTouch([this, i, box](TouchPhase phase, const Touch&) {
                if (phase == TouchPhase::began) pressBox(i, box);
                if (phase == TouchPhase::ended || phase == TouchPhase::cancelled) releaseBox(i, box);
            });
        }
        const int64_t activity = std::min(own()->family.activationWeekly, maxTarget);
        node<Bar>("taskExpProgress")->setPercent(maxTarget > 0 ? AM::percent(double(activity), double(maxTarget)) : 0);
    }
    // Only a `closed` box shows its content while it is held; the other states are answered on
    // release. `index` counts from 0, while the node names and the analytics count from 1, so
    // index 0 is "taskRBtn1".
    void pressBox(int index, const FanilyActivationInfoVo& box) {
        AM::playSound(TM::CLICK_BUT);
        if (box.status != FanilyActivationInfoVo::closed) return;
        Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(index + 1));
        Json items = Json::list();
        for (const ItemVO& item : box.items) items.push({{"itemId", item.itemId}, {"itemNum", item.itemNum}});
        // In world coordinates, because the popup converts the point into those of its own view.
        const Vec2 position = node("taskRBtn" + std::to_string(index + 1))->worldPoint({46, 104});
        preview_ = Panels::open("FamilyRewardShow",
                                {{"target", box.target}, {"items", items}, {"x", position.x}, {"y", position.y}}, this);
    }
    void releaseBox(int index, const FanilyActivationInfoVo& box) {
        using Box = FanilyActivationInfoVo;
        // Done before looking at the status: a redraw during the press may have brought a box with
        // a new status, and its preview must go in any case. The preview may also have been closed
        // already.
        if (::isValid(preview_)) preview_->remove();
        if (box.status == Box::locked) return TipMg::showTip("需要为当前家族做出至少1点贡献方可领取");
        if (box.status == Box::claimed) return TipMg::showTip("您已领取该奖励");
        if (box.status != Box::open) return;
        trackClick(boxClaimed);
        // The request counts the boxes from 1, like the node names.
        c2sFamilyActBoxRecv(index + 1);
    }

    // --- The members' rooms

    void showMembers() {
        const std::vector<FamilyMemberVO>& members = own()->members;
        UpdatePara para;
        if (!hasShownMembers_ && !members.empty()) {  // the player's own room is the lowest in view
            const auto self = std::ranges::find_if(members, &FamilyMemberVO::isPlayer);
            // With four rooms in view and the player at index 7, the list jumps to 7 + 1 - 4 = 4
            // and shows the rooms 4 to 7. At index 2 the result would be negative and becomes 0.
            // This happens only with the first members, so that a reload does not move a list the
            // player has scrolled.
            para.jumpTo = std::max(0, self == members.end() ? 0 : int(self - members.begin()) + 1 - kVisibleRooms);
            hasShownMembers_ = true;
        }
        members_.show(members, para);
        // Uses the opacity, because the layout would close the gap of an invisible node.
        for (int i = 1; i <= kVisibleRooms; ++i)
            node("free_" + std::to_string(i))->setOpacity(i > int(members.size()) ? 255 : 0);
        // Set after members_.show(), so that the rooms drawn by the first call still light up one
        // by one.
        hasLitLamps_ = true;
    }

    void showRoom(ListCell& cell, const FamilyMemberVO& member) {
        const FamilyMemberVO* self = own() ? own()->self() : nullptr;
        const bool isLeader = self && self->position == Pos::LEADER, isOwn = member.isPlayer();
        // The leader may dismiss everybody else. For others it depends on both positions, their
        // own and the member's. `self` is checked first, as it also guarantees that own() is set.
        const bool canDismiss =
            self && !isOwn &&
            (isLeader || own()->family.getFamilyDismissPermissionByTarget(self->position, member.position));
        showMember(cell, member, canDismiss);
        // The player's own room is never dark, whatever isOnline says.
        const bool isDark = !isOwn && !member.isOnline, isOnlyMember = own() && own()->members.size() <= 1;
        const char* room = cell.idx % 2 ? "family/room-mint" : "family/room-rose";
        if (isDark) room = "family/room-dusk";
        // The last match wins: the player's own room, then a dark one, then mint and rose by odd
        // and even index.
        if (isOwn) room = "family/room-own";
        cell.setPicture("room", room);
        for (const char* text : {"txt_nickname", "dailyText", "weeklyText", "levelText", "txt_rank"})
            cell.node<Text>(text)->setColor(isDark ? kDarkRoomTextColor : kRoomTextColor);
        for (const char* text : {"t1", "t2"})
            cell.node<Text>(text)->setColor(isDark ? kDarkRoomLabelColor : kRoomLabelColor);
        // The hash gives a member the same furniture at every redraw while the game runs, with no
        // need to store it. Results of 0 to 5 select the pictures 1 to 6; dark rooms use index 6,
        // which is picture 7.
        const size_t furniture = isDark ? kFurniture : std::hash<std::string>()(member.accid) % kFurniture;
        cell.setPicture("thing", "family/thing-" + std::to_string(furniture + 1));
        lightUp(cell, member.accid, isDark);
        cell.setVisible("stateText", !isOwn && member.isOnline);
        cell.setVisible("notText", isDark);
        // In the player's own room exactly one of these three buttons is visible: a leader with
        // other members can hand over, another member can quit, and somebody alone can only
        // dissolve the family. In other rooms all three are hidden.
        cell.setVisible("abdicateBtn", isOwn && isLeader && !isOnlyMember);
        cell.setVisible("quitBtn", isOwn && !isLeader && !isOnlyMember);
        cell.setVisible("outBtn", isOwn && isOnlyMember);
        enum ConfirmationText { dissolve = 10003, quit };
        cell.node("abdicateBtn")->onClick([] {
            if (MainScene::panel(MainScene::hall)) Panels::open("ChangeFamilyPos");
        });
        // The request is a plain function, and nothing of the cell is captured, so the question
        // does not depend on the room still being there. It is sent only on confirmation.
        auto confirmLeaving = [](ConfirmationText text, void (*request)()) {
            confirmFamilyAction(AM::formatText(AM::setLanguage(text), {SystemService::model.getFamilyQuitTime()}),
                                request);
        };
        cell.node("quitBtn")->onClick([confirmLeaving] { confirmLeaving(quit, c2sFamilyQuit); });
        cell.node("outBtn")->onClick([confirmLeaving] { confirmLeaving(dissolve, c2sFamilyDissLve); });
    }

    // Lights the lamp in the room of a member who has come online. When the screen opens, the lamps light up one after
    // the other.
    void lightUp(ListCell& cell, const std::string& accid, bool isDark) {
        auto dusk = cell.node("dusk");
        // The cell may still be running the lamp of the member it showed before, so it is reset
        // before any decision.
        dusk->stopActions();
        dusk->setVisible(false);
        if (isDark) litMembers_.erase(accid);
        // insert() reports false for a member whose lamp is already lit, so reloads and scrolling
        // do not repeat the effect. Going offline erases the accid above, and the next time online
        // lights the lamp again.
        if (isDark || !litMembers_.insert(accid).second) return;
        // On the first drawing, index 0 waits 0.12 seconds and index 3 waits 0.48; index 4 starts
        // again at 0.12. Later a lamp lights up without a delay.
        const double delay = hasLitLamps_ ? 0 : kLampInterval * (cell.idx % kVisibleRooms + 1);
        dusk->setVisible(true);
        dusk->setOpacity(255);
        // The dark layer covers the room during the wait, drops to 90, rises to 220 and then fades
        // out, which looks like a flickering lamp.
        dusk->run(Act::sequence(
            {Act::wait(delay), Act::fadeTo(0.05, 90), Act::fadeTo(0.1, 220), Act::fadeOut(0.15), Act::hide()}));
    }

    // --- The families' event

    void showEvent() {
        const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
        // A start time of 0 means that there are no event data, and the buttons stay as they are.
        if (!event.startTime) return;
        const int64_t now = PD::getServerTime_Sec();
        const bool open = event.showEnter(), notStarted = now < event.startTime;
        auto effect = node("zdyBtn/eff");
        effect->removeChildren();
        setVisible("btn_waiting", open && notStarted);
        setVisible("zdyBtn", open);
        // If showEnter() still holds after the end, the button remains and only the line with the
        // time disappears.
        setVisible("Node_zdy_cd", open && now < event.endTime);
        Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(kEventShownCode));
        if (!open) return;
        auto time = node<Text>("Text_time");
        // A countdown to the start may still be running from an earlier call and would overwrite
        // the period written below.
        stopCountDown(time);
        setText("Text_title", notStarted ? "开启倒计时：" : "活动时间：");
        if (notStarted) return startCountDown(time, event.startTime, {.formatType = 2});
        time->setText(AM::fmSystemTime3(event.startTime) + "-" + AM::fmSystemTime3(event.endTime));
        AM::addSpine(effect, "spine/family/icon_jiazudongyuan");
    }

    void showTotems() {
        // At least the first badge is shown, even with no active totem. For a count of 3, the
        // badges stand at 30, 60 and 90, and the strip is 130 + 2 * 30 = 190 wide.
        const int count = std::max(1, FamilyModel.zdyActivityInfo.getActiveTotemNum());
        auto strip = node("Image_totem");
        auto holder = node("Image_totem/eff");
        // showTierBadge() adds a badge without looking for an earlier one, so the old ones have to
        // be removed here.
        holder->removeChildren();
        for (int i = 1; i <= count; ++i) showTierBadge(holder, i, kTotemScale, Vec2{kTotemStep * i, 0});
        strip->setSize({kTotemWidth + kTotemStep * (count - 1), strip->height()});
        Layouts::refresh(*strip);
    }

    // --- The guide for new members: shop, tasks, chat

    void guide() {
        struct Step {
            const char *key, *button;
            int text, number;
            const char* voice;
            double tipY;
        };
        static constexpr Step kSteps[] = {{"familyGuide_2_", "shopBtn", 10055, 2, "family_join_guide2", 40},
                                          {"familyGuide_4_", "taskBtn", 10053, 4, "family_join_guide4", 40},
                                          {"familyGuide_6_", "btn_chat", 10051, 6, "family_join_guide6", -300}};
        // Needs both the rewards for a first joining and a family; otherwise no step is shown and
        // none is marked as done.
        if (!FM::Model::hasFirstJoinRewards() || !PD::ownFamily()) return;
        for (const Step& step : kSteps) {
            // One call shows at most one step, the first that is still due. With the shop's step
            // done, the next call points at the tasks. The account's id is added to the keys when
            // the flag is read and stored.
            if (!isFamilyGuideDue(step.key)) continue;
            return showFamilyGuide(this,
                                   {.key = step.key,
                                    .text = AM::setLanguage(step.text),
                                    .voice = step.voice,
                                    .ended = [number = step.number] { finishGuide(number); }},
                                   pointingAt(node(step.button), true, {0, step.tipY}));
        }
    }

    // Except for fromHall_, each flag turns true once and stays so while the screen is open: the
    // first jump to the player's room, the first filling of the bar and the first lighting of the
    // lamps.
    bool fromHall_, hasShownMembers_ = false, hasShownExp_ = false, hasLitLamps_ = false;
    std::set<std::string> litMembers_;  // accids of the members shown as online
    ListOf<FamilyMemberVO> members_;
    // Weak, because the preview can be closed without this screen's doing; releaseBox() checks it
    // before removing it.
    Weak<Node> preview_;
};

// The opener decides through "fromHall" whether the guide starts by itself.
Panels::Entry entry("FamilyMainPanel", [](const Json& para) { return make<FamilyMainPanel>(para["fromHall"].flag()); });
}  // namespace
