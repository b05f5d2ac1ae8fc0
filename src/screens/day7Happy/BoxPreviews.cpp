// These windows show what is in a box of the first seven days: its goods, or the skins of which the player can win one.

#include "engine/widgets/Scroll.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr double kItemStep = 150, kSkinStep = 250;

// An id without an entry in the item table gives an empty name, so callers need no check of their
// own.
std::string nameOf(int64_t id) {
    const Item* item = GD::items[id];
    return item ? AM::plainName(item->itemName) : "";
}

// Common frame of both previews. A subclass calls loadWindow() first, because showRow() looks up
// "list" and "cell" in the loaded layout.
class Preview : public BaseGame {
protected:
    void loadWindow(const char* layout) {
        load(layout);
        AM::nodeAction(node("bg"));
        for (const char* button : {"btn_close", "btn_ok"}) onTap(button, [this] { close(); });
    }
    void showRow(int count, double step, const std::function<void(const ByName& cell, int index)>& fill) {
        // The lambda refers to `fill` by reference and is therefore valid just for the duration of
        // this call.
        fillRow(node<ScrollView>("list"), node("cell").get(), count, step,
                [&](Node* cell, int index) { fill(ByName(cell), index); });
    }
};

class AwardYulan : public Preview {
public:
    // A type of 1 means the box has been claimed. Its battle skins are then appended from the
    // box's own props, after the goods that rewardItems() finds. Other kinds and unknown ids are
    // skipped in that loop.
    explicit AwardYulan(const Json& para)
        : claimed_(para["type"].integer() == 1), goods_(AM::rewardItems(para["data"])) {
        if (!claimed_) return;
        for (const Json& prop : para["data"]["boxReward"]["prop"]) {
            const Item* item = GD::items[prop["id"].integer()];
            if (item && item->itemTpye == BD::SKIN_FIGHT) goods_.push_back({item->id, prop["num"]});
        }
    }

    void onEnter() override {
        loadWindow("day7Happy/awardYulan.csb");
        showRow(int(goods_.size()), kItemStep, [this](const ByName& cell, int index) {
            const AM::RewardItem& item = goods_[size_t(index)];
            AM::showItem(cell.node("item"), item.id, item.num, this);
            // A claimed box shows the done mark in place of the names, an unclaimed one the names
            // without the mark.
            cell.setText("name", claimed_ ? "" : nameOf(item.id));
            cell.setVisible("done", claimed_);
        });
    }

private:
    bool claimed_;
    std::vector<AM::RewardItem> goods_;
};

class SkinYulan : public Preview {
public:
    // Keeps its own copy of the list, which the cell callback reads by index.
    explicit SkinYulan(const Json& para) : skins_(para["skinIds"]) {}

    void onEnter() override {
        loadWindow("day7Happy/skinYulan.csb");
        showRow(int(skins_.size()), kSkinStep, [this](const ByName& cell, int index) {
            const int64_t id = skins_[index]["id"].integer();
            const auto skin = AM::GetSkinById(id);
            // The ids are those of items, so the skin's own id is looked up for the snake. If
            // there is none, 0 is passed. The name comes from the item table under the original
            // id.
            showSnakeAt(cell.node("snake"), skin ? skin->skinId : 0);
            cell.setText("name", nameOf(id));
        });
    }

private:
    Json skins_;
};

// One array registers both windows by name, and each gets the opener's parameters in its
// constructor.
Panels::Entry entries[] = {{"AwardYulan", [](const Json& para) { return make<AwardYulan>(para); }},
                           {"SkinYulan", [](const Json& para) { return make<SkinYulan>(para); }}};
}  // namespace
