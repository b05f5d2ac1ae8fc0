#pragma once
// The phone's own pages, over everything of the game, which is in the background while one is open. One at a time; the
// next waits.

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "engine/scene/Node.h"

class PhonePages {
public:
    ~PhonePages();

    // `noMore`: the player wants to see none any more; without it, there is no button for that.
    void ad(std::function<void(bool watched)> done, std::function<void()> noMore = {});
    // `purse`: the play money that is there for it; without, it is enough.
    void payment(const std::string& goods, const std::string& price, std::optional<double> purse,
                 std::function<void(bool paid)> done);
    void choose(const std::string& title, const std::string& text, const std::vector<std::string>& choices,
                std::function<void(int choice)> done);  // up to four; -1: closed without one
    struct SettingsWays {
        std::function<void()> otherAccount, subscriptions;
    };
    void settings(const Json& now, std::function<void(const Json& changed)> done, SettingsWays ways);

private:
    using Builder = std::function<void(Node& page)>;
    void open(const std::string& layout, Builder build, std::function<void()> missing,
              std::function<void(double)> tick = {});
    void close(std::function<void()> then);
    void closesBy(Node& page, const char* button, std::function<void()> then);  // or by the back key
    void showNext();

    struct Waiting {
        std::string layout;
        Builder build;
        std::function<void()> missing;  // instead, when the page cannot be shown
        std::function<void(double)> tick;
    };
    std::deque<Waiting> waiting_;
    Ref<Node> page_;
    std::function<void()> wayOut_;
    int shown_ = 0;  // ads, which take turns
};
