#pragma once
// The last step before a match: the sheets and animations that it will draw are loaded one after the other, while the
// loading screen stays on show.

#include <functional>
#include <string>
#include <vector>

class Json;
class Node;

struct PreloadPara {
    std::vector<int64_t> skins;           // of the other snakes; none: no skin animation at all
    std::string speedField;               // the speed animation to take from a skin's row
    std::vector<std::string> animations;  // those that the mode brings
    bool mapElements = false;             // the black-hole map's sheets
};

std::vector<int64_t> roomSkins(const Json& players);  // what the players of a room wear, as far as it can be read
std::vector<std::string> sheetsToPreload(const PreloadPara& para);
std::vector<std::string> animationsToPreload(const PreloadPara& para);
void preloadFight(Node* screen, PreloadPara para, std::function<void()> done);  // ends with the screen
