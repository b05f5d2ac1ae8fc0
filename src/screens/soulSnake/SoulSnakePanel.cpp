// The home of the pet snake. The pet wanders around its planet and wishes for the chosen food. When the player feeds
// it, it grows. Each new level adds an object to the planet.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Lists.h"
#include "src/screens/soulSnake/PetView.h"

namespace {
constexpr int kPage = 1600901;
constexpr int kNone = -1, kFitting = 4;  // kFitting: number of foods that fit without scrolling
constexpr double kListPadding = 30, kFoodGap = 18, kUnitGap = 6, kTipUp = 30, kBarSeconds = 0.2, kFlySeconds = 0.4,
                 kMealScale = 0.62;
// `kWishOffset` begins at the pet's head, `kGainOffset` at the text with the pet's length.
constexpr Vec2 kWishOffset{34, 30}, kGainOffset{190, 90};
// Sent to the server as the `type` of the request: 0 for one piece of food, 1 for all of it.
enum Feeding { one, all };
enum ClickCode { rewards = 1, feed, feedAll };

// A missing or negative number counts as none.
int64_t heldOf(const Json& food) { return std::max<int64_t>(0, food["num"].integer()); }

// Draws what PD::soulSnakeData holds: the pet under `snakeInfo`, the player's supplies under
// `foods`. New data from the server goes through showAll(), which redraws everything. A meal goes
// from feedFood() through the server to eat(), which changes PD itself and redraws only what the
// meal affects, with animations.
class SoulSnakePanel : public BaseGame {
public:
    void onEnter() override {
        listen(TM::UPDATE_SOULSNAKE_AWARD_TIMES,
               [this](const Event& event) { setVisible("btn_award/dot", event.value.flag()); });
        listen(TM::UPDATE_SOULSNAKE, [this] { showAll(); });
        listen(TM::UPDATE_SOULSNAKE_FOOD_COUNT, [this](const Event& event) { onFoodGained(event.value.integer()); });
        // Read before the state is set, or no visit would count as the first.
        const bool isFirstVisit = PD::getFuncState(PD::funcEnums::ActSoulSnake) < PD::funcLockStateEnums::End;
        if (isFirstVisit) PD::setFuncState(PD::funcEnums::ActSoulSnake, PD::funcLockStateEnums::End);
        load("soulSnake/soulSnake.csb");
        pops_ = add<Node>();
        trackVisit(kPage);
        onTap("btn_award", [this] {
            trackClick(rewards);
            Panels::open("SoulSnakeLevelAwardPanel", {}, pops_);
        });
        onTap("btn_feed", [this] { feedFood(one); });
        onTap("btn_feedAll", [this] { feedFood(all); });
        // Creates pet_ and, like the list below, has to be ready before showAll() runs for the
        // first time.
        buildPlace();
        list_.build({.host = node("foods"),
                     .isVertical = false,
                     .gap = {kFoodGap, 0},
                     .startPadding = kListPadding,
                     .endPadding = kListPadding},
                    [this](ListCell& cell, const int& index) { showFood(cell, index); });
        list_.onClick([this](const int& index, int) { choose(index); });
        if (isFirstVisit) after(0, [this] { guide(); });
        // Data from an earlier request is shown without waiting. Otherwise it is loaded with an
        // empty callback, as drawing is left to the listener for UPDATE_SOULSNAKE.
        if (PD::soulSnakeData["snakeInfo"].exists()) after(0, [this] { showAll(); });
        else
            loadWithRetry(
                this, [] { AM::getSoulSnakeData([] {}); }, {}, [] { return PD::soulSnakeData["snakeInfo"].exists(); });
        // Drops the ad counts of an earlier visit and loads new ones ahead of time for
        // SoulSnakeGetFoodPanel, which loads them itself if it finds none.
        PD::soulSnakeSources = {};
        loadFoodSources([] {});
    }

    void onExit() override {
        AM::getSoulSnakeData();  // for the next visit
        AM::checkFuncLockState(true);
    }

private:
    static void trackClick(ClickCode what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(what)); }

    // --- The planet, which reaches to the edges of any screen

    void buildPlace() {
        auto area = node("area");
        const Size gap = Stage::marginBeyondDesign();
        area->setX(area->x() - gap.width / 2);
        area->setSize({area->width() + gap.width, area->height() + 2 * gap.height});
        // Comes after the resizing, so that the contents are arranged for the new size.
        Layouts::refresh(*area);
        AM::addSpine(node("stars"), "spine/soulSnake/qlv_shehunbg");
        pet_ = PetView(area);
        // The pet keeps moving, so the bubble has to be placed anew on every tick.
        onTick([this](double) { placeWishBubble(); });
    }

    void placeWishBubble() {
        auto wish = node("wish"), area = node("area");
        // The test for kNone comes first, since food() needs a real index.
        const bool hasWish = chosen_ != kNone && heldOf(food(chosen_)) > 0 && PD::soulSnakeData["snakeInfo"].exists();
        wish->setVisible(hasWish);
        if (!hasWish) return;
        // The mouth is given in world coordinates, but the bubble is placed within the area.
        const Vec2 position = area->localPoint(pet_.mouth()) + kWishOffset;
        // Keeps the whole bubble inside the area, even with the pet at the edge: in an area 800
        // wide, a bubble of 120 gets an x of at most 680. The bubble must not be larger than the
        // area, because std::clamp needs a lower bound that isn't above the upper one.
        wish->setPosition({std::clamp(position.x, 0., area->width() - wish->width()),
                           std::clamp(position.y, 0., area->height() - wish->height())});
    }

    void guide() {
        auto button = node("btn_feedAll");
        // The copy of the button has to lie exactly on the real one, which has another parent;
        // hence the world coordinates.
        const Vec2 buttonCentre = button->worldPoint({button->width() / 2, button->height() / 2});
        GameGuidePanel* guidePanel = AM::createGuide({.parent = pops_,
                                                      .pos = buttonCentre,
                                                      .createWidget = [this] { return node("btn_feedAll")->clone(); },
                                                      .tipStr = LG::soulSnakeData::tip,
                                                      .tipPos = buttonCentre + Vec2{0, button->height() / 2 + kTipUp}});
        if (guidePanel) guidePanel->setName("FirstInGuidePanel");
    }

    // --- The pet's name, length and level

    void showAll() {
        // Redraws the screen from PD. The choice is settled before showFoods(), because the cells
        // mark the chosen food as they are drawn.
        const Pet pet(PD::soulSnakeData["snakeInfo"]);
        showName(pet);
        showLevel(pet);
        pet_.show(pet, pet.lv);
        replaceEatenChoice();
        showFoods();
        // Reads the pet from PD again, as it may have grown by the time the rewards arrive. The
        // panel may also have closed by then, hence `ifValid`.
        auto updateRewards = ifValid(this, [this] {
            unlockRewards(Pet(PD::soulSnakeData["snakeInfo"]).lv);
            updateLevelRewardDots();
        });
        // The rewards are requested only once; later calls work on the list in PD.
        if (PD::soulSnakeLevelAward.empty()) AM::getSoulSnakeLevelAwardData(updateRewards);
        else updateRewards();
    }

    void showName(const Pet& pet) {
        setPicture("stage", "ss_levelName_" + std::to_string(pet.stage) + ".png");
        const std::string length = AM::getSoulSnakeShowLen(pet.length);
        // Splits the text where the number ends: "12.5m" gives "12.5" and "m". Without a unit, the
        // search returns npos, and substr() would throw for it below; std::min turns it into the
        // end of the text, so the unit is empty.
        const size_t unit = std::min(length.find_first_not_of("0123456789."), length.size());
        setText("length", length.substr(0, unit));
        setText("unit", length.substr(unit));
        // Comes after setText, because the width depends on the number just shown.
        node("unit")->setX(node("length")->x() + node("length")->width() + kUnitGap);
    }

    static double percentOf(const Pet& pet) {
        // Stays between 0 and 100 for experience that isn't negative: 30 of 120 gives 25. If
        // nothing is needed, the bar is empty, which also avoids a division by 0.
        return pet.neededExp > 0 ? std::min(100., pet.exp * 100 / pet.neededExp) : 0;
    }
    void showProgress(const Pet& pet) {
        node<Bar>("exp")->setPercent(percentOf(pet));
        setText("progress", Json(pet.exp).text() + "/" + Json(pet.neededExp).text());
    }
    // After a rise, the bar first fills up from where it stands, and only then drops to the
    // progress within the new level. Otherwise it takes its new state at once.
    void showLevel(const Pet& pet, bool hasRisen = false) {
        setText("level", "LV." + std::to_string(pet.lv));
        auto bar = node<Bar>("exp");
        // A filling bar from an earlier meal would end later and show the progress of that older
        // pet.
        bar->stopActions();
        if (!hasRisen) return showProgress(pet);
        auto fill = [bar = bar.get()](double percent) { bar->setPercent(percent); };
        bar->run(Act::sequence(
            {Act::change(kBarSeconds, bar->percent(), 100, fill), Act::call([this, pet] { showProgress(pet); })}));
        AM::addSpine(node("progress"), "spine/soulSnake/qlv_shehun_shengji", {.loop = false, .autoRemove = true});
    }

    // --- Foods. Their indexes in the list are those in PD::soulSnakeData.

    static const Json& foods() { return PD::soulSnakeData["foods"]; }
    static const Json& food(int index) { return foods()[index]; }
    // Index of the first food of which something is left, or kNone if all are used up.
    static int firstHeld() {
        for (int i = 0; i < int(foods().size()); ++i)
            if (heldOf(food(i)) > 0) return i;
        return kNone;
    }

    // If the chosen food is used up, chooses the first one that the player still has.
    void replaceEatenChoice() {
        // Leaves kNone if nothing is left at all. The order of the tests matters, since food()
        // mustn't be called with kNone.
        if (chosen_ == kNone || heldOf(food(chosen_)) == 0) chosen_ = firstHeld();
    }

    void showFoods() {
        // The records are only indexes, and showFood() looks up the food in PD each time. After a
        // change of the numbers, a refresh of the list is therefore enough; it has to be built
        // anew only when the foods themselves change.
        std::vector<int> indexes;
        while (indexes.size() < foods().size()) indexes.push_back(int(indexes.size()));
        list_.show(std::move(indexes));
        list_.list()->table().setBounce(int(foods().size()) > kFitting);
        showWish();
    }

    void showFood(ListCell& cell, int index) {
        const int64_t id = food(index)["id"].integer();
        cell.setText("num", "X" + std::to_string(heldOf(food(index))));
        cell.setVisible("mark", index == chosen_);
        const auto icon = AM::getItemIcon(id);
        cell.setVisible("frame", icon.has_value());
        cell.setVisible("icon", icon.has_value());
        const Item* item = GD::items[id];
        // Null if the table has no such item; the name then stays empty.
        cell.setText("name", item ? AM::plainName(item->itemName) : "");
        // The two pictures were hidden above, so there is nothing more to fill.
        if (!icon) return;
        cell.setPicture("frame", icon->itemBg);
        AM::showItemIcon(cell.node<Image>("icon"), *icon);
    }

    void showWish() {
        if (const auto icon = AM::getItemIcon(food(chosen_)["id"].integer()); chosen_ != kNone && icon)
            setPicture("wished", icon->icon);
    }

    // Also called with the present choice, just to redraw the numbers and the wish after a meal or
    // a gain.
    void choose(int index) {
        chosen_ = index;
        list_.refresh();
        showWish();
    }

    void onFoodGained(int64_t id) {
        const auto gained =
            std::ranges::find_if(foods(), [id](const Json& food) { return food["id"].integer() == id; });
        // A gain replaces only a missing choice, never one that the player still has. A food that
        // isn't in the list changes nothing.
        if (gained != foods().end() && chosen_ == kNone) chosen_ = int(std::distance(foods().begin(), gained));
        choose(chosen_);
    }

    // --- Feeding

    void feedFood(Feeding feeding) {
        // Handles both buttons. With no food at all, either one leads to the ways to get some.
        // Feeding one piece needs a supply of the chosen food, whereas feeding all doesn't depend
        // on the choice.
        trackClick(feeding == one ? feed : feedAll);
        const int64_t chosenCount = chosen_ == kNone ? 0 : heldOf(food(chosen_));
        if (firstHeld() == kNone) {
            Panels::open("SoulSnakeGetFoodPanel", {}, pops_);
            return;
        }
        // There is other food left here, so the player is asked to change the choice.
        if (feeding == one && chosenCount == 0) return TipMg::showTip(LG::soulSnakeData::changeFood);
        Json params{{"type", int(feeding)}};
        // Only a single piece has to be named; for all, the type says enough.
        if (feeding == one) params.set("num", 1).set("id", food(chosen_)["id"]);
        // Keeps the index that was sent, because the player may choose another food before the
        // reply comes.
        auto onReply = [this, feeding, index = chosen_](const Reply& reply) {
            if (reply.ok()) return eat(feeding, index, reply.data()["snakeInfo"]);
            TipMg::showTip(reply.message());
            if (reply.unanswered()) AM::getSoulSnakeData([] {});  // the pet may have eaten nevertheless
        };
        Machine::claim(node(feeding == one ? "btn_feed" : "btn_feedAll"), "snake_feed_feed", params,
                       {.show = onReply, .alsoDisabled = node("feeding")});
    }

    void eat(Feeding feeding, int index, const Json& record) {
        // The old pet has to be read before `snakeInfo` is replaced below. The gain in length, the
        // rise in level and the change of skin all come from comparing the two.
        const Pet oldPet(PD::soulSnakeData["snakeInfo"]), newPet(record);
        for (int i = 0; i < int(foods().size()); ++i) {
            // For one piece, only the food that was sent is touched; for all, every food with
            // something left.
            if (heldOf(food(i)) == 0 || (feeding == one && i != index)) continue;
            fly(i);
            // The numbers are worked out here, not taken from the reply: 5 pieces become 4 after
            // one, and 0 after all.
            PD::soulSnakeData.ensure("foods").item(i).set("num", feeding == one ? heldOf(food(i)) - 1 : 0);
        }
        PD::soulSnakeData.set("snakeInfo", record);
        // Needs the new numbers, so it comes after the loop. choose() then redraws the list and
        // the wish, even if the choice is the same.
        replaceEatenChoice();
        choose(chosen_);

        if (::isValid(gain_)) gain_->remove();  // two texts would overlap
        gain_ = AM::addAction(node("length"), kGainOffset, "soulSnake/shehun_zi.csb");
        // The effect may be missing; the meal is then shown without the text.
        if (::isValid(gain_))
            ByName(gain_.get()).setText("num", "+" + AM::getSoulSnakeShowLen(newPet.length - oldPet.length));
        const bool hasRisen = newPet.lv > oldPet.lv;
        // The view depends on the level, so a meal without a rise leaves it alone. A new skin is
        // therefore noticed only along with a new level.
        if (hasRisen) {
            pet_.show(newPet, newPet.lv);
            if (newPet.skin != oldPet.skin) pet_.celebrate();
        }
        // The dots change here only if a level has opened new rewards.
        if (unlockRewards(newPet.lv)) updateLevelRewardDots();
        showName(newPet);
        showLevel(newPet, hasRisen);
    }

    // Moves the food to the pet's mouth, while the pet crawls on.
    void fly(int index) {
        const auto icon = AM::getItemIcon(food(index)["id"].integer());
        Node* cell = list_.list()->getCellAtIndex(index);  // null while it is out of view
        // Only the flight is left out then. eat() lowers the number all the same.
        if (!icon || !cell) return;
        auto* meal = view()->add<Image>(icon->icon);
        const Vec2 from = view()->localPoint(cell->worldPoint({cell->width() / 2, cell->height() / 2}));
        meal->setPosition(from);
        meal->setScale(kMealScale);
        auto move = [this, meal, from](double share) {
            // Asked for at every step, since the pet moves during the flight and the food would
            // miss a target fixed at the start.
            const Vec2 to = view()->localPoint(pet_.mouth());
            // A straight line with an arc on top: the sine adds nothing at the start and the end,
            // and 90 halfway.
            meal->setPosition(
                {from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share + 90 * std::sin(share * M_PI)});
        };
        // Flies for 0.4 seconds, shrinks to nothing in 0.1, and then removes itself.
        meal->run(Act::sequence({Act::change(kFlySeconds, 0, 1, move), Act::scaleTo(0.1, 0), Act::removeSelf()}));
    }

    // --- Rewards for levels

    // Makes the rewards up to this level claimable. Returns whether there were any new ones.
    static bool unlockRewards(int lv) {
        // Works on the list in PD, without a request. At level 5, it opens the rows up to 5 in
        // which both rewards are still at -1. Rows with anything claimable or claimed are skipped,
        // so a repeated call changes nothing and returns false.
        bool any = false;
        for (int i = 0; i < int(PD::soulSnakeLevelAward.size()); ++i) {
            Json& row = PD::soulSnakeLevelAward.item(i);
            if (row["lv"].integer() > lv || row["rewardStatus"].integer() != -1 ||
                row["bigRewardStatus"].integer() != -1)
                continue;
            row.set("rewardStatus", 0).set("bigRewardStatus", 0);
            any = true;
        }
        return any;
    }

    Node* pops_ = nullptr;  // parent of the popups
    PetView pet_;
    // Weak, because the text can be gone before the next meal; eat() checks it before use.
    Weak<Node> gain_;  // shows how much the last meal has added
    ListOf<int> list_;
    int chosen_ = kNone;  // index of the food
};

Panels::Entry entry("SoulSnakePanel", [](const Json&) { return make<SoulSnakePanel>(); });
}  // namespace
