// The window with the eleven rank boards: the menu at the left, the tabs, and a mountain with avatars at the right. A
// BoardView loads and shows the rows of each board.

#include <algorithm>
#include <array>
#include <memory>
#include <set>
#include <utility>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/rank/BoardView.h"
#include "src/screens/rank/Texts.h"

using namespace Ranks;

namespace {
// Lets the player browse the rank boards by region, period, gear and mode. choice_ holds the
// current selection, so a change is written there before anything is drawn or loaded from it. The
// menu goes through showBoard, and the tabs go through the choose methods, which reset the views
// whose rows no longer fit. Each board gets its BoardView on first use; its first page comes back
// through onFirstPage, which updates the tips and the avatars on the mountain. buildMenu and
// buildTabs must run before showBoard, which uses the entries and tabs they make.
constexpr int kPage = 1200003, kFamilyPage = 1630012;
constexpr const char* kFrameName = "kuangAnimi";  // plays around the menu entry that was chosen
constexpr double kIgnoredInset = 40, kMaxInset = 60;
constexpr TabRow::TextColors kTabTextColors{{199, 97, 17}, {106, 108, 165}},
    kBarTextColors{{199, 97, 17}, {209, 219, 255}};
const std::set<int> kWithoutRegions{Family, Dld, Baping}, kWithTips{Wujin, Survive, MeiLi, Team, ShouHu, Dld, Baping};

// The path up the mountain, from the bottom. The better the player's rank, the higher the spot of the avatar.
struct Spot {
    int maxRank;
    Vec2 at;
};
// maxRank must fall from entry to entry, because moveOwnClimber stops at the first spot whose
// limit the rank misses. The first limit is never compared, so a rank beyond 1,000,000 stands
// there too.
constexpr Spot kMountainPath[] = {{1'000'000, {1129, 180}}, {100, {1133, 245}}, {50, {1208, 270}},
                                  {20, {1232, 307}},        {10, {1210, 354}},  {5, {1160, 430}}};
constexpr double kHopSeconds = 0.28;
constexpr double kMountainShift = 110;  // moves a mountain that is enlarged for the screen away from the rows
constexpr Vec2 kBesidePeriods{526, 36}, kBesideRegions{451, 115};  // positions of the tips

class RankPanel : public BaseGame {
public:
    explicit RankPanel(const Json& para) {
        choice_.board = std::clamp(int(para["board"].integer(MeiLi)), int(MeiLi), kBoardCount);
        // "scope" has two meanings: a gear from 1 to 3 or, for Baping, a mode from 1 to 2 with 2
        // as the default.
        choice_.gear = std::clamp(int(para["scope"].integer(1)), 1, 3);
        if (choice_.board == Baping) choice_.mode = std::clamp(int(para["scope"].integer(2)), 1, 2);
        choice_.period = std::clamp(int(para["period"].integer(Day)), int(Day), kPeriodCount);
        previousBoard_ = choice_.board;
        if (choice_.board == Family) Machine::trackPage(kFamilyPage, GPD::TYPE_SHOW, "1");
    }

    void onEnter() override {
        // RankchangeAreaPanel sends this when it is left, even if the region is unchanged, and
        // this window then turns to the regional board.
        listen(TM::UPDATE_RANK_AREA, [this](const Event& event) {
            region_ = event.value.text();
            chooseRegion(true);
        });
        const int feature = PD::funcEnums::ActRank, visited = PD::funcLockStateEnums::End;
        // Read before setFuncState changes it, because the guide at the end of this method depends
        // on the old state.
        const bool isFirstVisit = PD::getFuncState(feature) < visited;
        if (isFirstVisit) PD::setFuncState(feature, visited);
        load("rank/csb/rank.csb");
        fitScreen();
        trackVisit(kPage);
        onTap("whBtn", [this] { showRewards(); });
        onTap("jtBtn", [this] { Panels::open("RankchangeAreaPanel", {{"area", region_}}, this); });
        listen(TM::NEW_DAY, [this] { resetBoards(true); });
        buildMenu();
        buildTabs();
        showBoard(choice_.board);
        if (isFirstVisit)
            AM::createGuide({.parent = this, .noTargetTipStr = LG::rankData::tip})->setName("FirstInGuidePanel");
    }

private:
    void fitScreen() {
        // Only the part of the safe area beyond 40 moves the menu, up to 60: a safe area of 70
        // gives 30, and one of 120 gives 60. The boards and the title bar move by half of that.
        const double inset =
            Stage::safeArea().x > 0 ? std::clamp(Stage::safeArea().x - kIgnoredInset, 0.0, kMaxInset) : 0;
        auto menu = node("img_meunbg");
        AM::setPos(menu, {-1, -1}, {inset, 0});
        menu->setSize({menu->width(), Stage::size().height});
        Layouts::refresh(*menu);
        auto boards = node("boards");
        AM::setPos(boards, {-1, -1}, {inset / 2, 0});
        AM::setSize(boards, 3, {2, 2});
        auto bar = node("Image_title");
        AM::setPos(bar, {-1, 1}, {inset / 2, 0});
        bar->setSize({bar->width() + 2 * Stage::marginBeyondDesign().width, bar->height()});
        Layouts::refresh(*bar);
        AM::setPos(node("btn_close"), {1, 1});
        // The scenery is scaled to the full height of the screen. At scale 1.2 it is shifted by 22
        // (110 * 0.2), at scale 1 not at all.
        const double scale = Stage::size().height / node("scenery")->height();
        AM::setPos(node("scenery"), {1, -1}, {kMountainShift * (scale - 1), 0});
        node("scenery")->setScale(scale);
    }

    void buildMenu() {
        auto sample = node("Button_listItem");
        auto list = node<ListView>("ListView_1");
        for (int number = 1; number <= kBoardCount; ++number) {
            Ref<Node> entry = sample->clone();
            entry->setName("board_" + std::to_string(number));
            entry->setVisible(true);
            const std::string picture = std::string("rank/") + boardOf(number).picture;
            const ByName parts(entry);
            parts.setPicture("Image_select", picture + ".png");
            parts.setPicture("Image_normal", picture + "2.png");
            entry->onClick([this, number] {
                AM::playSound(TM::CLICK_BUT);
                const int family = PD::funcEnums::FAMILY;
                if (number == Family && PD::getFuncState(family) == PD::funcLockStateEnums::Locked)
                    return TipMg::showTip(PD::getFuncLockTip(family));
                showBoard(number);
            });
            // Stored even if the entry isn't put in the list, because showBoard marks the entries
            // of all boards and would meet a null pointer.
            entries_[size_t(number)] = entry;
            if (number != Dld || PD::isOpenDldModel()) list->push(entry);
        }
    }

    void buildTabs() {
        regions_.build({.host = *this, .tabPrefix = "topTab", .textColors = kBarTextColors},
                       [this](int tab) { chooseRegion(tab == 2); });
        periods_.build(
            {.host = *this, .count = kPeriodCount, .tabPrefix = "Image_title/tab", .textColors = kTabTextColors},
            [this](int tab) { choosePeriod(tab); });
        gears_.build({.host = *this, .count = 3, .tabPrefix = "diffTab", .textColors = kBarTextColors},
                     [this](int tab) { chooseGear(tab); });
        modes_.build({.host = *this, .tabPrefix = "bapingTab", .textColors = kBarTextColors},
                     [this](int tab) { chooseMode(tab); });
        regions_.choose(1);
        periods_.choose(choice_.period);
        gears_.choose(choice_.gear);
        modes_.choose(choice_.mode);
        // Mode 1 has no visible tab, but the window can still be opened with it through "scope".
        modes_.tab(1)->setVisible(false);
        // Measured before placePeriods moves the tabs for the first time; after that, their
        // positions depend on the board.
        firstTab_ = periods_.tab(1)->x();
        tabStep_ = periods_.tab(3)->x() - periods_.tab(2)->x();
    }

    // --- Boards

    BoardView& view() {
        // Made on first use, so a board that is never opened has no view. Index 0 stays empty,
        // because boards count from 1.
        auto& view = views_[size_t(choice_.board)];
        if (!view)
            view = std::make_unique<BoardView>(
                *this, node("boards"), choice_,
                BoardView::Handlers{
                    .onFirstPage = [this](BoardView& board, bool hasRewards) { onFirstPage(board, hasRewards); },
                    .onProvince =
                        [this](const std::string& province) {
                            region_ = province;
                            showRegionNames();
                        }});
        return *view;
    }

    void showBoard(int number) {
        // The new number must be in choice_ first, since view() and the calls below read it. The
        // old one is kept for correctPeriod, which checks whether the families' board is being
        // left.
        previousBoard_ = std::exchange(choice_.board, number);
        showTips();
        placePeriods();
        showRegionNames();
        for (auto& other : views_)
            if (other) other->show(false);
        view().show(true);
        // This may change the period, so it comes before the tracking, which then reports the
        // period that is really shown.
        correctPeriod();
        node("regions")->setVisible(!kWithoutRegions.contains(number));
        setVisible("jtBtn", !kWithoutRegions.contains(number));
        setVisible("whBtn", number != Family);
        node("diffTab")->setVisible(number == Dld);
        node("bapingTab")->setVisible(number == Baping);
        for (int entry = 1; entry <= kBoardCount; ++entry) markEntry(entry, entry == number);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(analyticsCodeOf(choice_)));
        showClimbers(view());
        if (view().isDirty()) view().load();
    }

    void markEntry(int number, bool chosen) {
        Node* entry = entries_[size_t(number)].get();
        const ByName parts(entry);
        for (const char* part : {"Image_selectBg", "Image_select"}) parts.setVisible(part, chosen);
        parts.setVisible("Image_normal", !chosen);
        entry->setTouchEnabled(!chosen);
        // The frame plays once and removes itself, so it may be gone already. If it isn't, it must
        // go before another one is added.
        if (Node* frame = entry->child(kFrameName)) frame->remove();
        if (!chosen) return;
        const Vec2 at{entry->width() / 2 - 30, entry->height() / 2};
        if (Skeleton* frame =
                AM::addSpine(entry, "spine/rank/wjms_kuang", {.pos = at, .loop = false, .autoRemove = true}))
            frame->setName(kFrameName);
    }

    void placePeriods() {
        // The string lists the offered periods as digits. With "14", tab 1 stands at firstTab_,
        // tabs 2 and 3 are hidden, and tab 4 moves up to firstTab_ + tabStep_, so no gap remains.
        const std::string offered = boardOf(choice_.board).periods;
        double x = firstTab_;
        for (int period = Day; period <= kPeriodCount; ++period) {
            auto tab = periods_.tab(period);
            const bool isOffered = offered.find(char('0' + period)) != offered.npos ||
                                   (period == PreSeason && choice_.board == Family && PD::user.familyLastSeason);
            tab->setVisible(isOffered);
            tab->setX(x);
            if (isOffered) x += tabStep_;
        }
    }

    void correctPeriod() {
        // The period carries over from board to board, so one that the new board lacks falls back
        // to Day. This uses setPeriod and not choosePeriod, which would drop the change while the
        // view is loading.
        const int period = choice_.period, board = choice_.board;
        // Only the families' board has seasons. The window can't open with a season either.
        const bool isLeavingSeasons = previousBoard_ == Family && period >= CurSeason;
        const bool isMissing = (board == Dld && period > Week) ||
                               ((board == Devour || board == Baping) && period == Month) ||
                               (board == Family && period == Total);
        if (isLeavingSeasons || isMissing) setPeriod(Day);
    }

    // --- Tabs. A change resets the rows of all boards.

    void resetBoards(bool reloads) {
        // Boards that were not opened yet have no view to reset. If reloads is false, the shown
        // board keeps its rows, and the others wait until showBoard finds them dirty.
        for (int number = 1; number <= kBoardCount; ++number)
            if (auto& view = views_[size_t(number)]; view && (reloads || number != choice_.board)) view->reset();
        if (reloads) view().load();
    }
    void chooseRegion(bool regional) {
        choice_.regional = regional;
        regions_.choose(regional ? 2 : 1);
        showRegionNames();
        showTips();
        resetBoards(choice_.board != Dld && choice_.board != Baping);  // the melee and domination have no regions
    }
    void choosePeriod(int period) {
        if (!view().isLoading()) setPeriod(period);
    }
    void setPeriod(int period) {
        choice_.period = period;
        periods_.choose(period);
        resetBoards(true);
    }
    void chooseGear(int gear) {
        choice_.gear = gear;
        gears_.choose(gear);
        resetBoards(true);
    }
    void chooseMode(int mode) {
        choice_.mode = mode;
        modes_.choose(mode);
        resetBoards(true);
    }

    // Returns 浙江 for 浙江省.
    static std::string shortRegionName(const std::string& region) {
        // Cuts at the first ending that is found, so 香港特别行政区 gives 香港. A name without such an
        // ending is returned whole.
        for (const char* ending : LG::rankStrchar)
            if (size_t at = region.find(ending); at != region.npos) return region.substr(0, at);
        return region;
    }
    void showRegionNames() {
        regions_[1].setText("Text_name", LG::worldRank);
        if (!region_.empty())
            regions_[2].setText("Text_name", shortRegionName(region_) + (choice_.regional ? LG::bang : LG::dangqian));
    }

    void showTips() {
        const LG::RankTip& tip = choice_.board == Team ? LG::rankTipText_zudui : LG::rankTipText[choice_.period - 1];
        setText("tipNode1/text", tip.when);
        setText("tipNode1/paid", tip.paid);
        const bool besideTabs = *boardOf(choice_.board).periods != 0;
        for (const char* text : {"tipNode1", "tipNode2"})
            node(text)->setPosition(besideTabs ? kBesidePeriods : kBesideRegions);
        // The two tips exclude each other through choice_.regional. The national one also waits
        // until a first page has shown that this board and period have rewards.
        setVisible("tipNode1", !choice_.regional && kWithTips.contains(choice_.board) &&
                                   rewardedBoards_.contains({choice_.board, choice_.period}));
        setVisible("tipNode2", choice_.regional && !kWithoutRegions.contains(choice_.board));
    }

    void showRewards() {
        constexpr const char* kNames[] = {"daily", "week", "month"};
        Json para{{"is_province", int(choice_.regional)},
                  {"board", choice_.board},
                  {"gear", choice_.gear},
                  {"model", LG::baping::mode[choice_.mode]}};
        // A period after Month has no name in the array, so the type is left out and the rewards
        // window sends no period.
        if (choice_.period <= Month) para.set("type", kNames[choice_.period - 1]);
        Panels::open("RankJiangciPanel", para, this);
    }

    // --- The mountain, with the avatars of the three best players and of the player

    void onFirstPage(BoardView& board, bool hasRewards) {
        // Recorded before the check for a late reply, so that the tip is also known when that
        // board is shown again.
        const std::pair key{board.number(), choice_.period};
        if (hasRewards) rewardedBoards_.insert(key);
        else rewardedBoards_.erase(key);
        if (board.number() != choice_.board) return;  // the reply came late, another board is shown now
        showTips();
        showClimbers(board);
    }

    void showClimbers(BoardView& board) {
        for (int rank = 1; rank <= 3; ++rank) {
            auto climber = node("climber_" + std::to_string(rank));
            const bool isTaken = choice_.board != Family && board.rows().size() >= size_t(rank);
            climber->setVisible(isTaken);
            if (!isTaken) continue;
            // A copy, so that clearing accid leaves the board's own row unchanged.
            AM::PlayerCard player = board.rows()[size_t(rank) - 1].player;
            player.accid.clear();  // a tap opens no profile, because the rows are in front of the avatars
            AM::showHead(ByName(climber).node("head"), player);
        }
        moveOwnClimber(board);
    }

    void moveOwnClimber(BoardView& board) {
        auto me = node("me");
        // 0 stands for no own row or no rank in it. It hides the avatar, as do ranks 1 to 3, which
        // have climbers of their own.
        const int64_t rank = board.own() ? board.own()->rank.value_or(0) : 0;
        me->setVisible(choice_.board != Family && rank > 3);
        if (!me->visible()) return;
        AM::PlayerCard own;
        own.headUrl = PD::user.headUrl;
        own.picFrameId = PD::user.picFrameId;
        AM::showHead(ByName(me).node("head"), own);
        ByName(me).setText("place", std::to_string(rank));
        // Climbs while the rank is within the limit of the next spot. Rank 37 passes 100 and 50
        // but not 20, so it ends at index 2.
        int spot = 0;
        while (spot + 1 < int(std::size(kMountainPath)) && rank <= kMountainPath[spot + 1].maxRank) ++spot;
        std::vector<Ref<Action>> hops;
        // On the way up, the avatar visits each spot: from 0 to 2 takes three hops, the first to
        // the old spot itself. On the way down from 4 to 1, min gives 1, so it goes there in a
        // single hop. There is at least one hop, so the sequence is never empty.
        for (int passed = std::min(spot, spot_); passed <= spot; ++passed)
            hops.push_back(Act::ease(Ease::backOut, Act::moveTo(kHopSeconds, kMountainPath[passed].at)));
        spot_ = spot;
        // A sequence still running from an earlier call would move the avatar at the same time.
        me->stopActions();
        me->run(Act::sequence(std::move(hops)));
    }

    Choice choice_;
    int previousBoard_ = MeiLi;
    std::string region_ = PD::user.province;  // of the regional board, as the last reply or choice says
    std::array<std::unique_ptr<BoardView>, kBoardCount + 1> views_;
    std::array<Ref<Node>, kBoardCount + 1> entries_;
    TabRow regions_, periods_, gears_, modes_;
    double firstTab_ = 0, tabStep_ = 0;
    std::set<std::pair<int, int>> rewardedBoards_;  // pairs of board and period whose rows contain rewards
    int spot_ = 0;                                  // index in kMountainPath of the player's avatar
};

Panels::Entry entry("RankPanel", [](const Json& para) { return make<RankPanel>(para); });
}  // namespace
