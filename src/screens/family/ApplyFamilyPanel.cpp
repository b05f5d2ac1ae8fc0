// Lists the families that the player can join, each as a house. Some accept new members at once, others must approve
// the application.

#include "engine/base/Clock.h"
#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
constexpr int kPage = 1630002;
enum ClickCode { joinTapped = 1, applyTapped, createTapped, searchTapped = 5, fastApplyTapped };
// Compared with the server time, which counts whole seconds, so that repeated pulls at the end of
// the list don't repeat the tip each time.
constexpr int64_t kEndTipGapSeconds = 3;
// `kSettleSeconds` serves twice: it blocks page requests just after the list was updated, and it
// delays the guide.
constexpr double kSettleSeconds = 0.3, kMinPull = 40, kDropHeight = 140;
constexpr Color kTooExpensiveColor{255, 120, 110};
constexpr int kHousePictures = 5, kWindows = 5, kFirstColorId = 19;
constexpr const char* kGuideKey = "familyGuide_1_";
enum TextId { fullWord = 10013, appliedWord = 10014, emptyWord = 10036 };

void trackClick(int clickCode) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(clickCode)); }

// Requests go out through FamilyService, and the answers arrive as events, upon which the panel
// reads FamilyModel again. `invited_` and `searched_` together tell which list is on screen: the
// family from a chat invitation, search results, or the general list. This decides whether a
// family glows, whether further pages may be requested, and whether a reconnect may reload the
// list.
class ApplyFamilyPanel : public BaseGame {
public:
    explicit ApplyFamilyPanel(const Json& para)
        : fromResults_(para["fromFinishPanel"].flag()),
          invitation_(para["chatData"]),
          invited_(para["fromChat"].flag()) {}

    void onEnter() override {
        load("family/applyFamily1.csb");
        AM::playMusicWhileOpen(this, "evening");
        AM::nodeAction(node("bg"));
        AM::setPos(node("btn_close"), {1, 1});
        rows_.build({.host = node("list"),
                     .layout = "family/applyFamilyTemplate1.csb",
                     .gap = {0, 4},
                     .endPadding = 90,
                     .muted = true,
                     .emptyHint = node("Text_empty"),
                     .onPastEnd = [this] { requestNextPage(); }},
                    [this](ListCell& cell, const FamilyInfoVO& family) { showHouse(cell, family); });
        listenToPulls();
        trackVisit(kPage);
        onTap("btn_search", [this] { search(); });
        // The tap is reported even when `familyCD()` then keeps the creation panel from opening.
        onTap("btn_create", [this] {
            trackClick(createTapped);
            if (!FM::familyCD()) Panels::open("CreateFamilyPanel", {}, this);
        });
        onTap("btn_fast", [this] { applyFast(); });
        onTap("btn_cooling", [] { TipMg::showTip("一键申请冷却中"); });
        auto input = node<TextField>("input");
        // The field starts empty. The button then follows the text only when editing ends or a
        // search runs, not with each letter.
        node("btn_search")->setEnabled(false);
        input->onEvent([this](TextField::Event event) {
            if (event != TextField::Event::ended) return;
            const bool hasText = !node<TextField>("input")->text().empty();
            node("btn_search")->setEnabled(hasText);
            if (hasText) return search();
            const bool showedResults = searched_;
            // Without an invitation this returns to the general list, which may be reloaded again.
            // With one, the flag stays true after a search: false would mean that the invited
            // family is still shown, and would block further pages and make its row glow.
            searched_ = invited_;
            if (showedResults) c2sFamilyList(1, false);  // shows all families again
        });

        listen(FM::CHECKFAMILYLISTCHANGE, [this] { showList(); });
        // if the server has refused a page, the player can pull for it again
        listen(TM::getID(Messages::SYSTEM_ERROR), [this](const Event& event) {
            // Errors of other commands say nothing about the page under way, so they leave the
            // flag alone.
            if (Json::parse(event.value.text())["cmdIndex"].integer() == Messages::FAMILY_LIST) awaitingPage_ = false;
        });
        // Only replaces the records and redraws them. Going through showList() instead could jump
        // to the top and would clear `awaitingPage_` although the page has not arrived.
        listen(FM::APPLY_FAMILY_CHANGE, [this] {
            rows_.records() = FamilyModel.getCheckFamilyDic();
            rows_.refresh();
        });
        listen(FM::FAST_JOIN_SUCCESS, [] {
            FM::showTips("一键申请成功");
            c2sFamilyList(1, false);
        });
        // Set by the event and not in search(), so that paging and reloading go by the old list
        // until the event comes.
        listen(FM::FAMILY_SEARCH_OK, [this] { searched_ = true; });
        listen(FM::CREATEFAMILY, [this] { joined(); });
        auto reloadList = [this] {
            // A reload fetches page 1 of the general list, which would replace an invited family
            // or search results. So it is limited to the case where neither is shown.
            if (!invited_ && !searched_) loadFamilies([] { c2sFamilyList(1, false); });
        };
        listen(FM::CONNECTED, reloadList);
        onOutdated(reloadList);
        listen(TM::UPDATE_DIAMOND, [this] { showCost(); });
        showCost();
        // Comes after the listeners, so that they are in place when the answer arrives. An
        // invitation looks up its one family by name and index; otherwise page 1 of the general
        // list is requested.
        loadFamilies([this] {
            if (invited_) c2sFamilySearch(invitation_["familyName"].text(), invitation_["familyIdx"].text());
            else c2sFamilyList(1, true);
        });
        // Draws what the model holds already; showList() repeats this with each list. Until
        // `fastApply` exists, both buttons and the gift stay hidden.
        showFastApply();
    }

private:
    void showCost() {
        const int64_t cost = FM::Model::createCost();
        setText("cost", std::to_string(cost));
        // A balance equal to the cost is enough: with 100 diamonds, a cost of 100 keeps the
        // default color and 101 gets the warning color. `Color{}` also takes the warning back when
        // diamonds have been added.
        node<Text>("cost")->setColor(double(cost) > PD::user.diamond ? kTooExpensiveColor : Color{});
    }

    // --- The list

    void loadFamilies(std::function<void()> request) {
        // The last argument asks the rows, not the request, so it holds as soon as at least one
        // family is listed.
        loadWithRetry(this, std::move(request), {}, [this] { return !rows_.records().empty(); });
    }
    void showList() {
        // Starts the pause in which requestNextPage() ignores pulls.
        shownAt_ = Clock::uptime();
        highlightedFamily_ = invited_ && !searched_ ? invitation_["familyIdx"].text() : "";
        // At first, the houses drop into place. A further page keeps the list's position.
        UpdatePara para{.withAnimation = rows_.records().empty(), .from = {0, -kDropHeight}};
        // Only a further page that the player pulled for keeps the position; a first page, a
        // reload or search results start at the top. The flag must be read here, before the next
        // line clears it.
        if (!awaitingPage_) para.jumpTo = 0;
        awaitingPage_ = false;
        rows_.show(FamilyModel.getCheckFamilyDic(), para);
        showFastApply();
    }

    // Called when the player pulls the list past its end. Ignores the first moment after an update, when the list may
    // move by itself.
    void requestNextPage() {
        // An invitation shows a single family and has no further pages. `awaitingPage_` stops a
        // second request while one is under way. If the list was updated at uptime 12.0, pulls
        // count from 12.3 on.
        if ((invited_ && !searched_) || awaitingPage_ || Clock::uptime() < shownAt_ + kSettleSeconds) return;
        // A false result means that nothing was requested, which is taken as the end of the list.
        awaitingPage_ = tryRequestNextPage();
        const int64_t now = PD::getServerTime_Sec();
        // After a tip at second 100, pulls up to second 103 stay silent, and one at 104 shows it
        // again. `endTipAt_` starts at 0, so the first tip comes at once.
        if (awaitingPage_ || now - endTipAt_ <= kEndTipGapSeconds) return;
        endTipAt_ = now;
        TipMg::showTip("没有数据了");
    }

    // Detects pulls while the list is empty. The hint `Text_empty` listens for them, because the list takes the touches
    // from all nodes below it.
    void listenToPulls() {
        node("Text_empty")
            ->listenTouch({.began =
                               [this](const Touch& touch) {
                                   // Stored before the check, because the end of the touch is
                                   // measured against it. The touch is accepted only while there
                                   // are no rows and only inside the list's area; with rows,
                                   // `onPastEnd` detects the pulls.
                                   pulledFrom_ = touch.point.y;
                                   return rows_.records().empty() && node("list")->containsPoint(touch.point);
                               },
                           .ended =
                               [this](const Touch& touch) {
                                   // A touch that began at y 300 must end beyond 340. A pull the
                                   // other way gives a negative difference and does nothing. The
                                   // guards of requestNextPage() apply here as well.
                                   if (touch.point.y - pulledFrom_ > kMinPull) requestNextPage();
                               }});
    }

    void showHouse(ListCell& cell, const FamilyInfoVO& family) {
        // Color 19 gives index 0 and house-1, 23 gives house-5, and 24 starts again at house-1.
        // Ids below 19 are raised to index 0, because a negative remainder would name a picture
        // outside 1 to 5.
        const int colorIndex = std::max(0, family.styles[FM::StyleType::BOTTOM_COLOR] - kFirstColorId);
        cell.setPicture("house", "findfamily/house-" + std::to_string(colorIndex % kHousePictures + 1));
        cell.setVisible("glow", family.familyIndex == highlightedFamily_);
        AM::showBoardRank(ByName(cell.node("place")), family.rankId);
        showFamilyIcon(cell.node("familyIcon"), FM::getFamilyStyle(family.styles));
        cell.setText("name", family.familyName);
        cell.setText("leader", family.leaderNickname);
        cell.setText("level", "Lv." + std::to_string(family.familyGrade));
        cell.setText("active", std::to_string(family.activationWeekly));
        cell.setText("members", std::to_string(family.memberNum) + "/" + std::to_string(family.maxMemberNum));
        cell.setVisible("event", family.seasonGroupId > 0);
        // Lights the windows in proportion to the members. With 20 of 50 members, 100 is compared
        // with 50, 100, 150 and so on, which lights two windows. Multiplying both sides avoids the
        // rounding of an integer division. A family with at least one member has the first window
        // lit, even if its share is below a fifth.
        for (int i = 1; i <= kWindows; ++i)
            cell.setVisible("lit_" + std::to_string(i),
                            family.memberNum * kWindows >= i * family.maxMemberNum || (i == 1 && family.memberNum > 0));

        // With any other status, neither button and no marker is shown.
        const bool canApply = family.status == FamilyInfoVO::none, applied = family.status == FamilyInfoVO::applied;
        const bool needsHigherLevel = family.dressUpRequired > PD::user.dressLv;
        cell.setVisible("dressText", needsHigherLevel);
        cell.setText("dressText", "装扮等级>=" + std::to_string(family.dressUpRequired));
        cell.setVisible("applyText", canApply && !family.isAgree && !needsHigherLevel);
        // `isAgree` selects the button for families that must approve the application. A dress
        // level that is too low doesn't hide the buttons; apply() explains it after the tap.
        cell.setVisible("btn_apply", canApply && family.isAgree);
        cell.setVisible("btn_join", canApply && !family.isAgree);
        cell.setVisible("marker", applied);
        cell.setText("markerText", AM::setLanguage(appliedWord));
        // A family to which the player has already applied shows that marker alone, even if it is
        // full.
        cell.setVisible("full", family.isFull() && !applied);
        cell.setText("fullText", AM::setLanguage(fullWord));
        // The handler keeps a copy of the family, because the records can be replaced while the
        // row is on screen.
        for (const char* button : {"btn_apply", "btn_join"}) cell.onTap(button, [family] { apply(family); });
    }

    // Tests `familyCD()` and then the dress level, so that only a tap that leads to a request is
    // reported.
    static void apply(const FamilyInfoVO& family) {
        if (FM::familyCD()) return;
        if (family.dressUpRequired > PD::user.dressLv) return TipMg::showTip("装扮等级不足");
        Machine::trackPage(kPage, GPD::TYPE_CLOSE, std::to_string(family.isAgree ? applyTapped : joinTapped));
        c2sJoinFamily(family.familyIndex);
    }

    // Runs from the button and from the end of editing, so it reads the field itself and handles
    // empty text.
    void search() {
        const std::string keywords = node<TextField>("input")->text();
        node("btn_search")->setEnabled(!keywords.empty());
        if (keywords.empty()) return FM::showTips(AM::setLanguage(emptyWord));
        trackClick(searchTapped);
        // Captures the words by value, so that the request doesn't depend on later edits of the
        // field.
        loadFamilies([keywords] { c2sFamilySearch(keywords); });
    }

    // --- Applying to many families at once, and the gift for a first family

    void showFastApply() {
        const auto& fastApply = FamilyModel.fastApply;
        // The model has milliseconds and the server clock seconds: 90,500 becomes 90, and the
        // pause is over once the clock shows 90. Without `fastApply`, 0 means no pause.
        const int64_t nextTime = fastApply ? fastApply->nextAvailableTs / 1000 : 0;
        const bool coolingDown = nextTime > PD::getServerTime_Sec();
        setVisible("btn_fast", fastApply && !coolingDown && !invited_);
        setVisible("btn_cooling", coolingDown);
        // When the countdown ends, the same method runs again and swaps the two buttons.
        if (coolingDown)
            startCountDown(node<Text>("Text_cd"), nextTime,
                           {.callback = [this] { showFastApply(); }, .strFormat = "(%s)", .formatType = 2});
        const bool showsGift = fastApply && !fastApply->firstTimeRewards.empty() && !invited_;
        setVisible("Node_first", showsGift);
        if (!showsGift) return;
        const ItemVO& reward = fastApply->firstTimeRewards.front();
        AM::updateCommonItem(node("Node_first/item"),
                             {.itemId = reward.itemId, .num = reward.itemNum, .showInfo = true});
        if (!fastApply->fastJoinText.empty()) setText("Node_first/desc", fastApply->fastJoinText);
        // Reached only when the gift is shown, so the guide doesn't start without one.
        after(kSettleSeconds, [this] { guide(); });
    }

    void applyFast() {
        const auto& fastApply = FamilyModel.fastApply;
        if (!fastApply || fastApply->fastApplyStatus == FM::FastApply::noFamily)
            return TipMg::showTip("当前无可申请家族");
        trackClick(ClickCode::fastApplyTapped);
        c2sFastApplyFamily();
    }

    // Runs after a delay, so it checks the state anew: by then the button may be hidden by a
    // cooldown or the model may have lost `fastApply`, whose text is used below.
    void guide() {
        auto button = node("btn_fast");
        if (!isFamilyGuideDue(kGuideKey) || !button->visible() || !FamilyModel.fastApply) return;
        GuidePara para = pointingAt(button, false, {0, 40});
        showFamilyGuide(this,
                        {.key = kGuideKey,
                         .text = FamilyModel.fastApply->fastJoinText,
                         .voice = "family_join_guide1",
                         .ended = [] { finishGuide(1); }},
                        std::move(para));
    }

    // Called when the player has joined or created a family.
    void joined() {
        if (invited_) TipMg::showTip("加入成功，欢迎回家！");  // the chat covers the family's screen
        // A player who came from the results stays there and gets only a tip; otherwise the
        // family's screen opens before this panel closes.
        if (fromResults_) TipMg::showTip("成功");
        else FM::tryOpenFamily();
        close();
    }

    ListOf<FamilyInfoVO> rows_;
    bool fromResults_;
    Json invitation_;                // from the chat: `familyIdx` and `familyName`
    std::string highlightedFamily_;  // its row glows; "": none
    // `awaitingPage_` is set when a page request goes out, and cleared by the next list or by an
    // error of the list command.
    bool invited_, searched_ = false, awaitingPage_ = false;
    // `shownAt_` is uptime, whereas `endTipAt_` below is server time; the two can't be compared
    // with each other.
    double shownAt_ = 0, pulledFrom_ = 0;
    int64_t endTipAt_ = 0;
};

Panels::Entry entry("ApplyFamilyPanel", [](const Json& para) { return make<ApplyFamilyPanel>(para); });
}  // namespace
