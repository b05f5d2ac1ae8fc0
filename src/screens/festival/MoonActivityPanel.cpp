// The Mid-Autumn festival. Its six nights open one after the other. Each has tasks, and their rewards contain pieces of
// a skin. The more pieces the player has, the brighter the large moon.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/festival/Texts.h"

namespace {
// Loads the nights with their tasks from the server and draws the chosen one. Each successful
// reply refills nights_ and goes through choose(), which redraws the tabs, the tasks, the skin and
// the progress; claiming a task or making a skin ends in a new request rather than in local
// changes. Pieces just won are held back in hiddenPieces_ until an icon has flown from the task to
// the skin, so the count rises on landing. While flyingPiece_ is in the air, further claims and
// making the skin are ignored.
constexpr int kPage = 1521000, kRulesPage = 1521002, kFirstNightPage = 1521003, kNights = 6;
// Added to a task's id in analytics, to tell what was tapped.
enum ClickCode { goTapped = 1000, claimTapped = 2000, adWatched = 2001, adSkipped = 2002 };

// The line along which the skin's snake lies in front of the moon, from the tail to the head.
const std::vector<Vec2> kSnakePath{{452, 296}, {442, 262}, {398, 234}, {349, 229}, {296, 231}, {244, 245},
                                   {212, 286}, {230, 333}, {277, 361}, {303, 404}, {300, 494}};
const SnakeShape kSnakeShape{.radius = 40, .headRadius = 80, .taperLength = 200};
// The chosen moon keeps the first scale; the ring around it only starts there and shrinks to 1.
constexpr double kChosenScale = 1.18, kPopSeconds = 0.2, kLightSeconds = 0.6, kRiseSeconds = 9, kLanternDrift = 60;
constexpr Color kPaleMoon{132, 152, 236};  // the large moon when the player has no pieces
constexpr double kFlySeconds = 0.4, kLandingScale = 0.2, kPulseSeconds = 0.2, kPulseScale = 1.6;

// Only the first entry of "prop" becomes the prize on display; an id of 0 hides it in the list.
// What was really won is read from the reply to the claim.
struct Task {
    explicit Task(const Json& record)
        : id(record["id"].integer()),
          key(record["key"]),
          name(record["name"].text()),
          complete(record["complete"].number()),
          need(record["need"].number()),
          state(ClaimState(record["state"].integer())),
          type(int(record["type"].integer())),
          forAd(record["is_video"].flag()),
          prize{record["prop"][0]["id"].integer(), record["prop"][0]["num"]} {}
    int64_t id;
    // Kept as it came, because claim() sends it back to name the task.
    Json key;
    std::string name;
    double complete, need;
    ClaimState state;
    int type;
    bool forAd;
    AM::RewardItem prize;
};

struct Night {
    explicit Night(const Json& record)
        : key(record["stage"]),
          unlocked(record["is_lock"].integer() == 1),
          skin(record["skinId"].integer()),
          owned(record["skinOwned"].integer() == 1),
          ownedPieces(record["skinDebrisOwned"].integer()),
          neededPieces(record["skinDebrisNeed"].integer()) {
        for (const Json& task : record["task"]) tasks.emplace_back(task);
    }
    // Compares the pieces the server reports, including those that are still flying.
    // showProgress() makes the same test with the shown pieces, so the tab's dot can appear before
    // the button does.
    bool canMakeSkin() const { return unlocked && !owned && ownedPieces >= neededPieces; }
    // Puts the dot on the tab and feeds the hall icon. A locked night gives false even if one of
    // its tasks is claimable, since checkUnlocked() would refuse the claim.
    bool hasUnclaimedReward() const {
        return canMakeSkin() || (unlocked && std::ranges::count(tasks, claimable, &Task::state) > 0);
    }
    // Needs the skin as well as the claimed tasks. A locked night is never done, so the event
    // counts as unfinished while a night in the list has yet to open.
    bool isDone() const {
        return unlocked && owned && std::ranges::all_of(tasks, [](const Task& task) { return task.state == claimed; });
    }

    // Sent back unchanged as "stage" with a claim.
    Json key;
    // The reply's "is_lock" reads the other way round from its name: 1 means that the night is
    // open.
    bool unlocked;
    int64_t skin;
    bool owned;
    int64_t ownedPieces, neededPieces;
    std::vector<Task> tasks;
};

// Returns the item that is collected to make the skin; 0 if there is none.
int64_t pieceItemOf(int64_t skinId) {
    const Item* item = AM::getDebrisDataBySkinId(skinId);
    return item ? item->id : 0;
}

class MoonActivityPanel : public BaseGame {
public:
    void onEnter() override {
        using Lock = PD::funcEnums;
        // Read before the next line stores the end state. The guide at the end of this method
        // depends on the old value and so appears on the first visit only.
        const bool first = PD::getFuncState(Lock::ActMidAutumnFestival) < PD::funcLockStateEnums::End;
        if (first) PD::setFuncState(Lock::ActMidAutumnFestival, PD::funcLockStateEnums::End);
        AM::preloadAd(TM::AD_VIDZQJL);
        load("moonActivity/moonActivityPanel.csb");
        AM::playMusicWhileOpen(this, "evening");
        fitScreen();
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        onTap("btn_close", [this] {
            track(GPD::TYPE_CLOSE);
            leave();
        });
        onTap("btn_rules", [this] {
            Machine::trackPage(kRulesPage, GPD::TYPE_SHOW);
            showRules(this, {{LG::moonactivityTip::rules[0], LG::moonactivityTip::rules[1]}},
                      [] { Machine::trackPage(kRulesPage, GPD::TYPE_CLICK); });
        });
        onTap("btn_make", [this] { makeSkin(); });
        for (int i = 0; i < kNights; ++i) {
            onTap(tab(i), [this, i] {
                // A tap on the chosen tab does nothing. The check is here and not in choose(),
                // because a refresh calls choose() with the same index to redraw the page.
                if (i != chosen_) choose(i);
            });
        }
        tasks_.build({.host = node("list"), .layout = "moonActivity/task.csb"},
                     [this](ListCell& cell, const Task& task) { showTask(cell, task); });
        // The second function reports a piece in flight. It matters because a reply ends in
        // choose(), which removes the piece before it lands.
        onOutdated([this] { request(); }, [this] { return ::isValid(flyingPiece_); });
        request();
        if (!first) return;
        if (auto* guide = AM::createGuide({.parent = this, .showFade = true, .noTargetTipStr = LG::moonData::tip}))
            guide->setName("FirstInGuidePanel");
    }

    void onExit() override {
        for (const char* large : {"festival/night", "festival/hills"}) Pictures::unload(large);
    }

private:
    // Node names count from 1 and indexes from 0: index 0 is "nights/night_1".
    static std::string tab(int night) { return "nights/night_" + std::to_string(night + 1); }
    // Each night has its own page number, counted up from the first one: index 2 is tracked as
    // 1521005. It follows chosen_, so set that first.
    void track(const std::string& action, const std::string& material = {}) const {
        Machine::trackPage(kFirstNightPage + chosen_, action, material);
    }
    // Null before the first reply, or if the list has no entry at chosen_. The pointer leads into
    // nights_ and must not be kept across a reply, which clears that vector.
    const Night* night() const { return size_t(chosen_) < nights_.size() ? &nights_[size_t(chosen_)] : nullptr; }

    // On taller screens, the nights stay at the top, and the list fills the additional height. Also starts the
    // lanterns.
    void fitScreen() {
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("corner"), {1, 1});
        AM::setPos(node("nights"), {0, 1});
        auto list = node("list");
        AM::setPos(list, {0, 1});
        // The margin counts twice: with a margin of 60, the list becomes 120 higher.
        list->setSize({list->width(), list->height() + 2 * Stage::marginBeyondDesign().height});
        for (const char* name : {"lantern_1", "lantern_2", "lantern_3"}) {
            auto lantern = node(name);
            // Smaller lanterns move less, as if farther away: a scale of 0.5 gives 30 instead of
            // 60. The way down is equally long, so they return to their start after 18 seconds and
            // don't creep off over time.
            const double distance = kLanternDrift * lantern->scaleX();
            lantern->run(
                Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(kRiseSeconds, {0, distance})),
                                            Act::ease(Ease::sineInOut, Act::moveBy(kRiseSeconds, {0, -distance}))})));
        }
    }

    void leave() {
        close();
        AM::showNextPop();
    }

    void request() {
        auto showReply = [this](const Reply& reply) {
            // After a failure, the nights from the last good reply stay on display.
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // If the player is looking at an earlier night, it stays chosen.
            const bool showNewest = nights_.empty() || chosen_ == newestNight();
            // showNewest had to be worked out before this, as newestNight() reads nights_. If
            // nights 0 to 2 were open and 2 was chosen, a reply that opens night 3 moves the
            // choice to 3; if 1 was chosen, it stays at 1.
            nights_.clear();
            for (const Json& row : reply.data()["list"]) nights_.emplace_back(row);
            if (showNewest) chosen_ = newestNight();
            // chosen_ is already set, so choose() doesn't see a new choice: the task list is
            // refreshed without animation or jump. The first reply still draws the skin, because
            // shownSkin_ starts at 0.
            choose(chosen_);
            updateHallIcon();
        };
        loadWithRetry(this, [this, showReply] { Machine::requestMsg("zq_task", {}, ifValid(this, showReply)); });
    }

    // Returns the index of the last night that is open. If it has no tab, returns 0.
    int newestNight() const {
        // Looks through the whole list and doesn't stop at a locked night. Open, open, locked
        // gives 1; with no open night it remains 0.
        int found = 0;
        for (int i = 0; i < int(nights_.size()); ++i)
            if (nights_[size_t(i)].unlocked) found = i;
        return found < kNights ? found : 0;
    }

    void updateHallIcon() const {
        // The first value turns false once the nights are done, or if the list is empty; the
        // second tells whether a reward is waiting. They are stored before the event goes out,
        // because the event itself carries no data.
        PD::moonActIcon = {!std::ranges::all_of(nights_, &Night::isDone),
                           std::ranges::any_of(nights_, &Night::hasUnclaimedReward)};
        Events::dispatch(TM::UPDATE_MOONACTIVITY_RED_POINT, "");
    }

    // Serves both a tap on a tab and a refresh. chosen_ must change before track(), night() and
    // showTab() are used, because they read it; isNewChoice therefore has to be taken first.
    void choose(int index) {
        const bool isNewChoice = index != chosen_;
        chosen_ = index;
        // A locked night can still be looked at; the player just gets a tip.
        if (const Night* shownNight = night(); shownNight && !shownNight->unlocked)
            TipMg::showTip(LG::moonactivityTip::wanchengQRWPZ);
        track(GPD::TYPE_SHOW);
        // A removed piece never lands, so the hidden pieces are released here. Otherwise the count
        // would stay too low.
        if (flyingPiece_) {
            flyingPiece_->remove();
            hiddenPieces_ = 0;
        }
        node("nights")->setVisible(true);
        for (int i = 0; i < kNights; ++i) showTab(i);
        auto ring = node("nights/chosen");
        // Only x follows the tab; the ring keeps its own height.
        ring->setPosition({node(tab(index))->position().x, ring->position().y});
        ring->setScale(kChosenScale);
        ring->run(Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, 1)));
        showNight(isNewChoice);
    }

    // The reply may hold fewer nights than there are tabs, and the surplus ones are hidden.
    void showTab(int index) {
        const bool exists = size_t(index) < nights_.size();
        setVisible(tab(index), exists);
        // The dots lie between two tabs, so the first tab has none and dots_1 belongs to the
        // second.
        if (index > 0) setVisible("nights/dots_" + std::to_string(index), exists);
        if (!exists) return;
        const Night& shownNight = nights_[size_t(index)];
        const ByName parts(node(tab(index)));
        parts.node("moon")->setScale(index == chosen_ ? kChosenScale : 1);
        parts.setVisible("moon", shownNight.unlocked);
        parts.setVisible("locked", !shownNight.unlocked);
        parts.setVisible("dot", shownNight.hasUnclaimedReward());
        parts.node<Text>("name")->setColor(index == chosen_ ? Color{255, 224, 122} : Color{255, 255, 255});
    }

    void showNight(bool isNewChoice) {
        const Night* shownNight = night();
        // With no night to show, the list is emptied and the rest is skipped, as showProgress()
        // needs one.
        if (!shownNight) return tasks_.show({});
        tasks_.show(shownNight->tasks,
                    {.withAnimation = isNewChoice, .jumpTo = isNewChoice ? std::optional(0) : std::nullopt});
        // Rebuilds the snake only for a new choice or another skin, so a refresh after a claim
        // leaves it as it is.
        if (isNewChoice || shownSkin_ != shownNight->skin) {
            shownSkin_ = shownNight->skin;
            SnakeShape shape = kSnakeShape;
            shape.skinID = shownNight->skin;
            showSnakeAt(node("skin"), shape, kSnakePath);
        }
        const Item* skin = GD::items[shownNight->skin];
        setText("skinName", skin ? AM::plainName(skin->itemName) : "");
        setVisible("piece", pieceItemOf(shownNight->skin) != 0);
        if (const auto icon = AM::getItemIcon(pieceItemOf(shownNight->skin)))
            AM::showItemIcon(node<Image>("piece/icon"), *icon, 0.6);
        showProgress();
    }

    // Leaves out new pieces that are still flying to the skin.
    void showProgress() {
        // Needs a chosen night. showNight() returns early without one, and a flight, whose landing
        // also calls this, starts only with one.
        const Night& shownNight = *night();
        // With 12 pieces owned and 3 still hidden, 9 are shown. The limit keeps the number from
        // going below 0 if the reply doesn't include the new pieces yet.
        const int64_t shownPieces = std::max<int64_t>(0, shownNight.ownedPieces - hiddenPieces_);
        // 9 of 30 gives 30. The player may own more pieces than needed, so the result is held at
        // 100, which also keeps the colours below in range.
        const double percent =
            std::clamp(AM::percent(double(shownPieces), double(shownNight.neededPieces)), 0.0, 100.0);
        node<Bar>("progress")->setPercent(percent);
        setText("count", std::to_string(shownPieces) + "/" + std::to_string(shownNight.neededPieces));
        // Uses the shown pieces, so the button appears only when the last piece has landed.
        const bool ready = shownNight.unlocked && !shownNight.owned && shownPieces >= shownNight.neededPieces;
        setVisible("owned", shownNight.unlocked && shownNight.owned);
        for (const char* part : {"btn_make", "ready"}) setVisible(part, ready);
        // Completes the set: of "owned", the make button with "ready", and "makeLater", exactly
        // one state shows.
        setVisible("makeLater", !ready && !(shownNight.unlocked && shownNight.owned));
        for (const char* part : {"track", "progress", "count", "piece"}) setVisible(part, !shownNight.owned);
        const double brightness = shownNight.owned ? 1 : percent / 100;
        // Moves each colour channel from the pale value towards 255. At 30 percent, red is 132 +
        // 123 * 0.3 = 168.9, cut to 168; with the skin owned, the moon becomes white.
        auto shade = [brightness](int pale) { return uint8_t(pale + (255 - pale) * brightness); };
        // Ends a tint that is still running from the last call; two at once would pull the colour
        // in different directions.
        node("moonlight")->stopActions();
        node("moonlight")
            ->run(Act::tintTo(kLightSeconds, {shade(kPaleMoon.r), shade(kPaleMoon.g), shade(kPaleMoon.b)}));
    }

    void showTask(ListCell& cell, const Task& task) {
        cell.setText("name", task.name);
        cell.setVisible("progress", task.state != claimed);
        cell.node<Bar>("progress/bar")->setPercent(std::clamp(AM::percent(task.complete, task.need), 0.0, 100.0));
        // Json gives the text because std::to_string would print a double 3 as "3.000000".
        cell.setText("progress/text", Json(task.complete).text() + "/" + Json(task.need).text());
        cell.setVisible("cloud", task.state != claimed);
        cell.setVisible("cloudDone", task.state == claimed);
        cell.setVisible("prize", task.prize.id != 0);
        if (task.prize.id) AM::showItem(cell.node("prize"), task.prize.id, task.prize.num, this);
        // Such a task has no button, because the player can only come back on another day.
        const bool countsLogins = task.type == TaskKeys::ZQTaskJumpType::loginDays;
        // The five parts from here to "done" exclude each other, so a task shows at most one of
        // them.
        cell.setVisible("btn_go", task.state == unmet && !countsLogins);
        cell.setVisible("later", task.state == unmet && countsLogins);
        cell.setVisible("btn_claim", task.state == claimable && !task.forAd);
        cell.setVisible("btn_video", task.state == claimable && task.forAd);
        cell.setVisible("done", task.state == claimed);
        AM::checkAdState(cell.node("btn_video/icon"));
        // The handlers hold a copy of the task, since a reply clears nights_ and the tasks in it.
        cell.onTap("btn_go", [this, task] { go(task); });
        for (const char* button : {"btn_claim", "btn_video"})
            cell.onTap(button, [this, task, pressed = cell.node(button)] { claim(pressed, task); });
    }

    // Tasks of a locked night are listed with their buttons, so go() and claim() ask here first.
    // Also shows the tip that explains a refusal.
    bool checkUnlocked() const {
        if (night() && night()->unlocked) return true;
        TipMg::showTip(LG::moonactivityTip::qingwanchengQ);
        return false;
    }

    void go(const Task& task) {
        if (!checkUnlocked()) return;
        // The offset tells the buttons apart: task 7 is tracked as 1007 here and as 2007 in
        // claim().
        track(GPD::TYPE_CLICK, std::to_string(task.id + goTapped));
        closeAfter([&] {
            // A type outside the table just closes the page. The cast turns a negative type into a
            // huge number, so one comparison covers both ends.
            if (size_t(task.type) < std::size(TaskKeys::ZQTaskJumpWay))
                AM::jumpPanel(TaskKeys::ZQTaskJumpWay[task.type], Panels::layer());
        });
        AM::showNextPop();
    }

    void claim(CheckedPtr<Node> button, const Task& task) {
        // The flight is checked first, so a tap during it is dropped without a tip. A second claim
        // would overwrite hiddenPieces_ while the first piece is still under way.
        if (flyingPiece_ || !checkUnlocked()) return;
        track(GPD::TYPE_CLICK, std::to_string(task.id + claimTapped));
        // Looked up now, because by the time the claim is answered a refresh may have changed
        // nights_.
        const int64_t pieceItem = pieceItemOf(night()->skin);
        // Also taken before the claim, while the cell still shows this task. A position is
        // relative to its parent, so the parent turns it into world coordinates; flyPieceToSkin()
        // turns those into the view's.
        const Vec2 from = button->parent()->worldPoint(ByName(button->parent()).node("prize")->position());
        auto hideNewPieces = ifValid(this, [this, pieceItem](const Json& data) {
            // Counts only pieces of this night's skin as hidden; other prizes have no flight.
            for (const Json& prop : data["prop"])
                if (prop["id"].integer() == pieceItem) hiddenPieces_ = prop["num"].integer();
        });
        AM::claimAward(button, "zq_task_reward", {{"stage", night()->key}, {"key", task.key}},
                       {.onGranted = hideNewPieces,
                        .reload = [this] { request(); },
                        .onPopupClosed = [this, from] { flyPieceToSkin(from); },
                        .alsoDisabled = node("list"),
                        .adPlacement = task.forAd ? TM::AD_VIDZQJL : "",
                        .onAdWatched =
                            [this, id = task.id] {
                                // Comes in addition to the claim's own click. VIP players are
                                // tracked with a different offset, 2002 instead of 2001.
                                track(GPD::TYPE_CLICK, std::to_string(id + (PD::user.isVip ? adSkipped : adWatched)));
                            }});
    }

    // Lets a new piece fly from its task to the skin.
    void flyPieceToSkin(Vec2 from) {
        const bool hasNewPieces = hiddenPieces_ > 0 && night() && !night()->owned;
        const auto icon = hasNewPieces ? AM::getItemIcon(pieceItemOf(night()->skin)) : std::nullopt;
        if (!icon) {
            // No flight starts, so no landing will release the hidden pieces; it has to happen
            // here.
            hiddenPieces_ = 0;
            return;
        }
        auto pieceIcon = node("piece");
        auto piece = ::make<Image>();
        AM::showItemIcon(piece.get(), *icon);
        piece->setPosition(view()->localPoint(from));
        view()->addChild(piece);
        // Only a weak reference: the view holds the icon, and once it removes itself this one is
        // empty, which lets claims through again.
        flyingPiece_ = piece.get();
        // Order matters: showProgress() subtracts hiddenPieces_, so it must be 0 first for the new
        // pieces to count.
        auto land = [this, pieceIcon] {
            hiddenPieces_ = 0;
            showProgress();
            pieceIcon->run(Act::sequence({Act::scaleTo(kPulseSeconds, kPulseScale), Act::scaleTo(kPulseSeconds, 1)}));
        };
        // The icon shrinks on its way and removes itself last, after land() has run. ifValid
        // covers a page that has gone by then.
        piece->run(Act::sequence(
            {Act::together({Act::moveTo(kFlySeconds, pieceIcon->position()), Act::scaleTo(kFlySeconds, kLandingScale)}),
             Act::call(ifValid(this, land)), Act::removeSelf()}));
    }

    void makeSkin() {
        // During a flight the page doesn't show the final count yet, so the tap is ignored.
        if (flyingPiece_ || !night()) return;
        const int64_t skin = night()->skin;
        track(GPD::TYPE_CLICK, std::to_string(skin));
        // Holds the page weakly and the skin by value, so the new dress value is stored even if
        // the page has been closed; only the skin's window needs the page. The dress value is
        // shown as that window's callback, not at the same time.
        auto apply = [skin, screen = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            auto showDressValue = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
            if (::isValid(screen)) AM::showSkinThemeInfo(screen.get(), skin, {.callback = showDressValue});
        };
        auto show = [this](const Reply& reply) {
            TipMg::showTip(reply.ok() ? std::string(LG::moonactivityTip::gongxiHCCG) : reply.message());
            // Asks anew after a failure too, so the page shows what the server has.
            request();
        };
        Machine::claim(node("btn_make"), "skinUpgrade", {{"skinId", skin}, {"lv", 0}}, {.apply = apply, .show = show});
    }

    std::vector<Night> nights_;
    ListOf<Task> tasks_;
    // An index from 0 into nights_, also used to choose the tab and the analytics page.
    int chosen_ = 0;
    // The skin that the snake was last drawn with; 0 until the first one.
    int64_t shownSkin_ = 0;
    int64_t hiddenPieces_ = 0;  // pieces that the player has won, but doesn't see yet
    Weak<Node> flyingPiece_;
};

Panels::Entry entry("MoonActivityPanel", [](const Json&) { return make<MoonActivityPanel>(); });
}  // namespace
