#pragma once
// Those who guard a player, on the profile's first page: by their gifts, and by the heart that one can light there.

#include "src/screens/userInfo/ProfileStrip.h"

inline constexpr int kGuardNameWidth = 12;  // a Chinese character counts 2
void showGuard(const ByName& row, const Json& guard, int nameWidth = kGuardNameWidth);
Json guardRankRequest(const std::string& accid);  // asks for the best

class ProfileGuards {
public:
    void build(BaseGame* page, const std::string& accid);
    void show(const Json& guards);  // the best first
    void setLit(bool lit);          // by the one who looks
    void refresh();

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void light();
    BaseGame* page_ = nullptr;
    std::string accid_;
    ProfileStrip seats_;
};
