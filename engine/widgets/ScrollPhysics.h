#pragma once
// Calculates how the content of a scroll view moves along one axis, under a finger and after it has let go.

// `low` and `high` are the ends between which the content rests.
struct ScrollRange {
    double low = 0, high = 0;
    double maxOverscroll = 0;  // how far the content can be pulled past an end; 0: not at all
};

namespace ScrollPhysics {
// Returns the content's position when the finger has pulled it to `wanted`. Within the range, it follows the finger.
// Past an end, it resists more and more.
double pulled(const ScrollRange& range, double wanted);
double wantedAt(const ScrollRange& range, double pulled);  // the inverse of `pulled`

// Moves the content one step on after the finger has let go. It glides with friction, and springs back from past an
// end. Returns false when it is at rest.
bool step(const ScrollRange& range, double seconds, double& position, double& speed);
}  // namespace ScrollPhysics
