#pragma once
// The running scene. Display, its base class, has the measures of the screen.

#include "engine/draw/Display.h"
#include "engine/scene/Node.h"

class Stage : public Display {
public:
    // Replaces the running scene. The new one enters at once, or at the start of the next tick if there was none
    // before.
    static void run(Ref<Node> scene);
    static Node* scene();
    static void draw(Canvas&);  // records one frame

private:
    friend struct StageAccess;
    static void enterFirstScene();
    static void clear();
};
