// The first seven days of a player. Each is a band of the rainbow that runs into a chest: as far as its tasks are claimed,
// it has its colour. Which days are open, how far the tasks are and what a box holds is the server's to say.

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
constexpr int kDays = 7, kCards = 3;
constexpr int kFirstPage = 1510002, kBoxPage = 1510009;  // of the stages, one after the other
constexpr double kBoxOpenSeconds = 1;

// The rainbow: its bands stand below each other at the tabs, run together in the middle, and end in the chest.
constexpr double kTop = 666, kBand = 95.14, kArcTop = 580, kArcBand = 23.43;
constexpr double kBandsBegin = 168, kTogether = 660, kFalls = 0.00034;
constexpr double kBandEnds[kDays] = {1200, 1188, 1174, 1160, 1146, 1132, 1118};
constexpr double kFills = 0.8;

const std::vector<Vec2> kSlidePath{{708, 603}, {802, 597}, {892, 587}, {981, 571}, {1066, 541}, {1118, 536}};
constexpr double kSlideSeconds = 1.4;

struct Task {
    explicit Task(const Json& record)
        : name(record["name"].text()),
          key(record["key"].text()),
          progress(record["complete"].text("0") + "/" + record["need"].text("0")),
          state(ClaimState(record["state"].integer())),
          goods(AM::rewardItems(record)) {}
    std::string name, key, progress;
    ClaimState state;
    std::vector<AM::RewardItem> goods;
};

struct Day {
    explicit Day(const Json& record)
        : open(record["is_lock"].integer() == 1), box(record["box"]), boxState(ClaimState(box["state"].integer())) {
        for (const Json& task : record["task"]) tasks.emplace_back(task);
    }
    bool has(ClaimState state) const {
        return boxState == state || std::ranges::any_of(tasks, [=](const Task& task) { return task.state == state; });
    }
    int claimed() const { return int(std::ranges::count(tasks, ClaimState::claimed, &Task::state)); }

    bool open;
    std::vector<Task> tasks;
    Json box;
    ClaimState boxState;
};

// Where a band's middle runs.
double bandAt(int band, double x) {
    const double left = kTop - kBand * (band + 0.5), right = kArcTop - kArcBand * (band + 0.5);
    const double way = std::clamp((x - kBandsBegin) / (kTogether - kBandsBegin), 0.0, 1.0);
    const double past = std::max(0.0, x - kTogether);
    return left + (right - left) * (1 - std::cos(std::numbers::pi * way)) / 2 - kFalls * past * past;
}

class Day7HappyPanel : public BaseGame {
public:
    explicit Day7HappyPanel(int look) : look_(look) {
        using Lock = PD::funcLockStateEnums;
        firstVisit_ = PD::getFuncState(PD::funcEnums::ActDay7Happy) < Lock::End;
        if (firstVisit_) PD::setFuncState(PD::funcEnums::ActDay7Happy, Lock::End);
    }

    void onEnter() override {
        load("day7Happy/day7HappyPanel.csb");
        for (const char* part : {"middle", "bottom", "frame", "left"}) setVisible(part, false);
        setPicture("friends", "day7Happy/day7_bg_" + std::to_string(look_) + ".jpg");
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
        spreadCards();
        if (firstVisit_) guide();
    }

private:
    void guide() {
        if (Node* old = child("FirstInGuidePanel")) old->remove();
        GameGuidePanel* guide = AM::createGuide({.parent = this, .noTargetTipStr = LG::day7HappyData::tip});
        if (guide) guide->setName("FirstInGuidePanel");
    }

    // On a wider screen the cards are wider, too.
    void spreadCards() {
        const double wider = AM::getGapSize().width * 2 / 3;
        auto move = [](const CheckedPtr<Node>& one, double by) { one->setX(one->x() + by); };
        for (int i = 0; i < kCards; ++i) {
            const ByName card(node("card_" + std::to_string(i + 1)));
            move(node("card_" + std::to_string(i + 1)), (i - 1) * wider);
            card.node("cloud")->setSize({card.node("cloud")->width() + wider, card.node("cloud")->height()});
            for (const char* left : {"sun", "item", "name"}) move(card.node(left), -wider / 2);
            for (const char* right : {"progress", "btn_lock", "btn_go", "btn_claim", "btn_done"})
                move(card.node(right), wider / 2);
        }
    }

    void leave() {
        close();
        AM::showNextPop();
    }

    // --- What the server says

    void requestDays() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("novice_task", {}, ifValid(this, [this](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    applyDays(reply.data());
                                }));
        });
    }

    void applyDays(const Json& data) {
        std::vector<Day> days;
        for (const Json& record : data["list"]) {
            if (record.size() == 0 || days.size() == kDays) break;
            days.emplace_back(record);
        }
        updateHallIcon(data["list"]);
        if (days.empty()) return;
        days_ = std::move(days);
        skins_ = data["skinIds"];
        const bool first = !node("bottom")->visible();
        selected_ = std::min(firstWith(claimable, firstWith(unmet, selected_)), int(days_.size()) - 1);
        for (const char* part : {"middle", "bottom", "frame", "left"}) setVisible(part, true);
        showTabs();
        showDay();
        showBands(first ? 0 : kFills);
        if (!first) return;
        trackPageShown();
        slide();
    }

    int firstWith(ClaimState state, int otherwise) const {
        for (int i = 0; i < int(days_.size()); ++i) {
            const Day& day = days_[size_t(i)];
            if (day.open && !day.tasks.empty() && day.has(state)) return i;
        }
        return otherwise;
    }

    // Its button stays as long as there is something left, and has a dot while something can be claimed.
    static void updateHallIcon(const Json& list) {
        size_t done = 0, all = 0;
        bool pays = false;
        for (const Json& record : list) {
            const Day day(record);
            all += day.tasks.size() + 1;
            if (!day.open) continue;
            done += size_t(day.claimed() + (day.boxState == ClaimState::claimed));
            pays |= day.has(claimable);
        }
        PD::day7Icon = {done < all, pays};
        Events::dispatch(TM::UPDATE_DAY7POINT);
    }

    // --- The days

    const Day& today() const { return days_[size_t(selected_)]; }
    int page() const { return kFirstPage + selected_; }
    void trackPageShown() const {
        Machine::trackPage(page(), GPD::TYPE_SHOW);
        Machine::trackPage(kBoxPage, GPD::TYPE_SHOW);
    }

    void showTabs() {
        for (int i = 0; i < kDays; ++i) {
            const std::string name = "tab_" + std::to_string(i + 1);
            const bool there = i < int(days_.size());
            setVisible(name, there);
            if (!there) continue;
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
            const std::string look = chosen ? "title_select_" : open ? "title_normal_" : "title_locked_";
            ByName(tab).setPicture("icon", look + number + ".png");
            ByName(tab).setVisible("lock", chosen && !open);
            tab->setOrder(chosen ? 1 : 0);
        }
        node("frame")->setPosition(node("tab_" + std::to_string(selected_ + 1))->position());
        node("frame")->removeChildren();
        AM::addSpine(node("frame"), "spine/rank/wjms_kuang", {.loop = false, .autoRemove = true});
    }

    void choose(int index) {
        if (index == selected_ || index >= int(days_.size())) return;
        selected_ = index;
        trackPageShown();
        paintTabs();
        showDay();
        showBands(0);
    }

    void showBands(double seconds) {
        for (int i = 0; i < kDays; ++i) {
            const bool known = i < int(days_.size()) && !days_[size_t(i)].tasks.empty();
            const double share = known ? days_[size_t(i)].claimed() / double(days_[size_t(i)].tasks.size()) : 0;
            const double begin = kBandsBegin - AM::getGapSize().width;  // the tabs keep to the screen's edge
            const double from = reached_[i], to = begin + (kBandEnds[i] - begin) * share;
            reached_[i] = to;
            auto grow = [this, i, begin, way = node("way_" + std::to_string(i + 1)).get()](double x) {
                way->setSize({x - way->x(), way->height()});
                if (i != selected_) return;
                node("spark")->setPosition({x, bandAt(i, x)});
                node("spark")->setVisible(x > begin && x < kBandEnds[i]);
            };
            auto way = node("way_" + std::to_string(i + 1));
            way->stopActions();
            if (seconds > 0 && from != to) way->run(Act::ease(Ease::inOut2, Act::change(seconds, from, to, grow)));
            else grow(to);
        }
    }

    void slide() {
        if (snake_) return;
        snake_ = node("slide")->add<SnakeLine>(
            SnakeShape{.skinID = PD::user.skinID, .radius = 30, .headRadius = 58, .taperLength = 360}, kSlidePath);
        snake_->crawl(snake_->length(), kSlideSeconds);
    }

    void showDay() {
        for (int i = 0; i < kCards; ++i) {
            const std::string name = "card_" + std::to_string(i + 1);
            const bool there = i < int(today().tasks.size());
            setVisible(name, there);
            if (there) showTask(ByName(node(name)), today().tasks[size_t(i)], i + 1);
        }
        setText("claimed", std::to_string(today().claimed()) + "/" + std::to_string(today().tasks.size()));
        AM::adaptiveLabel({node("label"), node("claimed")}, {.offset = 8, .fitParent = true});
        showBox();
    }

    // --- Tasks

    void showTask(const ByName& card, const Task& task, int place) {
        card.setText("text", task.name);
        card.setText("progress", task.progress);
        card.setVisible("sun", task.state == ClaimState::claimed);
        if (!task.goods.empty()) {
            const AM::RewardItem& goods = task.goods.front();
            AM::showItem(card.node("item"), goods.id, goods.num, this);
            const Item* item = GD::items[goods.id];
            card.setText("name", item ? AM::plainName(item->itemName) : "");
        }
        card.setVisible("btn_lock", !today().open);
        card.setVisible("btn_go", today().open && task.state == unmet);
        card.setVisible("btn_claim", today().open && task.state == claimable);
        card.setVisible("btn_done", today().open && task.state == ClaimState::claimed);
        card.setVisible("btn_claim/ad", needsAd());
        if (needsAd()) AM::checkAdState(card.node("btn_claim/ad"));
        card.onTap("btn_go", [this, key = task.key] { go(key); });
        card.onTap("btn_claim", [this, task, place] { claim(task, place); });
    }

    // Where a task is done.
    void go(const std::string& key) {
        const auto place = std::ranges::find(TaskKeys::taskJumpKey, key) - std::begin(TaskKeys::taskJumpKey);
        if (key == "task_reward") return TipMg::showTip(LG::rewardsCountHere);
        if (place < std::ssize(TaskKeys::taskJumpWay)) AM::jumpPanel(TaskKeys::taskJumpWay[place]);
        leave();
    }

    // Every so many task rewards there is an advert, never before the first.
    bool needsAd() const {
        int claimed = 0;
        for (const Day& day : days_) claimed += day.claimed();
        const int interval = int(PD::day7AdvInterval);
        return claimed > 0 && interval > 0 && (claimed + 1) % interval == 0;
    }

    void claim(const Task& task, int place) {
        Machine::trackPage(page(), GPD::TYPE_CLICK, std::to_string(place));
        auto book = [here = Weak<Node>(this)](const Reply& reply) {
            if (reply.ok()) Day7::show(Day7::creditTask(reply.data()), [here] { return ::isValid(here); });
        };
        Machine::claim(node("card_" + std::to_string(place) + "/btn_claim"), "novice_task_reward",
                       {{"stage", selected_}, {"key", task.key}},
                       {.apply = book,
                        .show = [this](const Reply& reply) { answered(reply); },
                        .others = node("bottom"),
                        .ad = needsAd() ? TM::AD_VIDQRKH : ""});
    }

    void answered(const Reply& reply) {
        if (!reply.ok()) TipMg::showTip(reply.message());
        else if (snake_) snake_->gulp();
        requestDays();  // it may have been granted without an answer, or its day is over
    }

    // --- The chest

    std::string boxClip(const char* state) const {
        return std::string("animation_") + (selected_ % 2 == 0 ? "gaoji" : "chuji") + state;
    }

    void showBox() {
        constexpr const char* kClips[] = {"_jingzhi", "_dakaixunhuan", "_chuxian"};
        const int state = int(today().boxState);
        if (state < 0 || state >= int(std::size(kClips))) return;
        const AM::SpinePara clip{.playName = boxClip(kClips[state])};
        if (chest_) AM::playSpine(chest_, clip);
        else chest_ = AM::addSpine(node("chest"), "spine/day7Happy/baoxiang_choujiang", clip);
        setVisible("stars", today().boxState == claimable);
    }

    void onBoxTapped() {
        Machine::trackPage(kBoxPage, GPD::TYPE_CLICK, std::to_string(selected_ + 1));
        if (!today().open) return TipMg::showTip(LG::notUnLock);
        const bool skin = today().box["draw_skin"].integer() == 1;
        if (today().boxState == ClaimState::claimed) {
            Panels::open("AwardYulan", {{"type", 1}, {"data", today().box}}, this);
        } else if (today().boxState == unmet) {
            if (skin) Panels::open("SkinYulan", {{"skinIds", skins_}}, this);
            else Panels::open("AwardYulan", {{"type", 0}, {"data", today().box}}, this);
        } else if (!skin) {
            claimBox();
        } else if (BaseGame* roll =
                       Panels::open("SkinLotteryPanel", {{"stage", selected_}, {"skinIds", skins_}}, this)) {
            roll->whenDecided(ifValid(this, [this](const Json& paid) {
                if (paid.isSet()) requestDays();
            }));
        }
    }

    void claimBox() {
        auto won = std::make_shared<Day7::Reward>();
        auto book = [won](const Reply& reply) {
            if (reply.ok()) *won = Day7::creditBox(reply.data());
        };
        Machine::claim(node("box"), "novice_task_box", {{"stage", selected_}},
                       {.apply = book, .show = [this, won](const Reply& reply) {
                            if (reply.ok()) return openBox(won);
                            TipMg::showTip(reply.message());
                            requestDays();
                        }});
    }

    void openBox(const std::shared_ptr<Day7::Reward>& won) {
        auto opened = [this, won] {
            setVisible("shield", false);
            if (chest_) AM::playSpine(chest_, {.playName = boxClip("_dakaixunhuan")});
            Day7::show(*won);
            requestDays();
        };
        if (!chest_) return opened();
        setVisible("shield", true);
        AM::playSpine(chest_, {.playName = boxClip("_dakai"), .loop = false});
        after(kBoxOpenSeconds, opened);
    }

    int look_;
    bool firstVisit_;
    std::vector<Day> days_;
    Json skins_;  // candidates of the skin boxes
    int selected_ = 0;
    double reached_[kDays]{};  // how far each band has its colour
    Skeleton* chest_ = nullptr;
    SnakeLine* snake_ = nullptr;
};

Panels::Entry entry("Day7HappyPanel", [](const Json& para) {
    return make<Day7HappyPanel>(std::clamp(int(para["popupId"].integer(1)), 1, 3));
});
}  // namespace
