// Lists requests of other players to begin or end a relation, and answers them.
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/friends/Relations.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/screens/socialContact/RelationPopups.h"
#include "src/screens/socialContact/Texts.h"

namespace {
// Analytics pages, indexed by tab - 1 like kLinks, lists_ and built_.
constexpr int kPages[] = {1601006, 1601007};
constexpr const char* kLinks[] = {"handle_establish_apply", "handle_relieve_apply"};
// These numbers go to the server as `type` and to analytics as the click code.
enum Answer { yes = 1, no };
constexpr double kTapGapSeconds = 0.5, kRowGap = 5;
constexpr TabRow::TextColors kTabTextColors{{168, 72, 10}, {221, 226, 255}};

std::string numbered(const char* name, int tab) { return name + std::to_string(tab); }
// Empty as long as no list has been received, which is different from a list without entries.
// Callers must test it before they dereference it.
const PD::RelationRequests& requests(int tab) { return PD::relationRequests[tab - 1]; }
}  // namespace

// The lists and the listener are set up before setSelectTag at the end, because that call may fill
// a list at once or ask for new requests.
void ApplyPanel::onEnter() {
    load("socialContact/intimacy/applygxPanel.csb");
    setName("ApplyPanel");
    AM::nodeAction(node("bg"));
    for (int tab : {PD::toBegin, PD::toEnd}) {
        lists_[tab - 1].build({.host = node(numbered("list_", tab)),
                               .layout = "socialContact/intimacy/request.csb",
                               .gap = {0, kRowGap},
                               .muted = true},
                              [this, tab](ListCell& cell, const Json& record) { showRequest(cell, tab, record); });
        setVisible(numbered("redpoint_", tab), requests(tab) && !requests(tab)->empty());
    }
    tabs_.build({.host = *this, .tabPrefix = "tabs/tab", .pagePrefix = "list_", .textColors = kTabTextColors},
                [this](int tab) { setSelectTag(tab); });
    onTap("closeBtn", [this] {
        Machine::trackPage(kPages[tab_ - 1], GPD::TYPE_CLOSE);
        close();
    });
    // The event carries the number of the tab whose list has changed. Other values are ignored.
    listen(TM::UPDATE_SJ_APPLYLIST, [this](const Event& event) {
        const int tab = int(event.value.integer());
        if (tab == PD::toBegin || tab == PD::toEnd) fill(tab);
    });
    setSelectTag(PD::toBegin);
}

// Shows what is already known, then asks for the list unless there are entries to show. An unknown
// list and an empty one both lead to a new request.
void ApplyPanel::setSelectTag(int tab) {
    tab_ = tab;
    tabs_.choose(tab);
    Machine::trackPage(kPages[tab - 1], GPD::TYPE_SHOW);
    setVisible("null_1", false);
    setVisible("null_2", false);
    if (requests(tab)) fill(tab);
    if (requests(tab) && !requests(tab)->empty()) return;
    built_[tab - 1] = false;  // there may be new requests
    AM::getRelationRequests(PD::RelationRequest(tab));
}

// Needs requests(tab) to be set. The rows are built only while built_ is false, so a further
// update event changes the red dot but keeps the rows. To have them rebuilt, clear the flag first,
// as setSelectTag and answer do.
void ApplyPanel::fill(int tab) {
    const std::vector<Json>& list = *requests(tab);
    setVisible(numbered("redpoint_", tab), !list.empty());
    if (!built_[tab - 1]) lists_[tab - 1].show(list);
    built_[tab - 1] = true;
    // The tab in the background must not show its hint for an empty list, hence the comparison
    // with tab_.
    setVisible(numbered("null_", tab), tab == tab_ && lists_[tab - 1].records().empty());
}

void ApplyPanel::showRequest(ListCell& cell, int tab, const Json& record) {
    const AM::PlayerCard player = RelationKinds::playerIn(record);
    AM::showPlayer(cell, player);
    // A request to begin is shown with kind 1 as a filler, since the `kind` element is hidden for
    // it on the next line.
    RelationKinds::show(cell, tab == PD::toEnd ? RelationKinds::of(record) : 1, record["guardScore"].text("0"));
    cell.setVisible("kind", tab == PD::toEnd);
    cell.setText("text", record["text"].text());
    // The handlers copy the player's id but refer to the cell, which therefore has to outlive
    // them.
    for (auto [name, type] : {std::pair("btn_yes", yes), std::pair("btn_no", no)})
        cell.onTap(name, [this, &cell, tab, accid = player.accid, name = name, type = type] {
            answer(tab, accid, type, cell.node(name));
        });
}

void ApplyPanel::answer(int tab, const std::string& accid, int type, Node* button) {
    Machine::trackPage(kPages[tab - 1], GPD::TYPE_CLICK, std::to_string(type));
    // Taps less than half a second apart are counted in analytics but not sent.
    if (!AM::getButtonState(kTapGapSeconds)) return;
    // Works on copies and does not touch the panel, unlike showResult. The list is fetched again
    // even after a refusal or an error.
    auto applyReply = [onAccepted = onAccepted_, tab, type](const Reply& reply) {
        if (reply.ok() && type == yes) onAccepted();
        AM::getRelationRequests(PD::RelationRequest(tab));
    };
    auto showResult = [this, tab](const Reply& reply) {
        TipMg::showTip(reply.ok() ? LG::socialContact::handleSucceed : reply.message());
        // Has to happen before the list requested by applyReply arrives. Otherwise fill would keep
        // the answered request on screen.
        built_[tab - 1] = false;
    };
    Machine::claim(button, kLinks[tab - 1], {{"otherAccid", accid}, {"type", type}},
                   {.apply = applyReply, .show = showResult, .alsoDisabled = node(numbered("list_", tab))});
}
