/*
 * Fills two lists of players to invite to a team: friends, and players from recent matches. The
 * friends' records are in PD and announce changes with UPDATE_TEAM_FRIEND_LIST, while the recent
 * players' records belong to this object. In both cases the records are sorted by status and
 * copied into new Candidate rows. A timer asks for the players' status, and changes go into the
 * records first, then into the rows.
 */
#include "src/screens/group/Candidates.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <map>

#include "engine/scene/Events.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/friends/Friends.h"
#include "src/features/modes/Team.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Common.h"
#include "src/player/User.h"

namespace {
constexpr const char* kRow = "group/csb/candidate";
constexpr int kBusyForLong = 100;  // shows the hint to invite the player later
// The height of the status in a row: alone, or above a button or a hint.
constexpr double kStatusAloneY = 60, kStatusAboveY = 92;

// A status that isn't listed here hides the picture. 99 and 100 look the same, but only 100 also
// shows the hint.
const std::map<int, const char*> kStatus{
    {0, "group/txt_offline"}, {1, "group/txt_online"},  {2, "group/txt_matching"}, {3, "group/online_game"},
    {4, "group/txt_inroom"},  {99, "group/txt_manglu"}, {100, "group/txt_manglu"}, {101, "group/txt_butongfu"}};
// Indexed by the role from the last match. 0 means no role and has no picture.
constexpr const char* kRolePictures[] = {"", "group/flag_dymvp", "group/flag_dsmvp", "group/flag_dy", "group/flag_ds"};

// Greater values come first: busy players, idle ones, then those in a room, in a match or matching. Players on another
// server and offline ones come last.
int sortValue(int64_t status) {
    // Other values stand for themselves, so the order is 100, 99, 1 (as 11), 4, 3, 2, 101 (as 0)
    // and 0 (as -1).
    if (status == 1) return 11;
    if (status == 101) return 0;
    return status == 0 ? -1 : int(status);
}

// The records of the two lists keep the status under different names, so each function that
// handles both needs the field.
const char* statusField(bool friends) { return friends ? "is_online" : "onlineStatus"; }

// Applies the states that the server has sent. Returns whether any has changed.
bool applyStates(std::vector<Json>& rows, const char* field, const Json& states) {
    bool changed = false;
    for (const Json& state : states) {
        const std::string accid = state["accid"].text();
        const int64_t status = state["status"].integer();
        for (Json& row : rows) {
            // There is no break after a match, so a player who is listed twice is updated in both
            // rows.
            if (row["accid"].text() != accid || row[field].integer() == status) continue;
            row.set(field, status);
            changed = true;
        }
    }
    return changed;
}

void sortByState(std::vector<Json>& rows, const char* field) {
    // A stable sort keeps the order of players with the same status, so rows don't swap places
    // without reason.
    std::stable_sort(rows.begin(), rows.end(), [field](const Json& a, const Json& b) {
        return sortValue(a[field].integer()) > sortValue(b[field].integer());
    });
}
}  // namespace

// The two kinds of records also differ in where the tier is. Friends have no role from a last
// match and get 0, which hides the flag.
Candidate::Candidate(const Json& record, bool isFriend)
    : accid(record["accid"].text()),
      nickname(record["nickname"].text()),
      headUrl(record["figure_url"].text()),
      picFrameId(record["picFrameId"].integer()),
      tier(isFriend ? record["rank"]["id"].integer() : record["danId"].integer()),
      status(int(record[statusField(isFriend)].integer())),
      lastMatchRole(isFriend ? 0 : int(record["evaluate_type"].integer())),
      tiktok(record["is_tiktok"].integer() == 1) {}

void Candidates::build(Node* screen, Para para) {
    screen_ = screen;
    nodes_ = ByName(screen);
    // Must be set before any rows are shown or requests sent, because fill() and the loaders read
    // it.
    para_.emplace(std::move(para));
    auto fillCell = [this](ListCell& cell, const Candidate& one) { fill(cell, one); };
    friends_.build({.host = nodes_.node("list_friends"),
                    .layout = kRow,
                    .muted = true,
                    .emptyHint = nodes_.node("no_friends"),
                    .onPastEnd = [this] { requestNextPage(); }},
                   fillCell);
    recent_.build(
        {.host = nodes_.node("list_recent"), .layout = kRow, .muted = true, .emptyHint = nodes_.node("no_recent")},
        fillCell);
    for (const Tab tab : {friends, recent}) {
        nodes_.onTap(tab == friends ? "tab_friends" : "tab_recent", [this, tab] {
            para_->onTabTapped(tab == friends);
            choose(tab);
        });
    }
    Events::listen(screen, TM::UPDATE_TEAM_FRIEND_LIST, [this](const Event&) {
        friendsLoaded_ = true;
        showFriends();
    });
    // Friends loaded earlier by another screen count, so an empty list can show its hint at once.
    friendsLoaded_ = PD::teamFriendsListData.hasLoaded;
    // Opens the recent players if no friends are stored yet. This first choice doesn't call
    // onTabTapped, which is for the player's taps.
    choose(PD::teamFriendsListData.data.empty() ? recent : friends);
    showFriends();
    showRecent();
    loadFriends();
    loadRecent();
    screen->every(para_->stateSeconds, [this](double) {
        requestStates(friends);
        requestStates(recent);
    });
    // A time of 0 turns the regular reload off.
    if (para_->reloadSeconds > 0) screen->every(para_->reloadSeconds, [this](double) { loadFriends(); });
}

void Candidates::choose(Tab tab) {
    for (const Tab each : {friends, recent}) {
        const std::string name = each == friends ? "friends" : "recent";
        nodes_.setVisible("list_" + name, each == tab);
        nodes_.setVisible("tab_" + name + "/chosen", each == tab);
    }
    nodes_.setVisible("online", tab == recent);
    showEmptyHint();
}

// Shows a hint in an empty list, but only after the list has been loaded.
void Candidates::showEmptyHint() {
    // The visible list tells which tab is open, so choose() must set the visibility before it
    // calls this.
    const bool friendsShown = nodes_.node("list_friends")->visible();
    nodes_.setVisible("no_friends", friendsShown && friendsLoaded_ && friends_.records().empty());
    nodes_.setVisible("no_recent", !friendsShown && recentLoaded_ && recent_.records().empty());
}

// --- Friends

// The old rows stay until the first page has been loaded.
void Candidates::loadFriends() {
    auto request = [this] { AM::getTeamFriendsList(1, {}, para_->model.blackHole); };
    // friendsLoaded_ is set by the listener for UPDATE_TEAM_FRIEND_LIST in build(), not by a
    // callback of this request.
    loadWithRetry(screen_, request, "list_friends", [this] { return friendsLoaded_; });
}

// Loads more friends only if the player pulls the list. The end of a short list is always visible, which alone must not
// load anything: the list is reloaded regularly anyway.
void Candidates::requestNextPage() {
    PagedList& list = PD::teamFriendsListData;
    if (list.loadOver || list.isLoading || !friends_.list()->table().dragging()) return;
    AM::getTeamFriendsList(list.nextPage(), ifValid(screen_, [this](int) { showFriends(); }), para_->model.blackHole);
}

// Later pages aren't sorted into the rows above them.
void Candidates::showFriends() {
    // This rule is for showing loaded pages. When a status changes, requestStates() does sort all
    // pages together.
    if (PD::teamFriendsListData.page <= 1) sortByState(PD::teamFriendsListData.data, statusField(true));
    std::vector<Candidate> rows;
    for (const Json& record : PD::teamFriendsListData.data) rows.emplace_back(record, true);
    friends_.show(std::move(rows));
    showEmptyHint();
}

// --- Players from recent matches

void Candidates::loadRecent() {
    const Json params = para_->model.blackHole ? Json{{"model", "black_hole"}} : Json::object();
    auto onReply = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        recentLoaded_ = true;
        // Added to the records that exist, which suits the single load in build().
        for (const Json& record : reply.data()["list"]) recentRecords_.push_back(record);
        showRecent();
    };
    loadWithRetry(
        screen_, [=, this] { Machine::requestMsg(para_->recentLink, params, ifValid(screen_, onReply)); },
        "list_recent");
}

void Candidates::showRecent() {
    sortByState(recentRecords_, statusField(false));
    std::vector<Candidate> rows;
    for (const Json& record : recentRecords_) rows.emplace_back(record, false);
    // Any status but 0 counts as online, also that of players in a match or on another server. The
    // statuses 0, 1, 3, 101 and 0 show "3/5".
    const auto online = std::ranges::count_if(rows, [](const Candidate& row) { return row.status != 0; });
    nodes_.setText("online_count", std::to_string(online) + "/" + std::to_string(rows.size()));
    recent_.show(std::move(rows));
    showEmptyHint();
}

// --- The players' status

void Candidates::requestStates(Tab tab) {
    std::vector<Json>& rows = tab == friends ? PD::teamFriendsListData.data : recentRecords_;
    // Each list has at most one request under way. The flag is cleared in `ended`, without which
    // the list would never be asked about again.
    if (rows.empty() || requesting_[tab]) return;
    requesting_[tab] = true;
    const char* field = statusField(tab == friends);
    AM::OnlinePara query{.isBlackHole = para_->model.blackHole};
    for (const Json& row : rows) query.ids.push_back(row["accid"].text());
    // Finds the records again when the reply comes, as a reload may have replaced them meanwhile.
    // The states are matched by accid, so a changed order does no harm.
    auto apply = [this, tab, field](const Json& states) {
        return applyStates(tab == friends ? PD::teamFriendsListData.data : recentRecords_, field, states);
    };
    auto refresh = [this, tab, field] {
        sortByState(tab == friends ? PD::teamFriendsListData.data : recentRecords_, field);
        // The friends' list is shared through PD, so the event is sent to all its listeners. This
        // object's own rows follow through the listener in build().
        if (tab == friends) Events::dispatch(TM::UPDATE_TEAM_FRIEND_LIST);
        else showRecent();
    };
    // This callback must return whether anything has changed, so it checks the screen itself and
    // returns false once the screen is gone.
    query.update = [screen = Weak<Node>(screen_), apply](const Json& states) {
        return ::isValid(screen) && apply(states);
    };
    query.refresh = ifValid(screen_, refresh);
    query.ended = ifValid(screen_, [this, tab] { requesting_[tab] = false; });
    AM::checkUserOnlineState(std::move(query));
}

// --- A row

void Candidates::fill(ListCell& cell, const Candidate& candidate) {
    AM::PlayerCard card;
    card.accid = candidate.accid;
    card.nickname = candidate.nickname;
    card.headUrl = candidate.headUrl;
    card.picFrameId = candidate.picFrameId;
    card.tier = Rooms::tier(para_->model, candidate.tier);
    AM::showPlayer(cell, card);
    cell.setText("tier", card.tier.name);
    cell.setVisible("tiktok", candidate.tiktok);
    const auto status = kStatus.find(candidate.status);
    cell.setVisible("status", status != kStatus.end());
    if (status != kStatus.end()) cell.setPicture("status", status->second + std::string(".png"));
    cell.node("status")->setY(candidate.canBeInvited() || candidate.status == kBusyForLong ? kStatusAboveY
                                                                                           : kStatusAloneY);
    cell.setVisible("tip", candidate.status == kBusyForLong);
    // Roles 1 to 4 have a flag. The upper limit comes from the array, so a greater number from the
    // server shows none.
    const bool hasRole = !para_->model.blackHole && candidate.lastMatchRole > 0 &&
                         candidate.lastMatchRole < int(std::size(kRolePictures));
    cell.setVisible("flag", hasRole);
    if (hasRole) cell.setPicture("flag", kRolePictures[candidate.lastMatchRole] + std::string(".png"));
    cell.setVisible("btn_invite", candidate.canBeInvited());
    // The candidate is copied, because the rows may be replaced before the tap. The cell is needed
    // only for its button.
    cell.onTap("btn_invite", [this, &cell, candidate] { invite(cell, candidate); });
}

void Candidates::invite(ListCell& cell, const Candidate& candidate) {
    // Both lists share fill(), so the handler must find out which of them the tapped row is in.
    const char* list = nodes_.node("list_friends")->visible() ? "list_friends" : "list_recent";
    if (!AM::checkBtnCanClick(nodes_.node(list), cell.node("btn_invite"))) return;
    // The player may have joined the team after the row was filled, so this is checked on the tap.
    if (PD::teamInfo.isInTeam && PD::tryGetHeroIsExistTeam(candidate.accid))
        return TipMg::showTip(LG::targetAlreadyInTeam);
    Rooms::send(Messages::Invitation,
                {{"accid", candidate.accid},
                 {"invitationUser", Rooms::ownRecord(para_->model)},
                 {"gameModel", para_->model.name}},
                "邀请加入队伍");
}
