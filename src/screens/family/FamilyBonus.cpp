// Two popups. One compares the bonuses of the family's level with those of the next level. The other shows the content
// of a closed reward box.

#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr Color kRisingColor{23, 203, 19}, kSameColor{255, 138, 0};
constexpr double kEdgeDistance = 24;

// Reads the level once, on opening, and listens to no updates. A level gained while the popup is
// open shows up when it is opened again.
class FamilyAttributeBonus : public BaseGame {
public:
    void onEnter() override {
        load("family/familyAttributeBonus.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        // Taken out of the layout so that the sample itself is not shown. The reference in sample_
        // keeps it alive for the clones made in fill().
        sample_ = node("attributeTemp")->detach();
        const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo();
        const int level = own ? own->family.familyGrade : 0;
        // A missing config for level + 1 means the top level. With configs for 5 and 6, level 5
        // fills "left" and "right"; without one for 6, only "max" is filled. `now` may be null
        // too, as the level is 0 without a family, and fill() then adds nothing.
        const FamilyLevelConfigVO *now = FM::Model::getFamilyLevelConfig(level),
                                  *next = FM::Model::getFamilyLevelConfig(level + 1);
        for (const char* part : {"left", "right"}) setVisible(part, next);
        setVisible("max", !next);
        if (now) setText("left/level", "当前 Lv." + std::to_string(now->level));
        if (now) setText("max/level", "Lv." + std::to_string(now->level));
        if (next) setText("right/level", "下一级 Lv." + std::to_string(next->level));
        fill(next ? "left/list" : "max/list", now, nullptr);
        if (next) fill("right/list", next, now);
    }

private:
    void fill(const char* list, const FamilyLevelConfigVO* level, const FamilyLevelConfigVO* previousLevel) {
        if (!level) return;
        auto rows = node<ListView>(list);
        for (const BuffAttrbuteVO& bonus : level->buffAdd) {
            Ref<Node> row = sample_->clone();
            rows->push(row);
            const ByName view(row.get());
            bool isHigher = false;
            if (previousLevel) {
                // Bonuses are matched by id, not by their place in the list. Going from 3 to 5 is
                // marked as higher; an equal value is not, nor is a bonus that the previous level
                // lacks.
                const auto old = std::ranges::find(previousLevel->buffAdd, bonus.id, &BuffAttrbuteVO::id);
                isHigher = old != previousLevel->buffAdd.end() && old->value.number() < bonus.value.number();
            }
            view.setText("attrName", bonus.name());
            view.setText("value", "+ " + bonus.value.text() + (bonus.isPercent() ? "%" : ""));
            view.node<Text>("value")->setColor(isHigher ? kRisingColor : kSameColor);
            view.setVisible("add", isHigher);
        }
    }
    Ref<Node> sample_;
};

// Expects "target", "items" and a world position "x", "y" in para, as FamilyMainPanel::pressBox()
// builds them. It sets up no button to close itself; the main panel removes it when the finger is
// lifted.
class FamilyRewardShow : public BaseGame {
public:
    explicit FamilyRewardShow(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("family/familyRewardShow.csb");
        const std::string target = para_["target"].text();
        setText("tip1", AM::formatText("%s活跃", {target}));
        setText("tip2", AM::formatText("活跃达到%s", {target}));
        auto card = node("card");
        const double half = card->width() / 2 + kEdgeDistance;
        Vec2 position = view()->localPoint({para_["x"].number(), para_["y"].number()});
        // The limits are converted like the position, so that all three are in the view's
        // coordinates. With a card 200 wide, half is 124 and the middle stays at least 124 from
        // both sides of the stage. std::clamp needs the lower limit first, so the stage must be at
        // least as wide as the card plus both edges. The height is not limited.
        position.x = std::clamp(position.x, view()->localPoint({half, 0}).x,
                                view()->localPoint({Stage::size().width - half, 0}).x);
        card->setPosition(position);
        sample_ = node("item")->detach();
        auto list = node("list");
        for (const Json& item : para_["items"]) {
            Ref<Node> cell = sample_->clone();
            list->addChild(cell);
            AM::showItem(cell.get(), item["itemId"].integer(), item["itemNum"], this);
        }
    }

private:
    Json para_;
    Ref<Node> sample_;
};

Panels::Entry bonus("FamilyAttributeBonus", [](const Json&) { return make<FamilyAttributeBonus>(); });
Panels::Entry preview("FamilyRewardShow", [](const Json& para) { return make<FamilyRewardShow>(para); });
}  // namespace
