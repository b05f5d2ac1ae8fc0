#pragma once
// Plays timelines, skeletal animations, entrance effects and sounds, with the same defaults everywhere.

#include <functional>
#include <optional>
#include <string>

#include "engine/widgets/Skeleton.h"

namespace AM {
struct ActionPara {
    bool loop = false;
    std::string actionName = "animation0";
    bool autoRemove = true;      // removes the node at the end, unless looped
    std::function<void()> func;  // called at the end, unless looped
};
// Adds a layout to a node, by default in its middle, and plays its timeline.
Node* addAction(Node* parentNode, std::optional<Vec2> pos, const std::string& csb, ActionPara para = {});
void playAction(Node* node, const std::string& csb, ActionPara para = {});

struct SpinePara {
    std::string playName = "animation0";
    std::optional<Vec2> pos;  // default: the middle of the parent
    bool loop = true, autoRemove = false;
    std::function<void()> func;  // called at the end, unless looped
    std::string thenLoop;        // an animation that follows and is looped
    bool donotPlay = false;      // shows the first pose until it is played
    int startFrame = 0;
};
// Returns null if there is no such skeleton. `func` is called even then.
Skeleton* addSpine(Node* parentNode, const std::string& spine, SpinePara para = {});
void playSpine(Skeleton* skeleton, SpinePara para = {});
void stopSpineFrame(Skeleton* skeleton, int frameIndex = 0, const std::string& playName = "animation0");

// Plays the entrance of a node. 1: drops into place, as all windows do; 2: rises from below the screen; 3: comes from
// the left; 4: fades in; 5: comes from the right.
void nodeAction(Node* node, int ptype = 1);
// Call this when a window closes: its background fades out, and the snake that looks over the window ducks.
void playCloseAnimation(const Node* view);
void setNodeBubbling(Node* node, double timeScale = 1);  // pulsates until its actions are stopped

void playSound(const std::string& filename);
// On iOS, the music only changes if `change` is set: when a screen starts its own music, or when the player has just
// switched music on or off.
void playMusic(const std::string& filename, bool isLoop = true, bool change = false);
// Plays the music of a screen while it is open, unless a screen opened later has music of its own. `piece` is a file in
// res/sounds/music/, without its ending, or a path.
void playMusicWhileOpen(Node* place, const std::string& piece);
}  // namespace AM
