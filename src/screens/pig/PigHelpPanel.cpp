// Where food value comes from, with ways to three of the places.

#include "engine/widgets/Scroll.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/Texts.h"

namespace {
constexpr int kPage = 1520011;
constexpr Vec2 kStep{440, 144};
constexpr double kWholeSlip = 370;  // for the text where there is no button

struct FoodValueSource {
    LG::Words text;
    const char* panel = "";
    int feature = 0;  // that must have been unlocked
};
const FoodValueSource kFoodValueSources[] = {{LG::pig::foodHelpTip[0], "PigTaskPanel"},
                                             {LG::pig::foodHelpTip[1], "PigLunPanPanel", PigData::LunPan},
                                             {LG::pig::foodHelpTip[2], "PigFreeFoodValuePanel", PigData::GetFoodMoney},
                                             {LG::pig::foodHelpTip[3]},
                                             {LG::pig::foodHelpTip[4]}};

class PigHelpPanel : public PigPopup {
public:
    explicit PigHelpPanel(PigPopups::Callback granted) : granted_(std::move(granted)) {}

    void onEnter() override {
        build("pig/pigHelp.csb", kPage);
        showFoodValue();
        listen(TM::UPDATE_PIG_FOOD_MONEY, [this] { showFoodValue(); });
        sample_ = node("item")->detach();
        auto list = node<ScrollView>("list");
        list->setInnerSize(list->size());
        slips_.show(list, int(std::size(kFoodValueSources)), [this](int index) { addSlip(index); });
    }

private:
    void showFoodValue() { setText("foodValue", std::to_string(PigData::foodMoney)); }

    void addSlip(int index) {
        const FoodValueSource& way = kFoodValueSources[index];
        Ref<Node> slip = sample_->clone();
        slip->setName("item_" + std::to_string(index + 1));
        slip->setVisible(true);
        slip->setPosition({(index % 2 + 0.5) * kStep.x, node("list")->height() - (index / 2 + 0.5) * kStep.y});
        node("list")->addChild(slip);
        const ByName view(slip);
        view.setText("text", std::string(way.text));
        const bool leads = *way.panel && (!way.feature || PigData::featureUnlockData[way.feature].state);
        view.setVisible("btn_go", leads);
        if (!leads) view.node("text")->setSize({kWholeSlip, view.node("text")->height()});
        view.node("btn_go")->onClick([this, &way] {
            if (way.feature == PigData::GetFoodMoney) PigPopups::showFreeFoodValue(granted_);
            else Panels::open(way.panel, {}, PigPopups::layer());
            close();
        });
    }

    PigPopups::Callback granted_;
    Ref<Node> sample_;
    OneByOne slips_;
};

Panels::Entry entry("PigHelpPanel", [](const Json&) { return make<PigHelpPanel>(nullptr); });
}  // namespace

void PigPopups::showHelp(Callback freeFoodValueGranted) {
    layer()->addChild(make<PigHelpPanel>(std::move(freeFoodValueGranted)));
}
