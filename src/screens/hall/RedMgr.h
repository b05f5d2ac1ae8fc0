#pragma once
// RedMgr: the red dots that the server switches. Each place of the interface that may carry one is an anchor. A screen
// registers the dot's node under it, and the dot follows the server for as long as the node lives, through lost
// connections, too. Other dots are computed by the screens themselves.

#include <cstdint>

#include "engine/scene/Node.h"

namespace RedMgr {
enum Anchor : int {
    ID_100101 = 100101,  // the hall's bag button
    ID_100201 = 100201,  // the bag: chests
    ID_100202 = 100202,  // the bag: items
    ID_100203 = 100203,  // an item in the bag
    ID_100301 = 100301,  // the hall's family button
    ID_100302 = 100302,  // the family: its settings
    ID_100303 = 100303,  // ... who wants to join
    ID_100304 = 100304,  // ... the shop
    ID_100305 = 100305,  // ... the tasks
    ID_100306 = 100306,  // ... the salary
    ID_100308 = 100308,  // the family's tasks, by tab
    ID_100309 = 100309,
    ID_100310 = 100310,
};
enum RED_VISIBILITY : int { unknown, show, hidden };  // only `show` makes a dot visible

// Shows or hides the node at once when the server has told already. The answer is for UnRegister.
int Register(int id, Node* node);
void UnRegister(int id, int control = 0);  // 0: every dot of the anchor
void HiddenRed(int id);                    // until the server tells again
RED_VISIBILITY visibility(int id);
}  // namespace RedMgr

namespace RedService {
void c2sRedList();
void c2sRedOperate(int anchor);  // the player has seen what the dot stands for
}  // namespace RedService
