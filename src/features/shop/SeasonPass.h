#pragma once
// PD: the season pass: its season, its prices, and how far the player has come.

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct PassCheckConfig {
    bool onoff = false;
    int oneClickFinish = 2;   // who may finish all tasks at once: 0 nobody, 1 all, 2 ordinary, 3 king pass holders
    int upgradeLevel = 20;    // levels that the king pass brings
    int kExperienceAdd = 50;  // ... and the percentage by which points grow
    int level = 1, maxLv = 200;
    double integral = 0, upgradeCost = 100;  // points, and how many make a level
    bool isBuy = false;                      // the king pass
    double coin = 0;
    std::string suitRewardText, rareRewardText;  // the purchase page's offers
    Json suitRewardProp = Json::list(), rareRewardProp = Json::list();
    bool purchaseLevelOpen = false;                  // levels can be bought
    int64_t beginTime = 1312314, endTime = 2312314;  // place-holders until the login
    bool isTrial = false;
    int64_t leftRewardPropId = 2;  // the prop on the left of the purchase page
    int stage = 1;                 // the season's number; 0 on trial
    bool buyKingSwitch = false;    // the king pass can be bought
    int rewardShowType = 0;        // how the level rewards are laid out: 1 the older way, 2 the newer, else not at all
};

namespace PD {
inline PassCheckConfig passCheckConfig;
bool isPassComplete();                       // the last level is reached: tasks bring nothing more, and none is shown
inline Json passLvrewardList, passTaskList;  // absent until loaded
inline std::vector<int> unlockLvNode, unlockWzLvNode;  // levels whose unlocking is still to be shown, by pass
void setPassCheckConfig(const Json& data);             // a closed season keeps what the last one told
}  // namespace PD

class Node;
class Reply;
namespace AM {
bool isOtherSeason(const Reply& reply);                         // the one that the game knows is over
void checkPassPortConfig(std::function<void()> callBack = {});  // the season afresh, asked for until it comes
void refreshPassPort();                   // how far the player is: nobody has said whether the last step was done
void nextPassPort();                      // the season is over: the hall shows the next one
void openBuyPassportPanel(Node* parent);  // the king pass
void getLevelrewardList(std::function<void()> callBack = {});  // PD::passLvrewardList
}  // namespace AM
