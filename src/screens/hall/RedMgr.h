#pragma once
// RedMgr: the red dots that the server switches on and off. Each place that can have one is an anchor. A screen
// registers its dot's node under the anchor. The server's messages then show or hide the node as long as it exists,
// also after the connection was lost. Other dots are computed by the screens themselves.

#include <cstdint>

#include "engine/scene/Node.h"

namespace RedMgr {
enum Anchor : int {
    ID_100101 = 100101,  // the hall's bag button
    ID_100201 = 100201,  // the bag: chests
    ID_100202 = 100202,  // the bag: items
    ID_100203 = 100203,  // an item in the bag
    ID_100301 = 100301,  // the hall's family button
    ID_100302 = 100302,  // the family: settings
    ID_100303 = 100303,  // the family: applications of new members
    ID_100304 = 100304,  // the family: shop
    ID_100305 = 100305,  // the family: tasks
    ID_100306 = 100306,  // the family: salary
    ID_100308 = 100308,  // the first tab of the family's tasks
    ID_100309 = 100309,  // the second tab
    ID_100310 = 100310,  // the third tab
};
enum RED_VISIBILITY : int { unknown, show, hidden };  // only `show` makes a dot visible

// Applies the server's last state to the node at once, if it is known. Returns a number for UnRegister.
int Register(int id, Node* node);
void UnRegister(int id, int control = 0);  // 0: all dots of the anchor
void HiddenRed(int id);                    // until the server sends the next state
RED_VISIBILITY visibility(int id);
}  // namespace RedMgr

namespace RedService {
void c2sRedList();
void c2sRedOperate(int anchor);  // tells the server that the player has seen the news behind the dot
}  // namespace RedService
