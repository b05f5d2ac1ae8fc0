#pragma once
// The profile's window, as its pages see it. When it opens, it requests the data of several pages and caches the
// replies.
//
//     if (ProfileWindow* window = ProfileWindow::of(this))
//         window->whenLoaded(this, "team_pattern", [this](const Json& data) { showTeam(data); });

#include <functional>
#include <map>
#include <string>

#include "src/parts/windows/BaseGame.h"

class ProfileWindow : public BaseGame {
public:
    // Returns null if the page is not in a profile window.
    static ProfileWindow* of(const Node* page) { return dynamic_cast<ProfileWindow*>(page->parent()); }
    // Returns the parent for windows that a page opens. They stay visible when the player chooses another tab.
    static Node* popupParent(BaseGame* page) {
        ProfileWindow* window = of(page);
        return window ? static_cast<Node*>(window) : page;
    }

    const Json& cachedReply(const std::string& link) const;      // absent if no reply has come yet
    void storeReply(const std::string& link, const Json& data);  // for a page that has sent the request itself
    virtual void requestRecords() = 0;                           // loads the match records that aren't cached yet
    // Calls `fn` now if the reply is cached, and again each time a reply is stored.
    void whenLoaded(Node* page, const std::string& link, std::function<void(const Json& data)> fn);

private:
    std::map<std::string, Json> cachedReplies_;
    std::multimap<std::string, std::function<void(const Json&)>> listeners_;
};
