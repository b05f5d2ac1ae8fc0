#pragma once
// Shows a match, which it owns, in the game's fight panel.

#include "engine/scene/Node.h"
#include "native/arena/Match.h"

class ArenaView : public Node {
public:
    ArenaView();
    void show(std::unique_ptr<arena::Match> match);  // call it before the view enters the scene
    arena::Match& match() { return *match_; }

    void onEnter() override;
    void draw(Canvas& canvas) override;

protected:
    ~ArenaView() override;

private:
    void tick();

    struct Parts;
    std::unique_ptr<arena::Match> match_;
    std::unique_ptr<Parts> parts_;
};
