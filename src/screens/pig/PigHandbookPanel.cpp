// The handbook: cuisines in the menu, each with its stages. A dish is in the light once the farm has made it; a complete stage
// pays food value.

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
constexpr int kPage = 1520006, kClaim = 999, kDouble = 1000;
constexpr int kFoods = 4;
constexpr double kMenuStep = 100, kMenuFirst = 40, kCardStep = 235, kCardFirst = 117.5;
constexpr size_t kShelves = 2;
constexpr double kCardMiddle = 112.5, kAside = 52, kHighShelf = 342, kLowShelf = 200, kLargeFood = 1.25;
constexpr double kRevealDelay = 0.23, kRevealInterval = 0.1, kFadeSeconds = 0.5;  // seconds
constexpr int kUnknown = 80;                                                      // a dish's shadow, of 255
constexpr Color kChosenTextColor{107, 42, 30}, kTextColor{255, 246, 224};

class PigHandbookPanel : public PigPopup {
public:
    void onEnter() override {
        build("pig/pigHandbook.csb", kPage);
        AM::addSpine(node("sway"), "spine/pig/caidan_chuchang",
                     {.playName = "animation_chuxian", .thenLoop = "animation_xunhuan"});
        menuItem_ = node("menuItem")->detach();
        card_ = node("foodItem")->detach();
        updataFoodsMenu();
        listen(TM::UPDATE_PIG_TJ_REDPOINT, [this] {  // a stage is claimed, or complete
            if (chosen_ >= 0) loadFoodsView();
        });
        reveal();
    }

private:
    enum Status : int { unmet, claimable, claimed };
    static const Json& groups() { return PigData::pigInfoData["handbook"]; }

    void updataFoodsMenu() {
        auto menu = node<ScrollView>("menu");
        const int count = int(groups().size());
        const double high = std::max(kMenuStep * count, menu->height());
        menu->setInnerSize({menu->width(), high});
        for (int i = 0; i < count; ++i) {
            Ref<Node> row = menuItem_->clone();
            row->setName("menu_" + std::to_string(i + 1));
            row->setVisible(true);
            row->setAnchor({0, 0.5});
            row->setPosition({0, high - kMenuFirst - i * kMenuStep});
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
        if (chosen_ >= 0) mark(chosen_, false);
        chosen_ = index;
        mark(index, true);
        loadFoodsView();
    }
    void mark(int index, bool on) {
        auto row = node<Image>("menu/menu_" + std::to_string(index + 1));
        row->setPicture(on ? "pig_tj_MenuSel.png" : "pig_tj_Menu.png");
        row->useNaturalSize();
        Layouts::refresh(*row);
        row->find<Text>("name")->setColor(on ? kChosenTextColor : kTextColor);
    }

    void loadFoodsView() {
        const Json& group = groups()[size_t(chosen_)];
        setPicture("name", "pig_tj_food_" + group["id"].text() + ".png");
        setPicture("about", "pig_tj_foodMS_" + group["id"].text() + ".png");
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
        card->setPosition({kCardFirst + double(index) * kCardStep, node("foods")->height() / 2});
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
        for (size_t i = 0; i < kFoods; ++i) {
            const std::string slot = "food_" + std::to_string(i + 1);
            view.setVisible(slot, i < grades.size());
            if (i >= grades.size()) continue;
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
        view.onTap("btn_get", [this, group = group["id"], index, button = view.node("btn_get").get()] {
            reqLingqu(button, group, index);
        });
    }

    // Two a shelf; where there are two in all, each has a shelf of its own.
    static void placeFood(Node* food, size_t index, size_t count) {
        const bool alone = count <= kShelves;
        const size_t shelf = alone ? index : index / 2;
        food->setPosition(
            {alone ? kCardMiddle : kCardMiddle + (index % 2 ? kAside : -kAside), shelf ? kLowShelf : kHighShelf});
        food->setScale(alone ? kLargeFood : 1);
    }

    static bool showFood(const ByName& card, const std::string& slot, int grade) {
        const bool known = grade <= PigData::maxCurGrade;
        auto icon = card.node<Image>(slot + "/icon");
        icon->setPicture("pig_" + std::to_string(grade) + ".png");
        icon->setTint(known ? Color{255, 255, 255} : Color{0, 0, 0});
        icon->setOpacity(known ? 255 : kUnknown);
        card.setVisible(slot + "/lock", !known);
        return known;
    }

    void reqLingqu(Node* button, const Json& group, size_t index) {
        track(GPD::TYPE_CLICK, kClaim);
        const auto params = [&](int twice) { return Json{{"id", group}, {"idx", index}, {"double", twice}}; };
        claimWithDouble(button, {.link = "pig_handbook_receive",
                                 .firstParams = params(0),
                                 .doubleParams = params(1),
                                 .value = "food_value",
                                 .onShown = [this, group, index] { resetDataState(group, index); },
                                 .ad = TM::AD_VIDTJJL,
                                 .doubleCode = kDouble,
                                 .tracksAd = true});
    }

    void resetDataState(const Json& group, size_t index) {
        for (size_t i = 0; i < groups().size(); ++i) {
            if (groups()[i]["id"] == group)
                PigData::pigInfoData.ensure("handbook").item(i).ensure("list").item(index).set("status", int(claimed));
        }
        cheer();
        Events::dispatch(TM::UPDATE_PIG_TJ_REDPOINT, Json(""));
    }

    // The lamps light one by one, then the menu appears.
    void reveal() {
        after(kRevealDelay, [this] {
            revealTimer_ = every(kRevealInterval, [this, next = 1](double) mutable {
                auto card = node("foods")->find("foodItem_" + std::to_string(next++));
                Node* comes = card ? card.get() : node("menu").get();
                comes->setVisible(true);
                comes->setOpacity(0);
                comes->run(Act::fadeIn(kFadeSeconds));
                if (card) return;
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
