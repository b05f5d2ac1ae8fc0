// Shows the last skin of a reward on a stage, with a button to wear it. The rest of the reward is in a grid below.

#include "engine/text/Text.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/RewardGrid.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/player/Events.h"
#include "src/player/User.h"

namespace {
constexpr Color kOutline{20, 83, 161};
constexpr double kAloneScale = 1.5, kAloneY = 270, kSnakeScale = 0.9;
using OnClosed = std::function<void(std::optional<bool> used)>;

class RewardSkinPanel : public BaseGame {
public:
    RewardSkinPanel(std::vector<RewardRow> rows, OnClosed onClosed)
        : rows_(std::move(rows)), onClosed_(std::move(onClosed)) {
        setName("RewardSkin");
    }

    void onEnter() override {
        // Must come first: it removes the skin from `rows_`, which `showStage`, the scan and the
        // grid then read. Otherwise the skin would also stand in the grid and, through
        // `revealReward`, get a second panel.
        takeSkin();
        refreshOwnedSkins();
        load("reward/rewardSkin.csb");
        showStage();
        node("sureBtn")->setTag(KeyNavigation::dismissButton);
        onTap("sureBtn", [this] {
            close();
            // The empty braces make an optional without a value, which tells a mere confirmation
            // from a refused request, `false`.
            if (onClosed_) onClosed_({});
        });
        onTap("goFightBtn", [this] { use(); });
        // There is nothing to wear if the skin is already worn, which is also the case when
        // `takeSkin` found none. The remaining button moves to the middle.
        if (skin_ == PD::user.skinID) {
            setVisible("goFightBtn", false);
            node("sureBtn")->setX(node("bg")->width() / 2);
        }
        AM::addSpine(node("titleNode"), "spine/manghe/qlv_jiesuan_diban", {.thenLoop = "animation_xunhuan"});
        // If an earlier skin is still in the rows, this scan finds it, and `revealReward` opens
        // its panel with the last cell.
        const RewardScan rest = scanReward(rows_);
        if (rest.hasSkinGoods) AM::ELDis(TM::UPDATE_THEMELIST, "");
        revealReward(this, rows_, rest);
    }

private:
    // Takes the last skin out of the rows (RewardRow.h). If there is none, shows the worn skin.
    void takeSkin() {
        skin_ = PD::user.skinID;
        // Counts down without taking the unsigned index below 0 inside the loop: with 3 rows, it
        // looks at 2, 1 and 0; without rows, at nothing.
        for (size_t i = rows_.size(); i-- > 0;) {
            if (rows_[i][0].integer() != TM::SKIN_TYPE) continue;
            skin_ = rows_[i][1].integer();
            // Column 3 holds the id of the item; if it is missing, the skin's id serves.
            item_ = rows_[i][3].integer(skin_);
            rows_.erase(rows_.begin() + long(i));
            return;
        }
    }

    static void refreshOwnedSkins() {
        // The handler captures nothing from the panel, so the reply may come after it has closed.
        // After a failure, the list stays as it was.
        Machine::requestMsg("fight_list", {}, [](const Reply& reply) {
            if (reply.ok()) PD::addSkinList(reply.data()["list"], "skinShop_develop");
        });
    }

    void showStage() {
        if (rows_.empty()) {  // no grid below: the stage has the whole screen
            node("bg/skin")->setY(kAloneY);
            node("bg/skin")->setScale(kAloneScale);
        }
        AM::playAction(node("bg/skin/tai"), "common/snakeAni/pan.csb", {.loop = true});
        auto snake = showSnakeAt(node("bg/skin/skin"), skin_, kSnakeScale);
        AM::hangPendant(snake->head(), PD::user.pendantID);
        const Item* item = GD::items[item_];
        if (!item) return;
        AM::playSound("sound/chuxian.mp3");
        auto name = node<Text>("bg/skin/name");
        name->setOutline(kOutline, 2);
        name->setText(AM::plainName(item->itemName));
    }

    // Closes the panel at once, without waiting for the server. The reply handler therefore holds
    // copies and no `this`. If the player is on another screen when the reply comes, neither the
    // tip nor `onClosed` follows.
    void use() {
        // The server has changed the skin, so the game must, too, even if the player has gone elsewhere.
        auto onReply = [skin = skin_, onClosed = onClosed_, state = MainScene::status](const Reply& reply) {
            if (reply.ok()) PD::setSkinID(skin);
            if (MainScene::status != state) return;
            TipMg::showTip(reply.ok() ? LG::setBattleSuccess : reply.message());
            if (onClosed) onClosed(reply.ok());
        };
        Machine::requestMsg("set_skin", {{"skinId", skin_}, {"type", 1}}, onReply, {.forceCallBack = true});
        close();
    }

    std::vector<RewardRow> rows_;
    OnClosed onClosed_;
    int64_t skin_ = 0, item_ = 0;
};
}  // namespace

namespace RewardMg {
void showNewSkin(std::vector<RewardRow> rows, OnClosed onClosed) {
    if (Node* root = MainScene::root()) root->addChild(make<RewardSkinPanel>(std::move(rows), std::move(onClosed)));
}
}  // namespace RewardMg
