#pragma once
// Players who can be invited into a room: friends, loaded page by page, and players from recent matches. Their
// status is requested regularly.

#include "src/parts/lists/ListOf.h"
#include "src/screens/group/Rooms.h"

struct Candidate {
    Candidate(const Json& record, bool isFriend);
    std::string accid, nickname, headUrl;
    int64_t picFrameId, tier;
    int status;  // 0 offline, 1 idle, 2 matching, 3 in a match, 4 in a room, 99 and 100 busy, 101 on another server
    int lastMatchRole = 0;  // in the last match: 1 best player of the own team, 2 best opponent, 3 teammate, 4 opponent
    bool tiktok;
    bool canBeInvited() const { return status == 1 || status == 4; }
};

class Candidates {
public:
    struct Para {
        const Rooms::Model& model;
        const char* recentLink;
        double stateSeconds, reloadSeconds = 0;         // intervals; reloadSeconds 0: friends are loaded once
        std::function<void(bool friends)> onTabTapped;  // for analytics
    };
    // The screen's layout has "tab_friends", "tab_recent", "list_friends", "list_recent", "no_friends", "no_recent" and
    // "online" with "online_count".
    void build(Node* screen, Para para);

private:
    enum Tab { friends, recent };
    void choose(Tab tab);
    void loadFriends();
    void loadRecent();
    void requestNextPage();
    void showFriends();
    void showRecent();
    void showEmptyHint();
    void requestStates(Tab tab);
    void fill(ListCell& cell, const Candidate& candidate);
    void invite(ListCell& cell, const Candidate& candidate);

    Node* screen_ = nullptr;
    ByName nodes_{nullptr};
    std::optional<Para> para_;
    ListOf<Candidate> friends_, recent_;
    std::vector<Json> recentRecords_;
    bool requesting_[2] = {}, friendsLoaded_ = false, recentLoaded_ = false;
};
