// The family's house: who is in it and at home, what all have done this week, and the doors to everything else of families.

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
constexpr int kInView = 4;  // rooms
constexpr int kBoxes = 5, kFullest = 98, kEventShown = 6, kBoxClaimed = 10;
constexpr double kNotice = 252, kNoticeBeside = 166;  // its width, alone and beside a button
constexpr int kNoticeLines = 4;                       // so many have room on its plate; more run on as one text
constexpr double kAbove = 713, kAlone = 697;          // the buff's first line, over another or alone
constexpr double kLampInterval = 0.12;                // seconds from one lamp to the next
constexpr double kTotemStep = 30, kTotemScale = 0.32, kTotemWide = 130;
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
constexpr Color kDark{107, 58, 34}, kSoft{122, 69, 38}, kMoonlit{255, 255, 255}, kMoonlitSoft{227, 220, 255};
constexpr size_t kThings = 6;  // that stand in the rooms, and a bed

// The doors: what a tap counts as, and where it leads.
struct Door {
    const char* button;
    int clickCode;
    const char* panel;
    int red = 0;
};
constexpr Door kDoors[] = {{"settingBtn", 1, "FamilyPosSettting", RedMgr::ID_100302},
                           {"attBtn", 3, "FamilyAttributeBonus"},
                           {"seasonBtn", 4, "RankFamilyRewardPanel"},
                           {"rankBtn", 5, "RankPanel"},
                           {"shopBtn", 6, "ItemShopPanel", RedMgr::ID_100304},
                           {"taskBtn", 7, "FamilyTaskPanel", RedMgr::ID_100305}};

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
        buildDoors();
        members_.build(
            {.host = node("tabViewNode"), .layout = "family/familyMemberTemplate.csb", .gap = {0, 6}, .muted = true},
            [this](ListCell& cell, const FamilyMemberVO& member) { showRoom(cell, member); });
        if (auto* list = members_.list().get()) list->table().setBounce(false);
        listenToEvents();
        every(kReloadSeconds, [](double) { c2sFamilyMyFamily(); });
        onOutdated([this] { c2sFamilyMyFamily(), c2sFamilyActivityInfo(); });
        c2sFamilyMyFamily();
        c2sFamilyActivityInfo();
        showEvent();
        showAll();
        if (fromHall_) after(kGuideDelay, [this] { guide(); });
    }

private:
    static void trackClick(int what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(what)); }
    static const MySelfFamilyVo* own() { return FamilyModel.getMyFamilyVo(); }

    void buildDoors() {
        for (const Door& door : kDoors) {
            if (door.red) RedMgr::Register(door.red, node(door.button)->find("dot"));
            onTap(door.button, [this, door] { open(door); });
        }
        RedMgr::Register(RedMgr::ID_100303, node("joinBtn")->find("dot"));
        RedMgr::Register(RedMgr::ID_100306, node("taskRewardBtn")->find("dot"));
        onTap("joinBtn", [this] {
            trackClick(2);
            if (canReview()) Panels::open("FamilyApplyForList", {}, this);
        });
        onTap("taskRewardBtn", [] {
            trackClick(9);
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
            trackClick(1);
            Panels::open("ChangeFamilySetting", {}, this);
        });
        onTap("descBtn", [this] { Panels::open("ChangeFamilyNotice", {}, this); });
        onTap("ruleBtn", [this] { showRules(this, "家族规则", AM::setLanguage(rules)); });
        onTap("zdyBtn", [this] {
            trackClick(13);
            FM::enterZdy(this);
        });
        onTap("Image_totem", [this] {
            trackClick(14);
            Panels::open("FamilyZdyTotemPanel", {}, this);
        });
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
    }

    void open(const Door& door) {
        trackClick(door.clickCode);
        Json para;
        switch (door.clickCode) {
            case 1:
                RedService::c2sRedOperate(RedMgr::ID_100302);
                break;
            case 3:
                Machine::trackPage(kBuffPage, GPD::TYPE_SHOW);
                break;
            case 4:
                Machine::trackPage(kSeasonPage, GPD::TYPE_SHOW, "1");
                break;
            case 5:  // the families, in this season
                para = {{"board", 2}, {"scope", 1}, {"period", 5}};
        }
        Panels::open(door.panel, para, this);
    }

    void listenToEvents() {
        listen(FM::MMFAMILY_UPDATE, [this] { showAll(); });
        listen(FM::MYFAMILACTBOXUPDATE, [this] { showAll(); });
        listen(FM::ZDY_GET_ACTIVITY_INFO, [this] { showEvent(); });
        listen(FM::CHECK_FAMILY_GUIDE, [this] { guide(); });
        listen(FM::FAMILY_OUT, [this] { close(); });
        auto answered = [this](int message, std::string tip, bool leaves = false) {
            listen(TM::getID(message), [this, tip, leaves] {
                TipMg::showTip(tip);
                if (!leaves) return c2sFamilyMyFamily();
                FM::clearFamilyCacheData();
                close();
            });
        };
        answered(Messages::FAMILY_LEADER_ABDICATE, AM::setLanguage(handedOver));
        answered(Messages::FAMILY_NOTICE, AM::setLanguage(noticeDone));
        answered(Messages::FAMILY_POSITION_SETTING, "职位修改成功");
        answered(Messages::FAMILY_PERMISSION_SETTING, AM::setLanguage(rightsDone));
        answered(Messages::FAMILY_QUIT, AM::setLanguage(quitDone), true);
        answered(Messages::FAMILY_DISSOLVE, AM::setLanguage(dissolved), true);
        answered(Messages::FAMILY_KICK_OUT, AM::setLanguage(dismissed));
        listen(TM::getID(Messages::FAMILY_KICK_OUT), [] { Events::dispatch(TM::UPDATE_REMOVE_USERINFO); });
    }

    // The leader sees the requests in any case; the others when there is something to decide, and they may.
    static bool canReview() {
        const FamilyMemberVO* self = own() ? own()->self() : nullptr;
        if (!self || self->position == Pos::LEADER) return true;
        if (own()->family.isAgree && own()->family.getFamilyJoinPermission(self->position)) return true;
        TipMg::showTip(own()->family.isAgree ? "无权限审批" : "无需审批");
        return false;
    }

    // --- What is shown. Without a family record, as after a lost connection, the last drawing stays.

    void showAll() {
        if (!own()) return;
        const FamilyInfoVO& family = own()->family;
        if (!own()->firstAccessTips.empty()) FM::showTips(own()->firstAccessTips);
        if (const FamilyMemberVO* self = own()->self()) {
            for (const char* button : {"settingBtn", "changeBtn", "descBtn"})
                setVisible(button, self->position == Pos::LEADER);
            setVisible("joinBtn", self->position != Pos::MEMBER);
        }
        showMembers();
        c2sFamilyLevelConfig(family.familyGrade);
        setText("bg/name", family.familyName);
        setText("bg/level", "Lv." + std::to_string(family.familyGrade));
        auto notice = node<Text>("notice");
        notice->setSize({node("descBtn")->visible() ? kNoticeBeside : kNotice, notice->height()});
        notice->setText(family.notice);
        if (notice->lineCount() > kNoticeLines) {
            std::string words = family.notice;
            std::ranges::replace(words, '\n', ' ');
            notice->setText(words);
        }
        showFamilyIcon(node("familyIcon"), FM::getFamilyStyle(family.styles));
        showExperience(family);
        showBuff(family);
        showBoxes();
        showTotems();
    }

    void showExperience(const FamilyInfoVO& family) {
        const int64_t done = std::min(family.currExp, family.maxExp);
        const bool top = family.familyGrade >= SystemService::model.getFamilyMaxLevel();
        const double percent = top ? 100 : family.maxExp > 0 ? AM::percent(double(done), double(family.maxExp)) : 0;
        setText("exp", top ? AM::setLanguage(topLevel) : std::to_string(done) + "/" + std::to_string(family.maxExp));
        auto bar = node<Bar>("expBar");
        const double shown = std::min<double>(percent, kFullest);
        if (shown > bar->percent() && filled_) {
            bar->animateTo(shown, 0.6);
            layTile(*bar, shown);
        } else {
            bar->setPercent(shown);
        }
        filled_ = true;
    }

    // New experience is a tile on the roof.
    static void layTile(Node& bar, double percent) {
        constexpr double kHigh = 90, kFalls = 0.45, kStays = 0.5, kFades = 0.3;
        const Vec2 end{bar.width() * percent / 100, bar.height() / 2};
        auto tile = make<Image>("family/tile");
        tile->setPosition({end.x, end.y + kHigh});
        tile->run(Act::sequence({Act::ease(Ease::bounceOut, Act::moveTo(kFalls, end)), Act::wait(kStays),
                                 Act::fadeOut(kFades), Act::removeSelf()}));
        bar.addChild(tile);
    }

    void showBuff(const FamilyInfoVO& family) {
        auto left = node<Text>("fRankTxt2");
        stopCountDown(left);
        left->setText("");
        node("fRankTxt1")->setY(family.seasonBuff ? kAbove : kAlone);
        if (!family.seasonBuff) return setText("fRankTxt1", "未获得buff的加成");
        startCountDown(
            left, family.seasonBuff->expireTime / 1000,
            {.words = [](int64_t s) { return s > 0 ? AM::seasonTimeLeft(s) + "后失效" : ""; },
             .updatefunc = [this](int64_t s) { setText("fRankTxt1", s > 0 ? "buff加成中" : "buff加成已失效"); }});
    }

    // --- The week's boxes

    void showBoxes() {
        using Box = FanilyActivationInfoVo;
        const std::vector<Box>& boxes = own()->boxes;
        int64_t most = 0;
        for (const Box& box : boxes) most = std::max(most, box.target);
        for (int i = 0; i < std::min(kBoxes, int(boxes.size())); ++i) {
            const Box& box = boxes[size_t(i)];
            const std::string name = "taskRBtn" + std::to_string(i + 1);
            const ByName slot(node(name));
            const bool glows = box.status == Box::locked || box.status == Box::open;
            slot.setText("target", std::to_string(box.target));
            slot.setPicture("box", box.status == Box::claimed ? "family/box-open" : "family/box-full");
            slot.setVisible("taskLock", box.status == Box::locked);
            slot.setVisible("dot", box.status == Box::open);
            auto eff = slot.node("eff");
            eff->removeChildren();
            if (glows) AM::addSpine(eff, "spine/family/baoxiangkaiqi");
            node(name)->onTouch([this, i, box](TouchPhase phase, const Touch&) {
                if (phase == TouchPhase::began) pressBox(i, box);
                if (phase == TouchPhase::ended || phase == TouchPhase::cancelled) leaveBox(i, box);
            });
        }
        const int64_t done = std::min(own()->family.activationWeekly, most);
        node<Bar>("taskExpProgress")->setPercent(most > 0 ? AM::percent(double(done), double(most)) : 0);
    }
    void pressBox(int index, const FanilyActivationInfoVo& box) {
        AM::playSound(TM::CLICK_BUT);
        if (box.status != FanilyActivationInfoVo::closed) return;
        Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(index + 1));
        Json items = Json::list();
        for (const ItemVO& item : box.items) items.push({{"itemId", item.itemId}, {"itemNum", item.itemNum}});
        const Vec2 at = node("taskRBtn" + std::to_string(index + 1))->worldPoint({46, 104});
        preview_ = Panels::open("FamilyRewardShow",
                                {{"target", box.target}, {"items", items}, {"x", at.x}, {"y", at.y}}, this);
    }
    void leaveBox(int index, const FanilyActivationInfoVo& box) {
        using Box = FanilyActivationInfoVo;
        if (::isValid(preview_)) preview_->remove();
        if (box.status == Box::locked) return TipMg::showTip("需要为当前家族做出至少1点贡献方可领取");
        if (box.status == Box::claimed) return TipMg::showTip("您已领取该奖励");
        if (box.status != Box::open) return;
        trackClick(kBoxClaimed);
        c2sFamilyActBoxRecv(index + 1);
    }

    // --- The rooms

    void showMembers() {
        const std::vector<FamilyMemberVO>& all = own()->members;
        UpdatePara para;
        if (!listed_ && !all.empty()) {  // one's own room is the lowest in view
            const auto self = std::ranges::find_if(all, &FamilyMemberVO::own);
            para.jumpTo = std::max(0, self == all.end() ? 0 : int(self - all.begin()) + 1 - kInView);
            listed_ = true;
        }
        members_.show(all, para);
        for (int i = 1; i <= kInView; ++i)  // hidden ones would leave their places to the others
            node("free_" + std::to_string(i))->setOpacity(i > int(all.size()) ? 255 : 0);
        lampsOn_ = true;
    }

    void showRoom(ListCell& cell, const FamilyMemberVO& member) {
        const FamilyMemberVO* self = own() ? own()->self() : nullptr;
        const bool leads = self && self->position == Pos::LEADER, mine = member.own();
        const bool mayDismiss =
            self && !mine &&
            (leads || own()->family.getFamilyDismissPermissionByTarget(self->position, member.position));
        showMember(cell, member, mayDismiss);
        const bool dark = !mine && !member.isOnline, alone = own() && own()->members.size() <= 1;
        cell.setPicture("room", mine           ? "family/room-own"
                                : dark         ? "family/room-dusk"
                                : cell.idx % 2 ? "family/room-mint"
                                               : "family/room-rose");
        for (const char* text : {"txt_nickname", "dailyText", "weeklyText", "levelText", "txt_rank"})
            cell.node<Text>(text)->setColor(dark ? kMoonlit : kDark);
        for (const char* text : {"t1", "t2"}) cell.node<Text>(text)->setColor(dark ? kMoonlitSoft : kSoft);
        const size_t thing = dark ? kThings : std::hash<std::string>()(member.accid) % kThings;
        cell.setPicture("thing", "family/thing-" + std::to_string(thing + 1));
        lightUp(cell, member.accid, dark);
        cell.setVisible("stateText", !mine && member.isOnline);
        cell.setVisible("notText", dark);
        cell.setVisible("abdicateBtn", mine && leads && !alone);
        cell.setVisible("quitBtn", mine && !leads && !alone);
        cell.setVisible("outBtn", mine && alone);
        enum Questions { dissolve = 10003, quit };
        cell.node("abdicateBtn")->onClick([] {
            if (MainScene::panel(MainScene::hall)) Panels::open("ChangeFamilyPos");
        });
        auto leave = [](Questions question, void (*request)()) {
            confirmFamilyAction(AM::formatText(AM::setLanguage(question), {SystemService::model.getFamilyQuitTime()}),
                                request);
        };
        cell.node("quitBtn")->onClick([leave] { leave(quit, c2sFamilyQuit); });
        cell.node("outBtn")->onClick([leave] { leave(dissolve, c2sFamilyDissLve); });
    }

    // Where somebody has come home, the lamp flickers and is on.
    void lightUp(ListCell& cell, const std::string& accid, bool dark) {
        auto dusk = cell.node("dusk");
        dusk->stopActions();
        dusk->setVisible(false);
        if (dark) lit_.erase(accid);
        if (dark || !lit_.insert(accid).second) return;
        const double waits = lampsOn_ ? 0 : kLampInterval * (cell.idx % kInView + 1);
        dusk->setVisible(true);
        dusk->setOpacity(255);
        dusk->run(Act::sequence(
            {Act::wait(waits), Act::fadeTo(0.05, 90), Act::fadeTo(0.1, 220), Act::fadeOut(0.15), Act::hide()}));
    }

    // --- The event

    void showEvent() {
        const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
        if (!event.startTime) return;
        const int64_t now = PD::getServerTime_Sec();
        const bool open = event.showEnter(), waits = now < event.startTime;
        auto effect = node("zdyBtn/eff");
        effect->removeChildren();
        setVisible("btn_waiting", open && waits);
        setVisible("zdyBtn", open);
        setVisible("Node_zdy_cd", open && now < event.endTime);
        Machine::trackPage(kPage, GPD::TYPE_SHOW, std::to_string(kEventShown));
        if (!open) return;
        auto time = node<Text>("Text_time");
        stopCountDown(time);
        setText("Text_title", waits ? "开启倒计时：" : "活动时间：");
        if (waits) return startCountDown(time, event.startTime, {.formatType = 2});
        time->setText(AM::fmSystemTime3(event.startTime) + "-" + AM::fmSystemTime3(event.endTime));
        AM::addSpine(effect, "spine/family/icon_jiazudongyuan");
    }

    void showTotems() {
        const int count = std::max(1, FamilyModel.zdyActivityInfo.getActiveTotemNum());
        auto strip = node("Image_totem");
        auto holder = node("Image_totem/eff");
        holder->removeChildren();
        for (int i = 1; i <= count; ++i) showTierBadge(holder, i, kTotemScale, Vec2{kTotemStep * i, 0});
        strip->setSize({kTotemWide + kTotemStep * (count - 1), strip->height()});
        Layouts::refresh(*strip);
    }

    // --- The guide for those who have just joined: shop, tasks, chat

    void guide() {
        struct Step {
            const char *key, *button;
            int text, number;
            const char* voice;
            double tip;
        };
        static constexpr Step kSteps[] = {{"familyGuide_2_", "shopBtn", 10055, 2, "family_join_guide2", 40},
                                          {"familyGuide_4_", "taskBtn", 10053, 4, "family_join_guide4", 40},
                                          {"familyGuide_6_", "btn_chat", 10051, 6, "family_join_guide6", -300}};
        if (!FM::Model::hasFirstJoinRewards() || !PD::ownFamily()) return;
        for (const Step& step : kSteps) {
            if (!isFamilyGuideDue(step.key)) continue;
            return showFamilyGuide(this,
                                   {.key = step.key,
                                    .text = AM::setLanguage(step.text),
                                    .voice = step.voice,
                                    .ended = [number = step.number] { finishGuide(number); }},
                                   pointingAt(node(step.button), true, {0, step.tip}));
        }
    }

    bool fromHall_, listed_ = false, filled_ = false, lampsOn_ = false;
    std::set<std::string> lit_;  // whose lamps are on
    ListOf<FamilyMemberVO> members_;
    Weak<Node> preview_;
};

Panels::Entry entry("FamilyMainPanel", [](const Json& para) { return make<FamilyMainPanel>(para["fromHall"].flag()); });
}  // namespace
