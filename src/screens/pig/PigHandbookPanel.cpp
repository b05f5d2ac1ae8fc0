// The farm's handbook: the dishes of each cuisine, in several stages. Dishes that the farm hasn't made are dark. A
// complete stage pays food value.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/Texts.h"

namespace {
// The last two are analytics codes.
constexpr int kPage = 1520006, kClaimCode = 999, kDoubleCode = 1000;
constexpr int kFoodsPerStage = 4;
// Rows and cards are placed by their middles: the third card, for example, is at 117.5 + 2 * 235 =
// 587.5.
constexpr double kMenuRowHeight = 100, kFirstMenuRow = 40, kCardWidth = 235, kFirstCard = 117.5;
constexpr size_t kShelves = 2;
constexpr double kCardMiddle = 112.5, kFoodOffset = 52, kHighShelfY = 342, kLowShelfY = 200, kLargeFoodScale = 1.25;
constexpr double kRevealDelay = 0.23, kRevealInterval = 0.1, kFadeSeconds = 0.5;  // seconds
constexpr int kUnknownOpacity = 80;                                               // of dishes not made yet
constexpr Color kChosenTextColor{107, 42, 30}, kTextColor{255, 246, 224};

// The menu on one side picks a cuisine, and loadFoodsView fills one card per stage for it. Cards
// are made on first need and then reused for the other cuisines. After a claim, resetDataState
// writes the new status into PigData and sends an event, and the listener in onEnter redraws the
// cards from there.
class PigHandbookPanel : public PigPopup {
public:
    void onEnter() override {
        build("pig/pigHandbook.csb", kPage);
        AM::addSpine(node("sway"), "spine/pig/caidan_chuchang",
                     {.playName = "animation_chuxian", .thenLoop = "animation_xunhuan"});
        // Both templates are taken out of the layout but kept in members, as rows and cards are
        // cloned from them. This must come before updataFoodsMenu, which already needs both.
        menuItem_ = node("menuItem")->detach();
        card_ = node("foodItem")->detach();
        updataFoodsMenu();
        listen(TM::UPDATE_PIG_TJ_REDPOINT, [this] {  // a stage was claimed or completed
            if (chosen_ >= 0) loadFoodsView();
        });
        reveal();
    }

private:
    // The numbers matter: showStage compares them with the status in the data, and resetDataState
    // writes `claimed` back as 2.
    enum Status : int { unmet, claimable, claimed };
    static const Json& groups() { return PigData::pigInfoData["handbook"]; }

    void updataFoodsMenu() {
        auto menu = node<ScrollView>("menu");
        const int count = int(groups().size());
        // At least as high as the view, so that a short menu still starts at the top. Positions
        // count from the bottom: with 8 rows and a lower view the height is 800, and the last row
        // is at 800 - 40 - 700 = 60.
        const double height = std::max(kMenuRowHeight * count, menu->height());
        menu->setInnerSize({menu->width(), height});
        for (int i = 0; i < count; ++i) {
            Ref<Node> row = menuItem_->clone();
            // markMenu finds the row by this name, which counts from 1 while chosen_ counts from
            // 0.
            row->setName("menu_" + std::to_string(i + 1));
            row->setVisible(true);
            row->setAnchor({0, 0.5});
            row->setPosition({0, height - kFirstMenuRow - i * kMenuRowHeight});
            menu->addChild(row);
            const ByName view(row);
            view.setText("name", groups()[size_t(i)]["name"].text());
            row->onClick([this, i] {
                AM::playSound(TM::CLICK_BUT);
                if (i == chosen_) return;
                track(GPD::TYPE_CLICK, i + 1);
                selectMenu(i);
            });
        }
        menu->setPercent({0, 0});
        if (count > 0) selectMenu(0);
    }

    void selectMenu(int index) {
        // On the first call chosen_ is still -1, and there is no row to unmark.
        if (chosen_ >= 0) markMenu(chosen_, false);
        chosen_ = index;
        markMenu(index, true);
        loadFoodsView();
    }
    void markMenu(int index, bool on) {
        auto row = node<Image>("menu/menu_" + std::to_string(index + 1));
        row->setPicture(on ? "pig_tj_MenuSel.png" : "pig_tj_Menu.png");
        // Takes the size of the new picture; the layout is then refreshed, since the row's
        // children are placed by that size.
        row->useNaturalSize();
        Layouts::refresh(*row);
        row->find<Text>("name")->setColor(on ? kChosenTextColor : kTextColor);
    }

    void loadFoodsView() {
        const Json& group = groups()[size_t(chosen_)];
        setPicture("name", "pig_tj_food_" + group["id"].text() + ".png");
        setPicture("about", "pig_tj_foodMS_" + group["id"].text() + ".png");
        // A stage without a title isn't shown, which keeps the title lookup in showStage within
        // its array. Cards left over from a cuisine with more stages are hidden, not removed.
        const size_t count = std::min(group["list"].size(), std::size(LG::pig::handbookTitle));
        for (size_t i = 0; i < std::size(LG::pig::handbookTitle); ++i) {
            auto card = node("foods")->find("foodItem_" + std::to_string(i + 1));
            if (i < count) showStage(card ? card.get() : addCard(i), group, i);
            else if (card) card->setVisible(false);
        }
    }

    Node* addCard(size_t index) {
        Ref<Node> card = card_->clone();
        card->setName("foodItem_" + std::to_string(index + 1));
        card->setPosition({kFirstCard + double(index) * kCardWidth, node("foods")->height() / 2});
        // Before the reveal is over a new card stays hidden, because the timer in reveal shows it
        // in its turn.
        card->setVisible(revealed_);
        node("foods")->addChild(card);
        return card.get();
    }

    void showStage(Node* card, const Json& group, size_t index) {
        const Json& stage = group["list"][index];
        const int64_t status = stage["status"].integer();
        const ByName view(card);
        if (revealed_) card->setVisible(true);
        const Json& grades = stage["lvList"];
        bool known = false;
        for (size_t i = 0; i < kFoodsPerStage; ++i) {
            const std::string slot = "food_" + std::to_string(i + 1);
            view.setVisible(slot, i < grades.size());
            if (i >= grades.size()) continue;
            // |= calls showFood for each dish. With || the first known dish would end the calls
            // and leave the later ones undrawn. One known dish is enough to light the card.
            known |= showFood(view, slot, int(grades[int(i)].integer()));
            placeFood(view.node(slot), i, grades.size());
        }
        view.setVisible("lit", known);
        view.setVisible("dim", !known);
        view.setVisible("glow", status == claimable);
        view.setPicture("title", known ? "kitchen/pill" : "kitchen/pill-far");
        view.setText("title/text", std::string(LG::pig::handbookTitle[index]));
        view.setPicture("reward", status == claimable ? "kitchen/strip-gold" : "kitchen/strip");
        view.setText("reward/value", "x" + stage["food_value"].text());
        view.node<Text>("reward/value")->setColor(status == claimable ? kChosenTextColor : kTextColor);
        view.setVisible("btn_wait", status == unmet);
        view.setVisible("btn_get", status == claimable);
        view.setVisible("done", status == claimed);
        // Takes the cuisine's id along, not its place in the menu, because another cuisine may be
        // chosen by the time the claim is answered.
        view.onTap("btn_get", [this, group = group["id"], index, button = view.node("btn_get").get()] {
            reqLingqu(button, group, index);
        });
    }

    // Places two dishes on each shelf. If a stage has only two, each gets a shelf of its own.
    static void placeFood(CheckedPtr<Node> food, size_t index, size_t count) {
        // With two dishes, the first is at 112.5, 342 and the second at 112.5, 200, both enlarged
        // to 1.25. With four, the last has index 3: shelf 1, to the right, at 164.5, 200.
        const bool onePerShelf = count <= kShelves;
        const size_t shelf = onePerShelf ? index : index / 2;
        food->setPosition({onePerShelf ? kCardMiddle : kCardMiddle + (index % 2 ? kFoodOffset : -kFoodOffset),
                           shelf ? kLowShelfY : kHighShelfY});
        food->setScale(onePerShelf ? kLargeFoodScale : 1);
    }

    // Returns whether the farm has already made this dish.
    static bool showFood(const ByName& card, const std::string& slot, int grade) {
        // The highest grade made so far decides alone. If it is 12, dish 12 is shown in colour and
        // dish 13 as a faint black shape with a lock.
        const bool known = grade <= PigData::maxCurGrade;
        auto icon = card.node<Image>(slot + "/icon");
        icon->setPicture("pig_" + std::to_string(grade) + ".png");
        icon->setTint(known ? Color{255, 255, 255} : Color{0, 0, 0});
        icon->setOpacity(known ? 255 : kUnknownOpacity);
        card.setVisible(slot + "/lock", !known);
        return known;
    }

    void reqLingqu(Node* button, const Json& group, size_t index) {
        track(GPD::TYPE_CLICK, kClaimCode);
        // The two requests differ only in `double`: 0 for the plain claim, 1 for the doubled one.
        // `idx` counts stages from 0.
        const auto params = [&](int twice) { return Json{{"id", group}, {"idx", index}, {"double", twice}}; };
        claimWithDouble(button, {.link = "pig_handbook_receive",
                                 .firstParams = params(0),
                                 .doubleParams = params(1),
                                 .valueField = "food_value",
                                 .onSuccess = [this, group, index] { resetDataState(group, index); },
                                 .ad = TM::AD_VIDTJJL,
                                 .doubleCode = kDoubleCode,
                                 .tracksAd = true});
    }

    void resetDataState(const Json& group, size_t index) {
        // Looks the cuisine up by id, since chosen_ may have moved on. The status must be written
        // before the event is sent, as the listener redraws from this data.
        for (size_t i = 0; i < groups().size(); ++i) {
            if (groups()[i]["id"] == group)
                PigData::pigInfoData.ensure("handbook").item(i).ensure("list").item(index).set("status", int(claimed));
        }
        cheer();
        Events::dispatch(TM::UPDATE_PIG_TJ_REDPOINT, Json(""));
    }

    // Fades in one card after the other, then the menu.
    void reveal() {
        after(kRevealDelay, [this] {
            // `next` lives in the callback and counts its ticks. With three cards, ticks 1 to 3
            // show one each; the fourth finds no card, shows the menu instead and ends the timer.
            revealTimer_ = every(kRevealInterval, [this, next = 1](double) mutable {
                auto card = node("foods")->find("foodItem_" + std::to_string(next++));
                auto nextNode = card ? card : node("menu");
                nextNode->setVisible(true);
                nextNode->setOpacity(0);
                nextNode->run(Act::fadeIn(kFadeSeconds));
                if (card) return;
                // From now on addCard and showStage make cards visible at once.
                revealed_ = true;
                cancel(revealTimer_);
            });
        });
    }

    Ref<Node> menuItem_, card_;
    int chosen_ = -1, revealTimer_ = 0;
    bool revealed_ = false;
};

Panels::Entry entry("PigHandbookPanel", [](const Json&) { return make<PigHandbookPanel>(); });
}  // namespace
