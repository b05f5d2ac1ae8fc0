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
constexpr int kBusy = 100;                   // what the player reads about it
constexpr double kMiddle = 60, kAbove = 92;  // where a row tells the state: alone, and over a button or a word

const std::map<int, const char*> kStatus{
    {0, "group/txt_offline"}, {1, "group/txt_online"},  {2, "group/txt_matching"}, {3, "group/online_game"},
    {4, "group/txt_inroom"},  {99, "group/txt_manglu"}, {100, "group/txt_manglu"}, {101, "group/txt_butongfu"}};
constexpr const char* kRolePictures[] = {"", "group/flag_dymvp", "group/flag_dsmvp", "group/flag_dy", "group/flag_ds"};

// Idle players first, after those who are busy; those far away and offline last.
int order(int64_t status) { return status == 1 ? 11 : status == 101 ? 0 : status == 0 ? -1 : int(status); }

const char* statusField(bool friends) { return friends ? "is_online" : "onlineStatus"; }

// What the server says of these players, where it differs. True: something has changed.
bool applyStates(std::vector<Json>& rows, const char* field, const Json& told) {
    bool changed = false;
    for (const Json& one : told) {
        const std::string accid = one["accid"].text();
        const int64_t now = one["status"].integer();
        for (Json& row : rows) {
            if (row["accid"].text() != accid || row[field].integer() == now) continue;
            row.set(field, now);
            changed = true;
        }
    }
    return changed;
}

void sortByState(std::vector<Json>& rows, const char* field) {
    std::stable_sort(rows.begin(), rows.end(), [field](const Json& a, const Json& b) {
        return order(a[field].integer()) > order(b[field].integer());
    });
}
}  // namespace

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
    in_ = ByName(screen);
    para_.emplace(std::move(para));
    auto fillIn = [this](ListCell& cell, const Candidate& one) { fill(cell, one); };
    friends_.build({.host = in_.node("list_friends"),
                    .layout = kRow,
                    .muted = true,
                    .empty = in_.node("no_friends"),
                    .onPastEnd = [this] { requestNextPage(); }},
                   fillIn);
    recent_.build({.host = in_.node("list_recent"), .layout = kRow, .muted = true, .empty = in_.node("no_recent")},
                  fillIn);
    for (const Tab tab : {friends, recent}) {
        in_.onTap(tab == friends ? "tab_friends" : "tab_recent", [this, tab] {
            para_->onTabTapped(tab == friends);
            choose(tab);
        });
    }
    Events::listen(screen, TM::UPDATE_TEAM_FRIEND_LIST, [this](const Event&) {
        friendsLoaded_ = true;
        showFriends();
    });
    friendsLoaded_ = PD::teamFriendsListData.hasLoaded;
    choose(PD::teamFriendsListData.data.empty() ? recent : friends);
    showFriends();
    showRecent();
    loadFriends();
    loadRecent();
    screen->every(para_->stateSeconds, [this](double) {
        requestStates(friends);
        requestStates(recent);
    });
    if (para_->reloadSeconds > 0) screen->every(para_->reloadSeconds, [this](double) { loadFriends(); });
}

void Candidates::choose(Tab tab) {
    for (const Tab one : {friends, recent}) {
        const std::string name = one == friends ? "friends" : "recent";
        in_.setVisible("list_" + name, one == tab);
        in_.setVisible("tab_" + name + "/chosen", one == tab);
    }
    in_.setVisible("online", tab == recent);
    showWhyEmpty();
}

// Once it is known that there is nobody.
void Candidates::showWhyEmpty() {
    const bool ofFriends = in_.node("list_friends")->visible();
    in_.setVisible("no_friends", ofFriends && friendsLoaded_ && friends_.records().empty());
    in_.setVisible("no_recent", !ofFriends && recentLoaded_ && recent_.records().empty());
}

// --- Friends

// The old rows stay until the first page has come.
void Candidates::loadFriends() {
    auto ask = [this] { AM::getTeamFriendsList(1, {}, para_->model.blackHole); };
    loadWithRetry(screen_, ask, "list_friends", [this] { return friendsLoaded_; });
}

// Only for a finger that pulls: a few friends never fill the list, and they are loaded anew every few seconds.
void Candidates::requestNextPage() {
    PagedList& list = PD::teamFriendsListData;
    if (list.loadOver || list.isLoading || !friends_.list()->table().dragging()) return;
    AM::getTeamFriendsList(list.next(), ifValid(screen_, [this](int) { showFriends(); }), para_->model.blackHole);
}

// Later pages follow the rows that are there.
void Candidates::showFriends() {
    if (PD::teamFriendsListData.page <= 1) sortByState(PD::teamFriendsListData.data, statusField(true));
    std::vector<Candidate> rows;
    for (const Json& one : PD::teamFriendsListData.data) rows.emplace_back(one, true);
    friends_.show(std::move(rows));
    showWhyEmpty();
}

// --- Those met in matches

void Candidates::loadRecent() {
    const Json asked = para_->model.blackHole ? Json{{"model", "black_hole"}} : Json::object();
    auto answered = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        recentLoaded_ = true;
        for (const Json& one : reply.data()["list"]) recentRecords_.push_back(one);
        showRecent();
    };
    loadWithRetry(
        screen_, [=, this] { Machine::requestMsg(para_->recentLink, asked, ifValid(screen_, answered)); },
        "list_recent");
}

void Candidates::showRecent() {
    sortByState(recentRecords_, statusField(false));
    std::vector<Candidate> rows;
    for (const Json& one : recentRecords_) rows.emplace_back(one, false);
    const auto online = std::ranges::count_if(rows, [](const Candidate& one) { return one.status != 0; });
    in_.setText("online_count", std::to_string(online) + "/" + std::to_string(rows.size()));
    recent_.show(std::move(rows));
    showWhyEmpty();
}

// --- What they are doing

void Candidates::requestStates(Tab tab) {
    std::vector<Json>& rows = tab == friends ? PD::teamFriendsListData.data : recentRecords_;
    if (rows.empty() || std::exchange(requesting_[tab], true)) return;
    const char* field = statusField(tab == friends);
    AM::OnlinePara query{.isBlackHole = para_->model.blackHole};
    for (const Json& row : rows) query.ids.push_back(row["accid"].text());
    auto take = [this, tab, field](const Json& told) {
        return applyStates(tab == friends ? PD::teamFriendsListData.data : recentRecords_, field, told);
    };
    auto changed = [this, tab, field] {
        sortByState(tab == friends ? PD::teamFriendsListData.data : recentRecords_, field);
        if (tab == friends) Events::dispatch(TM::UPDATE_TEAM_FRIEND_LIST);
        else showRecent();
    };
    query.update = [there = Weak<Node>(screen_), take](const Json& told) { return ::isValid(there) && take(told); };
    query.refresh = ifValid(screen_, changed);
    query.ended = ifValid(screen_, [this, tab] { requesting_[tab] = false; });
    AM::checkUserOnlineState(std::move(query));
}

// --- A row

void Candidates::fill(ListCell& cell, const Candidate& one) {
    AM::PlayerCard card;
    card.accid = one.accid;
    card.nickname = one.nickname;
    card.headUrl = one.headUrl;
    card.picFrameId = one.picFrameId;
    card.tier = Rooms::tier(para_->model, one.tier);
    AM::showPlayer(cell, card);
    cell.setText("tier", card.tier.name);
    cell.setVisible("tiktok", one.tiktok);
    const auto status = kStatus.find(one.status);
    cell.setVisible("status", status != kStatus.end());
    if (status != kStatus.end()) cell.setPicture("status", status->second + std::string(".png"));
    cell.node("status")->setY(one.canBeInvited() || one.status == kBusy ? kAbove : kMiddle);
    cell.setVisible("tip", one.status == kBusy);
    const bool met =
        !para_->model.blackHole && one.lastMatchRole > 0 && one.lastMatchRole < int(std::size(kRolePictures));
    cell.setVisible("flag", met);
    if (met) cell.setPicture("flag", kRolePictures[one.lastMatchRole] + std::string(".png"));
    cell.setVisible("btn_invite", one.canBeInvited());
    cell.onTap("btn_invite", [this, &cell, one] { invite(cell, one); });
}

void Candidates::invite(ListCell& cell, const Candidate& one) {
    const char* list = in_.node("list_friends")->visible() ? "list_friends" : "list_recent";
    if (!AM::checkBtnCanClick(in_.node(list), cell.node("btn_invite"))) return;
    if (PD::teamInfo.isInTeam && PD::tryGetHeroIsExistTeam(one.accid)) return TipMg::showTip(LG::targetAlreadyInTeam);
    Rooms::send(
        Messages::Invitation,
        {{"accid", one.accid}, {"invitationUser", Rooms::ownRecord(para_->model)}, {"gameModel", para_->model.name}},
        "邀请加入队伍");
}
