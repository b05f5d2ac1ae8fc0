#pragma once
// Stores the data of the season pass: the current season, its prices and the player's progress.

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct PassCheckConfig {
    bool onoff = false;  // a season is running
    // who may finish all tasks at once: 0 nobody, 1 everybody, 2 players without the king pass, 3 those with it
    int oneClickFinish = 2;
    int upgradeLevel = 20;    // levels that the king pass adds
    int kExperienceAdd = 50;  // percentage by which the king pass increases points
    int level = 1, maxLv = 200;
    double integral = 0, upgradeCost = 100;      // points in the current level; points for a whole level
    bool isBuy = false;                          // the player has the king pass
    double coin = 0;                             // the currency of the pass
    std::string suitRewardText, rareRewardText;  // the offers on the purchase page
    Json suitRewardProp = Json::list(), rareRewardProp = Json::list();
    bool purchaseLevelOpen = false;                  // levels are for sale
    int64_t beginTime = 1312314, endTime = 2312314;  // placeholders until the login
    bool isTrial = false;                            // it is a trial season
    int64_t leftRewardPropId = 2;                    // the item on the left of the purchase page
    int stage = 1;                                   // the season's number; 0 in a trial season
    bool buyKingSwitch = false;                      // the king pass is for sale
    int rewardShowType = 0;  // layout of the level rewards: 1 the older one, 2 the newer one, else none
};

namespace PD {
inline PassCheckConfig passCheckConfig;
bool isPassComplete();  // the player has the last level: tasks give nothing any more, and the game shows none
inline Json passLvrewardList, passTaskList;  // absent until loaded
// levels whose unlocking hasn't been shown yet, of the ordinary and of the king pass
inline std::vector<int> unlockLvNode, unlockWzLvNode;
void setPassCheckConfig(const Json& data);  // if no season is running, the other fields keep their values
}  // namespace PD

class Node;
class Reply;
namespace AM {
bool isOtherSeason(const Reply& reply);  // returns whether the season that the game knows is over
void checkPassPortConfig(std::function<void()> callBack = {});  // loads the season; repeats a failed request
void refreshPassPort();                   // loads the player's progress, after a request without a reply
void nextPassPort();                      // the season is over: loads the next one and shows it in the hall
void openBuyPassportPanel(Node* parent);  // opens the window that sells the king pass
void getLevelrewardList(std::function<void()> callBack = {});  // loads PD::passLvrewardList
}  // namespace AM
