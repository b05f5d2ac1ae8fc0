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
constexpr double kStep = 110, kFirst = 67, kBelow = 20;  // of the tabs, from the list's top
constexpr double kFadeEnd = 6, kFadeRange = 24;  // below the list's top: where words have faded, and over how much
constexpr double kGuideDelay = 0.3, kSlideSeconds = 0.25, kNotch = 10;
constexpr double kDotBefore = 10, kDotBeforeBracket = 20;  // the end of the title
constexpr int64_t kNoActivity = -1;
constexpr int kSlots = 18, kLastOwnSlot = 7, kFirstLateSlot = 16;  // slots between these light their tabs only
constexpr int kStoredDotKinds[] = {ActKind::payDaily, ActKind::payAll,    ActKind::payOnceDaily,
                                   ActKind::payOnce,  ActKind::costDaily, ActKind::costAll};
constexpr int kCash = 1;  // the variant of the two ticket draws that pays in money

// Only these can be asked for; for any other kind the first tab is chosen.
bool isSelectable(int type) {
    return type == ActKind::goldDraw || type == ActKind::dressValue ||
           (type >= ActKind::turntable && type <= ActKind::follow && type != ActKind::rankCloud);
}
bool inTimeShop(int type) { return type >= ActKind::timeSkins && type <= ActKind::timePendants; }

bool anyFlagSet(const Json& flags) {
    return std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); });
}

// The page's number as it was shown or closed; a few have one of their own for either.
void trackTabPage(int type, const std::string& what) {
    const ActKind* kind = actKind(type);
    const bool closed = what == GPD::TYPE_CLOSE;
    if (!kind || !kind->dots) return;
    auto cash = [type] {
        const Activity* activity = PD::getActivityByTypeData2(type);
        return activity && activity->data["type"].integer() == kCash;
    };
    switch (type) {
        case ActKind::turntable:
            if (!closed) Machine::trackPage(kind->dots, GPD::TYPE_CLICK, "1");
            break;
        case ActKind::rewardLadders:
            for (int tab : {0, 1, 2})
                if (closed || tab == 0) Machine::trackPage(kind->dots + tab, what);
            return;
        case ActKind::timeCabin:
            if (closed) return;
            break;
        case ActKind::rankCloud:  // these two say themselves that they are shown
        case ActKind::skinBlack:
            if (!closed) return;
            break;
        case ActKind::playGame:
            return Machine::trackPage(cash() ? 1619001 : kind->dots, what);
        case ActKind::follow:
            return Machine::trackPage(cash() ? 1618001 : kind->dots, what);
    }
    Machine::trackPage(kind->dots, what);
}

Panels::Entry entry("ActCenterPanel", [](const Json& para) { return make<ActCenterPanel>(para); });
}  // namespace

void ActCenterPanel::onEnter() {
    using Lock = PD::funcLockStateEnums;
    const bool firstTime = PD::getFuncState(PD::funcEnums::ActActiveCenter) < Lock::End;
    if (firstTime) PD::setFuncState(PD::funcEnums::ActActiveCenter, Lock::End);
    load("actCenter/actCenter.csb");
    hideUntilFilled(view());
    popPanel_ = add<Node>();
    popPanel_->setAnchor({0, 0});
    popPanel_->setSize(Stage::size());
    AM::setPos(node("top"), {-1, 1});
    AM::setPos(node("side"), {-1, -1});
    AM::setSize(node("shade"), 2);
    auto list = node("scroll_left");
    const double more = 2 * Stage::gap().height, notch = std::max(0.0, Stage::safeArea().x - kNotch);
    list->setSize({list->width(), list->height() + more});
    for (const char* part : {"side", "top"}) node(part)->setX(node(part)->x() + notch);
    itemLeft_ = node("itemLeft")->detach();
    node<ScrollView>("scroll_left")->onScroll([this](ScrollView::Event event) {
        if (event == ScrollView::Event::moved) moveLight(false);
    });
    onTap("closeBtn", [this] { leave(); });
    onTap("again/btn_go", [this] {
        setVisible("again", false);
        if (auto* page = dynamic_cast<ActPage*>(tabs_[selIndex_].page)) page->reload();
    });
    listen(TM::UPDATE_ACTCENTER_REDPOINT, [this](const Event& event) {
        const int slot = int(event.value["index"].integer());
        if (slot >= 1 && slot <= kSlots) showDot(slot, event.value["show"].flag());
    });
    listen(TM::UPDATE_ACTIVECENTER_GOTO_COINCHARGE, [this] {
        const auto found = std::ranges::find(tabs_, int(ActKind::goldDraw), &Tab::type);
        if (found != tabs_.end()) clickLeft(size_t(found - tabs_.begin()));
    });

    listen(TM::NEW_DAY, [this] { requestActivities(false); });
    requestActivities(true);
    if (firstTime) after(kGuideDelay, [this] { guide(); });
}

void ActCenterPanel::end(int64_t activity) {
    over_.insert(activity);
    updateDataList();
    requestActivities(false);
}

void ActCenterPanel::requestActivities(bool withAnimi) {
    auto answered = [this, missing = std::make_shared<int>(2)] {
        if (--*missing > 0) return;
        loaded_ = true;
        updateDataList();
        showFilled(view());
    };
    Machine::requestMsg("limited_activity_tips", {},
                        ifValid(this,
                                [answered](const Reply& reply) {
                                    const Json& tips = reply.data()["carnivalSeasonTips"];
                                    if (tips.isObject()) PD::activityTips = tips;
                                    answered();
                                }),
                        {.withAnimi = withAnimi});
    Machine::requestMsg("activity_activity_list", {},
                        ifValid(this,
                                [this, answered](const Reply& reply) {
                                    if (reply.ok()) PD::setActivityData2(reply.data()["temporaryActivities"]);
                                    for (int64_t id : over_) PD::setActivityData2End(id);
                                    answered();
                                }),
                        {.withAnimi = withAnimi});
}

void ActCenterPanel::onExit() { storeRedDots(); }

void ActCenterPanel::guide() {
    if (GameGuidePanel* panel =
            AM::createGuide({.parent = popPanel_, .showFade = true, .noTargetTipStr = LG::actCenter::firstTip}))
        panel->setName("FirstInGuidePanel");
}

void ActCenterPanel::setTouchShow(bool show) { setVisible("touchBtn", show); }
bool ActCenterPanel::isTouchBlocked() const { return node("touchBtn")->visible(); }
void ActCenterPanel::showReloadButton(const BaseGame* page, bool offers) {
    if (selIndex_ < tabs_.size() && tabs_[selIndex_].page == page) setVisible("again", offers);
}

// --- The tabs

void ActCenterPanel::updateDataList() {
    const BaseGame* open = selIndex_ < tabs_.size() ? tabs_[selIndex_].page : nullptr;
    readRedDots();
    findTabs();
    const auto stays = std::ranges::find_if(tabs_, [open](const Tab& tab) { return open && tab.page == open; });
    if (stays != tabs_.end()) {
        selIndex_ = size_t(stays - tabs_.begin());
        showLeft();
        for (size_t i = 0; i < tabs_.size(); ++i) showTab(i);
        bringIntoView(*tabs_[selIndex_].node);
        return moveLight(false);
    }
    setTouchShow(false);  // a page that has gone can't lift what it laid over everything
    if (selType_.isSet()) {
        const int type = int(selType_.integer());
        const auto found = std::ranges::find(tabs_, type, &Tab::type);
        if (isSelectable(type) && found != tabs_.end()) selIndex_ = size_t(found - tabs_.begin());
    } else {
        selIndex_ = 0;
    }
    selIndex_ = std::min(selIndex_, tabs_.size() - 1);
    showLeft();
    clickLeft(selIndex_, true);
}

// As the server lists them; the shops of the time shop are one tab, where the last of them stands. Two are always there.
// The pages of those that were there before stay.
void ActCenterPanel::findTabs() {
    const std::vector<Tab> before = std::exchange(tabs_, {});
    bool limited = false, shop = false;
    for (size_t i = PD::activityData2.size(); i-- > 0;) {
        const Activity& activity = PD::activityData2[i];
        const int type = activity.actType;
        if (!activity.onoff || !actKind(type)) continue;
        limited |= type == ActKind::limited;
        if (type == ActKind::timePacks) {
            PD::setActivityData2End(activity.activity_id);
        } else if (!inTimeShop(type)) {
            tabs_.insert(tabs_.begin(), {type, activity.activity_id, activity.title});
        } else if (!std::exchange(shop, true)) {
            tabs_.insert(tabs_.begin(), {ActKind::timeShop, kNoActivity, LG::actCenter::timeShop});
        }
    }
    if (PD::activityData.onoff && !limited)
        tabs_.insert(tabs_.begin(), {ActKind::limited, PD::activityData.actId, PD::activityData.title});
    tabs_.push_back({ActKind::goldDraw, kNoActivity, LG::actCenter::goldDraw});
    tabs_.push_back({ActKind::dressValue, kNoActivity, LG::actCenter::dressValue});
    for (const Tab& old : before) {
        const auto now =
            std::ranges::find_if(tabs_, [&old](const Tab& tab) { return tab.type == old.type && tab.id == old.id; });
        if (now != tabs_.end()) now->page = old.page;
        else if (old.page) old.page->remove();
    }
}

void ActCenterPanel::showLeft() {
    auto list = node<ScrollView>("scroll_left");
    list->removeChildren();
    const double needed = double(tabs_.size()) * kStep + kBelow, high = std::max(needed, list->height());
    list->setInnerSize({list->width(), high});
    list->setDraggable(needed > list->height());
    for (size_t i = 0; i < tabs_.size(); ++i) {
        Tab& tab = tabs_[i];
        Ref<Node> row = itemLeft_->clone();
        tab.node = row.get();
        row->setTag(int(i));
        row->setName("tab_" + std::to_string(i + 1));
        row->setPosition({list->width() / 2, high - kFirst - double(i) * kStep});
        list->addChild(row);
        const ActKind* kind = actKind(tab.type);
        const ByName view(row);
        for (const char* look : {"dian", "sel"}) {
            view.setText(look + std::string("/name"), tab.title);
            view.setPicture(look + std::string("/sign"), std::string("centre/sign-") + kind->sign);
        }
        auto title = view.node<Text>("dian/name");
        const double end = std::min(title->width(), title->width() * title->scaleX()) / 2;
        view.node("redpoint")
            ->setX(row->width() / 2 + end -
                   (tab.title.find("【") != std::string::npos ? kDotBeforeBracket : kDotBefore));
        view.onTap("touch", [this, i] { clickLeft(i); });
        if (kind->slot) showDot(kind->slot, dots_[kind->slot]);
    }
    list->setPercent({0, 0});
}

void ActCenterPanel::clickLeft(size_t index, bool first) {
    if (index >= tabs_.size() || (index == selIndex_ && !first)) return;
    selIndex_ = index;
    setVisible("again", false);
    for (size_t i = 0; i < tabs_.size(); ++i) showTab(i);
    Tab& chosen = tabs_[index];
    bringIntoView(*chosen.node);
    moveLight(!first);
    auto sel = ByName(chosen.node).node("sel");
    sel->setScale(0.9);
    sel->run(Act::ease(Ease::backOut, Act::scaleTo(kSlideSeconds, 1)));
    addFrame(chosen);
    trackTabPage(chosen.type, GPD::TYPE_SHOW);
    for (size_t i = 0; i < tabs_.size(); ++i)
        if (tabs_[i].page) tabs_[i].page->Node::setVisible(i == index);
}

void ActCenterPanel::bringIntoView(const Node& tab) {
    auto list = node<ScrollView>("scroll_left");
    const double now = list->offset().y, least = kFirst - tab.y(), most = list->height() - kFirst - tab.y();
    const double to = std::clamp(now, std::min(least, most), most);
    if (to != now) list->setOffset({0, std::clamp(to, list->minOffset().y, list->maxOffset().y)});
}

// The light shines from behind the chosen segment, wherever the list has been scrolled to. It and all words are gone before
// the head would cut through them.
void ActCenterPanel::moveLight(bool slides) {
    if (selIndex_ >= tabs_.size() || !tabs_[selIndex_].node) return;
    auto list = node<ScrollView>("scroll_left");
    auto light = node("light");
    auto seen = [top = list->height() - kFadeEnd - list->offset().y](const Tab& tab) {
        return int(255 * std::clamp((top - tab.node->y()) / kFadeRange, 0.0, 1.0));
    };
    for (const Tab& tab : tabs_)
        for (const char* words : {"dian/name", "sel/name"}) ByName(tab.node).node(words)->setOpacity(seen(tab));
    light->setOpacity(seen(tabs_[selIndex_]));
    const Vec2 to{light->x(), list->y() + list->offset().y + tabs_[selIndex_].node->y()};
    light->setVisible(true);
    light->stopActions();
    if (slides) light->run(Act::ease(Ease::out2, Act::moveTo(kSlideSeconds, to)));
    else light->setPosition(to);
}

// Each segment lies over the one below it, the chosen one over both its neighbours.
void ActCenterPanel::showTab(size_t index) {
    const bool chosen = index == selIndex_;
    const ByName view(tabs_[index].node);
    tabs_[index].node->setOrder(chosen ? 1 : -int(index));
    view.setVisible("sel", chosen);
    view.setVisible("dian", !chosen);
    if (!chosen) return;
    auto glints = view.node("sel/glints");
    glints->removeChildren();
    AM::addSpine(glints, "spine/actCenter/ssdkh_dianji", {.pos = Vec2{}, .thenLoop = "animation1"});
}

void ActCenterPanel::addFrame(Tab& tab) {
    if (auto* page = dynamic_cast<ActPage*>(tab.page)) return page->onReselected();
    if (tab.page) return;
    const std::string name = actKind(tab.type)->panel;
    setVisible("empty", name.empty() || !Panels::has(name));
    if (name.empty() || !Panels::has(name)) return;
    const Activity* activity = PD::getActivityData2(tab.id);
    const bool listed = activity && activity->actType == tab.type && activity->onoff;
    Ref<BaseGame> page = Panels::create(name, {{"actType", tab.type}, {"activityid", tab.id}, {"fromList", listed}});
    if (!page) return;
    tab.page = page.get();
    const Size gap = Stage::gap();  // a page is as large as the screen, the centre's layout stands in its middle
    page->setPosition({-gap.width, -gap.height});
    node("nodeMiddle")->addChild(page);
}

// --- Red dots

void ActCenterPanel::readRedDots() {
    dots_.clear();
    if (!PD::activityTips.isObject()) PD::activityTips = Json::object();
    PD::activityTips.set("2", Json::list({false, false, false}));
    const Json& tips = PD::activityTips;
    auto take = [this](int type, bool on) { dots_[actKind(type)->slot] = on; };
    take(ActKind::goldDraw, tips["3"][0].flag());
    take(ActKind::dressValue, tips["4"][0].flag());
    for (int type : {ActKind::playGame, ActKind::follow}) take(type, tips[std::to_string(type)][1].flag());
    for (const Activity& activity : PD::activityData2) {
        const ActKind* kind = actKind(activity.actType);
        const Json& flags = tips["5"][std::to_string(activity.activity_id)];
        if (!kind || !kind->slot || !flags.isSet() || activity.actType == ActKind::newYear) continue;
        const bool severalTabs = activity.actType == ActKind::mengshe || activity.actType == ActKind::rewardLadders;
        dots_[kind->slot] = severalTabs ? anyFlagSet(flags) : flags[0].flag();
    }
}

void ActCenterPanel::showDot(int slot, bool on) {
    dots_[slot] = on;
    for (const Tab& tab : tabs_)
        if (tab.node && actKind(tab.type)->slot == slot) ByName(tab.node).setVisible("redpoint", on);
    Events::dispatch(TM::UPDATE_ACTCENTER, std::ranges::any_of(dots_, [](const auto& dot) {
                         return dot.second && (dot.first <= kLastOwnSlot || dot.first >= kFirstLateSlot);
                     }));
}

// What other screens read of it until the server tells again.
void ActCenterPanel::storeRedDots() {
    if (!loaded_) return;
    for (const std::string& key : PD::activityConfigTips) PD::activityTips.erase(key);
    auto flag = [this](int type) { return Json::list({dots_[actKind(type)->slot]}); };
    PD::activityTips.set("3", flag(ActKind::goldDraw)).set("4", flag(ActKind::dressValue));
    Json& each = PD::activityTips.ensure("5") = Json::object();
    for (int type : kStoredDotKinds)
        if (const Activity* activity = PD::getActivityByTypeData2(type))
            each.set(std::to_string(activity->activity_id), flag(type));
}

void ActCenterPanel::leave() {
    if (!tabs_.empty()) trackTabPage(tabs_[selIndex_].type, GPD::TYPE_CLOSE);
    Events::dispatch(TM::UPDATE_JUMP_PANEL_EXIT, "actCenter");
    decide();
    AM::showNextPop();
}
