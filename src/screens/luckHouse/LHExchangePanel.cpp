// The shop of the divination house. Each prize costs medals of one kind. The first two prizes are always available, the
// others while the server says so.

#include <algorithm>
#include <vector>

#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Draws.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/luckHouse/Texts.h"

namespace {
constexpr int kPage = 1530005, kOpenPrizes = 2, kColumns = 4;
constexpr double kCellWidth = 218, kCellHeight = 270, kGap = 6;

// Ids up to 2 cost star medals, 3 to 5 sun medals and 6 to 8 moon medals. Higher ids give 0, for
// which show() sets no medal picture. spend() also uses this to find the prizes that share a
// balance.
int medalOf(int64_t prize) {
    if (prize <= 2) return TM::ID_STAR_MEDAL;
    if (prize <= 5) return TM::ID_SUN_MEDAL;
    return prize <= 8 ? TM::ID_MOON_MEDAL : 0;
}

bool isOpen(const Json& prize) { return prize["id"].integer() <= kOpenPrizes || prize["open"].flag(); }

class LHExchangePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("luckyHouse/lhExchange.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_close", [this] { close(); });
        setVisible("Image_item", false);
        listen(TM::UPDATE_DIVINATION_MAIN_UPDATE, [this] {
            // A list of the same length only needs its cells filled again, which keeps the scroll
            // position. Otherwise the cells are built anew, which also happens if the update comes
            // while some are still missing.
            if (PD::divinationData["exchange"].size() == cells_.size()) showAll();
            else build();
        });
        build();
    }

private:
    void build() {
        const int count = int(PD::divinationData["exchange"].size());
        setVisible("empty", count == 0);
        cells_.clear();
        auto view = node<ScrollView>("ScrollView_1");
        // Rounds up to whole rows: 9 prizes need (9 + 3) / 4 = 3 rows, so the content is 810 high.
        view->setInnerSize({view->width(), double((count + kColumns - 1) / kColumns) * kCellHeight});
        view->setPercent({0, 0});
        building_.show(view.get(), count, [this, view = view.get()](int index) {
            Ref<Node> cell = node("Image_item")->clone();
            cell->setVisible(true);
            cell->setName("prize_" + std::to_string(index + 1));
            // Both index operations work on integers, and the 0.5 moves to the middle of the cell.
            // Index 5 is in column 1 and row 1, so x = 218 * 1.5 = 327, and y is 270 * 1.5 = 405
            // below the top edge.
            cell->setPosition({kCellWidth * (index % kColumns + 0.5),
                               view->innerSize().height - kCellHeight * (index / kColumns + 0.5)});
            view->addChild(cell);
            // Must come before show(), which looks the cell up in cells_ by its index.
            cells_.push_back(cell.get());
            show(index);
        });
    }

    void showAll() {
        for (int i = 0; i < int(cells_.size()); ++i) show(i);
    }

    void show(int index) {
        const Json& prize = PD::divinationData["exchange"][index];
        const int64_t id = prize["id"].integer();
        const ByName cell(cells_[size_t(index)]);
        cell.setText("Text_name", prize["name"].text());
        cell.setPicture("Image_icon", "luckyHouse/lh_exc_icon_" + std::to_string(id) + ".png");
        if (medalOf(id)) cell.setPicture("Image_spIcon", "prop_" + std::to_string(medalOf(id)) + ".png");
        cell.setText("Text_progress", prize["owned"].text("0") + "/" + prize["need"].text("0"));
        AM::sortChildren(cell.node("Node_1"), {.gap = kGap});
        const bool isOwned = prize["own"].flag();
        cell.setVisible("over", isOwned || !isOpen(prize));
        // A prize that the player has is marked as owned even if it is no longer available.
        cell.setText("over/word", isOwned ? LG::alreadyHave : LG::soldOut);
        // Availability isn't checked here. With enough medals, the button of an unavailable prize
        // stays enabled, and exchange() answers the tap with a tip.
        cell.node("Button_hc")->setEnabled(!isOwned && prize["owned"].integer() >= prize["need"].integer());
        cell.onTap("Button_hc", [this, index, id] { exchange(index, id); });
    }

    void exchange(int index, int64_t id) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(id));
        // Asks the current data again, because the prize may have closed since its cell was
        // filled.
        if (!isOpen(PD::divinationData["exchange"][index])) return TipMg::showTip(LG::exchangeOver);
        // Copies the id and the price before the request and doesn't use the panel, so the
        // bookkeeping depends neither on the panel nor on a list that is replaced meanwhile.
        auto store = [id, price = PD::divinationData["exchange"][index]["need"].integer()](const Reply& reply) {
            if (!reply.ok()) return;
            AM::showCommonAward(reply.data(), {.hidden = true});
            spend(medalOf(id), price);
        };
        auto show = [this](const Reply& reply) {
            // Loads which prizes can't be bought again. If there was no answer, the player may have got this one.
            if (reply.ok() || reply.unanswered()) AM::getDivinationMainData(ifValid(this, [this] { showAll(); }));
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Shows the lowered balances at once, without waiting for the data requested above.
            showAll();
            Panels::open("LHAwardPanel", {{"list", reply.data()["prop"]}, {"dressInfo", reply.data()["dressInfo"]}},
                         this);
        };
        Machine::claim(ByName(cells_[size_t(index)]).node("Button_hc"), "divination_exchange", {{"exchangeId", id}},
                       {.apply = store, .show = show, .alsoDisabled = node("ScrollView_1")});
    }

    static void spend(int medal, int64_t price) {
        Json& prizes = PD::divinationData.ensure("exchange");
        // Each prize carries its own copy of the medal balance, so a purchase must lower all
        // copies of that medal. If prize 4 costs 10, "owned" falls by 10 in prizes 3, 4 and 5, and
        // the other prizes keep theirs.
        for (int i = 0; i < int(prizes.size()); ++i)
            if (medalOf(prizes[i]["id"].integer()) == medal) prizes.item(i).addTo("owned", -price);
    }

    OneByOne building_;
    std::vector<Node*> cells_;
};

Panels::Entry entry("LHExchangePanel", [](const Json&) { return make<LHExchangePanel>(); });
}  // namespace
