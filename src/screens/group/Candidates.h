#pragma once
// Who may be invited into a room: friends, page by page, and those whom the player has met in matches. What each of them
// is doing is asked for again and again.

#include "src/parts/lists/ListOf.h"
#include "src/screens/group/Rooms.h"

struct Candidate {
    Candidate(const Json& record, bool isFriend);
    std::string accid, nickname, headUrl;
    int64_t picFrameId, tier;
    int status;  // 0 offline, 1 idle, 2 matching, 3 in a match, 4 in a room, 99 and 100 busy, 101 on another server
    int lastMatchRole = 0;  // in the last match: 1 the own side's best, 2 the others' best, 3 a mate, 4 a rival
    bool tiktok;
    bool canBeInvited() const { return status == 1 || status == 4; }
};

class Candidates {
public:
    struct Para {
        const Rooms::Model& model;
        const char* recentLink;
        double stateSeconds, reloadSeconds = 0;         // seconds; 0: the friends are loaded once
        std::function<void(bool friends)> onTabTapped;  // for analytics
    };
    // The screen's layout holds "tab_friends", "tab_recent", "list_friends", "list_recent", "no_friends", "no_recent" and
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
    void showWhyEmpty();
    void requestStates(Tab tab);
    void fill(ListCell& cell, const Candidate& one);
    void invite(ListCell& cell, const Candidate& one);

    Node* screen_ = nullptr;
    ByName in_{nullptr};
    std::optional<Para> para_;
    ListOf<Candidate> friends_, recent_;
    std::vector<Json> recentRecords_;
    bool requesting_[2] = {}, friendsLoaded_ = false, recentLoaded_ = false;
};
