#pragma once
// The profile's window, as its pages see it. It asks for what they show when it opens, so that it is there at once.
//
//     if (ProfileWindow* window = ProfileWindow::of(this)) window->whenKnown(this, "team_pattern", [this](const Json& data) { ... });

#include <functional>
#include <map>
#include <string>

#include "src/parts/windows/BaseGame.h"

class ProfileWindow : public BaseGame {
public:
    static ProfileWindow* of(const Node* page) {
        return dynamic_cast<ProfileWindow*>(page->parent());
    }  // null: it is in none
    // Where a page opens what must be seen whatever tab is chosen by then.
    static Node* stage(BaseGame* page) {
        ProfileWindow* window = of(page);
        return window ? static_cast<Node*>(window) : page;
    }

    const Json& cachedReply(const std::string& link) const;      // what this link has answered; absent: nothing yet
    void storeReply(const std::string& link, const Json& data);  // a page has asked by itself
    virtual void requestRecords() = 0;                           // of the modes, as far as they aren't known
    // Calls now, if it is known, and each time it comes.
    void whenLoaded(Node* page, const std::string& link, std::function<void(const Json& data)> fn);

private:
    std::map<std::string, Json> cachedReplies_;
    std::multimap<std::string, std::function<void(const Json&)>> listeners_;
};
