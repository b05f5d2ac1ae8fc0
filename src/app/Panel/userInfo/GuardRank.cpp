// The board of those who guard a player.

#include "src/app/Panel/userInfo/ProfileGuards.h"
#include "src/app/PanelTools/FirstLoad.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/ui_extends/ListOf.h"

namespace {
// Asks for one page of guards and shows them in the order in which the server lists them; nothing
// is sorted here.
class GuardRank : public BaseGame {
public:
    explicit GuardRank(const Json& para) : accid_(para["accid"].text()) {}
    void onEnter() override {
        load("userinfo/homePage/guardRank.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        // Built before the request goes out, because the answer puts its rows into this list.
        guards_.build({.host = node("list"),
                       .layout = "userinfo/homePage/guardRow.csb",
                       .gap = {0, 10},
                       .empty = node("Image_nullList"),
                       .window = node("bg")},
                      [](ListCell& cell, const Json& guard) {
                          showGuard(cell, guard);
                          // idx counts from 0 and places from 1.
                          AM::showPlace(cell, cell.idx + 1);
                      });
        auto answered = [this](const Reply& reply) {
            // A failed answer leaves the list as it was.
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Json> rows;
            for (const Json& guard : reply.data()["list"]) rows.push_back(guard);
            guards_.show(std::move(rows));
        };
        // The request is wrapped in a function because firstLoad may run it again after a failure;
        // it holds its own copy of answered for that. alive keeps an answer from reaching a board
        // that has been closed.
        firstLoad(this, [=, this] { Machine::requestMsg("guardRank", guardPage(accid_), alive(this, answered)); });
    }

private:
    const std::string accid_;
    ListOf<Json> guards_;
};
Panels::Entry entry("GuardRank", [](const Json& para) { return make<GuardRank>(para); });
}  // namespace
