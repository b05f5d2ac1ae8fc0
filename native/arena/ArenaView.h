#pragma once
// A match on the screen. It stands in the game's fight panel, and the match lives as long as it does.

#include "engine/scene/Node.h"
#include "native/arena/Match.h"

class ArenaView : public Node {
public:
    ArenaView();
    void show(std::unique_ptr<arena::Match> match);  // before it enters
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
