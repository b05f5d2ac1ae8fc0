/*
 * Runs the carnival window: it loads the index and the pages from the server, switches between
 * tabs and shows coins, red dots and a moving strip of notices. `onEnter` registers the listeners
 * first, then builds the layout and the tabs, and starts the requests. `showIndex` stores the
 * carnival's state, which `changeTab` reads to decide which tabs may be opened. Coins and counts
 * come in as events, including the coins that the window loads itself, so that one listener
 * updates field and text. Pages are created when first needed and then kept as children of their
 * panels.
 */
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// The tabs count from 1, so index 0 is a filler.
constexpr int kPages[] = {0, 1600201, 1600202, 1600205, 1600203, 1600206, 1600204};  // by tab
constexpr int kTabs = 6, kPopupOrder = 100;
// The tabs are a column of balls, `kBall` apart. The chosen ball is larger: it needs `kLarger` more above and below.
constexpr double kTopBall = 693, kBall = 93, kLarger = 15, kRollSeconds = 0.25, kSwayDegrees = 4, kSwaySeconds = 1.1;
constexpr double kWhaleScale = 0.85, kNightRise = 30;  // on wide screens
constexpr double kNoticeSize = 22, kNoticeSpeed = 50, kNoticeGap = 50;
constexpr Color kNotice{255, 255, 255}, kHighlight{255, 231, 74};

Panels::Entry entry("snakeCarnival", [](const Json&) { return make<SnakeCarnival>(); });

struct PageSource {
    const char* link;
    Ref<CarnivalPage> (*make)();
};
// Home and orders have no entry because `loadPage` doesn't load them; passing either to it would
// make `at` throw.
const std::map<int, PageSource> kPageSources{{SnakeCarnival::rank, {"carnival_reakPage", makeCarnivalRank}},
                                             {SnakeCarnival::shop, {"carnival_shopList", makeCarnivalShop}},
                                             {SnakeCarnival::task, {"carnival_taskList", makeCarnivalTasks}},
                                             {SnakeCarnival::wish, {"carnival_treviFountain", makeCarnivalWishes}}};
}  // namespace

CheckedPtr<SnakeCarnival> SnakeCarnival::of(Node* node) {
    // The search starts with the node itself and ends with null when no ancestor is the window.
    for (; node; node = node->parent())
        if (auto* window = dynamic_cast<SnakeCarnival*>(node)) return window;
    return nullptr;
}

void SnakeCarnival::onEnter() {
    using Lock = PD::funcLockStateEnums;
    listen(TM::UPDATE_HAPPY_COIN, [this](const Event& event) {
        // With 100 coins, a value of -30 with `add` gives 70, while a value of 250 without it
        // replaces the number by 250.
        happyCoin_ = event.value["value"].number() + (event.value["add"].flag() ? happyCoin_ : 0);
        setText("Text_myHpGold", Json(happyCoin_).text());
    });
    listen(TM::UPDATE_WISH_COUNT, [this](const Event& event) {
        wishesLeft_ = int(event.value.integer());
        updateRedDots();
    });
    listen(TM::UPDATE_TASK_COUNT, [this](const Event& event) {
        claimableTasks_ = int(event.value.integer());
        updateRedDots();
    });
    // The state is only raised here; one that is already at `End` or beyond stays as it is.
    if (PD::getFuncState(PD::funcEnums::ActSnakeCarnival) < Lock::End)
        PD::setFuncState(PD::funcEnums::ActSnakeCarnival, Lock::End);

    load("snakeCarnival/snakeCarnival.csb");
    AM::playMusicWhileOpen(this, "carnival");
    popPanel_ = add<Node>();
    popPanel_->setOrder(kPopupOrder);
    // Has to come before `fitScreen`, which makes the tabs sway, and before `changeTab`, which
    // moves them.
    tabs_.build({.host = *this, .count = kTabs, .tabPrefix = "Button_tab_", .pagePrefix = "Panel_"},
                [this](int tab) { changeTab(tab); });
    fitScreen();
    onTap("Button_close", [this] {
        Machine::trackPage(kPages[tab_], GPD::TYPE_CLOSE);
        close();
    });
    onTap("Button_showScore", [this] { Panels::open("snakeCarnivalCoinHistory", {}, popPanel_); });
    onTap("Button_help", [this] {
        Machine::trackPage(kPages[home], GPD::TYPE_CLICK);
        Panels::open("snakeCarnivalHelp", {{"viewType", 1}}, popPanel_);
    });
    AM::addSpine(node("behind"), "spine/snakeCarnival/tx_ssdkh", {.playName = "caidaidi"});
    for (const char* clip : {"caidaishang", "dian", "deng"}) {
        const Vec2 middle{node("poster")->width() / 2, node("poster")->height() / 2};
        // The string_view makes this a comparison of the text; two plain pointers would be
        // compared by address.
        AM::addSpine(node("poster"), "spine/snakeCarnival/tx_ssdkh",
                     {.playName = clip, .pos = clip == std::string_view("deng") ? middle - Vec2{75, 0} : middle});
    }
    // Stays hidden until `showIndex` finds exchange records.
    setVisible("noticeBar", false);
    if (!PD::carnival.frontCover.empty()) AM::loadImage(node<Image>("Image_center"), PD::carnival.frontCover);
    onOutdated([this] { request(); });
    after(0, [this] { request(); });
    // `tab_` is already home, so the tab doesn't count as new and the window opens without the
    // burst on the ball.
    changeTab(home);
}

void SnakeCarnival::fitScreen() {
    const Size gap = AM::getGapSize();
    const double left = Stage::safeArea().x - gap.width;
    node("Node_tabs")->setPosition({left, -gap.height});
    auto body = node("body");  // the snake's body reaches from its head to the right edge of the screen
    body->setPosition({body->x() + left, -gap.height});
    // The body starts `left` further along and grows by `gap.width - left`, so its right edge
    // moves by just `gap.width`. With a gap of 100 and a safe area that starts at 40, `left` is
    // -60 and the body gets 160 wider.
    body->setSize({body->width() - left + gap.width, body->height()});
    Layouts::refresh(*body);
    node("Image_5")->setPosition({left, gap.height});
    node("corner")->setPosition({gap.width, gap.height});
    AM::setPos(node("noticeBar"), {0, 1});
    // The larger of the two ratios fills the screen in both directions; the smaller one would
    // leave a strip uncovered.
    const double cover =
        std::max(Stage::size().width / Stage::kDesignSize.width, Stage::size().height / Stage::kDesignSize.height);
    for (const char* ground : {"day", "night"}) node(ground)->setScale(cover);
    // On a wide screen, the night picture is taller than the screen. It moves down so that little of its top is cut
    // off. The whale is smaller so that its whole fountain can be seen.
    if (const double below = Stage::kDesignSize.height * cover - Stage::size().height; below > 1) {
        // Half of the excess is cut off at the top and half at the bottom. The shift limits the
        // top part to `kNightRise`: an excess of 100 moves the picture down by 20 and cuts 30 at
        // the top, while one of 40 cuts 20 and needs no shift.
        node("night")->setY(node("night")->y() - below / 2 + std::min(kNightRise, below / 2));
        node("whale")->setScale(kWhaleScale);
    }
    for (int tab = home; tab <= kTabs; ++tab) {
        // A swing takes 1.2 seconds for tab 1 and 1.7 for tab 6, so the balls don't swing in step.
        // The rotation runs on beside the movement that `showTabs` starts.
        tabs_.tab(tab)->run(Act::forever(
            Act::sequence({Act::ease(Ease::sineInOut, Act::rotateTo(kSwaySeconds + tab * 0.1, kSwayDegrees)),
                           Act::ease(Ease::sineInOut, Act::rotateTo(kSwaySeconds + tab * 0.1, -kSwayDegrees))})));
    }
}

// --- Data from the server

void SnakeCarnival::request() {
    loadWithRetry(this, [=, this] {
        Machine::requestMsg("carnival_index", Json::object(), ifValid(this, [this](const Reply& reply) {
                                if (reply.ok()) showIndex(reply.data());
                                else TipMg::showTip(reply.message());
                            }));
    });
    // Wish and task are loaded even if they haven't been opened, because their pages report the
    // counts for the red dots.
    for (int tab : {wish, task, rank, shop})  // loads rank and shop only if they have been opened before
        if (tab == wish || tab == task || !pageOf(tab)->children().empty()) loadPage(tab);
}

// Asks for the whole index but uses just the coins, so neither the tab nor the notices change. A
// failure is ignored and the old number stays.
void SnakeCarnival::reloadCoins() {
    Machine::requestMsg(
        "carnival_index", Json::object(),
        ifValid(this,
                [](const Reply& reply) {
                    if (reply.ok())
                        Events::dispatch(TM::UPDATE_HAPPY_COIN, Json{{"value", reply.data()["carnivalCoin"].number()}});
                }),
        {.withAnimi = false});
}

void SnakeCarnival::loadPage(int tab) {
    const PageSource& source = kPageSources.at(tab);
    const auto& children = pageOf(tab)->children();
    // An existing page is the panel's first child and is used again, so a reload keeps it and
    // gives it new data.
    const Ref<CarnivalPage> page =
        children.empty() ? source.make() : Ref(dynamic_cast<CarnivalPage*>(children.front().get()));
    // These two pages are in the window before their data arrive. Task and wish are added with the
    // first successful reply; until then the Ref in `onReply` keeps the new page alive.
    if (tab == rank || tab == shop) addPage(tab, page);
    auto onReply = [this, tab, page](const Reply& reply) {
        if (!reply.ok()) return AM::printLog(reply.message(), kPageSources.at(tab).link);
        // The page is added before it gets its data, so that `of` can find the window from it.
        addPage(tab, page);
        page->loadData(reply.data());
    };
    auto load = [this, tab, onReply] {
        Machine::requestMsg(kPageSources.at(tab).link, Json::object(), ifValid(this, onReply), {.withAnimi = false});
    };
    loadWithRetry(this, load, "Panel_" + std::to_string(tab));
}

void SnakeCarnival::showIndex(const Json& data) {
    // Stored first, because the lines below and `changeTab` read the cover and the state from
    // `PD::carnival`.
    PD::setSnakeCarnivalState({{"state", data["state"]}, {"frontCover", data["frontCover"]}});
    if (!PD::carnival.frontCover.empty()) AM::loadImage(node<Image>("Image_center"), PD::carnival.frontCover);
    Events::dispatch(TM::UPDATE_HAPPY_COIN, Json{{"value", data["carnivalCoin"].number()}});
    // A reload adds no records while notices are running, as they would then appear twice. The
    // condition is evaluated once before the loop, so the first notice, which sets
    // `noticeRunning_`, doesn't keep the others out.
    for (const Json& record : noticeRunning_ ? Json() : data["exchangeRecord"])
        addNotice({record["nickname"].text(), record["tradeName"].text()});
    setVisible("noticeBar", data["exchangeRecord"].size() > 0);
    // For cycle 5 this gives "第5期 (", the two dates with a hyphen between them, and the closing
    // bracket.
    setText("Text_activeTime", LG::carnival::scActiveTime[0] + data["cycle"].text() + LG::carnival::scActiveTime[1] +
                                   AM::getDate(data["beginTime"].integer()) + "-" +
                                   AM::getDate(data["exchangeTime"].integer()) + ")");
    // `state_` starts at -1, so the first reply counts as a change: a window opened during the
    // exchange moves to the shop. Later reloads in the same state leave the player on his tab.
    const int oldState = std::exchange(state_, PD::carnival.state);
    if (state_ != Carnival::running) {  // wishes and claims are over
        wishesLeft_ = claimableTasks_ = 0;
        updateRedDots();
    }
    if (oldState != state_ && state_ == Carnival::exchanging) changeTab(shop);
}

// --- Notices about what players have exchanged. They move through the strip one after the other, again and again.

void SnakeCarnival::addNotice(const Notice& notice) {
    // The first notice starts at once and the others wait. With A, B and C, A runs while B and C
    // wait; then B runs while C and A wait.
    if (noticeRunning_) return notices_.push_back(notice);
    startNotice(notice);
}

void SnakeCarnival::startNotice(const Notice& notice) {
    noticeRunning_ = true;
    auto strip = node("noticeBg");
    auto line = AM::addRichText(strip, {.anchor = {0, 0.5}});
    line->push({.color = kNotice, .text = LG::carnival::scExchangeNotice[0], .size = kNoticeSize});
    line->push({.color = kHighlight, .text = notice.nickname, .size = kNoticeSize});
    line->push({.color = kNotice, .text = LG::carnival::scExchangeNotice[1], .size = kNoticeSize});
    line->push({.color = kHighlight, .text = notice.goods, .size = kNoticeSize});
    line->setPosition({strip->width(), strip->height() / 2});
    auto startNext = [this, notice] {
        // The notice goes to the end before the next is taken, so the queue can't be empty here,
        // and a single notice follows itself.
        notices_.push_back(notice);
        const Notice nextNotice = notices_.front();
        notices_.pop_front();
        startNotice(nextNotice);
    };
    // The line starts at the right edge of the strip. The next one starts when the end of this one
    // is `kNoticeGap` inside. With a line of 350 and a strip of 600, it moves 400 in 8 seconds,
    // then 550 in 11 seconds, until its end reaches the left edge.
    const double enterDistance = line->width() + kNoticeGap, leaveDistance = strip->width() - kNoticeGap;
    line->run(Act::sequence({Act::moveBy(enterDistance / kNoticeSpeed, {-enterDistance, 0}), Act::call(startNext),
                             Act::moveBy(leaveDistance / kNoticeSpeed, {-leaveDistance, 0}), Act::removeSelf()}));
}

// --- Tabs

CheckedPtr<Node> SnakeCarnival::pageOf(int tab) const { return node("Panel_" + std::to_string(tab)); }

void SnakeCarnival::addPage(int tab, const Ref<BaseGame>& page) {
    // `loadPage` calls this again with each successful reply; a page that is already in place
    // stays there.
    if (page->parent()) return;
    const Size gap = AM::getGapSize();  // the page is as large as the screen, the window's layout is centred in it
    page->setPosition({-gap.width, -gap.height});
    pageOf(tab)->addChild(page);
}

void SnakeCarnival::changeTab(int tab) {
    // Both refusals come before `tab_` is set, so the current tab and its page stay as they are.
    const int state = PD::carnival.state;
    if (state == Carnival::closed) return TipMg::showTip(LG::carnival::activeClosed);
    if (state == Carnival::exchanging && (tab == rank || tab == task))
        return TipMg::showTip(LG::carnival::activeOverAndExchange);
    const bool isNewTab = tab != std::exchange(tab_, tab);
    Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
    showTabs(isNewTab);
    showPage();
}

// Places the balls from top to bottom. If tab 3 is chosen, tabs 1 to 4 are at 693, 600, 492 and
// 384: the chosen ball has 108 on both sides instead of 93.
void SnakeCarnival::showTabs(bool isNewTab) {
    tabs_.choose(tab_);
    double top = kTopBall;
    for (int tab = home; tab <= kTabs; ++tab, top -= kBall) {
        auto ball = tabs_.tab(tab);
        const bool chosen = tab == tab_;
        if (chosen) top -= kLarger;
        ball->run(Act::ease(Ease::backOut, Act::moveTo(kRollSeconds, {ball->x(), top})));
        if (chosen) top -= kLarger;
        if (chosen && isNewTab)
            AM::addSpine(ball, "spine/snakeCarnival/ssdkh_dianji",
                         {.pos = Vec2{ball->width() / 2 - 70, ball->height() / 2}, .loop = false, .autoRemove = true});
    }
}

void SnakeCarnival::showPage() {
    auto page = pageOf(tab_);
    // Read before `loadPage`, which adds the shop page at once. Rank is loaded again on each
    // visit, the shop just while its panel is empty; task and wish are left to `request`.
    const bool isEmpty = page->children().empty();
    // The player may have claimed points since his last visit.
    if (tab_ == rank || (isEmpty && tab_ == shop)) loadPage(tab_);
    if (isEmpty && tab_ == orders) addPage(orders, makeCarnivalOrders());
    // Stops an earlier action that may still be running and puts the page back in place before the
    // new one begins.
    page->stopActions();
    page->setY(0);
    AM::nodeAction(page);

    setVisible("Image_hpGoldBg", tab_ == rank || tab_ == shop);
    const bool isNight = tab_ == wish;
    setVisible("day", !isNight);
    setVisible("body", !isNight);
    setVisible("night", isNight);
    setVisible("ripple", isNight);
}

void SnakeCarnival::updateRedDots() {
    // Buttons 4 and 5 are the tabs task and wish. The event combines both counts into one flag for
    // its listeners.
    setVisible("Button_tab_4/Image_redPoint", claimableTasks_ > 0);
    setVisible("Button_tab_5/Image_redPoint", wishesLeft_ > 0);
    Events::dispatch(TM::UPDATE_SANKE_CARNIVAL_REDPOINT, wishesLeft_ > 0 || claimableTasks_ > 0);
}
