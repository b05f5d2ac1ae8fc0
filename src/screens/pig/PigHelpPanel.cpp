// Lists the ways to get food value. Three of the entries have a button that opens the right pop-up.

#include "engine/widgets/Scroll.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/Texts.h"

namespace {
// Shows the current food value above a fixed table of its sources, each laid out as an entry
// cloned from one sample. An entry gets a button if its source names a panel and any feature it
// depends on is unlocked. Tapping the button opens that pop-up and closes this one. The callback
// given to showHelp is only passed on to the free food value pop-up.
constexpr int kPage = 1520011;
constexpr Vec2 kEntrySize{440, 144};
constexpr double kFullTextWidth = 370;  // of an entry's text if there is no button

struct FoodValueSource {
    LG::Words text;
    const char* panel = "";
    int feature = 0;  // must be unlocked for the button
};
const FoodValueSource kFoodValueSources[] = {{LG::pig::foodHelpTip[0], "PigTaskPanel"},
                                             {LG::pig::foodHelpTip[1], "PigLunPanPanel", PigData::LunPan},
                                             {LG::pig::foodHelpTip[2], "PigFreeFoodValuePanel", PigData::GetFoodMoney},
                                             {LG::pig::foodHelpTip[3]},
                                             {LG::pig::foodHelpTip[4]}};

class PigHelpPanel : public PigPopup {
public:
    explicit PigHelpPanel(PigPopups::Callback onGranted) : onGranted_(std::move(onGranted)) {}

    void onEnter() override {
        build("pig/pigHelp.csb", kPage);
        showFoodValue();
        // Keeps the number current while the panel is open.
        listen(TM::UPDATE_PIG_FOOD_MONEY, [this] { showFoodValue(); });
        sample_ = node("item")->detach();
        auto list = node<ScrollView>("list");
        list->setInnerSize(list->size());
        entries_.show(list, int(std::size(kFoodValueSources)), [this](int index) { addEntry(index); });
    }

private:
    void showFoodValue() { setText("foodValue", std::to_string(PigData::foodMoney)); }

    void addEntry(int index) {
        const FoodValueSource& source = kFoodValueSources[index];
        Ref<Node> entry = sample_->clone();
        entry->setName("item_" + std::to_string(index + 1));
        entry->setVisible(true);
        // Two columns, filled row by row: index 3 is at x 1.5 * 440 = 660 and 1.5 * 144 = 216
        // below the top.
        entry->setPosition(
            {(index % 2 + 0.5) * kEntrySize.x, node("list")->height() - (index / 2 + 0.5) * kEntrySize.y});
        node("list")->addChild(entry);
        const ByName view(entry);
        view.setText("text", std::string(source.text));
        // Feature 0 means no condition, so the unlock data isn't looked up for it.
        const bool hasButton = *source.panel && (!source.feature || PigData::featureUnlockData[source.feature].state);
        view.setVisible("btn_go", hasButton);
        if (!hasButton) view.node("text")->setSize({kFullTextWidth, view.node("text")->height()});
        // Capturing `source` by reference works because it belongs to the static table, which
        // outlives the entry.
        view.node("btn_go")->onClick([this, &source] {
            // This pop-up needs the callback, which the JSON parameters of Panels::open don't
            // carry.
            if (source.feature == PigData::GetFoodMoney) PigPopups::showFreeFoodValue(onGranted_);
            else Panels::open(source.panel, {}, PigPopups::layer());
            close();
        });
    }

    PigPopups::Callback onGranted_;
    Ref<Node> sample_;
    OneByOne entries_;
};

// Opened by name, the panel has no callback; showHelp is the way to give it one.
Panels::Entry entry("PigHelpPanel", [](const Json&) { return make<PigHelpPanel>(nullptr); });
}  // namespace

void PigPopups::showHelp(Callback onFreeFoodValueGranted) {
    layer()->addChild(make<PigHelpPanel>(std::move(onFreeFoodValueGranted)));
}
