#pragma once
// The arena's pictures: those of its own, and the parts of a snake by its skin.

#include <map>
#include <vector>

#include "engine/draw/Pictures.h"

namespace arena {
// A skin's parts from the head to the end. A few stand at the front, some repeat, one may close the body.
struct SkinLook {
    FrameRef head;
    std::vector<FrameRef> front, body;
    FrameRef end;
    const FrameRef& part(int index, bool last) const;  // from 1, behind the head
};

class Art {
public:
    Art();

    const SkinLook& skin(int id);
    static std::vector<int> skins();  // that the table of skins knows

    FrameRef tile, clover, glow, shadow, disc, spark, ring, bubble, crown, alert;
    std::vector<FrameRef> food;

private:
    std::map<int, SkinLook> skins_;
};
}  // namespace arena
