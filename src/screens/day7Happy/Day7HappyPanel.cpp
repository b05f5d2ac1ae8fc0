// The event of a player's first seven days, with tasks and a box for each day. Each day is a band of a rainbow that
// ends in a chest. It is coloured as far as its tasks are claimed. The server sends all data.

#include <algorithm>
#include <numbers>

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/start/Switches.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/day7Happy/Claims.h"
#include "src/screens/day7Happy/Texts.h"

namespace {
// Loads the days, draws them, and sends the claims for tasks and boxes. `requestDays` fetches the
// list; `applyDays` turns it into `days_`, picks `selected_` and redraws tabs, cards, chest and
// bands from the two. A claim credits its reward through `Day7` and then asks for the list again,
// so the states on screen come from a reply and are not changed locally. A tap on a tab goes
// through `choose`, which redraws from the data already held. `coloredTo_` outlives a reload, so
// that the bands can grow from where they were.
constexpr int kDays = 7, kCards = 3;
constexpr int kFirstPage = 1510002, kBoxPage = 1510009;  // analytics pages; `kFirstPage` is that of the first day
// A fixed time that is not derived from the opening clip. A longer clip would be cut short by the
// next one.
constexpr double kBoxOpenSeconds = 1;

// The rainbow's bands begin at the tabs, come together until `kMergeX`, and end in the chest.
constexpr double kTabsTop = 666, kTabsSpacing = 95.14, kMergeTop = 580, kMergeSpacing = 23.43;
// `kBend` is the drop for each squared unit beyond `kMergeX`. At x = 1200, 540 units further,
// 0.00034 * 540 * 540 lowers a band by about 99.
constexpr double kBeginX = 168, kMergeX = 660, kBend = 0.00034;
// The lower a band lies, the further left it ends.
constexpr double kEndX[kDays] = {1200, 1188, 1174, 1160, 1146, 1132, 1118};
constexpr double kFillSeconds = 0.8;

// The player's snake crawls along the rainbow once.
const std::vector<Vec2> kSnakePath{{708, 603}, {802, 597}, {892, 587}, {981, 571}, {1066, 541}, {1118, 536}};
constexpr double kCrawlSeconds = 1.4;

struct Task {
    explicit Task(const Json& record)
        : name(record["name"].text()),
          key(record["key"].text()),
          progress(record["complete"].text("0") + "/" + record["need"].text("0")),
          state(ClaimState(record["state"].integer())),
          rewards(AM::rewardItems(record)) {}
    std::string name, key, progress;
    ClaimState state;
    std::vector<AM::RewardItem> rewards;
};

struct Day {
    // `is_lock` is 1 for a day that is open, the reverse of what its name suggests.
    explicit Day(const Json& record)
        : open(record["is_lock"].integer() == 1), box(record["box"]), boxState(ClaimState(box["state"].integer())) {
        for (const Json& task : record["task"]) tasks.emplace_back(task);
    }
    // The box counts like a task here, so a day whose tasks are all claimed still matches while
    // its box waits.
    bool has(ClaimState state) const {
        return boxState == state || std::ranges::any_of(tasks, [=](const Task& task) { return task.state == state; });
    }
    // Leaves out the box. `updateHallIcon` adds it itself, while the bands and `needsAd` go by
    // tasks alone.
    int claimed() const { return int(std::ranges::count(tasks, ClaimState::claimed, &Task::state)); }

    bool open;
    std::vector<Task> tasks;
    // Must be declared before `boxState`: members are initialised in this order, and `boxState` is
    // read from it. It stays raw because `onBoxTapped` hands it on to other panels.
    Json box;
    ClaimState boxState;
};

// Returns the y of a band's middle at `x`.
double bandY(int band, double x) {
    // Adding 0.5 gives the middle of a band instead of its edge. For band 0, that is 666 - 47.57 =
    // 618.43 at the tabs and 580 - 11.715 = 568.285 at `kMergeX`.
    const double beginY = kTabsTop - kTabsSpacing * (band + 0.5), mergeY = kMergeTop - kMergeSpacing * (band + 0.5);
    // The clamp keeps a band level left of `kBeginX`, where it starts on a wider screen, and ends
    // the cosine curve at `kMergeX`. Halfway, at x = 414, the cosine is 0 and band 0 is at the
    // mean of its two heights, about 593.4.
    const double progress = std::clamp((x - kBeginX) / (kMergeX - kBeginX), 0.0, 1.0);
    const double distance = std::max(0.0, x - kMergeX);
    return beginY + (mergeY - beginY) * (1 - std::cos(std::numbers::pi * progress)) / 2 - kBend * distance * distance;
}

class Day7HappyPanel : public BaseGame {
public:
    explicit Day7HappyPanel(int picture) : picture_(picture) {
        using Lock = PD::funcLockStateEnums;
        // The stored state must be read before it is set to `End`, or no visit would count as the
        // first.
        firstVisit_ = PD::getFuncState(PD::funcEnums::ActDay7Happy) < Lock::End;
        if (firstVisit_) PD::setFuncState(PD::funcEnums::ActDay7Happy, Lock::End);
    }

    void onEnter() override {
        load("day7Happy/day7HappyPanel.csb");
        // Hidden until there are days to show. `applyDays` recognises the first load by "bottom"
        // being hidden, so nothing else may show it earlier.
        for (const char* part : {"middle", "bottom", "frame", "left"}) setVisible(part, false);
        setPicture("friends", "day7Happy/day7_bg_" + std::to_string(picture_) + ".jpg");
        AM::preloadAd(TM::AD_VIDQRKH);
        onTap("btn_close", [this] { leave(); });
        onTap("box", [this] { onBoxTapped(); });
        AM::playMusicWhileOpen(this, "fair");
        onOutdated([this] { requestDays(); });
        requestDays();
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("top"), {0, 1});
        AM::setPos(node("btn_close"), {1, 1});
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("bottom"), {0, -1});
        // Moves nodes relative to where they are, so a second call on the same layout would spread
        // them twice.
        spreadCards();
        if (firstVisit_) showGuide();
    }

private:
    void showGuide() {
        if (Node* old = child("FirstInGuidePanel")) old->remove();
        GameGuidePanel* guide = AM::createGuide({.parent = this, .noTargetTipStr = LG::day7HappyData::tip});
        if (guide) guide->setName("FirstInGuidePanel");
    }

    // On a wider screen, the cards are wider, too.
    void spreadCards() {
        const double extraWidth = AM::getGapSize().width * 2 / 3;
        auto move = [](const CheckedPtr<Node>& node, double dx) { node->setX(node->x() + dx); };
        // The factor `i - 1` moves the left card left and the right card right, and leaves the
        // middle one. With 60 units of extra width, the cards move by -60, 0 and 60, the clouds
        // grow by 60, and the parts on them move by 30 to either side.
        for (int i = 0; i < kCards; ++i) {
            const ByName card(node("card_" + std::to_string(i + 1)));
            move(node("card_" + std::to_string(i + 1)), (i - 1) * extraWidth);
            card.node("cloud")->setSize({card.node("cloud")->width() + extraWidth, card.node("cloud")->height()});
            for (const char* part : {"sun", "item", "name"}) move(card.node(part), -extraWidth / 2);
            for (const char* part : {"progress", "btn_lock", "btn_go", "btn_claim", "btn_done"})
                move(card.node(part), extraWidth / 2);
        }
    }

    void leave() {
        close();
        AM::showNextPop();
    }

    // --- Data of the server

    void requestDays() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("novice_task", {}, ifValid(this, [this](const Reply& reply) {
                                    // A failed reply leaves `days_` and the screen as they were.
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    applyDays(reply.data());
                                }));
        });
    }

    void applyDays(const Json& data) {
        std::vector<Day> days;
        for (const Json& record : data["list"]) {
            // The list ends at its first empty record. Days after the seventh are dropped, because
            // the tabs, the bands and `kEndX` have seven places.
            if (record.size() == 0 || days.size() == kDays) break;
            days.emplace_back(record);
        }
        // Comes before the return below, so that an empty list reaches the hall, too: 0 < 0 is
        // false, and the button need not stay.
        updateHallIcon(data["list"]);
        if (days.empty()) return;
        // `firstWith` and the show methods read `days_`, so it is replaced before they run.
        // References into the old days are invalid from here on.
        days_ = std::move(days);
        skins_ = data["skinIds"];
        // Must be read before the loop below shows "bottom".
        const bool isFirstLoad = !node("bottom")->visible();
        // The inner call is the fallback of the outer one: the first day with something to claim,
        // else the first with something unmet, else the day chosen before. If day 1 is claimed,
        // day 2 unmet and day 3 claimable, day 3 is selected. The limit keeps the index valid when
        // the new list is shorter.
        selected_ = std::min(firstWith(claimable, firstWith(unmet, selected_)), int(days_.size()) - 1);
        for (const char* part : {"middle", "bottom", "frame", "left"}) setVisible(part, true);
        showTabs();
        showDay();
        // On the first load, `coloredTo_` still holds zeros, which are no real start for an
        // animation.
        showBands(isFirstLoad ? 0 : kFillSeconds);
        if (!isFirstLoad) return;
        // The page depends on `selected_`, so this comes after the choice. A reload does not count
        // as another showing.
        trackPageShown();
        showSnake();
    }

    int firstWith(ClaimState state, int fallback) const {
        for (int i = 0; i < int(days_.size()); ++i) {
            const Day& day = days_[size_t(i)];
            // A day without tasks is passed over even if its box has the state.
            if (day.open && !day.tasks.empty() && day.has(state)) return i;
        }
        return fallback;
    }

    // The hall's button stays until everything is claimed, and has a dot while something can be claimed.
    static void updateHallIcon(const Json& list) {
        size_t claimedCount = 0, totalCount = 0;
        bool hasClaimable = false;
        for (const Json& record : list) {
            const Day day(record);
            // The 1 is for the box, so seven days of three tasks make 28. Locked days count here
            // but not in `claimedCount`, which keeps the button until they have opened.
            totalCount += day.tasks.size() + 1;
            if (!day.open) continue;
            claimedCount += size_t(day.claimed() + (day.boxState == ClaimState::claimed));
            hasClaimable |= day.has(claimable);
        }
        PD::day7Icon = {claimedCount < totalCount, hasClaimable};
        Events::dispatch(TM::UPDATE_DAY7POINT);
    }

    // --- The days

    const Day& selectedDay() const { return days_[size_t(selected_)]; }
    // The third day has index 2 and gives 1510004. The seventh gives 1510008, just below
    // `kBoxPage`.
    int page() const { return kFirstPage + selected_; }
    void trackPageShown() const {
        Machine::trackPage(page(), GPD::TYPE_SHOW);
        Machine::trackPage(kBoxPage, GPD::TYPE_SHOW);
    }

    void showTabs() {
        for (int i = 0; i < kDays; ++i) {
            const std::string name = "tab_" + std::to_string(i + 1);
            const bool exists = i < int(days_.size());
            setVisible(name, exists);
            if (!exists) continue;
            const Day& day = days_[size_t(i)];
            const ByName tab(node(name));
            tab.setVisible("redpoint", day.open && day.has(claimable));
            onTap(name, [this, i] { choose(i); });
        }
        paintTabs();
    }

    void paintTabs() {
        for (int i = 0; i < int(days_.size()); ++i) {
            const std::string number = std::to_string(i + 1);
            auto tab = node("tab_" + number);
            const bool chosen = i == selected_, open = days_[size_t(i)].open;
            std::string picture = open ? "title_normal_" : "title_locked_";
            // Replaces the locked picture as well, which is why a chosen day that is locked gets
            // the separate lock below.
            if (chosen) picture = "title_select_";
            ByName(tab).setPicture("icon", picture + number + ".png");
            ByName(tab).setVisible("lock", chosen && !open);
            tab->setOrder(chosen ? 1 : 0);
        }
        node("frame")->setPosition(node("tab_" + std::to_string(selected_ + 1))->position());
        // This method runs again after a choice or a reload, and the frame's animations would pile
        // up otherwise.
        node("frame")->removeChildren();
        AM::addSpine(node("frame"), "spine/rank/wjms_kuang", {.loop = false, .autoRemove = true});
    }

    void choose(int index) {
        if (index == selected_ || index >= int(days_.size())) return;
        selected_ = index;
        trackPageShown();
        paintTabs();
        showDay();
        // No claim has changed, but the spark must move to the band of the new day.
        showBands(0);
    }

    void showBands(double seconds) {
        for (int i = 0; i < kDays; ++i) {
            const bool hasTasks = i < int(days_.size()) && !days_[size_t(i)].tasks.empty();
            // `hasTasks` guards the division, and leaves the band of a day that the list lacks
            // uncoloured.
            const double share = hasTasks ? days_[size_t(i)].claimed() / double(days_[size_t(i)].tasks.size()) : 0;
            const double begin = kBeginX - AM::getGapSize().width;  // on a wider screen, the tabs are further left
            // Without extra width, one claimed task of three on the first day gives 168 + (1200 -
            // 168) / 3 = 512. The target is stored at once, so a call during an animation finds
            // `from` equal to `to` and jumps to the end.
            const double from = coloredTo_[i], to = begin + (kEndX[i] - begin) * share;
            coloredTo_[i] = to;
            // Sets the coloured width up to `x`. The bands share one spark, so a band that isn't
            // selected stops after its width. With no task or all tasks claimed, `x` lies on a
            // limit and the spark is hidden.
            auto grow = [this, i, begin, band = node("way_" + std::to_string(i + 1))](double x) {
                band->setSize({x - band->x(), band->height()});
                if (i != selected_) return;
                node("spark")->setPosition({x, bandY(i, x)});
                node("spark")->setVisible(x > begin && x < kEndX[i]);
            };
            auto band = node("way_" + std::to_string(i + 1));
            // A growth that is still running would go on overwriting the width.
            band->stopActions();
            if (seconds > 0 && from != to) band->run(Act::ease(Ease::inOut2, Act::change(seconds, from, to, grow)));
            else grow(to);
        }
    }

    void showSnake() {
        if (snake_) return;
        snake_ = node("slide")->add<SnakeLine>(
            SnakeShape{.skinID = PD::user.skinID, .radius = 30, .headRadius = 58, .taperLength = 360}, kSnakePath);
        snake_->crawl(snake_->length(), kCrawlSeconds);
    }

    void showDay() {
        for (int i = 0; i < kCards; ++i) {
            const std::string name = "card_" + std::to_string(i + 1);
            const bool exists = i < int(selectedDay().tasks.size());
            setVisible(name, exists);
            if (exists) showTask(ByName(node(name)), selectedDay().tasks[size_t(i)], i + 1);
        }
        setText("claimed", std::to_string(selectedDay().claimed()) + "/" + std::to_string(selectedDay().tasks.size()));
        AM::adaptiveLabel({node("label"), node("claimed")}, {.offset = 8, .fitParent = true});
        showBox();
    }

    // --- Tasks

    void showTask(const ByName& card, const Task& task, int number) {
        card.setText("text", task.name);
        card.setText("progress", task.progress);
        card.setVisible("sun", task.state == ClaimState::claimed);
        if (!task.rewards.empty()) {
            const AM::RewardItem& reward = task.rewards.front();
            AM::showItem(card.node("item"), reward.id, reward.num, this);
            const Item* item = GD::items[reward.id];
            card.setText("name", item ? AM::plainName(item->itemName) : "");
        }
        // A locked day shows `btn_lock` whatever the state of the task. On an open day, the state
        // picks one of the other three buttons.
        card.setVisible("btn_lock", !selectedDay().open);
        card.setVisible("btn_go", selectedDay().open && task.state == unmet);
        card.setVisible("btn_claim", selectedDay().open && task.state == claimable);
        card.setVisible("btn_done", selectedDay().open && task.state == ClaimState::claimed);
        card.setVisible("btn_claim/ad", needsAd());
        if (needsAd()) AM::checkAdState(card.node("btn_claim/ad"));
        card.onTap("btn_go", [this, key = task.key] { openTask(key); });
        // The callback holds a copy of the task, because the reference points into `days_`, which
        // the next load replaces.
        card.onTap("btn_claim", [this, task, number] { claim(task, number); });
    }

    void openTask(const std::string& key) {
        // A key that the table lacks gives the index after its last entry. The check against
        // `taskJumpWay` keeps the lookup in range, and the panel closes even without a jump.
        const auto index = std::ranges::find(TaskKeys::taskJumpKey, key) - std::begin(TaskKeys::taskJumpKey);
        // Claims on this panel fulfil this task, so the panel stays open.
        if (key == "task_reward") return TipMg::showTip(LG::rewardsCountHere);
        if (index < std::ssize(TaskKeys::taskJumpWay)) AM::jumpPanel(TaskKeys::taskJumpWay[index]);
        leave();
    }

    // Every `PD::day7AdvInterval`th task reward needs an ad, but never the first.
    bool needsAd() const {
        // Counts the tasks of all days, but no boxes. With an interval of 3, an ad is needed when
        // 2, 5 or 8 are claimed, that is for the third, sixth and ninth reward. The test for a
        // positive interval also keeps the remainder from dividing by 0.
        int claimed = 0;
        for (const Day& day : days_) claimed += day.claimed();
        const int interval = int(PD::day7AdvInterval);
        return claimed > 0 && interval > 0 && (claimed + 1) % interval == 0;
    }

    // `number` is that of the card, from 1, for the button's name and the analytics. The server
    // gets the day from 0, as `stage`.
    void claim(const Task& task, int number) {
        Machine::trackPage(page(), GPD::TYPE_CLICK, std::to_string(number));
        // Crediting needs nothing from the panel. The weak reference is for the later question
        // whether blind boxes may open, which is no once the panel is gone.
        auto apply = [self = Weak<Node>(this)](const Reply& reply) {
            if (reply.ok()) Day7::show(Day7::creditTask(reply.data()), [self] { return ::isValid(self); });
        };
        Machine::claim(node("card_" + std::to_string(number) + "/btn_claim"), "novice_task_reward",
                       {{"stage", selected_}, {"key", task.key}},
                       {.apply = apply,
                        .show = [this](const Reply& reply) { onReply(reply); },
                        .alsoDisabled = node("bottom"),
                        .adPlacement = needsAd() ? TM::AD_VIDQRKH : ""});
    }

    void onReply(const Reply& reply) {
        if (!reply.ok()) TipMg::showTip(reply.message());
        else if (snake_) snake_->gulp();
        requestDays();  // the reward may have been granted, or the day may be over
    }

    // --- The chest

    std::string boxClip(const char* state) const {
        // Days 1, 3, 5 and 7 have even indexes and use the `gaoji` clips, the others the `chuji`
        // ones. On day 1, "_jingzhi" becomes "animation_gaoji_jingzhi".
        return std::string("animation_") + (selected_ % 2 == 0 ? "gaoji" : "chuji") + state;
    }

    void showBox() {
        constexpr const char* kClips[] = {"_jingzhi", "_dakaixunhuan", "_chuxian"};
        // The state's number is the index into `kClips`, so the clips must stay in the order of
        // the values of `ClaimState`. Another value leaves the chest and the stars as they are.
        const int state = int(selectedDay().boxState);
        if (state < 0 || state >= int(std::size(kClips))) return;
        const AM::SpinePara clip{.playName = boxClip(kClips[state])};
        if (chest_) AM::playSpine(chest_, clip);
        else chest_ = AM::addSpine(node("chest"), "spine/day7Happy/baoxiang_choujiang", clip);
        setVisible("stars", selectedDay().boxState == claimable);
    }

    void onBoxTapped() {
        Machine::trackPage(kBoxPage, GPD::TYPE_CLICK, std::to_string(selected_ + 1));
        if (!selectedDay().open) return TipMg::showTip(LG::notUnLock);
        // A box with `draw_skin` 1 is claimed in "SkinLotteryPanel", another one here by
        // `claimBox`. Before and after that, a tap just opens a panel with the contents.
        const bool hasSkin = selectedDay().box["draw_skin"].integer() == 1;
        if (selectedDay().boxState == ClaimState::claimed) {
            Panels::open("AwardYulan", {{"type", 1}, {"data", selectedDay().box}}, this);
        } else if (selectedDay().boxState == unmet) {
            if (hasSkin) Panels::open("SkinYulan", {{"skinIds", skins_}}, this);
            else Panels::open("AwardYulan", {{"type", 0}, {"data", selectedDay().box}}, this);
        } else if (!hasSkin) {
            claimBox();
        } else if (BaseGame* lottery =
                       Panels::open("SkinLotteryPanel", {{"stage", selected_}, {"skinIds", skins_}}, this)) {
            lottery->whenDecided(ifValid(this, [this](const Json& isOutdated) {
                // "SkinLotteryPanel" claims the box itself, so the days held here are out of date
                // once it has decided true.
                if (isOutdated.isSet()) requestDays();
            }));
        }
    }

    void claimBox() {
        // Shared by both callbacks: `apply` credits and fills it, and `show` passes it on to be
        // displayed after the chest has opened.
        auto reward = std::make_shared<Day7::Reward>();
        auto apply = [reward](const Reply& reply) {
            if (reply.ok()) *reward = Day7::creditBox(reply.data());
        };
        Machine::claim(node("box"), "novice_task_box", {{"stage", selected_}},
                       {.apply = apply, .show = [this, reward](const Reply& reply) {
                            if (reply.ok()) return openBox(reward);
                            TipMg::showTip(reply.message());
                            requestDays();
                        }});
    }

    void openBox(const std::shared_ptr<Day7::Reward>& reward) {
        // The reload waits until here, because it ends in `showBox`, which would replace the
        // opening clip with that of the new state.
        auto onOpened = [this, reward] {
            setVisible("shield", false);
            if (chest_) AM::playSpine(chest_, {.playName = boxClip("_dakaixunhuan")});
            Day7::show(*reward);
            requestDays();
        };
        if (!chest_) return onOpened();
        setVisible("shield", true);
        AM::playSpine(chest_, {.playName = boxClip("_dakai"), .loop = false});
        after(kBoxOpenSeconds, onOpened);
    }

    int picture_;  // of the background
    bool firstVisit_;
    std::vector<Day> days_;
    Json skins_;  // prizes of the skin boxes
    int selected_ = 0;
    double coloredTo_[kDays]{};  // x up to which each band is coloured
    // Null until `showBox` has created it. Later calls reuse it and change just the clip.
    Skeleton* chest_ = nullptr;
    SnakeLine* snake_ = nullptr;
};

Panels::Entry entry("Day7HappyPanel", [](const Json& para) {
    // The clamp keeps the picture within the three backgrounds: 0 becomes 1, and 9 becomes 3.
    return make<Day7HappyPanel>(std::clamp(int(para["popupId"].integer(1)), 1, 3));
});
}  // namespace
