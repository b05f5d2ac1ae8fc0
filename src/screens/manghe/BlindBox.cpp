/*
 * Turns the server's records of blind boxes into objects that can be priced and filtered, and
 * books the outcome of a draw back into those records. blindBoxes() builds new objects from
 * PD::mangheData on each call, so an object made before applyBlindBoxDraw() keeps its old counts.
 * The dot is computed from such a new list, which is why it is updated after the record has
 * changed.
 */
#include "src/screens/manghe/BlindBox.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Draws.h"
#include "src/player/User.h"

namespace {
constexpr int kCycle = 10;  // a rare prize is certain within this many draws
constexpr const char* kTiers[] = {"mystical", "rare", "normal"};
}  // namespace

namespace GD {
Table<PlainRow> manghe("manghe");
}

// `dailyFreeTimes` counts the free draws already used, so with 3 allowed and 1 used, 2 are left.
// Negative results become 0. A currency other than gold counts as diamonds.
BlindBox::BlindBox(const PlainRow& look, const Json& record)
    : look(&look),
      id(record["id"].integer()),
      pay(record["money"].integer() == gold ? gold : diamonds),
      singlePrice(record["lottery"].number()),
      tenPrice(record["tenslottery"].number()),
      freeDraws(int(std::max<int64_t>(0, record["freetimes"].integer() - record["dailyFreeTimes"].integer()))),
      adDraws(int(std::max<int64_t>(0, record["advTimes"].integer()))),
      untilRare(int(record["rareTimes"].integer())) {
    for (size_t tier = 0; tier < std::size(kTiers); ++tier)
        for (const Json& item : record[kTiers[tier]]) tiers[tier].push_back(item.integer());
}

BlindBox::Price BlindBox::price(int draws) const {
    // Boxes paid in gold take no tickets. For 10 draws with 4 tickets at a single price of 100,
    // the result is 600 and 4 tickets: `tenPrice` applies only when no ticket is used.
    const int usedTickets = pay == gold ? 0 : std::min(draws, int(PD::packet.ticket));
    if (usedTickets == draws) return {tickets, double(draws), draws};
    if (usedTickets > 0) return {pay, (draws - usedTickets) * singlePrice, usedTickets};
    return {pay, draws == 1 ? singlePrice : tenPrice, 0};
}

int BlindBox::unpaidDraws() const { return freeDraws + (PM.advOpen ? adDraws : 0); }

bool BlindBox::matchesTheme(int64_t theme) const {
    return theme > 0 && (id == theme || (*look)["theme"].integer() == theme);
}

std::vector<BlindBox> blindBoxes() {
    std::vector<BlindBox> boxes;
    // A record without a row in GD::manghe is left out, because `look` must point to one.
    for (const Json& record : PD::mangheData["list"])
        if (const PlainRow* look = GD::manghe[record["id"].integer()]) boxes.emplace_back(*look, record);
    return boxes;
}

const char* currencyPicture(BlindBox::Currency currency) {
    if (currency == BlindBox::tickets) return "prop_45002.png";
    return currency == BlindBox::gold ? "hall/money_1.png" : "hall/money_2.png";
}

void applyBlindBoxDraw(int64_t id, BlindBox::DrawKind kind, int draws, const Json& won) {
    if (Json* box = PD::mangheData.ensure("list").find("id", id)) {
        if (kind == BlindBox::ad) box->addTo("advTimes", -1);
        if (kind == BlindBox::free) box->addTo("dailyFreeTimes", 1);
        // A single draw moves the count from 5 to 4, or from 1 to 0, which starts again at 10. Ten
        // draws pass through a whole cycle, so the count stays as it was.
        const int64_t untilRare = (*box)["rareTimes"].integer() - 1;
        if (draws == 1) box->set("rareTimes", untilRare > 0 ? untilRare : untilRare + kCycle);
    }
    auto spend = [&](const char* field, void (*set)(PD::Count, bool)) {
        if (won[field].number() > 0) set(-won[field].number(), true);
    };
    spend("costGold", PD::setCoin);
    spend("costDiamonds", PD::setDiamond);
    spend("costPropNum", PD::setTicket);
    AM::showCommonAward(won, {.hidden = true});
    updateBlindBoxDot();
}

void updateBlindBoxDot() {
    Events::dispatch(TM::UPDATE_MANGHE,
                     std::ranges::any_of(blindBoxes(), [](const BlindBox& box) { return box.unpaidDraws() > 0; }));
}
