// The rank board of a player's guards: the players who have given gifts to this player or lit their heart.

#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/userInfo/ProfileGuards.h"

namespace {
// The board is filled by a single reply. It doesn't sort anything: the order of the reply's list
// is the ranking.
class GuardRank : public BaseGame {
public:
    // accid is the player whose guards are listed, who need not be the viewer.
    explicit GuardRank(const Json& para) : accid_(para["accid"].text()) {}
    void onEnter() override {
        load("userinfo/homePage/guardRank.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        guards_.build({.host = node("list"),
                       .layout = "userinfo/homePage/guardRow.csb",
                       .gap = {0, 10},
                       .emptyHint = node("Image_nullList"),
                       .window = node("bg")},
                      [](ListCell& cell, const Json& guard) {
                          showGuard(cell, guard);
                          // The rank comes from the place in the list, not from the data: the row
                          // with idx 0 is rank 1. Leaving out or reordering rows would therefore
                          // change the ranks shown.
                          AM::showBoardRank(cell, cell.idx + 1);
                      });
        // If the request fails, only the message is shown and the list stays as it is.
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Json> rows;
            for (const Json& guard : reply.data()["list"]) rows.push_back(guard);
            guards_.show(std::move(rows));
        };
        // onReply is captured as a copy, because the local variable ends with onEnter(), before a
        // reply can come.
        loadWithRetry(
            this, [=, this] { Machine::requestMsg("guardRank", guardRankRequest(accid_), ifValid(this, onReply)); });
    }

private:
    const std::string accid_;
    ListOf<Json> guards_;
};
Panels::Entry entry("GuardRank", [](const Json& para) { return make<GuardRank>(para); });
}  // namespace
