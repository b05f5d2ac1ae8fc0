/*
 * Builds the reward popups and decides what follows when the player closes them. `showReward`
 * chooses the path: `grid` filters the rows for one `GridPanel`, whose cells `revealReward` draws;
 * otherwise the rows are split between a `ShowcasePanel`, which shows its rows in turn, and a
 * `MoneyPanel`, which follows as its `nextFunc_`. The base class `RewardPanel` has the shared ways
 * out, which also open the family's screens if asked. Callbacks that wait for another screen or
 * for a reply compare `MainScene::status` with a saved value, so that they don't act on a screen
 * the player has since reached.
 */
#include "src/features/rewards/RewardPanel.h"

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/PopupTexts.h"
#include "src/base/texts/Text.h"
#include "src/features/family/Family.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardGrid.h"
#include "src/parts/bag/OpenBox.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"

namespace {
constexpr double kFrameSeconds = 1.0 / 30;
constexpr double kPitch = 220, kFirstCell = 150, kCellLift = 60, kFamilyDrop = 50;
constexpr double kSwallowSeconds = 0.9;  // the snake swallows the money
constexpr double kButtonsDelaySeconds = 1, kButtonsFadeSeconds = 0.5, kBesideButton = 200;
constexpr int kContentOrder = 2, kBehindOrder = -1;
constexpr Color kButtonTextColor{158, 73, 4}, kGreenOutline{32, 128, 63};
constexpr int64_t kFamilyText = 10041;

// Calls `closed` when the player closes the screen, or at once if `screen` is null.
void whenClosed(BaseGame* screen, const std::function<void()>& closed) {
    if (!closed) return;
    if (!screen) return closed();
    // The status is saved now and compared at the exit: if the screen went away because the player
    // moved to another part of the game, `closed` is not called.
    screen->whenExited([closed, state = MainScene::status] {
        if (MainScene::status == state) closed();
    });
}

class RewardPanel : public BaseGame {
public:
    RewardPanel(std::vector<RewardRow> rows, RewardPara para)
        : BaseGame(BackKey::asksToExit), rows_(std::move(rows)), para_(std::move(para)) {}

protected:
    // For the popup's buttons. If something else removes the popup, nothing is called and no family screen opens.
    void leave() { leaveAfter({}); }
    void leaveAfter(const std::function<void()>& fn) {
        closeAfter(fn);
        if (para_.gotoFaimily) FM::tryOpenFamily({.fromHall = true});
    }
    void leaveAndCallBack() {
        leave();
        if (para_.callback) para_.callback();
    }

    void addBackdrop(Vec2 at) {
        Skeleton* backdrop =
            AM::addSpine(node("bg"), "spine/reward/qlv_jiesuan_diban", {.pos = at, .thenLoop = "animation_xunhuan"});
        if (backdrop) backdrop->setOrder(kBehindOrder);
    }
    void fadeIn(CheckedPtr<Node> button, double wait, double seconds) {
        button->setVisible(true);
        button->setOpacity(0);
        button->run(Act::sequence({Act::wait(wait), Act::fadeIn(seconds)}));
    }
    void fadeInConfirm() {
        node("btn_qr")->setTag(KeyNavigation::dismissButton);
        fadeIn(node("btn_qr"), 4 * kFrameSeconds, 3 * kFrameSeconds);
    }

    std::vector<RewardRow> rows_;
    RewardPara para_;
};

// --- Frame `stage`: skins, kill effects and pendants, one after the other

class ShowcasePanel : public RewardPanel {
public:
    ShowcasePanel(std::vector<RewardRow> rows, RewardPara para, std::function<void()> nextFunc)
        : RewardPanel(std::move(rows), std::move(para)), nextFunc_(std::move(nextFunc)) {}
    void onEnter() override { showFirst(); }

private:
    // Builds the whole screen for the front row. `next` calls it again for each further row, so
    // everything that depends on the layout, the tap handler too, is set up again after `load`.
    // The rows must not be empty; `showOneByOne` makes this panel only if there is one.
    void showFirst() {
        load("reward/reward.csb");
        setVisible("name_bg", true);
        setVisible("item", false);
        addBackdrop({0, -20});
        const int64_t id = rows_.front()[1].integer();
        switch (rows_.front()[0].integer()) {
            case TM::SKILL_SKIN_TYPE:
                showKillSkin(id);
                break;
            case TM::PENDANT_TYPE:
                showPendant(GD::items[id]);
                break;
            default:
                showSkin(id);
        }
        fadeInConfirm();
        onTap("btn_qr", [this] { next(); });
    }

    // The front row is the one on show. With 3 rows, the first two taps drop a row and build the
    // next, and the third closes the panel.
    void next() {
        if (rows_.size() > 1) {
            rows_.erase(rows_.begin());
            return showFirst();
        }
        // Passes on `nextFunc_` and not `para_.callback`: the former opens the money panel or
        // calls the callback itself, so using both would run the callback twice.
        leaveAfter(nextFunc_);
    }

    CheckedPtr<Image> showStage() {
        AM::addAction(node("bg"), Vec2{0, -112}, "common/snakeAni/pan.csb", {.loop = true});
        auto picture = node<Image>("img_skillskin");
        picture->setOrder(kContentOrder);
        picture->setVisible(true);
        return picture;
    }
    void showKillSkin(int64_t id) {
        showStage()->setPicture(AM::killSkinPicture(id));
        if (const PlainRow* energy = GD::deathEnergy[id]) setText("bg/name_bg/name", (*energy)["name"].text());
    }
    // Moves the picture relative to its place in the layout. A pendant missing from the table
    // leaves picture and name as the layout has them.
    void showPendant(const Item* pendant) {
        constexpr double kPendantUp = 20;
        auto picture = showStage();
        picture->setY(picture->y() + kPendantUp);
        if (!pendant) return;
        picture->setPicture(pendant->icon + ".png");
        setText("bg/name_bg/name", AM::removePattern(pendant->itemName, LG::guajianSplitStr));
    }
    void showSkin(int64_t id) {
        constexpr double kSnakeScale = 1.5;
        Node* snake = node("bg")->add<Node>();
        snake->setPosition({0, -158});
        showSnakeAt(snake, id, kSnakeScale);
        const SkinClient* skin = GD::skinClient[id];
        setText("bg/name_bg/name", skin ? skin->name : "");
    }

    std::function<void()> nextFunc_;
};

// --- Frame `stage`: gold, diamonds and family coins

class MoneyPanel : public RewardPanel {
public:
    using RewardPanel::RewardPanel;
    void onEnter() override {
        setName("rewardPanel");
        // Decided before `load`, because it selects the layout here and lowers the cells by
        // `kFamilyDrop` in `showCells`.
        family_ = PM.fightMode == fightMode_dj && para_.settleData.exists();
        load(family_ ? "reward/reward_family.csb" : "reward/reward.csb");
        if (family_) showFamily(para_.settleData["family_rewards"]);
        addBackdrop({0, 0});
        showCells();
        fadeInConfirm();
        onTap("btn_qr", [this] { leaveAndCallBack(); });
    }

private:
    void showCells() {
        auto list = node<ScrollView>("sv");
        auto sample = node("item");
        const int count = int(rows_.size());
        // Half a pitch is added as a margin: 3 cells need 3.5 * 220 = 770, 5 need 1210. If the
        // list is narrower, its content grows to that width.
        const double needed = (count + 0.5) * kPitch, width = std::max(needed, list->width());
        const bool fits = needed <= list->width();
        list->setInnerSize({width, list->height()});
        list->setOrder(kContentOrder);
        list->setVisible(true);
        sample->setVisible(false);
        for (int i = 0; i < count; ++i) {
            Ref<Node> cell = sample->clone();
            cell->setVisible(true);
            // In a list of 1000, 3 cells are centred at 280, 500 and 720. Where 5 cells don't fit,
            // they start at 150 and end at 4 * 220 + 150 = 1030, which leaves 180 up to the end of
            // the content.
            const double x = fits ? width / 2 + (i - (count - 1) / 2.0) * kPitch : i * kPitch + kFirstCell;
            cell->setPosition({x, list->height() / 2 + kCellLift - (family_ ? kFamilyDrop : 0)});
            fill(cell, rows_[size_t(i)]);
            list->addChild(cell);
            turnOver(cell);
        }
        // A wider row gets no snake: `addSnake` switches off the clipping, and cells that overflow
        // the list would then show outside it.
        if (fits) addSnake(list, count);
    }

    void addSnake(ScrollView* list, int prizes) {
        const Node* first = list->contentNode()->children().front();
        const double margin = (Stage::size().width - list->width()) / 2;
        auto* snake = list->add<RewardSnake>(PrizeLine{.first = first->position(),
                                                       .prizes = prizes,
                                                       .spacing = kPitch,
                                                       .left = -margin,
                                                       .right = list->width() + margin});
        snake->setOrder(kBehindOrder);
        snake->swallow(prizes - 1, kSwallowSeconds);
        list->setClipping(false);
    }

    void fill(Node* cell, const RewardRow& row) {
        auto icon = cell->find<Image>("icon");
        auto name = cell->find<Text>("name");
        auto count = cell->find<Text>("num");
        switch (row[0].integer()) {
            case TM::HEART_DIAMOND:
                icon->setPicture("hall/money_2.png");
                name->setText(LG::currency::diamond);
                break;
            case TM::HEART_COIN:
                icon->setPicture("hall/money_1.png");
                name->setText(LG::currency::coin);
                break;
            default: {
                const auto coin = AM::getItemIcon(TM::ID_FAMILY_COIN);
                if (!coin) return;
                AM::showItemIcon(icon, *coin);
                name->setText(AM::plainName(coin->item->itemName));
            }
        }
        count->setText("x" + row[1].text());
        // Name and count are centred as a pair: the name ends where the count begins.
        const double x = (cell->width() + name->width() - count->width()) / 2;
        // Only right once the texts are set, since their widths count: with a cell of 200, a name
        // of 80 and a count of 40, x is 120. The pair then reaches from 40 to 160, with 40 free on
        // each side.
        name->setX(x);
        count->setX(x);
    }

    void turnOver(Node* cell) {
        // Saved before the width is set to 0, which hides the cell until it opens. The cells wait
        // equally long, so they turn over together, and the effect and the sound start after 7
        // frames.
        const double full = cell->scaleX();
        cell->setScale(0, cell->scaleY());
        cell->run(Act::sequence(
            {Act::wait(5 * kFrameSeconds), Act::scaleTo(2 * kFrameSeconds, full, cell->scaleY()), Act::call([cell] {
                 AM::addSpine(cell, "spine/reward/qlv_jiesuan_jiangpin", {.thenLoop = "animation_xunhuan"});
                 AM::playSound("sound/manghe/getAward.mp3");
             })}));
    }

    // Shows what the player would get as a member of a family.
    void showFamily(const Json& family) {
        const std::string description = GD::Language[kFamilyText] ? (*GD::Language[kFamilyText])["desc"].text() : "";
        if (!description.empty()) setText("text_desc", description);
        setVisible("Node_not_join", !family["joined"].flag());
        // The reward is text such as "12:30", the item's id and the number. A part that is missing
        // or is no number counts as 0, so "12" alone gives "x0".
        const auto prize = AM::splitStrI(family["joined_reward"].text(), ":");
        auto part = [&](size_t i) { return i < prize.size() ? int64_t(prize[i].value_or(0)) : 0; };
        setText("prizeNum", "x" + std::to_string(part(1)));
        auto icon = node<Image>("prizeIcon");
        if (icon) AM::setItemIcon({.imageView = icon, .itemId = part(0), .defaultScale = icon->scaleX()});
        onTap("btnJoin", [this] {
            // Uses `close` and not `leave`, which could open the family's screens a second time.
            // The callback waits until the family screen is closed.
            close();
            whenClosed(FM::tryOpenFamily({.fromFinishPanel = true}), para_.callback);
        });
    }

    bool family_ = false;
};

// --- Frame `grid`

class GridPanel : public RewardPanel {
public:
    using RewardPanel::RewardPanel;
    void onEnter() override {
        setName("rewardPanel3");
        load("reward/reward2.csb");
        // The rows are already filtered by `gridRows`, so what it dropped, such as a prop with the
        // number 0, doesn't count for the buttons or the shop.
        const RewardScan scan = scanReward(rows_);
        addButtons(scan);
        setVisible("Image_tipBg", !para_.tipStr.empty());
        setText("Text_tip", para_.tipStr);
        if (Node* hint = maybe("Txt_ChestTips")) hint->setVisible(para_.hasChest);
        AM::addSpine(node("titleNode"), "spine/manghe/qlv_jiesuan_diban", {.thenLoop = "animation_xunhuan"});
        if (scan.hasSkinGoods) AM::ELDis(TM::UPDATE_THEMELIST, "");
        revealReward(this, rows_, scan);
    }

private:
    void addButtons(const RewardScan& scan) {
        Node* secondButton = para_.addBtnData ? addSecondButton() : nullptr;
        for (const char* name : {"sureBtn", "backPackBtn", "openBtn"}) {
            auto button = node(name);
            button->setVisible(false);
            if (button == node("backPackBtn")) continue;  // a blue button, whose text stays white
            auto label = button->find<Text>("Text_1");
            label->setColor(kButtonTextColor);
            label->setOutline({}, 0);
        }
        for (const char* name : {"sureBtn", "backPackBtn"}) {
            node(name)->setTag(KeyNavigation::dismissButton);
            onTap(name, [this] { leaveAndCallBack(); });
        }
        onTap("openBtn", [this, scan] { open(scan); });

        // Either the confirm button with the optional second one, or the two chest buttons. With a
        // chest to open here, the second button stays hidden although it was made. `secondButton`
        // may be null, so the loop below tests each entry.
        std::vector<Node*> visibleButtons{node("sureBtn"), secondButton};
        if (scan.chest && !para_.chestsByMail) visibleButtons = {node("backPackBtn"), node("openBtn")};
        after(kButtonsDelaySeconds, [this, visibleButtons] {
            for (Node* button : visibleButtons) {
                if (button) fadeIn(button, 0, kButtonsFadeSeconds);
            }
        });
    }

    Node* addSecondButton() {
        auto sure = node("sureBtn");
        Ref<Node> button = sure->clone();
        button->setName("addBtn");
        button->setVisible(false);
        // Set before `sureBtn` moves: from x = 500, the new button goes to 700 and `sureBtn` to
        // 300. In the other order, the new one would end at 500.
        button->setX(sure->x() + kBesideButton);
        sure->setX(sure->x() - kBesideButton);
        dynamic_cast<Button*>(button.get())->setPicture("reward/btn_add.png");
        auto label = button->find<Text>("Text_1");
        label->setText(para_.addBtnData->text);
        label->setColor({255, 255, 255});
        label->setOutline(kGreenOutline, 2.5);
        sure->parent()->addChild(button);
        button->onClick([this] {
            AM::playSound(TM::CLICK_BUT);
            // The button has its own callback; `para_.callback` is not called on this way out.
            leaveAfter(para_.addBtnData->callback);
        });
        return button;
    }

    // The content of the chest is always credited. It is shown only if the player hasn't gone to another screen.
    void open(const RewardScan& scan) {
        leave();
        const Item* chest = GD::items[scan.chest];
        if (chest && chest->itemTpye == BD::SELF_SELECTED_BOX)  // the player chooses the content
            return whenClosed(Panels::open("CommonChestPanel", {{"chest", scan.chest}}), para_.callback);
        // Holds copies of the callback and the status, not `this`, because the popup has already
        // been told to close when the reply arrives.
        auto callBack = [callback = para_.callback, state = MainScene::status] {
            if (MainScene::status == state && callback) callback();
        };
        auto onOpened = [callBack, state = MainScene::status](const Reply& reply) {
            AM::showCommonAward(reply.data(), {.hidden = MainScene::status != state});
            callBack();
        };
        BD::reqOpenBox(scan.chest, scan.chestCount, Json::object(), onOpened, callBack);
    }
};

RewardRow firstColumns(const RewardRow& row, int count) {
    RewardRow result = Json::list();
    for (int i = 0; i < count && i < int(row.size()); ++i) result.push(row[i]);
    return result;
}

// Returns the rows that the grid can show, with the columns that it needs.
std::vector<RewardRow> gridRows(const std::vector<RewardRow>& rows) {
    std::vector<RewardRow> kept;
    for (const RewardRow& row : rows) {
        // The amount is in column 1 for currencies and in column 2 for goods, whose column 1 is
        // the id. Currencies and countable goods with an amount of 0 or less are dropped.
        switch (row[0].integer()) {
            case TM::HEART_DIAMOND:
            case TM::HEART_COIN:
            case TM::HEART_ACTCOIN:
                if (row[1].number() > 0) kept.push_back(firstColumns(row, 2));
                break;
            case TM::SKIN_TYPE:
            case TM::SKILL_SKIN_TYPE:
                // Kept without a test of column 2: for a skin, this is the number of converted
                // pieces, and 0 is normal for a new one.
                kept.push_back(firstColumns(row, 3));
                break;
            case TM::DEBRIS_TYPE:
                if (row[2].number() > 0) kept.push_back(firstColumns(row, 6));
                break;
            case TM::COMMON_TYPE:  // the last column is an item that was converted
                if (row[2].number() > 0) kept.push_back(firstColumns(row, 4));
                break;
            case TM::PROP_TYPE:
            case TM::LONG_ACTCOIN:
            case TM::TIME_ACTCOIN:
            case TM::CAIZUAN_ACTCOIN:
            case TM::FAMILY_COIN:
                if (row[2].number() > 0) kept.push_back(firstColumns(row, 3));
                break;
            default:
                break;
        }
    }
    return kept;
}

// These kinds must match the cases of `ShowcasePanel::showFirst`, which treats a kind it doesn't
// know as a skin.
bool belongsOnStage(const RewardRow& row) {
    const int64_t kind = row[0].integer();
    return kind == TM::SKIN_TYPE || kind == TM::SKILL_SKIN_TYPE || kind == TM::PENDANT_TYPE;
}

// Splits the rows into stage and money and chains the two panels through `showMoney`. Returns
// whether a panel was opened; if there are only money rows, the money panel opens at once.
bool showOneByOne(Node* parent, int order, const std::vector<RewardRow>& rows, const RewardPara& para) {
    std::vector<RewardRow> stage, money;
    for (const RewardRow& row : rows) {
        if (belongsOnStage(row)) stage.push_back(firstColumns(row, 2));
        else if (row[1].number() > 0) money.push_back(firstColumns(row, 2));
    }
    // May run long after this function has returned, when the stage panel closes, so it holds its
    // own copies and only a weak reference to the parent. If the parent is gone, the callback is
    // still called.
    auto showMoney = [weakParent = Weak<Node>(parent), order, money, para] {
        if (!money.empty() && isValid(weakParent)) weakParent->addChild(make<MoneyPanel>(money, para), order);
        else if (para.callback) para.callback();
    };
    if (stage.empty()) {
        showMoney();
        return !money.empty();
    }
    RewardPara first = para;
    // With skins and gold, `first` gets false and the money panel, which takes `para`, keeps the
    // caller's value. With skins alone, `first` keeps it.
    first.gotoFaimily = para.gotoFaimily && money.empty();  // only after the last panel
    parent->addChild(make<ShowcasePanel>(stage, first, showMoney), order);
    return true;
}
}  // namespace

namespace RewardMg {
bool showReward(std::vector<RewardRow> rows, RewardPara para) {
    Node* parent = para.node ? para.node : MainScene::root();
    if (!parent) return false;
    const int order = para.order.value_or(TM::tier::reward);
    if (para.frame != grid) return showOneByOne(parent, order, rows, para);
    rows = gridRows(rows);
    if (rows.empty()) return false;
    parent->addChild(make<GridPanel>(std::move(rows), std::move(para)), order);
    return true;
}
}  // namespace RewardMg
