#pragma once
// The running scene, on the screen whose measures it has from Display.

#include "engine/draw/Display.h"
#include "engine/scene/Node.h"

class Stage : public Display {
public:
    // Puts the scene on show. The enter hooks of the first one wait for the first tick.
    static void run(Ref<Node> scene);
    static Node* scene();
    static void draw(Canvas&);  // records one frame

private:
    friend struct LoopParts;
    static void enterWaiting();
    static void clear();
};
