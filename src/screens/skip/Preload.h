#pragma once
// Loads the picture sheets and animations that a match draws, one after the other, while the loading screen is visible.

#include <functional>
#include <string>
#include <vector>

class Json;
class Node;

struct PreloadPara {
    std::vector<int64_t> skins;           // of the other snakes; if empty, no skins are loaded
    std::string speedField;               // column of the skin table with the speed animation
    std::vector<std::string> animations;  // further ones that the mode needs
    bool mapElements = false;             // also loads the sheets of the black hole's map
};

// Returns the skins of a room's players. Skips players without a valid skin, and reports them to the server.
std::vector<int64_t> roomSkins(const Json& players);
std::vector<std::string> sheetsToPreload(const PreloadPara& para);
std::vector<std::string> animationsToPreload(const PreloadPara& para);
// `done` isn't called if the screen is removed.
void preloadFight(Node* screen, PreloadPara para, std::function<void()> done);
