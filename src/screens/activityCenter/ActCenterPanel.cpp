/*
 * Shows the running activities as a list of tabs and the page of the chosen one beside it.
 * requestActivities sends two requests. Once both are answered, updateDataList reads the red dots,
 * builds the tabs and their rows, and either keeps the open page or opens one through clickLeft
 * and addFrame. Later changes, such as a new day or an ended activity, take the same path again.
 * dots_ is filled from PD::activityTips and goes back there in onExit, so the hall and the centre
 * share the dots.
 */
#include "src/screens/activityCenter/ActCenterPanel.h"

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// Distances in the list: between two tabs, from the top to the middle of the first tab, and below the last tab.
constexpr double kTabStep = 110, kFirstTabDepth = 67, kSpaceBelow = 20;
// Titles fade out near the upper end of the list: where they are invisible, and over which distance they fade.
constexpr double kFadeEnd = 6, kFadeRange = 24;
// If the safe area starts at 44, the tabs move right by 34. Up to 10 they don't move at all,
// because onEnter cuts negative results off at 0.
constexpr double kNotchOverlap = 10;  // how far the tabs may reach into the margin beside a notch
constexpr double kGuideDelay = 0.3, kSlideSeconds = 0.25;
constexpr double kDotOverlap = 10, kDotOverlapAtBracket = 20;  // how far a red dot covers the end of its title
constexpr int64_t kNoActivity = -1;
// The activity centre's button in the hall shows the red dots up to 7 and from 16 on.
constexpr int kRedDotSlots = 18, kLastEarlyHallSlot = 7, kFirstLateHallSlot = 16;
// storeRedDots keeps the dots only for these kinds, besides the gold draw and the dress value.
// Each must have a red dot slot in the table of kinds.
constexpr int kStoredDotKinds[] = {ActKind::payDaily, ActKind::payAll,    ActKind::payOnceDaily,
                                   ActKind::payOnce,  ActKind::costDaily, ActKind::costAll};
constexpr int kPaysMoney = 1;  // `type` of the ticket draws that pay in money

// Returns whether the centre can be opened at this kind of activity. For the others, it opens at the first tab.
bool isSelectable(int type) {
    // The range check relies on the numeric order of the ActKind constants, so a kind that is
    // numbered between turntable and follow becomes selectable by itself.
    return type == ActKind::goldDraw || type == ActKind::dressValue ||
           (type >= ActKind::turntable && type <= ActKind::follow && type != ActKind::rankCloud);
}
bool inTimeShop(int type) { return type >= ActKind::timeSkins && type <= ActKind::timePendants; }

// For activities whose page has several tabs of its own: one set flag is enough for the dot. An
// empty list gives no dot.
bool anyFlagSet(const Json& flags) {
    return std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); });
}

// Reports that the page of a tab was shown or closed.
void trackTabPage(int type, const std::string& what) {
    // Kinds without an analytics page (0 in the table), such as the time shop, report nothing.
    const ActKind* kind = actKind(type);
    const bool closed = what == GPD::TYPE_CLOSE;
    if (!kind || !kind->analyticsPage) return;
    auto paysMoney = [type] {
        const Activity* activity = PD::getActivityByTypeData2(type);
        return activity && activity->data["type"].integer() == kPaysMoney;
    };
    // A case that breaks goes on to the common report at the end, and one that returns has
    // reported all it needs.
    switch (type) {
        case ActKind::turntable:
            // Showing this page counts as a click on its first part too, in addition to the common
            // report below.
            if (!closed) Machine::trackPage(kind->analyticsPage, GPD::TYPE_CLICK, "1");
            break;
        case ActKind::rewardLadders:
            // This page has three tabs of its own with consecutive numbers: 1602600, 1602601 and
            // 1602602. Showing it reports only the first, closing it reports all three.
            for (int tab : {0, 1, 2})
                if (closed || tab == 0) Machine::trackPage(kind->analyticsPage + tab, what);
            return;
        case ActKind::timeCabin:
            if (closed) return;
            break;
        case ActKind::rankCloud:  // these two pages report themselves that they are shown
        case ActKind::skinBlack:
            if (!closed) return;
            break;
        case ActKind::playGame:
            return Machine::trackPage(paysMoney() ? 1619001 : kind->analyticsPage, what);
        case ActKind::follow:
            return Machine::trackPage(paysMoney() ? 1618001 : kind->analyticsPage, what);
    }
    Machine::trackPage(kind->analyticsPage, what);
}

Panels::Entry entry("ActCenterPanel", [](const Json& para) { return make<ActCenterPanel>(para); });
}  // namespace

void ActCenterPanel::onEnter() {
    using Lock = PD::funcLockStateEnums;
    // The state is set at once and not after the guide, so that the guide is started on the first
    // visit only.
    const bool firstTime = PD::getFuncState(PD::funcEnums::ActActiveCenter) < Lock::End;
    if (firstTime) PD::setFuncState(PD::funcEnums::ActActiveCenter, Lock::End);
    load("actCenter/actCenter.csb");
    // The view stays hidden until showFilled, which runs when both requests have been answered.
    // Otherwise the list would be seen without tabs.
    hideUntilFilled(view());
    popPanel_ = add<Node>();
    popPanel_->setAnchor({0, 0});
    popPanel_->setSize(Stage::size());
    AM::setPos(node("top"), {-1, 1});
    AM::setPos(node("side"), {-1, -1});
    AM::setSize(node("shade"), 2);
    // The list grows by the margin above and below the design area: a margin of 40 makes it 80
    // higher. All sizes that depend on its height, as in showLeft, must be read after this.
    auto list = node("scroll_left");
    const double extra = 2 * Stage::marginBeyondDesign().height,
                 notchMargin = std::max(0.0, Stage::safeArea().x - kNotchOverlap);
    list->setSize({list->width(), list->height() + extra});
    for (const char* part : {"side", "top"}) node(part)->setX(node(part)->x() + notchMargin);
    // The row serves as a template that showLeft clones. It has no parent after this, so itemLeft_
    // must hold it.
    itemLeft_ = node("itemLeft")->detach();
    // The light isn't a child of the list, so it has to be moved whenever the list scrolls.
    node<ScrollView>("scroll_left")->onScroll([this](ScrollView::Event event) {
        if (event == ScrollView::Event::moved) moveLight(false);
    });
    onTap("closeBtn", [this] { leave(); });
    onTap("again/btn_go", [this] {
        setVisible("again", false);
        if (auto* page = dynamic_cast<ActPage*>(tabs_[selIndex_].page)) page->reload();
    });
    // Pages send this through ActPage::showDot. Slot 0 stands for a kind without a dot and is
    // ignored like everything else outside 1 to 18.
    listen(TM::UPDATE_ACTCENTER_REDPOINT, [this](const Event& event) {
        const int slot = int(event.value["index"].integer());
        if (slot >= 1 && slot <= kRedDotSlots) showDot(slot, event.value["show"].flag());
    });
    // clickLeft ignores the request if the gold draw is open already.
    listen(TM::UPDATE_ACTIVECENTER_GOTO_COINCHARGE, [this] {
        const auto found = std::ranges::find(tabs_, int(ActKind::goldDraw), &Tab::type);
        if (found != tabs_.end()) clickLeft(size_t(found - tabs_.begin()));
    });

    listen(TM::NEW_DAY, [this] { requestActivities(false); });
    requestActivities(true);
    if (firstTime) after(kGuideDelay, [this] { guide(); });
}

void ActCenterPanel::onActivityEnded(int64_t activity) {
    // The id is kept for as long as the centre exists, because the next list from the server may
    // still contain the activity as running. The tab goes at once, without waiting for that list.
    endedActivities_.insert(activity);
    updateDataList();
    requestActivities(false);
}

void ActCenterPanel::requestActivities(bool withAnimi) {
    // Both callbacks hold copies of this function, but the copies share one counter, so the second
    // answer triggers the rebuild, whichever request it belongs to. A failed reply counts too; the
    // tabs are then built from the data that is already there. Each call has its own counter, so
    // overlapping calls don't disturb each other.
    auto onAnswered = [this, pending = std::make_shared<int>(2)] {
        if (--*pending > 0) return;
        loaded_ = true;
        updateDataList();
        showFilled(view());
    };
    Machine::requestMsg("limited_activity_tips", {},
                        ifValid(this,
                                [onAnswered](const Reply& reply) {
                                    // Without usable tips, the former ones stay in use.
                                    const Json& tips = reply.data()["carnivalSeasonTips"];
                                    if (tips.isObject()) PD::activityTips = tips;
                                    onAnswered();
                                }),
                        {.withAnimi = withAnimi});
    Machine::requestMsg("activity_activity_list", {},
                        ifValid(this,
                                [this, onAnswered](const Reply& reply) {
                                    if (reply.ok()) PD::setActivityData2(reply.data()["temporaryActivities"]);
                                    // A new list replaces the old marks, so the activities that
                                    // ended during this visit are marked again before the tabs are
                                    // built.
                                    for (int64_t id : endedActivities_) PD::setActivityData2End(id);
                                    onAnswered();
                                }),
                        {.withAnimi = withAnimi});
}

// Pages change the dots while the centre is open, so they are stored as late as possible.
void ActCenterPanel::onExit() { storeRedDots(); }

void ActCenterPanel::guide() {
    if (GameGuidePanel* panel =
            AM::createGuide({.parent = popPanel_, .showFade = true, .noTargetTipStr = LG::actCenter::firstTip}))
        panel->setName("FirstInGuidePanel");
}

void ActCenterPanel::setTouchShow(bool show) { setVisible("touchBtn", show); }
bool ActCenterPanel::isTouchBlocked() const { return node("touchBtn")->visible(); }
// A reply may reach a page after the player has chosen another tab. It must not change the button
// of the page that is open now.
void ActCenterPanel::showReloadButton(const BaseGame* page, bool on) {
    if (selIndex_ < tabs_.size() && tabs_[selIndex_].page == page) setVisible("again", on);
}

// --- The tabs

void ActCenterPanel::updateDataList() {
    // Taken before findTabs replaces tabs_. That call may remove the page, so afterwards the
    // pointer is only compared and never followed.
    const BaseGame* openPage = selIndex_ < tabs_.size() ? tabs_[selIndex_].page : nullptr;
    readRedDots();
    findTabs();
    // Tabs that were never chosen have no page either, so without the check for null the first of
    // them would match when nothing is open.
    const auto openTab =
        std::ranges::find_if(tabs_, [openPage](const Tab& tab) { return openPage && tab.page == openPage; });
    if (openTab != tabs_.end()) {
        // The open page stays as it is: only its index may have changed, and the rows are new.
        // clickLeft isn't used here, since it would report the page as shown again and play the
        // animation.
        selIndex_ = size_t(openTab - tabs_.begin());
        showLeft();
        for (size_t i = 0; i < tabs_.size(); ++i) showTab(i);
        bringIntoView(*tabs_[selIndex_].node);
        return moveLight(false);
    }
    setTouchShow(false);  // a removed page can't do this itself any more
    // Reached at the first build and whenever the open page has gone. If the wanted kind isn't
    // listed, the index stays, so the tab that moved up into the gap is chosen.
    if (selType_.isSet()) {
        const int type = int(selType_.integer());
        const auto found = std::ranges::find(tabs_, type, &Tab::type);
        if (isSelectable(type) && found != tabs_.end()) selIndex_ = size_t(found - tabs_.begin());
    } else {
        selIndex_ = 0;
    }
    // findTabs leaves at least the gold draw and the dress value, so size() - 1 can't wrap around.
    selIndex_ = std::min(selIndex_, tabs_.size() - 1);
    showLeft();
    // `first` is needed because the index equals selIndex_ already, which clickLeft would
    // otherwise take for a tap on the open tab.
    clickLeft(selIndex_, true);
}

// Lists the tabs in the server's order. The shops of the time shop share one tab, in the place of the last shop. The
// gold draw and the dress value always have a tab. Tabs that existed before keep their pages.
void ActCenterPanel::findTabs() {
    const std::vector<Tab> oldTabs = std::exchange(tabs_, {});
    bool hasLimited = false, hasShop = false;
    // Runs backwards and inserts at the front, which restores the server's order. For the list A,
    // shop, B, shop, the last shop makes the tab, B and A go before it and the other shop is
    // skipped: A, B, time shop.
    for (size_t i = PD::activityData2.size(); i-- > 0;) {
        const Activity& activity = PD::activityData2[i];
        const int type = activity.actType;
        // Kinds missing from the table are left out here. The rest of the class relies on this and
        // uses actKind(tab.type) without a check for null.
        if (!activity.onoff || !actKind(type)) continue;
        hasLimited |= type == ActKind::limited;
        if (type == ActKind::timePacks) {
            PD::setActivityData2End(activity.activity_id);
        } else if (!inTimeShop(type)) {
            tabs_.insert(tabs_.begin(), {type, activity.activity_id, activity.title});
        } else if (!hasShop) {
            hasShop = true;
            tabs_.insert(tabs_.begin(), {ActKind::timeShop, kNoActivity, LG::actCenter::timeShop});
        }
    }
    // The limited activity may also come from PD::activityData, apart from the list. It gets the
    // first place, unless the list has a running one.
    if (PD::activityData.onoff && !hasLimited)
        tabs_.insert(tabs_.begin(), {ActKind::limited, PD::activityData.actId, PD::activityData.title});
    tabs_.push_back({ActKind::goldDraw, kNoActivity, LG::actCenter::goldDraw});
    tabs_.push_back({ActKind::dressValue, kNoActivity, LG::actCenter::dressValue});
    // A page moves to its new tab if both type and id are the same; a changed title doesn't
    // matter. Tabs without an activity share the id -1, so for them the type decides. Pages that
    // find no tab leave the scene.
    for (const Tab& old : oldTabs) {
        const auto same =
            std::ranges::find_if(tabs_, [&old](const Tab& tab) { return tab.type == old.type && tab.id == old.id; });
        if (same != tabs_.end()) same->page = old.page;
        else if (old.page) old.page->remove();
    }
}

void ActCenterPanel::showLeft() {
    auto list = node<ScrollView>("scroll_left");
    list->removeChildren();
    // 8 tabs need 8 * 110 + 20 = 900. In a list 600 high they can be dragged, and the first rows
    // lie at y = 833 and 723, since y counts from the bottom. 5 tabs need 570: the inner height
    // stays 600, so that the rows still start at the top, and dragging is off.
    const double tabsHeight = double(tabs_.size()) * kTabStep + kSpaceBelow,
                 innerHeight = std::max(tabsHeight, list->height());
    list->setInnerSize({list->width(), innerHeight});
    list->setDraggable(tabsHeight > list->height());
    for (size_t i = 0; i < tabs_.size(); ++i) {
        Tab& tab = tabs_[i];
        Ref<Node> row = itemLeft_->clone();
        tab.node = row.get();
        row->setTag(int(i));
        row->setName("tab_" + std::to_string(i + 1));
        row->setPosition({list->width() / 2, innerHeight - kFirstTabDepth - double(i) * kTabStep});
        list->addChild(row);
        const ActKind* kind = actKind(tab.type);
        const ByName view(row);
        for (const char* state : {"dian", "sel"}) {
            view.setText(state + std::string("/name"), tab.title);
            view.setPicture(state + std::string("/sign"), std::string("centre/sign-") + kind->tabIcon);
        }
        auto title = view.node<Text>("dian/name");
        // Half of the width at which the title is seen. A title 160 wide, shrunk to 0.75, gives
        // 60; in a row 220 wide the dot then lies at 110 + 60 - 10 = 160. A scale above 1 counts
        // as 1.
        const double titleEnd = std::min(title->width(), title->width() * title->scaleX()) / 2;
        view.node("redpoint")
            ->setX(row->width() / 2 + titleEnd -
                   (tab.title.find("【") != std::string::npos ? kDotOverlapAtBracket : kDotOverlap));
        // The index stays right because the rows are built anew whenever tabs_ changes.
        view.onTap("touch", [this, i] { clickLeft(i); });
        if (kind->redDotSlot) showDot(kind->redDotSlot, dots_[kind->redDotSlot]);
    }
    // Both ways through updateDataList call bringIntoView after this, which scrolls to the chosen
    // tab if necessary.
    list->setPercent({0, 0});
}

void ActCenterPanel::clickLeft(size_t index, bool first) {
    // A tap on the open tab does nothing. `first` lets updateDataList open the page although the
    // index is the same.
    if (index >= tabs_.size() || (index == selIndex_ && !first)) return;
    selIndex_ = index;
    setVisible("again", false);
    for (size_t i = 0; i < tabs_.size(); ++i) showTab(i);
    Tab& chosen = tabs_[index];
    // Scrolling comes before moveLight, which computes its target from the list's offset.
    bringIntoView(*chosen.node);
    moveLight(!first);
    auto sel = ByName(chosen.node).node("sel");
    sel->setScale(0.9);
    sel->run(Act::ease(Ease::backOut, Act::scaleTo(kSlideSeconds, 1)));
    addFrame(chosen);
    trackTabPage(chosen.type, GPD::TYPE_SHOW);
    // Runs after addFrame, so that it covers a page that was just created. Node:: is needed
    // because the pages' own setVisible takes the name of a part.
    for (size_t i = 0; i < tabs_.size(); ++i)
        if (tabs_[i].page) tabs_[i].page->Node::setVisible(i == index);
}

void ActCenterPanel::bringIntoView(const Node& tab) {
    auto list = node<ScrollView>("scroll_left");
    // The tab's y plus the offset is its height within the visible list, and must lie between 67
    // and the list's height less 67. In a list 600 high at offset -300, a tab at y = 283 would be
    // at -17, so the offset becomes 67 - 283 = -216.
    const double current = list->offset().y, lowest = kFirstTabDepth - tab.y(),
                 highest = list->height() - kFirstTabDepth - tab.y();
    // std::clamp needs ordered limits, but in a list lower than 134 the lowest offset would exceed
    // the highest. A tab that is in view already leaves the list where it is.
    const double target = std::clamp(current, std::min(lowest, highest), highest);
    if (target != current) list->setOffset({0, std::clamp(target, list->minOffset().y, list->maxOffset().y)});
}

// Moves the light behind the chosen tab, wherever the list has been scrolled to. The light and the titles fade out
// before they reach the snake's head.
void ActCenterPanel::moveLight(bool slides) {
    // There is nothing to light before the tabs have been loaded and showLeft has made their rows.
    if (selIndex_ >= tabs_.size() || !tabs_[selIndex_].node) return;
    auto list = node<ScrollView>("scroll_left");
    auto light = node("light");
    // `top` is where titles become invisible, in the coordinates of the rows. For a list 600 high
    // at offset -251 it is 845: a tab at 833 is 12 below it, half of the fading distance, and gets
    // opacity 127.
    auto opacityOf = [top = list->height() - kFadeEnd - list->offset().y](const Tab& tab) {
        return int(255 * std::clamp((top - tab.node->y()) / kFadeRange, 0.0, 1.0));
    };
    for (const Tab& tab : tabs_)
        for (const char* title : {"dian/name", "sel/name"}) ByName(tab.node).node(title)->setOpacity(opacityOf(tab));
    light->setOpacity(opacityOf(tabs_[selIndex_]));
    // The light lies beside the list in the same parent, so the list's position and offset are
    // added to the row's.
    const Vec2 target{light->x(), list->y() + list->offset().y + tabs_[selIndex_].node->y()};
    light->setVisible(true);
    // A slide that is still running would otherwise pull the light back to its old target.
    light->stopActions();
    if (slides) light->run(Act::ease(Ease::out2, Act::moveTo(kSlideSeconds, target)));
    else light->setPosition(target);
}

// Each tab overlaps the one below it. The chosen tab overlaps both neighbours.
void ActCenterPanel::showTab(size_t index) {
    const bool chosen = index == selIndex_;
    const ByName view(tabs_[index].node);
    // With the third of four tabs chosen, the orders are 0, -1, 1 and -3.
    tabs_[index].node->setOrder(chosen ? 1 : -int(index));
    view.setVisible("sel", chosen);
    view.setVisible("dian", !chosen);
    if (!chosen) return;
    // The same row may be shown as chosen several times, so the old animation is removed before a
    // new one is added.
    auto glints = view.node("sel/glints");
    glints->removeChildren();
    AM::addSpine(glints, "spine/actCenter/ssdkh_dianji", {.pos = Vec2{}, .thenLoop = "animation1"});
}

void ActCenterPanel::addFrame(Tab& tab) {
    // A page is created once and then only shown again. An ActPage is told about it, because it
    // may have skipped a reload while it was hidden.
    if (auto* page = dynamic_cast<ActPage*>(tab.page)) return page->onReselected();
    if (tab.page) return;
    const std::string name = actKind(tab.type)->panel;
    setVisible("empty", name.empty() || !Panels::has(name));
    if (name.empty() || !Panels::has(name)) return;
    const Activity* activity = PD::getActivityData2(tab.id);
    // Tells the page whether its id belongs to a running activity of the list. Only then does
    // ActPage send the id with its requests. Tabs with the id -1 have none to send.
    const bool listed = activity && activity->actType == tab.type && activity->onoff;
    Ref<BaseGame> page = Panels::create(name, {{"actType", tab.type}, {"activityid", tab.id}, {"fromList", listed}});
    if (!page) return;
    // Set before the page joins the scene, because showReloadButton recognises the open page by
    // this pointer.
    tab.page = page.get();
    const Size gap =
        Stage::marginBeyondDesign();  // a page fills the screen, and its parent is the smaller layout in the middle
    page->setPosition({-gap.width, -gap.height});
    node("nodeMiddle")->addChild(page);
}

// --- Red dots

void ActCenterPanel::readRedDots() {
    dots_.clear();
    if (!PD::activityTips.isObject()) PD::activityTips = Json::object();
    PD::activityTips.set("2", Json::list({false, false, false}));
    const Json& tips = PD::activityTips;
    auto setDot = [this](int type, bool on) { dots_[actKind(type)->redDotSlot] = on; };
    // The tips have several forms: "3" and "4" hold the dots of the two permanent tabs, playGame
    // and follow use the second flag under their own type, and "5" holds lists of flags by
    // activity id.
    setDot(ActKind::goldDraw, tips["3"][0].flag());
    setDot(ActKind::dressValue, tips["4"][0].flag());
    for (int type : {ActKind::playGame, ActKind::follow}) setDot(type, tips[std::to_string(type)][1].flag());
    for (const Activity& activity : PD::activityData2) {
        const ActKind* kind = actKind(activity.actType);
        const Json& flags = tips["5"][std::to_string(activity.activity_id)];
        if (!kind || !kind->redDotSlot || !flags.isSet() || activity.actType == ActKind::newYear) continue;
        // For flags of false, true, the kinds with several tabs show a dot, while the others look
        // at the first flag only and show none.
        const bool severalTabs = activity.actType == ActKind::mengshe || activity.actType == ActKind::rewardLadders;
        dots_[kind->redDotSlot] = severalTabs ? anyFlagSet(flags) : flags[0].flag();
    }
}

void ActCenterPanel::showDot(int slot, bool on) {
    dots_[slot] = on;
    for (const Tab& tab : tabs_)
        if (tab.node && actKind(tab.type)->redDotSlot == slot) ByName(tab.node).setVisible("redpoint", on);
    // The hall is told about all dots together, not just this one. A dot in slot 8 alone sends
    // false, one in slot 16 sends true. dots_ also counts slots that have no tab at the moment.
    Events::dispatch(TM::UPDATE_ACTCENTER, std::ranges::any_of(dots_, [](const auto& dot) {
                         return dot.second && (dot.first <= kLastEarlyHallSlot || dot.first >= kFirstLateHallSlot);
                     }));
}

// Stores the red dots for other screens, which use them until the server sends new ones.
void ActCenterPanel::storeRedDots() {
    // Before the answers dots_ is empty, and storing it would delete dots that other screens still
    // show.
    if (!loaded_) return;
    for (const std::string& key : PD::activityConfigTips) PD::activityTips.erase(key);
    auto flag = [this](int type) { return Json::list({dots_[actKind(type)->redDotSlot]}); };
    PD::activityTips.set("3", flag(ActKind::goldDraw)).set("4", flag(ActKind::dressValue));
    // Starts from an empty object, so the flags of all other activities are dropped. If payOnce
    // has the id 31 and a dot, the result is a list with true under "31", which readRedDots can
    // read again.
    Json& flagsByActivity = PD::activityTips.ensure("5") = Json::object();
    for (int type : kStoredDotKinds)
        if (const Activity* activity = PD::getActivityByTypeData2(type))
            flagsByActivity.set(std::to_string(activity->activity_id), flag(type));
}

void ActCenterPanel::leave() {
    // Closing is reported here and not when the player changes tabs. tabs_ is still empty if the
    // player leaves before the answers have come.
    if (!tabs_.empty()) trackTabPage(tabs_[selIndex_].type, GPD::TYPE_CLOSE);
    Events::dispatch(TM::UPDATE_JUMP_PANEL_EXIT, "actCenter");
    decide();
    AM::showNextPop();
}
