// The Mid-Autumn festival: six nights of a growing moon, each with tasks and a skin, for whose pieces they are done. The
// more of them the player has, the brighter the great moon.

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
constexpr int kPage = 1521000, kRulesPage = 1521002, kFirstNightPage = 1521003, kNights = 6;
// What is added to a task's id to tell what was tapped.
enum ClickCode { goTapped = 1000, claimTapped = 2000, adWatched = 2001, adSkipped = 2002 };

// How the skin sits before the moon, from its tail to its head.
const std::vector<Vec2> kSnakePath{{452, 296}, {442, 262}, {398, 234}, {349, 229}, {296, 231}, {244, 245},
                                   {212, 286}, {230, 333}, {277, 361}, {303, 404}, {300, 494}};
const SnakeShape kSnakeShape{.radius = 40, .headRadius = 80, .taperLength = 200};
constexpr double kChosen = 1.18, kPopSeconds = 0.2, kLightSeconds = 0.6, kRiseSeconds = 9, kLanternDrift = 60;
constexpr Color kPale{132, 152, 236};  // the great moon without any pieces
constexpr double kFlySeconds = 0.4, kSmall = 0.2, kPulseSeconds = 0.2, kPulseScale = 1.6;

struct Task {
    explicit Task(const Json& row)
        : id(row["id"].integer()),
          key(row["key"]),
          name(row["name"].text()),
          complete(row["complete"].number()),
          need(row["need"].number()),
          state(ClaimState(row["state"].integer())),
          type(int(row["type"].integer())),
          forAd(row["is_video"].flag()),
          prize{row["prop"][0]["id"].integer(), row["prop"][0]["num"]} {}
    int64_t id;
    Json key;
    std::string name;
    double complete, need;
    ClaimState state;
    int type;
    bool forAd;
    AM::RewardItem prize;
};

struct Night {
    explicit Night(const Json& row)
        : key(row["stage"]),
          unlocked(row["is_lock"].integer() == 1),
          skin(row["skinId"].integer()),
          owned(row["skinOwned"].integer() == 1),
          pieces(row["skinDebrisOwned"].integer()),
          needed(row["skinDebrisNeed"].integer()) {
        for (const Json& task : row["task"]) tasks.emplace_back(task);
    }
    bool canMakeSkin() const { return unlocked && !owned && pieces >= needed; }
    bool hasUnclaimedReward() const {
        return canMakeSkin() || (unlocked && std::ranges::count(tasks, claimable, &Task::state) > 0);
    }
    bool done() const {
        return unlocked && owned && std::ranges::all_of(tasks, [](const Task& task) { return task.state == claimed; });
    }

    Json key;
    bool unlocked;
    int64_t skin;
    bool owned;
    int64_t pieces, needed;
    std::vector<Task> tasks;
};

// The item that makes a skin.
int64_t piecesOf(int64_t skin) {
    const Item* item = AM::getDebrisDataBySkinId(skin);
    return item ? item->id : 0;
}

class MoonActivityPanel : public BaseGame {
public:
    void onEnter() override {
        using Lock = PD::funcEnums;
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
                if (i != chosen_) choose(i);
            });
        }
        tasks_.build({.host = node("list"), .layout = "moonActivity/task.csb"},
                     [this](ListCell& cell, const Task& task) { showTask(cell, task); });
        onOutdated([this] { request(); }, [this] { return ::isValid(flying_); });
        request();
        if (!first) return;
        if (auto* guide = AM::createGuide({.parent = this, .showFade = true, .noTargetTipStr = LG::moonData::tip}))
            guide->setName("FirstInGuidePanel");
    }

    void onExit() override {
        for (const char* large : {"festival/night", "festival/hills"}) Pictures::unload(large);
    }

private:
    static std::string tab(int night) { return "nights/night_" + std::to_string(night + 1); }
    void track(const std::string& action, const std::string& material = {}) const {
        Machine::trackPage(kFirstNightPage + chosen_, action, material);
    }
    const Night* night() const { return size_t(chosen_) < nights_.size() ? &nights_[size_t(chosen_)] : nullptr; }

    // On higher screens the nights keep to the upper edge, and the list takes all the room below them.
    void fitScreen() {
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("corner"), {1, 1});
        AM::setPos(node("nights"), {0, 1});
        auto list = node("list");
        AM::setPos(list, {0, 1});
        list->setSize({list->width(), list->height() + 2 * Stage::gap().height});
        for (const char* name : {"lantern_1", "lantern_2", "lantern_3"}) {
            auto lantern = node(name);
            const double way = kLanternDrift * lantern->scaleX();
            lantern->run(
                Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(kRiseSeconds, {0, way})),
                                            Act::ease(Ease::sineInOut, Act::moveBy(kRiseSeconds, {0, -way}))})));
        }
    }

    void leave() {
        close();
        AM::showNextPop();
    }

    void request() {
        auto answered = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            const bool follows = nights_.empty() || chosen_ == newest();  // else the player looks back
            nights_.clear();
            for (const Json& row : reply.data()["list"]) nights_.emplace_back(row);
            if (follows) chosen_ = newest();
            choose(chosen_);
            updateHallIcon();
        };
        loadWithRetry(this, [this, answered] { Machine::requestMsg("zq_task", {}, ifValid(this, answered)); });
    }

    // The last one that is open; beyond the six tabs the first.
    int newest() const {
        int found = 0;
        for (int i = 0; i < int(nights_.size()); ++i) found = nights_[size_t(i)].unlocked ? i : found;
        return found < kNights ? found : 0;
    }

    void updateHallIcon() const {
        PD::moonActIcon = {!std::ranges::all_of(nights_, &Night::done),
                           std::ranges::any_of(nights_, &Night::hasUnclaimedReward)};
        Events::dispatch(TM::UPDATE_MOONACTIVITY_RED_POINT, "");
    }

    void choose(int index) {
        const bool other = index != chosen_;
        chosen_ = index;
        if (const Night* here = night(); here && !here->unlocked) TipMg::showTip(LG::moonactivityTip::wanchengQRWPZ);
        track(GPD::TYPE_SHOW);
        if (flying_) {
            flying_->remove();
            hidden_ = 0;
        }
        node("nights")->setVisible(true);
        for (int i = 0; i < kNights; ++i) showTab(i);
        auto ring = node("nights/chosen");
        ring->setPosition({node(tab(index))->position().x, ring->position().y});
        ring->setScale(kChosen);
        ring->run(Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, 1)));
        showNight(other);
    }

    void showTab(int index) {
        const bool there = size_t(index) < nights_.size();
        setVisible(tab(index), there);
        if (index > 0) setVisible("nights/dots_" + std::to_string(index), there);
        if (!there) return;
        const Night& one = nights_[size_t(index)];
        const ByName parts(node(tab(index)));
        parts.node("moon")->setScale(index == chosen_ ? kChosen : 1);
        parts.setVisible("moon", one.unlocked);
        parts.setVisible("locked", !one.unlocked);
        parts.setVisible("dot", one.hasUnclaimedReward());
        parts.node<Text>("name")->setColor(index == chosen_ ? Color{255, 224, 122} : Color{255, 255, 255});
    }

    void showNight(bool afresh) {
        const Night* here = night();
        if (!here) return tasks_.show({});
        tasks_.show(here->tasks, {.withAnimation = afresh, .jumpTo = afresh ? std::optional(0) : std::nullopt});
        if (afresh || shownSkin_ != here->skin) {
            shownSkin_ = here->skin;
            SnakeShape shape = kSnakeShape;
            shape.skinID = here->skin;
            showSnakeAt(node("skin"), shape, kSnakePath);
        }
        const Item* skin = GD::items[here->skin];
        setText("skinName", skin ? AM::plainName(skin->itemName) : "");
        setVisible("piece", piecesOf(here->skin) != 0);
        if (const auto icon = AM::getItemIcon(piecesOf(here->skin)))
            AM::showItemIcon(node<Image>("piece/icon"), *icon, 0.6);
        showProgress();
    }

    // Pieces that are still on their way to it don't count yet.
    void showProgress() {
        const Night& here = *night();
        const int64_t shown = std::max<int64_t>(0, here.pieces - hidden_);
        const double percent = std::clamp(AM::percent(double(shown), double(here.needed)), 0.0, 100.0);
        node<Bar>("progress")->setPercent(percent);
        setText("count", std::to_string(shown) + "/" + std::to_string(here.needed));
        const bool ready = here.unlocked && !here.owned && shown >= here.needed;
        setVisible("owned", here.unlocked && here.owned);
        for (const char* part : {"btn_make", "ready"}) setVisible(part, ready);
        setVisible("makeLater", !ready && !(here.unlocked && here.owned));
        for (const char* part : {"track", "progress", "count", "piece"}) setVisible(part, !here.owned);
        const double light = here.owned ? 1 : percent / 100;
        auto shade = [light](int pale) { return uint8_t(pale + (255 - pale) * light); };
        node("moonlight")->stopActions();
        node("moonlight")->run(Act::tintTo(kLightSeconds, {shade(kPale.r), shade(kPale.g), shade(kPale.b)}));
    }

    void showTask(ListCell& cell, const Task& task) {
        cell.setText("name", task.name);
        cell.setVisible("progress", task.state != claimed);
        cell.node<Bar>("progress/bar")->setPercent(std::clamp(AM::percent(task.complete, task.need), 0.0, 100.0));
        cell.setText("progress/text", Json(task.complete).text() + "/" + Json(task.need).text());
        cell.setVisible("cloud", task.state != claimed);
        cell.setVisible("cloudDone", task.state == claimed);
        cell.setVisible("prize", task.prize.id != 0);
        if (task.prize.id) AM::showItem(cell.node("prize"), task.prize.id, task.prize.num, this);
        const bool waits = task.type == TaskKeys::ZQTaskJumpType::loginDays;  // nothing to do for it but to come again
        cell.setVisible("btn_go", task.state == unmet && !waits);
        cell.setVisible("later", task.state == unmet && waits);
        cell.setVisible("btn_claim", task.state == claimable && !task.forAd);
        cell.setVisible("btn_video", task.state == claimable && task.forAd);
        cell.setVisible("done", task.state == claimed);
        AM::checkAdState(cell.node("btn_video/icon"));
        cell.onTap("btn_go", [this, task] { go(task); });
        for (const char* button : {"btn_claim", "btn_video"})
            cell.onTap(button, [this, task, pressed = cell.node(button).get()] { claim(pressed, task); });
    }

    bool checkUnlocked() const {
        if (night() && night()->unlocked) return true;
        TipMg::showTip(LG::moonactivityTip::qingwanchengQ);
        return false;
    }

    void go(const Task& task) {
        if (!checkUnlocked()) return;
        track(GPD::TYPE_CLICK, std::to_string(task.id + goTapped));
        closeAfter([&] {
            if (size_t(task.type) < std::size(TaskKeys::ZQTaskJumpWay))
                AM::jumpPanel(TaskKeys::ZQTaskJumpWay[task.type], Panels::layer());
        });
        AM::showNextPop();
    }

    void claim(Node* button, const Task& task) {
        if (flying_ || !checkUnlocked()) return;
        track(GPD::TYPE_CLICK, std::to_string(task.id + claimTapped));
        const int64_t pieces = piecesOf(night()->skin);
        const Vec2 from = button->parent()->worldPoint(ByName(button->parent()).node("prize")->position());
        auto booked = ifValid(this, [this, pieces](const Json& data) {
            for (const Json& prop : data["prop"])
                if (prop["id"].integer() == pieces) hidden_ = prop["num"].integer();
        });
        AM::claimAward(button, "zq_task_reward", {{"stage", night()->key}, {"key", task.key}},
                       {.onGranted = booked,
                        .reload = [this] { request(); },
                        .onPopupClosed = [this, from] { fly(from); },
                        .others = node("list"),
                        .ad = task.forAd ? TM::AD_VIDZQJL : "",
                        .onAdWatched =
                            [this, id = task.id] {
                                track(GPD::TYPE_CLICK, std::to_string(id + (PD::user.isVip ? adSkipped : adWatched)));
                            }});
    }

    // New pieces come from their task to the skin.
    void fly(Vec2 from) {
        const bool awaited = hidden_ > 0 && night() && !night()->owned;
        const auto icon = awaited ? AM::getItemIcon(piecesOf(night()->skin)) : std::nullopt;
        if (!icon) return void(hidden_ = 0);
        auto head = node("piece");
        auto piece = ::make<Image>();
        AM::showItemIcon(piece.get(), *icon);
        piece->setPosition(view()->localPoint(from));
        view()->addChild(piece);
        flying_ = piece.get();
        auto land = [this, head] {
            hidden_ = 0;
            showProgress();
            head->run(Act::sequence({Act::scaleTo(kPulseSeconds, kPulseScale), Act::scaleTo(kPulseSeconds, 1)}));
        };
        piece->run(Act::sequence(
            {Act::together({Act::moveTo(kFlySeconds, head->position()), Act::scaleTo(kFlySeconds, kSmall)}),
             Act::call(ifValid(this, land)), Act::removeSelf()}));
    }

    void makeSkin() {
        if (flying_ || !night()) return;
        const int64_t skin = night()->skin;
        track(GPD::TYPE_CLICK, std::to_string(skin));
        auto book = [skin, screen = Weak<Node>(this)](const Reply& reply) {
            if (!reply.ok()) return;
            auto risen = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
            if (::isValid(screen)) AM::showSkinThemeInfo(screen.get(), skin, {.callback = risen});
        };
        auto show = [this](const Reply& reply) {
            TipMg::showTip(reply.ok() ? std::string(LG::moonactivityTip::gongxiHCCG) : reply.message());
            request();
        };
        Machine::claim(node("btn_make"), "skinUpgrade", {{"skinId", skin}, {"lv", 0}}, {.apply = book, .show = show});
    }

    std::vector<Night> nights_;
    ListOf<Task> tasks_;
    int chosen_ = 0;
    int64_t shownSkin_ = 0;
    int64_t hidden_ = 0;  // pieces that were won and are not shown yet
    Weak<Node> flying_;
};

Panels::Entry entry("MoonActivityPanel", [](const Json&) { return make<MoonActivityPanel>(); });
}  // namespace
