/*
 * Opens chests from the bag through one or two windows, and fills the strips and cards that show
 * items. openChest puts up CommonSelectChestPanel, which either sends the request for the chosen
 * number or, for a chest with a choice, hands over to CommonChestPanel. Both windows read the
 * contents and the owned count once, in their shared base constructor, and do not follow later
 * changes of the bag. Their requests go through reqOpen, whose callback uses neither window, so
 * they can close right after sending. The strip and card helpers keep no state of their own.
 */
#include "src/screens/backPack/ChestPanels.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/bag/ItemTools.h"
#include "src/parts/bag/OpenBox.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/backPack/Texts.h"

namespace {
constexpr int kChest = 1640003, kChestWithChoice = 1640004, kPicker = 1640005;  // analytics pages
constexpr double kDescriptionWidth = 840, kDescriptionSize = 24, kCountWidth = 590, kCountSize = 26;
constexpr Color kTextColor{106, 108, 165}, kNumberColor{10, 198, 22};

void track(int page, const std::string& action, const std::string& material = {}) {
    Machine::uploadDot(GPD::ID(page), GPD::ENTRYTYPE_PAGE, {}, {}, material, action);
}

// `choice` is the dumped list of picks from the picker, and an empty object from the first window.
// The callback captures nothing, so it can run after the window has gone.
void reqOpen(int64_t chest, int64_t count, Json choice) {
    BD::reqOpenBox(chest, count, std::move(choice), [](const Reply& reply) { AM::showCommonAward(reply.data()); });
}

// kSize goes into both the offset and the scale, so that the two stay in step when it is changed.
void showSkin(const ByName& view, int64_t id) {
    constexpr double kSize = 0.8, kLength = 0.75;
    AM::showSnake({.parent = view.node("icon2"),
                   .skinID = id,
                   .pos = AM::centredHeadOffset(id, kSize),
                   .scale = kSize,
                   .countScale = kLength,
                   .swingStateLoop = true});
    AM::setQuality(view.node<Image>("SkinName/skinTag"), view.node<Image>("SkinName/tagName"),
                   view.node<Text>("SkinName/name"), id);
}

// The base class of both windows. Shows the chest's contents, the best first.
class ChestPanel : public BaseGame {
public:
    // An id without an entry in GD::items leaves contents_ empty. The window still opens, with an
    // empty strip.
    explicit ChestPanel(int64_t chest) : chestId_(chest), ownedCount_(BD::GetBackpackCountByItemId(chest)) {
        if (const Item* item = GD::items[chest]) contents_ = ItemTools::splitPram(*item);
        // Sorted before any cell or pick exists. Both windows refer to the contents by index, so
        // the order must not change afterwards.
        std::sort(contents_.begin(), contents_.end(),
                  [](const auto& a, const auto& b) { return ItemTools::sortQuality(a.id, b.id); });
    }

protected:
    using Content = ItemTools::ChestContent;

    // showStrip takes bg/item out of the layout, so this can run once per window.
    void showContents(const std::function<void(Node* cell, size_t index)>& fill) {
        showStrip(node<ListView>("scroll_tl"), node("bg/item"), contents_.size(), fill);
    }

    int64_t chestId_, ownedCount_;
    std::vector<Content> contents_;
};

// Lets the player choose the contents. Each pick opens one chest.
class CommonChestPanel : public ChestPanel {
public:
    // The base constructor has already filled contents_ here, so picks_ gets a zero for each
    // entry.
    explicit CommonChestPanel(int64_t chest) : ChestPanel(chest), picks_(contents_.size()) {}

    void onEnter() override {
        load("backPack/commonChestPanel.csb");
        for (const char* name : {"touch", "close"}) onTap(name, [this] { close(); });
        track(kPicker, GPD::TYPE_SHOW);
        showContents([this](Node* cell, size_t index) { showContent(cell, index); });
        onTap("btnOk", [this] { confirm(); });
        showTotal();
    }

private:
    void showContent(Node* cell, size_t index) {
        const Content& content = contents_[index];
        showChoice(this, cell, content.id, content.num, BD::ownsPermanently(content.id));
        const ByName view(cell);
        view.onTap("addBtn", [this, cell, index] { changePick(cell, index, 1); });
        view.onTap("removeBtn", [this, cell, index] { changePick(cell, index, -1); });
        // Picks start at zero, so there is nothing to remove yet. changePick switches the button
        // from then on.
        view.node("removeBtn")->setEnabled(false);
    }

    void changePick(Node* cell, size_t index, int delta) {
        int64_t& pick = picks_[index];
        // The limit applies to the sum of the picks, not to one of them. With 5 chests and picks
        // of 3 and 2, one more would make 6 and is refused with a tip, while removing one gives 4
        // and passes.
        if (total() + delta > ownedCount_) return TipMg::showTip(LG::backPack::noMore);
        pick = std::max<int64_t>(0, pick + delta);
        const ByName view(cell);
        view.setText("selectNumText", std::to_string(pick));
        view.node("removeBtn")->setEnabled(pick > 0);
        showTotal();
    }

    // The start value sets the type of the sum. A plain 0 would add up in int.
    int64_t total() const { return std::accumulate(picks_.begin(), picks_.end(), int64_t(0)); }

    void showTotal() {
        node("btnOk")->setEnabled(total() > 0);
        auto line = node("Txt_chestNum");
        // Each change adds a new text, so the old one has to go first. With 2 picks and 5 chests
        // it reads 2/5 between the two phrases.
        line->removeChildren();
        RichText* text =
            AM::addRichText(line, {.width = kCountWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        const std::string count = std::to_string(total()) + "/" + std::to_string(ownedCount_);
        text->push({.color = kTextColor, .text = LG::backPack::chooseAmong, .size = kCountSize});
        text->push({.color = kNumberColor, .text = count, .size = kCountSize});
        text->push({.color = kTextColor, .text = LG::backPack::pieces, .size = kCountSize});
    }

    void confirm() {
        Json choice = Json::list();
        // Contents without a pick are left out. Picks of 2, 0 and 1 give a list of two entries,
        // sent with a total of 3 chests.
        for (size_t i = 0; i < picks_.size(); ++i)
            if (picks_[i] > 0) choice.push({{"id", contents_[i].id}, {"num", picks_[i]}});
        // Also protects choice[0] below, which needs at least one entry.
        if (choice.size() == 0) return TipMg::showTip(LG::backPack::chooseOne);
        track(kPicker, GPD::TYPE_CLICK, choice[0]["id"].text());
        reqOpen(chestId_, total(), choice.dump());
        close();
    }

    std::vector<int64_t> picks_;  // for each of `contents_`
};

// Shows a chest. The player chooses how many to open, or continues to the choice of the contents.
class CommonSelectChestPanel : public ChestPanel {
public:
    explicit CommonSelectChestPanel(int64_t chest) : ChestPanel(chest) {
        const Item* item = GD::items[chest];
        // An unknown id counts as a chest without a choice. The flag has to be set before onEnter,
        // which uses it for the analytics page, the counter and the open button.
        hasChoice_ = item && item->itemTpye == BD::SELF_SELECTED_BOX;
    }

    void onEnter() override {
        load("backPack/commonSelectChestPanel.csb");
        for (const char* button : {"touch", "btn_close"}) onTap(button, [this] { close(); });
        setText("text_count", std::to_string(ownedCount_));
        showChest();
        track(page(), GPD::TYPE_SHOW, std::to_string(chestId_));
        showContents([this](Node* cell, size_t i) { ItemTools::setItemData(cell, contents_[i].id, contents_[i].num); });
        // With a choice, the number of chests comes from the picks in the next window, so the
        // counter is hidden and stays at 0.
        setVisible("input", !hasChoice_);
        onTap("addBtn", [this] { setCount(count_ + 1); });
        onTap("removeBtn", [this] { setCount(count_ - 1); });
        onTap("maxBtn", [this] { setCount(ownedCount_); });
        onTap("Button_Open", [this] { open(); });
        // Sets the number and the state of the buttons together. A chest without a choice thus
        // starts with Button_Open disabled.
        setCount(0);
    }

private:
    int page() const { return hasChoice_ ? kChestWithChoice : kChest; }

    void showChest() {
        ItemTools::setItemData(node("titleItem"), chestId_, 0);
        const Item* item = GD::items[chestId_];
        auto description = node<ListView>("ListView_1");
        if (!item || !description) return;
        AM::addRichText(description, {.width = kDescriptionWidth})
            ->push({.color = kTextColor, .text = item->itemDes, .size = kDescriptionSize});
    }

    void setCount(int64_t count) {
        // The buttons pass their wish unchecked and rely on this clamp: with 3 chests, a step from
        // 3 to 4 stays at 3. std::clamp needs ownedCount_ to be at least 0.
        count_ = std::clamp<int64_t>(count, 0, ownedCount_);
        setText("selectNumText", std::to_string(count_));
        for (const char* button : {"addBtn", "maxBtn"}) node(button)->setEnabled(count_ < ownedCount_);
        node("removeBtn")->setEnabled(count_ > 0);
        // A chest with a choice can go on at count 0, since its number is settled later.
        node("Button_Open")->setEnabled(count_ > 0 || hasChoice_);
    }

    // The request or the picker gets copies of the id and the count, so this window can close at
    // once. For a chest with a choice the logged count is 0.
    void open() {
        if (hasChoice_) Panels::layer()->addChild(make<CommonChestPanel>(chestId_));
        else reqOpen(chestId_, count_, Json::object());
        track(page(), GPD::TYPE_CLICK, std::to_string(count_));
        close();
    }

    int64_t count_ = 0;
    bool hasChoice_ = false;
};

// The name makes the picker available without the first window. The parameter `chest` carries the
// item id.
Panels::Entry picker("CommonChestPanel",
                     [](const Json& para) { return make<CommonChestPanel>(para["chest"].integer()); });
}  // namespace

void openChest(int64_t itemId) { Panels::layer()->addChild(make<CommonSelectChestPanel>(itemId)); }

void showStrip(ListView* strip, Node* sample, size_t count, const std::function<void(Node* cell, size_t index)>& fill) {
    if (!strip || !sample) return;
    // The reference keeps the sample alive once it has left its parent. The copies are made from
    // it, and the sample itself is not among them.
    const Ref<Node> original = sample->detach();
    for (size_t i = 0; i < count; ++i) {
        Ref<Node> cell = original->clone();
        cell->setName("cell" + std::to_string(i + 1));
        strip->push(cell);
        // Runs after the push, so `fill` gets a cell that is already in the strip and has its
        // name.
        fill(cell, i);
    }
    strip->arrange();
    // Needs the positions set by arrange. If the strip is 600 wide and the last cell ends at 480,
    // 120 is free and each side gets a margin of 60. If it ends at 700, the result is -100 and the
    // strip can be dragged. Without cells the empty rectangle avoids asking for row -1.
    const Rect last = count == 0 ? Rect{} : strip->row(int(count) - 1)->box();
    const double freeWidth = strip->width() - (last.x + last.width);
    if (freeWidth > 0) strip->setMargins(freeWidth / 2, freeWidth / 2);
    strip->setDraggable(freeWidth < 0);
}

void showChoice(Node* screen, Node* card, int64_t itemId, int64_t num, bool owned) {
    const Item* item = GD::items[itemId];
    const ByName view(card);
    // An unknown item counts as no skin and gets an empty title. For a skin, the snake and its
    // name take the place of the icon and the plain title.
    const bool isSkin = item && (item->itemTpye == BD::SKIN_FIGHT || item->itemTpye == BD::SKIN_IN);
    for (const char* part : {"icon", "title"}) view.setVisible(part, !isSkin);
    for (const char* part : {"icon2", "SkinName"}) view.setVisible(part, isSkin);
    if (isSkin) showSkin(view, itemId);
    else if (const auto icon = AM::getItemIcon(itemId)) {
        view.setPicture("icon", icon->itemBg);
        AM::showItemIcon(view.node<Image>("icon/picture"), *icon);
    }
    view.setText("title", item ? AM::plainName(item->itemName) : "");
    view.setVisible("img_has", owned);
    view.setText("numText", "x" + std::to_string(num));
    view.onTap("icon", [screen, itemId] { AM::awardDetails(screen, itemId); });
}
