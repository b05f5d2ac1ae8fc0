#pragma once
// Timelines, skeletal animations, entrance effects and sounds, played with the same defaults everywhere.

#include <functional>
#include <optional>
#include <string>

#include "engine/widgets/Skeleton.h"

namespace AM {
struct ActionPara {
    bool loop = false;
    std::string actionName = "animation0";
    bool autoRemove = true;      // a one-shot removes its node when it is done
    std::function<void()> func;  // at the end of a one-shot
};
Node* addAction(Node* parentNode, std::optional<Vec2> pos, const std::string& csb, ActionPara para = {});
void playAction(Node* node, const std::string& csb, ActionPara para = {});

struct SpinePara {
    std::string playName = "animation0";
    std::optional<Vec2> pos;  // default: the middle of the parent
    bool loop = true, autoRemove = false;
    std::function<void()> func;  // at the end of a one-shot
    std::string thenLoop;        // a clip that follows the first one and goes on for ever
    bool donotPlay = false;      // a still pose until played
    int startFrame = 0;
};
// Null when there is none of that name; `func` is called all the same.
Skeleton* addSpine(Node* parentNode, const std::string& spine, SpinePara para = {});
void playSpine(Skeleton* skeleton, SpinePara para = {});
void stopSpineFrame(Skeleton* skeleton, int frameIndex = 0, const std::string& playName = "animation0");

// How a node comes in: 1 drops into place, as all windows do; 2 rises from below the screen; 3 comes from the left; 4
// fades in; 5 comes from the right.
void nodeAction(Node* node, int ptype = 1);
// A window has closed: what is left for a moment is its paper, and the snake behind it ducks.
void playCloseAnimation(const Node* view);
void setNodeBubbling(Node* node, double timeScale = 1);  // breathes for ever

void playSound(const std::string& filename);
// `change`: a screen starts its own music, or the player has just switched it on or off. Without it, iOS plays on.
void playMusic(const std::string& filename, bool isLoop = true, bool change = false);
// A place's own piece, as long as that place is open and none has opened after it. res/sounds/music/ has them:
// placeMusic(this, "fair"). Other files by their path.
void playMusicWhileOpen(Node* place, const std::string& piece);
}  // namespace AM
