/*
 * Turns the server's answer to a claim into reward rows and shows them. bookTask() and bookBox()
 * both start from booked() and then shape the rows in their own way. The resulting Won goes to
 * show(), which leaves the celebration and the way to the ticket panel until the player has
 * confirmed.
 */
#include "src/app/Panel/day7Happy/Claims.h"

#include <algorithm>

#include "src/app/Bag/ItemType.h"
#include "src/app/Panel/HallPanel.h"
#include "src/app/PanelTools/UpDress.h"
#include "src/app/Tools/AM/Award.h"
#include "src/app/Tools/AM/Requests.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kBlindBoxTheme = 1006;

Day7::Won booked(const Json& data) {
    return {.rows = AM::setAwardData(data, true),
            .tickets = std::ranges::any_of(data["prop"], [](const Json& prop) { return prop["id"] == TM::ID_TICKET; }),
            .celebrate = UpDressMg::afterwards(data["dressInfo"])};
}

bool isKind(const Json& grant, int kind) {
    // An id that the item table lacks is of no kind, so bookBox() adds no row for it.
    const Item* item = GD::items[grant["id"].integer()];
    return item && item->itemTpye == kind;
}
}  // namespace

namespace Day7 {
Won bookTask(const Json& data) {
    Won won = booked(data);
    std::erase_if(won.rows, [](const RewardRow& row) {
        const int64_t kind = row[0].integer();
        return kind != TM::HEART_DIAMOND && kind != TM::HEART_COIN && kind != TM::PROP_TYPE && kind != TM::DEBRIS_TYPE;
    });
    return won;
}

Won bookBox(const Json& data) {
    Won won = booked(data);
    // Rows past the second are dropped, and props and skins are built anew below in their own
    // form.
    won.rows.resize(2);  // the money
    for (const Json& prop : data["prop"]) won.rows.push_back(Json::list({TM::PROP_TYPE, prop["id"], prop["num"]}));
    for (const Json& grant : data["lotterySkin"]) {
        if (isKind(grant, BD::SKIN_FIGHT)) {
            // A positive changeId means that debris came in place of the skin: changeId 5 with
            // changeNum 20 gives a debris row of 20, changeId 0 the skin itself.
            const bool owned = grant["changeId"].integer() > 0;
            won.rows.push_back(owned ? Json::list({TM::DEBRIS_TYPE, grant["changeId"], grant["changeNum"]})
                                     : Json::list({TM::SKIN_TYPE, grant["id"], 0}));
        } else if (isKind(grant, BD::SKIN_FIGHT_DEBRIS)) {
            won.rows.push_back(Json::list({TM::DEBRIS_TYPE, grant["id"], grant["num"], grant["ownSkin"],
                                           grant["afterNum"], grant["comDebrisNeed"]}));
        }
    }
    AM::reqSkintipsInfo();
    return won;
}

void show(const Won& won, std::function<bool()> mayGoOn) {
    auto confirmed = [won, mayGoOn = std::move(mayGoOn)] {
        won.celebrate();
        // mayGoOn is asked last and only at confirmation, so it judges that moment and not the
        // claim; an empty one counts as yes.
        if (won.tickets && HallPanel::current() && (!mayGoOn || mayGoOn()))
            Panels::open("ManghePanel", {{"themeID", kBlindBoxTheme}});
    };
    RewardMg::showReward(won.rows, {.frame = RewardMg::grid, .callback = confirmed});
}
}  // namespace Day7
