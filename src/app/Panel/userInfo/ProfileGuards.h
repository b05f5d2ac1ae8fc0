#pragma once
// Those who guard a player, on the profile's first page: by their gifts, and by the heart that one can light there.

#include "src/app/PanelTools/BaseGame.h"

void showGuard(const ByName& row, const Json& guard, int nameWidth = 12);
Json guardPage(const std::string& accid);  // asks for the best

class ProfileGuards {
public:
    void build(BaseGame* page, const std::string& accid);
    void show(const Json& guards);  // the best first
    void setLit(bool lit);          // by the one who looks
    void refresh();

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void placeSeats();
    void light();
    BaseGame* page_ = nullptr;
    std::string accid_;
    int seats_ = 0, nameWidth_ = 12;
};
