// What the boxes of the first seven days hold, before and after they are claimed: their goods, or the skins of which one
// can be won.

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

std::string nameOf(int64_t id) {
    const Item* item = GD::items[id];
    return item ? AM::plainName(item->itemName) : "";
}

class Preview : public BaseGame {
protected:
    void open(const char* layout) {
        load(layout);
        AM::nodeAction(node("bg"));
        for (const char* button : {"btn_close", "btn_ok"}) onTap(button, [this] { close(); });
    }
    void list(int count, double apart, const std::function<void(const ByName& cell, int index)>& fill) {
        fillRow(node<ScrollView>("list"), node("cell").get(), count, apart,
                [&](Node* cell, int index) { fill(ByName(cell), index); });
    }
};

class AwardYulan : public Preview {
public:
    explicit AwardYulan(const Json& para)
        : claimed_(para["type"].integer() == 1), goods_(AM::rewardItems(para["data"])) {
        if (!claimed_) return;
        for (const Json& won : para["data"]["boxReward"]["prop"]) {
            const Item* item = GD::items[won["id"].integer()];
            if (item && item->itemTpye == BD::SKIN_FIGHT) goods_.push_back({item->id, won["num"]});
        }
    }

    void onEnter() override {
        open("day7Happy/awardYulan.csb");
        list(int(goods_.size()), kItemStep, [this](const ByName& cell, int index) {
            const AM::RewardItem& one = goods_[size_t(index)];
            AM::showItem(cell.node("item"), one.id, one.num, this);
            cell.setText("name", claimed_ ? "" : nameOf(one.id));
            cell.setVisible("done", claimed_);
        });
    }

private:
    bool claimed_;
    std::vector<AM::RewardItem> goods_;
};

class SkinYulan : public Preview {
public:
    explicit SkinYulan(const Json& para) : skins_(para["skinIds"]) {}

    void onEnter() override {
        open("day7Happy/skinYulan.csb");
        list(int(skins_.size()), kSkinStep, [this](const ByName& cell, int index) {
            const int64_t id = skins_[index]["id"].integer();
            const auto skin = AM::GetSkinById(id);
            showSnakeAt(cell.node("snake"), skin ? skin->skinId : 0);
            cell.setText("name", nameOf(id));
        });
    }

private:
    Json skins_;
};

Panels::Entry entries[] = {{"AwardYulan", [](const Json& para) { return make<AwardYulan>(para); }},
                           {"SkinYulan", [](const Json& para) { return make<SkinYulan>(para); }}};
}  // namespace
