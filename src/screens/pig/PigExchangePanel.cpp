// The pop-up where the player exchanges food value for skins and diamonds. The chosen item is shown at the left. Two of
// the last steps of the guide are here.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/text/BitmapText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
// The types are values of Item::itemTpye.
constexpr int kPage = 1520005, kColumns = 4, kDiamondsType = 1, kSkinType = 2;
constexpr int kGoodsStep = 13, kLeaveStep = 14;  // steps of the guide
constexpr Vec2 kCellSize{231, 238};
constexpr double kCellInterval = 0.01;  // seconds between the creation of two cells
constexpr double kFaceSize = 110;
constexpr double kGap = 16, kBubbleMargin = 42, kContinueDelay = 1;  // for the guide; the delay is in seconds

struct Goods {
    // A buyNum of 0 means no limit: with buyNum 3 the goods are sold out once bought reaches 3,
    // with buyNum 0 they never are.
    explicit Goods(const Json& row)
        : id(row["id"]),
          item(GD::items[row["itemId"].integer()]),
          num(row["num"].integer()),
          price(row["price"].integer()),
          soldOut(row["buyNum"].integer() > 0 && row["bought"].integer() >= row["buyNum"].integer()) {}
    // This and the next two methods read `item` without a check, so they may be called only after
    // applyPage has found it to be known.
    bool isSkin() const { return item->itemTpye == kSkinType; }
    bool isDiamonds() const { return item->itemTpye == kDiamondsType; }
    std::string name() const { return isDiamonds() ? std::string(LG::pig::diamond) : AM::plainName(item->itemName); }

    Json id;  // sent back with the request
    // Points into the game's table and isn't owned here. Null if the table has no such item.
    const Item* item;
    int64_t num, price;
    bool soldOut;
};

// A reply with the list fills goods_, then a timer creates or refreshes one cell per tick, and the
// guide starts after the last. Cells, clicks and the choice refer to goods by index, so they
// remain usable when a reload replaces goods_. Each exchange ends with such a reload, whether it
// succeeded or not.
class PigExchangePanel : public PigPopup {
public:
    void onEnter() override {
        // the guide needs the final positions at once
        build("pig/pigExchange.csb", kPage, {.animated = PigData::guideIsOver});
        showMoney();
        // Through these two events the amounts follow each change, so the exchange itself doesn't
        // have to refresh them.
        listen(TM::UPDATE_PIG_FOOD_MONEY, [this] { showMoney(); });
        listen(TM::UPDATE_DIAMOND, [this] { showMoney(); });
        // Taken out of the scene to serve as the pattern that cell() clones. This must happen
        // before the first list arrives.
        sample_ = node("item")->detach();
        frame_ = node("chosen")->detach();
        // As a child of the list, the frame scrolls with the cells and can simply take over a
        // cell's position.
        node("list")->addChild(frame_);
        setVisible("detail", false);
        onTap("btn_rule", [this] { showRules(); });
        onTap("detail/btn_exchange", [this] { exchange(node("detail/btn_exchange")); });
        onOutdated([this] { request(); });
        after(0, [this] { request(); });
    }

private:
    void showMoney() {
        setText("foodMoney", std::to_string(PigData::foodMoney));
        setText("diamond", PD::user.diamond_str);
    }

    void showRules() {
        auto sheet = Layouts::load("pig/pigExchangeRule.csb");
        AM::setScreen(sheet);
        addChild(sheet);
        // The handler holds a plain pointer, because an owning reference would make the sheet keep
        // itself alive.
        ByName(sheet).onTap("btn_close", [sheet = sheet.get()] { sheet->remove(); });
    }

    // --- The goods

    void request() {
        loadWithRetry(this, [=, this] {
            // ifValid drops a reply that arrives after the panel has closed.
            Machine::requestMsg("pig_exchange_page", {},
                                ifValid(this, [this](const Reply& reply) { applyPage(reply); }));
        });
    }

    // A failed reply leaves the goods shown so far untouched.
    void applyPage(const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        const Json& list = reply.data()["list"];
        goods_.clear();
        for (const Json& row : list) {
            const Goods goods(row);
            if (!goods.item) break;  // unknown to this version; ends the list
            goods_.push_back(goods);
        }
        // If the third of five rows is unknown, two goods are kept, and 2 != 5 marks the list as
        // incomplete. It is still shown, but the guide doesn't start.
        showGoods(goods_.size() == list.size());
    }

    void showGoods(bool complete) {
        auto list = node<ScrollView>("list");
        // Rounds up: 9 goods give (9 + 3) / 4 = 3 rows, 8 give 2, none give 0.
        const int rows = (int(goods_.size()) + kColumns - 1) / kColumns;
        list->setInnerSize({list->width(), std::max(list->height(), rows * kCellSize.y)});
        // The earlier choice may lie beyond the end of a shorter list, or the list may be empty.
        // Otherwise showCell refreshes the frame and the details when it reaches the chosen cell.
        if (chosen_ >= goods_.size())
            for (CheckedPtr<Node> part : {CheckedPtr<Node>(frame_), node("detail")}) part->setVisible(false);
        // A reload can arrive while cells are still being created. Without this, the old timer
        // would go on beside the new one.
        cancel(cellTimer_);
        // `next` lives in the callback and grows by one per tick. The tick after the last cell
        // stops the timer, hides the leftovers and only then starts the guide, which needs the
        // first two cells in place.
        cellTimer_ = every(kCellInterval, [this, complete, next = size_t(0)](double) mutable {
            if (next < goods_.size()) return showCell(next++);
            cancel(cellTimer_);
            hideFrom(next);
            if (complete) guide();
        });
    }

    // Hides cells left from a longer list. They are numbered without gaps, so the first missing
    // name ends the search, and they stay in the list for cell() to use again.
    void hideFrom(size_t index) {
        while (auto unusedCell = node("list")->find(nameOf(index++))) unusedCell->setVisible(false);
    }

    static std::string nameOf(size_t index) { return "item_" + std::to_string(index + 1); }
    // Returns the existing cell or creates it. The click handler is added only on creation and
    // holds the index, not the goods. The list owns the cell, so the plain pointer stays valid
    // after the local reference is gone.
    Node* cell(size_t index) {
        if (auto existing = node("list")->find(nameOf(index))) return existing.get();
        Ref<Node> cell = sample_->clone();
        cell->setName(nameOf(index));
        cell->onClick([this, index] {
            if (index != chosen_) choose(index);
        });
        node("list")->addChild(cell);
        return cell.get();
    }

    void showCell(size_t index) {
        const Goods& goods = goods_[index];
        Node* cellNode = cell(index);
        cellNode->setVisible(true);
        // The centre of the cell, with y counted from the bottom. With an inner height of 714,
        // index 5 is in column 1 and row 1: x = 1.5 * 231 = 346.5, y = 714 - 1.5 * 238 = 357.
        cellNode->setPosition(
            {(double(index % kColumns) + 0.5) * kCellSize.x,
             node<ScrollView>("list")->innerSize().height - (double(index / kColumns) + 0.5) * kCellSize.y});
        const ByName view(cellNode);
        showItemInCell(view, goods);
        view.node<BitmapText>("count")->setText(goods.isSkin() ? "pf" : "x" + std::to_string(goods.num));
        view.setText("btn_exchange/price/count", std::to_string(goods.price));
        view.setVisible("btn_exchange", !goods.soldOut);
        view.setVisible("done", goods.soldOut);
        // The choice must come first, because exchange() takes its goods from chosen_.
        view.onTap("btn_exchange", [this, index, button = view.node("btn_exchange").get()] {
            choose(index);
            exchange(button);
        });
        // Brings a new price or a sold-out state into the details after a reload. As chosen_
        // starts at 0, this also selects the first goods when the panel opens.
        if (index == chosen_) choose(index);
    }

    // Works for a cell and for the details, since both have nodes with these names. An item of
    // another type shows neither picture.
    static void showItem(const ByName& view, const Goods& goods) {
        view.setText("name", goods.name());
        view.setVisible("icon", goods.isDiamonds());
        view.setVisible("skin", goods.isSkin());
    }

    static void showItemInCell(const ByName& view, const Goods& goods) {
        showItem(view, goods);
        if (goods.isSkin()) AM::showFace(view.node("skin"), goods.item->id, kFaceSize);
    }

    // The index must be within goods_. Cells of a longer, older list are hidden.
    void choose(size_t index) {
        chosen_ = index;
        const Goods& goods = goods_[index];
        frame_->setVisible(true);
        frame_->setPosition(cell(index)->position());
        setVisible("detail", true);
        const ByName view(node("detail"));
        showItem(view, goods);
        if (goods.isSkin()) showSnakeAt(view.node("skin"), goods.item->id);
        view.setText("price/count", std::to_string(goods.price));
        for (const char* name : {"price", "btn_exchange"}) view.setVisible(name, !goods.soldOut);
        view.setVisible("done", goods.soldOut);
    }

    // --- The exchange. All buttons are disabled until the reply.

    void exchange(Node* button) {
        // The details' button acts on chosen_, which may point past the end after the list has
        // shrunk.
        if (chosen_ >= goods_.size()) return;
        const Goods& goods = goods_[chosen_];
        track(GPD::TYPE_CLICK, int(goods.item->id));
        // The reply is applied by a static method that uses nothing of the panel. Both outcomes
        // load the list again, so the purchases that decide about "sold out" come from the server
        // and aren't counted here.
        claim(button, {.link = "pig_exchange",
                       .params = {{"id", goods.id}},
                       .apply = [](const Json& data) { credit(data); },
                       .onSuccess =
                           [this] {
                               cheer();
                               request();
                           },
                       .onFailed = [this] { request(); },
                       .others = node("bg")});
    }

    static void credit(const Json& data) {
        const int64_t id = data["propId"].integer(), num = data["propNum"].integer();
        const Item* item = GD::items[id];
        const bool diamonds = item && item->itemTpye == kDiamondsType;
        if (diamonds) PD::setDiamond(num, true);
        // The last value of a skin's row is the count only if the player already owned the skin,
        // otherwise 0: with propNum 30, an owned skin gives 30 and a new one 0.
        const RewardRow row = diamonds ? Json::list({TM::HEART_DIAMOND, num})
                                       : Json::list({TM::SKIN_TYPE, id, data["owned"].integer() == 1 ? num : 0});
        RewardMg::showReward({row},
                             {.frame = RewardMg::grid, .callback = UpDressMg::storeAndShowLater(data["dressInfo"])});
        // The cost comes from the reply, not from the price shown in the cell.
        pay(data["costFoodValue"]);
    }

    // --- The guide

    void guide() {
        // Runs after each complete load, and again when the explanation closes.
        if (PigData::guideIsOver) return;
        if (PigData::curGuideStep == kGoodsStep && goods_.size() < 2)
            PigGuideManager::checkGuide();  // nothing to present
        // Not an else of the check above: checkGuide may have changed the step, so it is read anew
        // and the close button can be pointed out in the same call.
        if (PigData::curGuideStep == kGoodsStep) presentGoods();
        else if (PigData::curGuideStep == kLeaveStep) showGuideAt("btn_close", true);
    }

    // Shows copies of the first two cells, an explanation, and after a moment a button to continue.
    void presentGoods() {
        PigGuideManager::trackStep();
        // World coordinates, because the guide is placed in the layer of the pop-ups and not in
        // the scrolling list.
        const auto middle = [this](size_t i) {
            return cell(i)->worldPoint({cell(i)->width() / 2, cell(i)->height() / 2});
        };
        Ref<Node> shown = Layouts::load("pig/goodsGuide.csb");
        const ByName view(shown);
        view.setText("bubble/text", std::string(LG::pig::foodGuideTip2));
        auto bubble = view.node("bubble");
        // The height follows the text: a text 60 high gives 60 + 2 * 42 = 144. It must be final
        // before the distances below are calculated from it.
        bubble->setSize({bubble->width(), view.node("bubble/text")->height() + 2 * kBubbleMargin});
        Layouts::refresh(*bubble);
        // From the middle of the cells down to the middle of the guide's widget. With a cell of
        // 238, a bubble of 144 and a widget of 100: 119 + 16 + 144 + 16 + 50 = 345.
        const double below = cell(0)->height() / 2 + kGap + bubble->height() + kGap + shown->height() / 2;
        const Vec2 at{(middle(0).x + middle(1).x) / 2, middle(0).y - below};
        // The widget's lower left corner. The copies become its children, so subtracting this
        // corner puts them exactly over the real cells.
        const Vec2 corner = at - Vec2{shown->width() / 2, shown->height() / 2};
        // This height lies one gap below the lower edge of the cells.
        bubble->setY(shown->height() + kGap + bubble->height());
        for (size_t i = 0; i < 2; ++i) {
            cell(i)->setTouchEnabled(false);
            Ref<Node> copy = cell(i)->clone();
            const ByName goods(copy);
            for (const char* hidden : {"btn_exchange", "done"}) goods.setVisible(hidden, false);
            showItemInCell(goods, goods_[i]);
            copy->setPosition(middle(i) - corner);
            shown->addChild(copy);
        }
        auto continueButton = view.node("know");
        continueButton->setVisible(false);
        // The timer belongs to the widget, not to the panel.
        shown->after(kContinueDelay, [continueButton] { continueButton->setVisible(true); });
        AM::createGuide({.parent = PigPopups::layer(),
                         .forceGuide = true,
                         .pos = at,
                         .createWidget = [shown] { return shown; },
                         .closeCallback =
                             [next = ifValid(this, [this] { guide(); })](bool) mutable {
                                 // Not covered by ifValid: the step is checked even if the panel
                                 // has closed meanwhile. It must precede next(), which then finds
                                 // the step that follows.
                                 PigGuideManager::checkGuide();
                                 next();
                             },
                         .delaySeconds = kContinueDelay});
    }

    std::vector<Goods> goods_;
    // An index into goods_ that is kept across reloads, so it can be too large for a while. Check
    // it before use.
    size_t chosen_ = 0;
    int cellTimer_ = 0;
    // Owning references, which keep both nodes alive after they are detached in onEnter.
    Ref<Node> sample_, frame_;
};

// Registers the panel under its name when the program starts. The parameters for opening it are
// ignored.
Panels::Entry entry("PigExchangePanel", [](const Json&) { return make<PigExchangePanel>(); });
}  // namespace
