#pragma once
// The guards on a profile's first page: players who have sent gifts to the profile's player, or lit the heart there.

#include "src/screens/userInfo/ProfileStrip.h"

inline constexpr int kGuardNameWidth = 12;  // a Chinese character counts 2
void showGuard(const ByName& row, const Json& guard, int nameWidth = kGuardNameWidth);
Json guardRankRequest(const std::string& accid);  // parameters of the link `guardRank`

class ProfileGuards {
public:
    void build(BaseGame* page, const std::string& accid);
    void show(const Json& guards);  // sorted by guard value, the highest first
    void setLit(bool lit);          // whether the viewer has lit the heart today
    void refresh();

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void lightHeart();
    BaseGame* page_ = nullptr;
    std::string accid_;
    ProfileStrip seats_;
};
