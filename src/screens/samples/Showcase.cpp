// A developer's tool that shows all skins with a pendant (a tap shows the next pendant), one item of each kind (a tap
// opens its details), a pet snake in its pond, and avatars. The back key closes the window.
//
//     open Showcase {"lv": 40}

#include <set>

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/Soul.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr double kMargin = 26;

// Builds all its content once, in onEnter. For skins and items, the layout holds one sample node
// that is cloned for each entry and removed when the clones are made.
class Showcase : public BaseGame {
public:
    explicit Showcase(int lv) : lv_(lv) {}

    void onEnter() override {
        load("gallery/showcase.csb");
        onKey([this](int key, bool down) {
            if (key == keyBack && !down) close();
        });
        showSkins();
        showItems();
        showPond();
        for (int i = 1; i <= 3; ++i)
            AM::addHead(node("head_" + std::to_string(i)), SET::host + "/portrait/" + std::to_string(i) + ".png",
                        {.isClip = true, .clipSize = 88});
    }

private:
    void showSkins() {
        auto list = node<ScrollView>("skins");
        Ref<Node> sample(node("skin"));
        double x = sample->width() / 2;
        size_t pendant = 0;
        for (const SkinClient& skin : GD::skinClient.rows()) {
            Ref<Node> cell = sample->clone();
            // x is the centre of the next cell. Three cells of width 200 get the centres 100, 300
            // and 500, and x ends at 700. Taking off half a width leaves 600 below, exactly the
            // width of the row.
            cell->setX(x);
            x += sample->width();
            list->addChild(cell);
            ByName(cell).setText("name", skin.name);
            auto snake = cell->find("snake");
            AM::showSnake({.parent = snake, .skinID = skin.id, .swingStateLoop = true});
            // Each skin starts one pendant further than the skin before it, so the row shows
            // different pendants from the start.
            showPendant(snake, skin, pendant++);
        }
        list->setInnerSize({x - sample->width() / 2, list->height()});
        sample->remove();
    }

    void showPendant(CheckedPtr<Node> snake, const SkinClient& skin, size_t index) {
        const auto& pendants = GD::pendantClient.rows();
        // Without pendants, the remainder below would divide by zero.
        if (pendants.empty()) return;
        AM::showPendant(snake, pendants[index % pendants.size()].id, AM::directionOf(skin));
        // Each tap calls this method again with the next index, which sets the handler for the tap
        // after that. The index just grows, and the remainder wraps it: with 5 pendants, index 7
        // shows entry 2. The handler refers to the row of the skin table, so that table must not
        // change while the window is open.
        snake->parent()->onClick([this, snake, &skin, index] { showPendant(snake, skin, index + 1); });
    }

    void showItems() {
        auto sample = node("cell");
        std::set<int> kinds;
        for (const Item& item : GD::items.rows()) {
            // The insertion comes last on purpose. An item without an icon or a configuration is
            // passed over before its kind counts as shown, so a later item of the same kind can
            // still stand for it.
            if (!AM::getItemIcon(item.id) || !GD::itemConfig[item.itemTpye] || !kinds.insert(item.itemTpye).second)
                continue;
            Ref<Node> cell = sample->clone();
            sample->parent()->addChild(cell);
            // Counts the cells from 1 and varies their look. The third cell shows the number 15
            // and has a red point, the fifth shows 25 and has showGou set.
            const int number = int(kinds.size());
            AM::updateCommonItem(cell, {.itemId = item.id,
                                        .num = number * 5,
                                        .showLight = item.quality >= 6,
                                        .showRedPoint = number % 7 == 3,
                                        .showGou = number % 7 == 5,
                                        .showInfo = true});
        }
        // The sample leaves before the refresh, so that the layout keeps no place for it. The
        // height of "cells" is read only after the refresh.
        sample->remove();
        auto cells = node("cells");
        Layouts::refresh(*cells);
        auto list = node<ScrollView>("items");
        list->setInnerSize({list->width(), cells->height() + 2 * kMargin});
        // The centre leaves kMargin above and below. Cells 500 high give an inner height of 552
        // and a centre at 276.
        cells->setPosition({list->width() / 2, list->innerSize().height / 2});
    }

    void showPond() {
        auto pond = node("soul");
        const AM::SoulScale scale = AM::getSoulSnakeScale(lv_);
        // The content size below is divided by this same factor, so the area on the screen keeps
        // the pond's size. With scale.snake = 0.8 and a width of 400, the node's scale is 0.4 and
        // the content is 1000 wide, which is 400 again on the screen.
        pond->setScale(scale.snake / 2);
        AM::showCircleSnake({.parent = pond,
                             .skinID = 16,
                             .len = AM::getSoulSnakeNodesBylv(lv_),
                             .contentSize = {pond->width() * 2 / scale.snake, pond->height() * 2 / scale.snake},
                             .speed = AM::getSoulSnakeMoveSpeed(lv_)});
        // Only a sample number that grows with the level: level 20 gives 24680.
        setText("length", AM::getSoulSnakeShowLen(lv_ * 1234.0));
    }

    int lv_;
};

Panels::Entry showcase("Showcase", [](const Json& para) { return make<Showcase>(int(para["lv"].integer(20))); });
}  // namespace
