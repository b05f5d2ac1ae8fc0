// Lists the carnival coins that the player has received, and those that he has spent.

#include "engine/text/Text.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/TwoLists.h"

namespace {
// Hands TwoLists two sources, coins received for tab 0 and coins spent for tab 1, together with
// one function that fills the cells of both. The tab number is what tells that function which kind
// of record it has.
constexpr int kPage = 1600207;
constexpr Color kGreen{14, 163, 25}, kRed{244, 63, 21};

class CoinHistory : public BaseGame {
public:
    void onEnter() override {
        load("snakeCarnival/snakeCarnivalCoinHistory.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        lists_.build(
            *this, "snakeCarnival/coinRow.csb",
            {{{&PD::happyCoinIncomeData, AM::getHappyCoinIncomeList},
              {&PD::happyCoinExpenditureData, AM::getHappyCoinExpenditureList}}},
            [](ListCell& cell, const Json& record, int tab) {
                // A space in the formatted time becomes a line break, so that the parts on either
                // side of it stand on two lines.
                cell.setText("Text_time",
                             AM::replaceStr(AM::fmSystemTime2(record["addtime"].integer(), true), " ", "\n"));
                cell.setText("Text_source", record["source"].text());
                // The sign comes from the tab, not from the record: a "coin" of 30 reads "+30" on
                // tab 0 and "-30" on tab 1.
                cell.setText("Text_coin", (tab == 0 ? "+" : "-") + record["coin"].text("0"));
                cell.node<Text>("Text_coin")->setColor(tab == 0 ? kGreen : kRed);
            },
            true);
    }

private:
    TwoLists lists_;
};

Panels::Entry entry("snakeCarnivalCoinHistory", [](const Json&) { return make<CoinHistory>(); });
}  // namespace
