// Lists the gifts that a player has received and given, on two tabs. If it is opened without these lists, it loads the
// player's own.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"

namespace {
// The tab number, the AM::Gifts value and the place in lists_ belong together: tab n shows
// lists_[n - 1]. Both tabs share the one list widget gifts_, which choose() fills anew.
class GiftHistoryPanel : public BaseGame {
public:
    // The kind of the argument decides about loading, not its contents. With a list whose two
    // parts are empty, the panel shows the empty hint and sends no request.
    explicit GiftHistoryPanel(const Json& lists) : lists_{lists[0], lists[1]}, hasLists_(lists.isList()) {}

    void onEnter() override {
        load("userinfo/homePage/giftHistory.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        tabs_.build({.host = *this}, [this](int tab) { choose(tab); });
        gifts_.build({.host = node("list"),
                      .layout = "userinfo/homePage/giftRow.csb",
                      .gap = {0, 8},
                      .startPadding = 10,
                      .endPadding = 10,
                      .emptyHint = node("Image_nullList"),
                      .window = node("bg")},
                     [](ListCell& cell, const Json& gift) {
                         const Item* item = GD::items[gift["propId"].integer()];
                         AM::showPlayer(cell, AM::PlayerCard(gift));
                         cell.setText("time", AM::fmSystemTime(gift["addtime"].integer()));
                         cell.setText("num", "×" + gift["propNum"].text());
                         // A gift whose propId isn't in GD::items keeps its row with player, time
                         // and number, but without a picture.
                         cell.setVisible("gift", item);
                         if (item) cell.setPicture("gift", item->icon + ".png");
                     });
        choose(1);
        if (hasLists_) return;
        // The two replies may come in either order. Each is stored, but only the one for the
        // chosen tab is shown now; the other waits in lists_ until its tab is tapped.
        auto onLoaded = [this](AM::Gifts type, const Json& list) {
            lists_[int(type) - 1] = list;
            if (tabs_.chosen() == int(type)) choose(int(type));
        };
        loadWithRetry(this, [this, onLoaded] {
            for (AM::Gifts type : {AM::Gifts::received, AM::Gifts::given})
                AM::getGiftHistory(type, ifValid(this, onLoaded));
        });
    }

private:
    void choose(int tab) {
        tabs_.choose(tab);
        // The rows are copies, because show() takes over the vector while lists_ must keep its
        // gifts for the next change of tab.
        std::vector<Json> rows;
        for (const Json& gift : lists_[tab - 1]) rows.push_back(gift);
        gifts_.show(std::move(rows), {.jumpTo = 0});
    }

    Json lists_[2];
    const bool hasLists_;
    TabRow tabs_;
    ListOf<Json> gifts_;
};
Panels::Entry entry("GiftHistoryPanel", [](const Json& lists) { return make<GiftHistoryPanel>(lists); });
}  // namespace
